/*
 * Places markers on the two rulers and turns a dragged one into an edit that can be undone.
 * UpdateRulerMarkers gives each marker an id and a position; ApplyRulerDrag gets the id back with
 * a new position, and MarkerDrag works out the new value by reversing the sum that placed the
 * marker. A change to a position in one of the Add functions therefore needs its counterpart in
 * MarkerDrag.
 */
#include "UI/ScoreView/RulerMarkers.h"

#include "Score/DocumentSettings.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/ScoreRuler.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

/// The id of a marker is one of these; those of a staff add its index in the line.
enum MarkerKind
{
    LeftIndent = 0x100,
    RightIndent = 0x200,
    StaffNames = 0x300,
    LineTop = 0x400,
    StaffTop = 0x500,
    StaffBottom = 0x600,
    LineBottom = 0x700,
    TopMargin = 0x800,
    BottomMargin = 0x900,
    Title = 0xA00,
    Composer = 0xB00,
    LeftMargin = 0xC00,
    RightMargin = 0xD00
};
// The low byte holds the index: 0x503 is the top of the staff with index 3. Every kind must
// therefore keep its low byte zero.
constexpr int StaffIndexBits = 0xFF;

using Edge = RulerMarker::Edge;
using Shape = RulerMarker::Shape;

// Two of the choices name the staves on the first line of the part alone. The others, apart from
// NoPartNames, do so on every line.
bool ShowsStaffNames(const SystemLine& line)
{
    const int32_t choice = line.GetPart().GetProperties().GetPageInt(setting::PartNames);
    if (choice == setting::NamesOnly || choice == setting::AbbreviateOnlyFirstLine)
        return line.IsFirstOfPart();
    return choice != setting::NoPartNames;
}

// Where title and composer stand without an offset
int TitleBase(const ScorePage& page) { return page.GetFormat().topMargin + ScorePage::TitleHeight; }
int ComposerBase(const ScorePage& page) { return page.GetFormat().topMargin + page.GetHeaderHeight(); }

void AddMarginMarkers(const PageFormat& format, ScoreRuler& vertical, ScoreRuler& horizontal)
{
    vertical.AddMarker({TopMargin, format.topMargin});
    // Bottom and right margins count from the far edge: a height of 2000 with a margin of 150 puts
    // the marker at 1850.
    vertical.AddMarker({BottomMargin, format.height - format.bottomMargin});
    horizontal.AddMarker({LeftMargin, format.leftMargin});
    horizontal.AddMarker({RightMargin, format.width - format.rightMargin});
}

void AddIndentMarkers(const SystemLine& line, ScoreRuler& ruler)
{
    const PageFormat& format = line.GetPage().GetFormat();
    ruler.AddMarker({LeftIndent, format.leftMargin + line.GetLeftIndent()});
    ruler.AddMarker({RightIndent, format.width - format.rightMargin - line.GetRightIndent()});
    if (ShowsStaffNames(line))
        ruler.AddMarker({StaffNames, format.leftMargin + line.GetNamesX(), Edge::Inner});
}

void AddHeightMarkers(const SystemLine& line, ScoreRuler& ruler)
{
    const ScorePage& page = line.GetPage();
    const CPart& part = page.GetPart();
    if (page.IsFirstPage() && part.showTitle)
        ruler.AddMarker({Title, TitleBase(page) + BoundedSpace(part.titleOffset), Edge::Inner, Shape::Plain});
    if (page.IsFirstPage() && part.showComposer)
        ruler.AddMarker({Composer, ComposerBase(page) + BoundedSpace(part.composerOffset), Edge::Inner, Shape::Plain});
    ruler.AddMarker({LineTop, line.GetContentTop(), Edge::Outer, Shape::Plain});

    // An index above 255 would run into the bits of the kind, so staves after the 256th get no
    // markers.
    const int count = std::min(int(line.GetStaffLines().size()), StaffIndexBits + 1);
    for (int index = 0; index < count; ++index) {
        const StaffLine& staffLine = *line.GetStaffLines()[index];
        const int top = line.GetStaffLineY(staffLine), bottom = top + staffLine.GetHeight();
        ruler.AddMarker({StaffTop + index, top, Edge::Outer, Shape::Red});
        ruler.AddMarker({StaffBottom + index, bottom, Edge::Inner, Shape::Blue});
        // This id carries the index of the last staff, because the drag changes the space below
        // that staff.
        if (&staffLine == line.LastStaff())
            ruler.AddMarker({LineBottom + index, bottom + staffLine.GetSpaceBelow(), Edge::Outer, Shape::Red});
    }
}

