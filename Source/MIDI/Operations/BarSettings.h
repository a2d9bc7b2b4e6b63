#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CMidiSystem;
class CMidiTrack;

/// The tempo, the metre and the key with which a bar of a MIDI part begins, as the user reads them.
///
/// Given a track, the key is that of the track; else it is that of all tracks.
struct BarSettings
{
    int32_t tempo = 120; ///< Whole quarter notes a minute.
    int32_t numerator = 4;
    int32_t denominator = 4;
    int32_t key = 0;  ///< Sharps above 0, flats below.
    int32_t mode = 0; ///< See CMidiMetaKeySignature::Mode.

    static BarSettings Of(const CMidiSystem& system, const CMidiTrack* track);
    /// Writes only what differs from the bar's own settings: a tempo that is written back would come out rounded.
    void ApplyWithUndo(CEditTransaction& transaction, CMidiSystem& system, const CMidiTrack* track) const;
};

} // namespace vx
