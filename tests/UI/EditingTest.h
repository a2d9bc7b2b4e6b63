#pragma once

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/ScorePage.h"
#include "Score/StaffBracketing.h"
#include "UI/EditorTest.h"

namespace vx {

/// The editor with some music: bar 1 of the upper staff has four quarter notes on the second space, bar 2 a quarter
/// rest and a chord. The staves stand under a brace. The program gives no hints.
class EditingTest : public EditorTest
{
protected:
    /// One row in a table of things that the user does.
    struct Row
    {
        const char* name;
        std::function<void()> action;
        std::function<void()> check;
    };

    void SetUp() override
    {
        EditorTest::SetUp();
        app->SetBool(app_setting::ExplainPianoDynamics, false);
        app->SetPageBool(app_setting::NotifyHiddenSymbols, false);
        Measure(0, 0).GetStaff().SetBracketing(bracketing::Brace.member | bracketing::Brace.starts);
        Measure(1, 0).GetStaff().SetBracketing(bracketing::Brace.member | bracketing::Brace.ends);
        for (const double beat : {0, 1, 2, 3})
            AddNote({0, 1, beat, 3});
        InsertRest(Edit(), InsertVerticalEvent(Edit(), Measure(0, 2), PositionOf({0, 2, 0})), 0, duration::Quarter);
        InsertNote(Edit(), AddNote({0, 2, 2, 1}), NotePositionAt(5));
        ShowScore();
    }

    static void Choose(std::initializer_list<CommandId> symbols, CommandId tool = commands::InsertTool)
    {
        PaletteManager::Instance().ClearSelection(true);
        for (const CommandId symbol : symbols) {
            ActionOf(symbol); // it may have been grey until now
            Run(symbol);
        }
        Run(tool);
    }

    /// Each row begins with the present score, must make exactly one step, and is then undone, redone and undone.
    void CheckRows(const std::vector<Row>& rows)
    {
        for (const Row& row : rows) {
            SCOPED_TRACE(row.name);
            const std::vector<uint8_t> before = Stored();
            const size_t steps = History().UndoCount();
            row.action();
            EXPECT_EQ(History().UndoCount(), steps + 1);
            if (History().UndoCount() > steps)
                row.check();
            const std::vector<uint8_t> after = Stored();
            for (const auto* wanted : {&before, &after, &before}) {
                while (wanted == &before ? History().UndoCount() > steps && History().Undo() : History().Redo()) {
                }
                EXPECT_EQ(Differences(AsFile(*wanted), AsFile(Stored())), "");
            }
            Context().ClearSelection(true);
            ShowScore();
        }
    }

    static QByteArray AsFile(const std::vector<uint8_t>& bytes)
    {
        return {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())};
    }

    /// Between two score files, field by field. Empty when they are the same.
    std::string Differences(const QByteArray& wanted, const QByteArray& found) const
    {
        if (wanted == found)
            return {};
        QProcess tool;
        tool.start(QStringLiteral("python3"),
                   {QStringLiteral(PROJECT_ROOT "/tools/enf.py"), QStringLiteral("compare"),
                    MakeFile("wanted.enf", wanted).ToQString(), MakeFile("found.enf", found).ToQString()});
        tool.waitForFinished();
        return "other bytes: " + tool.readAll().toStdString();
    }

    CVerticalEventChunk& Event(int staff, int bar, size_t index) const
    {
        return *Measure(staff, bar).CollectVerticalEvents().at(index);
    }
    CNoteChunk& Note(size_t index) const { return *Stem(0, 1, index).GetNote(0); } ///< Of the four quarter notes.
    CBarlineChunk& BarlineAfter(int bar) const { return *Bars().GetSystem(bar)->GetEndBarline(); }

    CLongChunkData* FindSpanner(RecordTag tag, int staff = 0) const
    {
        for (const auto& spanner : Measure(staff, 0).GetStaff().GetSpanners())
            if (spanner->tag == tag)
                return spanner.get();
        return nullptr;
    }

    /// Puts a copy of the selected bars before another one, as the paste tool does.
    void InsertCopyOfSelection(int bar, bool withHeadings = true)
    {
        ScoreClipboard clipboard;
        ScoreClipboard::CountSelectedParts(Score());
        clipboard.CopySelection(Bars().GetPart(), true, true);
        if (!withHeadings)
            clipboard.LeaveHeadings();
        Bars().GetPart().DeselectAll();
        clipboard.SetShowPasteDialog(false);
        clipboard.SetRespacing(true);
        clipboard.options.insertBars = true;
        clipboard.PasteBars(Bars().GetPart(), bar, Edit(), false, {});
    }

    /// The paper ends below the lines of the music, with a copyright at its foot.
    void FillPageAboveCopyright()
    {
        const ScorePage& page = LineOf(0, 0).GetSystemLine().GetPage();
        PageFormat paper = page.GetFormat();
        paper.height = paper.topMargin + page.GetHeaderHeight() + page.GetUsedHeight() + paper.bottomMargin;
        DocumentPageSetup& setup = Bars().GetPart().pageSetup;
        setup.mode = DocumentPageSetup::LooseLeaf;
        setup.SetTemplate(DocumentPageSetup::SingleTemplate, paper);
        ShowScore();
        const StaffLine& last = LineOf(1, 5);
        const int below = paper.height - 2 * Unprinted - last.GetSystemLine().GetStaffLineY(last);
        auto* copyright = CTextChunk::Insert(Edit(), Measure(1, 5), 0);
        copyright->SetTextData(TextData("Copyright", 0));
        copyright->SetPitch(HeightAt(8 - 2 * below / last.GetStaffSpace()));
        ShowScore();
    }

    /// Over the four quarter notes.
    void DragBand(bool upward)
    {
        DragMouse(PointOf({0, 1, -0.3, upward ? -2 : 10}), PointOf({0, 1, 3.4, upward ? 10 : -2}));
    }

    void Type(const char* text) const
    {
        for (; *text != 0; ++text) {
            QTest::keyClick(View().GetWidget(), *text);
            Settle();
        }
    }

    void PressKey(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const
    {
        QTest::keyClick(View().GetWidget(), key, modifiers);
        Settle();
    }
};

} // namespace vx
