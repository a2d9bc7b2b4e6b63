/*
 * Edits the text styles of a score on a copy, then applies the result as one step. The dialog
 * changes `styles` and keeps `newIndices`, which leads from each old index to the new one, so that
 * texts can follow their style when others are deleted. A style's row in the list is its index,
 * and ShowList rebuilds the rows after styles come or go. EditTextStyles runs the dialog and, on
 * Ok, hands styles and indices to the score and repairs the layout. The library is written at
 * once, whatever becomes of the dialog.
 */
#include "UI/Dialogs/Symbols/TextStylesDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/Dialogs/FontDialog.h"
#include "Framework/GDI/DC.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/ETextStyleLib.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Symbols/TextStylesLibDialog.h"
#include "UI/Dialogs/Symbols/TextStylesNewDlg.h"
#include "UI/Palettes/PaletteManager.h"
#include "forms/ui_CTextStylesDlg.h"

#include <algorithm>
#include <list>
#include <numeric>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int ExampleInset = 12; // pixels: room for a frame
constexpr ColorRef White = 0xFFFFFF;

CString WithName(const QString& text, const CString& name)
{
    return QString(text).replace(QStringLiteral("%s"), name.ToQString());
}

/// Tells the user when it fails.
bool SaveLibrary(CETextStyleLib& library)
{
    if (library.Save())
        return true;
    MessageBoxText(
        WithName(QObject::tr("The text styles library could not be written to %s."), CETextStyleLib::GetPath()),
        box::Error);
    return false;
}

} // namespace

int EditTextStyles(CScore& score, int currentStyle, bool locked, CWnd* parentWindow)
{
    CTextStylesDlg dialog(score.textStyles, parentWindow);
    dialog.currentStyle = currentStyle;
    dialog.locked = locked;
    if (dialog.RunModal() != answer::Ok)
        return -1;
    CEditTransaction& transaction = score.GetDocument().GetTransaction();
    const EditLevel step(transaction, undo::ChangeTextStyles);
    // These helpers are built while the score still has its old styles, because the steps after
    // the change go back to what was there before.
    VersesBelowSongs verses(transaction, score);
    std::list<PageRefill> lines; // as they were before
    std::set<const CPart*> endedAlone;
    for (const auto& part : score.GetParts()) {
        if (HasLoneLastLine(*part))
            endedAlone.insert(part.get());
        if (Palette().HasMode(editmode::AutoSpacing))
            lines.emplace_back(transaction, *part);
    }
    KeepSidesOfPageTexts(transaction, score, [&] {
        score.ChangeTextStylesWithUndo(transaction, dialog.styles, dialog.GetNewIndices(), dialog.currentStyle);
    });
    verses.ChangeStyles(dialog.GetNewIndices(), dialog.currentStyle);
    for (PageRefill& refill : lines)
        refill.SpaceCrowdedWords();
    // This must stay between the change of styles and KeepSignsClear: the titles' places are taken
    // with the new styles and put back after the signs have moved.
    const PlacesOfAllTitles titles(score);
    for (const auto& part : score.GetParts())
        KeepSignsClear(transaction, *part); // Larger letters reach down to the notes.
    titles.PutBack(transaction);
    verses.PutBack(transaction);
    score.RelayoutParts();
    for (const auto& part : score.GetParts()) {
        // Only a part that has come to end in a lone line through this change is repaired: one
        // that did so before is in endedAlone and stays as it was, and so does one that follows a
        // scan.
        if (endedAlone.count(part.get()) == 0 && HasLoneLastLine(*part) && !part->pageSetup.FollowsScan())
            KeepPageTexts(transaction, *part, [&] { SaveLastPage(transaction, *part); });
    }
    return dialog.currentStyle;
}

