/*
 * Transposes measures in two phases. The constructor only reads: it gathers the ornaments, the
 * lines on tablature strings, and a plan with the new position and accidental of each note, bar by
 * bar from left to right. The stages then write through the transaction: first the planned notes
 * with the frets, rests and chord names, then keys or clefs, then ornaments, strings and stems,
 * and last the spacing. Intervals and new keys are computed from the keys that stand in the score,
 * so whatever needs them must run before the keys change.
 */
#include "Score/Transposition/TransposeJob.h"

#include "Framework/Core/TextConversions.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabFretChooser.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace vx {

namespace {

// Chords count letters from 1, so C at index 0 is 1 and B is 7. Hence the + 1 and - 1 in
// ChangeChordInWords.
constexpr std::string_view Letters = "CDEFGAB"; // in the order of their numbers in chords

// Pitched staves move by position and accidental, tablatures by fret. Percussion is left out in
// the constructor.
bool IsPitchedStaff(const CStaff& staff) { return !staff.IsPercussion() && !staff.IsTablature(); }

// Sets up a clef of its own for the computation, so a kind can be asked about before any such clef
// stands in the score. GetNewPosition needs that for the new clef.
int DiatonicStepUnder(CClefChunk::Kind kind, int32_t position)
{
    CClefChunk clef(0);
    clef.SetKind(kind);
    return clef.PositionToStep(StepOf(position));
}

// Treble holds where no clef does.
CClefChunk::Kind ClefAt(const CMeasure& measure, int32_t position)
{
    const CClefChunk* clef = measure.GetClefAt(position);
    return clef != nullptr ? clef->GetKind() : CClefChunk::Treble;
}

/// Of all staves, from left to right: a note of one may stand on the next, and its accidental holds there.
std::vector<CNoteChunk*> CollectNotesOf(const CSystem& bar)
{
    std::vector<CNoteChunk*> notes;
    for (const auto& measure : bar.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CStemChunk* stem : event->CollectStems())
                for (const auto& note : stem->GetNotes())
                    notes.push_back(note.get());
    }
    // Notes at one position must keep the order in which they were collected. So those of one
    // event stay side by side, which ShieldFromAccidental relies on when it stops at the first
    // note of another event.
    std::stable_sort(notes.begin(), notes.end(), [](const CNoteChunk* a, const CNoteChunk* b) {
        return a->GetStem()->GetPosition() < b->GetStem()->GetPosition();
    });
    return notes;
}

/// In a tablature slurs know no chords of theirs, but stand between their first and their last one.
std::vector<const CTabulatureStemChunk*> CollectFretsUnder(const CLongChunkData& spanner)
{
    std::vector<const CTabulatureStemChunk*> stems;
    // An incomplete slur lacks a marker to start or stop at, so it gives no chords.
    if (spanner.tag != tags::Slur || !spanner.IsComplete())
        return stems;
    bool isUnder = false;
    for (const CMeasure* measure = spanner.GetStartMarker()->GetMeasure(); measure != nullptr;
         measure = measure->GetNextSystemMeasure()) {
        for (const auto& chunk : measure->GetChunks()) {
            // This comes before anything is collected, so chords behind the end marker stay out,
            // as do those before the start marker until isUnder is set.
            if (chunk.get() == spanner.GetEndMarker())
                return stems;
            isUnder |= chunk.get() == spanner.GetStartMarker();
            if (!isUnder || chunk->tag != tags::VerticalEvent)
                continue;
            for (const CDurationChunk* voice : static_cast<const CVerticalEventChunk&>(*chunk).CollectVoices()) {
                if (voice->tag == tags::TabulatureStem)
                    stems.push_back(static_cast<const CTabulatureStemChunk*>(voice));
            }
        }
    }
    return stems;
}

/// Returns the accidental in parentheses that a note has when it sounds with another alteration: one that suggests
/// something, or reminds of what holds already, says the same of the new note. Nothing for a note without one.
uint8_t MoveSuggestion(const CNoteChunk& note, int newAlteration)
{
    const uint8_t accidental = note.GetAccidental();
    if ((accidental & CNoteChunk::InParentheses) == 0)
        return CNoteChunk::NoAccidental;
    // Keeps the distance between the suggested and the sounding alteration. A natural with a sharp
    // in parentheses has the distance 1; if the new note is flat, 1 - 0 - 1 = 0 gives a natural in
    // parentheses. Beyond a double sharp or double flat there is no sign, so the suggestion is
    // dropped.
    const int suggested =
        CNoteChunk::AlterationOf(CNoteChunk::SignOf(accidental)).value_or(0) - note.ComputeAlteration() + newAlteration;
    return std::abs(suggested) > 2 ? CNoteChunk::NoAccidental
                                   : CNoteChunk::AccidentalOf(suggested) | CNoteChunk::InParentheses;
}

