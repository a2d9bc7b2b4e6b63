/*
 * Turns the chosen staff, percussion, page and format settings into lists of stages and runs each
 * list as one undoable step behind a progress dialog. The Apply functions only read the score
 * while they build a list; the changes happen when RunJob calls the stages in order on the job's
 * thread. Many stages capture locals of their Apply function by reference, which holds because
 * RunJob returns only after the job has ended. Some stages fill such locals for later ones, so
 * their order matters.
 */
#include "UI/ScoreView/Editing/ScoreJobs.h"

#include "App/Vexmora4Doc.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/Midi.h"
#include "Score/Edits/DiagramRoom.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/SignDistances.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

constexpr TextId Processing = 268;
// Given to a whole staff when it becomes a tablature. StaffSpaceAfterTablature is half of it (914
// / 2 = 457) and is given when the staff stops being one, whatever spacing it had before.
constexpr int32_t TablatureStaffSpace = 914;
constexpr int32_t StaffSpaceAfterTablature = 457;
// ApplyFormat raises smaller wishes to this, so 5 becomes 10, and neither zero nor a negative
// scale reaches ScaleWithUndo.
constexpr int SmallestScalePercent = 10;

using Stages = std::vector<std::function<void()>>;

/// The bars and staves that the properties of a staff are given to.
struct Reach
{
    // Relies on the order of the Scope values: from StaffFromThisLine upwards the reach begins at
    // the line's first bar, below it at bar 0. A scope put in between has to fit that test.
    Reach(const SystemLine& line, CStaff& clicked, StaffChanges::Scope scope)
    {
        const CSystemManager& manager = clicked.GetManager();
        firstBar = scope >= StaffChanges::StaffFromThisLine ? line.FirstBar().GetIndex() : 0;
        lastBar = scope == StaffChanges::StaffInThisLine ? line.LastBar().GetIndex() : manager.GetSystemCount() - 1;
        for (const auto& staff : manager.GetStaves()) {
            if (scope == StaffChanges::AllStaves || staff.get() == &clicked)
                staves.push_back(staff.get());
        }
    }

    // Both bar indices are inclusive. In a part of 40 bars, with a current line that begins at bar
    // 8, StaffFromThisLine reaches from 8 to 39.
    int firstBar;
    int lastBar;
    std::vector<CStaff*> staves;
};

void SetLines(CEditTransaction& transaction, CStaff& staff, const StaffLines& lines, int firstBar, int lastBar)
{
    staff.SetLineLayoutRange(transaction, firstBar, lastBar, lines.count, lines.bottomLine, lines.hiddenLines);
}

/// Returns false when a tablature does not reach all notes where they were.
bool ChangeType(CEditTransaction& transaction, CStaff& staff, const StaffType& type, const Reach& reach)
{
    // The old kind of the staff and the distances of its signs are taken before anything changes,
    // because the converted staff could no longer tell them.
    const bool wasTablature = staff.IsTablature();
    const SignDistances signs(staff);
    const int lastBar = staff.GetManager().GetSystemCount() - 1;
    switch (type.kind) {
    case StaffType::Tablature: {
        const bool reachesAll =
            staff.ConvertToTablatureWithUndo(transaction, type.lines.count, type.tuning, type.chooseFretsAnew);
        // The spacing goes to all bars and not just to the reach, since the conversion takes no
        // range of bars and changes the staff as a whole.
        staff.SetLineSpacingRange(transaction, TablatureStaffSpace, 0, lastBar);
        signs.Keep(transaction, staff);
        return reachesAll;
    }
    case StaffType::Percussion:
        // A staff that is percussion already is not converted again, but it still gets the new
        // lines within the reach.
        if (!staff.IsPercussion())
            staff.ConvertToPercussionWithUndo(transaction);
        SetLines(transaction, staff, type.lines, reach.firstBar, reach.lastBar);
        break;
    case StaffType::Normal:
        if (!wasTablature && !staff.IsPercussion()) // It may have been read with a line too many here and there.
            SetLines(transaction, staff, type.lines, reach.firstBar, reach.lastBar);
        staff.ConvertFromTablatureWithUndo(transaction);
        break;
    }
    // A staff that has become a tablature has returned above, so one that was a tablature has
    // ceased to be one here and gives up the wide spacing.
    if (wasTablature)
        staff.SetLineSpacingRange(transaction, StaffSpaceAfterTablature, 0, lastBar);
    signs.Keep(transaction, staff);
    return true;
}

