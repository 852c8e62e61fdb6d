#include "px/detail/texture_loader.h"

#include "base/log.h"
#include "base/path.h"
#include "px/file_system.h"

texture_loader* g_texture_loader = nullptr;

namespace
{
constexpr uint64_t max_image_file_size = 1024 * 1024;

// "a/b.png" gives "a/b@2x.png".
std::string double_resolution_path(const_substring path)
{
    const const_substring ext = extension(path);
    const size_t stem_size = path.size() - (ext.empty() ? 0 : ext.size() + 1);
    return path.substr(0, stem_size).str() + "@2x." + ext.str();
}

template <class PixelAt>
image_buffer make_image(uint32_t width, uint32_t height, bool has_alpha, PixelAt pixel_at)
{
    image_buffer image = image_buffer::blank(width, height, has_alpha);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            image.row(y)[x] = pixel_at(x, y);
    return image;
}

image_buffer placeholder()
{
    constexpr uint32_t side = 16, red = 0xFFFF0000, olive = 0xFFAAAA00;
    return make_image(side, side, false, [](uint32_t x, uint32_t) { return x % 2 == 0 ? red : olive; });
}

image_buffer doubled(const image_buffer& source)
{
    return make_image(source.width * 2, source.height * 2, source.has_alpha,
                      [&](uint32_t x, uint32_t y) { return source.row(y / 2)[x / 2]; });
}

void make_double_image(texture_data& texture)
{
    if (texture.slots[1].surface() || texture.path.empty() || texture.pending != 0)
        return;
    image_buffer image;
    if (!decode_image(texture.double_file.data(), texture.double_file.size(), &image))
        image = doubled(texture.slots[0].buffer());
    texture.slots[1] = texture_image(std::move(image));
    texture.double_file = {};
}

image_buffer tinted(const image_buffer& source, color tint)
{
    return make_image(source.width, source.height, source.has_alpha, [&](uint32_t x, uint32_t y) {
        const uint32_t pixel = source.row(y)[x];
        const auto channel = [pixel](int shift, uint32_t factor) {
            return (pixel >> shift & 0xFF) * factor / 255 << shift;
        };
        return channel(24, tint.a) | channel(16, tint.r) | channel(8, tint.g) | channel(0, tint.b);
    });
}
} // namespace

texture_image::texture_image(image_buffer pixels) : buffer_(std::move(pixels))
{
    if (buffer_.pixels.empty())
        return;
    surface_.reset(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(buffer_.pixels.data()),
                                                       buffer_.has_alpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24,
                                                       int(buffer_.width), int(buffer_.height), int(buffer_.stride)));
}

texture_image& texture_image::operator=(texture_image other)
{
    std::swap(buffer_, other.buffer_);
    std::swap(surface_, other.surface_);
    return *this;
}

// Finished first, so that somebody who still holds the surface cannot reach the pixels.
void texture_image::surface_deleter::operator()(cairo_surface_t* surface) const
{
    cairo_surface_finish(surface);
    cairo_surface_destroy(surface);
}

class texture_loader::read_texture_callback : public read_file_callback
{
public:
    read_texture_callback(texture_loader* loader, unsigned id, unsigned generation, int slot)
        : loader(loader), id(id), generation(generation), slot(slot)
    {}

    void async_file_read(const_substring path, const unsigned char* data, uint64_t size) override
    {
        if (slot != 0 || decode_image(data, size, &image))
            return;
        log_helper() << "Unable to decode " << path;
        image = placeholder();
    }

    void main_file_read(const_substring, const unsigned char* data, uint64_t size) override
    {
        loader->finish_read(id, generation, [&](texture_data& texture) {
            if (slot == 0)
                texture.slots[0] = texture_image(std::move(image));
            else
                texture.double_file.assign(data, data + size);
        });
    }

private:
    texture_loader* loader;
    unsigned id;
    unsigned generation;
    int slot;
    image_buffer image;
};

unsigned texture_loader::load_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context)
{
    if (const auto known = ids_by_path.find(path); known != ids_by_path.end())
    {
        const unsigned id = known->second;
        inc_ref_texture(id);
        if (callback)
            callback(id, context);
        return id;
    }

    const unsigned id = allocate();
    textures[id].path = path;
    ids_by_path[path] = id;
    start_reads(id, fs, callback, context);
    return id;
}

