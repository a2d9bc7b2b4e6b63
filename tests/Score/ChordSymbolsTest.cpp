// Chord symbols: their names, their fret diagrams, and what they mean in terms of harmony.

#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/UndoFixture.h"

#include <stdexcept>
#include <string>
#include <vector>

namespace vx {

namespace {

// Letters count from 1, so 0 stays free for a chord without a root, such as MakeChord(0, "",
// shape) below.
enum Letter : uint8_t
{
    C = 1,
    D,
    E,
    F,
    G,
    A,
    B
};
// Flags that are or-ed with a letter, so F | Sharp and G | Flat stay two different roots although
// they sound the same.
constexpr uint8_t Sharp = CGuitarChunkData::Sharp;
constexpr uint8_t Flat = CGuitarChunkData::Flat;

// The diagram is reset first, since a chord whose diagram is cleared ignores SetStringFret. The
// index in rows is the string; strings beyond rows stay as the reset leaves them.
CGuitarChunkData MakeChord(uint8_t root, const char* kind, const std::vector<int>& rows = {})
{
    CGuitarChunkData chord;
    chord.ResetDiagram();
    chord.SetChordName(root, 0, kind, "", "");
    for (size_t string = 0; string < rows.size(); ++string)
        chord.SetStringFret(string, rows[string], CGuitarChunkData::Finger);
    return chord;
}

TEST(ChordSymbols, AreDescribedAsTheoryHasThem)
{
    // A degree that the kind already contains is altered, another one is added: "b9" on a 7 gives
    // "add 9 -1", on a 13 "alter 9 -1". The seventh counts from the minor one, so "maj7" on a
    // minor triad is "add 7 1". A suspended triad has a kind of its own, but on a 7 the fourth is
    // a third raised by 1. An alteration that cannot be read adds no degree and leaves the kind as
    // it is.
    const struct
    {
        const char* kind;
        const char* extension;
        const char* alteration;
        const char* harmony; ///< The kind, then the type, the number and the semitones of a degree.
    } cases[] = {
        {"", "", "", "major"},
        {"M", "", "", "major"},
        {"m", "", "", "minor"},
        {"mi", "", "", "minor"},
        {"dim", "", "", "diminished"},
        {"aug", "", "", "augmented"},
        {"", "6", "", "major-sixth"},
        {"min", "6", "", "minor-sixth"},
        {"", "7", "", "dominant"},
        {"maj", "7", "", "major-seventh"},
        {"m", "7", "", "minor-seventh"},
        {"dim", "7", "", "diminished-seventh"},
        {"aug", "7", "", "augmented-seventh"},
        {"", "9", "", "dominant-ninth"},
        {"ma", "9", "", "major-ninth"},
        {"m", "9", "", "minor-ninth"},
        {"", "11", "", "dominant-11th"},
        {"m", "11", "", "minor-11th"},
        {"", "13", "", "dominant-13th"},
        {"M", "13", "", "major-13th"},
        {"aug", "9", "", "augmented-seventh add 9 0"},
        {"", "", "add9", "major add 9 0"},
        {"m", "", "(add11)", "minor add 11 0"},
        {"", "", "add2", "major add 2 0"},
        {"", "6", "add9", "major-sixth add 9 0"},
        {"", "7", "add13", "dominant add 13 0"},
        {"", "9", "add9", "dominant-ninth"},
        {"", "", "(b5)", "major alter 5 -1"},
        {"m", "7", "b5", "minor-seventh alter 5 -1"},
        {"", "7", "+5", "dominant alter 5 1"},
        {"", "7", "-9", "dominant add 9 -1"},
        {"", "7", "#9", "dominant add 9 1"},
        {"", "7", "(#11)", "dominant add 11 1"},
        {"", "9", "b13", "dominant-ninth add 13 -1"},
        {"", "13", "b9", "dominant-13th alter 9 -1"},
        {"m", "", "(maj7)", "minor add 7 1"},
        {"m", "9", "maj7", "minor-ninth alter 7 1"},
        {"", "", "sus4", "suspended-fourth"},
        {"", "", "sus2", "suspended-second"},
        {"", "7", "sus", "dominant alter 3 1"},
        {"", "6", "/9", "major-sixth add 9 0"},
        {"", "7", "b9#11", "dominant add 9 -1 add 11 1"},
        {"", "7", "(#9#5)", "dominant add 9 1 alter 5 1"},
        {"", "7", "b9sus4", "dominant add 9 -1 alter 3 1"},
        // Badly written
        {"", "7", "(b9", "dominant"},
        {"", "7", "b9)", "dominant"},
        {"", "7", "b", "dominant"},
        {"", "7", "#8", "dominant"},
        {"m", "", "nine", "minor"},
    };
    for (const auto& row : cases) {
        CGuitarChunkData chord;
        chord.SetChordName(C, 0, row.kind, row.extension, row.alteration);
        const HarmonyDescription harmony = DescribeChordAsHarmony(chord, false);
        // Degrees are joined in the order in which the description lists them, so "b9#11" has to
        // give the 9 before the 11.
        std::string text = harmony.kind;
        for (const HarmonyDescription::Degree& degree : harmony.degrees)
            text += std::string(" ") + degree.type + ' ' + std::to_string(degree.value) + ' ' +
                    std::to_string(degree.alter);
        EXPECT_EQ(text, row.harmony) << 'C' << row.kind << row.extension << row.alteration;
    }
}

TEST(ChordSymbols, KeepTheirSpelling)
{
    CGuitarChunkData chord;
    chord.SetChordName(G | Sharp, E | Flat, "m", "7", "(sus4)");
    EXPECT_EQ(chord.BuildChordName(true), "G#min7(sus4)/Eb");
    EXPECT_EQ(chord.BuildChordName(false), "G#m7(sus4)/Eb");
    // The kind text has the long spelling and includes the suspension, but not its brackets, which
    // only the parentheses flag records. The degree is not printed, since the kind text already
    // shows it.
    const HarmonyDescription harmony = DescribeChordAsHarmony(chord, true);
    EXPECT_TRUE(harmony.root.step == "G" && harmony.root.alter == 1);
    EXPECT_TRUE(harmony.bass.step == "E" && harmony.bass.alter == -1);
    EXPECT_EQ(harmony.kindText, "min7sus4");
    EXPECT_TRUE(harmony.parentheses && !harmony.degrees.at(0).isPrinted);

    // Long parts are cut: five characters stay of "1234567" and nine of the alteration, "a" to
    // "i". "diminished" is shortened to "dim".
    chord.SetChordName(C, 0, "diminished", "1234567", "abcdefghijkl");
    EXPECT_EQ(chord.BuildChordName(false), "Cdim12345abcdefghi");
}

TEST(ChordSymbols, DiagramsKeepFingersAndBarresInside)
{
    CGuitarChunkData chord = MakeChord(F, "");
    // Writing outside the diagram is clamped, so (99, 99) lands on string 5 in row 4, while
    // reading string 6 throws.
    chord.SetStringFret(99, 99, CGuitarChunkData::Finger);
    EXPECT_EQ(chord.GetStringFret(5).row, 4);
    EXPECT_THROW(chord.GetStringFret(6), std::out_of_range);

    chord.SetBarre(0, 1);
    // An end of 99 comes out as string 5. Normalizing drops the barre that runs from string 3 back
    // to string 1, but keeps the one in row 1 although string 0 also has a finger in row 3.
    chord.SetBarreEnd(0, 99);
    chord.SetStringFret(0, 3, CGuitarChunkData::Finger);
    chord.SetBarre(3, 2);
    chord.SetBarreEnd(3, 1);
    chord.NormalizeBarres();
    ASSERT_TRUE(chord.GetBarre(0));
    EXPECT_TRUE(chord.GetBarre(0)->row == 1 && chord.GetBarre(0)->lastString == 5);
    EXPECT_FALSE(chord.GetBarre(3)) << "it ends before it begins";

    // After ClearDiagram neither a string nor a barre can be set: both calls must leave the chord
    // equal to the copy.
    chord.ClearDiagram();
    const CGuitarChunkData empty = chord;
    chord.SetStringFret(0, 1, CGuitarChunkData::Muted);
    chord.SetBarre(0, 1);
    EXPECT_TRUE(chord == empty);
}

TEST(ChordSymbols, ARecognisedDiagramIsNamedByItsShape)
{
    const std::vector<int> shape = {1, 3, 3, 2, 1, 1};
    // The first entry differs from the shape on string 3 only, with row 1 instead of 2, and must
    // not match. The others share the shape, so only the root tells which one was taken.
    const std::vector<CGuitarChunkData> library = {MakeChord(F, "m", {1, 3, 3, 1, 1, 1}),
                                                   MakeChord(G | Flat, "", shape), MakeChord(F | Sharp, "", shape),
                                                   MakeChord(G, "", shape)};
    CGuitarChunkData chord = MakeChord(0, "", shape);
    // "F#" is chosen although "Gb" stands before it in the library.
    EXPECT_TRUE(FindLibraryChordByShape(chord, library, true, false));
    EXPECT_EQ(chord.BuildChordName(false), "F#");
    // No entry is called "Gb7", so the one with which that name begins, "Gb", is taken and
    // replaces the "F#" found before.
    EXPECT_TRUE(FindLibraryChordByName(chord, library, "Gb7"));
    EXPECT_EQ(chord.BuildChordName(false), "Gb");
    EXPECT_FALSE(FindLibraryChordByName(chord, library, "A"));

    // A search that fails must leave the chord without a root, as it was.
    chord = MakeChord(0, "", {1, 1, 1, 1, 1, 1});
    EXPECT_FALSE(FindLibraryChordByShape(chord, library, false, false));
    EXPECT_EQ(chord.root, 0);
}

using ChordSymbolEdits = UndoFixture;

TEST_F(ChordSymbolEdits, AreUndone)
{
    // Searches anew on each call, because the symbol exists only after the insertion and is gone
    // after the deletion.
    const auto symbol = [&] {
        return static_cast<CGuitarChordChunk*>(Measure(0, 1).FindChunkByTag(tags::GuitarChord));
    };
    const CGuitarChunkData other = MakeChord(D, "m", {0, 0, 0, 2, 3, 1});
    // The steps build on each other: the change and the deletion need the symbol that the first
    // step inserted.
    CheckInTurn({
        {"insert", [&] { CGuitarChordChunk::Insert(edit, Measure(0, 1), 500, MakeChord(B | Flat, "")); }},
        {"change", [&] { symbol()->ChangeWithUndo(edit, other, 2); },
         [&] { EXPECT_TRUE(symbol()->GetChord() == other && symbol()->GetAppearance() == 2); }},
        {"delete", [&] { symbol()->DeleteWithUndo(edit); }, [&] { EXPECT_EQ(symbol(), nullptr); }},
    });
}

} // namespace

} // namespace vx
