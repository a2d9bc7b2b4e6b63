// enfcheck FILE [OUT]: loads a score file as the program does, without a window, prints the listing of what would be
// saved, and saves it when OUT is given. tools/enf.py tells what a listing looks like.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <QProcess>
#include <QTemporaryDir>

#include <cstdio>

using namespace vx;

static int Refuse(const char* file, const char* reason)
{
    std::fprintf(stderr, "%s: %s\n", file, reason);
    return 1;
}

static int PrintListing(const char* file)
{
    return QProcess::execute(QStringLiteral("python3"), {QStringLiteral(PROJECT_ROOT "/tools/enf.py"),
                                                         QStringLiteral("list"), QString::fromUtf8(file)});
}

int main(int argc, char** argv)
{
    if (argc < 2 || argc > 3)
        return Refuse("usage", "enfcheck FILE [OUT]");
    const char* file = argv[1];

    CScoreDocument document;
    const auto context = std::make_shared<EnfReadContext>();
    context->document = &document;
    CEnfInStream in(file, context);
    if (!in.LoadFile())
        return Refuse(file, "cannot be read");
    switch (document.GetScore().Load(in)) {
    case ScoreLoadResult::Loaded:
        break;
    case ScoreLoadResult::WrongVersion:
        return Refuse(file, "incorrect file version");
    default:
        return Refuse(file, "corrupted");
    }

    const QTemporaryDir folder;
    const bool isWhole = context->skippedRecords == 0;
    const std::string saved =
        argc == 3 && isWhole ? argv[2] : folder.filePath(QStringLiteral("saved.enf")).toStdString();
    CEnfOutStream out(saved.c_str());
    document.GetScore().Write(out);
    if (!out.SaveFile())
        return Refuse(saved.c_str(), "cannot be written");
    const int printed = PrintListing(saved.c_str());
    return isWhole ? printed : Refuse(file, "has records of unknown kinds, which saving would lose");
}
