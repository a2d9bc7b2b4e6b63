// Codas and segnos are looked for wherever a measure has much ink in a column. Needs the chord diagrams, if any.

#include "Recognition/marks/JumpSigns.h"

#include "ImageEditor/Image.h"
#include "Recognition/detection/LinearGlyphClassifier.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/page/RegionFill.h"
#include "Recognition/staves/StaffZones.h"

namespace vx {

namespace {

// In spaces
constexpr int Reach = 4; // on both sides of a tall column
constexpr int LargestSign = 6;
constexpr double LowestSign = 1.5;
constexpr int HighestSign = 8; // above the zone of a staff

constexpr int CodaAxisColumns = 3;    // on both sides of the middle
constexpr double LeastCodaAxis = 0.8; // of the sign's width

class JumpSignScan
{
public:
    JumpSignScan(CLocMgrSet& set, int staff)
        : set(set), image(set.Image()), staff(staff), space(set.Staves()[staff].space)
    {}

    /// The starts of the stretches of tall columns in the zones of a measure, from left to right.
    std::vector<int> CollectBarColumns(const SearchZones& zones) const
    {
        std::vector<int> starts;
        for (const CRect* zone : {&zones.above, &zones.staff, &zones.below}) {
            const Profile columns = ColumnsWithoutDiagrams(*zone);
            const int usualInk = zone == &zones.staff ? set.Staves()[staff].lineSum : columns.mean;
            for (const Span stretch : columns.StretchesAtLeast(space + space / 2 + usualInk))
                starts.push_back(zone->left + stretch.first);
        }
        std::sort(starts.begin(), starts.end());
        return starts;
    }

    void ScanJumpSignColumns(int x, const CRect& band)
    {
        const CRect area = image.Clipped(
            {std::max(lastX + 1, x - Reach * space), band.top, x + Reach * space, band.bottom - space / 2});
        lastX = std::max(lastX, x + Reach * space);
        for (const Span columns : image.Columns(area).StretchesAtLeast(space + 1)) {
            const CRect strip(area.left + columns.first, area.top, area.left + columns.end, area.bottom);
            for (const Span rows : image.Rows(strip).StretchesAtLeast(1))
                CheckJumpSignBox({strip.left, strip.top + rows.first, strip.right - 1, strip.top + rows.end - 1});
        }
    }

private:
    Profile ColumnsWithoutDiagrams(const CRect& zone) const
    {
        Profile columns = image.Columns(zone);
        for (int i = 0; i < set.guitarBoxes.GetCount(); ++i)
            if (CRect box = set.guitarBoxes.GetAt(i).rect; RectsOverlap(box, zone)) {
                box.Grow(space, 0);
                box.IntersectWith(zone);
                std::fill_n(columns.counts.begin() + (box.left - zone.left), box.Width(), 0);
            }
        return columns;
    }

    /// The box of the two strokes that cross in the middle of a coda: an accidental below may reach into its corner.
    /// Empty where none cross. Right and bottom belong to the box.
    CRect CrossAt(const CRect& upright) const
    {
        const CPoint middle = upright.Center();
        const Run axis = image.ColumnRunAt(middle.x, middle.y);
        Run arms;
        for (int y = middle.y - CodaAxisColumns; y <= middle.y + CodaAxisColumns; ++y)
            if (const Run run = image.RowRunAt(middle.x, y); run.black && run.Length() > arms.Length())
                arms = run;
        const bool isCross = axis.black && axis.Length() <= LargestSign * space &&
                             arms.Length() >= LowestSign * space && arms.Length() <= LargestSign * space &&
                             std::abs(arms.Middle() - middle.x) <= CodaAxisColumns;
        return isCross ? CRect(arms.start, axis.start, arms.end - 1, axis.end - 1) : CRect();
    }

