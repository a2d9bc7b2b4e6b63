/*
 * Asks the user for files to open or for a path to save to, and reports a save that failed. One
 * table ties file type bits to the filter texts that dialogs offer; callers pass combined bits,
 * and FiltersOf turns them into translated texts. Both open functions go through AskOpenPaths and
 * differ in file mode and caption. After AskSavePath the filter text is looked up in the same
 * table to get back to a type. No file is opened or written here.
 */
#include "Framework/Dialogs/FileDialogs.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/SaveFileDialog.h"
#include "Framework/WinApi/Compatibility.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/ResourceTables.h"

#include <QApplication>
#include <QFileDialog>
#include <QItemSelectionModel>
#include <QTreeView>

namespace vx {

namespace {

constexpr TextId SaveFailed = 24680;

/// Where the translations stand.
struct VXQtFileDialog
{
    // Gives the struct a static tr() whose context is the struct's name. The first argument of
    // QT_TRANSLATE_NOOP in the table must stay equal to it, or the lookup finds no translation.
    Q_DECLARE_TR_FUNCTIONS(VXQtFileDialog)
};

struct FileTypeFilter
{
    uint32_t type;
    // The untranslated source text; tr() is applied at each use, so a change of language needs no
    // new table.
    const char* text;
};

/// In the order in which dialogs offer them.
constexpr FileTypeFilter FileTypeFilters[] = {
    {file_type::Score, QT_TRANSLATE_NOOP("VXQtFileDialog", "Vexmora Files (*.enf)")},
    {file_type::Midi, QT_TRANSLATE_NOOP("VXQtFileDialog", "MIDI Files (*.rmi *.mid *.midi *.kar)")},
    {file_type::Image, QT_TRANSLATE_NOOP("VXQtFileDialog", "Image Files (*.tif *.tiff *.pdf *.bmp)")},
    {file_type::MusicXml, QT_TRANSLATE_NOOP("VXQtFileDialog", "Music XML (*.xml *.musicxml)")},
    {file_type::GuitarChords, QT_TRANSLATE_NOOP("VXQtFileDialog", "Guitar Chord Library (*.gcl *.GCL)")},
    {file_type::Instruments, QT_TRANSLATE_NOOP("VXQtFileDialog", "Custom Instrument Files (*.cif *.CIF)")},
    {file_type::MidiFormat0, QT_TRANSLATE_NOOP("VXQtFileDialog", "MIDI Format 0 (*.mid)")},
    {file_type::MidiFormat1, QT_TRANSLATE_NOOP("VXQtFileDialog", "MIDI Format 1 (*.mid)")},
    {file_type::TiffUncompressed, QT_TRANSLATE_NOOP("VXQtFileDialog", "Tiff Uncompressed (*.tif *.tiff)")},
    {file_type::TiffPackbits, QT_TRANSLATE_NOOP("VXQtFileDialog", "Tiff Packbits (*.tif *.tiff)")},
    {file_type::TiffGroup4, QT_TRANSLATE_NOOP("VXQtFileDialog", "Tiff CCITT G4 (*.tif *.tiff)")},
    {file_type::Tiff, QT_TRANSLATE_NOOP("VXQtFileDialog", "Tiff files (*.tif *.tiff)")},
    {file_type::Bitmap, QT_TRANSLATE_NOOP("VXQtFileDialog", "Bitmap (*.bmp)")},
    {file_type::VstPlugin, QT_TRANSLATE_NOOP("VXQtFileDialog", "VST plugins (*.so)")},
    {file_type::Aiff, QT_TRANSLATE_NOOP("VXQtFileDialog", "Audio Interchange File Format (*.aiff)")},
    {file_type::Mp3, QT_TRANSLATE_NOOP("VXQtFileDialog", "MPEG Audio Layer 3 (*.mp3)")},
    {file_type::Pdf, QT_TRANSLATE_NOOP("VXQtFileDialog", "Portable Document Format (*.pdf)")},
    {file_type::Soundfont, QT_TRANSLATE_NOOP("VXQtFileDialog", "Soundfont (*.sf2)")},
    {file_type::All, QT_TRANSLATE_NOOP("VXQtFileDialog", "All Files (*.*, *)")},
};

// The order is that of the table, not of the bits: Score | All is 0x3 and gives the score filter
// first and "All Files" last, though All is the lowest bit. Bits without an entry are skipped, and
// 0 gives an empty list.
QStringList FiltersOf(uint32_t types)
{
    QStringList filters;
    for (const FileTypeFilter& filter : FileTypeFilters)
        if ((types & filter.type) != 0)
            filters.append(VXQtFileDialog::tr(filter.text));
    return filters;
}

/// Qt's own dialog selects each folder whose path is typed, and may keep the one that it shows selected beside the file
/// in it: then it goes to that folder in place of opening the file.
class OpenDialog : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;

protected:
    void accept() override
    {
        // The root index is the folder on show. Its row must be deselected before the base class
        // reads the selection.
        if (const auto* list = findChild<QTreeView*>())
            list->selectionModel()->select(list->rootIndex(),
                                           QItemSelectionModel::Deselect | QItemSelectionModel::Rows);
        QFileDialog::accept();
    }
};

QStringList AskOpenPaths(QFileDialog::FileMode mode, const QString& caption, uint32_t types, uint32_t selected,
                         const CString& folder)
{
    OpenDialog dialog(GetActiveWindow(), caption, folder.ToQString());
    dialog.setFileMode(mode);
    dialog.setNameFilters(FiltersOf(types));
    // Must follow setNameFilters, which makes the first filter current. With several bits in
    // selected the first in table order wins; with none, value(0) yields an empty string instead
    // of failing.
    dialog.selectNameFilter(FiltersOf(selected).value(0));
    FitColumns(dialog);
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles() : QStringList();
}

} // namespace

