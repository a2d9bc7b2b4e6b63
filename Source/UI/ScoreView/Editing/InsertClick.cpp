// What a click with the insert tool does, for each symbol of the palettes.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/SignsBeforeNotes.h"
#include "Score/Edits/StemsBesideVoices.h"
#include "Score/Edits/SungNotes.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/HeightOnPage.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/NotesOfSigns.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreAtomOperation.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"
#include "UI/Dialogs/Chords/GuchClipboard.h"
#include "UI/Dialogs/Symbols/BarlineDialogs.h"
#include "UI/Palettes/PaletteWindows.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/Editing/SignEdits.h"
#include "UI/ScoreView/Editing/ToolClick.h"
#include "UI/ScoreView/Editing/ToolClicks.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/ScoreView/ViewCommands.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>

namespace vx {

using namespace commands;

namespace {

// Counted from the outer lines of the staff. Ledger lines lie at every second step, so 11 reaches
// the place just beyond the fifth of them.
constexpr int32_t FarthestStepsFromStaff = 11;

// Runs at compile time for the assertion below, so a clef with a command outside the range stops
// the build instead of being missing from the palettes.
constexpr bool PaletteHasAllClefs()
{
    for (const ClefKind& clef : ClefKinds) {
        if (!symbols::All.Contains(clef.command))
            return false;
    }
    return true;
}
static_assert(PaletteHasAllClefs(), "a clef's command has the number behind symbols::All, which then ends there");

/// The elements of a measure that the user can hide; chords, rests, signatures and spanners come on top.
bool CanBeHidden(RecordTag tag)
{
    static constexpr RecordTag Hideable[] = {tags::Clef, tags::Dynamic, tags::GuitarChord, tags::Pedal,
                                             tags::TempoSymbol};
    return std::find(std::begin(Hideable), std::end(Hideable), tag) != std::end(Hideable);
}

/// The rest of an empty bar, or null. One that has been moved from its line belongs to a voice among others.
CRestChunk* FindBarRest(const CMeasure& measure)
{
    // Exactly one event with exactly one voice counts. A second rest, even a hidden one, means
    // that the bar is in use.
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    if (events.size() != 1 || events.front()->CountVoices() != 1)
        return nullptr;
    auto* rest = dynamic_cast<CRestChunk*>(events.front()->CollectVoices().front());
    const bool fillsBar = rest != nullptr && rest->GetDurationCode() == duration::Whole && rest->GetDots() == 0;
    return fillsBar && rest->GetPitch() == NotePositionAt(4) ? rest : nullptr;
}

/// The event next to a position, if it only holds hidden rests: these keep its time free. Else null.
CVerticalEventChunk* FindFreeTime(const CMeasure& measure, int32_t position)
{
    const auto distance = [&](const CVerticalEventChunk* event) { return std::abs(event->GetPosition() - position); };
    const auto isHiddenRest = [](const CDurationChunk* chunk) { return chunk->tag == tags::Rest && chunk->IsHidden(); };
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    // Of two events at the same distance the earlier one in the list is taken. An empty measure
    // gives end(), which is caught below before anything is dereferenced.
    const auto next = std::min_element(events.begin(), events.end(),
                                       [&](const auto* a, const auto* b) { return distance(a) < distance(b); });
    // With a clearance of 40, an event may be up to 80 away; beyond that the click means a place
    // of its own.
    if (next == events.end() || distance(*next) > 2 * measure.GetNominalClearance())
        return nullptr;
    const std::vector<CDurationChunk*> voices = (*next)->CollectVoices();
    return std::all_of(voices.begin(), voices.end(), isHiddenRest) ? *next : nullptr;
}

/// Whether notes of another voice sound above it meanwhile. Where the stems part, they tell, as voices may cross.
bool IsLowerVoiceThere(const CDurationChunk& chunk)
{
    const std::vector<TimedVoice> all = TimeVoices(*chunk.GetMeasure());
    const auto own =
        std::find_if(all.begin(), all.end(), [&](const TimedVoice& timed) { return timed.chunk == &chunk; });
    // The codes grow as the values get shorter, so breves and whole notes lie below Half and have
    // no stem to tell by.
    const auto hasStem = [](const CDurationChunk& any) {
        return any.HoldsNotes() && any.GetDurationCode() >= duration::Half;
    };
    return own != all.end() && std::any_of(all.begin(), all.end(), [&](const TimedVoice& timed) {
               const CDurationChunk& other = *timed.chunk;
               // Only visible notes of another voice that sound at the same time and lie wholly on
               // their own staff are compared; positions on a neighbouring staff would say nothing
               // about which is higher.
               if (other.GetVoice() == chunk.GetVoice() || !other.HoldsNotes() || other.IsHidden() ||
                   !other.IsAllOnOwnStaff() || !timed.Overlaps(own->start, own->end))
                   return false;
               if (hasStem(chunk) && hasStem(other) && chunk.IsStemDown() != other.IsStemDown())
                   return chunk.IsStemDown();
               // Where stems do not decide, the higher top note does. If both voices have the same
               // top note, the smaller voice number counts as the upper one, so voice 1 is the
               // lower beside voice 0.
               const int32_t higher = other.GetTopNotePosition() - chunk.GetTopNotePosition();
               return higher != 0 ? higher > 0 : other.GetVoice() < chunk.GetVoice();
           });
}

// Symbols that need a note to hold on to. Run uses this to tell the user to point at one when the
// click hits nothing.
bool BelongsToNote(CommandId tool)
{
    static constexpr CommandId Others[] = {PaletteCluster, PaletteDot,         PaletteDoubleDot, PaletteFermata,
                                           PaletteTie,     PaletteMultipleTie, PaletteGlissando};
    return symbols::Accidentals.Contains(tool) || symbols::TwoNoteTremolos.Contains(tool) || ArticulationOf(tool) ||
           std::find(std::begin(Others), std::end(Others), tool) != std::end(Others);
}

bool BelongsToBarline(CommandId tool)
{
    return tool == PaletteEndingOpen || tool == PaletteEndingClose || JumpOf(tool);
}

class InsertClick : public ToolClick
{
public:
    InsertClick(ScoreContext& context, const ViewPosition& position, bool leftButton)
        : ToolClick(context, position), typing(context.GetTyping()), notes(context), signs(context),
          leftButton(leftButton), hidden(context.IsHiddenMode())
    {}