void Hide(CEditTransaction& transaction, const SystemLine& line, CStaff& staff, StaffChanges::Scope scope, int firstBar)
{
    // StaffInThisLine takes the staff out of the one line, if that line shows it. The two wider
    // scopes take it out from firstBar on, which comes from Reach. With another scope nothing is
    // hidden.
    KeepPageTexts(transaction, staff.GetPart(), [&] {
        StaffLine* shown = line.FindStaffLine(staff);
        if (scope == StaffChanges::StaffInThisLine && shown != nullptr)
            shown->DeleteStaffWithUndo(transaction);
        else if (scope == StaffChanges::StaffFromThisLine || scope == StaffChanges::WholeStaff)
            staff.GetPart().DeleteStaffFromLines(transaction, staff, firstBar);
    });
}

/// The scanned pages are no longer what the layout follows.
void LeaveRecognisedLayout(CEditTransaction& transaction, CScore& score)
{
    if (score.laidOutByRecognition)
        score.SetParamWithUndo(transaction, CScore::LaidOutByRecognition, false);
}

} // namespace

/// The step begins and ends on this thread, because its end tells the windows.
bool RunJob(ScoreContext& context, TextId name, const Stages& stages)
{
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.SetProgressTextById(Processing);
        progress.PushProgressRange(int(stages.size()));
        // These three take note of verses, titles and signs before the first stage changes the
        // music, and put them right after the last one. A cancelled job leaves before that,
        // because the whole operation is taken back anyway.
        const VersesBelowSongs verses(context.GetTransaction(), context.GetScore());
        const PlacesOfAllTitles titles(context.GetScore());
        const NotesOfSigns notes(context.GetScore());
        // A cancel is looked for before each stage and once more behind the loop, so one that
        // comes during the last stage still counts.
        for (size_t i = 0; i < stages.size() && !progress.IsProgressCancelled(); ++i) {
            stages[i]();
            progress.AdvanceProgress(1);
        }
        if (progress.IsProgressCancelled())
            return false;
        verses.PutBack(context.GetTransaction());
        titles.PutBack(context.GetTransaction());
        notes.Keep(context.GetTransaction(), context.GetScore());
        return true;
    });

    // While the job changes the music on its thread, playing would read it on this one. StopForEdit does not do here:
    // it leaves the rewinding, which reads the music too, to the event loop that runs during the job.
    CVexmora4View& view = context.GetView();
    CEditTransaction& transaction = context.GetTransaction();
    if (CMidi& midi = view.GetScoreDocument().GetMidi(); midi.IsPlaying())
        midi.ResetPlayback();
    bool done = false;
    {
        // The level encloses both the job and its cancelling. The busy scope is narrower: it has
        // ended before the operation is cancelled and before the view shows the score.
        const EditLevel step(transaction, name);
        {
            const CVexmora4Doc::BusyScope busy(view.GetScoreDocument());
            done = job.RunProgressJob();
        }
        if (!done)
            transaction.CancelOperation();
    }
    view.ShowEditedScore();
    context.KeepInStep();
    return done;
}

// Staves

