#pragma once

#include "zuradev/ui/text/buffer/interned.h"
#include "zuradev/ui/text/selection/selection_set.h"

#include <map>

// Regions that a feature or a plugin attaches to the text under a name: matches, bookmarks, marks. They follow edits.
struct AuxSelection
{
    // The numbers reach plugins and session files.
    enum Flags : uint32_t
    {
        DrawEmpty = 1,
        HideOnMinimap = 2,
        DrawEmptyAsOverwrite = 4,
        MarkAll = 8, // every region gets the marker of an empty one
        Persistent = 16,
        DrawOutlined = 32,
        UseHighlightStyle = 64, // in place of the scope's
        Hidden = 128,
        StayAtInsertPoint = 256, // an empty region stays in front of what is inserted at it
    };

    bool operator==(const AuxSelection&) const = default;

    SelectionSet regions;
    Interned scope;
    Interned icon;
    uint32_t flags = 0;
    bool beyondUndo = false; // it comes and goes by itself: no command of the user's, and not for undo to bring back
};

using AuxSelections = std::map<Interned, AuxSelection>;
