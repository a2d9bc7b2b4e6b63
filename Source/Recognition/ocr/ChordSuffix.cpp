#include "Recognition/ocr/ChordSuffix.h"

#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr double MostCostPerLetter = 0.2,
                 MostCost = 0.9; // no letter or figure may be lost: without it, the chord would be another one

/// The usual names behind the root and its sign, against which misread ones are held.
constexpr std::string_view UsualSuffixes[] = {
    "",       "m",       "maj",   "dim",   "aug",   "sus",   "sus2",  "sus4",  "5",
    "6",      "7",       "9",     "11",    "13",    "m6",    "m7",    "m9",    "m11",
    "m13",    "maj7",    "maj9",  "maj13", "dim7",  "7sus",  "7sus4", "9sus4", "13sus4",
    "add9",   "madd9",   "6/9",   "m6/9",  "7b5",   "7#5",   "7b9",   "7#9",   "7#11",
    "7b13",   "9#11",    "9b5",   "9#5",   "13b9",  "13#11", "m7b5",  "m9b5",  "7alt",
    "maj7#5", "maj7#11", "7b9b5", "7#9#5", "mmaj7", "mmaj9", "M7",    "M9",    "augmented-ninth9"};

/// MusicXML has no augmented ninth, but some files do, and programs print its name as they find it:
/// "Caugmented-ninth9".
constexpr std::pair<const char*, const char*> ChordQualities[] = {
    {"min", "m"},   {"mi", "m"},    {"maj", "M"}, {"Maj", "M"}, {"augmented-ninth", "aug"},
    {"aug", "aug"}, {"dim", "dim"}, {"ma", "M"},  {"Ma", "M"},  {"m", "m"},
    {"M", "M"},     {"o", "dim"},   {"+", "aug"},
};
constexpr const char* ChordExtensions[] = {"6", "7", "9", "11", "13"};
/// Either parenthesis may have been lost.
constexpr std::string_view BracketedAlterations[] = {"(6)", "(7)", "(9)", "(11)", "(13)", "(b7)", "(#7)"};
/// Many editions print these without parentheses. The chord library knows them with theirs.
constexpr std::string_view ClearAlterations[] = {"(b5)",  "(#5)",   "(b9)",    "(#9)",  "(#11)",
                                                 "(b13)", "(add9)", "(add13)", "(maj7)"};
/// No edition prints a sign without its figure: in "A7b" the 9 has been lost.
constexpr const char* PlainAlterations[] = {"-5", "+5", "#7", "-9", "+9", "+11", "sus2", "sus4", "sus", "alt"};
/// Several of them may stand beside each other.
constexpr std::string_view JoinedAlterations[] = {"b5", "#5", "b9", "#9", "#11", "b13", "add9", "sus2", "sus4", "sus"};
constexpr std::string_view MajorSigns[] = {"maj", "Maj", "ma", "Ma", "M"}; // behind a minor chord
constexpr const char* PlainTones[] = {"5", "2"};                           // right behind the root
constexpr size_t LongestAlteration = 9;

/// Takes the parts of a name from the front of a text, one after the other.
class ChordNameReader
{
public:
    explicit ChordNameReader(std::string_view text) : rest(text) {}

    bool Read(CGuitarChunkData& chord)
    {
        const uint8_t root = TakeNote();
        if (root == 0)
            return false;
        std::string quality = TakeQuality();
        std::string extension = TakeExtension(quality == "M");
        if (quality.empty() && !extension.empty() && TakeLastPlus())
            quality = "aug";
        std::string alteration = extension == "6" && (Take("/9") || Take("9")) ? "/9" : "";
        if (quality == "m" && alteration.empty() && TakeMajorSeventh(extension))
            alteration = "(maj7)";
        const bool hasParenthesis = GoesOnWithOneOf("(");
        if (alteration.empty())
            alteration = TakeSeveralAlterations();
        if (alteration.empty())
            alteration = TakeAlteration();
        if (alteration == "(b9)" && extension == "7" && Take("13"))
            extension = "13";
        if (quality.empty() && extension.empty() && alteration.empty())
            alteration = TakePlainTone();
        if (extension.empty() && quality.empty() && alteration == "(b9)" && !hasParenthesis) // it was a "69"
            return false;
        if (!extension.empty() && alteration == "(maj7)" && quality != "m") // "B9maj7" has lost its flat
            return false;
        if ((extension == "7" || quality == "M") &&
            (alteration == "#7" || alteration == "(#7)")) // another figure was misread
            return false;
        const uint8_t bass = Take("/") || TakeStrokeBeforeNote() ? TakeNote() : 0;
        chord.SetChordName(root, bass, quality.c_str(), extension.c_str(), alteration.c_str());
        return rest.empty();
    }

private:
    bool Take(std::string_view form)
    {
        if (rest.substr(0, form.size()) != form)
            return false;
        rest.remove_prefix(form.size());
        return true;
    }

