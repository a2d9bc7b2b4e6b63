#include "UI/ScoreView/Editing/SpannerTool.h"

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Score/Chunks/ChunkListManager.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/NoteValueCodes.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/TupletVoices.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/Editing/SignEdits.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vx {

using namespace commands;

namespace {

constexpr TextId OfferOfTuplets = 25100;
constexpr TextId WordForDuplets = 25115; ///< The words for larger groups follow it.
constexpr TextId TitleOfOffer = 25130;
constexpr TextId StopOffering = 25131;
constexpr int LargestNamedTuplet = 15;

// How many steps lie between a symbol and the notes under it
constexpr int32_t UsualGap = 3;
constexpr int32_t WideGap = 5;

ScoreObjectList ObjectsOf(const ScoreSelection& selection)
{
    return {selection.chunks.begin(), selection.chunks.end()};
}

/// What the current staff has over or under the band.
std::vector<CChunk*> CollectChunksAlong(const CRect& band, const ScoreContext& context)
{
    const int32_t halfHead = context.GetCurrentStaffLine()->GetStaffSpace() * 2 / 3;
    const auto first = context.FindPlaceAt(band.left - halfHead, true);
    const auto last = context.FindPlaceAt(band.right + halfHead, true);
    std::vector<CChunk*> found;
    for (const CMeasure* measure = first && last ? first->measure : nullptr; measure != nullptr;
         measure = measure == last->measure ? nullptr : measure->GetNextSystemMeasure()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const bool isBefore = measure == first->measure && event->GetPosition() < first->position;
            const bool isBehind = measure == last->measure && event->GetPosition() > last->position;
            for (CDurationChunk* chunk : event->CollectVoices()) {
                if (!isBefore && !isBehind && !chunk->IsHidden())
                    found.push_back(chunk);
            }
        }
    }
    return found;
}

/// The chords and rests that the rubber band has taken on the current staff, in their order. One that was drawn beside
/// them, where the symbol is to stand, takes those that it runs along.
class CoveredNotes
{
public:
    CoveredNotes(const ScoreSelection& selection, const ScoreContext& context)
        : below(selection.rect && selection.rect->IsUpward()), hidden(context.IsHiddenMode())
    {
        const StaffLine& staffLine = *context.GetCurrentStaffLine();
        ScoreSelection taken = selection;
        if (list.CollectChunks(ObjectsOf(taken)) == 0 && selection.rect) {
            const CRect band = selection.rect->GetLayoutRect();
            taken.chunks = CollectChunksAlong(band, context);
            list.CollectChunks(ObjectsOf(taken));
            below = band.Center().y > staffLine.GetRect().Center().y;
        }
        list.KeepStaff(staffLine.GetStaff());
        list.Sort();
        voice = FindCommonVoice();
    }

    size_t GetCount() const { return list.GetChunks().size(); }
    bool IsInOneMeasure() const { return list.GetFirst().GetMeasure() == list.GetLast().GetMeasure(); }
    CMeasure& GetFirstMeasure() const { return *list.GetFirst().GetMeasure(); }

    // Clear of the notes, of the slurs over or under them, and of the staff
    int32_t HeightAbove(int32_t gap) const
    {
        return std::max(
            {list.GetHighestTop() + gap * HeightOfStep, FindSlurs().top + UsualGap * HeightOfStep, HeightAt(14)});
    }
    int32_t HeightBelow(int32_t gap) const
    {
        return std::min(
            {list.GetLowestBottom() - gap * HeightOfStep, FindSlurs().bottom - UsualGap * HeightOfStep, HeightAt(-6)});
    }
    int32_t HeightOnWantedSide(int32_t gap) const { return below ? HeightBelow(gap) : HeightAbove(gap); }
    int32_t HeightOverTrills() const ///< That of the notes when they have none.
    {
        constexpr int32_t HeightOfLetters = 3 * HeightOfStep;
        int32_t height = list.GetHighestTop();
        for (const CDurationChunk* chunk : list.GetChunks()) {
            for (const CLongChunkData* trill : chunk->GetSpanners(tags::Trill))
                height = std::max(height, trill->GetBasePitch() + HeightOfLetters + 2 * HeightOfStep);
        }
        return height;
    }

    /// With its markers right beside the first and the last of them.
    template <class Spanner = CLongChunkData>
    Spanner& CreateSpanner(CEditTransaction& transaction, RecordTag tag, int32_t kind) const
    {
        const CDurationChunk& first = list.GetFirst();
        const CDurationChunk& last = list.GetLast();
        CLongChunkData& spanner =
            *CLongChunkData::CreateWithUndo(transaction, tag, kind, {first.GetMeasure(), first.GetPosition() - 1},
                                            {last.GetMeasure(), last.GetPosition() + 1});
        if (hidden)
            spanner.HideWithUndo(transaction, true);
        return static_cast<Spanner&>(spanner);
    }

    int voice;  ///< CLongChunkData::AllVoices when they are in several.
    bool below; ///< The symbol goes to the side on which the band began.
    bool hidden;

private:
    int FindCommonVoice() const
    {
        const std::vector<CDurationChunk*>& chunks = list.GetChunks();
        const auto isOther = [&](const CDurationChunk* chunk) {
            return chunk->GetVoice() != chunks.front()->GetVoice();
        };
        return chunks.empty() || std::any_of(chunks.begin(), chunks.end(), isOther) ? CLongChunkData::AllVoices
                                                                                    : chunks.front()->GetVoice();
    }

    Extent FindSlurs() const
    {
        const CMeasure* last = list.GetLast().GetMeasure();
        Extent slurs = ExtentOfLines(*last);
        for (const CMeasure* measure = list.GetFirst().GetMeasure(); measure != nullptr;
             measure = measure == last ? nullptr : measure->GetNextSystemMeasure()) {
            const int32_t from = measure == list.GetFirst().GetMeasure() ? list.GetFirst().GetPosition() : 0;
            const int32_t to = measure == last ? list.GetLast().GetPosition() : MeasureWidth;
            ForEachPointOfSlurs(*measure, [&](int32_t x, int32_t height) {
                const int32_t position = measure->PositionOfX(x);
                if (position >= from && position <= to && (height & HeightFlags) == HeightFromOwnStaff)
                    slurs.Unite({height, height});
            });
        }
        return slurs;
    }

    CDurationChunkListManager list;
};

/// The rhythm of a tablature stands beyond its lines: above them for the first voice, below for the second.
int32_t HeightOfTablatureTuplet(const CMeasure& measure, int voice)
{
    const int32_t steps = voice != 0 ? -7 : 2 * measure.GetLineCount() + 5;
    return CompleteHeight((measure.GetTopLinePosition() + steps) * HeightOfStep);
}

/// Of tuplets that share notes, the longer ones stand further out.
void SeparateBrackets(CEditTransaction& transaction, CTupletChunkData& added)
{
    constexpr int32_t RoomForNumber = 5 * HeightOfStep;
    std::vector<CTupletChunkData*> tuplets = {&added};
    for (const CDurationChunk* chunk : added.GetCovered()) {
        for (CLongChunkData* spanner : chunk->GetSpanners(tags::Tuplet)) {
            auto* tuplet = static_cast<CTupletChunkData*>(spanner);
            if (tuplet->IsBelow() == added.IsBelow() &&
                std::find(tuplets.begin(), tuplets.end(), tuplet) == tuplets.end())
                tuplets.push_back(tuplet);
        }
    }
    std::sort(tuplets.begin(), tuplets.end(), [](const CTupletChunkData* a, const CTupletChunkData* b) {
        return a->GetCovered().size() < b->GetCovered().size();
    });
    for (size_t i = 1; i < tuplets.size(); ++i) {
        const int32_t inner = tuplets[i - 1]->GetStartHeight();
        const int32_t own = tuplets[i]->GetStartHeight();
        const int32_t height =
            added.IsBelow() ? std::min(own, inner - RoomForNumber) : std::max(own, inner + RoomForNumber);
        for (const auto end : {CTupletChunkData::StartHeight, CTupletChunkData::EndHeight})
            tuplets[i]->SetTupletParamWithUndo(transaction, end, height);
    }
}

/// A trill stands over the tuplets that it shares notes with.
void LiftOverTuplets(CEditTransaction& transaction, CLongChunkData& trill)
{
    constexpr int32_t RoomForNumber = 6 * HeightOfStep;
    int32_t height = trill.GetBasePitch();
    for (const CDurationChunk* chunk : trill.GetCovered()) {
        for (const CLongChunkData* spanner : chunk->GetSpanners(tags::Tuplet)) {
            const auto& tuplet = static_cast<const CTupletChunkData&>(*spanner);
            if (!tuplet.IsBelow())
                height =
                    std::max({height, tuplet.GetStartHeight() + RoomForNumber, tuplet.GetEndHeight() + RoomForNumber});
        }
    }
    trill.ChangeBasePitch(transaction, height);
}

ScorePass::BeamedAs FindBeaming(const std::vector<CDurationChunk*>& chunks)
{
    return IsWholeBeam(chunks, 0, chunks.size())             ? ScorePass::BeamedAs::OneGroup
           : CommonBeam(chunks, 0, chunks.size()) != nullptr ? ScorePass::BeamedAs::PartOfGroup
                                                             : ScorePass::BeamedAs::NotBeamed;
}

} // namespace

