#pragma once

#include "Framework/Core/String.h"

#include <vector>

namespace vx {

/// A page of an image file that is to be recognised.
struct CRecogItem
{
    CString Label() const; ///< for the user: "song.tif, p. 2"

    CString path;
    int pageNumber = 1; ///< counted from 1
};

/// The pages that become one part of the score, in their order.
struct RecogPart
{
    CString name;
    std::vector<CRecogItem> pages;
};

/// What the user wants recognised.
struct CRecogList
{
    /// All pages of a file, as one part that is named after it; no part when the file cannot be read.
    static CRecogList OfFile(const CString& path);
    int CountItems() const; ///< its pages

    std::vector<RecogPart> parts;
};

} // namespace vx
