#include "px/gtk/shared_pixels.h"

#include <gdk/gdkx.h>

#include <sys/shm.h>

namespace
{

Display* display()
{
    return gdk_x11_get_default_xdisplay();
}

bool has_usual_pixels()
{
    return ImageByteOrder(display()) == LSBFirst &&
           DefaultVisual(display(), DefaultScreen(display()))->red_mask == 0xFF0000;
}

// The server fails to attach what is not on its own machine.
bool attach_to_server(XShmSegmentInfo* segment)
{
    gdk_x11_display_error_trap_push(gdk_display_get_default());
    const bool sent = XShmAttach(display(), segment);
    XSync(display(), false);
    return gdk_x11_display_error_trap_pop(gdk_display_get_default()) == 0 && sent;
}

GC copying_context(Drawable target)
{
    static const GC context = XCreateGC(display(), target, 0, nullptr);
    return context;
}

} // namespace

std::unique_ptr<shared_pixels> shared_pixels::allocate(size_t capacity)
{
    static bool available = has_usual_pixels() && XShmQueryExtension(display());
    if (!available)
        return nullptr;

    const int id = shmget(IPC_PRIVATE, capacity * sizeof(uint32_t), IPC_CREAT | 0600);
    void* const memory = id < 0 ? nullptr : shmat(id, nullptr, 0);
    const bool mapped = memory && memory != reinterpret_cast<void*>(-1);
    XShmSegmentInfo segment{ .shmid = id, .shmaddr = static_cast<char*>(memory), .readOnly = true };
    available = mapped && attach_to_server(&segment);
    // It lasts for as long as somebody is attached.
    if (id >= 0)
        shmctl(id, IPC_RMID, nullptr);
    if (available)
        return std::unique_ptr<shared_pixels>(new shared_pixels(capacity, segment));
    if (mapped)
        shmdt(memory);
    return nullptr;
}

shared_pixels::~shared_pixels()
{
    XShmDetach(display(), &segment);
    shmdt(segment.shmaddr);
}

uint32_t* shared_pixels::take(size_t count)
{
    if (taken + count > capacity)
    {
        taken = 0;
        // Mostly an event has come since, which tells how far the server has got.
        if (last_sent > LastKnownRequestProcessed(display()))
            XSync(display(), false);
    }
    uint32_t* const room = reinterpret_cast<uint32_t*>(segment.shmaddr) + taken;
    taken += count;
    return room;
}

void shared_pixels::send(const uint32_t* picture, vector2i size, recti part, Drawable target, vector2i place)
{
    XImage image{};
    image.width = size.x;
    image.height = size.y;
    image.format = ZPixmap;
    image.depth = depth;
    image.data = reinterpret_cast<char*>(const_cast<uint32_t*>(picture));
    image.obdata = reinterpret_cast<XPointer>(&segment);
    last_sent = NextRequest(display());
    XShmPutImage(display(), target, copying_context(target), &image, part.x1, part.y1, place.x, place.y,
                 unsigned(part.width()), unsigned(part.height()), false);
}
