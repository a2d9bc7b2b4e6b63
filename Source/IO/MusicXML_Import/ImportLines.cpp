// What lasts in an imported file beside its notes: pedals, hairpins, words such as "cresc.", and octave lines.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/NoteReader.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/FoldedWords.h"
#include "Score/Layout/SignTable.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

/// Half-way behind the last one.
MeasurePosition EndOfNotes(CMeasure& measure)
{
    const CVerticalEventChunk* last = measure.GetPrevMainEvent(nullptr);
    return {&measure, ((last == nullptr ? MeasureWidth / 2 : last->GetPosition()) + MeasureWidth) / 2};
}

/// Returns the kind of the spanner, or 0 for any other text. Words such as "poco" only tell how much.
int32_t FindCrescendoWord(const std::string& text)
{
    int32_t kind = 0;
    for (const QString& folded : FoldIntoWords(QString::fromStdString(text))) {
        const std::string word = folded.toStdString();
        if (IsAmountWord(word))
            continue;
        const int32_t found = CodeOf(CrescendoWords, word);
        if (found == 0 || kind != 0)
            return 0;
        kind = found;
    }
    return kind;
}

} // namespace

/// The pedal is let go before the note, where it may be pressed again. Some programs name another staff there.
void MusicXMLImporter::ReadPedal(const CVXXmlElement& element, CMeasure& target, Time time)
{
    const std::string_view type = element.GetAttribute("type");
    const bool releases = type == "stop" || type == "discontinue" || type == "change";
    const bool presses = type == "start" || type == "resume" || type == "change";
    if (!releases && !presses)
        return;
    CStaff* staff = &target.GetStaff();
    std::vector<PressedPedal>& pressed = current.pressedPedals;
    auto own =
        std::find_if(pressed.begin(), pressed.end(), [&](const PressedPedal& pedal) { return pedal.staff == staff; });
    // Some files have each sign twice.
    const std::pair<const CSystem*, Time> now(measure.bar, time);
    if (type == "start" ? own != pressed.end() && own->since == now
                        : !presses && pressed.empty() && current.pedalReleased == now)
        return;
    if (releases)
        current.pedalReleased = now;
    if (releases && own == pressed.end() && !pressed.empty()) {
        own = std::prev(pressed.end());
        staff = own->staff;
    }
    CMeasure& shownIn = *staff->GetMeasure(target.GetIndex());
    const MeasurePosition press = {&shownIn, measure.grid.GetPosition(time) - 1};
    const bool isLine = own != pressed.end() && !own->steps.empty();
    if (isLine && type == "change")
        return own->steps.push_back(press);
    if (isLine)
        WritePedalLine(own->steps, FindLineEnd(tags::PedalLine, own->steps.back(), shownIn, time));
    else if (releases)
        CSimpleMeasureChunk::InsertWithUndo(*transaction, shownIn, tags::Pedal, CPedalChunk::Release,
                                            measure.grid.GetPositionBefore(time));
    if (own != pressed.end())
        pressed.erase(own);
    if (!presses)
        return;
    const bool beginsLine = element.GetAttribute("line") == "yes" && element.GetAttribute("sign") != "yes";
    pressed.push_back({staff, beginsLine ? std::vector{press} : std::vector<MeasurePosition>(), now});
    if (!beginsLine)
        CSimpleMeasureChunk::InsertWithUndo(*transaction, shownIn, tags::Pedal, CPedalChunk::Press, press.position);
}

void MusicXMLImporter::WritePedalLine(const std::vector<MeasurePosition>& steps, MeasurePosition end)
{
    CLongPedalChunkData& line =
        CLongPedalChunkData::CreateWithUndo(*transaction, CLongPedalChunkData::Bracket, steps.front(), end);
    for (size_t i = 1; i < steps.size(); ++i)
        line.InsertStepWithUndo(*transaction, steps[i]);
    line.SetProperty(CLongPedalChunkData::HookHeight, HeightOfPedalHook);
    symbolsBelow[&line] = true;
}

