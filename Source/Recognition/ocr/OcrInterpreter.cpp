#include "Recognition/ocr/OcrInterpreter.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/LyricPlacement.h"
#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/TypeOfWords.h"
#include "Recognition/ocr/VerseContinuation.h"
#include "Recognition/ocr/WordList.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/DocumentSettings.h"

#include <optional>

namespace vx {

namespace {

// Cursors of the builder
constexpr int OnLinesStaff = 0, OnMarksStaff = 1;

constexpr int FewestChordsOnPage = 2;      // a single one is a scrap that was read as a letter
constexpr int FewestChordsBesideWords = 5; // on the page, before a letter that stands among words is one more
constexpr int LongestPhrase = 5;           // words of an expression
constexpr int WidestGapInText = 2;         // heights of the line's tallest word
constexpr int WidestGapInTempo = 1;        // heights of a word; the next direction may stand close behind it
constexpr int ShortestVerse = 6;           // characters, unless it has a hyphen or an extender
constexpr int FewestSyllables = 5, FewestSyllablesWhereSung = 2;
constexpr int FewestSyllablesOfSong = 4; // below their notes; fewer may stand there by chance
constexpr int MostNotesOnSyllable = 2;   // on the average
constexpr int MostRecognizedVerses = 8;
constexpr int FarthestFirstVerse = 3, FarthestNextVerse = 2; // heights of the staff
constexpr int MostLyricShift = 2;                            // staff spaces, from one system to the next
constexpr int LeastPartOfOtherSign = 500;                    // per mille of a word
constexpr int FarthestWordOfBar = 5;                         // spaces from its staff
constexpr double LeastBoldnessOfMark = 1.42;                 // by the strokes of chord names
constexpr int FarthestChordOfMark = 2;                       // heights of a rehearsal letter
constexpr int FarthestFromMiddle = 2;                        // spaces, for the middle of a title
constexpr int LongestNumberOfBar = 3;                        // characters
constexpr double TallestNumberOfBar = 1.4;                   // spaces
constexpr int ThickestFrame = 3;                             // pixels
constexpr double FarthestFrame = 0.7;                        // from its letter, by the height of that
constexpr double LeastFrameInk = 0.9;                        // of each side
constexpr const char* NoChord = "N.C.";
constexpr const char* NeverSung = "#%@^+/\\<>|";

// Appearances of a chord symbol
constexpr int AsInDocument = 0, NameOnly = 1 + setting::ChordNameOnly;

int CountChordNames(const std::vector<LineResult>& lines)
{
    int count = 0;
    for (const LineResult& words : lines)
        if (ReadsLikeChords(words))
            for (const SymbolResult& word : words)
                count += IsChordName(word.Recognized);
    return count;
}

double MedianStrokeOfChords(const CRunLengthImage& page, const std::vector<LineResult>& lines)
{
    std::vector<double> widths;
    for (const LineResult& words : lines)
        if (ReadsLikeChords(words))
            for (const SymbolResult& word : words)
                widths.push_back(StrokeWidth(page, word.rect));
    if (widths.empty())
        return 0;
    const auto middle = widths.begin() + long(widths.size() / 2);
    std::nth_element(widths.begin(), middle, widths.end());
    return *middle;
}

/// A letter by itself does not show how tall it is.
CString MarkOf(const SymbolResult& letter) { return letter.Recognized == "c" ? CString("C") : letter.Recognized; }

/// Single letters close above the chords of a system are rehearsal letters without frames. Each has the chord of its
/// place at or below it. A chord that only stands higher than the others, over an ending, has none.
bool AreRehearsalLetters(const LineResult& words, const std::vector<LineResult>& lines)
{
    const auto isLetter = [](const SymbolResult& word) {
        return word.Recognized == "c" || (word.Recognized.GetLength() == 1 && IsCapitalLetter(word.Recognized[0]));
    };
    const CRect box = BoundsOfLine(words);
    const auto standsBelow = [&](const LineResult& other) {
        const auto isAtLetter = [&](const SymbolResult& letter) {
            const int room = FarthestChordOfMark * letter.rect.Height();
            return std::any_of(other.begin(), other.end(), [&](const SymbolResult& chord) {
                return chord.rect.left - letter.rect.right < room && letter.rect.left - chord.rect.right < room;
            });
        };
        const int gap = other.empty() ? -box.Height() : BoundsOfLine(other).top - box.bottom;
        return gap >= -box.Height() / 4 && gap < box.Height() && ReadsLikeChords(other) &&
               std::all_of(words.begin(), words.end(), isAtLetter);
    };
    return std::all_of(words.begin(), words.end(), isLetter) && std::any_of(lines.begin(), lines.end(), standsBelow);
}

bool IsItalicLine(const LineResult& words)
{
    const auto isItalic = [](const SymbolResult& word) { return word.iItalic > CountCharacters(word.Recognized) / 2; };
    return std::count_if(words.begin(), words.end(), isItalic) > int(words.size()) / 2;
}

bool IsTooShortForVerse(const LineResult& words)
{
    CString text;
    for (const SymbolResult& word : words)
        text += word.Recognized + " ";
    return text.GetLength() < ShortestVerse && text.FindAnyOf("-_") < 0;
}

SymbolList SyllablesOf(const LineResult& words)
{
    SymbolList pieces;
    for (const SymbolResult& word : words)
        CutIntoSyllables(word, pieces);
    return pieces;
}

/// All that reads like lyrics, wherever it stands, with "|" between the syllables of a word.
CString CollectSungText(const std::vector<LineResult>& lines)
{
    CString text;
    for (const LineResult& words : lines) {
        if (!ReadsLikeVerse(words))
            continue;
        const SymbolList pieces = SyllablesOf(words);
        for (size_t i = 0; i < pieces.size(); ++i)
            if (pieces[i].Recognized != "-")
                text += pieces[i].Recognized + (i + 1 < pieces.size() && pieces[i + 1].Recognized == "-" ? "|" : " ");
    }
    return text;
}

bool IsOctaveLine(const CString& text)
{
    const ExpressionRow* const expression = LookupExpression(text);
    return expression != nullptr && expression->kind == ExpressionRow::OctaveLine;
}

/// Some printers leave room before the "b9" of a chord, the "sus4" or the bass. Without it, the name would be that of
/// another chord.
void JoinPartsOfChords(LineResult& words)
{
    // What is left of a thin stroke looks like a comma. The bass behind it is no chord of its own.
    const auto lostItsStroke = [](const CString& name, const CString& text) {
        return name.FindAnyOf(",") == name.GetLength() - 1 && IsChordName(name.Left(name.GetLength() - 1)) &&
               IsChordName(text);
    };
    const auto continuesName = [](const CString& name, const CString& text) {
        const bool beginsName = std::string_view("ABCDEFG").find(text[0]) != std::string_view::npos;
        return name.FindAnyOf("/") == name.GetLength() - 1 ? beginsName : !beginsName && text != "/";
    };
    for (size_t i = 1; i < words.size();) {
        SymbolResult &name = words[i - 1], &part = words[i];
        const bool isName = IsChordName(name.Recognized) && continuesName(name.Recognized, part.Recognized) &&
                            IsChordName(name.Recognized + part.Recognized);
        if ((isName || lostItsStroke(name.Recognized, part.Recognized)) &&
            part.rect.left - name.rect.right < name.rect.Height() / 2) {
            name.Merge(part);
            words.erase(words.begin() + long(i));
        }
        else {
            ++i;
        }
    }
}

/// Without its bass it would be another chord, and the stroke may be a raised number as well.
bool EndsInStroke(const CString& name)
{
    return name.FindAnyOf("/") >= 0 && name.FindAnyOf("/") == name.GetLength() - 1;
}

/// That of a rehearsal letter, whether the letter's box holds it or not.
std::optional<CRect> FrameAround(const CRunLengthImage& image, const SymbolResult& letter)
{
    if (letter.Recognized.GetLength() != 1)
        return std::nullopt;
    const CRect& box = letter.rect;
    const int reach = int(FarthestFrame * box.Height());
    const auto isLine = [&](CRect line) { // on a page that lies askew, it changes its row or column
        const bool isUpright = line.Width() < line.Height();
        (isUpright ? line.right : line.bottom) += 1;
        const int length = std::max(line.Width(), line.Height());
        int ink = 0;
        for (int i = 0; i < length; ++i)
            ink += image.BlackCount(isUpright ? CRect(line.left, line.top + i, line.right, line.top + i + 1)
                                              : CRect(line.left + i, line.top, line.left + i + 1, line.bottom)) > 0;
        return ink >= LeastFrameInk * length;
    };
    CRect frame = box;
    const auto findSide = [&](int distance, auto lineAt) { // from outside, as the letter has strokes of its own
        while (distance > -ThickestFrame && !isLine(lineAt(distance)))
            --distance;
        return distance;
    };
    const int right =
        findSide(reach, [&](int d) { return CRect(box.right + d - 1, box.top, box.right + d, box.bottom); });
    frame.right += right;
    frame.left -= findSide(reach, [&](int d) { return CRect(box.left - d, box.top, box.left - d + 1, box.bottom); });
    const int top =
        findSide(reach, [&](int d) { return CRect(frame.left, box.top - d, frame.right, box.top - d + 1); });
    const int bottom =
        findSide(reach, [&](int d) { return CRect(frame.left, box.bottom + d - 1, frame.right, box.bottom + d); });
    frame.top -= top;
    frame.bottom += bottom;
    // A "B" has strokes on all sides, too, but round corners.
    const auto hasCorner = [&](int y) { return image.BlackCount(CRect(frame.right - 2, y, frame.right, y + 2)) > 0; };
    const bool isFrame = right >= -1 && top > -ThickestFrame && bottom > -ThickestFrame && hasCorner(frame.top) &&
                         hasCorner(frame.bottom - 2);
    return isFrame ? std::optional(frame) : std::nullopt;
}

bool HasOnlySureLetters(const SymbolResult& word)
{
    return !word.SureLetters.IsEmpty() && word.SureLetters.FindAnyOf(" ") < 0;
}

/// The "N.C." of a bar without a chord holds no C.
void JoinNoChord(LineResult& words)
{
    for (size_t i = 1; i < words.size(); ++i) {
        SymbolResult &first = words[i - 1], &second = words[i];
        if ((first.Recognized == "N" || first.Recognized == "N.") &&
            std::toupper(uint8_t(second.Recognized[0])) == 'C' && CountLettersAndDigits(second.Recognized) == 1 &&
            second.rect.left - first.rect.right < first.rect.Height()) {
            first.Merge(second);
            first.Recognized = NoChord;
            words.erase(words.begin() + long(i));
        }
    }
}

/// Where a name ends that another one, or an "N.C.", touches; else 0.
int FindEndOfFirstName(const CString& text)
{
    const int noChord = text.Find(NoChord);
    return noChord > 0 && IsChordName(text.Left(noChord)) ? noChord : FindNextChordName(text);
}

void SeparateChordNames(LineResult& words)
{
    for (size_t i = 0; i < words.size(); ++i) {
        const int end = FindEndOfFirstName(words[i].Recognized);
        if (end == 0)
            continue;
        SymbolResult next = words[i];
        words[i].rect.right = next.rect.left += end * next.rect.Width() / next.Recognized.GetLength();
        words[i].Recognized = next.Recognized.Left(end);
        next.Recognized = next.Recognized.MidFrom(end);
        words.insert(words.begin() + long(i) + 1, next);
    }
}

bool IsBesideHyphen(const LineResult& words, size_t i)
{
    const auto isHyphen = [&](size_t other) { return other < words.size() && words[other].Recognized == "-"; };
    return isHyphen(i + 1) || isHyphen(i - 1) || words[i].Recognized.FindAnyOf("-") >= 0;
}

/// It stands before its staves; the parts have their names from elsewhere.
bool IsInstrumentName(const CRect& system, const CRect& text)
{
    return text.right <= system.left && text.Center().y > system.top && text.Center().y < system.bottom;
}

bool IsPlainWord(const CString& text)
{
    return HasWord(text) && CountLetters(text) == CountLettersAndDigits(text) && text.FindAnyOf("=/+#%(") < 0;
}

/// Nobody sings a flat sign, but the h of "Ah" looks like one.
void ReadFlatsAsLetters(LineResult& words)
{
    for (SymbolResult& word : words)
        if (WithoutPunctuation(std::string_view(word.Recognized)).size() == 2 &&
            word.Recognized.FindAnyOf("AEOaeo") == 0)
            word.Recognized.ReplaceChar('%', 'h');
}

bool IsPrintedWord(const CString& text)
{
    return IsInAnyWordList(std::string(WithoutPunctuation(std::string_view(text))));
}

bool IsWordOfDegree(const CString& text)
{
    static constexpr const char* Words[] = {"poco", "molto", "sempre", "assai", "più", "meno", "un", "a", "ancora"};
    return std::any_of(std::begin(Words), std::end(Words),
                       [&](const char* word) { return text.CompareIgnoreCase(word) == 0; });
}

/// As in "senza rit."
bool DeniesNext(const CString& word)
{
    static constexpr const char* Words[] = {"senza", "non", "sans", "ohne", "kein", "no", "without"};
    return std::any_of(std::begin(Words), std::end(Words),
                       [&](const char* denial) { return word.CompareIgnoreCase(denial) == 0; });
}

/// Two bare strokes are an article where Italians or Frenchmen sing, and before the first word of a title; elsewhere
/// they are a number.
void ReadTwoStrokes(LineResult& words, size_t i, bool isSung)
{
    const std::string_view text(words[i].Recognized), core = WithoutPunctuation(text);
    if (core.size() != 2 || core.find_first_not_of("Il1") != core.npos || (core == "11" && !(isSung && i > 0)))
        return;
    const bool goesOn = core.data() + core.size() == text.data() + text.size() && i + 1 < words.size() &&
                        IsLetterByte(words[i + 1].Recognized[0]);
    const bool isArticle = isSung || (goesOn && (i == 0 || text.front() == '"'));
    const int start = int(core.data() - text.data());
    words[i].Recognized =
        words[i].Recognized.Left(start) + (isArticle ? "Il" : "II") + words[i].Recognized.MidFrom(start + 2);
}

/// "1st time" looks like the German "Ist".
void ReadFirst(LineResult& words, size_t i)
{
    static constexpr const char* Counted[] = {"time", "verse", "ending", "voice", "part", "Time", "Verse", "Ending"};
    CString& word = words[i].Recognized;
    if ((word == "Ist" || word == "lst" || word == "ist") && i + 1 < words.size() &&
        std::any_of(std::begin(Counted), std::end(Counted),
                    [&](const char* counted) { return words[i + 1].Recognized.Find(counted) == 0; }))
        word = "1st";
}

/// Nobody sings a number, but "1n" may be an "In".
void ReadSungOnes(CString& word)
{
    for (int i = word.GetLength() - 1; i-- > 0;)
        if (word[i] == '1' && IsLetterByte(word[i + 1])) {
            const bool isCapital = i == 0 && std::string_view("cfhmnrst").find(word[1]) != std::string_view::npos;
            word = word.Left(i) + (isCapital ? "I" : "l") + word.MidFrom(i + 1);
        }
}

/// It is no word, but "I" is one. Between two hyphens stands the "l" of "wa-l-zer".
void ReadLoneStroke(LineResult& words, size_t i)
{
    const auto isHyphen = [&](size_t other) { return other < words.size() && words[other].Recognized == "-"; };
    if (words[i].Recognized == "l" || words[i].Recognized == "I")
        words[i].Recognized = isHyphen(i - 1) && isHyphen(i + 1) ? "l" : "I";
}

/// No syllable is a mere consonant: where the letters of "Al" touch, they look like one.
void ReadTouchingAl(LineResult& words, size_t i)
{
    const auto isHyphen = [&](size_t other) { return other < words.size() && words[other].Recognized == "-"; };
    const int hyphen = words[i].Recognized.Find("-");
    const CString syllable = hyphen > 0 ? words[i].Recognized.Left(hyphen) : words[i].Recognized;
    if (isHyphen(i - 1) || (hyphen <= 0 && !isHyphen(i + 1)))
        return;
    const double most = syllable.FindAnyOf("aeiouyAEIOUY") >= 0 ? PriceOfBareStroke : PriceOfLikelyMistake;
    for (const char* const printed : {"Al", "al"})
        if (PriceOfReading(std::string_view(syllable), printed) <= most)
            words[i].Recognized = printed + words[i].Recognized.MidFrom(syllable.GetLength());
}

/// "A11" is the name of a chord only among others.
void ReadOnesAtEnd(CString& word)
{
    const std::string_view core = WithoutPunctuation(std::string_view(word));
    if (core.size() < 3 || core.substr(core.size() - 2) != "11" || !IsLetterByte(core[core.size() - 3]))
        return;
    const int end = int(core.data() + core.size() - std::string_view(word).data());
    const CString read = word.Left(end - 2) + "ll";
    if (IsInAnyWordList(std::string(WithoutPunctuation(std::string_view(read)))))
        word = read + word.MidFrom(end);
}

/// Among lyrics, "fine" is a word like others, but not "Fine".
bool IsDirection(const CString& text)
{
    return (LookupExpression(text) != nullptr && text != "fine") || IsMusicTerm(text) || IsShortDirection(text);
}

/// The other words of "sotto voce" and its like tell the one that was misread.
void ReadUsualDirections(LineResult& words)
{
    for (size_t first = 0; first < words.size(); ++first) {
        std::vector<CString> direction{words[first].Recognized};
        for (size_t next = first + 1; next < std::min(first + LongestUsualDirection, words.size()); ++next) {
            if (words[next].rect.left - words[next - 1].rect.right > words[next].rect.Height())
                break;
            direction.push_back(words[next].Recognized);
            if (const std::optional<MeantWord> meant = FindMisreadWord(direction)) {
                words[first + meant->place].Recognized = meant->text;
                words[first + meant->place].SureLetters = CString('!', meant->text.GetLength());
            }
        }
    }
}

std::pair<SymbolResult, SymbolResult> CutWord(const SymbolResult& word, int length)
{
    SymbolResult first = word, rest = word;
    first.Recognized = word.Recognized.Left(length);
    rest.Recognized = word.Recognized.MidFrom(length);
    first.SureLetters = word.SureLetters.Left(length);
    rest.SureLetters = word.SureLetters.MidFrom(length);
    first.rect.right = rest.rect.left = word.rect.left + length * word.rect.Width() / CountCharacters(word.Recognized);
    return {first, rest};
}

void ReplaceByTwo(LineResult& words, size_t i, const SymbolResult& first, const SymbolResult& second)
{
    words[i] = second;
    words.insert(words.begin() + long(i), first);
}

bool IsLooseSignOfChord(const SymbolResult& word) { return word.Recognized == "maj7" || word.Recognized == "m7b5"; }

/// The letter in its ring looks like the sign of a chord.
void ReadCopyrightSigns(LineResult& words)
{
    for (size_t i = 1; i < words.size(); ++i)
        if (IsLooseSignOfChord(words[i]) && words[i - 1].Recognized == "Copyright")
            words[i].Recognized = "©", words[i].SureLetters = "!!";
}

/// The dynamic of "p espressivo" may stand close to its word.
void CutOffDynamics(LineResult& words)
{
    for (size_t i = 0; i < words.size(); ++i) {
        const CString& text = words[i].Recognized;
        const int length = text.LeadingRunIn("mpf").GetLength();
        const ExpressionRow* const expression = LookupExpression(text.Left(length));
        if (expression != nullptr && expression->kind == ExpressionRow::Dynamic && !IsPrintedWord(text) &&
            IsMusicTerm(std::string(WithoutPunctuation(std::string_view(text.MidFrom(length)))))) {
            const auto [dynamic, rest] = CutWord(words[i], length);
            ReplaceByTwo(words, i, dynamic, rest);
        }
    }
}

/// Neighbouring words of a line.
struct Phrase
{
    void Add(const SymbolResult& word)
    {
        const char* const separator = text.IsEmpty() ? "" : " ";
        text += separator + word.Recognized;
        marked += separator + word.WithSureMarks();
        box.UnionWith(word.rect);
        italicLetters += word.iItalic;
    }
    bool IsItalic() const { return 2 * italicLetters > CountLetters(text); }

