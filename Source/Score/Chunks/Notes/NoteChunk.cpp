/*
 * Handles a note head's place in its chord, its links to other notes and its record. The two tie
 * searches mirror each other: they walk the chords near the note's stem in the voices of the staff
 * and hand back a partner that is still free on the facing side, which CanTie then tests for
 * pitch. ReadBody and WriteBody must keep the same field order. Reading takes the stored pitch as
 * it stands, whereas writing works it out anew from the surrounding score.
 */
#include "Score/Chunks/Notes/NoteChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

// Glissandi hold on to their notes, so both are told before this one goes. The braces copy the two
// pointers first, so the loop is not disturbed if RemoveNote clears the members through the
// setters.
CNoteChunk::~CNoteChunk()
{
    for (CGlissChunkData* glissando : {incomingGlissando, outgoingGlissando}) {
        if (glissando != nullptr)
            glissando->RemoveNote(*this);
    }
}

CStemChunk* CNoteChunk::GetStem() const { return static_cast<CStemChunk*>(CNoteBaseChunk::GetStem()); }

bool CNoteChunk::IsInArpeggio() const
{
    const CArpeggioChunk* arpeggio = GetVerticalEvent() == nullptr ? nullptr : GetVerticalEvent()->GetArpeggio();
    if (arpeggio == nullptr)
        return false;
    // A bound counts only where the arpeggio has nothing on that side: once GetLower is set, a
    // note of any height passes the first test, and likewise GetUpper for the second.
    return (arpeggio->GetLower() != nullptr || position >= arpeggio->GetBottom()) &&
           (arpeggio->GetUpper() != nullptr || position <= arpeggio->GetTop());
}

int32_t CNoteChunk::GetParam(Param param) const
{
    switch (param) {
    case AccidentalParam:
        return accidental;
    case PositionParam:
        return position;
    case HeadKindParam:
        return headKind;
    default:
        return CNoteBaseChunk::GetParam(param);
    }
}

// Values are brought into range here, so a head kind of 9 becomes 5 and -1 becomes 0. An
// accidental merely loses the bits above its eighth.
void CNoteChunk::SetParam(Param param, int32_t value)
{
    switch (param) {
    case AccidentalParam:
        accidental = static_cast<uint8_t>(value);
        break;
    case PositionParam:
        position = LimitNotePosition(value);
        break;
    case HeadKindParam:
        headKind = static_cast<uint8_t>(std::clamp<int32_t>(value, 0, LastHeadKind));
        break;
    default:
        // Leaves at once, as parameters of the base class do not call for the chord to be sorted
        // again.
        return CNoteBaseChunk::SetParam(param, value);
    }
    // A note may be given its values before it has a stem.
    if (GetStem() != nullptr)
        GetStem()->ResortNotes();
}

// Its place in the chord

int32_t CNoteChunk::GetColumn() const
{
    // Needs a stem. Heads to the right move over by one head only if the chord has a left column;
    // without one they stand at the shift itself.
    return GetStem()->GetShift() + (!leftOfStem && GetStem()->HasLeftColumn() ? HeadQuarters : 0);
}

CNoteChunk::AccidentalExtents CNoteChunk::GetAccidentalExtents() const
{
    struct Sign
    {
        uint8_t code;
        AccidentalExtents plain;
        AccidentalExtents inParentheses;
    };
    static constexpr Sign signs[] = {
        {Natural, {3, 3, 3}, {3, 3, 6}},     //
        {Sharp, {3, 3, 4}, {3, 3, 6}},       //
        {Flat, {4, 2, 3}, {4, 3, 6}},        //
        {DoubleFlat, {4, 2, 6}, {4, 3, 8}},  //
        {DoubleSharp, {1, 1, 4}, {1, 1, 6}}, //
    };
    for (const Sign& sign : signs) {
        // The sign is compared without its parentheses bits, and what is left over picks the wider
        // box. A flat in parentheses, 0x24, has the sign 0x20 but differs from it, so it gets {4,
        // 3, 6}; a plain 0x20 gets {4, 2, 3}.
        if (sign.code == SignOf(accidental))
            return accidental == sign.code ? sign.plain : sign.inParentheses;
    }
    return {};
}

