// The parts and measures of an imported file, and the passage of time in them.

#include "IO/MusicXML_Import/MusicXMLImport.h"

#include "Framework/Core/ProductTitle.h"
#include "Framework/Dialogs/ProgressRange.h"
#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/HarmonyReader.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "MIDI/MidiInstrumentList.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"
#include "Score/Transposition/OtherInstrument.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

constexpr int32_t FirstLineIndent = 9144; // at most: longer names take two lines
constexpr int32_t IndentWithoutNames = 3048;
constexpr int32_t MostIndentOfAbbreviations = 4572;
// The place of the names as long as the page margins leave room for them. ShowNames moves it to
// the right for narrow margins, and lets the limits of the indents move along by the same amount.
constexpr int32_t NamesX = -2286;
constexpr int HighestMidiValue = 127;
constexpr int HighestFirstNumber = 100; // of a bar; the document's settings offer no more

// Together these two limit how far a file can stretch a bar: a single note or offset counts for at
// most 1024 quarters, and no chord that is kept ends later than 4096 quarters after the barline.
constexpr Time LongestNote = 1024 * QuarterTime;
constexpr Time LatestTime = 4096 * QuarterTime;

/// The offset of most directions only says where they are drawn, unless the file tells otherwise.
bool CountsWithOffset(const CVXXmlElement& direction)
{
    const CVXXmlElement* type = direction.FindChild("direction-type");
    const CVXXmlElement* offset = direction.FindChild("offset");
    const CVXXmlElement* sound = direction.FindChild("sound");
    // Without an offset there is nothing to decide. Otherwise the sign itself moves if the offset
    // says so, if it is a bare sound, if it opens or closes a hairpin, whose ends must stand at
    // the right time, or if it sets a tempo, which is heard from there on.
    return offset != nullptr && (offset->GetAttribute("sound") == "yes" || direction.name == "sound" ||
                                 (type != nullptr && type->FindChild("wedge") != nullptr) ||
                                 (sound != nullptr && sound->FindAttribute("tempo") != nullptr));
}

/// Adds a group to what joins neighbouring staves already.
void JoinAlso(const std::vector<CStaff*>& staves, const BracketGroup& group)
{
    // Only the flags of this one group are cleared and set again, so that a brace survives when
    // barlines are joined around it. The first staff also gets the flag for the start and the last
    // one that for the end; those between are mere members.
    for (CStaff* staff : staves)
        staff->SetBracketing((staff->GetBracketing() & ~group.all) | group.member |
                             (staff == staves.front() ? group.starts : 0) | (staff == staves.back() ? group.ends : 0));
}

// Makes the staves of one part a braced system with common barlines. The list must not be empty.
// The names were set on the first staff only, so the others take them from there.
void JoinStaves(const std::vector<MusicXMLStaffEntry>& staves)
{
    using namespace bracketing;
    const CStaff& first = *staves.front().staff;
    for (const MusicXMLStaffEntry& entry : staves) {
        const auto flagsOf = [&](BracketGroup group) {
            return group.member | (&entry == &staves.front() ? group.starts : 0) |
                   (&entry == &staves.back() ? group.ends : 0);
        };
        // This replaces whatever bracketing a staff had, where JoinAlso would keep it. Therefore
        // it has to happen before JoinPartGroups, or the brackets around whole groups would be
        // lost.
        entry.staff->SetBracketing(flagsOf(Barlines) | flagsOf(Brace));
        entry.staff->SetName(first.GetName());
        entry.staff->SetShortName(first.GetShortName());
    }
}

/// Files repeat them for each staff, but a score shows only the highest. A piano may have them above it, too.
void ShowTemposOnce(const CSystem& bar)
{
    std::set<int32_t> shownAt;                                   // positions
    std::set<std::tuple<int32_t, int32_t, std::string>> wordsAt; // positions, kinds and texts
    for (const auto& measure : bar.GetMeasures()) {
        // A brace begins the count anew. With a mark at the same position on four staves, of which
        // the last two are braced, the first and the third staff show it, and the second and the
        // fourth do not.
        if ((measure->GetStaff().GetBracketing() & bracketing::Brace.starts) != 0) {
            shownAt.clear();
            wordsAt.clear();
        }
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag == tags::TempoSymbol) {
                auto& word = static_cast<CTempoSymbolChunk&>(*chunk);
                // A word that is hidden already is not entered in the set, because the right side
                // is not evaluated then. So it cannot take the place of a visible one further
                // down.
                word.SetHidden(
                    word.IsHidden() ||
                    !wordsAt.emplace(word.GetPosition(), word.GetKind(), word.GetName().ToStdString()).second);
            }
            if (chunk->tag != tags::TempoMark)
                continue;
            auto& mark = static_cast<CTempoMarkChunk&>(*chunk);
            // The mark stays in its measure with the same beat unit, dots and number; only the
            // last argument, whether it is shown, changes.
            if (mark.IsShown() && !shownAt.insert(mark.GetPosition()).second)
                mark.SetTempoData(mark.GetBeatUnit(), mark.GetBeatDots(), mark.GetBeatsPerMinute(), false);
        }
    }
}

bool IsUnpitched(const CVXXmlElement& part)
{
    // One note with a pitch anywhere makes the whole part a pitched one, even if others are
    // unpitched. A part with nothing but rests is not unpitched either.
    bool hasDrum = false;
    for (const CVXXmlElement& bar : part) {
        for (const CVXXmlElement& note : bar) {
            if (note.FindChild("pitch") != nullptr)
                return false;
            hasDrum |= note.FindChild("unpitched") != nullptr;
        }
    }
    return hasDrum;
}

using PlayedNotes = std::set<std::tuple<int32_t, int32_t, int>>; // starts, ends and keys

// Gathers what is heard in a measure as a set, so that neither the order of the voices nor a note
// doubled in two of them makes a difference. Notes that start at or behind the given length are
// left out, and longer ones are cut there.
PlayedNotes FindNotes(const CMeasure& measure, int32_t measureLength)
{
    PlayedNotes notes;
    for (const TimedVoice& voice : TimeVoices(measure)) {
        for (const CNoteBaseChunk* note = voice.chunk->GetFirstNote(); note != nullptr && voice.start < measureLength;
             note = voice.chunk->GetNextNote(note))
            notes.emplace(voice.start, std::min(voice.end, measureLength), note->GetMidiKey());
    }
    return notes;
}

// The greatest length there is keeps every note in the comparison, even one that stands behind the
// end of the metre.
bool HasOnlyRests(const CMeasure& measure) { return FindNotes(measure, INT32_MAX).empty(); }

// Both measures are cut at the length of the first, so notes that reach beyond it do not make them
// differ. Two measures without notes count as equal.
bool HasNotesOf(const CMeasure& measure, const CMeasure& model)
{
    const int32_t length = measure.GetMeasureLength();
    return FindNotes(measure, length) == FindNotes(model, length);
}

