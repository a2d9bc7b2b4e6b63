// The directions of an imported file: words, dynamics, tempos and jumps. ImportLines.cpp has those that last.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/NoteReader.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/JumpWords.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <QByteArray>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

constexpr int MostPercentOfForte = 200;

bool HasDynamicAt(const MeasurePosition& place, std::optional<int32_t> kind = std::nullopt)
{
    const auto& chunks = place.measure->GetChunks();
    return std::any_of(chunks.begin(), chunks.end(), [&](const auto& chunk) {
        return chunk->tag == tags::Dynamic && chunk->GetPosition() == place.position &&
               (!kind || static_cast<const CDynaSymbolChunk&>(*chunk).GetKind() == *kind);
    });
}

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

struct FoundJump
{
    CJumpChunk::Kind kind = CJumpChunk::None;
    bool hasOwnWords = false; ///< which are not those of its sign
};

/// Returns the jump that a direction asks for with its sound, where its words are unusual ones.
CJumpChunk::Kind FindSoundingJump(const CVXXmlElement& direction, const std::string& letters)
{
    const CVXXmlElement* sound = direction.FindChild("sound");
    const auto leads = [&](const char* to) { return sound != nullptr && sound->FindAttribute(to) != nullptr; };
    if (leads("tocoda") && (letters.empty() || letters.find("coda") != std::string::npos)) // Some show only a sign.
        return CJumpChunk::ToCoda;
    if (leads("fine") && letters.compare(0, 3, "fin") == 0)
        return CJumpChunk::Fine;
    if (!letters.empty() && (leads("dacapo") || leads("dalsegno")))
        return NameWayBack(QString::fromStdString(letters), leads("dacapo"));
    return CJumpChunk::None;
}

/// Returns None for other words.
CJumpChunk::Kind FindUsualJump(std::string letters)
{
    constexpr std::pair<std::string_view, std::string_view> Abbreviations[] = {{"dacapo", "dc"}, {"dalsegno", "ds"}};
    for (const auto& [words, abbreviation] : Abbreviations) {
        if (letters.compare(0, words.size(), words) == 0)
            letters.replace(0, words.size(), abbreviation);
    }
    const auto* jump = std::find_if(std::begin(JumpWords), std::end(JumpWords),
                                    [&](const Name& row) { return LettersOf(row.name) == letters; });
    return jump == std::end(JumpWords) ? CJumpChunk::None : static_cast<CJumpChunk::Kind>(jump->code);
}

/// Words such as "Da Capo al Fine" also come in parts, and with the sign itself in place of its name.
FoundJump FindJump(const CVXXmlElement& direction)
{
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
    const std::string letters = LettersOf(phrase);
    if (const CJumpChunk::Kind usual = FindUsualJump(letters))
        return {usual};
    if (const CJumpChunk::Kind wayBack = FindWayBack(QString::fromStdString(phrase)))
        return {wayBack, sign == CJumpChunk::None};
    if (const CJumpChunk::Kind sounding = FindSoundingJump(direction, letters))
        return {sounding};
    return {static_cast<CJumpChunk::Kind>(sign != CJumpChunk::None ? sign : CodeOf(JumpSigns, letters))};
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

} // namespace

void MusicXMLImporter::ReadDirection(const CVXXmlElement& element, Time time)
{
    const auto [jump, hasOwnWords] = FindJump(element);
    const CVXXmlElement* sound = element.FindChild("sound");
    if (hasOwnWords && sound == nullptr && current.earlyWayBack == nullptr && GoesBackSoon(*measure.element)) {
        current.earlyWayBack = &element;
        return;
    }
    CMeasure& target = GetMeasure(ReadStaffIndex(element.GetChildText("staff")));
    const int heard = sound == nullptr ? 0 : ReadTempo(sound->GetAttribute("tempo")).value_or(0);
    const auto printed = printedTempos.find(heard);
    const int tempo = printed == printedTempos.end() ? heard : printed->second;
    if (tempo != 0 && IsStepOfPlayedTempo(element))
        return ReadSilentTempo(tempo, target, time);

    const std::string_view placement = element.GetAttribute("placement");
    directionBelow = placement.empty() ? std::nullopt : std::optional(placement == "below");
    Direction direction = {element, time, {&target, measure.grid.GetPosition(time) - 1}, jump, hasOwnWords, tempo};
    ReadTempoAndWords(direction);
    ReadOtherSigns(direction);
    directionBelow.reset();
    if (jump != CJumpChunk::None)
        WriteJump(jump, time, hasOwnWords);
}

void MusicXMLImporter::ReadTempoAndWords(Direction& direction)
{
    bool showsTempo = ReadMetronomes(direction);
    const std::string words = FindWords(direction);
    showsTempo |= !words.empty() && WriteWords(direction, words);
    if (showsTempo)
        NoteShownTempo(direction);
    else if (direction.tempo != 0)
        ReadSilentTempo(direction.tempo, *direction.place.measure, direction.time);
}

void MusicXMLImporter::NoteShownTempo(const Direction& direction)
{
    opensWithTempo |= OpensPiece(direction.time);
    shownTempos.emplace(measure.bar->GetIndex(), direction.time, direction.tempo);
}

