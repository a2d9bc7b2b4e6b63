#pragma once

#include "Recognition/lines/ArcheInfo.h"
#include "Recognition/lines/Tuplet.h"
#include "Recognition/page/RunLengthImage.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace vx {

class CLocMgrSet;
class CPageEraser;
struct ThinStroke;

/// The bracket over the bars of a first or second ending.
struct CEnding
{
    int staff = 0;            ///< the one below it
    CRect rect;               ///< from the line down to the end of the longer hook
    CRect numbersRect;        ///< with the dot behind the last one
    std::uint8_t numbers = 0; ///< bit k - 1 stands for ending k; none when no number was read
    bool hasStartHook = false;
    bool hasEndHook = false;
};

/// Finds the symbols that stretch over a distance: slurs, ties, hairpins, tuplets and endings. The page's CLocMgrSet
/// owns it, and runs it on the page as it was printed when the notes are known.
///
/// Most finders start from a *seed*: a black run in a row that is longer than a head is wide. As a rectangle it has no
/// height.
class CLongSymbolRecognizer
{
public:
    explicit CLongSymbolRecognizer(CLocMgrSet& set) : set(set) {}

    void FindOnPage();
    /// When the dynamics are on their staves: a hairpin behind one, at the same height, is for the same players.
    void GiveHairpinsToTheirRows(); // ShortHairpins.cpp
    void ClearAll();

    const std::vector<CArcheInfo>& Arcs() const { return arcs; } ///< with the hairpins
    const std::vector<CTuplet>& Tuplets() const { return tuplets; }
    const std::vector<CEnding>& Endings() const { return endings; }
    void MarkOccupied(CPageEraser& eraser) const; ///< erases them (SymbolErasure.cpp)

    // Into the score: LongSymbolHandOver.cpp
    void HandOverAll(CScoreBuilder& builder, int cursor);
    bool IsUsableTuplet(size_t index) const;                     ///< it will go there
    const CTuplet* FindUsableTupletAt(const CRect& digit) const; ///< whose number that is; null when there is none
    bool HasSureTupletAt(const CRect& digit) const;              ///< that digit is no finger
    void RemoveBeamGroupTupletAt(const CRect& digit);            ///< unless the digit is italic

private:
    /// The rows are scanned twice. From above one meets the apex of an arc that bulges upwards first, from below that
    /// of one that bulges downwards. The value is the step from row to row, and so the way that the arms go.
    enum Pass
    {
        Downward = 1,
        Upward = -1
    };

    /// An ending before its numbers are read.
    struct EndingLine
    {
        CEnding ending;
        CRect line;      ///< without the hooks
        bool isInPieces; ///< there is only one at each end; without numbers it is no ending
    };

    /// What can be told of a seed from the ink and the notes alone.
    struct Seed
    {
        CRect run;
        bool isInStaff;
        bool isThick;
        bool isOfBracket = false;
        std::optional<EndingLine> ending = {};
        std::optional<CArcheInfo> hairpin = {};
    };

    // The page and its seeds: LongSymbolRecognizer.cpp
    std::vector<Seed> FindSeeds(const StaffGauge& staff, const CRect& region) const; ///< row by row, from above
    void TryAllSeeds(const StaffGauge& staff, const std::vector<Seed>& seeds);
    void DispatchSeed(const StaffGauge& staff, const Seed& seed, Pass pass);
    bool IsInKnownApex(const CRect& seed) const;
    void NoteApex(const CRect& apex);
    void AddArc(const CArcheInfo& arc);
    void CompleteTuplets();
    void DropPedalLinesOfBrackets();
    void DropMarksOnPedalLines();
    void DropDotsOfTies();
    void RemoveArcPairs();
    void DropHairpinsOnHeads();
    void DropArcsInBrackets();

