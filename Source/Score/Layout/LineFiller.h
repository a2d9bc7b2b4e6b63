#pragma once

#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/LineBreaker.h"
#include "Score/Layout/PageFormat.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

constexpr int32_t SmallestStaffSpace = 240; ///< to which the layout makes staves smaller

/// How near to each other the notes of lines stand that are filled.
enum class Density
{
    Usual,
    Present ///< as they do now, on the average: for lines that the program has not chosen
};

/// Returns how much of a page's width the bars take together as one line, when their notes stand as near as they may.
double FindLeastWidthOfLine(const std::vector<CSystem*>& bars);

/// Gives the bars such widths that the pagination breaks them into lines that are about equally full.
class LineFiller
{
public:
    LineFiller(CEditTransaction& transaction, const std::vector<CSystem*>& music, const PageFormat& page,
               Density density = Density::Usual);

    /// Call it when the music has been spaced since. A bar with nothing but notes is not looked at again: these need
    /// the same room as before, unless the staves have another size now.
    void Renew();

    /// With barsPerLine above 0 each line has so many bars, or as many of them as have room. Else each passage, which
    /// ends at a forced break, takes as many lines as are given for it, or without a number those that it needs.
    void Run(size_t barsPerLine, const std::vector<size_t>& lineCounts);
    /// Gives the bars these lines from now on, of which the ends are given. Returns false when many of them would be
    /// too full, or nearly empty.
    bool KeepLines(const std::vector<size_t>& ends);
    /// A file may keep more bars on one line than ours hold, and their words would run into each other. Then none of
    /// its barlines forbids a break.
    void DropUnfitLines();
    static constexpr double LittleCloser = 1.08;
    /// When fewer lines are wanted than the music needs, they may be so many times as full.
    void SetMostFullness(double times) { mostFullness = times; }
    /// Lines that were printed so many times as full leave their staves as large as they are.
    void SetPrintedFullness(double times) { printedFullness = times; }
    /// Returns whether equal notes would stand more evenly in lines with fewer bars.
    bool IsCrowded() const;
    /// Returns the ends of the lines into which they break when they had so many before. They keep these as long as
    /// their notes need not stand much closer.
    std::vector<size_t> BreakAnew(size_t linesBefore) const;
    /// Returns which part of its line the emptiest one takes.
    double FindLeastFullness(const std::vector<size_t>& ends) const;
    void FillLines(const std::vector<size_t>& ends);
    /// The notes of a last line that holds far less than the one before it stand as far apart as those, and it ends
    /// before the margin. Given are the first bars of the two. Returns whether it does so.
    bool EndLastLineEarly(size_t before, size_t last);
    /// Returns whether the bars of a line, but for an edited one, have such widths as it gives them. Those that are all
    /// equal have been chosen.
    bool HasFilledLineBut(const CSystem& edited) const;
    /// Returns which part of its line the fullest one takes, when its notes stand as near as they may. Given are the
    /// ends of the lines, counted from the first bar.
    double FindFullness(const std::vector<size_t>& ends, size_t start = 0) const;
    /// Returns how many times a line would have to be as wide for the words of each bar; 1 when all fit.
    double FindExcessOfWords() const;
    size_t CountNeededLines() const { return MakeBreaker(0, bars.size()).Fill(lineWidth).size(); }

    /// Returns how many of the lines, and of the widths of their bars, are such as it gives them.
    size_t CountFilled(const std::vector<size_t>& ends) const;

private:
    static constexpr int32_t Unnoticed = CMeasure::DefaultLineSpacing / 3; ///< Nobody sees that a line lacks this.

    struct Bar
    {
        CSystem* bar;
        SpringsForLine springs;
        int64_t start; ///< The room of its signatures.
        int64_t startOfLine;
        std::vector<int32_t> staffSpaces; ///< for which these hold
        int64_t notes = 0;                ///< The width that they ask for.
    };

    static Bar FindRoomOf(CSystem& bar);
    void ChooseWidths();

    double GetShareOfLine(size_t first, size_t end) const;
    double FindCrowding(double pull) const;
    bool IsAccompaniedSong() const;
    double FindComfortablePull() const;
    double FindPresentPull() const;
    int64_t IndentOf(size_t first) const { return bars[first].bar->GetParam(CSystem::LeftIndent); }

    std::vector<size_t> FindLinesLike(const std::vector<size_t>& ends) const;
    /// Returns which bars stay in the line of the one before them: the user wants it so, and they have room there.
    std::vector<bool> FindBoundBars(size_t first, size_t end) const;
    void AllowBreakBefore(const CSystem& bar);
    LineBreaker MakeBreaker(size_t first, size_t end) const;
    void OpenLinesForChoirs(size_t first, std::vector<LineBreaker::Bar>& passage) const;
    std::vector<size_t> ShareOut(size_t first, size_t end, size_t wantedLines) const;
    void FillPassage(size_t first, size_t end, size_t wantedLines);
    void FillOnlyLine();
    void FillLine(size_t first, size_t end, int64_t width);
    std::vector<double> FindStarts(size_t first, size_t end) const;
    double FindRoomForNotes(size_t first, size_t end, int64_t width) const;
    /// In which their notes and words stand as near as they may.
    double FindLeastRoom(size_t first, size_t end) const;
    std::vector<double> FindWidths(size_t first, size_t end, int64_t width) const;
    std::vector<const BarSprings*> SpringsOf(size_t first, size_t end, BarSprings SpringsForLine::*which) const;
    void ShrinkToFit(size_t first, size_t end, double room);

    CEditTransaction& transaction;
    const int64_t lineWidth;
    const Density density;
    std::vector<Bar> bars;
    double mostFullness = LittleCloser;
    double printedFullness = 1;
    double crowding = 1;           ///< with the notes as far apart as usual
    std::vector<size_t> keptLines; ///< Their ends; none when it chooses the lines itself.
};

} // namespace vx
