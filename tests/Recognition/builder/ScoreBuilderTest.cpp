/*
 * Puts symbols on blank or printed pages by their pixel rectangles, has a score built from them,
 * and checks the score as short strings or by single properties. Each line of a sketch goes either
 * to a symbol manager or, after the managers have written their finds, straight to the builder.
 * The page is built in a document of its own and then merged into the score under test, so several
 * pages can be joined before the finishing pass runs over all of them. Some tests look at the
 * merged score without that pass, because ties and slurs are already there. Staff lines are 20
 * pixels apart, so a step is 10: under a treble clef, a head from 230 to 250 on a staff whose top
 * is 200 is the middle line, key 71.
 */
#include "Recognition/builder/ScoreBuilder.h"

#include "Framework/GuiTest.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/RecognizedScore.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Finishing/MeasureFinishing.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/ShortScore.h"
#include "Score/StaffBracketing.h"
#include "Score/StaffNames.h"
#include "Score/System.h"

#include <fstream>
#include <iterator>
#include <sstream>

namespace vx {
namespace {

using testing::ElementsAre;
using Words = std::vector<std::string>;

/// A page of 300 dpi on which symbols are put by their rectangles.
class SketchedPage
{
public:
    /// Each system is a list of the rows of its top lines.
    explicit SketchedPage(const std::vector<std::vector<int>>& systems, int right = 2300)
    {
        // Inner lists become systems: {{200, 400}} is one system of two staves, {{200}, {400}} are
        // two systems of one staff each.
        for (const std::vector<int>& tops : systems)
            for (const int top : tops) {
                // Staves are numbered through in this order over all systems. That running number
                // is what the symbol lines give as their staff, so the only staff of a second
                // system is 1.
                table.staves.push_back(page.Staff(100, right, top));
                table.staves.back().flags = top == tops.back() ? 0 : StaffLink::Below;
            }
        // The table has to be complete here, because Begin sets up the staff geometry and builds
        // the systems from it.
        Begin();
    }

    /// A printed page, of which only the staves are taken from the recogniser.
    explicit SketchedPage(const std::string& name)
    {
        // Takes the place of the blank page before Begin measures the image for the page format.
        page.bitmap = TestPage(name);
        RunPage(TestPage(name), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
            table = recognizer.Staves();
        });
        Begin();
    }

    /// The lines are those of every-symbol.list. What has no manager comes when the managers have had their turn.
    void Read(std::istream&& lines)
    {
        // Keeps the order of the lines, which matters for symbols that lean on an earlier one, as
        // a "beamed" note does on the last "beam".
        std::vector<Symbol> later;
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            Symbol symbol;
            CRect& rect = symbol.rect;
            // A line with fewer than a kind, a staff and four edges is passed over, so blank lines
            // do no harm. Numbers that don't parse are dropped in the same silent way.
            if (!(words >> symbol.kind >> symbol.staff >> rect.left >> rect.top >> rect.right >> rect.bottom))
                continue;
            // Whatever integers follow the rectangle, possibly none. Some kinds read an empty list
            // as a meaning of its own, so a missing value is not the same as 0.
            symbol.values.assign(std::istream_iterator<int>(words), {});
            if (!Locate(symbol))
                later.push_back(symbol);
        }
        // Stems, heads and barlines have to be in the score before the rest is built, since arcs,
        // tuplets, chord names and the like are attached to what is already there.
        set.WriteToScore(builder, 0);
        for (const Symbol& symbol : later)
            Build(symbol);
        // Comes last, when both the managers and the direct calls have delivered everything for
        // the page.
        builder.EndPage();
    }

    // Declared before the builder, which takes this document's score when it is initialised. Tests
    // merge from it or go on working in it directly.
    CScoreDocument document;

private:
    // One line of a sketch, with its rectangle in page pixels. What the values mean depends on the
    // kind.
    struct Symbol
    {
        std::string kind;
        int staff = 0;
        CRect rect;
        std::vector<int> values;
    };

    // Shared end of both constructors. It needs the final image and the filled table, and leaves
    // the builder with an open page onto which Read can put symbols.
    void Begin()
    {
        const CRunLengthImage& runs = page.Runs();
        // PositionOf and the stem records use the data of each staff that is set up here, so this
        // precedes any symbol.
        set.SetUpStaffGeometry();
        PageFormat format;
        // At 300 dpi the drawn page of 2400 by 1600 pixels is 8 inches wide and 5 1/3 inches high.
        format.SetSizeFromPixels(runs.Width(), runs.Height(), 300);
        // Part, page and systems are opened from the outside in. Read closes the page again.
        builder.BeginPart();
        builder.BeginPage({}, format, 300);
        builder.BuildSystems(table);
    }

    // Turns the rectangle of a head into its position on the staff, using the geometry of that
    // staff and no clef. The pitch therefore comes out later, from the clef and key in the score.
    int PositionOf(const Symbol& head) const { return StaffPositionOf(set.StaffData(head.staff).context, head.rect); }

    // The values are the number of flags and of dots. The index of the new stem is kept, so that
    // the "head" lines after it know where they belong; a stem must come before its heads and on
    // the same staff.
    void LocateStem(const Symbol& symbol)
    {
        CLocStem stem = CLocStem::At(symbol.rect);
        stem.valid = true, stem.flags = symbol.values[0], stem.dots = symbol.values[1];
        lastStem = set.StaffData(symbol.staff).InsertStem(stem);
    }

    // Adds a head to the last stem that was read. Several heads in a row make a chord on that
    // stem.
    void LocateHead(const Symbol& head)
    {
        CLocStem& stem = set.StemRecordOf(head.staff, lastStem);
        // A stem at the left edge of its head points down, any other up. With a head from 300 to
        // 325, a stem from 300 to 303 hangs down and one from 322 to 325 stands up. The two left
        // edges must be equal to the pixel, and the last head of a chord decides.
        stem.pointsDown = head.rect.left == stem.stemRect.left;
        // 0 stands for a filled head and anything else for a hollow one. Without flags, the first
        // is described as /4 and the second as /3.
        stem.filledHeads = head.values[0] == 0;
        stem.AddNote(CLocNote::In({head.rect, stem.pointsDown, PositionOf(head)}, stem.filledHeads));
        // The bounds have to take in the new head, or the stem would still count as no larger than
        // before.
        stem.UpdateBoundRect();
    }

    // The value is the number of accidentals. Each gets the rectangle of the whole signature, so a
    // sketch need not place them one by one.
    void LocateKey(const Symbol& symbol)
    {
        CLocMgrKeySign::KeySignatureEntry key(symbol.staff, symbol.rect);
        key.accidentals.assign(symbol.values[0], symbol.rect);
        set.keySignatures.Add(key);
    }

    // Hands a symbol to the manager of its kind and returns false if there is none, in which case
    // Read builds it later. Kinds that need their own arguments come first, the others share one
    // call.
    bool Locate(const Symbol& symbol)
    {
        const auto& [kind, staff, rect, values] = symbol;
        // These managers are all filled by the same Add call with one number, which is 0 if the
        // line gives none. A further kind of this sort only needs an entry here.
        const std::map<std::string, CLocMgr*> plain = {
            {"clef", &set.clefs},        {"dynamic", &set.dynamics.mf},   {"sf", &set.dynamics.sf},
            {"pedal", &set.pedalPed},    {"release", &set.pedalStar},     {"trill", &set.trills},
            {"jump", &set.jumps},        {"repeat", &set.measureRepeats}, {"bars", &set.multiMeasureRests},
            {"octave", &set.octaveLines}};
        // The manager counts from the beginning of the staff: where xStart is 100, a barline at
        // 900 is stored as 800. Only the left edge and the style are used, which is why most
        // sketches leave the other edges at 0.
        if (kind == "barline")
            set.barlines.AddSorted(staff, {rect.left - table[staff].xStart, 0, 0, 0}, false, BarlineStyle(values[0]));
        else if (kind == "key")
            LocateKey(symbol);
        else if (kind == "stem")
            LocateStem(symbol);
        else if (kind == "head")
            LocateHead(symbol);
        else if (kind == "grace")
            set.graceNotes.AddGroup(staff, rect, PositionOf(symbol), false);
        else if (kind == "arpeggio")
            set.arpeggios.Add(rect, staff);
        else if (kind == "rest")
            set.rests.AddRest(staff, rect, values[0]);
        else if (kind == "time")
            set.timeSignatures.AddCandidate(staff, rect, values[0], values[1]);
        else if (kind == "pedal-line")
            set.longPedals.AddPedal(staff, rect, values);
        else if (plain.count(kind) > 0)
            plain.at(kind)->Add(staff, rect, values.empty() ? 0 : values[0]);
        else
            return false;
        return true;
    }

    /// The value tells how far down its stem reaches.
    void BuildBeamed(const Symbol& head)
    {
        // The stem joins the beam of the last "beam" line, or none if there was no such line. The
        // builder may refuse a stem, and then there is nothing to put a note on.
        CStemChunk* stem = builder.AddStem(0, head.rect.left, duration::Eighth, 0, false, beam);
        if (stem == nullptr)
            return;
        builder.AddNoteToStem(PositionOf(head), 0, 0, head.rect);
        // A stem of three pixels' width, from the top of the head down to the given row. Without a
        // value the length is left to the builder.
        if (!head.values.empty())
            builder.SetStemLength(0, *stem, false, {head.rect.left, head.rect.top, head.rect.left + 3, head.values[0]});
    }

    // Calls the builder directly for kinds without a manager. An unknown kind makes the test fail,
    // so a misspelt line can't pass unnoticed.
    void Build(Symbol symbol)
    {
        auto& [kind, staff, rect, values] = symbol;
        // The calls below don't name a staff, so the cursor has to be moved before each symbol.
        builder.SetCursorToStaff(0, staff);
        // Only for arcs: a line without a value sags, and one with any value bulges upwards. The
        // number itself is not looked at.
        const bool hangsDown = values.empty();
        // The ends of a sagging arc are at the top of its rectangle, those of a bulging one at the
        // bottom. "tie 0 328 190 998 202 1" thus runs from (328, 202) to (998, 202), and without
        // the 1 both ends would be at row 190.
        const int arcEnds = hangsDown ? rect.top : rect.bottom;
        const RecogArc arc{{rect.left, arcEnds}, {rect.right, arcEnds}, rect, rect, hangsDown};
        // The values are duration code, dots and accidental. Code 2 is a whole note, 3 a half, 4 a
        // quarter and 5 an eighth; as accidental, 8 is a natural and 128 a sharp. If the builder
        // refuses the stem, the condition is false and the chain runs down to its last branch, so
        // a lost note fails the test.
        if (kind == "note" && builder.AddStem(0, rect.left, values[0], values[1], true, nullptr))
            builder.AddNoteToStem(PositionOf(symbol), values[2], 0, rect);
        else if (kind == "beam")
            beam = builder.NewBeam(0, rect.top, rect.bottom);
        else if (kind == "beamed")
            BuildBeamed(symbol);
        else if (kind == "fret")
            builder.AddTabNote(*builder.AddTabStem(0, rect, duration::Quarter, 0), values[0], values[1], rect);
        else if (kind == "text")
            builder.AddText(0, rect, "B%", rect.Height(), true);
        else if (kind == "tempo")
            builder.AddTempoSymbol(0, rect, values[0]);
        else if (kind == "chord")
            builder.AddGuitarChord(0, rect, {}, false, 0);
        else if (kind == "name")
            builder.AddGuitarChord(0, rect, {}, true, 0);
        else if (kind == "verse")
            builder.AddLyricLine(0, rect.top);
        else if (kind == "hairpin")
            builder.AddHairpin(0, rect, true);
        else if (kind == "crescendo")
            builder.AddCrescendo(0, rect, 1);
        else if (kind == "accelerando")
            builder.AddAccelerando(0, rect, 3);
        else if (kind == "tuplet")
            builder.AddTuplet(0, rect, {values[0]});
        else if (kind == "slur" || kind == "tie")
            EXPECT_NE(builder.AddTieOrSlur(0, arc, kind == "slur", {}), 0u) << rect.left;
        else if (kind == "letter")
            builder.AddRehearsalMark(0, rect, FrameShape::Rectangle, "C");
        else if (kind == "ending")
            builder.MarkEnding(0, rect, true, true, values.empty() ? 0 : values[0]);
        // An ending that lacks its last hook, one without a beginning, and what is between the two
        else if (kind == "open" || kind == "hook" || kind == "line")
            builder.MarkEnding(0, rect, kind == "open", kind == "hook", kind == "open" ? values[0] : 0);
        else
            ADD_FAILURE() << kind;
    }

