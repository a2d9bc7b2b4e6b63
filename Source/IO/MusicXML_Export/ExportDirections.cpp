// The signs, texts and chord symbols of an exported file.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <utility>

namespace vx {

namespace {

// Heights within a chord symbol
constexpr double FretRowHeight = 16 * 72 / 2.54;
// The frame hangs this far under the name of the chord, in the same height units as the row height
// above. WriteHarmony first raises the name by the rows of the frame, then takes this off again to
// place the frame itself.
constexpr int32_t FrameBelowName = 408;

// A sign exactly at HeightAt(6) still counts as below, since the comparison is strict.
const char* PlacementOfHeight(int32_t height) { return height > HeightAt(6) ? "above" : "below"; }

/// Rounded up, since the import rounds down on its way back.
int PercentOfForte(int velocity)
{
    // At least 1, because the next line divides by it.
    const int forte = std::max(DynamicMarkVelocity(CDynaSymbolChunk::F), 1);
    // With a forte of 96, a velocity of 50 becomes (5000 + 95) / 96 = 53 percent. Rounding down on
    // the way back, 53 percent of 96 is 50.88 and so 50 again; plain division would give 52 here
    // and 49 after the import.
    return (velocity * 100 + forte - 1) / forte;
}

/// In layout units.
double HeightAboveTopLine(const CMeasure& measure, int64_t height)
{
    // The low 24 bits of a height hold the position. Both heights lose their higher bits before
    // they are subtracted, and the signed 64-bit type lets the difference become negative under
    // the top line.
    constexpr int64_t WithoutFlags = 0xFFFFFF;
    // Neighbouring lines are two steps apart, so the top line of a staff with five lines is 8
    // steps over its bottom line, and a staff with one line has both in the same place.
    const int64_t topLine =
        (measure.GetBottomLinePosition() + 2 * (measure.GetLineCount() - 1)) * int64_t{HeightOfStep};
    // Two steps make one line spacing: a sign two steps over the top line gets exactly the
    // LineSpacing of its measure, a sign on the line gets 0.
    return static_cast<double>((height & WithoutFlags) - (topLine & WithoutFlags)) *
           measure.GetParam(CMeasure::LineSpacing) / (2 * HeightOfStep);
}

/// A line ends before the event that it no longer covers. Returns null at the end of the piece.
const CVerticalEventChunk* FindEventBehind(const CMeasure* measure, const CMeasureChunk* chunk)
{
    const CVerticalEventChunk* next = measure->GetNextMainEvent(chunk);
    // The measure is moved on inside the condition, so bars without an event are passed over. In
    // each later bar the search starts at its front, which is what the null argument stands for.
    while (next == nullptr && (measure = measure->GetNextSystemMeasure()) != nullptr)
        next = measure->GetNextMainEvent(nullptr);
    return next;
}

bool BeginsDynamic(const CMeasureChunk& chunk)
{
    // A hairpin counts by its start marker, not by its end. The tag has to be tested before the
    // cast below, which checks nothing itself.
    if (chunk.tag != StartMarkerTag(tags::Hairpin))
        return chunk.tag == tags::Dynamic && !chunk.IsHidden();
    // A marker that has lost its hairpin begins nothing.
    const CLongChunkData* hairpin = static_cast<const CLongChunkEnd&>(chunk).GetData();
    return hairpin != nullptr && !hairpin->IsHidden();
}

/// Returns the event itself, or the first one behind it that has notes.
const CVerticalEventChunk* SkipRests(const CVerticalEventChunk* event)
{
    // The loop also stops at null, so a piece that has only rests behind the event gives null, as
    // does a null event passed in.
    while (event != nullptr && event->CollectNotes().empty())
        event = FindEventBehind(event->GetMeasure(), event);
    return event;
}

/// Whether a word such as "cresc." ends where the import, like other programs, takes it to end by itself. A rest before
/// that has nothing to get louder.
bool EndsAtNextDynamic(const CLongChunkData& word)
{
    // A sign belongs to the event at its position, or else to the next one behind it, even across
    // the barline. Comparing events instead of positions lets two signs that are drawn slightly
    // apart count as simultaneous.
    const auto eventOf = [](const CMeasureChunk& sign) {
        const CVerticalEventChunk* own = sign.GetMeasure()->FindEventOfSign(sign.GetPosition());
        return own != nullptr ? own : FindEventBehind(sign.GetMeasure(), &sign);
    };
    // Without both markers the end cannot be compared, and the word is then treated as one that
    // needs dashes. EndsAtNextTempo decides the other way.
    if (word.GetStartMarker() == nullptr || word.GetEndMarker() == nullptr)
        return false;
    const CMeasureChunk& start = *word.GetStartMarker();
    // Rests are skipped on both sides of the comparison. A word that ends before a rest therefore
    // agrees with a dynamic under the first notes behind that rest.
    const CVerticalEventChunk* end = SkipRests(FindEventBehind(word.GetEndMarker()->GetMeasure(), word.GetEndMarker()));
    const CMeasure* measure = start.GetMeasure();
    // The bar of the word itself is number 0, so one bar more than LongestWordInBars is searched.
    for (int bar = 0; bar <= musicxml::LongestWordInBars && measure != nullptr; ++bar) {
        for (const auto& chunk : measure->GetChunks()) {
            // In its own bar, only signs to the right of the word can end it; in later bars the
            // position says nothing about that.
            const bool isLater = bar > 0 || chunk->GetPosition() > start.GetPosition();
            // A dynamic at the same event as the word, as in "p cresc.", is where it starts and
            // cannot end it. The first dynamic at another event settles the answer, whether it
            // agrees or not.
            if (isLater && BeginsDynamic(*chunk) && eventOf(*chunk) != eventOf(start))
                return end == SkipRests(eventOf(*chunk));
        }
        measure = measure->GetNextSystemMeasure();
    }
    // No dynamic was found. If the bars ran out, the word has to last to the end of the piece,
    // where both sides are null. Otherwise the measure is now the first one behind the searched
    // bars: with a limit of 2, bars 0 to 2 were searched and the word has to end at the first
    // notes from bar 3 on.
    return end == (measure == nullptr ? nullptr : SkipRests(FindEventBehind(measure, nullptr)));
}

/// A bar, and a time in it.
using Moment = std::pair<int, int32_t>;

// Moments compare by bar first and by time second. No event means the end of the piece, told as
// time 0 of the bar with the number barCount, so that it can equal the end of the last bar.
Moment MomentOf(const CVerticalEventChunk* event, int barCount)
{
    return event == nullptr ? Moment(barCount, 0) : Moment(event->GetMeasure()->GetIndex(), event->GetTime());
}

/// The start of the next bar, when no event follows there.
Moment MomentOfTempo(const CMeasureChunk& sign)
{
    const CMeasure& measure = *sign.GetMeasure();
    const CVerticalEventChunk* event = measure.FindEventOfSign(sign.GetPosition());
    // The bar count passed here is not used, because the event is known to exist.
    return event == nullptr ? Moment(measure.GetIndex() + 1, 0) : MomentOf(event, 0);
}

/// Whether a word such as "rit." ends where the import takes it to end by itself: at the next tempo, with the piece or
/// with its bar.
bool EndsAtNextTempo(const CLongChunkData& word)
{
    // A word that lacks a marker counts as ending by itself, so WriteLastingWord writes it without
    // dashes.
    if (word.GetStartMarker() == nullptr || word.GetEndMarker() == nullptr)
        return true;
    const CSystem& first = word.GetStartMarker()->GetMeasure()->GetSystem();
    const int barCount = first.GetManager().GetSystemCount();
    const Moment start = MomentOfTempo(*word.GetStartMarker());
    std::optional<Moment> next;
    std::optional<Moment> endOfPiece;
    const CSystem* bar = &first;
    // The walk goes over whole bars and looks at each measure in them, so a tempo sign ends the
    // word even if it stands in another measure of the same bar.
    for (int index = 0; index <= musicxml::LongestWordInBars && bar != nullptr; ++index, bar = bar->GetNextSystem()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                // Hidden signs are not left out here, unlike in BeginsDynamic.
                if (chunk->tag != tags::TempoMark && chunk->tag != tags::TempoSymbol && chunk->tag != tags::TempoRubato)
                    continue;
                const Moment moment = MomentOfTempo(*chunk);
                // The measures of a bar are visited one after the other, so a sign found later may
                // come earlier in time; the smallest moment is kept. A sign at the same moment as
                // the word does not count, since it stands where the word starts.
                if (moment > start && (!next || moment < *next))
                    next = moment;
            }
        }
        // The first bar that ends the piece is kept, and its end is told as the start of the bar
        // behind it. The bar at the limit itself is searched for tempo signs but not for this.
        if (!endOfPiece && index < musicxml::LongestWordInBars && musicxml::EndsPiece(*bar))
            endOfPiece = Moment(bar->GetIndex() + 1, 0);
    }
    // For a word in bar 4, a next tempo at the start of bar 6 gives (6, 0). With no such sign and
    // no end of the piece in reach, the word is expected to end with its own bar, at (5, 0).
    const Moment expected = next ? *next : endOfPiece.value_or(Moment(first.GetIndex() + 1, 0));
    const CLongChunkEnd& end = *word.GetEndMarker();
    // The event behind the end marker is where the word stops acting. Without one, MomentOf gives
    // the moment behind the last bar.
    return MomentOf(FindEventBehind(end.GetMeasure(), &end), barCount) == expected;
}

} // namespace

