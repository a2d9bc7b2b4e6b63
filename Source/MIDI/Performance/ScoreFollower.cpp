// A model follows its score in two steps. What the score reports is only noted, since it comes in the middle of an
// edit. CMidi::FlushChanges then matches parts, bars and tracks with those of the score, and derives the noted measures
// anew (PartDeriver). Building a model is the same with everything new.

#include "MIDI/Midi.h"

#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "Score/Chunks/MeasureChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <functional>
#include <unordered_set>

namespace vx {

namespace {

// The cast is unchecked, so the caller has to name the class that the object was paired with:
// CMidi for a score, CMidiPart for a part, CMidiTrack for a staff. Null comes back for a null
// object and for one that has no partner, and the callers below rely on both.
template <class MidiObject>
MidiObject* PartnerOf(const CScoreSyncObject* object)
{
    return object == nullptr ? nullptr : static_cast<MidiObject*>(object->GetPartner());
}

// Marks the measures of all tracks of the part in this bar, not just one staff. Null is accepted,
// so a caller can pass on the result of a lookup that may have found nothing.
void RegisterBar(const CMidiSystem* system)
{
    if (system == nullptr)
        return;
    for (const auto& track : system->GetPart().GetTracks())
        system->GetTrackMeasure(*track)->RegisterChange();
}

// A part without bars is passed over, so a caller may go straight to the first measure of the
// track that is found.
const CMidiTrack* FindDrumTrack(const CMidi& midi)
{
    for (const auto& part : midi.GetParts()) {
        if (part->GetDrumTrack() != nullptr && part->GetSystemCount() > 0)
            return part->GetDrumTrack();
    }
    return nullptr;
}

// Keeps no state of its own, so that one listener can serve all scores: each report finds its
// model through the partner of the reported object, and does nothing when there is none. Reports
// that change the rows of parts, bars or staves stop playback and note a change of structure. The
// others only mark measures for the next flush.
class ScoreListener : public IScoreMidiLink
{
public:
    // A part that was just added has no partner yet, so the model is reached through the score.
    // For the same reason the reports on bars, staves and measures below go through their part.
    void PartAdded(CPart& part) override { StructureChanged(PartnerOf<CMidi>(part.GetScore())); }
    void PartRemoving(CPart& part) override { StructureChanged(part); }
    void BarAdded(CSystem& bar) override { StructureChanged(bar.GetPart()); }
    void BarRemoving(CSystem& bar) override { StructureChanged(bar.GetPart()); }
    void StaffAdded(CStaff& staff) override { StructureChanged(staff.GetPart()); }
    void StaffRemoving(CStaff& staff) override { StructureChanged(staff.GetPart()); }
    void MeasureAdded(CMeasure& measure) override { StructureChanged(measure.GetSystem().GetPart()); }
    void MeasureRemoving(CMeasure& measure) override { StructureChanged(measure.GetSystem().GetPart()); }
    void DrumTrackChanged(CScore& score) override { StructureChanged(PartnerOf<CMidi>(&score)); }

    // Notes that stand on a neighbouring staff, and pedals, tie the measures of a bar together.
    void MeasureChanged(CMeasure& measure) override
    {
        if (const auto* partner = PartnerOf<CMidiMeasure>(&measure))
            RegisterBar(&partner->GetSystem());
    }
    void KeyChanged(CMeasure& measure) override { MeasureChanged(measure); }
    // Adding and removing call for the same work, since either way the bar in which the chunk
    // stands has to be derived again.
    void ChunkAdded(CMeasureChunk& chunk) override { ChunkRemoving(chunk); }
    void ChunkRemoving(CMeasureChunk& chunk) override
    {
        // A chunk that stands in no measure has no bar to mark.
        if (chunk.GetMeasure() != nullptr)
            MeasureChanged(*chunk.GetMeasure());
    }
    void BarChanged(CSystem& bar) override { RegisterBar(PartnerOf<CMidiSystem>(&bar)); }

    void StaffChanged(CStaff& staff) override
    {
        // An ossia has no track, as MatchTracks leaves it out, so a change of its staff ends here.
        if (auto* track = PartnerOf<CMidiTrack>(&staff)) {
            track->RegisterChanges();
            track->GetMidi().GetInstrumentList().MarkAllChanged();
        }
    }

    // "a tempo" and rubato marks follow the default tempo.
    void TempoChanged(CScore& score) override
    {
        if (const auto* midi = PartnerOf<CMidi>(&score)) {
            // Tempo events lie in the first track of each part, so the other tracks need not be
            // derived again.
            for (const auto& part : midi->GetParts())
                part->GetFirstTrack().RegisterChanges();
        }
    }

