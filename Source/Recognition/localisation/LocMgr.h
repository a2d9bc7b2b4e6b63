#pragma once

#include "Recognition/page/RectGeometry.h"

#include <memory>
#include <vector>

namespace vx {

class CLocMgrSet;
class CPageEraser;
class CScoreBuilder;

/// The symbols of one kind that have been located on a page. The page's CLocMgrSet owns one for each kind.
class CLocMgr
{
public:
    /// A located symbol. Kinds that need more than a number derive their own record from it.
    struct TLocMgrData
    {
        TLocMgrData(int staff, const CRect& rect, int value = 0) : staff(staff), rect(rect), value(value) {}
        virtual ~TLocMgrData() = default;

        int staff; ///< its index on the page
        CRect rect;
        int value; ///< each kind says what it means
    };

    explicit CLocMgr(CLocMgrSet& set); ///< only as a member of that set, which empties it with every page
    CLocMgr(const CLocMgr&) = delete;
    CLocMgr& operator=(const CLocMgr&) = delete;
    virtual ~CLocMgr() = default;

    // The records. An index outside them throws CLocExc_BadNum.
    int GetCount() const { return int(records.size()); }
    TLocMgrData& GetAt(int index) const;
    TLocMgrData& Add(int staff, const CRect& rect, int value);
    void AddWithCode(int staff, const CRect& rect, char code) { Add(staff, rect, code); }
    void AddRect(int staff, const CRect& rect) { Add(staff, rect, 0); }
    bool AddIfNotCovered(int staff, const CRect& rect); ///< false when another covers most of it
    void RemoveAt(int index);
    template <class Test>
    void RemoveIf(Test test)
    {
        const auto goes = [&](const std::unique_ptr<TLocMgrData>& record) { return test(*record); };
        records.erase(std::remove_if(records.begin(), records.end(), goes), records.end());
    }
    virtual void RemoveAll() { records.clear(); }

    /// Staff by staff, and in a staff from right to left: the order in which symbols go into the score.
    void Sort();
    /// Checks or combines the records, once all of them have been found.
    virtual void Complete() { Sort(); }

    /// Sorts the records and writes each into the score, with that cursor of the builder on its staff.
    virtual void EmitAll(CScoreBuilder& builder, int cursor);

    virtual void MarkOccupied(CPageEraser& eraser) const; ///< erases them (SymbolErasure.cpp)

    // What stands at a place already
    virtual int MaxOverlap(const XYWHRect& box) const; ///< the most pixels that it shares with one symbol
    bool IsCovered(const XYWHRect& box, int perMille) const;
    bool Overlaps(const XYWHRect& box) const;
    bool HasRecordCoveredBy(const XYWHRect& box) const; ///< by three fifths or more
    /// The first symbol that overlaps or touches the rectangle, which becomes that symbol's; -1 when there is none.
    int FindIntersecting(CRect& rect) const;
    bool HasIntersecting(CRect& rect) const { return FindIntersecting(rect) >= 0; }

protected:
    /// Kinds that go into the score say how.
    virtual void EmitSymbol(int /*index*/, CScoreBuilder&, int /*cursor*/) {}

    template <class Record, class... Arguments>
    Record& Append(Arguments&&... arguments)
    {
        records.push_back(std::make_unique<Record>(std::forward<Arguments>(arguments)...));
        return static_cast<Record&>(*records.back());
    }

    CLocMgrSet& set;
    std::vector<std::unique_ptr<TLocMgrData>> records;
};

} // namespace vx
