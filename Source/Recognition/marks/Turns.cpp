#include "Recognition/marks/Turns.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"

#include <cstdlib>

namespace vx {

namespace {

// In spaces
constexpr double NarrowestTurn = 1.5, WidestTurn = 3.2, LowestTurn = 0.7, HighestTurn = 1.7;
constexpr int FarthestAboveNote = 5, FarthestBehindNote = 6; // A late turn stands between two notes.

constexpr double LeastSlimness = 1.5, MostSlimness = 3; // how much wider than high
constexpr int LeastEvenness = 750;                      // per mille, of the ink of two halves

/// An S that lies on its side: a heavy stroke goes through the middle, and each end bends back around it. Half a turn
/// makes the same sign of it. Some fonts have its mirror image, which the score shows as the usual turn.
bool IsTurn(const CRunLengthImage& image, const CRect& box)
{
    const int width = box.Width(), middle = box.Center().x;
    std::vector<Run> across, down;
    image.ForEachBlackRunOfRow(box.Center().y, box.left, box.right, [&](const Run& run) { across.push_back(run); });
    image.ForEachBlackRunOfColumn(middle, box.top, box.bottom, [&](const Run& run) { down.push_back(run); });
    if (across.size() != 3 || down.size() != 1 || across[0].start - box.left > width / 8 ||
        box.right - across[2].end > width / 8 || std::abs(across[1].Middle() - middle) > width / 8 ||
        across[1].Length() <= std::max(across[0].Length(), across[2].Length()))
        return false;
    const auto isEven = [](int a, int b) { return PerMille(std::min(a, b), std::max(a, b)) >= LeastEvenness; };
    const int y = box.Center().y;
    const int upperLeft = image.BlackCount(CRect(box.left, box.top, middle, y)),
              upperRight = image.BlackCount(CRect(middle, box.top, box.right, y)),
              lowerLeft = image.BlackCount(CRect(box.left, y, middle, box.bottom)),
              lowerRight = image.BlackCount(CRect(middle, y, box.right, box.bottom));
    return isEven(upperLeft, lowerRight) && isEven(upperRight, lowerLeft);
}

/// "ro" in fat print. Of a turn beside a verse, the text engine makes a word with signs and digits in it.
bool IsSungSyllable(const CLocMgrSet& set, CPoint middle)
{
    const auto isSyllable = [&](const SymbolResult& word) {
        CString letters = std::string(WithoutPunctuation(std::string_view(word.Recognized)));
        letters.ReplaceAll("-", ""); // of "ca-ro"
        return word.rect.Contains(middle) && CountLettersWithAccented(letters) == CountCharacters(letters);
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(), [&](const LineResult& line) {
        return std::any_of(line.begin(), line.end(), isSyllable) && ReadsLikeVerse(line);
    });
}

/// The note below the sign, or the one before it.
CLocStem* NoteOfTurn(StaffLocData& staff, const CRect& turn)
{
    const int s = staff.context.Space();
    CLocStem* found = nullptr;
    for (CLocStem& stem : staff.stems) {
        const CRect& heads = stem.notesRect;
        const int gap = std::min(heads.top, stem.boundRect.top) - turn.bottom;
        if (!stem.notes.IsEmpty() && heads.left <= turn.Center().x + s / 2 && gap >= -s &&
            gap <= FarthestAboveNote * s && turn.left - heads.right <= FarthestBehindNote * s &&
            (found == nullptr || heads.left > found->notesRect.left))
            found = &stem;
    }
    return found;
}

} // namespace

void FindTurns(CLocMgrSet& set, const std::vector<Rect16>& glyphs)
{
    for (const CRect glyph : glyphs) {
        StaffLocData& staff = *StaffOfTrill(set, glyph);
        const double width = glyph.Width(), height = glyph.Height(), s = staff.context.Space();
        if (width < NarrowestTurn * s || width > WidestTurn * s || height < LowestTurn * s ||
            height > HighestTurn * s || width < LeastSlimness * height || width > MostSlimness * height ||
            LiesInWord(set, glyph) || IsSungSyllable(set, glyph.Center()) || !IsTurn(set.Image(), glyph))
            continue;
        CLocStem* const stem = NoteOfTurn(staff, glyph);
        if (stem == nullptr)
            continue;
        for (const std::uint32_t mark : {NoteMark::StaccatoAbove, NoteMark::TenutoAbove, NoteMark::AccentAbove})
            if (RectsOverlap(stem->markRects[MarkIndex(mark)], glyph))
                stem->marks &= ~mark;
        stem->marks |= NoteMark::Turn;
        stem->markRects[MarkIndex(NoteMark::Turn)] = glyph;
        set.singleDigits.DropAt(glyph);
    }
}

} // namespace vx
