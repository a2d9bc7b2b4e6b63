// The frame of an exported file: its header, the list of parts, and the measures.

#include "IO/MusicXML_Export/MusicXMLExporter.h"

#include "Framework/Core/Paths.h"
#include "Framework/Core/TextConversions.h"
#include "Framework/Dialogs/ProgressRange.h"
#include "IO/MusicXMLNames.h"
#include "MIDI/ChannelState.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiTypes.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <numeric>
#include <string_view>
#include <utility>

namespace vx {

namespace {

constexpr const char* DocType = R"(score-partwise PUBLIC "-//Recordare//DTD MusicXML 2.0 Partwise//EN" )"
                                R"("http://www.musicxml.org/dtds/partwise.dtd")";
constexpr int32_t DivisionsFactor = 10; // leaves room for the halves of a tremolo

CString PathOfPart(const CString& path, size_t partIndex)
{
    const char* extension = FileExtensionOf(path);
    return path.Left(path.GetLength() - static_cast<int>(std::strlen(extension))) + "_part" +
           std::to_string(partIndex + 1).c_str() + extension;
}

bool ContinuesBrace(const CStaff& staff)
{
    using bracketing::Brace;
    return (staff.GetBracketing() & (Brace.member | Brace.starts)) == Brace.member;
}

CString NameOfPlayer(const CStaff& staff)
{
    const PlayerName* pianist = FindPianistOfHand(staff.GetName());
    return pianist != nullptr ? CString(pianist->name) : staff.GetName();
}

/// Staves under one brace are those of one player, unless their names, instruments or transpositions say otherwise. A
/// tablature that transposes is written in another way than the notes above it.
bool HaveSamePlayer(CStaff& first, CStaff& staff)
{
    const CMidiInstrument& one = first.GetVoiceInstrument(0);
    const CMidiInstrument& other = staff.GetVoiceInstrument(0);
    const CString name = NameOfPlayer(staff);
    return (name == NameOfPlayer(first) || name == " ") && first.IsPercussion() == staff.IsPercussion() &&
           one.GetProgram() == other.GetProgram() && one.GetTranspose() == other.GetTranspose() &&
           (one.GetTranspose() == 0 || first.IsTablature() == staff.IsTablature());
}

/// Whether the staff has notes on the next one above or below it. No two parts of a file can say that.
bool HasNotesOn(int32_t neighbour, const CStaff& staff)
{
    const auto isThere = [&](const auto& note) { return StaffFlagOf(note->GetPosition()) == neighbour; };
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems()) {
                if (std::any_of(stem->GetNotes().begin(), stem->GetNotes().end(), isThere))
                    return true;
            }
        }
    }
    return false;
}

/// A part of a file transposes in one way. So these staves are two parts, even if notes of one are shown on the other:
/// they are written on their own staff then.
bool TransposeApart(CStaff& first, CStaff& staff)
{
    return first.GetVoiceInstrument(0).GetTranspose() != staff.GetVoiceInstrument(0).GetTranspose();
}

/// What joins several parts of a file. A brace around the staves of a single one needs no word.
struct PartGroup
{
    const char* symbol;
    BracketGroup flags;
    int number;
};
constexpr PartGroup PartGroups[] = {{"bracket", bracketing::Bracket, 1}, {"brace", bracketing::Brace, 2}};

bool IsUpbeat(const CSystem& bar)
{
    return bar.IsFirstInPart() && bar.GetParam(CSystem::FollowMetre) == 0 && bar.GetTimeSignature() != nullptr &&
           bar.GetContentLength() < bar.GetTimeSignature()->GetMeasureLength();
}

/// One instrument of a file: all voices of a part that have the same sound. Where one voice is louder than another, or
/// a hand of the piano stands further left, other programs would print a change of instruments at every other note.
struct Player
{
    CString id;
    struct Voice
    {
        const CMidiInstrument* instrument;
        int32_t volume;
        int32_t pan;
    };
    std::vector<Voice> voices;

    double Average(int32_t Voice::*level) const
    {
        const auto add = [&](double sum, const Voice& voice) { return sum + voice.*level; };
        return std::accumulate(voices.begin(), voices.end(), 0., add) / double(voices.size());
    }
};

/// Returns what a controller is set to when the piece begins. The instrument itself is as the music has left it where
/// it was played last.
int32_t FindStartLevel(const CStaff& staff, int voice, int32_t number, int32_t withoutEvent)
{
    ChannelState state;
    for (const auto& chunk : staff.GetMeasure(0)->GetChunks()) {
        const auto* event = dynamic_cast<const CMidiChunk*>(chunk.get());
        if (event != nullptr && event->GetTime() <= 0 && std::max(event->GetVoice(), 0) == voice)
            state.Follow(*event);
    }
    const auto level = state.GetSettings().find(number);
    return level == state.GetSettings().end() ? withoutEvent : level->second >> 7;
}

