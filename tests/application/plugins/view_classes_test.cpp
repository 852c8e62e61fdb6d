#include "tests/support/plugin_fixture.h"

namespace
{

const plugin_tests region_tests("application/plugins/region_test.py");
const plugin_tests view_tests("application/plugins/view_test.py", { "C++" });
const plugin_tests text_command_tests("application/plugins/shipped_text_commands_test.py", { "C++", "Python" });
const plugin_tests random_call_tests("application/plugins/random_calls_test.py", { "C++" });

} // namespace