SpannerTool::SpannerTool(ScoreContext& context) : context(context), transaction(context.GetTransaction()) {}

void SpannerTool::Apply(const ScoreSelection& selection)
{
    if (!context.MayEdit() || context.GetCurrentStaffLine() == nullptr)
        return;
    switch (const CommandId tool = Palette().GetCurrentTool()) {
    case PaletteSlur:
        InsertSlur(selection);
        break;
    case PaletteArpeggio:
        InsertArpeggio(selection);
        break;
    case PaletteCrescendoHairpin:
    case PaletteDecrescendoHairpin:
        InsertCrescendo(selection, tags::Hairpin, tool == PaletteCrescendoHairpin);
        break;
    case PaletteCrescendoWord:
    case PaletteDecrescendoWord:
        InsertCrescendo(selection, tags::Crescendo, tool == PaletteCrescendoWord);
        break;
    case PaletteRitenuto:
    case PaletteAccelerando:
    case PaletteDecelerando:
        InsertTempoChangeLine(selection, tool);
        break;
    case PaletteOttavaAlta:
    case PaletteOttavaBassa:
        InsertOctaveLine(selection, tool);
        break;
    case PaletteTrill:
        InsertTrill(selection);
        break;
    case PalettePedalLine:
    case PalettePedalRamp:
        InsertPedalLine(*selection.rect, tool);
        break;
    default:
        InsertTuplet(selection, tool);
    }
    context.RefreshIfChanged();
}

