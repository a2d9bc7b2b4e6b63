#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/PasteAssociations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/BarNumbers.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/VoicesOfPlayer.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/SpannerOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>

namespace vx {

namespace {

/// Whether it stands high above the line that opens the part or a movement.
bool IsTitle(const CTextChunk& text)
{
    const SystemLine* line = text.GetPart()->FindSystemLineOfBar(text.GetMeasure()->GetSystem());
    return text.StandsInHeader() && line != nullptr &&
           (line->FirstBar().IsFirstInPart() || BeginsMovement(line->FirstBar()));
}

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
        return IsTitle(text) || IsTextForAll(text.GetTextData(), StandsAboveScore(text)) || NumbersMovement(text);
    }
    default:
        return false;
    }
}

namespace {

/// "rit." and "a tempo" may stand close to each other, and so may the steps of a gradual change.
bool IsSameTempo(const CMeasureChunk& a, const CMeasureChunk& b)
{
    if (const auto* mark = dynamic_cast<const CTempoMarkChunk*>(&a)) {
        const auto& other = static_cast<const CTempoMarkChunk&>(b);
        return mark->GetBeatsPerMinute() == other.GetBeatsPerMinute() && mark->GetBeatUnit() == other.GetBeatUnit() &&
               mark->GetBeatDots() == other.GetBeatDots();
    }
    const auto* word = dynamic_cast<const CTempoSymbolChunk*>(&a);
    const auto* other = dynamic_cast<const CTempoSymbolChunk*>(&b);
    return word == nullptr || (word->GetKind() == other->GetKind() && word->GetName() == other->GetName() &&
                               word->GetTempoValue() == other->GetTempoValue());
}

} // namespace

CMeasureChunk* FindSameSign(const CMeasure& measure, const CMeasureChunk& sign)
{
    const auto& chunks = measure.GetChunks();
    const auto same = std::find_if(chunks.begin(), chunks.end(), [&](const auto& own) {
        if (own->tag != sign.tag)
            return false;
        if (const auto* text = dynamic_cast<const CTextChunk*>(&sign))
            return HaveSameWords(static_cast<const CTextChunk&>(*own).GetTextData(), text->GetTextData());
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
    const auto* mark = dynamic_cast<const CTempoMarkChunk*>(&sign);
    return sign.IsHidden() || (mark != nullptr && !mark->IsShown());
}

void PutAboveLines(CEditTransaction& transaction, CMeasureChunk& sign)
{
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
        return other.get() != &measure && other.get() != &going && other->IsVisible() && !other->IsMeasureSelected() &&
               other->GetStaff().IsInGrandStaffWith(measure.GetStaff()) && test(*other);
    });
}

/// Such as "In C" over an exercise. Words for a tempo are none.
bool IsHeadingOfPassage(const CMeasureChunk& chunk)
{
    const auto* text = dynamic_cast<const CTextChunk*>(&chunk);
    return text != nullptr && !IsTitle(*text) && !IsTextForAll(text->GetTextData(), false) &&
           text->GetPitch() > ExtentOfLines(*text->GetMeasure()).top && IsTextForAll(text->GetTextData(), true);
}

} // namespace

bool HasOwnHeading(const CMeasure& measure, const CMeasureChunk& heading)
{
    const auto& signs = measure.GetChunks();
    return IsHeadingOfPassage(heading) && std::any_of(signs.begin(), signs.end(), [&](const auto& own) {
               return IsHeadingOfPassage(*own) &&
                      std::abs(own->GetPosition() - heading.GetPosition()) < MeasureWidth / 4;
           });
}

namespace {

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
    const int32_t lift = top + GapBetweenSigns - StaffSign(line).GetExtent().bottom;
    if (lift > 0)
        transaction.Run<COpLongChunkBasePitchEx>(line, line.GetBasePitch() + lift);
}

/// Those that begin in the measure.
void CopyTempoLines(CEditTransaction& transaction, const CMeasure& from, CStaff& to)
{
    if (from.FindChunkByTag(StartMarkerTag(tags::Accelerando)) == nullptr)
        return;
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
        CPasteAssociationsMap places;
        for (const CMeasure* measure : from.GetStaff().GetMeasures())
            places.AddMeasureAssociation(measure->GetId(), {to.GetMeasure(measure->GetIndex()), 0});
        if (CLongChunkData* copy = line->CopyToStaff(transaction, to, places))
            PutAboveNotes(transaction, *copy);
    }
}

