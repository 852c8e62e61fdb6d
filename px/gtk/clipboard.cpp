#include "px/clipboard.h"

#include "base/log.h"
#include "px/gtk/application_state.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/text_transfer.h"
#include "px/main_queue.h"

#include <gdk/gdkx.h>

#include <map>
#include <utility>
#include <vector>

void (*g_show_clipboard_failure)(const char* message) = nullptr;

namespace
{

constexpr unsigned max_silence_ms = 1000;

// What is on a clipboard, or as much of it as could be read.
struct contents : px_clipboard_contents
{
    std::string type; // of the data
};

contents g_find_clipboard;
// What this program has on the desktop's clipboards.
std::map<GtkClipboard*, const contents*> g_offered;

px_selection_callback* g_selection_owner = nullptr; // has heard of its gain, and not yet of its loss
bool g_selection_advertised = false;

// Null for those that the desktop does not keep.
GtkClipboard* desktop_clipboard(px_clipboard_t clipboard)
{
    if (!gdk_display_get_default() || clipboard > px_clipboard_t::selection)
        return nullptr;
    return gtk_clipboard_get(clipboard == px_clipboard_t::general ? GDK_SELECTION_CLIPBOARD : GDK_SELECTION_PRIMARY);
}

// Giving.

bool offer(GtkClipboard* clipboard, const target_list& targets, GtkClipboardGetFunc on_request,
           GtkClipboardClearFunc on_loss, void* argument)
{
    int count = 0;
    GtkTargetEntry* table = gtk_target_table_new_from_list(targets.get(), &count);
    const bool taken = gtk_clipboard_set_with_data(clipboard, table, count, on_request, on_loss, argument);
    gtk_target_table_free(table, count);
    return taken;
}

void offer_contents(GtkClipboard* clipboard, contents copied)
{
    constexpr unsigned extra_data = 1; // GTK hands this back with a request for the type
    const target_list targets = text_targets();
    if (copied.data)
        gtk_target_list_add(targets.get(), gdk_atom_intern(copied.type.c_str(), false), 0, extra_data);

    const auto on_request = [](GtkClipboard*, GtkSelectionData* transfer, unsigned wanted, void* argument) {
        const contents& kept = *static_cast<contents*>(argument);
        if (wanted == extra_data)
            gtk_selection_data_set(transfer, gtk_selection_data_get_target(transfer), 8,
                                   reinterpret_cast<const guchar*>(kept.data->data()), int(kept.data->size()));
        else
            guarded([&] { put_text(transfer, kept.text->view().view()); });
    };
    const auto on_loss = [](GtkClipboard*, void* argument) {
        std::erase_if(g_offered, [argument](const auto& offered) { return offered.second == argument; });
        delete static_cast<contents*>(argument);
    };

    auto* kept = new contents(std::move(copied));
    if (!offer(clipboard, targets, on_request, on_loss, kept))
    {
        log_helper() << "Unable to copy: the desktop refused the clipboard";
        return on_loss(clipboard, kept);
    }
    g_offered[clipboard] = kept;
    if (clipboard == desktop_clipboard(px_clipboard_t::general))
        gtk_clipboard_set_can_store(clipboard, nullptr, 0);
}

// Null when another program has taken the clipboard, which the server knows before GTK has heard of it.
const contents* own_contents(GtkClipboard* clipboard)
{
    const auto offered = g_offered.find(clipboard);
    return offered != g_offered.end() && gdk_selection_owner_get(gtk_clipboard_get_selection(clipboard))
               ? offered->second
               : nullptr;
}

void set_selection_owner(px_selection_callback* owner)
{
    px_selection_callback* previous = std::exchange(g_selection_owner, owner);
    if (owner == previous)
        return;
    if (owner)
        owner->selection_gained();
    if (previous)
        previous->selection_lost();
}

void on_selection_request(GtkClipboard*, GtkSelectionData* transfer, unsigned, void*)
{
    if (!g_selection_owner)
        return;
    guarded([&] {
        string_buffer text;
        g_selection_owner->extract_contents(&text);
        put_text(transfer, text.view().view());
    });
}

// GTK says this also when the selection is only advertised again, and at any moment, even in the middle of a paste.
void on_selection_loss(GtkClipboard*, void*)
{
    g_selection_advertised = false;
    px_set_timeout(
        [] {
            if (!g_selection_advertised)
                set_selection_owner(nullptr);
        },
        0);
}

// Taking.

// Asks the owner of a clipboard for one target after the other, until it has been silent for too long.
class clipboard_reader
{
public:
    using transfer_ptr = c_ptr<GtkSelectionData, gtk_selection_data_free>;

    explicit clipboard_reader(GtkClipboard* clipboard) : clipboard(clipboard)
    {
        restart_timer();
        gdk_window_add_filter(nullptr, on_native_event, this);
    }

    ~clipboard_reader()
    {
        gdk_window_remove_filter(nullptr, on_native_event, this);
        g_clear_handle_id(&timer, g_source_remove);
    }

