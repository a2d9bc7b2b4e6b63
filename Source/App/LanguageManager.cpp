/*
 * Keeps one table of the languages on offer and derives the list, the names, the codes and the
 * profile entry from it. A choice is only written to the profile here; LoadTranslators applies the
 * language that its caller passes in. The translators are members because Qt goes on using them
 * after they are installed, so the manager has to outlive the use of translated texts.
 */
#include "App/LanguageManager.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/WinApp.h"

#include <QLocale>

namespace vx {

namespace {

struct LanguageNames
{
    UiLanguage language;
    const char* displayName; ///< It is also what the profile holds.
    const char* code;
};

// A new language needs a row here, and its display name must stay as it is: a changed name would
// no longer match what SetUiLanguageByName is given from older profiles.
constexpr LanguageNames Languages[] = {
    {UiLanguage::English, "English", "eng"},
    {UiLanguage::German, "Deutsch", "ger"},
};

LanguageNames NamesOfLanguage(UiLanguage language)
{
    for (const LanguageNames& names : Languages)
        if (names.language == language)
            return names;
    // A language without a row, NotChosen among them, gets empty names. Storing it therefore
    // writes an empty text to the profile.
    return {UiLanguage::NotChosen, "", ""};
}

} // namespace

std::vector<UiLanguage> LanguageManager::GetAvailableLanguages()
{
    std::vector<UiLanguage> available;
    for (const LanguageNames& names : Languages)
        available.push_back(names.language);
    return available;
}

CString GetLanguageDisplayName(UiLanguage language) { return NamesOfLanguage(language).displayName; }
CString LanguageManager::GetLanguageCode(UiLanguage language) { return NamesOfLanguage(language).code; }

void LanguageManager::SetUiLanguage(UiLanguage language)
{
    GetApplication()->WriteProfileString("Language", "Language", GetLanguageDisplayName(language));
}

void LanguageManager::SetUiLanguageByName(const CString& displayName)
{
    for (const LanguageNames& names : Languages)
        if (displayName == names.displayName)
            return SetUiLanguage(names.language);
    SetUiLanguage(UiLanguage::NotChosen);
}

void LanguageManager::LoadTranslators(UiLanguage language)
{
    // The desktop may know more of how the user writes numbers, as long as it speaks the same language.
    const auto spoken = static_cast<QLocale::Language>(language);
    // The cast above requires UiLanguage to use the numbers of QLocale::Language. With German
    // chosen, a desktop set to Austrian German keeps its own number formats, while an English
    // desktop gets those of QLocale(German). Without a choice, Qt's default stays.
    if (language != UiLanguage::NotChosen)
        QLocale::setDefault(QLocale::system().language() == spoken ? QLocale::system() : QLocale(spoken));
    // The texts in the source are English already, so no file is needed.
    if (language == UiLanguage::English || language == UiLanguage::NotChosen)
        return;
    const CString folder = AppFolderFilePath("translations/");
    const auto install = [&](QTranslator& translator, const char* name) {
        return translator.load(QLocale(spoken), QLatin1String(name), QStringLiteral("_"), folder.ToQString()) &&
               QCoreApplication::installTranslator(&translator);
    };
    // Qt's own texts are tried only once the program's are installed. If those are missing, both
    // stay English rather than mixed.
    if (!install(programTranslator, "Vexmora"))
        VX_LOG(Warning) << "Translation file not loaded";
    else if (!install(qtTranslator, "qt"))
        VX_LOG(Warning) << "Qt translation file not loaded from directory: " << folder;
}

} // namespace vx
