// Gathers what could complete the word before the carets: snippets, the plugins' answers, the entries of completion
// files and the words of the document, in that order.
#pragma once

#include "base/memory_arena.h"
#include "ui/filter/filter_entry.h"

#include <memory>
#include <optional>

class zuradev_text_control;

struct completion_candidate
{
    const_substring trigger;  // what stands before its last word is replaced too, if it has been typed
    const_substring contents; // what takes the place of the typed word
    bool is_snippet = false;
};

struct candidate_list
{
    static constexpr size_t arena_block_size = 4096;

    // The rows, and what each stands for. The arena holds the texts of both.
    std::vector<filter_entry> entries;
    std::vector<completion_candidate> candidates;
    std::unique_ptr<memory_arena> arena = std::make_unique<memory_arena>(arena_block_size);

    bool exact = false;          // only snippets were admitted
    bool mixed = false;          // a trigger holds more than a word
    bool shared_trigger = false; // several snippets have the very trigger that was typed, and are all that is listed
};

// With insert_best, a snippet's trigger must have been typed in full. The flags are those of completion_flags.h.
// Nothing where there is no word to complete, or the carets stand behind different ones. Plugins run meanwhile.
std::optional<candidate_list> gather_candidates(zuradev_text_control* control, bool insert_best, unsigned flags);