/// The reader has just met another note on this step. Wherever the music goes, he has there, too.
bool OnlyReminds(const CNoteChunk& note)
{
    // True for a written accidental that equals the alteration already holding at its position.
    // PlanBar then writes one for the new note as well, even if its pitch would need none. A tied
    // note never counts as a reminder.
    const std::optional<int> written = CNoteChunk::AlterationOf(note.GetAccidental());
    return written && note.GetPrevTiedNote() == nullptr &&
           *written == note.GetVerticalEvent()->GetAlterationAt(note.GetPosition(), &note);
}

/// What is too low or too high for the strings takes the nearest octave that they have. Returns how many octaves higher
/// that is, and nothing when no string is free for it.
std::optional<int> MoveFret(CEditTransaction& transaction, CNoteBaseChunk& fret, int key)
{
    // The order matters: the wanted octave first, then the nearer ones, and up before down at the
    // same distance.
    for (const int octaves : {0, 1, -1, 2, -2}) {
        const int wanted = key + octaves * SemitonesInOctave;
        // The fret may not take the key, so it is read back. Only an exact match counts as a
        // success.
        fret.SetMidiKeyWithUndo(transaction, wanted);
        if (fret.GetMidiKey() == wanted)
            return octaves;
    }
    return std::nullopt;
}

/// Returns false, and changes nothing, where the hand cannot play them on the same strings.
bool MoveOnStrings(CEditTransaction& transaction, const std::vector<CTabulatureNoteChunk*>& notes, int semitones)
{
    std::vector<StringFret> chord;
    for (const CTabulatureNoteChunk* note : notes)
        chord.push_back({note->GetString(), note->GetFret()});
    // The whole chord is checked before the first note is written, so a refusal leaves no
    // half-moved chord behind.
    if (!CanMoveHand(chord, semitones))
        return false;
    // Strings stay and all frets shift alike: three semitones up, fret 2 becomes 5 and fret 4
    // becomes 7.
    for (CTabulatureNoteChunk* note : notes)
        note->PlaceWithUndo(transaction, note->GetString(), note->GetFret() + semitones);
    return true;
}

/// Among several voices the side of a slur tells whose it is.
void MoveSlursWithNotes(CEditTransaction& transaction, const CStemChunk& stem)
{
    // Each slur is placed again on the side it already has. Turning it would make it seem to
    // belong to another voice.
    for (CLongChunkData* spanner : stem.GetSpanners(tags::Slur)) {
        auto& slur = static_cast<CSlurChunkData&>(*spanner);
        slur.PlaceSlur(transaction, slur.IsBelow());
    }
}

} // namespace

// A tablature or percussion staff takes the key from the nearest pitched staff of its bar. At
// equal distance the one listed first wins, since only a smaller distance replaces it. If there is
// no pitched staff, the measure itself is asked, and no key signature counts as 0.
int FindKeyOfMusic(const CMeasure& measure)
{
    const CMeasure* nearest = &measure;
    if (!IsPitchedStaff(measure.GetStaff())) {
        int least = std::numeric_limits<int>::max();
        for (const auto& other : measure.GetSystem().GetMeasures()) {
            const int distance = std::abs(other->GetStaffIndex() - measure.GetStaffIndex());
            if (distance < least && IsPitchedStaff(other->GetStaff())) {
                nearest = other.get();
                least = distance;
            }
        }
    }
    return nearest->GetKeySignature() ? nearest->GetKeySignature()->GetKeyValue() : 0;
}

TransposeJob::TransposeJob(CEditTransaction& transaction, const std::vector<CMeasure*>& wanted,
                           const TransposeOptions& options)
    : transaction(transaction), options(options)
{
    // A measure given twice is taken once; otherwise its frets and rests would move twice.
    for (CMeasure* measure : wanted) {
        if (!measure->GetStaff().IsPercussion() && covered.insert(measure).second)
            measures.push_back(measure);
    }
    // By bar, and within a bar in the order given. FindFirstWithKey needs this to find the
    // beginning, the loop over the bars needs the first and last index, and CollectBarsBehindRange
    // and SpaceAnew compare only neighbours to avoid listing a bar twice.
    std::stable_sort(measures.begin(), measures.end(),
                     [](const CMeasure* a, const CMeasure* b) { return a->GetIndex() < b->GetIndex(); });
    if (measures.empty())
        return;
    // The ornaments are remembered with the interval of the old keys. Respell uses them when
    // notes, keys and clefs are all new.
    for (const CMeasure* measure : measures) {
        if (IsPitchedStaff(measure->GetStaff()))
            CollectOrnaments(*measure);
    }
    // Looks at all tablatures, as the range may span several staves. CollectStringLines itself
    // leaves out notes in measures that are not covered.
    for (const auto& staff : measures.front()->GetStaff().GetManager().GetStaves()) {
        if (staff->IsTablature())
            CollectStringLines(*staff);
    }
    // Goes on behind the range as long as a moved note is tied to one still to come. If the last
    // note of bar 8 is tied into bar 9, bar 9 is planned as well, so that both ends of the tie
    // stay on the same pitch.
    for (const CSystem* bar = &measures.front()->GetSystem();
         bar != nullptr && (bar->GetIndex() <= measures.back()->GetIndex() || !stepsOfTiedNotes.empty());
         bar = bar->GetNextSystem())
        plans.push_back(PlanBar(*bar));
}

