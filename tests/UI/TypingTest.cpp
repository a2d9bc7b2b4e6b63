/*
 * Drives the score editor with simulated clicks and key presses and checks what typing leaves in
 * the score: lyrics above all, but also free texts, a title and fret numbers. A typical test picks
 * the lyric tool, clicks a note, types, and compares a whole verse with one compact string, so
 * that a syllable under the wrong note shows at once. Music that a test changes directly is laid
 * out again with ShowScore before the next click, because the click points come from the layout.
 * Undo counts are compared as differences from a count taken earlier in the same test.
 */
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/ScorePage.h"
#include "Score/ShortScore.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/TextEditor.h"

#include <QClipboard>
#include <QInputMethodEvent>
#include <QMdiSubWindow>

namespace vx {
namespace {

using namespace commands;

// Lyrics are checked in two places. Verse reads the four notes of bar 1 in the upper staff, where
// BeginLyrics starts; LowerVerses reads the first four bars of the lower staff, which many tests
// fill with music of their own.
class TypingTest : public EditingTest
{
protected:
    // May also be called while an editor is still open: the click then takes the typing back to
    // the first note. A word that already stands there gets selected, so new letters replace it.
    void BeginLyrics()
    {
        Choose({PaletteLyric});
        ClickAt(PointOf(Note(0)));
    }

    /// Writes four bars into the lower staff, of which the second and third are endings, and clicks the first note.
    void BeginLyricsWithEndings(const char* music, uint32_t numbersOfSecond = 2)
    {
        // The music needs four bars at least, since the barlines before bars 1, 2 and 3 are
        // changed below and LowerVerses reads bars 0 to 3.
        WriteShortScore(Edit(), Bars(), 1, music);
        // Bars have no left barline of their own here; it is reached through the system that the
        // measure belongs to.
        const auto barlineBefore = [this](int bar) { return Measure(1, bar).GetSystem().GetStartBarline().get(); };
        barlineBefore(1)->SetEndingNumbers(1);
        // With 0 the third bar gets no ending number, and what marks it as the second ending is
        // merely the repeat that closes before it.
        barlineBefore(2)->SetEndingNumbers(numbersOfSecond);
        // This one barline does two jobs: it closes the first ending and, as an end repeat, sends
        // the singer back. The barline before bar 3 closes the second ending.
        barlineBefore(2)->SetEndingCloses(true);
        barlineBefore(2)->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
        barlineBefore(3)->SetEndingCloses(true);
        ShowScore();
        Choose({PaletteLyric});
        ClickAt(PointOf(*Event(1, 0, 0).GetVoiceChunk(0)->GetFirstNote()));
    }

    // Slurs the events first to last of one bar, both counted from 0.
    void AddSlur(int staff, int bar, int first, int last)
    {
        CMeasure& measure = Measure(staff, bar);
        // The range is widened by one position on both sides, so that the first and the last event
        // lie inside it and not on its edge.
        CreateSlur(Edit(), {&measure, Event(staff, bar, first).GetPosition() - 1},
                   {&measure, Event(staff, bar, last).GetPosition() + 1});
    }

    /// Two verses of the lower staff, bar by bar.
    std::string LowerVerses() const
    {
        std::string sung;
        for (int verse = 0; verse < 2; ++verse) {
            for (int bar = 0; bar < 4; ++bar) {
                // Separators are left out, so "a-b" and "a b" both read "ab". A held note is not
                // empty: its text is the sign that holds it, so "d--e" reads "d-e".
                for (const CVerticalEventChunk* event : Measure(1, bar).CollectVerticalEvents())
                    sung += event->GetLyric(verse).IsEmpty() ? "." : event->GetLyric(verse).text.ToStdString();
                // A bar without events adds nothing but this sign, which is why music of two bars
                // gives a verse such as "ab.cd.|ef.g.|||".
                sung += '|';
            }
        }
        return sung;
    }

    /// The syllables under the four notes, each with its separator; a dot stands for none.
    std::string Verse(int verse) const
    {
        std::string sung;
        for (const CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents()) {
            // A held note carries the line as its text and again as its separator. "A_men-" over
            // four notes therefore reads "A_", "__", "men-" and ".", together "A___men-.".
            const LyricSyllable syllable = event->GetLyric(verse);
            sung += syllable.IsEmpty() ? "." : syllable.text.ToStdString() + syllable.separator;
        }
        return sung;
    }

    // Null when bar 3 of the upper staff has no text, which the tests use to see that a text was
    // not made or is gone again.
    CTextChunk* Text() const { return static_cast<CTextChunk*>(Measure(0, 3).FindChunkByTag(tags::Text)); }
    // The cast is not checked, so the lower staff must have been turned into tablature and its
    // first event must hold a note.
    int Fret() const { return static_cast<CTabulatureNoteChunk*>(Event(1, 0, 0).CollectNotes().at(0))->GetFret(); }
};

// A finished syllable is an undo step of its own: three syllables make three steps. Escape under
// the fourth note, where nothing was typed, adds none.
TEST_F(TypingTest, SyllablesGoFromNoteToNote)
{
    const size_t steps = History().UndoCount();
    BeginLyrics();
    Type("Glo-ri-a ");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Glo-ri-a .");
    EXPECT_EQ(History().UndoCount(), steps + 3);
    EXPECT_FALSE(Context().GetTyping().IsEditingText());
}

// The space after "2." does not lead to the next note, because a number at the start belongs to
// the word behind it. The "3" at the end follows a word and so takes the fourth note like any
// other.
TEST_F(TypingTest, TheNumberOfAVerseStandsUnderOneNoteWithItsFirstWord)
{
    BeginLyrics();
    Type("2. Glo-ri-a 3 ");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "2. Glo-ri-a 3 ");
    EXPECT_EQ(Event(0, 1, 0).GetLyric(0).text.ToStdString(), "2. Glo");
}

// Home puts the caret before the old word and drops its selection, so "1. " joins "Glo" instead of
// replacing it, and the hyphen after "Glo" stays.
TEST_F(TypingTest, TheNumberOfAVerseMayBePutBeforeItsFirstWordLater)
{
    BeginLyrics();
    Type("Glo-ri-a ");
    PressKey(Qt::Key_Escape);
    BeginLyrics();
    PressKey(Qt::Key_Home);
    Type("1. ");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "1. Glo-ri-a .");
}

TEST_F(TypingTest, ADeletedSyllableLeavesNoHyphen)
{
    BeginLyrics();
    Type("Glo-ri-a ");
    PressKey(Qt::Key_Escape);
    // The second verse keeps a word under the same note, so the note still has lyrics after the
    // first verse is emptied there.
    Event(0, 1, 0).SetLyricTextWithUndo(Edit(), 1, "Pa", ' ');
    BeginLyrics();
    // The old word is selected after the click, so a single Delete removes the whole of "Glo". Its
    // hyphen must go with it, or it would join nothing to "ri".
    PressKey(Qt::Key_Delete);
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Event(0, 1, 0).GetLyric(0).separator, LyricSyllable::EndOfWord);
}

