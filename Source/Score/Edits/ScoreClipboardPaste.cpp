// The three ways in which the clipboard's music goes into a score.

#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>
#include <optional>

namespace vx {

namespace {

/// Takes out of a list the entries from `firstNew` on that are not used. Returns for each old index the new one.
template <class Entry>
std::vector<int> DropUnused(std::vector<Entry>& entries, size_t firstNew, const std::set<int>& used)
{
    std::vector<int> newIndices(entries.size(), 0);
    std::vector<Entry> kept;
    for (size_t i = 0; i < entries.size(); ++i) {
        if (i < firstNew || used.count(static_cast<int>(i)) != 0) {
            newIndices[i] = static_cast<int>(kept.size());
            kept.push_back(entries[i]);
        }
    }
    entries = std::move(kept);
    return newIndices;
}

/// Gives a score the text styles and instruments of a copy before a paste, and afterwards takes back those that
/// nothing has come to use.
class BorrowedTables
{
public:
    BorrowedTables(CEditTransaction& transaction, const CScore& source, CPart& target, PasteContext& context)
        : transaction(transaction), source(source), part(target), score(*target.GetScore()), context(context),
          styleCount(score.textStyles.styles.size()), instrumentCount(score.instrumentTable.entries.size())
    {
        context.textStyleMap = score.MergeTextStylesWithUndo(transaction, source);
    }

    void MergeInstruments()
    {
        context.instrumentMap = score.MergeInstrumentTableWithUndo(transaction, source);
        for (size_t i = 0; i < context.instrumentMap.size(); ++i) {
            if (context.instrumentMap[i] < 0)
                context.instrumentMap[i] = FindStandIn(source.instrumentTable.entries[i]);
        }
    }

    void DropUnusedTextStyles()
    {
        if (score.textStyles.styles.size() == styleCount)
            return;
        CETextStyleMgr styles = score.textStyles;
        const std::vector<int> newIndices = DropUnused(styles.styles, styleCount, context.usedTextStyles);
        std::map<int32_t, int32_t> moved;
        for (const int used : context.usedTextStyles)
            moved[used] = MapIndex(newIndices, used);
        ScorePass(transaction, part).RemapTextStyles(moved);
        transaction.Run<COpScoreTextStylesChange>(score, styles);
    }

    void DropUnusedInstruments()
    {
        if (score.instrumentTable.entries.size() == instrumentCount)
            return;
        InstrumentTable table = score.instrumentTable;
        part.RemapInstruments(transaction, DropUnused(table.entries, instrumentCount, context.usedInstruments));
        transaction.Run<COpScoreVoicesChange>(score, table);
    }

private:
    /// For an instrument that found no room in the table: one that sounds the same, or else the first.
    int FindStandIn(const InstrumentEntry& wanted) const
    {
        const auto& entries = score.instrumentTable.entries;
        const auto found = std::find_if(entries.begin(), entries.end(), [&](const InstrumentEntry& entry) {
            return entry.program == wanted.program && entry.percussion == wanted.percussion;
        });
        return found == entries.end() ? 0 : static_cast<int>(found - entries.begin());
    }

    CEditTransaction& transaction;
    const CScore& source;
    CPart& part;
    CScore& score;
    PasteContext& context;
    size_t styleCount;
    size_t instrumentCount;
};

bool IsMusic(const CMeasureChunk& chunk)
{
    return chunk.tag != tags::Clef && chunk.tag != tags::MetaEvent && !chunk.IsLongChunkEnd();
}

/// Positions that count on through the bars of a staff, from the start of its first one.
struct Stretch
{
    int32_t from;
    int32_t to;
};

std::optional<Stretch> FindMusic(const CStaff& staff)
{
    std::optional<Stretch> music;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            const int32_t at = measure->GetIndex() * MeasureWidth + std::clamp(chunk->GetPosition(), 0, MeasureWidth);
            if (IsMusic(*chunk))
                music = Stretch{music ? music->from : at, at};
        }
    }
    return music;
}

