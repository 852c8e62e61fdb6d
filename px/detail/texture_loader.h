#pragma once

#include "base/hash.h"
#include "px/color.h"
#include "px/detail/load_image.h"
#include "px/texture.h"

#include <cairo.h>

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <unordered_map>

// Pixels together with the cairo surface over them.
class texture_image
{
public:
    texture_image() = default;
    explicit texture_image(image_buffer pixels);
    texture_image(texture_image&&) = default;
    // The old surface goes before its pixels.
    texture_image& operator=(texture_image other);

    const image_buffer& buffer() const { return buffer_; }
    // Null when there is no image.
    cairo_surface_t* surface() const { return surface_.get(); }

private:
    struct surface_deleter
    {
        void operator()(cairo_surface_t* surface) const;
    };

    image_buffer buffer_;
    std::unique_ptr<cairo_surface_t, surface_deleter> surface_;
};

// Slot 0 holds the image for scale 1, and slot 1 the one for scale 2, which only textures from files have. Most screens
// never need that, so it is made when it is first asked for.
struct texture_data
{
    unsigned ref_count = 0; // 0 while the id is free; every pending read holds one
    std::string path;
    unsigned pending = 0;
    unsigned generation = 0;                    // counts the loads, so that the image of an overtaken one is dropped
    std::vector<std::function<void()>> waiting; // callbacks, until nothing is pending
    texture_image slots[2];
    std::string double_file;                               // the contents of the "@2x" file, until it is decoded
    std::map<std::pair<int, color>, texture_image> tinted; // by slot and tint
};

// Owns all textures. px/texture.h says what the operations do. Main thread only; it outlives the reads that it starts.
class texture_loader
{
public:
    unsigned load_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context);
    void reload_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context);
    unsigned create_texture(int width, int height, bool has_alpha);

    void inc_ref_texture(unsigned id);
    void release_texture(unsigned id);

    // Null for an id that is not in use.
    texture_data* get_texture_data(unsigned id);
    vector2i texture_size(unsigned id);
    bool texture_loaded(unsigned id);
    const char* texture_path(unsigned id);

    // Surfaces are borrowed until the texture is released or reloaded, or a read of it ends. Null when there is none.
    cairo_surface_t* texture_surface(unsigned id, int slot);
    // The image with every channel multiplied by the tint's, made once. An empty slot gives that of slot 0.
    cairo_surface_t* tinted_texture_surface(unsigned id, int slot, color tint);

private:
    class read_texture_callback;

    unsigned allocate();
    void start_reads(unsigned id, px_file_system* fs, px_texture_callback callback, void* context);
    void finish_read(unsigned id, unsigned generation, const std::function<void(texture_data&)>& keep);

    std::deque<texture_data> textures = std::deque<texture_data>(1); // by id; the first is never used
    std::unordered_map<std::string, unsigned, substring_hash, std::equal_to<>> ids_by_path;
    std::vector<unsigned> free_ids;
};

// Made by px_init_services.
extern texture_loader* g_texture_loader;