/// Whether a line ends there, or the pedal is let go.
bool IsEnd(const CMeasureChunk& sign)
{
    if (sign.tag == tags::PedalStep)
        return static_cast<const CLongPedalStepChunk&>(sign).GetAction() == CLongPedalStepChunk::Release;
    if (sign.IsLongChunkEnd())
        return !static_cast<const CLongChunkEnd&>(sign).IsStartMarker();
    return sign.tag == tags::Pedal && static_cast<const CPedalChunk&>(sign).GetKind() == CPedalChunk::Release;
}

/// "cresc." and "rit." last, too, but leave as words.
bool IsEndOfLine(const CMeasureChunk& sign)
{
    if (!sign.IsLongChunkEnd())
        return false;
    const CLongChunkData* line = static_cast<const CLongChunkEnd&>(sign).GetData();
    return line == nullptr || (line->tag != tags::Crescendo && line->tag != tags::Accelerando);
}

bool BeginsLine(const CMeasureChunk& sign)
{
    if (sign.tag == tags::PedalStep)
        return static_cast<const CLongPedalStepChunk&>(sign).GetAction() == CLongPedalStepChunk::Press;
    return IsEndOfLine(sign) && static_cast<const CLongChunkEnd&>(sign).IsStartMarker();
}

bool BeginsPedal(const CMeasureChunk& sign)
{
    return sign.tag == tags::Pedal && static_cast<const CPedalChunk&>(sign).GetKind() != CPedalChunk::Release;
}

/// For the end of a line or a pedal that begins in the same measure; null for all other signs.
const CMeasureChunk* FindStartInMeasure(const CMeasureChunk& sign)
{
    if (sign.tag == tags::Pedal && IsEnd(sign)) {
        const CMeasureChunk* before = sign.GetMeasure()->FindPrevChunkByTag(&sign, tags::Pedal);
        return before != nullptr && BeginsPedal(*before) ? before : nullptr;
    }
    const auto* marker = sign.IsLongChunkEnd() ? static_cast<const CLongChunkEnd*>(&sign) : nullptr;
    if (marker == nullptr || marker->GetData() == nullptr || marker->IsStartMarker())
        return nullptr;
    const CMeasureChunk* start = marker->GetData()->GetStartMarker();
    return start != nullptr && start->GetMeasure() == sign.GetMeasure() ? start : nullptr;
}

void MarkDrumKeys(const CStaff& staff, std::set<int>& keys)
{
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes())
                keys.insert(note->GetMidiKey());
        }
    }
}

/// Other programs draw a hairpin up to the sign behind which it stops. It must not run over the new mark that it leads
/// to.
bool LeadsToMark(const CMeasureChunk& sign, const CVerticalEventChunk& event)
{
    if (sign.tag != EndMarkerTag(tags::Hairpin) || static_cast<const CLongChunkEnd&>(sign).GetData() == nullptr)
        return false;
    const auto& hairpin =
        static_cast<const CRelativeDynamicChunkData&>(*static_cast<const CLongChunkEnd&>(sign).GetData());
    return !hairpin.GetCovered().empty() && hairpin.GetCovered().back()->GetVerticalEvent() == &event &&
           !hairpin.Shapes(*hairpin.GetCovered().back());
}

} // namespace

int SpannerNumberPool::Allocate(int32_t id)
{
    const int number = Find(0);
    if (number != 0)
        ids[number - 1] = id;
    return number;
}

int SpannerNumberPool::Find(int32_t id) const
{
    const auto found = std::find(ids.begin(), ids.end(), id);
    return found == ids.end() ? 0 : static_cast<int>(found - ids.begin()) + 1;
}

int SpannerNumberPool::Release(int32_t id)
{
    const int number = Find(id);
    if (number != 0)
        ids[number - 1] = 0;
    return number;
}

int SpannerNumberPool::NumberEnd(int32_t id, bool isFirst)
{
    const int number = Release(id);
    return number == 0 && isFirst ? Allocate(id) : number;
}

MusicXMLExporter::MusicXMLExporter(CScore& score, const CString& path) : score(score), path(path)
{
    score.UpdateLayout();
}

bool MusicXMLExporter::WriteAllParts(CScore& score, const CString& path, CProgressInterface& progress)
{
    const ProgressRange range(progress, static_cast<int>(score.GetParts().size()));
    for (size_t index = 0; index < score.GetParts().size(); ++index) {
        MusicXMLExporter(score, path).Write(progress, index);
        progress.AdvanceProgress(1);
    }
    return !score.GetParts().empty();
}

