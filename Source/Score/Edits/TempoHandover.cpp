/*
 * Keeps the tempo of the music right when bars are removed, added or put in front. SetsTempo is
 * the common test for what counts as a tempo, and ListTempos groups such signs into rows that move
 * as one. HandOverTempo walks the removed bars from the back, finds the bar that inherits, and
 * lets MoveToStart carry the signs there and lift them clear of notes and words. It has to run
 * while those bars are still linked into the score. For added bars, TempoBehind notes the tempo
 * behind them beforehand and Restore writes it back afterwards as a metronome mark if it has
 * changed.
 */
#include "Score/Edits/TempoHandover.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vx {

namespace {

using Signs = std::vector<CMeasureChunk*>;

/// The words over the start of a piece or a movement say how it goes, as "Sehr innig" does.
bool StandsOverStart(const CTextChunk& text)
{
    // Three things must hold: the bar begins the part or a movement, the text is in the topmost
    // visible measure, and it stands above the lines.
    const CMeasure& measure = *text.GetMeasure();
    const CSystem& bar = measure.GetSystem();
    return (bar.IsFirstInPart() || BeginsMovement(bar)) && bar.GetFirstVisibleMeasure() == &measure &&
           text.GetPitch() > ExtentOfLines(measure).top;
}

/// It needs a tempo before it, to which it leads back.
bool IsMereReturn(const CMeasureChunk& sign)
{
    // An "a tempo" with a value of its own is no mere return: it states a tempo and counts in
    // SetsTempo.
    return sign.tag == tags::TempoSymbol &&
           static_cast<const CTempoSymbolChunk&>(sign).GetKind() == CTempoSymbolChunk::ATempo &&
           static_cast<const CTempoSymbolChunk&>(sign).GetTempoValue() == 0;
}

bool SetsTempo(const CMeasureChunk& sign)
{
    // A metronome mark always sets a tempo. A text does so if its words begin a passage and it
    // does not belong to the page. A tempo word does so if it begins a passage or has no name to
    // judge.
    if (IsMereReturn(sign))
        return false;
    if (sign.tag == tags::Text) {
        const auto& text = static_cast<const CTextChunk&>(sign);
        return BeginsPassage(text.GetTextData(), StandsOverStart(text)) && !BelongsToPage(text);
    }
    // What nobody reads is no "rit." that would end with its bars: it only keeps a tempo, as that of a recording.
    const CString name = sign.tag == tags::TempoSymbol && !sign.IsHidden() ? sign.GetName() : CString();
    // The name was left empty above for a hidden word, so that word counts as a tempo whatever it
    // says.
    return sign.tag == tags::TempoMark ||
           (sign.tag == tags::TempoSymbol && (name.IsEmpty() || BeginsPassage(TextData(name, 0), true)));
}

StaffSign Outline(CMeasureChunk& sign) { return StaffSign(static_cast<CMeasureSimplePosChunk&>(sign)); }

bool HasNumber(const Signs& tempo)
{
    return std::any_of(tempo.begin(), tempo.end(), [](const auto* sign) { return sign->tag == tags::TempoMark; });
}

/// Returns the tempos that a measure states, one after the other. "Allegro" and its number stand side by side, but a
/// second number is another tempo.
std::vector<Signs> ListTempos(const CMeasure& measure)
{
    // The rows follow the order of the measure's chunks. With a line spacing of 20 and a row that
    // ends at 500, a sign at 580 still joins the row, and one at 581 opens the next.
    constexpr int WidestGap = 4; // staff spaces
    std::vector<Signs> tempos;
    int32_t end = 0; // of the row, in layout units
    for (const auto& sign : measure.GetChunks()) {
        if (!SetsTempo(*sign))
            continue;
        // Nearness does not join these: two hidden signs in succession are two tempos, and so is a
        // metronome mark after a row that already has one.
        const bool isNextStep = !tempos.empty() && ((tempos.back().back()->IsHidden() && sign->IsHidden()) ||
                                                    (HasNumber(tempos.back()) && sign->tag == tags::TempoMark));
        if (tempos.empty() || isNextStep ||
            sign->GetLinearX() > end + WidestGap * measure.GetParam(CMeasure::LineSpacing))
            tempos.emplace_back();
        tempos.back().push_back(sign.get());
        // The gap is measured from the right edge of the sign added last, not from its start, so a
        // long word does not cut itself off from its number.
        end = measure.XOfPosition(Outline(*sign).GetStretches().front().to);
    }
    return tempos;
}

/// Returns where the first note stands, in layout units from the left edge of the bar. A rest for all of it stands in
/// the middle.
int32_t FindStartOfMusic(const CMeasure& measure)
{
    const CMeasureChunk* first = measure.FindChunkByTag(tags::VerticalEvent);
    return first == nullptr || measure.GetWholeMeasureRest() != nullptr ? measure.XOfPosition(0) : first->GetLinearX();
}

bool StandsAtStart(const CMeasureChunk& sign)
{
    // Whatever stands left of the first note counts too, and to its right up to two line spacings
    // are allowed.
    const CMeasure& measure = *sign.GetMeasure();
    return sign.GetLinearX() <= FindStartOfMusic(measure) + 2 * measure.GetParam(CMeasure::LineSpacing);
}

bool BeginsWithTempo(const CSystem& bar)
{
    // A tempo in any staff of the bar will do, even a hidden one, because it holds for the whole
    // bar.
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(),
                           [](const auto& sign) { return SetsTempo(*sign) && StandsAtStart(*sign); });
    });
}

