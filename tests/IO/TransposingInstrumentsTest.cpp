// Whatever is done with the parts of transposing instruments, their notes sound as before.

#include "Framework/Dialogs/ProgressInterface.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXmlComposer.h"
#include "IO/XmlFiles.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Edits/NamedInstrument.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "Score/Structure/ScrStrucSourceMap.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/WithFonts.h"

#include <QScopedValueRollback>

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>
#include <numeric>

namespace vx {

namespace {

using namespace compose;

// A row of test data; the transposition is in semitones and is added to the written MIDI key, so
// that with -3 a written F4 (65) sounds as 62.
struct Instrument
{
    const char* name;
    int transposition;
    const char* otherName; ///< of the same player
};
// The tests pick rows 0, 1, 5 and 13 by position, so new rows belong at the end. Rows 0 and 3
// share a name but not a transposition.
constexpr Instrument Instruments[] = {
    {"Clarinet in A", -3, "Solo Clarinet"},
    {"Clarinet in B", -2, "Clarinet 1"},
    {"Clarinet in Eb", 3, "Klarinette"},
    {"Clarinet in A", 0, "Clarinet in A 2"}, // in a score in C
    {"Bass Clarinet", -14, "Bassklarinette"},
    {"Horn in F", -7, "Horn 2"},
    {"Horn in D", -10, "Solo Horn"},
    {"English Horn", -7, "Corno inglese"},
    {"Alto Saxophone", -9, "Alto Sax 1"},
    {"Trumpet in D", 2, "Trumpet"},
    {"Piccolo", 12, "Picc."},
    {"Guitar", 0, "Guitar 1"}, // under a clef with an 8, for instance
    {"Double Bass", -12, "Kontrabass"},
    {"Viola", 0, "Bratsche"},
};

// Import appends to `documents`, Edit works on the last of them, and Build with no staff joins
// them all. So a test finishes its edits of one document before it imports the next, and clears
// the list to keep old documents out of a book.
class TransposingInstruments : public WithFonts, public testing::Test, public XmlFiles
{
protected:
    using Keys = std::vector<int>;

    static Text Transposed(int semitones)
    {
        // Division rounds toward zero, so both parts have the same sign and add up again: -14
        // becomes chromatic -2 and octave-change -1.
        return Tag("transpose", Tag("chromatic", semitones % 12) + Tag("octave-change", semitones / 12));
    }

    /// Two bars in F, written in the same way for all.
    static Measures Part(const Instrument& instrument, const Text& second = "")
    {
        // The written keys are 65, 66, 70 and then 65, 71, 72, from which the expected sounds
        // follow. `second` stands before the second bar's notes, where new attributes can take
        // effect.
        return {Start(2, Time("2", 4), Clef("G", 2) + Transposed(instrument.transposition), -1) +
                    Harmony("F", "major") + Note("F4", 1, "eighth") + Note("F#4", 1, "eighth") +
                    Note("Bb4", 2, "quarter"),
                second + Note("F4", 1, "eighth") + Note("B4", 1, "eighth") + Note("C5", 2, "quarter")};
    }

    CSystemManager& Import(const std::vector<Instrument>& players, Text text)
    {
        // Each pass replaces the first "Player" that is left, so the names follow the order of the
        // parts, and none may contain that word itself.
        for (const Instrument& player : players)
            text.replace(text.find("Player"), 6, player.name);
        // The unique_ptr keeps a document at its address when the vector grows, so references from
        // earlier imports hold until `documents` is cleared.
        CScoreDocument& document = *documents.emplace_back(std::make_unique<CScoreDocument>());
        CEditTransaction building(document, nullptr);
        EXPECT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, MakeFile(text)));
        return document.GetScore().GetParts().front()->GetSystemManager();
    }
    CSystemManager& Import(const std::vector<Instrument>& players)
    {
        std::vector<Measures> parts;
        for (const Instrument& player : players)
            parts.push_back(Part(player));
        return Import(players, Score(parts));
    }
    CEditTransaction& Edit() { return documents.back()->GetTransaction(); }

