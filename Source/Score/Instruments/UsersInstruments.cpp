/*
 * Loads and saves the user's instruments in one file of the application's data folder.
 */
#include "Score/Instruments/UsersInstruments.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/IO/DamagedFile.h"
#include "Framework/IO/Folders.h"
#include "Framework/WinApi/MessageBox.h"

#include <QObject>

namespace vx {

CString GetUsersInstrumentsFile() { return AppDataFilePath("instemp.def"); }

InstrumentTable LoadUsersInstruments()
{
    InstrumentTable table;
    table.InitBuiltIn();
    // The result is ignored on purpose: without a file the built-in instruments remain, and a
    // damaged one replaces only those before the damage.
    table.LoadFile(GetUsersInstrumentsFile());
    return table;
}

bool SaveUsersInstruments(const InstrumentTable& table)
{
    const CString path = GetUsersInstrumentsFile();
    const auto write = [&] { return table.SaveFile(path); };
    // Tries the file in a temporary table. A missing file also counts as not whole and goes
    // through ReplaceDamagedFile.
    const bool isOldFileWhole = InstrumentTable().LoadFile(path);
    if (isOldFileWhole ? write() : ReplaceDamagedFile(path.ToQString(), write))
        return true;
    MessageBoxText(CString(QObject::tr("The instruments could not be saved in %1.").arg(path.ToQString())),
                   box::Warning);
    return false;
}

} // namespace vx
