/*
 * Finds a beam at the end of a stem by trying many slanted bands of fixed thickness and keeping
 * those with the most ink. TraceEnd leads: for a few thicknesses a short level seed is found at
 * the stem, tilted, followed to both sides, cut back where only staff line remains, and accepted
 * if little ink lies beyond its outer edge. The steps read atTop and nearEnd, which TraceEnd sets
 * for the end it works on, so they can't run before that.
 */
#include "Recognition/beams/BeamBandTracer.h"

namespace vx {

namespace {

// Per mille
constexpr int LeastDensity = 800;
constexpr int LeastInkOfALine = 1600; // a seed has at least so much of the ink of a piece of staff line
constexpr int MostInkBeyond = 400;    // on the outer side of the beam
constexpr int EqualDensities = 10, ClearlyDenser = 100;

/// From 0 to 38 degrees
constexpr float Tangents[] = {0,       0.0349f,  0.0699f,   0.1051f,    0.1405f,    0.1763f,  0.2126f,
                              0.2493f, 0.2867f,  0.3249f,   0.364f,     0.404f,     0.4452f,  0.4877f,
                              0.5317f, 0.57735f, 0.624869f, 0.6745085f, 0.7265425f, 0.781285f};

CRect BoxOf(const SlantedBand& band)
{
    return {band.x1, std::min(band.y1, band.y2), band.x2 + 1, std::max(band.y1, band.y2) + band.thickness};
}

SlantedBand Lowered(const SlantedBand& band, int rows)
{
    return {band.x1, band.y1 + rows, band.x2, band.y2 + rows, band.thickness};
}

} // namespace

// Rounds to the nearest row and goes on past both ends, which Extend relies on. From (0, 10) to
// (9, 13), column 5 has a rise of 15 and a run of 9: (30 + 9) / 18 = 2 gives row 12.
int BeamBandTracer::Band::YAt(int x) const
{
    const int rise = (y2 - y1) * (x - x1), run = x2 - x1;
    return rise == 0 || run == 0 ? y1 : y1 + (2 * rise + (rise > 0 ? run : -run)) / (2 * run);
}

BeamBandTracer::Band BeamBandTracer::Band::Between(int left, int right) const
{
    return {{left, YAt(left), right, YAt(right), thickness}};
}

BeamBandTracer::BeamBandTracer(const CRect& stem, const StaveParams& staff, int leastRun)
    : image(*staff.image), staff(staff), stem(stem), space(staff.Space()), leastRun(leastRun)
{}

BeamBandTracer::Band BeamBandTracer::Measured(const SlantedBand& band, int toBeat) const
{
    Band measured{band};
    const CRect box = BoxOf(band);
    const bool isNear = nearEnd->Covers(box);
    if (!isNear && !image.IsOnPage(box))
        return measured;
    // Ink starts as if all were black and loses the white of each column, so it is the most that
    // the band can still reach. With 20 columns of 5 rows and 900 to beat, counting ends after the
    // column with the tenth white pixel, and the density returned is no higher than toBeat.
    const int area = measured.Extent() * band.thickness;
    int ink = area;
    // The row of each column as YAt has it, but without a division for each
    const int run = band.x2 - band.x1, rise = std::abs(band.y2 - band.y1), down = band.y1 < band.y2 ? 1 : -1;
    for (int x = band.x1, y = band.y1, rest = run; x <= band.x2 && 1000 * ink > toBeat * area; ++x, rest += 2 * rise) {
        // Without the test of run, a band of one column would never leave this loop.
        for (; run > 0 && rest >= 2 * run; rest -= 2 * run)
            y += down;
        ink -= band.thickness - (isNear ? nearEnd->BlackCount(x, y, y + band.thickness)
                                        : image.ColumnBlackCount(x, y, y + band.thickness));
    }
    measured.density = PerMille(ink, area);
    return measured;
}

std::array<BeamLine, 2> BeamBandTracer::TraceBothEnds()
{
    std::array lines{TraceEnd(CLocStem::Upper), TraceEnd(CLocStem::Lower)};
    if (lines[0].valid && lines[1].valid)
        lines[lines[0].Length() > lines[1].Length() ? 1 : 0] = {};
    return lines;
}

BeamLine BeamBandTracer::TraceEnd(CLocStem::End end)
{
    atTop = end == CLocStem::Upper;
    const int y = atTop ? stem.top : stem.bottom;
    nearEnd.emplace(image, CRect(stem.right - 2 * space, y - 3 * space, stem.left + 2 * space, y + 3 * space));
    // Leads to four thicknesses from a third to two thirds of a space: 6, 8, 10 and 12 for a space
    // of 18 and a leastRun of 4.
    const int thinnest = std::max(leastRun, space / 3), range = (4 * space + 3) / 6 - thinnest;
    Band best;
    for (int third = 0; third <= 3; ++third) {
        const Band seed = FindSeed(std::max(leastRun, thinnest + (2 * third * range + 3) / 6));
        const Band start = seed.density < 0 ? seed : FitSlope(seed);
        if (start.density < LeastDensity)
            continue;
        const Band left = Extend(EndPiece(start, -1), -1), right = Extend(EndPiece(start, +1), +1);
        const Band band = WithoutLineAtEnds({{left.x1, left.y1, right.x2, right.y2, seed.thickness}});
        if (band.Extent() < 2 * space || band.density < 0 || !CheckClearance(band))
            continue;
        // A density more than 100 higher decides alone; within 100 the larger band wins. With a
        // space of 18, a band of density 870, 55 long and 8 thick, replaces one of 930, 60 long
        // and 6 thick: it is thicker and less than a space shorter.
        const int denser = band.density - best.density, longer = band.Extent() - best.Extent();
        const bool isLarger = longer > space || (longer >= -space && band.thickness > best.thickness);
        if (best.density < 0 || denser > ClearlyDenser || (denser >= -ClearlyDenser && isLarger))
            best = band;
    }
    return best.density < 0 ? BeamLine() : BeamLine::FromPoints({best.x1, best.y1}, {best.x2, best.y2}, best.thickness);
}

/// The densest level band of a space's length that begins or ends at the end of the stem.
BeamBandTracer::Band BeamBandTracer::FindSeed(int thickness) const
{
    const int reach = space / 3, first = atTop ? stem.top - reach : stem.bottom - thickness - reach - 2;
    Band best;
    for (const int x : {stem.right - space, stem.left})
        for (int y = first; y < first + 2 * reach + (atTop ? 0 : 2); y += 2)
            if (const Band band =
                    Measured({x, y, x + space - 1, y, thickness}, std::max(best.density, LeastDensity - 1));
                band.density > best.density)
                best = band;
    // A dense band could still be a stretch of staff line, so its ink must also be 1.6 times that
    // of one.
    const bool isSeed =
        best.density >= LeastDensity && PerMille(image.BlackCount(BoxOf(best)), staff.lineInk) >= LeastInkOfALine;
    return isSeed ? best : Band();
}

// Swings a band of twice the seed's length about its end at the stem, over a few rows and with
// each tangent both ways. Only the part in the seed's columns is returned, measured afresh because
// Between drops the density.
BeamBandTracer::Band BeamBandTracer::FitSlope(const Band& seed) const
{
    const int length = 2 * seed.Extent(), reach = (2 * space + 3) / 6;
    const int first = atTop ? stem.top : stem.bottom - seed.thickness - reach;
    const bool runsLeft = (seed.x1 + seed.x2) / 2 < stem.Center().x;
    Band best;
    for (int y = first; y <= first + reach; y += 2)
        for (const float tangent : Tangents)
            for (const int sign : {-1, 1}) {
                const int drop = int(sign * length * tangent + 0.5f);
                const Band band =
                    Measured(runsLeft ? SlantedBand{seed.x2 - length + 1, y - drop, seed.x2, y, seed.thickness}
                                      : SlantedBand{seed.x1, y, seed.x1 + length - 1, y + drop, seed.thickness},
                             best.density);
                if (band.density > best.density)
                    best = band;
            }
    return best.density < 0 ? best : Measured(best.Between(seed.x1, seed.x2));
}

BeamBandTracer::Band BeamBandTracer::EndPiece(const Band& band, int direction) const
{
    const int length = (4 * space + 3) / 6;
    return Measured(direction < 0 ? band.Between(band.x1, band.x1 + length - 1)
                                  : band.Between(band.x2 - length + 1, band.x2));
}

/// Moves the piece along the beam while it stays dense, and returns where it comes to lie.
BeamBandTracer::Band BeamBandTracer::Extend(const Band& piece, int direction) const
{
    if (piece.density < LeastDensity)
        return piece;
    // Strides of half a piece make neighbours overlap: with a space of 18, a piece of 12 columns
    // moves by 6 and may shift up to 2 rows at each step.
    const int play = std::max(1, (space + 5) / 10), stride = direction * ((piece.Extent() + 1) / 2);
    for (Band current = piece;;) {
        const Band ahead = current.Between(current.x1 + stride, current.x2 + stride);
        Band best;
        for (int rows = -play; rows <= play; ++rows) {
            const Band band = Measured(Lowered(ahead, rows));
            const int denser = band.density - best.density;
            if (denser > EqualDensities || (denser >= -EqualDensities && !atTop)) // of equals, the outermost
                best = band;
        }
        // A piece that leaves the page keeps the density -1, so the walk also ends here at the
        // edge of the page.
        if (best.density < LeastDensity)
            return current.x1 == piece.x1 ? piece : TrimEnd(piece, current, direction);
        current = best;
    }
}

/// Ends the last piece where it gets clearly lighter than the first was.
BeamBandTracer::Band BeamBandTracer::TrimEnd(const Band& piece, const Band& last, int direction) const
{
    // Windows of three columns slide outwards from the middle, and stop keeps them inside the
    // piece. If the first piece had a density of 950, a window below 760 ends the band at its
    // middle column.
    const int stop = direction > 0 ? last.x2 - 2 : last.x1;
    int x = (last.x1 + last.x2) / 2 - 1;
    while ((stop - x) * direction > 0 &&
           PerMille(Measured(last.Between(x, x + 2)).density, piece.density) >= LeastDensity)
        x += direction;
    return direction > 0 ? last.Between(last.x1, x + 1) : last.Between(x + 1, last.x2);
}

/// A thin band may have been followed on along the staff line in which the beam lies.
BeamBandTracer::Band BeamBandTracer::WithoutLineAtEnds(const Band& band) const
{
    // A black run shorter than leastRun at the middle row counts as line. White does not, so the
    // cutting stops there too.
    const auto isLine = [&](int x) {
        const Run ink = image.ColumnRunAt(x, band.YAt(x) + band.thickness / 2);
        return ink.black && ink.Length() < leastRun;
    };
    int left = band.x1, right = band.x2;
    while (left < right && isLine(left))
        ++left;
    while (left < right && isLine(right))
        --right;
    return Measured(band.Between(left, right));
}

/// Whether it is the outermost line, and no part of a larger black mass.
bool BeamBandTracer::CheckClearance(const Band& band) const
{
    // Each half is judged by itself: 700 on one and 100 on the other would pass as a mean of 400.
    // A band with no room beyond it on the page fails.
    const Band beyond = Measured(Lowered(band, atTop ? -band.thickness : band.thickness));
    const int middle = (band.x1 + band.x2) / 2;
    return beyond.density >= 0 && Measured(beyond.Between(band.x1, middle)).density <= MostInkBeyond &&
           Measured(beyond.Between(middle, band.x2)).density <= MostInkBeyond;
}

} // namespace vx
