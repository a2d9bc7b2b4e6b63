#pragma once

#include <cstdint>

namespace vx {

class IPropertiesOwner;

// How the preferences show the settings: their pages, groups and controls. Call them once for an owner whose settings
// are declared, before its dialog first opens.

void DescribeProgramPages(IPropertiesOwner& program);
void DescribeDocumentPages(IPropertiesOwner& document);

/// The zoom is calibrated by the length of a line on the screen, in page units. This is its length in the other unit.
double ConvertCalibration(double calibration, int32_t oldUnit);

} // namespace vx
