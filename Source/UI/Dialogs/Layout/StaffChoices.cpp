/*
 * Carries out what the user has chosen for each staff and voice: names, sounds, and what remains
 * visible. Apply edits a part in place within the scope, while ApplyToCopy edits a copy and lays
 * it out afresh; both rely on ApplyNames and ApplyVisibility. Element i of rows belongs to element
 * i of NormalStavesOf, so the part must have its staves in the same order as the rows. LosesMusic
 * changes nothing and tells beforehand whether notes would go.
 */
#include "UI/Dialogs/Layout/StaffChoices.h"

#include "Score/DocumentSettings.h"
#include "Score/Edits/NamedInstrument.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/SharedWords.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Operations/StaffOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

// In layout units. A copy with larger staves has more room, too.
constexpr int32_t LeastStaffSpaceOfCopy = 457;
// This and the next distance suit the least staff space; ApplyToCopy scales both for larger
// staves.
constexpr int32_t PaddingOfCopy = 914;
constexpr int32_t RoomAroundStavesOfCopy = 2743;

// Ossias are left out, so an index into the result is a row number and not always the index of the
// staff in the part.
std::vector<CStaff*> NormalStavesOf(const CPart& part)
{
    std::vector<CStaff*> staves;
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        if (!staff->IsOssia())
            staves.push_back(staff.get());
    }
    return staves;
}

/// So that the lines keep their bars.
void FixLines(CEditTransaction& transaction, const CPart& part)
{
    for (SystemLine* line : part.CollectLines())
        line->FixWidthsWithUndo(transaction);
}

/// Each line of the score had its distance from the one before it. The first one stands under the title.
void MoveLinesTogether(CEditTransaction& transaction, const CPart& part)
{
    // Includes the bars that do not begin a line now, since a later layout can put them at the
    // start of one.
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (!bar->IsFirstInPart())
            bar->SetParamWithUndo(transaction, CSystem::TopOffset, 0);
    }
}

/// A score for orchestra has small staves, but nobody wants to read smaller notes in his part than in the score.
int32_t FindStaffSpaceOfCopy(const CPart& copy)
{
    // Starting with the least value makes it the lower limit: staves of 400 and 500 give 500, one
    // of 300 gives 457. So does a copy that has only tablature.
    int32_t largest = LeastStaffSpaceOfCopy;
    for (const CStaff* staff : NormalStavesOf(copy)) {
        if (!staff->IsTablature())
            largest = std::max(largest, staff->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    }
    return largest;
}

// Both ends are included, and element 0 belongs to firstBar.
std::vector<int32_t> LengthsOfBars(const CPart& part, int firstBar, int lastBar)
{
    std::vector<int32_t> lengths;
    for (int bar = firstBar; bar <= lastBar; ++bar)
        lengths.push_back(part.GetSystemManager().GetSystem(bar)->GetContentLength());
    return lengths;
}

// A voice counts only if the staff has it and its box is checked, so the result can be empty.
std::vector<int> FindVoicesLeft(const CStaff& staff, const SystemManagerRow& row)
{
    std::vector<int> left;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        if (staff.HasVoice(voice) && row.voiceShown[size_t(voice)])
            left.push_back(voice);
    }
    return left;
}

/// They may belong to a player who sees nobody else's notes.
void LeaveShownVoices(CEditTransaction& transaction, CStaff& staff, const SystemManagerRow& row, int firstBar,
                      int lastBar)
{
    const std::vector<int> left = FindVoicesLeft(staff, row);
    if (!HasOtherVoices(staff, left))
        return;
    const auto& all = staff.GetMeasures();
    const std::vector<CMeasure*> measures(all.begin() + firstBar, all.begin() + lastBar + 1);
    // Before any voice goes, because a repeat sign stands for the music of other bars, which is
    // about to change.
    WriteOutRepeatsAround(transaction, measures);
    LeaveOnlyVoices(transaction, measures, left);
    // A single remaining voice brings its own program; with several, that of the first voice stays
    // decisive.
    const int program = left.size() == 1 ? staff.GetVoiceProgram(left.front()) : staff.GetVoiceProgram(0);
    const bool isWholePart = measures.size() == all.size();
    // If voice 1 with program 40 is left in one line of a staff whose first voice has program 73,
    // it remains voice 1 there.
    if (program != staff.GetVoiceProgram(0) && !isWholePart)
        return; // As the first voice it would sound like the one that plays elsewhere.
    WriteAsOnlyVoice(transaction, staff, firstBar, int(measures.size()));
    // The program of a voice holds for the whole staff, so the first voice may take over another
    // one only when all measures are covered.
    if (left.size() == 1 && left.front() != 0 && isWholePart) {
        if (program != staff.GetVoiceProgram(0))
            staff.SetVoiceInstrumentWithUndo(transaction, 0, uint8_t(program));
        MoveMidiEventsToFirstVoice(transaction, staff, left.front(), firstBar, int(measures.size()));
    }
}