bool ApplyStaffChanges(ScoreContext& context, CStaff& clicked, const StaffChanges& wanted)
{
    CEditTransaction& transaction = context.GetTransaction();
    const SystemLine& line = context.GetCurrentSystemLine();
    const Reach reach(line, clicked, wanted.scope);
    // Without a wish to spread the size, or when the line does not show the staff, staffSpace
    // stays 0. That value switches off the stages that deal with the size.
    const StaffLine* model = wanted.spreadStaffSize ? line.FindStaffLine(clicked) : nullptr;
    const int32_t staffSpace = model != nullptr ? model->GetStaffSpace() : 0;

    bool reachesAllNotes = true;
    Stages stages;
    std::optional<LayoutRenewal> signs; // beside notes that larger heads push aside
    // Has to be the first stage, so that the signs are noted before any size changes. The later
    // stage that uses signs is added under the same condition and so finds it filled.
    if (staffSpace != 0)
        stages.push_back([&] { signs.emplace(clicked.GetPart()); });
    if (wanted.visible == false)
        stages.push_back([&] { Hide(transaction, line, clicked, wanted.scope, reach.firstBar); });
    // Each staff is a stage of its own, so that a cancel is heeded between two staves. The pointer
    // is captured by value because the loop variable is gone when the stage runs.
    for (CStaff* staff : reach.staves) {
        stages.push_back([&, staff] {
            // An ossia keeps its size and its hidden bars, but it does get the drum set and the
            // type.
            if (staffSpace != 0 && !staff->IsOssia())
                staff->SetLineSpacingRange(transaction, staffSpace, reach.firstBar, reach.lastBar);
            if (wanted.visible == true && !staff->IsOssia())
                staff->ShowMeasuresWithUndo(transaction, reach.firstBar, reach.lastBar, true);
            if (wanted.drumSet)
                staff->SetDrumSetWithUndo(transaction, *wanted.drumSet);
            // The &= calls ChangeType for each staff even after an earlier one has lost notes; a
            // && would skip the conversion from there on.
            if (wanted.type)
                reachesAllNotes &= ChangeType(transaction, *staff, *wanted.type, reach);
        });
    }
    if (staffSpace != 0)
        stages.push_back([&] {
            // The pages follow the new size first, then the signs go beside the notes. RunNearby
            // is needed only when SpaceCoveredNotes returns true.
            clicked.GetPart().Paginate(false);
            signs->PutSignsBesideNotes(transaction);
            if (SpaceCoveredNotes(transaction, clicked.GetPart(), reach.firstBar, reach.lastBar))
                signs->RunNearby(transaction);
        });
    if (wanted.type && wanted.type->kind == StaffType::Tablature)
        stages.push_back([&] { // The note values stand where the chord symbols were.
            clicked.GetPart().Relayout();
            MakeRoomForDiagrams(transaction, clicked.GetPart().CollectLines());
            KeepSignsClear(transaction, clicked.GetPart());
        });
    // Comes last, so that the bars are shared out among staves that already have their new size
    // and type.
    if (wanted.barsPerLine)
        stages.push_back([&] {
            PageRefill(transaction, clicked.GetPart())
                .SetBarsPerLine(reach.firstBar, reach.lastBar, *wanted.barsPerLine);
        });
    const bool done = RunJob(context, undo::StaffProperties, stages);
    // Not shown after a cancel, when the staff is a tablature no more than before.
    if (done && !reachesAllNotes)
        context.GetView().ShowMessage(
            QObject::tr("Some notes are out of the strings' reach, and sound in another octave: "
                        "undo, and choose a tablature that has them"));
    return done;
}

/// Of the sets for each number of lines, those that the user has left alone stay as the staff has them.
static void TakeChangedSets(DrumSetMap& own, const DrumSetMap& before, const DrumSetMap& after)
{
    // The sets are compared whole. If a single position differs in the set for one line, all
    // positions of that set are copied into own, and the sets for other numbers of lines are not
    // touched.
    for (int lineCount = 1; lineCount <= DrumSetMap::SetCount; ++lineCount) {
        bool hasChanged = false;
        for (int32_t position = DrumSetMap::FirstPosition; position <= DrumSetMap::LastPosition; ++position)
            hasChanged |= after.KeyForPosition(lineCount, position) != before.KeyForPosition(lineCount, position);
        for (int32_t position = DrumSetMap::FirstPosition; position <= DrumSetMap::LastPosition && hasChanged;
             ++position)
            own.SetKey(lineCount, position, after.KeyForPosition(lineCount, position));
    }
}

bool ApplyPercussionMap(ScoreContext& context, const DrumSetMap& before, const DrumSetMap& after)
{
    Stages stages;
    for (const auto& staff : context.GetActivePart().GetSystemManager().GetStaves()) {
        if (!staff->IsPercussion())
            continue;
        // A copy of the staff's own map, in which the unchanged sets survive. The stage holds it
        // by value, as this one ends with the loop pass.
        DrumSetMap map = staff->GetDrumSetMap();
        TakeChangedSets(map, before, after);
        stages.push_back(
            [&context, map, drums = staff.get()] { drums->SetDrumSetWithUndo(context.GetTransaction(), map); });
    }
    return RunJob(context, undo::StaffProperties, stages);
}

// Pages

/// Whether both give the same pages.
static bool AreAlike(const DocumentPageSetup& one, const DocumentPageSetup& other)
{
    // Paper and orientation count only in CenterOnPage mode; in another mode a difference there is
    // no reason for a job.
    return one.mode == other.mode && one.templates == other.templates &&
           (one.mode != DocumentPageSetup::CenterOnPage ||
            (one.centerPaper == other.centerPaper && one.centerOrientation == other.centerOrientation));
}

