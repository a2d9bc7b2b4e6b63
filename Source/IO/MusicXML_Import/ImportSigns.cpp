// The attributes, directions, chord symbols and barlines of an imported file.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/HarmonyReader.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/FoldedWords.h"
#include "Score/Layout/SignTable.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QByteArray>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

constexpr int FinestDivisions = 1 << 24;
constexpr int MostBeats = CTimeSignatureChunk::MostBeats, ShortestBeat = CTimeSignatureChunk::ShortestBeat;
constexpr int MostStaffLines = 15;
constexpr int MostPercentOfForte = 200;
constexpr int MostEndings = 32;
constexpr int MostRepeats = 255;

/// Returns the numbers that a text has between its separators: those of "3+2" or of "1, 3".
std::vector<int> ReadNumbers(std::string_view text, char separator, int most)
{
    std::vector<int> numbers;
    while (!text.empty()) {
        const size_t end = std::min(text.find(separator), text.size());
        if (const auto number = ReadNumber(text.substr(0, end), 1, most))
            numbers.push_back(*number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return numbers;
}

/// All that the element adds up, as 3+2/8 or as 3/8 and 2/4, counted in its shortest beat.
CTimeSignatureChunk::Metre ReadMetre(const CVXXmlElement& time)
{
    int64_t shortestBeats = 0;
    int32_t beatType = 0;
    int64_t beats = 4;
    for (const CVXXmlElement& child : time) {
        if (child.name == "beats") {
            const std::vector<int> terms = ReadNumbers(child.text, '+', MostBeats);
            beats = terms.empty() ? 4 : std::accumulate(terms.begin(), terms.end(), int64_t{0});
        }
        else if (child.name == "beat-type") {
            const int told = ReadNumber(child.text, 1, ShortestBeat).value_or(4);
            const int type = (told & (told - 1)) == 0 ? told : 4;
            shortestBeats += beats * (ShortestBeat / type);
            beatType = std::max(beatType, type);
        }
    }
    if (beatType == 0)
        return {beats <= MostBeats ? static_cast<int32_t>(beats) : 4, 4};
    const int64_t sum = shortestBeats / (ShortestBeat / beatType);
    return {sum <= MostBeats ? static_cast<int32_t>(sum) : 4, beatType};
}

/// For a clef that the program lacks, such as an F clef on the third line, the one takes its place that has the notes
/// nearest to where they were. Returns nothing for what is no clef.
std::optional<CClefChunk::Kind> ReadClefKind(const CVXXmlElement& clef)
{
    constexpr int HighestLine = 15, MostOctaves = 3;
    const std::string_view sign = clef.FindChild("sign") == nullptr ? "G" : clef.GetChildText("sign");
    ClefKind wanted = {};
    for (const ClefKind& known : ClefKinds) {
        if (known.HasSign(sign) && !known.HasPitches())
            return known.kind;
        if (known.HasSign(sign) && wanted.sign == nullptr)
            wanted = known;
    }
    if (wanted.sign == nullptr)
        return std::nullopt;
    const int usualLine = wanted.HasSign("C") ? 3 : wanted.LineNumber();
    wanted.line = 2 * (ReadNumber(clef.GetChildText("line"), 1, HighestLine).value_or(usualLine) - 1);
    wanted.octaveChange = ReadNumber(clef.GetChildText("clef-octave-change"), -MostOctaves, MostOctaves).value_or(0);
    const auto distanceOf = [&](const ClefKind& known) {
        return known.HasPitches() ? std::abs(known.MiddleC() - wanted.MiddleC()) : INT32_MAX;
    };
    return std::min_element(std::begin(ClefKinds), std::end(ClefKinds),
                            [&](const ClefKind& a, const ClefKind& b) { return distanceOf(a) < distanceOf(b); })
        ->kind;
}

bool HasDynamicAt(const MeasurePosition& place, std::optional<int32_t> kind = std::nullopt)
{
    const auto& chunks = place.measure->GetChunks();
    return std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
        return chunk->tag == tags::Dynamic && chunk->GetPosition() == place.position &&
               (!kind || static_cast<const CDynaSymbolChunk&>(*chunk).GetKind() == *kind);
    });
}

/// The signatures and clefs of some staves, as those of a percussionist, are only there to be known.
bool IsPrinted(const CVXXmlElement& element) { return element.GetAttribute("print-object") != "no"; }