/// Returns by how much the signs have to go up to stand above the notes and the words that are there.
int32_t FindLift(const Signs& signs)
{
    // Expects at least one sign, with all of them in the same measure. The result is the highest
    // top found in the way, plus half a gap, less the lowest bottom of the signs. With a top of
    // 40, a gap of 10 and a bottom of 35 that makes 10. Zero or less means that they are already
    // clear.
    const CMeasure& measure = *signs.front()->GetMeasure();
    // The range starts inside out, so the first sign sets both ends. The reach starts at the top
    // line, which keeps the signs above the staff even where nothing else is in the way.
    int32_t from = MeasureWidth, to = 0, bottom = INT32_MAX;
    int32_t reach = ExtentOfLines(measure).top;
    // Only what overlaps the stretch from left to right can raise the reach. A high note beside
    // the sign does not matter.
    const auto keepOff = [&](const StaffSign::Stretch& stretch) {
        ForEachAtStaff(*stretch.measure,
                       {tags::VerticalEvent, tags::Slur, tags::Tuplet, tags::Trill, tags::Fermata, tags::OctaveLine},
                       [&](const AtStaff& inside) {
                           if (inside.from <= stretch.to && inside.to >= stretch.from)
                               reach = std::max(reach, inside.extent.top);
                       });
    };
    for (CMeasureChunk* sign : signs) {
        const StaffSign outline = Outline(*sign);
        from = std::min(from, outline.GetStretches().front().from);
        to = std::max(to, outline.GetStretches().front().to);
        bottom = std::min(bottom, outline.GetExtent().bottom);
        for (const StaffSign::Stretch& stretch : outline.GetStretches()) // Over an upbeat it reaches the next bar.
            keepOff(stretch);
    }
    // Other words count if they overlap the row and their lower edge is less than four steps above
    // that of the signs. Words higher up do not push the signs over themselves.
    for (const auto& other : measure.GetChunks()) {
        const bool isWord =
            other->tag == tags::Text || other->tag == tags::Expression || other->tag == tags::GuitarChord;
        if (!isWord || std::find(signs.begin(), signs.end(), other.get()) != signs.end())
            continue;
        const std::optional<StaffSign> word = StaffSign::Find(*other);
        if (word && word->GetStretches().front().from <= to && word->GetStretches().front().to >= from &&
            word->GetExtent().bottom < bottom + Steps(4))
            reach = std::max(reach, word->GetExtent().top);
    }
    return reach + GapBetweenSigns / 2 - bottom;
}

