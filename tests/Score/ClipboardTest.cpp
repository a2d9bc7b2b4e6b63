/*
 * Copies bars, notes or a whole staff to a clipboard and pastes them into other places, then
 * checks what arrived, what stayed and what was left behind. The fixture writes a source part,
 * copies three of its bars, notes them as text and replaces the score, so that a test starts with
 * a filled clipboard and a score that knows nothing of its styles and instrument. Tests either
 * paste these bars or select and copy others, which replaces the contents. Results are mostly
 * compared as text, in which the notes of the new score are left out. Edits run through CheckEach
 * start from the same score each time.
 */
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/PlayOrder.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>

namespace vx {
namespace {

/// The clipboard holds bars 3 to 5 of a piano part, which had a key, a style and an instrument of its own. The score is
/// then a new one that lacks these, with two notes in each bar of its upper staff.
class ClipboardTest : public ChordFixture
{
protected:
    // The lower staff of the source uses this index. SetUp then leaves six entries in the table,
    // so a paste has to bring the seventh.
    static constexpr int NewInstrument = 7;

    void SetUp() override
    {
        ChordFixture::SetUp();
        WriteMusic();
        // Bars are indexed from 0, so these are the third to the fifth. Both staves are selected,
        // as a selection belongs to single measures.
        for (int bar = 2; bar <= 4; ++bar) {
            Measure(0, bar).SelectMeasure();
            Measure(1, bar).SelectMeasure();
        }
        clipboard.CopySelection(Part(), true, true);
        clipboard.SetShowPasteDialog(false);
        // Has to be taken before the part is removed, since Describe reads the current score. The
        // clipboard must likewise hold copies of its own, because its source disappears with the
        // next statement.
        copied = Describe(0, 2, 4) + Describe(1, 2, 4);

        score.RemovePartAt(0);
        // Drops the two added styles, "Unused" and "Used", so the pasted text cannot rely on its
        // old style index.
        score.textStyles.styles.resize(CETextStyleMgr::FirstOwnStyle);
        score.instrumentTable.entries.resize(NewInstrument - 1);
        AddPart({CClefChunk::Treble});
        for (int bar = 0; bar < 6; ++bar) {
            // Step 9 marks the notes of the new score. The first stands where pasted bars also
            // have a chord; the second, at place 15, stands behind all pasted chords and so stays
            // an event of its own when merged.
            Chord({0, bar, 0}, duration::Half, {9}).ChangeDots(edit, 1, false);
            Chord({0, bar, 15}, duration::Quarter, {9});
        }
        Part().Relayout();
    }

    void WriteMusic()
    {
        // "Used" comes second so that its index, 7, changes when it arrives without "Unused": a
        // paste has to translate the index in the text.
        for (const char* name : {"Unused", "Used"})
            score.textStyles.styles.push_back({name, {}, 0xFF, 0});
        Staff(1).SetInstrumentIndex(NewInstrument);
        // The key is set in bar 0, outside the copied bars. The copy has to carry it along
        // although none of its bars shows the change.
        SetKey(0, 0, 2);
        Bar(0).SetMultiRestWithUndo(edit, 4);
        Bar(5).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::Final);
        // Bar 0 stays without notes. The bars of the upper staff have the same notes, while the
        // chord of the lower staff rises with the bar index and so shows if bars are swapped.
        for (int bar = 1; bar < 6; ++bar) {
            Beamed({0, bar, 0}, 2, duration::Eighth, {1, 2});
            Chord({0, bar, 4}, duration::Quarter, {3});
            Chord({0, bar, 8}, duration::Half, {1});
            Chord({1, bar, 0}, duration::Whole, {bar, bar + 2});
            Event({0, bar, 4}).SetLyricTextWithUndo(edit, 0, "la", ' ');
        }
        // Each tie crosses a barline. Those from bars 2 and 3 lie within the copied bars, while
        // those from bars 1 and 4 cross their edges and must not be expected in the copy.
        for (int bar = 1; bar < 5; ++bar)
            Note({0, bar, 8}).TieToNextWithUndo(edit, false);
        CreateSlur(edit, Before({0, 2, 4}), After({0, 3, 4}));
        CTextChunk::Insert(edit, Measure(0, 3), 9000)->SetTextDataWithUndo(edit, TextData("dolce", 7));
        // The title differs from "dolce" in its height on the page, which makes it a heading, and
        // in its style, 6, which is "Unused". As the title is not pasted, its style must not come
        // either.
        CTextChunk& title = *CTextChunk::Insert(edit, Measure(0, 2), 9000);
        title.SetTextDataWithUndo(edit, TextData("Air", 6));
        title.SetPitch(HeightAt(40));
        Measure(1, 3).SetDoubtful();
    }

