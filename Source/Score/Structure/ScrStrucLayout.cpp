/*
 * Keeps a score structure as boxes in four columns and edits it. Boxes are tied together by parent
 * ids, while a Location is a bare index that goes stale once a box before it is erased. The lists
 * that the editing works through are sorted by row, so the rows decide what comes first. Merging
 * and joining change the parents, let RemoveSelected drop the boxes that have been used up, and
 * leave it to Arrange to give out the final rows. The two checks at the end only read.
 */
#include "Score/Structure/ScrStrucLayout.h"

#include "Score/Instruments/InstrumentTable.h"
#include "Score/Staff.h"
#include "Score/Templates/SystemTemplates.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

using Location = ScrStrucLayout::Location;

constexpr int None = ScrStrucItem::None;
constexpr int MostScoreParts = 32;
// The lowest row to which MoveSelection takes a box.
constexpr int LastRow = 0x3FFF;

// The end is exclusive: a box in row 3 with two names covers rows 3 and 4, but not 5.
bool Covers(const ScrStrucItem& box, int row) { return row >= box.row && row < box.row + box.GetSpan(); }

// Skips the segments that were only padded in. If there is nothing else the result is empty, and
// FindCounterparts then sees two such boxes as equal.
CString FirstRealName(const ScrStrucItem& box)
{
    const auto real = std::find_if(box.names.begin(), box.names.end(),
                                   [](const CString& name) { return name != ScrStrucItem::NoName; });
    return real != box.names.end() ? *real : CString();
}

template <class Value>
void Append(std::vector<Value>& to, const std::vector<Value>& more)
{
    to.insert(to.end(), more.begin(), more.end());
}

} // namespace

// Empty names leave no separator behind: "Violin", "" and "Viola" give "Violin / Viola".
CString ScrStrucItem::GetJoinedName() const
{
    CString joined;
    for (const CString& name : names) {
        if (!name.IsEmpty()) // Most score parts have none.
            joined += joined.IsEmpty() ? name : " / " + name;
    }
    return joined;
}

// Counts the children of a box in this column, not the boxes of the column itself. Voices have no
// column to their right, hence the 0.
int ScrStrucLayout::GetMostChildren(int column)
{
    constexpr int Most[] = {MostScoreParts, int(SystemTemplateList::MostStaves), CStaff::VoiceCount, 0};
    return Most[column];
}

// Finding boxes

std::optional<Location> ScrStrucLayout::FindBoxAt(int column, int row) const
{
    for (size_t i = 0; i < columns[column].size(); ++i) {
        if (Covers(columns[column][i], row))
            return Location{column, int(i)};
    }
    return std::nullopt;
}

/// Boxes are only ever appended, so their ids ascend.
const ScrStrucItem* ScrStrucLayout::FindById(int column, int id) const
{
    // The binary search holds only while ids ascend by index. InsertBox and AppendSource see to
    // that by giving out growing ids and adding at the end, and erasing does not disturb it. None
    // is below the first id, 0, so it is never found.
    const auto found = std::lower_bound(columns[column].begin(), columns[column].end(), id,
                                        [](const ScrStrucItem& box, int wanted) { return box.id < wanted; });
    return found != columns[column].end() && found->id == id ? &*found : nullptr;
}

// Null for a document as well as for a box whose parent is None. The pointer lasts until the
// column to the left changes.
const ScrStrucItem* ScrStrucLayout::FindParent(int column, const ScrStrucItem& box) const
{
    return column > Documents ? FindById(column - 1, box.parent) : nullptr;
}

template <class Test>
static std::vector<Location> CollectByRows(const ScrStrucLayout& layout, int column, Test isWanted)
{
    std::vector<Location> found;
    for (int i = 0; i < int(layout.GetBoxes(column).size()); ++i) {
        if (isWanted(layout.At({column, i})))
            found.push_back({column, i});
    }
    // Boxes in the same row stay in the order of their indices, so that equal input gives an equal
    // result each time.
    std::stable_sort(found.begin(), found.end(),
                     [&](Location a, Location b) { return layout.At(a).row < layout.At(b).row; });
    return found;
}

std::vector<Location> ScrStrucLayout::GetByRows(int column) const
{
    return CollectByRows(*this, column, [](const ScrStrucItem&) { return true; });
}

std::vector<Location> ScrStrucLayout::GetChildren(Location box) const
{
    // Without this the call below would reach for a fifth column.
    if (box.column == Voices)
        return {};
    return CollectByRows(*this, box.column + 1,
                         [id = At(box).id](const ScrStrucItem& child) { return child.parent == id; });
}

