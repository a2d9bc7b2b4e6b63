/*
 * Gathers the dark pixels of an area into connected objects. FindRuns lists the vertical runs by
 * column and row, and JoinRuns, which relies on that order, links touching runs through the array
 * of earlier runs. The number of its first run then stands for each object. Run orders the objects
 * by their last column and deals out the runs in sequence, so they stay sorted within each object.
 */
#include "Recognition/neural/VerScanner.h"

#include <algorithm>
#include <numeric>

namespace vx::trevakin {

constexpr int LightestInk = 170;

void VerScanner::Run()
{
    FindRuns();
    JoinRuns();

    struct Ended
    {
        int lastColumn, firstRun;
    };
    std::vector<Ended> order;
    std::vector<int> place(runs.size(), -1); // of each first run in the order
    // An object's first run has its lowest number, so its place is set before another run asks for
    // it. Columns never decrease, so the last one written is the rightmost.
    for (int run = 0; run < int(runs.size()); ++run) {
        const int first = FirstRunOf(run);
        if (first == run) {
            place[run] = int(order.size());
            order.push_back({0, run});
        }
        order[place[first]].lastColumn = runs[run].column;
    }
    std::sort(order.begin(), order.end(), [](const Ended& a, const Ended& b) {
        return a.lastColumn != b.lastColumn ? a.lastColumn < b.lastColumn : a.firstRun > b.firstRun;
    });
    // From here on the place is the one after sorting.
    for (int i = 0; i < int(order.size()); ++i)
        place[order[i].firstRun] = i;

    objects.assign(order.size(), {});
    for (int run = 0; run < int(runs.size()); ++run)
        objects[place[FirstRunOf(run)]].push_back(runs[run]);
}

void VerScanner::FindRuns()
{
    runs.clear();
    const int left = std::max(0, area.x), right = std::min(page.width, area.x + area.width);
    const int top = std::max(0, area.y), bottom = std::min(page.height, area.y + area.height);
    for (int column = left; column < right; ++column) {
        bool inRun = false;
        for (int row = top; row < bottom; ++row) {
            const bool dark = page.Row(row)[column] <= LightestInk;
            if (dark && inRun)
                runs.back().end = row;
            else if (dark)
                runs.push_back({column, row, row});
            inRun = dark;
        }
    }
}

/// Every run joins the runs of the column before that it touches.
void VerScanner::JoinRuns()
{
    earlier.resize(runs.size());
    std::iota(earlier.begin(), earlier.end(), 0);
    // It never has to go back, because the runs are sorted; at the latest it stops at the run
    // itself.
    std::size_t before = 0; // the first run that may still touch the next one
    for (std::size_t run = 0; run < runs.size(); ++run) {
        const VerticalRun& own = runs[run];
        // Corners count as touching: a run that ends at row 4 is not skipped for one that starts
        // at row 5.
        while (runs[before].column < own.column - 1 ||
               (runs[before].column == own.column - 1 && runs[before].end < own.start - 1))
            ++before;
        for (std::size_t other = before; runs[other].column == own.column - 1 && runs[other].start <= own.end + 1;
             ++other) {
            // The lower number always becomes the root, which Run needs to recognise first runs.
            const auto [first, second] = std::minmax({FirstRunOf(int(other)), FirstRunOf(int(run))});
            earlier[second] = first;
        }
    }
}

int VerScanner::FirstRunOf(int run)
{
    while (earlier[run] != run) {
        earlier[run] = earlier[earlier[run]]; // shortens the way for the next one who asks
        run = earlier[run];
    }
    return run;
}

} // namespace vx::trevakin
