#pragma once

#include "Recognition/page/RunLengthImage.h"

#include <vector>

namespace vx {

class CLocMgrSet;
class CScoreBuilder;

/// Whether a box holds an upright wavy line whose waves are at most about so many rows long. The box then becomes that
/// of the line.
bool DetectArpeggio(const CRunLengthImage& image, CRect& box, int waveLength);
/// For a stroke across the gap between two staves.
inline bool IsArpeggioRect(const CRunLengthImage& image, Rect16 box)
{
    return DetectArpeggio(image, box, box.Height() / 5);
}

/// Whether what looks like a wavy line is one side of hollow heads above each other.
bool IsSideOfHeads(const CLocMgrSet& set, const CRect& line, int staff);

/// Those that stand free on the printed page, before anything but the text is located.
void FindArpeggios(CLocMgrSet& set);
/// Those of a single wave, which only the close chord behind them tells from other glyphs. The notes must be known.
void FindShortArpeggios(CLocMgrSet& set);

/// The wavy lines of a page. The page's CLocMgrSet owns it.
class ArpeggioCollector
{
public:
    static constexpr int MostPieces = 100;

    explicit ArpeggioCollector(const CLocMgrSet& owner) : owner(owner) {}

    /// A piece that continues a line becomes a part of it. False when there is no room for another line.
    bool Add(const CRect& rect, int staff);
    std::vector<Rect16> Rects() const;
    bool Touch(const CRect& symbol) const;
    bool AreMostOf(const CRect& symbol) const; ///< or most of one lies in the symbol
    /// Whether one stands in the symbol or close before it, where there is room only for its chord.
    bool StandAt(const CRect& symbol) const;
    void Reset() { pieces.clear(), meanSpan = 0; }

    /// Gives each line to the chord behind it on each of its staves. The notes must be in the score.
    void AttachToChords(CScoreBuilder& builder, int cursor) const;

private:
    struct Piece
    {
        CRect rect;
        int firstStaff = 0, lastStaff = 0;
    };

    void UpdateStaffRange(int staff, Piece& piece) const;

    const CLocMgrSet& owner;
    std::vector<Piece> pieces;
    double meanSpan = 0; ///< twice the width of a line
};

} // namespace vx
