#pragma once

#include "Framework/IO/PropertyItem.h"
#include "Framework/IO/PropertyPage.h"

#include <map>
#include <memory>
#include <mutex>
#include <shared_mutex>

namespace vx {

/// Settings by their ids. Owns them. The GUI thread changes them; any thread may Get.
class PropertyMap
{
public:
    /// A map that persists stores each change in the settings profile of the program.
    explicit PropertyMap(bool persists) : persists(persists) {}

    CString dialogTitle;
    std::vector<PropertyPage> pages; ///< how the settings are shown; see IPropertiesOwner

    /// Takes a new setting; an earlier one with the same id stays and the new one is dropped. The setting in the map.
    CPropertyItem& Add(std::unique_ptr<CPropertyItem> item);
    CPropertyItem* Find(uint32_t id) const; ///< null when there is none

    /// The value, when there is a setting of just this type.
    template <class T>
    std::optional<T> Get(uint32_t id, PropertyType type) const
    {
        const std::shared_lock<std::shared_mutex> lock(mutex);
        const CPropertyItem* item = Find(id);
        if (item != nullptr && item->type == type)
            return std::get<T>(item->value);
        TellOfMissing(id);
        return {};
    }

    /// Does nothing when there is no setting of just this type.
    void Set(uint32_t id, PropertyType type, PropertyValue value);

    // All settings at once
    void SaveAll() const;               ///< to the profile, if the map persists
    void LoadAll(bool intoWorkingCopy); ///< from the profile, whether or not the map persists
    void ResetAll();                    ///< the working copies to the defaults
    void ExchangeAll(bool commit);      ///< see CPropertyItem::Exchange

    /// The list of all settings in a document: for each its id and its body, then the id 0.
    void WriteList(CEnfOutStream& stream) const;
    /// Takes what the list has for the settings of this map, and passes over the rest.
    void ReadList(CEnfInStream& stream);

private:
    static void TellOfMissing(uint32_t id);

    const bool persists;
    std::map<uint32_t, std::unique_ptr<CPropertyItem>> items;
    mutable std::shared_mutex mutex; ///< guards the values
};

} // namespace vx
