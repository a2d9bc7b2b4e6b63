// Stems and beams on their way into the score.

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/HiddenVoices.h"
#include "Recognition/notes/LooseTremolos.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"

#include <map>

namespace vx {

namespace {

constexpr int ShortestBeamedNote = duration::Quarter + 5;
constexpr int EmptyDiamond = 4; // as in the score's head kinds
constexpr int8_t Above = -1, Below = 1, DownBowAbove = -1, UpBowAbove = -2;

/// What a mark of the recogniser is in the score
struct MarkRule
{
    int8_t StemArticulations::*field;
    std::uint32_t above;
    std::uint32_t below;
};
/// What has a stroke through it is a mordent to the recogniser, as in MusicXML, and an inverted mordent to the score,
/// which also has no other mark for a wedge than the dot.
constexpr MarkRule MarkRules[] = {
    {&StemArticulations::staccato, NoteMark::StaccatoAbove, NoteMark::StaccatoBelow},
    {&StemArticulations::accent, NoteMark::AccentAbove, NoteMark::AccentBelow},
    {&StemArticulations::strongAccent, NoteMark::StrongAccentAbove, NoteMark::StrongAccentBelow},
    {&StemArticulations::tenuto, NoteMark::TenutoAbove, NoteMark::TenutoBelow},
    {&StemArticulations::turn, NoteMark::Turn, 0},
    {&StemArticulations::mordent, NoteMark::InvertedMordentAbove, NoteMark::InvertedMordentBelow},
    {&StemArticulations::invertedMordent, NoteMark::MordentAbove, NoteMark::MordentBelow},
};

constexpr std::uint32_t Bows = NoteMark::DownBow | NoteMark::UpBow,
                        Fermatas = NoteMark::FermataAbove | NoteMark::FermataBelow;
constexpr std::uint32_t WrittenMarks()
{
    std::uint32_t marks = Bows | Fermatas;
    for (const MarkRule& rule : MarkRules)
        marks |= rule.above | rule.below;
    return marks;
}
static_assert(WrittenMarks() == NoteMark::AfterLast - 1, "a mark is found and never written");

constexpr std::uint32_t MarksBelow()
{
    std::uint32_t marks = NoteMark::FermataBelow;
    for (const MarkRule& rule : MarkRules)
        marks |= rule.below;
    return marks;
}
static_assert(MarksBelow() == NoteMark::AllBelow, "AllBelow lacks a mark");

void WriteMarks(const CLocStem& stem, CStemChunk& chunk)
{
    const std::uint32_t marks = stem.marks;
    StemArticulations articulations = StemArticulations::FromSettings();
    for (const MarkRule& rule : MarkRules)
        articulations.*rule.field = marks & rule.below ? Below : marks & rule.above ? Above : 0;
    articulations.bowing = marks & NoteMark::DownBow ? DownBowAbove : marks & NoteMark::UpBow ? UpBowAbove : 0;
    articulations.tremoloStrokes = uint8_t(stem.tremoloStrokes);
    chunk.SetArticulations(articulations);
    if (marks & Fermatas)
        chunk.SetParam(CDurationChunk::Fermata, marks & NoteMark::FermataBelow ? Below : Above);
}

/// The shift is that of a stem that stands on another staff than its beam, and so than the cursor.
CStemChunk* EmitStem(CLocStem& stem, CScoreBuilder& builder, int cursor, CLocStem::End end, int staffShift,
                     CBeamChunkData* beam)
{
    const bool isUp = end == CLocStem::Upper;
    const int x = std::min(stem.stemRect.left - 1, stem.notesRect.left);
    const int code = std::min(stem.DurationCode(end), ShortestBeamedNote);
    CStemChunk* chunk = builder.AddStem(cursor, x, code, stem.dots, isUp, beam);
    if (chunk == nullptr)
        return nullptr;
    if (const auto [left, right] = stem.ends[end].beams; left != right)
        chunk->SetParam(CDurationChunk::HookDirection, right > left);
    WriteMarks(stem, *chunk);
    for (const int index : stem.OrderedNotes()) {
        const CLocNote& note = stem.notes[index];
        const CRect rect(std::min(note.headRect.left, stem.stemRect.left), note.headRect.top,
                         std::max(note.headRect.right, stem.stemRect.right), note.headRect.bottom);
        CNoteChunk* head = builder.AddNoteToStem(note.position, note.accidental, staffShift + note.staffShift, rect);
        if (head != nullptr && note.isDiamond)
            head->SetParam(CNoteChunk::HeadKindParam, EmptyDiamond);
    }
    builder.SetStemLength(cursor, *chunk, isUp, stem.stemRect);
    stem.emitted = true;
    return chunk;
}

struct ChordCount
{
    int ofTwoStems = 0, ofOneStem = 0, single = 0;
};

ChordCount CountChords(const std::vector<CLocStem>& stems, const Span& columns)
{
    ChordCount count;
    for (const CLocStem& stem : stems) {
        if (stem.stemless || stem.notesRect.left < columns.first || stem.notesRect.left >= columns.end)
            continue;
        const bool hasOther = std::any_of(stems.begin(), stems.end(), [&](const CLocStem& other) {
            return !other.stemless && other.pointsDown != stem.pointsDown &&
                   other.notesRect.left < stem.notesRect.right && other.notesRect.right > stem.notesRect.left;
        });
        ++(hasOther ? count.ofTwoStems : stem.notes.Count() > 1 ? count.ofOneStem : count.single);
    }
    return count;
}

/// Whether a chord without a stem is that of two voices. So are the other chords of such a staff, and all else in its
/// bar.
bool IsOfTwoVoices(const CLocStem& chord, const StaffLocData& staff)
{
    const std::vector<Span> bars = staff.Bars();
    const auto bar =
        std::find_if(bars.begin(), bars.end(), [&](const Span& span) { return chord.notesRect.left < span.end; });
    const ChordCount onStaff = CountChords(staff.stems, {bars.front().first, bars.back().end});
    const ChordCount inBar = CountChords(staff.stems, bar == bars.end() ? bars.back() : *bar);
    return onStaff.ofTwoStems > 4 * onStaff.ofOneStem && inBar.ofOneStem + inBar.single == 0;
}

/// Where a half note and a quarter stand on one stem, each belongs to another voice.
std::vector<CLocStem> DivideByFill(const CLocStem& stem)
{
    std::vector<CLocStem> voices(2, stem);
    for (const bool filled : {false, true}) {
        CLocStem& voice = voices[filled];
        voice.RemoveNotesByFill(filled);
        voice.filledHeads = filled;
        voice.UpdateDots();
    }
    return voices;
}

/// So does each of a dotted quarter and a plain one.
std::vector<CLocStem> DivideByDots(const CLocStem& stem, const StaveParams& staff)
{
    std::vector<CLocStem> voices(2, stem);
    for (const bool dotted : {false, true}) {
        CLocStem& voice = voices[dotted];
        voice.notes.RemoveIf([&](const CLocNote& head) { return HasNoDotAmongDotted(head, stem, staff) == dotted; });
        voice.UpdateBoundRect();
        voice.UpdateDots();
    }
    return voices;
}

/// Whole notes have no stems to tell their voices. Two of them have one each where the others do, or where both have a
/// fermata.
std::vector<CLocStem> DivideIntoVoices(const CLocStem& chord, const StaffLocData& staff)
{
    if (!chord.HasBeams() && chord.FilledNotes() > 0 && chord.FilledNotes() < chord.notes.Count())
        return DivideByFill(chord);
    if (IsDottedForOneVoice(chord, staff))
        return DivideByDots(chord, staff.context);
    if (!chord.stemless || chord.notes.Count() != 2 ||
        ((chord.marks & Fermatas) != Fermatas && !IsOfTwoVoices(chord, staff)))
        return {chord};
    std::vector<CLocStem> voices(2, chord);
    const auto order = chord.OrderedNotes();
    for (const int voice : {0, 1}) {
        voices[voice].RemoveNoteAt(order[1 - voice]);
        voices[voice].pointsDown = voice == 1;
        voices[voice].marks &= voice == 0 ? ~NoteMark::AllBelow : NoteMark::AllBelow;
    }
    return voices;
}

/// Whether all its heads are those of half notes in the other voice, whose stems point the other way. Then they tell
/// nothing of its own length.
bool HasHeadsOfHalfNotes(const CLocStem& chord, const StaffLocData& staff)
{
    const auto hasThem = [&](const CLocStem& other) {
        return !other.stemless && !other.filledHeads && !other.HasBeams() && other.pointsDown != chord.pointsDown &&
               std::all_of(chord.notes.begin(), chord.notes.end(), [&](const CLocNote& head) {
                   return std::any_of(other.notes.begin(), other.notes.end(), [&](const CLocNote& shared) {
                       return shared.position == head.position && MostlyOverlaps(shared.headRect, head.headRect);
                   });
               });
    };
    return std::any_of(staff.stems.begin(), staff.stems.end(), hasThem);
}

} // namespace

/// Half notes have no beams: the lines between two of them are those of a tremolo.
bool CLocMgrBeam::IsTremolo(const CLocBeamPage& beam) const
{
    return beam.stems.Count() == 2 && std::all_of(beam.stems.begin(), beam.stems.end(), [&](const auto& stem) {
               const CLocStem& record = RecordOf(stem);
               return !record.filledHeads && !record.notes.IsEmpty() && !record.emitted &&
                      record.ends[stem.side].HasBeams();
           });
}

void CLocMgrBeam::EmitAll(CScoreBuilder& builder, int cursor)
{
    for (CLocBeamPage& beam : beams) {
        const auto [staff, side] = beam.StaffAndSide();
        std::sort(beam.stems.begin(), beam.stems.end(),
                  [&](auto a, auto b) { return RecordOf(a).stemRect.left < RecordOf(b).stemRect.left; });
        if (IsTremolo(beam) && builder.SetCursorToStaff(cursor, staff)) {
            CStemChunk* chunks[2];
            for (int i = 0; i < 2; ++i)
                chunks[i] = EmitStem(RecordOf(beam.stems[i]), builder, cursor, beam.stems[i].side,
                                     beam.stems[i].staff - staff, nullptr);
            builder.AddTremolo(chunks[0], chunks[1], RecordOf(beam.stems[0]).ends[side].LineCount());
            continue;
        }
        for (const CLocBeamPage::Stem& stem : beam.stems)
            if (CLocStem& record = RecordOf(stem); !record.filledHeads && !record.notes.IsEmpty())
                record.filledHeads = HasHeadsOfHalfNotes(record, set.StaffData(stem.staff));
        beam.stems.RemoveIf([&](const CLocBeamPage::Stem& stem) {
            return !RecordOf(stem).ends[stem.side].HasBeams() || !RecordOf(stem).filledHeads;
        });
        if (beam.stems.Count() == 1)
            RecordOf(beam.stems[0]).ends[beam.stems[0].side].beams = {};
        if (beam.stems.Count() < 2 || !builder.SetCursorToStaff(cursor, staff))
            continue;
        const int toOuterEdge = side == CLocStem::Lower ? beam.thickness : 0;
        CBeamChunkData* data = builder.NewBeam(cursor, beam.y1 + toOuterEdge, beam.y2 + toOuterEdge);
        for (const CLocBeamPage::Stem& stem : beam.stems)
            EmitStem(RecordOf(stem), builder, cursor, stem.side, stem.staff - staff, data);
    }
}

void CLocMgrSet::WriteStems(CScoreBuilder& builder, int cursor)
{
    for (const auto& staff : staffData) {
        if (!builder.SetCursorToStaff(cursor, staff->staffIndex))
            continue;
        std::map<const CLocStem*, CStemChunk*> chunks;
        for (CLocStem* stem : staff->StemOrder())
            if (!stem->emitted)
                for (CLocStem& voice : DivideIntoVoices(*stem, *staff))
                    chunks[stem] = EmitStem(voice, builder, cursor, voice.FreeEnd(), 0, nullptr);
        for (const LooseTremolo& tremolo : FindLooseTremolos(UnerasedImage(), *staff))
            builder.AddTremolo(chunks[tremolo.first], chunks[tremolo.second], tremolo.strokes);
    }
}

} // namespace vx