// Works from the plan and the old score, so it must be asked before the stages run.
bool TransposeJob::ChangesAnything() const
{
    const auto isChanged = [&](const CMeasure* measure) {
        const TransposeInterval interval = GetInterval(*measure);
        if (interval.steps != 0 || interval.semitones != 0 || GetNewKey(*measure) != FindKeyOfMusic(*measure))
            return true;
        const auto& chunks = measure->GetChunks();
        return options.changeKind == TransposeOptions::Clef && IsPitchedStaff(measure->GetStaff()) &&
               (ClefAt(*measure, 0) != options.clef ||
                std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
                    return chunk->tag == tags::Clef && static_cast<CClefChunk&>(*chunk).GetKind() != options.clef;
                }));
    };
    // Even with an interval of zero a note may get another spelling, as G flat for F sharp, and so
    // another position.
    const auto isRespelled = [](const BarPlan& plan) {
        return std::any_of(plan.notes.begin(), plan.notes.end(),
                           [](const NoteChange& change) { return change.note->GetPosition() != change.position; });
    };
    return std::any_of(measures.begin(), measures.end(), isChanged) ||
           std::any_of(plans.begin(), plans.end(), isRespelled);
}

// The stages must run once each, in this order. They refer to this job and to its plans, so the
// job must outlive them and the plans must not change any more.
std::vector<std::function<void()>> TransposeJob::GetStages()
{
    std::vector<std::function<void()>> stages;
    // The pages are set up before the first change. Without them SpaceAnew stops after the beams.
    if (!measures.empty() && isLaidOut)
        stages.push_back([this] { pages.emplace(transaction, measures.front()->GetStaff().GetPart()); });
    // Before the keys and clefs, because ChangeOtherChunks still asks for the interval and the
    // clef of the old score.
    for (const BarPlan& plan : plans)
        stages.push_back([this, &plan] { ChangeBar(plan); });
    if (options.changeKind == TransposeOptions::Key || options.changeKind == TransposeOptions::Instrument)
        stages.push_back([this] { ChangeKeys(); });
    if (options.changeKind == TransposeOptions::Clef)
        stages.push_back([this] { ChangeClefs(); });
    // Strings are chosen only when every fret of every bar has its new pitch.
    stages.push_back([this] {
        ornaments.Respell(transaction);
        KeepLinesOnStrings();
        for (const CMeasure* measure : measures)
            AdjustStems(*measure);
    });
    stages.push_back([this] { SpaceAnew(); });
    return stages;
}

void TransposeJob::RunBeforeLayout()
{
    // Must be set before GetStages, which reads it to decide on the pages. ChangeChordSymbol reads
    // it, too, and then moves the symbols itself.
    isLaidOut = false;
    for (const auto& stage : GetStages())
        stage();
}

// The plan, made while the score is as it was

int TransposeJob::GetNewKey(const CMeasure& measure) const
{
    if (options.changeKind == TransposeOptions::Instrument && Covers(measure))
        return KeyForInstrument(FindKeyOfMusic(measure), options.semitones);
    const bool changes = options.changeKind == TransposeOptions::Key && options.keyChange != 0 && Covers(measure);
    const int key = NormalizeKey(FindKeyOfMusic(measure) + (changes ? options.keyChange : 0));
    // Beyond six signs the same key has a name with fewer: 5 sharps and a change of 2 make 7, and
    // 7 - 12 = -5, so D flat replaces C sharp. The first staff with a key is never changed this
    // way, since its key is what the user chose.
    const bool canBeSimpler = changes && std::abs(key) > SemitonesInOctave / 2 && FollowsOtherInstrument(measure);
    return canBeSimpler ? key + (key < 0 ? SemitonesInOctave : -SemitonesInOctave) : key;
}

/// The user chooses the key of one instrument. Those that transpose otherwise must not get C sharp for their D flat.
bool TransposeJob::FollowsOtherInstrument(const CMeasure& measure) const
{
    const CMeasure* model = FindFirstWithKey();
    // With tablatures alone there is no model, and no key is simplified.
    return model != nullptr && GetTransposition(measure.GetStaff(), 0) != GetTransposition(model->GetStaff(), 0);
}

