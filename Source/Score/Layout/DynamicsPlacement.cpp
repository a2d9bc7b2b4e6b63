/*
 * Gives the dynamic marks and hairpins of one staff their heights and enters them as obstacles for
 * whatever is placed after them. The signs are collected with the stretch they cover, sorted, and
 * dealt out in passes: what fits side by side forms a row, the rest waits for the next pass. A row
 * is placed before the next one is filled, since heights are found from the obstacles entered so
 * far. Stretches count positions from the first bar, so signs in different bars can be compared.
 * Own signs that stems to the next staff would cross are returned instead of placed.
 */
#include "Score/Layout/DynamicsPlacement.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <utility>

namespace vx {

namespace {

class DynamicsPlacer
{
public:
    DynamicsPlacer(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides,
                   const std::vector<bool>& sung, const std::vector<DynamicSign>& guests, int32_t typicalStaffSpace)
        : obstacles(obstacles), staff(staff), sides(sides), sung(sung), guests(guests),
          typicalStaffSpace(typicalStaffSpace)
    {}

    /// Signs that would lie on each other stand in rows, the first one nearest to the notes.
    std::vector<DynamicSign> Run()
    {
        std::vector<DynamicPlace> waiting = CollectDynamics();
        // Into empty stretches the first waiting sign always fits, so each pass makes the list
        // shorter and the loop ends.
        while (!waiting.empty()) {
            std::vector<DynamicPlace> row;
            std::vector<DynamicPlace> later;
            Row taken[2];
            for (const DynamicPlace& place : waiting) {
                const DynamicPlace* equal = FindTwin(row, place, true);
                const DynamicPlace* twin = equal == nullptr ? FindTwin(row, place, false) : equal;
                const DynamicPlace shown = twin == nullptr ? place : PlaceBeside(*twin, place, equal != nullptr);
                // An equal mark or a doubled hairpin shares room that is already taken, so Take is
                // not asked: it would refuse. A sign without room waits with its original stretch,
                // since the next row may hold no twin.
                const bool hasRoom = equal != nullptr || HasSameHairpin(row, place) || taken[place.below].Take(shown);
                (hasRoom ? row : later).push_back(hasRoom ? shown : place);
            }
            PlaceRow(row);
            waiting = std::move(later);
        }
        // A member is not moved on return by itself, hence the explicit move. It leaves the list
        // spent, so Run serves for one call.
        return std::move(signsForStaffBelow);
    }

private:
    // If MeasureWidth were 1000, position 250 in the bar with index 3 would give 3250. The index
    // is widened before it is multiplied, so a long score does not overflow 32 bits.
    static int64_t FromStart(const CMeasure& measure, int32_t position)
    {
        return int64_t{measure.GetIndex()} * MeasureWidth + position;
    }

    /// A dynamic sign, and where it stands.
    struct DynamicPlace
    {
        // Both FindPlace overloads fill these fields by their order, so one added or moved here
        // must change there too.
        DynamicSign sign;
        int64_t anchor; ///< Positions, counted from the first bar: that of its element, and how far it reaches.
        int64_t from;
        int64_t to;
        int64_t roomAtEnds; ///< That a hairpin has for the marks at its ends, or that a mark needs there.
        int64_t near;       ///< Another sign that is no farther away is a neighbour.
        bool below;
    };

    // The room that a mark needs at the start of a hairpin is its own width and two staff spaces
    // more.
    DynamicPlace FindPlace(CMeasureSimplePosChunk& mark) const
    {
        const CMeasure& measure = *mark.GetMeasure();
        const auto [from, to] = StaffObstacles::ReachOf(mark, SizeAtStaff(SignOf(tags::Dynamic), measure));
        const int32_t width = static_cast<const CSimpleMeasureChunk&>(mark).GetWidth();
        return {{&mark, nullptr},
                FromStart(measure, mark.GetPosition()) + 1,
                FromStart(measure, from),
                FromStart(measure, to),
                StaffObstacles::AsPositions(measure, (width + 2) * measure.GetRowLineSpacing()),
                NearOf(measure),
                IsBelow(mark, measure)};
    }

