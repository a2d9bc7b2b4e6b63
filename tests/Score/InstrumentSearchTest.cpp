/*
 * Checks how the text printed beside a staff leads to an entry of the built-in instrument table
 * and what is read from it. A name goes through FindByPrintedName, ChooseStaffName or FindPlayer,
 * and the result is compared with an entry's name, an abbreviation, or a program with a
 * transposition. Each test fills a table of its own with InitBuiltIn first, so the entry that one
 * test renames is unchanged in the others.
 */
#include "Score/Instruments/InstrumentTable.h"
#include "Score/StaffNames.h"

#include <gtest/gtest.h>

#include <tuple>

namespace vx {

namespace {

TEST(InstrumentSearch, KnowsTheNamesThatScoresPrint)
{
    InstrumentTable table;
    table.InitBuiltIn();
    // The number of the player chooses the entry for violins, which have two: "Violin 2" gives
    // Violin II and plain "violin" gives Violin I. "Horn 3" and "2 Oboi" still lead to the one
    // entry for horn and oboe.
    const std::pair<const char*, const char*> cases[] = {
        {"Violoncello", "Cello"},
        {"Violin 2", "Violin II"},
        {"violin", "Violin I"},
        {"1st Violin", "Violin I"},
        {"Violino II", "Violin II"},
        {"Bratsche", "Viola"},
        {"Double Bass", "Contrabass"},
        {"Clarinet in B\u266D 1", "Clarinet (Bb)"},
        {"Klarinette in A", "Clarinet (A)"},
        {"Horn 3", "Horn (F)"},
        {"Fl\u00F6te 2", "Flute"},
        {"Bass", "Bass"},
        {"Vl. II", "Violin II"},
        {"Vc.", "Cello"},
        {"Contrebasses", "Contrabass"},
        {"2 Oboi", "Oboe"},
        {"Bassposaune", "Trombone"},
        {"Tenorhorn 2", "Baritone Horn C"},
    };
    for (const auto& [printed, name] : cases)
        EXPECT_STREQ(table.GetEntry(table.FindByPrintedName(printed)).name, name) << printed;
    EXPECT_EQ(table.FindByPrintedName("Theremin"), -1);
    EXPECT_EQ(table.FindByPrintedName("2"), -1);
    EXPECT_EQ(table.FindByPrintedName(""), -1);

    // The search has to see the names that the table holds now, and without regard to case.
    table.entries[3].name = "Violoncello"; // an instrument of the user's own
    EXPECT_EQ(table.FindByPrintedName("violoncello"), 3);
}

TEST(InstrumentSearch, TheAbbreviationHasTheNumberOfThePlayerAndPitchOrHandOnlyWithTheName)
{
    InstrumentTable table;
    table.InitBuiltIn();
    // The player's number is put behind the short form: "Cello 2" gives "Cel2", "Cello" just
    // "Cel".
    const std::pair<const char*, const char*> cases[] = {
        {"Violin 1", "Vio1"},  {"Violin 3", "Vio3"},     {"Cello 2", "Cel2"},     {"Cello", "Cel"},
        {"Trumpet 2", "Trp2"}, {"Trumpet in D", "TrpD"}, {"Alto Horn", "AltHrn"}, {"Baritone", "Baritone"},
    };
    for (const auto& [typed, abbreviation] : cases)
        EXPECT_STREQ(ChooseStaffName(typed, table).abbreviation, abbreviation) << typed;
}

TEST(InstrumentSearch, ReadsPitchesAndPlayersOfOneStaff)
{
    InstrumentTable table;
    table.InitBuiltIn();
    // Program and transposition in semitones. A pitch in the name replaces the usual one:
    // "Clarinet" is at -2, "Clarinet in A 2" at -3, but the "a 2" of "Clarinetti a 2" is no pitch.
    // A bass clarinet adds an octave: -2 - 12 = -14.
    const std::tuple<const char*, int, int> cases[] = {
        {"Horn in D", 60, -10},
        {"2 Corni in Es", 60, -9},
        {"Trompete in D", 56, 2},
        {"Clarinet", 71, -2},
        {"Violoncelli e Bassi", 42, 0},
        {"Pauken in D, A", 47, 0},
        {"Soprano / Alto", 53, 0},
        {"Superius", 53, 0},
        {"Altus", 52, 0},
        {"Klavier", 0, 0},
        {"Solo Clarinet", 71, -2},
        {"Clarinet in Eb", 71, 3},
        {"Clarinet in E\u266D", 71, 3},
        {"E flat Clarinet", 71, 3},
        {"Clarinetto in Sib/La", 71, -2},
        {"Clarinette en la", 71, -3},
        {"Clarinet in A 2", 71, -3},
        {"Clarinetti a 2", 71, -2},
        {"Bass Clarinet", 71, -14},
        {"Bassklarinette in A", 71, -15},
        {"Basset Horn", 71, -7},
        {"Cor en fa", 60, -7},
        {"English Horn", 69, -7},
        {"Englischhorn", 69, -7},
        {"Corno inglese", 69, -7},
        {"Cor anglais", 69, -7},
        {"Alto Flute", 73, -5},
        {"Piccolo", 72, 12},
        {"Flugelhorn", 58, -2},
        {"Cornet", 56, -2},
        {"Cornet in E flat", 56, 3},
        {"Soprano Saxophone", 64, -2},
        {"Altsaxophon", 65, -9},
        {"Tenor Sax 2", 66, -14},
        {"Baritone Sax", 67, -21},
        {"Guitar", 24, -12},
        {"Electric Guitar", 26, -12},
        {"E-Gitarre", 26, -12},
        {"E-Bass", 33, -12},
        {"Viola", 41, 0},
    };
    for (const auto& [printed, program, transposition] : cases) {
        const PrintedPlayer player = table.FindPlayer(printed);
        // Stops at the first unknown name, because the index is used for GetEntry next.
        ASSERT_GE(player.instrument, 0) << printed;
        EXPECT_EQ(table.GetEntry(player.instrument).program, program) << printed;
        EXPECT_EQ(player.transposition, transposition) << printed;
    }
    EXPECT_EQ(table.FindPlayer("Leporello").instrument, -1);
}

} // namespace

} // namespace vx
