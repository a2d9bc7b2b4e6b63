#include "Resources/ResourceTables.h"

#include <QDir>
#include <QFont>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QPointer>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterFiles()
{
    Q_INIT_RESOURCE(fonts);
    Q_INIT_RESOURCE(pictures);
}

namespace vx {

namespace {

/// Pages must break alike on every machine: these fonts have the measures of the two that scores ask for.
void RegisterFonts()
{
    QFontDatabase::addApplicationFont(QStringLiteral(":/fonts/Brevicor12.ttf"));
    const QDir folder(QStringLiteral(":/fonts"));
    for (const QString& file : folder.entryList({QStringLiteral("Liberation*")}))
        QFontDatabase::addApplicationFont(folder.filePath(file));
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