std::vector<CString> MusicXMLExporter::ListFiles(const CScore& score, const CString& path)
{
    const size_t count = score.GetParts().size();
    std::vector<CString> files;
    for (size_t index = 0; index < count; ++index)
        files.push_back(count > 1 ? PathOfPart(path, index) : path);
    return files;
}

/// Other programs would show it as an empty staff. The track that only has the words of a MIDI file becomes such a one.
static bool IsNeitherSeenNorHeard(const CStaff& staff)
{
    return staff.GetFirstVisibleMeasure() == nullptr &&
           std::all_of(staff.GetMeasures().begin(), staff.GetMeasures().end(), [](const CMeasure* measure) {
               const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
               return std::all_of(events.begin(), events.end(),
                                  [](const CVerticalEventChunk* event) { return event->CollectNotes().empty(); });
           });
}

void MusicXMLExporter::Write(CProgressInterface& progress, size_t partIndex)
{
    const CPart& part = *score.GetParts().at(partIndex);
    divisions = DivisionsFactor * part.GetDivisions();
    for (const SystemLine* line : part.CollectLines())
        lineStarts[&line->FirstBar()] = line;

    std::vector<ExportPart> parts;
    bool beginsPart = true;
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        beginsPart |= !ContinuesBrace(*staff);
        if (staff->IsOssia() || IsNeitherSeenNorHeard(*staff))
            continue;
        if (!beginsPart && !HaveSamePlayer(*parts.back().staves.front(), *staff))
            beginsPart = TransposeApart(*parts.back().staves.front(), *staff) ||
                         (!HasNotesOn(PositionOnStaffBelow, *parts.back().staves.back()) &&
                          !HasNotesOn(PositionOnStaffAbove, *staff));
        if (std::exchange(beginsPart, false))
            parts.push_back({"P" + std::to_string(parts.size() + 1), {}, {}});
        parts.back().staves.push_back(staff.get());
    }

    xml.WriteDeclaration(false);
    xml.WriteDocType(DocType);
    xml.Open("score-partwise", {{"version", "2.0"}});
    WriteHeader(part, parts);
    WritePartList(parts);
    const ProgressRange range(progress, static_cast<int>(parts.size()));
    for (const ExportPart& exportPart : parts) {
        WritePart(exportPart);
        progress.AdvanceProgress(1);
    }
    xml.EndElement();
    xml.SaveToFile(ListFiles(score, path).at(partIndex));
}

void MusicXMLExporter::WriteHeader(const CPart& part, const std::vector<ExportPart>& parts)
{
    ChooseTenth(part);
    CollectPageTexts(part);
    WriteIdentification(part, parts);

    constexpr int TenthsInStaff = 40;
    xml.Open("defaults");
    xml.Open("scaling");
    xml.WriteRealElement("millimeters", TenthsInStaff * tenth / UnitsPerMillimetre);
    xml.WriteIntElement("tenths", TenthsInStaff);
    xml.EndElement();
    WriteDefaultsPageLayout(part);
    xml.EndElement();
    WriteCredits(part);
}

// The list of parts

void MusicXMLExporter::WritePartList(std::vector<ExportPart>& parts)
{
    const int32_t shown = score.GetDocument().GetPageInt(setting::PartNames);
    const bool hasAbbreviations = shown == setting::NamesAndAbbreviations || shown == setting::AbbreviationsOnly ||
                                  shown == setting::AbbreviateOnlyFirstLine;
    const auto printedIf = [](bool isPrinted) {
        return CVXXmlWriter::Attribute("print-object", isPrinted ? nullptr : "no");
    };
    xml.Open("part-list");
    std::set<const PartGroup*> open;
    for (ExportPart& part : parts) {
        const CStaff& first = *part.staves.front();
        const int32_t firstFlags = first.GetBracketing();
        const int32_t lastFlags = part.staves.back()->GetBracketing();
        for (const PartGroup& group : PartGroups) {
            const bool isWhole = group.flags.member == bracketing::Brace.member && (lastFlags & group.flags.ends) != 0;
            if ((firstFlags & group.flags.starts) == 0 || isWhole || !open.insert(&group).second)
                continue;
            xml.Open("part-group", {{"type", "start"}, {"number", group.number}});
            xml.WriteTextElement("group-symbol", group.symbol);
            xml.WriteTextElement("group-barline", (firstFlags & bracketing::Barlines.ends) == 0 ? "yes" : "no");
            xml.EndElement();
        }
        const PlayerName* pianist = FindPianistOfHand(first.GetName());
        xml.Open("score-part", {{"id", part.id}});
        // Each program has its own way with the name of a single player.
        xml.WriteTextElement("part-name", NameOfPlayer(first),
                             {printedIf(shown != setting::NoPartNames || parts.size() == 1)});
        if (shown != setting::NoPartNames && parts.size() == 1) { // That of a player's part is printed, so we say it.
            xml.Open("part-name-display");
            xml.WriteTextElement("display-text", NameOfPlayer(first));
            xml.EndElement();
        }
        if (const CString abbreviation = pianist != nullptr ? CString(pianist->abbreviation) : first.GetShortName();
            abbreviation != " ")
            xml.WriteTextElement("part-abbreviation", abbreviation, {printedIf(hasAbbreviations)});
        if (first.IsPercussion())
            WriteDrumInstruments(part);
        else
            WriteVoiceInstruments(part);
        xml.EndElement();
        for (const PartGroup& group : PartGroups) {
            const bool isOver = (lastFlags & group.flags.ends) != 0 || &part == &parts.back();
            if (isOver && open.erase(&group) != 0)
                xml.WriteTextElement("part-group", "", {{"type", "stop"}, {"number", group.number}});
        }
    }
    xml.EndElement();
}

