// A part whose pages have all been recognised becomes music.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/MeasureFinishing.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/Layout/Movements.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>

namespace vx {

namespace {

constexpr TextId NumberedPartName = 63524;
constexpr TextId NumberedPartShortName = 63525;

// In the table of instruments
constexpr int32_t SixStringGuitar = 9, FourStringBass = 13;
constexpr int UpperPianoPan = 114, LowerPianoPan = 14;

constexpr uint32_t UnnumberedEnding = 0xFF;

bool BeginsKey(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(),
                       [](const auto& measure) { return measure->BeginsKeySignature(); });
}

/// More than seven notes go in the time of eight, sixteen and so on where the beats are halved.
std::optional<int> TimeOfRun(int count)
{
    int normal = 8;
    while (2 * normal < count)
        normal *= 2;
    return count > normal ? std::optional(normal) : std::nullopt;
}

/// Each line repeats the clefs.
bool BeginsPrintedLine(const CSystem& bar)
{
    return std::all_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        return !measure->IsVisible() || measure->FindClefAtStart() != nullptr;
    });
}

uint32_t LowestPass(uint32_t passes) { return passes & -passes; }

/// Each pass of a repeat takes exactly one of two neighbouring endings. That makes up for a digit that was not read, or
/// read as a higher one or as the one before, and for one too many. The earlier passes are those of the endings before
/// them.
void MakeEndingsFollow(CBarlineChunk& first, CBarlineChunk& second, uint32_t earlier)
{
    constexpr uint32_t LastPass = 0x80;
    const uint32_t read = second.GetStartingEndings();
    const uint32_t between = (LowestPass(read) - 1) & ~earlier;
    if (between != 0 && LowestPass(read) < LowestPass(first.GetStartingEndings()))
        first.SetEndingNumbers(between);
    const uint32_t taken = first.GetStartingEndings();
    uint32_t nextPass = 1;
    while (nextPass <= taken && nextPass < LastPass)
        nextPass *= 2;
    const uint32_t own = read == UnnumberedEnding || read == taken ? nextPass : read & ~taken;
    if (own == 0)
        return;
    second.SetEndingNumbers(own);
    if (LowestPass(own) == 2 * nextPass)
        first.SetEndingNumbers(taken | nextPass);
}

/// A verse keeps its place in measures where it is silent, but not when nobody ever sings it.
void RemoveSilentVerses(const CStaff& staff)
{
    std::vector<CVerticalEventChunk*> events;
    size_t verses = 0;
    for (const CMeasure* measure : staff.GetMeasures())
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            events.push_back(event);
            verses = std::max(verses, event->GetLyrics().size());
        }
    for (int verse = int(verses) - 1; verse >= 0; --verse)
        if (std::all_of(events.begin(), events.end(), [&](auto* event) { return event->GetLyric(verse).IsEmpty(); }))
            for (CVerticalEventChunk* event : events)
                for (int line = verse, count = int(event->GetLyrics().size()); line < count; ++line)
                    event->SetLyric(line, event->GetLyric(line + 1));
}

bool IsBetweenTiedNotes(const CNoteChunk& note)
{
    bool isBelow = false, isAbove = false;
    for (const auto& other : note.GetStem()->GetNotes())
        if (other->GetNextTiedNote() != nullptr)
            (other->GetPosition() < note.GetPosition() ? isBelow : isAbove) = true;
    return isBelow && isAbove;
}

/// Whether there is so much paper between two heads of a line that a tie could not be overlooked there.
bool IsFarFrom(const CNoteChunk& note, const CNoteChunk& next)
{
    constexpr int FewestHeads = 3;
    const CRect left = note.GetRecogRect().rect, right = next.GetRecogRect().rect;
    return !left.IsEmpty() && !right.IsEmpty() && right.left - left.right >= FewestHeads * left.Width();
}

bool HasImpureOctave(const CDurationChunk& chord)
{
    std::map<int32_t, int> alterations; // by the name of the note, without its octave
    for (const CNoteBaseChunk* each = chord.GetFirstNote(); each != nullptr; each = chord.GetNextNote(each))
        if (const auto* note = dynamic_cast<const CNoteChunk*>(each)) {
            const int alteration = note->ComputeAlteration();
            const auto [known, isNew] = alterations.emplace(note->ComputeDiatonicStep() % StepsInOctave, alteration);
            if (!isNew && known->second != alteration)
                return true;
        }
    return false;
}

/// The notes of two staves, each with the time when it begins and the staff on which it stands: 0 for the upper one.
struct NoteOfHands
{
    const CNoteChunk* note;
    int32_t time;
    int shownOn;
};

std::vector<NoteOfHands> CollectNotesOfHands(const CMeasure& upper, const CMeasure& lower)
{
    std::vector<NoteOfHands> notes;
    for (const CMeasure* measure : {&upper, &lower})
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CNoteBaseChunk* each : event->CollectNotes())
                if (const auto* note = dynamic_cast<const CNoteChunk*>(each)) {
                    const int32_t flag = StaffFlagOf(note->GetPosition());
                    const int own = measure == &lower;
                    notes.push_back({note, note->GetStem()->GetStartTime(),
                                     flag == PositionOnStaffAbove   ? own - 1
                                     : flag == PositionOnStaffBelow ? own + 1
                                                                    : own});
                }
    return notes;
}

