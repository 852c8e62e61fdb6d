#include "application/plugins/conversions.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/plugin_loader.h"
#include "application/plugins/python_call.h"
#include "ui/control/context_match.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <boost/python/extract.hpp>

namespace
{

// A view that has closed stays with its document for as long as a plugin keeps it, and is passed over.
SP<TextBufferView> first_view(const TextBuffer& buffer)
{
    const std::vector<TextBufferView*> views = buffer.views();
    const auto shown = std::ranges::find_if(
        views, [](const TextBufferView* view) { return view->control && view->control->get_handler(); });
    if (shown != views.end())
        return *shown;
    return views.empty() ? nullptr : views.front();
}

unsigned read_flags(const bp::object& number)
{
    const unsigned long flags = bp::extract<unsigned long>(number);
    if (!std::in_range<unsigned>(flags))
        raise_error(PyExc_OverflowError, "The flags of completions have 32 bits");
    return unsigned(flags);
}

completion_record read_completion(const bp::object& texts)
{
    if (bp::len(texts) == 2)
        return { .trigger = utf8_of(texts[0]), .contents = utf8_of(texts[1]) };
    return { utf8_of(texts[0]), utf8_of(texts[1]), utf8_of(texts[2]) };
}

} // namespace

void plugin_loader::run_view_callback(const char* name, SP<TextBufferView> view)
{
    enter_python([&] { support_function(name)(wrap_view(view)); });
}

void plugin_loader::run_buffer_callback(const char* name, SP<TextBuffer> buffer)
{
    if (SP<TextBufferView> view = first_view(*buffer))
        run_view_callback(name, std::move(view));
}

void plugin_loader::run_grouped_buffer_callback(const char* name, SP<TextBuffer> buffer)
{
    SP<TextBufferView> view = first_view(*buffer);
    if (!view)
        return;
    const ScopedAction step("", buffer);
    run_view_callback(name, std::move(view));
}

bool plugin_loader::run_query_context_callback(const char* name, SP<TextBufferView> view, const context_match* match)
{
    bool holds = false;
    enter_python([&] {
        const bp::object answer = support_function(name)(wrap_view(view), convert_string(match->key), int(match->op),
                                                         copy_value(match->operand), match->match_all);
        holds = !answer.is_none() && bp::extract<bool>(answer)();
    });
    return holds;
}

void plugin_loader::run_query_completions_callback(const char* name, SP<TextBufferView> view, const std::string& prefix,
                                                   const std::vector<int64_t>& locations,
                                                   std::vector<completion_record>* out, unsigned* flags)
{
    enter_python([&] {
        const bp::object answer =
            support_function(name)(wrap_view(view), convert_string(prefix), list_of(locations, std::identity()));
        if (!PyTuple_Check(answer.ptr()))
            return;
        const bp::list offers = bp::extract<bp::list>(answer[0]);
        *flags = read_flags(answer[1]);
        for (bp::ssize_t i = 0; i < bp::len(offers); ++i)
            if (const bp::object offer = offers[i]; PyTuple_Check(offer.ptr()))
                out->push_back(read_completion(offer));
    });
}