void texture_loader::reload_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context)
{
    const auto known = ids_by_path.find(path);
    if (known == ids_by_path.end())
        return;

    texture_data& texture = textures[known->second];
    texture.slots[0] = {};
    texture.slots[1] = {};
    texture.double_file.clear();
    texture.tinted.clear();
    start_reads(known->second, fs, callback, context);
}

unsigned texture_loader::create_texture(int width, int height, bool has_alpha)
{
    texture_image image(image_buffer::blank(uint32_t(std::max(width, 0)), uint32_t(std::max(height, 0)), has_alpha));
    const unsigned id = allocate();
    textures[id].slots[0] = std::move(image);
    return id;
}

void texture_loader::inc_ref_texture(unsigned id)
{
    if (texture_data* texture = get_texture_data(id))
        ++texture->ref_count;
}

void texture_loader::release_texture(unsigned id)
{
    texture_data* texture = get_texture_data(id);
    if (!texture || --texture->ref_count != 0)
        return;

    if (const auto known = ids_by_path.find(texture->path); known != ids_by_path.end() && known->second == id)
        ids_by_path.erase(known);
    *texture = {};
    free_ids.push_back(id);
}

texture_data* texture_loader::get_texture_data(unsigned id)
{
    return id < textures.size() && textures[id].ref_count != 0 ? &textures[id] : nullptr;
}

vector2i texture_loader::texture_size(unsigned id)
{
    const texture_data* texture = get_texture_data(id);
    if (!texture)
        return {};
    const image_buffer& image = texture->slots[0].buffer();
    return { int32_t(image.width), int32_t(image.height) };
}

bool texture_loader::texture_loaded(unsigned id)
{
    const texture_data* texture = get_texture_data(id);
    return texture && texture->pending == 0;
}

const char* texture_loader::texture_path(unsigned id)
{
    const texture_data* texture = get_texture_data(id);
    return texture ? texture->path.c_str() : "";
}

cairo_surface_t* texture_loader::texture_surface(unsigned id, int slot)
{
    texture_data* texture = get_texture_data(id);
    if (texture && slot == 1)
        make_double_image(*texture);
    return texture ? texture->slots[slot].surface() : nullptr;
}

cairo_surface_t* texture_loader::tinted_texture_surface(unsigned id, int slot, color tint)
{
    if (!texture_surface(id, slot))
        slot = 0;
    texture_data* texture = get_texture_data(id);
    if (!texture)
        return nullptr;

    const auto [entry, is_new] = texture->tinted.try_emplace({ slot, tint });
    if (is_new)
        entry->second = texture_image(tinted(texture->slots[slot].buffer(), tint));
    return entry->second.surface();
}

unsigned texture_loader::allocate()
{
    if (free_ids.empty())
    {
        free_ids.push_back(unsigned(textures.size()));
        textures.emplace_back();
    }
    const unsigned id = free_ids.back();
    free_ids.pop_back();
    textures[id].ref_count = 1;
    return id;
}

void texture_loader::start_reads(unsigned id, px_file_system* fs, px_texture_callback callback, void* context)
{
    texture_data& texture = textures[id];
    if (callback)
        texture.waiting.push_back([=] { callback(id, context); });

    const unsigned generation = ++texture.generation;
    const std::string paths[] = { texture.path, double_resolution_path(texture.path) };
    for (int slot : { 0, 1 })
    {
        ++texture.ref_count;
        ++texture.pending;
        fs->read_file(paths[slot], std::make_unique<read_texture_callback>(this, id, generation, slot),
                      max_image_file_size, 0);
    }
}

void texture_loader::finish_read(unsigned id, unsigned generation, const std::function<void(texture_data&)>& keep)
{
    texture_data& texture = textures[id];
    if (generation == texture.generation)
        keep(texture);
    texture.tinted.clear();

    std::vector<std::function<void()>> callbacks;
    if (--texture.pending == 0)
        callbacks.swap(texture.waiting);
    release_texture(id);
    for (const auto& callback : callbacks)
        callback();
}
