#pragma once

#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// A sheet of paper: its size and its margins, in 1/360 mm.
struct PageFormat
{
    enum Paper : int32_t
    {
        Letter,
        A4,
        Legal,
        Custom,
        NoPaper
    };
    enum Orientation : int32_t
    {
        Portrait,
        Landscape,
        NoOrientation
    };
    static constexpr int32_t NoTemplate = 5;

    int32_t width = 77724;
    int32_t height = 100584;
    int32_t topMargin = 4572;
    int32_t bottomMargin = 4572;
    int32_t leftMargin = 4572;
    int32_t rightMargin = 4572;

    // Added to the margins when pages are centred on other paper
    int32_t topAdjust = 0;
    int32_t bottomAdjust = 0;
    int32_t leftAdjust = 0;
    int32_t rightAdjust = 0;

    int32_t paperKind = NoPaper;
    int32_t orientation = NoOrientation;
    CString name;
    int32_t templateSlot = NoTemplate; ///< The DocumentPageSetup::Template that it serves as.

    // Sizes
    int32_t GetContentWidth() const { return width - leftMargin - rightMargin; }
    void ResetToDefaultSize();                             ///< Keeps the name and the adjustments.
    void SetPaper(int32_t paperKind, int32_t orientation); ///< Given an orientation, it also sets the sheet's size.
    void SetSizeFromPixels(int width, int height, int dpi);
    void SetWidthCentered(int32_t newWidth); ///< The content keeps its width and moves to the middle.
    void SetHeightCentered(int32_t newHeight);
    void ApplyMarginAdjustments();
    void Scale(int percent);

    /// The built-in formats: 12 for each orientation, 4 for each paper (A4, Letter, Legal): with room for a header,
    /// centred, left, right.
    static constexpr int PresetCount = 24;
    /// Returns the index of the paper's first format.
    static int GetPresetIndex(int32_t paperKind, int32_t orientation);
    void SetPreset(int index);

    // For the user
    CString Describe() const;     ///< "Default Centered (A4, Portrait)"
    CString DescribeSize() const; ///< "8.5 x 11.0 in. (Letter, Portrait)"

    /// Documents before version 518 have shorter margins; the file of page presets always had long ones.
    void Read(CEnfInStream& stream, bool ofDocument);
    void Write(CEnfOutStream& stream) const;
    /// Reads the page description of files before version 512. Returns its resolution; one of 0 fails the stream.
    int ReadLegacy(CEnfInStream& stream);
};

/// Compares all but the template slot.
bool operator==(const PageFormat& a, const PageFormat& b);
inline bool operator!=(const PageFormat& a, const PageFormat& b) { return !(a == b); }

} // namespace vx
