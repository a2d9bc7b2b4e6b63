/*
 * Puts a check for an open session before the calls to the platform's clipboard. Clearing, getting
 * and setting fail without one; the query for a format and the two functions for whole texts open
 * it themselves.
 */
#include "Framework/WinApi/ClipboardSession.h"

#include "Framework/Platform/Clipboard.h"

namespace vx {

bool OpenClipboardSession() { return ClipboardIsOpen() || ClipboardOpenState(); }

bool ClipboardHasFormat(ClipboardFormat format)
{
    // Any format other than Text is looked up as an image.
    return OpenClipboardSession() && (format == ClipboardFormat::Text ? ClipboardQueryText() : ClipboardQueryImage());
}

bool ClearClipboard() { return ClipboardIsOpen() && ClipboardClear(); }

bool GetClipboardBlock(CString& text)
{
    const std::optional<QString> taken = ClipboardIsOpen() ? ClipboardTakeText() : std::nullopt;
    // On failure the caller's text keeps its value.
    if (taken)
        text = *taken;
    return taken.has_value();
}

bool GetClipboardBlock(QPixmap& image)
{
    const std::optional<QPixmap> taken = ClipboardIsOpen() ? ClipboardTakePixmap() : std::nullopt;
    if (taken)
        image = *taken;
    return taken.has_value();
}

bool SetClipboardBlock(const CString& text) { return ClipboardIsOpen() && ClipboardPutText(text.ToQString()); }

bool SetClipboardBlock(const QPixmap& image) { return ClipboardIsOpen() && ClipboardPutPixmap(image); }

CString ClipboardText()
{
    CString text;
    if (OpenClipboardSession())
        GetClipboardBlock(text);
    return text;
}

bool CopyTextToClipboard(const CString& text)
{
    // Each step needs the one before. If the last fails, the old contents are already cleared.
    return OpenClipboardSession() && ClearClipboard() && SetClipboardBlock(text);
}

} // namespace vx
