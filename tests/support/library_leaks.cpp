// What the leak checker is not to report in a program that uses fonts or windows.

// fontconfig keeps its configuration to the end, by offsets that the checker does not take for pointers, and
// Mesa's software renderer never frees the back buffer of an X window.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig.so\nleak:swrast_dri.so\n";
}

extern "C" const char* __lsan_default_options()
{
    return "print_suppressions=0";
}
