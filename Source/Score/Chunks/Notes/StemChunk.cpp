/*
 * Keeps the notes of a chord in order from low to high, and works out from them on which side of
 * the stem each head goes, where the stem ends and how much room the chord takes. A change to the
 * notes runs through sorting, spreading the heads and a new layout, in this order, because each
 * step uses what the one before has stored. The stem has a stored length of its own, and a height
 * from its beam that overrides it while there is one. In files a chord only names its notes; they
 * are fetched by id once everything is loaded.
 */
#include "Score/Chunks/Notes/StemChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

constexpr int32_t NewStemLength = 7 * HeightOfStep;
/// A stem may end on another staff, and then its length holds the difference of the two staff flags.
constexpr int32_t LongestStem = HeightFlags;

/// Returns how far flags hang back from the end of the stem.
int32_t FlagHeight(int32_t durationCode) { return (6 + (durationCode - duration::Eighth) / 2) * HeightOfStep; }

/// Returns how much longer a stem must be that meets its beams from their outer side, to reach through all of them.
int32_t BeamDepth(int32_t durationCode, bool grace)
{
    // An eighth gives 375 - 188 = 187 and a 16th 750 - 188 = 562, or 281 for a grace note. A
    // quarter comes out below 0, which GetStemLength raises to 0.
    constexpr int32_t BeamDistance = 375;
    constexpr int32_t BeamGap = 188;
    const int32_t depth = std::max(durationCode - duration::Quarter, 0) * BeamDistance - BeamGap;
    return grace ? depth / 2 : depth;
}

bool AllowsSharedHeads(const CVerticalEventChunk* event)
{
    // A chord that is not yet in a score has no settings to ask, and sharing is then allowed.
    const CPart* part = event == nullptr ? nullptr : event->GetPart();
    const CScore* score = part == nullptr ? nullptr : part->GetScore();
    return score == nullptr || score->GetDocument().GetPageBool(setting::OverlapNotes);
}

} // namespace

CStemChunk::CStemChunk(int32_t id, int32_t durationCode, int32_t dots)
    : CDurationChunk(tags::Stem, id, durationCode, dots), articulations(std::make_unique<StemArticulations>()),
      stemLength(durationCode < duration::Half ? 0 : NewStemLength)
{}

CStemChunk::~CStemChunk()
{
    // The tremolo names its stems, so a chord that goes has to sign off there first.
    if (tremolo != nullptr)
        tremolo->RemoveStem(*this);
}

// Notes

CNoteChunk& CStemChunk::AddNote(std::unique_ptr<CNoteChunk> note)
{
    // The reference is to the note itself and not to its place in the list, so it stays valid when
    // ResortNotes moves the pointers around.
    CNoteChunk& added = notes.Add(std::move(note));
    added.SetStem(this);
    ResortNotes();
    return added;
}

// Hands the note to the caller, without a stem. A note that is not in this chord gives null and
// changes nothing.
std::unique_ptr<CNoteChunk> CStemChunk::RemoveNote(CNoteChunk& note)
{
    const int index = IndexOfNote(note);
    if (index < 0)
        return nullptr;
    std::unique_ptr<CNoteChunk> removed = notes.Remove(static_cast<size_t>(index));
    removed->SetStem(nullptr);
    ResortNotes();
    return removed;
}

void CStemChunk::ResortNotes()
{
    // SpreadHeads compares each note with its neighbour in the list, so the sorting has to come
    // first.
    SortNotes();
    SpreadHeads();
    Relayout();
}

void CStemChunk::RecalculateLayout()
{
    SortNotes();
    SpreadHeads();
    if (GetVerticalEvent() != nullptr)
        GetVerticalEvent()->PlaceVoices();
}

/// The ids decide between notes on one step, so that an undo brings back their order.
void CStemChunk::SortNotes()
{
    std::sort(notes.begin(), notes.end(), [](const auto& a, const auto& b) {
        return std::pair(a->GetPosition(), a->GetId()) < std::pair(b->GetPosition(), b->GetId());
    });
    // Without notes both keep their last values, so they mean something only while the chord has
    // notes; SharesHeadsWith checks that before it uses them.
    if (!notes.empty()) {
        lowestNote = notes.front()->GetPosition();
        highestNote = notes.back()->GetPosition();
    }
    // Lets GetNoteOverhang skip the notes of a chord without accidentals. It is as old as the last
    // sorting.
    hasAccidentals = std::any_of(notes.begin(), notes.end(),
                                 [](const auto& note) { return note->GetAccidental() != CNoteChunk::NoAccidental; });
}

