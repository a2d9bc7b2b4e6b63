/*
 * Turns a rubber band drawn over the score into a slur, a hairpin, a line, an arpeggio or a
 * tuplet, depending on the tool chosen on the palettes. Apply picks the method by that tool.
 * Except for pedal lines and arpeggios, the method first builds a CoveredNotes, which works out
 * the chords and rests that are meant, their common voice and the side of the staff. The edit then
 * runs inside an EditLevel on the shared transaction, and Apply refreshes the view afterwards. A
 * tuplet made twice in a row with the same ratio and rhythm leads on to an offer to treat similar
 * groups alike.
 */
#include "UI/ScoreView/Editing/SpannerTool.h"

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Resources/Commands.h"
#include "Score/Chunks/ChunkListManager.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/NoteValueCodes.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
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
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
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
#include <iterator>
#include <limits>
#include <set>
#include <vector>

namespace vx {

using namespace commands;

namespace {

constexpr TextId OfferOfTuplets = 25100;
constexpr TextId WordForDuplets = 25115; ///< The words for larger groups follow it.
constexpr TextId TitleOfOffer = 25130;
constexpr TextId StopOffering = 25131;
// The word for a group has the id WordForDuplets plus its size less 2: 25115 + 3 - 2 = 25116 for
// three notes, 25128 for fifteen. A group of 17 would already hit TitleOfOffer, so this limit
// can't grow much without moving the ids.
constexpr int LargestNamedTuplet = 15;

ScoreObjectList ObjectsOf(const ScoreSelection& selection)
{
    return {selection.chunks.begin(), selection.chunks.end()};
}

/// What the current staff has over or under the band.
std::vector<CChunk*> CollectChunksAlong(const CRect& band, const ScoreContext& context)
{
    // Two thirds of a staff space are added on either side, so that a note just beside an end of
    // the band is still taken. With a staff space of 90 that is 60 units.
    const int32_t halfHead = context.GetCurrentStaffLine()->GetStaffSpace() * 2 / 3;
    const auto first = context.FindPlaceAt(band.left - halfHead, true);
    const auto last = context.FindPlaceAt(band.right + halfHead, true);
    std::vector<CChunk*> found;
    // Goes bar by bar and stops after the bar of the last place. When either end of the band has
    // no place, the loop never starts and the list stays empty.
    for (const CMeasure* measure = first && last ? first->measure : nullptr; measure != nullptr;
         measure = measure == last->measure ? nullptr : measure->GetNextSystemMeasure()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            // Only the first and the last bar are cut, and an event exactly at one of the two
            // places still belongs to the band.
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

/// Whether a band has met no heads and rests, but at most the ends of stems, because it was drawn beside the notes.
bool IsBesideNotes(const CRect& band, const std::vector<CChunk*>& chunks, const StaffLine& staffLine)
{
    // Turns a y of the canvas, which grows downwards, into a height, which grows upwards. Half a
    // staff space is one step, so a y one whole space below the top of the staff lies two steps
    // lower.
    const auto heightOf = [&](int32_t y) {
        return HeightFromOwnStaff + staffLine.GetTopPosition() * HeightOfStep +
               int64_t{staffLine.GetRect().top - y} * 2 * HeightOfStep / staffLine.GetStaffSpace();
    };
    // An empty list gives true, so a band that has met nothing counts as drawn beside the notes.
    // Signs without a duration are passed over, while a single rest is enough for false.
    return std::all_of(chunks.begin(), chunks.end(), [&](const CChunk* chunk) {
        if (dynamic_cast<const CDurationChunk*>(chunk) == nullptr)
            return true;
        // Heights can only be compared for a chord of this very staff and line whose notes all
        // stay on it. The band passes it when its upper edge is more than a step below the lowest
        // head, or its lower edge more than a step above the highest: for a lowest note at
        // position 3, the upper edge must be under position 2.
        const auto* stem = dynamic_cast<const CStemChunk*>(chunk);
        return stem != nullptr && &stem->GetMeasure()->GetStaff() == &staffLine.GetStaff() &&
               staffLine.GetSystemLine().HasBar(stem->GetMeasure()->GetSystem()) && stem->IsAllOnOwnStaff() &&
               (heightOf(band.top) < (stem->GetBottomNotePosition() - 1) * HeightOfStep ||
                heightOf(band.bottom) > (stem->GetTopNotePosition() + 1) * HeightOfStep);
    });
}

/// Returns the place of the chord or rest of a line that stands nearest to a corner of the band.
int64_t FindNearest(const std::vector<CDurationChunk*>& chunks, const SystemLine& line, CPoint corner)
{
    // The list must not be empty, and its chunks must share one staff that this line shows.
    const StaffLine* staffLine = line.FindStaffLine(chunks.front()->GetMeasure()->GetStaff());
    const StaffLine::MeasureHit hit = staffLine->MeasureAt(corner.x, true);
    int64_t nearest = 0;
    int32_t least = std::numeric_limits<int32_t>::max();
    for (const CDurationChunk* chunk : chunks) {
        // Distances are counted in positions, not on the canvas, and a bar counts as MeasureWidth
        // however wide it is drawn. A chord at 100 in the bar after the corner's, with the corner
        // at 300, is MeasureWidth - 200 away.
        const int32_t bars = chunk->GetMeasure()->GetIndex() - hit.measure->GetIndex();
        const int32_t distance = std::abs(bars * MeasureWidth + chunk->GetPosition() - hit.measure->PositionOfX(hit.x));
        // Of two that are equally near, the earlier in the list wins.
        if (distance < least) {
            least = distance;
            nearest = chunk->GetVerticalEvent()->GetBarPositionKey();
        }
    }
    return nearest;
}

/// Whoever begins beside a note means it, too. Returns the nearest chord, or null when there is none within so many
/// heads.
CDurationChunk* FindBeside(const ScoreContext& context, CPoint corner, int64_t heads)
{
    // Upwards and downwards, one head of tolerance means this many steps; sideways it is the width
    // of a head.
    constexpr int64_t StepsOfHead = 3;
    CDurationChunk* nearest = nullptr;
    int64_t least = std::numeric_limits<int64_t>::max();
    const CStaff& staff = context.GetCurrentStaffLine()->GetStaff();
    // Searches each line of the page that shows this staff, since a corner of the band may lie on
    // another line than the current one.
    for (const StaffLine* staffLine : context.GetCurrentPage().CollectStaffLines()) {
        if (&staffLine->GetStaff() != &staff)
            continue;
        const CRect& rect = staffLine->GetRect();
        // The items hold x relative to the left edge of the staff and their vertical extent as
        // heights, with top the smaller number. The corner is converted to these units once per
        // line.
        const int64_t steps = int64_t{rect.top - corner.y} * 2 * HeightOfStep / staffLine->GetStaffSpace();
        const int64_t height = staffLine->GetTopPosition() * HeightOfStep + steps;
        const int32_t head = HeadWidth(staffLine->GetStaffSpace(), false);
        for (const HitItem* item : staffLine->GetDisplayItems()) {
            // The cast further down relies on this test.
            if (item->GetChunk().tag != tags::Stem)
                continue;
            const int64_t x = corner.x - rect.left;
            // Each of the two distances is 0 as long as the corner is within the item's extent, so
            // a corner inside its box is at distance 0.
            const int64_t aside = std::max({item->left - x, x - item->right, int64_t{0}});
            const int64_t heights = std::max({item->top - height, height - item->bottom, int64_t{0}});
            // Heights go back to canvas units here, because the squares can only be added when
            // both sides have the same unit.
            const int64_t above = heights * staffLine->GetStaffSpace() / (2 * HeightOfStep);
            const int64_t distance = aside * aside + above * above;
            if (aside <= heads * head && heights <= heads * StepsOfHead * HeightOfStep && distance < least) {
                least = distance;
                nearest = static_cast<CDurationChunk*>(&item->GetChunk());
            }
        }
    }
    return nearest;
}

/// The rectangle between two lines may miss the very notes at its corners, and all others of their line.
void AddNotesAtCorners(std::vector<CChunk*>& chunks, const ScoreContext& context, const CSelectionRect& band)
{
    const auto lineOf = [](const CDurationChunk& chunk) {
        return chunk.GetMeasure()->GetStaff().GetPart().FindSystemLineOfBar(chunk.GetMeasure()->GetSystem());
    };
    // Going down to the left, as from (500, 100) to (80, 300), or up to the right allows two heads
    // of distance below; the other directions allow one.
    const CPoint from = band.GetStart().logical, to = band.GetEnd().logical;
    // The way back from the end of a line to the next one is long, and such a drag is seldom exact.
    const int64_t heads = (from.x > to.x) == (from.y < to.y) ? 2 : 1;
    CDurationChunk* start = FindBeside(context, from, heads);
    CDurationChunk* end = FindBeside(context, to, heads);
    // Within a single line the rectangle has met what it should, so the corners only count when
    // both have a chord and these stand on different lines.
    if (start != nullptr && end != nullptr && lineOf(*start) != lineOf(*end))
        chunks.insert(chunks.end(), {start, end});
}

/// A band over several lines does not mean what the rectangle meets of them, but the music from one corner to the
/// other, in the voices that it has met. Any other list stays as it is.
ScoreObjectList TakeFromCornerToCorner(const std::vector<CDurationChunk*>& chunks, const CSelectionRect& band)
{
    const auto lineOf = [](const CDurationChunk& chunk) {
        return chunk.GetMeasure()->GetStaff().GetPart().FindSystemLineOfBar(chunk.GetMeasure()->GetSystem());
    };
    // The voices are remembered because the walk below gathers everything on the staff again,
    // including voices that the band never touched.
    std::set<const SystemLine*> lines;
    std::set<int> voices;
    for (const CDurationChunk* chunk : chunks) {
        lines.insert(lineOf(*chunk));
        voices.insert(chunk->GetVoice());
    }
    if (lines.size() < 2)
        return {chunks.begin(), chunks.end()};
    const auto [from, to] = band.FindCorners(lines);
    std::vector<CDurationChunk*> all;
    // The first chunk's staff stands for all of them, so the list must have been reduced to one
    // staff before.
    const CStaff& staff = chunks.front()->GetMeasure()->GetStaff();
    const CMeasure* end = to.line->FindStaffLine(staff)->LastMeasure().GetNextSystemMeasure();
    // Gathers whole lines first, from the first bar of the one to the last bar of the other.
    // FindNearest needs these candidates to find the chords at which the music is cut.
    for (const CMeasure* measure = &from.line->FindStaffLine(staff)->FirstMeasure(); measure != end;
         measure = measure->GetNextSystemMeasure()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices()) {
                if (!chunk->IsHidden() && voices.count(chunk->GetVoice()) != 0)
                    all.push_back(chunk);
            }
        }
    }
    const int64_t first = FindNearest(all, *from.line, from.corner);
    const int64_t last = FindNearest(all, *to.line, to.corner);
    ScoreObjectList kept;
    // The keys order places across bars, so one comparison covers bar and position. Both corner
    // chords are kept.
    std::copy_if(all.begin(), all.end(), std::back_inserter(kept), [&](const CDurationChunk* chunk) {
        const int64_t place = chunk->GetVerticalEvent()->GetBarPositionKey();
        return place >= first && place <= last;
    });
    return kept;
}

/// The chords and rests that the rubber band has taken on the current staff, in their order. One that was drawn beside
/// them, where the symbol is to stand, takes those that it runs along.
class CoveredNotes
{
public:
    // The order matters. The chords at the corners come first, so that a drag to another line
    // isn't taken for one beside the notes: at least one of them stands on a line other than the
    // current one and fails that test. Staff and order are settled before TakeFromCornerToCorner,
    // which reads the staff from the first chunk, and the voice is found last, from the final
    // list.
    CoveredNotes(const ScoreSelection& selection, const ScoreContext& context)
        : below(selection.rect && selection.rect->IsUpward()), hidden(context.IsHiddenMode())
    {
        const StaffLine& staffLine = *context.GetCurrentStaffLine();
        ScoreSelection taken = selection;
        if (selection.rect)
            AddNotesAtCorners(taken.chunks, context, *selection.rect);
        const CRect band = selection.rect ? selection.rect->GetLayoutRect() : CRect();
        // Here the place of the band decides about the side, not the direction of the drag: y
        // grows downwards, so a centre with a greater y than the staff's is below.
        if (selection.rect && IsBesideNotes(band, taken.chunks, staffLine)) {
            taken.chunks = CollectChunksAlong(band, context);
            below = band.Center().y > staffLine.GetRect().Center().y;
        }
        list.CollectChunks(ObjectsOf(taken));
        list.KeepStaff(staffLine.GetStaff());
        list.Sort();
        if (selection.rect) {
            const ScoreObjectList kept = TakeFromCornerToCorner(list.GetChunks(), *selection.rect);
            // The list is emptied first, as it would otherwise keep the chunks outside the two
            // corners.
            list = {};
            list.CollectChunks(kept);
        }
        voice = FindCommonVoice();
    }

