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
        FromRecognition, ///< each page its own
        LooseLeaf,
        LooseLeafWithHeaderPage,
        Facing,
        FacingWithHeaderPage,
        CenterOnPage ///< each page its own, moved to the middle of other paper
    };
    enum Template
    {
        SingleTemplate,
        FrontTemplate,
        LeftTemplate,
        RightTemplate
    };

    DocumentPageSetup(); ///< as the program's settings have it

    std::vector<PageFormat> pages;
    std::array<PageFormat, 4> templates;
    int32_t mode = LooseLeaf;
    int32_t centerPaper = PageFormat::Letter;
    int32_t centerOrientation = PageFormat::Portrait;

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
