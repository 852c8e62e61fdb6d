#pragma once

#include "base/mutex.h"
#include "base/ref_counted.h"

#include <algorithm>
#include <string>
#include <vector>

// The words, in UTF-8, that the user wants accepted whatever the dictionary. Any thread may use them.
class IgnoredWords : public ref_counted
{
public:
    // A word that is there already is kept twice.
    void add(std::string word)
    {
        lock_guard guard(lock);
        auto position = std::upper_bound(words.begin(), words.end(), word);
        words.insert(position, std::move(word));
    }

    bool contains(const std::string& word) const
    {
        lock_guard guard(lock);
        return std::binary_search(words.begin(), words.end(), word);
    }

private:
    mutable mutex lock;
    std::vector<std::string> words;
};
