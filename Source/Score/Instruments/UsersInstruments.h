#pragma once

#include "Score/Instruments/InstrumentTable.h"

/// The list of instruments that the user keeps for all his scores, as text in the program's data folder.
namespace vx {

CString GetUsersInstrumentsFile();

/// The built-in instruments stand in for a file that is missing, and for the rows that a damaged one has lost.
InstrumentTable LoadUsersInstruments();

/// A damaged file is kept under another name. After a failure the old file is as it was, and the user has been told.
bool SaveUsersInstruments(const InstrumentTable& table);

} // namespace vx
