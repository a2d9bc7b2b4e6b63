#include "Recognition/localisation/SmallManagers.h"

namespace vx {

namespace {

constexpr int Fingers = 5;
constexpr int LeastFingersInUse = 3, LeastUses = 3;

} // namespace

void CLocMgrFingering::Complete()
{
    int inUse = 0;
    for (int finger = 1; finger <= Fingers; ++finger)
        inUse += std::count_if(records.begin(), records.end(),
                               [&](const auto& record) { return record->value == finger; }) >= LeastUses;
    if (inUse < LeastFingersInUse)
        RemoveAll();
}

int CLocMgrFingering::MeanHeight(int staff) const
{
    int sum = 0, count = 0;
    for (const auto& record : records)
        if (record->staff == staff)
            sum += record->rect.Height(), ++count;
    return sum / std::max(count, 1);
}

void CLocMgrLongPedal::AddPedal(int staff, const CRect& rect, const std::vector<std::int64_t>& marks)
{
    CRect met = rect;
    const int index = FindIntersecting(met);
    Record& pedal = index >= 0 ? PedalAt(index) : Append<Record>(staff, rect);
    pedal.rect.UnionWith(rect);
    pedal.marks.insert(pedal.marks.end(), marks.begin(), marks.end());
}

} // namespace vx
