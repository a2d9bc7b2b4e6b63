#pragma once

#include "Framework/Core/String.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace vx {

/// One box of a score structure. It has a *segment* for each of the sources that it plays one after the other.
struct ScrStrucItem
{
    static constexpr int None = -1;
    static constexpr char NoName[] = "---"; ///< Of a segment that was added without content.

    int id = None;            ///< Unique in its column.
    std::vector<int> sources; ///< For each segment the id of a box as it was read from the documents, or None.
    int parent = None;        ///< An id in the column to the left.
    int row = 0;
    bool isSelected = false;
    uint32_t colour = 0;        ///< Of its text: 0x00BBGGRR.
    std::vector<CString> names; ///< One for each segment, until the user gives it a single one.

    int GetSpan() const { return int(names.size()); } ///< The rows that it takes.
    CString GetJoinedName() const;
    int GetSource(size_t segment) const { return segment < sources.size() ? sources[segment] : None; }
};

/// The boxes from which new scores are put together, in four columns; each is the child of one in the column to its
/// left. A *score part* is a CPart, and a *part* here is one of its staves, with its ossias. A value.
class ScrStrucLayout
{
public:
    enum Column
    {
        Documents,
        ScoreParts,
        Parts,
        Voices,
        ColumnCount
    };
    using Boxes = std::vector<ScrStrucItem>;

    /// Names a box for as long as none is removed.
    struct Location
    {
        int column;
        int index;
    };

    enum class Fault
    {
        NoParent,
        NoChild,
        TooManyChildren,
        MixedVoices
    };
    struct Finding
    {
        Fault fault;
        Location where;
    };
    static int GetMostChildren(int column);

    int visibleColumns = Voices; ///< The columns from this one on are neither drawn nor arranged with the others.

    // Finding boxes

    const Boxes& GetBoxes(int column) const { return columns[column]; } ///< Not in the order of their rows.
    ScrStrucItem& At(Location box) { return columns[box.column][box.index]; }
    const ScrStrucItem& At(Location box) const { return columns[box.column][box.index]; }
    std::optional<Location> FindBoxAt(int column, int row) const;
    const ScrStrucItem* FindById(int column, int id) const;
    const ScrStrucItem* FindParent(int column, const ScrStrucItem& box) const;
    std::vector<Location> GetChildren(Location box) const; ///< From the top.
    std::vector<Location> GetByRows(int column) const;
    int GetRowCount() const; ///< Down to the end of the lowest box that is drawn.

    // The selection

    std::vector<Location> GetSelection() const; ///< Of the first visible column that has any.
    void SelectRange(Location from, Location to);
    void ClearSelection(int exceptColumn = ScrStrucItem::None);

    // Editing

    /// For reading the documents: a box at the bottom, which is its own source. Returns its id.
    int AppendSource(int column, int parent, const CString& name, uint32_t colour = 0);
    /// The new box becomes the selection. A document comes with a score part.
    void AddBox(int column, int row);
    void RemoveSelected();    ///< With all their descendants.
    void DuplicateSelected(); ///< The copy has no parent, and becomes the selection.
    void Rename(Location box,
                const CString& name); ///< The voices of a part that are called like it go by the new name.
    bool MoveSelection(int column, int rows);
    void ConnectSelection(int column, int parent);
    void MergeSelected(); ///< The first of them gets the children of the others.
    void JoinSelected();  ///< The first of them goes on with the others, child by child.
    void Arrange();       ///< Children stand together, and their parent beside their middle.

    // Checks

    std::optional<Finding> Validate() const;
    /// Finds a part that would take voices from two staves at once.
    std::optional<Finding> CheckVoiceSources(const ScrStrucLayout& asRead) const;

private:
    int InsertBox(int column, ScrStrucItem box); ///< Gives it an id, and makes room for it. Returns its index.
    void MakeRoom(int column, int row);
    void RemoveBox(int column, int id);
    int CopySubtree(Location source, int row);
    void StepSelection(int column, int step);
    int PlaceSubtree(Location box, int firstRow);
    std::vector<std::optional<Location>> FindCounterparts(Location target, const std::vector<Location>& children) const;
    void JoinChildren(Location target, Location other);
    void PadSubtree(Location box, size_t before, size_t total);

    std::array<Boxes, ColumnCount> columns;
    std::array<int, ColumnCount> nextIds = {};
};

} // namespace vx