    CString text;
    CString marked; ///< with marks behind the letters that are sure
    CRect box;
    int italicLetters = 0;
    int lastGap = 0; ///< between its last two words
};

} // namespace

void COcrInterpreter::Interpret(std::vector<LineResult>& lines, const std::vector<LineInfo>& infos)
{
    const std::vector<CEnding>& endings = symbols.longSymbols.Endings();
    for (LineResult& words : lines) {
        const bool areChords = ReadsLikeChords(words);
        const auto isSureChord = [&](const SymbolResult& word) { // no other sign reads like "Eb" or "Em"
            return areChords && IsChordName(word.Recognized) &&
                   (word.Recognized.FindAnyOf("%#m") > 0 ||
                    (words.size() >= FewestChordsBesideWords && HasOnlySureLetters(word)));
        };
        const auto isNumberOfEnding = [&](const SymbolResult& word) {
            return std::any_of(endings.begin(), endings.end(), [&](const CEnding& ending) {
                return 1000 * RectIntersectionArea(word.rect, ending.numbersRect) >=
                       LeastPartOfOtherSign * word.rect.Width() * word.rect.Height();
            });
        };
        const auto isNoWord = [&](const SymbolResult& word) {
            const XYWHRect box = RectToXYWH(word.rect);
            const bool isLooseSign = IsLooseSignOfChord(word); // a scrap like a triangle
            const bool isFermata =
                symbols.IsClaimedByNoteOrRest(word.rect.TopLeft(), {word.rect.right, word.rect.bottom});
            return isLooseSign || isFermata || isNumberOfEnding(word) || symbols.ConsistsOfHeads(word.rect) ||
                   IsNumberOfBar(words, word) || symbols.rehearsalMarks.IsCovered(box, LeastPartOfOtherSign) ||
                   (!isSureChord(word) && symbols.trash.IsCovered(box, LeastPartOfOtherSign));
        };
        ReadCopyrightSigns(words);
        words.erase(std::remove_if(words.begin(), words.end(), isNoWord), words.end());
        CutOffFine(words);
        CutOffDynamics(words);
        for (size_t i = 0; i < words.size(); ++i) {
            SimplifyTypography(words[i].Recognized);
            ReadLoneStroke(words, i);
        }
    }
    chordCount = symbols.options.suppressChordSymbols ? 0 : CountChordNames(lines) + symbols.guitarChords.GetCount();
    chordStrokes = MedianStrokeOfChords(symbols.UnerasedImage(), lines);
    builder.TellLanguageBy(CollectSungText(lines));
    std::vector<Line> printed;
    for (LineResult& words : lines) {
        if (words.empty())
            continue;
        const auto info =
            std::find_if(infos.begin(), infos.end(), [&](const LineInfo& each) { return each.nLine == words[0].Line; });
        printed.push_back(info != infos.end() ? Line{words, info->Anchor().y, 2 * info->lineHeight}
                                              : Line{words, -1, 0});
        printed.back().areRehearsalLetters = AreRehearsalLetters(words, lines);
    }
    FindVerseRows(printed);
    for (const Line& line : printed)
        InterpretLine(line);
}

/// The first word of a line, whatever letters have been read into it.
bool COcrInterpreter::IsNumberOfBar(const LineResult& line, const SymbolResult& word) const
{
    const StaffLocData* const staff = symbols.NearestStaff(word.rect);
    const bool standsAlone =
        &word == &line.front() && (line.size() == 1 || line[1].rect.left - word.rect.right > word.rect.Height());
    return staff != nullptr && standsAlone && CountCharacters(word.Recognized) <= LongestNumberOfBar &&
           word.rect.Height() <= TallestNumberOfBar * staff->context.Space() &&
           word.rect.bottom <= staff->context.LinesAt(word.rect.Center().x).OuterTop() &&
           word.rect.left > staff->context.record->xStart - LongestNumberOfBar * staff->context.Space() &&
           symbols.StandsAtStartOfStaff(staff->staffIndex, word.rect);
}

void COcrInterpreter::InterpretLine(const Line& line)
{
    const bool hasChords = chordCount >= FewestChordsOnPage && InterpretChordSymbols(line);
    const bool isSung = IsSung(line);
    for (size_t i = 0; i < line.words.size() && !hasChords; ++i) {
        ReadTwoStrokes(line.words, i, isSung);
        ReadFirst(line.words, i);
        ReadOnesAtEnd(line.words[i].Recognized);
        if (isSung) {
            ReadSungOnes(line.words[i].Recognized);
            if (i > 0 && line.words[i].Recognized == "1") // behind the number of the verse
                line.words[i].Recognized = "I";
            ReadTouchingAl(line.words, i);
        }
    }
    if (!isSung) {
        for (SymbolResult& word : line.words) {
            if (!hasChords)
                ReadInnerCapitals(word.Recognized);
            if (word.SureLetters.IsEmpty() || word.SureLetters.Find(" ") >= 0)
                CorrectMusicTerm(word.Recognized, &word == &line.words.front());
        }
        ReadUsualDirections(line.words);
        for (size_t i = 0; i < line.words.size(); ++i)
            if (CString& word = line.words[i].Recognized; word == "piu" || word == "Piu")
                word = word.Left(2) + "ù";
            else if (LooksLikePiu(word) && i + 1 < line.words.size() && IsMusicTerm(line.words[i + 1].Recognized))
                word = "più";
        if (InterpretExpressionPhrases(line))
            return;
    }
    if (hasChords || symbols.options.suppressLyrics || !InterpretLyrics(line))
        InterpretTexts(line, hasChords, isSung);
}

// Chord symbols

bool COcrInterpreter::InterpretChordSymbols(const Line& line)
{
    if (!builder.SetCursorToStaffBelow(OnLinesStaff, line.anchorY))
        return false;
    if (!ReadsLikeChords(line.words)) {
        FindChordsAmongWords(line);
        return false;
    }
    if (line.areRehearsalLetters) {
        for (SymbolResult& word : line.words) {
            builder.AddRehearsalMark(OnLinesStaff, word.rect, FrameShape::None, MarkOf(word));
            word.bInserted = true;
        }
        return true;
    }
    JoinNoChord(line.words);
    JoinPartsOfChords(line.words);
    SeparateChordNames(line.words);
    for (SymbolResult& word : line.words)
        if (BelongsToDiagram(word) || AddChordSymbol(word))
            word.bInserted = true;
        else { // a text without its unread sign would look like another chord
            for (const char mark : std::string_view(MarksOfLetters))
                word.Recognized.ReplaceChar(mark, '?');
            if (EndsInStroke(word.Recognized))
                word.Recognized += "?";
        }
    return true;
}

bool COcrInterpreter::AddChordSymbol(SymbolResult& word)
{
    const std::optional<CRect> frame = FrameAround(symbols.UnerasedImage(), word);
    if (frame || IsRehearsalLetter(word)) {
        builder.AddRehearsalMark(OnLinesStaff, frame.value_or(word.rect),
                                 frame ? FrameShape::Rectangle : FrameShape::None, MarkOf(word));
        return true;
    }
    CGuitarChunkData chord;
    if (EndsInStroke(word.Recognized) || !InterpretChordSuffix(word.Recognized, chord))
        return false;
    builder.AddGuitarChord(OnLinesStaff, word.rect, chord, true,
                           symbols.options.chordNamesOnly ? NameOnly : AsInDocument);
    return true;
}

/// Without a frame, it is bolder than the chords beside it, and stands over a barline or before the first note.
bool COcrInterpreter::IsRehearsalLetter(const SymbolResult& word) const
{
    CRect box = word.rect;
    const bool isDynamic = symbols.IsDynamicOrPedalText(box, 1);
    if (word.Recognized.GetLength() != 1 || isDynamic ||
        StrokeWidth(symbols.UnerasedImage(), word.rect) < LeastBoldnessOfMark * chordStrokes)
        return false;
    const std::vector<CVerticalEventChunk*> events = builder.CollectVerticalEvents(OnLinesStaff);
    const bool isBeforeNotes = std::none_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
        const RecogRect printed = event->GetRecogRect();
        return printed.IsRecognized() && printed.rect.left < word.rect.right;
    });
    return isBeforeNotes ||
           builder.MeasureAt(OnLinesStaff, word.rect.left).bar != builder.MeasureAt(OnLinesStaff, word.rect.right).bar;
}

