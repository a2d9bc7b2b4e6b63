// Heads that the tests of shape have missed, because they are worn, touch others, or are parted from their stem. Here
// the networks decide alone. Needs the heads of all stems: what belongs to one is not looked at again.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/HiddenVoices.h"
#include "Recognition/notes/NoteSlots.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/StemConflicts.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/notes/StemStrokes.h"
#include "Recognition/page/RegionFill.h"

#include <climits>

namespace vx {

namespace {

constexpr int MostMissedHeads = 4; // of a stem
// In spaces
constexpr int ShortestStem = 2, ShortestFullStem = 3, StemOfAnotherVoice = 2;
constexpr double InnermostHead = 2 / 3., InnermostHollowHead = 5 / 4., OutermostHead = 7 / 4.; // from the stem's end
constexpr double FarthestUnderRest = 2;                                                        // likewise
constexpr double ShortestFreeEnd = 1.5;                          // from the middle of a head; beams and flags are there
constexpr double ReachOfWholeNote = 0.12, WidestWholeNote = 2.2; // past a stem, and in all
// Per mille
constexpr int LeastInk = 350, PlainlySolid = 700;
constexpr int SameHeadOverlap = 250, LeastPartInText = 600;
constexpr int LeastLikeness = 700;                         // of two hollow heads in one chord; other ink reaches 650
constexpr int LeastLikenessOfFull = 780;                   // and of full ones; ink that lies half on a head reaches 720
constexpr double MostInkMissing = 0.06, LeastOfHole = 0.3; // of a hollow head under other ink
constexpr float SureMargin = 0.9f;
constexpr float HollowMargin = 0.35f; // where the other network is sure: small half notes are hardly hollow in print

/// The sides of half notes above each other seem to be a stem, which takes some of their heads.
bool IsSideOfHalfNotes(const CLocStem& stem, const StaveParams& staff)
{
    return !stem.notes.IsEmpty() && !stem.filledHeads && IsTooShort(stem, staff);
}

/// A stem always leads away from its heads. Where it does not, a head at its end is something else, such as the strokes
/// of a tremolo, or the heads are those of two stems.
bool LacksFreeEnd(const CLocStem& stem, const StaveParams& staff)
{
    constexpr double ShortestFreeEnd = 1.5; // spaces, from the middle of the nearest head
    int highest = INT_MAX, lowest = INT_MIN;
    for (const CLocNote& note : stem.notes) {
        const int y = note.headRect.Center().y;
        highest = std::min(highest, y), lowest = std::max(lowest, y);
    }
    return std::max(highest - stem.stemRect.top, stem.stemRect.bottom - lowest) < ShortestFreeEnd * staff.Space();
}

/// A stem begins at the outermost of its heads. Where it goes on beyond that, one was missed, unless it leads to the
/// head of another voice or of the other staff.
bool GoesOnBeyondHeads(const CLocStem& stem, const StaffLocData& staff)
{
    constexpr double FarthestBeyondMiddle = 1.5; // spaces
    const auto isFartherOut = [&](const CLocNote& a, const CLocNote& b) {
        return stem.pointsDown ? a.headRect.top < b.headRect.top : a.headRect.bottom > b.headRect.bottom;
    };
    const CLocNote& last = *std::min_element(stem.notes.begin(), stem.notes.end(), isFartherOut);
    if (last.staffShift != 0 || (last.HasAccidental() && stem.pointsDown)) // whose bracket may touch the stem
        return false;
    const int y = last.headRect.Center().y;
    CRect beyond(stem.stemRect.left - 1, last.headRect.top, stem.stemRect.right + 1, last.headRect.bottom);
    int length = 0;
    for (int x = stem.stemRect.left; x < stem.stemRect.right; ++x)
        if (const Run run = staff.owner.Image().ColumnRunAt(x, y); run.black) {
            length = std::max(length, stem.pointsDown ? y - run.start : run.end - y);
            beyond.top = stem.pointsDown ? std::min(beyond.top, run.start) : beyond.top;
            beyond.bottom = stem.pointsDown ? beyond.bottom : std::max(beyond.bottom, run.end);
        }
    const auto hasNoteThere = [&](const CLocStem& other) {
        return &other != &stem && !other.notes.IsEmpty() && RectsOverlap(other.boundRect, beyond);
    };
    if (length <= FarthestBeyondMiddle * staff.context.Space())
        return false;
    const CLocMgrSet& page = staff.owner;
    for (int index = std::max(staff.staffIndex - 1, 0); index <= std::min(staff.staffIndex + 1, page.StaffCount() - 1);
         ++index)
        if (const auto& stems = page.StaffData(index).stems; std::any_of(stems.begin(), stems.end(), hasNoteThere))
            return false;
    return true;
}

/// The corner of a beam that was not found, as another beam crosses it. That of another voice goes on to both sides.
bool EndsInBeam(const CLocStem& stem, const StaffLocData& staff)
{
    constexpr double LeastThickness = 0.35, LeastLength = 1.5; // spaces
    if (!stem.filledHeads || stem.HasBeams() || stem.flags > 0 || stem.tremoloStrokes > 0)
        return false;
    const CRunLengthImage& image = staff.owner.Image();
    const int space = staff.context.Space(), inset = space / 4,
              y = stem.pointsDown ? stem.stemRect.bottom - inset : stem.stemRect.top + inset;
    const auto isThickAt = [&](int x) {
        const Run run = image.ColumnRunAt(x, y);
        return run.black && run.Length() >= LeastThickness * space;
    };
    const auto goesOn = [&](int edge, int direction) {
        for (int i = 2; i <= LeastLength * space; ++i)
            if (const int x = edge + direction * i; x < 0 || x >= image.Width() || !isThickAt(x))
                return false;
        return true;
    };
    return goesOn(stem.stemRect.left, -1) != goesOn(stem.stemRect.right - 1, 1) &&
           !(isThickAt(stem.stemRect.left - space / 3) && isThickAt(stem.stemRect.right - 1 + space / 3));
}

/// To another stem, or to a metronome mark close above the staff.
bool BelongsElsewhere(const CRect& head, const CLocStem& own, const CLocMgrSet& page)
{
    if (page.trash.IsCovered(RectToXYWH(head), LeastPartInText))
        return true;
    for (int staff = 0; staff < page.StaffCount(); ++staff)
        for (const CLocStem& stem : page.StaffData(staff).stems)
            for (const CLocNote& note : stem.notes)
                if ((&stem == &own || !IsSideOfHalfNotes(stem, page.StaffData(staff).context)) &&
                    OverlapOfSmaller(head, note.headRect) > SameHeadOverlap)
                    return true;
    return false;
}

class MissedHeadSearch
{
public:
    MissedHeadSearch(const CLocStem& stem, const StaffLocData& staff)
        : stem(stem), staff(staff), image(staff.owner.Image()), engine(*staff.owner.engine),
          space(staff.context.Space())
    {}

