#pragma once

#include "Score/ScoreUnits.h"

#include <optional>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CNoteChunk;
class CRestChunk;
class CScore;
class CStaff;
class CSystem;
class CSystemManager;
class CTupletChunkData;
class CVerticalEventChunk;

// The larger steps of CPart::FinishRecognition.

/// The barlines of a page also cut off pieces that are no bars: the clef and the key before a repeat sign, and the
/// signatures that announce those of the next line. Each joins its neighbour.
void MergeSignatureOnlyBars(CEditTransaction& transaction, CSystemManager& manager);

/// A dotted barline comes from the page as one that is not drawn. Within a bar it goes, so that accidentals hold beyond
/// it. It stays as a plain one where the key changes, and between whole bars. The metre must be known.
void SettleDottedBarlines(CEditTransaction& transaction, CSystemManager& manager);

/// A slur, a hairpin, a trill or a pedal line that goes on in the next line comes from the page in two halves. The
/// first one ends at the very end of its measure, and the second one begins at the very start of the next.
namespace broken_spanner {
constexpr int32_t Start = 0, End = MeasureWidth - 1; // positions
}
void JoinBrokenSpanners(CEditTransaction& transaction, CStaff& staff);

/// Gives the numbers of each tablature their rhythm: that of their own stems, or else that of the staff above where
/// both have the same music, and otherwise what their distances suggest.
void CopyRhythmToTablature(CEditTransaction& transaction, CSystemManager& manager);
/// Keeps the values that the stems of a tablature have shown, when they fill the bar; a 128th stands for one that was
/// not printed. False for a measure whose rhythm has to come from elsewhere.
bool KeepPrintedTabRhythm(CMeasure& measure);

/// Two voices on one line or space show a single dot. It is not that of a note whose beam goes on as fast as it, nor of
/// one whose voice goes on before the dot has ended.
void GiveSharedDotsToLongerNotes(CEditTransaction& transaction, CSystemManager& manager);

/// A page from the middle of a piece has no time signature. The bars before the first one get a hidden one that fits
/// the length of most of their measures.
void AddUnwrittenMetre(CEditTransaction& transaction, CSystemManager& manager);

/// Makes triplets of beamed groups that were printed without their 3, where nothing else lets a measure add up.
void AddUnmarkedTriplets(CEditTransaction& transaction, CStaff& staff);
/// Three or six neighbours of one value under a beam, in whose place the first may be a rest.
using TripletGroup = std::vector<CDurationChunk*>;
/// Those without a tuplet, or with one that is only a guess, as it is hidden.
std::vector<TripletGroup> CollectPossibleTriplets(const CMeasure& measure);
/// Whether a measure that is longer would have this length with such triplets.
bool MayHoldTriplets(const CMeasure& measure, int32_t measureLength);
/// So many notes in the time of so many. They must be neighbours in one measure, in the
/// voice of the last one or in that which is given.
CTupletChunkData& AddUnmarkedTuplet(CEditTransaction& transaction, const std::vector<CDurationChunk*>& notes,
                                    int actual, int normal, std::optional<int> voice = std::nullopt);

/// The end of a section, and a bar that may complete it: the upbeat with which that section began, or the next one
/// does, or the whole movement did.
struct SectionEnd
{
    CSystem* end;
    CSystem* upbeat;
};
/// Sections end at repeat signs, at double and final barlines, where the key changes, and with the part.
std::vector<SectionEnd> FindSectionEnds(const CSystemManager& manager);

/// Whether a bar that is so short may be an upbeat. The piece begins with one, or a section that has a metre of its
/// own.
bool MayBeUpbeat(const CSystem& bar, int32_t length);

/// Whether the bar makes up for an upbeat on an earlier page, where the pages begin within a section, or goes on
/// overleaf: all its staves end early together, and the section or the last page ends with it.
bool CompletesUnseenUpbeat(const CSystem& bar);

