// The barlines of StaffSymbols.h, and what stands at them.
#include "Score/Drawing/StaffSymbols.h"

#include "Framework/Core/String.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/SignTable.h"

#include <algorithm>

namespace vx {

namespace {

// In layout units
constexpr int ThickStroke = 274;
constexpr int StrokeGap = 200;

// In staff spaces: an ending's bracket stands above the staff
constexpr double EndingHookEnd = double(LowestEnding) / Steps(2);
constexpr double EndingTop = EndingHookEnd + double(HeightOfEnding) / Steps(2);
constexpr int EndingOpeningLength = 4;
// Negated by DrawEnding, so that the closing arm runs back to the left.
constexpr int EndingClosingLength = 2;

/// A repeat that starts a line follows the clef and the key; at the end of the line before, only what precedes it
/// shows.
uint32_t KindToDraw(uint32_t kind, bool atLineStart, bool atLineEnd)
{
    using Barline = CBarlineChunk;
    if (kind == Barline::None || kind > Barline::FinalStartRepeat)
        return Barline::None;
    if (atLineStart)
        return Barline::Single;
    switch (kind) {
    case Barline::StartRepeat:
        return atLineEnd ? Barline::Single : Barline::StartRepeat;
    case Barline::EndAndStartRepeat:
        return atLineEnd ? Barline::EndRepeat : Barline::EndAndStartRepeat;
    // In mid-line the start repeat wins over the double line; at the line's end only the double
    // line is left. Neither this kind nor FinalStartRepeat comes out of here, so DrawBarline does
    // not test for them.
    case Barline::DoubleStartRepeat:
        return atLineEnd ? Barline::Double : Barline::StartRepeat;
    case Barline::FinalStartRepeat:
        return atLineEnd ? Barline::Final : Barline::StartRepeat;
    default:
        return kind;
    }
}

/// Paints strokes and dots through the staff lines of one line of music, where they are present at the x origin.
class BarlinePainter
{
public:
    /// The line that opens a line of music joins all its staves, whatever they say.
    BarlinePainter(ScoreDrawContext& context, bool joinAll, const std::vector<std::pair<int, int>>& words)
        : context(context), staves(&context.GetStaffRecord()), offset(context.GetXOrigin() - staves->x),
          joinAll(joinAll), words(words)
    {
        const int onPage = int(context.GetCurrentPageRecord()->staffLines.size()) - context.GetCurrentLine();
        // Strokes index onward from the current staff record, so the count stops at the last staff
        // line of the page: with 12 lines there and the current one at 10, a system of 4 staves
        // gives 2.
        count = std::min(staves->staffCount, onPage);
    }

    void DrawBarlineStroke(int left, int width) const
    {
        const int line = context.ThinStroke();
        Ink ink(*context.GetDC());
        for (int index = 0; index < count; ++index) {
            if (!staves[index].IsPresentAt(offset))
                continue;
            const StaffLineRecord& above = staves[FindJoinedStaff(index)];
            int top = above.y - line / 2;
            for (const auto& [wordsTop, wordsBottom] : words) {
                // Words cut only the gap between the two staves, kept a line's thickness off both.
                // A staff joined to none has no such gap.
                const int from = std::max(wordsTop, above.BottomY() + line);
                const int to = std::min(wordsBottom, staves[index].y - line);
                if (from >= to || &above == &staves[index])
                    continue;
                // Overlapping words leave no piece between them, and the maximum below keeps the
                // next piece from starting too high.
                if (from > top)
                    ink.FillBox(left, top, left + width, from);
                top = std::max(top, to);
            }
            ink.FillBox(left, top, left + width, staves[index].BottomY() - line / 2 + line);
        }
    }

    void DrawRepeatDots(double x) const
    {
        for (int index = 0; index < count; ++index) {
            const StaffLineRecord& staff = staves[index];
            if (!staff.IsPresentAt(offset))
                continue;
            context.UseStaffFonts(staff.lineSpacing);
            const double top = MiddleOfLine(staff.y, context.ThinStroke());
            // The second and third spaces from the top, on both sides of a five-line staff's
            // middle line.
            context.PutDot(x, top + 1.5 * staff.lineSpacing);
            context.PutDot(x, top + 2.5 * staff.lineSpacing);
        }
    }

private:
    /// The staff line above that a stroke reaches up to; the same one when it is joined to none.
    int FindJoinedStaff(int index) const
    {
        if (!joinAll && !staves[index].joinedAbove)
            return index;
        for (int above = index - 1; above >= 0; --above) {
            // The staff directly above needs no leave; farther up, the first one without
            // mayBeBridged ends the search. Staves absent at this x are passed over.
            if (above < index - 1 && !joinAll && !staves[above].mayBeBridged)
                break;
            if (staves[above].IsPresentAt(offset))
                return above;
        }
        return index;
    }