/// With all that stands at them.
void DeleteNotes(CEditTransaction& transaction, CMeasure& measure)
{
    // Slurs, tuplets and trills would be left without the notes they belong to, so their markers
    // go as well. Markers of other lines, and those without data, stay.
    measure.DeleteChunksIf(transaction, [](const CMeasureChunk& chunk) {
        const auto* marker = dynamic_cast<const CLongChunkEnd*>(&chunk);
        const RecordTag line = marker == nullptr || marker->GetData() == nullptr ? 0 : marker->GetData()->tag;
        return chunk.tag == tags::VerticalEvent || line == tags::Slur || line == tags::Tuplet || line == tags::Trill;
    });
}

/// Of a chord, a file may hide notes that the other hand shows. They are only heard, in a voice of their own. The last
/// chord gets the next note, or gives up those that it had.
void PartHiddenNotes(std::vector<Chord>& chords, Chord note)
{
    constexpr int VoiceOfHidden = 1000; // above the one that shows the others
    // Called only when the new note and the last chord differ in being hidden. If the note is the
    // visible one, the chord has held hidden heads up to now: they are taken out, and the note
    // goes into the emptied chord. Either way, the hidden heads are then what has to be stored
    // elsewhere.
    Chord& shown = chords.back();
    std::vector<Head> hidden = note.heads;
    if (!note.hidden) {
        hidden = std::exchange(shown.heads, {});
        AddToChord(shown, std::move(note));
    }
    if (chords.size() > 1) {
        // A second hidden note of the same chord joins the first. In voice 1 a hidden E goes to a
        // chord of voice 1001, and a hidden G after it finds that chord here, by its voice and
        // onset, right before the last.
        Chord& before = chords[chords.size() - 2];
        if (before.voice == shown.voice + VoiceOfHidden && before.onset == shown.onset) {
            before.heads.insert(before.heads.end(), hidden.begin(), hidden.end());
            return;
        }
    }
    Chord heard;
    heard.onset = shown.onset;
    heard.length = shown.length;
    heard.voice = shown.voice + VoiceOfHidden;
    heard.staff = shown.staff;
    heard.durationCode = shown.durationCode;
    heard.dots = shown.dots;
    heard.timeModification = shown.timeModification;
    heard.tupletEnds = shown.tupletEnds;
    heard.hidden = true;
    heard.heads = std::move(hidden);
    // It goes in front of the shown chord, not behind it, because further notes of the chord are
    // added to the last one in the list. Inserting invalidates the reference to the shown chord,
    // so everything had to be copied from it before.
    chords.insert(chords.end() - 1, std::move(heard));
}

} // namespace

// Reads the header for paper, fonts and beams first, since the parts rely on it, then the parts
// piece by piece, and lets Finish work on the complete music. False means that the file could not
// be read, has another kind of root, or that the user cancelled.
bool MusicXMLImporter::Import(CEditTransaction& edit, const CString& path)
{
    const ProgressRange range(progress, 2);
    transaction = &edit;
    const EditLevel level(edit, undo::InsertPart);
    {
        CVXXmlPieces file(path, [&] { return progress.IsProgressCancelled(); });
        std::unique_ptr<CVXXmlDocument> piece = file.Next();
        if (piece != nullptr && piece->GetRoot()->name == "score-timewise") {
            // The rest is read only to learn whether the file is sound. A broken one is not
            // reported as timewise, because the flag is set only if no piece failed.
            while (file.Next() != nullptr)
                ;
            isTimewise = !file.HasFailed();
            return false;
        }
        if (piece == nullptr || piece->GetRoot()->name != "score-partwise" || piece->GetRoot()->childCount == 0)
            return false;
        CreatePart();
        // The pause ends with this block. Finish sets pauses of its own and does the layout
        // between them.
        const ScoreUpdates::Pause pause(&score);
        ReadPaper(*piece->GetRoot());
        ReadHeader(*piece->GetRoot());
        ReadPromiseOfBeams(*piece->GetRoot());
        ReadTranspositionsOfTablatures(*piece->GetRoot());
        ReadUsualFont(*piece->GetRoot());
        // This points into the first piece and may be used only until the loop below takes the
        // next one.
        const CVXXmlElement* partList = piece->GetRoot()->FindChild("part-list");
        const ProgressRange parts(progress, partList == nullptr ? 1 : std::max(partList->childCount, 1));
        // Taking the next piece frees the one before, and with it all elements that signs and
        // measures still point to. What is needed later has to be copied while its part is read.
        for (; piece != nullptr; piece = file.Next())
            ReadParts(*piece->GetRoot());
        // The loop ends in the same way at the end of the file and at an error, so only this check
        // tells them apart.
        if (file.HasFailed() || progress.IsProgressCancelled())
            return false;
        ChainSignatures();
    }
    progress.AdvanceProgress(1);
    Finish();
    return !progress.IsProgressCancelled();
}

/// A program may say that it leaves out beams only where there are none. Not all keep to that, but this one does.
void MusicXMLImporter::ReadPromiseOfBeams(const CVXXmlElement& root)
{
    const CVXXmlElement* identification = root.FindChild("identification");
    const CVXXmlElement* encoding = identification == nullptr ? nullptr : identification->FindChild("encoding");
    if (encoding == nullptr)
        return;
    // One matching entry is enough, whatever the others say. Finish leaves the beams as they were
    // read if this is set, and beams the bars itself otherwise.
    for (const CVXXmlElement& supported : *encoding)
        promisesBeams |= supported.GetAttribute("element") == "beam" && supported.GetAttribute("type") == "yes";
    tellsBeams = promisesBeams && encoding->GetChildText("software") == ProductTitle;
}

/// Files of this program say how tablatures transpose that are written as they sound.
void MusicXMLImporter::ReadTranspositionsOfTablatures(const CVXXmlElement& root)
{
    // More than four octaves up or down is taken for a mistake, and the field is ignored.
    constexpr int Most = 4 * SemitonesInOctave;
    const std::string_view start = musicxml::TranspositionOfTablature;
    const CVXXmlElement* identification = root.FindChild("identification");
    const CVXXmlElement* fields = identification == nullptr ? nullptr : identification->FindChild("miscellaneous");
    if (fields == nullptr)
        return;
    for (const CVXXmlElement& field : *fields) {
        // The name is a fixed beginning followed by the id of a part. If "P2" follows it and the
        // text is -12, the part P2 gets -12, which ReadScorePart looks up; so this has to run
        // before the list of parts is read. Of two fields for one part the first counts.
        const std::string_view name = field.GetAttribute("name");
        const auto semitones = ReadNumber(field.text, -Most, Most);
        if (semitones && name.substr(0, start.size()) == start)
            transpositionsOfTablatures.emplace(name.substr(start.size()), *semitones);
    }
}