    /// Values, places on the staff, beams, slurs, ties that stay within the bars, syllables and texts.
    std::string Describe(int staff, int firstBar, int lastBar)
    {
        std::string text;
        for (int bar = firstBar; bar <= lastBar; ++bar) {
            for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents()) {
                for (const CStemChunk* stem : event->CollectStems()) {
                    const CNoteChunk* tiedTo = stem->GetNote(0)->GetNextTiedNote();
                    // Leaves out the notes that SetUp put into the new score, so a merged bar
                    // reads the same as the copied one.
                    if (stem->GetBottomNotePosition() == NotePositionAt(9))
                        continue;
                    // One word for each stem: "4:3sl " is a quarter whose top note is on step 3,
                    // with a slur and a syllable. A tie counts only if it ends by lastBar, so the
                    // one that leaves bar 4 of the source gives no "~".
                    text += std::to_string(stem->GetDurationCode()) + ":" +
                            std::to_string(stem->GetTopNotePosition() - NotePositionAt(0)) +
                            (stem->HasBeam() ? "b" : "") + (stem->GetSpanners(tags::Slur).empty() ? "" : "s") +
                            (tiedTo != nullptr && tiedTo->GetMeasure()->GetIndex() <= lastBar ? "~" : "") +
                            (event->GetLyric(0).IsEmpty() ? " " : "l ");
                }
            }
            // Texts are written at the end of their bar whatever their position. The style is
            // compared by name, because its index differs between the scores.
            const auto* words = static_cast<CTextChunk*>(Measure(staff, bar).FindChunkByTag(tags::Text));
            if (words != nullptr && !words->StandsInHeader())
                text += score.textStyles.GetStyle(words->GetTextData().styleIndex).name == "Used" ? "T " : "t ";
        }
        return text;
    }

    // The last argument answers the question that the clipboard may ask, always with no. It
    // matters only while the dialog is switched on, which SetUp prevents.
    void PasteBars(bool insert, bool replace, int before = 1)
    {
        clipboard.options.insertBars = insert;
        clipboard.options.replaceContent = replace;
        clipboard.PasteBars(Part(), before, edit, false, [] { return false; });
    }

    ScoreClipboard clipboard;
    std::string copied;
};

TEST_F(ClipboardTest, HoldsTheSelectedBarsWithTheirSignatures)
{
    // The first copied bar has to state what was in force there: the key from bar 0, the clef and
    // the time signature. The final barline of the source belongs to bar 5 and must not appear at
    // the end.
    const CSystemManager& copy = clipboard.GetPart()->GetSystemManager();
    ASSERT_EQ(copy.GetSystemCount(), 3);
    EXPECT_EQ(copy.GetStaff(0)->GetMeasure(0)->GetKeySignature()->GetKeyValue(), 2);
    EXPECT_EQ(copy.GetStaff(1)->GetMeasure(0)->GetStartClef()->GetKind(), CClefChunk::Bass);
    EXPECT_NE(copy.GetFirstSystem()->GetTimeSignature(), nullptr);
    EXPECT_EQ(copy.GetLastSystem()->GetEndBarline()->GetKind(), CBarlineChunk::Single);
}

TEST_F(ClipboardTest, BarsComeWithAllTheyNeedAndGoWithOneUndo)
{
    // Holds for bars pasted behind bar 0, so bars 2 to 4 of the source are now 1 to 3. The score
    // had one staff; the second comes with the bars.
    const auto expect = [&](int bars, int eventsInBar) {
        ASSERT_EQ(Manager().GetStaffCount(), 2);
        EXPECT_EQ(Measure(0, 1).FindChunkByTag(tags::Text), nullptr) << "a title belongs to its page";
        EXPECT_EQ(Describe(0, 1, 3) + Describe(1, 1, 3), copied);
        EXPECT_TRUE(Measure(1, 2).IsDoubtful() && !Measure(1, 1).IsDoubtful());
        EXPECT_EQ(Manager().GetSystemCount(), bars);
        EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), eventsInBar);
        EXPECT_EQ(score.textStyles.styles.back().name, "Used");
        // Just one style is added to the built-in ones, although the source had two of its own.
        EXPECT_EQ(score.textStyles.styles.size(), CETextStyleMgr::FirstOwnStyle + 1u);
        EXPECT_EQ(score.instrumentTable.GetCount(), NewInstrument);
        EXPECT_EQ(Staff(1).GetInstrumentEntry(),
                  clipboard.GetPart()->GetSystemManager().GetStaff(1)->GetInstrumentEntry());
    };
    // A merged bar has five events: four pasted ones at places 0, 2, 4 and 8, the first shared
    // with the old chord, and the old one at 15. Replacing leaves the four. Inserting turns 6 bars
    // into 9.
    CheckEach({
        {"merge", [&] { PasteBars(false, false); }, [&] { expect(6, 5); }},
        {"replace", [&] { PasteBars(false, true); }, [&] { expect(6, 4); }},
        {"insert", [&] { PasteBars(true, false); },
         [&] {
             // The key differs from that of the new score and has to be shown, the time signature
             // does not.
             expect(9, 4);
             EXPECT_TRUE(Measure(0, 1).BeginsKeySignature() && !Bar(1).BeginsTimeSignature());
         }},
        {"insert before the first bar", [&] { PasteBars(true, false, 0); },
         [&] {
             // The old first bar is now bar 3. Its time signature and clef would only repeat what
             // the new beginning states.
             EXPECT_TRUE(Bar(0).BeginsTimeSignature() && !Bar(3).BeginsTimeSignature());
             EXPECT_EQ(Measure(0, 3).FindClefAtStart(), nullptr);
         }},
    });
}

