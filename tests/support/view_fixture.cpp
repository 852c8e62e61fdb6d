#include "tests/support/view_fixture.h"

#include "tests/support/main_loop.h"
#include "tests/support/value_literal.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"
#include "zuradev/ui/text/style/styler_manager.h"

namespace
{

constexpr wchar_t caret_mark = L'|', bar_mark = L'¦', opening_mark = L'«', closing_mark = L'»';

} // namespace

marked_text marked_text::parse(const std::string& marked)
{
    marked_text result;
    std::optional<int64_t> first_end;
    for (wchar_t c : fromUtf8(marked))
    {
        const auto here = int64_t(result.text.size());
        if (c == caret_mark)
            result.selection.unsafeAdd({ here, here });
        else if (c != opening_mark && c != closing_mark)
            result.text += c == bar_mark ? caret_mark : c;
        else if (!first_end)
            first_end = here;
        else
        {
            result.selection.unsafeAdd(c == closing_mark ? SelectionRegion(*first_end, here)
                                                         : SelectionRegion(here, *first_end));
            first_end.reset();
        }
    }
    if (first_end)
        throw std::invalid_argument("a selection is not closed: " + marked);
    if (result.selection.empty())
        result.selection.add({ 0, 0 });
    return result;
}

std::string marked_text::str() const
{
    std::wstring marked = text;
    std::ranges::replace(marked, caret_mark, bar_mark);
    // From the back, so that the offsets hold. One outside the text throws.
    for (size_t i = selection.size(); i-- > 0;)
    {
        const SelectionRegion region = selection[i];
        const bool forwards = region.a < region.b;
        marked.insert(size_t(region.end()), 1, region.empty() ? caret_mark : forwards ? closing_mark : opening_mark);
        if (!region.empty())
            marked.insert(size_t(region.begin()), 1, forwards ? opening_mark : closing_mark);
    }
    return toUtf8(marked);
}

engine_fixture::engine_fixture(const std::vector<std::string>& shipped) : grammar_fixture(shipped)
{
    StylerManager::startup();
    MetaInfoManager::startup();
    DictionaryManager::startup();
    g_canvas = &canvas;
}

engine_fixture::~engine_fixture()
{
    // Work that is waiting keeps views alive.
    drain_main_queue();
    g_canvas = nullptr;
    DictionaryManager::shutdown();
    MetaInfoManager::shutdown();
    StylerManager::shutdown();
}

view_fixture::view_fixture(const std::string& marked, const std::string& options)
    : buffer(make_sp<TextBuffer>()), view(buffer->addView(g_canvas))
{
    auto layer = make_sp<settings>(parsed(options).as_map());
    layer->add_parent(make_sp<settings>(value_map{ { "font_face", "#Null" }, { "word_wrap", false } }));
    view->options(layer);
    view->viewport.translationChanged = [&viewport = view->viewport](point target, bool) {
        viewport.setRenderTranslation(target, target);
    };
    resize(400, 100);
    reset(marked);
}

void view_fixture::reset(const std::string& marked)
{
    marked_text contents = marked_text::parse(marked);
    buffer->clear(false);
    buffer->storage().insertCharacters(0, contents.text);
    view->mutableSelectionSet() = std::move(contents.selection);
    view->setTranslation({}, false);
}

void view_fixture::set(const std::string& options)
{
    for (const value added = parsed(options); const auto& [key, setting] : added.as_map())
        view->options()->values[key] = setting;
    view->options()->notify_change();
}

void view_fixture::resize(double width, double height)
{
    view->viewport.width = width;
    view->viewport.height = height;
    view->wrapWidth(float(width));
}

std::string view_fixture::marked() const
{
    return marked_text{ buffer->str(), view->selectionSet() }.str();
}

std::string view_fixture::text() const
{
    return toUtf8(buffer->str());
}