/// Staves for which the file has no clef get one.
void MusicXMLImporter::ChainSignatures()
{
    for (const auto& staff : part->GetSystemManager().GetStaves()) {
        // The clef is inserted before the signatures of the staff are chained, so that the chain
        // starts with it.
        if (staff->GetMeasure(0)->GetStartClef() == nullptr)
            CClefChunk::Insert(*transaction, *staff->GetMeasure(0), 0, CClefChunk::Treble);
        staff->ChainSignatures();
    }
}

// A piece may hold the list of parts, or parts, or both. The entries of the list are handled
// strictly in their order, because a group knows its parts only by how many were listed before it
// began and before it ended.
void MusicXMLImporter::ReadParts(const CVXXmlElement& root)
{
    for (const CVXXmlElement& child : root) {
        if (child.name == "part") {
            ReadPart(child);
            progress.AdvanceProgress(1);
        }
        for (const CVXXmlElement& listed : child) {
            if (child.name == "part-list" && listed.name == "score-part")
                ReadScorePart(listed);
            else if (child.name == "part-list" && listed.name == "part-group")
                ReadPartGroup(listed);
        }
    }
}

// All parts of the file become staves of this single part of the score. Its first bar exists from
// the start, so it needs its entry at once: barEntries must hold one entry for each bar, at the
// same index.
void MusicXMLImporter::CreatePart()
{
    auto newPart = std::make_unique<CPart>(transaction->NextObjectId());
    newPart->InitDefault(score);
    part = &score.AddPart(std::move(newPart));
    CSystem& first = *part->GetSystemManager().GetFirstSystem();
    first.SetParam(CSystem::LeftIndent, FirstLineIndent);
    first.SetParam(CSystem::LabelPosition, NamesX);
    barEntries.resize(1);
}

// The list of parts

void MusicXMLImporter::ReadScorePart(const CVXXmlElement& element)
{
    // The entry joins the list only at the end, for CreateStaffEntry recognizes the very first
    // part by the list being empty. If no staff can be had, it is never listed, and ReadPart later
    // skips the music with that id.
    MusicXMLPartEntry entry;
    entry.id = element.GetAttribute("id");
    if (const auto found = transpositionsOfTablatures.find(entry.id); found != transpositionsOfTablatures.end()) {
        entry.transposition = found->second;
        entry.soundsAsWritten = true;
    }
    if (!CreateStaffEntry(entry))
        return;
    for (const CVXXmlElement& child : element) {
        if (child.name == "part-name") {
            entry.staves.front().staff->SetName(OnOneLine(child.text));
            entry.isNamed = !IsBlank(child.text);
            showsNames |= entry.isNamed && child.GetAttribute("print-object") != "no";
        }
        else if (child.name == "part-name-display")
            showsNameOfPlayer |=
                !IsBlank(child.GetChildText("display-text")) && child.GetAttribute("print-object") != "no";
        else if (child.name == "score-instrument")
            ReadScoreInstrument(child, entry);
        else if (child.name == "midi-instrument")
            ReadMidiInstrument(child, entry);
    }
    // Without any, a staff would have that of its usual instrument, a piano.
    const CVXXmlElement* abbreviation = element.FindChild("part-abbreviation");
    const bool isAbbreviated = abbreviation != nullptr && !IsBlank(abbreviation->text);
    entry.staves.front().staff->SetShortName(isAbbreviated ? OnOneLine(abbreviation->text) : " ");
    // Counted only if the file prints it, as ShowNames goes by how many abbreviations the reader
    // is meant to see.
    abbreviatedParts += isAbbreviated && abbreviation->GetAttribute("print-object") != "no" ? 1 : 0;
    partEntries.push_back(std::move(entry));
}

void MusicXMLImporter::ReadPartGroup(const CVXXmlElement& element)
{
    // Groups are told apart by their numbers; a missing or unusable one counts as 1.
    const int number = ReadNumber(element.GetAttribute("number"), 1, MostStaves).value_or(1);
    if (element.GetAttribute("type") == "start") {
        // Programs that write a bracket alone mean one with joined barlines.
        const std::string symbol(element.GetChildText("group-symbol"));
        const std::string_view barline = element.GetChildText("group-barline");
        const bool joinsBarlines = barline == "yes" || (barline.empty() && (symbol == "bracket" || symbol == "brace"));
        // The number of parts listed so far is the index of the next one, so a group covers the
        // parts from firstPart up to, but without, endPart. One that opens after one part and
        // closes after three holds the parts 1 and 2, counted from 0.
        partGroups.push_back({number, symbol, joinsBarlines, partEntries.size()});
        return;
    }
    // Numbers may be used again, so the search runs backwards to the group that was opened last.
    // An endPart of 0 means that a group is still open; if it is never closed, JoinPartGroups
    // finds no parts in it.
    const auto open = std::find_if(partGroups.rbegin(), partGroups.rend(), [&](const MusicXMLPartGroup& group) {
        return group.number == number && group.endPart == 0;
    });
    if (open != partGroups.rend())
        open->endPart = partEntries.size();
}

void MusicXMLImporter::ReadScoreInstrument(const CVXXmlElement& element, MusicXMLPartEntry& entry)
{
    // An instrument without an id could not be referred to and is left out. If an id comes twice,
    // the first one stays.
    const std::string_view id = element.GetAttribute("id");
    if (!id.empty())
        entry.instruments.try_emplace(std::string(id),
                                      MusicXMLInstrumentRecord{OnOneLine(element.GetChildText("instrument-name"))});
}

void MusicXMLImporter::ReadMidiInstrument(const CVXXmlElement& element, MusicXMLPartEntry& entry)
{
    constexpr double MiddlePan = 63.5;
    // The sound belongs to an instrument that was listed before it. If there is none with this id,
    // there is nothing to attach it to.
    const auto found = entry.instruments.find(element.GetAttribute("id"));
    if (found == entry.instruments.end())
        return;
    // The file counts keys from 1 and MIDI from 0, so 36 becomes key 35. The instrument then
    // leaves the list, or FinishInstruments could give it to a voice as if it were a melodic one.
    // The id is copied before the entry is erased.
    if (const auto key = ReadNumber(element.GetChildText("midi-unpitched"), 1, HighestMidiValue + 1)) {
        entry.drumKeys[found->first] = *key - 1;
        entry.instruments.erase(found);
        return;
    }
    MusicXMLInstrumentRecord& record = found->second;
    // Channel and program are counted from 1 in the file and from 0 here. Missing or impossible
    // values end up as 0. A volume of 80 percent becomes 102 of 127; a pan of -90, 0 or 90 degrees
    // becomes 0, 64 or 127.
    record.channel = ReadNumber(element.GetChildText("midi-channel"), 1, 16).value_or(1) - 1;
    record.program = ReadNumber(element.GetChildText("midi-program"), 1, HighestMidiValue + 1).value_or(1) - 1;
    if (const auto percent = ReadLimitedNumber(element.GetChildText("volume"), 0, 100))
        record.volume = static_cast<int>(std::lround(*percent * HighestMidiValue / 100.0));
    if (const auto degrees = ReadLimitedNumber(element.GetChildText("pan"), -90, 90))
        record.pan = static_cast<int>(std::lround(*degrees * MiddlePan / 90 + MiddlePan));
}

