// Whoever changes paper, sizes and lines, or takes bars out and puts others in, wants to read all words afterwards:
// none may stand on others, on a staff or beyond the paper. Chains of such commands on a book of two songs, each
// looked at as it would be printed. A long run: RANDOM_RUNS=1000 in the environment; RANDOM_SEED names the first chain.

#include "Framework/GDI/DC.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "UI/Dialogs/Layout/StaffChoices.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"

#include <QFontMetricsF>
#include <QPaintEngine>
#include <QTreeWidget>

#include <random>
#include <set>

namespace vx {
namespace {

/// Notes what is painted on a page, in dots.
class SeenPage : public QPaintDevice
{
public:
    // One text item as the painter hands it over, which may hold several words. The box is in dots
    // of the page, after the painter's transform.
    struct Word
    {
        QString text;
        QRectF box;
    };

    explicit SeenPage(CSize size) : size(size), engine(*this) {}
    QPaintEngine* paintEngine() const override { return &engine; }

    std::vector<Word> words;
    // The heights of the lines. Where they start and end is not kept, so a word beside a staff
    // counts as on it if a line passes at its height.
    std::vector<double> staffLines;

protected:
    // The default case answers the questions for the resolution, so letters are measured in dots
    // of the page: 12 points are 12 / 72 * 600 = 100 dots. The scaled pixel ratio is a fixed-point
    // number, and returning the scale itself means a ratio of 1.
    int metric(PaintDeviceMetric metric) const override
    {
        switch (metric) {
        case PdmWidth:
            return size.cx;
        case PdmHeight:
            return size.cy;
        case PdmNumColors:
            return 1 << 24;
        case PdmDepth:
            return 24;
        case PdmDevicePixelRatio:
            return 1;
        case PdmDevicePixelRatioScaled:
            return int(QPaintDevice::devicePixelRatioFScale());
        default:
            return Dpi;
        }
    }

public:
    // FindCoveredWords gives the printer the same number; with another one the words would be
    // placed in one scale and measured in another.
    static constexpr int Dpi = 600;

private:
    class Engine : public QPaintEngine
    {
    public:
        // As the engine claims all features, the painter hands over coordinates before its
        // transform. The methods below have to map their boxes themselves.
        explicit Engine(SeenPage& page) : QPaintEngine(AllFeatures), page(page) {}
        bool begin(QPaintDevice*) override { return true; }
        bool end() override { return true; }
        void updateState(const QPaintEngineState&) override {}
        Type type() const override { return User; }
        void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
        // What is drawn as a path, polygon or picture is left out, so a word that touches it is
        // not reported.
        void drawPath(const QPainterPath&) override {}
        void drawPolygon(const QPointF*, int, PolygonDrawMode) override {}
        void drawRects(const QRectF* rects, int count) override
        {
            for (int i = 0; i < count; ++i) {
                const QRectF box = painter()->transform().mapRect(rects[i]);
                // Wider than an eighth of the page and thinner than 600 / 60 = 10 dots, about 0.4
                // mm. On a page of 4960 dots that takes strokes longer than 620 dots.
                if (box.width() > page.size.cx / 8 && box.height() < Dpi / 60)
                    page.staffLines.push_back(box.center().y());
            }
        }
        void drawTextItem(const QPointF& at, const QTextItem& item) override
        {
            const QString text = item.text();
            const bool isMusic = item.font().family().contains(QLatin1String("Brevicor"));
            // The tight box encloses the ink and is relative to the start of the baseline, so it
            // has to be moved to the place of the item.
            const QRectF box = QFontMetricsF(item.font(), &page).tightBoundingRect(text).translated(at);
            // Texts without a letter, such as numbers, are passed over, and so is the music font,
            // whatever its characters are.
            if (!isMusic && std::any_of(text.begin(), text.end(), [](QChar each) { return each.isLetter(); }))
                page.words.push_back({text, painter()->transform().mapRect(box)});
        }

    private:
        SeenPage& page;
    };

