/*
 * Shows a name, a level meter and a bypass switch in a child window of the host's, over an X
 * connection of its own. Show paints a whole frame into a pixmap and copies it to the window,
 * which avoids flicker. Without a display, Show does nothing and TakeClick returns false.
 */
#include "Editor.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <cstring>

namespace sample_instrument {

namespace {

constexpr XRectangle Panel = {0, 0, Editor::Width, Editor::Height};
constexpr XRectangle Meter = {20, 48, 280, 12};
constexpr XRectangle Switch = {20, 78, 84, 24};

constexpr unsigned long PanelColour = 0x20262E;
constexpr unsigned long DarkColour = 0x3A4450;
constexpr unsigned long LitColour = 0x3C9A5F;
constexpr unsigned long BypassColour = 0xB8552F;
constexpr unsigned long TextColour = 0xF0F0F0;

// Right and bottom edges lie outside: the switch takes x from 20 to 103 and y from 78 to 101.
bool Contains(const XRectangle& rect, int x, int y)
{
    return x >= rect.x && x < rect.x + rect.width && y >= rect.y && y < rect.y + rect.height;
}

} // namespace

Editor::Editor(uintptr_t parentWindow) : display(XOpenDisplay(nullptr), XCloseDisplay)
{
    Display* server = display.get();
    if (server == nullptr)
        return;
    window = XCreateSimpleWindow(server, parentWindow, 0, 0, Width, Height, 0, 0, PanelColour);
    XWindowAttributes attributes;
    XGetWindowAttributes(server, window, &attributes);
    // The depth has to equal the window's, or XCopyArea would fail with BadMatch.
    picture = XCreatePixmap(server, window, Width, Height, attributes.depth);
    XSelectInput(server, window, ButtonPressMask);
    XMapWindow(server, window);
}

bool Editor::TakeClick()
{
    bool clicked = false;
    // XPending is asked before each read because XNextEvent blocks on an empty queue.
    for (XEvent event; display != nullptr && XPending(display.get()) > 0;) {
        XNextEvent(display.get(), &event);
        if (event.type == ButtonPress && event.xbutton.button == Button1)
            clicked = clicked != Contains(Switch, event.xbutton.x, event.xbutton.y);
    }
    return clicked;
}

// The host calls this many times a second, so a window that was covered needs no painting of its own.
void Editor::Show(const char* name, float level, bool bypassed)
{
    Display* server = display.get();
    if (server == nullptr)
        return;
    const GC pen = XCreateGC(server, picture, 0, nullptr);
    const auto fill = [&](XRectangle rect, unsigned long colour, float share = 1) {
        XSetForeground(server, pen, colour);
        XFillRectangle(server, picture, pen, rect.x, rect.y, static_cast<unsigned>(rect.width * share), rect.height);
    };
    const auto write = [&](int x, int y, const char* text) {
        XSetForeground(server, pen, TextColour);
        XDrawString(server, picture, pen, x, y, text, static_cast<int>(std::strlen(text)));
    };

    fill(Panel, PanelColour);
    write(Meter.x, Meter.y - 16, name);
    fill(Meter, DarkColour);
    // Drawn over the dark bar: level 0.5 lights 140 of 280 pixels, and levels above 1 stop at full
    // width.
    fill(Meter, LitColour, std::min(level, 1.0f));
    fill(Switch, bypassed ? BypassColour : DarkColour);
    write(Switch.x + 24, Switch.y + 16, "Bypass");
    XCopyArea(server, picture, window, pen, 0, 0, Width, Height, 0, 0);
    XFreeGC(server, pen);
    // Sends the buffered requests now; otherwise the frame could wait in Xlib's buffer until a
    // later call.
    XFlush(server);
}

} // namespace sample_instrument