// Staves and bars

bool MusicXMLImporter::CreateStaffEntry(MusicXMLPartEntry& entry)
{
    // Gives the part one more staff, or returns false when the score has as many as it may have.
    // hasAllStaves then records that some music found no staff of its own.
    CSystemManager& manager = part->GetSystemManager();
    if (manager.GetStaffCount() >= MostStaves) {
        hasAllStaves = false;
        return false;
    }
    CStaff* staff = manager.GetStaff(0);
    // The new score comes with one staff, which the first staff of the first part takes over. All
    // others are created.
    if (!partEntries.empty() || !entry.staves.empty()) {
        // The first staff of a part goes below all others, a further one directly below the last
        // of its own part. That may push the staves of later parts down, which is why entries keep
        // pointers and ask for the index each time.
        const int index = entry.staves.empty() ? manager.GetStaffCount() : entry.staves.back().staff->GetIndex() + 1;
        staff = &manager.CreateStaff(transaction->NextObjectId(), CStaff::Normal, index);
        // Parts read before may have filled many bars already, and each of them needs a visible
        // measure for the new staff.
        for (const auto& bar : manager.GetSystems()) {
            bar->CreateMissingMeasures();
            staff->GetMeasure(bar->GetIndex())->SetVisible(true);
        }
    }
    entry.staves.emplace_back().staff = staff;
    return true;
}

// Staves are created when the music first mentions them. If the score is full, index 0 is
// returned, so the notes go to the first staff of the part instead of being lost.
int MusicXMLImporter::GetStaffEntry(int index)
{
    while (static_cast<int>(current.entry->staves.size()) <= index) {
        if (!CreateStaffEntry(*current.entry))
            return 0;
    }
    return index;
}

CMeasure& MusicXMLImporter::GetMeasure(int staffIndex)
{
    const int index = GetStaffEntry(staffIndex);
    return *current.entry->staves[index].staff->GetMeasure(measure.bar->GetIndex());
}

CSystem& MusicXMLImporter::GetBar(int index)
{
    CSystemManager& manager = part->GetSystemManager();
    // The first part with music creates the bars, and later parts find them here. Bars are asked
    // for one after the other, so a missing one is always the next behind the last.
    if (index < manager.GetSystemCount())
        return *manager.GetSystem(index);
    // Fetched in a statement of its own, because C++ does not fix the order in which arguments are
    // evaluated, and the two ids could otherwise change places.
    const int32_t id = transaction->NextObjectId();
    CSystem& bar = manager.CreateBarWithoutMeasures(id, transaction->NextObjectId(), index, false);
    bar.CreateMissingMeasures();
    for (const auto& added : bar.GetMeasures())
        added->SetVisible(true);
    // Keeps barEntries as long as the list of bars.
    barEntries.emplace_back();
    return bar;
}

// Parts and measures

void MusicXMLImporter::ReadPart(const CVXXmlElement& element)
{
    const std::string_view* id = element.FindAttribute("id");
    const auto entry = std::find_if(partEntries.begin(), partEntries.end(), [&](const MusicXMLPartEntry& listed) {
        // A part without an id can only be matched if the list has exactly one entry.
        return id != nullptr ? listed.id == *id : partEntries.size() == 1;
    });
    // Music for a part that is not listed is skipped, and so is a second part with the same id,
    // which would be written over the first.
    if (entry == partEntries.end() || std::exchange(entry->isRead, true))
        return;
    current = {};
    current.entry = &*entry;
    // Voices, players and verses are judged by the whole part, so they are looked up before the
    // first measure is read.
    current.homes = FindHomesOfVoices(element);
    current.placesOfPlayers = FindPlacesOfPlayers(element);
    current.verses = VerseLines(element);
    current.isUnpitched = IsUnpitched(element);

    const ProgressRange range(progress, std::max(element.childCount, 1));
    // Counts measures only, whatever their printed numbers are. It starts at 0 for each part, so
    // that equal positions in all parts share one bar.
    int barIndex = 0;
    for (const CVXXmlElement& child : element) {
        if (progress.IsProgressCancelled())
            return;
        if (child.name == "measure")
            ReadMeasure(child, barIndex++);
        progress.AdvanceProgress(1);
    }
    // Beams may go across barlines and lines may stay open for many bars, so they are finished
    // only when the last measure is in. Without any bar there would be no place for them to end.
    WriteBeams();
    ChooseSidesOfHints();
    if (measure.bar != nullptr) {
        EndLongWords(0);
        EndOpenLines();
    }
    FinishInstruments();
}

std::map<int, int> MusicXMLImporter::FindHomesOfVoices(const CVXXmlElement& part)
{
    // Finds the staff where each voice has most of its notes, rests included. Only notes that name
    // a staff are counted, so in a part with one staff the result is usually empty.
    std::map<int, std::map<int, int>> counts; // of the notes, by voice and staff
    for (const CVXXmlElement& bar : part) {
        for (const CVXXmlElement& note : bar) {
            const CVXXmlElement* staff = note.name == "note" ? note.FindChild("staff") : nullptr;
            if (staff != nullptr)
                ++counts[ReadVoice(note.GetChildText("voice"))][ReadStaffIndex(staff->text)];
        }
    }
    std::map<int, int> homes;
    // The staves are in ascending order and the first of equal counts wins: a voice with five
    // notes on each of two staves belongs to the upper one.
    for (const auto& [voice, staves] : counts)
        homes[voice] = std::max_element(staves.begin(), staves.end(), [](const auto& a, const auto& b) {
                           return a.second < b.second;
                       })->first;
    return homes;
}

