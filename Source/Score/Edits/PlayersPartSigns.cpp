/*
 * Decides which signs above a staff hold for all players and moves them between staves as copies,
 * as hand-overs or by removal. ConcernsAll is the test that the public functions share, and
 * FindSameSign keeps a sign from landing twice in one bar. CopySigns handles the signs of a single
 * bar and CopyTempoLines the accelerando lines that begin in it; both only read the source staff,
 * so taking signs out is a separate step that has to come after the copying. Changes run through
 * the caller's transaction. Loops that delete gather their chunks first, because deleting changes
 * the list being walked.
 */
#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/PasteAssociations.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/FoldedWords.h"
#include "Score/JumpWords.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

/// Whether it stands high above the line that opens the part or a movement.
bool IsTitle(const CTextChunk& text)
{
    // The line is what counts, not the bar of the text: a header text over the third bar of an
    // opening line is a title as well. A bar that belongs to no line gives false.
    const SystemLine* line = text.GetPart()->FindSystemLineOfBar(text.GetMeasure()->GetSystem());
    return text.StandsInHeader() && line != nullptr &&
           (line->FirstBar().IsFirstInPart() || BeginsMovement(line->FirstBar()));
}

// True only for a text in the topmost visible staff of its bar and higher than the lines of that
// staff. With no visible staff it is false, so the answer for the same text can change when staves
// are hidden or shown.
bool StandsAboveScore(const CTextChunk& text)
{
    const CMeasure& measure = *text.GetMeasure();
    const auto& staves = measure.GetSystem().GetMeasures();
    const auto top = std::find_if(staves.begin(), staves.end(), [](const auto& staff) { return staff->IsVisible(); });
    return top != staves.end() && top->get() == &measure && text.GetPitch() > ExtentOfLines(measure).top;
}

/// Elsewhere such a number tells a violinist the string.
bool NumbersMovement(const CTextChunk& text)
{
    const CSystem& bar = text.GetMeasure()->GetSystem();
    return StandsAboveScore(text) && (bar.IsFirstInPart() || BeginsMovement(bar)) &&
           IsNumberOfMovement(text.GetTextData());
}

} // namespace

// Tempo and rehearsal signs pass by their tag alone, while a text has to pass one of four tests,
// some of which depend on where it stands. Accelerando lines are spanners, not chunks of this
// kind, and go through CopyTempoLines instead.
bool ConcernsAll(const CMeasureChunk& chunk)
{
    switch (chunk.tag) {
    case tags::TempoMark:
    case tags::TempoSymbol:
    case tags::TempoRubato:
    case tags::Rehearsal:
        return true;
    case tags::Text: {
        const auto& text = static_cast<const CTextChunk&>(chunk);
        // The position is handed on as a flag, so words that are accepted above the top staff may
        // be refused in a lower one.
        return IsTitle(text) || IsTextForAll(text.GetTextData(), StandsAboveScore(text)) || NumbersMovement(text) ||
               FindWayBack(text) != CJumpChunk::None;
    }
    default:
        return false;
    }
}

namespace {

/// "a tempo" may have its own spelling, as "A tempo.", or none.
QStringList WordsOf(const CTempoSymbolChunk& tempo)
{
    const QString own = tempo.GetName().ToQString();
    const bool isUsual = own.isEmpty() && tempo.GetKind() == CTempoSymbolChunk::ATempo;
    return FoldIntoWords(isUsual ? QStringLiteral("a tempo") : own);
}

/// "rit." and "a tempo" may stand close to each other, and so may the steps of a gradual change.
bool IsSameTempo(const CMeasureChunk& a, const CMeasureChunk& b)
{
    // The casts rely on both signs having the same tag, which FindSameSign checks before it calls
    // this.
    if (const auto* mark = dynamic_cast<const CTempoMarkChunk*>(&a)) {
        const auto& other = static_cast<const CTempoMarkChunk&>(b);
        return mark->GetBeatsPerMinute() == other.GetBeatsPerMinute() && mark->GetBeatUnit() == other.GetBeatUnit() &&
               mark->GetBeatDots() == other.GetBeatDots();
    }
    const auto* word = dynamic_cast<const CTempoSymbolChunk*>(&a);
    const auto* other = dynamic_cast<const CTempoSymbolChunk*>(&b);
    // A sign that is neither a tempo mark nor a tempo symbol has nothing to compare here, so its
    // tag and its place decide alone.
    return word == nullptr || (word->GetKind() == other->GetKind() && WordsOf(*word) == WordsOf(*other) &&
                               word->GetTempoValue() == other->GetTempoValue());
}

} // namespace

