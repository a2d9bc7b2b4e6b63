// Words that are put on a page by hand, as the engines deliver them.

#include "Recognition/ocr/OcrInterpreter.h"

#include "Framework/GuiTest.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/ReadingOcr.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/LyricCorrection.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"
#include "WordListing.h"

#include <gmock/gmock.h>

#include <sstream>

namespace vx {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(ChordNames, AreReadWithTheirUsualMistakes)
{
    // Each word stands beside the name it must yield, or null where it must be refused. "%" is
    // read as a flat, so "A%" gives "Ab". Figures that pile up are merged: "F913" is "F13". A word
    // is refused where a sign has lost its figure, as in "C7#", or where it could be either of
    // two, as in "C4m7", because a wrong chord would be worse to find than a text.
    const std::pair<const char*, const char*> cases[] = {
        {"Cmaj7", "CM7"},
        {"F#m7(b5)", "F#m7(b5)"},
        {"Bbm'", "Bbm7"},
        {"Gadd9)", "G(add9)"},
        {"Eb/G", "Eb/G"},
        {"D/F#", "D/F#"},
        {"C/", "C"},
        {"Cl1", "C11"},
        {"c7", "C7"},
        {"A%", "Ab"},
        {"E1n", "Em"},
        {"Gdhn", "Gdim"},
        {"Co", "Cdim"},
        {"C+", "Caug"},
        {"C7+5", "C7+5"},
        {"D7+", "Daug7"},
        {"Caugmented-ninth9", "Caug9"},
        {"E%augrnented-ninth9", "Ebaug9"},
        {"Caugmented", nullptr},
        {"Gsus4", "Gsus4"},
        {"Dm?", "Dm7"},
        {"DA", nullptr},
        {"All", nullptr},
        {"Al", nullptr},
        {"Am7x", nullptr},
        {"H7", nullptr},
        {"", nullptr},
        {"Cadd9", "C(add9)"},
        {"Caflfl9", "C(add9)"},
        {"Bm7b5", "Bm7(b5)"},
        {"Eb7#9", "Eb7(#9)"},
        {"C7#", nullptr}, // has lost its figure
        {"A7b", nullptr},
        {"C79", nullptr},
        {"C7(b9)(#5)", "C7b9#5"},
        {"E%rn7", "Ebm7"},
        {"Flnaj7", "FM7"},
        {"B%ID", "Bb/D"},
        {"B%s*4", "Bbsus4"},
        {"Aslls4", "Asus4"},
        {"B%'us4", "Bbsus4"},
        {"G7sus4", "G7sus4"},
        {"Gs4", nullptr},
        {"C/*", nullptr},
        {"F##", nullptr},
        {"Ffldim", "F#dim"},
        {"B9maj7", nullptr},
        {"Am9maj7", "Am9(maj7)"},
        {"E%diun7", "Ebdim7"},
        {"F#mag7", "F#M7"},
        {"CM#7", nullptr}, // such as a "Maj" whose letters touch
        {"Addn", nullptr},
        {"Gmi7", "Gm7"},
        {"EMa9", "EM9"},
        {"B%-7", "Bbm7"},
        {"F#-", "F#m"},
        {"A-9", "A-9"},
        {"DmMaj7", "Dm(maj7)"},
        {"Em(maj9)", "Em9(maj7)"},
        {"Cmadd9", "Cm(add9)"},
        {"C6/9", "C6/9"},
        {"Am69/D", "Am6/9/D"},
        {"Emaj79", "EM9"},
        {"C#maj7913", "C#M13"},
        {"F913", "F13"},
        {"F7b913", "F13(b9)"},
        {"G7susb9", "G7susb9"},
        {"C7b9#11b13", "C7b9#11b13"},
        {"E5", "E5"},
        {"D7alt", "D7alt"},
        {"Gm\"", "Gm11"},
        {"A9\"'4", "A9sus4"},
        {"Am7b57", "Am7(b5)"},
        {"Cffmgjq", "C#M9"},
        {"B%7,vs4", "Bb7sus4"},
        {"Bisus4", "Bbsus4"},
        {"E%T#i1", "Eb7(#11)"},
        {"Fm#", nullptr},
        {"E%b9", nullptr}, // a "69"
        {"_Amaj7", "AM7"},
        {"G#us2", nullptr}, // or is the sharp its first "s"?
        {"Am7}5", "Am7(b5)"},
        {"C#n7", "C#m7"},
        {"F7stlS4", "F7sus4"},
        {"C4m7", nullptr}, // a sharp or a flat
        {"B%m@7", "BbM7"},
        {"AT", nullptr},
        {"Bil", nullptr},
        {"E%7#7", nullptr},
    };
    for (const auto& [word, name] : cases) {
        CGuitarChunkData chord;
        ASSERT_EQ(InterpretChordSuffix(word, chord), name != nullptr) << word;
        // A refused word has no name to compare.
        if (name != nullptr) {
            EXPECT_STREQ(chord.BuildChordName(false), name);
        }
    }
}

TEST(Expressions, AreKnownInSpiteOfAMisreadLetter)
{
    for (const char* text : {"cresc.", "crese.", "eresc", "resc,", "cres'c.", "cre*sc"})
        EXPECT_STREQ(LookupExpression(text) != nullptr ? LookupExpression(text)->shown : "none", "cresc.") << text;
    EXPECT_STREQ(LookupExpression("dimln.")->shown, "dimin.");
    EXPECT_STREQ(LookupExpression("cres.")->shown, "cres.") << "unlike what only resembles it";
    for (const char* text : {"rall.", "Rall:", "rall"})
        EXPECT_STREQ(LookupExpression(text)->shown, "rall.") << text;
    // Each misreading must lead to the very entry of its printed form, since pointers are compared
    // here and not texts. "S al Coda" has lost a letter and "D.X. Al Coda" has a wrong one, and
    // both still reach "DS al Coda".
    const std::pair<const char*, const char*> jumps[] = {
        {"D.C. a1 Fine", "DC al Fine"},
        {"D. C. d Fine", "DC al Fine"},
        {"D S. al C da", "DS al Coda"},
        {"S al Coda", "DS al Coda"},
        {"D.X. Al Coda", "DS al Coda"},
        {"ToCoda", "To Coda"},
        {"To Coda -", "To Coda"},
        {"(1)- Coda", "(l) Coda"},
        {"D. S.", "DS"},
        {"d.c.", "D.C."},
    };
    for (const auto& [read, printed] : jumps)
        EXPECT_EQ(LookupExpression(read), LookupExpression(printed)) << read;
    // The long and the short form may be entries of their own, so their values are compared.
    for (const auto& [written, shortened] : {std::pair("Da capo", "D.C."), std::pair("dal Segno", "D.S."),
                                             std::pair("Da Capo al Fine.", "D.C. al Fine")}) {
        ASSERT_NE(LookupExpression(written), nullptr) << written;
        EXPECT_EQ(LookupExpression(written)->value, LookupExpression(shortened)->value) << written;
    }
    // Words that come close to an entry and are something else: "fall" and "ball" differ from
    // "rall" in one letter. "dc" without its dots is refused too, although "d.c." is known.
    for (const char* text : {"crest", "crescent", "cre", "Allegra", "large", "dc", "dc.", "Ds,", "fall", "ball"})
        EXPECT_EQ(LookupExpression(text), nullptr) << text;
}

TEST(MusicTerms, AreWrittenAsMusiciansDo)
{
    // The first six are mended and keep their case, brackets and full stops. Those below the
    // comment must come out as they went in, although some are one letter away from a term, such
    // as "Senate" from "Sonate" and "Allegri" from "Allegro".
    const std::pair<const char*, const char*> cases[] = {
        {"_&dagio", "Adagio"},
        {"SONXTE", "SONATE"},
        {"espressionc", "espressione"},
        {"AndantW.", "Andante."},
        {"(Andantc)", "(Andante)"},
        {"Anegro", "Allegro"}, // letters that touch
        // Words of their own
        {"Allegretto", "Allegretto"},
        {"Senate", "Senate"},
        {"Sonatina", "Sonatina"},
        {"Appassionata", "Appassionata"},
        {"Gavotten", "Gavotten"},
        {"Marche", "Marche"},
        {"Pr\u00E9lude", "Pr\u00E9lude"},
        {"Menuet", "Menuet"},
        {"Quintetto", "Quintetto"},
        {"Allegri", "Allegri"},
        {"douce", "douce"},
        {"Clara", "Clara"},
        {"Chopin", "Chopin"},
        {"mes", "mes"},
        {"160)", "160)"},
    };
    for (const auto& [read, term] : cases) {
        CString word(read);
        CorrectMusicTerm(word, true);
        EXPECT_STREQ(word, term);
    }
    // The comma behind the word survives the correction.
    CString inside("legat0,");
    CorrectMusicTerm(inside, false);
    EXPECT_STREQ(inside, "legato,");
}

TEST(MusicTerms, ADirectionTellsItsMisreadWord)
{
    // The number is the place of the misread word, with -1 for none, and the text is what it
    // should have been. "tune" is mended to "time" between "2nd" and "only"; with "onlv" behind it
    // the phrase is not recognised and nothing is changed.
    const std::tuple<std::vector<CString>, int, const char*> misread[] = {
        {{"sono", "voce"}, 0, "sotto"},       {{"Poco", "nt."}, 1, "rit."}, {{"2nd", "tune", "onlv"}, -1, ""},
        {{"2nd", "tune", "only"}, 1, "time"}, {{"ad", "hb."}, 1, "lib."},
    };
    for (const auto& [words, place, text] : misread) {
        const std::optional<MeantWord> meant = FindMisreadWord(words);
        ASSERT_EQ(meant ? int(meant->place) : -1, place) << words[0] << " " << words[1];
        EXPECT_STREQ(meant ? meant->text : CString(), text);
    }
    // Phrases that are right as they stand, and a single word that has no partner to judge it by.
    for (const std::vector<CString>& right : std::vector<std::vector<CString>>{
             {"Sotto", "voce"}, {"con", "sordina"}, {"mezzo", "voce"}, {"in", "tune"}, {"con", "amore"}, {"voce"}})
        EXPECT_FALSE(FindMisreadWord(right)) << right.back();
}

/// A system of two staves, whose lines lie from 200 to 280 and from 1200 to 1280. Each has two bars of four notes.
class Interpreter : public GuiTest
{
protected:
    // The middles of the notes lie at 212, 462, 712 and 962 in the first bar and at 1212, 1462,
    // 1712 and 1962 in the second, as a head is 24 wide. The positions in the tests are reckoned
    // from these.
    static constexpr int Notes = 8, FirstNote = 200, NoteDistance = 250, LetterWidth = 20;

