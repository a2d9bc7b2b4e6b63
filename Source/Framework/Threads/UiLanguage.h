#pragma once

namespace vx {

/// Numbered as QLocale::Language is.
enum class UiLanguage
{
    NotChosen = 0,
    English = 31,
    German = 42
};

/// What the user has chosen for the program, kept in its profile.
UiLanguage GetUiLanguage();

} // namespace vx