void SpannerTool::Tell(const QString& message) const { context.GetView().ShowMessage(message); }

void SpannerTool::TellToFrameNotes() const { Tell(QObject::tr("Draw a frame around the notes")); }

void SpannerTool::MoveBeyondOthers(CLongChunkData& line, bool below)
{
    constexpr int32_t Gap = HeightOfStep; // A tuplet's number reaches beyond the place where one clicks on it.
    context.RefreshIfChanged();
    int32_t way = 0;
    for (const auto& piece : line.GetPieces()) {
        const CMeasure& measure = *piece->GetMeasure();
        SystemLine* systemLine = context.GetActivePart().FindSystemLineOfBar(measure.GetSystem());
        if (StaffLine* staffLine = systemLine->FindStaffLine(measure.GetStaff()))
            way = std::max(way, staffLine->FindWayOut(*piece, below));
        if (line.tag == tags::Accelerando)
            break; // Its word stands in the first bar.
    }
    if (way > 0)
        line.ChangeBasePitch(transaction, line.GetBasePitch() + (below ? -way - Gap : way + Gap));
}

void SpannerTool::InsertSlur(const ScoreSelection& selection)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() < 2)
        return Tell(QObject::tr("Draw a frame around at least two notes"));
    const EditLevel step(transaction, undo::InsertLegato);
    LayoutRenewal signs(context.GetActivePart()); // What stood over these notes makes way.
    auto& slur = notes.CreateSpanner<CSlurChunkData>(transaction, tags::Slur, 0);
    slur.ChangeVoice(transaction, notes.voice);
    slur.PlaceSlur(transaction, notes.below);
    signs.RunNearby(transaction);
    slur.PlaceSlur(transaction, notes.below); // Only the others are to change their places.
}

void SpannerTool::InsertCrescendo(const ScoreSelection& selection, RecordTag hairpinOrWord, bool getsLouder)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() < 2)
        return Tell(QObject::tr("Draw a frame around at least two notes"));
    const EditLevel step(transaction, getsLouder ? undo::InsertCrescendo : undo::InsertDecrescendo);
    LayoutRenewal lines(context.GetActivePart()); // The words below make room, and the other lines close up for it.
    const int32_t kind = getsLouder ? CRelativeDynamicChunkData::Crescendo : CRelativeDynamicChunkData::Diminuendo;
    auto& spanner = notes.CreateSpanner<CRelativeDynamicChunkData>(transaction, hairpinOrWord, kind);
    spanner.ChangeVoice(transaction, notes.voice);
    const int32_t height = notes.HeightOnWantedSide(hairpinOrWord == tags::Hairpin ? WideGap : UsualGap);
    spanner.ChangeBasePitch(transaction, notes.below ? height : std::max(height, notes.HeightOverTrills()));
    if (SharesDynamics(context.GetScore()))
        ShareSpannerWithPartner(transaction, spanner);
    else if (FindGrandStaffPartner(*spanner.GetStartMarker()->GetMeasure()) != nullptr)
        PostPianoDynamicsHint();
    lines.RunNearby(transaction);
}

