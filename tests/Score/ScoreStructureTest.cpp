/*
 * Takes scores apart and puts them together again, and checks the music, signs, sounds and page
 * layout of what comes out. A test writes small source documents in a short text notation, and
 * Read turns them into a layout of boxes in columns: documents, score parts, parts and voices. The
 * test then selects, removes, renames, moves or joins boxes, and Build makes new documents from
 * the layout and returns the bars of the first one. The sources, the map, the layout and the built
 * documents are members of the fixture, so a test that starts over empties the sources and the map
 * together before it reads again. Each Build throws away the documents of the one before, and with
 * them whatever the test still refers to.
 */
#include "Framework/Dialogs/ProgressInterface.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiTypes.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreFiles.h"
#include "Score/ShortScore.h"
#include "Score/StaffBracketing.h"
#include "Score/Structure/ScrStrucSourceMap.h"
#include "Score/WithFonts.h"

#include <QScopedValueRollback>

#include <gmock/gmock.h>

#include <cmath>
#include <numeric>
#include <random>
#include <set>

namespace vx {

namespace {

using Layout = ScrStrucLayout;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

/// All that is to be seen in some bars of a staff, with its place, and the MIDI events behind its start. Those at the
/// start may take back what the music before it has set.
std::vector<std::string> ListContents(const CStaff& staff, int firstBar, int barCount)
{
    // A multiset for each bar makes the result independent of the order in which a measure keeps
    // its chunks, while two equal signs at one place still count as two.
    std::vector<std::string> lines;
    for (int bar = 0; bar < barCount; ++bar) {
        std::multiset<std::string> elements;
        for (const auto& chunk : staff.GetMeasure(firstBar + bar)->GetChunks()) {
            // The variable bar counts from firstBar, so for firstBar 40 the MIDI events of measure
            // 40 are left out and those of measure 41 are listed. Clefs, meta events and hidden
            // chunks are left out in each bar.
            if (chunk->tag == tags::Clef || chunk->tag == tags::MetaEvent || chunk->IsHidden() ||
                (bar == 0 && dynamic_cast<const CMidiChunk*>(chunk.get()) != nullptr))
                continue;
            std::string text = std::to_string(chunk->GetPosition()) + " " + std::to_string(chunk->tag);
            if (const auto* event = dynamic_cast<const CVerticalEventChunk*>(chunk.get())) {
                // A voice is written with "=" if it is beamed and with one ")" for each slur it
                // belongs to, so a note on which one slur ends and another begins shows "))".
                for (const CDurationChunk* voice : event->CollectVoices())
                    text += " " + ListChord(*voice) + (voice->HasBeam() ? "=" : "") +
                            std::string(voice->GetSpanners(tags::Slur).size(), ')');
                for (int verse = 0; verse < int(event->GetLyrics().size()); ++verse)
                    text += event->GetLyric(verse).text.ToStdString();
            }
            // The number in front is the bar within the range, not within the staff. Only so can
            // bars 40 to 71 of a joined staff equal bars 0 to 31 of its source.
            elements.insert(std::to_string(bar) + ": " + text);
        }
        lines.insert(lines.end(), elements.begin(), elements.end());
    }
    return lines;
}

// Gives the keys that sound, in playing order, and not the places on the staff. For drums and
// tablatures it therefore shows whether the drum map or the tuning came along.
std::vector<int> ListPlayedKeys(const CStaff& staff)
{
    std::vector<int> keys;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes())
                keys.push_back(note->GetMidiKey());
        }
    }
    return keys;
}

// The usual course is AddSource, Read, changes to the layout, Build. Helpers that take places mean
// the order of the boxes from the top of a column at that moment, which changes with each removal.
class ScoreStructure : public WithFonts, public testing::Test
{
protected:
    // The pointers are only borrowed. AddSource has written out the music when it returns, so a
    // temporary string in its argument lives long enough. A null pointer as music leaves the staff
    // without notes.
    struct Staff
    {
        const char* name;
        const char* music;
    };

    /// A document with one part, whose staves have the treble clef.
    CSystemManager& AddSource(const char* title, int barCount, const std::vector<Staff>& staves)
    {
        // The documents are held by pointers, so the returned bars stay valid when more sources
        // are added and the vector grows.
        CScoreDocument& document = *sources.emplace_back(std::make_unique<CScoreDocument>());
        CEditTransaction& edit = document.GetTransaction();
        CPart& part = *document.GetScore().InsertPartWithUndo(edit, 0);
        part.name = title;
        CSystemManager& bars = part.GetSystemManager();
        // Both loops fill up to the wanted number instead of adding that many, since the new part
        // may have bars and staves already.
        while (bars.GetSystemCount() < barCount)
            bars.InsertSystemWithUndo(edit, bars.GetSystemCount(), false);
        while (bars.GetStaffCount() < int(staves.size()))
            bars.InsertStaffWithUndo(edit, CStaff::Normal, bars.GetStaffCount());
        for (int i = 0; i < int(staves.size()); ++i) {
            // Visibility, name and clef are set for staves without music too. They thus differ
            // from the others by their missing notes alone.
            bars.GetStaff(i)->SetAllMeasuresVisibleWithUndo(edit, true);
            bars.GetStaff(i)->SetName(staves[i].name);
            bars.GetStaff(i)->GetMeasure(0)->SetStartClefWithUndo(edit, CClefChunk::Treble);
            if (staves[i].music != nullptr)
                WriteShortScore(edit, bars, i, staves[i].music);
        }
        return bars;
    }

    /// Three documents for a book, each with its title over a line of equal bars.
    void AddTunes()
    {
        // The part's name comes from AddSource, whereas headings are made from the title of the
        // score and the part's wish to show it. Both are set here, so that a book of these tunes
        // has something to print over each.
        for (const char* title : {"Air", "Bourree", "Courante"}) {
            AddSource(title, LengthOfTune, {{"Flute", "1:72 | 1:72 | 1:72 | 1:72"}}).GetPart().showTitle = true;
            sources.back()->GetScore().title = title;
        }
    }
    // This must agree with the number of bars in the music of AddTunes, since the tests compute
    // from it where each piece begins: 0, 4 and 8.
    static constexpr int LengthOfTune = 4;

    void Read()
    {
        // The documents are added to what the map holds already. A test that reads for a second
        // time has to empty the map first, or the layout would contain the old boxes as well.
        for (const auto& source : sources)
            map.ReadDocument(*source, "score");
        layout = map.GetSnapshot();
        // With all columns in view, Arrange gives each voice a row, and a part with two voices
        // takes up two. Tests that want one row for each part reduce visibleColumns and arrange
        // again.
        layout.visibleColumns = Layout::ColumnCount;
        layout.Arrange();
    }

    /// By their places from the top.
    void Select(int column, const std::vector<int>& boxes)
    {
        // The numbers are indices into the boxes sorted by row, not rows. With boxes at rows 0, 1
        // and 3, the last one is number 2. The former selection is dropped, and a place that
        // doesn't exist throws.
        layout.ClearSelection();
        for (const int box : boxes)
            layout.At(layout.GetByRows(column).at(box)).isSelected = true;
    }
    void Remove(int column, const std::vector<int>& boxes)
    {
        // All places are looked up before anything goes, so {0, 1} means the two uppermost boxes.
        // In two calls one after the other, the second counts what the first has left.
        Select(column, boxes);
        layout.RemoveSelected();
    }
    void JoinAll()
    {
        // Counts on one score part for each source. The documents must be merged first, since it
        // takes one document to hold the score parts that are then joined into movements of a
        // single one.
        std::vector<int> all(sources.size());
        std::iota(all.begin(), all.end(), 0);
        Select(Layout::Documents, all);
        layout.MergeSelected();
        Select(Layout::ScoreParts, all);
        layout.JoinSelected();
    }

    std::vector<std::string> List(int column) const
    {
        std::vector<std::string> boxes;
        for (const Layout::Location box : layout.GetByRows(column))
            boxes.push_back(std::to_string(layout.At(box).row) + " " + layout.At(box).GetJoinedName().ToStdString());
        return boxes;
    }

    /// Returns the first part of the first document.
    CSystemManager& Build()
    {
        // The layout has to be sound in itself, and its voices have to be found in a fresh
        // snapshot of the sources as well. Each of the two checks gives something that counts as
        // true when it finds a fault.
        EXPECT_FALSE(layout.Validate() || layout.CheckVoiceSources(map.GetSnapshot()));
        // Whatever an earlier Build returned dies here. A test that compares two results has to
        // copy what it needs from the first one, or finish with it before it builds again.
        built.clear();
        CScoreStructure4 structure;
        for (const CScrStrucDoc& record : map.BuildStructure(layout)) {
            LoadedScore& made = built.emplace_back(LoadedScore{std::make_unique<CScoreDocument>(), {}, 0});
            EXPECT_EQ(structure.FillNewDocument(*made.document, record), CScoreStructure4::Result::Built);
            // The user must not be able to undo the making of the document, so the history has to
            // be empty although it was filled by edits.
            EXPECT_EQ(made.document->GetHistory().UndoCount(), 0u);
            // Each result also has to survive being written and read, which catches structures
            // that look right in memory but can't be stored.
            EXPECT_EQ(LoadScore(SaveScore(made)).result, ScoreLoadResult::Loaded);
            shorterParts = structure.FindShorterParts(record);
            rewrittenPieces = structure.FindRewrittenPieces(record);
            replacedDrums = structure.FindReplacedDrums(record);
        }
        return built.at(0).document->GetScore().GetParts().front()->GetSystemManager();
    }

    /// Gives the notes of a bar in the first source these words, one to each; "" leaves one without.
    void Sing(int staff, int bar, const std::vector<const char*>& words, int verse = 0)
    {
        CScoreDocument& document = *sources.front();
        const CSystemManager& bars = document.GetScore().GetParts().front()->GetSystemManager();
        // The words go to events, which are the moments at which any voice of the staff begins a
        // note or rest. "4:72 4:74 2:76 & 2:60 2:62" has three of them, and the second half note
        // shares the last. More words than events throw, and fewer leave the rest as they were.
        const auto events = bars.GetStaff(staff)->GetMeasure(bar)->CollectVerticalEvents();
        for (size_t i = 0; i < words.size(); ++i)
            events.at(i)->SetLyricTextWithUndo(document.GetTransaction(), verse, words[i], LyricSyllable::EndOfWord);
    }

    /// A note or rest without a word is "_".
    static std::string ListWords(const CSystemManager& bars, int staff, int verse = 0)
    {
        // Gives one entry for each event and "| " behind each bar, so a bar of three quarters with
        // a word on the second gives "_ la _ | ".
        std::string words;
        for (const CMeasure* measure : bars.GetStaff(staff)->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                const std::string word = event->GetLyric(verse).text.ToStdString();
                words += (word.empty() ? "_" : word) + " ";
            }
            words += "| ";
        }
        return words;
    }

    /// In a book of tunes. The place is counted without the piece.
    void MovePiece(int from, int to)
    {
        CPart& part = *built.at(0).document->GetScore().GetParts().front();
        // Selecting the measures of the top staff is enough, since the books of tunes have no
        // other.
        for (int bar = from; bar < from + LengthOfTune; ++bar)
            part.GetSystemManager().GetSystem(bar)->GetMeasure(0)->SelectMeasure();
        // The copy has to be taken before the bars are deleted. From then on places count in the
        // shorter book: of twelve bars eight are left, so MovePiece(0, 8) puts the first tune
        // behind the last one.
        ScoreClipboard clipboard;
        clipboard.CopySelection(part, true, true);
        part.DeleteSelection(built[0].document->GetTransaction());
        clipboard.SetShowPasteDialog(false);
        clipboard.SetRespacing(true);
        clipboard.options.insertBars = true;
        clipboard.PasteBars(part, to, built[0].document->GetTransaction(), false, {});
    }

    // These rules must hold after any edit, also where the layout is not fit to be built: ids are
    // unique within a column, no row is negative, each source of a box has a name, and a parent
    // that is named exists in the column before.
    void CheckSoundness() const
    {
        for (int column = 0; column < Layout::ColumnCount; ++column) {
            std::set<int> ids;
            for (const ScrStrucItem& box : layout.GetBoxes(column)) {
                ASSERT_TRUE(ids.insert(box.id).second && box.row >= 0);
                ASSERT_EQ(box.names.size(), box.sources.size());
                ASSERT_TRUE(box.parent == ScrStrucItem::None || layout.FindParent(column, box) != nullptr);
            }
        }
    }

    // It is declared first and thus destroyed last, so no dialog can appear while the documents
    // below are taken down either. The former value returns with the end of the test.
    const QScopedValueRollback<bool> withoutDialog{CProgressInterface::runJobsWithoutDialog, true};
    // The sources are declared before the map and the built documents, and so outlive them.
    std::vector<std::unique_ptr<CScoreDocument>> sources;
    std::vector<LoadedScore> built;
    std::vector<CScoreStructure4::ShorterPart> shorterParts; ///< of the last document
    std::vector<CScoreStructure4::RewrittenPiece> rewrittenPieces;
    std::vector<CScoreStructure4::ReplacedDrum> replacedDrums;
    ScrStrucSourceMap map;
    Layout layout;
};

// The flute has two voices and takes up rows 1 and 2, which puts the oboe at row 3 although it is
// the third part.
TEST_F(ScoreStructure, BoxesMakeRoomMoveAndAreArranged)
{
    AddSource("I", 1, {{"tacet", nullptr}, {"Flute", "1:72 & 1:67"}, {"Oboe", "1:64"}});
    Read();
    EXPECT_THAT(List(Layout::Parts), ElementsAre("0 tacet", "1 Flute", "3 Oboe"));
    EXPECT_THAT(List(Layout::ScoreParts), ElementsAre("1 I"));

    // The new box takes row 0 and pushes the two parts below it down by one. The oboe stays at row
    // 3, since there was room for one more above it.
    layout.AddBox(Layout::Parts, 0);
    EXPECT_THAT(List(Layout::Parts), ElementsAre("0 ", "1 tacet", "2 Flute", "3 Oboe"));
    EXPECT_EQ(layout.Validate()->fault, Layout::Fault::TooManyChildren);
    // The new box is the selection and stands at the top already, so the move is refused.
    // RemoveSelected then takes just this box away again.
    EXPECT_FALSE(layout.MoveSelection(Layout::Parts, -1));
    layout.RemoveSelected();

    Select(Layout::Parts, {1, 2});
    // A move by more rows than there are is not refused as long as the boxes can rise at all. They
    // stop at the top and keep their order.
    EXPECT_TRUE(layout.MoveSelection(Layout::Parts, -5));
    // Without the voices in view each part needs a single row, hence 0, 1 and 2 although the flute
    // still has two voices.
    layout.visibleColumns = Layout::Voices;
    layout.Arrange();
    EXPECT_THAT(List(Layout::Parts), ElementsAre("0 Flute", "1 Oboe", "2 tacet"));

    Select(Layout::ScoreParts, {0});
    layout.DuplicateSelected();
    // Six is twice three: two voices of the flute and one of the oboe. The staff without music has
    // none. The copied score part belongs to no document yet, which is the fault that Validate
    // then reports.
    EXPECT_EQ(layout.GetBoxes(Layout::Voices).size(), 6u);
    EXPECT_EQ(layout.Validate()->fault, Layout::Fault::NoParent);
    // With both score parts gone the document has no child, and the voices below them must have
    // gone too instead of staying behind without parents.
    Remove(Layout::ScoreParts, {0, 1});
    EXPECT_EQ(layout.Validate()->fault, Layout::Fault::NoChild);
    EXPECT_TRUE(layout.GetBoxes(Layout::Voices).empty());
}

// Staves are matched by name and, among equal names, by their order within the movement. The cello
// comes first in the third piece and still joins the cello of the second, while "---" fills the
// place of the movement that has none.
TEST_F(ScoreStructure, EqualNamesPairOffInEachMovement)
{
    AddSource("I", 1, {{"Violin", "1:76"}, {"Violin", "1:72"}});
    AddSource("II", 1, {{"Violin", "1:77"}, {"Violin", "1:74 & 1:69"}, {"Cello", "1:62"}});
    AddSource("III", 1, {{"Cello", "1:60"}, {"Violin", "1:79"}, {"Violin", "1:71"}});
    Read();
    JoinAll();
    EXPECT_THAT(List(Layout::Parts),
                ElementsAre("0 Violin / Violin / Violin", "4 Violin / Violin / Violin", "9 --- / Cello / Cello"));

    const CSystemManager& bars = Build();
    EXPECT_EQ(bars.GetPart().name, "I / II / III");
    EXPECT_EQ(ListShortScore(bars, 0), "1:76 | 1:77 | 1:79");
    EXPECT_EQ(ListShortScore(bars, 1), "1:72 | 1:74 & 1:69 | 1:71");
    EXPECT_EQ(ListShortScore(bars, 2), " | 1:62 | 1:60");
    // The bar that the cello lacks is blank and out of sight, but it needs a clef nevertheless,
    // for the staff begins there.
    EXPECT_FALSE(bars.GetStaff(2)->GetMeasure(0)->IsVisible());
    EXPECT_NE(bars.GetStaff(2)->GetMeasure(0)->GetStartClef(), nullptr);
}

TEST_F(ScoreStructure, EachPieceKeepsItsDrumTrack)
{
    // Only the second piece gets a drum track, since a plan is set just where the pattern has a
    // name.
    for (const char* pattern : {"", "Rock", ""}) {
        const CPart& piece = AddSource("", 4, {{"Fiddle", "1:72"}}).GetPart();
        DrumTrackPlan plan;
        plan.AddPattern(pattern, 2);
        if (*pattern != 0)
            sources.back()->GetScore().SetDrumTrackWithUndo(sources.back()->GetTransaction(), plan, &piece);
    }
    Read();
    JoinAll();
    const CPart& joined = Build().GetPart();
    ASSERT_EQ(joined.GetScore()->GetDrumPart(), &joined);
    std::string bars;
    // The pieces begin at bars 0, 4 and 8. The pattern starts two bars into the second one, at 4 +
    // 2 = 6, and must fall silent at 8 instead of running on into the third, which has no drums.
    for (int bar = 0; bar < 12; ++bar)
        bars += joined.GetScore()->GetDrumTrackPlan().FindEntryForBar(bar)->IsSilence() ? '.' : 'x';
    EXPECT_EQ(bars, "......xx....");
}

// The piano has a channel of its own for all its voices, so that muting the singer doesn't reach
// it. In the medley the singer stays silent beside the piano, but a part with nobody else in it
// would make no sound at all, so there he is heard.
TEST_F(ScoreStructure, AMutedSingerStaysSoUnlessHeIsAlone)
{
    for (const char* title : {"Air", "Reel"}) {
        const CSystemManager& bars = AddSource(title, 1, {{"Voice", "1:72"}, {"Piano", "1:60"}});
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
            bars.GetStaff(1)->GetVoiceInstrument(voice).SetChannel(1);
        bars.GetStaff(0)->GetVoiceInstrument(0).SetMute(true); // and with it all others on its channel
    }
    Read();
    JoinAll();
    const CSystemManager& medley = Build();
    EXPECT_TRUE(medley.GetStaff(0)->GetVoiceInstrument(0).GetMute());
    EXPECT_FALSE(medley.GetStaff(1)->GetVoiceInstrument(0).GetMute());
    Remove(Layout::Parts, {1});
    EXPECT_FALSE(Build().GetStaff(0)->GetVoiceInstrument(0).GetMute());
}

// Of four pieces two have no name. They must leave neither an empty piece between slashes nor a
// slash at the start.
TEST_F(ScoreStructure, PartsWithoutNamesAddNothingToTheJoinedName)
{
    for (const char* title : {"", "Air", "", "Reel"})
        AddSource(title, 1, {{"Fiddle", "1:72"}});
    Read();
    JoinAll();
    EXPECT_EQ(Build().GetPart().name, "Air / Reel");
}

TEST_F(ScoreStructure, RepeatedMeasuresKeepTheirModels)
{
    for (const char* title : {"I", "II"}) {
        // The bars that repeat their neighbour are written with rests first and turned into
        // repeats afterwards.
        CSystemManager& bars =
            AddSource(title, 3, {{"Flute", "1:72 | 1:74 | 1:76"}, {"Oboe", "1:60 & 1:48 | 1:r | 1:r"}});
        for (const int bar : {1, 2})
            bars.GetStaff(1)->GetMeasure(bar)->MakeRepeatLastWithUndo(sources.back()->GetTransaction());
    }
    Read();
    JoinAll();
    // The flute goes, so the oboe has to find the models for its repeats in its own staff. Repeats
    // are listed as blank bars.
    Remove(Layout::Parts, {0});
    const CSystemManager& bars = Build();
    EXPECT_EQ(ListShortScore(bars, 0), "1:60 & 1:48 |  |  | 1:60 & 1:48 |  | ");
    // Each piece has three bars, of which the first is played and the others refer to it. In the
    // joined staff the models are therefore bars 0 and 3, the multiples of 3.
    for (const CMeasure* measure : bars.GetStaff(0)->GetMeasures())
        EXPECT_EQ(measure->RepeatsLast(), measure->GetIndex() % 3 != 0) << measure->GetIndex();
}

// The bars are 3 + 2 + 1. The cello is absent from the second piece, so bars 3 and 4 are blank and
// invisible for it, while the flute waits for five bars and enters in the last one.
TEST_F(ScoreStructure, AStaffWaitsWhileOthersPlayAMovementThatItLacks)
{
    AddSource("I", 3, {{"Violin", "1:76 | 1:74 | 1:72"}, {"Cello", "1:48 | 1:50 | 1:52"}});
    AddSource("II", 2, {{"Violin", "1:77 | 1:79"}});
    AddSource("III", 1, {{"Cello", "1:53"}, {"Flute", "1:84"}});
    Read();
    JoinAll();

    const CSystemManager& bars = Build();
    EXPECT_EQ(ListShortScore(bars, 0), "1:76 | 1:74 | 1:72 | 1:77 | 1:79 | ");
    EXPECT_EQ(ListShortScore(bars, 1), "1:48 | 1:50 | 1:52 |  |  | 1:53");
    EXPECT_EQ(ListShortScore(bars, 2), " |  |  |  |  | 1:84");
    std::string visible;
    for (const CMeasure* measure : bars.GetStaff(1)->GetMeasures())
        visible += measure->IsVisible() ? 'x' : '-';
    EXPECT_EQ(visible, "xxx--x");
}

// Metre, repeat and tempo are set while the flute still has its music, and the staff is cleared
// afterwards. The tempo mark stood at the flute alone, so it has to move to the cello to be seen.
// Where the repeat belongs to the barline, it must simply survive.
TEST_F(ScoreStructure, AStaffThatIsHiddenThroughoutLeavesMetreRepeatsAndTempoToTheOthers)
{
    CSystemManager& source = AddSource("", 2, {{"Flute", "2.:76 | 2.:77"}, {"Cello", "2.:48 | 2.:50"}});
    CEditTransaction& edit = sources.front()->GetTransaction();
    source.GetSystem(0)->SetTimeSignatureWithUndo(edit, 3, 4);
    source.GetSystem(0)->GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    constexpr int Slow = 50;
    CTempoMarkChunk::Insert(edit, *source.GetStaff(0)->GetMeasure(0), 0)
        ->ChangeWithUndo(edit, duration::Quarter, 0, Slow);
    source.GetStaff(0)->ClearWithUndo(edit);
    Read();
    const CSystemManager& bars = Build();
    EXPECT_EQ(ListShortScore(bars, 1), "2.:48 | 2.:50");
    EXPECT_EQ(bars.GetSystem(0)->GetEndBarline()->GetKind(), CBarlineChunk::EndRepeat);
    const auto* tempo =
        static_cast<const CTempoMarkChunk*>(bars.GetStaff(1)->GetMeasure(0)->FindChunkByTag(tags::TempoMark));
    ASSERT_NE(tempo, nullptr);
    EXPECT_EQ(tempo->GetBeatsPerMinute(), Slow);
}

// The notes are written as 77 before the key is set. One sharp turns the first flute note into 78,
// and the second piece has to cancel the key, or its 77 would be raised as well.
TEST_F(ScoreStructure, TheSeamKeepsBothBarlinesAndEndsTheKey)
{
    CSystemManager& first = AddSource("I", 1, {{"Flute", "1:77"}, {"Oboe", "1:65"}});
    CSystemManager& second = AddSource("II", 1, {{"Flute", "1:77"}, {"Oboe", "1:65"}});
    first.GetStaff(0)->GetMeasure(0)->SetKeySignatureWithUndo(sources[0]->GetTransaction(), 1, false);
    first.GetStaff(0)->SetInstrumentIndex(7);
    first.GetLastSystem()->GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    second.GetFirstSystem()->GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    Read();
    JoinAll();

    const CSystemManager& bars = Build();
    EXPECT_EQ(ListShortScore(bars, 0), "1:78 | 1:77");
    EXPECT_EQ(bars.GetStaff(0)->GetMeasure(1)->GetKeySignature()->GetKeyValue(), 0);
    // The second piece has the same clef as the first, so no further one may appear at the seam.
    EXPECT_EQ(bars.GetStaff(0)->GetMeasure(1)->FindClefAtStart(), nullptr);
    EXPECT_EQ(bars.GetStaff(0)->GetInstrumentIndex(), 7);
    // The end of the first repeat and the start of the second fall on one barline, which has to
    // show both. Taking over either one alone would lose a repeat.
    EXPECT_EQ(bars.GetFirstSystem()->GetEndBarline()->GetKind(), CBarlineChunk::EndAndStartRepeat);
}