CTextStylesDlg::CTextStylesDlg(const CETextStyleMgr& initialStyles, CWnd* parentWindow)
    : CDialog(parentWindow), styles(initialStyles), newIndices(initialStyles.styles.size())
{
    std::iota(newIndices.begin(), newIndices.end(), 0);
    SetForm<Ui::CTextStylesDlg>(*this, [this](Ui::CTextStylesDlg& made) {
        form = &made;
        form->frameTextStyle->SetPaintWindow(this);
        connect(form->listWidget, &QListWidget::currentRowChanged, this, [this](int row) {
            // Qt reports row -1 when no row is current; 0 keeps Current() inside the list.
            currentStyle = std::max(row, 0);
            ShowCurrent();
        });
        connect(form->btnModifyStyle, &QPushButton::clicked, this, &CTextStylesDlg::SelectFont);
        connect(form->btnSelectColor, &QPushButton::clicked, this, &CTextStylesDlg::SelectColour);
        connect(form->btnAddStyle, &QPushButton::clicked, this, &CTextStylesDlg::AddStyle);
        connect(form->btnDeleteStyle, &QPushButton::clicked, this, &CTextStylesDlg::DeleteStyle);
        connect(form->btnSaveStyle, &QPushButton::clicked, this, &CTextStylesDlg::SaveStyle);
        connect(form->btnLoadStyles, &QPushButton::clicked, this, &CTextStylesDlg::LoadStyles);
        // Both signals come from the user's actions alone, so ShowCurrent can set these controls
        // without calling ChangeFrame.
        connect(form->checkBoxFrame, &QCheckBox::clicked, this, &CTextStylesDlg::ChangeFrame);
        connect(form->cbFrameType, qOverload<int>(&QComboBox::activated), this, &CTextStylesDlg::ChangeFrame);
    });
}

void CTextStylesDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // The caller sets currentStyle after construction, so it is checked here. As size_t a -1
    // becomes huge and falls back to the default as well.
    if (size_t(currentStyle) >= styles.styles.size())
        currentStyle = CETextStyleMgr::DefaultStyle;
    form->listWidget->setEnabled(!locked);
    form->btnAddStyle->setEnabled(!locked);
    ShowList();
}

// Showing the styles. Each has the row with its index.

void CTextStylesDlg::ShowList()
{
    // Clearing the list would report row -1, and the handler would then reset currentStyle to 0
    // before the row is restored. With signals off, ShowCurrent has to be called by hand.
    const QSignalBlocker silent(form->listWidget);
    form->listWidget->clear();
    for (const tagETextStyle& style : styles.styles)
        form->listWidget->addItem(style.name.ToQString());
    form->listWidget->setCurrentRow(currentStyle);
    ShowCurrent();
}

void CTextStylesDlg::ShowCurrent()
{
    const bool isOwn = currentStyle >= CETextStyleMgr::FirstOwnStyle;
    const bool isFramed = (Current().frame & tagETextStyle::Framed) != 0;
    form->btnDeleteStyle->setEnabled(isOwn && !locked);
    form->btnSaveStyle->setEnabled(isOwn);
    form->checkBoxFrame->setChecked(isFramed);
    form->cbFrameType->setEnabled(isFramed);
    form->cbFrameType->setCurrentIndex((Current().frame & tagETextStyle::FrameShape) != 0 ? 1 : 0);
    form->frameTextStyle->update();
}

void CTextStylesDlg::OnDraw(CDC& dc)
{
    dc.FillRectColor(CRect::FromQRect(form->frameTextStyle->rect()), White);
    dc.SetTextColour(Current().colour);
    const TextData example(QObject::tr("Let's make music!"), currentStyle);
    CTextDataDrawer(dc, example, styles, 1).Draw(ExampleInset, ExampleInset);
}

// Changing the current style

void CTextStylesDlg::SelectFont()
{
    CFontDialog(Current().font).RunModal();
    ShowCurrent();
}

void CTextStylesDlg::SelectColour()
{
    CColorDialog dialog(Current().colour);
    if (dialog.RunModal() == answer::Ok)
        Current().colour = dialog.GetColour();
    ShowCurrent();
}