namespace {

/// Goes through notes towards the end of their stem, and pushes over each head that would touch the one before.
class HeadSpreader
{
public:
    explicit HeadSpreader(bool down) : down(down) {}

    void Put(CNoteChunk& note)
    {
        // Only a head whose predecessor kept its place can be pushed over, so the heads of a
        // cluster alternate. With the stem up, positions 10, 11, 12 and 14 go left, right, left,
        // left. A distance of 0, two notes on one step, counts as touching too.
        displaced = !displaced && before != nullptr && std::abs(note.GetPosition() - before->GetPosition()) <= 1;
        // The usual side is the left one for a stem that points up and the right one for a stem
        // that points down; a displaced head gets the opposite.
        note.SetLeftOfStem(down == displaced);
        before = &note;
    }

private:
    const bool down;
    bool displaced = false;
    const CNoteChunk* before = nullptr;
};

} // namespace

void CStemChunk::SpreadHeads()
{
    HeadSpreader spreader(IsStemDown());
    // The walk starts at the note farthest from the stem's end: the lowest one with the stem up,
    // the highest one with the stem down.
    for (size_t i = 0; i < notes.size(); ++i)
        spreader.Put(*notes[IsStemDown() ? notes.size() - 1 - i : i]);
    FindColumns();
}

// Spreads the heads of several chords as if they were one. The list must not be empty, and the
// first chord's direction holds for all of them.
void CStemChunk::SpreadHeads(const VoiceList<CStemChunk>& chords)
{
    const bool down = chords.front()->IsStemDown();
    std::vector<CNoteChunk*> all;
    for (const CStemChunk* chord : chords) {
        for (const auto& note : chord->notes)
            all.push_back(note.get());
    }
    // The sort is stable, so notes on one step stay in the order of their chords and the result
    // does not change from one run to the next.
    std::stable_sort(all.begin(), all.end(), [down](const CNoteChunk* a, const CNoteChunk* b) {
        return down ? a->GetPosition() > b->GetPosition() : a->GetPosition() < b->GetPosition();
    });
    HeadSpreader spreader(down);
    for (CNoteChunk* note : all)
        spreader.Put(*note);
    // Each chord looks at its own notes again, since a column that the group fills may hold none
    // of them.
    for (CStemChunk* chord : chords)
        chord->FindColumns();
}

void CStemChunk::FindColumns()
{
    // GetX and GetHeadOffset work with these two flags, so this has to follow each change of the
    // heads' sides.
    hasLeftColumn = hasRightColumn = false;
    for (const auto& note : notes)
        (note->IsLeftOfStem() ? hasLeftColumn : hasRightColumn) = true;
}

CNoteChunk* CStemChunk::GetNote(size_t index) const { return index < notes.size() ? notes[index].get() : nullptr; }

CNoteBaseChunk* CStemChunk::GetFirstNote() const { return GetNote(0); }

CNoteBaseChunk* CStemChunk::GetLastNote() const { return notes.empty() ? nullptr : notes.back().get(); }

CNoteBaseChunk* CStemChunk::GetNextNote(const CNoteBaseChunk* after) const
{
    // Null asks for the first note. After the last one the index equals the number of notes, and
    // GetNote ends the walk with null.
    return GetNote(after == nullptr ? 0 : IndexOfNote(static_cast<const CNoteChunk&>(*after)) + 1);
}

int CStemChunk::IndexOfNote(const CNoteChunk& note) const
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& own) { return own.get() == &note; });
    return found == notes.end() ? -1 : static_cast<int>(found - notes.begin());
}

CNoteChunk* CStemChunk::FindNoteAt(int32_t notePosition) const
{
    // The binary search relies on the order that SortNotes made. Of several notes on this step it
    // finds the one with the lowest id.
    const auto found = std::partition_point(notes.begin(), notes.end(),
                                            [&](const auto& note) { return note->GetPosition() < notePosition; });
    return found != notes.end() && (*found)->GetPosition() == notePosition ? found->get() : nullptr;
}

