// Undoable edits that cut bars, join them, and move their measures from staff to staff.

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Edits/HeldChords.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/MeasureStructureEdits.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/RepeatedSignatures.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/SignatureOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <limits>
#include <numeric>
#include <set>

namespace vx {

namespace {

constexpr int MostStavesByMerging = 3; // A part that has more may use them, but gets no further ones.

/// Counted without ossias.
std::vector<int> VisibleStavesOf(const CSystem& bar)
{
    std::vector<int> numbers;
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->IsVisible() && !measure->GetStaff().IsOssia())
            numbers.push_back(measure->GetStaff().GetNormalIndex());
    }
    return numbers;
}

/// With the measures of their ossias; a staff that has fewer ossias than the other gets more.
void SwapStaffMeasures(CEditTransaction& transaction, CStaff& staffA, const CSystem& barA, CStaff& staffB,
                       const CSystem& barB)
{
    const auto swap = [&](const CStaff& a, const CStaff& b) {
        SwapWithUndo(transaction, *a.GetMeasure(barA.GetIndex()), *b.GetMeasure(barB.GetIndex()));
    };
    swap(staffA, staffB);
    for (const CStaff::Kind kind : {CStaff::OssiaAbove, CStaff::OssiaBelow}) {
        const auto count = [&](const CStaff& staff) {
            return kind == CStaff::OssiaAbove ? staff.CountOssiasAbove() : staff.CountOssiasBelow();
        };
        CStaff& richer = count(staffA) >= count(staffB) ? staffA : staffB;
        for (int i = 0; i < count(richer); ++i) {
            const CStaff& model = *richer.GetOrCreateOssia(transaction, kind, i, richer);
            const CStaff& ossiaA = *staffA.GetOrCreateOssia(transaction, kind, i, model);
            swap(ossiaA, *staffB.GetOrCreateOssia(transaction, kind, i, model));
        }
    }
}

/// For each staff of the part, by its index without ossias, whose music it holds when the visible ones have gone to the
/// staves in the order.
std::vector<int> FindSources(const CSystem& bar, const std::vector<int>& order,
                             const std::function<void(int from, int to)>& exchange = {})
{
    const int staffCount = bar.GetManager().GetNormalStaffCount();
    const std::vector<int> sources = VisibleStavesOf(bar);
    std::vector<int> cameFrom(staffCount);
    std::iota(cameFrom.begin(), cameFrom.end(), 0);
    for (size_t i = 0; i < order.size() && sources.size() == order.size(); ++i) {
        const auto now = static_cast<int>(std::find(cameFrom.begin(), cameFrom.end(), sources[i]) - cameFrom.begin());
        if (order[i] < 0 || order[i] >= staffCount || now == order[i])
            continue;
        if (exchange)
            exchange(now, order[i]);
        std::swap(cameFrom[now], cameFrom[order[i]]);
    }
    return cameFrom;
}

void ReorderBar(CEditTransaction& transaction, const CSystem& bar, const std::vector<int>& order)
{
    const CSystemManager& manager = bar.GetManager();
    FindSources(bar, order, [&](int from, int to) {
        SwapStaffMeasures(transaction, *manager.GetNormalStaff(from), bar, *manager.GetNormalStaff(to), bar);
    });
}

/// Notes on a neighbouring staff follow it to its new place, if that is beside their own.
void RedirectVisitors(VisitingNotes& visitors, CSystem& bar, const std::vector<int>& order)
{
    const std::vector<int> cameFrom = FindSources(bar, order);
    const auto newPlaceOf = [&](const CMeasure& measure) {
        return std::find(cameFrom.begin(), cameFrom.end(), measure.GetStaff().GetNormalIndex()) - cameFrom.begin();
    };
    visitors.Redirect(bar, [&](const CMeasure& own, const CMeasure& host) {
        if (own.GetStaff().IsOssia() || host.GetStaff().IsOssia())
            return VisitingNotes::Unchanged;
        const auto distance = newPlaceOf(host) - newPlaceOf(own);
        return distance == 1    ? VisitingNotes::ToStaffBelow
               : distance == -1 ? VisitingNotes::ToStaffAbove
                                : VisitingNotes::Home;
    });
}

