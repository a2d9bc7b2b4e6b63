// How long large scores take to load and save.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <benchmark/benchmark.h>

#include <QProcess>
#include <QTemporaryDir>

using namespace vx;

namespace {

/// A score file composed by a script, loaded as often as it takes.
class ComposedFile
{
public:
    explicit ComposedFile(const QStringList& size)
    {
        const QString script = QStringLiteral(PROJECT_ROOT "/tools/enf_orchestra.py");
        if (QProcess::execute(QStringLiteral("python3"), QStringList{script, GetPath()} + size) != 0)
            qFatal("The score could not be composed.");
    }

    QString GetPath() const { return folder.filePath(QStringLiteral("large.enf")); }

    void Load(CScoreDocument& document) const
    {
        auto context = std::make_shared<EnfReadContext>();
        context->document = &document;
        CEnfInStream stream(GetPath().toUtf8().constData(), context);
        if (!stream.LoadFile() || document.GetScore().Load(stream) != ScoreLoadResult::Loaded)
            qFatal("The score could not be loaded.");
    }

private:
    QTemporaryDir folder;
};

void LoadBars(benchmark::State& state)
{
    const ComposedFile file(
        {QStringLiteral("--staves=%1").arg(state.range(0)), QStringLiteral("--bars=%1").arg(state.range(1))});
    for (auto _ : state) {
        auto document = std::make_unique<CScoreDocument>();
        file.Load(*document);
        state.PauseTiming();
        document.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(LoadBars)->ArgNames({"staves", "bars"})->Args({20, 160})->Args({1, 3000})->Unit(benchmark::Millisecond);

void SaveOrchestra(benchmark::State& state)
{
    const ComposedFile file({});
    CScoreDocument document;
    file.Load(document);
    for (auto _ : state) {
        CEnfOutStream stream(file.GetPath().toUtf8().constData());
        document.GetScore().Write(stream);
        if (!stream.SaveFile())
            state.SkipWithError("not saved");
    }
}
BENCHMARK(SaveOrchestra)->Unit(benchmark::Millisecond);

} // namespace
