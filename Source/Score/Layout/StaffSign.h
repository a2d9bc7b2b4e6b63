#pragma once

#include "Score/Chunks/Signs/TextData.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/ScoreObject.h"

#include <optional>
#include <vector>

namespace vx {

class CGuitarChordChunk;
class CLongChunkData;
class CMeasure;
class CMeasureChunk;
class CMeasureSimplePosChunk;
class CStaff;
class CTempoMarkChunk;
class CTempoSymbolChunk;
class CTextChunk;
class CTupletChunkData;
struct Sign;

/// A sign or a line beside a staff, whatever its kind: where it stands, and how large it is.
class StaffSign
{
public:
    /// The positions in a bar over or under which it stands.
    struct Stretch
    {
        const CMeasure* measure;
        int32_t from;
        int32_t to;
    };

    explicit StaffSign(CMeasureSimplePosChunk& mark);
    explicit StaffSign(CLongChunkData& line);
    /// Returns nothing for what is not to be seen, or belongs to a note, to another staff or to the page.
    static std::optional<StaffSign> Find(CMeasureChunk& chunk);
    static std::optional<StaffSign> Find(CLongChunkData& line);

    const CScoreObject& GetObject() const;
    RecordTag GetTag() const { return GetObject().tag; }
    int32_t GetId() const { return GetObject().GetId(); }
    const std::vector<Stretch>& GetStretches() const { return stretches; }
    int32_t GetHeight() const;
    void SetHeight(int32_t height);           ///< This writes straight into the score.
    Extent GetReach() const { return reach; } ///< from its height
    Extent GetExtent() const { return {GetHeight() + reach.top, GetHeight() + reach.bottom}; }
    bool IsBelow() const { return GetHeight() < HeightAt(4); }
    int32_t GetInnerEdge() const { return GetExtent().On(!IsBelow()); } ///< the one at the staff
    int32_t GetOuterEdge() const { return GetExtent().On(IsBelow()); }
    /// The composer's name has its place on the page, and stays there as long as no notes touch it.
    bool IsName() const;

private:
    void AddStretch(const CMeasure& measure, int32_t from, int32_t to);
    void AddBarsBefore(const CMeasure& measure, int32_t from);

    CMeasureSimplePosChunk* mark = nullptr;
    CLongChunkData* line = nullptr;
    Extent reach;
    std::vector<Stretch> stretches;
};

/// Returns the row of SignTable for a line, with what the user has made larger: a hairpin's opening, a pedal's hooks.
Sign SignOf(const CLongChunkData& line);

/// Returns what the bracket of a tuplet takes with the number beyond it.
Extent ExtentOfTuplet(const CTupletChunkData& tuplet);
/// Returns how far its number reaches from the middle of the bracket to either side, as a difference of positions.
int32_t HalfWidthOfNumber(const CTupletChunkData& tuplet, const CMeasure& measure);

/// Returns how far the letters of a text, or its frame, reach from its height.
Extent ReachOfText(const CTextChunk& text);
/// Returns the x in its bar at which it ends when it begins at its position, however far that is.
int32_t RightOfText(const CTextChunk& text);

/// The size of a chord symbol, in layout units: it is as large on all staves.
struct ChordSymbolSize
{
    explicit ChordSymbolSize(const CGuitarChordChunk& symbol);

    int32_t width = 0;
    int32_t height = 0;
};

/// Returns the chord symbol over which another one is printed, as an alternative to it; null when it stands alone.
CGuitarChordChunk* FindSymbolUnder(const CGuitarChordChunk& symbol);

/// Returns the tempo word that a metronome mark belongs to; null when there is none, or the line has no room for both.
/// On the page the mark begins so much farther right, unless the user has put it over or under the word.
CTempoSymbolChunk* FindWordBeside(const CTempoMarkChunk& mark);
/// A tempo concerns all players, so over a small staff it is as large as over the largest one of its line. Returns how
/// many times larger than the other signs of its staff.
double FindSizeOfTempo(const CMeasure& measure);
int32_t RoomOfWord(const CTempoSymbolChunk& word, int32_t staffSpace);
/// Only that of its letters.
int32_t WidthOfWord(const CTempoSymbolChunk& word, int32_t staffSpace);

/// Returns how far a mark would run into the margin behind its line when it ends at this x of its bar. It begins so
/// much earlier. Texts that the user has put into the margin only keep off the edge of the paper. On the pages of a
/// scan all stays.
int32_t FindExcess(const CMeasureChunk& mark, int32_t right);

/// A text as its page shows it. What is longer than its line is broken; over a staff its last line stands where the
/// text would. Titles and the texts of a scan are whole.
struct ShownText
{
    explicit ShownText(const CTextChunk& text);

    TextData text;
    int32_t height;
};

/// Returns the signs that are to be seen beside a staff.
std::vector<StaffSign> CollectSigns(const CStaff& staff);

} // namespace vx