/// An accelerando that a program plays in steps has a mark for each, such as "\u2669 = 50" with the word ".9". Its
/// printed page doesn't show them.
bool IsStepOfPlayedTempo(const CVXXmlElement& direction)
{
    bool hasFigure = false;
    for (const CVXXmlElement& type : direction) {
        for (const CVXXmlElement& child : type) {
            if (child.name == "metronome")
                hasFigure = child.FindChild("per-minute") != nullptr;
            const std::string_view text = child.text;
            if (child.name == "words" && hasFigure && text.size() > 1 && text[0] == '.' &&
                text.find_first_not_of("0123456789", 1) == std::string_view::npos)
                return true;
        }
    }
    return false;
}

void SetKey(CEditTransaction& transaction, CMeasure& measure, int fifths, bool isPrinted)
{
    CKeySignatureChunk* key = measure.GetKeySignature().get();
    if (key != nullptr && key->GetKeyValue() == fifths)
        return;
    if (!measure.BeginsKeySignature())
        key = CKeySignatureChunk::Insert(transaction, measure);
    key->SetKey(std::abs(fifths), fifths > 0 ? CKeySignatureChunk::Sharps : CKeySignatureChunk::Flats, isPrinted);
    key->SetHidden(!isPrinted);
}

/// A barline is told of twice, as the right one of a measure and as the left one of the next.
CBarlineChunk::Kind CombineBarline(CBarlineChunk::Kind kind, std::string_view style, std::string_view repeat)
{
    using Barline = CBarlineChunk;
    const bool closes = repeat == "backward" || kind == Barline::EndRepeat || kind == Barline::EndAndStartRepeat;
    const bool opens = repeat == "forward" || kind == Barline::StartRepeat || kind >= Barline::EndAndStartRepeat;
    const bool isFinal = style == "light-heavy" || kind == Barline::Final || kind == Barline::FinalStartRepeat;
    const bool isDouble = style == "light-light" || style == "heavy-heavy" || kind == Barline::Double ||
                          kind == Barline::DoubleStartRepeat;
    if (closes)
        return opens ? Barline::EndAndStartRepeat : Barline::EndRepeat;
    if (opens)
        return isFinal ? Barline::FinalStartRepeat : isDouble ? Barline::DoubleStartRepeat : Barline::StartRepeat;
    return isFinal ? Barline::Final : isDouble ? Barline::Double : kind;
}

/// Marks hold whole numbers, so a fraction is rounded.
std::optional<int> ReadTempo(std::string_view text)
{
    const double tempo = text.empty() ? 0 : QByteArray(text.data(), static_cast<int>(text.size())).toDouble();
    return tempo >= 1 && tempo <= MostBeatsPerMinute ? std::optional(static_cast<int>(std::lround(tempo)))
                                                     : std::nullopt;
}

/// "c. 96" and "120-126" are tempos, too.
std::optional<int> ReadApproximateTempo(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_of("0123456789"), text.size()));
    return ReadTempo(text.substr(0, text.find_first_not_of("0123456789.")));
}

/// "a tempo" finds its tempo by itself, and still does when that one changes.
void SetTempo(CTempoSymbolChunk& word, int tempo)
{
    word.SetTempoValue(0);
    if (word.GetKind() != CTempoSymbolChunk::ATempo || word.GetTempo() != tempo)
        word.SetTempoValue(tempo);
}

/// Half-way behind the last one.
MeasurePosition EndOfNotes(CMeasure& measure)
{
    const CVerticalEventChunk* last = measure.GetPrevMainEvent(nullptr);
    return {&measure, ((last == nullptr ? MeasureWidth / 2 : last->GetPosition()) + MeasureWidth) / 2};
}

/// Returns the kind of the spanner, or 0 for any other text. Words such as "poco" only tell how much.
int32_t FindCrescendoWord(const std::string& text)
{
    constexpr std::string_view Amounts[] = {"a", "e", "molto", "piu", "poco", "sempre", "un"};
    int32_t kind = 0;
    for (const QString& folded : FoldIntoWords(QString::fromStdString(text))) {
        const std::string word = folded.toStdString();
        if (std::find(std::begin(Amounts), std::end(Amounts), word) != std::end(Amounts))
            continue;
        const int32_t found = CodeOf(CrescendoWords, word);
        if (found == 0 || kind != 0)
            return 0;
        kind = found;
    }
    return kind;
}

struct FoundJump
{
    CJumpChunk::Kind kind = CJumpChunk::None;
    bool hasOwnWords = false; ///< which are not those of its sign
};

