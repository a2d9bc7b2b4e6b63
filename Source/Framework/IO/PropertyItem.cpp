/*
 * Moves a setting between its value, its working copy, the settings profile and a document. The
 * alternative held by the PropertyValue, not the PropertyType, selects the overload of
 * ProfileWriter, ProfileReader or BodyWriter that std::visit calls. Documents carry a type letter
 * before the body, so Read can decode a setting without knowing its declaration, and Take then
 * fits the result to the declared kind. Writers and readers here come in pairs and have to be
 * changed together.
 */
#include "Framework/IO/PropertyItem.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/Threads/WinApp.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr const char* Section = "Settings";

// The file versions from which on numbers have four bytes and fonts are stored field by field
constexpr uint16_t FirstVersionWithLongNumbers = 528;
constexpr uint16_t FirstVersionWithFontFields = 526;

template <class Integer>
Integer Clamp(double number)
{
    const double lowest = std::numeric_limits<Integer>::min();
    const double highest = std::numeric_limits<Integer>::max();
    // Converting a double outside the target's range is undefined, hence the limits: for uint32_t,
    // -5 becomes 0. NaN would pass through std::clamp unchanged, so it is caught before. Fractions
    // are cut off towards zero.
    return std::isnan(number) ? 0 : static_cast<Integer>(std::clamp(number, lowest, highest));
}

/// Doubles are kept in whole hundredths: 1.239 becomes 123. What a value lacks of a hundredth only because it has no
/// exact binary form is made up for, or 1.15 would lose a hundredth with each save.
int32_t ToHundredths(double value) { return Clamp<int32_t>(value * 100 + std::copysign(1e-6, value)); }

double FromHundredths(int32_t hundredths) { return hundredths / 100.0; }

// The profile keeps numbers, texts and bytes: what follows brings each kind of value there and back.

using Bytes = std::vector<uint8_t>;

Bytes BytesOfFont(const FontDescription& font)
{
    const auto* first = reinterpret_cast<const uint8_t*>(&font);
    return Bytes(first, first + sizeof font);
}

FontDescription FontFromBytes(const Bytes& bytes)
{
    FontDescription font;
    // A longer block is cut to the size of the structure; a shorter one leaves the remaining
    // fields as they were constructed.
    std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof font), reinterpret_cast<uint8_t*>(&font));
    // The bytes may fill the whole name without a terminator, so one is forced into the last
    // place.
    font.faceName[sizeof font.faceName - 1] = '\0';
    return font;
}

struct ProfileWriter
{
    CWinApp& application;
    const CString key;

    void operator()(int32_t number) const { application.WriteProfileInt(Section, key, number); }
    void operator()(bool flag) const { (*this)(int32_t{flag}); }
    // The bits are kept, not the number: 4294967295 is stored as -1, and the cast in ProfileReader
    // turns it back.
    void operator()(uint32_t number) const { (*this)(static_cast<int32_t>(number)); }
    void operator()(double number) const { (*this)(ToHundredths(number)); }
    void operator()(const CString& text) const { application.WriteProfileString(Section, key, text); }
    void operator()(const FontDescription& font) const { (*this)(BytesOfFont(font)); }
    void operator()(const Bytes& bytes) const
    {
        // An empty block removes the entry, so a later load gives the default, as for any entry
        // that the profile lacks.
        if (bytes.empty())
            application.DeleteProfileValue(Section, key);
        else
            application.WriteProfileBinary(Section, key, bytes);
    }
};

/// Called with the default.
struct ProfileReader
{
    const CWinApp& application;
    const CString key;

    int32_t Read(int32_t fallback) const { return application.ReadProfileInt(Section, key, fallback); }

    PropertyValue operator()(int32_t fallback) const { return Read(fallback); }
    PropertyValue operator()(bool fallback) const { return Read(fallback) != 0; }
    PropertyValue operator()(uint32_t fallback) const
    {
        return static_cast<uint32_t>(Read(static_cast<int32_t>(fallback)));
    }
    // The default takes the way through hundredths as well, so without an entry a default of 0.125
    // comes back as 0.12.
    PropertyValue operator()(double fallback) const { return FromHundredths(Read(ToHundredths(fallback))); }
    PropertyValue operator()(const CString& fallback) const
    {
        return application.ReadProfileString(Section, key, fallback);
    }
    PropertyValue operator()(const FontDescription& fallback) const
    {
        Bytes bytes;
        return application.ReadProfileBinary(Section, key, bytes) ? FontFromBytes(bytes) : fallback;
    }
    PropertyValue operator()(const Bytes& fallback) const
    {
        Bytes bytes;
        return application.ReadProfileBinary(Section, key, bytes) ? bytes : fallback;
    }
};

CString ProfileKey(uint32_t id)
{
    CString key;
    // The key is the id in lower-case hexadecimal without a prefix: 255 becomes "ff". Another
    // format would no longer find entries already saved.
    key.Format("%x", id);
    return key;
}

// What stands in a document behind the letter of the kind

struct BodyWriter
{
    CEnfOutStream& stream;

