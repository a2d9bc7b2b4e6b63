#pragma once

namespace vx {

class IPropertiesOwner;

// How the preferences show the settings: their pages, groups and controls. Call them once for an owner whose settings
// are declared, before its dialog first opens.

void DescribeProgramPages(IPropertiesOwner& program);
void DescribeDocumentPages(IPropertiesOwner& document);

} // namespace vx
