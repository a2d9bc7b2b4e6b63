#pragma once

#include "ImageEditor/Scanning/SaneDevice.h"
#include "ImageEditor/Scanning/ScannerDeviceManager.h"
#include "ImageEditor/Scanning/ScannerDeviceManagerPimplSane.h"

#include <QDir>
#include <QFile>

#include <dlfcn.h>
#include <link.h>

/// For tests in which a thread of SANE's is cancelled or fails in the middle of a page: the thread sanitiser, which
/// does not see SANE's own work, may end the program then.
#ifdef __SANITIZE_THREAD__
#define SKIP_WHERE_THREADS_ARE_WATCHED() GTEST_SKIP() << "The thread sanitiser may end the program here."
#else
#define SKIP_WHERE_THREADS_ARE_WATCHED() static_cast<void>(0)
#endif

namespace vx {

/// While it lives, the program scans with the real SANE library and these of its drivers: "pnm" reads a file, "test"
/// draws patterns and fails as it is told.
class VirtualScanners
{
public:
    explicit VirtualScanners(const char* drivers = "test\npnm\n")
    {
        // Always the same folder: SANE asks for it only once in a process.
        const QDir folder(QDir::tempPath());
        QFile list(folder.filePath(QStringLiteral("dll.conf")));
        list.open(QIODevice::WriteOnly);
        list.write(drivers);
        list.close();
        qputenv("SANE_CONFIG_DIR", folder.path().toLocal8Bit());

        CScannerDeviceManager::Instance().WaitPendingTask();
        auto started = std::make_unique<Service>();
        service = started.get();
        CScannerDeviceManager::Instance().SetImplementation(std::move(started));
    }
    ~VirtualScanners()
    {
        KeepDriversLoaded();
        CScannerDeviceManager::Instance().WaitPendingTask();
    }

    CScannerDeviceManagerPimpl& GetService() const { return *service; }
    SaneDevice& GetDevice() const { return *service->device; } ///< The one that is connected.

private:
    struct Service : CScannerDeviceManagerPimplSane
    {
        using CScannerDeviceManagerPimplSane::device;
    };

    /// They lose a buffer now and then. The leak checker can only tell that it is theirs while they are loaded.
    static void KeepDriversLoaded()
    {
        std::vector<std::string> paths;
        dl_iterate_phdr(
            [](dl_phdr_info* library, size_t, void* found) {
                static_cast<std::vector<std::string>*>(found)->emplace_back(library->dlpi_name);
                return 0;
            },
            &paths);
        for (const std::string& path : paths)
            if (path.find("libsane-") != std::string::npos)
                dlopen(path.c_str(), RTLD_LAZY);
    }

    Service* service;
};

} // namespace vx
