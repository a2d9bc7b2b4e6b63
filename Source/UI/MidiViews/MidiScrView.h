#pragma once

#include "Framework/Document/ScrView.h"
#include "UI/MidiViews/MidiView.h"

namespace vx {

/// A MIDI view that scrolls.
class CMidiScrView : public CScrView, public CMidiView
{
    VX_CREATABLE_CLASS(CMidiScrView, CScrView)

public:
    static void RegisterCommands();
};

} // namespace vx