/// A score may leave the bar of a resting staff blank, but a player who sees no other would not know what that means.
void PutRestWhereOthersPlayed(CEditTransaction& transaction, CMeasure& measure, int32_t length)
{
    const CSystem& bar = measure.GetSystem();
    const auto& measures = bar.GetMeasures();
    // The test looks at all staves of the bar: a single one with notes is enough to leave this
    // measure blank.
    if (length > 0 && bar.GetMultiRestCount() == 0 && !measure.RepeatsLast() &&
        std::all_of(measures.begin(), measures.end(),
                    [](const auto& each) { return each->CountVerticalEvents() == 0; }))
        measure.InsertWholeRest(transaction);
    KeepLengthOfShortBar(transaction, measure, length);
}

} // namespace

// Leaves the visibility fields at their defaults. ApplyNames also builds such a row, just to
// compare a staff with the choices.
SystemManagerRow::SystemManagerRow(CStaff& staff)
    : name(staff.GetName()), abbreviation(staff.GetShortName()), templateIndex(staff.GetInstrumentIndex())
{
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        programs[voice] = staff.GetVoiceProgram(voice);
}

// Brings the row up to date after the staff has changed elsewhere, without losing what the user
// typed. If a name went from "Flute" to "Flute 1", a row that still says "Flute" follows, but one
// that says "Piccolo" stays.
void SystemManagerRow::Follow(const SystemManagerRow& before, const SystemManagerRow& now)
{
    const auto follow = [](auto& own, const auto& old, const auto& present) {
        if (own == old)
            own = present;
    };
    follow(name, before.name, now.name);
    follow(abbreviation, before.abbreviation, now.abbreviation);
    follow(templateIndex, before.templateIndex, now.templateIndex);
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        follow(programs[voice], before.programs[voice], now.programs[voice]);
}

bool StaffChoices::LosesMusic(const SystemLine& line) const
{
    if (!m_bApplyVisibility)
        return false;
    const std::vector<CStaff*> staves = NormalStavesOf(line.FirstBar().GetPart());
    // For a line with bars 8 to 11 in a part of 40 bars, ThisLine looks at 8 to 11, FromThisLine
    // at 8 to 39, and a wider scope at 0 to 39. ApplyVisibility must use the same ranges, or the
    // answer would not fit what happens.
    const int firstBar = scope <= FromThisLine ? line.FirstBar().GetIndex() : 0;
    const int lastBar = scope == ThisLine ? line.LastBar().GetIndex() : int(staves.front()->GetMeasures().size()) - 1;
    for (size_t row = 0; row < rows.size(); ++row) {
        if (!rows[row].shown && Stays(row, scope))
            continue;
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            // For a voice that remains shown the condition fails at once, so its bars are not
            // searched. In a hidden staff all voices are.
            for (int bar = firstBar; bar <= lastBar && !(rows[row].shown && rows[row].voiceShown[voice]); ++bar)
                if (staves[row]->GetMeasure(bar)->HasVoice(voice))
                    return true;
        }
    }
    return false;
}

// A staff that is not shown still stays if it is marked as being only elsewhere, except when the
// edit concerns just this line.
bool StaffChoices::Stays(size_t row, Scope reach) const
{
    return rows[row].shown || (rows[row].isOnlyElsewhere && reach != ThisLine);
}

void StaffChoices::Apply(CEditTransaction& transaction, SystemLine& line) const
{
    const CSystem& firstBar = line.FirstBar();
    CPart& part = firstBar.GetPart();
    const NotesOfSigns notes(*part.GetScore());
    // Has to be asked before ApplyNames, after which the names in the rows and in the staves no
    // longer differ.
    const bool namesPlayers = GivesNames(part);
    ApplyNames(transaction, part);
    // In a score set to show no part names a new name would remain unseen, so they are switched
    // on.
    if (namesPlayers && part.GetScore()->GetDocument().GetPageInt(setting::PartNames) == setting::NoPartNames) {
        transaction.Run<COpScorePartNames>(*part.GetScore(), setting::NamesOnly);
        KeepPageTexts(transaction, part, [&] {
            part.Paginate(false);
            NameInstruments(transaction, part);
        });
        notes.Keep(transaction, *part.GetScore());
    }
    if (m_bApplyVisibility) {
        EditWholeLines(transaction, part, [&] {
            LayoutRenewal renewal(part); // Signs that stood between two staves come to the notes of one.
            // The line is looked up again by its first bar, because the pagination above may have
            // changed the lines.
            ApplyVisibility(transaction, *part.FindSystemLineOfBar(firstBar), scope);
            renewal.Run(transaction);
        });
        notes.Keep(transaction, *part.GetScore());
    }
}

