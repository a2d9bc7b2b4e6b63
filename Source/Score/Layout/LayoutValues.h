#pragma once

#include "Score/Operations/ArpeggioOperations.h"
#include "Score/Operations/BarOperations.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkedSpannerOperations.h"
#include "Score/Operations/MeasureOperations.h"
#include "Score/Operations/SpannerOperations.h"

#include <cstdint>
#include <cstring>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace vx {

class CPart;
class CSystemManager;
class CVerticalEventChunk;

inline bool operator==(const StemArticulations& a, const StemArticulations& b)
{
    static_assert(std::has_unique_object_representations_v<StemArticulations>);
    return std::memcmp(&a, &b, sizeof(a)) == 0;
}

/// All values of one kind that the layout writes straight into the score, as they are when the table is made.
template <class Setting>
class ValueTable
{
public:
    using Object = typename Setting::Object;
    using Value = typename Setting::Value;
    using Which = typename Setting::Which;
    using Key = std::pair<int32_t, int>; ///< of an object that an edit may have replaced

    struct Row
    {
        Object* object;
        Which which;
        Value value;

        Key GetKey() const { return {object->GetId(), static_cast<int>(which)}; }
    };

    void Add(Object& object, Which which = {}) { rows.push_back({&object, which, SettingOf(which).Get(object)}); }
    const std::vector<Row>& GetRows() const { return rows; }

    static void Set(const Row& row, const Value& value)
    {
        if (!(SettingOf(row.which).Get(*row.object) == value))
            SettingOf(row.which).Set(*row.object, value);
    }

    void Restore() const
    {
        for (const Row& row : rows)
            Set(row, row.value);
    }

    void MakeUndoable(CEditTransaction& transaction) const
    {
        for (const Row& row : rows) {
            const Value now = SettingOf(row.which).Get(*row.object);
            if (now == row.value)
                continue;
            SettingOf(row.which).Set(*row.object, row.value);
            transaction.Run<ValueOperation<Setting>>(*row.object, row.which, now);
        }
    }

private:
    static Setting SettingOf(Which which)
    {
        Setting setting;
        setting.which = which;
        return setting;
    }

    std::vector<Row> rows;
};

/// A Container of each kind of value that the layout writes.
template <template <class> class Container>
using ForEachLayoutSetting =
    std::tuple<Container<ChunkPitchSetting>, Container<SpannerHeightSetting>, Container<SpannerPropertySetting>,
               Container<TupletHeightSetting>, Container<ArcPointSetting>, Container<StemLengthSetting>,
               Container<BeamHeightsSetting>, Container<RestPositionSetting>, Container<MeasureParamSetting>,
               Container<BarParamSetting>, Container<ArticulationSetting>, Container<JumpPositionSetting>,
               Container<ArpeggioRangeSetting>>;

/// Remembers how a part is laid out: the heights of its stems, beams and signs, its curves, and the spaces between its
/// staves. The layout writes them straight into the score; within an edit, MakeUndoable then lets the user undo it.
class LayoutValues
{
public:
    explicit LayoutValues(const CPart& part);

    template <class Setting>
    const ValueTable<Setting>& Of() const
    {
        return std::get<ValueTable<Setting>>(tables);
    }

    void Restore() const;
    void MakeUndoable(CEditTransaction& transaction) const; ///< what has changed since

private:
    template <class Setting, class... Which>
    void Add(typename Setting::Object& object, Which... which)
    {
        (std::get<ValueTable<Setting>>(tables).Add(object, which), ...);
    }

    void AddMeasure(CMeasure& measure);
    void AddEvent(const CVerticalEventChunk& event);
    void AddSpanner(CLongChunkData& spanner);

    CSystemManager& manager;
    ForEachLayoutSetting<ValueTable> tables;
};

} // namespace vx
