/*
 * Applies one edit to all matching elements of a score, part, staff, bar or measure, with every
 * change going through one transaction. The constructors turn the chosen range into a list of
 * measures and a list of staves, and the methods walk these: spanners are found through the
 * staves, everything else through the measures. A pass over a single bar or measure lists no
 * staves, so edits of spanners do nothing there. Edits of the selection mostly work in stages:
 * they gather or remember what is there, change it, and then settle voices, accidentals, slurs or
 * spanners, which need the finished notes.
 */
#include "Score/Edits/ScorePass.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/NoteValueCodes.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/CorrectedMeasure.h"
#include "Score/Edits/FormerLines.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/MeasureStructureEdits.h"
#include "Score/Edits/SlursOverSplitChords.h"
#include "Score/Edits/TupletVoices.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <string>
#include <type_traits>
#include <utility>

namespace vx {

namespace {

using Event = CVerticalEventChunk;

/// Returns the elements of a measure, the voices of its events, or their arpeggios: whichever the class is.
template <class Element>
std::vector<Element*> Collect(const CMeasure& measure)
{
    // The pointers are gathered before the caller edits anything, so an edit can take its element
    // out of the measure without disturbing the walk.
    std::vector<Element*> found;
    const auto add = [&](CChunk* chunk) {
        if (auto* element = dynamic_cast<Element*>(chunk))
            found.push_back(element);
    };
    // Decided at compile time: classes of measure chunks are looked up in the measure itself,
    // others inside its events.
    if constexpr (std::is_base_of_v<CMeasureChunk, Element>) {
        for (const auto& chunk : measure.GetChunks())
            add(chunk.get());
    }
    else {
        for (const Event* event : measure.CollectVerticalEvents()) {
            for (CDurationChunk* voice : event->CollectVoices())
                add(voice);
            // An event without an arpeggio may give null here; the cast of null is null, so it is
            // skipped.
            add(event->GetArpeggio());
        }
    }
    return found;
}

/// Draws values toward the middle between the least and the greatest of them.
template <class Element, class Get, class Set>
bool Smooth(const std::vector<Element*>& elements, double share, Get get, Set set)
{
    // A share of 0 would change nothing and 1 would make all values equal; neither is carried out,
    // nor is anything outside that range.
    if (share <= 0 || share >= 1 || elements.empty())
        return false;
    const auto [least, greatest] = std::minmax_element(
        elements.begin(), elements.end(), [&](const Element* a, const Element* b) { return get(*a) < get(*b); });
    // This is the middle of the two extremes, not the average of all. Values 60, 70 and 100 have
    // the middle 80, and a share of 0.5 turns them into 70, 75 and 90.
    const int32_t middle = (get(**least) + get(**greatest)) / 2;
    bool changed = false;
    for (Element* element : elements) {
        // A step that rounds to 0 is neither written nor reported: a value 1 away from the middle
        // stays put at a share of 0.4.
        const auto change = static_cast<int32_t>(std::lround((middle - get(*element)) * share));
        if (change != 0)
            set(*element, get(*element) + change);
        changed |= change != 0;
    }
    return changed;
}

/// A further tuplet would make it too short.
bool IsExactlyFull(const CMeasure& measure)
{
    // A measure with a duration error and a measure of an ossia do not count as full, whatever
    // their length, so tuplets can still be made in them.
    return !measure.HasDurationError() && !measure.GetStaff().IsOssia() &&
           measure.GetContentLength() == measure.GetMeasureLength();
}

// Looks at the chunks from first up to, but not including, end. PartOfGroup means that they share
// a beam which also reaches beyond them; a value not listed accepts any beaming.
bool IsBeamed(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end, ScorePass::BeamedAs wanted)
{
    switch (wanted) {
    case ScorePass::BeamedAs::OneGroup:
        return IsWholeBeam(chunks, first, end);
    case ScorePass::BeamedAs::PartOfGroup:
        return CommonBeam(chunks, first, end) != nullptr && !IsWholeBeam(chunks, first, end);
    case ScorePass::BeamedAs::NotBeamed:
        return !AnyBeamed(chunks, first, end);
    default:
        return true;
    }
}

/// Where notes were put into other voices of a measure that has only one at a time, hidden rests stand for them in
/// theirs. Without these, all notes are free to come together again.
void DropStandIns(CEditTransaction& transaction, const CMeasure& measure)
{
    // Nothing is deleted until all events have been looked at, so each early return leaves the
    // measure untouched.
    std::vector<CDurationChunk*> standIns;
    for (const Event* event : measure.CollectVerticalEvents()) {
        std::vector<CDurationChunk*> chunks = event->CollectVoices();
        const auto isShown = [](const CDurationChunk* chunk) { return chunk->HoldsNotes() || !chunk->IsHidden(); };
        // Shown chunks move to the front, hidden rests behind them. Two shown chunks in one event
        // mean that the measure really has several voices, and then all its rests stay.
        const auto rests = std::stable_partition(chunks.begin(), chunks.end(), isShown);
        if (std::distance(chunks.begin(), rests) > 1)
            return;
        // An event with nothing shown, or with no hidden rest, proves nothing either way.
        if (rests == chunks.begin() || rests == chunks.end())
            continue;
        const CDurationChunk& shown = *chunks.front();
        // A hidden quarter rest beside a quarter note stands for it. A hidden half rest there does
        // not, nor does one in a tuplet, and a single such rest keeps all the others too.
        const bool allStandForIt = std::all_of(rests, chunks.end(), [&](const CDurationChunk* rest) {
            return rest->GetLength(true) == shown.GetLength(true) && rest->GetTuplet(0) == nullptr;
        });
        if (!allStandForIt)
            return;
        standIns.insert(standIns.end(), rests, chunks.end());
    }
    for (CDurationChunk* rest : standIns)
        rest->DeleteWithUndo(transaction);
}

/// Returns true when all of them had one and the same beam.
bool Unbeam(CEditTransaction& transaction, const std::vector<CDurationChunk*>& stems)
{
    // Must be found out before the loop below takes the stems off their beams. Rebeam uses the
    // answer to tell removing a beam from making one.
    const bool sharedOne = std::all_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        return stem->HasBeam() && stem->GetBeam() == stems.front()->GetBeam();
    });
    for (CDurationChunk* stem : stems) {
        if (stem->HasBeam())
            stem->GetBeam()->DeassociateWithUndo(transaction, *stem);
    }
    return sharedOne;
}

