// The module "corvane", through which plugins reach the editor. All of this needs the interpreter's lock.
#pragma once

#include "application/plugins/python_object.h"
#include "base/ref_counted.h"

class edit_window;
class settings_loader;
class TextBufferView;

// Defines the module, and gives it to the console. The loader is borrowed.
void init_plugin_api(settings_loader* loader);
extern settings_loader* g_plugin_settings_loader;

// A new View and a new Window; None for null.
bp::object wrap_view(const SP<TextBufferView>& view);
bp::object wrap_window(edit_window* window);

// The parts of init_plugin_api, each in the source file of its name.
void define_module_functions();
void define_region_classes(); // Region and RegionSet
void define_settings_class();
void define_view_class(); // with Edit
void define_window_class();