TEST_F(ClipboardTest, AnIntroductionIsNotRepeatedWithThePieceBehindIt)
{
    // After the insertion the old bars 0 and 1 are bars 3 and 4. The repeat must go back to bar 3,
    // giving 3 4 3 4; without a start there it would return to bar 0 and play the introduction
    // twice.
    Bar(1).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    PasteBars(true, false, 0);
    PlayOrder order;
    Part().BuildPlayOrder(order);
    std::string played;
    for (const PlayOrderEntry& entry : order.GetEntries())
        played += std::to_string(entry.barIndex);
    EXPECT_EQ(played, "01234345678");
}

TEST_F(ClipboardTest, BarsThatChangePlacesStayWithTheirPageOfTheScan)
{
    // The place on the scan refers to the second of the page images below. It may travel with the
    // bar only while the score has the same image.
    const RecogRect printed = {CRect(10, 20, 300, 60), 1};
    Part().pageImages = {{"scan.tif", 0}, {"scan.tif", 1}};
    Measure(0, 2).SetRecogRect(printed);
    Measure(0, 2).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    PasteBars(true, false, 5);
    EXPECT_TRUE(Measure(0, 5).GetRecogRect() == printed);

    // With another path the image is no longer the one from which the bar was copied, so the
    // pasted bar must have no place at all.
    Part().pageImages[1].path = "other.tif"; // as in another score
    PasteBars(true, false, 0);
    EXPECT_FALSE(Measure(0, 0).GetRecogRect().HasPlace());
}

TEST_F(ClipboardTest, AStaffTakesAnExistingInstrumentWhenTheTableIsFull)
{
    // Adds entries until the table refuses with a negative result. The music must still arrive
    // complete, though the staff cannot get an instrument of its own.
    while (score.instrumentTable.AddEntry() >= 0) {
    }
    PasteBars(false, false);
    EXPECT_EQ(score.instrumentTable.GetCount(), InstrumentTable::Capacity);
    EXPECT_EQ(Describe(0, 1, 3) + Describe(1, 1, 3), copied);
}

TEST_F(ClipboardTest, InTheMiddleOfABarItRunsOverTheBarlines)
{
    // This position lies between the old chords at 0 and 15. The pasted notes therefore begin
    // after the dotted half, on the fourth quarter.
    const auto paste = [&](bool replace) { clipboard.Paste(Measure(0, 1), MeasureWidth * 5 / 8, edit, replace); };
    const auto countOldNotes = [&] {
        int count = 0;
        // The place is relative to the measure, so the same position finds the second old chord in
        // each bar.
        for (CMeasure* measure : Staff(0).GetMeasures())
            count += measure->FindVerticalEventAtPosition(PositionOf({0, 0, 15}), false, false) != nullptr;
        return count;
    };
    CheckEach({
        {"merge", [&] { paste(false); }, [&] { EXPECT_EQ(countOldNotes(), 6); }},
        {"replace", [&] { paste(true); },
         [&] {
             // What stands before the position is kept: the dotted half at the beginning of the
             // bar.
             EXPECT_EQ(Measure(0, 1).FindVerticalEventAtTime(0, false)->CollectNotes().size(), 1U);
             // Each copied bar is now split after its first quarter: two eighths end one bar, the
             // quarter and the half begin the next. "T" ends bar 3, and bar 4 has only "4:3l 3:1".
             EXPECT_EQ(Describe(0, 1, 4), "5:1b 5:2b 4:3sl 3:1s~ 5:1bs 5:2bs 4:3sl 3:1~ 5:1b 5:2b T 4:3l 3:1 ");
             // Bars 0, 4 and 5 keep their chord at place 15, as the pasted music ends three
             // quarters into bar 4.
             EXPECT_EQ(countOldNotes(), 3);
             EXPECT_EQ(Manager().GetStaffCount(), 1);
         }},
    });
}