    DynamicPlace FindPlace(CLongChunkData& hairpin) const
    {
        constexpr int64_t RoomAtEnds = 2;    // staff spaces
        constexpr int64_t RoomAtBarline = 4; // which the marks there keep off
        const CMeasure& first = *hairpin.GetFirstPiece()->GetMeasure();
        const CMeasure& last = *hairpin.GetLastPiece()->GetMeasure();
        const int64_t from = FromStart(first, hairpin.GetStartMarker()->GetPosition());
        int64_t to = std::max(FromStart(last, hairpin.GetEndMarker()->GetPosition()), from + 1);
        if (hairpin.tag == tags::Crescendo)
            StaffObstacles::ForEachStretch(
                hairpin, [&](const CMeasure& measure, int32_t, int32_t end) { to = FromStart(measure, end); });
        const int64_t space = StaffObstacles::AsPositions(first, first.GetRowLineSpacing());
        // One that lasts up to the barline is already near the sign to which it leads.
        const bool endsAtBarline = hairpin.GetEndMarker()->GetPosition() >= MeasureWidth - 1;
        // The room at each end is half the length less one staff space, but not below 0 and at
        // most 2 spaces, or 4 at a barline. With a space of 100 positions, a hairpin of 1000 gets
        // min(400, 200) = 200 and is closed to marks from 200 to 800; one of 300 gets 50; one of
        // 150 gets 0.
        return {{nullptr, &hairpin},
                from,
                from,
                to,
                std::clamp<int64_t>((to - from) / 2 - space, 0, (endsAtBarline ? RoomAtBarline : RoomAtEnds) * space),
                NearOf(last) / (endsAtBarline ? 2 : 1),
                IsBelow(hairpin, first)};
    }

    static int64_t NearOf(const CMeasure& measure)
    {
        // Other distances are parts of this one: half for a hairpin up to the barline, a quarter
        // between marks of one height, an eighth between a mark and a hairpin's start. Changing it
        // changes them all.
        constexpr int32_t Near = 8; // staff spaces
        return StaffObstacles::AsPositions(measure, Near * measure.GetRowLineSpacing());
    }

    // What sides tells about a sign wins. Otherwise sung decides, and it must have an entry for
    // the bar of the sign.
    bool IsBelow(const CScoreObject& sign, const CMeasure& measure) const
    {
        const auto told = sides.find(&sign);
        return told != sides.end() ? told->second : !sung[measure.GetIndex()];
    }

    // Guests come first, then the staff's own hairpins, then its marks bar by bar. The sort is
    // stable because FindTwin needs the marks of one place to follow each other.
    std::vector<DynamicPlace> CollectDynamics() const
    {
        std::vector<DynamicPlace> places;
        for (const DynamicSign& guest : guests) {
            places.push_back(guest.hairpin != nullptr ? FindPlace(*guest.hairpin) : FindPlace(*guest.mark));
            places.back().below = true;
        }
        for (const auto& spanner : staff.GetSpanners()) {
            const bool isDynamic = spanner->tag == tags::Hairpin || spanner->tag == tags::Crescendo;
            if (isDynamic && !spanner->GetPieces().empty() && !spanner->IsHidden())
                places.push_back(FindPlace(*spanner));
        }
        for (const CMeasure* measure : staff.GetMeasures()) {
            CMeasureChunk* mark = nullptr;
            while ((mark = measure->FindNextChunkByTag(mark, tags::Dynamic)) != nullptr) {
                if (!mark->IsHidden())
                    places.push_back(FindPlace(static_cast<CMeasureSimplePosChunk&>(*mark)));
            }
        }
        // A sign above the staff that stems would cross there goes below instead. PlaceRow tests
        // the stems on that side later.
        for (DynamicPlace& place : places)
            place.below |= IsCrossedByStems(place);
        // The short hairpins come first, then the longer ones, then the marks.
        std::stable_sort(places.begin(), places.end(), [](const DynamicPlace& a, const DynamicPlace& b) {
            // False is less than true, so hairpins of 300 and 900 and a mark give (false, 300),
            // (false, 900), (true, 0). Where two hairpins overlap, the longer one is left for a
            // later row.
            const auto orderOf = [](const DynamicPlace& place) {
                return std::pair(place.sign.hairpin == nullptr,
                                 place.sign.hairpin == nullptr ? 0 : place.to - place.from);
            };
            return orderOf(a) < orderOf(b);
        });
        return places;
    }

