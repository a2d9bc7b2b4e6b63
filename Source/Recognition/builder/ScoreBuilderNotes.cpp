// Stems with their notes and beams, rests, and the numbers of tablatures.

#include "Recognition/builder/ScoreBuilder.h"

#include "Recognition/notes/LocStem.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <cstdlib>

namespace vx {

namespace {

constexpr int MiddleStep = ReferenceStep + 4;
constexpr int ShortestStem = 3 * HeightOfStep;
constexpr int FarthestRest = 20; // steps beyond the outer lines

// MiddlePosition itself gives MiddleStep, and MiddlePosition + 3 gives three steps more.
int StepOfHead(int position) { return MiddleStep + position - MiddlePosition; }

uint8_t AccidentalOf(int code)
{
    for (const uint8_t known :
         {CNoteChunk::Natural, CNoteChunk::Flat, CNoteChunk::DoubleFlat, CNoteChunk::Sharp, CNoteChunk::DoubleSharp})
        if (code == known)
            return known;
    return CNoteChunk::NoAccidental;
}

// Everything that has a duration goes into voice 0 here, each in an event of its own. The cast
// relies on getting back the same chunk that was handed over.
template <class Chunk>
Chunk& AttachAsFirstVoice(CVerticalEventChunk& event, std::unique_ptr<Chunk> chunk)
{
    return static_cast<Chunk&>(event.AttachDurationChunk(std::move(chunk), 0));
}

} // namespace

// The place must be valid, since its measure is used unchecked. Positions outside the measure are
// moved to its nearest edge: -5 becomes 0, and MeasureWidth becomes MeasureWidth - 1.
CVerticalEventChunk& CScoreBuilder::AddEvent(const Place& place, int position)
{
    auto event = std::make_unique<CVerticalEventChunk>(NextId());
    event->SetPosition(std::clamp(position, 0, MeasureWidth - 1));
    return static_cast<CVerticalEventChunk&>(place.measure->AddChunk(std::move(event)));
}

// Goes through one staff of the cursor's system, bar by bar, up to and including the bar that ends
// the line. Without a system the result is empty.
std::vector<CVerticalEventChunk*> CScoreBuilder::CollectVerticalEvents(int cursor) const
{
    std::vector<CVerticalEventChunk*> events;
    const CMeasure* measure = cursors[cursor].system < 0
                                  ? nullptr
                                  : VisibleMeasure(*systemFirstBars[cursors[cursor].system], cursors[cursor].staff);
    for (; measure != nullptr;
         measure = IsSystemEndBar(measure->GetSystem()) ? nullptr : measure->GetNextSystemMeasure())
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
            events.push_back(event);
    return events;
}

// Chords

CBeamChunkData* CScoreBuilder::NewBeam(int cursor, int startY, int endY)
{
    // The column hardly matters, as a beam belongs to a staff and not to a measure. AddStem moves
    // it if its first stem turns out to be on another staff.
    const Place place = MeasureAt(cursor, 0);
    if (!place)
        return nullptr;
    auto beam = std::make_unique<CBeamChunkData>(NextId());
    beam->SetPitches(HeightOfRow(cursor, startY), HeightOfRow(cursor, endY));
    return static_cast<CBeamChunkData*>(&place.measure->GetStaff().AddLongChunkData(std::move(beam)));
}

CStemChunk* CScoreBuilder::AddStem(int cursor, int x, int code, int dots, bool beforeX, CBeamChunkData* beam)
{
    Place place = MeasureAt(cursor, x);
    // Cleared before the place is checked, so that after a failure AddNoteToStem drops the heads
    // instead of adding them to the previous chord.
    currentStem = nullptr;
    if (!place)
        return nullptr;
    // Two stems at the same x, one before and one after it, thus get offsets two units apart.
    place.offset += beforeX ? -1 : 1;
    CVerticalEventChunk& event = AddEvent(place, MeasurePosition(place));
    currentStem = &AttachAsFirstVoice(event, std::make_unique<CStemChunk>(NextId(), code, dots));
    // A beam cannot reach into another staff: it belongs to that of its first stem.
    if (beam != nullptr && beam->GetStems().empty() && beam->GetStaff() != event.GetStaff())
        event.GetStaff()->AddLongChunkData(beam->GetStaff()->RemoveLongChunkData(*beam));
    // If the beam already has stems on another staff, this stem is still added, but without the
    // beam.
    if (beam != nullptr && beam->GetStaff() == event.GetStaff()) {
        beam->AddStem(*currentStem);
        beam->Refresh();
    }
    return currentStem;
}

void CScoreBuilder::AddTremolo(CStemChunk* first, CStemChunk* second, int strokes)
{
    // Both stems must exist and be on one staff, because the tremolo is stored with that staff.
    if (first == nullptr || second == nullptr ||
        first->GetVerticalEvent()->GetStaff() != second->GetVerticalEvent()->GetStaff())
        return;
    auto tremolo = std::make_unique<CLongTremoloChunkData>(NextId());
    tremolo->SetProperty(CLongTremoloChunkData::Strokes, std::max(strokes, 1));
    tremolo->AddStem(*first);
    tremolo->AddStem(*second);
    first->GetVerticalEvent()->GetStaff()->AddLongChunkData(std::move(tremolo));
}

/// How many steps lower its notes are written than they are printed. All lines begin with their clefs.
int CScoreBuilder::DropOfClef(const CVerticalEventChunk& event) const
{
    // Without any recorded drop the search is skipped. AddClef records them, so a clef must be
    // added before the notes it governs.
    const CMeasure* measure = dropsOfClefs.empty() ? nullptr : event.GetMeasure();
    for (int before = event.GetPosition(); measure != nullptr; measure = measure->GetPrevSystemMeasure()) {
        const CMeasureChunk* last = nullptr;
        // Of several clefs at or before the event the one farthest right counts; at equal
        // positions, the later one in the list.
        for (const auto& chunk : measure->GetChunks())
            if (chunk->tag == tags::Clef && chunk->GetPosition() <= before &&
                (last == nullptr || chunk->GetPosition() >= last->GetPosition()))
                last = chunk.get();
        // The nearest clef decides even if it has no drop. Looking further back would apply a clef
        // that is no longer in force.
        if (last != nullptr) {
            const auto drop = dropsOfClefs.find(last);
            return drop != dropsOfClefs.end() ? drop->second : 0;
        }
        // In earlier bars every clef stands before the event, so the limit is opened to the whole
        // width.
        before = MeasureWidth;
    }
    return 0;
}

CNoteChunk* CScoreBuilder::AddNoteToStem(int position, int accidental, int relation, const CRect& rect)
{
    if (currentStem == nullptr)
        return nullptr;
    const int staff = relation < 0 ? PositionOnStaffAbove : relation > 0 ? PositionOnStaffBelow : PositionOnOwnStaff;
    // The drop belongs to the clef of the stem's own staff, so heads meant for the staff above or
    // below keep their printed position. With a drop of 7, position 9 becomes 2.
    position -= relation == 0 ? DropOfClef(*currentStem->GetVerticalEvent()) : 0;
    auto note = std::make_unique<CNoteChunk>(NextId(), StepOfHead(position) | staff, AccidentalOf(accidental));
    // SetStemLength and the search for ties go by this rectangle later.
    note->SetRecogRect(OnPage(rect));
    return &currentStem->AddNote(std::move(note));
}

// Call this after the notes have been added, since it looks for the head nearest to the tip of the
// stem. With the stem up, a lower end at row 300 and heads centred at 300 and 270, it measures
// from 270. Without notes it measures from the end of the stem's own rectangle.
void CScoreBuilder::SetStemLength(int cursor, CStemChunk& stem, bool up, const CRect& rect)
{
    // The score counts from the last head, not from where the stem begins.
    int from = up ? rect.bottom : rect.top;
    for (const auto& note : stem.GetNotes()) {
        const int y = note->GetRecogRect().rect.Center().y;
        from = up ? std::min(from, y) : std::max(from, y);
    }
    const int length =
        std::max(std::abs(HeightOfRow(cursor, up ? rect.top : rect.bottom) - HeightOfRow(cursor, from)), ShortestStem);
    // The sign carries the direction: positive is up, negative is down.
    stem.SetStemLength(up ? length : -length);
}

CStemChunk* CScoreBuilder::AddGraceNote(int cursor, const CRect& rect, int position, int accidental, bool isLong,
                                        int code, CBeamChunkData* beam)
{
    const Place place = MeasureAt(cursor, rect.left);
    if (!place)
        return nullptr;
    CVerticalEventChunk& event = AddEvent(place, MeasurePosition(place));
    event.SetGraceKind(isLong ? CVerticalEventChunk::Appoggiatura : CVerticalEventChunk::Acciaccatura);
    CStemChunk& stem = AttachAsFirstVoice(event, std::make_unique<CStemChunk>(NextId(), code));
    // AddNoteToStem works on the current stem, so this must be set before the head is added.
    // Further heads go to this stem too, until another one is begun.
    currentStem = &stem;
    stem.SetStemLength(stem.GetStoredLength() / 2);
    AddNoteToStem(position, accidental, 0, rect);
    if (beam != nullptr && beam->GetStaff() == event.GetStaff()) {
        beam->AddStem(stem);
        beam->Refresh();
    }
    return &stem;
}

CArpeggioChunk* CScoreBuilder::AddArpeggio(int cursor, CVerticalEventChunk& event, const CRect& rect,
                                           CArpeggioChunk* partner)
{
    // An event has one arpeggio at most. A second call for the same event keeps it and only sets
    // its range anew.
    if (event.GetArpeggio() == nullptr)
        event.SetArpeggio(std::make_unique<CArpeggioChunk>(NextId()));
    CArpeggioChunk* arpeggio = event.GetArpeggio();
    arpeggio->SetRange(HeightOfRow(cursor, rect.top) / HeightOfStep, HeightOfRow(cursor, rect.bottom) / HeightOfStep);
    // An arpeggio that runs over two staves is made by two calls, the second of which passes the
    // first result as partner. It is not linked to itself.
    if (partner != nullptr && partner != arpeggio)
        partner->LinkTo(arpeggio);
    return arpeggio;
}

// Rests

CRestChunk* CScoreBuilder::AddRest(int cursor, int x, int code, int dots, const CRect& rect)
{
    constexpr int Rounding = 0x77; // of a height, a little less than half a step
    const Place place = MeasureAt(cursor, x);
    if (!place)
        return nullptr;

    // Block rests are placed by their lower edge, the others by their middle.
    const bool isBlock = code < duration::Quarter;
    const int y = isBlock ? rect.bottom : (rect.top + rect.bottom) / 2;
    // Adding nearly half a step before the division rounds to the nearest step: a height of 2.4
    // steps gives 2, and 2.6 gives 3.
    int step = (CursorStaff(cursor).VerticalPosition(y) + Rounding) / HeightOfStep;
    // One step off the middle counts as inaccurate reading, so such a rest goes exactly to the
    // middle.
    if (std::abs(step - MiddleStep) <= 1)
        step = MiddleStep;
    const int bottomLine = place.measure->GetBottomLinePosition();
    // Neighbouring lines are two steps apart: with five lines the top one is 8 steps above the
    // bottom one.
    const int topLine = bottomLine + 2 * (place.measure->GetLineCount() - 1);
    // This has to be decided before AddEvent, or a refused rest would leave an empty event in the
    // measure.
    if (step > topLine + FarthestRest || step < bottomLine - FarthestRest)
        return nullptr;
    // A rest 3 steps above the middle moves to 4, and one 3 below moves to 4 below, while one at a
    // distance of 2 stays.
    if (!isBlock && std::abs(step - MiddleStep) > 2) // one that has made way for another voice stays clear of it
        step += step > MiddleStep ? 1 : -1;

    CVerticalEventChunk& event = AddEvent(place, MeasurePosition(place));
    CRestChunk& rest = AttachAsFirstVoice(event, std::make_unique<CRestChunk>(NextId(), code, dots));
    rest.SetPitch(step | PositionOnOwnStaff);
    rest.SetRecogRect(OnPage(rect));
    return &rest;
}

// Tablature

CTabulatureStemChunk* CScoreBuilder::AddTabStem(int cursor, const CRect& rect, int code, int dots)
{
    // Leaves the current stem alone: the caller keeps the returned stem and passes it to
    // AddTabNote for each number.
    const Place place = MeasureAt(cursor, rect.left);
    if (!place)
        return nullptr;
    CVerticalEventChunk& event = AddEvent(place, MeasurePosition(place));
    auto& stem = AttachAsFirstVoice(event, std::make_unique<CTabulatureStemChunk>(NextId(), code, dots));
    stem.SetRecogRect(OnPage(rect));
    return &stem;
}

// The stem takes over the note; the returned pointer does not own it.
CTabulatureNoteChunk* CScoreBuilder::AddTabNote(CTabulatureStemChunk& stem, int string, int fret, const CRect& rect)
{
    auto note = std::make_unique<CTabulatureNoteChunk>(NextId());
    note->SetString(string);
    note->SetFret(fret);
    note->SetRecogRect(OnPage(rect));
    return &stem.AddNote(std::move(note));
}

} // namespace vx
