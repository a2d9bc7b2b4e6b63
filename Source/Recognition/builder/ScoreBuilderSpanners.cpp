// Lines, brackets and arcs. They come after the notes, on which some of them hang.

#include "Recognition/builder/ScoreBuilder.h"

#include "Recognition/page/RectGeometry.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/MeasureFinishing.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <climits>
#include <cstdlib>

namespace vx {

namespace {

constexpr int LastPosition = MeasureWidth - 1;
constexpr int FarthestFromSlur = 2;            // spaces, from its end to the middle of its note
constexpr int StemOfSlur = 4;                  // spaces, which it may keep from the heads
constexpr int BeamedStemOfSlur = 12;           // spaces, from a head to a slur beyond the beam of its stem
constexpr double ClearOfNotes = 0.6;           // spaces, by which a broken spanner runs past the notes of its line
constexpr int FarthestFromLineEnd = 2;         // spaces
constexpr double FarthestTieFromHead = 0.85;   // spaces, above or below its middle
constexpr double FarthestTieIntoHead = 0.6;    // spaces, from its edge
constexpr double FarthestTieBesideHead = 0.6;  // likewise, away from it
constexpr double FarthestTieOverHead = 1.6;    // of its height, from its middle
constexpr int SteepestTie = 3, HighestTie = 5; // spaces, between its ends and up to its apex

template <class Spanner>
Spanner& AddToStaffOf(const CMeasure& measure, std::unique_ptr<Spanner> spanner)
{
    return static_cast<Spanner&>(measure.GetStaff().AddLongChunkData(std::move(spanner)));
}

void PutMarker(CLongChunkData& spanner, std::unique_ptr<CLongChunkEnd> marker, CMeasure& measure, int position)
{
    marker->SetPosition(position);
    spanner.AttachMarker(static_cast<CLongChunkEnd&>(measure.AddChunk(std::move(marker))));
}

/// Half a space nearer to its note than it is printed: a tie keeps clear of the staff lines, and in a chord it may end
/// closer to the next head than to its own.
ArcEnd EndOf(const RecogArc& arc, bool isStart, int space)
{
    return {(isStart ? arc.start : arc.end) + CSize(0, arc.convexDown ? -space / 2 : space / 2), isStart,
            arc.convexDown};
}

bool IsFreeForTie(const CNoteChunk* note, bool isStart)
{
    return note != nullptr && (isStart ? note->GetOutgoingTie() : note->GetIncomingTie()) == nullptr;
}

/// Two voices may sing the same note. An arc above belongs to that with its stem up, and one below to the other.
/// Returns null where the note is alone, or the other one has its tie.
CNoteChunk* FindUnisonForArc(const CMeasure& measure, const CNoteChunk& note, const RecogArc& arc, bool isStart)
{
    if (note.GetStem()->IsStemDown() == arc.convexDown)
        return nullptr;
    const CRect own = note.GetVerticalEvent()->GetRecogRect().rect;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        if (!OverlapsHorizontally(event->GetRecogRect().rect,
                                  {own.left - own.Width() / 2, own.top, own.right + own.Width() / 2, own.bottom}))
            continue;
        for (const CStemChunk* stem : event->CollectStems()) {
            CNoteChunk* other = stem->FindNoteAt(note.GetPosition());
            if (other != nullptr && other != &note && stem->IsStemDown() == arc.convexDown &&
                IsFreeForTie(other, isStart))
                return other;
        }
    }
    return nullptr;
}

CNoteChunk* FindTieNote(const CMeasure& measure, const RecogArc& arc, bool isStart, int space,
                        const std::vector<const RecogArc*>& rivals)
{
    std::vector<ArcEnd> rivalEnds;
    for (const RecogArc* rival : rivals)
        if (rival != &arc)
            rivalEnds.push_back(EndOf(*rival, isStart, space));
    CNoteChunk* note = FindNoteForArcEnd(measure, EndOf(arc, isStart, space), rivalEnds);
    if (note == nullptr) // it ends level with its note
        note = FindNoteForArcEnd(measure, EndOf(arc, isStart, 0), {});
    if (CNoteChunk* unison = note == nullptr ? nullptr : FindUnisonForArc(measure, *note, arc, isStart))
        return unison;
    return IsFreeForTie(note, isStart) ? note : nullptr;
}

/// On which side of the notes a voice has its stems. Where its beam also holds notes of the other hand, those have
/// theirs on the other side, so the first one tells.
bool HasStemsBelow(const CStemChunk& stem) { return stem.HasBeam() ? stem.GetBeam()->IsStemDown() : stem.IsStemDown(); }

/// A high note whose stem points up, or a low one whose stem points down, leaves the other side to a second voice.
bool MakesRoomForVoice(const CStemChunk& chord)
{
    const int32_t aboveMiddle = chord.GetMiddle() - NotePositionAt(4);
    return chord.GetDurationCode() > duration::Whole && (chord.IsStemDown() ? aboveMiddle < 0 : aboveMiddle > 0);
}

/// Whether none of the events lies wholly on that side of it, other than those of a second voice: that sounds together
/// with the note, and its stems point the other way. They have not been merged into chords yet, so this goes by where
/// they are on the page.
bool IsOutermost(const CNoteChunk& note, const std::vector<CVerticalEventChunk*>& events, bool last)
{
    const CRect own = note.GetVerticalEvent()->GetRecogRect().rect;
    const auto pointsOtherWay = [&](const CVerticalEventChunk* event) {
        const std::vector<CStemChunk*> stems = event->CollectStems();
        return !stems.empty() && std::all_of(stems.begin(), stems.end(), [&](const CStemChunk* stem) {
            return stem->IsStemDown() != note.GetStem()->IsStemDown();
        });
    };
    const auto isOfOtherVoice = [&](const CVerticalEventChunk* event) {
        return OverlapsHorizontally(event->GetRecogRect().rect, own) && pointsOtherWay(event);
    };
    const bool hasSecondVoice =
        MakesRoomForVoice(*note.GetStem()) || std::any_of(events.begin(), events.end(), isOfOtherVoice);
    return std::none_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
        const RecogRect other = event->GetRecogRect();
        return other.IsRecognized() && (last ? other.rect.left > own.right : other.rect.right < own.left) &&
               !(hasSecondVoice && pointsOtherWay(event));
    });
}

