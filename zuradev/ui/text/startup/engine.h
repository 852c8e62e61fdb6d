// The start and the end of the text engine's services. All of it is for the main thread.
#pragma once

#include "base/ref_counted.h"

class catalogue;
class menu_loader;
class px_file_system;
class settings;
class settings_loader;

// To be called once, when the catalogue has finished its first scan. The loaders may be null.
void zuradev_init(catalogue* packages, px_file_system* fs, settings_loader* loader, menu_loader* menus);
// The services outlive it, since reader threads may use them until the process ends.
void zuradev_shutdown();

// What the engine keeps in the global settings: the words that spell checking ignores.
void zuradev_load_settings(SP<settings> global);
// Answers whether it changed the layer, which the caller then flushes.
bool zuradev_save_settings(SP<settings> global);
