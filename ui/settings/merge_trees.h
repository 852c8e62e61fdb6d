#pragma once

#include "ui/settings/value.h"

// Merges one array of menu items into another, in a single walk forward over both. A null counts as an empty array;
// with any other kind on either side nothing happens.
//
// Items with the same "id" become one: "children" are merged in turn, and other members replace those that were there.
// An item without an id goes before the next one that has an id. From the first id that has no partner further on, all
// the rest is appended.
void merge_trees(value* into, const value* from);