// As the measures are sorted by bar, this is the beginning of the music that has a key of its own.
const CMeasure* TransposeJob::FindFirstWithKey() const
{
    const auto first = std::find_if(measures.begin(), measures.end(),
                                    [](const CMeasure* measure) { return IsPitchedStaff(measure->GetStaff()); });
    return first == measures.end() ? nullptr : *first;
}

// Depends on the key that stands in the score. After ChangeKeys it would measure from the new key
// and give another result.
TransposeInterval TransposeJob::GetInterval(const CMeasure& measure) const
{
    switch (options.changeKind) {
    case TransposeOptions::Clef:
        // One octave is 7 steps and 12 semitones.
        return {StepsInOctave * options.octaves, SemitonesInOctave * options.octaves};
    case TransposeOptions::Key:
        return GetIntervalOfKeyChange(FindKeyOfMusic(measure), GetNewKey(measure));
    case TransposeOptions::Instrument:
        return IntervalForInstrument(options.semitones, FindKeyOfMusic(measure), GetNewKey(measure));
    default:
        return IntervalOfSemitones(options.semitones);
    }
}

/// All of the music moves as far as its beginning. Each key for itself could go an octave farther: from E flat, a half
/// step up leads to E, and from C to D flat.
TransposeInterval TransposeJob::GetIntervalOfKeyChange(int fromKey, int toKey) const
{
    const CMeasure* first = FindFirstWithKey();
    const int firstKey = first == nullptr ? fromKey : FindKeyOfMusic(*first);
    const int newFirstKey = NormalizeKey(firstKey + options.keyChange);
    const TransposeInterval ofFirst = IntervalBetweenKeys(firstKey, newFirstKey, options.moveNotes);
    // If a later key differs, only the semitones of the beginning are taken over, and the steps
    // are found anew for that pair of keys. Where the notes are not to move, the interval of the
    // beginning holds throughout.
    return (fromKey == firstKey && toKey == newFirstKey) || options.moveNotes == MoveNotes::Not
               ? ofFirst
               : IntervalForInstrument(ofFirst.semitones, fromKey, toKey);
}

/// For what moves by so many steps in pitch, under the clef that will hold there.
int32_t TransposeJob::GetNewPosition(const CMeasure& shownIn, int32_t eventPosition, int32_t position, int steps) const
{
    if (options.changeKind != TransposeOptions::Clef || !Covers(shownIn))
        return position + steps;
    // The same step lies elsewhere under another clef. If a position means step 34 under the old
    // clef and 22 under the new one, the note must stand 12 places higher, besides the steps it
    // moves.
    return position + steps + DiatonicStepUnder(ClefAt(shownIn, eventPosition), position) -
           DiatonicStepUnder(CClefChunk::Kind(options.clef), position);
}

TransposeJob::BarPlan TransposeJob::PlanBar(const CSystem& bar)
{
    BarPlan plan = {&bar, {}};
    // Each measure has its own state of accidentals, beginning with its new key. A note counts for
    // the measure in which it is shown, which may be that of a neighbouring staff.
    std::map<const CMeasure*, PitchState> states;
    for (CNoteChunk* note : CollectNotesOf(bar)) {
        const CMeasure& shownIn = *note->GetVerticalEvent()->GetMeasureForStaff(note->GetPosition());
        if (!IsPitchedStaff(shownIn.GetStaff()))
            continue;
        PitchState& state = states.try_emplace(&shownIn, GetNewKey(shownIn)).first->second;
        NoteChange change = PlanNote(*note, shownIn, state);
        // TransposePitch may find that the new note needs no sign. Where the old sign only
        // reminded the reader, the new note still gets one.
        if (change.accidental == CNoteChunk::NoAccidental && OnlyReminds(*note))
            change.accidental = CNoteChunk::AccidentalOf(change.alteration);
        // Before the note joins the plan, so that it is compared only with those before it.
        ShieldFromAccidental(plan.notes, change);
        plan.notes.push_back(change);
    }
    return plan;
}

/// An accidental also holds for the other notes on its step in the same event. Those that sound otherwise need theirs.
void TransposeJob::ShieldFromAccidental(std::vector<NoteChange>& earlier, const NoteChange& added)
{
    const std::optional<int> written = CNoteChunk::AlterationOf(added.accidental);
    for (auto other = earlier.rbegin();
         written && other != earlier.rend() && other->note->GetVerticalEvent() == added.note->GetVerticalEvent();
         ++other) {
        // If F natural stands without a sign and F sharp follows on the same position of the same
        // event, the sharp would cover both. The first one then gets a natural. A tied note needs
        // none, and one with a sign of its own keeps it.
        if (other->position == added.position && other->alteration != *written &&
            other->note->GetPrevTiedNote() == nullptr && !CNoteChunk::AlterationOf(other->accidental))
            other->accidental = CNoteChunk::AccidentalOf(other->alteration);
    }
}