CNoteChunk* CStemChunk::FindNoteByKey(int key) const
{
    // The keys need not rise with the positions: B sharp stands one step below C flat but sounds
    // higher. So this tries the notes one by one.
    const auto found =
        std::find_if(notes.begin(), notes.end(), [&](const auto& note) { return note->GetMidiKey() == key; });
    return found == notes.end() ? nullptr : found->get();
}

CChunk* CStemChunk::FindChild(int32_t id) const
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& note) { return note->GetId() == id; });
    return found == notes.end() ? nullptr : found->get();
}

NearestNote CStemChunk::FindNoteNear(const ArcEnd& end) const
{
    NearestNote nearest;
    for (const auto& note : notes) {
        const std::optional<int64_t> distance = note->IsNearRecognisedPoint(end);
        // With equal distances the lower note stays, as only a smaller distance replaces it.
        if (distance && *distance < nearest.squaredDistance)
            nearest = {note.get(), *distance};
    }
    return nearest;
}

RecogRect CStemChunk::GetRecogRect() const
{
    RecogRect all = CDurationChunk::GetRecogRect();
    for (const auto& note : notes)
        all.Unite(note->GetRecogRect());
    return all;
}

// What joins it with other chords

bool CStemChunk::HasTieOut() const
{
    return std::any_of(notes.begin(), notes.end(), [](const auto& note) { return note->GetOutgoingTie() != nullptr; });
}

// Returns the one chord that all ties on this side lead to. Notes without a tie are passed over,
// but a tie without a note at its other end, or ties to two different chords, give null.
CDurationChunk* CStemChunk::GetTiedStem(bool outgoing) const
{
    CStemChunk* tied = nullptr;
    for (const auto& note : notes) {
        if ((outgoing ? note->GetOutgoingTie() : note->GetIncomingTie()) == nullptr)
            continue;
        const CNoteChunk* other = outgoing ? note->GetNextTiedNote() : note->GetPrevTiedNote();
        if (other == nullptr || (tied != nullptr && tied != other->GetStem()))
            return nullptr;
        tied = other->GetStem();
    }
    return tied;
}

int CStemChunk::GetOctaveShift() const
{
    int octaves = 0;
    for (const CLongChunkData* spanner : GetSpanners()) {
        // The lines add up, so one up and one down cancel each other.
        if (spanner->tag == tags::OctaveLine)
            octaves += spanner->GetKind() == CAll8ChunkData::OctaveUp ? 1 : -1;
    }
    return octaves;
}

CStemChunk* CStemChunk::FindTremoloPartnerCandidate() const
{
    // A rest that follows in the voice fails the cast, and there is no candidate then.
    auto* next = dynamic_cast<CStemChunk*>(FindVoiceNeighbour(*this, GetVoice(), true));
    const auto isFree = [](const CStemChunk& stem) {
        return stem.GetGraceKind() == 0 && stem.tremolo == nullptr &&
               (stem.GetDurationCode() < duration::Eighth || !stem.HasBeam());
    };
    // Over a barline, it would draw the chord of the next bar into this one.
    const bool suits = next != nullptr && next->GetMeasure() == GetMeasure() && isFree(*this) && isFree(*next) &&
                       next->GetDurationCode() == GetDurationCode() && next->GetDots() == GetDots();
    return suits ? next : nullptr;
}

CDurationChunk* FindVoiceNeighbour(const CDurationChunk& chunk, int voice, bool forward)
{
    const CDurationChunk* from = &chunk;
    // The starting chunk belongs to the first measure only, so the further ones are searched with
    // null in its place.
    for (const CMeasure* measure = chunk.GetMeasure(); measure != nullptr; from = nullptr) {
        if (auto* found = forward ? measure->GetNextVoiceChunk(from, voice) : measure->GetPrevVoiceChunk(from, voice))
            return found;
        measure = forward ? measure->GetNextSystemMeasure() : measure->GetPrevSystemMeasure();
    }
    return nullptr;
}