/// Words such as "Da Capo al Fine" also come in parts, and with the sign itself in place of its name.
FoundJump FindJump(const CVXXmlElement& direction)
{
    constexpr std::pair<std::string_view, std::string_view> Abbreviations[] = {{"dacapo", "dc"}, {"dalsegno", "ds"}};
    std::string phrase;
    int32_t sign = CJumpChunk::None;
    for (const CVXXmlElement& type : direction) {
        for (const CVXXmlElement& child : type) {
            const int32_t kind = CodeOf(JumpSigns, child.name);
            if (kind != 0)
                sign = kind;
            if (kind != 0 || child.name == "words")
                phrase.append(kind != 0 ? child.name : child.text) += ' ';
        }
    }
    std::string text = LettersOf(phrase);
    for (const auto& [words, letters] : Abbreviations) {
        if (text.compare(0, words.size(), words) == 0)
            text.replace(0, words.size(), letters);
    }
    for (const Name& jump : JumpWords) {
        if (LettersOf(jump.name) == text)
            return {static_cast<CJumpChunk::Kind>(jump.code)};
    }
    if (const CJumpChunk::Kind wayBack = FindWayBack(phrase))
        return {wayBack, sign == CJumpChunk::None};
    const CVXXmlElement* sound = direction.FindChild("sound");
    const auto leads = [&](const char* to) { return sound != nullptr && sound->FindAttribute(to) != nullptr; };
    if (leads("tocoda") && text.find("coda") != std::string::npos)
        return {CJumpChunk::ToCoda};
    if (leads("fine") && text.compare(0, 3, "fin") == 0)
        return {CJumpChunk::Fine};
    if (!text.empty() && (leads("dacapo") || leads("dalsegno")))
        return {NameWayBack(QString::fromStdString(text), leads("dacapo"))};
    return {static_cast<CJumpChunk::Kind>(sign != CJumpChunk::None ? sign : CodeOf(JumpSigns, text))};
}

bool LeadsBack(const CVXXmlElement& sound)
{
    return sound.FindAttribute("dacapo") != nullptr || sound.FindAttribute("dalsegno") != nullptr;
}

/// Whether the music goes back at the end of one of the next bars, by a sound that has no words. Long ones begin
/// earlier.
bool GoesBackSoon(const CVXXmlElement& measure)
{
    constexpr int MostBars = 4;
    const CVXXmlElement* next = &measure;
    for (int bar = 0; bar <= MostBars && next != nullptr; ++bar, next = next->nextSibling) {
        for (const CVXXmlElement& child : *next) {
            if (child.name == "sound" && LeadsBack(child))
                return bar != 0;
        }
    }
    return false;
}

void ReadEnding(const CVXXmlElement& ending, const CSystem& bar)
{
    if (ending.GetAttribute("type") != "start")
        return bar.GetEndBarline()->SetEndingCloses(true);
    uint32_t bits = 0;
    for (const int number : ReadNumbers(ending.GetAttribute("number"), ',', MostEndings))
        bits |= 1u << (number - 1);
    bar.GetStartBarline()->SetEndingNumbers(bits);
}

} // namespace

// Attributes

void MusicXMLImporter::ReadAttributes(const CVXXmlElement& element)
{
    // The staves come before the keys that name them.
    if (const CVXXmlElement* staves = element.FindChild("staves"))
        ReadStaves(*staves);
    for (const CVXXmlElement& child : element) {
        if (child.name == "divisions")
            divisions = ReadNumber(child.text, 1, FinestDivisions).value_or(divisions);
        else if (child.name == "key" && child.childCount != 0)
            ReadKey(child);
        else if (child.name == "time")
            ReadTime(child);
        else if (child.name == "clef" && measure.sum == 0)
            ReadClef(child, 0);
        else if (child.name == "clef")
            measure.signs.push_back({&child, GetTime()});
        else if (child.name == "staff-details")
            ReadStaffDetails(child);
        else if (child.name == "transpose")
            ReadTranspose(child);
        else if (const CVXXmlElement* sign = child.FindChild("measure-repeat"))
            ReadMeasureRepeat(child, *sign);
        else if (child.name == "measure-style")
            ReadLongRest(child);
    }
    for (const CVXXmlElement& child : element) {
        if (child.name == "staff-details")
            TuneStrings(child);
    }
}

void MusicXMLImporter::ReadLongRest(const CVXXmlElement& element)
{
    int& count = barEntries[measure.bar->GetIndex()].longRest;
    count = std::max(count, ReadNumber(element.GetChildText("multiple-rest"), 0, INT16_MAX).value_or(0));
}