void MusicXMLExporter::WriteVoiceInstruments(ExportPart& part)
{
    std::vector<Player> players;
    for (size_t staff = 0; staff < part.staves.size(); ++staff) {
        for (int voice = 0; voice < VoiceCount; ++voice) {
            if (!part.staves[staff]->HasVoice(voice))
                continue;
            const CMidiInstrument& instrument = part.staves[staff]->GetVoiceInstrument(voice);
            auto player = std::find_if(players.begin(), players.end(), [&](const Player& known) {
                return known.voices.front().instrument->GetProgram() == instrument.GetProgram();
            });
            if (player == players.end()) {
                player = players.emplace(player);
                player->id.Format("%s-S%zuV%d", static_cast<const char*>(part.id), staff, voice);
            }
            player->voices.push_back(
                {&instrument, FindStartLevel(*part.staves[staff], voice, controller::Volume, instrument.GetOwnVolume()),
                 FindStartLevel(*part.staves[staff], voice, controller::Pan, instrument.GetOwnPan())});
            part.instrumentIds[&instrument] = player->id;
        }
    }
    for (const Player& player : players) {
        xml.Open("score-instrument", {{"id", player.id}});
        xml.WriteTextElement("instrument-name",
                             GetInstrumentName(player.voices.front().instrument->GetProgram(),
                                               score.GetDocument().GetInstrumentList().GetNameTable()));
        xml.EndElement();
    }
    for (const Player& player : players) {
        constexpr double MiddlePan = 63.5;
        xml.Open("midi-instrument", {{"id", player.id}});
        xml.WriteIntElement("midi-channel", player.voices.front().instrument->GetChannel() + 1);
        xml.WriteIntElement("midi-program", player.voices.front().instrument->GetProgram() + 1);
        xml.WriteIntElement("volume", std::lround(player.Average(&Player::Voice::volume) * 100 / 127));
        xml.WriteIntElement("pan", std::lround((player.Average(&Player::Voice::pan) - MiddlePan) * 90 / MiddlePan));
        xml.EndElement();
    }
}

void MusicXMLExporter::WriteDrumInstruments(const ExportPart& part)
{
    std::set<int> keys;
    for (const CStaff* staff : part.staves)
        MarkDrumKeys(*staff, keys);
    const auto idOf = [&](int key) { return part.id + "-M" + std::to_string(key).c_str(); };
    for (const int key : keys) {
        xml.Open("score-instrument", {{"id", idOf(key)}});
        xml.WriteTextElement("instrument-name", ("MIDI" + std::to_string(key + 1)).c_str());
        xml.EndElement();
    }
    for (const int key : keys) {
        xml.Open("midi-instrument", {{"id", idOf(key)}});
        xml.WriteIntElement("midi-channel", DrumChannel + 1);
        xml.WriteIntElement("midi-program", 1);
        xml.WriteIntElement("midi-unpitched", key + 1);
        xml.EndElement();
    }
}

// Parts and measures

void MusicXMLExporter::WritePart(const ExportPart& part)
{
    const CStaff& first = *part.staves.front();
    current = {};
    current.part = &part;
    current.isFirst = part.id == "P1";
    std::set<std::string_view> instruments;
    for (const auto& [instrument, id] : part.instrumentIds)
        instruments.insert(static_cast<const char*>(id));
    current.namesInstruments = instruments.size() > 1;

    xml.WriteCommentBanner();
    xml.Open("part", {{"id", part.id}});
    for (const auto& bar : first.GetManager().GetSystems()) {
        if (!bar->IsFirstInPart())
            xml.WriteCommentBanner();
        WriteMeasure(*bar);
    }
    xml.EndElement();
}