    void operator()(bool flag) const { stream.Write<bool>(flag); }
    void operator()(int32_t number) const { stream.Write<int32_t>(number); }
    void operator()(uint32_t number) const { stream.Write<uint32_t>(number); }
    void operator()(double number) const { stream.Write<int32_t>(ToHundredths(number)); }
    void operator()(const CString& text) const { stream.WriteString(text); }
    void operator()(const FontDescription& font) const
    {
        // Five long numbers, eight single bytes and the name: ReadFont expects exactly this order
        // and these widths.
        for (int32_t number : {font.height, font.width, font.escapement, font.orientation, font.weight})
            stream.Write<int32_t>(number);
        for (uint8_t number : {font.italic, font.underline, font.strikeOut, font.characterSet, font.outPrecision,
                               font.clipPrecision, font.quality, font.pitchAndFamily})
            stream.Write<uint8_t>(number);
        stream.WriteString(font.faceName);
    }
    // The type letter written before is all that a byte block leaves in a document.
    void operator()(const Bytes&) const {}
};

FontDescription ReadFont(CEnfInStream& stream)
{
    // Up to version 525 a font is one block of bytes; from 526 on its fields follow one by one.
    if (stream.GetVersion() < FirstVersionWithFontFields)
        return FontFromBytes(stream.ReadByteVector());
    FontDescription font;
    for (int32_t* number : {&font.height, &font.width, &font.escapement, &font.orientation, &font.weight})
        *number = stream.Read<int32_t>();
    for (uint8_t* number : {&font.italic, &font.underline, &font.strikeOut, &font.characterSet, &font.outPrecision,
                            &font.clipPrecision, &font.quality, &font.pitchAndFamily})
        *number = stream.Read<uint8_t>();
    stream.ReadStringToBuffer(font.faceName, sizeof font.faceName);
    return font;
}

int32_t ReadInt(CEnfInStream& stream)
{
    // Doubles come through here too, so in an old document the byte 150 means 1.5, and such values
    // cannot exceed 255 hundredths. The fields of a font do not: they have four bytes even in
    // versions 526 and 527.
    return stream.GetVersion() < FirstVersionWithLongNumbers ? stream.Read<uint8_t>() : stream.Read<int32_t>();
}

} // namespace

// The parameter has been moved from by the time the copies are made, so they are taken from the
// member. That works because defaultValue is declared before value and workingCopy and is thus
// initialised first.
CPropertyItem::CPropertyItem(uint32_t id, PropertyType type, PropertyValue defaultValue)
    : id(id), type(type), defaultValue(std::move(defaultValue)), value(this->defaultValue),
      workingCopy(this->defaultValue)
{}

void CPropertyItem::Exchange(bool commit)
{
    if (commit)
        value = workingCopy;
    else
        workingCopy = value;
}

void CPropertyItem::SaveToProfile() const
{
    CWinApp* application = GetApplication();
    if (application != nullptr && type != PropertyType::Command)
        std::visit(ProfileWriter{*application, ProfileKey(id)}, value);
}

void CPropertyItem::LoadFromProfile(bool intoWorkingCopy)
{
    if (type == PropertyType::Command)
        return;
    // The reader is visited with the default, so the result holds the same alternative as the
    // default and later std::get calls still fit.
    const CWinApp* application = GetApplication();
    (intoWorkingCopy ? workingCopy : value) =
        application == nullptr ? defaultValue : std::visit(ProfileReader{*application, ProfileKey(id)}, defaultValue);
}

void CPropertyItem::Write(CEnfOutStream& stream) const
{
    if (type == PropertyType::Command)
        return;
    stream.Write<PropertyType>(type);
    std::visit(BodyWriter{stream}, value);
}

std::optional<PropertyValue> CPropertyItem::Read(CEnfInStream& stream)
{
    // Remembered before the letter is consumed, so that the default case can go back to it.
    const size_t start = stream.GetPosition();
    switch (stream.Read<PropertyType>()) {
    case PropertyType::Bool:
        return stream.Read<bool>();
    case PropertyType::Int:
        return ReadInt(stream);
    case PropertyType::Dword:
        return stream.Read<uint32_t>();
    case PropertyType::Double:
        return FromHundredths(ReadInt(stream));
    case PropertyType::String:
    // Paths and texts share one alternative, so either can be taken by a setting of the other
    // type.
    case PropertyType::FilePath:
        return stream.ReadString();
    case PropertyType::Font:
        return ReadFont(stream);
    case PropertyType::Binary:
        // The letter has been consumed and no body follows, so the stream already stands at the
        // next id and the setting keeps its value.
        return std::nullopt;
    default:
        // A command has no body, not even the letter: this was the first byte of what follows.
        stream.SetPosition(start);
        return std::nullopt;
    }
}

void CPropertyItem::Take(const PropertyValue& stored)
{
    if (type == PropertyType::Command)
        return;
    // Compares the kind of value held, not the PropertyType, which a stored value no longer
    // carries.
    if (stored.index() == value.index()) {
        value = stored;
        return;
    }
    const auto convert = [](auto& to, const auto& from) {
        using To = std::decay_t<decltype(to)>;
        using From = std::decay_t<decltype(from)>;
        // std::visit instantiates every pair of alternatives, so pairs without a conversion, such
        // as text to double, have to be discarded at compile time. An int setting turns a stored
        // 2.9 into 2, a dword setting turns -1 into 0, and a bool turns any number but 0 into
        // true. The setting never changes its alternative.
        if constexpr (std::is_arithmetic_v<To> && std::is_arithmetic_v<From>) {
            if constexpr (std::is_integral_v<To> && !std::is_same_v<To, bool>)
                to = Clamp<To>(from);
            else
                to = static_cast<To>(from);
        }
    };
    std::visit(convert, value, stored);
}

} // namespace vx
