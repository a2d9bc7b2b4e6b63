/*
 * Lets the user choose a mode, a paper, an orientation and a layout for each kind of page, and
 * edit the presets behind those layouts. A change of mode, paper or orientation ends in
 * RefillLayouts, which filters the presets and fills the list and the layout boxes with the same
 * entries. SelectTemplates then points the boxes at the document's own formats, at the start and
 * for custom paper. The handlers work on the dialog's own pageSetup and presets; CommitAndEnd
 * completes the setup and saves the presets, and RunAndApply tells the caller to take the result.
 */
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Document/PageTemplateSettings.h"
#include "forms/ui_CDialogDocumentPageSetup.h"

#include <QSignalBlocker>

#include <algorithm>

namespace vx {

namespace {

using Setup = DocumentPageSetup;

constexpr int AllPartsBox = 1158;
constexpr int Apply = 20900; // the answer of that button
constexpr int Separator = -1;
constexpr int OwnLayout = -1;     // The document has it, and the user's list doesn't.
constexpr int BuiltInLayouts = 4; // of each paper and orientation

constexpr TextId AvailableLayouts = 46019;
constexpr TextId AvailableLayoutsByPaper[] = {46023, 46022, 46024, 46025};
constexpr TextId RemoveQuestion = 46026;
constexpr TextId Title = 46027;
constexpr TextId NewLayout = 46034;

// One line of a combo box: the id of its text, and the value kept as item data, by which Choose
// and GetChoice know it.
struct Entry
{
    TextId text;
    int value;
};

// The first entry added to an empty box becomes the current one, which would call the change
// handlers, so the signals are held back.
void AddEntries(QComboBox& box, std::initializer_list<Entry> entries)
{
    const QSignalBlocker silence(box);
    for (const Entry& entry : entries)
        box.addItem(StringTableText(entry.text).ToQString(), entry.value);
}

// Silent, because a handler called now would read 0 from the empty box and store it in pageSetup.
void Clear(QComboBox& box)
{
    const QSignalBlocker silence(box);
    box.clear();
}

/// A value that is not offered leaves the choice as it is.
void Choose(QComboBox& box, int value)
{
    const QSignalBlocker silence(box);
    if (const int index = box.findData(value); index >= 0)
        box.setCurrentIndex(index);
}

// An empty box gives 0, just like an entry with that value, so a caller must know that the box is
// filled.
int GetChoice(const QComboBox& box) { return box.currentData().toInt(); }

// Decides which boxes a mode shows and which templates it commits: FacingWithHeaderPage uses
// front, left and right, LooseLeaf only the single one. The default case serves left and right
// alike. FromRecognition and CenterOnPage use none.
bool Uses(int mode, Setup::Template slot)
{
    switch (slot) {
    case Setup::SingleTemplate:
        return mode == Setup::LooseLeaf || mode == Setup::LooseLeafWithHeaderPage;
    case Setup::FrontTemplate:
        return mode == Setup::LooseLeafWithHeaderPage || mode == Setup::FacingWithHeaderPage;
    default:
        return mode == Setup::Facing || mode == Setup::FacingWithHeaderPage;
    }
}

} // namespace

CDialogDocumentPageSetup::CDialogDocumentPageSetup(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CDialogDocumentPageSetup>(*this, [this](Ui::CDialogDocumentPageSetup& made) { PrepareForm(made); });
}

int CDialogDocumentPageSetup::RunAndApply(const std::function<void()>& takeSetup)
{
    // Only Apply goes round again, and the next round starts from the pageSetup that the last one
    // left. FitToPage returns at once, without takeSetup.
    for (;;) {
        const int choice = RunModal();
        if (choice == answer::Ok || choice == Apply)
            takeSetup();
        if (choice != Apply)
            return choice;
    }
}

void CDialogDocumentPageSetup::ConvertToCenterOnPage(DocumentPageSetup& setup)
{
    // A first page without an orientation is judged by its sides: height 300 and width 200 give
    // Portrait, while a square page gives Landscape.
    const PageFormat first = setup.GetPageFormat(0);
    const bool isUpright = first.orientation == PageFormat::NoOrientation ? first.height > first.width
                                                                          : first.orientation == PageFormat::Portrait;
    setup.mode = Setup::CenterOnPage;
    setup.centerOrientation = isUpright ? PageFormat::Portrait : PageFormat::Landscape;
    // Custom is not offered for CenterOnPage. In the dialog the first entry, A4, would stay chosen
    // instead, and the result here has to agree with that.
    if (setup.centerPaper == PageFormat::NoPaper)
        setup.centerPaper = ProgramSettings().GetPageInt(app_setting::DefaultPaper);
    else if (setup.centerPaper == PageFormat::Custom)
        setup.centerPaper = PageFormat::A4;
}

void CDialogDocumentPageSetup::PrepareForm(Ui::CDialogDocumentPageSetup& made)
{
    using Self = CDialogDocumentPageSetup;
    form = &made;
    // In the order of the built-in layouts, with which they begin.
    choices = {{Setup::FrontTemplate, form->labelFront, form->comboBoxFront},
               {Setup::SingleTemplate, form->labelCenter, form->comboBoxCenter},
               {Setup::LeftTemplate, form->labelLeft, form->comboBoxLeft},
               {Setup::RightTemplate, form->labelRight, form->comboBoxRight}};
    // The caller's partCount and offersFitToPage are read here, so they must be set before the
    // form is made.
    form->checkBoxAllParts->setVisible(partCount > 1);
    form->btnFitToPage->setEnabled(offersFitToPage);
    form->btnFormatScore->setEnabled(offersFitToPage);

    const auto chosen = qOverload<int>(&QComboBox::currentIndexChanged);
    // The connections keep references to the elements, so the vector must not grow or be reordered
    // after this.
    for (LayoutChoice& choice : choices) {
        // This also runs when code changes the index, so SelectTemplates sets isUntouched only
        // after it has moved the box.
        const auto touch = [&choice] { choice.isUntouched = false; };
        connect(choice.box, chosen, this, touch);
        connect(choice.box, qOverload<int>(&QComboBox::activated), this, touch); // also when it is the same again
    }
    connect(form->comboBoxMargins, chosen, this, &Self::OnModeChanged);
    connect(form->comboBoxTypes, chosen, this, &Self::OnPageTypeChanged);
    connect(form->comboBoxOrientation, chosen, this, &Self::OnPageTypeChanged);
    connect(form->listWidget, &QListWidget::currentRowChanged, this, &Self::UpdateEditButtons);
    connect(form->btnAdd, &QPushButton::clicked, this, &Self::OnAdd);
    connect(form->btnEdit, &QPushButton::clicked, this, &Self::OnEdit);
    connect(form->btnRemove, &QPushButton::clicked, this, &Self::OnRemove);
    connect(form->btnFormatScore, &QPushButton::clicked, this, &Self::OnFormatScore);
    connect(form->btnFitToPage, &QPushButton::clicked, this, [this] { EndWithResult(FitToPage); });
    connect(form->buttonBox->button(QDialogButtonBox::Apply), &QPushButton::clicked, this,
            [this] { CommitAndEnd(Apply); });
}

void CDialogDocumentPageSetup::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeCheck(exchange, AllPartsBox, allParts);
}