/// Marks of the tempo may be there only to be heard. A rubato always is.
bool MusicXMLExporter::IsUnseen(const CMeasureChunk& sign)
{
    // The tag is compared before the cast, which is valid for that tag alone.
    return sign.IsHidden() || sign.tag == tags::TempoRubato ||
           (sign.tag == tags::TempoMark && !static_cast<const CTempoMarkChunk&>(sign).IsShown());
}

/// Returns the mark that is shown with a tempo word, or the other way round; null when it stands alone.
template <class Partner>
const Partner* MusicXMLExporter::FindPartnerOfTempo(const CMeasureChunk& tempo)
{
    // Partners have to stand in the same measure at the same time. One that is unseen does not
    // count, so that the sign beside it is still written as if it stood alone.
    for (const auto& chunk : tempo.GetMeasure()->GetChunks()) {
        const auto* partner = dynamic_cast<const Partner*>(chunk.get());
        if (partner != nullptr && !IsUnseen(*partner) && partner->GetTime() == tempo.GetTime())
            return partner;
    }
    return nullptr;
}

/// Elements that MusicXML has no direction for are left out.
void MusicXMLExporter::WriteDirection(const CMeasureChunk& chunk)
{
    const char* placement = PlacementOfHeight(chunk.GetPitch());
    // Chunks that are not simple ones have no kind to read, and 0 stands in for it.
    const int32_t kind = chunk.IsSimpleMeasureChunk() ? static_cast<const CSimpleMeasureChunk&>(chunk).GetKind() : 0;
    // There is no default case: for other tags the method returns without having opened an
    // element.
    switch (chunk.tag) {
    case tags::Dynamic:
        return WriteDynamics(placement, kind, chunk.GetName(), static_cast<const CDynaSymbolChunk&>(chunk).GetVolume());
    case tags::Expression:
        return WriteWords(placement, chunk.GetName(), {"font-weight", "bold"});
    // The word writes the mark along with itself, and the case below then skips that mark. Both
    // cases have to find partners by the same rule, or a pair would be written twice or lose its
    // mark.
    case tags::TempoSymbol:
        return WriteTempo(static_cast<const CTempoSymbolChunk*>(&chunk), FindPartnerOfTempo<CTempoMarkChunk>(chunk));
    case tags::TempoMark:
        if (FindPartnerOfTempo<CTempoSymbolChunk>(chunk) == nullptr)
            WriteTempo(nullptr, static_cast<const CTempoMarkChunk*>(&chunk));
        return;
    case tags::Pedal:
        WriteDirectionStart(placement);
        // Each kind except the release presses the pedal down.
        xml.WriteTextElement("pedal", "", {{"type", kind == CPedalChunk::Release ? "stop" : "start"}});
        return WriteDirectionEnd(staffIndex + 1);
    }
}