    /// The darkest of the places where one is missing.
    std::optional<CLocNote> Find() const
    {
        if (stem.notes.IsEmpty() && !IsPlainStem())
            return std::nullopt;
        std::optional<CLocNote> best;
        int mostInk = LeastInk;
        for (const NoteSlot& slot : PlacesForHeads())
            if (const int ink = image.BlackPerMille(RectToXYWH(slot.rect)); ink > mostInk && MayHoldHead(slot))
                if (const std::optional<CLocNote> head = AskNetworks(slot, ink))
                    best = head, mostInk = ink;
        return best || !stem.notes.IsEmpty() || stem.HasBeams() ? best : FindUnderRest();
    }

    /// Ink that no symbol explains, and in which one of the networks still sees a further head of the chord.
    std::optional<CRect> FindUncertain() const
    {
        constexpr int LeastFilled = 500, LeastHollow = 420; // per mille
        const CLocMgrSet& page = staff.owner;
        for (const NoteSlot& slot : PlacesForHeads())
            if (image.BlackPerMille(RectToXYWH(slot.rect)) >= (MayHold(false) ? LeastHollow : LeastFilled) &&
                !TouchesBeam(slot) && MayHoldHead(slot) && !page.IsExplained(slot.rect) &&
                !page.OverlapsText(RectToXYWH(slot.rect)) && IsHeadToSomeNetwork(slot))
                return slot.rect;
        return std::nullopt;
    }

