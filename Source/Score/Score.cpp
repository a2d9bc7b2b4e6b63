/*
 * Keeps the parts of a score and what hangs on them: their indices, the collected pages, the drum
 * part and the MIDI side, which hears of changes through IScoreMidiLink. Parts come in through
 * AddPart and leave through RemovePartAt, and both end up in RenumberParts. The setters for tempo
 * and drum track store first and tell afterwards, so a listener that asks the score sees the new
 * values.
 */
#include "Score/Score.h"

#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

CScore::CScore(CScoreDocument& document) : CScoreObject(tags::Score, 0), document(document)
{
    instrumentTable.InitBuiltIn();
    const int32_t arrangement = ProgramSettings().GetPageInt(app_setting::PageArrangement);
    // A stored number outside 0 to 3 is passed over, and the view stays vertical.
    if (arrangement >= HorizontalView && arrangement <= LongView)
        viewMode = ViewMode(arrangement);
}

CScore::~CScore() = default;

// Parts

CPart* CScore::FindPartById(int32_t partId) const
{
    for (const auto& part : parts) {
        if (part->GetId() == partId)
            return part.get();
    }
    return nullptr;
}

int CScore::IndexOfPart(const CPart& part) const { return part.GetScore() == this ? part.GetIndex() : -1; }

CPart* CScore::FirstMarkedPart() const
{
    const auto found = std::find_if(parts.begin(), parts.end(), [](const auto& part) { return part->IsMarked(); });
    return found == parts.end() ? nullptr : found->get();
}

// UpdateMarked has to run on each part, not just until one is marked; count_if visits them all.
int CScore::CountUpdatedMarkedParts()
{
    return static_cast<int>(
        std::count_if(parts.begin(), parts.end(), [](const auto& part) { return part->UpdateMarked(); }));
}

CPart& CScore::InsertPartAt(size_t position, const NewPartIds& ids)
{
    auto part = std::make_unique<CPart>(ids.part);
    {
        // Covers only the filling of the part. The block closes before AddPart, so that PartAdded
        // is told for the finished part.
        const IScoreMidiLink::Silence silence;
        part->InitWithIds(*this, ids);
    }
    return AddPart(std::move(part), position);
}

CPart& CScore::AddPart(std::unique_ptr<CPart> part, size_t position)
{
    // The default position, SIZE_MAX, is cut down to the end of the list.
    CPart& placed = **parts.insert(parts.begin() + std::min(position, parts.size()), std::move(part));
    placed.AttachToScore(this);
    RenumberParts();
    IScoreMidiLink::Tell(&IScoreMidiLink::PartAdded, placed);
    return placed;
}

void CScore::RemovePartAt(size_t position)
{
    CPart& part = *parts[position];
    // Told while the part still exists and has its old index; the erase below destroys it.
    IScoreMidiLink::Tell(&IScoreMidiLink::PartRemoving, part);
    // This pointer doesn't own the part and would dangle after the erase.
    if (drumPart == &part)
        drumPart = nullptr;
    parts.erase(parts.begin() + position);
    RenumberParts();
}

void CScore::RenumberParts()
{
    for (size_t i = 0; i < parts.size(); ++i)
        parts[i]->SetIndex(static_cast<int>(i));
    CollectPages();
}

// Copies

std::unique_ptr<CScore> CScore::CloneForDocument(const CScore& source, CScoreDocument& document, const CPart* onlyPart)
{
    auto copy = std::make_unique<CScore>(document);
    copy->CopySettingsFrom(source);
    copy->title = source.title;
    copy->composer = source.composer;
    copy->defaultTempo = source.defaultTempo;
    copy->laidOutByRecognition = source.laidOutByRecognition;
    copy->drumTrackPlan = source.drumTrackPlan;
    for (const auto& part : source.parts) {
        if (onlyPart != nullptr && onlyPart != part.get())
            continue;
        CPart& added = copy->AddPart(part->Clone(*copy));
        // The copy must point to its own clone, not to the source's part. When onlyPart leaves the
        // drum part out, the pointer stays null although the plan was copied.
        if (source.drumPart == part.get())
            copy->drumPart = &added;
    }
    return copy;
}

void CScore::CopySettingsFrom(const CScore& other)
{
    instrumentTable = other.instrumentTable;
    textStyles = other.textStyles;
}

// Settings

int32_t CScore::GetDefaultQuarterTempo() const
{
    const int32_t beat = DurationLength(defaultTempo.beatUnit, defaultTempo.dots);
    // Half notes at 60 give 60 * 2 = 120 quarters. The product is formed in 64 bits to avoid
    // overflow, and the division drops fractions: dotted eighths at 90 give 67, not 67.5.
    return static_cast<int32_t>(int64_t{defaultTempo.beatsPerMinute} * beat / QuarterNote);
}

void CScore::SetDefaultTempo(const DefaultTempo& tempo)
{
    defaultTempo = tempo;
    IScoreMidiLink::Tell(&IScoreMidiLink::TempoChanged, *this);
}

void CScore::SetDrumTrack(const DrumTrackPlan& plan, CPart* part)
{
    drumTrackPlan = plan;
    drumPart = part;
    IScoreMidiLink::Tell(&IScoreMidiLink::DrumTrackChanged, *this);
}

int32_t CScore::GetParam(Param param) const { return param == LaidOutByRecognition && laidOutByRecognition; }

void CScore::SetParam(Param param, int32_t value)
{
    if (param == LaidOutByRecognition)
        laidOutByRecognition = value != 0;
}

void CScore::StepLayoutCounter()
{
    if (++layoutCounter == 0)
        layoutCounter = 1;
}

void CScore::CollectInto(ScoreObjectList& list)
{
    for (const auto& part : parts)
        part->CollectInto(list);
}

} // namespace vx
