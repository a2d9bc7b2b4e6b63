// The items of a staff line: building them, and finding them.

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/StaffBracketing.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace vx {

namespace {

constexpr int HandleReach = 3; // device pixels from a handle that still count as a hit

// The first match in list order is returned, so the sorting of a list decides which of several
// overlapping items is found.
template <class Item, class Condition>
Item* FindItem(const ItemList<Item>& list, Condition wanted)
{
    const auto found = std::find_if(list.begin(), list.end(), [&](const Item* item) { return wanted(*item); });
    return found == list.end() ? nullptr : *found;
}

template <class Visitor>
void ForEachMeasure(const StaffLine& staffLine, Visitor visit)
{
    // Columns and measures share their index, since the constructor took one measure for each
    // column. The x handed on is the sum of the widths before: with widths of 300 and 200 the
    // measures start at 0 and 300.
    const std::vector<SystemColumn>& columns = staffLine.GetSystemLine().GetColumns();
    const bool onTopStaff = staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine;
    int32_t x = 0;
    for (size_t i = 0; i < columns.size(); ++i) {
        CMeasure& measure = *staffLine.GetMeasures()[i];
        visit(measure, CMeasure::LinePlace{columns[i], x, staffLine.GetStaffSpace(), i == 0, i + 1 == columns.size(),
                                           onTopStaff});
        x += measure.GetSystemWidth();
    }
}

/// One may have been drawn from any corner.
CRect Upright(CRect band)
{
    band.Normalize();
    return band;
}

/// The area of a mark may reach over a note, which is meant there, and a stem over one of another voice.
bool LiesOverHead(const HitItemList& items, const HitItem& item, int32_t x, const HeightOnPage& height)
{
    const bool isMark = item.Has(HitItem::MarksAbove | HitItem::MarksBelow);
    if (!isMark && item.GetChunk().tag != tags::Stem)
        return false;
    bool meetsOwn = false;
    bool meetsOther = false;
    for (const HitItem* other : items) {
        // The area of an accidental belongs to a note as well but does not count as its head.
        if (other->GetChunk().tag == tags::Note && !other->Has(HitItem::AccidentalArea) && other->Contains(x, height)) {
            const bool isOwn = static_cast<const CNoteChunk&>(other->GetChunk()).GetStem() == &item.GetChunk();
            (isOwn ? meetsOwn : meetsOther) = true;
        }
    }
    // A mark gives way to any head. A stem gives way only to a head of another stem, and not where
    // one of its own heads is met too, so it can still be picked there.
    return isMark ? meetsOwn || meetsOther : meetsOther && !meetsOwn;
}

} // namespace

// Building

void StaffLine::BuildDisplayItems()
{
    // The measures append to the lists, so these have to be empty first, or a second build would
    // double the items.
    ReleaseItems();
    ForEachMeasure(*this, [&](CMeasure& measure, const CMeasure::LinePlace& place) {
        measure.AddHandleRects(displayItems, place);
        measure.AddBarlineItems(barlineItems, displayItems, place);
    });
    // ItemAt takes the first item that fits, so this order lets a small item win over a large one
    // around it.
    displayItems.Sort([](const HitItem& a, const HitItem& b) { return a.GetArea() < b.GetArea(); });
    if (IsOssia())
        KeepItemsOfOssias();
    BuildLyricItems();
    // Set only after the lists are filled; ReleaseItems at the top has cleared it.
    hasDisplayItems = true;
}

void StaffLine::EnsureDisplayItems()
{
    if (!hasDisplayItems)
        BuildDisplayItems();
}

void StaffLine::KeepItemsOfOssias()
{
    // The ranges are copied as plain numbers before anything is removed, so they remain valid when
    // the items go.
    ossiaRanges.clear();
    for (const HitItem* item : displayItems) {
        if (item->GetChunk().tag == PieceTag(tags::Ossia))
            ossiaRanges.push_back({item->left, item->right, item->GetChunk().GetId()});
    }
    // Touching is enough to stay: with a range from 150 to 400, an item from 100 to 150 is kept
    // and one from 100 to 149 goes. Without any range all display items are removed. Barline items
    // are not filtered.
    displayItems.RemoveIf([&](const HitItem& item) {
        return std::none_of(ossiaRanges.begin(), ossiaRanges.end(),
                            [&](const OssiaRange& range) { return item.left <= range.to && range.from <= item.right; });
    });
}

void StaffLine::BuildLyricItems()
{
    // Cleared before the test, so that a part that shows no words ends up with an empty list.
    lyricItems.Clear();
    if (!ShowsWords(line.GetPart()))
        return;
    ForEachMeasure(*this, [&](CMeasure& measure, const CMeasure::LinePlace& place) {
        measure.AddVerticalEventHandles(lyricItems, place);
    });
}

void StaffLine::BuildHandles()
{
    // This comes before clearing the handles, because they are made from the items, and a build
    // releases the handles itself.
    EnsureDisplayItems();
    handles.Clear();
    for (const HitItemList* list : {&displayItems, &barlineItems}) {
        for (const HitItem* item : *list)
            item->AddChunkHandles(handles);
    }
    // The words of the whole line are represented through the first event alone, so this is asked
    // of one item and not of each.
    if (!lyricItems.GetItems().empty())
        static_cast<CVerticalEventChunk&>(lyricItems.GetItems().front()->GetChunk()).AddLyricsPaintItem(handles);
    hasHandles = true;
}

void StaffLine::ReleaseItems()
{
    handles.Clear();
    displayItems.Clear();
    barlineItems.Clear();
    lyricItems.Clear();
    hasDisplayItems = false;
    hasHandles = false;
    // The height is found anew after the next call of GetFootOfEndings. The ossia ranges are not
    // reset here; the next build of an ossia staff replaces them.
    footOfEndings.reset();
}

int32_t StaffLine::GetFootOfEndings()
{
    // An optional tells "not yet asked" from the valid result 0, so staves without endings are
    // searched only once, too.
    if (!footOfEndings)
        footOfEndings = FindFinalFootOfEndings(*this);
    return *footOfEndings;
}

// Finding

HitItem* StaffLine::ItemAt(int32_t x, const HeightOnPage& atNotes, const HeightOnPage& printed,
                           const ToolQuery& tool) const
{
    // The walk over all heads comes last, for the few items that contain the point and accept the
    // tool. It uses the height at the notes even for printed items, as that is where heads are
    // compared.
    if (HitItem* item = FindItem(displayItems, [&](const HitItem& item) {
            return item.Contains(x - rect.left, HasPrintedHeight(item.GetChunk()) ? printed : atNotes) &&
                   item.IsCommandEnabled(tool) && !LiesOverHead(displayItems, item, x - rect.left, atNotes);
        }))
        return item;
    // Staves that are joined have their barlines drawn between them, too.
    const SystemLine& line = GetSystemLine();
    // A staff whose bit for a start is not set counts as joined to the one above, unless it is the
    // first of the line; the bit for an end works likewise downwards.
    const bool reachesUp = (connectFlags & bracketing::Barlines.starts) == 0 && this != line.FirstStaff();
    const bool reachesDown = (connectFlags & bracketing::Barlines.ends) == 0 && this != line.LastStaff();
    return FindItem(barlineItems, [&](const HitItem& item) {
        // Heights grow upwards, so item.top holds the lower end. A point below it still hits when
        // the barline goes on to the next staff, and one above item.bottom when it comes from the
        // staff before.
        const bool isInReach = (atNotes.own >= item.top || reachesDown) && (atNotes.own <= item.bottom || reachesUp);
        return isInReach && item.left <= x - rect.left && x - rect.left <= item.right && item.IsCommandEnabled(tool);
    });
}

HitItem* StaffLine::LyricItemOf(const CChunk& event) const
{
    return FindItem(lyricItems, [&](const HitItem& item) { return &item.GetChunk() == &event; });
}

PaintItem* StaffLine::HandleNear(CPoint devicePoint) const
{
    // The reach is a square: a handle at 100 is hit from 97 to 103 in each direction. Of several
    // in reach the first in the list is taken, not the nearest.
    return FindItem(handles, [&](const PaintItem& handle) {
        return std::abs(handle.devicePoint.x - devicePoint.x) <= HandleReach &&
               std::abs(handle.devicePoint.y - devicePoint.y) <= HandleReach;
    });
}

PaintItem* StaffLine::FindHandle(const HandleKey& key) const
{
    return FindItem(handles, [&](const PaintItem& handle) { return handle.GetKey() == key; });
}

PaintItem* StaffLine::FindHandleByValue(int32_t value, int32_t kind) const
{
    return FindItem(handles, [&](const PaintItem& handle) { return handle.value == value && handle.kind == kind; });
}

void StaffLine::UpdateRect(ScoreDrawContext& context)
{
    // The record read next is that of the current staff, so this has to come first. The context
    // stays on this staff afterwards.
    context.SetCurrentStaff(this);
    const StaffLineRecord& record = context.GetStaffRecord();
    rect = {record.x, context.ToLayout(record.y), record.x + GetWidth(), context.ToLayout(record.BottomY())};
}

std::pair<int32_t, int32_t> StaffLine::FindLines(ScoreDrawContext& context)
{
    context.SetCurrentStaff(this);
    // Only the first measure is asked, so a later change in the number of lines does not show in
    // the result.
    const Extent lines = ExtentOfLines(FirstMeasure());
    return {context.ToLayout(context.DeviceYOfFinePosition(lines.top)),
            context.ToLayout(context.DeviceYOfFinePosition(lines.bottom))};
}

void StaffLine::CollectMeasuresInRect(ScoreDrawContext& context, const CRect& band, std::vector<CMeasure*>& found)
{
    const CRect area = Upright(band);
    UpdateRect(context);
    // The band must meet the heights from position 0 to 8, however many lines the staff has.
    // Touching the edge counts.
    if (context.HeightOfDeviceY(context.ToDevice(area.bottom)).own > HeightAt(8) ||
        context.HeightOfDeviceY(context.ToDevice(area.top)).own < HeightAt(0))
        return;
    ForEachMeasure(*this, [&](CMeasure& measure, const CMeasure::LinePlace& place) {
        // Both comparisons include the edges, so a band that begins exactly where two measures
        // meet collects both.
        if (place.x <= area.right - rect.left && area.left - rect.left <= place.x + measure.GetSystemWidth())
            found.push_back(&measure);
    });
}

void StaffLine::CollectItemsInRect(ScoreDrawContext& context, const CRect& band, const ToolQuery& tool,
                                   std::vector<HitItem*>& found)
{
    const CRect area = Upright(band);
    EnsureDisplayItems();
    UpdateRect(context);
    const auto findHeights = [&](bool printed) {
        // This object is not read again, but it has to live while both heights are taken, so the
        // conversions belong in its scope.
        const PrintedHeights heights(context, printed);
        return std::pair(context.HeightOfDeviceY(context.ToDevice(area.bottom)),
                         context.HeightOfDeviceY(context.ToDevice(area.top)));
    };
    const auto atNotes = findHeights(false);
    const auto printed = findHeights(true);
    // Unlike ItemAt, this keeps marks and stems that lie over heads, since an area may take them
    // all. The list is added to in the order of the display items, and what it held before stays.
    std::copy_if(displayItems.begin(), displayItems.end(), std::back_inserter(found), [&](const HitItem* item) {
        const auto& [lowest, highest] = HasPrintedHeight(item->GetChunk()) ? printed : atNotes;
        return item->Intersects(area.left - rect.left, area.right - rect.left, lowest, highest) &&
               item->IsCommandEnabled(tool);
    });
}

} // namespace vx