// Finds the chunk that begins just where this one ends, within the tolerance. Those that begin
// earlier are passed over, and the first later one decides: after a gap the result is null. The
// chunk must be in a measure.
CDurationChunk* FindVoiceSuccessor(const CDurationChunk& chunk, int voice)
{
    const CMeasure& measure = *chunk.GetMeasure();
    const int32_t end = chunk.GetStartTime() + chunk.GetLength(true);
    for (CDurationChunk* next = FindVoiceNeighbour(chunk, voice, true); next != nullptr;
         next = FindVoiceNeighbour(*next, voice, true)) {
        const bool isInNextMeasure = next->GetMeasure() == measure.GetNextSystemMeasure();
        if (!isInNextMeasure && next->GetMeasure() != &measure)
            return nullptr;
        // Start times count from their own measure. If a measure is 1920 long and its last chord
        // lasts from 1440 to 1920, a chunk at 0 in the next measure counts as 1920 and fits.
        const int32_t start = next->GetStartTime() + (isInNextMeasure ? measure.GetContentLength() : 0);
        if (start >= end - TimedVoice::Tolerance)
            return start <= end + TimedVoice::Tolerance ? next : nullptr;
    }
    return nullptr;
}

// Its width

int32_t CStemChunk::GetHeadWidth(int32_t glyphUnit) const { return HeadWidth(glyphUnit, GetGraceKind() != 0); }

// Returns where the stem's chord stands: a left column moves it one head to the right, and the
// shift adds fractions of a head. Where heads touch, half of one such fraction is taken off again.
// A negative unit stands for the line spacing of the measure's row.
int32_t CStemChunk::GetX(int32_t glyphUnit) const
{
    if (GetMeasure() == nullptr)
        return 0;
    const int32_t head = GetHeadWidth(glyphUnit < 0 ? GetMeasure()->GetRowLineSpacing() : glyphUnit);
    return GetVerticalEvent()->GetLinearX() + (hasLeftColumn ? head : 0) + head * GetShift() / HeadQuarters -
           (touchesHeads ? head / (2 * HeadQuarters) : 0);
}

int32_t CStemChunk::GetNoteOverhang() const
{
    int32_t overhang = 0;
    if (!hasAccidentals)
        return overhang;
    for (const auto& note : notes) {
        // A width of 300 with the accidental at 100 sticks out by 200. The largest value counts,
        // and it never falls below 0.
        if (const int width = note->GetAccidentalExtents().width; width != 0)
            overhang = std::max(overhang, width - note->GetAccidentalX());
    }
    return overhang;
}

int32_t CStemChunk::GetHeadOffset() const
{
    // A flag takes the room of a right column, so the two together count once.
    return GetShift() + (hasLeftColumn ? HeadQuarters : 0) + (hasRightColumn || ShowsFlag() ? HeadQuarters : 0);
}

bool CStemChunk::SharesHeadsWith(const CStemChunk& other) const
{
    // The ranges of the two chords have to overlap: 10 to 14 and 14 to 18 do, 10 to 13 and 14 to
    // 18 do not.
    return IsStemDown() != other.IsStemDown() && IsNonEmpty() && other.IsNonEmpty() &&
           lowestNote <= other.highestNote && other.lowestNote <= highestNote && CanShareHeadWith(other);
}

bool CStemChunk::CanShareHeadWith(const CStemChunk& other) const
{
    const int32_t code = GetDurationCode();
    const int32_t otherCode = other.GetDurationCode();
    const bool areBlack = code > duration::Half && otherCode > duration::Half;
    // A held note that is also the first one of a quick figure has its dot beside their head: flags and beams tell them
    // apart.
    const bool haveDots =
        GetDots() == other.GetDots() || (areBlack && code != otherCode && (GetDots() == 0 || other.GetDots() == 0));
    const bool looksAlike = (areBlack || (code == duration::Half && otherCode == duration::Half)) && haveDots;
    return looksAlike && AllowsSharedHeads(GetVerticalEvent());
}

// The stem

int32_t CStemChunk::GetSignedLength() const { return GetDurationCode() < duration::Half ? 0 : stemLength; }

int32_t CStemChunk::EndOfLength(int32_t length) const
{
    // For notes from step 10 to step 14, a length of 7 steps ends at step 21 and one of -7 steps
    // at step 3.
    return (length > 0 ? highestNote : lowestNote) * HeightOfStep + length;
}