// There are three cases: a note tied to a moved one follows it, a covered note is transposed, and
// any other keeps its pitch but may need another accidental. The notes must come from left to
// right, as both the state and the ties carry over from earlier ones.
TransposeJob::NoteChange TransposeJob::PlanNote(CNoteChunk& note, const CMeasure& shownIn, PitchState& state)
{
    const int32_t eventPosition = note.GetStem()->GetPosition();
    const int step = DiatonicStepUnder(ClefAt(shownIn, eventPosition), note.GetPosition());
    std::optional<PitchState::Spelling> moved;
    // Taking the entry out also lets the loop in the constructor end once no tie is open.
    if (const auto tied = stepsOfTiedNotes.extract(&note)) {
        // An F sharp that goes on as G flat keeps its name: only so the tie says all. An octave line may begin between.
        const int octaves =
            static_cast<int>(std::lround((step - tied.mapped().formerStep) / static_cast<double>(StepsInOctave)));
        // If the note before stood on step 30 and this one on 37, the quotient is 1, and the new
        // step lies 7 above that of the note before. No sign is set, since the tie carries the
        // alteration on.
        moved = PitchState::Spelling{tied.mapped().step + StepsInOctave * octaves, CNoteChunk::NoAccidental, 0};
    }
    else if (note.GetPrevTiedNote() == nullptr && Covers(*note.GetMeasure()) &&
             CoversVoice(note.GetStem()->GetVoice())) {
        // The interval is that of the measure the note belongs to, the accidentals those of the
        // measure where it is shown. So a note on a neighbouring staff moves with its own voice.
        moved = state.TransposePitch(step, note.ComputeAlteration(), GetInterval(*note.GetMeasure()), options.strategy);
        // A single note without a new spelling marks the whole job as failed. That note then stays
        // where it is.
        failed = failed || !moved;
    }

    uint8_t accidental = moved ? moved->accidental : note.GetAccidental();
    // An editorial mark on the old sign passes to the new one.
    if (moved && accidental != CNoteChunk::NoAccidental)
        accidental |= note.GetAccidental() & CNoteChunk::Editorial;
    else if (moved && note.GetPrevTiedNote() == nullptr)
        accidental = MoveSuggestion(note, moved->alteration);
    const int steps = moved ? moved->step - step : 0;
    if (moved && note.GetNextTiedNote() != nullptr)
        stepsOfTiedNotes[note.GetNextTiedNote()] = {step, moved->step};
    // A tied note sounds like the one before it, and says nothing about those after it unless it has an accidental.
    if (!moved && note.GetPrevTiedNote() == nullptr)
        accidental = state.Keep(step, note.ComputeAlteration(), accidental);
    else if (const std::optional<int> written = CNoteChunk::AlterationOf(accidental); written && !moved)
        state.Keep(step, *written, accidental);
    return {&note, GetNewPosition(shownIn, eventPosition, note.GetPosition(), steps), accidental,
            moved ? moved->alteration : note.ComputeAlteration()};
}

// The changes

void TransposeJob::ChangeBar(const BarPlan& plan)
{
    // Writes only what differs, so untouched notes leave nothing in the transaction.
    for (const auto& [note, position, accidental, alteration] : plan.notes) {
        if (note->GetAccidental() != accidental)
            note->SetAccidentalWithUndo(transaction, accidental);
        if (note->GetPosition() != position)
            note->SetPositionWithUndo(transaction, position, true);
    }
    // The plan may hold bars that are reached only through ties, and staves outside the range.
    // There nothing but notes may change.
    for (const auto& measure : plan.bar->GetMeasures()) {
        if (Covers(*measure))
            ChangeOtherChunks(*measure);
    }
}

void TransposeJob::ChangeOtherChunks(CMeasure& measure)
{
    const TransposeInterval interval = GetInterval(measure);
    const bool isTablature = measure.GetStaff().IsTablature();
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        std::vector<CTabulatureNoteChunk*> frets;
        for (CNoteBaseChunk* note : event->CollectNotes()) {
            auto* fret = dynamic_cast<CTabulatureNoteChunk*>(note);
            if (fret != nullptr && interval.semitones != 0 && CoversVoice(fret->GetVoice()))
                frets.push_back(fret);
        }
        // The whole chord first tries to shift on its strings. If that works, the list is emptied
        // and the loop below does nothing; otherwise each note looks for a fret by itself.
        if (MoveOnStrings(transaction, frets, interval.semitones))
            frets.clear();
        for (CTabulatureNoteChunk* fret : frets) {
            const std::optional<int> octaves = MoveFret(transaction, *fret, fret->GetMidiKey() + interval.semitones);
            // Octaves are empty when no fret was found, which is a failure. Any other value than 0
            // means that the note is played, but in another octave than asked for.
            failed |= !octaves;
            leavesOctave |= octaves.value_or(0) != 0;
        }
        for (CDurationChunk* chunk : event->CollectVoices()) {
            // Rests in a tablature stay, as there are no steps there to move by.
            if (auto* rest = dynamic_cast<CRestChunk*>(chunk); rest != nullptr && options.moveRests && !isTablature)
                rest->SetRestPositionWithUndo(
                    transaction, GetNewPosition(measure, event->GetPosition(), rest->GetPitch(), interval.steps));
        }
    }
    for (const auto& chunk : measure.GetChunks()) {
        if (auto* symbol = dynamic_cast<CGuitarChordChunk*>(chunk.get()))
            ChangeChordSymbol(*symbol, measure);
        else if (auto* text = dynamic_cast<CTextChunk*>(chunk.get()))
            ChangeChordInWords(*text, measure);
    }
}

