// How a staff is stored, loaded and marked for a copy.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/MidiInstrumentList.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

/// Which of its two mixer values an instrument has set.
enum : uint8_t
{
    // Bits of one byte, so they can be combined: 3 means that both values follow, 2 only the pan.
    HasVolume = 1,
    HasPan = 2
};

// Takes the fields in the order of Write. Other objects are kept as ids for now; ResolveLinks
// turns those of the spanners into objects once they can be looked up.
void CStaff::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    SetLink(OwnerLink, stream.Read<int32_t>());
    // The value is dropped, but it must be read to bring the stream to the name.
    stream.Read<int32_t>(); // its index: the part has the staves in their order
    name = stream.ReadString();
    shortName = stream.ReadString();
    bracketing = stream.Read<int32_t>();
    // Only negative numbers are caught here. Whether the index lies within the instrument table is
    // checked in Recalculate.
    instrumentIndex = std::max(stream.Read<int32_t>(), 0);
    kind = static_cast<Kind>(std::min<uint8_t>(stream.Read<uint8_t>(), OssiaBelow));
    if (version >= 521) {
        for (int voice = 0; voice < VoiceCount; ++voice)
            ReadVoice(stream, voice);
    }
    // Files from 576 on have a drum set for each staff. For earlier ones the staff gets a copy of
    // the one that CScore::ReadScoreBody left in the context.
    if (version >= 576)
        drumSetMap.Read(stream);
    else if (stream.context != nullptr)
        drumSetMap = stream.context->drumSetMap;
    stream.ReadIntArray(); // its measures: the bars have them in the order of the staves
    SetLinks(SpannerIds, stream.ReadIntArray());
}

void CStaff::ReadVoice(CEnfInStream& stream, int voice)
{
    const uint16_t version = stream.GetVersion();
    const auto read = std::make_shared<CMidiInstrument>();
    CMidiInstrument& instrument = *read;
    instrument.SetPortIndex(stream.Read<int32_t>());
    instrument.SetChannel(stream.Read<uint8_t>());
    instrument.SetStateFlag(stream.Read<bool>());
    instrument.SetTranspose(stream.Read<int32_t>());
    instrument.SetProgramValue(stream.Read<uint8_t>());
    if (version >= 527) {
        // Versions 527 to 529 have both values without saying so; from 530 on a byte tells which
        // of them follow. Reading one that isn't there would shift everything behind it.
        const uint8_t present = version < 530 ? HasVolume | HasPan : stream.Read<uint8_t>();
        if ((present & HasVolume) != 0)
            instrument.SetVolume(stream.Read<uint8_t>());
        if ((present & HasPan) != 0)
            instrument.SetPan(stream.Read<uint8_t>());
        instrument.SetMute(stream.Read<bool>());
        // Only noted here and switched on in Recalculate, after the instruments have joined the
        // document's list. If several voices have it set, the last one counts.
        if (stream.Read<bool>())
            soloVoice = voice;
    }
    SetVoiceInstrument(voice, read);
}

void CStaff::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(SpannerIds)) {
        // Taking a spanner moves its ownership to this staff. An id that yields none is passed
        // over.
        if (auto spanner = loaded.Take<CLongChunkData>(id, *this))
            AddLongChunkData(std::move(spanner));
    }
}

// Completes what loading had to leave open, as the instrument table and the document's instrument
// list are reached through the part and its score.
void CStaff::Recalculate()
{
    // With a table of 10 instruments an index of 12 becomes 0, the first one.
    if (instrumentIndex >= GetInstrumentTable().GetCount())
        instrumentIndex = 0;
    CMidiInstrumentList& list = GetPart().GetScore()->GetDocument().GetInstrumentList();
    // Voices may have no instrument of their own, as in files before 521, where ReadBody reads
    // none.
    for (const auto& instrument : voiceInstruments) {
        if (instrument != nullptr)
            list.Add(instrument);
    }
    ChainSignatures();
    // On percussion staves the first voice's mute speaks for the whole staff, and it is passed on
    // to the instrument that GetVoiceInstrument returns.
    if (IsPercussion() && voiceInstruments[0] != nullptr)
        GetVoiceInstrument(0).SetOwnMute(voiceInstruments[0]->GetMute());
    if (soloVoice != CMidiInstrument::NoVoice)
        GetVoiceInstrument(soloVoice).SetSolo(true);
    // Forgotten once applied, so that a later recalculation doesn't switch solo on again after the
    // user has turned it off.
    soloVoice = CMidiInstrument::NoVoice;
}

