/*
 * Builds a chord symbol from a MusicXML harmony element, spells its name as the file prints it,
 * and settles what the symbols of a part show. Root, bass, kind, degrees and frame are gathered in
 * one CGuitarChunkData, which goes into the symbol as a whole. The printed suffix comes from the
 * same element in a separate step, and replaces the spelling only if it passes a comparison with
 * the harmony read before. The choice between names and diagrams comes last, because it depends on
 * whether at least one symbol of the part has a diagram.
 */
#include "IO/MusicXML_Import/HarmonyReader.h"

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/NoteReader.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chords/ChordDiagrams.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/DocumentSettings.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vx::musicxml {

namespace {

// ReadFrame stores one row more than there are frets in four bits, and 14 + 1 = 15 is the most
// they hold.
constexpr int MostFrets = 14;
constexpr int HighestFirstFret = 15;
constexpr const char* Digits = "0123456789";

// The parts of a chord name as SetChordName takes them. These are only views, so the text behind
// them must outlive the struct.
struct Kind
{
    std::string_view quality;
    std::string_view extension;
    std::string_view additions = {};
};

/// Those that the score writes otherwise, so the export never names them.
constexpr std::pair<std::string_view, Kind> OtherKinds[] = {
    {"augmented-ninth", {"aug", "9"}}, // Nobody has defined it, but some programs write it.
    {"half-diminished", {"min", "7", "(b5)"}},
    {"major-minor", {"min", "", "(maj7)"}},
    {"suspended-second", {"", "", "sus2"}},
    {"suspended-fourth", {"", "", "sus4"}},
    {"Neapolitan", {"", "", "N"}},
    {"Italian", {"", "", "It"}},
    {"French", {"", "", "Fr"}},
    {"German", {"", "", "Ge"}},
    {"pedal", {"", "", "ped"}},
    {"power", {"", "", "5"}},
    {"Tristan", {"", "", "Tristan"}},
};

/// Returns the root or the bass; 0 when there is none.
uint8_t ReadChordNote(const CVXXmlElement& harmony, const std::string& name)
{
    const CVXXmlElement* note = harmony.FindChild(name);
    const std::string_view letter = note == nullptr ? "" : note->GetChildText(name + "-step");
    // The size counts, too: an empty text would be found at position 0 and pass for the first
    // step. This also returns before a missing note is dereferenced below.
    if (letter.size() != 1 || StepLetters.find(letter) == std::string_view::npos)
        return 0;
    const std::string_view alter = note->GetChildText(name + "-alter");
    const uint8_t sign = alter == "1" ? CGuitarChunkData::Sharp : alter == "-1" ? CGuitarChunkData::Flat : 0;
    // The position is counted from 1, so that 0 stays free for "no note".
    return static_cast<uint8_t>((StepLetters.find(letter) + 1) | sign);
}

std::optional<Kind> ReadKind(const CVXXmlElement& harmony)
{
    const std::string_view name = harmony.GetChildText("kind");
    if (const auto kind = FindChordKind(name))
        return Kind{NormalizeChordKind(kind->first, true), kind->second};
    for (const auto& [other, kind] : OtherKinds) {
        if (other == name)
            return kind;
    }
    return std::nullopt;
}

/// Returns "#11", "b9" or "add9"; nothing for a degree that is not shown.
std::string ReadDegree(const CVXXmlElement& degree)
{
    const std::optional<int> value = ReadNumber(degree.GetChildText("degree-value"), 1, INT32_MAX);
    const CVXXmlElement* alter = degree.FindChild("degree-alter");
    const std::string_view type = degree.GetChildText("degree-type");
    if (!value || alter == nullptr || alter->text.empty() || type.empty())
        return {};
    // An alteration that can't be read counts as 0, so an added degree still becomes "add9".
    const int64_t semitones = ReadNumber(alter->text).value_or(0);
    // The export writes a suspension as a third that is altered and not shown.
    if (degree.GetAttribute("print-object") == "no")
        return *value == 3 && type == "alter" && semitones != 0 ? (semitones > 0 ? "sus4" : "sus2") : "";
    if (semitones == 0)
        return type == "add" ? "add" + std::to_string(*value) : "";
    const bool plusMinus = alter->GetAttribute("plus-minus") == "yes";
    // Only the direction of the alteration shows, not its size: -1 on a 5 gives "b5", or "-5" with
    // plus-minus.
    return (semitones > 0 ? (plusMinus ? "+" : "#") : (plusMinus ? "-" : "b")) + std::to_string(*value);
}

/// Leaves out the tones that a chord of this number has anyway: a "9sus" also has a seventh.
std::string ReadDegrees(const CVXXmlElement& harmony, int64_t number = 0)
{
    // With number 9, an unaltered added 7 is left out and an added 11 stays. The default of 0
    // keeps all degrees that have a positive value.
    const auto isAnyway = [&](const CVXXmlElement& degree) {
        return degree.GetChildText("degree-type") == "add" && degree.GetChildText("degree-alter") == "0" &&
               ReadNumber(degree.GetChildText("degree-value")).value_or(INT32_MAX) <= number;
    };
    std::string degrees;
    for (const CVXXmlElement& child : harmony) {
        if (child.name == "degree" && !isAnyway(child))
            degrees += ReadDegree(child);
    }
    // The kind is dereferenced without a check, so the harmony must have one. The parentheses
    // enclose all degrees together, as in "(b5#9)".
    const bool inParentheses = harmony.FindChild("kind")->GetAttribute("parentheses-degrees") == "yes";
    return inParentheses && !degrees.empty() ? "(" + degrees + ")" : degrees;
}

/// Returns the number behind the quality of a chord. Where no kind has it, as in "aug9", the export adds its tone,
/// which isn't shown by itself.
std::string ReadExtension(const CVXXmlElement& harmony, const Kind& kind)
{
    // The first hidden tone that is added unaltered takes precedence over the extension of the
    // kind. ReadDegree returns nothing for it, so the number doesn't appear twice.
    for (const CVXXmlElement& child : harmony) {
        if (child.name == "degree" && child.GetAttribute("print-object") == "no" &&
            child.GetChildText("degree-type") == "add" && child.GetChildText("degree-alter") == "0")
            return std::string(child.GetChildText("degree-value"));
    }
    return std::string(kind.extension);
}

/// Returns false for a note that lies outside the diagram.
bool ReadFrameNote(const CVXXmlElement& note, CGuitarChunkData& chord)
{
    const int stringCount = static_cast<int>(chord.GetStringCount());
    const std::optional<int> number = ReadNumber(note.GetChildText("string"), 1, stringCount);
    const std::optional<int> fret = ReadNumber(note.GetChildText("fret"), 0, UINT8_MAX);
    if (!number || !fret)
        return false;
    // Row 0 is for open strings, and row 1 is the first fret of the diagram. With first fret 5,
    // fret 7 lands in row 3; a first fret of 0 counts as 1.
    const int row = *fret == 0 ? 0 : *fret + 1 - std::max(chord.GetFirstFret(), 1);
    if (row < 0 || row >= chord.GetRowCount())
        return false;
    // MusicXML counts strings from the highest, which is 1. Of six strings, number 6 becomes index
    // 0 and number 1 becomes index 5.
    const auto string = static_cast<size_t>(stringCount - *number);
    chord.SetStringFret(string, row, CGuitarChunkData::Finger);

    const CVXXmlElement* barre = note.FindChild("barre");
    const std::string_view type = barre == nullptr ? "" : barre->GetAttribute("type");
    if (type == "start")
        chord.SetBarre(string, row);
    // A barre ends at the nearest string of lower index that has one, so its start must have been
    // read before. A stop without a start changes nothing.
    for (size_t first = string; type == "stop" && first-- > 0;) {
        if (chord.GetBarre(first)) {
            chord.SetBarreEnd(first, string);
            break;
        }
    }
    return true;
}

void ReadFrame(const CVXXmlElement& frame, CGuitarChunkData& chord)
{
    const std::optional<int> strings = ReadNumber(frame.GetChildText("frame-strings"), 1, MostStrings);
    const std::optional<int> frets = ReadNumber(frame.GetChildText("frame-frets"), 1, MostFrets);
    if (!strings || !frets)
        return;
    // The strings are in the upper four bits and the rows in the lower: 6 strings and 4 frets give
    // 6 * 16 + 5 = 101. This and the first fret must be set before the notes, which are checked
    // against them.
    chord.stringsAndRows = static_cast<uint8_t>(*strings << 4 | (*frets + 1));
    chord.firstFret =
        static_cast<uint8_t>(ReadNumber(frame.GetChildText("first-fret"), 0, HighestFirstFret).value_or(0));

    // The first note that doesn't fit ends the reading of notes; those before it stay. Strings
    // without a mark become muted only if there are notes and all of them fit, as otherwise a
    // missing mark may belong to a note that was not read.
    bool isWhole = frame.FindChild("frame-note") != nullptr;
    for (const CVXXmlElement& child : frame)
        isWhole = isWhole && (child.name != "frame-note" || ReadFrameNote(child, chord));
    chord.NormalizeBarres();
    for (size_t string = 0; isWhole && string < chord.GetStringCount(); ++string) {
        if (chord.GetStringFret(string).mark == CGuitarChunkData::NoMark)
            chord.SetStringFret(string, 0, CGuitarChunkData::Muted);
    }
}

/// See CGuitarChordChunk::GetAppearance.
int32_t ReadAppearance(const CVXXmlElement& harmony)
{
    const std::string_view printsName = harmony.GetAttribute("print-object");
    const std::string_view printsFrame = harmony.GetAttribute("print-frame");
    if (printsFrame == "no")
        return 1 + setting::ChordNameOnly;
    // 0 is the result without a choice; the others are values of the setting plus 1, so that they
    // differ from it.
    if (harmony.FindChild("frame") == nullptr || printsFrame.empty() || printsName == "no")
        return 0;
    return 1 + (printsName == "yes" ? setting::ChordNameAndFretboard : setting::FretboardOnly);
}

} // namespace

std::unique_ptr<CGuitarChordChunk> ReadHarmony(const CVXXmlElement& harmony, int32_t id)
{
    const uint8_t root = ReadChordNote(harmony, "root");
    const std::optional<Kind> kind = ReadKind(harmony);
    if (root == 0 || !kind)
        return nullptr;

    // Cleared first, as there may be no frame, or one that ReadFrame gives up.
    // ChooseChordAppearance takes a string count above 0 for a diagram.
    CGuitarChunkData chord;
    chord.ClearDiagram();
    chord.SetChordName(root, ReadChordNote(harmony, "bass"), std::string(kind->quality).c_str(),
                       ReadExtension(harmony, *kind).c_str(),
                       (std::string(kind->additions) + ReadDegrees(harmony)).c_str());
    if (const CVXXmlElement* frame = harmony.FindChild("frame"))
        ReadFrame(*frame, chord);

    auto symbol = std::make_unique<CGuitarChordChunk>(id);
    symbol->SetChord(chord, ReadAppearance(harmony));
    symbol->SetHidden(harmony.GetAttribute("print-object") == "no");
    return symbol;
}

std::string ReadPrintedSuffix(const CVXXmlElement& harmony)
{
    const CVXXmlElement& element = *harmony.FindChild("kind");
    std::string suffix(element.GetAttribute("text"));
    // "M7" is easily taken for "m7".
    const std::optional<Kind> kind = element.FindAttribute("text") == nullptr ? ReadKind(harmony) : std::nullopt;
    // Without a text attribute only a major quality is spelled out, such as "maj" and "7" as
    // "maj7". For other kinds the suffix stays empty, and then no degrees are added either.
    if (kind && kind->quality == "maj")
        suffix = std::string(kind->quality).append(kind->extension);
    // Limited to the size, since substr throws for a position beyond the end.
    const size_t digits = std::min(suffix.find_first_of(Digits), suffix.size());
    const std::string degrees =
        suffix.empty() ? "" : ReadDegrees(harmony, ReadNumber(suffix.substr(digits)).value_or(0));
    // Some programs have the degrees in that text already, also as in "m69", and all have a suspension there.
    const std::string number = degrees.substr(degrees.find("add") == 0 ? 3 : 0);
    // For "m69" with "add9", the "9" is found and the suffix stays; "m7" with "b5" becomes "m7b5".
    // If the degrees begin with "sus4", the text to find is empty, which is always found.
    const bool hasDegrees = suffix.find(number.substr(0, number.find("sus4"))) != std::string::npos;
    return hasDegrees ? suffix : suffix + degrees;
}

void SpellAsPrinted(CGuitarChordChunk& symbol, const std::string& suffix, bool longKinds)
{
    // The quality ends where the first of these begins; npos is the largest value, so min passes
    // over what isn't there. "m7b5" is split into "m", "7" and "b5".
    const size_t quality = std::min({suffix.find_first_of(Digits), suffix.find("sus"), suffix.find("add"),
                                     suffix.find_first_of("(#b"), suffix.size()});
    size_t number = std::min(suffix.find_first_not_of(Digits, quality), suffix.size());
    if (suffix.compare(number, std::string::npos, "+") == 0) // "7+"
        number = suffix.size();
    // Here "m69" becomes "m", "6" and "9", where the digits would otherwise stay together as one
    // extension.
    if (suffix.compare(quality, std::string::npos, "69") == 0) // two numbers
        number = quality + 1;
    // The document writes "m" or "min" for all chords. Where the file doesn't, the number has these letters, too.
    const bool isUsual = NormalizeChordKind(suffix.substr(0, quality), longKinds) == suffix.substr(0, quality);
    const size_t kind = isUsual ? quality : 0;

    const CGuitarChunkData& chord = symbol.GetChord();
    CGuitarChunkData spelled = chord;
    // The bass is left out until the names are compared, because the suffix doesn't contain it.
    // The name must be exactly that of the bare root plus the suffix, or the symbol keeps its
    // spelling.
    spelled.SetChordName(chord.root, 0, suffix.substr(0, kind).c_str(), suffix.substr(kind, number - kind).c_str(),
                         suffix.substr(number).c_str());
    CGuitarChunkData root;
    root.SetChordName(chord.root, 0, "", "", "");
    const bool isWhole = spelled.BuildChordName(longKinds) == root.BuildChordName(longKinds) + suffix.c_str();
    spelled.bass = chord.bass;

    const HarmonyDescription before = DescribeChordAsHarmony(chord, longKinds);
    const HarmonyDescription after = DescribeChordAsHarmony(spelled, longKinds);
    // A suspended chord needs only "sus" in the suffix. For others the kind must be the same, and
    // also the number of degrees, though not the degrees themselves.
    const bool isSuspended = before.kind.find("suspended") == 0 && suffix.find("sus") != std::string::npos;
    if (isWhole && (isSuspended || (before.kind == after.kind && before.degrees.size() == after.degrees.size())))
        symbol.SetChord(spelled, symbol.GetAppearance());
}

void ChooseChordAppearance(CPart& part)
{
    // Collected first and changed later, since a diagram in the last measure also decides about
    // the chords before it.
    std::vector<CGuitarChordChunk*> named;
    bool anyDiagram = false;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                auto* symbol = dynamic_cast<CGuitarChordChunk*>(chunk.get());
                if (symbol != nullptr && symbol->GetChord().GetStringCount() > 0)
                    anyDiagram = true;
                else if (symbol != nullptr)
                    named.push_back(symbol);
            }
        }
    }
    if (named.empty())
        return;
    // Made only when no symbol has a diagram, as only then are diagrams taken from the library.
    std::optional<ChordDiagrams> diagrams;
    if (!anyDiagram) {
        part.GetScore()->GetDocument().SetPageInt(setting::ChordAppearance, setting::ChordNameOnly);
        diagrams.emplace();
    }
    for (CGuitarChordChunk* symbol : named) {
        CGuitarChunkData chord = symbol->GetChord();
        if (diagrams)
            diagrams->Take(chord, chord);
        // Beside diagrams, each of these is set to its name alone. Otherwise it keeps its own
        // appearance, and the setting of the document was changed above.
        symbol->SetChord(chord, anyDiagram ? 1 + setting::ChordNameOnly : symbol->GetAppearance());
    }
}

} // namespace vx::musicxml
