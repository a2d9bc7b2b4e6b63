// The dynamic marks: their sizes, their moments, and the strokes of the letters m, p, f and s.

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/marks/Symbol.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"

#include <cmath>

namespace vx {

namespace {

constexpr double StrokeInk = 0.8;      // spaces, in the column of an upright stroke
constexpr double StrokeOfM = 0.6;      // those are shorter, and in some fonts thin
constexpr double SuddenWidening = 3.3; // pixels; the inside of a bowl does not, the gap between two letters does
constexpr double MostInkOfF = 0.45;    // of its box; a chord on ledger lines has more
constexpr int LeastBowlRows = 4;

/// The tests for the letters in one glyph.
class Letters
{
public:
    explicit Letters(const MeasuredGlyph& glyph)
        : image(glyph.image), box(glyph.box), middle(box.Center()), s(glyph.staff.Space())
    {}

    /// The left half, or a little more, holds three strokes of one height.
    bool BeginsWithM() const
    {
        const Profile ink = image.Columns({box.left, box.top, middle.x + s / 2, box.bottom});
        int strokes = 0, previous = 0, top = 0;
        for (int i = 2; i < box.Width() / 2 + (strokes < 3 ? s / 4 : 0); ++i) {
            if (ink[i] == 0 && (strokes == 1 || strokes == 2))
                return false;
            if (!IsPeak(ink, i, int(StrokeOfM * s)) || (strokes > 0 && i - previous <= 0.3 * s))
                continue;
            if (strokes == 0)
                top = BlackFrom(box.left + i, box.top).start;
            else if (std::abs(BlackFrom(box.left + (i + previous) / 2, top).start - top) > 0.3 * s)
                return false;
            ++strokes, previous = i;
        }
        return strokes == 3;
    }

    /// A stem whose left edge runs down to the left, and right of it a closed bowl in the upper part.
    bool IsP(CRect part) const
    {
        Profile ink = image.Columns(part);
        if (ink.Size() <= 2)
            return false;
        ink.counts[0] = ink.counts[1] = 0;
        ink.counts.erase(std::find(ink.counts.begin() + 2, ink.counts.end(), 0), ink.counts.end());
        part.right = part.left + ink.Size();

        const int stem = ink.IndexOfMax({2, ink.Size() - 2}), least = int(StrokeInk * s);
        int bowl = 0;
        for (int j = stem + 1; j < ink.Size(); ++j)
            if (IsPeak(ink, j, int(0.8 * least)) && j - std::max(stem, bowl) > 0.5 * s) {
                if (bowl > 0)
                    return false;
                bowl = j;
            }
        return ink[stem] >= least && bowl > 0 && HasBowl(part, part.left + stem, part.left + bowl) && LeansRight(part);
    }

    /// An unbroken stroke that begins with a hook at the top right.
    bool EndsWithF() const
    {
        const ProfileStats rows = image.RowProfile({(box.left + middle.x) / 2, box.top, box.right, box.bottom});
        int badRows = 0;
        for (int y = box.top; y < box.top + 0.5 * s; ++y)
            badRows += HasInkBeforeHook(y);
        return rows.min > 0 && badRows <= 0.3 * s && (rows.min >= 0.3 * s || IsThickStroke());
    }

    /// Below the crossbars of an ff there are just two strokes. A note on ledger lines with its sharp has more or
    /// fewer.
    bool HasTwoLegs() const
    {
        const int first = middle.y, end = middle.y + box.Height() / 4;
        int rowsWithTwo = 0;
        for (int y = first; y < end; ++y) {
            int strokes = 0;
            for (Run run = image.BlackRunFrom(box.left, y); run.black && run.start < box.right;
                 run = image.BlackRunFrom(run.end, y))
                ++strokes;
            rowsWithTwo += strokes == 2;
        }
        return 3 * rowsWithTwo >= 2 * (end - first);
    }

    bool BeginsWithS() const
    {
        const CRect part = PartOfS();
        const auto fits = [&](int pixels, double most) { return pixels >= 0.8 * s && pixels <= most * s; };
        return fits(part.Width(), 1.4) && fits(part.Height(), 1.5) && HasWaist(part);
    }

    bool IsFP() const
    {
        CRect p(middle.x, box.top, box.right, box.bottom);
        if (const Run run = image.RowRunAt(middle.x, box.bottom - 1); !run.black && run.end < box.right)
            p.left = run.end;
        for (int y = box.top; y < box.bottom; ++y)
            if (const Run run = image.RowRunAt(box.right, y); run.black || box.right - run.start < 0.1 * s) {
                p.top = y;
                break;
            }
        while (p.bottom > p.top && image.BlackCount(CRect(p.left, p.bottom, p.right, p.bottom + 1)) == 0)
            --p.bottom;
        const Profile f = image.Columns({box.left, box.top, p.left, box.bottom});
        const auto leaps = [&](int left, int right) { return right - left > s; };
        return IsP(p) && std::adjacent_find(f.counts.begin(), f.counts.end(), leaps) == f.counts.end();
    }

