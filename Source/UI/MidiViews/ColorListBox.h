#pragma once

#include "Framework/Controls/ListBox.h"
#include "Framework/GDI/ColorRef.h"

namespace vx {

/// A list of names, each with a patch of its colour.
class CColorListBox : public CListBox
{
    VX_CLASS(CColorListBox, CListBox)

public:
    int AddColor(ColorRef colour, const CString& name); ///< Returns the new row.
};

} // namespace vx