/// A beam that runs through the chord leaves the stem its stored direction.
int32_t CStemChunk::GetLengthToBeam() const
{
    if (beamHeight == NoHeight || GetDurationCode() < duration::Half)
        return GetSignedLength();
    const int32_t up = beamHeight - highestNote * HeightOfStep;
    const int32_t down = beamHeight - lowestNote * HeightOfStep;
    // A beam above the highest note gives a positive length and one below the lowest note a
    // negative one. In between only the direction is left to tell, which the 1 or 0 below does.
    if (up > 0 || down < 0)
        return up > 0 ? up : down;
    return stemLength > 0 ? 1 : 0;
}

int32_t CStemChunk::GetStemLength() const
{
    const int32_t length = GetLengthToBeam();
    // A beam height is there only as long as there is a beam: SetStemEnd takes none without one,
    // and SetBeam clears it. Where the beam and this stem point the same way, the stem ends at the
    // height as it is.
    if (beamHeight == NoHeight || GetDurationCode() < duration::Half || GetBeam()->IsStemDown() == (length <= 0))
        return length;
    const int32_t depth = std::max(BeamDepth(GetDurationCode(), GetGraceKind() != 0), 0);
    return length > 0 ? length + depth : length - depth;
}

int32_t CStemChunk::GetUsualLength() const
{
    // Up to a 16th the length is 7 steps, a 32nd gets 8.5 and a 64th 10; grace notes get half. The
    // result has no direction and is always that of a stem pointing up.
    constexpr int32_t PerFurtherFlag = HeightOfStep * 3 / 2;
    if (GetDurationCode() < duration::Half)
        return 0;
    const int32_t length = NewStemLength + std::max(GetDurationCode() - duration::Sixteenth, 0) * PerFurtherFlag;
    return GetGraceKind() != 0 ? length / 2 : length;
}

void CStemChunk::SetStemLength(int32_t length)
{
    stemLength = std::clamp(length, -LongestStem, LongestStem);
    // A new sign turns the stem, and the heads then belong on other sides.
    SpreadHeads();
    Relayout();
}

/// Returns where the stems of all voices stand that begin together with this one.
static std::array<int32_t, CVerticalEventChunk::VoiceCount> FindStemsOfEvent(const CStemChunk& stem)
{
    // Empty voices stay at 0, and so do all of them while the stem is in no event.
    std::array<int32_t, CVerticalEventChunk::VoiceCount> places = {};
    for (int voice = 0; stem.GetVerticalEvent() != nullptr && voice < CVerticalEventChunk::VoiceCount; ++voice) {
        if (const CDurationChunk* chunk = stem.GetVerticalEvent()->GetVoiceChunk(voice))
            places[voice] = chunk->GetX();
    }
    return places;
}

bool CStemChunk::SetStemEnd(int32_t height)
{
    const int32_t bounded = std::clamp(height, 0, LongestStem);
    // An unchanged height ends here, which spares the layout and tells the caller that nothing
    // moved.
    if (!HasBeam() || beamHeight == bounded)
        return false;
    const auto before = FindStemsOfEvent(*this);
    beamHeight = bounded;
    RecalculateLayout();
    // Without an event both lists are all 0, so the measure is asked only when there is one.
    if (FindStemsOfEvent(*this) != before)
        GetMeasure()->GetSystem().SpannersAreOutdated();
    return true;
}

void CStemChunk::SetBeam(CBeamChunkData* newBeam)
{
    CDurationChunk::SetBeam(newBeam);
    // The height came from the old beam. Until SetStemEnd brings a new one, the stored length
    // counts again; it may point the other way, so the heads are spread anew.
    beamHeight = NoHeight;
    SpreadHeads();
}

int32_t CStemChunk::GetTop(bool withoutBeam) const
{
    // A stem that points down has a negative length and adds nothing here; the highest note is the
    // top then.
    return highestNote * HeightOfStep + std::max(withoutBeam ? GetSignedLength() : GetStemLength(), 0);
}

int32_t CStemChunk::GetBottom(bool withoutBeam) const
{
    return lowestNote * HeightOfStep + std::min(withoutBeam ? GetSignedLength() : GetStemLength(), 0);
}

int32_t CStemChunk::GetFlagTop() const
{
    if (GetDurationCode() < duration::Eighth)
        return 0;
    // Flags hang from the end of the stem back towards the heads. With the stem down its end is
    // the bottom, so their top lies one flag height above it: 6 steps for an eighth or a 16th, 7
    // for a 32nd.
    return IsStemDown() ? GetBottom() + FlagHeight(GetDurationCode()) : GetTop();
}