/// Returns where the first music of any staff stands; 0 in a copy without any.
int32_t FindContentStart(const CPart& copy)
{
    std::optional<int32_t> start;
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        if (const std::optional<Stretch> music = FindMusic(*staff))
            start = std::min(start.value_or(music->from), music->from);
    }
    return start.value_or(0);
}

/// Clefs stay, because the music after the stretch depends on them. A spanner goes when both its ends lie in the
/// stretch.
void ClearStretch(CEditTransaction& transaction, CMeasure& first, Stretch stretch)
{
    const auto isInside = [&](const CLongChunkEnd* marker) {
        if (marker == nullptr)
            return false;
        const int32_t at = (marker->GetMeasure()->GetIndex() - first.GetIndex()) * MeasureWidth + marker->GetPosition();
        return at >= stretch.from - 1 && at <= stretch.to + 1; // markers stand right beside the notes
    };
    std::vector<CLongChunkData*> replaced;
    for (const auto& spanner : first.GetStaff().GetSpanners()) {
        if (isInside(spanner->GetStartMarker()) && isInside(spanner->GetEndMarker()))
            replaced.push_back(spanner.get());
    }
    for (CLongChunkData* spanner : replaced)
        spanner->DeleteWithUndo(transaction);

    for (CMeasure* measure = &first; measure != nullptr && stretch.to >= 0; measure = measure->GetNextSystemMeasure()) {
        measure->DeleteChunksIf(transaction, [&](const CMeasureChunk& chunk) {
            return IsMusic(chunk) && chunk.GetPosition() >= stretch.from && chunk.GetPosition() <= stretch.to;
        });
        stretch = {stretch.from - MeasureWidth, stretch.to - MeasureWidth};
    }
}

/// Pairs the staves of the copy with the one of the measure and those that show below it. Below the first pair, an
/// ossia goes only to an ossia.
std::vector<std::pair<const CStaff*, CStaff*>> PairStaves(const CPart& copy, const CMeasure& top)
{
    std::vector<std::pair<const CStaff*, CStaff*>> pairs;
    const CMeasure* target = &top;
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        if (staff->GetFirstVisibleMeasure() == nullptr)
            continue;
        while (!pairs.empty() && target != nullptr && target->GetStaff().IsOssia() && !staff->IsOssia())
            target = target->GetNextShownStaffMeasure();
        if (target == nullptr)
            break;
        if (staff->IsOssia() && !target->GetStaff().IsOssia() && copy.GetSystemManager().GetStaffCount() > 1)
            continue;
        pairs.emplace_back(staff.get(), &target->GetStaff());
        target = target->GetNextShownStaffMeasure();
    }
    return pairs;
}

void ClearMeasures(CEditTransaction& transaction, CMeasure& first, int count)
{
    CMeasure* measure = &first;
    for (; count > 0 && measure != nullptr; --count, measure = measure->GetNextSystemMeasure())
        measure->DeleteAllExceptTagsWithUndo(transaction, {tags::Clef, tags::MetaEvent});
}

/// Notes that have come to another place on the staff, because its clef differs.
void TurnMovedStems(CEditTransaction& transaction, const CMeasure& source, const PasteContext& context)
{
    for (const CVerticalEventChunk* event : source.CollectVerticalEvents()) {
        for (const CStemChunk* stem : event->CollectStems()) {
            auto* copy = context.Find<CStemChunk>(stem->GetId());
            if (copy != nullptr && copy->GetBottomNotePosition() != stem->GetBottomNotePosition() &&
                copy->GetMeasure()->CountUsedVoices() == 1)
                copy->TurnToUsualSide(transaction);
        }
    }
}

