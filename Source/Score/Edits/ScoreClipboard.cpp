/*
 * Fills the clipboard with a clone of the marked music, in a document of its own. While source and
 * copy still have the same bars and staves under the same indices, they are walked side by side,
 * and what a paste can't read from the copy alone is kept beside it: times, held notes, headings,
 * sizes and the origins of staves, mostly under the ids of the copy's objects. Only then do empty
 * staves and bars go, as that shifts the indices. The copy of a single staff starts with the same
 * clone, but gathers none of this. Without a document the clipboard is empty.
 */
#include "Score/Edits/ScoreClipboard.h"
#include "Score/DocumentSettings.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/RepeatsTakenAlong.h"
#include "Score/Edits/SelectedBars.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>

namespace vx {

namespace {

// The marks are set on the source, so this has to run before the clone is made. Only the bars and
// measures where a signature begins are touched.
void MarkSignatures(const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (bar->BeginsTimeSignature())
            bar->GetTimeSignature()->SetMarked(true);
        for (const auto& measure : bar->GetMeasures()) {
            if (measure->BeginsKeySignature())
                measure->GetKeySignature()->SetMarked(true);
        }
    }
}

/// These two signs are settings of bars and measures, so a copy has them also where nothing was selected.
void DropUnselectedSigns(const CPart& source, const CPart& copy)
{
    for (const auto& from : source.GetSystemManager().GetSystems()) {
        CSystem& bar = *copy.GetSystemManager().GetSystem(from->GetIndex());
        bool anySelected = false;
        for (const auto& measure : from->GetMeasures()) {
            // The repeat sign belongs to one measure and goes with it alone. The count of a long
            // rest belongs to the bar, and stays as soon as one of its measures was selected.
            anySelected |= measure->IsMeasureSelected();
            if (!measure->IsMeasureSelected() && measure->RepeatsLast())
                bar.GetMeasure(measure->GetStaffIndex())->SetRepeatLast(false);
        }
        if (!anySelected && bar.GetMultiRestCount() != 0)
            bar.SetMultiRestCount(0);
    }
}

/// A copied measure may repeat one that was not copied. Then it gets the notes.
void WriteOutLostRepeats(CEditTransaction& transaction, const CPart& source, const CPart& copy)
{
    // Runs after the signs of unselected measures were dropped, so these don't get notes here.
    for (const auto& from : source.GetSystemManager().GetSystems()) {
        for (const auto& measure : from->GetMeasures()) {
            CMeasure& copied =
                *copy.GetSystemManager().GetSystem(from->GetIndex())->GetMeasure(measure->GetStaffIndex());
            const CMeasure* previous = measure->GetPrevSystemMeasure();
            // A sign stays valid when the measure before it was copied, too. If measures 4 and 5
            // both repeat 3, and only 4 and 5 are selected, then 4 gets the notes of 3, while 5
            // keeps its sign and repeats the new 4.
            const bool keepsModel = previous != nullptr && previous->IsMeasureSelected();
            const CMeasure* model = keepsModel || !copied.RepeatsLast() ? nullptr : FindRepeatedMeasure(*measure);
            if (model == nullptr)
                continue;
            copied.SetRepeatLast(false);
            CopyRepeatedMusic(transaction, *model, copied);
        }
    }
}

/// Each selected measure, and its copy.
std::vector<std::pair<const CMeasure*, CMeasure*>> PairSelectedMeasures(const CPart& part, const CPart& copy)
{
    std::vector<std::pair<const CMeasure*, CMeasure*>> pairs;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            if (measure->IsMeasureSelected())
                pairs.emplace_back(
                    measure.get(),
                    copy.GetSystemManager().GetSystem(bar->GetIndex())->GetMeasure(measure->GetStaffIndex()));
        }
    }
    return pairs;
}

