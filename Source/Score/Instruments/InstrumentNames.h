#pragma once

#include "Framework/Core/String.h"
#include "Resources/ResourceTables.h"

namespace vx {

class CComboBox;

/// Whose names programs and drum sounds have. An InstrumentTable names one set of each kind.
enum InstrumentNameSet : int
{
    GeneralMidiNames = 0,
    SoundfontNames = 5,
    OwnInstrumentNames = 6, ///< These are read from the user's file.
    NoDrumNames = 7,
    GeneralMidiDrumNames = 8,
    OwnDrumNames = 12
};

constexpr TextId DrumInstrumentName = 63037; ///< of whoever plays all drums

/// Returns the name of a program or drum sound, 0 to 127. One without a name is " - 41 - ", counted from 1; in the
/// user's own sets it is empty.
CString GetInstrumentName(int number, int nameSet);
CString GetInstrumentNameSetTitle(int nameSet);

/// Call it at the start of the program. Reads the user's file, or takes the names of General MIDI when there is none.
void LoadInstrumentNames();
/// Returns false, and changes nothing, when the file cannot be read. The program remembers its path.
bool LoadInstrumentNamesFile(const CString& path);

/// Lists all numbers, 127 first, by their names or as notes. The data of each item is its number.
void FillInstrumentNameCombo(CComboBox& box, bool useNames, int nameSet);

} // namespace vx