    // isOneSystem links the staves in pairs. Four staves make two systems of two, while the last
    // of three has no partner and stays alone. distance is measured from the top line of one staff
    // to that of the next.
    explicit Interpreter(bool isOneSystem = true, int staffCount = 2, int distance = 1000)
    {
        for (int staff = 0; staff < staffCount; ++staff)
            table.staves.push_back(page.Staff(100, 2100, 200 + distance * staff));
        // The links have to be set before BuildSystems, which makes the systems from this table.
        for (int staff = 0; isOneSystem && staff + 1 < staffCount; staff += 2)
            table[staff].flags = StaffLink::Below;
        // The result is not used: set was given the runs while the page was still blank, and this
        // brings them up to date. Tests that draw more on the page call it again for the same
        // reason.
        page.Runs();
        set.SetUpStaffGeometry();
        builder.BeginPart();
        builder.BeginPage({}, {}, 300);
        builder.BuildSystems(table);
        // SetCursorToStaff fails behind the last staff, which ends the loop. Each staff is split
        // at 1000 and gets quarter notes from 200 to 1950, four on either side.
        for (int staff = 0; builder.SetCursorToStaff(0, staff); ++staff) {
            builder.SplitBarAt(0, 1000);
            for (int x = FirstNote; x < FirstNote + Notes * NoteDistance; x += NoteDistance) {
                builder.AddStem(0, x, duration::Quarter, 0, true, nullptr);
                builder.AddNoteToStem(MiddlePosition, AccidentalCode::None, 0, {x, 230, x + 24, 250});
            }
        }
    }

    /// Each field between two bars stands at the next note, its first word in the middle of it.
    void Print(int y, const std::string& fields)
    {
        LineResult& line = lines.emplace_back();
        std::istringstream notes(fields);
        std::string field;
        // An empty field prints nothing but still moves on to the next note. "C | | Am" puts its
        // words at the first and third note.
        for (int note = FirstNote + 12; std::getline(notes, field, '|'); note += NoteDistance) {
            std::istringstream words(field);
            int x = 0;
            // Zero means that the field has no word yet. Further words start one letter width
            // behind the one before.
            for (std::string text; words >> text; x = line.back().rect.right + LetterWidth) {
                const int width = int(text.size()) * LetterWidth;
                // A word of two letters is 40 wide and stands from 192 to 232 at the first note.
                // Widths count bytes, so an accented letter takes more room.
                x = x != 0 ? x : note - width / 2;
                line.push_back({{x, y, x + width, y + 30}, text, "", SymbolGroup::Recognized, int(lines.size())});
            }
        }
        // The line gets its bounds and its height of 30 here. A test that moves words after Print
        // changes the boxes in lines but not these bounds.
        infos.push_back({int(lines.size()), 0, BoundsOfLine(line), SymbolGroup::Recognized, {-1, -1}, 30});
    }

    // The arc belongs to the first staff and runs between the middles of the two notes, counted
    // from zero over both bars. The cursor must be set again because the constructor has moved it
    // through the other staves.
    void AddSlur(int firstNote, int lastNote)
    {
        builder.SetCursorToStaff(0, 0);
        const int left = FirstNote + firstNote * NoteDistance + 12, right = FirstNote + lastNote * NoteDistance + 12;
        const int middle = (left + right) / 2;
        builder.AddSlur(0, {{left, 220}, {right, 220}, {middle - 30, 200, middle + 30, 202}, {left, 202, right, 220}});
    }

    // Can be called after all printing is done. The page is ended before the lyrics are corrected,
    // and the correction is applied to the first staff alone, so misread syllables on lower staves
    // remain in the listing.
    WordListing Interpret()
    {
        COcrInterpreter(builder, set).Interpret(lines, infos);
        builder.EndPage();
        CorrectLyrics(*document.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0), &dictionary);
        // In the listing, texts and chords begin with the numbers of staff and bar. Verses begin
        // with the staff and have a bar line between bars; a full stop is a note without a
        // syllable, and "_" one over which the syllable is held.
        return WordListing::Of(document.GetScore());
    }

    // The order of these members matters: set takes the runs of page and refers to table, and
    // builder needs the score of document and the address of dictionary. The table is still empty
    // when set is made, which is why the constructor calls SetUpStaffGeometry after adding the
    // staves.
    DrawnPage page{2400, 2600};
    StaffTable table;
    CLocMgrSet set{page.Runs(), table};
    CScoreDocument document;
    // Tests assign a new dictionary to this object in place, so the pointer that builder holds
    // stays valid.
    OcrWordCorrector dictionary;
    CScoreBuilder builder{document.GetScore(), &dictionary};
    std::vector<LineResult> lines;
    std::vector<LineInfo> infos;
};

TEST_F(Interpreter, ChordsNeedAMajorityAndGetTheirDiagrams)
{
    // The "A" of this line could be a chord, but its neighbours are words. In the next line three
    // of four words are chords, which makes it a line of chords, and "A4" stays text because it
    // names none.
    Print(60, "A tale | of old | | | C");
    Print(140, "C | | A4 | | G7 | | Am");
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.2 G7", "1.2 Am"));
    EXPECT_THAT(score.diagrams, ElementsAre("x32010", "320001", "x02210"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 A tale", "1.1 of old", "1.1 A4"));
}

TEST_F(Interpreter, AChordBesideABarNumberIsOneAndShortDirectionsAreTexts)
{
    // The last word holds two chords without a space and must be split at the second root.
    Print(60, "C | | | G%7 | | E%m7A%maj7");
    Print(140, "17 | Dm | A | | F#@"); // an unread sign behind the name
    // This line lies on the first staff itself, from 200 to 230, and its chord goes to the second
    // one.
    Print(200, "17 | | F");
    Print(300, "R.H. | | | | No. 5 | | x.y.");
    Print(360, "a2");
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords,
                testing::UnorderedElementsAre("1.1 C", "1.1 Gb7", "1.2 Ebm7", "1.2 AbM7", "1.1 Dm", "1.1 A", "2.1 F"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.2 F#?", "1.1 R.H.", "1.2 No. 5", "1.1 a2"));
}

TEST_F(Interpreter, ALetterCloseAboveChordsIsNoneAndNeitherIsAnNC)
{
    // The letter ends 10 pixels above the line of chords and stands right over the "Am", so it
    // becomes a text.
    Print(100, " | | | | B");
    // "N C" comes as two words and is joined, whereas "F#N.C." is one word and is split into a
    // chord and a text.
    Print(140, "C | N C | | | Am | F#N.C.");
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.2 Am", "1.2 F#"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.2 B", "1.1 N.C.", "1.2 N.C."));
}

TEST_F(Interpreter, AChordThatStandsHigherThanTheOthersIsNoRehearsalLetter)
{
    // Below this letter, at the last note, the lower line has no chord. That sets it apart from a
    // letter that stands over one, and it counts as a chord.
    Print(100, " | | | | | | | G");
    Print(140, "C | | Am | | F");
    EXPECT_THAT(Interpret().chords, testing::UnorderedElementsAre("1.1 C", "1.1 Am", "1.2 F", "1.2 G"));
}

TEST_F(Interpreter, OfTwoChordsAtOneNoteTheUpperOneIsNoRehearsalLetter)
{
    Print(100, " | | | | B");
    Print(140, "C | | | | G | | Am");
    // Each word gets one thin stroke of three pixels, so that both lines are equally light and the
    // upper letter does not look bold.
    for (const LineResult& line : lines)
        for (const SymbolResult& word : line)
            page.Fill({word.rect.left + 2, word.rect.top, word.rect.left + 5, word.rect.bottom});
    page.Runs();
    ReadingOcr engine(lines);
    set.textEngine = &engine;
    EXPECT_THAT(Interpret().chords, testing::UnorderedElementsAre("1.1 C", "1.2 B", "1.2 G", "1.2 Am"));
    // engine goes when this body ends, but set belongs to the fixture and lives longer, so it must
    // not keep the pointer.
    set.textEngine = nullptr;
}

TEST_F(Interpreter, AHyphenAmongChordsHasNoFrame)
{
    Print(140, "C | | Am | - | F");
    for (const SymbolResult& word : lines.back())
        if (word.Recognized == "-")
            page.Fill(word.rect); // black on all sides, as a frame is
    page.Runs();
    Interpret();
    // Looks for the sign of a rehearsal mark in the bars themselves, as a frame around the hyphen
    // would have made one.
    for (const CMeasure* measure : document.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0)->GetMeasures())
        EXPECT_EQ(measure->FindChunkByTag(tags::Rehearsal), nullptr);
}

TEST_F(Interpreter, ABoldLetterOverABarlineIsNoChord)
{
    Print(140, "A | Dm7 | F | B | Gm7 | C | Am7");
    const auto moveTo = [&](SymbolResult& word, int left) { word.rect = {left, 140, left + LetterWidth, 170}; };
    // The "A" now stands from 150 to 170, before the first head at 200, and the "B" from 1090 to
    // 1110, between the fourth and fifth note.
    moveTo(lines.back()[0], FirstNote - 50); // before the first note
    moveTo(lines.back()[3], 1100 - LetterWidth / 2);
    for (const SymbolResult& word : lines.back())
        for (int x = word.rect.left + 2; x < word.rect.right; x += LetterWidth / 2) {
            // The "C" is as bold as the other two but stays at its note, and it remains a chord.
            // Bold print alone does not make a letter a text.
            const bool isBold = word.Recognized == "A" || word.Recognized == "B" || word.Recognized == "C";
            page.Fill({x, word.rect.top, x + (isBold ? 5 : 3), word.rect.bottom});
        }
    page.Runs();
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 Dm7", "1.1 F", "1.2 Gm7", "1.2 C", "1.2 Am7"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 A", "1.2 B"));
}