/// Joins selected neighbours of each voice. A longer chord between them ends the beam, as does one that is not
/// selected. Grace notes get beams of their own.
void BeamByVoice(CEditTransaction& transaction, CStaff& staff, const std::vector<CDurationChunk*>& chords)
{
    using Group = std::vector<CDurationChunk*>;
    // The runs are all found first and the beams made afterwards.
    std::vector<Group> groups;
    std::map<std::pair<int, bool>, Group> open; // by the voice, and whether it is of grace notes
    // A run of one chord gets no beam. The group is emptied in place, ready for the next run of
    // its voice.
    const auto close = [&](Group& group) {
        if (group.size() > 1)
            groups.push_back(group);
        group.clear();
    };
    for (CDurationChunk* chord : chords) {
        const bool isGrace = chord->GetVerticalEvent()->IsGrace();
        Group& group = open[{chord->GetVoice(), isGrace}];
        // A full-size chord ends the grace notes before it, but grace notes do not end a full-size
        // run, so its beam can pass over them. The reference to the group stays valid although
        // this lookup may add an entry to the map.
        if (!isGrace)
            close(open[{chord->GetVoice(), true}]);
        // Codes grow as the values get shorter. With eighth, eighth, quarter, eighth, eighth all
        // selected, the quarter closes the first pair and two beams result.
        if (chord->IsSelected() && chord->GetDurationCode() >= duration::Eighth)
            group.push_back(chord);
        else
            close(group);
    }
    // Runs that last to the end of the staff have not been closed yet.
    for (auto& [voice, group] : open)
        close(group);
    for (const Group& group : groups) {
        CBeamChunkData& beam = CreateBeam(transaction, staff);
        for (CDurationChunk* chord : group)
            beam.AssociateWithUndo(transaction, *chord);
        // Fitted once, when all its stems belong to it.
        beam.FitToStems(transaction);
    }
}

} // namespace

// What it reaches