/// Returns whether there is any. The last one tells the tempo.
bool MusicXMLImporter::ReadMetronomes(Direction& direction)
{
    bool isShown = false;
    const bool isAmongWords = HasMetronomeAmongWords(direction.element);
    for (const CVXXmlElement& type : direction.element) {
        const CVXXmlElement* metronome = type.name == "direction-type" ? type.FindChild("metronome") : nullptr;
        if (metronome == nullptr || metronome->FindChild("per-minute") == nullptr)
            continue;
        // Among words the figure may be one of them, as in "(\u2669 = ca. 108)".
        const CVXXmlElement* next = type.nextSibling;
        const std::string_view own = metronome->GetChildText("per-minute");
        const std::string_view figure = !IsBlank(own) || next == nullptr ? own : next->GetChildText("words");
        if (IsBlank(figure) && direction.tempo == 0)
            continue;
        const int heard = direction.tempo;
        direction.tempo =
            ReadMetronome(*metronome, figure, isAmongWords ? std::nullopt : std::optional(direction.place), heard);
        if (heard != 0 && heard != direction.tempo)
            printedTempos[heard] = direction.tempo;
        isShown = true;
    }
    return isShown;
}

/// Returns those that no other sign of the direction stands for. A dynamic before them is written.
std::string MusicXMLImporter::FindWords(const Direction& direction)
{
    std::string words = CollectWords(direction.element);
    std::string dynamic = TakeDynamic(words);
    if (dynamic.empty())
        dynamic = TakeDynamicBesideTempo(words);
    if (!dynamic.empty() && !HasDynamicAt(direction.place, CodeOf(Dynamics, dynamic)) &&
        !WriteDynamic(dynamic, direction.place))
        words.insert(0, dynamic + ' ');
    const bool namesJump = direction.jump != CJumpChunk::None &&
                           (!direction.hasOwnWords || measure.bar->GetEndBarline()->HasJump(direction.jump));
    // Where no note begins, the word of a tempo would count from one nearby.
    const bool isLost = direction.time != 0 && IsTempoNumber(words, direction.tempo) &&
                        !HasNoteAt(direction.place.measure->GetStaff(), direction.time);
    return namesJump || isLost ? "" : words;
}

/// Returns whether they have become a tempo.
bool MusicXMLImporter::WriteWords(const Direction& direction, const std::string& words)
{
    if (direction.hasOwnWords) { // They end at the barline from which the music goes back.
        ReadText(direction.element, words, {direction.place.measure, MeasureWidth - 1});
        return false;
    }
    if (StandsOverLaterPiece(direction)) {
        ReadHeadingOfPiece(direction, words);
        return false;
    }
    if (BeginCrescendoWord(words, direction.place) || BeginTempoChange(words, direction))
        return false;
    CTempoSymbolChunk* tempo = ReadWords(direction.element, words, direction.place, direction.tempo != 0);
    if (tempo == nullptr)
        return false;
    if (direction.tempo != 0)
        SetTempo(*tempo, direction.tempo);
    tempo->SetHidden(IsTempoNumber(words, direction.tempo));
    symbolsBelow[tempo] = directionBelow.value_or(false);
    return true;
}

void MusicXMLImporter::ReadOtherSigns(const Direction& direction)
{
    const auto& [element, time, place, jump, hasOwnWords, tempo] = direction;
    for (const CVXXmlElement& type : element) {
        if (type.name != "direction-type")
            continue;
        for (const CVXXmlElement& child : type) {
            if (child.name == "wedge")
                ReadWedge(child, *place.measure, time);
            else if (child.name == "dashes")
                ReadDashes(child, *place.measure, time);
            else if (child.name == "dynamics")
                ReadDynamics(child, place, &direction);
            else if (child.name == "rehearsal")
                ReadRehearsal(child, place);
            else if (child.name == "pedal" && child.firstAttribute != nullptr)
                ReadPedal(child, *place.measure, time);
        }
    }
    if (HasDynamicAt(place)) // as words or as a sign
        EndCrescendoWords(*place.measure, time);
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

/// Some files say the tempo again in later bars. Without a sign there, such bars are to follow whoever plays slower.
void MusicXMLImporter::DropRepeatedTempos()
{
    std::map<Moment, int> others; // 0 where only a word tells it
    for (const auto& [bar, time, tempo] : shownTempos)
        others[{bar, time}] = std::max(others[{bar, time}], tempo);
    for (const TempoChange& change : tempoChanges)
        others[change.start] = 0;
    std::pair<Moment, int> former = {{0, 0}, score.GetDefaultQuarterTempo()};
    for (auto silent = silentTempos.begin(); silent != silentTempos.end();) {
        const auto& [bar, time, tempo] = silent->first;
        const Moment now(bar, time);
        const auto next = others.upper_bound(now);
        if (next != others.begin() && std::prev(next)->first >= former.first)
            former = *std::prev(next);
        const bool isRepeated = former.second == tempo;
        former = {now, tempo};
        silent = isRepeated ? silentTempos.erase(silent) : std::next(silent);
    }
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

// Dynamics and tempos

/// A mark such as "fz" or "p dolce" may come in pieces. It may also be a "cresc.", and other words are no dynamics at
/// all. Those of a note have no direction.
void MusicXMLImporter::ReadDynamics(const CVXXmlElement& element, MeasurePosition place, const Direction* direction)
{
    std::string pieces;
    for (const CVXXmlElement& child : element)
        pieces += child.name == "other-dynamics" ? child.text : child.name;
    std::string text = OnOneLine(pieces);
    if (const std::string dynamic = direction == nullptr ? "" : TakeDynamicBesideTempo(text); !dynamic.empty()) {
        WriteDynamic(dynamic, place);
        if (WriteWords(*direction, text))
            NoteShownTempo(*direction);
        return;
    }
    if (!WriteDynamic(text, place) && !text.empty() && !BeginCrescendoWord(text, place))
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

} // namespace vx
