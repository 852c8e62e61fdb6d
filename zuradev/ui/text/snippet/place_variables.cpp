#include "zuradev/ui/text/snippet/place_variables.h"

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

std::optional<std::wstring> builtInVariable(const std::wstring& name, const SP<TextBufferView>& view,
                                            SelectionRegion selection)
{
    const TextBuffer& buffer = *view->buffer();
    const int64_t start = selection.begin();
    if (name == L"SELECTION" || name == L"TM_SELECTED_TEXT")
        return buffer.substr(selection);
    if (name == L"TM_LINE_INDEX")
        return std::to_wstring(start - beginningOfHardLine(view, start));
    if (name == L"TM_LINE_NUMBER")
        return std::to_wstring(buffer.storage().countNewlinesUntil(start) + 1);
    if (name == L"TM_FILEPATH" && buffer.source())
        return buffer.source()->description();
    if (name == L"TM_FILENAME" && buffer.source())
        return buffer.source()->shortDescription();
    if (name == L"TM_CURRENT_WORD")
        return buffer.substr(expandPointToWord(view, start));
    if (name == L"TM_CURRENT_LINE")
        return buffer.substr(expandPointToHardLine(view, start));
    if (name == L"TM_TAB_SIZE")
        return std::to_wstring(buffer.options.tabSize);
    if (name == L"TM_SOFT_TABS")
        return buffer.options.translateTabsToSpaces ? L"YES" : L"NO";
    return std::nullopt;
}

} // namespace

PlaceVariables::PlaceVariables(const SnippetNode& body, SnippetVariables given) : given(std::move(given))
{
    collectNames(body);
}

void PlaceVariables::collectNames(const SnippetNode& node)
{
    if (node.type == SnippetNodeType::Placeholder && !node.isField())
        names.insert(node.text);
    if (node.child)
        for (const SnippetNode& child : *node.child)
            collectNames(child);
}

SnippetVariables PlaceVariables::at(const SP<TextBufferView>& view, SelectionRegion selection) const
{
    SnippetVariables variables = given;
    for (const std::wstring& name : names)
        if (auto value = builtInVariable(name, view, selection))
            variables[name] = std::move(*value);

    if (names.empty() || !MetaInfoManager::alive())
        return variables;
    const NameStack scope = view->buffer()->syntaxNameStack(selection.b);
    for (const auto& [name, value] : MetaInfoManager::instance()->dictMetaInfo(L"shellVariables", scope))
        variables[fromUtf8(name)] = fromUtf8(value);
    return variables;
}