/// Where a voice goes over to the other staff, an accidental may be meant to hold for it there, too.
bool MayLackAccidentalOfOtherHand(const NoteOfHands& later, const std::vector<NoteOfHands>& notes)
{
    return later.note->GetAccidental() == CNoteChunk::NoAccidental && !later.note->KeepsNameOfTie() &&
           std::any_of(notes.begin(), notes.end(), [&](const NoteOfHands& earlier) {
               return earlier.time < later.time && earlier.shownOn != later.shownOn &&
                      earlier.note->GetAccidental() != CNoteChunk::NoAccidental &&
                      earlier.note->ComputeDiatonicStep() == later.note->ComputeDiatonicStep() &&
                      earlier.note->ComputeAlteration() != later.note->ComputeAlteration();
           });
}

/// Whether the small 8 alone tells them apart, and only the other one has it.
bool LacksOctaveOf(const CClefChunk& clef, const CClefChunk& other)
{
    const ClefKind &own = GetClefKind(clef.GetKind()), &with = GetClefKind(other.GetKind());
    return own.octaveChange == 0 && with.octaveChange != 0 && own.HasSign(with.sign) && own.line == with.line;
}

/// The clef of a line shows the small 8 of those in the lines around it. Where it doesn't, that was missed: a change
/// would be announced at the end of the line before.
void GiveClefsTheirOctave(const CStaff& staff)
{
    std::vector<CClefChunk*> lines; // from one change to the next
    const auto settle = [&] {
        for (size_t i = 0; i < lines.size(); ++i) {
            const CClefChunk *before = i > 0 ? lines[i - 1] : nullptr,
                             *next = i + 1 < lines.size() ? lines[i + 1] : nullptr;
            const CClefChunk* model = before != nullptr ? before : next;
            if (lines.size() > 2 && LacksOctaveOf(*lines[i], *model) &&
                (next == nullptr || next->GetKind() == model->GetKind()))
                lines[i]->SetKind(model->GetKind());
        }
        lines.clear();
    };
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag != tags::Clef)
                continue;
            if (chunk->GetPosition() > 0)
                settle();
            else
                lines.push_back(static_cast<CClefChunk*>(chunk.get()));
        }
        if (measure->GetSystem().GetEndBarline()->GetKind() > CBarlineChunk::Single)
            settle();
    }
    settle();
}

class PartFinisher
{
public:
    PartFinisher(CEditTransaction& transaction, CPart& part)
        : transaction(transaction), part(part), manager(part.GetSystemManager())
    {}

    void CleanUpAfterRecognition(CProgressInterface& progress)
    {
        // The barlines of a page also cut off what is no bar. Whatever counts bars or reaches from one to another waits
        // until these are gone.
        ScorePass(transaction, part).CleanUp();
        for (const auto& staff : manager.GetStaves())
            DecideKind(*staff);
        for (const auto& bar : manager.GetSystems())
            for (const auto& measure : bar->GetMeasures())
                MergeCloseEvents(transaction, *measure);
        for (const auto& staff : manager.GetStaves())
            RemoveSilentVerses(*staff);
        MergeSignatureOnlyBars(transaction, manager);
        NumberEndings();
        for (const auto& staff : manager.GetStaves())
            JoinBrokenSpanners(transaction, *staff);
        // Each line repeats its signatures. Only what is left changes the key.
        for (const auto& staff : manager.GetStaves())
            staff->RemoveRedundantKeySignatures(transaction);
        manager.PropagateTimeSignatures();
        for (const auto& staff : manager.GetStaves()) {
            GiveClefsTheirOctave(*staff);
            staff->ChainClefs();
        }

        // With keys and clefs, the pitches are known. A finger that passes for an accidental would make octaves impure.
        UpdateVoicesFromFirstBar();
        DropUnlikelyDoubleSharps();
        ExtendAccidentalsToOctaves();
        // The metre comes from the lengths of the measures, and tells in turn which tuplets belong to them.
        GiveSharedDotsToLongerNotes(transaction, manager);
        AddUnwrittenMetre(transaction, manager);
        SettleDottedBarlines(transaction, manager);
        progress.PushProgressRange(manager.GetStaffCount());
        for (const auto& staff : manager.GetStaves()) {
            MakeSlursOfTiesToOtherPitches(*staff);
            RebindTies(*staff);
            staff->RefreshTrillsAndTuplets(transaction);
            SettleDoubtfulTuplets(*staff);
            if (ProgramSettings().GetBool(app_setting::RecognizeTuplets))
                AddUnmarkedTriplets(transaction, *staff);
            progress.AdvanceProgress(1);
        }
        progress.PopProgressRange();
        UpdateVoicesFromFirstBar();
        CopyRhythmToTablature(transaction, manager);
    }

    /// Ties that skip a note of their voice go. Before the rhythm is known, a speck may pass for a rest that they skip.
    /// Where the rhythm was misread, a voice seemed to go on in the notes of another, and a tie over the end of its
    /// line found no partner.
    void RepairTies()
    {
        ScorePass(transaction, part).RepairTies();
        for (const auto& staff : manager.GetStaves())
            for (const CMeasure* measure : staff->GetMeasures())
                TieLooseHalves(*measure);
    }

    /// Nothing is held over a rest of its own voice. A rest that wasn't printed tells nothing.
    void MakeSlursOfTiesOverRests()
    {
        for (const auto& staff : manager.GetStaves())
            MakeSlursOfTies(*staff, [](const CNoteChunk& start, const CNoteChunk& end) {
                const CDurationChunk* next = FindVoiceNeighbour(*start.GetStem(), start.GetVoice(), true);
                const CDurationChunk* first = next;
                while (next != nullptr && next->tag == tags::Rest && !next->IsHidden())
                    next = FindVoiceNeighbour(*next, start.GetVoice(), true);
                return next != first && next == end.GetStem();
            });
    }