/// Shows the number of a tuplet that was hidden while it might be a finger. The text of that finger goes.
void ShowTupletNumber(CEditTransaction& transaction, CTupletChunkData& tuplet);

/// The number of a tuplet, or else something like a finger, with the ids of the chords and rests at it.
struct DoubtfulNumber
{
    int value;
    int normal; ///< the number of notes whose time they usually take
    std::vector<int32_t> chunks;
};

/// A triplet without a number is there to make its bar add up. Where the bar does so without it, it goes; where
/// something is still wrong, its number tells what shortens the notes. A few are doubtful in music that shows no number
/// at all, and so is one without any other near it. Larger tuplets show their numbers there, and where one of these
/// numbers was read after all.
void ReviewUnmarkedTriplets(CEditTransaction& transaction, CSystemManager& manager,
                            const std::vector<DoubtfulNumber>& numbers);

/// Gives the measures that do not add up the likeliest rhythm that does, by their metre, by the other staves and by the
/// numbers at their notes.
void RepairRhythm(CEditTransaction& transaction, CSystemManager& manager,
                  const std::vector<DoubtfulNumber>& numbers = {});

/// Triplets may be printed without their 3 and pass from one hand of a piano to the other. Where the hands only fill
/// the bar together, and with these, each of them gets its triplets, and hidden rests for the time that the line spends
/// on the other staff.
void AddTripletsOfBothHands(CEditTransaction& transaction, CSystemManager& manager);

/// How long the two staves of a piano are together, where a voice wanders between them; 0 where they do not fit.
int32_t LengthOfHands(CMeasure& upper, CMeasure& lower);

/// Where the two staves of a piano add up only together, each gets rests for the time that a voice spends on the other:
/// hidden ones beside a voice that fills the bar. Where a number may stand for a tuplet, that is left to RepairRhythm.
/// Needs the voices, which must be assigned anew afterwards.
void FillGapsBetweenHands(CEditTransaction& transaction, CSystemManager& manager,
                          const std::vector<DoubtfulNumber>& numbers = {});

/// Voices need no rests while others go on: where all together fill the bar, nothing is missing. Needs the voices and
/// their times.
bool HasAllButRests(const CMeasure& measure);
/// Such rests are put in, but hidden.
void FillEndsOfVoices(CEditTransaction& transaction, CMeasure& measure);
void FillEndsOfVoices(CEditTransaction& transaction, CSystemManager& manager);
/// Where print shows nothing for half a measure or more, a note was missed, whatever hidden rests make up for it.
void DoubtSilentMeasures(const CSystemManager& manager);
/// Hands that share a voice tell each other's time: where one is marked, the rhythm of the other is no more certain.
void DoubtHandsThatShareVoices(const CSystemManager& manager);

/// Whether a sharp is in force a semitone above, in the same measure or on the next note: a note that is raised twice
/// leads to that.
bool LeadsToRaisedStep(const CNoteChunk& note);
/// A note is lowered or raised twice only where the key or the bars before do so once, or where it leads to a raised
/// step. Elsewhere a bracket, a rest or a second look was taken for the other half of the sign.
void DoubtDoubleAccidentals(CEditTransaction& transaction, const CSystemManager& manager);

// The hands of a piano in the table of instruments
constexpr int32_t PianoRight = 0, PianoLeft = 1;

/// Staves with a printed name (LearnPrintedName) get the instrument that it tells, and its transposition.
void NamePlayers(CEditTransaction& transaction, CSystemManager& manager);

/// Print has the bowings of chords beyond their fingers. The program draws them at the chord, with its other marks, and
/// so the numbers move out of their way, in the order in which they stand. Lines and pages must be laid out.
void MoveFingersOffMarks(const CSystemManager& manager);

/// The words fitted under their notes when they were printed: their letters get as small as that takes.
void FitWordsToNotes(CScore& score);

/// The longest one that is not longer than this, in a free voice of the event; null when it has none.
CRestChunk* InsertHiddenRest(CEditTransaction& transaction, CVerticalEventChunk& event, int32_t length);

} // namespace vx
