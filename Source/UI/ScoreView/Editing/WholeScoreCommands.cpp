// The commands for a whole part or score, each with its dialog.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/WinApi/MessageBox.h"
#include "ImageEditor/ImageFiles.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Chords/GuchMainDlg.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/Dialogs/Document/UnifyScoreDlg.h"
#include "UI/Dialogs/Layout/TransposeDlg.h"
#include "UI/Dialogs/WholeScore/AddEmptyPagesDlg.h"
#include "UI/Dialogs/WholeScore/AssociateDlg.h"
#include "UI/Dialogs/WholeScore/BracketDlg.h"
#include "UI/Dialogs/WholeScore/FirstPageDlg.h"
#include "UI/Dialogs/WholeScore/FormatScoreDlg.h"
#include "UI/Dialogs/WholeScore/GotoDlg.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"
#include "UI/ScoreView/PaperLayout.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/ScoreView/ViewCommands.h"

#include <algorithm>
#include <map>
#include <optional>
#include <tuple>

namespace vx {

namespace {

// What fits between the margins of both A4 and Letter, in layout units: 190 by 254 mm
constexpr int32_t FittingWidth = 68400;
// Both limits come from 360 units to the millimetre: 190 * 360 = 68400 and 254 * 360 = 91440.
constexpr int32_t FittingHeight = 91440;

// Returns the scale in percent at which the largest print area in the score fits the limits above.
// The widest and the tallest area are sought separately, so they may come from different pages or
// parts.
int FindOptimalScale(const CScore& score)
{
    // Starting at 1 keeps the divisions below from dividing by zero, even for a score without
    // parts or a page whose margins use up the paper.
    int32_t width = 1, height = 1;
    for (const auto& part : score.GetParts()) {
        // A part can have more pages than stored formats, or the reverse; the larger count takes
        // in both, so GetPageFormat is also asked for pages beyond the stored list.
        for (int page = 0; page < std::max(part->GetPageCount(), int(part->pageSetup.pages.size())); ++page) {
            const PageFormat format = part->pageSetup.GetPageFormat(page);
            width = std::max(width, format.width - format.leftMargin - format.rightMargin);
            height = std::max(height, format.height - format.topMargin - format.bottomMargin);
        }
    }
    // The tighter direction decides, and the division rounds down so that the result still fits. A
    // width of 72000 gives 95, a height of 91440 gives 100, and the result is 95. Smaller print
    // areas give more than 100.
    return std::min(100 * FittingWidth / width, 100 * FittingHeight / height);
}

// Gathers what the format dialog starts from, for FormatScore as well as FitToPage. The indent is
// that of the part's first system, the optimal scale looks at the whole score, and the rest comes
// from the current line.
CFormatScoreDlg::Present DescribeFormat(const ScoreContext& context)
{
    const SystemLine& line = context.GetCurrentSystemLine();
    CFormatScoreDlg::Present present;
    present.firstLineIndent = line.GetPart().GetSystemManager().GetFirstSystem()->GetParam(CSystem::LeftIndent);
    present.barsPerLine = int(line.GetColumns().size());
    present.optimalScale = FindOptimalScale(context.GetScore());
    // As they are stored: the line itself may have been squeezed to fit on its page.
    const StaffLine* shown = context.GetCurrentStaffLine();
    // With no current staff line the measure of staff 0 stands in, so the spacing can still be
    // read.
    const CMeasure& measure = *line.FirstBar().GetMeasure(shown != nullptr ? shown->GetStaff().GetIndex() : 0);
    present.spacing = {line.FirstBar().GetParam(CSystem::LineSpacing), measure.GetParam(CMeasure::SpaceAbove),
                       measure.GetParam(CMeasure::SpaceBelow)};
    return present;
}

// Makes one item for each page of each part. A page without an image keeps an empty path and a
// page count of 0, and AssociateImageFiles skips it by that count unless the dialog has filled it
// in.
CImgList CollectPageImages(CScore& score)
{
    // Has to live until the loops are through, because they walk the pages of the paper layout.
    const PaperLayout inPages(score); // the long view has only one for each part
    CImgList list;
    std::map<CString, int> pageCounts;
    for (const auto& part : score.GetParts()) {
        for (const auto& page : part->GetPages()) {
            CImgItem item = {{}, 0, 0, part->GetIndex(), page->GetIndex(), FindIndexOfImage(*page)};
            if (const PageImage* image = FindPageImage(*page)) {
                // Each file is asked only once, however many pages share it. The lookup in the
                // call creates the entry with 0, so a file that can't be read isn't tried again
                // either.
                if (pageCounts.count(image->path) == 0)
                    GetImageFilePageCount(image->path, pageCounts[image->path]);
                item.strPath = image->path;
                item.nImagePage = image->page + 1;
                // Stored image pages count from 0, those in the dialog from 1. Stored page 2
                // becomes 3, and if the count stayed 0 the maximum gives 3, so an item with an
                // image has a count of at least 1.
                item.nPageCount = std::max(pageCounts[image->path], item.nImagePage); // the file may be gone
            }
            list.push_back(item);
        }
    }
    return list;
}

// Writes one item of the dialog back into its part. This goes around the edit transaction, so
// there is no undo step and the caller has to mark the document as modified.
void SetPageImage(CScore& score, const CImgItem& item)
{
    PageImageList& images = score.GetParts()[item.nPart]->pageImages;
    // The list only grows here. Entries between its old end and nImage are left as empty images.
    images.resize(std::max(images.size(), item.nImage + 1));
    // Back to counting from 0: page 3 is stored as 2, and 0 stays 0 instead of wrapping round in
    // the unsigned type.
    images[item.nImage] = {item.strPath, uint16_t(std::max(item.nImagePage - 1, 0))};
}

// Joins the lines with spaces, as the dialog shows them: "Study" above "in E" becomes "Study in
// E". ChangePrinted compares with the same form to tell whether the user has typed anything.
CString OnOneLine(const TextData& text)
{
    QStringList lines;
    for (const std::u32string& line : text.lines)
        lines += QString::fromStdU32String(line);
    return lines.join(u' ');
}

// Lets a text on the page take the place of the score's own heading in the dialog. Without such a
// text the heading stays as the caller filled it.
void ShowPrinted(CFirstPageDlg::Heading& heading, const CTextChunk* text, const CETextStyleMgr& styles)
{
    if (text != nullptr)
        heading = {OnOneLine(text->GetTextData()), true, styles.GetStyle(text->GetTextData().styleIndex)};
}

// The way back from ShowPrinted: deletes, rewrites or restyles the text on the page. Without a
// text it does nothing, and EditHeading deals with the heading itself.
void ChangePrinted(CEditTransaction& transaction, const CFirstPageDlg::Heading& heading, CTextChunk* text,
                   int standardStyle)
{
    if (text == nullptr)
        return;
    if (!heading.isShown || heading.text.IsEmpty())
        return void(text->DeleteWithUndo(transaction));
    TextData changed = text->GetTextData();
    // Compared in the joined form, so a heading of two lines that nobody has touched keeps its
    // line break. Only a changed one is replaced by the single line from the dialog.
    const bool isOther = heading.text != OnOneLine(changed);
    if (isOther)
        changed = {heading.text, changed.styleIndex};
    // A new style moves the text to the standard style of its kind. EditHeading has already put
    // the chosen look there, so this must run after the style change.
    if (heading.hasNewStyle)
        changed.styleIndex = standardStyle;
    if (isOther || heading.hasNewStyle)
        ChangeTextInPlace(transaction, *text, changed);
}

// Finds the line to go to, or null. Bars are looked up by number in the given part, while parts
// and pages are counted from 1 across the score. Those numbers index the lists directly, so they
// must lie within the ranges that GoTo gives the dialog.
const SystemLine* FindTarget(const CPart& part, CGotoDlg::Kind kind, int number)
{
    if (kind == CGotoDlg::Bar)
        return part.FindSystemLineByBarNumber(number);
    const CScore& score = *part.GetScore();
    const ScorePage* page =
        kind == CGotoDlg::Part ? score.GetParts()[number - 1]->FirstPage() : score.GetPages()[number - 1];
    return page->NextLine(nullptr, false);
}

void AddEmptyPages(ScoreContext& context)
{
    CAddEmptyPagesDlg dialog;
    dialog.nSystems = int(context.GetCurrentPage().GetLines().size());
    dialog.nMeasuresPerSystem = int(context.GetCurrentSystemLine().GetColumns().size());
    // KeepInStep is reached only after Ok, so cancelling leaves the score alone.
    if (dialog.RunModal() != answer::Ok || !context.KeepInStep())
        return;
    // The stage holds references to the dialog and the part, so it has to run before this function
    // returns.
    RunJob(context, undo::AddEmptyPages, {[&, &part = context.GetActivePart()] {
               part.AppendLines(context.GetTransaction(), dialog.nSystems, dialog.nMeasuresPerSystem);
           }});
}

void EditBracketing(ScoreContext& context)
{
    // The dialog works on this separate description of the groups; the part changes only when it
    // is applied.
    CStaffBracketing groups(context.GetActivePart());
    if (CBracketDlg(groups).RunModal() != answer::Ok)
        return;
    groups.Apply(context.GetTransaction());
    context.RefreshIfChanged();
}

// Does without questions what FormatScore does with its dialog, using the optimal scale, after
// centring a page setup that came from recognition.
void FitToPage(ScoreContext& context)
{
    if (!context.KeepInStep())
        return;
    // Opened before both the page setup and the format change, so that one undo takes them back
    // together.
    const EditLevel step(context.GetTransaction(), undo::FormatScore);
    CPart& part = context.GetActivePart();
    if (DocumentPageSetup setup = part.pageSetup; setup.mode == DocumentPageSetup::FromRecognition) {
        CDialogDocumentPageSetup::ConvertToCenterOnPage(setup);
        if (!ApplyPageSetup(context, setup, &part))
            return;
    }
    // Described only now, because the optimal scale is worked out from page formats that the new
    // setup may have changed. The dialog is never shown; it just turns the values into a format.
    CFormatScoreDlg dialog(DescribeFormat(context));
    dialog.SetScaleToOptimal();
    ApplyFormat(context, dialog.GetFormat());
}

void FormatScore(ScoreContext& context)
{
    CFormatScoreDlg dialog(DescribeFormat(context));
    const int choice = dialog.RunModal();
    // FitToPage calls KeepInStep itself and makes its own dialog, so whatever was entered in this
    // one is dropped.
    if (choice == CFormatScoreDlg::FitToPage)
        FitToPage(context);
    else if (choice == answer::Ok && context.KeepInStep())
        ApplyFormat(context, dialog.GetFormat());
}

void UnifySignatures(ScoreContext& context)
{
    CUnifyScoreDlg dialog(context.GetScore());
    if (dialog.RunModal() != answer::Ok || !context.KeepInStep())
        return;
    CPart& part = context.GetActivePart();
    UnifyOptions options;
    // Options whose box is not ticked keep their defaults. The basis for the keys counts only when
    // keys are to be unified, and likewise for the spacing below.
    if (dialog.unifyKeys)
        options.keys = dialog.keyBasis == CUnifyScoreDlg::TopmostStaff ? UnifyOptions::KeysOfTopStaff
                                                                       : UnifyOptions::KeysOfFirstMeasure;
    options.timeSignatures = dialog.unifyTimeSignatures;
    options.clefs = dialog.unifyClefs;
    if (dialog.unifySpacing)
        options.spacingModel = dialog.spacingBasis == CUnifyScoreDlg::FirstSystem
                                   ? part.GetSystemManager().GetFirstSystem()
                                   : &context.GetCurrentSystemLine().FirstBar();
    // Although the dialog is given the score, only the active part is unified. The spacing model
    // points to a bar of that same part.
    RunJob(context, undo::UnifyScore, {[&] { part.UnifyScore(context.GetTransaction(), options); }});
}

void Transpose(ScoreContext& context)
{
    constexpr TextId TranspositionFailed = 24744;
    ScoreSelection selection = context.GetSelection();
    // Done on a local copy, so that the measures found through single symbols are not added to the
    // selection of the view.
    selection.CollectMeasuresFromChunks();
    const CMeasure* model = selection.FirstMeasure();
    // With nothing selected, the dialog starts from the first bar of the current line, on the
    // current staff or else staff 0.
    if (model == nullptr) {
        const StaffLine* shown = context.GetCurrentStaffLine();
        model = context.GetCurrentSystemLine().FirstBar().GetMeasure(shown != nullptr ? shown->GetStaffIndex() : 0);
    }
    CTransposeDlg dialog(*model, selection);
    if (dialog.RunModal() != answer::Ok)
        return;

    CEditTransaction& transaction = context.GetTransaction();
    // Held in an optional so that the step can be closed before the refresh and the messages, and
    // not only at the end of the function.
    std::optional<EditLevel> step(std::in_place, transaction, undo::Transpose);
    // Must come before the job is built on these measures. A change of clef alone leaves the
    // repeats as they are.
    if (dialog.options.changeKind != TransposeOptions::Clef)
        WriteOutRepeatsAround(transaction, dialog.measures);
    TransposeJob job(transaction, dialog.measures, dialog.options);
    // Repeats may have been written out by now, so the operation is cancelled and not simply left.
    if (!job.ChangesAnything())
        return transaction.CancelOperation();
    if (!RunJob(context, undo::Transpose, job.GetStages()))
        return;
    // Runs after the stages, when the new chord names are known, but within the same step, so undo
    // takes the chosen chords back too.
    for (CGuitarChordChunk* symbol : job.GetRenamedChords())
        ChooseLibraryChord(*symbol, transaction, dialog.askForChord ? ChordAsking::WhenNotFound : ChordAsking::Never);
    step.reset();
    context.RefreshIfChanged();
    // Shown after the refresh, so the result is already on screen. A failure takes precedence over
    // the hint about octaves.
    if (job.HasFailed())
        MessageBoxById(TranspositionFailed);
    else if (job.LeavesOctave())
        context.GetView().ShowMessage(
            QObject::tr("Some notes are out of the strings' reach, and sound in another octave: "
                        "undo, tune the strings, and transpose then"));
}

void GoTo(ScoreContext& context)
{
    const CPart& part = context.GetActivePart();
    const CSystem& lastBar = *part.GetSystemManager().GetLastSystem();
    const CScore& score = context.GetScore();
    CGotoDlg dialog;
    // Each entry holds the lowest, the highest and the present number. Indices count from 0, so
    // part index 0 is shown as 1; bars use the part's own numbering, which need not begin at 1.
    dialog.numbers[CGotoDlg::Part] = {1, int(score.GetParts().size()), part.GetIndex() + 1};
    dialog.numbers[CGotoDlg::Page] = {1, int(score.GetPages().size()), context.GetPageIndex() + 1};
    dialog.numbers[CGotoDlg::Bar] = {part.GetSystemManager().GetFirstSystem()->GetBarNumber(), lastBar.GetBarNumber(),
                                     context.GetCurrentSystemLine().FirstBar().GetBarNumber()};
    if (dialog.RunModal() != answer::Ok)
        return;

    CVexmora4View* moved = &context.GetView();
    // The new window's view becomes the one that moves, and the old one stays where it is. If the
    // active view is of another type the cast gives null, and nothing moves.
    if (dialog.opensNewView) {
        TheApp().GetFrame()->OpenNewWindow();
        moved = DynamicDowncast<CVexmora4View>(TheApp().GetActiveView());
    }
    ScoreContext* there = moved != nullptr ? moved->GetScorePane().GetContext() : nullptr;
    if (there == nullptr)
        return;
    const int number = dialog.numbers[dialog.GetKind()].value;
    if (const SystemLine* line = FindTarget(part, dialog.GetKind(), number))
        there->GoToLine(*line);
    const CSystem* bar = part.GetSystemManager().FindBarByNumber(number);
    // The number is looked up as a bar whatever the kind, so the kind must be checked: going to
    // page 3 must not scroll to bar 3. For a bar, this goes on from its line to the bar itself.
    if (dialog.GetKind() == CGotoDlg::Bar && bar != nullptr)
        there->ScrollToBar(*bar);
}

void AssociateImageFiles(ScoreContext& context)
{
    CVexmora4View& view = context.GetView();
    CAssociateDlg dialog;
    dialog.pages = CollectPageImages(context.GetScore());
    dialog.nPartCount = int(context.GetScore().GetParts().size());
    if (dialog.RunModal() != answer::Ok)
        return;
    bool hasImages = false;
    for (const CImgItem& page : dialog.pages) {
        // Pages without an image page count are left untouched. The document is marked by hand
        // because SetPageImage makes no undo step.
        if (page.nPageCount > 0) {
            SetPageImage(context.GetScore(), page);
            view.GetScoreDocument().SetModified(true);
        }
        hasImages |= !page.strPath.IsEmpty();
    }
    // The cast is unchecked and relies on the view sitting directly in the splitter.
    if (hasImages)
        static_cast<CEMFSplitter&>(*view.GetParentWnd()).ShowPanes(CEMFSplitter::Panes::Both);
    view.GetScoreDocument().NotifyAllViews(nullptr, score_hint::PageImagesChanged, nullptr);
}

} // namespace

// Edits title, composer and part name in one dialog. A heading is either printed by the part from
// the score's data or is a text on the page, and the two ways are kept apart throughout: a null
// text pointer means the first.
void EditHeading(ScoreContext& context, bool composer)
{
    CScore& score = context.GetScore();
    CEditTransaction& transaction = context.GetTransaction();
    CPart& part = context.GetActivePart();
    // A copy that the dialog's choices are written to; the score gets it only through the
    // transaction, so cancelling changes nothing.
    CETextStyleMgr styles = score.textStyles;
    const auto styleAt = [&](int index) -> tagETextStyle& {
        return styles.styles[size_t(index) < styles.styles.size() ? index : 0];
    };
    CFirstPageDlg dialog;
    dialog.title = {score.title, part.showTitle, styleAt(CETextStyleMgr::TitleStyle)};
    dialog.composer = {score.composer, part.showComposer, styleAt(CETextStyleMgr::ComposerStyle)};
    dialog.partName = part.name;
    dialog.beginsWithComposer = composer;

    // A score that was read from a page has them as texts, and they stay that.
    const PrintedHeadings printed = FindPrintedHeadings(part);
    // A text on the page counts only while the part doesn't print that heading itself.
    CTextChunk* const title = part.showTitle ? nullptr : printed.title;
    CTextChunk* const composerLine = part.showComposer ? nullptr : printed.composer;
    ShowPrinted(dialog.title, title, styles);
    ShowPrinted(dialog.composer, composerLine, styles);
    if (dialog.RunModal() != answer::Ok)
        return;

    // A text on the page may have a style of its own, so the standard style is overwritten for it
    // only when the user has chosen a new one.
    for (const auto& [heading, text, style] : {std::tuple(&dialog.title, title, CETextStyleMgr::TitleStyle),
                                               {&dialog.composer, composerLine, CETextStyleMgr::ComposerStyle}})
        if (text == nullptr || heading->hasNewStyle)
            styleAt(style) = heading->style;
    // A subtitle shares the composer's line, and would move up into the title with the music.
    const bool keepsLine = part.showComposer && !dialog.composer.isShown && !FindHead(*part.FirstPage()).empty();
    // The line is still printed, but empty, to hold its height; printsComposer below takes
    // keepsLine into account for this.
    if (keepsLine)
        dialog.composer.text.Clear();
    {
        const EditLevel step(transaction, undo::ChangeHeader);
        transaction.Run<COpScoreTitleComposer>(score, std::pair(dialog.title.text, dialog.composer.text));
        part.RenameWithUndo(transaction, dialog.partName);
        KeepSidesOfPageTexts(transaction, score, [&] { transaction.Run<COpScoreTextStylesChange>(score, styles); });
        ChangePrinted(transaction, dialog.title, title, CETextStyleMgr::TitleStyle);
        ChangePrinted(transaction, dialog.composer, composerLine, CETextStyleMgr::ComposerStyle);
        // AddToReadPage is tried only for a shown heading that has no text yet. If it succeeds the
        // heading is now a text, and the part must not print it a second time; if it fails the
        // flag becomes true and the part prints it.
        const bool printsTitle =
            dialog.title.isShown && title == nullptr &&
            !AddToReadPage(transaction, part, {dialog.title.text, CETextStyleMgr::TitleStyle}, PlaceInWidth::Middle);
        const bool printsComposer =
            (dialog.composer.isShown || keepsLine) && composerLine == nullptr &&
            !AddToReadPage(transaction, part, {dialog.composer.text, CETextStyleMgr::ComposerStyle},
                           PlaceInWidth::Right);
        KeepFeet(transaction, part, [&] {
            part.SetParamWithUndo(transaction, CPart::ShowTitle, printsTitle);
            part.SetParamWithUndo(transaction, CPart::ShowComposer, printsComposer);
        });
    }
    // Called once the step above is closed.
    context.GetView().ShowEditedScore();
}

void EditPageSetup(ScoreContext& context)
{
    CPart& part = context.GetActivePart();
    CDialogDocumentPageSetup dialog;
    dialog.pageSetup = part.pageSetup;
    dialog.partCount = int(context.GetScore().GetParts().size());
    dialog.offersFitToPage = true;
    // The setup is read when the dialog applies it, not when the lambda is made. A null part
    // stands for the whole score.
    const int choice =
        dialog.RunAndApply([&] { ApplyPageSetup(context, dialog.pageSetup, dialog.allParts ? nullptr : &part); });
    if (choice == CDialogDocumentPageSetup::FitToPage)
        FitToPage(context);
}

// GoTo is registered as an option since it only moves the view; the others can change the score or
// its images.
void RegisterWholeScoreCommands()
{
    RegisterCommandTable<CVexmora4View>(
        CommandTarget::View,
        {
            EditCommand(commands::AddEmptyPages, &AddEmptyPages),
            EditCommand(commands::ScoreHeader, [](ScoreContext& context) { EditHeading(context, false); }),
            EditCommand(commands::Bracketing, &EditBracketing),
            EditCommand(commands::FormatScore, &FormatScore),
            EditCommand(commands::UnifySignatures, &UnifySignatures),
            EditCommand(commands::Transpose, &Transpose),
            EditCommand(commands::AssociateImageFiles, &AssociateImageFiles),
            OptionCommand(commands::GoTo, &GoTo),
        });
}

} // namespace vx