    // Refusals and hints come first, so the branches after them need not repeat them. Note and
    // rest commands follow the order of the duration codes: the second command after
    // PaletteNoteBreve gives Breve + 2. A clicked clef is handed on to be replaced, but not one
    // that is merely repeated, where null makes it a new clef. What has no family of symbols ends
    // in PutSymbolOfItsOwnKind.
    void Run()
    {
        if (item == nullptr && tool != 0 && !IsRangeSymbol(tool) && !context.IsOnPage(position))
            typing.RefuseClick(QObject::tr("Nothing can be put beside the pages")); // it would never be printed
        else if (item == nullptr && BelongsToNote(tool) && !line.GetStaff().IsTablature())
            Tell(QObject::tr("Point at a note until it turns green, and click then"));
        else if (item == nullptr && BelongsToBarline(tool))
            Tell(QObject::tr("Point at a barline until it turns green, and click then"));
        else if (symbols::Notes.Contains(tool))
            PutNote({int32_t(duration::Breve + tool - PaletteNoteBreve), palette.GetActiveDots()});
        else if (symbols::Rests.Contains(tool))
            PutRest({int32_t(duration::Breve + tool - PaletteRestBreve), palette.GetActiveDots()});
        else if (symbols::Accidentals.Contains(tool))
            PutAccidental();
        else if (const auto articulation = ArticulationOf(tool))
            PutArticulation(*articulation);
        else if (symbols::TwoNoteTremolos.Contains(tool))
            PutTremolo(int32_t(tool - PaletteTwoNoteTremolo1) + 1);
        else if (symbols::Barlines.Contains(tool))
            PutBarline();
        else if (const auto jump = JumpOf(tool))
            PutJump(*jump);
        else if (const ClefKind* clef = FindClefOfCommand(tool); clef != nullptr && clef->HasPitches())
            signs.InsertClef(x, tool,
                             item != nullptr && !item->Has(HitItem::RepeatedClef) ? Clicked<CClefChunk>() : nullptr);
        else if (symbols::Keys.Contains(tool))
            signs.InsertKeySignature(x, tool);
        else if (symbols::Metres.Contains(tool) || tool == PaletteCustomTime)
            signs.InsertTimeSignature(x, tool);
        else if (SimpleSymbolOf(tool))
            signs.InsertSimpleSymbol(tool, x, context.PrintedHeightUnder(position), Clicked<CSimpleMeasureChunk>());
        else if (IsRangeSymbol(tool))
            BeginRange();
        else
            PutSymbolOfItsOwnKind();
    }

private:
    // Takes the symbols that belong to no family. A command without a case does nothing.
    void PutSymbolOfItsOwnKind()
    {
        switch (tool) {
        case 0:
            return hidden ? ToggleHidden() : AskForSymbol();
        case PaletteCluster:
            return PutHead();
        case PaletteDot:
        case PaletteDoubleDot:
            return PutDots();
        case PaletteFermata:
            return PutFermata();
        case PaletteTie:
        case PaletteMultipleTie:
        case PaletteGlissando:
            return JoinWithNextNote();
        case PaletteEndingOpen:
            return OpenEnding();
        case PaletteEndingClose:
            return CloseEnding();
        case PaletteRepeatMeasure:
        case PaletteMultiMeasureRest:
            return PutSignForWholeBar();
        case PaletteMetronomeMark:
            return signs.InsertTempoMark(x);
        case PaletteProgramChange:
            return signs.InsertProgramChange(x);
        case PaletteExpression:
            return signs.EditExpression(x, Clicked<CExpressionChunk>());
        case PaletteGuitarChord:
            return PutGuitarChord();
        case PaletteText:
            return TypeText(tags::Text);
        case PaletteRehearsalMark:
            return TypeText(tags::Rehearsal);
        case PaletteLyric:
            return TypeLyric();
        default:
            return;
        }
    }

    // Notes and rests

    void PutNote(NoteValue value)
    {
        const bool onTablature = line.GetStaff().IsTablature();
        // A head on a neighbouring staff has precedence, then the grey note where it is shown, so
        // that the note lands where the user has seen it. Only without both does the height of the
        // pointer decide.
        const int32_t place = FindPlaceOnNeighbour().value_or(
            context.GetNoteCursor().IsVisible() ? context.GetNoteCursor().GetPosition() : notePosition);
        const int32_t reach = onTablature ? 0 : FarthestStepsFromStaff;
        // Steps are compared instead of whole positions, since a place may also carry the mark of
        // a neighbouring staff. If the lines ran from step 0 to step 8, places from -11 to 19
        // would be taken, and on a tablature only 0 to 8.
        if (StepOf(place) < StepOf(line.GetBottomPosition()) - reach ||
            StepOf(place) > StepOf(line.GetTopPosition()) + reach)
            return;

        const auto grace = onTablature ? CVerticalEventChunk::NoGrace : GetActiveGraceKind(palette);
        // From here the order of the questions decides. First come places that need an event of
        // their own, then a chord that the head may join, then another voice at a clicked event. A
        // clicked chord gets a second voice or is itself changed. On a tablature, chords change
        // their value and numbers are typed. If none of this fits, a new event is made.
        if (grace != CVerticalEventChunk::NoGrace ? IsBesideMainChord() : IsAwaitedBesideClicked())
            PutNoteIntoNewEvent(value, place, grace);
        else if (const auto* event = ClickedEvent();
                 event != nullptr && grace == CVerticalEventChunk::NoGrace && IsWaitingGraceNote(*event))
            PutNoteIntoNewEvent(value, place, grace);
        else if (auto* chord = FindChordToAddTo(value, place))
            notes.AddHead(*chord, place);
        else if (auto* event = ClickedEvent())
            PutNoteInto(*event, value, place);
        else if (auto* stem = Clicked<CStemChunk>())
            BeginsVoiceBeside(*stem, value, place) || IsOfOtherVoice(*stem, value, place)
                ? PutNoteInto(*stem->GetVerticalEvent(), value, place)
                : ChangeChords(*stem, value, place);
        else if (auto* frets = Clicked<CTabulatureStemChunk>())
            notes.ChangeTablatureValue(*frets, value);
        else if (auto* fret = Clicked<CTabulatureNoteChunk>())
            typing.StartFret(*fret, true);
        else
            PutNoteIntoNewEvent(value, place, grace);
    }

    /// A click at a head on the staff above or below means a place on that.
    std::optional<int32_t> FindPlaceOnNeighbour() const
    {
        const auto* stem = Clicked<CStemChunk>();
        if (stem == nullptr)
            return std::nullopt;
        const HeightOnPage clicked = context.GetDrawContext().HeightOfDeviceY(position.device.y, true);
        // Sorted by distance, so the first entry belongs to the head nearest to the click. If two
        // are equally far, the one entered first stays.
        std::map<int32_t, int32_t> places; // by their distances from the heads
        for (const auto& note : stem->GetNotes()) {
            // The height of the click is expressed on the staff of this head, so that the distance
            // between the two is meaningful, and then turned into steps.
            const int32_t place = clicked.LikeThat(note->GetPosition() * HeightOfStep) / HeightOfStep;
            places.emplace(std::abs(place - note->GetPosition()), place);
        }
        // Only a place on another staff is returned. For a head on the own staff the caller goes
        // on with its usual choice.
        const bool isThere = !places.empty() && StaffFlagOf(places.begin()->second) != PositionOnOwnStaff;
        return isThere ? std::optional(places.begin()->second) : std::nullopt;
    }