TEST_F(ScoreStructure, AScannedPageWithATitleAndAMetreEndsThePieceBeforeIt)
{
    // The same heading stands over both rounds, and only the first has a new time signature. A
    // heading alone isn't proof of a new piece, so without the metre the barline must not become a
    // final one.
    for (const bool beginsWithMetre : {true, false}) {
        sources.clear();
        map = {};
        for (const char* title : {"Waltz", "Song"}) {
            CSystemManager& bars = AddSource(title, 1, {{"Flute", "1:77"}});
            CEditTransaction& edit = sources.back()->GetTransaction();
            CTextChunk& text = *CTextChunk::Insert(edit, *bars.GetStaff(0)->GetMeasure(0), 0);
            text.SetTextData(TextData(title, 0));
            text.SetPitch(HeightAt(40));
            if (beginsWithMetre)
                bars.GetFirstSystem()->SetTimeSignatureWithUndo(edit, 3, 4);
        }
        Read();
        JoinAll();
        EXPECT_EQ(Build().GetFirstSystem()->GetEndBarline()->GetKind() == CBarlineChunk::Final, beginsWithMetre)
            << "Else the words may be those that stand over each page.";
    }
}

TEST_F(ScoreStructure, ScannedSongsKeepTheNameOfTheirComposerAlsoWhenTheFirstOneHasIt)
{
    // With different titles both pieces name their composer, which makes two texts. When the
    // second piece has the title of the first, it counts as a movement of it, and the name is
    // wanted once.
    for (const char* secondTitle : {"Dusk", "Dawn"}) {
        sources.clear();
        map = {};
        for (const char* title : {"Dawn", secondTitle}) {
            CSystemManager& bars = AddSource(title, 1, {{"Flute", "1:77"}});
            CMeasure& measure = *bars.GetStaff(0)->GetMeasure(0);
            const std::tuple<const char*, int, int> texts[] = {{title, CETextStyleMgr::TitleStyle, 60},
                                                               {"Anna", CETextStyleMgr::ComposerStyle, 40}};
            for (const auto& [words, style, height] : texts) {
                CTextChunk& text = *CTextChunk::Insert(sources.back()->GetTransaction(), measure, 0);
                text.SetTextData(TextData(words, style));
                text.SetPitch(HeightAt(height));
            }
        }
        Read();
        JoinAll();
        // The comparison adds 1 for each text that begins with the name, and no other text in the
        // staff does.
        int names = 0;
        for (const CMeasure* measure : Build().GetStaff(0)->GetMeasures())
            for (const auto& chunk : measure->GetChunks())
                if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                    names += text->GetTextData().lines.front() == U"Anna";
        EXPECT_EQ(names, secondTitle == std::string("Dusk") ? 2 : 1)
            << "A movement under the title of the first one does not say it again.";
    }
}

TEST_F(ScoreStructure, TheArrangerAndTheAuthorOfALaterPieceStayLevel)
{
    for (const auto& [title, arranger, author] :
         {std::tuple("Dawn", "Arr. Anna Weber", "Christian Petzold"), {"Dusk", "Arr. John Brown", "Unknown author"}}) {
        CSystemManager& bars = AddSource(title, 4, {{"Flute", "1:77 | 1:77 | 1:77 | 1:77"}});
        CEditTransaction& edit = sources.back()->GetTransaction();
        bars.GetFirstSystem()->SetTimeSignatureWithUndo(edit, 3, 4);
        // The texts stand up to 60 steps above the staff, so the bars get enough room over them
        // before the pages are laid out.
        for (CMeasure* measure : bars.GetStaff(0)->GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, 30 * CMeasure::DefaultLineSpacing);
        // Title, arranger and author hang on bars 0, 1 and 3, the last two at the same height of
        // 36. This is how they lie on a page, where a text belongs to the bar below it.
        const std::tuple<const char*, int, int> texts[] = {{title, 1, 60}, {arranger, 0, 36}, {author, 3, 36}};
        for (const auto& [words, bar, height] : texts) {
            CTextChunk& text = *CTextChunk::Insert(edit, *bars.GetStaff(0)->GetMeasure(bar), 1);
            text.SetTextData(TextData(words, 0));
            text.SetPitch(HeightAt(height));
        }
    }
    Read();
    JoinAll();
    std::map<std::u32string, int32_t> heights;
    // Bar 4 is the first of the second piece. All three texts have to be gathered there, and the
    // two names have to keep a common height although they came from different bars.
    for (const auto& chunk : Build().GetStaff(0)->GetMeasure(4)->GetChunks()) {
        if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
            heights[text->GetTextData().lines.front()] = text->GetPitch();
    }
    ASSERT_EQ(heights.size(), 3U);
    EXPECT_EQ(heights.at(U"Arr. John Brown"), heights.at(U"Unknown author"));
}

TEST_F(ScoreStructure, ALaterPieceIsAsLoudAsBefore)
{
    for (const char* title : {"I", "II"})
        AddSource(title, 2, {{"Voice", "1:74 | 1:72"}});
    // The fortissimo stands in the second bar of the first piece and has no sign that ends it.
    InsertDynamic(sources[0]->GetTransaction(),
                  *sources[0]->GetScore().GetParts()[0]->GetSystemManager().GetSystem(1)->GetMeasure(0),
                  CDynaSymbolChunk::Ff, 0);
    Read();
    JoinAll();
    const CStaff& staff = *Build().GetStaff(0);
    std::vector<int> velocities;
    for (const CMeasure* measure : staff.GetMeasures())
        velocities.push_back(measure->CollectVerticalEvents().front()->CollectNotes().front()->GetVelocity());
    constexpr int Usual = CNoteBaseChunk::DefaultVelocity;
    // Bar 1 is louder, and bars 2 and 3 belong to the second piece. Without something that takes
    // the dynamic back, they would go on as loud as bar 1.
    EXPECT_THAT(velocities, ElementsAre(Usual, testing::Gt(Usual), Usual, Usual));
}

TEST_F(ScoreStructure, AFadeOutSilencesNoLaterPiece)
{
    constexpr int Loud = MostMidiData << 7;
    for (const char* title : {"I", "II"})
        AddSource(title, 1, {{"Voice", "1:74"}});
    // The event sets the expression controller, and its value is left as MidiChunkData has it,
    // which reads back as 0 below.
    MidiChunkData fade;
    fade.time = 100;
    fade.value2 = controller::Expression;
    CMidiChunk::Insert(sources[0]->GetTransaction(),
                       *sources[0]->GetScore().GetParts()[0]->GetSystemManager().GetFirstSystem()->GetMeasure(0),
                       tags::ControlEvent, fade);
    Read();
    JoinAll();
    std::vector<std::pair<int, int>> expression; // in which bar, and how much
    for (const CMeasure* measure : Build().GetStaff(0)->GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag == tags::ControlEvent)
                expression.emplace_back(measure->GetIndex(),
                                        static_cast<const CMidiChunk&>(*chunk).GetEventData().value3);
        }
    }
    // The book must have two such events: the fade at bar 0 as it was, and one at the start of the
    // second piece that opens the controller again. The value of the latter carries the largest
    // data byte in its upper seven bits.
    EXPECT_THAT(expression, ElementsAre(std::pair(0, 0), std::pair(1, Loud)));
}

// Each piece has two bars, so the pieces begin at 0, 2 and 4. The first needs no program changes,
// since the sounds of the joined staff are its own. The second changes both voices, and the third
// has to change them back to the piano.
TEST_F(ScoreStructure, EachPieceKeepsItsSoundAndLeavesTheNextOneItsOwn)
{
    constexpr int Piano = 0, Harmonium = 20, Celesta = 8;
    const auto addPieces = [&] {
        sources.clear();
        map = {};
        for (const int program : {Piano, Harmonium, Piano}) {
            CStaff& staff = *AddSource("", 2, {{"Piano", "1:72 & 1:60 | 1:74 & 1:62"}}).GetStaff(0);
            staff.SetVoiceProgram(0, uint8_t(program));
            staff.SetVoiceProgram(1, uint8_t(program == Piano ? Piano : Celesta));
        }
        Read();
    };
    using Change = std::tuple<int, int, int>; // bar, voice and program
    const auto listChanges = [](const CStaff& staff) {
        std::vector<Change> changes;
        for (const CMeasure* measure : staff.GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::ProgramChange)
                    changes.emplace_back(measure->GetIndex(), chunk->GetVoice(),
                                         static_cast<const CMidiChunk&>(*chunk).GetEventData().value2);
            }
        }
        return changes;
    };

    addPieces();
    JoinAll();
    const CSystemManager& bars = Build();
    EXPECT_THAT(listChanges(*bars.GetStaff(0)), UnorderedElementsAre(Change(2, 0, Harmonium), Change(2, 1, Celesta),
                                                                     Change(4, 0, Piano), Change(4, 1, Piano)));

    addPieces();
    // Each piece has two voices, so places 0, 2 and 4 are the upper ones. What is left becomes the
    // first voice of its staff, and the change to the second sound must therefore be written for
    // voice 0.
    Remove(Layout::Voices, {0, 2, 4}); // The lower ones play alone.
    JoinAll();
    EXPECT_THAT(listChanges(*Build().GetStaff(0)), UnorderedElementsAre(Change(2, 0, Celesta), Change(4, 0, Piano)));

    addPieces();
    // With one new name for all three, the pieces share the sound that goes with it, and no change
    // between them is left to make.
    for (const size_t place : {0, 1, 2})
        layout.Rename(layout.GetByRows(Layout::Parts).at(place), "Violin");
    JoinAll();
    EXPECT_THAT(listChanges(*Build().GetStaff(0)), testing::IsEmpty()) << "The new name brings its instrument.";
}

TEST_F(ScoreStructure, ALaterPieceIsRepeatedAsOftenAsBefore)
{
    constexpr int Verses = 4;
    for (const char* title : {"I", "II"}) {
        const CSystemManager& source = AddSource(title, 2, {{"Voice", "1:74 | 1:72"}});
        source.GetFirstSystem()->GetStartBarline()->SetParam(CBarlineChunk::RepeatCountParam, Verses);
        // Both pieces carry the count of four at their start, but only the second ends with a
        // repeat sign. The count thus has no effect in the first.
        source.GetLastSystem()->GetEndBarline()->SetParam(
            CBarlineChunk::KindParam, title == CString("I") ? CBarlineChunk::Final : CBarlineChunk::EndRepeat);
    }
    Read();
    JoinAll();
    PlayOrder order;
    Build().GetPart().BuildPlayOrder(order);
    // The first piece is played once, which makes 2 bars, and the second four times, which makes
    // 8. The order has 10 entries.
    EXPECT_EQ(order.GetCount(), 2 + 2 * Verses);
}

// The joined staff is for the first instrument, which sounds 2 lower than written. The second
// piece was written for one that sounds 3 lower: its 72 sounds as 69 and has to be written as 71,
// and 78 becomes 77.
TEST_F(ScoreStructure, MovementsForOtherInstrumentsOfAPlayerSoundAsBefore)
{
    CSystemManager& first = AddSource("I", 1, {{"Clarinet", "1:74"}});
    CSystemManager& second = AddSource("II", 2, {{"Clarinet", "2:72 2:78 | 1:72"}});
    first.GetStaff(0)->GetVoiceInstrument(0).SetTranspose(-2);
    second.GetStaff(0)->GetVoiceInstrument(0).SetTranspose(-3); // in A
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    EXPECT_EQ(ListShortScore(bars, 0), "1:74 | 2:71 2:77 | 1:71");
    // Written C major on the second instrument sounds as A major. For the first instrument that
    // has to be written a whole tone higher, in B major, which has five sharps.
    EXPECT_EQ(bars.GetStaff(0)->GetMeasure(1)->GetKeySignature()->GetKeyValue(), 5);
    EXPECT_EQ(rewrittenPieces.size(), 1U) << "the second one";
}

// Here the new name decides for which instrument the staff is written, not the order of the
// pieces. The 74 of the trumpet sounds as written, so for an instrument that sounds 7 lower it
// becomes 81.
TEST_F(ScoreStructure, APieceThatWasRenamedForAPlayerIsWrittenForHisInstrumentAlsoWhenItComesFirst)
{
    CStaff& trumpet = *AddSource("I", 1, {{"Trumpet (C)", "1:74"}}).GetStaff(0);
    CStaff& horn = *AddSource("II", 2, {{"Horn (F)", "2:72 2:78 | 1:72"}}).GetStaff(0);
    trumpet.GetVoiceInstrument(0).SetTranspose(0);
    horn.GetVoiceInstrument(0).SetTranspose(-7);
    Read();
    layout.Rename(layout.GetByRows(Layout::Parts).at(0), "Horn (F)");
    JoinAll();
    const CSystemManager& bars = Build();
    ASSERT_EQ(bars.GetStaffCount(), 1);
    EXPECT_EQ(ListShortScore(bars, 0), "1:81 | 2:72 2:78 | 1:72");
    ASSERT_EQ(rewrittenPieces.size(), 1U);
    // The report names the player as the source called him, and not by the new name, so that the
    // reader can tell which piece was rewritten.
    EXPECT_EQ(rewrittenPieces[0].player, "Trumpet (C)");
    EXPECT_EQ(bars.GetStaff(0)->GetVoiceInstrument(0).GetTranspose(), -7);
    EXPECT_EQ(bars.GetStaff(0)->GetName(), "Horn (F)");
}

// Both pieces use the lower place, one for the snare and the other for the tom. The first assigns
// nothing to the higher one.
TEST_F(ScoreStructure, TheDrumsOfALaterMovementComeAlong)
{
    constexpr int Snare = 38, Tom = 45, Cowbell = 56, Lines = 5;
    const int32_t low = NotePositionAt(0), high = NotePositionAt(6);
    for (const auto& [title, music, keys] :
         {std::tuple("I", "1:64", std::pair(Snare, 0)), std::tuple("II", "2:64 2:74", std::pair(Tom, Cowbell))}) {
        CStaff& drums = *AddSource(title, 1, {{"Drums", music}}).GetStaff(0);
        drums.GetMeasure(0)->SetStartClefWithUndo(sources.back()->GetTransaction(), CClefChunk::Percussion);
        DrumSetMap map;
        map.SetKey(Lines, low, keys.first);
        map.SetKey(Lines, high, keys.second);
        drums.SetDrumSetMap(map);
    }
    Read();
    JoinAll();
    const CStaff& drums = *Build().GetStaff(0);
    // The free place can simply be taken over from the second piece. The lower one can't, since it
    // means the snare already. The keys that are played show that the tom still sounds as itself
    // and has not turned into the snare.
    EXPECT_EQ(drums.GetDrumSetMap().KeyForPosition(Lines, high), Cowbell);
    EXPECT_THAT(ListPlayedKeys(drums), ElementsAre(Snare, Tom, Cowbell));
}

// The first piece knows only the flute, so the joined score can't take the tuning from there.
TEST_F(ScoreStructure, ATablatureThatTheFirstPieceLacksKeepsItsStrings)
{
    const std::vector<uint8_t> tunedDown = {62, 57, 53, 48, 43, 38};
    AddSource("I", 2, {{"Flute", "1:76 | 1:77"}});
    CStaff& guitar = *AddSource("II", 1, {{"Flute", "1:79"}, {"Guitar", "4:38 4:55 2:64"}}).GetStaff(1);
    guitar.ConvertToTablatureWithUndo(sources.back()->GetTransaction(), int(tunedDown.size()), tunedDown, true);
    // The keys are noted after the conversion, so that the comparison doesn't depend on how the
    // converter treats single notes.
    const std::vector<int> keys = ListPlayedKeys(guitar);
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    ASSERT_EQ(bars.GetStaffCount(), 2);
    EXPECT_TRUE(bars.GetStaff(1)->IsTablature());
    EXPECT_EQ(ListPlayedKeys(*bars.GetStaff(1)), keys);
    // The first piece has two bars, so bar 2 is the one in which the guitar plays. It must have a
    // line for each of the six strings and not the five of an ordinary staff.
    EXPECT_EQ(bars.GetStaff(1)->GetMeasure(2)->GetLineCount(), int(tunedDown.size()));
}

// Two pieces whose players have one name are joined as a rule. A melody and a rhythm can't share a
// staff, so here there must be two, whichever piece comes first and whatever the common name is.
TEST_F(ScoreStructure, AMelodyAndARhythmUnderOneNameSoundAsBefore)
{
    constexpr int OpenHiHat = 46, Violin = 40;
    for (const bool beginsWithRhythm : {false, true}) {
        for (const char* name : {"Cards", "Violin", "Drum"}) {
            sources.clear();
            map = {};
            for (const bool isRhythm : {beginsWithRhythm, !beginsWithRhythm}) {
                CStaff& staff =
                    *AddSource("", 1, {{isRhythm ? "Rhythm" : "Violin", isRhythm ? "1:64" : "1:76"}}).GetStaff(0);
                // The pieces get their sounds and the rhythm its percussion staff before the
                // layout is made. The renaming afterwards gives both the same name, which could
                // also bring a new instrument.
                staff.SetVoiceProgram(0, isRhythm ? 0 : Violin);
                if (isRhythm)
                    staff.ConvertToPercussionWithUndo(sources.back()->GetTransaction());
            }
            Read();
            for (const size_t place : {0, 1})
                layout.Rename(layout.GetByRows(Layout::Parts).at(place), name);
            JoinAll();
            const CSystemManager& bars = Build();
            ASSERT_EQ(bars.GetStaffCount(), 2) << name;
            // The melody has the upper staff in both orders.
            CStaff& melody = *bars.GetStaff(0);
            const CStaff& rhythm = *bars.GetStaff(1);
            EXPECT_THAT(ListPlayedKeys(melody), ElementsAre(76)) << name;
            EXPECT_THAT(ListPlayedKeys(rhythm), ElementsAre(OpenHiHat)) << name;
            EXPECT_TRUE(!melody.IsPercussion() && rhythm.IsPercussion()) << name;
            EXPECT_EQ(melody.GetVoiceProgram(0), Violin) << name;
            // Bar 0 belongs to the first piece, so exactly one of the two staves is visible there:
            // that of the piece which begins.
            EXPECT_EQ(rhythm.GetMeasure(0)->IsVisible(), beginsWithRhythm) << name;
            EXPECT_EQ(melody.GetMeasure(0)->IsVisible(), !beginsWithRhythm) << name;
        }
    }
}

// A single source passes through merging and joining as well, and its second bar has to find the
// same drum map as the first.
TEST_F(ScoreStructure, ThePartOfADrummerSoundsAsTheScore)
{
    constexpr int Cowbell = 56, Lines = 5;
    CStaff& drums = *AddSource("", 2, {{"Drums", "1:64 | 1:64"}}).GetStaff(0);
    drums.GetMeasure(0)->SetStartClefWithUndo(sources.back()->GetTransaction(), CClefChunk::Percussion);
    DrumSetMap map;
    map.SetKey(Lines, NotePositionAt(0), Cowbell);
    drums.SetDrumSetMap(map);
    Read();
    JoinAll();
    EXPECT_THAT(ListPlayedKeys(*Build().GetStaff(0)), ElementsAre(Cowbell, Cowbell));
}

/// Players read a note beside the line as another stroke.
TEST_F(ScoreStructure, TheNotesOfADrumStayOnItsOnlyLine)
{
    // Both pieces use the line itself, one for the bass drum and one for the crash. The place
    // above it has a drum in both maps, but only the second piece has a note there.
    constexpr int BassDrum = 36, Crash = 49, Triangle = 81, Cowbell = 56;
    const int32_t line = NotePositionAt(4), above = line + 1;
    for (const auto& [title, music, keys] : {std::tuple("I", "1:71", std::pair(BassDrum, Triangle)),
                                             std::tuple("II", "2:71 2:72", std::pair(Crash, Cowbell))}) {
        CStaff& drums = *AddSource(title, 1, {{"Tapan", music}}).GetStaff(0);
        drums.GetMeasure(0)->SetStartClefWithUndo(sources.back()->GetTransaction(), CClefChunk::Percussion);
        drums.GetMeasure(0)->SetStaffLineCount(1);
        DrumSetMap map;
        map.SetKey(1, line, keys.first);
        map.SetKey(1, above, keys.second);
        drums.SetDrumSetMap(map);
    }
    Read();
    JoinAll();
    const CStaff& staff = *Build().GetStaff(0);
    // On a staff with five lines a drum in conflict may move to another place. Here the notes must
    // stay where they were.
    EXPECT_THAT(FindDrumPlaces(*staff.GetMeasure(1)), ElementsAre(line, above));
    // The line keeps the drum of the first piece, so the crash is lost and has to be reported
    // together with what sounds in its stead. The place above was assigned in the first piece but
    // not played, so the cowbell may take it without harm or report.
    EXPECT_EQ(staff.GetDrumSetMap().KeyForPosition(1, line), BassDrum);
    EXPECT_EQ(staff.GetDrumSetMap().KeyForPosition(1, above), Cowbell) << "where the first piece has no notes";
    ASSERT_EQ(replacedDrums.size(), 1u);
    EXPECT_EQ(replacedDrums[0].former, Crash);
    EXPECT_EQ(replacedDrums[0].drum, BassDrum);
}

TEST_F(ScoreStructure, ADocumentThatWasInsertedTakesTitleAndSettingsFromItsMusic)
{
    AddSource("I", 1, {{"Flute", "1:72"}, {"Cello", "1:48"}});
    sources[0]->GetScore().title = "Air";
    sources[0]->GetScore().GetParts().front()->showTitle = true;
    Read();
    // The new document gets its music in two ways: with a whole score part, or with a single part
    // that is connected to the score part which came with it.
    for (const int given : {Layout::ScoreParts, Layout::Parts}) { // A score part came with the document.
        layout = map.GetSnapshot();
        layout.visibleColumns = Layout::ColumnCount;
        layout.Arrange();
        layout.AddBox(Layout::Documents, 1);
        Select(given, {0});
        // The target is the second box of the column to the left, which belongs to the document
        // inserted behind the first.
        layout.ConnectSelection(given, layout.At(layout.GetByRows(given - 1).at(1)).id);
        // The score part that came with the new document is still empty when another one is
        // connected to it, and an empty one would not pass the validation.
        if (given == Layout::ScoreParts)
            Remove(Layout::ScoreParts, {1});
        // The source's own box goes, so title and settings can be found only through the music
        // that was connected.
        Remove(Layout::Documents, {0});
        const CPart& made = Build().GetPart();
        EXPECT_EQ(made.GetScore()->title, "Air") << given;
        EXPECT_TRUE(made.showTitle) << given;
        EXPECT_EQ(built[0].document->GetPageInt(setting::PartNames) == setting::NamesOnly, given == Layout::Parts);
    }
}

// A single space as the name of the left hand is meant to print nothing. It must come through as
// it is and may not be replaced by the name of the right hand or of the instrument.
TEST_F(ScoreStructure, OneNameStaysBesideBothHandsOfAPianist)
{
    using bracketing::Brace;
    const CSystemManager& bars = AddSource("I", 1, {{"Violin", "1:76"}, {"Piano", "1:72"}, {" ", "1:48"}});
    bars.GetStaff(1)->SetBracketing(Brace.member | Brace.starts);
    bars.GetStaff(2)->SetBracketing(Brace.member | Brace.ends);
    Read();
    Remove(Layout::Parts, {0});
    const CSystemManager& part = Build();
    EXPECT_EQ(part.GetStaff(0)->GetName(), "Piano");
    EXPECT_EQ(part.GetStaff(1)->GetName(), " ");
}

TEST_F(ScoreStructure, ANewNameBringsItsInstrument)
{
    // The program numbers are those of General MIDI, counted from 0.
    constexpr int Cello = 42, Viola = 41, Clarinet = 71;
    AddSource("I", 1, {{"Cello", "1:60"}, {"Cello", "1:60"}, {"Cello", "1:60"}});
    for (const auto& staff : sources[0]->GetScore().GetParts().front()->GetSystemManager().GetStaves())
        staff->SetVoiceProgram(0, Cello);
    Read();
    // The third cello isn't renamed and serves as the control: its voice, sound and transposition
    // must stay as they were.
    for (const auto& [place, name] : {std::pair(0, "Viola"), {1, "Clarinet (Bb)"}})
        layout.Rename(layout.GetByRows(Layout::Parts).at(size_t(place)), name);
    std::vector<CString> voices;
    for (const ScrStrucItem& voice : layout.GetBoxes(Layout::Voices))
        voices.push_back(voice.GetJoinedName());
    EXPECT_THAT(voices, ElementsAre("Viola", "Clarinet (Bb)", "Cello"));
    const CSystemManager& bars = Build();
    std::vector<std::pair<int, int>> sounds;
    for (const auto& staff : bars.GetStaves())
        sounds.emplace_back(staff->GetVoiceProgram(0), staff->GetVoiceInstrument(0).GetTranspose());
    // The clarinet in B flat sounds two semitones lower than written, which the name alone has to
    // bring about. The short name of the first staff follows from its new name too.
    EXPECT_THAT(sounds, ElementsAre(std::pair(Viola, 0), std::pair(Clarinet, -2), std::pair(Cello, 0)));
    EXPECT_EQ(bars.GetStaff(0)->GetShortName(), "Vla");
}

TEST_F(ScoreStructure, NewNamesAreSeenAlsoWhereTheSourceShowedNone)
{
    AddSource("I", 1, {{"Right hand", "1:72"}, {"Left hand", "1:48"}});
    sources[0]->SetPageInt(setting::PartNames, setting::NoPartNames);
    Read();
    // As long as nothing is renamed, the choice of the source to show no names holds.
    EXPECT_EQ(Build().GetPart().GetProperties().GetPageInt(setting::PartNames), setting::NoPartNames);
    layout.Rename(layout.GetByRows(Layout::Parts).at(0), "Glass Harp");
    layout.Rename(layout.GetByRows(Layout::Parts).at(1), "Double Bass");
    const CPart& duo = Build().GetPart();
    EXPECT_EQ(duo.GetProperties().GetPageInt(setting::PartNames), setting::NamesOnly);
    // Names need space to the left of the first line. If only the setting changed, they would run
    // into the margin.
    EXPECT_GT(duo.GetPages().front()->GetLines().front()->GetLeftIndent(), 0) << "They have room.";
}

