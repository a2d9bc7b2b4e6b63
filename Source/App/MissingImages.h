#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CProgressInterface;
class CScore;

// A score knows its scanned pages by the paths that their files had when it was saved. These functions give new paths
// to the pages whose files have gone, and return whether none is missing any more.

/// Looks in the document's folder: for a file of the old name, then for a picture that is named like the document.
bool FindImagesBesideDocument(CScore& score, const CString& documentPath);

/// Looks everywhere below a folder for files of the old name, with any extension.
bool SearchImagesBelow(CScore& score, const CString& folder, CProgressInterface& progress);

} // namespace vx
