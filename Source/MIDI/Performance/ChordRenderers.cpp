/*
 * Turns marks that join chords or notes into changed velocities, times and lengths, or into extra
 * generated notes. The constructors register the heads and the measures that a mark depends on.
 * Prepare then works out what the group shares, such as the key order of an arpeggio, and Play
 * uses it for one note at a time. Where a mark cannot be played, the methods return early and
 * leave the notes as they are.
 */
#include "MIDI/Performance/ChordRenderers.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr int32_t MostModulation = 16383;
constexpr int32_t WholeSpread = 128; // of an arpeggio: over all the time that its shortest note lasts

int32_t Round(double ticks) { return static_cast<int32_t>(std::lround(ticks)); }

int32_t StartTimeOf(const CDurationChunk& stem)
{
    // Each stem is measured in its own bar, so stems from different bars give times that can be
    // compared.
    const CMidiSystem& bar = MidiMeasureOf(stem.GetMeasure())->GetSystem();
    return bar.GetStartTime() + WrittenTicks(stem, bar).start;
}

std::vector<const CNoteChunk*> CollectNotesUnder(const CArpeggioChunk& arpeggio)
{
    std::vector<const CNoteChunk*> notes;
    for (const CStemChunk* stem : arpeggio.GetVerticalEvent()->CollectStems()) {
        for (const auto& note : stem->GetNotes()) {
            // A part above or below means that the arpeggio goes on there, so that side has no
            // limit here; otherwise the top or bottom position is itself included.
            if ((arpeggio.GetUpper() != nullptr || note->GetPosition() <= arpeggio.GetTop()) &&
                (arpeggio.GetLower() != nullptr || note->GetPosition() >= arpeggio.GetBottom()))
                notes.push_back(note.get());
        }
    }
    return notes;
}

/// Empty when one of them does not sound.
std::vector<CMidiNote*> CollectSoundingNotes(const CStemChunk& stem)
{
    std::vector<CMidiNote*> notes;
    for (const auto& head : stem.GetNotes()) {
        CMidiNote* note = MidiNoteOf(head.get());
        if (note == nullptr || note->GetDuration() == 0)
            return {};
        notes.push_back(note);
    }
    return notes;
}

} // namespace

void CMidiVelocityAsMod::Prepare()
{
    if (GetNotes().empty())
        return;
    int32_t sum = 0;
    for (const CMidiNote* note : GetNotes())
        sum += note->GetVelocity();
    const CMidiNote& first = *GetNotes().front();
    // Notes of a chord can start at different offsets, so the event goes to the earliest of them
    // and not simply to the first.
    const auto earliest = std::min_element(GetNotes().begin(), GetNotes().end(), [](const auto* a, const auto* b) {
        return a->GetTimeOffset() < b->GetTimeOffset();
    });
    auto event = std::make_unique<CMidiControlEvent>(home.GetMidi().NextObjectId());
    // The mean is cut to a whole number first: 80 and 91 give 85. Multiplying before the division
    // by KeyCount keeps small means from ending up as 0.
    event->SetControl(
        {controller::Modulation, sum / static_cast<int32_t>(GetNotes().size()) * MostModulation / KeyCount});
    event->SetInstrument(first.GetInstrument());
    event->SetOrder(-first.GetOrder()); // before the chord
    Generate(std::move(event), home, (*earliest)->GetTimeOffset());
}

// Crescendo

// Each measure of the line is tied to its neighbours, and so all of them are rendered together.
CMidiCrescendo::CMidiCrescendo(CMidiMeasure& home, const CRelativeDynamicChunkData& line)
    : CMidiMarkGroup(Kind::Crescendo, home), line(line),
      barsBefore(home.GetScoreMeasure()->GetIndex() - line.GetFirstPiece()->GetMeasure()->GetIndex())
{
    if (line.GetFirstPiece()->GetMeasure() != home.GetScoreMeasure())
        ReachIntoPreviousMeasure();
    if (line.GetLastPiece()->GetMeasure() != home.GetScoreMeasure())
        ReachIntoNextMeasure();
}

int32_t FindVelocity(const CRelativeDynamicChunkData& line, int32_t time)
{
    const CDurationChunk &first = *line.GetCovered().front(), &last = *line.GetCovered().back();
    const int32_t start = StartTimeOf(first);
    const int32_t length = &first != &last
                               ? StartTimeOf(last) - start
                               : WrittenTicks(first, MidiMeasureOf(first.GetMeasure())->GetSystem()).GetLength();
    // The inner maximum keeps the range valid when the last chord is not after the first. Times
    // outside the line give its begin or end velocity. From 50 to 90 over 960 ticks, 240 ticks in:
    // 240 * 40 / 960 = 10, so 60.
    const int64_t passed = std::clamp(time - start, 0, std::max(length, 0));
    const int32_t growth = line.GetEndVelocity() - line.GetBeginVelocity();
    return line.GetBeginVelocity() + static_cast<int32_t>(length > 0 ? passed * growth / length : 0);
}

