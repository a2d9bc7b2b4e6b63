// The three ways in which the clipboard's music goes into a score.

#include "Framework/IO/PropertiesOwner.h"
#include "MIDI/Transcription/KeptSigns.h"
#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/HandsBesidePaste.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/LoudnessHandover.h"
#include "Score/Edits/MergePlan.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <map>
#include <optional>

namespace vx {

namespace {

/// Takes out of a list the entries from `firstNew` on that are not used. Returns for each old index the new one.
template <class Entry>
std::vector<int> DropUnused(std::vector<Entry>& entries, size_t firstNew, const std::set<int>& used)
{
    // A dropped entry keeps the 0 it starts with, so the result does not tell it from one that now
    // stands at index 0. With five entries, `firstNew` 3 and only index 4 used, the result is 0,
    // 1, 2, 0, 3.
    std::vector<int> newIndices(entries.size(), 0);
    std::vector<Entry> kept;
    for (size_t i = 0; i < entries.size(); ++i) {
        // Whatever stood in the list before `firstNew` stays, used or not, so the indices that the
        // score had before do not change.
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
    // Both counts are taken in the initialiser list, before the body merges the styles. They mark
    // where the borrowed entries begin, and the two Drop methods leave everything below them
    // alone. Instruments wait for MergeInstruments, which not every kind of paste needs.
    BorrowedTables(CEditTransaction& transaction, const CScore& source, CPart& target, PasteContext& context)
        : transaction(transaction), source(source), part(target), score(*target.GetScore()), context(context),
          styleCount(score.textStyles.styles.size()), instrumentCount(score.instrumentTable.entries.size())
    {
        context.textStyleMap = score.MergeTextStylesWithUndo(transaction, source);
    }

    void MergeInstruments()
    {
        context.instrumentMap = score.MergeInstrumentTableWithUndo(transaction, source);
        // The map has one place for each entry of the copy's table. A negative value means that
        // the merge found no room for it. After this loop none is left, so the paste can use the
        // map without asking.
        for (size_t i = 0; i < context.instrumentMap.size(); ++i) {
            if (context.instrumentMap[i] < 0)
                context.instrumentMap[i] = FindStandIn(source.instrumentTable.entries[i]);
        }
    }

    void DropUnusedTextStyles()
    {
        // If the merge added nothing, there is nothing to take back, and the score needs no pass.
        if (score.textStyles.styles.size() == styleCount)
            return;
        // The work is done on a copy of the table. The score itself changes only through the
        // operation at the end, which makes the step one that can be undone.
        CETextStyleMgr styles = score.textStyles;
        const std::vector<int> newIndices = DropUnused(styles.styles, styleCount, context.usedTextStyles);
        std::map<int32_t, int32_t> moved;
        // A used style from before the paste maps to its own index, while a borrowed one moves
        // down by as many places as unused ones were dropped before it.
        for (const int used : context.usedTextStyles)
            moved[used] = MapIndex(newIndices, used);
        // The references and the table change in the same transaction. Either of them alone would
        // leave numbers that lead to another style.
        ScorePass(transaction, part).RemapTextStyles(moved);
        transaction.Run<COpScoreTextStylesChange>(score, styles);
    }

    void DropUnusedInstruments()
    {
        if (score.instrumentTable.entries.size() == instrumentCount)
            return;
        InstrumentTable table = score.instrumentTable;
        // DropUnused shortens the local `table` while it works out the argument, so the operation
        // on the next line already gets the short one.
        part.RemapInstruments(transaction, DropUnused(table.entries, instrumentCount, context.usedInstruments));
        transaction.Run<COpScoreVoicesChange>(score, table);
    }

private:
    /// For an instrument that found no room in the table: one that sounds the same, or else the first.
    int FindStandIn(const InstrumentEntry& wanted) const
    {
        const auto& entries = score.instrumentTable.entries;
        // Only the program and the percussion flag count. An entry that differs in anything else
        // is still taken, and the first match wins.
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
    // The ends of spanners are left out because spanners are removed and pasted as a whole, not
    // marker by marker. Clefs and meta events do not count as music here, so a clef ahead of the
    // notes does not move the start of a copy either.
    return chunk.tag != tags::Clef && chunk.tag != tags::MetaEvent && !chunk.IsLongChunkEnd();
}

/// Positions that count on through the bars of a staff, from the start of its first one.
struct Stretch
{
    int32_t from;
    int32_t to;
};

/// Clefs stay, because the music after the stretch depends on them, and so do dynamics when the new music has none. A
/// spanner goes when both its ends lie in the stretch.
void ClearStretch(CEditTransaction& transaction, CMeasure& first, Stretch stretch, bool keepsDynamics)
{
    const auto isInside = [&](const CLongChunkEnd* marker) {
        if (marker == nullptr)
            return false;
        // The marker's place is counted from the start of the first bar: position 40 in the bar
        // after it becomes MeasureWidth + 40.
        const int32_t at = (marker->GetMeasure()->GetIndex() - first.GetIndex()) * MeasureWidth + marker->GetPosition();
        // A stretch from 100 to 200 thus takes markers from 99 to 201.
        return at >= stretch.from - 1 && at <= stretch.to + 1; // markers stand right beside the notes
    };
    // They are gathered first, so that the staff's list of spanners does not change while the loop
    // walks through it.
    std::vector<CLongChunkData*> replaced;
    for (const auto& spanner : first.GetStaff().GetSpanners()) {
        if (isInside(spanner->GetStartMarker()) && isInside(spanner->GetEndMarker()))
            replaced.push_back(spanner.get());
    }
    for (CLongChunkData* spanner : replaced)
        spanner->DeleteWithUndo(transaction);

    // The stretch moves left by one bar's width with each step, so it always counts from the start
    // of the measure at hand. If it ends at MeasureWidth + 50, the second measure sees the end at
    // 50, and the third sees it below zero, which stops the loop.
    for (CMeasure* measure = &first; measure != nullptr && stretch.to >= 0; measure = measure->GetNextSystemMeasure()) {
        measure->DeleteChunksIf(transaction, [&](const CMeasureChunk& chunk) {
            // Both edges belong to the stretch. What concerns all staves stays, because only this
            // staff gets new music.
            return IsMusic(chunk) && !ConcernsAll(chunk) && !(keepsDynamics && chunk.tag == tags::Dynamic) &&
                   chunk.GetPosition() >= stretch.from && chunk.GetPosition() <= stretch.to;
        });
        stretch = {stretch.from - MeasureWidth, stretch.to - MeasureWidth};
    }
}

/// The ties that lead over the edges of what a paste replaces, and would go with it. Where the new music has the same
/// note in their place, they join it again: otherwise a held note would be struck a second time.
class TiesOverEdges
{
public:
    /// Looks into the bars that may be replaced, and into their neighbours.
    TiesOverEdges(const CSystemManager& bars, int first, int end) : score(bars.GetFirstSystem()->GetScore())
    {
        // The bar before the first one is looked at too, since a tie may lead from it into the
        // paste. None is needed behind the end: a tie that leads out there begins in the last bar,
        // and ties are found by their first note. Both limits are kept within the score.
        for (int index = std::max(first - 1, 0); index < std::min(end, bars.GetSystemCount()); ++index) {
            for (const auto& measure : bars.GetSystem(index)->GetMeasures()) {
                for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                    for (const CNoteBaseChunk* note : event->CollectNotes()) {
                        if (note->tag == tags::Note && note->GetNextTiedNote() != nullptr)
                            Remember(static_cast<const CNoteChunk&>(*note));
                    }
                }
            }
        }
    }

    /// Call it when no ScoreUpdates::Pause is left.
    void Renew(CEditTransaction& transaction) const
    {
        for (const Tie& tie : ties) {
            auto* start = tie.start.note.Find<CNoteChunk>(score);
            auto* end = tie.end.note.Find<CNoteChunk>(score);
            // Work is left only where exactly one of the two notes has gone. If both are there,
            // nothing was torn apart, and if both have gone, nothing is left to join.
            if ((start == nullptr) == (end == nullptr))
                continue;
            // The note that is left looks for its new partner: backwards if the first note was
            // lost, forwards if the second was.
            const bool lostStart = start == nullptr;
            if (lostStart)
                start = end->FindTieSource();
            else
                end = start->FindTieTarget();
            // A tie holds one pitch, so a partner that sounds another key is left alone.
            if (start == nullptr || end == nullptr || start->GetMidiKey() != end->GetMidiKey())
                continue;
            // The same pitch is not enough. The new note must also stand in the same measure and
            // voice, and end or begin at the same time as the lost one. Otherwise a tie would
            // appear that leads somewhere else than before.
            if (lostStart ? Describe(*start, true) == tie.start : Describe(*end, false) == tie.end)
                Join(transaction, *start, *end, tie);
        }
    }

private:
    struct End
    {
        // A path of ids and no pointer, because the paste may delete the note. Looking it up later
        // then tells whether it is still there.
        ScoreIdPath note;
        int32_t measureId;
        int voice;
        int32_t time; ///< when the first note ends, or the second one begins

        bool operator==(const End& other) const
        {
            // The path is left out of the comparison on purpose: the note that takes the place of
            // a lost one is another chunk. Times may differ by the tolerance, as rounding can
            // shift them a little.
            return measureId == other.measureId && voice == other.voice &&
                   std::abs(time - other.time) <= TimedVoice::Tolerance;
        }
    };
    struct Tie
    {
        End start;
        End end;
        bool hidden;
        bool below;
        // Whether the second note stood without an accidental while the tie led to it.
        bool sparesAccidental;
    };

    static End Describe(const CNoteChunk& note, bool isStart)
    {
        // Stays 0 where no timed voice has the note's stem. Such notes are then told apart by
        // measure and voice alone.
        int32_t time = 0; // of a grace note
        for (const TimedVoice& voice : TimeVoices(*note.GetMeasure())) {
            if (voice.chunk == note.GetStem())
                time = isStart ? voice.end : voice.start;
        }
        return {ScoreIdPath::To(note), note.GetMeasure()->GetId(), note.GetVoice(), time};
    }

    void Remember(const CNoteChunk& note)
    {
        // The caller has made sure that there is a next tied note. This must run before the paste
        // changes anything, since both notes and the tie between them are read here.
        const CNoteChunk& next = *note.GetNextTiedNote();
        const CTieChunkData& tie = *note.GetOutgoingTie();
        // The qualified name asks for the base class's IsHidden and not for one that the tie class
        // may have itself.
        ties.push_back({Describe(note, true), Describe(next, false), tie.CLongChunkData::IsHidden(), tie.IsBelow(),
                        next.GetAccidental() == CNoteChunk::NoAccidental});
    }

    static void Join(CEditTransaction& transaction, CNoteChunk& start, CNoteChunk& end, const Tie& model)
    {
        // The pitches of the bar are noted before the tie and the accidental change, so that the
        // accidentals written at the end can keep them.
        const KeptPitches pitches(end.GetMeasure()->GetSystem());
        if (start.CreateTieTo(transaction, end, model.hidden, model.below) == nullptr)
            return;
        // The pasted note may have come with an accidental that it no longer needs behind a tie.
        // It goes only if the lost note had none either.
        if (model.sparesAccidental && end.GetAccidental() != CNoteChunk::NoAccidental)
            end.SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
        pitches.WriteAccidentals(transaction);
    }

    CScore& score;
    std::vector<Tie> ties;
};

using StaffPairs = std::vector<std::pair<CStaff*, CStaff*>>;

/// Where the top staff of the copy comes back to the staff that it was copied from, so do the others, whichever of them
/// the lines here and there leave out. Returns no pairs where it comes to another.
StaffPairs PairWithOwnStaves(const CPart& copy, const CMeasure& top, const PasteContext& context)
{
    StaffPairs pairs;
    const CSystem& bar = top.GetSystem();
    for (const auto& staff : copy.GetSystemManager().GetStaves()) {
        const StaffOrigin* origin = context.FindOrigin(*staff);
        // The index of an origin means something only while the bar has as many staves as were
        // recorded with the copy. If the numbers differ, or a staff has no origin, no pair can be
        // relied on, and PairStaves goes on by what is shown.
        if (origin == nullptr || context.staffOrigins.size() != bar.GetMeasures().size())
            return {};
        if (!origin->wasSelected || staff->GetFirstVisibleMeasure() == nullptr)
            continue;
        // Until a pair is made, the staff must have come from the very index of the clicked one.
        // Once the first fits, the others follow by their own indices.
        if (pairs.empty() && origin->index != top.GetStaffIndex())
            return {};
        const CMeasure& target = *bar.GetMeasure(origin->index);
        // A staff that is hidden here still gets its music, so that none is lost without a word.
        // Only ossias and staves that were empty when copied are left out in that case.
        if (target.IsVisible() || (!staff->IsOssia() && !origin->isEmpty))
            pairs.emplace_back(staff.get(), &target.GetStaff());
    }
    return pairs;
}

/// Pairs the staves of the copy with the one of the measure and those that show below it. Below the first pair, an
/// ossia goes only to an ossia.
StaffPairs PairStaves(const CPart& copy, const CMeasure& top, const PasteContext& context)
{
    StaffPairs pairs = PairWithOwnStaves(copy, top, context);
    if (!pairs.empty())
        return pairs;
    // Counts the staves from the clicked one downwards that are shown and are no ossias. Each
    // comparison adds 1 or 0.
    int rows = 0;
    for (const CMeasure* each = &top; each != nullptr; each = each->GetNextShownStaffMeasure())
        rows += !each->GetStaff().IsOssia();
    const auto& staves = copy.GetSystemManager().GetStaves();
    // A staff that came along only because it lay between selected ones. Without a known origin a
    // staff is never a gap.
    const auto isGap = [&](const CStaff& staff) {
        const StaffOrigin* origin = context.FindOrigin(staff);
        return origin != nullptr && !origin->wasSelected;
    };
    const auto isShown = [](const auto& staff) {
        return !staff->IsOssia() && staff->GetFirstVisibleMeasure() != nullptr;
    };
    // An ossia that was copied alone goes to any staff.
    const bool hasStaff =
        std::any_of(staves.begin(), staves.end(), [&](const auto& staff) { return isShown(staff) && !isGap(*staff); });
    // If there is room, gaps take up a row of their own. Say the first and third of three staves
    // were selected: with three rows from the clicked one down they go to the first and third, but
    // with two rows the gap is passed over and they go to the first and second.
    const bool keepsDistances = hasStaff && rows >= std::count_if(staves.begin(), staves.end(), isShown);
    const CMeasure* target = &top;
    for (const auto& staff : staves) {
        if (staff->GetFirstVisibleMeasure() == nullptr || (!keepsDistances && isGap(*staff)))
            continue;
        // Past the first pair, an ordinary staff skips the ossias here. The clicked staff itself
        // is taken as it is, even if it is an ossia.
        while (!pairs.empty() && target != nullptr && target->GetStaff().IsOssia() && !staff->IsOssia())
            target = target->GetNextShownStaffMeasure();
        // With no staff left below, the rest of the copy's staves go nowhere.
        if (target == nullptr)
            break;
        // The target does not move on here, so the next staff of the copy still gets it.
        if (staff->IsOssia() && !target->GetStaff().IsOssia() && hasStaff)
            continue;
        pairs.emplace_back(staff.get(), &target->GetStaff());
        target = target->GetNextShownStaffMeasure();
    }
    // Gaps were paired only to use up their rows. They are removed now so that nothing is pasted
    // there.
    pairs.erase(std::remove_if(pairs.begin(), pairs.end(), [&](const auto& pair) { return isGap(*pair.first); }),
                pairs.end());
    return pairs;
}

/// New music may begin further to the left than the old one. A clef before all notes of a bar stays before them: those
/// of the other hand on this staff are read by it.
void KeepClefBeforeNotes(CEditTransaction& transaction, const CMeasure& measure)
{
    // The earliest chord or rest in any staff of the bar sets the limit. In a bar without any,
    // MeasureWidth stays the limit.
    int32_t firstNote = MeasureWidth;
    for (const auto& each : measure.GetSystem().GetMeasures()) {
        if (const CVerticalEventChunk* event = each->GetNextVerticalEvent(nullptr))
            firstNote = std::min(firstNote, event->GetPosition());
    }
    for (const auto& chunk : measure.GetChunks()) {
        // If two staves begin at 400 and 300, a clef at 250 moves to 1, while one at 350 stays,
        // since it already stands behind notes. A clef at 1 or before needs no move, and at most
        // one is moved.
        if (chunk->tag == tags::Clef && chunk->GetPosition() > 1 && chunk->GetPosition() <= firstNote) {
            chunk->SetPositionWithUndo(transaction, 1);
            break;
        }
    }
}

void ClearMeasures(CEditTransaction& transaction, CMeasure& first, int count)
{
    // Ends early where the staff has fewer measures left than `count`.
    CMeasure* measure = &first;
    for (; count > 0 && measure != nullptr; --count, measure = measure->GetNextSystemMeasure())
        measure->DeleteMusicWithUndo(transaction);
}

/// Finds out which time is meant by a position in a measure.
class TimeUnderClick
{
public:
    TimeUnderClick(const CMeasure& measure, int32_t position)
        : measure(measure), position(position), own(TimeVoices(measure))
    {}

    /// That of the event that stands nearest. Behind the last one of a measure that is not full, it is that one's end.
    /// Where the staff rests or holds a note, the other staves of the bar tell the time.
    int32_t Find()
    {
        int32_t end = 0;
        for (const TimedVoice& voice : own) {
            // The rest begins at time 0 but is drawn in the middle, so its position says nothing
            // about its time. Its end still counts below, which makes the measure a full one.
            if (voice.chunk != measure.GetWholeMeasureRest()) // It stands in the middle.
                Consider(voice.chunk->GetPosition(), voice.start);
            end = std::max(end, voice.end);
        }
        const CMeasureChunk* last = measure.GetPrevMainEvent(nullptr);
        // The click must be further behind the last event than the clearance of the layout; nearer
        // to it, that event itself is meant.
        const bool isBehindAll = last != nullptr && position > last->GetPosition() + measure.GetLayoutClearance();
        // If a bar of four quarters holds only two, a click well behind the second gives the third
        // beat. The other staves are not asked then, because the music simply goes on.
        if (isBehindAll && end < measure.GetMeasureLength())
            return end;
        // The places found in this staff stay in the contest, and another staff wins only if
        // something of it stands as near or nearer. Whole measure rests and empty measures tell no
        // time.
        for (const auto& other : measure.GetSystem().GetMeasures()) {
            if (other.get() != &measure && other->GetWholeMeasureRest() == nullptr && !other->IsEmpty())
                LookAt(*other);
        }
        return time;
    }

private:
    static constexpr int32_t Quarter = DurationLength(duration::Quarter, 0);

    void Consider(int32_t place, int32_t timeThere)
    {
        // At an equal distance the later candidate wins: with the click at 100, places at 90 and
        // 110 give the time of the second. If nothing is ever considered, the time stays 0, the
        // start of the measure.
        if (std::abs(place - position) > distance)
            return;
        distance = std::abs(place - position);
        time = timeThere;
    }

    void LookAt(const CMeasure& other)
    {
        for (const TimedVoice& voice : TimeVoices(other)) {
            // Passes over what sounds in the other staff during the first quarter of a note here.
            if (!IsBesideNote(voice.start))
                Consider(voice.chunk->GetPosition(), voice.start);
        }
        // Nothing may be left on the beats from which music was cut.
        const bool rests =
            std::none_of(own.begin(), own.end(), [](const auto& voice) { return voice.chunk->HoldsNotes(); });
        // Where this staff holds no notes at all, each quarter beat is a candidate too, placed
        // where the other staff would show it.
        for (int32_t beat = 0; rests && beat < measure.GetMeasureLength(); beat += Quarter)
            Consider(other.TimeToPosition(beat), beat);
    }

    /// Whoever clicks a little beside a note means that note.
    bool IsBesideNote(int32_t timeThere) const
    {
        // A note guards its surroundings for a quarter at most, or up to its end if it is shorter.
        // With a half note on the first beat, something in another staff on the second beat can
        // therefore still be chosen, but not something an eighth after the first.
        return std::any_of(own.begin(), own.end(), [&](const TimedVoice& voice) {
            return voice.chunk->HoldsNotes() && timeThere >= voice.start - TimedVoice::Tolerance &&
                   timeThere < std::min(voice.end, voice.start + Quarter) - TimedVoice::Tolerance;
        });
    }

    const CMeasure& measure;
    int32_t position;
    std::vector<TimedVoice> own;
    // The largest value lets the first candidate win at any distance.
    int32_t distance = std::numeric_limits<int32_t>::max();
    int32_t time = 0;
};

/// Returns where the first element of any staff stands that is no clef, counted through the bars.
int32_t FindContentStart(const CPart& copy)
{
    // This value is also the answer for a copy in which nothing but clefs, meta events and spanner
    // ends is found.
    int32_t start = std::numeric_limits<int32_t>::max();
    for (const auto& bar : copy.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (IsMusic(*chunk))
                    start = std::min(start, bar->GetIndex() * MeasureWidth +
                                                std::clamp(chunk->GetPosition(), 0, MeasureWidth));
            }
        }
    }
    return start;
}

/// For each bar of a copy, when it begins, counted from its first chord or rest. Empty for a copy without any.
std::vector<int32_t> TimeBars(const CPart& copy, const PasteContext& context)
{
    std::vector<int32_t> starts;
    int32_t first = std::numeric_limits<int32_t>::max();
    int32_t time = 0;
    for (const auto& bar : copy.GetSystemManager().GetSystems()) {
        starts.push_back(time);
        int32_t musicEnd = 0;
        for (const auto& measure : bar->GetMeasures()) {
            // Both limits run over all staves, so every staff of the copy later uses the same bar
            // times and they stay together.
            for (const TimedVoice& voice : TimeCopied(*measure, context)) {
                first = std::min(first, time + voice.start);
                musicEnd = std::max(musicEnd, voice.end);
            }
        }
        // A bar that follows the metre counts with its full length, even if its notes do not fill
        // it. Any other lasts as long as its longest staff.
        time += bar->FollowsMetre() ? bar->GetMeasures().front()->GetMeasureLength() : musicEnd;
    }
    // Callers take an empty list as the sign that there is no time to go by, and paste by position
    // instead.
    if (first == std::numeric_limits<int32_t>::max())
        return {};
    // With two bars of four quarters whose first chord comes on the third, the starts 0 and 4
    // become -2 and 2. The first value can thus be negative, but never above 0.
    for (int32_t& start : starts)
        start -= first;
    return starts;
}

/// Returns into how many bars the notes of a copy go whose first music begins at this time of the clicked one.
int CountBarsWithNotes(const CPart& copy, const PasteContext& context, const CMeasure& clicked, int32_t time)
{
    const std::vector<int32_t> barTimes = TimeBars(copy, context);
    // Starting at the clicked time makes sure that the answer is at least the clicked bar itself.
    int32_t lastNote = time;
    for (const auto& bar : copy.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const TimedVoice& voice : TimeCopied(*measure, context)) {
                if (!voice.chunk->HoldsNotes() || barTimes.empty())
                    continue;
                // A chord that can be held over a barline counts up to its end, any other only
                // with its beginning. Twice the tolerance is taken off because the comparison
                // below takes off one: a chord that ends exactly at the barline must not ask for
                // the next bar.
                const int32_t last = CanBeHeldOver(*voice.chunk) ? voice.end - 2 * TimedVoice::Tolerance : voice.start;
                lastNote = std::max(lastNote, time + barTimes[bar->GetIndex()] + last);
            }
        }
    }
    const CSystemManager& bars = clicked.GetSystemManager();
    int count = 1;
    for (int index = clicked.GetIndex();; ++index) {
        // Behind the end of the score, the last bar stands in for those still to be added, which
        // take their layout from it. These are counted by the metre even if that bar does not
        // follow it.
        const bool isNew = index >= bars.GetSystemCount();
        const CSystem& bar = *(isNew ? bars.GetLastSystem() : bars.GetSystem(index));
        const bool followsMetre = isNew || bar.FollowsMetre();
        // At least a quarter, so that each round takes something off `lastNote` and the loop comes
        // to an end even with an empty bar.
        const int32_t length =
            std::max(followsMetre ? bar.GetMeasures().front()->GetMeasureLength() : bar.GetContentLength(),
                     DurationLength(duration::Quarter, 0));
        // One bar with a long rest stands for several, so the index moves on by one while the
        // count moves on by all of them.
        const int written = isNew ? 1 : std::max(bar.GetMultiRestCount(), 1);
        // If a note comes nine quarters into a long rest of eight bars with four quarters each, 9
        // / 4 gives two whole bars before it, so the paste needs three bars of it.
        if (lastNote < written * length - TimedVoice::Tolerance)
            return count + std::max(lastNote + TimedVoice::Tolerance, 0) / length;
        lastNote -= written * length;
        count += written;
    }
}