    /// A head that was taken by its shape, although more than one witness is against it: the networks for full and for
    /// stemmed heads, and the ink, when more of it lies half a space higher or lower. What is more than twice as wide
    /// as high is rather a piece of a beam.
    bool IsRefused(const CLocNote& note) const
    {
        const int refusals = CountRefusals(note);
        // In print of thin lines the networks often miss the hollow ones.
        const bool isFlat = note.filled && note.headRect.Width() > 2 * note.headRect.Height() + 1;
        return isFlat || (refusals > 0 && (HasInkBeside(note) || (note.filled && refusals > 1)));
    }

    /// Half a space higher or lower than it was taken, where all witnesses are for it. On one side of the stem there is
    /// no room for a second.
    std::optional<CLocNote> FindTruePlace(const CLocNote& refused) const
    {
        for (const int step : {-1, 1}) {
            CLocNote head = refused;
            head.position += step;
            head.headRect = refused.headRect.Moved({0, RowOf(head) - RowOf(refused)});
            const auto isTooClose = [&](const CLocNote& other) {
                return other.leftOfStem == head.leftOfStem && other.position == head.position + step;
            };
            if (!stem.HasPosition(head.position) && std::none_of(stem.notes.begin(), stem.notes.end(), isTooClose) &&
                CountRefusals(head) == 0 && !HasInkBeside(head))
                return head;
        }
        return std::nullopt;
    }

private:
    /// Full heads and hollow ones are on one stem only where two voices share it.
    bool MayHold(bool filled) const
    {
        return stem.notes.IsEmpty() || (filled ? stem.FilledNotes() > 0 : stem.FilledNotes() < stem.notes.Count());
    }

    int CountRefusals(const CLocNote& note) const
    {
        constexpr float LeastMargin = 0.5f;
        const XYWHRect window = WindowAt({note.headRect, !note.leftOfStem, note.position});
        int refusals = 0;
        for (const trevakin::SymbolData& answer :
             {engine.RecognizeSolidNotehead(window),
              note.position % 2 ? engine.RecognizeStemNoteInSpace(window) : engine.RecognizeStemNoteOnLine(window)})
            refusals += answer.code == trevakin::SymbolCode::OtherSymbol && answer.margin >= LeastMargin;
        return refusals;
    }

    int RowOf(const CLocNote& note) const
    {
        const StaveParams& itsStaff = staff.owner.StaffData(staff.staffIndex + note.staffShift).context;
        return StaffStepY(itsStaff.LinesAt(note.headRect.Center().x), PositionOfStep(0) - note.position);
    }

    bool HasInkBeside(const CLocNote& note) const
    {
        const int y = RowOf(note);
        const auto inkAt = [&](int row) {
            const CRect place(note.headRect.left, row - space / 2, note.headRect.right, row + space / 2 + 1);
            return image.IsOnPage(place) ? image.BlackPerMille(RectToXYWH(place)) : 0;
        };
        return 4 * std::max(inkAt(y - space / 2), inkAt(y + space / 2)) > 5 * inkAt(y);
    }

