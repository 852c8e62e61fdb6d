#include "ui/settings/commented_map.h"

#include "base/scanner.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <cassert>
#include <utility>

namespace
{

constexpr char blanks[] = " \t";
constexpr char white_space[] = " \t\r\n";

// The white space and the comments up to the next token.
const_substring take_gap(scanner& s)
{
    const char* start = s.cur;
    s.advance();
    return { start, s.cur };
}

std::vector<const_substring> comments_in(const_substring text)
{
    std::vector<const_substring> comments;
    for (scanner s = value_scanner(text); s.cur != s.end;)
    {
        if (const const_substring comment = trim(take_gap(s), white_space); !comment.empty())
            comments.push_back(comment);
        if (std::string skipped; s.cur != s.end && !parse_string(s, &skipped))
            ++s.cur;
    }
    return comments;
}

struct member_text
{
    std::string gap; // since the member before, without the comma
    const_substring text;
    std::string key;
    value contents;
};

struct map_text
{
    const_substring head; // with the opening brace
    std::vector<member_text> members;
    std::string last_gap;
    const_substring tail; // with the closing brace
};

member_text take_member(scanner& s, std::string gap)
{
    member_text member;
    const char* start = s.cur;
    [[maybe_unused]] const bool has_key = parse_string(s, &member.key);
    s.advance();
    ++s.cur; // the colon
    [[maybe_unused]] const bool has_value = parse_value(s, 1, &member.contents);
    assert(has_key && has_value);
    member.gap = std::move(gap);
    member.text = { start, s.cur };
    return member;
}

map_text split(const_substring text)
{
    map_text map;
    scanner s = value_scanner(text);
    s.advance();
    map.head = { text.begin(), ++s.cur };
    std::string gap = take_gap(s).str();
    while (*s.cur != '}')
    {
        map.members.push_back(take_member(s, std::move(gap)));
        gap = take_gap(s).str();
        if (*s.cur == ',')
        {
            ++s.cur;
            gap += take_gap(s).view();
        }
    }
    map.last_gap = std::move(gap);
    map.tail = { s.cur, s.end };
    return map;
}

// Puts a map together again. A gap waits until it is known whether a member follows, and with that a comma.
class map_joiner
{
public:
    map_joiner(const_substring text, string_buffer* out) : line_break(text.find("\r\n") ? "\r\n" : "\n"), out(out) {}

    void add_gap(const_substring gap)
    {
        // A member that had a line to itself takes that line with it.
        const const_substring before = trim_back(pending, blanks), after = trim_front(gap, blanks);
        if (before.ends_with(line_break) && after.begins_with(line_break))
        {
            pending.resize(before.size());
            gap = after.substr(line_break.size());
        }
        pending += gap.view();
    }

    void add_comments_of(const member_text& member)
    {
        for (const_substring comment : comments_in(member.text))
            pending += comment.str() + line_break + '\t';
    }

    void add_member(const_substring text)
    {
        if (std::exchange(has_members, true))
            out->push_back(',');
        finish();
        out->append(text);
    }

    void add_member(const std::string& key, const value& contents)
    {
        string_buffer text;
        write_pretty_member(key, contents, &text);
        add_member({});
        for (char c : text.view())
            c == '\n' ? out->append(line_break) : out->push_back(c);
    }

    void add_member_on_new_line(const std::string& key, const value& contents)
    {
        pending = trim_back(pending, white_space).str() + line_break + '\t';
        add_member(key, contents);
        pending = line_break;
    }

    void finish() { out->append(std::exchange(pending, {})); }

private:
    const std::string line_break;
    string_buffer* out;
    std::string pending;
    bool has_members = false;
};

} // namespace

void write_edited_map(const_substring text, const value_map& members, string_buffer* out)
{
    const map_text map = split(text);
    value_map new_members = members;
    map_joiner joiner(text, out);

    out->append(map.head);
    for (const member_text& old : map.members)
    {
        new_members.erase(old.key);
        joiner.add_gap(old.gap);
        const auto wanted = members.find(old.key);
        if (wanted != members.end() && wanted->second == old.contents)
        {
            joiner.add_member(old.text);
            continue;
        }
        joiner.add_comments_of(old);
        if (wanted != members.end())
            joiner.add_member(old.key, wanted->second);
    }
    joiner.add_gap(map.last_gap);
    for (const auto& [key, contents] : new_members)
        joiner.add_member_on_new_line(key, contents);
    joiner.finish();
    out->append(map.tail);
}
