#pragma once

#include "Recognition/beams/LocMgrBeam.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/OctaveLineRecogniser.h"
#include "Recognition/localisation/RecognitionOptions.h"
#include "Recognition/localisation/SmallManagers.h"
#include "Recognition/localisation/StaffLocData.h"
#include "Recognition/marks/Arpeggios.h"
#include "Recognition/marks/LocMgrGuitarChord.h"
#include "Recognition/marks/SingleDigitList.h"
#include "Recognition/marks/Symbol.h"
#include "Recognition/neural/Image.h"
#include "Recognition/notes/GraceNotes.h"
#include "Recognition/notes/TabNumberRecognizer.h"
#include "Recognition/ocr/TextOcr.h"
#include "Recognition/page/PageEraser.h"
#include "Recognition/rests/LocMgrRest.h"
#include "Recognition/signatures/LocMgrKeySign.h"
#include "Recognition/signatures/LocMgrTimeSign.h"
#include "Recognition/staves/LocMgrBarline.h"

#include <map>
#include <mutex>
#include <stdexcept>
#include <thread>

namespace vx {

class CProgressInterface;

namespace trevakin {
class Trevakin;
}

/// Everything that has been located on a page, by kind and by staff. Each page recogniser owns one and empties it
/// between pages; the passes look staves up in it and leave in it what they find.
class CLocMgrSet
{
    friend class CLocMgr;
    std::vector<CLocMgr*> managers; // each enters itself here, so this comes before them

public:
    static constexpr int MostStaves = 64;

    /// Neither is owned; both are filled anew for every page.
    CLocMgrSet(const CRunLengthImage& image, const StaffTable& staves) : image(image), staves(staves) {}
    CLocMgrSet(const CLocMgrSet&) = delete;
    CLocMgrSet& operator=(const CLocMgrSet&) = delete;

    void ResetPage();

    void BeginPage(CProgressInterface& progress);
    /// Throws Cancelled once the user has given the page up, and TookTooLong when it has had its time. The page itself
    /// calls it while its ink is looked at, and each question to a network does; a loop that does neither has to.
    void StopIfCancelled() const;
    // No CLocExc, so that no pass catches them
    struct Cancelled
    {};
    struct TookTooLong : std::runtime_error
    {
        TookTooLong() : std::runtime_error("The page takes longer than it ever should.") {}
    };
    CProgressInterface* progress = nullptr; ///< while a page is recognised

    /// While it lives, the set and its staves show other runs of the page, such as those of the eraser.
    class ShownPage
    {
    public:
        ShownPage(CLocMgrSet& set, const CRunLengthImage& page);
        ShownPage(const ShownPage&) = delete;
        ~ShownPage() { Show(before); }

    private:
        void Show(const CRunLengthImage& page);

        CLocMgrSet& set;
        const CRunLengthImage& before;
    };

    // The page
    const CRunLengthImage& Image() const { return *shown; } ///< as it was printed, unless a ShownPage lives
    const CRunLengthImage& UnerasedImage() const { return image; }
    const StaffTable& Staves() const { return staves; }
    int PageWidth() const { return image.Width(); }
    int PageHeight() const { return image.Height(); }
    bool IsInsidePage(const XYWHRect& box) const { return image.IsOnPage(RectFromXYWH(box)); }
    /// A box that begins outside the page is moved onto it, and one that ends outside is cut. All 0 when nothing is
    /// left.
    void ClipToPage(XYWHRect& box) const;
    void ClipRectToPage(CRect& rect) const; ///< only cuts

    // Its staves. An index that no page can have throws CLocExc_BadNumStave.
    /// Gives every staff of the table its block, with the geometry in it.
    void SetUpStaffGeometry();
    int StaffCount() const { return int(staffData.size()); }
    StaffLocData* StaffAt(int staff) const;   ///< null behind the last one
    StaffLocData& StaffData(int staff) const; ///< throws behind the last one, too
    /// The staff whose middle is nearest to that of the rectangle; null on a page without staves.
    StaffLocData* NearestStaff(const CRect& rect) const;
    // Whose a mark is that stands between two staves (StaffOfMark.cpp)
    StaffLocData* StaffOfWord(const CRect& word) const; ///< the nearer one, with its notes
    /// Also of a hairpin. Players have theirs below their staff, singers above it.
    StaffLocData* StaffOfDynamic(const CRect& mark) const;
    /// Of "cresc." and its like. Between two systems, they belong to the nearer one.
    StaffLocData* StaffOfDynamicWord(const CRect& words) const;
    /// Of slanted words and changes of tempo. Players have most of them below their staff, like dynamics.
    StaffLocData* StaffOfDirection(const CRect& words) const;
    /// Of words such as "Allegro" or "Meno mosso", which stand above the system that they are for.
    StaffLocData* StaffOfTempo(const CRect& words) const;
    /// Of "pizz." and its like, which stand above the player's staff unless they cling to the other one.
    StaffLocData* StaffOfTechnique(const CRect& words) const;
    StaffLocData* StaffOfTrill(const CRect& mark) const; ///< which stands above its staff, as a rule
    void GiveDynamicsToStaves();                         ///< when the notes and the lyrics are known
    std::vector<int> StavesOverlapping(const XYWHRect& box) const;
    int StaffGapY(int staff, int x) const; ///< halfway to the next staff; the last row of the page below the last one
    /// The next staff above (-1) or below (+1) at a column; behind an ossia, also the one after it.
    FixedList<StaffLocData*, 2> NeighboursAt(int staff, int direction, int x) const;
    StaffRange SystemOfStaff(int staff) const;
    int MedianLineInk(const StaffRecord& staff) const;
    bool HasSpecks() const; ///< in the margin at the right of the staves, where nothing is printed