// Ties and glissandi

CNoteChunk* CNoteChunk::GetNextTiedNote() const { return static_cast<CNoteChunk*>(CNoteBaseChunk::GetNextTiedNote()); }

CNoteChunk* CNoteChunk::GetPrevTiedNote() const { return static_cast<CNoteChunk*>(CNoteBaseChunk::GetPrevTiedNote()); }

const CNoteChunk& CNoteChunk::GetFirstOfChain() const
{
    // A note without an incoming tie is its own first, so callers need no null check.
    return GetPrevTiedNote() == nullptr ? *this : static_cast<const CNoteChunk&>(GetIncomingTie()->GetFirstOfChain());
}

std::vector<CNoteChunk*> CNoteChunk::CollectTiedChain()
{
    std::vector<CNoteChunk*> chain;
    // The constness is cast away only because GetFirstOfChain is const; this method is not, so its
    // callers may change the notes. The walk relies on ties never leading back into the chain.
    for (auto* note = const_cast<CNoteChunk*>(&GetFirstOfChain()); note != nullptr; note = note->GetNextTiedNote())
        chain.push_back(note);
    return chain;
}

constexpr int64_t LongestTie = int64_t{2} << 32; // two bars, as a difference of GetBarPositionKey

/// Returns the note of another chord on the same line or space. Across a change of clef, or on the staff of the other
/// hand, it is the one with the same name.
static CNoteChunk* FindSameNote(const CNoteChunk& note, const CStemChunk* chord)
{
    CNoteChunk* same = chord == nullptr ? nullptr : chord->FindNoteAt(note.GetPosition());
    // The step is worked out only if the position found nothing. It is 0 under a clef without
    // pitches, and the return below then keeps unpitched notes from matching one another merely
    // because they all have step 0.
    const int32_t step = same != nullptr || chord == nullptr ? 0 : note.ComputeDiatonicStep();
    if (step == 0)
        return same;
    const auto& others = chord->GetNotes();
    const auto found = std::find_if(others.begin(), others.end(),
                                    [&](const auto& other) { return other->ComputeDiatonicStep() == step; });
    return found == others.end() ? nullptr : found->get();
}

/// Of the next chord in each voice, the earliest that has this note; the note's own voice wins among equals. Where none
/// has it, another voice may have moved on while this note was held, and takes it over as it ends.
CNoteChunk* CNoteChunk::FindTieTarget() const
{
    if (GetMeasure() == nullptr)
        return nullptr;
    CNoteChunk* target = nullptr;
    // One past the limit, since the comparison below is strict: a note exactly two bars on is
    // still taken, one unit later is not.
    int64_t targetPlace = GetVerticalEvent()->GetBarPositionKey() + LongestTie + 1;
    // The note's own voice comes up twice, which does no harm: a second look at the same place is
    // not earlier, and that strictness also lets the own voice win among equals.
    for (const int voice : {GetVoice(), 0, 1, 2, 3}) {
        // The cast gives null for a rest, so a voice that continues with a rest offers nothing in
        // this round.
        const auto* next = dynamic_cast<CStemChunk*>(FindVoiceNeighbour(*GetStem(), voice, true));
        CNoteChunk* same = FindSameNote(*this, next);
        if (same != nullptr && same->GetVerticalEvent()->GetBarPositionKey() < targetPlace) {
            target = same;
            targetPlace = same->GetVerticalEvent()->GetBarPositionKey();
        }
    }
    // Here the lowest voice number with a match wins; places are not compared and LongestTie does
    // not apply.
    for (int voice = 0; target == nullptr && voice < VoicesOfStaff; ++voice) {
        target = FindSameNote(*this, dynamic_cast<CStemChunk*>(FindVoiceSuccessor(*GetStem(), voice)));
    }
    // If the best match already has an incoming tie the answer is null; no farther note is tried
    // in its stead.
    return target != nullptr && target->GetIncomingTie() == nullptr ? target : nullptr;
}

