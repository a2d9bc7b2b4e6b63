#pragma once

#include "Framework/Core/String.h"

#include <QString>

#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// One instrument that staves can choose.
struct InstrumentEntry
{
    static constexpr size_t LongestName = 25; ///< In bytes. Longer names are cut when they are stored.
    static constexpr size_t LongestAbbreviation = 11;

    int16_t number = 0; ///< Its index in the table where it was made.
    CString name;
    CString abbreviation;
    int16_t program = 0;       ///< A MIDI program, or for percussion the number of a drum sound.
    int16_t transposition = 0; ///< In semitones from the written to the sounding note.
    uint32_t colour = 0;       ///< 0x00BBGGRR
    bool percussion = false;
};

struct PlayerName
{
    const char* name;
    const char* abbreviation;
};
/// Our instruments have one for each hand of a piano. Returns how their player is called, or null for other names.
const PlayerName* FindPianistOfHand(const CString& instrumentName);

/// Compares all but the index that the entries were made at.
bool operator==(const InstrumentEntry& a, const InstrumentEntry& b);

/// Who plays a staff, by the name that is printed beside it.
struct PrintedPlayer
{
    int instrument = -1;   ///< An index in the table, or -1 for nobody known.
    int transposition = 0; ///< As the name says, which may be another one than the instrument's.
    static constexpr int NoPitch = -1;
    int pitch = NoPitch; ///< The one that the name has, as "Horn in F" does, in semitones above C.

    bool NamesPitch() const { return pitch != NoPitch; }
};

/// What a name says about who plays, in whichever language and order: "2 violin" for "Zweite Geige" and "Violin II".
/// Pitches are left out. Returns nothing for a name without letters.
QString FindKindOfPlayer(const CString& name, bool withNumber);

/// The instruments that a score offers to its staves; a staff names one by its index. A value: scores, dialogs and
/// undoable operations each have their own copy. At most 256 entries.
class InstrumentTable
{
public:
    static constexpr int Capacity = 256;

    std::vector<InstrumentEntry> entries;
    int16_t instrumentNameSet = 0; ///< The InstrumentNameSet that names the programs.
    int16_t drumNameSet = 7;

    int GetCount() const { return static_cast<int>(entries.size()); }
    /// Returns an empty entry when the index is outside the table.
    const InstrumentEntry& GetEntry(int index) const;

    /// Replaces all entries by the program's own instruments, named in the user's language.
    void InitBuiltIn();

    // These return an index, or -1 when there is no such entry or the table is full.
    int AddEntry(); ///< Adds a "Piano".
    int FindOrAdd(const InstrumentEntry& entry);
    int FindByProgramAndName(const CString& name, int program) const;
    int FindByPrintedName(const CString& name) const { return FindPlayer(name).instrument; }
    /// Also knows other usual names, as scores have them: "Violoncello", "Violin 2", "Horn in D", "Violoncelli e
    /// Bassi".
    PrintedPlayer FindPlayer(const CString& name) const;
    bool DifferOnlyInPitch(int one, int other) const; ///< as two clarinets do, or a player with himself
    /// Adds what this table lacks. Returns for each entry of the other table its index here.
    std::vector<int> Merge(const InstrumentTable& other);

    // The user's own table, as text. Percussion marks are not in it, so the entries that it replaces lose theirs.
    bool Parse(const CString& text); ///< Returns false for a damaged text, and takes the entries before the damage.
    CString ToText() const;
    bool LoadFile(const CString& path);
    bool SaveFile(const CString& path) const; ///< Returns false when the file could not be written whole.

    // As a part of documents
    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
