// Guitar music is often printed twice, in notes and below them in frets. The frets then take the rhythm of the notes.

#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/MeasureFinishing.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

/// What sounds at one event.
struct PitchSet
{
    // The map sorts by key and so puts the notes from the lowest up. The same index then means the
    // same place in two sets, and CopyMeasure pairs notes by it.
    explicit PitchSet(const CVerticalEventChunk& event)
    {
        std::map<int, CNoteBaseChunk*> byKey;
        for (CNoteBaseChunk* note : event.CollectNotes()) {
            CNoteBaseChunk*& shortest = byKey[note->GetMidiKey()];
            const auto lengthOf = [](const CNoteBaseChunk* each) {
                return DurationLength(each->GetStem()->GetDurationCode(), each->GetStem()->GetDots());
            };
            if (shortest == nullptr || lengthOf(note) < lengthOf(shortest))
                shortest = note;
        }
        for (const auto& [key, note] : byKey) {
            // Keys 40 and 52, an octave apart, both give 4 and both stay, so classes may repeat.
            classes.push_back(key % SemitonesInOctave);
            notes.push_back(note);
        }
    }

    /// Octaves do not count: the guitar sounds lower than it is written.
    bool Resembles(const PitchSet& other) const
    {
        // One or two notes resemble each other by a single common class, so a lone E goes with E
        // and G sharp. An event without notes is not small and goes on to the count below.
        const auto isSmall = [](const PitchSet& set) { return set.classes.size() == 1 || set.classes.size() == 2; };
        if (isSmall(*this) && isSmall(other) &&
            std::find_first_of(classes.begin(), classes.end(), other.classes.begin(), other.classes.end()) !=
                classes.end())
            return true;
        if (classes.size() != other.classes.size())
            return false;
        size_t differences = 0;
        for (size_t i = 0; i < classes.size(); ++i)
            differences += classes[i] != other.classes[i];
        // The division rounds down: three to five notes may differ in one place, six in two. Two
        // events without notes have no differences and match.
        return differences <= classes.size() / 3;
    }

    // One entry for each pitch, from the lowest up. Of two notes in unison it has the shorter one.
    std::vector<int> classes;
    std::vector<CNoteBaseChunk*> notes;
    // Points into the other staff's list, so neither list may grow or move its sets once pairing
    // has begun.
    const PitchSet* partner = nullptr;
};

using PitchSets = std::vector<PitchSet>; // of one measure

std::vector<PitchSets> CollectPitchSets(const CStaff& staff)
{
    std::vector<PitchSets> measures;
    for (const CMeasure* measure : staff.GetMeasures()) {
        PitchSets& sets = measures.emplace_back();
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            sets.emplace_back(*event);
    }
    return measures;
}

/// Makes them partners when they do.
bool PitchSetsMatch(PitchSet& a, PitchSet& b)
{
    if (a.partner != nullptr || b.partner != nullptr || !a.Resembles(b))
        return false;
    a.partner = &b;
    b.partner = &a;
    return true;
}

/// Pairs the events from the front, where the longer list may have one too many, and then from the back.
bool MeasuresMatch(PitchSets& frets, PitchSets& notes)
{
    const int possible = int(std::min(frets.size(), notes.size()));
    int pairs = 0;
    // With 5 events against 4, one of the 5 may be passed over at the first pair that fails. At
    // the second failure, or at the first with equal sizes, the run from the front ends.
    bool maySkip = frets.size() != notes.size();
    for (size_t f = 0, n = 0; f < frets.size() && n < notes.size();) {
        if (PitchSetsMatch(frets[f], notes[n]))
            ++pairs, ++f, ++n;
        else if (std::exchange(maySkip, false))
            ++(frets.size() > notes.size() ? f : n);
        else
            break;
    }
    if (pairs >= possible - 1)
        return true;
    // Pairs made from the front refuse a second partner, so the two runs cannot overlap. The limit
    // on pairs also keeps both iterators within their lists, as each step back adds one.
    for (auto f = frets.rbegin(), n = notes.rbegin(); pairs < possible && PitchSetsMatch(*f, *n); ++f, ++n)
        ++pairs;
    // Of 8 possible pairs 6 are needed, of 3 only one.
    return pairs >= possible - 2 && pairs >= possible / 2;
}

class TablatureRhythmCopier
{
public:
    TablatureRhythmCopier(CEditTransaction& transaction, CStaff& tablature, const CStaff& notation)
        : transaction(transaction), tablature(tablature), frets(CollectPitchSets(tablature)),
          notes(CollectPitchSets(notation))
    {}