ScorePass::ScorePass(CEditTransaction& transaction, const CScore& score) : transaction(transaction)
{
    // Each part gets a pass of its own, and the lists of these are joined in the order of the
    // parts.
    for (const auto& part : score.GetParts()) {
        const ScorePass ofPart(transaction, *part);
        measures.insert(measures.end(), ofPart.measures.begin(), ofPart.measures.end());
        staves.insert(staves.end(), ofPart.staves.begin(), ofPart.staves.end());
    }
}

ScorePass::ScorePass(CEditTransaction& transaction, const CPart& part) : transaction(transaction)
{
    // Measures are listed staff by staff: all those of the first staff, then all those of the
    // next.
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        measures.insert(measures.end(), staff->GetMeasures().begin(), staff->GetMeasures().end());
        staves.push_back(staff.get());
    }
}

// The list holds pointers through which staves are changed, so the staff is fetched from its
// manager by index instead of using the const reference.
ScorePass::ScorePass(CEditTransaction& transaction, const CStaff& staff)
    : transaction(transaction), measures(staff.GetMeasures()), staves{staff.GetManager().GetStaff(staff.GetIndex())}
{}

// The staves stay empty, as a spanner may reach beyond the bar.
ScorePass::ScorePass(CEditTransaction& transaction, const CSystem& bar) : transaction(transaction)
{
    for (const auto& measure : bar.GetMeasures())
        measures.push_back(measure.get());
}

ScorePass::ScorePass(CEditTransaction& transaction, CMeasure& measure) : transaction(transaction), measures{&measure} {}

/// The one walk of all passes. The edit may delete the element that it gets, but no other of that class.
template <class Element, class Edit>
void ScorePass::ForEach(Edit edit)
{
    // The pause lasts for the whole walk. A pass without measures has no score to ask for and
    // gives null.
    const ScoreUpdates::Pause pause(measures.empty() ? nullptr : measures.front()->FindScore());
    // Spanners are kept by their staff, so one that crosses several measures is still edited once.
    if constexpr (std::is_base_of_v<CLongChunkData, Element>) {
        for (const CStaff* staff : staves) {
            for (const auto& spanner : staff->GetSpanners()) {
                if (auto* element = dynamic_cast<Element*>(spanner.get()))
                    edit(*element);
            }
        }
    }
    else {
        for (const CMeasure* measure : measures) {
            // Gathered afresh for each measure, so what an edit adds to the measure at hand is not
            // visited, while additions to a later one are.
            for (Element* element : Collect<Element>(*measure))
                edit(*element);
        }
    }
}

void ScorePass::UpdateVoices()
{
    for (CMeasure* measure : measures) {
        if (measure->HasSelection(0))
            measure->UpdateVoices(transaction);
    }
}

// Properties

void ScorePass::ApplyAccelerandoProperties(int32_t begin, int32_t end, int32_t kind)
{
    ForEach<CAccelerandoChunkData>([&](auto& line) {
        if (line.GetKind() == kind)
            line.ChangeValuesWithUndo(transaction, begin, end);
    });
}

void ScorePass::ApplyDynamicChangeProperties(RecordTag tag, int32_t beginPermill, int32_t endPermill, int32_t kind)
{
    // The tag and the kind must both agree.
    ForEach<CRelativeDynamicChunkData>([&](auto& change) {
        if (change.tag == tag && change.GetKind() == kind)
            change.ChangePermillsWithUndo(transaction, beginPermill, endPermill);
    });
}

void ScorePass::ApplyDynamicSymbolProperties(int32_t volume, int32_t kind)
{
    ForEach<CDynaSymbolChunk>([&](auto& mark) {
        if (mark.GetKind() == kind)
            mark.SetVolumeWithUndo(transaction, volume);
    });
}

void ScorePass::ApplySlurProperties(int percent, bool on)
{
    ForEach<CSlurChunkData>([&](auto& slur) { slur.ChangeSlurProperties(transaction, percent, on); });
}

void ScorePass::ApplyTempoProperties(int32_t quartersPerMinute, const CTempoSymbolChunk& model)
{
    ForEach<CTempoSymbolChunk>([&](auto& word) {
        if (word.GetKind() == model.GetKind() && word.GetName() == model.GetName())
            word.SetTempoValueWithUndo(transaction, quartersPerMinute);
    });
}