TEST_F(ClipboardTest, WholeMeasuresTakeThePlaceOfOthersWithTheirSlurs)
{
    ASSERT_TRUE(clipboard.HoldsWholeMeasures());
    // Bar 3 is the last to be replaced and bar 4 the first that is not, so the same chord and slur
    // in both show exactly where the replacement ends.
    Chord({0, 3, 2}, duration::Quarter, {9});
    Chord({0, 4, 2}, duration::Quarter, {9});
    CreateSlur(edit, Before({0, 3, 2}), After({0, 3, 15}));
    CreateSlur(edit, Before({0, 4, 2}), After({0, 4, 15}));
    CheckEach({{"replace", [&] { clipboard.PasteMeasures(Measure(0, 1), edit, true); },
                [&] {
                    // Only the upper staff is pasted here, and its description is the first half
                    // of the copied text, so it has to be found at 0. The four events below show
                    // that the text is not just empty.
                    EXPECT_EQ(copied.find(Describe(0, 1, 3)), 0);
                    EXPECT_EQ(Measure(0, 3).CountVerticalEvents(), 4);
                    EXPECT_TRUE(Stem({0, 4, 2}).GetSpanners(tags::Slur).size() == 1);
                }}});
}

TEST_F(ClipboardTest, NotesStayHeldOverTheEdgesOfAReplacedMeasure)
{
    // Bars 1 to 3 have a half note on step 3 and then the same one with a sharp; bar 4 is on step
    // 5, so its notes cannot continue a tie from step 3.
    for (int bar = 1; bar <= 4; ++bar) {
        const int step = bar == 4 ? 5 : 3;
        Measure(0, bar).ClearWithUndo(edit, false);
        Chord({0, bar, 0}, duration::Half, {step});
        Chord({0, bar, 8}, duration::Half, {{step, CNoteChunk::Sharp}});
    }
    for (const int bar : {1, 2})
        Note({0, bar, 8}).TieToNextWithUndo(edit, false);
    // Looks the note up again each time, since a paste replaces the notes of bar 2.
    const auto noteOf = [&](int bar, size_t index) {
        return Measure(0, bar).CollectVerticalEvents().at(index)->CollectStems().front()->GetNote(0);
    };
    const auto copy = [&](int bar) {
        // Without this the bar copied before would stay selected and be copied too.
        Part().DeselectAll();
        Measure(0, bar).SelectMeasure();
        clipboard.CopySelection(Part(), true, true);
    };
    const auto copyOver = [&](int bar) {
        // The bar is captured by value, because the function runs in CheckEach, after copyOver has
        // returned.
        return [&, bar] { copy(bar), clipboard.PasteMeasures(Measure(0, 2), edit, true); };
    };
    const auto expectTies = [&](bool tied) {
        return [&, tied] {
            EXPECT_EQ(noteOf(1, 1)->GetNextTiedNote() == noteOf(2, 0), tied);
            EXPECT_EQ(noteOf(2, 1)->GetNextTiedNote() == noteOf(3, 0), tied);
            EXPECT_EQ(noteOf(2, 0)->GetAccidental(), CNoteChunk::NoAccidental);
            // A held note needs no sign. If the tie from bar 2 is lost, the note in bar 3 is
            // struck anew and has to show its sharp itself.
            EXPECT_EQ(noteOf(3, 0)->GetAccidental(), tied ? CNoteChunk::NoAccidental : CNoteChunk::Sharp);
        };
    };
    // The same bar goes through three ways of pasting: as a measure, as a bar at the barline and
    // as notes at position 0. None may lose the ties on either side.
    CheckEach({
        {"by itself", copyOver(2), expectTies(true)},
        {"by itself, at the barline", [&] { copy(2), PasteBars(false, true, 2); }, expectTies(true)},
        {"by itself, at its first chord", [&] { copy(2), clipboard.Paste(Measure(0, 2), 0, edit, true); },
         expectTies(true)},
        {"by other notes", copyOver(4), expectTies(false)},
    });
}

