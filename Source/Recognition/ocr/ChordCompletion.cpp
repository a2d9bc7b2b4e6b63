/*
 * Finishes the chord names among the words that the recognizer has read, and changes its results
 * in place. Each line is first judged by how many of its words are like names. In a line that may
 * hold chords, misread roots are put right, touching names are cut apart, and then the words of
 * each name are joined and read again as a PrintedChord. In the other lines, only rings inside
 * words are turned into letters. At the end the names are weighed against the unreadable words of
 * the whole page, and words that lie inside a completed name are dropped.
 */
#include "Recognition/ocr/ChordCompletion.h"

#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/PrintedChord.h"
#include "Recognition/page/RectGeometry.h"

#include <algorithm>
#include <climits>
#include <string>

namespace vx {

namespace {

constexpr const char* LikeB = "ß";

// Between the parts of a name, by its height
constexpr double WidestGap = 0.5, WidestGapAtStroke = 0.33, WidestGapBehindScrap = 0.35;

constexpr int LongestPart = 3; // letters, such as "maj" or "sus"

// Counted in words with letters that are no names, in lines that may hold chords. With five of
// them no name is doubted, however few names there are.
constexpr size_t FewestIllegibleNames = 6;
constexpr double LeastIllegibleShare = 2; // by the names that can be read

bool IsLikeName(const SymbolResult& word) { return IsChordName(word.Recognized) || IsWornChordName(word.Recognized); }
bool HasLetter(const SymbolResult& word) { return CountLetters(word.Recognized) > 0; }

/// On a worn page, a line of chords may hold more scraps than names.
bool MayHoldChords(const LineResult& words)
{
    const auto names = std::count_if(words.begin(), words.end(), IsLikeName),
               withLetters = std::count_if(words.begin(), words.end(), HasLetter);
    const auto isLongName = [](const SymbolResult& word) {
        return word.Recognized.GetLength() > 1 && IsChordName(word.Recognized);
    };
    // For this test a lone name needs a second character, since an "A" by itself may be an
    // ordinary word.
    const bool isSingleName = names == 1 && withLetters <= 2 && std::any_of(words.begin(), words.end(), isLongName);
    // With two names the last test allows six words with letters, but not seven.
    return ReadsLikeChords(words) || isSingleName || (names > 1 && 3 * names >= withLetters);
}

bool IsNumber(const CString& text) { return text.LeadingRunIn("0123456789.-_") == text; }

bool HasMark(const SymbolResult& word) { return word.Recognized.FindAnyOf(MarksOfLetters) >= 0; }

void AddNote(const SymbolResult& name, const std::string& reason, OcrResults& results)
{
    results.notes.push_back({name.rect, "chord", reason + " -> " + name.Recognized.ToStdString()});
}

void AddNoteOnOtherLine(const LineResult& words, OcrResults& results)
{
    std::string names;
    for (const SymbolResult& word : words)
        if (IsLikeName(word))
            names += " " + word.Recognized.ToStdString();
    const auto withLetters = std::count_if(words.begin(), words.end(), HasLetter);
    if (withLetters > 0)
        results.notes.push_back(
            {BoundsOfLine(words), "no chords",
             "like names are, of " + std::to_string(withLetters) + " words:" + (names.empty() ? " none" : names)});
}

/// Completes the names of one line.
class LineOfChords
{
public:
    LineOfChords(LineResult& words, CCharRecognizer& recognizer) : words(words), recognizer(recognizer) {}