// The spaces around the hyphen must not count as steps of their own: "Glo - ri" is one join, and
// the line break ends a word just as a space does.
TEST_F(TypingTest, PastedWordsGoFromNoteToNoteToo)
{
    BeginLyrics();
    QApplication::clipboard()->setText(QStringLiteral("Glo - ri-a\nin "));
    Run(Paste);
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Glo-ri-a in ");
}

// Five syllables meet four notes in bar 1. The fifth, "ex", goes on into bar 2, passes over the
// rest at event 0 and lands on event 1.
TEST_F(TypingTest, NothingIsSungOnRests)
{
    BeginLyrics();
    Type("Glo-ri-a in ex-");
    EXPECT_EQ(Verse(0), "Glo-ri-a in ");
    EXPECT_TRUE(Event(0, 2, 0).GetLyric(0).IsEmpty()) << "a rest";
    EXPECT_EQ(Event(0, 2, 1).GetLyric(0).text.ToStdString(), "ex");
}

TEST_F(TypingTest, WordsGoFromNoteToNoteOfTheirOwnVoice)
{
    // The first bar has four events, but the upper voice sings on three of them: its half note
    // lasts through event 1, which belongs to the lower voice alone. In the second bar the upper
    // voice rests.
    WriteShortScore(Edit(), Bars(), 1,
                    "2:72 4:74 4:76 & 4:64 4:65 4:67 4:67 | 1:r & 4:67 4:65 2:64 | 4:60 4:62 2:64 | 1:74 & 2:65 2:64");
    ShowScore();
    const auto verse = [this](int number) {
        std::string sung;
        for (int bar = 0; bar < 4; ++bar) {
            sung += bar > 0 ? "|" : "";
            for (const CVerticalEventChunk* event : Measure(1, bar).CollectVerticalEvents())
                sung += event->GetLyric(number).IsEmpty() ? "." : event->GetLyric(number).text.ToStdString();
        }
        return sung;
    };
    Choose({PaletteLyric});
    ClickAt(PointOf(*Event(1, 0, 0).GetVoiceChunk(0)->GetFirstNote()));
    // From the upper voice: a, b and c skip event 1, the second bar is passed over, and d is held
    // by the second hyphen so that e falls on the third note of bar 2. That gives
    // "a.bc|...|d-e|f.".
    Type("a-b-c d--e f ");
    PressKey(Qt::Key_Return);
    Type("g h ");
    // Event 1 has no note of the upper voice, so from here on the words follow the lower one. Two
    // steps down lead to the third verse, where i, j, k fill bar 0 and l, m, n the bar in which
    // the upper voice rests.
    ClickAt(PointOf(*Event(1, 0, 1).GetVoiceChunk(1)->GetFirstNote()));
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Down);
    Type("i j k l m n o p q r s ");
    EXPECT_EQ(verse(0), "a.bc|...|d-e|f.") << "a hyphen holds a syllable, and both voices sing the third bar";
    EXPECT_EQ(verse(1), "g.h.|...|...|..");
    EXPECT_EQ(verse(2), ".ijk|lmn|opq|rs");
}

TEST_F(TypingTest, WhatIsBeingTypedIsAutosavedAndGoesOn)
{
    ClickAt(PointOf(Note(0)));
    const std::vector<uint8_t> before = Stored();
    BeginLyrics();
    Type("Glo");
    const size_t steps = History().UndoCount();
    // The autosave must contain the unfinished "Glo" although the score itself has not received
    // it: neither its stored bytes nor the undo count may change.
    const auto contents = ActiveDocument()->ComposeAutosave();
    const QByteArray bytes(reinterpret_cast<const char*>(contents->GetBytes().data()),
                           int(contents->GetBytes().size()));
    EXPECT_TRUE(bytes.contains("Glo"));
    EXPECT_EQ(Stored(), before);
    EXPECT_EQ(History().UndoCount(), steps);
    // Had the autosave closed the editor or moved it on, "ri" would not have joined "Glo" to make
    // one syllable "Glori".
    Type("ri ");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Glori ...");
}

TEST_F(TypingTest, TheKeyForSavingSavesWhatIsBeingTyped)
{
    BeginLyrics();
    Type("Glo");
    // Saving writes the word into the score, where it already reads as "Glo ", but leaves the
    // editor open with its caret, so "ria" goes on with the same word.
    PressKey(Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(Verse(0), "Glo ...");
    EXPECT_FALSE(ActiveDocument()->IsModified());
    Type("ria in");
    PressKey(Qt::Key_S, Qt::ControlModifier);
    Type(" ");
    PressKey(Qt::Key_S, Qt::ControlModifier);
    Type("excelsis");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Gloria in excelsis .");

    BeginLyrics();
    Type("Credo ");
    // After "Credo " the editor stands on the old "in" with the whole word selected. Saving must
    // keep that selection, so that "et" replaces "in" and does not become "inet".
    PressKey(Qt::Key_S, Qt::ControlModifier);
    Type("et");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Credo et excelsis .") << "the old word was selected";
}

TEST_F(TypingTest, SavingAsAnotherFileHasWhatIsBeingTypedAndDoesNotEndIt)
{
    BeginLyrics();
    Type("Glo");
    // The reply has to be set before the command runs, because the file dialog is opened and
    // answered within Run.
    replies = {ChooseFile(PathOf("other.enf"))};
    Run(SaveAs);
    EXPECT_FALSE(ActiveDocument()->IsModified());
    Type("ria");
    replies = {ChooseFile(PathOf("song.xml"))};
    Run(SaveAsMusicXml);
    EXPECT_TRUE(Contents(PathOf("song.xml")).contains(">Gloria<"));
    replies = {ChooseFile(PathOf("song.pdf"))};
    Run(SaveAsPdf);
    // The caret now stands before the "a" of "Gloria". The save must not move it, or the
    // apostrophe would not end up in "Glori'a".
    PressKey(Qt::Key_Left);
    PressKey(Qt::Key_S, Qt::ControlModifier);
    Type("'");
    PressKey(Qt::Key_End);
    Type(" in");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Glori'a in ..");
}

TEST_F(TypingTest, KeysForMenusAndShortcutsTypeNothing)
{
    BeginLyrics();
    Type("Glo");
    for (const Qt::Key zoom : {Qt::Key_Plus, Qt::Key_1})
        PressKey(zoom, Qt::ControlModifier);
    PressKey(Qt::Key_F, Qt::AltModifier);
    // Alt+F is a menu key, so one Escape may be used up by an open menu; the second one makes sure
    // that the typing is ended.
    PressKey(Qt::Key_Escape);
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "Glo ...");
}

// While a word is being typed, Ctrl+A selects its letters and not the music, so "San" takes the
// place of "Glo".
TEST_F(TypingTest, TheKeyForSelectingSelectsWhatIsBeingTyped)
{
    BeginLyrics();
    Type("Glo");
    PressKey(Qt::Key_A, Qt::ControlModifier);
    Type("San");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "San ...");
}