/// The edit that puts one marker of a line to a new position.
class MarkerDrag
{
public:
    MarkerDrag(CEditTransaction& transaction, SystemLine& line)
        : transaction(transaction), line(line), page(line.GetPage()), part(line.GetPart()), format(page.GetFormat())
    {}

    // Turns the position back into the distance that the score stores. At the right and bottom
    // edges the sign is reversed: a right indent grows as its marker moves left.
    void Apply(int id, int position)
    {
        const auto staffIndex = size_t(id & StaffIndexBits);
        switch (const int kind = id & ~StaffIndexBits) {
        case LeftIndent:
            return Indent(&SystemLine::SetLeftIndentWithUndo, line.GetLeftIndent(), position - format.leftMargin);
        case RightIndent:
            return Indent(&SystemLine::SetRightIndentWithUndo, line.GetRightIndent(),
                          format.width - format.rightMargin - position);
        case StaffNames:
            return line.SetNamesXWithUndo(transaction, position - format.leftMargin);
        case LineTop:
            return line.SetSpaceBeforeAllWithUndo(transaction, position - line.GetTop());
        case Title:
            return part.SetParamWithUndo(transaction, CPart::TitleOffset, position - TitleBase(page));
        case Composer:
            return part.SetParamWithUndo(transaction, CPart::ComposerOffset, position - ComposerBase(page));
        case TopMargin:
            // Margins are given the change, while indents and offsets are given the new value
            // itself: a marker moved from 1000 to 1200 passes 200 here. Only the left and right
            // margins alter the width of the lines, so only they ask about line breaks.
            return AdjustMargin(&PageFormat::topAdjust, position - format.topMargin, false);
        case BottomMargin:
            return AdjustMargin(&PageFormat::bottomAdjust, format.height - format.bottomMargin - position, false);
        case LeftMargin:
            return AdjustMargin(&PageFormat::leftAdjust, position - format.leftMargin, KeepsLineBreaks());
        case RightMargin:
            return AdjustMargin(&PageFormat::rightAdjust, format.width - format.rightMargin - position,
                                KeepsLineBreaks());
        default:
            // The line must still have a staff with this index; otherwise the drag does nothing.
            if (staffIndex < line.GetStaffLines().size())
                MoveStaffMarker(kind, staffIndex, position);
        }
    }

private:
    bool KeepsLineBreaks() const { return part.GetProperties().GetPageBool(setting::KeepLineBreaks); }

    void Indent(void (SystemLine::*setIndent)(CEditTransaction&, int32_t), int oldIndent, int newIndent)
    {
        constexpr int NarrowestLine = 10 * UnitsPerMillimetre;
        // The bars keep at least 10 mm. In millimetres, a bar area of 60 lets an indent of 20 grow
        // to 70 at most; where the bars have less than 10 already, the indent can shrink but not
        // grow.
        newIndent = std::min(newIndent, oldIndent + std::max(line.GetBarAreaWidth() - NarrowestLine, 0));
        // Made before the indent changes, so that it starts from the old layout; the signs go back
        // once the new one is there.
        SignsBesideNotes signs(part);
        (line.*setIndent)(transaction, newIndent);
        if (KeepsLineBreaks())
            line.StretchWithUndo(transaction, oldIndent - newIndent);
        part.Relayout();
        signs.PutBack(transaction, part);
    }

    void AdjustMargin(int32_t PageFormat::*adjustment, int change, bool keepLineBreaks)
    {
        // Worked out on a copy, so that the part's own setup changes only through the call that
        // takes the transaction.
        DocumentPageSetup setup = part.pageSetup;
        setup.AdjustMargin(size_t(page.GetIndex()), adjustment, change);
        part.SetPageSetupWithUndo(transaction, setup, keepLineBreaks);
    }

