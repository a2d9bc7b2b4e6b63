#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/StaffBracketing.h"
#include "Score/UndoFixture.h"

#include <QApplication>

#include <cstdlib>
#include <vector>

namespace vx {

/// An empty piano part of six bars in 4/4, three to a line, and the means to write music into it as the user's edits
/// do.
class ChordFixture : public UndoFixture
{
protected:
    static constexpr int Up = 1;
    static constexpr int Down = -1;
    /// Added to a step, they put the note on a neighbouring staff.
    static constexpr int OnStaffAbove = PositionOnStaffAbove - PositionOnOwnStaff;
    static constexpr int OnStaffBelow = PositionOnStaffBelow - PositionOnOwnStaff;

    /// A moment of the part. Bars count from 0; within a bar there are 16 places.
    struct At
    {
        int staff;
        int bar;
        int place;
    };
    struct Head
    {
        Head(int step, uint8_t accidental = CNoteChunk::NoAccidental) : step(step), accidental(accidental) {}
        int step; ///< Above the bottom line.
        uint8_t accidental;
    };

    void SetUp() override
    {
        InitResources();
        BraceHands(AddPart({CClefChunk::Treble, CClefChunk::Bass}), 0);
    }

    /// Makes a staff and the one below it those of a pianist.
    static void BraceHands(CPart& part, int right)
    {
        using namespace bracketing;
        const CSystemManager& manager = part.GetSystemManager();
        manager.GetStaff(right)->SetBracketing(Barlines.member | Barlines.starts | Brace.member | Brace.starts);
        manager.GetStaff(right + 1)->SetBracketing(Barlines.member | Barlines.ends | Brace.member | Brace.ends);
    }

    CPart& AddPart(const std::vector<CClefChunk::Kind>& clefs)
    {
        CPart& part = *score.InsertPartWithUndo(edit, score.GetParts().size());
        CSystemManager& manager = part.GetSystemManager();
        while (manager.GetStaffCount() < static_cast<int>(clefs.size()))
            manager.InsertStaffWithUndo(edit, CStaff::Normal, manager.GetStaffCount());
        while (manager.GetSystemCount() < 6)
            manager.InsertSystemWithUndo(edit, manager.GetSystemCount(), false);
        for (const auto& bar : manager.GetSystems()) {
            bar->ResizeWithUndo(edit, 19000);
            for (const auto& measure : bar->GetMeasures()) {
                measure->SetVisibleWithUndo(edit, true);
                measure->SetSpacingWithUndo(edit, 4000, 4500, 609);
            }
        }
        manager.GetSystem(0)->SetTimeSignatureWithUndo(edit, 4, 4);
        for (size_t staff = 0; staff < clefs.size(); ++staff)
            CClefChunk::Insert(edit, *manager.GetSystem(0)->GetMeasure(staff), 0, clefs[staff]);
        return part;
    }

    static int32_t PositionOf(At at) { return 2600 + at.place * 1850; }
    MeasurePosition Before(At at) { return {&Measure(at.staff, at.bar), PositionOf(at) - 1}; }
    MeasurePosition After(At at) { return {&Measure(at.staff, at.bar), PositionOf(at) + 1}; }

    /// Returns the event there, and makes it when there is none.
    CVerticalEventChunk& Event(At at)
    {
        CMeasure& measure = Measure(at.staff, at.bar);
        CVerticalEventChunk* event = measure.FindVerticalEventAtPosition(PositionOf(at), false, false);
        return event != nullptr ? *event : InsertVerticalEvent(edit, measure, PositionOf(at));
    }
    CStemChunk& Stem(At at, int voice = 0) { return dynamic_cast<CStemChunk&>(*Event(at).GetVoiceChunk(voice)); }
    CNoteChunk& Note(At at, size_t index = 0) { return *Stem(at).GetNote(index); }

    /// Writes a chord into the first free voice.
    CStemChunk& Chord(At at, int32_t durationCode, const std::vector<Head>& heads, int direction = Up)
    {
        CStemChunk& stem = *GetOrInsertStem(edit, Event(at), -1, durationCode);
        for (const Head& head : heads)
            InsertNote(edit, stem, NotePositionAt(head.step)).SetAccidentalWithUndo(edit, head.accidental);
        if (direction == Down)
            stem.FlipStem(edit);
        return stem;
    }
    CRestChunk& Rest(At at, int32_t durationCode) { return *InsertRest(edit, Event(at), -1, durationCode); }

    /// Writes single notes under one beam, so many places apart.
    void Beamed(At first, int distance, int32_t durationCode, const std::vector<Head>& heads, int direction = Up)
    {
        for (const Head& head : heads) {
            CStemChunk& stem = Chord(first, durationCode, {head}, direction);
            if (&head == &heads.front())
                stem.JoinBeamNext(edit);
            else
                stem.JoinBeamPrevious(edit);
            first.place += distance;
        }
    }

    void SetKey(int staff, int bar, int sharps)
    {
        CKeySignatureChunk::Insert(edit, Measure(staff, bar))
            ->ChangeWithUndo(edit, std::abs(sharps),
                             sharps < 0 ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps, true);
    }

private:
    // Pages need fonts.
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    QApplication application{argumentCount, arguments};
};

} // namespace vx
