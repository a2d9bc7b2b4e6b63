// The frame of an old file: its settings, parts, pages and lines, and the bars that are made of them.

#include "Score/Files/Old/OldEnfConverter.h"

#include "Framework/Core/StringTable.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/TextEncoding.h"
#include "Resources/ResourceTables.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Files/Old/OldSymbolConverter.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QtEndian>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>

namespace vx {

namespace {

constexpr TextId DefaultStyleName = 24580;
constexpr TextId LyricStyleName = 24581;

// A file that asks for more than these limits is failed before anything is made for it, so a
// damaged count cannot fill the memory.
constexpr size_t MostStaffSizes = 16;
constexpr size_t MostStaves = 256;        // A line names its staves in one byte.
constexpr size_t MostMeasuresPerByte = 2; // Hidden staves get measures that cost the file nothing.

CString ReadText(CEnfInStream& stream, size_t fieldSize)
{
    const CString text = stream.ReadString();
    // The field size includes the closing zero, so a field of 48 keeps at most 47 bytes. The
    // string is read whole before it is cut, which leaves the stream behind it however long it
    // was.
    return std::string(CutText(std::string_view(text), fieldSize - 1)).c_str();
}

// Text styles are stored as they lay in memory, with the least significant byte first.

int32_t ReadReversedNumber(CEnfInStream& stream) { return qbswap(stream.Read<int32_t>()); }

template <size_t Size>
CString ReadTextField(CEnfInStream& stream)
{
    char bytes[Size];
    stream.ReadRaw(bytes, Size);
    // The field is read in full whatever its text is, and a text without a closing zero ends one
    // byte before the end of the field.
    return DecodeOldText({bytes, strnlen(bytes, Size - 1)});
}

// The reads add up to the 132 bytes of StyleSize: 64 for the name, 5 numbers of 4, 8 single bytes,
// 32 for the face name, and 4 each for colour and frame.
tagETextStyle ReadStyle(CEnfInStream& stream)
{
    tagETextStyle style;
    FontDescription& font = style.font;
    style.name = ReadTextField<64>(stream);
    for (int32_t* number : {&font.height, &font.width, &font.escapement, &font.orientation, &font.weight})
        *number = ReadReversedNumber(stream);
    for (uint8_t* number : {&font.italic, &font.underline, &font.strikeOut, &font.characterSet, &font.outPrecision,
                            &font.clipPrecision, &font.quality, &font.pitchAndFamily})
        *number = stream.Read<uint8_t>();
    font.SetFaceName(ReadTextField<32>(stream));
    style.colour = ReadReversedNumber(stream);
    style.frame = ReadReversedNumber(stream);
    return style;
}

// Barlines

CBarlineChunk::Kind KindOfBarline(const OldEnfRecord& record)
{
    static constexpr struct
    {
        CBarlineChunk::Kind kind;
        int32_t codes[4];
    } Kinds[] = {
        {CBarlineChunk::Double, {131, 146}},
        {CBarlineChunk::Final, {132, 133, 142}},
        {CBarlineChunk::StartRepeat, {134, 136, 143}},
        {CBarlineChunk::EndRepeat, {135, 137, 144}},
        {CBarlineChunk::EndAndStartRepeat, {138, 139, 140, 145}},
    };
    for (const auto& [kind, codes] : Kinds) {
        // The lists of codes are filled up with zeros, so without the first test a record of kind
        // 0 would match that filling and become a double barline. Codes in none of the lists make
        // a single one.
        if (record.kind != 0 && std::count(std::begin(codes), std::end(codes), record.kind) > 0)
            return kind;
    }
    return CBarlineChunk::Single;
}

/// The low half of the code is the first number of the ending that begins here; any higher bit closes an ending.
void AddEndings(CBarlineChunk& barline, const OldEnfRecord& record)
{
    constexpr int32_t MostEndings = 32;
    const int32_t firstNumber = record.first & 0xF;
    // Begins with the endings that the barline already has, because a barline between two lines
    // gets them from both places. With first 1 and second 2 the loop adds the numbers 1 and 2,
    // which are bits 0 and 1. A first number of 0 adds none, and the limit of 32 keeps the shift
    // inside the number.
    uint32_t numbers = barline.GetStartingEndings();
    for (int32_t n = firstNumber; n > 0 && n < firstNumber + record.second && n <= MostEndings; ++n)
        numbers |= 1U << (n - 1);
    barline.SetEndingNumbers(numbers);
    // The flag is set but not cleared, so the record that opens a line cannot undo what the end of
    // the line before has closed.
    if (record.first > 0xF)
        barline.SetEndingCloses(true);
}

/// The barline that opens a line is the one that closed the line before: it takes a repeat sign from either place.
void OpenLineAt(CBarlineChunk& barline, const OldEnfRecord& record)
{
    CBarlineChunk::Kind kind = KindOfBarline(record);
    // Without a bar before it, the barline takes its kind from this record alone. Otherwise the
    // kind from the line before stays, and a start repeat is merged into it: an end repeat there
    // and a start repeat here give EndAndStartRepeat, while a plain barline here leaves a final
    // one final.
    if (barline.GetPrecedingBar() != nullptr) {
        const bool opensRepeat = kind == CBarlineChunk::StartRepeat || kind == CBarlineChunk::EndAndStartRepeat;
        kind = barline.GetKind();
        if (opensRepeat && !barline.OpensRepeat()) {
            kind = kind == CBarlineChunk::EndRepeat ? CBarlineChunk::EndAndStartRepeat
                   : kind == CBarlineChunk::Double  ? CBarlineChunk::DoubleStartRepeat
                   : kind == CBarlineChunk::Final   ? CBarlineChunk::FinalStartRepeat
                                                    : CBarlineChunk::StartRepeat;
        }
    }
    barline.SetParam(CBarlineChunk::KindParam, kind);
    AddEndings(barline, record);
}

/// The records of a staff block at which bars begin and end.
struct LineOfBarlines
{
    const OldEnfRecord* start = nullptr; ///< Only a barline that comes before all other symbols.
    std::vector<const OldEnfRecord*> ends;
};

// The result points into the given records, so they must outlive it and must not be moved.
LineOfBarlines FindBarlines(const std::vector<OldEnfRecord>& records)
{
    LineOfBarlines line;
    bool atStart = true;
    bool behindBarline = false;
    for (const OldEnfRecord& record : records) {
        if (record.tag == old_tags::StaffBegin) {
            // A further beginning of a staff discards what was found so far, so the last one in
            // the block counts.
            line = {};
            atStart = true;
            behindBarline = false;
            continue;
        }
        // The staff's end closes the last bar unless a barline stands right before it. Barline,
        // note, barline, note, end gives a start and two ends. Barline, end gives a start and
        // still one end, so a complete block has at least one bar.
        if (record.tag == old_tags::Barline && atStart)
            line.start = &record;
        else if (record.tag == old_tags::Barline ||
                 (record.tag == old_tags::StaffEnd && (!behindBarline || line.ends.empty())))
            line.ends.push_back(&record);
        atStart = false;
        behindBarline = record.tag == old_tags::Barline;
    }
    return line;
}

/// One staff of a printed line.
struct StaffEntry
{
    int staffIndex;
    int32_t staffHeight; ///< In dots.
    int32_t distanceBelow;
};

} // namespace

OldEnfConverter::OldEnfConverter(CEnfInStream& stream, CScore& score)
    : stream(stream), score(score), version(stream.GetVersion())
{}

// Reads the parts of the file strictly in their order, since it has no table of places. When it
// returns false, the score keeps whatever was read up to then, and Finish has not run.
bool OldEnfConverter::ConvertOldEnf()
{
    const IScoreMidiLink::Silence silence;
    ReadTextStyles();
    ReadScoreSettings();

    const int partCount = stream.Read<uint16_t>();
    score.title = ReadText(stream, 48);
    score.composer = ReadText(stream, 48);
    Skip(2, version > 285);
    Skip(2);
    Skip(2, version > 264);
    // The length is read inside the condition because Skip's arguments are evaluated even when
    // nothing is to be skipped. Passing the version as its second argument would consume two bytes
    // that older files do not have.
    Skip(version > 270 ? stream.Read<uint16_t>() : 0);
    // These sizes and versions must be exact: one byte too many or too few shifts everything
    // behind it.
    Skip(518, version > 275);
    Skip(33, version > 286);

    for (int part = 0; part < partCount && !stream.HasFailed(); ++part)
        ReadPart();
    if (stream.HasFailed() || partCount == 0)
        return false;
    Finish();
    return true;
}

void OldEnfConverter::Skip(size_t bytes, bool present)
{
    stream.SetPosition(stream.GetPosition() + (present ? bytes : 0));
}

/// The score and each part had one; nothing in it is of use.
void OldEnfConverter::SkipEarlyTable()
{
    if (version >= 276)
        return;
    Skip(4);
    // A count of 3 skips 45 bytes before version 273 and 33 from there on.
    Skip(stream.Read<uint16_t>() * (version < 273 ? 15 : 11));
}

// The score

void OldEnfConverter::ReadTextStyles()
{
    constexpr size_t StyleSize = 132;
    std::vector<tagETextStyle>& styles = score.textStyles.styles;
    const int count = version > 266 ? stream.Read<uint16_t>() : 0;
    // Asks for the room of a whole style before each one, so a count that is too high ends the
    // loop instead of growing the list.
    for (int number = 0; number < count && stream.CanHold(1, StyleSize); ++number) {
        // The old number is translated to a place in today's list, which may leave gaps. The list
        // grows as needed and does not shrink.
        const size_t index = IndexOfOldStyle(number, version);
        styles.resize(std::max(styles.size(), index + 1));
        styles[index] = ReadStyle(stream);
        if (version < 298 && index <= CETextStyleMgr::LyricStyle)
            styles[index].name =
                StringTableText(index == CETextStyleMgr::LyricStyle ? LyricStyleName : DefaultStyleName);
    }
    for (tagETextStyle& style : styles) {
        // As in a Windows font description, a negative height measures the characters and a
        // positive one the whole cell, and a width of 0 leaves the width to the font. A height of
        // 12 becomes -12; one that is negative already stays.
        style.font.height = style.font.height > 0 ? -style.font.height : style.font.height;
        style.font.width = 0;
    }
}

void OldEnfConverter::ReadScoreSettings()
{
    const size_t sizeCount = stream.Read<uint16_t>();
    if (sizeCount > MostStaffSizes)
        stream.Fail();
    while (staffHeights.size() < sizeCount && !stream.HasFailed()) {
        Skip(2);
        // Lines refer to these heights by their index, so the order matters. A height of zero or
        // less is let through here and fails in ReadLine, when a line uses it.
        staffHeights.push_back(stream.Read<int16_t>());
    }

    score.instrumentTable.Read(stream);
    if (version > 291) {
        DrumTrackPlan plan;
        plan.ReadFromEnf(stream);
        score.SetDrumTrack(plan, nullptr);
    }
    Skip(22);
    SkipEarlyTable();
}

// Parts and staves

void OldEnfConverter::ReadPart()
{
    CPart& part = score.AddPart(std::make_unique<CPart>(score.GetDocument().NextObjectId()));
    CSystemManager& manager = part.GetSystemManager();
    Skip(4 + 22);
    SkipEarlyTable();
    Skip(4);

    const int staffCount = stream.Read<uint16_t>();
    if (static_cast<size_t>(staffCount) > MostStaves)
        stream.Fail();
    for (int index = 0; index < staffCount && !stream.HasFailed(); ++index)
        ReadStaff(manager.CreateStaff(manager.NextObjectId(), CStaff::Normal, index));
    // The names come in a second run behind the data of all staves, so this loop cannot be joined
    // with the one above.
    for (const auto& staff : manager.GetStaves())
        ReadStaffNames(*staff);
    // From version 288 on this is 40 * 36 = 1440 bytes, before that 40 * 32 = 1280, and before 276
    // nothing.
    Skip(40 * (version >= 288 ? 36 : 32), version >= 276);
    Skip(3, version > 281);
    Skip(1, version > 282);
    part.name = ReadText(stream, 128);
    stream.ReadString(); // its short name

    // One converter serves all pages of the part, and it meets their lines in reading order.
    OldSymbolConverter symbols(score.GetDocument(), version);
    part.pageSetup.mode = DocumentPageSetup::FromRecognition;
    for (int pages = stream.Read<uint16_t>(); pages > 0 && !stream.HasFailed(); --pages)
        ReadPage(part, symbols);
    // A part without a single bar fails the whole file.
    if (manager.GetSystemCount() == 0)
        stream.Fail();
}

void OldEnfConverter::ReadStaff(CStaff& staff)
{
    Skip(3);
    // The file has one byte for each voice, so VoiceCount is part of the format here.
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        const auto instrument = std::make_shared<CMidiInstrument>();
        instrument->SetProgramValue(stream.Read<uint8_t>());
        staff.SetVoiceInstrument(voice, instrument);
    }
    Skip(4, version < 273);
    Skip(2);
    staff.SetBracketing(stream.Read<uint16_t>());
}

