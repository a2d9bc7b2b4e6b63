/*
 * Registers the commands that MIDI views share for the scrolling class.
 */
#include "UI/MidiViews/MidiScrView.h"

#include "UI/MidiViews/MidiViewCommands.h"

namespace vx {

void CMidiScrView::RegisterCommands() { RegisterMidiViewCommands<CMidiScrView>(); }

} // namespace vx
