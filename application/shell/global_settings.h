// What the application as a whole does with the preferences.
#pragma once

#include <string>

class settings;
class settings_loader;

constexpr char preferences_file[] = "Preferences.corvane-settings";
constexpr char default_theme_file[] = "Default.corvane-theme";

// Makes the user's preferences out of their "Base File" and "Global" settings, when they have only those.
void migrate_user_settings(const std::string& packages_path);

// Copies the settings into the variables where the libraries read them. What is missing leaves its variable as it is.
void copy_global_settings(const settings& preferences);

std::string theme_file_name(const settings& preferences);

// Makes the layer "Widget - Theme" show the values of the current theme's own file, such as "Widget - Default".
void follow_theme_with_widget_settings(const settings& preferences, settings_loader* loader);