void SpannerTool::InsertTempoChangeLine(const ScoreSelection& selection, CommandId tool)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    using Line = CAccelerandoChunkData;
    const auto [kind, name] = tool == PaletteRitenuto      ? std::pair(Line::Ritenuto, undo::InsertRitenuto)
                              : tool == PaletteAccelerando ? std::pair(Line::Accelerando, undo::InsertAccelerando)
                                                           : std::pair(Line::Decelerando, undo::InsertDecelerando);
    const EditLevel step(transaction, name);
    CLongChunkData& line = notes.CreateSpanner(transaction, tags::Accelerando, kind);
    line.ChangeBasePitch(transaction, notes.HeightOnWantedSide(UsualGap));
    MoveBeyondOthers(line, notes.below);
}

void SpannerTool::InsertOctaveLine(const ScoreSelection& selection, CommandId tool)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    const bool up = tool == PaletteOttavaAlta;
    const EditLevel step(transaction, up ? undo::InsertOctaveUp : undo::InsertOctaveDown);
    CLongChunkData& line =
        notes.CreateSpanner(transaction, tags::OctaveLine, up ? CAll8ChunkData::OctaveUp : CAll8ChunkData::OctaveDown);
    line.ChangeVoice(transaction, notes.voice);
    line.ChangeBasePitch(transaction, notes.below ? notes.HeightBelow(WideGap) : notes.HeightAbove(UsualGap));
    MoveBeyondOthers(line, notes.below);
}

void SpannerTool::InsertTrill(const ScoreSelection& selection)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    const EditLevel step(transaction, undo::InsertTrill);
    LayoutRenewal signs(context.GetActivePart());
    CLongChunkData& trill = notes.CreateSpanner(transaction, tags::Trill, 0);
    trill.ChangeVoice(transaction, std::max(notes.voice, 0));
    trill.ChangeBasePitch(transaction, notes.HeightAbove(UsualGap));
    trill.RebuildPieces();
    LiftOverTuplets(transaction, trill);
    signs.RunNearby(transaction);
}

void SpannerTool::InsertPedalLine(const CSelectionRect& band, CommandId tool)
{
    const CRect area = band.GetLayoutRect();
    const auto first = context.FindPlaceAt(area.left);
    const auto last = context.FindPlaceAt(area.right);
    if (!first || !last || area.Width() == 0)
        return Tell(QObject::tr("Drag the mouse along the notes"));
    const int32_t startHeight = context.PrintedHeightUnder(band.GetStart());
    const int32_t endHeight = context.PrintedHeightUnder(band.GetEnd());

    const EditLevel step(transaction, undo::InsertPedal);
    const auto kind = tool == PalettePedalRamp ? CLongPedalChunkData::Ramp : CLongPedalChunkData::Bracket;
    CLongPedalChunkData& line = CLongPedalChunkData::CreateWithUndo(transaction, kind, *first, *last);
    line.HideWithUndo(transaction, context.IsHiddenMode());
    line.ChangeBasePitch(transaction, std::min(startHeight, endHeight));
    line.ChangeProperty(transaction, CLongPedalChunkData::HookHeight, std::abs(endHeight - startHeight));
}

/// One line through the first chords of neighbouring staves, as long as those begin at the same time.
void SpannerTool::InsertArpeggio(const ScoreSelection& selection)
{
    const EditLevel step(transaction, undo::InsertArpeggio);
    const int32_t kind = selection.rect->IsUpward() ? CArpeggioChunk::Plain : CArpeggioChunk::WithArrow;
    CArpeggioChunk* upper = nullptr;
    for (const auto& staff : context.GetActivePart().GetSystemManager().GetStaves()) {
        CNoteChunkListManager notes;
        notes.CollectChunks(ObjectsOf(selection));
        if (notes.KeepStaff(*staff) == 0) {
            if (upper != nullptr)
                return;
            continue;
        }
        notes.Sort();
        CVerticalEventChunk& event = *notes.GetFirst().GetVerticalEvent();
        const CVerticalEventChunk* above = upper != nullptr ? upper->GetVerticalEvent() : &event;
        if (above->GetMeasure()->GetIndex() != event.GetMeasure()->GetIndex() || above->GetTime() != event.GetTime())
            return;
        CArpeggioChunk* arpeggio = vx::InsertArpeggio(transaction, event, kind);
        if (arpeggio == nullptr)
            return;
        notes.KeepVerticalEvent(event);
        const auto [lowest, highest] = notes.GetPositionRange();
        arpeggio->SetRangeWithUndo(transaction, highest, lowest);
        if (upper != nullptr)
            upper->ConnectWithUndo(transaction, *arpeggio);
        upper = arpeggio;
    }
    if (upper == nullptr)
        TellToFrameNotes();
}