    /// On the side of the stem the chord itself is clicked. On the other side a new head begins a second voice, but not
    /// where nobody expects one: above or below a note that has just been put, and in finished music no more than a
    /// third away, where it touches the others.
    CStemChunk* FindChordToAddTo(NoteValue value, int32_t place) const
    {
        // The right button always means the other voice, so with it no chord is looked for.
        const auto* event = leftButton ? ClickedEvent() : nullptr;
        CStemChunk* nearest = nullptr;
        int32_t least = 0;
        for (CStemChunk* stem : event != nullptr ? event->CollectStems() : VoiceList<CStemChunk>()) {
            // Positive only outside the chord. With heads from 5 to 9, a place at 11 gives max(2,
            // -6) = 2, and one at 7 gives max(-2, -2) = -2, which is passed over because it lies
            // between the heads.
            const int32_t steps = std::max(place - stem->GetTopNotePosition(), stem->GetBottomNotePosition() - place);
            const bool isSameValue =
                value.code == stem->GetDurationCode() && (value.dots == 0 || value.dots == stem->GetDots());
            // The value must be that of the chord, though a missing dot is forgiven. Among several
            // chords the nearest wins, and the first one at equal distance.
            if (steps <= 0 || !isSameValue || (nearest != nullptr && steps >= least))
                continue;
            nearest = stem;
            least = steps;
        }
        // Where another voice pauses, the note is meant to fill its silence, so it must not join
        // the chord.
        if (nearest == nullptr || FindOtherVoiceAt(*event) == OtherVoice::Pauses)
            return nullptr;
        const CMeasure& measure = *event->GetMeasure();
        const bool isAlone = event->CountVoices() == 1;
        // Right after a note was put, further heads join it, unless it is alone in music that
        // expects a second voice. In older music they join only a single voice in a bar finished
        // for one, and no more than two steps away, which is a third.
        const bool isMeant = context.WasJustPut(*event, x)
                                 ? !isAlone || (!StandsAmongVoices(measure) && !IsWrittenForTwoSingers(measure))
                                 : isAlone && least <= 2 && IsFinishedForOneVoice(measure);
        return isMeant ? nearest : nullptr;
    }

    /// Beside the heads of a chord, also along its stem, another one of the same value joins them. Any other value
    /// begins a second voice there, and only changes the chord when it is put onto a head. Few choose the dot again for
    /// another head of a dotted chord.
    bool BeginsVoiceBeside(const CStemChunk& stem, NoteValue value, int32_t place) const
    {
        const CVerticalEventChunk& event = *stem.GetVerticalEvent();
        // A plain quarter beside a dotted quarter chord counts as the same value, but a dotted
        // quarter beside a plain one as another.
        const bool isOtherValue =
            value.code != stem.GetDurationCode() || (value.dots != 0 && value.dots != stem.GetDots());
        // If no voice is free any more, this is false and the chord itself is changed. The same
        // holds for selected chords, where the click concerns the whole selection, and for grace
        // notes.
        return leftButton && isOtherValue && !IsOnHead(stem, place) && !stem.IsSelected() && !event.IsGrace() &&
               GetActiveGraceKind(palette) == CVerticalEventChunk::NoGrace && event.FirstFreeVoice() >= 0;
    }

    /// Where a second voice is expected a note may belong to it although it would fit the chord, or is there already:
    /// with the value that the chord has, or right beside a head with another one, both sing the same note.
    bool IsOfOtherVoice(const CStemChunk& stem, NoteValue value, int32_t place) const
    {
        const CVerticalEventChunk& event = *stem.GetVerticalEvent();
        // What has just been put is still being built up by the user, so further clicks there
        // change or extend it.
        if (stem.IsSelected() || context.WasJustPut(event, x) ||
            GetActiveGraceKind(palette) != CVerticalEventChunk::NoGrace)
            return false;
        const CNoteChunk* note = stem.FindNoteAt(place);
        const bool isSameValue = value.code == stem.GetDurationCode() && value.dots == stem.GetDots();
        // With the right button a second voice begins only at an existing head of the same value
        // that has no stem, in a bar with one voice. In the other cases the caller goes on to
        // change the chord, which turns its stem.
        if (!leftButton) // It turns the stem, if there is one.
            return note != nullptr && isSameValue && value.code < duration::Half && IsOfOnlyVoice(stem);
        const OtherVoice other = FindOtherVoiceAt(event);
        // Away from the heads, the note needs the duration of the chord, and the other voice must
        // be written there already or be expected because the music is for two singers.
        if (note == nullptr)
            return value.code == stem.GetDurationCode() &&
                   (other == OtherVoice::IsWritten || (other != OtherVoice::None && other != OtherVoice::Pauses &&
                                                       IsWrittenForTwoSingers(*event.GetMeasure())));
        const HitItem* head = note->FindHandleItem(&line);
        // Hit boxes are measured from the left end of the line, so the pointer is brought to the
        // same origin first.
        const int32_t inLine = x - line.GetRect().left;
        const bool isBeside = head != nullptr && (inLine < head->left || inLine > head->right);
        // At a head that exists already, a voice that is written there suffices. One that is only
        // expected also needs the same value or a click beside the head; right on it, another
        // value changes the chord.
        return other == OtherVoice::IsWritten ||
               ((other != OtherVoice::None || HasMadeWay(stem)) && (isSameValue || isBeside));
    }

    static bool IsOfOnlyVoice(const CStemChunk& stem)
    {
        return !stem.GetVerticalEvent()->IsGrace() && stem.GetMeasure()->CountUsedVoices() == 1;
    }

    /// Whoever has turned a stem to its unusual side expects another voice on the usual one.
    static bool HasMadeWay(const CStemChunk& stem)
    {
        return IsOfOnlyVoice(stem) && stem.GetDurationCode() >= duration::Half && !stem.HasBeam() &&
               stem.IsStemDown() != CallsForStemDown(stem.GetMiddle());
    }

    /// Heads are two steps high, so those who aim at one may come nearer to the next step.
    static constexpr int32_t EdgeOfHead = HeightOfStep * 3 / 4;

    bool IsOnHead(const CStemChunk& stem, int32_t place) const
    {
        return std::any_of(stem.GetNotes().begin(), stem.GetNotes().end(), [&](const auto& note) {
            // The second test reaches beyond the step of the head. With 8 units to a step the edge
            // is 6, so clicks up to 5 units away still count, where half a step would be 4.
            return note->GetPosition() == place || std::abs(note->GetPosition() * HeightOfStep - height) < EdgeOfHead;
        });
    }

