/*
 * Declares the settings for editing and scanning images with their defaults, and hands out the set
 * that applies: that of the module state, or else one of its own.
 */
#include "ImageEditor/ImageSettings.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/Folders.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/IO/SettingTable.h"

namespace vx {

namespace {

using namespace app_setting;

constexpr SettingDefault Defaults[] = {
    {ImageSizeUnit, 0},
    {ImageTool, 1},
    {ImagePenWidth, 1},
    {ImagePenColour, 0u},
    {ImageSelectionMode, OpaqueSelection},
    {ScanOptions,
     ScanDeskews | ScanPreviewsAutomatically | ScanFindsArea | ScanFindsResolution | ScanTakesSeveralPages},
    {ScanResolution, 300},
    {ScanBrightness, -25},
    {SelectScannerFirst, true},
    {ScanBitsPerPixel, 8},
    {ScannerId, ""},
    {ScannerName, ""},
    {ScannerDescription, ""},
};

struct DefaultSettings : IPropertiesOwner
{
    DefaultSettings()
    {
        // The map must exist before the settings are declared, because they go into the map
        // created last.
        CreateMainMap(false);
        DeclareImageSettings(*this, false);
    }
};

} // namespace

void DeclareImageSettings(IPropertiesOwner& program, bool areKept)
{
    DeclareSettings(program, Defaults, areKept);
    program.DeclareString(ImageFolder, areKept, StandardFolderFilePath({}, StandardFolder::Documents));
}

IPropertiesOwner& ImageSettings()
{
    if (IPropertiesOwner* settings = GetModuleState().settings)
        return *settings;
    // Built on the first call that needs it and shared by later ones, so changed values last until
    // the process ends.
    static DefaultSettings defaults;
    return defaults;
}

} // namespace vx