void TransposeJob::ChangeChordSymbol(CGuitarChordChunk& symbol, const CMeasure& measure)
{
    const TransposeInterval interval = GetInterval(measure);
    if (!isLaidOut && IsPitchedStaff(measure.GetStaff())) { // Otherwise the layout gives each line one height for them.
        const int32_t position = NotePositionAt(0);
        // Takes a reference position and measures how far a note there would move, clef included.
        // The symbol rises by as many steps.
        const int steps = GetNewPosition(measure, symbol.GetPosition(), position, interval.steps) - position;
        symbol.SetPitchWithUndo(transaction, symbol.GetPitch() + steps * HeightOfStep);
    }
    // A new clef changes how notes are shown, not the harmony, so the names stay.
    if (options.changeKind == TransposeOptions::Clef || !options.transposeSymbols)
        return;
    CGuitarChunkData chord = symbol.GetChord();
    // Root and bass move by the same interval into the same key, so that both are spelled alike.
    chord.root = TransposeRoot(chord.root, interval, GetNewKey(measure));
    chord.bass = TransposeRoot(chord.bass, interval, GetNewKey(measure));
    if (chord.HasSameName(symbol.GetChord()))
        return;
    // For a chord marked as being for another instrument, a diagram of the new chord is looked for
    // first. Only if there is none do its fingers move by the semitones.
    if (!chord.IsForOtherInstrument())
        renamedChords.push_back(&symbol);
    else if (!GetDiagrams().Take(chord, symbol.GetChord()))
        chord.MoveFingers(interval.semitones);
    symbol.ChangeWithUndo(transaction, chord, symbol.GetAppearance());
}

const ChordDiagrams& TransposeJob::GetDiagrams()
{
    // Made when first needed, then kept for all later symbols of this job.
    if (!diagrams)
        diagrams.emplace();
    return *diagrams;
}

/// Other programs write chords as mere words, as "E7(#5)", beside their symbols.
void TransposeJob::ChangeChordInWords(CTextChunk& text, const CMeasure& measure)
{
    TextData words = text.GetTextData();
    // Only a text of one line can be a chord. Any other gives an empty name.
    const std::string name = words.lines.size() == 1 ? U32ToUtf8String(words.lines[0]) : std::string();
    if (options.changeKind == TransposeOptions::Clef || !options.transposeSymbols || !NamesChord(name))
        return;
    std::string changed;
    for (size_t i = 0; i < name.size(); ++i) {
        // A root stands only at the start or behind a slash. Two semitones up, "E7(#5)" becomes
        // "F#7(#5)": E moves, while 7(#5) is copied as it is. In "C/E" both letters move, and in
        // "C6/9" the 9 is copied because it is no letter.
        const size_t letter = i == 0 || name[i - 1] == '/' ? Letters.find(name[i]) : std::string_view::npos;
        if (letter == std::string_view::npos || name == "N.C.") {
            changed += name[i];
            continue;
        }
        auto root = static_cast<uint8_t>(letter + 1);
        const char sign = i + 1 < name.size() ? name[i + 1] : ' ';
        root |= sign == '#' ? CGuitarChunkData::Sharp : sign == 'b' ? CGuitarChunkData::Flat : 0;
        // Skips the sign that was read with the letter; otherwise "Bb" would keep its b behind the
        // new root.
        i += sign == '#' || sign == 'b';
        root = TransposeRoot(root, GetInterval(measure), GetNewKey(measure));
        changed += Letters[(root & CGuitarChunkData::LetterBits) - 1];
        changed += (root & CGuitarChunkData::Sharp) != 0 ? "#" : (root & CGuitarChunkData::Flat) != 0 ? "b" : "";
    }
    if (changed == name)
        return;
    words.lines[0] = Utf8ToU32String(changed);
    text.SetTextDataWithUndo(transaction, words);
}

