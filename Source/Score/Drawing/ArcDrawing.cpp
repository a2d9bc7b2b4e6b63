// Slurs and ties on the page: their pieces with hit items, handles and curves.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace vx {

namespace {

using Arc = CArcChunkData;
/// Start, two control points and end, each an x in the staff line and a height.
using Curve = std::array<CPoint, 4>;

/// Returns the point of the curve at this share of the way.
CPoint PointAt(const Curve& curve, double share)
{
    const auto blend = [&](int32_t CPoint::*coordinate) {
        const auto between = [](double from, double to, double way) { return from + (to - from) * way; };
        const double left = between(curve[0].*coordinate, curve[1].*coordinate, share);
        const double middle = between(curve[1].*coordinate, curve[2].*coordinate, share);
        const double right = between(curve[2].*coordinate, curve[3].*coordinate, share);
        return static_cast<int32_t>(between(between(left, middle, share), between(middle, right, share), share));
    };
    return {blend(&CPoint::x), blend(&CPoint::y)};
}

/// Returns the share of the way along the curve where it reaches x.
double ShareAtX(const Curve& curve, int32_t x)
{
    double before = 0;
    double behind = 1;
    for (int step = 0; step < 12; ++step) {
        const double middle = (before + behind) / 2;
        (PointAt(curve, middle).x < x ? before : behind) = middle;
    }
    return before;
}

/// Returns the height of the curve at x, which lies between its ends.
int32_t HeightAtX(const Curve& curve, int32_t x) { return PointAt(curve, ShareAtX(curve, x)).y; }

/// All pieces of a slur in one line draw the same curve, and each shows its own stretch of it. Over the end of a line
/// the slur is divided, and each part bends like a slur of its own.
class CSlurChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    uint32_t GetCommandId() const override { return commands::PaletteSlur; }

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        const Curve curve = ComputeCurve(0, 0);
        const auto [lower, upper] = std::minmax({curve[0].y, curve[1].y, curve[2].y, curve[3].y});
        AddBand(items, x, unit, flags, lower, upper);
    }

    /// The kind of a handle is the index of its point.
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override
    {
        const SpannerStretch stretch = GetStretch(item);
        const Curve curve = ComputeCurve(stretch.start, stretch.end);
        const auto addPair = [&](Arc::PointIndex end, Arc::PointIndex control) {
            PaintItem& endHandle = AddHandle(handles, curve[end].x, curve[end].y, end);
            endHandle.LinkPartner(AddHandle(handles, curve[control].x, curve[control].y, control));
        };
        if (IsFirstPiece())
            addPair(Arc::Start, Arc::FirstControl);
        if (IsLastPiece())
            addPair(Arc::End, Arc::SecondControl);
    }

    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override
    {
        // This piece and its handle end when a marker leaves their bar.
        CSlurChunkData& slur = GetSlur();
        const StaffLine& line = handle.GetStaffLine();
        const int32_t unit = line.GetStaffSpace();
        const size_t index = handle.kind;
        if (index == Arc::Start) {
            slur.SetEndHeight(transaction, true, height);
            slur.GetStartMarker()->MoveToX(transaction, line, x - slur.GetStartExtension(unit));
            slur.BringEndToNote(transaction, *slur.GetStartMarker());
        }
        else if (index == Arc::End) {
            slur.SetEndHeight(transaction, false, height);
            slur.GetEndMarker()->MoveToX(transaction, line, x - slur.GetEndExtension(unit));
            slur.BringEndToNote(transaction, *slur.GetEndMarker());
        }
        else {
            // A slur is never straight: its control points keep a step from its ends.
            const bool first = index == Arc::FirstControl;
            const int32_t inwards = (x - handle.GetPartner()->x) * (first ? 1 : -1);
            const int32_t rise = height - slur.GetPoints()[first ? Arc::Start : Arc::End].y;
            const int32_t bend = rise > 0 ? std::max(rise, HeightOfStep) : std::min(rise, -HeightOfStep);
            slur.SetPointWithUndo(transaction, index, {std::max(inwards, 0), bend});
        }
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const SpannerStretch stretch = GetStretch(item);
        const Curve curve = GetDrawnCurve(item);
        const ChunkColour colour(context, drawFlags | DrawAsSlur, GetVoice());
        DrawArc(context, curve, stretch.clipLeft, stretch.clipRight);
    }

    Curve GetDrawnCurve(const HitItem& item) const
    {
        const SpannerStretch stretch = GetStretch(item);
        Curve curve = ComputeCurve(stretch.start, std::max(stretch.start, stretch.end));
        if (curve[2].x < curve[1].x)
            curve[1].x = curve[2].x = (curve[1].x + curve[2].x) / 2;
        for (CPoint* control : {&curve[1], &curve[2]})
            control->x = std::clamp(control->x, curve[0].x, curve[3].x);
        return IsFirstPiece() && IsLastPiece() ? curve : GetPartInLine(curve, item);
    }

