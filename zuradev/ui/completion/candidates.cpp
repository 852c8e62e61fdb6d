#include "zuradev/ui/completion/candidates.h"

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/completion/completed_word.h"
#include "zuradev/ui/completion/completion_flags.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/scope/completion_loader.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"
#include "zuradev/ui/text/token/typing_scope.h"

#include <unordered_set>

namespace
{

constexpr size_t max_key_length = 512;
// Where Tab commits, short words would be in the way more often than they save typing.
constexpr int min_word_length_for_tab = 4;

std::string before_hint(const std::string& row_text)
{
    return row_text.substr(0, row_text.find('\t'));
}

class gathering
{
public:
    gathering(zuradev_text_control* control, bool insert_best, unsigned flags)
        : control(control), view(control->view), insert_best(insert_best), flags(flags),
          caret(view->selectionSet().front().b), prefix(word_before(view, caret))
    {}

    std::optional<candidate_list> run()
    {
        std::vector<Snippet*> snippets = punctuation_snippets();
        if (snippets.empty() && insert_best && !is_word_char(view, caret - 1))
            return std::nullopt;
        if (!prefix.empty() && !all_carets_follow_prefix())
            return std::nullopt;

        list.exact = !snippets.empty() || (flags & completion_flag::exact);
        if (snippets.empty() && !prefix.empty() && !api_only())
            SnippetManager::instance()->extractSnippets(prefix, scope(), insert_best, &snippets);
        add_snippets(snippets);

        list.shared_trigger = insert_best && snippets.size() > 1;
        if (list.shared_trigger)
            return std::move(list);

        const unsigned inhibited = add_plugin_completions();
        if (takes_plain_words() && !(inhibited & INHIBIT_EXPLICIT_COMPLETIONS))
            add_file_completions();
        if (takes_plain_words() && !(inhibited & INHIBIT_WORD_COMPLETIONS))
            add_document_words();
        return std::move(list);
    }

private:
    bool api_only() const { return flags & completion_flag::api_completions_only; }

    bool takes_plain_words() const
    {
        return !list.mixed && !list.exact && !api_only() && !(insert_best && prefix.empty());
    }

    // Asked anew each time, since a plugin may have changed the grammar, whose scopes go with it.
    NameStack scope() const { return wordScope(view->buffer()->storage(), { caret - std::ssize(prefix), caret }); }

    bool all_carets_follow_prefix() const
    {
        return std::ranges::all_of(view->selectionSet(),
                                   [&](SelectionRegion region) { return word_before(view, region.b) == prefix; });
    }

    std::vector<Snippet*> punctuation_snippets() const
    {
        std::vector<Snippet*> found;
        if (insert_best && !api_only())
            SnippetManager::instance()->extractPunctuationSnippets(
                view->buffer()->substr({ beginningOfHardLine(view, caret), caret }),
                view->buffer()->options.wordSeparators.c_str(), scope(), &found);
        return found;
    }

    const_substring keep(const_substring text) { return dupstr(text, list.arena.get()); }

    // The row shows its own text, and is matched by the key. Without a snippet, the plain text is inserted.
    void add(const_substring row_text, const_substring key, const_substring trigger, const_substring snippet,
             const_substring plain_text)
    {
        list.entries.push_back(make_filter_entry(key, list.arena.get(), false));
        list.entries.back().text = keep(row_text);
        list.candidates.push_back({ keep(trigger), keep(snippet.empty() ? plain_text : snippet), !snippet.empty() });
    }

    void note_key(const std::wstring& key)
    {
        seen.insert(key);
        list.mixed |= !strip_trailing_word(view, key).empty();
    }

    void add_snippets(std::vector<Snippet*>& snippets)
    {
        std::ranges::stable_sort(snippets, {}, [](const Snippet* snippet) { return snippet->tabTrigger.size(); });
        for (const Snippet* snippet : snippets)
        {
            const std::string trigger = toUtf8(snippet->tabTrigger);
            const std::string hint = toUtf8(snippet->description.empty() ? snippet->fileName : snippet->description);
            add(trigger + '\t' + hint, trigger, trigger, toUtf8(snippet->contents), trigger);
            seen.insert(snippet->tabTrigger.str());
        }
    }

    // Answers the INHIBIT flags.
    unsigned add_plugin_completions()
    {
        if (!control->get_handler())
            return 0;
        std::vector<int64_t> carets;
        for (const SelectionRegion region : view->selectionSet())
            carets.push_back(region.b);

        std::vector<completion_record> records;
        unsigned inhibited = 0;
        control->get_handler()->on_query_completions(toUtf8(prefix), carets, &records, &inhibited);
        if (!list.exact)
            for (const completion_record& record : records)
                add_record(record);
        return inhibited;
    }

    void add_record(const completion_record& record)
    {
        const std::wstring key = fromUtf8(before_hint(record.trigger)).substr(0, max_key_length);
        if (key.empty() && insert_best)
            return;
        note_key(key);
        const std::string& row_text = record.display_text.empty() ? record.trigger : record.display_text;
        add(row_text, toUtf8(key), toUtf8(key), record.contents, before_hint(row_text));
    }

    void add_file_completions()
    {
        std::vector<completion_loader::completion> found;
        g_completion_loader->extract_completions(toUtf8(prefix), scope(), &found);
        for (const auto& [trigger, contents] : found)
        {
            const std::wstring wide = fromUtf8(trigger);
            note_key(wide.substr(0, max_key_length));
            const std::string word = toUtf8(strip_leading_separators(view, wide));
            add(trigger == word ? word : word + '\t' + trigger.str(), word, trigger, contents, trigger);
        }
    }

    void add_document_words()
    {
        // A popup that opened by itself and commits on Enter must be able to offer just what has been typed.
        const bool commit_on_tab = view_setting(view, "auto_complete_commit_on_tab", false);
        if (commit_on_tab || !(flags & completion_flag::disable_auto_insert))
            seen.insert({ prefix, word_around(view, caret) });

        memory_arena scratch(candidate_list::arena_block_size);
        std::vector<zevur::usubstring> words;
        view->buffer()->extractWords(caret, commit_on_tab ? min_word_length_for_tab : 0, prefix, words, &scratch);
        for (const zevur::usubstring word : words)
        {
            const std::string text = toUtf8(word);
            if (text.empty() || seen.contains(word))
                continue;
            list.entries.push_back(make_filter_entry(text, list.arena.get(), false));
            list.candidates.push_back({ list.entries.back().text, list.entries.back().text });
        }
    }

    zuradev_text_control* const control;
    const SP<TextBufferView>& view;
    const bool insert_best;
    const unsigned flags;
    const int64_t caret;
    const std::wstring prefix;

    candidate_list list;
    std::unordered_set<std::wstring, usubstring_hash, std::equal_to<>> seen; // no word of the document repeats these
};

} // namespace

std::optional<candidate_list> gather_candidates(zuradev_text_control* control, bool insert_best, unsigned flags)
{
    if (control->view->selectionSet().empty())
        return std::nullopt;
    return gathering(control, insert_best, flags).run();
}