/// Behind the range the old key comes back.
void TransposeJob::ChangeKeys()
{
    // All keys are computed before the first one is written. GetNewKey reads the score, and a key
    // written in one measure would otherwise be changed once more in the next.
    std::vector<std::pair<CMeasure*, int>> keys;
    for (CMeasure* measure : measures) {
        if (!IsPitchedStaff(measure->GetStaff()))
            continue;
        keys.emplace_back(measure, GetNewKey(*measure));
        // The old key of the measure behind the range is noted as well, before the new one can
        // reach it.
        if (CMeasure* next = measure->GetNextSystemMeasure(); next != nullptr && !Covers(*next))
            keys.emplace_back(next, FindKeyOfMusic(*next));
    }
    std::vector<CStaff*> staves;
    for (const auto& [measure, key] : keys) {
        // Compared again here, since an earlier write may already have brought the right key.
        if (FindKeyOfMusic(*measure) != key)
            measure->SetKeySignatureWithUndo(transaction, key, false);
        if (std::find(staves.begin(), staves.end(), &measure->GetStaff()) == staves.end())
            staves.push_back(&measure->GetStaff());
    }
    // Each staff once, and only after all its keys are written, for only then is it clear which
    // signatures repeat the one before.
    for (CStaff* staff : staves)
        staff->RemoveRedundantKeySignatures(transaction);
}

void TransposeJob::ChangeClefs()
{
    for (CMeasure* measure : measures) {
        if (!IsPitchedStaff(measure->GetStaff()))
            continue;
        // Covers the full width, so clefs within the measure are replaced, too. A clef at the next
        // measure may now repeat the new one.
        measure->SetClefInRange(transaction, options.clef, 0, MeasureWidth);
        if (CMeasure* next = measure->GetNextSystemMeasure())
            next->RemoveRedundantClefs(transaction);
    }
}

// Covers only the voices that are transposed, as only their main notes move.
void TransposeJob::CollectOrnaments(const CMeasure& measure)
{
    const int semitones = GetInterval(measure).semitones;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CStemChunk* stem : event->CollectStems()) {
            if (CoversVoice(stem->GetVoice()))
                ornaments.Remember(*stem, semitones, *stem);
        }
    }
}

/// Numbers that follow each other on one string under a slur are played with one stroke, and so are tied ones.
void TransposeJob::CollectStringLines(const CStaff& staff)
{
    // Appends next to the line that ends in note, or begins a new line with both. Joining a to b
    // and then b to c gives one line a, b, c. Both must be covered, since a note outside the range
    // keeps its string.
    const auto join = [&](const CTabulatureNoteChunk& note, const CTabulatureNoteChunk* next) {
        if (next == nullptr || !Covers(*note.GetMeasure()) || !Covers(*next->GetMeasure()) ||
            !CoversVoice(note.GetVoice()))
            return;
        const auto known = std::find_if(stringLines.begin(), stringLines.end(),
                                        [&](const StringLine& line) { return line.back().second == note.GetId(); });
        StringLine& line =
            known != stringLines.end() ? *known : stringLines.emplace_back(StringLine{{note.GetStem(), note.GetId()}});
        line.emplace_back(next->GetStem(), next->GetId());
    };
    for (const auto& spanner : staff.GetSpanners()) {
        // Voices are followed separately, or a number of one voice could be joined to one of
        // another.
        std::map<int, const CTabulatureStemChunk*> previous; // by their voices
        for (const CTabulatureStemChunk* stem : CollectFretsUnder(*spanner)) {
            const CTabulatureStemChunk*& before = previous[stem->GetVoice()];
            if (before != nullptr) {
                for (const auto& note : before->GetNotes())
                    join(*note, stem->FindNoteOnString(note->GetString()));
            }
            // This is a reference into the map, so the assignment also serves the next chord of
            // this voice.
            before = stem;
        }
    }
    for (const CMeasure* measure : measures) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes()) {
                if (const auto* fret = dynamic_cast<const CTabulatureNoteChunk*>(note))
                    join(*fret, fret->GetNextTiedNote());
            }
        }
    }
}

