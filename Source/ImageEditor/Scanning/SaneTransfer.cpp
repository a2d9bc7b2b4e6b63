#include "ImageEditor/Scanning/SaneTransfer.h"

#include "ImageEditor/BitRow.h"

#include <dlfcn.h>
#include <pthread.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <new>
#include <vector>

/// Stands in front of the C library's function, to refuse SANE's drivers, and only them, that their reading threads be
/// cancelled at just any instruction: one that is hit inside malloc keeps its lock, and sane_cancel never returns. They
/// take no notice of the refusal, and end at their next read, write or sleep. SANE has no option for this, and the
/// threads are its own. This must stay in a source file that is linked whenever TransferPage is.
extern "C" int pthread_setcanceltype(int type, int* formerType)
{
    Dl_info caller = {};
    if (type == PTHREAD_CANCEL_ASYNCHRONOUS && dladdr(__builtin_return_address(0), &caller) != 0 &&
        std::strstr(caller.dli_fname, "/libsane") != nullptr)
        return ENOTSUP;
    static const auto original = reinterpret_cast<int (*)(int, int*)>(dlsym(RTLD_NEXT, "pthread_setcanceltype"));
    return original(type, formerType);
}

namespace vx {

namespace {

constexpr size_t MaxFrameBytes = size_t(1) << 30; // twice a colour page of A3 at 600 dpi; a broken driver never ends
constexpr SANE_Int BytesPerRead = 64 * 1024;
constexpr int Channels = 3;
constexpr uint8_t Lightest = 255;

/// What a device sends in one pass: the whole page, or one of its three colours.
struct Frame
{
    SANE_Parameters layout = {};
    std::vector<uint8_t> bytes;

    bool IsOneColour() const { return layout.format != SANE_FRAME_GRAY && layout.format != SANE_FRAME_RGB; }
    int SamplesPerPixel() const { return layout.format == SANE_FRAME_RGB ? Channels : 1; }
    size_t AnnouncedBytes() const { return size_t(std::max(layout.lines, 0)) * size_t(layout.bytes_per_line); }
    const uint8_t* Row(int y) const { return bytes.data() + size_t(y) * size_t(layout.bytes_per_line); }

    bool IsUnderstood() const
    {
        const int64_t width = layout.pixels_per_line;
        return layout.format <= SANE_FRAME_BLUE && (layout.depth == 1 || layout.depth == 8 || layout.depth == 16) &&
               width > 0 && layout.bytes_per_line >= (width * layout.depth + 7) / 8 * SamplesPerPixel();
    }

    /// A sheet may end sooner than the device has announced.
    int CountRows() const
    {
        const int received = int(bytes.size() / size_t(layout.bytes_per_line));
        return layout.lines > 0 ? std::min(layout.lines, received) : received;
    }