/// The topmost staff that the bar shows besides this one, or else the topmost. Selected ones may be about to go, too.
CMeasure* FindHeirOfSigns(const CMeasure& going)
{
    CMeasure* heir = nullptr;
    int best = -1;
    for (const auto& measure : going.GetSystem().GetMeasures()) {
        const int rank = (measure->IsVisible() ? 2 : 0) + (measure->IsMeasureSelected() ? 0 : 1);
        if (measure->GetStaff().IsOssia() || measure.get() == &going || rank <= best)
            continue;
        heir = measure.get();
        best = rank;
    }
    return heir;
}

/// Tempos, rehearsal marks and texts above one staff of a line.
class SignsAboveStaff
{
public:
    /// When the lines have moved together, or the outer staves are others now, their notes may reach another line.
    /// Words at the end of a line may begin over earlier notes, but only while a part is made: with each later edit
    /// they would go farther.
    SignsAboveStaff(StaffLine& staffLine, bool linesMove, bool keepsNotes = false)
        : staffLine(staffLine), linesMove(linesMove), keepsNotes(keepsNotes),
          lines(ExtentOfLines(staffLine.FirstMeasure())), reach({0, staffLine.GetWidth(), lines.bottom, lines.top})
    {
        others.push_back(reach);
        std::vector<std::pair<Box, CMeasureChunk*>> signs;
        int32_t x = 0;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (IsSign(*chunk))
                    signs.emplace_back(BoxOf(*StaffSign::Find(*chunk), x), chunk.get());
                else if (auto* text = dynamic_cast<CTextChunk*>(chunk.get());
                         text != nullptr && !text->IsHidden() && (text->StandsInHeader() || IsNameOverStart(*text))) {
                    const bool isHeading = IsHeadingOfPiece(*text);
                    (isHeading ? headings : underHeadings).push_back(text);
                    if (!isHeading && !staffLine.GetSystemLine().IsFirstOfPart()) // such as "Trio" over a tempo
                        signs.emplace_back(BoxOf(StaffSign(*text), x), text);
                }
                else if (text != nullptr && !text->IsHidden() && FindFingeredEvent(*text) != nullptr)
                    AddOther(BoxOf(StaffSign(*text), x));
            }
            AddOthers(*measure, x);
            x += measure->GetSystemWidth();
        }
        AddNumbersOfRests();
        AddNumbersOfBars();
        std::stable_sort(signs.begin(), signs.end(),
                         [](const auto& a, const auto& b) { return a.first.left < b.first.left; });
        for (const auto& [box, chunk] : signs) {
            CMeasureChunk* sign = chunk;
            const bool runsOut = sign->tag == tags::Text && box.right > staffLine.GetWidth();
            auto row = std::find_if(rows.begin(), rows.end(), [&](const Row& each) { return HasWordIn(each, *sign); });
            if (row == rows.end() && !rows.empty() && !runsOut && IsNextInRow(rows.back(), box))
                row = std::prev(rows.end());
            if (row == rows.end())
                row = rows.insert(row, {box, {}});
            row->box.Include(box);
            row->signs.push_back(sign);
        }
    }

    /// Lifts those that touch notes or other signs, and gives the staff the room that all needs.
    void KeepClear(CEditTransaction& transaction)
    {
        KeepJumpsClear(transaction);
        // From the staff outwards, so that a tempo stays under the letter and the title that stood over it.
        const auto placeOf = [](const Row& row) {
            const CMeasureChunk& sign = *row.signs.front();
            const auto* text = dynamic_cast<const CTextChunk*>(&sign);
            const bool isTitle =
                text != nullptr && MayBeTitle(*text) && BeginsTitledPiece(sign.GetMeasure()->GetSystem());
            const bool isName = text != nullptr && NamesMovement(text->GetTextData());
            return std::tuple(isTitle, &SignOf(isName ? tags::Rehearsal : sign.tag), row.box.low);
        };
        std::stable_sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return placeOf(a) < placeOf(b); });
        for (Row& row : rows) {
            KeepInLine(transaction, row);
            const int32_t lift = FindLift(row.box);
            for (CMeasureChunk* sign : row.signs) {
                if (lift > 0)
                    sign->SetPitchWithUndo(transaction, sign->GetPitch() + lift);
            }
            row.box.low += lift;
            row.box.high += lift;
            // Within a line those that stay have found room, perhaps between what stands under the staff above.
            if (lift > 0 || !keepsNotes || staffLine.GetSystemLine().GetStaffLines().front().get() == &staffLine)
                reach.high = std::max(reach.high, row.box.high);
            others.push_back(row.box);
        }
        if (const int32_t foot = FindFinalFootOfEndings(staffLine);
            foot != 0 && staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine)
            reach.high = std::max(reach.high, foot + HeightOfEnding);
        if (!staffLine.GetSystemLine().GetStaffLines().front()->IsOssia()) // They stand above that; see
                                                                           // MakeRoomForHeads.
            StackHeadings(transaction);
        if (reach.high > lines.top)
            Widen(transaction, CMeasure::SpaceAbove, reach.high - lines.top);
        if (reach.low < lines.bottom)
            Widen(transaction, CMeasure::SpaceBelow, lines.bottom - reach.low);
    }

