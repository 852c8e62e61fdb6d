#include "zuradev/ui/text/scope/scope_selector.h"

#include "base/string_buffer.h"

#include <algorithm>
#include <cstring>

namespace
{

using node_ptr = std::unique_ptr<selector_node>;

// A score has one octal digit for each name of the scope: how many of that name's segments matched.
constexpr int bits_per_name = 3;
constexpr ptrdiff_t max_segments_scored = 7;
constexpr int max_names_scored = 20;

const const_substring* next_name(const const_substring* segment)
{
    while (!segment->empty())
        ++segment;
    return segment + 1;
}

// How many segments the selector's name has when they all begin the scope's name; else 0.
ptrdiff_t match_part(const const_substring* selector_name, const const_substring* scope_name)
{
    ptrdiff_t count = 0;
    for (; !selector_name[count].empty(); ++count)
        if (selector_name[count] != scope_name[count])
            return 0;
    return count;
}

// In a scope with more names than a score has digits the innermost keep theirs, since they decide what a token is.
// The others share the lowest digit.
int names_without_a_digit(segment_range scope)
{
    if (scope.second - scope.first <= 2 * max_names_scored)
        return 0;
    const auto names = std::count_if(scope.first, scope.second, [](const_substring s) { return s.empty(); });
    return std::max(int(names) - max_names_scored, 0);
}

uint64_t match_primitive_selector(segment_range selector, segment_range scope)
{
    if (selector.first == selector.second)
        return 1;

    uint64_t score = 0;
    int digit = 1 - names_without_a_digit(scope);
    for (const const_substring* name = scope.first; name != scope.second; name = next_name(name), ++digit)
    {
        const ptrdiff_t matched = match_part(selector.first, name);
        if (matched == 0)
            continue;
        score += uint64_t(std::min(matched, max_segments_scored)) << (std::max(digit, 0) * bits_per_name);
        selector.first += matched + 1;
        if (selector.first == selector.second)
            return score;
    }
    return 0;
}

struct empty_selector_node : selector_node
{
    uint64_t match(segment_range) const override { return 1; }
};

struct null_selector_node : selector_node
{
    uint64_t match(segment_range) const override { return 0; }
};

// Names that must lie inside one another.
class primitive_selector_node : public selector_node
{
public:
    explicit primitive_selector_node(const_substring names) : text(names.str())
    {
        const scope_segments parts(text);
        const segment_range range = parts;
        segments.assign(range.first, range.second);
    }
    primitive_selector_node(const primitive_selector_node&) = delete;

    uint64_t match(segment_range scope) const override
    {
        return match_primitive_selector({ segments.data(), segments.data() + segments.size() }, scope);
    }

private:
    std::string text;
    std::vector<const_substring> segments; // of text
};

struct binary_selector_node : selector_node
{
    binary_selector_node(node_ptr left, node_ptr right) : left(std::move(left)), right(std::move(right)) {}

    node_ptr left;
    node_ptr right;
};

struct and_selector_node : binary_selector_node
{
    using binary_selector_node::binary_selector_node;
    uint64_t match(segment_range scope) const override { return std::min(left->match(scope), right->match(scope)); }
};

struct or_selector_node : binary_selector_node
{
    using binary_selector_node::binary_selector_node;
    uint64_t match(segment_range scope) const override { return std::max(left->match(scope), right->match(scope)); }
};

struct not_selector_node : binary_selector_node
{
    using binary_selector_node::binary_selector_node;
    uint64_t match(segment_range scope) const override { return right->match(scope) != 0 ? 0 : left->match(scope); }
};

enum token_type
{
    tok_end,
    tok_name,
    tok_open,
    tok_close,
    tok_or,
    tok_and,
    tok_minus,
    tok_comma,
};

struct token
{
    token_type type = tok_end;
    const_substring name;
};

// Left binding power: how closely an operator holds the operand before it.
int lbp(token_type type)
{
    switch (type)
    {
    case tok_comma: return 1;
    case tok_or: return 2;
    case tok_and: return 3;
    case tok_minus: return 4;
    default: return 0;
    }
}

// A top-down operator precedence parser. After an error its functions answer null.
class parser_state
{
public:
    explicit parser_state(const char* text) : position(text) { next_token(); }

    // An expression whose operators all bind closer than rbp.
    node_ptr expr(int rbp)
    {
        node_ptr left = nud(next_token());
        while (left && lbp(current.type) > rbp)
            left = led(next_token(), std::move(left));
        return left;
    }

    const char* message = nullptr;

private:
    // Parsing, matching and destroying recurse as deep as a selector has tokens.
    static constexpr int max_tokens = 4096;