    // Adds to each written key the transposition for the note's voice, in the order of the events.
    // Rhythm is not compared.
    static Keys Heard(CMeasure& measure)
    {
        Keys keys;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes())
                keys.push_back(note->GetMidiKey() + GetTransposition(measure.GetStaff(), note->GetVoice()));
        }
        return keys;
    }

    static int CountOssias(const CStaff& staff)
    {
        return int(std::count_if(staff.GetSpanners().begin(), staff.GetSpanners().end(),
                                 [](const auto& spanner) { return spanner->tag == tags::Ossia; }));
    }

    void Copy(CMeasure& from, CMeasure& to, bool replace)
    {
        // CopySelection is given the part and not a measure, so earlier selections must go first.
        from.GetStaff().GetPart().DeselectAll();
        from.SelectMeasure();
        ScoreClipboard clipboard;
        clipboard.CopySelection(from.GetStaff().GetPart(), true, true);
        from.GetStaff().GetPart().SetMarked(false);
        clipboard.PasteMeasures(to, Edit(), replace);
    }

    /// Puts all documents into one book; with a staff, only that goes into a part of its own.
    CSystemManager& Build(int staff = -1)
    {
        ScrStrucSourceMap map;
        for (const auto& document : documents)
            map.ReadDocument(*document, "score");
        ScrStrucLayout layout = map.GetSnapshot();
        layout.visibleColumns = ScrStrucLayout::ColumnCount;
        layout.Arrange();
        // Replaces the selection by the wanted boxes of a column, counted by rows. They are
        // fetched on each call because the steps between change the layout.
        const auto select = [&](int column, auto isWanted) {
            layout.ClearSelection();
            const auto boxes = layout.GetByRows(column);
            for (int i = 0; i < int(boxes.size()); ++i)
                layout.At(boxes[size_t(i)]).isSelected = isWanted(i);
        };
        if (staff >= 0) {
            // Selects the staves to drop: with staff 1 of two, box 0 goes.
            select(ScrStrucLayout::Parts, [&](int i) { return i != staff; });
            layout.RemoveSelected();
        }
        else {
            select(ScrStrucLayout::Documents, [](int) { return true; });
            layout.MergeSelected();
            select(ScrStrucLayout::ScoreParts, [](int) { return true; });
            layout.JoinSelected();
        }
        CScoreStructure4 structure;
        const auto records = map.BuildStructure(layout);
        // This ends the document of an earlier Build, and with it the references into that one.
        built = std::make_unique<CScoreDocument>();
        EXPECT_EQ(structure.FillNewDocument(*built, records.front()), CScoreStructure4::Result::Built);
        return built->GetScore().GetParts().front()->GetSystemManager();
    }

    // Puts the old value of the static flag back after the test. It stands before `progress`, so
    // the flag is set before that object is made and restored after it is gone.
    const QScopedValueRollback<bool> withoutDialog{CProgressInterface::runJobsWithoutDialog, true};
    CProgressInterface progress;
    std::vector<std::unique_ptr<CScoreDocument>> documents;
    std::unique_ptr<CScoreDocument> built;
};

TEST_F(TransposingInstruments, AnotherNameOfThePlayerChangesNoSound)
{
    for (const Instrument& player : Instruments) {
        SCOPED_TRACE(player.name);
        CStaff& staff = *Import({player}).GetStaff(0);
        const Keys before = Heard(*staff.GetMeasure(0));
        // Without this number, 62 for the first row, the comparisons below would also hold if the
        // import lost the transposition.
        EXPECT_EQ(before.front(), 65 + player.transposition);
        for (const char* name : {player.otherName, player.name, "My own part"}) {
            // A negative index means that the name brings no instrument, so the staff keeps its
            // own.
            const ChosenStaffName chosen = ChooseStaffName(name, staff.GetInstrumentTable());
            ChangeInstrumentWithUndo(Edit(), staff, name,
                                     chosen.instrument < 0 ? staff.GetInstrumentIndex() : chosen.instrument);
            staff.SetNamesWithUndo(Edit(), name, "");
            EXPECT_EQ(Heard(*staff.GetMeasure(0)), before) << name;
        }
    }
}

TEST_F(TransposingInstruments, AnInstrumentThatIsChosenFromTheListSoundsAsItSays)
{
    const auto choose = [&](CStaff& staff, int instrument) {
        const CString name = staff.GetInstrumentTable().GetEntry(instrument).name;
        ChangeInstrumentWithUndo(Edit(), staff, name, instrument);
        return GetTransposition(staff, 0);
    };
    CStaff& bass = *Import({{"Bass Guitar", 0, ""}}).GetStaff(0);
    EXPECT_EQ(choose(bass, bass.GetInstrumentTable().FindByPrintedName("Fingered Bass")), -12);

    CStaff& viola = *Import({{"Viola", 0, ""}}).GetStaff(0);
    // The staff has this name before the table has such an entry, so the later choice leaves the
    // name as it is and must still bring -10.
    viola.SetNamesWithUndo(Edit(), "Mandola", "");
    InstrumentTable& instruments = viola.GetPart().GetScore()->instrumentTable;
    const int mandola = instruments.AddEntry();
    InstrumentEntry& entry = instruments.entries[size_t(mandola)];
    std::tie(entry.name, entry.program, entry.transposition) = std::tuple("Mandola", 25, -10);
    EXPECT_EQ(choose(viola, mandola), -10) << "a name that the staff had before";
}

