#include "ui/font/texture_font_cache.h"

#include "px/font.h"
#include "ui/font/texture_font.h"

#include <map>

texture_font* find_texture_font(px_font_t* font)
{
    static auto& cache = *new std::map<px_font_t*, texture_font>;
    const auto [entry, is_new] = cache.try_emplace(font, font);
    if (is_new)
        px_inc_ref_font(font);
    return &entry->second;
}
