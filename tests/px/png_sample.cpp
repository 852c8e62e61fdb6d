#include "tests/px/png_sample.h"

std::string png_sample::encode() const
{
    std::string file;
    png_struct* png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_info* info = png_create_info_struct(png);
    const auto append = [](png_struct* png, png_byte* data, size_t n) {
        static_cast<std::string*>(png_get_io_ptr(png))->append(data, data + n);
    };
    png_set_write_fn(png, &file, append, [](png_struct*) {});
    png_set_IHDR(png, info, width, height, bit_depth, color_type, interlace, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_NONE);
    if (const png_color black = {}; color_type == PNG_COLOR_TYPE_PALETTE)
        png_set_PLTE(png, info, &black, 1);

    const size_t row_size = png_get_rowbytes(png, info);
    std::vector<png_byte> bytes(row_size * height);
    for (size_t i = 0; i < bytes.size() && !samples.empty(); ++i)
        bytes[i] = samples[i % samples.size()];
    std::vector<png_byte*> rows;
    for (size_t y = 0; y < height; ++y)
        rows.push_back(&bytes[y * row_size]);

    png_set_rows(png, info, rows.data());
    png_write_png(png, info, PNG_TRANSFORM_IDENTITY, nullptr);
    png_destroy_write_struct(&png, &info);
    return file;
}
