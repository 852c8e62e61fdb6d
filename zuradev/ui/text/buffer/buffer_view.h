#pragma once

struct LayoutInfo;

// What a buffer asks of the views that show it.
class BufferView
{
public:
    // Before and after the buffer takes another storage.
    virtual void dropLayout() = 0;
    virtual void ensureLayout() = 0;
    // How the view would place a text now.
    virtual LayoutInfo layoutInfo() const = 0;
    // An action begins.
    virtual void hideFindResult() = 0;
    // The selections are as a change has left them, and not merely passed on the way of an undo.
    virtual void openFoldsAroundSelection() = 0;

protected:
    ~BufferView() = default;
};