/// Behind the notes of a measure it is meant for the next one.
void MusicXMLImporter::ReadMeasureRepeat(const CVXXmlElement& style, const CVXXmlElement& sign)
{
    constexpr int MostMeasures = 8;
    const bool starts = sign.GetAttribute("type") != "stop";
    const int length = starts ? ReadLimitedNumber(sign.text, 1, MostMeasures).value_or(1) : 0;
    for (const int staff : FindNamedStaves(style))
        repeatSigns.push_back(
            {&GetMeasure(staff).GetStaff(), measure.bar->GetIndex() + (measure.sum == 0 ? 0 : 1), length});
}

void MusicXMLImporter::ReadKey(const CVXXmlElement& element)
{
    constexpr int Most = CKeySignatureChunk::MaxCount;
    const int fifths = ReadLimitedNumber(element.GetChildText("fifths"), -Most, Most).value_or(0);
    for (const int staff : FindNamedStaves(element))
        SetKey(*transaction, GetMeasure(staff), fifths, IsPrinted(element));
}

void MusicXMLImporter::ReadTime(const CVXXmlElement& element)
{
    if (measure.bar->BeginsTimeSignature())
        return;
    const auto [beats, beatType] = ReadMetre(element);
    const std::string_view symbol = element.GetAttribute("symbol");
    const bool isWhole = beats == beatType && (beats == 4 || beats == 2);
    const bool isCut = isWhole && symbol == "cut"; // Some files count four quarters under the sign of two halves.
    const bool isCommon = isWhole && beats == 4 && symbol == "common";
    CTimeSignatureChunk& signature = *CTimeSignatureChunk::Insert(*transaction, *measure.bar);
    signature.SetSignature(isCut ? 2 : beats, isCut || isCommon ? 0 : beatType, IsPrinted(element));
    signature.SetHidden(!IsPrinted(element));
}

/// The new staves begin in the key of the first one.
void MusicXMLImporter::ReadStaves(const CVXXmlElement& element)
{
    const auto known = static_cast<int>(current.entry->staves.size());
    const int last = GetStaffEntry(ReadStaffIndex(element.text));
    const CKeySignatureChunk* key = GetMeasure(0).GetKeySignature().get();
    for (int staff = known; staff <= last && key != nullptr; ++staff)
        SetKey(*transaction, GetMeasure(staff), key->GetKeyValue(), !key->IsHidden());
}

void MusicXMLImporter::ReadStaffDetails(const CVXXmlElement& element)
{
    const std::string_view prints = element.GetAttribute("print-object");
    for (const int index : FindNamedStaves(element)) {
        MusicXMLStaffEntry& staff = current.entry->staves[index];
        staff.visible = prints == "yes" || (staff.visible && prints != "no");
        staff.lineCount = ReadNumber(element.GetChildText("staff-lines"), 1, MostStaffLines).value_or(staff.lineCount);
    }
}

/// Tunings sound as they are written, but notes may be transposed. A note with a number can still correct its string.
void MusicXMLImporter::TuneStrings(const CVXXmlElement& details)
{
    for (const int index :
         details.FindChild("staff-tuning") == nullptr ? std::vector<int>() : FindNamedStaves(details)) {
        const int stringCount = current.entry->staves[index].lineCount;
        CClefChunk* clef = GetMeasure(index).GetStartClef();
        if (clef == nullptr || clef->GetKind() != CClefChunk::Tablature)
            continue;
        std::vector<uint8_t> pitches;
        for (int string = 0; string < stringCount; ++string)
            pitches.push_back(static_cast<uint8_t>(CClefChunk::DefaultTabStringPitch(stringCount, string)));
        for (const CVXXmlElement& tuning : details) {
            const auto line = ReadNumber(tuning.GetAttribute("line"), 1, stringCount);
            const size_t step = musicxml::StepLetters.find(tuning.GetChildText("tuning-step"));
            const auto octave = ReadNumber(tuning.GetChildText("tuning-octave"), 0, 9);
            if (tuning.name != "staff-tuning" || !line || !octave || step >= musicxml::StepLetters.size())
                continue;
            const int key = KeyOfDiatonicStep((*octave + 1) * StepsInOctave + static_cast<int>(step)) +
                            ReadNumber(tuning.GetChildText("tuning-alter"), -2, 2).value_or(0) -
                            current.entry->transposition.value_or(0);
            pitches[*line - 1] = static_cast<uint8_t>(std::clamp(key, 0, 127));
        }
        clef->SetStringPitches(pitches);
    }
}

