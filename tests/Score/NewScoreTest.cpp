// What new scores are made from: system templates, instrument names, units.

#include "Score/Instruments/InstrumentNames.h"
#include "Score/Layout/PageFormat.h"
#include "Score/Templates/SystemTemplates.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <fstream>

using namespace vx;

namespace {

// Checks the tables that new scores are set up from: system templates, built in or read from a
// file, and instrument names, from fixed sets or the user's own file. A template list is an object
// of its own that starts with the built-in entries, whereas the names are shared between tests, so
// each name test loads the defaults first. A file that can't be read empties a template list but
// leaves the names as they were.
TEST(SystemTemplates, AreThereInTheOrderOfTheDialogs)
{
    const SystemTemplateList list;
    ASSERT_EQ(list.templates.size(), 11u);
    // The index itself is checked, so a template put in before this one breaks the test. An
    // unknown name gives -1, which must not be used as an index.
    EXPECT_EQ(list.Find("IDR_ST_SYSTEM_DRUM"), 9);
    EXPECT_EQ(list.Find(""), -1);
    EXPECT_TRUE(list.templates[9].bPercussion);

    SystemLayout piano;
    piano.FillFromTemplate(list.templates[list.Find("IDR_ST_SYSTEM_PIANO")], PageFormat::A4);
    EXPECT_EQ(piano.nSystemsPerPage, 5);
    ASSERT_EQ(piano.staffEntries.size(), 2u);
    EXPECT_EQ(piano.staffEntries[1].nBracketing, 0x0505);
    EXPECT_EQ(piano.staffEntries[1].nClef, 2);
}

TEST(SystemTemplates, LargeSystemsArePassedOver)
{
    const QTemporaryDir folder;
    const std::string path = folder.filePath(QStringLiteral("templates.dat")).toStdString();
    // The count says three, but two entries follow. LARGE has four staves of eight values each,
    // which must all be read past for SMALL to start at the right word. The temporary stream
    // closes at the end of the statement, so the file is complete before it is read.
    std::ofstream(path) << "3\n"
                        << "LARGE l.tpl 1 1 4 4 TT - 1 1 0 1 1 0x0001 1 0  1 1 0 1 1 0x1 1 0  1 1 0 1 1 0 1 0  1 1 0 1 "
                           "1 0 1 0\n"
                        << "SMALL s.tpl 1 1 1 4 T P 7 8 9 10 11 0x00a5 2 -3\n";
    SystemTemplateList list;
    list.Read(path.c_str());
    ASSERT_EQ(list.templates.size(), 2u); // the third one is empty
    EXPECT_EQ(list.templates[0].resourceId, CString("SMALL"));
    EXPECT_EQ(list.templates[0].staffEntries[0].nBracketing, 0xA5);
    EXPECT_EQ(list.templates[0].staffEntries[0].nKey, -3);
    list.Read("/no/such/file");
    EXPECT_TRUE(list.templates.empty());
}

TEST(InstrumentNames, ComeFromTheirSets)
{
    struct Case
    {
        int number;
        int nameSet;
        const char* name;
    };
    LoadInstrumentNames();
    // Numbers count from 0 but are shown from 1, so 40 without a name becomes " - 41 - ". An
    // unknown set such as 99 gives the same kind of placeholder, a negative number an empty text.
    for (const Case& test : {
             Case{0, GeneralMidiNames, "Grand Piano"},
             Case{15, GeneralMidiNames, "Dulcimer"},
             Case{40, 4, " - 41 - "},
             Case{127, 1, "Jungle Tune"},
             Case{127, SoundfontNames, "Gun Shot"},
             Case{128, SoundfontNames, " - 129 - "},
             Case{34, GeneralMidiDrumNames, " - 35 - "},
             Case{35, GeneralMidiDrumNames, "Acou Bass Drum"},
             Case{81, 10, "Open Triangle"},
             Case{0, OwnInstrumentNames, "Grand Piano"},
             Case{36, OwnDrumNames, "Bass Drum 1"},
             Case{0, OwnDrumNames, " - 1 - "},
             Case{-1, OwnDrumNames, ""},
             Case{5, 99, " - 6 - "},
         })
        EXPECT_EQ(GetInstrumentName(test.number, test.nameSet), CString(test.name))
            << test.number << " of set " << test.nameSet;
}

TEST(InstrumentNames, CanBeTheUsersOwn)
{
    LoadInstrumentNames();
    const QTemporaryDir folder;
    const std::string path = folder.filePath(QStringLiteral("names.txt")).toStdString();
    // Lines before the heading name instruments, those behind it drums. Blanks around number and
    // name are dropped, as is the carriage return, and "00=no" must not replace "Zero".
    std::ofstream(path)
        << "5 = Säge\r\n0=Zero\r\n00=no\r\n128=no\r\n-3=no\r\n[drumnames]\r\n[DrumNames]\r\n 36 = Große "
           "Trommel \r\nno name\r\n";
    ASSERT_TRUE(LoadInstrumentNamesFile(path));
    EXPECT_EQ(GetInstrumentName(5, OwnInstrumentNames), CString("Säge"));
    EXPECT_EQ(GetInstrumentName(0, OwnInstrumentNames), CString("Zero"));
    EXPECT_EQ(GetInstrumentName(36, OwnDrumNames), CString("Große Trommel"));
    EXPECT_FALSE(LoadInstrumentNamesFile("/no/such/file"));
    EXPECT_EQ(GetInstrumentName(0, OwnInstrumentNames), CString("Zero"));
}

} // namespace
