/*
 * Turns the symbols on one staff of an old page line into elements of bars and spanners of the
 * staff. ConvertStaffBlock lays the bars side by side as columns and hands the records in file
 * order to Convert, which picks a method by tag. The order matters: rests, stems and arpeggios go
 * to the latest event, notes to the latest stem, and beams, ties and tuplets take up whatever is
 * current. Records of one spanner find each other by link number in maps that outlast a block.
 * Places come from PlaceOf and heights from HeightOf, which rest on the columns and the staff
 * space of the block at hand.
 */
#include "Score/Files/Old/OldSymbolConverter.h"

#include "Framework/IO/TextEncoding.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/BreathChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Measure.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <QString>

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vx {

namespace {

// The kinds of old records
constexpr int32_t AccelerandoKind = 4;
constexpr int32_t CrescendoKind = 1;
constexpr int32_t OctaveUpKind = 4096;
constexpr int32_t PedalBracketKind = 16;
constexpr int32_t ClefWithinBar = 0x80; // added to a clef's kind
constexpr int32_t FirstMultiRestCode = 10;
constexpr uint8_t StemUpFlag = 8;

// An unknown number gives an empty value, which is a null pointer for beams, ties and tuplet ends,
// so callers test for null. Unlike operator[] this adds no entry to the map.
template <class Value>
Value Find(const std::map<int32_t, Value>& map, int32_t link)
{
    const auto found = map.find(link);
    return found == map.end() ? Value() : found->second;
}

int32_t MiddleX(const OldEnfRecord& record) { return (record.box.left + record.box.right) / 2; }
int32_t MiddleY(const OldEnfRecord& record) { return (record.box.top + record.box.bottom) / 2; }
int32_t AnchorX(const OldEnfRecord& record) { return record.box.left + record.offset; }
// Wraps the number into the voices of a staff. A remainder in C++ has the sign of the dividend, so
// the limit of -1 catches negative numbers, and the mark for all voices does not turn into some
// other negative index.
int VoiceOf(const OldEnfRecord& record) { return std::max(record.voice % CStaff::VoiceCount, -1); }

// Serves hairpins and words alike; any kind but 1 counts as a diminuendo.
int32_t KindOfDynamicChange(const OldEnfRecord& record)
{
    return record.kind == CrescendoKind ? CRelativeDynamicChunkData::Crescendo : CRelativeDynamicChunkData::Diminuendo;
}

uint8_t AccidentalOfTrill(const OldEnfRecord& record)
{
    switch (record.kind) {
    case 2:
        return CNoteChunk::Sharp;
    case 4:
        return CNoteChunk::Flat;
    case 6:
        return CNoteChunk::Natural;
    default:
        return CNoteChunk::NoAccidental;
    }
}

CString TextOfTuplet(int actual, int normal)
{
    // So 7 in the time of 2 reads "7", and 7 in the time of 4 reads "7:4".
    if (actual == 7) // Old files have the plain septuplet in the time of two.
        return normal == 2 ? "7" : ("7:" + std::to_string(normal)).c_str();
    return DefaultTupletText(actual, normal);
}

// Articulations

/// A mark has two bits: the higher one says that it is there, the lower one that it stands below.
int8_t SideOf(uint8_t bits, uint8_t higherBit)
{
    // The shift binds tighter than the &, so the second test looks at the bit below higherBit. For
    // 0x80, the bits 0xC0 give 1 (below), 0x80 gives -1 (above), and 0x40 alone gives 0.
    return (bits & higherBit) == 0 ? 0 : (bits & higherBit >> 1) ? 1 : -1;
}

// The fermata shares its byte with the bowing. It stands apart from ArticulationsOf because rests
// can have one too.
int8_t FermataOf(const OldEnfRecord& record) { return SideOf(record.articulations[4], 0x02); }

StemArticulations ArticulationsOf(const OldEnfRecord& record)
{
    // The names follow the order in which the record reader stores the six bytes.
    const auto [marks, mordent, invertedMordent, turn, bowing, tremolo] = record.articulations;
    // What is not set below keeps its value from the settings.
    StemArticulations result = StemArticulations::FromSettings();
    result.staccato = SideOf(marks, 0x80);
    result.tenuto = SideOf(marks, 0x20);
    result.accent = SideOf(marks, 0x08);
    result.strongAccent = SideOf(marks, 0x02);
    result.mordent = SideOf(mordent, 0x80);
    result.invertedMordent = SideOf(invertedMordent, 0x80);
    result.turn = SideOf(turn, 0x80);
    result.tremoloStrokes = tremolo & 7;
    // 0x80 alone is a down bow; 0x40 is an up bow, with or without 0x80.
    if ((bowing & 0xC0) != 0)
        result = result.With((bowing & 0x40) != 0 ? ArticulationKind::UpBow : ArticulationKind::DownBow, true);
    return result;
}

// Texts

struct TextEntry
{
    std::string_view body; ///< The kind of its first syllable, then its text, without the closing zero.
    int32_t style;
};

/// A reference leads to two numbers behind the entry: the way back to its start, and its style.
std::optional<TextEntry> FindTextEntry(std::string_view block, size_t reference)
{
    constexpr size_t TrailerSize = 4;
    constexpr size_t KindOffset = 5;
    // The two numbers take 4 bytes, so a smaller reference would read past the end of the block.
    // This also turns down 0, the reference of a record without text.
    if (reference < TrailerSize || reference > block.size())
        return std::nullopt;
    const size_t trailer = block.size() - reference;
    // Low byte first. The casts to uint8_t keep bytes from 0x80 up from turning negative.
    const auto numberAt = [&](size_t at) { return uint8_t(block[at]) | size_t{uint8_t(block[at + 1])} << 8; };
    const size_t distance = numberAt(trailer);
    // The first test keeps the subtraction from wrapping below 0. The second leaves at least one
    // byte in the body, so callers may read its kind without a check.
    if (distance > trailer || trailer - distance + KindOffset >= block.size())
        return std::nullopt;
    // In a block of 20 bytes, reference 4 puts the trailer at 16; a distance of 12 leads back to
    // 4, and the body begins at 9. The view runs on to the end of the block, so callers stop at
    // the first zero themselves.
    return TextEntry{block.substr(trailer - distance + KindOffset), static_cast<int32_t>(numberAt(trailer + 2))};
}

LyricSyllable MakeSyllable(char kind, std::string_view text)
{
    constexpr int LoneHyphen = 12;
    constexpr int WithHyphen = 14;
    constexpr int WithExtender = 15;
    // The kind is in the low four bits: 0x1E counts as 14.
    kind &= 0xF;
    LyricSyllable syllable;
    syllable.separator = kind == LoneHyphen || kind == WithHyphen ? LyricSyllable::Hyphen
                         : kind == WithExtender                   ? LyricSyllable::Extender
                                                                  : LyricSyllable::EndOfWord;
    // A hyphen or extender without a syllable shows the separator itself as its text, so the
    // separator must be set before this. Kind 14 without text stays empty.
    const bool standsForItsSeparator = text.empty() && (kind == LoneHyphen || kind == WithExtender);
    syllable.text = DecodeOldText(standsForItsSeparator ? std::string_view(&syllable.separator, 1) : text);
    return syllable;
}

void SetLyrics(CVerticalEventChunk& event, std::string_view body)
{
    // The length is given because the literal contains a zero, at which the view would otherwise
    // end.
    constexpr std::string_view EndsOfSyllable("\4\0", 2); // Another verse follows the first of these.
    for (int verse = 0; !body.empty() && verse < CVerticalEventChunk::MostVerses; ++verse) {
        // The search starts at 1, because byte 0 is the kind and might equal one of the end marks.
        // For a kind, "la", 4 and a second syllable, end is 3 and the next verse begins at 4.
        const size_t end = std::min(body.find_first_of(EndsOfSyllable, 1), body.size());
        LyricSyllable syllable = MakeSyllable(body[0], body.substr(1, end - 1));
        syllable.line = verse;
        event.SetLyric(verse, syllable);
        body = end < body.size() && body[end] != '\0' ? body.substr(end + 1) : std::string_view();
    }
}

} // namespace

// Tells the encoding by a round trip: bytes that are not valid UTF-8 come back changed. A lone
// 0xE9 returns as three other bytes and is therefore read as Latin-1. Plain ASCII passes as UTF-8,
// which makes no difference to it.
CString DecodeOldText(std::string_view bytes)
{
    const QByteArray stored(bytes.data(), static_cast<int>(bytes.size()));
    const bool isUtf8 = QString::fromUtf8(stored).toUtf8() == stored;
    return DecodeText(bytes, isUtf8 ? EnfTextEncoding::Utf8 : EnfTextEncoding::Latin1);
}

// In version 297 the style after LyricStyle moves up by 3, while LyricStyle and those before it
// keep their numbers.
int32_t IndexOfOldStyle(int32_t number, uint16_t version)
{
    constexpr int32_t StylesAddedSince = 3; // for the title, the composer and the names of parts
    return version < 298 && number > CETextStyleMgr::LyricStyle ? number + StylesAddedSince : number;
}

// From the page to the score

/// What lies beyond the end of the line belongs to its last bar.
OldSymbolConverter::Column& OldSymbolConverter::ColumnAt(int64_t x)
{
    // A bar's right edge already belongs to the next bar. The last column is left out of the
    // search, so it is the answer when no other fits; there must be at least one column. With bars
    // 0 to 100 and 100 to 300, both 100 and 500 give the second.
    const auto endsBefore = [&](const Column& column) { return column.right <= x; };
    return *std::partition_point(columns.begin(), columns.end() - 1, endsBefore);
}

// Scales the part of the bar behind its start area to MeasureWidth. For a bar from 1000 to 3000
// with a start area of 400, x = 2200 gives (2200 - 1400) / 1600, half the width. What lies within
// the start area gets a negative position. Signatures and clefs converted earlier may have widened
// that area, so the result depends on the order of records.
MeasurePosition OldSymbolConverter::PlaceOf(int64_t x)
{
    constexpr int64_t Farthest = 64 * MeasureWidth;
    const Column& column = ColumnAt(x);
    const int64_t start = column.left + column.startArea;
    // A bar that its start area fills wholly has nothing to scale by, and its symbols go to 0.
    const int64_t position = column.right > start ? (x - start) * MeasureWidth / (column.right - start) : 0;
    return {column.measure, static_cast<int32_t>(std::clamp(position, -Farthest, Farthest))};
}

int32_t OldSymbolConverter::HeightOf(int32_t y) const
{
    constexpr int64_t Farthest = 1000 * HeightOfStep;
    // A staff space is two steps, so y = 2 * staffSpace lies four steps below the top line. The
    // staff space must not be 0. The limits apply in 64 bits, before the value is narrowed.
    const int64_t belowTopLine = int64_t{y} * 2 * HeightOfStep / staffSpace;
    return HeightAt(8) - static_cast<int32_t>(std::clamp(belowTopLine, -Farthest, Farthest));
}

template <class Object, class... Arguments>
std::unique_ptr<Object> OldSymbolConverter::Make(Arguments... arguments)
{
    return std::make_unique<Object>(document.NextObjectId(), arguments...);
}

// The measure takes over the chunk, and the reference returned points into it.
template <class Chunk, class... Arguments>
Chunk& OldSymbolConverter::AddElement(MeasurePosition place, Arguments... arguments)
{
    std::unique_ptr<Chunk> chunk = Make<Chunk>(arguments...);
    chunk->SetPosition(place.position);
    return static_cast<Chunk&>(place.measure->AddChunk(std::move(chunk)));
}

// The staff owns the spanner. The measures of a block belong to one staff, so the first column is
// enough to find it. The spanner has no ends yet: the caller adds markers or associates chunks.
template <class Spanner, class... Arguments>
Spanner& OldSymbolConverter::AddSpanner(const OldEnfRecord& record, Arguments... arguments)
{
    CLongChunkData& spanner = columns.front().measure->GetStaff().AddLongChunkData(Make<Spanner>(arguments...));
    spanner.SetHidden(record.hidden);
    return static_cast<Spanner&>(spanner);
}

CLongChunkEnd& OldSymbolConverter::AddMarker(CLongChunkData& spanner, RecordTag tag, MeasurePosition place)
{
    // Pedal steps have a class of their own, which needs no tag; other markers share one class and
    // are told apart by it.
    CLongChunkEnd& marker =
        tag == tags::PedalStep ? AddElement<CLongPedalStepChunk>(place) : AddElement<CLongChunkEnd>(place, tag);
    spanner.AttachMarker(marker);
    return marker;
}

template <class Sign, class... Arguments>
Sign& OldSymbolConverter::AddSign(const OldEnfRecord& record, int32_t x, Arguments... arguments)
{
    Sign& sign = AddElement<Sign>(PlaceOf(x), arguments...);
    // The lower edge of the box gives the height; AddText replaces it with the upper one.
    sign.SetPitch(HeightOf(record.box.bottom));
    sign.SetHidden(record.hidden);
    return sign;
}

// The box gives both ends, so the line starts and ends within one line of the page. The caller
// chooses y: the lower edge for words, the middle for hairpins.
template <class Spanner, class... Arguments>
Spanner& OldSymbolConverter::AddLine(const OldEnfRecord& record, int32_t y, Arguments... arguments)
{
    Spanner& line = AddSpanner<Spanner>(record, arguments...);
    line.SetVoice(VoiceOf(record));
    line.SetBasePitch(HeightOf(y));
    AddMarker(line, StartMarkerTag(line.tag), PlaceOf(record.box.left));
    AddMarker(line, EndMarkerTag(line.tag), PlaceOf(record.box.right));
    return line;
}

// The symbols of a staff

void OldSymbolConverter::ConvertStaffBlock(const OldStaffBlock& block, const std::vector<CMeasure*>& measures,
                                           int32_t space)
{
    columns.clear();
    int64_t left = 0;
    for (CMeasure* measure : measures) {
        // Each bar begins where the one before it ends: widths of 500 and 700 give 0 to 500 and
        // 500 to 1200. The measures must therefore come from left to right, and there must be at
        // least one.
        columns.push_back({measure, left, left + measure->GetSystemNominalWidth()});
        left = columns.back().right;
    }
    texts = block.texts;
    staffSpace = space;
    for (const OldEnfRecord& record : block.records)
        Convert(record);
}

// Tags without a case, such as barlines or the steps of word lines, add nothing.
void OldSymbolConverter::Convert(const OldEnfRecord& record)
{
    using Accelerando = CAccelerandoChunkData;
    const int32_t bottom = record.box.bottom;
    switch (record.tag) {
    case old_tags::Clef:
        return AddClef(record);
    case old_tags::KeySignature:
        return AddKeySignature(record);
    case old_tags::TimeSignature:
        return AddTimeSignature(record);
    case old_tags::Jump:
        return AddJump(record);

    case old_tags::Event:
    case old_tags::GraceEvent:
        return AddEvent(record);
    case old_tags::Stem:
        return record.stemFlags == 0 ? AddRest(record) : AddStem(record);
    case old_tags::Note:
        // After a rest or a refused stem there is no current stem, and the notes that follow are
        // passed over.
        if (stem != nullptr)
            note = &stem->AddNote(Make<CNoteChunk>(PositionOnOwnStaff + record.step, uint8_t(record.kind)));
        return;
    case old_tags::Arpeggio:
        return AddArpeggio(record);
    case old_tags::Beam:
        // The record that opens a beam also stands for its first stem. A number used again
        // replaces the earlier beam.
        beams[record.link] = &AddSpanner<CBeamChunkData>(record);
        return AddToBeam(record);
    case old_tags::BeamStem:
        return AddToBeam(record);
    case old_tags::Tie:
        return BeginTie(record);
    case old_tags::TieEnd:
        return EndTie(record);
    case old_tags::Tuplet:
        return BeginTuplet(record);
    case old_tags::TupletEvent:
        return ExtendTuplet(record);

    case old_tags::Slur:
        return AddSlur(record);
    case old_tags::Accelerando:
        AddLine<Accelerando>(record, bottom,
                             record.kind == AccelerandoKind ? Accelerando::Accelerando : Accelerando::Decelerando);
        return;
    case old_tags::Ritenuto:
        AddLine<Accelerando>(record, bottom, Accelerando::Ritenuto);
        return;
    case old_tags::OctaveLine:
        AddLine<CAll8ChunkData>(record, bottom,
                                record.kind == OctaveUpKind ? CAll8ChunkData::OctaveUp : CAll8ChunkData::OctaveDown);
        return;
    case old_tags::Crescendo:
        AddLine<CCrescendoChunkData>(record, bottom, KindOfDynamicChange(record));
        return;
    case old_tags::Hairpin:
        AddLine<CHairpinChunkData>(record, MiddleY(record), KindOfDynamicChange(record));
        return;
    case old_tags::Trill:
        return AddLine<CTrillChunkData>(record, bottom).SetAccidental(AccidentalOfTrill(record));
    case old_tags::PedalLine:
        return AddPedalLine(record);
    case old_tags::PedalStep:
        return AddPedalStep(record);

    case old_tags::Breath:
        AddSign<CBreathChunk>(record, AnchorX(record));
        return;
    case old_tags::Dynamic:
        AddSign<CDynaSymbolChunk>(record, AnchorX(record), record.kind);
        return;
    case old_tags::Pedal:
        AddSign<CPedalChunk>(record, AnchorX(record), CPedalChunk::Kind(record.kind));
        return;
    case old_tags::TempoWord:
        AddSign<CTempoSymbolChunk>(record, AnchorX(record), CTempoSymbolChunk::Kind(record.kind));
        return;
    case old_tags::Rehearsal:
        return AddSign<CRehearsalChunk>(record, AnchorX(record)).SetTextData({std::to_string(record.kind).c_str(), 0});
    case old_tags::GuitarChord:
        return AddSign<CGuitarChordChunk>(record, MiddleX(record)).SetChord(record.chord, 0);
    case old_tags::TempoMark:
        // The kind holds two numbers in one word: 0x0102 is passed on as 2 and 1.
        return AddSign<CTempoMarkChunk>(record, record.box.left)
            .SetTempoData(record.kind & 0xFF, record.kind >> 8, record.count, true);
    case old_tags::Text:
        return AddText(record);
    }
}

// Signatures and single signs

void OldSymbolConverter::AddClef(const OldEnfRecord& record)
{
    MeasurePosition place = PlaceOf(AnchorX(record));
    // A clef at the start of a bar stands at position 0 and pushes the start area out to its right
    // edge: with the bar at 1000 and the edge at 1300, that is at least 300. A clef within the bar
    // keeps its place and takes no room.
    if ((record.kind & ClefWithinBar) == 0) {
        Column& column = ColumnAt(AnchorX(record));
        column.startArea = std::max(column.startArea, record.box.right - column.left);
        place.position = 0;
    }
    CClefChunk& clef = AddElement<CClefChunk>(place);
    clef.SetKind(CClefChunk::Kind(record.kind & ~ClefWithinBar));
    clef.SetHidden(record.hidden);
}

OldSymbolConverter::Column& OldSymbolConverter::MakeRoomForSignature(const OldEnfRecord& record)
{
    const int64_t right = record.box.right;
    // A signature that reaches the end of the line is measured from there, so it does not count
    // nearly the whole last bar as start area. With bars 0 to 1000 and 1000 to 2000, a right edge
    // at 1200 gives 200, but one at 2000 gives 0.
    const int64_t barStart = right < columns.back().right ? ColumnAt(right).left : columns.back().right;
    Column& column = ColumnAt(AnchorX(record));
    column.startArea = std::max(column.startArea, right - barStart);
    return column;
}

void OldSymbolConverter::AddKeySignature(const OldEnfRecord& record)
{
    const std::shared_ptr<CKeySignatureChunk> key = Make<CKeySignatureChunk>();
    key->SetKey(record.count, CKeySignatureChunk::Kind(record.kind), true);
    key->SetHidden(record.hidden);
    MakeRoomForSignature(record).measure->SetKeySignature(key);
}

/// Every staff has it, and the first one counts.
void OldSymbolConverter::AddTimeSignature(const OldEnfRecord& record)
{
    // The room is made before the test, because the columns are those of this staff: its notes
    // must be placed behind the signature even when another staff has already supplied it.
    CSystem& bar = MakeRoomForSignature(record).measure->GetSystem();
    if (bar.BeginsTimeSignature())
        return;
    const std::shared_ptr<CTimeSignatureChunk> metre = Make<CTimeSignatureChunk>();
    const bool isSign = record.first == 0; // of common or cut time
    // For a sign the second number is its code and goes in the first place, with 0 as the lower
    // number.
    metre->SetSignature(isSign ? record.second : record.first, isSign ? 0 : record.second, false);
    metre->SetHidden(record.hidden);
    CTimeSignatureChunk::InsertAt(bar, metre);
}

void OldSymbolConverter::AddJump(const OldEnfRecord& record)
{
    const auto [measure, position] = PlaceOf(MiddleX(record));
    // This one is a property of the bar and needs no barline.
    if (record.kind == CJumpChunk::RepeatLastMeasure)
        return measure->SetRepeatLast(true);
    const CSystem& bar = measure->GetSystem();
    // A jump in the left half of the bar goes to the start barline, otherwise to the end one. Both
    // must exist by now, as neither pointer is tested.
    CBarlineChunk& nearest = *(position < MeasureWidth / 2 ? bar.GetStartBarline() : bar.GetEndBarline());
    nearest.AddJump(Make<CJumpChunk>(CJumpChunk::Kind(record.kind))).SetHidden(record.hidden);
}

void OldSymbolConverter::AddText(const OldEnfRecord& record)
{
    CTextChunk& text = AddSign<CTextChunk>(record, record.box.left);
    text.SetPitch(HeightOf(record.box.top));
    if (const auto entry = FindTextEntry(texts, record.textReference)) {
        // Leaves out the kind byte and ends at the first zero, or at the end of the block if there
        // is none.
        const std::string_view words = entry->body.substr(1);
        text.SetTextData({DecodeOldText(words.substr(0, words.find('\0'))), IndexOfOldStyle(entry->style, version)});
    }
}

// Chords, and what hangs on them

void OldSymbolConverter::AddEvent(const OldEnfRecord& record)
{
    // From here on this is the event to which rests, stems, arpeggios and tuplets attach.
    event = &AddElement<CVerticalEventChunk>(PlaceOf(AnchorX(record)));
    if (record.tag == old_tags::GraceEvent)
        event->SetGraceKind(CVerticalEventChunk::Acciaccatura);
    if (const auto entry = FindTextEntry(texts, record.textReference))
        SetLyrics(*event, entry->body);
}

/// The event must have a free voice. It takes that when the one of the record is taken.
void OldSymbolConverter::AttachToEvent(std::unique_ptr<CDurationChunk> chunk, const OldEnfRecord& record)
{
    const int voice = event->IsVoiceFree(VoiceOf(record)) ? VoiceOf(record) : event->FirstFreeVoice();
    chunk->SetLayoutOrder(static_cast<uint8_t>(voice + 1));
    // Everything is set before the event takes over the chunk, since the pointer is empty after
    // the move.
    chunk->SetParam(CDurationChunk::Fermata, FermataOf(record));
    chunk->SetHidden(record.hidden);
    event->AttachDurationChunk(std::move(chunk), voice);
}

void OldSymbolConverter::AddRest(const OldEnfRecord& record)
{
    if (event == nullptr)
        return;
    // Such a code counts bars in its low seven bits: 12 and 0x8C both give 12. It is set on the
    // bar, and no rest chunk is made.
    if (record.durationCode >= FirstMultiRestCode)
        return event->GetMeasure()->GetSystem().SetMultiRestCount(record.durationCode & 0x7F);
    // Cleared before the test for a free voice, so that later notes do not join the chord before a
    // refused rest.
    stem = nullptr;
    if (event->FirstFreeVoice() < 0)
        return;

    constexpr int32_t NearlyHalfAStep = 0x77;
    // Codes below the quarter's are measured at the bottom of the box, the others at its middle.
    const int32_t y = record.durationCode < duration::Quarter ? record.box.bottom : MiddleY(record);
    // The addition makes the division round to the nearest step for heights from 0 up, where it
    // would otherwise cut off.
    const int32_t position = (HeightOf(y) + NearlyHalfAStep) / HeightOfStep;
    std::unique_ptr<CRestChunk> rest = Make<CRestChunk>(record.durationCode, record.dots);
    // A rest within one step of the middle line is put right on it, which evens out small
    // differences in the boxes.
    rest->SetPitch(std::abs(position - NotePositionAt(4)) <= 1 ? NotePositionAt(4) : position);
    AttachToEvent(std::move(rest), record);
}

void OldSymbolConverter::AddStem(const OldEnfRecord& record)
{
    // Cleared first, so that the notes of a stem that finds no place are not added to the chord
    // before it.
    stem = nullptr;
    if (event == nullptr || event->FirstFreeVoice() < 0)
        return;
    const bool up = (record.stemFlags & StemUpFlag) != 0;
    std::unique_ptr<CStemChunk> chord = Make<CStemChunk>(record.durationCode, record.dots);
    // Grace notes get three quarters of the stem: 400 becomes 300. The sign set next tells the
    // direction, positive for up.
    const int32_t length = event->IsGrace() ? chord->GetStoredLength() * 3 / 4 : chord->GetStoredLength();
    chord->SetStemLength(up ? length : -length);
    chord->SetArticulations(ArticulationsOf(record));
    // The chunk itself stays where it is when its owner changes, so this pointer holds after the
    // move below.
    stem = chord.get();
    // The free end of the stem, from which AddToBeam takes the height of the beam.
    stemEnd = HeightOf(up ? record.box.top : record.box.bottom);
    AttachToEvent(std::move(chord), record);
}

void OldSymbolConverter::AddArpeggio(const OldEnfRecord& record)
{
    if (event == nullptr || event->GetArpeggio() != nullptr)
        return;
    event->SetArpeggio(Make<CArpeggioChunk>(record.kind != 0 ? CArpeggioChunk::WithArrow : CArpeggioChunk::Plain));
    CArpeggioChunk& arpeggio = *event->GetArpeggio();
    // Counts whole steps down from the top line: a point four steps below it gives
    // NotePositionAt(8) - 4. A part of a step is cut off toward the top line.
    const auto positionOf = [&](int32_t y) { return NotePositionAt(8) - (HeightAt(8) - HeightOf(y)) / HeightOfStep; };
    arpeggio.SetRange(positionOf(record.box.top), positionOf(record.box.bottom));
    arpeggio.SetSpread(record.spread);
    arpeggio.SetHidden(record.hidden);

    // Link numbers are used again in later bars.
    if (CArpeggioChunk* upper = std::exchange(arpeggios[record.link], &arpeggio)) {
        // The earlier arpeggio with this number is the partner only if it stands in the same bar
        // on a staff above. Otherwise the number has merely been used again, and the new arpeggio
        // has already taken its place in the map.
        const CMeasure& above = *upper->GetVerticalEvent()->GetMeasure();
        const CMeasure& own = *event->GetMeasure();
        if (&above.GetSystem() == &own.GetSystem() && above.GetStaffIndex() < own.GetStaffIndex())
            upper->LinkTo(&arpeggio);
    }
}

void OldSymbolConverter::AddToBeam(const OldEnfRecord& record)
{
    CBeamChunkData* beam = Find(beams, record.link);
    if (beam == nullptr || stem == nullptr || !beam->AssociateChunk(*stem))
        return;
    // Until the beam is valid, both ends take the height of this stem. After that the start stays
    // and the end follows the latest stem: with stem ends at 700, 720 and 740 it runs from 700 to
    // 740.
    beam->SetPitches(beam->IsValid() ? beam->GetStartPitch() : stemEnd, stemEnd);
}

void OldSymbolConverter::BeginTie(const OldEnfRecord& record)
{
    // A head has one outgoing tie at most, so a second record for it is dropped.
    if (note == nullptr || note->GetOutgoingTie() != nullptr)
        return;
    CTieChunkData& tie = AddSpanner<CTieChunkData>(record);
    // Page coordinates grow downwards: a first control point with the larger y means that the arc
    // bends down.
    tie.SetProperty(CTieChunkData::Below, record.curve[0].y < record.curve[1].y);
    tie.AssociateChunk(*note);
    ties[record.link] = &tie;
}

void OldSymbolConverter::EndTie(const OldEnfRecord& record)
{
    CTieChunkData* tie = Find(ties, record.link);
    const auto placeOf = [](const CNoteBaseChunk& head) {
        return head.GetStem()->GetVerticalEvent()->GetBarPositionKey();
    };
    // The end must come later in time than the start, which keeps out a number used again and a
    // tie from a note to itself. The null tests must come first, as placeOf reads both heads.
    if (tie != nullptr && note != nullptr && placeOf(*tie->GetStartNote()) < placeOf(*note) &&
        tie->AssociateChunk(*note))
        tie->Refresh();
}

void OldSymbolConverter::BeginTuplet(const OldEnfRecord& record)
{
    if (event == nullptr)
        return;
    CTupletChunkData& tuplet = AddSpanner<CTupletChunkData>(record);
    tuplet.SetRatio(record.first, record.second, TextOfTuplet(record.first, record.second));
    for (const auto end : {CTupletChunkData::StartHeight, CTupletChunkData::EndHeight})
        tuplet.SetParam(end, HeightOf(MiddleY(record)));
    // After a rest there is no stem, and the tuplet keeps the voice it was made with.
    if (stem != nullptr)
        tuplet.SetVoice(stem->GetVoice());
    // The markers stand one unit before and behind the event, so that it lies between them: an
    // event at 480 gives 479 and 481. ExtendTuplet later moves the second one on, so its address
    // is kept under the link number.
    AddMarker(tuplet, StartMarkerTag(tuplet.tag), {event->GetMeasure(), event->GetPosition() - 1});
    tupletEnds[record.link] =
        &AddMarker(tuplet, EndMarkerTag(tuplet.tag), {event->GetMeasure(), event->GetPosition() + 1});
}

void OldSymbolConverter::ExtendTuplet(const OldEnfRecord& record)
{
    CLongChunkEnd* end = Find(tupletEnds, record.link);
    // A tuplet stays on one staff; a number that belongs to another staff's tuplet must not pull
    // its end over here.
    if (end == nullptr || event == nullptr || end->GetStaff() != event->GetStaff())
        return;
    // Moves the same object instead of making a new one, so the address in tupletEnds still holds
    // for the next record. With the next event at 960, the end goes to 961.
    std::unique_ptr<CMeasureChunk> moved = end->DetachFromMeasure();
    moved->SetPosition(event->GetPosition() + 1);
    event->GetMeasure()->AddChunk(std::move(moved));
}

// Spanners that lie where their boxes do

void OldSymbolConverter::AddSlur(const OldEnfRecord& record)
{
    using Arc = CArcChunkData;
    const auto [start, first, second, end] = record.curve;
    CSlurChunkData& slur = AddSpanner<CSlurChunkData>(record);
    slur.SetVoice(VoiceOf(record));
    // The ends store only a height, since their markers give the place across. Each control point
    // is relative to its own end and counts inwards: with the ends at x = 100 and 500, control
    // points at 160 and 440 both give 60.
    slur.SetPoint(Arc::Start, {0, HeightOf(start.y)});
    slur.SetPoint(Arc::FirstControl, {first.x - start.x, HeightOf(first.y) - HeightOf(start.y)});
    slur.SetPoint(Arc::SecondControl, {end.x - second.x, HeightOf(second.y) - HeightOf(end.y)});
    slur.SetPoint(Arc::End, {0, HeightOf(end.y)});
    // Its box begins over the middle of the first head.
    AddMarker(slur, StartMarkerTag(slur.tag), PlaceOf(record.box.left - staffSpace));
    AddMarker(slur, EndMarkerTag(slur.tag), PlaceOf(record.box.right));
}

void OldSymbolConverter::AddPedalLine(const OldEnfRecord& record)
{
    using Pedal = CLongPedalChunkData;
    Pedal& line = AddSpanner<Pedal>(record, record.kind == PedalBracketKind ? Pedal::Bracket : Pedal::Ramp);
    line.SetBasePitch(HeightOf(record.box.bottom));
    // The hooks are as high as the box, turned from page lengths into heights.
    line.SetProperty(Pedal::HookHeight, HeightOf(record.box.top) - HeightOf(record.box.bottom));
    // Both ends of a pedal line are steps, not the start and end markers that other lines have.
    for (const int32_t x : {record.box.left, record.box.right})
        AddMarker(line, tags::PedalStep, PlaceOf(x));
    // The left edge is kept because the steps state their offset from it, not from the staff.
    pedalLines[record.link] = {&line, record.count, record.box.left};
}

/// The last step is the end of the line, which that has already.
void OldSymbolConverter::AddPedalStep(const OldEnfRecord& record)
{
    const auto [line, stepCount, left] = Find(pedalLines, record.link);
    const MeasurePosition place = PlaceOf(left + record.stepOffset);
    // Only brackets get steps in between. With a count of 4, index 3 is the last step and adds
    // nothing. The staff is compared because the number may belong to a line on another one.
    if (line != nullptr && record.kind == PedalBracketKind && record.count < stepCount - 1 &&
        line->GetStaff() == &place.measure->GetStaff())
        AddMarker(*line, tags::PedalStep, place);
}

} // namespace vx
