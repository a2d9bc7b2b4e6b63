#include "MIDI/Performance/MidiMarkGroup.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"

#include <algorithm>

namespace vx {

CMidiMarkGroup::CMidiMarkGroup(Kind kind, CMidiMeasure& home) : CMidiNoteGroup(kind), home(home) { AddMeasure(home); }

CMidiMarkGroup::~CMidiMarkGroup()
{
    while (!generated.empty())
        generated.back()->DetachFromMeasure();
}

void CMidiMarkGroup::OnEventDeleted(CMidiTrackEvent& event)
{
    generated.erase(std::remove(generated.begin(), generated.end(), &event), generated.end());
}

bool CMidiMarkGroup::AddNote(CMidiNote& note)
{
    const CNoteBaseChunk* tied = note.GetNoteChunk()->GetNextTiedNote();
    if (tied != nullptr && tied->GetMeasure() != home.GetScoreMeasure())
        ReachIntoNextMeasure();
    return CMidiNoteGroup::AddNote(note);
}

void CMidiMarkGroup::ReachIntoNextMeasure()
{
    if (home.GetNext() != nullptr)
        AddMeasure(*home.GetNext());
}

void CMidiMarkGroup::Apply(CMidiMeasure& measure)
{
    if (&measure != &home)
        return;
    Prepare();
    for (CMidiNote* note : GetNotes()) {
        if (note->GetDuration() > 0 && GroupAppliesToNote(*note, *this))
            Play(*note);
    }
}

CMidiNote& CMidiMarkGroup::Generate(const CMidiNote& model, CMidiMeasure& measure, int32_t offset, int32_t length)
{
    auto note = std::make_unique<CMidiNote>(model);
    note->SetId(home.GetMidi().NextObjectId());
    note->SetGeneratingGroup(this);
    note->SetTimeOffsets(offset, offset);
    note->SetDurations(length, 0); // none of it is written
    note->SetInstrument(model.GetInstrument());
    generated.push_back(note.get());
    return measure.AddEvent(std::move(note));
}

void CMidiMarkGroup::SetPlayedLength(CMidiNote& note, int32_t length)
{
    const int32_t room = home.GetDuration() - note.GetTimeOffset();
    note.SetDuration(std::min(length, room));

    CMidiMeasure* next = home.GetNext();
    const bool isOrnamented = std::any_of(note.GetGroups().begin(), note.GetGroups().end(), [](const auto* group) {
        return group->GetKind() >= Kind::Glissando && group->GetKind() <= Kind::Turn;
    });
    if (length <= room || next == nullptr || isOrnamented)
        return;
    CMidiNote& rest = Generate(note, *next, 0, std::min(length - room, next->GetDuration()));
    rest.SetOrder(-note.GetOrder()); // before all that begins there
    note.SetNextTiedNote(&rest);
}

void CMidiMarkGroup::Replace(CMidiNote& note, const std::vector<Stroke>& strokes)
{
    CMidiNote* tied = note.GetNextTiedNote();
    const int32_t length = note.GetDuration();
    note.SetNextTiedNote(nullptr);
    note.SetDuration(strokes.front().length);

    CMidiNote* last = &note;
    for (auto stroke = strokes.begin() + 1; stroke != strokes.end(); ++stroke) {
        CMidiNote& next = Generate(note, home, note.GetTimeOffset() + stroke->start, stroke->length);
        next.SetPitch(stroke->key);
        last->SetNextOrnamentNote(&next);
        last = &next;
    }
    if (tied != nullptr && tied->GetPitch() == last->GetPitch() &&
        strokes.back().start + strokes.back().length == length)
        last->SetNextTiedNote(tied);
    else
        last->SetNextOrnamentNote(tied);
}

} // namespace vx
