#include "UI/Palettes/RecentSymbolList.h"

#include "UI/Palettes/PaletteCommands.h"

#include <algorithm>

namespace vx {

namespace {

constexpr CommandId FirstSymbols[] = {commands::PaletteMetronomeMark,    commands::PaletteSlur,
                                      commands::PaletteAcciaccatura,     commands::PaletteAppoggiatura,
                                      commands::PaletteCrescendoHairpin, commands::PaletteDecrescendoHairpin};
constexpr size_t BytesPerEntry = 8;

} // namespace

RecentSymbolList::RecentSymbolList()
{
    for (const CommandId command : FirstSymbols)
        entries.push_back({0, command});
}

void RecentSymbolList::Add(const PaletteSnapshot& entry)
{
    if (entry.command == 0)
        return;
    entries.erase(std::remove_if(entries.begin(), entries.end(),
                                 [&](const PaletteSnapshot& other) { return other.command == entry.command; }),
                  entries.end());
    entries.insert(entries.begin(), entry);
    entries.resize(std::min(entries.size(), Capacity));
}

std::vector<uint8_t> RecentSymbolList::Encode() const
{
    std::vector<uint8_t> bytes;
    for (const PaletteSnapshot& entry : entries)
        for (const CommandId command : {entry.command, entry.beamCommand, entry.dotCommand, entry.graceCommand})
            bytes.insert(bytes.end(), {uint8_t(command), uint8_t(command >> 8)});
    return bytes;
}

RecentSymbolList RecentSymbolList::Decode(const std::vector<uint8_t>& bytes)
{
    if (bytes.size() % BytesPerEntry != 0)
        return {};
    const auto read = [&](size_t offset, CommandRange allowed) {
        const auto command = CommandId(bytes[offset] | bytes[offset + 1] << 8);
        return allowed.Contains(command) ? command : 0;
    };
    RecentSymbolList list;
    list.entries.clear();
    for (size_t at = 0; at < bytes.size(); at += BytesPerEntry)
        list.Add({0, read(at, symbols::All), read(at + 2, symbols::Beams), read(at + 4, symbols::Dots),
                  read(at + 6, symbols::Graces)});
    std::reverse(list.entries.begin(), list.entries.end());
    return list.entries.empty() ? RecentSymbolList() : list;
}

} // namespace vx
