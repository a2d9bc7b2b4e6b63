#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <optional>
#include <vector>

namespace vx {

class IPropertiesOwner;

/// So many notes in the time of so many others: three in the time of two for a triplet. It covers the chords and rests
/// of its voice between its markers, which take their lengths from it.
class CTupletChunkData : public CLongChunkData
{
public:
    explicit CTupletChunkData(int32_t id) : CLongChunkData(tags::Tuplet, id) {}

    int GetActualCount() const { return actualCount; } ///< The notes that are played; at least 1.
    int GetNormalCount() const { return normalCount; } ///< The notes whose time they take; at least 1.
    const CString& GetText() const { return text; }    ///< It stands at the bracket.
    /// Returns false, and changes nothing, for a count that is below 1 or too large for a file.
    bool SetRatio(int actual, int normal, const CString& newText);
    void SetTupletFromCount(int count); ///< Takes the usual ratio for a number from 2 to 10, and ignores others.
    uint32_t GetCommandId() const;      ///< Of the palette's button for its ratio.

    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }

    // The heights of the bracket's ends. A level bracket uses only that of the start.
    enum Param
    {
        StartHeight,
        EndHeight
    };
    int32_t GetBracketHeight(Param end) const { return heights[end]; }
    void SetParam(Param end, int32_t height) { heights[end] = LimitHeight(height); }
    int32_t GetStartHeight() const { return heights[StartHeight]; }
    int32_t GetEndHeight() const { return heights[EndHeight]; }
    bool IsBelow() const; ///< Whether the middle of the bracket lies under the middle line.

    // What it covers
    struct WrittenValue
    {
        int32_t durationCode;
        int32_t dots;
        bool isRest = false;

        bool operator==(const WrittenValue& other) const;
    };
    std::vector<WrittenValue> GetCoveredSummary() const;
    CDurationChunk* NextCovered(const CDurationChunk& chunk) const; ///< Returns null after the last one.
    /// Returns the value of which it holds GetActualCount(), as the eighth of a triplet of a quarter and an eighth.
    /// Returns nothing when its contents cannot be divided so, counted in the given parts of a quarter note.
    std::optional<WrittenValue> TupletElementValue(int32_t divisions) const;

    // Edits: Edits/TupletEdits.cpp

    bool ChangeTupletData(CEditTransaction& transaction, int actual, int normal, const CString& newText);
    bool SetTupletRatioWithText(CEditTransaction& transaction, int actual, int normal); ///< With the usual text.
    void SetTupletParamWithUndo(CEditTransaction& transaction, Param end, int32_t height);
    /// Level, next to its notes or to the staff: on the side where it is, unless another is given.
    void PlaceBracket(CEditTransaction& transaction, std::optional<bool> below = {});
    /// For a tuplet that was recognised: it takes the voice next to its bracket, and the ends that the beams suggest.
    void FitToBeams(CEditTransaction& transaction);
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    CTupletChunkData& CopyToVoice(CEditTransaction& transaction, int newVoice) const; ///< At the same times.

    int32_t GetEndExtension(int32_t glyphUnit) const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override; ///< See Drawing/TrillAndTupletDrawing.cpp.
    bool Covers(const CDurationChunk&) const override { return true; }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    static bool IsRatio(int actual, int normal);

    int actualCount = 3;
    int normalCount = 2;
    CString text = "3";
    int voice = AllVoices;
    std::array<int32_t, 2> heights = {HeightAt(16), HeightAt(16)};
};

CTupletChunkData& CreateTuplet(CEditTransaction& transaction, MeasurePosition start, MeasurePosition end);

/// A ratio that the palette has a button for. Its number alone says which one is meant.
struct StandardTuplet
{
    int actual;
    int normal;
    uint32_t command;
};
const std::array<StandardTuplet, 6>& StandardTupletRatios();
CString DefaultTupletText(int actual, int normal); ///< "3" for a standard ratio, "9:8" for others.

/// Goes by how many tuplets were printed with a bracket, and how many with only their number. A score has one way for
/// all: those under beams need no brackets, and the others can be read without.
void ChooseTupletBracket(IPropertiesOwner& document, int bracketed, int plain);

} // namespace vx
