# The libraries that the programs stand on. Their Debian packages are listed in tools/packages.txt.

find_package(Threads REQUIRED)
find_package(Boost 1.74 REQUIRED COMPONENTS regex)
find_package(PNG REQUIRED)
find_package(ZLIB REQUIRED)

find_package(PkgConfig REQUIRED)
pkg_check_modules(cairo REQUIRED IMPORTED_TARGET cairo)
pkg_check_modules(epoxy REQUIRED IMPORTED_TARGET epoxy)
pkg_check_modules(gtk REQUIRED IMPORTED_TARGET gtk+-3.0 gdk-x11-3.0 pangocairo x11)
pkg_check_modules(hunspell REQUIRED IMPORTED_TARGET hunspell)
pkg_check_modules(oniguruma REQUIRED IMPORTED_TARGET oniguruma)
pkg_check_modules(tinyxml REQUIRED IMPORTED_TARGET tinyxml)

# Debian's Oniguruma exports a regcomp and a regexec of its own, with other structures and flags. The C library must come
# first, or the OpenGL driver and the test framework get those. (The compiler would move a plain -lc to the end.)
target_link_options(PkgConfig::oniguruma INTERFACE LINKER:-lc)
