/*
 * Searches the ink of the page and the timing of the bar for signs that a chord read as one is
 * really two voices. HidesAnotherVoice joins the signs: a stem that runs on past its beam, a
 * filled head too high for one, or, with beams or flags, a head without the dot of the others.
 * IsDottedForOneVoice starts from the same missing dot on chords without beams or flags, and asks
 * whether the bar adds up if the chord counts as a dotted and a plain voice. HeightOfHighestHeads
 * measures the page in the unit that HidesAnotherVoice expects for highestHead.
 */
#include "Recognition/notes/HiddenVoices.h"

#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

namespace {

// Holds references to the chord and the staff data, so it must not outlive them.
class ChordCheck
{
public:
    ChordCheck(const CLocStem& chord, const StaffLocData& staff, double highestHead)
        : chord(chord), staff(staff), image(staff.owner.Image()), space(staff.context.Space()), highestHead(highestHead)
    {}

    /// A stem ends with its beam. What goes on beyond it is that of a longer note.
    bool GoesOnBeyondBeam() const
    {
        constexpr double LeastLength = 0.45; // spaces
        for (const CLocStem::End end : {CLocStem::Upper, CLocStem::Lower})
            if (const StemEnd& beams = chord.ends[end]; beams.HasBeams()) {
                const int outwards = end == CLocStem::Upper ? -1 : 1;
                int y = beams.beamY;
                // Leaves the ink that begins at beamY, for at most a space, so that the length is
                // measured from its outer edge.
                for (int rows = 0; rows < space && LooksAt(y) == Row::OtherInk; ++rows)
                    y += outwards;
                // With a space of 24 pixels the limit is 10.8, so 11 rows of bare stem are enough.
                if (FreeLength(y, outwards) >= LeastLength * space)
                    return true;
            }
        return false;
    }

    /// The heads of a second stand on both sides of their stem. Those of two voices may lie half on each other, and
    /// look like a single one that is too high.
    bool HasHeadOnHead() const
    {
        return std::any_of(chord.notes.begin(), chord.notes.end(), [&](const CLocNote& note) {
            return note.filled && IsAsHighAsTwo(note.headRect) && !TouchesBeam(note.headRect);
        });
    }

private:
    enum class Row
    {
        Paper,
        Stem, ///< or a line of the staff
        OtherInk
    };
    Row LooksAt(int y) const
    {
        const Run run = image.RowRunAt(chord.stemRect.Center().x, y);
        // Both ends of the run must fit the edges of the stem to 2 pixels, so a row that widens
        // into a head or beam is other ink.
        const bool isStem =
            std::abs(run.start - chord.stemRect.left) <= 2 && std::abs(run.end - chord.stemRect.right) <= 2;
        return !run.black ? Row::Paper : isStem || IsStaffLine(run, y) ? Row::Stem : Row::OtherInk;
    }

    bool IsStaffLine(const Run& run, int y) const
    {
        // A beam is as wide as this too, so the thickness is measured a third of a space to either
        // side, clear of the stem.
        return run.Length() > 2 * space &&
               image.ColumnRunAt(chord.stemRect.left - space / 3, y).Length() <= space / 4 &&
               image.ColumnRunAt(chord.stemRect.right + space / 3, y).Length() <= space / 4;
    }

    /// Over which the stem goes on to its end; 0 when it leads to something else.
    int FreeLength(int y, int outwards) const
    {
        // A stem that still goes on after four spaces also gives 0, as its end was not seen.
        for (int length = 0; length < 4 * space; ++length)
            if (const Row row = LooksAt(y + outwards * length); row != Row::Stem)
                return row == Row::Paper ? length : 0;
        return 0;
    }

