#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CPart;
class CSystem;

/// The lines of a paginated part, remembered before an edit that brings bars, takes some, or gives their notes less
/// room.
class FormerLines
{
public:
    explicit FormerLines(const CPart& part);

    bool HaveSameBars() const; ///< whether none has come or gone

    /// Bars whose notes are to be spaced anew.
    struct Passage
    {
        enum Widths
        {
            AreKept,
            ShareLine, ///< They stay on one line.
            ShareLines
        };

        std::vector<CSystem*> bars;
        size_t lineCount; ///< in which they stood
        Widths widths;
    };
    /// Returns the lines that have got other bars, the one with the bar that is too wide for it, and those whose music
    /// has lost room, or has been edited, and no longer fits. When they would be much emptier than others, their
    /// neighbours join them. The part must be paginated when no bars have come or gone.
    std::vector<Passage> FindChanged(CEditTransaction& transaction, const std::vector<CSystem*>& edited = {},
                                     const CSystem* tooWide = nullptr) const;
    /// Returns their bars, whose notes must then be spaced.
    std::vector<CSystem*> Refill(CEditTransaction& transaction, const std::vector<Passage>& passages) const;

    /// For lines that the program has not chosen: those with other bars, or with wider ones, share their room, so that
    /// no bar moves into another line. Only where they no longer fit there are two lines. Returns the bars that
    /// have less room now, whose notes must then be spaced.
    std::vector<CSystem*> KeepWithinLines(CEditTransaction& transaction) const;

    struct Bar
    {
        int32_t id;
        int32_t room; ///< for its notes
    };
    struct Range
    {
        size_t first;
        size_t end;
    };
    using Lines = std::vector<std::vector<CSystem*>>;

private:
    Lines FindBarsNow() const;
    Range FindLinesToShare(CEditTransaction& transaction, const Lines& now, size_t changed) const;

    const CPart& part;
    std::vector<std::vector<Bar>> lines;
    std::vector<int64_t> widths; ///< of the lines
};

/// Returns whether a bar has the room that its notes and words need at least. The part must be paginated.
bool HasRoomForMusic(CSystem* bar);

} // namespace vx
