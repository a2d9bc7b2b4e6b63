#include "Recognition/marks/DynamicShapes.h"

#include "Recognition/detection/LooseGlyphs.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/DynamicSpotter.h"
#include "Recognition/marks/Symbol.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/signatures/AccidentalSpotter.h"

#include <initializer_list>
#include <utility>

namespace vx {

namespace {

constexpr int SeenPerMille = 700; // of a box that an earlier one covers

// In spaces
constexpr int LargestMark = 4, FarthestFromMusic = 4;
constexpr double ThinStroke = 0.2;       // such as a stem that touches the mark from above
constexpr double SizeOfSmallFlat = 0.65; // that of a full one is 1

/// Grows and shrinks a box until it holds one glyph. Here right and bottom belong to the box.
class BoxFitter
{
public:
    BoxFitter(const StaveParams& staff, CRect& box) : image(*staff.image), s(staff.Space()), box(box) {}

    bool TakeInTouchingInk()
    {
        while (IsWhiteColumn(box.left))
            if (++box.left >= box.right)
                return false;
        // A slanted letter takes several rounds: half an f looks like a p.
        for (CRect before; std::exchange(before, box) != box;) {
            GrowRight();
            while (IsSmall() && !IsWhiteColumn(box.left - 1))
                --box.left;
            while (IsSmall() && !IsWhiteRow(box.bottom + 1))
                ++box.bottom;
            GrowUp();
        }
        return IsSmall();
    }

    /// Leaves out what lies above an empty row in the upper half, and the paper around.
    bool Tighten()
    {
        box.top += std::max(0, image.Rows({box.left, box.top, box.right, box.top + box.Height() / 2}).LastBelow(1));
        while (box.top < box.bottom && IsWhiteRow(box.top))
            ++box.top;
        while (box.top < box.bottom && IsWhiteRow(box.bottom))
            --box.bottom;
        GrowRight();
        while (IsWhiteColumn(box.right))
            if (--box.right <= box.left)
                return false;
        GrowUp();
        return IsSmall() && box.Height() >= s;
    }

private:
    bool IsSmall() const { return std::max(box.Width(), box.Height()) <= LargestMark * s; }
    bool IsWhiteColumn(int x) const { return image.BlackCount(CRect(x, box.top, x + 1, box.bottom)) == 0; }
    bool IsWhiteRow(int y) const { return image.BlackCount(CRect(box.left, y, box.right, y + 1)) == 0; }

    void GrowRight()
    {
        while (IsSmall() && !IsWhiteColumn(box.right + 1))
            ++box.right;
    }

    void GrowUp()
    {
        for (; IsSmall() && !IsWhiteRow(box.top - 1); --box.top)
            if (const Run run = image.BlackRunFrom(box.left, box.top - 1);
                run.Length() < ThinStroke * s && image.RowRunAt(run.end, box.top - 1).end >= box.right)
                return;
    }

    const CRunLengthImage& image;
    const int s;
    CRect& box;
};

/// Finds out which dynamic or pedal mark a glyph between the staves is, and gives it to that mark's manager.
class SymbolAnalyser
{
public:
    explicit SymbolAnalyser(CLocMgrSet& set) : set(set) {}

    /// Whether a manager took the glyph; the candidate then becomes its box.
    bool Analyse(CRect& candidate, int staff);

private:
    struct Choice
    {
        void Ask(std::initializer_list<CSymbol*> marks, const MeasuredGlyph& glyph);

        CSymbol* mark = nullptr;
        int distance = 80; ///< only a nearer mark is taken
    };

    bool IsKnown(CRect box) const;
    bool FitGlyphBox(CRect& box, const StaveParams& staff) const;
    bool IsConfirmed(const CPedalSymbol& pedal, const CRect& box) const;
    bool HoldsSmallFlat(const CRect& box, const StaveParams& staff) const;