/// Whether a beam lies between the heads and what stands there. It may be far from them, where another note needs room.
bool HasBeamTowards(const CVerticalEventChunk& event, int y)
{
    const CRect heads = event.GetRecogRect().rect;
    const std::vector<CStemChunk*> stems = event.CollectStems();
    return std::any_of(stems.begin(), stems.end(), [&](const CStemChunk* stem) {
        return stem->HasBeam() && (HasStemsBelow(*stem) ? y > heads.bottom : y < heads.top);
    });
}

/// The event with a stem that is nearest to the end of a slur; null when that cannot mean any. It may stand beyond the
/// end of a stem, but of two voices it means the nearer one.
const CVerticalEventChunk* ChordAt(const std::vector<CVerticalEventChunk*>& events, CPoint end, int space)
{
    const CVerticalEventChunk* nearest = nullptr;
    int least = INT_MAX;
    for (const CVerticalEventChunk* event : events) {
        const CRect chord = event->GetRecogRect().rect;
        const int columns = std::abs(chord.Center().x - end.x),
                  rows = std::max({0, chord.top - end.y, end.y - chord.bottom});
        const int usual = HasBeamTowards(*event, end.y) ? BeamedStemOfSlur : StemOfSlur;
        const int distance = columns + std::max(0, rows - usual * space);
        if (columns < FarthestFromSlur * space && distance < least && !event->CollectStems().empty())
            nearest = event, least = distance;
    }
    return nearest;
}

/// From the same chord to the same chord; none for the first of them. A staff line close to a slur looks like a second
/// one, but does not run beside it all the way, as the slurs of two parts on one staff do.
CSlurChunkData* FindSlur(const MeasurePosition& start, const MeasurePosition& end, bool below, int32_t startHeight,
                         int32_t endHeight, int32_t space)
{
    const auto standsAt = [](const CLongChunkEnd* marker, const MeasurePosition& place) {
        return marker != nullptr && marker->GetMeasure() == place.measure && marker->GetPosition() == place.position;
    };
    const auto runsBeside = [&](const CSlurChunkData& slur) {
        const int32_t atStart = slur.GetEndHeight(true) - startHeight, atEnd = slur.GetEndHeight(false) - endHeight;
        return std::abs(atStart - atEnd) < space / 4 && std::abs(atStart + atEnd) / 2 >= space / 4;
    };
    for (const auto& spanner : start.measure->GetStaff().GetSpanners())
        if (auto* slur = dynamic_cast<CSlurChunkData*>(spanner.get());
            slur != nullptr && slur->IsBelow() == below && standsAt(slur->GetStartMarker(), start) &&
            standsAt(slur->GetEndMarker(), end) && !runsBeside(*slur))
            return slur;
    return nullptr;
}