void OldEnfConverter::ReadStaffNames(CStaff& staff)
{
    constexpr int NoInstrument = -1;
    const int instrument = version >= 276 ? stream.Read<int16_t>() : NoInstrument;
    // Both names are read in either case to keep the stream in step, but they are used only when
    // the staff has no instrument. Files before version 276 cannot name one, so there the names
    // always count.
    const CString name = ReadText(stream, 128);
    const CString shortName = ReadText(stream, 16);
    if (instrument != NoInstrument) {
        staff.SetInstrumentIndex(instrument);
    }
    else {
        staff.SetName(name);
        staff.SetShortName(shortName);
    }
}

// Pages and lines

void OldEnfConverter::ReadPage(CPart& part, OldSymbolConverter& symbols)
{
    Skip(2);
    PageFormat format;
    // The lengths of a page are in dots of its own resolution, so the lines below it are scaled
    // with this value.
    const int resolution = format.ReadLegacy(stream);
    // Taken before the page is added, so it is the index of the new page. The list of images is
    // then stretched to that index, which leaves blank places for earlier pages without an image.
    const size_t pageIndex = part.pageSetup.pages.size();
    part.pageSetup.AddRecognizedPage(format);

    const CString imagePath = ReadText(stream, 256);
    const int imageNumber = stream.Read<uint16_t>();
    // A text without a separator is no path, and the page gets no image.
    if (std::string_view(imagePath).find_first_of("/\\") != std::string_view::npos) {
        part.pageImages.resize(pageIndex + 1);
        // The file counts images from 1: number 3 becomes 2, and 0 stays 0.
        part.pageImages.back() = {imagePath, static_cast<uint16_t>(std::max(imageNumber - 1, 0))};
    }

    for (int lines = stream.Read<uint16_t>(); lines > 0 && !stream.HasFailed(); --lines)
        ReadLine(part, symbols, resolution);
}

