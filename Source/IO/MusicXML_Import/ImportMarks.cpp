// What stands at the notes of an imported file, beside the marks of their chords: arpeggios, glissandi, trills, breath
// marks and fingerings.

#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/Staff.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <utility>

namespace vx {

using namespace musicxml;

/// The chords are in the order of the file.
void MusicXMLImporter::WriteMarks(const std::vector<Chord*>& chords)
{
    // Arpeggios need all chords at once, since one line can cover several voices and be linked
    // across staves. The rest goes chord by chord in file order, because glissandi and wavy lines
    // wait in current for a stop that comes later.
    WriteArpeggios(chords);
    for (const Chord* chord : chords) {
        WriteGlissandi(*chord);
        WriteTrills(*chord);
        // SpreadMoments has made the end of such a chord a moment of the grid, so there is a place
        // just before it.
        if (chord->hasBreath)
            CSimpleMeasureChunk::InsertWithUndo(*transaction, *chord->written->GetMeasure(), tags::Breath, 0,
                                                measure.grid.GetPositionBefore(chord->GetEnd()));
        if (!chord->fingerings.empty())
            WriteFingerings(*chord);
    }
}

/// The notes of one event share their line, whatever their voices are.
void MusicXMLImporter::WriteArpeggios(const std::vector<Chord*>& chords)
{
    std::map<int32_t, std::vector<const Chord*>> events; // by their ids: a file always becomes the same score
    for (const Chord* chord : chords) {
        // This only creates the entry. Its list is filled below, once it is known which events
        // have an arpeggio at all.
        if (std::any_of(chord->heads.begin(), chord->heads.end(), [](const Head& head) { return head.isInArpeggio; }))
            events[chord->written->GetVerticalEvent()->GetId()];
    }
    // Chords without an arpeggio join the list too if they share an event with one that has it.
    // Only so can isWhole notice the heads that are left out. Each list gets at least the chord
    // that created it, so front() is valid.
    for (const Chord* chord : chords) {
        if (const auto event = events.find(chord->written->GetVerticalEvent()->GetId()); event != events.end())
            event->second.push_back(chord);
    }

    std::map<std::pair<Time, int>, std::map<int, CArpeggioChunk*>> lines; // by time and number; then by staff
    for (const auto& [id, members] : events) {
        std::set<int32_t> rolled; // positions
        bool isWhole = true;
        for (const Chord* chord : members) {
            for (const Head& head : chord->heads) {
                isWhole &= head.isInArpeggio;
                // Heads on a tablature have no written note. An event with only such heads leaves
                // the set empty and gets no arpeggio.
                if (head.isInArpeggio && head.written != nullptr)
                    rolled.insert(head.written->GetPosition());
            }
        }
        const Chord& first = *members.front();
        CArpeggioChunk* arpeggio =
            rolled.empty() ? nullptr
                           : InsertArpeggio(*transaction, *first.written->GetVerticalEvent(),
                                            first.arpeggioGoesDown ? CArpeggioChunk::WithArrow : CArpeggioChunk::Plain);
        if (arpeggio == nullptr)
            continue;
        // The set is sorted, so its ends are the outermost rolled notes. If the heads at 2 and 4
        // are rolled but not the one at 6, the range is set from 4 to 2.
        if (!isWhole)
            arpeggio->SetRange(*rolled.rbegin(), *rolled.begin());
        // A grace chord has the same onset as its main chord, and would compete with it for the
        // same staff in this map.
        if (first.arpeggioNumber && !first.IsGrace())
            lines[{first.onset, *first.arpeggioNumber}][first.staff] = arpeggio;
    }
    // Each staff is linked to the next one that takes part: 0 to 1, then 1 to 2. With a single
    // staff the loop inside does nothing.
    for (const auto& [key, staves] : lines) {
        for (auto lower = std::next(staves.begin()); lower != staves.end(); ++lower)
            std::prev(lower)->second->LinkTo(lower->second);
    }
}

// A start waits in the slot of its number, counted from 1, until a stop with that number takes it,
// even in a later measure. A new start replaces a waiting one, and a stop without a start draws
// nothing.
void MusicXMLImporter::WriteGlissandi(const Chord& chord)
{
    for (const Head& head : chord.heads) {
        if (head.written == nullptr)
            continue;
        for (const SpannerEnd& end : head.glissandi) {
            CNoteChunk*& start = current.glissandi[end.number - 1];
            if (end.type == SpannerEnd::Start)
                start = head.written;
            else if (end.type == SpannerEnd::Stop && start != nullptr)
                std::exchange(start, nullptr)->AddGlissandoTo(*transaction, *head.written);
        }
    }
}

/// Without a wavy line it only lasts as long as its note.
void MusicXMLImporter::WriteTrills(const Chord& chord)
{
    const auto findEnd = [&](SpannerEnd::Type type) {
        return std::find_if(chord.wavyLines.begin(), chord.wavyLines.end(),
                            [&](const SpannerEnd& end) { return end.type == type; });
    };
    const auto stop = findEnd(SpannerEnd::Stop);
    // The stop comes first, so that a line from an earlier chord is written before this chord's
    // own trill can take over its number. It counts even if this chord has no trill.
    if (stop != chord.wavyLines.end()) {
        OpenTrill& open = current.trills[stop->number - 1];
        if (open.first != nullptr)
            WriteTrill(std::exchange(open, {}), *chord.written);
    }
    if (!chord.hasTrill)
        return;
    const OpenTrill trill = {chord.written, chord.trillAccidental};
    const auto start = findEnd(SpannerEnd::Start);
    if (start == chord.wavyLines.end())
        return WriteTrill(trill, *chord.written);
    // The line begins and ends at this one note. With two wavy-line entries, SpreadMoments has
    // added the chord's end to the grid. If the place before the end is 100 and the clef position
    // there is 110, the line ends at 105.
    if (stop != chord.wavyLines.end() && stop->number == start->number) {
        const Time end = chord.GetEnd(); // The line is drawn a little beyond its end, but not into the next note.
        return WriteTrill(trill, *chord.written,
                          (measure.grid.GetPositionBefore(end) + measure.grid.GetClefPosition(end)) / 2);
    }
    // A trill still waiting under this number never got its stop, so it is written over its own
    // note only. EndOpenLines does the same when the part ends.
    const OpenTrill before = std::exchange(current.trills[start->number - 1], trill);
    if (before.first != nullptr)
        WriteTrill(before, *before.first);
}

/// The line ends at the last note, or at a place behind it in its bar.
void MusicXMLImporter::WriteTrill(const OpenTrill& open, const CDurationChunk& last, std::optional<int32_t> lineEnd)
{
    // A stop on another staff, or not behind the first note, cannot end the line. The trill then
    // covers its first note alone.
    const bool goesOn =
        &last.GetMeasure()->GetStaff() == &open.first->GetMeasure()->GetStaff() &&
        last.GetVerticalEvent()->GetBarPositionKey() > open.first->GetVerticalEvent()->GetBarPositionKey();
    const CDurationChunk& end = goesOn ? last : *open.first;
    // The line reaches at least one unit behind its last note. For a note at 40 it ends at 41
    // without lineEnd, and at 60 if lineEnd is 60.
    auto* trill = static_cast<CTrillChunkData*>(CLongChunkData::CreateWithUndo(
        *transaction, tags::Trill, 0, {open.first->GetMeasure(), open.first->GetPosition() - 1},
        {end.GetMeasure(), std::max(lineEnd.value_or(0), end.GetPosition() + 1)}));
    trill->SetVoice(open.first->GetVoice());
    trill->SetAccidental(open.accidental);
    symbolsBelow[trill] = false;
}

/// The fingers of a chord stand over each other as its notes do, those of an ornament beside each other.
void MusicXMLImporter::WriteFingerings(const Chord& chord)
{
    constexpr int32_t HeightOfNumbers = 11, HeightOfCircles = 16; // in 96ths of an inch
    tagETextStyle style = score.textStyles.GetStyle(CETextStyleMgr::DefaultStyle);
    std::vector<Fingering> fingers = chord.fingerings;
    // The highest step comes first and so becomes the top line. Fingers on the same step keep the
    // order of the file, which the row for an ornament relies on.
    std::stable_sort(fingers.begin(), fingers.end(),
                     [](const Fingering& a, const Fingering& b) { return a.step > b.step; });
    // A chord gets up to two texts, one for each side. Fingers without a told side go above.
    for (const bool below : {false, true}) {
        TextData text;
        text.lines.clear();
        for (const Fingering& finger : fingers) {
            if (finger.below.value_or(false) == below)
                text.AppendLine(CString(std::string(finger.text)));
        }
        if (text.lines.empty())
            continue;
        const bool hasString = std::any_of(text.lines.begin(), text.lines.end(),
                                           [](const auto& line) { return !line.empty() && line[0] >= CircledOne; });
        // One circled number makes the whole text larger. The height is set anew for each side, as
        // both share this style.
        style.font.height = -(hasString ? HeightOfCircles : HeightOfNumbers);
        text.styleIndex = FindStyle(style);
        // Several fingers at a single note are played in turn, so the lines "2", "3", "2" become
        // the row "2 3 2".
        if (chord.heads.size() == 1 && text.lines.size() > 1) {
            std::u32string row;
            for (const std::u32string& finger : std::exchange(text.lines, {}))
                row += (row.empty() ? U"" : U" ") + finger;
            text.lines.push_back(row);
        }
        CTextChunk& written =
            *CTextChunk::Insert(*transaction, *chord.written->GetMeasure(), chord.written->GetPosition());
        written.SetTextData(text);
        symbolsBelow[&written] = below;
    }
}

} // namespace vx
