#pragma once

#include "Recognition/neural/NetworkImage.h"
#include "Recognition/neural/RecogTask.h"
#include "Recognition/neural/VerObject.h"

namespace vx::trevakin {

/// Cuts the ink of an area into connected objects: glyphs, or parts of them. Pixels that touch at a corner are
/// connected too.
class VerScanner : public RecogTask
{
public:
    /// The part of the area that lies outside the page is left out. The page must outlive the scanner.
    VerScanner(const Image& page, const XYWHRect& area) : page(page), area(area) {}

    void Run() override;
    /// In the order in which a scan from left to right completes them. Of those that end in the same column, the one
    /// that began last comes first.
    const std::vector<VerObject>& GetObjects() const { return objects; }

private:
    void FindRuns();
    void JoinRuns();
    int FirstRunOf(int run);

    const Image& page;
    const XYWHRect area;
    std::vector<VerticalRun> runs; // by column, then from top to bottom
    std::vector<int> earlier;      // for each run one before it of the same object; for the first its own index
    std::vector<VerObject> objects;
};

} // namespace vx::trevakin