int ScrStrucLayout::GetRowCount() const
{
    int count = 0;
    for (int column = 0; column < visibleColumns; ++column) {
        for (const ScrStrucItem& box : columns[column])
            count = std::max(count, box.row + int(box.sources.size()));
    }
    return count;
}

// The selection

static bool IsSelected(const ScrStrucItem& box) { return box.isSelected; }

std::vector<Location> ScrStrucLayout::GetSelection() const
{
    std::vector<Location> selected;
    // Stops at the first column that yields something. The result is sorted by row, so its front
    // is the topmost box, which duplicating, merging and joining take as their target.
    for (int column = 0; column < visibleColumns && selected.empty(); ++column)
        selected = CollectByRows(*this, column, IsSelected);
    return selected;
}

void ScrStrucLayout::SelectRange(Location from, Location to)
{
    // The two ends may come in either order. Only the rows in which boxes begin count, and what
    // was selected before stays selected.
    const auto [top, bottom] = std::minmax({At(from).row, At(to).row});
    for (ScrStrucItem& box : columns[from.column])
        box.isSelected |= box.row >= top && box.row <= bottom;
}

// The default, None, equals no column, so everything is deselected, in hidden columns too.
void ScrStrucLayout::ClearSelection(int exceptColumn)
{
    for (int column = 0; column < ColumnCount; ++column) {
        for (ScrStrucItem& box : columns[column])
            box.isSelected &= column == exceptColumn;
    }
}

// Boxes come and go

int ScrStrucLayout::AppendSource(int column, int parent, const CString& name, uint32_t colour)
{
    // Ids count up from 0 in each column and are not given out again after a removal.
    // ScrStrucSourceMap uses them as indices into its own lists.
    const int id = nextIds[column]++;
    // The id serves as the only source and as the row too: while a layout is filled by this method
    // alone, the next id is also the first row below the others.
    columns[column].push_back({id, {id}, parent, id, false, colour, {name}});
    return id;
}

/// The boxes from this row down to the first free one move down by a row.
void ScrStrucLayout::MakeRoom(int column, int row)
{
    // Grows as boxes are pushed: it is the row up to which the ones seen so far reach after their
    // move.
    int freeRow = row;
    for (const Location each : GetByRows(column)) {
        ScrStrucItem& box = At(each);
        // Works from the top, and the old end of a moved box is the row it newly takes. With
        // single boxes in rows 2, 3 and 5 and room wanted in row 2, the first moves to 3 and the
        // second to 4; the one in row 5 begins below the free row 4 and stays.
        if (box.row + box.GetSpan() > row && box.row <= freeRow)
            freeRow = std::max(freeRow, box.row++ + box.GetSpan());
    }
}

int ScrStrucLayout::InsertBox(int column, ScrStrucItem box)
{
    // Each call frees one row, so a box with two names needs two calls. The box itself is not in
    // the column yet and is not pushed along.
    for (int row = box.row; row < box.row + box.GetSpan(); ++row)
        MakeRoom(column, row);
    box.id = nextIds[column]++;
    // Adding at the end keeps the ids ascending for FindById, and leaves the Locations that
    // callers hold valid. References into the column may not survive it.
    columns[column].push_back(std::move(box));
    return int(columns[column].size()) - 1;
}

void ScrStrucLayout::AddBox(int column, int row)
{
    ClearSelection();
    // One empty name makes it one row high, and the source None says that nothing in the documents
    // stands behind it.
    ScrStrucItem box = {None, {None}, None, row, true, 0, {CString()}};
    if (column > Documents && !columns[column - 1].empty())
        box.parent = columns[column - 1].front().id;
    // The last box that has a parent decides, so a new box joins the family that was most recently
    // added to. The first box to the left is only the fallback for a column without any connected
    // box.
    for (const ScrStrucItem& other : columns[column]) {
        if (other.parent != None)
            box.parent = other.parent;
    }
    const int index = InsertBox(column, box);
    if (column == Documents)
        InsertBox(ScoreParts, {None, {None}, At({column, index}).id, index, false, 0, {CString()}});
}

void ScrStrucLayout::RemoveBox(int column, int id)
{
    // Children go first, and backwards: each removal shifts only the boxes behind it, which have
    // been looked at already. The recursion takes the descendants in the columns further right
    // along.
    for (int i = column < Voices ? int(columns[column + 1].size()) : 0; i-- > 0;) {
        if (const ScrStrucItem& child = At({column + 1, i}); child.parent == id)
            RemoveBox(column + 1, child.id);
    }
    Boxes& boxes = columns[column];
    // The id must exist here, since the pointer is turned into an index without a test for null.
    boxes.erase(boxes.begin() + (FindById(column, id) - boxes.data()));
}

