#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/staves/BarlineTable.h"
#include "Recognition/staves/StaffTable.h"

namespace vx {

struct KeySignatureCandidate;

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
        int SignCount() const { return Count() + int(naturals.size()); }
        /// So many in the order of a key are no accidentals of notes, nor are those that line after line begins with.
        bool IsSure() const { return SignCount() >= 3 || isRepeated; }

        bool flat = false;
        bool isRepeated = false;        ///< Most lines of the page begin with it.
        std::vector<CRect> accidentals; ///< none when the naturals cancel the whole key
        std::vector<CRect> naturals;
        int holdsFrom = 0; ///< the column behind a barline that it stands before
    };

    using CLocMgr::CLocMgr;

    KeySignatureEntry& EntryAt(int index) const { return static_cast<KeySignatureEntry&>(GetAt(index)); }

    KeySignatureEntry& Add(KeySignatureEntry entry); ///< takes back the barlines that were seen in its strokes

    /// Sweeps every staff, and reconciles what that finds with the entries. Needs the stem scan.
    void RecogniseKeySignatures(const BarlineTable& barlines);
    /// It takes the place of what it overlaps, unless that is the same key, or one that goes on without a gap.
    bool AddOrReplace(int staff, bool flat, std::vector<CRect> accidentals);
    /// They join the key signature that follows them; without one they cancel the whole key.
    bool MergeNaturals(int staff, std::vector<CRect> naturals);

    void MarkOccupied(CPageEraser& eraser) const override;
    /// Also tells where a new piece begins without a key, lest it get that of the piece before.
    void EmitAll(CScoreBuilder& builder, int cursor) override;

    /// Whether there are too many signs for the accidentals of a note, or too much paper behind them.
    bool IsOfNoNote(const KeySignatureEntry& entry) const;

    // When the stems have been found
    void RemoveNotesUnderKeySignatures(); ///< those are strokes of accidentals
    void DropKeySignaturesOnNotes();      ///< one or two accidentals right before a head are the note's

    /// The last accidentals of a worn key signature are easily missed. Gives them back to a staff where the same staff
    /// of most systems has them, and so do its neighbours.
    void CompleteWornKeys();
    /// Whether the piece goes on in C from a line on.
    bool EndsKeyAt(const std::vector<StaffRange>& systems, size_t index) const;

private:
    void MarkRepeatedKeys();
    bool HasSpaceBehind(const KeySignatureEntry& entry) const;
    bool ChangesAlone(const KeySignatureEntry& entry) const;
    bool ShowsKeyAtStart(const StaffRange& system) const;
    bool IsBareBehind(int staff, int x, double width) const;
    bool LacksKeyAtStart(int staff) const;
    void EndKeyWithin(const StaffRange& system, CScoreBuilder& builder, int cursor) const;
    bool AreNaturalsOfChord(int staff, const KeySignatureCandidate& naturals) const;
    /// On a staff alone, a single accidental that takes back a key must come with naturals. Where the key at the start
    /// was not read, only the other staves of the page can tell that there is one.
    void DropUnannouncedChanges();
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