/// A rest of several bars is written as so many measures, and what it holds stands in the first of them.
void MusicXMLExporter::WriteMeasure(const CSystem& bar)
{
    const std::vector<const CMeasure*> measures = GetMeasures(bar);
    const int count = std::max(bar.GetMultiRestCount(), 1);
    barLength = GetBarLength(bar);
    longArpeggios.clear();
    for (int index = 0; index < count; ++index) {
        const auto width = index == 0 ? std::optional(InWholeTenths(bar.GetWidth())) : std::nullopt;
        const int number = bar.GetBarNumber() + index;
        // Programs that are not told count an upbeat.
        const CSystem* before = bar.GetPrevSystem();
        const bool continuesBar = before != nullptr && before->GetBarNumber() == number;
        const char* isUncounted = number == 0 || continuesBar || (index == 0 && IsUpbeat(bar)) ? "yes" : nullptr;
        xml.Open("measure", {{"number", number}, {"implicit", isUncounted}, {"width", width}});
        now = 0;
        if (index == 0) {
            if (const auto line = lineStarts.find(&bar); line != lineStarts.end())
                WritePrint(*line->second);
            else
                xml.WriteTextElement("print", "", {{"new-system", "no"}});
            if (bar.IsFirstInPart())
                WriteInitialAttributes(bar);
            WriteAttributeChanges(bar);
            WriteLeftBarline(*bar.GetStartBarline());
            if (bar.IsFirstInPart())
                WriteDefaultTempo(bar);
            for (staffIndex = 0; staffIndex < GetStaffCount(); ++staffIndex)
                WriteStaffContents(*measures[staffIndex]);
        }
        WriteForwardBackup(barLength);
        if (index == count - 1)
            WriteRightBarline(*bar.GetEndBarline());
        xml.EndElement();
    }
}

/// It holds until the first mark. Programs that are told none take one of their own.
void MusicXMLExporter::WriteDefaultTempo(const CSystem& firstBar)
{
    const auto beginsWithMark = [](const auto& measure) {
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        const auto& chunks = measure->GetChunks();
        return !measure->GetStaff().IsOssia() && std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
            return dynamic_cast<const ITempoChange*>(chunk.get()) != nullptr &&
                   (chunk->GetTime() == 0 || measure->FindEventOfSign(chunk->GetPosition()) == events.front());
        });
    };
    const auto& measures = firstBar.GetMeasures();
    if (!writtenTempos.empty() || std::any_of(measures.begin(), measures.end(), beginsWithMark))
        return;
    writtenTempos.emplace(&firstBar, 0, score.GetDefaultQuarterTempo());
    WriteSilentTempo(score.GetDefaultQuarterTempo());
}

/// The voices come one after the other, so that other programs find each of them whole. The signs at an event stand
/// before the first of its notes. A line that begins with a later voice than it ends has its end behind all of them:
/// else that would come before its start.
void MusicXMLExporter::WriteStaffContents(const CMeasure& measure)
{
    TimeEvents(measure);
    OrderVoices();
    FindSignsOfNotes(measure);
    const SignMap signs = PlaceSigns(measure);
    std::set<const CMeasureChunk*> written;
    std::vector<std::function<void()>> lateEnds;
    const auto writeSigns = [&](const CVerticalEventChunk* event, int64_t time) {
        for (auto [sign, end] = signs.equal_range(event); sign != end; ++sign) {
            const auto& [chunk, offset] = sign->second;
            const CMeasureChunk* start = FindStartInMeasure(*chunk);
            if (start != nullptr && written.count(start) == 0) {
                lateEnds.emplace_back([=, &signs, end = chunk, by = offset] {
                    WriteSignAt(signs, *end, {event, by}, time);
                });
                continue;
            }
            WriteSignAt(signs, *chunk, {event, offset}, time);
            written.insert(chunk);
        }
    };

    std::vector<int64_t> lines; // the times within notes and rests at which they begin
    for (const EventTime& each : eventTimes) {
        for (auto [sign, end] = signs.equal_range(each.event); sign != end; ++sign) {
            if (sign->second.second != 0 && BeginsLine(*sign->second.first))
                lines.push_back(each.onset + sign->second.second);
        }
    }
    WriteForwardBackup(0);
    for (const int voice : voiceOrder) {
        for (const VoiceEntry& entry : voiceEntries[voice]) {
            if (entry.isFirst)
                writeSigns(entry.event.event, entry.event.onset);
            if (IsGapOfVisitors(entry))
                continue;
            WriteForwardBackup(entry.start);
            if (IsMereGap(entry))
                WriteGap(*entry.chunk, entry.length, entry.chunk->GetDurationCode(), lines);
            else
                WriteVoice(*entry.chunk, entry.length, true);
            now = entry.start + entry.length;
        }
    }
    writeSigns(nullptr, eventTimes.empty() ? 0 : barLength);
    for (const auto& writeEnd : lateEnds)
        writeEnd();
    // Other programs print it behind a new key or metre, and over that, unless it comes before the barline.
    const CMeasure* next = measure.GetNextSystemMeasure();
    if (const CClefChunk* clef = next == nullptr ? nullptr : next->FindClefBeforeSignatures()) {
        WriteForwardBackup(barLength);
        WriteSign(*clef, MeasureWidth);
    }
    if (const CMeasure* model = FindRepeatedMeasure(measure))
        WriteRepeatedNotes(*model);
}

