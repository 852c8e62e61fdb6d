#include "px/detail/load_image.h"

#include "base/log.h"

#include <png.h>

#include <cstring>
#include <span>

namespace
{
constexpr uint32_t decoded_row_alignment = 16;

constexpr uint32_t pack(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue)
{
    return alpha << 24 | red << 16 | green << 8 | blue;
}

// The samples are bytes, with alpha first where there is one.
uint32_t to_pixel(const png_byte* samples, int color_type)
{
    if (color_type == PNG_COLOR_TYPE_RGB)
        return pack(0, samples[0], samples[1], samples[2]);
    if (color_type == PNG_COLOR_TYPE_GRAY_ALPHA)
        return pack(samples[0], samples[1], samples[1], samples[1]);

    const auto premultiplied = [opacity = float(samples[0]) / 255](float sample) { return uint32_t(sample * opacity); };
    return pack(samples[0], premultiplied(samples[1]), premultiplied(samples[2]), premultiplied(samples[3]));
}

// Reads one image from memory. libpng leaves by longjmp, so all that has a destructor is a member.
class png_reader
{
public:
    explicit png_reader(std::span<const png_byte> data) : unread(data) {}
    png_reader(const png_reader&) = delete;
    ~png_reader() { png_destroy_read_struct(&png, &info, nullptr); }

    // Answers what is wrong with the image, or null.
    const char* read()
    {
        if (!info)
            return "invalid file";
        if (setjmp(png_jmpbuf(png)))
            return "invalid file";

        read_header();
        if (const char* objection = check_header())
            return objection;
        read_rows();
        convert_rows();
        return nullptr;
    }

    image_buffer image;

private:
    static void on_error(png_struct* png, const char*) { png_longjmp(png, 1); }
    static void on_warning(png_struct*, const char*) {}

    static void read_memory_stream(png_struct* png, png_byte* out, size_t n)
    {
        auto& unread = static_cast<png_reader*>(png_get_io_ptr(png))->unread;
        if (n > unread.size())
            png_error(png, "read error in read_memory_stream");
        std::memcpy(out, unread.data(), n);
        unread = unread.subspan(n);
    }

    void read_header()
    {
        png_set_read_fn(png, this, read_memory_stream);
        png_set_user_limits(png, max_image_side, max_image_side);
        // Room for a text or a profile would be taken by the length that it claims, before a byte of it is read.
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        png_read_info(png, info);
        png_set_strip_16(png);
        png_set_packing(png);
        png_set_swap_alpha(png);
        passes = png_set_interlace_handling(png);
        png_read_update_info(png, info);
        png_get_IHDR(png, info, &width, &height, &bit_depth, &color_type, nullptr, nullptr, nullptr);
    }

    const char* check_header() const
    {
        if (bit_depth != 8)
            return "unsupported pixel depth";
        if (color_type == PNG_COLOR_TYPE_GRAY || color_type == PNG_COLOR_TYPE_PALETTE)
            return "unsupported color type";
        return uint64_t(width) * height > max_image_pixels ? "invalid file" : nullptr;
    }

    // A pixel has at most four samples, so those of a row fit into the row itself.
    void read_rows()
    {
        image = image_buffer::blank(width, height, color_type == PNG_COLOR_TYPE_RGBA, decoded_row_alignment);
        for (int pass = 0; pass < passes; ++pass)
            for (uint32_t y = 0; y < height; ++y)
                png_read_row(png, reinterpret_cast<png_byte*>(image.row(y)), nullptr);
        png_read_end(png, nullptr);
    }

    // From the right, where no pixel overwrites samples that are still needed.
    void convert_rows()
    {
        const size_t channels = png_get_channels(png, info);
        for (uint32_t y = 0; y < height; ++y)
        {
            uint32_t* row = image.row(y);
            for (size_t x = width; x-- > 0;)
                row[x] = to_pixel(reinterpret_cast<const png_byte*>(row) + x * channels, color_type);
        }
    }

    std::span<const png_byte> unread;
    png_struct* png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, on_error, on_warning);
    png_info* info = png_create_info_struct(png);
    uint32_t width = 0, height = 0;
    int bit_depth = 0, color_type = 0, passes = 0;
};
} // namespace

image_buffer image_buffer::blank(uint32_t width, uint32_t height, bool has_alpha, uint32_t row_alignment)
{
    const uint32_t stride = (width * 4 + row_alignment - 1) / row_alignment * row_alignment;
    return { width, height, stride, has_alpha, std::vector<uint32_t>(size_t(stride / 4) * height) };
}

bool decode_image(const void* data, size_t size, image_buffer* out)
{
    *out = {};
    if (size == 0)
        return false;

    png_reader reader({ static_cast<const png_byte*>(data), size });
    if (const char* failure = reader.read())
    {
        log_helper() << failure;
        return false;
    }
    *out = std::move(reader.image);
    return true;
}
