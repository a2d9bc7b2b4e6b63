#pragma once

#include <memory>
#include <optional>
#include <string>

class QPDF;

namespace vx {

constexpr double PointsPerInch = 72;

/// Dots per inch. They differ a little where the size of a page has been rounded.
struct PageResolution
{
    double x = 0;
    double y = 0;
};

/// Finds the pages of a PDF file that are filled with a scan and are best rendered at its own resolution: any other one
/// blurs it.
class ScannedPages
{
public:
    ScannedPages(const std::string& path, int count);
    ~ScannedPages();

    /// A page that is rendered at this resolution shows each pixel of its scan once, unchanged.
    std::optional<PageResolution> FindResolution(int index) const;

private:
    std::unique_ptr<QPDF> document; // null for a file that only the renderer understands
};

} // namespace vx
