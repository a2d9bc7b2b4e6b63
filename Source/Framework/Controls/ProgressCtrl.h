#pragma once

#include "Framework/Windows/Wnd.h"

class QProgressBar;

namespace vx {

/// Wraps the QProgressBar of a CProgressDlg. A form of your own needs no more than the widget.
class CProgressCtrl : public CWnd
{
    VX_CREATABLE_CLASS(CProgressCtrl, CWnd)

public:
    CProgressCtrl();

    QProgressBar* GetProgressBar() const; ///< null without a widget

    void SetRange(int lower, int upper); ///< (0, 0): busy, nobody knows how long
    void SetPosition(int position);      ///< outside the range: stays
};

} // namespace vx
