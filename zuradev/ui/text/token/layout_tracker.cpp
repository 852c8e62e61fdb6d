#include "zuradev/ui/text/token/layout_tracker.h"

#include "zuradev/ui/text/style/styler_manager.h"

LayoutTracker::LayoutTracker()
    : syntax_(NewSyntaxManager::instance()->defaultSyntax()), styler_(StylerManager::instance()->defaultStyler())
{}
