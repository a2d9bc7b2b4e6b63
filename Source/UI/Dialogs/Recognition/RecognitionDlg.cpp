/*
 * Lets the user put together pages for recognition and set its options. The buttons change the
 * rows, which are the real list; ShowRows then rebuilds the visible list from them, and
 * UpdateControls works out afresh which controls may be used. Files come in through AddFileToList,
 * which turns a PDF into a TIFF first and may leave that TIFF for the image editor, in which case
 * the dialog cancels itself. The options are read from the program's settings at the start and
 * written back on OK and on Cancel alike, while the list of pages is handed over on OK only.
 */
#include "UI/Dialogs/Recognition/RecognitionDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Threads/WinApp.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Document/PartNameDlg.h"
#include "forms/ui_CRecognitionDlg.h"

#include <QGuiApplication>

namespace vx {

namespace {

enum RecognitionControl
{
    PreviewLabel = 1088,
    PageList = 1120
};

constexpr TextId CompressedBitmap = 63057;
constexpr TextId EditConvertedPagesQuestion = 63069;

CString RecognitionText(const char* text) { return QCoreApplication::translate("CRecognitionDlg", text); }

} // namespace

CRecognitionDlg::CRecognitionDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CRecognitionDlg>(*this, [this](Ui::CRecognitionDlg& newForm) { Connect(newForm); });
}

void CRecognitionDlg::Connect(Ui::CRecognitionDlg& newForm)
{
    form = &newForm;
    form->ocrLabel->hide(); // our own engine reads lyrics best, so no other is offered
    form->ocrComboBox->hide();
    // These boxes refine other options, so they are drawn a little smaller: a font of 10 points
    // becomes 9.
    for (QCheckBox* lesser :
         {form->lyricsCheckBox, form->suppressChordCheckBox, form->suppressLyricsCheckBox, form->checkSupressFingerings,
          form->tripletsCheckBox, form->convert4StaffToPercCheckBox}) {
        QFont font = lesser->font();
        font.setPointSizeF(0.9 * font.pointSizeF());
        lesser->setFont(font);
    }

    connect(form->addFilesButton, &QPushButton::clicked, this, &CRecognitionDlg::OnAddFiles);
    connect(form->removeFilesButton, &QPushButton::clicked, this, &CRecognitionDlg::OnRemoveFiles);
    connect(form->moveUpButton, &QPushButton::clicked, this, [this] { OnMove(-1); });
    connect(form->moveDownButton, &QPushButton::clicked, this, [this] { OnMove(1); });
    connect(form->saveAsButton, &QPushButton::clicked, this, &CRecognitionDlg::OnSaveAs);
    connect(form->groupToScorePartButton, &QPushButton::clicked, this, &CRecognitionDlg::OnGroupToScorePart);
    connect(form->tabWidget, &QTabWidget::currentChanged, this, &CRecognitionDlg::ShowPreview);
    // This covers selections made by the user. ShowRows makes both calls itself as well, since an
    // unchanged empty selection sends no signal.
    connect(form->listWidget, &QListWidget::itemSelectionChanged, this, [this] {
        ShowPreview();
        UpdateControls();
    });
    // The signal is clicked, not toggled, so it comes from the user only. When ExchangeSettings
    // sets the boxes, nothing is updated until ShowRows does it at the end of OnInitDialog.
    for (QCheckBox* leading : {form->textCheckBox, form->tupletsCheckBox, form->nonstandardStaffCheckBox})
        connect(leading, &QCheckBox::clicked, this, &CRecognitionDlg::UpdateControls);
}

void CRecognitionDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, PageList, list);
    DataExchangeBindControl(exchange, PreviewLabel, preview);
}

void CRecognitionDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    ExchangeSettings(false);
    if (!startImage.IsEmpty())
        AddFileToList(startImage);
    // This comes last because the state of the controls depends on both the settings and the rows.
    ShowRows();
}

void CRecognitionDlg::OnOK()
{
    // The same test greys the Begin button, but OK must not depend on the way it was reached: a
    // mixture of pages and parts has no list to hand over.
    if (!rows.CanBegin())
        return;
    resultList = rows.MakeList();
    ExchangeSettings(true);
    CDialog::OnOK();
}

