#include "zuradev/ui/text/view/viewport.h"

interval2d Viewport::area() const
{
    const point from = screenToView(renderTranslation_), to = screenToView(renderTranslation_ + point{ width, height });
    return { from.x, from.y, to.x, to.y };
}

void Viewport::setTranslation(point target, bool animate, double instantDistance)
{
    if (target == translation_)
        return;
    if (translation_ == renderTranslation_ && length(target - translation_) <= instantDistance)
        animate = false;
    translation_ = target;
    if (translationChanged)
        translationChanged(target, animate);
}

void Viewport::scaleTranslation(double factor)
{
    for (point* translation : { &translation_, &renderTranslation_ })
        translation->y = std::round(translation->y * factor);
}

void Viewport::setRenderTranslation(point render, point target)
{
    renderTranslation_ = render;
    translation_ = target;
}