    bool IsAsHighAsTwo(const CRect& head) const
    {
        constexpr double LeastMore = 0.2, MostHeight = 1.85;       // spaces; those of a third are higher
        constexpr int Columns[] = {35, 50, 65}, Rows[] = {25, 75}; // per cent
        const int width = head.Width();
        // One column alone could be lengthened by a stroke that crosses it, so all three must fit.
        // With a space of 24 and a highestHead of 1.12, each run must have 32 to 44 pixels.
        for (const int percent : Columns) {
            const Run column = image.ColumnRunAt(head.left + width * percent / 100, head.Center().y);
            if (!column.black || column.Length() < (highestHead + LeastMore) * space ||
                column.Length() > MostHeight * space)
                return false;
        }
        const Run column = image.ColumnRunAt(head.Center().x, head.Center().y);
        return std::all_of(std::begin(Rows), std::end(Rows), [&](int percent) {
            const Run row = image.RowRunAt(head.Center().x, column.start + column.Length() * percent / 100);
            // In its upper and lower half the shape must be about as wide as the head, or so wide
            // that a staff line runs along the row. For a head 24 pixels wide, that is 18 to 32
            // pixels, or 96 and more.
            return 4 * row.Length() >= 3 * width && (3 * row.Length() <= 4 * width || row.Length() >= 4 * width);
        });
    }

    bool TouchesBeam(const CRect& rect) const
    {
        const int x = rect.Center().x;
        const auto& beams = staff.owner.beams.Beams();
        return std::any_of(beams.begin(), beams.end(), [&](const CLocBeamPage& beam) {
            const int y = beam.YAt(x);
            // A beam less than a space away counts too, as its ink may join that of the head and
            // make the column look too high.
            return x >= beam.x1 && x <= beam.x2 && y < rect.bottom + space && y + beam.thickness > rect.top - space;
        });
    }

    const CLocStem& chord;
    const StaffLocData& staff;
    const CRunLengthImage& image;
    const int space;
    const double highestHead;
};

/// What begins together, and how long each voice of it lasts.
struct Column
{
    int x;
    std::vector<int> lengths;
};

/// Those of the bar in which a chord stands, if its dotted and its plain heads are two voices.
std::vector<Column> CollectColumns(const CLocStem& chord, const StaffLocData& staff)
{
    constexpr int Breve = 1 << 10;
    const std::vector<Span> bars = staff.Bars();
    const int middle = chord.notesRect.Center().x, space = staff.context.Space();
    // The end of a bar is not part of it. If no bar holds the chord, add takes nothing and the
    // list stays empty.
    const auto bar = std::find_if(bars.begin(), bars.end(),
                                  [&](const Span& span) { return middle >= span.first && middle < span.end; });
    std::vector<Column> columns;
    const auto add = [&](int x, int code, int dots) {
        if (bar == bars.end() || x < bar->first || x >= bar->end)
            return;
        // Each code lasts half as long as the one before, and must be at least 1 for the shift.
        // Code 3 gives 1024 >> 2 = 256, and with one dot 512 - 128 = 384.
        const int plain = Breve >> (code - 1), length = 2 * plain - (plain >> dots);
        const auto column = std::find_if(columns.begin(), columns.end(),
                                         [&](const Column& other) { return std::abs(other.x - x) <= space; });
        column == columns.end() ? columns.push_back({x, {length}}) : column->lengths.push_back(length);
    };
    for (const auto* stems : {&staff.stems, &staff.extraStems})
        for (const CLocStem& stem : *stems)
            if (!stem.notes.IsEmpty()) {
                const int x = stem.notesRect.Center().x, code = stem.DurationCode(stem.FreeEnd());
                add(x, code, stem.dots);
                // The chord counts a second time without its dots, as the plain voice. It is
                // recognised by its address, so the caller must pass the element of stems or
                // extraStems itself, not a copy.
                if (&stem == &chord)
                    add(x, code, 0);
            }
    const CLocMgrRest& rests = staff.owner.rests;
    for (int i = 0; i < rests.GetCount(); ++i)
        if (const auto& rest = rests.GetAt(i); rest.staff == staff.staffIndex && rest.value != RestKind::None)
            add(rest.rect.Center().x, rest.value, rests.CountDots(rest));
    // The two lists of stems and the rests were added one after another, but VoicesEndTogether
    // needs the columns from left to right.
    std::sort(columns.begin(), columns.end(), [](const Column& a, const Column& b) { return a.x < b.x; });
    return columns;
}

/// Each column begins where the first of the voices that are going on ends, and with the last one all end together.
bool VoicesEndTogether(const CLocStem& chord, const StaffLocData& staff)
{
    int time = 0;
    std::vector<int> ends;
    // Say the chord lasts 768 dotted and 512 plain, and a note of 256 follows. The second column
    // then begins at 512, its note ends at 768 like the dotted voice, and the bar fits. A
    // following note of 512 would end at 1024, and it would not. Without columns the result is
    // true.
    for (const Column& column : CollectColumns(chord, staff)) {
        if (!ends.empty())
            time = *std::min_element(ends.begin(), ends.end());
        // The voices that end here are replaced by what begins in this column; longer ones go on
        // beside it.
        ends.erase(std::remove(ends.begin(), ends.end(), time), ends.end());
        for (const int length : column.lengths)
            ends.push_back(time + length);
    }
    return std::all_of(ends.begin(), ends.end(), [&](int end) { return end == ends.front(); });
}

} // namespace

