#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CComboBox;

/// Whose names programs and drum sounds have. An InstrumentTable names one set of each kind.
enum InstrumentNameSet : int
{
    GeneralMidiNames = 0,
    SoundfontNames = 5,
    OwnInstrumentNames = 6, ///< read from the user's file
    NoDrumNames = 7,
    GeneralMidiDrumNames = 8,
    OwnDrumNames = 12
};

/// The name of a program or of a drum sound, both 0 to 127. One without a name is " - 41 - ", counted from 1; in the
/// user's own sets it is empty.
CString GetInstrumentName(int number, int nameSet);
CString GetInstrumentNameSetTitle(int nameSet);

/// At the start of the program: the user's file, or the names of General MIDI when there is none.
void LoadInstrumentNames();
/// False, and nothing changes, when the file cannot be read. The program remembers its path.
bool LoadInstrumentNamesFile(const CString& path);

/// All numbers, 127 first, with their names or as notes. Each item has its number.
void FillInstrumentNameCombo(CComboBox& box, bool useNames, int nameSet);

} // namespace vx