/// It is only heard. The dynamics that a piano shares with its other hand are left out: the import makes them anew.
void MusicXMLExporter::WriteHiddenSign(const CMeasureChunk& chunk)
{
    // The interface covers words, marks and rubatos alike, so one branch handles whatever changes
    // the tempo.
    if (const auto* tempo = dynamic_cast<const ITempoChange*>(&chunk)) {
        // Between such numbers, marks have the tempos that change within a note.
        const std::string number = std::to_string(tempo->GetTempo());
        const bool isNumber = musicxml::IsTempoNumber(chunk.GetName().ToStdString(), tempo->GetTempo());
        // The flag stays set once a number has been met. From then on hidden tempo marks show
        // their number too, while other signs without a number of their own still get a blank.
        current.showsTempoNumbers |= isNumber;
        const bool isShown = isNumber || (current.showsTempoNumbers && chunk.tag == tags::TempoMark);
        WriteSilentTempo(tempo->GetTempo(), isShown ? number.c_str() : " ");
    }
    else if (chunk.tag == tags::Dynamic) {
        const auto& mark = static_cast<const CDynaSymbolChunk&>(chunk);
        // The sound is dropped under four conditions together: a linked dynamic exists, it is
        // visible, both stand together, and the other hand of that dynamic is the measure of this
        // one. If one of them fails, the velocity would be lost without a sound of its own.
        const CDynaSymbolChunk* twin = FindLinkedDynamic(mark);
        const bool isMadeAnew = twin != nullptr && !twin->IsHidden() && StandTogether(mark, *twin) &&
                                FindOtherHandOf(*twin) == mark.GetMeasure();
        if (!isMadeAnew)
            WriteSound("dynamics", PercentOfForte(mark.GetVolume()));
    }
}

