// Bars, staves and measures of a copy are made anew in a score.

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/StaffSign.h"
#include "Score/LayoutFixture.h"
#include "Score/ScoreFiles.h"
#include "Score/SignsOverRests.h"
#include "Score/WithFonts.h"

#include <QTemporaryDir>

#include <algorithm>
#include <tuple>

namespace vx {
namespace {

// Checks what becomes of music that is copied and pasted: its sound, signatures, barlines, chord
// names, texts, rests and the number of bars. A copy is taken in one of two ways: a clone of the
// score goes into a second document, or ScoreClipboard copies the selected measures or voices. The
// test then builds the target, pastes into it and compares keys, positions or kinds with fixed
// values. PasteBars and PasteAt read the second document, so a copy must be set there before them.
// Setup is mainly written through the transaction building, and the cases of CheckEach do not
// build on one another.
class PasteTest : public LayoutFixture
{
protected:
    /// Takes the score as the copy, through its records as the clipboard does, and leaves the score without parts.
    void Cut()
    {
        // The clone has to be made before the parts go, as it is read from them. Removing index 0
        // until nothing is left works for scores with several parts, since the rest moves up each
        // time.
        copy.SetScore(CScore::CloneForDocument(score, copy, nullptr));
        while (!score.GetParts().empty())
            score.RemovePartAt(0);
    }
    // Needs a copy that has been set, and gives its first part. A reference kept from here does
    // not outlast the next Cut, which sets another score.
    CPart& Copy() { return *copy.GetScore().GetParts().front(); }

    // Pastes the whole copied part at a bar. With insert the bars from barIndex on move back, with
    // replace the old content goes, and with neither the music is merged into the bars that are
    // there.
    void PasteBars(int barIndex, bool insert, bool replace)
    {
        PasteContext context;
        // The values are given by position, insert second and replace fourth, so the order of the
        // fields in the options matters here.
        context.options = {true, insert, true, replace};
        Copy().PasteInto(edit, Part(), barIndex, context);
    }

    /// The first staff of the copy.
    void PasteAt(CMeasure& target, int32_t offset, PasteContext context = {})
    {
        const CStaff& source = *Copy().GetSystemManager().GetStaff(0);
        // A bar's index in the copy becomes a distance from the target measure. With offset 0, bar
        // 1 of the copy is pasted at MeasureWidth, which is the bar behind the target.
        for (CMeasure* measure : source.GetMeasures())
            measure->PasteInto(edit, target, offset + measure->GetIndex() * MeasureWidth, context);
        // Slurs and other spanners come after the notes of all bars, because a spanner may reach
        // over several of them. Accidentals are written last, from the pitches that the pastes
        // before have gathered in the context. The context is taken by value, so pitches of one
        // call do not reach the next.
        source.PasteSpannersInto(edit, target.GetStaff(), context);
        context.pitches.WriteAccidentals(edit);
    }

    // Lists the keys event by event, and within a chord in the order of CollectNotes. Tests that
    // care about the keys of a chord but not about their order sort the result. These are written
    // keys, without the transposition of the instrument.
    std::vector<int> Keys(int staff, int bar)
    {
        std::vector<int> keys;
        for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes())
                keys.push_back(note->GetMidiKey());
        }
        return keys;
    }

    /// Pastes all bars of a file's first part into the same file's score with a new part in its place, and returns what
    /// differs between the two scores but for ids.
    static std::string PasteIntoEmptyScore(const FileBytes& file)
    {
        // The file is loaded twice so that source and target agree in everything outside the first
        // part. What differs at the end then comes from the paste.
        const LoadedScore source = LoadScore(file);
        const LoadedScore target = LoadScore(file);
        CPart& from = *source.document->GetScore().GetParts().front();
        CEditTransaction& transaction = target.document->GetTransaction();
        target.document->GetScore().RemovePartAt(0);
        CPart& to = *target.document->GetScore().InsertPartWithUndo(transaction, 0);
        // These values belong to the part and not to its bars, so they are set by hand before the
        // comparison.
        to.name = from.name;
        to.showTitle = from.showTitle;
        to.showComposer = from.showComposer;
        to.pageSetup = from.pageSetup;
        // The source is saved after this, so the names are missing in both files and do not count
        // as a difference.
        for (const auto& staff : from.GetSystemManager().GetStaves()) // The names of tracks are never pasted.
            staff->GetMeasure(0)->DeleteChunksByTag(source.document->GetTransaction(), tags::MetaEvent);

        PasteContext context;
        context.options.barPaste = context.options.insertBars = true;
        const CStaff& top = *from.GetSystemManager().GetNormalStaff(0);
        // Bars look for a staff that has their instrument, as BarsGoToTheStavesOfTheirInstruments
        // shows. The new staff therefore takes instrument and name of the top staff before the
        // paste, or the music could go to another staff beside it.
        to.GetSystemManager().GetStaff(0)->SetInstrumentIndex(top.GetInstrumentIndex());
        to.GetSystemManager().GetStaff(0)->SetName(top.GetOwnName());
        from.PasteInto(transaction, to, 0, context);
        // The bars were inserted at 0 and pushed the new part's own bar to the end. It is not in
        // the source and has to go.
        to.GetSystemManager().GetLastSystem()->DeleteWithUndo(transaction);

        // The folder is deleted with this object, so it must live until the tool has read both
        // files.
        const QTemporaryDir folder;
        const QString a = folder.filePath(QStringLiteral("source.enf"));
        const QString b = folder.filePath(QStringLiteral("pasted.enf"));
        WriteBytes(a, SaveScore(source));
        WriteBytes(b, SaveScore(target));
        // What the tool prints is the result, and an empty string means that it found no
        // difference.
        return RunTool(QStringLiteral("enf.py"), {QStringLiteral("compare"), a, b});
    }

    // Holds the copied score apart from the fixture's document. This lets the score be emptied and
    // built anew between copying and pasting.
    CScoreDocument copy;
};

