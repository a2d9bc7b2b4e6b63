#pragma once

#include "Framework/Document/ChildFrame.h"

namespace vx {

/// The window around a MIDI view.
class CMidiBaseFrame : public CChildFrame
{
    VX_CREATABLE_CLASS(CMidiBaseFrame, CChildFrame)

public:
    int OnCreate(CreateRecord& record) override;
    /// Also tells the user of a MIDI document that it can become a score, or begins that if he has asked for it.
    void InitialUpdate(CDocument* document, bool makeVisible) override;

    static constexpr int TimePane = 3; ///< Of the status bar: the time under the mouse.
};

/// Opens as a band across the top of the main window.
class CMidiKaraokeFrame : public CMidiBaseFrame
{
    VX_CREATABLE_CLASS(CMidiKaraokeFrame, CMidiBaseFrame)

public:
    bool BeforeCreate(CreateRecord& record) override;
};

} // namespace vx