    /// Also beyond the end of the stem at which its heads are.
    FixedList<NoteSlot, CLocStem::MostSlots> PlacesForHeads() const
    {
        CLocStem stretched = CLocStem::At(stem.stemRect);
        if (stem.notes.IsEmpty() || stem.pointsDown)
            stretched.stemRect.top -= 2 * space;
        if (stem.notes.IsEmpty() || !stem.pointsDown)
            stretched.stemRect.bottom += 2 * space;
        staff.context.ClampToPage(stretched.stemRect);
        stretched.ends = stem.ends;
        MakeNoteSlots(stretched, staff.context);
        return stretched.noteSlots;
    }

    bool TouchesBeam(const NoteSlot& slot) const
    {
        const int y = slot.rect.Center().y;
        for (const CLocStem::End end : {CLocStem::Upper, CLocStem::Lower})
            if (const CRect beams = BeamedStemPart(stem, end);
                !beams.IsEmpty() && y >= beams.top - space && y < beams.bottom + space)
                return true;
        return false;
    }

    /// The strokes of a tremolo hide the middle of a stem. Its head may lie close to that of a short one, but those of
    /// small notes are shorter still.
    bool IsPlainStem() const
    {
        const int height = stem.stemRect.Height();
        const auto isStemAt = [&](int offset) {
            return engine.RecognizeStemMiddle(SquareAround(stem.stemRect.Moved({0, offset}), 3 * space)).code ==
                   trevakin::SymbolCode::StemMiddle;
        };
        return height >= ShortestStem * space &&
               (isStemAt(0) || (height >= ShortestFullStem * space && (isStemAt(-space / 2) || isStemAt(space / 2))) ||
                HasTremoloStrokes(stem.stemRect, staff.context));
    }

    bool MayHoldHead(const NoteSlot& slot) const
    {
        const int y = slot.rect.Center().y,
                  beyond = slot.rightOfStem ? stem.stemRect.top - y : y - stem.stemRect.bottom;
        if (beyond > OutermostHead * space)
            return false;
        const bool mayBeHollow = !stem.HasBeams() && image.BlackPerMille(RectToXYWH(slot.rect)) < PlainlySolid;
        if (stem.notes.IsEmpty()) // Where a slur begins, the stem seems to go on above a head.
            return beyond >= -(mayBeHollow ? InnermostHollowHead : InnermostHead) * space &&
                   !BelongsElsewhere(slot.rect, stem, staff.owner);
        const int fromFreeEnd = stem.pointsDown ? stem.stemRect.bottom - y : y - stem.stemRect.top;
        return fromFreeEnd >= ShortestFreeEnd * space && (slot.rightOfStem == stem.pointsDown || IsSecond(slot)) &&
               !BelongsElsewhere(slot.rect, stem, staff.owner) && !HasStemOfAnotherVoice(slot);
    }

    /// A head on the other side of the stem has its neighbour on the usual one.
    bool IsSecond(const NoteSlot& slot) const
    {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            return note.leftOfStem == slot.rightOfStem && std::abs(note.position - slot.position) == 1;
        });
    }