    /// What a row of dynamic signs has taken on one side of the staff, by the starts.
    class TakenStretches
    {
    public:
        // Stretches are half open and do not overlap, so a look at the neighbours on both sides is
        // enough. With 10 to 20 taken, 5 to 10 and 20 to 30 are free, but 15 to 18 is not.
        bool IsFree(int64_t from, int64_t to) const
        {
            const auto next = stretches.lower_bound(from);
            return (next == stretches.end() || next->first >= to) &&
                   (next == stretches.begin() || std::prev(next)->second <= from);
        }
        bool Take(int64_t from, int64_t to) { return IsFree(from, to) && stretches.emplace(from, to).second; }
        /// Returns the length of the stretch that begins no farther away than this; 0 when there is none.
        int64_t FindLengthOfStretchAt(int64_t start, int64_t distance) const
        {
            const auto next = stretches.lower_bound(start - distance);
            return next == stretches.end() || next->first > start + distance ? 0 : next->second - next->first;
        }

    private:
        std::map<int64_t, int64_t> stretches;
    };

    /// Both sides of the staff have rows.
    struct Row
    {
        TakenStretches hairpins;
        TakenStretches insideHairpins; ///< where they have no room for marks
        TakenStretches marks;

        // Only the anchor of a mark must keep out of a hairpin's inside; its letters may reach
        // over it. If a hairpin begins within about a staff space of the mark, it must also be
        // longer than the mark's roomAtEnds. marks.Take comes last, so that a mark refused by the
        // other tests records nothing.
        bool Take(const DynamicPlace& place)
        {
            if (place.sign.hairpin == nullptr) {
                const int64_t length = hairpins.FindLengthOfStretchAt(place.anchor, place.near / 8);
                return (length == 0 || length > place.roomAtEnds) &&
                       insideHairpins.IsFree(place.anchor, place.anchor + 1) && marks.Take(place.from, place.to);
            }
            return hairpins.Take(place.from, place.to) &&
                   insideHairpins.Take(place.from + place.roomAtEnds, place.to - place.roomAtEnds);
        }
    };

    /// Returns the last mark of the row that belongs to the same place, and is equal if it has to be.
    static const DynamicPlace* FindTwin(const std::vector<DynamicPlace>& row, const DynamicPlace& place, bool equal)
    {
        const auto looksLike = [](const CScoreObject& a, const CScoreObject& b) {
            const auto& mark = static_cast<const CSimpleMeasureChunk&>(a);
            const auto& other = static_cast<const CSimpleMeasureChunk&>(b);
            return mark.GetKind() == other.GetKind() && mark.GetName() == other.GetName();
        };
        // Searched backwards, as the marks of one place are the latest in the row; the first sign
        // from elsewhere ends the search. Marks on the other side are passed over, and so are
        // unequal ones when an equal one is wanted.
        for (auto last = row.rbegin(); place.sign.mark != nullptr && last != row.rend(); ++last) {
            if (last->sign.mark == nullptr || last->sign.mark->GetMeasure() != place.sign.mark->GetMeasure() ||
                last->anchor != place.anchor)
                return nullptr;
            if (last->below == place.below && (!equal || looksLike(*last->sign.mark, *place.sign.mark)))
                return &*last;
        }
        return nullptr;
    }

    /// Some files have a hairpin twice.
    static bool HasSameHairpin(const std::vector<DynamicPlace>& row, const DynamicPlace& place)
    {
        return std::any_of(row.begin(), row.end(), [&](const DynamicPlace& other) {
            return place.sign.hairpin != nullptr && other.sign.hairpin != nullptr && other.from == place.from &&
                   other.to == place.to && other.below == place.below &&
                   other.sign.hairpin->tag == place.sign.hairpin->tag &&
                   static_cast<const CRelativeDynamicChunkData*>(other.sign.hairpin)->GetKind() ==
                       static_cast<const CRelativeDynamicChunkData*>(place.sign.hairpin)->GetKind();
        });
    }

