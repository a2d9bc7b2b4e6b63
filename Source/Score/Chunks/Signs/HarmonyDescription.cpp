/*
 * Translates the texts of a guitar chord into a harmony made of a root, a bass, a named kind and a
 * list of degrees that differ from it. ReadChordKind first brings the many spellings to a quality
 * and an extension, which select a row of a fixed table. That row gives the name and the intervals
 * against which each parsed alteration is then judged, as a change to a degree the chord has or as
 * an addition. The same table also serves the way back, from the name of a harmony to a kind.
 */
#include "Score/Chunks/Signs/HarmonyDescription.h"

#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <algorithm>
#include <regex>
#include <string_view>

namespace vx {

namespace {

/// What the kind and the extension of a chord say together.
struct ChordKind
{
    std::string_view quality; ///< As NormalizeChordKind writes it in short.
    std::string_view extension;
    const char* name;
    int third;           ///< In semitones above the root.
    int seventh;         ///< In semitones; 0 for none.
    // With 9 the chord has degrees 1, 3, 5, 7 and 9.
    int highestDegree;   ///< It has all odd degrees up to this one.
    int addedDegree = 0; ///< Where no name covers the extension.
};

// Every quality appears with the same six extensions, and FindKind relies on this when it
// dereferences its result: a new quality or extension needs all its combinations. Where a name
// repeats, the first row is the one that FindChordKind returns.
constexpr ChordKind ChordKinds[] = {
    {"", "", "major", 4, 0, 5},
    {"", "6", "major-sixth", 4, 0, 5},
    {"", "7", "dominant", 4, 10, 7},
    {"", "9", "dominant-ninth", 4, 10, 9},
    {"", "11", "dominant-11th", 4, 10, 11},
    {"", "13", "dominant-13th", 4, 10, 13},
    {"M", "", "major", 4, 0, 5},
    {"M", "6", "major-sixth", 4, 0, 5},
    {"M", "7", "major-seventh", 4, 11, 7},
    {"M", "9", "major-ninth", 4, 11, 9},
    {"M", "11", "major-11th", 4, 11, 11},
    {"M", "13", "major-13th", 4, 11, 13},
    {"m", "", "minor", 3, 0, 5},
    {"m", "6", "minor-sixth", 3, 0, 5},
    {"m", "7", "minor-seventh", 3, 10, 7},
    {"m", "9", "minor-ninth", 3, 10, 9},
    {"m", "11", "minor-11th", 3, 10, 11},
    {"m", "13", "minor-13th", 3, 10, 13},
    {"dim", "", "diminished", 3, 0, 5},
    {"dim", "6", "diminished", 3, 0, 5, 6},
    {"dim", "7", "diminished-seventh", 3, 9, 7},
    {"dim", "9", "diminished-seventh", 3, 9, 7, 9},
    {"dim", "11", "diminished-seventh", 3, 9, 7, 11},
    {"dim", "13", "diminished-seventh", 3, 9, 7, 13},
    {"aug", "", "augmented", 4, 0, 5},
    {"aug", "6", "augmented", 4, 0, 5, 6},
    {"aug", "7", "augmented-seventh", 4, 10, 7},
    {"aug", "9", "augmented-seventh", 4, 10, 7, 9},
    {"aug", "11", "augmented-seventh", 4, 10, 7, 11},
    {"aug", "13", "augmented-seventh", 4, 10, 7, 13},
};

/// Other ways to write a quality. Those that begin like another one come first.
constexpr std::pair<std::string_view, std::string_view> OtherQualities[] = {
    {"maj", "M"}, {"Maj", "M"}, {"MAJ", "M"}, {"ma", "M"}, {"Ma", "M"}, {"min", "m"}, {"Min", "m"}, {"MIN", "m"},
    {"mi", "m"},  {"Mi", "m"},  {"M", "M"},   {"m", "m"},  {"-", "m"},  {"+", "aug"}, {"o", "dim"},
};

const ChordKind* FindExactKind(std::string_view quality, std::string_view extension)
{
    const auto* const found = std::find_if(std::begin(ChordKinds), std::end(ChordKinds), [&](const ChordKind& kind) {
        return kind.quality == quality && kind.extension == extension;
    });
    return found == std::end(ChordKinds) ? nullptr : found;
}

/// A text that is not in the table counts as empty.
const ChordKind& FindKind(std::string_view quality, std::string_view extension)
{
    const auto isKnown = [](std::string_view text, std::string_view ChordKind::*column) {
        return std::any_of(std::begin(ChordKinds), std::end(ChordKinds),
                           [&](const ChordKind& kind) { return kind.*column == text; });
    };
    // The two texts are checked separately, so an unknown kind still keeps its extension: "sus"
    // with "7" is treated as a dominant chord.
    return *FindExactKind(isKnown(quality, &ChordKind::quality) ? quality : "",
                          isKnown(extension, &ChordKind::extension) ? extension : "");
}

HarmonyDescription::Note DescribeNote(uint8_t note)
{
    constexpr std::string_view Letters = "CDEFGAB";
    const size_t letter = note & CGuitarChunkData::LetterBits;
    // A sharp gives 1, a flat -1, and both together cancel out.
    const int alter = ((note & CGuitarChunkData::Sharp) != 0) - ((note & CGuitarChunkData::Flat) != 0);
    return {std::string(letter == 0 ? "" : Letters.substr((letter - 1) % Letters.size(), 1)), alter};
}

/// One of those that the alteration of a chord may be made of
struct Alteration
{
    std::string sign;
    int degree; ///< 0 when no number is written.
};

/// Empty where a parenthesis is missing.
std::vector<Alteration> ParseAlterations(std::string_view text)
{
    if (std::count(text.begin(), text.end(), '(') != std::count(text.begin(), text.end(), ')'))
        return {};
    // The first alternative that fits is taken, so the longer numbers come first.
    static const std::regex pattern(R"((add|#|b|\+|-|/|maj|sus)(11|13|2|4|5|7|9|))");
    std::vector<Alteration> alterations;
    for (std::cregex_iterator match(text.data(), text.data() + text.size(), pattern), end; match != end; ++match)
        alterations.push_back({match->str(1), match->length(2) == 0 ? 0 : std::stoi(match->str(2))});
    return alterations;
}

// Decides between altering and adding: a ninth chord has a 5, so "b5" alters it, but has no 11, so
// "#11" is added.
bool HasDegree(const ChordKind& kind, int degree) { return degree % 2 == 1 && degree <= kind.highestDegree; }

/// The third gives way to the second or the fourth. The kind's text shows that, so the degree is not printed.
void Suspend(HarmonyDescription& harmony, const ChordKind& kind, int degree)
{
    if (degree != 0 && degree != 2 && degree != 4)
        return;
    harmony.kindText += "sus" + (degree == 0 ? "" : std::to_string(degree));
    if (harmony.kind == "major") { // readers that know no degrees would play a major chord
        harmony.kind = degree == 2 ? "suspended-second" : "suspended-fourth";
        return;
    }
    // The shift runs from the chord's own third to the second (2 semitones) or the fourth (5). A
    // minor chord with "sus4" gets 5 - 3 = 2, a dominant one with "sus2" gets 2 - 4 = -2. Without
    // a number the fourth is meant.
    harmony.degrees.push_back({"alter", 3, (degree == 2 ? 2 : 5) - kind.third, false, false});
}

void MakeSeventhMajor(HarmonyDescription& harmony, const ChordKind& kind)
{
    constexpr int MajorSeventh = 11;
    // A minor seventh chord needs 11 - 10 = 1, a diminished one 11 - 9 = 2.
    if (kind.seventh != 0)
        harmony.degrees.push_back({"alter", 7, MajorSeventh - kind.seventh});
    else
        harmony.degrees.push_back({"add", 7, 1}); // An added tone counts from that of the dominant chord.
}

void AddAlteration(HarmonyDescription& harmony, const ChordKind& kind, const Alteration& alteration)
{
    const auto& [sign, degree] = alteration;
    if (sign == "sus") {
        Suspend(harmony, kind, degree);
    }
    else if (sign == "maj") {
        if (degree == 7)
            MakeSeventhMajor(harmony, kind);
    }
    else if (sign == "add" || sign == "/") {
        // A degree that the chord already has is not added again, so "add9" changes nothing in a
        // ninth chord.
        if (degree != 0 && !HasDegree(kind, degree))
            harmony.degrees.push_back({"add", degree});
    }
    else if (degree != 0) {
        // On a dominant chord "#5" alters the fifth by 1, while "b9" adds a ninth lowered by 1.
        harmony.degrees.push_back({HasDegree(kind, degree) ? "alter" : "add", degree,
                                   sign == "#" || sign == "+" ? 1 : -1, sign == "+" || sign == "-"});
    }
}

} // namespace

// Tries the stored split first, then joins both texts and splits them anew. What still isn't
// recognised comes back with just its kind normalized, so callers must be ready for pairs outside
// the table.
std::pair<std::string, std::string> ReadChordKind(std::string_view kind, std::string_view extension)
{
    const std::pair<std::string, std::string> stored(NormalizeChordKind(kind, false), extension);
    if (FindExactKind(stored.first, stored.second) != nullptr)
        return stored;
    const std::string text = std::string(kind) + std::string(extension);
    // A plus at the end means augmented: "7+" becomes "aug" with "7". A lone "+" is left to the
    // list below.
    if (text.size() > 1 && text.back() == '+' && FindExactKind("aug", text.substr(0, text.size() - 1)) != nullptr)
        return {"aug", text.substr(0, text.size() - 1)};
    for (const auto& [written, quality] : OtherQualities) {
        // The rest must be a known extension as well. That makes "maj7" an "M" with "7", and keeps
        // "m" from claiming it with "aj7" left over.
        if (text.compare(0, written.size(), written) == 0 &&
            FindExactKind(quality, text.substr(written.size())) != nullptr)
            return {std::string(quality), text.substr(written.size())};
    }
    return stored;
}

std::optional<std::pair<std::string_view, std::string_view>> FindChordKind(std::string_view nameOfHarmony)
{
    for (const ChordKind& kind : ChordKinds) {
        // "major" therefore yields two empty texts. The views point to literals of the table and
        // stay valid.
        if (kind.name == nameOfHarmony)
            return std::pair(kind.quality, kind.extension);
    }
    return std::nullopt;
}

// The whole text has to match, and a number, a parenthesis, "sus" or the like must follow the
// letter and quality. So "Dm7/G" counts as a chord, but "A" and "Am", which may be plain words, do
// not.
bool NamesChord(const std::string& words)
{
    static const std::regex chord(
        "[A-G][#b]?(m|min|M|[Mm]aj|dim|aug)?([0-9(]|\u00B2|sus|add)([0-9]|sus|add|[-+#b()])*(/[A-G][#b]?)?");
    return words == "N.C." || std::regex_match(words, chord);
}

HarmonyDescription DescribeChordAsHarmony(const CGuitarChunkData& chord, bool longKinds)
{
    const auto [quality, extension] = ReadChordKind(chord.kind, chord.extension);
    const ChordKind& kind = FindKind(quality, extension);
    HarmonyDescription harmony;
    harmony.root = DescribeNote(chord.root);
    harmony.bass = DescribeNote(chord.bass);
    harmony.kind = kind.name;
    // Built from the stored texts and not from the parsed pair, so the user's spelling survives
    // apart from the long or short kind.
    harmony.kindText = std::string(NormalizeChordKind(chord.kind, longKinds)) + chord.extension;
    if (kind.addedDegree != 0)
        harmony.degrees.push_back({"add", kind.addedDegree, 0, false, false});
    harmony.parentheses = std::string_view(chord.alteration).find('(') != std::string_view::npos;
    // A bare "9" has no sign, so ParseAlterations would find nothing in it; a sixth chord with a
    // ninth is handled here instead.
    if (extension == "6" && std::string_view(chord.alteration) == "9") {
        harmony.kindText += "9";
        harmony.degrees.push_back({"add", 9});
    }
    // The kind and its text must be set by now, because a "sus" appends to the text and may
    // replace the kind.
    for (const Alteration& alteration : ParseAlterations(chord.alteration))
        AddAlteration(harmony, kind, alteration);
    return harmony;
}

} // namespace vx
