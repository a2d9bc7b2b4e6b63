#pragma once

#include "Framework/Core/String.h"
#include "Framework/GDI/Font.h"

#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// The kinds of settings. The letters stand in documents.
enum class PropertyType : uint8_t
{
    Binary = 'a',
    Bool = 'b',
    Command = 'c', ///< no setting at all, but a button of the settings dialog: its value is a command id
    Double = 'd',
    Dword = '2', ///< colours, for example
    FilePath = 'p',
    Font = 'f',
    Int = 'i',
    String = 's'
};

using PropertyValue = std::variant<bool, int32_t, uint32_t, double, CString, FontDescription, std::vector<uint8_t>>;

/// One setting: its value, and a working copy that the settings dialog edits. It is kept in the settings profile of the
/// program or in a document; a PropertyMap owns it and says which.
class CPropertyItem
{
public:
    CPropertyItem(uint32_t id, PropertyType type, PropertyValue defaultValue);

    const uint32_t id;
    const PropertyType type;
    const PropertyValue defaultValue;
    PropertyValue value;
    PropertyValue workingCopy;

    // Editing
    void Exchange(bool commit); ///< the working copy becomes the value; without commit, the value the working copy
    void ResetWorkingCopy() { workingCopy = defaultValue; }

    // The settings profile. A setting that it does not have gets its default.
    void SaveToProfile() const;
    void LoadFromProfile(bool intoWorkingCopy);

    // Documents. A double is stored in hundredths, of a byte block only that it exists.
    void Write(CEnfOutStream& stream) const;

    /// Reads what a document has for a setting, whatever it is; nothing when it has no value.
    static std::optional<PropertyValue> Read(CEnfInStream& stream);
    /// Takes a value read from a document. Numbers are converted; any other kind leaves the setting as it is.
    void Take(const PropertyValue& stored);
};

} // namespace vx