TEST_F(Interpreter, ChordsBetweenTheNumbersOfEndingsAreChords)
{
    // The numbers belong to the brackets of the endings. They must neither outvote the two chords
    // nor turn up in their names.
    Print(140, "1 Fm | - | 2 | F#m");
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 Fm", "1.1 F#m"));
}

TEST_F(Interpreter, APieceOfABarlineIsNoLetterInAFrame)
{
    Print(140, "C | G7 | Am | F | Dm | G7");
    Print(600, "dolce | | | l | | | !");
    // Word 0 is "dolce". The other two become bars of 10 by 50 pixels, and the black drawn around
    // them is two pixels wider on each side, so there is no white inside as a frame would have.
    for (const size_t word : {1, 2}) {
        CRect& piece = lines.back()[word].rect;
        piece = {piece.left, 590, piece.left + 10, 640};
        page.Fill({piece.left - 2, 590, piece.right + 2, 640});
    }
    page.Runs();

    EXPECT_THAT(Interpret().texts, ElementsAre("1.1 dolce"));
}

TEST_F(Interpreter, EachButtonUnderTheBassOfAnAccordionIsATextOfItsOwn)
{
    // The words stand below the second staff at neighbouring notes, where ordinary words would be
    // joined into one text. The dash at the end yields nothing.
    Print(1320, "F | M | M | C | 7 | 7 | Gmm | -");
    ReadingOcr reader(lines);
    set.textEngine = &reader;

    EXPECT_THAT(Interpret().texts, ElementsAre("2.1 F", "2.1 M", "2.1 M", "2.1 C", "2.2 7", "2.2 7", "2.2 Gmm"));
}

TEST_F(Interpreter, NoOtherSignTakesThePlaceOfAChordThatIsSure)
{
    Print(140, "C | E% | G | F | Em");
    // Other signs were found at the places of "E%", "G" and "Em". The single letter gives way to
    // its sign; the two chords with more than a root hold their place.
    for (const size_t word : {1, 2, 4})
        set.trash.AddRect(0, lines.back()[word].rect);
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.1 Eb", "1.1 F", "1.2 Em"));
}

TEST_F(Interpreter, AChordThatHasLostItsBassIsNoOther)
{
    Print(140, "C | G7 | D/ | F, A | Am | E7");
    // The gap between "F," and "A" shrinks from 20 to 10 pixels, so they count as one word. It is
    // no chord, and the letters in it must not be taken for chords on their own.
    for (SymbolResult& word : lines.back())
        if (word.Recognized == "F,")
            word.rect.right += LetterWidth / 2;
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.1 G7", "1.2 Am", "1.2 E7"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 D/?", "1.1 F,A"));
}

TEST_F(Interpreter, PartsOfAChordThatStandALittleApartAreOneName)
{
    Print(140, "C | B /D | A sus4 | D/ F# | A | E m");
    // These words end 10 pixels before the next instead of 20, which is close enough to be one
    // name. The "E" keeps its full distance from the "m" and is a chord by itself.
    for (SymbolResult& word : lines.back())
        if (word.Recognized == "A" || word.Recognized == "B" || word.Recognized == "D/")
            word.rect.right += LetterWidth / 2;
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.1 B/D", "1.1 Asus4", "1.1 D/F#", "1.2 A", "1.2 E"));
}

TEST_F(Interpreter, ExpressionsBecomeTheirElementsUnlessTheyWereFoundAsSymbols)
{
    // The "p" has already been found as a symbol in the place where the line below prints it. It
    // must not be entered again, so the one dynamic expected is that of "mf".
    set.dynamics.p.AddRect(0, {FirstNote, 300, FirstNote + 24, 330});
    Print(120, "ALLEGRO molto | | poco rit. | | a tempo | | | D.C. al Fine");
    Print(300, "p | mf | cre-s~c | | F | dim,");
    const WordListing score = Interpret();

    EXPECT_THAT(score.expressions,
                testing::UnorderedElementsAre("1.1 tempo 5 ALLEGRO molto", "1.1 accelerando 9 poco rit.", "1.2 tempo 9",
                                              "1.2 jump 3", "1.1 dynamic 7", "1.1 crescendo 1", "1.2 crescendo 2"));
    EXPECT_THAT(score.texts, IsEmpty());
    EXPECT_THAT(score.verses, IsEmpty());
}

TEST_F(Interpreter, TwoChangesKeepTheWordThatJoinsThem)
{
    // The joining word stays with the first change, and the second begins behind it. In the line
    // below, "legato" is no change, so there the "e" goes with the text that follows.
    Print(120, "cresc. e rit. | | | | dim. e molto rit.");
    Print(1320, "cresc. e legato");
    const WordListing score = Interpret();
    EXPECT_THAT(score.expressions,
                testing::UnorderedElementsAre("1.1 crescendo 1 cresc. e", "1.1 accelerando 9", "1.2 crescendo 2 dim. e",
                                              "1.2 accelerando 9 molto rit.", "2.1 crescendo 1"));
    EXPECT_THAT(score.texts, ElementsAre("2.1 e legato"));
}

TEST_F(Interpreter, ADashedLineBehindADirectionEndsIt)
{
    // The dashes show how far a direction reaches and are not part of its text. In the second line
    // the figure before them disappears as well.
    Print(120, "smorzando ------__ | | | dolce");
    Print(1120, "8------ legato");
    EXPECT_THAT(Interpret().texts, ElementsAre("1.1 smorzando", "1.1 dolce", "2.1 legato"));
}

TEST_F(Interpreter, WordsFarApartAreNoMisreadDirection)
{
    // "colla" and "rit." stand three notes apart, which is too far for the rule that mends a word
    // by its partner.
    Print(120, "colla voce | | | rit.");
    const WordListing score = Interpret();
    EXPECT_THAT(score.expressions, ElementsAre("1.1 accelerando 9")) << "no \"poco rit.\"";
    EXPECT_THAT(score.texts, ElementsAre("1.1 colla voce"));
}