/// The clefs and keys that hold for measures which go to other staves, and for the music behind them. Repeated measures
/// get notes there.
class MovedSignatures
{
public:
    /// Writes them out in the bars where other music will come before them.
    MovedSignatures(CEditTransaction& transaction, const std::vector<CSystem*>& bars)
        : transaction(transaction), score(*bars.front()->GetManager().GetPart().GetScore())
    {
        const std::set<const CSystem*> moved(bars.begin(), bars.end());
        const auto goesWith = [&](const CSystem& bar, const CSystem* previous) {
            return previous != nullptr && moved.count(previous) == moved.count(&bar) &&
                   VisibleStavesOf(*previous) == VisibleStavesOf(bar);
        };
        std::set<CSystem*> seams;
        for (CSystem* bar : bars) {
            if (!goesWith(*bar, bar->GetPrevSystem()))
                seams.insert(bar);
            if (CSystem* next = bar->GetNextSystem(); next != nullptr && !goesWith(*next, bar))
                seams.insert(next);
        }
        for (const CSystem* bar : seams) {
            WriteOutRepeats(transaction, *bar);
            for (const auto& measure : bar->GetMeasures())
                WriteOut(*measure);
            places.push_back(ScoreIdPath::To(*bar));
        }
    }

    /// Call it when all measures are where they belong, outside of any pause.
    void DropRepeated() const
    {
        for (const ScoreIdPath& place : places) {
            const auto* bar = place.Find<CSystem>(score);
            if (bar == nullptr || bar->GetPrevSystem() == nullptr)
                continue;
            for (const auto& measure : bar->GetMeasures())
                DropRepeatedSignatures(transaction, *measure);
        }
    }

private:
    void WriteOut(CMeasure& measure) const
    {
        if (measure.FindClefAtStart() == nullptr) {
            const CClefChunk* clef = measure.GetStartClef();
            const auto kind = clef == nullptr ? CClefChunk::Treble : clef->GetKind();
            const std::vector<uint8_t> tuning = clef == nullptr ? std::vector<uint8_t>() : clef->GetStringPitches();
            const CClefChunk& written = *CClefChunk::Insert(transaction, measure, 0, kind);
            if (!tuning.empty())
                transaction.Run<COpClefTabStringPitch>(written, tuning);
        }
        if (measure.GetKeySignature() == nullptr)
            CKeySignatureChunk::Insert(transaction, measure);
        else
            std::shared_ptr(measure.GetKeySignature())->CopyToMeasure(transaction, measure);
    }

    CEditTransaction& transaction;
    CScore& score;
    std::vector<ScoreIdPath> places;
};

int FirstStaffBelowVisible(const CSystem& bar)
{
    const std::vector<int> visible = VisibleStavesOf(bar);
    return visible.empty() ? 0 : visible.back() + 1;
}

void MoveVisibleStaves(CEditTransaction& transaction, const CSystem& source, const CSystem& target)
{
    CSystemManager& manager = source.GetManager();
    int free = FirstStaffBelowVisible(target);
    for (const int number : VisibleStavesOf(source)) {
        CStaff& from = *manager.GetNormalStaff(number);
        CStaff* to = manager.GetNormalStaff(free++);
        if (to == nullptr) {
            to = manager.InsertStaffWithUndo(transaction, CStaff::Normal, manager.GetStaffCount());
            to->SetBracketingWithUndo(transaction, from.GetBracketing());
            CopyInstrumentWithUndo(transaction, from, *to, from.GetInstrumentIndex());
        }
        SwapStaffMeasures(transaction, *to, target, from, source);
    }
}

/// Two parts of a bar that added up, or that lasted as long as its notes, do so each for itself. One with a note that
/// was held over the new barline is too long until the user shortens it. Whole bars are checked against the metre, as
/// before a barline between them was taken away and put in again.
void LastAsWritten(CEditTransaction& transaction, int32_t lengthBefore, CSystem& left, CSystem& right)
{
    if (left.GetContentLength() == 0 || right.GetContentLength() == 0 ||
        left.GetContentLength() + right.GetContentLength() + TupletRounding < lengthBefore)
        return;
    for (CSystem* bar : {&left, &right}) {
        const int32_t missing = bar->GetMeasures().front()->GetMeasureLength() - bar->GetContentLength();
        bar->SetParamWithUndo(transaction, CSystem::FollowMetre, std::abs(missing) <= TupletRounding);
    }
}

