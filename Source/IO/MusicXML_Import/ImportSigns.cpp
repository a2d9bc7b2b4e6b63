// The attributes, chord symbols and barlines of an imported file.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/HarmonyReader.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/MusicXML_Import/XmlTexts.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/FoldedWords.h"
#include "Score/Layout/SignTable.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QByteArray>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

constexpr int FinestDivisions = 1 << 24;
constexpr int MostBeats = CTimeSignatureChunk::MostBeats, ShortestBeat = CTimeSignatureChunk::ShortestBeat;
constexpr int MostStaffLines = 15;
// ReadEnding gives each ending number one bit of a uint32_t, so 32 is the most that fits: number
// 32 already shifts by 31.
constexpr int MostEndings = 32;
constexpr int MostRepeats = 255;

/// Returns the numbers that a text has between its separators: those of "3+2" or of "1, 3".
std::vector<int> ReadNumbers(std::string_view text, char separator, int most)
{
    std::vector<int> numbers;
    while (!text.empty()) {
        // Without a separator, find gives npos, and the whole rest is the last term. A term for
        // which ReadNumber returns nothing is left out while the others still count, so the result
        // may be shorter than the text suggests, or empty.
        const size_t end = std::min(text.find(separator), text.size());
        if (const auto number = ReadNumber(text.substr(0, end), 1, most))
            numbers.push_back(*number);
        // Skips the term and its separator. Behind the last term there is no separator, and the
        // limit keeps remove_prefix within the text: "3+2" loses two characters, then the one that
        // is left.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return numbers;
}

/// All that the element adds up, as 3+2/8 or as 3/8 and 2/4, counted in its shortest beat.
CTimeSignatureChunk::Metre ReadMetre(const CVXXmlElement& time)
{
    // Each pair of beats and beat type is added in units of the shortest beat, and the sum is then
    // turned back into the largest beat type that was met. So 3/8 and 2/4 make 3 + 4 eighths,
    // which gives 7/8.
    int64_t shortestBeats = 0;
    int32_t beatType = 0;
    // Holds until the next "beats" element, so a beat type always counts the beats told before it.
    // The sum is kept in 64 bits and is narrowed only after the comparison with MostBeats.
    int64_t beats = 4;
    for (const CVXXmlElement& child : time) {
        if (child.name == "beats") {
            const std::vector<int> terms = ReadNumbers(child.text, '+', MostBeats);
            beats = terms.empty() ? 4 : std::accumulate(terms.begin(), terms.end(), int64_t{0});
        }
        else if (child.name == "beat-type") {
            const int told = ReadNumber(child.text, 1, ShortestBeat).value_or(4);
            // Only powers of two pass: 8 & 7 is 0 and keeps the 8, while 6 & 5 is 4, so a 6 is
            // read as 4. Among powers of two the largest is also a common denominator, which is
            // why the maximum is enough for beatType.
            const int type = (told & (told - 1)) == 0 ? told : 4;
            shortestBeats += beats * (ShortestBeat / type);
            beatType = std::max(beatType, type);
        }
    }
    // No beat type was told, so nothing was summed up and the beats count as quarters: "3+2" alone
    // becomes 5/4. Here as below, a number of beats beyond MostBeats falls back to 4.
    if (beatType == 0)
        return {beats <= MostBeats ? static_cast<int32_t>(beats) : 4, 4};
    const int64_t sum = shortestBeats / (ShortestBeat / beatType);
    return {sum <= MostBeats ? static_cast<int32_t>(sum) : 4, beatType};
}

/// For a clef that the program lacks, such as an F clef on the third line, the one takes its place that has the notes
/// nearest to where they were. Returns nothing for what is no clef.
std::optional<CClefChunk::Kind> ReadClefKind(const CVXXmlElement& clef)
{
    constexpr int HighestLine = 15, MostOctaves = 3;
    const std::string_view sign = clef.FindChild("sign") == nullptr ? "G" : clef.GetChildText("sign");
    ClefKind wanted = {};
    // A sign without pitches is settled at once, as its line changes nothing. For the others the
    // first clef with that sign is copied as a pattern, and its line and octave are then replaced
    // by those of the file, so that MiddleC() can be asked of a clef that the table may not have.
    for (const ClefKind& known : ClefKinds) {
        if (known.HasSign(sign) && !known.HasPitches())
            return known.kind;
        if (known.HasSign(sign) && wanted.sign == nullptr)
            wanted = known;
    }
    if (wanted.sign == nullptr)
        return std::nullopt;
    const int usualLine = wanted.HasSign("C") ? 3 : wanted.LineNumber();
    wanted.line = 2 * (ReadNumber(clef.GetChildText("line"), 1, HighestLine).value_or(usualLine) - 1);
    wanted.octaveChange = ReadNumber(clef.GetChildText("clef-octave-change"), -MostOctaves, MostOctaves).value_or(0);
    const auto distanceOf = [&](const ClefKind& known) {
        // The wanted clef has pitches at this point, so one without them must never be the
        // nearest. Among equally near clefs min_element takes the first, which makes the order of
        // ClefKinds matter.
        return known.HasPitches() ? std::abs(known.MiddleC() - wanted.MiddleC()) : INT32_MAX;
    };
    return std::min_element(std::begin(ClefKinds), std::end(ClefKinds),
                            [&](const ClefKind& a, const ClefKind& b) { return distanceOf(a) < distanceOf(b); })
        ->kind;
}

/// The signatures and clefs of some staves, as those of a percussionist, are only there to be known.
bool IsPrinted(const CVXXmlElement& element) { return element.GetAttribute("print-object") != "no"; }

/// A file may hide no more than the place of a change, while all later lines show what it leads to. Only a staff that
/// has shown none from its start on goes without.
bool StaysHidden(bool opensStaff, const CChunk* inForce)
{
    return opensStaff || (inForce != nullptr && inForce->IsHidden());
}

// Takes the fifths with their sign: 3 are three sharps, -2 are two flats, and 0 is stored as no
// flats. A key that is in force already is not written again, even if the file now prints it.
void SetKey(CEditTransaction& transaction, CMeasure& measure, int fifths, bool isPrinted)
{
    CKeySignatureChunk* key = measure.GetKeySignature().get();
    if (key != nullptr && key->GetKeyValue() == fifths)
        return;
    // Has to come before the insertion, as it asks about the key that was in force until now, and
    // the pointer is then turned to the new one.
    isPrinted |= !StaysHidden(measure.GetIndex() == 0, key);
    // The key in force may have begun in an earlier measure. Changing that one would change the
    // measures before this, too, so it is only altered in place where this measure begins it.
    if (!measure.BeginsKeySignature())
        key = CKeySignatureChunk::Insert(transaction, measure);
    key->SetKey(std::abs(fifths), fifths > 0 ? CKeySignatureChunk::Sharps : CKeySignatureChunk::Flats, isPrinted);
    key->SetHidden(!isPrinted);
}

/// A barline is told of twice, as the right one of a measure and as the left one of the next.
CBarlineChunk::Kind CombineBarline(CBarlineChunk::Kind kind, std::string_view style, std::string_view repeat)
{
    using Barline = CBarlineChunk;
    const bool closes = repeat == "backward" || kind == Barline::EndRepeat || kind == Barline::EndAndStartRepeat;
    // The last comparison relies on the order of the enumeration: every kind from
    // EndAndStartRepeat on counts as one that opens a repeat. Keep this in mind when kinds are
    // added or moved.
    const bool opens = repeat == "forward" || kind == Barline::StartRepeat || kind >= Barline::EndAndStartRepeat;
    const bool isFinal = style == "light-heavy" || kind == Barline::Final || kind == Barline::FinalStartRepeat;
    const bool isDouble = style == "light-light" || style == "heavy-heavy" || kind == Barline::Double ||
                          kind == Barline::DoubleStartRepeat;
    // Repeats win over the style. A "light-heavy" line with "backward" gives EndRepeat, and if the
    // same line is then told of with "forward", its kind still closes and the result is
    // EndAndStartRepeat.
    if (closes)
        return opens ? Barline::EndAndStartRepeat : Barline::EndRepeat;
    if (opens)
        return isFinal ? Barline::FinalStartRepeat : isDouble ? Barline::DoubleStartRepeat : Barline::StartRepeat;
    return isFinal ? Barline::Final : isDouble ? Barline::Double : kind;
}

// Every type other than "start" closes the ending at the end barline. A start always goes to the
// start barline of the bar, whichever barline element it was found in. The numbers become bits, so
// 1 and 3 are stored as 1 | 4 = 5, and a number told twice does no harm.
void ReadEnding(const CVXXmlElement& ending, const CSystem& bar)
{
    if (ending.GetAttribute("type") != "start")
        return bar.GetEndBarline()->SetEndingCloses(true);
    uint32_t bits = 0;
    for (const int number : ReadNumbers(ending.GetAttribute("number"), ',', MostEndings))
        bits |= 1u << (number - 1);
    bar.GetStartBarline()->SetEndingNumbers(bits);
}

} // namespace

