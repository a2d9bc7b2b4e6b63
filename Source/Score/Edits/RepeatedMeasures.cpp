/*
 * Replaces the sign "repeat last measure" by the music it stands for, or takes it away. The
 * writing-out functions come down to WriteOutRepeat, which looks up the model by walking back over
 * signs and then copies its notes, spanners and velocities. Since the search reads the signs of
 * the measures before, it has to run while those are still in place.
 */
#include "Score/Edits/RepeatedMeasures.h"

#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <set>

namespace vx {

const CMeasure* FindRepeatedMeasure(const CMeasure& measure)
{
    const CMeasure* model = measure.RepeatsLast() ? &measure : nullptr;
    // Signs can follow one another: if bar 4 has notes and bars 5 and 6 have the sign, 6 leads
    // over 5 to 4. Running off the start of the part gives null, as does a model without events.
    while (model != nullptr && model->RepeatsLast())
        model = model->GetPrevSystemMeasure();
    return model != nullptr && model->CountVerticalEvents() > 0 ? model : nullptr;
}

void CopyRepeatedMusic(CEditTransaction& transaction, const CMeasure& model, CMeasure& target)
{
    PasteContext context;
    {
        const ScoreUpdates::Pause pause(target.FindScore());
        model.PasteMusicInto(transaction, target, context);
        std::vector<const CLongChunkData*> spanners; // The staff gets further ones meanwhile.
        for (const auto& spanner : model.GetStaff().GetSpanners())
            spanners.push_back(spanner.get());
        for (const CLongChunkData* spanner : spanners) {
            if (spanner->tag != tags::Ossia && spanner->tag != tags::Accelerando)
                spanner->CopyToStaff(transaction, target.GetStaff(), context);
        }
    }
    // The pause above has ended with its block. If updates are still paused, a caller holds a
    // pause of its own, and the voices are not updated here.
    if (!target.FindScore()->GetUpdates().IsPaused())
        target.UpdateVoices(transaction);
    TurnMovedStems(transaction, model, context);
    context.pitches.WriteAccidentals(transaction);
    for (const CVerticalEventChunk* event : model.CollectVerticalEvents()) {
        for (const CNoteBaseChunk* note : event->CollectNotes()) {
            // The context maps the ids of the model's notes to their copies; a note without a copy
            // is passed over.
            auto* copy = context.Find<CNoteBaseChunk>(note->GetId());
            if (copy == nullptr)
                continue;
            copy->StorePitch();
            if (copy->GetVelocity() != note->GetVelocity())
                copy->SetRelativeVelocityWithUndo(transaction, note->GetVelocity());
        }
    }
}

void WriteOutRepeat(CEditTransaction& transaction, CMeasure& measure)
{
    // The model is looked up before the sign goes, because a measure without the sign has none.
    const CMeasure* model = FindRepeatedMeasure(measure);
    if (model == nullptr)
        return;
    measure.SetRepeatLastWithUndo(transaction, false);
    CopyRepeatedMusic(transaction, *model, measure);
}

void WriteOutRepeats(CEditTransaction& transaction, const CSystem& bar)
{
    for (const auto& measure : bar.GetMeasures())
        WriteOutRepeat(transaction, *measure);
}

void WriteOutRepeatBehind(CEditTransaction& transaction, const CMeasure& measure)
{
    if (CMeasure* next = measure.GetNextSystemMeasure())
        WriteOutRepeat(transaction, *next);
}

void WriteOutRepeatsAround(CEditTransaction& transaction, const std::vector<CMeasure*>& edited)
{
    const std::set<const CMeasure*> inside(edited.begin(), edited.end());
    for (CMeasure* measure : edited) {
        // With bars 3 and 4 edited, bar 5 is written out from the old music and bar 3 gets its own
        // notes. If bar 4 repeats bar 3, it keeps its sign and follows the edit.
        if (inside.count(measure->GetNextSystemMeasure()) == 0)
            WriteOutRepeatBehind(transaction, *measure);
        if (inside.count(measure->GetPrevSystemMeasure()) == 0)
            WriteOutRepeat(transaction, *measure);
    }
}

void DeleteRepeatSign(CEditTransaction& transaction, CMeasure& measure)
{
    // This comes first: once the sign is gone, the search from the next measure would stop at this
    // empty one and find nothing to write out.
    WriteOutRepeatBehind(transaction, measure);
    measure.SetRepeatLastWithUndo(transaction, false);
}

void DropCopiedRepeatSign(CEditTransaction& transaction, CMeasure& measure)
{
    if (measure.RepeatsLast())
        measure.SetRepeatLastWithUndo(transaction, false);
}

void DropCopiedRepeatSigns(CEditTransaction& transaction, const CSystem& bar)
{
    for (const auto& measure : bar.GetMeasures())
        DropCopiedRepeatSign(transaction, *measure);
}

} // namespace vx
