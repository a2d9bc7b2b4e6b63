#pragma once

#include "Recognition/builder/RecogArc.h"
#include "Recognition/builder/RecogLayout.h"
#include "Recognition/builder/RecogSummary.h"
#include "Score/Files/RecordTags.h"
#include "Score/Layout/PageFormat.h"
#include "Score/RecogRect.h"
#include "Score/ScoreUpdates.h"

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace vx {

class CAccelerandoChunkData;
class CAll8ChunkData;
class CArpeggioChunk;
class CBarlineChunk;
class CBeamChunkData;
class CCrescendoChunkData;
class CDynaSymbolChunk;
class CGuchLibrary;
class CGuitarChordChunk;
class CHairpinChunkData;
class CJumpChunk;
class CLongChunkData;
class CLongPedalChunkData;
class CMeasure;
class CMeasureChunk;
class CMeasureSimplePosChunk;
class CNoteChunk;
class CPart;
class CBreathChunk;
class CPedalChunk;
class CRestChunk;
class CSlurChunkData;
class CStaff;
class CStemChunk;
class CSystem;
class CTabulatureNoteChunk;
class CTabulatureStemChunk;
class CTempoMarkChunk;
class CTempoSymbolChunk;
class CTextChunk;
class CTimeSignatureChunk;
class CTrillChunkData;
class CTupletChunkData;
class CVerticalEventChunk;
class OcrWordCorrector;
struct CGuitarChunkData;
struct PageImage;
struct StaffRange;
struct StaffRecord;
struct StaffTable;

/// Turns what was found on a page into the objects of a score, which must be that of a document of its own:
///
///     builder.BeginPart();
///     builder.BeginPage(image, format, dpi);
///     builder.BuildSystems(staves);
///     builder.SetCursorToStaff(0, 3);
///     builder.AddDynamic(0, rect, kind); ...
///     builder.EndPage();
///
/// It is told pixels of the page. The staff of a symbol is the one under a cursor, of which there are four. Barlines
/// come first, because they split the bars; then signatures and clefs, because positions count from behind them. Where
/// there is no measure for a symbol, nothing is made and the answer is null or false. Nothing here can be undone, and
/// between BeginPage and EndPage the updates of the score are paused.
class CScoreBuilder
{
public:
    /// Neither is owned. Texts are corrected against the dictionary.
    explicit CScoreBuilder(CScore& score, const OcrWordCorrector* dictionary = nullptr);
    ~CScoreBuilder();

    // The page: ScoreBuilder.cpp
    void BeginPart();
    void BeginPage(const PageImage& image, const PageFormat& format, int dpi); ///< a page without a file has no path
    void BuildSystems(const StaffTable& table);                                ///< one bar for each system
    /// For the ossias that have come into the table since, each directly before its staff.
    void AddOssiaStaves(const StaffTable& table);
    void EndPage();
    const RecogSummary& Statistics() const { return statistics; }

    // Its staves, and the cursors: ScoreBuilderCursors.cpp
    static constexpr int CursorCount = 4;
    static constexpr int First = 0, Next = 0x7FFF, Previous = -1; ///< steps; any other number is the index to go to

    int SystemCount() const { return int(staffLayout.size()); }
    int TotalStaffCount() const;
    const RecogStaff* StaffByFlatIndex(int number) const; ///< null behind the last one

    // The cursor must stand on one.
    const RecogSystem& CursorSystem(int cursor) const { return staffLayout.at(cursors[cursor].system); }
    const RecogStaff& CursorStaff(int cursor) const { return CursorSystem(cursor).staves.at(cursors[cursor].staff); }
    int CursorStaffIndex(int cursor) const { return cursors[cursor].staff; } ///< within its system
    int CursorStaffNumber(int cursor) const { return CursorStaff(cursor).staffNumber; }
    int CursorSystemStaffCount(int cursor) const { return int(CursorSystem(cursor).staves.size()); }

    // False when the step leads outside. The cursor then stands before the first system, or the first staff.
    bool StepSystemCursor(int cursor, int step);
    bool StepCursor(int cursor, int step);
    void ResetCursor(int cursor) { cursors[cursor] = {}; }
    void ResetStaffCursor(int cursor) { cursors[cursor].staff = -1; }
    void CopyCursor(int from, int to) { cursors[to] = cursors[from]; }
    // False, and the cursor stays, when there is no such staff.
    bool SetCursorToStaff(int cursor, int number);
    bool SetCursorToStaffBelow(int cursor, CPoint place) { return SetCursorToStaff(cursor, StaffBelow(place)); }
    bool SetCursorToStaffAbove(int cursor, CPoint place) { return SetCursorToStaff(cursor, StaffAbove(place)); }

    // Numbers of staves, without ossias
    int StaffBelow(CPoint place) const; ///< the first that begins below it; -1 when there is none
    int StaffAbove(CPoint place) const;
    bool IsOnPageOf(const RecogStaff& staff, CPoint place) const;

    // Its bars: ScoreBuilderBars.cpp
    /// Where a column of the page lies in the score.
    struct Place
    {
        explicit operator bool() const { return measure != nullptr; }

        CSystem* bar = nullptr;
        CMeasure* measure = nullptr; ///< of the cursor's staff
        int offset = 0;              ///< from the left edge of the bar, in units of the score
    };
    Place MeasureAt(int cursor, int x) const;      ///< beside the system, in its first or its last bar
    int MeasurePosition(const Place& place) const; ///< negative within the bar's clef and signatures
    bool IsSystemStartMeasure(const CMeasure& measure) const;
    bool IsSystemStartBar(const CSystem& bar) const;
    bool IsSystemEndBar(const CSystem& bar) const;

    /// x counts from the left end of the system. Returns the barline there: an old one when that is near, and the one
    /// that ends the system when fewer than leastTrail pixels would be left before it.
    CBarlineChunk* SplitBarAt(int cursor, int x, int leastTrail = -1);
    /// Bit k - 1 stands for ending k; without any, the ending gets its number when the part is finished.
    void MarkEnding(int cursor, const CRect& rect, bool hasStartHook, bool hasEndHook, unsigned bits);
    CJumpChunk* AddJump(int cursor, const CRect& rect, int kind); ///< a CJumpChunk::Kind
    void AddMeasureRepeat(int cursor, const CRect& rect, bool onlyIfEmpty);
    void AddMultiMeasureRest(int cursor, const CRect& rect, int barCount);
    void MarkAsDoubtful(int cursor, const CRect& rect); ///< the measure in which it stands

    // Signs: ScoreBuilderSigns.cpp. Kinds are those of the elements.
    void AddClef(int cursor, const CRect& rect, int code);                    ///< a ClefCode
    void AddKeySignature(int cursor, const CRect& rect, int kind, int count); ///< flats or sharps
    /// A first number of 0 stands for common time, or with a second number of 2 for cut time.
    CTimeSignatureChunk* AddTimeSignature(int cursor, const CRect& rect, int first, int second);
    CDynaSymbolChunk* AddDynamic(int cursor, const CRect& rect, int kind);
    CPedalChunk* AddPedal(int cursor, const CRect& rect, int kind);
    CBreathChunk* AddBreathMark(int cursor, const CRect& rect);
    CTempoSymbolChunk* AddTempoSymbol(int cursor, const CRect& rect, int kind);
    CTempoMarkChunk* AddMetronomeMark(int cursor, const CRect& rect, int unit, int dots, int beatsPerMinute);
    /// Call this before AddText: texts are only corrected on a page whose lyrics are in the dictionary's language.
    void TellLanguageBy(const CString& lyrics);
    CTextChunk* AddText(int cursor, const CRect& rect, CString text, int height, bool italic);
    CTextChunk* AddRehearsalMark(int cursor, const CRect& box, FrameShape frame, const CString& text);
    /// Notes that a verse begins at that row below the staff, and returns its index.
    int AddLyricLine(int cursor, int y);
    void NoteKindOfChord(const CString& printed); ///< whether it has "min" or "m"
    void NoteLyricSize(int height);               ///< of the letters of such a line, as AddText takes it
    /// With lookUp the chord is a name, and gets its diagram from the library. Without, it is a diagram, and gets its
    /// name from there if it has none.
    CGuitarChordChunk* AddGuitarChord(int cursor, const CRect& rect, CGuitarChunkData chord, bool lookUp,
                                      int appearance);
    const CGuchLibrary& GuitarChordLibrary(); ///< loaded on first use

    // Notes and rests: ScoreBuilderNotes.cpp. Codes are duration codes; the position of a head is 132 on the middle
    // line, and one more for each step upwards.
    /// The rows are where it meets its first and its last stem. Hand it to AddStem for each of them.
    CBeamChunkData* NewBeam(int cursor, int startY, int endY);
    /// Each gets an event of its own, a hair before x or behind it; finishing the part merges those that belong
    /// together.
    CStemChunk* AddStem(int cursor, int x, int code, int dots, bool beforeX, CBeamChunkData* beam);
    void AddTremolo(CStemChunk* first, CStemChunk* second, int strokes); ///< between two stems on one staff
    /// To the last stem that was added. A relation below 0 puts it on the staff above, one above 0 on the staff below.
    CNoteChunk* AddNoteToStem(int position, int accidental, int relation, const CRect& rect);
    void SetStemLength(int cursor, CStemChunk& stem, bool up, const CRect& rect);  ///< when it has its notes
    CRestChunk* AddRest(int cursor, int x, int code, int dots, const CRect& rect); ///< null far from the staff
    CStemChunk* AddGraceNote(int cursor, const CRect& rect, int position, int accidental, bool isLong, int code,
                             CBeamChunkData* beam);
    CTabulatureStemChunk* AddTabStem(int cursor, const CRect& rect, int code, int dots);
    CTabulatureNoteChunk* AddTabNote(CTabulatureStemChunk& stem, int string, int fret, const CRect& rect);
    /// The partner is the part of the same line on the staff above, or null.
    CArpeggioChunk* AddArpeggio(int cursor, CVerticalEventChunk& event, const CRect& rect, CArpeggioChunk* partner);
    std::vector<CVerticalEventChunk*> CollectVerticalEvents(int cursor) const; ///< of the staff, within its system

    // Spanners: ScoreBuilderSpanners.cpp
    CAccelerandoChunkData* AddAccelerando(int cursor, const CRect& rect, int kind);
    CAll8ChunkData* AddOctaveLine(int cursor, CRect rect);
    CCrescendoChunkData* AddCrescendo(int cursor, const CRect& rect, int kind);
    /// Widens the rectangle to the left. One that is open at its tip goes on in another line.
    CHairpinChunkData* AddHairpin(int cursor, CRect& rect, bool crescendo, bool isOpenAtTip = false);
    CTrillChunkData* AddTrill(int cursor, CRect rect, HooklessEnds cut = {});
    struct PrintedTuplet
    {
        int number;
        bool hasBracket = true;
        bool isDoubtful = false; ///< It is hidden, until finishing the part shows or removes it.
    };
    /// A rectangle that stands on its head says that the bracket is below the notes.
    CTupletChunkData* AddTuplet(int cursor, const CRect& rect, const PrintedTuplet& printed);
    CLongPedalChunkData* AddLongPedal(int cursor, const CRect& rect, const std::vector<int>& changeColumns,
                                      HooklessEnds open = {});
    CSlurChunkData* AddSlur(int cursor, const RecogArc& arc);
    /// The rivals are other arcs that may end at the same chords. At the end of a system a tie may lack a note, which
    /// it gets when the part is finished.
    bool AddTie(int cursor, const RecogArc& arc, const std::vector<const RecogArc*>& rivals);
    /// Returns the palette's command for what it has made, or 0.
    uint32_t AddTieOrSlur(int cursor, const RecogArc& arc, bool slurAllowed,
                          const std::vector<const RecogArc*>& rivals);

private:
    int DropOfClef(const CVerticalEventChunk& event) const;
    struct Cursor
    {
        int system = -1;
        int staff = -1;
    };
    /// Its markers are set when the page ends, because its bars are still split until then.
    struct OssiaPassage
    {
        CStaff* staff;
        int system;
        int left;
        int right;
    };

    int32_t NextId();
    int ToUnits(int pixels) const;
    int PointsOf(int height) const; ///< the size of a text style for letters whose capitals are half as high, in pixels
    int HeightOfRow(int cursor, int y) const; ///< with the flag of the own staff
    RecogRect OnPage(const CRect& rect) const { return {rect, pageIndex}; }
    template <class Visit>
    void ForEachStaff(Visit visit) const
    {
        for (const RecogSystem& system : staffLayout)
            for (const RecogStaff& staff : system.staves)
                visit(staff);
    }

    void BuildSystem(const StaffTable& table, const StaffRange& rows);
    CStaff& CreateStaff(bool ossia, int index);
    void MarkVisibleMeasures(CSystem& bar, int count);
    void DescribeMeasure(CMeasure& measure, const StaffRecord& row);
    void ComputeStaffDistances();
    void AddOssia(const StaffRecord& row, Cursor place);
    void ComputeMargins();

    Place LocateBar(int system, int x) const; ///< x in units, from the left end of the system; without a measure
    static CMeasure* VisibleMeasure(const CSystem& bar, int rank);
    static CBarlineChunk& NearerBarline(const Place& place);
    CBarlineChunk& BarlineOfInstruction(const Place& middle, int cursor, const CRect& words);
    CSystem& CutBar(const Place& place); ///< returns the new bar, on the right
    void WidenHeader(const CSystem& bar, int width);

    template <class Sign>
    Sign* AddSign(int cursor, CPoint point, std::unique_ptr<Sign> sign);
    CVerticalEventChunk& AddEvent(const Place& place, int position);
    HooklessEnds FindBrokenEnds(int cursor, int left, int right) const;
    void MarkBrokenEnds(int cursor, CLongChunkData& spanner, int left, int right);
    void AddMarkers(CLongChunkData& spanner, CMeasure& first, int start, CMeasure& last, int end);
    template <class Line>
    Line* AddLine(int cursor, const CRect& rect, std::unique_ptr<Line> line);
    void CloseOssiaPassages();

    CScore& score;
    const OcrWordCorrector* dictionary;
    bool correctsTexts = true; ///< not on a page in another language than the dictionary's
    CPart* part = nullptr;
    RecogSummary statistics;
    std::shared_ptr<CGuchLibrary> chordLibrary;

    // The page that has been begun
    std::optional<ScoreUpdates::Pause> pause;
    PageFormat pageFormat;
    int dpi = 1;
    int pageIndex = -1;
    std::vector<RecogSystem> staffLayout;
    int spine = 0; ///< as the table of staves has it
    std::vector<CSystem*> systemFirstBars;
    std::map<const CSystem*, int> headers; ///< the width of the clefs and signatures that a bar begins with, in units
    std::vector<OssiaPassage> ossiaPassages;
    std::array<Cursor, CursorCount> cursors;
    CStemChunk* currentStem = nullptr;
    std::map<const CMeasureChunk*, int> dropsOfClefs; ///< of those that were printed as clefs that the score has not
};

} // namespace vx