    ScoreDrawContext& context;
    const StaffLineRecord* staves;
    int offset;
    bool joinAll;
    // A reference, so the caller's list must outlive the painter.
    const std::vector<std::pair<int, int>>& words; ///< from the top
    int count;
};

/// Returns how much higher than usual an ending stands, to keep clear of signs that reach up to a height.
int FindLiftOfEnding(const ScoreDrawContext& context, int signsUpTo)
{
    const StaffLineRecord& staff = context.GetStaffRecord();
    // Rows count downward, so signs above the hook's end have the smaller y: with the end at 180
    // and signs at 165 the lift is 15, with signs at 190 it is 0. A height of 0 stands for no
    // signs.
    const double hookEnd = staff.y - EndingHookEnd * staff.lineSpacing;
    return signsUpTo == 0 ? 0 : std::max(0, int(hookEnd - context.InkYOfHeight(signsUpTo)));
}

// The corners and the line between them take their top from here; they meet only if they get the
// same lift.
int TopOfEnding(const ScoreDrawContext& context, int lift)
{
    const StaffLineRecord& staff = context.GetStaffRecord();
    return staff.y - int(EndingTop * staff.lineSpacing) - lift;
}

/// The corner of an ending's bracket: a hook toward the staff at x, and an arm of some spaces to its right or left.
void DrawEndingCorner(ScoreDrawContext& context, int x, int armSpaces, int lift)
{
    const StaffLineRecord& staff = context.GetStaffRecord();
    const int thickness = context.ThinStroke();
    const int top = TopOfEnding(context, lift);
    Ink ink(*context.GetDC());
    ink.FillBox(x, top, x + thickness, staff.y - int(EndingHookEnd * staff.lineSpacing) - lift);
    ink.FillBox(x, top, x + armSpaces * staff.lineSpacing, top + thickness);
}

// Bit 0 stands for the first ending: 5, binary 101, gives " 1. 3.". The leading space keeps the
// numbers off the hook, which stands at the same x.
void DrawEndingBracket(ScoreDrawContext& context, int x, uint32_t endings, int lift)
{
    QString numbers;
    for (int number = 1; endings != 0; ++number, endings >>= 1)
        if ((endings & 1) != 0)
            numbers += QStringLiteral(" %1.").arg(number);
    const StaffLineRecord& staff = context.GetStaffRecord();
    context.PutTextLeft(x, staff.y - 2 * staff.lineSpacing - lift, ScoreFont::Endings, numbers);
    DrawEndingCorner(context, x, EndingOpeningLength, lift);
}

struct JumpWords
{
    int kind;
    const char* text;
    bool centred; ///< else it ends just behind the barline
};
constexpr JumpWords WordsOfJumps[] = {
    {CJumpChunk::DaCapoAlCoda, "d.c. al coda", false},
    {CJumpChunk::DalSegnoAlCoda, "d.s. al coda", false},
    {CJumpChunk::DaCapoAlFine, "d.c. al fine", false},
    {CJumpChunk::DaCapoAlSegno, "d.c. al segno", false},
    {CJumpChunk::Fine, "Fine", false},
    {CJumpChunk::DalSegnoAlFine, "d.s. al fine", false},
    {CJumpChunk::DaCapo, "D.C.", true},
    {CJumpChunk::DalSegno, "D.S.", true},
};

} // namespace

// A single line starts at the origin, a double one adds its second stroke to the left, and the
// kinds with a thick stroke centre that on it. DepthOfLastBarline reckons with the same positions,
// so the two must change together.
void DrawBarline(ScoreDrawContext& context, uint32_t kind, bool atLineStart, bool atLineEnd,
                 const std::vector<std::pair<int, int>>& words)
{
    kind = KindToDraw(kind, atLineStart, atLineEnd);
    if (kind == CBarlineChunk::None || !context.UseStaffFonts())
        return;
    const BarlinePainter painter(context, atLineStart, words);
    const int x = context.DeviceX(0);
    const int thin = context.ThinStroke();
    const int gap = context.StrokeForStaves(StrokeGap);
    if (kind == CBarlineChunk::Single || kind == CBarlineChunk::Double) {
        painter.DrawBarlineStroke(x, thin);
        if (kind == CBarlineChunk::Double)
            painter.DrawBarlineStroke(x - gap - thin, thin);
        return;
    }

    const int thick = context.StrokeForStaves(ThickStroke, 3);
    const int left = x - thick / 2;
    const int right = left + thick;
    // From an edge of the thick stroke across the gap and the thin stroke, then 1.6 gaps on to the
    // dots: a gap of 10 and a thin stroke of 2 make 28.
    const double toDots = gap + thin + 1.6 * gap;
    painter.DrawBarlineStroke(left, thick);
    if (kind != CBarlineChunk::StartRepeat)
        painter.DrawBarlineStroke(left - gap - thin, thin);
    if (kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat)
        painter.DrawRepeatDots(left - toDots);
    if (kind == CBarlineChunk::StartRepeat || kind == CBarlineChunk::EndAndStartRepeat) {
        painter.DrawBarlineStroke(right + gap, thin);
        painter.DrawRepeatDots(right + toDots);
    }
}

// How far a barline at a line's end reaches left of its x, in layout units: 200 + 91 = 291 for a
// double line, 137 + 291 = 428 for a final one. An end repeat adds two gaps and a quarter space
// for its dots. A single line starts at x and runs right, hence 0.
int32_t DepthOfLastBarline(uint32_t kind, int32_t staffSpace)
{
    constexpr int32_t ThinStroke = 91;
    constexpr int32_t SecondStroke = StrokeGap + ThinStroke;
    switch (KindToDraw(kind, false, true)) {
    case CBarlineChunk::Double:
        return SecondStroke;
    case CBarlineChunk::Final:
        return ThickStroke / 2 + SecondStroke;
    case CBarlineChunk::EndRepeat:
        return ThickStroke / 2 + SecondStroke + 2 * StrokeGap + staffSpace / 4;
    default:
        return 0;
    }
}

// At a line break the closing corner belongs to the end of the old line and the opening bracket to
// the start of the new one, hence the two tests. In mid-line both may stand at one barline; the
// closing hook then ends a StrokeGap before the opening one.
void DrawEnding(ScoreDrawContext& context, bool atLineStart, bool atLineEnd, uint32_t startingEndings, bool closes,
                int signsUpTo)
{
    if (!context.UseStaffFonts())
        return;
    const int lift = FindLiftOfEnding(context, signsUpTo);
    if (startingEndings != 0 && !atLineEnd)
        DrawEndingBracket(context, context.DeviceX(0), startingEndings, lift);
    if (closes && !atLineStart)
        DrawEndingCorner(context, context.DeviceX(0) - context.StrokeForStaves(StrokeGap) - context.ThinStroke(),
                         -EndingClosingLength, lift);
}

void DrawEndingLine(ScoreDrawContext& context, int from, int to, int signsUpTo)
{
    if (!context.UseStaffFonts())
        return;
    const int top = TopOfEnding(context, FindLiftOfEnding(context, signsUpTo));
    // The right edge of the closing hook, which DrawEnding sets a gap and a stroke before the
    // barline.
    const int right = context.DeviceX(to) - context.StrokeForStaves(StrokeGap);
    Ink(*context.GetDC()).FillBox(context.DeviceX(from), top, right, top + context.ThinStroke());
}

void DrawMeasureNumber(ScoreDrawContext& context, int number, NumberPlace place, std::vector<int> arcs)
{
    if (number < 1 || !context.UseStaffFonts())
        return;
    const StaffLineRecord& staff = context.GetStaffRecord();
    constexpr int HookHeight = 600; // layout units; brackets have one size on all staves
    int baseline = staff.y - NumberOfBar.bottom * staff.lineSpacing / Steps(2) -
                   (place == NumberPlace::OverBracket ? context.ToDevice(HookHeight) : 0);
    // Lowest arc first, as the number only moves up and may then run into a higher arc that it
    // cleared before. The list is a copy, so the caller's order stays.
    std::sort(arcs.begin(), arcs.end());
    for (const int height : arcs) {
        const int gap = staff.lineSpacing / 2;
        const int digitHeight = staff.lineSpacing * 5 / 4;
        const int y = static_cast<int>(context.InkYOfHeight(height));
        // The number collides when the arc lies within half a space of its digits. With a spacing
        // of 10 the gap is 5 and the digits are 12 high: at baseline 100 an arc at 97 lifts it to
        // 92, and one at 60 passes above.
        if (y < baseline + gap && y > baseline - digitHeight - gap)
            baseline = y - gap;
    }
    if (place == NumberPlace::BehindEnding)
        context.PutTextLeft(context.DeviceX(0) + staff.lineSpacing / 2.0, baseline, ScoreFont::MeasureNumbers,
                            QString::number(number));
    else
        context.PutText(context.DeviceX(0), baseline, ScoreFont::MeasureNumbers, QString::number(number));
}

void DrawJumpMark(ScoreDrawContext& context, int x, int height, int kind)
{
    if (!context.UseStaffFonts())
        return;
    const double middle = context.DeviceX(x);
    const double baseline = context.InkYOfHeight(height);
    if (kind == CJumpChunk::Segno)
        context.PutSegnoSign(middle, baseline);
    else if (kind == CJumpChunk::Coda)
        context.PutCodaSign(middle, baseline);
    else if (kind == CJumpChunk::ToCoda)
        context.PutToCoda(middle, baseline);
    // The three signs above have no row in the table, and a kind found in neither place leaves the
    // page as it is.
    for (const JumpWords& words : WordsOfJumps) {
        if (words.kind == kind && words.centred)
            context.PutText(middle, baseline, ScoreFont::JumpWords, words.text);
        else if (words.kind == kind)
            context.PutTextRight(middle + context.GetLineSpacing(), baseline, ScoreFont::JumpWords, words.text);
    }
}

} // namespace vx