private:
    struct Box
    {
        void Include(const Box& other)
        {
            left = std::min(left, other.left);
            right = std::max(right, other.right);
            low = std::min(low, other.low);
            high = std::max(high, other.high);
        }

        int32_t left, right; ///< In layout units.
        int32_t low, high;   ///< Heights.
    };

    /// The x is that of its bar.
    static Box BoxOf(const StaffSign& sign, int32_t x)
    {
        const auto& [measure, from, to] = sign.GetStretches().front();
        return {x + measure->XOfPosition(from), x + measure->XOfPosition(to), sign.GetExtent().bottom,
                sign.GetExtent().top};
    }

    void AddOthers(const CMeasure& measure, int32_t x)
    {
        static const std::vector<RecordTag> kinds = [] {
            std::vector<RecordTag> all = KindsInside(tags::Rehearsal);
            all.erase(std::remove_if(all.begin(), all.end(), &MayBeSign), all.end());
            return all;
        }();
        ForEachAtStaff(measure, kinds, [&](const AtStaff& other) {
            AddOther({x + measure.XOfPosition(other.from), x + measure.XOfPosition(other.to), other.extent.bottom,
                      other.extent.top});
        });
        const int32_t space = staffLine.GetStaffSpace();
        const bool closesLine = &measure == &staffLine.LastMeasure();
        for (const auto& jump : measure.GetSystem().GetEndBarline()->GetJumps()) {
            const int32_t middle =
                x + measure.GetSystemWidth() + jump->GetXOffset() + jump->FindUsualOffset(space, false, closesLine);
            const CJumpChunk::Reach width = jump->GetReach();
            if (!jump->IsHidden() && !(closesLine && jump->IsSign()))
                jumps.emplace_back(jump.get(), Box{middle - width.left * space, middle + width.right * space,
                                                   jump->GetPitch() - SignOf(tags::Jump).below,
                                                   jump->GetPitch() + SignOf(tags::Jump).above});
        }
    }

    /// They stand over the topmost staff, whose notes may be others now. A sign stays beside the words of its barline.
    void KeepJumpsClear(CEditTransaction& transaction)
    {
        const bool isTopmost = staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine;
        for (auto first = jumps.begin(), end = first; first != jumps.end(); first = end) {
            const CJumpChunk& model = *first->first;
            end = std::find_if(first, jumps.end(), [&](const auto& other) {
                return other.first->GetBarline() != model.GetBarline() || other.first->GetPitch() != model.GetPitch();
            });
            int32_t lift = 0;
            for (auto each = first; each != end && isTopmost; ++each)
                lift = std::max(lift, FindLift(each->second));
            for (auto each = first; each != end; ++each) {
                auto& [jump, box] = *each;
                if (lift > 0)
                    transaction.Run<COpJumpSymbolPos>(*jump, std::pair(jump->GetPitch() + lift, jump->GetXOffset()));
                box.low += lift;
                box.high += lift;
                AddOther(box);
            }
        }
    }

    /// Within a line the staves stand closer, one's high notes over another's low ones.
    void AddOther(const Box& box)
    {
        others.push_back(box);
        const auto& staffLines = staffLine.GetSystemLine().GetStaffLines();
        const bool isOnly = staffLines.size() == 1;
        if (isOnly || (linesMove && staffLines.front().get() == &staffLine))
            reach.high = std::max(reach.high, box.high);
        if (isOnly || (linesMove && staffLines.back().get() == &staffLine))
            reach.low = std::min(reach.low, box.low);
    }

    /// What stands side by side, such as "A" and "Allegro", goes up together.
    struct Row
    {
        Box box;
        std::vector<CMeasureChunk*> signs;
    };

    /// The room of a tempo word is an estimate, so the mark beside it may seem to touch it.
    static bool HasWordIn(const Row& row, const CMeasureChunk& sign)
    {
        const CMeasureChunk* word =
            sign.tag == tags::TempoMark ? FindWordBeside(static_cast<const CTempoMarkChunk&>(sign)) : nullptr;
        return word != nullptr && std::find(row.signs.begin(), row.signs.end(), word) != row.signs.end();
    }

    /// What would run into the margin begins earlier, but only as long as it counts from the same note. Words that
    /// stand alone do so without an edit: see FindExcess.
    void KeepInLine(CEditTransaction& transaction, Row& row) const
    {
        const int32_t excess = row.box.right - staffLine.GetWidth();
        const auto findEvent = [](const CMeasure& measure, int32_t position) {
            const CVerticalEventChunk* above = measure.FindEventOfSign(position);
            return above != nullptr ? above : measure.FindNearestVerticalEvent(position, 1);
        };
        const auto findPosition = [&](const CMeasureChunk& sign) {
            return sign.GetPosition() - StaffObstacles::AsPositions(*sign.GetMeasure(), excess);
        };
        const bool isText = row.signs.size() == 1 && row.signs.front()->tag == tags::Text;
        if (excess <= 0 || isText || std::any_of(row.signs.begin(), row.signs.end(), [&](const CMeasureChunk* sign) {
                const CMeasure& measure = *sign->GetMeasure();
                const bool leavesBar = keepsNotes && measure.XOfPosition(sign->GetPosition()) < excess;
                return leavesBar || findEvent(measure, findPosition(*sign)) != findEvent(measure, sign->GetPosition());
            }))
            return;
        for (CMeasureChunk* sign : row.signs) {
            CMeasure* measure = sign->GetMeasure();
            int32_t x = measure->XOfPosition(sign->GetPosition()) - excess;
            while (x < 0 && measure != &staffLine.FirstMeasure()) {
                measure = measure->GetPrevSystemMeasure();
                x += measure->GetSystemWidth();
            }
            if (measure == sign->GetMeasure())
                sign->SetPositionWithUndo(transaction, findPosition(*sign));
            else
                sign->MoveToMeasure(transaction, *measure, measure->PositionOfX(x));
        }
        row.box.left -= excess;
        row.box.right -= excess;
    }

    void Widen(CEditTransaction& transaction, CMeasure::Param side, int32_t reach) const
    {
        const int32_t needed = (reach + GapBetweenSigns) * staffLine.GetStaffSpace() / Steps(2);
        CMeasure& first = staffLine.FirstMeasure(); // The others are ready to begin the next line.
        if (first.GetParam(side) < needed)
            first.SetParamWithUndo(transaction, side, needed);
    }

    void AddNumbersOfRests()
    {
        const int32_t halfWidth = 2 * staffLine.GetStaffSpace();
        int32_t x = 0;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            const int32_t middle = x + measure->XOfPosition(MeasureWidth / 2);
            if (measure->GetSystem().GetMultiRestCount() > 0)
                others.push_back(
                    {middle - halfWidth, middle + halfWidth, NumberOfLongRest.bottom, NumberOfLongRest.top});
            x += measure->GetSystemWidth();
        }
    }

    void AddNumbersOfBars()
    {
        const int32_t halfWidth = staffLine.GetStaffSpace();
        int32_t x = 0;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            if (staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine &&
                ShowsBarNumber(*measure->GetSystem().GetStartBarline(), x == 0, false))
                others.push_back(
                    {x - halfWidth, x + halfWidth, lines.top + NumberOfBar.bottom, lines.top + NumberOfBar.top});
            x += measure->GetSystemWidth();
        }
    }

    /// Such as the author of the words: the line of a piece in a book begins farther to the left than that of its
    /// score.
    std::vector<CTextChunk*> CollectTextsBeforeLine() const
    {
        std::vector<CTextChunk*> texts;
        for (const auto& chunk : staffLine.FirstMeasure().GetChunks()) {
            if (chunk->tag == tags::Text && chunk->GetLinearX() < 0)
                texts.push_back(static_cast<CTextChunk*>(chunk.get()));
        }
        return texts;
    }

    /// The title of a piece in a book stands at the left edge, above its composer and all else in its line.
    void StackHeadings(CEditTransaction& transaction)
    {
        constexpr int32_t Gap = Steps(3), GapToLineAbove = Steps(8);
        std::stable_sort(headings.begin(), headings.end(), [](const CTextChunk* a, const CTextChunk* b) {
            return a->GetTextData().styleIndex > b->GetTextData().styleIndex; // The composer comes first.
        });
        int32_t top = reach.high;
        for (const Box& other : others)
            top = std::max(top, other.high);
        for (const CTextChunk* text : headings.empty() ? headings : underHeadings)
            top = std::max(top, text->GetPitch() + ReachOfText(*text).top);
        for (CTextChunk* text : headings.empty() ? headings : CollectTextsBeforeLine())
            text->SetPositionWithUndo(transaction, text->GetMeasure()->PositionOfX(0));
        for (CTextChunk* heading : headings) {
            const Extent letters = ReachOfText(*heading);
            const int32_t height = std::max(top + Gap - letters.bottom, HeightAt(24)); // as IsHeadingOfPiece asks
            heading->SetPitchWithUndo(transaction, height);
            heading->SetPositionWithUndo(transaction, heading->GetMeasure()->PositionOfX(0));
            top = height + letters.top;
            reach.high = top + GapToLineAbove;
        }
    }

    /// As that of an author may stand nearer to the staff than titles do.
    bool IsNameOverStart(const CTextChunk& text) const
    {
        return text.GetMeasure() == &staffLine.FirstMeasure() && text.GetPitch() > lines.top &&
               NamesPeopleOrWork(text.GetTextData());
    }

    static bool MayBeSign(RecordTag tag)
    {
        return tag == tags::Text || tag == tags::Rehearsal || tag == tags::TempoMark || tag == tags::TempoSymbol ||
               tag == tags::TempoRubato;
    }

    bool IsSign(CMeasureChunk& chunk) const
    {
        if (!MayBeSign(chunk.tag) || (chunk.tag == tags::Text && IsHeadingOfPiece(static_cast<CTextChunk&>(chunk))))
            return false;
        const std::optional<StaffSign> sign = StaffSign::Find(chunk);
        return sign && sign->GetExtent().top > lines.top;
    }

    bool IsNextInRow(const Row& row, const Box& sign) const
    {
        constexpr int WidestGap = 4;                                // staff spaces
        constexpr double Unnoticed = 0.25, UnnoticedAtFrame = 0.75; // A frame is drawn a little inside its box.
        const bool isFramed = row.signs.back()->tag == tags::Rehearsal;
        const double overlap = (isFramed ? UnnoticedAtFrame : Unnoticed) * staffLine.GetStaffSpace();
        return sign.left > row.box.right - overlap &&
               sign.left < row.box.right + WidestGap * staffLine.GetStaffSpace() && sign.low < row.box.high &&
               sign.high > row.box.low;
    }

    /// Signs that keep their notes may stand as near to each other as the user has put them, and only what has run into
    /// something moves. Boxes are estimates.
    int32_t FindLift(const Box& row) const
    {
        constexpr int32_t Gap = GapBetweenSigns;
        const int32_t least = keepsNotes ? -Steps(1) : Gap;
        int32_t lift = 0;
        bool moves = true;
        while (moves) { // What it has cleared may have been under something else.
            moves = false;
            for (const Box& other : others) {
                if (other.left >= row.right || row.left >= other.right || other.low >= row.high + least + lift ||
                    row.low + lift >= other.high + least)
                    continue;
                lift = other.high + Gap - row.low;
                moves = true;
            }
        }
        return lift;
    }

    StaffLine& staffLine;
    const bool linesMove;
    const bool keepsNotes;
    const Extent lines;
    Box reach; ///< Of the staff with all that needs room above or below it.
    std::vector<Box> others;
    std::vector<std::pair<CJumpChunk*, Box>> jumps; ///< each at the end of its bar
    std::vector<Row> rows;
    std::vector<CTextChunk*> headings;
    std::vector<CTextChunk*> underHeadings; ///< The other texts that stand as high.
};