// Gives the voices of a single staff their places, counted from 0 without gaps in the order of
// their numbers. As soon as anything stands on a second staff, the result is empty.
std::map<int, size_t> MusicXMLImporter::FindPlacesOfPlayers(const CVXXmlElement& part)
{
    constexpr int LeastShare = 4; // of the bars; a voice that is only added here and there is no player
    std::map<int, int> barsOfVoices;
    int barCount = 0;
    for (const CVXXmlElement& bar : part) {
        std::set<int> voices;
        for (const CVXXmlElement& note : bar) {
            if (ReadStaffIndex(note.GetChildText("staff")) > 0)
                return {};
            if (note.name == "note" && note.FindChild("rest") == nullptr)
                voices.insert(ReadVoice(note.GetChildText("voice")));
        }
        for (const int voice : voices)
            ++barsOfVoices[voice];
        // Bars where nobody plays do not count, or long rests would lower every share.
        barCount += voices.empty() ? 0 : 1;
    }
    std::map<int, size_t> places;
    for (const auto& [voice, count] : barsOfVoices) {
        // With 40 bars that have notes, a voice needs 10 of them. If the voices 1 and 4 reach that
        // and voice 3 does not, they get the places 0 and 1.
        if (count * LeastShare >= barCount)
            places.emplace(voice, places.size());
    }
    return places;
}

// Goes through the measure with a clock that notes and forwards move on and backups move back.
// Signs are only collected with their times, because the chords they belong to may come later,
// perhaps in another voice. When all chords are known, the signs are aligned and everything is
// written.
void MusicXMLImporter::ReadMeasure(const CVXXmlElement& element, int barIndex)
{
    measure = {};
    measure.element = &element;
    measure.chords.reserve(element.childCount);
    measure.bar = &GetBar(barIndex);
    if (const auto number = ReadNumber(element.GetAttribute("number"), 0, HighestFirstNumber); number && barIndex == 0)
        score.GetDocument().SetPageInt(setting::FirstBarNumber, static_cast<int32_t>(*number)); // 0 for an upbeat
    size_t signsAtLastNote = 0;
    Time lengthOfFigures = 0; // of those before the same note: each but the last tells how long it holds
    for (const CVXXmlElement& child : element) {
        if (child.name == "note") {
            lengthOfFigures = 0;
            // Hands over the signs since the note before, together with the length of this one. It
            // must come before ReadTimedNote, which moves the clock on to the end of the note.
            SpreadChordSymbols(std::exchange(signsAtLastNote, measure.signs.size()), ReadDuration(child));
            ReadTimedNote(child);
        }
        else if (child.name == "backup")
            measure.sum = std::max<Time>(measure.sum - ReadDuration(child), 0);
        else if (child.name == "forward")
            ReadForward(child);
        else if (child.name == "direction" || child.name == "sound")
            ReadTimeOfDirection(child);
        else if (child.name == "harmony")
            measure.signs.push_back({&child, GetTime() + std::max<Time>(ReadOffset(child), 0)});
        else if (child.name == "figured-bass") {
            // If two figures of a quarter each precede a half note, the first stands at its start
            // and the second a quarter later. The clock itself does not move, and the next note
            // sets the sum back to 0.
            measure.signs.push_back({&child, GetTime() + lengthOfFigures});
            lengthOfFigures += ReadDuration(child);
        }
        else if (child.name == "attributes")
            ReadAttributes(child);
        else if (child.name == "barline")
            ReadBarline(child);
        else if (child.name == "print")
            ReadPrint(child);
    }
    // Behind the last note there is nothing that a sign could belong to: its offset tells where it stands.
    for (Sign& sign : measure.signs) {
        // Only an offset to the left counts here. A direction written at the end of a 4/4 bar with
        // an offset of minus one quarter moves to the last beat. Offsets shorter than an eighth of
        // a quarter are ignored.
        if (sign.time == GetTime() && sign.element->name == "direction")
            sign.time += std::min<Time>(ReadOffset(*sign.element, QuarterTime / 8), 0);
    }
    // The order matters: the signs look for the onsets of chords, so chords that are dropped have
    // to be gone before.
    DropWrittenOutOrnaments(measure.chords);
    AlignSigns();
    ApplyStaffLines();
    WriteMeasure();
}

/// A metronome mark beside the words of its tempo is only drawn further right.
void MusicXMLImporter::ReadTimeOfDirection(const CVXXmlElement& element)
{
    const auto has = [](const CVXXmlElement& direction, const char* name) {
        const CVXXmlElement* type = direction.FindChild("direction-type");
        return type != nullptr && type->FindChild(name) != nullptr;
    };
    const bool standsBesideWords =
        has(element, "metronome") && std::any_of(measure.signs.begin(), measure.signs.end(), [&](const Sign& sign) {
            // Only words at the same time that also set a tempo make the metronome mark part of
            // their line; it then stays where they stand.
            const CVXXmlElement* sound = sign.element->FindChild("sound");
            return sign.time == GetTime() && has(*sign.element, "words") && sound != nullptr &&
                   sound->FindAttribute("tempo") != nullptr;
        });
    const bool moves = CountsWithOffset(element) && !standsBesideWords;
    const Time offset = ReadOffset(element);
    // A dynamic sign with an offset to the right keeps its time but remembers where it is drawn.
    // AlignSigns tries that place first; -1 means that there is none.
    const bool isDrawnLater = has(element, "dynamics") && !moves && offset > 0;
    measure.signs.push_back({&element, GetTime() + (moves ? offset : 0), isDrawnLater ? GetTime() + offset : -1});
}

/// Offsets are told in whole divisions, and may miss the note of a tuplet by a part of one. Some programs write all
/// dynamics at the start of a measure: one that is drawn at a later note belongs to that.
void MusicXMLImporter::AlignSigns()
{
    std::set<Time> onsets;
    for (const Chord& chord : measure.chords)
        onsets.insert(chord.onset);
    for (Sign& sign : measure.signs) {
        // This is the smallest step in which the file can tell a time, so a sign can miss its note
        // by less than this.
        const Time division = QuarterTime / divisions;
        for (const Time wanted : {sign.drawnAt, sign.time}) {
            // Finds the first onset less than one division away on either side. With a division of
            // 10, a sign at 100 accepts onsets from 91 to 109. If neither time has a note that
            // close, the sign keeps its time.
            const auto note = onsets.lower_bound(wanted - division + 1);
            if (wanted >= 0 && note != onsets.end() && *note < wanted + division) {
                sign.time = *note;
                break;
            }
        }
    }
}

// Time

Time MusicXMLImporter::ReadDuration(const CVXXmlElement& element) const
{
    // A missing or negative duration counts as 0, which callers take as untold. With 4 divisions
    // to the quarter, a duration of 6 is one and a half quarters.
    const Time duration = ReadNumber(element.GetChildText("duration"), 0, INT32_MAX).value_or(0);
    return std::min(duration * QuarterTime / divisions, LongestNote);
}

/// It tells apart the chord symbols over one long note, and lets a hairpin begin or end within one. What is shorter
/// than the shortest, usually a sixteenth, only nudges a symbol.
Time MusicXMLImporter::ReadOffset(const CVXXmlElement& element, Time shortest) const
{
    const Time offset =
        ReadNumber(element.GetChildText("offset"), INT32_MIN, INT32_MAX).value_or(0) * QuarterTime / divisions;
    // An offset to the left reaches at most to the barline, so no sign gets a time below 0.
    return std::abs(offset) < shortest ? 0 : std::clamp(offset, -GetTime(), LongestNote);
}