/// Whether the music of the copy begins where a piece of its part does.
bool BeginsPiece(const CPart& source, const CPart& copy)
{
    // The place of the bar in the copy serves as its index in the source, so no bar may have been
    // removed yet. The copy must have music, or there is no such bar; CopySelection has made sure
    // of that before.
    const auto& bars = copy.GetSystemManager().GetSystems();
    const auto first = std::find_if(bars.begin(), bars.end(), [](const auto& bar) { return bar->HasMusic(); });
    const CSystem& from = *source.GetSystemManager().GetSystem(int(first - bars.begin()));
    return from.IsFirstInPart() || DividesPieces(*from.GetStartBarline());
}

bool HasMusic(const CPart& part)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    return std::any_of(bars.begin(), bars.end(), [](const auto& bar) { return bar->HasMusic(); });
}

} // namespace

ScoreClipboard::ScoreClipboard() { options.barPaste = true; }

ScoreClipboard::~ScoreClipboard() = default;

// The part is added before the document is stored here, so there is a first one whenever the
// document isn't null.
CPart* ScoreClipboard::GetPart() const
{
    return document == nullptr ? nullptr : document->GetScore().GetParts().front().get();
}

// Only the document goes. The ids and counts gathered for it stay until a later copy replaces
// them, so they mean nothing without asking first whether there is data.
void ScoreClipboard::Clear() { document.reset(); }

int ScoreClipboard::CountSelectedParts(CScore& score) { return score.CountUpdatedMarkedParts(); }

// Builds the new document completely before it takes the place of the old one, and then resets
// what was known of that. The signatures are marked first, for the clone to have them.
CPart& ScoreClipboard::TakeCopy(CPart& part)
{
    MarkSignatures(part);
    auto fresh = std::make_unique<CScoreDocument>();
    CScore& score = fresh->GetScore();
    score.CopySettingsFrom(*part.GetScore());
    score.SetDefaultTempo(part.GetScore()->GetDefaultTempo());
    fresh->SetPageInt(setting::ChordAppearance, part.GetScore()->GetDocument().GetPageInt(setting::ChordAppearance));
    CPart& copy = score.AddPart(part.Clone(score, true));
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        // The condition on the staff stands in the loop, so for staves other than ossias, and for
        // percussion, it doesn't run even once. For the others the transposition is worked out
        // while the staff they belong to is still there.
        for (int voice = 0; voice < CStaff::VoiceCount && staff->IsOssia() && !staff->IsPercussion(); ++voice)
            staff->GetVoiceInstrument(voice).SetTranspose(GetTransposition(*staff, voice)); // It may lose its staff.
    }
    document = std::move(fresh);
    // These ids belong to objects of the document that has just been replaced.
    startTimes.clear();
    heldNotes.clear();
    staffOrigins.clear();
    cutLines = {};
    versesOfSongs = {};
    beginsPiece = true;
    return copy;
}

// Counts the bars with a selected measure, and how many of them are empty before the first music.
// One measure that is marked without being selected as a whole makes the result empty; its count
// of 0 then says that the copy holds single notes or signs.
ScoreClipboard::SelectedMeasures ScoreClipboard::FindSelectedMeasures(const CPart& selected, const CPart& copy)
{
    SelectedMeasures found;
    found.areWholeBars = true;
    for (const auto& bar : selected.GetSystemManager().GetSystems()) {
        bool anySelected = false;
        for (const auto& measure : bar->GetMeasures()) {
            if (measure->IsMarked() && !measure->IsMeasureSelected())
                return {}; // single notes or signs
            anySelected |= measure->IsMeasureSelected();
        }
        // Bars with nothing selected don't matter here, nor do hidden measures in the others.
        found.areWholeBars &=
            !anySelected || std::all_of(bar->GetMeasures().begin(), bar->GetMeasures().end(), [](const auto& measure) {
                return measure->IsMeasureSelected() || !measure->IsVisible();
            });
        // Both counts are equal as long as each counted bar was empty, so this is asked before the
        // next one is counted. For two empty bars, one with music and another empty one they go
        // 1/1, 2/2, 3/2, 4/2: the last bar is no longer at the start.
        const bool isBeforeMusic = found.emptyAtStart == found.count;
        found.count += anySelected;
        if (anySelected && isBeforeMusic && !copy.GetSystemManager().GetSystem(bar->GetIndex())->HasMusic())
            ++found.emptyAtStart;
        const CSystem* next = bar->GetNextSystem();
        // Decided at the first bar of the part alone. An upbeat needs that bar to be selected and
        // to have music, or else the copy begins later.
        if (bar->IsFirstInPart() && next != nullptr && next->FollowsMetre()) // It is no half of a bar.
            found.beginWithUpbeat =
                anySelected && found.emptyAtStart == 0 && selected.GetSystemManager().BeginsWithUpbeat();
    }
    return found;
}

