/*
 * Finds the PDF manuals of the program and hands them to an outside viewer. The path is made anew
 * at each call from the manual and the language of the user interface, and the test for a file and
 * its opening use the same path. When the file is missing, or no program can show it, a message
 * box says so.
 */
#include "App/Manuals.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/Folders.h"
#include "Framework/Platform/Desktop.h"
#include "Framework/WinApi/MessageBox.h"

#include <QFileInfo>
#include <QObject>

namespace vx {

namespace {

struct ManualFiles
{
    const char* english;
    const char* german;
    const char* complaint; ///< "#" stands for their folder.
};

/// In the order of Manual.
constexpr ManualFiles FilesOfManuals[] = {
    {"Vexmora_64_Folio_User_Guide.pdf", "Vexmora-64-Folio-Benutzerhandbuch.pdf",
     QT_TRANSLATE_NOOP("QObject", "Manual not found in # directory")},
    {"Vexmora_64_Quick_Keys_Map.pdf", "Tastaturbefehle-Vexmora-64-Folio.pdf",
     QT_TRANSLATE_NOOP("QObject", "Quick-keys Map PDF not found in # directory")},
    {"Vexmora_Quick_Reference_Guide.pdf", "Vexmora-Kurzreferenz.pdf",
     QT_TRANSLATE_NOOP("QObject", "Quick Reference Manual not found")},
};

// Ends with a slash, because the file name is appended directly.
CString ManualsFolder() { return AppFolderFilePath("Manuals/"); }

} // namespace

CString GetManualPath(Manual manual, UiLanguage language)
{
    // The enumerator is the index, so a new manual needs its row at the same position.
    const ManualFiles& files = FilesOfManuals[size_t(manual)];
    // Every language other than German gets the English file.
    return ManualsFolder() + (language == UiLanguage::German ? files.german : files.english);
}

bool HasManual(Manual manual) { return QFileInfo::exists(GetManualPath(manual, GetUiLanguage()).ToQString()); }

void OpenManual(Manual manual)
{
    if (HasManual(manual)) {
        const CString path = GetManualPath(manual, GetUiLanguage());
        return OpenExternalFile(path, [path] {
            CString complaint = QObject::tr("No program was found that shows PDF files. The manual is the file #");
            complaint.ReplaceAll("#", path);
            MessageBoxText(complaint, box::Information);
        });
    }
    CString complaint = QObject::tr(FilesOfManuals[size_t(manual)].complaint);
    // Replaced only after translation, as the translation is looked up by the text that still has
    // its "#". A text without one stays as it is.
    complaint.ReplaceAll("#", ManualsFolder());
    MessageBoxText(complaint, box::Information);
}

} // namespace vx