/// Some programs print a metronome mark for a sound that stands alone. Numbers are seen there.
void MusicXMLExporter::WriteSilentTempo(int quarters, const char* words)
{
    // The words decide the rest: a number is passed on with a placement, italics and a staff, a
    // blank with none of these.
    const bool isPrinted = musicxml::IsTempoNumber(words, quarters);
    WriteDirectionStart(isPrinted ? "above" : nullptr);
    xml.WriteTextElement("words", words, {{"font-style", isPrinted ? "italic" : nullptr}});
    WriteDirectionEnd(isPrinted ? std::optional(staffIndex + 1) : std::nullopt, "tempo", quarters);
}

void MusicXMLExporter::WriteSound(const char* name, int value)
{
    // This sound stands directly in the measure without a direction around it, so the offset goes
    // inside it.
    xml.Open("sound", {{name, value}});
    if (signOffset != 0)
        xml.WriteIntElement("offset", signOffset);
    xml.EndElement();
}

void MusicXMLExporter::WriteDirectionStart(const char* placement)
{
    // Two elements stay open here, and WriteDirectionEnd closes both. A caller that needs a second
    // direction-type closes the inner one and opens it again, which keeps the count right.
    xml.Open("direction", {{"placement", placement}});
    xml.Open("direction-type");
}

void MusicXMLExporter::WriteDirectionEnd(std::optional<int> staff, const char* soundName, int soundValue)
{
    // While isOverruled is set, the direction is still written but its sound is left out. The
    // overload that takes attributes does not look at this flag.
    isOverruled ? WriteDirectionEnd(staff) : WriteDirectionEnd(staff, {{soundName, soundValue}});
}

void MusicXMLExporter::WriteDirectionEnd(std::optional<int> staff, CVXXmlWriter::Attributes sound)
{
    // Closes the direction-type. MusicXML fixes the order of what follows: offset, staff, sound.
    xml.EndElement();
    // By default an offset moves only what is seen; with "yes" in its sound attribute it moves the
    // playback as well.
    if (signOffset != 0)
        xml.WriteIntElement("offset", signOffset, {{"sound", "yes"}});
    if (staff)
        xml.WriteIntElement("staff", *staff);
    if (sound.size() != 0)
        xml.WriteEmptyElement("sound", sound);
    xml.EndElement();
}

