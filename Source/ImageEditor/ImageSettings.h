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
constexpr uint32_t OpaqueSelection = 0xCC0020; ///< Its two values.
constexpr uint32_t TransparentSelection = 0x8800C6;
constexpr uint32_t ImageFolder = 268; ///< Where the last image file was saved.

// Scanning
constexpr uint32_t ScanOptions = 208;
constexpr uint32_t ScanResolution = 209;
constexpr uint32_t ScanBrightness = 210;
constexpr uint32_t SelectScannerFirst = 215;
constexpr uint32_t ScanBitsPerPixel = 216;
constexpr uint32_t ScannerId = 8344;
constexpr uint32_t ScannerName = 8389;
constexpr uint32_t ScannerDescription = 8390;

// The bits of ScanOptions
constexpr uint32_t ScanDeskews = 0x2;
constexpr uint32_t ScanPreviewsAutomatically = 0x4;
constexpr uint32_t UseScannersOwnDialog = 0x8;
constexpr uint32_t ScanFindsArea = 0x10;
constexpr uint32_t ScanInverts = 0x20;
constexpr uint32_t ScanFindsResolution = 0x80;
constexpr uint32_t ScanTakesSeveralPages = 0x100;

} // namespace app_setting

/// Adds them to the map that was created last.
void DeclareImageSettings(IPropertiesOwner& program, bool areKept = true);

/// The program's settings. Where there is no program, as in tools, they begin with their defaults and are not kept.
IPropertiesOwner& ImageSettings();

} // namespace vx
