#include "Framework/Platform/Desktop.h"

#include "Framework/Platform/Log.h"

#include <QDesktopServices>
#include <QUrl>

namespace vx {

void OpenExternalUrl(const CString& path)
{
    const QUrl url = QUrl::fromLocalFile(path.ToQString());
    if (!QDesktopServices::openUrl(url))
        VX_LOG(Warning) << "Failed to open url " << url.toString().toStdString();
}

} // namespace vx
