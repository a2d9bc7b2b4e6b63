#pragma once

#include "Framework/Document/FrameWnd.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiListing.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/ShortScore.h"
#include "UI/EditorTest.h"
#include "UI/MidiViews/MidiControllersView.h"
#include "UI/MidiViews/MidiFrame.h"
#include "UI/MidiViews/MidiOverView.h"
#include "UI/MidiViews/MidiPianoRoll.h"

#include <QComboBox>

namespace vx {

/// The editor, and piano rolls on its score or on a MIDI file. A quarter note has 120 ticks.
class MidiViewsTest : public EditorTest
{
protected:
    CMidi& Midi() const { return ActiveDocument()->GetMidi(); }
    CMidiTrack& Track(int index = 1) const { return *Midi().GetPart(0)->GetTrack(index); }

    CMidiOverView& OpenMidi(const MidiBytes& bytes, const char* name = "tune.mid")
    {
        Open(MakeFile(name, QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()))));
        auto& overview = dynamic_cast<CMidiOverView&>(*app->GetActiveView());
        overview.FindParentFrame()->ShowAndActivate(show::Maximized);
        Settle();
        return overview;
    }

    static MidiBytes Tune()
    {
        MidiComposer file;
        file.Track().Metre(0, 4, 2).Tempo(0, 500000).Tempo(840, 600000);
        file.Track().At(0, {0xC2, 5}).At(1200, {0xC2, 7}).At(360, {0xB2, 7, 50}).At(370, {0xB2, 10, 30});
        file.Note(0, 120, 60, 2)
            .Note(240, 120, 64, 2)
            .Note(360, 240, 67, 2)
            .Note(720, 120, 62, 2)
            .Note(1320, 600, 72, 2);
        file.Track().At(0, {0xC3, 9}).Note(240, 240, 48, 3);
        return file.Finish();
    }

    /// With a repeat, a tie, staccato, a rest of several bars, and swing.
    void WriteScore()
    {
        WriteShortScore(Edit(), Bars(), 0, "4:60 8:62 8:64 2:67~ | 4:67 4:69 2:72 | 2:65 2:r");
        Stem(0, 0, 0).ApplyArticulationCommand(Edit(), ArticulationKind::Staccato, true);
        Stem(0, 1, 1).ApplyArticulationCommand(Edit(), ArticulationKind::Staccato, true);
        Bars().GetSystem(1)->GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
        Bars().GetSystem(3)->SetMultiRestWithUndo(Edit(), 3);
        ShowScore();
        Run(commands::Swing);
    }

    /// Two ticks to a pixel, and twenty pixels to a key from key 74 down.
    void OpenRoll(int track = 1)
    {
        roll = &dynamic_cast<CMidiPianoRoll&>(
            *app->OpenMidiView(*ActiveDocument(), MidiViewKind::PianoRoll, nullptr, &Track(track)));
        lane = &dynamic_cast<CMidiControllersView&>(
            *static_cast<CMidiFrame*>(roll->FindParentFrame())->GetOtherPane(*roll));
        roll->FindParentFrame()->ShowAndActivate(show::Maximized);
        Settle();
        viewUnderMouse = roll;
        Shown();
        roll->SetScales({0.5, 20.0 / 256});
        roll->ScrollToPosition({0, (127 - 74) * 20});
    }

    // Each of these also puts the mouse over its pane.
    QPoint OnKey(int tick, int key)
    {
        viewUnderMouse = roll;
        return roll->TimeToDevice({tick, (127 - key) * 256 + 128}).ToQPoint();
    }
    QPoint InLane(int tick, int value)
    {
        viewUnderMouse = lane;
        const auto y = int(std::ceil((127 - value) * lane->GetScales().y + 0.01));
        return {lane->TimeToDevice({tick, 0}).x, lane->GetRulerHeight() + y};
    }
    void ChooseLane(int item) { lane->GetWidget()->findChild<QComboBox*>()->setCurrentIndex(item); }

    QByteArray SavedMidi()
    {
        EXPECT_TRUE(ActiveDocument()->SaveInFormat(PathOf("saved.mid"), SaveFormat::MidiFormat1, true));
        return Contents(PathOf("saved.mid"));
    }

    /// The saved file as an independent program reads it, a line for each event.
    QStringList ListSavedMidi()
    {
        SavedMidi();
        QProcess lister;
        lister.start(QStringLiteral("midicsv"), {PathOf("saved.mid").ToQString()});
        EXPECT_TRUE(lister.waitForFinished(-1));
        return QString::fromLatin1(lister.readAll()).remove(u',').split(u'\n');
    }

    CMidiPianoRoll* roll = nullptr;
    CMidiControllersView* lane = nullptr;
};

} // namespace vx