// Tuplets

void SpannerTool::InsertTuplet(const ScoreSelection& selection, CommandId tool)
{
    const auto& standards = StandardTupletRatios();
    const auto standard = std::find_if(standards.begin(), standards.end(),
                                       [&](const StandardTuplet& ratio) { return ratio.command == tool; });
    const bool isCustom = tool == PaletteCustomTuplet;
    const CoveredNotes notes(selection, context);
    if (standard == standards.end() && !isCustom)
        return;
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    if (!notes.IsInOneMeasure())
        return Tell(QObject::tr("The notes must be in one measure"));
    const int actual = isCustom ? Palette().customValues.divisions : standard->actual;
    const int normal = isCustom ? Palette().customValues.value : standard->normal;
    CString text;
    text.Format(isCustom ? "%i:%i" : "%i", actual, normal);

    CTupletChunkData* tuplet = nullptr;
    {
        const EditLevel step(transaction, undo::InsertTuplet);
        LayoutRenewal lines(context.GetActivePart());
        CMeasure& measure = notes.GetFirstMeasure();
        const BeamingAfterEdit beams(measure);
        TimesBesideTuplet others(measure);
        const bool onTablature = measure.GetStaff().IsTablature();
        const int32_t height =
            onTablature ? HeightOfTablatureTuplet(measure, notes.voice) : notes.HeightOnWantedSide(UsualGap);
        tuplet = &notes.CreateSpanner<CTupletChunkData>(transaction, tags::Tuplet, 0);
        tuplet->ChangeVoice(transaction, notes.voice);
        for (const auto end : {CTupletChunkData::StartHeight, CTupletChunkData::EndHeight})
            tuplet->SetTupletParamWithUndo(transaction, end, height);
        if (!onTablature)
            tuplet->PlaceBracket(transaction);
        SeparateBrackets(transaction, *tuplet);
        for (const CDurationChunk* chunk : tuplet->GetCovered()) {
            for (CLongChunkData* trill : chunk->GetSpanners(tags::Trill))
                LiftOverTuplets(transaction, *trill);
        }
        tuplet->ChangeTupletData(transaction, actual, normal, text);
        if (notes.voice == CLongChunkData::AllVoices)
            LeaveOtherRhythmsAlone(transaction, *tuplet);
        others.Restore(transaction);
        beams.RunAndSpace(transaction);
        lines.RunNearby(transaction);
    }

    CString rhythm;
    for (const CDurationChunk* chunk : tuplet->GetCovered())
        AppendNoteValueCode(rhythm, *chunk);
    const CString choice = text + " " + rhythm;
    if (std::exchange(lastTupletChoice, choice) == choice && actual >= 2 && actual <= LargestNamedTuplet)
        OfferTupletForSimilarGroups(*tuplet, rhythm);
}

void SpannerTool::OfferTupletForSimilarGroups(const CTupletChunkData& model, const CString& rhythm)
{
    CScore& score = context.GetScore();
    CScoreDocument& document = score.GetDocument();
    if (!document.GetPageBool(setting::SuggestTuplets))
        return;
    context.ClearSelection(true);
    context.RefreshIfChanged();
    context.NotifyViews();

    CString question;
    question.FormatById(OfferOfTuplets, qUtf8Printable(ResourceText(WordForDuplets + model.GetActualCount() - 2)),
                        int(model.GetCovered().size()), static_cast<const char*>(DescribeNoteValueCodes(rhythm)));
    CCheckedMessageBox box;
    if (box.ShowMessage(ResourceText(TitleOfOffer), question, ResourceText(StopOffering), box::YesNo | box::Question) ==
        answer::Yes) {
        const EditLevel step(transaction, undo::InsertTuplet);
        ScorePass(transaction, score)
            .ApplyTupletPattern(rhythm, model.GetActualCount(), model.GetNormalCount(), model.GetText(),
                                FindBeaming(model.GetCovered()), model.IsBelow());
        score.RelayoutParts();
    }
    if (box.checked)
        document.SetPageBool(setting::SuggestTuplets, false);
}

} // namespace vx
