#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidi;
class CMidiMeasure;
class CMidiNote;
class CMidiPart;
class CMidiTrack;

/// Moves the notes of MIDI measures onto a grid, and evens out their chords. All times are ticks, as they are notated;
/// a grid counts from the start of its bar and is at least one tick.
///
/// In the model of a score it needs a transaction, and the measures must be written back afterwards (MidiWriteBack.h).
class MidiQuantizer
{
public:
    enum Mode : int32_t
    {
        Shorten,
        Lengthen,
        Justify
    };

    Mode mode = Justify;           ///< How lengths are rounded.
    int32_t tolerance = 0;         ///< What is nearer than this to a line of the grid lies on it.
    bool interpretTuplets = false; ///< Groups that look like triplets stay as they are.
    bool keepsTriplets = false;    ///< On a grid of halves, whole triplets go onto their own; see TripletSpans.
    bool keepsNotesApart = false;  ///< Two that follow each other never go onto the same line, however short they are.
    bool selectedOnly = false;
    bool takesSignsAlong = false;            ///< Words and the like go onto the grid, too.
    int32_t chordGrid = 1;                   ///< A chord's average length goes to the nearest line of this grid.
    bool keepsShortNotes = false;            ///< A note that would vanish gets one step of the grid instead.
    CEditTransaction* transaction = nullptr; ///< Without one nothing can be undone.

    int32_t RoundToGrid(int32_t value, int32_t grid) const;

    // Starts go to the nearest line of the first grid, and lengths to the second by the mode.
    void QuantizeDurations(CMidiMeasure& measure, int32_t startGrid, int32_t durationGrid) const;
    void QuantizeDurations(CMidiTrack& track, int32_t startGrid, int32_t durationGrid) const;
    void QuantizeDurations(CMidiPart& part, int32_t startGrid, int32_t durationGrid) const;
    void QuantizeDurations(CMidi& midi, int32_t startGrid, int32_t durationGrid) const;

    // Starts and ends go to the nearest lines of their grids.
    void QuantizeEnds(CMidiTrack& track, int32_t startGrid, int32_t endGrid) const;
    void QuantizeEnds(CMidi& midi, int32_t startGrid, int32_t endGrid) const;

    /// Ends each note that was held a little into the next one where that begins, as under a slur. In several voices
    /// another one may have begun meanwhile: then only those are ended that last exactly as long as a slur makes them,
    /// or less than half a step of the chords' grid into the next one.
    void EndSlurredNotes(CMidiTrack& track, bool hasSeveralVoices) const;

    /// Ends each note where its key is struck again. When two voices share a key, MIDI files hold it for both until the
    /// last of them leaves it, and the second stroke would be lost in the first note.
    void EndNotesStruckAgain(CMidiTrack& track) const;

    /// Players let notes go a little before their written end, and sequencers do at nine tenths of them or less. Lets
    /// such notes last until the next one begins, or until the strongest time of the bar that they can have meant.
    void LengthenReleasedNotes(CMidiTrack& track, int32_t grid, bool hasSeveralVoices) const;

    /// Takes out what the grid has no room for because another note follows on it at once: grace notes, alone or in
    /// small groups. The note before them gets their time back. It can't be undone.
    void TakeOutGraceNotes(CMidiTrack& track, int32_t grid) const;

    // Each chord but the last of a measure ends where the next begins, at the latest. Harmonised, its notes first get
    // one length, by the mode.
    void SmoothChords(CMidiMeasure& measure, bool harmonise) const;
    void SmoothChords(CMidi& midi, bool harmonise) const;

    /// Makes each chord last until the next one begins, or its beat ends. Meant for drums, whose lengths say nothing.
    void FillBeats(CMidiTrack& track) const;

    /// Returns the notes of each group that fills whole steps of the grid with values of normal / actual steps.
    std::vector<std::vector<CMidiNote*>> FindTupletGroups(const CMidiMeasure& measure, int normal, int actual,
                                                          int32_t grid) const;

private:
    void Quantize(CMidiMeasure& measure, int32_t startGrid, int32_t secondGrid, bool roundsEnds) const;
    int32_t RoundLength(int32_t length, int32_t grid) const;
    void SmoothChord(const std::vector<CMidiNote*>& chord, int32_t room, bool harmonise) const;
    void SetLength(CMidiNote& note, int32_t length) const;
    void Place(CMidiNote& note, int32_t time, int32_t length) const; ///< Deletes one without a length.
    void RepeatPassedPrograms(const CMidiNote& note, int32_t time) const;
};

} // namespace vx