    /// In fat print, the heads of a chord touch, and their sides make a long stroke, too.
    bool HasStemOfAnotherVoice(const NoteSlot& slot) const
    {
        const auto rowsWithoutHeads = [&](const Run& run) {
            int rows = 0;
            for (int y = run.start; y < run.end; ++y)
                rows += (y < slot.rect.top || y >= slot.rect.bottom) &&
                        std::none_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                            return note.leftOfStem != slot.rightOfStem && y >= note.headRect.top &&
                                   y < note.headRect.bottom;
                        });
            return rows;
        };
        const int edge = slot.rightOfStem ? slot.rect.right : slot.rect.left, y = slot.rect.Center().y;
        for (int x = edge - space / 4; x <= edge + space / 4; ++x)
            if (const Run run = image.ColumnRunAt(x, y);
                run.black && run.Length() > StemOfAnotherVoice * space && rowsWithoutHeads(run) > space / 2)
                return true;
        return false;
    }

    /// What the networks see of a place: the part next to the stem in its middle.
    XYWHRect WindowAt(const NoteSlot& slot) const
    {
        const int left = slot.rightOfStem ? slot.rect.left : slot.rect.right - space;
        return NetSquare({left, slot.rect.top, left + space, slot.rect.bottom}, space);
    }

    bool IsHeadToSomeNetwork(const NoteSlot& slot) const
    {
        const XYWHRect window = WindowAt(slot);
        return engine.RecognizeNotehead(window).code != trevakin::SymbolCode::OtherSymbol ||
               engine.RecognizeSolidNotehead(window).code != trevakin::SymbolCode::OtherSymbol;
    }

    /// Heads a third apart touch, also through their ledger lines, and the networks see something else in them. But all
    /// of a chord that are on lines look the same, and so do those in spaces. Beams, rests and the strokes of a tremolo
    /// look like full ones, too, though not between two others.
    bool LooksLikeOthers(const NoteSlot& slot) const
    {
        const auto isBeyond = [&](int sign) {
            return std::none_of(stem.notes.begin(), stem.notes.end(),
                                [&](const CLocNote& note) { return sign * (note.position - slot.position) > 0; });
        };
        if (stem.filledHeads && (isBeyond(1) || isBeyond(-1)))
            return false;
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            return note.filled == stem.filledHeads && note.leftOfStem != slot.rightOfStem &&
                   (note.position - slot.position) % 2 == 0 &&
                   LikenessTo(note.headRect, slot.rect.Center().y) >=
                       (note.filled ? LeastLikenessOfFull : LeastLikeness);
        });
    }

    /// How much of the ink both have, per mille, if the head were moved to about that row.
    int LikenessTo(const CRect& head, int row) const
    {
        constexpr int Reach = 2; // rows
        CRect area = head.Moved({0, row - head.Center().y});
        area.Grow(0, Reach);
        if (!image.IsOnPage(area))
            return 0;
        const trevakin::Image known = MakeInkImage(image, head), found = MakeInkImage(image, area);
        int most = 0;
        for (int shift = 0; shift <= 2 * Reach; ++shift) {
            const std::uint8_t* other = found.Row(shift);
            int common = 0, all = 0;
            for (const std::uint8_t pixel : known.pixels) {
                const bool isInk = pixel == 0, isOtherInk = *other++ == 0;
                common += isInk && isOtherInk, all += isInk || isOtherInk;
            }
            most = std::max(most, PerMille(common, std::max(all, 1)));
        }
        return most;
    }

    /// The rest of another voice may be printed over a hollow head, and the networks see neither. The stem seems to
    /// lead on through the rest. But all ink of such a head is there, and its hole is not full.
    std::optional<CLocNote> FindUnderRest() const
    {
        for (const NoteSlot& slot : PlacesForHeads()) {
            const int y = slot.rect.Center().y, above = y - stem.stemRect.top, below = stem.stemRect.bottom - y;
            const auto [inner, free] = slot.rightOfStem ? std::pair(above, below) : std::pair(below, above);
            if (inner > -space && inner < FarthestUnderRest * space && free > ShortestStem * space &&
                staff.owner.NearestStaff(slot.rect) == &staff && IsHollowUnderOtherInk(slot) &&
                !BelongsElsewhere(slot.rect, stem, staff.owner))
                return CLocNote::In(slot, false);
        }
        return std::nullopt;
    }

    bool IsHollowUnderOtherInk(const NoteSlot& slot) const
    {
        constexpr int MostModels = 6;
        int models = 0;
        for (const auto& other : staff.owner.EachStaff())
            for (const CLocStem& chord : other->stems)
                for (const CLocNote& note : chord.notes)
                    if (!note.filled && !chord.stemless && (note.position - slot.position) % 2 == 0 &&
                        std::abs(other->context.Space() - space) <= 1) {
                        if (HoldsHollowHead(note.headRect, slot))
                            return true;
                        if (++models == MostModels)
                            return false;
                    }
        return false;
    }

    bool HoldsHollowHead(const CRect& head, const NoteSlot& slot) const
    {
        constexpr int Reach = 2; // pixels
        const int left = slot.rightOfStem ? slot.rect.left : slot.rect.right - head.Width(),
                  top = slot.rect.Center().y - head.Height() / 2;
        CRect area(left, top, left + head.Width(), top + head.Height());
        area.Grow(Reach, Reach);
        if (!image.IsOnPage(area) || !image.IsOnPage(head))
            return false;
        const trevakin::Image known = MakeInkImage(image, head), found = MakeInkImage(image, area);
        const auto fitsAt = [&](int dx, int dy) {
            int ink = 0, missing = 0, hole = 0, open = 0;
            for (int y = 0; y < known.height; ++y) {
                const std::uint8_t *own = known.Row(y), *here = found.Row(y + dy) + dx, *end = own + known.width;
                const std::uint8_t* first = std::find(own, end, 0);
                const std::uint8_t* last = end;
                while (last > first && last[-1] != 0)
                    --last;
                for (const std::uint8_t* pixel = first; pixel < last; ++pixel) {
                    const bool isBlack = here[pixel - own] == 0;
                    *pixel == 0 ? (++ink, missing += !isBlack) : (++hole, open += !isBlack);
                }
            }
            return missing <= MostInkMissing * ink && open >= LeastOfHole * hole;
        };
        for (int dy = 0; dy <= 2 * Reach; ++dy)
            for (int dx = 0; dx <= 2 * Reach; ++dx)
                if (fitsAt(dx, dy))
                    return true;
        return false;
    }

    /// A whole note of another voice may touch the last head. It is wider, and reaches past the stem on both sides of
    /// its middle, as no head of a second does.
    bool IsWholeNote(const NoteSlot& slot) const
    {
        const int middle = slot.rect.Center().y, least = std::max(2, int(ReachOfWholeNote * space));
        const auto reachesPastStem = [&](int y) {
            const Run run = image.RowRunAt(slot.rightOfStem ? stem.stemRect.left - 1 : stem.stemRect.right, y);
            return run.black && run.Length() < WidestWholeNote * space &&
                   (slot.rightOfStem ? stem.stemRect.left - run.start : run.end - stem.stemRect.right) >= least;
        };
        return !stem.filledHeads && reachesPastStem(middle - space / 5) && reachesPastStem(middle + space / 5);
    }

    std::optional<CLocNote> AskNetworks(const NoteSlot& slot, int ink) const
    {
        if (!stem.notes.IsEmpty() && IsWholeNote(slot))
            return std::nullopt;
        if (LooksLikeOthers(slot))
            return CLocNote::In(slot, stem.filledHeads);
        const XYWHRect window = WindowAt(slot);
        const auto isHead = [](const trevakin::SymbolData& answer, float leastMargin) {
            return answer.code != trevakin::SymbolCode::OtherSymbol && answer.margin >= leastMargin;
        };
        const trevakin::SymbolData answer = engine.RecognizeNotehead(window);
        const bool isFilled = answer.code == trevakin::SymbolCode::FilledNotehead;
        const bool mayBeSecond = !stem.notes.IsEmpty() && ink >= PlainlySolid && answer.margin >= SureMargin;
        const float leastMargin = isFilled ? SureMargin : HollowMargin;
        if (!isHead(answer, leastMargin) || (!stem.notes.IsEmpty() && !MayHold(isFilled)))
            return std::nullopt;
        if (!mayBeSecond) {
            const trevakin::SymbolData other = engine.RecognizeSolidNotehead(window);
            if (!isHead(other, leastMargin) || std::max(answer.margin, other.margin) < SureMargin)
                return std::nullopt;
        }
        const CLocNote head = CLocNote::In(slot, isFilled);
        return IsStrokeAcrossStem(head, stem, staff.context) ? std::nullopt : std::optional(head);
    }

    const CLocStem& stem;
    const StaffLocData& staff;
    const CRunLengthImage& image;
    const trevakin::Trevakin& engine;
    const int space;
};

} // namespace

