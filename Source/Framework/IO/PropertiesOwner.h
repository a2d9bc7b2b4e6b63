#pragma once

#include "Framework/IO/PropertyMap.h"

namespace vx {

/// What has settings: the application and every document. The main map holds what code reads and writes by id, the page
/// map what the user edits in the settings dialog. Both are declared once, at the start; a declaration enters the map
/// that was created last. The GUI thread changes settings; any thread may read them.
class IPropertiesOwner
{
public:
    virtual ~IPropertiesOwner() = default;

    // Declaring. The maps begin empty; one that was there before goes with its settings. With the load flag a setting
    // begins with what the settings profile has for it. Keep a ProfileBatch while declaring many.
    void CreateMainMap(bool persists);
    void CreatePageMap(bool persists);
    void DeclareBool(uint32_t id, bool load, bool defaultValue);
    void DeclareInt(uint32_t id, bool load, int32_t defaultValue);
    void DeclareDword(uint32_t id, bool load, uint32_t defaultValue);
    void DeclareDouble(uint32_t id, bool load, double defaultValue);
    void DeclareString(uint32_t id, bool load, const CString& defaultValue, bool emptyMeansDefault = false);
    void DeclareBinary(uint32_t id, bool load, const std::vector<uint8_t>& defaultValue);
    void DeclareCommand(uint32_t id, uint32_t command);
    void SetDialogTitle(const CString& title); ///< of the dialog that edits the page map

    // The main map. A setting that is missing or of another type reads as false, 0, -1 for an int, "error" for a text,
    // and is not set. Without the map an int reads as 0 and a text is empty.
    bool GetBool(uint32_t id) const;
    int32_t GetInt(uint32_t id) const;
    uint32_t GetDword(uint32_t id) const;
    CString GetString(uint32_t id) const;
    std::vector<uint8_t> GetBinary(uint32_t id) const;
    void SetBool(uint32_t id, bool value);
    void SetInt(uint32_t id, int32_t value);
    void SetDword(uint32_t id, uint32_t value);
    void SetString(uint32_t id, const CString& value);
    void SetBinary(uint32_t id, const std::vector<uint8_t>& value);

    // The page map: the same; a missing double reads as -1, or as 0 without the map
    bool GetPageBool(uint32_t id) const;
    int32_t GetPageInt(uint32_t id) const;
    uint32_t GetPageDword(uint32_t id) const;
    double GetPageDouble(uint32_t id) const;
    CString GetPageString(uint32_t id) const;
    void SetPageBool(uint32_t id, bool value);
    void SetPageInt(uint32_t id, int32_t value);
    void SetPageDword(uint32_t id, uint32_t value);

    // All settings of both maps
    void RestoreDefaults();
    void ReloadFromProfile();
    void WriteProperties(CEnfOutStream& stream) const;
    void ReadProperties(CEnfInStream& stream);

protected:
    PropertyMap* GetMainMap() const { return mainMap.get(); }
    PropertyMap* GetPageMap() const { return pageMap.get(); }

private:
    void Declare(uint32_t id, PropertyType type, bool load, PropertyValue defaultValue, bool emptyMeansDefault = false);

    std::unique_ptr<PropertyMap> pageMap;
    std::unique_ptr<PropertyMap> mainMap;
    PropertyMap* target = nullptr; ///< where declarations go
};

} // namespace vx