// Attributes

void MusicXMLImporter::ReadAttributes(const CVXXmlElement& element)
{
    // The staves come before the keys that name them.
    if (const CVXXmlElement* staves = element.FindChild("staves"))
        ReadStaves(*staves);
    for (const CVXXmlElement& child : element) {
        // The children take effect in the order of the file. A clef before any notes is written at
        // once, but a later one waits in measure.signs with its time. The sign only points to its
        // element, so the XML tree has to outlive it. A measure-repeat is looked for before the
        // plain measure style, which would otherwise be taken for a long rest.
        if (child.name == "divisions")
            divisions = ReadNumber(child.text, 1, FinestDivisions).value_or(divisions);
        else if (child.name == "key" && child.childCount != 0)
            ReadKey(child);
        else if (child.name == "time")
            ReadTime(child);
        else if (child.name == "clef" && measure.sum == 0)
            ReadClef(child, 0);
        else if (child.name == "clef")
            measure.signs.push_back({&child, GetTime()});
        else if (child.name == "staff-details")
            ReadStaffDetails(child);
        else if (child.name == "transpose")
            ReadTranspose(child);
        else if (const CVXXmlElement* sign = child.FindChild("measure-repeat"))
            ReadMeasureRepeat(child, *sign);
        else if (child.name == "measure-style")
            ReadLongRest(child);
    }
    // Needs a pass of its own: TuneStrings asks for the clef, the number of lines and the
    // transposition, and these may stand behind the staff details in the same element.
    for (const CVXXmlElement& child : element) {
        if (child.name == "staff-details")
            TuneStrings(child);
    }
}