/// Words beside the sign have an element of their own.
void MusicXMLExporter::WriteDynamics(const char* placement, int32_t kind, const CString& text, int velocity)
{
    const char* usual = NameOf(musicxml::Dynamics, kind);
    // The text of the sign goes before its kind. The usual name of the kind is used only when
    // there is no text.
    const std::string all = text.IsEmpty() && usual != nullptr ? usual : text.ToStdString();
    const musicxml::DynamicInText sign = musicxml::FindDynamic(all);
    const std::string name = all.substr(sign.start, sign.length);
    // Only names in the table have an element of their own in MusicXML. For "sempre pp", with the
    // sign found at 7 and 2 long, this gives "sempre " as other-dynamics and then an element named
    // pp.
    const bool hasElement = CodeOf(musicxml::Dynamics, name) != 0;
    const auto writeWords = [&](const std::string& words) {
        if (!words.empty())
            xml.WriteTextElement("other-dynamics", words.c_str());
    };
    WriteDirectionStart(placement);
    xml.Open("dynamics");
    // Without a known name the whole text goes into other-dynamics, and nothing is cut out of it.
    writeWords(hasElement ? all.substr(0, sign.start) : all);
    if (hasElement) {
        xml.WriteEmptyElement(name.c_str());
        writeWords(all.substr(sign.start + sign.length));
    }
    xml.EndElement();
    WriteDirectionEnd(staffIndex + 1, "dynamics", PercentOfForte(velocity));
}

void MusicXMLExporter::WriteWords(const char* placement, const char* text, const CVXXmlWriter::Attribute& style)
{
    WriteDirectionStart(placement);
    xml.WriteTextElement("words", text, {style});
    WriteDirectionEnd(staffIndex + 1);
}

void MusicXMLExporter::WriteSpannerEnd(const CLongChunkData& spanner, bool isStart)
{
    const auto write = [&](const char* element, SpannerNumberPool& pool, const char* startType,
                           std::optional<int> size = {}) {
        // A number of 0 means that this end has none, and it is then left out. Without a number a
        // reader could not match the two ends when several lines overlap.
        const int number = pool.NumberEnd(spanner.GetId(), isStart);
        if (number == 0)
            return;
        WriteDirectionStart(PlacementOfHeight(spanner.GetBasePitch()));
        xml.WriteEmptyElement(element, {{"type", isStart ? startType : "stop"}, {"number", number}, {"size", size}});
        WriteDirectionEnd(staffIndex + 1);
    };

    const int32_t kind = spanner.GetKind();
    if (spanner.tag == tags::OctaveLine) {
        // Without the size, some programs drop the line.
        constexpr int StepsInOctaveLine = 8;
        // MusicXML tells how the written notes are shifted against the sounding ones. Under an
        // octave line upwards the notes are written lower than they sound, hence "down".
        write("octave-shift", current.octaveShifts, kind == CAll8ChunkData::OctaveUp ? "down" : "up",
              StepsInOctaveLine);
    }
    else if (spanner.tag == tags::Crescendo) {
        // This runs once for each end of the word, and EndsAtNextDynamic is asked both times. It
        // looks at the whole spanner and not at the end being written, so both ends agree on
        // whether there are dashes.
        WriteLastingWord(spanner, isStart, NameOf(musicxml::CrescendoWords, kind), EndsAtNextDynamic(spanner));
    }
    else if (spanner.tag == tags::Hairpin) {
        write("wedge", current.wedges, kind == CRelativeDynamicChunkData::Crescendo ? "crescendo" : "diminuendo");
    }
    else if (spanner.tag == tags::Accelerando) {
        WriteLastingWord(spanner, isStart, NameOf(musicxml::TempoChangeWords, kind), EndsAtNextTempo(spanner));
    }
}