    /// A small note only takes the place of a chord when it is put right onto a head. One step above or below, it is
    /// the usual one before it.
    bool IsBesideMainChord() const
    {
        // A clicked event without a chord under the pointer serves as well, and then there are no
        // heads to be hit. A selected chord is left to the change of the whole selection.
        const auto* stem = Clicked<CStemChunk>();
        const auto* event = stem != nullptr ? stem->GetVerticalEvent() : ClickedEvent();
        return leftButton && event != nullptr && !event->IsGrace() && (stem == nullptr || !stem->IsSelected()) &&
               (stem == nullptr || !std::any_of(stem->GetNotes().begin(), stem->GetNotes().end(),
                                                [&](const auto& note) { return IsRightOn(*note); }));
    }

    // Stricter than IsOnHead: the pointer must also lie within the box of the head from side to
    // side. The height is first expressed on the staff of the note, which may be a neighbouring
    // one.
    bool IsRightOn(const CNoteChunk& note) const
    {
        const HitItem* head = note.FindHandleItem(&line);
        const HeightOnPage clicked = context.GetDrawContext().HeightOfDeviceY(position.device.y, true);
        const int32_t heightOfNote = note.GetPosition() * HeightOfStep;
        return head != nullptr && head->Contains(x - line.GetRect().left, clicked) &&
               std::abs(clicked.LikeThat(heightOfNote) - heightOfNote) < EdgeOfHead;
    }

    /// What is put right beside a chord joins it, but not when a voice needs that note between this chord and the one
    /// on that side.
    bool IsAwaitedBesideClicked() const
    {
        const auto* stem = Clicked<CStemChunk>();
        const auto* event = stem != nullptr ? stem->GetVerticalEvent() : ClickedEvent();
        const int32_t head = HeadWidth(line.GetStaffSpace(), false);
        const auto place = FindPlaceOfHead(head);
        if (event == nullptr || !place || place->measure != event->GetMeasure() || line.GetStaff().IsTablature())
            return false;
        // Between these limits the click is on the chord. With a head 12 wide, up to 6 from its
        // left side means the place before it, and 15 or more the place behind it. There a voice
        // must be waiting for a note, or the click must lie behind the last rest of an unfinished
        // bar.
        const int32_t fromHead = DistanceFrom(*event);
        return ((fromHead <= head / 2 || fromHead >= head * 5 / 4) && WaitsBetween(*place->measure, place->position)) ||
               IsBehindLastRest(*event);
    }

    /// Of the pointer, from the left side of the heads and rests.
    int32_t DistanceFrom(const CVerticalEventChunk& event) const
    {
        // Brings the pointer from the coordinates of the view to those of the line and then of the
        // measure, and takes off the drawn place of the event. Negative values lie to the left of
        // it.
        const CMeasure& measure = *event.GetMeasure();
        return x - line.GetRect().left - measure.GetDrawnX() - measure.XOfPosition(event.GetPosition());
    }

    /// Where a bar that ends with a rest so far goes on, the next note may come right beside it.
    bool IsBehindLastRest(const CVerticalEventChunk& event) const
    {
        // Three things must hold: the event has rests only, none follows, and the bar still lacks
        // time. The pointer must also be a quarter of a head past the width of one, or the click
        // means the rest itself.
        const CMeasure& measure = *event.GetMeasure();
        return event.CollectStems().empty() && measure.GetNextVerticalEvent(&event) == nullptr &&
               measure.GetContentLength() < measure.GetMeasureLength() &&
               DistanceFrom(event) >= HeadWidth(line.GetStaffSpace(), false) * 5 / 4;
    }

    /// Grace notes lead to a chord, so one whose head would touch it goes right before it.
    static MeasurePosition BeforeTouchedChord(MeasurePosition place)
    {
        const int32_t head = place.measure->GetLayoutClearance();
        const int32_t graceHead = head * 2 / 3;
        int32_t before = 0;
        for (const CVerticalEventChunk* event : place.measure->CollectVerticalEvents()) {
            const int32_t distance =
                event->GetPosition() - place.position; // from the left side of the one to the other
            // With a head of 30 the small one takes 20. A chord at 100 and a click at 90 are 10
            // apart, so the grace note goes to 80. If another event stands at 70, it goes to 85,
            // halfway between them, so that it never comes to lie before that one.
            if (!event->IsGrace() && distance < graceHead && distance > -head)
                return {place.measure, std::max(event->GetPosition() - graceHead, (before + event->GetPosition()) / 2)};
            before = event->GetPosition();
        }
        return place;
    }

    /// Whether the note that it leads to is still to be written.
    static bool IsWaitingGraceNote(const CVerticalEventChunk& event)
    {
        // Both are needed: no main event follows in the bar, and the bar is not yet full. In a
        // full bar the grace note is taken as finished.
        const CMeasure& measure = *event.GetMeasure();
        return event.IsGrace() && measure.GetNextMainEvent(&event) == nullptr &&
               measure.GetContentLength() < measure.GetMeasureLength();
    }

    /// That note goes behind them, also when it is clicked right above or below.
    static MeasurePosition BehindWaitingGraceNotes(MeasurePosition place)
    {
        const int32_t head = place.measure->GetLayoutClearance();
        const std::vector<CVerticalEventChunk*> events = place.measure->CollectVerticalEvents();
        const CVerticalEventChunk* last = events.empty() ? nullptr : events.back();
        // Only the last event can be waiting. If it stands at 200, a head is 30 wide and the click
        // is at 190, the note goes to 230, but not beyond the end of the measure.
        if (last != nullptr && IsWaitingGraceNote(*last) && std::abs(last->GetPosition() - place.position) < head)
            place.position = std::min(last->GetPosition() + head, MeasureWidth);
        return place;
    }

    void PutNoteInto(CVerticalEventChunk& event, NoteValue value, int32_t place)
    {
        // The right button has two meanings: on a tablature it chooses the second voice, and on
        // other staves it is passed on for the edit to interpret.
        if (line.GetStaff().IsTablature())
            notes.InsertTabNoteInto(event, value, place, GetTablatureVoice());
        else
            notes.InsertNoteInto(event, value, place, !leftButton);
        // Remembered for the next click: WasJustPut decides in FindChordToAddTo and IsOfOtherVoice
        // whether that continues this note.
        context.NoteWasPutAt(event, x);
    }

