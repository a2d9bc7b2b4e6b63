#include "App/Startup.h"

#include "Framework/Core/StringTable.h"
#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "Framework/Platform/MachineMemory.h"
#include "Framework/WinApi/Files.h"
#include "MIDI/NativeSounds/FluidSynthLibrary.h"
#include "Resources/ResourceTables.h"

#include <QCoreApplication>
#include <QFile>
#include <QRegularExpression>
#include <QTextCodec>

namespace vx {

namespace {

constexpr TextId SampleFolderName = 63539;
constexpr const char* SampleFiles[] = {"Chorale.tif", "Fandango.tif", "Gluck.tif", "Guitar.tif", "Folio.tif"};

} // namespace

void PrepareProcess(int argc, char** argv)
{
    PrepareHeap();
    // The codecs for Japanese texts of old files: without ICU, Qt has its own, and they ask this for their table.
    qputenv("UNICODEMAP_JP", "open-19970715-ms");
    QTextCodec::setCodecForLocale(QTextCodec::codecForName("UTF-8")); // of file names, whatever the locale says
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QCoreApplication::setOrganizationName(QLatin1String(OrganisationName));
    QCoreApplication::setApplicationName(QLatin1String(ProgramName));
    CreateFolderPath(AppDataFilePath());
    SetUpLogging(argc, argv);
    PrepareFluidSynthLibrary();
}

void SetUpLogging(int argc, char** argv)
{
    const QRegularExpression logSwitch(QStringLiteral("^--?log-file(?:=(.*))?$"));
    for (int index = 1; index < argc; ++index) {
        const QRegularExpressionMatch match = logSwitch.match(QString::fromUtf8(argv[index]));
        if (!match.hasMatch())
            continue;
        const CString path = match.captured(1).isEmpty() ? AppDataFilePath("Vexmora.log") : CString(match.captured(1));
        QFile::resize(path.ToQString(), 0);
        SetLogFile(path.ToStdString());
    }
}

void CopySampleFiles()
{
    const CString folder = StandardFolderFilePath(StringTableText(SampleFolderName), StandardFolder::Documents);
    CreateFolderPath(folder);
    for (const char* name : SampleFiles) {
        // Qt replaces no file, and leaves none that is incomplete. An installed file may be read-only; its copy is not.
        QFile copy((folder + "/" + name).ToQString());
        if (QFile::copy((AppFolderFilePath("Samples/") + name).ToQString(), copy.fileName()))
            copy.setPermissions(copy.permissions() | QFile::WriteOwner);
    }
}

} // namespace vx