void ScorePass::ApplyTrillProperties(uint16_t notesInQuarter)
{
    ForEach<CTrillChunkData>([&](auto& trill) { trill.ChangeTrillSpeed(transaction, notesInQuarter); });
}

void ScorePass::SetArpeggioSpread(uint8_t spread)
{
    ForEach<CArpeggioChunk>([&](auto& arpeggio) { arpeggio.SetSpreadWithUndo(transaction, spread); });
}

void ScorePass::SetDurationParam(int param, int32_t value, bool ofStems, bool ofRests)
{
    ForEach<CDurationChunk>([&](auto& chunk) {
        if ((ofStems && chunk.tag == tags::Stem) || (ofRests && chunk.tag == tags::Rest))
            chunk.SetParamWithUndo(transaction, param, value);
    });
}

void ScorePass::SetSimilarNoteHeads(const CNoteChunk* model, uint8_t kind)
{
    ForEach<Event>([&](auto& event) { event.SetHeadKindOfMatching(transaction, model, kind); });
}

// Tuplets

void ScorePass::RenameTuplets(int actual, int normal, const CString& text)
{
    // Tuplets are matched by their ratio, which is written back unchanged, so the text is what
    // differs afterwards.
    ForEach<CTupletChunkData>([&](auto& tuplet) {
        if (tuplet.GetActualCount() == actual && tuplet.GetNormalCount() == normal)
            tuplet.ChangeTupletData(transaction, actual, normal, text);
    });
}

void ScorePass::ApplyTupletPattern(const CString& pattern, int actual, int normal, const CString& text,
                                   BeamedAs beaming, bool below)
{
    const std::string wanted = static_cast<const char*>(pattern);
    // Each note value takes two characters, so a pattern of six describes three chords.
    const size_t count = wanted.size() / 2;
    for (CMeasure* measure : measures) {
        if (IsExactlyFull(*measure))
            continue;
        std::vector<CDurationChunk*> chunks;
        CString codes;
        // Only voice 0 is searched. Chunks and codes grow together, so chunk i has its code at the
        // characters 2i and 2i + 1.
        for (const Event* event : measure->CollectVerticalEvents()) {
            if (CDurationChunk* chunk = event->GetVoiceChunk(0)) {
                chunks.push_back(chunk);
                AppendNoteValueCode(codes, *chunk);
            }
        }
        const std::string written = codes.ToStdString();
        // An empty pattern would match everywhere, hence the test of count. The other bound keeps
        // the last chord of a match within the list.
        for (size_t first = 0; count > 0 && first + count <= chunks.size(); ++first) {
            // Comparing from 2 * first keeps to whole codes: three chords from index 1 are the
            // characters 2 to 7.
            if (written.compare(2 * first, wanted.size(), wanted) != 0 || chunks[first]->GetTuplet(0) != nullptr ||
                !IsBeamed(chunks, first, first + count, beaming))
                continue;
            // Made before the tuplet exists, because creating it affects the times that Restore
            // brings back below.
            TimesBesideTuplet others(*measure);
            // The range is one position wider at both ends, so chords at 100 and 300 are enclosed
            // by 99 and 301.
            CTupletChunkData& tuplet = CreateTuplet(transaction, {measure, chunks[first]->GetPosition() - 1},
                                                    {measure, chunks[first + count - 1]->GetPosition() + 1});
            tuplet.ChangeTupletData(transaction, actual, normal, text);
            if (!measure->GetStaff().IsTablature())
                tuplet.PlaceBracket(transaction, below);
            LeaveOtherRhythmsAlone(transaction, tuplet, 0);
            others.Restore(transaction);
            // With the step of the loop, the search goes on behind the new tuplet: a match of
            // three at 0 continues at 3, so matches never overlap.
            first += count - 1;
        }
    }
}