TEST_F(TypingTest, LongSyllablesPushTheNotesApartWithinTheirSteps)
{
    const size_t steps = History().UndoCount();
    const int32_t before = Event(0, 1, 1).GetPosition() - Event(0, 1, 0).GetPosition();
    PaletteManager::Instance().SetModeBits(0, editmode::AutoSpacing);
    BeginLyrics();
    Type("Barmherzigkeit Barmherzigkeit ");
    PressKey(Qt::Key_Escape);
    EXPECT_GT(Event(0, 1, 1).GetPosition() - Event(0, 1, 0).GetPosition(), before);
    // Two words make two steps. The wider spacing belongs to the step of its word, so one undo
    // takes back both.
    EXPECT_EQ(History().UndoCount(), steps + 2);
}

TEST_F(TypingTest, KeysMoveAmongSyllablesAndVerses)
{
    BeginLyrics();
    // The underscore holds "A" over the second note and goes on to the third, where "men" is
    // written; the hyphen leads to the fourth.
    Type("A_men-");
    EXPECT_EQ(Verse(0), "A___men-.");
    // At the start of the empty fourth note Backspace goes back to "men" and takes away the hyphen
    // that led here, which leaves the end of a word.
    PressKey(Qt::Key_Backspace);
    EXPECT_EQ(Verse(0), "A___men .");
    Type("!");
    PressKey(Qt::Key_Return);
    Type("two");
    // From the end of "two" the arrow goes to the next note. The hyphen there has no letters
    // before it, so the note becomes a held one, "--", and the typing moves to the third note.
    PressKey(Qt::Key_Right);
    Type("-");
    PressKey(Qt::Key_Up);
    // Shift+Return puts a new verse below the present one and begins it under the first note. The
    // verse "two" is pushed down from second to third.
    PressKey(Qt::Key_Return, Qt::ShiftModifier);
    Type("new");
    // The typing is in the second verse. Eight Returns lead to the tenth, and the ninth finds no
    // further verse and closes the editor.
    for (int verse = 1; verse < 10; ++verse)
        PressKey(Qt::Key_Return);
    EXPECT_FALSE(Context().GetTyping().IsEditingText()) << "there is no eleventh verse";
    EXPECT_EQ(Verse(0) + "|" + Verse(1) + "|" + Verse(2), "A___men! .|new ...|two --..");
}

TEST_F(TypingTest, TheLineOfAHeldWordGoesWithTheWord)
{
    BeginLyrics();
    Type("A_men ");
    PressKey(Qt::Key_Escape);
    ASSERT_EQ(Verse(0), "A___men .");
    BeginLyrics();
    PressKey(Qt::Key_End);
    // "A" is a single letter, so one Backspace empties the syllable. The line under the second
    // note has nothing left to hold and disappears too: "A___men ." becomes "..men .".
    PressKey(Qt::Key_Backspace);
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "..men .");
}

TEST_F(TypingTest, AVerseThatMovesUpIntoAnEmptyRowKeepsItsWords)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:48 | 1:48 | 1:r");
    CVerticalEventChunk &last = Event(1, 2, 0), &first = Event(1, 3, 0);
    // In the first round the second verse is empty under the clicked note and "forty" stands in
    // the third. Removing the empty row lifts "forty" to the second verse, so "two-" before it
    // still has a syllable to lead to. In the second round nothing follows, and the hyphen becomes
    // the end of a word.
    for (const bool isClosedBefore : {true, false}) {
        last.SetLyricTextWithUndo(Edit(), 0, "la", LyricSyllable::EndOfWord);
        last.SetLyricTextWithUndo(Edit(), 1, "two", LyricSyllable::Hyphen);
        first.SetLyricTextWithUndo(Edit(), 0, "la", LyricSyllable::EndOfWord);
        if (isClosedBefore)
            first.SetLyricTextWithUndo(Edit(), 2, "forty", LyricSyllable::EndOfWord);
        else
            first.DeleteLyricLine(Edit(), 1);
        ShowScore();
        // The case depends on a line break between the two notes; without it the test would prove
        // nothing about going from line to line.
        ASSERT_NE(&LineOf(1, 2), &LineOf(1, 3));
        Choose({PaletteLyric});
        ClickAt(PointOf(*first.CollectNotes().front()));
        PressKey(Qt::Key_Down);
        PressKey(Qt::Key_Backspace);
        PressKey(Qt::Key_Escape);
        EXPECT_EQ(first.GetLyric(1).text.ToStdString(), isClosedBefore ? "forty" : "");
        EXPECT_EQ(last.GetLyric(1).separator, isClosedBefore ? LyricSyllable::Hyphen : LyricSyllable::EndOfWord);
    }
}

TEST_F(TypingTest, InALineWithoutWordsAClickGoesOnWithTheVerseThatBrokeOff)
{
    WriteShortScore(Edit(), Bars(), 1, "1:48 | 1:48 | 1:48 | 1:48 | 1:48");
    CVerticalEventChunk &last = Event(1, 2, 0), &first = Event(1, 3, 0);
    Event(1, 1, 0).SetLyricTextWithUndo(Edit(), 0, "den.", LyricSyllable::EndOfWord);
    // A verse that ends the line before with a hyphen is broken off inside a word, so the click
    // goes on with that one, here the second. If its word is complete, the click begins with the
    // first verse.
    for (const auto& [separator, verse] : {std::pair(LyricSyllable::Hyphen, 1), {LyricSyllable::EndOfWord, 0}}) {
        last.SetLyricTextWithUndo(Edit(), 1, "schei", separator);
        // Clears what the first round wrote, since the rule applies to a line that has no words
        // yet.
        first.SetLyricTextWithUndo(Edit(), 0, "", LyricSyllable::EndOfWord);
        first.SetLyricTextWithUndo(Edit(), 1, "", LyricSyllable::EndOfWord);
        ShowScore();
        ASSERT_NE(&LineOf(1, 2), &LineOf(1, 3));
        Choose({PaletteLyric});
        ClickAt(PointOf(*first.CollectNotes().front()));
        Type("den");
        PressKey(Qt::Key_Escape);
        EXPECT_EQ(first.GetLyric(verse).text.ToStdString(), "den");
        // With two verses, 1 - verse is the other one: 0 for 1 and 1 for 0.
        EXPECT_TRUE(first.GetLyric(1 - verse).IsEmpty());
    }
}

TEST_F(TypingTest, InALineWithoutWordsAClickBeginsWithTheFirstVerseThoughItWasOnlyHeldLast)
{
    // The note of bar 1 is tied into bar 2, so "world" still sounds at the end of the line. The
    // first verse therefore did not stop early, though it has no word under the last note, and it
    // is preferred to the hyphen of the second verse.
    WriteShortScore(Edit(), Bars(), 1, "1:48 | 1:48~ | 1:48 | 1:48 | 1:48");
    Event(1, 1, 0).SetLyricTextWithUndo(Edit(), 0, "world", LyricSyllable::EndOfWord);
    Event(1, 2, 0).SetLyricTextWithUndo(Edit(), 1, "schei", LyricSyllable::Hyphen);
    ShowScore();
    ASSERT_NE(&LineOf(1, 2), &LineOf(1, 3));
    Choose({PaletteLyric});
    ClickAt(PointOf(*Event(1, 3, 0).CollectNotes().front()));
    Type("with");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Event(1, 3, 0).GetLyric(0).text.ToStdString(), "with");
}

