/*
 * Keeps a metre and the ordered list of bars that it holds for. Bars share ownership of the
 * signature, while its own list has plain pointers back to them. InsertAt and Remove hand a run of
 * bars to another signature, going from bar to bar until one has a different signature. Changing
 * the metre through SetSignature notifies each bar, whereas reading a record only stores the
 * values.
 */
#include "Score/Chunks/Signs/TimeSignatureChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/ScoreMidiLink.h"
#include "Score/ScoreUnits.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

void CTimeSignatureChunk::StoreMetre(int32_t newNumerator, int32_t newDenominator)
{
    // The numerator is at least 1, so GetSignature never yields a 0 as denominator, even for the
    // signs that are written with one.
    numerator = std::clamp(newNumerator, 1, MostBeats);
    denominator = std::clamp(newDenominator, 0, ShortestBeat);
}

void CTimeSignatureChunk::SetSignature(int32_t newNumerator, int32_t newDenominator, bool showAtEnd)
{
    StoreMetre(newNumerator, newDenominator);
    showAtSystemEnd = showAtEnd;
    for (CSystem* bar : bars) {
        bar->ContentsChanged();
        IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *bar);
    }
}

CTimeSignatureChunk::Metre CTimeSignatureChunk::GetSignature() const
{
    // The signs repeat their numerator: 4 over 0 counts as 4/4, and 2 over 0 as 2/2.
    return {numerator, denominator == 0 ? numerator : denominator};
}

int32_t CTimeSignatureChunk::GetMeasureLength() const
{
    // Both signs last a whole note, as 4/4 and 2/2 do. Otherwise the product comes first, in 64
    // bits, to lose no fraction: 3/4 gives 3 * WholeNote / 4.
    return denominator == 0 ? WholeNote : static_cast<int32_t>(int64_t{numerator} * WholeNote / denominator);
}

int32_t CTimeSignatureChunk::GetBeatLength() const
{
    const int32_t unit = GetSignature().denominator;
    return unit == 0 ? WholeNote : WholeNote / unit;
}

// Bars

void CTimeSignatureChunk::AddBar(CSystem& bar)
{
    // The binary search needs the bars sorted by index. When indices have changed, Recalculate
    // restores that order.
    const auto place = std::upper_bound(bars.begin(), bars.end(), bar.GetIndex(),
                                        [](int index, const CSystem* other) { return index < other->GetIndex(); });
    bars.insert(place, &bar);
}

void CTimeSignatureChunk::RemoveBar(CSystem& bar)
{
    const auto found = std::find(bars.rbegin(), bars.rend(), &bar); // They go from the last one on.
    // The base of a reverse iterator lies one element behind it, so it has to advance by one
    // before it is converted. A bar that is not in the list changes nothing.
    if (found != bars.rend())
        bars.erase(std::next(found).base());
}

void CTimeSignatureChunk::Recalculate()
{
    std::stable_sort(bars.begin(), bars.end(),
                     [](const CSystem* a, const CSystem* b) { return a->GetIndex() < b->GetIndex(); });
}

/// Gives the run of bars that begins here another time signature.
static void ReplaceFrom(CSystem& first, const std::shared_ptr<CTimeSignatureChunk>& signature)
{
    // A copy, not a reference: the first bar's pointer changes in the first round, and the former
    // signature must live until the loop ends. With bars 1 to 8 in one run, starting at 5 changes
    // 5 to 8 and leaves 1 to 4.
    const std::shared_ptr<CTimeSignatureChunk> former = first.GetTimeSignature();
    for (CSystem* bar = &first; bar != nullptr && bar->GetTimeSignature() == former; bar = bar->GetNextSystem())
        bar->AttachTimeSignature(signature);
}

void CTimeSignatureChunk::InsertAt(CSystem& bar, const std::shared_ptr<CTimeSignatureChunk>& signature)
{
    ReplaceFrom(bar, signature);
}

void CTimeSignatureChunk::Remove()
{
    // Needs at least one bar.
    CSystem& first = *GetFirstBar();
    const CSystem* before = first.GetPrevSystem();
    // Must stay the last step, since the signature may be destroyed when its last bar lets go of
    // it. At the start of the score there is none before it, and the bars get null.
    ReplaceFrom(first, before == nullptr ? nullptr : before->GetTimeSignature());
}

uint32_t CTimeSignatureChunk::GetCommandId() const
{
    struct Button
    {
        int32_t numerator;
        int32_t denominator;
        uint32_t command;
    };
    static constexpr Button Buttons[] = {
        {4, 0, commands::PaletteCommonTime}, {2, 0, commands::PaletteCutTime}, {2, 2, commands::PaletteTime22},
        {2, 4, commands::PaletteTime24},     {3, 4, commands::PaletteTime34},  {4, 4, commands::PaletteTime44},
        {3, 8, commands::PaletteTime38},     {6, 8, commands::PaletteTime68},
    };
    for (const Button& button : Buttons) {
        // Compares the written values, so that common time and 4/4 find different buttons. A metre
        // without a button, such as 5/4, ends as the custom one.
        if (button.numerator == numerator && button.denominator == denominator)
            return button.command;
    }
    return commands::PaletteCustomTime;
}

bool CTimeSignatureChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // The range relies on the command numbers from common time to 6/8 lying together; the custom
    // metre is tested apart.
    const bool isMetre = (tool.command >= commands::PaletteCommonTime && tool.command <= commands::PaletteTime68) ||
                         tool.command == commands::PaletteCustomTime;
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Insert) && isMetre) ||
           (tool.HasAny(editmode::Delete) && (isMetre || tool.command == 0));
}

// Records

void CTimeSignatureChunk::ReadBody(CEnfInStream& stream)
{
    // Read into a variable first, because C++ does not fix the order in which arguments are
    // evaluated, and two reads in one call could swap.
    const int32_t readNumerator = stream.Read<int32_t>();
    StoreMetre(readNumerator, stream.Read<int32_t>());
    showAtSystemEnd = stream.Read<bool>();
    hidden = stream.Read<bool>();
}

void CTimeSignatureChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<int32_t>(numerator);
    stream.Write<int32_t>(denominator);
    stream.Write<bool>(showAtSystemEnd);
    stream.Write<bool>(hidden);
}

} // namespace vx