/// Music that comes into measures which repeat others replaces their signs. The last one goes first: so only what
/// stands behind them all is written out, and none of them gets notes that it has only repeated.
void DropRepeatSigns(CEditTransaction& transaction, const CStaff& source, const CMeasure& first, int32_t offset)
{
    const auto& copied = source.GetMeasures();
    for (auto measure = copied.rbegin(); measure != copied.rend(); ++measure) {
        // The offset may contain whole bars that the copy is shifted by. What is left over within
        // a bar does not matter here.
        const int index = first.GetIndex() + offset / MeasureWidth + (*measure)->GetIndex();
        CMeasure* target = first.GetStaff().GetMeasure(index);
        // An empty measure of the copy brings nothing, so the sign in its place stays.
        if (target != nullptr && target->RepeatsLast() && (*measure)->CountVerticalEvents() > 0)
            DeleteRepeatSign(transaction, *target);
    }
}

/// Pastes each measure into one of the target's. Replacing empties so many of those.
void PasteMeasuresInto(CEditTransaction& transaction, const CStaff& source, CMeasure& first, int32_t offset,
                       int clearedMeasures, PasteContext& context)
{
    // Holds until the function returns, so that the score is not brought up to date between the
    // measures.
    const ScoreUpdates::Pause pause(first.FindScore());
    if (context.options.replaceContent)
        ClearMeasures(transaction, first, clearedMeasures);
    DropRepeatSigns(transaction, source, first, offset);
    for (CMeasure* measure : source.GetMeasures())
        measure->PasteInto(transaction, first, offset + measure->GetIndex() * MeasureWidth, context);
    // A spanner can lead from one bar to another, so all of them wait until the measures have
    // their contents.
    source.PasteSpannersInto(transaction, first.GetStaff(), context);
}