    void HoldWholeChords()
    {
        for (const auto& staff : manager.GetStaves())
            for (CMeasure* measure : staff->GetMeasures())
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    for (const CStemChunk* chord : event->CollectStems())
                        HoldWholeChord(*chord);
    }

    const std::vector<DoubtfulNumber>& GetDoubtfulNumbers() const { return doubtfulNumbers; }

    /// A few staves are taken to be the usual ensemble of that size; more are only numbered. What is printed beside
    /// them knows better.
    void NameStaves()
    {
        const int count = manager.GetNormalStaffCount();
        for (int number = 0; number < count; ++number) {
            CStaff& staff = *manager.GetNormalStaff(number);
            if (staff.IsTablature()) {
                staff.SetTemplateWithUndo(transaction,
                                          staff.GetMeasure(0)->GetLineCount() == 6 ? SixStringGuitar : FourStringBass);
            }
            else if (count <= app_setting::MostStavesWithDefaultInstruments) {
                staff.SetTemplateWithUndo(transaction,
                                          ProgramSettings().GetPageInt(app_setting::DefaultInstrument(count, number)));
                if (staff.GetInstrumentIndex() == SixStringGuitar)
                    PlayAsWritten(staff);
            }
            else if (staff.GetOwnName().IsEmpty()) {
                CString name, shortName;
                name.FormatById(NumberedPartName, number + 1);
                shortName.FormatById(NumberedPartShortName, number + 1);
                staff.SetNamesWithUndo(transaction, name, shortName);
            }
        }
        NamePlayers(transaction, manager);
        JoinPianoStaves();
    }

    /// Each ossia of the pages has come with a staff of its own.
    void MergeAdjacentOssiaStaves()
    {
        for (int index = 0; index + 1 < manager.GetStaffCount(); ++index)
            if (manager.GetStaff(index)->IsOssia() && manager.GetStaff(index + 1)->IsOssia())
                MoveContentTo(*manager.GetStaff(index), *manager.GetStaff(index + 1));
        part.RemoveEmptyOssiaStaves(transaction);
    }

    /// An upbeat is played as long as its notes are, and so is the bar that makes up for it. The lines of a hymn may
    /// end with those of its text, within a bar.
    void EndUpbeatsWithTheirNotes()
    {
        manager.UpdateTiming();
        for (const auto& bar : manager.GetSystems())
            if (MayBeUpbeat(*bar, bar->GetContentLength()))
                EndWithNotes(*bar);
        for (const SectionEnd& section : FindSectionEnds(manager))
            EndTogether(*section.end, *section.upbeat);
        for (const auto& bar : manager.GetSystems())
            if (CSystem* next = bar->GetNextSystem(); next != nullptr && BeginsPrintedLine(*next))
                EndTogether(*bar, *next);
        for (const auto& bar : manager.GetSystems())
            if (CompletesUnseenUpbeat(*bar))
                EndWithNotes(*bar);
    }

    /// A bar that is longer than its metre on all staves may be a cadenza, and all its notes are heard. It stays
    /// marked, because a barline may also have been missed.
    void EndLongBarsWithTheirNotes()
    {
        for (const auto& bar : manager.GetSystems()) {
            const CTimeSignatureChunk* metre = bar->GetTimeSignature().get();
            if (metre == nullptr || !bar->AnyDurationError() || bar->GetContentLength() <= metre->GetMeasureLength() ||
                !EndWithNotes(*bar))
                continue;
            for (const auto& measure : bar->GetMeasures())
                measure->SetDoubtful();
        }
    }

    /// The octaves in a chord are pure. Where one is not, an accidental was missed, or given to the wrong head.
    void DoubtImpureOctaves()
    {
        for (const auto& staff : manager.GetStaves())
            for (CMeasure* measure : staff->GetMeasures())
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    for (const CDurationChunk* chord : event->CollectVoices())
                        if (HasImpureOctave(*chord))
                            measure->SetDoubtful();
    }

    void DoubtAccidentalsOfOtherHand()
    {
        const auto goesOver = [](const NoteOfHands& each) {
            return StaffFlagOf(each.note->GetPosition()) != PositionOnOwnStaff;
        };
        for (const auto& staff : manager.GetStaves())
            for (CMeasure* upper : staff->GetMeasures())
                if (CMeasure* lower = upper->GetNextStaffMeasure();
                    lower != nullptr && staff->IsInGrandStaffWith(*staff->GetNextStaff())) {
                    const std::vector<NoteOfHands> notes = CollectNotesOfHands(*upper, *lower);
                    if (std::any_of(notes.begin(), notes.end(), goesOver))
                        for (const NoteOfHands& note : notes)
                            if (MayLackAccidentalOfOtherHand(note, notes))
                                (note.shownOn == 0 ? upper : lower)->SetDoubtful();
                }
    }