CString BuildFilterList(uint32_t types) { return FiltersOf(types).join(QLatin1String(";;")); }

CString AskOpenFileName(uint32_t types, uint32_t selected, const CString& folder)
{
    return AskOpenPaths(QFileDialog::ExistingFile, VXQtFileDialog::tr("Open"), types, selected, folder).value(0);
}

std::vector<CString> AskOpenFileNames(uint32_t types, uint32_t selected, const CString& folder)
{
    const QStringList paths = AskOpenPaths(
        QFileDialog::ExistingFiles, VXQtFileDialog::tr("Select one or more files to open"), types, selected, folder);
    return {paths.begin(), paths.end()};
}

// If "Song.mid" exists and may not be replaced, "Song 2.mid" is tried next, then "Song 3.mid". The
// callback is asked just about paths that exist. No file is created, so the name is not reserved.
CString ProposeSavePath(const CString& pathWithoutExtension, const char* extension,
                        const std::function<bool(const CString&)>& mayBeReplaced)
{
    CString proposed = pathWithoutExtension + extension;
    for (int number = 2; QFileInfo::exists(proposed.ToQString()) && !mayBeReplaced(proposed); ++number)
        proposed.Format("%s %d%s", static_cast<const char*>(pathWithoutExtension), number, extension);
    return proposed;
}

CString AskSaveFileName(uint32_t types, uint32_t selected, const CString& startPath, uint32_t* chosen)
{
    // Goes in as the filter to begin with and is read again after the dialog to find the type.
    QString filter = FiltersOf(selected).value(0);
    const CString path =
        AskSavePath(GetActiveWindow(), VXQtFileDialog::tr("Save as"), startPath.ToQString(), FiltersOf(types), &filter);
    // Filled in even when the path is empty, so callers should look at the path first. The
    // comparison is between translated texts, so both sides must come from the same tr() context.
    if (chosen != nullptr) {
        *chosen = file_type::All;
        for (const FileTypeFilter& each : FileTypeFilters)
            if (VXQtFileDialog::tr(each.text) == filter)
                *chosen = each.type;
    }
    return path;
}

void TellOfFailedSave(const CString& path, const CString& reason)
{
    CString message = StringTableText(SaveFailed) + path;
    if (!reason.IsEmpty())
        message += "\n" + reason;
    MessageBoxText(message, box::Error);
}

} // namespace vx
