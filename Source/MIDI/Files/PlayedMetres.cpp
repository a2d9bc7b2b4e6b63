#include "MIDI/Files/PlayedMetres.h"

#include "MIDI/MidiSystem.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/PlayOrder.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int32_t MostBeats = CTimeSignatureChunk::MostBeats, ShortestBeat = CTimeSignatureChunk::ShortestBeat;

/// Returns the written metre when no other one has that length.
MidiMetre FindMetreOfLength(const MidiMetre& written, int64_t ticks, int32_t division)
{
    const int64_t wholeNote = int64_t{4} * division;
    for (int32_t denominator = written.denominator; denominator <= ShortestBeat; denominator *= 2) {
        const int64_t beats = ticks * denominator / wholeNote;
        if (ticks * denominator % wholeNote == 0 && beats <= MostBeats)
            return {static_cast<int32_t>(beats), denominator, written.clocks, written.thirtySeconds};
    }
    return written;
}

/// Returns how many bars from this one on make up one of its metre: more than one where a repeat sign cuts it in two,
/// or 0 when it only lasts shorter or longer.
int CountPiecesOfBar(const std::vector<const CMidiSystem*>& bars, size_t first, int32_t division)
{
    const MidiMetre& metre = bars[first]->GetMetre();
    int32_t missing = metre.GetBarTicks(division);
    for (size_t index = first; index < bars.size() && bars[index]->GetMetre() == metre; ++index) {
        missing -= bars[index]->GetLength();
        if (missing <= 0)
            return missing == 0 ? static_cast<int>(index - first) + 1 : 0;
    }
    return 0;
}

} // namespace

std::vector<PlayedMetre> ListPlayedMetres(const PlayOrder& order, int32_t division)
{
    std::vector<const CMidiSystem*> bars;
    for (int index = 0; index < order.GetCount(); ++index) {
        if (const CMidiSystem* bar = order.MidiSystemAt(index))
            bars.push_back(bar);
    }
    std::vector<PlayedMetre> metres;
    int32_t time = 0;
    for (size_t index = 0; index < bars.size();) {
        const int pieces = CountPiecesOfBar(bars, index, division);
        const bool isLast = index + 1 == bars.size();
        const MidiMetre& written = bars[index]->GetMetre();
        const MidiMetre metre =
            pieces != 0 || isLast ? written : FindMetreOfLength(written, bars[index]->GetLength(), division);
        if (metres.empty() || metres.back().metre != metre)
            metres.push_back({time, metre});
        for (const size_t next = index + static_cast<size_t>(std::max(pieces, 1)); index < next; ++index)
            time = std::min(time + bars[index]->GetDuration(), MostTicks);
    }
    return metres;
}

} // namespace vx