    /// Nobody reads so many ledger lines: such notes are those of another staff, which was not found, or letters.
    void DoubtFarNotes()
    {
        constexpr int32_t TopLine = 8, FarthestSteps = 13;
        const auto isFar = [](const CNoteBaseChunk* each) {
            const auto* note = dynamic_cast<const CNoteChunk*>(each);
            const int32_t step = note == nullptr ? 0 : StepOf(note->GetPosition()) - ReferenceStep;
            return step < -FarthestSteps || step > TopLine + FarthestSteps;
        };
        for (const auto& staff : manager.GetStaves())
            for (CMeasure* measure : staff->GetMeasures())
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                    const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
                    if (std::any_of(notes.begin(), notes.end(), isFar))
                        measure->SetDoubtful();
                }
    }

    /// Grace notes lead to a note. Where a measure holds nothing else, that note was missed.
    void DoubtLoneGraceNotes()
    {
        for (const auto& staff : manager.GetStaves())
            for (CMeasure* measure : staff->GetMeasures())
                if (const auto events = measure->CollectVerticalEvents();
                    !events.empty() && std::all_of(events.begin(), events.end(),
                                                   [](const CVerticalEventChunk* event) { return event->IsGrace(); }))
                    measure->SetDoubtful();
    }

    /// Printed bars hold at least a rest. Only one hand of a piano may play all of a bar on the staff of the other.
    void DoubtEmptyMeasures()
    {
        const auto isHand = [](const CStaff& staff) {
            const CStaff *above = staff.GetPrevStaff(), *below = staff.GetNextStaff();
            return (above != nullptr && staff.IsInGrandStaffWith(*above)) ||
                   (below != nullptr && staff.IsInGrandStaffWith(*below));
        };
        for (const auto& bar : manager.GetSystems()) {
            // One without an end only announces the next page.
            if (bar->GetMultiRestCount() != 0 || bar->GetEndBarline()->GetKind() == CBarlineChunk::None)
                continue;
            for (const auto& measure : bar->GetMeasures())
                if (const CStaff& staff = measure->GetStaff();
                    measure->IsVisible() && measure->CountVerticalEvents() == 0 && !measure->RepeatsLast() &&
                    !staff.IsOssia() && !staff.IsTablature() && !isHand(staff))
                    measure->SetDoubtful();
        }
    }

    /// Each line repeats the clef, and one that changes there is announced at the end of the line before. Where it
    /// isn't, a clef was missed in that line, and what stands behind its last known one may be read in the wrong clef.
    void DoubtNotesBehindMissedClefs()
    {
        for (const auto& staff : manager.GetStaves()) {
            const std::vector<CMeasure*>& measures = staff->GetMeasures();
            size_t lastKnown = 0;
            for (size_t i = 0; i < measures.size(); ++i) {
                const CClefChunk *clef = measures[i]->FindClefAtStart(),
                                 *before = i > 0 ? measures[i - 1]->GetEndClef() : nullptr;
                const bool goesOn =
                    i > 0 && measures[i - 1]->GetSystem().GetEndBarline()->GetKind() <= CBarlineChunk::Single;
                if (goesOn && clef != nullptr && before != nullptr && clef->GetKind() != before->GetKind())
                    for (size_t doubtful = lastKnown; doubtful < i; ++doubtful)
                        measures[doubtful]->SetDoubtful();
                if (measures[i]->FindChunkByTag(tags::Clef) != nullptr)
                    lastKnown = i;
            }
        }
    }

    void UpdateVoicesFromFirstBar()
    {
        for (const auto& staff : manager.GetStaves())
            for (CMeasure* measure : staff->GetMeasures())
                measure->AssignVoicesAnew(transaction);
    }