TEST_F(ScoreStructure, AStaffThatWasRenamedKeepsItsNewNameWhenItIsJoined)
{
    AddSource("I", 1, {{"Violin", "1:60"}, {"Cello", "1:60"}});
    AddSource("II", 1, {{"Violin", "1:60"}, {"Cello", "1:60"}});
    Read();
    // Before the joining the parts lie one below the other as violin, cello, violin, cello. Places
    // 0 and 2 are thus the violins of both pieces.
    for (const size_t place : {0, 2})
        layout.Rename(layout.GetByRows(Layout::Parts).at(place), "Fiddle");
    JoinAll();
    const CSystemManager& bars = Build();
    EXPECT_EQ(bars.GetSystemCount(), 2);
    EXPECT_EQ(bars.GetStaff(0)->GetName(), "Fiddle");
    EXPECT_EQ(bars.GetStaff(1)->GetName(), "Cello");
}

TEST_F(ScoreStructure, AVoiceKeepsItsSoundAloneAndInAnotherPart)
{
    CSystemManager& source = AddSource("I", 1, {{"Choir", "2:72 2:66 & 2:66 2:60"}, {"Bass", "1:60"}});
    // The sharp of the second voice also holds for the last note of the first.
    const std::vector<CVerticalEventChunk*> events = source.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents();
    // The second voice has a sharp on the same line in the first half of the bar, so the upper one
    // can drop its own and still sound as 66. The assertion makes sure that it does.
    events[1]->GetVoiceChunk(0)->GetFirstNote()->SetParamWithUndo(
        sources[0]->GetTransaction(), CNoteBaseChunk::AccidentalParam, CNoteChunk::NoAccidental);
    ASSERT_EQ(ListShortScore(source, 0), "2:72 2:66 & 2:66 2:60");
    Read();
    // The voices are the two of the choir and that of the bass. Only the upper one of the choir is
    // left.
    Remove(Layout::Voices, {1, 2});
    Select(Layout::Voices, {0});
    layout.DuplicateSelected();
    // The copy is the selection after duplicating, so it is the copy that goes to the second part,
    // while the original stays where it was.
    layout.ConnectSelection(Layout::Voices, layout.GetBoxes(Layout::Parts)[1].id);

    const CSystemManager& bars = Build();
    // With the lower voice gone, nothing raises the last note any more. Unless it gets its
    // accidental back, it would be read as 65 instead of 66.
    EXPECT_EQ(ListShortScore(bars, 0), "2:72 2:66");
    EXPECT_EQ(ListShortScore(bars, 1), ListShortScore(bars, 0));
    EXPECT_EQ(bars.GetStaff(1)->GetName(), "Bass");
}

TEST_F(ScoreStructure, ALowerVoiceAloneIsAsLoudAsInItsStaff)
{
    constexpr int Flute = 73, Soft = 34, Loud = 127;
    // The two voices differ in volume and program, so that any mix-up between them shows in a
    // number.
    CStaff& choir = *AddSource("I", 1, {{"Choir", "1:72 & 1:66"}}).GetStaff(0);
    choir.GetVoiceInstrument(0).SetVolume(Soft);
    choir.GetVoiceInstrument(1).SetVolume(Loud);
    choir.GetVoiceInstrument(1).SetProgramValue(Flute);
    const auto write = [&](int voice, int volume) { // as the mixer does
        MidiChunkData event;
        event.voice = voice;
        event.value2 = controller::Volume;
        event.value3 = volume;
        CMidiChunk::Insert(sources[0]->GetTransaction(), *choir.GetMeasure(0), tags::ControlEvent, event);
    };
    write(0, Soft);
    write(1, Loud);
    Read();
    Remove(Layout::Voices, {0});
    const CSystemManager& bars = Build();
    EXPECT_EQ(ListShortScore(bars, 0), "1:66");
    const CMidiInstrument& alone = bars.GetStaff(0)->GetVoiceInstrument(0);
    EXPECT_EQ(std::pair(alone.GetProgram(), alone.GetVolume()), std::pair(Flute, Loud));
    std::vector<std::pair<int, int>> written; // voices and volumes
    for (const auto& chunk : bars.GetStaff(0)->GetMeasure(0)->GetChunks()) {
        if (chunk->tag == tags::ControlEvent)
            written.emplace_back(chunk->GetVoice(), static_cast<const CMidiChunk&>(*chunk).GetEventData().value3);
    }
    // The voice that is left becomes the first one of its staff, and its volume event has to be
    // renumbered from 1 to 0. The event of the voice that was removed must vanish, or it would
    // make the other one soft.
    EXPECT_THAT(written, ElementsAre(std::pair(0, Loud)));
}

TEST_F(ScoreStructure, AVoiceTakesAlongNoSlurOfItsNeighbour)
{
    CSystemManager& source = AddSource("I", 1, {{"Choir", "4:76 4:77 2:79 & 4:60 4:62 2:64"}});
    CMeasure& measure = *source.GetStaff(0)->GetMeasure(0);
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    // The ends are taken one unit before the first event and one behind the last, so that both lie
    // within the range of the slur.
    const auto addSlur = [&](int first, int last, bool below) {
        CreateSlur(sources[0]->GetTransaction(), {&measure, events[first]->GetPosition() - 1},
                   {&measure, events[last]->GetPosition() + 1})
            .PlaceSlur(sources[0]->GetTransaction(), below);
    };
    addSlur(0, 1, false);
    addSlur(1, 2, true);
    // One slur belongs to each voice. Without the lower voice the slur over events 0 and 1 stays
    // and begins at 76. Without the upper one that under events 1 and 2 stays and begins at 62.
    for (const auto& [dropped, firstKey] : {std::pair(1, 76), std::pair(0, 62)}) {
        sources[0]->GetScore().RelayoutParts();
        map = {};
        Read();
        Remove(Layout::Voices, {dropped});
        const auto& spanners = Build().GetStaff(0)->GetSpanners();
        ASSERT_EQ(spanners.size(), 1u);
        EXPECT_EQ(spanners.front()->GetCovered().front()->GetFirstNote()->GetMidiKey(), firstKey);
    }
}

TEST_F(ScoreStructure, AVoiceThatWaitsForAnotherKeepsItsTimes)
{
    CSystemManager& source = AddSource("I", 1, {{"Choir", "4:76 4:77 4:79 4:81 & 4:r 4:r 4:64 4:r"}});
    CMeasure& measure = *source.GetStaff(0)->GetMeasure(0);
    std::vector<CDurationChunk*> rests;
    // The rests are collected first and deleted afterwards, since a deletion could change the
    // events over which this loop runs.
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (event->GetVoiceChunk(1)->tag == tags::Rest)
            rests.push_back(event->GetVoiceChunk(1));
    }
    for (CDurationChunk* rest : rests) // As on many printed pages, the other voice shows when this one comes in.
        rest->DeleteWithUndo(sources[0]->GetTransaction());
    // The lower voice now has one quarter and nothing that says when it begins, apart from the
    // notes of the upper voice over it.
    ASSERT_EQ(ListShortScore(source, 0), "4:76 4:77 4:79 4:81 & 4:64!");
    Read();
    Remove(Layout::Voices, {0});
    const CSystemManager& bars = Build();
    // Once the upper voice is gone, the entry on the third beat has to be shown by rests: half a
    // bar before the note and a quarter behind it, 2 + 1 + 1 beats. The rests have to be visible,
    // for the player has nothing else to count by.
    EXPECT_EQ(ListShortScore(bars, 0), "2:r 4:64 4:r");
    EXPECT_FALSE(bars.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().front()->GetVoiceChunk(0)->IsHidden());
}

TEST_F(ScoreStructure, ASingerHasHisRestsAndNoWordsOfAnother)
{
    CSystemManager& source = AddSource("I", 2, {{"Men", "1:60 & 4:48 4:50 4:52 4:53 | 1:60"}});
    for (CVerticalEventChunk* event : source.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents())
        event->SetLyricTextWithUndo(sources[0]->GetTransaction(), 0, "oh", LyricSyllable::EndOfWord);
    Read();
    const auto countWords = [](const CSystemManager& bars) {
        const std::vector<CVerticalEventChunk*> events = bars.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents();
        return std::count_if(events.begin(), events.end(),
                             [](const CVerticalEventChunk* event) { return event->CountLyricLines() > 0; });
    };
    // The layout is a plain value, so a copy of it is enough to come back to the state before the
    // removal.
    const Layout both = layout;
    Remove(Layout::Voices, {0});
    const CSystemManager& bass = Build();
    // The bass has nothing in the second bar of the score, where one voice stands for the staff.
    // Alone he needs a whole rest there.
    EXPECT_EQ(ListShortScore(bass, 0), "4:48 4:50 4:52 4:53 | 1:r");
    // The four words follow the four quarters of the bass and are his. The other voice holds one
    // note through the bar and gets none of them, not even the one that stands at the same event
    // as its note.
    EXPECT_EQ(countWords(bass), 4);
    layout = both;
    Remove(Layout::Voices, {1});
    const CSystemManager& baritone = Build();
    EXPECT_EQ(ListShortScore(baritone, 0), "1:60 | 1:60");
    EXPECT_EQ(countWords(baritone), 0);
}

TEST_F(ScoreStructure, TheSecondPlayerSeesTheNumbersOfTriplets)
{
    const char* voices = "8t:72 8t:74 8t:76 2.:77 & 8t:60 8t:62 8t:64 2.:65";
    // Each bar holds a triplet in both voices. In the score the lower one does without its number,
    // since that over the upper voice serves both.
    CSystemManager& source = AddSource("I", 2, {{"Horns", (std::string(voices) + " | " + voices).c_str()}});
    for (const auto& spanner : source.GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::Tuplet && spanner->GetVoice() != 0)
            spanner->HideWithUndo(sources[0]->GetTransaction(), true);
    }
    Read();
    Remove(Layout::Voices, {0});
    std::string numbers;
    for (const auto& spanner : Build().GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::Tuplet)
            numbers += spanner->IsHidden() ? "-" : "3";
    }
    // When the upper voice is gone its number goes too, so the first triplet of the lower voice
    // has to show its own. The second may stay without.
    EXPECT_EQ(numbers, "3-") << "the next bar goes on in the same way";
}

TEST_F(ScoreStructure, ASingerHoldsWhereTheFermataStandsOnlyAtTheOtherVoice)
{
    CSystemManager& source = AddSource("I", 2, {{"Women", "4:72 4:74 2:76 & 2:60 4:62 4:64 | 2:77 2:76 & 2:r 2:60"}});
    // The first bar has four events: 72 over 60, then 74 alone, then 76 over 62, then 64 alone.
    CEditTransaction& edit = sources[0]->GetTransaction();
    const auto events = [](const CSystemManager& bars, int bar) {
        return bars.GetStaff(0)->GetMeasure(bar)->CollectVerticalEvents();
    };
    const auto listHeld = [&](const CSystemManager& bars) {
        std::vector<std::string> held;
        for (int bar = 0; bar < 2; ++bar) {
            for (const CVerticalEventChunk* event : events(bars, bar)) {
                if (event->GetVoiceChunk(0)->GetFermata() != 0)
                    held.push_back(ListChord(*event->GetVoiceChunk(0)));
            }
        }
        return held;
    };
    // A fermata on the second quarter falls into the half note 60, and one on the half note 76
    // lasts over the quarters 62 and 64.
    events(source, 0)[1]->GetVoiceChunk(0)->SetFermataWithUndo(edit, -1); // while the alto's first note lasts
    events(source, 0)[2]->GetVoiceChunk(0)->SetFermataWithUndo(edit, -1);
    events(source, 1)[0]->GetVoiceChunk(0)->SetFermataWithUndo(edit, -1);
    events(source, 1)[1]->GetVoiceChunk(1)->SetFermataWithUndo(edit, 1);
    Read();
    const Layout both = layout;
    Remove(Layout::Voices, {0});
    // A note is held if the fermata falls while it sounds. Under the half note 76 it is the last
    // of the two quarters that is held, not the first. In the second bar the fermata falls on a
    // rest of the lower voice, which has to wait as well.
    EXPECT_THAT(listHeld(Build()), ElementsAre("2:60", "4:64", "2:r", "2:60"));
    layout = both;
    Remove(Layout::Voices, {1});
    // The other direction: the fermata that stood only at the last note of the lower voice comes
    // to the upper one, beside the three it had itself.
    EXPECT_THAT(listHeld(Build()), ElementsAre("4:74", "2:76", "2:77", "2:76"));
}

/// An accidental holds for the whole staff, and many choirs have their fermatas over the top staff alone.
TEST_F(ScoreStructure, APlayerReadsTheAccidentalsAndFermatasThatStoodAtOthers)
{
    CSystemManager& source =
        AddSource("I", 1, {{"Soprano", "2:76 2:77"}, {"Women", "4:66 4:67 2:69 & 4:62 4:66 4:65 4:64"}});
    // These are the chunks of the soprano's last half note, which alone has the fermata. They
    // belong to the source and stay valid over the builds, so the playback value can be read from
    // them below.
    const auto held = source.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().back()->CollectVoices();
    held.front()->SetFermataWithUndo(sources[0]->GetTransaction(), -1);
    auto& sharp = static_cast<CNoteChunk&>(
        *source.GetStaff(1)->GetMeasure(0)->CollectVerticalEvents()[1]->GetVoiceChunk(1)->GetFirstNote());
    // The sharp is dropped in the lower voice, since the upper one had it on the first beat of the
    // bar. The note must still sound as 66.
    sharp.SetAccidentalWithUndo(sources[0]->GetTransaction(), CNoteChunk::NoAccidental);
    ASSERT_EQ(sharp.GetMidiKey(), 66);
    sources[0]->GetScore().RelayoutParts();
    Read();
    // Removing both upper voices leaves the soprano's part empty. It has to be taken away as well
    // before the layout can be built.
    Remove(Layout::Voices, {0, 1});
    Remove(Layout::Parts, {0});
    const CSystemManager& alto = Build();
    EXPECT_EQ(ListShortScore(alto, 0), "4:62 4:66 4:65 4:64");
    std::vector<bool> fermatas;
    for (const CVerticalEventChunk* event : alto.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents())
        fermatas.push_back(event->GetVoiceChunk(0)->GetFermata() != 0);
    EXPECT_THAT(fermatas, ElementsAre(false, false, false, true));
    // Her quarter gets as much time as the half note over it.
    const double added = 2 * (100.0 / held.front()->GetPlaybackValue() - 1);
    const CVerticalEventChunk& last = *alto.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().back();
    EXPECT_NEAR(last.GetVoiceChunk(0)->GetPlaybackValue(), 100 / (1 + added), 1);
}

TEST_F(ScoreStructure, RepeatedMeasuresSlowDownWithTheOthers)
{
    CSystemManager& source = AddSource(
        "I", 2, {{"Pan", "4:72 4:74 4:76 4:77 | 4:72 4:74 4:76 4:77"}, {"Glockenspiel", "4:91 4:91 4:91 4:91 | 1:91"}});
    CEditTransaction& edit = sources[0]->GetTransaction();
    // The second bar of the bells only points to the first. The slowing down stands over the other
    // staff in just this bar.
    source.GetStaff(1)->GetMeasure(1)->MakeRepeatLastWithUndo(edit);
    CLongChunkData::CreateWithUndo(edit, tags::Accelerando, CAccelerandoChunkData::Ritenuto,
                                   {source.GetStaff(0)->GetMeasure(1), 0},
                                   {source.GetStaff(0)->GetMeasure(1), MeasureWidth});
    sources[0]->GetScore().RelayoutParts();
    Read();
    Remove(Layout::Parts, {0});
    const CStaff& bells = *Build().GetStaff(0);
    ASSERT_EQ(bells.GetSpanners().size(), 1U);
    CLongChunkData& slower = *bells.GetSpanners().front();
    // Four covered notes show that the repeated bar was written out. A mere repeat sign has no
    // notes of its own that could be played slower.
    ASSERT_EQ(slower.GetCovered().size(), 4U);
    // Vertical places grow down the page. The notes are very high, and the sign has to reach below
    // the top of the first one instead of standing far above the staff.
    EXPECT_GT(StaffSign(slower).GetExtent().bottom, ExtentOf(*slower.GetCovered().front()).top);
}

TEST_F(ScoreStructure, APlayerSlowsDownAsLongAsTheOthersDid)
{
    CSystemManager& source =
        AddSource("I", 2, {{"Flute", "4:72 4:74 4:76 4:77 | 1:72"}, {"Viola", "4:60 4:62 4:64 4:65 | 4:60 4:62 2:64"}});
    // The sign ends a fifth of the way into the second bar, but the flute has a whole note there,
    // so the tempo changes for the entire bar.
    CLongChunkData::CreateWithUndo(sources[0]->GetTransaction(), tags::Accelerando, CAccelerandoChunkData::Ritenuto,
                                   {source.GetStaff(0)->GetMeasure(0), MeasureWidth / 2},
                                   {source.GetStaff(0)->GetMeasure(1), MeasureWidth / 5});
    sources[0]->GetScore().RelayoutParts();
    ASSERT_EQ(source.GetStaff(0)->GetSpanners().front()->GetCovered().back()->GetLength(false), WholeNote);
    Read();
    Remove(Layout::Parts, {0});
    const CStaff& viola = *Build().GetStaff(0);
    ASSERT_EQ(viola.GetSpanners().size(), 1U);
    // The viola has three notes in that bar. Going by the place of the sign alone, it would cover
    // only the first of them. The last one, which starts in the middle of the bar, has to be
    // included for both to slow down equally long.
    EXPECT_EQ(viola.GetSpanners().front()->GetCovered().back()->GetStartTime(), WholeNote / 2);
}

TEST_F(ScoreStructure, ASingerTakesAlongTheWordsBetweenTheStavesAndAnInstrumentNone)
{
    constexpr int ChoirAahs = 52, Cello = 42;
    // The same notes are read once for singers and once for cellos, and the program of the staff
    // is what tells them apart.
    for (const int program : {ChoirAahs, Cello}) {
        sources.clear();
        map = {};
        CSystemManager& source = AddSource("Song", 4,
                                           {{"Lead", "4:72 4:74 2:76 | 4:72 4:74 2:76 | 2:72 2:76 | 1:72"},
                                            {"Low", "4:r 4:50 2:52 & 4:r 4:47 2:48 | 4:48 4:50 2:52 | 1:48 | 1:48"}});
        CEditTransaction& edit = sources[0]->GetTransaction();
        for (int voice = 0; voice < 2; ++voice)
            source.GetStaff(1)->SetVoiceInstrumentWithUndo(edit, voice, uint8_t(program));
        // The word "I" falls on a rest of the lower staff and must get lost there, while the words
        // of the second bar fit note for note.
        Sing(0, 0, {"I", "love", "you"});
        Sing(0, 1, {"yes", "I", "do"});
        Sing(0, 2, {"now", "and"});
        Sing(0, 3, {"dear"});
        Sing(1, 3, {"dum"});
        Read();
        // While the upper staff is present, the lower one shows just the word of its own.
        EXPECT_EQ(ListWords(Build(), 1), "_ _ _ | _ _ _ | _ | dum | "); // They still stand above.
        Remove(Layout::Parts, {0});
        // The note of the third bar is held while the words go on.
        EXPECT_EQ(ListWords(Build(), 0),
                  program == Cello ? "_ _ _ | _ _ _ | _ | dum | " : "_ love you | yes I do | _ | dum | ");
        Remove(Layout::Voices, {0});
        // The voice that is left has notes in the first bar only. The others become whole rests,
        // and "dum" goes with the voice that sang it.
        EXPECT_EQ(ListWords(Build(), 0), program == Cello ? "_ _ _ | _ | _ | _ | " : "_ love you | _ | _ | _ | ");
    }
}

TEST_F(ScoreStructure, SingersWhoMoveEarlierAtACadenceHaveEachSyllable)
{
    constexpr int ChoirAahs = 52;
    CSystemManager& source = AddSource("Psalm", 2,
                                       {{"Women", "4:72 2:74 4:76 & 4:67 4:69 2:67 | 1:77 & 1:65"},
                                        {"Men", "4:60 8:62 8:60 2:62 & 4:48 4:50 2:52 | 1:60 & 1:53"}});
    source.GetStaff(1)->SetVoiceInstrumentWithUndo(sources[0]->GetTransaction(), 0, ChoirAahs);
    // The upper staff has four events, for its voices move at different times. The third belongs
    // to the lower voice alone, and no word stands there.
    Sing(0, 0, {"la", "fa", "", "ce"});
    Sing(0, 1, {"Ain"});
    Read();
    const Layout all = layout;
    const auto listWordsOf = [&](int staff, int voice) {
        layout = all;
        // The other staff goes first, so that two voices are left and their places are 0 and 1
        // whichever staff was chosen.
        Remove(Layout::Parts, {1 - staff});
        Remove(Layout::Voices, {1 - voice});
        return ListWords(Build(), 0);
    };
    // The last syllable stands at the fourth beat, where the melody changes its note.
    EXPECT_EQ(listWordsOf(0, 0), "la fa ce | Ain | ");
    // The lower voice reaches its last note one beat earlier, on the third. It has no note at the
    // fourth beat, so the syllable has to be moved forward to that note instead of being dropped.
    EXPECT_EQ(listWordsOf(0, 1), "la fa ce | Ain | ");
    // This voice has two eighths on the second beat. The second of them carries on the syllable
    // and is left without one.
    EXPECT_EQ(listWordsOf(1, 0), "la fa _ ce | Ain | ");
    EXPECT_EQ(listWordsOf(1, 1), "la fa ce | Ain | ");
}

/// A chorale has them only under the melody.
TEST_F(ScoreStructure, EachSingerOfAChoirTakesTheWordsAlongAndNoInstrument)
{
    using bracketing::Bracket;
    CSystemManager& source = AddSource("Chorale", 2,
                                       {{"Soprano", "4:72 4:74 2:76 | 1:77"},
                                        {"Alto", "4:67 4:69~ 8:69 8:67 4:67 | 1:65"},
                                        {"Bass", "8:48 8:50 4:52 2:48 | 1:53"},
                                        {"Violoncello", "8:48 8:50 4:52 2:48 | 1:53"}});
    // One bracket spans all four staves, the instrument included, so the bracket alone does not
    // tell who sings.
    for (int staff = 0; staff < 4; ++staff)
        source.GetStaff(staff)->SetBracketing(Bracket.member | (staff == 0   ? Bracket.starts
                                                                : staff == 3 ? Bracket.ends
                                                                             : 0));
    Sing(0, 0, {"Freu", "dich", "sehr"});
    Sing(0, 1, {"o"});
    Read();
    const Layout all = layout;
    const auto listWordsOf = [&](int staff) {
        layout = all;
        std::vector<int> others = {0, 1, 2, 3};
        // Removing the wanted staff from the list leaves the others, which are then taken out of
        // the layout.
        others.erase(others.begin() + staff);
        Remove(Layout::Parts, others);
        return ListWords(Build(), 0);
    };
    // The second note is tied over into the third beat, on which the melody has its next syllable.
    // The alto can sing it only on the note behind the tie.
    EXPECT_EQ(listWordsOf(1), "Freu dich _ sehr _ | o | ") << "behind the tie";
    EXPECT_EQ(listWordsOf(2), "Freu _ dich sehr | o | ");
    // The instrument has the same notes as the bass and gets nothing, which shows that names or
    // sounds decide here and not the rhythm.
    EXPECT_EQ(listWordsOf(3), "_ _ _ _ | _ | ");
    layout = all;
    Remove(Layout::Parts, {3});
    // Where the melody is printed in the same score, its words serve the others, and they may not
    // be doubled.
    EXPECT_EQ(ListWords(Build(), 2), "_ _ _ _ | _ | ") << "where all stay together";
}

TEST_F(ScoreStructure, AViolinTakesNoLettersFromUnderTheNotesOfAnother)
{
    const char* music = "4:72 4:74 4:76 4:77 | 4:72 4:74 4:76 4:77 | 4:72 4:74 4:76 4:77";
    // Both violins have the same notes, which would let any words fit. Single letters under an
    // instrument are marks for its player. The second violin keeps its own and must not receive
    // that of the first.
    AddSource("Concerto", 3, {{"Violin I", music}, {"Violin II", music}});
    Sing(0, 0, {"a"});
    Sing(1, 2, {"b"});
    Read();
    Remove(Layout::Parts, {0});
    EXPECT_EQ(ListWords(Build(), 0), "_ _ _ _ | _ _ _ _ | b _ _ _ | ");
}

TEST_F(ScoreStructure, ASingerWhoIsTiedOverHasTheSyllableOnceBehindTheTie)
{
    // The same rhythm as in a chorale on several staves, but here both voices share one staff, and
    // the words belong to events that the lower voice reaches only through its tie.
    AddSource("Chorale", 1, {{"Women", "4:72 4:74 2:76 & 4:67 4:69~ 8:69 8:67 4:67"}});
    Sing(0, 0, {"Freu", "dich", "sehr"});
    Read();
    Remove(Layout::Voices, {0});
    EXPECT_EQ(ListWords(Build(), 0), "Freu dich _ sehr _ | ");
}

TEST_F(ScoreStructure, ASecondVerseMayDivideATieForAllSingers)
{
    using bracketing::Bracket;
    CSystemManager& source = AddSource("Hymn", 1, {{"Soprano", "4:72~ 4:72 2:74"}, {"Alto", "4:67~ 4:67 2:65"}});
    // The bracket marks the two staves as a group of singers.
    source.GetStaff(0)->SetBracketing(Bracket.member | Bracket.starts);
    source.GetStaff(1)->SetBracketing(Bracket.member | Bracket.ends);
    Sing(0, 0, {"Praise", "", "him"});
    Sing(0, 0, {"Glo", "ry", "be"}, 1);
    Read();
    Remove(Layout::Parts, {0});
    // In the first verse the tied notes carry one syllable, in the second verse two. The tie must
    // not keep "ry" from the lower staff, where the second verse divides it in the same way.
    EXPECT_EQ(ListWords(Build(), 0), "Praise _ him | ");
    EXPECT_EQ(ListWords(Build(), 0, 1), "Glo ry be | ");
}

