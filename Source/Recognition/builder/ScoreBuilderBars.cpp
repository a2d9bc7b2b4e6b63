// Finding the bar under a column, splitting bars, and the symbols that belong to a whole bar or to a barline.

#include "Recognition/builder/ScoreBuilder.h"

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

int CentreX(const CRect& rect) { return (rect.left + rect.right) / 2; }

/// These signs are where the music goes on from; all others are read at the end of a bar.
bool IsTarget(CJumpChunk::Kind kind) { return kind == CJumpChunk::Segno || kind == CJumpChunk::Coda; }

} // namespace

CScoreBuilder::Place CScoreBuilder::LocateBar(int system, int x) const
{
    Place place{systemFirstBars[system], nullptr, x};
    const CSystem* end = system + 1 < SystemCount() ? systemFirstBars[system + 1] : nullptr;
    while (place.offset >= place.bar->GetNominalWidth() && place.bar->GetNextSystem() != end) {
        place.offset -= place.bar->GetNominalWidth();
        place.bar = place.bar->GetNextSystem();
    }
    return place;
}

CMeasure* CScoreBuilder::VisibleMeasure(const CSystem& bar, int rank)
{
    for (const auto& measure : bar.GetMeasures())
        if (measure->IsVisible() && rank-- == 0)
            return measure.get();
    return nullptr;
}

CScoreBuilder::Place CScoreBuilder::MeasureAt(int cursor, int x) const
{
    if (cursors[cursor].system < 0)
        return {};
    Place place = LocateBar(cursors[cursor].system, ToUnits(x) - ToUnits(CursorSystem(cursor).rect.left));
    place.measure = VisibleMeasure(*place.bar, cursors[cursor].staff);
    return place;
}

int CScoreBuilder::MeasurePosition(const Place& place) const
{
    constexpr double Farthest = 1 << 24; // a bar may be very narrow
    const auto found = headers.find(place.bar);
    const int header = found == headers.end() ? 0 : found->second;
    const double position = double(place.offset - header) * MeasureWidth / (place.bar->GetNominalWidth() - header);
    return int(std::clamp(position, -Farthest, Farthest));
}

/// All measures of a bar have their position 0 at one place, so that what sounds together stands together. Behind it
/// there is always some room: positions are parts of that.
void CScoreBuilder::WidenHeader(const CSystem& bar, int width)
{
    const int widest = bar.GetNominalWidth() - bar.GetNominalWidth() / 16 - 1;
    int& header = headers[&bar];
    header = std::max(header, std::min(width, widest));
}

bool CScoreBuilder::IsSystemStartMeasure(const CMeasure& measure) const
{
    return IsSystemStartBar(measure.GetSystem());
}

bool CScoreBuilder::IsSystemStartBar(const CSystem& bar) const
{
    return std::count(systemFirstBars.begin(), systemFirstBars.end(), &bar) > 0;
}

bool CScoreBuilder::IsSystemEndBar(const CSystem& bar) const
{
    const CSystem* next = bar.GetNextSystem();
    return next == nullptr || IsSystemStartBar(*next);
}

CBarlineChunk& CScoreBuilder::NearerBarline(const Place& place)
{
    return place.offset < place.bar->GetNominalWidth() / 2 ? *place.bar->GetStartBarline()
                                                           : *place.bar->GetEndBarline();
}

// Splitting

CBarlineChunk* CScoreBuilder::SplitBarAt(int cursor, int x, int leastTrail)
{
    if (cursors[cursor].system < 0)
        return nullptr;
    const Place place = LocateBar(cursors[cursor].system, ToUnits(x));
    const int narrowest = std::max(ToUnits(CursorSystem(cursor).staves.front().rect.Height() / 2), 1);
    const int trail = place.bar->GetNominalWidth() - place.offset;
    if (place.offset < narrowest)
        return place.bar->GetStartBarline().get();
    if (trail < narrowest || (IsSystemEndBar(*place.bar) && trail < ToUnits(leastTrail)))
        return place.bar->GetEndBarline().get();
    return CutBar(place).GetStartBarline().get();
}

CSystem& CScoreBuilder::CutBar(const Place& place)
{
    CSystem& left = *place.bar;
    const int width = left.GetNominalWidth();
    const int32_t barlineId = NextId();
    CSystem& right = part->GetSystemManager().CreateBarWithoutMeasures(NextId(), barlineId, left.GetIndex() + 1, true);
    for (const auto& old : left.GetMeasures()) {
        CMeasure& added = CMeasure::AttachTo(std::make_unique<CMeasure>(NextId()), right, old->GetStaff());
        for (int param = 0; param < CMeasure::ParamCount; ++param)
            added.SetParam(CMeasure::Param(param), old->GetParam(CMeasure::Param(param)));
        added.SetVisible(old->IsVisible());

        RecogRect before = old->GetRecogRect(), behind = before;
        before.rect.right = behind.rect.left += int(int64_t{place.offset} * behind.rect.Width() / width);
        old->SetRecogRect(before);
        added.SetRecogRect(behind);
    }
    left.SetWidth(place.offset);
    right.SetWidth(width - place.offset);
    WidenHeader(left, std::exchange(headers[&left], 0));
    return right;
}

