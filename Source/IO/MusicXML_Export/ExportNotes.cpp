// The notes and rests of an exported file, and the time at which each is written.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/SungNotes.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace vx {

namespace {

constexpr const char* StolenByGraceNotes = "25"; // percent of the note before them; few programs ask how much it is

/// A whole rest that stands alone does, whatever the metre is.
bool FillsItsMeasure(const CDurationChunk& chunk)
{
    return chunk.GetMeasure()->GetWholeMeasureRest() == &chunk && chunk.GetDots() == 0;
}

const CNoteChunk* AsHead(const CNoteBaseChunk* note)
{
    return note->tag == tags::Note ? static_cast<const CNoteChunk*>(note) : nullptr;
}

std::string LetterOf(int diatonicStep) { return {musicxml::StepLetters[diatonicStep % StepsInOctave]}; }

/// Octaves count from the one below the lowest C of a piano.
int OctaveOf(int diatonicStep) { return diatonicStep / StepsInOctave - 1; }

} // namespace

// Time

/// This is the rule by which the score times its events, but in divisions, which lose nothing in tuplets.
int64_t MusicXMLExporter::VoiceTimes::FindOnset(const CVerticalEventChunk& event) const
{
    int64_t onset = 0;
    bool onlyLongRests = true;
    for (const CDurationChunk* chunk : event.CollectVoices()) {
        onset = std::max(onset, ends[chunk->GetVoice()]);
        onlyLongRests &= chunk->IsLongRest();
    }
    return onset <= lastOnset && !onlyLongRests ? lastOnset + lastShortest : onset;
}

/// Fills the lists of events and voices.
void MusicXMLExporter::TimeEvents(const CMeasure& measure)
{
    voices = {};
    eventTimes.clear();
    voiceEntries = {};
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (!event->IsGrace()) {
            TimeVoices(*event);
            continue;
        }
        const CVerticalEventChunk* next = event->NextVerticalEvent(true, true);
        const int64_t onset =
            next != nullptr ? voices.FindOnset(*next) : *std::max_element(voices.ends.begin(), voices.ends.end());
        eventTimes.push_back({event, onset});
        const std::vector<CDurationChunk*> chunks = event->CollectVoices();
        for (const CDurationChunk* chunk : chunks)
            voiceEntries[chunk->GetVoice()].push_back({chunk, eventTimes.back(), onset, 0, chunk == chunks.front()});
    }
}

void MusicXMLExporter::TimeVoices(const CVerticalEventChunk& event)
{
    const std::vector<CDurationChunk*> chunks = event.CollectVoices();
    const int64_t onset = voices.FindOnset(event);
    eventTimes.push_back({&event, onset});
    int64_t shortest = INT32_MAX;
    for (const CDurationChunk* chunk : chunks) {
        int64_t& end = voices.ends[chunk->GetVoice()];
        int64_t length = std::max(chunk->GetScaledLength(divisions), 1);
        shortest = std::min(shortest, length);
        if (chunk->IsLongRest() && event.GetMeasure()->GetTimeSignature() != nullptr)
            length = std::clamp<int64_t>(barLength, 1, length);
        if (FillsItsMeasure(*chunk))
            length = std::max<int64_t>(barLength, 1);
        const int64_t start = chunk->IsLongRest() ? end : onset;
        voiceEntries[chunk->GetVoice()].push_back({chunk, eventTimes.back(), start, length, chunk == chunks.front()});
        end = start + length;
    }
    if (!std::all_of(chunks.begin(), chunks.end(), [](const CDurationChunk* chunk) { return chunk->IsLongRest(); })) {
        voices.lastOnset = onset;
        voices.lastShortest = shortest;
    }
}

// Voices

/// Other programs lose a slur that ends before it has begun. So when one leads to another voice, that is written later.
void MusicXMLExporter::OrderVoices()
{
    std::vector<std::pair<int, int>> changes; // of voice, by a slur
    for (const std::vector<VoiceEntry>& entries : voiceEntries) {
        for (const VoiceEntry& entry : entries) {
            for (const CLongChunkData* spanner : entry.chunk->GetSpanners(tags::Slur)) {
                const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
                const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
                if (&slur.GetStemAt(CSlurChunkData::End) == entry.chunk &&
                    first.GetMeasure() == entry.chunk->GetMeasure())
                    changes.emplace_back(first.GetVoice(), entry.chunk->GetVoice());
            }
        }
    }
    const auto countLost = [&](const VoiceOrder& order) {
        return std::count_if(changes.begin(), changes.end(), [&](const auto& change) {
            return std::find(order.begin(), order.end(), change.first) >
                   std::find(order.begin(), order.end(), change.second);
        });
    };
    std::iota(voiceOrder.begin(), voiceOrder.end(), 0);
    for (VoiceOrder order = voiceOrder;
         countLost(voiceOrder) > 0 && std::next_permutation(order.begin(), order.end());) {
        if (countLost(order) < countLost(voiceOrder))
            voiceOrder = order;
    }
}

