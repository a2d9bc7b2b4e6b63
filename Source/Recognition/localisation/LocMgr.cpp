/*
 * Keeps the records of one kind of symbol, tells how much of a new box they already cover, and
 * passes them to the score builder. A record enters through Append, so derived managers can keep
 * larger records in the same list. Overlap is measured against one record at a time, never against
 * their sum.
 */
#include "Recognition/localisation/LocMgr.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

namespace {

constexpr int SameSymbolPerMille = 700;    // of a new rectangle
constexpr int CoveredRecordPerMille = 600; // of a record's own area

} // namespace

CLocMgr::CLocMgr(CLocMgrSet& set) : set(set) { set.managers.push_back(this); }

CLocMgr::TLocMgrData& CLocMgr::GetAt(int index) const
{
    if (index < 0 || index >= GetCount())
        throw CLocExc_BadNum(index);
    return *records[index];
}

CLocMgr::TLocMgrData& CLocMgr::Add(int staff, const CRect& rect, int value)
{
    return Append<TLocMgrData>(staff, rect, value);
}

bool CLocMgr::AddIfNotCovered(int staff, const CRect& rect)
{
    // A new rectangle of 10 by 10 pixels is refused once a single record shares 70 of its 100
    // pixels; two records that share 40 each do not stop it.
    if (IsCovered(RectToXYWH(rect), SameSymbolPerMille))
        return false;
    AddRect(staff, rect);
    return true;
}

void CLocMgr::RemoveAt(int index)
{
    // Called only for its range check, which throws before erase could get an iterator outside the
    // list.
    GetAt(index);
    records.erase(records.begin() + index);
}

void CLocMgr::Sort()
{
    std::stable_sort(records.begin(), records.end(), [](const auto& a, const auto& b) {
        return a->staff != b->staff ? a->staff < b->staff : a->rect.left > b->rect.left;
    });
}

void CLocMgr::EmitAll(CScoreBuilder& builder, int cursor)
{
    // Sorting moves records, so an index taken before this call may mean another symbol after it.
    Sort();
    for (int i = 0; i < GetCount(); ++i)
        if (builder.SetCursorToStaff(cursor, records[i]->staff))
            EmitSymbol(i, builder, cursor);
}

int CLocMgr::MaxOverlap(const XYWHRect& box) const
{
    int most = 0;
    for (const auto& record : records)
        most = std::max(most, RectIntersectionArea(box, RectToXYWH(record->rect)));
    return most;
}

bool CLocMgr::IsCovered(const XYWHRect& box, int perMille) const
{
    return !box.IsEmpty() && PerMille(MaxOverlap(box), box.Area()) >= perMille;
}

// The qualified name passes over any override of MaxOverlap, so only the rectangles in this list
// count; IsCovered does use the override.
bool CLocMgr::Overlaps(const XYWHRect& box) const { return CLocMgr::MaxOverlap(box) > 0; }

bool CLocMgr::HasRecordCoveredBy(const XYWHRect& box) const
{
    return std::any_of(records.begin(), records.end(), [&](const auto& record) {
        const XYWHRect own = RectToXYWH(record->rect);
        return PerMille(RectIntersectionArea(box, own), own.Area()) >= CoveredRecordPerMille;
    });
}

int CLocMgr::FindIntersecting(CRect& rect) const
{
    for (int i = 0; i < GetCount(); ++i)
        if (RectsMeet(records[i]->rect, rect)) {
            rect = records[i]->rect;
            return i;
        }
    return -1;
}

} // namespace vx
