// What this build is, and for which platform.
#pragma once

inline constexpr char product_name[] = "Corvane Text 2";

inline constexpr char platform_name[] = "Linux"; // in file names, menus and commands
inline constexpr char platform_id[] = "linux";   // in keys and requests
inline constexpr char architecture_name[] = "x64";

const char* app_build_number();
const char* app_version();
const char* app_public_version();
int app_build_year();
int app_build_month();
int app_build_day();

const char* update_check_channel();
// Empty when this build does not look for new versions.
const char* update_check_host();
const char* update_check_path();