/// Where the music begins for which a sign stands. One behind the last note means the next bar.
int32_t FindStartOfSign(const CMeasureChunk& sign)
{
    // If no event belongs to the sign, its own place is returned. MoveToStart then finds no
    // distance to keep and puts it exactly where the music of the new bar starts.
    const CMeasure& measure = *sign.GetMeasure();
    if (measure.GetWholeMeasureRest() != nullptr || measure.CountVerticalEvents() == 0)
        return FindStartOfMusic(measure);
    const CMeasureChunk* note = measure.FindEventOfSign(sign.GetPosition());
    return note == nullptr ? sign.GetLinearX() : note->GetLinearX();
}

/// The signs keep their distance from the first note.
void MoveToStart(CEditTransaction& transaction, const Signs& signs, CMeasure& target)
{
    // Noted before the move. Signs that stood below this height are not lifted, or a tempo under
    // the staff would jump above it.
    const bool isAboveMusic = signs.front()->GetPitch() >= HeightAt(4);
    // One shift, taken from the first sign, serves the whole row, so a word and its number stay as
    // far apart as before. If the old note is at 100, the sign at 90 and the new start at 140, the
    // shift is 40 and the sign lands at 130.
    const int32_t shift = FindStartOfMusic(target) - FindStartOfSign(*signs.front());
    for (CMeasureChunk* sign : signs)
        sign->MoveToMeasure(transaction, target, target.PositionOfX(sign->GetLinearX() + shift));
    // Must follow the move, since FindLift looks at the measure in which the signs now stand. The
    // one lift for all keeps them level with each other.
    const int32_t lift = isAboveMusic ? FindLift(signs) : 0;
    for (CMeasureChunk* sign : signs) {
        if (lift > 0)
            sign->SetPitchWithUndo(transaction, sign->GetPitch() + lift);
    }
}

/// Returns the measure of another bar that takes over what stands in this one, or null.
CMeasure* FindHeir(const CMeasure& measure, const CSystem& bar)
{
    // The same staff comes first, and if it is not visible there, the first visible one. That can
    // be missing too, so callers test for null.
    CMeasure* same = bar.GetMeasure(measure.GetStaffIndex());
    return same->IsVisible() ? same : bar.GetFirstVisibleMeasure();
}

/// A "rit." or the like, as a line or as a text.
bool LeadsToAnotherTempo(const CMeasureChunk& sign)
{
    // For a line, the tag of its start marker decides. A text must speak to all players, and must
    // neither begin a passage nor lead back or end.
    if (sign.tag != tags::Text)
        return sign.tag == StartMarkerTag(tags::Accelerando);
    const TextData& text = static_cast<const CTextChunk&>(sign).GetTextData();
    return IsTextForAll(text, false) && !BeginsPassage(text, false) && !LeadsBackOrEnds(text);
}

/// Whether the music has left its tempo before these bars, and waits for the "a tempo" that stands in them.
bool AwaitsReturn(const std::vector<CSystem*>& going)
{
    // Looks back from the first bar of the list, which must not be empty. The nearest bar with any
    // such sign decides, and in it the sign furthest to the right, in whatever staff. A tempo or a
    // return there means that nothing is awaited.
    for (const CSystem* bar = going.front()->GetPrevSystem(); bar != nullptr; bar = bar->GetPrevSystem()) {
        const CMeasureChunk* last = nullptr;
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& sign : measure->GetChunks()) {
                if ((SetsTempo(*sign) || IsMereReturn(*sign) || LeadsToAnotherTempo(*sign)) &&
                    (last == nullptr || sign->GetPosition() > last->GetPosition()))
                    last = sign.get();
            }
        }
        // Tested after the signs of the bar were read, so those in the first bar of a movement
        // still count, but nothing before it does.
        if (last != nullptr || BeginsMovement(*bar))
            return last != nullptr && LeadsToAnotherTempo(*last);
    }
    return false;
}

