#pragma once

#include "Score/Chunks/Notes/LyricSyllable.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

namespace vx {

class CDurationChunk;
class CNoteChunk;
class CTabulatureNoteChunk;
struct CVXXmlElement;

/// The notes of one measure of a MusicXML part, between the file and the score.
///
/// A file gives every note its time; in a score each voice goes on where it has ended. So a measure is read whole
/// before it is written, and its voices are completed until both say the same.
namespace musicxml {

/// So fine that the notes of all usual tuplets are whole numbers of it.
using Time = int64_t;
constexpr Time QuarterTime = Time{1024} * 9 * 25 * 7 * 11 * 13;

constexpr Time TimeOfValue(int32_t durationCode, int32_t dots)
{
    const Time plain = 8 * QuarterTime >> (durationCode - duration::Breve);
    return 2 * plain - (plain >> dots);
}

/// So many notes in the time of so many.
struct Ratio
{
    int actual = 1;
    int normal = 1;

    bool operator==(Ratio other) const { return actual == other.actual && normal == other.normal; }
    bool Scales() const { return actual != normal; }
};

/// Returns the tuplet that turns one length into another, as nearly as numbers of a few digits can.
Ratio FindRatio(double written, double played);

constexpr int SpannerNumbers = 16; ///< how many slurs or hairpins a file may keep apart

/// Where a note says that a slur, a glissando or the line of a trill begins or ends.
struct SpannerEnd
{
    enum Type
    {
        Start,
        Stop,
        Continue
    };
    Type type;
    int number;
    std::optional<bool> below;
};

struct Head
{
    int step = 0; ///< Diatonic; middle C is 35.
    int alteration = 0;
    uint8_t accidental = 0;
    int staff = 0; ///< In its MusicXML part: where it is shown.
    bool startsTie = false;
    bool stopsTie = false;
    std::optional<int> string; ///< 1 is the highest.
    std::optional<int> fret;
    std::string_view instrumentId;
    uint8_t kind = 0; ///< of the head
    std::vector<SpannerEnd> glissandi;
    bool isInArpeggio = false;

    CNoteChunk* written = nullptr;
    CTabulatureNoteChunk* number = nullptr; ///< What stands in its place on a tablature.

    int GetKey() const;
    /// Whether a tie from here can lead to the other head: it has the same place, or is the same key by another name.
    bool CanBeTiedTo(const Head& other) const { return step == other.step || GetKey() == other.GetKey(); }
};

struct Mark
{
    ArticulationKind kind;
    std::optional<bool> below; ///< Nothing when the file leaves that open.
};

struct Fingering
{
    int step; ///< of its note
    std::string_view text;
    std::optional<bool> below;
};

struct TupletEnd
{
    bool stops;
    int number;
    Ratio shown; ///< Only needed where two tuplets begin at one note.
    bool hidden;
    bool hasBracket;
    std::optional<bool> below;
    bool showsBothNumbers; ///< "3:2"
};

/// A chord, or without heads a rest.
struct Chord
{
    Time onset = 0;
    Time length = 0; ///< 0 for grace notes.
    int voice = 1;
    int staff = 0;        ///< Whose measure holds it: all stems of a beam are in one.
    bool isGuest = false; ///< A slur has brought it there from the staff that shows it.
    bool isAway = false;  ///< Most notes of its voice are on another staff.
    int32_t durationCode = 0;
    int32_t dots = 0;
    Ratio timeModification;
    CVerticalEventChunk::Grace grace = CVerticalEventChunk::NoGrace;
    bool hidden = false;
    bool mayFillBar = false; ///< A rest that stands for the whole bar when it is alone.
    std::vector<Head> heads;

