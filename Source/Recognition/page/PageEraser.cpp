/*
 * Keeps a one-bit copy of a page, in which a set bit is paper, and paints rectangles of it as
 * paper or ink. Attach has to come first: it fills the copy from the page's runs, and the later
 * steps take the size from that page, which must outlive this object and its copies. Erasing,
 * restoring and drawing staff lines all end in Paint. They change the pixels alone, so Runs shows
 * them only after RebuildRuns, while InkImage reads the pixels directly.
 */
#include "Recognition/page/PageEraser.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/staves/StaffTable.h"

#include <array>
#include <cstring>

namespace vx {

namespace {

constexpr int PiecesOfSegment = 8; // a line is drawn in level pieces, so many from one measured column to the next

int Between(int from, int to, int step, int steps) { return from + (to - from) * step / std::max(steps, 1); }

} // namespace

void CPageEraser::Attach(const CRunLengthImage& unerased)
{
    page = &unerased;
    // Rows are padded to whole groups of 32 bits: a width of 100 gives 131 / 32 * 4 = 16 bytes.
    stride = (page->Width() + 31) / 32 * 4;
    pixels.assign(size_t(stride) * page->Height(), 0xFF);
    // The parts are bands of whole rows that do not overlap, so no two of them write the same
    // byte.
    constexpr int Parts = 8;
    ShareWork(Parts, [&](int part) {
        RestoreRect({0, page->Height() * part / Parts, page->Width(), page->Height() * (part + 1) / Parts});
    });
}

CPageEraser CPageEraser::CopyWithoutRuns() const
{
    CPageEraser copy;
    copy.page = page;
    copy.stride = stride;
    copy.pixels = pixels;
    return copy;
}

void CPageEraser::Paint(const CRect& rect, bool ink)
{
    const CRect area = page->Clipped(rect);
    for (int y = area.top; y < area.bottom; ++y) {
        // The bottom row of the page is stored first.
        std::uint8_t* row = pixels.data() + size_t(page->Height() - 1 - y) * stride;
        for (int x = area.left; x < area.right; x = x / 8 * 8 + 8) {
            // The leftmost pixel is the highest bit. For columns 3 to 5, 0x1F & 0x3FC leaves 0x1C,
            // the three bits to change.
            const int mask = 0xFF >> x % 8 & 0xFF00 >> std::min(8, area.right - x / 8 * 8);
            row[x / 8] = std::uint8_t(ink ? row[x / 8] & ~mask : row[x / 8] | mask);
        }
    }
}

void CPageEraser::EraseBand(int x0, Span rows0, int x1, Span rows1)
{
    // The steps count from x0 even where the band begins left of the page, so cutting it does not
    // shift its slope.
    for (int x = std::max(x0, 0); x <= std::min(x1, page->Width() - 1); ++x)
        EraseRect({x, Between(rows0.first, rows1.first, x - x0, x1 - x0), x + 1,
                   Between(rows0.end, rows1.end, x - x0, x1 - x0)});
}

void CPageEraser::RestoreRect(const CRect& rect)
{
    const CRect area = page->Clipped(rect);
    // Painting the runs only adds ink, so whatever was drawn here since has to go first.
    EraseRect(area);
    for (int y = area.top; y < area.bottom; ++y)
        page->ForEachBlackRunOfRow(y, area.left, area.right, [&](const Run& run) {
            Paint({std::max(run.start, area.left), y, std::min(run.end, area.right), y + 1}, true);
        });
}

void CPageEraser::DrawStaffLines(const StaffTable& staves)
{
    for (const StaffRecord& staff : staves.staves) {
        const int half = staff.lineSum / (2 * std::max(staff.LineCount(), 1));
        for (int k = 1; k < staff.segmentCount; ++k) {
            const StaffSegment &from = staff.segments[k - 1], &to = staff.segments[k];
            for (int line = 0; line < staff.LineCount(); ++line) {
                const auto corner = [&](int piece) {
                    return CPoint(Between(from.x, to.x, piece, PiecesOfSegment),
                                  Between(from.lineY[line], to.lineY[line], piece, PiecesOfSegment));
                };
                for (int piece = 0; piece < PiecesOfSegment; ++piece) {
                    CRect rect(corner(piece), corner(piece + 1));
                    rect.Normalize();
                    // Both corners of a level piece have the same y; the extra row keeps a line
                    // visible even when half is 0.
                    rect.Grow(0, half, 0, half + 1);
                    Paint(rect, true);
                }
            }
        }
    }
}

trevakin::Image CPageEraser::InkImage() const
{
    /// Eight pixels of a row for each of its bytes.
    static const auto Bytes = [] {
        std::array<std::array<std::uint8_t, 8>, 256> bytes;
        for (int byte = 0; byte < 256; ++byte)
            for (int bit = 0; bit < 8; ++bit)
                bytes[byte][bit] = byte >> (7 - bit) & 1 ? 255 : 0;
        return bytes;
    }();
    trevakin::Image image{page->Width(), page->Height(), 1, {}};
    image.pixels.resize(image.PlaneSize());
    for (int y = 0; y < image.height; ++y) {
        const std::uint8_t* row = pixels.data() + size_t(page->Height() - 1 - y) * stride;
        std::uint8_t* const shown = image.Row(y);
        // The last byte of a row may hold padding, of which nothing is copied.
        for (int x = 0; x < image.width; x += 8)
            std::memcpy(shown + x, Bytes[row[x / 8]].data(), std::min(8, image.width - x));
    }
    return image;
}

void CPageEraser::RebuildRuns()
{
    runs.Rebuild({page->Width(), page->Height(), stride, pixels.data()});
    runs.SetScale(page->Scale());
    runs.SetWatch(page->Watch());
}

} // namespace vx
