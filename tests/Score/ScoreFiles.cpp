/*
 * Moves scores between listings, bytes and documents for the tests. A listing is turned into file
 * bytes by a Python tool working through a temporary folder, and those bytes are loaded into a
 * fresh document through an in-memory stream. Failures in files, the tool or saving are reported
 * as non-fatal test failures, so a helper still returns and the test goes on.
 */
#include "Score/ScoreFiles.h"

#include "Framework/IO/EnfOutStream.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/ScoreDocument.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

namespace vx {

FileBytes ReadBytes(const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    const QByteArray bytes = file.readAll();
    return {bytes.begin(), bytes.end()};
}

void WriteBytes(const QString& path, const FileBytes& bytes)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<qint64>(bytes.size()));
}

// The result is handed back unchecked, so that tests can also load bytes that should be refused.
LoadedScore LoadScore(const FileBytes& bytes)
{
    CEnfOutStream copy;
    copy.WriteRaw(bytes.data(), bytes.size());
    auto document = std::make_unique<CScoreDocument>();
    auto context = std::make_shared<EnfReadContext>();
    // The context keeps a plain pointer. It stays valid when the unique_ptr is moved into the
    // result, as the document itself does not move.
    context->document = document.get();
    CEnfInStream stream(copy, context);
    const ScoreLoadResult result = document->GetScore().Load(stream);
    return {std::move(document), result, context->skippedRecords};
}

FileBytes SaveScore(const LoadedScore& score)
{
    CEnfOutStream stream;
    score.document->GetScore().Write(stream);
    EXPECT_FALSE(stream.HasFailed());
    return stream.GetBytes();
}

std::string RunTool(const QString& name, const QStringList& arguments)
{
    QProcess process;
    // Error output is merged in so that a Python traceback appears in the failure message.
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(QStringLiteral("python3"), QStringList{QStringLiteral(PROJECT_ROOT "/tools/") + name} + arguments);
    // Waits without a time limit; a tool that cannot start or crashes counts as not ended.
    const bool ended = process.waitForFinished(-1) && process.exitStatus() == QProcess::NormalExit;
    std::string output = process.readAll().toStdString();
    EXPECT_TRUE(ended && process.exitCode() == 0) << output;
    return output;
}

FileBytes ComposeScore(const QString& listing)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("composed.enf"));
    RunTool(QStringLiteral("enf.py"), {QStringLiteral("bytes"), QStringLiteral(TEST_DATA "/enf/") + listing, file});
    // The bytes are read before the temporary folder is removed at the end of the scope.
    return ReadBytes(file);
}

FileBytes ComposeScore(const QString& listing, const Replacements& replacements)
{
    const FileBytes original = ReadBytes(QStringLiteral(TEST_DATA "/enf/") + listing);
    std::string text(original.begin(), original.end());
    // Replacements apply in order, each to the first match only, so a later one sees the text left
    // by those before it. Words that are not found fail the test.
    for (const auto& [words, instead] : replacements) {
        const size_t found = text.find(words);
        EXPECT_NE(found, std::string::npos) << words;
        if (found != std::string::npos)
            text.replace(found, words.size(), instead);
    }
    // The changed listing is written to another folder, so the name after "like" gets the full
    // path of the data folder put before it. Only the first such line is changed, and the leading
    // newline means that one at the very start of the text does not match.
    const std::string like = "\nlike ";
    if (const size_t found = text.find(like); found != std::string::npos)
        text.insert(found + like.size(), QDir::currentPath().toStdString() + "/" TEST_DATA "/enf/");

    const QTemporaryDir folder;
    const QString changed = folder.filePath(QStringLiteral("changed.txt"));
    const QString file = folder.filePath(QStringLiteral("composed.enf"));
    WriteBytes(changed, {text.begin(), text.end()});
    RunTool(QStringLiteral("enf.py"), {QStringLiteral("bytes"), changed, file});
    return ReadBytes(file);
}

// The result owns a new document, independent of the one passed in.
LoadedScore SaveAndLoad(const CScoreDocument& document)
{
    CEnfOutStream stream;
    document.GetScore().Write(stream);
    return LoadScore(stream.GetBytes());
}

} // namespace vx
