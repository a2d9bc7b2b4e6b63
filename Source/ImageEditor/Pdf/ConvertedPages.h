#pragma once

#include "Framework/Core/String.h"

namespace vx {

// The pages of a PDF file lie beside it while the program works with them. The user has not asked for that file: it
// goes when the program ends, unless he has saved a score that shows its pages, or has changed it.

void NoteConvertedPages(const CString& pdfPath, const CString& tiffPath);

/// The PDF file whose pages these are. Empty for a file that is the user's own, or has become so.
CString PdfOfConvertedPages(const CString& tiffPath);

void KeepConvertedPages(const CString& tiffPath);
void RemoveConvertedPages();

} // namespace vx