Signs ListReturns(const CMeasure& measure)
{
    Signs returns;
    for (const auto& sign : measure.GetChunks()) {
        if (IsMereReturn(*sign))
            returns.push_back(sign.get());
    }
    return returns;
}

/// Returns whether there was anything.
bool HandOver(CEditTransaction& transaction, const CSystem& from, const CSystem& to, bool awaitsReturn)
{
    bool hasMoved = false;
    for (const auto& measure : from.GetMeasures()) {
        // Only the last row of a measure moves on, as it is the tempo in force when the bar ends.
        const std::vector<Signs> tempos = ListTempos(*measure);
        Signs tempo = tempos.empty() ? Signs() : tempos.back();
        CMeasure* heir = FindHeir(*measure, to);
        // Without a tempo of its own, the bar can still pass on its last "a tempo", provided that
        // the music waits for one and the heir does not already have it.
        if (tempo.empty() && awaitsReturn && heir != nullptr && ListReturns(*heir).empty()) {
            if (const Signs returns = ListReturns(*measure); !returns.empty())
                tempo = {returns.back()};
        }
        // Signs for which the heir has its own heading are dropped from the row and stay behind
        // with their bar.
        if (heir != nullptr)
            tempo.erase(std::remove_if(tempo.begin(), tempo.end(),
                                       [&](const CMeasureChunk* sign) { return HasOwnHeading(*heir, *sign); }),
                        tempo.end());
        if (tempo.empty() || heir == nullptr)
            continue;
        // Listed before the move, because the moved sign may itself be a mere return and would
        // otherwise be deleted with the others. Returns further into the bar stay, as they answer
        // something later.
        Signs returns = ListReturns(*heir);
        returns.erase(
            std::remove_if(returns.begin(), returns.end(), [](const auto* sign) { return !StandsAtStart(*sign); }),
            returns.end());
        MoveToStart(transaction, tempo, *heir);
        hasMoved = true;
        for (CMeasureChunk* sign : returns) // They would say the same again.
            sign->DeleteWithUndo(transaction);
    }
    return hasMoved;
}

/// Players look for the letter where its music goes on. A bar that has its own keeps that.
void HandOverLetter(CEditTransaction& transaction, const CSystem& from, const CSystem& to)
{
    // A letter in any staff of the receiving bar is enough to refuse. As HandOverTempo comes from
    // the back, the last letter of several removed bars arrives first and keeps the earlier ones
    // out.
    const auto hasLetter = [](const auto& measure) { return measure->FindChunkByTag(tags::Rehearsal) != nullptr; };
    if (std::any_of(to.GetMeasures().begin(), to.GetMeasures().end(), hasLetter))
        return;
    for (const auto& measure : from.GetMeasures()) {
        CMeasureChunk* letter = measure->FindChunkByTag(tags::Rehearsal);
        CMeasure* heir = FindHeir(*measure, to);
        if (letter != nullptr && heir != nullptr)
            MoveToStart(transaction, {letter}, *heir);
    }
}

/// Some words take the tempo that the score begins in. They get it as their own, before that changes.
void WriteOutDefaultTempo(CEditTransaction& transaction, const CSystem* bar)
{
    // Runs from the given bar to the end of the part, and null is allowed. GetTempo still yields
    // the old default here, so this must come before the new default is set. A mere return keeps
    // its 0, or it would turn into a tempo of its own.
    for (; bar != nullptr; bar = bar->GetNextSystem()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& sign : measure->GetChunks()) {
                auto* word = sign->tag == tags::TempoSymbol ? static_cast<CTempoSymbolChunk*>(sign.get()) : nullptr;
                if (word != nullptr && word->GetTempoValue() == 0 && !IsMereReturn(*word))
                    word->SetTempoValueWithUndo(transaction, word->GetTempo());
            }
        }
    }
}

} // namespace