    // The token stands where an operand is due.
    node_ptr nud(token t)
    {
        switch (t.type)
        {
        case tok_end: return std::make_unique<empty_selector_node>();
        case tok_name: return std::make_unique<primitive_selector_node>(t.name);
        case tok_minus: return led(t, std::make_unique<empty_selector_node>());
        case tok_open:
        {
            node_ptr inner = expr(0);
            return next_token().type == tok_close ? std::move(inner) : error("Expected close bracket");
        }
        default: return error("Invalid token");
        }
    }

    // The token is an operator that follows left.
    node_ptr led(token t, node_ptr left)
    {
        node_ptr right = expr(lbp(t.type));
        if (!right)
            return nullptr;
        switch (t.type)
        {
        case tok_and: return std::make_unique<and_selector_node>(std::move(left), std::move(right));
        case tok_minus: return std::make_unique<not_selector_node>(std::move(left), std::move(right));
        default: return std::make_unique<or_selector_node>(std::move(left), std::move(right));
        }
    }

    // Answers the token that was the current one.
    token next_token()
    {
        if (++tokens > max_tokens)
            error("Selector too long");
        position += std::strspn(position, " ");
        return std::exchange(current, read_token());
    }

    token read_token()
    {
        switch (*position)
        {
        case '\0': return { tok_end };
        case '|': return read_operator(tok_or);
        case '&': return read_operator(tok_and);
        case '(': return read_operator(tok_open);
        case ')': return read_operator(tok_close);
        case ',': return read_operator(tok_comma);
        case '-': return read_operator(tok_minus);
        default: return read_name();
        }
    }

    token read_operator(token_type type)
    {
        const bool doubled = (type == tok_or || type == tok_and) && position[1] == position[0];
        position += doubled ? 2 : 1;
        return { type };
    }

    // Only after a blank is "-" an operator: "meta.tag-name" is one name.
    token read_name()
    {
        const char* begin = position++;
        while (*position && !std::strchr("&(),|", *position) && !(*position == '-' && position[-1] == ' '))
            ++position;
        return { tok_name, { begin, position } };
    }

    node_ptr error(const char* text)
    {
        message = text;
        position += std::strlen(position);
        return nullptr;
    }

    const char* position;
    token current;
    int tokens = 0;
};

} // namespace

int segment_name(const_substring scope, const_substring* out, int max)
{
    int count = 0;
    const auto append = [&](const_substring segment) {
        if (count == max)
            return false;
        out[count++] = segment;
        return true;
    };

    const char* start = scope.begin();
    for (const char* p = start;; start = ++p)
    {
        p = std::find_if(p, scope.end(), [](char c) { return c == '.' || c == ' ' || c == '\0'; });
        const char separator = p == scope.end() ? '\0' : *p;
        if (p != start && !append({ start, p }))
            return 0;
        const bool closes_name = separator != '.' && count > 0 && !out[count - 1].empty();
        if (closes_name && !append({}))
            return 0;
        if (separator == '\0')
            return count;
    }
}

std::unique_ptr<selector_node> parse_selector(const char* text, const char** error)
{
    parser_state parser(text);
    node_ptr tree = parser.expr(0);
    if (error)
        *error = parser.message;
    return parser.message ? std::make_unique<null_selector_node>() : std::move(tree);
}

bool match_selector(const_substring selector, const_substring scope)
{
    return parse_selector(string_buffer(selector).c_str())->match(scope_segments(scope)) != 0;
}

void selector_set::add_selector(const char* text)
{
    selectors.push_back(parse_selector(text));
}

bool selector_set::match(const_substring scope) const
{
    const scope_segments segments(scope);
    return std::ranges::any_of(selectors, [&](const node_ptr& selector) { return selector->match(segments) != 0; });
}

int selector_set::best_match(const_substring scope) const
{
    const scope_segments segments(scope);
    int best = -1;
    uint64_t best_score = 0;
    for (int i = 0; i < std::ssize(selectors); ++i)
    {
        if (const uint64_t score = selectors[i]->match(segments); score > best_score)
        {
            best = i;
            best_score = score;
        }
    }
    return best;
}

void selector_set::all_matches(const_substring scope, std::vector<int>* out) const
{
    const scope_segments segments(scope);
    std::vector<std::pair<uint64_t, int>> matches;
    for (int i = 0; i < std::ssize(selectors); ++i)
        if (const uint64_t score = selectors[i]->match(segments))
            matches.emplace_back(score, i);
    std::ranges::sort(matches);

    out->clear();
    for (const auto& [score, index] : matches)
        out->push_back(index);
}
