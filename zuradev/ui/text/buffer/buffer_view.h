#pragma once

struct LayoutInfo;

// What a buffer asks of the views that show it.
class BufferView
{
public:
    // Called before and after the buffer takes another storage.
    virtual void dropLayout() = 0;
    virtual void ensureLayout() = 0;
    // How the view would place a text now.
    virtual LayoutInfo layoutInfo() const = 0;
    // Called when an action begins.
    virtual void hideFindResult() = 0;
    // Called after a change and after an undo, but not at the steps in between.
    virtual void openFoldsAroundSelection() = 0;

protected:
    ~BufferView() = default;
};