// The copy has a treble clef and one sharp, the target a bass clef and two flats. The same lines
// and spaces would sound different there, so the notes have to be written anew.
TEST_F(PasteTest, NotesKeepTheirSoundUnderAnotherClefAndKey)
{
    BuildPart(1, 1);
    Measure(0, 0).SetKeySignatureWithUndo(building, 1, false);
    for (const int step : {0, 1, 2})
        AddNote(Measure(0, 0), (step + 1) * MeasureWidth / 4, duration::Quarter, step);
    // The slur starts before the first note and ends behind the last one. It therefore covers
    // three events, and its two ends land in different bars when it is pasted across a barline.
    CLongChunkData::CreateWithUndo(building, tags::Slur, 0, {&Measure(0, 0), 100},
                                   {&Measure(0, 0), MeasureWidth - 100});
    TextData words("dolce", 7);
    AddChunk<CTextChunk>(Measure(0, 0), 500).SetTextData(words);
    // Steps 0, 1 and 2 are E, F and G in the treble, and the key of one sharp raises the F from 65
    // to 66.
    ASSERT_EQ(Keys(0, 0), (std::vector<int>{64, 66, 67}));
    Cut();

    BuildPart(1, 3);
    Measure(0, 0).GetStartClef()->ChangeKindWithUndo(building, CClefChunk::Bass);
    Measure(0, 0).SetKeySignatureWithUndo(building, -2, false);
    PasteContext styled;
    // A style index of the copy is looked up in this table. The text has style 7, and entry 7
    // holds 2, so 2 is expected after the paste.
    styled.textStyleMap = {0, 1, 2, 3, 4, 5, 6, 2};
    CheckEach({
        {"across a barline", [&] { PasteAt(Measure(0, 1), MeasureWidth * 3 / 8, styled); },
         [&] {
             // The notes stood at 2/8, 4/8 and 6/8 of the bar. Moved by 3/8 they come to 5/8, 7/8
             // and 9/8, so the third one lies in the next bar at 1/8.
             EXPECT_EQ(Keys(0, 1), (std::vector<int>{64, 66}));
             EXPECT_EQ(Keys(0, 2), std::vector<int>{67});
             EXPECT_EQ(Measure(0, 2).GetNextVerticalEvent(nullptr)->GetPosition(), MeasureWidth / 8);
             // The clef of the copy is not taken over. The target keeps its own, and the notes
             // adapt to it.
             EXPECT_EQ(Measure(0, 1).GetStartClef()->GetKind(), CClefChunk::Bass);
             EXPECT_EQ(Staff(0).GetSpanners().at(0)->GetCovered().size(), 3U);
             const auto& text = static_cast<const CTextChunk&>(*Measure(0, 1).FindChunkByTag(tags::Text));
             EXPECT_TRUE(text.GetTextData().lines == words.lines && text.GetTextData().styleIndex == 2);
         }},
        {"what finds no bar is left out", [&] { PasteAt(Measure(0, 2), MeasureWidth * 3 / 8); },
         [&] { EXPECT_TRUE(Keys(0, 2).size() == 2 && Staff(0).GetSpanners().empty()); }},
        {"onto notes that are there",
         [&] {
             // This note stands 9 units beside the place of the first pasted note. Both are
             // expected to share one event, which gives four keys in three events.
             AddNote(Measure(0, 1), MeasureWidth / 4 + 9, duration::Half, 0, edit);
             PasteAt(Measure(0, 1), 0);
         },
         [&] { EXPECT_TRUE(Keys(0, 1).size() == 4 && Measure(0, 1).CountVerticalEvents() == 3); }},
    });
}

TEST_F(PasteTest, BarsOfATransposingInstrumentKeepTheirSoundOnAnother)
{
    // These are semitones from the written to the sounding note: what a B flat instrument reads as
    // D sounds as C, two lower.
    constexpr int InConcertPitch = 0, InBFlat = -2, InEFlat = -9, AsGuitar = -12;
    // A written key in the target is the written key in the source, plus from, minus to. For the
    // first case E is 64 + 0 + 2 = 66, and for the E flat instrument in C, E flat is 63 + 0 + 9 =
    // 72.
    const struct
    {
        int from, to;
        int keyFrom, keyTo; // The music goes into a bar of that key.
        // The keys as they are written in the target, not as they sound.
        std::vector<int> wanted;
    } cases[] = {
        {InConcertPitch, InBFlat, 0, 2, {66, 67, 69}},  // E F G
        {InBFlat, InConcertPitch, 2, 0, {62, 64, 65}},  // E F sharp G
        {InConcertPitch, InEFlat, -3, 0, {72, 74, 76}}, // E flat F G
        {InEFlat, InBFlat, 0, -1, {57, 58, 60}},        {InConcertPitch, AsGuitar, 0, 0, {76, 77, 79}},
        {InBFlat, InBFlat, 2, 2, {64, 66, 67}},         {InBFlat, InConcertPitch, -4, 5, {61, 63, 65}}, // E flat F G
    };
    for (const auto& [from, to, keyFrom, keyTo, wanted] : cases) {
        SCOPED_TRACE(std::to_string(from) + " to " + std::to_string(to));
        // Each round needs a score of its own, since clefs, keys and transpositions of the last
        // one would still be there.
        while (!score.GetParts().empty())
            score.RemovePartAt(0);
        BuildPart(2, 2);
        // Staff 0 is the source and staff 1 the target. The key of staff 1 is set in bar 0 and is
        // still in force in bar 1, where the music goes.
        for (const auto& [staff, transposition, key] : {std::tuple(0, from, keyFrom), {1, to, keyTo}}) {
            Staff(staff).GetVoiceInstrument(0).SetTranspose(transposition);
            Measure(staff, 0).SetKeySignatureWithUndo(building, key, false);
        }
        for (const int step : {0, 1, 2})
            AddNote(Measure(0, 0), (step + 1) * MeasureWidth / 4, duration::Quarter, step);
        // Finds the arpeggio anew at each call, because the one on staff 1 exists only after the
        // paste. It belongs to the second event.
        const auto arpeggioOf = [&](int staff, int bar) {
            return Measure(staff, bar).CollectVerticalEvents().at(1)->GetArpeggio();
        };
        // The range goes from one step above the note, which is at step 1, to one step below it.
        InsertArpeggio(building, *Measure(0, 0).CollectVerticalEvents().at(1), CArpeggioChunk::Plain)
            ->SetRange(NotePositionAt(2), NotePositionAt(0));
        Measure(0, 0).SelectMeasure();
        // The clipboard takes its copy from what is selected at that moment, so measures have to
        // be selected before CopySelection, and CopySelection has to come before the paste.
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        clipboard.PasteMeasures(Measure(1, 1), edit, true);
        EXPECT_EQ(Keys(1, 1), wanted);
        for (const CVerticalEventChunk* event : Measure(1, 1).CollectVerticalEvents()) {
            // An alteration of 2 would be a double sharp or double flat. The sound could be right
            // with it, but the spelling would be needlessly hard to read.
            for (const CNoteBaseChunk* head : event->CollectNotes())
                EXPECT_LT(std::abs(static_cast<const CNoteChunk*>(head)->ComputeAlteration()), 2);
        }
        // The note gets another place in the staff, so the range is compared with that place and
        // not with fixed numbers. It must still reach one step up and one step down.
        const int32_t note = Measure(1, 1).CollectVerticalEvents().at(1)->CollectStems()[0]->GetTopNotePosition();
        EXPECT_EQ(std::pair(arpeggioOf(1, 1)->GetTop(), arpeggioOf(1, 1)->GetBottom()), std::pair(note + 1, note - 1));
    }
}

TEST_F(PasteTest, AMordentKeepsItsOtherNoteOnAnotherInstrument)
{
    BuildPart(2, 1);
    Staff(1).GetVoiceInstrument(0).SetTranspose(-2);
    Measure(1, 0).SetKeySignatureWithUndo(building, 2, false);
    AddNote(Measure(0, 0), MeasureWidth / 4, duration::Quarter, 3); // A, with B flat
    // Looks up the stem at each call. For staff 1 there is none until the measure is pasted.
    const auto marksOf = [&](int staff) -> CStemChunk& {
        return *Measure(staff, 0).CollectVerticalEvents().front()->CollectStems().front();
    };
    StemArticulations marks = marksOf(0).GetArticulations();
    marks.mordent = 1;
    // The upper note of the mordent is given as an accidental and not as a key. It must therefore
    // be worked out anew when the note is transposed: A with B flat becomes B with C natural, two
    // semitones higher, while D major by itself would give C sharp.
    marks.upperAccidental = CNoteChunk::Flat;
    marksOf(0).ChangeStemArticulations(building, marks);
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(1, 0), edit, true);
    EXPECT_EQ(marksOf(1).GetArticulations().upperAccidental, CNoteChunk::Natural) << "B with C natural, in D major";
}