    bool GoesOnWithOneOf(std::string_view characters) const
    {
        return !rest.empty() && characters.find(rest.front()) != characters.npos;
    }

    /// "D7+" is the same as "D+7", but in "D7+5" it raises the figure behind it.
    bool TakeLastPlus()
    {
        const bool isLast = rest == "+" || rest.substr(0, 2) == "+/";
        return isLast && Take("+");
    }

    /// A slash that has been read as a "1"
    bool TakeStrokeBeforeNote() { return rest.size() > 1 && IsChordRoot(rest[1]) && Take("1"); }

    /// 0 when another character stands there.
    uint8_t TakeNote()
    {
        if (rest.empty())
            return 0;
        const size_t letter = std::string_view("CDEFGAB").find(rest[0] == 'c' ? 'C' : rest[0]);
        if (letter == std::string_view::npos)
            return 0;
        rest.remove_prefix(1);
        const int sign = Take("#") ? CGuitarChunkData::Sharp : Take("b") ? CGuitarChunkData::Flat : 0;
        return uint8_t((letter + 1) | sign);
    }

    const char* TakeQuality()
    {
        const std::string_view all = rest;
        for (const auto& [read, quality] : ChordQualities) {
            const bool isShortMajor = std::string_view(read) == "ma" || std::string_view(read) == "Ma";
            if (Take(read) && (!isShortMajor || GoesOnWithOneOf("1679")))
                return quality;
            rest = all;
        }
        if (Take("-") && (rest.empty() || GoesOnWithOneOf("67/"))) // elsewhere it lowers what is behind it
            return "m";
        rest = all;
        return "";
    }

    /// Some editions print all figures up to the highest one, as in "9 13".
    const char* TakeExtension(bool isMajor)
    {
        for (const char* extension : ChordExtensions)
            if (Take(extension)) {
                const std::string_view taken(extension);
                if (taken == "7" && isMajor && Take("9"))
                    extension = "9";
                return (taken == "7" || taken == "9") && Take("13") ? "13" : extension;
            }
        return "";
    }

    /// That of a minor chord. Its figure may be a higher one.
    bool TakeMajorSeventh(std::string& extension)
    {
        const std::string_view all = rest;
        Take("(");
        const bool isMajor = std::any_of(std::begin(MajorSigns), std::end(MajorSigns),
                                         [this](std::string_view sign) { return Take(sign); });
        const std::string figure = isMajor ? TakeExtension(true) : "";
        if (figure.empty() || figure == "6") {
            rest = all;
            return false;
        }
        Take(")");
        if (figure != "7")
            extension = figure;
        return true;
    }

    /// At least two
    std::string TakeSeveralAlterations()
    {
        const std::string_view all = rest;
        std::string taken;
        int count = 0;
        for (bool goesOn = true; goesOn;) {
            Take("(");
            const auto next = std::find_if(std::begin(JoinedAlterations), std::end(JoinedAlterations),
                                           [this](std::string_view form) { return Take(form); });
            goesOn = next != std::end(JoinedAlterations);
            if (goesOn) {
                taken += *next;
                ++count;
            }
            Take(")");
            Take(",");
        }
        if (count > 1 && taken.size() <= LongestAlteration)
            return taken;
        rest = all;
        return "";
    }

    const char* TakeAlteration()
    {
        const auto takeBracketed = [this](std::string_view form) {
            return Take(form) || Take(form.substr(0, form.size() - 1)) || Take(form.substr(1));
        };
        for (const std::string_view form : BracketedAlterations)
            if (takeBracketed(form))
                return form.data();
        for (const std::string_view form : ClearAlterations)
            if (takeBracketed(form) || Take(form.substr(1, form.size() - 2)))
                return form.data();
        for (const char* const form : PlainAlterations)
            if (Take(form))
                return form;
        return "";
    }

