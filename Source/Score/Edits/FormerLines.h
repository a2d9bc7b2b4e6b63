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

    /// Lines keep their bars, but for those that have changed, or hold the edited bar. These share their room anew;
    /// when they would be much emptier than others, their neighbours join them. Returns the bars that have got other
    /// widths. The part must be paginated when no bars have come or gone.
    std::vector<CSystem*> RefillChanged(CEditTransaction& transaction, const CSystem* edited = nullptr) const;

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
};

} // namespace vx