/// The one that its number names, or without a number all.
std::vector<int> MusicXMLImporter::FindNamedStaves(const CVXXmlElement& element)
{
    if (const auto number = ReadNumber(element.GetAttribute("number"), 1, MostStaves))
        return {GetStaffEntry(*number - 1)};
    std::vector<int> all(current.entry->staves.size());
    std::iota(all.begin(), all.end(), 0);
    return all;
}

void MusicXMLImporter::ApplyStaffLines()
{
    for (const MusicXMLStaffEntry& entry : current.entry->staves) {
        CMeasure& target = *entry.staff->GetMeasure(measure.bar->GetIndex());
        target.SetStaffLineCount(entry.lineCount);
        target.SetVisible(entry.visible);
    }
}

void MusicXMLImporter::ReadTranspose(const CVXXmlElement& element)
{
    constexpr int MostOctaves = 4;
    const auto chromatic = ReadNumber(element.GetChildText("chromatic"), -MostOctaves * SemitonesInOctave,
                                      MostOctaves * SemitonesInOctave);
    const int octaves = ReadNumber(element.GetChildText("octave-change"), -MostOctaves, MostOctaves).value_or(0);
    if (!chromatic)
        return;
    const int transposition = *chromatic + octaves * SemitonesInOctave;
    MusicXMLPartEntry& entry = *current.entry;
    const bool isAfterNotes =
        std::any_of(measure.chords.begin(), measure.chords.end(), [](const Chord& chord) { return !chord.IsRest(); });
    const int firstBar = measure.bar->GetIndex() + (isAfterNotes ? 1 : 0);
    if (firstBar == 0)
        entry.transposition = transposition;
    else
        entry.otherInstruments[firstBar] = transposition - entry.transposition.value_or(0);
}

void MusicXMLImporter::ReadClef(const CVXXmlElement& element, int32_t position)
{
    std::optional<CClefChunk::Kind> kind = ReadClefKind(element);
    if (!kind || element.childCount == 0)
        return;
    // Some programs write drums under the clef of a melody, which only says on which lines they stand.
    if (const ClefKind& written = GetClefKind(*kind); current.isUnpitched && written.HasPitches()) {
        current.stepsAboveTreble = written.WrittenMiddleC() - GetClefKind(CClefChunk::Treble).WrittenMiddleC();
        kind = CClefChunk::Percussion;
    }
    CMeasure& target = GetMeasure(ReadStaffIndex(element.GetAttribute("number")));
    // A staff is a tablature from its start to its end, or not at all.
    const bool opensStaff = position == 0 && target.GetIndex() == 0;
    if (!opensStaff && (target.GetStaff().IsTablature() || *kind == CClefChunk::Tablature))
        return;
    CClefChunk* inForce = target.GetClefAt(position);
    if (inForce != nullptr && inForce->GetMeasure() == &target && inForce->GetPosition() == position)
        inForce->SetKind(*kind);
    else if (inForce == nullptr || inForce->GetKind() != *kind || position != 0)
        inForce = CClefChunk::Insert(*transaction, target, position, *kind);
    else
        return;
    inForce->SetHidden(!IsPrinted(element));
}

// Directions