    void Run(const std::vector<bool>& hasOwnRhythm)
    {
        constexpr int MostUnpaired = 2; // events of a measure
        if (!StavesMatch())
            return;
        for (size_t i = 0; i < frets.size(); ++i)
            if (!hasOwnRhythm[i] && std::count_if(frets[i].begin(), frets[i].end(),
                                                  [](const auto& set) { return !set.partner; }) <= MostUnpaired)
                CopyMeasure(frets[i]);
        // A beam or tuplet is created at the first stem that needs it, and its other stems may
        // have no partner or lie in a measure that was skipped.
        tablature.DeleteIncompleteSpanners(transaction);
    }

private:
    // Goes through all measures even when the outcome is clear, because each call also leaves the
    // partners that CopyMeasure reads. Of 8 measures 5 must match; with none the answer is false.
    bool StavesMatch()
    {
        size_t matching = 0;
        for (size_t i = 0; i < frets.size(); ++i)
            matching += MeasuresMatch(frets[i], notes[i]);
        return matching > frets.size() / 2;
    }

    void CopyMeasure(const PitchSets& measure)
    {
        for (const PitchSet& set : measure) {
            // The lowest fret follows the lowest note, and what one side has in excess is left
            // alone.
            const size_t count = set.partner == nullptr ? 0 : std::min(set.notes.size(), set.partner->notes.size());
            for (size_t i = 0; i < count; ++i) {
                auto* fret = dynamic_cast<CTabulatureNoteChunk*>(set.notes[i]);
                const CDurationChunk& model = *set.partner->notes[i]->GetStem();
                if (fret != nullptr && model.GetVoice() == 1 && fret->GetVoice() != 1)
                    MoveToSecondVoice(*fret, model);
                // Asked again, as the move may have failed. Frets of one stem are copied in turn,
                // so the highest one in the same voice as its model decides the duration.
                if (fret != nullptr && fret->GetVoice() == model.GetVoice())
                    CopyRhythm(*fret->GetStem(), model);
            }
        }
    }

    void MoveToSecondVoice(CTabulatureNoteChunk& fret, const CDurationChunk& model)
    {
        CTabulatureStemChunk& former = *fret.GetStem();
        CTabulatureStemChunk* second =
            GetOrInsertTabStem(transaction, *fret.GetVerticalEvent(), 1, model.GetDurationCode());
        if (second == nullptr)
            return;
        second->AddNote(former.RemoveNote(fret));
        if (!former.IsNonEmpty())
            former.DeleteWithUndo(transaction);
    }

    void CopyRhythm(CDurationChunk& stem, const CDurationChunk& model)
    {
        stem.SetDuration(model.GetDurationCode(), model.GetDots());
        // A beam that the stem already has stays. Otherwise the entry is null until the first stem
        // under the model's beam comes.
        if (model.HasBeam() && !stem.HasBeam()) {
            CBeamChunkData*& beam = beams[model.GetBeam()];
            if (beam == nullptr)
                beam = &CreateBeam(transaction, tablature);
            beam->AssociateWithUndo(transaction, stem);
        }
        for (size_t number = 0; const CTupletChunkData* tuplet = model.GetTuplet(number); ++number)
            PutUnderTuplet(stem, *tuplet);
    }

    /// Stems come from left to right, so a tuplet only grows at its end.
    void PutUnderTuplet(const CDurationChunk& stem, const CTupletChunkData& model)
    {
        CMeasure* measure = stem.GetMeasure();
        CTupletChunkData*& tuplet = tuplets[&model];
        if (tuplet != nullptr)
            return tuplet->GetEndMarker()->MoveToMeasure(transaction, *measure, stem.GetPosition() + 1);
        // One unit on either side encloses the stem: at position 100 the tuplet reaches from 99 to
        // 101, and a next stem at 200 moves its end to 201.
        tuplet = &CreateTuplet(transaction, {measure, stem.GetPosition() - 1}, {measure, stem.GetPosition() + 1});
        tuplet->ChangeTupletData(transaction, model.GetActualCount(), model.GetNormalCount(), model.GetText());
        tuplet->ChangeVoice(transaction, model.GetVoice());
    }

    CEditTransaction& transaction;
    CStaff& tablature;
    std::vector<PitchSets> frets, notes;
    // Those of the tablature, by those of the notes
    std::map<const CBeamChunkData*, CBeamChunkData*> beams;
    // Kept for the whole staff, so a tuplet that crosses a barline goes on in the next measure.
    std::map<const CTupletChunkData*, CTupletChunkData*> tuplets;
};

} // namespace

void CopyRhythmToTablature(CEditTransaction& transaction, CSystemManager& manager)
{
    for (const auto& staff : manager.GetStaves()) {
        if (!staff->IsTablature())
            continue;
        std::vector<bool> hasOwnRhythm;
        for (CMeasure* measure : staff->GetMeasures()) {
            // One entry for each measure, in order, as Run looks them up by index.
            hasOwnRhythm.push_back(KeepPrintedTabRhythm(*measure));
            if (hasOwnRhythm.back())
                Rebeam(transaction, *measure);
            else
                FitTablatureDurations(*measure);
        }
        // Only the staff directly above counts. Under another tablature or percussion the
        // durations stay as the loop left them.
        if (const CStaff* above = staff->GetPrevStaff(); above && !above->IsTablature() && !above->IsPercussion())
            TablatureRhythmCopier(transaction, *staff, *above).Run(hasOwnRhythm);
    }
}

} // namespace vx
