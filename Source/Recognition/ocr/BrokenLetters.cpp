/*
 * Puts letters that were read in pieces back together, by comparing the texts and boxes of
 * neighbouring symbols. JoinBrokenLetters changes the list in place: it first cuts level strokes
 * that two letters share, then tests each symbol with those that begin no further right than just
 * past its right edge, and merges the first pair that one of the ArePiecesOf tests accepts. These
 * tests change nothing themselves. The list has to be sorted by left sides, since both passes stop
 * at the first symbol that begins too far to the right.
 */
#include "Recognition/ocr/BrokenLetters.h"

#include "Recognition/ocr/CharRecognizer.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

constexpr double WidestStroke = 0.65;                      // of the rest of its "m"
constexpr double LowestZ = 0.8, HighestZ = 1.8;            // by its width; an equals sign is lower
constexpr double LeastShared = 0.6;                        // of the width of the shorter stroke
constexpr int WidestGap = 1, UnevenEnds = 1, Lowering = 2; // pixels
constexpr int RowsForUnevenRow = 8;                        // the arch of a large "m" rises above its first stroke

bool IsStroke(const SymbolResult& symbol)
{
    // A stroke that came off may fit no class, so a rejected symbol counts as well; ArePiecesOfI
    // narrows this by asking for an accepted one.
    return symbol.IsRejected() || symbol.Recognized == "l" || symbol.Recognized == "I" || symbol.Recognized == "1";
}

bool StandAlike(const CRect& a, const CRect& b)
{
    // Strokes 24 high may differ by 24 / 8 = 3 rows at the top, but by 1 at the bottom. Below 16
    // rows the limit is 1 at both ends.
    const int uneven = std::max(UnevenEnds, std::min(a.Height(), b.Height()) / RowsForUnevenRow);
    return std::abs(a.top - b.top) <= uneven && std::abs(a.bottom - b.bottom) <= UnevenEnds;
}

/// An "i" has one, which is further right in slanted print.
bool HasDotAbove(const CCharRecognizer& recognizer, const CRect& stroke)
{
    // For a stroke 16 high the box begins 8 rows above it, ends a row short of it and reaches 4
    // columns further right. Without a reference image the count is 0, so no dot is found.
    return recognizer.CountReferenceInk(
               {stroke.left, stroke.top - stroke.Height() / 2, stroke.right + stroke.Height() / 4, stroke.top - 1}) > 0;
}

bool ArePiecesOfM(const CCharRecognizer& recognizer, const SymbolResult& left, const SymbolResult& right)
{
    // If both read "n", the left one is taken for the stroke and fails IsStroke, so "nn" stays as
    // it is.
    const bool isFirst = right.Recognized == "n"; // the stroke that came off
    const SymbolResult &arch = isFirst ? right : left, &stroke = isFirst ? left : right;
    // Beside an "n" 10 wide the stroke may have 6 columns, as the limit is 6.5. The dot test keeps
    // an "i" next to an "n" from becoming an "m".
    return arch.IsAccepted() && arch.Recognized == "n" && IsStroke(stroke) &&
           std::abs(right.rect.left - left.rect.right) <= WidestGap && StandAlike(left.rect, right.rect) &&
           stroke.rect.Width() <= WidestStroke * arch.rect.Width() && !HasDotAbove(recognizer, stroke.rect);
}

bool IsDash(const SymbolResult& symbol) { return symbol.IsAccepted() && symbol.Recognized == "-"; }

/// Its two level strokes. They stand on the line of a letter beside them.
bool ArePiecesOfZ(const SymbolList& symbols, size_t first, size_t second)
{
    const CRect &a = symbols[first].rect, &b = symbols[second].rect;
    CRect both;
    both.Union(a, b);
    // Negative when the strokes have no column in common, which fails the test below.
    const int shared = std::min(a.right, b.right) - std::max(a.left, b.left);
    if (!IsDash(symbols[first]) || !IsDash(symbols[second]) || shared < LeastShared * std::min(a.Width(), b.Width()) ||
        both.Height() < LowestZ * both.Width() || both.Height() > HighestZ * both.Width())
        return false;
    // Two dashes alone prove little, so a letter of like size must be near. For a common box 10
    // wide and 14 high, it is at most 5 columns away and at least 12 high, and its bottom is
    // within 2 rows.
    const auto isBeside = [&](const SymbolResult& letter) {
        return letter.IsAccepted() && !IsDash(letter) && letter.rect.Height() + Lowering >= both.Height() &&
               std::max(letter.rect.left - both.right, both.left - letter.rect.right) <= both.Width() / 2 &&
               std::abs(letter.rect.bottom - both.bottom) <= Lowering && letter.rect.top <= both.top + Lowering;
    };
    return std::any_of(symbols.begin(), symbols.end(), isBeside);
}

