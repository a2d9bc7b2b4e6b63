/*
 * Reads and writes the user's percussion maps as one file and holds them by name in between. Load
 * replaces everything in memory with what the file gives. Save loads first, changes one map,
 * writes them all and loads again, so that memory matches the file afterwards. A bad key or a
 * nameless map marks the file as damaged but leaves the rest usable; only a bad header refuses the
 * whole.
 */
#include "UI/Dialogs/Staves/DrumSetTemplates.h"

#include "Framework/Core/StringTable.h"

namespace vx {

namespace {

/// Other bytes could be white space, which would shift the rest of the map.
int DrumKeyOrNone(int key) { return key >= DrumSetTemplates::FirstKey && key <= DrumSetTemplates::LastKey ? key : 0; }

} // namespace

void DrumSetTemplates::Load()
{
    constexpr uint32_t DefaultName = 50069;
    maps.clear();
    const std::optional<QByteArray> text = file.Read();
    if (text && ReadDrumSetTemplates(TemplateReader(*text)))
        return;
    if (text)
        file.MarkDamaged();
    // Reached without a file or with a bad header. A good header with no maps after it leaves the
    // list empty instead.
    maps[StringTableText(DefaultName)] = DrumSetMap();
}

bool DrumSetTemplates::ReadDrumSetTemplates(TemplateReader reader)
{
    // The first number may have any value, but the two counts must match, or keys would land in
    // the wrong set or position.
    const bool hasVersion = reader.ReadNumber().has_value();
    if (!hasVersion || reader.ReadNumber() != DrumSetMap::SetCount || reader.ReadNumber() != DrumSetMap::PositionCount)
        return false;
    while (const std::optional<CString> name = reader.ReadName()) {
        const DrumSetMap map = ReadMap(reader);
        if (name->IsEmpty())
            file.MarkDamaged();
        else
            maps[*name] = map;
    }
    return true;
}

/// Where the file ends too early, the usual keys stay.
DrumSetMap DrumSetTemplates::ReadMap(TemplateReader& reader)
{
    DrumSetMap map;
    for (int set = 1; set <= DrumSetMap::SetCount; ++set) {
        for (int32_t position = DrumSetMap::FirstPosition; position <= DrumSetMap::LastPosition; ++position) {
            const std::optional<uint8_t> key = reader.ReadByte();
            // A zero byte passes, because DrumKeyOrNone(0) is 0 as well: it is a position without
            // a sound. A byte of 90 marks the file and becomes 0.
            if (!key || DrumKeyOrNone(*key) != *key)
                file.MarkDamaged();
            if (key)
                map.SetKey(set, position, DrumKeyOrNone(*key));
        }
    }
    return map;
}

bool DrumSetTemplates::WriteDrumSetTemplates()
{
    QByteArray text =
        "0\n" + QByteArray::number(DrumSetMap::SetCount) + '\n' + QByteArray::number(DrumSetMap::PositionCount);
    for (const auto& [name, map] : maps) {
        text += '\n' + TemplateFile::TokenOf(name);
        for (int set = 1; set <= DrumSetMap::SetCount; ++set) {
            // Keys from 35 to 81 are the characters from # to Q, so each fits in the single byte
            // after its space.
            for (int32_t position = DrumSetMap::FirstPosition; position <= DrumSetMap::LastPosition; ++position)
                text.append(' ').append(char(DrumKeyOrNone(map.KeyForPosition(set, position))));
        }
    }
    return file.Write(text);
}

bool DrumSetTemplates::Save(const CString& name, const DrumSetMap& map)
{
    Load();
    maps[TemplateFile::AsReadBack(name)] = map;
    const bool saved = WriteDrumSetTemplates();
    Load();
    return saved;
}

CString DrumSetTemplates::FindNameOf(const DrumSetMap& map) const
{
    for (const auto& [name, stored] : maps) {
        if (stored == map)
            return name;
    }
    return {};
}

} // namespace vx