TEST_F(Interpreter, ADynamicIsNoLetterOfItsDirection)
{
    // The letters in front are split off as dynamics where a direction remains behind them.
    // "pianoforte" also begins with a "p", but it is a word of its own and stays whole.
    Print(300, "pespressivo | | | mfdolce | | | pianoforte");
    const WordListing score = Interpret();

    EXPECT_THAT(score.expressions, ElementsAre("1.1 dynamic 5", "1.1 dynamic 7"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 espressivo", "1.1 dolce", "1.2 pianoforte"));
}

TEST_F(Interpreter, TallLettersThatAreHeadsOfNotesAreNoText)
{
    Print(100, "did | | | loud");
    for (SymbolResult& word : lines.back())
        word.rect.bottom = word.rect.top + 90;
    // The first word fills the place of a stem with two heads, from 110 to 130 and from 150 to
    // 170, which lie inside its box of 90 pixels in height. "loud" is just as tall but has no
    // heads behind it.
    CLocStem chord = CLocStem::At({FirstNote, 110, FirstNote + 3, 240});
    chord.AddStemlessNote(-8, {FirstNote, 110, FirstNote + 24, 130});
    chord.AddStemlessNote(-4, {FirstNote, 150, FirstNote + 24, 170});
    // The boxes of the heads are worked out from the added notes, and that has to be done before
    // the stem is handed to set.
    chord.UpdateNoteRects();
    set.InsertStemRecord(0, chord);
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, ElementsAre("1.1 loud"));
}

TEST_F(Interpreter, ShortDirectionsAreWrittenAsTheyArePrintedAndAFineDayIsNoEnd)
{
    Print(60, "V S. | | m.d | | N o. 5 | | I st");
    Print(120, "RH | | a 2 | | VS | | mf");
    Print(90, "senza rit. | | r.h.");
    Print(20, "A Fine Day | | | | Coda ad lib.");
    Print(160, "8 a tempo | | | O 1998 by me");
    Print(190, "| | -tacet");
    Print(220, "Copyright m7b5 2024 Wren");
    Print(250, "Edition m7b5 2025 Finch");
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, testing::UnorderedElementsAre(
                                 "1.1 V.S.", "1.1 m.d.", "1.2 No. 5", "1.2 1st", "1.1 RH", "1.1 a 2", "1.2 V.S.",
                                 "1.1 A Fine Day", "1.1 © 1998 by me", "1.1 senza rit.", "1.1 r.h.", "1.1 tacet",
                                 "1.2 Coda ad lib.", "1.1 Copyright © 2024 Wren", "1.1 Edition © 2025 Finch"));
    EXPECT_THAT(score.expressions, testing::UnorderedElementsAre("1.2 dynamic 7", "1.1 tempo 9"));
}

TEST_F(Interpreter, AFingerIsNoOctaveLineWithALetterFarBehindIt)
{
    // The first letter stands 20 pixels behind its figure and makes an octave sign with it. The
    // second is a whole note away, so one octave is expected and not two.
    Print(160, "8 a | | | 8 | a");

    EXPECT_THAT(Interpret().expressions, ElementsAre("1.1 octave 5"));
}

TEST_F(Interpreter, BareStrokesAreLettersOrNumbersAsTheirLineWantsIt)
{
    // The same strokes are "Il" before a name, "II" behind "Heft" and "1" before "solo". Among
    // syllables, "1a" and "1ui" become "la" and "lui".
    Print(20, "II Pompeo");
    Print(100, "I solo | | | I. solo");
    Print(60, "Heft ll: Piu calmo | | | | A11 rights, | | | I.H.");
    Print(320, "II | suo - | no | vo - | 1a | a | 1ui | ll");
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 Il Pompeo", "1.1 Heft II: Più calmo", "1.2 All rights,",
                                                           "1.2 l.H.", "1.1 1 solo", "1.1 I. solo"));
    EXPECT_THAT(score.verses, ElementsAre("1: Il suo- no vo- | la a lui Il"));
}

TEST_F(Interpreter, ATempoTakesInItsNeighboursButIsAWordInATitle)
{
    // "Poco" before the tempo and "cantabile" behind it belong to its text. "rit." is an
    // expression of its own, and what stands in brackets stays apart from "Andante".
    Print(120, "Poco adagio, cantabile | | | | rit. Andante (circa 60)");
    Print(520, "Allegro ma non troppo | | | | Un poco lento");
    Print(20, "Andante und Rondo");
    // At 90 pixels the letters are three times as tall as those of the tempos, so this line is a
    // heading although it starts with a tempo word.
    for (SymbolResult& word : lines.back())
        word.rect.bottom = word.rect.top + 90;
    const WordListing score = Interpret();

    EXPECT_THAT(score.expressions,
                testing::UnorderedElementsAre("1.1 tempo 3 Poco adagio, cantabile", "1.2 accelerando 9", "1.2 tempo 4",
                                              "1.1 tempo 5 Allegro ma non troppo", "1.2 tempo 1 Un poco lento"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 Andante und Rondo", "1.2 (circa 60)"));
}

TEST_F(Interpreter, ATempoInTheMiddleOfTheHeadIsATitle)
{
    Print(40, "| | | Andante in G");
    Print(60, "| | | | Allegro");
    Print(150, "| | | | Presto");
    Print(20, "| | | A tempo study");
    // Moves each of these lines so that its middle is at 1100, halfway between the ends of the
    // staff at 100 and 2100.
    for (const size_t line : {0, 1, 2, 3}) {
        const int shift = 1100 - BoundsOfLine(lines[line]).Center().x;
        for (SymbolResult& word : lines[line])
            word.rect.left += shift, word.rect.right += shift;
    }
    // Printed after the others were moved, so it stays at the first note and is a tempo. "Presto"
    // is one too although it is centred: it ends 20 pixels above the staff, below the other three.
    Print(60, "Lento");
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 Andante in G", "1.1 Allegro", "1.1 A tempo study"));
    EXPECT_THAT(score.expressions, testing::UnorderedElementsAre("1.1 tempo 7", "1.1 tempo 1"));
}

TEST_F(Interpreter, ALetterAmongTheWordsOfACreditIsNoDynamic)
{
    // "P" and "D" stand at notes of their own, as dynamics would, but share their line with words
    // of a credit.
    Print(40, "| | | | | P | D | copied by Margaret");
    EXPECT_THAT(Interpret().expressions, IsEmpty());
}

TEST_F(Interpreter, ABoldTempoTakesNoThinDirection)
{
    Print(120, "Allegro molto leise | | | Gently flowing leise");
    // The strokes of "leise" are three pixels wide and those of the other words five. The change
    // in weight ends both the tempo and the bold text in front of it.
    for (const SymbolResult& word : lines.back())
        for (int x = word.rect.left + 2; x < word.rect.right; x += LetterWidth / 2)
            page.Fill({x, word.rect.top, x + (word.Recognized == "leise" ? 3 : 5), word.rect.bottom});
    page.Runs();
    const WordListing score = Interpret();

    EXPECT_THAT(score.expressions, ElementsAre("1.1 tempo 5 Allegro molto"));
    EXPECT_THAT(score.texts, testing::UnorderedElementsAre("1.1 leise", "1.1 Gently flowing", "1.2 leise"));
}

TEST_F(Interpreter, SyllablesHangOnTheirNotesAndAreCorrected)
{
    // The bar in an entry marks where the word may be divided. With it "hcav" is recognised as the
    // first half of "heaven", whose other half follows two notes later.
    dictionary = OcrWordCorrector(WordList("heav|en\n"));
    Print(320, "My | spi - | rit | finds | so | fine | a | ho*me");
    // The field "to the" puts two words at one note, yet each gets its own in the result. The row
    // of underscores holds "sky" over the next note, and the stray "4" is no syllable.
    Print(380, "hcav - - | | en _ | | to the | sk~y ___________ | | 4");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: My spi- rit finds | so fine a home", "1: heav- . en _ | to the sky _ ."));
    EXPECT_THAT(score.expressions, IsEmpty());
    EXPECT_THAT(score.texts, IsEmpty());
}

TEST_F(Interpreter, AVerseMayTouchItsStaff)
{
    // The words begin at 274 and the lowest line of the staff is at 280, so the two overlap by a
    // few pixels.
    Print(274, "My | spi - | rit | finds | so | fine | a | home");

    EXPECT_THAT(Interpret().verses, ElementsAre("1: My spi- rit finds | so fine a home"));
}

TEST_F(Interpreter, NumbersOfVersesStandBeforeTheirFirstSyllables)
{
    // The number is centred at the first note, which pushes the first word to the right. Both must
    // stay together as one syllable, or all that follow could slip by a note.
    Print(320, "1. My | spi - | rit | finds | so | fine | a | home");
    Print(380, "2. The | lamp | up - | on | the | wall | still | burns");

    EXPECT_THAT(Interpret().verses, ElementsAre("1: 1. My spi- rit finds | so fine a home",
                                                "1: 2. The lamp up- on | the wall still burns"));
}

TEST_F(Interpreter, AFermataIsNoSyllable)
{
    Print(320, "sing - | ing | loud | LN");
    CLocStem held;
    held.marks = NoteMark::FermataAbove;
    held.markRects[MarkIndex(NoteMark::FermataAbove)] = lines.back().back().rect;
    // The mark is stored with the lower staff although the line of words hangs below the upper
    // one. What counts is that its box is that of the "LN", which therefore yields no syllable at
    // the fourth note.
    set.StaffData(1).stems.push_back(held);

    EXPECT_THAT(Interpret().verses, ElementsAre("1: sing- ing loud . |"));
}

/// Its staves stand so close that the words between them are nearer to the lower one.
class InterpreterOfChoir : public Interpreter
{
protected:
    // With 260 between them the staves lie from 200 to 280 and from 460 to 540.
    InterpreterOfChoir() : Interpreter(true, 2, 260) {}
};

TEST_F(InterpreterOfChoir, AVerseWithoutHyphensIsSungToTheStaffAboveIt)
{
    // The line ends 40 pixels above the lower staff and begins 110 below the upper one. Although
    // the lower is nearer, words are sung to the staff above them.
    Print(390, "Row | row | row | your | boat | and | go | home");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat and go home"));
    EXPECT_THAT(score.texts, IsEmpty());
}

TEST_F(InterpreterOfChoir, TheLastSyllableOfALowerVerseMayBeNearerToThePiano)
{
    // This link, together with the place below the first staff, lets one syllable pass as a verse.
    table[1].marginShapeLinks = StaffLink::Below;
    Print(390, "| den.");
    EXPECT_THAT(Interpret().verses, ElementsAre("1: . den. . . |"));
}

/// Two systems of such staves.
class InterpreterOfHymn : public Interpreter
{
protected:
    // The staves begin at 200, 460, 720 and 980. The first two are one system and the last two the
    // other, whose bars are the third and fourth.
    InterpreterOfHymn() : Interpreter(true, 4, 260) {}
};

TEST_F(InterpreterOfHymn, AFewWordsAreSungWhereOtherSystemsHaveTheirVerse)
{
    Print(390, "Row | row | row | your | boat | and | go | home");
    // Four words are few for a verse. They stand 110 pixels below the upper staff of their system,
    // just as the full verse does in the first one, and so they continue it.
    Print(910, "now | we | go | home");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat and go home | now we go home |"));
    EXPECT_THAT(score.texts, IsEmpty());
}

/// The third staff is a system of its own.
class InterpreterOfEnsemble : public Interpreter
{
protected:
    // The pairing in the base class leaves the third staff, from 2200 to 2280, without a partner.
    InterpreterOfEnsemble() : Interpreter(true, 3) {}
};

TEST_F(InterpreterOfEnsemble, ACrescendoBetweenSystemsBelongsToTheNearerOne)
{
    Print(1985, "cresc. | | | | dim.");
    // "dim." moves up to 1385, about 100 pixels below the second staff. "cresc." stays at 1985,
    // some 700 below that staff but fewer than 200 above the third, and goes with the lower
    // system.
    lines.back().back().rect.top -= 600, lines.back().back().rect.bottom -= 600;
    const WordListing score = Interpret();

    EXPECT_THAT(score.expressions, testing::UnorderedElementsAre("2.3 crescendo 1", "2.2 crescendo 2"));
}

/// The two staves are two systems with one staff each.
class InterpreterOfSong : public Interpreter
{
protected:
    // Nothing links the staves here, so the second one carries on the music of the first: its bars
    // are the third and fourth of the same staff, and its words continue the same verses.
    InterpreterOfSong() : Interpreter(false) { set.options.lyricsOutsideSystems = true; }
};

TEST_F(InterpreterOfSong, AVerseKeepsItsRowWhereTheOneAboveItIsSilent)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    // The line is 180 pixels below the top of its staff, as the second verse is in the first
    // system. It belongs to that verse although it is the uppermost here.
    Print(1380, "so | | fine");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat a- way now | |",
                                          "1: Life is but a | dream I know and | so . fine . |"));
    EXPECT_THAT(score.expressions, IsEmpty());
}