/// Beside a direction, a chord stands far from its words. No other word has a flat or a sharp.
void COcrInterpreter::FindChordsAmongWords(const Line& line)
{
    if (chordCount < FewestChordsBesideWords || ReadsLikeVerse(line.words))
        return;
    for (size_t i = 0; i < line.words.size(); ++i) {
        SymbolResult& word = line.words[i];
        const int room = (word.Recognized.FindAnyOf("%#") == 1 ? 1 : WidestGapInText) * word.rect.Height();
        const bool standsAlone = (i == 0 || word.rect.left - line.words[i - 1].rect.right > room) &&
                                 (i + 1 == line.words.size() || line.words[i + 1].rect.left - word.rect.right > room);
        if (standsAlone && AddChordSymbol(word))
            word.bInserted = true;
    }
}

/// A word above a diagram becomes its name; one that lies on it was none.
bool COcrInterpreter::BelongsToDiagram(SymbolResult& word)
{
    return symbols.FindGuitarChordAt(word.rect, word.Recognized, builder) || symbols.GuitarSymbolAt(word.rect);
}

// Expressions

bool COcrInterpreter::InterpretExpressionPhrases(const Line& line)
{
    const int count = int(line.words.size());
    int used = 0;
    for (int length = LongestPhrase; length > 0; --length)
        for (int start = 0; start + length <= count; ++start) {
            const auto first = line.words.begin() + start, end = first + length;
            if (CountLettersAndDigits(first->Recognized) == 0 ||
                std::any_of(first, end, [](const SymbolResult& word) { return word.bInserted; }))
                continue;
            Phrase phrase;
            std::for_each(first, end, [&](const SymbolResult& word) { phrase.Add(word); });
            const int room = WidestGapInText * first->rect.Height();
            const bool isBehindWord =
                start > 0 && HasWord(first[-1].Recognized) && BelongTogether(first[-1], *first, room);
            const bool isBeforeWord =
                end != line.words.end() && BelongTogether(end[-1], *end, room) &&
                (HasWord(end->Recognized) || (CountLetters(end->Recognized) > 1 && IsPrintedWord(end->Recognized)));
            const bool isBarNumber = isBeforeWord && end[-1].Recognized == "a"; // "8 a tempo"
            if ((isBehindWord || isBarNumber) && IsOctaveLine(phrase.text))     // "repeat 8va" is a direction
                continue;
            if ((length == 1 && IsInitial(line.words, size_t(start))) ||
                (isBehindWord && DeniesNext(first[-1].Recognized)))
                continue;
            const ExpressionRow* const expression = LookupExpression(phrase.text);
            if (expression != nullptr && expression->kind == ExpressionRow::Jump && length == 1 &&
                (isBehindWord || (isBeforeWord && !EndsBar(*first, *end)))) // "A Fine Day"
                continue;
            if (expression != nullptr && expression->kind == ExpressionRow::Tempo) {
                used += InterpretTempo(line, start, start + length, *expression);
            }
            else if (expression != nullptr) {
                used += InterpretChange(line, start, start + length, *expression);
            }
        }
    return used == count;
}

