/*
 * Keeps a staff's place among its neighbours, its list of measures, its spanners and the
 * instruments of its voices, and hands clefs, keys and dynamics on from measure to measure.
 * Neighbours and ossias are found through the manager by the staff's index, so they are right only
 * while SetPlace keeps that index up to date. The Chain functions carry what is in force through
 * the whole staff, and their variants with a bar stop as soon as the rest is known to be
 * unchanged. Clefs alone can be held back by autoUpdate, and resuming makes up for it.
 */
#include "Score/Staff.h"

#include "MIDI/MidiInstrumentList.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

constexpr TextId OssiaAboveName = 63065;
constexpr TextId OssiaBelowName = 63066;

CStaff::CStaff(int32_t id) : CScoreObject(tags::Staff, id) {}

CStaff::~CStaff()
{
    // The measures belong to their bars and may live on, so they must not keep a pointer to this
    // staff.
    for (CMeasure* measure : measures) {
        if (measure != nullptr)
            measure->SetStaff(nullptr);
    }
    for (const auto& instrument : voiceInstruments) {
        // An instrument is shared and may have been given to another staff since. Only one that
        // still names this staff as its own is detached and taken out of the document's list.
        if (instrument == nullptr || instrument->GetStaff() != this)
            continue;
        instrument->SetStaffVoice(nullptr, CMidiInstrument::NoVoice);
        instrument->LeaveList();
    }
}

// Where it stands

CPart& CStaff::GetPart() const { return manager->GetPart(); }

// Until the first call the manager is null, so whatever asks it, such as GetPart or GetNextStaff,
// has to wait for this.
void CStaff::SetPlace(CSystemManager& newManager, int newIndex)
{
    manager = &newManager;
    index = newIndex;
}

int CStaff::GetNormalIndex() const { return manager->IndexOfNormalStaff(*this); }

int CStaff::GetNumberOfInstrument() const
{
    if (IsOssia())
        return -1;
    // Counts the staves before this one, so the first gets 0. With instruments 5, 5, 3, 5 the last
    // staff gets 2.
    return static_cast<int>(
        std::count_if(manager->GetStaves().begin(), manager->GetStaves().begin() + index, [&](const auto& staff) {
            return !staff->IsOssia() && staff->instrumentIndex == instrumentIndex;
        }));
}

CStaff* CStaff::GetNextStaff() const { return manager->GetStaff(index + 1); }

CStaff* CStaff::GetPrevStaff() const { return manager->GetStaff(index - 1); }

// Measures

CMeasure* CStaff::GetMeasure(int barIndex) const
{
    return barIndex >= 0 && static_cast<size_t>(barIndex) < measures.size() ? measures[barIndex] : nullptr;
}

int CStaff::IndexOfMeasure(const CMeasure& measure) const
{
    return &measure.GetStaff() == this ? measure.GetIndex() : -1;
}

CMeasure* CStaff::GetNextMeasure(const CMeasure* measure) const
{
    return GetMeasure(measure == nullptr ? 0 : measure->GetIndex() + 1);
}

// Needs a measure, unlike GetNextMeasure, where null stands for the place before the first one.
CMeasure* CStaff::GetPrevMeasure(const CMeasure* measure) const { return GetMeasure(measure->GetIndex() - 1); }

bool CStaff::IsEmpty() const
{
    return std::all_of(measures.begin(), measures.end(),
                       [](const CMeasure* measure) { return measure->IsEmpty() && !measure->RepeatsLast(); });
}

CMeasure* CStaff::GetFirstVisibleMeasure() const
{
    const auto found = std::find_if(measures.begin(), measures.end(), [](CMeasure* m) { return m->IsVisible(); });
    return found == measures.end() ? nullptr : *found;
}

// The slot must exist already, from SetMeasureCount or InsertMeasureSlot, as the index isn't
// checked.
void CStaff::SetMeasure(int barIndex, CMeasure* measure) { measures[barIndex] = measure; }

