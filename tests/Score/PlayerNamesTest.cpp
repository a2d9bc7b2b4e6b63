// Who plays the staves of a page, by the names that are printed beside them.

#include "Score/Finishing/FinishingSteps.h"
#include "Score/Notes/ChordFixture.h"

#include <string>

namespace vx {

namespace {

class PlayerNames : public ChordFixture
{
protected:
    struct Line
    {
        const char* name;
        int key = 0; ///< as printed
        bool isSung = false;
        CClefChunk::Kind clef = CClefChunk::Treble;
    };

    /// The programs of the staves with their transpositions.
    std::string ListPlayers(const std::vector<Line>& lines)
    {
        score.RemovePartAt(0);
        std::vector<CClefChunk::Kind> clefs;
        for (const Line& line : lines)
            clefs.push_back(line.clef);
        CSystemManager& manager = AddPart(clefs).GetSystemManager();
        for (size_t i = 0; i < lines.size(); ++i) {
            CStaff& staff = *manager.GetStaff(int(i));
            staff.SetName(lines[i].name);
            staff.GetMeasure(0)->SetKeySignatureWithUndo(edit, lines[i].key, false);
            Chord({int(i), 1, 0}, duration::Whole, {4});
            if (lines[i].isSung)
                Event({int(i), 1, 0}).SetLyricTextWithUndo(edit, 0, "la", ' ');
        }
        NamePlayers(edit, manager);
        std::string players;
        for (const auto& staff : manager.GetStaves())
            players += std::to_string(staff->GetInstrumentEntry().program) + ":" +
                       std::to_string(staff->GetVoiceInstrument(0).GetTranspose()) + " ";
        return players;
    }
};

TEST_F(PlayerNames, ABrassBandSoundsInOneKey)
{
    EXPECT_EQ(ListPlayers({{"Soprano Cornet", 2},
                           {"Solo Cornet", 1},
                           {"Flugelhorn", 1},
                           {"Tenor Horn", 2},
                           {"Baritone", 1},
                           {"Euphonium", 1},
                           {"Eb Bass", 2},
                           {"Bb Bass", 1}}),
              "56:3 56:-2 58:-2 58:-9 58:-14 58:-14 58:-21 58:-26 ");
}

TEST_F(PlayerNames, ACornetOfALaterPieceIsComparedWithTheSingersThere)
{
    for (const int key : {1, 3}) {
        score.RemovePartAt(0);
        CSystemManager& manager = AddPart({CClefChunk::Treble, CClefChunk::Treble}).GetSystemManager();
        CStaff &soprano = *manager.GetStaff(0), &cornet = *manager.GetStaff(1);
        soprano.SetName("Soprano");
        cornet.SetName("Cornet");
        cornet.GetMeasure(0)->SetVisible(false);
        soprano.GetMeasure(0)->SetKeySignatureWithUndo(edit, -2, false);
        soprano.GetMeasure(1)->SetKeySignatureWithUndo(edit, 1, false);
        cornet.GetMeasure(1)->SetKeySignatureWithUndo(edit, key, false);
        NamePlayers(edit, manager);
        EXPECT_EQ(cornet.GetVoiceInstrument(0).GetTranspose(), key == 1 ? 0 : -2) << key;
    }
}

TEST_F(PlayerNames, AltoAndBassAreSingersWhereTheWordsStandUnderTheSopranoAlone)
{
    const std::string choir = ListPlayers({{"Soprano"}, {"Alto"}, {"Tenor"}, {"Bass", 0, false, CClefChunk::Bass}});
    EXPECT_EQ(
        ListPlayers({{"Violin"}, {"Soprano", 0, true}, {"Alto"}, {"Tenor"}, {"Bass", 0, false, CClefChunk::Bass}}),
        "40:0 " + choir);
    EXPECT_EQ(ListPlayers({{"Violin"}, {"Alto"}, {"Bass", 0, false, CClefChunk::Bass}}), "40:0 41:0 43:-12 ");
}

TEST_F(PlayerNames, ASpeckBesideAPianoIsNoSinger)
{
    EXPECT_EQ(ListPlayers({{"S. 1"}, {"S. 2"}}), ListPlayers({{"Soprano 1"}, {"Soprano 2"}}));
    EXPECT_EQ(ListPlayers({{"B"}, {"B", 0, false, CClefChunk::Bass}}),
              ListPlayers({{""}, {"", 0, false, CClefChunk::Bass}}));
}

} // namespace

} // namespace vx