/// A score shows the word alone. Dashes behind it only say how long it lasts, where no later sign does.
void MusicXMLExporter::WriteLastingWord(const CLongChunkData& spanner, bool isStart, const char* usualWord,
                                        bool endsByItself)
{
    // A word that ends by itself does not touch the pool, so it uses up no number.
    const int number = endsByItself ? 0 : current.dashes.NumberEnd(spanner.GetId(), isStart);
    // The word is written at its start even when there is no number for dashes. Its end has
    // nothing to show without them.
    if (number == 0 && !isStart)
        return;
    WriteDirectionStart(PlacementOfHeight(spanner.GetBasePitch()));
    if (isStart)
        xml.WriteTextElement("words", spanner.HasName() ? spanner.GetName() : CString(usualWord),
                             {{"font-style", "italic"}});
    if (number != 0) {
        // A direction-type holds either words or dashes, not both, so the dashes get a second one
        // within the same direction.
        if (isStart) {
            xml.EndElement();
            xml.Open("direction-type");
        }
        xml.WriteEmptyElement("dashes", {{"type", isStart ? "start" : "stop"}, {"number", number}});
    }
    WriteDirectionEnd(staffIndex + 1);
}

void MusicXMLExporter::WritePedalStep(const CLongPedalStepChunk& step)
{
    // The action is used as the index without a check, so it has to stay within 0 to 3 and in this
    // order.
    constexpr const char* Types[] = {nullptr, "start", "change", "stop"}; // by the action
    // A step is drawn as part of its line and takes its height from it, so without a visible line
    // there is nothing to write.
    if (step.GetLine() == nullptr || step.GetLine()->IsHidden())
        return;
    WriteDirectionStart(PlacementOfHeight(step.GetLine()->GetBasePitch()));
    xml.WriteEmptyElement("pedal", {{"type", Types[step.GetAction()]}, {"line", "yes"}});
    WriteDirectionEnd(staffIndex + 1);
}

void MusicXMLExporter::WriteBeatUnit(int32_t unit, int dots)
{
    // The dots have to follow the unit they belong to: a dotted quarter is one beat-unit and one
    // beat-unit-dot.
    WriteNoteType("beat-unit", unit);
    for (int dot = 0; dot < dots; ++dot)
        xml.WriteEmptyElement("beat-unit-dot");
}

/// The formulas among them, as in "Rasch (\u2669 = 108)" and "\u2669. = \u266A", are metronome marks there.
void MusicXMLExporter::WriteTempoWords(const CString& words)
{
    // Built once, at the first call. Group 1 is a note and group 2 its dots; behind the equals
    // sign, group 3 is a number, or groups 4 and 5 are a second note with its dots. Exactly one
    // space is needed on each side of the sign, and with Unicode properties a no-break space
    // counts too.
    static const QRegularExpression formula = [] {
        QString notes;
        for (const musicxml::Name& note : musicxml::NoteLetters)
            notes += QString::fromUtf8(note.name);
        return QRegularExpression(QStringLiteral("([%1])(\\.*)\\s=\\s(?:(\\d+)|([%1])(\\.*))").arg(notes),
                                  QRegularExpression::UseUnicodePropertiesOption);
    }();
    // The caller has already opened the first direction-type, so only later parts close one and
    // open the next. The last one is left open for the caller.
    bool isFirst = true;
    const auto open = [&] {
        if (!isFirst) {
            xml.EndElement();
            xml.Open("direction-type");
        }
        isFirst = false;
    };
    const auto writeText = [&](const QString& text) {
        // Without this test, a blank between two formulas would become a part of its own. Text
        // that is written keeps its spaces.
        if (text.trimmed().isEmpty())
            return;
        open();
        xml.WriteTextElement("words", CString(text), {{"font-weight", "bold"}});
    };
    const auto writeBeat = [&](const QString& note, const QString& dots) {
        WriteBeatUnit(CodeOf(musicxml::NoteLetters, note.toStdString()), dots.size());
    };
    const QString text = words.ToQString();
    int end = 0;
    for (auto match = formula.globalMatch(text); match.hasNext();) {
        const QRegularExpressionMatch found = match.next();
        writeText(text.mid(end, found.capturedStart() - end));
        end = found.capturedEnd();
        open();
        xml.Open("metronome");
        writeBeat(found.captured(1), found.captured(2));
        // An empty third group means that a note stands on the right side, so a second beat takes
        // the place of the number.
        if (found.captured(3).isEmpty())
            writeBeat(found.captured(4), found.captured(5));
        else
            xml.WriteTextElement("per-minute", CString(found.captured(3)));
        xml.EndElement();
    }
    // Without a formula, end is still 0 and this writes the whole text.
    writeText(text.mid(end));
}