void CDialogDocumentPageSetup::OnInitDialog()
{
    CDialog::OnInitDialog();
    if (pageSetup.centerPaper == PageFormat::NoPaper)
        pageSetup.centerPaper = ProgramSettings().GetPageInt(app_setting::DefaultPaper);
    if (pageSetup.centerOrientation == PageFormat::NoOrientation)
        pageSetup.centerOrientation = ProgramSettings().GetPageInt(app_setting::DefaultOrientation);
    presets.Load();
    // Of a document that has got its paper from elsewhere, the two may say something else.
    const PageFormat first = pageSetup.GetPageFormat(0);
    // The range test needs the preset modes to stay next to each other in their enum.
    if (pageSetup.mode >= Setup::LooseLeaf && pageSetup.mode <= Setup::FacingWithHeaderPage &&
        first.paperKind <= PageFormat::Custom && first.orientation <= PageFormat::Landscape) {
        pageSetup.centerPaper = first.paperKind;
        pageSetup.centerOrientation = first.orientation;
    }
    // The mode box is filled silently, so OnModeChanged has to be called by hand, and after it,
    // since it reads the mode from there. SelectTemplates comes last because the refill puts the
    // usual layouts in the boxes and marks them as touched.
    FillModeCombo();
    OnModeChanged();
    SelectTemplates();
    if (position)
        GetWidget()->move(*position);
}