void MusicXMLImporter::ReadDirection(const CVXXmlElement& element, Time time)
{
    const auto [jump, hasOwnWords] = FindJump(element);
    const CVXXmlElement* sound = element.FindChild("sound");
    if (hasOwnWords && sound == nullptr && current.earlyWayBack == nullptr && GoesBackSoon(*measure.element)) {
        current.earlyWayBack = &element;
        return;
    }
    CMeasure& target = GetMeasure(ReadStaffIndex(element.GetChildText("staff")));
    const MeasurePosition place = {&target, measure.grid.GetPosition(time) - 1};
    const std::string_view placement = element.GetAttribute("placement");
    directionBelow = placement.empty() ? std::nullopt : std::optional(placement == "below");
    int tempo = sound == nullptr ? 0 : ReadTempo(sound->GetAttribute("tempo")).value_or(0);
    if (tempo != 0 && IsStepOfPlayedTempo(element))
        return ReadSilentTempo(tempo, target, time);
    bool showsTempo = false;
    const bool isAmongWords = HasMetronomeAmongWords(element);
    for (const CVXXmlElement& type : element) {
        const CVXXmlElement* metronome = type.name == "direction-type" ? type.FindChild("metronome") : nullptr;
        if (metronome == nullptr || metronome->FindChild("per-minute") == nullptr)
            continue;
        // Among words the figure may be one of them, as in "(\u2669 = ca. 108)".
        const CVXXmlElement* next = type.nextSibling;
        const std::string_view own = metronome->GetChildText("per-minute");
        const std::string_view figure = !IsBlank(own) || next == nullptr ? own : next->GetChildText("words");
        if (IsBlank(figure) && tempo == 0)
            continue;
        tempo = ReadMetronome(*metronome, figure, isAmongWords ? std::nullopt : std::optional(place), tempo);
        showsTempo = true;
    }
    std::string words = CollectWords(element);
    if (const std::string dynamic = TakeDynamic(words);
        !dynamic.empty() && !HasDynamicAt(place, CodeOf(Dynamics, dynamic)) && !WriteDynamic(dynamic, place))
        words.insert(0, dynamic + ' ');
    if (time != 0 && IsTempoNumber(words, tempo) && !HasNoteAt(target.GetStaff(), time))
        words.clear(); // Its word would count from a note nearby.
    // The names of other jumps are those of their signs.
    if (jump != CJumpChunk::None && (!hasOwnWords || measure.bar->GetEndBarline()->HasJump(jump)))
        words.clear();
    if (hasOwnWords && !words.empty()) {
        ReadText(element, words,
                 {&target, MeasureWidth - 1}); // They end at the barline from which the music goes back.
    }
    else if (!words.empty() && !BeginCrescendoWord(words, place)) {
        CTempoSymbolChunk* word = ReadWords(element, words, place, tempo != 0);
        if (word != nullptr && tempo != 0)
            SetTempo(*word, tempo);
        if (word != nullptr) {
            word->SetHidden(IsTempoNumber(words, tempo));
            symbolsBelow[word] = directionBelow.value_or(false);
        }
        showsTempo |= word != nullptr;
    }
    if (showsTempo) {
        opensWithTempo |= OpensPiece(time);
        shownTempos.emplace(measure.bar->GetIndex(), time, tempo);
    }
    else if (tempo != 0)
        ReadSilentTempo(tempo, target, time);
    for (const CVXXmlElement& type : element) {
        if (type.name != "direction-type")
            continue;
        for (const CVXXmlElement& child : type) {
            if (child.name == "wedge")
                ReadWedge(child, target, time);
            else if (child.name == "dashes")
                ReadDashes(child, target, time);
            else if (child.name == "dynamics")
                ReadDynamics(child, place);
            else if (child.name == "rehearsal")
                ReadRehearsal(child, place);
            else if (child.name == "pedal" && child.firstAttribute != nullptr)
                ReadPedal(child, target, time);
        }
    }
    if (HasDynamicAt(place)) // as words or as a sign
        EndCrescendoWords(target, time);
    directionBelow.reset();
    if (jump != CJumpChunk::None)
        WriteJump(jump, time, hasOwnWords);
}

bool MusicXMLImporter::HasNoteAt(const CStaff& staff, Time time) const
{
    return std::any_of(measure.chords.begin(), measure.chords.end(), [&](const Chord& chord) {
        return chord.onset == time && current.entry->staves[chord.staff].staff == &staff;
    });
}

/// Segno and coda stand where music begins, and all others where it ends. Many files have them in each part.
void MusicXMLImporter::WriteJump(CJumpChunk::Kind kind, Time time, bool hidden)
{
    const bool beginsMusic = kind == CJumpChunk::Segno || kind == CJumpChunk::Coda;
    const bool beginsBar = beginsMusic && (time == 0 || 2 * time < GetTime());
    CBarlineChunk& barline = beginsBar ? *measure.bar->GetStartBarline() : *measure.bar->GetEndBarline();
    if (barline.HasJump(kind))
        return;
    auto jump = std::make_unique<CJumpChunk>(transaction->NextObjectId(), kind);
    jump->SetHidden(hidden);
    barline.AddJump(std::move(jump));
}

