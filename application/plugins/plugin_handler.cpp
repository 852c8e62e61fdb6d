#include "application/plugins/plugin_handler.h"

#include "application/plugins/plugin_loader.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

plugin_handler::plugin_handler(plugin_loader* loader, zuradev_text_control* text_control)
    : loader(loader), text_control(text_control)
{
    loader->register_text_control(text_control);
}

plugin_handler::~plugin_handler()
{
    loader->deregister_text_control(text_control);
}

void plugin_handler::create_commands(command_list* commands)
{
    loader->create_text_commands(get_view(), commands);
}

void plugin_handler::on_new()
{
    loader->run_view_callback("on_new", get_view());
}

void plugin_handler::on_clone()
{
    loader->run_view_callback("on_clone", get_view());
}

void plugin_handler::on_close()
{
    loader->run_buffer_callback("on_close", get_text_buffer());
}

void plugin_handler::on_modified()
{
    loader->run_buffer_callback("on_modified", get_text_buffer());
}

void plugin_handler::on_selection_modified()
{
    loader->run_buffer_callback("on_selection_modified", get_text_buffer());
}

void plugin_handler::on_load()
{
    loader->run_grouped_buffer_callback("on_load", get_text_buffer());
}

void plugin_handler::on_pre_save()
{
    loader->run_grouped_buffer_callback("on_pre_save", get_text_buffer());
}

void plugin_handler::on_post_save()
{
    loader->run_grouped_buffer_callback("on_post_save", get_text_buffer());
}

void plugin_handler::on_activated()
{
    loader->run_view_callback("on_activated", get_view());
}

void plugin_handler::on_deactivated()
{
    loader->run_view_callback("on_deactivated", get_view());
}

bool plugin_handler::on_query_context(const context_match* condition)
{
    return loader->run_query_context_callback("on_query_context", get_view(), condition);
}

void plugin_handler::on_query_completions(const std::string& prefix, const std::vector<int64_t>& locations,
                                          std::vector<completion_record>* completions, unsigned* flags)
{
    loader->run_query_completions_callback("on_query_completions", get_view(), prefix, locations, completions, flags);
}

SP<TextBufferView> plugin_handler::get_view() const
{
    return text_control->view;
}

SP<TextBuffer> plugin_handler::get_text_buffer() const
{
    return text_control->buffer();
}
