#pragma once

#include "Framework/Windows/Wnd.h"

#include "Framework/GuiTest.h"

/// A test with a window full of controls.
class FormTest : public GuiTest
{
protected:
    FormTest() { form.AttachWidget(&window); }

    /// Puts a widget into the window and makes it a control.
    template <class Widget>
    Widget& Add(int id)
    {
        auto* widget = new Widget(&window);
        vx::AssignControlId(widget, id);
        return *widget;
    }

    QWidget window;
    vx::CWnd form;
};