/// The staff has its own words, though not for this voice.
TEST_F(ScoreStructure, ACueInTheStaffOfASingerTakesNoWordsOfTheNextOne)
{
    AddSource("Kyrie", 6,
              {{"Tenor", "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60"},
               {"Bass", "1:48 | 1:48 | 1:48 | 1:48 | 1:48 | 1:r & 1:55"}});
    // The bass has words of his own in five bars. In the sixth his voice rests, and a second voice
    // enters that has none.
    for (int bar = 0; bar < 6; ++bar) {
        Sing(0, bar, {"la"});
        if (bar < 5)
            Sing(1, bar, {"lei"});
    }
    Read();
    Remove(Layout::Parts, {0});
    Remove(Layout::Voices, {0});
    // What is left is the second voice, with rests in five bars and one note. That note stands
    // below a word of the tenor, but a staff that has its own words doesn't borrow any, even where
    // they are missing.
    EXPECT_EQ(ListWords(Build(), 0), "_ | _ | _ | _ | _ | _ | ");
}

TEST_F(ScoreStructure, ASecondSingerHasNoWordsOverHisRests)
{
    CSystemManager& source = AddSource("Song", 1, {{"Voice", "4:72 4:74 4:76 4:77 & 4:r 4:67 4:69 4:r"}});
    // Hidden rests don't show in the score, and they must be treated as rests all the same when
    // the words are handed out.
    for (CVerticalEventChunk* event : source.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents()) {
        if (event->GetVoiceChunk(1)->tag == tags::Rest) // It pauses where both sing the same.
            event->GetVoiceChunk(1)->HideWithUndo(sources[0]->GetTransaction(), true);
    }
    Sing(0, 0, {"one", "two", "three", "four"});
    Read();
    Remove(Layout::Voices, {0});
    // The words stand at four events, and the lower voice sounds at the second and third alone.
    // The words on the first and fourth beat are left to the other singer.
    EXPECT_EQ(ListWords(Build(), 0), "_ two three _ | ");
}

/// Neither verse of the melody leaves out the notes on which the other one holds a syllable.
TEST_F(ScoreStructure, AnAltoWithWordsOfHerOwnHasNoVerseOfTheMelody)
{
    const std::string bar = "4:72 4:74 4:76 4:77 & 2:60 2:62";
    // Her own text is tried as a full line and as a single syllable on which she hums. Both lie in
    // the third verse. The empty word in between belongs to a quarter of the melody at which she
    // has no new note.
    for (const auto& own : {std::vector{"sleep", "", "now"}, {"mm"}}) {
        sources.clear();
        map = {};
        AddSource("Song", 3, {{"Women", (bar + " | " + bar + " | " + bar).c_str()}});
        for (int each = 0; each < 3; ++each) {
            Sing(0, each, {"Glo", "", "ri", "a"});
            Sing(0, each, {"one", "two", "three", "four"}, 1);
            Sing(0, each, own, 2);
        }
        Read();
        const Layout both = layout;
        Remove(Layout::Voices, {0});
        const CSystemManager& alto = Build();
        // Her two half notes begin together with the first and third quarter, so the words there
        // would fit. Since the third verse is her own, the others must stay away.
        for (const int verse : {0, 1})
            EXPECT_EQ(ListWords(alto, 0, verse), "_ _ | _ _ | _ _ | ") << own.front() << verse;
        EXPECT_THAT(ListWords(alto, 0, 2), testing::StartsWith(own.front()));
        layout = both;
        Remove(Layout::Voices, {1});
        // Conversely the melody keeps its two verses and doesn't take over what only the lower
        // voice sings.
        const CSystemManager& melody = Build();
        EXPECT_THAT(ListWords(melody, 0, 1), testing::StartsWith("one two three four | one"));
        EXPECT_THAT(ListWords(melody, 0, 2), testing::StartsWith("_ _ _ _ | _")) << own.front();
    }
}

/// All its notes begin together with one of the melody.
TEST_F(ScoreStructure, TheWordsOfADroneAreNotSungToTheMelody)
{
    const std::string bar = "4:72 4:74 4:76 4:77 & 1:60";
    AddSource("Song", 3, {{"Voices", (bar + " | " + bar + " | " + bar).c_str()}});
    for (int each = 0; each < 3; ++each) {
        // The melody's words fill each event, and the drone's only word shares the first of them,
        // so the place alone doesn't tell to whom it belongs.
        Sing(0, each, {"one", "two", "three", "four"});
        Sing(0, each, {"bim"}, 1);
    }
    Read();
    const Layout both = layout;
    Remove(Layout::Voices, {1});
    const CSystemManager& melody = Build();
    EXPECT_EQ(ListWords(melody, 0), "one two three four | one two three four | one two three four | ");
    EXPECT_EQ(ListWords(melody, 0, 1), "_ _ _ _ | _ _ _ _ | _ _ _ _ | ");
    layout = both;
    Remove(Layout::Voices, {0});
    const CSystemManager& drone = Build();
    EXPECT_EQ(ListWords(drone, 0), "_ | _ | _ | ");
    // The drone keeps its word in the second verse, where it stood. It does not move up into the
    // first, although that is empty now.
    EXPECT_EQ(ListWords(drone, 0, 1), "bim | bim | bim | ");
}

TEST_F(ScoreStructure, AnAltoWithWordsOfHerOwnHasNoneOfTheMelody)
{
    // Each case has two bars. The lower line is written as the second verse, and wordsOfMelody is
    // what the lower voice shows in the first verse once it is alone. It borrows per bar in the
    // second case, nothing in the first and third, and both verses fit in the last.
    const struct
    {
        const char* music;
        std::vector<std::vector<const char*>> melody, lower;
        const char* wordsOfMelody;
    } cases[] = {
        {"4:72 4:74 4:76 4:77 & 2:60 2:62 | 4:72 4:74 2:76 & 2:60 2:62",
         {{"one", "two", "three", "four"}, {"five", "six", "seven"}},
         {{"Ah", "", "oh"}, {"Ah", "", "oh"}},
         "_ _ | _ _ | "},
        {"4:72 4:74 4:76 4:77 & 4:60 4:62 4:64 4:65 | 4:72 4:74 4:76 4:77 & 2:60 2:62",
         {{"one", "two", "three", "four"}, {"five", "six", "seven", "eight"}},
         {{}, {"Ah", "", "oh"}},
         "one two three four | _ _ | "},
        {"4:72 4:74 4:76 4:77 & 4:60 4:62 4:64 4:65 | 4:72 4:74 4:76 4:77 & 4:60 4:62 4:64 4:65", // She only hums.
         {{"one", "two", "three", "four"}, {"five", "six", "seven", "eight"}},
         {{"Mm"}, {"Mm"}},
         "_ _ _ _ | _ _ _ _ | "},
        {"4:72 4:74 4:76 4:77 & 2:60 4:62 4:64 | 4:72 4:74 2:76 & 4:60 4:62 2:64", // a second verse of the song
         {{"one", "two", "three", "four"}, {"five", "six", "seven"}},
         {{"Eins", "zwei", "drei", "vier"}, {"fünf", "sechs", "sieben"}},
         "one three four | five six seven | "},
    };
    for (const auto& one : cases) {
        sources.clear();
        map = {};
        AddSource("Song", 2, {{"Women", one.music}});
        for (int bar = 0; bar < 2; ++bar) {
            Sing(0, bar, one.melody[size_t(bar)]);
            Sing(0, bar, one.lower[size_t(bar)], 1);
        }
        Read();
        Remove(Layout::Voices, {0});
        // In the last case the lower voice begins with a half note, so the word on the second beat
        // is skipped: "one three four". There the second line fits the melody note for note and is
        // a verse for both, so it doesn't count as a text of her own.
        EXPECT_EQ(ListWords(Build(), 0), one.wordsOfMelody) << one.music;
    }
}

TEST_F(ScoreStructure, TheLowVoicesOfAHymnUnderABraceHaveItsWordsAndALeftHandHasNone)
{
    using bracketing::Brace;
    constexpr const char* Hymn = "4:48 4:50 4:52 4:53 | 4:48 8:50 8:52 4:52 4:53 | 1:48";
    constexpr const char* Accompaniment = "2:48 2:52 | 8:48 8:52 8:48 8:52 8:48 8:52 8:48 8:52 | 1:48";
    // The two lower staves look alike in their layout, since both are braced with the upper one.
    // They differ in whether they move with the melody.
    for (const char* low : {Hymn, Accompaniment}) {
        sources.clear();
        map = {};
        CSystemManager& source =
            AddSource("Song", 3, {{"High", "4:72 4:74 4:76 4:77 | 4:72 4:74 4:76 4:77 | 1:72"}, {"Low", low}});
        source.GetStaff(0)->SetBracketing(Brace.member | Brace.starts);
        source.GetStaff(1)->SetBracketing(Brace.member | Brace.ends);
        const auto countWords = [](const CStaff& staff) {
            int count = 0;
            for (const CMeasure* measure : staff.GetMeasures()) {
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    count += event->CountLyricLines();
            }
            return count;
        };
        for (const CMeasure* measure : source.GetStaff(0)->GetMeasures()) {
            for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
                event->SetLyricTextWithUndo(sources[0]->GetTransaction(), 0, "la ", LyricSyllable::EndOfWord);
        }
        Read();
        // With the upper staff present, the words are printed there and not again below.
        EXPECT_EQ(countWords(*Build().GetStaff(1)), 0);
        Remove(Layout::Parts, {0});
        // The hymn has 4 + 4 + 1 = 9 notes that meet a word. The eighth in the middle of its
        // second bar falls between two beats of the melody and gets none. The comparison is one of
        // pointers, which works because low was copied from Hymn.
        EXPECT_EQ(countWords(*Build().GetStaff(0)), low == Hymn ? 9 : 0);
    }
}

TEST_F(ScoreStructure, EitherHandOfAPianoAloneShowsTheDynamicsOfBoth)
{
    using bracketing::Brace;
    CSystemManager& piano = AddSource("Sonata", 1, {{"Piano", "1:72"}, {"Piano", "1:48"}});
    piano.GetStaff(0)->SetBracketing(Brace.member | Brace.starts);
    piano.GetStaff(1)->SetBracketing(Brace.member | Brace.ends);
    CEditTransaction& edit = sources[0]->GetTransaction();
    CDynaSymbolChunk& shared = InsertDynamic(edit, *piano.GetStaff(0)->GetMeasure(0), CDynaSymbolChunk::P, 4000);
    shared.SetPitch(HeightAt(-6)); // between the staves
    // The dynamic stands between the staves and holds for both, so the lower one receives a
    // partner of its own.
    ShareDynamicWithPartner(edit, shared);
    ASSERT_NE(piano.GetStaff(1)->GetMeasure(0)->FindChunkByTag(tags::Dynamic), nullptr);
    CTextChunk& words = *CTextChunk::Insert(edit, *piano.GetStaff(1)->GetMeasure(0), 4000);
    words.SetTextDataWithUndo(edit, TextData("legato", 0));
    words.SetPitch(HeightAt(-6)); // where nothing was to be seen
    Read();
    const Layout both = layout;
    // The number names the hand that is removed. Without the lower staff the upper one shows the
    // mark and no text. Without the upper staff the mark and "legato" both belong to the one that
    // is left.
    for (const int other : {1, 0}) {
        layout = both;
        Remove(Layout::Parts, {other});
        const CMeasure& measure = *Build().GetStaff(0)->GetMeasure(0);
        CMeasureChunk* mark = measure.FindChunkByTag(tags::Dynamic);
        ASSERT_TRUE(mark != nullptr && !mark->IsHidden()) << other;
        // The mark was placed in the gap above this staff. It has to come down to the text: the
        // upper edge of the text may not lie below the lower edge of the mark.
        if (CMeasureChunk* legato = measure.FindChunkByTag(tags::Text))
            EXPECT_LT(StaffSign::Find(*legato)->GetExtent().top, StaffSign::Find(*mark)->GetExtent().bottom);
        else
            EXPECT_EQ(other, 1);
    }
}

TEST_F(ScoreStructure, APlayerWhoRestsInTheUpbeatWaitsNoLonger)
{
    for (const bool isEmpty : {false, true}) {
        sources.clear();
        map = {};
        CSystemManager& duo = AddSource("Duo", 2, {{"Violin", "4:76 | 1:74"}, {"Cello", "1:r | 1:48"}});
        CEditTransaction& edit = sources[0]->GetTransaction();
        // The first bar has to be free from the metre, or it could not be as short as the one
        // quarter of the violin.
        duo.GetFirstSystem()->SetParamWithUndo(edit, CSystem::FollowMetre, false);
        if (isEmpty)
            duo.GetStaff(1)->GetMeasure(0)->DeleteMusicWithUndo(edit);
        Read();
        EXPECT_EQ(ListShortScore(Build(), 1), isEmpty ? " | 1:48" : "1:r | 1:48"); // The violin has the upbeat.
        Remove(Layout::Parts, {0});
        const CSystemManager& part = Build();
        // A whole rest says little about the length of an upbeat. Beside the violin it does no
        // harm, but alone the player has to see that he waits for one quarter. This also holds
        // where the bar was left empty.
        EXPECT_EQ(ListShortScore(part, 0), "4:r | 1:48");
        const CMeasure& upbeat = *part.GetStaff(0)->GetMeasure(0);
        EXPECT_GT(upbeat.CollectVerticalEvents().front()->GetPosition(), MeasureWidth / 4) << "clear of the metre";
    }
}

TEST_F(ScoreStructure, APlayerHasTheRestsOfLinesWithoutHisStaff)
{
    CSystemManager& trio = AddSource(
        "Trio", 3, {{"Violin", "1:76 | 1:74 | 1:72"}, {"Viola", "1:60 | 1:r | 1:r"}, {"Cello", "1:48 | 1:r | 1:50"}});
    // The viola is hidden in bars 1 and 2 and the cello in bar 1, as where a line of the score
    // leaves out staves that pause.
    for (const auto& [staff, bar] : {std::pair(1, 1), {2, 1}, {1, 2}})
        trio.GetStaff(staff)->GetMeasure(bar)->ClearAndHideWithUndo(sources[0]->GetTransaction());
    Read();
    EXPECT_EQ(ListShortScore(Build(), 1), "1:60 |  | ");
    Remove(Layout::Parts, {0});
    // Without the violin nobody is left in bar 1, so both staves get their rests there. In bar 2
    // the cello plays and the viola can stay hidden.
    EXPECT_EQ(ListShortScore(Build(), 0), "1:60 | 1:r | ");
    EXPECT_EQ(ListShortScore(Build(), 1), "1:48 | 1:r | 1:50");
    Remove(Layout::Parts, {1});
    // Once the cello is gone too, the viola is alone and has to show its rest in bar 2 as well.
    EXPECT_EQ(ListShortScore(Build(), 0), "1:60 | 1:r | 1:r");
}

TEST_F(ScoreStructure, APlayerHasRestsWhereTheScoreLeavesHisBarsBlank)
{
    CSystemManager& duo = AddSource("Duo", 3, {{"Violin", "1:76 | 1:74 | 1:72"}, {"Cello", "1:48 | 1:r | 1:r"}});
    // Here the bars stay visible and merely have nothing in them.
    for (const int bar : {1, 2})
        duo.GetStaff(1)->GetMeasure(bar)->DeleteMusicWithUndo(sources[0]->GetTransaction());
    duo.GetStaff(0)->GetMeasure(2)->DeleteMusicWithUndo(sources[0]->GetTransaction()); // blank for everybody
    Read();
    EXPECT_EQ(ListShortScore(Build(), 1), "1:48 |  | ");
    Remove(Layout::Parts, {0});
    // Bar 1 gets a rest, for the violin played there while the cello waited. Bar 2 was blank in
    // both staves, so it is blank on purpose and stays so.
    EXPECT_EQ(ListShortScore(Build(), 0), "1:48 | 1:r | ");
}

TEST_F(ScoreStructure, ASlurThatLeadsToAVoiceLeftBehindGoes)
{
    CSystemManager& source = AddSource("I", 1, {{"Harp", "4:76 4:r 2:79 & 4:r 4:62 2:64"}});
    CMeasure& measure = *source.GetStaff(0)->GetMeasure(0);
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    // The slur starts at the upper note 76 and ends at the lower 62, since the upper voice rests
    // on the second beat.
    CreateSlur(sources[0]->GetTransaction(), {&measure, events[0]->GetPosition() - 1},
               {&measure, events[1]->GetPosition() + 1})
        .PlaceSlur(sources[0]->GetTransaction(), false);
    sources[0]->GetScore().RelayoutParts();
    Read();
    Remove(Layout::Voices, {1});
    // Without the lower voice the slur has no note at its end. It must go altogether rather than
    // reach over the rest to the next note that is left.
    EXPECT_TRUE(Build().GetStaff(0)->GetSpanners().empty());
}

TEST_F(ScoreStructure, SlursOfAPartPassUnderTheirNotesWhereverItsLinesEnd)
{
    constexpr int BarCount = 36, BarsOfSlur = 3, Low = 48;
    std::string melody, others;
    for (int bar = 0; bar < BarCount; ++bar) {
        // Every slur spans three bars, of which the middle one has very low notes and the others
        // high ones. Above the staff its way would be easy; below, it has to dip under the notes
        // in the middle.
        const std::string key = std::to_string(bar % BarsOfSlur == 1 ? Low : 76);
        const std::string separator = bar == 0 ? "" : " | ";
        // The piano's sixteenths make the bars of the score wide, so that few fit into a line.
        // Without the piano more of them do.
        melody += separator + "2:" + key + " 2:" + key;
        others += separator + "16:60";
        for (int i = 1; i < 16; ++i)
            others += " 16:60";
    }
    CSystemManager& source = AddSource("I", BarCount, {{"Flute", melody.c_str()}, {"Piano", others.c_str()}});
    CEditTransaction& edit = sources[0]->GetTransaction();
    for (int bar = 0; bar < BarCount; bar += BarsOfSlur) {
        CMeasure &first = *source.GetStaff(0)->GetMeasure(bar), &last = *source.GetStaff(0)->GetMeasure(bar + 2);
        CreateSlur(edit, {&first, first.CollectVerticalEvents().front()->GetPosition() - 1},
                   {&last, last.CollectVerticalEvents().back()->GetPosition() + 1});
    }
    LayOutNewMusic(edit, source.GetPart());
    sources[0]->GetScore().RelayoutParts();
    const size_t lineCount = source.GetPart().CollectLines().size();
    Read();
    Remove(Layout::Parts, {1});
    const CSystemManager& part = Build();
    // The part must be broken into lines in another way than the score, otherwise the test would
    // say nothing about slurs that are cut at new places.
    ASSERT_LT(part.GetPart().CollectLines().size(), lineCount);
    for (const CMeasure* measure : part.GetStaff(0)->GetMeasures()) {
        const std::vector<CVerticalEventChunk*> notes = measure->CollectVerticalEvents();
        if (notes.front()->CollectNotes().front()->GetMidiKey() != Low)
            continue;
        // Heights grow upwards here. Only points between the first and the last note of the bar
        // count, and there the slur has to stay below the lowest note.
        ForEachPointOfSlurs(*measure, [&](int32_t x, int32_t height) {
            EXPECT_TRUE(x < notes.front()->GetLinearX() || x > notes.back()->GetLinearX() ||
                        height < notes.front()->CollectVoices().front()->GetBottomNotePosition() * HeightOfStep)
                << measure->GetIndex();
        });
    }
}

TEST_F(ScoreStructure, NotesOfTwoScoresStandUnderEachOtherOnceTheyAreJoined)
{
    const char* music = "1:72 1:74 1:76 1:77 | 1:72 1:74 1:76 1:77 | 1:72 1:74 1:76 1:77";
    // The power moves the notes of each score in its own way. One that stood at half the bar comes
    // to 0.57 of it with the exponent 0.8, and to 0.35 with 1.5.
    for (const double exponent : {0.8, 1.5}) { // as in print, each in its own way
        const CSystemManager& source = AddSource("I", 3, {{exponent < 1 ? "Flute" : "Oboe", music}});
        CTextChunk& title =
            *CTextChunk::Insert(sources.back()->GetTransaction(), *source.GetStaff(0)->GetMeasure(0), 0);
        title.SetTextData(TextData("Title", 0));
        title.SetPitch(HeightAt(40));
        for (const CMeasure* measure : source.GetStaff(0)->GetMeasures()) {
            for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
                event->SetPosition(
                    int32_t(std::pow(double(event->GetPosition()) / MeasureWidth, exponent) * MeasureWidth));
        }
    }
    Read();
    Select(Layout::Parts, {1});
    // The second player is put under the first score part as another staff, and the document he
    // came from goes away empty.
    layout.ConnectSelection(Layout::Parts, layout.GetBoxes(Layout::ScoreParts)[0].id);
    Remove(Layout::Documents, {1});
    const CSystemManager& bars = Build();
    ASSERT_EQ(bars.GetStaffCount(), 2);
    for (const auto& bar : bars.GetSystems()) {
        const auto upper = bar->GetMeasure(0)->CollectVerticalEvents(),
                   lower = bar->GetMeasure(1)->CollectVerticalEvents();
        ASSERT_EQ(upper.size(), lower.size());
        // Notes that begin together have to share one horizontal place, up to small roundings,
        // though their sources were 0.2 of a bar apart.
        for (size_t note = 0; note < upper.size(); ++note)
            EXPECT_NEAR(upper[note]->GetLinearX(), lower[note]->GetLinearX(), 20) << bar->GetIndex();
    }
    // Both scores had a title over their staff. That of the upper staff is kept, while the other
    // would end up in the middle of the system.
    EXPECT_NE(bars.GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::Text), nullptr);
    EXPECT_EQ(bars.GetStaff(1)->GetMeasure(0)->FindChunkByTag(tags::Text), nullptr) << "between the staves";
}

TEST_F(ScoreStructure, WhatStandsBesideTheTitleStaysThereInAPart)
{
    CSystemManager& source = AddSource("I", 1, {{"Flute", "1:72"}, {"Oboe", "1:64"}});
    CEditTransaction& edit = sources[0]->GetTransaction();
    CPart& part = source.GetPart();
    part.showTitle = part.showComposer = true;
    // Both offsets differ from what a new document has, so they have to be copied for the heading
    // to keep its distance.
    part.titleOffset = -700;                                     // as with a subtitle
    source.GetFirstSystem()->SetParam(CSystem::TopOffset, 4400); // as after a cut
    part.Relayout();
    const StaffLine& staffLine = *part.CollectLines().front()->FirstStaff();
    CTextChunk& text = *CTextChunk::Insert(edit, staffLine.FirstMeasure(), 1);
    text.SetTextDataWithUndo(edit, TextData("Arranger", 0));
    // This is the distance from the top margin down to the staff. A staff space has two steps and
    // the top line lies 8 steps above the bottom one, so with ten spaces in between the text goes
    // to step 8 + 20 = 28, level with the margin.
    const int32_t aboveStaff =
        staffLine.GetSystemLine().GetStaffLineY(staffLine) - part.FirstPage()->GetFormat().topMargin;
    text.SetPitchWithUndo(edit, HeightAt(8 + 2 * aboveStaff / staffLine.GetStaffSpace()));
    part.Relayout();
    const std::vector<PlacedText> before = FindHead(*part.FirstPage());
    ASSERT_EQ(before.size(), 1u);

    // The text hangs on the staff that stays. Its height counts from that staff, so any change in
    // the room above would carry it away from the title.
    Read();
    Remove(Layout::Parts, {1});
    const CPart& flute = Build().GetPart();
    EXPECT_EQ(flute.titleOffset, part.titleOffset);
    const std::vector<PlacedText> after = FindHead(*flute.FirstPage());
    ASSERT_EQ(after.size(), 1u);
    constexpr int32_t Tolerance = 100;
    EXPECT_NEAR(after[0].box.left, before[0].box.left, Tolerance);
    EXPECT_NEAR(after[0].box.top, before[0].box.top, Tolerance);
}

TEST_F(ScoreStructure, ASongKeepsItsTitleWhereTheSingerWaitsForThePiano)
{
    CSystemManager& song = AddSource("Song", 2, {{"Voice", "1:r | 1:72"}, {"Piano", "1:64 | 1:64"}});
    CEditTransaction& edit = sources[0]->GetTransaction();
    song.GetPart().Relayout();
    // Bars of three quarters of the page width can't share a line. The first line therefore holds
    // one bar, in which the singer is hidden, and the title can hang only on the piano's staff.
    for (const auto& bar : song.GetSystems())
        bar->ResizeWithUndo(edit, song.GetPart().FirstPage()->GetContentWidth() * 3 / 4);
    song.GetStaff(0)->GetMeasure(0)->ClearAndHideWithUndo(edit);
    CTextChunk& title = *CTextChunk::Insert(edit, *song.GetStaff(1)->GetMeasure(0), 1000);
    title.SetTextDataWithUndo(edit, TextData("Evening", CETextStyleMgr::TitleStyle));
    title.SetPitchWithUndo(edit, HeightAt(30));
    song.GetPart().Relayout();
    ASSERT_EQ(FindHead(*song.GetPart().FirstPage()).size(), 1u);
    Read();
    const auto listHead = [&] {
        std::vector<std::string> words;
        for (const PlacedText& text : FindHead(*Build().GetPart().FirstPage()))
            words.push_back(text.text->GetTextData().OnOneLine().ToStdString());
        return words;
    };
    EXPECT_THAT(listHead(), ElementsAre("Evening"));
    Remove(Layout::Parts, {1});
    // The staff that carried the title is removed. The title has to pass to the singer, whose
    // first bar was hidden in the score.
    EXPECT_THAT(listHead(), ElementsAre("Evening")) << "for the singer alone";
}

TEST_F(ScoreStructure, APieceThatIsMovedBehindAnotherKeepsItsTitle)
{
    for (const char* title : {"Air", "Bourree"}) {
        CSystemManager& source = AddSource(title, 1, {{"Flute", "1:72"}});
        sources.back()->GetScore().title = title;
        source.GetPart().showTitle = true;
    }
    Read();
    JoinAll();
    // The pieces are turned round in the record itself, behind the back of the layout, so the
    // builder alone has to find out which one comes first.
    std::vector<CScrStrucDoc> records = map.BuildStructure(layout);
    std::vector<CScrStrucPart::Segment>& pieces = records.at(0).scoreParts.at(0).parts.at(0).segments;
    std::reverse(pieces.begin(), pieces.end());
    CScoreDocument document;
    ASSERT_EQ(CScoreStructure4().FillNewDocument(document, records[0]), CScoreStructure4::Result::Built);
    std::string titles;
    for (const CMeasure* measure :
         document.GetScore().GetParts().front()->GetSystemManager().GetStaff(0)->GetMeasures())
        for (const auto& chunk : measure->GetChunks())
            if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                titles += QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + " ";
    // The first page prints the title of the score, so the piece that now begins needs no text.
    // The one that has moved behind it gets its title as a text in the music.
    EXPECT_EQ(document.GetScore().title, "Bourree");
    EXPECT_EQ(titles, "Air ");
}