/// The offset counts from the start of the first measure. Replacing clears so many whole measures, or for 0 only where
/// the new music stands.
void PasteStaffAt(CEditTransaction& transaction, const CStaff& source, CMeasure& first, int32_t offset,
                  int clearedMeasures, PasteContext& context)
{
    {
        const ScoreUpdates::Pause pause(first.FindScore());
        if (context.options.replaceContent && clearedMeasures > 0)
            ClearMeasures(transaction, first, clearedMeasures);
        else if (const std::optional<Stretch> music = FindMusic(source); music && context.options.replaceContent)
            ClearStretch(transaction, first, {music->from + offset, music->to + offset});
        for (CMeasure* measure : source.GetMeasures())
            measure->PasteInto(transaction, first, offset + measure->GetIndex() * MeasureWidth, context);
        source.PasteSpannersInto(transaction, first.GetStaff(), context);
    }
    for (const CMeasure* measure : source.GetMeasures())
        TurnMovedStems(transaction, *measure, context);
    CMeasure* filled = &first;
    for (int left = offset / MeasureWidth + int(source.GetMeasures().size()); left >= 0 && filled != nullptr;
         --left, filled = filled->GetNextSystemMeasure())
        filled->UpdateOwnVoices(transaction);
}

} // namespace

void ScoreClipboard::Paste(CMeasure& target, int32_t position, CEditTransaction& transaction, bool replace) const
{
    if (!HasData())
        return;
    const int32_t start = FindContentStart(*GetPart());
    const int firstBar = target.GetIndex() - start / MeasureWidth;
    if (firstBar >= 0)
        PasteStaves(target, firstBar, std::clamp(position, 0, MeasureWidth) - start % MeasureWidth, 0, transaction,
                    replace);
}

void ScoreClipboard::PasteMeasures(CMeasure& target, CEditTransaction& transaction, bool replace) const
{
    if (HasData())
        PasteStaves(target, target.GetIndex(), measures.emptyAtStart * MeasureWidth, measures.count, transaction,
                    replace);
}

void ScoreClipboard::PasteStaves(CMeasure& clicked, int firstBar, int32_t offset, int clearedMeasures,
                                 CEditTransaction& transaction, bool replace) const
{
    const EditLevel level(transaction, undo::Paste);
    PasteContext context;
    context.options.replaceContent = replace;
    BorrowedTables tables(transaction, *GetPart()->GetScore(), clicked.GetStaff().GetPart(), context);
    for (const auto& [from, to] : PairStaves(*GetPart(), clicked))
        PasteStaffAt(transaction, *from, *to->GetMeasure(firstBar), offset, clearedMeasures, context);
    tables.DropUnusedTextStyles();
}

void ScoreClipboard::PasteBars(CPart& target, int barIndex, CEditTransaction& transaction, bool replace,
                               const std::function<bool()>& askForOptions)
{
    if (!HasData())
        return;
    if (replace) {
        options.insertBars = false;
        options.replaceContent = true;
    }
    if (!showPasteDialog || !ProgramSettings().GetPageBool(app_setting::AskPasteOptions) || askForOptions())
        DoPasteBars(target, barIndex, transaction);
}

void ScoreClipboard::DoPasteBars(CPart& target, int barIndex, CEditTransaction& transaction) const
{
    const EditLevel level(transaction, undo::Paste);
    PasteContext context;
    context.options = options;
    BorrowedTables tables(transaction, *GetPart()->GetScore(), target, context);
    tables.MergeInstruments();
    GetPart()->PasteInto(transaction, target, barIndex, context);
    tables.DropUnusedInstruments();
    tables.DropUnusedTextStyles();
}

void ScoreClipboard::PasteIntoStaff(CStaff& target, CEditTransaction& transaction, const PasteOptions& howToPaste,
                                    int barIndex, const std::vector<int>& instrumentMap) const
{
    if (!HasData())
        return;
    const auto& staves = GetPart()->GetSystemManager().GetStaves();
    const auto shown = std::find_if(staves.begin(), staves.end(),
                                    [](const auto& staff) { return staff->GetFirstVisibleMeasure() != nullptr; });
    if (shown == staves.end())
        return;
    PasteContext context;
    context.options = howToPaste;
    context.instrumentMap = instrumentMap;
    BorrowedTables tables(transaction, *GetPart()->GetScore(), target.GetPart(), context);
    (*shown)->PasteInto(transaction, target, barIndex, context);
    tables.DropUnusedTextStyles();
}

} // namespace vx