/// By itself it belongs to the notes that follow it.
void MusicXMLImporter::ReadSound(const CVXXmlElement& element, Time time)
{
    if (current.earlyWayBack != nullptr && LeadsBack(element)) {
        ReadDirection(*current.earlyWayBack, time);
        current.earlyWayBack = nullptr;
    }
    const CVXXmlElement* note = element.nextSibling;
    while (note != nullptr && note->name != "note")
        note = note->nextSibling;
    const int staff = note == nullptr ? 0 : ReadStaffIndex(note->GetChildText("staff"));
    const MeasurePosition place = {&GetMeasure(staff), measure.grid.GetPosition(time) - 1};
    if (const auto tempo = ReadTempo(element.GetAttribute("tempo")))
        ReadSilentTempo(*tempo, *place.measure, time);
    const auto percent = ReadNumber(element.GetAttribute("dynamics"), 1, MostPercentOfForte);
    if (!percent)
        return;
    const int velocity = *percent * DynamicMarkVelocity(CDynaSymbolChunk::F) / 100;
    const Name& nearest =
        *std::min_element(std::begin(Dynamics), std::end(Dynamics), [&](const Name& a, const Name& b) {
            return std::abs(DynamicMarkVelocity(a.code) - velocity) < std::abs(DynamicMarkVelocity(b.code) - velocity);
        });
    CDynaSymbolChunk& mark = InsertDynamic(*transaction, *place.measure, nearest.code, place.position);
    mark.SetVolume(velocity);
    mark.SetHidden(true);
}

bool MusicXMLImporter::OpensPiece(Time time) const { return measure.bar->IsFirstInPart() && time == 0; }

/// The one in which the piece begins is that of the score.
void MusicXMLImporter::ReadSilentTempo(int tempo, CMeasure& target, Time time)
{
    if (OpensPiece(time) && !std::exchange(opensWithTempo, true))
        score.SetDefaultTempo({duration::Quarter, 0, tempo});
    else if (!OpensPiece(time) || score.GetDefaultQuarterTempo() != tempo)
        silentTempos.emplace(std::tuple(measure.bar->GetIndex(), time, tempo), &target);
}

/// As marks that only set the tempo. Call it when the notes have their places: such a mark has its time by those.
void MusicXMLImporter::WriteSilentTempos()
{
    for (const auto& [key, target] : silentTempos) {
        const auto& [bar, time, tempo] = key;
        if (shownTempos.count(key) != 0) // Some files say it again beside the word.
            continue;
        const auto units = static_cast<int32_t>(time * QuarterNote / QuarterTime);
        CTempoMarkChunk::Insert(*transaction, *target, target->TimeToSymbolPosition(units))
            ->SetTempoData(duration::Quarter, 0, tempo, false);
    }
}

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
    const bool isUsual = words == NameOf(CrescendoWords, kind);
    current.dynamicLines.push_back(
        {tags::Crescendo, 0, kind, isUsual ? CString() : CString(words), place, directionBelow});
    return true;
}

