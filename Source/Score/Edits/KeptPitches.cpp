/*
 * Records the alterations of notes so that they can be restored after an edit. Remember and Expect
 * fill a table by note id; WriteAccidentals corrects notes that have come to differ from it, and
 * DropNeedlessAccidentals removes accidentals that are no longer needed. Bars are kept as id paths
 * and looked up again, so one that is gone is passed over. Remember skips a bar that Expect has
 * already added, so it has to come first.
 */
#include "Score/Edits/KeptPitches.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

/// In the order in which they are read, across all staves.
std::vector<CNoteChunk*> NotesOf(const CSystem& bar)
{
    std::vector<CNoteChunk*> notes;
    for (const auto& measure : bar.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (CNoteBaseChunk* note : event->CollectNotes()) {
                if (note->tag == tags::Note)
                    notes.push_back(static_cast<CNoteChunk*>(note));
            }
        }
    }
    // Stable, so that notes at one position keep the order of their staves and events.
    std::stable_sort(notes.begin(), notes.end(), [](const CNoteChunk* a, const CNoteChunk* b) {
        return a->GetVerticalEvent()->GetPosition() < b->GetVerticalEvent()->GetPosition();
    });
    return notes;
}

bool IsInForceAt(const CNoteChunk& note, int alteration)
{
    return note.GetVerticalEvent()->GetAlterationAt(note.GetPosition(), &note) == alteration;
}

} // namespace

void KeptPitches::Remember(CSystem& bar)
{
    if (!Add(bar))
        return;
    for (const CNoteChunk* note : NotesOf(bar)) {
        Expect(*note, note->ComputeAlteration());
        // Ties lead on into other bars, whose notes are recorded too. Add returns false for a
        // known bar, which ends the recursion.
        const CNoteChunk* next = note->GetNextTiedNote();
        if (next != nullptr && &next->GetMeasure()->GetSystem() != &bar)
            Remember(next->GetMeasure()->GetSystem());
    }
}

void KeptPitches::Expect(const CNoteChunk& note, int alteration)
{
    Add(note.GetMeasure()->GetSystem());
    // False for an accidental that repeats what is in force anyway, so DropNeedlessAccidentals
    // leaves it in place.
    const bool needsAccidental = note.GetAccidental() != CNoteChunk::NoAccidental && !IsInForceAt(note, alteration);
    pitches[note.GetId()] = {note.ComputeDiatonicStep(), alteration, needsAccidental};
}

bool KeptPitches::Add(const CSystem& bar)
{
    if (!barIds.insert(bar.GetId()).second)
        return false;
    bars.push_back(ScoreIdPath::To(bar));
    score = &bar.GetScore();
    return true;
}

void KeptPitches::WriteAccidentals(CEditTransaction& transaction) const
{
    // An accidental counts for all voices of its event, so that of one note may call for that of a note before it.
    constexpr int MostPasses = 3;
    for (const ScoreIdPath& path : bars) {
        const auto* bar = path.Find<CSystem>(*score);
        // A bar that is not found starts at the limit, so its loop does not run. For others the
        // passes repeat until one writes nothing, three at most.
        int passes = bar == nullptr ? MostPasses : 0;
        while (passes < MostPasses && WriteAccidentalsIn(transaction, *bar))
            ++passes;
    }
}

void KeptPitches::DropNeedlessAccidentals(CEditTransaction& transaction) const
{
    for (const ScoreIdPath& path : bars) {
        const auto* bar = path.Find<CSystem>(*score);
        for (CNoteChunk* note : bar == nullptr ? std::vector<CNoteChunk*>() : NotesOf(*bar)) {
            const auto before = pitches.find(note->GetId());
            // A sharp that was needed goes when a sharp is now in force at its place without it.
            if (before != pitches.end() && before->second.needsAccidental &&
                note->ComputeDiatonicStep() == before->second.diatonicStep &&
                IsInForceAt(*note, before->second.alteration))
                note->SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
        }
    }
}

bool KeptPitches::WriteAccidentalsIn(CEditTransaction& transaction, const CSystem& bar) const
{
    bool anyWritten = false;
    for (CNoteChunk* note : NotesOf(bar)) {
        const auto wanted = pitches.find(note->GetId());
        // Passes over notes that were not recorded, that continue a tie, that already have the
        // wanted alteration or that have moved to another step, where the recorded one no longer
        // applies.
        if (wanted == pitches.end() || note->GetIncomingTie() != nullptr ||
            note->ComputeDiatonicStep() != wanted->second.diatonicStep ||
            note->ComputeAlteration() == wanted->second.alteration)
            continue;
        note->SetAlterationWithUndo(transaction, wanted->second.alteration);
        anyWritten = true;
    }
    return anyWritten;
}

} // namespace vx
