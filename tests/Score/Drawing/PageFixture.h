#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Drawing/Sheet.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/UndoFixture.h"

#include <QApplication>

namespace vx {

/// A part in 4/4 with four bars to a line, for what shows on its page.
class PageFixture : public UndoFixture
{
protected:
    void SetUp() override { InitResources(); }

    void BuildPart(int staves, int bars)
    {
        score.InsertPartWithUndo(edit, 0);
        while (Manager().GetStaffCount() < staves)
            Manager().InsertStaffWithUndo(edit, CStaff::Normal, Manager().GetStaffCount());
        while (Manager().GetSystemCount() < bars)
            Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), false);
        for (const auto& bar : Manager().GetSystems()) {
            bar->SetWidth(14500);
            bar->ShowAllMeasuresWithUndo(edit);
        }
        Bar(0).SetTimeSignatureWithUndo(edit, 4, 4);
        for (int staff = 0; staff < staves; ++staff) {
            CClefChunk::Insert(edit, Measure(staff, 0), 0, CClefChunk::Treble);
            Staff(staff).SetMeasureSizes(edit, 3500, 3000, Space);
        }
    }

    /// Appends a chord of MIDI keys, at one of eight places in the measure.
    CStemChunk& Write(CMeasure& measure, int place, int32_t durationCode, const std::vector<int>& keys)
    {
        CVerticalEventChunk& event = InsertVerticalEvent(edit, measure, 3000 + place * 3700);
        CStemChunk& stem = *GetOrInsertStem(edit, event, 0, durationCode);
        for (const int key : keys)
            InsertNote(edit, stem, NotePositionAt(0)).SetMidiKeyWithUndo(edit, key);
        return stem;
    }

    /// Lays the part out anew, and returns a staff's part of a line with its items and handles.
    StaffLine& LayOut(size_t line, int staff)
    {
        Part().Relayout();
        StaffLine& staffLine = *Part().CollectLines().at(line)->FindStaffLine(Staff(staff));
        staffLine.BuildHandles();
        return staffLine;
    }

    /// Returns the handle with this number, from the left, of those of the elements with the tag.
    static const PaintItem& HandleOf(const StaffLine& line, RecordTag tag, size_t number = 0)
    {
        std::vector<const PaintItem*> handles;
        std::copy_if(line.GetHandles().begin(), line.GetHandles().end(), std::back_inserter(handles),
                     [=](const PaintItem* handle) { return handle->GetChunk().tag == tag; });
        std::stable_sort(handles.begin(), handles.end(), [](auto a, auto b) { return a->x < b->x; });
        return *handles.at(number);
    }
    void Drag(const PaintItem& handle, int dx, int steps)
    {
        handle.GetChunk().DragTo(handle, handle.x + dx, handle.y + steps * HeightOfStep, edit);
    }

    /// The first page without its empty borders.
    QImage Picture()
    {
        Part().Relayout();
        const QImage page = PagePrinter(score, 150).Render(0);
        return page.copy(InkBox(page).adjusted(-4, -4, 4, 4));
    }

private:
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    QApplication application{argumentCount, arguments};
};

} // namespace vx
