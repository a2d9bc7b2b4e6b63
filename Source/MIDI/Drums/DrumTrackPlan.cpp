/*
 * Keeps the list of patterns that a drum track plays, each with its first and last measure, both
 * included. Edits change the ranges roughly and then call Normalize, which sorts them, cuts
 * overlaps, joins equal neighbours and lets FillGaps put silence wherever nothing plays. Because
 * that rebuilds the vector, indexes, pointers and references to entries do not outlast an edit.
 * Reading a score file ends in the same step, so only the patterns themselves are stored.
 */
#include "MIDI/Drums/DrumTrackPlan.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>

namespace vx {

constexpr uint16_t FirstVersionWithManyPatterns = 296;
constexpr int32_t LastMeasureToChoose = 998;

// Returns null while the plan has no entries at all, as when it was just constructed.
const CDrumData* DrumTrackPlan::FindEntryForBar(int32_t bar) const
{
    const auto found = std::find_if(entries.begin(), entries.end(), [&](const CDrumData& entry) {
        return entry.firstMeasure <= bar && bar <= entry.lastMeasure;
    });
    return found == entries.end() ? nullptr : &*found;
}

// The new entry runs to the end until Normalize cuts it at the next beginning. A pattern first
// removes the silences, so it plays on through them; a silence at 8 instead ends the pattern
// before it at 7.
void DrumTrackPlan::AddPattern(const CString& name, int32_t firstMeasure)
{
    entries.emplace_back(name, firstMeasure).Load();
    Normalize(!name.IsEmpty());
}

// The piece must be another plan than this one, as the loop walks its entries while these grow.
void DrumTrackPlan::AddPiece(const DrumTrackPlan& piece, int32_t firstMeasure, int32_t measureCount)
{
    for (const CDrumData& entry : piece.entries) {
        if (entry.IsSilence() || entry.firstMeasure >= measureCount)
            continue;
        CDrumData& added = entries.emplace_back(entry);
        // ToTheEnd must not be shifted, for the sum would overflow. With an end, a pattern from 4
        // on in a piece of 8 measures put at 20 gets 24 to 27.
        const bool hasEnd = entry.lastMeasure != CDrumData::ToTheEnd || measureCount != CDrumData::ToTheEnd;
        added.firstMeasure += firstMeasure;
        added.lastMeasure = hasEnd ? std::min(entry.lastMeasure, measureCount - 1) + firstMeasure : entry.lastMeasure;
    }
    Normalize(false);
}

void DrumTrackPlan::Clear()
{
    entries.clear();
    FillGaps();
}

void DrumTrackPlan::MeasuresInserted(int32_t first, int32_t count)
{
    for (CDrumData& entry : entries) {
        if (entry.firstMeasure >= first && entry.firstMeasure > 0)
            entry.firstMeasure += count;
        // The + 1 lets an entry that ends just before the new measures take them in. Two measures
        // inserted at 4 turn 0 to 3 into 0 to 5, and 4 to 7 into 6 to 9.
        if (entry.lastMeasure != CDrumData::ToTheEnd && entry.lastMeasure + 1 >= first)
            entry.lastMeasure += count;
    }
    Normalize(false);
}

void DrumTrackPlan::MeasuresDeleted(int32_t first, int32_t count)
{
    // Measures inside the deleted range fall on its first. Ends are moved as the measure after
    // them: when 4 to 6 are deleted, an entry of just these becomes 4 to 3, which Normalize drops.
    const auto move = [&](int32_t measure) { return measure - std::clamp(measure - first, 0, count); };
    for (CDrumData& entry : entries) {
        entry.firstMeasure = move(entry.firstMeasure);
        if (entry.lastMeasure != CDrumData::ToTheEnd)
            entry.lastMeasure = move(entry.lastMeasure + 1) - 1;
    }
    Normalize(false);
}

void DrumTrackPlan::LoadPatterns()
{
    for (CDrumData& entry : entries)
        entry.Load();
}

bool DrumTrackPlan::HasEvents() const
{
    return std::any_of(entries.begin(), entries.end(), [](const CDrumData& entry) { return entry.HasEvents(); });
}

int32_t DrumTrackPlan::Swap(size_t index, size_t neighbour)
{
    std::swap(entries[index].firstMeasure, entries[neighbour].firstMeasure);
    std::swap(entries[index].lastMeasure, entries[neighbour].lastMeasure);
    // Read before Normalize, which sorts the entries and so may change what the index means.
    const int32_t measure = entries[index].firstMeasure;
    Normalize(false);
    return measure;
}

int32_t DrumTrackPlan::Silence(size_t index)
{
    const int32_t measure = entries[index].firstMeasure;
    // Erasing the last silence alone would change nothing, as FillGaps would put it back.
    if (entries[index].IsSilence() && index > 0 && index + 1 == entries.size())
        entries[index - 1].lastMeasure = CDrumData::ToTheEnd;
    entries.erase(entries.begin() + index);
    Normalize(true);
    return measure;
}

int32_t DrumTrackPlan::MoveBegin(size_t index, int32_t measure)
{
    entries[index].firstMeasure = measure;
    // The end goes along when the beginning passes it, so the range has at least one measure.
    return MoveEnd(index, std::max(entries[index].lastMeasure, measure));
}

// Later entries are pushed back, and those pushed beyond their own end disappear. ToTheEnd is
// allowed for the last entry only, since measure + 1 would overflow for the others.
int32_t DrumTrackPlan::MoveEnd(size_t index, int32_t measure)
{
    entries[index].lastMeasure = measure;
    for (size_t later = index + 1; later < entries.size(); ++later)
        entries[later].firstMeasure = std::max(entries[later].firstMeasure, measure + 1);
    const int32_t first = entries[index].firstMeasure;
    Normalize(true);
    return first;
}

int32_t DrumTrackPlan::LowerBeginLimit(size_t index) const
{
    while (index-- > 0) {
        if (!entries[index].IsSilence())
            return entries[index].firstMeasure + 1;
    }
    return 0;
}

int32_t DrumTrackPlan::UpperBeginLimit(size_t index) const
{
    while (++index < entries.size() && entries[index].lastMeasure != CDrumData::ToTheEnd) {
        // If the next pattern has 8 to 11, the limit is 10: MoveBegin then pushes that pattern to
        // 11, its last measure.
        if (!entries[index].IsSilence())
            return entries[index].lastMeasure - 1;
    }
    return LastMeasureToChoose;
}

// With patternsCoverSilence the silences go before the ranges are cut, so they shorten no pattern;
// otherwise they cut the patterns that run into them.
void DrumTrackPlan::Normalize(bool patternsCoverSilence)
{
    const auto drop = [this](auto unwanted) {
        entries.erase(std::remove_if(entries.begin(), entries.end(), unwanted), entries.end());
    };
    const auto isSilence = [](const CDrumData& entry) { return entry.IsSilence(); };
    if (patternsCoverSilence)
        drop(isSilence);

    // Each ends where the next one begins: of two that begin together the newer one is left.
    std::stable_sort(entries.begin(), entries.end(),
                     [](const CDrumData& a, const CDrumData& b) { return a.firstMeasure < b.firstMeasure; });
    for (size_t i = 1; i < entries.size(); ++i)
        entries[i - 1].lastMeasure = std::min(entries[i - 1].lastMeasure, entries[i].firstMeasure - 1);
    drop(isSilence); // it comes back as the gaps
    drop([](const CDrumData& entry) { return entry.firstMeasure > entry.lastMeasure; });

    // Runs backwards, so that erasing an entry does not move the pairs still to be compared, and a
    // row of equal patterns shrinks into its first.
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
    // In 64 bits, because the measure after ToTheEnd does not fit into 32. When next gets there,
    // no silence follows.
    int64_t next = 0;
    for (CDrumData& entry : entries) {
        if (entry.firstMeasure > next)
            whole.emplace_back(CString(), static_cast<int32_t>(next), entry.firstMeasure - 1);
        next = int64_t{entry.lastMeasure} + 1;
        whole.push_back(std::move(entry));
    }
    if (next <= CDrumData::ToTheEnd)
        whole.emplace_back(CString(), static_cast<int32_t>(next));
    entries = std::move(whole);
}

void DrumTrackPlan::ReadFromEnf(CEnfInStream& stream)
{
    entries.clear();
    if (stream.GetVersion() < FirstVersionWithManyPatterns) {
        const CString name = stream.ReadString();
        // The older form has one name only, which plays from measure 1 on; Normalize fills measure
        // 0 with silence.
        if (!name.IsEmpty())
            entries.emplace_back(name, 1);
    }
    else {
        for (int count = stream.Read<uint16_t>(); count > 0 && !stream.HasFailed(); --count) {
            CDrumData entry;
            entry.firstMeasure = stream.Read<int32_t>();
            entry.lastMeasure = stream.Read<int32_t>();
            entry.name = stream.ReadString();
            // Checked only after the name was read, so that a skipped entry leaves the stream at
            // the next one.
            if (entry.firstMeasure >= 0 && entry.lastMeasure >= entry.firstMeasure)
                entries.push_back(std::move(entry));
        }
    }
    Normalize(true);
    LoadPatterns();
}

void DrumTrackPlan::WriteToEnf(CEnfOutStream& stream) const
{
    // The count must leave out the same entries as the loop below, or the reader would lose its
    // place.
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
