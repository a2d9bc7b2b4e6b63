#include "Framework/Platform/Desktop.h"

#include "Framework/Platform/Log.h"

#include <QDesktopServices>
#include <QElapsedTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

namespace vx {

/// Qt starts the same program, but never tells that it has found nothing.
void OpenExternalFile(const CString& path, const std::function<void()>& onFailure)
{
    constexpr int LongestSearch = 60000; // milliseconds; later it is the user who has closed the file
    const QUrl url = QUrl::fromLocalFile(path.ToQString());
    const auto fail = [url, onFailure] {
        VX_LOG(Warning) << "Failed to open url " << url.toString().toStdString();
        onFailure();
    };
    const QString opener = QStandardPaths::findExecutable(QStringLiteral("xdg-open"));
    if (opener.isEmpty()) {
        if (!QDesktopServices::openUrl(url))
            fail();
        return;
    }
    // It may run as long as the file is shown, also after the end of this program. So nobody owns it.
    auto* process = new QProcess;
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    process->setStandardInputFile(QProcess::nullDevice());
    QElapsedTimer timer;
    timer.start();
    QObject::connect(process, qOverload<int, QProcess::ExitStatus>(&QProcess::finished), process,
                     [process, timer, fail](int code, QProcess::ExitStatus) {
                         process->deleteLater();
                         if (code != 0 && timer.elapsed() < LongestSearch)
                             fail();
                     });
    process->start(opener, {url.toString(QUrl::FullyEncoded)});
}

} // namespace vx