// Keeps when each copied chord began in the source. If only the second of two quarters is
// selected, which begins at 480, then 480 is kept under the id of its copy, though nothing stands
// before it there.
void ScoreClipboard::FindTimes(const CPart& selected, const CPart& copy)
{
    for (const auto& bar : selected.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            const CMeasure& copied =
                *copy.GetSystemManager().GetSystem(bar->GetIndex())->GetMeasure(measure->GetStaffIndex());
            const std::vector<TimedVoice> copies = TimeVoices(copied);
            auto next = copies.begin();
            for (const TimedVoice& voice : TimeVoices(*measure)) {
                // The copy lacks unmarked chords, so the iterator over its chords moves on only
                // for marked ones. That keeps the two lists in step.
                if (!voice.chunk->IsMarked() || next == copies.end())
                    continue;
                const CDurationChunk& chord = *next++->chunk;
                startTimes[chord.GetId()] = voice.start;
                const CNoteBaseChunk* own = voice.chunk->GetFirstNote();
                for (const CNoteBaseChunk* note = chord.GetFirstNote(); note != nullptr && own != nullptr;
                     note = chord.GetNextNote(note), own = voice.chunk->GetNextNote(own)) {
                    // The source has a tie to this note and the copy has lost it, because the note
                    // before wasn't copied. The copy can't tell this from a note that is struck
                    // anew.
                    if (own->GetPrevTiedNote() != nullptr && note->GetPrevTiedNote() == nullptr)
                        heldNotes.insert(note->GetId());
                }
            }
        }
    }
}

void ScoreClipboard::FindHeadings(const CPart& selected, const CPart& copy)
{
    headings.clear();
    titlesOfPieces.clear();
    placesOfTitles = TitlesOfLaterPieces(selected);
    // Both are set anew here, and TakeTitleOfPage adds to them afterwards, so it has to come
    // second.
    beginsPage = isOnlySong = false;
    for (const auto& bar : selected.GetSystemManager().GetSystems()) {
        const bool beginsPiece = BeginsTitledPiece(*bar);
        for (const auto& measure : bar->GetMeasures()) {
            const CMeasure& copied =
                *copy.GetSystemManager().GetSystem(bar->GetIndex())->GetMeasure(measure->GetStaffIndex());
            const CMeasureChunk* copiedText = nullptr;
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag != tags::Text || !chunk->IsMarked())
                    continue;
                // Moves on for each marked text, also for one that is no heading. If it did so
                // only for headings, the later texts would be paired with the wrong copies.
                copiedText = copied.FindNextChunkByTag(copiedText, tags::Text);
                if (copiedText == nullptr || !BelongsToPage(static_cast<const CTextChunk&>(*chunk)))
                    continue;
                headings.insert(copiedText->GetId());
                // The name of an author may stand right above the staff.
                if (!beginsPiece ||
                    !(static_cast<const CTextChunk&>(*chunk).StandsInHeader() || placesOfTitles.Have(chunk->GetId())))
                    continue;
                // Only the first title that is found decides this, hence the question before it is
                // inserted.
                beginsPage |= titlesOfPieces.empty() && bar->HasForcedBreak();
                titlesOfPieces.insert(copiedText->GetId());
            }
        }
    }
}