TEST_F(InterpreterOfSong, AStrokeBeforeTheFirstWordIsTheNumberOfTheVerse)
{
    // The same "I." is a "1." before the first word, where the line below has its "2.", and stays
    // a letter at the end of the line.
    Print(320, "I. Row | row | row | your | boat | and | so | I.");
    Print(380, "2. Life | is | but | a | dream | and | so | I.");

    EXPECT_THAT(Interpret().verses, ElementsAre("1: 1. Row row row your | boat and so I. | |",
                                                "1: 2. Life is but a | dream and so I. | |"));
}

TEST_F(InterpreterOfSong, TheNumberOfAVerseMayTouchItsFirstWord)
{
    Print(320, "l.Row | row | row | your | boat | and | so | on");
    // Behind the number, the figure that touches it is a letter: "2.1" is "2.I" and "3.0h," is
    // "3.Oh,".
    Print(380, "2.1 | am | in | a | dream | and | so | on");
    Print(440, "3.0h, | no, | it | is | a | boat | and | so");

    EXPECT_THAT(Interpret().verses,
                ElementsAre("1: 1.Row row row your | boat and so on | |", "1: 2.I am in a | dream and so on | |",
                            "1: 3.Oh, no, it is | a boat and so | |"));
}

TEST_F(InterpreterOfSong, ATempoIsForTheSystemBelowItThoughTheOneAboveIsNearer)
{
    // The line begins 280 pixels below the first staff and ends 610 above the second. Its tempo
    // still goes to the lower system, and so does the text beside it, but "Fine" closes the music
    // above.
    Print(560, "Meno mosso | | | Allegro | | | | Fine");
    Print(330, "Allegretto");
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, ElementsAre("1.3 Meno mosso"));
    EXPECT_THAT(score.expressions, testing::UnorderedElementsAre("1.1 tempo 6", "1.3 tempo 5", "1.2 jump 5"));
}

TEST_F(InterpreterOfSong, ALoneLetterInTheRowOfALowerVerseIsItsUpbeat)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    Print(1320, "Row | row | row | your | boat | a - | way | now");
    // The letter stands 180 pixels below the top of its staff, in the row of the second verse, and
    // at the last note. An "A" alone could also be a chord or a mark, but here it begins the next
    // line of the verse.
    Print(1380, "| | | | | | | A");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, testing::Contains("1: Life is but a | dream I know and | | . . . A"));
    EXPECT_THAT(score.texts, IsEmpty());
}

TEST_F(InterpreterOfSong, OnlyOneVerseIsThatWhichHadNotEnded)
{
    Print(320, "Row | row | row | your | boat | and | go | home.");
    Print(380, "Life | is | but | a | dream | of | your | riv -");
    // The row is that of the first verse, which has ended with "home.". The second broke off at
    // "riv-", so the syllable is given to it.
    Print(1320, "er");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat and go home. | |",
                                          "1: Life is but a | dream of your riv- | er . . . |"));
}

TEST_F(InterpreterOfSong, ADirectionFarBelowTheVersesIsNoVerse)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    // This row is 140 pixels below the second verse, while the verses are 60 apart.
    Print(520, "with feeling");
    for (SymbolResult& word : lines.back()) // as directions do, it begins at its note
        word.rect.left += 2 * LetterWidth, word.rect.right += 2 * LetterWidth;
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, testing::SizeIs(2));
    EXPECT_THAT(score.texts, ElementsAre("1.1 with feeling"));
}

TEST_F(InterpreterOfSong, AFewSlantedWordsCloseBelowTheVersesAreNoVerse)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    Print(1320, "Life | is | but | a | dream | a - | way | now");
    Print(1380, "Plus | lent");
    // Counts every letter as slanted, as directions often are. The row is where the second verse
    // would stand, so the place alone would speak for a verse.
    for (SymbolResult& word : lines.back())
        word.iItalic = word.Recognized.GetLength();
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, testing::Not(testing::Contains(testing::HasSubstr("Plus"))));
    EXPECT_THAT(score.texts, testing::Not(IsEmpty()));
}

TEST_F(InterpreterOfSong, AFewWordsBelowAsManyVersesAsElsewhereAreADirection)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    // Just 5 pixels separate this row from the second verse. The other system has two verses and
    // no third, so a third row with two words is a direction.
    Print(415, "mezza | voce");
    Print(1320, "Row | row | row | your | boat | a - | way | now");
    Print(1380, "Life | is | but | a | dream | I | know | and");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, testing::SizeIs(2));
    EXPECT_THAT(score.texts, testing::Contains(testing::HasSubstr("mezza")));
}

TEST_F(InterpreterOfSong, TheNameOfASectionIsNoVerse)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    Print(1320, "Life | is | but | a | dream | a - | way | now");
    // The word stands in the row of the second verse at the start of the line, but it names the
    // section that follows.
    Print(1380, "Refrain");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, testing::Not(testing::Contains(testing::HasSubstr("Refr"))));
    EXPECT_THAT(score.texts, testing::Contains(testing::HasSubstr("Refrain")));
}

TEST_F(InterpreterOfSong, VersesThatStandLowerTogetherAreTheSame)
{
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    // Both rows are 60 pixels lower than in the first system. This one is where the second verse
    // was, so going by the distance from the staff alone would shift each verse by one.
    Print(1380, "gent - | ly | down | the | stream | we | go");
    Print(1440, "so | is | all | that | we | can | see");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat a- way now | gent- ly down the | stream we go .",
                                          "1: Life is but a | dream I know and | so is all that | we can see ."));
}

// Three systems of one staff each, at 200, 1200 and 2200, so that a line of words can have a
// neighbour both before and behind it.
class InterpreterOfLongSong : public Interpreter
{
protected:
    InterpreterOfLongSong() : Interpreter(false, 3) { set.options.lyricsOutsideSystems = true; }
};