    size_t GetCount() const { return list.GetChunks().size(); }
    bool IsInOneMeasure() const { return list.GetFirst().GetMeasure() == list.GetLast().GetMeasure(); }
    CMeasure& GetFirstMeasure() const { return *list.GetFirst().GetMeasure(); }

    /// Two tuplets never overlap. A band that goes beyond another one, and has met an end of it, means the notes beside
    /// that.
    void LeaveOutCutTuplets()
    {
        // This refers into the list itself, so the notes to keep must be copied out before the
        // list is emptied.
        const std::vector<CDurationChunk*>& met = list.GetChunks();
        const auto isMet = [&](const CDurationChunk* chunk) {
            return std::find(met.begin(), met.end(), chunk) != met.end();
        };
        std::set<const CDurationChunk*> others;
        for (const CDurationChunk* chunk : met) {
            // A tuplet counts as cut when some of its notes are missing from the band and the band
            // also holds notes outside it. If the band has met the last note of a triplet and
            // three more, 1 is less than both 3 and 4, and that note is left out. Two notes inside
            // a triplet stay, since 2 is not less than the 2 that were met.
            for (const CLongChunkData* tuplet : chunk->GetSpanners(tags::Tuplet)) {
                const auto& covered = tuplet->GetCovered();
                const auto countMet = std::count_if(covered.begin(), covered.end(), isMet);
                if (countMet < std::ptrdiff_t(covered.size()) && countMet < std::ptrdiff_t(met.size()))
                    others.insert(chunk);
            }
        }
        ScoreObjectList kept;
        std::copy_if(met.begin(), met.end(), std::back_inserter(kept),
                     [&](const CDurationChunk* chunk) { return others.count(chunk) == 0; });
        // When every note belongs to a cut tuplet, the list stays as it was rather than becoming
        // empty.
        if (others.empty() || kept.empty())
            return;
        list = {};
        list.CollectChunks(kept);
        voice = FindCommonVoice();
    }