// Finds the copy by its measure, position and words. Returns null when the text wasn't copied; of
// two alike in one place it takes the first.
static CTextChunk* FindCopyOfText(const CTextChunk& text, const CPart& copy)
{
    const CMeasure& own = *text.GetMeasure();
    const CMeasure& copied = *copy.GetSystemManager().GetSystem(own.GetIndex())->GetMeasure(own.GetStaffIndex());
    const auto isCopy = [&](const auto& chunk) {
        return chunk->tag == tags::Text && chunk->GetPosition() == text.GetPosition() &&
               HaveSameWords(static_cast<const CTextChunk&>(*chunk).GetTextData(), text.GetTextData());
    };
    const auto found = std::find_if(copied.GetChunks().begin(), copied.GetChunks().end(), isCopy);
    return found == copied.GetChunks().end() ? nullptr : static_cast<CTextChunk*>(found->get());
}

/// With the name of an author that stands right above the staff.
static std::vector<PlacedText> FindTextsOverFirstPiece(const CPart& part)
{
    // Without a laid out page there are no places to compare.
    if (part.GetPages().empty() || part.FirstPage()->GetLines().empty())
        return {};
    const StaffLine& staffLine = *FindStaffOfHead(*part.FirstPage());
    const int32_t staffY = staffLine.GetSystemLine().GetStaffLineY(staffLine);
    std::vector<PlacedText> texts = FindTextsOfFirstStaff(*part.FirstPage());
    // Heights grow downwards: with the staff at 300, a text whose top is at 250 stays, and one at
    // 300 goes.
    texts.erase(std::remove_if(
                    texts.begin(), texts.end(),
                    [&](const PlacedText& placed) { return placed.box.top >= staffY || !BelongsToPage(*placed.text); }),
                texts.end());
    return texts;
}

/// Over the first piece of a book the page prints the title. A copy of the whole piece has it over its first bar, as
/// those of the others have theirs. The only song of a score takes its title along into a book.
void ScoreClipboard::TakeTitleOfPage(const CPart& selected, const CPart& copy)
{
    // The first piece reaches up to the first bar that begins a titled one. If any bar of it isn't
    // selected as a whole, the copy gets no title from the page.
    const auto& bars = selected.GetSystemManager().GetSystems();
    const auto next = std::find_if(bars.begin(), bars.end(), [](const auto& bar) { return BeginsTitledPiece(*bar); });
    if (!std::all_of(bars.begin(), next, [](const auto& bar) { return IsSelectedWholly(*bar); }))
        return;
    // No other titled piece follows, so the score is a single song.
    isOnlySong = next == bars.end();
    const CSystem& first = *copy.GetSystemManager().GetFirstSystem();
    for (const PlacedText& placed : FindTextsOverFirstPiece(selected)) {
        if (CTextChunk* text = FindCopyOfText(*placed.text, copy)) {
            placesOfTitles.TakeFromPage(document->GetTransaction(), placed, *text);
            headings.insert(text->GetId());
            titlesOfPieces.insert(text->GetId());
        }
    }
    // These texts are written into the copy and have no counterpart among the selected ones. Their
    // ids go into both sets, so that they are later left out or kept like the copied titles.
    for (const CTextChunk* text : placesOfTitles.WriteOutTitle(document->GetTransaction(), selected, first)) {
        headings.insert(text->GetId());
        titlesOfPieces.insert(text->GetId());
    }
    // For a single song `next` is the end and must not be read, which the first condition
    // prevents.
    beginsPage |= !isOnlySong && (*next)->HasForcedBreak();
}

/// Only the first bar of a line tells how large its staves are.
void ScoreClipboard::KeepSizes(const CPart& selected, const CPart& copy)
{
    // The size that holds for the row in the source is written into each measure. Otherwise a copy
    // from the middle of a line would lack it, and so would one whose first bars are removed
    // later.
    usualStaffSpace = FindUsualStaffSpace(selected);
    for (const auto& bar : copy.GetSystemManager().GetSystems()) {
        const CSystem& original = *selected.GetSystemManager().GetSystem(bar->GetIndex());
        for (const auto& measure : bar->GetMeasures())
            measure->SetParam(CMeasure::LineSpacing,
                              original.GetMeasure(measure->GetStaffIndex())->GetRowLineSpacing());
    }
}