/// A spanner from one voice to another may be ended before it begins.
bool MusicXMLExporter::IsWrittenBefore(const CDurationChunk& chunk, const CDurationChunk& other) const
{
    const auto placeOf = [&](const CDurationChunk& one) {
        return std::find(voiceOrder.begin(), voiceOrder.end(), one.GetVoice());
    };
    return chunk.GetMeasure() == other.GetMeasure() && placeOf(chunk) < placeOf(other);
}

bool MusicXMLExporter::IsMereGap(const VoiceEntry& entry) const
{
    const CDurationChunk& rest = *entry.chunk;
    const std::vector<LyricSyllable>& lyrics = rest.GetVerticalEvent()->GetLyrics();
    return rest.tag == tags::Rest && rest.IsHidden() && rest.GetFermata() == 0 && rest.GetTuplet(0) == nullptr &&
           (!entry.isFirst || std::all_of(lyrics.begin(), lyrics.end(), std::mem_fn(&LyricSyllable::IsEmpty)));
}

/// Whether it is nothing but the silence around notes that are shown on another staff. As a rest, it would make their
/// voice one of this staff: some programs then count more voices than a staff can have there, and leave notes out.
bool MusicXMLExporter::IsGapOfVisitors(const VoiceEntry& entry) const
{
    if (!IsMereGap(entry))
        return false;
    const std::vector<VoiceEntry>& voice = voiceEntries[entry.chunk->GetVoice()];
    return std::any_of(voice.begin(), voice.end(), [](const VoiceEntry& other) {
        return other.chunk->HoldsNotes() && !other.chunk->IsAllOnOwnStaff();
    });
}

// Notes and rests. A length of 0 stands for a grace note.

void MusicXMLExporter::WriteVoice(const CDurationChunk& chunk, int64_t length, bool withLyrics)
{
    if (chunk.GetFirstNote() != nullptr)
        WriteStemNotes(chunk, length, withLyrics);
    else
        WriteRest(chunk, length, withLyrics);
}

void MusicXMLExporter::WriteRest(const CDurationChunk& rest, int64_t length, bool withLyrics)
{
    xml.Open("note", {{"print-object", rest.IsHidden() ? "no" : nullptr}});
    if (length == 0)
        xml.WriteEmptyElement("grace");
    xml.WriteEmptyElement("rest");
    WriteNoteBody(rest, nullptr, length);
    if (const auto staff = GetStaffNumber(staffIndex))
        xml.WriteIntElement("staff", *staff);
    WriteNotations(rest, nullptr, true);
    if (withLyrics)
        WriteLyrics(rest);
    xml.EndElement();
}

/// Other programs draw a line from a wrong place where its staff has nothing that begins with it.
void MusicXMLExporter::WriteGap(const CDurationChunk& rest, int64_t length, int32_t durationCode,
                                const std::vector<int64_t>& lines)
{
    const bool isDivided =
        std::any_of(lines.begin(), lines.end(), [&](int64_t line) { return line > now && line < now + length; });
    const bool isPlain = rest.GetDots() == 0 && length % 2 == 0 && durationCode < duration::HundredTwentyEighth &&
                         length * QuarterNote == int64_t{DurationLength(durationCode, 0)} * divisions;
    if (isDivided && isPlain) {
        WriteGap(rest, length / 2, durationCode + 1, lines);
        WriteGap(rest, length / 2, durationCode + 1, lines);
        return;
    }
    if (durationCode == rest.GetDurationCode()) {
        WriteRest(rest, length, true);
    }
    else {
        xml.Open("note", {{"print-object", "no"}});
        xml.WriteEmptyElement("rest");
        xml.WriteIntElement("duration", length);
        xml.WriteIntElement("voice", GetVoiceNumber(rest.GetVoice()));
        WriteNoteType("type", durationCode);
        if (const auto staff = GetStaffNumber(staffIndex))
            xml.WriteIntElement("staff", *staff);
        xml.EndElement();
    }
    now += length;
}