// The choices

int CDialogDocumentPageSetup::GetMode() const { return GetChoice(*form->comboBoxMargins); }

bool CDialogDocumentPageSetup::UsesPresets() const
{
    return GetMode() != Setup::FromRecognition && GetMode() != Setup::CenterOnPage;
}

void CDialogDocumentPageSetup::FillModeCombo()
{
    QComboBox& modes = *form->comboBoxMargins;
    // Without recognised pages these modes are not offered. If the setup still has one of them,
    // Choose finds nothing and LooseLeaf, the first entry, stays.
    if (!pageSetup.pages.empty())
        AddEntries(modes, {{46000, Setup::FromRecognition}, {46032, Setup::CenterOnPage}, {46036, Separator}});
    AddEntries(modes, {{46001, Setup::LooseLeaf},
                       {46002, Setup::LooseLeafWithHeaderPage},
                       {46003, Setup::Facing},
                       {46004, Setup::FacingWithHeaderPage}});
    Choose(modes, pageSetup.mode);
}

void CDialogDocumentPageSetup::OnModeChanged()
{
    // The separator is an entry that can be chosen like the others. It is added only together with
    // FromRecognition, so that choice exists here.
    if (GetMode() == Separator)
        Choose(*form->comboBoxMargins, Setup::FromRecognition);
    const bool hasPaper = GetMode() != Setup::FromRecognition;
    QComboBox& papers = *form->comboBoxTypes;
    QComboBox& orientations = *form->comboBoxOrientation;
    Clear(papers);
    Clear(orientations);
    if (hasPaper) {
        AddEntries(papers, {{46007, PageFormat::A4}, {46008, PageFormat::Letter}, {46009, PageFormat::Legal}});
        AddEntries(orientations, {{46005, PageFormat::Portrait}, {46006, PageFormat::Landscape}});
    }
    if (UsesPresets())
        AddEntries(papers, {{46021, PageFormat::Custom}});
    // With Custom in pageSetup and a mode that lacks it, A4 stays shown. As this is silent,
    // pageSetup keeps Custom, and going back to a preset mode shows it again.
    Choose(papers, pageSetup.centerPaper);
    Choose(orientations, pageSetup.centerOrientation);

    form->groupBoxTypes->setEnabled(hasPaper);
    form->groupBoxOrientation->setEnabled(hasPaper);
    form->groupBoxLayoutsForDocument->setEnabled(UsesPresets());
    form->groupBoxAvailableLayouts->setEnabled(UsesPresets());
    for (const LayoutChoice& choice : choices) {
        choice.label->setVisible(Uses(GetMode(), choice.slot));
        choice.box->setVisible(Uses(GetMode(), choice.slot));
    }
    RefillLayouts();
}

void CDialogDocumentPageSetup::OnPageTypeChanged()
{
    // This is the row in the box, not the paper kind.
    ProgramSettings().SetInt(app_setting::PageSetupType, form->comboBoxTypes->currentIndex());
    pageSetup.centerPaper = GetChoice(*form->comboBoxTypes); // stays when another mode is chosen
    pageSetup.centerOrientation = GetChoice(*form->comboBoxOrientation);
    RefillLayouts();
}