void DropRoomForAbbreviations(CEditTransaction& transaction, const CPart& part)
{
    for (SystemLine* line : part.CollectLines()) {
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

bool FillsLessThan(int percent, const ScorePage& page)
{
    return page.GetHeaderHeight() + page.GetUsedHeight() < page.GetContentHeight() / 100 * percent;
}

/// Where a movement ends on the upper half of a page, the next one goes on there. Pages may come or go with each.
void LetMovementsFollow(CEditTransaction& transaction, CPart& part)
{
    for (size_t index = 0; index + 1 < part.GetPages().size(); ++index) {
        const CSystem& next = part.GetPages()[index + 1]->GetLines().front()->FirstBar();
        if (!next.HasForcedBreak() || !FillsLessThan(50, *part.GetPages()[index]))
            continue;
        next.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                 CBarlineChunk::DefaultBreak);
        part.Relayout();
    }
}

} // namespace

void CopySharedSigns(CEditTransaction& transaction, const std::vector<const CStaff*>& others, CStaff& staff)
{
    for (const CStaff* other : others) {
        for (const CMeasure* measure : other->GetMeasures()) {
            CopySigns(transaction, *measure, *staff.GetMeasure(measure->GetIndex()));
            CopyTempoLines(transaction, *measure, staff);
        }
    }
}

