#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// One instrument that staves can choose.
struct InstrumentEntry
{
    static constexpr size_t LongestName = 25; ///< bytes; longer names are cut when they are stored
    static constexpr size_t LongestAbbreviation = 11;

    int16_t number = 0; ///< its place in the table where it was made
    CString name;
    CString abbreviation;
    int16_t program = 0;       ///< of MIDI; for percussion the number of a drum sound
    int16_t transposition = 0; ///< semitones from the written to the sounding note
    uint32_t colour = 0;       ///< 0x00BBGGRR
    bool percussion = false;
};

/// The same instrument, wherever it stands.
bool operator==(const InstrumentEntry& a, const InstrumentEntry& b);

/// The instruments that a score offers to its staves; a staff names one by its index. A value: scores, dialogs and
/// undoable operations each have their own copy. At most 256 entries.
class InstrumentTable
{
public:
    static constexpr int Capacity = 256;

    std::vector<InstrumentEntry> entries;
    int16_t instrumentNameSet = 0; ///< whose names the programs have, see GetInstrumentName
    int16_t drumNameSet = 7;

    int GetCount() const { return static_cast<int>(entries.size()); }
    /// The entry of a staff; an empty one when the index is outside the table.
    const InstrumentEntry& GetEntry(int index) const;

    /// The program's own instruments, in the user's language, in place of all that was here.
    void InitBuiltIn();
    /// The same, but what was marked as percussion stays so.
    void ResetToBuiltIn();

    // Entries; the index, or -1 when there is none or the table is full.
    int AddEntry(); ///< "Piano"
    int FindOrAdd(const InstrumentEntry& entry);
    int FindByProgramAndName(const CString& name, int program) const;
    /// Adds what this table lacks. For each entry of the other table, its index here.
    std::vector<int> Merge(const InstrumentTable& other);

    // The user's own table, as text. Percussion marks are not in it.
    bool Parse(const CString& text); ///< false when it is damaged: what stood before the damage is taken
    CString ToText() const;
    bool LoadFile(const CString& path);
    bool SaveFile(const CString& path) const; ///< false when it could not be written whole

    // As a part of documents
    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