void ScorePass::HideTupletsFrom(CEditTransaction& transaction, CTupletChunkData& first, bool hide)
{
    // Counts bars in a row without such a tuplet and goes back to 0 at each one found. With
    // tuplets in bars 1 and 4 only, the walk ends after bar 3 and bar 4 keeps its state.
    int barsWithout = 0;
    for (const CMeasure* measure = first.GetStartMarker()->GetMeasure(); measure != nullptr && barsWithout < 2;
         measure = measure->GetNextSystemMeasure()) {
        ++barsWithout;
        for (const CLongChunkEnd* marker : Collect<CLongChunkEnd>(*measure)) {
            auto* tuplet = dynamic_cast<CTupletChunkData*>(marker->GetData());
            // Only the start marker counts, so a tuplet is handled once, in the bar where it
            // begins. The last test spares those before the first one in its own bar; the first
            // one itself passes.
            if (tuplet == nullptr || tuplet->GetStartMarker() != marker ||
                tuplet->GetActualCount() != first.GetActualCount() ||
                tuplet->GetNormalCount() != first.GetNormalCount() ||
                marker->GetBarPositionKey() < first.GetStartMarker()->GetBarPositionKey())
                continue;
            tuplet->HideWithUndo(transaction, hide);
            barsWithout = 0;
        }
    }
}

// How it is played

bool ScorePass::RemoveRubatos()
{
    bool changed = false;
    // The deletion is always carried out, as |= does not stop at an earlier true the way || would.
    ForEach<CTempoRubatoChunk>([&](auto& rubato) { changed |= rubato.DeleteWithUndo(transaction); });
    return changed;
}

bool ScorePass::ResetVelocities()
{
    const auto isChanged = [](const CNoteBaseChunk* note) {
        return note->GetStoredVelocity() != note->DefaultVelocity;
    };
    bool changed = false;
    ForEach<Event>([&](auto& event) {
        const std::vector<CNoteBaseChunk*> notes = event.CollectNotes();
        // One changed note resets its whole chord. Chords already at the default are left alone,
        // so a second run reports no change.
        if (std::any_of(notes.begin(), notes.end(), isChanged)) {
            event.SetVelocity(transaction, CNoteBaseChunk::DefaultVelocity);
            changed = true;
        }
    });
    return changed;
}

bool ScorePass::SmoothVelocities(double share)
{
    bool changed = false;
    for (const CMeasure* measure : measures) {
        std::vector<Event*> chords = measure->CollectVerticalEvents();
        // Events without notes have no velocity to compare and would distort the least and
        // greatest values.
        chords.erase(
            std::remove_if(chords.begin(), chords.end(), [](const Event* event) { return event->GetNoteCount() == 0; }),
            chords.end());
        // Each measure has a middle of its own, so a soft measure next to a loud one stays softer.
        changed |= Smooth(
            chords, share, [](const Event& event) { return event.AveragePlayedVelocity(); },
            [&](Event& event, int32_t velocity) { event.SetRelativeVelocity(transaction, velocity); });
    }
    return changed;
}

bool ScorePass::SmoothTempoMarks(double share)
{
    bool changed = false;
    for (const CMeasure* measure : measures) {
        changed |= Smooth(
            Collect<CTempoMarkChunk>(*measure), share,
            [](const CTempoMarkChunk& mark) { return mark.GetBeatsPerMinute(); },
            [&](CTempoMarkChunk& mark, int32_t beats) {
                // The beat unit and its dots are kept; just the number of beats moves.
                mark.ChangeWithUndo(transaction, mark.GetBeatUnit(), mark.GetBeatDots(), beats);
            });
    }
    return changed;
}

// Texts

void ScorePass::RemapTextStyles(const std::map<int32_t, int32_t>& newStyles)
{
    ForEach<CTextChunk>([&](auto& text) {
        // Each text is looked up once by its old index, so a map of 1 to 2 and 2 to 3 does not
        // carry a text from 1 on to 3. Styles not in the map stay.
        if (const auto found = newStyles.find(text.GetTextData().styleIndex); found != newStyles.end())
            text.SetStyleWithUndo(transaction, found->second);
    });
}

// The selection

void ScorePass::SetSelectedArticulation(ArticulationKind kind, bool above)
{
    ForEach<Event>([&](auto& event) { event.ToggleSelectedArticulation(transaction, kind, above); });
}

void ScorePass::ClearSelectedArticulations()
{
    ForEach<Event>([&](auto& event) { event.ResetSelectedArticulations(transaction); });
}

void ScorePass::SetSelectedNoteHeads(uint8_t kind)
{
    ForEach<Event>([&](auto& event) { event.SetSelectedHeadKind(transaction, kind); });
}

void ScorePass::ToggleSelectedHalfBeams()
{
    ForEach<Event>([&](auto& event) { event.ToggleSelectedHalfBeams(transaction); });
}