private:
    /// Any melody gets the guitar, while only music for the guitar is written an octave higher than it sounds. Where
    /// that is meant, the clef has an 8.
    void PlayAsWritten(CStaff& staff) { SetTranspositionsWithUndo(transaction, staff, {}); }

    /// Two bars that make up one are each as long as their notes.
    void EndTogether(CSystem& end, CSystem& upbeat)
    {
        const CTimeSignatureChunk* metre = end.GetTimeSignature().get();
        const CTimeSignatureChunk* ofUpbeat = upbeat.GetTimeSignature().get();
        const bool makeUpOne = metre != nullptr && ofUpbeat != nullptr &&
                               ofUpbeat->GetMeasureLength() == metre->GetMeasureLength() &&
                               end.GetContentLength() > 0 && upbeat.GetContentLength() > 0 &&
                               end.GetContentLength() + upbeat.GetContentLength() == metre->GetMeasureLength();
        const bool endWasFree = !end.FollowsMetre();
        if (makeUpOne && EndWithNotes(end) && !EndWithNotes(upbeat) && !endWasFree) {
            end.SetParamWithUndo(transaction, CSystem::FollowMetre, true);
            end.UpdateTiming();
        }
    }

    /// Only when all its staves are equally long: otherwise something has not been read.
    bool EndWithNotes(CSystem& bar)
    {
        bar.SetParamWithUndo(transaction, CSystem::FollowMetre, false);
        bar.UpdateTiming();
        const auto isComplete = [](const auto& measure) {
            return !CanBeJudged(*measure) || measure->GetWholeMeasureRest() != nullptr || HasAllButRests(*measure);
        };
        if (bar.GetContentLength() > 0 && bar.AnyDurationError() &&
            std::all_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), isComplete)) {
            for (const auto& measure : bar.GetMeasures())
                if (CanBeJudged(*measure) && measure->GetWholeMeasureRest() == nullptr)
                    FillEndsOfVoices(transaction, *measure);
            bar.UpdateTiming();
        }
        const bool isEven = bar.GetContentLength() > 0 && !bar.AnyDurationError();
        if (!isEven)
            bar.SetParamWithUndo(transaction, CSystem::FollowMetre, true);
        return isEven;
    }

    /// By the number of its lines, where it is printed.
    void DecideKind(CStaff& staff)
    {
        std::array<int, CMeasure::MostLines + 1> withLines{};
        bool hasFewLines = staff.GetFirstVisibleMeasure() != nullptr, hasDrumClef = false;
        for (const CMeasure* measure : staff.GetMeasures()) {
            if (!measure->IsVisible())
                continue;
            ++withLines[measure->GetLineCount()];
            hasFewLines &= measure->GetLineCount() <= 4;
            hasDrumClef |= measure->GetStartClef() && measure->GetStartClef()->GetKind() == CClefChunk::Percussion;
        }
        const bool looksLikeDrums = hasFewLines || (hasDrumClef && staff.GetMeasure(0)->GetStartClef() == nullptr);
        const bool looksLikeTablature = std::max(withLines[4], withLines[6]) > withLines[5];
        const int strings = withLines[4] > withLines[6] ? 4 : 6;
        const bool drumsWin =
            strings == 4 && (hasDrumClef || ProgramSettings().GetBool(app_setting::FourLinesArePercussion));

        if (looksLikeDrums && (!looksLikeTablature || drumsWin))
            staff.ConvertToPercussionWithUndo(transaction);
        else if (looksLikeTablature)
            staff.ConvertToTablatureWithUndo(transaction, strings, {}, false);
    }

    /// One whose number was not read is the first, or follows the one that closes where it begins. What closes none,
    /// such as a bit of a slur, is no ending's hook.
    void NumberEndings()
    {
        CBarlineChunk* running = nullptr; // where the open ending began
        uint32_t earlier = 0;             // the passes of those before it
        const auto number = [&](CBarlineChunk& barline) {
            barline.SetEndingCloses(barline.ClosesEnding() && running != nullptr);
            if (barline.GetStartingEndings() != 0 && barline.ClosesEnding())
                MakeEndingsFollow(*running, barline, earlier);
            else if (barline.GetStartingEndings() == UnnumberedEnding)
                barline.SetEndingNumbers(1);
            if (barline.GetStartingEndings() != 0 || barline.ClosesEnding()) {
                earlier = barline.ClosesEnding() ? earlier | running->GetStartingEndings() : 0;
                running = barline.GetStartingEndings() != 0 ? &barline : nullptr;
            }
        };
        number(*manager.GetFirstSystem()->GetStartBarline());
        for (const auto& bar : manager.GetSystems())
            number(*bar->GetEndBarline());
    }

    /// A chord that is held into the same chord is held with all its notes. Of a dense one engravers leave out the
    /// inner ties, or they are lost among its heads. A melody above a held chord is struck again: there nothing is
    /// printed on a long way. A single tie is doubtful: within a bar it may well be a misread slur.
    void HoldWholeChord(const CStemChunk& chord)
    {
        constexpr size_t FewestTies = 2;
        std::vector<CNoteChunk*> loose;
        const CStemChunk* next = nullptr;
        for (const auto& note : chord.GetNotes())
            if (const CNoteChunk* tied = note->GetNextTiedNote())
                next = tied->GetStem();
            else
                loose.push_back(note.get());
        const auto goesOn = [&](const CNoteChunk* note) {
            const CNoteChunk* target = note->FindTieTarget();
            return target != nullptr && target->GetStem() == next &&
                   target->GetAccidental() == CNoteChunk::NoAccidental;
        };
        if (loose.empty() || next == nullptr || next->GetNotes().size() != chord.GetNotes().size() ||
            !std::all_of(loose.begin(), loose.end(), goesOn))
            return;
        const bool isSure = chord.GetNotes().size() - loose.size() >= FewestTies;
        if (!isSure)
            next->GetMeasure()->SetDoubtful();
        if (isSure || next->GetMeasure() != chord.GetMeasure())
            for (CNoteChunk* note : loose)
                if (!isSure || IsBetweenTiedNotes(*note) || !IsFarFrom(*note, *note->FindTieTarget()))
                    note->TieToTargetWithUndo(transaction, false, note->TiesBelow());
    }

    /// While a page is read the clefs of most bars aren't known, and with them what the key makes of a note. A note
    /// that has got another accidental since is struck anew: what joins the two is a slur.
    void MakeSlursOfTiesToOtherPitches(CStaff& staff)
    {
        MakeSlursOfTies(staff,
                        [](const CNoteChunk& start, const CNoteChunk& end) { return !start.KeepsPitchInto(end); });
    }

    template <class Predicate>
    void MakeSlursOfTies(CStaff& staff, Predicate isSlur)
    {
        std::vector<CTieChunkData*> slurs;
        for (const auto& spanner : staff.GetSpanners()) {
            auto* tie = dynamic_cast<CTieChunkData*>(spanner.get());
            const auto* start = tie == nullptr ? nullptr : dynamic_cast<const CNoteChunk*>(tie->GetStartNote());
            const auto* end = tie == nullptr ? nullptr : dynamic_cast<const CNoteChunk*>(tie->GetEndNote());
            if (start != nullptr && end != nullptr && isSlur(*start, *end))
                slurs.push_back(tie);
        }
        for (CTieChunkData* tie : slurs) {
            const CVerticalEventChunk& start = *tie->GetStartNote()->GetVerticalEvent();
            const CVerticalEventChunk& end = *tie->GetEndNote()->GetVerticalEvent();
            const bool below = tie->IsBelow();
            tie->DeleteWithUndo(transaction);
            CreateSlur(transaction, {start.GetMeasure(), start.GetPosition() - 1},
                       {end.GetMeasure(), end.GetPosition() + 1})
                .PlaceSlur(transaction, below);
        }
    }

    /// A tie at the end or the start of a line has only one note so far.
    void RebindTies(CStaff& staff)
    {
        struct Half
        {
            CTieChunkData* tie;
            CNoteChunk* start;
            CNoteChunk* end;
            bool below;
        };
        std::vector<Half> halves;
        for (const auto& spanner : staff.GetSpanners())
            if (auto* tie = dynamic_cast<CTieChunkData*>(spanner.get()); tie != nullptr && !tie->IsComplete())
                halves.push_back({tie, dynamic_cast<CNoteChunk*>(tie->GetStartNote()),
                                  dynamic_cast<CNoteChunk*>(tie->GetEndNote()), tie->IsBelow()});
        for (const Half& half : halves)
            staff.RemoveLongChunkData(*half.tie);
        for (const Half& half : halves)
            if (!TieHalf(half.end != nullptr ? half.end->FindTieSource() : half.start, half.below))
                if (const CNoteChunk* known = half.end != nullptr ? half.end : half.start)
                    looseTies.push_back({known->GetId(), half.end == nullptr, half.below});
    }

    bool TieHalf(CNoteChunk* start, bool below)
    {
        const CNoteChunk* end = start != nullptr ? start->FindTieTarget() : nullptr;
        return end != nullptr && start->KeepsPitchInto(*end) &&
               start->TieToTargetWithUndo(transaction, false, below) != nullptr;
    }

    void TieLooseHalves(const CMeasure& measure)
    {
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
            for (const CStemChunk* chord : event->CollectStems())
                for (const auto& note : chord->GetNotes())
                    for (const LooseTie& tie : looseTies)
                        if (tie.note == note->GetId())
                            TieHalf(tie.isStart ? note.get() : note->FindTieSource(), tie.below);
    }

    /// They are hidden so far, since their numbers may be fingers. Those stay that help their measures to add up. The
    /// others may do so together with another reading of the rhythm.
    void SettleDoubtfulTuplets(CStaff& staff)
    {
        std::vector<CTupletChunkData*> doubtful;
        for (const auto& spanner : staff.GetSpanners())
            if (spanner->tag == tags::Tuplet && spanner->IsHidden() && spanner->IsComplete())
                doubtful.push_back(static_cast<CTupletChunkData*>(spanner.get()));
        for (CTupletChunkData* tuplet : doubtful) {
            CMeasure& measure = *tuplet->GetStartMarker()->GetMeasure();
            const int actual = tuplet->GetActualCount(), normal = tuplet->GetNormalCount();
            const auto misfitWith = [&](int normalCount) {
                tuplet->SetRatio(actual, normalCount, tuplet->GetText());
                measure.UpdateTiming();
                return std::abs(measure.GetContentLength() - measure.GetMeasureLength());
            };
            const int without = misfitWith(actual), with = misfitWith(normal);
            const bool isDuplet = actual == 2 && HasCompoundTime(measure) && with == 0;
            if (with < without && (actual == 3 || isDuplet)) {
                ShowTupletNumber(transaction, *tuplet);
                continue;
            }
            DoubtfulNumber number{actual, HasCompoundTime(measure) ? normal : TimeOfRun(actual).value_or(normal), {}};
            for (const CDurationChunk* chunk : tuplet->GetCovered())
                number.chunks.push_back(chunk->GetId());
            doubtfulNumbers.push_back(number);
            tuplet->DeleteWithUndo(transaction);
        }
    }

    /// The small 2 or 3 of a finger beside a head looks like a double sharp, which stands only where a sharp is in
    /// force: by the key, before it in the measure, on another note of its chord, or on the next step, to which it
    /// leads.
    void DropUnlikelyDoubleSharps()
    {
        for (const auto& staff : manager.GetStaves())
            for (const CMeasure* measure : staff->GetMeasures())
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    for (CNoteBaseChunk* each : event->CollectNotes())
                        if (auto* note = dynamic_cast<CNoteChunk*>(each);
                            note != nullptr && note->GetAccidental() == CNoteChunk::DoubleSharp &&
                            event->GetAlterationAt(note->GetPosition(), note) <= 0 &&
                            !HasRaisedNoteBeside(*event, *note) && !LeadsToRaisedStep(*note))
                            note->SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
    }

    /// Some old engravers let an accidental hold in all octaves. Where they do, leaps of an octave seem to be impure,
    /// again and again, while others repeat the accidental.
    void ExtendAccidentalsToOctaves()
    {
        constexpr size_t FewestLeaps = 3;
        for (const auto& staff : manager.GetStaves()) {
            std::vector<std::pair<CNoteChunk*, const CNoteChunk*>> impure;
            size_t repeated = 0;
            for (const CMeasure* measure : staff->GetMeasures()) {
                std::set<int32_t> settled; // steps with an accidental of their own
                const CNoteChunk* last = nullptr;
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                    const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
                    auto* note = notes.size() == 1 ? dynamic_cast<CNoteChunk*>(notes[0]) : nullptr;
                    if (note != nullptr && last != nullptr && settled.count(last->ComputeDiatonicStep()) > 0 &&
                        std::abs(note->ComputeDiatonicStep() - last->ComputeDiatonicStep()) == StepsInOctave &&
                        settled.count(note->ComputeDiatonicStep()) == 0) {
                        if (note->GetAccidental() != CNoteChunk::NoAccidental)
                            ++repeated;
                        else if (note->ComputeAlteration() != last->ComputeAlteration())
                            impure.emplace_back(note, last);
                        settled.insert(note->ComputeDiatonicStep());
                    }
                    for (const CNoteBaseChunk* each : notes)
                        if (const auto* written = dynamic_cast<const CNoteChunk*>(each);
                            written != nullptr && written->GetAccidental() != CNoteChunk::NoAccidental)
                            settled.insert(written->ComputeDiatonicStep());
                    last = note;
                }
            }
            if (impure.size() >= FewestLeaps && impure.size() > 2 * repeated)
                for (const auto& [note, before] : impure)
                    note->SetAccidentalWithUndo(transaction, CNoteChunk::AccidentalOf(before->ComputeAlteration()));
        }
    }

    static bool HasRaisedNoteBeside(const CVerticalEventChunk& event, const CNoteChunk& note)
    {
        const std::vector<CNoteBaseChunk*> notes = event.CollectNotes();
        return std::any_of(notes.begin(), notes.end(), [&](const CNoteBaseChunk* each) {
            const auto* other = dynamic_cast<const CNoteChunk*>(each);
            return other != nullptr && other != &note && event.GetAlterationAt(other->GetPosition(), &note) > 0;
        });
    }

    void JoinPianoStaves()
    {
        const int count = manager.GetNormalStaffCount();
        for (int number = 0; number + 1 < count; ++number) {
            CStaff &upper = *manager.GetNormalStaff(number), &lower = *manager.GetNormalStaff(number + 1);
            if (upper.GetInstrumentIndex() != PianoRight || lower.GetInstrumentIndex() != PianoLeft)
                continue;
            upper.SetPanWithUndo(transaction, UpperPianoPan);
            lower.SetPanWithUndo(transaction, LowerPianoPan);
            if (count == 2 && !AreDuet(upper, lower) && !AreChoir(upper, lower))
                SetPianoBrace(upper, lower);
        }
    }

    /// Two staves without a brace whose lower one never has a bass clef are those of two players.
    static bool AreDuet(const CStaff& upper, const CStaff& lower)
    {
        const auto isHigh = [](const CMeasure* measure) {
            return measure->GetStartClef() != nullptr && !IsBassClef(measure->GetStartClef()->GetKind());
        };
        return !upper.IsInGrandStaffWith(lower) &&
               std::all_of(lower.GetMeasures().begin(), lower.GetMeasures().end(), isHigh);
    }

    /// A square bracket joins a choir. Only words tell for sure that it is none of the strokes of a worn brace.
    static bool AreChoir(const CStaff& upper, const CStaff& lower)
    {
        const auto isSung = [](const CMeasure* measure) {
            const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
            return std::any_of(events.begin(), events.end(),
                               [](const CVerticalEventChunk* event) { return event->CountLyricLines() > 0; });
        };
        return AreInOneGroup(upper, lower, bracketing::Bracket) && !upper.IsInGrandStaffWith(lower) &&
               std::any_of(upper.GetMeasures().begin(), upper.GetMeasures().end(), isSung);
    }

    void SetPianoBrace(const CStaff& upper, const CStaff& lower)
    {
        const BracketGroup& brace = bracketing::Brace;
        for (const auto& staff : manager.GetStaves()) {
            int32_t flags = staff->GetBracketing() & ~(brace.all | bracketing::Bracket.all);
            if (staff->GetIndex() >= upper.GetIndex() && staff->GetIndex() <= lower.GetIndex())
                flags |= brace.member | (staff.get() == &upper ? brace.starts : staff.get() == &lower ? brace.ends : 0);
            staff->SetBracketingWithUndo(transaction, flags);
        }
    }

    void MoveContentTo(CStaff& source, CStaff& target)
    {
        const CSystemManager::UpdatePause pause(manager);
        for (CMeasure* measure : source.GetMeasures()) {
            CMeasure& other = *target.GetMeasure(measure->GetIndex());
            if (measure->IsVisible() && !other.IsVisible())
                measure->CopySettingsTo(transaction, other, true, false);
            measure->MoveAllChunksTo(other);
        }
        target.TakeSpanners(source);
        target.ChainSignatures();
    }

    CEditTransaction& transaction;
    CPart& part;
    CSystemManager& manager;
    std::vector<DoubtfulNumber> doubtfulNumbers;
    struct LooseTie
    {
        int32_t note; // its id
        bool isStart; // of the tie
        bool below;
    };
    std::vector<LooseTie> looseTies;
};