/// Whether they may be one text. An upright "Fine" at the end of a bar is none with the slanted word of the next bar,
/// nor is a bold tempo with the thin direction behind it. In a title, the words may be of several weights.
bool COcrInterpreter::BelongTogether(const SymbolResult& left, const SymbolResult& right, int widestGap) const
{
    return right.rect.left - left.rect.right <= widestGap && HaveOneSlant(left, right) &&
           (HaveOneWeight(symbols.UnerasedImage(), left, right) || !IsCloseToStaff(left));
}

/// A title stands farther away.
bool COcrInterpreter::IsCloseToStaff(const SymbolResult& word) const
{
    const StaffLocData& staff = *symbols.StaffOfWord(word.rect);
    const StaffSegment lines = staff.context.LinesAt(word.rect.Center().x);
    return std::max(lines.Top() - word.rect.bottom, word.rect.top - lines.Bottom()) <=
           FarthestWordOfBar * staff.context.Space();
}

/// Whether a word close to its staff has the next one behind a barline.
bool COcrInterpreter::EndsBar(const SymbolResult& word, const SymbolResult& next)
{
    builder.SetCursorToStaff(OnMarksStaff, symbols.StaffOfWord(word.rect)->staffIndex);
    return IsCloseToStaff(word) && builder.MeasureAt(OnMarksStaff, word.rect.Center().x).bar !=
                                       builder.MeasureAt(OnMarksStaff, next.rect.Center().x).bar;
}