void ScorePass::ExchangeSelectedVoices()
{
    ForEach<Event>([&](auto& event) { event.SeparateVoices(transaction); });
}

void ScorePass::ReleaseSelectedVoices()
{
    // All selected chunks give up their permanent voices first, before any measure assigns its
    // voices anew.
    ForEach<CDurationChunk>([&](auto& chunk) {
        if (chunk.IsSelected())
            chunk.ClearPermanentVoice(transaction);
    });
    for (CMeasure* measure : measures) {
        if (!measure->HasSelection(0))
            continue;
        DropStandIns(transaction, *measure);
        measure->AssignVoicesAnew(transaction);
    }
}

bool ScorePass::MoveSelectedToVoice(int voice)
{
    std::vector<CDurationChunk*> selected;
    // Gathered over all measures and moved in one call, so that the result speaks for the whole
    // selection. The measures are settled after that.
    ForEach<CDurationChunk>([&](auto& chunk) {
        if (chunk.IsSelected())
            selected.push_back(&chunk);
    });
    const bool movesAll = MoveToVoiceWithUndo(transaction, selected, voice);
    for (CMeasure* measure : measures) {
        if (measure->HasSelection(0))
            SettleCorrectedMeasure(transaction, *measure, true);
    }
    return movesAll;
}

void ScorePass::SplitSelectedChords()
{
    SlursOverSplitChords slurs;
    bool dividesAny = false; // Single notes among chords of two are sung by both voices.
    // Asked over the whole pass before the first split, since splitting changes the chords and all
    // measures must be treated alike.
    ForEach<CStemChunk>([&](const auto& chord) { dividesAny |= chord.IsSelected() && IsDivisible(chord); });
    for (const CMeasure* measure : measures) {
        std::map<int, std::vector<CStemChunk*>> chords; // by their voices
        for (CStemChunk* chord : Collect<CStemChunk>(*measure)) {
            if (chord->IsSelected()) {
                chords[chord->GetVoice()].push_back(chord);
                // Remembered while the chord is still whole; the slurs are given out after the
                // last measure has been split.
                slurs.Remember(*chord);
            }
        }
        for (const auto& [voice, ofVoice] : chords)
            SplitChordsWithUndo(transaction, ofVoice, dividesAny);
    }
    slurs.GiveToBothVoices(transaction);
}

bool ScorePass::FlipSelectedStems()
{
    bool changed = false;
    ForEach<CStemChunk>([&](auto& stem) {
        if (stem.IsSelected()) {
            stem.FlipStem(transaction);
            changed = true;
        }
    });
    // Voices are updated once all stems have been turned, not after each.
    UpdateVoices();
    return changed;
}

void ScorePass::TransposeSelected(int steps, int staffSteps)
{
    KeptPitches pitches;
    // An accidental holds for later notes of its bar, so the whole bar of each selected event is
    // remembered, and this must happen before any note moves.
    ForEach<Event>([&](auto& event) {
        if (event.HasSelection(0))
            pitches.Remember(event.GetMeasure()->GetSystem());
    });
    ForEach<Event>([&](auto& event) { event.TransposeSelected(transaction, steps, staffSteps); });
    pitches.DropNeedlessAccidentals(transaction);
    pitches.WriteAccidentals(transaction);
}

void ScorePass::Rebeam()
{
    std::map<int32_t, std::vector<CDurationChunk*>> chords; // by the id of their staff
    ForEach<CDurationChunk>([&](auto& chunk) {
        if (chunk.HoldsNotes())
            chords[chunk.GetMeasure()->GetStaff().GetId()].push_back(&chunk);
    });
    for (const auto& [staffId, ofStaff] : chords) {
        std::vector<CDurationChunk*> selected;
        std::copy_if(ofStaff.begin(), ofStaff.end(), std::back_inserter(selected),
                     [](const CDurationChunk* chord) { return chord->IsSelected(); });
        if (selected.empty())
            continue;
        CStaff& staff = selected.front()->GetMeasure()->GetStaff();
        // Works as a switch: if the selected chords all shared one beam, it is removed and no new
        // one is made; a second call then joins them again. All chords of the staff are passed on,
        // as those not selected must interrupt the runs.
        if (!Unbeam(transaction, selected))
            BeamByVoice(transaction, staff, ofStaff);
        // Taking stems away can leave a beam incomplete, so this comes last.
        staff.DeleteIncompleteSpanners(transaction);
    }
}

