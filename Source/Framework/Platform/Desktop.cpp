#include "Framework/Platform/Desktop.h"

#include "Framework/Platform/Log.h"

#include <QDesktopServices>
#include <QUrl>

namespace vx {

bool OpenExternalUrl(const CString& path)
{
    const QUrl url = QUrl::fromLocalFile(path.ToQString());
    if (QDesktopServices::openUrl(url))
        return true;
    VX_LOG(Warning) << "Failed to open url " << url.toString().toStdString();
    return false;
}

} // namespace vx
