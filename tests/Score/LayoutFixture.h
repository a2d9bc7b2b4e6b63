/*
 * Lets a layout test build its own score, lay it out and compare the result as short text.
 * BuildPart has to come first, since the notes, page setup and lines belong to the part that it
 * inserts. Paginate then lays the part out and returns what Breaks reads from its pages. The steps
 * that build the score share one transaction, building.
 */
#pragma once

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/UndoFixture.h"

#include <string>

namespace vx {

/// Begins without a score: each test builds the plain part that it needs.
class LayoutFixture : public UndoFixture
{
protected:
    static constexpr int32_t Margin = 1000;
    static constexpr int32_t StaffSpace = CMeasure::DefaultLineSpacing;

    void SetUp() override {}

    /// Empty, visible bars behind treble clefs.
    void BuildPart(int staves, int bars, int32_t barWidth = CSystem::DefaultWidth)
    {
        score.InsertPartWithUndo(building, 0);
        // Both loops count on from what the new part already has, so they work whether it comes
        // with a staff and a bar or without; one that has more than asked keeps them.
        while (Manager().GetStaffCount() < staves)
            Manager().InsertStaffWithUndo(building, CStaff::Normal, Manager().GetStaffCount());
        while (Manager().GetSystemCount() < bars)
            Manager().InsertSystemWithUndo(building, Manager().GetSystemCount(), false);
        for (const auto& bar : Manager().GetSystems()) {
            bar->SetWidth(barWidth);
            bar->ShowAllMeasuresWithUndo(building);
        }
        for (int staff = 0; staff < staves; ++staff)
            CClefChunk::Insert(building, Measure(staff, 0), 0, CClefChunk::Treble);
    }

    static PageFormat Paper(int32_t contentWidth, int32_t contentHeight)
    {
        PageFormat format;
        format.leftMargin = format.rightMargin = format.topMargin = format.bottomMargin = Margin;
        // The margins come on top, so that the size passed in is what is left for music: a content
        // width of 40000 gives paper of 42000.
        format.width = contentWidth + 2 * Margin;
        format.height = contentHeight + 2 * Margin;
        return format;
    }

    static DocumentPageSetup LooseLeaves(int32_t contentWidth, int32_t contentHeight)
    {
        DocumentPageSetup setup;
        setup.mode = DocumentPageSetup::LooseLeaf;
        setup.SetTemplate(DocumentPageSetup::SingleTemplate, Paper(contentWidth, contentHeight));
        return setup;
    }

    // For a test that wants the note in a transaction of its own; the overload below puts it into
    // building. The returned event belongs to the measure.
    static CVerticalEventChunk& AddNote(CMeasure& measure, int32_t position, int32_t code, int step,
                                        CEditTransaction& transaction)
    {
        CVerticalEventChunk& event = InsertVerticalEvent(transaction, measure, position);
        InsertNote(transaction, *GetOrInsertStem(transaction, event, 0, code), NotePositionAt(step));
        return event;
    }
    CVerticalEventChunk& AddNote(CMeasure& measure, int32_t position, int32_t code, int step = 2)
    {
        return AddNote(measure, position, code, step, building);
    }

    /// The number of bars in each line: "4 4 | 2" has a second page with one line.
    std::string Breaks()
    {
        std::string text;
        for (const auto& page : Part().GetPages()) {
            text += page->IsFirstPage() ? "" : " |";
            // The space is left out before the very first number alone. Behind a page mark the
            // text is not empty, so "4 4" becomes "4 4 |" and then "4 4 | 2".
            for (const auto& line : page->GetLines())
                text += (text.empty() ? "" : " ") + std::to_string(line->GetColumns().size());
        }
        return text;
    }

    std::string Paginate()
    {
        Part().Relayout();
        return Breaks();
    }

    // An index behind the last line throws, so a test with too few lines fails at this place.
    SystemLine& Line(size_t index) { return *Part().CollectLines().at(index); }

    CEditTransaction building{document, nullptr}; ///< leaves no steps in the history
};

} // namespace vx
