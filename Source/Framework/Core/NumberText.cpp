/*
 * Writes 1234.5 with two decimals as 1234,50 under a German default locale.
 */
#include "Framework/Core/NumberText.h"

#include <QLocale>

namespace vx {

CString DecimalText(double value, int decimals)
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(value, 'f', decimals);
}

} // namespace vx