/// A "Fine" at the end of a bar may touch the first word of the next one.
void COcrInterpreter::CutOffFine(LineResult& words)
{
    constexpr int Length = 4;
    for (size_t i = 0; i < words.size(); ++i)
        if (words[i].Recognized.Find("Fine") == 0 && words[i].Recognized.GetLength() > Length)
            if (const auto [fine, rest] = CutWord(words[i], Length); EndsBar(fine, rest))
                ReplaceByTwo(words, i, fine, rest);
}

/// With the words around it, it stands in the middle of the page, far above the first staff.
bool COcrInterpreter::IsPartOfTitle(const LineResult& words, int index) const
{
    const auto belong = [&](int left) {
        return BelongTogether(words[left], words[left + 1], WidestGapInText * words[index].rect.Height());
    };
    CRect text = words[index].rect;
    for (int first = index; first > 0 && belong(first - 1); --first)
        text.UnionWith(words[first - 1].rect);
    for (int last = index; last + 1 < int(words.size()) && belong(last); ++last)
        text.UnionWith(words[last + 1].rect);
    return StandsLikeTitle(text);
}

bool COcrInterpreter::StandsLikeTitle(const CRect& text) const
{
    const RecogStaff* const first = builder.StaffByFlatIndex(0);
    if (first == nullptr || first->rect.top - text.bottom <= FarthestWordOfBar * first->Space())
        return false;
    int left = first->rect.left, right = first->rect.right; // the first staff is often shorter than others
    for (int number = 1; const RecogStaff* const staff = builder.StaffByFlatIndex(number); ++number) {
        left = std::min(left, staff->rect.left);
        right = std::max(right, staff->rect.right);
    }
    return std::abs(text.Center().x - (left + right) / 2) <= FarthestFromMiddle * first->Space();
}