void MusicXMLImporter::ReadLongRest(const CVXXmlElement& element)
{
    int& count = barEntries[measure.bar->GetIndex()].longRest;
    // The longest rest told for a bar stays. A measure style without "multiple-rest" counts as 0
    // and so changes nothing.
    count = std::max(count, ReadNumber(element.GetChildText("multiple-rest"), 0, INT16_MAX).value_or(0));
}

/// Behind the notes of a measure it is meant for the next one.
void MusicXMLImporter::ReadMeasureRepeat(const CVXXmlElement& style, const CVXXmlElement& sign)
{
    constexpr int MostMeasures = 8;
    // A stop is noted as a sign of length 0. Anything else starts a repeat, of one measure if no
    // length can be read.
    const bool starts = sign.GetAttribute("type") != "stop";
    const int length = starts ? ReadLimitedNumber(sign.text, 1, MostMeasures).value_or(1) : 0;
    for (const int staff : FindNamedStaves(style))
        repeatSigns.push_back(
            {&GetMeasure(staff).GetStaff(), measure.bar->GetIndex() + (measure.sum == 0 ? 0 : 1), length});
}

void MusicXMLImporter::ReadKey(const CVXXmlElement& element)
{
    constexpr int Most = CKeySignatureChunk::MaxCount;
    // A key that is not given in fifths is read as one without accidentals.
    const int fifths = ReadLimitedNumber(element.GetChildText("fifths"), -Most, Most).value_or(0);
    for (const int staff : FindNamedStaves(element))
        SetKey(*transaction, GetMeasure(staff), fifths, IsPrinted(element));
}

