/*
 * Adapts the look of staves that have left a larger score: widths of bars, stems and ties of a
 * lone voice, room around the staff, and names before the lines. The public functions don't call
 * each other, and each is an edit of its own that writes to the score through the transaction.
 * None of them lays out the part again, so positions on the page are only right after the caller
 * has done so. Where a line gets another indent here, its bars are stretched or narrowed by the
 * same amount.
 */
#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>

namespace vx {

void KeepRepeatDotsFree(CEditTransaction& transaction, SystemLine& line)
{
    const std::vector<CSystem*> bars = line.GetBars();
    // A single bar has no others from which it could take room.
    if (bars.size() < 2 ||
        std::none_of(bars.begin(), bars.end(), [](const CSystem* bar) { return CoversRepeatDots(*bar); }))
        return;
    line.FixWidthsWithUndo(transaction);
    for (CSystem* crowded : bars) {
        // Asked again for each bar in turn, because the passes before may have narrowed this one.
        if (!CoversRepeatDots(*crowded))
            continue;
        double others = 0;
        for (const CSystem* bar : bars)
            others += bar == crowded ? 0 : bar->GetNominalWidth();
        const int32_t before = crowded->GetNominalWidth();
        Respace(transaction, *crowded, true);
        // The others shrink in proportion, so that the line keeps its width but for rounding. If
        // they measure 3000 together and the crowded bar grows by 300, the factor is 0.9, and a
        // bar of 1000 becomes 900.
        const double factor = 1 - (crowded->GetNominalWidth() - before) / others;
        for (CSystem* bar : bars) {
            if (bar != crowded)
                bar->ResizeWithUndo(transaction, static_cast<int32_t>(bar->GetNominalWidth() * factor));
        }
    }
}

/// Beside another voice with the same tuplets, theirs need no numbers. Alone, the first of a row shows its own.
static void ShowFirstTuplets(CEditTransaction& transaction, const CStaff& staff, int firstBar, int endBar)
{
    std::vector<CTupletChunkData*> tuplets;
    for (const auto& spanner : staff.GetSpanners()) {
        if (spanner->tag == tags::Tuplet && spanner->IsComplete())
            tuplets.push_back(static_cast<CTupletChunkData*>(spanner.get()));
    }
    const auto barOf = [](const CTupletChunkData* tuplet) {
        return tuplet->GetStartMarker()->GetMeasure()->GetIndex();
    };
    // The rows are found by going from bar to bar. Tuplets of the same bar keep the order that
    // they have in the staff.
    std::stable_sort(tuplets.begin(), tuplets.end(), [&](const auto* a, const auto* b) { return barOf(a) < barOf(b); });
    std::map<std::pair<int, int>, int> told; // by their ratios: the last bar that has one
    for (CTupletChunkData* tuplet : tuplets) {
        const int bar = barOf(tuplet);
        // When the ratio is known already, emplace changes nothing and returns the old entry, so
        // last->second is still the bar of the previous tuplet. Hidden triplets in bars 3, 4 and 7
        // thus show their numbers in 3 and 7: bar 4 follows directly, but 7 is more than 4 + 1.
        const auto [last, isFirst] = told.emplace(std::pair(tuplet->GetActualCount(), tuplet->GetNormalCount()), bar);
        if (bar >= firstBar && bar < endBar && tuplet->IsHidden() && (isFirst || bar > last->second + 1) &&
            staff.GetMeasure(bar)->CountUsedVoices() == 1)
            tuplet->HideWithUndo(transaction, false);
        // Noted for visible tuplets and those outside the range, too: a row that began before
        // firstBar goes on and gets no second number.
        last->second = bar;
    }
}

void WriteAsOnlyVoice(CEditTransaction& transaction, CStaff& staff, int firstBar, int barCount)
{
    // The stems are gathered first and turned later, when the voices of all bars have been
    // assigned anew. On a tablature the list stays empty, and only the tuplets are looked at.
    std::vector<CStemChunk*> stems;
    for (int bar = firstBar; bar < firstBar + barCount && !staff.IsTablature(); ++bar) {
        CMeasure& measure = *staff.GetMeasure(bar);
        // Where two voices still share the bar, they need their sides, and an empty bar has
        // nothing to change.
        if (measure.CountUsedVoices() != 1)
            continue;
        for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices()) {
                chunk->ClearPermanentVoice(transaction);
                if (chunk->GetFermata() > 0)
                    chunk->SetFermataWithUndo(transaction, -1);
                if (auto* rest = dynamic_cast<CRestChunk*>(chunk)) {
                    rest->SetRestPositionWithUndo(transaction, NotePositionAt(4));
                    rest->HideWithUndo(transaction, false); // Beside others, its pauses need not be seen.
                }
                else if (auto* stem = dynamic_cast<CStemChunk*>(chunk))
                    stems.push_back(stem);
            }
        }
        measure.AssignVoicesAnew(transaction);
    }
    // Grace notes don't go to the usual side: their stems point up, whatever the pitch.
    for (CStemChunk* stem : stems) {
        if (stem->GetGraceKind() == CVerticalEventChunk::NoGrace)
            stem->TurnToUsualSide(transaction);
        else if (stem->IsStemDown())
            stem->FlipStem(transaction);
    }
    // Before the slurs are placed again below, those that cover fewer than two chords go.
    for (const CStemChunk* stem : stems) {
        for (CLongChunkData* slur : stem->GetSpanners(tags::Slur)) {
            if (static_cast<const CSlurChunkData*>(slur)->CountCoveredChords() < 2) // It led to another voice.
                slur->DeleteWithUndo(transaction);
        }
    }
    ShowFirstTuplets(transaction, staff, firstBar, firstBar + barCount);
    // Only now do all stems have their final direction, also those at the far end of a slur.
    for (CStemChunk* stem : stems) {
        stem->ReplaceSlurs(transaction);
        for (const auto& note : stem->GetNotes()) {
            CTieChunkData* tie = note->GetOutgoingTie();
            // A single note has its tie opposite the stem: with the stem up, a tie above is moved
            // below. In chords of several notes the ties keep their sides.
            if (tie != nullptr && stem->GetNotes().size() == 1 && tie->IsBelow() == stem->IsStemDown())
                tie->ChangeProperty(transaction, CTieChunkData::Below, !stem->IsStemDown());
        }
    }
}

