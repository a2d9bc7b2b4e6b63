#include "Score/Structure/BuiltScoreLayout.h"

#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/SlursOverLineEnds.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/Structure/ScoreStructure4.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <map>
#include <optional>

namespace vx {

namespace {

/// Whether players meet in a line whose staves have never stood under each other.
bool BringsStavesTogether(const CScrStrucScorePart& scorePart)
{
    std::map<size_t, const CPart*> sources; // by the movements
    for (const CScrStrucPart& part : scorePart.parts) {
        for (size_t movement = 0; movement < part.segments.size(); ++movement) {
            const CStaff* staff = part.segments[movement].staff;
            if (staff != nullptr && sources.emplace(movement, &staff->GetPart()).first->second != &staff->GetPart())
                return true;
        }
    }
    return false;
}

bool HasFewerStaves(const CPart& part, const CScrStrucScorePart& record)
{
    return record.model != nullptr &&
           part.GetSystemManager().GetNormalStaffCount() < record.model->GetSystemManager().GetNormalStaffCount();
}

/// Whether the part is the same as in its score, where the user has seen it and found it right.
bool IsWholeCopy(const CScrStrucScorePart& record, const CScore* model)
{
    const CStaff* before = nullptr;
    for (const CScrStrucPart& player : record.parts) {
        const CStaff* staff = player.segments.size() == 1 ? player.segments.front().staff : nullptr;
        if (staff == nullptr || HasOtherVoices(*staff, player.segments.front().voices) ||
            (before != nullptr && (&before->GetPart() != &staff->GetPart() || before->GetIndex() >= staff->GetIndex())))
            return false;
        before = staff;
    }
    return before != nullptr && before->GetPart().GetScore() == model && !before->GetPart().pageSetup.FollowsScan() &&
           static_cast<int>(record.parts.size()) == before->GetManager().GetNormalStaffCount();
}

/// All pieces have got the text styles of the first one.
bool HasLargerWords(const CPart& part, const CScrStrucScorePart& record)
{
    const auto sizeOfWords = [](const CPart& each) {
        return std::abs(each.GetScore()->textStyles.GetStyle(CETextStyleMgr::LyricStyle).font.height);
    };
    return std::any_of(record.parts.begin(), record.parts.end(), [&](const CScrStrucPart& player) {
        return std::any_of(player.segments.begin(), player.segments.end(), [&](const auto& segment) {
            return segment.staff != nullptr && sizeOfWords(segment.staff->GetPart()) < sizeOfWords(part);
        });
    });
}

/// Lines that have never been printed like this are chosen anew.
void ChooseNewLines(CEditTransaction& building, CPart& part)
{
    LayoutRenewal layout(part);
    KeepPageTexts(building, part, [&] { layout.RunWithNewLines(building); });
    layout.FillPages(building);
}

/// Those of the source stay, as far as the notes have room in them.
void AdjustLines(CEditTransaction& building, CPart& part, bool hasOwnLines, bool hasFewerStaves, bool hasLargerWords)
{
    std::optional<LayoutRenewal> distances; // of staves that meet other ones in their lines now
    if (hasOwnLines && hasFewerStaves && part.GetSystemManager().GetStaffCount() > 1)
        distances.emplace(part);
    // The first line may show more staves then, and the title goes above them.
    if (hasOwnLines || (hasFewerStaves && AreLinesHalfEmpty(building, part)))
        KeepPageTexts(building, part, [&] { CloseUpLines(building, part); });
    if (hasLargerWords && !FindBarsWithCrowdedWords(part).empty())
        PageRefill(building, part).SpaceCrowdedWords();
    SpaceCrowdedLines(building, part);
    if (hasOwnLines && hasFewerStaves) { // Their notes stood under those of the others.
        for (const auto& bar : part.GetSystemManager().GetSystems())
            SpaceNaturally(building, *bar, true);
    }
    if (distances)
        distances->Run(building);
    for (SystemLine* line : part.CollectLines())
        KeepRepeatDotsFree(building, *line);
}

} // namespace

/// Each step asks where the one before has left lines and pages, so these are renewed in between.
void LayOutBuiltScore(CEditTransaction& building, CScore& score, const CScrStrucDoc& record, bool hasOwnLines)
{
    const auto forEachPart = [&](auto step) {
        for (const auto& part : score.GetParts()) {
            const CScrStrucScorePart& partRecord = record.scoreParts[size_t(part->GetIndex())];
            step(*part, partRecord, HasFewerStaves(*part, partRecord));
        }
        score.RelayoutParts();
    };
    score.RelayoutParts();
    std::vector<SlursOverLineEnds> slurs;
    for (const auto& part : score.GetParts())
        slurs.emplace_back(*part);
    // Names take room before the first line, so they come before its bars are spaced.
    const bool areNamed = score.GetDocument().GetPageInt(setting::PartNames) != setting::NoPartNames;
    forEachPart([&](CPart& part, const CScrStrucScorePart&, bool hasFewerStaves) {
        if (areNamed || hasFewerStaves)
            KeepPageTexts(building, part, [&] { NameInstruments(building, part); });
    });
    forEachPart([&](CPart& part, const CScrStrucScorePart& partRecord, bool hasFewerStaves) {
        if (BringsStavesTogether(partRecord))
            ChooseNewLines(building, part);
        else
            AdjustLines(building, part, hasOwnLines, hasFewerStaves, HasLargerWords(part, partRecord));
    });
    for (const auto& part : score.GetParts()) {
        for (CSlurChunkData* slur : slurs[size_t(part->GetIndex())].FindChanged(*part))
            slur->PlaceSlur(building, slur->IsBelow());
    }
    // Signs keep clear of the notes, which stay where they are from now on.
    forEachPart([&](CPart& part, const CScrStrucScorePart& partRecord, bool hasFewerStaves) {
        if (IsWholeCopy(partRecord, record.model))
            return;
        KeepPageTexts(building, part, [&] {
            for (const SystemLine* line : part.CollectLines())
                KeepSignsClear(building, *line, hasFewerStaves);
        });
    });
    // That may have pushed the last line onto a page of its own.
    for (const auto& part : score.GetParts()) {
        ShareGapsOfPages(building, *part);
        SaveLastPage(building, *part);
    }
}

} // namespace vx
