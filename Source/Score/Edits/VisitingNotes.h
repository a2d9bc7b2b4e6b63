#pragma once

#include "Score/Edits/KeptPitches.h"

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CScore;
class CStemChunk;
class CSystem;

/// Notes and rests on the staff above or below only know which way to look. This takes care of them while an edit puts
/// another staff there, or none:
///
///     VisitingNotes visitors(transaction);
///     visitors.Redirect(bar, findStaff);    // in each bar, before the edit
///     ...                                   // the edit
///     visitors.Settle();                    // when no ScoreUpdates::Pause is left
///
/// Those whose staff will no longer be beside their own come home, at the same pitch.
class VisitingNotes
{
public:
    enum Way
    {
        Unchanged,
        Home,
        ToStaffAbove,
        ToStaffBelow
    };
    /// Gets the measure that a note belongs to, and the one on whose staff it stands.
    using FindWay = std::function<Way(const CMeasure& own, const CMeasure& host)>;

    explicit VisitingNotes(CEditTransaction& transaction) : transaction(transaction) {}

    void Redirect(CSystem& bar, const FindWay& findWay);
    void SendHomeFrom(const CMeasure& host); ///< Its staff will go, or will not be shown there.
    void Settle() const;

private:
    CEditTransaction& transaction;
    KeptPitches pitches;
    std::vector<CStemChunk*> movedStems;
};

/// Notes of another staff may stand where this one waits for them, with nothing but hidden rests of its own, as at the
/// end of a slur that comes from the other hand. Where that staff stays behind, this one would have a gap, so their
/// copies become its own. Each pair is a measure that shows such notes, and what gets them: a copy of it, or the same
/// one. A part for a player also needs those whose beams or triplets only end here, and rests where there are none; a
/// copy may come beside the other hand again. Returns when the new chords begin, in duration units, by their ids.
std::unordered_map<int32_t, int32_t> TakeInVisitors(CEditTransaction& transaction,
                                                    const std::vector<std::pair<const CMeasure*, CMeasure*>>& hosts,
                                                    const std::function<bool(const CMeasure& own)>& staysBehind,
                                                    bool isPart);
/// The same for those of measures that are about to go.
void LeaveNotesInGaps(CEditTransaction& transaction, const std::vector<CMeasure*>& going);

/// The time that the other hand of a piano tells, where it stands on this staff before a position.
struct BesideVisitors
{
    int32_t time = 0; ///< from the start of the bar; 0 where no note of the other hand comes before
    const CMeasure* hand = nullptr;
};
BesideVisitors FindTimeBesideVisitors(const CMeasure& measure, int32_t position);
/// The first chord of a measure gets hidden rests for the time in which the other hand stands before it on its staff.
void RestWhileOtherHandVisits(CEditTransaction& transaction, CMeasure& measure);
/// Where both hands of a read page were taken for too long, a chord that stands behind one of the other hand may begin
/// together with it. Once it is shorter, the time that it has given up lies before it.
void RestBehindOtherHand(CEditTransaction& transaction, CDurationChunk& shortened, int32_t freed);
/// Pages that were recognised by earlier versions have no such rests in their files.
void RestWhileHandsVisit(CScore& score);

} // namespace vx
