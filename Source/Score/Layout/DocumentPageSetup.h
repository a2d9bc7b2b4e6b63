#pragma once

#include "Score/Layout/PageFormat.h"

#include <array>
#include <vector>

namespace vx {

/// Which format each page of a part gets: its own, as pages from scans have them, or one of four templates. A value
/// that the part owns.
class DocumentPageSetup
{
public:
    enum Mode : int32_t
    {
        FromRecognition, ///< Each page has its own format.
        LooseLeaf,
        LooseLeafWithHeaderPage,
        Facing,
        FacingWithHeaderPage,
        CenterOnPage ///< Each page has its own format, and is moved to the middle of other paper.
    };
    enum Template
    {
        SingleTemplate,
        FrontTemplate,
        LeftTemplate,
        RightTemplate
    };

    DocumentPageSetup(); ///< Begins as the program's settings say.

    std::vector<PageFormat> pages;
    std::array<PageFormat, 4> templates;
    int32_t mode = LooseLeaf;
    int32_t centerPaper = PageFormat::Letter;
    int32_t centerOrientation = PageFormat::Portrait;

    void LoadDefaults(); ///< Takes the program's settings, but keeps the list of pages.
    /// Whether each page is one of a scan.
    bool FollowsScan() const { return !pages.empty() && (mode == FromRecognition || mode == CenterOnPage); }
    /// For music that leaves its scan: the same paper, with the usual margins.
    DocumentPageSetup WithoutScan() const;

    // The format of each page, counted from 0
    PageFormat GetPageFormat(int page) const;
    bool HasEquallyWidePages() const; ///< Whether the music is as wide on all of them.
    void ResetPageCounter() { nextPage = 0; }
    PageFormat NextPageFormat() { return GetPageFormat(nextPage++); }

    // Changes
    /// For paper of any size; one that nobody writes music on changes nothing. Sheets of a usual size get its margins.
    void UseSheet(int32_t width, int32_t height);
    void SetTemplate(Template slot, const PageFormat& format);
    void AddRecognizedPage(PageFormat format); ///< Also gives the format its name.
    void EnsurePage(size_t page);              ///< Repeats the last format of the list up to this page.
    /// Moves a page's content by adding to one of its adjustments, such as &PageFormat::topAdjust. This shows only
    /// while pages are centred.
    void AdjustMargin(size_t page, int32_t PageFormat::*adjustment, int32_t change);
    void Scale(int percent);

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;

private:
    PageFormat GetListedPage(int page) const;
    void UsePaper(int32_t paperKind, int32_t orientation);

    int nextPage = 0;
};

} // namespace vx