bool HasNoDotAmongDotted(const CLocNote& head, const CLocStem& chord, const StaveParams& staff)
{
    constexpr int LeastDistance = 3; // steps: closer heads may share a dot
    const int space = staff.Space();
    CRect dots;
    for (const CLocNote& other : chord.notes) {
        if (other.dots == 0)
            continue;
        if (std::abs(other.position - head.position) < LeastDistance)
            return false;
        dots.UnionWith(other.dotsRect);
    }
    // There must be a dot elsewhere in the chord to show where this one would stand.
    if (dots.IsEmpty() || head.dots > 0 || chord.dots == 0)
        return false;
    const auto isPaper = [&](int y) {
        // The columns are those of the other dots, a little widened. A place beyond the edge of
        // the page does not count as paper.
        const CRect place(dots.left - space / 6, y - space / 4, dots.right + space / 6, y + space / 4 + 1);
        return staff.image->IsOnPage(place) && staff.image->BlackCount(place) == 0;
    };
    const int y = head.headRect.Center().y;
    // At an even position the dot would stand half a space higher or lower, so both places must be
    // empty; at an odd one it stands level with the head.
    return head.position % 2 == 0 ? isPaper(y - space / 2) && isPaper(y + space / 2) : isPaper(y);
}

static bool HasOnlySomeDots(const CLocStem& chord, const StaveParams& staff)
{
    return std::any_of(chord.notes.begin(), chord.notes.end(),
                       [&](const CLocNote& head) { return HasNoDotAmongDotted(head, chord, staff); });
}

bool IsDottedForOneVoice(const CLocStem& chord, const StaffLocData& staff)
{
    // Beamed and flagged chords are left to HidesAnotherVoice, which does not ask for the timing.
    return !chord.stemless && !chord.HasBeams() && chord.flags == 0 && HasOnlySomeDots(chord, staff.context) &&
           VoicesEndTogether(chord, staff);
}

double HeightOfHighestHeads(const CLocMgrSet& page)
{
    constexpr int Percent = 90; // are not higher
    std::vector<double> heights;
    for (const auto& staff : page.EachStaff())
        for (const CLocStem& stem : staff->stems)
            if (stem.notes.Count() == 1 && stem.notes[0].filled) {
                // Measured as in IsAsHighAsTwo, by the column through the middle of the head, so
                // that the two can be compared.
                const CPoint middle = stem.notes[0].headRect.Center();
                heights.push_back(double(page.Image().ColumnRunAt(middle.x, middle.y).Length()) /
                                  staff->context.Space());
            }
    if (heights.empty())
        return 1;
    // Leaves out the highest tenth, which may itself be heads lying on each other. Of 20 heights
    // this takes index 18, the second highest; the index stays below the size for any number.
    const auto high = heights.begin() + heights.size() * Percent / 100;
    std::nth_element(heights.begin(), high, heights.end());
    return *high;
}

bool HidesAnotherVoice(const CLocStem& chord, const StaffLocData& staff, double highestHead)
{
    const ChordCheck check(chord, staff, highestHead);
    return check.GoesOnBeyondBeam() || check.HasHeadOnHead() ||
           ((chord.HasBeams() || chord.flags > 0) && HasOnlySomeDots(chord, staff.context));
}

} // namespace vx
