// The notes that are sounding light up, and the window follows them.

#include "Framework/Threads/GuiTasks.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>

namespace vx {

namespace {

/// Also in a line that has not been drawn yet. Null for a note that is not shown.
const HitItem* FindItemOf(const CNoteBaseChunk& note)
{
    if (note.GetFirstHandleItem() == nullptr) {
        const CMeasure& measure = *note.GetMeasure();
        const SystemLine* line = measure.GetSystem().GetPart().FindSystemLineOfBar(measure.GetSystem());
        if (StaffLine* staffLine = line != nullptr ? line->FindStaffLine(measure.GetStaff()) : nullptr)
            staffLine->EnsureDisplayItems();
    }
    return note.GetFirstHandleItem();
}

} // namespace

void ScoreContext::ShowSoundingNote(const CNoteBaseChunk& note, bool on)
{
    const ScoreIdPath path = ScoreIdPath::To(note);
    soundingNotes.erase(std::remove(soundingNotes.begin(), soundingNotes.end(), path), soundingNotes.end());
    view.Invalidate();
    if (!on)
        return;
    soundingNotes.push_back(path);
    if (const HitItem* item = FindItemOf(note); item != nullptr && !IsDragging() && !typing->IsEditingText())
        ScrollToItem(*item, true, true);
}

void ScoreContext::ClearSoundingNotes()
{
    soundingNotes.clear();
    view.Invalidate();
}

std::vector<CChunk*> ScoreContext::CollectSoundingNotes() const
{
    std::vector<CChunk*> notes;
    for (const ScoreIdPath& path : soundingNotes)
        for (auto* note = path.Find<CNoteBaseChunk>(score); note != nullptr; note = note->GetNextTiedNote())
            notes.push_back(note);
    return notes;
}

/// A new note gets its MIDI note only when the step is over, and one that is dragged its new key.
void ScoreContext::PlayPreview(const CNoteBaseChunk& note)
{
    PostTask([this, alive = WndPointer(&view), path = ScoreIdPath::To(note)] {
        const auto* written = alive && view.GetContext() != nullptr ? path.Find<CNoteBaseChunk>(score) : nullptr;
        if (const auto* played = written == nullptr ? nullptr : dynamic_cast<const CMidiNote*>(written->GetPartner()))
            PlayPreviewNote(written->GetMidiKey(), played->GetDuration() / 2, played->GetInstrument());
    });
}

} // namespace vx