void StaffChoices::ApplyToCopy(CEditTransaction& transaction, CPart& copy) const
{
    // If all staves and voices are kept as they are, the copy keeps its pages, too, and needs no
    // new layout.
    if (!m_bApplyVisibility) {
        FixLines(transaction, copy);
        return ApplyNames(transaction, copy);
    }
    const VersesBelowSongs verses(transaction, copy); // They may hang on a staff that goes.
    copy.SetPageSetupWithUndo(transaction, FindPaperWithoutScan(copy), true);
    copy.pageImages.clear(); // They show other staves, on other pages.
    copy.GetScore()->laidOutByRecognition = false;
    const PageTexts texts(transaction, copy);
    const bool hasOwnLines = JudgeLines(transaction, copy).areOurs;
    FixLines(transaction, copy);
    ApplyNames(transaction, copy);
    copy.Relayout();
    const std::vector<CStaff*> staves = NormalStavesOf(copy);
    for (size_t index = 0; index < rows.size(); ++index) {
        const std::vector<int> left = FindVoicesLeft(*staves[index], rows[index]);
        // After ApplyNames, so that a newly chosen sound counts, and before ApplyVisibility
        // removes the other voices.
        if (left.size() == 1)
            LetFirstVoiceSoundLike(*staves[index], left.front());
    }
    LayoutRenewal signs(copy); // Those that stood between two staves come to the notes of one.
    // In the copy a staff that is not shown has to go. With the mark left on, Stays would keep it,
    // so a changed set of rows is used and the user's own choices remain untouched.
    StaffChoices ofCopy = *this;
    for (SystemManagerRow& row : ofCopy.rows)
        row.isOnlyElsewhere = false;
    // With All the bars run from the first to the last of the part, so the line only serves to
    // reach it, and any would do.
    ofCopy.ApplyVisibility(transaction, *copy.CollectLines().front(), All);
    MoveLinesTogether(transaction, copy);
    const int32_t staffSpace = FindStaffSpaceOfCopy(copy);
    // Multiplied before dividing, because 600 / 457 alone would be cut to 1. A staff space of 600
    // gives a room of 3601 and a padding of 1200.
    const int32_t roomAroundStaves = RoomAroundStavesOfCopy * staffSpace / LeastStaffSpaceOfCopy;
    copy.SetSpacing(transaction, PaddingOfCopy * staffSpace / LeastStaffSpaceOfCopy, roomAroundStaves,
                    roomAroundStaves);
    copy.SetStaffLineSpacing(transaction, staffSpace);
    copy.Relayout();
    NameInstruments(transaction, copy);
    copy.Relayout();
    if (hasOwnLines || AreLinesHalfEmpty(transaction, copy))
        CloseUpLines(transaction, copy);
    SpaceCoveredNotes(transaction, copy, 0, copy.GetSystemManager().GetSystemCount() - 1); // by those of other staves
    signs.Run(transaction);
    for (const SystemLine* line : copy.CollectLines())
        KeepSignsClear(transaction, *line);
    copy.Relayout();
    SaveLastPage(transaction, copy);
    texts.PutBack(transaction, copy);
    verses.PutBack(transaction);
    copy.Relayout();
    if (HasLoneLastLine(copy)) // These need room, too.
        KeepPageTexts(transaction, copy, [&] { SaveLastPage(transaction, copy); });
}

bool StaffChoices::GivesNames(const CPart& part) const
{
    const std::vector<CStaff*> staves = NormalStavesOf(part);
    for (size_t row = 0; row < rows.size(); ++row) {
        // A name that the user has emptied does not count as giving one.
        if (m_bApplyNames && !rows[row].name.IsEmpty() && rows[row].name != staves[row]->GetName())
            return true;
    }
    return false;
}

