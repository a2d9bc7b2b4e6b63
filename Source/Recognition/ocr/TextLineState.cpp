/*
 * Gathers what is known of a line of text while its symbols arrive one by one, and answers
 * questions about heights and the baseline from it. StartLine makes the state from the first
 * symbol, and AddSymbolToLine may first correct a symbol to a comma or an apostrophe and then
 * updates the state. Heights are kept as a running mean, as a low and a high cluster, and as a sum
 * over sure capitals; the questions at the end turn to whichever of these has enough to go by.
 */
#include "Recognition/ocr/TextLineState.h"

#include "Recognition/detection/RoundFeature.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

constexpr const char* SizelessMarks = "* .,-_'";
constexpr const char* SignsOffTheBaseline = "()?!/=:;#$&";
constexpr const char* DescendingLetters = "qypjgJQ";
constexpr const char* UnmistakableCapitals = "ABEFGHKMNRTY";
constexpr const char* NarrowOrSizeless = "iIl* .,;:-_'";
constexpr const char* SignsOfChords = "%#"; // "%" is a flat, which is as slim as a comma
constexpr const char* NoAnchors = " .,-_";

// In pixels
constexpr int TallestSpeck = 4;       // does not enter the mean size
constexpr int TallestUnclustered = 7; // does not enter the heights of letters
constexpr int ShortestDescender = 5;

constexpr double LeastStrokeSlimness = 1.5;    // height to width, of a comma or an apostrophe
constexpr double TallestStrokeShare = 0.8;     // of the mean height
constexpr double TallestDigitLikeStroke = 0.5; // a higher one is the raised number of a chord
constexpr int CapitalsToRelyOn = 5;
constexpr double LeastCapitalShare = 0.9;     // of their mean height
constexpr double LeastShareOfCapitals = 0.15; // among the letters of a line of chords
constexpr double LeastClusterRatio = 1.2;     // below it, both clusters are letters of one kind

bool IsSureDigit(const SymbolResult& symbol) { return symbol.IsAccepted() && ContainsAnyOf(symbol, "234567890"); }

// A running mean in whole numbers, rounded down: 20 from two heights and a new 23 give 63 / 3 =
// 21.
void AddToCluster(int& mean, int& count, int height)
{
    mean = (height + mean * count) / (count + 1);
    ++count;
}

int MeanOfBothClusters(const TextLineState& line)
{
    return (line.lowHeight * line.lowCount + line.highHeight * line.highCount) / (line.lowCount + line.highCount);
}

void UpdateHeightClusters(TextLineState& line, int height)
{
    if (height <= TallestUnclustered)
        return;
    // A first height stands alone as the high cluster, and low stays 0 until another height comes.
    if (line.highHeight == 0)
        return AddToCluster(line.highHeight, line.highCount, height);
    if (line.lowHeight == 0) {
        line.lowHeight = std::min(height, line.highHeight);
        line.highHeight = std::max(height, line.highHeight);
        ++line.lowCount;
    }

    // A height that lies further outside than the clusters lie apart shows that they were one.
    const int span = line.highHeight - line.lowHeight;
    // With clusters at 20 and 24, two heights in each, a new 30 lies 6 above, more than their
    // distance of 4. Both become one low cluster of 22, and 30 starts the high one.
    if (height > line.highHeight && height - line.highHeight >= span) {
        // The mean needs both old counts, so it comes before they change.
        line.lowHeight = MeanOfBothClusters(line);
        line.lowCount += line.highCount;
        line.highHeight = height;
        line.highCount = 1;
    }
    else if (height < line.lowHeight && line.lowHeight - height >= span) {
        line.highHeight = MeanOfBothClusters(line);
        line.highCount += line.lowCount;
        line.lowHeight = height;
        line.lowCount = 1;
    }
    else if (height - line.lowHeight < line.highHeight - height) {
        // The nearer cluster takes the height; one just halfway goes to the high cluster.
        AddToCluster(line.lowHeight, line.lowCount, height);
    }
    else {
        AddToCluster(line.highHeight, line.highCount, height);
    }
}