    DrawnPage page{2400, 1600};
    StaffTable table;
    // Takes the runs of the page and the staff table, so both have to be declared before it.
    CLocMgrSet set{page.Runs(), table};
    CScoreBuilder builder{document.GetScore()};
    // Index of the stem that waits for heads, -1 until the first one has been read.
    int lastStem = -1;
    // Stays in force until the next "beam" line, so one line serves a whole group of notes.
    CBeamChunkData* beam = nullptr;
};

// A tag packs four characters into one number with the first in the highest byte, which gives the
// "clef" or "slu[" of the expected strings.
std::string TagText(RecordTag tag) { return {char(tag >> 24), char(tag >> 16), char(tag >> 8), char(tag)}; }

/// A note is its MIDI key, with "~" when it is tied on, and its duration code. Heights count steps above the bottom
/// line. What is hidden stands in parentheses.
std::string Describe(const CMeasureChunk& chunk)
{
    std::string text;
    // Notes and rests are vertical events. Any other chunk is described by its tag alone.
    const auto* event = dynamic_cast<const CVerticalEventChunk*>(&chunk);
    if (event == nullptr) {
        const auto* marker = dynamic_cast<const CLongChunkEnd*>(&chunk);
        // A start marker shows the height of its whole spanner, an end marker and any other chunk
        // its own pitch. A height of exactly 0 adds no number, hence a plain "slu]" beside
        // "dyns-4".
        const int height = marker && marker->IsStartMarker() ? marker->GetData()->GetBasePitch() : chunk.GetPitch();
        text = TagText(chunk.tag) + (height == 0 ? "" : std::to_string((height - HeightAt(0)) / HeightOfStep));
        // Whether a marker is seen is decided by its spanner, so both ends of a hidden hairpin get
        // parentheses.
        return (marker ? marker->GetData()->IsHidden() : chunk.IsHidden()) ? "(" + text + ")" : text;
    }
    // Voices that share an event are joined by "+". Of a chord only the first note of each voice
    // appears, so a tie on another of its notes is not seen in this text.
    for (const CDurationChunk* voice : event->CollectVoices()) {
        const CNoteBaseChunk* note = voice->GetFirstNote();
        text += (text.empty() ? "" : "+") + (note ? std::to_string(note->GetMidiKey()) : "r") +
                (note && note->GetNextTiedNote() ? "~" : "") + "/" + std::to_string(voice->GetDurationCode()) +
                std::string(voice->GetDots(), '.');
    }
    // An event with both marks is called a grace note only.
    return (event->IsGrace() ? "grace" : event->GetArpeggio() ? "arpeggio" : "") + text;
}

// Gives one string for each measure of a staff, counted through all lines and pages of the first
// part. Staves that are missing on a page show up as "hidden".
Words DescribeStaff(const CScore& score, int index)
{
    Words measures;
    for (const CMeasure* measure : score.GetParts()[0]->GetSystemManager().GetStaff(index)->GetMeasures()) {
        std::string text = !measure->IsVisible() ? " hidden" : measure->RepeatsLast() ? " %" : "";
        // Only where a key begins; bars that merely go on in it stay silent.
        if (measure->BeginsKeySignature())
            text += " key" + std::to_string(measure->GetKeySignature()->GetKeyValue());
        for (const auto& chunk : measure->GetChunks())
            if (chunk->tag != tags::ControlEvent)
                text += " " + Describe(*chunk);
        // Each entry was added with a blank before it, and the first one goes here. For an empty
        // bar there is nothing to erase, which is allowed and leaves "".
        measures.push_back(text.erase(0, 1));
    }
    return measures;
}

// Collects pages in one score. A test adds one or more pages and then mostly calls Finish once,
// after which it reads the returned systems or the score itself.
class ScoreBuilder : public GuiTest
{
protected:
    // Each page gets a document of its own that lasts only for this call, so nothing may point
    // into it afterwards. A smaller right edge makes the staves end early.
    void AddPage(const std::vector<std::vector<int>>& systems, const char* symbols, int right = 2300)
    {
        SketchedPage page(systems, right);
        page.Read(std::istringstream(symbols));
        score.MergePagePart(page.document.GetScore(), false, true);
    }
    void AddPrintedPage()
    {
        SketchedPage page(std::string("every-symbol"));
        page.Read(std::ifstream(TEST_DATA "/pages/every-symbol.list"));
        score.MergePagePart(page.document.GetScore(), false, true);
    }
    // Runs the finishing over everything merged so far, so all pages have to be there before. The
    // result belongs to the score, and tests may keep the reference as long as the fixture lives.
    CSystemManager& Finish()
    {
        CProgressInterface progress;
        score.FinishRecognition(progress);
        return score.GetParts()[0]->GetSystemManager();
    }

    CScoreDocument document;
    // Bound to the document above it, which therefore has to be declared first.
    CScore& score = document.GetScore();
};

// Six bars on three staves, of which the lowest has notes only in the first bar. Checked are the
// content of each bar, then barlines and endings, and finally that the score is the same after
// saving and opening.
TEST_F(ScoreBuilder, PutsEverySymbolIntoItsBarAndStaffAtItsHeight)
{
    AddPrintedPage();
    const CSystemManager& part = Finish();

    EXPECT_THAT(DescribeStaff(score, 0),
                ElementsAre("key2 temp12 clef dyns-4 slu[ 71/4 tri[13 arpeggio66/4. tri] 64/5 slu]",
                            "grace73/5 dyn[-7 tup[ 71~/5 71/5 guch8 71/5 tup] dyn] r/3",
                            "cre[-2 acc[11 67/4 cre] 69/4 74~/4 acc]", "text12 74/3.", "%", ""));
    EXPECT_THAT(DescribeStaff(score, 1), ElementsAre("key2 clef pedl-6 (dyns-4) r/4 pedl-6 arpeggio50/3",
                                                     "(dyn[-7) ped^ 50/4 clef (dyn]) 61/4 ped^ 62/4 ped^",
                                                     "al8[-4 50/3 52/4 al8] clef", "50/3.", "50/3.", ""));
    EXPECT_THAT(DescribeStaff(score, 2), ElementsAre("clef 76/3 79/4", "", "", "", "", ""));
    std::vector<std::tuple<int, uint32_t, bool, size_t>> barlines; // kind, endings, closes one, jumps
    for (const auto& bar : part.GetSystems()) {
        const CBarlineChunk& end = *bar->GetEndBarline();
        barlines.emplace_back(end.GetKind(), end.GetStartingEndings(), end.ClosesEnding(), end.GetJumps().size());
    }
    using Line = decltype(barlines)::value_type;
    // Endings are bit masks: 1 is the first pass and 2 the second. The second bar ends the repeat,
    // closes the first ending and begins the second, which the third bar closes in turn.
    EXPECT_THAT(barlines,
                ElementsAre(Line(CBarlineChunk::Single, 1, false, 1), Line(CBarlineChunk::EndRepeat, 2, true, 0),
                            Line(CBarlineChunk::Single, 0, true, 0), Line(CBarlineChunk::Single, 0, false, 0),
                            Line(CBarlineChunk::Single, 0, false, 0), Line(CBarlineChunk::Final, 0, false, 0)));
    EXPECT_GT(part.GetSystem(0)->GetEndBarline()->GetJumps().at(0)->GetPitch(), HeightAt(16)) << "above the ending";
    EXPECT_EQ(part.GetSystem(5)->GetMultiRestCount(), 7);
    EXPECT_EQ(part.GetSystem(4)->GetMeasure(0)->GetMeasureLength(), 3 * QuarterNote);
    EXPECT_TRUE(part.GetStaff(0)->IsInGrandStaffWith(*part.GetStaff(1)));
    EXPECT_EQ(document.GetPageInt(setting::BarNumbers), setting::NumberEveryLine);

    const auto eventsOf = [&](int bar, int staff) {
        return part.GetSystem(bar)->GetMeasure(staff)->CollectVerticalEvents();
    };
    // The two hands have separate arpeggio objects, but the upper one must point to the lower one
    // so that they count as one sign.
    EXPECT_EQ(eventsOf(0, 0).at(1)->GetArpeggio()->GetLower(), eventsOf(0, 1).at(1)->GetArpeggio());
    EXPECT_EQ(eventsOf(1, 0).at(1)->CollectStems().at(0)->GetBeam()->GetStems().size(), 3u);
    // The size of the written bytes finds data that gets lost or doubled, and the descriptions
    // find data that changes its meaning.
    const auto opened = SavedAndOpened(score);
    EXPECT_EQ(BytesOf(opened->GetScore()).size(), BytesOf(score).size());
    for (const int staff : {0, 1, 2})
        EXPECT_EQ(DescribeStaff(opened->GetScore(), staff), DescribeStaff(score, staff));
}

// Compares where the layout puts each recognised note with where it was on the page.
TEST_F(ScoreBuilder, NotesAreLaidOutWhereThePageHasThem)
{
    AddPrintedPage();
    Finish();

    const CPart& part = *score.GetParts()[0];
    int notes = 0;
    for (const SystemLine* line : part.CollectLines()) {
        // Each line starts at the page margin plus its own indent, and the widths of its bars are
        // then added up. Positions within a bar are relative to that sum.
        int barLeft = part.pageSetup.GetPageFormat(0).leftMargin + line->GetLeftIndent();
        for (const SystemColumn& column : line->GetColumns()) {
            for (const auto& measure : column.bar->GetMeasures())
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    if (const RecogRect place = event->GetRecogRect(); place.IsRecognized() && ++notes) {
                        // Layout units are turned into pixels of 300 dpi. The tolerance of 50
                        // pixels is a sixth of an inch.
                        EXPECT_NEAR((barLeft + event->GetLinearX()) * 300.0 / UnitsPerInch, place.rect.left, 50);
                    }
            barLeft += column.bar->GetWidth();
        }
    }
    // Makes sure that the loop has really compared notes, as it would also pass if no place had
    // been recognised.
    EXPECT_EQ(notes, 23);
}

// The first page has one staff and the second has two, so the single staff must find its partner
// before key and tie can be carried over.
TEST_F(ScoreBuilder, WhatEndsOnePageIsContinuedOnTheNext)
{
    // Two sharps are announced behind the last barline, and a tie leads over the turn of the page.
    AddPage({{200}}, "clef 0 110 170 165 310 1\n barline 0 2240 0 0 0 2\n key 0 2250 170 2290 250 2\n"
                     "note 0 900 190 925 210 3 0 0\n note 0 2000 230 2025 250 3 0 0\n tie 0 2030 252 2200 264");
    AddPage({{200, 400}}, "clef 0 110 170 165 310 1\n clef 1 110 370 165 510 1\n"
                          "note 1 400 430 425 450 3 0 0\n note 1 900 390 925 410 3 0 0");
    const CSystemManager& part = Finish();

    // The only staff of the first page is matched with the lower one of the second, which leaves
    // the upper one hidden at first. The key moves to the bar in which it takes effect: the top
    // line is 77 before it and 78 after it.
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("hidden", "clef"));
    EXPECT_THAT(DescribeStaff(score, 1), ElementsAre("clef 77/3 71~/3", "key2 71/3 78/3"));
    EXPECT_EQ(part.GetFirstSystem()->GetEndBarline()->GetKind(), CBarlineChunk::Double);
    EXPECT_EQ(score.GetParts()[0]->GetPageCount(), 2);
}