    /// The letters part a little right of the middle. The hook of the second may lie in the bowl of the first, so that
    /// no light column tells where.
    bool IsPP() const
    {
        bool hasFirst = false, hasSecond = false;
        for (int border = middle.x; border < (middle.x + box.right) / 2; ++border) {
            hasFirst = hasFirst || IsP({box.left, box.top, border, box.bottom});
            hasSecond = hasSecond || IsP({border, box.top, box.right, box.bottom});
        }
        return hasFirst && hasSecond;
    }

    /// The strokes of a first p, with the hook of the second, can pass for an m.
    bool IsMP() const { return BeginsWithM() && IsP({middle.x, box.top, box.right, box.bottom}) && !IsPP(); }

private:
    static bool IsPeak(const Profile& ink, int i, int least)
    {
        return ink[i] >= std::max(least, ink.Max({i - 2, i + 3}));
    }

    Run BlackFrom(int x, int y) const
    {
        const Run run = image.ColumnRunAt(x, y);
        return run.black ? run : image.ColumnRunAt(x, run.end);
    }

    bool HasBowl(const CRect& part, int stem, int bowl) const
    {
        const int middleRow = part.Center().y;
        const Run side = image.ColumnRunAt(bowl, middleRow);
        const int bottom = side.black ? side.end : side.start;
        if (bottom > middleRow + part.Height() / 4 || bottom <= part.top ||
            image.ColumnRunAt(bowl, bottom).end < part.bottom - 0.3 * s)
            return false;

        const int y = (bottom + part.top) / 2;
        Run inside = image.RowRunAt((stem + bowl) / 2, y);
        if (inside.black) {
            const bool isStem = std::abs(inside.Middle() - stem) < std::abs(inside.Middle() - bowl);
            inside = image.RowRunAt(isStem ? inside.end : inside.start - 1, y);
        }
        return inside.start > stem && inside.end <= part.right && IsClosedInside(part, inside, bottom);
    }

    /// Walks up through the paper inside a bowl.
    bool IsClosedInside(const CRect& part, Run before, int bottom) const
    {
        const int x = before.Middle();
        int streak = 0, widthSum = 0, widenings = 0;
        for (int y = bottom; y > part.top && streak <= 0.8 * s; --y) {
            const Run run = image.RowRunAt(x, y);
            if (run.black && streak >= LeastBowlRows - 1)
                break;
            if (run.black)
                streak = widthSum = 0;
            else {
                widenings += run.start <= before.start && run.end >= before.end && run.Length() > before.Length();
                if (run.start < part.left || widenings > 0.6 * s ||
                    (streak >= LeastBowlRows && run.Length() > double(widthSum) / streak + SuddenWidening))
                    return false;
                ++streak, widthSum += run.Length();
            }
            before = run;
        }
        const bool isOpenAbove = image.BlackCount(CRect(x, part.top, x + 1, (part.top + bottom) / 2)) == 0; // as a y is
        return streak >= LeastBowlRows && !isOpenAbove;
    }

    bool LeansRight(const CRect& part) const
    {
        int backSteps = 0;
        for (int y = part.Center().y, before = part.left; y < part.bottom; ++y) {
            const Run run = image.RowRunAt(part.left, y);
            const int edge = run.black ? part.left : run.end;
            backSteps += edge > before;
            before = edge;
        }
        return backSteps <= 0.2 * s;
    }

    /// Whether one of the top rows holds more in its left half than the tip of another letter.
    bool HasInkBeforeHook(int y) const
    {
        const Run first = image.RowRunAt(box.left, y);
        if (!first.black && first.end > middle.x)
            return false;
        const Run ink = first.black ? first : image.RowRunAt(first.end, y);
        const int nextInk = image.RowRunAt(ink.end, y).end;
        return ink.Length() >= 0.3 * s || nextInk <= middle.x || (!first.black && nextInk >= box.right - 0.5 * s);
    }

    bool IsThickStroke() const
    {
        int sum = 0, rows = 0, widest = 0;
        Run run = image.BlackRunUpTo(box.right, box.top);
        for (int y = box.top + 1; run.black; ++y) {
            sum += run.Length(), ++rows, widest = std::max(widest, run.Length());
            if (y > box.bottom)
                break;
            const Run below = image.RowRunAt(run.start, y);
            run = below.black ? below : image.RowRunAt(run.Middle(), y);
        }
        return rows > 0 && sum / rows >= int(0.3 * s) && widest >= int(0.4 * s);
    }