void MusicXMLImporter::ReadTime(const CVXXmlElement& element)
{
    // The signature belongs to the whole bar and not to a staff, so the first one read for a bar
    // stays and those that follow for it are passed over.
    if (measure.bar->BeginsTimeSignature())
        return;
    const auto [beats, beatType] = ReadMetre(element);
    const std::string_view symbol = element.GetAttribute("symbol");
    const bool isWhole = beats == beatType && (beats == 4 || beats == 2);
    const bool isCut = isWhole && symbol == "cut"; // Some files count four quarters under the sign of two halves.
    const bool isCommon = isWhole && beats == 4 && symbol == "common";
    CTimeSignatureChunk& signature = *CTimeSignatureChunk::Insert(*transaction, *measure.bar);
    // A beat type of 0 asks for the symbol in place of numbers. 4/4 with "cut" is written as 2 and
    // 0, 4/4 with "common" as 4 and 0, but 3/4 with "cut" keeps its numbers, as the symbol would
    // not fit.
    signature.SetSignature(isCut ? 2 : beats, isCut || isCommon ? 0 : beatType, IsPrinted(element));
    signature.SetHidden(!IsPrinted(element));
}

/// The new staves begin in the key of the first one.
void MusicXMLImporter::ReadStaves(const CVXXmlElement& element)
{
    // Taken before the last staff is asked for, as GetStaffEntry may add to the list. With one
    // staff known and a last index of 1, only staff 1 receives the key; staves that were there
    // before keep their own.
    const auto known = static_cast<int>(current.entry->staves.size());
    const int last = GetStaffEntry(ReadStaffIndex(element.text));
    const CKeySignatureChunk* key = GetMeasure(0).GetKeySignature().get();
    for (int staff = known; staff <= last && key != nullptr; ++staff)
        SetKey(*transaction, GetMeasure(staff), key->GetKeyValue(), !key->IsHidden());
}

void MusicXMLImporter::ReadStaffDetails(const CVXXmlElement& element)
{
    const std::string_view prints = element.GetAttribute("print-object");
    for (const int index : FindNamedStaves(element)) {
        MusicXMLStaffEntry& staff = current.entry->staves[index];
        // "yes" shows the staff and "no" hides it. Without the attribute it stays as it was, and
        // so does the number of lines when none is given. Both are only noted here, and
        // ApplyStaffLines brings them into the measures.
        staff.visible = prints == "yes" || (staff.visible && prints != "no");
        staff.lineCount = ReadNumber(element.GetChildText("staff-lines"), 1, MostStaffLines).value_or(staff.lineCount);
    }
}

/// Tunings sound as they are written, but notes may be transposed. A note with a number can still correct its string.
void MusicXMLImporter::TuneStrings(const CVXXmlElement& details)
{
    for (const int index :
         details.FindChild("staff-tuning") == nullptr ? std::vector<int>() : FindNamedStaves(details)) {
        const int stringCount = current.entry->staves[index].lineCount;
        CClefChunk* clef = GetMeasure(index).GetStartClef();
        if (clef == nullptr || clef->GetKind() != CClefChunk::Tablature)
            continue;
        // Starts from the usual tuning for this number of strings, so that a string the file
        // leaves out still has a pitch.
        std::vector<uint8_t> pitches;
        for (int string = 0; string < stringCount; ++string)
            pitches.push_back(static_cast<uint8_t>(CClefChunk::DefaultTabStringPitch(stringCount, string)));
        for (const CVXXmlElement& tuning : details) {
            const auto line = ReadNumber(tuning.GetAttribute("line"), 1, stringCount);
            const size_t step = musicxml::StepLetters.find(tuning.GetChildText("tuning-step"));
            const auto octave = ReadNumber(tuning.GetChildText("tuning-octave"), 0, 9);
            if (tuning.name != "staff-tuning" || !line || !octave || step >= musicxml::StepLetters.size())
                continue;
            // The transposition is taken off because it will be added to what is written: a string
            // that sounds at key 40 in a part transposed by -12 is stored as 52.
            const int key = KeyOfDiatonicStep((*octave + 1) * StepsInOctave + static_cast<int>(step)) +
                            ReadNumber(tuning.GetChildText("tuning-alter"), -2, 2).value_or(0) -
                            current.entry->transposition.value_or(0);
            pitches[*line - 1] = static_cast<uint8_t>(std::clamp(key, 0, 127));
        }
        clef->SetStringPitches(pitches);
    }
}

