/*
 * Gives tests a score document with its MIDI model, edit transaction and undo history, and turns
 * results into text that is easy to compare. A test first fills the model, either from the bytes
 * of a file or by building an empty score and attaching it; the short accessors for parts, tracks
 * and bars rely on that and check nothing. Saved bytes go through the external program midicsv, so
 * reader and writer are not judged by each other alone. Edits are judged by listing the model
 * before and after them, and again after undo and redo.
 */
#pragma once

#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/Files/MidiFileWriter.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/MidiListing.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QProcess>

#include <functional>
#include <set>

namespace vx {

/// What the program midicsv reads in a file: "track, time, type, values" for each event.
inline std::vector<std::string> RunMidicsv(const MidiBytes& file)
{
    QProcess process;
    process.start(QStringLiteral("midicsv"), QStringList());
    process.write(reinterpret_cast<const char*>(file.data()), static_cast<qint64>(file.size()));
    // midicsv reads its standard input to the end. Without this it would go on waiting, and
    // waitForFinished would time out.
    process.closeWriteChannel();
    // A failure is recorded but doesn't stop the test, because the fatal macros can't be used in a
    // function that returns a value. The caller then gets whatever lines there are.
    EXPECT_TRUE(process.waitForFinished() && process.exitCode() == 0) << "midicsv failed or is not installed";
    std::vector<std::string> lines;
    for (const QByteArray& line : process.readAllStandardOutput().split('\n')) {
        // The output ends with a newline, so the split leaves an empty piece at the end.
        if (!line.isEmpty())
            lines.push_back(line.toStdString());
    }
    return lines;
}

/// A document with a MIDI model: a free one after Open, or that of a score after MakeScore.
class MidiFixture : public testing::Test
{
protected:
    void Open(const MidiBytes& file)
    {
        CMidiFileReader reader;
        // Leaves Open on failure, but not the test that called it.
        ASSERT_TRUE(reader.ReadBytes(midi, file)) << reader.GetErrorMessage().ToStdString();
    }

    MidiBytes Save(const MidiFileOptions& options = {}) { return CMidiFileWriter(midi).WriteBytes(options); }

    /// Empty bars of 4/4 with treble clefs, which the model mirrors.
    void MakeScore(int staffCount, int barCount)
    {
        // Has to come first, since Manager() takes the first part of the score.
        document.GetScore().InsertPartWithUndo(edit, 0);
        // Both loops count what is already there, so staves and bars that a new part brings with
        // it are included.
        while (Manager().GetStaffCount() < staffCount)
            Manager().InsertStaffWithUndo(edit, CStaff::Normal, Manager().GetStaffCount());
        while (Manager().GetSystemCount() < barCount)
            Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), false);
        Bar(0).SetTimeSignatureWithUndo(edit, 4, 4);
        for (int staff = 0; staff < staffCount; ++staff)
            CClefChunk::Insert(edit, Measure(staff, 0), 0, CClefChunk::Treble);
        // Attached last, when staves, bars, metre and clefs are in place.
        midi.AttachScore(&document.GetScore());
    }

    /// Fills a measure with notes of one value, and returns them.
    std::vector<CNoteChunk*> Write(int staff, int bar, int32_t code, const std::vector<int>& keys)
    {
        const EditLevel level(edit, undo::Properties);
        std::vector<CNoteChunk*> notes;
        for (const int key : keys) {
            // Spreads the notes evenly between margins of 1000: four keys begin at 0, 1/4, 1/2 and
            // 3/4 of the remaining width. With no keys the loop isn't entered, so nothing is
            // divided by 0.
            const auto position = static_cast<int32_t>(1000 + notes.size() * (MeasureWidth - 2000) / keys.size());
            CVerticalEventChunk& event = InsertVerticalEvent(edit, Measure(staff, bar), position);
            notes.push_back(&InsertNote(edit, *GetOrInsertStem(edit, event, 0, code), NotePositionAt(0)));
            // Each note is inserted at the same staff position, and its sound is set here.
            notes.back()->SetMidiKeyWithUndo(edit, key);
        }
        return notes;
    }

    CSystemManager& Manager() { return document.GetScore().GetParts().front()->GetSystemManager(); }
    CSystem& Bar(int index) { return *Manager().GetSystem(index); }
    CMeasure& Measure(int staff, int bar) { return *Bar(bar).GetMeasure(staff); }

    CMidiPart& Part() { return *midi.GetPart(0); }
    CMidiTrack& Track(int index) { return *Part().GetTrack(index); }
    CMidiMeasure& MidiMeasure(int track, int bar) { return *Track(track).GetMeasure(bar); }

    template <class Event = CMidiTrackEvent>
    Event& First(int track, int32_t kind, int32_t subType = 0)
    {
        // The event must exist, as the result is dereferenced unchecked. An event of another class
        // than the one asked for throws std::bad_cast.
        return dynamic_cast<Event&>(*Track(track).FindNextEvent(nullptr, kind, subType));
    }

    /// The notes of a track as "time+length:key", a tie chain as one.
    std::string Notes(int track)
    {
        std::string text;
        for (CMidiTrackEvent* event : Track(track).CollectEvents()) {
            // Tied continuations are left out because the head gives the length of the chain. A
            // track without notes gives an empty string.
            if (const CMidiNote* note = AsNote(event); note != nullptr && !note->IsDependent()) {
                text += (text.empty() ? "" : " ") + std::to_string(note->GetAbsoluteTime()) + "+" +
                        std::to_string(note->GetTiedDuration()) + ":" + std::to_string(note->GetPitch());
            }
        }
        return text;
    }

    /// Checks that the edit is one step that changes the model, and that undo and redo are exact. It stays done.
    void CheckStep(const std::function<void()>& change)
    {
        const std::string before = ListModel(midi);
        const size_t steps = history.UndoCount();
        change();
        // Neither an edit that leaves no step nor one that leaves several passes, since the single
        // Undo below must take back all of it.
        ASSERT_EQ(history.UndoCount(), steps + 1);
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
        const std::string after = ListModel(midi);
        // Without a visible change, the comparisons after undo and redo would prove nothing.
        EXPECT_NE(after, before);
        history.Undo();
        ASSERT_TRUE(SameListing(ListModel(midi), before)) << "after undo";
        history.Redo();
        ASSERT_TRUE(SameListing(ListModel(midi), after)) << "after redo";
        ASSERT_EQ(history.GetFailureCount(), 0u);
    }

    /// The lines of one type, without their first two letters and the type.
    static std::vector<std::string> LinesOf(const std::vector<std::string>& lines, const std::string& type)
    {
        std::vector<std::string> found;
        for (std::string line : lines) {
            // Cuts out the type with the comma and space before it, and keeps track and time: "2,
            // 200, Note_on_c, 0, 61, 90" becomes "2, 200, 0, 61, 90". The line is a copy, so the
            // caller's list stays whole.
            if (const size_t at = line.find(", " + type); at != std::string::npos)
                found.push_back(line.erase(at, type.size() + 2));
        }
        return found;
    }

    // Must stay the first member, because the references below are bound to parts of it during
    // construction.
    CScoreDocument document;
    CMidi& midi = document.GetMidi();
    CEditTransaction& edit = document.GetTransaction();
    CUndoHistory& history = document.GetHistory();
};

} // namespace vx