    /// The head comes to lie left of the pointer, where the grey one has been.
    void PutNoteIntoNewEvent(NoteValue value, int32_t place, CVerticalEventChunk::Grace grace)
    {
        const EditLevel step(transaction, undo::InsertNote);
        const bool isGrace = grace != CVerticalEventChunk::NoGrace;
        const auto headPlace = FindPlaceOfHead(HeadWidth(line.GetStaffSpace(), isGrace));
        // The search goes from what is there to what must be made: a rest that the head touches,
        // then a pause of a voice, and only then a new event. Grace notes take no time from the
        // bar, so they replace neither rest nor pause.
        CVerticalEventChunk* event = isGrace || !headPlace ? nullptr : FindRestBeside(*headPlace, place);
        if (event == nullptr && !isGrace)
            event = FindPause(headPlace, value, place);
        if (event == nullptr)
            event = InsertEvent(!headPlace ? headPlace
                                : isGrace  ? BeforeTouchedChord(*headPlace)
                                           : BehindWaitingGraceNotes(*headPlace));
        // The click was beside the staff, and there is no measure to put anything into.
        if (event == nullptr)
            return;
        if (grace != CVerticalEventChunk::NoGrace)
            event->SetGraceWithUndo(transaction, grace);
        PutNoteInto(*event, value, place);
        // Comes after the note is in, since the signs were set aside by InsertEvent to make way
        // for it. If an existing event was used, none are waiting and this does nothing.
        PutSignsBack();
    }

    /// A note takes the place of a rest that the pointer or the grey head touches. Returns the event of that rest.
    CVerticalEventChunk* FindRestBeside(const MeasurePosition& head, int32_t height) const
    {
        const int32_t width = head.measure->GetLayoutClearance();
        const CMeasure& measure = *head.measure;
        // The rest of an empty bar is not meant here: InsertEvent removes it, and the note may go
        // wherever it was clicked.
        if (context.IsHiddenMode() || line.GetStaff().IsTablature() || FindBarRest(measure) != nullptr)
            return nullptr;
        for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            const int32_t distance = head.position - event->GetPosition();
            // Measured between the left sides of head and rest. With a width of 20 the head may
            // begin up to 29 before the rest or up to 14 behind it. Further right behind the last
            // rest, the next note of the bar is meant.
            if (distance > -width * 3 / 2 && distance < width * 3 / 4 && !IsBehindLastRest(*event) &&
                FindRestForNote(*event, height, !leftButton) != nullptr)
                return event;
        }
        return nullptr;
    }

    /// A head on a barline belongs to the bar in which most of it lies.
    std::optional<MeasurePosition> FindPlaceOfHead(int32_t headWidth) const
    {
        // The pointer is at the right side of the head. With a width of 12 and the pointer at 100,
        // the measure is looked up at 94, the middle, and the head begins at 88. Near the start of
        // a bar the result is held at 0, so it can't slip into the bar before.
        const StaffLine::MeasureHit middle = line.MeasureAt(x - headWidth / 2, false);
        if (middle.measure == nullptr)
            return std::nullopt;
        return MeasurePosition{middle.measure, middle.measure->PositionOfX(std::max(middle.x - headWidth / 2, 0))};
    }

    void ChangeChords(CStemChunk& clicked, NoteValue value, int32_t place)
    {
        if (!clicked.IsSelected())
            return notes.ChangeNoteValue(clicked, value, place, !leftButton);
        const EditLevel step(transaction, leftButton ? undo::ChangeNote : undo::FlipSelectedStems);
        // The clicked height belongs to one chord only. Each of the selected ones is changed at
        // its own lowest note, so that none gets a head at a foreign place.
        for (CStemChunk* stem : CollectSelected<CStemChunk>())
            notes.ChangeNoteValue(*stem, value, stem->GetBottomNotePosition(), !leftButton);
    }

    void PutRest(NoteValue value)
    {
        if (auto* rest = Clicked<CRestChunk>()) {
            const EditLevel step(transaction, undo::ChangeRest);
            // Id paths are kept instead of pointers, because changing one rest may delete another
            // that is still in the list. Its path then finds nothing, and it is skipped.
            std::vector<ScoreIdPath> chosen;
            for (const CRestChunk* each : rest->IsSelected() ? CollectSelected<CRestChunk>() : std::vector{rest})
                chosen.push_back(ScoreIdPath::To(*each));
            // One that gets longer may take the place of hidden ones among them.
            for (const ScoreIdPath& path : chosen)
                if (auto* left = path.Find<CRestChunk>(context.GetScore()))
                    notes.ChangeRestValue(*left, value);
            return;
        }
        // Where a voice waits for something beside the clicked chord, the chord is not used, and
        // the search below finds the pause or makes an event.
        CVerticalEventChunk* event = IsAwaitedBesideClicked() ? nullptr : ClickedEvent();
        const EditLevel step(transaction, undo::InsertRest);
        if (event == nullptr) // Beside a chord it may lie as far as a head.
            event = FindPause(line.GetStaff().IsTablature() ? context.FindPlaceAt(x)
                                                            : FindPlaceOfHead(HeadWidth(line.GetStaffSpace(), false)),
                              value, notePosition);
        // A new event is inserted only when neither a clicked one nor a pause was found. It is
        // null beside the staff, and no rest is put then.
        if (event != nullptr || (event = InsertEvent(context.FindPlaceAt(x))) != nullptr)
            notes.InsertRestInto(*event, value, notePosition, GetTablatureVoice());
        PutSignsBack();
    }

    void PutSignsBack()
    {
        // The layout is brought up to date between the two calls, so that Keep works on the notes
        // and signs where they now stand. Without automatic spacing the signs stay where they are.
        if (waitingSigns && palette.HasMode(editmode::AutoSpacing)) {
            waitingSigns->PutBack(transaction);
            context.GetScore().UpdateLayout();
            notesOfSigns->Keep(transaction, *measureOfSigns);
        }
        // Dropped in either case, so that signs which have been dealt with are not put back a
        // second time.
        waitingSigns.reset();
    }

    /// Null also when it only holds the rest of an empty bar.
    CVerticalEventChunk* ClickedEvent() const
    {
        auto* event = Clicked<CVerticalEventChunk>();
        // The rest of an empty bar is no event to add a voice to. With null the callers take the
        // way to a new event, which removes that rest.
        return event != nullptr && FindBarRest(*event->GetMeasure()) == nullptr ? event : nullptr;
    }

    /// An event at which a voice pauses, or null.
    CVerticalEventChunk* FindPause(const std::optional<MeasurePosition>& place, NoteValue value, int32_t height) const
    {
        // While hidden elements are edited, pauses are not filled, and the click gets an event of
        // its own.
        if (!place || context.IsHiddenMode())
            return nullptr;
        // Tablatures look for hidden rests near the place. Other staves look for a gap for a note
        // of this length, dots included, at the clicked height.
        return line.GetStaff().IsTablature()
                   ? FindFreeTime(*place->measure, place->position)
                   : FindGap(*place->measure, place->position, {DurationLength(value.code, value.dots), height});
    }