// The clock counts the durations as the file rounds them, so that its backups lead to the right
// places. If notes end at such a time, their exact end is known and is returned instead.
Time MusicXMLImporter::GetTime() const
{
    const auto exact = measure.exactTimes.find(measure.sum);
    return exact == measure.exactTimes.end() ? measure.sum : exact->second;
}

/// Some files make up in this way for what their notes have lost by rounding.
void MusicXMLImporter::ReadForward(const CVXXmlElement& element)
{
    const Time endOfNotes = GetTime();
    measure.sum = std::min(measure.sum + ReadDuration(element), LatestTime);
    // With 8 divisions, three triplet eighths may be written as 2 each, followed by a forward of
    // 2. The sum is 8, and the notes already end exactly there, so this is no gap. Whenever the
    // notes end less than a division before the new sum, their end is taken for it.
    if (endOfNotes > measure.sum - QuarterTime / divisions)
        measure.exactTimes[measure.sum] = endOfNotes;
    measure.forwardedTo = std::max(measure.forwardedTo, GetTime());
}

// Turns one note into a chord of its own or a head of the last one, settles how long it really
// lasts, and moves the clock on. Signs and backups that follow depend on both the rounded sum and
// the exact end that are noted here.
void MusicXMLImporter::ReadTimedNote(const CVXXmlElement& element)
{
    Chord chord = ReadNote(element, current.verses);
    chord.staff = GetStaffEntry(chord.staff);
    for (Head& head : chord.heads)
        head.staff = chord.staff;
    // Further notes of a chord return before the clock is touched, as they sound together with the
    // first. If there is no chord to join, the note is treated like any other.
    if (element.FindChild("chord") != nullptr && !measure.chords.empty()) {
        Chord& last = measure.chords.back();
        // A rest cannot take a head beside it: the note takes its place, with the length of the
        // rest.
        if (last.IsRest())
            last.heads = chord.heads;
        else if (last.hidden == chord.hidden || last.IsGrace())
            AddToChord(last, std::move(chord));
        else
            PartHiddenNotes(measure.chords, std::move(chord));
        return;
    }

    chord.onset = GetTime();
    // Grace notes take no time from the bar, so the clock stands still. They count as eighths if
    // the file gives no type, and a rest among them is dropped.
    if (chord.IsGrace()) {
        chord.durationCode = chord.durationCode == 0 ? duration::Eighth : chord.durationCode;
        if (!chord.IsRest())
            measure.chords.push_back(std::move(chord));
        return;
    }

    // Where the duration is only the written value rounded to divisions, the written value holds.
    const Time duration = ReadDuration(element);
    const Time division = QuarterTime / divisions;
    const Ratio ratio = chord.timeModification;
    // The value that the note type, its dots and its tuplet stand for, such as two thirds of a
    // quarter for a quarter in a triplet; 0 if no type is given.
    const Time written =
        chord.durationCode == 0 ? 0 : TimeOfValue(chord.durationCode, chord.dots) * ratio.normal / ratio.actual;
    // With 8 divisions, an eighth in a triplet lasts 2 2/3 of them, and the file writes 3 or 2.
    // Both are less than one division off, so the exact value is used. A larger difference is
    // meant, and the duration of the file holds.
    const bool isAsWritten = written != 0 && (duration == 0 || std::abs(written - duration) < division);
    // If the file tells neither type nor duration, the note gets one division, so that it has some
    // length.
    const Time length = isAsWritten ? std::min(written, LongestNote) : duration != 0 ? duration : division;
    chord.length = std::min(chord.onset + length, LatestTime) - chord.onset;
    // A type is derived from the length, so the length must be set before.
    if (chord.durationCode == 0)
        DurationToNoteType(chord);

    // The sum follows the duration of the file, not the exact length, because the next backup is
    // counted in the same rounded durations.
    measure.sum = std::min(measure.sum + (duration != 0 ? duration : length), LatestTime);
    // Behind the latest time nothing is left of the note. The clock has been moved on before, but
    // stays at its limit.
    if (chord.length <= 0)
        return;
    // Start of the bar excepted, the rounded sum now leads to the exact end, and the next note
    // begins there. For triplets written as 3, 3 and 2 of 8 divisions, the sum 3 stands for 2 2/3
    // and the sum 6 for 5 1/3.
    if (measure.sum != 0)
        measure.exactTimes[measure.sum] = chord.GetEnd();
    measure.chords.push_back(std::move(chord));
}

// Instruments

void MusicXMLImporter::AssignVoiceInstrument(MusicXMLStaffEntry& staff, int voice,
                                             const MusicXMLInstrumentRecord& record)
{
    // The first instrument of a voice stays, and later calls change nothing. Percussion staves are
    // left alone.
    if (std::exchange(staff.hasInstrument[voice], true) || staff.staff->IsPercussion())
        return;
    const std::shared_ptr<CMidiInstrument> instrument = score.GetDocument().GetInstrumentList().NewInstrument();
    if (!record.name.IsEmpty())
        instrument->SetName(record.name);
    instrument->SetChannel(static_cast<uint8_t>(record.channel));
    instrument->SetProgramValue(static_cast<uint8_t>(record.program));
    instrument->SetVolume(record.volume);
    instrument->SetPan(record.pan);
    staff.staff->SetVoiceInstrument(voice, instrument);
}

// Gives an instrument to voices that have none yet. The transposition comes after that, since a
// newly assigned instrument would not have it.
void MusicXMLImporter::FinishInstruments()
{
    MusicXMLPartEntry& entry = *current.entry;
    for (MusicXMLStaffEntry& staff : entry.staves) {
        for (int voice = 0; voice < CStaff::VoiceCount && !staff.staff->IsPercussion(); ++voice) {
            if (!entry.instruments.empty())
                AssignVoiceInstrument(staff, voice, entry.instruments.begin()->second);
            if (entry.transposition)
                staff.staff->GetVoiceInstrument(voice).SetTranspose(*entry.transposition);
        }
    }
}

// When all parts are read

/// Under the words that tell the player to take another instrument, if there are any.
void MusicXMLImporter::TellPitch(CMeasure& firstMeasure, int transposition)
{
    const QString pitch = QString::fromUtf8(PitchOfInstrument(transposition));
    const CString remark = QObject::tr("(still written in %1)").arg(pitch);
    // If the measure has several texts, the remark goes to the one that is found first. Without
    // any, it gets a text of its own at the start.
    auto* change = static_cast<CTextChunk*>(firstMeasure.FindChunkByTag(tags::Text));
    if (change == nullptr)
        return void(WriteText(remark.ToStdString(), CETextStyleMgr::DefaultStyle, {&firstMeasure, 0}, false));
    TextData words = change->GetTextData();
    words.AppendLine(remark);
    change->SetTextData(words);
}