TEST_F(InterpreterOfLongSong, ALineBelongsToTheVerseWhoseWordsGoOnBeforeAndBehindIt)
{
    Print(320, "Row | row | row | your | boat | a - | way | to");
    Print(380, "Life | is | but | a | dream | of | si - | lent");
    // The line is in the row of the first verse and ends with "mead-". Its other half, "ow",
    // begins the second verse of the last system, so this line belongs to the second verse, and
    // the first one is silent in these bars.
    Print(1320, "rest | and | of | sing - | ing | in | the | mead -");
    Print(2320, "all | the | sea | and | the | land | and | home");
    Print(2380, "ow | so | fine | and | so | green | and | wide");
    const WordListing score = Interpret();

    ASSERT_THAT(score.verses, testing::SizeIs(2));
    EXPECT_THAT(score.verses[0], testing::HasSubstr("a- way to | | | all the sea and |"));
    EXPECT_THAT(score.verses[1], testing::HasSubstr("si- lent | rest and of sing- | ing in the mead- | ow so"));
}

TEST_F(InterpreterOfSong, NoWordGoesOnWithACapital)
{
    Print(320, "Row | row | row | your | boat | and | go | ev -");
    Print(380, "Life | is | but | a | dream | of | your | heart.");
    // The first verse broke off at "ev-" and would be the one to continue, but a word that starts
    // with a capital cannot be the rest of another. The line goes to the second verse, which has
    // ended with "heart.".
    Print(1320, "Night | falls");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat and go ev- | |",
                                          "1: Life is but a | dream of your heart. | Night falls . . |"));
}

TEST_F(Interpreter, SyllablesWithoutTheirHyphenAreOneWordIfTheyAreNoneAlone)
{
    // "meadow" is listed with its division and "ow" is no word, so "mead" gets a hyphen before
    // "ow,". "togae" is listed without a division and "meadows" not at all, so those stay apart.
    // "to" and "day" are words of their own and are not joined to "today".
    dictionary = OcrWordCorrector(WordList("day\nmead\nmead|ow\nto\ntoday\ntogae\n"));
    Print(320, "to | gae | mead | ows, | mead | ow, | to | day");
    for (SymbolResult& word : lines.back())
        word.SureLetters = CString('!', word.Recognized.GetLength());
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: to gae mead ows, | mead- ow, to day"));
}

TEST_F(Interpreter, SyllablesThatTouchGoToTheirNotesUnlessASlurHoldsThem)
{
    Print(320, "wir | summen | | leise | summen | | wir.Nun | ");
    for (const size_t word : {1, 3, 4}) { // over the two notes from there on
        CRect& box = lines.back()[word].rect;
        // The box starts half a note before the first of its two notes and is two notes wide. The
        // first "summen" stretches from 337 to 837, over the notes at 462 and 712.
        box.left = FirstNote + 12 + (word == 1 ? 1 : word == 3 ? 4 : 6) * NoteDistance - NoteDistance / 2;
        box.right = box.left + 2 * NoteDistance;
    }
    // The slur joins the notes below the second "summen", so that word is sung on the first of
    // them and is not divided.
    AddSlur(4, 5);
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: wir sum- men leise | summen . wir. Nun"));
}

TEST_F(Interpreter, TwoWordsThatPrintLeavesNoSpaceBetweenStayTwo)
{
    Print(320, "our | throughstorms | | and | dark | throughstorms | | ");
    for (const auto& [word, shift] : {std::pair(1, -15), std::pair(4, 10)}) { // One has pushed the other aside.
        CRect& box = lines.back()[word].rect;
        // The shifts of -15 and 10 pixels take the words out of the exact middle of their notes.
        // The gap between the two words must be found all the same.
        box.left = FirstNote + 12 + (word == 1 ? 1 : 5) * NoteDistance - NoteDistance / 2 + shift;
        box.right = box.left + 2 * NoteDistance;
    }
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: our through storms and | dark through storms ."));
}

TEST_F(Interpreter, WordsWithoutASpaceGoToTheirNotesAlsoWhereAnotherStandsBetweenThose)
{
    Print(320, "our | darkcold | | | and | way | through | storms");
    CRect& box = lines.back()[1].rect; // Each word is in the middle below its note.
    // The box runs from 212 to 1212. Its halves have their middles at 462 and 962, which are the
    // second and fourth note, so the third one at 712 gets nothing.
    box.left = FirstNote + 12;
    box.right = box.left + 4 * NoteDistance;
    EXPECT_THAT(Interpret().verses, ElementsAre("1: our dark . cold | and way through storms"));
}

TEST_F(Interpreter, NoSyllableBeginsWithConsonantsThatCannotBeSung)
{
    Print(320, "oh | Glorence | | hear | me");
    CRect& box = lines.back()[1].rect; // so far left that "Glore-nce" would fit the notes best
    // The box runs from 324 to 824, or 62.5 for a letter. "Glore" and "nce" would have their
    // middles about 18 pixels from the notes, "Glo" and "rence" about 44. The distance favours the
    // wrong place, and as "nce" cannot be sung, the word stays whole.
    box.left = FirstNote + 12 + NoteDistance - 138;
    box.right = box.left + 2 * NoteDistance;
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: oh Glorence . hear | me . . ."));
}

TEST_F(Interpreter, ASyllableThatIsHeldBeginsBelowItsFirstNoteAndNoneBelowTheNext)
{
    Print(320, "wir | heute | | | | gehn | froh | durch Wald");
    CRect& close = lines.back()[1].rect;
    // The box starts at the head of the second note. The slur there holds "heu" over the third,
    // and "te" falls to the fourth.
    close = {FirstNote + NoteDistance, 320, FirstNote + NoteDistance + 617, 350}; // "te" is in the middle of its note
    lines.back()[2].rect.left -= NoteDistance;                                    // nearer to the slurred one
    AddSlur(1, 2);
    // "gehn" now reaches back to the first note of this slur. It must be put there, since a note
    // inside a slur begins no syllable.
    AddSlur(4, 5);
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: wir heu- . te | gehn . froh durch Wald"));
}

TEST_F(Interpreter, ASlurOverAPhraseHoldsNoSyllable)
{
    Print(320, "our | way | throughstorms | | and | dark | and | cold");
    CRect& close = lines.back()[2].rect;
    close.left = FirstNote + 12 + 2 * NoteDistance - NoteDistance / 2, close.right = close.left + 2 * NoteDistance;
    // The slur covers all eight notes and therefore groups a phrase. If it counted as holding a
    // syllable, the two words that touch could not be divided.
    AddSlur(0, 7);
    EXPECT_THAT(Interpret().verses, ElementsAre("1: our way through storms | and dark and cold"));
}

TEST_F(Interpreter, AhIsNoChordInAFlat)
{
    // Among syllables "A%" is a misread "Ah", although the same signs are an A flat in a line of
    // chords.
    Print(320, "A% | mm | oh | Ah | | A% | ooh | so");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Ah mm oh Ah | . Ah ooh so"));
    EXPECT_THAT(score.chords, IsEmpty());
}

TEST_F(Interpreter, AChordInTheRowOfAVerseIsNotSung)
{
    Print(140, "C | G7");
    // A chord leaves its note without a syllable, and "G7(b9)so" is split so that the chord and
    // the word each get their place.
    Print(320, "My | spi - | rit | E7(b9) | finds | G7(b9)so | fine | Am7");
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, ElementsAre("1.1 C", "1.1 G7", "1.1 E7(b9)", "1.2 G7(b9)", "1.2 Am7"));
    EXPECT_THAT(score.verses, ElementsAre("1: My spi- rit . | finds so fine ."));
}

TEST_F(Interpreter, AThinLineBehindAWordHoldsItOverItsNotes)
{
    Print(320, "Row | row | | | gent - | ly | down | the");
    // The line is two pixels thick and runs from 500 to 970, past the middle of the fourth note at
    // 962. Both the third and the fourth note are held.
    page.Fill({FirstNote + NoteDistance + 50, 348, FirstNote + 3 * NoteDistance + 20, 350});
    page.Runs();
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row _ _ | gent- ly down the"));
}

TEST_F(Interpreter, AFewSyllablesAreSungWhenTheyAreHeld)
{
    Print(320, "1.3.Ky | | | ri | | | e");
    Print(380, "2.Chri | | | ste");
    // Both lines begin 8 pixels behind the first word of their row and end at 720, just past the
    // third note. Without them, two or three scattered words would be too little for a verse.
    for (const CRect& line : {CRect(FirstNote + 80, 348, FirstNote + 2 * NoteDistance + 20, 350),
                              CRect(FirstNote + 80, 408, FirstNote + 2 * NoteDistance + 20, 410)})
        page.Fill(line);
    page.Runs();
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: 1.3.Ky _ _ ri | . . e .", "1: 2.Chri _ _ ste |"));
    EXPECT_THAT(score.texts, IsEmpty());
}