int32_t CStemChunk::GetFlagBottom() const
{
    return GetDurationCode() < duration::Eighth ? 0 : GetFlagTop() - FlagHeight(GetDurationCode());
}

// Its values

uint8_t CStemChunk::GetGraceKind() const
{
    // Grace notes are a matter of the whole event, so a chord outside of one counts as a normal
    // one.
    return GetVerticalEvent() == nullptr ? CVerticalEventChunk::NoGrace : GetVerticalEvent()->GetGraceKind();
}

void CStemChunk::SetArticulations(const StemArticulations& marks)
{
    *articulations = marks;
    Relayout();
}

namespace {

uint8_t StemArticulations::*PercentOf(int param)
{
    const int index = param - CStemChunk::StaccatoPercent; // MarkPercents has them in this order.
    // Other parameters give null, also those below StaccatoPercent, whose index is negative.
    // GetParam and SetParam leave these to the base class.
    return index >= 0 && index < int(std::size(MarkPercents)) ? MarkPercents[index].percent : nullptr;
}

} // namespace

int32_t CStemChunk::GetParam(int param) const
{
    return PercentOf(param) == nullptr ? CDurationChunk::GetParam(param) : articulations.get()->*PercentOf(param);
}

void CStemChunk::SetParam(int param, int32_t value)
{
    if (PercentOf(param) == nullptr)
        CDurationChunk::SetParam(param, value);
    else
        articulations.get()->*PercentOf(param) = static_cast<uint8_t>(value);
    ResortNotes(); // a whole note has its heads on the other side
}

// Selection

void CStemChunk::Select()
{
    selected = true;
    for (const auto& note : notes)
        note->Select();
}

void CStemChunk::Deselect()
{
    selected = false;
    for (const auto& note : notes)
        note->Deselect();
}

void CStemChunk::ClearHighlight()
{
    Unhighlight();
    for (const auto& note : notes)
        note->Unhighlight();
}

void CStemChunk::SetMarked(bool on)
{
    marked = on;
    for (const auto& note : notes)
        note->SetMarked(on);
}

// Records

void CStemChunk::ReadBody(CEnfInStream& stream)
{
    CDurationChunk::ReadBody(stream);
    articulations->Read(stream);
    // The same limit as in SetStemLength, so that a file cannot bring in a longer stem.
    stemLength = std::clamp(stream.Read<int32_t>(), -LongestStem, LongestStem);
    if (stream.GetVersion() >= 519)
        hookDirection = stream.Read<uint8_t>();
    // Only the ids are known here, as the notes have records of their own. ResolveLinks fetches
    // them later.
    SetLinks(NoteIds, stream.ReadIntArray());
    stream.ReadIntArray(); // its beam and its tremolo, which name their stems themselves
}

void CStemChunk::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(NoteIds)) {
        // An id without a matching note is left out. The chord takes over each note that it finds.
        if (auto note = loaded.Take<CNoteChunk>(id, *this))
            notes.Add(std::move(note)).SetStem(this);
    }
    // Once is enough, after the last note. The heads are not spread here; RecalculateLayout does
    // that.
    SortNotes();
}

void CStemChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CDurationChunk::WriteBody(stream, markedOnly);
    articulations->Write(stream);
    stream.Write<int32_t>(stemLength);
    stream.Write<uint8_t>(hookDirection);
    stream.WriteCount(notes.size());
    for (const auto& note : notes)
        stream.Write<int32_t>(note->GetId());
    // This is the count of the second list, 0 to 2, and ReadBody reads past the list to reach what
    // follows.
    stream.Write<uint16_t>((GetBeam() != nullptr) + (tremolo != nullptr));
    if (GetBeam() != nullptr)
        stream.Write<int32_t>(GetBeam()->GetId());
    if (tremolo != nullptr)
        stream.Write<int32_t>(tremolo->GetId());
}

void CStemChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    // The body holds just the ids, so the notes themselves follow as records of their own.
    for (const auto& note : notes)
        note->Write(stream, markedOnly);
}

void CStemChunk::CollectInto(ScoreObjectList& list)
{
    // The notes go into the list before their chord.
    for (const auto& note : notes)
        note->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
