// Tells in which folders of a tree something has changed. Main thread only; needs no display.
#pragma once

#include <string>
#include <vector>

struct px_watch_t;

// The path is the folder's as it was given, links unresolved, without a trailing "/". With recursive, changes were
// missed and everything below the folder must be looked at again.
using px_watch_callback = void (*)(const char* path, bool recursive, void* user);

// Watches the entries of a folder, which need not exist yet. Changes are collected for 0.1 s. Never null.
[[nodiscard]] px_watch_t* px_watch_dir(const char* path, px_watch_callback callback, void* user);

// Adds a folder of the tree, or a link to one; only folders that were added are heard. One that has only just changed
// is reported once, since the caller may have listed it before that change.
void px_watch_advise_subdir(px_watch_t* watch, const char* path);

// Names all the links in such a folder. From then on a change of what one leads to counts as a change of the folder.
// Nothing is heard of folders in /proc.
void px_watch_advise_links(px_watch_t* watch, const char* path, const std::vector<std::string>& names);
// Takes a folder other than the root out again, with its links. The system has only so many watches.
void px_watch_forget_subdir(px_watch_t* watch, const char* path);

// Frees the watch. No callback runs afterwards; it may be called from within one.
void px_cancel_watch(px_watch_t* watch);