    // Their stems
    CLocStem& StemRecordOf(int staff, int stem) const { return StaffData(staff).StemRecordAt(stem); }
    void InsertStemRecord(int staff, const CLocStem& stem); ///< at its place; left out when the table is full
    void RemoveStemRecord(int staff, int stem);
    void RemoveStemsUnder(int staff, const CRect& rect);

    /// Hands every kind of symbol to the builder, which has the systems of the page (WriteOut.cpp).
    void WriteToScore(CScoreBuilder& builder, int cursor);
    void WriteStems(CScoreBuilder& builder, int cursor); ///< those that no beam has taken along
    /// After the words of the page, which give the diagrams their names.
    void WriteGuitarChords(CScoreBuilder& builder, int cursor) { guitarChords.EmitAll(builder, cursor); }

    RecognitionOptions options;
    // The passes that find stems and notes, in their order (notes/StemPasses.cpp, notes/SharedStems.cpp)
    void FindStems(const BarlineTable& bars);
    void ShareStemsWithNeighbours();
    void DropStrokesOfSignatures();
    void TraceAllEndStrokes();
    void CensusStemWidths();
    void LocaliseAllNotes();
    void ResolveSharedStems();
    void RemoveGraceNoteHeads(); ///< and gives all grace notes to their manager (notes/GraceNotes.cpp)

    // The passes that find what is left when the notes are known (SymbolErasure.cpp, SymbolConflicts.cpp)
    /// Leaves the erased page in the eraser, with whole staff lines. Returns it as it was before those were drawn
    /// again.
    CPageEraser EraseLocatedSymbols();
    /// Returns the glyphs of the erased page that are still unexplained.
    std::vector<XYWHRect> ResolveSymbolConflicts();
    void EraseAllSymbols(CPageEraser& page) const; ///< With the lines of the staves gone, what stays was not read.
    void AddFingerings(); ///< the digits that stand alone, and in no bracket or slur of a tuplet
    void DropFingeringsOnTabNumbers();
    void DropSpecksAmongDots();     ///< and what else looks like a staccato dot
    void FindDotsUnderFingerings(); ///< staccato dots that touch them
    void DropFingeringsOnArcs();    ///< decides whether a digit over a beam is a finger or a tuplet

    /// Whether a tall word is the heads of chords that stand out of their staff.
    bool ConsistsOfHeads(const CRect& word) const;
    /// Where no note can stand, but the number of a bar.
    bool StandsAtStartOfStaff(int staff, const CRect& glyph) const;
    /// In the gap of the thin line over a tuplet: the network, which knows no 6, takes it for another digit.
    bool StandsInBracket(const CRect& digit) const;
    bool StandsBeforeMusic(int staff, const CRect& glyph) const; ///< before the end of the clef and the key in its line
    bool StandsBehindMusic(int staff, const CRect& glyph) const; ///< where a line announces the signatures of the next
    bool IsExplained(const CRect& glyph) const;                  ///< A located symbol has some of its ink.

    // Whether a rectangle meets such a symbol; it then becomes that symbol's (SymbolQueries.cpp)
    bool GuitarSymbolAt(CRect& rect) const;
    bool HasDynamicOrPedalAt(CRect& rect) const;
    bool IsDynamicOrPedalText(CRect& rect, int letters) const; ///< one that a text of that length may be a reading of

    /// Whether a word stands on or just above a chord diagram, which the builder's library then names after it.
    bool FindGuitarChordAt(const CRect& word, const CString& text, CScoreBuilder& builder);
    void AddGuitarSymbol(int staff, const CRect& rect);            ///< unless it is there already
    bool LiesOnAccent(const CRect& hairpin) const;                 ///< of which it is only a second reading
    bool IsClaimedByNoteOrRest(CPoint first, CPoint second) const; ///< both lie at one of their fermatas

    // Beams that are at least so wide
    bool BeamAt(CRect& rect, int leastWidth) const; ///< the rectangle meets the box of one, and becomes that box
    bool BeamCrosses(const CRect& rect, int leastWidth) const; ///< solid ink joins the rectangle to one