/// Each chord has had its strings chosen by itself. A line takes the string nearest to that of its first note on which
/// all its notes can be played.
void TransposeJob::KeepLinesOnStrings()
{
    for (const StringLine& line : stringLines) {
        std::vector<CTabulatureNoteChunk*> notes;
        for (const auto& [stem, id] : line) {
            // Looked up by id in its stem, as the strings are chosen after the notes were
            // rewritten.
            if (auto* note = static_cast<CTabulatureNoteChunk*>(stem->FindChild(id)))
                notes.push_back(note);
        }
        const auto fretOn = [](const CTabulatureNoteChunk& note, int string) {
            // The fret is the pitch of the note less that of the open string: key 67 on a string
            // of 64 is fret 3. Playing it elsewhere keeps the sound.
            return note.GetMidiKey() - note.GetMeasure()->GetTabStringPitch(string);
        };
        // A string will do if the fret is neither below the nut nor above HighestChosenFret, and
        // no other note of the event lies on it.
        const auto canPlay = [&](const CTabulatureNoteChunk* note, int string) {
            const std::vector<CNoteBaseChunk*> chord = note->GetVerticalEvent()->CollectNotes();
            const int fret = fretOn(*note, string);
            return fret >= 0 && fret <= CTabulatureNoteChunk::HighestChosenFret &&
                   std::none_of(chord.begin(), chord.end(), [&](const CNoteBaseChunk* other) {
                       return other != note && static_cast<const CTabulatureNoteChunk*>(other)->GetString() == string;
                   });
        };
        if (notes.size() != line.size()) // one of them found no string at all
            continue;
        const int first = notes.front()->GetString();
        std::optional<int> chosen;
        for (int string = 0; string < notes.front()->GetMeasure()->GetLineCount(); ++string) {
            // Only a smaller distance replaces the choice, so of two strings equally near, the one
            // with the lower number stays. If no string suits all notes, the line is left as it
            // is.
            if ((!chosen || std::abs(string - first) < std::abs(*chosen - first)) &&
                std::all_of(notes.begin(), notes.end(), [&](const auto* note) { return canPlay(note, string); }))
                chosen = string;
        }
        for (CTabulatureNoteChunk* note : chosen ? notes : std::vector<CTabulatureNoteChunk*>())
            note->PlaceWithUndo(transaction, *chosen, fretOn(*note, *chosen));
    }
}

/// Where the old clef or the old key comes back.
std::vector<CSystem*> TransposeJob::CollectBarsBehindRange() const
{
    std::vector<CSystem*> bars;
    for (const CMeasure* measure : measures) {
        const CMeasure* next = measure->GetNextSystemMeasure();
        // The measures are sorted by bar, so several staves of one bar come one after the other,
        // and comparing with the last entry is enough.
        if (next == nullptr || Covers(*next) || (!bars.empty() && bars.back() == &next->GetSystem()))
            continue;
        const auto& chunks = next->GetChunks();
        // Asked after the keys and clefs have changed, so signs that were added behind the range
        // are seen, and removed ones no longer count.
        if (next->BeginsKeySignature() ||
            std::any_of(chunks.begin(), chunks.end(), [](const auto& chunk) { return chunk->tag == tags::Clef; }))
            bars.push_back(&next->GetSystem());
    }
    return bars;
}

/// The notes have other accidentals, and stand higher or lower than what lies around them.
void TransposeJob::SpaceAnew()
{
    std::set<CBeamChunkData*> beams;
    std::vector<CSystem*> bars;
    for (const CMeasure* measure : measures) {
        if (bars.empty() || bars.back() != &measure->GetSystem())
            bars.push_back(&measure->GetSystem());
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems()) {
                CBeamChunkData* beam = stem->GetBeam();
                // All stems of a beam lead to the same one. The set makes sure that it is fitted
                // once.
                if (beam == nullptr || !CoversVoice(stem->GetVoice()) || !beams.insert(beam).second)
                    continue;
                // One between two staves stays there.
                const std::vector<CDurationChunk*>& stems = beam->GetStems();
                if (std::all_of(stems.begin(), stems.end(), std::mem_fn(&CDurationChunk::IsAllOnOwnStaff)))
                    beam->FitToStems(transaction);
            }
        }
    }
    if (!pages)
        return;
    // These bars did not move, but a new signature or clef takes room in them.
    for (CSystem* bar : CollectBarsBehindRange()) {
        if (std::find(bars.begin(), bars.end(), bar) == bars.end())
            bars.push_back(bar);
    }
    LayoutRenewal& layout = pages->GetRenewal();
    layout.ShareRoomInLines(transaction);
    for (CSystem* bar : bars)
        SpaceNaturally(transaction, *bar, true);
    layout.Run(transaction);
    pages->Run(bars);
}

// With several voices, or guests from another staff, the stem directions keep the voices apart, so
// no stem is turned and the slurs keep their sides.
void TransposeJob::AdjustStems(const CMeasure& measure)
{
    bool isShared = ShowsSeveralVoices(measure);
    ForEachGuest(measure, [&](const CDurationChunk&, Extent) { isShared = true; });
    const bool turns = options.adjustStems && !isShared;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CStemChunk* stem : event->CollectStems()) {
            if (!CoversVoice(stem->GetVoice()))
                continue;
            // Turned before the slurs are placed, since those depend on where the stem points.
            if (turns && stem->GetGraceKind() == 0) // Small notes keep their stems up.
                stem->TurnToUsualSide(transaction);
            if (isShared)
                MoveSlursWithNotes(transaction, *stem);
            else
                stem->ReplaceSlurs(transaction);
        }
    }
}

} // namespace vx