    /// Notes where they stand.
    void Complete(std::vector<CRect>& names)
    {
        // This comes first, because a cut needs a text that begins with a root and symbols that
        // spell the same text.
        for (SymbolResult& word : words)
            ReadRoot(word);
        // A cut puts the rest of the word at i + 1, where this loop comes next, so three names
        // that touch are separated one after the other.
        for (size_t i = 0; i < words.size(); ++i)
            CutBeforeNextName(i);
        for (size_t i = 0; i < words.size(); ++i) {
            size_t next = FindNextName(i);
            PrintedChord chord(Joined(i, next), recognizer);
            if (!chord.HasRoot())
                continue;
            const size_t notesBefore = recognizer.results.notes.size();
            // The name is read up to the left edge of the next word.
            SymbolResult read = chord.ReadWhole(StartOf(next));
            // The box of the name may have grown. At a height of 40 a gap of 24 was too wide, but
            // a flat 10 wide in between leaves no more than 14, which is within the limit of 20.
            if (next < words.size() && GoesOn(read, words[next])) { // now that it has its flat
                recognizer.results.notes.resize(notesBefore);       // which told of half a name
                next = FindNextName(next);
                read = PrintedChord(Joined(i, next), recognizer).ReadWhole(StartOf(next));
            }
            if (IsBehindScrap(i))
                DoubtStart(read, "the scrap before it may be its start");
            else if (chord.LacksStart(i > 0 ? words[i - 1].rect.right : 0))
                DoubtStart(read, "ink that nobody has read stands close before it");
            const CString& before = words[i].Recognized;
            // The new reading replaces the words if the old text already looked like a chord in
            // some way, or if the new one is a name without any mark. Otherwise the words stay as
            // they are, and those behind this one get their own turn.
            if (IsChordName(before) || FindNextChordName(before) > 0 || before.FindAnyOf("%#") >= 0 ||
                (IsChordName(read.Recognized) && !HasMark(read))) {
                words[i] = read;
                words.erase(words.begin() + long(i) + 1, words.begin() + long(next));
            }
            // Noted even when the words were kept; the box is then that of the first word alone.
            names.push_back(words[i].rect);
        }
    }

private:
    // The blank keeps SureLetters in step with the text, which is one character longer now.
    void DoubtStart(SymbolResult& name, const char* reason)
    {
        name.Recognized = "*" + name.Recognized;
        name.SureLetters = " " + name.SureLetters;
        name.Rivals.clear();
        AddNote(name, reason, recognizer.results);
    }

    /// No name begins with a figure or a sharp s, which some hand-written letters look like.
    void ReadRoot(SymbolResult& word)
    {
        const CString& text = word.Recognized;
        // What follows must fit a root: "6m7" becomes "Gm7", while "69" and "6/9" stay figures.
        const bool isG = text.Find("6%") == 0 || text.Find("6#") == 0 || text.Find("6ff") == 0 || text.Find("6m") == 0,
                   isB = text.Find(LikeB) == 0;
        // The word's first symbol has the same line and left edge. Without one nothing changes,
        // since word and symbol have to go on spelling the same text for CutBeforeNextName.
        const auto letter = std::find_if(recognizer.results.symbols.begin(), recognizer.results.symbols.end(),
                                         [&](const SymbolResult& symbol) {
                                             return symbol.Line == word.Line && symbol.rect.left == word.rect.left &&
                                                    (symbol.Recognized == "6" || symbol.Recognized == LikeB);
                                         });
        if ((!isG && !isB) || letter == recognizer.results.symbols.end())
            return;
        word.Recognized = (isG ? "G" : "B") + text.MidFrom(letter->Recognized.GetLength());
        // The old length is needed here, as the "ß" may take more than one character of the
        // string. So the symbol is overwritten only afterwards.
        if (isB && !word.SureLetters.IsEmpty())
            word.SureLetters = " " + word.SureLetters.MidFrom(letter->Recognized.GetLength());
        letter->Recognized = isG ? "G" : "B";
        letter->Guess = "";
        AddNote(word, "no name begins with what its root was taken for", recognizer.results);
    }

