#include "Score/StaffNames.h"

#include "MIDI/MidiInstrument.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Staff.h"

namespace vx {

CString GetNameForLists(CStaff& staff)
{
    const CString shown = staff.GetName();
    if (!shown.ToQString().trimmed().isEmpty())
        return shown;
    return staff.IsPercussion() ? staff.GetVoiceInstrument(0).GetName()
                                : GetInstrumentName(staff.GetVoiceProgram(0), GeneralMidiNames);
}

} // namespace vx