void CheckChords(CLocMgrSet& page)
{
    struct Verdict
    {
        std::optional<CRect> doubt;
        std::vector<std::pair<int, CLocNote>> moved; // by their index
    };
    std::vector<std::pair<const StaffLocData*, CLocStem*>> chords;
    for (int index = 0; index < page.StaffCount(); ++index)
        for (CLocStem& stem : page.StaffData(index).stems)
            if (!stem.stemless && !stem.notes.IsEmpty())
                chords.emplace_back(&page.StaffData(index), &stem);
    const double highestHead = HeightOfHighestHeads(page);
    const std::vector<Verdict> verdicts = ShareResults(int(chords.size()), [&](int number) {
        page.StopIfCancelled();
        const auto& [staff, stem] = chords[number];
        if (LacksFreeEnd(*stem, staff->context) || GoesOnBeyondHeads(*stem, *staff) || EndsInBeam(*stem, *staff) ||
            HidesAnotherVoice(*stem, *staff, highestHead))
            return Verdict{stem->notesRect, {}};
        const MissedHeadSearch search(*stem, *staff);
        Verdict verdict;
        for (int i = 0; i < stem->notes.Count(); ++i)
            if (const CLocNote& note = stem->notes[i]; search.IsRefused(note)) {
                if (const std::optional<CLocNote> head = search.FindTruePlace(note))
                    verdict.moved.emplace_back(i, *head);
                else if (!verdict.doubt)
                    verdict.doubt = note.headRect;
            }
        if (!verdict.doubt && verdict.moved.empty())
            verdict.doubt = search.FindUncertain();
        return verdict;
    });
    for (size_t number = 0; number < chords.size(); ++number) {
        CLocStem& stem = *chords[number].second;
        const auto& [doubt, moved] = verdicts[number];
        for (const auto& [index, head] : moved)
            stem.notes[index] = head;
        if (!moved.empty())
            stem.UpdateBoundRect();
        if (doubt)
            page.unread.AddRect(page.NearestStaff(*doubt)->staffIndex, *doubt);
    }
}