    // Slurs and ties: ArcTracing.cpp, NoteheadTies.cpp
    static bool IsThickSeed(const StaffGauge& staff, const CRect& seed);
    bool FindArc(const StaffGauge& staff, const CRect& seed, Pass pass);
    bool TraceOuterArc(const StaffGauge& staff, const CRect& seed, Pass pass);
    bool TraceInnerArc(const StaffGauge& staff, const CRect& seed, Pass pass);
    bool MergesWithExisting(const CArcheInfo& arc);
    bool JoinsInnerArc(const StaffGauge& staff, const CArcheInfo& arc);
    bool OfferAsPedalBracket(const CRect& rect, int staff);
    void FindNoteheadTies(const StaffGauge& staff);
    void FindTieBetween(const StaffGauge& staff, const XYWHRect& left, const XYWHRect& right, Pass pass);
    void FindSlursOfGraceNotes(const StaffGauge& staff);   // GraceSlurs.cpp
    void FindTiesAlongLines(const StaffGauge& staff);      // TiesAlongLines.cpp
    void FindTiesIntoAccidentals(const StaffGauge& staff); // TiesIntoAccidentals.cpp
    void LeadTiesPastAccidentals(const StaffGauge& staff);

    // What has no seed: StrokeSymbols.cpp
    void TakeThinStrokes(const StaffGauge& staff, std::vector<ThinStroke>& strokes);
    void AddOrCompleteArc(const StaffGauge& staff, const ThinStroke& stroke);
    void AddOrCompleteHairpin(CArcheInfo hairpin);
    void DropStrayArcs();

    // ShortHairpins.cpp
    std::optional<int> StaffOfRowBefore(const CRect& wedge, int space) const;
    void TakeShortHairpins();
    void ReadNarrowHairpinsAsAccents();

    // Hairpins.cpp, Endings.cpp
    static std::optional<CArcheInfo> FindHairpin(const StaffGauge& staff, const CRect& seed, CArcheInfo::Kind kind);
    static std::optional<EndingLine> FindEndingLine(const StaffGauge& staff, const CRect& seed);
    void TakeEnding(const EndingLine& found);
    /// Of the last ending some printers show only the hook and the number, right behind the one before.
    void FindEndingsWithoutLine();

    // TupletFinders.cpp
    void FindBeamGroupTuplets();
    static bool IsBracketLine(const StaffGauge& staff, const CRect& seed);
    void TakeBracket(const StaffGauge& staff, const CRect& seed);
    void FindBracketsByNumbers();
    void FindHalfBracketNextTo(const CRect& digit, int value, int direction);
    void WidenWornBrackets();
    void AddOrCompleteTuplet(const StaffGauge& staff, const CTuplet& candidate);
    void TakeArcsOfTuplets();
    using NumbersAtArc = std::array<std::optional<LocatedNumber>, 2>;
    bool ArcAsTuplet(const CArcheInfo& arc, const NumbersAtArc& numbers);
    void FindBareNumbers();
    const CTuplet* ValidTupletAt(const CRect& rect) const;
    bool IsInTuplet(const CRect& rect) const; ///< it is a piece of a bracket

    // LongSymbolHandOver.cpp
    bool IsToBeSkipped(const CArcheInfo& arc) const;
    bool IsDuplicateHairpin(const CArcheInfo& hairpin) const;
    bool IsDuplicateTuplet(size_t index) const;
    bool IsDoubtfulTuplet(size_t index) const; ///< its measure has to need it
    bool MayBeSlur(const CArcheInfo& arc) const;
    std::vector<const RecogArc*> RivalsOf(const CArcheInfo& arc) const;
    bool MeetsLongPedal(CRect rect) const;

    CLocMgrSet& set;
    std::vector<CArcheInfo> arcs;
    std::vector<CArcheInfo> shortWedges; ///< that may be hairpins, accents or pieces of anything
    std::vector<CTuplet> tuplets;
    std::vector<CEnding> endings;
    std::vector<std::vector<Interval>> apexesByRow; ///< the columns of those that have been found
};

} // namespace vx