// The new slot is null until SetMeasure fills it. Chaining the whole staff skips such a slot, but
// chaining from a bar takes it for the end of the staff, so fill it first.
void CStaff::InsertMeasureSlot(int barIndex) { measures.insert(measures.begin() + barIndex, nullptr); }

void CStaff::RemoveMeasureSlot(int barIndex) { measures.erase(measures.begin() + barIndex); }

// Spanners

CLongChunkData* CStaff::FindLongChunkData(int32_t spannerId) const
{
    // From the last one, because new music asks for those that it has just made.
    const auto found = std::find_if(spanners.rbegin(), spanners.rend(),
                                    [&](const auto& spanner) { return spanner->GetId() == spannerId; });
    return found == spanners.rend() ? nullptr : found->get();
}

CLongChunkData& CStaff::AddLongChunkData(std::unique_ptr<CLongChunkData> spanner, size_t listIndex)
{
    // An index past the end appends, as the default SIZE_MAX does. With the index that GetIndexOf
    // gave before a removal, a spanner returns to its old place.
    CLongChunkData& added =
        **spanners.insert(spanners.begin() + std::min(listIndex, spanners.size()), std::move(spanner));
    added.SetStaff(this);
    return added;
}

// Returns the size of the list for a spanner that isn't in it, which RemoveLongChunkData takes as
// not found.
size_t CStaff::GetIndexOf(const CLongChunkData& spanner) const
{
    const auto found =
        std::find_if(spanners.begin(), spanners.end(), [&](const auto& own) { return own.get() == &spanner; });
    return found - spanners.begin();
}

// The caller owns what is returned. The spanner no longer points to this staff then, and null
// means that it wasn't here.
std::unique_ptr<CLongChunkData> CStaff::RemoveLongChunkData(CLongChunkData& spanner)
{
    const size_t listIndex = GetIndexOf(spanner);
    if (listIndex == spanners.size())
        return nullptr;
    std::unique_ptr<CLongChunkData> removed = std::move(spanners[listIndex]);
    spanners.erase(spanners.begin() + listIndex);
    removed->SetStaff(nullptr);
    return removed;
}

void CStaff::TakeSpanners(CStaff& other)
{
    for (std::unique_ptr<CLongChunkData>& spanner : other.spanners)
        AddLongChunkData(std::move(spanner));
    // Moving has left null pointers in the other list, which its searches would follow.
    other.spanners.clear();
}

// Kind

bool CStaff::IsPercussion() const
{
    // The very first measure decides, even if it is hidden. A staff without measures, or without a
    // clef at its start, is neither percussion nor tablature.
    const CClefChunk* clef = measures.empty() ? nullptr : measures.front()->GetStartClef();
    return clef != nullptr && clef->GetKind() == CClefChunk::Percussion;
}

bool CStaff::IsTablature() const
{
    const CClefChunk* clef = measures.empty() ? nullptr : measures.front()->GetStartClef();
    return clef != nullptr && clef->GetKind() == CClefChunk::Tablature;
}

// Stops at the first staff of another kind, so neighbours don't claim each other's ossias. In the
// order Normal, OssiaBelow, OssiaAbove, Normal, the first staff has one below and the last has one
// above.
int CStaff::CountOssiasBelow() const
{
    if (IsOssia())
        return -1;
    int count = 0;
    for (const CStaff* staff = GetNextStaff(); staff != nullptr && staff->kind == OssiaBelow;
         staff = staff->GetNextStaff())
        ++count;
    return count;
}

int CStaff::CountOssiasAbove() const
{
    if (IsOssia())
        return -1;
    int count = 0;
    for (const CStaff* staff = GetPrevStaff(); staff != nullptr && staff->kind == OssiaAbove;
         staff = staff->GetPrevStaff())
        ++count;
    return count;
}

CStaff* CStaff::GetOssiaBelow(int number) const
{
    // For an ossia the count is -1, so no number passes and the result is null.
    return number >= 0 && number < CountOssiasBelow() ? manager->GetStaff(index + 1 + number) : nullptr;
}