// Returns the first match, or null. The chunk still belongs to the measure. Hidden signs are found
// as well, which CopySigns needs in order to show one again instead of adding a second.
CMeasureChunk* FindSameSign(const CMeasure& measure, const CMeasureChunk& sign)
{
    const auto& chunks = measure.GetChunks();
    const auto same = std::find_if(chunks.begin(), chunks.end(), [&](const auto& own) {
        if (own->tag != sign.tag)
            return false;
        // Texts are compared by their words only, wherever they stand in the bar.
        if (const auto* text = dynamic_cast<const CTextChunk*>(&sign))
            return HaveSameWords(static_cast<const CTextChunk&>(*own).GetTextData(), text->GetTextData());
        // Exactly a quarter of the bar apart already counts as different, so equal marks at 0 and
        // at MeasureWidth / 2 are two signs.
        return IsSameTempo(*own, sign) && std::abs(own->GetPosition() - sign.GetPosition()) < MeasureWidth / 4;
    });
    return same == chunks.end() ? nullptr : same->get();
}

namespace {

/// Of several numbers at one moment the players follow one. The others are mostly those of a MIDI file, which nobody
/// sees any longer.
bool IsOverruledNumber(const CMeasureChunk& sign)
{
    const auto* mark = dynamic_cast<const CTempoMarkChunk*>(&sign);
    if (mark == nullptr)
        return false;
    const auto overrules = [&](const auto& chunk) {
        const auto* other = dynamic_cast<const CTempoMarkChunk*>(chunk.get());
        // A mark cannot overrule itself, since the tempos must differ. One that is shown gives way
        // only to another that is shown, while a hidden one gives way to either.
        return other != nullptr && other->GetTempo() != mark->GetTempo() && (other->IsShown() || !mark->IsShown()) &&
               other->GetTime() == mark->GetTime() && CountsMore(*other, *mark);
    };
    const auto& measures = mark->GetMeasure()->GetSystem().GetMeasures();
    return std::any_of(measures.begin(), measures.end(), [&](const auto& measure) {
        return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(), overrules);
    });
}

bool IsUnseen(const CMeasureChunk& sign)
{
    // A tempo mark has a switch of its own besides the general hidden flag, and either of them is
    // enough to make it unseen.
    const auto* mark = dynamic_cast<const CTempoMarkChunk*>(&sign);
    return sign.IsHidden() || (mark != nullptr && !mark->IsShown());
}

void PutAboveLines(CEditTransaction& transaction, CMeasureChunk& sign)
{
    // This only raises: a sign that already stands higher keeps its pitch.
    const int32_t least = ExtentOfLines(*sign.GetMeasure()).top + GapBetweenSigns;
    if (sign.GetPitch() < least)
        sign.SetPitchWithUndo(transaction, least);
}

/// Many scores print a fermata over the top staff alone.
void CopyFermatas(CEditTransaction& transaction, const CMeasure& from, CMeasure& to)
{
    if (!from.HasFermatas() || from.GetStaff().IsOssia())
        return;
    WriteOutRepeat(transaction, to);                      // The sign would hide where to hold.
    if (!to.IsVisible() && to.CountVerticalEvents() == 0) // in a line that left the staff out
        to.InsertWholeRest(transaction);
    const auto chunksOf = [](const CMeasure& measure) {
        std::vector<CDurationChunk*> chunks;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            const std::vector<CDurationChunk*> voices = event->CollectVoices();
            if (!event->IsGrace())
                chunks.insert(chunks.end(), voices.begin(), voices.end());
        }
        return chunks;
    };
    // Collected only now, because writing out the repeat or inserting the rest above may have
    // changed what the bar contains.
    const std::vector<CDurationChunk*> own = chunksOf(to);
    for (const CDurationChunk* chunk : chunksOf(from)) {
        if (chunk->GetFermata() != 0)
            HoldWithOther(transaction, own, *chunk);
    }
}