// The staves run from 100 to 2300 on the first page but only to 1200 on the second. The second
// page must still get the full content width, or its short line would be taken for a full one.
TEST_F(ScoreBuilder, APageWithOnlyAShortLineHasRoomForTheOthers)
{
    AddPage({{200}, {400}}, "");
    AddPage({{200}}, "", 1200);
    Finish();

    const CPart& part = *score.GetParts()[0];
    const std::vector<SystemLine*> lines = part.CollectLines();
    ASSERT_EQ(lines.size(), 3u);
    // (1200 - 100) / (2300 - 100) is one half.
    EXPECT_NEAR(lines[2]->GetBarAreaWidth() / double(lines[0]->GetBarAreaWidth()), 0.5, 0.01) << "as it was printed";
    EXPECT_NEAR(part.pageSetup.GetPageFormat(1).GetContentWidth(), lines[0]->GetBarAreaWidth(), UnitsPerInch / 50);
}

// From the barline at 2175 to the end of the staff there are 125 pixels, which key and metre
// nearly fill.
TEST_F(ScoreBuilder, AKeyAndAMetreAnnouncedTogetherAreNoBar)
{
    // Behind the last barline of the first line there is room for both, but not for music.
    AddPage({{200}, {600}}, "clef 0 110 170 165 310 1\n note 0 900 190 925 210 3 0 0\n barline 0 2175 0 0 0 2\n"
                            "key 0 2190 170 2215 250 1\n time 0 2250 200 2290 280 3 4\n"
                            "clef 1 110 570 165 710 1\n time 1 180 600 220 680 3 4\n note 1 900 590 925 610 3 0 0");
    const CSystemManager& part = Finish();

    // Two bars, not three. The key stands only at the end of the first line, yet it holds in the
    // second, where the top line becomes 78.
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 77/3", "key1 78/3"));
    EXPECT_EQ(part.GetFirstSystem()->GetEndBarline()->GetKind(), CBarlineChunk::Double);
}

// The sharps are 40 pixels wide, and 115 remain behind the barline at 2185. A rule that asks only
// whether a signature fills the larger part would make a bar of this.
TEST_F(ScoreBuilder, AKeyAnnouncedWithRoomBehindItIsNoBar)
{
    // The two sharps take no more than half of the line's end.
    AddPage({{200}, {600}}, "clef 0 110 170 165 310 1\n note 0 900 190 925 210 3 0 0\n barline 0 2185 0 0 0 2\n"
                            "key 0 2200 170 2240 250 2\n"
                            "clef 1 110 570 165 710 1\n key 1 180 570 220 650 2\n note 1 900 590 925 610 3 0 0");
    Finish();
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 77/3", "key2 78/3"));
}

// The signature takes 175 of the 340 pixels behind the barline at 1960, but a note stands before
// it. That note must keep its own bar and the old key, so it stays 77.
TEST_F(ScoreBuilder, AKeyAnnouncedBehindAShortBarLeavesItsNotesAlone)
{
    // Naturals and sharps take more than half of the line's end from the last barline that was read.
    AddPage({{200}, {600}}, "clef 0 110 170 165 310 1\n note 0 900 190 925 210 3 0 0\n barline 0 1960 0 0 0 1\n"
                            "note 0 1990 190 2015 210 3 0 0\n key 0 2105 170 2280 250 7\n"
                            "clef 1 110 570 165 710 1\n key 1 180 570 300 650 7\n note 1 900 590 925 610 3 0 0");
    Finish();
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 77/3", "77/3", "key7 78/3"));
}

// Two trills, one 48 pixels wide and one 80. The first bar also has clef, key and metre before its
// note, and the room for these must not be mistaken for the length of a wavy line.
TEST_F(ScoreBuilder, ATrillWithoutAWavyLineHasNoneInABarWithSignatures)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n key 0 180 170 300 250 7\n time 0 310 200 350 280 4 4\n"
                     "note 0 380 230 405 250 2 0 0\n trill 0 370 150 418 190\n barline 0 900 0 0 0 1\n"
                     "note 0 1000 230 1025 250 2 0 0\n trill 0 990 150 1070 190\n barline 0 1500 0 0 0 1\n");
    std::vector<bool> lines;
    // A trill counts as having a line if its end lies more than two units behind its start. The
    // order of the spanners is not relied on.
    for (const auto& spanner : Finish().GetStaff(0)->GetSpanners())
        lines.push_back(spanner->GetEndMarker()->GetPosition() > spanner->GetStartMarker()->GetPosition() + 2);
    EXPECT_THAT(lines, testing::UnorderedElementsAre(false, true));
}

// Here no line follows that could take the key, so what is behind the double barline becomes a bar
// of its own, open at its end.
TEST_F(ScoreBuilder, ALastLineShowsTheKeyOfAPageThatIsNotThereInAnOpenBar)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 900 190 925 210 3 0 0\n barline 0 2175 0 0 0 2\n"
                     "key 0 2190 170 2215 250 1\n");
    const CSystemManager& part = Finish();

    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 77/3", "key1"));
    EXPECT_EQ(part.GetSystem(0)->GetEndBarline()->GetKind(), CBarlineChunk::Double);
    EXPECT_EQ(part.GetLastSystem()->GetEndBarline()->GetKind(), CBarlineChunk::None);
}

// Endings are given as bit masks with bit 0 for the first pass, so 0b101 is "1.3.". A 0 stands for
// an ending whose number was not read, or for a bar without one.
TEST_F(ScoreBuilder, NeighbouringEndingsShareOutThePassesOfTheirRepeat)
{
    // Pairs of endings with a bar between them: "1.2." and nothing read, "1." and "3.", "1." and "1.2.", "1.3." and
    // "2.4.", "4." and "2.", "1." twice
    const int read[] = {0, 0b11, 0, 0, 0b1, 0b100, 0, 0b1, 0b11, 0, 0b101, 0b1010, 0, 0b1000, 0b10, 0, 0b1, 0b1};
    std::ostringstream sketch;
    // Eighteen bars of 120 pixels, each with a whole note. The first begins with the staff itself
    // and so needs no barline.
    for (int bar = 0, x = 100; bar < 18; ++bar, x += 120) {
        sketch << "note 0 " << x + 70 << " 230 " << x + 95 << " 250 2 0 0\n";
        if (bar > 0)
            sketch << "barline 0 " << x << " 0 0 0 1\n";
        // Every third bar has no ending. This keeps the pairs apart, so that each is judged by
        // itself.
        if (bar % 3 != 0)
            sketch << "ending 0 " << x + 5 << " 100 " << x + 115 << " 140 " << read[bar] << "\n";
    }
    AddPage({{200}}, sketch.str().c_str());

    std::vector<uint32_t> endings;
    for (const auto& bar : Finish().GetSystems())
        endings.push_back(bar->GetStartBarline()->GetStartingEndings());
    // A first ending fills the gap below its partner, so "1." and "3." become "1.2." and "3.".
    // Where the numbers contradict each other, as in "4." and "2." or "1." twice, plain "1." and
    // "2." come out. "1.3." and "2.4." agree and are kept.
    EXPECT_THAT(endings, ElementsAre(0, 0b11, 0b100, 0, 0b11, 0b100, 0, 0b1, 0b10, 0, 0b101, 0b1010, 0, 0b1, 0b10, 0,
                                     0b1, 0b10));
}

// The name from 805 to 960 begins over the second note, at 800. The one from 1130 to 1290 begins
// before the third note, at 1200, but its middle, 1210, is over that note.
TEST_F(ScoreBuilder, AChordsNameBelongsToTheNoteUnderItsBeginningOrItsMiddle)
{
    AddPage({{200}}, "note 0 400 230 425 250 2 0 0\nnote 0 800 230 825 250 2 0 0\n"
                     "note 0 1200 230 1225 250 2 0 0\nnote 0 1600 230 1625 250 2 0 0\n"
                     "name 0 805 120 960 160\nname 0 1130 120 1290 160\n");
    const CMeasure& measure = *Finish().GetSystem(0)->GetMeasure(0);
    std::vector<int32_t> notes;
    for (const auto& chunk : measure.GetChunks())
        if (chunk->tag == tags::GuitarChord)
            notes.push_back(chunk->GetTime() / DurationLength(duration::Whole, 0));
    EXPECT_THAT(notes, ElementsAre(1, 2));
}

// Two names stand over the first note, 60 pixels apart, and one over the second, just 2 pixels
// higher than the lower of the two.
TEST_F(ScoreBuilder, ChordNamesAboveEachOtherStayThere)
{
    AddPage({{200}}, "note 0 400 230 425 250 2 0 0\nnote 0 800 230 825 250 2 0 0\n"
                     "name 0 405 60 500 100\nname 0 405 120 500 160\nname 0 805 118 900 158\n");
    std::vector<int32_t> heights;
    for (const auto& chunk : Finish().GetSystem(0)->GetMeasure(0)->GetChunks())
        if (chunk->tag == tags::GuitarChord)
            heights.push_back(chunk->GetPitch());
    ASSERT_EQ(heights.size(), 3U);
    // Larger heights are further up. After sorting, the first two are the names in the lower row,
    // which must be brought to one height, and the third is the name above them.
    std::sort(heights.begin(), heights.end());
    EXPECT_EQ(heights[0], heights[1]) << "one line";
    EXPECT_GE(heights[2] - heights[1], 2 * HeightOfStep);
}

/// On the second line the hook closes the ending that the first line has begun.
TEST_F(ScoreBuilder, AHookClosesOnlyAnEndingThatHasBegun)
{
    // Three bars on the first line and two on the second. The hook at 200 comes before any
    // beginning and must close nothing, while the one on the second line ends what was opened at
    // 1505.
    AddPage({{200}, {600}}, "barline 0 900 0 0 0 1\nbarline 0 1500 0 0 0 1\nbarline 1 900 0 0 0 1\n"
                            "note 0 200 230 225 250 2 0 0\nnote 0 1000 230 1025 250 2 0 0\n"
                            "note 0 1600 230 1625 250 2 0 0\nnote 1 200 630 225 650 2 0 0\n"
                            "note 1 1000 630 1025 650 2 0 0\n"
                            "hook 0 200 100 890 140\nopen 0 1505 100 2300 140 1\nhook 1 100 500 890 540\n");
    std::vector<bool> closes;
    for (const auto& bar : Finish().GetSystems())
        closes.push_back(bar->GetEndBarline()->ClosesEnding());
    EXPECT_THAT(closes, ElementsAre(false, false, false, true, false));
}

// Two bars on each of three lines. The second ending opens in bar 1, is only a line above bars 2
// and 3, and gets its hook over bar 4.
TEST_F(ScoreBuilder, ASecondEndingMayGoOnOverThreeLines)
{
    std::ostringstream sketch;
    for (int line = 0; line < 3; ++line) {
        const int top = 200 + 400 * line;
        sketch << "barline " << line << " 1200 0 0 0 " << (line == 0 ? 3 : 1) << "\n";
        for (const int x : {300, 1400})
            sketch << "note " << line << " " << x << " " << top + 30 << " " << x + 25 << " " << top + 50 << " 2 0 0\n";
    }
    // The three pieces have different kinds because each is read by itself. The builder has to
    // join them, or the line in the middle would look like an ending of its own.
    sketch << "ending 0 110 100 1195 140 1\nopen 0 1205 100 2300 140 2\nline 1 200 500 2300 503\n"
              "hook 2 200 900 1195 940\n";
    AddPage({{200}, {600}, {1000}}, sketch.str().c_str());
    std::vector<bool> closes;
    for (const auto& bar : Finish().GetSystems())
        closes.push_back(bar->GetEndBarline()->ClosesEnding());
    // Bar 0 closes the first ending and bar 4 the second. The ends of the lines in between must
    // not close it.
    EXPECT_THAT(closes, ElementsAre(true, false, false, false, true, false));
}

