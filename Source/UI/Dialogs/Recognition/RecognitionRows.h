#pragma once

#include "Recognition/job/RecogList.h"

#include <optional>

namespace vx {

/// The list in which the user puts together what is to be recognised. A row is a page, or a part that he has made of
/// several. Where rows are named by their indices, these ascend.
class RecognitionRows
{
public:
    struct Row
    {
        CString text;
        std::vector<CRecogItem> pages;
        std::optional<CString> partName; ///< nothing for a page
    };
    using Indices = std::vector<int>;

    const std::vector<Row>& GetRows() const { return rows; }
    int Count() const { return int(rows.size()); }

    void AddPages(const CString& path, int pageCount);
    void Remove(const Indices& removed);
    bool CanMove(const Indices& moved, int step) const; ///< The step is -1 or 1.
    void Move(Indices& moved, int step);                ///< The indices follow their rows.

    bool CanGroup(const Indices& grouped) const; ///< Only pages can be.
    CString ProposePartName(int row) const;
    void Group(const Indices& grouped, const CString& name); ///< The part takes the place of the first.

    bool CanBegin() const;       ///< All rows are pages, or all are parts.
    CRecogList MakeList() const; ///< Rows of pages make one part.

    /// Writes all pages, in black and white, into one TIFF file, whose pages then are the rows. When it fails, the file
    /// and the rows are as they were, and `reason` is what the system says. The format is an ImageFileFormat.
    bool SaveAs(const CString& path, int format, CString* reason = nullptr);

private:
    std::vector<Row> rows;
};

} // namespace vx