TEST_F(PasteTest, AMordentKeepsItsOtherNoteInAnotherKey)
{
    BuildPart(1, 2);
    Measure(0, 1).SetKeySignatureWithUndo(building, 2, false);
    AddNote(Measure(0, 0), MeasureWidth / 4, duration::Quarter, 4); // B, with C
    // No accidental is set here, since the key of bar 0 already gives C natural. The copy needs
    // one all the same, because the sign that was implied has to be written in D major.
    StemArticulations marks;
    marks.mordent = 1;
    Measure(0, 0).CollectVerticalEvents().front()->CollectStems().front()->ChangeStemArticulations(building, marks);
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(0, 1), edit, true);
    const CStemChunk& copy = *Measure(0, 1).CollectVerticalEvents().front()->CollectStems().front();
    EXPECT_EQ(copy.GetArticulations().upperAccidental, CNoteChunk::Natural) << "The key has C sharp.";
}

TEST_F(PasteTest, BarsBehindTheEndHaveTheLinesOfTheirStaff)
{
    // Bars at index 2 of a score with two bars lie behind its end. Both ways of pasting have to
    // create them, whether bars are inserted or music is merged.
    for (const bool insert : {true, false}) {
        BuildPart(1, 2);
        for (const int bar : {0, 1}) {
            Measure(0, bar).SetParam(CMeasure::LineCount, 1);
            AddNote(Measure(0, bar), 9000, duration::Whole, 2);
        }
        // The score is cloned without Cut, as its own two bars must stay for the copy to be put
        // behind them.
        copy.SetScore(CScore::CloneForDocument(score, copy, nullptr));
        PasteBars(2, insert, false);
        // Two bars were there and two came. The new ones must have the one line of their staff and
        // not the usual five.
        ASSERT_EQ(Manager().GetSystemCount(), 4);
        EXPECT_EQ(Measure(0, 2).GetParam(CMeasure::LineCount), 1) << insert;
        // The next round builds its own part, so this one is removed.
        score.RemovePartAt(0);
    }
}

/// The width of a word decides whether it stands over notes.
class PastedWords : public WithFonts, public PasteTest
{};

TEST_F(PastedWords, ComeAlongFromHighOverTheNotes)
{
    BuildPart(1, 6, 7777);
    for (const RecordTag tag : {tags::Rehearsal, tags::Text}) {
        CTextChunk& text = *CTextChunk::Insert(building, Measure(0, 2), 5000, tag);
        text.SetTextDataWithUndo(building, TextData("dolce", CETextStyleMgr::DefaultStyle));
        // The words stand at step 30, above the note at step 24 and at its position, far from the
        // staff. They could be left behind if belonging to a bar were judged by the height of its
        // staff alone.
        text.SetPitchWithUndo(building, HeightAt(30));
    }
    AddNote(Measure(0, 2), 5000, duration::Whole, 24);
    Part().Relayout();
    Measure(0, 2).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.options.insertBars = true;
    clipboard.PasteBars(Part(), 4, edit, false, [] { return true; });
    // Bar 2 was copied and inserted at 4, so its copy is the new bar 4. Both kinds of words must
    // be found in it.
    for (const RecordTag tag : {tags::Rehearsal, tags::Text})
        EXPECT_NE(Measure(0, 4).FindChunkByTag(tag), nullptr);
}

TEST_F(PasteTest, AnOrchestraComesOutAsItWentIn)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("orchestra.enf"));
    // The script writes a score of five staves and eight bars, which brings far more kinds of
    // content through the paste than the small scores built here.
    RunTool(QStringLiteral("enf_orchestra.py"), {path, QStringLiteral("--staves=5"), QStringLiteral("--bars=8")});
    EXPECT_EQ(PasteIntoEmptyScore(ReadBytes(path)), "");
}

TEST_F(PasteTest, ACopyIsTrimmedAndItsStaffPastedWhole)
{
    BuildPart(3, 5, 7777);
    // Clef, key, name and instrument are set at the start of the staff, in or before a bar that is
    // about to be trimmed. They must hold on when that bar is gone.
    Measure(1, 0).GetStartClef()->ChangeKindWithUndo(building, CClefChunk::Bass);
    Measure(1, 0).SetKeySignatureWithUndo(building, -1, false);
    Staff(1).SetName("Horn");
    Staff(1).GetVoiceInstrument(2).SetPan(9);
    for (const int bar : {1, 3})
        AddNote(Measure(1, bar), 9000, duration::Whole, 2);
    Part().RemoveEmptyStaves(building);
    // Staves 0 and 2 have no notes and go. Of the five bars, 0 and 4 go from the edges, while the
    // empty bar 2 stays because it lies between notes. That leaves one staff and three bars.
    Part().RemoveEmptyEdgeBars(building);
    ASSERT_TRUE(Manager().GetStaffCount() == 1 && Manager().GetSystemCount() == 3);
    Cut();

    BuildPart(2, 1);
    PasteContext context;
    // These options make the paste take the staff itself, with its name, its instruments and the
    // widths of its bars, and not just its notes.
    context.options.structureCopy = true;
    context.options.keepsBars = true;
    Copy().GetSystemManager().GetStaff(0)->PasteInto(building, Staff(1), 0, context);

    ASSERT_EQ(Manager().GetSystemCount(), 3);
    // Step 2 in the bass clef is B, key 47, and the flat of the key signature makes it 46. This
    // shows that both signs survived the trimming.
    EXPECT_EQ(Keys(1, 2), std::vector<int>{46});
    EXPECT_EQ(Staff(1).GetName(), "Horn");
    EXPECT_EQ(Staff(1).GetVoiceInstrument(2).GetPan(), 9);
    // Bar 0 was there before and keeps its width. The bars that were added take theirs from the
    // copy.
    EXPECT_TRUE(Bar(0).GetNominalWidth() == CSystem::DefaultWidth && Bar(1).GetNominalWidth() == 7777);
}

TEST_F(PasteTest, AChordGoesToATablatureAndBackWithItsKeys)
{
    BuildPart(1, 1);
    CStemChunk& stem = *AddNote(Measure(0, 0), 9000, duration::Half, 0).CollectStems().front();
    InsertNote(building, stem, NotePositionAt(4));
    // Steps 0 and 4 give two keys from low to high. The pasted ones are sorted before they are
    // compared, since a tablature may hold its notes in another order.
    const std::vector<int> keys = Keys(0, 0);
    // The order matters: the first round goes from notes to a tablature, and the second cuts that
    // tablature and goes back to notes, in another clef than at the start.
    for (const CClefChunk::Kind clef : {CClefChunk::Tablature, CClefChunk::Alto}) {
        Cut();
        BuildPart(1, 1);
        Measure(0, 0).SetStaffLineCount(clef == CClefChunk::Tablature ? 6 : 5);
        Measure(0, 0).GetStartClef()->ChangeKindWithUndo(building, clef);
        PasteAt(Measure(0, 0), 0);
        std::vector<int> pasted = Keys(0, 0);
        std::sort(pasted.begin(), pasted.end());
        EXPECT_EQ(pasted, keys);
    }
}