    const char* TakePlainTone()
    {
        for (const char* tone : PlainTones)
            if (Take(tone))
                return tone;
        return "";
    }

    std::string_view rest;
};

/// With the signs that stand behind roots. A "%" is a flat, as our own engine writes it, and no letter.
const std::vector<std::string>& UsualNames()
{
    static const std::vector<std::string> names = [] {
        std::vector<std::string> all;
        for (const char* const sign : {"", "#", "%"})
            for (const std::string_view suffix : UsualSuffixes) {
                all.push_back(sign + std::string(suffix));
                std::replace(all.back().begin(), all.back().end(), 'b', '%');
            }
        return all;
    }();
    return names;
}

/// Each character of a name with the one behind it. All roots are a "C" there.
std::set<std::pair<char, char>> CollectNeighbours()
{
    std::vector<std::string> names = UsualNames();
    for (const char* const sign : {"", "#", "%"})
        for (const auto& [read, quality] : ChordQualities)
            names.push_back(sign + std::string(read));
    std::set<std::pair<char, char>> neighbours;
    for (const std::string& name : names) {
        if (name.find('-') != name.npos) // "augmented-ninth", which would let half the alphabet in
            continue;
        const std::string whole = 'C' + name + "/C";
        for (size_t i = 0; i + 1 < whole.size(); ++i)
            neighbours.emplace(whole[i], whole[i + 1]);
    }
    return neighbours;
}

/// Where the bass begins, with its stroke, which may look like a "1" or an "l"; the end of the text without one.
size_t FindBass(std::string_view text)
{
    const size_t letter = text.find_last_of(ChordRoots);
    const bool isBass = letter != text.npos && letter > 1 && text.size() - letter <= 2 &&
                        std::string_view("/1lI").find(text[letter - 1]) != text.npos;
    return isBass ? letter - 1 : text.size();
}

/// The name that costs least to believe in; empty when none is near enough.
std::string FindMeantName(std::string_view text)
{
    const size_t bass = FindBass(text);
    if (text.empty() || (!IsChordRoot(text[0]) && text[0] != 'c'))
        return {};
    const std::string* const meant = FindMeant(
        text.substr(1, bass - 1), UsualNames(), MostCostPerLetter, MostCost,
        [](const std::string& name) { return std::string_view(name); }, PriceOfReadingChord);
    if (meant == nullptr)
        return {};
    const std::string stroke = bass < text.size() ? "/" : "";
    return text[0] + *meant + stroke + std::string(text.substr(std::min(bass + 1, text.size())));
}

} // namespace

bool MayFollowInChord(char before, char character)
{
    static const std::set<std::pair<char, char>> neighbours = CollectNeighbours();
    const auto kindOf = [](char each) { return IsChordRoot(each) || each == 'c' ? 'C' : each == 'b' ? '%' : each; };
    return neighbours.count({kindOf(before), kindOf(character)}) > 0;
}

bool ReadChordName(std::string name, CGuitarChunkData& chord)
{
    std::replace(name.begin(), name.end(), '%', 'b');
    for (const std::string_view sign : {"maj77", "m7b57"}) // a triangle and a crossed ring, with the 7 that they mean
        if (name.size() > sign.size() && name.compare(name.size() - sign.size(), sign.size(), sign) == 0)
            name.pop_back();
    return ChordNameReader(name).Read(chord);
}

bool InterpretChordSuffix(const CString& word, CGuitarChunkData& chord)
{
    if (word == "DA" || word == "All")
        return false;
    CString text = word[0] == '_' ? word.MidFrom(1) : word; // the foot of an "A"
    for (const char* const root : {"Cc", "¢", "€"})
        if (text.Find(root) == 0)
            text = "C" + text.MidFrom(CString(root).GetLength());
    text.ReplaceAll(" ", "");
    if (ReadChordName(text.ToStdString(), chord))
        return true;
    const std::string meant = FindMeantName(std::string_view(text));
    return !meant.empty() && ReadChordName(meant, chord);
}

} // namespace vx
