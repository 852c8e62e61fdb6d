#pragma once

#include "px/geometry.h"

#include <functional>

// The window through which a view looks at its layout. Sizes and translations are in screen units, which are the
// owner's pixels; times the zoom level they are view units.
class Viewport
{
public:
    point screenToView(point p) const { return { p.x * zoomLevel, p.y * zoomLevel }; }
    point viewToScreen(point p) const { return { p.x / zoomLevel, p.y / zoomLevel }; }

    // What is being drawn, in view units.
    interval2d area() const;

    // Where the scrolling is heading, and where it is drawn. They differ while it is animated.
    point translation() const { return translation_; }
    point renderTranslation() const { return renderTranslation_; }

    // Scrolls, and tells the owner unless nothing changes. From rest, a move up to that length is not animated.
    void setTranslation(point target, bool animate, double instantDistance);

    // The owner calls this as its animation goes on. It does not call translationChanged.
    void setRenderTranslation(point render, point target);

    // Keeps about the same text in view after a change of the font, also where the owner does not lay it out now.
    void scaleTranslation(double factor);

    // The owner sets all of these.
    double width = 0;
    double height = 0;
    float zoomLevel = 1;
    std::function<void(point target, bool animate)> translationChanged;

private:
    point translation_;
    point renderTranslation_;
};
