/*
 * Rewrites measures for an instrument of another pitch, and names such a pitch. A shift by whole
 * octaves first looks for a clef that expresses it by itself; all else goes as a change of
 * instrument, with new keys. Both ways end in one run of TransposeJob, and the result tells which
 * of them it was.
 */
#include "Score/Transposition/OtherInstrument.h"

#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Measure.h"
#include "Score/Transposition/TransposeJob.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

/// The clef under which the same notes sound so many octaves higher, if the measures have only one and there is such.
std::optional<CClefChunk::Kind> FindClefInOctave(const std::vector<CMeasure*>& measures, int octaves)
{
    // Reads the first measure, so the list must not be empty. Without a clef, treble holds.
    const CClefChunk* clef = measures.front()->GetStartClef();
    const ClefKind& own = GetClefKind(clef == nullptr ? CClefChunk::Treble : clef->GetKind());
    for (const CMeasure* measure : measures) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag == tags::Clef && static_cast<const CClefChunk&>(*chunk).GetKind() != own.kind)
                return std::nullopt;
        }
    }
    // With octaves 1, a clef whose octaveChange is 0 needs one on the same line with 1.
    const auto found = std::find_if(std::begin(ClefKinds), std::end(ClefKinds), [&](const ClefKind& each) {
        return each.HasSign(own.sign) && each.line == own.line && each.octaveChange == own.octaveChange + octaves;
    });
    return found == std::end(ClefKinds) ? std::nullopt : std::optional(found->kind);
}

} // namespace

bool WriteForOwnInstrument(CEditTransaction& transaction, const std::vector<CMeasure*>& measures, int semitones)
{
    TransposeOptions options;
    options.changeKind = TransposeOptions::Instrument;
    options.semitones = semitones;
    options.adjustStems = false;
    // This holds for negative shifts, too: -12 gives -1 octave.
    if (semitones % SemitonesInOctave == 0) {
        const int octaves = semitones / SemitonesInOctave;
        if (const auto clef = FindClefInOctave(measures, octaves)) {
            options.changeKind = TransposeOptions::Clef;
            options.clef = *clef;
            options.octaves = octaves;
        }
    }
    TransposeJob(transaction, measures, options).RunBeforeLayout();
    return options.changeKind == TransposeOptions::Instrument;
}

const char* PitchOfInstrument(int transposition)
{
    static constexpr const char* Pitches[SemitonesInOctave] = {"C", "D\u266D", "D", "E\u266D", "E", "F", "F\u266F",
                                                               "G", "A\u266D", "A", "B\u266D", "B"};
    // In C++ the remainder of a negative number is negative, hence the second step: -14 gives -2,
    // then 10, which is B flat.
    return Pitches[(transposition % SemitonesInOctave + SemitonesInOctave) % SemitonesInOctave];
}

} // namespace vx