    /// The signs that stand for whole bars make way for it. Returns null beside the staff.
    CVerticalEventChunk* InsertEvent(const std::optional<MeasurePosition>& place)
    {
        if (!place)
            return nullptr;
        CMeasure& measure = *place->measure;
        if (!measure.IsVisible())
            measure.SetVisibleWithUndo(transaction, true);
        if (measure.RepeatsLast())
            DeleteRepeatSign(transaction, measure);
        // One bar is written out for the new event, unlike the whole count, which the sign may
        // continue to stand for.
        if (measure.GetSystem().GetMultiRestCount() != 0)
            WriteOutLongRest(transaction, measure.GetSystem(), 1);
        // Set together with the next two, after the signs for whole bars are gone and before the
        // new event exists. PutSignsBack relies on finding all three or none.
        waitingSigns.emplace(measure);
        notesOfSigns.emplace(measure);
        measureOfSigns = &measure;
        if (CRestChunk* rest = FindBarRest(measure))
            rest->GetVerticalEvent()->DeleteWithUndo(transaction); // Empty, it would still catch clicks.
        // A place at the very start is moved to 1, so the event never gets the position 0.
        return &InsertVerticalEvent(transaction, measure, std::max(place->position, 1));
    }

    // The left button writes the first voice of a tablature, the right one the second.
    int GetTablatureVoice() const { return leftButton ? 0 : 1; }

    // Collects the pointers before anything is changed. The selection holds chunks of many kinds,
    // and those that are not of the wanted type are passed over.
    template <class Chunk>
    std::vector<Chunk*> CollectSelected() const
    {
        std::vector<Chunk*> found;
        for (CChunk* chunk : context.GetSelection().chunks) {
            if (auto* wanted = dynamic_cast<Chunk*>(chunk))
                found.push_back(wanted);
        }
        return found;
    }

    // What is added to a note or a rest

    void PutHead()
    {
        // For a chord the position is asked for anew, with another flag than the one that
        // ToolClick has stored; a tablature takes the stored one.
        if (auto* stem = Clicked<CStemChunk>())
            notes.AddHead(*stem, context.NotePositionUnder(position, true));
        else if (auto* frets = Clicked<CTabulatureStemChunk>())
            notes.AddTabNote(*frets, notePosition);
    }

    void PutDots()
    {
        if (auto* chunk = Clicked<CDurationChunk>())
            notes.ChangeDots(*chunk, palette.GetActiveDots());
    }

    void PutAccidental()
    {
        // A trill carries its own accidental, so it is asked first. The parentheses and the
        // spacing below concern notes only.
        if (auto* trill = ClickedSpanner<CTrillChunkData>())
            return trill->ChangeTrillAccidental(transaction, AccidentalOf(tool));
        auto* note = Clicked<CNoteChunk>();
        if (note == nullptr)
            return;
        const EditLevel step(transaction, undo::InsertAccidental);
        uint8_t code = AccidentalOf(tool);
        if (palette.IsActive(PaletteParenthesis)) {
            // A sign that the note has already goes on being heard: it is an editor's. A new one only reminds.
            const bool changesNote = (note->GetAccidental() & ~CNoteChunk::Editorial) == code;
            // The editorial mark is masked out for the comparison. Clicking a sharp in parentheses
            // onto a note with a sharp, editorial or not, makes it editorial, and onto a note
            // without one it adds a sharp in parentheses.
            code |= changesNote ? CNoteChunk::Editorial : CNoteChunk::InParentheses;
        }
        note->SetAccidentalWithUndo(transaction, code);
        // A new sign needs room before its head, so the bar is spaced again within the same step.
        AutoSpace(transaction, note->GetMeasure()->GetSystem());
    }

    void PutArticulation(ArticulationKind kind)
    {
        auto* stem = Clicked<CStemChunk>();
        if (stem == nullptr)
            return;
        const EditLevel step(transaction, undo::ChangeArticulation);
        LayoutRenewal signs(context.GetActivePart()); // What stood at the notes makes way.
        // A selected chord stands for the whole selection. The side of the click, above or below
        // the middle of the clicked chord, is then used for all of them.
        if (stem->IsSelected())
            ScorePass(transaction, context.GetActivePart()).SetSelectedArticulation(kind, IsAboveMiddleOfItem());
        else
            stem->ApplyArticulationCommand(transaction, kind, IsAboveMiddleOfItem());
        signs.RunNearby(transaction);
    }

    void PutFermata()
    {
        if (auto* chunk = Clicked<CDurationChunk>()) {
            const EditLevel step(transaction, undo::InsertFermata);
            LayoutRenewal signs(context.GetActivePart());
            // The sign of the number tells the side: -1 is above, 1 below, and 0 would mean no
            // fermata.
            chunk->SetFermataWithUndo(transaction, WantsFermataAbove(*chunk) ? -1 : 1);
            signs.RunNearby(transaction);
        }
    }

    /// A click beyond the heads says the side. On them, the fermata goes where it belongs to their voice.
    bool WantsFermataAbove(const CDurationChunk& chunk) const
    {
        // If heads lie on a neighbouring staff, their positions can't be compared with the height
        // of the click, so the middle of the item decides.
        if (!chunk.IsAllOnOwnStaff())
            return IsAboveMiddleOfItem();
        // With heads from 2 to 6, a click higher than step 7 puts it above and one lower than step
        // 1 below. In between, the voice decides: below for the lower of two that sound together,
        // above otherwise.
        if (height > (chunk.GetTopNotePosition() + 1) * HeightOfStep)
            return true;
        return height >= (chunk.GetBottomNotePosition() - 1) * HeightOfStep && !IsLowerVoiceThere(chunk);
    }

    // Needs a clicked item. The callers make sure of it by finding a chunk under the pointer
    // first.
    bool IsAboveMiddleOfItem() const { return item->IsCentreBelow(height); }

    void PutTremolo(int32_t strokes)
    {
        auto* stem = Clicked<CStemChunk>();
        if (stem == nullptr)
            return;
        const EditLevel step(transaction, undo::InsertTremolo);
        CLongTremoloChunkData* tremolo = stem->GetTremoloData();
        // A partner is looked for only if the chord has no tremolo yet. With one, the click
        // changes nothing but the number of strokes.
        if (CStemChunk* partner = tremolo == nullptr ? stem->FindTremoloPartnerCandidate() : nullptr) {
            // Asked separately for each chord: if both hang on the same beam, it is gone after the
            // first, and the second has none left to delete.
            for (const CStemChunk* chord : {stem, partner}) {
                if (chord->HasBeam())
                    chord->GetBeam()->DeleteWithUndo(transaction);
            }
            tremolo = CLongTremoloChunkData::CreateWithUndo(transaction, *stem, *partner);
            // Creating it may fail and give null, so both the stem and the strokes are guarded.
            if (tremolo != nullptr)
                TurnStemOfTremolo(transaction, *tremolo);
            AutoSpace(transaction, stem->GetMeasure()->GetSystem());
        }
        // Reached with a new tremolo or an older one. The first of the tremolo commands stands for
        // one stroke, the next for two.
        if (tremolo != nullptr)
            tremolo->ChangeProperty(transaction, CLongTremoloChunkData::Strokes, strokes);
    }

