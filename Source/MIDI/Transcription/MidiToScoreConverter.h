#pragma once

#include "MIDI/Transcription/MidiQuantizer.h"

#include <cstdint>
#include <memory>
#include <set>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiPart;
class CProgressInterface;
class CScore;
class CScoreDocument;

/// What the user chooses for a conversion.
struct MidiConversionOptions
{
    /// In the order of the dialog's lists.
    enum Grid : int32_t
    {
        Finest,
        Whole,
        Half,
        Quarter,
        Eighth,
        EighthTriplet,
        Sixteenth,
        SixteenthTriplet,
        ThirtySecond,
        ThirtySecondTriplet
    };
    enum Method : int32_t
    {
        QuantizeEnds,
        QuantizeDurations
    };

    int32_t startGrid = Sixteenth;
    int32_t secondGrid = Sixteenth; ///< Of the ends or of the lengths.
    int32_t method = QuantizeEnds;
    int32_t rounding = MidiQuantizer::Justify;
    bool interpretTuplets = false;
    bool byChannel = true; ///< The one track of a file of format 0 gives a staff for each channel.
    int32_t highestVoice = 0;
    int32_t barsPerLine = 3; ///< With 0, as many as fit.

    /// Returns what the dialog begins with: sixteenths, or thirty-seconds where a file that was written, not played,
    /// has them.
    static MidiConversionOptions ProposeFor(const CMidi& midi);
    static bool IsTripletGrid(int32_t grid);
    static int32_t GridIndexToTicks(const CMidi& midi, int32_t grid); ///< At least 1.
};

/// Makes a score of a free MIDI model: a part of each part, a bar of each bar, and a staff of each track but the first.
class MidiToScoreConverter
{
public:
    MidiToScoreConverter(const CMidi& source, const MidiConversionOptions& options);

    // Both fill an empty score, and return false when the user cancels; the score is of no use then.
    bool Run(CScoreDocument& document) const; ///< Behind a progress dialog.
    bool ConvertMidiToScoreJob(CScore& score, CEditTransaction& transaction, CProgressInterface& progress) const;

private:
    const std::shared_ptr<CScoreDocument> copy; ///< It is quantised and split, so that the source stays as it is.
    CMidi& midi;
    const MidiConversionOptions options;
    std::set<const CMidiPart*> splitParts; ///< Those whose first track had notes.
};

} // namespace vx