bool CNoteChunk::CanTie() const
{
    // For example an F sharp, key 66, before a barline and an F without accidental after it: alone
    // that F may be 65, yet they can be tied, because the sharp carries over. Within one measure
    // the two keys must agree.
    const CNoteChunk* target = GetOutgoingTie() == nullptr ? FindTieTarget() : nullptr;
    if (target == nullptr)
        return false;
    // Over a barline the tie keeps the accidental in force, unless another one is written there.
    const bool takesPitch = target->GetAccidental() == NoAccidental && target->GetMeasure() != GetMeasure();
    return takesPitch || target->GetMidiKey() == GetMidiKey();
}

/// Of the last chord in each voice, the latest that has this note; the note's own voice wins among equals.
CNoteChunk* CNoteChunk::FindTieSource() const
{
    if (GetMeasure() == nullptr)
        return nullptr;
    CNoteChunk* source = nullptr;
    // The mirror of the limit in FindTieTarget: one unit before the earliest place allowed, so
    // that exactly two bars back still passes the strict comparison.
    int64_t sourcePlace = GetVerticalEvent()->GetBarPositionKey() - LongestTie - 1;
    for (const int voice : {GetVoice(), 0, 1, 2, 3}) {
        const auto* last = dynamic_cast<CStemChunk*>(FindVoiceNeighbour(*GetStem(), voice, false));
        CNoteChunk* same = FindSameNote(*this, last);
        if (same != nullptr && same->GetVerticalEvent()->GetBarPositionKey() > sourcePlace) {
            source = same;
            sourcePlace = same->GetVerticalEvent()->GetBarPositionKey();
        }
    }
    return source != nullptr && source->GetOutgoingTie() == nullptr ? source : nullptr;
}

CNoteChunk* CNoteChunk::FindGlissTarget() const
{
    // Only the note's own voice counts, and a rest there ends the search. Notes are paired by
    // their index in the chord, whatever their pitch: index 1 leads to index 1.
    const auto* next = dynamic_cast<CStemChunk*>(FindVoiceNeighbour(*GetStem(), GetVoice(), true));
    return next == nullptr ? nullptr : next->GetNote(GetStem()->IndexOfNote(*this));
}

// Records

void CNoteChunk::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    SetLink(OwnerLink, stream.Read<int32_t>());
    position = LimitNotePosition(stream.Read<int32_t>());
    accidental = stream.Read<uint8_t>();
    storedStep = stream.Read<int8_t>();
    storedAlteration = stream.Read<int8_t>();
    // Older records lack this byte. Reading it regardless would shift all the fields after it.
    if (version >= 579)
        storedKey = stream.Read<uint8_t>();
    // The result is dropped, but the call must stay, as it moves the stream on to the velocity.
    stream.ReadIntArray(); // its ties and glissandi, which name their notes themselves
    velocity = stream.Read<uint8_t>();
    headKind = std::min(stream.Read<uint8_t>(), LastHeadKind);
    recogRect.Read(stream);
}

void CNoteChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    const auto writeId = [&](const CScoreObject* object) {
        stream.Write<int32_t>(object == nullptr ? 0 : object->GetId());
    };
    // Found once and handed on to GetMidiKeyWith below, which spares a second search through the
    // measure for most notes.
    const int alteration = ComputeAlteration();
    writeId(GetStem());
    stream.Write<int32_t>(position);
    stream.Write<uint8_t>(accidental);
    stream.Write<int8_t>(static_cast<int8_t>(ComputeDiatonicStep()));
    stream.Write<int8_t>(static_cast<int8_t>(alteration));
    stream.Write<uint8_t>(static_cast<uint8_t>(GetMidiKeyWith(alteration)));
    // The number of ids that follow. It must change along with the writeId calls, or ReadIntArray
    // will stop at the wrong place.
    stream.Write<uint16_t>(4);
    writeId(GetIncomingTie());
    writeId(GetOutgoingTie());
    writeId(incomingGlissando);
    writeId(outgoingGlissando);
    stream.Write<uint8_t>(velocity);
    stream.Write<uint8_t>(headKind);
    recogRect.Write(stream);
}

} // namespace vx