// Hairpins, and words that mean the same

void MusicXMLImporter::ReadWedge(const CVXXmlElement& element, CMeasure& target, Time time)
{
    const int64_t number = ReadNumber(element.GetAttribute("number")).value_or(1);
    const std::string_view type = element.GetAttribute("type");
    if (number < 1 || number > SpannerNumbers)
        return;
    if (type == "stop")
        return EndDynamicLine(tags::Hairpin, static_cast<int>(number), target, time);
    if (type != "crescendo" && type != "diminuendo")
        return;
    EndCrescendoWords(target, time);
    const MeasurePosition start = {&target, measure.grid.GetPosition(time) - 1};
    // Another one with the same number is over, even if the file ends it later.
    const bool hasOpenOne =
        std::any_of(current.dynamicLines.begin(), current.dynamicLines.end(), [&](const OpenDynamicLine& line) {
            const bool beginsHere = line.start.measure == start.measure && line.start.position == start.position;
            return line.tag == tags::Hairpin && line.number == number && !beginsHere &&
                   &line.start.measure->GetStaff() == &target.GetStaff();
        });
    if (hasOpenOne)
        EndDynamicLine(tags::Hairpin, static_cast<int>(number), target, time);
    const int32_t kind =
        type == "crescendo" ? CRelativeDynamicChunkData::Crescendo : CRelativeDynamicChunkData::Diminuendo;
    current.dynamicLines.push_back({tags::Hairpin, static_cast<int>(number), kind, {}, start, directionBelow});
}

/// Returns whether the words are those of a crescendo, which lasts until EndCrescendoWords or ReadDashes ends it.
bool MusicXMLImporter::BeginCrescendoWord(const std::string& words, MeasurePosition place)
{
    const int32_t kind = FindCrescendoWord(words);
    if (kind == 0)
        return false;
    current.changedTempoLast = false;
    const bool isUsual = words == NameOf(CrescendoWords, kind);
    current.dynamicLines.push_back(
        {tags::Crescendo, 0, kind, isUsual ? CString() : CString(words), place, directionBelow});
    return true;
}

/// They belong to the word before them.
void MusicXMLImporter::ReadDashes(const CVXXmlElement& element, const CMeasure& target, Time time)
{
    const int number = ReadNumber(element.GetAttribute("number"), 1, SpannerNumbers).value_or(1);
    const bool begins = element.GetAttribute("type") != "stop";
    if (ReadDashesOfTempoChange(number, begins, time))
        return;
    if (!begins)
        return EndDynamicLine(tags::Crescendo, number, target, time);
    if (current.dynamicLines.empty())
        return;
    OpenDynamicLine& last = current.dynamicLines.back();
    if (last.tag == tags::Crescendo && last.start.measure == &target &&
        last.start.position == measure.grid.GetPosition(time) - 1)
        last.number = number;
}

/// Of lines with the same number, the last one on the same staff is meant: each staff of a piano may count by itself.
void MusicXMLImporter::EndDynamicLine(RecordTag tag, int number, const CMeasure& target, Time time)
{
    auto& lines = current.dynamicLines;
    auto found = lines.end();
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        const bool isOnStaff = &line->start.measure->GetStaff() == &target.GetStaff();
        if (line->tag == tag && line->number == number &&
            (isOnStaff || found == lines.end() || &found->start.measure->GetStaff() != &target.GetStaff()))
            found = line;
    }
    if (found == lines.end())
        return;
    WriteDynamicLine(*found, FindLineEnd(found->tag, found->start, target, time));
    lines.erase(found);
}