/// Whether the arc reaches no farther than this one chord, as the bowl of a letter does under its note.
bool LiesAt(const CRect& chord, const RecogArc& arc, int space)
{
    const int clearance = int(ClearOfNotes * space);
    return arc.start.x >= chord.left - clearance && arc.end.x <= chord.right + clearance;
}

/// Whether an arc from one note to another at the same position passes over notes of their own voice. Such notes can
/// only be of another voice if that has a note at one of the ends too, or the first note makes room for it, and their
/// stems point the other way or begin together with others that point the same way.
bool SkipsNotes(const CNoteChunk& start, const CNoteChunk& end, const std::vector<CVerticalEventChunk*>& events)
{
    const CRect from = start.GetVerticalEvent()->GetRecogRect().rect, to = end.GetVerticalEvent()->GetRecogRect().rect;
    const auto pointsLikeStart = [&](const CStemChunk* stem) {
        return HasStemsBelow(*stem) == HasStemsBelow(*start.GetStem());
    };
    // Of two voices that begin together, one may stand right beside the other.
    const int gap = end.GetRecogRect().rect.Width() / 4;
    const auto standsBesideEnd = [&](const CRect& rect, const VoiceList<CStemChunk>& stems) {
        return rect.right < to.left && to.left - rect.right <= gap &&
               std::all_of(stems.begin(), stems.end(),
                           [&](const CStemChunk* stem) { return stem->IsStemDown() != end.GetStem()->IsStemDown(); });
    };
    bool skipsOwnWay = false, skips = false, hasSecondVoice = false, hasTwoOwnWay = false;
    for (const CVerticalEventChunk* event : events) {
        const CRect rect = event->GetRecogRect().rect;
        if (event == start.GetVerticalEvent() || event == end.GetVerticalEvent() || event->IsGrace())
            continue;
        const auto stems = event->CollectStems();
        const bool hasOwnWay = std::any_of(stems.begin(), stems.end(), pointsLikeStart);
        if (OverlapsHorizontally(rect, from) || OverlapsHorizontally(rect, to) || standsBesideEnd(rect, stems))
            hasSecondVoice = true, hasTwoOwnWay |= hasOwnWay && OverlapsHorizontally(rect, from);
        else if (from.right < rect.left && rect.right < to.left)
            skips |= !stems.empty(), skipsOwnWay |= hasOwnWay;
    }
    const bool hasStem = start.GetStem()->GetDurationCode() > duration::Whole;
    hasSecondVoice |= !skipsOwnWay && MakesRoomForVoice(*start.GetStem());
    return (skips && !hasSecondVoice) || (hasStem && skipsOwnWay && !hasTwoOwnWay);
}

/// Behind a barline a tied note may have its accidental once more.
bool ChangesPitch(const CNoteChunk& start, const CNoteChunk& end)
{
    const uint8_t first = start.GetAccidental(), second = end.GetAccidental();
    const bool hasOther = second != CNoteChunk::NoAccidental && second != first &&
                          (first != CNoteChunk::NoAccidental || start.GetMeasure() == end.GetMeasure());
    return hasOther || !start.KeepsPitchInto(end);
}

/// Notes that are each struck for themselves, under one slur.
bool ArePortato(const CNoteChunk& start, const CNoteChunk& end)
{
    const StemArticulations &first = start.GetStem()->GetArticulations(), &second = end.GetStem()->GetArticulations();
    return (first.staccato != 0 && second.staccato != 0) || (first.tenuto != 0 && second.tenuto != 0);
}

/// Where a note stands in its chord, seen from the end of an arc that may be its tie.
enum class PlaceInChord
{
    Outermost, ///< no other note lies on that side of it
    Inside,    ///< the arc ends below those that do
    Beyond     ///< it ends at one of those
};

/// In a second, one head stands beside the other. The tie of that ends at the one before it.
bool StandsBeforeHead(const CNoteBaseChunk& other, const CNoteChunk& note, bool isStart)
{
    const CRect own = note.GetRecogRect().rect, first = other.GetRecogRect().rect;
    const int middle = first.Center().x;
    return std::abs(first.Center().y - own.Center().y) < own.Height() &&
           (isStart ? middle > own.right : middle < own.left);
}

