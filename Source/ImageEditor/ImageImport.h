#pragma once

#include "ImageEditor/ToolkitImage.h"

namespace vx {

// What readers do to a page, so that it looks as it does in other programs.

/// Lays an image with an alpha channel over white paper and makes it opaque. Many programs fill a channel that they do
/// not use with zeros: such an image keeps its colours.
void LayOverWhite(ToolkitImage& image, bool isPremultiplied = false);

/// How the stored rows become the page: first rows and columns change places, then the result is mirrored.
struct Reorientation
{
    bool transpose = false;
    bool mirrorAcross = false;
    bool mirrorDown = false;
};

/// For bilevel images and those with whole bytes for a pixel. Empty when there is no memory.
ToolkitImage Reorient(const ToolkitImage& stored, Reorientation how);

/// Stretches a bilevel or grey page whose two resolutions differ, such as a fax, to the finer one. Returns an
/// ImageResult; a failure leaves the page as it was.
int StretchToSquarePixels(ToolkitImage& page);

/// Enlarges a grey page. Between its pixels the grey changes evenly, so that an edge keeps its place when the page
/// becomes black and white. Returns an ImageResult; a failure leaves the page as it was.
int EnlargeGrey(ToolkitImage& page, double factor);

} // namespace vx