    /// Inside a name, a capital is the bass behind a stroke. Another one begins a name that touches this one.
    void CutBeforeNextName(size_t i)
    {
        const SymbolResult whole = words[i];
        SymbolList letters;
        CString text;
        for (const SymbolResult& symbol : recognizer.results.symbols)
            if (symbol.Line == whole.Line && Encloses(whole.rect, symbol.rect)) {
                letters.push_back(symbol);
                text += symbol.Recognized;
            }
        // Symbols that spell something else cannot tell where to cut. A text that begins with a
        // root also ensures that there is a first letter below.
        if (text != whole.Recognized || text.FindAnyOf(ChordRootsAsRead) != 0)
            return;
        int place = letters.front().Recognized.GetLength();
        // The place is the number of characters before the letter: in "CG7" it is 1 at the G, so
        // "C" and "G7" are tested as names. The first place that passes is taken.
        for (size_t next = 1; next < letters.size(); place += letters[next++].Recognized.GetLength()) {
            if (!BeginsName(letters, next) || !IsWornChordName(text.Left(place)) ||
                !IsWornChordName(text.MidFrom(place)))
                continue;
            auto [name, other] = whole.CutBehind(place);
            name.rect.right = other.rect.left = letters[next].rect.left;
            words[i] = name;
            words.insert(words.begin() + long(i) + 1, other);
            AddNote(words[i], "the next name touches it", recognizer.results);
            return;
        }
    }

    /// Raised figures and rings may look like small capitals, and a worn stroke may be a part of the letter before it.
    bool BeginsName(const SymbolList& letters, size_t i) const
    {
        const SymbolResult &before = letters[i - 1], &letter = letters[i];
        const CRect &root = letters.front().rect, &box = letter.rect;
        // Beside a root 30 pixels high, the top and the bottom of a capital may each be off by 5.
        const int tolerance = root.Height() / 6;
        // A stroke before the capital would make it a bass, and so might ink between the two
        // letters that belongs to neither.
        return letter.isSure && before.isSure && letter.Recognized.FindAnyOf(ChordRoots) == 0 &&
               before.Recognized.FindAnyOf("/1lI|)(,") < 0 && std::abs(box.top - root.top) <= tolerance &&
               std::abs(box.bottom - root.bottom) <= tolerance &&
               recognizer.CountReferenceInk({before.rect.right + 1, box.top, box.left - 1, box.bottom}) == 0;
    }

    int StartOf(size_t word) const { return word < words.size() ? words[word].rect.left : INT_MAX; }

    SymbolResult Joined(size_t first, size_t end) const
    {
        SymbolResult whole = words[first];
        for (size_t i = first + 1; i < end; ++i)
            whole.Merge(words[i]);
        return whole;
    }

    /// The words before it go on with the one at the start.
    size_t FindNextName(size_t start) const
    {
        // The name is joined anew for each word, because its right edge, its height and its last
        // character decide whether the next one belongs to it. The result is at least start + 1.
        size_t next = start + 1;
        while (next < words.size() && GoesOn(Joined(start, next), words[next]))
            ++next;
        return next;
    }

    bool GoesOn(const SymbolResult& name, const SymbolResult& word) const
    {
        const int gap = word.rect.left - name.rect.right, height = name.rect.Height();
        const bool isOtherWord = CountLetters(word.Recognized) > LongestPart && IsKnownWord(word.Recognized);
        if (gap > WidestGap * height || IsTripletBelowEnd(name, word) ||
            name.Recognized.FindAnyOf(ChordRootsAsRead) != 0 || isOtherWord)
            return false;
        const bool isPlus = word.Recognized.GetLength() == 1 && recognizer.IsCrossAt(word.rect); // it looks like an F
        const bool mayBeBass = word.Recognized.FindAnyOf(ChordRootsAsRead) == 0 && !isPlus;
        // The name is not empty here, so without a stroke the negative result differs from its
        // last place. "C/" goes on with "G" and "C" with "m7", but "C" does not with "G", nor "C/"
        // with "7".
        const bool lacksBass = name.Recognized.FindAnyOf("/") == name.Recognized.GetLength() - 1;
        // When the texts do not fit, a gap below a third of the height will still do if the print
        // shows a stroke at the end of the name.
        return mayBeBass == lacksBass ||
               (gap < WidestGapAtStroke * height && PrintedChord(name, recognizer).EndsInStroke());
    }