/// One without an end lasts until a later sign says how loud it is.
void MusicXMLImporter::EndCrescendoWords(const CMeasure& target, Time time)
{
    auto& lines = current.dynamicLines;
    const auto isOver = [&](const OpenDynamicLine& line) {
        const bool beginsHere =
            line.start.measure == &target && line.start.position == measure.grid.GetPosition(time) - 1;
        return line.number == 0 && &line.start.measure->GetStaff() == &target.GetStaff() && !beginsHere;
    };
    for (const OpenDynamicLine& line : lines) {
        if (isOver(line))
            WriteDynamicLine(line, FindLineEnd(line.tag, line.start, target, time));
    }
    lines.erase(std::remove_if(lines.begin(), lines.end(), isOver), lines.end());
}

/// Or else it lasts for some bars, up to the end of the one that was read last.
void MusicXMLImporter::EndLongWords(int longestInBars)
{
    auto& lines = current.dynamicLines;
    const int bar = measure.bar->GetIndex();
    const auto isOver = [&](const OpenDynamicLine& line) {
        return line.number == 0 && line.start.measure->GetIndex() <= bar - longestInBars;
    };
    for (const OpenDynamicLine& line : lines) {
        if (isOver(line))
            WriteDynamicLine(line, EndOfNotes(*line.start.measure->GetStaff().GetMeasure(bar)));
    }
    lines.erase(std::remove_if(lines.begin(), lines.end(), isOver), lines.end());
}

/// It ends before the note at which it stops. A hairpin or a pedal that lasts as long as its bar is drawn up to the
/// barline.
MeasurePosition MusicXMLImporter::FindLineEnd(RecordTag tag, MeasurePosition start, const CMeasure& endMeasure,
                                              Time time) const
{
    CMeasure* last = start.measure->GetStaff().GetMeasure(endMeasure.GetIndex());
    if ((tag == tags::Hairpin || tag == tags::PedalLine) && time != 0 && measure.grid.IsEnd(time))
        return {last, MeasureWidth};
    if (tag == tags::PedalLine && time == 0 && last != start.measure)
        return {last->GetPrevSystemMeasure(), MeasureWidth};
    MeasurePosition end = time == 0 && last != start.measure
                              ? EndOfNotes(*last->GetPrevSystemMeasure())
                              : MeasurePosition{last, measure.grid.GetPositionBefore(time)};
    if (end.measure == start.measure && end.position <= start.position) {
        const CVerticalEventChunk* next = end.measure->FindNearestVerticalEvent(start.position + 2, 1);
        end.position = (start.position + (next == nullptr ? MeasureWidth : next->GetPosition())) / 2 + 1;
    }
    return end;
}

/// Some programs leave out where a hairpin ends. It lasts up to the next dynamic, or as long as its bar.
MeasurePosition MusicXMLImporter::FindUnsaidEnd(MeasurePosition start)
{
    for (const auto& chunk : start.measure->GetChunks()) {
        if (chunk->tag == tags::Dynamic && !chunk->IsHidden() && chunk->GetPosition() > start.position)
            return {start.measure, chunk->GetPosition() - 1};
    }
    return {start.measure, MeasureWidth};
}

/// It holds for all voices of the staff where it begins.
void MusicXMLImporter::WriteDynamicLine(const OpenDynamicLine& line, MeasurePosition end)
{
    CLongChunkData& written = *CLongChunkData::CreateWithUndo(*transaction, line.tag, line.kind, line.start, end);
    written.SetName(line.word);
    if (line.below)
        symbolsBelow[&written] = *line.below;
}

// Octave lines. Files tell how their notes sound; a score has them an octave away.