void AddBaselinePoint(TextLineState& line, const CRect& box)
{
    // Decided before either point is written, as the next line changes what is compared. The first
    // point stays and the second moves on with each letter, so the baseline spans the line so far.
    const bool isFirst = line.baseX0 == line.baseX1;
    (isFirst ? line.baseX0 : line.baseX1) = box.Center().x;
    (isFirst ? line.baseY0 : line.baseY1) = box.bottom;
}

void CountCapital(TextLineState& line, const SymbolResult& symbol)
{
    if (ContainsAnyOf(symbol, UnmistakableCapitals)) {
        ++line.capitalCount;
        line.capitalHeightSum += symbol.rect.Height();
    }
}

void UpdateLine(TextLineState& line, const SymbolResult& symbol)
{
    const CRect& box = symbol.rect;
    if (symbol.IsRejected()) {
        // A rejected symbol counts only if it crosses the top of the line, and then it moves
        // nothing but the right edge.
        if (box.top < line.rcLine.top && box.bottom > line.rcLine.top)
            line.rcLine.right = box.right;
        return;
    }
    line.lastSymbol = symbol;
    if (!ContainsAnyOf(symbol, SizelessMarks) && !ContainsAnyOf(symbol, SignsOffTheBaseline)) {
        if (symbol.Recognized != "j") // it reaches both up and down: beside it, capitals would pass for small letters
            UpdateHeightClusters(line, box.Height());
        if (!ContainsAnyOf(symbol, DescendingLetters))
            AddBaselinePoint(line, box);
    }
    line.rcLine.right = std::max(line.rcLine.right, box.right);
    CountCapital(line, symbol);
    if (!ContainsAnyOf(symbol, NarrowOrSizeless) && box.Height() > TallestSpeck) {
        line.meanCharHeight = (line.meanCharHeight * line.nChar + box.Height()) / (line.nChar + 1);
        line.meanCharWidth = (line.meanCharWidth * line.nChar + box.Width()) / (line.nChar + 1);
        // Top and bottom follow the latest character of full size instead of growing around all,
        // so they keep up with a line that slants.
        line.rcLine.top = box.top;
        line.rcLine.bottom = box.bottom;
        ++line.nChar;
    }
    if (line.AnchorPoint.x < 0 && !ContainsAnyOf(symbol, NoAnchors))
        line.AnchorPoint = box.TopLeft();
}

} // namespace

TextLineState StartLine(const SymbolResult& first)
{
    TextLineState line;
    line.rcLine = first.rect;
    line.group = first.Group;
    line.lastSymbol = first;
    line.baseY0 = first.rect.bottom;
    if (first.IsAccepted() && !ContainsAnyOf(first, SizelessMarks)) {
        line.meanCharHeight = first.rect.Height();
        line.meanCharWidth = first.rect.Width();
        line.nChar = 1;
        line.AnchorPoint = first.rect.TopLeft();
        if (!ContainsAnyOf(first, DescendingLetters))
            line.baseX0 = first.rect.Center().x;
        if (!ContainsAnyOf(first, SignsOffTheBaseline)) // It may be the only capital.
            UpdateHeightClusters(line, first.rect.Height());
    }
    CountCapital(line, first);
    return line;
}

void AddSymbolToLine(TextLineState& line, SymbolResult& symbol)
{
    if (line.group < 0)
        line.group = symbol.Group;

    const CRect& box = symbol.rect;
    // At a mean height of 30, a stroke 4 wide and 12 high is slim and low enough for either limit.
    // One of 18 passes the limit of 24, but a sure digit of that height exceeds 15 and stays a
    // digit.
    const double tallest = IsSureDigit(symbol) ? TallestDigitLikeStroke : TallestStrokeShare;
    if (!ContainsAnyOf(symbol, SignsOfChords) && box.Height() >= LeastStrokeSlimness * box.Width() &&
        box.Height() <= tallest * line.meanCharHeight) {
        const auto isNearer = [&](int edge) {
            return std::abs(box.Center().y - edge) < std::abs(box.Center().y - line.rcLine.Center().y);
        };
        // In a line from 100 to 140, a stroke with its middle at 105 is nearer to the top than to
        // 120 and becomes an apostrophe; at 112 it keeps its reading.
        if (isNearer(line.rcLine.top) || isNearer(line.rcLine.bottom)) {
            symbol.Recognized = isNearer(line.rcLine.top) ? "'" : ",";
            symbol.Group = SymbolGroup::Recognized;
        }
    }
    symbol.Line = line.nLine;
    // Comes after the correction, since the new text keeps the stroke out of the heights and the
    // baseline.
    UpdateLine(line, symbol);
}