/// Notes of several voices that sound together are one chord here.
PlaceInChord PlaceOf(const CNoteChunk& note, const RecogArc& arc, bool isStart,
                     const std::vector<CVerticalEventChunk*>& events)
{
    const int y = (isStart ? arc.start : arc.end).y, side = arc.convexDown ? 1 : -1;
    const CRect own = note.GetRecogRect().rect;
    PlaceInChord place = PlaceInChord::Outermost;
    for (const CVerticalEventChunk* event : events) {
        if (event->IsGrace() || !OverlapsHorizontally(event->GetRecogRect().rect, own))
            continue;
        for (const CNoteBaseChunk* other : event->CollectNotes())
            if (const int middle = other->GetRecogRect().rect.Center().y;
                side * (middle - own.Center().y) > 0 && !StandsBeforeHead(*other, note, isStart)) {
                if (side * (y - middle) >= 0 && event == note.GetVerticalEvent())
                    return PlaceInChord::Beyond;
                if (side * (y - middle) < 0)
                    place = PlaceInChord::Inside;
            }
    }
    return place;
}

/// A slur from a grace note to the next one looks like a tie that leads to that from the note before.
bool BeginsAtGrace(const CNoteChunk& start, const RecogArc& arc, const std::vector<CVerticalEventChunk*>& events)
{
    const int end = start.GetRecogRect().rect.right;
    return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
        const CRect rect = event->GetRecogRect().rect;
        return event->IsGrace() && rect.left > end && rect.Center().x < arc.end.x &&
               std::abs(rect.Center().x - arc.start.x) < arc.start.x - end;
    });
}

/// How far outwards from the middle of a head an arc ends, and how far beside the head; less than 0 is over or under
/// it.
CPoint EndSeenFrom(const CNoteChunk& note, const RecogArc& arc, bool isStart)
{
    const CRect head = note.GetRecogRect().rect;
    const CPoint end = isStart ? arc.start : arc.end;
    return {isStart ? end.x - head.right : head.left - end.x,
            arc.convexDown ? end.y - head.Center().y : head.Center().y - end.y};
}

/// At the side of the head, close to its height, as a tie does. A slur reaches to its middle, farther above or below.
bool EndsBeside(const CNoteChunk& note, const RecogArc& arc, bool isStart, int space)
{
    const CPoint end = EndSeenFrom(note, arc, isStart);
    return end.x >= -FarthestTieIntoHead * space && end.x <= FarthestTieBesideHead * space && end.y > 0 &&
           end.y <= FarthestTieFromHead * space;
}

/// The slur of a grace note, say, which passes under the head.
bool EndsFarOver(const CNoteChunk& note, const RecogArc& arc, bool isStart)
{
    const CPoint end = EndSeenFrom(note, arc, isStart);
    return end.x < 0 && end.y > FarthestTieOverHead * note.GetRecogRect().rect.Height();
}

bool CanBeTied(const CNoteChunk& start, const CNoteChunk& end, const RecogArc& arc,
               const std::vector<CVerticalEventChunk*>& events)
{
    return !ArePortato(start, end) && start.GetPosition() == end.GetPosition() && !ChangesPitch(start, end) &&
           start.GetVerticalEvent()->GetBarPositionKey() < end.GetVerticalEvent()->GetBarPositionKey() &&
           !end.GetVerticalEvent()->IsGrace() && !BeginsAtGrace(start, arc, events) && !EndsFarOver(start, arc, true) &&
           !EndsFarOver(end, arc, false);
}

bool MayBeTied(const CNoteChunk& start, const CNoteChunk& end, const RecogArc& arc,
               const std::vector<CVerticalEventChunk*>& events)
{
    // Only a tie begins and ends within chords. A slur keeps outside.
    const bool isInside = PlaceOf(start, arc, true, events) == PlaceInChord::Inside &&
                          PlaceOf(end, arc, false, events) == PlaceInChord::Inside;
    return CanBeTied(start, end, arc, events) && (isInside || !SkipsNotes(start, end, events));
}

/// The note at the other end of a level arc that could be tied to this one, though another may be nearer to that end.
CNoteChunk* FindTiePartner(const CNoteChunk* note, const RecogArc& arc, bool isStart, int space,
                           const std::vector<CVerticalEventChunk*>& events)
{
    if (note == nullptr || 2 * std::abs(arc.end.y - arc.start.y) > space)
        return nullptr;
    const ArcEnd end = EndOf(arc, isStart, space);
    for (const CVerticalEventChunk* event : events)
        if (std::abs(event->GetRecogRect().rect.Center().x - end.point.x) < FarthestFromSlur * space)
            for (const CStemChunk* stem : event->CollectStems())
                if (CNoteChunk* other = stem->FindNoteAt(note->GetPosition());
                    IsFreeForTie(other, isStart) && other->IsNearRecognisedPoint(end) &&
                    PlaceOf(*other, arc, isStart, events) != PlaceInChord::Beyond &&
                    (isStart ? MayBeTied(*other, *note, arc, events) : MayBeTied(*note, *other, arc, events)))
                    return other;
    return nullptr;
}