TEST_F(PasteTest, TiedNotesStayTiedInATablature)
{
    BuildPart(1, 2);
    for (const int bar : {0, 1})
        AddNote(Measure(0, bar), 9000, duration::Whole, 0);
    // The score is built anew in each round, so the note is looked up when it is needed and no
    // pointer is kept.
    const auto noteOf = [this](int bar) { return Measure(0, bar).CollectVerticalEvents().at(0)->CollectNotes().at(0); };
    static_cast<CNoteChunk*>(noteOf(0))->TieToNextWithUndo(building, false);
    for (const char* way : {"from notes", "from another tablature"}) {
        // In the first round this takes the notes, in the second the tablature that the first has
        // pasted.
        Cut();
        BuildPart(1, 2);
        Staff(0).ConvertToTablatureWithUndo(building, 6, {}, true);
        PasteAt(Measure(0, 0), 0);
        // The tie crosses the barline. It must point to the very note in the next bar, not just
        // exist.
        EXPECT_EQ(noteOf(0)->GetNextTiedNote(), noteOf(1)) << way;
        EXPECT_EQ(Keys(0, 0), Keys(0, 1)) << way;
    }
}

TEST_F(PasteTest, OnOtherStringsNotesKeepTheirKeyOrAtLeastItsName)
{
    constexpr int Low = 45, High = 72;
    // Each value is the key of an open string. Those of the ukulele do not rise from string to
    // string, so its first string is not its lowest.
    const std::vector<uint8_t> guitar = {40, 45, 50, 55, 59, 64}, ukulele = {67, 60, 64, 69};
    BuildPart(1, 1);
    Staff(0).ConvertToTablatureWithUndo(building, 6, guitar, true);
    CVerticalEventChunk& event = InsertVerticalEvent(building, Measure(0, 0), 9000);
    CTabulatureStemChunk& stem = *GetOrInsertTabStem(building, event, 0, duration::Half);
    for (const int key : {Low, High})
        ASSERT_NE(InsertTabNoteForKey(building, stem, key), nullptr);
    Cut();
    BuildPart(1, 1);
    Staff(0).ConvertToTablatureWithUndo(building, int(ukulele.size()), ukulele, true);
    CheckEach({{"paste", [&] { PasteAt(Measure(0, 0), 0); },
                [&] {
                    std::vector<int> keys = Keys(0, 0);
                    std::sort(keys.begin(), keys.end());
                    // The lowest open string is 60. Key 45 cannot be played there, nor 57, an
                    // octave higher, but 69 can. Key 72 is within reach and stays as it is.
                    EXPECT_EQ(keys, (std::vector{Low + 2 * SemitonesInOctave, High}));
                }}});
}

TEST_F(PasteTest, ReturningToAMetreThatHoldsAlreadyNeedsNoSign)
{
    BuildPart(1, 1);
    Bar(0).SetTimeSignatureWithUndo(building, 2, 4);
    AddNote(Measure(0, 0), 9000, duration::Half, 0);
    Cut();
    BuildPart(1, 3);
    Bar(0).SetTimeSignatureWithUndo(building, 4, 4);
    for (int bar = 0; bar < 3; ++bar)
        AddNote(Measure(0, bar), 9000, duration::Whole, 0);
    Bar(1).SetTimeSignatureWithUndo(building, 2, 4);
    // Writes one character for each bar: the upper number if a time signature begins there, or a
    // dash. "42-" is a bar that begins 4/4, one that begins 2/4 and one that goes on with it.
    const auto listSigns = [&] {
        std::string signs;
        for (const auto& bar : Manager().GetSystems())
            signs += bar->BeginsTimeSignature() ? std::to_string(bar->GetTimeSignature()->GetWrittenNumerator()) : "-";
        return signs;
    };
    ASSERT_EQ(listSigns(), "42-");
    PasteBars(1, true, false);
    // The inserted bar is in 2/4 and shows the sign. The bar behind it had that sign before, but
    // the metre holds already, so it becomes a dash.
    EXPECT_EQ(listSigns(), "42--");
    // This makes "42-4". When bars 1 and 2 are deleted, the last bar follows a bar in 4/4, and its
    // own sign is dropped.
    Bar(3).SetTimeSignatureWithUndo(building, 4, 4);
    for (const int bar : {1, 2})
        Measure(0, bar).SelectMeasure();
    Part().DeleteSelection(edit);
    EXPECT_EQ(listSigns(), "4-");
}

TEST_F(PasteTest, BarsKeepTheirSoundOnStavesThatTheScoreLacks)
{
    BuildPart(2, 1);
    // The sharp is set on staff 0 alone. The F is therefore 66 there and 65 on staff 1.
    Measure(0, 0).SetKeySignatureWithUndo(building, 1, false);
    for (const int staff : {0, 1})
        AddNote(Measure(staff, 0), 9000, duration::Whole, 1);
    Staff(0).SetInstrumentIndex(5);
    Staff(0).GetVoiceInstrument(0).SetTranspose(-2);
    Staff(1).ConvertToTablatureWithUndo(building, 6, {}, true);
    // The conversion gives the staff an instrument. Its index is kept for the second case, in
    // which a staff of notes has the same one.
    const int guitar = Staff(1).GetInstrumentIndex();
    Cut();

    BuildPart(1, 3);
    // The copy has two staves and the score one. As neither finds a staff that suits it, both are
    // added below, which makes three. A failed ASSERT leaves only this lambda and not the whole
    // test.
    const auto soundsAsCopied = [&] {
        ASSERT_EQ(Manager().GetStaffCount(), 3);
        EXPECT_EQ(Keys(1, 1), std::vector<int>{66});
        EXPECT_EQ(Keys(2, 1), std::vector<int>{65});
        EXPECT_EQ(Measure(2, 0).GetLineCount(), 6);
        EXPECT_EQ(Staff(1).GetVoiceInstrument(0).GetTranspose(), -2);
        EXPECT_EQ(Staff(2).GetVoiceInstrument(0).GetTranspose(), 0);
    };
    CheckEach({{"merge", [&] { PasteBars(1, false, false); }, soundsAsCopied}});
    // Staff 0 now has the instrument of the copied tablature but is written in notes. The same
    // instrument is not enough: the tablature still has to get a staff of its own with six lines.
    Staff(0).SetInstrumentIndex(guitar);
    CheckEach(
        {{"insert, beside a guitar that is written in notes", [&] { PasteBars(1, true, false); }, soundsAsCopied}});
}

TEST_F(PasteTest, BarsWithoutAKeyKeepTheirSoundBeforeAPieceThatHasOne)
{
    // Bars are inserted once before the key signature and once behind it. In the first case the
    // signature must not reach back to them, in the second it must be cancelled for them.
    for (const int target : {0, 1}) {
        BuildPart(1, 2);
        for (const int bar : {0, 1})
            AddNote(Measure(0, bar), 9000, duration::Whole, 1); // an F in the treble
        const std::vector<int> natural = Keys(0, 0);
        Cut();
        BuildPart(1, 2);
        Measure(0, 0).SetKeySignatureWithUndo(building, 2, false);
        AddNote(Measure(0, 1), 9000, duration::Whole, 1);
        // Step 1 is F, 65 in the copy. Here D major makes it 66, so a key that took hold of the
        // wrong bars would show.
        const std::vector<int> sharp = Keys(0, 1);
        ASSERT_NE(sharp, natural);
        PasteBars(target, true, false);
        EXPECT_EQ(Keys(0, target), natural) << target;
        EXPECT_EQ(Keys(0, target + 1), natural) << target;
        // The old bar 1 moves back by two bars in both rounds, so it is bar 3. It must still have
        // its F sharp, which means that the key returns behind the pasted bars.
        EXPECT_EQ(Keys(0, 3), sharp) << target;
    }
}