TEST_F(TypingTest, BehindTheLastNoteTheKeysStillKnowTheVerse)
{
    const CVerticalEventChunk& last = Event(0, 2, 1);
    const size_t notes = last.CollectNotes().size();
    Choose({PaletteLyric});
    ClickAt(PointOf(*last.CollectNotes().front()));
    Type("home ");
    // The space led behind the last note, where there is nothing to write under. Backspace must
    // still find the way back into "home", so that "s " makes "homes".
    PressKey(Qt::Key_Backspace);
    Type("s ");
    EXPECT_EQ(last.GetLyric(0).text.ToStdString(), "homes");
    // Again from behind the last note: Ctrl+A has to mean the word "homes". If it selected the
    // music, the Delete that follows would take notes away.
    PressKey(Qt::Key_A, Qt::ControlModifier);
    PressKey(Qt::Key_Delete);
    Type("house ");
    EXPECT_EQ(last.GetLyric(0).text.ToStdString(), "house");
    EXPECT_EQ(last.CollectNotes().size(), notes) << "no other music was selected";
    PressKey(Qt::Key_Return);
    Type("two");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(last.GetLyric(1).text.ToStdString(), "two") << "where the first verse began";
}

// Note 2 is held by the tie from note 1. "all the day " passes over it. "all_ the " draws the line
// over notes 1 and 2 and puts "the" under note 3. In "all the_ day " the line already covers note
// 2, and the space after it does not take another note.
TEST_F(TypingTest, NotesThatAreOnlyHeldGetNoWords)
{
    Note(1).TieToNextWithUndo(Edit(), false);
    ShowScore();
    BeginLyrics();
    Type("all the day ");
    PressKey(Qt::Key_Return);
    Type("all_ the ");
    PressKey(Qt::Key_Return);
    Type("all the_ day ");
    EXPECT_EQ(Verse(0), "all the .day ");
    EXPECT_EQ(Verse(1), "all_____the ") << "the line goes on as long as the note; a space behind it leads no further";
    EXPECT_EQ(Verse(2), "all the___day ");
}

// The first part expects the same three verses as for tied notes: a slur from note 1 to note 2
// makes note 2 share the syllable.
TEST_F(TypingTest, SlurredNotesShareASyllableUnlessAVerseDividesThem)
{
    AddSlur(0, 1, 1, 2);
    ShowScore();
    BeginLyrics();
    Type("all the day ");
    PressKey(Qt::Key_Return);
    Type("all_ the ");
    PressKey(Qt::Key_Return);
    Type("all the_ day ");
    EXPECT_EQ(Verse(0) + "|" + Verse(1) + "|" + Verse(2), "all the .day |all_____the |all the___day ");

    // A word of its own under note 2 shows that the slurred notes are sung separately in some
    // verse. The fourth verse, three steps down, may then use all four notes.
    ClickAt(PointOf(Note(2)));
    Type("long");
    BeginLyrics();
    for (int verse = 0; verse < 3; ++verse)
        PressKey(Qt::Key_Down);
    Type("one day soon now ");
    EXPECT_EQ(Verse(3), "one day soon now ") << "the first verse has a word there now";
}

// The first verse skips the held note 2. Once the second verse has "long" there, a third verse
// gets a word under each of the four notes.
TEST_F(TypingTest, TiedNotesAreSungAnewWhereAnotherVerseDividesThem)
{
    Note(1).TieToNextWithUndo(Edit(), false);
    ShowScore();
    BeginLyrics();
    Type("all the day ");
    ClickAt(PointOf(Note(2)));
    PressKey(Qt::Key_Down);
    Type("long night ");
    BeginLyrics();
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Down);
    Type("one day soon now ");
    EXPECT_EQ(Verse(0) + "|" + Verse(1) + "|" + Verse(2), "all the .day |..long night |one day soon now ");
}

// The slur covers all four notes, and a single word would normally last to its end. A word begun
// under note 1, inside the slur, shows that it is not meant so, and "le" and "pont" take notes 2
// and 3.
TEST_F(TypingTest, WhoeverWritesASecondWordUnderASlurGoesOnFromNoteToNote)
{
    AddSlur(0, 1, 0, 3);
    ShowScore();
    Choose({PaletteLyric});
    ClickAt(PointOf(Note(1)));
    Type("sous le pont ");
    EXPECT_EQ(Verse(0), ".sous le pont ");
}

TEST_F(TypingTest, TheVerseOfAHymnIsThatOfTheVoiceWhoseSlursItFollows)
{
    // The first bar has six events and the second five. The upper voice has the slurs; the lower
    // one has quarter notes throughout and is alone on the last event.
    WriteShortScore(Edit(), Bars(), 1,
                    "4:72 8:74 8:76 4:77 8:76 8:74 & 4:64 4:65 4:64 4:62 | 4:72 8:74 8:76 2:77 & 4:64 4:65 4:64 4:62");
    AddSlur(1, 0, 1, 2);
    AddSlur(1, 0, 4, 5);
    AddSlur(1, 1, 1, 2);
    ShowScore();
    Choose({PaletteLyric});
    ClickAt(PointOf(*Event(1, 0, 0).GetVoiceChunk(0)->GetFirstNote()));
    Type("a b");
    // The place of "b" is taken while its editor is open. The later click then hits the word and
    // not a note, so the voice must be found from the way the verse was written.
    const QPoint word = View().ToWindow(Context().GetTyping().GetEditor()->GetBox().Center()).ToQPoint();
    Type(" c d e f g");
    PressKey(Qt::Key_Escape);
    ClickAt(word);
    PressKey(Qt::Key_Down);
    // The second verse starts below "b" at event 1 and keeps the slurs of the upper voice: h, then
    // i and j past event 2, and k, l, m in the second bar. No note of that voice is left for n.
    Type("h i j k l m n ");
    EXPECT_EQ(LowerVerses(), "ab.cd.|ef.g.|||.h.ij.|kl.m.|||") << "the last note is the lower voice's";
}

// The first verse begins at note 1, not at the start of the bar, so both Returns lead back to note
// 1. This holds whether the verse above ended with a space, behind the repeat, or without one.
TEST_F(TypingTest, TheNextVerseBeginsWhereTheRepeatedOneBegan)
{
    Measure(0, 1).GetSystem().GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    ShowScore();
    Choose({PaletteLyric});
    ClickAt(PointOf(Note(1)));
    Type("one day soon");
    PressKey(Qt::Key_Return);
    Type("two or more ");
    PressKey(Qt::Key_Return);
    Type("three");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0) + "|" + Verse(1) + "|" + Verse(2), ".one day soon |.two or more |.three ..");
}