    /// Right and bottom belong to the box. The name of a chord may stand so close to a coda that one box holds both.
    void CheckJumpSignBox(const CRect& seed)
    {
        set.StopIfCancelled();
        CRect box = seed;
        bool isWhole = true;
        for (CRect before; isWhole && box != before;)
            before = box, isWhole = image.GrowBoxLimited(box, LargestSign * space);
        if (!isWhole || !TakeJumpSign(box))
            TakeJumpSign(CrossAt(seed));
    }

    /// Returns whether it is one.
    bool TakeJumpSign(CRect box)
    {
        if (box.Width() < space || box.Height() + 1 < LowestSign * space)
            return false;
        box.Grow(0, 0, 1, 1);
        for (int i = 0; i < set.jumps.GetCount(); ++i)
            if (const CRect& known = set.jumps.GetAt(i).rect;
                RectsOverlap(known, box) && RectToXYWH(box).Area() <= RectToXYWH(known).Area())
                return true;
        if (CRect frame = box;
            LiesInWord(set, box) || LiesInSungWord(set, box.Center()) || set.trash.HasIntersecting(frame))
            return false;
        const char label = classifier.Classify(GlyphImage(image, box));
        if (label != CLocMgrJumps::Segno && !(label == CLocMgrJumps::Coda && HasCodaAxis(box)))
            return false;
        set.jumps.RemoveIf([&](const CLocMgr::TLocMgrData& known) { return RectsOverlap(known.rect, box); });
        set.jumps.AddWithCode(staff, box, label);
        return true;
    }

    bool HasCodaAxis(const CRect& box) const
    {
        for (int x = box.Center().x - CodaAxisColumns; x < box.Center().x + CodaAxisColumns; ++x)
            if (const Run run = image.ColumnRunAt(x, box.Center().y);
                run.black && run.Length() > LeastCodaAxis * box.Width())
                return true;
        return false;
    }

    CLocMgrSet& set;
    const CRunLengthImage& image;
    const int staff, space;
    int lastX = -1; // that has been scanned
    CodaSegnoGlyphClassifier classifier;
};

/// Above a system, endings and the names of chords push the signs up there.
CRect ZoneAboveEndings(const CLocMgrSet& set, int staff, const CRect& above)
{
    const int space = set.Staves()[staff].space;
    const StaffRecord* const upper = NeighbourStaff(set.Staves(), staff, -1);
    const int end = upper != nullptr ? StaffLinesAt(*upper, above.left).Bottom() + space : 0;
    const bool opensSystem = set.SystemOfStaff(staff).first == staff;
    const int top = opensSystem ? std::max(end, above.top - HighestSign * space) : above.top;
    return {above.left, std::min(top, above.top), above.right, above.top};
}

} // namespace

void FindJumpSigns(CLocMgrSet& set, const BarlineTable& bars)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        JumpSignScan scan(set, staff), scanAboveEndings(set, staff);
        for (int bar = 0; const auto zones = BarZones(set.Image(), set.Staves(), staff, bars[staff], bar); ++bar) {
            for (const int x : scan.CollectBarColumns(*zones))
                scan.ScanJumpSignColumns(x, zones->above);
            const CRect high = ZoneAboveEndings(set, staff, zones->above);
            for (const int x : scanAboveEndings.CollectBarColumns({high, {}, {}}))
                scanAboveEndings.ScanJumpSignColumns(x, high);
        }
    }
}

void DropJumpSignsOnNotes(CLocMgrSet& set)
{
    set.jumps.RemoveIf([&](const CLocMgr::TLocMgrData& sign) {
        const int last = std::min(sign.staff + 1, set.StaffCount() - 1);
        for (int staff = std::max(sign.staff - 1, 0); staff <= last; ++staff)
            for (const CLocStem& stem : set.StaffData(staff).stems)
                for (const CLocNote& note : stem.notes)
                    if (RectsOverlap(note.headRect, sign.rect) ||
                        (note.HasAccidental() && RectsOverlap(note.accRect, sign.rect)))
                        return true;
        return false;
    });
}

} // namespace vx
