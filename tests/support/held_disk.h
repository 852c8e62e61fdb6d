#pragma once

// While it lives, nothing that is synced reaches the disk: whoever asks for that waits until the end. Only a program
// that links held_disk.cpp has it.
class held_disk
{
public:
    held_disk();
    held_disk(const held_disk&) = delete;
    held_disk& operator=(const held_disk&) = delete;
    ~held_disk();

    // How many syncs have begun to wait.
    int waiting() const;
    // Whether a sync has given up, since nobody ended its wait.
    bool has_held_up_its_owner() const;
};
