/*
 * Reads and writes files of page images and turns failures into result codes. Reading many pages
 * or counting them goes through ReadFile, which tries BMP first and then TIFF and hands the
 * outcome to one of two callbacks, while ImageFile keeps its file and TIFF reader from call to
 * call. Writing checks the format and goes through WriteFile, which completes a new file before
 * the old one is given up. Both run inside Attempt, which logs the exceptions it catches and
 * returns a code instead.
 */
#include "ImageEditor/ImageFiles.h"

#include "Framework/Core/Exception.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/Platform/Log.h"
#include "Framework/Platform/MachineMemory.h"
#include "ImageEditor/BmpFile.h"
#include "ImageEditor/TiffReader.h"
#include "ImageEditor/TiffWriter.h"

#include <algorithm>
#include <new>

namespace vx {
namespace {

/// More than this is not a file of pages but a trap: few bytes can stand for very many white ones.
size_t MaxBytesOfAllPages() { return std::min(size_t(8) << 30, GetMachineMemory() / 2); }

/// The saving dialogs know the TIFF formats by other numbers.
int FormatOfSaveType(int type)
{
    // Numbers that are not listed pass unchanged, so callers can also give an ImageFileFormat:
    // 0x40028 and 4 both end as TiffGroup4.
    switch (type) {
    case 0x28:
        return TiffUncompressed;
    case 0x40028:
        return TiffGroup4;
    case 0x80028:
        return TiffLzw;
    case 0x10028:
        return TiffPackBits;
    default:
        return type;
    }
}

bool IsTiffFormat(int format)
{
    return format == TiffUncompressed || format == TiffGroup4 || format == TiffLzw || format == TiffPackBits;
}

/// Runs what reads or writes a file; the log, and the caller who asks for it, hears what stopped it.
template <class Action>
int Attempt(const CString& path, int failure, Action action, CString* toldReason = nullptr)
{
    try {
        return action();
    }
    catch (CException* exception) {
        CString reason;
        exception->ErrorText(reason);
        VX_LOG(Warning) << path << ": " << reason;
        exception->Discard();
        if (toldReason != nullptr)
            *toldReason = reason;
    }
    catch (const std::bad_alloc&) {
        VX_LOG(Error) << "Out of memory for " << path;
    }
    return failure;
}

/// Opens the file and passes on what it holds: a BMP picture or a TIFF reader.
template <class UseBmp, class UseTiff>
int ReadFile(const CString& path, UseBmp useBmp, UseTiff useTiff)
{
    CFile file;
    if (!file.Open(path, CFile::ForReading))
        return ImageFileNotOpened;
    return Attempt(path, ImageFileNotReadable, [&]() -> int {
        // An empty picture with isBmp set means a BMP file that gave no pixels; it must not fall
        // through to the TIFF reader.
        if (BmpPicture picture = ReadBmp(file); picture.isBmp) {
            if (!picture.image.IsEmpty())
                return useBmp(std::move(picture.image));
            return picture.isCompressed ? ImageFileCompressedBmp : ImageFileNotReadable;
        }
        TiffReader tiff(file);
        return tiff.IsOpen() ? useTiff(tiff) : ImageFileNotReadable;
    });
}

/// False when not everything could be read.
bool CopyContents(const CString& path, CFile& to)
{
    CFile from(path, CFile::ForReading);
    std::vector<uint8_t> buffer(1 << 20);
    while (const size_t count = from.Read(buffer.data(), buffer.size()))
        to.Write(buffer.data(), count);
    // The target starts empty, so its position is the number of bytes copied.
    return to.Position() == from.Length();
}

/// The new file is written beside the old one, and takes its place when all of it is safely on the disk.
int WriteFile(const CString& path, const ToolkitImage* pages, size_t count, int format, bool append,
              CString* reason = nullptr)
{
    const auto write = [&]() -> int {
        FileStatusRecord old;
        const bool hasOldPages = append && CFile::QueryStatus(path, old);
        CMirrorFile file;
        CFileException error;
        if (!file.Open(path, CFile::Create, &error)) {
            // Open hands its error back here, so the reason is filled in without Attempt.
            if (reason != nullptr)
                error.ErrorText(*reason);
            return ImageFileNotCreated;
        }
        // The old pages are copied into the new file before the added one is written, so the old
        // file is not changed in place.
        if (hasOldPages && !CopyContents(path, file))
            return ImageWriteFailed;
        // BMP takes just the first page, through the pointer, which is why WriteImageList has to
        // refuse an empty list.
        const int result = format == BmpFormat ? WriteBmp(file, *pages) : WriteTiffPages(file, pages, count, format);
        // Must come before Close, the step that completes the new file: an exception here, or a
        // result other than ImageOk, skips it and the old file stays.
        file.ThrowEarlierFailure();
        if (result == ImageOk)
            file.Close();
        return result;
    };
    return Attempt(path, ImageWriteFailed, write, reason);
}

} // namespace

int OpenImageFilePages(const CString& path, ImageList& pages, int& format, const std::function<bool(int count)>& goesOn)
{
    pages.clear();
    return ReadFile(
        path,
        [&](ToolkitImage picture) {
            format = BmpFormat;
            pages.push_back(std::move(picture));
            return 0;
        },
        [&](TiffReader& tiff) -> int {
            format = tiff.GetCompression();
            size_t bytes = 0;
            // When goesOn answers false, the loop ends with success and the pages read so far are
            // kept. It is not asked after the last page, because GoToNextPage is tested first.
            do {
                pages.push_back(tiff.ReadPage());
                bytes += pages.back().dib.size();
                // The sum includes the page just read. The limit is half of the machine's memory,
                // but at most 8 GiB. One page that fails drops those before it too.
                if (pages.back().IsEmpty() || bytes > MaxBytesOfAllPages()) {
                    pages.clear();
                    return ImageFileNotReadable;
                }
            } while (tiff.GoToNextPage() && (!goesOn || goesOn(int(pages.size()))));
            return 0;
        });
}

int OpenImageFilePage(const CString& path, int index, ToolkitImage& page)
{
    return ImageFile(path).ReadPage(index, page);
}

ImageFile::ImageFile(const CString& path) : path(path)
{
    // The status is taken before opening. In the other order, a file replaced between the two
    // steps would leave old contents under the new status, and IsCurrent would not notice.
    CFile::QueryStatus(path, opened);
    file.Open(path, CFile::ForReading);
}

// Defined here because the header only declares TiffReader, and unique_ptr needs the whole class
// to delete it.
ImageFile::~ImageFile() = default;

int ImageFile::ReadPage(int index, ToolkitImage& page)
{
    page = {};
    if (!file.IsOpen())
        return ImageFileNotOpened;
    return Attempt(path, ImageFileNotReadable, [&]() -> int {
        // For a BMP file tiff stays null, so each call reads the picture again. Once a reader
        // exists, later calls skip the BMP test, even if the file is no TIFF either.
        if (tiff == nullptr) {
            if (BmpPicture picture = ReadBmp(file); picture.isBmp) {
                if (picture.image.IsEmpty())
                    return picture.isCompressed ? ImageFileCompressedBmp : ImageFileNotReadable;
                if (index != 0)
                    return ImageFilePageMissing;
                page = std::move(picture.image);
                return 0;
            }
            tiff = std::make_unique<TiffReader>(file);
        }
        if (!tiff->IsOpen())
            return ImageFileNotReadable;
        if (!tiff->GoToPage(index))
            return ImageFilePageMissing;
        page = tiff->ReadPage();
        return page.IsEmpty() ? ImageFileNotReadable : 0;
    });
}

bool ImageFile::IsCurrent() const
{
    FileStatusRecord now;
    return CFile::QueryStatus(path, now) && now.size == opened.size &&
           now.modificationTime.seconds == opened.modificationTime.seconds;
}

int GetImageFilePageCount(const CString& path, int& count)
{
    count = 0;
    return ReadFile(
        path,
        [&](const ToolkitImage&) {
            count = 1;
            return 0;
        },
        [&](TiffReader& tiff) -> int {
            int pages = 0;
            do {
                if (!tiff.CanReadPage())
                    return ImageFileNotReadable;
                ++pages;
            } while (tiff.GoToNextPage());
            // Set only when all pages passed CanReadPage, so one unreadable page leaves the count
            // at 0.
            count = pages;
            return 0;
        });
}

int WriteImageList(const CString& path, const ImageList& pages, int format, CString* reason)
{
    // Must come first, because the check below knows only the numbers of ImageFileFormat.
    format = FormatOfSaveType(format);
    if (pages.empty() || (format != BmpFormat && !IsTiffFormat(format)))
        return ImageNotSupported;
    return WriteFile(path, pages.data(), pages.size(), format, false, reason);
}

int WriteTiffImage(const CString& path, const ToolkitImage& page, int format, bool append)
{
    format = FormatOfSaveType(format);
    return IsTiffFormat(format) ? WriteFile(path, &page, 1, format, append) : ImageNotSupported;
}

} // namespace vx
