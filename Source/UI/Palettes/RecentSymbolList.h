#pragma once

#include "Resources/ResourceTables.h"

#include <vector>

namespace vx {

/// What the user holds: a tool, a symbol, and what goes with that. A command is 0 where none is selected.
struct PaletteSnapshot
{
    uint32_t toolBits = 0;
    CommandId command = 0;
    CommandId beamCommand = 0;
    CommandId dotCommand = 0;
    CommandId graceCommand = 0;
};

/// The symbols that were chosen last, the newest first, each of them once. It is never empty.
class RecentSymbolList
{
public:
    static constexpr size_t Capacity = 6;

    RecentSymbolList(); ///< Begins with some symbols that have no button of their own.

    const std::vector<PaletteSnapshot>& GetEntries() const { return entries; }
    PaletteSnapshot& GetNewest() { return entries.front(); }
    void Add(const PaletteSnapshot& entry); ///< Ignores one without a symbol.

    // As the profile keeps it, without the tools. Bytes that hold no symbol give the list that a new one has.
    std::vector<uint8_t> Encode() const;
    static RecentSymbolList Decode(const std::vector<uint8_t>& bytes);

private:
    std::vector<PaletteSnapshot> entries;
};

} // namespace vx
