#pragma once

#include "Score/Chunks/MeasureChunk.h"

#include <array>
#include <vector>

namespace vx {

/// Says which notes the lines of a staff are, from its position on. At position 0 it is the clef of the bar.
///
/// It knows the measures that it holds for (CMeasure::SetStartClef, SetEndClef) and leaves them when it goes.
class CClefChunk : public CMeasureChunk
{
public:
    enum Kind : int32_t // Files may have other kinds, which count as Treble.
    {
        Treble = 1,
        Bass,
        MezzoSoprano,
        Alto,
        Tenor,
        TrebleUp, ///< Sounds an octave higher.
        TrebleDown,
        BassUp,
        BassDown,
        Percussion,
        Tablature,
        AfterLast ///< no kind: ClefKinds.h has a row for each one before it
    };

    explicit CClefChunk(int32_t id) : CMeasureChunk(id, tags::Clef) {}
    ~CClefChunk() override;

    Kind GetKind() const { return kind; }
    /// Only stores the kind. ChangeKindWithUndo also brings the measures up to date.
    void SetKind(Kind newKind) { kind = newKind; }

    // These measures begin or end with it in force, in the order of their bars.
    const std::vector<CMeasure*>& GetStartMeasures() const { return startMeasures; }
    void AddMeasureRef(CMeasure& measure, bool atEnd); ///< Only CMeasure calls these two.
    void RemoveMeasureRef(CMeasure& measure, bool atEnd);

    // Pitches. A diatonic step counts from C of octave 0, 7 for each octave; middle C is 35.
    int32_t PositionToStep(int32_t position) const;
    int32_t StepToPosition(int32_t stepInOctave, int32_t octave) const;
    /// Returns where the sharps or flats of a key stand, in steps above the bottom line.
    static const std::array<int8_t, 7>& GetKeySignaturePositions(Kind clefKind, bool flats);

    // The strings of a tablature are tuned in MIDI keys, the lowest first.
    const std::vector<uint8_t>& GetStringPitches() const { return stringPitches; } ///< Empty for the usual tuning.
    int GetStringPitch(int string) const;
    void SetStringPitch(int string, uint8_t pitch);
    void SetStringPitches(const std::vector<uint8_t>& pitches) { stringPitches = pitches; }
    static int DefaultTabStringPitch(int lineCount, int string); ///< Returns 0 when there is no such string.

    // Edits: Edits/SignatureEdits.cpp
    static CClefChunk* Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position, Kind kind);
    void ChangeKindWithUndo(CEditTransaction& transaction, Kind newKind);
    void SetStringPitchWithUndo(CEditTransaction& transaction, int string, uint8_t pitch);
    bool SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition) override;
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    bool UpdateMarked() override; ///< Always marks it, because a copy needs its clefs.
    // On the page: Drawing/SignatureDrawing.cpp
    static int32_t GetWidth(int32_t unit, bool small) { return unit * 7 / (small ? 4 : 2); }
    // The note positions between which the small clef of a change lies.
    int32_t GetTopPosition() const;
    int32_t GetBottomPosition() const;
    int32_t CheckPosition(int32_t wanted) const override;
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    Kind kind = Treble;
    std::vector<uint8_t> stringPitches;
    std::vector<CMeasure*> startMeasures;
    std::vector<CMeasure*> endMeasures;
};

} // namespace vx