/// A word and the mark beside it are one direction: other programs would print one over the other.
void MusicXMLExporter::WriteTempo(const CTempoSymbolChunk* word, const CTempoMarkChunk* mark)
{
    // At least one of the two has to be given. The word decides the height when both are there.
    WriteDirectionStart(PlacementOfHeight(word != nullptr ? word->GetPitch() : mark->GetPitch()));
    if (word != nullptr) {
        const CString name = word->GetName();
        const CString shown = name.IsEmpty() ? CString(NameOf(musicxml::TempoWords, word->GetKind())) : name;
        // The blank keeps the word apart from the mark that is printed behind it.
        WriteTempoWords(mark == nullptr ? shown : shown + " ");
    }
    if (mark == nullptr)
        return WriteDirectionEnd(staffIndex + 1, "tempo", word->GetTempo());
    if (word != nullptr) {
        xml.EndElement();
        xml.Open("direction-type");
    }
    // A beat unit without a name in MusicXML is written as a quarter, because a metronome needs
    // some unit.
    const bool isKnown = NameOf(musicxml::NoteTypes, mark->GetBeatUnit()) != nullptr;
    xml.Open("metronome");
    WriteBeatUnit(isKnown ? mark->GetBeatUnit() : duration::Quarter, mark->GetBeatDots());
    xml.WriteIntElement("per-minute", mark->GetBeatsPerMinute());
    xml.EndElement();
    // Has to be set before the direction ends, since WriteDirectionEnd reads it to decide about
    // the sound. The tempo of a sound counts quarters in MusicXML while per-minute counts beats:
    // half = 60 is a tempo of 120.
    isOverruled = IsOverruledTempo(*mark) && !IsToldAlready(*mark, mark->GetTempo());
    WriteDirectionEnd(staffIndex + 1, "tempo", mark->GetTempo());
}

/// The anchor is the position from which its distance is told.
void MusicXMLExporter::WriteText(const CTextChunk& text, int32_t distance, CVXXmlWriter::Attributes sound)
{
    if (text.IsHidden() || IsPageText(text))
        return;
    const CMeasure& measure = *text.GetMeasure();
    WriteDirectionStart(PlacementOfHeight(text.GetPitch()));
    const bool isWords = text.tag == tags::Text;
    const uint32_t frame = score.textStyles.GetStyle(text.GetTextData().styleIndex).frame;
    // The shape matters only for a framed text. A rehearsal mark without a frame has to say
    // "none", because MusicXML gives it a square by default; words have no frame by default.
    const bool isFramed = (frame & tagETextStyle::Framed) != 0;
    const bool isRectangle = (frame & tagETextStyle::FrameShape) != 0;
    xml.BeginElement(isWords ? "words" : "rehearsal", false, true);
    xml.WriteAttribute({"enclosure", !isFramed     ? (isWords ? nullptr : "none")
                                     : isRectangle ? (isWords ? "rectangle" : "square")
                                                   : (isWords ? "oval" : "circle")});
    xml.WriteAttribute({"relative-x", InTenths(distance)});
    // The attributes have to be complete before WriteStyledText writes the content.
    xml.WriteAttribute({"default-y", InTenths(HeightAboveTopLine(measure, text.GetPitch()))});
    WriteStyledText(text.GetTextData());
    WriteDirectionEnd(staffIndex + 1, sound);
}

// Chord symbols

