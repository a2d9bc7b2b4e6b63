#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/PasteAssociations.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

/// Whether it stands high above the line that opens the part or a movement.
bool IsTitle(const CTextChunk& text)
{
    const SystemLine* line = text.GetPart()->FindSystemLineOfBar(text.GetMeasure()->GetSystem());
    return text.StandsInHeader() && line != nullptr &&
           (line->FirstBar().IsFirstInPart() || BeginsMovement(line->FirstBar()));
}

bool ConcernsAll(const CMeasureChunk& chunk)
{
    switch (chunk.tag) {
    case tags::TempoMark:
    case tags::TempoSymbol:
    case tags::TempoRubato:
    case tags::Rehearsal:
        return true;
    case tags::Text:
        return IsTitle(static_cast<const CTextChunk&>(chunk));
    default:
        return false;
    }
}

/// A large score repeats its tempos above some groups of staves, not quite at the same place.
bool HasSame(const CMeasure& measure, const CMeasureChunk& sign)
{
    return std::any_of(measure.GetChunks().begin(), measure.GetChunks().end(), [&](const auto& own) {
        if (own->tag != sign.tag)
            return false;
        if (const auto* text = dynamic_cast<const CTextChunk*>(&sign))
            return static_cast<const CTextChunk&>(*own).GetTextData().lines == text->GetTextData().lines;
        return std::abs(own->GetPosition() - sign.GetPosition()) < MeasureWidth / 4;
    });
}

/// A text hangs down from its height, and other signs stand on theirs.
int32_t FindDepth(const CMeasureChunk& sign)
{
    constexpr double InLayoutUnits = 100;
    const auto* text = dynamic_cast<const CTextChunk*>(&sign);
    if (text == nullptr)
        return 0;
    const CMeasure& measure = *sign.GetMeasure();
    const CTextDataDrawer drawer(text->GetTextData(), measure.GetScore().textStyles, InLayoutUnits);
    return drawer.GetHeight() * Steps(2) / std::max(measure.GetParam(CMeasure::LineSpacing), 1);
}

/// The other staff may have had lower notes there.
void LiftAboveNotes(CEditTransaction& transaction, CMeasureChunk& sign)
{
    const CMeasure& measure = *sign.GetMeasure();
    const int32_t depth = FindDepth(sign);
    int32_t needed = std::max(sign.GetPitch(), ExtentOfLines(measure).top + GapBetweenSigns + depth);
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            if (!chunk->IsHidden() && std::abs(event->GetPosition() - sign.GetPosition()) < MeasureWidth / 4)
                needed = std::max(needed, ExtentOf(*chunk).top + GapBetweenSigns + depth);
        }
    }
    if (needed != sign.GetPitch())
        sign.SetPitchWithUndo(transaction, needed);
}

void CopyTempoLines(CEditTransaction& transaction, const CStaff& from, CStaff& to)
{
    CPasteAssociationsMap places;
    for (const CMeasure* measure : from.GetMeasures())
        places.AddMeasureAssociation(measure->GetId(), {to.GetMeasure(measure->GetIndex()), 0});
    const auto isIn = [&](const CLongChunkData& line) {
        return std::any_of(to.GetSpanners().begin(), to.GetSpanners().end(), [&](const auto& own) {
            return own->tag == line.tag &&
                   own->GetStartMarker()->GetMeasure()->GetIndex() == line.GetStartMarker()->GetMeasure()->GetIndex();
        });
    };
    for (const auto& line : from.GetSpanners()) {
        if (line->tag == tags::Accelerando && line->IsComplete() && !isIn(*line))
            line->CopyToStaff(transaction, to, places);
    }
}

} // namespace

void CopySharedSigns(CEditTransaction& transaction, const std::vector<const CStaff*>& others, CStaff& staff)
{
    for (const CStaff* other : others) {
        for (const CMeasure* measure : other->GetMeasures()) {
            CMeasure& target = *staff.GetMeasure(measure->GetIndex());
            for (const auto& sign : measure->GetChunks()) {
                if (ConcernsAll(*sign) && !HasSame(target, *sign))
                    LiftAboveNotes(transaction, *InsertCopyOfChunk(transaction, target, *sign, sign->GetPosition()));
            }
        }
        CopyTempoLines(transaction, *other, staff);
    }
}

void GiveRoomOfOwn(CEditTransaction& transaction, const CStaff& staff)
{
    constexpr int LeastRoom = 6; // staff spaces
    for (CMeasure* measure : staff.GetMeasures()) {
        const int32_t least = LeastRoom * measure->GetParam(CMeasure::LineSpacing);
        for (const CMeasure::Param side : {CMeasure::SpaceAbove, CMeasure::SpaceBelow}) {
            if (measure->GetParam(side) < least)
                measure->SetParamWithUndo(transaction, side, least);
        }
    }
}

void NameInstruments(CEditTransaction& transaction, CPart& part)
{
    constexpr int32_t RoomForNames = 6705, NamesX = 0;
    CScoreDocument& document = part.GetScore()->GetDocument();
    if (document.GetPageInt(setting::PartNames) > setting::NamesOnly)
        document.SetPageInt(setting::PartNames, setting::NamesOnly);
    SystemLine& line = *part.FirstPage()->GetLines().front();
    if (const int32_t lacking = RoomForNames - line.GetLeftIndent(); lacking > 0) {
        line.StretchWithUndo(transaction, -lacking);
        line.SetLeftIndentWithUndo(transaction, RoomForNames);
    }
    line.SetNamesXWithUndo(transaction, NamesX);
}

} // namespace vx
