#pragma once

#include "px/geometry.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

struct px_event_t;
struct px_key_event_t;

// Character positions in a text. A negative begin means no range.
struct px_range_t
{
    int64_t begin = -1;
    int64_t end = -1;

    bool operator==(const px_range_t&) const = default;
};

// The focused text, as an input method sees it. What is still being composed is "marked": it stands in the text until
// the input method commits, and the result then arrives as character events. Texts are UTF-8, places are in the
// window's coordinates.
class px_input_client
{
public:
    px_input_client() = default;
    px_input_client(const px_input_client&) = delete;
    px_input_client& operator=(const px_input_client&) = delete;
    virtual ~px_input_client() = default;

    // Expires when the client is deleted. Locking it does not keep the client alive.
    std::weak_ptr<px_input_client> lifetime() const { return self; }

    // False while the text is still being read. Keys then wait for it.
    virtual bool takes_keys() { return true; }
    virtual bool has_marked_range() = 0;
    virtual px_range_t marked_range() = 0;
    // The text takes the place of the marked one, or of the selection when nothing is marked; `selected` counts from
    // the start of the new text. The empty text ends the composition.
    virtual void insert_marked_text(const char* text, px_range_t selected, px_range_t replacement) = 0;
    // Deletes the marked text.
    virtual void clear_marked_text() = 0;

    virtual px_range_t selected_range() = 0;
    // The range may reach beyond the end of the text.
    virtual std::string get_substring(px_range_t range) = 0;
    virtual void insert_text(const char* text, px_range_t replaced) = 0;

    virtual int64_t character_index_for_point(point position) = 0;
    virtual rect bounds_for_range(px_range_t range) = 0;

private:
    const std::shared_ptr<px_input_client> self{ this, [](px_input_client*) {} };
};