void OldEnfConverter::ReadLine(CPart& part, OldSymbolConverter& symbols, int resolution)
{
    Skip(6);
    // The line first describes all its staves and then gives their blocks in the same order, so
    // the descriptions have to be kept.
    std::vector<StaffEntry> entries;
    for (int count = stream.Read<uint16_t>(); count > 0 && !stream.HasFailed(); --count) {
        const int staffIndex = stream.Read<uint8_t>();
        Skip(1);
        const size_t size = stream.Read<uint8_t>();
        Skip(version < 273 ? 8 : 4);
        const int32_t distance = ScaleOldLength(stream.Read<uint16_t>(), resolution);
        Skip(2);
        // Both numbers are used as indices later. They are checked here, before any block is read.
        if (staffIndex >= part.GetSystemManager().GetStaffCount() || size >= staffHeights.size())
            return stream.Fail();
        entries.push_back({staffIndex, staffHeights[size], distance});
    }
    Skip(10);

    std::vector<CSystem*> bars;
    int32_t distanceAbove = 0;
    for (const StaffEntry& entry : entries) {
        const OldStaffBlock block = ReadStaffBlock(resolution);
        const int32_t staffSpace = ScaleOldLength(entry.staffHeight, resolution) / 4;
        // Differs from the staff space in where it is rounded. If scaling doubled a length, a
        // height of 50 dots would give 50 / 4 = 12 and then 24 here, but 100 / 4 = 25 above.
        const int32_t lineSpacing = ScaleOldLength(entry.staffHeight / 4, resolution);
        if (lineSpacing <= 0 || staffSpace <= 0)
            stream.Fail();
        // The first staff's block makes the bars for the whole line. The blocks of the other
        // staves fill the measures of these same bars, and their barlines make no new ones.
        if (bars.empty() && !stream.HasFailed())
            bars = AppendBars(part, block);
        if (stream.HasFailed())
            return;

        std::vector<CMeasure*> measures;
        for (const CSystem* bar : bars) {
            CMeasure& measure = *measures.emplace_back(bar->GetMeasure(entry.staffIndex));
            // AppendBars has hidden the measures of all staves, so those that this line does not
            // name stay hidden.
            measure.SetVisible(true);
            measure.SetParam(CMeasure::LineSpacing, lineSpacing);
            measure.SetParam(CMeasure::SpaceAbove, distanceAbove / 2);
            measure.SetParam(CMeasure::SpaceBelow, entry.distanceBelow / 2);
            distanceAbove = entry.distanceBelow;
        }
        symbols.ConvertStaffBlock(block, measures, staffSpace);
    }
}