/// Pastes the music to its time: the first bar begins at `start`, and the others so much later.
void PasteAtTime(CEditTransaction& transaction, const CStaff& source, MeasureTime start,
                 const std::vector<int32_t>& barTimes, PasteContext& context)
{
    // The whole plan is made before the score changes, because its places are read from the
    // measures as they are. `barTimes` must have a time for each bar of the copy; callers do not
    // come here with an empty list.
    MergePlan plan(context);
    std::vector<int32_t> offsets;
    for (CMeasure* measure : source.GetMeasures()) {
        plan.AddAt(*measure, {start.measure, start.time + barTimes[measure->GetIndex()]});
        // Tells where the beginning of the copied bar falls in the target. If that is position 200
        // of the second bar, the offset is MeasureWidth + 200. A bar without such a place gets the
        // largest value as a mark. The list is read by bar index further down, so the order of the
        // measures matters.
        const std::optional<MeasureTime> place = context.FindPastedTime(*measure, 0);
        offsets.push_back(place ? (place->measure->GetIndex() - start.measure->GetIndex()) * MeasureWidth +
                                      place->measure->TimeToSymbolPosition(place->time)
                                : std::numeric_limits<int32_t>::max());
    }
    plan.Settle(context.options.replaceContent);

    const ScoreUpdates::Pause pause(start.measure->FindScore());
    // Room comes first, then the old music goes, and then the new comes in. The other way round,
    // clearing would take the new notes away with the old.
    plan.MakeRoom(transaction);
    if (context.options.replaceContent && !plan.IsEmpty()) {
        // The plan gives both edges as a measure with a position. ClearStretch counts on from the
        // first measure, so the bars in between are added to the second edge.
        const auto [from, to] = plan.GetStretch();
        // The last argument is true if the copied staff has no dynamic at all. Then the old ones
        // stay, as nothing would replace them.
        ClearStretch(transaction, *from.measure,
                     {from.position, (to.measure->GetIndex() - from.measure->GetIndex()) * MeasureWidth + to.position},
                     source.FindNextChunkByTag(nullptr, tags::Dynamic) == nullptr);
    }
    for (CMeasure* measure : source.GetMeasures())
        measure->PasteInto(transaction, *start.measure, offsets[measure->GetIndex()], context);
    // Gaps can be told only once the new notes stand beside what was left of the old ones.
    plan.FillGaps(transaction);
    source.PasteSpannersInto(transaction, start.measure->GetStaff(), context);
}