/// The hands of a pianist have one sign for both. One that is about to go, too, hands over its own.
template <class Test>
bool AnyOtherHand(const CMeasure& measure, const CMeasure& going, Test test)
{
    const auto& measures = measure.GetSystem().GetMeasures();
    return std::any_of(measures.begin(), measures.end(), [&](const auto& other) {
        // A hand that is hidden or selected does not count, as it may not be there to show the
        // sign for both.
        return other.get() != &measure && other.get() != &going && other->IsVisible() && !other->IsMeasureSelected() &&
               other->GetStaff().IsInGrandStaffWith(measure.GetStaff()) && test(*other);
    });
}

/// Such as "In C" over an exercise. Words for a tempo are none.
bool IsHeadingOfPassage(const CMeasureChunk& chunk)
{
    const auto* text = dynamic_cast<const CTextChunk*>(&chunk);
    // The flag of IsTextForAll makes the difference: the words must concern all when they stand
    // above the staff, but not without that. Those that pass with false hold for all anywhere and
    // are no headings.
    return text != nullptr && !IsTitle(*text) && !IsTextForAll(text->GetTextData(), false) &&
           text->GetPitch() > ExtentOfLines(*text->GetMeasure()).top && IsTextForAll(text->GetTextData(), true);
}

} // namespace

// The words are not compared. An "In B" near the same place is enough to keep an "In C" from being
// copied over it, since each is the heading of its own player.
bool HasOwnHeading(const CMeasure& measure, const CMeasureChunk& heading)
{
    const auto& signs = measure.GetChunks();
    return IsHeadingOfPassage(heading) && std::any_of(signs.begin(), signs.end(), [&](const auto& own) {
               return IsHeadingOfPassage(*own) &&
                      std::abs(own->GetPosition() - heading.GetPosition()) < MeasureWidth / 4;
           });
}

