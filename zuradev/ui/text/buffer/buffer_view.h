#pragma once

#include "base/ref_counted.h"

class settings;

// What a buffer asks of the views that show it.
class BufferView
{
public:
    // Before and after the buffer takes another storage.
    virtual void dropLayout() = 0;
    virtual void ensureLayout() = 0;
    // An action begins.
    virtual void hideFindResult() = 0;
    // These carry the scroll position and the selection over a revert.
    virtual void writeSessionOptions(SP<settings> session) = 0;
    virtual void readSessionOptions(SP<settings> session) = 0;

protected:
    ~BufferView() = default;
};