/// A bar that has come before an upbeat is a full one, and leaves it as short as it was.
void HandOverShortness(CEditTransaction& transaction, CSystem& left, CSystem& right)
{
    if (left.GetParam(CSystem::FollowMetre) != 0 || HasNotes(left) || !HasNotes(right))
        return;
    right.SetParamWithUndo(transaction, CSystem::FollowMetre, false);
    left.SetParamWithUndo(transaction, CSystem::FollowMetre, true);
}

/// A joined bar follows the metre when it adds up, and never so that the metre would cut notes off.
void FollowMetreIfItFits(CEditTransaction& transaction, CSystem& bar, bool bothFollowedIt)
{
    if (bar.GetContentLength() == 0)
        return;
    const int32_t missing = bar.GetMeasures().front()->GetMeasureLength() - bar.GetContentLength();
    const bool follows = missing == 0 || (missing > 0 && bothFollowedIt);
    if (follows != (bar.GetParam(CSystem::FollowMetre) != 0))
        bar.SetParamWithUndo(transaction, CSystem::FollowMetre, follows);
}

/// Returns how long a player rests who has nothing in a bar that is about to be joined: as long as the others play
/// there. Where nobody plays, the bar is as short as the one beside it, if both follow the metre.
int32_t LengthOfRestIn(const CSystem& bar, const CSystem& other, bool bothFollowMetre)
{
    if (HasNotes(bar) || !bar.FollowsMetre())
        return bar.GetContentLength();
    const int32_t full = bar.GetMeasures().front()->GetMeasureLength();
    return bothFollowMetre && HasNotes(other) ? std::min(full, other.GetContentLength()) : full;
}

/// Both parts of a bar in which a staff rests get a whole rest there.
void RestInBothParts(CEditTransaction& transaction, const std::vector<int>& restingStaves, const CSystem& left,
                     const CSystem& right)
{
    for (const int staff : restingStaves) {
        for (const CSystem* bar : {&left, &right}) {
            CMeasure& measure = *bar->GetMeasure(staff);
            if (const CRestChunk* rest = measure.GetWholeMeasureRest())
                rest->GetVerticalEvent()->SetPositionWithUndo(transaction, MeasureWidth / 2);
            else if (measure.CountVerticalEvents() == 0)
                measure.InsertWholeRest(transaction);
        }
    }
}

/// Before two bars are joined: a whole rest that lasted as long as one of them is written out beside notes of the other
/// one, and one is enough where a staff rests in both.
void WriteOutBarRests(CEditTransaction& transaction, const CSystem& first, const CSystem& second, bool bothFollowMetre)
{
    for (const auto& measure : first.GetMeasures()) {
        CMeasure& other = *second.GetMeasure(measure->GetStaffIndex());
        const bool rests = measure->GetWholeMeasureRest() != nullptr;
        const bool otherRests = other.GetWholeMeasureRest() != nullptr;
        if (rests && otherRests)
            other.GetWholeMeasureRest()->GetVerticalEvent()->DeleteWithUndo(transaction);
        else if (rests && other.CountVerticalEvents() > 0)
            measure->WriteOutWholeRest(transaction, LengthOfRestIn(first, second, bothFollowMetre));
        else if (otherRests && measure->CountVerticalEvents() > 0)
            other.WriteOutWholeRest(transaction, LengthOfRestIn(second, first, bothFollowMetre));
    }
}

/// A long rest begins where its voice has ended, wherever it stands. So a voice that begins the second bar with one has
/// to go through the first.
void LeadUpToLongRests(CEditTransaction& transaction, const CSystem& first, const CSystem& second)
{
    for (const auto& measure : second.GetMeasures()) {
        std::set<int> begun;
        for (const TimedVoice& timed : TimeVoices(*measure)) {
            const int voice = timed.chunk->GetVoice();
            const bool isLongRest = timed.chunk->tag == tags::Rest && timed.chunk->GetDurationCode() <= duration::Half;
            if (begun.insert(voice).second && isLongRest && !measure->GetStaff().IsTablature())
                LeadVoiceThrough(transaction, *first.GetMeasure(measure->GetStaffIndex()), voice);
        }
    }
}

void RecreateSpanners(CEditTransaction& transaction, const CSystemManager& manager)
{
    for (const auto& staff : manager.GetStaves())
        staff->RecreateSpanners(transaction);
}

} // namespace