/// Calls the function with each measure, with its room on each side, and with so many staff spaces.
template <class Function>
static void ForEachRoom(const CStaff& staff, int staffSpaces, Function function)
{
    for (CMeasure* measure : staff.GetMeasures()) {
        // Measured in the line spacing of each measure, so that a small staff gets proportionately
        // less.
        for (const CMeasure::Param side : {CMeasure::SpaceAbove, CMeasure::SpaceBelow})
            function(*measure, side, staffSpaces * measure->GetParam(CMeasure::LineSpacing));
    }
}

void GiveRoomOfOwn(CEditTransaction& transaction, const CStaff& staff)
{
    constexpr int LeastRoom = 6;
    // A lower limit only. With a line spacing of 100 it is 600: a side with 450 gets 600, one with
    // 800 keeps it.
    ForEachRoom(staff, LeastRoom, [&](CMeasure& measure, CMeasure::Param side, int32_t least) {
        measure.SetParamWithUndo(transaction, side, std::max(measure.GetParam(side), least));
    });
}

void TakeBackRoomOfWords(CEditTransaction& transaction, const CStaff& staff)
{
    constexpr int RoomOfNotes = 4;
    // The counterpart, an upper limit. With a line spacing of 100, a side with 700 goes down to
    // 400, one with 300 stays.
    ForEachRoom(staff, RoomOfNotes, [&](CMeasure& measure, CMeasure::Param side, int32_t most) {
        measure.SetParamWithUndo(transaction, side, std::min(measure.GetParam(side), most));
    });
}

static void DropRoomForAbbreviations(CEditTransaction& transaction, const CPart& part)
{
    for (SystemLine* line : part.CollectLines()) {
        // The bars take over the room of the indent, so the line still ends where it did. The line
        // that begins the part keeps its indent for the full names.
        if (const int32_t room = line->GetLeftIndent(); room > 0 && !line->FirstBar().IsFirstInPart()) {
            line->StretchWithUndo(transaction, room);
            line->SetLeftIndentWithUndo(transaction, 0);
        }
    }
    for (const auto& bar : part.GetSystemManager().GetSystems()) { // Each may begin a line later.
        if (!bar->IsFirstInPart())
            bar->SetParamWithUndo(transaction, CSystem::LeftIndent, 0);
    }
}