private:
    CSlurChunkData& GetSlur() const { return static_cast<CSlurChunkData&>(GetData()); }

    Curve GetPartInLine(const Curve& whole, const HitItem& item) const
    {
        const CSlurChunkData& slur = GetSlur();
        const HitItem& first = GetOutermostInLine(item, true);
        const HitItem& last = GetOutermostInLine(item, false);
        const bool startsHere = &first.GetChunk() == slur.GetFirstPiece();
        const bool endsHere = &last.GetChunk() == slur.GetLastPiece();
        if (startsHere && endsHere)
            return whole;
        const int32_t left =
            startsHere ? whole[0].x : static_cast<const CSlurChunk&>(first.GetChunk()).GetStretch(first).clipLeft;
        const int32_t right =
            std::max(endsHere ? whole[3].x : static_cast<const CSlurChunk&>(last.GetChunk()).GetStretch(last).clipRight,
                     left + 1);
        const int32_t length = right - left;
        return PutBetween(startsHere || endsHere
                              ? HalfOfSlur(slur.GetPoints(), startsHere, length)
                              : MiddleOfSlur(slur, slur.IsBelow(), item.GetStaffLine().FirstMeasure(),
                                             item.GetStaffLine().LastMeasure(), length),
                          left, right);
    }

    Curve ComputeCurve(int32_t startX, int32_t endX) const { return PutBetween(GetSlur().GetPoints(), startX, endX); }

    static Curve PutBetween(const Curve& points, int32_t startX, int32_t endX)
    {
        const CPoint start(startX, points[Arc::Start].y);
        const CPoint end(endX, points[Arc::End].y);
        return {start, CPoint(start.x + points[Arc::FirstControl].x, start.y + points[Arc::FirstControl].y),
                CPoint(end.x - points[Arc::SecondControl].x, end.y + points[Arc::SecondControl].y), end};
    }
};

/// A tie takes its shape from its notes and from its length in the line, so one across the end of a line is two arcs.
class CTieChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    // The user reaches a tie through its first note.
    bool IsCommandEnabled(const HitItem&, const ToolQuery&) const override { return false; }
    void AddDisplayItems(PaintItemList&, const HitItem&) override {}

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        const CTieChunkData& tie = GetTie();
        const int32_t start = HeightBeside(tie.GetStartPosition());
        const int32_t end = HeightBeside(tie.GetEndPosition());
        const int32_t bend = tie.ArcHeight(unit, tie.GetTotalLength());
        const auto [lower, upper] = std::minmax({start, start + bend, end + bend, end});
        AddBand(items, x, unit, flags, lower, upper);
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        if (!IsDrawn())
            return;
        const ChunkColour colour(context, drawFlags, GetVoice());
        DrawArc(context, GetDrawnCurve(item), item.left, item.right);
    }

    bool IsDrawn() const { return GetTie().IsComplete(); }

    /// Only for one that is drawn.
    Curve GetDrawnCurve(const HitItem& item) const
    {
        const CTieChunkData& tie = GetTie();
        const int32_t unit = item.GetStaffSpace();
        const HitItem& first = GetOutermostInLine(item, true);
        const HitItem& last = GetOutermostInLine(item, false);
        const bool startsHere = &first.GetChunk() == tie.GetFirstPiece();
        const bool endsHere = &last.GetChunk() == tie.GetLastPiece();

        // The items reach from stem to stem; the arc keeps clear of a head that lies between them.
        const auto inset = [&](bool pastHead) { return pastHead ? unit * 6 / 5 : unit / 5; };
        int32_t right = endsHere ? last.right - inset(LiesLeftOfStem(*tie.GetEndNote()))
                                 : static_cast<const CTieChunk&>(last.GetChunk()).GetStretch(last).clipRight;
        int32_t left = startsHere ? first.left + inset(!LiesLeftOfStem(*tie.GetStartNote()))
                                  : std::min(first.left + FindLeftInLine(first, unit), right - unit);
        if (const int32_t end = last.right - RoomOfAccidentals(unit); endsHere && end > left + unit)
            right = std::min(right, end);
        if (const int32_t start = first.left + RoomOfDots(unit); startsHere && start < right - 2 * unit)
            left = std::max(left, start);
        const int32_t withHead = unit * 7 / 4; // Without it an arc is left that can be seen.
        if (endsHere && right > left + withHead && MeetsHeadBeside(*tie.GetEndNote(), false))
            right = std::min(right, last.right - inset(true));
        if (startsHere && right > left + withHead && MeetsHeadBeside(*tie.GetStartNote(), true))
            left = std::max(left, first.left + inset(true));
        const int32_t length = std::max(right - left, 0);
        const int32_t bend = tie.ArcHeight(unit, last.right - (startsHere ? first.left : left));
        const int32_t start = HeightBeside(tie.GetStartPosition());
        const int32_t end = HeightBeside(tie.GetEndPosition());
        return {CPoint(left, start), CPoint(left + length / 3, start + bend),
                CPoint(left + length - length / 3, end + bend), CPoint(left + length, end)};
    }