TEST_F(ScoreBuilder, OnlyWhatIsTooNarrowForMusicIsNoBar)
{
    // A metronome mark over the clef and a barline behind it; a bar whose rest was not read, before a change of key;
    // and a key between two barlines
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 130 120 155 140 4 0 0\n barline 0 190 0 0 0 1\n note 0 300 230 "
                     "325 250 2 0 0\n"
                     "barline 0 600 0 0 0 1\n barline 0 1000 0 0 0 2\n key 0 1020 170 1040 250 1\n"
                     "barline 0 1400 0 0 0 2\n key 0 1410 170 1470 250 3\n barline 0 1490 0 0 0 4\n"
                     "note 0 1600 190 1625 210 2 0 0");
    const CSystemManager& part = Finish();

    // The mark over the clef leaves no note, and the narrow strips before 190 and between 1400 and
    // 1490 make no bars. The empty stretch from 600 to 1000 is wide enough for music and remains
    // as one.
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 71/2", "", "key1", "key3 78/2"));
    // The double barline at 1400 and the repeat sign at 1490 become one barline once the strip
    // between them is gone.
    EXPECT_EQ(part.GetLastSystem()->GetStartBarline()->GetKind(), CBarlineChunk::DoubleStartRepeat);
}

// The repeat sign at 235 moves to the start of the first bar instead of closing a bar that has
// only signatures.
TEST_F(ScoreBuilder, ATempoAboveTheClefStaysThereWhenTheMusicBeginsWithARepeatSign)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n time 0 180 200 220 280 4 4\n barline 0 235 0 0 0 4\n"
                     "tempo 0 150 100 300 130 5\n note 0 300 230 325 250 2 0 0\n barline 0 1000 0 0 0 1\n");
    const CSystem& bar = *Finish().GetFirstSystem();

    const CMeasureChunk* tempo = bar.GetMeasure(0)->FindChunkByTag(tags::TempoSymbol);
    ASSERT_NE(tempo, nullptr);
    EXPECT_EQ(bar.GetStartBarline()->GetKind(), CBarlineChunk::StartRepeat);
    // The tempo began at 150, left of the repeat sign, so it has to stay between the start of the
    // bar and the start of its music.
    EXPECT_GT(tempo->GetLinearX(), 0);
    EXPECT_LT(tempo->GetLinearX(), bar.GetContentLeft());
}

// In common time, a quarter at the beginning and a dotted half at the end add up to one bar. Both
// are then as long as their notes and not reported as errors.
TEST_F(ScoreBuilder, AnUpbeatEndsWithItsNotesAndSoDoesTheLastBar)
{
    AddPage({{200}}, "time 0 150 200 190 280 4 4\n note 0 300 230 325 250 4 0 0\n barline 0 500 0 0 0 1\n"
                     "note 0 600 230 625 250 2 0 0\n barline 0 1000 0 0 0 1\n note 0 1100 230 1125 250 3 1 0\n");
    std::vector<int> followMetre;
    for (const auto& bar : Finish().GetSystems()) {
        followMetre.push_back(bar->GetParam(CSystem::FollowMetre));
        EXPECT_FALSE(bar->AnyDurationError());
    }
    EXPECT_THAT(followMetre, ElementsAre(0, 1, 0));
}

// Each line has a quarter, a whole note and a dotted half. The dotted half before the line's end
// and the quarter after it make up a full bar, so neither is wrong.
TEST_F(ScoreBuilder, LinesOfAHymnMayEndWithinABar)
{
    // Without ate, the first output would overwrite the time signature from its beginning instead
    // of following it.
    std::ostringstream symbols("time 0 180 200 220 280 4 4\n", std::ios::ate);
    for (const int line : {0, 1}) {
        const int top = 200 + 400 * line;
        symbols << "clef " << line << " 110 " << top - 30 << " 165 " << top + 110 << " 1\n";
        for (const auto& [x, length] : {std::pair(300, "4 0 0"), {700, "2 0 0"}, {1500, "3 1 0"}})
            symbols << "note " << line << ' ' << x << ' ' << top + 30 << ' ' << x + 25 << ' ' << top + 50 << ' '
                    << length << '\n';
        // The last barline, at 2290, is the end of the line, so nothing may come of the 10 pixels
        // behind it.
        for (const int x : {600, 1400, 2290})
            symbols << "barline " << line << ' ' << x << " 0 0 0 1\n";
    }
    AddPage({{200}, {600}}, symbols.str().c_str());
    std::vector<int> followMetre;
    for (const auto& bar : Finish().GetSystems()) {
        followMetre.push_back(bar->GetParam(CSystem::FollowMetre));
        EXPECT_FALSE(bar->AnyDurationError());
    }
    EXPECT_THAT(followMetre, ElementsAre(0, 1, 0, 0, 1, 0));
}

// The bar in the middle has far more notes than its metre allows.
TEST_F(ScoreBuilder, ACadenzaIsPlayedToItsEnd)
{
    std::string notes;
    // Eight half notes, from 600 to 1300, which are four bars of common time.
    for (int x = 600; x <= 1300; x += 100)
        notes += "note 0 " + std::to_string(x) + " 230 " + std::to_string(x + 25) + " 250 3 0 0\n";
    AddPage({{200}}, ("time 0 150 200 190 280 4 4\n note 0 300 230 325 250 2 0 0\n barline 0 500 0 0 0 1\n" + notes +
                      "barline 0 1400 0 0 0 1\n note 0 1500 230 1525 250 2 0 0\n")
                         .c_str());
    const CSystemManager& part = Finish();
    // The bar keeps the length of all its notes. It is marked as doubtful all the same, and the
    // bar behind it goes back to the metre.
    EXPECT_EQ(part.GetSystem(1)->GetContentLength(), 4 * part.GetSystem(0)->GetMeasure(0)->GetMeasureLength());
    EXPECT_FALSE(part.GetSystem(1)->FollowsMetre());
    EXPECT_TRUE(part.GetSystem(1)->GetMeasure(0)->IsDoubtful()) << "A barline may have been missed.";
    EXPECT_TRUE(part.GetSystem(2)->FollowsMetre());
}

// Two bars of dotted halves in three-four time, then common time with a quarter as upbeat, a whole
// note and one more quarter.
TEST_F(ScoreBuilder, ASectionWithANewMetreMayBeginWithAnUpbeat)
{
    AddPage({{200}}, "time 0 150 200 190 280 3 4\n note 0 300 230 325 250 3 1 0\n barline 0 500 0 0 0 1\n"
                     "note 0 600 230 625 250 3 1 0\n barline 0 800 0 0 0 2\n time 0 820 200 860 280 4 4\n"
                     "note 0 900 230 925 250 4 0 0\n barline 0 1000 0 0 0 1\n note 0 1100 230 1125 250 2 0 0\n"
                     "barline 0 1300 0 0 0 1\n note 0 1400 230 1425 250 4 0 0\n");
    std::string marks;
    for (const auto& bar : Finish().GetSystems())
        marks += bar->AnyDurationError() ? '!' : '.';
    // The upbeat behind the double barline is accepted. The last bar is not, since its quarter and
    // the upbeat's make only two of four quarters.
    EXPECT_EQ(marks, "....!");
}

// The signature spans 585 to 650 and the barline is at 600. Judged by its left edge, it would land
// in the first bar.
TEST_F(ScoreBuilder, ATimeSignatureOnASlurStaysInItsBar)
{
    // Its rectangle has taken in a piece of the slur, and begins before the barline.
    AddPage({{200}}, "time 0 150 200 190 280 4 4\n note 0 300 230 325 250 2 0 0\n barline 0 600 0 0 0 1\n"
                     "time 0 585 200 650 280 2 4\n note 0 800 230 825 250 3 0 0\n barline 0 1100 0 0 0 1\n"
                     "note 0 1300 230 1325 250 3 0 0\n");
    std::vector<int32_t> lengths;
    for (const auto& bar : Finish().GetSystems())
        lengths.push_back(bar->GetMeasure(0)->GetMeasureLength());
    // The first bar keeps common time, and the two behind it have half that length.
    EXPECT_THAT(lengths, ElementsAre(WholeNote, WholeNote / 2, WholeNote / 2));
}

// A dotted half before the repeat sign and a quarter behind it fill one bar of common time. Both
// parts give up the metre, while the whole bars around them keep it.
TEST_F(ScoreBuilder, ABarThatARepeatSignCutsInTwoIsPlayedAsOne)
{
    AddPage({{200}}, "time 0 150 200 190 280 4 4\n note 0 300 230 325 250 2 0 0\n barline 0 500 0 0 0 1\n"
                     "note 0 600 230 625 250 3 1 0\n barline 0 1000 0 0 0 5\n note 0 1100 230 1125 250 4 0 0\n"
                     "barline 0 1300 0 0 0 1\n note 0 1400 230 1425 250 2 0 0\n");
    std::vector<int> followMetre;
    for (const auto& bar : Finish().GetSystems())
        followMetre.push_back(bar->GetParam(CSystem::FollowMetre));
    EXPECT_THAT(followMetre, ElementsAre(1, 0, 0, 1));
}

// The same kind of barline is met in three situations, of which only the first should leave no
// trace.
TEST_F(ScoreBuilder, ADottedBarlineCutsABarOnlyWhereTheKeyChanges)
{
    // Within a bar, where a sharp holds on behind it; in a bar with a new key; between whole bars
    AddPage({{200}}, "time 0 150 200 190 280 4 4\n note 0 300 230 325 250 3 0 128\n barline 0 450 0 0 0 0\n"
                     "note 0 500 230 525 250 3 0 0\n barline 0 700 0 0 0 1\n note 0 800 230 825 250 3 0 0\n"
                     "barline 0 950 0 0 0 0\n key 0 960 170 985 250 1\n note 0 1100 230 1125 250 3 0 0\n"
                     "barline 0 1300 0 0 0 1\n note 0 1400 230 1425 250 2 0 0\n barline 0 1600 0 0 0 0\n"
                     "note 0 1700 230 1725 250 2 0 0\n");
    const CSystemManager& part = Finish();

    // The sharp raises both notes of the first bar to 72, which shows that its barline was
    // dropped: a real one would have ended the accidental. Where a key stands behind the barline,
    // the bar falls into two halves. Between two whole notes the barline simply remains.
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("72/3 72/3", "71/3", "key1 71/3", "71/2", "71/2"));
    for (const auto& bar : part.GetSystems()) {
        EXPECT_FALSE(bar->AnyDurationError()) << bar->GetIndex();
        EXPECT_NE(bar->GetEndBarline()->GetKind(), CBarlineChunk::None) << bar->GetIndex();
    }
}

// After an upbeat of an eighth, the fourth bar has a quarter and an eighth before its repeat sign.
// It must keep that length and not be filled up to two quarters.
TEST_F(ScoreBuilder, AShortBarBeforeARepeatSignStaysAsItIsPrinted)
{
    AddPage({{200}}, "time 0 150 200 190 280 2 4\n note 0 300 230 325 250 5 0 0\n barline 0 400 0 0 0 1\n"
                     "note 0 500 230 525 250 4 0 0\n note 0 600 230 625 250 4 0 0\n barline 0 700 0 0 0 1\n"
                     "note 0 800 230 825 250 4 0 0\n note 0 900 230 925 250 4 0 0\n barline 0 1000 0 0 0 1\n"
                     "note 0 1100 230 1125 250 4 0 0\n note 0 1200 230 1225 250 5 0 0\n barline 0 1300 0 0 0 5\n"
                     "note 0 1400 230 1425 250 4 0 0\n note 0 1500 230 1525 250 4 0 0\n");
    EXPECT_EQ(Finish().GetSystem(3)->GetContentLength(), 3 * QuarterNote / 2);
}

// The ends before both repeat signs are an eighth short, just what the upbeat of the theme adds
// when the music goes back to it.
TEST_F(ScoreBuilder, EachPartOfARondoLeadsBackToTheUpbeatOfItsTheme)
{
    // Each part ends with a quarter and an eighth.
    AddPage({{200}}, "time 0 150 200 190 280 2 4\n note 0 300 230 325 250 5 0 0\n barline 0 400 0 0 0 1\n"
                     "note 0 500 230 525 250 4 0 0\n note 0 600 230 625 250 5 0 0\n barline 0 700 0 0 0 5\n"
                     "note 0 800 230 825 250 4 0 0\n note 0 900 230 925 250 4 0 0\n barline 0 1000 0 0 0 1\n"
                     "note 0 1100 230 1125 250 4 0 0\n note 0 1200 230 1225 250 5 0 0\n barline 0 1300 0 0 0 5\n"
                     "note 0 1400 230 1425 250 4 0 0\n note 0 1500 230 1525 250 4 0 0\n");
    const CSystem& end = *Finish().GetSystem(3);
    EXPECT_EQ(end.GetContentLength(), 3 * QuarterNote / 2);
    // One and a half quarters and the upbeat's half quarter make two, so the short bar is no
    // error.
    EXPECT_FALSE(end.AnyDurationError());
}