    /// How light a sample is, from 0 to 255. Not for bilevel pages, in which a set bit is black.
    uint8_t Level(const uint8_t* row, int x, int sample) const
    {
        if (layout.depth == 1) // the colours take turns byte by byte
            return GetBit(row + x / 8 * SamplesPerPixel() + sample, x % 8) ? Lightest : 0;
        const int index = x * SamplesPerPixel() + sample;
        if (layout.depth == 8)
            return row[index];
        uint16_t wide;
        std::memcpy(&wide, row + index * sizeof wide, sizeof wide);
        return uint8_t(wide >> 8);
    }
};

/// However a transfer ends, the device must be told that it is over. Drivers that read on a thread of their own also
/// reset how the process takes a broken pipe, after which any closed socket would end the program.
class TransferScope
{
public:
    explicit TransferScope(SANE_Handle device) : device(device) { sigaction(SIGPIPE, nullptr, &onBrokenPipe); }
    ~TransferScope()
    {
        sane_cancel(device);
        sigaction(SIGPIPE, &onBrokenPipe, nullptr);
    }
    TransferScope(const TransferScope&) = delete;
    TransferScope& operator=(const TransferScope&) = delete;

private:
    const SANE_Handle device;
    struct sigaction onBrokenPipe = {};
};

SANE_Status ReadFrame(SANE_Handle device, Frame& frame, int framesBefore, const TransferProgress& onProgress)
{
    if (const SANE_Status status = sane_start(device); status != SANE_STATUS_GOOD)
        return status;
    if (const SANE_Status status = sane_get_parameters(device, &frame.layout); status != SANE_STATUS_GOOD)
        return status;
    if (!frame.IsUnderstood())
        return SANE_STATUS_UNSUPPORTED;
    const size_t announced = frame.AnnouncedBytes();
    frame.bytes.reserve(std::min(announced, MaxFrameBytes));

    std::vector<uint8_t> buffer(BytesPerRead);
    while (frame.bytes.size() <= MaxFrameBytes) {
        SANE_Int count = 0;
        const SANE_Status status = sane_read(device, buffer.data(), BytesPerRead, &count);
        if (status == SANE_STATUS_EOF)
            return frame.CountRows() > 0 ? SANE_STATUS_GOOD : SANE_STATUS_IO_ERROR;
        if (status != SANE_STATUS_GOOD)
            return status;
        frame.bytes.insert(frame.bytes.end(), buffer.begin(), buffer.begin() + std::clamp(count, 0, BytesPerRead));

        const float share = announced > 0 ? std::min(float(frame.bytes.size()) / float(announced), 1.f) : 0;
        if (!onProgress(100 * (float(framesBefore) + share) / float(frame.IsOneColour() ? Channels : 1)))
            return SANE_STATUS_CANCELLED;
    }
    return SANE_STATUS_NO_MEM;
}

PixelType PixelTypeOf(const Frame& frame)
{
    if (frame.layout.format != SANE_FRAME_GRAY)
        return PixelType::Rgb;
    return frame.layout.depth == 1 ? PixelType::Bilevel : PixelType::Grey;
}

/// Rows are cut to their pixels: a device may fill them up with any number of bytes.
void CopyFrame(ToolkitImage& page, const Frame& frame)
{
    const int width = ImageWidth(page), pixelBytes = ImageBitCount(page) / 8;
    const int firstChannel = frame.IsOneColour() ? frame.layout.format - SANE_FRAME_RED : 0;
    for (int y = 0; y < ImageHeight(page); ++y) {
        const uint8_t* from = frame.Row(y);
        uint8_t* to = ImageRow(page, y);
        if (ImageBitCount(page) == frame.layout.depth) {
            CopyBits(to, from, 0, width * frame.layout.depth);
            continue;
        }
        for (int sample = 0; sample < frame.SamplesPerPixel(); ++sample) {
            const int place = pixelBytes - 1 - (firstChannel + sample); // red is the last byte of a pixel
            for (int x = 0; x < width; ++x)
                to[x * pixelBytes + place] = frame.Level(from, x, sample);
        }
    }
}

SANE_Status JoinFrames(ToolkitImage& page, const std::vector<Frame>& frames)
{
    int width = MaxImageSide + 1, height = MaxImageSide + 1;
    for (const Frame& frame : frames) {
        if (frames.size() != size_t(frame.IsOneColour() ? Channels : 1))
            return SANE_STATUS_UNSUPPORTED;
        width = std::min(width, frame.layout.pixels_per_line);
        height = std::min(height, frame.CountRows());
    }
    if (CreateImage(page, height, width, PixelTypeOf(frames.front())) != ImageOk)
        return SANE_STATUS_NO_MEM;
    for (const Frame& frame : frames)
        CopyFrame(page, frame);
    return SANE_STATUS_GOOD;
}

} // namespace

SANE_Status TransferPage(SANE_Handle device, ToolkitImage& page, const TransferProgress& onProgress)
{
    const TransferScope scope(device);
    try {
        std::vector<Frame> frames;
        do {
            const int framesBefore = int(frames.size());
            const SANE_Status status = ReadFrame(device, frames.emplace_back(), framesBefore, onProgress);
            if (status != SANE_STATUS_GOOD)
                return status;
        } while (!frames.back().layout.last_frame && frames.size() < Channels);
        return JoinFrames(page, frames);
    }
    catch (const std::bad_alloc&) {
        return SANE_STATUS_NO_MEM;
    }
}

} // namespace vx
