/*
 * Holds what is known of a page while it is recognised, and answers questions about its staves and
 * stems. SetUpStaffGeometry builds one block for each staff of the table, and the queries about
 * staves and stems work on those blocks. ResetPage drops the progress interface along with the
 * symbols, so BeginPage has to come after it. Stems are inserted and removed through the set
 * rather than in their block, because the beams have to be renumbered with them.
 */
#include "Recognition/localisation/LocMgrSet.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Recognition/localisation/LocExc.h"

#include <climits>
#include <ctime>

namespace vx {

namespace {

/// What the processor has spent on this thread: a computer that sleeps or is busy costs no page its time.
double SecondsOfThread()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + time.tv_nsec / 1e9;
}

} // namespace

void CLocMgrSet::ResetPage()
{
    for (CLocMgr* manager : managers)
        manager->RemoveAll();
    arpeggios.Reset();
    singleDigits.Clear();
    longSymbols.ClearAll();
    eraser.Detach();
    staffData.clear();
    thinStemPage = false;
    shortReaders.clear();
    textEngine = nullptr;
    pageImages = {};
    engine = nullptr;
    progress = nullptr;
}

void CLocMgrSet::BeginPage(CProgressInterface& ofPage)
{
    progress = &ofPage;
    // The thread and its clock belong together: StopIfCancelled compares times only on this
    // thread, since another one's processor time has a different start.
    thread = std::this_thread::get_id();
    startSeconds = SecondsOfThread();
}

void CLocMgrSet::StopIfCancelled() const
{
    // Without a page begun there is neither anyone to cancel it nor a start time to measure from.
    if (progress == nullptr)
        return;
    if (progress->IsProgressCancelled())
        throw Cancelled();
    // To ask for the thread's time takes longer than most of what is done between two calls.
    constexpr std::uint32_t CallsBetweenLooks = 1024;
    // Each thread counts its own calls, so no lock is needed. The clock is read at counts 0, 1024,
    // 2048 and so on, while a cancellation is noticed at every call.
    static thread_local std::uint32_t calls = 0;
    if (calls++ % CallsBetweenLooks == 0 && std::this_thread::get_id() == thread &&
        SecondsOfThread() - startSeconds > options.mostSeconds)
        throw TookTooLong();
}

void CLocMgrSet::ClipToPage(XYWHRect& box) const
{
    // The width is not reduced when x is raised: a box at x = -5 with width 20 becomes 0 to 20,
    // not 0 to 15. ClipRectToPage is the one that keeps the remaining edges in place.
    box.x = std::max(box.x, 0);
    box.y = std::max(box.y, 0);
    box.width = std::min(box.width, PageWidth() - box.x);
    box.height = std::min(box.height, PageHeight() - box.y);
    if (box.IsEmpty())
        box = {};
}

void CLocMgrSet::ClipRectToPage(CRect& rect) const
{
    if (!image.ClipRect(rect))
        rect.Clear();
}

void CLocMgrSet::SetUpStaffGeometry()
{
    staffData.clear();
    // Asked once, before the loop, because the answer concerns the whole page and is the same for
    // each staff.
    const bool hasSpecks = HasSpecks();
    for (const StaffRecord& staff : staves.staves) {
        // StaffCount() is still the size before the push, which is the index of the new block. So
        // a block has the same index here as its staff has in the table.
        staffData.push_back(std::make_unique<StaffLocData>(*this, StaffCount()));
        staffData.back()->context.Build(staff, image, NoteheadSizePair::Of(staff), MedianLineInk(staff));
        staffData.back()->context.isSpeckled = hasSpecks;
    }
}

bool CLocMgrSet::HasSpecks() const
{
    constexpr int RowsBetweenLooks = 2, SquareOfSpeck = 10; // spaces: there is less than one in it on clean paper
    int left = 0, s = 1;
    // The margin begins two spaces to the right of the staff that reaches farthest, and the
    // largest space on the page sets the scale for all of it.
    for (const StaffRecord& staff : staves.staves)
        left = std::max(left, staff.xEnd + 2 * staff.space), s = std::max(s, staff.space);
    int rowsOfSpecks = 0;
    for (int y = 0; y < image.Height(); y += RowsBetweenLooks)
        image.ForEachBlackRunOfRow(y, left, image.Width(), [&](const Run& run) {
            // A run counts as part of a speck when neither its width nor its height at the middle
            // exceeds half a space. It adds 2 because only every second row is looked at.
            rowsOfSpecks += 2 * std::max(run.Length(), image.ColumnRunAt(run.Middle(), y).Length()) <= s;
        });
    // With s = 20, a margin of 400 by 3000 pixels holds 1200000 / 40000 = 30 squares, so the page
    // is speckled from 31 rows of specks on.
    const double squares = double(image.Width() - left) * image.Height() / (SquareOfSpeck * s * SquareOfSpeck * s);
    return rowsOfSpecks > squares;
}