TEST_F(ClipboardTest, LinesGoOnOverTheEdgesOfAReplacedMeasure)
{
    constexpr RecordTag Lines[] = {tags::Slur,  tags::Hairpin,    tags::Crescendo, tags::Accelerando,
                                   tags::Trill, tags::OctaveLine, tags::PedalLine};
    const auto draw = [&](RecordTag tag, At start, At end) {
        if (tag == tags::PedalLine)
            CLongPedalChunkData::CreateWithUndo(edit, CLongPedalChunkData::Bracket, Before(start), After(end));
        else
            CLongChunkData::CreateWithUndo(edit, tag, 1, Before(start), After(end));
    };
    // For each line the bar in which it starts, how many chords stand there before it, and the same for its end
    const auto describe = [&] {
        // A multiset keeps equal lines apart and ignores their order, which may change when a line
        // is rebuilt.
        std::multiset<std::string> lines;
        for (const auto& line : Staff(0).GetSpanners()) {
            const ScoreObjectList markers = line->GetAnchors();
            std::string text = std::to_string(line->tag) + ":";
            for (const auto* marker :
                 {static_cast<CLongChunkEnd*>(markers.front()), static_cast<CLongChunkEnd*>(markers.back())}) {
                const auto events = marker->GetMeasure()->CollectVerticalEvents();
                // Chords before the marker are counted instead of comparing positions: a slur over
                // both chords of bars 1 and 2 gives "1+0 2+2", as its end stands behind the second
                // chord.
                text += " " + std::to_string(marker->GetMeasure()->GetIndex()) + "+" +
                        std::to_string(std::count_if(events.begin(), events.end(), [&](const auto* event) {
                            return event->GetPosition() < marker->GetPosition();
                        }));
            }
            lines.insert(text);
        }
        return lines;
    };
    const auto copyOver = [&](int bar, bool wholeBars) {
        return [&, bar, wholeBars] {
            Part().DeselectAll();
            Measure(0, bar).SelectMeasure();
            clipboard.CopySelection(Part(), true, true);
            wholeBars ? PasteBars(false, true, 2) : clipboard.PasteMeasures(Measure(0, 2), edit, true);
        };
    };
    using Stretch = std::pair<At, At>;
    // Seen from bar 2, a line enters and ends at its last chord, begins at its first and leaves,
    // only reaches its first chord from the one before, or passes over it entirely.
    for (const auto& [start, end] : {Stretch({0, 1, 0}, {0, 2, 15}), Stretch({0, 2, 0}, {0, 3, 15}),
                                     Stretch({0, 1, 15}, {0, 2, 0}), Stretch({0, 1, 0}, {0, 3, 0})}) {
        for (const RecordTag tag : Lines)
            draw(tag, start, end);
        // Taken after drawing, as pasting a bar over itself must change none of the lines.
        const std::multiset<std::string> before = describe();
        const auto expectAll = [&] { EXPECT_EQ(describe(), before); };
        CheckEach({{"by itself", copyOver(2, false), expectAll}, {"at the barline", copyOver(2, true), expectAll}});
        // Removes the lines so that the next stretch starts without them. The list shrinks with
        // every deletion, so its front is read anew.
        while (!Staff(0).GetSpanners().empty())
            Staff(0).GetSpanners().front()->DeleteWithUndo(edit);
    }

    // The slur ends on the second chord of bar 2. Bar 5 has a chord at the same time, which takes
    // over the end. Bar 4 has only a whole note, so the slur is drawn back behind the two chords
    // of bar 1.
    draw(tags::Slur, {0, 1, 0}, {0, 2, 15});
    Measure(0, 4).ClearWithUndo(edit, false);
    Chord({0, 4, 0}, duration::Whole, {9});
    const auto expectSlur = [&](const char* places) {
        return [&, places] {
            EXPECT_EQ(describe(), std::multiset<std::string>({std::to_string(tags::Slur) + ": " + places}));
        };
    };
    CheckEach({{"it goes on to a chord at the same time", copyOver(5, false), expectSlur("1+0 2+2")},
               {"it ends at the barline without one", copyOver(4, false), expectSlur("1+0 1+2")}});
}

TEST_F(ClipboardTest, NothingIsLeftOfAHairpinThatOnlyLedToTheBar)
{
    // Both lines begin in bar 1 and merely end at the first chord of bar 2. The copy of bar 2 must
    // not bring half a line, so the staff still has two.
    for (const RecordTag tag : {tags::Hairpin, tags::Crescendo})
        CLongChunkData::CreateWithUndo(edit, tag, 1, Before({0, 1, 0}), After({0, 2, 0}));
    Measure(0, 2).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(0, 4), edit, true);
    EXPECT_EQ(Staff(0).GetSpanners().size(), 2U);

    // Bar 2 is still selected and would be deleted as well. With bar 1 emptied the lines lose
    // their start and have to go, although their ends stand in bar 2.
    Part().DeselectAll();
    Measure(0, 1).SelectMeasure();
    Part().DeleteSelection(edit);
    EXPECT_TRUE(Staff(0).GetSpanners().empty());
}

