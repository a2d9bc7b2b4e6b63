#include "Recognition/ocr/ChordSuffix.h"

#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <algorithm>
#include <string>

namespace vx {

namespace {

/// A raised 7 is read as an apostrophe, a flat as a per cent sign, or as an "i" where its stem is broken. A sharp may
/// look like letters that are joined, and a triangle stands for the 7, too. Hand-written figures have other letters.
constexpr std::pair<const char*, const char*> ChordMisreadings[] = {
    {" ", ""},      {"fl", "#"},    {"s_us", "sus"},   {"isus", "bsus"},  {"l", "1"},   {"I", "1"},   {"1n", "m"},
    {"#i1", "#11"}, {"#1i", "#11"}, {"%T", "%7"},      {"#T", "#7"},      {"mT", "m7"}, {"jT", "j7"}, {"%", "b"},
    {"?", "7"},     {"'", "7"},     {"\"", "11"},      {"rn", "m"},       {"Cc", "C"},  {"¢", "C"},   {"€", "C"},
    {"aJ", "aj"},   {"N7", "M7"},   {"maj77", "maj7"}, {"m7b57", "m7b5"},
};

constexpr std::pair<const char*, const char*> ChordQualities[] = {
    {"min", "m"}, {"mi", "m"}, {"maj", "M"}, {"Maj", "M"}, {"aug", "aug"}, {"dim", "dim"}, {"ma", "M"},
    {"Ma", "M"},  {"m", "m"},  {"1n", "m"},  {"M", "M"},   {"o", "dim"},   {"+", "aug"},
};
constexpr const char* ChordExtensions[] = {"6", "7", "9", "11", "13"};
/// Either parenthesis may have been lost.
constexpr std::string_view BracketedAlterations[] = {"(6)", "(7)", "(9)", "(11)", "(13)", "(b7)", "(#7)"};
/// Many editions print these without parentheses. The chord library knows them with theirs.
constexpr std::string_view ClearAlterations[] = {"(b5)",  "(#5)",   "(b9)",    "(#9)",  "(#11)",
                                                 "(b13)", "(add9)", "(add13)", "(maj7)"};
constexpr std::pair<const char*, const char*> PlainAlterations[] = {
    {"-5", "-5"}, {"+5", "+5"}, {"#7", "#7"}, {"-9", "-9"},     {"+9", "+9"},     {"+11", "+11"}, {"#", "#"},
    {"b", "b"},   {"(#)", "#"}, {"(b)", "b"}, {"sus2", "sus2"}, {"sus4", "sus4"}, {"sus", "sus"}, {"a1t", "alt"},
};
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
        const std::string quality = TakeQuality();
        std::string extension = TakeExtension(quality == "M");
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
        if (extension.empty() && (alteration == "#" || alteration == "b")) // the root has one already
            return false;
        if (extension.empty() && quality.empty() && alteration == "(b9)" && !hasParenthesis) // it was a "69"
            return false;
        if (!extension.empty() && alteration == "(maj7)" && quality != "m") // "B9maj7" has lost its flat
            return false;
        if (extension == "7" && (alteration == "#7" || alteration == "(#7)")) // another figure was misread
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

    /// A slash that has been read as a "1"
    bool TakeStrokeBeforeNote()
    {
        return rest.size() > 1 && std::string_view("ABCDEFG").find(rest[1]) != std::string_view::npos && Take("1");
    }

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
        for (const auto& [read, alteration] : PlainAlterations)
            if (Take(read))
                return alteration;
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

/// Where the root with its sign ends; 0 when the word does not begin with one.
size_t EndOfRoot(std::string_view text)
{
    if (std::min(text.find_first_not_of("ABCDEFGc"), text.size()) != 1)
        return 0;
    return std::min(text.find_first_not_of("#%b", 1), text.size());
}

/// A small and raised "sus" rarely keeps all of its letters, but no other chord has an "s" or several marks that look
/// like raised strokes.
CString WithSuspension(const CString& word)
{
    constexpr std::string_view LikeLetters = "sulnI1iSULt'\"?*@^~$,vwg";
    const std::string_view text(word);
    size_t first = EndOfRoot(text);
    if (first == 0 || text.size() < first + 3 || std::string_view("24").find(text.back()) == text.npos)
        return word;
    first = std::min(text.find_first_not_of("7913", first), text.size());
    const std::string_view letters = text.substr(first, text.size() - 1 - first);
    const std::string_view end = letters.substr(std::max<size_t>(letters.size(), 2) - 2);
    const bool hasSign = EndOfRoot(text) > 1; // which may be the first "s"
    const bool mayLackFirst =                 // in "isus" the root has a flat
        letters.size() == 3 || (letters.size() == 2 && !hasSign) || letters.front() == ',';
    const bool isSuspension =
        letters.size() > 1 && letters.size() <= 4 && letters.find_first_not_of(LikeLetters) == letters.npos &&
        (letters.find_first_not_of("'\"?") == letters.npos || letters.front() == 's' || letters.front() == 'S' ||
         (mayLackFirst && (end == "us" || end == "vs")) || letters == "ws");
    return isSuspension ? CString(std::string(text.substr(0, first)) + "sus" + text.back()) : word;
}

/// Letters that touch: only a "dim" begins with a "d", and only a "maj" has an "a" in the middle and a "j".
CString WithTouchingLetters(const CString& word)
{
    constexpr std::string_view LikeStrokes = "imnulI1rtH", LikeJ = "jlIi1dgqyJ";
    const std::string_view text(word);
    const size_t first = EndOfRoot(text);
    const bool hasSeven = first > 0 && text.back() == '7';
    if (first == 0 || text.size() < first + 3 + hasSeven)
        return word;
    if (text[first] == 'm' && text[first + 2] == 'j')
        return std::string(text.substr(0, first)) + "maj" + std::string(text.substr(first + 3));
    const std::string_view letters = text.substr(first, text.size() - first - hasSeven);
    const bool isDiminished = letters.front() == 'd' && letters.size() <= 5 &&
                              letters.find_first_not_of(LikeStrokes, 1) == letters.npos &&
                              std::string_view("mnH").find(letters.back()) != letters.npos;
    const bool isMajor = hasSeven && letters.substr(0, 2) == "ma" && letters.size() <= 4 &&
                         letters.find_first_not_of(LikeJ, 2) == letters.npos;
    if (!isDiminished && !isMajor)
        return word;
    return std::string(text.substr(0, first)) + (isMajor ? "maj" : "dim") + (hasSeven ? "7" : "");
}

} // namespace

bool InterpretChordSuffix(const CString& word, CGuitarChunkData& chord)
{
    if (word == "DA" || word == "All")
        return false;
    CString text = word[0] == '_' ? word.MidFrom(1) : word; // the foot of an "A"
    text.ReplaceAll("aflfl", "add");                        // in small bold ones
    text.ReplaceAll("ff", "#");                             // in hand-written letters
    text.ReplaceChar('q', '9');
    text = WithTouchingLetters(WithSuspension(text));
    for (const auto& [read, printed] : ChordMisreadings)
        text.ReplaceAll(read, printed);
    return ChordNameReader(static_cast<const char*>(text)).Read(chord);
}

} // namespace vx