// A dotted half is one quarter short of common time. As the last bar is full and doesn't make up
// for it, the first is reported as an error and not taken for an upbeat.
TEST_F(ScoreBuilder, AFirstBarThatLacksALittleIsNoUpbeat)
{
    AddPage({{200}}, "time 0 150 200 190 280 4 4\n note 0 300 230 325 250 3 1 0\n barline 0 500 0 0 0 1\n"
                     "note 0 600 230 625 250 2 0 0\n");
    EXPECT_TRUE(Finish().GetFirstSystem()->AnyDurationError());
}

// Both signs stand between the staves, from 320 to 345, so they apply to both hands.
TEST_F(ScoreBuilder, AnSfLeavesBothHandsAsLoudAsTheyWere)
{
    AddPage({{200, 400}}, "clef 0 110 170 165 310 1\n clef 1 110 410 165 460 2\n note 0 300 230 325 250 3 0 0\n"
                          "note 0 900 230 925 250 3 0 0\n dynamic 0 300 320 350 345\n sf 0 900 320 950 345");
    const CSystemManager& part = Finish();

    std::vector<int32_t> volumes;
    for (const CMeasure* measure : {part.GetStaff(0)->GetMeasure(0), part.GetStaff(1)->GetMeasure(0)})
        for (const auto& chunk : measure->GetChunks())
            if (chunk->tag == tags::Dynamic)
                volumes.push_back(static_cast<const CDynaSymbolChunk&>(*chunk).GetVolume());
    // Two signs on each of two staves. All four must have the same volume, so the sf has not
    // changed the level that the first sign set.
    ASSERT_EQ(volumes.size(), 4U);
    EXPECT_THAT(volumes, testing::Each(volumes.front()));
}

// Four quarters at 600, 640, 680 and 720 under a sign that spans 625 to 700.
TEST_F(ScoreBuilder, AnOctaveLineBeginsWithTheChordThatIsNearestToIts8)
{
    std::ostringstream sketch;
    for (int left = 600; left < 760; left += 40)
        sketch << "stem 0 " << left + 22 << " 170 " << left + 25 << " 240 0 0\n"
               << "head 0 " << left << " 230 " << left + 25 << " 250 0\n";
    sketch << "octave 0 625 130 700 150\n";
    AddPage({{200}}, sketch.str().c_str());

    std::vector<int> keys;
    for (const CVerticalEventChunk* event : Finish().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents())
        keys.push_back(event->CollectNotes().front()->GetMidiKey());
    // The sign begins at the right edge of the first head but is nearer to the left edge of the
    // second, 15 pixels against 25. So the second and third notes sound an octave higher, 83
    // instead of 71.
    EXPECT_THAT(keys, ElementsAre(71, 83, 83, 71));
}

// The first piece runs to the end of its staff and the second starts near the beginning of the
// next.
TEST_F(ScoreBuilder, AnOctaveLineThatGoesOnInTheNextLineIsOne)
{
    AddPage({{200}, {600}}, "stem 0 1022 170 1025 240 0 0\nhead 0 1000 230 1025 250 0\n"
                            "stem 0 1822 170 1825 240 0 0\nhead 0 1800 230 1825 250 0\n"
                            "stem 1 322 570 325 640 0 0\nhead 1 300 630 325 650 0\n"
                            "stem 1 1022 570 1025 640 0 0\nhead 1 1000 630 1025 650 0\n"
                            "octave 0 1800 130 2300 150\noctave 1 290 530 400 550\n");
    const CStaff& staff = *Finish().GetStaff(0);
    std::vector<int> keys;
    for (const CMeasure* measure : staff.GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            keys.push_back(event->CollectNotes().front()->GetMidiKey());

    EXPECT_THAT(keys, ElementsAre(71, 83, 83, 71));
    // Two pieces were read, but one spanner must come out of them.
    EXPECT_EQ(std::count_if(staff.GetSpanners().begin(), staff.GetSpanners().end(),
                            [](const auto& spanner) { return spanner->tag == tags::OctaveLine; }),
              1);
}

// In each bar, the low C stands at the ledger line under the staff and the high one a space above
// the middle line. Both staves have the same notes and differ in a single sign.
TEST_F(ScoreBuilder, AnAccidentalHoldsInAllOctavesWhereTheEngraverNeverRepeatsIt)
{
    // In A major, each bar has a C natural and the C above it. The lower staff repeats the sign once.
    std::ostringstream symbols;
    for (const int staff : {0, 1}) {
        const int top = 200 + 200 * staff;
        symbols << "clef " << staff << " 110 " << top - 30 << " 165 " << top + 110 << " 1\n"
                << "key " << staff << " 170 " << top - 30 << " 230 " << top + 50 << " 3\n";
        for (const int x : {300, 900, 1500}) {
            // Only the second bar of the lower staff has a natural on its upper C as well, which
            // shows that this engraver does repeat signs.
            const int repeated = staff == 1 && x == 900 ? CNoteChunk::Natural : 0;
            symbols << "note " << staff << ' ' << x << ' ' << top + 90 << ' ' << x + 25 << ' ' << top + 110
                    << " 3 0 8\n"
                    << "note " << staff << ' ' << x + 250 << ' ' << top + 20 << ' ' << x + 275 << ' ' << top + 40
                    << " 3 0 " << repeated << "\n"
                    << "barline " << staff << ' ' << x + 500 << " 0 0 0 1\n";
        }
    }
    AddPage({{200, 400}}, symbols.str().c_str());
    const CSystemManager& part = Finish();
    EXPECT_EQ(ListShortScore(part, 0), "2:60 2:72 | 2:60 2:72 | 2:60 2:72 | ");
    // As the sign is repeated in one bar, its absence in the others means something: there the
    // upper C follows the key and is 73. On the upper staff, where it is never repeated, it is 72
    // throughout.
    EXPECT_EQ(ListShortScore(part, 1), "2:60 2:73 | 2:60 2:72 | 2:60 2:73 | ");
}

// The natural on the low C in the first bar leaves the chord behind it with a C and a C sharp an
// octave apart. In the second bar both heads follow the key and agree.
TEST_F(ScoreBuilder, AnOctaveWithTwoAccidentalsIsDoubtful)
{
    // In A major. Only the first bar has a C natural before its octave.
    AddPage({{200}}, "clef 0 110 170 165 310 1\n key 0 170 170 230 250 3\n note 0 300 290 325 310 3 0 8\n"
                     "stem 0 622 150 625 300 0 0\n head 0 600 290 625 310 0\n head 0 600 220 625 240 0\n"
                     "barline 0 900 0 0 0 1\n stem 0 1222 150 1225 300 0 0\n head 0 1200 290 1225 310 0\n"
                     "head 0 1200 220 1225 240 0\n barline 0 1500 0 0 0 1");
    const CStaff& staff = *Finish().GetStaff(0);
    EXPECT_TRUE(staff.GetMeasure(0)->IsDoubtful());
    EXPECT_FALSE(staff.GetMeasure(1)->IsDoubtful());
}

/// Engravers may have meant the sharp of the lower staff for it, too.
TEST_F(ScoreBuilder, ANoteIsDoubtfulWhoseAccidentalStandsOnTheStaffFromWhichAVoiceComesOver)
{
    // Middle C on both staves, with a sharp on the lower one
    const char* const bar = "clef 0 110 170 165 310 1\n clef 1 110 510 165 560 2\n note 0 300 250 325 270 3 0 0\n"
                            "note 0 600 290 625 310 3 0 0\n note 1 300 470 325 490 3 0 128\n"
                            "note 1 600 550 625 570 3 0 0\n barline 0 900 0 0 0 1\n barline 1 900 0 0 0 1";
    // The same page is read twice, and only the second time is the last note of the lower staff
    // moved to the upper one.
    for (const bool goesOver : {false, true}) {
        SketchedPage page({{200, 500}}, 2300);
        page.Read(std::istringstream(bar));
        CScoreDocument read;
        read.GetScore().MergePagePart(page.document.GetScore(), false, true);
        const CSystemManager& part = read.GetScore().GetParts()[0]->GetSystemManager();
        if (goesOver) {
            CNoteBaseChunk& last = *part.GetStaff(1)->GetMeasure(0)->CollectVerticalEvents().back()->CollectNotes()[0];
            // The position holds both the staff it refers to and the place on that staff.
            // Exchanging only the base keeps the place and changes the staff.
            last.SetParam(CNoteBaseChunk::PositionParam,
                          last.GetParam(CNoteBaseChunk::PositionParam) - PositionOnOwnStaff + PositionOnStaffAbove);
        }
        CProgressInterface progress;
        read.GetScore().FinishRecognition(progress);
        // The sharp stands on the lower staff alone. It puts the note of the upper staff in doubt
        // only if a voice goes from one to the other.
        EXPECT_EQ(part.GetStaff(0)->GetMeasure(0)->IsDoubtful(), goesOver);
    }
}

TEST_F(ScoreBuilder, AChordThatIsHeldIsHeldWithAllItsNotes)
{
    // Three notes, again behind the barline and once more in that bar
    const std::string chords = [] {
        // Chords of three filled heads at 300, 1000 and 1400 with a barline at 900, so the first
        // and second are on either side of it and the second and third in one bar.
        std::ostringstream symbols;
        for (const int x : {300, 1000, 1400}) {
            symbols << "stem 0 " << x + 22 << " 100 " << x + 25 << " 300 0 0\n";
            for (const int y : {290, 250, 210})
                symbols << "head 0 " << x << ' ' << y << ' ' << x + 25 << ' ' << y + 20 << " 0\n";
        }
        return symbols.str() + "barline 0 900 0 0 0 1\n barline 0 1900 0 0 0 1\n";
    }();
    // Over the barline, two arcs at the outer notes or just one make the whole chord tied. Within
    // a bar no tie is added to those that were read. A single arc for a chord always leaves the
    // second bar in doubt.
    const std::tuple<const char*, std::vector<size_t>, bool> cases[] = {
        // the ties that were read, how many leave each chord in the end, and whether that is doubtful
        {"tie 0 328 318 998 330\n tie 0 328 190 998 202 1", {3, 0, 0}, false},
        {"tie 0 1028 318 1398 330\n tie 0 1028 238 1398 250 1", {0, 2, 0}, false}, // under a melody
        {"tie 0 328 318 998 330", {3, 0, 0}, true},
        {"tie 0 1028 318 1398 330", {0, 1, 0}, true},
    };
    for (const auto& [ties, expected, isDoubtful] : cases) {
        // Each case needs a score of its own, because the fixture's would collect the pages of all
        // cases.
        CScoreDocument read;
        SketchedPage page({{200}}, 2300);
        page.Read(std::istringstream(chords + ties));
        read.GetScore().MergePagePart(page.document.GetScore(), false, true);
        CProgressInterface progress;
        read.GetScore().FinishRecognition(progress);
        const CStaff& staff = *read.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0);
        std::vector<size_t> tied;
        for (const CMeasure* measure : staff.GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* chord : event->CollectStems())
                    tied.push_back(std::count_if(chord->GetNotes().begin(), chord->GetNotes().end(),
                                                 [](const auto& note) { return note->GetNextTiedNote() != nullptr; }));
        EXPECT_EQ(tied, expected) << ties;
        EXPECT_EQ(staff.GetMeasure(1)->IsDoubtful(), isDoubtful) << ties;
    }
}