int CLocMgrSet::MedianLineInk(const StaffRecord& staff) const
{
    // A third of a space, rounded: 20 gives 43 / 6 = 7 rows, laid from 3 above the line to 3 below
    // it.
    const int s = staff.space, height = (2 * s + 3) / 6;
    std::vector<int> inks;
    for (int x = staff.xStart; x < staff.xEnd - s; x += s) {
        const StaffSegment lines = StaffLinesAt(staff, x + s / 2);
        for (int i = 0; i < lines.lineCount; ++i)
            if (const XYWHRect piece{x, lines.lineY[i] - (height - 1) / 2, s, height}; IsInsidePage(piece))
                inks.push_back(image.BlackCount(piece));
    }
    if (inks.empty())
        return 0;
    // The median keeps pieces with a notehead or a stem on the line from raising the figure, as a
    // mean would let them. Of an even number of pieces it takes the upper middle one.
    const auto median = inks.begin() + inks.size() / 2;
    std::nth_element(inks.begin(), median, inks.end());
    return *median;
}

StaffLocData* CLocMgrSet::StaffAt(int staff) const
{
    if (staff < 0 || staff >= MostStaves)
        throw CLocExc_BadNumStave(staff);
    return staff < StaffCount() ? staffData[staff].get() : nullptr;
}

StaffLocData& CLocMgrSet::StaffData(int staff) const
{
    if (StaffLocData* data = StaffAt(staff))
        return *data;
    throw CLocExc_BadNumStave(staff);
}

StaffLocData* CLocMgrSet::NearestStaff(const CRect& rect) const
{
    StaffLocData* nearest = nullptr;
    int least = INT_MAX;
    for (const auto& staff : staffData) {
        const StaffRecord& record = *staff->context.record;
        const StaffSegment& lines = record.First();
        int distance = std::abs((lines.Top() + lines.Bottom()) / 2 - rect.Center().y);
        // The sideways distance counts only where staves stand next to each other. It is 0 while
        // the rectangle reaches into the staff's columns; 50 for one that starts at 950 when the
        // staff ends at 900.
        if (staves.IsBeside(record, rect.Center().x))
            distance += std::max({0, record.xStart - rect.right, rect.left - record.xEnd});
        // Of two staves equally near, the later one wins.
        if (distance <= least)
            nearest = staff.get(), least = distance;
    }
    return nearest;
}

std::vector<int> CLocMgrSet::StavesOverlapping(const XYWHRect& box) const
{
    std::vector<int> met;
    for (const auto& staff : staffData)
        if (staff->OverlapsStaff(box))
            met.push_back(staff->staffIndex);
    return met;
}

FixedList<StaffLocData*, 2> CLocMgrSet::NeighboursAt(int staff, int direction, int x) const
{
    FixedList<StaffLocData*, 2> neighbours;
    const int ownTop = StaffLinesAt(staves[staff], x).Top();
    for (int i = staff + direction; i >= 0 && i < StaffCount(); i += direction) {
        const StaffRecord& other = staves[i];
        // An ossia counts only at columns that it covers, whereas a full staff also counts where
        // it ends short of x, unless it is beside that column. The last condition drops staves
        // that follow in the table but do not lie in the wanted direction.
        const bool passes = x >= other.xStart && x <= other.xEnd;
        const bool isThere = (passes || !other.ossiaStaff) && !staves.IsBeside(other, x) &&
                             (StaffLinesAt(other, x).Top() - ownTop) * direction > 0;
        if (isThere)
            neighbours.Add(staffData[i].get());
        if (isThere && !other.ossiaStaff)
            break;
    }
    return neighbours;
}

StaffRange CLocMgrSet::SystemOfStaff(int staff) const
{
    for (const StaffRange& system : staves.Systems())
        if (system.Contains(staff))
            return system;
    throw CLocExc_BadNumStave(staff);
}

void CLocMgrSet::InsertStemRecord(int staff, const CLocStem& stem)
{
    // A negative index means that the stem was not inserted; renumbering the beams then would
    // shift them off their stems.
    if (const int index = StaffData(staff).InsertStem(stem); index >= 0)
        beams.RenumberAfterInsert(staff, index);
}

void CLocMgrSet::RemoveStemRecord(int staff, int stem)
{
    StaffData(staff).RemoveStemAt(stem);
    beams.RenumberAfterRemove(staff, stem);
}

void CLocMgrSet::RemoveStemsUnder(int staff, const CRect& rect)
{
    // Goes backwards, because each removal moves the later stems down by one and a forward loop
    // would skip some.
    for (int stem = StaffData(staff).StemCount() - 1; stem >= 0; --stem) {
        const CRect& stroke = StemRecordOf(staff, stem).stemRect;
        const int middle = stroke.Center().x; // that of the first note may touch the sign before it
        if (RectsOverlap(stroke, rect) && middle >= rect.left && middle < rect.right)
            RemoveStemRecord(staff, stem);
    }
}

int CLocMgrSet::StaffGapY(int staff, int x) const
{
    if (staff + 1 == StaffCount())
        return PageHeight() - 1;
    return (StaffData(staff).context.LinesAt(x).OuterBottom() + StaffData(staff + 1).context.LinesAt(x).OuterTop()) / 2;
}

} // namespace vx