CStaff* CStaff::GetOssiaAbove(int number) const
{
    const int count = CountOssiasAbove();
    // Counts from the top: for a staff at index 5 with two ossias above, number 0 is the staff at
    // index 3 and number 1 that at index 4.
    return number >= 0 && number < count ? manager->GetStaff(index - count + number) : nullptr;
}

std::vector<CStaff*> CStaff::CollectWithOssias() const
{
    std::vector<CStaff*> staves;
    // The maximum turns the -1 of an ossia into 0, which leaves just the staff itself.
    for (int i = index - std::max(CountOssiasAbove(), 0); i <= index + std::max(CountOssiasBelow(), 0); ++i)
        staves.push_back(manager->GetStaff(i));
    return staves;
}

// Names and instruments

CString CStaff::GetName() const
{
    if (!IsOssia())
        return name.IsEmpty() ? GetInstrumentEntry().name : name;
    CString text;
    text.LoadById(kind == OssiaAbove ? OssiaAboveName : OssiaBelowName);
    return text;
}

CString CStaff::GetShortName() const
{
    if (IsOssia())
        return CString();
    return shortName.IsEmpty() ? GetInstrumentEntry().abbreviation : shortName;
}

const InstrumentTable& CStaff::GetInstrumentTable() const { return GetPart().GetScore()->instrumentTable; }

const InstrumentEntry& CStaff::GetInstrumentEntry() const { return GetInstrumentTable().GetEntry(instrumentIndex); }

void CStaff::SetInstrumentIndex(int32_t newIndex)
{
    if (newIndex >= 0 && newIndex < GetInstrumentTable().GetCount())
        instrumentIndex = newIndex;
}

// The voice must be from 0 to VoiceCount - 1, since it indexes the array unchecked. On a
// percussion staff the voice's own instrument is neither made nor changed, so it is there again if
// the clef changes back.
CMidiInstrument& CStaff::GetVoiceInstrument(int voice)
{
    CMidiInstrumentList& list = GetPart().GetScore()->GetDocument().GetInstrumentList();
    if (IsPercussion())
        return *list.GetDrumInstrument();
    if (voiceInstruments[voice] == nullptr)
        SetVoiceInstrument(voice, list.NewInstrument());
    return *voiceInstruments[voice];
}

void CStaff::SetVoiceInstrument(int voice, std::shared_ptr<CMidiInstrument> instrument)
{
    voiceInstruments[voice] = std::move(instrument);
    // The instrument must not be null. It learns its staff and voice here, and the destructor
    // later checks that link before it detaches the instrument.
    voiceInstruments[voice]->SetStaffVoice(this, voice);
}

int CStaff::GetVoiceProgram(int voice) { return GetVoiceInstrument(voice).GetProgram(); }

void CStaff::SetVoiceProgram(int voice, uint8_t program) { GetVoiceInstrument(voice).SetProgramValue(program); }

// What holds from one measure to the next

void CStaff::ChainClefs()
{
    if (!autoUpdate)
        return;
    CClefChunk* clef = nullptr;
    for (CMeasure* measure : measures) {
        // Each measure gets the clef in force before it and returns the one with which it ends, so
        // the order of the bars matters.
        if (measure != nullptr)
            clef = measure->RecomputeClefs(clef);
    }
}

void CStaff::ResumeUpdates()
{
    autoUpdate = true;
    // Goes through the whole staff, because nothing records which measures changed in the
    // meantime.
    ChainClefs();
}

void CStaff::ResumeUpdates(int from, int to)
{
    autoUpdate = true;
    // The lower bar comes first, because the pass from the higher one starts with the clef at the
    // end of the bar before it. The second pass is needed since the first may stop early: for a
    // clef moved from bar 2 to bar 6, it can end at bar 3 and never reach 6.
    ChainClefsFrom(std::min(from, to));
    ChainClefsFrom(std::max(from, to));
}