    // The drum track begins with the pan and the volume of its instrument.
    void InstrumentChanged(CMidiInstrument& instrument) override
    {
        const CMidi* midi = instrument.GetMidi();
        if (const CMidiTrack* drums = midi != nullptr && instrument.IsDrum() ? FindDrumTrack(*midi) : nullptr)
            drums->GetFirstMeasure()->RegisterChange();
        if (instrument.GetEventCount() > 0 && instrument.GetStaff() != nullptr)
            instrument.GetList()->MarkAllChanged(); // those that have shared a channel may no longer sound alike
    }

    // The counterpart of AttachScore, which reads these values back. Without a drum track that has
    // bars, the drum values in the score stay as they are.
    void PrepareSaving(CScore& score) override
    {
        const auto* midi = PartnerOf<CMidi>(&score);
        for (int port = 0; midi != nullptr && port < CMidi::PortCount; ++port) {
            score.midiValues[port] = {static_cast<uint16_t>(midi->GetPortVolumeA(port)),
                                      static_cast<uint16_t>(midi->GetPortVolumeB(port))};
        }
        if (midi != nullptr && FindDrumTrack(*midi) != nullptr) {
            score.drumPan = midi->GetInstrumentList().GetDrumInstrument()->GetPan();
            score.drumVolume = midi->GetInstrumentList().GetDrumInstrument()->GetVolume();
        }
    }

private:
    static void StructureChanged(const CPart& part)
    {
        // A part that is new to the score has no partner yet and is skipped here; the report on
        // the part itself reaches the model through the score.
        if (const auto* partner = PartnerOf<CMidiPart>(&part))
            StructureChanged(&partner->GetMidi());
    }

    // Playback stops at once, since its play order points to bars of the score.
    static void StructureChanged(CMidi* midi)
    {
        if (midi == nullptr)
            return;
        midi->StopForEdit();
        midi->RegisterStructureChange();
    }
};

/// A row of MIDI objects that is to mirror a row of score objects.
struct MirrorRow
{
    // The functions work on the live row: count and at must show at once what insert and remove
    // have done, since Match asks them again after each step.
    std::function<int()> count;
    std::function<CMidiObject&(int index)> at;
    std::function<CMidiObject&(int index, int32_t id)> insert;
    std::function<void(int index)> remove;

