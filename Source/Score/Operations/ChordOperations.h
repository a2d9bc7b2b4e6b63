/*
 * Describes what can change in a vertical event: its grace kind, lyrics and order of voices, the
 * stem or rest in each voice, and the heads on a stem. Places say where an object belongs and hold
 * what is needed to make a new one. Settings read and write one value of an object that stays. The
 * two classes cover changes that are neither, as they rearrange what is already there.
 */
#pragma once

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"

namespace vx {

// Vertical events are elements of measures, see ChunkPlace.

struct GraceSetting : ScoreSetting<CVerticalEventChunk, CVerticalEventChunk::Grace>
{
    Value Get(const CVerticalEventChunk& event) const { return event.GetGraceKind(); }
    void Set(CVerticalEventChunk& event, Value kind) const { event.SetGraceKind(kind); }
};
using COpVeGrace = ValueOperation<GraceSetting>;

/// Its number is the verse.
struct LyricSetting : ScoreSetting<CVerticalEventChunk, LyricSyllable>
{
    LyricSyllable Get(const CVerticalEventChunk& event) const { return event.GetLyric(which); }
    void Set(CVerticalEventChunk& event, const LyricSyllable& syllable) const { event.SetLyric(which, syllable); }
};
using COpVeLyric = ValueOperation<LyricSetting>;

// Puts the voices of an event into another order. Execute fails unless the order is a permutation
// of all voices.
class COpVeReorderVoices : public CScoreAtomOperation
{
public:
    COpVeReorderVoices(const CVerticalEventChunk& event, const VoiceOrder& order)
        : COpVeReorderVoices(ScoreIdPath::To(event), order)
    {}
    // Takes the path as it is, for CreateInverse, which has no event at hand.
    COpVeReorderVoices(const ScoreIdPath& event, const VoiceOrder& order) : event(event), order(order) {}

    bool Execute() override;
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    const ScoreIdPath event;
    const VoiceOrder order;
};

// Stems and rests

/// A voice of an event.
struct StemPlace
{
    using Object = CDurationChunk;

    ScoreIdPath event;
    // Must be free for Create and Restore. Remove looks here and then compares the id.
    int voice;
    // Decides the class that Create makes: a stem, a rest or a tabulature stem.
    RecordTag tag;
    // Read by Create only. A restored object comes from its record, not from this code.
    int32_t durationCode;
    int32_t id;

    static StemPlace Of(const CDurationChunk& chunk);
    bool Create(CScore& score) const; ///< Fails when the voice is taken, and for a tag that no voice can hold.
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpStemIns = InsertOperation<StemPlace>;
using COpStemDel = DeleteOperation<StemPlace>;

// Works on the stored length, the value that SetStemLength is given back on undoing. It merges, as
// a length may be dragged.
struct StemLengthSetting : ScoreSetting<CStemChunk, int32_t>
{
    static constexpr bool Merges = true;

    int32_t Get(const CStemChunk& stem) const { return stem.GetStoredLength(); }
    void Set(CStemChunk& stem, int32_t length) const { stem.SetStemLength(length); }
};
using COpStemHeight = ValueOperation<StemLengthSetting>;

/// Its number is a CDurationChunk::Param or a CStemChunk::StemParam.
struct StemParamSetting : ScoreSetting<CDurationChunk, int32_t>
{
    int32_t Get(const CDurationChunk& chunk) const { return chunk.GetParam(which); }
    void Set(CDurationChunk& chunk, int32_t value) const { chunk.SetParam(which, value); }
};
using COpStemParamChg = ValueOperation<StemParamSetting>;

// All marks are one value, so undoing brings back the whole former set, not a single mark.
struct ArticulationSetting : ScoreSetting<CStemChunk, StemArticulations>
{
    StemArticulations Get(const CStemChunk& stem) const { return stem.GetArticulations(); }
    void Set(CStemChunk& stem, const StemArticulations& marks) const { stem.SetArticulations(marks); }
};
using COpStemArticulationChg = ValueOperation<ArticulationSetting>;

// Applies to rests only and merges, so that dragging a rest up or down need not leave a change for
// every step.
struct RestPositionSetting : ScoreSetting<CRestChunk, int32_t>
{
    static constexpr bool Merges = true;

    int32_t Get(const CRestChunk& rest) const { return rest.GetPitch(); }
    void Set(CRestChunk& rest, int32_t position) const { rest.SetPitch(position); }
};
using COpRestBasePitch = ValueOperation<RestPositionSetting>;

// Notes

/// A head on a stem.
struct NotePlace
{
    using Object = CNoteChunk;

    ScoreIdPath stem;
    int32_t id;
    // Given to a new note. A restored one does not take its position from here.
    int32_t position;

    static NotePlace Of(const CNoteChunk& note);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpNoteIns = InsertOperation<NotePlace>;
using COpNoteDel = DeleteOperation<NotePlace>;

// Declared for the common base of notes, with which naming the parameter. As it merges, a value
// such as a dragged pitch need not leave a change for each step.
struct NoteParamSetting : ScoreSetting<CNoteBaseChunk, int32_t, CNoteBaseChunk::Param>
{
    static constexpr bool Merges = true;

    int32_t Get(const CNoteBaseChunk& note) const { return note.GetParam(which); }
    void Set(CNoteBaseChunk& note, int32_t value) const { note.SetParam(which, value); }
};
using COpNoteParam = ValueOperation<NoteParamSetting>;

/// Hands a note to another stem of its kind.
class COpNoteHeadChgStem : public CScoreAtomOperation
{
public:
    // Reads the present stem from the note, so it has to be built before the note is moved.
    COpNoteHeadChgStem(const CNoteBaseChunk& note, const CDurationChunk& target)
        : COpNoteHeadChgStem(note.GetId(), ScoreIdPath::To(*note.GetStem()), ScoreIdPath::To(target))
    {}
    COpNoteHeadChgStem(int32_t noteId, const ScoreIdPath& from, const ScoreIdPath& to)
        : noteId(noteId), from(from), to(to)
    {}

    bool Execute() override;
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    // The note is looked up on from by this id, and keeps the id on to, so swapping the two paths
    // is enough for the inverse.
    const int32_t noteId;
    const ScoreIdPath from;
    const ScoreIdPath to;
};

} // namespace vx
