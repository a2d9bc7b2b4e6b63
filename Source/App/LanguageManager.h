#pragma once

#include "Framework/Core/String.h"
#include "Framework/Threads/UiLanguage.h"

#include <QTranslator>

#include <vector>

namespace vx {

/// Keeps the language of the user interface in the profile, and holds its translations. The application owns it.
/// Translations are loaded once, so another language shows at the next start.
class LanguageManager
{
public:
    static std::vector<UiLanguage> GetAvailableLanguages();
    static CString GetLanguageCode(UiLanguage language); ///< As in the names of pictures: "eng", "ger", or empty.

    static void SetUiLanguage(UiLanguage language);
    static void SetUiLanguageByName(const CString& displayName); ///< Any other text means that none is chosen.

    /// The program's translation, then Qt's. A file that is missing is logged, and its texts stay English. Numbers are
    /// written as in the language, too.
    void LoadTranslators(UiLanguage language);

private:
    QTranslator programTranslator;
    QTranslator qtTranslator;
};

CString GetLanguageDisplayName(UiLanguage language); ///< In that language itself; empty for none.

} // namespace vx