TEST_F(Interpreter, OneSyllableIsSungWhenItIsHeldWhileOthersSing)
{
    set.options.lyricsOutsideSystems = true;
    Print(320, "Row | row | row | your | boat | and | go | home");
    Print(1320, "ly");
    // The line reaches the third note. It is what makes a verse of a single syllable, together
    // with the full verse on the staff above.
    page.Fill({FirstNote + 40, 1342, FirstNote + 2 * NoteDistance + 20, 1344});
    page.Runs();
    EXPECT_THAT(Interpret().verses, ElementsAre("1: Row row row your | boat and go home", "2: ly _ _ . |"));
}

TEST_F(Interpreter, TheLineOfAHeldSyllableIsFoundCloseBehindItsLastLetter)
{
    set.options.lyricsOutsideSystems = true;
    Print(320, "Row | row | row | your | boat | and | go | home");
    Print(1320, "dreams");
    CRect& word = lines.back()[0].rect;
    word.right = word.left + 119;
    // Draws the foot of the last letter, 8 pixels wide, right up to the edge of the word. The line
    // starts after a gap of two pixels, so the search must not take the foot for the line or the
    // line for a part of the letter.
    page.Fill({word.right - 8, 1348, word.right, 1350});
    page.Fill({word.right + 2, 1348, FirstNote + 2 * NoteDistance + 20, 1350});
    page.Runs();
    EXPECT_THAT(Interpret().verses, ElementsAre("1: Row row row your | boat and go home", "2: dreams _ _ . |"));
}

TEST_F(Interpreter, AllVoicesOfAChoirHaveTheSameVerses)
{
    set.options.lyricsOutsideSystems = true;
    Print(320, "Row | row | row | your | boat | and | go | home");
    Print(380, "Life | is | but | a | dream | I | know | so");
    Print(1320, "Row | row | row | your | boat | and | go | home");
    // Two words alone would hardly make a verse, but they stand in the row where the upper voice
    // has its second one.
    Print(1380, "Life | | | is");
    EXPECT_THAT(Interpret().verses,
                ElementsAre("1: Row row row your | boat and go home", "1: Life is but a | dream I know so",
                            "2: Row row row your | boat and go home", "2: Life . . is |"));
}

TEST_F(Interpreter, OneWordIsSungWhereTheStaffAboveHasItToo)
{
    Print(320, "Row | row | row | your | boat | and | go | home");
    // The word is the same as that of the upper staff at the same note and counts as sung. "mine"
    // in the row below has no such counterpart and stays text.
    Print(1320, "| | | your");
    Print(1380, "| | | mine");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: Row row row your | boat and go home", "2: . . . your |"));
    EXPECT_THAT(score.texts, ElementsAre("2.1 mine"));
}

TEST_F(Interpreter, OneSyllableIsSungWhereItsWordGoesOnOverleaf)
{
    Print(320, "Row | row | row | your | boat | and | go | dear -");
    Print(1320, "| | | | | | | dear -");
    for (LineResult& line : lines) // It begins at the first of its notes.
        for (SymbolResult* word : {&line.back(), &line[line.size() - 2]})
            word->rect.Offset(40, 0);
    EXPECT_THAT(Interpret().verses, ElementsAre("1: Row row row your | boat and go dear-", "2: | . . . dear-"));
}

TEST_F(Interpreter, OneSyllableIsSungThoughADirectionStandsBesideIt)
{
    set.options.lyricsOutsideSystems = true;
    Print(1320, "ly | | accel.");
    // Two calls at the same height make two lines in one row. Together they hold five syllables,
    // and the direction between them is neither sung nor listed as text.
    Print(1320, "| | | | she | hears | you | well");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("2: ly . . . | she hears you well"));
    EXPECT_THAT(score.texts, IsEmpty());
}

TEST_F(Interpreter, WordsOfAnotherLanguageStayAsTheyWereRead)
{
    // The list knows "Grass" and "and", each one letter away from a word printed below. In a row
    // of words that it does not know, such a likeness must not change anything.
    dictionary = OcrWordCorrector(WordList("and\nGrass\n"));
    Print(60, "Der Gruss");
    Print(320, "Dann | wan - | dert | leise | durch | Wald | und | Felder");
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, ElementsAre("1.1 Der Gruss"));
    EXPECT_THAT(score.verses, ElementsAre("1: Dann wan- dert leise | durch Wald und Felder"));
}

TEST_F(Interpreter, FingersAboveATrillAreNoText)
{
    Print(130, "(sss64 | | | | (sss64");
    // The trill lies 5 pixels below the first of the two equal words. The second has none and
    // stays text, which shows that the letters themselves are not the reason.
    set.trills.AddRect(0, {FirstNote, 165, FirstNote + 30, 190});

    EXPECT_THAT(Interpret().texts, ElementsAre("1.2 (sss64"));
}

TEST_F(Interpreter, FiguresOfABassAreTextsAtTheirNotes)
{
    // Figures right below the staff are texts, and "9 8" at one note is a single one. The two rows
    // beneath look much the same but are fingers and numbers of tuplets, and yield nothing.
    Print(1320, "6 | 9 8 | | 6/5 | | 7 | 5");
    Print(1400, "3 | 4 | | 2 | | 1 | 5"); // as fingers are
    Print(1500, "6 | 6 | 3 | | 3 | 6");   // of tuplets
    EXPECT_THAT(Interpret().texts, ElementsAre("2.1 6", "2.1 9 8", "2.1 6/5", "2.2 7", "2.2 5"));
}

TEST_F(Interpreter, TheNumberOfAWorkAboveTheMusicIsText)
{
    // The stroke behind "Op." is read as a 1. Of the two equal numbers of a work, the one above
    // the music is listed and the one below the staff is not.
    Print(20, "Op.l No.5");
    Print(60, "K.155");
    Print(340, "K.155"); // below the staff
    EXPECT_THAT(Interpret().texts, testing::UnorderedElementsAre("1.1 Op.1 No.5", "1.1 K.155"));
}

TEST_F(Interpreter, ANumberThatCountsNoBarIsText)
{
    Print(150, "17 | 54 57 | | | 18");
    // "17" is moved to the left end of the staff, where the number of a bar stands. It is left
    // out, like the "18", while the two numbers between them count nothing.
    lines.back()[0].rect = {90, 150, 130, 175};
    lines.back()[2].rect.Offset(25, 0); // to the next note, but no farther than another word of a text may stand
    EXPECT_THAT(Interpret().texts, ElementsAre("1.1 54", "1.1 57"));
}

TEST_F(Interpreter, AMisreadWordIsWhatTheOthersSingThere)
{
    set.options.lyricsOutsideSystems = true;
    Print(320, "The | light | has | fol - | lowed | us | home | Sing");
    Print(1320, "The | lieht | has | lol - | lowed | us | hcme | Song");
    // The listing is not needed yet. This correction covers the first staff alone, so the second
    // still has "lieht", "lol" and "hcme" when the comparison starts.
    Interpret();
    std::vector<CStaff*> staves;
    for (const auto& staff : document.GetScore().GetParts()[0]->GetSystemManager().GetStaves())
        staves.push_back(staff.get());
    // Both staves are compared note by note. The three misread words take the form of the upper
    // staff, but "Song" is a word itself and is not replaced by "Sing".
    CompareLyrics(staves, *GetWordCorrector(0));

    EXPECT_THAT(WordListing::Of(document.GetScore()).verses, ElementsAre("1: The light has fol- | lowed us home Sing",
                                                                         "2: The light has fol- | lowed us home Song"));
}

TEST_F(InterpreterOfHymn, WordsAloneOnTheirPageGoOnWithTheVerseThatBrokeOff)
{
    // Nothing was printed, so this yields four bars without lyrics, which the test then fills by
    // hand.
    Interpret();
    CStaff& staff = *document.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0);
    const auto sing = [&](int bar, size_t note, int verse, const CString& text, char separator) {
        staff.GetMeasure(bar)->CollectVerticalEvents().at(note)->SetLyric(verse, {text, separator});
    };
    // In the first verse a sentence has ended with "hin.", and the second broke off at "schei-". A
    // lower-case "den." completes that word and is moved to the second verse together with "und".
    // "Wald." cannot, because of its capital, and neither can "hin.", with which the first verse
    // has just ended.
    const std::pair<const char*, const char*> cases[] = {
        {"den.", "1: . hin. . . | | | / 1: . . . schei- | | den. und . . |"},
        {"Wald.", "1: . hin. . . | | Wald. und . . | / 1: . . . schei- | | |"},
        {"hin.", "1: . hin. . . | | hin. und . . | / 1: . . . schei- | | |"},
    };
    for (const auto& [next, verses] : cases) {
        sing(0, 1, 0, "hin.", LyricSyllable::EndOfWord);
        sing(0, 3, 1, "schei", LyricSyllable::Hyphen);
        // ContinueVerses may have moved the words of the round before to the other verse, so both
        // verses are emptied in the third bar before the new words are entered.
        for (const int verse : {0, 1})
            for (const size_t note : {0, 1})
                sing(2, note, verse, "", LyricSyllable::EndOfWord);
        sing(2, 0, 0, next, LyricSyllable::EndOfWord);
        sing(2, 1, 0, "und", LyricSyllable::EndOfWord);
        ContinueVerses(staff);
        const std::vector<std::string> found = WordListing::Of(document.GetScore()).verses;
        ASSERT_EQ(found.size(), 2U);
        EXPECT_EQ(found[0] + " / " + found[1], verses);
    }
}