/// Where two letters touch, the networks have seen an "i" as a stroke and a dot.
bool ArePiecesOfI(const SymbolResult& first, const SymbolResult& second)
{
    const bool isStrokeFirst = second.Recognized == ".";
    const SymbolResult &stroke = isStrokeFirst ? first : second, &dot = isStrokeFirst ? second : first;
    const int gap = stroke.rect.top - dot.rect.bottom;
    // A stroke 18 high allows a gap of 1 to 6 rows and a dot of up to 6. Slant may carry the
    // centre of the dot to the right by a quarter of the stroke's height.
    return stroke.IsAccepted() && IsStroke(stroke) && dot.Recognized == "." && gap > 0 &&
           3 * gap <= stroke.rect.Height() && 3 * dot.rect.Height() <= stroke.rect.Height() &&
           dot.rect.left >= stroke.rect.left - WidestGap &&
           dot.rect.Center().x <= stroke.rect.right + stroke.rect.Height() / 4;
}

/// In coarse print the left end of its bow comes off.
bool ArePiecesOfQuestionMark(const SymbolResult& end, const SymbolResult& mark)
{
    const CRect &a = end.rect, &b = mark.rect;
    // The end must lie in the upper half of the mark and have at most half its width, so 6 columns
    // for a mark 12 wide.
    return mark.IsAccepted() && mark.Recognized == "?" && (end.IsRejected() || end.Recognized == "'") &&
           b.left - a.right <= std::max(WidestGap, a.Width()) && a.top >= b.top && a.bottom < b.Center().y &&
           2 * a.Width() <= b.Width();
}

/// Those of "zz" may be one stroke below two.
void CutCommonStrokes(SymbolList& symbols)
{
    for (size_t i = 0; i < symbols.size(); ++i) {
        if (!IsDash(symbols[i]))
            continue;
        const CRect box = symbols[i].rect;
        std::vector<CRect> above;
        // Above a stroke 20 wide, dashes of 7 columns or more count, if all of it is no more than
        // 20 rows high.
        for (size_t other = i + 1; other < symbols.size() && symbols[other].rect.left < box.right; ++other)
            if (const CRect& upper = symbols[other].rect; IsDash(symbols[other]) && upper.bottom < box.top &&
                                                          box.bottom - upper.top <= box.Width() &&
                                                          3 * upper.Width() >= box.Width())
                above.push_back(upper);
        if (above.size() != 2)
            continue;
        SymbolResult second = symbols[i];
        // A box from column 10 to 30 becomes 10 to 20 and 20 to 30. Both halves still read "-", so
        // ArePiecesOfZ can pair each with its own upper stroke.
        symbols[i].rect.right = second.rect.left = (box.left + box.right) / 2;
        // Inserting before the first symbol that begins further right keeps the list sorted.
        const auto place = std::find_if(symbols.begin() + long(i), symbols.end(),
                                        [&](const SymbolResult& other) { return other.rect.left > second.rect.left; });
        symbols.insert(place, second);
    }
}

} // namespace

void JoinBrokenLetters(const CCharRecognizer& recognizer, SymbolList& symbols)
{
    // The first piece keeps its place and grows over the second, which is erased. Alternative and
    // Guess go, because they belonged to the piece and not to the whole letter.
    const auto join = [&](size_t first, size_t second, const char* letter) {
        SymbolResult& whole = symbols[first];
        whole.isSure = whole.isSure || symbols[second].isSure;
        whole.iItalic = std::max(whole.iItalic, symbols[second].iItalic);
        whole.rect.UnionWith(symbols[second].rect);
        whole.Recognized = letter;
        whole.Alternative.Clear();
        whole.Guess.Clear();
        whole.Group = SymbolGroup::Recognized;
        symbols.erase(symbols.begin() + long(second));
    };
    // Has to come before the pairing, which would give a shared stroke to one letter only.
    CutCommonStrokes(symbols);
    // A join shortens the list and makes next stale, so each one leaves the inner loop.
    for (size_t i = 0; i < symbols.size(); ++i)
        for (size_t next = i + 1; next < symbols.size() && symbols[next].rect.left <= symbols[i].rect.right + WidestGap;
             ++next)
            if (ArePiecesOfI(symbols[i], symbols[next])) {
                join(i, next, "i");
                break;
            }
            else if (ArePiecesOfQuestionMark(symbols[i], symbols[next])) {
                join(i, next, "?");
                break;
            }
            else if (ArePiecesOfM(recognizer, symbols[i], symbols[next])) {
                join(i, next, "m");
                break;
            }
            else if (ArePiecesOfZ(symbols, i, next)) {
                join(i, next, "z");
                break;
            }
}

} // namespace vx
