/*
 * Reads and writes numbers and rectangles in the application's settings profile, with section, key
 * and default taken from one string table text. Each call splits that text into a temporary Entry
 * and passes its fields to the application object.
 */
#include "Framework/IO/ProfileEntries.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Threads/WinApp.h"

#include <array>
#include <cstdlib>
#include <cstring>

namespace vx {

namespace {

using StoredRect = std::array<int16_t, 4>;

struct Entry
{
    explicit Entry(TextId id)
    {
        const CString description = StringTableText(id);
        ExtractField(section, description, 0, '\n');
        ExtractField(key, description, 1, '\n');
        ExtractField(defaultValue, description, 2, '\n');
    }

    CString section, key, defaultValue;
};

} // namespace

int ReadProfileIntById(TextId id)
{
    const Entry entry(id);
    return GetApplication()->ReadProfileInt(entry.section, entry.key, std::atoi(entry.defaultValue));
}

bool WriteProfileIntById(TextId id, int value)
{
    const Entry entry(id);
    return GetApplication()->WriteProfileInt(entry.section, entry.key, value);
}

bool ReadProfileRectById(TextId id, CRect& rect)
{
    const Entry entry(id);
    std::vector<uint8_t> bytes;
    StoredRect sides;
    // A block longer than the four 16-bit sides is accepted and its tail ignored; a shorter one
    // counts as no rectangle.
    if (!GetApplication()->ReadProfileBinary(entry.section, entry.key, bytes) || bytes.size() < sizeof sides)
        return false;
    std::memcpy(sides.data(), bytes.data(), sizeof sides);
    rect = {sides[0], sides[1], sides[2], sides[3]};
    return true;
}

bool WriteProfileRectById(TextId id, const CRect& rect)
{
    const Entry entry(id);
    // Each side is narrowed to 16 bits, so it has to lie between -32768 and 32767: 1920 is kept,
    // but 40000 would be read back as -25536.
    const StoredRect sides{int16_t(rect.left), int16_t(rect.top), int16_t(rect.right), int16_t(rect.bottom)};
    const auto* bytes = reinterpret_cast<const uint8_t*>(sides.data());
    return GetApplication()->WriteProfileBinary(entry.section, entry.key, {bytes, bytes + sizeof sides});
}

} // namespace vx