TEST_F(ClipboardTest, ALineFromTheBarlineComesWithABarWhoseClefIsNotNeeded)
{
    // These lines are anchored to the edges of the bar, at 0 and MeasureWidth, and not to chords.
    // The copied bar begins with a clef that is dropped on insertion; the line that starts at the
    // same barline must not go with it.
    for (const int bar : {2, 3})
        CLongPedalChunkData::CreateWithUndo(edit, CLongPedalChunkData::Bracket, {&Measure(0, bar), 0},
                                            {&Measure(0, bar), MeasureWidth});
    Measure(0, 2).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    PasteBars(true, false, 3);
    EXPECT_EQ(Staff(0).GetSpanners().size(), 3U);
    EXPECT_EQ(Measure(0, 3).FindClefAtStart(), nullptr);
}

TEST_F(ClipboardTest, ASlurThatOnlyLeadsToTheFirstChordIsNotCopied)
{
    // The first slur comes from bar 2 and only ends in the copied bar, the second lies within it.
    // The stem has both, its copy just the second.
    CreateSlur(edit, Before({0, 2, 15}), After({0, 3, 0}));
    CreateSlur(edit, Before({0, 3, 0}), After({0, 3, 15}));
    ASSERT_EQ(Stem({0, 3, 0}).GetSpanners(tags::Slur).size(), 2U);
    Measure(0, 3).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(0, 5), edit, true);
    EXPECT_EQ(Stem({0, 5, 0}).GetSpanners(tags::Slur).size(), 1U);
}

TEST_F(ClipboardTest, HeadingsStayOnTheirPageAndOtherTextsGoWithTheMusic)
{
    // The title "Air" is in the first copied bar and "dolce" in the second. Only the heading is
    // dropped, so bar 1 has no text but bar 2 has one.
    clipboard.LeaveHeadings();
    clipboard.PasteMeasures(Measure(0, 1), edit, true);
    EXPECT_EQ(Measure(0, 1).FindChunkByTag(tags::Text), nullptr);
    EXPECT_NE(Measure(0, 2).FindChunkByTag(tags::Text), nullptr);

    // The height makes this text a heading. Once the notes are deleted it is all that the bar
    // holds, so without it the clipboard counts as empty.
    CTextChunk::Insert(edit, Measure(0, 4), 0)->SetPitch(HeightAt(40));
    Measure(0, 4).DeleteChunksByTag(edit, tags::VerticalEvent);
    Measure(0, 4).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    clipboard.LeaveHeadings();
    EXPECT_FALSE(clipboard.HasData());
}

TEST_F(ClipboardTest, MeasuresBehindAnEmptyOneKeepTheirPlaces)
{
    // The empty bar comes first in the selection. If it were skipped, the two chords of bar 2
    // would land in bar 3 instead of bar 4.
    Measure(0, 1).ClearWithUndo(edit, false);
    for (const int bar : {1, 2})
        Measure(0, bar).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(0, 3), edit, true);
    EXPECT_TRUE(Measure(0, 3).IsEmpty());
    EXPECT_EQ(Measure(0, 4).CountVerticalEvents(), 2);
}

TEST_F(ClipboardTest, TheUpbeatOfTheFirstScorePartGivesNoOtherABarWithTheNumberZero)
{
    AddPart({CClefChunk::Bass});
    // An upbeat numbered 0 applies to the first part only; the next part starts at 1 in spite of
    // the setting.
    document.SetPageInt(setting::FirstBarNumber, 0);
    const auto firstNumber = [&](size_t part) {
        CSystemManager& bars = score.GetParts()[part]->GetSystemManager();
        bars.RenumberBars();
        return bars.GetFirstSystem()->GetBarNumber();
    };
    EXPECT_EQ(firstNumber(0), 0);
    EXPECT_EQ(firstNumber(1), 1);
}

TEST_F(ClipboardTest, StemsTurnWhereAnotherClefMovesTheirNotes)
{
    // The notes come from a treble staff and keep their pitch, so in the bass clef they stand
    // twelve steps higher and their stems have to point down.
    AddPart({CClefChunk::Bass});
    clipboard.PasteMeasures(*score.GetParts().back()->GetSystemManager().GetStaff(0)->GetMeasure(1), edit, true);
    for (const CVerticalEventChunk* event :
         score.GetParts().back()->GetSystemManager().GetStaff(0)->GetMeasure(1)->CollectVerticalEvents())
        EXPECT_TRUE(event->CollectStems().front()->IsStemDown());
}

