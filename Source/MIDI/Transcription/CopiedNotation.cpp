/*
 * Records how a note is written in a score and later tells which of it still fits. CopyNotation
 * follows the note's tied heads and makes one piece of each; FindTiesToKeep compares the recorded
 * place and pieces with the note's present place and length. Times are divided by the file's
 * division, so they can be compared between files that differ in it.
 */
#include "MIDI/Transcription/CopiedNotation.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// With 480 ticks to a quarter this is 7.5 ticks, so a difference of 7 still counts as none.
constexpr double SameTime = 1 / 64.0; // of a quarter

double InQuarters(const CMidiNote& note, int32_t ticks)
{
    return static_cast<double>(ticks) / note.GetMidi()->GetDivision();
}

double PlaceInBar(const CMidiNote& note) { return InQuarters(note, note.GetTimeOffset(ValueMode::Original)); }

std::vector<CopiedNotation::SlurEnd> FindSlurEnds(const CDurationChunk& chord)
{
    std::vector<CopiedNotation::SlurEnd> ends;
    for (const CLongChunkData* spanner : chord.GetSpanners(tags::Slur)) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        const bool begins = &slur.GetStemAt(CSlurChunkData::Start) == &chord;
        // A chord in the middle of a slur gets no entry, nor does a slur that covers a single
        // chord.
        if (slur.CountCoveredChords() > 1 && (begins || &slur.GetStemAt(CSlurChunkData::End) == &chord))
            ends.push_back({slur.GetId(), begins, slur.IsBelow()});
    }
    return ends;
}

} // namespace

std::shared_ptr<const CopiedNotation> CopyNotation(const CMidiNote& note, bool withGraceNotes)
{
    CopiedNotation copied = {PlaceInBar(note), {}};
    // The walk ends at the first head without a MIDI note. A note without any head leaves no
    // pieces and so gives null.
    for (const CNoteBaseChunk* head = note.GetNoteChunk(); head != nullptr; head = head->GetNextTiedNote()) {
        const auto* piece = static_cast<const CMidiNote*>(head->GetPartner());
        if (piece == nullptr)
            break;
        const int32_t start = piece->GetOriginalAbsoluteTime() - note.GetOriginalAbsoluteTime();
        const CDurationChunk& chord = *head->GetStem();
        copied.pieces.push_back({InQuarters(note, start), withGraceNotes ? CopyGraceNotes(chord) : nullptr,
                                 chord.HasBeam() && chord.GetBeam()->GetStems().back() != &chord, FindSlurEnds(chord)});
    }
    return copied.pieces.empty() ? nullptr : std::make_shared<const CopiedNotation>(std::move(copied));
}

const CopiedNotation::Piece* CopiedNotation::FindPieceAt(double start) const
{
    // The result points into the pieces and is valid only as long as they are.
    const auto found = std::find_if(pieces.begin(), pieces.end(),
                                    [&](const Piece& piece) { return std::abs(piece.start - start) < SameTime; });
    return found == pieces.end() ? nullptr : &*found;
}

std::vector<double> FindTiesToKeep(const CMidiNote& note)
{
    std::vector<double> ties;
    if (const CopiedNotation* copied = note.GetCopiedNotation().get()) {
        const double moved = PlaceInBar(note) - copied->placeInBar;
        // Moved from 1 to 3 it lies on the beat as before; moved from 1 to 3.5 it does not.
        const bool isOnSameBeat = std::abs(moved - std::round(moved)) < SameTime;
        const double length = InQuarters(note, note.GetTiedDuration(ValueMode::Original));
        for (const CopiedNotation::Piece& piece : copied->pieces) {
            // The first piece begins at 0 and needs no tie. If the note was shortened to 2
            // quarters, pieces at 1 and 2 leave only the tie at 1.
            const bool isWithin = piece.start > SameTime && piece.start < length - SameTime;
            if (isWithin && (isOnSameBeat || piece.graceNotes != nullptr))
                ties.push_back(piece.start);
        }
    }
    return ties;
}

} // namespace vx