    std::vector<GdkAtom> targets()
    {
        GdkAtom* atoms = nullptr;
        int count = 0;
        const transfer_ptr list = fetch(gdk_atom_intern_static_string("TARGETS"));
        if (!list || !gtk_selection_data_get_targets(list.get(), &atoms, &count))
            return {};
        const c_ptr<GdkAtom, g_free> owned(atoms);
        return { atoms, atoms + count };
    }

    // Null when time is up.
    transfer_ptr fetch(GdkAtom target)
    {
        // Shared with the request, which may be answered long after this has given up.
        using mailbox = std::shared_ptr<transfer_ptr>;
        const auto on_answer = [](GtkClipboard*, GtkSelectionData* transfer, void* argument) {
            const std::unique_ptr<mailbox> answer(static_cast<mailbox*>(argument));
            (*answer)->reset(gtk_selection_data_copy(transfer));
        };

        const mailbox answer = std::make_shared<transfer_ptr>();
        if (timer)
            gtk_clipboard_request_contents(clipboard, target, on_answer, new mailbox(answer));
        while (timer && !*answer)
            g_main_context_iteration(nullptr, true);
        return std::move(*answer);
    }

private:
    void restart_timer()
    {
        const auto on_time_up = [](void* self) {
            constexpr char message[] = "Unable to read the clipboard: its owner does not answer";
            log_helper() << message;
            if (g_show_clipboard_failure)
                guarded([&] { g_show_clipboard_failure(message); });
            static_cast<clipboard_reader*>(self)->timer = 0;
        };
        g_clear_handle_id(&timer, g_source_remove);
        timer = g_timeout_add_once(max_silence_ms, on_time_up, this);
    }

    // Every answer, and every piece of a long one, is put into this property.
    static GdkFilterReturn on_native_event(GdkXEvent* native, GdkEvent*, void* argument)
    {
        const XEvent& event = *static_cast<XEvent*>(native);
        auto* self = static_cast<clipboard_reader*>(argument);
        if (self->timer && event.type == PropertyNotify &&
            event.xproperty.atom == gdk_x11_get_xatom_by_name("GDK_SELECTION"))
            self->restart_timer();
        return GDK_FILTER_CONTINUE;
    }

    event_hold hold;
    GtkClipboard* const clipboard;
    unsigned timer = 0; // 0 when time is up
};

// Only what the owner lists is asked for, since some answer any request with the text.
contents read(GtkClipboard* clipboard, bool with_text, const std::string& type)
{
    if (const contents* own = own_contents(clipboard))
        return *own;
    clipboard_reader reader(clipboard);
    const std::vector<GdkAtom> targets = reader.targets();
    contents found{ {}, type };
    if (const GdkAtom target = best_text_target(targets); target && with_text)
        found.text = received_text(reader.fetch(target).get());
    if (const GdkAtom target = gdk_atom_intern(type.c_str(), false); std::ranges::count(targets, target) > 0)
        found.data = received_bytes(reader.fetch(target).get());
    return found;
}

// Of the contents only the data of that type.
contents read(px_clipboard_t clipboard, bool with_text, const_substring type)
{
    GtkClipboard* shared = desktop_clipboard(clipboard);
    contents found;
    if (shared)
        found = read(shared, with_text, type.str());
    else if (clipboard == px_clipboard_t::find)
        found = g_find_clipboard;
    if (type.empty() || found.type != type)
        found.data.reset();
    return found;
}

} // namespace

void px_copy_to_clipboard(px_clipboard_t clipboard, const_substring text, const_substring type, const_substring data)
{
    px_copy_to_clipboard(clipboard, valid_text(text), type, data);
}

void px_copy_to_clipboard(px_clipboard_t clipboard, shared_text text, const_substring type, const_substring data)
{
    contents copied{ { std::move(text), std::nullopt }, type.str() };
    if (!type.empty())
        copied.data = data.str();

    if (clipboard == px_clipboard_t::find)
        g_find_clipboard = std::move(copied);
    else if (GtkClipboard* shared = desktop_clipboard(clipboard))
        offer_contents(shared, std::move(copied));
}

bool px_copy_from_clipboard(px_clipboard_t clipboard, string_buffer* text, const_substring type, string_buffer* data)
{
    if (!desktop_clipboard(clipboard) && clipboard != px_clipboard_t::find)
        return false;
    const bool with_data = data && !type.empty();
    const px_clipboard_contents found = read(clipboard, text != nullptr, with_data ? type : const_substring());
    if (text)
    {
        text->clear();
        if (found.text)
            text->append(*found.text);
    }
    if (with_data && found.data)
        data->append(*found.data);
    return (!text || found.text) && (!with_data || found.data);
}

px_clipboard_contents px_share_clipboard(px_clipboard_t clipboard, const_substring type)
{
    return read(clipboard, true, type);
}

void px_advertise_selection(px_window_t*, px_selection_callback* owner)
{
    GtkClipboard* primary = desktop_clipboard(px_clipboard_t::selection);
    g_selection_advertised =
        primary && offer(primary, text_targets(), on_selection_request, on_selection_loss, nullptr);
    set_selection_owner(g_selection_advertised ? owner : nullptr);
}

void store_clipboard()
{
    if (GtkClipboard* general = desktop_clipboard(px_clipboard_t::general))
    {
        const event_hold hold;
        gtk_clipboard_store(general);
    }
}
