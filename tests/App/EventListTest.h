/*
 * Works the MIDI event list of a running program as its user would, by mouse and keys. A tune is
 * written to a file and opened as MIDI or imported as a score, which sets document; the list
 * opened on one of its tracks then sets view. The helpers that click, type and find rows go
 * through view, while Saved, Printed and Notation read the result from document. One of the open
 * helpers therefore has to run before the others.
 */
#pragma once

#include "MIDI/MidiFixture.h"
#include "ProgramTest.h"
#include "Score/ShortScore.h"
#include "UI/MidiViews/MidiEventList.h"

#include <QCheckBox>
#include <QComboBox>
#include <QListWidget>

namespace vx {

/// The program with an event list, which its user works with mouse and keys.
class EventListTest : public ProgramTest
{
protected:
    using Lines = std::vector<std::string>;

    void SetUp() override
    {
        Start();
        app->GetFrame()->GetWidget()->resize(1100, 700);
    }

    /// Two bars of quarter notes, on the second track.
    static MidiComposer Tune()
    {
        MidiComposer file;
        file.Track().Tempo(0, 500000).Metre(0, 4, 2).Track().At(0, {0xC0, 5});
        // std::exchange hands over the old time and steps on, so the notes start at 0, 120, 240
        // and so on up to 840.
        int time = 0;
        for (const int key : {60, 62, 64, 65, 67, 69, 71, 72})
            file.Note(std::exchange(time, time + 120), 120, key);
        return file;
    }

    CString MakeMidiFile(const MidiComposer& file) const
    {
        const MidiBytes bytes = file.Finish();
        // The length is passed along because MIDI data holds zero bytes, at which a plain C string
        // would end.
        return MakeFile("tune.mid", QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size())));
    }

    void OpenMidi(const MidiComposer& file, int track = 1)
    {
        document = Open(MakeMidiFile(file));
        OpenList(track);
    }

    void OpenAsScore(const MidiComposer& file)
    {
        // The answers are queued before the command runs, in the order of its dialogs: the file,
        // then OK.
        replies = {ChooseFile(MakeMidiFile(file)), Press(QDialogButtonBox::Ok)};
        Run(commands::ImportMidiFile);
        document = ActiveDocument();
        ASSERT_TRUE(document->IsScoreDocument());
        OpenList(1);
    }

    void OpenList(int track)
    {
        view = dynamic_cast<CMidiEventList*>(
            app->OpenMidiView(*document, MidiViewKind::EventList, nullptr, &Track(track)));
        view->FindParentFrame()->GetWidget()->showMaximized();
        ComeBack();
    }

    /// Without a window manager nobody else activates the main window after a dialog.
    void ComeBack()
    {
        Settle();
        QApplication::setActiveWindow(app->GetFrame()->GetWidget());
        Settle();
    }

    CMidiTrack& Track(int index) const { return *document->GetMidi().GetPart(0)->GetTrack(index); }
    CMidiEventListBox& List() const { return view->GetListBox(); }
    size_t CountSteps() const { return document->GetHistory().UndoCount(); }
    MidiBytes Saved() const { return CMidiFileWriter(document->GetMidi()).WriteBytes({}); }
    Lines Printed() const { return RunMidicsv(Saved()); }
    std::string Notation(int staff = 0) const
    {
        return ListShortScore(document->GetScore().GetParts().front()->GetSystemManager(), staff);
    }

    // Finds the first note of this pitch and skips events that are no notes. A missing one throws,
    // so that no click goes to a wrong row.
    int RowOfKey(int key) const
    {
        for (int row = 0; row < List().ItemCount(); ++row) {
            if (const CMidiNote* note = AsNote(List().GetEvent(row)); note != nullptr && note->GetPitch() == key)
                return row;
        }
        throw std::logic_error("no such note");
    }

    QPoint PlaceOf(int row) const
    {
        // Scrolls first, since the rectangle of a row depends on the scroll position.
        List().EnsureVisible(row);
        return {20, List().GetItemRect(row).top + 6};
    }

    void ClickRow(int row, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(List().GetListWidget()->viewport(), Qt::LeftButton, modifiers, PlaceOf(row));
        Settle();
    }

    void DoubleClickRow(int row)
    {
        ClickRow(row);
        QTest::mouseDClick(List().GetListWidget()->viewport(), Qt::LeftButton, {}, PlaceOf(row));
        ComeBack();
    }

    void ClickButton(const char* name)
    {
        auto& button = Find<QAbstractButton>(*view->GetWidget(), name);
        // Near the left edge the point is on the indicator of a check box, which ignores clicks
        // beyond its label.
        const QPoint onIt(8, button.height() / 2);
        QTest::mousePress(&button, Qt::LeftButton, {}, onIt);
        Settle();
        QTest::mouseRelease(&button, Qt::LeftButton, {}, onIt);
        ComeBack();
    }

    static void Key(Qt::Key key)
    {
        QTest::keyClick(QApplication::focusWidget(), key);
        Settle();
    }

    static void Type(QWidget& field, const char* text)
    {
        // Ctrl+A selects the old text, so the first character replaces it; an empty text would
        // leave it as it was.
        QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(&field, QLatin1String(text));
    }

    QWidget* EditorOf(int column) const
    {
        const CWnd* editor = List().FindChildById(20800 + column);
        return editor != nullptr ? editor->GetWidget() : nullptr;
    }

    /// By the keys alone: into the editors, on to the column, and there the text or the entry of the list.
    void Enter(int column, const char* text)
    {
        if (List().GetListWidget()->hasFocus())
            Key(Qt::Key_Return);
        // After 30 tabs the asserts below fail instead of the loop running for ever. The first of
        // them catches a missing editor while nothing has the focus, when two nulls would compare
        // equal.
        for (int tabs = 0; tabs < 30 && QApplication::focusWidget() != EditorOf(column); ++tabs)
            Key(Qt::Key_Tab);
        ASSERT_NE(EditorOf(column), nullptr);
        ASSERT_EQ(QApplication::focusWidget(), EditorOf(column));
        if (const auto* box = qobject_cast<QComboBox*>(EditorOf(column))) {
            const int wanted = box->findText(QLatin1String(text));
            ASSERT_GE(wanted, 0) << text;
            // Alt+Down opens the list, then one key goes out for each entry on the way: from 1 to
            // 3 it is Down twice.
            QTest::keyClick(EditorOf(column), Qt::Key_Down, Qt::AltModifier);
            for (int entry = box->currentIndex(); entry != wanted; entry += entry < wanted ? 1 : -1)
                QTest::keyClick(box->view(), entry < wanted ? Qt::Key_Down : Qt::Key_Up);
            QTest::keyClick(box->view(), Qt::Key_Return);
            return ComeBack();
        }
        Type(*EditorOf(column), text);
        Key(Qt::Key_Return);
    }

    /// Fills the dialog in, and presses OK.
    static Reply Accept(const Reply& fill)
    {
        // Copies fill, since the reply runs after Accept has returned.
        return [=](QWidget& dialog) {
            QApplication::setActiveWindow(&dialog);
            fill(dialog);
            Press(QDialogButtonBox::Ok)(dialog);
        };
    }

    CVexmora4Doc* document = nullptr;
    CMidiEventList* view = nullptr;
};

} // namespace vx
