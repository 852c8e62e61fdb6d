#pragma once

#include "base/unicode.h"
#include "px/event.h"
#include "px/input_client.h"

#include <string>
#include <utility>

// A text with one selection, which takes characters as an editor does.
class plain_text final : public px_input_client
{
public:
    std::string str() const { return convert_wstring_to_utf8(text.data(), text.size()); }
    void type(wchar_t c) { replace(selection, { c }); }

    bool takes_keys() override { return is_read; }

    bool has_marked_range() override { return marked.begin >= 0; }
    px_range_t marked_range() override { return marked; }
    void insert_marked_text(const char* utf8, px_range_t selected, px_range_t) override
    {
        const int64_t start = (has_marked_range() ? marked : selection).begin;
        replace(has_marked_range() ? marked : selection, wide(utf8));
        marked = *utf8 ? px_range_t{ start, selection.end } : px_range_t{};
        selection = { start + selected.begin, start + selected.end };
        markings++;
    }
    void clear_marked_text() override
    {
        if (has_marked_range())
            replace(std::exchange(marked, {}), {});
    }

    px_range_t selected_range() override { return selection; }
    std::string get_substring(px_range_t range) override
    {
        const std::wstring part = text.substr(range.begin, range.end - range.begin);
        return convert_wstring_to_utf8(part.data(), part.size());
    }
    void insert_text(const char* utf8, px_range_t range) override { replace(range, wide(utf8)); }

    int64_t character_index_for_point(point) override { return 0; }
    rect bounds_for_range(px_range_t) override { return {}; }

    std::wstring text;
    px_range_t selection{ 0, 0 }, marked;
    int markings = 0;
    bool is_read = true;

private:
    static std::wstring wide(std::string_view utf8) { return convert_utf8_to_wstring(utf8.data(), utf8.size()); }
    void replace(px_range_t range, const std::wstring& by)
    {
        text.replace(range.begin, range.end - range.begin, by);
        selection.begin = selection.end = range.begin + int64_t(by.size());
    }
};