void KeepNamesPrinted(CEditTransaction& transaction, const CPart& part, int32_t formerMargin)
{
    const int32_t shown = part.GetScore()->GetDocument().GetPageInt(setting::PartNames);
    const int32_t margin = part.pageSetup.GetPageFormat(0).leftMargin;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        const bool hasFullNames = bar->IsFirstInPart();
        const int32_t x = bar->GetParam(CSystem::LabelPosition);
        // Nothing to do where no name shows, where it was out of the printed area already under
        // the former margin, or where it is still inside. Were Unprinted 500, a name at -300 would
        // lie at 700 with a margin of 1000, but at 300 with one of 600, and would move to -100.
        if (shown == setting::NoPartNames || (shown == setting::NamesOnly && !hasFullNames) ||
            formerMargin + x < Unprinted || margin + x >= Unprinted)
            continue;
        int32_t indent = bar->GetParam(CSystem::LeftIndent);
        // Starts from the present indent and takes the widest need of all staves, so it can grow
        // but never shrink.
        for (const auto& staff : part.GetSystemManager().GetStaves())
            indent = std::max(indent, FindIndentForName(part.GetScore()->textStyles,
                                                        hasFullNames ? staff->GetName() : staff->GetShortName(),
                                                        Unprinted - margin, !hasFullNames));
        bar->SetParamWithUndo(transaction, CSystem::LabelPosition, Unprinted - margin);
        bar->SetParamWithUndo(transaction, CSystem::LeftIndent, indent);
    }
}

void NameInstruments(CEditTransaction& transaction, CPart& part)
{
    constexpr int32_t RoomForNames = 6705, NamesX = 0;
    CScoreDocument& document = part.GetScore()->GetDocument();
    const auto& parts = part.GetScore()->GetParts();
    // Looks at all parts of the score, not just this one, since the setting for names belongs to
    // the whole document.
    const bool haveOneStaff = std::all_of(
        parts.begin(), parts.end(), [](const auto& each) { return each->GetSystemManager().GetStaffCount() == 1; });
    // Staves without names are called after the usual instrument.
    const auto& staves = part.GetSystemManager().GetStaves();
    const bool isNamed = document.GetPageInt(setting::PartNames) != setting::NoPartNames ||
                         std::any_of(staves.begin(), staves.end(),
                                     [](const auto& staff) { return FindPianistOfHand(staff->GetName()) == nullptr; });
    if (isNamed && (haveOneStaff || document.GetPageInt(setting::PartNames) > setting::NamesOnly))
        document.SetPageInt(setting::PartNames, setting::NamesOnly);
    // Done even if no names will show: the later lines have no use for the indent then either.
    if (haveOneStaff)
        DropRoomForAbbreviations(transaction, part);
    if (!isNamed)
        return;
    SystemLine& line = *part.FirstPage()->GetLines().front();
    // Names in a narrow margin would lie where no printer prints.
    const bool arePrinted = line.GetPage().GetFormat().leftMargin + line.GetNamesX() >= Unprinted;
    // If every name fits into the indent from where the names begin now, the layout of the line is
    // left alone.
    const bool haveRoom = arePrinted && std::all_of(staves.begin(), staves.end(), [&](const auto& staff) {
                              return FindIndentForName(part.GetScore()->textStyles, staff->GetName(),
                                                       line.GetNamesX()) <= line.GetLeftIndent();
                          });
    if (haveRoom)
        return;
    // The bars give up what the indent gains. With an indent of 2000, they lose 4705 and it
    // becomes 6705; one of 7000 stays, and only the names move.
    if (const int32_t lacking = RoomForNames - line.GetLeftIndent(); lacking > 0) {
        line.StretchWithUndo(transaction, -lacking);
        line.SetLeftIndentWithUndo(transaction, RoomForNames);
    }
    line.SetNamesXWithUndo(transaction, NamesX);
}

} // namespace vx
