#pragma once

#include <QKeyEvent>

namespace vx {

/// Keeps decimals out of a field for whole numbers. Where only their point were refused, 84.5 would become 845.
class DecimalFilter
{
public:
    /// For each key in the field, whether it is a point, or a figure behind one.
    bool Refuses(const QKeyEvent& key)
    {
        const QString typed = key.text();
        const bool isFigure = !typed.isEmpty() && typed[0].isDigit();
        if (!isFigure && !typed.isEmpty())
            isBehindPoint = typed == QLatin1String(".") || typed == QLatin1String(",");
        return isBehindPoint && !typed.isEmpty();
    }
    void Restart() { isBehindPoint = false; } ///< When the user comes to the field, or places the caret.

private:
    bool isBehindPoint = false;
};

} // namespace vx
