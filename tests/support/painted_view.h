#pragma once

#include "tests/support/picture.h"
#include "tests/support/view_fixture.h"

// A C++ document in a view with the shipped preferences, which is painted as its control would do it.
class painted_view : public view_fixture
{
public:
    // The packages that the engine_fixture needs.
    static inline const std::vector<std::string> packages = { "C++", "Color Scheme - Default", "Default", "Text",
                                                              "Theme - Default" };

    // The size includes the gutter.
    painted_view(engine_fixture& engine, const std::string& marked, int width, int height,
                 const std::string& options = "{}");

    // Backgrounds, gutter and text; with a clip, only what lies in it.
    void paint(const picture& target, std::optional<rect> clip = {}) const;
    // The same without the backgrounds.
    void paint_contents(px_render_context* context) const;

    // Paints the same document through a second view, at two points a line.
    void paint_minimap(const picture& target, rect where);

    const int width, height;

private:
    double text_left() const;

    SP<TextBufferView> minimap;
};