    /// Empty when the left half is something else.
    CRect PartOfS() const
    {
        CRect part(box.left, box.top, middle.x, box.bottom);
        const int quarter = (box.left + middle.x) / 2;
        const auto paperEnd = [&](int y) {
            const Run run = image.RowRunAt(box.left, y);
            return run.black ? 0 : run.end;
        };
        while (part.top < box.bottom &&
               (paperEnd(part.top) > quarter ||
                image.BlackCount(CRect(box.left, part.top, middle.x, part.top + 1)) <= 0.2 * s))
            ++part.top;

        part.bottom = box.top;
        for (int y = part.top + s / 2, farthest = 0; y < box.bottom; ++y) {
            if (paperEnd(y) > farthest)
                farthest = paperEnd(y), part.bottom = y;
            if (farthest > quarter || box.bottom - y < 0.2 * s)
                break;
        }

        const int gapFrom = int(middle.x - 0.3 * s);
        const Profile gap = image.Columns({gapFrom, part.top, middle.x, part.bottom});
        int lightest = gap.LastBelow(gap.min + 1);
        while (lightest > 0 && gap[lightest - 1] == gap.min)
            --lightest;
        part.right = gapFrom + lightest;

        const int half = (box.left + part.right) / 2;
        if (const Profile ink = image.Columns({half, part.top, part.right, part.bottom}); ink.min == 0) {
            const int empty = int(std::find(ink.counts.begin(), ink.counts.end(), 0) - ink.counts.begin());
            if (ink.Max({0, empty}) == part.Height())
                return {};
            part.right = half + empty;
        }
        while (part.Width() <= 2 * s && image.BlackCount(CRect(part.left - 1, part.top, part.left, part.bottom)) > 0)
            --part.left;
        return part;
    }

    /// No row between the bows at the top and at the bottom is wider than both, though in a bold s it may equal one.
    bool HasWaist(const CRect& part) const
    {
        int upper = 0, waist = 0, lower = 0;
        for (int y = part.top, x = part.left; y < part.bottom; ++y) {
            const Run run = image.BlackRunFrom(x, y);
            if (run.start > x && run.end > part.right + 0.2 * s)
                break;
            int& widest = y - part.top < 0.3 * s ? upper : part.bottom - y < 0.3 * s ? lower : waist;
            widest = std::max(widest, run.Length());
            x = run.start;
        }
        return upper > 0 && lower > 0 && waist <= std::max(upper, lower);
    }

    const CRunLengthImage& image;
    const CRect box;
    const CPoint middle;
    const int s;
};

using Glyph = const MeasuredGlyph&;

bool IsF(Glyph glyph)
{
    const int s = glyph.staff.Space();
    const Profile rows = glyph.image.Rows(glyph.box);
    const int thinRows = rows.Size() - rows.CountAtLeast(int(std::ceil(0.2 * s)));
    return glyph.Width() < 1.5 * glyph.Height() && glyph.image.ColumnProfile(glyph.box).max < glyph.box.Height() &&
           rows.min > 0 && rows.max >= s / 2 && thinRows <= s && glyph.Density() < MostInkOfF;
}

bool IsFF(Glyph glyph)
{
    const ProfileStats columns = glyph.image.ColumnProfile(glyph.box);
    return glyph.Width() <= 1.5 * glyph.Height() && glyph.image.RowProfile(glyph.box).min > 0 && columns.min > 0 &&
           columns.max < glyph.box.Height() - 2 && glyph.Density() >= 0.2 && Letters(glyph).HasTwoLegs();
}

bool IsP(Glyph glyph) { return glyph.features[5] != 0 && Letters(glyph).IsP(glyph.box); }
bool IsPP(Glyph glyph) { return Letters(glyph).IsPP(); }
bool IsFP(Glyph glyph) { return Letters(glyph).IsFP(); }
bool IsMP(Glyph glyph) { return Letters(glyph).IsMP(); }
bool IsMF(Glyph glyph) { return Letters(glyph).BeginsWithM() && Letters(glyph).EndsWithF(); }
bool IsSF(Glyph glyph) { return Letters(glyph).BeginsWithS() && Letters(glyph).EndsWithF(); }

} // namespace

struct CDynamicSymbol::Kind
{
    struct Range // of spaces
    {
        double least = 0, most = HUGE_VAL;
        bool Contains(double value) const { return value >= least && value <= most; }
    };