// Cutting and joining

CSystem* CSystem::SplitWithUndo(CEditTransaction& transaction, int32_t x)
{
    const int32_t drawnWidth = width;
    const std::optional<int32_t> place = x <= 0 || x >= drawnWidth ? std::nullopt : FindPlaceOfNewBarline(*this, x);
    if (!place)
        return nullptr;
    x = *place;
    if (const CSystem* next = GetNextSystem()) // while this one is whole
        WriteOutRepeats(transaction, *next);
    WriteOutRepeats(transaction, *this);
    KeptPitches pitches(*this);
    const int32_t length = contentLength;
    const bool endsWithNotes =
        params[FollowMetre] == 0 || std::abs(length - measures.front()->GetMeasureLength()) <= TupletRounding;
    std::vector<int> restingStaves;
    for (const auto& measure : measures) {
        if (measure->GetWholeMeasureRest() != nullptr)
            restingStaves.push_back(measure->GetStaffIndex());
    }
    DivideAtNewBarline(transaction, *this, x);
    CSystem& right = *manager->InsertSystemWithUndo(transaction, index + 1, true);
    {
        const CSystemManager::UpdatePause pause(*manager);
        CopyLayoutTo(transaction, right, true, false);
        for (const auto& measure : measures)
            SplitAt(transaction, *measure, x, *right.GetMeasure(measure->GetStaffIndex()));
        ResizeWithUndo(transaction, x);
        right.ResizeWithUndo(transaction, drawnWidth - x);

        if (multiRestCount != 0 && x < drawnWidth / 2) {
            right.SetMultiRestWithUndo(transaction, multiRestCount);
            SetMultiRestWithUndo(transaction, 0);
        }
    }
    RestInBothParts(transaction, restingStaves, *this, right);
    pitches.LookInto(right);
    pitches.WriteAccidentals(transaction);
    HandOverShortness(transaction, *this, right);
    if (endsWithNotes)
        LastAsWritten(transaction, length, *this, right);
    return &right;
}

void CSystem::JoinWithUndo(CEditTransaction& transaction, CSystem& other, bool keepPositions)
{
    const CSystemManager::UpdatePause pause(*manager);
    bool hasNotes = false;
    for (const auto& measure : measures) {
        JoinWith(transaction, *measure, *other.GetMeasure(measure->GetStaffIndex()), keepPositions);
        hasNotes |= measure->CountVerticalEvents() > 0;
    }
    const int32_t restCount = hasNotes ? 0 : std::max(multiRestCount, other.multiRestCount);
    if (restCount != multiRestCount)
        SetMultiRestWithUndo(transaction, restCount);
}

bool CBarlineChunk::RemoveAndMergeBars(CEditTransaction& transaction, bool keepPositions)
{
    if (precedingBar == nullptr || followingBar == nullptr)
        return false;
    CSystem& first = *precedingBar;
    CSystem& second = *followingBar;
    if (!keepPositions) {
        for (const CSystem* bar : {second.GetNextSystem(), &second, &first}) {
            if (bar != nullptr)
                WriteOutRepeats(transaction, *bar);
        }
    }
    // With positions kept, one of them held nothing but signatures, which are to change what the notes mean.
    KeptPitches pitches;
    for (CSystem* bar : keepPositions ? std::vector<CSystem*>() : std::vector<CSystem*>{&first, &second})
        pitches.Remember(*bar);
    const bool bothFollowMetre =
        first.GetParam(CSystem::FollowMetre) != 0 && second.GetParam(CSystem::FollowMetre) != 0;
    if (!keepPositions) {
        for (CSystem* bar : {&first, &second}) {
            if (bothFollowMetre && HasNotes(*bar)) // Under a new metre they may be shorter than that.
                bar->SetParamWithUndo(transaction, CSystem::FollowMetre, false);
        }
        WriteOutBarRests(transaction, first, second, bothFollowMetre);
        LeadUpToLongRests(transaction, first, second);
    }
    bool isJoined = false;
    {
        const CSystemManager::UpdatePause pause(first.GetManager());
        first.JoinWithUndo(transaction, second, keepPositions);
        const int64_t width = int64_t{first.GetNominalWidth()} + second.GetNominalWidth();
        first.ResizeWithUndo(transaction,
                             static_cast<int32_t>(std::min<int64_t>(width, std::numeric_limits<int32_t>::max())));
        isJoined = second.DeleteWithStartBarline(transaction);
    }
    if (!keepPositions) {
        pitches.WriteAccidentals(transaction);
        FollowMetreIfItFits(transaction, first, bothFollowMetre);
    }
    return isJoined;
}

