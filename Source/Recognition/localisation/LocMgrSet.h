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
#include "Recognition/neural/NetworkImage.h"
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

/// A page and everything that has been located on it, by kind and by staff. Each page recogniser owns one and empties
/// it between pages. The passes look up in it what they need and leave in it what they find: RecognitionPasses.cpp has
/// a table of that.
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

    RecognitionOptions options;

    // The page
    const CRunLengthImage& Image() const { return *shown; } ///< as it was printed, unless a ShownPage lives
    const CRunLengthImage& UnerasedImage() const { return image; }
    int PageWidth() const { return image.Width(); }
    int PageHeight() const { return image.Height(); }
    bool IsInsidePage(const XYWHRect& box) const { return image.IsOnPage(RectFromXYWH(box)); }
    /// A box that begins outside the page is moved onto it, and one that ends outside is cut. All 0 when nothing is
    /// left.
    void ClipToPage(XYWHRect& box) const;
    void ClipRectToPage(CRect& rect) const; ///< only cuts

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
    CPageEraser eraser; ///< has the page without what was located before the rests

    // Its staves. An index that no page can have throws CLocExc_BadNumStave.
    const StaffTable& Staves() const { return staves; }
    /// Gives every staff of the table its block, with the geometry in it.
    void SetUpStaffGeometry();
    int StaffCount() const { return int(staffData.size()); }
    const std::vector<std::unique_ptr<StaffLocData>>& EachStaff() const { return staffData; }
    StaffLocData* StaffAt(int staff) const;   ///< null behind the last one
    StaffLocData& StaffData(int staff) const; ///< throws behind the last one, too
    /// The staff whose middle is nearest to that of the rectangle; null on a page without staves.
    StaffLocData* NearestStaff(const CRect& rect) const;
    std::vector<int> StavesOverlapping(const XYWHRect& box) const;
    int StaffGapY(int staff, int x) const; ///< halfway to the next staff; the last row of the page below the last one
    /// The next staff above (-1) or below (+1) at a column; behind an ossia, also the one after it.
    FixedList<StaffLocData*, 2> NeighboursAt(int staff, int direction, int x) const;
    StaffRange SystemOfStaff(int staff) const;

    // Their stems, with the notes and all that hangs on them
    CLocStem& StemRecordOf(int staff, int stem) const { return StaffData(staff).StemRecordAt(stem); }
    void InsertStemRecord(int staff, const CLocStem& stem); ///< at its place; left out when the table is full
    void RemoveStemRecord(int staff, int stem);
    void RemoveStemsUnder(int staff, const CRect& rect);
    bool thinStemPage = false; ///< they are so thin that heads may have come loose from them

    // Its other symbols, a manager for each kind
    CLocMgrBarline barlines{*this};
    CLocMgrClef clefs{*this};
    CLocMgrKeySign keySignatures{*this};
    CLocMgrTimeSign timeSignatures{*this};

    CLocMgrBeam beams{*this};
    CLocMgrGraceNotes graceNotes{*this};
    TabNumberRecognizer tabNumbers{*this};
    CLocMgrRest rests{*this};
    CLocMgrMultiMeasureRests multiMeasureRests{*this};
    CLocMgrMeasureRepeat measureRepeats{*this};

    DynamicSymbols dynamics{*this};
    CPedalPed pedalPed{*this};
    CPedalStar pedalStar{*this};
    CLocMgrLongPedal longPedals{*this};
    CLocMgrTrill trills{*this};
    CLocMgrFingering fingerings{*this};
    ArpeggioCollector arpeggios{*this};
    OctaveLineRecogniser octaveLines{*this};
    CLongSymbolRecognizer longSymbols{*this}; ///< slurs, ties, hairpins, tuplets and endings

    CLocMgrJumps jumps{*this};
    CLocMgrBreathMarks breathMarks{*this};
    CLocMgrRehearsalMarks rehearsalMarks{*this};
    CLocMgrMetronomeMarks metronomeMarks{*this};
    CLocMgrGuitar guitarBoxes{*this};
    CLocMgrGuitarChord guitarChords{*this};

    // What is not yet a symbol, or none
    SingleDigitList singleDigits{*this};
    CLocMgrText texts{*this};
    CLocMgrTrash trash{*this};
    CLocMgrUnread unread{*this};

    const std::vector<CLocMgr*>& Managers() const { return managers; } ///< all of these that are one

    // Its text; TextQueries.h says what lies in it.
    OcrPageImages pageImages;                         ///< as it was printed
    CTextOcr* textEngine = nullptr;                   ///< has read the text of the page, while its passes run
    const std::vector<LineResult>& TextLines() const; ///< none without that engine
    bool OverlapsText(const XYWHRect& box) const;     ///< a glyph beside the staves that lies in a line of text
    /// An engine for a few characters of pageImages, with empty lists. Each thread has its own, and its lists last
    /// until that thread's next call.
    CTextOcr& ShortReader() const;

    // What stands at a place already (SymbolQueries.cpp)
    bool IsExplained(const CRect& glyph) const;                    ///< A located symbol has some of its ink.
    bool IsClaimedByNoteOrRest(CPoint first, CPoint second) const; ///< both lie at one of their fermatas
    // Whether a rectangle meets such a symbol; it then becomes that symbol's
    bool GuitarSymbolAt(CRect& rect) const;
    bool HasDynamicOrPedalAt(CRect& rect) const;
    bool IsDynamicOrPedalText(CRect& rect, int letters) const; ///< one that a text of that length may be a reading of
    bool BeamAt(CRect& rect, int leastWidth) const;            ///< the box of a beam that is at least so wide
    bool BeamCrosses(const CRect& rect, int leastWidth) const; ///< solid ink joins the rectangle to such a beam

    void AddGuitarSymbol(int staff, const CRect& rect); ///< unless it is there already

    // Into the score
    /// Hands every kind of symbol to the builder, which has the systems of the page (WriteOut.cpp).
    void WriteToScore(CScoreBuilder& builder, int cursor);
    void WriteStems(CScoreBuilder& builder, int cursor); ///< those that no beam has taken along
    /// Whether a word stands on or just above a chord diagram, which the builder's library then names after it.
    bool FindGuitarChordAt(const CRect& word, const CString& text, CScoreBuilder& builder);
    /// After the words of the page, which give the diagrams their names.
    void WriteGuitarChords(CScoreBuilder& builder, int cursor) { guitarChords.EmitAll(builder, cursor); }

    // What runs it
    const trevakin::Trevakin* engine = nullptr; ///< the networks, while the passes of a page run
    CProgressInterface* progress = nullptr;     ///< while a page is recognised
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

private:
    int MedianLineInk(const StaffRecord& staff) const;
    bool HasSpecks() const; ///< in the margin at the right of the staves, where nothing is printed

    const CRunLengthImage& image;
    const CRunLengthImage* shown = &image;
    const StaffTable& staves;
    std::vector<std::unique_ptr<StaffLocData>> staffData;
    std::thread::id thread;  ///< that has begun the page; others only help it
    double startSeconds = 0; ///< of that thread's time, when the page was begun
    mutable std::mutex shortReadersLock;
    mutable std::map<std::thread::id, std::unique_ptr<CTextOcr>> shortReaders;
};

} // namespace vx
