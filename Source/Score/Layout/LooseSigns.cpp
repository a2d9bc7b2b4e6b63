#include "Score/Layout/LooseSigns.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SignsAtHeads.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

namespace vx {

namespace {

bool IsOwnHeight(int32_t height) { return (height & HeightFlags) == HeightFromOwnStaff; }

/// The positions in a bar over or under which a sign stands.
struct Stretch
{
    const CMeasure* measure;
    int32_t from;
    int32_t to;
};

bool Meets(const CLongChunk& piece, const Stretch& stretch)
{
    const CLongChunkData& spanner = piece.GetData();
    return (!piece.IsFirstPiece() || spanner.GetStartMarker()->GetPosition() <= stretch.to) &&
           (!piece.IsLastPiece() || spanner.GetEndMarker()->GetPosition() >= stretch.from);
}

/// Returns between which heights the bracket of a tuplet lies with its number, or a trill; nothing for other spanners.
std::optional<Extent> ExtentAtNotes(const CLongChunkData& spanner)
{
    constexpr int32_t HeightOfNumber = Steps(4), HeightOfTrill = Steps(3);
    if (spanner.tag == tags::Trill)
        return Extent{spanner.GetBasePitch() + HeightOfTrill, spanner.GetBasePitch()};
    if (spanner.tag != tags::Tuplet)
        return std::nullopt;
    const auto& tuplet = static_cast<const CTupletChunkData&>(spanner);
    const auto [lower, upper] = std::minmax({tuplet.GetStartHeight(), tuplet.GetEndHeight()});
    return tuplet.IsBelow() ? Extent{upper, lower - HeightOfNumber} : Extent{upper + HeightOfNumber, lower};
}

/// Returns how far notes, and the slurs, tuplets and trills at them, reach there.
Extent FindMusic(const Stretch& stretch)
{
    const CMeasure& measure = *stretch.measure;
    const auto isInside = [&](int32_t position) { return position >= stretch.from && position <= stretch.to; };
    Extent music = ExtentOfLines(measure);
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            if (isInside(event->GetPosition()) && !chunk->IsHidden())
                music.Unite(ExtentOf(*chunk));
        }
    }
    ForEachPointOfSlurs(measure, [&](int32_t x, int32_t height) {
        if (isInside(measure.PositionOfX(x)) && IsOwnHeight(height))
            music.Unite({height, height});
    });
    for (const CLongChunk* piece : measure.GetPieces()) {
        const auto extent = piece->GetData().IsHidden() ? std::nullopt : ExtentAtNotes(piece->GetData());
        if (extent && IsOwnHeight(extent->top) && Meets(*piece, stretch))
            music.Unite(*extent);
    }
    return music;
}

/// A text, a dynamic mark or a line with one height, beside a staff.
class LooseSign
{
public:
    explicit LooseSign(CMeasureSimplePosChunk& mark) : mark(&mark)
    {
        const CMeasure& measure = *mark.GetMeasure();
        if (const auto* text = dynamic_cast<const CTextChunk*>(&mark)) {
            constexpr double InLayoutUnits = 100;
            const CTextDataDrawer drawer(text->GetTextData(), measure.GetScore().textStyles, InLayoutUnits);
            reach = {0, -drawer.GetHeight() * Steps(2) / measure.GetRowLineSpacing()};
            AddStretch(measure, mark.GetPosition() - measure.GetLayoutClearance(),
                       mark.GetPosition() + StaffObstacles::AsPositions(measure, drawer.GetMaxLineWidth()));
        }
        else {
            const int letters = static_cast<const CSimpleMeasureChunk&>(mark).GetWidth();
            const Sign sign = mark.tag == tags::Expression ? Sign{mark.tag, Steps(4), Steps(1), letters + 2}
                                                           : Sign{mark.tag, Steps(3), Steps(1.5), 3};
            reach = {sign.above, -sign.below};
            const auto [from, to] = StaffObstacles::ReachOf(mark, sign);
            AddStretch(measure, from, to);
        }
    }

