#include "Score/Edits/HeldChords.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Measure.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vx {

namespace {

struct WrittenValue
{
    int32_t code;
    int32_t dots;
};

std::optional<WrittenValue> FindValueThatLasts(int32_t length)
{
    constexpr int32_t MostDots = 2;
    for (int32_t code = duration::Breve; code <= duration::HundredTwentyEighth; ++code) {
        for (int32_t dots = 0; dots <= MostDots; ++dots) {
            if (DurationLength(code, dots) == length)
                return WrittenValue{code, dots};
        }
    }
    return std::nullopt;
}

struct Part
{
    int32_t start;
    WrittenValue value;
};

/// One value where there is one, else several that begin on their beats. Nothing for what no values last.
std::vector<Part> ListParts(int32_t start, int32_t end)
{
    if (const auto value = FindValueThatLasts(end - start))
        return {{start, *value}};
    std::vector<Part> parts;
    for (const RestValue& value : SplitIntoRests(start, end)) {
        parts.push_back({value.start, {value.durationCode, 0}});
        start = value.start + DurationLength(value.durationCode, 0);
    }
    return start == end ? parts : std::vector<Part>();
}

void SetValue(CEditTransaction& transaction, CDurationChunk& chunk, WrittenValue value)
{
    if (chunk.GetDurationCode() != value.code)
        chunk.SetDurationCodeWithUndo(transaction, value.code);
    if (chunk.GetDots() != value.dots)
        chunk.ChangeDots(transaction, value.dots, false);
}

/// What begins first behind the new barline.
struct FirstBehind
{
    int32_t time;
    int32_t position;
};

int32_t CutOf(const CMeasure& measure, int32_t x) { return std::clamp(measure.PositionOfX(x), 1, MeasureWidth - 1); }

std::optional<FirstBehind> FindFirstBehind(const CSystem& bar, int32_t x)
{
    std::optional<FirstBehind> first;
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->GetWholeMeasureRest() != nullptr)
            continue; // It stands in the middle, and begins at the start.
        for (const TimedVoice& timed : TimeVoices(*measure)) {
            const int32_t position = timed.chunk->GetPosition();
            if (position >= CutOf(*measure, x) && (!first || timed.start < first->time))
                first = {timed.start, position};
        }
    }
    return first;
}

CVerticalEventChunk& FindOrInsertEvent(CEditTransaction& transaction, CMeasure& measure, int32_t position)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const auto isThere = [&](const CVerticalEventChunk* event) { return event->GetPosition() == position; };
    const auto found = std::find_if(events.begin(), events.end(), isThere);
    return found != events.end() ? **found : InsertVerticalEvent(transaction, measure, position);
}

/// The notes go on in another chord, which also takes over the ties to the next one.
void TieOver(CEditTransaction& transaction, CStemChunk& held, CStemChunk& second)
{
    if (held.IsStemDown() != second.IsStemDown())
        second.FlipStem(transaction, true);
    if (const auto strokes = held.GetArticulations().tremoloStrokes; strokes != 0) {
        StemArticulations marks = second.GetArticulations();
        marks.tremoloStrokes = strokes;
        second.ChangeStemArticulations(transaction, marks);
    }
    std::vector<CNoteChunk*> notes;
    for (const auto& note : held.GetNotes())
        notes.push_back(note.get());
    for (CNoteChunk* note : notes) {
        CNoteChunk& next = InsertNote(transaction, second, note->GetPosition());
        CNoteBaseChunk* target = nullptr;
        if (CTieChunkData* tie = note->GetOutgoingTie()) {
            target = tie->GetEndNote();
            tie->DeleteWithUndo(transaction);
        }
        note->TieToNext(transaction, next, false);
        if (target != nullptr)
            next.CreateTieTo(transaction, *target, false, next.TiesBelow());
    }
}

void Divide(CEditTransaction& transaction, const TimedVoice& held, const FirstBehind& behind, int32_t cut)
{
    CDurationChunk* chunk = held.chunk;
    CMeasure& measure = *chunk->GetMeasure();
    std::vector<Part> parts = ListParts(held.start, behind.time);
    const std::vector<Part> after = ListParts(behind.time, held.end);
    if (parts.empty() || after.empty() || chunk->GetTupletRatio() ||
        (chunk->tag != tags::Stem && chunk->tag != tags::Rest))
        return;
    parts.insert(parts.end(), after.begin(), after.end());
    std::vector<int32_t> positions; // while the times are as they were
    for (const Part& part : parts) {
        const int32_t position = part.start == behind.time ? behind.position : measure.TimeToPosition(part.start);
        positions.push_back(part.start < behind.time ? std::min(position, cut - 1) : std::max(position, cut));
    }
    SetValue(transaction, *chunk, parts.front().value);
    for (size_t i = 1; i < parts.size(); ++i) {
        CVerticalEventChunk& event = FindOrInsertEvent(transaction, measure, positions[i]);
        const int voice = chunk->GetVoice();
        if (chunk->tag == tags::Rest) {
            CRestChunk* rest = InsertRest(transaction, event, voice, parts[i].value.code);
            if (chunk->IsHidden())
                rest->HideWithUndo(transaction, true);
            chunk = rest;
        }
        else {
            CStemChunk* next = GetOrInsertStem(transaction, event, voice, parts[i].value.code);
            TieOver(transaction, static_cast<CStemChunk&>(*chunk), *next);
            chunk = next;
        }
        SetValue(transaction, *chunk, parts[i].value);
    }
}

/// Where a value is wrong, a chord only seems to be held over the barline.
bool EndsEverywhereAtOnce(const CSystem& bar)
{
    return std::all_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
        return measure->CountVerticalEvents() == 0 || measure->GetWholeMeasureRest() != nullptr ||
               std::abs(measure->GetContentLength() - bar.GetContentLength()) <= TimedVoice::Tolerance;
    });
}

} // namespace

void DivideAtNewBarline(CEditTransaction& transaction, CSystem& bar, int32_t x)
{
    const std::optional<FirstBehind> behind = FindFirstBehind(bar, x);
    if (!behind || !EndsEverywhereAtOnce(bar))
        return;
    for (const auto& measure : bar.GetMeasures()) {
        if (measure->GetWholeMeasureRest() != nullptr)
            continue; // Both bars get one.
        const int32_t cut = CutOf(*measure, x);
        for (const TimedVoice& timed : TimeVoices(*measure)) {
            if (timed.chunk->GetPosition() < cut && timed.start < behind->time &&
                timed.end > behind->time + TimedVoice::Tolerance)
                Divide(transaction, timed, *behind, cut);
        }
    }
}

} // namespace vx