TEST_F(ScoreStructure, APianoPieceBehindOneForASingleStaffKeepsItsBrace)
{
    using bracketing::Brace;
    // The single staff of the first piece pairs with the upper one of the second. It has no brace
    // of its own, so the joined staves must learn theirs from the later piece.
    AddSource("I", 1, {{"Piano", "1:76"}});
    const CSystemManager& piano = AddSource("II", 1, {{"Piano", "1:72"}, {" ", "1:48"}});
    piano.GetStaff(0)->SetBracketing(Brace.member | Brace.starts);
    piano.GetStaff(1)->SetBracketing(Brace.member | Brace.ends);
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    ASSERT_EQ(bars.GetNormalStaffCount(), 2);
    EXPECT_EQ(bars.GetStaff(0)->GetBracketing() & (Brace.member | Brace.starts), Brace.member | Brace.starts);
}

TEST_F(ScoreStructure, TheTitleOfALaterPieceStandsInTheMiddleAndItsComposerAtTheRight)
{
    for (const char* title : {"Air", "Bourree"}) {
        CSystemManager& source = AddSource(title, 4, {{"Flute", "1:72 | 1:72 | 1:72 | 1:72"}});
        CScore& score = sources.back()->GetScore();
        score.title = title;
        score.composer = title == CString("Air") ? "Anna" : "Bert";
        source.GetPart().showTitle = source.GetPart().showComposer = true;
    }
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    // The second piece opens a new line, and its heading consists of texts in the first bar there.
    const SystemLine& line = *bars.GetPart().CollectLines().at(1);
    const int32_t middle = line.GetBarAreaWidth() / 2;
    std::map<CString, int32_t> starts;
    for (const auto& chunk : line.FirstBar().GetMeasure(0)->GetChunks()) {
        if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
            starts[QString::fromStdU32String(text->GetTextData().lines.front())] = text->GetLinearX();
    }
    // A text in the middle begins left of the centre, but not further out than a quarter of the
    // line. The composer begins in the last quarter.
    EXPECT_GT(starts["Bourree"], middle / 2);
    EXPECT_LT(starts["Bourree"], middle);
    EXPECT_GT(starts["Bert"], middle * 3 / 2);

    // Without the first piece the page is that of the second one.
    CScoreDocument& book = *built[0].document;
    const auto listHeadings = [&] {
        std::string headings = (book.GetScore().title + ", " + book.GetScore().composer).ToStdString();
        // Texts in the first bar are listed as well. They would be a heading that is printed
        // twice, once by the page and once by the music.
        for (const auto& chunk : bars.GetFirstSystem()->GetMeasure(0)->GetChunks())
            headings += chunk->tag == tags::Text ? ", a text" : "";
        return headings;
    };
    ASSERT_EQ(listHeadings(), "Air, Anna");
    for (int bar = 0; bar < 4; ++bar)
        bars.GetSystem(bar)->GetMeasure(0)->SelectMeasure();
    {
        // The step is closed at the end of this block, so that the undo below takes back the
        // deletion together with the change of title and composer.
        const EditLevel step(book.GetTransaction(), undo::Properties);
        bars.GetPart().DeleteSelection(book.GetTransaction());
    }
    EXPECT_EQ(listHeadings(), "Bourree, Bert");
    book.GetHistory().Undo();
    EXPECT_EQ(listHeadings(), "Air, Anna");

    // Behind the second one it has its title over its first bar.
    const EditLevel step(book.GetTransaction(), undo::Properties);
    // Does what cutting and pasting bars does in the program. The target is counted in the book
    // without the piece.
    const auto movePiece = [&](int from, int to) {
        for (int bar = from; bar < from + 4; ++bar)
            bars.GetSystem(bar)->GetMeasure(0)->SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(bars.GetPart(), true, true);
        bars.GetPart().DeleteSelection(book.GetTransaction());
        clipboard.SetShowPasteDialog(false);
        clipboard.SetRespacing(true);
        clipboard.options.insertBars = true;
        clipboard.PasteBars(bars.GetPart(), to, book.GetTransaction(), false, {});
    };
    // The first piece goes behind the second. The heading of the page changes at once, and the old
    // one has to turn into texts over bar 4.
    movePiece(0, 4);
    EXPECT_EQ(listHeadings(), "Bourree, Bert");
    const SystemLine& lastLine = *bars.GetPart().FindSystemLineOfBar(*bars.GetSystem(4));
    ASSERT_EQ(&lastLine.FirstBar(), bars.GetSystem(4));
    starts.clear();
    for (const auto& chunk : lastLine.FirstBar().GetMeasure(0)->GetChunks()) {
        if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
            starts[QString::fromStdU32String(text->GetTextData().lines.front())] = text->GetLinearX();
    }
    EXPECT_GT(starts["Air"], middle / 2);
    EXPECT_LT(starts["Air"], middle);
    EXPECT_GT(starts["Anna"], middle * 3 / 2);
    // The heading needs room above the staff, which the first bar of a book doesn't have, since
    // the page provides it there.
    EXPECT_GT(lastLine.FirstStaff()->GetSpaceAbove(), 10 * lastLine.FirstStaff()->GetStaffSpace());

    // On the way back the title returns to the page, and the other piece must have its text and
    // its new line again.
    movePiece(4, 0); // and back
    EXPECT_EQ(listHeadings(), "Air, Anna");
    EXPECT_NE(bars.GetSystem(4)->GetMeasure(0)->FindChunkByTag(tags::Text), nullptr);
    EXPECT_TRUE(bars.GetSystem(4)->OpensLine());
}

/// The letters of titles don't shrink with the staves.
TEST_F(ScoreStructure, ALongTitleOfALaterPieceStandsClearOfItsComposer)
{
    // Small staves make small distances, while the letters keep their size, so a heading that is
    // arranged in staff spaces alone would collide here.
    for (int i = 0; i < 2; ++i) {
        CSystemManager& source = AddSource("Song", 4, {{"Flute", "1:72 | 1:72 | 1:72 | 1:72"}});
        sources.back()->GetScore().title = i == 0 ? "Air" : "The Heavens Are Telling the Glory of God the Lord";
        sources.back()->GetScore().composer = "Ludwig van Beethoven";
        source.GetPart().showTitle = source.GetPart().showComposer = true;
        for (CMeasure* measure : source.GetStaff(0)->GetMeasures())
            measure->SetParam(CMeasure::LineSpacing, 400);
    }
    Read();
    JoinAll();
    const SystemLine& line = *Build().GetPart().CollectLines().at(1);
    const std::vector<PlacedText> texts =
        FindPlacedTexts(FindStaffOfHead(line), [](const PlacedText&, const StaffLine&) { return true; });
    ASSERT_EQ(texts.size(), 2U);
    // The upper of the two boxes is taken for the title. Both names refer to boxes inside texts,
    // which has to outlive them.
    const auto& [title, composer] =
        std::minmax(texts[0].box, texts[1].box, [](const CRect& a, const CRect& b) { return a.top < b.top; });
    // The test is worth something only if the two overlap from left to right. Then the title has
    // to end above the composer, apart from a rounding of a few units.
    ASSERT_GT(title.right, composer.left);
    constexpr int32_t Rounding = 5;
    EXPECT_LE(title.bottom, composer.top + Rounding);
}

TEST_F(ScoreStructure, ACopyOfAWholeScoreKeepsTheDistancesOfItsLines)
{
    CSystemManager& bars = AddSource("Card", 2, {{"Violin", "1:96 | 1:96"}}); // very high
    CMeasure& first = *bars.GetStaff(0)->GetMeasure(0);
    // The notes lie far above the staff and would ask for much room. A single space over the staff
    // is less than they need, and since nothing was left out of the score this choice must be
    // kept.
    const int32_t little = first.GetParam(CMeasure::LineSpacing);
    first.SetParam(CMeasure::SpaceAbove, little);
    bars.GetPart().Relayout();
    Read();
    EXPECT_EQ(Build().GetStaff(0)->GetMeasure(0)->GetParam(CMeasure::SpaceAbove), little);
}

TEST_F(ScoreStructure, ATitleThatIsSlightlyWiderThanItsCardStaysInOneLineInABook)
{
    AddTunes();
    CScore& second = sources[1]->GetScore();
    second.title = "13. Dezember: Ihr Kinderlein, kommet";
    const TextData title(second.title, CETextStyleMgr::TitleStyle);
    // The width is measured with the style of the score itself, and the paper is then cut to a
    // share of it. The test thus doesn't depend on the font that is installed.
    const int32_t width = CTextDataDrawer(title, second.textStyles, CTextDataDrawer::InLayoutUnits).GetMaxLineWidth();
    const auto countLines = [&](int percent) {
        map = {};
        for (const auto& source : sources) {
            DocumentPageSetup& setup = source->GetScore().GetParts().front()->pageSetup;
            setup.mode = DocumentPageSetup::LooseLeaf;
            // The margins are added on top, so that the percentage applies to what can be printed
            // on.
            for (PageFormat& format : setup.templates)
                format.width = width * percent / 100 + format.leftMargin + format.rightMargin;
            source->GetScore().GetParts().front()->Relayout();
        }
        Read();
        JoinAll();
        const CSystemManager& book = Build();
        const SystemLine& line = *book.GetPart().FindSystemLineOfBar(*book.GetSystem(LengthOfTune));
        return FindPlacedTexts(FindStaffOfHead(line), IsAnyText).front().text->GetTextData().lines.size();
    };
    // At 95 percent the title is a little wider than its card and stays in one line in the book.
    // At 60 percent it is far too wide, and the two lines it had there are kept.
    EXPECT_EQ(countLines(95), 1U);
    EXPECT_EQ(countLines(60), 2U);
}

TEST_F(ScoreStructure, WordsAboveTheTitleOfABookTakeNoRoomFromItsMusic)
{
    AddTunes();
    // The book is built twice, once with and once without the additional words, and the room over
    // its first bar is compared.
    const auto findRoomAbove = [&] {
        map = {};
        Read();
        JoinAll();
        return Build().GetStaff(0)->GetMeasure(0)->GetParam(CMeasure::SpaceAbove);
    };
    const int32_t before = findRoomAbove();
    CPart& first = *sources.front()->GetScore().GetParts().front();
    first.Relayout();
    const StaffLine& staff = *first.CollectLines().front()->FirstStaff();
    // The words go to a point five millimetres below the edge of the paper, which is converted to
    // steps above the staff. There they stand in the margin, clear of the music.
    const int32_t aboveStaff = staff.GetSystemLine().GetStaffLineY(staff) - 5 * UnitsPerMillimetre;
    CTextChunk& words = *CTextChunk::Insert(sources.front()->GetTransaction(), staff.FirstMeasure(), 0);
    words.SetTextData(TextData("An Evening of Dances", 2));
    words.SetPitch(HeightAt(8 + 2 * aboveStaff / staff.GetStaffSpace()));
    EXPECT_EQ(findRoomAbove(), before);
}

TEST_F(ScoreStructure, NamesAboveTheTitlesOfABookStayThereWhenItsPiecesChangePlaces)
{
    AddTunes();
    for (const auto& source : sources) {
        CScore& score = source->GetScore();
        score.composer = "Bert " + score.title;
        CPart& song = *score.GetParts().front();
        song.showComposer = true;
        song.Relayout();
        const StaffLine& staff = *song.CollectLines().front()->FirstStaff();
        // The name is placed two millimetres above the upper margin, higher than the title that
        // the page prints. It hangs on the last bar of the line.
        const int32_t aboveStaff = staff.GetSystemLine().GetStaffLineY(staff) -
                                   song.FirstPage()->GetFormat().topMargin + 2 * UnitsPerMillimetre;
        CTextChunk& name = *CTextChunk::Insert(source->GetTransaction(), *staff.GetMeasures().back(), 0);
        name.SetTextData(TextData("Anna " + score.title, 0));
        name.SetPitch(HeightAt(8 + 2 * aboveStaff / staff.GetStaffSpace()));
    }
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    CPart& part = bars.GetPart();
    const auto checkHeads = [&] {
        part.Relayout();
        for (int bar = 0; bar < bars.GetSystemCount(); bar += LengthOfTune) {
            const SystemLine& line = *part.FindSystemLineOfBar(*bars.GetSystem(bar));
            std::map<std::string, int32_t> tops;
            std::string names;
            for (const PlacedText& placed : FindPlacedTexts(FindStaffOfHead(line), IsAnyText)) {
                const std::string words = placed.text->GetTextData().OnOneLine().ToStdString();
                // The titles consist of one word, and the other texts begin with one of two names
                // of four letters. That is enough to sort the texts of a heading by kind.
                const bool isTitle = words.find(' ') == std::string::npos;
                tops[isTitle ? "title" : words.substr(0, 4)] = placed.box.top;
                names += isTitle ? "" : words + " ";
            }
            if (bar == 0) { // The page prints the others.
                // Title and composer of the first piece aren't texts, so their places are filled
                // in: the title at half its height below the margin, and the composer so low that
                // the last comparison holds. The composer is compared with the title instead.
                tops["title"] = line.GetPage().GetFormat().topMargin + ScorePage::TitleHeight / 2;
                tops["Bert"] = INT32_MAX;
                EXPECT_EQ(part.GetScore()->composer, "Bert " + part.GetScore()->title);
            }
            EXPECT_LT(tops["Anna"], tops["title"]) << names;
            EXPECT_LT(tops["title"], tops["Bert"]) << names;
        }
    };
    checkHeads();
    const EditLevel step(built[0].document->GetTransaction(), undo::Properties);
    // From the order 1 2 3, moving the first piece to the end gives 2 3 1. Moving the first behind
    // the second gives 3 2 1, and bringing the second to the front gives 2 3 1 again. Each piece
    // is at the start once or more, or comes from there.
    for (const int to : {2 * LengthOfTune, LengthOfTune, 0}) {
        MovePiece(to == 0 ? LengthOfTune : 0, to);
        SCOPED_TRACE(to);
        checkHeads();
    }
}

TEST_F(ScoreStructure, AuthorsRightAboveTheStaffAndQuestionsBelowItGoWithAPieceThatIsMovedInItsBook)
{
    AddTunes();
    CMeasure& first = *sources[1]->GetScore().GetParts().front()->GetSystemManager().GetFirstSystem()->GetMeasure(0);
    // One text stands close above the staff like the name of an author, the other 30 steps below
    // it like an exercise under the music. Both belong to the second tune.
    for (const auto& [words, steps] : {std::pair("Joseph McCarthy", 21), {"1. In which key is it?", -30}}) {
        CTextChunk& text = *CTextChunk::Insert(sources[1]->GetTransaction(), first, 0);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
    }
    Read();
    JoinAll();
    CPart& part = Build().GetPart();
    const EditLevel step(built[0].document->GetTransaction(), undo::Properties);
    int piece = LengthOfTune;
    for (const int to : {0, 2 * LengthOfTune, LengthOfTune}) {
        // exchange hands over the place where the piece was and stores the new one in a single
        // step. The piece goes from 4 to 0, to 8, and back to 4.
        MovePiece(std::exchange(piece, to), to);
        part.Relayout();
        const StaffLine& staff = *part.FindSystemLineOfBar(*part.GetSystemManager().GetSystem(piece))->FirstStaff();
        std::map<std::string, int32_t> spacesBelow; // the first line of the staff
        // The places are divided by the staff space and count downwards from the first line, so a
        // text above the staff gives a negative number.
        for (const PlacedText& placed : FindPlacedTexts(&staff, IsAnyText))
            spacesBelow[placed.text->GetTextData().OnOneLine().ToStdString()] =
                (placed.box.top - staff.GetSystemLine().GetStaffLineY(staff)) / staff.GetStaffSpace();
        SCOPED_TRACE(to);
        EXPECT_LT(spacesBelow["Joseph McCarthy"], -3);
        EXPECT_GT(spacesBelow["1. In which key is it?"], 15);
    }
}

TEST_F(ScoreStructure, ASongThatIsCopiedBehindItselfHasItsQuestionsOnce)
{
    constexpr int BarCount = 4;
    CSystemManager& bars = AddSource("Song", BarCount, {{"Voice", "1:72 | 1:72 | 1:72 | 1:72"}});
    CEditTransaction& edit = sources.front()->GetTransaction();
    CTextChunk& question = *CTextChunk::Insert(edit, *bars.GetLastSystem()->GetMeasure(0), 0);
    question.SetTextData(TextData("1. In which key is it?", 0));
    question.SetPitch(HeightAt(-30));
    CPart& part = bars.GetPart();
    part.Relayout();
    for (const auto& bar : bars.GetSystems())
        bar->GetMeasure(0)->SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(part, true, true);
    // Copying leaves out the headings here, since the same song doesn't begin anew. The text below
    // the staff must be treated in the same way and not be doubled.
    clipboard.LeaveHeadings();
    clipboard.SetShowPasteDialog(false);
    clipboard.SetRespacing(true);
    clipboard.options.insertBars = true;
    const EditLevel step(edit, undo::Properties);
    clipboard.PasteBars(part, BarCount, edit, false, {});
    std::vector<int> questions; // their bars
    for (const auto& bar : bars.GetSystems()) {
        if (bar->GetMeasure(0)->FindChunkByTag(tags::Text) != nullptr)
            questions.push_back(bar->GetIndex());
    }
    part.Relayout();
    ASSERT_EQ(questions.size(), 1U);
    // The question has to stay at the foot of the song. As the song is twice as long now, this
    // means its last line and not the place where it stood.
    EXPECT_TRUE(part.CollectLines().back()->HasBar(*bars.GetSystem(questions.front())));
}

TEST_F(ScoreStructure, APieceThatIsMovedInItsBookStaysAsLargeAndWhole)
{
    constexpr int Length = LengthOfTune;
    AddTunes();
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    CEditTransaction& edit = built[0].document->GetTransaction();
    const EditLevel step(edit, undo::Properties);
    const auto spaceOf = [&](int bar) { return bars.GetStaff(0)->GetMeasure(bar)->GetRowLineSpacing(); };
    // The first tune is made a third larger than the others, so that its size tells where it is
    // after each move.
    const int32_t usual = spaceOf(0), large = usual * 4 / 3;
    for (int bar = 0; bar < Length; ++bar)
        bars.GetStaff(0)->GetMeasure(bar)->SetParamWithUndo(edit, CMeasure::LineSpacing, large);
    bars.GetPart().Relayout();
    const struct
    {
        int from;
        int to; ///< without it
        int firstLarge;
    } moves[] = {
        {0, Length, Length}, {Length, 2 * Length, 2 * Length}, {0, 0, 2 * Length}, {2 * Length, 0, 0}, {0, 0, 0}};
    for (const auto& [from, to, firstLarge] : moves) {
        SCOPED_TRACE(std::to_string(from) + " to " + std::to_string(to));
        for (int bar = from; bar < from + Length; ++bar)
            bars.GetSystem(bar)->GetMeasure(0)->SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(bars.GetPart(), true, true);
        bars.GetPart().DeleteSelection(edit);
        clipboard.SetShowPasteDialog(false);
        clipboard.SetRespacing(true);
        clipboard.options.insertBars = true;
        clipboard.PasteBars(bars.GetPart(), to, edit, false, {});
        bars.GetPart().Relayout();
        ASSERT_EQ(bars.GetSystemCount(), 3 * Length);
        for (int bar = 0; bar < 3 * Length; ++bar) {
            // Bars within the large piece keep the larger spacing and all others the usual one,
            // within two units for rounding.
            EXPECT_NEAR(spaceOf(bar), bar >= firstLarge && bar < firstLarge + Length ? large : usual, 2) << bar;
            // Only the last bar of a piece, number 3, 7 or 11, may have a barline other than a
            // single one. A double or final bar elsewhere would mean that a piece was torn apart.
            EXPECT_TRUE(bar % Length == 3 || bars.GetSystem(bar)->GetEndBarline()->GetKind() == CBarlineChunk::Single)
                << bar;
        }
    }
}

TEST_F(ScoreStructure, ASongThatIsPastedBetweenThoseOfABookHasItsOwnTitle)
{
    constexpr int Length = LengthOfTune;
    AddTunes();
    CPart& song = *sources.back()->GetScore().GetParts().front();
    song.Relayout();
    for (CMeasure* measure : song.GetSystemManager().GetStaff(0)->GetMeasures())
        measure->SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.SetShowPasteDialog(false);
    clipboard.CopySelection(song, true, true);
    clipboard.LeaveHeadings(); // as a copy does, unlike a cut
    song.DeselectAll();
    clipboard.options.insertBars = true;
    clipboard.options.beforeBarline = false;
    const auto listTitles = [](const CPart& part) {
        std::string titles;
        for (const CMeasure* measure : part.GetSystemManager().GetStaff(0)->GetMeasures()) {
            if (const auto* text = dynamic_cast<const CTextChunk*>(measure->FindChunkByTag(tags::Text)))
                titles += std::to_string(measure->GetIndex()) + " " +
                          QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + ", ";
        }
        return titles;
    };
    // First the song is pasted behind itself. It has no title over the new bars, as they belong to
    // the same song.
    clipboard.PasteBars(song, Length, sources.back()->GetTransaction(), false, {});
    EXPECT_EQ(listTitles(song), "") << "One more chorus is no other song.";
    // The third document goes after it was copied, so the pasted song can get its title only from
    // what the clipboard holds.
    sources.pop_back();
    // The pointers give the index of the source, so the height changes by 1 in the first and by 2
    // in the second. The title styles of the two then differ from each other and from the one in
    // the clipboard.
    for (const auto& source : sources) // Each has a size of its own.
        source->GetScore().textStyles.styles[CETextStyleMgr::TitleStyle].font.height -= int(&source - &sources[0]) + 1;

    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    ASSERT_EQ(listTitles(book), "4 Bourree, ");
    clipboard.PasteBars(book, Length, built[0].document->GetTransaction(), false, {});
    // In a book of other songs the pasted bars are a new piece and need a title, and the song that
    // was at bar 4 takes its own along to bar 8.
    EXPECT_EQ(listTitles(book), "4 Courante, 8 Bourree, ");
    for (const int bar : {Length, 2 * Length}) {
        const auto* title = static_cast<const CTextChunk*>(
            book.GetSystemManager().GetStaff(0)->GetMeasure(bar)->FindChunkByTag(tags::Text));
        EXPECT_EQ(title->GetTextData().styleIndex, CETextStyleMgr::TitleStyle) << "It is larger than the others.";
    }
    EXPECT_TRUE(BeginsMovement(*book.GetSystemManager().GetSystem(2 * Length)));
}

TEST_F(ScoreStructure, APieceThatIsMovedToTheStartOfItsBookOrFromThereTakesItsAuthorAlong)
{
    AddTunes();
    for (const auto& source : sources) {
        CPart& part = *source->GetScore().GetParts().front();
        CTextChunk& author =
            *CTextChunk::Insert(source->GetTransaction(), *part.GetSystemManager().GetStaff(0)->GetMeasure(0), 0);
        // The author is a text between title and staff, which the page counts to its head. It
        // belongs to the piece but isn't the composer of the score.
        author.SetTextData(TextData("Author of " + source->GetScore().title, 0));
        author.SetPitch(HeightAt(24));
        part.Relayout();
        ASSERT_EQ(FindHead(*part.FirstPage()).size(), 1U);
    }
    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    CEditTransaction& edit = built[0].document->GetTransaction();
    const auto move = [&](int from, int to) {
        ScoreClipboard clipboard;
        clipboard.SetShowPasteDialog(false);
        clipboard.SetRespacing(true);
        for (int bar = from; bar < from + LengthOfTune; ++bar)
            book.GetSystemManager().GetStaff(0)->GetMeasure(bar)->SelectMeasure();
        // The bars are copied with their headings, and those that remain in the book are sorted
        // out before the deletion. The layout is renewed after the deletion and again after the
        // pasting, because headings depend on where the lines begin.
        clipboard.CopySelection(book, true, true);
        clipboard.LeaveHeadingsThatStay();
        book.DeleteSelection(edit);
        book.Relayout();
        clipboard.options = {true, true, false, false};
        clipboard.PasteBars(book, to, edit, false, {});
        book.Relayout();
    };
    const auto list = [&] {
        std::string texts = book.GetScore()->title.ToStdString() + ": ";
        for (const CMeasure* measure : book.GetSystemManager().GetStaff(0)->GetMeasures()) {
            // A set sorts the texts of a bar by their letters, so the result doesn't depend on the
            // order in which they were inserted.
            std::set<std::string> ofBar;
            for (const auto& chunk : measure->GetChunks())
                if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                    ofBar.insert(text->GetTextData().OnOneLine().ToStdString());
            for (const std::string& text : ofBar)
                texts += std::to_string(measure->GetIndex() / LengthOfTune) + " " + text + ", ";
        }
        return texts;
    };
    const std::string before = list();
    // The first piece has no text with its title, since the page prints it. After the move its
    // title appears as a text and that of the new first piece disappears, while the authors go
    // with their music.
    EXPECT_EQ(before, "Air: 0 Author of Air, 1 Author of Bourree, 1 Bourree, 2 Author of Courante, 2 Courante, ");
    move(0, 2 * LengthOfTune);
    EXPECT_EQ(list(), "Bourree: 0 Author of Bourree, 1 Author of Courante, 1 Courante, 2 Air, 2 Author of Air, ");
    move(2 * LengthOfTune, 0);
    EXPECT_EQ(list(), before);
}