    explicit LooseSign(CLongChunkData& line) : line(&line)
    {
        constexpr Extent Hairpin = {Steps(1.5), -Steps(1.5)}, Word = {Steps(3.75), -Steps(1)};
        reach = line.tag == tags::Hairpin ? Hairpin : Word;
        StaffObstacles::ForEachStretch(line, [&](const CMeasure& measure, int32_t from, int32_t to) {
            stretches.push_back({&measure, from, to});
        });
    }

    int32_t GetId() const { return mark != nullptr ? mark->GetId() : line->GetId(); }
    const std::vector<Stretch>& GetStretches() const { return stretches; }
    bool IsBelow() const { return GetHeight() < HeightAt(4); }
    bool IsPlacedByLayout() const
    {
        return mark != nullptr ? mark->tag == tags::Dynamic
                               : line->tag == tags::Hairpin || line->tag == tags::Crescendo;
    }
    bool IsWord() const { return mark != nullptr && !IsPlacedByLayout(); }
    int32_t GetHeight() const { return mark != nullptr ? mark->GetPitch() : line->GetBasePitch(); }
    int32_t GetInnerEdge() const { return GetHeight() + reach.On(!IsBelow()); } ///< the one at the staff
    int32_t GetOuterEdge() const { return GetHeight() + reach.On(IsBelow()); }
    /// The composer's name has its place on the page, and stays there as long as no notes touch it.
    bool IsName() const
    {
        const auto* text = dynamic_cast<const CTextChunk*>(mark);
        return text != nullptr && NamesPeopleOrWork(text->GetTextData());
    }

    void MoveOutwards(int32_t distance)
    {
        const int32_t height = GetHeight() + (IsBelow() ? -distance : distance);
        if (mark != nullptr)
            mark->SetPitch(height);
        else
            line->SetBasePitch(height);
    }

private:
    /// A word may go on over the notes of the next bar.
    void AddStretch(const CMeasure& measure, int32_t from, int32_t to)
    {
        stretches.push_back({&measure, from, to});
        const CMeasure* next = measure.GetNextSystemMeasure();
        if (to <= MeasureWidth || next == nullptr || OpensLine(next->GetSystem()))
            return;
        const auto beyond = static_cast<int32_t>(int64_t{to - MeasureWidth} * measure.GetContentWidth() / MeasureWidth);
        stretches.push_back({next, 0, StaffObstacles::AsPositions(*next, beyond - next->GetContentLeft())});
    }

    CMeasureSimplePosChunk* mark = nullptr;
    CLongChunkData* line = nullptr;
    Extent reach; ///< from the height
    std::vector<Stretch> stretches;
};

bool IsLooseText(const CTextChunk& text) { return !text.StandsInHeader() || !BelongsToPage(text); }

/// Returns the signs that are to be seen beside a staff, but no titles.
std::vector<LooseSign> CollectSigns(const CStaff& staff)
{
    std::vector<LooseSign> signs;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag == tags::VerticalEvent)
                continue;
            const auto* text = dynamic_cast<const CTextChunk*>(chunk.get());
            const bool isLoose =
                text != nullptr ? IsLooseText(*text) : chunk->tag == tags::Dynamic || chunk->tag == tags::Expression;
            if (isLoose && !chunk->IsHidden() && IsOwnHeight(chunk->GetPitch()))
                signs.emplace_back(static_cast<CMeasureSimplePosChunk&>(*chunk));
        }
    }
    for (const auto& spanner : staff.GetSpanners()) {
        const bool isLoose = spanner->tag == tags::Hairpin || spanner->tag == tags::Crescendo ||
                             spanner->tag == tags::Accelerando || spanner->tag == tags::OctaveLine;
        if (isLoose && !spanner->IsHidden() && !spanner->GetPieces().empty() && IsOwnHeight(spanner->GetBasePitch()))
            signs.emplace_back(*spanner);
    }
    return signs;
}