    /// The right button puts ties on the other side than usual.
    void JoinWithNextNote()
    {
        auto* note = Clicked<CNoteChunk>();
        // Numbers can be joined by ties only, so for the other tools they are left null and fall
        // to the message below.
        auto* number = tool == PaletteTie ? Clicked<CTabulatureNoteChunk>() : nullptr;
        auto* stem = Clicked<CStemChunk>();
        if (stem == nullptr && note != nullptr && tool == PaletteGlissando)
            note->AddGlissando(transaction);
        else if (stem != nullptr || note != nullptr || number != nullptr) {
            const EditLevel step(transaction, undo::InsertTie);
            LayoutRenewal words(context.GetActivePart()); // A long tie hangs down to where they stood.
            // A clicked stem ties all heads of its chord, a head only itself. For a head, a usual
            // side below gives true with the left button and false with the right, and a usual
            // side above gives the reverse, so the right button turns either round.
            if (stem != nullptr)
                stem->TieAllNotes(transaction, !leftButton);
            else if (note != nullptr)
                note->TieToTargetWithUndo(transaction, hidden, note->TiesBelow() == leftButton);
            else
                number->CreateTieTo(transaction, *number->FindTieTarget(), hidden, !leftButton);
            words.RunNearby(transaction);
        }
        else if (line.GetStaff().IsTablature() && tool != PaletteGlissando)
            Tell(QObject::tr("A number is tied to the same one of the next chord. Others can be joined by a slur"));
    }

    // Barlines and whole bars

    void PutBarline()
    {
        // A clicked barline is changed in place. At a line break it is drawn at the end of one
        // line and at the start of the next, so the edit is told which of the two was hit.
        if (auto* barline = Clicked<CBarlineChunk>())
            signs.ChangeBarline(*barline, tool, item->Has(HitItem::LastBarline));
        else
            signs.InsertBarline(x, tool);
        context.ClearSelection(true);
    }

    void PutJump(CJumpChunk::Kind kind)
    {
        auto* barline = Clicked<CBarlineChunk>();
        // A barline takes each kind of jump once, so a second click with the same one changes
        // nothing.
        if (barline == nullptr || barline->HasJump(kind))
            return;
        // A model outside of the score, which carries the kind and the hidden state. A copy of it
        // goes to the barline, and the model ends with this method.
        CJumpChunk model(0, kind);
        model.SetHidden(hidden);
        const EditLevel step(transaction, undo::InsertJump);
        LayoutRenewal signs(context.GetActivePart()); // It stands over all that is at its barline.
        model.CopyToBarline(*barline, transaction);
        signs.RunForNewSigns(transaction);
    }

    void OpenEnding()
    {
        auto* barline = Clicked<CBarlineChunk>();
        if (barline == nullptr)
            return;
        CAltEndRepDlg dialog;
        // The dialog starts with the endings that begin here already, so that accepting it
        // unchanged keeps them.
        dialog.nEndingMask = barline->GetStartingEndings();
        if (dialog.RunModal() == answer::Ok) {
            const EditLevel step(transaction, undo::InsertEnding);
            LayoutRenewal lines(context.GetActivePart()); // The one above makes room for the bracket.
            const CBarlineChunk* before = barline->FindEndingStart();
            // With ending 1 open before and 2 chosen now, 1 < 2 and the first bracket is closed at
            // this barline. An ending with the same or a greater mask is not taken for its
            // forerunner, and one that is closed here already needs nothing.
            if (before != nullptr && before->GetStartingEndings() < dialog.nEndingMask && !barline->ClosesEnding())
                barline->SetEndingClosedWithUndo(transaction, true); // The next ending begins where that one ends.
            barline->SetEndingNumbersWithUndo(transaction, dialog.nEndingMask);
            lines.RunNearby(transaction);
        }
        // The end of a bracket is usually set next. CloseEnding switches back, so endings can be
        // put one after the other without a visit to the palette.
        palette.SelectCommand(PaletteEndingClose);
    }

    void CloseEnding()
    {
        if (auto* barline = Clicked<CBarlineChunk>()) {
            const EditLevel step(transaction, undo::InsertEnding);
            LayoutRenewal lines(context.GetActivePart());
            barline->SetEndingClosedWithUndo(transaction, true);
            lines.RunNearby(transaction);
            palette.SelectCommand(PaletteEndingOpen);
        }
    }

    void PutSignForWholeBar()
    {
        CMeasure* measure = FindMeasureWithinLines();
        if (measure == nullptr)
            return;
        // A long rest refuses a bar with notes in any staff, as it stands for all of them.
        // Otherwise it takes in as many empty bars as it finds, up to the chosen number, and tells
        // how many these were. A repeat sign needs a bar before it, and is not put into a long
        // rest.
        if (tool == PaletteMultiMeasureRest && HasNotes(measure->GetSystem()))
            Tell(QObject::tr("There are notes in this measure"));
        else if (tool == PaletteMultiMeasureRest)
            Tell(QObject::tr("Empty measures that it takes in: %1")
                     .arg(PutLongRest(transaction, measure->GetSystem(), palette.customValues.measureCount)));
        else if (measure->GetSystem().GetIndex() == 0)
            Tell(QObject::tr("There is no measure before this one that it could repeat"));
        else if (measure->GetSystem().GetMultiRestCount() == 0)
            measure->MakeRepeatLastWithUndo(transaction);
    }

    void PutGuitarChord()
    {
        if (auto* symbol = Clicked<CGuitarChordChunk>())
            signs.EditGuitarChord(*symbol, leftButton);
        else
            signs.InsertGuitarChord(x);
    }

    // What only begins with the click

    void BeginRange()
    {
        // A click on a pedal line adds a step to it. Elsewhere the left button only begins to draw
        // a range, and the symbol is not made in this call.
        if (auto* pedal = ClickedSpanner<CLongPedalChunkData>()) {
            const EditLevel step(transaction, undo::InsertPedal);
            pedal->InsertStepWithUndo(transaction, *context.FindPlaceAt(x, true));
        }
        else if (leftButton) {
            context.BeginRangeBand(position);
        }
    }

    void TypeText(RecordTag tag)
    {
        if (!leftButton)
            return;
        // An existing text is opened before a new one is thought of. With the tool for plain texts
        // the click may also mean a syllable or a heading; rehearsal marks skip both of these
        // questions.
        if (auto* text = Clicked<CTextChunk>())
            typing.OpenText(position.device, *text);
        else if (tag == tags::Text && EditWordsAtClick(context, position))
            return;
        else if (tag == tags::Text && line.IsOssia())
            typing.RefuseClick(QObject::tr("An ossia has no texts of its own"));
        else
            typing.OpenNewText(position, tag);
    }