/// The words beside a tempo belong to it, as in "Poco adagio, cantabile". In a title it is a word like others. Returns
/// how many words have been used.
int COcrInterpreter::InterpretTempo(const Line& line, int first, int end, const ExpressionRow& expression)
{
    constexpr int TallestTempo = 4; // staff spaces
    LineResult& words = line.words;
    if (IsPartOfTitle(words, first))
        return 0;
    const auto isBeside = [&](int index, int neighbour) {
        const SymbolResult &word = words[index], &left = words[std::min(index, neighbour)],
                           &right = words[std::max(index, neighbour)];
        const ExpressionRow* const own = LookupExpression(word.Recognized);
        return !word.bInserted && !IsShortDirection(word.Recognized) &&
               (own == nullptr || own->kind == ExpressionRow::Tempo) &&
               BelongTogether(left, right, WidestGapInTempo * word.rect.Height() - 1);
    };
    const auto belongs = [&](int index, int neighbour) {
        return isBeside(index, neighbour) && IsPlainWord(words[index].Recognized);
    };
    // Alone it may be a scrap, but not between two words: "Allegro ma non troppo".
    const auto isShortWordBetween = [&](int index) {
        const CString& word = words[index].Recognized;
        return CountLetters(word) > 0 && CountLetters(word) == word.GetLength() && isBeside(index, index - 1) &&
               index + 1 < int(words.size()) && belongs(index + 1, index);
    };
    const int length = end - first;
    const auto isDegreeBefore = [&](int index) { // "Un poco più lento"
        return isBeside(index, index + 1) && IsWordOfDegree(words[index].Recognized);
    };
    while (expression.value != CTempoSymbolChunk::ATempo && first > 0 &&
           (belongs(first - 1, first) || isDegreeBefore(first - 1)))
        --first;
    while (expression.value != CTempoSymbolChunk::ATempo && end < int(words.size()) &&
           (belongs(end, end - 1) || isShortWordBetween(end)))
        ++end;
    Phrase phrase;
    std::for_each(words.begin() + first, words.begin() + end, [&](const SymbolResult& word) { phrase.Add(word); });
    if (end - first == length) {
        AddExpression(expression, phrase.box, expression.shown);
    }
    else {
        builder.SetCursorToStaff(OnMarksStaff, symbols.StaffOfTempo(phrase.box)->staffIndex);
        if (phrase.box.Height() > TallestTempo * builder.CursorStaff(OnMarksStaff).Space())
            return 0;
        builder.AddTempoSymbol(OnMarksStaff, phrase.box, expression.value)->SetName(phrase.text);
    }
    std::for_each(words.begin() + first, words.begin() + end, [](SymbolResult& word) { word.bInserted = true; });
    return end - first;
}

/// An expression with the words that tell how much it changes, as in "cresc. molto". Returns how many words have been
/// used.
int COcrInterpreter::InterpretChange(const Line& line, int first, int end, const ExpressionRow& expression)
{
    LineResult& words = line.words;
    const int length = end - first;
    const auto belongs = [&](int index, int neighbour) {
        const SymbolResult &word = words[index], &left = words[std::min(index, neighbour)];
        return !word.bInserted && IsWordOfDegree(word.Recognized) &&
               words[std::max(index, neighbour)].rect.left - left.rect.right < WidestGapInText * word.rect.Height();
    };
    if (expression.kind == ExpressionRow::Crescendo || expression.kind == ExpressionRow::TempoChange) {
        while (first > 0 && belongs(first - 1, first))
            --first;
        while (end < int(words.size()) && belongs(end, end - 1))
            ++end;
    }
    Phrase phrase;
    std::for_each(words.begin() + first, words.begin() + end, [&](const SymbolResult& word) { phrase.Add(word); });
    AddExpression(expression, phrase.box, end - first > length ? phrase.text : CString(expression.shown));
    std::for_each(words.begin() + first, words.begin() + end, [](SymbolResult& word) { word.bInserted = true; });
    return end - first;
}

bool COcrInterpreter::InterpretExpression(const CString& text, CRect box)
{
    const ExpressionRow* const expression = LookupExpression(text);
    if (expression == nullptr || (expression->kind == ExpressionRow::Tempo && StandsLikeTitle(box)))
        return false;
    AddExpression(*expression, box, expression->shown);
    return true;
}