template <class Function>
void ForEachSign(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (LooseSign& sign : CollectSigns(*staff))
            function(sign);
    }
}

bool IsBelowStaff(const CMeasureChunk& sign) { return sign.GetPitch() < HeightAt(4); }

/// Returns the ids of the marks that stand between the sign and the staff.
std::set<int32_t> FindMarksBetween(const LooseSign& sign)
{
    constexpr int32_t Near = 8; // staff spaces
    const auto& [measure, from, to] = sign.GetStretches().front();
    const int32_t near = StaffObstacles::AsPositions(*measure, Near * measure->GetRowLineSpacing());
    std::set<int32_t> ids;
    for (const auto& mark : measure->GetChunks()) {
        const bool isMark =
            mark->tag == tags::TempoSymbol || mark->tag == tags::TempoMark || mark->tag == tags::Dynamic;
        const bool isBetween =
            IsBelowStaff(*mark) == sign.IsBelow() &&
            (sign.IsBelow() ? mark->GetPitch() > sign.GetHeight() : mark->GetPitch() < sign.GetHeight());
        if (isMark && isBetween && !mark->IsHidden() && std::abs(mark->GetPosition() - from) < near)
            ids.insert(mark->GetId());
    }
    return ids;
}

/// Returns how far the notes and slurs beside a sign, and the marks between these and it, reach towards it.
int32_t FindReach(const LooseSign& sign, const std::set<int32_t>& marksBetween)
{
    constexpr int32_t HeightOfMark = Steps(4);
    const bool below = sign.IsBelow();
    Extent music = ExtentOfLines(*sign.GetStretches().front().measure);
    for (const Stretch& stretch : sign.GetStretches())
        music.Unite(FindMusic(stretch));
    for (const auto& mark : sign.GetStretches().front().measure->GetChunks()) {
        if (marksBetween.count(mark->GetId()) != 0)
            music.Unite({mark->GetPitch() + HeightOfMark, mark->GetPitch() - HeightOfMark});
    }
    return music.On(below);
}

/// Returns how much room a sign has up to the notes of the next staff on its side; a lot where there is none.
int32_t FindGapToNextStaff(const LooseSign& sign)
{
    constexpr int32_t Lot = Steps(100);
    const bool below = sign.IsBelow();
    int32_t gap = Lot;
    for (const Stretch& stretch : sign.GetStretches()) {
        const CMeasure& measure = *stretch.measure;
        const SystemLine* line = measure.GetStaff().GetPart().FindSystemLineOfBar(measure.GetSystem());
        const StaffLine* own = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
        const int index = own == nullptr ? -1 : line->IndexOfStaffLine(*own) + (below ? 1 : -1);
        if (index < 0 || index >= static_cast<int>(line->GetStaffLines().size()))
            continue;
        const StaffLine& next = *line->GetStaffLines()[static_cast<size_t>(index)];
        const StaffLine& upper = below ? *own : next;
        const StaffLine& lower = below ? next : *own;
        const CMeasure& neighbour = *next.GetStaff().GetMeasure(measure.GetIndex());
        const int32_t towards = std::abs(FindMusic({&neighbour, stretch.from, stretch.to}).On(!below) -
                                         ExtentOfLines(neighbour).On(!below));
        const int64_t free = line->GetStaffLineY(lower) - line->GetStaffLineY(upper) - upper.GetHeight() -
                             int64_t{towards} * next.GetStaffSpace() / Steps(2);
        const int32_t taken = std::abs(sign.GetOuterEdge() - ExtentOfLines(measure).On(below));
        gap = std::min(gap, static_cast<int32_t>(free * Steps(2) / own->GetStaffSpace()) - taken);
    }
    return gap;
}