    bool thinStemPage = false;                  ///< its stems are so thin that heads may have come loose from them
    const trevakin::Trevakin* engine = nullptr; ///< the networks, while the passes of a page run

    // Its text (TextQueries.cpp)
    OcrPageImages pageImages;                         ///< as it was printed
    CTextOcr* textEngine = nullptr;                   ///< has read the text of the page, while its passes run
    const std::vector<LineResult>& TextLines() const; ///< none without that engine
    void ReadText();
    bool OverlapsText(const XYWHRect& box) const; ///< a glyph beside the staves that lies in a line of text
    bool IsLineOfTitle(const LineResult& line,
                       bool countsSmallWords = false) const; ///< several words high above the first staff, or "Op. 1"
    bool LiesInWord(const CRect& glyph) const;               ///< as one letter of several
    bool LiesInChordName(const CRect& glyph) const;          ///< as a part of it
    bool LiesInTextBesideStaff(const CRect& glyph) const;    ///< as one letter or digit of several
    bool LiesInSungWord(CPoint point) const;
    bool NamesBassButtons(const LineResult& line) const; ///< those of an accordion, under a staff
    void DropAccentsOnBows();                            ///< An up-bow of the next staff looks like an accent below.
    void DropMarksInText();                      ///< The foot of a 2 looks like a tenuto, an A like a strong accent.
    void DropDynamicsInWords();                  ///< and trills: many letters look like them
    void DropWordsOfSigns();                     ///< The engine reads letters into marks, stems and ledger lines, too.
    bool IsWordOfSigns(const CRect& word) const; ///< for one that is read after DropWordsOfSigns
    /// An engine for a few characters of pageImages, with empty lists. Each thread has its own, and its lists last
    /// until that thread's next call.
    CTextOcr& ShortReader() const;

    // Its symbols
    CLocMgrBarline barlines{*this};
    CLocMgrBeam beams{*this};
    CLocMgrGraceNotes graceNotes{*this};
    CLocMgrClef clefs{*this};
    CLocMgrKeySign keySignatures{*this};
    CLocMgrTimeSign timeSignatures{*this};
    CLocMgrJumps jumps{*this};
    CLocMgrBreathMarks breathMarks{*this};
    CLocMgrMultiMeasureRests multiMeasureRests{*this};
    CLocMgrMeasureRepeat measureRepeats{*this};
    CLocMgrUnread unread{*this};
    CLocMgrTrill trills{*this};
    CLocMgrRehearsalMarks rehearsalMarks{*this};
    CLocMgrMetronomeMarks metronomeMarks{*this};
    CLocMgrFingering fingerings{*this};
    CLocMgrLongPedal longPedals{*this};
    OctaveLineRecogniser octaveLines{*this};
    TabNumberRecognizer tabNumbers{*this};
    CLocMgrTrash trash{*this};
    CLocMgrGuitar guitarBoxes{*this};
    CLocMgrGuitarChord guitarChords{*this};
    CLocMgrText texts{*this};
    CLocMgrRest rests{*this};
    DynamicSymbols dynamics{*this};
    CPedalPed pedalPed{*this};
    CPedalStar pedalStar{*this};
    ArpeggioCollector arpeggios{*this};
    SingleDigitList singleDigits{*this};
    CLongSymbolRecognizer longSymbols{*this};

    CPageEraser eraser;

private:
    std::thread::id thread;  ///< that has begun the page; others only help it
    double startSeconds = 0; ///< of that thread's time, when the page was begun

    std::pair<StaffLocData*, StaffLocData*> StavesAround(const CRect& mark) const;
    int DistanceToSignsAbove(const StaffLocData& staff, const CRect& word) const;
    StaffLocData* NearerWithSlurs(const CRect& words) const;
    int StaffOfDynamicAt(const CRect& words) const;
    bool HasVerseAbove(const CRect& mark, const StaffLocData& staff) const;
    bool IsSung(const StaffLocData& staff) const; ///< has lyrics below it
    bool ArePlayersOfSystem(const StaffLocData& above, const StaffLocData& below) const;

    int InkOfLaterSignsIn(const CRect& word) const; ///< which the eraser still has
    void DropLeadingRecords();                      ///< the stems in the clef and key at the start of each staff
    void EraseStems();
    int FindAccidentalsOnErasedPage();
    void SettleOverlappingAccidentals();
    void DropDotsOnRests();
    void ResolveDotMarks();
    void CheckKeySignaturesAgainstNotes();
    void CleanMarks();

    const CRunLengthImage& image;
    const CRunLengthImage* shown = &image;
    const StaffTable& staves;
    std::vector<std::unique_ptr<StaffLocData>> staffData;
    mutable std::mutex shortReadersLock;
    mutable std::map<std::thread::id, std::unique_ptr<CTextOcr>> shortReaders;
};

} // namespace vx
