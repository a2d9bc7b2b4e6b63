#pragma once

#include "Framework/Core/String.h"
#include "Recognition/builder/RecogArc.h"
#include "Recognition/builder/RecogSummary.h"
#include "Recognition/localisation/LocMgr.h"
#include "Score/Chunks/Signs/ClefChunk.h"

#include <functional>
#include <optional>

namespace vx {

// The managers of those kinds of symbols that need little more than a list.

/// The values of located clefs: those that the score has for the kinds.
namespace ClefCode {
enum : int
{
    None = 0,
    Treble = CClefChunk::Treble,
    Bass = CClefChunk::Bass,
    MezzoSoprano = CClefChunk::MezzoSoprano, ///< the C clef on the second line from below
    Alto = CClefChunk::Alto,
    Tenor = CClefChunk::Tenor,
    TrebleOctaveHigher = CClefChunk::TrebleUp,  ///< with a small 8 above it
    TrebleOctaveLower = CClefChunk::TrebleDown, ///< with one below it, as tenors have it
    BassOctaveHigher = CClefChunk::BassUp,
    BassOctaveLower = CClefChunk::BassDown,
    Percussion = CClefChunk::Percussion,
    // Old clefs that the score has not. It shows their notes in the clefs that stand behind them.
    Soprano = CClefChunk::AfterLast, ///< the C clef on the lowest line: treble
    BaritoneF,                       ///< the F clef on the middle line: bass
    BaritoneC,                       ///< the C clef on the top line, with the same notes
    KindBits = 0x7F,
    Change = 0x80, ///< added for a clef that does not stand at the start of its staff
};

/// The kind of clef that is printed, without its 8.
int WithoutOctave(int kind);
bool IsGClef(int kind);
bool IsFClef(int kind);
bool IsCClef(int kind);

struct InScore
{
    CClefChunk::Kind kind;
    int drop; ///< how many steps lower its notes are written than they are printed
};
InScore ShownInScore(int kind);
} // namespace ClefCode

class CLocMgrClef : public CLocMgr
{
public:
    using CLocMgr::CLocMgr;

    /// The changes come last: their positions count from behind the clefs that open their bars.
    void EmitAll(CScoreBuilder& builder, int cursor) override;
    void MarkOccupied(CPageEraser& eraser) const override;

private:
    CRect PlaceAmongNotes(const TLocMgrData& clef) const;
    /// Nothing when a note or a rest stands before it in its bar.
    std::optional<int> StartOfBarAt(int staff, const CRect& head) const;
};

/// The value is the finger.
class CLocMgrFingering : public CLocMgr
{
public:
    using CLocMgr::CLocMgr;

    /// A page with fingerings uses most fingers several times. On any other page only those stay that stand at their
    /// notes, when there are several of them.
    void DropOtherDigits(const std::function<bool(const CRect&)>& standsAtNote);
    int MeanHeight(int staff) const; ///< 0 for a staff without any

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

class CLocMgrJumps : public CLocMgr
{
public:
    static constexpr char Segno = 'S', Coda = 'C'; ///< the values

    using CLocMgr::CLocMgr;

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

class CLocMgrBreathMarks : public CLocMgr
{
    using CLocMgr::CLocMgr;

    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

/// The value is the number of bars.
class CLocMgrMultiMeasureRests : public CLocMgr
{
    using CLocMgr::CLocMgr;

    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

/// The value is 1 for a sign that counts only in a measure that holds nothing else.
class CLocMgrMeasureRepeat : public CLocMgr
{
    using CLocMgr::CLocMgr;

    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

/// What is a note or a rest by its ink, and could not be read. The user is told to look at its measure.
class CLocMgrUnread : public CLocMgr
{
    using CLocMgr::CLocMgr;

    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

/// The value has the ends at which it is cut by the end of a line.
class CLocMgrTrill : public CLocMgr
{
public:
    enum Cut
    {
        GoesOnInNextLine = 1,
        ComesFromLineBefore = 2,
    };

    using CLocMgr::CLocMgr;

private:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

/// The letters and numbers above the systems, mostly in frames.
class CLocMgrRehearsalMarks : public CLocMgr
{
public:
    struct Record : TLocMgrData
    {
        Record(int staff, const CRect& box, FrameShape frame, const CString& text)
            : TLocMgrData(staff, box), frame(frame), text(text)
        {}
        FrameShape frame;
        CString text;
    };

    using CLocMgr::CLocMgr;

    void AddMark(int staff, const CRect& box, FrameShape frame, const CString& text)
    {
        Append<Record>(staff, box, frame, text);
    }
    Record& MarkAt(int index) const { return static_cast<Record&>(GetAt(index)); }

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

/// The tempos that are given as notes with a number.
class CLocMgrMetronomeMarks : public CLocMgr
{
public:
    struct Tempo
    {
        int unit = 0; ///< a duration code
        int dots = 0;
        int beatsPerMinute = 0;
    };
    struct Record : TLocMgrData
    {
        Record(int staff, const CRect& rect, const Tempo& tempo) : TLocMgrData(staff, rect), tempo(tempo) {}
        Tempo tempo;
    };

    using CLocMgr::CLocMgr;

    void AddMark(int staff, const CRect& rect, const Tempo& tempo) { Append<Record>(staff, rect, tempo); }
    Record& MarkAt(int index) const { return static_cast<Record&>(GetAt(index)); }

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

class CLocMgrLongPedal : public CLocMgr
{
public:
    struct Record : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;
        std::vector<int> marks; ///< the columns at which the pedal is changed
        HooklessEnds open;
    };

    using CLocMgr::CLocMgr;

    /// A line that meets one that is there already becomes a part of it.
    void AddPedal(int staff, const CRect& rect, const std::vector<int>& marks, HooklessEnds open = {});
    Record& PedalAt(int index) const { return static_cast<Record&>(GetAt(index)); }

    /// Whether what seems to be a small sign is a hook or a notch of a line.
    bool HasHookAt(const CRect& sign) const;

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

// These only keep other passes away from their rectangles; nothing of them goes into the score.

class CLocMgrTrash : public CLocMgr ///< what is known to be no symbol of its own
{
    using CLocMgr::CLocMgr;
};
class CLocMgrGuitar : public CLocMgr ///< the boxes of chord diagrams
{
    using CLocMgr::CLocMgr;
};
class CLocMgrText : public CLocMgr
{
    using CLocMgr::CLocMgr;
};

} // namespace vx
