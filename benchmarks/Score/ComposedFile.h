/*
 * Runs a Python script once to compose a score of the wanted size into a temporary folder, then
 * reads that file into documents. Any failure ends the program, so a benchmark never measures an
 * empty score.
 */
#pragma once

#include "Framework/IO/EnfInStream.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <QProcess>
#include <QTemporaryDir>

namespace vx {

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
        // Set before reading, so that the context knows its document when the score is loaded.
        context->document = &document;
        CEnfInStream stream(GetPath().toUtf8().constData(), context);
        if (!stream.LoadFile() || document.GetScore().Load(stream) != ScoreLoadResult::Loaded)
            qFatal("The score could not be loaded.");
    }

private:
    // Deletes the file when this object goes, so Load() works only during its lifetime.
    QTemporaryDir folder;
};

} // namespace vx