/// Two notes that an arc ties, whatever lies between them. Null where there are none.
std::pair<CNoteChunk*, CNoteChunk*> FindNotesBeside(const RecogArc& arc, int space,
                                                    const std::vector<CVerticalEventChunk*>& events)
{
    const auto findBeside = [&](bool isStart) {
        std::vector<CNoteChunk*> found;
        for (const CVerticalEventChunk* event : events)
            for (const CStemChunk* stem : event->CollectStems())
                for (const auto& note : stem->GetNotes())
                    if (EndsBeside(*note, arc, isStart, space) && IsFreeForTie(note.get(), isStart))
                        found.push_back(note.get());
        return found;
    };
    for (CNoteChunk* start : findBeside(true))
        for (CNoteChunk* end : findBeside(false))
            if (CanBeTied(*start, *end, arc, events))
                return {start, end};
    return {};
}

bool IsHeldOn(const CVerticalEventChunk& event)
{
    const std::vector<CNoteBaseChunk*> notes = event.CollectNotes();
    return !notes.empty() && std::all_of(notes.begin(), notes.end(), [](const CNoteBaseChunk* note) {
        const auto* head = dynamic_cast<const CNoteChunk*>(note);
        return head != nullptr && head->GetIncomingTie() != nullptr;
    });
}

} // namespace

void CScoreBuilder::AddMarkers(CLongChunkData& spanner, CMeasure& first, int start, CMeasure& last, int end)
{
    PutMarker(spanner, std::make_unique<CLongChunkEnd>(NextId(), StartMarkerTag(spanner.tag)), first, start);
    PutMarker(spanner, std::make_unique<CLongChunkEnd>(NextId(), EndMarkerTag(spanner.tag)), last, end);
}

/// One that is broken where its line ends or begins stands out beyond all notes there.
HooklessEnds CScoreBuilder::FindBrokenEnds(int cursor, int left, int right) const
{
    const RecogStaff& staff = CursorStaff(cursor);
    const int clearance = int(ClearOfNotes * staff.Space());
    int firstColumn = INT_MAX, lastColumn = 0; // of its notes
    for (const CVerticalEventChunk* event : CollectVerticalEvents(cursor))
        if (const RecogRect printed = event->GetRecogRect(); printed.IsRecognized())
            firstColumn = std::min(firstColumn, printed.rect.left),
            lastColumn = std::max(lastColumn, printed.rect.right);
    return {left<firstColumn - clearance, right> lastColumn + clearance &&
            right > staff.rect.right - FarthestFromLineEnd * staff.Space()};
}

void CScoreBuilder::MarkBrokenEnds(int cursor, CLongChunkData& spanner, int left, int right)
{
    const HooklessEnds broken = FindBrokenEnds(cursor, left, right);
    if (broken.left)
        spanner.GetStartMarker()->SetPosition(broken_spanner::Start);
    if (broken.right)
        spanner.GetEndMarker()->SetPosition(broken_spanner::End);
}

// Lines at one height

template <class Line>
Line* CScoreBuilder::AddLine(int cursor, const CRect& rect, std::unique_ptr<Line> newLine)
{
    const Place start = MeasureAt(cursor, rect.left), end = MeasureAt(cursor, std::max(rect.right, rect.left));
    if (!start || !end)
        return nullptr;
    Line& line = AddToStaffOf(*start.measure, std::move(newLine));
    const bool fillsMeasure = line.tag == tags::Accelerando && start.measure == end.measure;
    AddMarkers(line, *start.measure, MeasurePosition(start), *end.measure,
               fillsMeasure ? std::max(MeasurePosition(end), LastPosition) : MeasurePosition(end));
    line.SetBasePitch(HeightOfRow(cursor, (rect.top + rect.bottom) / 2));
    return &line;
}

CAccelerandoChunkData* CScoreBuilder::AddAccelerando(int cursor, const CRect& rect, int kind)
{
    return AddLine(cursor, rect, std::make_unique<CAccelerandoChunkData>(NextId(), CAccelerandoChunkData::Kind(kind)));
}

