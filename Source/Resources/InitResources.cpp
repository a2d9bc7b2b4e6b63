#include "Resources/ResourceTables.h"

#include <QDir>
#include <QFont>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QPointer>
#include <QResource>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterFiles()
{
    Q_INIT_RESOURCE(fonts);
    Q_INIT_RESOURCE(pictures);
}

namespace vx {

namespace {

/// Without a copy of it: by its path, Qt would make one.
void RegisterFont(const QString& path)
{
    QFontDatabase::addApplicationFontFromData(QResource(path).uncompressedData());
}

/// Pages must break alike on every machine: these fonts have the measures of the two that scores ask for.
void RegisterFonts()
{
    RegisterFont(QStringLiteral(":/fonts/Brevicor12.ttf"));
    const QDir folder(QStringLiteral(":/fonts"));
    for (const QString& file : folder.entryList({QStringLiteral("Liberation*")}))
        RegisterFont(folder.filePath(file));
    QFont::insertSubstitution(QStringLiteral("Times New Roman"), QStringLiteral("Liberation Serif"));
    QFont::insertSubstitution(QStringLiteral("Arial"), QStringLiteral("Liberation Sans"));
}

} // namespace

void InitResources()
{
    RegisterFiles();
    static QPointer<QGuiApplication> hasFonts; // they go with the application
    auto* application = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
    if (application != nullptr && hasFonts != application) {
        RegisterFonts();
        hasFonts = application;
    }
}

} // namespace vx
