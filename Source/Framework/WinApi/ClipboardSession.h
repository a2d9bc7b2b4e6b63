#pragma once

#include "Framework/Core/String.h"

#include <cstdint>

class QPixmap;

namespace vx {

// The system's clipboard, for a text or a picture, as outside code may call it. The program itself calls
// Platform/Clipboard.h, on which this stands. Only on the GUI thread. A session must be open to change or take what it
// holds; it then stays open. All answer false when there is nothing to do.

enum class ClipboardFormat : uint32_t
{
    Text = 1,
    Image = 8
};

bool OpenClipboardSession();
bool ClipboardHasFormat(ClipboardFormat format); ///< opens the session itself
bool ClearClipboard();

bool GetClipboardBlock(CString& text);
bool GetClipboardBlock(QPixmap& image);
bool SetClipboardBlock(const CString& text);
bool SetClipboardBlock(const QPixmap& image);

// All of it at once
CString ClipboardText(); ///< empty when it holds no text
bool CopyTextToClipboard(const CString& text);

} // namespace vx
