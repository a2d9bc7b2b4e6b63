/*
 * Keeps one fret number of a tablature: its string and fret, the key that follows from them, its
 * ties and its form in the stream. The stem owns the note and supplies the height of the bottom
 * line, while the measure supplies the pitch of the open string. Setters clamp but lay nothing
 * out; SetParam also asks the stem to do that.
 */
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

CTabulatureStemChunk* CTabulatureNoteChunk::GetStem() const
{
    // The cast is unchecked, so a note of this class may only ever be given a tablature stem. Null
    // stays null.
    return static_cast<CTabulatureStemChunk*>(CNoteBaseChunk::GetStem());
}

void CTabulatureNoteChunk::SetString(int newString) { string = std::clamp(newString, 0, CMeasure::MostLines - 1); }

void CTabulatureNoteChunk::SetFret(int newFret) { fret = std::clamp(newFret, 0, HighestFret); }

// Neighbouring lines lie two note positions apart, so string 3 is 6 above the bottom line. The
// note must have a stem.
int32_t CTabulatureNoteChunk::GetPosition() const { return GetStem()->GetBottomNotePosition() + 2 * string; }

int CTabulatureNoteChunk::GetMidiKey() const
{
    constexpr int HighestKey = 127;
    const CMeasure* measure = GetMeasure();
    // Without a measure there is no tuning to ask, so the key read from the stream stands in. With
    // an open string of 64, fret 70 would give 134 and is cut to 127.
    return measure != nullptr ? std::min(measure->GetTabStringPitch(string) + fret, HighestKey) : storedKey;
}

static CTabulatureNoteChunk* SameKey(const CTabulatureNoteChunk& note, CNoteBaseChunk* tied)
{
    return tied != nullptr && tied->GetMidiKey() == note.GetMidiKey() ? static_cast<CTabulatureNoteChunk*>(tied)
                                                                      : nullptr;
}

CTabulatureNoteChunk* CTabulatureNoteChunk::GetNextTiedNote() const
{
    return SameKey(*this, CNoteBaseChunk::GetNextTiedNote());
}

CTabulatureNoteChunk* CTabulatureNoteChunk::GetPrevTiedNote() const
{
    return SameKey(*this, CNoteBaseChunk::GetPrevTiedNote());
}

CTabulatureNoteChunk* CTabulatureNoteChunk::FindTieTarget() const
{
    const auto findIn = [&](const CDurationChunk* next) {
        const auto* stem = dynamic_cast<const CTabulatureStemChunk*>(next);
        CTabulatureNoteChunk* note = stem == nullptr ? nullptr : stem->FindNoteOnString(string);
        return note != nullptr && note->fret == fret ? note : nullptr;
    };
    // The neighbour in the same voice goes first; other voices are tried only if it lacks this
    // fret on this string.
    CTabulatureNoteChunk* note = findIn(FindVoiceNeighbour(*GetStem(), GetVoice(), true));
    for (int voice = 0; note == nullptr && voice < VoicesOfStaff; ++voice)
        note = findIn(FindVoiceSuccessor(*GetStem(), voice));
    // One candidate is tested: if it is tied already, the search doesn't go on to another voice.
    // The raw ties count here, even those that GetNextTiedNote hides because the keys differ.
    const bool isFree = note != nullptr && GetOutgoingTie() == nullptr && note->GetIncomingTie() == nullptr;
    return isFree ? note : nullptr;
}

int32_t CTabulatureNoteChunk::GetParam(Param param) const
{
    return param == FretParam ? fret : param == StringParam ? string : CNoteBaseChunk::GetParam(param);
}

void CTabulatureNoteChunk::SetParam(Param param, int32_t value)
{
    if (param == FretParam)
        SetFret(value);
    else if (param == StringParam)
        SetString(value);
    else
        CNoteBaseChunk::SetParam(param, value);
    if (GetStem() != nullptr)
        GetStem()->Relayout();
}

void CTabulatureNoteChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    string = std::min<int>(stream.Read<uint8_t>(), CMeasure::MostLines - 1);
    fret = std::min<int>(stream.Read<uint8_t>(), HighestFret);
    // Older streams have neither byte, so reading them would eat into the next data.
    if (stream.GetVersion() >= 579) {
        velocity = stream.Read<uint8_t>();
        storedKey = stream.Read<uint8_t>();
    }
}

void CTabulatureNoteChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<int32_t>(GetStem()->GetId());
    stream.Write<uint8_t>(static_cast<uint8_t>(string));
    stream.Write<uint8_t>(static_cast<uint8_t>(fret));
    stream.Write<uint8_t>(velocity);
    // The sounding key is stored, so that a reader without a measure still has one.
    stream.Write<uint8_t>(static_cast<uint8_t>(GetMidiKey()));
}

} // namespace vx