    /// Marks at one place stand side by side. Equal ones, as of two voices, are seen as one.
    static DynamicPlace PlaceBeside(const DynamicPlace& twin, DynamicPlace place, bool isEqual)
    {
        // With a twin from 100 to 140, a mark from 100 to 130 moves to 140 to 170, or stays if it
        // is equal. The anchor is kept, so a third mark finds the second one as its twin.
        const int64_t start = isEqual ? twin.from : twin.to;
        place.to += start - place.from;
        place.from = start;
        return place;
    }

    /// A hairpin and the marks near its ends have one height, as far out as any of them needs.
    void PlaceRow(std::vector<DynamicPlace>& row)
    {
        constexpr int32_t FarthestMove = Steps(8);
        std::stable_sort(row.begin(), row.end(), [](const DynamicPlace& a, const DynamicPlace& b) {
            return std::pair(a.below, a.from) < std::pair(b.below, b.from);
        });
        // A group grows while the next sign is on the same side, begins within reach, and needs a
        // height no more than FarthestMove from that of the group so far. The reach is the
        // farthest one met, so a long hairpin goes on gathering marks after a short sign. Any
        // other sign begins a new group.
        for (auto first = row.begin(), end = first; first != row.end(); first = end) {
            int32_t height = FindHeight(*first);
            int64_t reach = first->to + first->near;
            bool hasHairpin = first->sign.hairpin != nullptr;
            bool isCrossed = IsCrossedByStems(*first);
            for (end = first + 1; end != row.end() && end->below == first->below && end->from <= reach; ++end) {
                const int32_t own = FindHeight(*end);
                if (std::abs(own - height) > FarthestMove)
                    break;
                reach = std::max(reach, end->to + end->near);
                height = first->below ? std::min(height, own) : std::max(height, own);
                hasHairpin |= end->sign.hairpin != nullptr;
                isCrossed |= IsCrossedByStems(*end);
            }
            // With a hairpin in it, the whole group takes the common height. Marks alone are split
            // into closer runs, and each run finds a height of its own.
            for (auto place = first; place != end;) {
                const auto next = hasHairpin ? end : FindEndOfMarks(place, end);
                if (!hasHairpin)
                    height = FindHeight(place, next);
                for (; place != next; ++place) {
                    // One crossed sign sends all own signs of the group to the next staff, so a
                    // hairpin and its marks stay together. Guests are placed here in any case.
                    if (isCrossed && !IsGuest(place->sign))
                        signsForStaffBelow.push_back(place->sign);
                    else
                        PlaceDynamic(*place, height);
                }
            }
        }
    }

    using Places = std::vector<DynamicPlace>::const_iterator;

    /// Marks that stand close together have one height.
    static Places FindEndOfMarks(Places first, Places end)
    {
        // With near at 800 the limit is 200. Marks at 0 to 100, 250 to 350 and 700 to 800 have
        // gaps of 150 and 350, so the first two form a run and the third begins another.
        const auto isApart = [](const DynamicPlace& a, const DynamicPlace& b) { return b.from - a.to > a.near / 4; };
        const Places last = std::adjacent_find(first, end, isApart);
        return last == end ? end : last + 1;
    }

    int32_t FindHeight(Places first, Places end) const
    {
        int32_t height = FindHeight(*first);
        for (; first != end; ++first)
            height = first->below ? std::min(height, FindHeight(*first)) : std::max(height, FindHeight(*first));
        return height;
    }

    /// Beside a small staff letters reach over more of its steps.
    Sign SizeAtStaff(const Sign& letters, const CMeasure& measure) const
    {
        // The space is that of this staff, also for a guest, which will stand beside it. With a
        // typical space of 15, a space of 10 gives a factor of 1.5, and a size of 7 becomes 10,
        // cut from 10.5. A space of 20 leaves the size as it is.
        const int32_t space = staff.GetMeasure(measure.GetIndex())->GetRowLineSpacing();
        const double factor = std::max(static_cast<double>(typicalStaffSpace) / std::max(space, 1), 1.0);
        return {letters.tag, static_cast<int32_t>(letters.above * factor), static_cast<int32_t>(letters.below * factor),
                static_cast<int>(letters.width * factor)};
    }