int TextHeight(const TextLineState& line)
{
    // Capitals decide unless the high cluster is at most half their mean: with capitals of 30 and
    // a high cluster of 12, 24 is not enough. Next come the clusters if they differ clearly, and
    // last the mean of all.
    if (line.capitalCount > 0 && 2 * line.highHeight > line.capitalHeightSum / line.capitalCount)
        return line.capitalHeightSum / line.capitalCount;
    if (line.highCount > 0 && line.highHeight > LeastClusterRatio * line.lowHeight)
        return line.highHeight;
    return RoundFeature(line.meanCharHeight * 1.029 + 0.2);
}

LineInfo InfoOfLine(const TextLineState& line)
{
    LineInfo info = line;
    info.lineHeight = TextHeight(line);
    return info;
}

// An x of 0 stands for a missing point. One point gives a level baseline, two a sloping one that
// also goes on beyond them: through (100, 200) and (300, 210) it is 205 at 200 and 215 at 400.
double BaselineAt(const TextLineState& line, int x)
{
    if (line.baseX0 == 0)
        return line.rcLine.bottom;
    if (x == -1 || line.baseX1 == 0 || line.baseX1 == line.baseX0)
        return line.baseY0;
    return line.baseY0 + double(line.baseY1 - line.baseY0) * (x - line.baseX0) / (line.baseX1 - line.baseX0);
}

bool IsBelowBaseline(const TextLineState& line, const SymbolResult& symbol)
{
    if (line.baseX0 != 0)
        return symbol.rect.bottom >= BaselineAt(line, symbol.rect.Center().x) + ShortestDescender;
    // Without a baseline the bottom of the line serves, and a tenth of the symbol's height is
    // enough: 3 pixels for one of 30.
    return 10 * std::abs(symbol.rect.bottom - line.rcLine.bottom) >= symbol.rect.Height();
}

bool IsCapitalHeight(const TextLineState& line, const CRect& rect)
{
    // Five capitals with a mean of 30 ask for at least 27. With fewer, the height must be nearer
    // to the high cluster than to the low one; if the clusters hardly differ, one capital in the
    // line settles it for every rectangle.
    if (line.capitalCount >= CapitalsToRelyOn)
        return rect.Height() >= LeastCapitalShare * line.capitalHeightSum / line.capitalCount;
    if (line.highHeight > LeastClusterRatio * line.lowHeight)
        return std::abs(line.lowHeight - rect.Height()) > std::abs(line.highHeight - rect.Height());
    return line.capitalCount > 0;
}

bool HasManyCapitals(const TextLineState& line)
{
    // Among 20 characters it takes 3 capitals; the first test keeps out a line with none.
    return line.capitalCount > 0 && line.capitalCount >= LeastShareOfCapitals * line.nChar;
}

bool IsPlacedLikeComma(const TextLineState& line, const CRect& box)
{
    constexpr double HighestComma = 0.8; // by the mean height of characters
    constexpr double Descent = 0.3;      // of its height
    // At a mean height of 30 and a baseline of 200, a box 12 high passes the first limit of 24 and
    // must end below 203.6.
    return box.Height() <= HighestComma * line.meanCharHeight &&
           box.bottom > BaselineAt(line, box.Center().x) + Descent * box.Height();
}

int SmallLetterHeight(const TextLineState& line)
{
    // The largest estimate wins, and the 1 keeps the result above zero when no heights are known.
    return std::max({line.lowHeight, int(SmallLetterShare * line.highHeight), line.meanCharHeight / 2, 1});
}

} // namespace vx