void AppendRestingBar(CEditTransaction& transaction, CSystemManager& bars)
{
    // Fetched before the new bar is inserted, since that one is the last from then on.
    CSystem& last = *bars.GetLastSystem();
    CSystem& bar = *bars.InsertSystemWithUndo(transaction, bars.GetSystemCount(), false);
    last.CopyLayoutTo(transaction, bar, true, false);
    // The layout is copied from a bar that may close a repeat, and a second sign would change what
    // is played.
    DropCopiedRepeatSigns(transaction, bar);
    bar.ResizeWithUndo(transaction, last.GetNominalWidth());
    for (const auto& measure : bar.GetMeasures()) {
        if (!measure->GetStaff().IsOssia())
            measure->InsertWholeRest(transaction);
    }
    // The former last bar hands on its final barline, which would otherwise stand in the middle of
    // the score.
    bars.MoveFinalBarlineToEnd(transaction, *last.GetEndBarline());
}

/// Long rests give up as many of their bars as the music needs, and the score gets those that it lacks at its end. Then
/// the pages must be filled again.
void MakeRoomForBars(CEditTransaction& transaction, const CMeasure& first, int count, std::optional<PageRefill>* pages)
{
    CSystemManager& bars = first.GetSystemManager();
    const int end = first.GetIndex() + count;
    for (int index = first.GetIndex(); index < end; ++index) {
        CSystem* bar = bars.GetSystem(index);
        // Ordinary bars can take music as they are. No bar at all means that the end of the score
        // is reached.
        if (bar != nullptr && bar->GetMultiRestCount() < 2)
            continue;
        // The pages are touched only once a bar really has to be added or written out, and then
        // just once, before the first change. A null pointer means that the caller does not want
        // them filled again.
        if (pages != nullptr && !*pages) {
            pages->emplace(transaction, bars.GetPart());
            (*pages)->TakeTextsOut();
        }
        // If bars 5 to 7 are needed and a long rest begins at 6, `end` is 8 and it gives up two.
        // The next round then finds an ordinary bar at 7.
        if (bar != nullptr)
            WriteOutLongRest(transaction, *bar, end - index);
        else
            AppendRestingBar(transaction, bars);
    }
}