static void InsertTempo(CEditTransaction& transaction, CSystem& bar, int32_t quarters, bool isShown)
{
    // Prefers the first visible staff that is no ossia, and falls back on the first measure of the
    // bar when there is none.
    const auto& measures = bar.GetMeasures();
    const auto shown = std::find_if(measures.begin(), measures.end(), [](const auto& measure) {
        return measure->IsVisible() && !measure->GetStaff().IsOssia();
    });
    CTempoMarkChunk* mark =
        CTempoMarkChunk::Insert(transaction, shown == measures.end() ? *measures.front() : **shown, 0);
    mark->ChangeWithUndo(transaction, duration::Quarter, 0, quarters);
    mark->SetShownWithUndo(transaction, isShown);
}

void KeepTempoAtStart(CEditTransaction& transaction, CSystem& bar, int32_t quarters)
{
    // The mark is hidden: it keeps the playback right and adds nothing to the page.
    if (FindTempoAtStart(bar) != quarters)
        InsertTempo(transaction, bar, quarters, false);
}

static bool ShowsTempo(const CSystem& bar)
{
    // What a reader can see: a metronome mark must be switched on as well as not hidden, and its
    // measure must be visible. HasTempo asks the same without these conditions.
    const auto isPrinted = [](const auto& sign) {
        return SetsTempo(*sign) && !sign->IsHidden() &&
               (sign->tag != tags::TempoMark || static_cast<const CTempoMarkChunk&>(*sign).IsShown());
    };
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
        const auto& signs = measure->GetChunks();
        return measure->IsVisible() && std::any_of(signs.begin(), signs.end(), isPrinted);
    });
}

void ReturnToTempo(CEditTransaction& transaction, int firstNewBar, CSystem& bar, int32_t quarters)
{
    // Nothing to do if the bar still starts in the wanted tempo, for instance because it states
    // one itself.
    if (FindTempoAtStart(bar) == quarters)
        return;
    bool showsTempo = false;
    // Goes back over the added bars, down to firstNewBar. If one of them shows a tempo, the return
    // has to be printed too, or a reader would play on in the tempo of the new bars. Otherwise a
    // hidden mark is enough.
    for (const CSystem* added = bar.GetPrevSystem(); added != nullptr && added->GetIndex() >= firstNewBar;
         added = added->GetPrevSystem())
        showsTempo |= ShowsTempo(*added);
    InsertTempo(transaction, bar, quarters, showsTempo);
}

static bool HasTempo(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        const auto& signs = measure->GetChunks();
        return std::any_of(signs.begin(), signs.end(), [](const auto& sign) { return SetsTempo(*sign); });
    });
}

void MoveTempoToNewStart(CEditTransaction& transaction, CSystem& newFirst, CSystem& formerFirst, int32_t quarters)
{
    // If the former first bar no longer starts in the given tempo, its signs stay where they are.
    if (FindTempoAtStart(formerFirst) != quarters)
        return;
    // The new bars must lie before formerFirst in the same chain, or the walk would not meet it. A
    // tempo shown in any of them already heads the new start, so nothing moves.
    for (const CSystem* bar = &newFirst; bar != &formerFirst; bar = bar->GetNextSystem()) {
        if (ShowsTempo(*bar))
            return;
    }
    // Here the first row counts, not the last as in HandOver, and only if it stands at the start.
    // A tempo further into the bar keeps its place.
    for (const auto& measure : formerFirst.GetMeasures()) {
        const std::vector<Signs> tempos = ListTempos(*measure);
        CMeasure* heir = FindHeir(*measure, newFirst);
        if (heir != nullptr && !tempos.empty() && StandsAtStart(*tempos.front().front()))
            MoveToStart(transaction, tempos.front(), *heir);
    }
}