    void TypeLyric()
    {
        // A syllable under the pointer is opened by the condition itself, and then there is
        // nothing more to do.
        if (!leftButton || typing.OpenSyllable(position))
            return;
        if (auto* event = Clicked<CVerticalEventChunk>()) {
            const int verse = typing.FindVerseToType(*event, position);
            typing.TypeBelow(*event, verse, FindVoiceAt(*event, notePosition));
        }
        // Asked at the end, because there may have been no event under the pointer, and also with
        // one no editor need have opened.
        if (!typing.IsEditingText())
            typing.RefuseClick(QObject::tr("There is no note here to sing the words on"));
    }

    // Without a symbol, in the mode for hidden ones

    void AskForSymbol() const { Tell(QObject::tr("Choose a symbol first, or hold Shift to drag one")); }

    void Tell(const QString& message) const { context.GetView().ShowMessage(message); }

    void ToggleHidden()
    {
        if (item == nullptr)
            return;
        const EditLevel step(transaction, undo::ShowOrHideElement);
        // Decided once from the clicked chunk, before anything is changed, so that a spanner or a
        // chord gets one state as a whole.
        const bool hide = !item->GetChunk().IsHidden();
        // The kinds that hide more than themselves are asked first. A single head has no state of
        // its own here: its whole chord is hidden. What matches no branch stays visible, and its
        // step changes nothing.
        if (auto* spanner = ClickedSpanner<CLongChunkData>())
            spanner->HideWithUndo(transaction, hide);
        else if (auto* chordOrRest = Clicked<CDurationChunk>())
            chordOrRest->HideWithUndo(transaction, hide);
        else if (auto* note = Clicked<CNoteChunk>())
            note->GetStem()->HideWithUndo(transaction, hide);
        else if (auto* metre = Clicked<CTimeSignatureChunk>())
            metre->SetHiddenWithUndo(transaction, hide);
        else if (auto* key = Clicked<CKeySignatureChunk>())
            key->SetHiddenWithUndo(transaction, hide);
        else if (CanBeHidden(item->GetChunk().tag))
            Clicked<CMeasureChunk>()->SetHiddenWithUndo(transaction, hide);
    }

    ScoreTyping& typing;
    NoteEdits notes;
    SignEdits signs;
    // Filled together with the next two by InsertEvent and used by PutSignsBack. If this one is
    // set, the others are as well.
    std::optional<SignsBeforeNotes> waitingSigns;
    std::optional<NotesOfSigns> notesOfSigns;
    const CMeasure* measureOfSigns = nullptr;
    // Fixed for the whole click, like the mode for hidden elements, so that all steps of one edit
    // see the same.
    const bool leftButton;
    const bool hidden;
};

} // namespace

bool EditWordsAtClick(ScoreContext& context, const ViewPosition& position)
{
    // A syllable goes before a heading. The result tells the caller whether the click has been
    // used, so that it does not open a new text there as well.
    if (context.GetTyping().OpenSyllable(position))
        return true;
    // The headings are looked up in the coordinates of their page, so the origin of the page is
    // taken off first.
    const auto heading = context.GetCurrentPage().HeadingAt(position.logical - context.GetPageOrigin());
    if (heading)
        EditHeading(context, heading == ScorePage::Heading::Composer);
    return heading.has_value();
}

void InsertAtClick(ScoreContext& context, const ViewPosition& position, bool leftButton)
{
    if (!context.MayEdit() || context.GetCurrentStaffLine() == nullptr)
        return;
    InsertClick(context, position, leftButton).Run();
    // While a range is being drawn or a text is typed, the edit is not finished, and the refresh
    // is left out.
    if (!context.HasRubberBand() && !context.GetTyping().IsEditingText())
        context.RefreshIfChanged();
}

// Taking the tool from a symbol of the score

void PickToolAtClick(ScoreContext& context, const ViewPosition& position)
{
    // Chooses on the palettes what the clicked symbol consists of. Values that a command alone
    // does not tell, such as the numbers of a metre or tuplet or the length of a long rest, are
    // stored before the command is chosen.
    PaletteManager& palette = Palette();
    std::vector<CommandId> picked;
    CustomValues& custom = palette.customValues;
    if (const HitItem* item = context.GetHotItem()) {
        const CChunk& chunk = item->GetChunk();
        // The command of the symbol itself stands first and decides below whether anything is
        // picked. The others are 0 where there is no beam, stem, dot or head to speak of.
        picked = {chunk.GetCommandIdAt(*item), chunk.GetBeamCommandId(*item), chunk.GetStemCommandId(*item),
                  chunk.GetDotsCommandId(*item), chunk.GetNoteHeadCommandId(*item)};
        // The command tells the type of the chunk, which is what makes the static casts in this
        // branch valid. The same goes for the custom tuplet below.
        if (picked.front() == PaletteCustomTime) {
            custom.numerator = uint16_t(static_cast<const CTimeSignatureChunk&>(chunk).GetSignature().numerator);
            custom.denominator = uint16_t(static_cast<const CTimeSignatureChunk&>(chunk).GetSignature().denominator);
        }
        else if (const auto* symbol = dynamic_cast<const CGuitarChordChunk*>(&chunk)) {
            GetLastEditedChord().SetChord(symbol->GetChord(), symbol->GetAppearance());
        }
        else if (picked.front() == PaletteCustomTuplet) {
            const auto& tuplet = static_cast<const CTupletChunkData&>(static_cast<const CLongChunk&>(chunk).GetData());
            custom.divisions = uint16_t(tuplet.GetActualCount());
            custom.value = uint16_t(tuplet.GetNormalCount());
        }
    }
    else if (const auto place = context.FindPlaceAt(position.logical.x); place && place->measure->RepeatsLast()) {
        // No symbol was hit, but the measure under the pointer is filled by a sign for the whole
        // bar. A repeat sign is asked for before a long rest.
        picked = {PaletteRepeatMeasure};
    }
    else if (place && place->measure->GetSystem().GetMultiRestCount() != 0) {
        custom.measureCount = uint16_t(place->measure->GetSystem().GetMultiRestCount());
        picked = {PaletteMultiMeasureRest};
    }
    // Returning before the palettes are cleared keeps the present choice when the click finds
    // nothing to pick.
    if (picked.empty() || picked.front() == 0)
        return;

    // The mode is on while the old choice is cleared and the new ones are made, and must be taken
    // off again below. A return in between would leave it set.
    palette.SetModeBits(0, editmode::UpdatingPalette);
    palette.ClearSelection(true);
    // Several commands may come from one symbol, such as a note with its dots and its beam, so the
    // choice was cleared once before the loop and not for each of them.
    for (const CommandId command : picked) {
        if (command != 0)
            ChooseSymbol(context, command);
    }
    palette.SetModeBits(editmode::UpdatingPalette, 0);
    // The cursor is refreshed once at the end, when the palettes hold the complete choice.
    context.GetView().RefreshToolCursor();
    PaletteWindows::Instance().AutoOpenSymbolSelector();
}

} // namespace vx
