#include "ui/window/key_dispatch.h"

#include "base/clock.h"
#include "base/unicode.h"
#include "px/menu.h"
#include "ui/control/routing.h"
#include "ui/window/bound_command.h"

namespace
{

// After so long a silence a sequence that has been begun is dropped.
constexpr int64_t sequence_timeout_ms = 1501;

// Such a press is left to the input method, and the bindings get the character that comes of it.
bool is_typing(const px_key_event_t& press)
{
    if (press.key == px_key_space && press.modifiers == 0)
        return true;
    return !(press.key & px_key_special) &&
           !(press.modifiers & (px_modifier_control | px_modifier_alt | px_modifier_super));
}

std::string utf8_of(px_character_event_t character)
{
    char text[5] = {};
    convert_codepoint_to_utf8(int(character.code_point), text);
    return text;
}

void log_input(const input_event& event)
{
    log_helper line;
    if (event.is_character())
    {
        line << "chr evt: " << utf8_of(event.character) << " (0x" << std::hex << event.character.code_point << ')';
        return;
    }
    const auto word = [&](uint32_t bit, const char* text) { return event.key.modifiers & bit ? text : ""; };
    char name[5];
    line << "key evt: " << word(px_modifier_shift, "shift+") << word(px_modifier_control, "control+")
         << word(px_modifier_alt, "alt+") << word(px_modifier_super, "super+") << key_name(event.key.key, name);
}

px_event_t to_platform_event(const input_event& event, const window& owner)
{
    return { .type = event.type, .window = owner.px_window(), .key = event.key, .character = event.character };
}

bool route_context_query(const window* owner, const context_match& condition)
{
    return bool(route_message_using_input_focus(query_context_message{ &condition }, owner->get_root_control()));
}

} // namespace

key_dispatch::key_dispatch(window& owner) : owner(owner)
{
    automata.set_context_callback(std::bind_front(route_context_query, &owner));
}

bool key_dispatch::handle_key(const px_event_t& event)
{
    const int64_t now = time_now_milliseconds();
    if (now - std::exchange(last_key_time, now) >= sequence_timeout_ms)
        clear_input_state();

    if (pre_route_message_using_input_focus(event_message{ &event }, owner.get_root_control()))
        return true;
    const input_event input{ event.type, event.key, event.character };
    if (!input.is_character() && (!input.key.pressed || is_typing(input.key)))
        return deliver_plain(input);
    return match_and_deliver(input);
}

bool key_dispatch::handle_command(const std::string& text)
{
    const_substring name;
    value args;
    return parse_bound_command(text, &name, &args) &&
           route_message_using_input_focus(run_command_message{ name, args }, owner.get_root_control());
}

void key_dispatch::clear_input_state()
{
    if (automata.has_buffered_events())
    {
        automata.clear_buffered_events();
        // The keys that were held back reached no control. A press without a key tells them that there was one.
        px_event_t no_key{ .type = px_event_type::key, .window = owner.px_window(), .key = { .pressed = true } };
        owner.handle_event(&no_key);
    }
    end_prediction(commit_prediction_message{});
}

bool key_dispatch::match_and_deliver(const input_event& event)
{
    if (g_log_input)
        log_input(event);
    std::vector<match_result> results;
    const bool bound = automata.push(event, &results);
    if (!results.empty())
        resolve_prediction(&results);

    bool last_was_taken = false;
    for (const match_result& result : results)
    {
        last_was_taken = result.command.empty() && deliver_plain(result.event);
        if (!result.command.empty() && deliver_command(result))
            px_notify_command_executed(result.command.c_str());
    }
    predict_buffered_characters();
    return bound || last_was_taken;
}

bool key_dispatch::deliver_plain(const input_event& event)
{
    const px_event_t plain = to_platform_event(event, owner);
    return bool(post_route_message_using_input_focus(event_message{ &plain }, owner.get_root_control()));
}

bool key_dispatch::deliver_command(const match_result& result)
{
    const_substring name;
    value args;
    if (!parse_bound_command(result.command, &name, &args))
        return false;
    if (result.any_character && result.event.is_character())
    {
        if (!args.is_map())
            args = value_map();
        args.as_map()["character"] = utf8_of(result.event.character);
    }
    return bool(route_message_using_input_focus(run_command_message{ name, args }, owner.get_root_control()));
}

void key_dispatch::predict_buffered_characters()
{
    std::vector<px_character_event_t> buffered;
    automata.extract_buffered_string_prefix(&buffered);
    if (!buffered.empty() && !prediction_control)
        prediction_control = route_message_using_input_focus(begin_prediction_message{}, owner.get_root_control());

    // A character may move the focus, which ends the prediction.
    while (prediction_control && predicted < buffered.size())
    {
        const px_event_t typed =
            to_platform_event({ .type = px_event_type::character, .character = buffered[predicted++] }, owner);
        SP<control>(prediction_control)->handle_message(event_message{ &typed });
    }
}

// The results begin with the oldest events of the buffer, which are those that were predicted.
void key_dispatch::resolve_prediction(std::vector<match_result>* results)
{
    const auto is_plain = [](const match_result& result) { return result.command.empty(); };
    if (results->size() < predicted || !std::all_of(results->begin(), results->begin() + predicted, is_plain))
        return end_prediction(rollback_prediction_message{});
    results->erase(results->begin(), results->begin() + predicted);
    end_prediction(commit_prediction_message{});
}

void key_dispatch::end_prediction(ui_message verdict)
{
    predicted = 0;
    if (const SP<control> predictor = std::exchange(prediction_control, {}))
        predictor->handle_message(verdict);
}