void BeginPageWith(CEditTransaction& transaction, const CSystem& bar)
{
    // The first bar begins a page anyway, and a break that is already there is not set a second
    // time.
    if (!bar.IsFirstInPart() && !bar.HasForcedBreak())
        bar.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
}

void EndPieceBefore(CEditTransaction& transaction, const CSystem& bar)
{
    CBarlineChunk& barline = *bar.GetStartBarline();
    // Such a barline must go on opening its repeat, so it gets the kind that does both. It is
    // changed even where a movement begins already, while a plain one is then left alone.
    const bool opensRepeat = barline.GetKind() == CBarlineChunk::StartRepeat;
    if (!bar.IsFirstInPart() && (opensRepeat || !BeginsMovement(bar)))
        barline.SetParamWithUndo(transaction, CBarlineChunk::KindParam,
                                 opensRepeat ? CBarlineChunk::FinalStartRepeat : CBarlineChunk::Final);
}

} // namespace

// Pastes by time from a click. The callback below runs once for each pair of staves and chooses
// the way: by time if the copy has any chord or rest, or else by position.
void ScoreClipboard::Paste(CMeasure& target, int32_t position, CEditTransaction& transaction, bool replace)
{
    if (!HasData())
        return;
    // Must be found before any change, since it depends on where the events stand now.
    const int32_t time = TimeUnderClick(target, position).Find();
    // Serves only to measure the copy. PasteStaves makes the context in which the paste really
    // happens.
    PasteContext times;
    times.startTimes = startTimes;
    // Music that begins inside a bar can reach one bar further than the copy has.
    const int barCount = GetPart()->GetSystemManager().GetSystemCount() + 1;
    PasteStaves(target, {barCount, CountBarsWithNotes(*GetPart(), times, target, time)}, transaction, replace,
                [&](auto& from, auto& to, auto& context) {
                    const std::vector<int32_t> barTimes = TimeBars(*GetPart(), context);
                    if (!barTimes.empty())
                        return PasteAtTime(transaction, from, {&to, time}, barTimes, context);
                    // Without chords and rests, the first sign goes right to the click. If it
                    // stands at 300 in the copy's second bar and the click is at 500, the paste
                    // begins one bar earlier with an offset of 200, which brings the sign to 500
                    // in the clicked bar.
                    const int32_t start = FindContentStart(*GetPart());
                    CMeasure* first = to.GetStaff().GetMeasure(to.GetIndex() - start / MeasureWidth);
                    // No such measure exists if the click is too near to the beginning of the
                    // score. The 0 further on means that no measures are emptied, even when
                    // replacing.
                    if (first != nullptr)
                        PasteMeasuresInto(transaction, from, *first,
                                          std::clamp(position, 0, MeasureWidth) - start % MeasureWidth, 0, context);
                });
}