    /// Only says on which side of the staff the layout is to place the symbol.
    int32_t GetHeightOfSide() const { return HeightAt(below ? -6 : 14); }

    /// Returns where a line ends that lasts as long as the last one.
    int32_t FindEndOfLast() const
    {
        // The line stops three quarters of the way to the next event, so that it doesn't touch it:
        // from 100 with the next at 200, it ends at (100 + 600) / 4 = 175. Without a next event it
        // runs to the end of the bar.
        const CDurationChunk& last = list.GetLast();
        const CVerticalEventChunk* next = last.GetMeasure()->GetNextVerticalEvent(last.GetVerticalEvent());
        return next == nullptr ? MeasureWidth : (last.GetPosition() + 3 * next->GetPosition()) / 4;
    }

    /// With its markers right beside the first and the last of them.
    template <class Spanner = CLongChunkData>
    Spanner& CreateSpanner(CEditTransaction& transaction, RecordTag tag, int32_t kind) const
    {
        // There must be at least one note, which the callers check first. The tag has to fit the
        // type Spanner, because the cast at the end isn't checked.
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
        // The test for an empty list comes first in the condition below, as front() must not be
        // called on one.
        const std::vector<CDurationChunk*>& chunks = list.GetChunks();
        const auto isOther = [&](const CDurationChunk* chunk) {
            return chunk->GetVoice() != chunks.front()->GetVoice();
        };
        return chunks.empty() || std::any_of(chunks.begin(), chunks.end(), isOther) ? CLongChunkData::AllVoices
                                                                                    : chunks.front()->GetVoice();
    }

