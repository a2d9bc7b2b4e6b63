/*
 * Registers the shared MIDI view commands for the form view class.
 */
#include "UI/MidiViews/MidiFormView.h"

#include "UI/MidiViews/MidiViewCommands.h"

namespace vx {

void CMidiFormView::RegisterCommands() { RegisterMidiViewCommands<CMidiFormView>(); }

} // namespace vx
