// pdf2img64 -r DPI -gray -multipage IN.pdf OUT.tif
//
// Renders all pages of a PDF file into one TIFF file of grey pages, and prints a line for each, and another for one
// that lacks something because the file is damaged. Most pages that are scans keep the pixels of the scan, whatever DPI
// says. Exits with 0 only when the whole file has been written, and otherwise with a ConverterFault; OUT.tif is then
// left as it was.

#include "ImageEditor/Pdf/ConverterFault.h"
#include "ImageEditor/Pdf/PartialFile.h"
#include "PdfConverter/ScannedPages.h"

#include <QByteArray>

#include <poppler-document.h>
#include <poppler-global.h>
#include <poppler-image.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>
#include <tiffio.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <regex>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/time.h>

using vx::ConverterFault;
using vx::PageResolution;
using vx::PointsPerInch;

namespace {

constexpr double MostDotsPerInch = 2400;
// A page that is larger, as posters and damaged files have them, is rendered at a lower resolution.
constexpr double MostPixels = 64e6; // more than A2 at 350 dpi
constexpr double LongestSide = 20000;
// Damaged pages can keep the renderer busy for ever, or take all memory that there is.
constexpr int SecondsForPage = 60; // of the processor's time; a large scan takes two
constexpr rlim_t MostMemory = 3ull << 29;

struct Arguments
{
    double resolution = 0;
    std::string source;
    std::string target;
};

struct Failure : std::runtime_error
{
    Failure(const std::string& complaint, ConverterFault fault) : std::runtime_error(complaint), fault(fault) {}
    ConverterFault fault;
};

void Require(bool condition, const char* complaint, ConverterFault fault = ConverterFault::Other)
{
    if (!condition)
        throw Failure(complaint, fault);
}

Arguments ParseArguments(const std::vector<std::string>& words)
{
    Require(words.size() == 6 && words[0] == "-r" && words[2] == "-gray" && words[3] == "-multipage",
            "usage: pdf2img64 -r DPI -gray -multipage IN.pdf OUT.tif");
    const double resolution = QByteArray::fromStdString(words[1]).toDouble();
    Require(resolution >= 1 && resolution <= MostDotsPerInch, "no such resolution");
    return {resolution, words[4], words[5]};
}

/// The program that waits for the pages removes what is left of them, also at its next start.
void EndWithParent() { prctl(PR_SET_PDEATHSIG, SIGKILL); }

void LimitMemory()
{
    const rlimit limit = {MostMemory, MostMemory};
    setrlimit(RLIMIT_AS, &limit);
}

/// Ends this program when the next page isn't ready by then.
void LimitTimeForNextPage()
{
    const itimerval limit = {{}, {SecondsForPage, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
}

double FitResolution(const poppler::page& page, double wanted)
{
    const poppler::rectf box = page.page_rect();
    const double width = box.width() / PointsPerInch, height = box.height() / PointsPerInch;
    Require(width > 0 && height > 0 && std::isfinite(width * height), "a page has no size");
    return std::min({wanted, std::sqrt(MostPixels / (width * height)), LongestSide / std::max(width, height)});
}

PageResolution ChooseResolution(const poppler::page& page, const std::optional<PageResolution>& scan, double wanted)
{
    if (scan) {
        const double finer = std::max(scan->x, scan->y);
        if (FitResolution(page, finer) == finer)
            return *scan;
    }
    const double resolution = FitResolution(page, wanted);
    return {resolution, resolution};
}

poppler::image Render(const poppler::page& page, const PageResolution& resolution)
{
    poppler::page_renderer renderer;
    renderer.set_image_format(poppler::image::format_gray8);
    renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
    poppler::image image = renderer.render_page(&page, resolution.x, resolution.y);
    Require(image.is_valid() && image.format() == poppler::image::format_gray8, "a page cannot be rendered");
    return image;
}

void AddPage(TIFF* tiff, poppler::image image, const PageResolution& resolution)
{
    TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_PAGE);
    TIFFSetField(tiff, TIFFTAG_SOFTWARE, vx::ConverterName);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, image.width());
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, image.height());
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_PACKBITS);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 64);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, resolution.x);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, resolution.y);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    char* row = image.data();
    for (int y = 0; y < image.height(); ++y, row += image.bytes_per_row())
        Require(TIFFWriteScanline(tiff, row, uint32_t(y), 0) == 1, "the file cannot be written",
                ConverterFault::CannotWrite);
    Require(TIFFWriteDirectory(tiff) == 1, "the file cannot be written", ConverterFault::CannotWrite);
}

