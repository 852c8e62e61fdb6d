#include "tests/support/plugin_fixture.h"

const plugin_tests exec_tests("application/plugins/exec_test.py", { "C++", "Makefile", "Python" });
