// Text on its way between programs, by a clipboard or a drag. The giver offers "targets", and the taker asks for one.
#pragma once

#include "px/clipboard.h"
#include "px/detail/c_ptr.h"

#include <gtk/gtk.h>

#include <optional>
#include <span>
#include <string>

using target_list = c_ptr<GtkTargetList, gtk_target_list_unref>;

// A copy in which what is no UTF-8 is replaced.
shared_text valid_text(const_substring text);

// The targets that a giver of text offers.
target_list text_targets();
void put_text(GtkSelectionData* transfer, std::string_view text);

// The form of text that loses least, or GDK_NONE.
GdkAtom best_text_target(std::span<const GdkAtom> offered);
// Both answer nothing for a transfer that failed. The text is valid UTF-8.
shared_text received_text(const GtkSelectionData* transfer);
std::optional<std::string> received_bytes(const GtkSelectionData* transfer);