    CLocMgrSet& set;
    std::vector<CLocMgr::TLocMgrData> seen; ///< the boxes that have been analysed
};

void SymbolAnalyser::Choice::Ask(std::initializer_list<CSymbol*> marks, const MeasuredGlyph& glyph)
{
    for (CSymbol* asked : marks)
        if (const int answer = asked->VerifyShape(glyph); answer != CSymbol::Refused && answer < distance)
            mark = asked, distance = answer;
}

bool SymbolAnalyser::Analyse(CRect& candidate, int staffIndex)
{
    const auto holdsIt = [&](const CLocMgr::TLocMgrData& other) {
        return other.staff == staffIndex && Encloses(other.rect, candidate);
    };
    if (std::any_of(seen.begin(), seen.end(), holdsIt) || IsKnown(candidate))
        return false;
    const StaveParams& staff = set.StaffData(staffIndex).context;
    CRect box = candidate;
    const bool fits = FitGlyphBox(box, staff);
    if (fits && IsKnown(box))
        return false;
    const auto covers = [&](const CLocMgr::TLocMgrData& other) {
        return PerMille(RectIntersectionArea(box, other.rect), box.Width() * box.Height()) >= SeenPerMille;
    };
    if (std::none_of(seen.begin(), seen.end(), covers))
        seen.emplace_back(staffIndex, box);
    if (!fits)
        return false;

    const auto take = [&](CSymbol& mark, const CRect& rect) {
        if (HasLetterBefore(staff, rect))
            return false;
        // Marks hang below their staff, and where staves stand close most of an f is nearer to the next one.
        const StaffLocData* owner = set.NearestStaff({rect.left, rect.top, rect.right, rect.top});
        mark.AddIfNotCovered(owner->staffIndex, candidate = rect);
        return true;
    };
    DynamicSymbols& marks = set.dynamics;
    const MeasuredGlyph glyph(staff, box);
    Choice best;
    best.Ask({&marks.pp, &marks.p}, glyph);
    if (best.mark == &marks.p) { // it may be the second letter of a mark
        CRect both(box.left - box.Width(), box.top, box.right, box.bottom);
        FitGlyphBox(both, staff);
        Choice longer;
        longer.Ask({&marks.pp, &marks.mp, &marks.fp}, {staff, both});
        if (longer.mark)
            return take(*longer.mark, both);
    }
    best.Ask({&marks.mp, &marks.fp, &marks.mf, &marks.f, &marks.ff, &marks.sf, &marks.sfz}, glyph);
    if (set.options.pedals)
        best.Ask({&set.pedalPed, &set.pedalStar}, glyph);
    if (const auto* pedal = dynamic_cast<const CPedalSymbol*>(best.mark))
        return IsConfirmed(*pedal, box) && take(*best.mark, box);
    // A dotted half note on its ledger line has the shape of an mf, and a small note with its flag that of an f. With a
    // flat before it, it looks like a p.
    return best.mark && (best.mark == &marks.p ? !HoldsSmallFlat(box, staff) : HoldsLetterOfDynamic(set, box)) &&
           take(*best.mark, box);
}

bool SymbolAnalyser::IsKnown(CRect box) const
{
    return set.HasDynamicOrPedalAt(box) || set.dynamics.fp.HasIntersecting(box);
}

bool SymbolAnalyser::FitGlyphBox(CRect& box, const StaveParams& staff) const
{
    const int x = box.Center().x;
    const StaveParams &first = set.StaffData(0).context, &last = set.StaffData(set.StaffCount() - 1).context;
    if (box.bottom < first.LinesAt(x).Top() - FarthestFromMusic * first.Space() ||
        box.top > last.LinesAt(x).Bottom() + FarthestFromMusic * last.Space())
        return false;
    BoxFitter fitter(staff, box);
    const int bottomLine = staff.LinesAt(x).Bottom();
    return fitter.TakeInTouchingInk() && !(box.top < bottomLine && bottomLine < box.bottom) && fitter.Tighten();
}

bool SymbolAnalyser::HoldsSmallFlat(const CRect& box, const StaveParams& staff) const
{
    const AccidentalSpotter spotter(staff, *set.engine, SizeOfSmallFlat);
    for (int y = box.top; y < box.bottom; y += std::max(staff.Space() / 4, 1))
        for (const SpottedAccidental& sign : spotter.Along(y, {box.left, box.Center().x}))
            if (sign.code == AccidentalCode::Flat && sign.IsPlain())
                return true;
    return false;
}

bool SymbolAnalyser::IsConfirmed(const CPedalSymbol& pedal, const CRect& box) const
{
    const int side = std::max(box.Width(), box.Height());
    XYWHRect square{box.left - (side - box.Width()) / 2, box.top - (side - box.Height()) / 2, side, side};
    square.Inflate(side / 8, side / 8);
    return set.engine->RecognizePedalMark(square).code == pedal.NetworkCode();
}

} // namespace

void FindDynamicsByShape(CLocMgrSet& set)
{
    LooseGlyphs glyphs(set, false);
    SymbolAnalyser analyser(set);
    const auto isMark = [&](CRect& glyph) {
        set.StopIfCancelled();
        return !glyph.IsEmpty() && analyser.Analyse(glyph, set.NearestStaff(glyph)->staffIndex);
    };
    glyphs.TakeIf([&](CRect glyph) { return isMark(glyph); });
    glyphs.RemoveTaken();
    for (size_t i = 0; i < glyphs.all.size(); ++i)
        for (const LooseGlyphs::Glyph* partner : glyphs.PartnersOf(i)) {
            const CRect both = BoundsOf(glyphs.all[i].rect, partner->rect);
            if (CRect mark = both; !glyphs.all[i].isTaken && !partner->isTaken && isMark(mark))
                glyphs.TakeIf([&](const CRect& rect) { return Encloses(mark, rect) || Encloses(both, rect); });
        }
}

} // namespace vx
