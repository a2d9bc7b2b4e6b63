/*
 * Declares one row of a settings table with its owner. std::visit hands the default to the
 * overload for the type it holds, so the type written in the table picks the call: a uint32_t 5
 * goes to DeclareDword, an int32_t 5 to DeclareInt.
 */
#include "Framework/IO/SettingTable.h"

#include "Framework/IO/PropertiesOwner.h"

namespace vx {

void DeclareSetting(IPropertiesOwner& owner, const SettingDefault& setting, bool fromProfile)
{
    struct Declaration
    {
        IPropertiesOwner& owner;
        uint32_t id;
        bool fromProfile;

        void operator()(bool value) const { owner.DeclareBool(id, fromProfile, value); }
        void operator()(int32_t value) const { owner.DeclareInt(id, fromProfile, value); }
        void operator()(uint32_t value) const { owner.DeclareDword(id, fromProfile, value); }
        void operator()(double value) const { owner.DeclareDouble(id, fromProfile, value); }
        void operator()(const char* value) const { owner.DeclareString(id, fromProfile, value); }
    };
    std::visit(Declaration{owner, setting.id, fromProfile}, setting.value);
}

} // namespace vx