// The first line is in the treble and the second starts in the bass. Without a sign of the change,
// the notes before it may have been read in the wrong clef.
TEST_F(ScoreBuilder, NotesAreDoubtfulBehindAClefThatWasMissed)
{
    // The flag for a change is added to the code of the clef itself, so one number in a sketch
    // carries both.
    const std::string bass = std::to_string(ClefCode::Bass), change = std::to_string(ClefCode::Bass | ClefCode::Change);
    // The second line begins in the bass clef. How the first one ends, and which of its measures are doubtful
    const std::pair<std::string, std::vector<bool>> cases[] = {
        {"barline 0 2290 0 0 0 1", {true, true, false}},
        {"barline 0 2290 0 0 0 1\n clef 0 2240 170 2270 310 " + change, {false, false, false}},
        {"barline 0 2290 0 0 0 2", {false, false, false}}, // another piece follows
    };
    for (const auto& [end, expected] : cases) {
        CScoreDocument read;
        SketchedPage page({{200}, {600}}, 2300);
        page.Read(std::istringstream("clef 0 110 170 165 310 1\n note 0 600 230 625 250 2 0 0\n barline 0 900 0 0 0 1\n"
                                     "note 0 1600 230 1625 250 2 0 0\n clef 1 110 570 165 710 " +
                                     bass + "\n note 1 600 630 625 650 2 0 0\n barline 1 2290 0 0 0 1\n" + end));
        read.GetScore().MergePagePart(page.document.GetScore(), false, true);
        CProgressInterface progress;
        read.GetScore().FinishRecognition(progress);
        std::vector<bool> doubts;
        for (const CMeasure* measure : read.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0)->GetMeasures())
            doubts.push_back(measure->IsDoubtful());
        // After a single barline, both bars of the first line are in doubt. A bass clef at the end
        // of the line explains the change, and a double barline lets a new piece begin, so neither
        // leaves a doubt.
        EXPECT_EQ(doubts, expected) << end;
    }
}

// Every line repeats its clef, so one without the small eight among others that have it was
// probably misread.
TEST_F(ScoreBuilder, AClefHasTheSmallEightOfTheLinesAroundIt)
{
    const int plain = ClefCode::Treble, low = ClefCode::TrebleOctaveLower;
    using Kinds = std::vector<int>;
    const std::tuple<Kinds, int, Kinds> cases[] = {
        // the clefs of four lines, the barline at the end of the second, and what holds in the end
        {{low, plain, low, low},
         1,
         {CClefChunk::TrebleDown, CClefChunk::TrebleDown, CClefChunk::TrebleDown, CClefChunk::TrebleDown}},
        {{low, low, plain, plain},
         1,
         {CClefChunk::TrebleDown, CClefChunk::TrebleDown, CClefChunk::Treble, CClefChunk::Treble}},
        {{low, low, plain, low},
         2,
         {CClefChunk::TrebleDown, CClefChunk::TrebleDown, CClefChunk::Treble, CClefChunk::TrebleDown}}, // another piece
    };
    // One odd line is corrected after its neighbours. Two lines that agree are left as they are,
    // and so is a line that comes after a double barline.
    for (const auto& [printed, barline, expected] : cases) {
        std::ostringstream symbols;
        for (int line = 0; line < 4; ++line) {
            const int top = 200 + 300 * line;
            symbols << "clef " << line << " 110 " << top - 30 << " 165 " << top + 110 << ' ' << printed[line] << "\n"
                    << "note " << line << " 600 " << top + 30 << " 625 " << top + 50 << " 2 0 0\n"
                    << "barline " << line << " 2290 0 0 0 " << (line == 1 ? barline : 1) << '\n';
        }
        CScoreDocument read;
        SketchedPage page({{200}, {500}, {800}, {1100}}, 2300);
        page.Read(std::istringstream(symbols.str()));
        read.GetScore().MergePagePart(page.document.GetScore(), false, true);
        CProgressInterface progress;
        read.GetScore().FinishRecognition(progress);
        Kinds kinds;
        for (const CMeasure* measure : read.GetScore().GetParts()[0]->GetSystemManager().GetStaff(0)->GetMeasures())
            kinds.push_back(measure->GetStartClef()->GetKind());
        EXPECT_EQ(kinds, expected) << printed[1] << ' ' << barline;
    }
}

// The first bar has a whole note behind its grace note, the second only the grace note. As that
// takes no time, the notes of such a bar must have been missed.
TEST_F(ScoreBuilder, AMeasureWithNothingButGraceNotesIsDoubtful)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n grace 0 250 230 265 245\n note 0 300 230 325 250 2 0 0\n"
                     "barline 0 900 0 0 0 1\n grace 0 1000 230 1015 245\n barline 0 1500 0 0 0 1");
    const CStaff& staff = *Finish().GetStaff(0);
    EXPECT_FALSE(staff.GetMeasure(0)->IsDoubtful());
    EXPECT_TRUE(staff.GetMeasure(1)->IsDoubtful());
}

// Ledger lines are 20 pixels apart. With the staff from 400 to 480, the centres at 280 and 600 are
// six lines away and those at 260 and 620 are seven, where the doubt begins.
TEST_F(ScoreBuilder, NotesAreDoubtfulWhereNobodyCouldCountTheirLedgerLines)
{
    // On the sixth and the seventh above the staff, and as far below it
    AddPage({{400}}, "clef 0 110 370 165 510 1\n note 0 300 270 325 290 2 0 0\n barline 0 600 0 0 0 1\n"
                     "note 0 700 250 725 270 2 0 0\n barline 0 1000 0 0 0 1\n note 0 1100 590 1125 610 2 0 0\n"
                     "barline 0 1400 0 0 0 1\n note 0 1500 610 1525 630 2 0 0\n");
    std::vector<bool> doubts;
    for (const CMeasure* measure : Finish().GetStaff(0)->GetMeasures())
        doubts.push_back(measure->IsDoubtful());
    EXPECT_THAT(doubts, ElementsAre(false, true, false, true));
}

// The stretch between the barlines at 900 and 1500 has neither note nor rest, while the bars
// around it are filled.
TEST_F(ScoreBuilder, AnEmptyMeasureIsDoubtful)
{
    AddPage({{200}}, "note 0 300 230 325 250 2 0 0\nbarline 0 900 0 0 0 1\nbarline 0 1500 0 0 0 1\n"
                     "note 0 1700 230 1725 250 2 0 0\n");
    std::vector<bool> doubts;
    for (const CMeasure* measure : Finish().GetStaff(0)->GetMeasures())
        doubts.push_back(measure->IsDoubtful());
    EXPECT_THAT(doubts, ElementsAre(false, true, false));
}

// Here the builder is called without SketchedPage, because the links in the gaps between the
// staves have to be set one by one.
TEST_F(ScoreBuilder, ABracketIsAsLongAsAllSystemsTogetherShowIt)
{
    constexpr int whole[] = {StaffLink::Below, StaffLink::Both, StaffLink::Above};
    // The same bracket with its upper end lost: the first staff shows no link, and the second only
    // the one below it.
    constexpr int worn[] = {0, StaffLink::Below, StaffLink::Above};
    // Both orders are tried, so the result can't depend on whether the first system happens to be
    // the complete one.
    for (const auto& systems : {std::array{whole, worn}, {worn, whole}}) {
        DrawnPage page(2400, 1600);
        StaffTable table;
        // Rows 0 to 2 are the first system and rows 3 to 5 the second. The last staff of each is
        // not linked to the next, which keeps the systems apart.
        for (int row = 0; row < 6; ++row) {
            table.staves.push_back(page.Staff(100, 2300, 100 + 200 * row));
            table.staves.back().flags = row % 3 == 2 ? 0 : StaffLink::Below;
            table.staves.back().gapLineLinks = systems[row / 3][row % 3];
        }
        PageFormat format;
        format.SetSizeFromPixels(2400, 1600, 300);
        CScoreBuilder builder(score);
        builder.BeginPart();
        builder.BeginPage({}, format, 300);
        builder.BuildSystems(table);

        std::vector<int> brackets;
        // BeginPart adds a part to the fixture's score in each round, so the last one is the one
        // just built. Other kinds of bracketing are masked out.
        for (const auto& staff : score.GetParts().back()->GetSystemManager().GetStaves())
            brackets.push_back(staff->GetBracketing() & bracketing::Bracket.all);
        const BracketGroup& bracket = bracketing::Bracket;
        EXPECT_THAT(brackets,
                    ElementsAre(bracket.member | bracket.starts, bracket.member, bracket.member | bracket.ends));
    }
}

// The chords are 76 with 72 and 72 with 69, so they share a note. The arc begins at the upper one,
// which has no partner in the second chord, and must not slip down to the shared 72.
TEST_F(ScoreBuilder, ASlurFromTheUpperNoteOfAChordTiesNoLowerOne)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n stem 0 300 210 303 300 0 0\n head 0 300 200 325 220 0\n"
                     "head 0 300 220 325 240 0\n stem 0 600 230 603 320 0 0\n head 0 600 220 625 240 0\n"
                     "head 0 600 240 625 260 0\n barline 0 900 0 0 0 1\n slur 0 328 180 598 203 1");
    const std::string measure = DescribeStaff(score, 0).at(0);
    EXPECT_EQ(measure.find('~'), measure.npos) << measure;
    EXPECT_NE(measure.find("sl"), measure.npos) << measure;
}

// All stems point up, so their direction doesn't tell the voices apart. The arc below them, from
// 328 to 998, has to pass under two eighths and connect the low half notes.
TEST_F(ScoreBuilder, ALowNoteIsTiedUnderAVoiceWhoseStemsPointTheSameWay)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n stem 0 322 240 325 310 0 0\n head 0 300 300 325 320 1\n"
                     "stem 0 322 150 325 230 1 0\n head 0 300 220 325 240 0\n stem 0 472 150 475 230 1 0\n"
                     "head 0 450 220 475 240 0\n barline 0 900 0 0 0 1\n stem 0 1022 240 1025 310 0 0\n"
                     "head 0 1000 300 1025 320 1\n barline 0 1600 0 0 0 1\n tie 0 328 325 998 345");
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 59~/3 72/5 72/5", "59/3", ""));
}

// The half note at 300 has its stem up and the arc above it, on the side of the stem. The other
// voice enters at 500 with stems down, which shows that the upper one is tied over it.
TEST_F(ScoreBuilder, AHighNoteWhoseStemPointsUpIsTiedOverTheOtherVoice)
{
    // That one began before it, and both end in the chord behind the barline.
    AddPage({{200}}, "clef 0 110 170 165 310 1\n stem 0 322 140 325 210 0 0\n head 0 300 200 325 220 1\n"
                     "stem 0 500 250 503 330 1 0\n head 0 500 240 525 260 0\n stem 0 700 250 703 330 1 0\n"
                     "head 0 700 240 725 260 0\n barline 0 900 0 0 0 1\n stem 0 1000 210 1003 300 0 0\n"
                     "head 0 1000 200 1025 220 1\n head 0 1000 230 1025 250 1\n barline 0 1600 0 0 0 1\n"
                     "tie 0 328 180 998 195 1");
    const std::string measure = DescribeStaff(score, 0).at(0);
    EXPECT_NE(measure.find("76~/3"), measure.npos) << measure;
}

// The chord has a second, so its heads stand on both sides of the stem: 62 at 1000 and 64 at 1025.
// The arc stops at 998 beside the wrong head but belongs to the further one.
TEST_F(ScoreBuilder, ATieEndsBesideTheOtherHeadOfASecond)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n stem 0 322 200 325 280 0 0\n head 0 300 270 325 290 1\n"
                     "barline 0 900 0 0 0 1\n stem 0 1022 200 1025 290 0 0\n head 0 1000 280 1025 300 1\n"
                     "head 0 1025 270 1050 290 1\n barline 0 1600 0 0 0 1\n tie 0 328 295 998 300");
    const std::string measure = DescribeStaff(score, 0).at(0);
    EXPECT_NE(measure.find("64~/3"), measure.npos) << measure;
}