    CDurationChunkListManager list;
};

/// The rhythm of a tablature stands beyond its lines: above them for the first voice, below for the second.
int32_t HeightOfTablatureTuplet(const CMeasure& measure, int voice)
{
    // The sign keeps clear of the rhythm as well as of the lines, hence the sum of both. Any voice
    // number other than 0 goes below.
    constexpr int32_t Distance = RhythmOfTablature + GapBetweenSigns;
    const Extent lines = ExtentOfLines(measure);
    return voice != 0 ? lines.bottom - Distance : lines.top + Distance;
}

ScorePass::BeamedAs FindBeaming(const std::vector<CDurationChunk*>& chunks)
{
    // A whole beam is tested first, so that PartOfGroup remains for notes that share a beam with
    // others.
    return IsWholeBeam(chunks, 0, chunks.size())             ? ScorePass::BeamedAs::OneGroup
           : CommonBeam(chunks, 0, chunks.size()) != nullptr ? ScorePass::BeamedAs::PartOfGroup
                                                             : ScorePass::BeamedAs::NotBeamed;
}

} // namespace

SpannerTool::SpannerTool(ScoreContext& context) : context(context), transaction(context.GetTransaction()) {}

void SpannerTool::Apply(const ScoreSelection& selection)
{
    // CoveredNotes uses the current staff line without a test, so this check has to come before
    // any of the methods.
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
        // Pedal lines and arpeggios read the rectangle directly, so a selection for these tools
        // must have one.
        InsertPedalLine(*selection.rect, tool);
        break;
    default:
        // Tools that are no tuplets arrive here too; InsertTuplet returns for them without an
        // edit.
        InsertTuplet(selection, tool);
    }
    context.RefreshIfChanged();
}