namespace {

// The two measures must be different ones, as the copies go into one list while the other is being
// walked. Overruled numbers leave the target first, so that none of them is taken for the same
// sign below.
void CopySigns(CEditTransaction& transaction, const CMeasure& from, CMeasure& to)
{
    CopyFermatas(transaction, from, to);
    std::vector<CMeasureChunk*> overruled;
    for (const auto& own : to.GetChunks()) {
        if (IsOverruledNumber(*own))
            overruled.push_back(own.get());
    }
    for (CMeasureChunk* own : overruled)
        own->DeleteWithUndo(transaction);
    for (const auto& sign : from.GetChunks()) {
        if (!ConcernsAll(*sign) || IsOverruledNumber(*sign) || HasOwnHeading(to, *sign))
            continue;
        // Three cases follow: without a match the sign is copied, unless another hand shows it; a
        // match that is unseen is shown if the sign itself can be seen; any other match stays as
        // it is.
        CMeasureChunk* same = FindSameSign(to, *sign);
        const auto showsIt = [&](const CMeasure& hand) {
            const CMeasureChunk* own = FindSameSign(hand, *sign);
            return own != nullptr && !IsUnseen(*own);
        };
        if (same == nullptr && AnyOtherHand(to, from, showsIt))
            continue;
        if (same == nullptr) {
            CMeasureChunk& copy = *InsertCopyOfChunk(transaction, to, *sign, sign->GetPosition());
            if (dynamic_cast<const ITempoChange*>(&copy) != nullptr && copy.GetTime() != sign->GetTime())
                copy.MoveToTime(transaction, to, sign->GetTime()); // Over a rest all beats lie elsewhere.
            PutAboveLines(transaction, copy);
        }
        else if (IsUnseen(*same) && !IsUnseen(*sign)) { // The other staff showed it for both.
            // Both switches have to be set, because IsUnseen asks for both.
            same->SetHiddenWithUndo(transaction, false);
            if (auto* mark = dynamic_cast<CTempoMarkChunk*>(same))
                mark->SetShownWithUndo(transaction, true);
            PutAboveLines(transaction, *same);
        }
    }
}

/// The notes under it are others now.
void PutAboveNotes(CEditTransaction& transaction, CLongChunkData& line)
{
    int32_t top = ExtentOfLines(*line.GetStartMarker()->GetMeasure()).top;
    for (const CDurationChunk* chunk : line.GetCovered())
        top = std::max(top, ExtentOf(*chunk).top);
    // With the highest note at 12, a gap of 2 and the bottom of the line at 9, the lift is 12 + 2
    // - 9 = 5. Zero or less means that there is room enough, and the line is not lowered.
    const int32_t lift = top + GapBetweenSigns - StaffSign(line).GetExtent().bottom;
    if (lift > 0)
        transaction.Run<COpLongChunkBasePitchEx>(line, line.GetBasePitch() + lift);
}

/// It lasts until its last note ends, for which the other staff may have a shorter one.
void LetLastAsLong(CEditTransaction& transaction, const CLongChunkData& line, const CLongChunkData& copy)
{
    if (line.GetCovered().empty())
        return;
    const CDurationChunk& last = *line.GetCovered().back();
    // If the last note starts at 480 and lasts 480, the end is 960. Of events at 480, 720 and 960
    // in the other staff, the one at 720 is the last that starts before it, and the marker goes
    // just behind that one.
    const int32_t end = last.GetStartTime() + last.GetLength(false);
    CLongChunkEnd& marker = *copy.GetEndMarker();
    // Times are compared within one bar only, so a marker that came to stand in another bar is
    // left alone.
    if (marker.GetMeasure()->GetIndex() != last.GetMeasure()->GetIndex())
        return;
    const std::vector<CVerticalEventChunk*> events = marker.GetMeasure()->CollectVerticalEvents();
    const auto sounding = std::find_if(events.rbegin(), events.rend(),
                                       [&](const CVerticalEventChunk* event) { return event->GetTime() < end; });
    // The end may move later but is not drawn back.
    if (sounding != events.rend() && (*sounding)->GetPosition() > marker.GetPosition())
        marker.SetPositionWithUndo(transaction, (*sounding)->GetPosition() + 1);
}

/// Those that begin in the measure.
void CopyTempoLines(CEditTransaction& transaction, const CMeasure& from, CStaff& to)
{
    if (from.FindChunkByTag(StartMarkerTag(tags::Accelerando)) == nullptr)
        return;
    // Looks only for a complete line of the same kind that begins in the same bar, not at the same
    // position. Calling this again for a bar therefore adds nothing.
    const auto isIn = [&](const CLongChunkData& line) {
        return std::any_of(to.GetSpanners().begin(), to.GetSpanners().end(), [&](const auto& own) {
            return own->tag == line.tag && own->IsComplete() &&
                   own->GetStartMarker()->GetMeasure()->GetIndex() == from.GetIndex();
        });
    };
    for (const auto& line : from.GetStaff().GetSpanners()) {
        if (line->tag != tags::Accelerando || !line->IsComplete() || line->GetStartMarker()->GetMeasure() != &from ||
            isIn(*line))
            continue;
        for (int bar = from.GetIndex(); bar <= line->GetEndMarker()->GetMeasure()->GetIndex(); ++bar)
            WriteOutRepeat(transaction, *to.GetMeasure(bar)); // Its notes get slower or faster.
        // Pairs every bar of the source staff with the one of the same index, so that both ends of
        // the copy find their bars.
        CPasteAssociationsMap places;
        for (const CMeasure* measure : from.GetStaff().GetMeasures())
            places.AddMeasureAssociation(measure->GetId(), {to.GetMeasure(measure->GetIndex()), 0});
        if (CLongChunkData* copy = line->CopyToStaff(transaction, to, places)) {
            // The end is settled before the height, which is taken from the notes that the line
            // covers.
            LetLastAsLong(transaction, *line, *copy);
            PutAboveNotes(transaction, *copy);
        }
    }
}

/// The topmost staff that the bar shows besides this one, or else the topmost. Selected ones may be about to go, too.
CMeasure* FindHeirOfSigns(const CMeasure& going)
{
    CMeasure* heir = nullptr;
    int best = -1;
    for (const auto& measure : going.GetSystem().GetMeasures()) {
        // Visible counts 2 and not selected counts 1, so a visible staff that is selected (2)
        // still goes before a hidden one that is not (1). Equal ranks leave the earlier staff in
        // place, and as best starts at -1 even rank 0 is taken. Null means that the bar has no
        // other staff but ossias.
        const int rank = (measure->IsVisible() ? 2 : 0) + (measure->IsMeasureSelected() ? 0 : 1);
        if (measure->GetStaff().IsOssia() || measure.get() == &going || rank <= best)
            continue;
        heir = measure.get();
        best = rank;
    }
    return heir;
}

} // namespace

// The staff needs a bar for each index of the others. A sign that several of them carry arrives
// once, because the copy made from the first is found when the next is read.
void CopySharedSigns(CEditTransaction& transaction, const std::vector<const CStaff*>& others, CStaff& staff)
{
    for (const CStaff* other : others) {
        for (const CMeasure* measure : other->GetMeasures()) {
            CopySigns(transaction, *measure, *staff.GetMeasure(measure->GetIndex()));
            CopyTempoLines(transaction, *measure, staff);
        }
    }
}

