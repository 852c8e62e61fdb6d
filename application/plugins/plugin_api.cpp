#include "application/plugins/plugin_api.h"

#include "application/plugins/conversions.h"
#include "application/plugins/window_panels.h"
#include "ui/control/context_match.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/text/buffer/aux_selection.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/token/text_search.h"

#include <boost/python/docstring_options.hpp>
#include <boost/python/scope.hpp>

settings_loader* g_plugin_settings_loader = nullptr;

namespace
{

constexpr std::pair<const char*, unsigned> constants[] = {
    { "ENCODED_POSITION", ENCODED_POSITION },
    { "TRANSIENT", TRANSIENT },
    { "FORCE_GROUP", FORCE_GROUP },
    { "IGNORECASE", IGNORECASE },
    { "LITERAL", LITERAL },
    { "MONOSPACE_FONT", MONOSPACE_FONT },
    { "DRAW_EMPTY", AuxSelection::DrawEmpty },
    { "HIDE_ON_MINIMAP", AuxSelection::HideOnMinimap },
    { "DRAW_EMPTY_AS_OVERWRITE", AuxSelection::DrawEmptyAsOverwrite },
    { "PERSISTENT", AuxSelection::Persistent },
    { "DRAW_OUTLINED", AuxSelection::DrawOutlined },
    { "HIDDEN", AuxSelection::Hidden },
    { "OP_EQUAL", unsigned(context_operator::equal) },
    { "OP_NOT_EQUAL", unsigned(context_operator::not_equal) },
    { "OP_REGEX_MATCH", unsigned(context_operator::regex_match) },
    { "OP_NOT_REGEX_MATCH", unsigned(context_operator::not_regex_match) },
    { "OP_REGEX_CONTAINS", unsigned(context_operator::regex_contains) },
    { "OP_NOT_REGEX_CONTAINS", unsigned(context_operator::not_regex_contains) },
    { "CLASS_WORD_START", CLASS_WORD_START },
    { "CLASS_WORD_END", CLASS_WORD_END },
    { "CLASS_PUNCTUATION_START", CLASS_PUNCTUATION_START },
    { "CLASS_PUNCTUATION_END", CLASS_PUNCTUATION_END },
    { "CLASS_SUB_WORD_START", CLASS_SUB_WORD_START },
    { "CLASS_SUB_WORD_END", CLASS_SUB_WORD_END },
    { "CLASS_LINE_START", CLASS_LINE_START },
    { "CLASS_LINE_END", CLASS_LINE_END },
    { "CLASS_EMPTY_LINE", CLASS_EMPTY_LINE },
    { "INHIBIT_WORD_COMPLETIONS", INHIBIT_WORD_COMPLETIONS },
    { "INHIBIT_EXPLICIT_COMPLETIONS", INHIBIT_EXPLICIT_COMPLETIONS },
};

void define_module(bp::object module)
{
    const bp::scope inside(module);
    const bp::docstring_options no_signatures_in_help(false);
    register_text_arguments();
    define_settings_class();
    define_region_classes();
    define_view_class();
    define_window_class();
    define_module_functions();
    for (const auto& [name, number] : constants)
        module.attr(name) = number;
}

} // namespace

void init_plugin_api(settings_loader* loader)
{
    // The interpreter is never restarted, so a second editor in one process finds the module there.
    if (std::exchange(g_plugin_settings_loader, loader))
        return;
    const bp::object module = borrow(PyImport_AddModule("corvane"));
    define_module(module);
    borrow(PyImport_AddModule("__main__")).attr("corvane") = module;
}
