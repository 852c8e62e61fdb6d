#include "zuradev/ui/text/view/text_buffer_view.h"

#include "base/path.h"
#include "px/main_queue.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/token_renderer.h"

SP<TextBufferView> TextBuffer::addView(Canvas* canvas)
{
    auto view = make_sp<TextBufferView>(this, canvas);
    attachView(view.get());
    return view;
}

std::vector<TextBufferView*> TextBuffer::views() const
{
    std::vector<TextBufferView*> all;
    for (BufferView* view : views_)
        all.push_back(static_cast<TextBufferView*>(view));
    return all;
}

TextBufferView::TextBufferView(SP<TextBuffer> buffer, Canvas* canvas)
    : buffer_(std::move(buffer)), selection_(buffer_->addSelection()), style_(canvas)
{
    ensureLayout();
}

TextBufferView::~TextBufferView()
{
    buffer_->removeView(this);
    buffer_->clearCallbacksByTag(this);
    if (options_)
        options_->clear_on_change(this);
}

void TextBufferView::useSelectionFrom(const SP<TextBufferView>& other)
{
    assert(other->buffer_ == buffer_);
    selection_ = other->selection_;
    layoutChanged();
}

const SelectionStack& TextBufferView::selectionStack() const
{
    return selection_->selectionStack();
}

const SelectionSet& TextBufferView::selectionSet() const
{
    return selection_->selectionSet();
}

SelectionStack& TextBufferView::mutableSelectionStack()
{
    return selection_->mutableSelectionStack();
}

SelectionSet& TextBufferView::mutableSelectionSet()
{
    return selection_->mutableSelectionSet();
}

SelectionSet& TextBufferView::autoSelectionSet()
{
    return selection_->autoSelectionSet();
}

void TextBufferView::options(SP<settings> layer)
{
    if (options_)
        options_->clear_on_change(this);
    options_ = std::move(layer);
    options_->add_on_change(this, [this] { applyOptions(); });
    applyOptions();
}

void TextBufferView::applyOptions()
{
    buffer_->apply(options_);
    const bool wasWrapping = style_.geometry.wordWrap;
    const double lineHeightBefore = lineHeight();
    style_.apply(options_);
    if (lineHeightBefore > 0 && lineHeight() != lineHeightBefore)
        viewport.scaleTranslation(lineHeight() / lineHeightBefore);
    buffer_->syntax(style_.geometry.syntax);
    buffer_->storage().styler(style_.geometry.colourSchemePath);
    layoutChanged();

    if (style_.geometry.wordWrap && !wasWrapping)
        setTranslation({ 0, translation().y }, true);
    px_set_timeout([view = SP<TextBufferView>(this)] { view->notifySettingsChanged(); }, 0);
}

void TextBufferView::layoutChanged()
{
    const LayoutInfo wanted = layoutInfo();
    for (const TextBufferView* other : buffer_->views())
    {
        if (other->layout_ && other->layout_->info() == wanted)
        {
            layout_ = other->layout_;
            return;
        }
    }

    auto fresh = make_sp<TokenRenderer>(buffer_->storage(), wrapWidth(), style_.geometry, get_fold_data());
    if (layout_)
        fresh->succeed(layout_);
    layout_ = std::move(fresh);
}

void TextBufferView::dropLayout()
{
    layout_.reset();
}

void TextBufferView::ensureLayout()
{
    if (!layout_)
        layoutChanged();
}

LayoutInfo TextBufferView::layoutInfo() const
{
    return style_.geometry.layoutInfo(wrapWidth(), get_fold_data());
}

float TextBufferView::wrapWidth() const
{
    return style_.geometry.wrapWidth != 0 ? style_.geometry.wrapWidth : availableWrapWidth;
}

void TextBufferView::wrapWidth(float available)
{
    if (std::exchange(availableWrapWidth, available) != available)
        layoutChanged();
}

point TextBufferView::viewExtents() const
{
    return layout_->viewExtents();
}

float TextBufferView::gutterWidth(bool lineNumbers) const
{
    return layout_->gutterWidth(lineNumbers);
}

point TextBufferView::pointToView(int64_t offset, double xpos) const
{
    return layout_->pointToView(offset, xpos);
}

int64_t TextBufferView::viewToPoint(point p) const
{
    return layout_->viewToPoint(p);
}

SelectionRegion TextBufferView::visibleRegion() const
{
    const interval2d area = viewArea();
    return { viewToPoint({ area.x0, area.y0 }), viewToPoint({ area.x1, area.y1 }) };
}

SelectionRegion TextBufferView::approxVisibleRegion() const
{
    return layout_->visibleRegion(viewArea());
}

bool TextBufferView::viewInSelection(point p) const
{
    const SelectionSet& selection = selectionSet();
    if (selection.size() == 1 && selection.front().empty())
        return false;
    const int64_t offset = viewToPoint(p);
    return selection.contains({ offset, offset });
}

point TextBufferView::maximumTranslation() const
{
    const point contained = maximumContainedTranslation();
    if (style_.scrollPastEnd)
        return { contained.x, std::max(0.0, viewExtents().y - lineHeight()) };
    return { contained.x, viewport.height == 0 ? 0 : contained.y };
}

point TextBufferView::maximumContainedTranslation() const
{
    const point extents = viewExtents();
    return { std::max(0.0, extents.x - viewport.width + 2 * font()->maxCharWidth()),
             std::max(0.0, extents.y - viewport.height) };
}

void TextBufferView::clearCallbacksByTag(const void* tag)
{
    for (callback_list<>* list : { &activated, &settingsChanged, &foldsChanged, &statusChanged })
        list->remove(tag);
}

void TextBufferView::notifyActivated()
{
    const std::string defaultDir = options_ ? setting_or<std::string>(*options_, "default_dir") : "";
    if (BufferSource* source = buffer_->source(); source && !source->description().empty())
        source->select();
    else if (!defaultDir.empty())
        set_virtual_current_directory(convert_from_native_path(defaultDir));
    activated.call();
}