OldStaffBlock OldEnfConverter::ReadStaffBlock(int resolution)
{
    OldStaffBlock block;
    Skip(2);
    const int32_t left = ScaleOldLength(stream.Read<uint16_t>(), resolution);
    Skip(2);
    block.width = ScaleOldLength(stream.Read<uint16_t>(), resolution) - left;
    Skip(2);
    Skip(2, version > 278);
    Skip(4 + 6);
    const int total = stream.Read<uint16_t>();
    const size_t textSize = version >= 266 ? stream.Read<uint16_t>() : 0;

    int64_t sum = 0;
    // Reads at least one record and stops behind the staff's end, so a block that was read without
    // failure has that end as its last record. FindBarlines relies on it.
    while (!stream.HasFailed() && (block.records.empty() || block.records.back().tag != old_tags::StaffEnd))
        sum += block.records.emplace_back().Read(stream, resolution);
    // What follows the staff's end was never shown.
    while (!stream.HasFailed() && sum <= total)
        sum += OldEnfRecord().Read(stream, resolution);

    // A size beyond the rest of the file gives no texts, and no memory is taken for it.
    block.texts.resize(stream.CanHold(textSize, 1) ? textSize : 0);
    stream.ReadRaw(block.texts.data(), block.texts.size());
    return block;
}