void CMidiCrescendo::Play(CMidiNote& note)
{
    const CDurationChunk& stem = *note.GetNoteChunk()->GetStem();
    if (line.GetBeginVelocity() == line.GetEndVelocity() || !line.Shapes(stem))
        return;
    // Uses the written start of the chord, so notes that another mark has delayed still get the
    // same velocity as the rest.
    const int32_t velocity = FindVelocity(line, StartTimeOf(stem));
    note.SetVelocities(velocity, velocity, false);
    note.SetOffVelocities(velocity, velocity, false);
}

// Arpeggio

CMidiArpeggio::CMidiArpeggio(CMidiMeasure& home, const CArpeggioChunk& arpeggio)
    : CMidiMarkGroup(Kind::Arpeggio, home), arpeggio(arpeggio)
{
    for (const CNoteChunk* note : CollectNotesUnder(arpeggio))
        AddHead(*note);
    // The delays depend on the keys of the whole chain, so the measures of its other staves join
    // too.
    for (const CArpeggioChunk* other : arpeggio.GetChain()) {
        if (CMidiMeasure* measure = MidiMeasureOf(other->GetVerticalEvent()->GetMeasure()))
            AddMeasure(*measure);
    }
}

void CMidiArpeggio::Prepare()
{
    const std::vector<CArpeggioChunk*> chain = arpeggio.GetChain();
    std::optional<int32_t> start;
    int32_t shortest = INT32_MAX;
    for (const CArpeggioChunk* member : chain) {
        for (const CNoteChunk* note : CollectNotesUnder(*member)) {
            const auto& stem = static_cast<const CStemChunk&>(*note->GetStem());
            const WrittenTicks written(stem, home.GetSystem());
            // The notes must start together. If they do not, spread stays 0 and Play leaves them
            // alone.
            if (start.value_or(written.start) != written.start)
                return;
            start = written.start;
            const StemArticulations& marks = stem.GetArticulations();
            const int percent = marks.IsHeard(marks.staccato, marks.staccatoPercent) ? marks.staccatoPercent : 100;
            shortest = std::min(shortest, written.GetLength() * percent / 100);
            keys.push_back(note->GetMidiKey());
        }
    }
    std::sort(keys.begin(), keys.end());
    // The same key in two staves takes one place in the order, so both notes begin together.
    keys.erase(std::unique(keys.begin(), keys.end()), keys.end());
    if (chain.front()->GetKind() == CArpeggioChunk::WithArrow)
        std::reverse(keys.begin(), keys.end());
    // A shortest note of 480 ticks with a spread of 64 gives 480 * 64 / 128 = 240.
    spread = start ? static_cast<int32_t>(int64_t{shortest} * chain.front()->GetSpread() / WholeSpread) : 0;
}

void CMidiArpeggio::Play(CMidiNote& note)
{
    // The later notes of a tie are not struck, so they get no delay.
    if (spread == 0 || note.GetPrevTiedNote() != nullptr)
        return;
    const auto before = std::find(keys.begin(), keys.end(), note.GetNoteChunk()->GetMidiKey()) - keys.begin();
    // With four keys and a spread of 240 the delays are 0, 60, 120 and 180.
    const int32_t delay = Round(double(before) * spread / keys.size());
    if (delay >= note.GetDuration())
        return;
    note.SetDuration(note.GetDuration() - delay);
    note.SetTimeOffset(note.GetTimeOffset() + delay);
}

// Glissando

CMidiGlissando::CMidiGlissando(CMidiMeasure& home, const CGlissChunkData& glissando)
    : CMidiMarkGroup(Kind::Glissando, home), glissando(glissando)
{
    // Play reads the time and pitch of the target, so each bar up to that one belongs to the
    // group.
    const int lastBar = glissando.GetEndNote()->GetMeasure()->GetIndex();
    for (int bar = home.GetSystem().GetIndex() + 1; bar <= lastBar; ++bar)
        AddMeasure(*home.GetTrack().GetMeasure(bar));
    AddHead(*glissando.GetStartNote());
}

void CMidiGlissando::Play(CMidiNote& note)
{
    const CMidiNote* target = MidiNoteOf(glissando.GetEndNote());
    if (target == nullptr || target->GetTrack() != note.GetTrack() || note.GetNextTiedNote() != nullptr ||
        target->GetPrevTiedNote() != nullptr)
        return;
    const int32_t steps = std::abs(target->GetPitch() - note.GetPitch());
    const bool slidesOn = glissando.GetEndNote()->GetOutgoingGlissando() != nullptr;
    const int32_t length =
        target->GetAbsoluteTime() - note.GetAbsoluteTime() - (slidesOn ? target->GetDuration() / 2 : 0);
    if (steps <= 1 || length <= 0)
        return;

    const double each = double(length) / steps;
    // Rounded up so that the first note lasts at least one tick even with more steps than ticks.
    // From 60 to 64 over 480 ticks there are four steps of 120, with 61, 62 and 63 generated at
    // 120, 240 and 360.
    const auto firstLength = static_cast<int32_t>(std::ceil(each));
    SetPlayedLength(note, firstLength);
    const int direction = target->GetPitch() > note.GetPitch() ? 1 : -1;
    CMidiNote* last = &note;
    for (int32_t step = 1, start = firstLength; step < steps; ++step) {
        // Rounding up the first note can push the last one too far: 3 steps in 10 ticks give 4 +
        // 6.67, so 11, which is cut to 10. A step that has no tick left is skipped.
        const int32_t end = std::min(Round(firstLength + step * each), length);
        if (end == start)
            continue;
        CMidiNote& next = GenerateAcrossBars(note, note.GetAbsoluteTime() + start, end - start, *last);
        // From 60 to 100 in four steps, the generated notes get 60, 70 and 80.
        const double louder = double(step - 1) * (target->GetVelocity() - note.GetVelocity()) / steps;
        next.SetSound({note.GetPitch() + step * direction, Round(note.GetVelocity() + louder)});
        last = &next;
        start = end;
    }
}