/// The renderer passes over what it can't read, and complains. It also complains of much that does no harm.
void NoticeLoss(const std::string& complaint, void* isDamaged)
{
    static const std::regex loss("in (CCITTFax|JBIG2) |No font in |Too few \\(|Unknown operator");
    *static_cast<bool*>(isDamaged) |= std::regex_search(complaint, loss);
}

/// What has this name already, a link or somebody's file, is neither written to nor removed.
int CreatePartialFile(const std::string& path)
{
    const int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor < 0)
        throw Failure(path + (errno == EEXIST ? " is in the way" : " cannot be created"), ConverterFault::CannotWrite);
    return descriptor;
}

void WritePages(const Arguments& arguments, int descriptor, const std::string& path)
{
    struct stat source;
    Require(stat(arguments.source.c_str(), &source) == 0 && S_ISREG(source.st_mode), "there is no such file");
    const std::unique_ptr<poppler::document> document(poppler::document::load_from_file(arguments.source));
    Require(document != nullptr, "this is no PDF file, or it is damaged");
    Require(!document->is_locked(), "the file needs a password", ConverterFault::NeedsPassword);
    const int count = document->pages();
    Require(count > 0, "the file has no pages");

    const std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(TIFFFdOpen(descriptor, path.c_str(), "w"), &TIFFClose);
    Require(tiff != nullptr, "the file cannot be written", ConverterFault::CannotWrite);
    const vx::ScannedPages scans(arguments.source, count);
    bool isDamaged = false;
    poppler::set_debug_error_function(NoticeLoss, &isDamaged);
    for (int index = 0; index < count; ++index) {
        std::printf("Processing page %d of %d...\n", index + 1, count);
        std::fflush(stdout);
        LimitTimeForNextPage();
        const std::unique_ptr<poppler::page> page(document->create_page(index));
        Require(page != nullptr, "a page is missing");
        const PageResolution resolution = ChooseResolution(*page, scans.FindResolution(index), arguments.resolution);
        AddPage(tiff.get(), Render(*page, resolution), resolution);
        if (std::exchange(isDamaged, false))
            std::printf("Page %d is damaged\n", index + 1);
    }
}

} // namespace

int main(int argc, char** argv)
{
    std::string partial;
    ConverterFault fault = ConverterFault::Other;
    try {
        const Arguments arguments = ParseArguments({argv + 1, argv + argc});
        EndWithParent();
        LimitMemory();
        LimitTimeForNextPage();
        const std::string path = vx::PartialFileOf(arguments.target);
        const int descriptor = CreatePartialFile(path);
        partial = path;
        WritePages(arguments, descriptor, path);
        Require(std::rename(partial.c_str(), arguments.target.c_str()) == 0, "the file cannot be created",
                ConverterFault::CannotWrite);
        return EXIT_SUCCESS;
    }
    catch (const Failure& failure) {
        std::fprintf(stderr, "pdf2img64: %s\n", failure.what());
        fault = failure.fault;
    }
    catch (const std::exception& failure) {
        std::fprintf(stderr, "pdf2img64: %s\n", failure.what());
    }
    if (!partial.empty())
        std::remove(partial.c_str());
    return static_cast<int>(fault);
}