void CTextStylesDlg::ChangeFrame()
{
    uint32_t& frame = Current().frame;
    // Both bits are rebuilt from the controls. The list's row, 0 or 1, is shifted to 0 or 2, also
    // when the box is not ticked, so a shape survives switching the frame off and on.
    frame &= ~(tagETextStyle::Framed | tagETextStyle::FrameShape);
    frame |= (form->checkBoxFrame->isChecked() ? tagETextStyle::Framed : 0) |
             uint32_t(form->cbFrameType->currentIndex()) << 1;
    ShowCurrent();
}

// Adding and deleting

bool CTextStylesDlg::HasStyleNamed(const CString& name) const
{
    return std::any_of(styles.styles.begin(), styles.styles.end(), [&](const tagETextStyle& style) {
        return style.name.ToQString().compare(name.ToQString(), Qt::CaseInsensitive) == 0;
    });
}

void CTextStylesDlg::AddStyle()
{
    // The new style starts as a copy of the current one, with its colour and frame. Cancelling
    // either dialog drops it before it reaches the list.
    tagETextStyle style = Current();
    if (CFontDialog(style.font).RunModal() != answer::Ok)
        return;
    style.name = CString();
    // Asks until the name is neither empty nor taken. The test runs on the name after CutName,
    // since two long names may become equal by the cut; a rejected name is offered again.
    while (style.name.IsEmpty() || HasStyleNamed(style.name)) {
        CTextStylesNewDlg naming(this);
        naming.name = style.name;
        if (naming.RunModal() != answer::Ok)
            return;
        style.name = CETextStyleLib::CutName(naming.name);
    }
    // The size before push_back is the index of the new style. newIndices needs no entry, as it
    // covers just the styles from the start.
    currentStyle = int(styles.styles.size());
    styles.styles.push_back(style);
    ShowList();
}

void CTextStylesDlg::DeleteStyle()
{
    MessageBoxText(
        WithName(QObject::tr("All texts associated with '%s' style will be associated with default style.\n"),
                 Current().name),
        box::Warning);
    styles.styles.erase(styles.styles.begin() + currentStyle);
    // With five styles, deleting index 3 turns 0, 1, 2, 3, 4 into 0, 1, 2, -1, 3. An entry that is
    // -1 already stays so, since no current style lies below 0.
    for (int& index : newIndices)
        index = index == currentStyle ? -1 : index > currentStyle ? index - 1 : index;
    // After the last style is deleted, the one before it becomes current.
    currentStyle = std::min(currentStyle, int(styles.styles.size()) - 1);
    ShowList();
}

// The library

void CTextStylesDlg::SaveStyle()
{
    const CString& name = Current().name;
    CETextStyleLib library;
    if (library.FindByName(name) >= 0) {
        const CString question = WithName(QObject::tr("Text style named %s already exists in library. Do you want to "
                                                      "overwrite the old style with the new one?"),
                                          name);
        if (vx::ShowMessageBox(GetWidget(), question, CString(QObject::tr("Text style exists")),
                               box::YesNo | box::Question) != answer::Yes)
            return;
    }
    library.Put(Current());
    if (SaveLibrary(library))
        MessageBoxText(
            WithName(
                QObject::tr(
                    "%s has been successfully added to text styles library and can be imported to each ENF document."),
                name),
            box::Information);
}

void CTextStylesDlg::LoadStyles()
{
    CETextStyleLib library;
    CTextStylesLibDialog dialog(library.styles, this);
    if (dialog.RunModal() != answer::Ok)
        return;
    // The library dialog can remove styles but not alter them, so a different count is proof
    // enough of a change.
    if (dialog.styles.size() != library.styles.size()) {
        library.styles = dialog.styles;
        SaveLibrary(library);
    }
    for (const tagETextStyle& style : dialog.chosen) {
        // Compared with the list as it grows, so equal styles among the chosen ones are added
        // once. Appending leaves currentStyle and newIndices valid.
        if (styles.FindEqualStyle(style) < 0)
            styles.styles.push_back(style);
    }
    ShowList();
}

} // namespace vx