TEST_F(TypingTest, TheThirdVerseBeginsWithTheOthersThoughOnlyTheFirstGoesOnToTheEnd)
{
    // With a note added in bars 3 and 4 the upper staff has seven notes to sing on, and the verses
    // reach into the second line of the page.
    for (const int bar : {3, 4})
        AddNote({0, bar, 0, 3});
    ShowScore();
    BeginLyrics();
    Type("all the day long home A-men ");
    PressKey(Qt::Key_Return);
    Type("two of us go on now");
    // The second verse ends in the second line, at bar 3. The third must still begin at bar 1,
    // where the other two began, and not at the start of the line in which the typing stopped.
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Event(0, 3, 0).GetLyric(1).text.ToStdString(), "now") << "in the second line";
    Type("three");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(2), "three ...");
    EXPECT_TRUE(Event(0, 3, 0).GetLyric(2).IsEmpty());
}

TEST_F(TypingTest, WhoeverTypesOnWritesOverTheOldWords)
{
    BeginLyrics();
    Type("one two three four ");
    BeginLyrics();
    Type("a ton-");
    // The hyphen led to the old "three", which is selected. The first Right drops the selection at
    // the end of the word, the second goes to "four" with the caret before it, so "! " makes
    // "!four".
    PressKey(Qt::Key_Right);
    PressKey(Qt::Key_Right);
    Type("! ");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "a ton-three !four ") << "the arrows keep them";
    BeginLyrics();
    // The two spaces pass over "a" and "ton". The words stay, but the space replaces the hyphen
    // after "ton".
    Type("  ");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0), "a ton three !four ") << "and so does a space";
}

// The first hyphen leads to the next note, where an old word may stand selected. A second one
// typed at once means that "Kin" is held there, so the old word gives way: "Kin-", "--", "der ".
TEST_F(TypingTest, TheSecondHyphenHoldsASyllableOverAnOldOneToo)
{
    for (const char* before : {"", "one two three four "}) {
        BeginLyrics();
        Type(before);
        BeginLyrics();
        Type("Kin--der ");
        PressKey(Qt::Key_Escape);
        // Ten characters cover the first three notes. The fourth is left out because it differs
        // between the rounds: empty in one, "four" in the other.
        EXPECT_EQ(Verse(0).substr(0, 10), "Kin---der ") << before;
    }
    // This time no letters are typed before the hyphens. They confirm the joins that are there and
    // must not clear or shift a syllable.
    BeginLyrics();
    Type("-");
    Type("-");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Verse(0).substr(0, 10), "Kin---der ") << "who only joins syllables keeps them";
}

TEST_F(TypingTest, NewWordsOverHeldOnesGoToTheNotesThatAreSungAnew)
{
    Note(1).TieToNextWithUndo(Edit(), false);
    ShowScore();
    // Note 2 is held by a tie in all cases. New words skip it, and its old line stays or changes
    // to suit the new syllable: it stays "__" after "wenn " but becomes "--" after "re-". In the
    // last case the second underscore holds "und" over note 3 as well, so "du" falls behind the
    // bar.
    const struct
    {
        const char* old;
        const char* typed;
        std::string sung;
    } cases[] = {
        {"all the_ day ", "wer wenn ich ", "wer wenn __ich "},
        {"all the_ day ", "Ha-re-gen ", "Ha-re---gen "},
        {"all the_ day ", "und_ ich ", "und_____ich "},
        {"all__ day ", "und__du ", "und_______"},
    };
    const size_t steps = History().UndoCount();
    for (const auto& one : cases) {
        for (const char* words : {one.old, one.typed}) {
            BeginLyrics();
            Type(words);
            PressKey(Qt::Key_Escape);
        }
        EXPECT_EQ(Verse(0), one.sung) << one.typed << "over " << one.old;
        // Takes back both verses, so that the next case starts from an empty bar. The tie was made
        // before the count was taken and remains.
        while (History().UndoCount() > steps)
            Run(Undo);
    }
}

TEST_F(TypingTest, TheSecondVerseGoesIntoItsOwnEnding)
{
    BeginLyricsWithEndings("2:72 2:74 | 2:76 2:77 | 2:72 2:74 | 2:76 2:77");
    Type("a b c d ");
    PressKey(Qt::Key_Return);
    Type("e f ");
    // After "e f " the typing has jumped over the first ending to bar 2. Left must go back the
    // same way, to the end of "f" in bar 0, and the next space must jump again, so that "g"
    // follows in bar 2.
    PressKey(Qt::Key_Left);
    Type("! g h i-");
    EXPECT_EQ(LowerVerses(), "ab|cd|..|..|ef!|..|gh|i.|");
}

TEST_F(TypingTest, TheSecondVerseNeedsNoBracketOfItsOwn)
{
    BeginLyricsWithEndings("2:72 2:74 | 2:76 2:77 | 2:72 2:74 | 2:76 2:77", 0);
    Type("a b c d");
    PressKey(Qt::Key_Return);
    Type("e f g h ");
    EXPECT_EQ(LowerVerses(), "ab|cd|..|..|ef|..|gh|..|");
}

// The lower voice writes in the second row, but from its own first note it is sung the first time
// through. Its words f, g and h therefore go into the first ending, unlike those of a real second
// verse.
TEST_F(TypingTest, TheWordsOfALowerVoiceAreNoSecondVerse)
{
    BeginLyricsWithEndings("2:72 2:74 & 1:60 | 2:76 2:77 & 4:60 4:62 2:64 | 2:72 2:74 & 1:60 | 2:76 2:77");
    Type("a b c d ");
    ClickAt(PointOf(*Event(1, 0, 0).GetVoiceChunk(1)->GetFirstNote()));
    PressKey(Qt::Key_Down);
    Type("e f g h ");
    EXPECT_EQ(LowerVerses(), "ab|c.d|..|..|e.|fgh|..|..|");
}

// The lower voice has two half notes a bar, the upper one four quarters. After "b" is replaced by
// "e", the "f" must go to the next half note, over "c" in the second bar. By the upper voice it
// would land on the quarter right after "e".
TEST_F(TypingTest, AWordThatIsChangedIsFollowedByTheNotesThatItsVerseIsSungOn)
{
    WriteShortScore(Edit(), Bars(), 1, "4:72 4:74 4:76 4:77 & 2:64 2:65 | 4:72 4:74 4:76 4:77 & 2:64 2:65");
    ShowScore();
    Choose({PaletteLyric});
    ClickAt(PointOf(*Event(1, 0, 0).GetVoiceChunk(1)->GetFirstNote()));
    Type("a b");
    const QPoint word = View().ToWindow(Context().GetTyping().GetEditor()->GetBox().Center()).ToQPoint();
    Type(" c d ");
    PressKey(Qt::Key_Escape);
    ClickAt(word);
    PressKey(Qt::Key_A, Qt::ControlModifier);
    Type("e f ");
    EXPECT_EQ(LowerVerses().substr(0, 9), "a.e.|f.d.");
}

