// View: questions about its text. Whatever takes a point clamps it.
#include "application/overlay/symbols.h"
#include "application/plugins/region_class.h"
#include "application/plugins/view_class.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/selection_queries.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/scope/meta_info.h"

#include <boost/python/dict.hpp>

#include <sstream>

namespace
{

// Selection, lines and words. Several methods are editing operations just as they are.

SP<RegionSet> selHelper(const view_handle& view)
{
    return make_sp<RegionSet>(view);
}

bp::list splitIntoIntersectingLinesHelper(const view_handle& view, const SelectionRegion& region)
{
    SelectionSet lines;
    splitIntoIntersectingLines(view, region, lines);
    return selectionSetToList(lines);
}

bp::list splitIntoLinesHelper(const view_handle& view, const SelectionRegion& region)
{
    SelectionSet pieces;
    splitIntoLines(view, region, pieces);
    return selectionSetToList(pieces);
}

// The inside of a word is no boundary, and the module has no constant for it.
unsigned classifyHelper(const view_handle& view, int64_t point)
{
    return classifyPoint(view, point) & ~CLASS_INSIDE_WORD;
}

bp::tuple rowcolHelper(const view_handle& view, int64_t point)
{
    int row = 0, column = 0;
    view->buffer()->extractRowColumn(point, row, column);
    return bp::make_tuple(row, column);
}

int64_t textPointHelper(const view_handle& view, int row, int column)
{
    return view->buffer()->extractTextPoint(row, column);
}

// Scopes.

bp::object scopeNameHelper(const view_handle& view, int64_t point)
{
    return convert_string(view->buffer()->syntaxName(point));
}

bp::object syntaxNameHelper(const view_handle& view, int64_t point)
{
    std::istringstream outermost_first(view->buffer()->syntaxName(point).str());
    std::string innermost_first;
    for (std::string part; outermost_first >> part;)
        innermost_first.insert(0, part + ' ');
    return convert_string(innermost_first);
}

SelectionRegion extractScopeHelper(const view_handle& view, int64_t point)
{
    return view->buffer()->extractScope(point, true);
}

bool matchSelectorHelper(const view_handle& view, int64_t point, const utf8_text& selector)
{
    return view->buffer()->matchSelector(point, selector);
}

uint64_t scoreSelectorHelper(const view_handle& view, int64_t point, const utf8_text& selector)
{
    return view->buffer()->scoreSelector(point, selector);
}

bp::list find_by_selector(const view_handle& view, const utf8_text& selector)
{
    selector_set include;
    include.add_selector(selector.c_str());
    std::vector<std::pair<SelectionRegion, int>> found;
    view->buffer()->findByScopes(include, {}, found);
    return list_of(found, [](const auto& match) { return match.first; });
}

bp::dict variable_as_dict(const std::pair<const std::string, std::string>& variable)
{
    bp::dict result;
    result["name"] = convert_string(variable.first);
    result["value"] = convert_string(variable.second);
    return result;
}

bp::object metaInfoHelper(const view_handle& view, const wide_text& key, int64_t point)
{
    const MetaInfoManager& manager = *MetaInfoManager::instance();
    const NameStack scope = view->buffer()->syntaxNameStack(point);
    if (key == L"shellVariables")
        return list_of(manager.dictMetaInfo(key, scope), variable_as_dict);
    const boost::any* const found = manager.metaInfo(key, scope);
    return found ? copyPropertyList(*found) : bp::object();
}

// Searches. The library makes a RuntimeError of a RegexError.

bp::object findHelper(const view_handle& view, const wide_text& pattern, int64_t start, int flags)
{
    const TextBuffer& buffer = *view->buffer();
    const SelectionRegion match = buffer.findFrom(pattern, unsigned(flags), buffer.storage().clamped(start));
    return match.a < 0 ? bp::object() : bp::object(match);
}

bp::object findHelper2(const view_handle& view, const wide_text& pattern, int64_t start)
{
    return findHelper(view, pattern, start, 0);
}

bp::list findAllHelper(const view_handle& view, const wide_text& pattern, int flags)
{
    SelectionSet matches;
    view->buffer()->findAll(pattern, unsigned(flags), matches);
    return selectionSetToList(matches);
}

bp::list findAllHelper2(const view_handle& view, const wide_text& pattern)
{
    return findAllHelper(view, pattern, 0);
}

bp::list findAllHelper3(const view_handle& view, const wide_text& pattern, int flags, const wide_text& format,
                        bp::list extractions)
{
    SelectionSet matches;
    TextBuffer::Replacements texts;
    view->buffer()->findAll(pattern, unsigned(flags), matches, &format, &texts);
    for (const std::wstring& text : texts)
        extractions.append(text);
    return selectionSetToList(matches);
}

// What the editor gathers from the text.

bp::list getSymbols(const view_handle& view)
{
    return list_of(get_symbols(view),
                   [](const auto& symbol) { return bp::make_tuple(symbol.first, convert_string(symbol.second)); });
}

bp::list extractCompletionsHelper(const view_handle& view, const wide_text& prefix, int64_t point)
{
    const TextBuffer& buffer = *view->buffer();
    std::vector<std::wstring> words;
    buffer.extractCompletions(std::clamp<int64_t>(point, -1, buffer.size()), prefix, words);
    return list_of(words, std::identity());
}

bp::list extractCompletionsHelper2(const view_handle& view, const wide_text& prefix)
{
    return extractCompletionsHelper(view, prefix, -1);
}

bp::list find_all_results_helper(const view_handle& view)
{
    std::vector<result_desc> results;
    if (view->control)
        view->control->find_all_results(&results);
    return list_of(results, [](const result_desc& r) { return bp::make_tuple(convert_string(r.file), r.line, r.col); });
}

} // namespace

void define_view_queries(view_class& methods)
{
    methods.def("sel", selHelper)
        .def("has_non_empty_selection_region", hasNonEmptySelectionRegion)
        .def("line", expandPointToHardLine)
        .def("line", expandToHardLine)
        .def("full_line", expandPointToHardLineIncludingNewline)
        .def("full_line", expandToHardLineIncludingNewline)
        .def("lines", splitIntoIntersectingLinesHelper)
        .def("split_by_newlines", splitIntoLinesHelper)
        .def("word", expandPointToWord)
        .def("word", expandRegionToWord)
        .def("classify", classifyHelper)
        .def("indented_region", expandToIndentation)
        .def("indentation_level", indentationLevel)
        .def("rowcol", rowcolHelper)
        .def("text_point", textPointHelper)
        .def("scope_name", scopeNameHelper)
        .def("syntax_name", syntaxNameHelper)
        .def("extract_scope", extractScopeHelper)
        .def("match_selector", matchSelectorHelper)
        .def("score_selector", scoreSelectorHelper)
        .def("find_by_selector", find_by_selector)
        .def("meta_info", metaInfoHelper)
        .def("find", findHelper)
        .def("find", findHelper2)
        .def("find_all", findAllHelper)
        .def("find_all", findAllHelper2)
        .def("find_all", findAllHelper3)
        .def("get_symbols", getSymbols)
        .def("extract_completions", extractCompletionsHelper)
        .def("extract_completions", extractCompletionsHelper2)
        .def("find_all_results", find_all_results_helper);
}
