#include "application/overlay/filter_window.h"
#include "application/overlay/goto_anything_file_handler.h"
#include "application/overlay/goto_list.h"
#include "application/overlay/symbols.h"
#include "application/sheet/excursion.h"
#include "application/sheet/text_sheet.h"
#include "base/unicode.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <charconv>
#include <climits>
#include <optional>

namespace
{

constexpr size_t arena_block_size = 64 * 1024;
constexpr int min_word_length = 3;
constexpr size_t max_word_length = 1'000; // longer ones are data, which a row would take seconds to show

// A list of places in one document, which is listed again when it has been read.
class place_list : public goto_list
{
public:
    place_list(goto_anything_file_handler* handler, SP<sheet> shown) : handler(handler), document(std::move(shown))
    {
        if (!document)
            return;
        trip.emplace(document->get_view());
        if (buffer().isReading())
            buffer().addFileLoadedCallback(
                this, [this] { start_again(); }, false);
    }

    ~place_list() override
    {
        if (document)
            buffer().clearCallbacksByTag(this);
    }

    std::unique_ptr<filter_source> make_rows(const_substring typed) override
    {
        if (std::exchange(listed, true))
            return nullptr;

        auto arena = std::make_unique<memory_arena>(arena_block_size);
        std::vector<filter_entry> entries;
        if (document)
            for (const std::string& name : list_places(typed))
                entries.push_back(make_filter_entry(name, arena.get(), true));
        auto rows = std::make_unique<filter_source>(entries, std::move(arena), quick_panel_class);
        rows->single_label_rows = true;
        return rows;
    }

    void leave(std::unique_ptr<filter_source>) override { highlight(-1); }

    void highlight(int index) override
    {
        if (const std::optional<SelectionRegion> place = show_document_for(index))
            trip->visit(*place);
        else if (trip)
            trip->go_back();
    }

    void choose(int index) override
    {
        if (const std::optional<SelectionRegion> place = show_document_for(index))
            trip->stay_at(*place);
    }

protected:
    // Both are asked only when there is a document.
    virtual std::vector<std::string> list_places(const_substring typed) = 0;
    virtual std::optional<SelectionRegion> find_place(size_t index) = 0;

    TextBuffer& buffer() const { return document->get_buffer(); }

    goto_anything_file_handler* const handler;
    const SP<sheet> document;
    std::optional<excursion> trip;
    bool listed = false;

private:
    // A preview that was still being read when the list was made may have taken the document's place.
    std::optional<SelectionRegion> show_document_for(int index)
    {
        if (index < 0)
            return std::nullopt;
        if (document->list)
            handler->select_file(document.get());
        return find_place(size_t(index));
    }

    void start_again()
    {
        trip.emplace(document->get_view());
        listed = false;
        on_changed();
    }
};

// One row, for the number that has been typed.
class line_list final : public place_list
{
public:
    using place_list::place_list;

    std::unique_ptr<filter_source> make_rows(const_substring typed) override
    {
        listed = false;
        return place_list::make_rows(typed);
    }

    void choose(int index) override
    {
        if (buffer().isReading())
            as_text_sheet(document.get())->set_row_col(row, 0);
        else
            place_list::choose(index);
    }

private:
    std::vector<std::string> list_places(const_substring typed) override
    {
        const const_substring digits = trim(typed, " \t");
        if (digits.empty() || digits.view().find_first_not_of("0123456789") != std::string_view::npos)
            return {};

        int number = INT_MAX; // stays for one that is too large
        std::from_chars(digits.begin(), digits.end(), number);
        row = std::max(number, 1) - 1;
        return { "Line " + digits.str() };
    }

    std::optional<SelectionRegion> find_place(size_t) override
    {
        const int64_t start = buffer().extractTextPoint(int(std::min<int64_t>(row, buffer().countNewlines())), 0);
        return SelectionRegion(start, start);
    }

    int row = 0;
};

class symbol_list final : public place_list
{
public:
    using place_list::place_list;

private:
    std::vector<std::string> list_places(const_substring) override
    {
        std::vector<std::string> names;
        regions.clear();
        for (auto& [region, name] : get_symbols(trip->view()))
        {
            regions.push_back(region);
            names.push_back(std::move(name));
        }
        return names;
    }

    std::optional<SelectionRegion> find_place(size_t index) override { return regions[index]; }

    std::vector<SelectionRegion> regions;
};

class word_list final : public place_list
{
public:
    using place_list::place_list;

    // What is typed decides which words of a long document are listed.
    std::unique_ptr<filter_source> make_rows(const_substring typed) override
    {
        listed = listed && !has_more_words;
        return place_list::make_rows(typed);
    }

    void choose(int index) override
    {
        if (index >= 0)
        {
            const zevur::usubstring word = words[size_t(index)];
            handler->set_find_pattern(convert_wstring_to_utf8_replacing(word.data(), word.size()));
        }
        place_list::choose(index);
    }

private:
    std::vector<std::string> list_places(const_substring typed) override
    {
        words.clear();
        arena.clear();
        has_more_words =
            buffer().extractWords(trip->starting_point(), min_word_length, fromUtf8(trim(typed, " \t")), words, &arena);
        add_word_beside_caret(true);
        add_word_beside_caret(false);
        std::erase_if(words, [](const zevur::usubstring word) { return word.size() > max_word_length; });

        std::vector<std::string> names;
        for (const zevur::usubstring word : words)
            names.push_back(convert_wstring_to_utf8_replacing(word.data(), word.size()));
        return names;
    }

    // The document's separators and those of a search differ, so a word need not be found as a whole one.
    std::optional<SelectionRegion> find_place(size_t index) override
    {
        for (const unsigned extent : { FIND_WHOLE_WORD, 0u })
        {
            const SelectionRegion found = findSelectionRegionFrom(
                trip->view(), {}, words[index], trip->starting_point(), true, FIND_CASE_SENSITIVE | FIND_WRAP | extent);
            if (found.begin() >= 0)
                return found;
        }
        return std::nullopt;
    }

    // The buffer leaves these out, since no word completes itself.
    void add_word_beside_caret(bool after)
    {
        const unsigned wanted = after ? CLASS_WORD_END : CLASS_WORD_START;
        const int64_t edge = advanceToNextWord(trip->view(), trip->starting_point(), after, wanted);
        if (!(classifyPoint(trip->view(), edge) & wanted))
            return; // there is none on that side
        const std::wstring word = buffer().substr(expandPointToWord(trip->view(), edge));
        if (std::ssize(word) >= min_word_length && std::ranges::find(words, word) == words.end())
            words.insert(words.begin(), u_dupstr(word, &arena));
    }

    memory_arena arena{ arena_block_size };
    std::vector<zevur::usubstring> words;
    bool has_more_words = false;
};

} // namespace

std::unique_ptr<goto_list> make_line_list(goto_anything_file_handler* handler, SP<sheet> document)
{
    return std::make_unique<line_list>(handler, std::move(document));
}

std::unique_ptr<goto_list> make_symbol_list(goto_anything_file_handler* handler, SP<sheet> document)
{
    return std::make_unique<symbol_list>(handler, std::move(document));
}

std::unique_ptr<goto_list> make_word_list(goto_anything_file_handler* handler, SP<sheet> document)
{
    return std::make_unique<word_list>(handler, std::move(document));
}
