#pragma once

#include "zuradev/ui/text/token/token_storage.h"

// As a region to search. It reaches beyond the end, and so holds the last line also when that is empty.
SelectionRegion wholeText(const TokenStorage& storage);

// The first match at or after the position that TokenStorage::findAllWithin would find in the regions, or (-1, -1).
SelectionRegion findFromWithin(const TokenStorage& storage, const std::wstring& pattern, unsigned flags,
                               const SelectionSet& within, int64_t position, const std::wstring* format,
                               std::vector<std::wstring>* replacements);