TEST_F(PasteTest, TheLastBarsOfAPieceEndItOnlyAtItsEnd)
{
    BuildPart(1, 2);
    Bar(1).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    Cut();
    BuildPart(1, 3);
    // Two bars are inserted. At the front, bar 1 is the last of them and music follows, so its
    // barline becomes a single one. At the end, bars 3 and 4 are new, and bar 4 closes the piece.
    CheckEach({{"at the front", [&] { PasteBars(0, true, false); },
                [&] { EXPECT_EQ(Bar(1).GetEndBarline()->GetKind(), CBarlineChunk::Single); }},
               {"at the end", [&] { PasteBars(3, true, false); },
                [&] { EXPECT_EQ(Bar(4).GetEndBarline()->GetKind(), CBarlineChunk::Final); }}});
}

TEST_F(PasteTest, OneMoreChorusEndsThePieceInPlaceOfTheOneBefore)
{
    using Line = CBarlineChunk;
    BuildPart(1, 4);
    for (int bar = 0; bar < 4; ++bar)
        AddNote(Measure(0, bar), 9000, duration::Whole, bar);
    Bar(3).GetEndBarline()->SetParam(Line::KindParam, Line::Final);
    // With bars 2 and 3 copied, the piece goes on and its old final barline becomes a single one.
    // With the whole piece copied, a second piece follows the first, and the final barline between
    // them stays.
    for (const auto& [firstCopied, between] : {std::pair(2, Line::Single), {0, Line::Final}}) { // or the whole piece
        Part().DeselectAll();
        for (int bar = firstCopied; bar < 4; ++bar)
            Measure(0, bar).SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        clipboard.SetShowPasteDialog(false);
        clipboard.options.insertBars = true;
        clipboard.options.beforeBarline = false;
        const auto paste = [&] { clipboard.PasteBars(Part(), 4, edit, false, [] { return false; }); };
        // The kind is copied into the lambda by name, as lambdas can take structured bindings
        // directly only since C++20.
        const auto check = [&, kind = between] {
            EXPECT_EQ(Bar(3).GetEndBarline()->GetKind(), kind);
            EXPECT_EQ(Manager().GetLastSystem()->GetEndBarline()->GetKind(), Line::Final);
        };
        CheckEach({{"at the end", paste, check},
                   {"behind a last ending",
                    [&] {
                        // The first ending lies over bar 1 and the second over bars 2 and 3, up to
                        // the old last barline. The results must be the same as without endings.
                        Bar(1).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
                        Bar(1).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
                        Bar(1).GetEndBarline()->SetEndingNumbersWithUndo(edit, 2);
                        Bar(3).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
                        paste();
                    },
                    check}});
    }
}

TEST_F(PasteTest, ChordNamesGetNoDiagramsInAnotherScore)
{
    BuildPart(1, 1);
    CGuitarChordChunk::Insert(building, Measure(0, 0), 9000, {}, 0);
    // The setting belongs to the document, so it must be made before the copy is taken. The same
    // clipboard is then pasted into scores with different settings.
    document.SetPageInt(setting::ChordAppearance, setting::ChordNameOnly);
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    const auto paste = [&] { clipboard.PasteMeasures(Measure(0, 0), edit, false); };
    const auto symbol = [&] {
        return static_cast<const CGuitarChordChunk*>(Measure(0, 0).FindChunkByTag(tags::GuitarChord));
    };
    for (const auto own : {setting::ChordNameOnly, setting::ChordNameAndFretboard}) {
        score.RemovePartAt(0);
        BuildPart(1, 1);
        document.SetPageInt(setting::ChordAppearance, own);
        paste();
        ASSERT_NE(symbol(), nullptr);
        // The name must look as it did in its source, whatever the target shows by default.
        EXPECT_EQ(symbol()->GetAppearanceInForce(), setting::ChordNameOnly);
        // An appearance of 0 leaves the choice to the score. That is enough where the target's
        // setting agrees with the source, but otherwise the chord must carry its own, or a diagram
        // would appear.
        EXPECT_EQ(symbol()->GetAppearance() == 0, own == setting::ChordNameOnly) << "it follows its score";
    }
}

TEST_F(PasteTest, ChordNamesOverARestKeepTheirBeatsWhenAMelodyComes)
{
    constexpr int32_t Quarter = DurationLength(duration::Quarter, 0);
    for (const int32_t shift : {-MeasureWidth / 40, 0, MeasureWidth / 20}) { // The print is not exact.
        while (!score.GetParts().empty())
            score.RemovePartAt(0);
        BuildPart(2, 1);
        // The notes stand at other places than the beats over the whole rest. Once the melody is
        // there, a name that kept its position would fall to another beat, so its time has to
        // decide.
        for (int note = 0; note < 4; ++note)
            AddNote(Measure(0, 0), MeasureWidth / 16 + note * MeasureWidth / 5, duration::Quarter);
        InsertRest(building, InsertVerticalEvent(building, Measure(1, 0), MeasureWidth / 2), 0, duration::Whole);
        // The beats are 0, 2 and 3, with a gap at 1, so names that were just dealt out to the
        // notes in turn would be noticed.
        for (const int beat : {0, 2, 3})
            CGuitarChordChunk::Insert(building, Measure(1, 0), PositionOverRest(Measure(1, 0), beat * Quarter) + shift,
                                      {});
        Measure(0, 0).SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        CheckEach({{std::to_string(shift).c_str(), [&] { clipboard.PasteMeasures(Measure(1, 0), edit, false); },
                    [&] {
                        std::vector<int32_t> times;
                        for (const auto& chunk : Measure(1, 0).GetChunks()) {
                            if (chunk->tag == tags::GuitarChord)
                                times.push_back(chunk->GetTime());
                        }
                        // The times have to be exact although the names were moved a little to the
                        // left or right. Each goes back to its beat.
                        EXPECT_EQ(times, (std::vector<int32_t>{0, 2 * Quarter, 3 * Quarter}));
                    }}});
    }
}

TEST_F(PasteTest, TwoPlayersBringEachChordNameOnce)
{
    constexpr int Clarinet = 0, Flute = 1, Piano = 2;
    constexpr uint8_t C = 1, D = 2, F = 4, G = 5;
    BuildPart(3, 1);
    Staff(Clarinet).GetVoiceInstrument(0).SetTranspose(-2);
    // Inserts a name with nothing but a root. The roots are letters and not keys, so a transposing
    // staff has to change the letter itself.
    const auto write = [&](int staff, int32_t position, uint8_t root) {
        CGuitarChunkData chord;
        chord.SetChordName(root, 0, "", "", "");
        CGuitarChordChunk::Insert(building, Measure(staff, 0), position, chord);
    };
    // The clarinet's D sounds as C, which the flute has at the same place, so the two must become
    // one. The clarinet's G comes out as F.
    write(Clarinet, 2000, D);
    write(Clarinet, 18000, G); // only he has it
    write(Flute, 2000, C);
    write(Flute, 26000, C); // the same name, but later
    for (const int player : {Clarinet, Flute}) {
        // The measure of the player before is still selected, and would be copied along with the
        // next one.
        Part().DeselectAll();
        Measure(player, 0).SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        clipboard.PasteMeasures(Measure(Piano, 0), edit, false);
    }
    std::vector<uint8_t> roots;
    for (const auto& chunk : Measure(Piano, 0).GetChunks()) {
        if (chunk->tag == tags::GuitarChord)
            roots.push_back(static_cast<const CGuitarChordChunk&>(*chunk).GetChord().root);
    }
    // The C at 2000 is there once, then the F from 18000, then the flute's C at 26000. That one
    // remains because equal names at different times are two chords.
    EXPECT_EQ(roots, (std::vector<uint8_t>{C, F, C}));
}