void CDialogDocumentPageSetup::RefillLayouts()
{
    // In FromRecognition the box is empty and this is 0. The paper serves as an index into the
    // titles only when the mode uses presets, so that table needs an entry for each paper offered.
    const int paper = GetChoice(*form->comboBoxTypes);
    form->groupBoxAvailableLayouts->setTitle(
        StringTableText(UsesPresets() ? AvailableLayoutsByPaper[paper] : AvailableLayouts).ToQString());
    form->listWidget->clear();
    for (const LayoutChoice& choice : choices)
        choice.box->clear();

    // The entries carry the index in presets.formats, because the filter makes rows and indexes
    // differ: if the first match is preset 8, row 0 carries 8.
    for (int index = 0; UsesPresets() && index < int(presets.formats.size()); ++index) {
        const PageFormat& format = presets.formats[index];
        if (format.paperKind != paper || format.orientation != GetChoice(*form->comboBoxOrientation))
            continue;
        const QString description = format.Describe().ToQString();
        (new QListWidgetItem(description, form->listWidget))->setData(Qt::UserRole, index);
        for (const LayoutChoice& choice : choices)
            choice.box->addItem(description, index);
    }
    // Row 0 goes to the front box, 1 to the single, 2 to the left and 3 to the right, which is why
    // the order of choices matters. A list of fewer than four rows sets only the first boxes.
    for (int row = 0; row < std::min(int(choices.size()), form->listWidget->count()); ++row)
        choices[row].box->setCurrentIndex(row);
    // A format of the document that fits this paper but has no preset of the same description can
    // still be chosen, under a value that is no index.
    for (const LayoutChoice& choice : choices) {
        const PageFormat& own = pageSetup.templates[choice.slot];
        const QString description = own.Describe().ToQString();
        if (UsesPresets() && own.paperKind == paper && own.orientation == GetChoice(*form->comboBoxOrientation) &&
            choice.box->findText(description) < 0)
            choice.box->addItem(description, OwnLayout);
    }
    if (paper == PageFormat::Custom) // Of its layouts none is the usual one, and each may have another size.
        SelectTemplates();
    UpdateEditButtons();
}

/// A preset that has been edited since the document took it is still known by its description.
void CDialogDocumentPageSetup::SelectTemplates()
{
    for (LayoutChoice& choice : choices) {
        const PageFormat& own = pageSetup.templates[choice.slot];
        const int namesake = choice.box->findText(own.Describe().ToQString());
        if (namesake >= 0)
            choice.box->setCurrentIndex(namesake);
        // Among presets of the same description an equal one is preferred. If there is none, the
        // index is the size of the vector, which no entry carries, so Choose leaves the namesake.
        const auto same = std::find(presets.formats.begin(), presets.formats.end(), own);
        Choose(*choice.box, int(same - presets.formats.begin()));
        choice.isUntouched = namesake >= 0;
    }
}

// The presets

void CDialogDocumentPageSetup::UpdateEditButtons()
{
    // On A4, rows 0 to 3 are built in and row 4 is the first that can be edited or removed. With
    // no row chosen, currentRow is -1 and both buttons are off, which GetListedPreset relies on.
    const int firstOwnRow = GetChoice(*form->comboBoxTypes) == PageFormat::Custom ? 0 : BuiltInLayouts;
    const bool isUsersOwn = form->listWidget->currentRow() >= firstOwnRow;
    form->btnAdd->setEnabled(presets.formats.size() < PagePresets::Capacity);
    form->btnEdit->setEnabled(isUsersOwn);
    form->btnRemove->setEnabled(isUsersOwn);
    // An empty box would give 0 at the commit and so stand for the first preset. Boxes that the
    // mode doesn't use may be empty.
    const bool hasLayout = std::all_of(choices.begin(), choices.end(), [this](const LayoutChoice& choice) {
        return !Uses(GetMode(), choice.slot) || choice.box->count() > 0;
    });
    for (const auto button : {QDialogButtonBox::Ok, QDialogButtonBox::Apply})
        form->buttonBox->button(button)->setEnabled(hasLayout);
}

