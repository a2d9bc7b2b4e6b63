/*
 * Holds what chords and rests share: their value and dots, their place in a voice, and the beams,
 * tuplets and tremolos over them. Lengths come from the value, then the tuplets, then the halving
 * for a tremolo; ApplyTuplets does this in whole duration units, FindQuarters as a fraction.
 * Changes made through SetDuration and SetParam end in Relayout, which updates the event before it
 * tells the measure. A chunk may stand in no event, in which case the position and the start time
 * are 0.
 */
#include "Score/Chunks/Notes/DurationChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"

#include <algorithm>
#include <numeric>

namespace vx {

namespace {

constexpr int64_t LargestProduct = 1 << 28; // Nested tuplets of a damaged file multiply up to here and no further.

// Bounding after each factor keeps the next product within 64 bits, but a fraction that reaches
// the bound is no longer exact.
int32_t Bounded(int64_t product) { return static_cast<int32_t>(std::min(product, LargestProduct)); }

/// So many parts of a quarter note, in lowest terms.
struct Quarters
{
    int64_t count;
    int64_t unit; ///< how many parts a quarter note has
};

/// Returns the length of a chunk in its tuplets, or of its half of a tremolo.
Quarters FindQuarters(const CDurationChunk& chunk)
{
    const int shorter = chunk.GetDurationCode() - duration::Quarter;
    const int dots = chunk.GetDots();
    // With d dots the numerator is 1, 3 or 7 for d = 0, 1 or 2, over a power of two. A dotted
    // eighth has shorter = 1 and dots = 1, which gives 3 over 4. Values longer than a quarter
    // shift the numerator instead.
    Quarters length = {((int64_t{2} << dots) - 1) << std::max(-shorter, 0),
                       int64_t{1} << (dots + std::max(shorter, 0))};
    const auto scale = [&](int64_t normal, int64_t actual) {
        const int64_t common = std::gcd(length.count * normal, length.unit * actual);
        length = {Bounded(length.count * normal / common), Bounded(length.unit * actual / common)};
    };
    // An eighth in a triplet, 2 in the time of 3, goes from 1/2 to 2/6 and is reduced to 1/3.
    for (size_t i = 0; const CTupletChunkData* tuplet = chunk.GetTuplet(i); ++i)
        scale(tuplet->GetNormalCount(), tuplet->GetActualCount());
    // This runs with 1 and 1 as well, because it also reduces the fraction: a dotted half starts
    // as 6/2 and becomes 3/1 here.
    scale(1, chunk.IsTremoloPart() ? 2 : 1);
    return length;
}

} // namespace

CDurationChunk::CDurationChunk(RecordTag tag, int32_t id, int32_t durationCode, int32_t dots)
    : CChunk(tag, id), playback(static_cast<uint8_t>(ProgramSettings().GetInt(app_setting::FermataPercent)))
{
    // SetDuration would also lay out the chunk, which stands in no event yet.
    StoreDuration(durationCode, dots);
}

CDurationChunk::~CDurationChunk()
{
    if (beam != nullptr)
        beam->RemoveStem(*this);
    // The chunk must be found in the list of each of its spanners, as erasing at the end iterator
    // is undefined. Both lists therefore have to change together.
    for (CLongChunkData* spanner : spanners)
        spanner->covered.erase(std::find(spanner->covered.begin(), spanner->covered.end(), this));
}

// Where it stands

CMeasure* CDurationChunk::GetMeasure() const
{
    return verticalEvent == nullptr ? nullptr : verticalEvent->GetMeasure();
}

int32_t CDurationChunk::GetPosition() const { return verticalEvent == nullptr ? 0 : verticalEvent->GetPosition(); }

CDynaSymbolChunk* CDurationChunk::GetDynamicsSource() const
{
    // A measure can be found just through the event, so this test also covers a missing event.
    return GetMeasure() == nullptr ? nullptr : GetMeasure()->GetDynamicAt(*verticalEvent);
}

void CDurationChunk::SetVoiceSlot(CVerticalEventChunk* event, int newVoice)
{
    verticalEvent = event;
    voice = static_cast<int8_t>(newVoice);
}

int32_t CDurationChunk::GetX(int32_t) const { return GetMeasure() == nullptr ? 0 : verticalEvent->GetLinearX(); }

void CDurationChunk::SetHidden(bool on)
{
    CChunk::SetHidden(on);
    Relayout(); // Hidden rests, and heads that another voice shows, take no room.
}

void CDurationChunk::Relayout()
{
    // The voices are placed first, so that the measure learns of the change when the event is up
    // to date.
    if (verticalEvent != nullptr)
        verticalEvent->PlaceVoices();
    if (CMeasure* measure = GetMeasure())
        measure->ContentsChanged();
}

int32_t CDurationChunk::GetTopNotePosition() const { return NotePositionAt(4); }

// The lowest note decides, since the others lie above it.
bool CDurationChunk::IsAllOnStaffAbove() const { return StaffFlagOf(GetBottomNotePosition()) == PositionOnStaffAbove; }

bool CDurationChunk::IsAllOnStaffBelow() const { return StaffFlagOf(GetTopNotePosition()) == PositionOnStaffBelow; }

bool CDurationChunk::IsAllOnOwnStaff() const
{
    return StaffFlagOf(GetTopNotePosition()) == PositionOnOwnStaff &&
           StaffFlagOf(GetBottomNotePosition()) == PositionOnOwnStaff;
}

bool CDurationChunk::IsHighlighted() const
{
    return highlighted || (verticalEvent != nullptr && verticalEvent->IsHighlighted());
}

// Values

void CDurationChunk::StoreDuration(int32_t code, int32_t dotCount)
{
    // Values from a damaged file are limited here too. FindQuarters shifts by both numbers and
    // relies on their ranges.
    durationCode = static_cast<int8_t>(std::clamp(code, duration::Breve, duration::HundredTwentyEighth));
    dots = static_cast<int8_t>(std::clamp(dotCount, 0, MostDots));
}

void CDurationChunk::SetDuration(int32_t code, int32_t dotCount)
{
    // Both halves of a two-stem tremolo must keep the same value, so the partner changes along
    // with this one.
    for (CDurationChunk* chunk : {this, GetPartner()}) {
        if (chunk == nullptr)
            continue;
        chunk->StoreDuration(code, dotCount);
        chunk->RecalculateLayout();
        chunk->Relayout();
    }
}

int32_t CDurationChunk::GetParam(int param) const
{
    switch (param) {
    case Dots:
        return dots;
    case LayoutOrder:
        return layoutOrder;
    case DurationCode:
        return durationCode;
    case Fermata:
        return fermata;
    case PlaybackValue:
        return playback;
    case HookDirection:
        return hookDirection;
    default:
        return 0;
    }
}

void CDurationChunk::SetParam(int param, int32_t value)
{
    switch (param) {
    case Dots:
        // The value and the dots leave at once, because SetDuration includes the partner and does
        // the layout itself. The other parameters are narrowed to their field and share the
        // Relayout at the end; an unknown one changes nothing.
        return SetDuration(durationCode, value);
    case DurationCode:
        return SetDuration(value, dots);
    case LayoutOrder:
        layoutOrder = static_cast<uint8_t>(value);
        break;
    case Fermata:
        fermata = static_cast<int8_t>(value);
        break;
    case PlaybackValue:
        playback = static_cast<uint8_t>(value);
        break;
    case HookDirection:
        hookDirection = static_cast<uint8_t>(value);
        break;
    default:
        return;
    }
    Relayout();
}

// Time

int32_t CDurationChunk::GetStartTime() const { return verticalEvent == nullptr ? 0 : verticalEvent->GetTime(); }

int32_t CDurationChunk::ApplyTuplets(int32_t length) const
{
    // Multiplying before dividing loses less, yet each tuplet rounds down: 100 units in a triplet
    // become 200 / 3 = 66, and 33 as half of a tremolo.
    for (size_t i = 0; const CTupletChunkData* tuplet = GetTuplet(i); ++i)
        length = Bounded(int64_t{length} * tuplet->GetNormalCount() / tuplet->GetActualCount());
    return IsTremoloPart() ? length / 2 : length;
}

int32_t CDurationChunk::GetLength(bool full) const
{
    const int32_t length = ApplyTuplets(DurationLength(durationCode, dots));
    // Grace notes get a part of their written length, two fifths or one third: 150 units become 60
    // or 50. For them the parameter full makes no difference.
    switch (GetGraceKind()) {
    case CVerticalEventChunk::Acciaccatura:
        return length * 6 / 15;
    case CVerticalEventChunk::Appoggiatura:
        return length / 3;
    default:
        return full || verticalEvent == nullptr ? length : length - verticalEvent->GetTimeShift();
    }
}

int64_t CDurationChunk::GetTimeUnit() const { return FindQuarters(*this).unit; }

int32_t CDurationChunk::GetScaledLength(int32_t unitsInQuarter) const
{
    const auto [count, unit] = FindQuarters(*this);
    // Rounds down once at the end: with 480 units in a quarter, an eighth of a triplet gets 480 *
    // 1 / 3 = 160. Multiples of GetTimeUnit give exact results.
    return Bounded(unitsInQuarter * count / unit);
}

std::optional<CDurationChunk::TupletRatio> CDurationChunk::GetTupletRatio() const
{
    if (GetTuplet(0) == nullptr && !IsTremoloPart())
        return std::nullopt;
    // The ratio is not reduced: a tremolo half in a triplet gives 6 to 2.
    TupletRatio ratio = {IsTremoloPart() ? 2 : 1, 1};
    for (size_t i = 0; const CTupletChunkData* tuplet = GetTuplet(i); ++i) {
        ratio.actual = Bounded(int64_t{ratio.actual} * tuplet->GetActualCount());
        ratio.normal = Bounded(int64_t{ratio.normal} * tuplet->GetNormalCount());
    }
    return ratio;
}

// Spanners

std::vector<CLongChunkData*> CDurationChunk::GetSpanners(RecordTag kind) const
{
    std::vector<CLongChunkData*> found;
    std::copy_if(spanners.begin(), spanners.end(), std::back_inserter(found),
                 [&](const CLongChunkData* spanner) { return spanner->tag == kind; });
    return found;
}

CTupletChunkData* CDurationChunk::GetTuplet(size_t number) const
{
    // The count must agree with the tuplets among the spanners; it spares chunks without tuplets
    // the search.
    if (number >= tupletCount)
        return nullptr;
    for (CLongChunkData* spanner : spanners) {
        // The number goes down at tuplets alone, because the tag is tested first.
        if (spanner->tag == tags::Tuplet && number-- == 0)
            return static_cast<CTupletChunkData*>(spanner);
    }
    return nullptr;
}

bool CDurationChunk::IsFirstOfTwoStem() const { return IsTremoloPart() && GetTwoStemData()->GetFirstStem() == this; }

CDurationChunk* CDurationChunk::GetPartner() const
{
    const CLongTremoloChunkData* tremolo = GetTwoStemData();
    if (tremolo == nullptr)
        return nullptr;
    return IsFirstOfTwoStem() ? tremolo->GetSecondStem() : tremolo->GetFirstStem();
}

bool CDurationChunk::IsBeamStart() const { return beam != nullptr && beam->GetFirstStem() == this; }

// An eighth has one beam, a sixteenth two; a quarter and longer values have none.
int CDurationChunk::CountBeamLevels() const { return std::max(durationCode - duration::Quarter, 0); }

CDurationChunk::BeamLevels CDurationChunk::GetBeamLevels(bool withoutHooks) const
{
    if (beam == nullptr)
        return {};
    const CDurationChunk* previous = beam->PrevStem(*this);
    const CDurationChunk* next = beam->NextStem(*this);
    const int own = CountBeamLevels();
    // Two neighbours share as many beams as the one with fewer has. A sixteenth between two
    // eighths starts with 1 on both sides, and its second beam becomes a hook below.
    BeamLevels levels = {previous == nullptr ? 0 : std::min(own, previous->CountBeamLevels()),
                         next == nullptr ? 0 : std::min(own, next->CountBeamLevels())};
    if (withoutHooks || levels.left == own || levels.right == own)
        return levels;
    // The beams that it shares with nobody point into the group.
    if (next != nullptr && (previous == nullptr || HooksForward()))
        levels.right = own;
    else if (previous != nullptr)
        levels.left = own;
    return levels;
}

// Records

void CDurationChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    stream.Read<int8_t>(); // its voice: the event has it at that place
    permanentVoice = std::clamp<int8_t>(stream.Read<int8_t>(), NoVoice, CVerticalEventChunk::VoiceCount - 1);
    // The value is read in a statement of its own, as the order in which two arguments are
    // evaluated is not fixed and the dots come after it in the record.
    const int32_t code = stream.Read<uint16_t>();
    StoreDuration(code, stream.Read<uint8_t>());
    layoutOrder = stream.Read<uint8_t>();
    fermata = stream.Read<int8_t>();
    playback = stream.Read<uint8_t>();
    hidden = stream.Read<bool>();
    recogRect.Read(stream);
}

void CDurationChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    // The chunk must stand in an event to be written. The order and widths here are those that
    // ReadBody expects.
    stream.Write<int32_t>(verticalEvent->GetId());
    stream.Write<int8_t>(static_cast<int8_t>(voice));
    stream.Write<int8_t>(static_cast<int8_t>(permanentVoice));
    stream.Write<uint16_t>(static_cast<uint16_t>(durationCode));
    stream.Write<uint8_t>(static_cast<uint8_t>(dots));
    stream.Write<uint8_t>(layoutOrder);
    stream.Write<int8_t>(fermata);
    stream.Write<uint8_t>(playback);
    stream.Write<bool>(hidden);
    recogRect.Write(stream);
}

} // namespace vx
