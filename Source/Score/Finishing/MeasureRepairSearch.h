#pragma once

#include "Score/Finishing/MeasureRepair.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Measure.h"

#include <algorithm>
#include <map>
#include <vector>

namespace vx {

class CTupletChunkData;
class CVerticalEventChunk;

constexpr int32_t SameTime =
    DurationLength(duration::HundredTwentyEighth, 0) / 2; ///< What is no farther apart begins together.

/// The work of one measure's repair, and what it has found out. Each group of its steps has a source file.
class MeasureRepair::Search
{
public:
    /// The times are those of the other staves.
    Search(CEditTransaction& transaction, CMeasure& measure, int32_t length, const std::vector<TimedPlace>& others,
           const TupletClues& clues);

    /// Finds what its symbols may be. False where that makes no sense.
    bool Read();
    HandToRead AsHand() const;
    /// Returns nothing where no rhythm makes sense.
    std::optional<Rhythm> Find();
    /// A voice that enters without a rest may lack a note.
    bool MayLackNote(const Rhythm& rhythm) const;
    /// The other staves decide between rhythms that are about as likely as each other.
    bool IsDoubtful(const Rhythm& rhythm) const;
    void Apply(const Rhythm& rhythm);

private:
    /// Those that begin at one column of the page.
    struct Column
    {
        CVerticalEventChunk* event;
        std::vector<CDurationChunk*> chunks;
        CRect rect;
        int32_t position;
        bool wasJoined; ///< with the column before
    };

    /// A rest that was put in, with what comes behind it; itself where only specks do.
    struct Silence
    {
        CDurationChunk* rest;
        int32_t time;
        const CDurationChunk* followedBy;
    };

    // What it costs to believe in more than one kind of misreading
    static constexpr int MissedLine = 5, UnmarkedTuplet = 2;

    // What each symbol may be: MeasureRepairSymbols.cpp

    bool CollectColumns();
    void AddToColumns(CVerticalEventChunk& event, CDurationChunk& chunk);
    void CollectMoments();
    /// Whether a beam would end on a beat if it had one note more: a long note of another voice stands for its first.
    bool LacksFirstNote(const CDurationChunk& chunk) const;
    int32_t Beat() const;
    static int32_t SumOf(const std::vector<CDurationChunk*>& notes);
    /// Whether its voice has notes on the other staff, too.
    bool GoesOver(const CDurationChunk& chunk) const;
    /// Whether notes of its beam stand on the other staff, whichever measure has them.
    bool LeadsOver(const CDurationChunk& chunk) const;
    /// A dot may stand between the chords of two voices.
    int CostOfJoining(const Column& column, const Column& before) const;
    /// Whether the stems show that another voice enters.
    static bool TurnsAway(const Column& column, const Column& before);
    /// Nothing can follow one that fills the bar in its own voice. It has no stem that would show that.
    bool FollowsWholeNote(size_t index) const;
    int32_t LengthFrom(size_t index) const; ///< of that column and those behind it, one after the other
    /// Whether a column may be a grace note: one that stands close before the next chord or the barline. If another
    /// staff has a note there, it has to look like one.
    bool MayBeSmall(size_t index, bool isDated) const;
    static bool IsWholeRest(const CDurationChunk* chunk);
    /// Whether the stem is short and the head smaller than others. Stems that lead away from the staff are short, too.
    bool LooksSmall(const CDurationChunk& chunk) const;
    /// Whether the note has but one neighbour under its beam, and both would fill a beat if it had that value.
    bool FillsPair(const CDurationChunk& chunk, int32_t code, int32_t dots) const;
    std::vector<RhythmValue> ValuesOf(const CDurationChunk& chunk) const;
    void LookAtOtherStaves(RhythmMoment& moment, bool isRest) const;
    /// By how much the notes of another staff may stand aside all through the bar, as their first one does.
    int32_t FindShiftOfOthers() const;

    // Which notes may be tuplets: MeasureRepairTuplets.cpp

