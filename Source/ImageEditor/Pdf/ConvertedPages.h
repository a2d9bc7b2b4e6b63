#pragma once

#include "Framework/Core/String.h"

namespace vx {

// The pages of a PDF file lie beside it while programs work with them. The user has not asked for that file: it goes
// when the last of these programs ends, unless he has saved a score that shows its pages, or has changed it or the PDF
// file. A note in his data folder tells all programs of it, and the next start if they are killed. It stays with pages
// that are kept: a later PDF file may have the same name.

void NoteConvertedPages(const CString& pdfPath, const CString& tiffPath);

/// They stay for as long as this program runs, whichever has made them. Any other file is left alone.
void UseConvertedPages(const CString& tiffPath);

/// The PDF file whose pages these are, or that had this name then. Empty for a file that is the user's own.
CString PdfOfConvertedPages(const CString& tiffPath);

/// False also when another file has taken the place of the PDF file since.
bool ArePagesOfPdf(const CString& tiffPath, const CString& pdfPath);

void KeepConvertedPages(const CString& tiffPath); ///< for good
void RemoveConvertedPages();                      ///< those that this program used, and no other uses
void RemoveLeftOverConvertedPages();              ///< those of programs that were killed

} // namespace vx