void SpannerTool::Tell(const QString& message) const { context.GetView().ShowMessage(message); }

void SpannerTool::TellToFrameNotes() const { Tell(QObject::tr("Draw a frame around the notes")); }

void SpannerTool::InsertSlur(const ScoreSelection& selection)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() < 2)
        return Tell(QObject::tr("Draw a frame around at least two notes"));
    const EditLevel step(transaction, undo::InsertLegato);
    LayoutRenewal signs(context.GetActivePart()); // What stood over these notes makes way.
    // The first placing gives the slur its position before the layout around it is renewed.
    auto& slur = notes.CreateSpanner<CSlurChunkData>(transaction, tags::Slur, 0);
    slur.ChangeVoice(transaction, notes.voice);
    slur.PlaceSlur(transaction, notes.below);
    signs.RunNearby(transaction);
    slur.PlaceSlur(transaction, notes.below); // Only the others are to change their places.
}

void SpannerTool::InsertCrescendo(const ScoreSelection& selection, RecordTag hairpinOrWord, bool getsLouder)
{
    const CoveredNotes notes(selection, context);
    // A click is refused even when it has met a note, since one note is enough here and a mere
    // click would insert a line.
    if (notes.GetCount() == 0 || (selection.rect && selection.rect->IsClick()))
        return TellToFrameNotes();
    const EditLevel step(transaction, getsLouder ? undo::InsertCrescendo : undo::InsertDecrescendo);
    LayoutRenewal lines(context.GetActivePart()); // The words below make room, and the other lines close up for it.
    const int32_t kind = getsLouder ? CRelativeDynamicChunkData::Crescendo : CRelativeDynamicChunkData::Diminuendo;
    auto& spanner = notes.CreateSpanner<CRelativeDynamicChunkData>(transaction, hairpinOrWord, kind);
    // CreateSpanner has put the end right behind the only note, which would leave a line of almost
    // no length.
    if (notes.GetCount() == 1) // such as the roll of a drum
        spanner.GetEndMarker()->SetPositionWithUndo(transaction, notes.FindEndOfLast());
    spanner.ChangeVoice(transaction, notes.voice);
    spanner.ChangeBasePitch(transaction, notes.GetHeightOfSide());
    // With shared dynamics the partner staff is dealt with at once, after voice, side and end have
    // been set. Otherwise the hint appears only where the staff has such a partner.
    if (SharesDynamics(context.GetScore()))
        ShareSpannerWithPartner(transaction, spanner);
    else if (FindGrandStaffPartner(*spanner.GetStartMarker()->GetMeasure()) != nullptr)
        PostPianoDynamicsHint();
    lines.RunForNewSigns(transaction);
}

