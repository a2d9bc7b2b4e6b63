/*
 * Builds a one-part document in memory, with the wanted staves and bars filled with measures, and
 * hands out its pieces by index as references for tests to edit.
 */
#pragma once

#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <memory>

namespace vx {

/// A part of a new document, with measures in all bars of all staves.
struct PartFixture
{
    explicit PartFixture(int staffCount = 1, int barCount = 1)
    {
        auto newPart = std::make_unique<CPart>(document.NextObjectId());
        newPart->InitDefault(document.GetScore());
        part = &document.GetScore().AddPart(std::move(newPart));
        // Both loops start at 1, since InitDefault is counted on for the first staff and the first
        // bar.
        for (int staff = 1; staff < staffCount; ++staff)
            AddStaff();
        for (int bar = 1; bar < barCount; ++bar)
            GetManager().CreateBar(bar, CSystem::DefaultWidth, CBarlineChunk::Single);
    }

    CStaff& AddStaff(CStaff::Kind kind = CStaff::Normal)
    {
        CStaff& staff = GetManager().CreateStaff(document.NextObjectId(), kind, GetManager().GetStaffCount());
        // A staff that is added later has to get its measures in the bars that exist already,
        // before GetMeasure can reach them.
        for (const auto& bar : GetManager().GetSystems())
            bar->CreateMissingMeasures();
        return staff;
    }

    CSystemManager& GetManager() const { return part->GetSystemManager(); }
    CSystem& GetBar(int index) const { return *GetManager().GetSystem(index); }
    CStaff& GetStaff(int index) const { return *GetManager().GetStaff(index); }
    CMeasure& GetMeasure(int staff, int bar) const { return *GetStaff(staff).GetMeasure(bar); }

    CScoreDocument document;
    CPart* part;
};

} // namespace vx