/// It serves the stems of a tablature too.
void MusicXMLExporter::WriteStemNotes(const CDurationChunk& stem, int64_t length, bool withLyrics)
{
    const auto* chord = dynamic_cast<const CStemChunk*>(&stem);
    if (chord != nullptr && chord->GetArticulations().sforzato != 0) {
        const int32_t kind = chord->GetArticulations().sforzato == 1 ? musicxml::Sforzato : musicxml::Sforzando;
        WriteDynamics("below", kind, {}, DynamicMarkVelocity(kind));
    }

    const CVerticalEventChunk& event = *stem.GetVerticalEvent();
    const bool isCrushed = event.GetGraceKind() != CVerticalEventChunk::Appoggiatura;
    // Beamed ones have no slash, and nothing else would say that they come before the beat.
    const char* const stolen = isCrushed && stem.HasBeam() ? StolenByGraceNotes : nullptr;
    // Other programs show the stem of an unseen note, and its beam and the number of its tuplet unless it has no room.
    const char* const unseen = stem.IsHidden() ? "no" : nullptr;
    const bool hasStem = chord != nullptr && stem.GetDurationCode() > duration::Whole && !stem.IsHidden();
    for (const CNoteBaseChunk* note = stem.GetFirstNote(); note != nullptr; note = stem.GetNextNote(note)) {
        const bool first = note == stem.GetFirstNote();
        xml.Open("note", {{"print-object", unseen}, {"print-spacing", unseen}});
        if (length == 0)
            xml.WriteEmptyElement(
                "grace", {{"steal-time-previous", stolen}, {"slash", isCrushed && !stem.HasBeam() ? "yes" : "no"}});
        if (!first)
            xml.WriteEmptyElement("chord");
        WritePitch(*note);
        WriteNoteBody(stem, note, length);
        xml.WriteTextElement("stem", !hasStem ? "none" : stem.IsStemDown() ? "down" : "up");
        WriteHeadKind(AsHead(note));
        if (const auto staff = GetStaffNumber(FindShownStaff(AsHead(note))))
            xml.WriteIntElement("staff", *staff);
        WriteBeams(stem);
        WriteNotations(stem, note, first);
        if (withLyrics && first)
            WriteLyrics(stem);
        xml.EndElement();
    }
}

void MusicXMLExporter::WritePitch(const CNoteBaseChunk& note)
{
    const CNoteChunk* head = AsHead(&note);
    const CVerticalEventChunk& event = *note.GetVerticalEvent();
    if (head != nullptr && event.GetClefForStaff(head->GetPosition()).GetKind() == CClefChunk::Percussion) {
        const int lines = event.GetMeasureForStaff(head->GetPosition())->GetVisibleLineCount();
        const int step = std::max(
            StepOf(head->GetPosition()) - ReferenceStep + musicxml::UnpitchedStepAtReference(lines), StepsInOctave);
        xml.Open("unpitched");
        xml.WriteTextElement("display-step", LetterOf(step).c_str());
        xml.WriteIntElement("display-octave", OctaveOf(step));
        xml.EndElement();
        return;
    }

    const int transposition =
        SoundsAsWritten(*current.part) ? event.GetStaff()->GetVoiceInstrument(0).GetTranspose() : 0;
    const SpelledPitch pitch = head != nullptr ? SpelledPitch{head->GetStem()->GetOctaveShift(),
                                                              head->ComputeDiatonicStep(), head->ComputeAlteration()}
                                               : musicxml::SpellWithSharps(note.GetMidiKey() + transposition);
    xml.Open("pitch");
    xml.WriteTextElement("step", LetterOf(pitch.step).c_str());
    if (pitch.alteration != 0)
        xml.WriteIntElement("alter", pitch.alteration);
    xml.WriteIntElement("octave", OctaveOf(pitch.step) + pitch.octave);
    xml.EndElement();
}

void MusicXMLExporter::WriteNoteBody(const CDurationChunk& chunk, const CNoteBaseChunk* note, int64_t length)
{
    if (length != 0)
        xml.WriteIntElement("duration", length);
    if (note != nullptr && note->GetIncomingTie() != nullptr && !IsCutOff(*note->GetIncomingTie()))
        xml.WriteEmptyElement("tie", {{"type", "stop"}});
    if (note != nullptr && note->GetOutgoingTie() != nullptr && !IsCutOff(*note->GetOutgoingTie()))
        xml.WriteEmptyElement("tie", {{"type", "start"}});
    const CNoteChunk* head = note == nullptr ? nullptr : AsHead(note);
    if (head != nullptr) {
        if (const CString id = FindInstrumentId(*head); !id.IsEmpty())
            xml.WriteEmptyElement("instrument", {{"id", id}});
    }

    // A note that is shown on another staff stays in its voice: there the same number may be taken.
    xml.WriteIntElement("voice", GetVoiceNumber(chunk.GetVoice()));
    if (!FillsItsMeasure(chunk)) // Other programs would put it on the first beat.
        WriteNoteType("type", chunk.GetDurationCode());
    for (int dot = 0; dot < chunk.GetDots(); ++dot)
        xml.WriteEmptyElement("dot");

    const uint8_t accidental = head == nullptr ? 0 : head->GetAccidental();
    // One that only reminds is not called "cautionary": other programs would print it in parentheses.
    if (const char* name = NameOf(musicxml::Accidentals, CNoteChunk::SignOf(accidental)))
        xml.WriteTextElement("accidental", name,
                             {{"parentheses", accidental != CNoteChunk::SignOf(accidental) ? "yes" : "no"}});
    if (const auto ratio = chunk.GetTupletRatio(); ratio && length != 0) {
        xml.Open("time-modification");
        xml.WriteIntElement("actual-notes", ratio->actual);
        xml.WriteIntElement("normal-notes", ratio->normal);
        xml.EndElement();
    }
}

