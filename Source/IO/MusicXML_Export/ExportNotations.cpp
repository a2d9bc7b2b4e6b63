// What stands at the notes of an exported file: ties, slurs, tuplets, ornaments and marks.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <functional>
#include <iterator>

namespace vx {

namespace {

// The side of a mark is negative above the notes and positive below; 0 means that the mark is not
// there, which callers have to rule out first.
const char* PlacementOfSide(int side) { return side < 0 ? "above" : "below"; }

// Ties and glissandos belong to the single head, but slurs to its stem, so one slur makes this
// true for each note of the chord.
bool HasArcs(const CNoteChunk& head)
{
    return head.GetIncomingTie() != nullptr || head.GetOutgoingTie() != nullptr ||
           head.GetIncomingGlissando() != nullptr || head.GetOutgoingGlissando() != nullptr ||
           !head.GetStem()->GetSpanners(tags::Slur).empty();
}

bool HasMarks(const CStemChunk& stem, std::string_view group)
{
    // The group is compared too, so that a staccato does not open an element for ornaments, for
    // example.
    return std::any_of(std::begin(musicxml::Marks), std::end(musicxml::Marks), [&](const auto& mark) {
        return mark.group == group && stem.GetArticulations().SideOf(mark.kind) != 0;
    });
}

bool HasOrnaments(const CStemChunk& stem)
{
    return HasMarks(stem, musicxml::Ornaments) || stem.GetArticulations().tremoloStrokes != 0 || stem.IsTremoloPart() ||
           !stem.GetSpanners(tags::Trill).empty();
}

} // namespace

/// A rest has no note. What belongs to a whole chord stands only at its first note, since other programs would show it
/// once for each.
void MusicXMLExporter::WriteNotations(const CDurationChunk& chunk, const CNoteBaseChunk* note, bool first)
{
    // Three cases follow from this cast: a head with its stem, a tablature note, for which head
    // and stem are null though the note is not, and a rest, where the note is null as well.
    const auto* head = dynamic_cast<const CNoteChunk*>(note);
    const CStemChunk* stem = head == nullptr ? nullptr : head->GetStem();
    const bool ornaments = first && stem != nullptr && HasOrnaments(*stem);
    const std::vector<CString> fingers = stem == nullptr ? std::vector<CString>() : ListFingers(*note);
    // A tablature note has its fret and string to tell, so it is technical without any further
    // mark. This also carries it past the return below, which does not look for tablature slurs.
    const bool technical =
        stem != nullptr ? !fingers.empty() || (first && HasMarks(*stem, musicxml::Technical)) : note != nullptr;
    const bool breathes = first && BreathesBehind(chunk);
    const bool articulations = first && stem != nullptr && (breathes || HasMarks(*stem, musicxml::Articulations));
    const bool fermata = first && chunk.GetFermata() != 0;
    const bool arpeggio = head != nullptr && head->IsInArpeggio();
    // Decided before anything is opened, so that notes without notations get no empty element.
    // What is tested here has to cover whatever is written below, or it would be lost without
    // notice.
    if (!ornaments && !technical && !articulations && !arpeggio && !fermata && chunk.GetTuplet(0) == nullptr &&
        (head == nullptr || !HasArcs(*head)))
        return;

    xml.Open("notations");
    // Ties are written for each note of a chord, since each note has its own.
    if (note != nullptr)
        WriteTied(*note);
    if (first) {
        for (const CLongChunkData* slur : chunk.GetSpanners(tags::Slur))
            WriteSlur(static_cast<const CSlurChunkData&>(*slur), chunk);
        if (note != nullptr && head == nullptr)
            WriteTablatureSlurs(chunk);
        // Tuplets may be nested; the list ends at the first null.
        for (size_t i = 0; const CTupletChunkData* tuplet = chunk.GetTuplet(i); ++i)
            WriteTuplet(*tuplet, chunk);
    }
    if (head != nullptr)
        WriteGlissando(*head);
    if (ornaments)
        WriteOrnaments(*stem);
    if (technical)
        WriteTechnical(*note, first, fingers);
    if (articulations)
        WriteArticulations(*stem, breathes);
    // The sign of the fermata tells its side: negative is upright, positive is inverted.
    if (fermata)
        xml.WriteEmptyElement("fermata", {{"type", chunk.GetFermata() < 0 ? "upright" : "inverted"}});
    if (arpeggio)
        WriteArpeggio(*chunk.GetVerticalEvent()->GetArpeggio());
    xml.EndElement();
}

bool MusicXMLExporter::IsCutOff(const CLongChunkData& spanner) const
{
    // While a passage is repeated, a spanner that does not consist of exactly one piece is left
    // out, since its other end may lie outside. The callers ask this before they take a number
    // from a pool.
    return isRepeating && spanner.GetPieces().size() != 1;
}

/// Chords whose line runs over several staves have the same number.
void MusicXMLExporter::WriteArpeggio(const CArpeggioChunk& arpeggio)
{
    const std::vector<CArpeggioChunk*> line = arpeggio.GetChain();
    std::optional<int> number;
    if (line.size() > 1) {
        // Numbers go round: with a Size of 6, the lines get 1 to 6 and the seventh gets 1 again.
        const auto next = static_cast<int>(longArpeggios.size() % SpannerNumberPool::Size) + 1;
        // The first chord of the line is the key. If it is known already, emplace keeps the number
        // given before and ignores the new one, so each chord of the line gets the same.
        number = longArpeggios.emplace(line.front(), next).first->second;
    }
    const char* direction = arpeggio.GetKind() == CArpeggioChunk::WithArrow ? "down" : nullptr;
    xml.WriteEmptyElement("arpeggiate", {{"number", number}, {"direction", direction}});
}

// Spanners

/// The pitch of its note tells which tie it is. Numbers would run out under a chord of seven notes.
void MusicXMLExporter::WriteTied(const CNoteBaseChunk& note)
{
    const auto write = [&](const CTieChunkData& tie, const char* type) {
        if (!IsCutOff(tie))
            xml.WriteEmptyElement("tied", {{"type", type}, {"orientation", tie.IsBelow() ? "under" : "over"}});
    };
    // The end comes before the start, so that a note in the middle of a chain closes one tie
    // before it opens the next.
    if (const CTieChunkData* tie = note.GetIncomingTie())
        write(*tie, "stop");
    if (const CTieChunkData* tie = note.GetOutgoingTie())
        write(*tie, "start");
}

void MusicXMLExporter::WriteGlissando(const CNoteChunk& head)
{
    const auto write = [&](const char* type, int number) {
        if (number != 0)
            xml.WriteEmptyElement("glissando", {{"type", type}, {"number", number}});
    };
    if (const CGlissChunkData* glissando = head.GetIncomingGlissando(); glissando != nullptr && !IsCutOff(*glissando)) {
        const CNoteBaseChunk* first = glissando->GetStartNote();
        // The end of a glissando may be written before its start, for example when the start is in
        // a voice that follows later. It is then the first end to ask for a number.
        const bool stopsFirst = first != nullptr && IsWrittenBefore(*head.GetStem(), *first->GetStem());
        write("stop", current.glissandi.NumberEnd(glissando->GetId(), stopsFirst));
    }
    if (const CGlissChunkData* glissando = head.GetOutgoingGlissando(); glissando != nullptr && !IsCutOff(*glissando))
        write("start", current.glissandi.NumberEnd(glissando->GetId(), true));
}

void MusicXMLExporter::WriteSlur(const CSlurChunkData& slur, const CDurationChunk& stem)
{
    const CDurationChunk& first = slur.GetStemAt(CSlurChunkData::Start);
    const bool starts = &first == &stem;
    // Chords between the two ends write nothing. A slur that covers a single chord would start and
    // stop at the same note, so it is left out as well.
    if ((!starts && &slur.GetStemAt(CSlurChunkData::End) != &stem) || slur.CountCoveredChords() < 2)
        return;
    WriteSlurEnd(slur, starts, starts || IsWrittenBefore(stem, first));
}

/// A slur does not act on the chords of a tablature, so it is known by where its ends stand.
void MusicXMLExporter::WriteTablatureSlurs(const CDurationChunk& chord)
{
    const CMeasure& measure = *chord.GetMeasure();
    for (const CLongChunk* piece : measure.GetPieces()) {
        const CLongChunkData& spanner = piece->GetData();
        // IsComplete comes before the markers are dereferenced below.
        if (spanner.tag != tags::Slur || !spanner.IsComplete() || !spanner.ConcernsVoice(chord.GetVoice()))
            continue;
        const CLongChunkEnd& start = *spanner.GetStartMarker();
        const CLongChunkEnd& end = *spanner.GetEndMarker();
        // True when the slur starts in this measure to the right of the given chord. No chord at
        // all counts as lying before it, which makes the first chord of the voice a possible
        // start.
        const auto liesBefore = [&](const CDurationChunk* other) {
            return start.GetMeasure() == &measure && (other == nullptr || other->GetPosition() < start.GetPosition());
        };
        const auto liesBehind = [&](const CDurationChunk* other) {
            return end.GetMeasure() == &measure && (other == nullptr || other->GetPosition() > end.GetPosition());
        };
        // With chords at 10, 20 and 30 and a slur from 18 to 32, the chord at 20 starts it: the
        // one before lies left of 18 and the next is not behind 32. The chord at 30 stops it, as
        // nothing follows.
        const bool starts = liesBefore(measure.GetPrevVoiceChunk(&chord, chord.GetVoice()));
        const bool ends = liesBehind(measure.GetNextVoiceChunk(&chord, chord.GetVoice()));
        // Equal answers mean a chord in the middle or a slur over one chord alone. The other two
        // tests drop chords that lie outside the slur themselves.
        if (starts != ends && !liesBefore(&chord) && !liesBehind(&chord))
            WriteSlurEnd(static_cast<const CSlurChunkData&>(spanner), starts, starts);
    }
}

void MusicXMLExporter::WriteSlurEnd(const CSlurChunkData& slur, bool starts, bool isWrittenFirst)
{
    if (IsCutOff(slur))
        return;
    // The number is 0 when the pool has none for this end, and the end is then left out.
    if (const int number = current.slurs.NumberEnd(slur.GetId(), isWrittenFirst))
        xml.WriteTextElement("slur", "",
                             {{"type", starts ? "start" : "stop"},
                              {"number", number},
                              {"placement", !starts          ? nullptr
                                            : slur.IsBelow() ? "below"
                                                             : "above"}});
}

void MusicXMLExporter::WriteTuplet(const CTupletChunkData& tuplet, const CDurationChunk& chunk)
{
    // Both portions use the same unit: a triplet of eighths has 3 eighths in the actual portion
    // and 2 in the normal one.
    const auto writePortion = [&](const char* element, int count, CTupletChunkData::WrittenValue unit) {
        xml.Open(element);
        xml.WriteIntElement("tuplet-number", count);
        WriteNoteType("tuplet-type", unit.durationCode);
        for (int dot = 0; dot < unit.dots; ++dot)
            xml.WriteTextElement("tuplet-dot", "");
        xml.EndElement();
    };

    const auto& covered = tuplet.GetCovered();
    // A tuplet is also hidden when none of its notes can be seen. Its elements are still written,
    // with neither bracket nor number.
    const bool isHidden =
        tuplet.IsHidden() || std::all_of(covered.begin(), covered.end(), std::mem_fn(&CDurationChunk::IsHidden));
    const bool showsBothNumbers = tuplet.GetText().ToQString().contains(QLatin1Char(':'));
    const bool showsBrackets = score.GetDocument().GetPageInt(setting::TupletBracket) != setting::NoBracket;
    // A number is taken at the first covered chunk and given back at the last one, so that tuplets
    // nested in between get others.
    if (const int number = tuplet.GetCovered().front() == &chunk ? current.tuplets.Allocate(tuplet.GetId()) : 0) {
        xml.Open("tuplet", {{"type", "start"},
                            {"number", number},
                            {"placement", tuplet.IsBelow() ? "below" : "above"},
                            {"bracket", isHidden || !showsBrackets ? "no" : "yes"},
                            {"show-number", isHidden           ? "none"
                                            : showsBothNumbers ? "both"
                                                               : nullptr}});
        // When its notes cannot be divided evenly, it has only its numbers.
        const auto unit = tuplet.TupletElementValue(divisions).value_or(CTupletChunkData::WrittenValue{0, 0});
        writePortion("tuplet-actual", tuplet.GetActualCount(), unit);
        writePortion("tuplet-normal", tuplet.GetNormalCount(), unit);
        xml.EndElement();
    }
    if (const int number = tuplet.GetCovered().back() == &chunk ? current.tuplets.Release(tuplet.GetId()) : 0)
        xml.WriteTextElement("tuplet", "", {{"type", "stop"}, {"number", number}});
}

// Ornaments

void MusicXMLExporter::WriteOrnaments(const CStemChunk& stem)
{
    const StemArticulations& marks = stem.GetArticulations();
    xml.Open("ornaments");
    // Accidental marks belong to the ornament before them, so each method writes its own right
    // behind the ornament.
    for (const CLongChunkData* trill : stem.GetSpanners(tags::Trill))
        WriteTrill(*trill, stem);
    WriteMarks(stem, musicxml::Ornaments);
    if (marks.tremoloStrokes != 0)
        xml.WriteIntElement("tremolo", marks.tremoloStrokes);
    if (const CLongTremoloChunkData* tremolo = stem.GetTremoloData())
        xml.WriteIntElement("tremolo", tremolo->GetStrokes(), {{"type", stem.IsFirstOfTwoStem() ? "start" : "stop"}});
    xml.EndElement();
}

void MusicXMLExporter::WriteTrill(const CLongChunkData& trill, const CStemChunk& stem)
{
    const bool starts = trill.GetCovered().front() == &stem;
    const bool stops = trill.GetCovered().back() == &stem;
    // The sign is written even for a trill that is cut off; only its wavy line is dropped by the
    // return below.
    if (starts) {
        xml.WriteEmptyElement("trill-mark");
        WriteAccidentalMark(static_cast<const CTrillChunkData&>(trill).GetAccidental(), "above");
    }
    if (IsCutOff(trill))
        return;
    SpannerNumberPool& pool = current.trills;
    const int32_t id = trill.GetId();
    // On a single chord the line starts and stops at the same note, and its number is taken and
    // released here at once. Without a line, the sign alone is enough.
    if (starts && stops) {
        if (!static_cast<const CTrillChunkData&>(trill).HasLine())
            return;
        const int number = pool.Allocate(id);
        for (const char* type : {"start", "stop"}) {
            if (number != 0)
                xml.WriteEmptyElement("wavy-line", {{"type", type}, {"number", number}});
        }
        pool.Release(id);
        return;
    }
    // Chords in the middle look up the number that the first one took, without changing the pool.
    if (const int number = starts ? pool.Allocate(id) : stops ? pool.Release(id) : pool.Find(id))
        xml.WriteEmptyElement("wavy-line", {{"type", starts  ? "start"
                                                     : stops ? "stop"
                                                             : "continue"},
                                            {"number", number}});
}

void MusicXMLExporter::WriteAccidentalMark(uint8_t accidental, const char* placement)
{
    // The flag for parentheses is removed before the search. An accidental without a name in the
    // table writes nothing.
    if (const char* name = NameOf(musicxml::Accidentals, accidental & ~CNoteChunk::InParentheses))
        xml.WriteTextElement("accidental-mark", name, {{"placement", placement}});
}

// Marks

/// Each ornament has the accidentals of its own notes behind it.
void MusicXMLExporter::WriteMarks(const CStemChunk& stem, std::string_view group)
{
    for (const musicxml::MarkName& mark : musicxml::Marks) {
        const int side = mark.group == group ? stem.GetArticulations().SideOf(mark.kind) : 0;
        if (side == 0)
            continue;
        // Only the strong accent has a direction, and it points away from the notes.
        const char* pointsTo = mark.kind != ArticulationKind::StrongAccent ? nullptr : side < 0 ? "up" : "down";
        xml.WriteEmptyElement(mark.name, {{"placement", PlacementOfSide(side)}, {"type", pointsTo}});
        // A set with just this one mark is asked which extra notes the mark has. Asking the
        // articulations of the stem instead would also give the accidentals to the other marks
        // there.
        const StemArticulations own = StemArticulations().With(mark.kind, true);
        if (own.HasUpperNote())
            WriteAccidentalMark(stem.GetArticulations().upperAccidental, "above");
        if (own.HasLowerNote())
            WriteAccidentalMark(stem.GetArticulations().lowerAccidental, "below");
    }
}

void MusicXMLExporter::WriteTechnical(const CNoteBaseChunk& note, bool first, const std::vector<CString>& fingers)
{
    xml.Open("technical");
    if (const auto* fret = dynamic_cast<const CTabulatureNoteChunk*>(&note)) {
        xml.WriteIntElement("fret", fret->GetFret());
        // MusicXML counts strings from the top, starting at 1: on six lines, string 5 is written
        // as 1 and string 0 as 6.
        xml.WriteIntElement("string", note.GetMeasure()->GetLineCount() - fret->GetString());
        return xml.EndElement();
    }
    // The cast holds because the tablature notes have returned above, and the other notes that get
    // here have a stem chunk.
    if (first)
        WriteMarks(static_cast<const CStemChunk&>(*note.GetStem()), musicxml::Technical);
    const auto found = fingerings.find(note.GetVerticalEvent());
    // Called only from the loop over the fingers. These come from the same map under the same
    // event, so the entry exists whenever it is dereferenced. A text that stands at a note gets no
    // placement.
    const auto findPlacement = [&]() -> const char* {
        const CTextChunk& text = *found->second;
        if (FindNoteBehind(text, *found->first) != nullptr)
            return nullptr;
        return text.GetPitch() > HeightAt(4) ? "above" : "below";
    };
    for (const CString& finger : fingers) {
        const char32_t number = finger.ToQString().toStdU32String().front();
        // Circled digits are string numbers. They follow each other in Unicode, so the third one
        // is CircledOne + 2 and gives "3".
        if (number >= CircledOne)
            xml.WriteTextElement("string", CString(QString::number(number - CircledOne + 1)),
                                 {{"placement", findPlacement()}});
        else
            xml.WriteTextElement("fingering", finger, {{"placement", findPlacement()}});
    }
    xml.EndElement();
}

void MusicXMLExporter::WriteArticulations(const CStemChunk& stem, bool breathes)
{
    xml.Open("articulations");
    WriteMarks(stem, musicxml::Articulations);
    if (breathes)
        xml.WriteEmptyElement("breath-mark");
    xml.EndElement();
}

// Signs of the measure that belong to notes

/// Finds the fingerings and the breath marks of a measure. The first bar of a line may begin with the breath behind the
/// one before; one further right has lost its own note.
void MusicXMLExporter::FindSignsOfNotes(const CMeasure& measure)
{
    // Both containers hold one measure at a time, so this has to run before the notes of that
    // measure are written.
    fingerings.clear();
    breaths.clear();
    const CVerticalEventChunk* last = nullptr;
    const auto look = [&](const CMeasure& where, bool untilNote) {
        for (const auto& chunk : where.GetChunks()) {
            if (chunk->tag == tags::VerticalEvent) {
                // In the next measure only what stands before its first event can still belong to
                // this one.
                if (untilNote)
                    return;
                // Kept between the two calls of look, so that a breath at the front of the next
                // bar is given to the last event of this one.
                last = static_cast<const CVerticalEventChunk*>(chunk.get());
            }
            // In the next bar a breath counts only up to the nominal clearance, the room in front
            // of the notes.
            const bool isBehindLast = !untilNote || chunk->GetPosition() <= where.GetNominalClearance();
            if (chunk->tag == tags::Breath && !chunk->IsHidden() && last != nullptr && isBehindLast)
                breaths.insert(last);
        }
    };
    look(measure, false);
    if (const CMeasure* next = measure.GetNextSystemMeasure())
        look(*next, true);
    for (const auto& chunk : measure.GetChunks()) {
        const auto* text = chunk->tag == tags::Text ? static_cast<const CTextChunk*>(chunk.get()) : nullptr;
        const CVerticalEventChunk* event =
            text == nullptr || text->IsHidden() || IsPageText(*text) ? nullptr : FindFingeredEvent(*text);
        if (event != nullptr)
            fingerings.emplace(event, text);
    }
}

bool MusicXMLExporter::IsFingering(const CMeasureChunk& sign) const
{
    // The map is sorted by event and not by text, so the whole of it is searched.
    return std::any_of(fingerings.begin(), fingerings.end(),
                       [&](const auto& fingering) { return fingering.second == &sign; });
}

bool MusicXMLExporter::BreathesBehind(const CDurationChunk& chunk) const
{
    const std::vector<CStemChunk*> stems = chunk.GetVerticalEvent()->CollectStems();
    // With several stems at one event, only the first one takes the breath, so that it is not
    // written once for each voice.
    return breaths.count(chunk.GetVerticalEvent()) != 0 && !stems.empty() && stems.front() == &chunk;
}

/// Returns the fingers of a note. The numbers over or under a chord stand in the order of its notes.
std::vector<CString> MusicXMLExporter::ListFingers(const CNoteBaseChunk& note) const
{
    const CVerticalEventChunk& event = *note.GetVerticalEvent();
    std::vector<CString> fingers;
    std::vector<const CTextChunk*> above, under;
    for (auto [fingering, end] = fingerings.equal_range(&event); fingering != end; ++fingering) {
        const CTextChunk* text = fingering->second;
        const CNoteChunk* behind = FindNoteBehind(*text, event);
        // A text that stands at no note is sorted by its height and shared out among the notes
        // below. One that stands at another note is passed over.
        if (behind == nullptr)
            (text->GetPitch() < HeightAt(4) ? under : above).push_back(text);
        else if (behind == &note)
            fingers.emplace_back(QString::fromStdU32String(text->GetTextData().lines.front()));
    }
    for (std::vector<const CTextChunk*>* texts : {&above, &under}) {
        const bool below = texts == &under;
        const std::vector<CStemChunk*> stems = event.CollectStems();
        // Numbers above go to the first stem of the event and those under it to the last. With a
        // single stem both are the same, and it gets both groups.
        const CStemChunk& stem = *(below ? stems.back() : stems.front());
        if (texts->empty() || note.GetStem() != &stem)
            continue;
        const size_t noteCount = stem.GetNotes().size();
        // The order from top to bottom matters only where there are notes to choose between. The
        // sort is stable, so texts at the same height keep their order.
        if (noteCount > 1) // A recognised chord has a text for each of its fingers.
            std::stable_sort(texts->begin(), texts->end(), [](const CTextChunk* upper, const CTextChunk* lower) {
                return upper->GetPitch() > lower->GetPitch();
            });
        std::vector<std::u32string> lines;
        for (const CTextChunk* text : *texts)
            lines.insert(lines.end(), text->GetTextData().lines.begin(), text->GetTextData().lines.end());
        // Notes are indexed from the lowest one, lines from the highest. Of three notes, index 2
        // is 0 from the top and index 0 is 2.
        const auto fromTop =
            noteCount - 1 - static_cast<size_t>(stem.IndexOfNote(static_cast<const CNoteChunk&>(note)));
        // Fewer numbers than notes belong to those on their side. More are one after the other on the last one.
        const size_t skipped = below && lines.size() < noteCount ? noteCount - lines.size() : 0;
        for (size_t line = 0; line < lines.size(); ++line) {
            // The minimum gathers what is left over on the lowest note: four lines at two notes
            // give the first to the upper note and the other three to the lower one.
            if (std::min(line + skipped, noteCount - 1) != fromTop)
                continue;
            // One line may hold several fingers for the same note, as in "2 3".
            for (const QString& finger : QString::fromStdU32String(lines[line]).split(QChar(u' ')))
                fingers.emplace_back(finger);
        }
    }
    return fingers;
}

} // namespace vx
