#include "zuradev/ui/text/render/fingerprint.h"

std::vector<rect> Fingerprint::changesSince(const Fingerprint& before) const
{
    if (area != before.area)
        return { area };

    std::vector<rect> changes;
    for (size_t i = 0; i < strips.size(); i++)
    {
        if (strips[i] == before.strips[i])
            continue;
        const double top = area.y1 + double(i) * stripHeight;
        if (changes.empty() || changes.back().y2 != top)
            changes.push_back({ area.x1, top, area.x2, top });
        changes.back().y2 = top + stripHeight;
    }
    return changes;
}