/// Those over this measure, before its notes are written. The score has none for two octaves: such notes stand where
/// they sound.
void MusicXMLImporter::FindOctaveLines()
{
    constexpr Time Before = -1;
    std::vector<OctaveLine>& lines = current.octaveLines;
    lines.erase(std::remove_if(lines.begin(), lines.end(), [](const OctaveLine& line) { return line.end.has_value(); }),
                lines.end());
    for (OctaveLine& line : lines)
        line.from = Before;

    struct Shift
    {
        const CVXXmlElement* element;
        const Sign* sign;
        bool isStop;
    };
    std::vector<Shift> shifts;
    for (const Sign& sign : measure.signs) {
        for (const CVXXmlElement& type : *sign.element) {
            const CVXXmlElement* shift = type.name == "direction-type" ? type.FindChild("octave-shift") : nullptr;
            if (shift != nullptr)
                shifts.push_back({shift, &sign, shift->GetAttribute("type") == "stop"});
        }
    }
    std::stable_sort(shifts.begin(), shifts.end(), [](const Shift& a, const Shift& b) {
        return std::pair(a.sign->time, !a.isStop) < std::pair(b.sign->time, !b.isStop);
    });
    for (const auto& [element, sign, isStop] : shifts) {
        constexpr int StepsOfOctave = 8;
        const int staff = GetStaffEntry(ReadStaffIndex(sign->element->GetChildText("staff")));
        const int number = ReadNumber(element->GetAttribute("number"), 1, SpannerNumbers).value_or(1);
        const std::string_view type = element->GetAttribute("type");
        const std::string_view placement = sign->element->GetAttribute("placement");
        if (isStop)
            EndOctaveLine(number, staff, sign->time);
        else if ((type == "up" || type == "down") &&
                 ReadNumber(element->GetAttribute("size")).value_or(StepsOfOctave) == StepsOfOctave)
            lines.push_back({number,
                             staff,
                             type == "down" ? 1 : -1,
                             {&GetMeasure(staff), measure.grid.GetClefPosition(sign->time) + 1},
                             placement.empty() ? std::nullopt : std::optional(placement == "below"),
                             sign->time});
    }
}

void MusicXMLImporter::EndOctaveLine(int number, int staff, Time time)
{
    OctaveLine* found = nullptr;
    for (OctaveLine& line : current.octaveLines) {
        if (line.number == number && !line.end && (found == nullptr || line.staff == staff))
            found = &line;
    }
    if (found == nullptr)
        return;
    found->end = time;
    WriteOctaveLine(*found, FindLineEnd(tags::OctaveLine, found->start, GetMeasure(found->staff), time));
}

void MusicXMLImporter::WriteOctaveLine(const OctaveLine& line, MeasurePosition end)
{
    const int32_t kind = line.octaves > 0 ? CAll8ChunkData::OctaveUp : CAll8ChunkData::OctaveDown;
    CLongChunkData& written = *CLongChunkData::CreateWithUndo(*transaction, tags::OctaveLine, kind, line.start, end);
    symbolsBelow[&written] = line.below.value_or(line.octaves < 0);
}

/// Returns by how many octaves a chord sounds above what is written.
int MusicXMLImporter::GetOctaveShift(int staff, Time time) const
{
    int octaves = 0;
    for (const OctaveLine& line : current.octaveLines) {
        const bool isUnder = time == line.from || (time > line.from && (!line.end || time < *line.end));
        octaves += line.staff == staff && isUnder ? line.octaves : 0;
    }
    return octaves;
}

/// When the part ends, its notes have been written as if the octave lines went on.
void MusicXMLImporter::EndOpenLines()
{
    for (const OpenDynamicLine& line : current.dynamicLines)
        WriteDynamicLine(line, FindUnsaidEnd(line.start));
    for (OpenSlur& slur : current.slurs)
        EndWithBar(slur);
    for (const OctaveLine& line : current.octaveLines) {
        if (!line.end)
            WriteOctaveLine(line, EndOfNotes(GetMeasure(line.staff)));
    }
    for (const PressedPedal& pedal : current.pressedPedals) {
        if (!pedal.steps.empty())
            WritePedalLine(pedal.steps, EndOfNotes(*pedal.staff->GetMeasure(measure.bar->GetIndex())));
    }
    for (const OpenTrill& trill : current.trills) {
        if (trill.first != nullptr)
            WriteTrill(trill, *trill.first);
    }
}

} // namespace vx