// Tremolo between two chords

double FindTremoloInterval(const CMidiMeasure& home, const CDurationChunk& chord, int strokeCount)
{
    // With 480 ticks to a quarter and three strokes this is 60; inside a triplet it becomes 60 * 2
    // / 3 = 40.
    double interval = std::ldexp(home.GetMidi().GetDivision(), -strokeCount);
    for (size_t i = 0; const CTupletChunkData* tuplet = chord.GetTuplet(i); ++i)
        interval *= static_cast<double>(tuplet->GetNormalCount()) / tuplet->GetActualCount();
    return interval;
}

CMidiAltTremolo::CMidiAltTremolo(CMidiMeasure& home, const CLongTremoloChunkData& tremolo)
    : CMidiMarkGroup(Kind::AlternatingTremolo, home), tremolo(tremolo)
{
    AddChord(*tremolo.GetFirstStem());
    if (tremolo.GetSecondStem()->GetMeasure() == home.GetScoreMeasure())
        AddChord(*tremolo.GetSecondStem());
    else
        ReachIntoNextMeasure();
}

// The first chord is the first stroke and the second chord the last one; copies of both come between them.
void CMidiAltTremolo::Prepare()
{
    const std::vector<CMidiNote*> chords[] = {CollectSoundingNotes(*tremolo.GetFirstStem()),
                                              CollectSoundingNotes(*tremolo.GetSecondStem())};
    if (chords[0].empty() || chords[1].empty() || chords[1].front()->GetTrack() != &home.GetTrack())
        return;
    const auto leadsOn = [](const CMidiNote* note) { return note->GetNextTiedNote() || note->GetNextOrnamentNote(); };
    const auto isLedTo = [](const CMidiNote* note) { return note->GetPrevTiedNote() != nullptr; };
    const CMidiSystem& secondBar = chords[1].front()->GetMeasure()->GetSystem();
    const WrittenTicks first(*tremolo.GetFirstStem(), home.GetSystem());
    const WrittenTicks second(*tremolo.GetSecondStem(), secondBar);
    const int32_t start = home.GetSystem().GetStartTime() + first.start;
    const int32_t length = first.GetLength() + second.GetLength();
    const double interval = FindTremoloInterval(home, *tremolo.GetFirstStem(), tremolo.GetStrokes());
    // These conditions are tested before a note is changed, so a refused tremolo leaves both
    // chords as written. The chords must adjoin, and no tie may lead on from the first or into the
    // second.
    if (start + first.GetLength() != secondBar.GetStartTime() + second.start || interval < 1 ||
        interval > second.GetLength() || secondBar.GetIndex() > home.GetSystem().GetIndex() + 1 ||
        std::any_of(chords[0].begin(), chords[0].end(), leadsOn) ||
        std::any_of(chords[1].begin(), chords[1].end(), isLedTo))
        return;

    // This is at least 1, since the interval is no shorter than a tick by now.
    const int32_t played = Round(interval * 2 / 3);
    for (CMidiNote* note : chords[0])
        SetPlayedLength(*note, played);
    std::vector<CMidiNote*> lastOf[] = {chords[0], chords[1]};
    int stroke = 1;
    // With 960 ticks and an interval of 120 the copies are strokes 1 to 6, the odd ones from the
    // second chord; stroke 7 at 840 is left for the second chord itself.
    for (; stroke * interval < length - interval; ++stroke) {
        for (size_t index = 0; index < chords[stroke % 2].size(); ++index) {
            CMidiNote*& last = lastOf[stroke % 2][index];
            last = &GenerateAcrossBars(*chords[stroke % 2][index], start + Round(stroke * interval), played, *last);
        }
    }
    // Counted from the start of the second chord's bar, and kept at least one tick before the
    // chord's end, so that the duration below cannot become 0.
    const int32_t offset = std::min(start + Round(stroke * interval) - secondBar.GetStartTime(), second.end - 1);
    for (CMidiNote* note : chords[1]) {
        note->SetNextTiedNote(nullptr);
        note->SetDuration(std::min(played, second.end - offset));
        note->SetTimeOffset(offset);
    }
}

} // namespace vx
