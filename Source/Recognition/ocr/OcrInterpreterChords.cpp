// Chord symbols and rehearsal letters

#include "Recognition/ocr/OcrInterpreter.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/RehearsalMarks.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TypeOfWords.h"
#include "Recognition/ocr/WordList.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/DocumentSettings.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <vector>

namespace vx {

namespace {

constexpr double LeastBoldnessOfMark = 1.42; // by the strokes of chord names
constexpr int FarthestChordOfMark = 2;       // heights of a rehearsal letter
constexpr int ThickestFrame = 3;             // pixels
constexpr double FarthestFrame = 0.7;        // from its letter, by the height of that
constexpr double LeastFrameInk = 0.9;        // of each side
constexpr const char* NoChord = "N.C.";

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
        const bool beginsName = IsChordRoot(text[0]);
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

/// Not the hyphen of a syllable, which is black on all sides like a frame.
bool IsOneLetterOrDigit(const SymbolResult& word)
{
    const QString text = word.Recognized.ToQString();
    return text.size() == 1 && text[0].isLetterOrNumber();
}

/// That of a rehearsal letter, whether the letter's box holds it or not.
std::optional<CRect> FrameAround(const CRunLengthImage& image, const SymbolResult& letter)
{
    if (!IsOneLetterOrDigit(letter))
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
    // A piece of a barline is black on all sides as well, but too narrow to hold a letter.
    const bool isFrame = right >= -1 && top > -ThickestFrame && bottom > -ThickestFrame && hasCorner(frame.top) &&
                         hasCorner(frame.bottom - 2) && 2 * frame.Width() >= frame.Height();
    return isFrame ? std::optional(frame) : std::nullopt;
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
        const auto [name, next] = words[i].CutBehind(end);
        words[i] = name;
        words.insert(words.begin() + long(i) + 1, next);
    }
}

} // namespace

void COcrInterpreter::LearnChords(const std::vector<LineResult>& lines)
{
    chordCount = CountChordNames(lines) + symbols.guitarChords.GetCount();
    chordStrokes = MedianStrokeOfChords(symbols.UnerasedImage(), lines);
}

/// Single letters close above the chords of a system are rehearsal letters without frames. Each has the chord of its
/// place at or below it. A chord that only stands higher than the others, over an ending, has none.
bool COcrInterpreter::AreRehearsalLetters(const LineResult& words, const std::vector<LineResult>& lines) const
{
    const auto isLetter = [&](const SymbolResult& word) {
        return (word.Recognized == "c" || (word.Recognized.GetLength() == 1 && IsCapitalLetter(word.Recognized[0]))) &&
               !StandsOnChord(symbols, word.rect);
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

bool COcrInterpreter::InterpretChordSymbols(const Line& line)
{
    if (!builder.SetCursorToStaffBelow(OnLinesStaff, {BoundsOfLine(line.words).left, line.anchorY}))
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
    if (symbols.options.suppressChordSymbols)
        return true;
    builder.NoteKindOfChord(word.Recognized);
    builder.AddGuitarChord(OnLinesStaff, word.rect, chord, true,
                           symbols.options.chordNamesOnly ? NameOnly : AsInDocument);
    return true;
}

/// Without a frame, it is bolder than the chords beside it, and stands over a barline or before the first note.
bool COcrInterpreter::IsRehearsalLetter(const SymbolResult& word) const
{
    CRect box = word.rect;
    const bool isDynamic = symbols.IsDynamicOrPedalText(box, 1);
    if (!IsOneLetterOrDigit(word) || isDynamic ||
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

} // namespace vx
