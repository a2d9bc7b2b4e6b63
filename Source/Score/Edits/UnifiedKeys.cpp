/*
 * Evens out the key signatures of a score, leaving percussion and tablature staves out of the
 * vote. Each pitched staff is described by a first key of its own plus one shift in sharps common
 * to all, so staves written in different keys can be compared. Bars are taken in score order:
 * staves that have begun vote on the shift, then those that disagree are rewritten. With fewer
 * than two such staves there is nothing to compare, and their signatures are reset instead.
 */
#include "Score/Edits/UnifiedKeys.h"

#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>
#include <optional>
#include <vector>

namespace vx {

namespace {

/// Sharps that a key has more than another, from -5 to 6: an instrument may write the same key with flats.
int CountSharpsBetween(int from, int to)
{
    // The remainder keeps its sign and lies between -11 and 11, so a single step of 12 brings it
    // into range. From 4 sharps to 3 flats is -7, which becomes 5.
    const int sharps = (to - from) % SemitonesInOctave;
    constexpr int Most = SemitonesInOctave / 2;
    return sharps > Most ? sharps - SemitonesInOctave : sharps <= -Most ? sharps + SemitonesInOctave : sharps;
}

class KeysOfEnsemble
{
public:
    explicit KeysOfEnsemble(const CSystemManager& manager)
    {
        for (const auto& staff : manager.GetStaves()) {
            if (!staff->IsPercussion() && !staff->IsTablature())
                players.push_back({staff.get(), {}});
        }
    }

    bool IsSoloist() const { return players.size() < 2; }

    void Unify(CEditTransaction& transaction, int bar)
    {
        // A bar without a majority keeps the shift reached before it, so bars must come in
        // ascending order.
        change = FindCommonChange(bar).value_or(change);
        for (Player& player : players) {
            CMeasure& measure = *player.staff->GetMeasure(bar);
            const int key = KeyOf(measure);
            // A staff that enters late is taken at its word: with key 3 while the shift is 2, its
            // first key is 1.
            if (!player.firstKey && measure.IsVisible())
                player.firstKey = key - change;
            if (player.firstKey && CountSharpsBetween(*player.firstKey + change, key) != 0)
                measure.SetKeySignatureWithUndo(transaction, FindKey(*player.firstKey + change), false);
        }
    }

private:
    struct Player
    {
        CStaff* staff;
        std::optional<int> firstKey; ///< As it would be at the start of the part, once the staff has begun.
    };

    static int KeyOf(const CMeasure& measure)
    {
        return measure.GetKeySignature() == nullptr ? 0 : measure.GetKeySignature()->GetKeyValue();
    }

    static int FindKey(int sharps)
    {
        // Beyond 7 signs the same key is written the other way: 8 sharps become 4 flats.
        constexpr int Most = 7;
        return sharps > Most ? sharps - SemitonesInOctave : sharps < -Most ? sharps + SemitonesInOctave : sharps;
    }

    /// Returns by how many sharps more than half of the staves differ from their first keys.
    std::optional<int> FindCommonChange(int bar) const
    {
        std::map<int, size_t> votes;
        size_t count = 0;
        for (const Player& player : players) {
            const CMeasure& measure = *player.staff->GetMeasure(bar);
            if (player.firstKey && measure.IsVisible()) {
                ++votes[CountSharpsBetween(*player.firstKey, KeyOf(measure))];
                ++count;
            }
        }
        const auto most = std::max_element(votes.begin(), votes.end(),
                                           [](const auto& a, const auto& b) { return a.second < b.second; });
        // Exactly half is not enough: 2 votes of 4 give no result, 3 do. Nor does a bar where no
        // staff can vote yet, such as the first.
        return most == votes.end() || 2 * most->second <= count ? std::nullopt : std::optional(most->first);
    }

    std::vector<Player> players;
    int change = 0; ///< of all staves since the start, in sharps
};

} // namespace

void UnifyKeysWithFirstMeasure(CEditTransaction& transaction, const CSystemManager& manager)
{
    KeysOfEnsemble keys(manager);
    for (const auto& staff : manager.GetStaves()) {
        if (keys.IsSoloist() && !staff->IsPercussion() && !staff->IsTablature())
            staff->ResetKeySignatures(transaction);
    }
    for (const auto& bar : manager.GetSystems()) {
        if (!keys.IsSoloist())
            keys.Unify(transaction, bar->GetIndex());
    }
    for (const auto& staff : manager.GetStaves()) {
        staff->RemoveRedundantKeySignatures(transaction);
        CMeasure& first = *staff->GetMeasure(0);
        // Done after the removal, so that a staff left without an opening signature still states
        // key 0.
        if (first.GetKeySignature() == nullptr && !staff->IsPercussion() && !staff->IsTablature())
            first.SetKeySignatureWithUndo(transaction, 0, false);
    }
}

} // namespace vx