    CSize size;
    mutable Engine engine;
};

/// What stands on something else, or beyond the paper, by the words themselves.
std::multiset<std::string> FindCoveredWords(CScore& score)
{
    std::multiset<std::string> covered;
    PagePrinter printer(score, SeenPage::Dpi);
    for (int index = 0; index < printer.GetPageCount(); ++index) {
        const CSize size = printer.GetPageSize(index);
        SeenPage page(size);
        {
            // The painter has to be gone before the page it paints on, hence the block. The lists
            // are complete after it.
            CDC dc(nullptr, std::make_unique<QPainter>(&page));
            dc.SetPrinting(true);
            printer.Print(dc, index);
        }
        const auto inner = [](const QRectF& box) { // Lines of text may touch, but no words.
            // A box 100 dots high loses 20 at the top and 20 at the bottom, so two such lines may
            // overlap by 40 dots before they count. The sides are not trimmed.
            return box.adjusted(0, box.height() / 5, 0, -box.height() / 5);
        };
        for (const SeenPage::Word& word : page.words) {
            const QRectF box = inner(word.box);
            for (const SeenPage::Word& other : page.words) {
                // Both stand in one vector, so comparing addresses takes each pair once and no
                // word with itself.
                if (&word < &other && box.intersects(inner(other.box)))
                    covered.insert(word.text.toStdString() + " and " + other.text.toStdString());
            }
            if (std::any_of(page.staffLines.begin(), page.staffLines.end(),
                            [&](double y) { return box.top() < y && y < box.bottom(); }))
                covered.insert(word.text.toStdString() + " on a staff");
            // This is the trimmed box too: a fifth of the height may pass the upper or lower edge,
            // but nothing may pass the sides.
            if (!QRectF(0, 0, size.cx, size.cy).contains(box))
                covered.insert(word.text.toStdString() + " beside the paper");
        }
    }
    return covered;
}

// SetUp opens a book of two songs with 24 bars each; some tests then open a piece of their own
// instead. The commands that return a string make one change and describe it, so that a failure
// can show the chain that led to it.
class LooksAfterCommandsTest : public EditingTest
{
protected:
    // Bars count from 0, so this is also the index of the first bar of the second song.
    static constexpr int BarsOfSong = 24;

    void SetUp() override
    {
        Start({MakeFile("book.xml", WriteSongs())});
        app->SetPageBool(app_setting::NoAutomaticSymbolSelector, true);
        // A system is one bar through the staves here, not a line of the page. The barline before
        // bar 24 ends the first song.
        Bars().GetSystem(BarsOfSong)->GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
        AddHeadingOfPiece(Edit(), Measure(0, BarsOfSong), TextData("Heather", CETextStyleMgr::TitleStyle));
        MakeRoomForHeads(Edit(), Bars().GetPart());
        ShowScore();
        // The verse goes under the line that holds bar 23, between the end of the first song and
        // the heading of the second. Room is made after the text has its words and height.
        TextData verse("Far on the wild mountain", 0);
        verse.lines.push_back(U"all around the bower");
        auto& text = *CTextChunk::Insert(Edit(), LineOf(0, BarsOfSong - 1).FirstMeasure(), 0);
        text.SetTextData(verse);
        text.SetPitch(HeightAt(-25));
        MakeRoomForVerses(Edit(), text);
        ShowScore();
    }

    static QByteArray WriteSongs()
    {
        QByteArray xml = "<score-partwise><movement-title>Thyme</movement-title><identification>"
                         "<creator type='composer'>Anna Weber</creator><creator type='lyricist'>John Miller</creator>"
                         "<rights>Copyright by all of us</rights></identification><part-list>"
                         "<score-part id='P'><part-name>Voice</part-name></score-part></part-list><part id='P'>";
        // Seven words of unequal width over bars of four notes make the bars differ. Bar 1, beat 2
        // takes index 4 + 2 = 6, blooming, in the first verse, and (4 + 4) % 7 = 1, summer, in the
        // second.
        const char* const words[] = {"Oh", "summer", "wonderful", "through", "Queen's", "a", "blooming"};
        for (int bar = 0; bar < 2 * BarsOfSong; ++bar) {
            xml += "<measure number='" + QByteArray::number(bar + 1) + "'>";
            if (bar == 0)
                xml += "<attributes><divisions>1</divisions><time><beats>4</beats><beat-type>4</beat-type></time>"
                       "</attributes><direction placement='above'><direction-type><words>Allegro</words>"
                       "</direction-type><sound tempo='120'/></direction>";
            xml += "<harmony><root><root-step>" + QByteArray(1, "CFGA"[bar % 4]) +
                   "</root-step></root><kind>major</kind></harmony>";
            for (int beat = 0; beat < 4; ++beat) {
                // High bars push the chords up and low ones push the verses down. Bars 4, 11 and
                // 18 get octave 6, bars 2, 7 and 12 octave 3; bar 32 fits both rules and takes 6.
                xml += "<note><pitch><step>" + QByteArray(1, "CEGB"[(bar * 3 + beat) % 4]) + "</step><octave>" +
                       (bar % 7 == 4   ? "6"
                        : bar % 5 == 2 ? "3"
                                       : "4") +
                       "</octave></pitch><duration>1</duration><type>quarter</type>";
                for (const int verse : {1, 2})
                    xml += "<lyric number='" + QByteArray::number(verse) + "'><syllabic>single</syllabic><text>" +
                           words[(bar * 4 + beat * verse) % int(std::size(words))] + "</text></lyric>";
                xml += "</note>";
            }
            xml += "</measure>";
        }
        return xml + "</part></score-partwise>";
    }