void ScrStrucLayout::RemoveSelected()
{
    for (int column = 0; column < visibleColumns; ++column) {
        // Runs backwards for the same reason as in RemoveBox. Going from left to right,
        // descendants of a removed box have gone before their own column is reached.
        for (int i = int(columns[column].size()); i-- > 0;) {
            if (At({column, i}).isSelected)
                RemoveBox(column, At({column, i}).id);
        }
    }
}

int ScrStrucLayout::CopySubtree(Location source, int row)
{
    // A copy rather than a reference, because InsertBox may move the column in memory. Sources,
    // names and colour are kept; the id is replaced on insertion.
    ScrStrucItem copy = At(source);
    copy.parent = None;
    copy.row = row;
    const int index = InsertBox(source.column, std::move(copy));
    // The copy has a new id by now, so this still finds just the children of the original.
    for (const Location child : GetChildren(source)) {
        // The row is read anew for each child, since the copy of the one before may have pushed it
        // down. Each copy lands right below its original and is then connected to the copied
        // parent.
        const int copied = CopySubtree(child, At(child).row + At(child).GetSpan());
        At({child.column, copied}).parent = At({source.column, index}).id;
    }
    return index;
}

void ScrStrucLayout::Rename(Location box, const CString& name)
{
    // The single name takes the place of those of all segments, so the box shrinks to one row
    // while its sources stay as they are.
    const std::vector<CString> before = std::exchange(At(box).names, {name});
    if (box.column != Parts)
        return;
    for (const Location voice : GetChildren(box)) {
        // The whole list of names has to match. A voice that was renamed by itself keeps its name.
        if (At(voice).names == before)
            At(voice).names = {name};
    }
}

void ScrStrucLayout::DuplicateSelected()
{
    const std::vector<Location> selected = GetSelection();
    if (selected.empty())
        return;
    ClearSelection();
    const Location first = selected.front();
    // Only the topmost box is copied, even if more were selected. The selection was cleared
    // beforehand because copies inherit the flag.
    At({first.column, CopySubtree(first, At(first).row + At(first).GetSpan())}).isSelected = true;
}

// Moving

/// Each selected box changes places with the box that begins in its new row.
void ScrStrucLayout::StepSelection(int column, int step)
{
    std::vector<Location> moved = CollectByRows(*this, column, IsSelected);
    // The box in front has to step first. If rows 2 and 3 are selected and go down, 3 changes
    // places with 4, and then 2 with the box that has just come to 3. The other way round, two
    // boxes would end in row 3.
    if (step > 0)
        std::reverse(moved.begin(), moved.end());
    for (const Location each : moved) {
        const int newRow = At(each).row + step;
        // Selected boxes are passed over, as they make their own step.
        const auto displaced =
            std::find_if(columns[column].begin(), columns[column].end(),
                         [&](const ScrStrucItem& box) { return box.row == newRow && !box.isSelected; });
        if (displaced != columns[column].end())
            displaced->row -= step;
        At(each).row = newRow;
    }
}

bool ScrStrucLayout::MoveSelection(int column, int rows)
{
    const std::vector<Location> selected = CollectByRows(*this, column, IsSelected);
    if (selected.empty())
        return false;
    // The group stops as a whole at either end and keeps its gaps: with boxes in rows 2 and 5, a
    // move by -4 becomes -2. The inner maximum keeps the upper limit from turning negative if the
    // last box is already below LastRow.
    rows = std::clamp(rows, -At(selected.front()).row, std::max(LastRow - At(selected.back()).row, 0));
    // One row at a time, so that every box on the way gives way in turn and keeps its order among
    // the others.
    for (int done = 0; done < std::abs(rows); ++done)
        StepSelection(column, rows > 0 ? 1 : -1);
    return rows != 0;
}

void ScrStrucLayout::ConnectSelection(int column, int parent)
{
    for (ScrStrucItem& box : columns[column]) {
        if (box.isSelected)
            box.parent = parent;
    }
}