TEST_F(InterpreterOfHymn, AWordThatIsBrokenOffTakesNoneFromBehindASilentBar)
{
    Interpret();
    const CSystemManager& manager = document.GetScore().GetParts()[0]->GetSystemManager();
    const std::vector<CStaff*> staves = {manager.GetStaff(0), manager.GetStaff(1)};
    // Collects the events anew at each call, so none of the pointers is kept beyond the deletion
    // below.
    const auto eventAt = [&](int staff, int bar, size_t note) {
        return staves[size_t(staff)]->GetMeasure(bar)->CollectVerticalEvents().at(note);
    };
    for (const int staff : {0, 1})
        eventAt(staff, 0, 3)->SetLyric(0, {"dear", LyricSyllable::Hyphen});
    eventAt(1, 1, 0)->SetLyric(0, {"ly!", LyricSyllable::EndOfWord});
    eventAt(0, 2, 0)->SetLyric(0, {"She", LyricSyllable::EndOfWord});
    // DeleteWithUndo needs an open transaction. Once its events are gone, the second bar of the
    // upper staff is silent.
    CEditTransaction edit(document, nullptr);
    const EditLevel level(edit, TextId{});
    for (CVerticalEventChunk* event : staves[0]->GetMeasure(1)->CollectVerticalEvents())
        event->DeleteWithUndo(edit);
    // Both staves have "dear-", and the lower one goes on with "ly!" in the next bar. The next
    // word of the upper staff is behind the silent bar and must not be taken for a misread "ly!".
    CompareLyrics(staves, *GetWordCorrector(0));

    EXPECT_STREQ(eventAt(0, 2, 0)->GetLyric(0).text, "She");
}

TEST(LineKinds, ARowOfOpenHeadsThatReadsLikeLettersIsNoVerse)
{
    // The words are 100 pixels apart and 40 wide, so spacing and size are the same in both cases
    // and the letters decide.
    const auto isVerse = [](std::vector<const char*> words) {
        LineResult line;
        for (const char* word : words)
            line.push_back(Word({100 * int(line.size()), 0, 100 * int(line.size()) + 40, 20}, word));
        return ReadsLikeVerse(line);
    };
    EXPECT_FALSE(isVerse({"e-", "e-", "e-", "e-"}));
    EXPECT_TRUE(isVerse({"E", "-", "ter", "-", "nal"}));
}

TEST(LineKinds, StemsWithLedgerLinesAreNoHeldSyllables)
{
    // An upright stroke with a line behind it looks like a held "I". A row of nothing else is made
    // of stems and ledger lines; one real word among them is enough to make it a verse.
    const auto isHeld = [](std::vector<const char*> pieces) {
        SymbolList syllables;
        for (const char* piece : pieces)
            syllables.push_back(Word({}, piece));
        return HoldsSyllables(syllables);
    };
    EXPECT_FALSE(isHeld({"I", "_", "I", "_"}));
    EXPECT_TRUE(isHeld({"I", "_", "love", "_"}));
}

TEST_F(Interpreter, DirectionsAndScrapsAreNoLyrics)
{
    // Three rows below the first staff that have many words and no verse: scraps with figures, a
    // direction in two parts, and a row of directions with one at each note.
    Print(300, "4 | 2 | l | r7 | 5- | Sp | 1O");
    Print(360, "poco a poco | | | sempre");
    Print(420, "dolce | cresc. molto | rit. | a tempo | con fuoco | smorzando | legato | calando");
    // Stands between the staves, 20 pixels above the second one. Its line has no other chord, and
    // it is not accepted as one.
    Print(1150, "| | C9");
    const WordListing score = Interpret();

    EXPECT_THAT(score.chords, IsEmpty());
    EXPECT_THAT(score.verses, IsEmpty());
    EXPECT_THAT(score.texts, testing::IsSupersetOf({"1.1 poco a poco", "1.1 sempre", "1.1 dolce", "1.2 calando"}));
}

TEST_F(Interpreter, ASongAbovePianoMayEndOverleafWithOneSyllable)
{
    // With this link, a single syllable below the first staff counts as the end of a verse, and
    // two rows of one syllable each count as two verses.
    table[1].marginShapeLinks = StaffLink::Below;
    Print(320, "| | lig!");
    Print(380, "| | hell!");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("1: . . lig! . |", "1: . . hell! . |"));
    EXPECT_THAT(score.texts, IsEmpty());
}

TEST_F(Interpreter, ALoneWordIsNoSyllableWithoutAPiano)
{
    // The same word at the same place as above, but without the link between the staves. It
    // becomes a text.
    Print(320, "| | lig!");
    EXPECT_THAT(Interpret().texts, ElementsAre("1.1 lig!"));
}

TEST_F(Interpreter, ThereAreEightVersesAtMostAndNoneFarAway)
{
    // The nine rows are 50 pixels apart, from 500 to 900. Eight of them become verses, and the
    // ninth is dropped from the lyrics.
    for (int verse = 0; verse < 9; ++verse)
        Print(500 + 50 * verse, "al - | le - | lu - | ia");
    // Near the second staff and far below the verses of the first: these words are text.
    Print(1300, "no | more | than | five | short | words");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, testing::AllOf(testing::SizeIs(8), testing::Each("1: al- le- lu- ia |")));
    EXPECT_THAT(score.texts, testing::Contains("2.1 more"));
}

TEST_F(Interpreter, TheUserChoosesWhereLyricsStandAndWhatIsLeftOut)
{
    set.options.lyricsOutsideSystems = set.options.suppressChordSymbols = true;
    Print(140, "C | G7");
    // The row begins 260 pixels below the first staff, which is too far for lyrics with this
    // option. The next one is 20 below the second staff and is sung.
    Print(540, "too | far | from | the | first | staff");
    Print(1300, "A - | men");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, ElementsAre("2: A- men . . |"));
    EXPECT_THAT(score.chords, IsEmpty());
}

TEST_F(InterpreterOfSong, WordsThatStayTextHangOnTheirStaffThoughANoteOfTheNextOneIsNearer)
{
    set.options.lyricsOutsideSystems = false;
    Print(320, "Row | row | row | your | boat | a - | way | now");
    Print(380, "Life | is | but | a | dream | I | know | and");
    CLocStem high;
    // A stem of the next staff that reaches up to 430, while the word "dream" ends at 410 right
    // above it. Searching for the nearest note would find this one, but the text must stay on the
    // first staff.
    high.notesRect = high.boundRect = {FirstNote + 4 * NoteDistance - 50, 430, FirstNote + 4 * NoteDistance + 50, 900};
    high.notes.Add({});
    set.StaffData(1).stems.push_back(high);
    const WordListing score = Interpret();

    EXPECT_THAT(score.texts, testing::Contains("1.2 dream"));
}

TEST_F(Interpreter, WordsOfOneTypeAreEquallyLargeWhateverLettersTheyHave)
{
    constexpr int Capital = 30, Points = 14; // at 300 dpi
    Print(60, "arco | | pizz. | | Flute | | a2");
    const double heights[] = {0.7, 1.3, 1.05, 1};
    // The heights range from about 21 to 39 pixels, as words without tall letters are low and
    // those with letters below the line are high. All four must still come out in one size.
    for (size_t i = 0; i < lines[0].size(); ++i)
        lines[0][i].rect.bottom = lines[0][i].rect.top + int(heights[i] * Capital);
    // Higher than the 30 that Print has entered, so the height of the line must not decide the
    // size either.
    infos[0].lineHeight = 42; // A fermata stands between them.
    Interpret();

    std::vector<int> sizes;
    const CETextStyleMgr& styles = document.GetScore().textStyles;
    for (const CMeasure* measure : document.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0)->GetMeasures()) {
        for (const auto& chunk : measure->GetChunks())
            if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                sizes.push_back(-styles.GetStyle(text->GetTextData().styleIndex).font.height);
    }
    EXPECT_THAT(sizes, testing::AllOf(testing::SizeIs(4), testing::Each(Points)));
}

TEST_F(Interpreter, ARowOfGermanChordsStaysText)
{
    // Small letters stand for minor chords here and "H7" is no name in the other notation, so the
    // whole row stays text, including the "G".
    Print(140, "G | e | H7 | a");
    const WordListing score = Interpret();
    EXPECT_THAT(score.texts, testing::SizeIs(4));
}

TEST_F(Interpreter, WhatIsSuppressedIsNoTextEither)
{
    // Both options are on, so the row of chords and the row of syllables are recognised and left
    // out. Neither may come back as text, which would put on the page what the user did not want.
    set.options.suppressLyrics = set.options.suppressChordSymbols = true;
    Print(140, "C | G7 | F | Am7");
    Print(320, "sing - ing | loud");
    const WordListing score = Interpret();

    EXPECT_THAT(score.verses, IsEmpty());
    EXPECT_THAT(score.chords, IsEmpty());
    EXPECT_THAT(score.texts, IsEmpty());
}

} // namespace
} // namespace vx