    /// Four quarters in each bar of both staves, and a sign.
    static QByteArray WritePianoPiece(int barCount, const char* sign = "")
    {
        QByteArray xml = "<score-partwise><part-list><score-part id='P'><part-name>Piano</part-name></score-part>"
                         "</part-list><part id='P'>";
        for (int bar = 0; bar < barCount; ++bar) {
            xml += "<measure number='" + QByteArray::number(bar + 1) + "'>";
            if (bar == 0)
                xml += "<attributes><divisions>1</divisions><time><beats>4</beats><beat-type>4</beat-type></time>"
                       "<staves>2</staves></attributes>";
            xml += sign;
            for (const char* staff : {"1", "2"}) {
                for (int beat = 0; beat < 4; ++beat)
                    xml += QByteArray("<note><pitch><step>E</step><octave>4</octave></pitch><duration>1</duration>"
                                      "<type>quarter</type><staff>") +
                           staff + "</staff></note>";
                // Four quarters back to the start of the bar. Without this the notes of the second
                // staff would follow those of the first instead of sounding with them.
                xml += *staff == '1' ? "<backup><duration>4</duration></backup>" : "";
            }
            xml += "</measure>";
        }
        return xml + "</part></score-partwise>";
    }

    // A number from 0 to limit - 1, so limit must be above 0. The output of mt19937 is fixed by
    // the standard, unlike that of the standard distributions, so a seed gives the same numbers
    // with each library.
    int Below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

    // Both ends are included, and the bars are taken on staff 0.
    void Select(int first, int last)
    {
        for (int bar = first; bar <= last; ++bar)
            Measure(0, bar).SelectMeasure();
    }

    // The commands

    std::string ChangePaper() { return ChangePaper(80 + 20 * Below(3)); }
    std::string ChangePaper(int percent)
    {
        DocumentPageSetup setup = Bars().GetPart().pageSetup;
        for (PageFormat& format : setup.templates) {
            // A fresh format keeps the percentages from multiplying: 80 % twice is still 80 %, not
            // 64 %.
            format = PageFormat();
            format.SetPreset(PageFormat::GetPresetIndex(PageFormat::A4, PageFormat::Portrait) + 1);
            format.Scale(percent);
        }
        ApplyPageSetup(Context(), setup, nullptr);
        return "paper of " + std::to_string(percent) + " %";
    }

    std::string ChangeFormat()
    {
        // One field is set and the others keep their defaults: 2 to 4 bars in a line, 75 to 125
        // percent, or an indent from 0 to 8000 in steps of 2000.
        ScoreFormat format;
        const int choice = Below(3);
        if (choice == 0)
            format.barsPerLine = 2 + Below(3);
        else if (choice == 1)
            format.scalePercent = 75 + 25 * Below(3);
        else
            format.firstLineIndent = 2000 * Below(5);
        ApplyFormat(Context(), format);
        return "format " + std::to_string(choice);
    }

    std::string EnlargeTexts() { return EnlargeTexts(Below(static_cast<int>(Score().textStyles.styles.size()))); }
    std::string EnlargeTexts(int style)
    {
        // The reply has to be queued before Run opens the dialog. It changes the styles held by
        // the dialog and leaves it to the OK button to apply them. The index is not checked.
        replies = {[style](QWidget& window) {
            auto& dialog = static_cast<CTextStylesDlg&>(*CWnd::FromWidget(&window));
            int32_t& height = dialog.styles.styles[static_cast<size_t>(style)].font.height;
            height = height * 3 / 2;
            Press(QDialogButtonBox::Ok)(window);
        }};
        Run(commands::TextStyles);
        return "larger letters in style " + std::to_string(style);
    }

