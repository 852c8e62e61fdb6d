#include "application/shell/about_window.h"

#include "base/build_info.h"
#include "px/event.h"
#include "px/keys.h"
#include "px/render_context.h"
#include "ui/control/meta_class.h"
#include "ui/font/system_fonts.h"
#include "ui/input/input_automata.h"
#include "ui/window/window.h"

#include <cmath>

namespace
{

constexpr double about_width = 325;
constexpr double about_height = 130;
constexpr double line_gap = 10;

constexpr color background = { 0x21, 0x26, 0x33, 0xFF };
constexpr color title_ink = { 0xF3, 0xF5, 0xFA, 0xFF };
constexpr color detail_ink = { 0x9A, 0xA3, 0xB8, 0xFF };

class about_window final : public control
{
public:
    ~about_window() override
    {
        px_destroy_font(title_font);
        px_destroy_font(font);
    }

    const meta_class* get_class() const override
    {
        static const meta_class about("about_window", create_property_map(), control::class_get_class());
        return &about;
    }

    bool pre_handle_event(const px_event_t* event) override
    {
        if (event->type != px_event_type::key || event->key.key != px_key_escape)
            return false;
        if (event->key.pressed)
            px_stop_modal_window(get_px_window(), -1);
        return true;
    }

    void draw(px_render_context* context, rect area) override
    {
        const std::string version = std::string("Version ") + app_public_version() + ", Build " + app_build_number();
        const double title_height = px_font_line_height(title_font) + line_gap;
        const double top = std::round((bounds().height() - title_height - px_font_line_height(font)) / 2);

        context->draw_rect(area, background);
        draw_centred(context, title_font, top, title_ink, product_name);
        draw_centred(context, font, top + title_height, detail_ink, version.c_str());
    }

private:
    void draw_centred(px_render_context* context, px_font_t* face, double top, color ink, const char* text) const
    {
        context->draw_text(face, { std::round((bounds().width() - px_measure_string(face, text)) / 2), top }, ink,
                           text);
    }

    px_font_t* const title_font = get_system_title_font(0);
    px_font_t* const font = get_system_font(0);
};

} // namespace

void show_about_window(window* parent, const theme* look, const binding_map* key_map)
{
    constexpr uint32_t flags = px_window_secondary | px_window_fixed_size | px_window_modal;
    window* about = window::create(parent, about_width, about_height, "", flags, make_sp<about_window>(), look);
    if (!about)
        return;
    about->get_input_automata()->set_binding_map(key_map);
    px_run_modal_window(about->px_window());
}
