// scorecheck IN OUT...: opens a file with the program's own code and writes it as others, each by its extension and
// without a window. SCORECHECK_DPI sets the resolution of pictures and PDF files. It is a tool for developers.

#include "Formats.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Platform/MachineMemory.h"
#include "Resources/ResourceTables.h"
#include "Score/ScoreDocument.h"

#include <QApplication>
#include <QFileInfo>

#include <cstdio>

using namespace vx;

namespace {

using Conversion = void (*)(CScoreDocument&, const QString&);

// direction picks the member of Format to look at, so one search serves both opening and writing.
// The first row wins that has the extension and a function for this direction.
Conversion FindConversion(const QString& path, Conversion Format::*direction)
{
    // Just the part after the last dot counts, in small letters as in the table: "Song.old.MID" is
    // looked up as "mid".
    const QString extension = QFileInfo(path).suffix().toLower();
    QStringList known;
    for (const Format& format : GetFormats()) {
        // Left out before its extensions join the list, so the message of the Refusal names what
        // works in this direction alone.
        if (format.*direction == nullptr)
            continue;
        const QStringList extensions = QString::fromLatin1(format.extensions).split(u' ');
        if (extensions.contains(extension))
            return format.*direction;
        known += extensions;
    }
    throw Refusal((direction == &Format::open ? QStringLiteral("no format to open; there are ")
                                              : QStringLiteral("no format to write; there are ")) +
                  known.join(QStringLiteral(", ")));
}

bool Convert(CScoreDocument& document, const QString& path, Conversion Format::*direction)
{
    CString message;
    try {
        FindConversion(path, direction)(document, path);
        return true;
    }
    catch (const std::exception& failure) {
        message = failure.what();
    }
    catch (CException* failure) {
        // Thrown as a pointer, so the handler for std::exception cannot catch it. The text has to
        // be taken before the object is given up.
        failure->ErrorText(message);
        failure->Discard();
    }
    std::fprintf(stderr, "%s: %s\n", qUtf8Printable(path), static_cast<const char*>(message));
    return false;
}

} // namespace

int main(int argc, char** argv)
{
    PrepareHeap();
    // Qt reads this while QApplication is built, so it has to be set before that.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    RememberMainThread();
    InitResources();

    const QStringList arguments = QApplication::arguments();
    if (arguments.size() < 3) {
        std::fputs("usage: scorecheck IN OUT...\n", stderr);
        return 1;
    }
    CScoreDocument document;
    if (!Convert(document, arguments[1], &Format::open))
        return 1;
    // All outputs come from the one document, in the order given. The first failure ends the run,
    // and files written before it stay.
    for (const QString& path : arguments.mid(2)) {
        if (!Convert(document, path, &Format::write))
            return 1;
    }
    return 0;
}
