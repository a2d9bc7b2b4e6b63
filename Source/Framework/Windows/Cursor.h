#pragma once

#include <QCursor>

#include <cstdint>
#include <memory>

class QWidget;

namespace vx {

/// A mouse cursor found by its number: one of the system's, or a picture of the program's own.
/// The loaded ones are kept until ClearCursorCache; whoever gets one never deletes it.
class CCursor
{
public:
    explicit CCursor(const QCursor& cursor) : cursor(cursor) {}

    /// The widget shows it from now on.
    bool Apply(QWidget* widget) const;
    const QCursor& GetQCursor() const { return cursor; }

private:
    QCursor cursor;
};

/// The cursor of a number if it has been loaded, else null.
CCursor* FindCachedCursor(int32_t id);

/// One of the system's cursors (32512 the arrow, ...); null for other numbers.
CCursor* LoadThemeCursor(int32_t id);

/// A cursor from the program's resources; null when there is none or its file is damaged.
CCursor* LoadNamedCursor(int32_t id);

/// The cursor in a ".cur" file, with its hot spot; null when the file is damaged.
std::unique_ptr<CCursor> ReadCursorFile(const QString& path);

/// Forgets all loaded cursors; to be called before the application object goes.
void ClearCursorCache();

} // namespace vx
