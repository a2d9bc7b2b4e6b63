#pragma once

#include <QPixmap>
#include <QString>

#include <optional>

/// The system's clipboard, of which the program uses texts and pictures. Only for the GUI thread.
namespace vx {

/// Opens the program's session with the clipboard, which lasts until the program ends. False when it is open already.
bool ClipboardOpenState();
bool ClipboardIsOpen();

// What the clipboard holds now, whoever put it there
bool ClipboardQueryText();
bool ClipboardQueryImage();
std::optional<QString> ClipboardTakeText();
std::optional<QPixmap> ClipboardTakePixmap();

bool ClipboardPutText(const QString& text); ///< false for a null text
bool ClipboardPutPixmap(const QPixmap& pixmap);
bool ClipboardClear();

} // namespace vx
