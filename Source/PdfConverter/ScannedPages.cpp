#include "PdfConverter/ScannedPages.h"

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFMatrix.hh>
#include <qpdf/QPDFPageObjectHelper.hh>

#include <algorithm>
#include <cmath>
#include <exception>
#include <iterator>
#include <map>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr double LeastShareOfPage = 0.8; // of its width and of its height; the rest is margin
// Dots per inch. Coarser pictures may be too coarse to find staves in before they are enlarged, and the pixels of finer
// ones are more than their music needs.
constexpr double Coarsest = 140, Finest = 410;
constexpr const char* PathPainters[] = {"S", "s", "f", "F", "f*", "B", "B*", "b", "b*"};
constexpr int MostPaths = 8; // frames and backgrounds; music that is drawn upon a picture has more

/// Follows a page's drawing commands to the images that fill it.
class ScanFinder : public QPDFObjectHandle::ParserCallbacks
{
public:
    ScanFinder(std::map<std::string, QPDFObjectHandle> images, const QPDFObjectHandle::Rectangle& page, int turn)
        : images(std::move(images))
    {
        matrix.rotatex90(turn);
        this->page = matrix.transformRectangle(page);
    }

    void handleObject(QPDFObjectHandle object) override
    {
        if (!object.isOperator()) {
            operands.push_back(object);
            return;
        }
        const std::string command = object.getOperatorValue();
        if (command == "q") {
            saved.push_back(matrix);
        }
        else if (command == "Q" && !saved.empty()) {
            matrix = saved.back();
            saved.pop_back();
        }
        else if (command == "cm" && operands.size() == 6) {
            const auto number = [this](size_t index) { return operands[index].getNumericValue(); };
            matrix.concat({number(0), number(1), number(2), number(3), number(4), number(5)});
        }
        else if (command == "Do" && operands.size() == 1 && operands[0].isName()) {
            if (const auto image = images.find(operands[0].getName()); image != images.end())
                TakeImage(image->second.getDict());
        }
        else if (std::find(std::begin(PathPainters), std::end(PathPainters), command) != std::end(PathPainters)) {
            ++paths;
        }
        operands.clear();
    }

    void handleEOF() override {}

    std::optional<PageResolution> GetFinest() const { return paths <= MostPaths ? finest : std::nullopt; }

private:
    void TakeImage(QPDFObjectHandle image)
    {
        double columns = image.getKey("/Width").getNumericValue(), rows = image.getKey("/Height").getNumericValue();
        const bool isTurned = matrix.a == 0 && matrix.d == 0;
        if (isTurned)
            std::swap(columns, rows);
        else if (matrix.b != 0 || matrix.c != 0)
            return;

        const QPDFObjectHandle::Rectangle place = matrix.transformRectangle({0, 0, 1, 1});
        const double width = place.urx - place.llx, height = place.ury - place.lly;
        if (width <= LeastShareOfPage * (page.urx - page.llx) || height <= LeastShareOfPage * (page.ury - page.lly))
            return;
        const PageResolution found = {Fit(columns, width, place.llx - page.llx),
                                      Fit(rows, height, page.ury - place.ury)};
        if (std::min(found.x, found.y) < Coarsest || std::max(found.x, found.y) > Finest)
            return;
        if (!finest || found.x > finest->x)
            finest = found;
    }

    /// The renderer stretches an image over every pixel that it touches. So it has to end a little before the edge of
    /// its last one, or it would get one too many.
    static double Fit(double pixels, double length, double margin)
    {
        constexpr double Step = 1.0 / 256;
        const auto isExact = [&](double missing) {
            const double scale = (pixels - missing) / length;
            return std::floor((margin + length) * scale) + 1 - std::floor(margin * scale) == pixels;
        };
        double missing = 0.25;
        while (missing < 1 && !(isExact(missing - Step / 2) && isExact(missing + Step / 2)))
            missing += Step;
        return (pixels - missing) / length * PointsPerInch;
    }

    std::map<std::string, QPDFObjectHandle> images;
    QPDFObjectHandle::Rectangle page;
    std::vector<QPDFObjectHandle> operands;
    QPDFMatrix matrix;
    std::vector<QPDFMatrix> saved;
    std::optional<PageResolution> finest;
    int paths = 0;
};

} // namespace

ScannedPages::ScannedPages(const std::string& path, int count)
{
    try {
        auto opened = std::make_unique<QPDF>();
        opened->setSuppressWarnings(true);
        opened->processFile(path.c_str());
        if (opened->getAllPages().size() == size_t(count))
            document = std::move(opened);
    }
    catch (const std::exception&) { // the renderer may still make something of a damaged file
    }
}

ScannedPages::~ScannedPages() = default;

std::optional<PageResolution> ScannedPages::FindResolution(int index) const
try {
    if (document == nullptr)
        return {};
    QPDFPageObjectHelper page(document->getAllPages()[size_t(index)]);
    auto images = page.getImages();
    if (images.empty())
        return {};
    QPDFObjectHandle clockwise = page.getAttribute("/Rotate", false);
    const int turn = clockwise.isInteger() ? int(clockwise.getIntValue() % 360) : 0;
    ScanFinder finder(std::move(images), page.getCropBox().getArrayAsRectangle(), (360 - turn) % 360);
    page.parseContents(&finder);
    return finder.GetFinest();
}
catch (const std::exception&) {
    return {};
}

} // namespace vx
