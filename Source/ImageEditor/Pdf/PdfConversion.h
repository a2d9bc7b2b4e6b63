#pragma once

#include "Framework/Core/String.h"
#include "ImageEditor/Pdf/ConverterFault.h"

#include <vector>

namespace vx {

class CProgressInterface;

// PDF files are read by a program of its own, pdf2img64, which lies beside ours: a file that makes it crash or hang
// costs the user no work.

/// The path with ".tif" in place of its extension: where the pages of a PDF file go.
CString WithTiffExtension(const CString& path);

/// False for a file that the user has changed since, or made with another program.
bool IsWrittenByConverter(const CString& tiffPath);

/// Makes a TIFF file of grey pages at 350 dpi, behind a progress dialog; asks first when the file is there already. The
/// path changes when that file stays and the pages go to another one: the user may want it, or a score may show it.
/// Returns whether there is now a file to use, which goes with the program's end unless it was there before or is
/// needed (ConvertedPages.h). The user has been told of a failure. GUI thread only.
bool ConvertPdfToTiff(const CString& pdfPath, CString& tiffPath);

/// The same without a window, on any thread. After a failure or Cancel no new file is left, and an old one is as it
/// was. Damaged pages are reported to onRowsLost, as those of the PDF file.
bool RunPdfConverter(const CString& pdfPath, const CString& tiffPath, CProgressInterface& progress,
                     ConverterFault* fault = nullptr);

struct ConverterProgress
{
    int page = 0;
    int count = 1;
};

/// What the last line of progress in the converter's output says.
ConverterProgress ParseConverterProgress(const QString& output);

/// Counted from 0.
std::vector<int> ParseDamagedPages(const QString& output);

} // namespace vx
