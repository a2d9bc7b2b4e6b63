/*
 * Puts notes and rests into a measure, changes their values and takes them out, then settles what
 * depends on them: stem sides, voices, beams, rests and spacing. An inserted note first gets a
 * voice, by replacing a rest or by making room, then its head and dots; only then is its stem side
 * chosen from its own voice and the others that sound meanwhile. What must survive an edit is
 * recorded before it and applied after it, so the order of the local objects matters. The edits
 * share one transaction and one palette. Deleting also leaves chord ids in the undo history, by
 * which a later insertion finds a beam to restore.
 */
#include "UI/ScoreView/Editing/NoteEdits.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/BeamsByHand.h"
#include "Score/Edits/CorrectedMeasure.h"
#include "Score/Edits/InvisibleTuplets.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/StemsBesideVoices.h"
#include "Score/Edits/TieSides.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/RestPlacement.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <set>
#include <vector>

namespace vx {

namespace {

/// Grace notes of a single voice point up, wherever they lie.
bool IsUsuallyDown(const CStemChunk& stem)
{
    const bool isGraceAlone = stem.GetVerticalEvent()->IsGrace() && stem.GetMeasure()->CountUsedVoices() == 1;
    return !isGraceAlone && CallsForStemDown(stem.GetBottomNotePosition());
}

/// Returns the chords that sound while this one does, from left to right, if they all belong to one other voice.
std::vector<CStemChunk*> FindChordsOfOtherOfTwo(const CDurationChunk& added)
{
    const std::vector<TimedVoice> chords = TimeVoices(*added.GetMeasure());
    // A chord that is missing from the timed list has no start or end to compare, so the loop
    // below then skips everything and the result is empty.
    const auto own =
        std::find_if(chords.begin(), chords.end(), [&](const TimedVoice& timed) { return timed.chunk == &added; });
    std::vector<CStemChunk*> others;
    for (const TimedVoice& timed : chords) {
        auto* other = dynamic_cast<CStemChunk*>(timed.chunk);
        if (own == chords.end() || other == nullptr || other->IsHidden() || other->GetVoice() == added.GetVoice() ||
            !timed.Overlaps(own->start, own->end))
            continue;
        // Two different foreign voices give no single opponent to turn away from. The empty result
        // makes the caller treat the chord as if nothing else sounded.
        if (!others.empty() && others.front()->GetVoice() != other->GetVoice())
            return {};
        others.push_back(other);
    }
    return others;
}

/// In a measure of several voices a new note has its stem on the same side as the next one of its voice, also where the
/// others pause. Returns nothing where the stem goes by the note's height: in a voice alone, and where the others pause
/// when the stems of its voice do so too.
std::optional<bool> PointsDownWithItsVoice(const CDurationChunk& added)
{
    std::vector<TimedVoice> chords = TimeVoices(*added.GetMeasure());
    const auto isUnseen = [&](const TimedVoice& timed) {
        return timed.chunk != &added && (!timed.chunk->HoldsNotes() || timed.chunk->IsHidden());
    };
    // Rests and hidden chords say nothing about stem sides, but the added one stays in the list
    // even if it is a rest or hidden. The search for it comes afterwards, because erasing
    // invalidates iterators.
    chords.erase(std::remove_if(chords.begin(), chords.end(), isUnseen), chords.end());
    const auto own =
        std::find_if(chords.begin(), chords.end(), [&](const TimedVoice& timed) { return timed.chunk == &added; });
    if (own == chords.end())
        return std::nullopt;
    const auto isAlone = [&](const TimedVoice& chord) {
        return std::none_of(chords.begin(), chords.end(), [&](const TimedVoice& other) {
            return other.chunk->GetVoice() != chord.chunk->GetVoice() && other.Overlaps(chord.start, chord.end);
        });
    };
    // Looks for the chord of the same voice that starts nearest in time and satisfies the
    // condition, and returns its stem side. Of two equally near ones the first in the list wins.
    // Values below a half note have no stem and cannot serve as a model.
    const auto find = [&](auto&& isWanted) {
        const TimedVoice* nearest = nullptr;
        for (const TimedVoice& timed : chords) {
            const bool isNearer =
                nearest == nullptr || std::abs(timed.start - own->start) < std::abs(nearest->start - own->start);
            if (timed.chunk != &added && timed.chunk->GetVoice() == added.GetVoice() && isNearer &&
                timed.chunk->GetDurationCode() >= duration::Half && isWanted(timed))
                nearest = &timed;
        }
        return nearest == nullptr ? std::nullopt : std::optional(nearest->chunk->IsStemDown());
    };
    if (!isAlone(*own))
        return find([](const TimedVoice&) { return true; });
    // Example: the voice points up beside others, but has a chord pointing down where it is alone.
    // Its lone stems evidently follow their height, so nothing is returned. If the lone chords
    // point up as well, the new one points up too.
    const std::optional<bool> besideOthers = find([&](const TimedVoice& timed) { return !isAlone(timed); });
    // Only whether such a chord exists counts here, not which side it has, hence the test for a
    // value.
    const bool goesByHeight = find([&](const TimedVoice& timed) {
                                  return isAlone(timed) && timed.chunk->IsStemDown() != besideOthers;
                              }).has_value();
    return goesByHeight ? std::nullopt : besideOthers;
}

/// So far apart, a voice has not crossed the other one: it lies there.
constexpr int32_t MostStepsToCross = 4;

// Gives the gap between the nearest notes of two chords, whichever is higher. With a at 10 to 12
// and b at 4 to 6 it is max(10 - 6, 4 - 12) = 4. Chords that share their edge note give 0, and
// ranges that overlap further give a negative number.
int32_t StepsApart(const CDurationChunk& a, const CDurationChunk& b)
{
    return std::max(a.GetBottomNotePosition() - b.GetTopNotePosition(),
                    b.GetBottomNotePosition() - a.GetTopNotePosition());
}

/// Two voices where they sing together: the one of a new chord, as far as it goes on to both sides without a gap, and
/// the other one meanwhile.
struct VoicesTogether
{
    bool isAlone = true;            ///< Nothing else of the own voice is there.
    int64_t height = 0;             ///< Above 0 when the own voice is the upper one most of the time.
    std::vector<CStemChunk*> own;   ///< Before the new chord, where both lie so near that they may cross,
    std::vector<CStemChunk*> other; ///< and what sounds meanwhile.
};

// Collects the unbroken run of the own voice that contains the new chord, then compares it with
// each chord of the other voice that overlaps it in time. This relies on the timed list running
// from left to right.
VoicesTogether FindVoicesAround(const CStemChunk& added, int otherVoice)
{
    std::vector<TimedVoice> own;
    std::vector<TimedVoice> others;
    int32_t end = 0;
    bool isReached = false;
    for (const TimedVoice& timed : TimeVoices(*added.GetMeasure())) {
        // A hidden chunk does not move the end of the run on, so a hidden rest counts as a gap,
        // while a visible rest bridges it.
        if (timed.chunk->IsHidden())
            continue;
        if (timed.chunk->GetVoice() == otherVoice && timed.chunk->HoldsNotes())
            others.push_back(timed);
        // Once the new chord has been reached, the first gap closes the run. As the end then stays
        // where it is, later chords are skipped too.
        if (timed.chunk->GetVoice() != added.GetVoice() || (isReached && timed.start > end + TimedVoice::Tolerance))
            continue;
        // A gap before the new chord discards what was collected so far. With chords at 0 to 4, 8
        // to 12 (the new one) and 12 to 16, the run starts at 8.
        if (timed.start > end + TimedVoice::Tolerance)
            own.clear();
        if (timed.chunk->HoldsNotes())
            own.push_back(timed);
        end = timed.end;
        isReached |= timed.chunk == &added;
    }
    VoicesTogether found;
    for (const TimedVoice& one : own) {
        for (const TimedVoice& other : others) {
            if (!one.Overlaps(other.start, other.end))
                continue;
            // Distance is weighted by the time both sound. Being 3 steps above for 4 units and 5
            // below for 2 gives 12 - 10 = 2, so the own voice counts as the upper one. Ranges that
            // touch or overlap add nothing.
            const int64_t together = std::min(one.end, other.end) - std::max(one.start, other.start);
            const bool isAbove = one.chunk->GetBottomNotePosition() > other.chunk->GetTopNotePosition();
            const int32_t steps = std::max(StepsApart(*one.chunk, *other.chunk), 0);
            found.height += (isAbove ? steps : -steps) * together;
            // The new chord has its share in the height, but it is no evidence that the voice had
            // company before.
            if (one.chunk == &added)
                continue;
            found.isAlone = false;
            // Chords further right keep their stems, and so do those too far from the other voice
            // to be crossing it.
            if (steps > MostStepsToCross || one.chunk->GetPosition() > added.GetPosition())
                continue;
            // A chord that overlaps several others is listed once for each of them. That does no
            // harm, since a stem already on the wanted side is skipped when stems are turned.
            found.own.push_back(static_cast<CStemChunk*>(one.chunk));
            found.other.push_back(static_cast<CStemChunk*>(other.chunk));
        }
    }
    return found;
}

// Turns the stems that are not yet on the wanted side, leaving out values without a stem. A beam
// turns as a whole, and only when all its stems are on the wrong side; one with stems on both
// sides stays as it is.
void TurnStems(CEditTransaction& transaction, const std::vector<CStemChunk*>& stems, bool down)
{
    for (CStemChunk* stem : stems) {
        if (stem->GetDurationCode() < duration::Half || stem->IsStemDown() == down)
            continue;
        if (!stem->HasBeam())
            stem->FlipStem(transaction);
        else if (const auto& beamed = stem->GetBeam()->GetStems(); std::all_of(
                     beamed.begin(), beamed.end(), [&](const auto* other) { return other->IsStemDown() != down; }))
            stem->GetBeam()->FlipWithUndo(transaction);
    }
}

/// Of two voices that meet, the lower one has its stems down, and all chords of the other one point up; or they would
/// cross. Where the voices themselves cross by a few steps each keeps its side. Returns whether the new chord or rest
/// is the lower one.
bool TurnOthersAway(CEditTransaction& transaction, const CDurationChunk& added, const std::vector<CStemChunk*>& others)
{
    // The list must not be empty. Its first chord, the leftmost, stands for the other voice in all
    // comparisons below.
    const CStemChunk& first = *others.front();
    const int32_t stepsApart = StepsApart(added, first);
    // Chords whose ranges overlap count as lower as well: with the other at 6 to 10, a new one at
    // 8 to 12 has its bottom note under the other's top note and is the lower one.
    const bool isLower = added.GetBottomNotePosition() <= first.GetTopNotePosition();
    const std::optional<bool> ownSide = PointsDownWithItsVoice(added);
    // Applies when the two start at different events or leave no gap between them: the side of the
    // own voice comes first, then the height.
    bool down = ownSide.value_or(isLower);
    if (stepsApart > 0 && first.GetVerticalEvent() == added.GetVerticalEvent()) {
        const auto* stem = dynamic_cast<const CStemChunk*>(&added);
        // A rest has no run to examine. The default values say that it is alone, so that its
        // height alone decides.
        const VoicesTogether both = stem == nullptr ? VoicesTogether() : FindVoicesAround(*stem, first.GetVoice());
        const bool isSecond = added.GetVoice() > first.GetVoice(); // As a rule the upper one is written first.
        const bool isMostlyLower = both.height == 0 ? isSecond : both.height < 0;
        // Height decides when there is no earlier relation of the voices to respect, or when the
        // gap is more than 4 steps. In between, a chord that lies 3 steps above the other still
        // points down if its voice is mostly the lower one.
        down = both.isAlone || stepsApart > MostStepsToCross ? isLower : isMostlyLower;
        if (ownSide && *ownSide != down && down == isMostlyLower) { // So far they seemed to lie the other way round.
            TurnStems(transaction, both.own, down);
            TurnStems(transaction, both.other, !down);
        }
    }
    TurnStems(transaction, others, !down);
    // A first chord within a mixed beam may not have turned, so its actual side is read back and
    // the new chord takes the opposite. Without a stem it has no side to read.
    return first.GetDurationCode() < duration::Half ? down : !first.IsStemDown();
}

/// Under the rest of another voice the right button only says that it is one. Returns whether it is the lower one, by
/// the nearest notes of that voice, or nothing where there is no such rest.
std::optional<bool> IsLowerBesideRest(const CStemChunk& added)
{
    const std::vector<CDurationChunk*> voices = added.GetVerticalEvent()->CollectVoices();
    const auto rest = std::find_if(voices.begin(), voices.end(), [](const CDurationChunk* chunk) {
        return chunk->tag == tags::Rest && !chunk->IsHidden();
    });
    if (rest == voices.end())
        return std::nullopt;
    const CDurationChunk* nearest = nullptr;
    // Searches from the rest to both sides for notes of its voice within this measure. The search
    // behind runs second and overwrites the first result, so a following note has precedence over
    // a preceding one.
    for (const bool behind : {false, true}) {
        const CDurationChunk* chunk = *rest;
        while (chunk != nullptr && !chunk->HoldsNotes())
            chunk = FindVoiceNeighbour(*chunk, chunk->GetVoice(), behind);
        if (chunk != nullptr && chunk->GetMeasure() == added.GetMeasure())
            nearest = chunk;
    }
    if (nearest == nullptr)
        return std::nullopt;
    return added.GetBottomNotePosition() <= nearest->GetTopNotePosition();
}

/// Gives it the usual length, or half of that for a grace note. Values without a stem get none.
void ResetStem(CEditTransaction& transaction, CStemChunk& stem, bool down)
{
    // The sign of the height carries the direction: negative is down, positive is up.
    stem.ChangeStemHeight(transaction, down ? -stem.GetUsualLength() : stem.GetUsualLength());
}

// Holds the ids of chords whose beam of two was broken up by a deletion. The set belongs to the
// undo history of the document, so it outlasts the edit that filled it.
std::set<int32_t>& ChordsWithoutPartner(const CDurationChunk& chord)
{
    return chord.GetMeasure()->GetScore().GetDocument().GetHistory().chordsWithoutPartner;
}

/// Whether the chord before or behind it had a beam with one that was in its place.
bool ReplacesPartner(const CStemChunk& stem)
{
    const std::set<int32_t>& waiting = ChordsWithoutPartner(stem);
    const auto waits = [&](bool behind) {
        const CDurationChunk* neighbour = FindVoiceNeighbour(stem, stem.GetVoice(), behind);
        return neighbour != nullptr && waiting.count(neighbour->GetId()) > 0;
    };
    // The emptiness test spares the search for neighbours in the usual case.
    return !waiting.empty() && (waits(false) || waits(true));
}

/// The buttons for the two ends of a beam take turns, so that pairs of notes are entered without choosing anew.
void BeamAsPaletteSays(CEditTransaction& transaction, CStemChunk& stem, PaletteManager& palette)
{
    // The branches exclude each other, so the command selected here takes effect with the next
    // note and not with this one.
    if (palette.IsActive(commands::PaletteBeamLeft)) {
        stem.JoinBeamPrevious(transaction);
        palette.SelectCommand(commands::PaletteBeamRight);
    }
    else if (palette.IsActive(commands::PaletteBeamRight)) {
        stem.JoinBeamNext(transaction);
        palette.SelectCommand(commands::PaletteBeamLeft);
    }
    else if (palette.IsActive(commands::PaletteBeamMiddle)) {
        stem.JoinBeamBoth(transaction);
    }
}

} // namespace

// What follows each edit

void AutoSpace(CEditTransaction& transaction, CSystem& bar)
{
    if (Palette().HasMode(editmode::AutoSpacing))
        SpaceEditedBar(transaction, bar, false);
}

// The groups are read here and not in RunAndSpace, because by then the edit may have altered the
// beams.
BeamingAfterEdit::BeamingAfterEdit(CMeasure& measure) : measure(measure), groupsByHand(FindGroupsByHand(measure)) {}

void BeamingAfterEdit::RunAndSpace(CEditTransaction& transaction) const
{
    // With a beam symbol chosen on the palette, regrouping would undo the beam that was just made
    // by it.
    const bool beamsByHand = FindActive(Palette(), symbols::Beams) != 0;
    if (Palette().HasMode(editmode::AutoBeaming) && !beamsByHand)
        RebeamAround(transaction, measure, groupsByHand);
    // Happens whatever modes are on. Spacing follows last, so that it works with the final beams
    // and rests.
    if (!measure.GetStaff().IsTablature())
        MoveRestsOffNotes(transaction, measure);
    if (Palette().HasMode(editmode::AutoSpacing))
        SpaceEditedBar(transaction, measure.GetSystem());
}

AutoRefill::AutoRefill(ScoreContext& context, bool changesBars)
{
    // Without automatic spacing the optional stays empty, and Run then does nothing.
    if (!Palette().HasMode(editmode::AutoSpacing))
        return;
    pages.emplace(context.GetTransaction(), context.GetActivePart());
    if (changesBars)
        pages->TakeTextsOut();
    context.KeepInStep();
}

void AutoRefill::Run()
{
    if (pages)
        pages->Run();
}

NoteEdits::NoteEdits(ScoreContext& context)
    : context(context), transaction(context.GetTransaction()), palette(Palette())
{}

// Putting in

void NoteEdits::AddHead(CStemChunk& stem, int32_t position)
{
    // A position holds one head at most; a second request for the same one changes nothing and
    // plays nothing.
    if (stem.FindNoteAt(position) != nullptr)
        return;
    const EditLevel step(transaction, undo::AddNotehead);
    // Taken before the new head goes in, since that changes which notes are the outer ones of the
    // chord; the ties are renewed right after it.
    const TieSides ties(stem);
    CNoteChunk& note = InsertNote(transaction, stem, position);
    ties.Renew(transaction);
    // Only a new outermost note can change how far the beam must stay away. The comparison comes
    // after the insertion, so the top and bottom already include the new note.
    if (stem.HasBeam() && (position == stem.GetTopNotePosition() || position == stem.GetBottomNotePosition()))
        stem.GetBeam()->FitToStems(transaction);
    if (const uint8_t kind = GetActiveHeadKind(palette); kind != 0)
        note.SetHeadKindWithUndo(transaction, kind);
    AutoSpace(transaction, stem.GetMeasure()->GetSystem());
    context.PlayPreview(note);
}

void NoteEdits::InsertNoteInto(CVerticalEventChunk& event, NoteValue value, int32_t position, bool reverseStem)
{
    const BeamingAfterEdit beams(*event.GetMeasure());
    const EditLevel step(transaction, undo::InsertStem);
    LayoutRenewal signs(event.GetMeasure()->GetStaff().GetPart());
    const int32_t length = DurationLength(value.code, value.dots);
    // A hidden note does not take the place of a rest; room is made for it instead.
    CRestChunk* rest = context.IsHiddenMode() ? nullptr : FindRestForNote(event, position, reverseStem);
    // This and the list of pausing voices describe the state before the insertion. Both are needed
    // further down, when making room may have removed the hidden rests and mended the bar.
    const bool wasMarked = event.GetMeasure()->HasDurationError();
    std::vector<int> pausing;
    for (const CDurationChunk* chunk : event.CollectVoices()) {
        if (IsHiddenRest(*chunk))
            pausing.push_back(chunk->GetVoice());
    }
    const int voice = rest != nullptr ? TakePlaceOf(transaction, *rest, length)
                                      : MakeRoomFor(transaction, event, {length, position, !context.IsHiddenMode()});
    // A negative voice means that there is no place for the note, and no chord is inserted.
    if (voice < 0)
        return;
    CStemChunk& stem = *GetOrInsertStem(transaction, event, voice, value.code);
    stem.HideWithUndo(transaction, context.IsHiddenMode());
    AddHead(stem, position);
    stem.ChangeDots(transaction, value.dots, false);

    const std::optional<bool> isLowerBesideRest = reverseStem ? IsLowerBesideRest(stem) : std::nullopt;
    // The button and the reversed mode cancel each other out: with both on, the stem goes to its
    // usual side. Beside a rest the button has already been used to tell the voices apart and
    // reverses nothing.
    const bool isReversed = !isLowerBesideRest && reverseStem != palette.HasMode(editmode::StemsReversed);
    // A deliberately reversed stem leaves the other voice alone. The empty list leads to the
    // simple choice below, where usually down and reversed gives up.
    const auto others = isReversed ? std::vector<CStemChunk*>() : FindChordsOfOtherOfTwo(stem);
    // The order of precedence is the rest of the other voice, then the stems of the own voice,
    // then the height of the note.
    const bool usualSide = isLowerBesideRest.value_or(PointsDownWithItsVoice(stem).value_or(IsUsuallyDown(stem)));
    const bool down = others.empty() ? usualSide != isReversed : TurnOthersAway(transaction, stem, others);
    ResetStem(transaction, stem, down);
    event.GetMeasure()->UpdateVoices(transaction);
    SettleCorrectedMeasure(transaction, *event.GetMeasure());
    FitInvisibleTuplets(transaction, stem);
    // What is written again joins its beam again.
    const bool fillsPause = std::count(pausing.begin(), pausing.end(), voice) > 0 || stem.GetTuplet(0) != nullptr;
    const bool fillsBar = wasMarked && !event.GetMeasure()->HasDurationError();
    // A note that fills a pause, lies in a tuplet or completes a marked bar joins the beam of its
    // beat. One that took the place of a visible rest is only fitted into the beams around it.
    if (rest == nullptr && (fillsPause || fillsBar))
        JoinBeamOfBeat(transaction, stem, fillsPause || ReplacesPartner(stem));
    else
        FitIntoBeams(transaction, stem);
    // Comes after the automatic fitting, so that the beam chosen by the user prevails.
    BeamAsPaletteSays(transaction, stem, palette);
    beams.RunAndSpace(transaction);
    signs.RunNearby(transaction);
}

void NoteEdits::InsertRestInto(CVerticalEventChunk& event, NoteValue value, int32_t position, int tablatureVoice)
{
    CMeasure& measure = *event.GetMeasure();
    const BeamingAfterEdit beams(measure);
    const bool onTablature = measure.GetStaff().IsTablature();
    const EditLevel step(transaction, undo::InsertRestAgain);
    const NewChord added = {DurationLength(value.code, value.dots), position, !context.IsHiddenMode()};
    // On tablature the caller names the voice and no room is made; if the voice is occupied at
    // this event, the edit ends without a rest.
    const int voice = onTablature ? tablatureVoice : MakeRoomFor(transaction, event, added);
    if (voice < 0 || !event.IsVoiceFree(voice))
        return;
    CRestChunk& rest = *InsertRest(transaction, event, voice, value.code);
    rest.ChangeDots(transaction, value.dots, false);
    rest.HideWithUndo(transaction, context.IsHiddenMode());
    // A rest that is alone keeps its default height; only beside other voices does it take the
    // height that was asked for.
    if (event.CountVoices() > 1)
        rest.SetRestPositionWithUndo(transaction, position);
    // Stems, voices, tuplets and beams are not adjusted for a rest on tablature, only the spacing.
    if (onTablature)
        return AutoSpace(transaction, measure.GetSystem());
    const auto others = rest.IsHidden() ? std::vector<CStemChunk*>() : FindChordsOfOtherOfTwo(rest);
    // A chord that began earlier and still sounds is not turned by a rest; only one that starts
    // together with it is.
    if (!others.empty() && others.front()->GetVerticalEvent() == &event)
        TurnOthersAway(transaction, rest, others);
    measure.UpdateVoices(transaction);
    FitInvisibleTuplets(transaction, rest);
    beams.RunAndSpace(transaction);
}

void NoteEdits::AddTabNote(CTabulatureStemChunk& stem, int32_t position)
{
    // Strings lie two steps apart and count from 0 at the bottom. A position 5 steps above the
    // bottom line gives 5 / 2 = 2. Division cuts towards zero, so one step below the line still
    // means string 0.
    const int string = (StepOf(position) - StepOf(stem.GetMeasure()->GetBottomLinePosition())) / 2;
    if (string < 0 || string >= stem.GetMeasure()->GetLineCount())
        return;
    // An occupied string gets no second note; its present fret is typed anew.
    if (CTabulatureNoteChunk* present = stem.FindNoteOnString(string))
        return context.GetTyping().StartFret(*present, true);
    const EditLevel step(transaction, undo::AddNotehead);
    CTabulatureNoteChunk& note = InsertTabNote(transaction, stem, string);
    AutoSpace(transaction, stem.GetMeasure()->GetSystem());
    context.GetTyping().StartFret(note, true);
    context.PlayPreview(note);
}

void NoteEdits::InsertTabNoteInto(CVerticalEventChunk& event, NoteValue value, int32_t position, int voice)
{
    const BeamingAfterEdit beams(*event.GetMeasure());
    const EditLevel step(transaction, undo::InsertStem);
    CDurationChunk* present = event.GetVoiceChunk(voice);
    const bool hasChord = present != nullptr && present->tag == tags::TabulatureStem;
    // Anything but a chord, such as a rest, must leave the voice before a chord can take its
    // place.
    if (present != nullptr && !hasChord)
        present->DeleteWithUndo(transaction);
    CTabulatureStemChunk& stem = *GetOrInsertTabStem(transaction, event, voice, value.code);
    AddTabNote(stem, position);
    // A chord that was there already keeps its dots and its beam and only gains a note.
    if (!hasChord) {
        stem.ChangeDots(transaction, value.dots, false);
        FitIntoBeams(transaction, stem);
    }
    beams.RunAndSpace(transaction);
}

// Changing

void NoteEdits::ChangeDots(CDurationChunk& chunk, int delta)
{
    const BeamingAfterEdit beams(*chunk.GetMeasure());
    const EditLevel step(transaction, undo::ChangeNumberOfDots);
    ChangeValueWithUndo(transaction, chunk, chunk.GetDurationCode(), chunk.GetDots() + delta);
    beams.RunAndSpace(transaction);
}

void NoteEdits::ChangeWrittenValue(CDurationChunk& stemOrRest, NoteValue value)
{
    const BeamingAfterEdit beams(*stemOrRest.GetMeasure());
    // Must be read before the value changes. A whole note that becomes a half note has no earlier
    // stem to keep, so it gets one by the middle of the chord.
    const bool hadStem = stemOrRest.GetDurationCode() >= duration::Half;
    ChangeValueWithUndo(transaction, stemOrRest, value.code, value.dots);
    if (auto* stem = dynamic_cast<CStemChunk*>(&stemOrRest)) {
        FitIntoBeams(transaction, *stem);
        if (!hadStem)
            ResetStem(transaction, *stem, CallsForStemDown(stem->GetMiddle()));
    }
    stemOrRest.GetMeasure()->UpdateVoices(transaction);
    beams.RunAndSpace(transaction);
}

void NoteEdits::ChangeRestValue(CRestChunk& rest, NoteValue value)
{
    const BeamingAfterEdit beams(*rest.GetMeasure());
    const EditLevel step(transaction, undo::ChangeRest);
    ChangeValueWithUndo(transaction, rest, value.code, value.dots);
    // The flag is passed on either way, so the rest follows the current hidden mode even if it was
    // different before.
    rest.HideWithUndo(transaction, context.IsHiddenMode());
    rest.GetMeasure()->UpdateVoices(transaction);
    beams.RunAndSpace(transaction);
}

/// The other voices keep their notes, so the small one goes before them.
static void MakeSmall(CEditTransaction& transaction, CStemChunk& stem, CVerticalEventChunk::Grace kind)
{
    CVerticalEventChunk* event = stem.GetVerticalEvent();
    const CMeasure& measure = *event->GetMeasure();
    if (event->CountVoices() > 1) {
        const CVerticalEventChunk* previous = event->PrevVerticalEvent(true, false);
        const int32_t middle = ((previous == nullptr ? 0 : previous->GetPosition()) + event->GetPosition()) / 2;
        const int32_t smallHead = measure.GetLayoutClearance() * 2 / 3;
        // The small note goes two thirds of the clearance to the left, but not past halfway to the
        // previous event. At 300 with a clearance of 30, a previous event at 280 gives max(280,
        // 290) = 290, and one at 200 gives 280.
        event = &event->MoveToOwnEvent(transaction, stem, std::max(event->GetPosition() - smallHead, middle));
    }
    event->SetGraceWithUndo(transaction, kind);
    // The grace kind is set first, because the usual length depends on it. A side that points down
    // is kept only where other voices are in use.
    ResetStem(transaction, stem, stem.IsStemDown() && measure.CountUsedVoices() > 1);
}

void NoteEdits::ChangeNoteValue(CStemChunk& stem, NoteValue value, int32_t position, bool onlyFlip)
{
    const BeamingAfterEdit beams(*stem.GetMeasure());
    // A mere flip leaves values, voices and beams alone, so the regrouping prepared above is not
    // run.
    if (onlyFlip) {
        const EditLevel step(transaction, undo::FlipSelectedStems);
        LayoutRenewal renewal(stem.GetMeasure()->GetStaff().GetPart());
        stem.FlipStem(transaction);
        return renewal.RunNearby(transaction);
    }
    // The dots are not compared: a click beside the heads with the same basic value adds a head
    // and keeps the dots. A click on a present head goes on and changes the value.
    if (value.code == stem.GetDurationCode() && stem.FindNoteAt(position) == nullptr)
        return AddHead(stem, position);

    const EditLevel step(transaction, undo::ChangeNote);
    const bool hadStem = stem.GetDurationCode() >= duration::Half;
    ChangeValueWithUndo(transaction, stem, value.code, value.dots);
    stem.HideWithUndo(transaction, context.IsHiddenMode());
    if (!hadStem)
        ResetStem(transaction, stem, CallsForStemDown(position));
    // A chord that is a grace note already keeps its kind and its place.
    if (const auto grace = GetActiveGraceKind(palette);
        grace != CVerticalEventChunk::NoGrace && !stem.GetVerticalEvent()->IsGrace())
        MakeSmall(transaction, stem, grace);
    stem.GetMeasure()->UpdateVoices(transaction);
    FitIntoBeams(transaction, stem);
    BeamAsPaletteSays(transaction, stem, palette);
    beams.RunAndSpace(transaction);
}

void NoteEdits::ChangeTablatureValue(CTabulatureStemChunk& stem, NoteValue value)
{
    const BeamingAfterEdit beams(*stem.GetMeasure());
    // An unchanged value ends here, before a step for undo is opened.
    if (value.code == stem.GetDurationCode() && value.dots == stem.GetDots())
        return;
    const EditLevel step(transaction, undo::ChangeNote);
    stem.SetDurationCodeWithUndo(transaction, value.code);
    stem.ChangeDots(transaction, value.dots, false);
    FitIntoBeams(transaction, stem);
    beams.RunAndSpace(transaction);
}

// Taking out

void NoteEdits::Delete(CDurationChunk& chordOrRest)
{
    const EditLevel step(transaction, chordOrRest.tag == tags::Rest ? undo::DeleteRest : undo::DeleteNote);
    // Fetched first, since the chord or rest must not be asked for it once it is deleted.
    CMeasure& measure = *chordOrRest.GetMeasure();
    const BeamingAfterEdit beams(measure);
    // An accidental also applies to later notes of the same bar, so removing its note could change
    // how they sound. The pitches are recorded now and the accidentals written after the deletion.
    const KeptPitches pitches(measure.GetSystem());
    const StemsBesideVoices stems(measure);
    // A beam cannot stay with a single stem. Both ids are remembered while the beam still exists;
    // the chord that remains is recognised by its id when a new neighbour is inserted, which may
    // then share a beam with it again.
    if (chordOrRest.HasBeam() && chordOrRest.GetBeam()->GetStems().size() == 2) {
        for (const CDurationChunk* chord : chordOrRest.GetBeam()->GetStems())
            ChordsWithoutPartner(chordOrRest).insert(chord->GetId());
    }
    DeleteFromVoices(transaction, measure, {&chordOrRest});
    pitches.WriteAccidentals(transaction);
    if (!measure.GetStaff().IsTablature())
        measure.UpdateVoices(transaction);
    // Compares with the state recorded before the deletion, so it has to follow the removal and
    // the update of the voices.
    stems.TurnBackWhenAlone(transaction);
    beams.RunAndSpace(transaction);
}

} // namespace vx
