/*
 * Exercises reading and writing of the score format, mostly by composing bytes from a text
 * listing, loading them, saving them again and comparing bytes or model state. The byte
 * comparisons rely on an unchanged score being written the same way each time. The last test
 * instead writes a bare header by hand and checks the text of the message box that refuses it.
 */
#include "Framework/GuiTest.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/EnfVersion.h"
#include "Framework/ModalWindows.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Measure.h"
#include "Score/ScoreFiles.h"
#include "ScoreFixture.h"

#include <QMessageBox>

#include <gtest/gtest.h>

namespace vx {

TEST(ScoreFile, WhatTwoPartsClaimBelongsToOneOfThem)
{
    const LoadedScore loaded = LoadScore(ComposeScore(QStringLiteral("claims.txt")));
    ASSERT_EQ(loaded.result, ScoreLoadResult::Loaded);
    const auto& parts = loaded.document->GetScore().GetParts();
    ASSERT_EQ(parts.size(), 2U);
    // Both parts are checked alike: the barlines at either end of a part's only bar must point
    // back to that same bar, not to the other part's.
    for (const auto& part : parts) {
        const CSystemManager& manager = part->GetSystemManager();
        ASSERT_EQ(manager.GetSystemCount(), 1);
        ASSERT_EQ(manager.GetStaffCount(), 1);
        const CSystem& bar = *manager.GetFirstSystem();
        EXPECT_EQ(bar.GetStartBarline()->GetFollowingBar(), &bar);
        EXPECT_EQ(bar.GetEndBarline()->GetPrecedingBar(), &bar);
        EXPECT_EQ(bar.GetMeasures().size(), 1U);
    }
}

TEST(ScoreFile, ACopyInAnotherDocumentEqualsItsScore)
{
    const LoadedScore source = LoadScore(ComposeScore(QStringLiteral("elements.txt")));
    const FileBytes before = SaveScore(source);
    CScoreDocument other;
    other.SetScore(CScore::CloneForDocument(source.document->GetScore(), other, nullptr));
    // Loading gives the copy its ids in the order of the file, as the source has them.
    EXPECT_TRUE(SaveScore(SaveAndLoad(other)) == before);
    // Saving the source again shows that neither cloning nor saving the copy altered it.
    EXPECT_TRUE(SaveScore(source) == before);
}

TEST(ScoreFile, OpensAgainWhenTheLengthOfItsOwnRecordIsStoredAsZero)
{
    // The record starts behind the four bytes of magic and two of version, and holds its length as
    // 16 bits, high byte first.
    constexpr size_t Start = 6, LengthOffset = 4, Modulus = 0x10000;
    const LoadedScore score = LoadScore(ComposeScore(QStringLiteral("small.txt")));
    const FileBytes before = SaveScore(score);
    const size_t length = size_t(before[Start + LengthOffset]) << 8 | before[Start + LengthOffset + 1];
    // Fills the title so that the length reaches exactly 65536, whose low 16 bits are zero. With a
    // length of 300, for example, the title gets 65236 characters.
    score.document->GetScore().title = CString(std::string(Modulus - length, 'x').c_str());
    FileBytes bytes = SaveScore(score);
    ASSERT_EQ(bytes.size(), before.size() + Modulus - length);
    EXPECT_EQ(LoadScore(bytes).result, ScoreLoadResult::Loaded);

    bytes.insert(bytes.begin() + Start + Modulus, 0); // as earlier versions have written it
    const LoadedScore earlier = LoadScore(bytes);
    ASSERT_EQ(earlier.result, ScoreLoadResult::Loaded);
    EXPECT_EQ(earlier.document->GetScore().title, score.document->GetScore().title);
}

TEST(ScoreFile, MutedDrumsStayMuted)
{
    // Both values are tried, since a loader that always muted or never muted percussion would pass
    // with just one.
    for (const bool isMuted : {true, false}) {
        const LoadedScore score = LoadScore(ComposeScore(QStringLiteral("small.txt")));
        const auto staffOf = [](const LoadedScore& in) -> CStaff& {
            return *in.document->GetScore().GetParts().front()->GetSystemManager().GetStaff(0);
        };
        staffOf(score).GetMeasure(0)->SetStartClefWithUndo(score.document->GetTransaction(), CClefChunk::Percussion);
        staffOf(score).GetVoiceInstrument(0).SetMute(isMuted);
        // The temporary score owns its document until the end of this statement, so the staff
        // reference is still valid when the mute flag is read.
        EXPECT_EQ(staffOf(SaveAndLoad(*score.document)).GetVoiceInstrument(0).GetMute(), isMuted);
    }
}

using ScoreFileDialogs = GuiTest;

TEST_F(ScoreFileDialogs, ARefusedFileIsExplained)
{
    struct Case
    {
        uint16_t version;
        const char* message;
    };
    // A version one above the current is refused for its number; the current version passes that
    // check and fails because nothing follows the header.
    for (const Case& c :
         {Case{CurrentEnfVersion + 1, "Incorrect file version"}, Case{CurrentEnfVersion, "File corrupted"}}) {
        QString message;
        // Must exist before the load, which shows the dialog. Closing the window lets the load
        // return, and a window of another type makes the cast throw.
        const WhenModal user([&](QWidget& window) {
            message = dynamic_cast<QMessageBox&>(window).text();
            window.close();
        });
        CEnfOutStream file;
        file.Write<uint32_t>(CEnfOutStream::Magic);
        file.Write<uint16_t>(c.version);
        CEnfInStream stream(file, std::make_shared<EnfReadContext>());
        CScoreDocument document;
        EXPECT_FALSE(document.GetScore().LoadWithDialog(stream));
        EXPECT_EQ(message, QString::fromUtf8(c.message));
    }
}

} // namespace vx