/// The staves from the highest to the lowest one that has something selected. What stands below each other comes out at
/// the same distance.
std::set<const CStaff*> ScoreClipboard::FindSelectedRows(const CPart& copy) const
{
    // Reads the origins of the staves, which must have been noted for each staff before. Of five
    // staves with the second and fourth selected, the first is dropped while there are no rows
    // yet, the third waits in `between` and comes in with the fourth, and the fifth is never
    // added.
    std::set<const CStaff*> rows;
    std::vector<const CStaff*> between;
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        if (staff->IsOssia())
            continue;
        between.push_back(staff.get());
        const bool wasSelected = staffOrigins.at(staff->GetId()).wasSelected;
        if (wasSelected)
            rows.insert(between.begin(), between.end());
        if (wasSelected || rows.empty())
            between.clear();
    }
    return rows;
}

// No step is open on the transaction of the copy's document, so the edits that shape a copy keep nothing for an undo.

void ScoreClipboard::CopySelection(CPart& part, bool removeEmptyEdgeBars, bool removeEmptyStaves)
{
    // The clone takes what is marked, so the marks have to be up to date first.
    part.UpdateMarked();
    CPart& copy = TakeCopy(part);
    CEditTransaction& transaction = document->GetTransaction();
    DropUnselectedSigns(part, copy);
    WriteOutLostRepeats(transaction, part, copy);
    // Asked after the repeats were written out, as their notes may be the only music of the copy.
    if (!HasMusic(copy))
        return Clear();
    measures = FindSelectedMeasures(part, copy);
    FindTimes(part, copy);
    // Merging adds only ids that aren't there yet, so the times found before stay as they are.
    startTimes.merge(TakeInVisitors(
        transaction, PairSelectedMeasures(part, copy), [](const CMeasure& own) { return !own.IsMeasureSelected(); },
        false));
    part.VisitPaper([&] {
        FindHeadings(part, copy);
        TakeTitleOfPage(part, copy);
        versesOfSongs = VersesBelowSongs(transaction, part, copy,
                                         [&](const CTextChunk& text) { return FindCopyOfText(text, copy); });
        KeepSizes(part, copy);
    });
    const std::vector<StaffPlayer> players = ListPlayers(part.GetSystemManager());
    const auto& bars = copy.GetSystemManager().GetSystems();
    const auto first = std::find_if(bars.begin(), bars.end(), [](const auto& bar) { return bar->HasMusic(); });
    // The number of bars that will go from the start, or 0 when they stay. It tells from which bar
    // on the controls before the copy are looked up.
    const int firstIndex = removeEmptyEdgeBars ? static_cast<int>(first - bars.begin()) : 0;
    // Searched from the end, so this is the last bar that was selected as a whole, even if it is
    // empty.
    const auto lastSelected = std::find_if(bars.rbegin(), bars.rend(), [&](const auto& bar) {
        return IsSelectedWholly(*part.GetSystemManager().GetSystem(bar->GetIndex()));
    });
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        const auto& from = part.GetSystemManager().GetStaff(staff->GetIndex())->GetMeasures();
        const bool isEmpty = staff->IsEmpty();
        // A staff with nothing but empty measures still counts as selected if one of these was,
        // and shows. It is noted as empty besides, so the two cases can be told apart.
        const bool wasSelected = !isEmpty || std::any_of(from.begin(), from.end(), [](const CMeasure* measure) {
            return measure->IsMeasureSelected() && measure->IsVisible();
        });
        staffOrigins.emplace(staff->GetId(), StaffOrigin{staff->GetIndex(), staff->GetNumberOfInstrument(),
                                                         GetRelativeSize(*staff), players[staff->GetIndex()],
                                                         FindControlsBefore(from.front()->GetStaff(), firstIndex),
                                                         wasSelected, isEmpty});
    }

    // Compares bars by index, so it comes before the empty ones are removed.
    beginsPiece = BeginsPiece(part, copy);
    // Holds until the function returns, and so spans all the removals below.
    const ScoreUpdates::Pause pause(copy.GetScore());
    cutLines = CutLinesToCopy(transaction, copy);
    if (removeEmptyStaves)
        copy.RemoveEmptyStaves(transaction, FindSelectedRows(copy));
    if (removeEmptyEdgeBars && first != bars.end()) {
        const CSystem& original = *part.GetSystemManager().GetSystem((*first)->GetIndex());
        // The bars before the first music go, and tempo signs in them would be lost. The tempo
        // that holds at that bar becomes the default of the copy.
        copy.GetScore()->SetDefaultTempo({duration::Quarter, 0, FindTempoAtStart(original)});
    }
    // The last selected bar is handed over only when the copy has titles of pieces. Without any
    // such bar the iterator is at its end and must not be read, so null is passed.
    if (removeEmptyEdgeBars)
        copy.RemoveEmptyEdgeBars(transaction,
                                 titlesOfPieces.empty() || lastSelected == bars.rend() ? nullptr : lastSelected->get());
    // Comes last, when the copy has its final bars, since these decide which repeats it holds as a
    // whole.
    DropHalfRepeats(transaction, copy, beginsPiece);
}