// The notes are the same on both pages and only the arc differs.
TEST_F(ScoreBuilder, AnArcOverANoteWhoseStemPointsTheSameWayTiesOnlyHeadsAtWhoseSidesItEnds)
{
    const std::string notes = "clef 0 110 170 165 310 1\n stem 0 322 140 325 230 0 0\n head 0 300 220 325 240 0\n"
                              "stem 0 472 170 475 260 0 0\n head 0 450 250 475 270 0\n stem 0 622 140 625 230 0 0\n"
                              "head 0 600 220 625 240 0\n barline 0 900 0 0 0 1\n";
    AddPage({{200}}, (notes + "slur 0 328 195 598 218 1").c_str());
    AddPage({{200}}, (notes + "slur 0 312 180 612 206 1").c_str());
    const Words measures = DescribeStaff(score, 0);
    // An arc from 328 to 598 lies between the heads, which end at 325 and begin at 600, so it is a
    // tie. One from 312 to 612 begins and ends over the heads themselves and is a slur, though the
    // pitches are equal. Index 2 is the first bar of the second page.
    EXPECT_EQ(measures.at(0), "clef 72~/4 67/4 72/4");
    EXPECT_EQ(measures.at(2), "clef slu[ 72/4 67/4 72/4 slu]");
}

// The ends of the arc are at row 266, which is 26 pixels below heads that end at 240. That is more
// than a space between two lines, so equal pitches alone don't make it a tie.
TEST_F(ScoreBuilder, ASlurThatPassesFarUnderAHeadTiesItNot)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 300 220 325 240 2 0 0\n note 0 600 220 625 240 2 0 0\n"
                     "barline 0 900 0 0 0 1\n slur 0 312 266 598 286");
    EXPECT_EQ(DescribeStaff(score, 0).at(0), "clef slu[ 72/2 72/2 slu]");
}

// The half note at 2000 has an arc to the end of the staff, with no note of its own to end at on
// this line.
TEST_F(ScoreBuilder, ATieLeavesItsLineOverANoteOfAnotherVoice)
{
    const std::string note = "clef 0 110 170 165 310 1\n stem 0 2022 140 2025 230 0 0\n head 0 2000 220 2025 240 1\n",
                      arc = "slur 0 2028 200 2298 218 1";
    AddPage({{200}}, (note + "stem 0 2172 170 2175 260 0 0\n head 0 2150 250 2175 270 0\n" + arc).c_str());
    // Where the other voice goes on up to the barline, the arc seems to end at its last note.
    AddPage({{200}}, (note + "stem 0 2255 240 2258 310 1 0\n head 0 2255 220 2280 240 0\n" + arc).c_str());
    // Both pages give one spanner each, and both must be ties although another voice has a later
    // note under the arc.
    const auto& spanners = score.GetParts()[0]->GetSystemManager().GetStaff(0)->GetSpanners();
    ASSERT_EQ(spanners.size(), 2u);
    for (const auto& spanner : spanners)
        EXPECT_EQ(spanner->tag, tags::Tie);
}

// The arc was read in two pieces, one at the end of the first line and one before the note of the
// second.
TEST_F(ScoreBuilder, ATieIntoTheNextLineOutlivesTheMissedRestOfAnotherVoice)
{
    std::string symbols = "clef 0 110 170 165 310 1\n time 0 180 200 220 280 2 4\n stem 0 1522 140 1525 270 0 0\n"
                          "head 0 1500 260 1525 280 1\n";
    // Three eighths against a bar of two quarters: the lower voice lacks an eighth, since its rest
    // was not read. The gap must not make the finishing pass undo the tie of the upper voice.
    for (const int x : {1700, 1850, 2000})
        symbols += "stem 0 " + std::to_string(x) + " 290 " + std::to_string(x + 3) + " 360 1 0\n head 0 " +
                   std::to_string(x) + " 280 " + std::to_string(x + 25) + " 300 0\n";
    symbols += "clef 1 110 570 165 710 1\n stem 1 422 540 425 670 0 0\n head 1 400 660 425 680 1\n"
               "tie 0 1537 240 2298 262 1\n tie 1 300 640 398 662 1";
    AddPage({{200}, {600}}, symbols.c_str());
    Finish();
    const std::string measure = DescribeStaff(score, 0).at(0);
    EXPECT_NE(measure.find("65~/3"), measure.npos) << measure;
}

// Calls the choice of the note directly, with one arc end to be placed and the other one as its
// rival.
TEST_F(ScoreBuilder, OfTwoArcsAtAChordTheOneThatBulgesUpwardsGetsTheHigherNote)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n stem 0 322 140 325 250 0 0\n head 0 300 220 325 240 1\n"
                     "head 0 300 240 325 260 1\n barline 0 900 0 0 0 1");
    const CMeasure& measure = *score.GetParts()[0]->GetSystemManager().GetSystem(0)->GetMeasure(0);
    // The end of the upper arc is at 242, 10 pixels lower than that of the other. By height alone
    // the two would get each other's notes, so the direction of the bulge has to decide.
    const ArcEnd above{{330, 242}, true, false}, below{{330, 232}, true, true};
    const CNoteChunk* higher = FindNoteForArcEnd(measure, above, {below});
    ASSERT_NE(higher, nullptr);
    EXPECT_EQ(higher->GetMidiKey(), 72);
}

// Both voices have the same head, one with its stem up and one with it down, and there is an arc
// on either side. Each voice shows its own "~", so two are expected.
TEST_F(ScoreBuilder, TwoVoicesOnOneNoteHaveTheirOwnTies)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n stem 0 322 140 325 230 0 0\n head 0 300 220 325 240 1\n"
                     "stem 0 300 230 303 320 1 0\n head 0 300 220 325 240 1\n barline 0 900 0 0 0 1\n"
                     "stem 0 1022 140 1025 230 0 0\n head 0 1000 220 1025 240 1\n stem 0 1000 230 1003 320 1 0\n"
                     "head 0 1000 220 1025 240 1\n barline 0 1600 0 0 0 1\n tie 0 328 200 998 210 1\n"
                     "tie 0 328 250 998 260");
    const std::string measure = DescribeStaff(score, 0).at(0);
    EXPECT_EQ(std::count(measure.begin(), measure.end(), '~'), 2) << measure;
}

// The second line from the top is F in the bass clef, which two sharps make F sharp. The natural
// in the third bar makes the arc lead to another pitch, though both heads are at the same height.
TEST_F(ScoreBuilder, AnArcToANaturalIsASlurAlsoWhereOnlyTheClefOfTheLineTellsThePitch)
{
    const std::string symbols = "clef 0 110 170 165 310 " + std::to_string(ClefCode::Bass) +
                                "\n key 0 170 170 230 250 2\n note 0 300 210 325 230 2 0 0\n barline 0 600 0 0 0 1\n"
                                "note 0 700 210 725 230 2 0 0\n barline 0 900 0 0 0 1\n note 0 1000 210 1025 230 2 0 " +
                                std::to_string(CNoteChunk::Natural) +
                                "\n barline 0 1300 0 0 0 1\n tie 0 728 235 998 250";
    AddPage({{200}}, symbols.c_str());
    const CStaff& staff = *Finish().GetStaff(0);
    constexpr int FSharp = 54;
    EXPECT_EQ(staff.GetMeasure(1)->CollectVerticalEvents()[0]->CollectNotes()[0]->GetMidiKey(), FSharp);
    EXPECT_EQ(staff.GetMeasure(2)->CollectVerticalEvents()[0]->CollectNotes()[0]->GetMidiKey(), FSharp - 1);
    ASSERT_EQ(staff.GetSpanners().size(), 1u);
    // The sketch calls the arc a tie, but a tie needs equal pitches, so it must have become a
    // slur.
    EXPECT_EQ(staff.GetSpanners().front()->tag, tags::Slur);
}

// The two notes have the same pitch, but a rest of their voice stands between them. A tied note
// can't be interrupted, so the arc is a slur in spite of what the sketch says.
TEST_F(ScoreBuilder, AnArcOverARestOfItsVoiceIsASlur)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n time 0 180 200 220 280 3 4\n note 0 300 220 325 240 3 0 0\n"
                     "rest 0 420 210 440 270 3\n note 0 600 220 625 240 3 0 0\n barline 0 900 0 0 0 1\n"
                     "note 0 1000 220 1025 240 2 1 0\n barline 0 1600 0 0 0 1\n tie 0 328 205 598 215 1");
    const CStaff& staff = *Finish().GetStaff(0);
    ASSERT_EQ(staff.GetSpanners().size(), 1u);
    EXPECT_EQ(staff.GetSpanners().front()->tag, tags::Slur) << DescribeStaff(score, 0).at(0);
}

// The supposed rest is only 10 pixels wide and high, and the two half notes fill the bar without
// it. It has to go, and the tie that it seemed to interrupt has to stay.
TEST_F(ScoreBuilder, ATieOutlivesASpeckThatPassedForARest)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n time 0 180 200 220 280 4 4\n rest 0 420 225 430 235 3\n"
                     "note 0 300 220 325 240 3 0 0\n note 0 600 220 625 240 3 0 0\n barline 0 900 0 0 0 1\n"
                     "note 0 1000 220 1025 240 2 0 0\n barline 0 1600 0 0 0 1\n tie 0 328 205 598 215 1");
    Finish();
    const std::string measure = DescribeStaff(score, 0).at(0);
    EXPECT_NE(measure.find("72~/3 72/3"), measure.npos) << measure;
}

// In the first bar two arcs are 2 pixels apart and count as one that was read twice. In the second
// bar they are 10 pixels apart, and both are kept.
TEST_F(ScoreBuilder, TwoPartsMayHaveSlursBesideEachOtherButNoneIsReadTwice)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 300 200 325 220 2 0 0\n note 0 600 220 625 240 2 0 0\n"
                     "barline 0 900 0 0 0 1\n note 0 1000 200 1025 220 2 0 0\n note 0 1300 220 1325 240 2 0 0\n"
                     "barline 0 1600 0 0 0 1\n slur 0 328 180 598 203 1\n slur 0 328 182 598 205 1\n"
                     "slur 0 1028 180 1298 203 1\n slur 0 1028 170 1298 193 1");
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef slu[ 76/2 72/2 slu]", "slu[ slu[ 76/2 72/2 slu] slu]", ""));
}

// Stems reach down to the beams at 380, and the arc hangs below these from 405 to 475. It starts
// at the left edge of the note 76, whose head is far above it, and must not take the lower head at
// 355, which is closer in height.
TEST_F(ScoreBuilder, ASlurUnderABeamBeginsAtTheHighNoteAboveItNotAtTheLowOneBeforeThat)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n beam 0 300 380 400 380\n beamed 0 300 210 325 230 380\n"
                     "beamed 0 355 250 380 270 380\n beam 0 405 380 500 380\n beamed 0 405 200 430 220 380\n"
                     "beamed 0 460 250 485 270 380\n barline 0 900 0 0 0 1\n slur 0 405 400 475 410");
    EXPECT_THAT(DescribeStaff(score, 0), ElementsAre("clef 74/5 67/5 slu[ 76/5 67/5 slu]", ""));
}

// The staff's default instrument is one that transposes. For a page that names no player, that
// would shift the whole melody, so each voice has to be set to sound as written.
TEST_F(ScoreBuilder, AMelodySoundsAsItIsWritten)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 300 230 325 250 2 0 0");
    CStaff& staff = *Finish().GetStaff(0);
    // The check below would prove nothing if the instrument didn't transpose to begin with.
    ASSERT_NE(staff.GetInstrumentEntry().transposition, 0) << "a guitar";
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        EXPECT_EQ(staff.GetVoiceInstrument(voice).GetTranspose(), 0);
}

