/*
 * Finds heads by the amount of ink beside a stem, in two passes that share stem.candidates.
 * FindProfileCandidates looks for the darkest solid square in each row that has slots, and thins
 * out squares that overlap. TakeCandidateHeads drops candidates that coincide with known heads and
 * lets the network decide on the others, so it has to run second.
 */
#include "Recognition/notes/NoteheadFinder.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/CandidateSelection.h"
#include "Recognition/notes/NoteSlots.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

// Per mille
constexpr int LeastCoreInk = 700;
constexpr int LeastInkAtStem = 334;   // in every few columns between a head and its stem
constexpr int CompetingOverlap = 150; // of two candidates
constexpr int SameHeadOverlap = 600;

struct FoundHead
{
    NoteSlot slot;
    int fill = 0; ///< per mille
};
using FoundHeads = FixedList<FoundHead, CLocStem::MostSlots>;

class NoteheadFinder
{
public:
    NoteheadFinder(const CRect& stem, const StaveParams& staff) : image(*staff.image), stem(stem), space(staff.Space())
    {}

    /// The darkest square of a space's size at the stem, if its middle is solid.
    CRect HeadAtRow(int row)
    {
        CRect band(stem.left - space - 1, row - space / 2, stem.right + space + 1, row - space / 2 + space);
        if (!image.IsOnPage(band))
            return {};
        const int strip = (2 * space + 3) / 6;
        // A side with too little ink next to the stem is cut back to one stem width, so that the
        // window cannot settle on something that stands apart from the stem.
        if (!SideCoverage({stem.left - strip, band.top, stem.left, band.bottom}))
            band.left = std::max(band.left, stem.left - stem.Width());
        if (!SideCoverage({stem.right, band.top, stem.right + strip, band.bottom}))
            band.right = std::min(band.right, stem.right + stem.Width());

        CRect window = BestWindow(band);
        if (window.IsEmpty())
            return {};
        const Span span{window.left - band.left, window.right - band.left};
        // Needs the profile of the whole band that BestWindow has left in columns, so no other
        // measurement may come between. A valley outside the stem becomes the edge of the band;
        // one within it is ignored.
        if (const auto valley = FindProfileGap(columns, span, space, window.Center().x < stem.Center().x)) {
            const int x = band.left + *valley;
            if (x < stem.left || x > stem.right) {
                (x < stem.left ? band.left : band.right) = x;
                window = BestWindow(band);
            }
        }
        // The core is the middle half of the window: for a space of 20 it is 10 by 10 and needs 70
        // black pixels.
        const int inset = (space + 2) / 4;
        const XYWHRect core{window.left + inset, window.top + inset, 2 * inset, 2 * inset};
        return !window.IsEmpty() && image.BlackPerMille(core) >= LeastCoreInk ? window : CRect();
    }

private:
    // Each group of neighbouring columns needs a third of ink, so one pale group fails the strip
    // however black the rest is. For a space of 20 a group has 3 columns, and 20 black pixels of
    // 60 are too few.
    bool SideCoverage(const CRect& strip)
    {
        const int width = (2 * space + 7) / 14;
        image.ColumnProfile(strip, columns);
        for (int i = 0; i + width <= columns.Size(); ++i)
            if (PerMille(columns.Sum({i, i + width}), width * space) < LeastInkAtStem)
                return false;
        return true;
    }

    CRect BestWindow(const CRect& band)
    {
        const Span span = DensestWindow(image.ColumnProfile(band, columns), space);
        return {band.left + span.first, band.top, band.left + span.end, band.bottom};
    }

    const CRunLengthImage& image;
    const CRect stem;
    const int space;
    static inline thread_local Profile columns; // kept, so that no stem allocates
};

/// Of each cluster of overlapping heads, the best that can stand together become candidates.
void ClusterHeads(FoundHeads heads, CLocStem& stem)
{
    thread_local std::vector<ScoredCandidate> cluster;
    while (!heads.IsEmpty()) {
        FoundHead* end = heads.begin() + 1;
        // The end moves during the loop, so clusters grow through their members: if A overlaps B
        // and B overlaps C, all three compete, even where A and C are apart.
        for (FoundHead* member = heads.begin(); member != end; ++member)
            for (FoundHead* other = end; other != heads.end(); ++other)
                if (OverlapOfSmaller(member->slot.rect, other->slot.rect) >= CompetingOverlap)
                    std::rotate(end++, other, other + 1);
        cluster.clear();
        for (const FoundHead* member = heads.begin(); member != end; ++member)
            cluster.push_back({member->fill, member->slot.rect});
        // The cluster has the order of the first heads, so an index into it also fits heads until
        // these are erased.
        for (const int chosen : SelectCandidates(cluster))
            stem.candidates.Add(heads[chosen].slot);
        heads.Erase(heads.begin(), end);
    }
}

} // namespace

void FindProfileCandidates(CLocStem& stem, const StaveParams& staff)
{
    MakeNoteSlots(stem, staff);

    NoteheadFinder finder(stem.stemRect, staff);
    FoundHeads heads;
    // HeadAtRow searches both sides of the stem at once, so the left slots suffice. The side is
    // then taken from where the window lies.
    for (const NoteSlot& slot : stem.noteSlots)
        if (const CRect head = slot.rightOfStem ? CRect() : finder.HeadAtRow(slot.rect.Center().y); !head.IsEmpty())
            heads.Add({{head, head.Center().x > stem.stemRect.Center().x, slot.position},
                       staff.image->BlackPerMille(RectToXYWH(head))});
    stem.candidates.Clear();
    ClusterHeads(heads, stem);
}

void TakeCandidateHeads(CLocStem& stem, const StaffLocData& staff)
{
    // Without this, a head that the stem already has would be added again from its candidate.
    stem.candidates.RemoveIf([&](const NoteSlot& candidate) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            return OverlapOfSmaller(candidate.rect, note.headRect) >= SameHeadOverlap;
        });
    });
    for (const NoteSlot& candidate : stem.candidates) {
        const XYWHRect window = SquareAround(candidate.rect, 3 * staff.context.Space() + 1);
        const int code = staff.owner.engine->RecognizeSolidNotehead(window).code;
        const bool isFilled = code == trevakin::SymbolCode::FilledNotehead;
        if (isFilled || code == trevakin::SymbolCode::Notehead)
            stem.AddNote(CLocNote::In(candidate, isFilled));
    }
}

} // namespace vx