/// Measure for measure, a long rest is as long as it sounds.
void ScoreClipboard::WriteOutLongRests()
{
    CPart& copy = *GetPart();
    const ScoreUpdates::Pause pause(copy.GetScore());
    // The rests are written out in the clipboard's own score and transaction, not in those of the
    // target. The count of measures then grows by the same number, as it also decides how many of
    // them are cleared.
    const int former = copy.GetSystemManager().GetSystemCount();
    copy.ExpandMultiRests(document->GetTransaction());
    measures.count += copy.GetSystemManager().GetSystemCount() - former;
}

void ScoreClipboard::PasteMeasures(CMeasure& target, CEditTransaction& transaction, bool replace)
{
    if (!HasData())
        return;
    // Comes before everything that reads the number of bars or the length of the first one.
    WriteOutLongRests();
    const CSystem& bar = target.GetSystem();
    const int32_t length = bar.FollowsMetre() ? target.GetMeasureLength() : bar.GetContentLength();
    // What the copy's first bar lacks to fill the target. An upbeat of one quarter for a bar of
    // four gives a wait of three, so that it leads to the next barline.
    const int32_t wait = length - GetPart()->GetSystemManager().GetFirstSystem()->GetContentLength();
    const bool leadsToNextBar = measures.beginWithUpbeat && wait > TimedVoice::Tolerance;
    PasteStaves(
        target, {measures.count, measures.count}, transaction, replace, [&](auto& from, auto& to, auto& context) {
            // The bar times count from the first chord, so the first of them can be negative.
            // Taking it off here makes the bar itself begin at `wait`, and not its first chord.
            if (const std::vector<int32_t> times = TimeBars(*GetPart(), context); leadsToNextBar && !times.empty())
                return PasteAtTime(transaction, from, {&to, wait - times.front()}, times, context);
            // Empty bars at the beginning of the selection shift the music to the right by whole
            // bars, but are cleared like the others.
            PasteMeasuresInto(transaction, from, to, measures.emptyAtStart * MeasureWidth, measures.count, context);
        });
}

/// The texts that have come with the notes stay over them.
static void SpacePastedBars(CEditTransaction& transaction, const CPart& part, int first, int end)
{
    // Notes where the signs stand beside their notes, so it must be made before the bars are
    // spaced anew.
    SignsBesideNotes signs(part);
    for (int index = first; index < end; ++index)
        SpaceEditedBar(transaction, *part.GetSystemManager().GetSystem(index));
    signs.FollowNotes(transaction, part);
}

static bool IsWithoutNotes(const CPart& part)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    return std::none_of(bars.begin(), bars.end(), [](const auto& bar) { return HasNotes(*bar); });
}

// The frame around each paste into single staves. It first notes what the new music could disturb,
// then lets `pasteStaff` fill the staves one after the other, and at last restores and adjusts.
// The noting must stay before the first `pasteStaff`, since afterwards the old state can no longer
// be read.
void ScoreClipboard::PasteStaves(
    CMeasure& clicked, BarsOfPaste reach, CEditTransaction& transaction, bool replace,
    const std::function<void(const CStaff& from, CMeasure& to, PasteContext& context)>& pasteStaff)
{
    const EditLevel level(transaction, undo::Paste);
    VersesBelowSongs verses; // They hang on bars whose music may be replaced.
    if (replace)
        verses = VersesBelowSongs(transaction, clicked.GetStaff().GetPart());
    std::optional<PageRefill> pages;
    // At least the clicked bar is made ready, even if less is asked for. This comes before the
    // ranges below are worked out, because it can add bars.
    MakeRoomForBars(transaction, clicked, std::max(reach.needed, 1), respaces ? &pages : nullptr);
    const int barCount = reach.most;
    PasteContext context;
    context.options.replaceContent = replace;
    // A count above zero means that whole measures were copied. With single notes it is zero.
    if (measures.count > 0) { // The bars keep their own headings, and have no room for others.
        context.options.barPaste = true;
        context.headings = headings;
    }
    context.startTimes = startTimes;
    context.staffOrigins = staffOrigins;
    // Asked now, since the pasted notes would change the answer.
    context.fillsEmptyScore = IsWithoutNotes(clicked.GetStaff().GetPart());
    BorrowedTables tables(transaction, *GetPart()->GetScore(), clicked.GetStaff().GetPart(), context);
    const CSystemManager& bars = clicked.GetSystemManager();
    const int first = clicked.GetIndex();
    // One bar more than the copy has, as notes may reach over the last barline, but not more than
    // the score has.
    const int end = std::min(first + std::max(measures.count, GetPart()->GetSystemManager().GetSystemCount()) + 1,
                             bars.GetSystemCount());
    // What each bar sounds like now. WriteAccidentals compares with this after the paste.
    for (int index = first; index < end; ++index)
        context.pitches.Remember(*bars.GetSystem(index));

    const auto pairs = PairStaves(*GetPart(), clicked, context);
    // Goes from the last bar to the first, so that a bar is written out while those that it
    // repeats are still as they were. Without `replace` the loop is not entered.
    for (int index = end; index-- > first && replace;) {
        for (const auto& [from, to] : pairs)
            WriteOutRepeat(transaction, *to->GetMeasure(index));
    }
    for (const auto& [from, to] : pairs) {
        for (int index = first; index < end; ++index)
            KeepClefBeforeNotes(transaction, *to->GetMeasure(index));
    }
    // Both look at the music that is about to go. They are used again only when replacing.
    const TiesOverEdges ties(bars, first, end);
    const LinesOverEdges lines(bars, first, end);
    std::vector<StaffControls> controlsBehind;
    std::vector<const CMeasure*> measuresBehind;
    std::vector<KeptSigns> signs; // such as a tempo for all, which stays
    for (const auto& [from, to] : pairs) {
        for (int index = first; index < end; ++index)
            signs.emplace_back(*to->GetMeasure(index));
        // One entry for each pair, even if no bar follows, because the entries are later found by
        // the index of the pair.
        controlsBehind.push_back(FindControlsBefore(*to, first + barCount));
        const CMeasure* behind = to->GetMeasure(first + barCount);
        if (behind != nullptr && measures.count > 0) // Single notes may bring a dynamic for all that follows.
            measuresBehind.push_back(behind);
    }
    // Of pianists whose other hand gets nothing. What is new for one of them is so for both.
    std::vector<std::pair<const CStaff*, HandsBesidePaste>> hands;
    // A partner that gets music of its own needs no help. The lambda uses `otherHand` without a
    // check, which holds only because the null test stands before it in the condition.
    for (const auto& [from, to] : pairs) {
        const CMeasure* otherHand = FindGrandStaffPartner(*to->GetMeasure(first));
        const auto isOther = [&](const auto& pair) { return &otherHand->GetStaff() == pair.second; };
        if (otherHand == nullptr || std::any_of(pairs.begin(), pairs.end(), isOther))
            continue;
        hands.emplace_back(from, HandsBesidePaste(*to, first, end));
        // The loudness behind the paste has to be kept for the other hand as well, because a
        // pianist's marks can count for both.
        const CMeasure* behind = otherHand->GetStaff().GetMeasure(first + barCount);
        if (behind != nullptr && measures.count > 0)
            measuresBehind.push_back(behind);
    }
    const TempoBehind tempo(bars, first, first + barCount);
    const LoudnessBehind loudness(measuresBehind);
    // All staves are filled before anything is adjusted. The steps below look across staves and
    // would otherwise meet old music in some of them.
    for (const auto& [from, to] : pairs)
        pasteStaff(*from, *to->GetMeasure(first), context);
    compromises = context.compromises;
    for (size_t i = 0; i < pairs.size(); ++i) {
        if (CMeasure* behind = pairs[i].second->GetMeasure(first + barCount))
            BeginWithControls(transaction, *behind, controlsBehind[i]);
    }
    for (const KeptSigns& ofMeasure : signs)
        ofMeasure.PutBack(transaction);
    if (measures.count > 0)
        tempo.Restore(transaction);
    for (const auto& [from, hand] : hands)
        hand.ShareMarks(transaction, *from, context);
    loudness.Restore(transaction);
    // The written pitch must be final before the accidentals are written below, as those depend on
    // it.
    for (const auto& [from, to] : pairs)
        KeepSoundingPitch(transaction, *from, *to, context);
    HoldOverBarlines(transaction, context);
    for (const auto& [from, to] : pairs) {
        DropDoubledChordNames(transaction, *from, context);
        for (const CMeasure* measure : from->GetMeasures())
            TurnMovedStems(transaction, *measure, context);
        for (int index = first; index < end; ++index)
            to->GetMeasure(index)->UpdateVoices(transaction);
    }
    // Accidentals come after the shift of the pitches and the ties over barlines, and ornaments
    // after the accidentals.
    context.pitches.WriteAccidentals(transaction);
    context.ornaments.Respell(transaction);
    // Comes after the accidentals, because a renewed tie may take one away again. The callbacks
    // have returned by now, and with them each Pause has ended, which Renew asks for.
    if (replace) {
        ties.Renew(transaction);
        lines.Renew(transaction, cutLines, context);
    }
    DropEndsOfHairpins(transaction, *bars.GetPart().GetScore(), cutLines, context);
    for (const auto& [from, hand] : hands)
        hand.ShareLines(transaction, *from, context);
    // The bar behind the paste is spaced only if `most` includes it, as it does for a paste of
    // single notes.
    if (respaces)
        SpacePastedBars(transaction, clicked.GetStaff().GetPart(), first, std::min(first + barCount, end));
    verses.PutBack(transaction);
    PutVersesBelow(transaction, clicked.GetStaff().GetPart(), first);
    // Waits until the verses are in, since a style counts as unused only when nothing more can
    // come to use it.
    tables.DropUnusedTextStyles();
    if (pages)
        pages->Run();
}

