#pragma once

#include "Framework/Document/FormView.h"
#include "UI/MidiViews/MidiView.h"

namespace vx {

/// A MIDI view that is made of controls.
class CMidiFormView : public CFormView, public CMidiView
{
    VX_CLASS(CMidiFormView, CFormView)

public:
    static void RegisterCommands();
};

} // namespace vx
