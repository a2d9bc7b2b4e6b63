#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/Chunks/Notes/PitchSpelling.h"

#include <array>
#include <memory>
#include <vector>

namespace vx {

class CClefChunk;
class CMeasure;
class CStaff;
class HitItemList;

/// The sharps or flats of a staff, from the measure where it stands up to the next key signature.
///
/// The measures that it holds for own it together (CMeasure::SetKeySignature); it goes with the last of them. The key
/// signatures of a staff know their neighbours: CStaff::ChainKeySignatures.
class CKeySignatureChunk : public CChunk
{
public:
    enum Kind : uint8_t
    {
        NoSigns = 0,
        Flats = 32,
        Sharps = 128
    };
    static constexpr int MaxCount = 7;

    explicit CKeySignatureChunk(int32_t id) : CChunk(tags::KeySignature, id) {}
    ~CKeySignatureChunk() override;

    Kind GetKind() const { return kind; }
    uint8_t GetCount() const { return count; }
    bool ShowsChangeAtLineEnd() const { return showChangeAtLineEnd; }
    int GetKeyValue() const; ///< Returns the number of sharps, or the negative number of flats.
    void SetKey(int newCount, Kind newKind, bool showAtLineEnd); ///< Limits the count to MaxCount.

    // It holds for these measures, and is written in the first of them.
    const std::vector<CMeasure*>& GetMeasures() const { return measures; }
    CMeasure* GetFirstMeasure() const { return measures.empty() ? nullptr : measures.front(); }
    void AddMeasure(CMeasure& measure); ///< Only CMeasure calls these two.
    void RemoveMeasure(CMeasure& measure);

    // These work without undo. The following measures change too, up to the next key signature.
    static void InsertAt(CMeasure& measure, const std::shared_ptr<CKeySignatureChunk>& signature);
    void Remove(); ///< Its measures get the key signature before it.

    // The key signatures around it on the staff
    CKeySignatureChunk* GetPrevious() const { return previous; }
    CKeySignatureChunk* GetNext() const { return next; }
    static void Chain(CKeySignatureChunk* first, CKeySignatureChunk* second); ///< Either may be null.

    int GetNaturalCount() const;                             ///< Returns how many naturals cancel the key before it.
    using Alterations = std::array<int, 11 * StepsInOctave>; ///< of the diatonic steps, from a C on
    void FillAccidentals(Alterations& steps) const;          ///< Sets +1 or -1 for those that it alters.

    // Edits: Edits/SignatureEdits.cpp. Afterwards the staff's key signatures are chained anew.
    static CKeySignatureChunk* Insert(CEditTransaction& transaction, CMeasure& measure);
    void ChangeWithUndo(CEditTransaction& transaction, int newCount, Kind newKind, bool showAtLineEnd);
    /// Gives the measure a key signature of its own, unless it has one, with the values of this one.
    CKeySignatureChunk& CopyToMeasure(CEditTransaction& transaction, CMeasure& target) const;
    void SetHiddenWithUndo(CEditTransaction& transaction, bool on);
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    // On the page: Drawing/SignatureDrawing.cpp
    /// Within a line it has the naturals for the key before, and no width when it changes nothing.
    int32_t GetWidth(int32_t unit, bool atLineStart) const;
    /// It begins at x. The clef is the one that it follows there; null stands for a treble clef.
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags, const CClefChunk* clef);
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;
    void Recalculate() override; ///< Sorts its measures.

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    Kind kind = NoSigns;
    uint8_t count = 0;
    bool showChangeAtLineEnd = false;
    std::vector<CMeasure*> measures;
    CKeySignatureChunk* previous = nullptr;
    CKeySignatureChunk* next = nullptr;
};

} // namespace vx