/// When its bar is spaced, a name that stands at no note gets another place than it has in the copy.
TEST_F(PasteTest, MusicThatIsPastedTwiceHasItsChordNamesOnce)
{
    constexpr uint8_t C = 1, G = 5;
    BuildPart(1, 2);
    AddNote(Measure(0, 0), 1000, duration::Whole);
    AddNote(Measure(0, 1), 1000, duration::Whole);
    // Just the first name stands by the note at 1000. The other two have no note that could tell
    // their time.
    for (const auto& [position, root] : {std::pair(1001, C), {9000, C}, {20000, G}}) { // C twice, as it is written
        CGuitarChunkData chord;
        chord.SetChordName(root, 0, "", "", "");
        CGuitarChordChunk::Insert(building, Measure(0, 0), position, chord);
    }
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    const auto listRoots = [&] {
        std::vector<uint8_t> roots;
        for (const auto& chunk : Measure(0, 1).GetChunks()) {
            if (chunk->tag == tags::GuitarChord)
                roots.push_back(static_cast<const CGuitarChordChunk&>(*chunk).GetChord().root);
        }
        return roots;
    };
    clipboard.PasteMeasures(Measure(0, 1), edit, false);
    ASSERT_EQ(listRoots(), (std::vector{C, C, G}));
    // Moves the last name away, as spacing may do. The second paste must still know the G again,
    // so comparing positions is not enough. The two names C show that comparing roots is not
    // enough either.
    static_cast<CMeasureChunk*>(Measure(0, 1).FindLastChunkByTag(tags::GuitarChord))->SetPosition(26000);
    clipboard.PasteMeasures(Measure(0, 1), edit, false);
    EXPECT_EQ(listRoots(), (std::vector{C, C, G}));
}

TEST_F(PasteTest, MeasuresKeepTheirDistanceOverStavesThatAreEmpty)
{
    struct Case
    {
        // The staves whose first bar is copied, from top to bottom.
        std::vector<int> selected;
        // The staff whose second bar takes the topmost copied measure. The others follow below it.
        int clicked;
        std::vector<std::vector<int>> keys; // that the second bar has then, in each staff
    };
    // The first bar has 64, nothing, 67 and 69, and the second has just 71 on staff 1. In the
    // second case staff 1 is not selected and keeps its 71. In the third the empty measure goes to
    // staff 0 and the 67 to staff 1, in place of the 71. In the last, the distance would need a
    // staff 4, so the measures close up onto staves 2 and 3.
    const std::vector<Case> cases = {
        {{0, 1, 2, 3}, 0, {{64}, {}, {67}, {69}}}, // The empty measure replaces what was in the other bar.
        {{0, 2}, 0, {{64}, {71}, {67}, {}}},
        {{1, 2}, 0, {{}, {67}, {}, {}}},
        {{0, 2}, 2, {{}, {71}, {64}, {67}}}, // There is no room for the distance.
    };
    for (const auto& [selected, clicked, wanted] : cases) {
        SCOPED_TRACE("from " + std::to_string(selected.front()) + " to " + std::to_string(clicked));
        while (!score.GetParts().empty())
            score.RemovePartAt(0);
        BuildPart(4, 2);
        for (const auto& [staff, bar, step] : {std::tuple(0, 0, 0), {2, 0, 2}, {3, 0, 3}, {1, 1, 4}})
            AddNote(Measure(staff, bar), 9000, duration::Whole, step);
        for (const int staff : selected)
            Measure(staff, 0).SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        // The last argument makes the paste replace what the measures hold.
        clipboard.PasteMeasures(Measure(clicked, 1), edit, true);
        for (int staff = 0; staff < 4; ++staff)
            EXPECT_EQ(Keys(staff, 1), wanted[staff]) << "staff " << staff;
    }
}

TEST_F(PasteTest, MeasuresComeBackToTheirStavesWhereALineLeavesOthersOut)
{
    // Staff 1 is hidden once in the bar that is copied and once in the bar that takes the copy.
    for (const int barWithoutStaff : {0, 1}) {
        BuildPart(3, 2);
        for (const auto& [staff, step] : {std::pair(0, 0), {1, 1}, {2, 2}}) {
            // Where staff 1 will be hidden in the first bar it gets no note.
            if (staff != 1 || barWithoutStaff == 1)
                AddNote(Measure(staff, 0), 9000, duration::Whole, step);
        }
        Measure(1, barWithoutStaff).ClearAndHideWithUndo(building);
        for (const int staff : {0, 1, 2})
            Measure(staff, 0).SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(Part(), true, true);
        clipboard.PasteMeasures(Measure(0, 1), edit, true);
        EXPECT_EQ(Keys(0, 1), std::vector{64});
        // With the staff hidden in the source nothing comes to staff 1, and 67 must not move up
        // into its place. With it hidden in the target, 65 arrives and the measure has to be shown
        // again.
        EXPECT_EQ(Keys(1, 1), barWithoutStaff == 1 ? std::vector{65} : std::vector<int>());
        EXPECT_EQ(Keys(2, 1), std::vector{67});
        EXPECT_TRUE(Measure(1, 1).IsVisible());
        score.RemovePartAt(0);
    }
}

TEST_F(PasteTest, ALongRestIsAsLongInTheMeasuresThatArePastedAndInThoseThatTakeThem)
{
    BuildPart(1, 5);
    Bar(0).SetMultiRestWithUndo(building, 3);
    AddNote(Measure(0, 1), 9000, duration::Whole, 2);
    Bar(2).SetMultiRestWithUndo(building, 6);
    AddNote(Measure(0, 3), 9000, duration::Whole, 4);
    // Returns the action for CheckEach. The inner lambda copies bar, since the parameter is gone
    // by the time the action runs.
    const auto pasteFirstTwo = [&](int bar) {
        return [&, bar] {
            Part().DeselectAll();
            for (const int from : {0, 1})
                Measure(0, from).SelectMeasure();
            ScoreClipboard clipboard;
            clipboard.CopySelection(Part(), true, true);
            clipboard.PasteMeasures(Measure(0, bar), edit, true);
        };
    };
    CheckEach({{"into a longer one", pasteFirstTwo(2), [&] {
                    // The copy lasts 3 + 1 bars and goes into a rest of 6, which leaves 2. The
                    // pasted rest becomes three single bars, so bars 2 to 4 are rests, 5 is the
                    // note and 6 is what remains. With the two bars before and the two behind,
                    // that makes nine.
                    ASSERT_EQ(Manager().GetSystemCount(), 9);
                    EXPECT_EQ(Keys(0, 5), std::vector{67}); // behind three bars of rest
                    EXPECT_EQ(Bar(6).GetMultiRestCount(), 2);
                    EXPECT_EQ(Keys(0, 7), std::vector{71});
                }}});
}

