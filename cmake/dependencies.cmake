# The libraries that the programs stand on. Their Debian packages are listed in tools/packages.txt.

find_package(Threads REQUIRED)
find_package(Boost 1.74 REQUIRED COMPONENTS python311 regex)
find_package(PNG REQUIRED)
find_package(ZLIB REQUIRED)

# Debian's own, which its Boost.Python is made for, also where another comes first on the path.
set(Python3_EXECUTABLE /usr/bin/python3)
find_package(Python3 3.11 EXACT REQUIRED COMPONENTS Interpreter Development.Embed)
find_program(RSVG_CONVERT rsvg-convert REQUIRED)

find_package(PkgConfig REQUIRED)
pkg_check_modules(cairo REQUIRED IMPORTED_TARGET cairo)
pkg_check_modules(epoxy REQUIRED IMPORTED_TARGET epoxy)
pkg_check_modules(gtk REQUIRED IMPORTED_TARGET gtk+-3.0 gdk-x11-3.0 pangocairo x11 xext)
pkg_check_modules(hunspell REQUIRED IMPORTED_TARGET hunspell)
pkg_check_modules(oniguruma REQUIRED IMPORTED_TARGET oniguruma)
pkg_check_modules(tinyxml REQUIRED IMPORTED_TARGET tinyxml)
pkg_check_modules(xcb REQUIRED IMPORTED_TARGET xcb)

# Debian's Oniguruma exports a regcomp and a regexec of its own, with other structures and flags. The C library must come
# first, or the OpenGL driver and the test framework get those. (The compiler would move a plain -lc to the end.)
target_link_options(PkgConfig::oniguruma INTERFACE LINKER:-lc)