// To be built before the bars change, since it records the tempo of that moment. The initialiser
// of quarters reads bar, so bar has to remain declared before it in the class.
TempoBehind::TempoBehind(const CSystemManager& bars, int first, int behind)
    : first(first), bar(bars.GetSystem(behind)), quarters(bar == nullptr ? 0 : FindTempoAtStart(*bar))
{
    // If a bar from first up to behind has a tempo, even a hidden one, nothing is restored: the
    // tempo behind may have come from there. A null bar ends the loop and turns Restore into a
    // no-op.
    for (int index = first; index < behind && bar != nullptr; ++index) {
        if (HasTempo(*bars.GetSystem(index)))
            bar = nullptr;
    }
}

void TempoBehind::Restore(CEditTransaction& transaction) const
{
    if (bar != nullptr)
        ReturnToTempo(transaction, first, *bar, quarters);
}

void SetOpeningTempo(CEditTransaction& transaction, CSystem& firstBar, int32_t quarters)
{
    // In a score with one part the default tempo itself changes. With several parts this one gets
    // a hidden mark, so the others keep theirs.
    CScore& score = *firstBar.GetPart().GetScore();
    if (score.GetParts().size() > 1) // They all begin in the tempo of the score.
        return KeepTempoAtStart(transaction, firstBar, quarters);
    if (FindTempoAtStart(firstBar) == quarters)
        return;
    // Starts behind the first bar: words further on keep their old tempo as a fixed value, while
    // those in the first bar go on following the default.
    WriteOutDefaultTempo(transaction, firstBar.GetNextSystem());
    score.SetDefaultTempoWithUndo(transaction, {duration::Quarter, 0, quarters});
}

void ChangeDefaultTempo(CEditTransaction& transaction, CScore& score, const DefaultTempo& tempo)
{
    const EditLevel level(transaction, undo::SetDefaultTempo);
    // Read before the change, to recognise the marks that merely repeat the old default. They are
    // changed if they stand at time 0 of a bar that begins a movement and shows no tempo. Left
    // alone, they would override the new default there.
    const int32_t former = score.GetDefaultQuarterTempo();
    for (const auto& part : score.GetParts()) {
        for (const auto& bar : part->GetSystemManager().GetSystems()) {
            if (!BeginsMovement(*bar) || ShowsTempo(*bar))
                continue;
            for (const auto& measure : bar->GetMeasures()) {
                for (const auto& sign : measure->GetChunks()) {
                    auto* mark = dynamic_cast<CTempoMarkChunk*>(sign.get());
                    if (mark != nullptr && mark->GetTime() == 0 && mark->GetTempo() == former)
                        mark->ChangeWithUndo(transaction, tempo.beatUnit, tempo.dots, tempo.beatsPerMinute);
                }
            }
        }
    }
    score.SetDefaultTempoWithUndo(transaction, tempo);
}

std::vector<CSystem*> HandOverTempo(CEditTransaction& transaction, const std::vector<CSystem*>& going)
{
    // Expects the bars in the order of the score. Neighbours share one heir: if 3, 4 and 6 go,
    // then 6 hands over to 7, and both 4 and 3 to 5. At the end of the part or before a new
    // movement there is no heir.
    std::vector<CSystem*> heirs;
    CSystem* heir = nullptr;
    const bool awaitsReturn = !going.empty() && AwaitsReturn(going);
    for (auto bar = going.rbegin(); bar != going.rend(); ++bar) { // The last tempo holds.
        CSystem* next = (*bar)->GetNextSystem();
        if (next == nullptr || BeginsMovement(*next))
            heir = nullptr;
        else if (bar == going.rbegin() || next != *std::prev(bar))
            heir = next;
        // Once a tempo has arrived at its start, the heir begins with one, and earlier bars of the
        // same run no longer pass theirs on.
        if (heir != nullptr && !BeginsWithTempo(*heir) && HandOver(transaction, **bar, *heir, awaitsReturn))
            heirs.push_back(heir);
        // Letters go their own way, even if the heir has a tempo and took none.
        if (heir != nullptr)
            HandOverLetter(transaction, **bar, *heir);
    }
    return heirs;
}

} // namespace vx