void CStaff::ChainKeySignatures()
{
    // Measures that don't begin a key share the very object of the one that does.
    // ChainKeySignaturesFrom relies on this when it compares pointers. Measures before the first
    // key are left as they are.
    std::shared_ptr<CKeySignatureChunk> inForce;
    for (CMeasure* measure : measures) {
        if (measure == nullptr)
            continue;
        if (measure->BeginsKeySignature()) {
            CKeySignatureChunk::Chain(inForce.get(), measure->GetKeySignature().get());
            inForce = measure->GetKeySignature();
        }
        else if (inForce != nullptr) {
            measure->SetKeySignature(inForce);
        }
    }
    // Closes the chain: no key follows the last one.
    CKeySignatureChunk::Chain(inForce.get(), nullptr);
}

void CStaff::ChainDynamics()
{
    CDynaSymbolChunk* mark = nullptr;
    for (CMeasure* measure : measures) {
        if (measure == nullptr)
            continue;
        // The start is set before the end is asked for, so that a mark from earlier measures can
        // pass through.
        measure->SetStartDynamic(mark);
        mark = measure->GetEndDynamic();
    }
}

void CStaff::ChainSignatures()
{
    ChainDynamics();
    ChainKeySignatures();
    ChainClefs();
}

// A measure behind the bar that has what it is handed already has passed it on, too.

void CStaff::ChainClefsFrom(int bar)
{
    if (!autoUpdate)
        return;
    const CMeasure* before = GetMeasure(bar - 1);
    CClefChunk* clef = before == nullptr ? nullptr : before->GetEndClef();
    for (int i = bar; CMeasure* measure = GetMeasure(i); ++i) {
        // Has to be read before RecomputeClefs, which may replace it.
        const CClefChunk* passedOn = measure->GetEndClef();
        clef = measure->RecomputeClefs(clef);
        // The bar itself never ends the pass, since it may be new and what follows may not have
        // had its clef yet. From the next measure on, an unchanged end clef means that the
        // measures behind it get what they had.
        if (i > bar && clef == passedOn)
            return;
    }
}

void CStaff::ChainKeySignaturesFrom(int bar)
{
    const CMeasure* before = GetMeasure(bar - 1);
    std::shared_ptr<CKeySignatureChunk> inForce = before == nullptr ? nullptr : before->GetKeySignature();
    for (int i = bar; CMeasure* measure = GetMeasure(i); ++i) {
        if (measure->BeginsKeySignature()) {
            CKeySignatureChunk::Chain(inForce.get(), measure->GetKeySignature().get());
            // A later measure with a key of its own only needs its link to the key before it
            // renewed. Those behind it depend on that key and stay as they are.
            if (i > bar)
                return;
            // Only the bar itself gets here, and its key now goes on to the measures behind it.
            inForce = measure->GetKeySignature();
        }
        else if (i > bar && measure->GetKeySignature() == inForce) {
            return;
        }
        else if (inForce != nullptr) {
            measure->SetKeySignature(inForce);
        }
    }
    // Reached only when no measure ended the pass, so the key in force is the last of the staff.
    CKeySignatureChunk::Chain(inForce.get(), nullptr);
}

void CStaff::ChainDynamicsFrom(int bar)
{
    const CMeasure* before = GetMeasure(bar - 1);
    CDynaSymbolChunk* mark = before == nullptr ? nullptr : before->GetEndDynamic();
    for (int i = bar; CMeasure* measure = GetMeasure(i); ++i) {
        // The test comes before the change: a measure that already starts with this mark also ends
        // as before, so nothing behind it can differ.
        if (i > bar && measure->GetStartDynamic() == mark)
            return;
        measure->SetStartDynamic(mark);
        mark = measure->GetEndDynamic();
    }
}

void CStaff::ChainSignaturesFrom(int bar)
{
    ChainDynamicsFrom(bar);
    ChainKeySignaturesFrom(bar);
    ChainClefsFrom(bar);
}

} // namespace vx