/// Other programs pass over most offsets. But they lose a line that begins where nobody has a note, and draw one that
/// ends there over the next one.
void MusicXMLExporter::WriteSignAt(const SignMap& signs, const CMeasureChunk& sign, SignPlace place, int64_t time)
{
    const auto [event, offset] = place;
    const auto [from, to] = signs.equal_range(event);
    const bool beginsLine = offset != 0 && std::any_of(from, to, [by = offset](const auto& other) {
                                return other.second.second == by && BeginsLine(*other.second.first);
                            });
    const bool staysAtNote =
        beginsLine && IsEndOfLine(sign) && !AnyoneBeginsNoteAt(sign.GetMeasure()->GetSystem(), time + offset);
    // In a bar that was shortened, a sign may stand behind its end. Other programs would take that time for silence.
    const int64_t end = std::max(barLength, *std::max_element(voices.ends.begin(), voices.ends.end()));
    WriteForwardBackup(std::min(time + (staysAtNote ? 0 : offset), end));
    signOffset = staysAtNote ? offset : 0;
    // The rest of a whole measure stands in the middle, not at its time.
    const bool rests = sign.GetMeasure()->GetWholeMeasureRest() != nullptr;
    const int32_t ownPosition = event == nullptr ? MeasureWidth : rests ? 0 : event->GetPosition();
    WriteSign(sign, offset == 0 ? ownPosition : sign.GetPosition());
    signOffset = 0;
}

/// Most programs only play what stands in the measure, whatever sign they show there.
void MusicXMLExporter::WriteRepeatedNotes(const CMeasure& model)
{
    isRepeating = true;
    TimeEvents(model);
    OrderVoices();
    for (const int voice : voiceOrder) {
        for (const VoiceEntry& entry : voiceEntries[voice]) {
            if (entry.start >= barLength || IsGapOfVisitors(entry)) // Its own measure may have been longer.
                continue;
            const int64_t length = std::min(entry.length, barLength - entry.start);
            WriteForwardBackup(entry.start);
            WriteVoice(*entry.chunk, length, false);
            now += length;
        }
    }
    isRepeating = false;
}

/// The position is that at which other programs put it by themselves.
void MusicXMLExporter::WriteSign(const CMeasureChunk& sign, int32_t position)
{
    if (sign.tag == tags::Clef) {
        xml.Open("attributes");
        WriteClef(&static_cast<const CClefChunk&>(sign), GetStaffNumber(staffIndex));
        xml.EndElement();
    }
    else if (sign.tag == tags::GuitarChord) {
        WriteHarmony(static_cast<const CGuitarChordChunk&>(sign));
    }
    else if (sign.tag == tags::PedalStep) {
        WritePedalStep(static_cast<const CLongPedalStepChunk&>(sign));
    }
    else if (sign.IsLongChunkEnd()) {
        const auto& marker = static_cast<const CLongChunkEnd&>(sign);
        if (marker.GetData() != nullptr && !marker.GetData()->IsHidden())
            WriteSpannerEnd(*marker.GetData(), marker.IsStartMarker());
    }
    else if (sign.tag == tags::Text || sign.tag == tags::Rehearsal) {
        const auto& text = static_cast<const CTextChunk&>(sign);
        if (!IsFingering(sign) && !IsWrittenWithJump(text))
            WriteText(text, sign.GetLinearX() - sign.GetMeasure()->XOfPosition(position));
    }
    else {
        const auto* tempo = dynamic_cast<const ITempoChange*>(&sign);
        isOverruled = tempo != nullptr && IsOverruledTempo(sign);
        const bool isNews = tempo == nullptr || !IsToldAlready(sign, tempo->GetTempo());
        if (tempo != nullptr && !isOverruled)
            writtenTempos.emplace(&sign.GetMeasure()->GetSystem(), sign.GetTime(), tempo->GetTempo());
        isOverruled = isOverruled && isNews; // A piano repeats what another player has told.
        if (!IsUnseen(sign))
            WriteDirection(sign);
        else if (isNews && !isOverruled)
            WriteHiddenSign(sign);
    }
}

bool MusicXMLExporter::IsToldAlready(const CMeasureChunk& sign, int32_t tempo) const
{
    return writtenTempos.count({&sign.GetMeasure()->GetSystem(), sign.GetTime(), tempo}) != 0;
}