// Needs a current row. The reference lasts only until presets.formats grows or shrinks.
PageFormat& CDialogDocumentPageSetup::GetListedPreset()
{
    return presets.formats[form->listWidget->currentItem()->data(Qt::UserRole).toInt()];
}

void CDialogDocumentPageSetup::ShowPaperOf(const PageFormat& format)
{
    // Follows the preset to its paper, as the filter would otherwise hide it. Both boxes are set
    // silently, so the list is refilled once.
    Choose(*form->comboBoxTypes, format.paperKind);
    Choose(*form->comboBoxOrientation, format.orientation);
    RefillLayouts();
}

void CDialogDocumentPageSetup::OnAdd()
{
    CPageTemplateSettings editor(this);
    editor.pageFormat.name = StringTableText(NewLayout);
    editor.pageFormat.paperKind = GetChoice(*form->comboBoxTypes);
    editor.pageFormat.orientation = GetChoice(*form->comboBoxOrientation);
    editor.ApplyPaperKindAndOrientation();
    if (editor.RunModal() != answer::Ok)
        return;
    // Added at the end, so the indexes of the other presets stay as they are.
    presets.formats.push_back(editor.pageFormat);
    ShowPaperOf(editor.pageFormat);
}

void CDialogDocumentPageSetup::OnEdit()
{
    CPageTemplateSettings editor(this);
    // The editor gets a copy, and the preset changes only after OK.
    editor.pageFormat = GetListedPreset();
    if (editor.RunModal() != answer::Ok)
        return;
    GetListedPreset() = editor.pageFormat;
    ShowPaperOf(editor.pageFormat);
}

void CDialogDocumentPageSetup::OnRemove()
{
    // A copy, because std::remove moves the elements while it compares them with this one. Presets
    // equal to it go as well.
    const PageFormat going = GetListedPreset();
    CString question;
    question.Format(StringTableText(RemoveQuestion), static_cast<const char*>(going.Describe()));
    if (ShowMessageBox(question, StringTableText(Title), box::OkCancel) != answer::Ok)
        return;
    presets.formats.erase(std::remove(presets.formats.begin(), presets.formats.end(), going), presets.formats.end());
    RefillLayouts();
}

// The end

void CDialogDocumentPageSetup::OnFormatScore()
{
    GetAcceleratorManager().PostCommand(commands::FormatScore);
    Cancel();
}

void CDialogDocumentPageSetup::CommitAndEnd(int answer)
{
    ExchangeDialogData(true);
    pageSetup.mode = GetMode();
    // Untouched boxes keep the document's template, even where the preset of that name differs.
    // OwnLayout is -1 and must never reach the index below.
    for (const LayoutChoice& choice : choices)
        if (Uses(pageSetup.mode, choice.slot) && !choice.isUntouched && GetChoice(*choice.box) != OwnLayout)
            pageSetup.SetTemplate(choice.slot, presets.formats[GetChoice(*choice.box)]);
    // In FromRecognition the boxes are empty, and their 0 would overwrite the paper and
    // orientation.
    if (pageSetup.mode != Setup::FromRecognition) {
        pageSetup.centerPaper = GetChoice(*form->comboBoxTypes);
        pageSetup.centerOrientation = GetChoice(*form->comboBoxOrientation);
    }
    // A failure only brings a warning: the dialog still ends with the answer, and the setup is
    // taken over.
    if (!presets.Save()) {
        const CString text =
            QCoreApplication::translate("CDialogDocumentPageSetup", "The page layouts could not be saved in %1.")
                .arg(PagePresets::GetUsersFile());
        ShowMessageBox(text, StringTableText(Title), box::Warning);
    }
    position = GetWidget()->pos();
    EndWithResult(answer);
}

} // namespace vx