CAll8ChunkData* CScoreBuilder::AddOctaveLine(int cursor, CRect rect)
{
    // The 8 stands over the first chord or a little before it, but never before the barline in front of that. Between a
    // chord that is held on and the next one it means the latter: nobody changes the octave of a tied note.
    const int space = CursorStaff(cursor).Space(), eight = rect.left;
    const CSystem* bar = MeasureAt(cursor, eight).bar;
    int nearest = 2 * space;
    for (const CVerticalEventChunk* event : CollectVerticalEvents(cursor)) {
        const RecogRect printed = event->GetRecogRect();
        const int distance = std::abs(printed.rect.left - eight) + (IsHeldOn(*event) ? space / 2 : 0);
        if (printed.IsRecognized() && distance < nearest &&
            (printed.rect.left >= eight || &event->GetMeasure()->GetSystem() == bar))
            nearest = distance, rect.left = printed.rect.left - space / 4;
    }
    CAll8ChunkData* line = AddLine(cursor, rect, std::make_unique<CAll8ChunkData>(NextId()));
    if (line == nullptr)
        return nullptr;
    if (line->GetBasePitch() <= HeightAt(4))
        line->SetKind(CAll8ChunkData::OctaveDown);
    if (FindBrokenEnds(cursor, rect.left, rect.right).right)
        line->GetEndMarker()->SetPosition(broken_spanner::End);
    return line;
}

CCrescendoChunkData* CScoreBuilder::AddCrescendo(int cursor, const CRect& rect, int kind)
{
    return AddLine(cursor, rect, std::make_unique<CCrescendoChunkData>(NextId(), kind));
}

CHairpinChunkData* CScoreBuilder::AddHairpin(int cursor, CRect& rect, bool crescendo, bool isOpenAtTip)
{
    if (!MeasureAt(cursor, rect.left))
        return nullptr;
    rect.left -= CursorStaff(cursor).Space() / 4;
    const int kind = crescendo ? CHairpinChunkData::Crescendo : CHairpinChunkData::Diminuendo;
    CHairpinChunkData* hairpin = AddLine(cursor, rect, std::make_unique<CHairpinChunkData>(NextId(), kind));
    if (hairpin == nullptr)
        return nullptr;
    const HooklessEnds broken = FindBrokenEnds(cursor, rect.left, rect.right);
    if (crescendo ? broken.left || isOpenAtTip : broken.left)
        hairpin->GetStartMarker()->SetPosition(broken_spanner::Start);
    if (broken.right && (crescendo || isOpenAtTip)) // that of the last note reaches the barline as well
        hairpin->GetEndMarker()->SetPosition(broken_spanner::End);
    return hairpin;
}

CTrillChunkData* CScoreBuilder::AddTrill(int cursor, CRect rect, HooklessEnds cut)
{
    // A wavy line is drawn a head's width beyond its end marker. The letters alone are narrower than any with a line,
    // and end where they begin: in a bar with signatures, whose positions lie closer, their width would pass for a
    // line.
    const int space = CursorStaff(cursor).Space(), letters = 9 * space / 4;
    rect.right -= HeadWidth(space, false);
    if (rect.Width() <= letters)
        rect.right = rect.left;
    CTrillChunkData* trill = AddLine(cursor, rect, std::make_unique<CTrillChunkData>(NextId()));
    if (trill != nullptr && cut.left)
        trill->GetStartMarker()->SetPosition(broken_spanner::Start);
    if (trill != nullptr && cut.right)
        trill->GetEndMarker()->SetPosition(broken_spanner::End);
    return trill;
}

CLongPedalChunkData* CScoreBuilder::AddLongPedal(int cursor, const CRect& rect, const std::vector<int>& changeColumns,
                                                 HooklessEnds open)
{
    const Place start = MeasureAt(cursor, rect.left);
    if (!start)
        return nullptr;
    CLongPedalChunkData& line = AddToStaffOf(*start.measure, std::make_unique<CLongPedalChunkData>(NextId()));
    line.SetBasePitch(HeightOfRow(cursor, rect.bottom));
    line.SetProperty(CLongPedalChunkData::HookHeight, HeightOfRow(cursor, rect.top) - line.GetBasePitch());

    std::vector<int> columns = {rect.left, rect.right};
    columns.insert(columns.end(), changeColumns.begin(), changeColumns.end());
    const std::vector<CVerticalEventChunk*> events = CollectVerticalEvents(cursor);
    for (const int x : columns) {
        // A hook or a notch under a head means that note.
        const auto chord = std::find_if(events.begin(), events.end(), [x](const CVerticalEventChunk* event) {
            const CRect printed = event->GetRecogRect().rect;
            return printed.left <= x && x <= printed.right;
        });
        auto step = std::make_unique<CLongPedalStepChunk>(NextId());
        if (chord != events.end())
            PutMarker(line, std::move(step), *(*chord)->GetMeasure(), (*chord)->GetPosition());
        else if (const Place place = MeasureAt(cursor, x))
            PutMarker(line, std::move(step), *place.measure, MeasurePosition(place));
    }
    const HooklessEnds broken = FindBrokenEnds(cursor, rect.left, rect.right);
    if (open.left && broken.left)
        line.GetSteps().front()->SetPosition(broken_spanner::Start);
    if (open.right && broken.right)
        line.GetSteps().back()->SetPosition(broken_spanner::End);
    return &line;
}