/// The measures of the new bars are hidden.
std::vector<CSystem*> OldEnfConverter::AppendBars(CPart& part, const OldStaffBlock& block)
{
    CSystemManager& manager = part.GetSystemManager();
    const LineOfBarlines line = FindBarlines(block.records);
    // Each bar gets a measure for every staff of the part, also for those that the line leaves
    // out: 3 bars in a part of 4 staves count as 12. The check comes before the bars are made, and
    // a file of 1000 bytes may have up to 2000 measures.
    measureCount += line.ends.size() * manager.GetStaffCount();
    if (measureCount > MostMeasuresPerByte * stream.GetSize()) {
        stream.Fail();
        return {};
    }

    std::vector<CSystem*> bars;
    int32_t left = 0;
    for (const OldEnfRecord* end : line.ends) {
        // A bar reaches from the end before it to its own: ends at 300 and 700 give widths of 300
        // and 400. The staff's end has no barline to measure from, so the width of the block
        // serves instead.
        const int32_t right = end->tag == old_tags::StaffEnd ? block.width : end->box.left + end->offset;
        CSystem& bar = manager.CreateBar(manager.GetSystemCount(), right - left, CBarlineChunk::Single);
        bar.GetEndBarline()->SetParam(CBarlineChunk::KindParam, KindOfBarline(*end));
        AddEndings(*bar.GetEndBarline(), *end);
        for (const auto& measure : bar.GetMeasures())
            measure->SetVisible(false);
        bars.push_back(&bar);
        left = right;
    }
    // FindBarlines gives at least one end for a complete block, so there is a first bar. Its start
    // barline is also the end of the bar before it, if there is one.
    if (line.start != nullptr)
        OpenLineAt(*bars.front()->GetStartBarline(), *line.start);
    return bars;
}

/// Works out what follows from the symbols, and drops what makes no sense and the clefs that each line repeated.
void OldEnfConverter::Finish()
{
    // The list is used up before anything is dropped, so none of its pointers can lead to a
    // deleted object.
    ScoreObjectList objects;
    score.CollectInto(objects);
    for (CScoreObject* object : objects)
        object->Recalculate();

    CEditTransaction transaction(score.GetDocument(), nullptr);
    for (const auto& part : score.GetParts()) {
        // The order matters: spanners are checked on all staves before the part is cleaned up, and
        // clefs are compared after that, when what makes no sense no longer stands between them.
        for (const auto& staff : part->GetSystemManager().GetStaves())
            staff->ValidateSpanners(transaction);
        ScorePass(transaction, *part).CleanUp();
        for (const auto& staff : part->GetSystemManager().GetStaves())
            staff->RemoveRedundantClefs(transaction);
    }
}

} // namespace vx
