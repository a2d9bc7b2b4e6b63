#pragma once

#include <cstdint>

namespace vx {

class IPropertiesOwner;

/// The settings that every document carries in its file, as far as code asks for them by name.
namespace setting {

constexpr uint32_t FirstBarNumber = 8242;
constexpr uint32_t TextStyles = 8292;              ///< opens their dialog
constexpr uint32_t MeasureNumbersWhenShown = 8299; ///< how they look when they are switched on again
constexpr uint32_t PlayMetre = 8321;               ///< how long bars play; see PlayMetreAsWritten

} // namespace setting

constexpr int32_t PlayMetreAsWritten = 1; ///< each bar as long as what is in it

/// Declares them all, with the defaults of new documents.
void DeclareDocumentSettings(IPropertiesOwner& document);

} // namespace vx