/// The one that its number names, or without a number all.
std::vector<int> MusicXMLImporter::FindNamedStaves(const CVXXmlElement& element)
{
    if (const auto number = ReadNumber(element.GetAttribute("number"), 1, MostStaves))
        return {GetStaffEntry(*number - 1)};
    std::vector<int> all(current.entry->staves.size());
    std::iota(all.begin(), all.end(), 0);
    return all;
}

// Carries the noted lines and visibility of each staff of the part into its measure in the current
// bar. The notes stay in force from bar to bar, so this is needed for bars without staff details,
// too.
void MusicXMLImporter::ApplyStaffLines()
{
    for (const MusicXMLStaffEntry& entry : current.entry->staves) {
        CMeasure& target = *entry.staff->GetMeasure(measure.bar->GetIndex());
        target.SetStaffLineCount(entry.lineCount);
        target.SetVisible(entry.visible);
    }
}

void MusicXMLImporter::ReadTranspose(const CVXXmlElement& element)
{
    constexpr int MostOctaves = 4;
    const auto chromatic = ReadNumber(element.GetChildText("chromatic"), -MostOctaves * SemitonesInOctave,
                                      MostOctaves * SemitonesInOctave);
    const int octaves = ReadNumber(element.GetChildText("octave-change"), -MostOctaves, MostOctaves).value_or(0);
    // An octave change alone is not enough. With both, -2 semitones and -1 octave make -14.
    if (!chromatic)
        return;
    const int transposition = *chromatic + octaves * SemitonesInOctave;
    MusicXMLPartEntry& entry = *current.entry;
    // Rests have no pitch to transpose, so a change behind nothing but rests still holds for this
    // bar. Behind a note it holds from the next one.
    const bool isAfterNotes =
        std::any_of(measure.chords.begin(), measure.chords.end(), [](const Chord& chord) { return !chord.IsRest(); });
    const int firstBar = measure.bar->GetIndex() + (isAfterNotes ? 1 : 0);
    // The first bar sets the transposition of the part, and later changes are kept as differences
    // from it: after -2, a change to -9 is stored as -7.
    if (firstBar == 0)
        entry.transposition = transposition;
    else
        entry.otherInstruments[firstBar] = transposition - entry.transposition.value_or(0);
}

void MusicXMLImporter::ReadClef(const CVXXmlElement& element, int32_t position)
{
    std::optional<CClefChunk::Kind> kind = ReadClefKind(element);
    if (!kind || element.childCount == 0)
        return;
    // Some programs write drums under the clef of a melody, which only says on which lines they stand.
    if (const ClefKind& written = GetClefKind(*kind); current.isUnpitched && written.HasPitches()) {
        // Keeps how far the written clef shifts its notes against a treble clef, before the kind
        // is replaced and this can no longer be told. For a treble clef it is 0.
        current.stepsAboveTreble = written.WrittenMiddleC() - GetClefKind(CClefChunk::Treble).WrittenMiddleC();
        kind = CClefChunk::Percussion;
    }
    CMeasure& target = GetMeasure(ReadStaffIndex(element.GetAttribute("number")));
    // A staff is a tablature from its start to its end, or not at all.
    const bool opensStaff = position == 0 && target.GetIndex() == 0;
    if (!opensStaff && (target.GetStaff().IsTablature() || *kind == CClefChunk::Tablature))
        return;
    CClefChunk* inForce = target.GetClefAt(position);
    const bool isHidden = !IsPrinted(element) && StaysHidden(opensStaff, inForce);
    // A clef that already stands at this very place is changed, so that no two lie on each other.
    // At the start of a measure, one that only repeats the clef in force is dropped. Within a
    // measure even the same kind is inserted.
    if (inForce != nullptr && inForce->GetMeasure() == &target && inForce->GetPosition() == position)
        inForce->SetKind(*kind);
    else if (inForce == nullptr || inForce->GetKind() != *kind || position != 0)
        inForce = CClefChunk::Insert(*transaction, target, position, *kind);
    else
        return;
    inForce->SetHidden(isHidden);
}

// Chord symbols