TEST_F(ScoreStructure, BarsThatGetTheMusicOfAnotherPieceKeepTheirOwnTitle)
{
    constexpr int Length = LengthOfTune;
    AddTunes();
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    CEditTransaction& edit = built[0].document->GetTransaction();
    const EditLevel step(edit, undo::Properties);
    for (int bar = 2 * Length; bar < 3 * Length; ++bar)
        bars.GetSystem(bar)->GetMeasure(0)->SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.SetShowPasteDialog(false);
    clipboard.CopySelection(bars.GetPart(), true, true);
    bars.GetPart().DeleteSelection(edit);
    // The third tune is cut and its music then put into the existing bars of the second and of the
    // first. These bars stay where they are, so their titles have to stay as well.
    clipboard.PasteMeasures(*bars.GetStaff(0)->GetMeasure(Length), edit, true);
    clipboard.PasteBars(bars.GetPart(), 0, edit, true, {});
    int texts = 0;
    for (const CMeasure* measure : bars.GetStaff(0)->GetMeasures()) {
        const auto& signs = measure->GetChunks();
        texts +=
            int(std::count_if(signs.begin(), signs.end(), [](const auto& sign) { return sign->tag == tags::Text; }));
    }
    EXPECT_EQ(texts, 1) << "that of the second piece; the page prints the first one";
}

TEST_F(ScoreStructure, ACoverWithoutStavesIsCopiedWithItsBook)
{
    for (const char* title : {"Album", "Air"}) {
        CSystemManager& source = AddSource(title, 2, {{"Flute", "1:72 | 1:74"}});
        source.GetPart().showTitle = true;
        sources.back()->GetScore().title = title;
    }
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    CEditTransaction& edit = built.front().document->GetTransaction();
    // The first bar becomes a cover: it has a title but no visible staff. A copy that looks for
    // visible measures only could miss it, or refuse the whole selection.
    bars.GetSystem(0)->GetMeasure(0)->SetVisibleWithUndo(edit, false);
    for (const auto& bar : bars.GetSystems())
        bar->GetMeasure(0)->SelectMeasure();
    ScoreClipboard clipboard;
    clipboard.CopySelection(bars.GetPart(), true, true);
    ASSERT_TRUE(clipboard.HasData());
    EXPECT_THAT(ListShortScore(clipboard.GetPart()->GetSystemManager(), 0), testing::EndsWith("1:74 | 1:72 | 1:74"));
}

TEST_F(ScoreStructure, PlayersWithHeadingsOfTheirOwnKeepThemInAnotherOrder)
{
    CSystemManager& source = AddSource("Scales", 2, {{"Trumpet", "1:72 | 1:72"}, {"Flute", "1:70 | 1:70"}});
    // Each player has a heading over his second bar. They look like texts for the whole score but
    // say different things, so neither may go to the top staff just because it is on top.
    for (const auto& [staff, heading] : {std::pair(0, "C major"), {1, "B flat major"}}) {
        CTextChunk& text = *CTextChunk::Insert(sources[0]->GetTransaction(), *source.GetStaff(staff)->GetMeasure(1), 0);
        text.SetTextDataWithUndo(sources[0]->GetTransaction(), TextData(heading, 0));
        text.SetPitchWithUndo(sources[0]->GetTransaction(), HeightAt(12));
    }
    Read();
    Select(Layout::Parts, {1});
    // The lower player is moved up by as many rows as the upper one takes, and the layout is
    // arranged again.
    layout.MoveSelection(Layout::Parts, -layout.At(layout.GetByRows(Layout::Parts)[1]).GetSpan());
    layout.Arrange();
    std::vector<std::string> headings;
    for (const auto& staff : Build().GetStaves()) {
        const auto* text = static_cast<const CTextChunk*>(staff->GetMeasure(1)->FindChunkByTag(tags::Text));
        headings.push_back(text == nullptr ? "" : text->GetTextData().OnOneLine().ToStdString());
    }
    EXPECT_THAT(headings, ElementsAre("B flat major", "C major"));
}

TEST_F(ScoreStructure, AVoiceAloneHasItsStemsAsAnyMelody)
{
    CSystemManager& source = AddSource("I", 1, {{"Choir", "4:72 4:72 2:72 & 4:64 4:74 4:67 4:r"}});
    CEditTransaction& edit = sources[0]->GetTransaction();
    // The lower voice is written as usual beneath another: stems turned, fermatas below, and the
    // rest out of the way of the upper voice.
    for (const CVerticalEventChunk* event : source.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents()) {
        event->GetVoiceChunk(1)->SetFermataWithUndo(edit, 1);
        if (auto* lower = dynamic_cast<CStemChunk*>(event->GetVoiceChunk(1)))
            lower->FlipStem(edit);
        else if (auto* rest = dynamic_cast<CRestChunk*>(event->GetVoiceChunk(1)))
            rest->SetRestPositionWithUndo(edit, NotePositionAt(0));
    }
    CMeasure& measure = *source.GetStaff(0)->GetMeasure(0);
    // The grace note is added in the lower voice shortly before the second quarter, with a high
    // head and a turned stem.
    CVerticalEventChunk& grace =
        InsertVerticalEvent(edit, measure, measure.CollectVerticalEvents()[1]->GetPosition() - 100);
    grace.SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
    CStemChunk& small = *GetOrInsertStem(edit, grace, 1, duration::Eighth);
    InsertNote(edit, small, NotePositionAt(8));
    small.FlipStem(edit);
    Read();
    Remove(Layout::Voices, {0});

    std::vector<std::string> directions;
    for (const CVerticalEventChunk* event : Build().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents()) {
        const CDurationChunk* chunk = event->GetVoiceChunk(0);
        ASSERT_NE(chunk, nullptr);
        // Alone the voice has its fermatas above the staff again, which a negative value stands
        // for. Grace notes never had one.
        EXPECT_TRUE(event->IsGrace() || chunk->GetFermata() < 0);
        if (chunk->tag == tags::Rest)
            directions.push_back(chunk->GetTopNotePosition() == NotePositionAt(4) ? "middle" : "aside");
        else
            directions.push_back(chunk->IsStemDown() ? "down" : "up");
    }
    // The stems follow the usual rule: up for 64 and 67, down for 74 above the middle line. The
    // grace note points up although it is high, and the rest returns to the middle of the staff.
    EXPECT_THAT(directions, ElementsAre("up", "up", "down", "up", "middle"));
}

TEST_F(ScoreStructure, AScoreMadeOfPartsHasTheirCommonLettersOnlyOnTop)
{
    for (const char* player : {"Violin", "Cello"}) {
        const CSystemManager& bars = AddSource(player, 2, {{player, "1:64 | 1:65"}});
        CEditTransaction edit(*sources.back(), nullptr);
        // Both parts have the letter "A" at the same bar, and each has one more that the other
        // lacks.
        for (const char* letter : {"A", player}) {
            CTextChunk& text = *CTextChunk::Insert(edit, *bars.GetStaff(0)->GetMeasure(1), 0, tags::Rehearsal);
            text.SetTextData(TextData(letter, 0));
        }
    }
    Read();
    Select(Layout::Parts, {1});
    layout.ConnectSelection(Layout::Parts, layout.GetBoxes(Layout::ScoreParts)[0].id);
    Remove(Layout::Documents, {1});
    std::vector<std::string> letters;
    for (const auto& measure : Build().GetSystem(1)->GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag == tags::Rehearsal)
                letters.push_back(
                    QString::fromStdU32String(static_cast<const CTextChunk&>(*chunk).GetTextData().lines.front())
                        .toStdString());
        }
    }
    // In the score the common letter is wanted once for the whole system. The other two aren't
    // repetitions and must both survive.
    EXPECT_THAT(letters, UnorderedElementsAre("A", "Violin", "Cello"));
}

TEST_F(ScoreStructure, APartThatLacksBarsIsNamedAndDoubtfulOnesStaySo)
{
    AddSource("Violin", 3, {{"Violin", "1:64 | 1:65 | 1:67"}});
    // The second bar of the shorter part is marked as doubtful.
    AddSource("Cello", 2, {{"Cello", "1:52 | 1:53"}}).GetStaff(0)->GetMeasure(1)->SetDoubtful();
    Read();
    Select(Layout::Parts, {1});
    layout.ConnectSelection(Layout::Parts, layout.GetBoxes(Layout::ScoreParts)[0].id);
    Remove(Layout::Documents, {1});
    // The part is filled up to three bars. The doubt belongs to the bar with index 1, and the one
    // that was added to make up the length must not inherit it.
    for (const CMeasure* measure : Build().GetStaff(1)->GetMeasures())
        EXPECT_EQ(measure->IsDoubtful(), measure->GetIndex() == 1) << measure->GetIndex();
    ASSERT_EQ(shorterParts.size(), 1U);
    EXPECT_EQ(shorterParts[0].name, "Cello");
    EXPECT_EQ(std::pair(shorterParts[0].barCount, shorterParts[0].longest), std::pair(2, 3));
}

TEST_F(ScoreStructure, APartThatLacksBarsIsNamedAlsoAmongJoinedMovements)
{
    for (const char* movement : {"I", "II"}) {
        AddSource((std::string("Violin ") + movement).c_str(), 2, {{"Violin", "1:64 | 1:65"}});
        AddSource((std::string("Cello ") + movement).c_str(), 1, {{"Cello", "1:52"}});
    }
    Read();
    // The later movement is treated first. Its boxes lie at places 2 and 3, and removing number 3
    // leaves the places 0 and 1 of the first movement as they are.
    for (const int movement : {1, 0}) {
        const int violin = layout.At(layout.GetByRows(Layout::ScoreParts)[size_t(2 * movement)]).id;
        Select(Layout::Parts, {2 * movement + 1});
        layout.ConnectSelection(Layout::Parts, violin);
        Remove(Layout::Documents, {2 * movement + 1});
    }
    Select(Layout::Documents, {0, 1});
    layout.MergeSelected();
    Select(Layout::ScoreParts, {0, 1});
    layout.JoinSelected();
    Build();
    std::vector<std::string> names;
    for (const CScoreStructure4::ShorterPart& part : shorterParts)
        names.push_back(part.name.ToStdString());
    // Both cellos have the same name, so the report adds the name of the score part from which
    // each of them came.
    EXPECT_THAT(names, ElementsAre("Cello (Cello I)", "Cello (Cello II)"));
}

TEST_F(ScoreStructure, APartTakesAlongWhatStandsElsewhereButConcernsAll)
{
    CSystemManager& bars =
        AddSource("Trio", 3,
                  {{"Violin", "1:76 | 1:74 | 1:72"}, {"Viola", "1:60 | 1:62 | 1:64"}, {"Cello", "1:48 | 1:50 | 1:52"}});
    CEditTransaction edit(*sources.front(), nullptr);
    const auto addText = [&](int staff, int bar, int steps, RecordTag tag, const char* words) {
        CTextChunk& text = *CTextChunk::Insert(edit, *bars.GetStaff(staff)->GetMeasure(bar), 0, tag);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
    };
    // Of the five texts over the violin, the title, the number of the movement and the tempo
    // concern all players. The other two, a string and a way of playing, are for the violin alone.
    addText(0, 0, 30, tags::Text, "Title");
    addText(0, 0, 12, tags::Text, "I.");
    addText(0, 1, 12, tags::Text, "IV."); // the string
    addText(0, 1, 12, tags::Text, "pizz.");
    addText(0, 2, 12, tags::Text, "Tempo I");
    addText(0, 2, 16, tags::Rehearsal, "A");
    addText(2, 2, 16, tags::Rehearsal, "A");
    CSimpleMeasureChunk::InsertWithUndo(edit, *bars.GetStaff(0)->GetMeasure(0), tags::TempoSymbol,
                                        CTempoSymbolChunk::Presto, 0);
    // The ritenuto stands over the violin only, as in many scores, but the others have to slow
    // down as well.
    CLongChunkData::CreateWithUndo(edit, tags::Accelerando, CAccelerandoChunkData::Ritenuto,
                                   {bars.GetStaff(0)->GetMeasure(1), 0}, {bars.GetStaff(0)->GetMeasure(2), 0});
    // One bracket joins all three staves, whereas the barlines run through the upper two and are
    // separate for the third.
    CStaffBracketing groups(bars.GetPart());
    groups.SetGroup(bracketing::Bracket, {0, 1, 2});
    groups.SetGroup(bracketing::Barlines, {0, 1});
    groups.SetGroup(bracketing::Barlines, {2});
    groups.Apply(edit);
    DocumentPageSetup& paper = bars.GetPart().pageSetup;
    paper.templates[DocumentPageSetup::SingleTemplate].SetPaper(PageFormat::A4, PageFormat::Portrait);
    sources.front()->SetPageInt(setting::FirstBarNumber, 0); // an upbeat

    const auto count = [](const CStaff& staff, RecordTag tag) {
        int found = 0;
        for (const CMeasure* measure : staff.GetMeasures())
            found += int(std::count_if(measure->GetChunks().begin(), measure->GetChunks().end(),
                                       [&](const auto& chunk) { return chunk->tag == tag; }));
        return found;
    };
    Read();
    Remove(Layout::Parts, {0, 2});
    for (int time = 0; time < 2; ++time) { // What was lent to the source for the first part must be gone.
        const CStaff& viola = *Build().GetStaff(0);
        // A4 paper is 210 millimetres wide, and 210 times 360 units is 75600. The part has to have
        // the paper that was chosen for the source.
        EXPECT_EQ(viola.GetPart().FirstPage()->GetFormat().width, 75600);
        EXPECT_EQ(viola.GetMeasure(0)->GetSystem().GetStartBarline()->GetBarNumber(), 0);
        // Alone the viola needs no bracket, and its barlines begin and end at its own staff.
        EXPECT_EQ(viola.GetBracketing(), bracketing::Barlines.all);
        // Three of the five texts come along. The rehearsal letter stands over two staves in the
        // source and must arrive once.
        EXPECT_EQ(count(viola, tags::Text), 3);
        EXPECT_EQ(count(viola, tags::Rehearsal), 1);
        EXPECT_EQ(count(viola, tags::TempoSymbol), 1);
        EXPECT_EQ(viola.GetSpanners().size(), 1u);
    }

    layout = map.GetSnapshot();
    Remove(Layout::Parts, {1});
    const CSystemManager& outer = Build();
    // With the violin on top all five texts stay where they were. The cello doesn't need the
    // tempo, since it can be read above.
    EXPECT_EQ(count(*outer.GetStaff(0), tags::Text), 5);
    EXPECT_EQ(count(*outer.GetStaff(1), tags::TempoSymbol), 0);
    using namespace bracketing;
    // The staff in the middle is gone, so the bracket now runs from the first to the last of the
    // two, and neither shares its barlines any more.
    EXPECT_EQ(outer.GetStaff(0)->GetBracketing(), Barlines.all | Bracket.member | Bracket.starts);
    EXPECT_EQ(outer.GetStaff(1)->GetBracketing(), Barlines.all | Bracket.member | Bracket.ends);
}

TEST_F(ScoreStructure, StavesInAnotherOrderKeepTheirBracket)
{
    using namespace bracketing;
    CSystemManager& bars = AddSource("Trio", 1, {{"Violin", "1:76"}, {"Viola", "1:60"}, {"Cello", "1:48"}});
    CStaffBracketing groups(bars.GetPart());
    groups.SetGroup(Bracket, {0, 1, 2});
    groups.SetGroup(Barlines, {0, 1});
    groups.SetGroup(Barlines, {2});
    CEditTransaction edit(*sources.front(), nullptr);
    groups.Apply(edit);
    Read();
    layout.visibleColumns = Layout::Voices;
    layout.Arrange();
    Select(Layout::Parts, {2});
    // The lowest staff goes to the top. It began no bracket in the source, and the staff that
    // ended one is now in a different place.
    ASSERT_TRUE(layout.MoveSelection(Layout::Parts, -5));

    const CSystemManager& made = Build();
    ASSERT_EQ(made.GetStaff(0)->GetName(), "Cello");
    // The bracket has to be opened by the new first staff and closed by the new last one. The
    // barlines still join the violin and the viola, which are neighbours as before.
    EXPECT_EQ(made.GetStaff(0)->GetBracketing(), Barlines.all | Bracket.member | Bracket.starts);
    EXPECT_EQ(made.GetStaff(1)->GetBracketing(), Barlines.member | Barlines.starts | Bracket.member);
    EXPECT_EQ(made.GetStaff(2)->GetBracketing(), Barlines.member | Barlines.ends | Bracket.member | Bracket.ends);
}

TEST_F(ScoreStructure, APlayerWithAnOssiaHasNoBracketAlone)
{
    using namespace bracketing;
    CSystemManager& bars = AddSource("Trio", 1, {{"Violin", "1:76"}, {"Viola", "1:60"}, {"Cello", "1:48"}});
    CEditTransaction edit(*sources.front(), nullptr);
    // The ossia is a staff of its own above the viola, so the source has four staves, but it
    // doesn't count as a separate part in the layout.
    CMeasure& ossia =
        *bars.GetStaff(1)->GetOrCreateOssia(edit, CStaff::OssiaAbove, 0, *bars.GetStaff(1))->GetMeasure(0);
    ossia.SetVisibleWithUndo(edit, true);
    ossia.InsertWholeRest(edit);
    CStaffBracketing groups(bars.GetPart());
    groups.SetGroup(Bracket, {0, 1, 2, 3});
    groups.Apply(edit);
    Read();
    Remove(Layout::Parts, {0, 2});
    const CSystemManager& viola = Build();
    // The viola keeps its ossia. Two staves would be enough for a bracket by number, but they
    // belong to one player.
    ASSERT_EQ(viola.GetStaffCount(), 2);
    for (const auto& staff : viola.GetStaves())
        EXPECT_EQ(staff->GetBracketing() & Bracket.all, 0) << staff->GetIndex();
}

TEST_F(ScoreStructure, TemposGoToTheStaffThatComesToTheTop)
{
    CSystemManager& bars = AddSource("Duo", 2, {{"Violin", "1:76 | 1:74"}, {"Cello", "1:48 | 1:50"}});
    CEditTransaction edit(*sources.front(), nullptr);
    CSimpleMeasureChunk::InsertWithUndo(edit, *bars.GetStaff(0)->GetMeasure(0), tags::TempoSymbol,
                                        CTempoSymbolChunk::Presto, 0);
    CLongChunkData::CreateWithUndo(edit, tags::Accelerando, CAccelerandoChunkData::Ritenuto,
                                   {bars.GetStaff(0)->GetMeasure(0), 0}, {bars.GetStaff(0)->GetMeasure(1), 0});
    Read();
    layout.visibleColumns = Layout::Voices;
    layout.Arrange();
    // The first round checks the original order, the second the reversed one. Each round ends by
    // lifting the lower staff to the top, so after the second the violin is on top again.
    for (const size_t top : {0, 1}) {
        const CSystemManager& made = Build();
        for (const size_t staff : {0, 1}) {
            const auto& signs = made.GetStaff(int(staff))->GetMeasure(0)->GetChunks();
            const bool hasTempo = std::any_of(signs.begin(), signs.end(),
                                              [](const auto& sign) { return sign->tag == tags::TempoSymbol; });
            // Tempo and ritenuto have to stand at whichever staff is on top, and at that one
            // alone. They must neither stay with the violin when it moves down nor be doubled.
            EXPECT_EQ(hasTempo, staff == 0) << top;
            EXPECT_EQ(made.GetStaff(int(staff))->GetSpanners().size(), staff == 0 ? 1U : 0U) << top;
        }
        Select(Layout::Parts, {1});
        ASSERT_TRUE(layout.MoveSelection(Layout::Parts, -5));
    }
    EXPECT_EQ(Build().GetStaff(0)->GetName(), "Violin");
}

TEST_F(ScoreStructure, APlayerWhoHasATempoHimselfGetsNoOtherSpellingOfIt)
{
    CSystemManager& bars = AddSource("Duo", 2, {{"Violin", "1:76 | 1:74"}, {"Cello", "1:48 | 1:50"}});
    CEditTransaction edit(*sources.front(), nullptr);
    // Both players have the same tempo sign in the same bar, one with the standard wording and one
    // with a spelling of its own.
    for (const auto& [staff, spelling] : {std::pair(0, ""), {1, "A tempo."}}) {
        CSimpleMeasureChunk::InsertWithUndo(edit, *bars.GetStaff(staff)->GetMeasure(1), tags::TempoSymbol,
                                            CTempoSymbolChunk::ATempo, 0)
            ->SetName(CString(spelling));
    }
    Read();
    Remove(Layout::Parts, {0});
    const auto& signs = Build().GetStaff(0)->GetMeasure(1)->GetChunks();
    // Tempos are lent to a player who has none. Comparing the words alone would take these for two
    // different signs and print both.
    EXPECT_EQ(
        std::count_if(signs.begin(), signs.end(), [](const auto& sign) { return sign->tag == tags::TempoSymbol; }), 1);
}

TEST_F(ScoreStructure, NotesStayOnTheOtherStaffWhereBothComeAlong)
{
    CSystemManager& piano = AddSource("Piano", 1, {{"Right", "2:64 2:76"}, {"Left", "1:60"}});
    const auto isOnLeftStaff = [](const CSystemManager& bars) {
        const CMeasure& right = *bars.GetStaff(0)->GetMeasure(0);
        return right.CollectVerticalEvents().at(0)->GetVoiceChunk(0)->IsAllOnStaffBelow();
    };
    auto& head = dynamic_cast<CNoteChunk&>(
        *piano.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().at(0)->CollectNotes().at(0));
    // A position holds a part that tells to which staff the note goes. Replacing it moves the head
    // to the lower staff without changing its pitch.
    head.SetPositionWithUndo(sources[0]->GetTransaction(),
                             head.GetPosition() - PositionOnOwnStaff + PositionOnStaffBelow);
    ASSERT_TRUE(isOnLeftStaff(piano));
    Read();
    EXPECT_TRUE(isOnLeftStaff(Build()));
    Remove(Layout::Parts, {1});
    // Without the lower staff there is nowhere to put the head, so it has to come back to its own.
    // The last check makes sure that it still sounds as 64.
    EXPECT_FALSE(isOnLeftStaff(Build()));
    EXPECT_EQ(ListShortScore(Build(), 0), "2:64 2:76");
}

TEST_F(ScoreStructure, MovementsOfOnePlayerMakeOnePartWithItsLongRests)
{
    for (const char* title : {"I", "II"}) {
        CSystemManager& bars = AddSource(title, 3, {{"Cello", "1:48 | 1:50 | 1:52"}});
        CEditTransaction edit(*sources.back(), nullptr);
        const auto addText = [&](int bar, int steps, const char* words) {
            CTextChunk& text = *CTextChunk::Insert(edit, *bars.GetStaff(0)->GetMeasure(bar), 0);
            text.SetTextData(TextData(words, 0));
            text.SetPitch(HeightAt(steps));
        };
        addText(0, 40, "Quartet");
        addText(0, 30, title);
        addText(2, -320, "Copyright");
        // The bar in the middle stands for twelve bars of rest, so the joined part keeps six bars
        // and two long rests.
        bars.GetSystem(1)->SetMultiRestWithUndo(edit, 12);
        bars.GetSystem(0)->SetTimeSignatureWithUndo(edit, 4, 4);
    }
    Read();
    JoinAll();

    const CSystemManager& bars = Build();
    std::string rests, texts;
    for (const auto& bar : bars.GetSystems()) {
        rests += std::to_string(bar->GetMultiRestCount()) + " ";
        for (const auto& chunk : bar->GetMeasure(0)->GetChunks()) {
            if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                texts += std::to_string(bar->GetIndex()) +
                         QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + " ";
        }
    }
    EXPECT_EQ(rests, "0 12 0 0 12 0 ");
    EXPECT_EQ(texts, "0Quartet 0I 3II 5Copyright ");
    EXPECT_EQ(bars.GetPart().FindSystemLineOfBar(*bars.GetSystem(3))->FirstBar().GetIndex(), 3);
    // The second movement begins a line of its own. Its time signature must not be announced at
    // the end of the line before, as if the metre changed within a piece.
    EXPECT_FALSE(bars.GetSystem(3)->GetTimeSignature()->ShowsAtSystemEnd());
}

TEST_F(ScoreStructure, SongsOnPagesOfTheirOwnKeepTheirCopyrightAndItsSize)
{
    for (const char* title : {"I", "II"}) {
        CSystemManager& bars = AddSource(title, 1, {{"Voice", "1:72"}});
        CEditTransaction edit(*sources.back(), nullptr);
        tagETextStyle& small = sources.back()->GetScore().textStyles.styles.emplace_back();
        small.font.height = sources.size() == 1 ? -8 : -7;
        CTextChunk& text = *CTextChunk::Insert(edit, *bars.GetStaff(0)->GetMeasure(0), 0);
        text.SetTextData(TextData(CString("Copyright ") + title, CETextStyleMgr::FirstOwnStyle));
        text.SetPitch(HeightAt(-320));
    }
    Read();
    Select(Layout::Documents, {0, 1});
    layout.MergeSelected();
    Build();
    std::string texts;
    const CScore& score = built[0].document->GetScore();
    for (const auto& song : score.GetParts())
        for (const auto& chunk : song->GetSystemManager().GetFirstSystem()->GetMeasure(0)->GetChunks())
            if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                texts += QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + " " +
                         std::to_string(score.textStyles.GetStyle(text->GetTextData().styleIndex).font.height) + ", ";
    EXPECT_EQ(texts, "Copyright I -8, Copyright II -7, ");
}

/// The program has spread them over the height of their page, or moved them together, so that one more fits there.
TEST_F(ScoreStructure, LinesOfAScoreKeepTheirDistances)
{
    constexpr int32_t Gaps[] = {0, -300, 900};
    CSystemManager& bars = AddSource("Song", 12, {{"Voice", "4:72 4:74 4:76 4:77"}});
    for (int bar = 0; bar < 12; ++bar) {
        // Four bars of a quarter of the width make one line, so the twelve bars give three lines.
        // Each line has one of the three distances, in its first bar as in the others.
        bars.GetSystem(bar)->SetWidth(bars.GetPart().pageSetup.GetPageFormat(0).GetContentWidth() / 4);
        bars.GetSystem(bar)->SetParam(CSystem::TopOffset, Gaps[bar / 4]);
    }
    Read();
    std::vector<int32_t> gaps;
    for (const SystemLine* line : Build().GetPart().CollectLines())
        gaps.push_back(line->FirstBar().GetParam(CSystem::TopOffset));
    EXPECT_THAT(gaps, testing::ElementsAreArray(Gaps));
}