// Names are compared with the keys of the other staves. Two sharps more than the rest mean that a
// part is written a whole tone higher, so it is transposed by -2; with equal keys the score is at
// sounding pitch and nothing is shifted.
TEST_F(ScoreBuilder, PlayersAreWhomTheirNamesKeysAndNeighboursSay)
{
    const struct
    {
        std::vector<const char*> names;
        int keyOfFirst;                            ///< in sharps; the others have two
        std::vector<std::pair<int, int>> programs; ///< and transpositions
    } cases[] = {
        {{"Clarinet in Bb", "Violoncello"}, 4, {{71, -2}, {42, 0}}},
        {{"Clarinet in Bb", "Violoncello"}, 2, {{71, 0}, {42, 0}}}, // a score in C
        {{"Horn in D", "Violon", "Alto"}, 0, {{60, -10}, {40, 0}, {41, 0}}},
        {{"S.", "A.", "B."}, 2, {{53, 0}, {52, 0}, {52, 0}}},
        {{"Oboe", "Leporello", "Klavier", "Klavier"}, 2, {{68, 0}, {52, 0}, {0, 0}, {0, 0}}},
    };
    for (const auto& [names, keyOfFirst, programs] : cases) {
        std::vector<int> tops;
        std::ostringstream symbols;
        for (int staff = 0; staff < int(names.size()); ++staff) {
            // Only the first staff has a key of its own, so the others show what the music really
            // sounds in.
            const int top = 200 + 200 * staff, sharps = staff == 0 ? keyOfFirst : 2;
            tops.push_back(top);
            symbols << "clef " << staff << " 110 " << top - 30 << " 165 " << top + 110 << " 1\n";
            // No key line at all for 0 sharps, as on a printed page.
            if (sharps > 0)
                symbols << "key " << staff << " 170 " << top - 30 << " 230 " << top + 50 << ' ' << sharps << '\n';
            symbols << "note " << staff << " 300 " << top + 30 << " 325 " << top + 50 << " 2 0 0\n";
        }
        SketchedPage page({tops});
        page.Read(std::istringstream(symbols.str()));
        CScore& read = page.document.GetScore();
        const CSystemManager& part = read.GetParts()[0]->GetSystemManager();
        // The names have to be there before the finishing pass, in which the players are chosen.
        for (int staff = 0; staff < int(names.size()); ++staff)
            LearnPrintedName(*part.GetStaff(staff), names[staff]);
        CProgressInterface progress;
        read.FinishRecognition(progress);
        std::vector<std::pair<int, int>> found;
        for (const auto& staff : part.GetStaves())
            found.emplace_back(staff->GetVoiceProgram(0), staff->GetVoiceInstrument(0).GetTranspose());
        EXPECT_EQ(found, programs) << names[0] << ", key " << keyOfFirst;
    }
}

// The same words count as a player's name when they stand 30 steps up but not at 14. "Clarinet
// Concerto" at the right height is a title, so it leaves the program at 24.
TEST_F(ScoreBuilder, APartSoundsLikeThePlayerWhoIsNamedAtItsHead)
{
    for (const auto& [words, steps, program] :
         {std::tuple("Clarinet in Bb", 30, 71), {"Clarinet in Bb", 14, 24}, {"Clarinet Concerto", 30, 24}}) {
        SketchedPage page(std::vector<std::vector<int>>{{200}});
        page.Read(std::istringstream("clef 0 110 170 165 310 1\n note 0 300 230 325 250 2 0 0"));
        CScore& read = page.document.GetScore();
        CStaff& staff = *read.GetParts()[0]->GetSystemManager().GetStaff(0);
        CTextChunk& text = *CTextChunk::Insert(page.document.GetTransaction(), *staff.GetMeasure(0), 0);
        text.SetTextData(TextData(words, 0));
        // The height has to be set before the finishing, since it decides between a heading and a
        // word within the music.
        text.SetPitch(HeightAt(steps));
        CProgressInterface progress;
        read.FinishRecognition(progress);
        EXPECT_EQ(staff.GetVoiceProgram(0), program) << words << steps;
        EXPECT_EQ(staff.GetVoiceInstrument(0).GetTranspose(), program == 71 ? -2 : 0) << words << steps;
    }
}

// The mark is put at three quarters of the bar's width, over the second note.
TEST_F(ScoreBuilder, AFirstTempoOverTheMiddleOfItsBarHoldsFromTheStart)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 300 230 325 250 2 0 0\n note 0 900 230 925 250 2 0 0");
    CMeasure& measure = *score.GetParts()[0]->GetSystemManager().GetStaff(0)->GetMeasure(0);
    CTempoMarkChunk::Insert(document.GetTransaction(), measure, MeasureWidth * 3 / 4)
        ->SetTempoData(duration::Quarter, 0, 52, true);
    const CSystem& bar = *Finish().GetFirstSystem();
    // The mark itself must stay where it is, at a time after the start. Only then does the next
    // line show that its tempo is looked for beyond the first beat.
    ASSERT_GT(measure.FindChunkByTag(tags::TempoMark)->GetTime(), 0);
    EXPECT_EQ(FindTempoAtStart(bar), 52);
}

// The upper staff gets the name "Voice" as often as there would be lines with it, while the lower
// one gets none.
TEST_F(ScoreBuilder, StavesShowTheNamesThatArePrintedAndNoOthers)
{
    AddPage({{200, 400}}, "note 0 300 230 325 250 2 0 0\n note 1 300 430 325 450 2 0 0");
    for (int line = 0; line < 2; ++line)
        LearnPrintedName(*score.GetParts()[0]->GetSystemManager().GetStaff(0), "Voice");
    const CSystemManager& part = Finish();
    EXPECT_STREQ(part.GetStaff(0)->GetName(), "Voice");
    EXPECT_STREQ(part.GetStaff(0)->GetShortName(), "Voice") << "in each line, and no abbreviation";
    // A blank instead of an empty name or that of an instrument, so that nothing is invented for a
    // staff without one.
    EXPECT_STREQ(part.GetStaff(1)->GetName(), " ");
}

// Without names, the clefs of all staves are judged together. The same clefs may lead to other
// players when the notes have words.
TEST_F(ScoreBuilder, ClefsAndWordsTellWhoPlaysWhereNoNamesArePrinted)
{
    constexpr int G = ClefCode::Treble, C = ClefCode::Alto, F = ClefCode::Bass;
    const struct
    {
        std::vector<int> clefs;
        bool areSung;
        std::vector<int> programs;
    } cases[] = {
        {{G, G, C, F}, false, {40, 40, 41, 42}},
        {{G, C, F}, false, {40, 41, 42}},
        {{G, G, F, F}, true, {53, 52, 52, 52}},
        {{F}, true, {52}},
        {{G, F}, true, {0, 0}}, // a hymn
    };
    for (const auto& [clefs, areSung, programs] : cases) {
        std::vector<int> tops;
        std::ostringstream symbols;
        for (int staff = 0; staff < int(clefs.size()); ++staff) {
            const int top = 200 + 200 * staff;
            tops.push_back(top);
            symbols << "clef " << staff << " 110 " << top - 30 << " 165 " << top + 110 << ' ' << clefs[staff] << '\n'
                    << "note " << staff << " 300 " << top + 30 << " 325 " << top + 50 << " 2 0 0\n";
        }
        SketchedPage page({tops});
        page.Read(std::istringstream(symbols.str()));
        CScore& read = page.document.GetScore();
        const CSystemManager& part = read.GetParts()[0]->GetSystemManager();
        for (const auto& staff : part.GetStaves())
            if (areSung)
                staff->GetMeasure(0)->CollectVerticalEvents()[0]->SetLyric(0, {"la"});
        CProgressInterface progress;
        read.FinishRecognition(progress);
        std::vector<int> found;
        for (const auto& staff : part.GetStaves())
            found.push_back(staff->GetVoiceProgram(0));
        EXPECT_EQ(found, programs) << clefs.size() << (areSung ? " sung" : " played");
    }
}

// The letter spans 885 to 920 around the barline at 900. Key, metre and tempo follow between 920
// and 1100, so the first note is too far away to be what the letter belongs to.
TEST_F(ScoreBuilder, ARehearsalLetterStandsOverItsBarlineAndNotOverTheTempoBehindIt)
{
    AddPage({{200}}, "clef 0 110 170 165 310 1\n note 0 300 230 325 250 2 0 0\n barline 0 900 0 0 0 1\n"
                     "key 0 920 170 980 250 3\n time 0 1000 200 1030 280 3 4\n note 0 1100 230 1125 250 2 0 0\n"
                     "tempo 0 960 120 1100 150 1\n letter 0 885 110 920 145");
    const CMeasure& bar = *Finish().GetStaff(0)->GetMeasure(1);
    const auto* letter = static_cast<const CTextChunk*>(bar.FindChunkByTag(tags::Rehearsal));
    ASSERT_NE(letter, nullptr);
    // Being left of the parameter means that the letter stands at the very start of the bar,
    // before the signatures.
    EXPECT_LT(letter->GetLinearX(), bar.GetParam(CMeasure::LineSpacing));
}

TEST_F(ScoreBuilder, AVoiceThatComesUpFromTheOtherHandKeepsItsTime)
{
    // Over a half note and a quarter, a run of eighths begins on the lower staff and ends on the upper one.
    AddPage({{200, 400}}, "time 0 150 200 190 280 3 4\n rest 0 300 220 320 260 5\n note 1 300 470 325 490 3 0 0\n"
                          "note 1 302 420 327 440 5 0 0\n note 1 600 410 625 430 5 0 0\n"
                          "note 1 900 390 925 410 5 0 0\n note 0 1200 270 1225 290 5 0 0\n"
                          "note 0 1500 250 1525 270 4 0 0\n note 1 1500 470 1525 490 4 0 0");
    const CSystem& bar = *Finish().GetFirstSystem();

    // Times are counted in eighths, first for the upper staff and then for the lower. The run has
    // 0, 1 and 2 on the lower staff and 3 on the upper, where a quarter follows at 4. The notes at
    // 300 and 302 share one event, so 0 appears once.
    std::vector<int> eighths;
    for (const auto& measure : bar.GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            if (!event->CollectNotes().empty())
                eighths.push_back(2 * event->GetTime() / QuarterNote);
    EXPECT_THAT(eighths, ElementsAre(3, 4, 0, 1, 2, 4));
}

// Syllables are given to verses 1 and 3, counted from 0, while 0 and 2 stay empty throughout.
TEST_F(ScoreBuilder, SyllablesKeepTheirVersesAlsoInBarsWithoutTheOthers)
{
    AddPage({{200}}, "barline 0 1000 200 1004 280 0 -1\n"
                     "note 0 300 200 325 220 4 0 0\n note 0 302 250 327 270 4 0 0\n note 0 900 230 925 250 4 0 0\n"
                     "note 0 1200 230 1225 250 4 0 0");
    const CStaff& staff = *score.GetParts()[0]->GetSystemManager().GetStaff(0);
    // These pointers are used only before Finish, which joins the first two events into one.
    const std::vector<CVerticalEventChunk*> read = staff.GetMeasure(0)->CollectVerticalEvents();
    read[0]->SetLyric(1, {"one"});
    read[1]->SetLyric(3, {"two"}); // becomes the same event as the one before it
    read[2]->SetLyric(3, {"three"});
    staff.GetMeasure(1)->CollectVerticalEvents()[0]->SetLyric(3, {"four"});
    Finish();

    Words verses;
    for (const CMeasure* measure : staff.GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const LyricSyllable& syllable : event->GetLyrics())
                verses.push_back(syllable.text.ToStdString());
    // The unused verses are gone, so 1 and 3 have become the first and second. The empty strings
    // hold the place of the first verse where only the second has a syllable; without them "three"
    // and "four" would move up a line.
    EXPECT_THAT(verses, ElementsAre("one", "two", "", "three", "", "four"));
}

// Three verses whose tops are 80 pixels apart. The builder gets only these rows and no text, and
// the height of the lyrics is stored with the bar as one base position for all verses.
TEST_F(ScoreBuilder, SeveralVersesMakeUpForTheHeightThatTheyGainWhenDrawn)
{
    AddPage({{200}}, "note 0 300 200 325 220 4 0 0\n verse 0 300 340 330 370\n verse 0 300 420 330 450\n"
                     "verse 0 300 500 330 530");
    const CMeasure& bar = *score.GetParts()[0]->GetSystemManager().GetStaff(0)->GetMeasure(0);
    EXPECT_EQ(bar.GetParam(CMeasure::BasePosition), HeightAt(-8));
}

} // namespace
} // namespace vx