void SpannerTool::InsertTempoChangeLine(const ScoreSelection& selection, CommandId tool)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    using Line = CAccelerandoChunkData;
    // The kind of line and the name of the edit are chosen together, so that they can't diverge.
    // Unlike an octave line, this one is given no voice.
    const auto [kind, name] = tool == PaletteRitenuto      ? std::pair(Line::Ritenuto, undo::InsertRitenuto)
                              : tool == PaletteAccelerando ? std::pair(Line::Accelerando, undo::InsertAccelerando)
                                                           : std::pair(Line::Decelerando, undo::InsertDecelerando);
    const EditLevel step(transaction, name);
    LayoutRenewal signs(context.GetActivePart());
    notes.CreateSpanner(transaction, tags::Accelerando, kind).ChangeBasePitch(transaction, notes.GetHeightOfSide());
    signs.RunForNewSigns(transaction);
}

void SpannerTool::InsertOctaveLine(const ScoreSelection& selection, CommandId tool)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    const bool up = tool == PaletteOttavaAlta;
    const EditLevel step(transaction, up ? undo::InsertOctaveUp : undo::InsertOctaveDown);
    LayoutRenewal signs(context.GetActivePart());
    CLongChunkData& line =
        notes.CreateSpanner(transaction, tags::OctaveLine, up ? CAll8ChunkData::OctaveUp : CAll8ChunkData::OctaveDown);
    // An octave line is for the voice that the band has met, or for AllVoices when there were
    // several.
    line.ChangeVoice(transaction, notes.voice);
    line.ChangeBasePitch(transaction, notes.GetHeightOfSide());
    signs.RunForNewSigns(transaction);
}

void SpannerTool::InsertTrill(const ScoreSelection& selection)
{
    const CoveredNotes notes(selection, context);
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    const EditLevel step(transaction, undo::InsertTrill);
    LayoutRenewal signs(context.GetActivePart());
    CLongChunkData& trill = notes.CreateSpanner(transaction, tags::Trill, 0);
    // A trill takes no negative voice number; such a one becomes 0, the first voice.
    trill.ChangeVoice(transaction, std::max(notes.voice, 0));
    signs.RunForNewSigns(transaction);
}

void SpannerTool::InsertPedalLine(const CSelectionRect& band, CommandId tool)
{
    // Only the two ends of the band count here, not the notes between them, so no CoveredNotes is
    // built.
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
    // The line lies at the lower of the two corners and the hook is as long as their difference,
    // whichever way the user dragged. Heights of 20 and -10 give a line at -10 with a hook of 30.
    line.ChangeBasePitch(transaction, std::min(startHeight, endHeight));
    line.ChangeProperty(transaction, CLongPedalChunkData::HookHeight, std::abs(endHeight - startHeight));
}