/// Some players change their instruments, but their staves cannot.
void MusicXMLImporter::WriteForFirstInstruments()
{
    // Each section lasts until the next one begins or the score ends. With sections at bar 10 for
    // -3 semitones and at bar 30 for 0, the bars 10 to 29 are rewritten, and from 30 on the music
    // is for the first instrument again.
    for (const MusicXMLPartEntry& entry : partEntries) {
        for (auto section = entry.otherInstruments.begin(); section != entry.otherInstruments.end(); ++section) {
            const auto& [firstBar, semitones] = *section;
            const int end = std::next(section) == entry.otherInstruments.end()
                                ? part->GetSystemManager().GetSystemCount()
                                : std::next(section)->first;
            for (const MusicXMLStaffEntry& staff : entry.staves) {
                std::vector<CMeasure*> measures;
                for (int bar = firstBar; bar < end && semitones != 0; ++bar)
                    measures.push_back(staff.staff->GetMeasure(bar));
                // The remark is added only if the music could really be rewritten, or it would
                // tell the player something wrong.
                if (!measures.empty() && !staff.staff->IsPercussion() &&
                    WriteForOwnInstrument(*transaction, measures, semitones))
                    TellPitch(*measures.front(), entry.transposition.value_or(0));
            }
        }
    }
}

/// Of groups within each other with the same sign, a score shows only the outer one.
void MusicXMLImporter::JoinPartGroups()
{
    for (const MusicXMLPartGroup& group : partGroups) {
        std::vector<CStaff*> staves;
        bool isSung = false;
        for (size_t index = group.firstPart; index < group.endPart; ++index) {
            for (const MusicXMLStaffEntry& entry : partEntries[index].staves) {
                staves.push_back(entry.staff);
                isSung |= entry.IsSung();
            }
        }
        // A kind of sign is free if no staff of the group has it yet. Groups are in the order in
        // which they begin, so the outer one comes first and keeps the inner one from getting the
        // same sign. The brace of a piano blocks a brace around it, too.
        const auto areFree = [&](const BracketGroup& kind) {
            return std::none_of(staves.begin(), staves.end(),
                                [&](const CStaff* staff) { return (staff->GetBracketing() & kind.member) != 0; });
        };
        if (staves.size() < 2)
            continue;
        if (group.symbol == "bracket" && areFree(bracketing::Bracket))
            JoinAlso(staves, bracketing::Bracket);
        if (group.symbol == "brace" && areFree(bracketing::Brace))
            JoinAlso(staves, bracketing::Brace);
        // One sung staff is enough to keep the barlines of the whole group apart.
        if (group.joinsBarlines && !isSung) // They would run through the words.
            JoinAlso(staves, bracketing::Barlines);
    }
}

// Completes the music in an order that the steps depend on: first what needs the bar numbers of
// the file, then joining rests, which removes bars, then numbering, layout, and last what needs
// the finished pages.
void MusicXMLImporter::Finish()
{
    const CSystemManager& manager = part->GetSystemManager();
    // The sections of other instruments are told by bar index, which no longer fits once
    // JoinLongRests has taken bars away.
    WriteForFirstInstruments();
    SpellChordSymbols();
    DropRepeatedTempos();
    WriteTempoChanges();
    {
        const ScoreUpdates::Pause pause(&score);
        for (const MusicXMLPartEntry& entry : partEntries) {
            // The braces must exist before ShowTemposOnce runs, which begins anew at each of them.
            if (entry.staves.size() > 1)
                JoinStaves(entry.staves);
        }
        JoinPartGroups();
        for (const auto& bar : manager.GetSystems())
            FinishBar(*bar, barEntries[bar->GetIndex()]);
        PutRepeatSigns();
        for (const auto& bar : manager.GetSystems())
            ShowTemposOnce(*bar);
        // Measures that repeat the last one have been filled or marked by now, so they are not
        // mistaken for empty bars.
        JoinLongRests();
        for (const auto& bar : manager.GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                if (!tellsBeams && !promisesBeams)
                    AutoBeam(*transaction, *measure);
            }
        }
    }
    ShowNumbers();
    ShowNames();
    ChooseTupletBracket(score.GetDocument(), bracketedTuplets, plainTuplets);
    ChooseChordAppearance(*part);
    part->GetSystemManager().RenumberBars();
    ChooseHeadingsOfPieces();
    const auto isCancelled = [&] { return progress.IsProgressCancelled(); };
    LayOutNewMusic(*transaction, *part, symbolsBelow, 0, isCancelled, sizeOfStaves, FindLinesOfFile());
    // When the user has cancelled, the pages may be incomplete, so nothing is placed on them.
    // Import asks again and returns false.
    if (isCancelled())
        return;
    FreeLinesOfFile();
    PlaceHeadingsOfPieces();
    DropBreaksBehindFullPages(*transaction, *part);
    WritePageTexts();
    const ScoreUpdates::Pause pause(&score);
    WriteSilentTempos();
    part->ShareGrandStaffDynamics(*transaction); // They have their heights now, by which the hands know them.
}

/// A file may have the notes in such measures, or rests. Notes that differ from those before them stay. A score has no
/// sign that repeats several measures, so those get their notes.
void MusicXMLImporter::PutRepeatSigns()
{
    for (size_t i = 0; i < repeatSigns.size(); ++i) {
        const auto [staff, first, length] = repeatSigns[i];
        // A sign holds for its staff until the next one there, or to the end. One with the length
        // 0 repeats nothing and only ends the one before.
        const auto next = std::find_if(repeatSigns.begin() + std::ptrdiff_t(i) + 1, repeatSigns.end(),
                                       [&, staff = staff](const RepeatSign& sign) { return sign.staff == staff; });
        const int end = next != repeatSigns.end() ? next->bar : part->GetSystemManager().GetSystemCount();
        // Starting no earlier than the length keeps the measure to copy from within the score.
        // With a length of 2 from bar 4 on, bar 4 copies bar 2, bar 5 copies bar 3, and bar 6
        // copies bar 4, which is filled by then.
        for (int bar = std::max(first, length); bar < end && length > 0; ++bar) {
            CMeasure& measure = *staff->GetMeasure(bar);
            const CMeasure* model = staff->GetMeasure(bar - length);
            // A measure that is itself only a repeat sign has no notes to compare or to copy, so
            // the one it stands for is used.
            if (model->RepeatsLast())
                model = FindRepeatedMeasure(*model);
            // Written notes give way only to a sign for one bar, and only if they are the same as
            // in the bar before. For longer repeats, only measures without notes are filled.
            if (model == nullptr || !(HasOnlyRests(measure) || (length == 1 && HasNotesOf(measure, *model))))
                continue;
            DeleteNotes(*transaction, measure);
            if (length == 1)
                measure.SetRepeatLastWithUndo(*transaction, true);
            else
                CopyRepeatedMusic(*transaction, *model, measure);
        }
    }
}

