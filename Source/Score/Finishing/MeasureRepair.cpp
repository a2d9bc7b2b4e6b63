/*
 * Finds a rhythm of a given length for one measure. MeasureRepair passes its calls on to a Search,
 * which keeps the columns, moments and tuplet groups that its steps share. Find reads the measure
 * and searches it alone, while Read followed by AsHand gives out the moments and groups for a
 * search made elsewhere.
 */
#include "Score/Finishing/MeasureRepair.h"

#include "Score/Finishing/MeasureRepairSearch.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/ProgramSettings.h"

#include <algorithm>
#include <tuple>

namespace vx {

MeasureRepair::Search::Search(CEditTransaction& transaction, CMeasure& measure, int32_t length,
                              const std::vector<TimedPlace>& others, const TupletClues& clues)
    : transaction(transaction), measure(measure), length(length), others(others), clues(clues),
      headWidth(measure.GetNominalClearance())
{}

bool MeasureRepair::Search::Read()
{
    if (!CollectColumns())
        return false;
    CollectTuplets();
    // The setting governs only the next three steps; CollectTuplets has run either way.
    if (ProgramSettings().GetBool(app_setting::RecognizeTuplets)) {
        CollectNumberedNotes();
        CollectEqualNotes();
        CollectCompanions();
    }
    CollectMoments();
    return true;
}

HandToRead MeasureRepair::Search::AsHand() const { return {moments, groups}; }

std::optional<Rhythm> MeasureRepair::Search::Find()
{
    if (!Read())
        return std::nullopt;
    const std::optional<Rhythm> rhythm = FindRhythm(moments, groups, length);
    // A rhythm that lacks a note counts as no better than none, so a complete one in duplets can
    // replace it.
    const int cost = !rhythm || rhythm->lacksNote ? RhythmMoment::Never : rhythm->cost;
    const auto isPlain = [](const Column& column) { return column.chunks[0]->GetDots() == 0; };
    const bool hasWholeBeats = length > 0 && length % DurationLength(duration::Quarter, 1) == 0;
    if (!HasCompoundTime(measure) || !hasWholeBeats || cost <= UnmarkedTuplet ||
        std::none_of(columns.begin(), columns.end(), isPlain))
        return rhythm;
    // These are copies, since the duplets overwrite all three. If the duplets win, the members
    // stay changed to match the rhythm returned; otherwise they are put back for the first one.
    const auto readAlone = std::tuple(moments, groups, members);
    PutAllIntoDuplets();
    // The duplets must be complete, use the last group and cost strictly less; at equal cost the
    // first reading stays.
    if (const std::optional<Rhythm> inDuplets = FindRhythm(moments, groups, length);
        inDuplets && !inDuplets->lacksNote && inDuplets->tuplets.back() && inDuplets->cost < cost)
        return inDuplets;
    std::tie(moments, groups, members) = readAlone;
    return rhythm;
}

MeasureRepair::MeasureRepair(CEditTransaction& transaction, CMeasure& measure, int32_t length,
                             const std::vector<TimedPlace>& others, const TupletClues& clues)
    : search(std::make_unique<Search>(transaction, measure, length, others, clues))
{}
// Defined here because unique_ptr needs the complete Search to destroy it. A moved-from object has
// no search left and must not be called.
MeasureRepair::MeasureRepair(MeasureRepair&&) noexcept = default;
MeasureRepair::~MeasureRepair() = default;

bool MeasureRepair::Read() { return search->Read(); }
HandToRead MeasureRepair::AsHand() const { return search->AsHand(); }
std::optional<Rhythm> MeasureRepair::Find() { return search->Find(); }
bool MeasureRepair::IsDoubtful(const Rhythm& rhythm) const { return search->IsDoubtful(rhythm); }
bool MeasureRepair::MayLackNote(const Rhythm& rhythm) const { return search->MayLackNote(rhythm); }
void MeasureRepair::Apply(const Rhythm& rhythm) { search->Apply(rhythm); }

} // namespace vx