void MusicXMLExporter::WriteHeadKind(const CNoteChunk* head)
{
    for (const musicxml::NoteHead& known : musicxml::NoteHeads) {
        if (head != nullptr && known.kind == head->GetHeadKind())
            xml.WriteTextElement("notehead", known.name, {{"filled", known.filled}});
    }
}

void MusicXMLExporter::WriteNoteType(const char* element, int32_t durationCode)
{
    if (const char* name = NameOf(musicxml::NoteTypes, durationCode))
        xml.WriteTextElement(element, name);
}

void MusicXMLExporter::WriteBeams(const CDurationChunk& stem)
{
    const CDurationChunk::BeamLevels joined = stem.GetBeamLevels(true);
    const CDurationChunk::BeamLevels hooked = stem.GetBeamLevels(false);
    for (int level = 0; level < std::max(hooked.left, hooked.right); ++level) {
        const char* kind = level < joined.left    ? (level < joined.right ? "continue" : "end")
                           : level < joined.right ? "begin"
                           : level < hooked.left  ? "backward hook"
                                                  : "forward hook";
        xml.WriteTextElement("beam", kind, {{"number", level + 1}});
    }
}

/// Whether a hyphen leads to the syllable, be it from a note of another voice.
static bool ContinuesWord(const CVerticalEventChunk& event, int verse)
{
    for (const CVerticalEventChunk* before = event.PrevVerticalEvent(false, false); before != nullptr;
         before = before->PrevVerticalEvent(false, false)) {
        const LyricSyllable syllable = before->GetLyric(verse);
        if (!syllable.IsEmpty() && !syllable.IsHeldOn())
            return syllable.separator == LyricSyllable::Hyphen;
    }
    return false;
}

/// A score has the words of all voices in one place. They go to the first one, but for those that it cannot sing. Words
/// that the score does not show are for nobody: other programs show all that a file has.
void MusicXMLExporter::WriteLyrics(const CDurationChunk& chunk)
{
    if (score.GetDocument().GetPageInt(setting::Lyrics) == setting::HideLyrics)
        return;
    const CVerticalEventChunk& event = *chunk.GetVerticalEvent();
    for (int verse = 0; verse < static_cast<int>(event.GetLyrics().size()); ++verse) {
        const LyricSyllable& syllable = event.GetLyrics()[verse];
        const int first = event.CollectVoices().front()->GetVoice();
        if (syllable.IsEmpty() || syllable.IsHeldOn() || FindVoiceOfVerse(event, verse, first) != chunk.GetVoice())
            continue;
        const bool continuesWord = ContinuesWord(event, verse);
        const bool wordGoesOn = syllable.separator == LyricSyllable::Hyphen;
        xml.Open("lyric", {{"number", verse + 1}});
        xml.WriteTextElement("syllabic",
                             continuesWord ? (wordGoesOn ? "middle" : "end") : (wordGoesOn ? "begin" : "single"));
        xml.WriteTextElement("text", syllable.text);
        const CVerticalEventChunk* next = event.NextVerticalEvent(false, false);
        // Within a word the hyphen says so, where other programs would print a line.
        if (!wordGoesOn && next != nullptr && next->GetLyric(verse).IsHeldOn())
            xml.WriteEmptyElement("extend");
        xml.EndElement();
    }
}

/// A head on a staff of another MusicXML part counts as standing on its own.
int MusicXMLExporter::FindShownStaff(const CNoteChunk* head) const
{
    const int32_t flag = head == nullptr ? PositionOnOwnStaff : StaffFlagOf(head->GetPosition());
    const int offset = flag == PositionOnStaffAbove ? -1 : flag == PositionOnStaffBelow ? 1 : 0;
    return std::clamp(staffIndex + offset, 0, GetStaffCount() - 1);
}

/// Empty when the note need not say it.
CString MusicXMLExporter::FindInstrumentId(const CNoteChunk& head) const
{
    const ExportPart& part = *current.part;
    if (part.staves.front()->IsPercussion())
        return part.id + "-M" + std::to_string(head.GetMidiKey()).c_str();
    if (!current.namesInstruments)
        return CString();
    return part.instrumentIds.at(&part.staves[staffIndex]->GetVoiceInstrument(head.GetVoice()));
}

} // namespace vx