TEST_F(ClipboardTest, OnATablatureANoteJoinsTheChordThatIsThere)
{
    AddPart({CClefChunk::Tablature});
    score.GetParts().back()->Relayout();
    CMeasure& target = *score.GetParts().back()->GetSystemManager().GetStaff(0)->GetMeasure(1);
    CVerticalEventChunk& event = InsertVerticalEvent(edit, target, PositionOf({0, 1, 4}));
    // The tablature note stands at place 4, where the clipboard has one note too. Merging adds it
    // to this event, which then has two notes, and the bar gets four events instead of five.
    InsertTabNote(edit, *GetOrInsertTabStem(edit, event, 0, duration::Quarter), 0);
    clipboard.PasteMeasures(target, edit, false);
    EXPECT_EQ(target.CountVerticalEvents(), 4);
    EXPECT_EQ(event.CollectNotes().size(), 2u);
}

TEST_F(ClipboardTest, CancellingTheQuestionPastesNothing)
{
    const Bytes before = Store();
    // With the dialog on, the clipboard asks and PasteBars answers no. The score must then be
    // stored exactly as before.
    clipboard.SetShowPasteDialog(true);
    PasteBars(true, false);
    EXPECT_TRUE(IsStoredAs(before));
}

TEST_F(ClipboardTest, SelectedStemsAreCopiedAloneAndEmptyBarsNotAtAll)
{
    // Only this chord is selected, not its bar, so the other two chords of the bar must stay out
    // of the copy.
    Chord({0, 2, 3}, duration::Quarter, {2}).Select();
    ASSERT_EQ(ScoreClipboard::CountSelectedParts(score), 1);
    clipboard.CopySelection(Part(), true, true);
    ASSERT_EQ(clipboard.GetPart()->GetSystemManager().GetSystemCount(), 1);
    EXPECT_EQ(clipboard.GetPart()->GetSystemManager().GetStaff(0)->GetMeasure(0)->CountVerticalEvents(), 1);

    Part().DeselectAll();
    // A bar without events leaves nothing to copy, and the chord copied before must not remain in
    // the clipboard.
    Measure(0, 4).DeleteChunksByTag(edit, tags::VerticalEvent);
    Measure(0, 4).SelectMeasure();
    clipboard.CopySelection(Part(), true, true);
    EXPECT_FALSE(clipboard.HasData());
}

TEST_F(ClipboardTest, ADynamicThatTheBarHasIsNotDoubled)
{
    InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::F, 4000);
    Measure(0, 0).SelectMeasure();
    ASSERT_EQ(ScoreClipboard::CountSelectedParts(score), 1);
    clipboard.CopySelection(Part(), true, true);
    // The copied bar has an F at 4000. A target with its own F there keeps one sign, a target with
    // a P gets the F as well and has two. The expected count also picks a fresh bar, 2 or 3.
    for (const auto& [own, expected] : {std::pair(CDynaSymbolChunk::F, 1), {CDynaSymbolChunk::P, 2}}) {
        CMeasure& target = Measure(0, 1 + expected);
        InsertDynamic(edit, target, own, 4000);
        clipboard.PasteMeasures(target, edit, false);
        const auto& chunks = target.GetChunks();
        EXPECT_EQ(std::count_if(chunks.begin(), chunks.end(), [](const auto& it) { return it->tag == tags::Dynamic; }),
                  expected);
    }
}

TEST_F(ClipboardTest, NotesWithoutADynamicLeaveThatOfTheNotesThatTheyReplace)
{
    CMeasure& target = Measure(0, 1);
    const CVerticalEventChunk& replaced = *target.CollectVerticalEvents().front();
    InsertDynamic(edit, target, CDynaSymbolChunk::F, replaced.GetPosition());
    // Selects the stem alone, without a dynamic, so the clipboard has none that could take the
    // place of the one in the target.
    Measure(0, 0).CollectVerticalEvents().front()->CollectVoices().front()->Select();
    ASSERT_EQ(ScoreClipboard::CountSelectedParts(score), 1);
    clipboard.CopySelection(Part(), true, true);
    clipboard.Paste(target, replaced.GetPosition(), edit, true);
    EXPECT_NE(target.FindChunkByTag(tags::Dynamic), nullptr) << "It also holds for what follows.";
}