void CRecognitionDlg::Cancel()
{
    // The settings are read from the controls, so this must happen before the base class ends the
    // dialog.
    ExchangeSettings(true);
    CDialog::Cancel();
}

// The controls

void CRecognitionDlg::ExchangeSettings(bool store)
{
    using namespace app_setting;
    // Both directions go through the same tables: store writes the controls to the settings,
    // otherwise the settings fill the controls. A new check box therefore needs one row and no
    // further code.
    IPropertiesOwner& settings = ProgramSettings();
    const std::pair<uint32_t, QCheckBox*> boxes[] = {
        {RecognizeText, form->textCheckBox},
        {LyricsOutsideSystems, form->lyricsCheckBox},
        {SuppressChordSymbols, form->suppressChordCheckBox},
        {SuppressLyrics, form->suppressLyricsCheckBox},
        {SuppressFingerings, form->checkSupressFingerings},
        {RecognizeTuplets, form->tupletsCheckBox},
        {OnlyTriplets, form->tripletsCheckBox},
        {RecognizePedals, form->pedalsCheckBox},
        {RecognizeBowings, form->bowingsCheckBox},
        {HymnalFonts, form->hymnalFontsCheckBox},
        {RecognizeOssias, form->ossiasCheckBox},
        {RecognizeSpecialStaves, form->nonstandardStaffCheckBox},
        {FourLinesArePercussion, form->convert4StaffToPercCheckBox},
    };
    for (const auto& [id, box] : boxes) {
        if (store)
            settings.SetBool(id, box->isChecked());
        else
            box->setChecked(settings.GetBool(id));
    }

    // The stored number is the index of the entry, so the order of the entries in the form is part
    // of the meaning of the setting.
    const std::pair<uint32_t, QComboBox*> choices[] = {
        {Dictionary, form->dictionaryComboBox},
        {TextEngine, form->ocrComboBox},
        {JoinOffsetVoices, form->voicesComboBox},
        {PartLinking, form->linkingComboBox},
    };
    for (const auto& [id, choice] : choices) {
        if (!store)
            choice->setCurrentIndex(settings.GetInt(id));
        else if (choice->currentIndex() >= 0 && choice->currentIndex() != settings.GetInt(id))
            settings.SetInt(id, choice->currentIndex()); // so a dictionary that nobody has chosen follows the language
    }

    // Here the number itself is stored and not an index: 6 selects the entry "6" and is read back
    // from its text. With 0 or less, both controls are grey and the setting is left as it is.
    const int strings = settings.GetInt(FretboardStrings);
    form->fretboardLabel->setEnabled(strings > 0);
    form->fretboardComboBox->setEnabled(strings > 0);
    if (strings > 0 && store)
        settings.SetInt(FretboardStrings, form->fretboardComboBox->currentText().toInt());
    else if (strings > 0)
        form->fretboardComboBox->setCurrentText(QString::number(strings));
}

// Must follow every change of the rows. The indices are those after the change, in ascending
// order, so the first one is the topmost and is scrolled into view.
void CRecognitionDlg::ShowRows(const RecognitionRows::Indices& selected)
{
    list.Clear();
    for (const RecognitionRows::Row& row : rows.GetRows())
        list.AddItem(row.text);
    for (const int index : selected)
        list.SelectItems(index, true);
    if (!selected.empty())
        list.EnsureVisible(selected.front());
    ShowPreview();
    UpdateControls();
}

