# Reading the standard library and the test framework is half of the time that a file takes to compile, so each is
# read once.

set(standard_headers
    <algorithm> <array> <atomic> <bitset> <cassert> <chrono> <cmath> <condition_variable> <cstring> <deque> <functional>
    <iterator> <list> <map> <memory> <mutex> <optional> <ranges> <set> <span> <sstream> <string> <string_view>
    <unordered_map> <unordered_set> <utility> <variant> <vector>
)

# add_precompiled_headers(<name> <header>...) makes a target for target_precompile_headers(... REUSE_FROM <name>).
function(add_precompiled_headers name)
    file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
    target_precompile_headers(${name} PRIVATE ${ARGN})
endfunction()

add_precompiled_headers(standard_library ${standard_headers})

# Gives the standard library's headers to every target in and below the folder that has no precompiled ones.
function(share_standard_headers folder)
    get_directory_property(targets DIRECTORY ${folder} BUILDSYSTEM_TARGETS)
    foreach(target IN LISTS targets)
        get_target_property(type ${target} TYPE)
        get_target_property(own ${target} PRECOMPILE_HEADERS)
        get_target_property(reused ${target} PRECOMPILE_HEADERS_REUSE_FROM)
        if(type MATCHES "^(EXECUTABLE|STATIC_LIBRARY|OBJECT_LIBRARY)$" AND NOT own AND NOT reused)
            target_precompile_headers(${target} REUSE_FROM standard_library)
        endif()
    endforeach()

    get_directory_property(folders DIRECTORY ${folder} SUBDIRECTORIES)
    foreach(below IN LISTS folders)
        share_standard_headers(${below})
    endforeach()
endfunction()