    Sign SizeOf(const CLongChunkData& spanner) const
    {
        const Sign sign = SignOf(spanner);
        return spanner.tag == tags::Crescendo ? SizeAtStaff(sign, *spanner.GetFirstPiece()->GetMeasure()) : sign;
    }

    // The result depends on the obstacles added before, so the same call after PlaceDynamic may
    // give another height.
    int32_t FindHeight(const DynamicPlace& place) const
    {
        if (place.sign.hairpin != nullptr) {
            return StaffObstacles::HeightBeyond(obstacles.Find(*place.sign.hairpin), SizeOf(*place.sign.hairpin),
                                                place.below);
        }
        const CMeasure& measure = *place.sign.mark->GetMeasure();
        const auto [from, to] = StretchOfMark(place);
        return StaffObstacles::HeightBeyond(obstacles.Find(measure, from, to),
                                            SizeAtStaff(SignOf(tags::Dynamic), measure), place.below);
    }

    /// The longer a hairpin is, the wider it opens: its lines would look parallel otherwise. One that is wider than
    /// that has been opened by the user.
    static int32_t FindOpening(const CLongChunkData& hairpin)
    {
        const int32_t own = hairpin.GetProperty(CHairpinChunkData::Opening);
        if (own > SignOf(tags::Hairpin).above)
            return own;
        constexpr double Usual = 1.25,
                         Widest = SignOf(tags::Hairpin).above / double(HeightOfStep); // steps on each side
        constexpr double LongestUsual = 16, Longest = 48;                             // staff spaces
        double length = 0;
        StaffObstacles::ForEachStretch(hairpin, [&](const CMeasure& measure, int32_t from, int32_t to) {
            length += static_cast<double>(to - from) * measure.GetContentWidth() / MeasureWidth /
                      std::max(measure.GetRowLineSpacing(), 1);
        });
        // Up to 16 staff spaces the share is 0, from 48 on it is 1. A hairpin of 32 has (32 - 16)
        // / 32 = 0.5 and opens halfway between Usual and Widest.
        const double share = std::clamp((length - LongestUsual) / (Longest - LongestUsual), 0.0, 1.0);
        return Steps(Usual + share * (Widest - Usual));
    }

    void PlaceDynamic(const DynamicPlace& place, int32_t height)
    {
        // The height counts from this staff, but a guest keeps its own as counted from the staff
        // above, so one offset is exchanged for the other. The obstacles get the height as it was.
        const int32_t ownersHeight = IsGuest(place.sign) ? height - HeightFromOwnStaff + HeightFromStaffBelow : height;
        if (place.sign.hairpin != nullptr) {
            place.sign.hairpin->SetBasePitch(ownersHeight);
            place.sign.hairpin->SetProperty(CHairpinChunkData::Opening, FindOpening(*place.sign.hairpin));
            const Sign sign = SizeOf(*place.sign.hairpin);
            return obstacles.Add(*place.sign.hairpin, {height + sign.above, height - sign.below});
        }
        CMeasureSimplePosChunk& mark = *place.sign.mark;
        const CMeasure& measure = *mark.GetMeasure();
        mark.SetPitch(ownersHeight);
        const Sign sign = SizeAtStaff(SignOf(tags::Dynamic), measure);
        // Taken from the place and not from the mark, so that a mark set beside its twin blocks
        // the room there.
        const auto [from, to] = StretchOfMark(place);
        obstacles.Add(measure, from, to, {height + sign.above, height - sign.below});
    }

    /// Returns from which position to which the mark reaches in its measure.
    static std::pair<int32_t, int32_t> StretchOfMark(const DynamicPlace& place)
    {
        const int64_t start = FromStart(*place.sign.mark->GetMeasure(), 0);
        return {static_cast<int32_t>(place.from - start), static_cast<int32_t>(place.to - start)};
    }

