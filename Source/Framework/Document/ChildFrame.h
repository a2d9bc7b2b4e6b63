#pragma once

#include "Framework/Document/MDIChildWnd.h"

namespace vx {

/// A document window that adds a text of its own to the document's title.
class CChildFrame : public CMDIChildWnd
{
    VX_CREATABLE_CLASS(CChildFrame, CMDIChildWnd)

public:
    CString titleSuffix;

protected:
    CString GetWindowTitle() override { return CMDIChildWnd::GetWindowTitle() + titleSuffix; }
};

} // namespace vx