void CScoreBuilder::CloseOssiaPassages()
{
    for (const OssiaPassage& passage : std::exchange(ossiaPassages, {})) {
        const auto locate = [&](int x) {
            Place place = LocateBar(passage.system, ToUnits(x - staffLayout[passage.system].rect.left));
            place.measure = place.bar->GetMeasure(passage.staff->GetIndex());
            return place;
        };
        const Place start = locate(passage.left), end = locate(passage.right);
        AddMarkers(AddToStaffOf(*start.measure, std::make_unique<COssiaChunkData>(NextId())), *start.measure,
                   std::clamp(MeasurePosition(start), 0, LastPosition), *end.measure,
                   std::clamp(MeasurePosition(end), 0, LastPosition));
    }
}

// Tuplets

CTupletChunkData* CScoreBuilder::AddTuplet(int cursor, const CRect& rect, const PrintedTuplet& printed)
{
    const Place left = MeasureAt(cursor, rect.left), right = MeasureAt(cursor, rect.right);
    if (!left || !right)
        return nullptr;

    // It stays in the measure that has more of it.
    CMeasure* measure = left.measure;
    int start = MeasurePosition(left), end = MeasurePosition(right);
    if (left.measure != right.measure && end < MeasureWidth - start)
        end = LastPosition;
    else if (left.measure != right.measure)
        measure = right.measure, start = 1;
    if (const CVerticalEventChunk* first = measure->FindNearestVerticalEvent(start, 0))
        start = first->GetPosition() - 1;
    if (const CVerticalEventChunk* last = measure->FindNearestVerticalEvent(end, -1))
        end = last->GetPosition() + 1;

    CTupletChunkData& tuplet = AddToStaffOf(*measure, std::make_unique<CTupletChunkData>(NextId()));
    AddMarkers(tuplet, *measure, start, *measure, std::max(start, end));
    tuplet.SetTupletFromCount(printed.number);
    if (tuplet.GetActualCount() != printed.number) // The finishing knows better how much time such a run has.
        tuplet.SetRatio(printed.number, 12, std::to_string(printed.number).c_str());
    // 5 and 6 are easily taken for each other, 2 and 4 are mostly fingers
    tuplet.SetHidden(printed.isDoubtful || printed.number != 3);
    if (rect.bottom < rect.top)
        for (const auto side : {CTupletChunkData::StartHeight, CTupletChunkData::EndHeight})
            tuplet.SetParam(side, HeightAt(0));
    if (!printed.isDoubtful)
        ++(printed.hasBracket ? statistics.bracketedTuplets : statistics.plainTuplets);
    return &tuplet;
}

// Arcs

CSlurChunkData* CScoreBuilder::AddSlur(int cursor, const RecogArc& arc)
{
    if (!MeasureAt(cursor, arc.start.x))
        return nullptr;
    // Its markers must enclose the events, which stand at the left edges of the heads.
    const int space = CursorStaff(cursor).Space();
    const int left = arc.start.x - space, right = arc.end.x + space / 4;
    const std::vector<CVerticalEventChunk*> events = CollectVerticalEvents(cursor);
    const auto markerAt = [&](int x, const CVerticalEventChunk* chord, int side) -> vx::MeasurePosition {
        if (chord != nullptr)
            return {chord->GetMeasure(), chord->GetPosition() + side};
        const Place place = MeasureAt(cursor, x);
        return {place.measure, MeasurePosition(place)};
    };
    const CVerticalEventChunk *first = ChordAt(events, arc.start - CSize(space / 4, 0), space),
                              *last = ChordAt(events, arc.end + CSize(space / 4, 0), space);
    if (first != nullptr && first == last && LiesAt(first->GetRecogRect().rect, arc, space))
        return nullptr;
    const auto start = markerAt(left, first != last ? first : nullptr, -1),
               end = markerAt(right, first != last ? last : nullptr, 1);
    const int startHeight = HeightOfRow(cursor, arc.start.y), endHeight = HeightOfRow(cursor, arc.end.y);
    const int spaceHeight = std::abs(HeightOfRow(cursor, arc.start.y + space) - startHeight);
    if (CSlurChunkData* const same =
            first != last ? FindSlur(start, end, arc.convexDown, startHeight, endHeight, spaceHeight) : nullptr)
        return same;
    CSlurChunkData& slur = AddToStaffOf(*start.measure, std::make_unique<CSlurChunkData>(NextId()));
    AddMarkers(slur, *start.measure, start.position, *end.measure, end.position);
    MarkBrokenEnds(cursor, slur, arc.start.x, arc.end.x);
    if (2 * (CursorStaff(cursor).rect.right - arc.end.x) < space) // Its last note may stand close to the barline.
        slur.GetEndMarker()->SetPosition(broken_spanner::End);

    const int apexX = (arc.apexRect.left + arc.apexRect.right) / 2;
    const int apex = HeightOfRow(cursor, arc.convexDown ? arc.innerRect.bottom : arc.innerRect.top);
    slur.SetPoint(CSlurChunkData::Start, {0, startHeight});
    slur.SetPoint(CSlurChunkData::FirstControl, {ToUnits(right - apexX) / 3, apex - startHeight});
    slur.SetPoint(CSlurChunkData::SecondControl, {ToUnits(apexX - left) / 3, apex - endHeight});
    slur.SetPoint(CSlurChunkData::End, {0, endHeight});
    return &slur;
}

