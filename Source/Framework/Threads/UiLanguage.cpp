/*
 * Answers with the language of the loaded texts, else with the one the profile stores by its name.
 * NotChosen means that there is no application yet or no known name stored.
 */
#include "Framework/Threads/UiLanguage.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Threads/WinApp.h"

namespace vx {

UiLanguage GetUiLanguage()
{
    const CWinApp* application = GetApplication();
    if (application == nullptr)
        return UiLanguage::NotChosen;
    if (application->language != UiLanguage::NotChosen)
        return application->language;
    const CString stored = application->ReadProfileString("Language", "Language", "");
    return stored == "English" ? UiLanguage::English : stored == "Deutsch" ? UiLanguage::German : UiLanguage::NotChosen;
}

} // namespace vx