    std::string DeleteBars()
    {
        // At least one time in three the beginning goes. Otherwise first is at most the count less
        // 5, and last at most three more, so the last bar stays: of 48 bars, 43 to 46 at the
        // furthest. More than four bars must be there.
        const int first = Below(3) == 0 ? 0 : Below(Bars().GetSystemCount() - 4);
        const int last = first + Below(4);
        Select(first, last);
        Run(commands::Delete);
        return "bars " + std::to_string(first) + " to " + std::to_string(last) + " deleted";
    }

    std::string RemoveLine()
    {
        // At least half of the time this is the first line, as its removal gives another line that
        // place.
        const int bar = Below(2) == 0 ? 0 : Below(Bars().GetSystemCount());
        Context().GoToLine(LineOf(0, bar).GetSystemLine());
        Run(commands::RemoveSystem);
        return "the line of bar " + std::to_string(bar) + " removed";
    }

    std::string InsertCopy()
    {
        // Two bars from 0 to 11 on are copied and pasted before a bar from 1 to 12, so the
        // beginning stays. The place may lie between the two, as when 5 and 6 are pasted before 6.
        const int first = Below(BarsOfSong / 2), to = 1 + Below(BarsOfSong / 2);
        Select(first, first + 1);
        InsertCopyOfSelection(to, false);
        return "bars from " + std::to_string(first) + " pasted before " + std::to_string(to);
    }

    std::string ShowDiagrams()
    {
        const bool shows = Below(3) != 0;
        Run(shows ? commands::ChordNameAndFrets : commands::ChordNameOnly);
        return shows ? "diagrams" : "only names of chords";
    }

    std::string RunAnyCommand()
    {
        // The lambdas pick the overloads without an argument, which draw their own numbers. These
        // draws and the choice share one sequence, so a new entry or a further draw changes the
        // chains that the seeds stand for.
        const std::function<std::string()> commands[] = {[&] { return ChangePaper(); },  [&] { return ChangeFormat(); },
                                                         [&] { return EnlargeTexts(); }, [&] { return DeleteBars(); },
                                                         [&] { return RemoveLine(); },   [&] { return InsertCopy(); },
                                                         [&] { return ShowDiagrams(); }};
        return commands[Below(int(std::size(commands)))]();
    }

