/*
 * Checks that the user's own instrument table survives its text file and a saved score, and that a
 * damaged file costs as little as possible. The fixture starts the program and fills a table whose
 * names go beyond ASCII.
 */
#include "Score/Instruments/UsersInstruments.h"

#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "Score/Score.h"

namespace vx {

class UsersInstruments : public ProgramTest
{
protected:
    UsersInstruments()
    {
        Start();
        own.entries = {{0, "尺八と琴", "尺八", 77, 0, 255}, {1, "Flügelhorn (B)", "Flüg", 58, -2, 5592575}};
    }

    static void PutFile(const QByteArray& bytes)
    {
        QFile file(GetUsersInstrumentsFile().ToQString());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    InstrumentTable own;
};

TEST_F(UsersInstruments, ComeBackWholeThroughTextAndScore)
{
    ASSERT_TRUE(SaveUsersInstruments(own));
    CVexmora4Doc& document = *Open(MakeScore("a.enf"));
    document.GetScore().instrumentTable = LoadUsersInstruments();
    // Saving twice must give equal bytes, so writing does not alter the table.
    ASSERT_TRUE(document.SaveInFormat(PathOf("b.enf"), SaveFormat::Enf, true));
    ASSERT_TRUE(document.SaveInFormat(PathOf("c.enf"), SaveFormat::Enf, true));
    EXPECT_EQ(Contents(PathOf("b.enf")), Contents(PathOf("c.enf")));
    EXPECT_EQ(Open(PathOf("b.enf"))->GetScore().instrumentTable.entries, own.entries);
}

TEST_F(UsersInstruments, ACutFileGivesOnlyWholeRowsAndIsKeptAside)
{
    InstrumentTable builtIn;
    builtIn.InitBuiltIn();
    const QByteArray bytes(own.ToText());
    // The second line break, since one line precedes the first row.
    const int firstRowEnd = bytes.indexOf('\n', bytes.indexOf('\n') + 1);
    // Tries a cut at every byte. A row must be wholly the user's or wholly built in, and row 0
    // must be the user's once its text is complete.
    for (int length = 0; length < bytes.size(); ++length) {
        PutFile(bytes.left(length));
        const InstrumentTable loaded = LoadUsersInstruments();
        for (const int row : {0, 1})
            ASSERT_THAT(loaded.entries.at(row), testing::AnyOf(own.entries[row], builtIn.entries[row])) << length;
        ASSERT_TRUE(length < firstRowEnd || loaded.entries[0] == own.entries[0]) << length;
    }

    const QByteArray cut = bytes.left(firstRowEnd + 30);
    PutFile(cut);
    {
        // The disk is full only within this block. The failed save must report once and leave the
        // damaged file untouched; the later one moves it aside first.
        const FullDisk full;
        EXPECT_FALSE(SaveUsersInstruments(builtIn));
    }
    EXPECT_EQ(messages.size(), 1);
    EXPECT_EQ(Contents(GetUsersInstrumentsFile()), cut);
    EXPECT_TRUE(SaveUsersInstruments(builtIn));
    EXPECT_EQ(Contents(GetUsersInstrumentsFile() + ".damaged"), cut);
    EXPECT_EQ(LoadUsersInstruments().entries, builtIn.entries);
}

} // namespace vx