/// They belong to the word before them.
void MusicXMLImporter::ReadDashes(const CVXXmlElement& element, const CMeasure& target, Time time)
{
    const int number = ReadNumber(element.GetAttribute("number"), 1, SpannerNumbers).value_or(1);
    if (element.GetAttribute("type") == "stop")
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

// Dynamics and tempos

/// A mark such as "fz" or "p dolce" may come in pieces. Words that do not say how loud it is are no dynamics at all.
void MusicXMLImporter::ReadDynamics(const CVXXmlElement& element, MeasurePosition place)
{
    std::string pieces;
    for (const CVXXmlElement& child : element)
        pieces += child.name == "other-dynamics" ? child.text : child.name;
    const std::string text = OnOneLine(pieces);
    if (!WriteDynamic(text, place) && !text.empty())
        WriteText(text, FindStyleOfWords(element), place, directionBelow.value_or(true));
}

/// Returns whether the text is a dynamic. "p cresc." are two.
bool MusicXMLImporter::WriteDynamic(const std::string& text, MeasurePosition place)
{
    const int32_t kind = FindDynamic(text).kind;
    if (kind == 0)
        return false;
    const size_t end = static_cast<size_t>(std::find_if_not(text.begin(), text.end(), IsInWord) - text.begin());
    const std::string first = text.substr(0, end);
    const size_t next = std::min(text.find_first_of(' ', end), text.size());
    if (CodeOf(Dynamics, first) != 0 && BeginCrescendoWord(Trim(text.substr(next)), place))
        return WriteDynamic(first, place);
    CDynaSymbolChunk& mark = InsertDynamic(*transaction, *place.measure, kind, place.position);
    if (text != NameOf(Dynamics, kind))
        mark.SetName(CString(text));
    if (directionBelow)
        symbolsBelow[&mark] = *directionBelow;
    return true;
}

/// Returns its tempo in quarter notes. Without a number in its figure it has the one that is heard, if there is any.
/// Without a place no mark is written.
int MusicXMLImporter::ReadMetronome(const CVXXmlElement& element, std::string_view figure,
                                    std::optional<MeasurePosition> place, int heardTempo)
{
    constexpr int32_t UsualTempo = 120;
    int32_t beatUnit = 0;
    int32_t dots = 0;
    std::optional<int> tempo = ReadApproximateTempo(figure);
    for (const CVXXmlElement& child : element) {
        if (child.name == "beat-unit")
            beatUnit = CodeOf(NoteTypes, child.text);
        else if (child.name == "beat-unit-dot")
            dots = std::min(dots + 1, MostDots);
    }
    beatUnit = beatUnit != 0 ? beatUnit : duration::Quarter;
    if (!tempo && heardTempo != 0)
        tempo = std::max(heardTempo * QuarterNote / DurationLength(beatUnit, dots), 1);
    if (!place)
        return std::max(tempo.value_or(UsualTempo) * DurationLength(beatUnit, dots) / QuarterNote, 1);
    CTempoMarkChunk& mark = *CTempoMarkChunk::Insert(*transaction, *place->measure, place->position);
    mark.ChangeWithUndo(*transaction, beatUnit, dots, tempo.value_or(UsualTempo));
    return mark.GetTempo();
}

void MusicXMLImporter::WriteChordSymbol(const CVXXmlElement& element, Time time)
{
    std::unique_ptr<CGuitarChordChunk> symbol = ReadHarmony(element, transaction->NextObjectId());
    if (symbol == nullptr)
        return;
    if (const std::string suffix = ReadPrintedSuffix(element); !suffix.empty())
        printedChords.emplace_back(symbol.get(), suffix);
    symbol->SetPosition(measure.grid.GetPosition(time));
    GetMeasure(ReadStaffIndex(element.GetChildText("staff"))).AddChunk(std::move(symbol));
}

/// The document writes "m" or "min" for all of them, as most are in the file.
void MusicXMLImporter::SpellChordSymbols()
{
    int shortNames = 0;
    for (const auto& [symbol, suffix] : printedChords) {
        const QString kind = CString(suffix).ToQString();
        if (kind.startsWith(QLatin1String("mi"), Qt::CaseInsensitive))
            --shortNames;
        else if (kind.startsWith(QLatin1Char('m')) && !kind.startsWith(QLatin1String("ma")))
            ++shortNames;
    }
    if (shortNames > 0)
        score.GetDocument().SetPageBool(setting::LongChordNames, false);
    for (const auto& [symbol, suffix] : printedChords)
        SpellAsPrinted(*symbol, suffix, score.GetDocument().GetPageBool(setting::LongChordNames));
}

/// Chord symbols that stand before the same note share its time.
void MusicXMLImporter::SpreadChordSymbols(size_t firstSign, Time length)
{
    std::vector<Sign*> symbols;
    for (size_t i = firstSign; i < measure.signs.size(); ++i) {
        Sign& sign = measure.signs[i];
        if (sign.element->name == "harmony" && (symbols.empty() || sign.time == symbols.front()->time))
            symbols.push_back(&sign);
    }
    for (size_t i = 1; i < symbols.size(); ++i)
        symbols[i]->time += length * static_cast<Time>(i) / static_cast<Time>(symbols.size());
}

// Barlines

void MusicXMLImporter::ReadBarline(const CVXXmlElement& element)
{
    const std::string_view* location = element.FindAttribute("location");
    const bool isLeft = location != nullptr && *location == "left";
    if (location != nullptr && !isLeft && *location != "right")
        return;
    CBarlineChunk& barline = isLeft ? *measure.bar->GetStartBarline() : *measure.bar->GetEndBarline();
    const CVXXmlElement* repeat = element.FindChild("repeat");
    barline.SetParam(CBarlineChunk::KindParam,
                     CombineBarline(barline.GetKind(), element.GetChildText("bar-style"),
                                    repeat == nullptr ? "" : repeat->GetAttribute("direction")));
    if (const auto times = repeat == nullptr ? std::nullopt : ReadNumber(repeat->GetAttribute("times"), 1, MostRepeats))
        (isLeft ? barline : barline.FindRepeatStart()).SetParam(CBarlineChunk::RepeatCountParam, *times);
    if (const CVXXmlElement* ending = element.FindChild("ending"))
        ReadEnding(*ending, *measure.bar);
}

} // namespace vx
