#include "px/texture.h"

#include "base/file.h"
#include "base/log.h"
#include "px/detail/texture_loader.h"

namespace
{
cairo_status_t append_to_string(void* text, const unsigned char* data, unsigned size)
{
    static_cast<std::string*>(text)->append(data, data + size);
    return CAIRO_STATUS_SUCCESS;
}
} // namespace

unsigned px_load_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context)
{
    return g_texture_loader->load_texture(path, fs, callback, context);
}

void px_reload_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context)
{
    g_texture_loader->reload_texture(path, fs, callback, context);
}

unsigned px_create_texture(int width, int height, bool has_alpha)
{
    return g_texture_loader->create_texture(width, height, has_alpha);
}

void px_inc_ref_texture(unsigned id)
{
    g_texture_loader->inc_ref_texture(id);
}

void px_release_texture(unsigned id)
{
    g_texture_loader->release_texture(id);
}

vector2i px_texture_size(unsigned id)
{
    return g_texture_loader->texture_size(id);
}

const char* px_texture_path(unsigned id)
{
    return g_texture_loader->texture_path(id);
}

bool px_texture_loaded(unsigned id)
{
    return g_texture_loader->texture_loaded(id);
}

void px_save_texture(unsigned id, const char* path)
{
    cairo_surface_t* surface = g_texture_loader->texture_surface(id, 0);
    if (!surface)
        return;

    std::string png;
    const cairo_status_t status = cairo_surface_write_to_png_stream(surface, append_to_string, &png);
    std::string reason = cairo_status_to_string(status);
    if (status != CAIRO_STATUS_SUCCESS || !write_file(path, png.data(), png.size(), &reason))
        log_helper() << "Unable to write " << path << ": " << reason;
}