TEST_F(PasteTest, MeasuresThatReachBeyondTheEndGetBarsThere)
{
    BuildPart(2, 3);
    for (const int bar : {0, 1, 2})
        AddNote(Measure(0, bar), 9000, duration::Whole, bar);
    Bar(2).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    for (const int bar : {0, 1, 2})
        Measure(0, bar).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    CheckEach({{"from the second bar on", [&] { clipboard.PasteMeasures(Measure(0, 1), edit, true); },
                [&] {
                    // Three bars from bar 1 on need bars 1 to 3, and the score ends with bar 2, so
                    // one is added. The staff that gets no music there needs a rest for the whole
                    // bar, and the final barline moves to the new end.
                    ASSERT_EQ(Manager().GetSystemCount(), 4);
                    EXPECT_EQ(Keys(0, 3), std::vector{67});
                    EXPECT_NE(Measure(1, 3).GetWholeMeasureRest(), nullptr);
                    EXPECT_EQ(Bar(2).GetEndBarline()->GetKind(), CBarlineChunk::Single);
                    EXPECT_EQ(Bar(3).GetEndBarline()->GetKind(), CBarlineChunk::Final);
                }}});
}

TEST_F(PasteTest, NotesThatRunOnBeyondTheEndGetABarThere)
{
    BuildPart(1, 1);
    Bar(0).SetTimeSignatureWithUndo(building, 2, 4);
    for (const int beat : {0, 1})
        AddNote(Measure(0, 0), 9000 + beat * 12000, duration::Quarter, beat);
    // Voices are selected and not the measure, so the clipboard holds notes that can be put at a
    // position within a bar.
    for (CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
        event->CollectVoices().front()->Select();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    Part().DeselectAll();
    const auto pasteAt = [&](int position) {
        return [&, position] { clipboard.Paste(Measure(0, 0), position, edit, true); };
    };
    // The first copied note falls on the second beat and replaces the 65 with 64. The second one
    // finds no room in the 2/4 bar and opens a new bar. Pasted at the first note, both fit and the
    // score stays one bar long.
    CheckEach({{"at the last note", pasteAt(21000),
                [&] {
                    ASSERT_EQ(Manager().GetSystemCount(), 2);
                    EXPECT_EQ(Keys(0, 0), (std::vector<int>{64, 64}));
                    EXPECT_EQ(Keys(0, 1), std::vector<int>{65});
                }},
               {"at the first one", pasteAt(9000), [&] { EXPECT_EQ(Manager().GetSystemCount(), 1); }}});
}

TEST_F(PasteTest, StavesThatGetSmallerForManyNotesAreAsLargeAsBeforeWhenThatIsUndone)
{
    constexpr int Notes = 128;
    BuildPart(1, 1);
    // The 128 notes fill a whole note, and dividing by 129 keeps the last of them short of the
    // barline.
    for (int i = 0; i < Notes; ++i)
        AddNote(Measure(0, 0), (i + 1) * MeasureWidth / (Notes + 1), duration::HundredTwentyEighth, i % 2);
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.SetRespacing(true);

    BuildPart(1, 1);
    AddNote(Measure(0, 0), 9000, duration::Whole, 0);
    Part().Relayout();
    // The bar first has to fill its line. The notes that come then find no spare width, and the
    // staff can only make room by getting smaller.
    FillLine(building, {&Bar(0)}, Part().pageSetup.GetPageFormat(0));
    Part().Relayout();
    // Read after the second layout, so that the comparison shows what the paste does and not what
    // FillLine did.
    const int32_t space = Measure(0, 0).GetParam(CMeasure::LineSpacing);
    CheckEach({{"many notes", [&] { clipboard.PasteMeasures(Measure(0, 0), edit, true); },
                [&] { EXPECT_LT(Measure(0, 0).GetParam(CMeasure::LineSpacing), space); }}});
}

TEST_F(PasteTest, ATablatureOfMusicUnderAnEightIsUndone)
{
    BuildPart(1, 1);
    Measure(0, 0).GetStartClef()->ChangeKindWithUndo(building, CClefChunk::TrebleDown);
    AddNote(Measure(0, 0), 9000, duration::Whole, 2);
    Staff(0).GetVoiceInstrument(0).SetTranspose(-12);
    CheckEach({{"tablature", [&] { Staff(0).ConvertToTablatureWithUndo(edit, 6, {}, true); },
                [&] { EXPECT_TRUE(Staff(0).IsTablature()); }}});
}

TEST_F(PasteTest, BarsGoToTheStavesOfTheirInstruments)
{
    BuildPart(2, 1);
    Bar(0).SetTimeSignatureWithUndo(building, 3, 4);
    Measure(0, 0).GetStartClef()->ChangeKindWithUndo(building, CClefChunk::Bass);
    Measure(0, 0).SetKeySignatureWithUndo(building, 4, false);
    for (const int staff : {0, 1}) {
        // The instruments are 5 and 6. The target has 5 on its second staff and has no 6, so the
        // first copied staff must go down to staff 1 and the other one gets a new staff.
        Staff(staff).SetInstrumentIndex(5 + staff);
        AddNote(Measure(staff, 0), 9000, duration::Half, staff);
    }
    Cut();

    BuildPart(2, 3);
    Bar(0).SetTimeSignatureWithUndo(building, 4, 4);
    Staff(1).SetInstrumentIndex(5);
    AddNote(Measure(1, 0), 20000, duration::Half, 6);
    // Checks that a bar has the treble clef, four quarters and no key. A key signature with value
    // 0 counts as none, as it may be there to cancel the one before.
    const auto expectOldSignaturesIn = [&](int bar) {
        EXPECT_EQ(Measure(1, bar).GetStartClef()->GetKind(), CClefChunk::Treble);
        EXPECT_EQ(Measure(1, bar).GetMeasureLength(), WholeNote);
        EXPECT_TRUE(!Measure(1, bar).GetKeySignature() || Measure(1, bar).GetKeySignature()->GetKeyValue() == 0);
    };
    CheckEach({
        {"merge", [&] { PasteBars(0, false, false); },
         [&] {
             // Merged notes are written under the signatures that the score has, so bar 0 keeps
             // its own. Staff 0 stays empty although it comes first.
             ASSERT_EQ(Manager().GetStaffCount(), 3);
             EXPECT_EQ(Staff(2).GetInstrumentIndex(), 6);
             EXPECT_TRUE(Keys(0, 0).empty() && Keys(1, 0).size() == 2 && Keys(2, 0).size() == 1);
             expectOldSignaturesIn(0);
         }},
        {"replace", [&] { PasteBars(0, false, true); },
         [&] {
             // Step 0 in the bass clef is G, key 43, and the four sharps raise it to 44. The bar
             // brings its clef and key, but behind it the old ones must be in force again.
             EXPECT_EQ(Keys(1, 0), std::vector<int>{44});
             expectOldSignaturesIn(2);
         }},
        {"insert", [&] { PasteBars(1, true, false); },
         [&] {
             EXPECT_EQ(Keys(1, 1), std::vector<int>{44});
             // An inserted bar also keeps its metre of 3/4, and the bar that followed must return
             // to 4/4.
             EXPECT_EQ(Measure(1, 1).GetMeasureLength(), WholeNote * 3 / 4);
             expectOldSignaturesIn(2);
         }},
        {"insert before the first bar", [&] { PasteBars(0, true, false); },
         [&] {
             // The new first bar has to show a clef on each staff, and the old signatures move on
             // to the bar behind it.
             EXPECT_NE(Measure(0, 0).GetStartClef(), nullptr); // also on the staff that got nothing
             expectOldSignaturesIn(1);
         }},
        {"beyond the end", [&] { PasteBars(3, false, false); }, [&] { EXPECT_EQ(Keys(1, 3).size(), 1U); }},
    });
}

TEST_F(PasteTest, ASongGoesToTheOnlyStaffThatIsSeenUnlessAnotherHasItsName)
{
    BuildPart(1, 2);
    Staff(0).SetInstrumentIndex(5);
    Staff(0).SetName("Lead");
    AddNote(Measure(0, 0), 9000, duration::Whole, 2);
    AddNote(Measure(0, 1), 9000, duration::Whole, 3);
    Measure(0, 0).SelectMeasure();
    Measure(0, 1).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.SetShowPasteDialog(false);
    clipboard.options.insertBars = true;
    // The clipboard has its own copy, so the part can go before the paste.
    score.RemovePartAt(0);

    BuildPart(2, 2);
    Staff(0).SetName("Song");
    // The hidden staff has the instrument of the song. That alone must not draw the music to a
    // staff that nobody sees.
    Staff(1).SetInstrumentIndex(5); // as by chance
    for (const int bar : {0, 1})
        Measure(1, bar).SetVisibleWithUndo(building, false);
    // Under another name the hidden staff is passed over for the visible one. Once it is called
    // "Lead" like the copied staff it is chosen, and must be shown.
    for (const auto& [name, staff] : {std::pair("Part 2", 0), {"Lead", 1}}) {
        Staff(1).SetName(name);
        CheckEach({{name, [&] { clipboard.PasteBars(Part(), 1, edit, false, {}); },
                    [&, own = staff] {
                        EXPECT_EQ(Keys(own, 1).size(), 1U);
                        EXPECT_EQ(Measure(1, 1).IsVisible(), own == 1);
                    }}});
    }
}

// For tests that need real widths of words and notes but copy through the clipboard, so the second
// document of PasteTest is not needed.
class PasteWithFonts : public WithFonts, public LayoutFixture
{};

TEST_F(PasteWithFonts, WordsForAllStayClearOfTheNotesThatReplaceTheirBar)
{
    constexpr int Low = -9, Usual = 3;
    BuildPart(1, 4);
    for (int bar = 0; bar < 4; ++bar)
        AddNote(Measure(0, bar), 9000, duration::Whole, bar == 0 ? Low : Usual);
    // The words stand at step -3, just below the staff, which is enough over the usual note at 3
    // but not with the one at -9.
    CTextChunk& words = *CTextChunk::Insert(building, Measure(0, 2), 9000);
    words.SetTextData(TextData("riten. e dim.", 0));
    words.SetPitch(HeightAt(-3));
    LayOutNewMusic(building, Part());
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.SetShowPasteDialog(false);
    CheckEach({{"replace", [&] { clipboard.PasteBars(Part(), 2, edit, true, {}); },
                [&] {
                    CMeasureChunk* kept = Measure(0, 2).FindChunkByTag(tags::Text);
                    // The words hold for the whole score, so they outlast the bar's old notes.
                    ASSERT_NE(kept, nullptr);
                    // Heights grow upwards. The upper edge of the words must lie under step -10,
                    // one step below the note that came in.
                    EXPECT_LT(StaffSign::Find(*kept)->GetExtent().top, HeightAt(Low - 1));
                }}});
}

TEST_F(PasteWithFonts, AnOssiaStillReachesFromBarlineToBarlineWithItsNotes)
{
    BuildPart(1, 4);
    // Notes at 500 and 25000 leave little room at either side, so a paste that fitted the ossia to
    // its notes would move its edges.
    for (const int32_t position : {500, 25000}) // They stand close to the barlines.
        AddNote(Measure(0, 0), position, duration::Half, 3);
    CStaff& staff = *Staff(0).GetOrCreateOssia(building, CStaff::OssiaAbove, 0, Staff(0));
    CMeasure& measure = *staff.GetMeasure(2);
    const CLongChunkData& ossia = *CreateOssia(building, {&measure, 0}, {&measure, COssiaChunkData::RightEdge});
    // The ossia was put above and is staff 0 now, so the staff with the notes has become staff 1.
    Staff(1).GetMeasure(0)->SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(measure, building, true);
    EXPECT_EQ(measure.CountVerticalEvents(), 2);
    // Reads the markers at each call, as they are to be compared after the paste and again after
    // the layout.
    const auto reach = [&] {
        return std::pair(ossia.GetStartMarker()->GetPosition(), ossia.GetEndMarker()->GetPosition());
    };
    EXPECT_EQ(reach(), std::pair(0, COssiaChunkData::RightEdge)) << "Without its start it has no clef.";
    LayOutNewMusic(building, Part());
    EXPECT_EQ(reach(), std::pair(0, COssiaChunkData::RightEdge)) << "also when its notes are spaced";
}

TEST_F(PasteWithFonts, ASongKeepsTheEmptyBarsAtItsEnd)
{
    // The song takes bars 2 to 4 of six, and only bar 2 has a note. Bars 3 and 4 are empty, and
    // bar 5 begins the next song.
    constexpr int SongLength = 3, BarCount = 2 + SongLength + 1; // The last two bars of the song are for pupils.
    BuildPart(1, BarCount);
    for (const int bar : {0, 1, 2, BarCount - 1})
        AddNote(Measure(0, bar), 9000, duration::Whole, 2);
    // A final barline and a title mark where each of the two songs begins. They show that the
    // empty bars before bar 5 belong to the first song.
    for (const int firstBar : {2, BarCount - 1}) {
        Bar(firstBar).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
        auto& title = AddChunk<CTextChunk>(Measure(0, firstBar), 0);
        title.SetTextData(TextData("Title", CETextStyleMgr::TitleStyle));
        title.SetPitch(HeightAt(40));
    }
    for (int bar = 2; bar < 2 + SongLength; ++bar)
        Measure(0, bar).SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(Part(), true, true);
    // Empty bars at the edge of a copy are otherwise trimmed. These must stay, or the song would
    // be copied as a single bar.
    EXPECT_EQ(clipboard.GetPart()->GetSystemManager().GetSystemCount(), SongLength);
}

TEST_F(PasteWithFonts, ATextStaysOverItsNote)
{
    BuildPart(2, 2);
    constexpr int32_t Beat = MeasureWidth / 5;
    for (int note = 1; note <= 4; ++note) {
        AddNote(Measure(0, 0), note * Beat, duration::Quarter);
        // Four sixteenths crowd into the first beat of the target bar on the other staff. They
        // need room, so the notes behind them cannot keep the positions of the copy.
        AddNote(Measure(1, 1), note * Beat / 4, duration::Sixteenth);
    }
    AddNote(Measure(1, 1), 2 * Beat, duration::Half);
    CTextChunk::Insert(building, Measure(0, 0), 3 * Beat)->SetTextDataWithUndo(building, TextData("123", 0));
    Part().Relayout();
    Measure(0, 0).SelectMeasure();
    ScoreClipboard clipboard;
    ScoreClipboard::CountSelectedParts(score);
    // Respacing has to be on, or the pasted notes would stay where they were and the text would
    // have nothing to follow.
    clipboard.SetRespacing(true);
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(0, 1), edit, true);
    const int32_t position = Measure(0, 1).FindChunkByTag(tags::Text)->GetPosition();
    // The text was put at the third note, which has index 2, and must be exactly there after the
    // spacing.
    EXPECT_EQ(position, Measure(0, 1).CollectVerticalEvents().at(2)->GetPosition());
    // Shows that the third note did move. Without this the check before would also hold for a text
    // that just stayed in its place.
    EXPECT_NE(position, 3 * Beat);
}

} // namespace
} // namespace vx