    static const CStaff& OwnerOf(const DynamicSign& sign)
    {
        return sign.hairpin != nullptr ? *sign.hairpin->GetStaff() : sign.mark->GetMeasure()->GetStaff();
    }
    // Compared by address, so the staff given must be the very object that owns the signs, not a
    // copy.
    bool IsGuest(const DynamicSign& sign) const { return &OwnerOf(sign) != &staff; }

    /// Between two staves a sign has no place where stems go from one to the other.
    bool IsCrossedByStems(const DynamicPlace& place) const
    {
        // A guest has been handed on once already; it is not passed to yet another staff.
        if (IsGuest(place.sign))
            return false;
        // Both staves are asked about the same gap. For a sign below, notes of this staff may lie
        // on the one below, and notes of that staff on the one above it, which is this one.
        const int32_t otherStaff = place.below ? PositionOnStaffBelow : PositionOnStaffAbove;
        const int32_t fromOtherStaff = place.below ? PositionOnStaffAbove : PositionOnStaffBelow;
        const auto isCrossed = [&](const CMeasure& measure, int32_t from, int32_t to) {
            const CMeasure& own = *staff.GetMeasure(measure.GetIndex());
            const CMeasure* other = FindNeighbourForNotes(own, place.below ? &CMeasure::GetNextShownStaffMeasure
                                                                           : &CMeasure::GetPrevShownStaffMeasure);
            return other != nullptr &&
                   (HasStemTo(own, otherStaff, from, to) || HasStemTo(*other, fromOtherStaff, from, to));
        };
        if (place.sign.mark != nullptr) {
            // One beside it leaves room enough.
            const CMeasure& measure = *place.sign.mark->GetMeasure();
            const Sign sign = SizeAtStaff(SignOf(tags::Dynamic), measure);
            const int32_t from = StaffObstacles::ReachOf(*place.sign.mark, sign).first;
            const int32_t width = sign.width * measure.GetRowLineSpacing();
            return isCrossed(measure, from, from + StaffObstacles::AsPositions(measure, width));
        }
        bool found = false;
        StaffObstacles::ForEachStretch(*place.sign.hairpin, [&](const CMeasure& measure, int32_t from, int32_t to) {
            found |= isCrossed(measure, from, to);
        });
        return found;
    }

    /// Returns whether a stem there begins at a note on the other staff and ends on its own one.
    static bool HasStemTo(const CMeasure& measure, int32_t otherStaff, int32_t from, int32_t to)
    {
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            if (event->GetPosition() < from || event->GetPosition() > to)
                continue;
            for (const CDurationChunk* chunk : event->CollectVoices()) {
                // A stem that points down ends at the bottom of the chunk, any other at its top.
                const int32_t end =
                    StaffFlagOf((chunk->IsStemDown() ? chunk->GetBottom() : chunk->GetTop()) / HeightOfStep);
                const bool hasNoteThere = StaffFlagOf(chunk->GetTopNotePosition()) == otherStaff ||
                                          StaffFlagOf(chunk->GetBottomNotePosition()) == otherStaff;
                // A chord whose stem also ends on the other staff does not cross the gap.
                if (chunk->HoldsNotes() && !chunk->IsHidden() && hasNoteThere && end != otherStaff)
                    return true;
            }
        }
        return false;
    }

    // These refer to the arguments of PlaceDynamics, so a placer must not outlive that call.
    StaffObstacles& obstacles;
    const CStaff& staff;
    const SymbolSides& sides;
    const std::vector<bool>& sung;
    const std::vector<DynamicSign>& guests;
    const int32_t typicalStaffSpace;
    std::vector<DynamicSign> signsForStaffBelow;
};

} // namespace

std::vector<DynamicSign> PlaceDynamics(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides,
                                       const std::vector<bool>& sung, const std::vector<DynamicSign>& guests,
                                       int32_t typicalStaffSpace)
{
    return DynamicsPlacer(obstacles, staff, sides, sung, guests, typicalStaffSpace).Run();
}

} // namespace vx
