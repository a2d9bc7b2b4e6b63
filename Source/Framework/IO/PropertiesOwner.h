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

    // The dialog in which the user edits the page map: its pages, the groups on them, and after each setting the
    // controls for it. A setting without a control is not shown. Captions are texts by their ids; 0 is none.
    void SetDialogTitle(const CString& title);
    void AddPage(uint32_t titleId);
    void AddGroup(uint32_t titleId);
    void AddGroupWithTitle(const CString& title);
    void DescribeSetting(uint32_t id);  ///< the next controls are for this setting, which was declared earlier
    void AddStatic(uint32_t captionId); ///< a text beside the controls
    void AddStaticWithText(const CString& caption);
    void AddButton(uint32_t captionId); ///< opens a dialog for a colour or a font, or runs a command
    void AddCheckBox(uint32_t captionId);
    void AddCheckBoxWithText(const CString& caption);
    void AddRadioButton(uint32_t captionId, int32_t value); ///< each in a row of its own
    void AddEdit(double minimum = 0, double maximum = 0);   ///< the range is for numbers, which get arrows, too
    void AddComboBox(const std::vector<uint32_t>& entryIds);
    void AddComboBoxWithTexts(const std::vector<CString>& entries);
    void AddSlider(int32_t minimum, int32_t maximum, const CString& valueFormat = {}); ///< "%d%%", for instance
    void AddColorPatch();                                                              ///< shows the colour
    void AddLine(int32_t length);                                                      ///< to be measured on the screen

    // Each setting begins a row of controls in its group
    void NewRow();                  ///< the next control begins another one
    void ContinueRow(int row = -1); ///< the next controls go on in this one, counted from 0; -1: the last one

    /// Lets the user edit the settings, and answers as the dialog does. Its button for the defaults takes those of the
    /// declarations or those that the profile has. Without a page to begin with it is the first one.
    int ShowPropertiesDialog(bool defaultsFromProfile, uint32_t firstPage = 0);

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
    void AddControl(PropertyControl control);
    PropertyGroup* GetCurrentGroup();

    PropertyMap* target = nullptr;     ///< where declarations go
    CPropertyItem* lastItem = nullptr; ///< declared last: controls are for it
    size_t currentRow = 0;
    bool beginsRow = true;
};

} // namespace vx