bool CScoreBuilder::AddTie(int cursor, const RecogArc& arc, const std::vector<const RecogArc*>& rivals)
{
    const Place left = MeasureAt(cursor, arc.start.x), right = MeasureAt(cursor, arc.end.x);
    if (!left || !right)
        return false;
    const int space = CursorStaff(cursor).Space();
    if (std::abs(arc.end.y - arc.start.y) > SteepestTie * space || arc.innerRect.Height() > HighestTie * space)
        return false;

    CNoteChunk* start = FindTieNote(*left.measure, arc, true, space, rivals);
    CNoteChunk* end = FindTieNote(*right.measure, arc, false, space, rivals);
    if (start != nullptr && start == end) {
        const CRect& head = start->GetRecogRect().rect;
        (arc.start.x + arc.end.x < head.left + head.right ? start : end) = nullptr;
    }
    const std::vector<CVerticalEventChunk*> events = CollectVerticalEvents(cursor);
    if (!start || !end || !MayBeTied(*start, *end, arc, events)) {
        if (CNoteChunk* partner = FindTiePartner(end, arc, true, space, events))
            start = partner;
        else if ((partner = FindTiePartner(start, arc, false, space, events)))
            end = partner;
    }
    bool liesBetweenHeads = false;
    if (!start || !end || !MayBeTied(*start, *end, arc, events))
        if (const auto beside = FindNotesBeside(arc, space, events); beside.first != nullptr)
            std::tie(start, end) = beside, liesBetweenHeads = true;
    const HooklessEnds broken = FindBrokenEnds(cursor, arc.start.x, arc.end.x);
    if (start != nullptr && end != nullptr && (broken.left || broken.right)) {
        if (broken.left && broken.right)
            return false;
        (broken.left ? start : end) = nullptr; // One that goes on in another line has only one of its notes here.
    }
    const CNoteChunk* either = start != nullptr ? start : end;
    const auto leavesNote = [&] {
        const bool isFlat = 2 * std::abs(arc.end.y - arc.start.y) <= space;
        return (either == start ? broken.right : broken.left) &&
               (PlaceOf(*either, arc, either == start, events) == PlaceInChord::Inside ||
                (isFlat && EndsBeside(*either, arc, either == start, space)));
    };
    const bool isTie = start && end ? liesBetweenHeads || MayBeTied(*start, *end, arc, events)
                                    : either && (IsOutermost(*either, events, either == start) || leavesNote());
    if (!isTie)
        return false;

    CTieChunkData& tie = AddToStaffOf(*left.measure, std::make_unique<CTieChunkData>(NextId()));
    if (start != nullptr)
        tie.AddNote(*start);
    if (end != nullptr)
        tie.SetEndNote(*end);
    tie.SetProperty(CTieChunkData::Below, arc.convexDown);
    tie.Refresh();
    return true;
}

uint32_t CScoreBuilder::AddTieOrSlur(int cursor, const RecogArc& arc, bool slurAllowed,
                                     const std::vector<const RecogArc*>& rivals)
{
    if (AddTie(cursor, arc, rivals))
        return commands::PaletteTie;
    return slurAllowed && AddSlur(cursor, arc) != nullptr ? commands::PaletteSlur : 0;
}

} // namespace vx
