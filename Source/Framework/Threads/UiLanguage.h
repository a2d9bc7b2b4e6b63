#pragma once

namespace vx {

/// Numbered as QLocale::Language is.
enum class UiLanguage
{
    NotChosen = 0,
    English = 31,
    German = 42
};

/// What the program speaks until it ends. Before its texts are loaded, what the profile says that the user has chosen.
UiLanguage GetUiLanguage();

} // namespace vx
