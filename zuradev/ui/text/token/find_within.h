#pragma once

#include "zuradev/ui/text/token/token_storage.h"

// As TokenStorage::findFrom, but only in the regions, each of which is searched as if it were the whole text.
SelectionRegion findFromWithin(const TokenStorage& storage, const std::wstring& pattern, unsigned flags,
                               const SelectionSet& within, int64_t position, const std::wstring* format,
                               std::vector<std::wstring>* replacements);