TEST_F(TypingTest, AClickIntoTheRowOfAVerseWritesThatOne)
{
    BeginLyrics();
    Type("one day");
    PressKey(Qt::Key_Return);
    Type("two");
    const CRect box = Context().GetTyping().GetEditor()->GetBox();
    // The height of the second verse in the window, read from its open editor. The rows are one
    // editor box apart, so row 2 in the cases below, the third verse, lies one box height lower.
    const int secondRow = View().ToWindow(box.Center()).y;
    PressKey(Qt::Key_Escape);
    // The order is mixed on purpose of the check: a later note before an earlier one, and a third
    // verse begun with two words that have a gap between them.
    for (const auto& [index, row, word] : {std::tuple(2, 1, "late"), {1, 1, "or"}, {0, 2, "three"}, {3, 2, "end"}}) {
        ClickAt({PointOf(Note(size_t(index))).x(), secondRow + (row - 1) * box.Height()});
        Type(word);
        PressKey(Qt::Key_Escape);
    }
    EXPECT_EQ(Verse(0) + "|" + Verse(1) + "|" + Verse(2), "one day ..|two or late .|three ..end ");
}

TEST_F(TypingTest, ANewVerseBeginsUnderALineHoweverNearTheNextOneIs)
{
    constexpr int LastStaff = 1, FirstOfNextLine = 3;
    WriteShortScore(Edit(), Bars(), LastStaff, "1:r | 4:72 4:74 4:76 4:77");
    ShowScore();
    Choose({PaletteLyric});
    ClickAt(PointOf(*Event(LastStaff, 1, 0).GetVoiceChunk(0)->GetFirstNote()));
    Type("one day");
    PressKey(Qt::Key_Return);
    Type("two");
    PressKey(Qt::Key_Return);
    Type("three");
    const CRect box = Context().GetTyping().GetEditor()->GetBox();
    // One row below "three", where a fourth verse would stand.
    const QPoint underIt(View().ToWindow(box.Center()).x, View().ToWindow(box.Center()).y + box.Height());
    PressKey(Qt::Key_Escape);
    // Makes sure that the click really lies nearer to the staff of the next line than to its own.
    // Choosing by distance alone would then give the wrong line.
    ASSERT_LT(PointOf({0, FirstOfNextLine, 0, 9}).y() - underIt.y(), underIt.y() - PointOf({LastStaff, 1, 0, 1}).y());
    ClickAt(underIt);
    Type("four");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Event(LastStaff, 1, 0).GetLyric(3).text.ToStdString(), "four");
}

/// The bars of a scan keep their widths otherwise.
TEST_F(TypingTest, WordsOnAScannedPageGetTheRoomOfTheirLine)
{
    DocumentPageSetup& setup = Bars().GetPart().pageSetup;
    setup.pages = {setup.GetPageFormat(0)};
    setup.mode = DocumentPageSetup::FromRecognition;
    PaletteManager::Instance().SetModeBits(0, editmode::AutoSpacing);
    ShowScore();
    // The room must come from within the line: the words may not crowd each other, and yet no bar
    // may move to another line.
    const size_t bars = LineOf(0, 1).GetMeasures().size();
    BeginLyrics();
    Type("Barmherzigkeit Barmherzigkeit Barmherzigkeit Barmherzigkeit ");
    PressKey(Qt::Key_Escape);
    EXPECT_FALSE(HasCrowdedLyrics(Measure(0, 1), 0));
    EXPECT_EQ(LineOf(0, 1).GetMeasures().size(), bars);
}

/// It hangs on the last line of the page, which a word over a high note sends to the next one.
TEST_F(TypingTest, TheCopyrightStaysOnItsPageWhenWordsNeedMoreHeight)
{
    BeginLyrics();
    Type("Glo-");
    PressKey(Qt::Key_Escape);
    AddNote({1, 1, 1, 28});
    ShowScore();
    // Leaves the page no height to spare, so that the next syllable, above the high note of the
    // lower staff, is enough to push the last line off.
    FillPageAboveCopyright();
    // Asked for afresh at each use, because typing lays out the page again.
    const auto page = [this]() -> const ScorePage& { return LineOf(0, 0).GetSystemLine().GetPage(); };
    ASSERT_TRUE(page().GetLines().size() == 2 && FindFoot(page()).size() == 1);
    ClickAt(PointOf(Note(1)));
    Type("ri-");
    PressKey(Qt::Key_Escape);
    // First shows that the last line has really left the page. The foot, which hung on that line,
    // must then be found on this page all the same.
    ASSERT_EQ(page().GetLines().size(), 1U);
    EXPECT_EQ(FindFoot(page()).size(), 1U);
}

/// In print they stand as near as the words of the page let them.
TEST_F(TypingTest, TheStavesOfAScannedPageMakeRoomForWordsInEachBar)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 2:72 2:74"); // high above the staff
    for (const auto& bar : Bars().GetSystems()) {
        for (const auto& measure : bar->GetMeasures())
            measure->SetSpacingWithUndo(Edit(), 2500, 2500, 609);
    }
    DocumentPageSetup& setup = Bars().GetPart().pageSetup;
    setup.pages = {setup.GetPageFormat(0)};
    setup.mode = DocumentPageSetup::FromRecognition;
    ShowScore();
    // The room between the staves is what the upper one keeps below it plus what the lower one
    // keeps above it.
    const auto room = [this] { return LineOf(0, 1).GetSpaceBelow() + LineOf(1, 1).GetSpaceAbove(); };
    BeginLyrics();
    Type("Glo-ri-a in");
    PressKey(Qt::Key_Escape);
    // Taken after bar 1 has its words. The high notes of the lower staff are in bar 2, so "ex"
    // there needs more room than the words of bar 1 did.
    const int32_t before = room();
    ClickAt(PointOf(*Event(0, 2, 1).CollectNotes().front()));
    Type("ex");
    PressKey(Qt::Key_Escape);
    EXPECT_GT(room(), before);
}

TEST_F(TypingTest, AClickOnAWordChangesItInItsVerse)
{
    BeginLyrics();
    Type("Ma-ry ");
    PressKey(Qt::Key_Return);
    Type("Jo-seph");
    const CRect box = Context().GetTyping().GetEditor()->GetBox();
    const QPoint word = View().ToWindow(box.Center()).ToQPoint();
    PressKey(Qt::Key_Escape);
    // The point stays the same while the word grows with each mark, so the click has to find the
    // word by the space it covers.
    const auto addMark = [&](QPoint point) {
        ClickAt(point);
        PressKey(Qt::Key_End);
        Type("!");
        PressKey(Qt::Key_Escape);
    };
    // A click on an existing word changes that word whatever the tool: the text tool must not
    // start a new text on top of it. With the two clicks further down this makes the four marks of
    // "seph!!!!".
    for (const CommandId tool : {PaletteText, PaletteLyric}) {
        Choose({tool});
        addMark(word);
    }
    Choose({}, PropertiesTool);
    addMark(word);
    Choose({PaletteText});
    addMark(word - QPoint(box.Width() / 2, 0)); // its very edge
    EXPECT_EQ(Verse(0) + "|" + Verse(1), "Ma-ry ..|Jo-seph!!!! ..");

    Choose({PaletteText});
    ClickAt(PointOf({0, 3, 1, 14}));
    Type("bis");
    Choose({}, PropertiesTool);
    addMark(PointOf(*Text()));
    EXPECT_EQ(Text()->GetTextData().lines, std::vector<std::u32string>{U"bis!"});
}