void LocaliseMissedHeads(const CLocMgrSet& page)
{
    std::vector<std::pair<StaffLocData*, CLocStem*>> stems;
    for (int index = 0; index < page.StaffCount(); ++index)
        for (CLocStem& stem : page.StaffData(index).stems)
            stems.emplace_back(&page.StaffData(index), &stem);
    const auto find = [&](int number) {
        page.StopIfCancelled();
        const auto& [staff, stem] = stems[number];
        return MissedHeadSearch(*stem, *staff).Find();
    };
    int from = 0, count = 0;
    while (const auto found = FindFirst(from, int(stems.size()), find)) {
        const auto& [number, head] = *found;
        const auto& [staff, stem] = stems[number];
        const int y = head.headRect.Center().y;
        // A rest over the head seems to make the stem longer.
        const int leastOfRest = int(InnermostHollowHead * staff->context.Space());
        const bool isUnderRest = stem->notes.IsEmpty() && !head.filled;
        if (y < stem->stemRect.top || (isUnderRest && !head.leftOfStem && y > stem->stemRect.top + leastOfRest))
            stem->stemRect.top = y;
        if (y >= stem->stemRect.bottom || (isUnderRest && head.leftOfStem && y < stem->stemRect.bottom - leastOfRest))
            stem->stemRect.bottom = y + 1;
        CompleteWithHead(*stem, head, *staff);
        count = number == from ? count + 1 : 1;
        from = number;
        if (count == MostMissedHeads)
            ++from, count = 0;
    }
}

} // namespace vx