    void MoveStaffMarker(int kind, size_t index, int position)
    {
        constexpr int SmallestStaffSpace = 2;
        StaffLine& staffLine = *line.GetStaffLines()[index];
        // How far the marker now lies below the present top of the staff; negative when it was
        // dragged above it.
        const int belowTop = position - line.GetStaffLineY(staffLine);
        // Two steps make one staff space. With 8 steps, a lower marker 80 below the top gives a
        // space of 80 * 2 / 8 = 20. Where top and bottom coincide there are no steps, and the
        // marker has no effect.
        const int steps = staffLine.GetTopPosition() - staffLine.GetBottomPosition();
        if (kind == StaffTop)
            SetStaffSpaceAbove(index, staffLine.GetSpaceAbove() + belowTop);
        else if (kind == LineBottom)
            staffLine.SetSpaceBelowWithUndo(transaction, std::max(belowTop - staffLine.GetHeight(), 0));
        else if (steps > 0)
            ResizeStaff(staffLine, std::max(belowTop * 2 / steps, SmallestStaffSpace));
    }

    /// Beside a smaller staff dynamics keep their size, and have to move away from it. That replaces the part's lines.
    void ResizeStaff(const StaffLine& staffLine, int32_t staffSpace)
    {
        const bool getsSmaller = staffSpace < staffLine.GetStaffSpace();
        CStaff& staff = staffLine.GetStaff();
        const int firstBar = staffLine.FirstMeasure().GetIndex();
        const int lastBar = staffLine.LastMeasure().GetIndex();
        // The renewal has to be set up before the spacing changes and run after it. Once it has
        // run, neither the line nor the staff line may be used again.
        std::optional<LayoutRenewal> signs;
        if (getsSmaller)
            signs.emplace(part);
        staff.SetLineSpacingRange(transaction, staffSpace, firstBar, lastBar);
        if (signs)
            signs->RunNearby(transaction);
    }

    /// The room between two staves belongs to both by halves.
    void SetStaffSpaceAbove(size_t index, int space)
    {
        if (index > 0) {
            StaffLine& above = *line.GetStaffLines()[index - 1];
            // With 50 wanted above this staff and 30 below its neighbour, each gets 40 and the
            // whole gap stays 80. A negative result becomes 0. The first staff has no neighbour
            // and takes the space undivided.
            space = (space + above.GetSpaceBelow()) / 2;
            above.SetSpaceBelowWithUndo(transaction, std::max(space, 0));
        }
        line.GetStaffLines()[index]->SetSpaceAboveWithUndo(transaction, std::max(space, 0));
    }

    CEditTransaction& transaction;
    SystemLine& line;
    const ScorePage& page;
    CPart& part;
    // A copy, so that it does not depend on a page that a new layout replaces.
    const PageFormat format;
};

} // namespace

void UpdateRulerMarkers(const ScoreContext& context, ScoreRuler& vertical, ScoreRuler& horizontal)
{
    // Cleared first, so that the cases without markers leave the rulers bare: a preview whose
    // pages are not centred, and the viewing tools. Otherwise the context must have a current page
    // and line.
    vertical.ClearMarkers();
    horizontal.ClearMarkers();
    if (context.IsPrintPreview()) {
        if (context.GetActivePart().pageSetup.mode == DocumentPageSetup::CenterOnPage)
            AddMarginMarkers(context.GetCurrentPage().GetFormat(), vertical, horizontal);
    }
    else if (!Palette().HasMode(editmode::ViewingTools)) {
        AddIndentMarkers(context.GetCurrentSystemLine(), horizontal);
        AddHeightMarkers(context.GetCurrentSystemLine(), vertical);
    }
}

void ApplyRulerDrag(ScoreContext& context, int markerId, int position)
{
    {
        CEditTransaction& transaction = context.GetTransaction();
        CScore& score = context.GetScore();
        const EditLevel step(transaction, undo::ChangePosition);
        // Noted before the drag and put back within the same edit level, so that both belong to
        // one step.
        const PlacesOfAllTitles titles(score);
        MarkerDrag(transaction, context.GetCurrentSystemLine()).Apply(markerId, position);
        titles.PutBack(transaction);
        // A drag by hand ends the state in which the layout is that of the recognition. The change
        // goes through the transaction like the drag itself.
        if (score.laidOutByRecognition)
            score.SetParamWithUndo(transaction, CScore::LaidOutByRecognition, false);
    }
    // The block above has closed the edit level. The refresh may replace pages and lines, so
    // nothing looked up before it is used from here on.
    context.RefreshIfChanged();
    context.NotifyViews();
}

} // namespace vx