    // Example: for the row A B C and the wanted A X B C, X is inserted at 1, and B and C are then
    // found at 2 and 3 and kept. Objects that keep their order thus survive, together with what
    // was derived for them.
    void Match(const std::vector<CScoreObject*>& wanted) const
    {
        const std::unordered_set<const CScoreSyncObject*> isWanted(wanted.begin(), wanted.end());
        const auto removeOthers = [&] {
            // Runs from the back, so that a removal does not shift the places that are still to be
            // visited.
            for (int index = count() - 1; index >= 0; --index) {
                if (isWanted.count(at(index).GetPartner()) == 0)
                    remove(index);
            }
        };
        // Has to come before the insertions. With A B C and the wanted A C, a B that was still
        // there would make the loop insert a new C at 1, and all that follows would be built anew
        // instead of kept.
        removeOthers();
        for (int index = 0; index < static_cast<int>(wanted.size()); ++index) {
            // The test for the end of the row comes first, because there is no object at that
            // index to ask for its partner.
            if (index == count() || at(index).GetPartner() != wanted[index])
                insert(index, wanted[index]->GetId()).SetPartner(wanted[index]);
        }
        removeOthers(); // those whose partners have changed places, and have got new ones above
    }
};

// The pointers are borrowed from the score and keep its order, which is the order that Match gives
// to the model.
template <class Object>
std::vector<CScoreObject*> Listed(const std::vector<std::unique_ptr<Object>>& objects)
{
    std::vector<CScoreObject*> listed;
    for (const auto& object : objects)
        listed.push_back(object.get());
    return listed;
}

// An inserted or removed bar also marks its neighbours, on all tracks. After a removal the index
// already belongs to the bar that followed, so the same range covers both sides of the gap.
void MatchBars(CMidiPart& part, const CSystemManager& manager)
{
    const auto registerAround = [&](int index) {
        // For the first bar this starts at -1, and for the last it runs one past the end. It
        // counts on GetSystem giving null there, which RegisterBar ignores.
        for (int bar = index - 1; bar <= index + 1; ++bar)
            RegisterBar(part.GetSystem(bar));
    };
    MirrorRow{[&] { return part.GetSystemCount(); }, [&](int index) -> CMidiObject& { return *part.GetSystem(index); },
              [&](int index, int32_t id) -> CMidiObject& {
                  CMidiSystem& system = part.CreateSystem(id, index);
                  registerAround(index);
                  return system;
              },
              [&](int index) {
                  part.RemoveSystem(*part.GetSystem(index));
                  registerAround(index);
              }}
        .Match(Listed(manager.GetSystems()));
}

// The special track stands before the tracks of the staves, and the drum track behind them.
void MatchTracks(CMidiPart& part, const CSystemManager& manager)
{
    std::vector<CScoreObject*> staves;
    for (const auto& staff : manager.GetStaves()) {
        if (!staff->IsOssia())
            staves.push_back(staff.get());
    }
    bool changed = false;
    // Index 0 of this row is track 1, because track 0 is the special one. The drum track is taken
    // off the count: it has no staff as partner, so Match would otherwise remove it.
    MirrorRow{[&] { return part.GetTrackCount(true) - (part.GetDrumTrack() != nullptr ? 1 : 0); },
              [&](int index) -> CMidiObject& { return *part.GetTrack(index + 1); },
              [&](int index, int32_t id) -> CMidiObject& {
                  changed = true;
                  return part.InsertTrack(index + 1, id);
              },
              [&](int index) {
                  changed = true;
                  part.RemoveTrack(*part.GetTrack(index + 1));
              }}
        .Match(staves);
    // A single staff that came or went marks all tracks of the part, not only the new one.
    if (changed) {
        for (const auto& track : part.GetTracks())
            track->RegisterChanges();
    }
}

// Pairs measures by the staff of their track and the index of their bar, so bars and tracks must
// have been matched before. Measures are not inserted or removed here, only given their partners.
void MatchMeasures(const CMidiPart& part)
{
    for (const auto& track : part.GetTracks()) {
        // The special track and the drum track mirror no staff, so their measures get no partner.
        if (track->GetStaff() == nullptr)
            continue;
        for (const auto& measure : track->GetMeasures()) {
            CMeasure* wanted = track->GetStaff()->GetMeasure(measure->GetSystem().GetIndex());
            if (measure->GetScoreMeasure() == wanted)
                continue;
            // The staff may have no measure in this bar. The partner is then null and the measure
            // keeps the id it had.
            measure->SetPartner(wanted);
            if (wanted != nullptr)
                measure->SetId(wanted->GetId());
            RegisterBar(&measure->GetSystem());
        }
    }
}

} // namespace

// Throws away all parts and builds the model from the score. Passing null only stops playback and
// cuts the link; the parts stay. The partner has to be set before FlushChanges, since
// FollowStructure reads the score through it.
void CMidi::AttachScore(CScore* score)
{
    if (score == GetScore())
        return;
    StopForEdit();
    SetPartner(score);
    if (score == nullptr)
        return;

    static ScoreListener& listener = *new ScoreListener; // stays for scores that are saved while the program exits
    if (IScoreMidiLink::GetInstalled() != &listener)
        IScoreMidiLink::Install(&listener);

    RemoveAllParts();
    division = DefaultDivision;
    fileFormat = 1;
    // These volumes, and the drum pan and volume below, are what PrepareSaving has stored in the
    // score.
    for (int port = 0; port < PortCount; ++port)
        portVolumes[port] = {score->midiValues[port].first, score->midiValues[port].second};
    if (score->GetDrumTrackPlan().HasEvents()) {
        CMidiInstrument& drums = *GetInstrumentList().GetDrumInstrument();
        // The stored value may exceed what a MIDI data byte can hold, so it is limited on the way
        // in.
        drums.SetPan(std::min<uint32_t>(score->drumPan, MostMidiData));
        drums.SetVolume(std::min<uint32_t>(score->drumVolume, MostMidiData));
    }
    score->UpdateLayout(); // It decides which signs stand at the head of a note.
    // With no parts left, the flush finds nothing to keep and creates every part, bar and track.
    RegisterStructureChange();
    FlushChanges();
    if (GetNativeDevice(VstDevice) != nullptr)
        SetNativeDeviceFlag(true);
}

// Works from the outside in: parts first, then for each part its bars, its tracks and last its
// measures, which are looked up by the other two. Only after the first Match does each part have a
// score part to read from.
void CMidi::FollowStructure()
{
    const CScore& score = *GetScore();
    MirrorRow{[&] { return GetPartCount(); }, [&](int index) -> CMidiObject& { return *parts[index]; },
              [&](int index, int32_t partId) -> CMidiObject& { return CreatePart(index, partId); },
              [&](int index) { RemovePart(*parts[index]); }}
        .Match(Listed(score.GetParts()));

    for (const auto& part : parts) {
        const CSystemManager& manager = part->GetScorePart()->GetSystemManager();
        MatchBars(*part, manager);
        MatchTracks(*part, manager);
        MatchMeasures(*part);
    }
    // What a bar of the drum track plays depends on its number.
    CMidiPart* drumPart = score.GetDrumTrackPlan().HasEvents() ? PartnerOf<CMidiPart>(score.GetDrumPart()) : nullptr;
    if (CMidiTrack* drums = SetDrumTrackPart(drumPart))
        drums->RegisterChanges();
}

// All tracks of a part get the same end, that of the part, so the bars must have their final
// lengths by then.
void CMidi::FinishFollowing()
{
    UpdateTempoEvent();
    for (const auto& part : parts) {
        for (const auto& track : part->GetTracks()) {
            track->SetEndOfTrackAt(part->GetEndTime());
            track->UpdateAutomaticPrograms();
        }
    }
}

} // namespace vx