/// An sf means one note. But a mark sets the loudness up to the next one, so it takes that of the mark before it.
void KeepLoudnessBehindSforzati(const CStaff& staff)
{
    int32_t loudness = CNoteBaseChunk::DefaultVelocity;
    for (const CMeasure* measure : staff.GetMeasures()) {
        CMeasureChunk* found = nullptr;
        while ((found = measure->FindNextChunkByTag(found, tags::Dynamic)) != nullptr) {
            auto& mark = static_cast<CDynaSymbolChunk&>(*found);
            if (mark.IsSforzato())
                mark.SetVolume(loudness);
            loudness = mark.GetVolume();
        }
    }
}

} // namespace

std::vector<SectionEnd> FindSectionEnds(const CSystemManager& manager)
{
    std::vector<SectionEnd> sections;
    CSystem* first = manager.GetFirstSystem();
    CSystem *sectionStart = first, *movementStart = first; // All parts of a rondo lead back to its beginning.
    for (const auto& bar : manager.GetSystems()) {
        const CBarlineChunk& end = *bar->GetEndBarline();
        CSystem* next = bar->GetNextSystem();
        if (end.GetKind() <= CBarlineChunk::Single && next != nullptr) {
            if (BeginsKey(*next))
                sections.push_back({bar.get(), next});
            continue;
        }
        std::vector<CSystem*> upbeats = {next != nullptr ? next : first, sectionStart};
        if (movementStart != sectionStart)
            upbeats.push_back(movementStart);
        for (CSystem* upbeat : upbeats)
            if (upbeat != bar.get())
                sections.push_back({bar.get(), upbeat});
        if (end.GetKind() == CBarlineChunk::Final)
            movementStart = next;
        if (end.GetStartingEndings() == 0) // A second ending still belongs to the section.
            sectionStart = next;
    }
    return sections;
}