void HandOverSharedSigns(CEditTransaction& transaction, const CMeasure& going)
{
    CMeasure* heir = going.GetStaff().IsOssia() ? nullptr : FindHeirOfSigns(going);
    if (heir == nullptr)
        return;
    CopySigns(transaction, going, *heir);
    CopyTempoLines(transaction, going, heir->GetStaff());
}

void TakeOutSharedSigns(CEditTransaction& transaction, CStaff& staff)
{
    std::vector<CMeasureChunk*> signs;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            if (ConcernsAll(*chunk))
                signs.push_back(chunk.get());
        }
    }
    for (CMeasureChunk* sign : signs)
        sign->DeleteWithUndo(transaction);
    std::vector<CLongChunkData*> lines;
    for (const auto& spanner : staff.GetSpanners()) {
        if (spanner->tag == tags::Accelerando)
            lines.push_back(spanner.get());
    }
    for (CLongChunkData* line : lines)
        line->DeleteWithUndo(transaction);
}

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

void KeepSignsClear(CEditTransaction& transaction, const SystemLine& line, bool stoodAmongOthers)
{
    for (const auto& staffLine : line.GetStaffLines()) {
        for (const CMeasure* measure : staffLine->GetMeasures())
            KeepOffBarBefore(transaction, *measure);
        SignsAboveStaff(*staffLine, stoodAmongOthers).KeepClear(transaction);
    }
}

