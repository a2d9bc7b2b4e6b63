/*
 * Finds the scan that belongs to a page of the score, and keeps scans fitted to the size at which
 * they are shown, ordered by last use. Get searches that list first; when the image is absent,
 * LoadScaled reads, turns, shrinks and tints it. The opened file outlives a single load, until the
 * timer or Clear closes it.
 */
#include "UI/ScoreView/PageImageCache.h"

#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageFiles.h"
#include "Recognition/PageOrientation.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"

#include <QPainter>

#include <algorithm>
#include <chrono>
#include <map>

namespace vx {

namespace {

constexpr int64_t MostKeptPixels = 50'000'000; // a dozen pages that fill a large screen, or hundreds of small ones

} // namespace

bool HasPageImages(const CScore& score)
{
    return std::any_of(score.GetParts().begin(), score.GetParts().end(), [](const auto& part) {
        return std::any_of(part->pageImages.begin(), part->pageImages.end(),
                           [](const PageImage& image) { return !image.path.IsEmpty(); });
    });
}

size_t FindIndexOfImage(const ScorePage& page)
{
    std::map<int32_t, int> barCounts; // by the indexes
    for (const auto& line : page.GetLines()) {
        for (const CMeasure* measure : line->FirstStaff()->GetMeasures()) {
            if (measure->GetRecogRect().HasPlace())
                ++barCounts[measure->GetRecogRect().page];
        }
    }
    // The map is sorted and the first of equal counts wins: with 4 bars each on images 2 and 3,
    // the result is 2.
    const auto most = std::max_element(barCounts.begin(), barCounts.end(),
                                       [](const auto& a, const auto& b) { return a.second < b.second; });
    return size_t(most == barCounts.end() ? page.GetIndex() : most->first);
}

const PageImage* FindPageImage(const ScorePage& page)
{
    const PageImageList& images = page.GetPart().pageImages;
    const size_t index = FindIndexOfImage(page);
    // The index may be the page's own number, which can lie beyond the list when a part has more
    // pages than scans.
    return index < images.size() && !images[index].path.IsEmpty() ? &images[index] : nullptr;
}

PageImageCache::PageImageCache(QRgb ink) : ink(ink)
{
    constexpr std::chrono::seconds LongestRest(2);
    idle.setSingleShot(true);
    idle.setInterval(LongestRest);
    QObject::connect(&idle, &QTimer::timeout, [this] { file.reset(); });
}
PageImageCache::~PageImageCache() = default;

void PageImageCache::Clear()
{
    entries.clear();
    file.reset();
}

void PageImageCache::LoadScaled(Entry& entry)
{
    if (file == nullptr || file->GetPath() != entry.source.path || !file->IsCurrent())
        file = std::make_unique<ImageFile>(entry.source.path);
    // Each load starts the rest anew, so the file closes two seconds after the last one.
    idle.start();
    CGear scan;
    // On failure the bitmap stays empty, but Get keeps the entry, so the image is not read again
    // at every request.
    if (scan.LoadPage(*file, entry.source.page + 1) != 0)
        return;
    scan.MakePixelsSquare();
    if (LiesUpsideDown(scan.GetPage())) // Its notes were read the right way up.
        scan.RotatePage(180, true);
    const ToolkitImage& pixels = scan.GetPage();
    // Read only after squaring, since the fit has to keep the final proportions.
    const CSize size = scan.GetImageSize();
    const QSize fitted = size.ToQSize().scaled(entry.size.ToQSize(), Qt::KeepAspectRatio);
    // Neither side grows beyond the scan: 1000 by 1400 asked for at 2000 by 2800 stays 1000 by
    // 1400.
    entry.bitmap.CreateFromBits1(std::min(fitted.width(), size.cx), std::min(fitted.height(), size.cy), size.cx,
                                 size.cy, ImageBits(pixels), size_t(pixels.stride) * size.cy, true, true);
    if (QImage* mask = ink != PrintedInk ? entry.bitmap.GetPixels() : nullptr) {
        QPainter painter(mask);
        // SourceIn keeps the alpha of the mask and replaces only its colour.
        painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
        painter.fillRect(mask->rect(), ink);
        painter.end();
        entry.bitmap.UpdatePixmap();
    }
}

const CBitmap* PageImageCache::Get(const PageImage& source, CSize size)
{
    const auto kept = std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) {
        return entry.source.page == source.page && entry.size == size && entry.source.path == source.path;
    });
    if (kept != entries.end()) {
        entries.splice(entries.begin(), entries, kept);
    }
    else {
        // Larger pages leave room for fewer: 35 at 1000 by 1400 pixels, and the minimum of 4 at
        // 5000 by 7000. The inner maximum prevents a division by zero for an empty size.
        const int64_t mostKept =
            std::max<int64_t>(MostKeptPixels / std::max(int64_t(size.cx) * size.cy, int64_t(1)), 4);
        while (int64_t(entries.size()) >= mostKept)
            entries.pop_back();
        Entry& entry = entries.emplace_front();
        entry.source = source;
        entry.size = size;
        LoadScaled(entry);
    }
    return entries.front().bitmap.HasPixmap() ? &entries.front().bitmap : nullptr;
}

} // namespace vx