bool MayBeUpbeat(const CSystem& bar, int32_t length)
{
    const CTimeSignatureChunk* metre = bar.GetTimeSignature().get();
    const CSystem* before = bar.GetPrevSystem();
    const bool beginsSection = before == nullptr || (before->GetTimeSignature().get() != metre &&
                                                     before->GetEndBarline()->GetKind() > CBarlineChunk::Single);
    return beginsSection && metre != nullptr && length <= metre->GetMeasureLength() / 2;
}

bool CompletesUnseenUpbeat(const CSystem& bar)
{
    const auto endsSection = [](const CSystem& any) { return any.GetEndBarline()->GetKind() > CBarlineChunk::Single; };
    const CTimeSignatureChunk* metre = bar.GetTimeSignature().get();
    // Such as that between verse and refrain, before an upbeat: the music goes on in the same count.
    const auto isCutInTwo = [=](const CSystem& any) {
        const CSystem* next = any.GetNextSystem();
        return next != nullptr && any.GetContentLength() > 0 && next->GetContentLength() > 0 &&
               any.GetContentLength() + next->GetContentLength() == metre->GetMeasureLength();
    };
    const bool goesOnOverleaf = bar.GetNextSystem() == nullptr && !endsSection(bar);
    if (metre == nullptr || !metre->IsHidden() || !(goesOnOverleaf || endsSection(bar)))
        return false;
    const CSystem* earlier = goesOnOverleaf ? nullptr : bar.GetPrevSystem();
    for (; earlier != nullptr; earlier = earlier->GetPrevSystem())
        if (endsSection(*earlier) && !isCutInTwo(*earlier))
            return false;
    int32_t length = 0;
    int staves = 0;
    for (const auto& measure : bar.GetMeasures()) {
        if (!CanBeJudged(*measure) || measure->GetWholeMeasureRest() != nullptr)
            continue;
        if (staves++ > 0 && measure->GetContentLength() != length)
            return false;
        length = measure->GetContentLength();
    }
    const int32_t beat = metre->GetMeasureLength() / metre->GetSignature().numerator *
                         (HasCompoundTime(*bar.GetMeasures().front()) ? 3 : 1);
    return staves > 1 && length < metre->GetMeasureLength() && !(goesOnOverleaf && length % beat != 0);
}

