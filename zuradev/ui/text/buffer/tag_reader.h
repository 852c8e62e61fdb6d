// Reads tags by the scopes that the grammar gives their punctuation.
#pragma once

#include "zuradev/ui/text/buffer/tags.h"

#include <vector>

class selector_node;

// Select the first token of every tag, and the last one.
const selector_node* tagBegin();
const selector_node* tagEnd();

// The region is that of the tag, from the "<" to behind the ">".
tag_data parseTag(TokenStorage& text, SelectionRegion region);

// All tags that begin in the region, in their order.
std::vector<tag_data> readTags(TokenStorage& text, SelectionRegion region);
