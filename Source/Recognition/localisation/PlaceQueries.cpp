// What a glyph can be at its place on the page.

#include "Recognition/localisation/PlaceQueries.h"

#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"

#include <algorithm>
#include <initializer_list>

namespace vx {

namespace {

constexpr int WidestAccent = 2; // times what has been traced of it

} // namespace

bool StandsAtStartOfStaff(const CLocMgrSet& page, int staff, const CRect& glyph)
{
    // With a staff that starts at 100 and a space of 20, the middle of the glyph has to lie left
    // of 120.
    const StaveParams& lines = page.StaffData(staff).context;
    return glyph.Center().x < lines.record->xStart + lines.Space();
}

bool StandsBeforeMusic(const CLocMgrSet& page, int staff, const CRect& glyph)
{
    const StaveParams& params = page.StaffData(staff).context;
    // The limit moves right from sign to sign, clefs first. With a staff from 100 and a height of
    // 80, a clef from 110 to 150 sets it to 150; a key signature from 160 to 200 begins before 230
    // and sets it to 200. A clef change at 900 is too far away to count. Without any sign it stays
    // 0.
    int limit = 0;
    for (const CLocMgr* signs : std::initializer_list<const CLocMgr*>{&page.clefs, &page.keySignatures})
        for (int i = 0; i < signs->GetCount(); ++i)
            if (const auto& sign = signs->GetAt(i);
                sign.staff == staff && sign.rect.left < std::max(limit, params.record->xStart) + params.height)
                limit = std::max(limit, sign.rect.right);
    return glyph.left < limit;
}

bool StandsBehindMusic(const CLocMgrSet& page, int staff, const CRect& glyph)
{
    int end = 0;
    for (int i = 0; i < page.barlines.GetCount(); ++i)
        if (const auto& line = page.barlines.BarlineAt(i); line.markerOnly && line.staff == staff)
            end = std::max<int>(end, line.rect.right);
    const std::vector<CLocStem>& stems = page.StaffData(staff).stems;
    // An end of 0 means that the staff has no such line. A first stem that does not end before the
    // line shows that the line stands ahead of the music, so nothing is behind it yet.
    return end > 0 && glyph.left >= end && (stems.empty() || stems.front().stemRect.right < end);
}

bool StandsInBracket(const CLocMgrSet& page, const CRect& digit)
{
    const int height = digit.Height(), reach = height; // as wide as the gap may be on each side
    // Walks outward from one edge of the digit in each of its rows, up to the first ink. For a
    // digit 24 pixels high, that ink has to be a run at least 24 long and at most 8 thick at its
    // middle, and must not reach into the digit's columns. Other ink ends the search in that row
    // only.
    const auto hasLine = [&](int edge, int step) {
        for (int y = digit.top; y < digit.bottom; ++y)
            for (int i = 1; i <= reach; ++i) {
                const int x = edge + i * step;
                const Run row = page.UnerasedImage().RowRunAt(x, y);
                if (!row.black)
                    continue;
                const bool isFree = step < 0 ? row.end <= digit.left : row.start >= digit.right;
                if (isFree && row.Length() >= height &&
                    page.UnerasedImage().ColumnRunAt(row.Middle(), y).Length() <= height / 3)
                    return true;
                break;
            }
        return false;
    };
    return hasLine(digit.left, -1) && hasLine(digit.right - 1, +1);
}

bool IsNarrowBracket(const CLocMgrSet& page, const CRect& word)
{
    const CRunLengthImage& image = page.UnerasedImage();
    const int hook = std::max(2, word.Height() / 10), height = word.Height();
    const auto inkBetween = [&](int left, int right) {
        const std::vector<Span> rows = image.Rows({left, word.top, right, word.bottom}).StretchesAtLeast(1);
        return rows.empty() ? Span{} : Span{rows.front().first, rows.back().end};
    };
    // The middle third is taken for the digit and a strip at either end for the hooks, each
    // reduced to its first and last row with ink.
    const Span digit = inkBetween(word.left + word.Width() / 3, word.right - word.Width() / 3);
    const Span hooks[] = {inkBetween(word.left, word.left + hook), inkBetween(word.right - hook, word.right)};
    // Both hooks must fill over half the height, and both their ends must be shifted against the
    // digit by more than an eighth of it, in the same direction. In a word 40 high with the digit
    // in rows 0 to 28 and hooks in 12 to 40, the length is 28 > 20 and each shift gives 8 * 12 =
    // 96 > 40.
    const auto reachFarther = [&](int down) {
        return std::all_of(std::begin(hooks), std::end(hooks), [&](const Span& rows) {
            return 2 * rows.Length() > height && 8 * (rows.first - digit.first) * down > height &&
                   8 * (rows.end - digit.end) * down > height;
        });
    };
    return reachFarther(1) || reachFarther(-1);
}

bool ConsistsOfHeads(const CLocMgrSet& page, const CRect& word)
{
    const StaffLocData* const staff = page.NearestStaff(word);
    // Height alone is not enough: the centre of some stem's notes on the nearest staff must also
    // lie in the word, so a tall word away from the notes is kept.
    return staff != nullptr && word.Height() > sizes::TallestLetter * staff->context.Space() &&
           std::any_of(staff->stems.begin(), staff->stems.end(), [&](const CLocStem& stem) {
               return !stem.notes.IsEmpty() && word.Contains(stem.notesRect.Center());
           });
}

bool LiesOnAccent(const CLocMgrSet& page, const CRect& hairpin)
{
    const auto isThere = [&](const CLocStem& stem) {
        // The rectangle of a mark counts only while its bit is set in marks. The limit on width
        // lets a long hairpin that merely runs over an accent pass: with an accent 15 wide, only a
        // hairpin of up to 30 is taken for it.
        for (const std::uint32_t accent : {NoteMark::AccentAbove, NoteMark::AccentBelow})
            if (const CRect& rect = stem.markRects[MarkIndex(accent)];
                stem.marks & accent && MostlyOverlaps(rect, hairpin) && hairpin.Width() <= WidestAccent * rect.Width())
                return true;
        return false;
    };
    return std::any_of(page.EachStaff().begin(), page.EachStaff().end(), [&](const auto& staff) {
        return std::any_of(staff->stems.begin(), staff->stems.end(), isThere);
    });
}

} // namespace vx
