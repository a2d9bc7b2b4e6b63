#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/notes/LocStem.h"

#include <optional>

namespace vx {

/// A located beam: the upper edge of its outermost line, and the stems that it joins, which may be of two staves.
struct CLocBeamPage : BeamLine
{
    static constexpr int MostStems = 64; ///< A cadenza may hang on one beam.

    /// A stem is known by its place in the table of its staff.
    struct Stem
    {
        int staff = 0;
        int index = 0;
        CLocStem::End side = CLocStem::Upper; ///< the end of it that has the beam
    };

    explicit CLocBeamPage(const BeamLine& line) : BeamLine(line) {}

    bool HasStem(int staff, int index) const;
    void MergeStems(const CLocBeamPage& other); ///< as far as there is room
    void SortStems();                           ///< staff by staff, and from left to right
    /// The staff and the side that most of its stems have. Throws CLocExc_NoStemsInBeam.
    std::pair<int, CLocStem::End> StaffAndSide() const;
    /// The end with which a stem hangs on the beam, or at most so many columns beyond it; none for another's stem.
    std::optional<CLocStem::End> TakesStem(const CRect& stem, int tolerance, const StaveParams& staff) const;
    CRect Box() const; ///< between the two ends of the line

    FixedList<Stem, MostStems> stems;
    int stemCountAtStart = 0; ///< the stems from which it was traced
};

/// The beams of a page, from left to right. Whoever inserts or removes a stem does so through the CLocMgrSet, which
/// tells this manager.
class CLocMgrBeam : public CLocMgr
{
public:
    using CLocMgr::CLocMgr;

    /// Makes beams of what has been traced from the ends of the stems, and notes each at its stems.
    void Complete() override;
    /// Where a beam has stems on both sides, the line that was traced need not be the outermost one for each of them:
    /// counts those beyond it.
    void AlignStemSides();
    /// When the lines have been counted at every stem: one that leads to the next stem counts there too.
    void CarryLinesAcross();
    /// When the heads have been found: a head or a second and the strokes of an accidental close before it look like a
    /// beam. Where there is none, the stem is localised anew.
    void DropBeamsToAccidentals();
    /// When the small notes have been found: close before a note their heads may touch and look like a beam, too.
    void DropBeamsThroughSmallHeads();
    /// When the heads have been found: the stem of the other voice may lead down or up to a head that lies in a beam.
    void ReleaseStemsOfOtherVoice();
    void EmitAll(CScoreBuilder& builder, int cursor) override; ///< with their stems (notes/StemEmission.cpp)
    void RemoveAll() override { beams.clear(); }
    void MarkOccupied(CPageEraser& eraser) const override;

    int GetBeamCount() const { return int(beams.size()); }
    const std::vector<CLocBeamPage>& Beams() const { return beams; }
    const StaveParams& StaveParamsOf(const CLocBeamPage& beam) const; ///< of its first stem

    /// A stem has come in at that index. When it is the lower half of the stem before it, the lower beam goes with it.
    void RenumberAfterInsert(int staff, int index, bool splitOff = false);
    void RenumberAfterRemove(int staff, int index);

private:
    CLocStem& RecordOf(const CLocBeamPage::Stem& stem) const;
    bool IsTremolo(const CLocBeamPage& beam) const;

    void BuildFromStems();
    void AddTrace(const CLocBeamPage::Stem& stem);
    void AttachStems();
    void ExtendStems();
    bool StandsBesideLastStem(const CLocBeamPage& beam, const CLocBeamPage::Stem& stem) const;
    std::optional<CRect> FindExtension(const CLocBeamPage& beam, const CLocBeamPage::Stem& stem) const;
    CRect ExtensionArea(const CLocBeamPage::Stem& stem) const;
    bool JoinStems(const CLocBeamPage::Stem& stem, CRect area);
    int HomeStaff(const CLocBeamPage& beam) const;
    void MergeBeams();
    bool IsContinuation(const CLocBeamPage& whole, const CLocBeamPage& part) const;
    CRect StemsRect(const CLocBeamPage& beam) const;
    void TrimBeams();
    bool JoinsNotesOnBothSides(const CLocBeamPage& beam) const;
    void DropShortBeams();
    void MergeShared();
    void SetPageBeamThickness();
    void RecountLines();
    bool FitsBeam(CLocStem& record, const CLocBeamPage& beam, const CLocBeamPage::Stem& stem) const;
    void VerifyStems();
    void DropStemsThatMeet(CLocBeamPage& beam) const;
    CLocStem ReadWithoutBeam(const CLocBeamPage::Stem& stem) const;
    void DropEmptyBeams();

    std::vector<CLocBeamPage> beams;
};

} // namespace vx