// At barlines

void CScoreBuilder::MarkEnding(int cursor, const CRect& rect, bool hasStartHook, bool hasEndHook, unsigned bits)
{
    constexpr unsigned AllEndings = 0xFF;
    const auto closesRepeat = [](const CBarlineChunk& barline) {
        return barline.GetKind() == CBarlineChunk::EndRepeat || barline.GetKind() == CBarlineChunk::EndAndStartRepeat;
    };
    const CBarlineChunk* first = nullptr;
    if (const Place start = MeasureAt(cursor, rect.left); start.bar != nullptr) {
        CBarlineChunk& barline = NearerBarline(start);
        if (hasStartHook) {
            barline.SetEndingNumbers(bits & AllEndings ? bits & AllEndings : AllEndings);
            first = &barline;
        }
        else if (&barline == start.bar->GetStartBarline().get() && IsSystemStartBar(*start.bar) && bits == 0 &&
                 !closesRepeat(barline)) {
            barline.SetEndingCloses(false); // The line before has begun it.
        }
    }
    const Place end = MeasureAt(cursor, rect.right);
    if (end.bar == nullptr)
        return;
    CBarlineChunk& nearer = NearerBarline(end);
    CBarlineChunk& last = &nearer == first ? *end.bar->GetEndBarline() : nearer;
    // Without a hook a last ending is over where its line ends, while a first one may go on in the next system. What
    // has not even begun here may be no ending at all: if it is one, the next line says so.
    const RecogStaff& staff = CursorStaff(cursor);
    const bool mayGoOn = hasStartHook && rect.right > staff.rect.right - 2 * staff.Space() && (bits == 0 || bits & 1) &&
                         !closesRepeat(last);
    if (hasEndHook || !mayGoOn)
        last.SetEndingCloses(true);
}

void CScoreBuilder::MarkAsDoubtful(int cursor, const CRect& rect)
{
    if (const Place place = MeasureAt(cursor, CentreX(rect)))
        place.measure->SetDoubtful();
}

/// Words such as "D.C. al Fine" are often wider than their bar: some prints let them end at the barline, others set
/// their middle above it.
CBarlineChunk& CScoreBuilder::BarlineOfInstruction(const Place& middle, int cursor, const CRect& words)
{
    if (const bool crossesStart = middle.offset < ToUnits(words.Width()) / 2; !crossesStart)
        return *middle.bar->GetEndBarline();
    const auto distance = [](const Place& place) {
        return std::min(place.offset, place.bar->GetNominalWidth() - place.offset);
    };
    const Place end = MeasureAt(cursor, words.right);
    return NearerBarline(end && distance(end) < distance(middle) ? end : middle);
}

CJumpChunk* CScoreBuilder::AddJump(int cursor, const CRect& rect, int code)
{
    const Place place = MeasureAt(cursor, CentreX(rect));
    if (!place)
        return nullptr;
    const auto kind = CJumpChunk::Kind(code);
    CBarlineChunk& barline = IsTarget(kind) ? NearerBarline(place) : BarlineOfInstruction(place, cursor, rect);
    // "To Coda" is written with the sign of the coda.
    if (barline.HasJump(kind) || (kind == CJumpChunk::Coda && barline.HasJump(CJumpChunk::ToCoda)))
        return nullptr;
    if (CJumpChunk* sign = barline.FindJumpByKind(CJumpChunk::Coda); sign != nullptr && kind == CJumpChunk::ToCoda)
        barline.RemoveJump(*sign);
    CJumpChunk& jump = barline.AddJump(std::make_unique<CJumpChunk>(NextId(), kind));
    // It may have to stand above an ending.
    if (cursors[cursor].staff == 0 && rect.bottom < CursorStaff(cursor).rect.top)
        jump.SetPlace(HeightOfRow(cursor, rect.bottom), 0);
    return &jump;
}

// Whole measures and bars

void CScoreBuilder::AddMeasureRepeat(int cursor, const CRect& rect, bool onlyIfEmpty)
{
    if (const Place place = MeasureAt(cursor, CentreX(rect)); place && (!onlyIfEmpty || place.measure->IsEmpty()))
        place.measure->SetRepeatLast(true);
}

void CScoreBuilder::AddMultiMeasureRest(int cursor, const CRect& rect, int barCount)
{
    if (const Place place = MeasureAt(cursor, CentreX(rect)); place.bar != nullptr)
        place.bar->SetMultiRestCount(barCount);
}

} // namespace vx