    std::mt19937 random;
};

TEST_F(LooksAfterCommandsTest, LeaveAllWordsReadable)
{
    constexpr int ShortRun = 36, Steps = 3;
    // Unset, this is 0. The number of runs is asked for with IsSet, because 0 would mean no run.
    // RANDOM_SEED=17 with RANDOM_RUNS=1 repeats chain 17 alone.
    const int firstSeed = qEnvironmentVariableIntValue("RANDOM_SEED");
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : ShortRun;
    ASSERT_THAT(FindCoveredWords(Score()), testing::IsEmpty()) << "as it was opened";
    for (int seed = firstSeed; seed < firstSeed + runs; ++seed) {
        random.seed(unsigned(seed));
        std::string chain = "RANDOM_SEED=" + std::to_string(seed);
        // Undoing must stop at this count, so that the changes made by SetUp stay.
        const size_t steps = History().UndoCount();
        const std::vector<uint8_t> stored = Stored();
        for (int step = 0; step < Steps; ++step) {
            chain += "\n" + RunAnyCommand();
            ShowScore();
            const auto covered = FindCoveredWords(Score());
            // A failure here must not end the test, because the chain has still to be undone for
            // the next one. Only its further steps are left out.
            EXPECT_THAT(covered, testing::IsEmpty()) << chain;
            if (!covered.empty())
                break;
        }
        while (History().UndoCount() > steps && History().Undo()) {
        }
        ShowScore();
        // The next chain relies on finding the book as it was, and so does repeating a single
        // seed.
        EXPECT_EQ(Differences(AsFile(stored), AsFile(Stored())), "") << chain;
    }
}

/// The first line is shorter than others, and has the metre.
TEST_F(LooksAfterCommandsTest, WordsStayApartInALineThatBecomesTheFirst)
{
    ScoreFormat format;
    format.barsPerLine = 2;
    ApplyFormat(Context(), format);
    ChangePaper(80);
    // With two bars in a line this takes out the whole first line, and bars 2 and 3 come into its
    // place.
    Select(0, 1);
    Run(commands::Delete);
    ShowScore();
    EXPECT_THAT(FindCoveredWords(Score()), testing::IsEmpty());
}

/// These would otherwise leave the last one alone on its page.
TEST_F(LooksAfterCommandsTest, FurtherVersesKeepTheirRoomWhenTheLinesMoveTogether)
{
    // The second pair counts after the first deletion: bar 34 was bar 38 before it, and 43 of 48
    // bars are left.
    for (const auto& [first, last] : {std::pair(0, 3), std::pair(34, 34)}) {
        Select(first, last);
        Run(commands::Delete);
        ShowScore();
    }
    // With another number of pages the lines have not moved together as this case needs, so the
    // test stops.
    ASSERT_EQ(Bars().GetPart().GetPages().size(), 3u) << "They need a page less.";
    EXPECT_THAT(FindCoveredWords(Score()), testing::IsEmpty());
}

/// Each line stands as near to the one above it as their notes let it, until it gets another one there.
TEST_F(LooksAfterCommandsTest, LinesThatComeUnderOthersKeepOffTheirWords)
{
    const auto setBarsPerLine = [&](int count) {
        ScoreFormat format;
        format.barsPerLine = count;
        ApplyFormat(Context(), format);
    };
    const auto paste = [&](int first, int to) {
        Select(first, first + 1);
        InsertCopyOfSelection(to, false);
    };
    const size_t steps = History().UndoCount();
    // Each chain starts from the book as SetUp left it. Its words are looked at only after the
    // last step, but the score is shown after each one, as the room made in one layout is carried
    // into the next.
    const std::vector<std::vector<std::function<void()>>> chains = {
        {[&] { paste(3, 10); }, [&] { paste(8, 8); }, [&] { ChangePaper(120); }, [&] { setBarsPerLine(2); },
         [&] { paste(1, 3); }},
        {[&] { Run(commands::ChordNameAndFrets); }, [&] { setBarsPerLine(2); },
         [&] { EnlargeTexts(CETextStyleMgr::PartNameStyle); }, [&] { ChangePaper(100); }, [&] { paste(0, 1); },
         [&] { ChangePaper(120); }, [&] { setBarsPerLine(3); }},
    };
    for (const auto& chain : chains) {
        for (const auto& command : chain) {
            command();
            ShowScore();
        }
        EXPECT_THAT(FindCoveredWords(Score()), testing::IsEmpty());
        while (History().UndoCount() > steps && History().Undo()) {
        }
        ShowScore();
    }
}

/// The title goes back to its place on the sheet after each change, and the music must not go down under it.
TEST_F(LooksAfterCommandsTest, OtherLettersLeaveNoHoleUnderTheTitleOfALaterSong)
{
    ScoreFormat format;
    format.scalePercent = 160;
    ApplyFormat(Context(), format);
    CMeasure& first = Measure(0, BarsOfSong);
    // The second song begins a page, so its title has the margin of the sheet above it and no
    // other music.
    SetLayoutBreakWithUndo(Edit(), Bars().GetPart(), *first.GetSystem().GetStartBarline(), CBarlineChunk::BreakPage);
    for (const auto& chunk : first.GetChunks()) {
        if (chunk->tag == tags::Text)
            static_cast<CTextChunk&>(*chunk).SetPitch(HeightAt(45));
    }
    for (const auto& [words, style, position] :
         {std::tuple("Will ye go?", CETextStyleMgr::DefaultStyle, 0),
          std::tuple("Jimmy Miller", CETextStyleMgr::ComposerStyle, 2 * MeasureWidth)}) { // beside each other
        CTextChunk& text = *CTextChunk::Insert(Edit(), first, position);
        text.SetTextData(TextData(words, style));
        text.SetPitch(HeightAt(36));
    }
    ShowScore();
    // Enlarging a style that no text uses changes no letters but still runs the whole command, so
    // the staff should keep its height, which is returned.
    const auto findTopAfterChange = [&] {
        EnlargeTexts(CETextStyleMgr::RehearsalStyle); // There are none.
        ShowScore();
        const StaffLine& staffLine = LineOf(0, BarsOfSong);
        return staffLine.GetSystemLine().GetStaffLineY(staffLine);
    };
    // Taken once, before the loop changes the space. With 10 mm less than this the title reaches
    // into the margin.
    const int32_t room = FindRoomOfTitle(LineOf(0, BarsOfSong).GetSystemLine());
    for (const int32_t intoMargin : {0, 10 * UnitsPerMillimetre}) {
        first.SetParam(CMeasure::SpaceAbove, room - intoMargin);
        ShowScore();
        const int32_t top = findTopAfterChange(); // This takes the title out of the margin.
        findTopAfterChange();
        // The first change may move the staff. Two more must leave it within a tenth of a
        // millimetre, so a shift that adds up with each change would show.
        EXPECT_NEAR(findTopAfterChange(), top, UnitsPerMillimetre / 10) << "in the margin by " << intoMargin;
    }
}

/// Diagrams reach far up, where the line above has room for them. Other bars stand there when lines end elsewhere.
TEST_F(LooksAfterCommandsTest, DiagramsStayClearOfTheLineAboveWhenItGetsOtherBars)
{
    QByteArray xml = "<score-partwise><part-list><score-part id='P'><part-name>Voice</part-name></score-part>"
                     "</part-list><part id='P'>";
    for (int bar = 0; bar < 24; ++bar) {
        xml += "<measure number='" + QByteArray::number(bar + 1) + "'>";
        if (bar == 0)
            xml += "<attributes><divisions>1</divisions><time><beats>4</beats><beat-type>4</beat-type></time>"
                   "</attributes>";
        // In lines of three bars the chord stands in the middle one. Bar 4 then comes under bar 1,
        // which is sung, and bar 7 under bar 4, which has no words.
        if (bar % 3 == 1)
            xml += "<harmony><root><root-step>C</root-step></root><kind>major</kind></harmony>";
        for (int beat = 0; beat < 4; ++beat)
            xml += QByteArray("<note><pitch><step>C</step><octave>") + (bar % 5 == 3 ? "6" : "5") +
                   "</octave></pitch><duration>1</duration><type>quarter</type>" +
                   (bar % 2 == 1 ? "<lyric><syllabic>single</syllabic><text>song</text></lyric>" : "") + "</note>";
        xml += "</measure>";
    }
    Open(MakeFile("song.xml", xml + "</part></score-partwise>"));
    // Diagrams come before the new format, so they first stand under other bars than in the end.
    Run(commands::ChordNameAndFrets);
    ScoreFormat format;
    format.barsPerLine = 3;
    ApplyFormat(Context(), format);
    ShowScore();
    EXPECT_THAT(FindCoveredWords(Score()), testing::IsEmpty());
}

/// The brackets stand over the diagrams.
TEST_F(LooksAfterCommandsTest, EndingsOverDiagramsStayClearOfTheWordsAboveThem)
{
    QByteArray xml = "<score-partwise><part-list><score-part id='P'><part-name>Voice</part-name></score-part>"
                     "</part-list><part id='P'>";
    for (int bar = 0; bar < 32; ++bar) {
        // Bars 5, 13, 21 and 29 get a bracket. Its start is written before the notes and its end
        // after them, hence the two conditions.
        const bool isEnding = bar % 8 == 5;
        xml += "<measure number='" + QByteArray::number(bar + 1) + "'>";
        if (isEnding)
            xml += "<barline location='left'><ending number='1' type='start'/></barline>";
        if (bar == 0)
            xml += "<attributes><divisions>1</divisions><time><beats>4</beats><beat-type>4</beat-type></time>"
                   "</attributes>";
        xml += "<harmony><root><root-step>C</root-step></root><kind>major</kind></harmony>";
        for (int beat = 0; beat < 4; ++beat)
            xml += "<note><pitch><step>A</step><octave>4</octave></pitch><duration>1</duration><type>quarter</type>"
                   "<lyric><syllabic>single</syllabic><text>song</text></lyric></note>";
        if (isEnding)
            xml += "<barline location='right'><ending number='1' type='stop'/><repeat direction='backward'/></barline>";
        xml += "</measure>";
    }
    Open(MakeFile("song.xml", xml + "</part></score-partwise>"));
    // Larger verses reach further down towards the brackets of the next line.
    EnlargeTexts(CETextStyleMgr::LyricStyle);
    Run(commands::ChordNameAndFrets);
    ShowScore();
    EXPECT_THAT(FindCoveredWords(Score()), testing::IsEmpty());
}

TEST_F(LooksAfterCommandsTest, ATempoOverDiagramsStandsUnderTheNameOfThePoet)
{
    Run(commands::ChordNameAndFrets);
    EnlargeTexts(CETextStyleMgr::FirstOwnStyle);
    ShowScore();
    EXPECT_THAT(FindCoveredWords(Score()), testing::IsEmpty());
}

/// With these numbers of bars the last page is nearly full, or holds little more than a line.
TEST_F(LooksAfterCommandsTest, NoLineIsLeftAloneOnTheLastPage)
{
    for (const int barCount : {30, 40, 60, 70}) {
        Open(MakeFile(("piece" + std::to_string(barCount) + ".xml").c_str(), WritePianoPiece(barCount)));
        // The last line gets a text under it, so it needs more room on its page than its notes do.
        auto& text = *CTextChunk::Insert(Edit(), LineOf(0, barCount - 1).FirstMeasure(), 0);
        text.SetTextData(TextData("Attacca", 0));
        text.SetPitch(HeightAt(-30));
        MakeRoomForVerses(Edit(), text);
        ShowScore();
        // Had the piece a lone line from the start, the edits below would prove nothing.
        ASSERT_FALSE(HasLoneLastLine(Bars().GetPart())) << barCount << " bars as they were opened";
        Select(0, 3);
        InsertCopyOfSelection(4);
        ShowScore();
        EXPECT_FALSE(HasLoneLastLine(Bars().GetPart())) << barCount << " bars pasted";
        // Takes the pasted bars out again, so that the removal starts from the piece as it was
        // opened.
        History().Undo();
        ShowScore();
        Context().GoToLine(LineOf(0, 0).GetSystemLine());
        Run(commands::RemoveSystem);
        ShowScore();
        EXPECT_FALSE(HasLoneLastLine(Bars().GetPart())) << barCount << " bars without the first line";
    }
}

TEST_F(LooksAfterCommandsTest, NoLineOfAPartIsLeftAloneForTheRoomOfItsTexts)
{
    app->SetPageBool(app_setting::ExplainSuperSystem, false);
    for (const int barCount : {108, 111}) {
        Open(MakeFile(("piece" + std::to_string(barCount) + ".xml").c_str(), WritePianoPiece(barCount)));
        // The text goes to staff 1, because the first entry of the list is unticked below and one
        // staff remains.
        auto& text = *CTextChunk::Insert(Edit(), LineOf(1, barCount - 1).FirstMeasure(), 0);
        text.SetTextData(TextData("Attacca", 0));
        text.SetPitch(HeightAt(-30));
        ShowScore();
        Context().GoToLine(LineOf(0, 0).GetSystemLine());
        // Both replies go to the same window: the first unticks and leaves it open, the second
        // applies the choice.
        replies = {[](QWidget& window) {
                       Find<QTreeWidget>(window, "listWidget").topLevelItem(0)->setCheckState(0, Qt::Unchecked);
                   },
                   Click("btnApplyToNew")};
        Run(commands::SystemManager);
        ASSERT_EQ(Bars().GetStaffCount(), 1);
        EXPECT_FALSE(HasLoneLastLine(Bars().GetPart())) << barCount << " bars";
    }
}

TEST_F(LooksAfterCommandsTest, NoLineIsLeftAloneForTheRoomOfDiagrams)
{
    const char* chord = "<harmony><root><root-step>C</root-step></root><kind>major</kind></harmony>";
    for (const int barCount : {30, 48, 72}) {
        // The chord stands in each bar, so no line can do without room for diagrams.
        Open(MakeFile(("piece" + std::to_string(barCount) + ".xml").c_str(), WritePianoPiece(barCount, chord)));
        Run(commands::ChordNameAndFrets);
        ShowScore();
        EXPECT_FALSE(HasLoneLastLine(Bars().GetPart())) << barCount << " bars";
    }
}

TEST_F(LooksAfterCommandsTest, NoLineIsLeftAloneForTheRoomOfLargerWords)
{
    const char* words =
        "<direction placement='above'><direction-type><words>dolce</words></direction-type></direction>";
    for (const int barCount : {81, 84}) {
        Open(MakeFile(("piece" + std::to_string(barCount) + ".xml").c_str(), WritePianoPiece(barCount, words)));
        // Each pass adds half, so three make the letters 27 / 8 as high: 8, 12, 18, 27.
        for (int i = 0; i < 3; ++i)
            EnlargeTexts(CETextStyleMgr::FirstOwnStyle);
        ShowScore();
        EXPECT_FALSE(HasLoneLastLine(Bars().GetPart())) << barCount << " bars";
    }
}

} // namespace
} // namespace vx