/// In the order of their times and elements, but what ends at an event comes before what begins there.
MusicXMLExporter::SignMap MusicXMLExporter::PlaceSigns(const CMeasure& measure)
{
    std::vector<std::pair<const CVerticalEventChunk*, SignMap::mapped_type>> signs;
    for (const bool endsFirst : {true, false}) {
        for (const auto& chunk : measure.GetChunks()) {
            const bool isInAttributes =
                chunk->tag == tags::Clef && chunk->GetPosition() == 0 && measure.GetIndex() == 0;
            const bool isInBarBefore = measure.GetIndex() != 0 && chunk.get() == measure.FindClefBeforeSignatures();
            if (chunk->tag == tags::VerticalEvent || isInAttributes || isInBarBefore)
                continue;
            const SignPlace place = FindPlace(*chunk);
            if ((IsEnd(*chunk) && place.offset == 0) == endsFirst)
                signs.emplace_back(place.event, std::pair(chunk.get(), place.offset));
        }
    }
    std::stable_sort(signs.begin(), signs.end(),
                     [](const auto& a, const auto& b) { return a.second.second < b.second.second; });
    return SignMap(signs.begin(), signs.end());
}

/// A sign counts from the event at whose head it stands, or else from the next one. Within a long note it has a time of
/// its own, a chord symbol that of a beat. A line or a pedal ends half-way before the event up to which it lasts: that
/// is how the import puts it.
MusicXMLExporter::SignPlace MusicXMLExporter::FindPlace(const CMeasureChunk& sign) const
{
    const CMeasure& measure = *sign.GetMeasure();
    const bool ends = IsEnd(sign);
    // The middle of the page, where a title stands, may be beyond the first bar of its piece.
    if (sign.tag == tags::Text && BeginsMovement(measure.GetSystem()) &&
        (titlesOfLaterPieces.Have(sign.GetId()) || BelongsToPage(static_cast<const CTextChunk&>(sign))))
        return FindPlaceOfTime(0);
    const bool rests = eventTimes.empty() || measure.GetWholeMeasureRest() != nullptr;
    if (!sign.CountsWithNotes() || (rests && !ends && sign.tag != tags::Clef)) {
        const CVerticalEventChunk* other = sign.CountsWithNotes() ? FindEventOfOtherStaff(sign) : nullptr;
        return FindPlaceOfTime(other != nullptr ? other->GetTime() : sign.GetTime());
    }
    if (rests && sign.tag != tags::Clef) {
        const int64_t end = FindEndOverRest(sign);
        if (eventTimes.empty())
            return {nullptr, end};
        return end < barLength ? SignPlace{eventTimes.front().event, end} : SignPlace{nullptr, 0};
    }
    const CVerticalEventChunk* own = sign.tag == tags::Clef ? nullptr : measure.FindEventOfSign(sign.GetPosition());
    const CVerticalEventChunk* next = measure.GetNextVerticalEvent(&sign);
    const auto after =
        std::find_if(eventTimes.begin(), eventTimes.end(), [&](const EventTime& time) { return time.event == next; });
    if (own != nullptr && (!ends || LeadsToMark(sign, *own)))
        return {own, 0};
    if (own != nullptr || after == eventTimes.begin() || sign.tag == tags::Clef)
        return {next, 0};

    if (const CVerticalEventChunk* other = ends ? nullptr : FindEventOfOtherStaff(sign))
        return FindPlaceOfTime(other->GetTime());
    const EventTime& before = *std::prev(after);
    const int64_t length = (after == eventTimes.end() ? barLength : after->onset) - before.onset;
    if (ends && before.event->CollectNotes().empty()) {
        const int64_t end = FindEndOverRest(sign);
        return end < before.onset + length ? SignPlace{before.event, end - before.onset} : SignPlace{next, 0};
    }
    const int32_t from = before.event->GetPosition();
    const int32_t to = next == nullptr ? MeasureWidth : next->GetPosition();
    const int64_t eighth = std::max(divisions / 2, 1);
    const int64_t way = length * (ends ? 2 : 1) * std::max(sign.GetPosition() - from, 0) / std::max(to - from, 1);
    int64_t offset = (way + eighth / 2) / eighth * eighth;
    if (const auto* metre = measure.GetSystem().GetTimeSignature().get(); sign.tag == tags::GuitarChord && metre) {
        const int64_t beat = std::max<int64_t>(int64_t{metre->GetBeatLength()} * divisions / QuarterNote, 1);
        offset = std::max<int64_t>((before.onset + way + beat / 2) / beat * beat - before.onset, 0);
        if (next == nullptr) // At the barline it would count for the next bar.
            return {before.event, std::min(offset, std::max<int64_t>(length - beat, 0))};
    }
    const bool isNearNext = !ends && to - sign.GetPosition() <= 2 * measure.GetNominalClearance();
    if (length < 2 * eighth || offset >= length || isNearNext)
        return {next, 0};
    return {before.event, offset};
}