/// Returns the first row below it. A box without children keeps its place among the others: the order of the rows is
/// that of the staves.
int ScrStrucLayout::PlaceSubtree(Location box, int firstRow)
{
    // Sorted by the rows from before, which the loop then overwrites.
    const std::vector<Location> children = GetChildren(box);
    int nextRow = firstRow, sumOfRows = 0;
    for (const Location child : children) {
        nextRow = PlaceSubtree(child, nextRow);
        sumOfRows += At(child).row;
    }
    const bool showsChildren = !children.empty() && box.column + 1 < visibleColumns;
    // The average is rounded down: children in rows 4, 5 and 6 put the parent in 5, and those in 4
    // and 5 put it in 4. Hidden children do not count, and the box simply takes the first free
    // row.
    At(box).row = showsChildren ? sumOfRows / int(children.size()) : firstRow;
    // A parent with many names can reach further down than its children, so the lower of the two
    // ends counts.
    return std::max(showsChildren ? nextRow : firstRow, At(box).row + At(box).GetSpan());
}

void ScrStrucLayout::Arrange()
{
    // Carried on from column to column: boxes without a parent come below the trees of the columns
    // to their left.
    int nextRow = 0;
    for (int column = 0; column < ColumnCount; ++column) {
        for (const Location root :
             CollectByRows(*this, column, [](const ScrStrucItem& box) { return box.parent == None; }))
            nextRow = PlaceSubtree(root, nextRow);
    }
    if (visibleColumns < ColumnCount) { // hidden voices have taken no room: they get rows of their own
        std::vector<Location> voices;
        for (const Location part : GetByRows(Parts))
            Append(voices, GetChildren(part));
        Append(voices, CollectByRows(*this, Voices, [](const ScrStrucItem& box) { return box.parent == None; }));
        nextRow = 0;
        for (const Location voice : voices)
            nextRow = PlaceSubtree(voice, nextRow);
    }
}

// Merging and joining

void ScrStrucLayout::MergeSelected()
{
    const std::vector<Location> selected = GetSelection();
    for (const Location& each : selected) {
        const std::vector<Location> children = GetChildren(each);
        for (const Location child : children)
            At(child).parent = At(selected.front()).id;
        // The flag now marks what is to go. A box that had no children to give is deselected and
        // stays, and so does the first one, which received them.
        At(each).isSelected = &each != &selected.front() && !children.empty();
    }
    RemoveSelected();
    Arrange();
}

/// Adds segments without content to a box and its descendants: some in front, and at the end up to a total.
void ScrStrucLayout::PadSubtree(Location where, size_t before, size_t total)
{
    ScrStrucItem& box = At(where);
    // The minimum keeps the unsigned subtraction from wrapping when there are enough segments
    // already. With 2 in front, a total of 5 and one source, 2 follow at the end.
    const size_t after = total - std::min(total, before + box.sources.size());
    box.sources.insert(box.sources.begin(), before, None);
    box.sources.insert(box.sources.end(), after, None);
    box.names.insert(box.names.begin(), before, ScrStrucItem::NoName);
    box.names.insert(box.names.end(), after, ScrStrucItem::NoName);
    for (const Location child : GetChildren(where))
        PadSubtree(child, before, total);
}

/// Parts find their counterparts by name and voices by colour; equal ones pair off from the top. A name in another
/// language does as well, as "Singstimme" for "Voice", but nobody plays on a clarinet in A what is written for B flat.
std::vector<std::optional<Location>> ScrStrucLayout::FindCounterparts(Location target,
                                                                      const std::vector<Location>& children) const
{
    // Holds what is still free. A box leaves the list once it is paired, so two violins on each
    // side pair first with first and second with second.
    std::vector<Location> unpaired = GetChildren(target);
    std::vector<std::optional<Location>> counterparts(children.size());
    // Each pass goes through all children but leaves earlier pairs alone. That gives exact names
    // precedence: a translated one cannot take a box that a later child matches literally.
    const auto pairBy = [&](const auto& isSame) {
        for (size_t i = 0; i < children.size(); ++i) {
            const auto found = std::find_if(unpaired.begin(), unpaired.end(),
                                            [&](Location own) { return isSame(At(own), At(children[i])); });
            if (counterparts[i] || found == unpaired.end())
                continue;
            counterparts[i] = *found;
            unpaired.erase(found);
        }
    };
    if (target.column == Parts) {
        pairBy([](const ScrStrucItem& a, const ScrStrucItem& b) { return a.colour == b.colour; });
        return counterparts;
    }
    pairBy([](const ScrStrucItem& a, const ScrStrucItem& b) { return FirstRealName(a) == FirstRealName(b); });
    InstrumentTable instruments;
    instruments.InitBuiltIn();
    pairBy([&](const ScrStrucItem& a, const ScrStrucItem& b) {
        const CString name = FirstRealName(a), other = FirstRealName(b);
        const QString kind = FindKindOfPlayer(name, true);
        // Two names of unknown kind would both give an empty string, which must not count as a
        // match.
        return !kind.isEmpty() && kind == FindKindOfPlayer(other, true) &&
               instruments.FindPlayer(name).transposition == instruments.FindPlayer(other).transposition;
    });
    return counterparts;
}