/// Only what differs, so that the staves that the user has left alone stay what they are.
void StaffChoices::ApplyNames(CEditTransaction& transaction, CPart& part) const
{
    const std::vector<CStaff*> staves = NormalStavesOf(part);
    for (size_t index = 0; index < rows.size(); ++index) {
        CStaff& staff = *staves[index];
        const SystemManagerRow& row = rows[index];
        // Read before any edit, so the comparisons below still hold after the instrument has been
        // changed.
        const SystemManagerRow old(staff);
        const bool isRenamed = row.name != old.name || row.templateIndex != old.templateIndex;
        // The page of a single player shows the name of the part beside the title, when it comes into a book.
        if (m_bApplyNames && isRenamed && rows.size() == 1 && part.name == old.name)
            part.RenameWithUndo(transaction, row.name);
        // Someone may choose a clarinet but call it "Solo". The staff first becomes the chosen
        // instrument under its usual name, so the change to the user's own name starts from that
        // one and not from the old instrument.
        if (m_bApplyNames && isRenamed && !row.chosenInstrument.IsEmpty() && row.chosenInstrument != row.name) {
            ChangeInstrumentWithUndo(transaction, staff, row.chosenInstrument, row.templateIndex);
            staff.SetNamesWithUndo(transaction, row.chosenInstrument, row.abbreviation);
        }
        if (m_bApplyNames && isRenamed)
            ChangeInstrumentWithUndo(transaction, staff, row.name, row.templateIndex);
        // A new abbreviation alone touches the names but leaves the instrument as it is.
        if (m_bApplyNames && (isRenamed || row.abbreviation != old.abbreviation))
            staff.SetNamesWithUndo(transaction, row.name, row.abbreviation);
        for (int voice = 0; voice < CStaff::VoiceCount && m_bApplyVoices && !staff.IsPercussion(); ++voice) {
            // Compared with the staff as it is now and not with old, because a change of
            // instrument above may have brought other programs.
            if (row.programs[voice] != staff.GetVoiceProgram(voice))
                staff.SetVoiceInstrumentWithUndo(transaction, voice, uint8_t(row.programs[voice]));
        }
    }
}

void StaffChoices::ApplyVisibility(CEditTransaction& transaction, SystemLine& line, Scope reach) const
{
    CPart& part = line.FirstBar().GetPart();
    const std::vector<CStaff*> staves = NormalStavesOf(part);
    const int firstBar = reach <= FromThisLine ? line.FirstBar().GetIndex() : 0;
    const int lastBar = reach == ThisLine ? line.LastBar().GetIndex() : part.GetSystemManager().GetSystemCount() - 1;
    // Measured before anything goes, since a bar may lose the notes that gave it its length.
    const std::vector<int32_t> lengths = LengthsOfBars(part, firstBar, lastBar);
    for (size_t index = 0; index < rows.size(); ++index) {
        CStaff& staff = *staves[index];
        if (!rows[index].shown)
            continue;
        if (reach == All)
            staff.FixStartOfStaff(transaction);
        const auto& measures = staff.GetMeasures(); // Those of a new staff wait for their first notes.
        // Looks at the whole staff, not only at the bars in reach.
        const bool hasMusic = std::any_of(measures.begin(), measures.end(),
                                          [](const CMeasure* each) { return each->CountVerticalEvents() > 0; });
        staff.ShowMeasuresWithUndo(transaction, firstBar, lastBar, hasMusic);
        // Words are needed from elsewhere only if the staff directly above goes; the first staff
        // has none above it. They are looked up before LeaveShownVoices changes the notes.
        const CStaff* words = index == 0 || Stays(index - 1, reach) ? nullptr : FindStaffWithSharedWords(staff);
        LeaveShownVoices(transaction, staff, rows[index], firstBar, lastBar);
        // If the staff with the words stays, they stay with it. Otherwise they are copied now,
        // while it still has its music, because the next loop clears it.
        if (words != nullptr && !Stays(size_t(std::find(staves.begin(), staves.end(), words) - staves.begin()), reach))
            LendWords(transaction, *words, {measures.begin() + firstBar, measures.begin() + lastBar + 1},
                      {0, 1, 2, 3}); // The others are gone.
    }
    // Last, because the others take over what concerns all who play.
    for (size_t index = 0; index < rows.size(); ++index) {
        CStaff& staff = *staves[index];
        if (Stays(index, reach))
            continue;
        // All takes the staff out of the part, WholePart empties it but keeps it, and the narrower
        // scopes clear it in this line or from this line on.
        if (reach == All)
            staff.DeleteWithUndo(transaction);
        else if (reach == WholePart)
            staff.ClearWithUndo(transaction);
        else
            line.ClearStaffWithUndo(transaction, staff.GetIndex(), reach == FromThisLine);
    }
    // Only after the hidden staves are cleared, because their notes would otherwise make the bar
    // look played. Rows that are not shown are skipped, so no deleted staff is touched, and the
    // indexes still fit since staves was collected before the deletion.
    for (size_t index = 0; index < rows.size(); ++index) {
        // The lengths begin with firstBar: if that is 8, bar 10 finds its own at index 2.
        for (int bar = firstBar; bar <= lastBar && rows[index].shown; ++bar)
            PutRestWhereOthersPlayed(transaction, *staves[index]->GetMeasure(bar), lengths[size_t(bar - firstBar)]);
    }
}

} // namespace vx
