#include "ImageEditor/ImageSettings.h"

#include "Framework/IO/SettingTable.h"

namespace vx {

namespace {

using namespace app_setting;

constexpr SettingDefault ImageSettings[] = {
    {ImageSizeUnit, 0},
    {ImageTool, 1},
    {ImagePenWidth, 1},
    {ImagePenColour, 0u},
    {ImageSelectionMode, 0xCC0020u},
    {ScanOptions, 0x196u},
    {ScanResolution, 300},
    {ScanBrightness, -25},
    {SelectScannerFirst, true},
    {ScanBitsPerPixel, 8},
    {ScannerId, ""},
    {ScannerName, ""},
    {ScannerDescription, ""},
};

} // namespace

void DeclareImageSettings(IPropertiesOwner& program) { DeclareSettings(program, ImageSettings, true); }

} // namespace vx
