/*
 * Passes texts and pictures to and from Qt's clipboard. The Take functions ask the Query functions
 * first, so an empty optional means that there is no such content, not that a text is empty. The
 * open flag is only bookkeeping: the functions that read or change the content work without it.
 */
#include "Framework/Platform/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

#include <utility>

namespace vx {

static bool isOpen = false;

static const QMimeData* GetContent() { return QGuiApplication::clipboard()->mimeData(); }

// The exchange gives the old value: the first call finds false and returns true, later ones find
// true and return false.
bool ClipboardOpenState() { return !std::exchange(isOpen, true); }

bool ClipboardIsOpen() { return isOpen; }

bool ClipboardQueryText()
{
    const QMimeData* const content = GetContent();
    return content != nullptr && content->hasText();
}

bool ClipboardQueryImage()
{
    const QMimeData* const content = GetContent();
    return content != nullptr && content->hasImage();
}

std::optional<QString> ClipboardTakeText()
{
    return ClipboardQueryText() ? std::optional(QGuiApplication::clipboard()->text()) : std::nullopt;
}

std::optional<QPixmap> ClipboardTakePixmap()
{
    return ClipboardQueryImage() ? std::optional(QGuiApplication::clipboard()->pixmap()) : std::nullopt;
}

bool ClipboardPutText(const QString& text)
{
    // An empty text that is not null is still put there.
    if (text.isNull())
        return false;
    QGuiApplication::clipboard()->setText(text);
    return true;
}

bool ClipboardPutPixmap(const QPixmap& pixmap)
{
    QGuiApplication::clipboard()->setPixmap(pixmap);
    return true;
}

bool ClipboardClear()
{
    QGuiApplication::clipboard()->clear();
    return true;
}

} // namespace vx
