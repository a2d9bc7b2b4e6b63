#include "Recognition/lines/TupletNotes.h"

#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Score/ScoreUnits.h"

namespace vx {

namespace {

constexpr double FarthestFromMiddle = 0.3; // spaces, of a number from that of its heads or their stems

struct Sound
{
    int Middle() const { return (columns.first + columns.end) / 2; }

    Span columns;
    int length = 0;
};
using Voice = std::vector<Sound>;

/// All chords and rests of a staff from left to right, of several in one column the shortest; then those of its upper
/// voice, and those of its lower one.
std::array<Voice, 3> VoicesOf(const StaffGauge& staff)
{
    std::array<Voice, 3> voices;
    auto& [all, upper, lower] = voices;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems)
        if (!stem.notes.IsEmpty()) {
            all.push_back({{stem.notesRect.left, stem.notesRect.right},
                           DurationLength(stem.DurationCode(stem.FreeEnd()), stem.dots)});
            (stem.pointsDown ? lower : upper).push_back(all.back());
        }
    for (int i = 0; i < staff.set.rests.GetCount(); ++i)
        if (const auto& rest = staff.set.rests.GetAt(i); rest.staff == staff.index)
            for (Voice& voice : voices)
                voice.push_back({{rest.rect.left, rest.rect.right}, DurationLength(rest.value, 0)});

    for (Voice& voice : voices) {
        std::sort(voice.begin(), voice.end(), [](auto& a, auto& b) { return a.Middle() < b.Middle(); });
        for (size_t i = voice.size(); i-- > 1;)
            if (voice[i].Middle() < voice[i - 1].columns.end)
                voice.erase(voice.begin() + (voice[i].length < voice[i - 1].length ? i - 1 : i));
    }
    return voices;
}

bool IsTupletOf(Voice::const_iterator first, Voice::const_iterator end, int number)
{
    int sum = 0;
    for (auto sound = first; sound != end; ++sound)
        sum += sound->length;
    for (int code = duration::Half; code <= duration::HundredTwentyEighth; ++code)
        if (sum == number * DurationLength(code, 0))
            return end - first >= (number % 2 == 0 ? 3 : 2); // Two eighths are no four sixteenths.
    return false;
}

/// A number has the middle of the heads, or of the stems: those that point down stand at the left of their heads.
bool HaveInMiddle(const Sound& first, const Sound& last, int x, const StaffGauge& staff)
{
    const int farthest = int(FarthestFromMiddle * staff.space);
    return x >= (first.columns.first + last.columns.first) / 2 - farthest &&
           x <= (first.columns.end + last.columns.end) / 2 + farthest;
}

} // namespace

bool HoldsBarline(const StaffGauge& staff, Span columns)
{
    const CLocMgrBarline& barlines = staff.set.barlines;
    for (int i = 0; i < barlines.GetCount(); ++i)
        if (const auto& line = barlines.BarlineAt(i); line.markerOnly && line.staff == staff.index)
            if (const int x = line.rect.Center().x; columns.first < x && x < columns.end)
                return true;
    return false;
}

bool MayBeTuplet(const StaffGauge& staff, Span columns, int number)
{
    for (const Voice& voice : VoicesOf(staff)) {
        const auto from = [&](int x) {
            return std::find_if(voice.begin(), voice.end(), [x](const Sound& sound) { return sound.Middle() >= x; });
        };
        const auto first = from(columns.first), end = std::max(first, from(columns.end));
        if (end - first == number || IsTupletOf(first, end, number))
            return true;
    }
    return false;
}

std::optional<Span> TupletAround(const StaffGauge& staff, int x, int number)
{
    const std::array<Voice, 3> voices = VoicesOf(staff);
    for (const int count : {number, number - 1, number + 1})
        for (const Voice& voice : voices)
            for (auto first = voice.begin(); voice.end() - first >= count; ++first)
                if (const Span columns{first->columns.first, first[count - 1].columns.end};
                    HaveInMiddle(*first, first[count - 1], x, staff) && IsTupletOf(first, first + count, number) &&
                    !HoldsBarline(staff, columns))
                    return columns;
    return std::nullopt;
}

} // namespace vx