bool ApplyPageSetup(ScoreContext& context, const DocumentPageSetup& setup, const CPart* onlyPart)
{
    CScore& score = context.GetScore();
    CEditTransaction& transaction = context.GetTransaction();
    Stages stages;
    for (const auto& part : score.GetParts()) {
        if (onlyPart != nullptr && part.get() != onlyPart)
            continue;
        // Each part gets its own copy of the setup. When all parts are meant, its list of pages
        // stays that of the part; for a single part it is the one given in setup.
        DocumentPageSetup own = setup;
        if (onlyPart == nullptr)
            own.pages = part->pageSetup.pages; // the formats of its scanned pages
        if (AreAlike(own, part->pageSetup))
            continue;
        stages.push_back([&, own, changed = part.get()] { changed->SetPageSetupWithUndo(transaction, own, true); });
    }
    // Nothing would change, so there is no dialog and no step, and the wish counts as fulfilled.
    // This has to be asked before the next stage is added, after which the list is never empty.
    if (stages.empty())
        return true;
    stages.push_back([&] { LeaveRecognisedLayout(transaction, score); });
    return RunJob(context, undo::PageSettings, stages);
}

bool ApplyFormat(ScoreContext& context, const ScoreFormat& format)
{
    CScore& score = context.GetScore();
    CEditTransaction& transaction = context.GetTransaction();
    CPart& part = context.GetActivePart();
    Stages stages;
    std::optional<PageTexts> texts;
    bool hadLoneLine = false;
    // These three wishes shift bars or lines, so texts and the last line are looked after around
    // them. Scaling and respacing have stages of their own further down.
    const bool movesLines = format.firstLineIndent || format.barsPerLine || format.spacing;
    // Shared by two stages, the first refill and the one after scaling. It may run only when
    // format.barsPerLine has a value.
    const auto setBarsPerLine = [&] {
        PageRefill(transaction, part)
            .SetBarsPerLine(0, part.GetSystemManager().GetSystemCount() - 1, *format.barsPerLine);
    };
    if (movesLines)
        stages.push_back([&] {
            // The scanned pages are left before the lone line is looked for and the texts are
            // taken, so that both describe the layout that the next stages change.
            part.Paginate(false);
            if (part.pageSetup.FollowsScan())
                LeaveScannedPages(transaction, part);
            hadLoneLine = HasLoneLastLine(part);
            texts.emplace(transaction, part);
        });
    if (format.firstLineIndent)
        stages.push_back([&] {
            const auto& bars = part.GetSystemManager().GetSystems();
            // When the indents stand as wished, refilling all lines would be wasted. With a wish
            // of 500, the first bar of a part must have 500 on the left, all others 0, and no bar
            // anything on the right.
            if (std::all_of(bars.begin(), bars.end(), [&](const auto& bar) {
                    return bar->GetParam(CSystem::RightIndent) == 0 &&
                           bar->GetParam(CSystem::LeftIndent) == (bar->IsFirstInPart() ? *format.firstLineIndent : 0);
                }))
                return;
            PageRefill pages(transaction, part);
            part.ResetIndents(transaction, *format.firstLineIndent);
            pages.RunOnAllLines(); // A shorter one may hold fewer bars.
        });
    if (format.barsPerLine)
        stages.push_back(setBarsPerLine);
    if (const auto& spacing = format.spacing)
        stages.push_back(
            [&] { part.SetSpacing(transaction, spacing->betweenLines, spacing->aboveStaff, spacing->belowStaff); });
    if (movesLines)
        stages.push_back([&] {
            // A lone last line is drawn back only when this job has caused it. One that was there
            // before is left as it was.
            texts->PutBack(transaction, part);
            if (!hadLoneLine && HasLoneLastLine(part)) // Texts below the music need room, too.
                KeepPageTexts(transaction, part, [&] { SaveLastPage(transaction, part); });
        });
    // Scales the whole score, while the stages for lines, spacing and bars change the current part
    // only.
    if (format.scalePercent)
        stages.push_back(
            [&] { score.ScaleWithUndo(transaction, std::max(*format.scalePercent, SmallestScalePercent)); });
    if (format.scalePercent && format.barsPerLine) // Staves of another size have filled the lines anew.
        stages.push_back([&] {
            part.Paginate(false);
            KeepPageTexts(transaction, part, setBarsPerLine);
        });
    if (format.respace)
        stages.push_back([&] {
            part.Paginate(false);
            KeepPageTexts(transaction, part, [&] { part.RespaceAllBars(transaction); });
        });
    // Added in any case, so even a format without a single wish runs a job.
    stages.push_back([&] { LeaveRecognisedLayout(transaction, score); });
    return RunJob(context, undo::FormatScore, stages);
}

} // namespace vx
