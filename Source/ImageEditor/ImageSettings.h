#pragma once

#include <cstdint>

namespace vx {

class IPropertiesOwner;

/// The program's settings for editing and scanning pages; all are in its main map.
namespace app_setting {

constexpr uint32_t ImageSizeUnit = 193; ///< In the information dialog: 0 pixels, 1 inches, 2 millimetres.
constexpr uint32_t ImageTool = 194;
constexpr uint32_t ImagePenWidth = 195;
constexpr uint32_t ImagePenColour = 197;
constexpr uint32_t ImageSelectionMode = 196;

// Scanning
constexpr uint32_t ScanOptions = 208;
constexpr uint32_t UseScannersOwnDialog = 0x8; ///< A bit of the options.
constexpr uint32_t ScanResolution = 209;
constexpr uint32_t ScanBrightness = 210;
constexpr uint32_t SelectScannerFirst = 215;
constexpr uint32_t ScanBitsPerPixel = 216;
constexpr uint32_t ScannerId = 8344;
constexpr uint32_t ScannerName = 8389;
constexpr uint32_t ScannerDescription = 8390;

} // namespace app_setting

/// Adds them to the map that was created last.
void DeclareImageSettings(IPropertiesOwner& program);

} // namespace vx
