/*
 * Turns one note element into a chord with a single head, or into one without heads for a rest,
 * and merges the further notes of a chord into the first. ReadNote walks the children once and
 * hands them to small readers that write into a shared Chord and Head. Some of these use what
 * earlier children have left there, so the order of elements counts: the pitch comes before the
 * accidental and the fingerings, the type before the notehead. DurationToNoteType needs the
 * chord's length, which ReadNote doesn't set.
 */
#include "IO/MusicXML_Import/NoteReader.h"

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Notes/StemArticulations.h"

#include <QByteArray>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <tuple>

namespace vx::musicxml {

namespace {

constexpr int HighestFret = 99;
constexpr int MostTremoloStrokes = 4;
constexpr int LargestRatioNumber = UINT16_MAX;

// Octave 4 starts at 5 * StepsInOctave. An octave that is missing or outside 0 to 9 counts as 4,
// and an unknown letter as the first step of its octave.
int ReadStep(std::string_view letter, std::string_view octave)
{
    constexpr int MiddleOctave = 4;
    // The length is checked first because find() would report an empty text at 0 and could accept
    // several letters in a row.
    const size_t step = letter.size() == 1 ? StepLetters.find(letter) : std::string_view::npos;
    return (ReadNumber(octave, 0, 9).value_or(MiddleOctave) + 1) * StepsInOctave +
           (step == std::string_view::npos ? 0 : static_cast<int>(step));
}

void ReadPitch(const CVXXmlElement& pitch, Head& head)
{
    head.step = ReadStep(pitch.GetChildText("step"), pitch.GetChildText("octave"));
    // Microtones become the nearest semitone.
    const std::string_view alter = pitch.GetChildText("alter");
    const double semitones = alter.empty() ? 0 : QByteArray(alter.data(), static_cast<int>(alter.size())).toDouble();
    // Limiting comes before the cast, since a double beyond the range of int has no defined
    // conversion. Infinity and NaN leave the note unaltered. In the default rounding mode halves
    // go to the even neighbour: 0.5 becomes 0 and 1.5 becomes 2.
    const double limited = std::clamp<double>(semitones, -SemitonesInOctave, SemitonesInOctave);
    head.alteration = std::isfinite(semitones) ? static_cast<int>(std::nearbyint(limited)) : 0;

    // There is no triple sharp: an F with three of them becomes a G sharp, and one with nine a D.
    const int key = head.GetKey();
    // The key stays fixed while the step moves, and the alteration is what remains between them.
    // Two sharps are left alone, but a note that has to move goes on until at most one remains: F
    // with nine passes G with 7, A with 5, B with 3 and C with 2 before it reaches D with 0.
    const int mostSharps = std::abs(head.alteration) > 2 ? 1 : 2;
    while (std::abs(head.alteration) > mostSharps) {
        head.step += head.alteration > 0 ? 1 : -1;
        head.alteration = key - KeyOfDiatonicStep(head.step);
    }
}

void ReadUnpitched(const CVXXmlElement& unpitched, Head& head)
{
    // Without a place of its own it stands on the middle line.
    const std::string_view letter = unpitched.GetChildText("display-step");
    head.step = ReadStep(letter.empty() ? "B" : letter, unpitched.GetChildText("display-octave"));
}

Ratio ReadRatio(std::string_view actual, std::string_view normal)
{
    // Zero, negative and oversized numbers become 1, each side for itself, so neither is ever 0:
    // "3" and "" give 3 to 1.
    return {ReadNumber(actual, 1, LargestRatioNumber).value_or(1),
            ReadNumber(normal, 1, LargestRatioNumber).value_or(1)};
}

/// What an editor has added is in parentheses, and so is what only reminds the player, unless the file says that they
/// are not. A mere suggestion doesn't change its note.
uint8_t ReadAccidental(const CVXXmlElement& accidental, int alteration)
{
    const auto kind = static_cast<uint8_t>(CodeOf(Accidentals, accidental.text));
    const auto is = [&](const char* attribute) { return accidental.GetAttribute(attribute) == "yes"; };
    // An explicit parentheses attribute outweighs the other two, even when it says "no".
    const bool isAdded =
        accidental.FindAttribute("parentheses") != nullptr ? is("parentheses") : is("editorial") || is("cautionary");
    if (kind == CNoteChunk::NoAccidental || (!isAdded && !is("bracket")))
        return kind;
    // The alteration has to be that of the pitch, read before. A sharp in parentheses is marked
    // Editorial at a note that is sharp anyway, but InParentheses at one that is natural.
    return kind | (CNoteChunk::AlterationOf(kind) == alteration ? CNoteChunk::Editorial : CNoteChunk::InParentheses);
}

void ReadBeam(const CVXXmlElement& beam, Chord& chord)
{
    // The first beam gives the chord its role. Of the further beams just the hooks matter, for the
    // side to which they point.
    if (ReadNumber(beam.GetAttribute("number")).value_or(1) == 1)
        chord.beamRole = beam.text;
    else if (beam.text == "forward hook" || beam.text == "backward hook")
        chord.hooksForward = beam.text == "forward hook";
}

// Notations

/// Returns whether it lies below the notes, or nothing when the file leaves that open. Some slurs tell it only by how
/// they are bent.
std::optional<bool> ReadSide(const CVXXmlElement& element)
{
    // The first attribute present decides. Any placement but "below" counts as above; with nothing
    // but a bezier-y of "-12", the leading minus means below.
    if (const std::string_view placement = element.GetAttribute("placement"); !placement.empty())
        return placement == "below";
    if (const std::string_view orientation = element.GetAttribute("orientation"); !orientation.empty())
        return orientation == "under";
    const std::string_view bend = element.GetAttribute("bezier-y");
    return bend.empty() ? std::nullopt : std::optional(bend.front() == '-');
}

void ReadTuplet(const CVXXmlElement& tuplet, Chord& chord)
{
    const auto countOf = [&](const char* portion) {
        const CVXXmlElement* element = tuplet.FindChild(portion);
        return element == nullptr ? std::string_view() : element->GetChildText("tuplet-number");
    };
    // The values fill the struct by position, so their order has to follow its members. Any type
    // but "stop" opens a tuplet. A bracket counts as wanted unless the file refuses it.
    chord.tupletEnds.push_back(
        {tuplet.GetAttribute("type") == "stop", ReadNumber(tuplet.GetAttribute("number"), 1, INT32_MAX).value_or(1),
         ReadRatio(countOf("tuplet-actual"), countOf("tuplet-normal")),
         tuplet.GetAttribute("show-number") == "none" && tuplet.GetAttribute("bracket") != "yes",
         tuplet.GetAttribute("bracket") != "no", ReadSide(tuplet), tuplet.GetAttribute("show-number") == "both"});
}

/// Returns nothing for a number or a type that is not known.
std::optional<SpannerEnd> ReadSpannerEnd(const CVXXmlElement& element)
{
    constexpr std::pair<std::string_view, SpannerEnd::Type> Types[] = {
        {"start", SpannerEnd::Start}, {"stop", SpannerEnd::Stop}, {"continue", SpannerEnd::Continue}};
    // A missing number means 1. The range is checked on the 64-bit value, so the cast to int below
    // loses nothing.
    const int64_t number = ReadNumber(element.GetAttribute("number")).value_or(1);
    for (const auto& [name, type] : Types) {
        if (element.GetAttribute("type") == name && number >= 1 && number <= SpannerNumbers)
            return SpannerEnd{type, static_cast<int>(number), ReadSide(element)};
    }
    return std::nullopt;
}

void ReadSpannerEnd(const CVXXmlElement& element, std::vector<SpannerEnd>& ends)
{
    if (const auto end = ReadSpannerEnd(element))
        ends.push_back(*end);
}

// Marks

void ReadMark(const CVXXmlElement& element, Chord& chord)
{
    for (const MarkName& known : Marks) {
        if (element.name == known.name)
            chord.marks.push_back({known.kind, ReadSide(element)});
    }
}

void ReadArticulations(const CVXXmlElement& articulations, Chord& chord)
{
    for (const CVXXmlElement& mark : articulations) {
        chord.hasBreath |= mark.name == "breath-mark";
        ReadMark(mark, chord);
    }
}

void ReadTremolo(const CVXXmlElement& tremolo, Chord& chord)
{
    const std::string_view type = tremolo.GetAttribute("type");
    // An empty text means three strokes, and larger numbers are cut to four. Between two notes at
    // least one stroke is kept, while on a single note 0 strokes or the type "unmeasured" leaves
    // no mark. Three strokes give the kind two places after Tremolo1.
    const int strokes = ReadLimitedNumber(tremolo.text, 0, MostTremoloStrokes).value_or(3);
    if (type == "start" || type == "stop") {
        chord.tremoloType = type;
        chord.tremoloStrokes = std::max(strokes, 1);
    }
    else if (strokes > 0 && type != "unmeasured")
        chord.marks.push_back({ArticulationKind(int(ArticulationKind::Tremolo1) + strokes - 1), std::nullopt});
}

/// An accidental belongs to the ornament before it: to the upper note of a trill, and of a turn where it stands above.
void ReadAccidentalMark(const CVXXmlElement& element, std::string_view ornament, Chord& chord)
{
    const auto accidental = static_cast<uint8_t>(CodeOf(Accidentals, element.text));
    if (ornament == "trill-mark") {
        chord.trillAccidental = accidental;
        return;
    }
    // The marks collected so far tell which neighbours the ornaments have, so these must have been
    // read already. With both an upper and a lower one the side decides, and a missing side means
    // the upper.
    StemArticulations marks;
    for (const Mark& mark : chord.marks)
        marks = marks.With(mark.kind, true);
    const bool isLower = marks.HasLowerNote() && (!marks.HasUpperNote() || ReadSide(element).value_or(false));
    (isLower ? chord.lowerAccidental : chord.upperAccidental) = accidental;
}

void ReadOrnaments(const CVXXmlElement& ornaments, Chord& chord)
{
    std::string_view last;
    for (const CVXXmlElement& ornament : ornaments) {
        if (ornament.name == "trill-mark")
            chord.hasTrill = true;
        else if (ornament.name == "wavy-line")
            ReadSpannerEnd(ornament, chord.wavyLines);
        else if (ornament.name == "tremolo")
            ReadTremolo(ornament, chord);
        else if (ornament.name == "accidental-mark")
            ReadAccidentalMark(ornament, last, chord);
        else
            ReadMark(ornament, chord);
        // A wavy line may stand between a trill and its accidental, and it must not hide the trill
        // from ReadAccidentalMark.
        if (ornament.name != "accidental-mark" && ornament.name != "wavy-line")
            last = ornament.name;
    }
}

/// Strings are numbers in circles, among those of the fingers.
void ReadCircledString(const CVXXmlElement& sign, Chord& chord, const Head& head)
{
    constexpr const char* Circled[] = {"\u2460", "\u2461", "\u2462", "\u2463", "\u2464", "\u2465"};
    if (const std::optional<int> string = ReadNumber(sign.text, 1, static_cast<int>(std::size(Circled))))
        chord.fingerings.push_back({head.step, Circled[*string - 1], ReadSide(sign)});
}

void ReadTechnical(const CVXXmlElement& technical, Chord& chord, Head& head)
{
    // Searched for up front, because the string may come before the fret. Beside a fret, the
    // string is a position on the tablature and gets no circle.
    const bool isOnTablature = technical.FindChild("fret") != nullptr;
    for (const CVXXmlElement& sign : technical) {
        if (sign.name == "string" && !isOnTablature)
            ReadCircledString(sign, chord, head);
        if (sign.name == "string")
            head.string = ReadNumber(sign.text, 1, MostStrings);
        else if (sign.name == "fret")
            head.fret = ReadNumber(sign.text, 0, HighestFret);
        else if (sign.name == "fingering" && !sign.text.empty())
            chord.fingerings.push_back({head.step, Limit(sign.text), ReadSide(sign)});
        else
            ReadMark(sign, chord);
    }
}

void ReadArpeggio(const CVXXmlElement& arpeggio, Chord& chord, Head& head)
{
    head.isInArpeggio = true;
    chord.arpeggioNumber = ReadNumber(arpeggio.GetAttribute("number"), 1, SpannerNumbers);
    chord.arpeggioGoesDown = arpeggio.GetAttribute("direction") == "down";
}

/// A file tells of it as a sound and as an arc. Either is enough.
void ReadTie(const CVXXmlElement& tie, Head& head)
{
    // Flags are only added, so both kinds of element may report the same end, and a note in the
    // middle of a chain has both flags set.
    head.startsTie |= tie.GetAttribute("type") == "start";
    head.stopsTie |= tie.GetAttribute("type") == "stop";
}

void ReadNotations(const CVXXmlElement& notations, Chord& chord, Head& head)
{
    // Slurs and ornaments go to the chord, ties and glissandi to the single head. Dynamics are
    // kept as pointers into the document, whose elements must therefore outlive the chord.
    for (const CVXXmlElement& child : notations) {
        if (child.name == "tied")
            ReadTie(child, head);
        else if (child.name == "tuplet")
            ReadTuplet(child, chord);
        else if (child.name == "slur")
            ReadSpannerEnd(child, chord.slurs);
        else if (child.name == "glissando" || child.name == "slide")
            ReadSpannerEnd(child, head.glissandi);
        else if (child.name == "dynamics")
            chord.dynamics.push_back(&child);
        else if (child.name == "articulations")
            ReadArticulations(child, chord);
        else if (child.name == "ornaments")
            ReadOrnaments(child, chord);
        else if (child.name == "technical")
            ReadTechnical(child, chord, head);
        else if (child.name == "fermata")
            chord.fermata = child.GetAttribute("type") == "inverted" ? 1 : -1;
        else if (child.name == "arpeggiate")
            ReadArpeggio(child, chord, head);
    }
}

/// Without a word on that, the longer ones are open, as usual heads are.
uint8_t ReadHeadKind(const CVXXmlElement& notehead, const Chord& chord)
{
    std::string_view filled = notehead.GetAttribute("filled");
    // Needs the type to have been read already. Shorter values have larger codes, so a quarter and
    // what is shorter count as filled.
    if (filled.empty())
        filled = chord.durationCode >= duration::Quarter ? "yes" : "no";
    // The first fitting entry wins, so the order of the table counts. An entry without a filled
    // value fits both.
    for (const NoteHead& known : NoteHeads) {
        if (notehead.text == known.name && (known.filled == nullptr || filled == known.filled))
            return known.kind;
    }
    return 0;
}

/// Several syllables may share a note. Some files write the arc between them with the sign of a music font.
void AddSyllable(CString& text, std::string_view more)
{
    const std::string arc = "\u203F";
    const bool isArc = more == "\uE550" || more == "\uE551" || more == "\uE552";
    const std::string before(text);
    // The size is compared first because the subtraction could wrap: for "la" with 2 bytes and the
    // arc with 3, it would equal the npos of the failed search, and the text would pass as ending
    // in an arc. Without an arc, "la" and "a" become "la a".
    const bool isJoined =
        isArc || before.empty() || (before.size() >= arc.size() && before.rfind(arc) == before.size() - arc.size());
    std::string added = isArc ? arc : std::string(Limit(more));
    std::replace(added.begin(), added.end(), '\t', ' '); // It would take the next word to the next stop for tabs.
    text += CString((isJoined ? "" : " ") + added);
}

/// A syllable that is held over the following notes gets the separator Extender.
void ReadLyric(const CVXXmlElement& lyric, int line, Chord& chord)
{
    LyricSyllable syllable;
    syllable.line = line;
    for (const CVXXmlElement& child : lyric) {
        if (child.name == "syllabic")
            syllable.separator =
                child.text == "begin" || child.text == "middle" ? LyricSyllable::Hyphen : LyricSyllable::EndOfWord;
        else if (child.name == "text")
            AddSyllable(syllable.text, child.text);
    }
    // Punctuation is dealt with before the extender: "Ah," with the syllabic "begin" first loses
    // its hyphen and can then be held, whereas a Hyphen would keep the Extender away further down.
    const std::string text = syllable.text.ToStdString();
    if (!text.empty() && std::string_view(".,;:!?").find(text.back()) != std::string_view::npos)
        syllable.separator = LyricSyllable::EndOfWord; // whatever the file says
    // An extender without words still becomes a syllable of its own. The type "stop" means that
    // nothing is held from here on.
    const CVXXmlElement* extend = lyric.FindChild("extend");
    if (extend != nullptr && syllable.IsEmpty())
        syllable.text = ExtenderText;
    const bool isHeld = extend != nullptr ? extend->GetAttribute("type") != "stop" : syllable.text == ExtenderText;
    if (isHeld && syllable.separator != LyricSyllable::Hyphen)
        syllable.separator = LyricSyllable::Extender;
    if (!syllable.IsEmpty())
        chord.lyrics.push_back(syllable);
}

/// Grace notes under a beam need no slash to come before the beat.
CVerticalEventChunk::Grace ReadGrace(const CVXXmlElement& grace, const CVXXmlElement& note)
{
    const bool isCrushed = grace.GetAttribute("slash") == "yes" ||
                           (note.FindChild("beam") != nullptr && grace.FindAttribute("steal-time-previous") != nullptr);
    return isCrushed ? CVerticalEventChunk::Acciaccatura : CVerticalEventChunk::Appoggiatura;
}

template <class Item>
void Append(std::vector<Item>& items, const std::vector<Item>& more)
{
    items.insert(items.end(), more.begin(), more.end());
}

} // namespace

Chord ReadNote(const CVXXmlElement& note, const VerseLines& verses)
{
    // Find returns one line per lyric child, in the same order, so the iterator moves in step with
    // the lyrics met below. The verses must come from the part that contains this note.
    const std::vector<int> lines = verses.Find(note);
    auto line = lines.begin();
    Chord chord;
    const bool showsNothing = note.GetChildText("notehead") == "none" && note.GetChildText("stem") == "none";
    chord.hidden = showsNothing || note.GetAttribute("print-object") == "no";
    Head head;
    head.step = ReadStep("C", "3");
    const CVXXmlElement* rest = nullptr;
    for (const CVXXmlElement& child : note) {
        const std::string_view name = child.name;
        if (name == "pitch")
            ReadPitch(child, head);
        else if (name == "unpitched")
            ReadUnpitched(child, head);
        else if (name == "rest")
            rest = &child;
        else if (name == "voice")
            chord.voice = ReadVoice(child.text);
        else if (name == "staff")
            chord.staff = head.staff = ReadStaffIndex(child.text);
        else if (name == "type")
            chord.durationCode = CodeOf(NoteTypes, child.text);
        else if (name == "dot")
            chord.dots = std::min(chord.dots + 1, MostDots);
        else if (name == "grace")
            chord.grace = ReadGrace(child, note);
        else if (name == "stem")
            chord.stemDirection = child.text == "up" ? 1 : child.text == "down" ? -1 : 0;
        else if (name == "accidental")
            head.accidental = ReadAccidental(child, head.alteration);
        else if (name == "notehead")
            head.kind = ReadHeadKind(child, chord);
        else if (name == "beam")
            ReadBeam(child, chord);
        else if (name == "notations")
            ReadNotations(child, chord, head);
        else if (name == "time-modification")
            chord.timeModification = ReadRatio(child.GetChildText("actual-notes"), child.GetChildText("normal-notes"));
        else if (name == "tie")
            ReadTie(child, head);
        else if (name == "instrument")
            head.instrumentId = child.GetAttribute("id");
        else if (name == "lyric")
            ReadLyric(child, *line++, chord);
    }
    // What is neither seen nor heard only fills its time.
    const bool isSilent = chord.hidden && note.FindChild("cue") != nullptr;
    // A rest and a silent cue note both end up without heads, but mayFillBar is set for the rest
    // alone. An undotted whole rest may stand for a full bar in any metre; a dotted one does so
    // just when its measure attribute says "yes".
    if (rest == nullptr && !isSilent)
        chord.heads.push_back(head);
    else if (rest != nullptr)
        chord.mayFillBar = rest->GetAttribute("measure") == "yes" || chord.durationCode == 0 ||
                           (chord.durationCode == duration::Whole && chord.dots == 0);
    return chord;
}

// What is not mentioned here, such as voice, staff and written value, stays as the first note has
// it.
void AddToChord(Chord& chord, Chord further)
{
    Append(chord.heads, further.heads);
    Append(chord.slurs, further.slurs);
    Append(chord.lyrics, further.lyrics);
    Append(chord.dynamics, further.dynamics);
    // One visible note is enough to make the chord visible.
    chord.hidden &= further.hidden;
    // Taken over whole or not at all: if two notes repeat the same tuplet start, joining the lists
    // would open it twice.
    if (chord.tupletEnds.empty())
        chord.tupletEnds = further.tupletEnds;
    if (chord.beamRole.empty())
        chord.beamRole = further.beamRole;
    Append(chord.fingerings, further.fingerings);
    // Some programs repeat at each note what belongs to the chord.
    for (const Mark& mark : further.marks) {
        if (std::none_of(chord.marks.begin(), chord.marks.end(),
                         [&](const Mark& own) { return own.kind == mark.kind; }))
            chord.marks.push_back(mark);
    }
    if (chord.wavyLines.empty())
        chord.wavyLines = further.wavyLines;
    // Type and strokes move together, so that the number stays with the type it was read for.
    if (chord.tremoloType.empty())
        std::tie(chord.tremoloType, chord.tremoloStrokes) = std::pair(further.tremoloType, further.tremoloStrokes);
    // Fills a member that is still false, 0 or empty. A value that is to count as present must not
    // be 0, and so an upright fermata is -1.
    const auto complete = [&](auto Chord::*member) {
        if (!(chord.*member))
            chord.*member = further.*member;
    };
    complete(&Chord::fermata);
    complete(&Chord::hasTrill);
    complete(&Chord::trillAccidental);
    complete(&Chord::upperAccidental);
    complete(&Chord::lowerAccidental);
    complete(&Chord::arpeggioNumber);
    complete(&Chord::arpeggioGoesDown);
    complete(&Chord::hasBreath);
}

void DurationToNoteType(Chord& chord)
{
    // Sorted from long to short, so the first value that fits is the longest listed. A length of
    // 3.5 quarters passes over the breve and both wholes and stops at the half with two dots; five
    // quarters give a plain whole.
    constexpr std::pair<int32_t, int32_t> Values[] = {
        {duration::Breve, 0},
        {duration::Whole, 1},
        {duration::Whole, 0},
        {duration::Half, 2},
        {duration::Half, 1},
        {duration::Half, 0},
        {duration::Quarter, 1},
        {duration::Quarter, 0},
        {duration::Eighth, 0},
        {duration::Sixteenth, 0},
        {duration::ThirtySecond, 0},
        {duration::SixtyFourth, 0},
        {duration::HundredTwentyEighth, 0},
    };
    // The value is written before the test, so a length shorter than all entries, even 0, ends
    // with the last one.
    for (const auto& [code, dots] : Values) {
        chord.durationCode = code;
        chord.dots = dots;
        if (TimeOfValue(code, dots) <= chord.length)
            return;
    }
}

// Numbers count from 1 and indices from 0, so "3" gives 2. Numbers above MostStaves land on the
// first staff, as 0 does.
int ReadStaffIndex(std::string_view number) { return ReadNumber(number, 1, MostStaves).value_or(1) - 1; }

int ReadVoice(std::string_view number) { return ReadNumber(number, 0, INT16_MAX).value_or(1); }

} // namespace vx::musicxml