/// The notes of a hand may stand on the staff of the other one, while its signs stay. Returns the one that begins there
/// exactly where a sign does, or null.
const CVerticalEventChunk* MusicXMLExporter::FindEventOfOtherStaff(const CMeasureChunk& sign) const
{
    constexpr int32_t Rounding = MeasureWidth / 1000;
    for (const CMeasure* measure : GetMeasures(sign.GetMeasure()->GetSystem())) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (measure != sign.GetMeasure() && !event->IsGrace() && !event->CollectNotes().empty() &&
                std::abs(event->GetPosition() - sign.GetPosition()) <= Rounding)
                return event;
        }
    }
    return nullptr;
}

bool MusicXMLExporter::AnyoneBeginsNoteAt(const CSystem& bar, int64_t time) const
{
    const auto& measures = bar.GetMeasures();
    return std::any_of(measures.begin(), measures.end(), [&](const auto& measure) {
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
            return !event->IsGrace() && !event->CollectNotes().empty() &&
                   int64_t{event->GetTime()} * divisions / QuarterNote == time;
        });
    });
}

/// Where its staff has no notes, the others of the player tell how far it reaches.
int64_t MusicXMLExporter::FindEndOverRest(const CMeasureChunk& sign) const
{
    std::pair<int64_t, int64_t> before = {0, 0}; // position and time
    std::pair<int64_t, int64_t> after = {MeasureWidth, barLength};
    for (const CMeasure* measure : GetMeasures(sign.GetMeasure()->GetSystem())) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const std::pair moment(int64_t{event->GetPosition()}, int64_t{event->GetTime()} * divisions / QuarterNote);
            if (event->IsGrace() || measure->GetWholeMeasureRest() != nullptr)
                continue;
            if (event->GetPosition() > sign.GetPosition())
                after = std::min(after, moment);
            else
                before = std::max(before, moment);
        }
    }
    const int64_t length = after.second - before.second;
    const int64_t step = std::clamp<int64_t>(length, 1, std::max(divisions / 2, 1)); // no more than an eighth
    const int64_t way = 2 * length * std::max<int64_t>(sign.GetPosition() - before.first, 0) /
                        std::max<int64_t>(after.first - before.first, 1);
    return before.second + std::min((way + step / 2) / step * step, length);
}

/// The time is that at which the score plays it, where grace notes may have moved the events.
MusicXMLExporter::SignPlace MusicXMLExporter::FindPlaceOfTime(int32_t time) const
{
    constexpr int32_t Rounding = DurationLength(duration::HundredTwentyEighth, 0) / 2;
    const auto next = std::find_if(eventTimes.begin(), eventTimes.end(),
                                   [&](const EventTime& event) { return event.event->GetTime() > time + Rounding; });
    if (eventTimes.empty())
        return {nullptr, (int64_t{time} * divisions + QuarterNote / 2) / QuarterNote};
    if (next == eventTimes.begin())
        return {next->event, 0};
    const CVerticalEventChunk* before = std::prev(next)->event;
    const int64_t behind = time - before->GetTime();
    return {before, behind <= Rounding ? 0 : (behind * divisions + QuarterNote / 2) / QuarterNote};
}

void MusicXMLExporter::WriteForwardBackup(int64_t target)
{
    if (target == now)
        return;
    xml.Open(target > now ? "forward" : "backup");
    xml.WriteIntElement("duration", std::abs(target - now));
    xml.EndElement();
    now = target;
}

/// A bar that does not follow the metre, such as a pickup, is as long as its notes.
int64_t MusicXMLExporter::GetBarLength(const CSystem& bar) const
{
    if (bar.GetParam(CSystem::FollowMetre) == 0 && bar.GetContentLength() > 0)
        return (int64_t{bar.GetContentLength()} * divisions + QuarterNote / 2) / QuarterNote;
    if (bar.GetTimeSignature() == nullptr)
        return int64_t{4} * divisions;
    const auto [beats, beatType] = bar.GetTimeSignature()->GetSignature();
    return int64_t{divisions} * beats * 4 / beatType;
}

std::vector<const CMeasure*> MusicXMLExporter::GetMeasures(const CSystem& bar) const
{
    std::vector<const CMeasure*> measures;
    for (const CStaff* staff : current.part->staves)
        measures.push_back(staff->GetMeasure(bar.GetIndex()));
    return measures;
}

std::optional<int> MusicXMLExporter::GetStaffNumber(int index) const
{
    return GetStaffCount() > 1 ? std::optional(index + 1) : std::nullopt;
}

} // namespace vx
