#include "Framework/GuiTest.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/ModalWindows.h"
#include "Score/ScoreFiles.h"
#include "ScoreFixture.h"

#include <QMessageBox>

#include <gtest/gtest.h>

#include <algorithm>

namespace vx {

namespace {

LoadedScore SaveAndLoad(const CScoreDocument& document)
{
    CEnfOutStream stream;
    document.GetScore().Write(stream);
    return LoadScore(stream.GetBytes());
}

} // namespace

TEST(ScoreFile, DoubledAndMissingPartsAreLeftOut)
{
    PartFixture fixture;
    CScore& score = fixture.document.GetScore();
    for (const int32_t first : {101, 201})
        score.InsertPartAt(1, {first, first + 1, first + 2, first + 3, first + 4, first + 5});
    CEnfOutStream stream;
    score.Write(stream);
    FileBytes bytes = stream.GetBytes();

    constexpr size_t PartIds = 6 + 10 + 2; // behind the header, the record's head and the number of parts
    std::copy_n(bytes.begin() + PartIds, 4, bytes.begin() + PartIds + 4);
    bytes[PartIds + 8] = 0x77;
    const LoadedScore loaded = LoadScore(bytes);
    ASSERT_EQ(loaded.result, ScoreLoadResult::Loaded);
    EXPECT_EQ(loaded.document->GetScore().GetParts().size(), 1U);
}

TEST(ScoreFile, ACopyInAnotherDocumentEqualsItsScore)
{
    const LoadedScore source = LoadScore(ComposeScore(QStringLiteral("elements.txt")));
    const FileBytes before = SaveScore(source);
    CScoreDocument other;
    other.SetScore(CScore::CloneForDocument(source.document->GetScore(), other, nullptr));
    // Loading gives the copy its ids in the order of the file, as the source has them.
    EXPECT_TRUE(SaveScore(SaveAndLoad(other)) == before);
    EXPECT_TRUE(SaveScore(source) == before);
}

using ScoreFileDialogs = GuiTest;

TEST_F(ScoreFileDialogs, ARefusedFileIsExplained)
{
    struct Case
    {
        uint16_t version;
        const char* message;
    };
    for (const Case& c : {Case{587, "Incorrect file version"}, Case{586, "File corrupted"}}) {
        QString message;
        const WhenModal user([&](QWidget& window) {
            message = dynamic_cast<QMessageBox&>(window).text();
            window.close();
        });
        CEnfOutStream file;
        file.Write<uint32_t>(CEnfOutStream::Magic);
        file.Write<uint16_t>(c.version);
        CEnfInStream stream(file);
        CScoreDocument document;
        EXPECT_FALSE(document.GetScore().LoadWithDialog(stream));
        EXPECT_EQ(message, QString::fromUtf8(c.message));
    }
}

} // namespace vx