void KeepSignsClear(CEditTransaction& transaction, CPart& part)
{
    if (part.pageSetup.FollowsScan())
        return;
    part.Paginate(false);
    const LinesOnPages lines(part);
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines())
            SignsAboveStaff(*staffLine, false, true).KeepClear(transaction);
    }
    lines.Keep(transaction);
    part.Relayout();
}

void KeepRepeatDotsFree(CEditTransaction& transaction, SystemLine& line)
{
    const std::vector<CSystem*> bars = line.GetBars();
    if (bars.size() < 2 ||
        std::none_of(bars.begin(), bars.end(), [](const CSystem* bar) { return CoversRepeatDots(*bar); }))
        return;
    line.FixWidthsWithUndo(transaction);
    for (CSystem* crowded : bars) {
        if (!CoversRepeatDots(*crowded))
            continue;
        double others = 0;
        for (const CSystem* bar : bars)
            others += bar == crowded ? 0 : bar->GetNominalWidth();
        const int32_t before = crowded->GetNominalWidth();
        Respace(transaction, *crowded, true);
        const double factor = 1 - (crowded->GetNominalWidth() - before) / others;
        for (CSystem* bar : bars) {
            if (bar != crowded)
                bar->ResizeWithUndo(transaction, static_cast<int32_t>(bar->GetNominalWidth() * factor));
        }
    }
}

void CloseUpLines(CEditTransaction& transaction, CPart& part)
{
    constexpr double HalfFull = 0.5, FewerLines = 0.75;
    const auto& pages = part.GetPages();
    if (std::any_of(pages.begin(), pages.end(),
                    [](const auto& page) { return EndsWithinMovement(*page) && FillsLessThan(70, *page); })) {
        DropPageBreaks(transaction, part);
        part.Relayout();
    }
    DropLinesOfFile(transaction, part);
    const LinesOnPaper lines = JudgeLines(transaction, part);
    if (lines.fullness <= HalfFull || lines.share <= FewerLines) {
        RefillAllLines(transaction, part);
        part.Relayout();
        for (const auto& bar : part.GetSystemManager().GetSystems())
            SpaceNaturally(transaction, *bar, true);
        part.Relayout();
    }
    LetMovementsFollow(transaction, part);
}

/// The line before one that stays alone on the last page goes there, too, and the others share its room.
static void GiveLastLineCompany(CEditTransaction& transaction, CPart& part)
{
    constexpr size_t FewestLines = 4; // of the page that it leaves
    constexpr double Filled = 0.75;   // of its height
    const auto& pages = part.GetPages();
    if (pages.size() < 2 || pages.back()->GetLines().size() != 1)
        return;
    const ScorePage& page = *pages[pages.size() - 2];
    const auto& lines = page.GetLines();
    if (lines.size() < FewestLines || pages.back()->GetLines().front()->FirstBar().HasForcedBreak() ||
        lines.back()->FirstBar().HasForcedBreak())
        return;
    const int32_t room = page.GetContentHeight() - page.GetHeaderHeight() - page.GetUsedHeight() +
                         static_cast<int32_t>(Filled * lines.back()->GetHeight());
    std::vector<std::pair<CSystem*, int32_t>> gaps;
    for (size_t i = 1; i + 1 < lines.size(); ++i)
        gaps.emplace_back(&lines[i]->FirstBar(), lines[i]->GetSpaceBeforeLine());
    const auto widen = [&](int32_t by) {
        for (const auto& [bar, gap] : gaps)
            bar->SetParamWithUndo(transaction, CSystem::TopOffset, gap + by);
        part.Relayout();
    };
    const size_t pageCount = pages.size();
    widen(std::max(room, 0) / static_cast<int32_t>(gaps.size()));
    if (part.GetPages().size() != pageCount || part.GetPages().back()->GetLines().size() != 2)
        widen(0);
}

