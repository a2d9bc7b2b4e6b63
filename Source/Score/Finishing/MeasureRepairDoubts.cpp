// Whether a rhythm that was found is more than a guess.

#include "Score/Finishing/MeasureRepairSearch.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <utility>

namespace vx {

namespace {

// Judges whether a found rhythm may stand or the user should look at the measure. IsDoubtful asks
// three checks for telltale signs, then weighs the cost and the number of moments that other
// staves date, and as a last resort looks for a rival rhythm. The checks compare the values that
// the rhythm has taken with the first value of each sound, which is the one that was read. They
// walk moments, columns and groups by the same index as the rhythm, so it has to come from this
// search after reading. Nothing here changes the measure.
constexpr int FarFetched = 9; // Nearly all rhythms that cost so much are wrong.

// Compares the steps between neighbouring stems. The widest may exceed the narrowest by a fifth:
// steps of 100 and 120 pass (600 <= 600), 100 and 121 do not. A stem in another measure or with
// another code ends it at once.
bool StandsInEvenBeam(const CDurationChunk& chunk)
{
    const std::vector<CDurationChunk*> stems =
        chunk.HasBeam() ? chunk.GetBeam()->GetStems() : std::vector<CDurationChunk*>();
    int32_t narrowest = MeasureWidth, widest = 0;
    for (size_t i = 1; i < stems.size(); ++i) {
        const int32_t step =
            stems[i]->GetVerticalEvent()->GetPosition() - stems[i - 1]->GetVerticalEvent()->GetPosition();
        narrowest = std::min(narrowest, step), widest = std::max(widest, step);
        if (stems[i]->GetDurationCode() != chunk.GetDurationCode() || stems[i]->GetMeasure() != chunk.GetMeasure())
            return false;
    }
    // Two stems have a single step, which would pass for even whatever its width, so three are
    // needed. A note without a beam has an empty list and fails here, too.
    return stems.size() > 2 && 5 * widest <= 6 * narrowest;
}

} // namespace

bool MeasureRepair::Search::MayLackNote(const Rhythm& rhythm) const
{
    // Silence at the very beginning is excused only if other staves date every moment. Silence
    // farther in has to be explained by a beam that wandered, a held note or a long note above.
    const bool allAreDated = std::all_of(moments.begin(), moments.end(), IsDated);
    for (size_t i = 0; i < moments.size(); ++i)
        if (rhythm.moments[i].silence > 0 && !(i == 0 && allAreDated) && !HasWanderedBefore(i) &&
            !FollowsHeldNote(rhythm, i) && !(IsDated(moments[i]) && EntersBelowLongNote(rhythm, i)))
            return true;
    return false;
}

bool MeasureRepair::Search::MakesGraceNote(const Rhythm& rhythm) const
{
    // An empty list of values means that the moment takes no time, and Apply makes a grace note of
    // it unless it is a rest. Lower codes are longer, so a half note counts as hollow and is
    // suspicious even if it looks small.
    for (size_t i = 0; i < moments.size(); ++i)
        if (const CDurationChunk& chunk = *columns[i].chunks[0];
            rhythm.moments[i].values.empty() && chunk.tag != tags::Rest &&
            (!LooksSmall(chunk) || chunk.GetDurationCode() <= duration::Half))
            return true;
    return false;
}

bool MeasureRepair::Search::AddsLoneDot(const Rhythm& rhythm) const
{
    // Values are stored as indices into the candidates of a sound, in the order in which ValuesOf
    // listed them.
    const auto takenAt = [&](size_t i, size_t n) -> const RhythmValue& {
        return moments[i].sounds[n].values[rhythm.moments[i].values[n]];
    };
    // A dotted value is three times as long as its dot: a dotted quarter lasts three eighths, so
    // an eighth without a beam has to stand in the very next column. Behind the last column
    // nothing can complete it.
    const auto isCompletedBy = [&](int32_t lengthOfDot, size_t next) {
        for (size_t n = 0; next < moments.size() && n < rhythm.moments[next].values.size(); ++n)
            if (takenAt(next, n).length == lengthOfDot && !columns[next].chunks[n]->HasBeam())
                return true;
        return false;
    };
    for (size_t i = 0; i < moments.size(); ++i)
        for (size_t n = 0; n < rhythm.moments[i].values.size(); ++n)
            if (const CDurationChunk& chunk = *columns[i].chunks[n];
                takenAt(i, n).dots > moments[i].sounds[n].values[0].dots && chunk.HoldsNotes() && !chunk.HasBeam() &&
                !isCompletedBy(takenAt(i, n).length / 3, i + 1))
                return true;
    return false;
}

bool MeasureRepair::Search::IsDoubtful(const Rhythm& rhythm) const
{
    // With half of the moments dated the other staves settle the matter: 4 of 8 give 8 < 8, which
    // is false, and no rival is looked for. A high cost is forgiven only if all are dated.
    const size_t dated = std::count_if(moments.begin(), moments.end(), IsDated);
    return MayLackNote(rhythm) || MakesGraceNote(rhythm) || AddsLoneDot(rhythm) ||
           (rhythm.cost - CostOfRepeats(rhythm) >= FarFetched && dated < moments.size()) ||
           (2 * dated < moments.size() && !OnlyLosesSpecks(rhythm) && HasRival(rhythm, moments, groups, length));
}

bool MeasureRepair::Search::OnlyLosesSpecks(const Rhythm& rhythm) const
{
    for (size_t i = 0; i < moments.size(); ++i) {
        // A moment without values was dropped or became a grace note, which is more than a lost
        // dot.
        if (rhythm.moments[i].values.empty())
            return false;
        for (size_t n = 0; n < rhythm.moments[i].values.size(); ++n) {
            const std::vector<RhythmValue>& values = moments[i].sounds[n].values;
            const RhythmValue& taken = values[rhythm.moments[i].values[n]];
            // The code has to be the one that was read, and no dot may be added. A dot may go only
            // where even spacing in the beam shows that it was a speck.
            if (taken.code != values[0].code || taken.dots > values[0].dots ||
                (taken.dots < values[0].dots && !StandsInEvenBeam(*columns[i].chunks[n])))
                return false;
        }
    }
    for (size_t group = 0; group < groups.size(); ++group)
        if (rhythm.tuplets[group] && groups[group].costOfTuplet > 0)
            return false;
    return true;
}

int MeasureRepair::Search::CostOfRepeats(const Rhythm& rhythm) const
{
    std::set<std::pair<int, int>> kinds;
    int cost = 0;
    // The ratio goes into the set only if the tuplet was taken, so that a rejected group does not
    // count as the first of its kind. Three triplets that cost 2 each give 0 + 2 + 2 = 4.
    for (size_t group = 0; group < groups.size(); ++group)
        if (rhythm.tuplets[group] && !kinds.insert({groups[group].actual, groups[group].normal}).second)
            cost += groups[group].costOfTuplet;
    return cost;
}

bool MeasureRepair::Search::HasWanderedBefore(size_t index) const
{
    return LeadsOver(*columns[index].chunks[0]) || (index > 0 && LeadsOver(*columns[index - 1].chunks[0])) ||
           IsVisitedBefore(index);
}

bool MeasureRepair::Search::IsVisitedBefore(size_t index) const
{
    // The range includes the position of the column before but not that of the column itself. For
    // the first column it begins at the barline.
    const int32_t from = index > 0 ? columns[index - 1].position : 0, to = columns[index].position;
    const auto visits = [&](const CStaff* other, bool (CDurationChunk::*standsHere)() const) {
        if (other == nullptr)
            return false;
        for (const CVerticalEventChunk* event : other->GetMeasure(measure.GetIndex())->CollectVerticalEvents())
            for (const CDurationChunk* chunk : event->CollectVoices())
                if (event->GetPosition() >= from && event->GetPosition() < to && chunk->HoldsNotes() &&
                    (chunk->*standsHere)())
                    return true;
        return false;
    };
    const CStaff& staff = measure.GetStaff();
    return visits(staff.GetPrevStaff(), &CDurationChunk::IsAllOnStaffBelow) ||
           visits(staff.GetNextStaff(), &CDurationChunk::IsAllOnStaffAbove);
}

bool MeasureRepair::Search::FollowsHeldNote(const Rhythm& rhythm, size_t index) const
{
    constexpr int FewestNotes = 3;
    // The silence is taken for the length of the equal notes, and its start for the place of the
    // held one.
    const int32_t step = rhythm.moments[index].silence, begin = rhythm.moments[index].time - step;
    const auto hasNote = [&](int32_t time, auto fits) {
        for (size_t i = 0; i < moments.size(); ++i)
            for (size_t n = 0; n < rhythm.moments[i].values.size(); ++n)
                if (std::abs(rhythm.moments[i].time - time) <= SameTime && columns[i].chunks[n]->HoldsNotes() &&
                    fits(moments[i].sounds[n].values[rhythm.moments[i].values[n]].length))
                    return true;
        return false;
    };
    int count = 0;
    // With a beat of a quarter and a silence of a sixteenth, sixteenths have to stand at the
    // second, third and fourth place, which gives a count of 3. A silence of an eighth gives 1,
    // too few for a broken chord.
    for (int32_t time = begin + step; time < begin + Beat(); time += step, ++count)
        if (!hasNote(time, [=](int32_t value) { return value == step; }))
            return false;
    return count >= FewestNotes && begin % Beat() == 0 &&
           hasNote(begin, [&](int32_t value) { return value >= Beat(); });
}

bool MeasureRepair::Search::EntersBelowLongNote(const Rhythm& rhythm, size_t index) const
{
    const auto lastsToEnd = [&](size_t i) {
        const auto& [values, time, joins, silence] = rhythm.moments[i];
        for (size_t n = 0; n < values.size(); ++n)
            if (time + moments[i].sounds[n].values[values[n]].length >= length)
                return true;
        return false;
    };
    // The first earlier column that sounds to the end of the bar decides. A whole note has no stem
    // to compare, so it is enough by itself; any other has to have its stem on the other side.
    for (size_t i = 0; i < index; ++i)
        if (lastsToEnd(i))
            return columns[i].chunks[0]->GetDurationCode() <= duration::Whole || TurnsAway(columns[index], columns[i]);
    return false;
}

} // namespace vx
