#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/staves/BarlineTable.h"

namespace vx {

/// The key signatures of a page: at the start of each staff, and where the key changes.
class CLocMgrKeySign : public CLocMgr
{
public:
    /// The rectangle holds all its accidentals and naturals.
    struct KeySignatureEntry : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;

        int Count() const { return int(accidentals.size()); }
        int Fifths() const { return flat ? -Count() : Count(); }

        bool flat = false;
        std::vector<CRect> accidentals; ///< none when the naturals cancel the whole key
        std::vector<CRect> naturals;
    };

    using CLocMgr::CLocMgr;

    KeySignatureEntry& EntryAt(int index) const { return static_cast<KeySignatureEntry&>(GetAt(index)); }

    /// Reads what stands behind the first clef and behind every barline. Needs the clefs and the time signatures.
    void RecogniseKeySignatures(const BarlineTable& barlines);

    void MarkOccupied(CPageEraser& eraser) const override;

    // When the stems have been found
    void RemoveNotesUnderKeySignatures(); ///< those are strokes of accidentals
    void DropKeySignaturesOnNotes();      ///< one or two accidentals right before a head are the note's

private:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
