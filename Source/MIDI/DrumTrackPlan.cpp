/*
 * Keeps the entries of a drum track sorted, free of overlaps and without gaps. Changes and reading
 * only put raw entries into the list; Normalize cuts, merges and drops them, and FillGaps puts
 * silence wherever nothing is left. The stream holds patterns alone, since the silence can be
 * worked out again.
 */
#include "MIDI/DrumTrackPlan.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>

namespace vx {

constexpr uint16_t FirstVersionWithManyPatterns = 296;

// Null for a negative bar, and for any bar while the plan has no entries yet. The pointer is good
// until the entries change.
const CDrumData* DrumTrackPlan::FindEntryForBar(int32_t bar) const
{
    const auto found = std::find_if(entries.begin(), entries.end(), [&](const CDrumData& entry) {
        return entry.firstMeasure <= bar && bar <= entry.lastMeasure;
    });
    return found == entries.end() ? nullptr : &*found;
}

void DrumTrackPlan::AddPattern(const CString& name, int32_t firstMeasure)
{
    // It has to be the last in the list, since the stable sort tells by this which of two entries
    // with the same start is newer.
    entries.push_back({name, firstMeasure, CDrumData::ToTheEnd});
    Normalize(!name.IsEmpty());
}

void DrumTrackPlan::Clear()
{
    entries.clear();
    FillGaps();
}

void DrumTrackPlan::Normalize(bool patternsCoverSilence)
{
    const auto drop = [this](auto unwanted) {
        entries.erase(std::remove_if(entries.begin(), entries.end(), unwanted), entries.end());
    };
    const auto isSilence = [](const CDrumData& entry) { return entry.IsSilence(); };
    // Otherwise old silence would cut a new pattern short: with silence from 10 on, one added at 2
    // would end at 9.
    if (patternsCoverSilence)
        drop(isSilence);

    // Each ends where the next one begins: of two that begin together the newer one is left.
    std::stable_sort(entries.begin(), entries.end(),
                     [](const CDrumData& a, const CDrumData& b) { return a.firstMeasure < b.firstMeasure; });
    for (size_t i = 1; i < entries.size(); ++i)
        entries[i - 1].lastMeasure = std::min(entries[i - 1].lastMeasure, entries[i].firstMeasure - 1);
    // Only now, because new silence has to cut the pattern before it first.
    drop(isSilence); // it comes back as the gaps
    drop([](const CDrumData& entry) { return entry.firstMeasure > entry.lastMeasure; });

    // Going backwards, erasing moves only entries that were already looked at, and a run of equal
    // patterns becomes one.
    for (size_t i = entries.size(); i-- > 1;) {
        CDrumData& before = entries[i - 1];
        if (before.name == entries[i].name && before.lastMeasure + 1 == entries[i].firstMeasure) {
            before.lastMeasure = entries[i].lastMeasure;
            entries.erase(entries.begin() + i);
        }
    }
    FillGaps();
}

void DrumTrackPlan::FillGaps()
{
    std::vector<CDrumData> whole;
    // Wider than a measure number, because the one after ToTheEnd doesn't fit into 32 bits.
    int64_t next = 0;
    for (CDrumData& entry : entries) {
        // A single entry for 4 to 7 gets silence from 0 to 3 before it and from 8 on behind it.
        if (entry.firstMeasure > next)
            whole.push_back({CString(), static_cast<int32_t>(next), entry.firstMeasure - 1});
        next = int64_t{entry.lastMeasure} + 1;
        whole.push_back(std::move(entry));
    }
    if (next <= CDrumData::ToTheEnd)
        whole.push_back({CString(), static_cast<int32_t>(next), CDrumData::ToTheEnd});
    entries = std::move(whole);
}

void DrumTrackPlan::ReadFromEnf(CEnfInStream& stream)
{
    entries.clear();
    if (stream.GetVersion() < FirstVersionWithManyPatterns) {
        const CString name = stream.ReadString();
        // Starts at the second measure, so Normalize puts silence into the first.
        if (!name.IsEmpty())
            entries.push_back({name, 1, CDrumData::ToTheEnd});
    }
    else {
        for (int count = stream.Read<uint16_t>(); count > 0 && !stream.HasFailed(); --count) {
            CDrumData entry;
            entry.firstMeasure = std::max(stream.Read<int32_t>(), 0);
            entry.lastMeasure = std::max(stream.Read<int32_t>(), 0);
            entry.name = stream.ReadString();
            entries.push_back(std::move(entry));
        }
    }
    Normalize(true);
}

void DrumTrackPlan::WriteToEnf(CEnfOutStream& stream) const
{
    // Must leave out the same entries as the loop below, because the reader takes exactly this
    // many.
    const auto count =
        std::count_if(entries.begin(), entries.end(), [](const auto& entry) { return !entry.IsSilence(); });
    stream.Write<uint16_t>(static_cast<uint16_t>(count));
    for (const CDrumData& entry : entries) {
        if (entry.IsSilence())
            continue;
        stream.Write<int32_t>(entry.firstMeasure);
        stream.Write<int32_t>(entry.lastMeasure);
        stream.WriteString(entry.name);
    }
}

} // namespace vx