private:
    const CTieChunkData& GetTie() const { return static_cast<const CTieChunkData&>(GetData()); }

    /// The numbers of a tablature do, too.
    static bool LiesLeftOfStem(const CNoteBaseChunk& note)
    {
        return note.tag != tags::Note || static_cast<const CNoteChunk&>(note).IsLeftOfStem();
    }

    /// A tie ends before the accidentals that the other notes have where it arrives. Returns their room from the stem.
    int32_t RoomOfAccidentals(int32_t unit) const
    {
        const CNoteBaseChunk& end = *GetTie().GetEndNote();
        const int32_t arrives = GetTie().GetEndPosition() + (GetTie().IsBelow() ? -1 : 1);
        int32_t quarters = 0;
        for (const CStemChunk* stem : end.GetVerticalEvent()->CollectStems()) {
            for (const auto& note : stem->GetNotes()) {
                const CNoteChunk::AccidentalExtents sign = note->GetAccidentalExtents();
                if (sign.width != 0 && !stem->IsHidden() && arrives < note->GetPosition() + sign.above &&
                    arrives > note->GetPosition() - sign.below)
                    quarters = std::max(quarters, sign.width - note->GetAccidentalX());
            }
        }
        if (quarters == 0)
            return 0;
        return end.GetStem()->GetX(unit) - end.GetVerticalEvent()->GetLinearX() +
               HeadWidth(unit, false) * quarters / HeadQuarters + unit / 4;
    }

    /// In a chord with seconds a head across the stem, on this side of it, may stand where the tie meets its own one.
    bool MeetsHeadBeside(const CNoteBaseChunk& note, bool onRight) const
    {
        const auto* own = dynamic_cast<const CNoteChunk*>(&note);
        if (own == nullptr || own->IsLeftOfStem() != onRight)
            return false;
        const int32_t height = own->GetPosition() + (GetTie().IsBelow() ? -1 : 1);
        const auto& notes = own->GetStem()->GetNotes();
        return std::any_of(notes.begin(), notes.end(), [&](const auto& other) {
            return other->IsLeftOfStem() != own->IsLeftOfStem() && std::abs(other->GetPosition() - height) <= 1;
        });
    }

    /// A tie begins behind a dot that stands at its height. Returns the room of the dots from the stem.
    int32_t RoomOfDots(int32_t unit) const
    {
        constexpr int32_t Near = HeightOfStep * 3 / 4;
        const auto* stem = dynamic_cast<const CStemChunk*>(GetTie().GetStartNote()->GetStem());
        if (stem == nullptr || stem->GetDots() == 0)
            return 0;
        const CStemChunk::DotPlaces dots = stem->FindDotPlaces(unit);
        const int32_t start = HeightBeside(GetTie().GetStartPosition());
        const bool meets = std::any_of(dots.positions.begin(), dots.positions.end(),
                                       [&](int position) { return std::abs(position * HeightOfStep - start) < Near; });
        return meets ? dots.x + stem->GetDots() * unit * 3 / 4 : 0;
    }

    int32_t HeightBeside(int32_t notePosition) const
    {
        constexpr int32_t Distance = HeightOfStep * 9 / 8;
        return notePosition * HeightOfStep + (GetTie().IsBelow() ? -Distance : Distance);
    }

    /// Returns where the end of a tie begins that comes from the line before. The figures of a metre are a little wider
    /// than their room.
    static int32_t FindLeftInLine(const HitItem& piece, int32_t unit)
    {
        const CMeasure& measure = *static_cast<const CLongChunk&>(piece.GetChunk()).GetMeasure();
        return measure.GetContentLeft() + (measure.GetSystem().BeginsTimeSignature() ? unit / 2 : -unit / 8);
    }
};

} // namespace

std::vector<int> FindArcsAt(const StaffLine& line, int x)
{
    std::vector<int> heights;
    for (const CMeasure* measure : line.GetMeasures()) {
        for (const CLongChunk* piece : measure->GetPieces()) {
            const HitItem* item = piece->FindHandleItem(&line);
            if (item == nullptr || x < item->left || x > item->right)
                continue;
            Curve curve = {};
            if (const auto* slur = dynamic_cast<const CSlurChunk*>(piece))
                curve = slur->GetDrawnCurve(*item);
            else if (const auto* tie = dynamic_cast<const CTieChunk*>(piece); tie != nullptr && tie->IsDrawn())
                curve = tie->GetDrawnCurve(*item);
            if (x > curve[Arc::Start].x && x < curve[Arc::End].x)
                heights.push_back(HeightAtX(curve, x));
        }
    }
    return heights;
}

std::unique_ptr<CLongChunk> CSlurChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CSlurChunk>(*this, measure);
}

std::unique_ptr<CLongChunk> CTieChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CTieChunk>(*this, measure);
}

} // namespace vx