/// The speed that stands over a text goes up with it.
void LiftTemposOver(const LooseSign& text, int32_t formerHeight, const std::set<int32_t>& marksBetween)
{
    const Stretch& stretch = text.GetStretches().front();
    for (const auto& sign : stretch.measure->GetChunks()) {
        const bool isTempo =
            (sign->tag == tags::TempoMark || sign->tag == tags::TempoSymbol) && marksBetween.count(sign->GetId()) == 0;
        if (isTempo && sign->GetPitch() >= formerHeight && sign->GetPosition() < stretch.to)
            static_cast<CMeasureSimplePosChunk&>(*sign).SetPitch(
                std::max(sign->GetPitch(), std::min(sign->GetPitch() + text.GetHeight() - formerHeight,
                                                    text.GetHeight() + GapBetweenSigns)));
    }
}

/// The further lines of a direction stand beyond its first one, and so do later verses. They go on with it, but a name
/// keeps its place.
template <class Condition>
void PushTextsBeyond(const LooseSign& text, int32_t formerHeight, Condition isLoose)
{
    const Stretch& stretch = text.GetStretches().front();
    const int outwards = text.IsBelow() ? -1 : 1;
    for (const auto& chunk : stretch.measure->GetChunks()) {
        const bool isBeyond = outwards * (chunk->GetPitch() - formerHeight) > 0 && chunk->GetId() != text.GetId();
        if (chunk->tag != tags::Text || !isBeyond || !isLoose(*chunk))
            continue;
        LooseSign beyond(static_cast<CMeasureSimplePosChunk&>(*chunk));
        const Stretch& own = beyond.GetStretches().front();
        if (own.from < stretch.to && own.to > stretch.from && !beyond.IsName())
            beyond.MoveOutwards(std::max(outwards * (text.GetOuterEdge() - beyond.GetInnerEdge()), 0));
    }
}

} // namespace

LooseSigns::LooseSigns(const CPart& part, const SignsAtHeads& atHeads)
{
    ForEachSign(part, [&](const LooseSign& sign) {
        if (atHeads.HasFingering(sign.GetId()))
            return;
        std::set<int32_t> marks = FindMarksBetween(sign);
        const int32_t reach = FindReach(sign, marks);
        signs[sign.GetId()] = {std::move(marks), reach, FindGapToNextStaff(sign)};
    });
}

void LooseSigns::GiveWay(const CPart& part) const
{
    constexpr int32_t LeastGap = Steps(0.5); // What is nearer to the next staff looks as if it touched its notes.
    ForEachSign(part, [&](LooseSign& sign) {
        const auto found = signs.find(sign.GetId());
        if (found == signs.end())
            return;
        const Before& before = found->second;
        const int outwards = sign.IsBelow() ? -1 : 1;
        const int32_t reach = FindReach(sign, before.marksBetween);
        const int32_t formerHeight = sign.GetHeight();
        if (!sign.IsPlacedByLayout()) {
            const int32_t growth = outwards * (reach - before.reach);
            const int32_t overlap = outwards * (reach - sign.GetInnerEdge());
            if (growth > 0 && overlap > -GapBetweenSigns)
                sign.MoveOutwards(std::clamp(overlap + (sign.IsName() ? 0 : GapBetweenSigns), 0, growth));
        }
        const int32_t room = outwards * (sign.GetInnerEdge() - reach) - GapBetweenSigns;
        if (const int32_t gap = room > 0 ? FindGapToNextStaff(sign) : LeastGap; gap < LeastGap)
            sign.MoveOutwards(-std::clamp(std::min(before.gapToNextStaff, GapBetweenSigns) - gap, 0, room));
        if (!sign.IsWord() || sign.GetHeight() == formerHeight)
            return;
        PushTextsBeyond(sign, formerHeight, [&](const auto& text) { return signs.count(text.GetId()) != 0; });
        if (!sign.IsBelow())
            LiftTemposOver(sign, formerHeight, before.marksBetween);
    });
}

} // namespace vx
