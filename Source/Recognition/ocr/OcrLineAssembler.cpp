// From characters to lines. Each rule counts on those before it: judge a change by whole pages.

#include "Recognition/ocr/OcrLineAssembler.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Recognition/ocr/BrokenLetters.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/CurvedQuotationMarks.h"

#include <algorithm>
#include <cctype>
#include <tuple>
#include <utility>

namespace vx {

namespace {

// In pixels
constexpr int FarthestNeighbour = 1000;     // in one line
constexpr int FarthestUnlikeNeighbour = 40; // of less than half or more than twice the size
constexpr int HighestLooseAccent = 20;      // a higher raised glyph must stand close to its line
constexpr int LeastLeftOfExtender = 8;      // times as high is the letter before it
constexpr int WidestCrack = 5;              // between the pieces of one glyph

constexpr double LeastSharedRows = 0.35;                // of the lower one of a character and its line
constexpr double LeastSharedRowsOfFarStroke = 0.6;      // it reaches up from the small letters that follow it
constexpr double HighestRaisedGlyph = 0.75;             // of the line's height
constexpr double HighestQuotationMark = 0.75;           // of small letters
constexpr double HighestPoint = 0.6;                    // of the line's mean character
constexpr double HighestFragment = 0.7;                 // of the stroke beside it
constexpr double LeastDuplicateArea = 0.7;              // of the later character
constexpr double LowestGuess = 0.6, HighestGuess = 1.8; // of the line's mean character

bool IsFlatMark(const SymbolResult& symbol) { return ContainsAnyOf(symbol, "-_,."); }

bool FitsLine(const SymbolResult& symbol, const TextLineState& line)
{
    const CRect &box = symbol.rect, &last = line.rcLine;
    if (box.Height() == 0 ||
        (last.right - box.right > 2 && !ContainsAnyOf(symbol, ",.") && line.lastSymbol.IsRejected()))
        return false;
    const bool hasFlatMark = IsFlatMark(symbol) || IsFlatMark(line.lastSymbol);
    const bool isOfOtherSize = 2 * line.meanCharHeight < box.Height() || line.meanCharHeight > 2 * box.Height();
    if (isOfOtherSize && box.left - last.right > FarthestUnlikeNeighbour && !hasFlatMark)
        return false;
    const bool isFarStroke = box.left - last.right > FarthestUnlikeNeighbour && symbol.Recognized.FindAnyOf("lI1") == 0;
    int sharedRows =
        int((isFarStroke ? LeastSharedRowsOfFarStroke : LeastSharedRows) * std::min(box.Height(), last.Height()));
    if (hasFlatMark || ContainsAnyOf(symbol, "\"") || ContainsAnyOf(line.lastSymbol, "\""))
        sharedRows -= 3;
    return last.bottom >= box.top + sharedRows && last.top <= box.bottom - sharedRows;
}

/// With its signs. Letters that stand as high are those of another verse.
bool IsNumberOfChord(const SymbolResult& symbol) { return ContainsAnyOf(symbol, "0123456789%#+"); }

/// Close behind a small letter, it may stand as high as a tall one would reach.
bool StandsRaisedBehind(const SymbolResult& symbol, const TextLineState& line)
{
    const CRect &box = symbol.rect, &last = line.rcLine;
    const int gap = box.left - last.right, baseline = line.baseX1 != 0 ? line.baseY1 : line.baseY0;
    const int tall = std::max(line.highHeight, TextHeight(line)); // among many raised numbers, only capitals tell
    // The small letters of "sus" make the line's seem lower than they are; a number may then be as high as an "m".
    const double highest = std::max(HighestRaisedGlyph * tall,
                                    IsNumberOfChord(symbol) && box.bottom > last.top ? double(last.Height()) : 0);
    return box.right > last.right && box.top < last.top && 2 * gap <= line.meanCharWidth &&
           box.Height() <= highest + 1 && box.bottom > baseline - tall;
}

/// The German one looks like a small "a".
bool IsClosingQuotationMark(const SymbolResult& symbol, const TextLineState& line)
{
    const int baseline = line.baseX1 != 0 ? line.baseY1 : line.baseY0;
    return symbol.Recognized == "a" && line.lowHeight > 0 &&
           symbol.rect.Height() <= HighestQuotationMark * line.lowHeight &&
           symbol.rect.bottom < baseline - line.lowHeight / 2;
}

bool IsRaisedNextToLine(const SymbolResult& symbol, const TextLineState& line)
{
    const CRect &box = symbol.rect, &last = line.rcLine;
    if (box.right <= last.right || box.top >= last.top)
        return false;
    const int gap = box.left - last.right;
    if (StandsRaisedBehind(symbol, line))
        return true;
    return box.bottom >= last.top && box.Height() < HighestRaisedGlyph * last.Height() &&
           (box.Height() < HighestLooseAccent || gap < 2 * box.Width());
}

int SharedRows(const SymbolResult& symbol, const TextLineState& line)
{
    return std::min(symbol.rect.bottom, line.rcLine.bottom) - std::max(symbol.rect.top, line.rcLine.top);
}

/// Where the next letter of a line is looked for.
auto PlaceOf(TextLineState& line)
{
    return std::tie(line.rcLine.top, line.rcLine.bottom, line.baseX0, line.baseY0, line.baseX1, line.baseY1);
}
using LinePlace = std::tuple<int, int, int, int, int, int>;

/// The 7 of a chord is no piece of the letter before it, however close it stands.
bool IsRaisedFigure(const SymbolResult& letter, const SymbolResult& figure)
{
    return figure.IsAccepted() && IsNumberOfChord(figure) && figure.rect.top < letter.rect.top &&
           figure.rect.bottom < letter.rect.bottom;
}

/// The right box reaches back over half of that width.
bool ReachesBack(const SymbolResult& left, const SymbolResult& right, int width)
{
    const int shared = left.rect.right - right.rect.left;
    return shared > 0 && shared >= width / 2;
}

bool BeginsWithAnyOf(const SymbolResult& symbol, const char* set) { return symbol.Recognized.FindAnyOf(set) == 0; }

/// A glyph that has fallen apart leaves pieces that are rejected, or that pass for bare strokes.
bool MayBeOneGlyph(const TextLineState& line, const SymbolResult& left, const SymbolResult& right)
{
    const int gap = right.rect.left - left.rect.right;
    if (right.rect.Width() > left.rect.Height() && right.rect.Height() <= left.rect.Height() / LeastLeftOfExtender)
        return false; // the line that holds a syllable
    if (left.IsRejected() && gap < WidestCrack && (right.IsRejected() || right.rect.Width() < 2 * left.rect.Width()))
        return true;
    return BeginsWithAnyOf(left, "lI") && BeginsWithAnyOf(right, "lI*") && gap <= left.rect.Width() &&
           (right.rect.Height() < HighestFragment * left.rect.Height() ||
            (BeginsWithAnyOf(right, "lI") && !IsCapitalHeight(line, left.rect) && !IsCapitalHeight(line, right.rect)));
}

bool IsLetter(const CString& text) { return std::isalpha(uint8_t(text[0])) != 0 || uint8_t(text[0]) >= 0x80; }

/// No word goes on behind a figure.
bool IsLigatureBefore(const SymbolResult& figure, const SymbolResult& letter)
{
    return figure.Line == letter.Line && std::isdigit(uint8_t(figure.Recognized[0])) != 0 &&
           figure.Alternative.GetLength() > 1 && figure.Alternative[0] == 'f' && IsLetter(letter.Recognized) &&
           letter.rect.left - figure.rect.right < letter.rect.Width() / 3;
}

/// Of three commas, the one that stands a little apart
bool IsCommaBeforeMark(const SymbolList& symbols, size_t first)
{
    return first + 2 < symbols.size() && symbols[first + 2].Recognized == "," &&
           symbols[first + 2].Line == symbols[first].Line &&
           symbols[first + 2].rect.left - symbols[first + 1].rect.right <=
               symbols[first + 1].rect.left - symbols[first].rect.right;
}

int Area(const CRect& rect) { return rect.Width() * rect.Height(); }

void SortInReadingOrder(SymbolList& list)
{
    std::stable_sort(list.begin(), list.end(), [](const SymbolResult& a, const SymbolResult& b) {
        return std::tie(a.sLine, a.rect.left, a.rect.top) < std::tie(b.sLine, b.rect.left, b.rect.top);
    });
}

} // namespace

bool HoldsText(const SymbolResult& symbol)
{
    const std::string_view text(symbol.Recognized);
    return std::any_of(text.begin(), text.end(),
                       [](uint8_t byte) { return byte >= 0x80 || std::isalnum(byte) || byte == '&' || byte == '%'; });
}

COcrLineAssembler::COcrLineAssembler(CCharRecognizer& recognizer)
    : recognizer(recognizer), results(recognizer.results), symbols(results.symbols)
{}

void COcrLineAssembler::Run(const CProgressInterface* progress)
{
    BuildLines();
    SortInReadingOrder(symbols);
    MarkLinesWithoutText();
    JoinPoints();
    JoinQuotationMarks();
    MergeFragments(progress);
    RemoveDuplicates();
    FixSignsOfChords();
    AcceptGuesses();

    // The characters of earlier readings take part too, so their words are made anew.
    results.words.clear();
    results.unreadWords.clear();
    BuildWords();
    SortInReadingOrder(results.words);
    results.lines.clear();
    results.BuildLineResultsFromWords();
    results.lineInfos.clear();
    std::transform(lines.begin(), lines.end(), std::back_inserter(results.lineInfos), InfoOfLine);
}

/// Afterwards the lines are in order from the top, and the characters that belong to none are gone.
void COcrLineAssembler::BuildLines()
{
    std::stable_sort(symbols.begin(), symbols.end(), [](auto& a, auto& b) { return a.rect.left < b.rect.left; });
    ReadCurvedQuotationMarks(symbols);
    JoinBrokenLetters(recognizer, symbols);
    SymbolList inLines, leftOut;
    for (SymbolResult& symbol : std::exchange(symbols, {})) {
        if (TextLineState* line = FindLineFor(symbol)) {
            const LinePlace before = PlaceOf(*line);
            const bool isQuotationMark = IsClosingQuotationMark(symbol, *line);
            const bool isRaised = isQuotationMark || (IsNumberOfChord(symbol) && StandsRaisedBehind(symbol, *line));
            if (isQuotationMark)
                symbol.Recognized = "\"";
            AddSymbolToLine(*line, symbol);
            if (isRaised) // what follows stands as high as the letters before it
                PlaceOf(*line) = before;
        }
        else if (symbol.IsAccepted()) {
            lines.push_back(StartLine(symbol));
            symbol.Line = lines.back().nLine = int(lines.size());
        }
        else {
            symbol.Line = 0;
            leftOut.push_back(symbol);
            continue;
        }
        inLines.push_back(symbol);
    }
    const auto isApostropheWithoutText = [&](const SymbolResult& mark) {
        return ContainsAnyOf(mark, "'") && std::none_of(inLines.begin(), inLines.end(), [&](const SymbolResult& other) {
                   return other.Line == mark.Line && HoldsText(other);
               });
    };
    for (const SymbolResult& symbol : inLines)
        (isApostropheWithoutText(symbol) ? leftOut : symbols).push_back(symbol);
    std::stable_sort(leftOut.begin(), leftOut.end(), [](auto& a, auto& b) { return a.rect.left > b.rect.left; });
    std::for_each(leftOut.begin(), leftOut.end(), [&](SymbolResult& symbol) { JoinLineBehind(symbol); });

    PartDynamicsFromVerses();
    std::stable_sort(lines.begin(), lines.end(), [](auto& a, auto& b) { return a.baseY0 < b.baseY0; });
    for (SymbolResult& symbol : symbols)
        symbol.sLine = SortedLineBase + 1 + int(&LineOf(symbol) - lines.data());
}

/// The f of a singer may stand right before the syllable of its note, but reaches higher than any letter of the verse.
void COcrLineAssembler::PartDynamicsFromVerses()
{
    constexpr const char* TallLetters = "bdfhklABDEFGHIJKLMNPRT"; // but none that has a small twin, as C
    constexpr int FewestTallLetters = 3;
    for (SymbolResult& letter : symbols) {
        if (letter.Recognized != "f")
            continue;
        const int highest = letter.rect.top + letter.rect.Height() / 4;
        int lower = 0, others = 0;
        for (const SymbolResult& other : symbols)
            if (&other != &letter && other.Line == letter.Line && BeginsWithAnyOf(other, TallLetters))
                ++others, lower += other.rect.top >= highest;
        if (others < FewestTallLetters || lower < others)
            continue;
        lines.push_back(StartLine(letter));
        letter.Line = lines.back().nLine = int(lines.size());
    }
}

/// No line begins with a rejected glyph. When the networks have a guess for it, or it may be the start of a chord, it
/// belongs to the letter behind it, and so does an apostrophe; otherwise that stays in the line that it has.
void COcrLineAssembler::JoinLineBehind(SymbolResult& glyph)
{
    const auto isApostropheBefore = [&](const SymbolResult& letter) {
        const CRect &box = glyph.rect, &next = letter.rect;
        if (ContainsAnyOf(letter, "'")) // the other stroke of a quotation mark
            return next.left > box.left && next.left - box.right <= next.Height() && std::abs(next.top - box.top) <= 1;
        return HoldsText(letter) && next.left > box.left && 3 * (next.left - box.right) <= next.Height() &&
               box.Height() > box.Width() && 2 * box.Height() <= next.Height() + 2 &&
               4 * box.Height() >= next.Height() && box.bottom < next.Center().y &&
               box.bottom > next.top - next.Height() / 2;
    };
    const auto letter = std::find_if(symbols.begin(), symbols.end(), isApostropheBefore);
    if (letter != symbols.end()) {
        glyph.Recognized = "'";
        glyph.Group = SymbolGroup::SecondReading;
        glyph.Line = letter->Line;
        symbols.insert(letter, glyph);
        return;
    }
    const auto isNextLetter = [&](const SymbolResult& letter) {
        const CRect &box = glyph.rect, &next = letter.rect;
        const int sharedRows = std::min(box.bottom, next.bottom) - std::max(box.top, next.top);
        return HoldsText(letter) && next.left > box.left && next.left - box.right <= next.Height() / 2 &&
               2 * sharedRows > std::max(box.Height(), next.Height()) &&
               (!glyph.Guess.IsEmpty() || (ContainsAnyOf(letter, "ABCDEFG%#m7/") && HasManyCapitals(LineOf(letter))));
    };
    const auto next = std::find_if(symbols.begin(), symbols.end(), isNextLetter);
    if (next == symbols.end()) {
        if (glyph.Line != 0)
            symbols.push_back(glyph);
        return;
    }
    glyph.Line = next->Line;
    symbols.insert(next, glyph);
}

/// The nearest line that the character fits into, unless that one hardly shares rows with it; or else the nearest one
/// that it stands above like an accent. An apostrophe and the raised number of a chord belong to that one, even if
/// others before them stand as high.
TextLineState* COcrLineAssembler::FindLineFor(const SymbolResult& symbol)
{
    TextLineState *best = nullptr, *below = nullptr;
    const auto gapTo = [&](const TextLineState* line) {
        return line == nullptr ? FarthestNeighbour : symbol.rect.left - line->rcLine.right;
    };
    for (TextLineState& line : lines) {
        if (FitsLine(symbol, line)) {
            if (gapTo(&line) < gapTo(best) &&
                (best == nullptr || 2 * SharedRows(symbol, line) >= SharedRows(symbol, *best)))
                best = &line;
        }
        else if (IsRaisedNextToLine(symbol, line) && gapTo(&line) < gapTo(below)) {
            below = &line;
        }
    }
    const bool mayStandRaised = IsNumberOfChord(symbol) || ContainsAnyOf(symbol, "'");
    const bool belongsBelow = best != nullptr && below != nullptr && mayStandRaised &&
                              StandsRaisedBehind(symbol, *below) && gapTo(best) > FarthestUnlikeNeighbour;
    return best != nullptr && !belongsBelow ? best : below;
}

void COcrLineAssembler::MarkLinesWithoutText()
{
    for (auto first = symbols.begin(), end = first; first != symbols.end(); first = end) {
        end = EndOfLine(first);
        if (std::none_of(first, end, HoldsText))
            std::for_each(first, end, [](SymbolResult& symbol) { symbol.Group = SymbolGroup::Rejected; });
    }
}

/// A small point above another one or above a comma is a part of it.
void COcrLineAssembler::JoinPoints()
{
    const auto isPoint = [&](const SymbolResult& symbol) {
        return (symbol.IsRejected() || ContainsAnyOf(symbol, ".,'")) &&
               symbol.rect.Height() < HighestPoint * LineOf(symbol).meanCharHeight;
    };
    for (size_t i = 0; i + 1 < symbols.size(); ++i) {
        SymbolResult &first = symbols[i], &second = symbols[i + 1];
        const bool isFirstLower = first.rect.top > second.rect.top;
        const SymbolResult &upper = isFirstLower ? second : first, &lower = isFirstLower ? first : second;
        if (first.Line == second.Line && upper.Recognized == "!" && lower.Recognized == "." &&
            lower.rect.Center().x >= upper.rect.left && lower.rect.Center().x <= upper.rect.right) {
            first.rect.UnionWith(second.rect); // read without its point
            first.Recognized = "!";
            symbols.erase(symbols.begin() + long(i) + 1);
            continue;
        }
        const bool standAbove = upper.rect.bottom < lower.rect.top && upper.rect.right > lower.rect.left &&
                                upper.rect.left < lower.rect.right;
        if (first.Line != second.Line || !standAbove || !isPoint(upper) || !isPoint(lower) || lower.IsRejected() ||
            upper.rect.Height() > upper.rect.Width() + 1)
            continue;
        first.Recognized = lower.Recognized == "." ? ":" : ";";
        first.Group = SymbolGroup::Recognized;
        first.rect.UnionWith(second.rect);
        symbols.erase(symbols.begin() + long(i) + 1);
    }
}

/// Straight ones are two strokes, of which one may look like another sign, and those that open a German phrase two
/// commas.
void COcrLineAssembler::JoinQuotationMarks()
{
    const auto isStroke = [](const SymbolResult& mark) {
        return ContainsAnyOf(mark, "'") || (mark.IsRejected() && mark.rect.Height() > mark.rect.Width());
    };
    for (size_t i = 0; i + 1 < symbols.size(); ++i) {
        SymbolResult& left = symbols[i];
        const SymbolResult& right = symbols[i + 1];
        const CRect &a = left.rect, &b = right.rect;
        const bool areLow = left.Recognized == "," && right.Recognized == "," && b.left - a.right <= a.Width() &&
                            !IsCommaBeforeMark(symbols, i);
        const bool areAlike = std::abs(a.top - b.top) <= 1 && std::abs(a.bottom - b.bottom) <= 1 &&
                              b.left - a.right <= std::min(a.Height(), 2 * std::max(a.Width(), b.Width()));
        if (left.Line != right.Line || !areAlike || (!areLow && (!isStroke(left) || !isStroke(right))) ||
            (left.IsRejected() && right.IsRejected()))
            continue;
        left.Recognized = "\"";
        left.Group = SymbolGroup::Recognized;
        left.Guess.Clear();
        left.rect.UnionWith(b);
        symbols.erase(symbols.begin() + long(i) + 1);
    }
}

/// What was read on the reference image may hold its neighbour's ink too.
void COcrLineAssembler::MergeFragments(const CProgressInterface* progress)
{
    for (size_t i = 0; i + 1 < symbols.size(); ++i) {
        if (progress != nullptr && progress->IsProgressCancelled())
            return;
        SymbolResult &left = symbols[i], &right = symbols[i + 1];
        if (left.Line != right.Line)
            continue;
        if (left.Group == SymbolGroup::SecondReading && ReachesBack(left, right, right.rect.Width())) {
            symbols.erase(symbols.begin() + i + 1);
        }
        else if (right.Group == SymbolGroup::SecondReading && ReachesBack(left, right, left.rect.Width())) {
            right.rect.UnionWith(left.rect);
            symbols.erase(symbols.begin() + i);
        }
        else if (MayBeOneGlyph(LineOf(left), left, right) && TryMergePair(left, right)) {
            symbols.erase(symbols.begin() + i + 1);
        }
    }
}

bool COcrLineAssembler::TryMergePair(SymbolResult& left, const SymbolResult& right)
{
    const bool areCutApart = left.Group == SymbolGroup::CutPiece && right.Group == SymbolGroup::CutPiece;
    if (areCutApart || IsRaisedFigure(left, right))
        return false;
    CRect both;
    both.Union(left.rect, right.rect);
    const CString text = recognizer.ReadReference(both);
    if (text.IsEmpty())
        return false;
    left.Group = SymbolGroup::Recognized;
    left.rect = both;
    left.Recognized = text;
    left.Alternative.Clear();
    left.isSure = false;
    return true;
}

void COcrLineAssembler::RemoveDuplicates()
{
    const auto isDuplicate = [](const SymbolResult& first, const SymbolResult& later) {
        CRect shared;
        shared.Intersect(first.rect, later.rect);
        return first.Recognized == later.Recognized && Area(shared) >= LeastDuplicateArea * Area(later.rect);
    };
    symbols.erase(std::unique(symbols.begin(), symbols.end(), isDuplicate), symbols.end());
}

/// Beside a character that has been read, the networks are right about one that has not. They also know better when a
/// digit or a sign stands beside a letter, unless it is a one: that is a bare stroke to them.
void COcrLineAssembler::AcceptGuesses()
{
    const auto isDoubtful = [](const SymbolResult& glyph, const SymbolResult& letter) {
        return glyph.IsRejected()
                   ? HoldsText(letter)
                   : IsLetter(letter.Recognized) && !IsLetter(glyph.Recognized) && glyph.Recognized != "1";
    };
    const auto acceptBeside = [&](const SymbolResult& letter, SymbolResult& glyph) {
        if (letter.Line != glyph.Line || !letter.IsAccepted() || glyph.Guess.IsEmpty() || !isDoubtful(glyph, letter))
            return;
        const TextLineState& line = LineOf(glyph);
        const int gap = std::max(letter.rect.left - glyph.rect.right, glyph.rect.left - letter.rect.right);
        if (gap > line.meanCharWidth || glyph.rect.Height() < LowestGuess * line.meanCharHeight ||
            glyph.rect.Height() > HighestGuess * line.meanCharHeight)
            return;
        glyph.Recognized = glyph.Guess;
        glyph.Group = SymbolGroup::Recognized;
        glyph.Alternative.Clear();
    };
    for (size_t i = 1; i < symbols.size(); ++i) {
        acceptBeside(symbols[i - 1], symbols[i]);
        if (IsLigatureBefore(symbols[i - 1], symbols[i]))
            symbols[i - 1].Recognized = symbols[i - 1].Alternative;
    }
    for (size_t i = symbols.size(); i-- > 1;)
        acceptBeside(symbols[i], symbols[i - 1]);
}

const TextLineState& COcrLineAssembler::LineOf(const SymbolResult& symbol) const
{
    return *std::find_if(lines.begin(), lines.end(),
                         [&](const TextLineState& line) { return line.nLine == symbol.Line; });
}

SymbolList::iterator COcrLineAssembler::EndOfLine(SymbolList::iterator first) const
{
    return std::find_if(first, symbols.end(), [&](const SymbolResult& symbol) { return symbol.Line != first->Line; });
}

bool IsOneOf(const SymbolResult& symbol, const char* letters)
{
    return symbol.IsAccepted() && symbol.Recognized.GetLength() == 1 && ContainsAnyOf(symbol, letters);
}

} // namespace vx