    int stemDirection = 0; ///< 1 is up, -1 down, 0 not told.
    std::string_view beamRole;
    std::optional<bool> hooksForward;
    std::vector<Mark> marks;
    uint8_t upperAccidental = 0; ///< of its ornament
    uint8_t lowerAccidental = 0;
    int fermata = 0;              ///< As in CDurationChunk.
    std::string_view tremoloType; ///< "start" or "stop" in a tremolo between two chords.
    int tremoloStrokes = 1;
    bool hasTrill = false;
    uint8_t trillAccidental = 0;
    std::vector<SpannerEnd> wavyLines;
    std::optional<int> arpeggioNumber; ///< Chords on several staves that have the same one share their line.
    bool arpeggioGoesDown = false;
    bool hasBreath = false; ///< behind it
    std::vector<Fingering> fingerings;
    std::vector<SpannerEnd> slurs;
    std::vector<TupletEnd> tupletEnds;
    std::vector<LyricSyllable> lyrics;
    std::vector<const CVXXmlElement*> dynamics;

    // What is worked out
    size_t order = 0; ///< Among those of its measure, in the file.
    std::optional<size_t> beam;
    std::vector<size_t> tuplets; ///< Indices into those of the measure.
    CDurationChunk* written = nullptr;

    Time GetEnd() const { return onset + length; }
    bool IsGrace() const { return grace != CVerticalEventChunk::NoGrace; }
    bool IsRest() const { return heads.empty(); }
    bool TakesTie(const Head& from,
                  Time end) const;          ///< Whether one from that head, which ends at that time, leads here.
    bool ReachesFrom(int otherStaff) const; ///< All its heads are shown there or on a neighbour of that staff.
};

struct Tuplet
{
    Ratio ratio;
    bool hidden;
    bool hasBracket = true;
    std::optional<bool> below = std::nullopt;
    bool showsBothNumbers = false;
};

/// What one measure has of a slur.
struct SlurSpan
{
    int number;
    Chord* first = nullptr; ///< Null when it comes from an earlier measure.
    Chord* last = nullptr;  ///< Null when it goes on in the next one.
    std::optional<bool> below = std::nullopt;
    std::vector<const Chord*> passed = {}; ///< Those at which the file says that it continues.
};
using OpenNumbers = std::array<bool, SpannerNumbers>;

/// The chords are in the order of the file, in which a slur from one voice to another may stop before it starts.
std::vector<SlurSpan> FindSlurs(const std::vector<Chord*>& chords, const OpenNumbers& openBefore);

/// Gives each chord the tuplets that it stands in, and returns them all. None outlasts its measure.
std::vector<Tuplet> FindTuplets(std::vector<Chord>& chords);

/// Programs that play just what they hold write a trill out in hidden notes, beside the one that has its sign. The
/// score plays the sign, so these would sound a second time, at another speed.
void DropWrittenOutOrnaments(std::vector<Chord>& chords);

/// Two voices may share a note, of which a file ties the one that ends first. What is held is the longer one.
void TieLongerOnesOfUnisons(std::vector<Chord>& chords);

/// Where two voices meet on a staff and the file lets their stems lead the same way, the upper one gets its stems up or
/// the lower one down. Chords that begin and end together keep them: they are one chord of two hands.
void TurnStemsApart(std::vector<Chord>& chords);

/// One voice of a staff: chords and rests from the start of the measure to its end, without gaps.
using Voice = std::vector<Chord>;

/// Sorts the chords of one staff into so many voices at most, and fills these up with hidden rests. A chord for which
/// no voice is free joins one that begins with it, or is left out.
std::vector<Voice> ArrangeVoices(std::vector<Chord> chords, size_t mostVoices, Time measureLength);

/// Where the moments of a measure stand until its bar is spaced: in proportion to their times, and each with room for
/// the grace notes, clefs and markers around it.
class MeasureGrid
{
public:
    void AddMoment(Time time, bool withGraceNote = false) { moments[time].graceCount += withGraceNote ? 1 : 0; }
    void Spread(Time measureLength); ///< Call it when all moments are there.

    int32_t GetPosition(Time time) const { return moments.at(time).position; }
    int32_t TakeGracePosition(Time time); ///< Each is further right than the one before.
    int32_t GetClefPosition(Time time) const;
    int32_t GetPositionBefore(Time time) const; ///< Half of the way back to the moment before.
    bool IsEnd(Time time) const { return time >= length; }

private:
    struct Moment
    {
        int graceCount = 0;
        int gracesTaken = 0;
        int32_t position = 0;
    };
    std::map<Time, Moment> moments;
    Time length = 0; ///< of the measure
};

} // namespace musicxml
} // namespace vx