TEST_F(TransposingInstruments, CopiesSoundAsTheirModelsInOtherStavesAndInOssias)
{
    for (const Instrument& player : Instruments) {
        for (const Instrument& other : {Instruments[0], Instruments[5], Instruments[13]}) {
            SCOPED_TRACE(Text(player.name) + " to " + other.name);
            CSystemManager& bars = Import({player, other});
            // From Horn in F to Clarinet in A, 58, 59, 63 must still sound, which a staff at -3
            // writes as 61, 62, 66.
            const Keys heard = Heard(*bars.GetStaff(0)->GetMeasure(0));
            Copy(*bars.GetStaff(0)->GetMeasure(0), *bars.GetStaff(1)->GetMeasure(1), true);
            EXPECT_EQ(Heard(*bars.GetStaff(1)->GetMeasure(1)), heard);

            // The ossia goes in at index 0, so from here on the player's staff is 1 and the other
            // one 2.
            CStaff& ossia = *bars.GetPart().InsertStaffWithUndo(Edit(), 0, CStaff::OssiaAbove, bars.GetStaff(0));
            CMeasure& cue = *ossia.GetMeasure(1);
            CreateOssia(Edit(), {&cue, 0}, {&cue, COssiaChunkData::RightEdge});
            // The second pass pastes over the notes of the first; if they stayed, the list of keys
            // would be too long.
            for (const bool replace : {false, true}) {
                Copy(*bars.GetStaff(1)->GetMeasure(0), cue, replace);
                EXPECT_EQ(Heard(cue), heard);
                EXPECT_EQ(CountOssias(ossia), 1);
            }
            // The written key is still that of the model, so the ossia must transpose as the staff
            // it belongs to.
            EXPECT_EQ(cue.CollectVerticalEvents().front()->CollectNotes().front()->GetMidiKey(), 65);
            Copy(cue, cue, true);
            EXPECT_EQ(CountOssias(ossia), 1) << "and not the copied one as well";
            Copy(cue, *bars.GetStaff(2)->GetMeasure(0), true);
            EXPECT_EQ(Heard(*bars.GetStaff(2)->GetMeasure(0)), heard);
        }
    }
}

TEST_F(TransposingInstruments, PartsAndBooksSoundAsTheirScores)
{
    for (const Instrument& player : Instruments) {
        SCOPED_TRACE(player.name);
        documents.clear();
        CSystemManager& score = Import({Instruments[1], player});
        const Keys heard = Heard(*score.GetStaff(1)->GetMeasure(1));
        EXPECT_EQ(Heard(*Build(1).GetStaff(0)->GetMeasure(1)), heard);

        documents.clear();
        Import({Instruments[0]});
        // Both documents name the player alike, but their transpositions may differ, as -3 and -7
        // do for Horn in F.
        CSystemManager& second = Import({{Instruments[0].name, player.transposition, ""}});
        CStaff& ossia = *second.GetPart().InsertStaffWithUndo(Edit(), 0, CStaff::OssiaAbove, second.GetStaff(0));
        CreateOssia(Edit(), {ossia.GetMeasure(1), 0}, {ossia.GetMeasure(1), COssiaChunkData::RightEdge});
        Copy(*second.GetStaff(1)->GetMeasure(1), *ossia.GetMeasure(1), false);
        const CSystemManager& book = Build();
        ASSERT_EQ(book.GetStaffCount(), 2);
        // Each document has two bars, so index 3 is the second bar of the second document. For
        // Horn in F it sounds as 58, 64, 65, in the ossia and in the main staff.
        for (const auto& staff : book.GetStaves())
            EXPECT_EQ(Heard(*staff->GetMeasure(3)), heard);
    }
}

TEST_F(TransposingInstruments, APlayerMayTakeAnotherInstrumentInAMusicXmlFile)
{
    const Instrument& clarinet = Instruments[0];
    for (const int second : {-2, 3, -14, -15}) {
        SCOPED_TRACE(second);
        // The second bar changes key and transposition, and the third changes them back. The third
        // takes its notes from the second, cut at the first "<note" to leave the attributes and
        // the harmony behind.
        Measures part = Part(clarinet, Attributes(Key(-2) + Transposed(second)) + Harmony("F", "major"));
        part.push_back(Attributes(Key(-1) + Transposed(clarinet.transposition)) +
                       part[1].substr(part[1].find("<note")));
        const CSystemManager& bars = Import({clarinet}, Score({part}));
        CStaff& staff = *bars.GetStaff(0);
        EXPECT_THAT(Heard(*staff.GetMeasure(0)), testing::ElementsAre(62, 63, 67));
        EXPECT_THAT(Heard(*staff.GetMeasure(1)), testing::ElementsAre(65 + second, 71 + second, 72 + second));
        EXPECT_THAT(Heard(*staff.GetMeasure(2)), testing::ElementsAre(62, 68, 69));
        const auto* text = static_cast<const CTextChunk*>(staff.GetMeasure(1)->FindChunkByTag(tags::Text));
        // -15 is exactly an octave below the clarinet's -3, while -14 is eleven semitones below it
        // and needs the text.
        EXPECT_EQ(text != nullptr, second != -15) << "a clef tells of octaves";
    }
}

} // namespace

} // namespace vx