/// Those without a counterpart become children of the target. There a part stands above those that it stood above
/// before, as a singer does above his accompaniment.
void ScrStrucLayout::JoinChildren(Location target, Location other)
{
    // Taken before anything is appended, as these two numbers say where the new segments begin and
    // end for the whole subtree.
    const size_t before = At(target).sources.size();
    const size_t total = before + At(other).sources.size();
    // Brings the descendants to the same length first, so that what is appended to a counterpart
    // further down starts at the same segment as here.
    PadSubtree(target, 0, before);
    const std::vector<Location> children = GetChildren(other);
    const std::vector<std::optional<Location>> counterparts = FindCounterparts(target, children);
    std::vector<Location> order = GetChildren(target), waiting;
    for (size_t i = 0; i < children.size(); ++i) {
        if (!counterparts[i]) {
            // If the target has 2 segments and the other box 1, a child with the source 7 becomes
            // None, None, 7: it is silent until the other music begins.
            PadSubtree(children[i], before, total);
            At(children[i]).parent = At(target).id;
            waiting.push_back(children[i]);
            continue;
        }
        const auto below =
            std::find_if(order.begin(), order.end(), [&](Location own) { return own.index == counterparts[i]->index; });
        // Those that waited go in right above the next counterpart. Voices have no such order to
        // keep and are all added at the end.
        if (target.column != Parts) {
            order.insert(below, waiting.begin(), waiting.end());
            waiting.clear();
        }
        JoinChildren(*counterparts[i], children[i]);
    }
    Append(order, waiting);
    // These are only ranks among siblings and may coincide with rows elsewhere. Arrange turns them
    // into real rows.
    for (size_t i = 0; i < order.size(); ++i)
        At(order[i]).row = static_cast<int>(i);
    Append(At(target).sources, At(other).sources);
    Append(At(target).names, At(other).names);
    // Fills up the children that had no counterpart, whose music ends before the new segments.
    PadSubtree(target, 0, total);
}

void ScrStrucLayout::JoinSelected()
{
    const std::vector<Location> selected = GetSelection();
    for (const Location& each : selected) {
        // As in MergeSelected, the flag marks the boxes to be removed, and one without children is
        // left standing.
        At(each).isSelected = &each != &selected.front() && !GetChildren(each).empty();
        if (At(each).isSelected)
            JoinChildren(selected.front(), each);
    }
    // Comes after the last join, since removing would upset the Locations in the selection.
    // Children that were paired still belong to the joined box and go with it, their content
    // having been appended to their counterparts.
    RemoveSelected();
    Arrange();
}

// Checks

std::optional<ScrStrucLayout::Finding> ScrStrucLayout::Validate() const
{
    // Missing parents are reported before wrong numbers of children, and within a column the
    // topmost box comes first.
    for (const int column : {ScoreParts, Parts, Voices}) {
        for (const Location box : GetByRows(column)) {
            if (At(box).parent == None)
                return Finding{Fault::NoParent, box};
        }
    }
    for (const int column : {Documents, ScoreParts, Parts}) {
        for (const Location box : GetByRows(column)) {
            const int children = int(GetChildren(box).size());
            // A part may be without voices; a document without score parts or a score part without
            // parts may not.
            if (children == 0 && column != Parts)
                return Finding{Fault::NoChild, box};
            if (children > GetMostChildren(column))
                return Finding{Fault::TooManyChildren, box};
        }
    }
    return std::nullopt;
}

std::optional<ScrStrucLayout::Finding> ScrStrucLayout::CheckVoiceSources(const ScrStrucLayout& asRead) const
{
    for (const Location part : GetByRows(Parts)) {
        std::vector<int> staves; // of each segment
        for (const Location voice : GetChildren(part)) {
            // Voices can differ in their number of segments. The list grows to the longest, and
            // GetSource gives None beyond the end of a shorter one.
            staves.resize(std::max(staves.size(), At(voice).sources.size()), None);
            for (size_t segment = 0; segment < staves.size(); ++segment) {
                const ScrStrucItem* source = asRead.FindById(Voices, At(voice).GetSource(segment));
                if (source == nullptr)
                    continue;
                // Voices from staves 3 and 5 clash only if they sound in the same segment; one
                // after the other they are fine.
                if (staves[segment] != None && staves[segment] != source->parent)
                    return Finding{Fault::MixedVoices, part};
                staves[segment] = source->parent;
            }
        }
    }
    return std::nullopt;
}

} // namespace vx