void MusicXMLImporter::WriteChordSymbol(const CVXXmlElement& element, Time time)
{
    std::unique_ptr<CGuitarChordChunk> symbol = ReadHarmony(element, transaction->NextObjectId());
    if (symbol == nullptr)
        return;
    // Only symbols with a printed suffix are noted for SpellChordSymbols. The plain pointer stays
    // good when the measure takes over the symbol below, but only as long as the symbol is not
    // deleted before the spelling.
    if (const std::string suffix = ReadPrintedSuffix(element); !suffix.empty())
        printedChords.emplace_back(symbol.get(), suffix);
    symbol->SetPosition(measure.grid.GetPosition(time));
    GetMeasure(ReadStaffIndex(element.GetChildText("staff"))).AddChunk(std::move(symbol));
}

/// The document writes "m" or "min" for all of them, as most are in the file.
void MusicXMLImporter::SpellChordSymbols()
{
    // Each symbol has one vote: "m7" adds one, "min" or "Mi7" takes one away, and "maj7" or "M7"
    // does not count. In a tie the setting of the document stays.
    int shortNames = 0;
    for (const auto& [symbol, suffix] : printedChords) {
        const QString kind = CString(suffix).ToQString();
        if (kind.startsWith(QLatin1String("mi"), Qt::CaseInsensitive))
            --shortNames;
        else if (kind.startsWith(QLatin1Char('m')) && !kind.startsWith(QLatin1String("ma")))
            ++shortNames;
    }
    if (shortNames > 0)
        score.GetDocument().SetPageBool(setting::LongChordNames, false);
    // A second pass, as the spelling of every symbol depends on the setting that all of them have
    // decided together.
    for (const auto& [symbol, suffix] : printedChords)
        SpellAsPrinted(*symbol, suffix, score.GetDocument().GetPageBool(setting::LongChordNames));
}

/// Chord symbols that stand before the same note share its time.
void MusicXMLImporter::SpreadChordSymbols(size_t firstSign, Time length)
{
    std::vector<Sign*> symbols;
    for (size_t i = firstSign; i < measure.signs.size(); ++i) {
        Sign& sign = measure.signs[i];
        if (sign.element->name == "harmony" && (symbols.empty() || sign.time == symbols.front()->time))
            symbols.push_back(&sign);
    }
    // The first symbol keeps its time and the others divide the length evenly: three symbols over
    // a length of 12 move by 0, 4 and 8. A single one stays where it is.
    for (size_t i = 1; i < symbols.size(); ++i)
        symbols[i]->time += length * static_cast<Time>(i) / static_cast<Time>(symbols.size());
}

// Barlines

void MusicXMLImporter::ReadBarline(const CVXXmlElement& element)
{
    const std::string_view* location = element.FindAttribute("location");
    // A barline without a location is the right one. One in the middle of a measure is left out
    // altogether, with its repeat and ending.
    const bool isLeft = location != nullptr && *location == "left";
    if (location != nullptr && !isLeft && *location != "right")
        return;
    CBarlineChunk& barline = isLeft ? *measure.bar->GetStartBarline() : *measure.bar->GetEndBarline();
    const CVXXmlElement* repeat = element.FindChild("repeat");
    // Music that begins behind the end of another piece is repeated from there without a sign, too.
    const bool isUnseen = isLeft && element.FindChild("bar-style") == nullptr &&
                          barline.GetKind() == CBarlineChunk::Final && DividesRepeats(barline);
    // The kind found so far goes into the new one, so what was told earlier about the same line is
    // kept. An unseen repeat leaves the final barline as it is, though its count and ending are
    // still read below.
    if (!isUnseen)
        barline.SetParam(CBarlineChunk::KindParam,
                         CombineBarline(barline.GetKind(), element.GetChildText("bar-style"),
                                        repeat == nullptr ? "" : repeat->GetAttribute("direction")));
    // The count is kept where the repeat begins. For a right barline that place has to be looked
    // up, while a left one is that place itself.
    if (const auto times = repeat == nullptr ? std::nullopt : ReadNumber(repeat->GetAttribute("times"), 1, MostRepeats))
        (isLeft ? barline : barline.FindRepeatStart()).SetParam(CBarlineChunk::RepeatCountParam, *times);
    if (const CVXXmlElement* ending = element.FindChild("ending"))
        ReadEnding(*ending, *measure.bar);
}

} // namespace vx