void COcrInterpreter::AddExpression(const ExpressionRow& expression, CRect box, const CString& name)
{
    const bool changesTempo =
        expression.kind == ExpressionRow::TempoChange ||
        (expression.kind == ExpressionRow::Tempo && expression.value == CTempoSymbolChunk::ATempo);
    const StaffLocData* const staff = expression.kind == ExpressionRow::Dynamic     ? symbols.StaffOfDynamic(box)
                                      : expression.kind == ExpressionRow::Crescendo ? symbols.StaffOfDynamicWord(box)
                                      : changesTempo                                ? symbols.StaffOfDirection(box)
                                      : expression.kind == ExpressionRow::Tempo     ? symbols.StaffOfTempo(box)
                                                                                    : symbols.StaffOfWord(box);
    builder.SetCursorToStaff(OnMarksStaff, staff->staffIndex);
    switch (expression.kind) {
    case ExpressionRow::Dynamic:
        if (!symbols.HasDynamicOrPedalAt(box) && !symbols.dynamics.fp.HasIntersecting(box))
            builder.AddDynamic(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Crescendo:
        if (CCrescendoChunkData* const added = builder.AddCrescendo(OnMarksStaff, box, expression.value))
            added->SetName(name);
        break;
    case ExpressionRow::TempoChange:
        if (CAccelerandoChunkData* const added = builder.AddAccelerando(OnMarksStaff, box, expression.value))
            added->SetName(name);
        break;
    case ExpressionRow::Tempo:
        builder.AddTempoSymbol(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Jump:
        builder.AddJump(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Trill:
        if (!symbols.trills.Overlaps(RectToXYWH(box)))
            builder.AddTrill(OnMarksStaff, box);
        break;
    case ExpressionRow::OctaveLine:
        if (!symbols.octaveLines.Overlaps(RectToXYWH(box)))
            if (CAll8ChunkData* const added = builder.AddOctaveLine(OnMarksStaff, box))
                added->SetKind(CAll8ChunkData::Kind(expression.value));
        break;
    }
}

// Lyrics

void COcrInterpreter::FindVerseRows(const std::vector<Line>& lines)
{
    std::map<int, int> lowest; // where the verses of a staff end, by its number
    for (const Line& line : lines) {
        if (!builder.SetCursorToStaffAbove(OnLinesStaff, line.anchorY))
            continue;
        if (ReadsLikeDirections(line.words))
            continue;
        const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
        const CRect box = BoundsOfLine(line.words);
        int& above = lowest.emplace(staff.staffNumber, staff.rect.bottom).first->second;
        if (box.top - above > FarthestNextVerse * staff.rect.Height() ||
            (IsNearerToStaffBelow(line, box.top - above) && !IsVerseBelowItsNotes(line, SyllablesOf(line.words))))
            continue;
        if (!ReadsLikeChords(line.words) && StandBelowNotes(builder, OnLinesStaff, SyllablesOf(line.words)))
            ReadFlatsAsLetters(line.words);
        const SymbolList pieces = SyllablesOf(line.words);
        if (!(CountSingable(pieces) >= FewestSyllablesOfSong && StandBelowNotes(builder, OnLinesStaff, pieces)) &&
            !(ReadsLikeVerse(line.words) && (HasHyphenBetweenSyllables(pieces) || CoversItsNotes(pieces))))
            continue;
        if (IsItalicLine(line.words) && !HasHyphenBetweenSyllables(pieces) && !CoversItsNotes(pieces))
            continue; // directions, which stand below notes by chance
        above = box.bottom;
        hasItalicVerse |= IsItalicLine(line.words);
        verseRows.Learn(VerseLineOf(line));
    }
}

/// Below the cursor's staff.
VerseLine COcrInterpreter::VerseLineOf(const Line& line) const
{
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    return {builder.CursorStaffIndex(OnLinesStaff), staff.staffNumber, BaselineOf(line.words) - staff.rect.bottom,
            &line.words};
}

/// By which a verse may stand higher or lower than in other systems, in pixels.
int COcrInterpreter::RowTolerance() const { return MostLyricShift * builder.CursorStaff(OnLinesStaff).Space(); }

/// Slanted, on a page whose verses are not.
bool COcrInterpreter::HasTypeOfDirection(const Line& line) const { return !hasItalicVerse && IsItalicLine(line.words); }

bool COcrInterpreter::IsSung(const Line& line)
{
    return (ReadsLikeVerse(line.words) &&
            (StandsWhereLyricsDo(line) || (StandsBelowStaffLikeVerse(line) && !StandsAboveNextStaff(line)))) ||
           IsShortVerse(line);
}

bool COcrInterpreter::StandsWhereLyricsDo(const Line& line)
{
    if (!StandsBelowStaffLikeVerse(line))
        return false;
    const bool isLastInSystem =
        builder.CursorStaffIndex(OnLinesStaff) + 1 == builder.CursorSystemStaffCount(OnLinesStaff);
    return !isLastInSystem || symbols.options.lyricsOutsideSystems;
}

bool COcrInterpreter::StandsBelowStaffLikeVerse(const Line& line)
{
    if (!builder.SetCursorToStaffAbove(OnLinesStaff, line.anchorY))
        return false;
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    if (staff.lyricLineCount == 0)
        return line.anchorY - staff.rect.bottom <= FarthestFirstVerse * staff.rect.Height();
    return line.anchorY - staff.lastLyricY <= FarthestNextVerse * staff.rect.Height() &&
           staff.lyricLineCount < MostRecognizedVerses;
}

bool COcrInterpreter::InterpretLyrics(const Line& line)
{
    if (!StandsWhereLyricsDo(line))
        return false;
    const bool isShort = IsShortVerse(line);
    if ((!isShort && IsTooShortForVerse(line.words)) || ReadsLikeDirections(line.words) || StandsBelowAllVerses(line))
        return false;
    const bool hasChords = chordCount >= FewestChordsOnPage;
    const std::vector<CVerticalEventChunk*> events = builder.CollectVerticalEvents(OnLinesStaff);
    const auto isDirection = [&](const SymbolResult& word) {
        return CountLetters(word.Recognized) > 0 && StandsAtRests(events, word.rect);
    };
    SymbolList pieces;
    for (SymbolResult& word : line.words) {
        const CString& text = word.Recognized;
        if (!word.bInserted && !isDirection(word) && !symbols.IsDynamicOrPedalText(word.rect, CountCharacters(text)) &&
            text.FindAnyOf(NeverSung) < 0 && !(hasChords && text.GetLength() > 2 && IsChordName(text)))
            CutIntoSyllables(word, pieces);
    }

    // A few words are directions, such as "poco a poco", unless there is a sign that somebody sings here.
    const int staff = builder.CursorStaffIndex(OnLinesStaff);
    const bool isAboveStaff = StandsAboveNextStaff(line);
    const bool isInRow =
        verseRows.HasRowNear(VerseLineOf(line), RowTolerance()) || StandBelowNotes(builder, OnLinesStaff, pieces);
    const bool isSung = HasHyphenBetweenSyllables(pieces) ||
                        (isInRow && verseRows.IsSung(staff) && (!isAboveStaff || IsVerseBelowItsNotes(line, pieces)) &&
                         !HasTypeOfDirection(line));
    if (!isShort && (CountSingable(pieces) < (isSung ? FewestSyllablesWhereSung : FewestSyllables) ||
                     (!isSung && (isAboveStaff || !CoversItsNotes(pieces)))))
        return false;
    FindExtenders(symbols.UnerasedImage(), BaselineOf(line.words), builder.CursorStaff(OnLinesStaff).Space(), pieces);
    PlaceVerse(builder, OnLinesStaff, symbols.UnerasedImage(), pieces, ChooseVerse(line, pieces));
    if (line.fontHeight > 0)
        builder.NoteLyricSize(line.fontHeight);
    for (SymbolResult& word : line.words)
        word.bInserted |= !isDirection(word);
    InterpretTexts(line, false, false);
    return true;
}

/// Nobody sings there, neither above the word nor elsewhere in its measure or while that rest lasts.
bool COcrInterpreter::StandsAtRests(const std::vector<CVerticalEventChunk*>& events, const CRect& word) const
{
    const int space = builder.CursorStaff(OnLinesStaff).Space();
    const CMeasure* const measure = builder.MeasureAt(OnLinesStaff, word.Center().x).measure;
    bool isAtRest = false, hasRest = false, hasChord = false;
    for (const CVerticalEventChunk* event : events) {
        const RecogRect printed = event->GetRecogRect();
        if (!printed.IsRecognized())
            continue;
        const bool isChord = !event->CollectStems().empty();
        if (isChord && printed.rect.left < word.right + space && word.left - space < printed.rect.right)
            return false;
        isAtRest |= !isChord && OverlapsHorizontally(printed.rect, word);
        (isChord ? hasChord : hasRest) |= event->GetMeasure() == measure;
    }
    return isAtRest || (hasRest && !hasChord);
}

/// Where notes push it down, a verse may stand nearer to the next staff. A direction is no verse below its notes.
bool COcrInterpreter::IsVerseBelowItsNotes(const Line& line, const SymbolList& pieces) const
{
    return ReadsLikeVerse(line.words) && StandBelowNotes(builder, OnLinesStaff, pieces);
}

int COcrInterpreter::ChooseVerse(const Line& line, const SymbolList& pieces)
{
    const VerseLine place = VerseLineOf(line);
    if (verseRows.IsPieceOfLast(place))
        return builder.CursorStaff(OnLinesStaff).lyricLineCount - 1;
    int silent = verseRows.CountSilentAbove(place, RoomAbove(line));
    for (int above = silent; above > 0; --above)
        builder.AddLyricLine(OnLinesStaff, line.anchorY - above * verseRows.Pitch());
    // Some engravers leave no room for the silent ones.
    if (builder.CursorStaff(OnLinesStaff).lyricLineCount == 0 && verseRows.IsOnlyOneOfSeveral(place))
        for (silent = FindVerseByWords(place, pieces); silent > 0; --silent)
            builder.AddLyricLine(OnLinesStaff, line.anchorY);
    const int verse = builder.AddLyricLine(OnLinesStaff, line.anchorY);
    verseRows.Place(place, verse);
    return verse;
}

int COcrInterpreter::FindVerseByWords(const VerseLine& line, const SymbolList& pieces)
{
    std::vector<SymbolList> next;
    for (const LineResult* words : verseRows.LinesOfNextSystem(line))
        next.push_back(SyllablesOf(*words));
    return FindContinuedVerse(CollectEventsBefore(), pieces, next);
}

/// Of the same staff in the system before.
std::vector<CVerticalEventChunk*> COcrInterpreter::CollectEventsBefore()
{
    builder.CopyCursor(OnLinesStaff, OnMarksStaff);
    if (!builder.StepSystemCursor(OnMarksStaff, CScoreBuilder::Previous) ||
        !builder.StepCursor(OnMarksStaff, builder.CursorStaffIndex(OnLinesStaff)))
        return {};
    return builder.CollectVerticalEvents(OnMarksStaff);
}

/// Up to the lowest note or slur of the system, or to the staff.
int COcrInterpreter::RoomAbove(const Line& line) const
{
    const RecogStaff& staff = builder.CursorStaff(OnLinesStaff);
    const int widestSpeck = staff.Space() / 2, top = BoundsOfLine(line.words).top;
    const auto isFree = [&](int y) {
        bool free = true;
        symbols.UnerasedImage().ForEachBlackRunOfRow(y, staff.rect.left, staff.rect.right,
                                                     [&](const Run& run) { free &= run.Length() <= widestSpeck; });
        return free;
    };
    int room = 0;
    while (room < top - staff.rect.bottom && isFree(top - room - 1))
        ++room;
    return room;
}

/// Several directions below one staff are words as well, but stand far apart.
bool COcrInterpreter::CoversItsNotes(const SymbolList& syllables)
{
    int notes = 0;
    for (const CVerticalEventChunk* event : builder.CollectVerticalEvents(OnLinesStaff)) {
        const RecogRect printed = event->GetRecogRect();
        notes += printed.IsRecognized() && printed.rect.right > syllables.front().rect.left &&
                 printed.rect.left < syllables.back().rect.right;
    }
    return MostNotesOnSyllable * int(syllables.size()) >= notes;
}

/// Nearer to the staff below than to what is above, as directions are.
bool COcrInterpreter::StandsAboveNextStaff(const Line& line)
{
    const RecogStaff& above = builder.CursorStaff(OnLinesStaff);
    const CRect box = BoundsOfLine(line.words);
    return IsNearerToStaffBelow(
        line, box.top - (above.lyricLineCount > 0 ? above.lastLyricY + box.Height() : above.rect.bottom));
}

bool COcrInterpreter::IsNearerToStaffBelow(const Line& line, int gapAbove)
{
    return builder.SetCursorToStaffBelow(OnMarksStaff, line.anchorY) &&
           builder.CursorStaff(OnMarksStaff).rect.top - BoundsOfLine(line.words).bottom < gapAbove;
}

/// A few words below as many verses as other systems have are a direction of the next staff.
bool COcrInterpreter::StandsBelowAllVerses(const Line& line) const
{
    return !ReadsLikeVerse(line.words) && !verseRows.HasRoomFor(VerseLineOf(line));
}

bool COcrInterpreter::IsShortVerse(const Line& line)
{
    if (!builder.SetCursorToStaffAbove(OnLinesStaff, line.anchorY))
        return false;
    const SymbolList pieces = SyllablesOf(line.words);
    Phrase phrase;
    for (const SymbolResult& word : line.words)
        phrase.Add(word);
    return verseRows.HasRowNear(VerseLineOf(line), RowTolerance()) && !StandsAboveNextStaff(line) &&
           !StandsBelowAllVerses(line) && !IsDirection(phrase.text) && !ReadsLikeDirections(line.words) &&
           !HasTypeOfDirection(line) && CountSingable(pieces) > 0 && StandBelowNotes(builder, OnLinesStaff, pieces);
}

// What is left

/// Where the user wants no lyrics, they are texts: no word of them is too short, and none is a sign.
void COcrInterpreter::InterpretTexts(const Line& line, bool amongChords, bool isSung)
{
    const auto add = [&](Phrase phrase) {
        for (CString* const text : {&phrase.text, &phrase.marked}) {
            text->ReplaceAll("~", "");
            text->TrimStart();
            text->TrimEnd();
            if (text->Left(1) == "-" && IsLetterByte((*text)[1])) // the end of a slur, or of a beam
                *text = text->MidFrom(1);
        }
        const bool isCopyright = IsCopyright(phrase.text);
        if (isCopyright)
            for (CString* const text : {&phrase.text, &phrase.marked})
                *text = "©" + text->MidFrom(std::max(text->FindAnyOf(" "), 0));
        const CString direction = FindShortDirection(phrase.text);
        if (!direction.IsEmpty())
            phrase.text = phrase.marked = direction;
        // Among chords, a letter and a digit are a chord that has no form here, or one that has lost its start.
        const bool isText = isCopyright || !direction.IsEmpty() || HasWord(phrase.text) ||
                            (isSung && CountLetters(phrase.text) > 0) ||
                            (amongChords && phrase.text.FindAnyOf("ABCDEFGH") == 0 &&
                             (CountLettersAndDigits(phrase.text) > 1 || phrase.text.FindAnyOf("#%?") > 0)) ||
                            (amongChords && phrase.text[0] == '?' && phrase.text.FindAnyOf("ABCDEFG") == 1);
        if ((!isSung && InterpretExpression(phrase.text, phrase.box)) || !isText)
            return;
        const bool isTempo = !phrase.IsItalic() && NamesTempo(phrase.text);
        const StaffLocData* const staff = isTempo             ? symbols.StaffOfTempo(phrase.box)
                                          : phrase.IsItalic() ? symbols.StaffOfDirection(phrase.box)
                                                              : symbols.StaffOfWord(phrase.box);
        // All words of a verse hang on the staff that it is sung to, also those that a high note of the next one nears.
        if (!isSung || !builder.SetCursorToStaffAbove(OnMarksStaff, line.anchorY))
            builder.SetCursorToStaff(OnMarksStaff, staff->staffIndex);
        if (IsInstrumentName(builder.CursorSystem(OnMarksStaff).rect, phrase.box))
            return;
        builder.AddText(OnMarksStaff, phrase.box, phrase.marked, line.fontHeight, phrase.IsItalic());
    };

    int tallest = 0;
    for (const SymbolResult& word : line.words)
        tallest = std::max(tallest, word.rect.Height());
    Phrase phrase;
    const SymbolResult* last = nullptr; // of the phrase
    for (size_t i = 0; i < line.words.size(); ++i) {
        SymbolResult word = line.words[i];
        if (IsBesideHyphen(line.words, i)) // only the whole word would be in a dictionary
            word.SureLetters = CString('!', word.Recognized.GetLength());
        if (word.bInserted || symbols.fingerings.HasRecordCoveredBy(RectToXYWH(word.rect)) ||
            (!symbols.options.suppressChordSymbols && BelongsToDiagram(word)))
            continue;
        const int gap = last != nullptr ? word.rect.left - last->rect.right : 0;
        const bool standsApart = phrase.lastGap > 0 && gap > std::max(tallest, 3 * phrase.lastGap);
        if (last != nullptr && (standsApart || !BelongTogether(*last, word, WidestGapInText * tallest)))
            add(std::exchange(phrase, {}));
        else
            phrase.lastGap = gap;
        phrase.Add(word);
        last = &line.words[i];
    }
    add(phrase);
}

} // namespace vx
