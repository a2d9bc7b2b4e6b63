/*
 * Fills maps of settings and lays out their dialog by means of a small cursor: target is the map
 * being filled, lastItem the setting that controls attach to, currentRow and beginsRow the place
 * of the next control. A map has to be created first, then come declarations, pages and groups,
 * with controls following their setting. A declaration without a map, or a control that lacks the
 * setting it needs, is ignored. The typed getters and setters go through two helpers that also
 * cope with an absent map. Operations on both maps take the page map first, which fixes the order
 * of their lists in a document.
 */
#include "Framework/IO/PropertiesOwner.h"

#include "Framework/Core/StringTable.h"

namespace vx {

namespace {

template <class T>
T Get(const std::unique_ptr<PropertyMap>& map, uint32_t id, PropertyType type, T missing, T withoutMap)
{
    // T has to be the C++ type that the map stores for this PropertyType, because the map takes
    // the value out with std::get. For GetInt, an id declared as Bool gives -1, while an owner
    // without a map gives 0.
    return map == nullptr ? withoutMap : map->Get<T>(id, type).value_or(missing);
}

void Set(const std::unique_ptr<PropertyMap>& map, uint32_t id, PropertyType type, PropertyValue value)
{
    // Without a map the value is dropped silently; a map that lacks the setting logs a warning.
    if (map != nullptr)
        map->Set(id, type, std::move(value));
}

} // namespace

// Declaring

void IPropertiesOwner::CreateMainMap(bool persists)
{
    mainMap = std::make_unique<PropertyMap>(persists);
    target = mainMap.get();
    // The setting described last may have belonged to the map just destroyed, so the pointer must
    // not outlive it.
    lastItem = nullptr;
}

void IPropertiesOwner::CreatePageMap(bool persists)
{
    pageMap = std::make_unique<PropertyMap>(persists);
    target = pageMap.get();
    lastItem = nullptr;
}

void IPropertiesOwner::Declare(uint32_t id, PropertyType type, bool load, PropertyValue defaultValue,
                               bool emptyMeansDefault)
{
    if (target == nullptr)
        return;
    auto item = std::make_unique<CPropertyItem>(id, type, std::move(defaultValue));
    // Only the value is loaded. The working copy still holds the default until an Exchange without
    // commit brings the value over.
    if (load)
        item->LoadFromProfile(false);
    // The flag has to be tested first: std::get throws for a value that is not a text, and only
    // DeclareString passes the flag on.
    if (emptyMeansDefault && std::get<CString>(item->value).IsEmpty())
        item->value = item->defaultValue;
    // For an id declared twice, Add returns the earlier setting, so the controls that follow
    // belong to that one and not to the dropped duplicate.
    lastItem = &target->Add(std::move(item));
    NewRow();
}

void IPropertiesOwner::DeclareBool(uint32_t id, bool load, bool defaultValue)
{
    Declare(id, PropertyType::Bool, load, defaultValue);
}

void IPropertiesOwner::DeclareInt(uint32_t id, bool load, int32_t defaultValue)
{
    Declare(id, PropertyType::Int, load, defaultValue);
}

void IPropertiesOwner::DeclareDword(uint32_t id, bool load, uint32_t defaultValue)
{
    Declare(id, PropertyType::Dword, load, defaultValue);
}

void IPropertiesOwner::DeclareDouble(uint32_t id, bool load, double defaultValue)
{
    Declare(id, PropertyType::Double, load, defaultValue);
}

void IPropertiesOwner::DeclareString(uint32_t id, bool load, const CString& defaultValue, bool emptyMeansDefault)
{
    Declare(id, PropertyType::String, load, defaultValue, emptyMeansDefault);
}

void IPropertiesOwner::DeclareBinary(uint32_t id, bool load, const std::vector<uint8_t>& defaultValue)
{
    Declare(id, PropertyType::Binary, load, defaultValue);
}

void IPropertiesOwner::DeclareCommand(uint32_t id, uint32_t command)
{
    // Commands are never loaded: the default is the command id itself and has to stay the value.
    Declare(id, PropertyType::Command, false, command);
}

// The dialog

void IPropertiesOwner::SetDialogTitle(const CString& title)
{
    // The title is kept in the page map, so it has to be set after CreatePageMap and is lost when
    // that map is replaced.
    if (pageMap != nullptr)
        pageMap->dialogTitle = title;
}

void IPropertiesOwner::AddPage(uint32_t titleId)
{
    // From here on declarations go to the page map too, even if the main map was created last.
    // Without a page map target becomes null, and declarations are ignored until a map is created.
    target = pageMap.get();
    if (target != nullptr)
        target->pages.push_back({titleId, {}});
}

void IPropertiesOwner::AddGroup(uint32_t titleId) { AddGroupWithTitle(StringTableText(titleId)); }

void IPropertiesOwner::AddGroupWithTitle(const CString& title)
{
    if (target == nullptr || target->pages.empty())
        return;
    target->pages.back().groups.push_back({title, {}});
    NewRow();
}

void IPropertiesOwner::DescribeSetting(uint32_t id)
{
    // For an unknown id this becomes null, and controls that need a setting are then skipped until
    // the next successful declaration or description.
    lastItem = target != nullptr ? target->Find(id) : nullptr;
    NewRow();
}

PropertyGroup* IPropertiesOwner::GetCurrentGroup()
{
    if (target == nullptr || target->pages.empty())
        return nullptr;
    // A page without groups gets an untitled one. AddGroupWithTitle also begins a new row, so a
    // currentRow left over from an earlier group is not used as an index into the empty one.
    if (target->pages.back().groups.empty())
        AddGroupWithTitle({});
    return &target->pages.back().groups.back();
}

void IPropertiesOwner::NewRow() { beginsRow = true; }

void IPropertiesOwner::ContinueRow(int row)
{
    const PropertyGroup* group = GetCurrentGroup();
    // The cast keeps the comparison signed; otherwise -1 would turn into a huge index and be
    // rejected. A row that does not exist leaves the cursor as it was.
    if (group == nullptr || row >= static_cast<int>(group->rows.size()) || group->rows.empty())
        return;
    // Any negative row means the last one: with three rows, -1 gives index 2.
    currentRow = row < 0 ? group->rows.size() - 1 : row;
    beginsRow = false;
}

void IPropertiesOwner::AddControl(PropertyControl control)
{
    PropertyGroup* group = GetCurrentGroup();
    // Texts and lines stand for themselves; every other kind shows or changes a setting.
    const bool needsItem = control.kind != PropertyControl::Kind::Static && control.kind != PropertyControl::Kind::Line;
    if (group == nullptr || (needsItem && control.item == nullptr))
        return;
    // A row is created only when a control arrives, so several NewRow calls in succession leave no
    // empty rows. With two rows present, currentRow becomes 2 and the new row is the third.
    if (beginsRow) {
        currentRow = group->rows.size();
        group->rows.emplace_back();
        beginsRow = false;
    }
    group->rows[currentRow].push_back(std::move(control));
}

void IPropertiesOwner::AddStatic(uint32_t captionId) { AddStaticWithText(StringTableText(captionId)); }

void IPropertiesOwner::AddStaticWithText(const CString& caption)
{
    AddControl({PropertyControl::Kind::Static, nullptr, {caption}});
}

void IPropertiesOwner::AddButton(uint32_t captionId)
{
    AddControl({PropertyControl::Kind::Button, lastItem, {StringTableText(captionId)}});
}

void IPropertiesOwner::AddCheckBox(uint32_t captionId) { AddCheckBoxWithText(StringTableText(captionId)); }

void IPropertiesOwner::AddCheckBoxWithText(const CString& caption)
{
    AddControl({PropertyControl::Kind::CheckBox, lastItem, {caption}});
}

void IPropertiesOwner::AddRadioButton(uint32_t captionId, int32_t value)
{
    // Declaring has already begun a row, which does no harm before the first button; the later
    // buttons of the same setting need this call. A control added afterwards joins the button's
    // row unless NewRow comes between.
    NewRow();
    AddControl({PropertyControl::Kind::RadioButton, lastItem, {StringTableText(captionId)}, 0, 0, value});
}

void IPropertiesOwner::AddEdit(double minimum, double maximum)
{
    AddControl({PropertyControl::Kind::Edit, lastItem, {}, minimum, maximum});
}

void IPropertiesOwner::AddComboBox(const std::vector<uint32_t>& entryIds)
{
    std::vector<CString> entries;
    for (const uint32_t id : entryIds)
        entries.push_back(StringTableText(id));
    AddComboBoxWithTexts(entries);
}

void IPropertiesOwner::AddComboBoxWithTexts(const std::vector<CString>& entries)
{
    AddControl({PropertyControl::Kind::ComboBox, lastItem, entries});
}

void IPropertiesOwner::AddSlider(int32_t minimum, int32_t maximum, const CString& valueFormat)
{
    // The format travels in the text list, where other controls keep their caption or entries.
    AddControl({PropertyControl::Kind::Slider, lastItem, {valueFormat}, double(minimum), double(maximum)});
}

void IPropertiesOwner::AddColorPatch() { AddControl({PropertyControl::Kind::ColorPatch, lastItem}); }

void IPropertiesOwner::AddLine(int32_t length) { AddControl({PropertyControl::Kind::Line, nullptr, {}, 0, 0, length}); }

// The main map

bool IPropertiesOwner::GetBool(uint32_t id) const { return Get(mainMap, id, PropertyType::Bool, false, false); }
int32_t IPropertiesOwner::GetInt(uint32_t id) const { return Get(mainMap, id, PropertyType::Int, -1, 0); }
uint32_t IPropertiesOwner::GetDword(uint32_t id) const { return Get(mainMap, id, PropertyType::Dword, 0u, 0u); }

CString IPropertiesOwner::GetString(uint32_t id) const
{
    return Get(mainMap, id, PropertyType::String, CString("error"), CString());
}

std::vector<uint8_t> IPropertiesOwner::GetBinary(uint32_t id) const
{
    // The braces take no part in deducing T, which comes from the first vector alone.
    return Get(mainMap, id, PropertyType::Binary, std::vector<uint8_t>(), {});
}

void IPropertiesOwner::SetBool(uint32_t id, bool value) { Set(mainMap, id, PropertyType::Bool, value); }
void IPropertiesOwner::SetInt(uint32_t id, int32_t value) { Set(mainMap, id, PropertyType::Int, value); }
void IPropertiesOwner::SetDword(uint32_t id, uint32_t value) { Set(mainMap, id, PropertyType::Dword, value); }
void IPropertiesOwner::SetString(uint32_t id, const CString& value) { Set(mainMap, id, PropertyType::String, value); }

void IPropertiesOwner::SetBinary(uint32_t id, const std::vector<uint8_t>& value)
{
    Set(mainMap, id, PropertyType::Binary, value);
}

// The page map

bool IPropertiesOwner::GetPageBool(uint32_t id) const { return Get(pageMap, id, PropertyType::Bool, false, false); }
int32_t IPropertiesOwner::GetPageInt(uint32_t id) const { return Get(pageMap, id, PropertyType::Int, -1, 0); }
uint32_t IPropertiesOwner::GetPageDword(uint32_t id) const { return Get(pageMap, id, PropertyType::Dword, 0u, 0u); }
double IPropertiesOwner::GetPageDouble(uint32_t id) const { return Get(pageMap, id, PropertyType::Double, -1.0, 0.0); }

CString IPropertiesOwner::GetPageString(uint32_t id) const
{
    return Get(pageMap, id, PropertyType::String, CString("error"), CString());
}

void IPropertiesOwner::SetPageBool(uint32_t id, bool value) { Set(pageMap, id, PropertyType::Bool, value); }
void IPropertiesOwner::SetPageInt(uint32_t id, int32_t value) { Set(pageMap, id, PropertyType::Int, value); }
void IPropertiesOwner::SetPageDword(uint32_t id, uint32_t value) { Set(pageMap, id, PropertyType::Dword, value); }

// All settings of both maps

void IPropertiesOwner::RestoreDefaults()
{
    for (PropertyMap* map : {pageMap.get(), mainMap.get()}) {
        if (map != nullptr) {
            // The defaults reach the working copies first and are then committed, so edits still
            // pending there are lost. Nothing is saved here: the profile keeps its entries until
            // something writes them.
            map->ResetAll();
            map->ExchangeAll(true);
        }
    }
}

void IPropertiesOwner::ReloadFromProfile()
{
    for (PropertyMap* map : {pageMap.get(), mainMap.get()}) {
        if (map != nullptr) {
            // Going through the working copies leaves both copies equal; loading straight into the
            // values would leave the old working copies behind.
            map->LoadAll(true);
            map->ExchangeAll(true);
        }
    }
}

void IPropertiesOwner::WriteProperties(CEnfOutStream& stream) const
{
    // Each map writes a list with its own end mark, and an absent map writes nothing at all.
    // ReadProperties must therefore run on an owner with the same maps, in this same order, or a
    // list would be read into the wrong map.
    for (const PropertyMap* map : {pageMap.get(), mainMap.get()}) {
        if (map != nullptr)
            map->WriteList(stream);
    }
}

void IPropertiesOwner::ReadProperties(CEnfInStream& stream)
{
    for (PropertyMap* map : {pageMap.get(), mainMap.get()}) {
        if (map != nullptr)
            map->ReadList(stream);
    }
}

} // namespace vx