// Keeps no state of its own, so it can be called at any time once the form exists.
void CRecognitionDlg::UpdateControls()
{
    const RecognitionRows::Indices selected = list.GetSelectedIndices();
    form->removeFilesButton->setEnabled(!selected.empty());
    form->moveUpButton->setEnabled(rows.CanMove(selected, -1));
    form->moveDownButton->setEnabled(rows.CanMove(selected, 1));
    form->saveAsButton->setEnabled(rows.Count() > 0);
    form->groupToScorePartButton->setEnabled(rows.CanGroup(selected));
    form->beginButton->setEnabled(rows.CanBegin());
    // The label explains a refusal, so an empty list does not show it. Two pages and one part grey
    // the Begin button and bring the label up.
    form->cannotBeginLabel->setVisible(rows.Count() > 0 && !rows.CanBegin());

    for (QWidget* ofText :
         std::initializer_list<QWidget*>{form->dictionaryComboBox, form->lyricsCheckBox, form->suppressChordCheckBox,
                                         form->suppressLyricsCheckBox, form->checkSupressFingerings})
        ofText->setEnabled(form->textCheckBox->isChecked());
    form->tripletsCheckBox->setEnabled(form->tupletsCheckBox->isChecked());
    form->convert4StaffToPercCheckBox->setEnabled(form->nonstandardStaffCheckBox->isChecked());
}

void CRecognitionDlg::ShowPreview()
{
    const int index = list.GetSelectedIndex();
    // A file is loaded only while its tab is in front and one page can stand for the row; a part
    // has no single page to show. The index is tested before it is used, since it is negative
    // without a selection.
    if (form->tabWidget->currentWidget() != form->tab_2 || index < 0 || rows.GetRows()[index].partName) {
        preview.ShowToolkitImage(nullptr, false);
        return;
    }
    const CRecogItem& page = rows.GetRows()[index].pages.front();
    preview.ShowImageFile(page.path, page.pageNumber);
}

// Adding files

void CRecognitionDlg::OnAddFiles()
{
    // Exactly Shift and Ctrl, held while the button is used, open the file dialog without the
    // remembered folder.
    const bool ignoresFolder = QGuiApplication::keyboardModifiers() == (Qt::ShiftModifier | Qt::ControlModifier);
    const CString folder = ignoresFolder ? CString() : ProgramSettings().GetString(app_setting::RecognitionFolder);
    const std::vector<CString> paths = AskOpenFileNames(file_type::Image, file_type::Image, folder);
    if (paths.empty())
        return;
    // Remembered before the files are read, so the folder counts even if none of them can be used.
    ProgramSettings().SetString(app_setting::RecognitionFolder, PathDirectoryPart(FullPathName(paths.front())));
    const int firstNew = rows.Count();
    for (const CString& path : paths) {
        // AddFileToList works on its own copy of the path, so the recent files get the file that
        // the user chose and not the TIFF made from it.
        if (AddFileToList(path) > 0 && GetApplication() != nullptr)
            GetApplication()->AddRecentFile(path);
        // The first PDF that is to be edited ends the dialog, and the paths after it are not
        // looked at.
        if (!imageToEdit.IsEmpty())
            return Cancel();
    }
    // With 3 rows before and 2 pages added, row 3 is selected, which is the first new one. If
    // nothing was added, the selection stays.
    ShowRows(rows.Count() > firstNew ? RecognitionRows::Indices{firstNew} : list.GetSelectedIndices());
}

int CRecognitionDlg::AddFileToList(CString path)
{
    if (TextEqualsIgnoreCase(FileExtensionOf(path), ".pdf")) {
        // The TIFF name is made from the PDF name before the exchange: afterwards pdf holds the
        // old path, and path the file to be written.
        const CString pdf = std::exchange(path, WithTiffExtension(path));
        if (!ConvertPdfToTiff(pdf, path))
            return 0;
        if (hasImageEditor && WantsToEditConvertedPages()) {
            // Returning 0 alone would look like a failure; it is this path that makes OnAddFiles
            // cancel the dialog.
            imageToEdit = path;
            return 0;
        }
    }

    int count = 0;
    if (const int error = GetImageFilePageCount(path, count); error != 0) {
        ShowMessageBox(
            error == ImageFileCompressedBmp
                ? StringTableText(CompressedBitmap)
                : RecognitionText(QT_TRANSLATE_NOOP(
                      "CRecognitionDlg", "It appears you are trying to recognize an image in unsupported "
                                         "format.\nPlease convert the image to grayscale TIFF and try again.")),
            path, box::Warning);
        return 0;
    }
    UseConvertedPages(path);
    rows.AddPages(path, count);
    return count;
}

