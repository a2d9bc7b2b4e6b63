#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/staves/BarlineTable.h"

namespace vx {

/// The time signatures of a page. One entry stands for all staves of a system that show it.
class CLocMgrTimeSign : public CLocMgr
{
public:
    /// Its staff is the first on which it was seen, and its rectangle holds all its elements.
    struct TimeSignatureEntry : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;

        void AddElement(const CRect& element); ///< unless it has one there

        int numerator = 0;           ///< 0 for the signs of common time and cut time
        int denominator = 0;         ///< for those signs, 4 and 2
        std::vector<CRect> elements; ///< one for each staff
        int sweptStaves = 0;         ///< those on which the networks have read it; the scan goes by its shape alone
    };

    using CLocMgr::CLocMgr;

    TimeSignatureEntry& EntryAt(int index) const { return static_cast<TimeSignatureEntry&>(GetAt(index)); }
    bool HasElementAt(const CRect& rect) const;
    bool HasEntryInColumn(int staff, const CRect& rect) const; ///< on any staff of that system

    /// What the scan has read on a staff of a system, from the first staff down.
    void AddStaffSignature(bool firstStaff, int staff, const CRect& rect, int numerator, int denominator);

    /// Sweeps every staff for them. Where the staves of a system disagree, the most frequent reading stays. Needs the
    /// clefs.
    void CollectSignatures();
    /// Adds it to the entry that says the same at that place of the system, if there is one.
    void AddCandidate(int staff, const CRect& rect, int numerator, int denominator);
    /// Of those at one place the one stays that the networks have read most often, or else the scan.
    void RemoveDuplicates();
    /// No bar holds only a time signature: what stands alone before a barline on all staves is a short upbeat. Where
    /// the time of the next line is announced, the staves end without one.
    void DropUpbeats(const BarlineTable& barlines);
    /// Drops those that stand among the notes: behind neither a barline nor a key signature, nor first in their system;
    /// those that are a stem with its head; and a C that is a part of a key signature.
    void DropMisplaced(const BarlineTable& barlines);
    void DropAccidentals(); ///< those of notes that look like a C, when the notes have been found

    void MarkOccupied(CPageEraser& eraser) const override;
    void RemoveNotesUnderTimeSignatures(); ///< when the stems have been found

    /// Whether it only announces the time of the next system.
    bool IsTrailingCourtesy(const TimeSignatureEntry& entry) const;

private:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
    TimeSignatureEntry& AddEntry(int staff, int numerator, int denominator);
    bool AreAtOnePlace(const TLocMgrData& entry, int staff, const CRect& rect) const;
};

} // namespace vx