// The signs of the given bar stay in it; only copies go to the heir. An ossia hands over nothing,
// and neither does a bar without an heir.
void HandOverSharedSigns(CEditTransaction& transaction, const CMeasure& going)
{
    CMeasure* heir = going.GetStaff().IsOssia() ? nullptr : FindHeirOfSigns(going);
    if (heir == nullptr)
        return;
    CopySigns(transaction, going, *heir);
    CopyTempoLines(transaction, going, heir->GetStaff());
}

void HandOverTempoLines(CEditTransaction& transaction, const CMeasure& going)
{
    if (CMeasure* heir = going.GetStaff().IsOssia() ? nullptr : FindHeirOfSigns(going))
        CopyTempoLines(transaction, going, heir->GetStaff());
}

/// Over an exercise for instruments in several keys each player may have a heading of his own.
static bool HaveOthersTheirOwn(const CMeasureChunk& heading)
{
    // Such a heading is kept by TakeOutSharedSigns, since the others do not need this one and its
    // player would lose it.
    const CMeasure& measure = *heading.GetMeasure();
    const auto& measures = measure.GetSystem().GetMeasures();
    return std::any_of(measures.begin(), measures.end(),
                       [&](const auto& other) { return other.get() != &measure && HasOwnHeading(*other, heading); });
}

// What other staves are to keep must have been copied before, as nothing is handed over here.
void TakeOutSharedSigns(CEditTransaction& transaction, CStaff& staff)
{
    std::vector<CMeasureChunk*> signs;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (ConcernsAll(*chunk) && !HaveOthersTheirOwn(*chunk))
                signs.push_back(chunk.get());
        }
    }
    for (CMeasureChunk* sign : signs)
        sign->DeleteWithUndo(transaction);
    // Incomplete lines go too, although CopyTempoLines passes over them.
    std::vector<CLongChunkData*> lines;
    for (const auto& spanner : staff.GetSpanners()) {
        if (spanner->tag == tags::Accelerando)
            lines.push_back(spanner.get());
    }
    for (CLongChunkData* line : lines)
        line->DeleteWithUndo(transaction);
}

// Has to be built while the old top staff is still the first visible one, and GiveToNewTop called
// once another has taken its place. Only pointers are held, so the signs must not be deleted in
// between. Without a visible staff the list stays empty.
SignsOfTopStaff::SignsOfTopStaff(const CSystem& bar) : bar(bar)
{
    const CMeasure* top = bar.GetFirstVisibleMeasure();
    if (top == nullptr)
        return;
    for (const auto& chunk : top->GetChunks()) {
        if (ConcernsAll(*chunk) && chunk->GetPitch() > ExtentOfLines(*top).top)
            signs.push_back(chunk.get());
    }
}

void SignsOfTopStaff::GiveToNewTop(CEditTransaction& transaction) const
{
    // Needs a visible staff in the bar, even when there are no signs to give.
    CMeasure& top = *bar.GetFirstVisibleMeasure();
    for (CMeasureChunk* sign : signs) {
        // Read before the sign changes its measure, because the same position may mean another
        // time there.
        const int32_t time = sign->GetTime();
        sign->ChangeMeasure(transaction, top);
        if (dynamic_cast<const ITempoChange*>(sign) != nullptr && sign->GetTime() != time)
            sign->MoveToTime(transaction, top, time); // Over a rest all beats lie elsewhere.
    }
}

// Covers the bars from firstBar up to but not including firstBar + barCount: 4 and 3 give the bars
// 4, 5 and 6, which both staves must have. The staves must differ, or each shared sign would be
// found as its own repetition and deleted.
void TakeOutRepeatedSigns(CEditTransaction& transaction, const CStaff& staff, const CStaff& top, int firstBar,
                          int barCount)
{
    std::vector<CMeasureChunk*> repeated;
    for (int bar = firstBar; bar < firstBar + barCount; ++bar) {
        for (const auto& chunk : staff.GetMeasure(bar)->GetChunks()) {
            if (ConcernsAll(*chunk) && FindSameSign(*top.GetMeasure(bar), *chunk) != nullptr)
                repeated.push_back(chunk.get());
        }
    }
    for (CMeasureChunk* sign : repeated)
        sign->DeleteWithUndo(transaction);
}

} // namespace vx
