#include "application/find/find_highlights.h"

#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char regions_name[] = "find";
constexpr int delay_ms = 50;
constexpr std::chrono::milliseconds at_once(10);
constexpr int64_t max_document_size = 1024 * 1024;

} // namespace

find_highlights::find_highlights() = default;

find_highlights::~find_highlights() = default;

void find_highlights::show_soon(const SP<TextBufferView>& in, const std::wstring& text, unsigned flags,
                                SelectionSet within)
{
    if (in != view)
        remove();
    view = in;
    edit_count = view->buffer()->editCount();
    was_reading = view->buffer()->isReading();
    search.stop();
    next_search.start([this, wanted = request{ text, flags, std::move(within) }] { find_matches(wanted); }, delay_ms);
}

void find_highlights::remove()
{
    next_search.stop();
    search.stop();
    if (shown)
        show(std::nullopt);
    view.reset();
}

bool find_highlights::are_stale() const
{
    return view && (edit_count != view->buffer()->editCount() || was_reading != view->buffer()->isReading() ||
                    (shown && !view->selection()->findAuxSelection(regions_name)));
}

void find_highlights::find_matches(const request& wanted)
{
    if (view->buffer()->size() > max_document_size)
        return show(std::nullopt);
    struct outcome
    {
        std::optional<SelectionSet> matches;
        std::wstring failure;
    };
    const auto found = std::make_shared<outcome>();
    const auto look = [found, wanted, buffer = view->buffer()] {
        unsigned flags = 0;
        const std::wstring pattern =
            buildRegex(wanted.text, wanted.flags & FIND_REGEX, wanted.flags & FIND_CASE_SENSITIVE,
                       wanted.flags & FIND_WHOLE_WORD, flags);
        try
        {
            SelectionSet matches;
            if (wanted.within.empty())
                buffer->findAll(pattern, flags, matches);
            else
                buffer->findAllWithin(pattern, flags, wanted.within, matches);
            found->matches = std::move(matches);
        }
        catch (const SearchGivenUp& failure)
        {
            found->failure = fromUtf8(failure.what());
        }
        catch (const RegexError&)
        {
            // Most patterns are faulty at some point while they are typed. The search itself tells why.
        }
    };
    const auto finish = [this, found] {
        if (!found->failure.empty() && NotificationManager::alive())
            NotificationManager::instance()->statusMessage(found->failure);
        show(std::move(found->matches));
        return shown;
    };
    search.start(view, { look, finish }, at_once, [](bool) {});
}

void find_highlights::show(std::optional<SelectionSet> matches)
{
    TextBufferSelection& marks = *view->selection();
    shown = matches.has_value();
    if (shown)
        marks.auxSelection(regions_name) = { .regions = std::move(*matches),
                                             .scope = view->buffer()->intern(""),
                                             .flags = AuxSelection::DrawOutlined | AuxSelection::UseHighlightStyle,
                                             .beyondUndo = true };
    else
        marks.eraseAuxSelection(regions_name);
    marks.notifyAuxDataModified();
    view->notifyStatusChanged();
}