    /// With its stroke, or what is left of a round letter, it may be the start of this name.
    bool IsBehindScrap(size_t i) const
    {
        if (i == 0)
            return false;
        const CString& before = words[i - 1].Recognized;
        const int gap = words[i].rect.left - words[i - 1].rect.right, height = words[i].rect.Height();
        const bool isScrap = before.FindAnyOf("/(") >= 0 && !IsChordName(before) && !IsNumber(before);
        const CString rest = before.Left(before.GetLength() - 1), end = before.Right(1);
        // The last character is a mark, and the rest is a whole name or has a mark of its own.
        const bool lacksEnd = end.FindAnyOf(MarksOfLetters) == 0 && IsWornChordName(before) &&
                              (IsChordName(rest) || rest.FindAnyOf(MarksOfLetters) >= 0);
        const bool endsInSpecks = end.FindAnyOf(".,:;'") == 0 && IsChordName(rest); // of a stroke
        return (isScrap || lacksEnd || endsInSpecks) && gap < WidestGapBehindScrap * height;
    }

    LineResult& words;
    CCharRecognizer& recognizer;
};

/// Where most names cannot be read, the others are what is left of longer ones.
void DoubtNamesOnIllegiblePage(OcrResults& results)
{
    // The pointers stay valid, since only notes are added below, and no words or lines.
    std::vector<SymbolResult*> names;
    size_t others = 0;
    for (LineResult& words : results.lines) {
        if (!MayHoldChords(words))
            continue;
        for (SymbolResult& word : words)
            if (IsChordName(word.Recognized))
                names.push_back(&word);
            else
                others += CountLetters(word.Recognized) > 0;
    }
    // With four names, eight other words cast doubt on them and seven do not. With two names it
    // takes six, the least number.
    if (others < FewestIllegibleNames || others < LeastIllegibleShare * names.size())
        return;
    for (SymbolResult* const name : names) {
        name->Recognized += "*";
        name->SureLetters += " ";
        name->Rivals.clear();
        AddNote(*name, "most names on the page cannot be read", results);
    }
}

/// Inside a word, the ring of a half-diminished chord is an "o" in some hand-written letters.
void ReadRingsAsLetters(SymbolResult& word)
{
    const CString ring("m7b5"), text = word.Recognized;
    const int place = text.Find(ring), end = place + ring.GetLength();
    // "Lm7b5ve" becomes "Love", but "Em7b5" is a chord and keeps its ring.
    if (place < 0 || CountLetters(text) <= 2 || IsChordName(text))
        return;
    word.Recognized = text.Left(place) + "o" + text.MidFrom(end);
    if (word.SureLetters.GetLength() == text.GetLength())
        word.SureLetters = word.SureLetters.Left(place) + " " + word.SureLetters.MidFrom(end);
    // Each pass removes one ring and makes the text shorter, so this ends when none is left or the
    // text passes as a chord.
    ReadRingsAsLetters(word);
}

} // namespace

void CompleteChordNames(CCharRecognizer& recognizer)
{
    std::vector<LineResult>& lines = recognizer.results.lines;
    std::vector<CRect> names;
    for (LineResult& words : lines)
        if (MayHoldChords(words))
            LineOfChords(words, recognizer).Complete(names);
        else {
            AddNoteOnOtherLine(words, recognizer.results);
            std::for_each(words.begin(), words.end(), ReadRingsAsLetters);
        }

    // This comes before the pieces are removed, so those with letters in a line of chords still
    // count as unreadable words.
    DoubtNamesOnIllegiblePage(recognizer.results);
    // A piece may stand in another line than its name, so all lines are searched. The name itself
    // stays because its box is equal.
    const auto isPieceOfName = [&](const SymbolResult& word) {
        return std::any_of(names.begin(), names.end(),
                           [&](const CRect& name) { return name != word.rect && Encloses(name, word.rect); });
    };
    for (LineResult& words : lines)
        words.erase(std::remove_if(words.begin(), words.end(), isPieceOfName), words.end());
    lines.erase(std::remove_if(lines.begin(), lines.end(), [](const LineResult& words) { return words.empty(); }),
                lines.end());
}

} // namespace vx