TEST_F(TypingTest, ATextIsMadeChangedAndDeleted)
{
    Choose({PaletteText});
    ClickAt(PointOf({0, 3, 1, 14}));
    // The click elsewhere ends the first editor, which is still empty, and so must leave neither a
    // text nor anything in bar 3.
    ClickAt(PointOf({1, 5, 1, 4}));
    EXPECT_EQ(Text(), nullptr) << "an empty text is not made";

    ClickAt(PointOf({0, 3, 1, 14}));
    Type("bis 4x");
    // The command saves the text that is still being typed, which makes the text one step that can
    // be undone and redone.
    Run(Save);
    ASSERT_NE(Text(), nullptr);
    EXPECT_EQ(Text()->GetTextData().lines, std::vector<std::u32string>{U"bis 4x"});
    EXPECT_FALSE(ActiveDocument()->IsModified());
    Run(Undo);
    EXPECT_EQ(Text(), nullptr);
    Run(Redo);

    ClickAt(PointOf(*Text()));
    PressKey(Qt::Key_End);
    // "bis 4x" has six characters, so six presses empty the text. Leaving an empty text deletes
    // it.
    for (int i = 0; i < 6; ++i)
        PressKey(Qt::Key_Backspace);
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(Text(), nullptr);
}

TEST_F(TypingTest, AClickGoesFromOneTextToTheNextAndLettersRunNoCommands)
{
    Choose({PaletteText});
    ClickAt(PointOf({0, 3, 1, 14}));
    Type("one");
    ClickAt(PointOf({0, 5, 1, 14}));
    Type("two");
    Run(SelectTool);
    EXPECT_NE(Text(), nullptr);
    EXPECT_NE(Measure(0, 5).FindChunkByTag(tags::Text), nullptr);

    // Anywhere near the note, and where there is none
    Choose({PaletteLyric});
    ClickAt(PointOf({0, 1, 0.4, -9}));
    Type("la");
    EXPECT_TRUE(Context().GetTyping().IsEditingText());
    const size_t steps = History().UndoCount();
    // Bar 4 has no note to sing on. The click still finishes "la", as one step, but opens no new
    // editor.
    ClickAt(PointOf({0, 4, 1, -9}));
    EXPECT_EQ(Verse(0), "la ...");
    EXPECT_FALSE(Context().GetTyping().IsEditingText());
    // The singer may not have noticed that the editor is gone, so letters run no commands until
    // Escape is pressed. After it the same key reverses the stems, and the last "s" sets them
    // back.
    Type("s");
    EXPECT_FALSE(Palette().HasMode(editmode::StemsReversed));
    EXPECT_EQ(History().UndoCount(), steps + 1);
    PressKey(Qt::Key_Escape);
    Type("s");
    EXPECT_TRUE(Palette().HasMode(editmode::StemsReversed));
    Type("s");
}

TEST_F(TypingTest, WhoeverTypesOnWhenTheEditorHasClosedRunsNoCommands)
{
    // Returns a function that runs later, within the loop, so that the steps of a case start from
    // the state the case before it left.
    const auto lastLyric = [this](std::function<void()> leave) {
        return [this, leave] {
            Choose({PaletteLyric});
            ClickAt(PointOf(*Event(0, 2, 1).CollectNotes().front()));
            Type("home");
            leave();
        };
    };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"space", lastLyric([this] { Type(" "); })},
        {"hyphen", lastLyric([this] { Type("-"); })},
        {"extender", lastLyric([this] { Type("_"); })},
        {"Tab", lastLyric([this] { PressKey(Qt::Key_Tab); })},
        {"right", lastLyric([this] {
             PressKey(Qt::Key_End);
             PressKey(Qt::Key_Right);
         })},
        {"rehearsal mark",
         [this] {
             Choose({PaletteRehearsalMark});
             ClickAt(PointOf({0, 3, 1, 14}));
             Type("A");
             PressKey(Qt::Key_Return);
         }},
    };
    for (const auto& [name, close] : cases) {
        SCOPED_TRACE(name);
        close();
        ASSERT_FALSE(Context().GetTyping().IsEditingText());
        const size_t steps = History().UndoCount();
        const CommandId tool = Palette().GetCurrentTool();
        // These letters and the space would run commands if they were let through. The checks
        // below would see that in the stems, the playback, the current tool or the undo count.
        Type("sweet home");
        EXPECT_FALSE(Palette().HasMode(editmode::StemsReversed));
        EXPECT_FALSE(Context().IsPlaying());
        EXPECT_EQ(Palette().GetCurrentTool(), tool);
        EXPECT_EQ(History().UndoCount(), steps);
        PressKey(Qt::Key_Escape);
        Type("s");
        EXPECT_TRUE(Palette().HasMode(editmode::StemsReversed));
        // Sets the stems back, since the next case expects them not to be reversed.
        Type("s");
    }
}

TEST_F(TypingTest, LettersRunNoCommandsInAWindowWhoseBarWasClickedMeanwhile)
{
    CMainFrame& frame = *app->GetFrame();
    Open(MakeScore("other.enf"));
    const QList<QMdiSubWindow*> windows = frame.GetMdiArea()->subWindowList();
    for (QMdiSubWindow* window : windows) {
        window->showNormal();
        // The windows stand side by side, so that the bar of the second is visible and can be
        // clicked while the first is active.
        window->setGeometry(window == windows.first() ? QRect(0, 0, 700, 600) : QRect(700, 0, 300, 600));
    }
    frame.GetMdiArea()->setActiveSubWindow(windows.first());
    Choose({PaletteText});
    ClickAt(PointOf({0, 0, 1, 14}));
    ASSERT_TRUE(Context().GetTyping().IsEditingText());

    // A key pressed in another window of the program must not end the typing in the score.
    QWidget console(&frame, Qt::Tool);
    QTest::keyClick(&console, Qt::Key_S);
    EXPECT_TRUE(Context().GetTyping().IsEditingText());

    // The click goes to the bar at the top of the other window and not into its score. The point
    // is converted because the event is sent to the main frame.
    QTest::mouseClick(frame.windowHandle(), Qt::LeftButton, {}, windows.last()->mapTo(&frame, QPoint(80, 8)));
    Settle();
    ASSERT_STREQ(ActiveDocument()->GetTitle(), "other");
    // The letter now reaches the other score, where no editor was open, and must still do nothing
    // until Escape.
    Type("s");
    EXPECT_FALSE(Palette().HasMode(editmode::StemsReversed));
    PressKey(Qt::Key_Escape);
    Type("s");
    EXPECT_TRUE(Palette().HasMode(editmode::StemsReversed));
    Type("s");
}

