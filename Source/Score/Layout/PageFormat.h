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
    int32_t templateSlot = NoTemplate; ///< of the page setup that holds it, see DocumentPageSetup

    /// Documents before version 518 have shorter margins; the file of page presets always had long ones.
    void Read(CEnfInStream& stream, bool ofDocument);
    void Write(CEnfOutStream& stream) const;
};

/// The same sheet, in whatever slot.
bool operator==(const PageFormat& a, const PageFormat& b);
inline bool operator!=(const PageFormat& a, const PageFormat& b) { return !(a == b); }

} // namespace vx