// Stores the staff's record and then the records of its spanners. With markedOnly, unmarked
// spanners are left out, but the ids of all measures are still listed.
void CStaff::Write(CEnfOutStream& stream, bool markedOnly) const
{
    // Chosen once beforehand, so that the count, the ids in the record and the records behind it
    // agree.
    std::vector<const CLongChunkData*> written;
    for (const auto& spanner : spanners) {
        if (!markedOnly || spanner->IsMarked())
            written.push_back(spanner.get());
    }

    stream.BeginRecord(tag, GetId());
    stream.Write<int32_t>(GetPart().GetId());
    stream.Write<int32_t>(index);
    stream.WriteString(name);
    stream.WriteString(shortName);
    stream.Write<int32_t>(bracketing);
    stream.Write<int32_t>(instrumentIndex);
    stream.Write<uint8_t>(kind);
    for (int voice = 0; voice < VoiceCount; ++voice)
        WriteVoice(stream, voice);
    drumSetMap.Write(stream);
    stream.WriteCount(measures.size());
    for (const CMeasure* measure : measures)
        stream.Write<int32_t>(measure->GetId());
    stream.WriteCount(written.size());
    for (const CLongChunkData* spanner : written)
        stream.Write<int32_t>(spanner->GetId());
    // The record is closed before the spanners begin: they are records of their own and not nested
    // in this one.
    stream.EndRecord();

    for (const CLongChunkData* spanner : written)
        spanner->Write(stream);
}

void CStaff::WriteVoice(CEnfOutStream& stream, int voice) const
{
    // Stands in for a voice without an instrument, since ReadBody expects the fields of every
    // voice.
    static const CMidiInstrument untouched;
    const CMidiInstrument& instrument = voiceInstruments[voice] == nullptr ? untouched : *voiceInstruments[voice];
    const auto [port, channel] = instrument.GetStoredChannel();
    stream.Write<int32_t>(port);
    stream.Write<uint8_t>(channel);
    stream.Write<bool>(instrument.HasFixedAssignment());
    // A voice without its own transposition stores a special value, which keeps it apart from one
    // that is set to 0.
    stream.Write<int32_t>(instrument.HasTranspose() ? instrument.GetTranspose() : CMidiInstrument::StaffTransposition);
    stream.Write<uint8_t>(instrument.GetProgramValue());
    // The flags must match the two conditions below: with only the volume set, 1 is written and a
    // single byte follows.
    stream.Write<uint8_t>((instrument.IsVolumeSet() ? HasVolume : 0) | (instrument.IsPanSet() ? HasPan : 0));
    if (instrument.IsVolumeSet())
        stream.Write<uint8_t>(static_cast<uint8_t>(instrument.GetVolume()));
    if (instrument.IsPanSet())
        stream.Write<uint8_t>(static_cast<uint8_t>(instrument.GetPan()));
    // Its own switch: as long as somebody plays solo all others are silent, but that is not their setting. Those of all
    // percussion staves are the drums' own.
    CMidiInstrumentList& list = GetPart().GetScore()->GetDocument().GetInstrumentList();
    const CMidiInstrument& heard = IsPercussion() ? *list.GetDrumInstrument() : instrument;
    stream.Write<bool>(heard.GetMute());
    stream.Write<bool>(heard.IsSolo());
}

void CStaff::SetMarked(bool on)
{
    marked = on;
    for (CMeasure* measure : measures)
        measure->SetMarked(on);
    for (const auto& spanner : spanners)
        spanner->SetMarked(on);
}

bool CStaff::UpdateMarked()
{
    marked = false;
    // The operator |= doesn't stop at the first marked one, and it must not: each measure and
    // spanner has to bring its own mark up to date.
    for (CMeasure* measure : measures)
        marked |= measure->UpdateMarked();
    for (const auto& spanner : spanners)
        marked |= spanner->UpdateMarked();
    return marked;
}

// Spanners go in before the staff that owns them. Measures are not added here.
void CStaff::CollectInto(ScoreObjectList& list)
{
    for (const auto& spanner : spanners)
        spanner->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