void CPart::FinishRecognition(CProgressInterface& progress)
{
    CEditTransaction transaction(score->GetDocument(), nullptr);
    const EditLevel level(transaction, TextId{});
    PartFinisher finisher(transaction, *this);
    finisher.CleanUpAfterRecognition(progress);
    finisher.NameStaves();
    finisher.MergeAdjacentOssiaStaves();
    // Now it is known which staves are the hands of a piano. A voice that goes on in the other hand lacks no notes, so
    // this comes before the rhythm is repaired.
    if (ProgramSettings().GetBool(app_setting::RecognizeTuplets))
        AddTripletsOfBothHands(transaction, *systemManager);
    FillGapsBetweenHands(transaction, *systemManager, finisher.GetDoubtfulNumbers());
    finisher.UpdateVoicesFromFirstBar();
    systemManager->UpdateTiming();
    RepairRhythm(transaction, *systemManager, finisher.GetDoubtfulNumbers());
    // Notes with other lengths may belong to other voices, and ties keep to a voice.
    finisher.UpdateVoicesFromFirstBar();
    finisher.MakeSlursOfTiesOverRests();
    finisher.RepairTies();
    finisher.HoldWholeChords();
    // What is short or long by right is settled before the rest is doubted.
    finisher.EndUpbeatsWithTheirNotes();
    ReviewUnmarkedTriplets(transaction, *systemManager, finisher.GetDoubtfulNumbers());
    DoubtDoubleAccidentals(transaction, *systemManager);
    finisher.DoubtImpureOctaves();
    finisher.DoubtAccidentalsOfOtherHand();
    finisher.DoubtLoneGraceNotes();
    finisher.DoubtFarNotes();
    finisher.DoubtEmptyMeasures();
    finisher.DoubtNotesBehindMissedClefs();
    FillEndsOfVoices(transaction, *systemManager);
    DoubtSilentMeasures(*systemManager);
    finisher.EndLongBarsWithTheirNotes();
    DoubtHandsThatShareVoices(*systemManager);
    for (const auto& bar : systemManager->GetSystems()) {
        if (BeginsMovement(*bar))
            bar->StopAnnouncing(transaction);
    }
    UpdateStaffBracketing(transaction);
}

void CPart::ShareGrandStaffDynamics(CEditTransaction& transaction)
{
    // The copies go to another staff, and are hidden.
    for (const auto& staff : systemManager->GetStaves()) {
        for (const auto& spanner : staff->GetSpanners())
            if (const auto* change = dynamic_cast<CRelativeDynamicChunkData*>(spanner.get());
                change != nullptr && !change->IsHidden())
                ShareSpannerWithPartner(transaction, *change);
        for (const CMeasure* measure : staff->GetMeasures()) {
            const CMeasureChunk* mark = nullptr;
            while ((mark = measure->FindNextChunkByTag(mark, tags::Dynamic)) != nullptr) {
                if (!mark->IsHidden())
                    ShareDynamicWithPartner(transaction, static_cast<const CDynaSymbolChunk&>(*mark));
            }
        }
    }
    for (const auto& staff : systemManager->GetStaves())
        KeepLoudnessBehindSforzati(*staff);
}

} // namespace vx
