#pragma once

#include "zuradev/ui/text/syntax/syntax_manager.h"

// Replaces the dynamic menu "file_types": an item for each grammar, which switches the document to it, below a submenu
// of the same items for giving it the document's extension. A package with several grammars has a submenu of its own.
void registerSyntaxMenu(const SyntaxManager::SyntaxMap& syntaxes, menu_loader* menus);