TEST_F(ScoreStructure, ASingerStandsAboveTheAccompanimentInABookWhateverHisNameIs)
{
    // The first list begins with a piece without a singer, whose staves are all for the piano. The
    // second begins with the song itself.
    const Staff rightHand = {"Piano", "1:60"}, leftHand = {"Piano", "1:48"};
    const std::vector<Staff> waltz = {rightHand, leftHand}, song = {{"Singstimme", "1:72"}, rightHand, leftHand},
                             french = {{"Chant Voice", "1:72"}, {"Pianoforte", "1:60"}, {"Pianoforte", "1:48"}};
    for (const auto& pieces : {std::vector{waltz, song, french}, {song, french}}) {
        sources.clear();
        for (const std::vector<Staff>& staves : pieces)
            AddSource("Piece", 1, staves);
        map = {};
        Read();
        JoinAll();
        std::string names;
        for (const auto& staff : Build().GetStaves())
            names += staff->GetName().ToStdString() + " ";
        // The singer comes on top although the first piece of the book lacks him, and the French
        // names are recognised as the same singer and piano. The names are those of the first
        // piece that has the staff.
        EXPECT_EQ(names, "Singstimme Piano Piano ");
    }
}

TEST_F(ScoreStructure, TheNextPieceOfABookBringsItsWholeHeadToTheFirstPageHoweverNearItStandsToTheMusic)
{
    for (const char* title : {"Air", "Bourree"}) {
        CPart& part = AddSource(title, 2, {{"Flute", "1:72 | 1:72"}}).GetPart();
        part.showTitle = part.showComposer = true;
        part.GetScore()->title = title;
        part.GetScore()->composer = std::string("Composer of ") + title;
        part.Relayout();
        std::vector<FirstPageText> names;
        for (const char* name : {"Author of ", "Dance like "})
            names.push_back({TextData(std::string(name) + title, 0), FirstPageText::BesideComposer});
        AddToFirstPage(sources.back()->GetTransaction(), part, names);
    }
    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    CEditTransaction& edit = built[0].document->GetTransaction();
    SystemLine& line = *book.FindSystemLineOfBar(*book.GetSystemManager().GetSystem(2));
    // The lowest edge of all texts in the heading is searched for, starting from the smallest
    // number possible.
    int32_t lowest = INT32_MIN;
    const std::vector<PlacedText> head = FindPlacedTexts(line.FirstStaff(), IsAnyText);
    for (const PlacedText& placed : head)
        lowest = std::max(lowest, placed.box.bottom);
    const int32_t down = line.GetStaffLineY(*line.FirstStaff()) - lowest;
    // All texts are lowered by the same distance until the lowest touches the staff. The distance
    // is turned into steps, two for each staff space, so three spaces make six steps.
    for (const PlacedText& placed : head)
        placed.text->SetPitch(placed.text->GetPitch() - down * Steps(2) / line.FirstStaff()->GetStaffSpace());
    // The first piece is deleted, so the second one comes to the top of the book with a heading
    // that lies right upon its notes.
    for (const int bar : {0, 1})
        book.GetSystemManager().GetSystem(bar)->GetMeasure(0)->SelectMeasure();
    book.DeleteSelection(edit);
    book.Relayout();
    EXPECT_EQ(book.GetScore()->title, "Bourree");
    EXPECT_EQ(book.GetScore()->composer, "Composer of Bourree");
    const std::vector<PlacedText> names = FindHead(*book.FirstPage());
    ASSERT_EQ(names.size(), 2U);
    // Title and composer are printed by the page now. The two other names remain as texts and must
    // not cover each other, whichever of them is the upper one.
    EXPECT_TRUE(names[0].box.bottom <= names[1].box.top || names[1].box.bottom <= names[0].box.top);
}

TEST_F(ScoreStructure, TheCreditsOfASongThatIsMovedBehindOthersStayOnThePaper)
{
    AddTunes();
    CPart& air = *sources.front()->GetScore().GetParts().front();
    air.Relayout();
    // The credits stand at the foot of the first page of the tune, as a text that hangs far below
    // its staff.
    AddToFirstPage(sources.front()->GetTransaction(), air, {{TextData("Transcribed by Anna", 0), FirstPageText::Foot}});
    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    const EditLevel step(built[0].document->GetTransaction(), undo::Properties);
    MovePiece(0, 2 * LengthOfTune);
    book.Relayout();
    int credits = 0;
    for (const SystemLine* line : book.CollectLines()) {
        for (const PlacedText& placed : FindPlacedTexts(line->FirstStaff(), IsAnyText)) {
            // Once the tune is the last one, its staff may lie lower on the page. Text at the same
            // distance below it could end up beyond the paper or within the strip that printers
            // leave blank.
            EXPECT_LE(placed.box.bottom, line->GetPage().GetSize().cy - Unprinted);
            credits += placed.text->GetTextData().OnOneLine() == CString("Transcribed by Anna");
        }
    }
    EXPECT_EQ(credits, 1);
}

TEST_F(ScoreStructure, PartsInOtherLanguagesAreJoinedButNotThoseInAnotherPitch)
{
    for (const char* name : {"Klarinette in B", "Clarinet in Bb", "Clarinet in A"})
        AddSource(name, 1, {{name, "1:72"}});
    Read();
    JoinAll();
    // In German the letter B means B flat, so the first two are the same instrument under two
    // names. The clarinet in A reads other notes and needs a staff of its own.
    EXPECT_EQ(Build().GetStaffCount(), 2);
}

TEST_F(ScoreStructure, TheNamesOverALaterPieceStandBesideEachOtherUnderItsTitle)
{
    const int32_t style = CETextStyleMgr::FirstOwnStyle; // It grows with the score.
    AddTunes();
    for (const auto& source : sources) {
        CScore& score = source->GetScore();
        score.composer = "Christian Petzold (1677-1733), first of all";
        // The style list is lengthened to hold one more style, which begins as a copy of the first
        // and then gets its own size.
        score.textStyles.styles.resize(style + 1, score.textStyles.GetStyle(0));
        score.textStyles.styles.back().font.height = -17;
        CPart& part = *score.GetParts().front();
        part.showComposer = true;
        CMeasure& first = *part.GetSystemManager().GetFirstSystem()->GetMeasure(0);
        first.SetParam(CMeasure::SpaceAbove, 3 * CMeasure::DefaultSpace); // as over high notes
        part.Relayout();
        // Three more texts join title and composer: one above the title, one below it, and one at
        // the other side of the composer. The long composer's line leaves little room beside it.
        AddToFirstPage(source->GetTransaction(), part,
                       {{TextData("from the suite with the " + score.title, style), FirstPageText::UnderTitle},
                        {TextData("Author of " + score.title, style), FirstPageText::BesideComposer},
                        {TextData("To the Queen", style), FirstPageText::AboveTitle}});
    }
    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    CEditTransaction& edit = built[0].document->GetTransaction();
    CBarlineChunk& endOfFirst = *book.GetSystemManager().GetSystem(LengthOfTune)->GetStartBarline();
    SetLayoutBreakWithUndo(edit, book, endOfFirst, CBarlineChunk::BreakPage); // There titles keep their places.
    for (const int percent : {100, 140, 60}) {
        SCOPED_TRACE(percent);
        // The places are noted before the score is scaled and put back afterwards, since the texts
        // in a style of the score change their size with it and the title doesn't.
        const PlacesOfAllTitles places(*book.GetScore());
        if (percent != 100)
            book.GetScore()->ScaleWithUndo(edit, percent);
        places.PutBack(edit);
        const SystemLine& line = *book.FindSystemLineOfBar(*book.GetSystemManager().GetSystem(LengthOfTune));
        std::map<std::string, CRect> boxes; // by their first words
        for (const PlacedText& placed : FindPlacedTexts(line.FirstStaff(), IsAnyText)) {
            const std::string words = placed.text->GetTextData().OnOneLine().ToStdString();
            // The first words differ in all five texts, so they can serve as keys.
            boxes[words.substr(0, words.find(' '))] = placed.box;
        }
        ASSERT_EQ(boxes.size(), 5U);
        // From the top the order has to be dedication, title, subtitle and then the two names on
        // one level. A millimetre of overlap is allowed.
        EXPECT_NEAR(boxes["Christian"].bottom, boxes["Author"].bottom, UnitsPerMillimetre);
        EXPECT_LE(boxes["from"].bottom, boxes["Christian"].top + UnitsPerMillimetre);
        EXPECT_LE(boxes["Bourree"].bottom, boxes["from"].top + UnitsPerMillimetre);
        EXPECT_LE(boxes["To"].bottom, boxes["Bourree"].top + UnitsPerMillimetre);
    }
}

TEST_F(ScoreStructure, TheBarsOfALineAreCountedFromTheTitleOfEachTune)
{
    // The tunes have 9, 4 and 8 bars, which makes 21, so the range from 0 to 20 covers the whole
    // book.
    for (const auto& [title, barCount] : {std::pair("Hornpipe", 9), {"Air", 4}, {"Reel", 8}}) {
        AddSource(title, barCount, {{"Fiddle", "4:76 4:74 4:72 4:74"}}).GetPart().showTitle = true;
        sources.back()->GetScore().title = title;
    }
    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    // Counting begins anew at each title. With four bars to a line the tunes give 4 4 1, then 4,
    // then 4 4. With five they give 5 4, then 4, then 5 3. Counting through the book would put the
    // end of one tune and the start of the next into one line.
    for (const auto& [wanted, lines] : {std::pair(4, "4 4 1 4 4 4 "), {5, "5 4 4 5 3 "}}) {
        PageRefill(built[0].document->GetTransaction(), book).SetBarsPerLine(0, 20, wanted);
        book.Paginate(false);
        std::string found;
        for (const SystemLine* line : book.CollectLines())
            found += std::to_string(line->GetBars().size()) + " ";
        EXPECT_EQ(found, lines);
    }
}

TEST_F(ScoreStructure, EachTuneOfABookKeepsItsTitleItsTempoAndItsLine)
{
    // Two neighbours have the same title, composer and tempo. They are nevertheless two tunes, and
    // each has to keep its heading.
    const std::tuple<const char*, const char*, int> tunes[] = {
        {"Hornpipe", "Trad.", 192}, {"Air", "O'Carolan", 60}, {"Air", "O'Carolan", 60}, {"Reel", "", 60}};
    for (const auto& [title, composer, tempo] : tunes) {
        CSystemManager& bars = AddSource(title, 2, {{"Fiddle", "4:76 4:74 4:72 4:74 | 1:72"}});
        bars.GetLastSystem()->GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
        bars.GetPart().showTitle = bars.GetPart().showComposer = true;
        CScore& score = sources.back()->GetScore();
        score.title = title;
        score.composer = composer;
        score.SetDefaultTempo({duration::Quarter, 0, tempo});
    }
    Read();
    JoinAll();
    CSystemManager& bars = Build();
    CPart& book = bars.GetPart();
    EXPECT_EQ(book.GetScore()->title, "Hornpipe");
    const auto list = [&] {
        std::string headings; // from the top
        for (const auto& bar : bars.GetSystems()) {
            std::vector<CMeasureChunk*> chunks;
            for (const auto& chunk : bar->GetMeasure(0)->GetChunks())
                chunks.push_back(chunk.get());
            // The texts are sorted by height, so that the list reads from the top. The sort is
            // stable, and signs of equal height keep the order of the measure.
            std::stable_sort(chunks.begin(), chunks.end(),
                             [](const auto* a, const auto* b) { return a->GetPitch() > b->GetPitch(); });
            for (const CMeasureChunk* chunk : chunks) {
                if (const auto* text = dynamic_cast<const CTextChunk*>(chunk))
                    headings += std::to_string(bar->GetIndex()) + text->GetTextData().OnOneLine().ToStdString() + " ";
                if (const auto* mark = dynamic_cast<const CTempoMarkChunk*>(chunk))
                    headings += std::to_string(mark->GetBeatsPerMinute()) + (mark->IsShown() ? " " : "h ");
            }
        }
        return headings;
    };
    // The first tune has no texts, as the page prints its heading, and no mark for its tempo of
    // 192. Each later one has a hidden mark, written with "h", including the ones whose tempo
    // equals that of the tune before.
    EXPECT_EQ(list(), "2Air 2O'Carolan 60h 4Air 4O'Carolan 60h 6Reel 60h ");
    CEditTransaction& edit = built[0].document->GetTransaction();
    const auto check = [&](const char* change) {
        std::vector<int> starts;
        for (const SystemLine* line : book.CollectLines())
            starts.push_back(line->FirstBar().GetIndex());
        EXPECT_THAT(starts, ElementsAre(0, 2, 4, 6)) << change;
    };
    check("new");
    // The tunes have two bars each, so a wish for three in a line can't be fulfilled without
    // mixing tunes. The lines must still begin at 0, 2, 4 and 6.
    PageRefill(edit, book).SetBarsPerLine(0, 7, 3);
    check("three bars in each line");
    book.GetScore()->ScaleWithUndo(edit, 60);
    check("smaller");
    book.RespaceAllBars(edit);
    book.Relayout();
    check("spaced");

    ScoreClipboard clipboard;
    clipboard.SetRespacing(true);
    clipboard.SetShowPasteDialog(false);
    // Takes two bars, the length of one tune, and pastes them at a place that counts without them.
    const auto move = [&](int from, int to) {
        for (const int bar : {from, from + 1})
            bars.GetSystem(bar)->GetMeasure(0)->SelectMeasure();
        clipboard.CopySelection(book, true, true);
        clipboard.LeaveHeadingsThatStay();
        book.DeleteSelection(edit);
        book.Relayout();
        clipboard.options = {true, true, false, false};
        clipboard.PasteBars(book, to, edit, false, {});
        book.Relayout();
    };
    // The last title stands in a style of its own, as those that were read from a page.
    auto& reel = static_cast<CTextChunk&>(*bars.GetSystem(6)->GetMeasure(0)->FindChunkByTag(tags::Text));
    book.GetScore()->textStyles.styles.resize(CETextStyleMgr::FirstOwnStyle + 1,
                                              book.GetScore()->textStyles.GetStyle(CETextStyleMgr::TitleStyle));
    reel.SetTextData(TextData("Reel", CETextStyleMgr::FirstOwnStyle));
    // Each tune now also has its own time signature and, apart from the first, a page break before
    // it. Both belong to the start of a tune and have to move with it.
    for (const int bar : {0, 2, 4, 6}) {
        CTimeSignatureChunk::Insert(edit, *bars.GetSystem(bar));
        if (bar > 0)
            bars.GetSystem(bar)->GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    }
    book.Relayout();
    const auto checkTitles = [&](const char* change) {
        check(change);
        for (const int bar : {2, 4, 6}) {
            EXPECT_TRUE(bars.GetSystem(bar)->HasForcedBreak() && bars.GetSystem(bar)->BeginsTimeSignature()) << change;
            const SystemLine& line = *book.FindSystemLineOfBar(*bars.GetSystem(bar));
            const PlacedText title = FindPlacedTexts(line.FirstStaff(), IsAnyText).front();
            // The sum of the left and right edge equals the width of the page exactly when the
            // text is centred on the paper.
            EXPECT_NEAR(title.box.left + title.box.right, line.GetPage().GetSize().cx, 5 * UnitsPerMillimetre)
                << change << ", bar " << bar;
        }
    };
    checkTitles("on pages of their own");
    // The last tune goes before the two airs. Its title has an unusual style and must be
    // recognised as a title all the same, and the way back has to restore the list.
    move(6, 2);
    EXPECT_EQ(list(), "2Reel 60h 4Air 4O'Carolan 60h 6Air 6O'Carolan 60h ");
    checkTitles("the last one comes before the others");
    move(2, 6);
    EXPECT_EQ(list(), "2Air 2O'Carolan 60h 4Air 4O'Carolan 60h 6Reel 60h ");
    checkTitles("and back");

    // The last bar of the second air is copied and pasted before its first one. The air then has
    // the bars 4 to 6, and the next tune begins at 7.
    bars.GetSystem(5)->GetMeasure(0)->SelectMeasure();
    clipboard.CopySelection(book, true, true);
    clipboard.LeaveHeadings();
    book.DeselectAll();
    clipboard.PasteBars(book, 4, edit, false, {});
    book.Relayout();
    EXPECT_EQ(list(), "2Air 2O'Carolan 60h 4Air 4O'Carolan 60h 7Reel 60h ") << "The new bar begins the second air.";
    // Heading, page break and metre have to pass to the new first bar. If they stayed at the old
    // one, which is number 5 now, the air would be cut in two.
    EXPECT_FALSE(bars.GetSystem(5)->HasForcedBreak() || bars.GetSystem(5)->BeginsTimeSignature());
    EXPECT_EQ(book.FindSystemLineOfBar(*bars.GetSystem(5))->FirstBar().GetIndex(), 4);
}

TEST_F(ScoreStructure, ATitleStaysAboveTheOssiaThatComesToItsLine)
{
    for (const char* title : {"Hornpipe", "Air"}) {
        CPart& part = AddSource(title, 3, {{"Fiddle", "4:76 4:74 4:72 4:74 | 1:72 | 1:72"}}).GetPart();
        part.showTitle = true;
        part.GetScore()->title = title;
    }
    Read();
    JoinAll();
    CSystemManager& bars = Build();
    CPart& book = bars.GetPart();
    CEditTransaction& edit = built[0].document->GetTransaction();
    CStaff& fiddle = *bars.GetStaff(0);
    // The ossia lies over the second bar of the second tune, so at first it isn't in the line of
    // the title.
    CMeasure& ossia = *fiddle.GetOrCreateOssia(edit, CStaff::OssiaAbove, 0, fiddle)->GetMeasure(4);
    ossia.SetVisibleWithUndo(edit, true);
    ossia.InsertWholeRest(edit);
    // A page break in front of that bar keeps the first bar of the tune in a line by itself, which
    // is verified below.
    ossia.GetSystem().GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    book.Relayout();
    ASSERT_EQ(&book.FindSystemLineOfBar(*bars.GetSystem(3))->LastBar(), bars.GetSystem(3));
    // With the first bar deleted, the bar with the ossia becomes the start of the tune and
    // receives its title.
    fiddle.GetMeasure(3)->SelectMeasure();
    book.DeleteSelection(edit);
    book.Relayout();
    const SystemLine& line = *book.FindSystemLineOfBar(*bars.GetSystem(3));
    ASSERT_TRUE(line.FirstStaff()->GetStaff().IsOssia());
    // The title still belongs to the fiddle's staff, but it has to clear the ossia that now lies
    // between them, and without leaving the page at the top.
    const std::vector<PlacedText> texts = FindPlacedTexts(line.FindStaffLine(fiddle), IsAnyText);
    ASSERT_EQ(texts.size(), 1U);
    EXPECT_LT(texts.front().box.bottom, line.GetStaffLineY(*line.FirstStaff()));
    EXPECT_GE(texts.front().box.top, line.GetPage().GetFormat().topMargin);
}

TEST_F(ScoreStructure, EachPartOfAMergedDocumentHasItsTitleInTheMiddle)
{
    for (const char* title : {"Hornpipe", "Air"}) {
        CPart& part = AddSource(title, 2, {{"Fiddle", "4:76 4:74 4:72 4:74 | 1:72"}}).GetPart();
        part.showTitle = true;
        part.GetScore()->title = title;
    }
    Read();
    Select(Layout::Documents, {0, 1});
    layout.MergeSelected();
    CScore& merged = *Build().GetPart().GetScore();
    ASSERT_EQ(merged.GetParts().size(), 2U);
    // The heading of the second part is a text in its music, unlike that of the first. Scaling the
    // staves changes the distances around it while its letters stay as large, so it has to be
    // centred anew.
    for (const int percent : {100, 150}) { // Titles keep their size.
        if (percent != 100)
            merged.ScaleWithUndo(built[0].document->GetTransaction(), percent);
        const ScorePage& page = *merged.GetParts()[1]->FirstPage();
        const std::vector<PlacedText> head = FindHead(page);
        ASSERT_EQ(head.size(), 1U);
        // Left plus right edge is compared with the whole width of the page, so a shift of the
        // title counts twice.
        EXPECT_NEAR(head.front().box.left + head.front().box.right, page.GetSize().cx, UnitsPerMillimetre) << percent;
    }
}

TEST_F(ScoreStructure, TheHeadOfALaterPartKeepsItsOrderAndItsSidesAlsoOnSmallPaper)
{
    AddTunes();
    for (const auto& source : sources) {
        CPart& part = *source->GetScore().GetParts().front();
        part.showComposer = true;
        source->GetScore().composer = "Christian Petzold (1677-1733)";
        part.Relayout();
        const TextData subtitle("formerly attributed to Johann Sebastian Bach, and sung by everybody", 0);
        AddToFirstPage(source->GetTransaction(), part, {{subtitle, FirstPageText::UnderTitle}});
    }
    Read();
    // Two of the three tunes are merged. Their parts stay separate, and the one looked at is the
    // second.
    Select(Layout::Documents, {0, 1});
    layout.MergeSelected();
    CScore& merged = *Build().GetPart().GetScore();
    ASSERT_GE(merged.GetParts().size(), 2U);
    const auto check = [&] {
        const ScorePage& page = *merged.GetParts()[1]->FirstPage();
        std::vector<PlacedText> head = FindHead(page);
        ASSERT_EQ(head.size(), 3U);
        // Sorted from the top, the title has to be first and the composer last, with the subtitle
        // between them.
        std::sort(head.begin(), head.end(),
                  [](const PlacedText& a, const PlacedText& b) { return a.box.top < b.box.top; });
        const CRect &title = head[0].box, &composer = head[2].box;
        EXPECT_EQ(head[0].text->GetTextData().styleIndex, CETextStyleMgr::TitleStyle);
        EXPECT_EQ(head[2].text->GetTextData().styleIndex, CETextStyleMgr::ComposerStyle);
        EXPECT_NEAR(title.left + title.right, page.GetSize().cx, UnitsPerMillimetre);
        EXPECT_NEAR(composer.right, page.GetSize().cx - page.GetFormat().rightMargin, UnitsPerMillimetre);
    };
    check();
    // On paper of 70 percent the long subtitle may need more lines and pushes against the others.
    // Order, centre and right margin are checked again with the same rules.
    DocumentPageSetup small = merged.GetParts()[1]->pageSetup;
    for (PageFormat& format : small.templates)
        format.Scale(70);
    merged.ApplyPageSetup(built[0].document->GetTransaction(), small, true);
    check();
}

// The text belongs to the lower violin but its height is counted from the staff above. A layout
// that takes it for something over the lower staff would move the two staves apart to make room
// for it.
TEST_F(ScoreStructure, ATextThatWasDraggedOverTheStaffAboveItsOwnTearsTheseNotApart)
{
    constexpr int BarCount = 40;
    std::string music = "1:72";
    for (int bar = 1; bar < BarCount; ++bar)
        music += " | 1:72";
    for (const char* title : {"Hornpipe", "Air"})
        AddSource(title, BarCount, {{"Violin 1", music.c_str()}, {"Violin 2", music.c_str()}});
    CStaff& lower = *sources[1]->GetScore().GetParts()[0]->GetSystemManager().GetStaff(1);
    CTextChunk& text = *CTextChunk::Insert(sources[1]->GetTransaction(), *lower.GetMeasures().back(), 0);
    text.SetTextData(TextData("Answer:", 0));
    text.SetPitch(HeightAt(16) - HeightFromOwnStaff + HeightFromStaffAbove);
    Read();
    Select(Layout::Documents, {0, 1});
    layout.MergeSelected();
    std::vector<int32_t> distances;
    for (const auto& part : Build().GetPart().GetScore()->GetParts()) {
        const SystemLine& line = *part->CollectLines().back();
        // The same music is laid out with and without the text, so the distance between the staves
        // in the last line has to be equal in both.
        distances.push_back(line.GetStaffLineY(*line.LastStaff()) - line.GetStaffLineY(*line.FirstStaff()));
    }
    EXPECT_NEAR(distances.at(0), distances.at(1), UnitsPerMillimetre);
}

TEST_F(ScoreStructure, TitlesOfMergedDocumentsStandOnThePaperAndAboveAnOssia)
{
    for (const char* title : {"Hornpipe", "Air", "Gigue"}) {
        CPart& part = AddSource(title, 2, {{"Fiddle", "4:76 4:74 4:72 4:74 | 1:72"}}).GetPart();
        // The third tune shows no title through the page. It has a text instead, as a score that
        // was read from paper.
        part.showTitle = title != std::string("Gigue");
        part.GetScore()->title = part.showTitle ? title : "";
    }
    {
        CPart& air = sources[1]->GetScore().GetParts().front()->GetSystemManager().GetPart();
        CEditTransaction& edit = sources[1]->GetTransaction();
        CStaff& fiddle = *air.GetSystemManager().GetStaff(0);
        CStaff& ossia = *fiddle.GetOrCreateOssia(edit, CStaff::OssiaAbove, 0, fiddle);
        // Over the second tune lies an ossia, so its title has to stand above two staves.
        ossia.GetMeasure(0)->SetVisibleWithUndo(edit, true);
    }
    { // This title was read from a page, on which it stood above the margin.
        CScore& gigue = sources[2]->GetScore();
        CMeasure& first = *gigue.GetParts().front()->GetSystemManager().GetStaff(0)->GetMeasure(0);
        gigue.textStyles.styles.resize(CETextStyleMgr::FirstOwnStyle + 1, gigue.textStyles.GetStyle(0));
        CTextChunk& text = *CTextChunk::Insert(sources[2]->GetTransaction(), first, 0);
        text.SetTextData(TextData("Gigue", CETextStyleMgr::FirstOwnStyle));
        text.SetPitch(HeightAt(50));
        first.SetParam(CMeasure::SpaceAbove, 15 * CMeasure::DefaultLineSpacing);
    }
    Read();
    Select(Layout::Documents, {0, 1, 2});
    layout.MergeSelected();
    const CScore& merged = *Build().GetPart().GetScore();
    ASSERT_EQ(merged.GetParts().size(), 3U);
    for (const int part : {1, 2}) {
        const ScorePage& page = *merged.GetParts()[size_t(part)]->FirstPage();
        const SystemLine& line = *page.GetLines().front();
        // This makes sure that the ossia really is the uppermost staff in the second part and that
        // the third has none.
        EXPECT_EQ(line.FirstStaff()->IsOssia(), part == 1);
        const std::vector<PlacedText> head = FindHead(page);
        ASSERT_EQ(head.size(), 1U) << part;
        // In both parts the title has to lie between the margin and the first staff, also where it
        // had been above the margin in the source.
        EXPECT_GE(head.front().box.top, page.GetFormat().topMargin) << part;
        EXPECT_LT(head.front().box.bottom, line.GetStaffLineY(*line.FirstStaff())) << part;
    }
}