/// Bars that the file prints as one rest are one bar, where nobody plays and there is nothing else to see or to hear.
void MusicXMLImporter::JoinLongRests()
{
    const CSystemManager& manager = part->GetSystemManager();
    // Runs from the end to the start, so that removing bars does not change the index of those
    // still to be looked at.
    for (int index = manager.GetSystemCount() - 1; index >= 0; --index) {
        const int count = barEntries[index].longRest;
        CSystem& bar = *manager.GetSystem(index);
        // A change of tempo in the first bar does no harm, as that bar stays. With three bars from
        // index 4 on, one in bar 5 or 6 prevents joining, for its bar would vanish.
        const auto tempo = silentTempos.lower_bound({index + 1, 0, 0});
        const bool changesTempo = tempo != silentTempos.end() && std::get<0>(tempo->first) < index + count;
        // All the bars behind the first must be fit to be taken into the rest; if only some are,
        // the bars stay as they are.
        if (count < 2 || HasNotes(bar) || changesTempo || CountBarsForRest(bar, count) != count - 1)
            continue;
        // After each deletion the following bar moves up, so the next one is always the one to
        // remove.
        for (int taken = 1; taken < count; ++taken)
            bar.GetNextSystem()->DeleteWithStartBarline(*transaction);
        bar.SetMultiRestWithUndo(*transaction, count);
        // The entries of the removed bars go too, so that the others still match their bars.
        barEntries.erase(barEntries.begin() + index + 1, barEntries.begin() + index + count);
    }
}

/// They tell the players where to begin, and the order of loose leaves.
void MusicXMLImporter::ShowNumbers()
{
    CScoreDocument& document = score.GetDocument();
    document.SetPageInt(setting::BarNumbers, setting::NumberEveryLine);
    document.SetPageBool(setting::NumberFirstBar, false);
    document.SetPageInt(setting::PageNumbers, setting::NumberAllButFirstPage);
    document.SetPageInt(setting::PageNumberEdge, setting::PageNumberTop); // In the margin nothing is in its way.
    document.SetPageInt(setting::PageNumberSide, setting::PageNumberOutside);
}

/// Where there are several parts, the reader must be told which is which.
void MusicXMLImporter::ShowNames()
{
    const CSystemManager& manager = part->GetSystemManager();
    // Names are left out if the file prints none, or if there is a single part and its player is
    // not named either. The first line then needs only the small indent.
    if (!showsNames || (partEntries.size() < 2 && !showsNameOfPlayer)) {
        manager.GetFirstSystem()->SetParam(CSystem::LeftIndent, IndentWithoutNames);
        return;
    }
    // More than half of the parts must have one: two of three are enough, one of two is not.
    const bool hasAbbreviations = 2 * abbreviatedParts > partEntries.size(); // The others stay without any.
    score.GetDocument().SetPageInt(setting::PartNames,
                                   hasAbbreviations ? setting::NamesAndAbbreviations : setting::NamesOnly);
    // Page formats with narrow margins push the names to the right until the least margin is kept.
    // The format that needs the most decides for all.
    int32_t x = NamesX;
    for (const PageFormat& format : part->pageSetup.templates)
        x = std::max(x, LeastMargin - format.leftMargin);
    int32_t indent = IndentWithoutNames;
    int32_t laterIndent = 0;
    for (const MusicXMLPartEntry& entry : partEntries) {
        // Without any, a staff would be called after its usual instrument, a piano.
        for (const MusicXMLStaffEntry& staff : entry.staves) {
            if (!entry.isNamed)
                staff.staff->SetName(" ");
            indent = std::max(indent, FindIndentForName(score.textStyles, staff.staff->GetName(), x));
            laterIndent =
                std::max(laterIndent, FindIndentForName(score.textStyles, staff.staff->GetShortName(), x, true));
        }
    }
    CSystem& first = *manager.GetFirstSystem();
    // The limit moves with the names, so they keep their width. If they start 1000 further right,
    // the indent may be 10144 instead of 9144. Names that need more are broken into two lines.
    first.SetParam(CSystem::LeftIndent, std::min(indent, FirstLineIndent + x - NamesX));
    first.SetParam(CSystem::LabelPosition, x);
    for (const auto& bar : manager.GetSystems()) {
        if (hasAbbreviations && !bar->IsFirstInPart()) {
            bar->SetParam(CSystem::LeftIndent, std::min(laterIndent, MostIndentOfAbbreviations + x - NamesX));
            bar->SetParam(CSystem::LabelPosition, x);
        }
    }
}

/// A bar whose notes are shorter or longer than its metre, such as a pickup, is played as it is written.
void MusicXMLImporter::FinishBar(CSystem& bar, const BarEntry& entry)
{
    const auto* signature = bar.GetTimeSignature().get();
    // A bar without a time signature is measured as 4/4.
    const auto [beats, beatType] = signature != nullptr ? signature->GetSignature() : CTimeSignatureChunk::Metre{4, 4};
    const Time metre = 4 * QuarterTime * beats / beatType;
    // Notes alone decide if there are any. Rests count only up to the metre, since a whole rest is
    // often written for a full bar: in 3/4 it would last four quarters and is cut to three. An
    // empty bar lasts as long as its metre.
    const Time length = entry.lengthOfNotes != 0   ? entry.lengthOfNotes
                        : entry.lengthOfRests != 0 ? std::min(entry.lengthOfRests, metre)
                                                   : metre;
    bar.SetParam(CSystem::FollowMetre, length == metre);

    // These are the measures with nothing but a rest, which can be written only now, when the
    // length of the bar is known from all parts.
    for (const auto& [resting, hidden, fermata, isWhole] : entry.resting) {
        Voice voice(1);
        Chord& rest = voice.front();
        // Beside a short upbeat, and where nobody plays, the rest has its own value.
        const bool hasValue = !isWhole || bar.IsFirstInPart() || entry.lengthOfNotes == 0;
        // In a 4/4 piece with an upbeat of one quarter, a resting staff gets a quarter rest there.
        // In a full bar, or in a short one later on where others play, a rest for the whole bar is
        // a whole rest, whatever the metre.
        rest.length = length < metre && hasValue ? length : TimeOfValue(duration::Whole, 0);
        // Sets the type from the length just chosen, which WriteChord needs for drawing the rest.
        DurationToNoteType(rest);
        CVerticalEventChunk& event = AddEvent(*resting, MeasureWidth / 2);
        rest.hidden = hidden;
        rest.fermata = fermata;
        WriteChord(rest, event, 0, 0);
        WriteTuplets(voice);
    }
}

} // namespace vx