/// Moves the lines from one bar to another together, if these then take a page less. Returns whether they do.
static bool SavePage(CEditTransaction& transaction, CPart& part, int firstBar, int lastBar)
{
    constexpr size_t FewLines = 2, LeastPart = 2; // of a page that holds many lines, or few
    constexpr int LeastShare = 52, Step = 6;      // per cent of the spaces
    const int pageCount = part.GetPageCount();
    const CSystemManager& bars = part.GetSystemManager();
    const ScorePage& firstPage = part.FindSystemLineOfBar(*bars.GetSystem(firstBar))->GetPage();
    const ScorePage& lastPage = part.FindSystemLineOfBar(*bars.GetSystem(lastBar))->GetPage();
    if (&firstPage == &lastPage || lastPage.GetLines().size() > FewLines ||
        lastPage.GetLines().size() * LeastPart > firstPage.GetLines().size())
        return true;
    const auto isBetween = [=](const CSystem& bar) { return bar.GetIndex() >= firstBar && bar.GetIndex() <= lastBar; };
    const LayoutValues usual(part);
    struct Space // over or under a line
    {
        CMeasure* measure;
        CMeasure::Param side;
        int32_t usual;
    };
    std::vector<Space> spaces;
    const auto add = [&](const CStaff& staff, CMeasure::Param side) {
        for (CMeasure* measure : staff.GetMeasures()) {
            const bool holdsTitle = side == CMeasure::SpaceAbove && measure->GetSystem().IsFirstInPart();
            if (!holdsTitle && isBetween(measure->GetSystem()))
                spaces.push_back({measure, side, measure->GetParam(side)});
        }
    };
    add(*part.GetSystemManager().GetStaves().front(), CMeasure::SpaceAbove);
    add(*part.GetSystemManager().GetStaves().back(), CMeasure::SpaceBelow);
    struct Gap // between the lines, from which signs take room
    {
        CSystem* bar;
        int32_t usual;
        int32_t shared; ///< What most lines of its page have got of the room that was left there.
    };
    std::vector<Gap> gaps;
    for (const auto& page : part.GetPages()) {
        const auto& lines = page->GetLines();
        std::vector<int32_t> ofPage;
        for (const auto& line : lines)
            ofPage.push_back(std::max(line->FirstBar().GetParam(CSystem::TopOffset), 0));
        const auto middle = ofPage.begin() + std::ptrdiff_t(ofPage.size() / 2);
        std::nth_element(ofPage.begin(), middle, ofPage.end());
        for (const auto& line : lines) {
            for (CSystem* bar : line->GetBars()) {
                const int32_t usual = bar->GetParam(CSystem::TopOffset);
                if (isBetween(*bar))
                    gaps.push_back({bar, usual, std::clamp(usual, 0, *middle)});
            }
        }
    }
    const auto scale = [&](int percent) {
        for (const auto& [bar, usual, shared] : gaps)
            bar->SetParamWithUndo(transaction, CSystem::TopOffset,
                                  usual - shared * (100 - percent) / (100 - LeastShare));
        for (const auto& [measure, side, usual] : spaces)
            measure->SetParamWithUndo(transaction, side, usual * percent / 100);
        part.Relayout();
        for (const SystemLine* line : part.CollectLines()) {
            for (const auto& staffLine : line->GetStaffLines()) { // They need as much room as before.
                if (isBetween(line->FirstBar()))
                    SignsAboveStaff(*staffLine, percent < 100).KeepClear(transaction);
            }
        }
        part.Relayout();
    };
    for (int percent = 100 - Step; percent >= LeastShare; percent -= Step) {
        scale(percent);
        if (part.GetPageCount() < pageCount)
            return true;
    }
    // The signs have kept clear of each other meanwhile, which would leave the lines of full pages too little room.
    const LayoutValues now(part);
    usual.Restore();
    now.MakeUndoable(transaction);
    part.Relayout();
    return false;
}

void SaveLastPage(CEditTransaction& transaction, CPart& part)
{
    if (!SavePage(transaction, part, 0, part.GetSystemManager().GetSystemCount() - 1))
        GiveLastLineCompany(transaction, part);
}

void SaveLastPageBefore(CEditTransaction& transaction, CPart& part, const CSystem& lastBar)
{
    const CSystem* first = &lastBar;
    while (first->GetPrevSystem() != nullptr && !first->HasForcedBreak())
        first = first->GetPrevSystem();
    SavePage(transaction, part, first->GetIndex(), lastBar.GetIndex());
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
    std::stable_sort(tuplets.begin(), tuplets.end(), [&](const auto* a, const auto* b) { return barOf(a) < barOf(b); });
    std::map<std::pair<int, int>, int> told; // by their ratios: the last bar that has one
    for (CTupletChunkData* tuplet : tuplets) {
        const int bar = barOf(tuplet);
        const auto [last, isFirst] = told.emplace(std::pair(tuplet->GetActualCount(), tuplet->GetNormalCount()), bar);
        if (bar >= firstBar && bar < endBar && tuplet->IsHidden() && (isFirst || bar > last->second + 1) &&
            staff.GetMeasure(bar)->CountUsedVoices() == 1)
            tuplet->HideWithUndo(transaction, false);
        last->second = bar;
    }
}