TEST_F(TypingTest, ATitleIsEditedInItsDialogAndNothingIsPutBesideThePages)
{
    Bars().GetPart().SetParamWithUndo(Edit(), CPart::ShowTitle, true);
    Score().title = "Old";
    ShowScore();
    const PageFormat format = Context().GetCurrentPage().GetFormat();
    // Turns a point measured from the corner of the page into one in the window: the page origin
    // is added, then the zoom applied, for example a factor of 0.5 at 50 percent.
    const auto onPage = [&](int x, int y) {
        const CPoint point = Context().GetPageOrigin() + CPoint(x, y);
        const double scale = View().GetZoomFactor() / 100;
        return View().ToWindow({int(point.x * scale), int(point.y * scale)}).ToQPoint();
    };
    const size_t steps = History().UndoCount();
    Choose({PaletteText});
    // Runs when the dialog opens. The keys go to the field that has the focus, and "New" is
    // expected to replace "Old", not to be added to it.
    replies = {[](QWidget& dialog) {
        QTest::keyClicks(dialog.focusWidget(), QStringLiteral("New"));
        Press(QDialogButtonBox::Ok)(dialog);
    }};
    ClickAt(onPage(format.width / 2, format.topMargin + ScorePage::TitleHeight - 400));
    EXPECT_STREQ(Score().title, "New");

    for (const CommandId symbol : {PaletteText, PaletteLyric, PaletteDynamicF}) {
        Choose({symbol});
        // Lies to the right of the page, beyond its width. No editor may open there, so the title
        // remains the single step that is counted below.
        ClickAt(onPage(format.width + 900, format.height / 4));
        EXPECT_FALSE(Context().GetTyping().IsEditingText());
    }
    EXPECT_EQ(History().UndoCount(), steps + 1);
}

TEST_F(TypingTest, LettersOfAnyScriptAreSelectedCutPastedAndSaved)
{
    // Sends finished text as an input method does, because letters such as these do not come from
    // single keys of the test.
    const auto enter = [&](const char* letters) {
        QInputMethodEvent event;
        event.setCommitString(QString::fromUtf8(letters));
        QCoreApplication::sendEvent(View().GetWidget(), &event);
    };
    const size_t steps = History().UndoCount();
    const QPoint start = PointOf({0, 3, 1, 18});
    Choose({PaletteText});
    ClickAt(start);
    enter("très");
    PressKey(Qt::Key_Return);
    enter("Жар 𝄞");
    // The clef sign takes two units in UTF-16 but is one character. One step to the left must
    // select both halves, or the cut would tear it apart.
    PressKey(Qt::Key_Left, Qt::ShiftModifier);
    Run(Cut);
    PressKey(Qt::Key_Home);
    Run(Paste);
    // Drags over the first line and thereby selects "très", which is cut and replaced by "a". At
    // the end of the last line it is pasted again, so the second line becomes "𝄞Жар très".
    DragMouse(start + QPoint(1, 3), start + QPoint(300, 3), Qt::LeftButton, 150);
    Run(Cut);
    Type("a");
    PressKey(Qt::Key_PageDown);
    PressKey(Qt::Key_End);
    Run(Paste);
    PressKey(Qt::Key_Escape);
    // Cutting, pasting and changing lines inside the editor make no steps of their own; the
    // finished text is one.
    EXPECT_EQ(History().UndoCount(), steps + 1);

    Run(Save);
    Run(Close);
    Open(PathOf("edited.enf"));
    ASSERT_NE(Text(), nullptr);
    EXPECT_EQ(Text()->GetTextData().lines, (std::vector<std::u32string>{U"a", U"𝄞Жар très"}));
}

TEST_F(TypingTest, TheEditorClosesWhenItsNoteIsTakenAway)
{
    BeginLyrics();
    Type("la");
    Event(0, 1, 0).DeleteWithUndo(Edit());
    // The editor belongs to the event that was deleted, so it has to be gone once the score is
    // laid out again.
    ShowScore();
    EXPECT_FALSE(Context().GetTyping().IsEditingText());
}

TEST_F(TypingTest, DigitsBecomeTheFretOfANewNote)
{
    Measure(1, 0).GetStaff().ConvertToTablatureWithUndo(Edit(), 6, {}, true);
    ShowScore();
    Choose({PaletteNoteQuarter});
    ClickAt(PointOf({1, 0, 1, 3}));
    Type("12");
    EXPECT_EQ(Fret(), 12);
    // A third digit pushes out the first: 12 becomes 23 and not 123. Backspace then drops the 3,
    // which leaves fret 2.
    Type("3");
    EXPECT_EQ(Fret(), 23);
    PressKey(Qt::Key_Backspace);
    PressKey(Qt::Key_Return);
    EXPECT_TRUE(Fret() == 2 && !Context().GetTyping().IsActive());
    // Fret 2 gives key 64, so the open string under the click is 62.
    EXPECT_EQ(Event(1, 0, 0).CollectNotes().at(0)->GetMidiKey(), 64);
}

TEST_F(TypingTest, AChordIsPastedAsFretsAndComesBackWithItsKeys)
{
    const auto copyChord = [&](At from, At to) {
        // Clears what was selected before, so that the chord alone is copied. The paste then waits
        // for the click that says where it goes.
        Context().ClearSelection(true);
        Event(from.staff, from.bar, 0).GetVoiceChunk(0)->Select();
        Run(Copy);
        Run(Paste);
        ClickAt(PointOf(to));
        ASSERT_EQ(Measure(to.staff, to.bar).CountVerticalEvents(), 1);
        EXPECT_EQ(ListChord(*Event(to.staff, to.bar, 0).GetVoiceChunk(0)), "1:57+64+69+73+76");
    };
    Measure(1, 0).GetStaff().ConvertToTablatureWithUndo(Edit(), 6, {}, true);
    WriteShortScore(Edit(), Bars(), 0, "1:57+64+69+73+76");
    ShowScore();

    copyChord({0, 0, 0}, {1, 1, 0, 3});
    std::string grip = "xxxxxx";
    // Builds the grip with one character a string, "x" for a string that is not played. A single
    // digit is enough because the frets here are below 10.
    for (const CNoteBaseChunk* note : Event(1, 1, 0).CollectNotes()) {
        const auto& stopped = dynamic_cast<const CTabulatureNoteChunk&>(*note);
        grip.at(size_t(stopped.GetString())) = char('0' + stopped.GetFret());
    }
    // Key 57 is the open string 1, and 64 is fret 2 on string 2, whose open key is 62. String 0
    // stays silent.
    EXPECT_EQ(grip, "x02220");
    // The way back: the frets are pasted into the ordinary staff and must give the same five keys.
    copyChord({1, 1, 0}, {0, 4, 1});
}

} // namespace
} // namespace vx