// Signatures

void CSystem::HandOverSignatures(CEditTransaction& transaction, CSystem& other)
{
    if (BeginsTimeSignature() && !other.BeginsTimeSignature()) {
        const std::shared_ptr<CTimeSignatureChunk> own = timeSignature;
        own->DeleteWithUndo(transaction);
        CTimeSignatureChunk::Insert(transaction, other)
            ->ChangeWithUndo(transaction, own->GetWrittenNumerator(), own->GetWrittenDenominator(),
                             own->ShowsAtSystemEnd());
    }
    for (const auto& measure : measures)
        vx::HandOverSignatures(transaction, *measure, *other.GetMeasure(measure->GetStaffIndex()));
}

void CSystem::StopAnnouncing(CEditTransaction& transaction)
{
    if (BeginsTimeSignature())
        timeSignature->ChangeWithUndo(transaction, timeSignature->GetWrittenNumerator(),
                                      timeSignature->GetWrittenDenominator(), false);
    for (const auto& measure : measures) {
        if (!measure->BeginsKeySignature())
            continue;
        CKeySignatureChunk& key = *measure->GetKeySignature();
        key.ChangeWithUndo(transaction, key.GetCount(), key.GetKind(), false);
    }
}

void CSystem::UnifyKeySignatures(CEditTransaction& transaction)
{
    const CMeasure* firstVisible = GetFirstVisibleMeasure();
    const CMeasure& model = firstVisible != nullptr ? *firstVisible : *measures.front();
    for (const auto& measure : measures) {
        const bool hasNoKeys = measure->GetStaff().IsPercussion() || measure->GetStaff().IsTablature();
        if (measure.get() == &model || hasNoKeys)
            continue;
        if (model.BeginsKeySignature())
            model.GetKeySignature()->CopyToMeasure(transaction, *measure);
        else if (measure->BeginsKeySignature())
            measure->GetKeySignature()->DeleteWithUndo(transaction);
    }
}

// Staves

void CSystem::ReorderStavesWithUndo(CEditTransaction& transaction, const std::vector<CSystem*>& bars,
                                    const std::vector<int>& order)
{
    if (bars.empty())
        return;
    const MovedSignatures signatures(transaction, bars);
    VisitingNotes visitors(transaction);
    for (CSystem* bar : bars)
        RedirectVisitors(visitors, *bar, order);
    {
        const CSystemManager::UpdatePause pause(bars.front()->GetManager());
        for (const CSystem* bar : bars)
            ReorderBar(transaction, *bar, order);
        RecreateSpanners(transaction, bars.front()->GetManager());
    }
    signatures.DropRepeated();
    visitors.Settle();
}

bool CSystem::MergeIntoWithUndo(CEditTransaction& transaction, const std::vector<CSystem*>& sources,
                                const std::vector<CSystem*>& targets)
{
    if (sources.empty() || sources.size() != targets.size())
        return false;
    CSystemManager& manager = sources.front()->GetManager();
    for (size_t i = 0; i < sources.size(); ++i) {
        const int needed = FirstStaffBelowVisible(*targets[i]) + static_cast<int>(VisibleStavesOf(*sources[i]).size());
        if (needed > std::max(manager.GetNormalStaffCount(), MostStavesByMerging))
            return false;
    }

    std::vector<CSystem*> touched = sources;
    touched.insert(touched.end(), targets.begin(), targets.end());
    const MovedSignatures signatures(transaction, touched);
    {
        const CSystemManager::UpdatePause pause(manager);
        for (size_t i = 0; i < sources.size(); ++i)
            MoveVisibleStaves(transaction, *sources[i], *targets[i]);
        RecreateSpanners(transaction, manager);
        for (CSystem* bar : sources)
            bar->DeleteWithStartBarline(transaction);
        manager.GetPart().UpdateStaffBracketing(transaction);
    }
    signatures.DropRepeated();
    return true;
}

} // namespace vx