TEST_F(ScoreStructure, TheWordsOfASongHaveRoomInABookWithLargerOnes)
{
    constexpr int BarCount = 8;
    // The first song has large letters and the second small ones. A joined book has one size for
    // its lyrics, so the bars of one song may have to change their width.
    for (const int size : {24, 14}) {
        CSystemManager& bars = AddSource("Song", BarCount, {{"Voice", nullptr}});
        CEditTransaction& edit = sources.back()->GetTransaction();
        // The source is made without music, since the text for eight bars is put together only
        // afterwards.
        std::string music = "4:76 4:74 4:72 4:74";
        for (int bar = 1; bar < BarCount; ++bar)
            music += " | 4:76 4:74 4:72 4:74";
        WriteShortScore(edit, bars, 0, music);
        for (const CMeasure* measure : bars.GetStaff(0)->GetMeasures()) {
            for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
                event->SetLyricTextWithUndo(edit, 0, "fields", ' ');
        }
        sources.back()->GetScore().textStyles.styles[CETextStyleMgr::LyricStyle].font.height = -size;
        LayOutNewMusic(edit, bars.GetPart());
    }
    Read();
    JoinAll();
    const CSystemManager& book = Build();
    // The bars of both songs are checked, for either could become too narrow under letters of
    // another size.
    for (int bar = 0; bar < 2 * BarCount; ++bar)
        EXPECT_FALSE(HasCrowdedLyrics(*book.GetStaff(0)->GetMeasure(bar), 0)) << bar;
}

TEST_F(ScoreStructure, VersesBelowASongStandOverTheTitleOfTheNextOne)
{
    constexpr int BarCount = 8, SmallLetters = -12;
    for (const char* title : {"Thyme", "Heather"}) {
        CSystemManager& bars = AddSource(title, BarCount, {{"Voice", nullptr}});
        CEditTransaction edit(*sources.back(), nullptr);
        sources.back()->GetScore().title = title;
        bars.GetPart().showTitle = true;
        std::string music = "4:76 4:74 4:72 4:74";
        for (int bar = 1; bar < BarCount; ++bar)
            music += " | 4:76 4:74 4:72 4:74";
        WriteShortScore(edit, bars, 0, music);
        bars.GetFirstSystem()->GetMeasure(0)->CollectVerticalEvents().front()->SetLyricTextWithUndo(edit, 0, "oh", ' ');
        LayOutNewMusic(edit, bars.GetPart());
        bars.GetPart().Relayout();
        // The verses hang on the first bar of the last line, below the staff, as they do under a
        // printed song.
        CMeasure& last = bars.GetPart().CollectLines().back()->FirstStaff()->FirstMeasure();
        CTextChunk& verse = *CTextChunk::Insert(edit, last, 0);
        std::vector<tagETextStyle>& styles = sources.back()->GetScore().textStyles.styles;
        styles.push_back(styles.front());
        // Each song has its verses in a size of its own, under the same style number, which must
        // not be confused when the styles come together.
        styles.back().font.height = sources.size() == 1 ? -20 : SmallLetters;
        TextData words("If my true love she were gone", static_cast<int32_t>(styles.size()) - 1);
        words.lines.push_back(U"I would surely find another");
        verse.SetTextData(words);
        verse.SetPitch(HeightAt(-20));
        bars.GetPart().Relayout();
    }
    Read();
    JoinAll();
    CPart& book = Build().GetPart();
    book.Relayout();
    std::string order; // down the page
    for (const SystemLine* line : book.CollectLines()) {
        std::vector<PlacedText> texts = FindPlacedTexts(line->FirstStaff(), IsAnyText);
        std::sort(texts.begin(), texts.end(),
                  [](const PlacedText& a, const PlacedText& b) { return a.box.top < b.box.top; });
        for (const PlacedText& placed : texts)
            order += QString::fromStdU32String(placed.text->GetTextData().GetLine(0)).left(7).toStdString() + ", ";
        // The last line of the book has no next one. For the others, the lowest text of a line has
        // to end above each text that belongs to the line after it.
        const SystemLine* next = line->LastBar().GetNextSystem() == nullptr
                                     ? nullptr
                                     : book.FindSystemLineOfBar(*line->LastBar().GetNextSystem());
        for (const PlacedText& below : next == nullptr || texts.empty()
                                           ? std::vector<PlacedText>()
                                           : FindPlacedTexts(next->FirstStaff(), IsAnyText))
            EXPECT_LT(texts.back().box.bottom, below.box.top);
    }
    // The first title is missing here since the page prints it. The verses of the first song have
    // to come before the title of the second, although both lie between the same two lines.
    EXPECT_EQ(order, "If my t, Heather, If my t, ");
    const PlacedText last = FindPlacedTexts(book.CollectLines().back()->FirstStaff(), IsAnyText).back();
    EXPECT_EQ(book.GetScore()->textStyles.GetStyle(last.text->GetTextData().styleIndex).font.height, SmallLetters);
}

TEST_F(ScoreStructure, QuestionsBelowTheMusicComeOnceWhicheverStavesAndVoicesAreTaken)
{
    AddSource("Worksheet", 2, {{"High", "1:72 | 1:74"}, {"Low", "1:64 & 1:60 | 1:65 & 1:59"}});
    CPart& part = *sources.front()->GetScore().GetParts().front();
    // The question hangs on the lower staff, and it stands so far below that it concerns the whole
    // sheet.
    CTextChunk& question =
        *CTextChunk::Insert(sources.front()->GetTransaction(), *part.GetSystemManager().GetStaff(1)->GetMeasure(0), 0);
    question.SetTextData(TextData("1. In which key is it?", 0));
    question.SetPitch(HeightAt(-30));
    part.Relayout();
    Read();
    const Layout all = layout;
    const auto countQuestions = [&] {
        size_t count = 0;
        CPart& made = Build().GetPart();
        made.Relayout();
        for (const auto& line : made.CollectLines().back()->GetStaffLines())
            count += FindPlacedTexts(line.get(), IsAnyText).size();
        return count;
    };
    // When the staff that holds the question is left out, the upper one has to take it over.
    Remove(Layout::Parts, {1});
    EXPECT_EQ(countQuestions(), 1U);
    layout = all;
    Select(Layout::Parts, {1}); // for a staff of its own for each of the low voices
    // The lower part is doubled, and each copy would bring the question along. It may still appear
    // only once under the last line.
    layout.DuplicateSelected();
    layout.ConnectSelection(Layout::Parts, layout.GetBoxes(Layout::ScoreParts).front().id);
    EXPECT_EQ(countQuestions(), 1U);
}

TEST_F(ScoreStructure, WordsThatAreHiddenInOnePieceStayOutOfABookThatShowsOthers)
{
    // If the pieces disagree, the book shows lyrics, and the words that were hidden have to be
    // left out. If all are hidden, the words can stay in the music, since the setting of the book
    // hides them.
    const struct
    {
        std::vector<bool> areHidden; ///< in each piece
        setting::LyricsChoice choice;
        const char* words;
    } cases[] = {
        {{true, false}, setting::ShowLyrics, "_ | la | "},
        {{false, true}, setting::ShowLyrics, "la | _ | "},
        {{true, true}, setting::HideLyrics, "la | la | "},
    };
    for (const auto& [areHidden, choice, words] : cases) {
        sources.clear();
        map = ScrStrucSourceMap();
        for (const bool isHidden : areHidden) {
            const CSystemManager& bars = AddSource("Song", 1, {{"Recorder", "1:72"}});
            bars.GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().front()->SetLyricTextWithUndo(
                sources.back()->GetTransaction(), 0, "la", LyricSyllable::EndOfWord);
            sources.back()->SetPageInt(setting::Lyrics, isHidden ? setting::HideLyrics : setting::ShowLyrics);
        }
        Read();
        JoinAll();
        EXPECT_EQ(ListWords(Build(), 0), words);
        EXPECT_EQ(built[0].document->GetPageInt(setting::Lyrics), choice);
    }
}

TEST_F(ScoreStructure, ChordsOfABookLookAsInTheirPiecesAlsoWhenTheFirstOneHasNone)
{
    constexpr int32_t NoChords = -1;
    // The first tune has no chords, so its setting must not count for the book. Of the others two
    // show names and the last one diagrams.
    for (const int32_t appearance : {NoChords, int32_t(setting::ChordNameOnly), int32_t(setting::ChordNameOnly),
                                     int32_t(setting::FretboardOnly)}) {
        CSystemManager& bars = AddSource("Tune", 1, {{"Voice", "1:72"}});
        if (appearance == NoChords)
            continue;
        CGuitarChunkData chord;
        chord.SetChordName(3, 0, "m", "", "");
        CGuitarChordChunk::Insert(sources.back()->GetTransaction(), *bars.GetStaff(0)->GetMeasure(0), 0, chord);
        sources.back()->SetPageInt(setting::ChordAppearance, appearance);
        sources.back()->SetPageBool(setting::LongChordNames, false);
    }
    Read();
    JoinAll();
    std::vector<int32_t> looks;
    for (const auto& bar : Build().GetSystems()) {
        if (const CMeasureChunk* chunk = bar->GetMeasure(0)->FindChunkByTag(tags::GuitarChord)) {
            const auto& symbol = static_cast<const CGuitarChordChunk&>(*chunk);
            // The short form also depends on a setting of the source, which has to be carried over
            // to the book.
            EXPECT_EQ(symbol.BuildDocumentChordName(), "Em");
            looks.push_back(symbol.GetAppearanceInForce());
        }
    }
    // The last chord differs from the rest of the book, so it needs a look of its own instead of
    // the common one.
    EXPECT_THAT(looks, ElementsAre(setting::ChordNameOnly, setting::ChordNameOnly, setting::FretboardOnly));
}

TEST_F(ScoreStructure, StavesOfJoinedPiecesAreAsLargeAsInTheFirst)
{
    // The three sizes are the reference, a much smaller one, and one that is only about two
    // percent below the reference.
    for (const int32_t space : {900, 640, 880}) {
        CSystemManager& bars = AddSource("Tune", 8, {{"Violin", "4:72 4:74 4:76 4:77"}});
        for (CMeasure* measure : bars.GetStaff(0)->GetMeasures())
            measure->SetParam(CMeasure::LineSpacing, space);
    }
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    std::vector<int32_t> sizes;
    // The pieces have eight bars each, so bars 0, 8 and 16 are their first ones and 15 is the last
    // of the second.
    for (const int bar : {0, 8, 15, 16})
        sizes.push_back(bars.GetSystem(bar)->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    // The small piece is enlarged to nearly the size of the first. The third is close enough to it
    // and keeps its 880 exactly.
    EXPECT_THAT(sizes, ElementsAre(900, testing::AllOf(testing::Gt(880), testing::Le(900)),
                                   testing::AllOf(testing::Gt(880), testing::Le(900)), 880));
    // The enlargement concerns the book alone. The source must still have the size it was read
    // with.
    EXPECT_EQ(sources[1]->GetScore().GetParts().front()->GetSystemManager().GetSystem(0)->GetMeasure(0)->GetParam(
                  CMeasure::LineSpacing),
              640);
}

TEST_F(ScoreStructure, OnePieceInLargePrintMakesTheOthersOfItsBookNoSmaller)
{
    // The cover has one bar without music and thus shifts the bars of the second document by one.
    AddSource("Cover", 1, {{"Violin", nullptr}});
    const CSystemManager& book = AddSource("Book", 8, {{"Violin", "4:72 4:74 4:76 4:77"}});
    const int32_t usual = book.GetStaff(0)->GetMeasure(0)->GetParam(CMeasure::LineSpacing);
    const int32_t large = usual * 4 / 3;
    for (const int bar : {0, 1})
        book.GetStaff(0)->GetMeasure(bar)->SetParam(CMeasure::LineSpacing, large);
    book.GetSystem(2)->GetStartBarline()->SetParamWithUndo(sources.back()->GetTransaction(),
                                                           CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    Read();
    JoinAll();
    const CSystemManager& bars = Build();
    std::vector<int32_t> sizes;
    for (const int bar : {0, 1, 3, 8})
        sizes.push_back(bars.GetSystem(bar)->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    // In the joined score bars 1 and 2 are the large ones, and from bar 3 on the size is the
    // usual. Measuring the piece by its first bars would shrink the others to make these fit.
    EXPECT_THAT(sizes, ElementsAre(usual, large, usual, usual));
}

TEST_F(ScoreStructure, TheNextPieceBeginsANewPageWhereItIsToDoSo)
{
    AddTunes(); // The first one is the cover, and the second has a page turn of its own.
    const auto endPage = [&](size_t source, int bar) {
        CPart& part = *sources[source]->GetScore().GetParts().front();
        part.GetSystemManager().GetSystem(bar)->GetEndBarline()->SetParam(CBarlineChunk::LayoutBreakParam,
                                                                          CBarlineChunk::BreakPage);
    };
    // The break behind the last bar of the first tune separates two pieces and has to be kept.
    // That behind the first bar of the second was a page turn for other paper and is dropped.
    endPage(0, LengthOfTune - 1);
    endPage(1, 0);
    Read();
    JoinAll();
    const CPart& book = Build().GetPart();
    std::vector<int> firstBars;
    for (const auto& page : book.GetPages())
        firstBars.push_back(page->GetLines().front()->FirstBar().GetIndex());
    // Just two pages are expected, beginning at bars 0 and 4. A third one that starts at bar 5
    // would come from the old page turn.
    EXPECT_THAT(firstBars, ElementsAre(0, LengthOfTune));
}

TEST_F(ScoreStructure, WhatStandsAtTheHeadOfAPageStaysThoughTheSingerWaitsAboveIt)
{
    std::string music; // two bars to a line
    // There are 64 sixteenths with a bar line before each sixteenth of them but the first, which
    // makes four full bars.
    for (int note = 0; note < 4 * 16; ++note)
        music += (note == 0 ? "" : note % 16 == 0 ? " | " : " ") + std::string("16:60");
    CSystemManager& bars = AddSource("Song", 4, {{"Soprano", "1:r | 1:r | 1:72 | 1:72"}, {"Piano", music.c_str()}});
    for (const auto& bar : bars.GetSystems())
        bar->SetWidth(bars.GetPart().pageSetup.GetPageFormat(0).GetContentWidth() / 2);
    // The singer is hidden in both bars of the first line, so the subtitle can hang only on the
    // piano, which is the lower staff of the score.
    for (const int bar : {0, 1})
        bars.GetStaff(0)->GetMeasure(bar)->SetVisibleWithUndo(sources.back()->GetTransaction(), false);
    CTextChunk& subtitle = *CTextChunk::Insert(sources.back()->GetTransaction(), *bars.GetStaff(1)->GetMeasure(0), 0);
    subtitle.SetTextData(TextData("Song and Chorus", 0));
    subtitle.SetPitch(HeightAt(40));
    bars.GetPart().Relayout();
    ASSERT_EQ(FindHead(*bars.GetPart().FirstPage()).size(), 1U);
    Read();
    EXPECT_EQ(FindHead(*Build().GetPart().FirstPage()).size(), 1U);
}

/// Its staff has another name, so that the book gets another one for it.
TEST_F(ScoreStructure, ASongFromWiderPaperKeepsItsLinesAndTheRoomOverThem)
{
    constexpr int Length = 8;
    for (const char* player : {"Flute", "Voice"}) {
        CSystemManager& bars = AddSource(player, Length, {{player, "4:72 4:74 4:76 4:77"}});
        CPart& part = bars.GetPart();
        sources.back()->SetPageInt(setting::ChordAppearance, setting::ChordNameOnly);
        const bool isWider = sources.size() == 2;
        // The second song has margins of 5 instead of 20 millimetres, so its lines are 30
        // millimetres longer and each of its four bars is 7.5 millimetres wider.
        for (PageFormat& paper : part.pageSetup.templates)
            paper.leftMargin = paper.rightMargin = (isWider ? 5 : 20) * UnitsPerMillimetre;
        for (const auto& bar : bars.GetSystems()) {
            bar->SetWidth(part.pageSetup.GetPageFormat(0).GetContentWidth() / 4);
            CGuitarChordChunk::Insert(sources.back()->GetTransaction(), *bar->GetMeasure(0), 9000, {}, 0);
        }
    }
    Read();
    JoinAll();
    const CPart& book = Build().GetPart();
    std::vector<size_t> lengths;
    for (const SystemLine* line : book.CollectLines())
        lengths.push_back(line->GetBars().size());
    // On the paper of the first song four of the wider bars don't fit side by side. They have to
    // be narrowed, or the last of each line would go to the next one.
    EXPECT_THAT(lengths, ElementsAre(4, 4, 4, 4));
    const auto roomOver = [](const SystemLine* line) { return line->FirstStaff()->GetSpaceAbove(); };
    // Both songs show chord names without diagrams. The staff that came from the second song must
    // not reserve the taller room that diagrams need.
    EXPECT_EQ(roomOver(book.CollectLines().back()), roomOver(book.CollectLines().front())) << "as for diagrams";
}

TEST_F(ScoreStructure, TupletsOfABookLookAsMostOfThemDid)
{
    // The pieces have one, two and no triplets.
    for (const char* music : {"8t:72 8t:74 8t:76", "8t:72 8t:74 8t:76 8t:72 8t:74 8t:76", "4:72"}) {
        AddSource("Tune", 1, {{"Violin", music}});
        const bool isSecond = sources.size() == 2;
        sources.back()->SetPageInt(setting::TupletBracket, isSecond ? setting::NoBracket : setting::FlatBracket);
    }
    Read();
    JoinAll();
    Build();
    // Counted by pieces, the flat bracket would win by two to one. Counted by tuplets, it is two
    // to one for those without a bracket, since the last piece has none at all.
    EXPECT_EQ(built.front().document->GetPageInt(setting::TupletBracket), setting::NoBracket);
}

TEST_F(ScoreStructure, AllElementsComeToTheirPlacesTwice)
{
    for (const char* listing : {"elements.txt", "rhythms.txt", "duet.txt"}) {
        SCOPED_TRACE(listing);
        sources.clear();
        map = {};
        for (int movement = 0; movement < 2; ++movement) {
            // The listing is composed and loaded anew for each movement, so both have equal
            // contents but nothing in common that one could change for the other.
            CScore& score = sources.emplace_back(LoadScore(ComposeScore(QLatin1String(listing))).document)->GetScore();
            while (score.GetParts().size() > 1)
                score.RemovePartAt(1);
            // Long rests are opened into single bars first, so that the number of bars of the
            // source is what the result has to have twice.
            score.GetParts().front()->ExpandMultiRests(sources.back()->GetTransaction());
        }
        Read();
        JoinAll();

        const CSystemManager& source = sources[0]->GetScore().GetParts().front()->GetSystemManager();
        const CSystemManager& bars = Build();
        const int length = source.GetSystemCount();
        ASSERT_EQ(std::pair(bars.GetStaffCount(), bars.GetSystemCount()),
                  std::pair(source.GetStaffCount(), 2 * length));
        for (const auto& staff : source.GetStaves()) {
            const CStaff& made = *bars.GetStaff(staff->GetIndex());
            EXPECT_EQ(made.GetInstrumentEntry(), staff->GetInstrumentEntry());
            // Twice the number of spanners means that none was lost and none was split or joined
            // at the seam.
            EXPECT_EQ(made.GetSpanners().size(), 2 * staff->GetSpanners().size());
            for (const int first : {0, length}) {
                // Both halves are compared with the same source, the second one from the bar at
                // which the repetition begins.
                EXPECT_EQ(ListContents(made, first, length), ListContents(*staff, 0, length));
                EXPECT_EQ(made.GetMeasure(first)->GetParam(CMeasure::LineSpacing),
                          staff->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
            }
        }
    }
}

TEST_F(ScoreStructure, TwoMovementsOfASonataFollowEachOther)
{
    const auto compose = [&](const char* title, int barCount, int lowestKey) {
        std::string music;
        // The lowest note climbs by semitones and starts again after 13 bars, so neighbouring bars
        // differ and a shifted bar would be noticed.
        for (int bar = 0; bar < barCount; ++bar)
            music += (bar > 0 ? " | 2:" : "2:") + std::to_string(lowestKey + bar % 13) + " 4:64+67 4:r";
        CSystemManager& bars =
            AddSource(title, barCount, {{"Violin", music.c_str()}, {"Piano", music.c_str()}, {"Piano", music.c_str()}});
        CEditTransaction& edit = sources.back()->GetTransaction();
        bars.GetStaff(0)->SetInstrumentIndex(7);
        // The loop ends before the last bar, since each slur leads into the bar that follows.
        // Words, dynamics and slurs go round the three staves in turn.
        for (int bar = 0; bar + 1 < barCount; ++bar) {
            CStaff& staff = *bars.GetStaff(bar % 3);
            CMeasure& measure = *staff.GetMeasure(bar);
            CVerticalEventChunk& first = *measure.CollectVerticalEvents().front();
            first.SetLyricTextWithUndo(edit, 0, title + std::to_string(bar), LyricSyllable::EndOfWord);
            InsertDynamic(edit, measure, 1 + bar % 8, first.GetPosition());
            CreateSlur(edit, {&measure, first.GetPosition() - 1}, {staff.GetMeasure(bar + 1), first.GetPosition() + 1});
        }
        // The pointer stays good while the second source is added, for the documents themselves
        // don't move.
        return &bars;
    };
    // The braces fix the order of the two calls, so the longer movement is the first source. The
    // second one begins at bar 40, and together they have 72 bars.
    const std::pair<const CSystemManager*, int> movements[] = {{compose("I", 40, 60), 0}, {compose("II", 32, 65), 40}};
    Read();
    JoinAll();

    const CSystemManager& bars = Build();
    ASSERT_EQ(std::pair(bars.GetStaffCount(), bars.GetSystemCount()), std::pair(3, 72));
    for (const auto& [source, firstBar] : movements) {
        for (const auto& staff : source->GetStaves()) {
            const CStaff& made = *bars.GetStaff(staff->GetIndex());
            const int length = source->GetSystemCount();
            EXPECT_EQ(ListContents(made, firstBar, length), ListContents(*staff, 0, length));
            EXPECT_EQ(made.GetInstrumentEntry(), staff->GetInstrumentEntry());
        }
    }
}

TEST_F(ScoreStructure, RandomEditsLeaveItSoundAndWhatPassesCanBeBuilt)
{
    AddSource("I", 2, {{"Violin", "1:76 | 1:74"}, {"Piano", "1:72 & 1:67 | 1:60"}});
    AddSource("II", 1, {{"Piano", "1:60"}});
    AddSource("III", 3, {{"Violin", "1:76"}, {"Violin", nullptr}, {"Piano", "1:64 & 1:60"}});
    Read();
    // The seed comes from the environment and is 0 if none is set, so a run can be repeated
    // exactly or varied from outside.
    std::mt19937 random(qEnvironmentVariableIntValue("RANDOM_SEED"));
    // The remainder needs a count above zero. The callers check for empty columns first.
    const auto below = [&](size_t count) { return int(random() % count); };
    int builds = 0;
    // The loop stops at the first failure, since a layout that is broken once would go on to give
    // thousands of messages.
    for (int edit = 0; edit < 10000 && !HasFailure(); ++edit) {
        SCOPED_TRACE(edit);
        // Every twentieth round starts again from the sources. Otherwise removals and copies would
        // soon leave little that resembles a score.
        if (edit % 20 == 0)
            layout = map.GetSnapshot();
        // The voices are in view in half of the rounds, and a column can be chosen only if it is
        // in view.
        layout.visibleColumns = Layout::Voices + below(2);
        const int column = below(layout.visibleColumns);
        const size_t count = layout.GetBoxes(column).size();
        const size_t parents = column > 0 ? layout.GetBoxes(column - 1).size() : 0;
        // Both places may be the same, which then selects one box. An empty column is edited with
        // nothing selected, which must do no harm either.
        Select(column, count > 0 ? std::vector{below(count), below(count)} : std::vector<int>());
        // The list is made anew in each round, and its entries see the column and counts of this
        // round. With no parent to connect to, an id of -1 is passed, which belongs to no box.
        const std::function<void()> edits[] = {
            [&] { layout.AddBox(column, below(12)); },
            [&] { layout.RemoveSelected(); },
            [&] { layout.DuplicateSelected(); },
            [&] { layout.MoveSelection(column, below(9) - 4); },
            [&] { layout.MergeSelected(); },
            [&] { column == Layout::ScoreParts ? layout.JoinSelected() : layout.Arrange(); },
            [&] { layout.ConnectSelection(column, parents > 0 ? layout.GetBoxes(column - 1)[below(parents)].id : -1); },
        };
        edits[below(std::size(edits))]();
        CheckSoundness();
        // Building is slow, so it is tried in every fourth round, and only for layouts that have a
        // document and pass both checks. What they let through has to build without fail.
        if (edit % 4 == 0 && !layout.GetBoxes(Layout::Documents).empty() && !layout.Validate() &&
            !layout.CheckVoiceSources(map.GetSnapshot())) {
            Build();
            ++builds;
        }
    }
    // Of 2500 attempts more than 100 have to get this far, or the checks would refuse so much that
    // the test proved little about building.
    EXPECT_GT(builds, 100);
}

} // namespace

} // namespace vx