void WriteAsOnlyVoice(CEditTransaction& transaction, CStaff& staff, int firstBar, int barCount)
{
    std::vector<CStemChunk*> stems;
    for (int bar = firstBar; bar < firstBar + barCount && !staff.IsTablature(); ++bar) {
        CMeasure& measure = *staff.GetMeasure(bar);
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
    for (CStemChunk* stem : stems) {
        if (stem->GetGraceKind() == CVerticalEventChunk::NoGrace)
            stem->TurnToUsualSide(transaction);
        else if (stem->IsStemDown())
            stem->FlipStem(transaction);
    }
    for (const CStemChunk* stem : stems) {
        for (CLongChunkData* slur : stem->GetSpanners(tags::Slur)) {
            if (static_cast<const CSlurChunkData*>(slur)->CountCoveredChords() < 2) // It led to another voice.
                slur->DeleteWithUndo(transaction);
        }
    }
    ShowFirstTuplets(transaction, staff, firstBar, firstBar + barCount);
    for (CStemChunk* stem : stems) {
        stem->ReplaceSlurs(transaction);
        for (const auto& note : stem->GetNotes()) {
            CTieChunkData* tie = note->GetOutgoingTie();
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
        for (const CMeasure::Param side : {CMeasure::SpaceAbove, CMeasure::SpaceBelow})
            function(*measure, side, staffSpaces * measure->GetParam(CMeasure::LineSpacing));
    }
}

void GiveRoomOfOwn(CEditTransaction& transaction, const CStaff& staff)
{
    constexpr int LeastRoom = 6;
    ForEachRoom(staff, LeastRoom, [&](CMeasure& measure, CMeasure::Param side, int32_t least) {
        measure.SetParamWithUndo(transaction, side, std::max(measure.GetParam(side), least));
    });
}

void TakeBackRoomOfWords(CEditTransaction& transaction, const CStaff& staff)
{
    constexpr int RoomOfNotes = 4;
    ForEachRoom(staff, RoomOfNotes, [&](CMeasure& measure, CMeasure::Param side, int32_t most) {
        measure.SetParamWithUndo(transaction, side, std::min(measure.GetParam(side), most));
    });
}

void NameInstruments(CEditTransaction& transaction, CPart& part)
{
    constexpr int32_t RoomForNames = 6705, NamesX = 0;
    constexpr int32_t UnprintedEdge = 5 * UnitsPerMillimetre;
    CScoreDocument& document = part.GetScore()->GetDocument();
    const auto& parts = part.GetScore()->GetParts();
    const bool haveOneStaff = std::all_of(
        parts.begin(), parts.end(), [](const auto& each) { return each->GetSystemManager().GetStaffCount() == 1; });
    // Staves without names are called after the usual instrument.
    const auto& staves = part.GetSystemManager().GetStaves();
    const bool isNamed = document.GetPageInt(setting::PartNames) != setting::NoPartNames ||
                         std::any_of(staves.begin(), staves.end(),
                                     [](const auto& staff) { return FindPianistOfHand(staff->GetName()) == nullptr; });
    if (isNamed && (haveOneStaff || document.GetPageInt(setting::PartNames) > setting::NamesOnly))
        document.SetPageInt(setting::PartNames, setting::NamesOnly);
    if (haveOneStaff)
        DropRoomForAbbreviations(transaction, part);
    if (!isNamed)
        return;
    SystemLine& line = *part.FirstPage()->GetLines().front();
    // Names in a narrow margin would lie where no printer prints.
    const bool arePrinted = line.GetPage().GetFormat().leftMargin + line.GetNamesX() >= UnprintedEdge;
    const bool haveRoom = arePrinted && std::all_of(staves.begin(), staves.end(), [&](const auto& staff) {
                              return FindIndentForName(part.GetScore()->textStyles, staff->GetName(),
                                                       line.GetNamesX()) <= line.GetLeftIndent();
                          });
    if (haveRoom)
        return;
    if (const int32_t lacking = RoomForNames - line.GetLeftIndent(); lacking > 0) {
        line.StretchWithUndo(transaction, -lacking);
        line.SetLeftIndentWithUndo(transaction, RoomForNames);
    }
    line.SetNamesXWithUndo(transaction, NamesX);
}

} // namespace vx