void MusicXMLExporter::WriteHarmony(const CGuitarChordChunk& symbol)
{
    const CGuitarChunkData& chord = symbol.GetChord();
    const HarmonyDescription harmony =
        DescribeChordAsHarmony(chord, score.GetDocument().GetPageBool(setting::LongChordNames));
    // Without a root there is no chord to name, and nothing has been opened yet.
    if (harmony.root.step.empty())
        return;
    const auto writeNote = [&](const HarmonyDescription::Note& note, const char* element, const char* step,
                               const char* alter) {
        xml.Open(element);
        xml.WriteTextElement(step, note.step.c_str());
        // A missing alter means a natural note, so 0 is not written.
        if (note.alter != 0)
            xml.WriteIntElement(alter, note.alter);
        xml.EndElement();
    };

    // The own appearance is stored one higher than the settings it is compared with. A symbol that
    // names neither of them gets null for print-frame.
    const int32_t appearance = symbol.GetAppearance() - 1;
    const bool showsBoth = appearance == setting::ChordNameAndFretboard;
    const char* printsFrame = showsBoth || appearance == setting::FretboardOnly ? "yes"
                              : appearance == setting::ChordNameOnly            ? "no"
                                                                                : nullptr;
    // The name is raised to make room for the rows. With 5 rows this adds 4 * 453.54, cut to 1814,
    // and the frame passed to WriteFrame then starts 408 lower.
    const int32_t height =
        LimitHeight(symbol.GetPitch()) + static_cast<int32_t>((chord.GetRowCount() - 1) * FretRowHeight);
    xml.Open("harmony", {{"print-object", symbol.IsHidden() ? "no"
                                          : showsBoth       ? "yes"
                                                            : nullptr},
                         {"print-frame", printsFrame},
                         {"default-y", InTenths(HeightAboveTopLine(*symbol.GetMeasure(), height))}});
    writeNote(harmony.root, "root", "root-step", "root-alter");
    // From here on the order is that of MusicXML: kind, bass, degrees, frame, staff.
    xml.WriteTextElement("kind", harmony.kind.c_str(),
                         {{"parentheses-degrees", harmony.parentheses ? "yes" : nullptr},
                          {"text", harmony.kindText.empty() ? nullptr : harmony.kindText.c_str()}});
    if (!harmony.bass.step.empty())
        writeNote(harmony.bass, "bass", "bass-step", "bass-alter");
    for (const HarmonyDescription::Degree& degree : harmony.degrees) {
        xml.Open("degree", {{"print-object", degree.isPrinted ? nullptr : "no"}});
        xml.WriteIntElement("degree-value", degree.value);
        xml.WriteIntElement("degree-alter", degree.alter, {{"plus-minus", degree.plusMinus ? "yes" : nullptr}});
        xml.WriteTextElement("degree-type", degree.type);
        xml.EndElement();
    }
    // This asks for the appearance in force, not for the symbol's own one, so a frame can be
    // written even where print-frame was null.
    if (symbol.GetAppearanceInForce() != setting::ChordNameOnly)
        WriteFrame(symbol, height - FrameBelowName);
    xml.WriteIntElement("staff", staffIndex + 1);
    xml.EndElement();
}

void MusicXMLExporter::WriteFrame(const CGuitarChordChunk& symbol, int32_t height)
{
    const CGuitarChunkData& chord = symbol.GetChord();
    std::vector<size_t> played;
    for (size_t string = 0; string < chord.GetStringCount(); ++string) {
        // Muted strings get no frame-note. If nothing is left to play, no frame is written at all.
        if (chord.GetStringFret(string).mark != CGuitarChunkData::Muted)
            played.push_back(string);
    }
    if (played.empty())
        return;

    // Keeps the fret numbers below right for a chord that tells no first fret or 0.
    const int firstFret = std::max(chord.GetFirstFret(), 1);
    xml.Open("frame", {{"default-y", InTenths(HeightAboveTopLine(*symbol.GetMeasure(), height))}, {"valign", "top"}});
    xml.WriteIntElement("frame-strings", static_cast<int>(chord.GetStringCount()));
    xml.WriteIntElement("frame-frets", std::max(chord.GetRowCount() - 1, 1)); // The open strings have a row too.
    if (firstFret > 1)
        xml.WriteIntElement("first-fret", firstFret);
    for (const size_t string : played) {
        const int row = chord.GetStringFret(string).row;
        xml.Open("frame-note");
        // MusicXML counts strings from the highest one, starting at 1, while the index here runs
        // the other way: of six strings, index 0 is written as 6 and index 5 as 1.
        xml.WriteIntElement("string", static_cast<int>(chord.GetStringCount() - string));
        // Row 0 is the open string wherever the frame begins. Row 2 of a frame that starts at fret
        // 5 is fret 6.
        xml.WriteIntElement("fret", row == 0 ? 0 : row + firstFret - 1);
        xml.EndElement();
    }
    xml.EndElement();
}

} // namespace vx