void ScoreClipboard::PasteBars(CPart& target, int barIndex, CEditTransaction& transaction, bool replace,
                               const std::function<bool()>& askForOptions)
{
    // Cleared before any return, so that those of an earlier paste are not reported for one that
    // was called off.
    compromises = {};
    if (!HasData())
        return;
    if (replace) {
        options.insertBars = false;
        options.replaceContent = true;
    }
    // The question is asked only if both the clipboard and the program's settings want it. An
    // answer of false calls the paste off.
    if (!showPasteDialog || !ProgramSettings().GetPageBool(app_setting::AskPasteOptions) || askForOptions())
        DoPasteBars(target, barIndex, transaction);
}

/// Whether one more song may come there into a book.
static bool IsBetweenSongs(const CPart& part, int index)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    const CSystem* next = part.GetSystemManager().GetSystem(index);
    // The place must be at an end or before a titled piece, and the part must have at least one
    // such piece: otherwise it is no book of songs.
    return (next == nullptr || next->IsFirstInPart() || BeginsTitledPiece(*next)) &&
           std::any_of(bars.begin(), bars.end(), [](const auto& bar) { return BeginsTitledPiece(*bar); });
}

/// Once the lines are there, they come below the last one of their song.
void ScoreClipboard::PutVersesBelow(CEditTransaction& transaction, CPart& target, int firstBar) const
{
    VersesBelowSongs verses;
    verses.AddCopies(transaction, versesOfSongs, GetPart()->GetScore()->textStyles, target, firstBar);
    // Verses that the target already has are dropped after the copies are added, and before they
    // are put back, so that none shows twice.
    verses.DropRepeated(target);
    verses.PutBack(transaction);
}