TEST_F(ClipboardTest, TheLastOfSeveralDynamicsAtANoteStillCountsInACopy)
{
    // The F stands both first and last. If a copy took the second F for a double of the first, the
    // P would come last and change the loudness of what follows.
    for (const auto kind : {CDynaSymbolChunk::F, CDynaSymbolChunk::P, CDynaSymbolChunk::F})
        InsertDynamic(edit, Measure(0, 0), kind, 4000);
    Measure(0, 0).SelectMeasure();
    ASSERT_EQ(ScoreClipboard::CountSelectedParts(score), 1);
    clipboard.CopySelection(Part(), true, true);
    clipboard.PasteMeasures(Measure(0, 1), edit, true);
    const auto* last = static_cast<const CDynaSymbolChunk*>(Measure(0, 1).FindLastChunkByTag(tags::Dynamic));
    ASSERT_NE(last, nullptr);
    EXPECT_EQ(last->GetKind(), CDynaSymbolChunk::F);
}

TEST_F(ClipboardTest, TwoSingersOnOneStaffHaveSignsOfTheirOwnAndShareAHairpin)
{
    score.RemovePartAt(0);
    AddPart({CClefChunk::Treble, CClefChunk::Treble});
    // Both staves get the same signs at the same places; only the pitch differs, with steps 7 and
    // 0, so the voices stay apart when they meet on one staff.
    for (const int staff : {0, 1}) {
        for (const int place : {0, 4, 8, 12})
            Chord({staff, 0, place}, duration::Quarter, {staff == 0 ? 7 : 0});
        CreateSlur(edit, Before({staff, 0, 4}), After({staff, 0, 12})).PlaceSlur(edit, true);
        CLongChunkData::CreateWithUndo(edit, tags::Hairpin, CHairpinChunkData::Crescendo, Before({staff, 0, 0}),
                                       After({staff, 0, 12}));
        Note({staff, 0, 0}).TieToTargetWithUndo(edit, false, false);
        // The negative value puts the fermata above the staff in both parts; the lower voice has
        // to turn it over when it joins the upper one.
        Stem({staff, 0, 12}).SetFermataWithUndo(edit, -1);
    }
    Part().Relayout();
    Measure(1, 0).SelectMeasure();
    ASSERT_EQ(ScoreClipboard::CountSelectedParts(score), 1);
    clipboard.CopySelection(Part(), true, true);
    CheckEach({{"the lower one joins the upper one", [&] { clipboard.PasteMeasures(Measure(0, 0), edit, false); },
                [&] {
                    std::string lines;
                    for (const auto& spanner : Staff(0).GetSpanners()) {
                        if (spanner->tag == tags::Hairpin)
                            lines += "hairpin ";
                        else if (const auto* slur = dynamic_cast<const CSlurChunkData*>(spanner.get()))
                            lines += std::to_string(slur->GetVoice()) + (slur->IsBelow() ? " below " : " above ");
                    }
                    for (const CStemChunk* stem : Event({0, 0, 0}).CollectStems())
                        lines += stem->GetNote(0)->GetOutgoingTie()->IsBelow() ? "tie below " : "tie above ";
                    for (const CStemChunk* stem : Event({0, 0, 12}).CollectStems())
                        lines += stem->GetFermata() > 0 ? "fermata below " : "fermata above ";
                    // The pasted voice becomes voice 1, with its slur, tie and fermata below,
                    // while the upper voice keeps its own above. The two hairpins are equal and
                    // become one.
                    EXPECT_EQ(lines, "0 above hairpin 1 below tie above tie below fermata above fermata below ");
                }}});
}

TEST_F(ClipboardTest, OneStaffMovesIntoAnother)
{
    // Brings the bass staff into the score, as the copied part has two staves and the new one just
    // one.
    PasteBars(false, true);
    const std::string bass = Describe(1, 1, 3);
    // Only the marked staff is to be copied, which the single staff in the clipboard confirms.
    Staff(1).SetMarked(true);
    clipboard.CopyPart(Part(), true, 1);
    ASSERT_EQ(clipboard.GetPart()->GetSystemManager().GetStaffCount(), 1);

    score.RemovePartAt(0);
    AddPart({CClefChunk::Treble});
    PasteOptions whole;
    // Here the staff also takes over the clef, so the treble staff becomes a bass staff. What
    // stood in bars 1 to 3 must now begin at bar 0.
    whole.structureCopy = true;
    clipboard.PasteIntoStaff(Staff(0), edit, whole, 0);
    EXPECT_EQ(Describe(0, 0, 2), bass);
    EXPECT_EQ(Measure(0, 0).GetStartClef()->GetKind(), CClefChunk::Bass);
}

} // namespace
} // namespace vx