    const char* name;
    CDynaSymbolChunk::Kind scoreKind;
    Range width, height;
    bool (*hasLetters)(const MeasuredGlyph&); ///< null when size and moments are enough
    int maxDistance;
    std::vector<MomentFeatures> references;
    bool isText = false; ///< which the score has no sign for, only one that sounds the same
};

namespace {

using Mark = CDynaSymbolChunk;

// The last references of pp, mp and ff are for fonts whose letters stand closer, or farther apart, than the limit
// allows. What is narrower than an mf is an sf, whose s and f can pass for the strokes of an m.
const CDynamicSymbol::Kind DynamicKinds[] = {
    {"pp", Mark::Pp, {2.3}, {1.4}, IsPP, 60, {{290, 163, 21, 8, 0, 1}, {275, 105, 28, 8, 0, 1}}},
    {"p", Mark::P, {1, 2.8}, {1.4}, IsP, 60, {{265, 136, 66, 21, 0, 7}}},
    {"mp", Mark::Mp, {2.6, 3.8}, {1.5}, IsMP, 50, {{287, 178, 59, 12, 0, 1}, {267, 148, 43, 9, 0, 2}}},
    {"fp", Mark::Fp, {2}, {2}, IsFP, 55, {{257, 85, 64, 27, 1, 7}}},
    {"mf", Mark::Mf, {2.6}, {2}, IsMF, 62, {{253, 137, 88, 28, 1, 6}}},
    {"f", Mark::F, {1}, {2, 4}, IsF, 50, {{297, 259, 23, 24, 0, 12}}},
    {"ff",
     Mark::Ff,
     {2},
     {2.1},
     IsFF,
     25,
     {{265, 156, 11, 12, 0, 4}, {250, 164, 11, 10, 0, 0}, {285, 134, 9, 9, 0, 3}}},
    {"sf", Mark::Sf, {2}, {2}, IsSF, 60, {{262, 170, 59, 17, 17, 17}}},
    {"sfz", Mark::Sfz, {2.8}, {2.8}, nullptr, 20, {{285, 158, 34, 11, 11, 11}}},
    {"ppp", Mark::Ppp, {}, {}, nullptr, 0, {}},
    {"pppp", Mark::Pppp, {}, {}, nullptr, 0, {}},
    {"fff", Mark::Fff, {}, {}, nullptr, 0, {}},
    {"ffff", Mark::Ffff, {}, {}, nullptr, 0, {}},
    {"fz", Mark::Sfz, {}, {}, nullptr, 0, {}, true},
    {"sff", Mark::Sfz, {}, {}, nullptr, 0, {}, true},
    {"sffz", Mark::Sfz, {}, {}, nullptr, 0, {}, true},
    {"sfp", Mark::Fp, {}, {}, nullptr, 0, {}, true},
    {"rf", Mark::Sf, {}, {}, nullptr, 0, {}, true},
    {"rfz", Mark::Sfz, {}, {}, nullptr, 0, {}, true},
};

} // namespace

DynamicSymbols::DynamicSymbols(CLocMgrSet& set)
    : pp(set, DynamicKinds[0]), p(set, DynamicKinds[1]), mp(set, DynamicKinds[2]), fp(set, DynamicKinds[3]),
      mf(set, DynamicKinds[4]), f(set, DynamicKinds[5]), ff(set, DynamicKinds[6]), sf(set, DynamicKinds[7]),
      sfz(set, DynamicKinds[8]), ppp(set, DynamicKinds[9]), pppp(set, DynamicKinds[10]), fff(set, DynamicKinds[11]),
      ffff(set, DynamicKinds[12]), fz(set, DynamicKinds[13]), sff(set, DynamicKinds[14]), sffz(set, DynamicKinds[15]),
      sfp(set, DynamicKinds[16]), rf(set, DynamicKinds[17]), rfz(set, DynamicKinds[18])
{}

CDynamicSymbol* DynamicSymbols::Find(std::string_view letters) const
{
    const auto mark =
        std::find_if(all.begin(), all.end(), [&](const CDynamicSymbol* kind) { return kind->Name() == letters; });
    return mark != all.end() ? *mark : nullptr;
}

CDynamicSymbol::CDynamicSymbol(CLocMgrSet& set, const Kind& kind)
    : CSymbol(set, int(std::char_traits<char>::length(kind.name)), kind.references, kind.maxDistance), kind(kind)
{}

const char* CDynamicSymbol::Name() const { return kind.name; }

bool CDynamicSymbol::HasShape(const MeasuredGlyph& glyph) const
{
    return kind.width.Contains(glyph.Width()) && kind.height.Contains(glyph.Height()) &&
           (!kind.hasLetters || kind.hasLetters(glyph));
}

void CDynamicSymbol::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    CDynaSymbolChunk* const mark = builder.AddDynamic(cursor, GetAt(index).rect, kind.scoreKind);
    if (mark != nullptr && kind.isText)
        mark->SetName(kind.name);
}

} // namespace vx
