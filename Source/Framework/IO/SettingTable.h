#pragma once

#include <cstddef>
#include <cstdint>
#include <variant>

namespace vx {

class IPropertiesOwner;

/// One row of a table of settings. The type of the default is the type of the setting: write colours and other words
/// of bits as unsigned numbers.
struct SettingDefault
{
    uint32_t id;
    std::variant<bool, int32_t, uint32_t, double, const char*> value;
};

void DeclareSetting(IPropertiesOwner& owner, const SettingDefault& setting, bool fromProfile);

template <size_t Count>
void DeclareSettings(IPropertiesOwner& owner, const SettingDefault (&table)[Count], bool fromProfile)
{
    for (const SettingDefault& setting : table)
        DeclareSetting(owner, setting, fromProfile);
}

} // namespace vx