/// One line through the first chords of neighbouring staves, as long as those begin at the same time.
void SpannerTool::InsertArpeggio(const ScoreSelection& selection)
{
    if (selection.rect->IsClick())
        return TellToFrameNotes();
    const EditLevel step(transaction, undo::InsertArpeggio);
    // The direction of the drag chooses the kind: upwards plain, downwards with an arrow.
    const int32_t kind = selection.rect->IsUpward() ? CArpeggioChunk::Plain : CArpeggioChunk::WithArrow;
    CArpeggioChunk* upper = nullptr;
    for (const auto& staff : context.GetActivePart().GetSystemManager().GetStaves()) {
        CNoteChunkListManager notes;
        notes.CollectChunks(ObjectsOf(selection));
        // Staves without notes are skipped until the first arpeggio exists. After that such a gap
        // ends the line, and what has been inserted so far stays. The list is collected anew for
        // each staff because KeepStaff drops the others.
        if (notes.KeepStaff(*staff) == 0) {
            if (upper != nullptr)
                return;
            continue;
        }
        notes.Sort();
        CVerticalEventChunk& event = *notes.GetFirst().GetVerticalEvent();
        // The first staff has nothing above it and is compared with itself, which always passes.
        // Later ones must begin in the same bar and at the same time as the staff above.
        const CVerticalEventChunk* above = upper != nullptr ? upper->GetVerticalEvent() : &event;
        if (above->GetMeasure()->GetIndex() != event.GetMeasure()->GetIndex() || above->GetTime() != event.GetTime())
            return;
        // The qualifier is needed, as the member function of the same name hides the free one.
        CArpeggioChunk* arpeggio = vx::InsertArpeggio(transaction, event, kind);
        if (arpeggio == nullptr)
            return;
        // The range is to span the first chord only, so the later notes of the band are dropped
        // before it is measured.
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
    CoveredNotes notes(selection, context);
    notes.LeaveOutCutTuplets();
    // Past this point a tool that isn't custom has a valid entry in the table, which the reads of
    // standard below depend on.
    if (standard == standards.end() && !isCustom)
        return;
    if (notes.GetCount() == 0)
        return TellToFrameNotes();
    if (!notes.IsInOneMeasure())
        return Tell(QObject::tr("The notes must be in one measure"));
    const int actual = isCustom ? Palette().customValues.divisions : standard->actual;
    const int normal = isCustom ? Palette().customValues.value : standard->normal;
    CString text;
    // Custom ratios show both numbers, such as 5:4, the standard ones only the first, such as 3.
    text.Format(isCustom ? "%i:%i" : "%i", actual, normal);

    CTupletChunkData* tuplet = nullptr;
    {
        // This block closes the edit and the renewal of the layout before the offer below can open
        // a dialog and start an edit of its own.
        const EditLevel step(transaction, undo::InsertTuplet);
        LayoutRenewal lines(context.GetActivePart());
        CMeasure& measure = notes.GetFirstMeasure();
        // Both helpers are made before the tuplet changes the bar and used after it. The times of
        // the other notes are restored first, then the beams are run and the bar is spaced.
        const BeamingAfterEdit beams(measure);
        TimesBesideTuplet others(measure);
        const bool onTablature = measure.GetStaff().IsTablature();
        const int32_t height = onTablature ? HeightOfTablatureTuplet(measure, notes.voice) : notes.GetHeightOfSide();
        tuplet = &notes.CreateSpanner<CTupletChunkData>(transaction, tags::Tuplet, 0);
        tuplet->ChangeVoice(transaction, notes.voice);
        // Equal heights at both ends make the tuplet's sign level.
        for (const auto end : {CTupletChunkData::StartHeight, CTupletChunkData::EndHeight})
            tuplet->SetTupletParamWithUndo(transaction, end, height);
        tuplet->ChangeTupletData(transaction, actual, normal, text);
        // With notes of several voices the tuplet applies to AllVoices, so rhythms that aren't
        // meant have to be excepted.
        if (notes.voice == CLongChunkData::AllVoices)
            LeaveOtherRhythmsAlone(transaction, *tuplet);
        others.Restore(transaction);
        beams.RunAndSpace(transaction);
        onTablature ? lines.RunNearby(transaction) : lines.RunForNewSigns(transaction);
    }

    CString rhythm;
    for (const CDurationChunk* chunk : tuplet->GetCovered())
        AppendNoteValueCode(rhythm, *chunk);
    const CString choice = text + " " + rhythm;
    // The exchange stores the new choice in every case and returns the one before, so the offer
    // comes when two tuplets in a row agree in text and rhythm. The limits keep the word's id
    // within the named groups.
    if (std::exchange(lastTupletChoice, choice) == choice && actual >= 2 && actual <= LargestNamedTuplet)
        OfferTupletForSimilarGroups(*tuplet, rhythm);
}

void SpannerTool::OfferTupletForSimilarGroups(const CTupletChunkData& model, const CString& rhythm)
{
    CScore& score = context.GetScore();
    CScoreDocument& document = score.GetDocument();
    // The caller has made sure that the model has 2 to 15 notes in its ratio; this setting can
    // still suppress the question.
    if (!document.GetPageBool(setting::SuggestTuplets))
        return;
    // Brings the views up to date before the box opens, so that the user sees the tuplet that the
    // question is about.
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
        // The model serves as the pattern: rhythm, ratio, text, beaming and side are all taken
        // from it. The arguments are evaluated before the pass changes anything.
        ScorePass(transaction, score)
            .ApplyTupletPattern(rhythm, model.GetActualCount(), model.GetNormalCount(), model.GetText(),
                                FindBeaming(model.GetCovered()), model.IsBelow());
        score.RelayoutParts();
    }
    // The box is heeded whatever the answer was, so a user can accept this offer and still stop
    // later ones.
    if (box.checked)
        document.SetPageBool(setting::SuggestTuplets, false);
}

} // namespace vx