// A single song keeps its title, as when it is cut. Otherwise all headings go, and the titles and
// verses noted for the copy are forgotten with them.
void ScoreClipboard::LeaveHeadings()
{
    if (isOnlySong)
        return LeaveHeadingsThatStay();
    LeaveHeadingsIf([](const CTextChunk&) { return true; });
    titlesOfPieces.clear();
    versesOfSongs = {};
}

void ScoreClipboard::LeaveHeadingsThatStay()
{
    LeaveHeadingsIf([&](const CTextChunk& text) { return titlesOfPieces.count(text.GetId()) == 0; });
}

// Deletes the headings for which the function returns true. A copy of single notes and signs is
// left alone, as it has no count of measures.
void ScoreClipboard::LeaveHeadingsIf(const std::function<bool(const CTextChunk&)>& stays)
{
    if (!HoldsWholeMeasures())
        return;
    for (const auto& bar : GetPart()->GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures())
            measure->DeleteChunksIf(document->GetTransaction(), [&](const CMeasureChunk& chunk) {
                // The ids in this set are those of texts, so the cast is reached for texts only.
                return headings.count(chunk.GetId()) != 0 && stays(static_cast<const CTextChunk&>(chunk));
            });
    }
    // If no music is left after this, the clipboard counts as empty.
    if (!HasMusic(*GetPart()))
        Clear();
}

// Clones the marked music with all staves and then takes away the others. An index without a staff
// leaves the clipboard empty.
void ScoreClipboard::CopyPart(CPart& part, bool removeEmptyEdgeBars, int staffIndex, bool withStaffAbove,
                              bool withStaffBelow)
{
    CPart& copy = TakeCopy(part);
    CEditTransaction& transaction = document->GetTransaction();
    CSystemManager& manager = copy.GetSystemManager();
    CStaff* kept = manager.GetStaff(staffIndex);
    if (kept == nullptr)
        return Clear();

    const ScoreUpdates::Pause pause(copy.GetScore());
    if (removeEmptyEdgeBars)
        copy.RemoveEmptyEdgeBars(transaction);
    // Kind and bracketing are noted before the loop and put back after it, so that what happens to
    // the neighbours doesn't change them.
    const CStaff::Kind kind = kept->GetKind();
    // As ordinary staves they go one by one, and none takes the wanted one along as its ossia.
    for (const auto& staff : manager.GetStaves())
        staff->SetKind(CStaff::Normal);
    const int32_t bracketing = kept->GetBracketing();
    while (manager.GetStaffCount() > 1) {
        // Staves above go first, always the one at index 0, until the kept one has moved up there;
        // then those at index 1 follow. With four staves and the third kept, the steps are above,
        // above, below. The flag of each side decides whether its staves are taken out or deleted.
        const bool isBelow = kept->GetIndex() == 0;
        CStaff& other = *manager.GetStaff(isBelow ? 1 : 0);
        if (isBelow ? withStaffBelow : withStaffAbove)
            other.TakeOutWithUndo(transaction);
        else
            other.DeleteWithUndo(transaction);
    }
    kept->SetBracketing(bracketing);
    kept->SetKind(kind); // The sizes of an ossia are not those of a staff.
}

} // namespace vx