bool CRecognitionDlg::WantsToEditConvertedPages()
{
    IPropertiesOwner& settings = ProgramSettings();
    // The question is put only while editing is off and asking is on. If editing is on, the answer
    // is yes at once; if both are off, it is no.
    if (settings.GetBool(app_setting::EditConvertedPages) || !settings.GetBool(app_setting::AskEditConvertedPages))
        return settings.GetBool(app_setting::EditConvertedPages);

    const CString caption = RecognitionText(QT_TRANSLATE_NOOP("CRecognitionDlg", "Open in Image Editor"));
    CCheckedMessageBox question(this);
    const bool wants =
        question.ShowMessage(caption, StringTableText(EditConvertedPagesQuestion),
                             RecognitionText(QT_TRANSLATE_NOOP("CRecognitionDlg", "Do not show this option anymore")),
                             box::YesNo | box::Question) == answer::Yes;
    // Without the tick the answer holds for this file only, and the next PDF asks again.
    if (question.checked) {
        settings.SetBool(app_setting::EditConvertedPages, wants);
        settings.SetBool(app_setting::AskEditConvertedPages, false);
    }
    // Only a lasting no gets the reminder, as the user will not be offered the editor here again.
    if (question.checked && !wants)
        ShowMessageBox(
            RecognitionText(QT_TRANSLATE_NOOP(
                "CRecognitionDlg", "REMINDER: You can always open and edit images before Recognition by going "
                                   "to FILE > OPEN and selecting 'Image files'.")),
            caption, box::Information);
    return wants;
}

// The other buttons

void CRecognitionDlg::OnRemoveFiles()
{
    const RecognitionRows::Indices selected = list.GetSelectedIndices();
    rows.Remove(selected);
    if (selected.empty() || rows.Count() == 0)
        ShowRows();
    else
        ShowRows({std::min(selected.front(), rows.Count() - 1)});
}

void CRecognitionDlg::OnMove(int step)
{
    RecognitionRows::Indices selected = list.GetSelectedIndices();
    // Move changes the indices along with the rows, so the same pages stay selected and the button
    // can be pressed repeatedly.
    rows.Move(selected, step);
    ShowRows(selected);
}

void CRecognitionDlg::OnGroupToScorePart()
{
    const RecognitionRows::Indices selected = list.GetSelectedIndices();
    if (!rows.CanGroup(selected))
        return;
    CPartNameDlg question(this);
    question.name = rows.ProposePartName(selected.front());
    if (question.RunModal() != answer::Ok)
        return;
    rows.Group(selected, question.name);
    // The removed rows all lay at or below the first, so the new part stands at that same index.
    ShowRows({selected.front()});
}

void CRecognitionDlg::OnSaveAs()
{
    uint32_t type = 0;
    CString path = AskSaveFileName(file_type::TiffUncompressed | file_type::TiffGroup4, file_type::TiffGroup4,
                                   ProgramSettings().GetString(app_setting::RecognitionFolder) + "/", &type);
    if (path.IsEmpty())
        return;
    // An extension that says TIFF stays: the user has agreed to replace that file, and no other.
    if (!TextEqualsIgnoreCase(FileExtensionOf(path), ".tif") && !TextEqualsIgnoreCase(FileExtensionOf(path), ".tiff"))
        path += ".tif";

    // Any type other than the uncompressed one is written as Group 4.
    const int format = type == file_type::TiffUncompressed ? TiffUncompressed : TiffGroup4;
    CString reason;
    // The job passes on what SaveAs returns. A failure leaves the rows unchanged, so the list
    // needs no rebuilding then.
    if (!CProgressInterface([&](CProgressInterface&) { return rows.SaveAs(path, format, &reason); }).RunProgressJob())
        return TellOfFailedSave(path, reason);
    if (GetApplication() != nullptr)
        GetApplication()->AddRecentFile(path);
    // The rows are now the single pages of the new file, and any parts are dissolved, so the old
    // selection no longer applies.
    ShowRows();
}

} // namespace vx
