#pragma once

#include <array>
#include <optional>
#include <unordered_map>

// What a font has worked out for each code point. Entries never move, and ASCII is found without hashing.
template <class Value>
class code_point_map
{
public:
    // Answers the entry, which make() gives on first use.
    template <class Make>
    Value& find_or_make(char32_t c, Make make)
    {
        if (c < ascii.size() && ascii[c]) [[likely]]
            return *ascii[c];
        return find_or_make_slowly(c, make);
    }

    Value& store(char32_t c, const Value& value)
    {
        return c < ascii.size() ? ascii[c].emplace(value) : others[c] = value;
    }

private:
    template <class Make>
    [[gnu::noinline]] Value& find_or_make_slowly(char32_t c, Make make)
    {
        const auto found = others.find(c);
        return found != others.end() ? found->second : store(c, make());
    }

    std::array<std::optional<Value>, 128> ascii;
    std::unordered_map<char32_t, Value> others;
};
