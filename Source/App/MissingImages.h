#pragma once

#include "Framework/Core/String.h"

#include <functional>

namespace vx {

class CProgressInterface;
class CScore;

/// Asks whether a PDF file may be made into a picture file beside it, so that its pages can be shown. On any thread.
using PdfQuestion = std::function<bool(const CString& pdf)>;

// A score knows its scanned pages by the paths that their files had when it was saved. These functions give new paths
// to the pages whose files have gone, and return whether none is missing any more.

/// Whether some of the missing pages are better than none. A single "page 1.tif" may be that of another piece.
enum class FoundPages
{
    AllOrNone,
    Some
};

/// Looks in the document's folder: for a file of the old name, then for a picture that is named like the document.
/// Opening a score must not write into other folders, so a PDF file elsewhere is of no use.
bool FindImagesBesideDocument(CScore& score, const CString& documentPath, FoundPages wanted,
                              const PdfQuestion& mayConvert);

/// Looks everywhere below a folder for files of the old name, with any extension. Of several it takes the one that has
/// most of the other missing pages beside it.
bool SearchImagesBelow(CScore& score, const CString& folder, CProgressInterface& progress,
                       const PdfQuestion& mayConvert);

} // namespace vx
