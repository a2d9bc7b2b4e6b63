/*
 * Gathers pieces of wavy lines into whole arpeggios and ties them to the chords behind them. Add
 * joins a piece to one that it continues, or keeps it as a new one, and notes which staves the
 * result reaches. The other passes then ask whether a symbol lies on or beside such a line. At the
 * end AttachToChords goes through those staves and looks for the chord of each. The distances
 * allowed depend on a mean span that grows with each Add, so all pieces should be in before the
 * chords are sought.
 */
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Arpeggios.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"

namespace vx {

namespace {

constexpr double FarthestChord = 3; // mean spans; there may be several accidentals between them

} // namespace

bool ArpeggioCollector::Add(const CRect& rect, int staff)
{
    // The span is a mean of doubled widths and is updated before anything is compared. A first
    // piece 10 wide gives 20; a second, 14 wide, makes it (20 + 28) / 2 = 24.
    meanSpan = (pieces.size() * meanSpan + 2 * rect.Width()) / (pieces.size() + 1);
    const auto isNear = [&](int a, int b) { return std::abs(a - b) < meanSpan; };
    for (Piece& piece : pieces) {
        if (!isNear(piece.rect.left, rect.left))
            continue;
        // Growing moves one end only; the sides stay those of the first piece.
        if (isNear(piece.rect.top, rect.bottom))
            piece.rect.top = rect.top;
        else if (isNear(piece.rect.bottom, rect.top))
            piece.rect.bottom = rect.bottom;
        else
            continue;
        UpdateStaffRange(staff, piece);
        return true;
    }
    // A full list still lets pieces grow, as joining is tried first.
    if (pieces.size() == MostPieces)
        return false;
    UpdateStaffRange(staff, pieces.emplace_back(Piece{rect}));
    return true;
}

void ArpeggioCollector::UpdateStaffRange(int staff, Piece& piece) const
{
    const auto linesOf = [&](int index) { return owner.StaffData(index).context.LinesAt(piece.rect.left); };
    // The comparison yields 0 or 1, so the range reaches at most one staff beyond the given one on
    // either side. The index is tested first to keep linesOf within the staves.
    piece.firstStaff = staff - (staff > 0 && piece.rect.top < linesOf(staff - 1).Bottom());
    piece.lastStaff = staff + (staff + 1 < owner.StaffCount() && linesOf(staff + 1).Top() < piece.rect.bottom);
}

std::vector<Rect16> ArpeggioCollector::Rects() const
{
    std::vector<Rect16> rects;
    for (const Piece& piece : pieces)
        rects.push_back(piece.rect);
    return rects;
}

bool ArpeggioCollector::Touch(const CRect& symbol) const
{
    return std::any_of(pieces.begin(), pieces.end(),
                       [&](const Piece& piece) { return RectsOverlap(piece.rect, symbol); });
}

bool ArpeggioCollector::AreMostOf(const CRect& symbol) const
{
    return std::any_of(pieces.begin(), pieces.end(),
                       [&](const Piece& piece) { return MostlyOverlaps(piece.rect, symbol); });
}

bool ArpeggioCollector::StandAt(const CRect& symbol) const
{
    return std::any_of(pieces.begin(), pieces.end(), [&](const Piece& piece) {
        CRect withChord = piece.rect;
        withChord.right += int(meanSpan);
        return RectsOverlap(withChord, symbol);
    });
}

void ArpeggioCollector::AttachToChords(CScoreBuilder& builder, int cursor) const
{
    for (const Piece& piece : pieces) {
        const auto standsBehind = [&](const CVerticalEventChunk* event) {
            const CRect chord = event->GetRecogRect().rect, &line = piece.rect;
            // With a mean span of 20, the chord has to begin less than 60 pixels from the right
            // edge of the line. It may begin a little before that edge, but must end behind it.
            return std::abs(chord.left - line.right) < FarthestChord * meanSpan && chord.right > line.right &&
                   chord.top <= line.bottom && line.top <= chord.bottom;
        };
        // The arpeggio of one staff is passed on to the next to link them. A staff without a
        // fitting chord leaves it unchanged, so the link reaches across.
        CArpeggioChunk* above = nullptr;
        for (int staff = piece.firstStaff; staff <= piece.lastStaff && builder.SetCursorToStaff(cursor, staff);
             ++staff) {
            const std::vector<CVerticalEventChunk*> events = builder.CollectVerticalEvents(cursor);
            if (const auto chord = std::find_if(events.begin(), events.end(), standsBehind); chord != events.end())
                above = builder.AddArpeggio(cursor, **chord, piece.rect, above);
        }
    }
}

} // namespace vx