void ScoreClipboard::DoPasteBars(CPart& target, int barIndex, CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::Paste);
    // Taken before the first change and used as the very last step, so that it spans everything in
    // between.
    const NotesOfSigns notes(*target.GetScore());
    PasteContext context;
    context.options = options;
    context.heldNotes = heldNotes;
    context.staffOrigins = staffOrigins;
    context.copiesWholeBars = measures.areWholeBars;
    context.headings = headings;
    // Part of a book with several songs brings its titles whenever it is inserted. A single song
    // does so only between the songs of a book, and not if it goes before the barline.
    const bool bringsTitle = options.insertBars && !titlesOfPieces.empty() &&
                             (!isOnlySong || (!options.beforeBarline && IsBetweenSongs(target, barIndex)));
    if (bringsTitle)
        context.titlesOfPieces = titlesOfPieces;
    context.beginsPiece = beginsPiece;
    context.fillsEmptyScore = IsWithoutNotes(target);
    context.usualStaffSpace = usualStaffSpace;
    BorrowedTables tables(transaction, *GetPart()->GetScore(), target, context);
    tables.MergeInstruments();
    const VersesBelowSongs verses(transaction, target);
    std::optional<PageRefill> pages;
    // Inserted bars push all later ones along, so the pages are filled again. Their texts are
    // taken out first, while they can still be found at their old places.
    if (options.insertBars && respaces) {
        pages.emplace(transaction, target);
        pages->TakeTextsOut();
    }
    std::optional<LayoutRenewal> signs; // What stays of the bars makes way for other notes.
    std::optional<PageTexts> texts;
    // Without inserting, the bars stay on their pages, and only signs and texts have to make way
    // for the new notes. The pages are laid out first, so that what is noted here matches what is
    // shown.
    if (!options.insertBars) {
        target.Paginate(false);
        signs.emplace(target);
        texts.emplace(transaction, target);
    }
    // May lie behind the end of the score, as the paste can add bars. Therefore the loop checks
    // each bar, and the end is limited again further down.
    const int pastedEnd = barIndex + GetPart()->GetSystemManager().GetSystemCount();
    for (int index = barIndex; index < pastedEnd && !options.insertBars; ++index) {
        if (const CSystem* bar = target.GetSystemManager().GetSystem(index))
            for (const auto& measure : bar->GetMeasures())
                KeepClefBeforeNotes(transaction, *measure);
    }
    const TiesOverEdges ties(target.GetSystemManager(), barIndex, pastedEnd);
    const LinesOverEdges lines(target.GetSystemManager(), barIndex, pastedEnd);
    // The bar in front of which the paste goes. It is kept as a pointer because its index changes
    // with the insertion.
    CSystem* following = options.insertBars ? target.GetSystemManager().GetSystem(barIndex) : nullptr;
    // Tempo, beginning of a piece and forced break are read now, since the inserted bars change
    // what stands before this bar.
    const int32_t formerTempo = following == nullptr ? 0 : FindTempoAtStart(*following);
    const bool isBeforePiece = following != nullptr && BeginsMovement(*following);
    const bool followsOnNewPage = bringsTitle && isBeforePiece && following->HasForcedBreak();
    // Bars can join the end of the earlier piece only where another one begins behind them. They
    // then count as pasted before the barline, so the later piece keeps its beginning and its head
    // is not moved.
    context.options.staysInPiece = options.staysInPiece && !options.beforeBarline && isBeforePiece && !bringsTitle;
    context.options.beforeBarline |= context.options.staysInPiece;
    std::optional<HeadOfLaterPiece> head;
    // Here the new bars become the beginning of the later piece, so its head has to move over to
    // them.
    if (isBeforePiece && !bringsTitle && !context.options.beforeBarline)
        head.emplace(*following);
    GetPart()->PasteInto(transaction, target, barIndex, context);
    compromises = context.compromises;
    if (head) {
        CSystem& first = *target.GetSystemManager().GetSystem(barIndex);
        head->GiveTo(transaction, first);
        // The tempo moves to the new start together with the head. Then the old start returns to
        // the tempo that it had, so that the pasted bars do not change the speed of what follows.
        const int32_t quarters = GetPart()->GetScore()->GetDefaultQuarterTempo();
        MoveTempoToNewStart(transaction, first, *following, quarters);
        KeepTempoAtStart(transaction, first, quarters);
        ReturnToTempo(transaction, barIndex, *following, formerTempo);
    }
    // A copy, because the places are changed below while the clipboard must stay ready for the
    // next paste.
    TitlesOfLaterPieces places = placesOfTitles;
    std::vector<FirstPageText> namesOfFirstPiece;
    // A new first piece takes over the first page, so the title of the former one has to be
    // written out over its own music. Only one end is needed here, the one between the new piece
    // and the old.
    if (bringsTitle && barIndex == 0) {
        if (pages)
            pages->GiveHeadTo(*following->GetFirstVisibleMeasure(), places);
        if (target.showTitle) {
            places.WriteOutTitle(transaction, target, *following);
            namesOfFirstPiece = GivePageToNewFirstPiece(transaction, target, places);
        }
        // The new piece stands in front of `following`, so its end is drawn there.
        EndPieceBefore(transaction, *following);
    }
    else if (bringsTitle) {
        // In the middle of a book there can be two ends: that of the piece before the pasted one,
        // and that of the pasted one before the next.
        EndPieceBefore(transaction, *target.GetSystemManager().GetSystem(barIndex));
        if (isBeforePiece)
            EndPieceBefore(transaction, *following);
    }
    // Pasted at the start, the new piece begins a page anyway, so the break goes to the piece
    // behind it.
    if (bringsTitle && beginsPage)
        BeginPageWith(transaction, barIndex == 0 ? *following : *target.GetSystemManager().GetSystem(barIndex));
    // The break stood before this bar until the new piece came in between. It is set again, so
    // that the later piece still opens a page.
    if (followsOnNewPage)
        BeginPageWith(transaction, *following);
    if (options.replaceContent && !options.insertBars) {
        ties.Renew(transaction);
        lines.Renew(transaction, cutLines, context);
    }
    DropEndsOfHairpins(transaction, *target.GetScore(), cutLines, context);
    // The titles below need the bars on their final pages, so this runs before any of them is
    // placed.
    if (pages)
        pages->Run();
    if (pages && bringsTitle) {
        places.PlaceCopies(transaction, target);
        TitlesOfLaterPieces(target).KeepApart(transaction, target);
        KeepHeadsOffOssias(transaction, target);
        KeepFeetOnPaper(transaction, target);
        AddToFirstPage(transaction, target, namesOfFirstPiece);
    }
    const int end = std::min(pastedEnd, target.GetSystemManager().GetSystemCount());
    if (respaces && !options.insertBars)
        SpacePastedBars(transaction, target, barIndex, end);
    if (signs) {
        signs->RunNearby(transaction);
        texts->PutBack(transaction, target);
    }
    // Unused instruments can go as soon as the music is in. Text styles wait until the verses and
    // titles have been placed, since these may use them.
    tables.DropUnusedInstruments();
    verses.PutBack(transaction);
    PutVersesBelow(transaction, target, barIndex);
    // Verses take up space below the last line and can change how the pages break, so this is
    // looked at after them.
    if (pages)
        pages->AvoidLoneLine();
    tables.DropUnusedTextStyles();
    notes.Keep(transaction, *target.GetScore());
}

void ScoreClipboard::PasteIntoStaff(CStaff& target, CEditTransaction& transaction, const PasteOptions& howToPaste,
                                    int barIndex, const std::vector<int>& instrumentMap) const
{
    if (!HasData())
        return;
    const auto& staves = GetPart()->GetSystemManager().GetStaves();
    // The first staff that shows anywhere in the copy is the one to paste.
    const auto shown = std::find_if(staves.begin(), staves.end(),
                                    [](const auto& staff) { return staff->GetFirstVisibleMeasure() != nullptr; });
    // One that is hidden throughout still has the metres, repeats and endings of its bars.
    CStaff& source = shown == staves.end() ? *staves.front() : **shown;
    PasteContext context;
    context.options = howToPaste;
    // The caller has merged the instruments already. Here only the text styles are borrowed, and
    // only they are taken back at the end.
    context.instrumentMap = instrumentMap;
    BorrowedTables tables(transaction, *GetPart()->GetScore(), target.GetPart(), context);
    source.PasteInto(transaction, target, barIndex, context);
    // Without a shift between the written pitches of both staves, the notes are right as they were
    // pasted. With one, the steps have the same order as in PasteStaves: pitches, stems,
    // accidentals, ornaments.
    if (FindWrittenShift(source, target, 0, context) != 0) {
        KeepSoundingPitch(transaction, source, target, context);
        for (const CMeasure* measure : source.GetMeasures())
            TurnMovedStems(transaction, *measure, context);
        context.pitches.WriteAccidentals(transaction);
        context.ornaments.Respell(transaction);
    }
    tables.DropUnusedTextStyles();
}

} // namespace vx