void ScorePass::ApplyVoicePass()
{
    // Counted over the whole pass, not for each measure: two events selected in different measures
    // are combined, each within its own, and not split.
    int selectedCount = 0;
    for (const CMeasure* measure : measures)
        selectedCount += measure->CountSelectedVerticalEvents();
    for (CMeasure* measure : measures) {
        if (selectedCount == 1)
            SplitSelectedEvents(transaction, *measure);
        else
            CombineSelectedEvents(transaction, *measure);
    }
    UpdateVoices();
}

// All chords

void ScorePass::RepairTies()
{
    ForEach<Event>([&](auto& event) { event.RelinkTies(transaction); });
}

void ScorePass::CleanUp()
{
    // Measures come first, as cleaning them may leave spanners without an end for the staves to
    // remove.
    for (CMeasure* measure : measures)
        measure->CleanUp(transaction);
    for (CStaff* staff : staves)
        staff->DeleteIncompleteSpanners(transaction);
}

// Bars

bool ScorePass::RebeamMarked()
{
    bool any = false;
    for (CMeasure* measure : measures) {
        if (measure->IsMeasureSelected() && !measure->GetStaff().IsOssia()) {
            // The namespace is needed because plain Rebeam would find the member function of this
            // class.
            vx::Rebeam(transaction, *measure);
            any = true;
        }
    }
    return any;
}

// The bars of a line share its width, and one that comes to its head shares its own with the clef. So they may need
// more than they have asked for at first.
bool ScorePass::RespaceMarkedBars()
{
    constexpr int MostTurns = 5;
    // A bar with several staves turns up once for each of its measures but is listed once, in the
    // order of the walk.
    std::vector<CSystem*> marked;
    std::set<CPart*> parts;
    for (const CMeasure* measure : measures) {
        CSystem& bar = measure->GetSystem();
        if (measure->IsMeasureSelected() && std::find(marked.begin(), marked.end(), &bar) == marked.end()) {
            marked.push_back(&bar);
            parts.insert(&bar.GetPart());
        }
    }
    if (marked.empty())
        return false;
    KeptPitches pitches; // Where both hands share a staff, their notes may come into another order.
    for (CSystem* bar : marked)
        pitches.Remember(*bar);
    std::vector<FormerLines> lines;
    std::map<CPart*, SignsBesideNotes> signs; // The other bars of a line get wider or narrower.
    for (CPart* part : parts) {
        // The lines and the signs are recorded from an up-to-date layout, before any bar changes
        // its width.
        part->Paginate(false);
        lines.emplace_back(*part);
        signs.try_emplace(part, *part);
    }
    CScore& score = *marked.front()->GetPart().GetScore();
    const NotesOfSigns notes(score);
    std::vector<int32_t> widths;
    // Spacing and layout depend on each other, so they alternate until the widths repeat. Widths
    // of 400, 420 and 420 end the loop in the third turn; if they never settle, it stops after
    // MostTurns.
    for (int turn = 0; turn < MostTurns; ++turn) {
        for (CSystem* bar : marked)
            bar->Respace(transaction);
        for (CPart* part : parts)
            part->Relayout();
        std::vector<int32_t> now;
        for (const CSystem* bar : marked)
            now.push_back(bar->GetNominalWidth());
        // Stores the new widths and compares them with those of the turn before. The first turn
        // has nothing stored and so never ends the loop.
        if (std::exchange(widths, now) == now)
            break;
    }
    // Checked against the final widths; parts whose lines still break as before need nothing.
    for (const FormerLines& former : lines)
        if (!former.BreakAsBefore())
            former.LeaveEndsOfPages(transaction);
    for (auto& [part, besideNotes] : signs) {
        // Signs are put back against the final positions of the notes, so the part is paginated
        // again first.
        part->Paginate(false);
        besideNotes.PutBack(transaction, *part);
    }
    notes.Keep(transaction, score);
    // Comes last, when the order of the notes is settled, since that order decides which
    // accidentals are needed.
    pitches.WriteAccidentals(transaction);
    return true;
}

} // namespace vx
