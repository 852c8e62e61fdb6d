#pragma once

#include "zuradev/ui/text/render/base_visual_text_renderer.h"

// Marks a bracket or the name of a tag at once: by another colour, by an underline, or by both.
class AnnotationRenderer : public BaseVisualTextRenderer
{
public:
    AnnotationRenderer(const Frame& frame, const HighlightOptions& options)
        : BaseVisualTextRenderer(frame, extendNewlineBackground), options(options)
    {}

    void emit(point p, double xEnd, zevur::usubstring text) const
    {
        const std::optional<TextRecord> run = shownRun(p, xEnd, text);
        if (!run)
            return;
        if (options.foreground)
        {
            Style recoloured = *style;
            recoloured.foreground = options.colour;
            drawTextRunWithBackground({ run->origin, xEnd, text, &recoloured });
        }
        drawUnderline(*run, options.colour, options.underline);
    }

private:
    const HighlightOptions& options;
};
