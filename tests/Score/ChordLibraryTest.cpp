/*
 * Checks chord diagrams mostly by how they sound and whether a hand can hold them. SoundingTones
 * turns a diagram into intervals above its root, and CountFingers tells how many fingers it takes;
 * the tests of the built-in chords and of other basses rely on both. The fixture gives each of its
 * tests a library of its own in a temporary folder, loaded before the test body starts. Chords of
 * four strings are compared by frets or by diagram instead, since SoundingTones knows only the
 * tuning of a guitar.
 */
#include "App/FullDisk.h"
#include "Score/Chords/ChordDiagrams.h"

#include <QFile>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <map>
#include <set>

namespace vx {

namespace {

using Chord = CGuitarChunkData;

class ChordLibrary : public testing::Test
{
protected:
    ChordLibrary() { library.Load(); }

    static QByteArray Contents(const QString& name)
    {
        QFile file(name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    // Returns void because ASSERT_TRUE can leave no other kind of function; a failure ends this
    // helper but not the calling test. The file is closed on return, so a following Load reads the
    // new bytes.
    void Overwrite(const QByteArray& bytes) const
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    const QTemporaryDir folder;
    // The subfolder does not exist yet, so the first Save has to create it. The order of the
    // members matters: path needs folder, and library needs path.
    const QString path = folder.filePath(QStringLiteral("new/chords.gcl"));
    CGuchLibrary library{path};
};

/// A diagram at the nut, as recognition reads it: with fingers only.
Chord Fingers(const std::vector<int>& rows)
{
    Chord chord;
    chord.stringsAndRows = 0x67;
    // Row 0 gets no mark, so an open string and a muted one look the same here. Strings count from
    // the lowest up.
    for (size_t string = 0; string < rows.size(); ++string)
        chord.SetStringFret(string, rows[string], rows[string] == 0 ? Chord::NoMark : Chord::Finger);
    return chord;
}

/// In semitones above the root, from the lowest note up.
std::vector<int> SoundingTones(const Chord& chord)
{
    // Pitches of the open strings as MIDI note numbers. Letters starts with a filler, since letter
    // 1 is C and 7 is B.
    constexpr int Tuning[] = {40, 45, 50, 55, 59, 64};
    constexpr int Letters[] = {0, 0, 2, 4, 5, 7, 9, 11};
    const int root = Letters[chord.root & Chord::LetterBits] + ((chord.root & Chord::Sharp) != 0) -
                     ((chord.root & Chord::Flat) != 0);
    std::vector<int> notes;
    for (size_t string = 0; string < chord.GetStringCount(); ++string)
        if (const auto [row, mark] = chord.GetStringFret(string); mark != Chord::Muted)
            notes.push_back(Tuning[string] + (row == 0 ? 0 : chord.GetFirstFret() + row - 1));
    // Sorting has to come before the reduction to one octave, or the first element would no longer
    // be the lowest note. The open C shape 0 3 2 0 1 0 with its low string muted gives 48 52 55 60
    // 64 and so 0 4 7 0 4.
    std::sort(notes.begin(), notes.end());
    for (int& note : notes)
        note = (note - root) % 12;
    return notes;
}

// A barre counts as one finger, and so does each pressed string that it does not hold down itself.
// The shape 1 3 3 2 1 1 with a barre over all strings takes 1 + 3 = 4.
int CountFingers(const Chord& chord)
{
    int fingers = 0;
    std::set<size_t> underBarre;
    for (size_t string = 0; string < chord.GetStringCount(); ++string) {
        if (const auto barre = chord.GetBarre(string)) {
            ++fingers;
            for (size_t covered = string; covered <= barre->lastString; ++covered) {
                // A string under the barre can only be stopped at the same row or higher up; a
                // lower row could not sound.
                EXPECT_GE(chord.GetStringFret(covered).row, barre->row);
                if (chord.GetStringFret(covered).row == barre->row)
                    underBarre.insert(covered);
            }
        }
        // The barre is met at its first string, so the strings it holds are already in the set
        // when their turn comes.
        fingers += chord.GetStringFret(string).row > 0 && underBarre.count(string) == 0;
    }
    return fingers;
}

TEST_F(ChordLibrary, EveryBuiltInChordSoundsAsItIsNamedAndCanBePlayed)
{
    // The third comes first and the highest extension last.
    const std::map<std::string, std::vector<int>> kinds = {{"", {4, 7}},
                                                           {"m", {3, 7}},
                                                           {"aug", {4, 8}},
                                                           {"dim", {3, 6}},
                                                           {"7", {4, 7, 10}},
                                                           {"M7", {4, 7, 11}},
                                                           {"m7", {3, 7, 10}},
                                                           {"dim7", {3, 6, 9}},
                                                           {"aug7", {4, 8, 10}},
                                                           {"m7(b5)", {3, 6, 10}},
                                                           {"m(maj7)", {3, 7, 11}},
                                                           {"6", {4, 7, 9}},
                                                           {"m6", {3, 7, 9}},
                                                           {"9", {4, 7, 10, 2}},
                                                           {"M9", {4, 7, 11, 2}},
                                                           {"m9", {3, 7, 10, 2}},
                                                           {"11", {4, 7, 10, 2, 5}},
                                                           {"M11", {4, 7, 11, 2, 5}},
                                                           {"m11", {3, 7, 10, 2, 5}},
                                                           {"13", {4, 7, 10, 2, 5, 9}},
                                                           {"M13", {4, 7, 11, 2, 5, 9}},
                                                           {"m13", {3, 7, 10, 2, 5, 9}},
                                                           {"sus2", {2, 7}},
                                                           {"sus4", {5, 7}}};
    std::set<std::string> names;
    for (const Chord& chord : library.GetChords()) {
        const std::string name = chord.BuildChordName(false).ToStdString();
        SCOPED_TRACE(name);
        names.insert(name);
        // An accidental sets a bit above those of the letter and takes a second character in the
        // name. What remains is the kind; at throws if the map lacks it.
        const std::vector<int>& tones = kinds.at(name.substr(chord.root > Chord::LetterBits ? 2 : 1));
        const std::vector<int> sounding = SoundingTones(chord);
        EXPECT_EQ(sounding.front(), 0);
        EXPECT_THAT(sounding, testing::Each(testing::AnyOf(0, testing::AnyOfArray(tones))));
        // Six strings cannot always hold every tone of a large chord, so only the third and the
        // highest extension are required: for a 13 these are 4 and 9. The fifth may be missing.
        EXPECT_THAT(sounding, testing::IsSupersetOf({tones.front(), tones.back()}));
        EXPECT_LE(CountFingers(chord), 4);
        EXPECT_EQ(chord.GetRowCount(), 5) << "the nut and four frets";
    }
    // The set drops duplicates, so the count shows that each of 17 roots has all 24 kinds, 408
    // names in total.
    EXPECT_EQ(names.size(), 17 * kinds.size());
}

TEST(ChordDiagram, IsFoundHoweverAChartSpellsTheChord)
{
    const ChordDiagrams diagrams;
    // The numbers are tones that have to sound, in semitones above the root. An empty list stands
    // for a chord that Take must refuse.
    const std::tuple<const char*, const char*, const char*, std::vector<int>> cases[] = {
        {"", "", "sus", {5, 7}},       {"", "7", "(b9)", {1, 4, 10}},
        {"", "7", "#5", {4, 8, 10}},   {"", "69", "", {2, 4, 9}},
        {"min", "6", "9", {2, 3, 9}},  {"", "9+", "", {2, 4, 8, 10}},
        {"", "9", "sus4", {2, 5, 10}}, {"", "", "odd", {}}};
    for (const auto& [kind, extension, alteration, tones] : cases) {
        constexpr uint8_t A = 6;
        Chord chord;
        chord.SetChordName(A, 0, kind, extension, alteration);
        // Kept from before the call, because Take may fill in the fingers but must leave the
        // chart's own spelling alone.
        const std::string name = chord.BuildChordName(false).ToStdString();
        ASSERT_EQ(diagrams.Take(chord, chord), !tones.empty()) << name;
        EXPECT_EQ(chord.BuildChordName(false).ToStdString(), name);
        if (!tones.empty()) {
            EXPECT_THAT(SoundingTones(chord), testing::IsSupersetOf(tones)) << name;
        }
    }
}

TEST(ChordDiagram, AnotherBassIsTheLowestNote)
{
    const ChordDiagrams diagrams;
    constexpr uint8_t C = 1, D = 2, F = 4, G = 5, A = 6, B = 7;
    const std::tuple<uint8_t, uint8_t, const char*, int> cases[] = {
        {D, F | Chord::Sharp, "", 4}, {C, G, "", 4}, {A, G, "min", 3}, {G, B, "", 4}, {F, G, "", 4}};
    for (const auto& [root, bass, kind, third] : cases) {
        Chord plain, chord;
        plain.SetChordName(root, 0, kind, "", "");
        chord.SetChordName(root, bass, kind, "", "");
        SCOPED_TRACE(chord.BuildChordName(false).ToStdString());
        ASSERT_TRUE(diagrams.Take(chord, plain));
        // The same fingers, but with the bass as root, so a first tone of 0 means that the bass is
        // the lowest note. For D over F sharp a lowest note of 42 gives (42 - 6) % 12 = 0.
        Chord lowest;
        lowest.root = bass;
        lowest.stringsAndRows = chord.stringsAndRows;
        lowest.firstFret = chord.firstFret;
        lowest.strings = chord.strings;
        EXPECT_EQ(SoundingTones(lowest).front(), 0);
        EXPECT_THAT(SoundingTones(chord), testing::IsSupersetOf({0, third}));
        EXPECT_LE(CountFingers(chord), 4);
    }
}

TEST_F(ChordLibrary, NamesTheShapesThatEverybodyKnows)
{
    const struct
    {
        std::vector<int> rows;
        // Only its sign is passed on, as a wish for sharps or for flats: the same search has to
        // answer F#m for 3 and Bb for -1.
        int key;
        const char* name;
    } cases[] = {
        {{0, 3, 2, 0, 1, 0}, 0, "C"},   {{0, 0, 2, 2, 1, 0}, -2, "Am"}, {{0, 0, 0, 2, 1, 2}, 1, "D7"},
        {{1, 3, 3, 2, 1, 1}, 0, "F"},   {{3, 5, 5, 4, 3, 3}, 0, "G"},   {{2, 4, 4, 2, 2, 2}, 3, "F#m"},
        {{0, 1, 3, 3, 3, 1}, -1, "Bb"},
    };
    for (const auto& [rows, key, name] : cases) {
        Chord chord = Fingers(rows);
        FindLibraryChordByShape(chord, library.GetChords(), key > 0, key < 0);
        EXPECT_EQ(chord.BuildChordName(false).ToStdString(), name);
    }

    // Chords are looked up by name here, and the fingers are then copied into asRead. The short
    // spelling of minor has to find the library's longer one.
    Chord asRead;
    asRead.root = 6;
    asRead.kind[0] = 'm';
    ASSERT_GE(library.GetChord(library.FindChord(asRead), asRead), 0) << "the library writes \"min\"";
    EXPECT_TRUE(Fingers({0, 0, 2, 2, 1, 0}).HasSameShape(asRead));
}

TEST(ChordDiagram, OfAUkuleleMovesAlongTheNeck)
{
    // Rows count from the first fret shown, so they are turned into frets of the neck before
    // comparing; a moved diagram may start elsewhere.
    const auto frets = [](const Chord& chord) {
        std::vector<int> frets;
        for (size_t string = 0; string < chord.GetStringCount(); ++string) {
            const int row = chord.GetStringFret(string).row;
            frets.push_back(row == 0 ? 0 : chord.GetFirstFret() + row - 1);
        }
        return frets;
    };
    Chord chord;
    chord.stringsAndRows = 0x45;
    chord.firstFret = 1;
    for (const size_t string : {0, 1, 2})
        chord.SetStringFret(string, 0, Chord::Finger);
    chord.SetStringFret(3, 3, Chord::Finger);
    const Chord inC = chord;
    // The moves add up on the same chord. From 2 2 2 5, five semitones down would pass the nut, so
    // the shape goes an octave up instead: 2 - 5 + 12 = 9.
    for (const auto& [semitones, moved] :
         {std::pair(3, std::vector{3, 3, 3, 6}), {-1, {2, 2, 2, 5}}, {-5, {9, 9, 9, 12}}}) {
        chord.MoveFingers(semitones);
        EXPECT_EQ(frets(chord), moved);
    }
    // Frets 12 12 12 15 are an octave above the start, and the chord comes back to the nut.
    chord.MoveFingers(3);
    EXPECT_EQ(frets(chord), frets(inC));
}

TEST(ChordDiagram, OfFourStringsFollowsANewNameOnItsOwnInstrument)
{
    const auto make = [](const char* kind, uint8_t letter, const std::vector<int>& rows) {
        Chord chord;
        chord.stringsAndRows = 0x45;
        chord.firstFret = 1;
        chord.SetChordName(letter, 0, kind, "", "");
        for (size_t string = 0; string < rows.size(); ++string)
            chord.SetStringFret(string, rows[string], Chord::Finger);
        return chord;
    };
    constexpr uint8_t C = 1, D = 2, E = 3, G = 5, A = 6;
    // All cases have four strings and the instrument only labels failures, so Take has nothing but
    // the name and fingers of the former chord to tell a ukulele from a mandolin.
    const struct
    {
        const char* instrument;
        Chord former;
        Chord expected; ///< without a name where nobody knows the new one
    } cases[] = {{"ukulele", make("", D, {2, 2, 2, 0}), make("", C, {0, 0, 0, 3})},
                 {"ukulele", make("min", A, {2, 0, 0, 0}), make("min", E, {0, 4, 3, 2})},
                 {"ukulele", make("", D, {2, 2, 2, 0}), make("odd", C, {})},
                 {"mandolin", make("", G, {0, 0, 2, 3}), make("", C, {})},
                 {"low strings of a guitar", make("min", E, {0, 0, 0, 0}), make("min", A, {})}};
    const ChordDiagrams diagrams;
    for (const auto& [instrument, former, expected] : cases) {
        // An expected chord made without rows keeps the strings of a fresh Chord, which marks the
        // cases where Take must fail.
        const bool isKnown = expected.strings != Chord().strings;
        Chord chord = former;
        chord.SetChordName(expected.root, 0, expected.kind, "", "");
        EXPECT_EQ(diagrams.Take(chord, former), isKnown) << instrument;
        // After a failure the former fingers have to be still there, not an empty or half-changed
        // diagram.
        EXPECT_TRUE(chord.HasSameDiagram(isKnown ? expected : former)) << instrument;
    }
}

TEST_F(ChordLibrary, TheUsersFileIsReplacedSafely)
{
    const int builtIn = library.Load();
    Chord own = Fingers({0, 3, 2, 0, 3, 0});
    own.SetChordName(1, 3, "", "", "(add9)");
    // A new chord goes behind the built-in ones, so its index equals their number. Adding it again
    // returns the same index and makes no second copy.
    EXPECT_EQ(library.AddChord(own), builtIn);
    EXPECT_EQ(library.AddChord(own), builtIn);
    ASSERT_TRUE(library.Save());
    const QByteArray saved = Contents(path);
    // The length is given because the text contains a zero byte, at which a plain string would
    // end.
    EXPECT_EQ(saved.left(6), QByteArray("glib\0\1", 6));
    // The added chord is the last in the file, so its bytes are taken from the end, however many
    // built-in chords precede it.
    EXPECT_EQ(saved.right(56).left(30).toHex(), "0103"
                                                "00000000"
                                                "000000000000"
                                                "28616464392900000000"
                                                "6700"
                                                "000000130012");

    // Makes the library in memory differ from the file, so the Load below shows which of them
    // survived the failed Save.
    library.RemoveChord(0);
    {
        // The block ends the life of full before the library is loaded again.
        const FullDisk full;
        EXPECT_FALSE(library.Save());
    }
    // The file still holds the chord removed in memory, and own has kept its index.
    EXPECT_EQ(library.Load(), builtIn + 1);
    EXPECT_EQ(library.FindExactChord(own), builtIn);

    // One byte short, cut off soon after the signature, and a signature followed by four bytes of
    // 0xFF: each time Load falls back to the built-in chords alone.
    for (const QByteArray& damaged : {saved.chopped(1), saved.left(8), QByteArray("glib\0\1\xFF\xFF\xFF\xFF", 10)}) {
        Overwrite(damaged);
        EXPECT_EQ(library.Load(), builtIn);
    }
    ASSERT_TRUE(library.Save());
    // The unreadable file is kept under another name when a new one is written. Its 10 bytes are
    // those of the last damaged case, so the order of the cases matters.
    EXPECT_EQ(Contents(path + QStringLiteral(".damaged")).size(), 10);
}

} // namespace

} // namespace vx