    /// Those that were read may be fingers, or belong to another voice.
    void CollectTuplets();
    /// Of six eighths with a 6 in 9/8 each lasts longer, not half as long.
    bool FillsBarInDuplets(const std::vector<CDurationChunk*>& notes) const;
    /// Where a number stands that may be that of a tuplet.
    void CollectNumberedNotes();
    /// The usual one for a number in this metre; 0 when it makes no sense there.
    int NormalCount(int number, const CDurationChunk& first) const;
    /// Where the number of a tuplet may be missing: at equal notes under a beam, and the rest that may stand before
    /// them.
    void CollectEqualNotes();
    /// Another voice may share a triplet, as a quarter and an eighth below three eighths.
    void CollectCompanions();
    int CostOfTriplets(const CDurationChunk& first) const;
    /// Whether one of such notes has its number. Print leaves out those of the next ones.
    bool HasNumberedTriplet(int32_t code) const;
    /// Runs are printed without a number, too. A beam that is too long for the bar by itself takes the time that the
    /// other notes leave. Returns how many of its notes that is; 0 where it makes no sense.
    int RoomForRun(const std::vector<CDurationChunk*>& notes, bool hasNumber = false) const;
    /// All notes of a beam are half or twice as long when one of its lines was overlooked or invented. That is likely
    /// where the whole measure is half or twice as long as it should be, and then for all its beams.
    RhythmGroup MiscountedBeam() const;
    bool IsTooLong() const { return measure.GetContentLength() > length; }
    static bool IsMiscountedBeam(const RhythmGroup& group) { return std::min(group.actual, group.normal) == 1; }
    std::vector<CDurationChunk*> EqualNotesFrom(CDurationChunk& first) const;
    /// Whether the note and its only neighbour under the beam last as long as three of the shorter one.
    bool IsUnequalPair(const CDurationChunk& first) const;
    /// Before five sixteenths, one that was taken for a quarter: both are tall and slim.
    CDurationChunk* MisreadRestOfSextuplet(size_t index, const std::vector<CDurationChunk*>& notes) const;
    CDurationChunk* RestBehind(const CDurationChunk& note) const;
    CDurationChunk* RestBefore(size_t index, int32_t code) const;
    void AddGroups(const std::vector<CDurationChunk*>& notes, size_t size, const RhythmGroup& group);
    bool HoldsAll(const std::vector<CDurationChunk*>& notes) const;
    /// In compound time all voices of a bar may go in duplets, with one 6 for six eighths or with none.
    void PutAllIntoDuplets();

    // What speaks against a rhythm: MeasureRepairDoubts.cpp

    /// A small note has a small head or a short stem. Where only the lack of time speaks for one, it may as well be
    /// another misreading. No small note is hollow.
    bool MakesGraceNote(const Rhythm& rhythm) const;
    /// Whether a note without a beam gets a dot that nobody has seen, and no short note completes it. Then a rest may
    /// as well have been missed.
    bool AddsLoneDot(const Rhythm& rhythm) const;
    /// Whether another staff says when it begins.
    static bool IsDated(const RhythmMoment& moment) { return moment.earliest == moment.latest; }
    /// Whether no more was taken back than dots of notes that stand as evenly as the others of their beam.
    bool OnlyLosesSpecks(const Rhythm& rhythm) const;
    /// What all tuplets but the first of each kind have cost: print hardly ever numbers them.
    int CostOfRepeats(const Rhythm& rhythm) const;
    /// Whether a beam leads away to the other hand there, or comes back from it.
    bool HasWanderedBefore(size_t index) const;
    /// Whether notes of the other hand stand on this staff between the column and the one before.
    bool IsVisitedBefore(size_t index) const;
    /// The first note of a broken chord may be held, and stand for the first of the equal notes that fill its beat.
    bool FollowsHeldNote(const Rhythm& rhythm, size_t index) const;
    /// Beside a note that fills the rest of the bar, print needs no rests for a voice that begins later.
    bool EntersBelowLongNote(const Rhythm& rhythm, size_t index) const;

    // The rhythm is put in: MeasureRepairRewriting.cpp

    bool IsTimedAs(const Rhythm& rhythm) const;
    /// A voice that still sounds delays what is put into it.
    void FixVoices(const Rhythm& rhythm);
    std::vector<CDurationChunk*> ChunksThatRemain(const Rhythm& rhythm, size_t index) const;
    void AddTuplet(size_t group);
    /// With hidden rests that lead from the event to the column.
    void FillSilence(CVerticalEventChunk& event, const Rhythm& rhythm, size_t index);
    void UpdateVoices();
    void SetValue(CDurationChunk& chunk, const RhythmValue& value);
    /// A slash goes through a flag, so that small notes without one are long.
    void MakeGraceNote(CDurationChunk& chunk);
    void JoinWithPrevious(size_t index);
    /// The column and those behind it that are in its event get one of their own.
    void Separate(size_t index);

    CEditTransaction& transaction;
    CMeasure& measure;
    const int32_t length;
    const std::vector<TimedPlace>& others;
    const TupletClues& clues;
    const int32_t headWidth; ///< as a difference of positions
    std::vector<Column> columns;
    std::vector<CDurationChunk*> silentVoices; ///< the whole rests that say so
    std::vector<Silence> silences;
    std::vector<CTupletChunkData*> read;
    std::vector<std::vector<CDurationChunk*>> members; ///< by group; those of the read tuplets come first
    std::map<const CDurationChunk*, int> groupOf;
    std::vector<RhythmGroup> groups;
    std::vector<RhythmMoment> moments;
};

} // namespace vx
