// A short diminuendo looks like an accent. But dynamics stand in a row, and an accent stands over its note.

#include "Recognition/SignSizes.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"

namespace vx {

namespace {

// In spaces
constexpr int FarthestAccent = 3;        // from its note
constexpr int FarthestBehindMark = 2;    // a hairpin that begins at a dynamic
constexpr int FarthestBehindHairpin = 8; // or turns back a crescendo
constexpr double MostOutOfRow = 0.25, MostOtherMouth = 0.25;

bool IsBehind(const CRect& wedge, const CRect& before, int farthest)
{
    return wedge.left >= before.right && wedge.left - before.right <= farthest;
}

} // namespace

/// The staff of the dynamic or the crescendo from which a wedge goes on at the same height.
std::optional<int> CLongSymbolRecognizer::StaffOfRowBefore(const CRect& wedge, int space) const
{
    for (const CDynamicSymbol* kind : set.dynamics.all)
        for (int i = 0; i < kind->GetCount(); ++i)
            if (const CRect& mark = kind->GetAt(i).rect; IsBehind(wedge, mark, FarthestBehindMark * space) &&
                                                         mark.top <= wedge.top + space / 4 &&
                                                         wedge.bottom - space / 4 <= mark.bottom)
                return kind->GetAt(i).staff;
    const auto crescendo = std::find_if(arcs.begin(), arcs.end(), [&](const CArcheInfo& other) {
        const CRect& before = other.apexRect;
        return other.kind == CArcheInfo::Crescendo && IsBehind(wedge, before, FarthestBehindHairpin * space) &&
               std::abs(before.Center().y - wedge.Center().y) <= MostOutOfRow * space &&
               std::abs(before.Height() - wedge.Height()) <= MostOtherMouth * space;
    });
    return crescendo != arcs.end() ? std::optional(crescendo->staff) : std::nullopt;
}

/// Accents are known by now. The row tells which of them are none, and what else is a hairpin.
void CLongSymbolRecognizer::TakeShortHairpins()
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (CLocStem& stem : set.StaffData(staff).stems)
            for (const std::uint32_t accent : {NoteMark::AccentAbove, NoteMark::AccentBelow}) {
                const CRect& wedge = stem.markRects[MarkIndex(accent)];
                if (!(stem.marks & accent) || !StaffOfRowBefore(wedge, set.Staves()[staff].space))
                    continue;
                stem.marks &= ~accent;
                CArcheInfo& hairpin = shortWedges.emplace_back();
                hairpin.kind = CArcheInfo::Decrescendo;
                hairpin.apexRect = hairpin.innerRect = wedge;
                hairpin.upperLine = {{wedge.left, wedge.top}, {wedge.right, wedge.Center().y}};
                hairpin.lowerLine = {{wedge.left, wedge.bottom}, {wedge.right, wedge.Center().y}};
                hairpin.staff = staff;
            }
    for (const CArcheInfo& wedge : std::exchange(shortWedges, {}))
        if (StaffOfRowBefore(wedge.apexRect, set.Staves()[wedge.staff].space))
            AddOrCompleteHairpin(wedge);
}

void CLongSymbolRecognizer::GiveHairpinsToTheirRows()
{
    std::vector<CArcheInfo*> hairpins;
    for (CArcheInfo& arc : arcs)
        if (arc.IsHairpin())
            hairpins.push_back(&arc);
    std::sort(hairpins.begin(), hairpins.end(),
              [](const CArcheInfo* a, const CArcheInfo* b) { return a->apexRect.left < b->apexRect.left; });
    for (CArcheInfo* hairpin : hairpins)
        hairpin->staff =
            StaffOfRowBefore(hairpin->apexRect, set.Staves()[hairpin->staff].space).value_or(hairpin->staff);
}

/// Where an accent touches a finger or a slur, its strokes are found only as the lines of a hairpin. Its middle stands
/// over its note, though it may reach over the next one too.
void CLongSymbolRecognizer::ReadNarrowHairpinsAsAccents()
{
    const auto isAccent = [&](const CArcheInfo& arc) {
        const int s = set.Staves()[arc.staff].space;
        const CRect& wedge = arc.innerRect;
        if (arc.kind != CArcheInfo::Decrescendo || wedge.Width() > sizes::WidestAccent * s ||
            StaffOfRowBefore(wedge, s))
            return false;
        CLocStem* nearest = nullptr;
        int least = FarthestAccent * s;
        for (int staff = 0; staff < set.StaffCount(); ++staff)
            for (CLocStem& stem : set.StaffData(staff).stems) {
                const int gap = std::max(stem.notesRect.top - wedge.bottom, wedge.top - stem.notesRect.bottom);
                if (!stem.notes.IsEmpty() && gap < least && gap >= 0 && stem.notesRect.left <= wedge.Center().x &&
                    wedge.Center().x <= stem.notesRect.right)
                    nearest = &stem, least = gap;
            }
        if (nearest == nullptr)
            return false;
        const std::uint32_t mark =
            wedge.bottom <= nearest->notesRect.top ? NoteMark::AccentAbove : NoteMark::AccentBelow;
        nearest->marks |= mark;
        nearest->markRects[MarkIndex(mark)] = wedge;
        return true;
    };
    arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isAccent), arcs.end());
}

} // namespace vx
