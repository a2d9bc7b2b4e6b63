// Keys, metres, clefs, staves and barlines of an exported file.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/JumpWords.h"
#include "Score/Measure.h"
#include "Score/PlayOrder.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

// How often a repeated passage is played when nothing else is said; WriteRightBarline leaves out
// the "times" attribute for it.
constexpr int UsualRepeatCount = 2;

// A kind that is missing here has no style of its own: NameOf returns null for it, and
// WriteRightBarline then writes a barline only if an ending closes there.
constexpr musicxml::Name RightBarStyles[] = {
    {CBarlineChunk::Double, "light-light"},
    {CBarlineChunk::Final, "light-heavy"},
    {CBarlineChunk::EndRepeat, "light-heavy"},
    {CBarlineChunk::EndAndStartRepeat, "light-heavy"},
    {CBarlineChunk::DoubleStartRepeat, "light-light"},
    {CBarlineChunk::FinalStartRepeat, "light-heavy"},
};

/// Programs find their way by these: few of them understand the words.
constexpr musicxml::Name JumpSounds[] = {
    {CJumpChunk::DaCapoAlCoda, "dacapo"},
    {CJumpChunk::DaCapoAlFine, "dacapo"},
    {CJumpChunk::DaCapoAlSegno, "dacapo"},
    {CJumpChunk::DaCapo, "dacapo"},
    {CJumpChunk::DalSegnoAlCoda, "dalsegno"},
    {CJumpChunk::DalSegnoAlFine, "dalsegno"},
    {CJumpChunk::DalSegno, "dalsegno"},
    {CJumpChunk::ToCoda, "tocoda"},
    {CJumpChunk::Fine, "fine"},
    {CJumpChunk::Coda, "coda"},
    {CJumpChunk::Segno, "segno"},
};

// A missing measure or signature counts as 0, the key without accidentals, so callers can pass the
// result of GetPrevSystemMeasure unchecked.
int FifthsOf(const CMeasure* measure)
{
    return measure == nullptr || measure->GetKeySignature() == nullptr ? 0 : measure->GetKeySignature()->GetKeyValue();
}

// The measure itself must not be null. Where none comes before it, its key is compared with 0, so
// a first measure with two sharps counts as a change and one without accidentals does not.
bool ChangesKey(const CMeasure* measure) { return FifthsOf(measure) != FifthsOf(measure->GetPrevSystemMeasure()); }

bool ChangesStaffDetails(const CMeasure& measure)
{
    // A measure with none before it has nothing to differ from, so the result is false there.
    const CMeasure* before = measure.GetPrevSystemMeasure();
    return before != nullptr && (before->IsVisible() != measure.IsVisible() ||
                                 before->GetParam(CMeasure::LineSpacing) != measure.GetParam(CMeasure::LineSpacing));
}

/// Returns "1, 3" for the bits 0 and 2.
CString ListEndings(uint32_t bits)
{
    std::string list;
    // The bits are used up from the lowest, so the numbers come out in rising order and the loop
    // stops after the highest bit that is set. For 5 it adds "1", passes over 2 and adds ", 3".
    // For 0 the list stays empty.
    for (int number = 1; bits != 0; ++number, bits >>= 1) {
        if ((bits & 1) != 0)
            list += (list.empty() ? "" : ", ") + std::to_string(number);
    }
    return list;
}

} // namespace

// Writes the full state of the bar, whether it differs from anything or not. The MusicXML schema
// fixes the order of the elements within "attributes", so the calls must stay in this order. It
// needs current.part to be set, and one measure for each staff.
void MusicXMLExporter::WriteInitialAttributes(const CSystem& bar)
{
    const std::vector<const CMeasure*> measures = GetMeasures(bar);
    xml.Open("attributes");
    xml.WriteIntElement("divisions", divisions);
    WriteKeys(bar);
    WriteTime(bar.GetTimeSignature().get());
    if (GetStaffCount() > 1)
        xml.WriteIntElement("staves", GetStaffCount());
    for (int staff = 0; staff < GetStaffCount(); ++staff)
        WriteClef(measures[staff]->GetStartClef(), GetStaffNumber(staff));
    // This is a loop of its own because all clefs have to come before the first "staff-details".
    for (int staff = 0; staff < GetStaffCount(); ++staff)
        WriteStaffDetails(*measures[staff], staff + 1);
    WriteTranspose(*current.part->staves.front()); // A MusicXML part has only one.
    xml.EndElement();
}

// Writes only what is new in this bar, in the same schema order as WriteInitialAttributes. Key and
// metre are passed over in the first bar of a part, where WriteInitialAttributes gives them in
// full.
void MusicXMLExporter::WriteAttributeChanges(const CSystem& bar)
{
    const std::vector<const CMeasure*> measures = GetMeasures(bar);
    xml.Open("attributes");
    if (!bar.IsFirstInPart()) {
        // One changed staff is enough. WriteKeys then finds out whether one key does for all
        // staves or which of them need their own.
        if (std::any_of(measures.begin(), measures.end(), ChangesKey))
            WriteKeys(bar);
        if (bar.BeginsTimeSignature())
            WriteTime(bar.GetTimeSignature().get());
    }
    for (int staff = 0; staff < GetStaffCount(); ++staff) {
        if (ChangesStaffDetails(*measures[staff]))
            WriteStaffDetails(*measures[staff], staff + 1);
    }
    WriteMeasureStyles(bar);
    xml.EndElement();
}

/// One key for all staves, unless they differ.
void MusicXMLExporter::WriteKeys(const CSystem& bar)
{
    // Staves without a signature count as 0 here and so agree with those whose signature has no
    // accidentals. A key without a number holds for all staves of the part.
    const std::vector<const CMeasure*> measures = GetMeasures(bar);
    const auto agrees = [&](const CMeasure* measure) { return FifthsOf(measure) == FifthsOf(measures.front()); };
    if (std::all_of(measures.begin(), measures.end(), agrees))
        return WriteKey(*measures.front(), std::nullopt);
    // In the first bar each staff states its key, even 0. Later only the changed ones do: when two
    // staves go from 2 and 0 to 3 and 0, only staff 1 gets a new key.
    for (int staff = 0; staff < GetStaffCount(); ++staff) {
        if (bar.IsFirstInPart() || ChangesKey(measures[staff]))
            WriteKey(*measures[staff], staff + 1);
    }
}

void MusicXMLExporter::WriteKey(const CMeasure& measure, std::optional<int> number)
{
    const int fifths = FifthsOf(&measure);
    const int before = FifthsOf(measure.GetPrevSystemMeasure());
    // The clamp finds what the new key keeps of the old one, and the rest is cancelled. From 3 to
    // -2 it gives 0, so 3 is written; from 1 to 3 it gives 1, so nothing is cancelled. Taking min
    // and max with 0 keeps the bounds in order for flats as well as sharps.
    const int cancelled = before - std::clamp(fifths, std::min(before, 0), std::max(before, 0));
    // Only a signature that begins in this measure can hide the key. One that is carried on from
    // earlier bars is not asked.
    const bool isHidden = measure.BeginsKeySignature() && measure.GetKeySignature()->IsHidden();
    xml.Open("key", {{"number", number}, {"print-object", isHidden ? "no" : nullptr}});
    if (cancelled != 0)
        xml.WriteIntElement("cancel", cancelled);
    xml.WriteIntElement("fifths", fifths);
    xml.EndElement();
}

// Without a signature the metre is 4/4, written in numbers.
void MusicXMLExporter::WriteTime(const CTimeSignatureChunk* signature)
{
    const auto [beats, beatType] = signature != nullptr ? signature->GetSignature() : CTimeSignatureChunk::Metre{4, 4};
    // A written denominator of 0 marks a metre that is shown as a sign. Its real beats still come
    // from GetSignature: two of them give "cut", other counts give "common".
    const bool isSign = signature != nullptr && signature->GetWrittenDenominator() == 0;
    xml.Open("time", {{"symbol", !isSign      ? nullptr
                                 : beats == 2 ? "cut"
                                              : "common"},
                      {"print-object", signature != nullptr && signature->IsHidden() ? "no" : nullptr}});
    xml.WriteIntElement("beats", beats);
    xml.WriteIntElement("beat-type", beatType);
    xml.EndElement();
}

void MusicXMLExporter::WriteClef(const CClefChunk* clef, std::optional<int> number)
{
    xml.Open("clef", {{"number", number}, {"print-object", clef != nullptr && clef->IsHidden() ? "no" : nullptr}});
    if (clef == nullptr) {
        xml.WriteTextElement("sign", "none");
    }
    else {
        const ClefKind& written = GetClefKind(clef->GetKind());
        xml.WriteTextElement("sign", written.sign);
        // Clefs whose line number is 0 stand on no particular line, so the element is left out.
        if (written.LineNumber() != 0)
            xml.WriteIntElement("line", written.LineNumber());
        if (written.octaveChange != 0)
            xml.WriteIntElement("clef-octave-change", written.octaveChange);
    }
    xml.EndElement();
}

void MusicXMLExporter::WriteStaffDetails(const CMeasure& measure, int number)
{
    const CStaff& staff = measure.GetStaff();
    // Unlike elsewhere, "yes" is written out too: ChangesStaffDetails also reports a staff that
    // becomes visible again, and that has to undo the earlier "no".
    xml.Open("staff-details", {{"number", number}, {"print-object", measure.IsVisible() ? "yes" : "no"}});
    if (staff.IsTablature() || staff.IsPercussion())
        xml.WriteIntElement("staff-lines", measure.GetVisibleLineCount());
    for (int string = 0; staff.IsTablature() && string < measure.GetLineCount(); ++string) {
        // The transposition is added to the tuning because a part of tablatures alone gets no
        // "transpose" element: see SoundsAsWritten.
        const int key = measure.GetTabStringPitch(string) + measure.GetStaff().GetVoiceInstrument(0).GetTranspose();
        if (key < SemitonesInOctave) // it has not been tuned
            continue;
        // Key 54 gives octave 4 and 6 semitones, which is an F with alteration 1.
        const SpelledPitch pitch = musicxml::SpellWithSharps(key);
        xml.Open("staff-tuning", {{"line", string + 1}});
        xml.WriteTextElement("tuning-step", CString(musicxml::StepLetters[pitch.step], 1));
        if (pitch.alteration != 0)
            xml.WriteIntElement("tuning-alter", pitch.alteration);
        // MusicXML counts middle C as octave 4, while key 60 divided by 12 gives 5. Keys below 12
        // were passed over above, so the result is not negative.
        xml.WriteIntElement("tuning-octave", pitch.octave - 1);
        xml.EndElement();
    }
    if (measure.IsVisible()) // in percent of a staff whose spaces have ten tenths
        xml.WriteIntElement("staff-size", InWholeTenths(measure.GetParam(CMeasure::LineSpacing) * 10));
    xml.EndElement();
}

// One staff with ordinary notes is enough to make this false. WriteTranspose and
// WriteTranspositionsOfTablatures both ask it, so a transposition ends up in exactly one of the
// two places.
bool MusicXMLExporter::SoundsAsWritten(const ExportPart& part)
{
    return std::all_of(part.staves.begin(), part.staves.end(),
                       [](const CStaff* staff) { return staff->IsTablature(); });
}

/// Only this program reads them, to write the music as before when the tablature becomes notes.
void MusicXMLExporter::WriteTranspositionsOfTablatures(const std::vector<ExportPart>& parts)
{
    // The enclosing element is opened at the first field and not before, so a score without such
    // parts gets no empty "miscellaneous".
    bool isOpen = false;
    for (const ExportPart& part : parts) {
        // Each part must have at least one staff. The first voice of the first staff speaks for
        // the whole part, as in WriteTranspose.
        const int semitones = part.staves.front()->GetVoiceInstrument(0).GetTranspose();
        if (semitones == 0 || !SoundsAsWritten(part))
            continue;
        if (!std::exchange(isOpen, true))
            xml.Open("miscellaneous");
        xml.WriteTextElement("miscellaneous-field", CString(QString::number(semitones)),
                             {{"name", CString(musicxml::TranspositionOfTablature) + part.id}});
    }
    if (isOpen)
        xml.EndElement();
}

void MusicXMLExporter::WriteTranspose(CStaff& staff)
{
    // Both tables turn semitones into diatonic steps and are indexed by the absolute number. They
    // differ in size only at 6, which is four steps up but three down.
    constexpr int StepsUp[] = {0, 1, 1, 2, 2, 3, 4, 4, 5, 5, 6, 6};
    constexpr int StepsDown[] = {0, -1, -1, -2, -2, -3, -3, -4, -5, -5, -6, -6};
    const int semitones = staff.GetVoiceInstrument(0).GetTranspose();
    if (semitones == 0 || SoundsAsWritten(*current.part))
        return;
    // In C++ the remainder takes the sign of the dividend, so steps, semitones and octaves all
    // point the same way. For -14 it is -2, which gives -1 diatonic step and -1 octave; for -12
    // only the octave is left.
    const int chromatic = semitones % SemitonesInOctave;
    xml.Open("transpose");
    xml.WriteIntElement("diatonic", chromatic < 0 ? StepsDown[-chromatic] : StepsUp[chromatic]);
    xml.WriteIntElement("chromatic", chromatic);
    xml.WriteIntElement("octave-change", semitones / SemitonesInOctave);
    xml.EndElement();
}

/// A row of repeated measures begins in its first one, and ends in the first that has its own notes again.
void MusicXMLExporter::WriteMeasureStyles(const CSystem& bar)
{
    const std::vector<const CMeasure*> measures = GetMeasures(bar);
    const bool opensRest = bar.GetMultiRestCount() != 0;
    for (int staff = 0; staff < GetStaffCount(); ++staff) {
        const CMeasure* before = measures[staff]->GetPrevSystemMeasure();
        const bool repeats = measures[staff]->RepeatsLast();
        // A missing measure before counts as one that does not repeat. If the second and third of
        // four bars repeat, the second writes "start", the third nothing and the fourth "stop".
        const bool changes = repeats != (before != nullptr && before->RepeatsLast());
        if (!opensRest && !changes)
            continue;
        xml.Open("measure-style", {{"number", staff + 1}});
        // A "measure-style" holds only one of these, and a change in the repeats goes before the
        // rest. The "1" is the length of the repeated pattern in bars.
        if (changes)
            xml.WriteTextElement("measure-repeat", repeats ? "1" : "", {{"type", repeats ? "start" : "stop"}});
        else
            xml.WriteIntElement("multiple-rest", bar.GetMultiRestCount());
        xml.EndElement();
    }
}

// Barlines

/// Readers of the file would lead the repeat back to the last sign, over what has ended since.
static bool RepeatsWithoutSignFrom(const CBarlineChunk& barline)
{
    // The following bar is dereferenced last, so this relies on DividesRepeats being true only
    // where one follows.
    return barline.GetPrecedingBar() != nullptr && barline.GetKind() == CBarlineChunk::Final &&
           DividesRepeats(barline) && IsRepeatedFrom(*barline.GetFollowingBar());
}

// Writes the barline where a repeat opens or, in the first part only, where an ending starts.
// Other parts would otherwise get an empty element, as WriteEnding writes nothing for them. The
// ending goes before the repeat, as the schema demands.
void MusicXMLExporter::WriteLeftBarline(const CBarlineChunk& barline)
{
    const bool repeats = barline.OpensRepeat() || RepeatsWithoutSignFrom(barline);
    if (repeats || (barline.GetStartingEndings() != 0 && current.isFirst)) {
        xml.Open("barline", {{"location", "left"}});
        if (barline.OpensRepeat()) // Without a style, the other one is followed, but not printed here.
            xml.WriteTextElement("bar-style", "heavy-light");
        if (const uint32_t endings = barline.GetStartingEndings())
            WriteEnding(endings, "start");
        if (repeats)
            xml.WriteEmptyElement("repeat", {{"direction", "forward"}});
        xml.EndElement();
    }
    // Coda and segno are looked for here, at the start of the bar that a jump leads to. They
    // become directions or sounds of their own, so the barline must be closed first.
    for (const auto& [kind, sign] : musicxml::JumpSigns)
        WriteJump(barline, kind, sign);
}

// Words such as "D.C." are obeyed at the end of a bar, so they are written here and before the
// barline. Kinds that the barline does not have are passed over by WriteJump.
void MusicXMLExporter::WriteRightBarline(const CBarlineChunk& barline)
{
    for (const auto& [kind, words] : musicxml::JumpWords)
        WriteJump(barline, kind, "words", words);

    const CBarlineChunk::Kind kind = barline.GetKind();
    const char* style = NameOf(RightBarStyles, static_cast<int32_t>(kind));
    // An ending without a bar style is worth a barline only in the first part, the one for which
    // WriteEnding writes something.
    if (style == nullptr && !(barline.ClosesEnding() && current.isFirst))
        return;
    xml.Open("barline", {{"location", "right"}});
    if (style != nullptr)
        xml.WriteTextElement("bar-style", style);
    if (const uint32_t endings = barline.ClosesEnding() ? barline.GetEndingNumbers() : 0)
        WriteEnding(endings, "stop");
    if (kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat) {
        // The number of times is kept at the barline where the repeat starts, not at this one.
        const int count = barline.FindRepeatStart().GetRepeatCount();
        xml.WriteEmptyElement("repeat", {{"direction", "backward"},
                                         {"times", count == UsualRepeatCount ? std::nullopt : std::optional(count)}});
    }
    xml.EndElement();
}

/// It holds for all parts. Others would show its bracket above each that has it, so only the first one does.
void MusicXMLExporter::WriteEnding(uint32_t numbers, const char* type)
{
    if (current.isFirst)
        xml.WriteTextElement("ending", "", {{"number", ListEndings(numbers)}, {"type", type}});
}

/// A hidden one has words of its own, such as "M.D.C.", or is only heard. Others would show each jump at every part, so
/// the first one has them all but for such words, which stay in theirs.
void MusicXMLExporter::WriteJump(const CBarlineChunk& barline, int32_t kind, const char* sign, const char* words)
{
    // The callers try every kind of their tables, so a missing jump is the usual case.
    const CJumpChunk* jump = barline.FindJumpByKind(static_cast<CJumpChunk::Kind>(kind));
    const CTextChunk* text = FindWordsOfJump(barline, kind);
    if (jump == nullptr || (!current.isFirst && text == nullptr))
        return;
    // Each kind in JumpWords and JumpSigns also has a row in JumpSounds. A new one must be added
    // there too, or the attribute would have a null name.
    const CVXXmlWriter::Attributes sound = {{NameOf(JumpSounds, kind), "yes"}};
    if (text != nullptr) {
        // The position is counted from the start of the bar after the barline. Each bar from that
        // of the text up to the barline is subtracted: a text at 30 in a bar 200 wide just before
        // it gets -170. A text in the following bar itself keeps its position. After the last bar
        // of the score the following one is null, which also ends the loop.
        int32_t distance = text->GetLinearX();
        for (const CSystem* bar = &text->GetMeasure()->GetSystem(); bar != barline.GetFollowingBar();
             bar = bar->GetNextSystem())
            distance -= bar->GetWidth();
        const std::vector<const CMeasure*> staves = GetMeasures(text->GetMeasure()->GetSystem());
        // WriteText is to work on the staff of the text, so the member is set here and keeps this
        // value afterwards. The search succeeds, since FindWordsOfJump accepts only texts whose
        // measure is among these.
        staffIndex = static_cast<int>(std::find(staves.begin(), staves.end(), text->GetMeasure()) - staves.begin());
        return WriteText(*text, distance, sound);
    }
    // A hidden jump without words of its own is not printed, but programs still follow it when
    // they play.
    if (jump->IsHidden())
        return xml.WriteEmptyElement("sound", sound);
    WriteDirectionStart("above");
    if (words == nullptr)
        xml.WriteEmptyElement(sign);
    else
        xml.WriteTextElement(sign, words);
    WriteDirectionEnd(std::nullopt, sound);
}

// Returns the first text of the jump that stands in one of the staves from GetMeasures and is not
// a page text, or null if the barline has no such jump or no text fits.
const CTextChunk* MusicXMLExporter::FindWordsOfJump(const CBarlineChunk& barline, int32_t kind) const
{
    const CJumpChunk* jump = barline.FindJumpByKind(static_cast<CJumpChunk::Kind>(kind));
    if (jump == nullptr)
        return nullptr;
    const std::vector<CTextChunk*> words = FindWordsOf(*jump);
    const auto found = std::find_if(words.begin(), words.end(), [&](const CTextChunk* text) {
        const auto& measures = GetMeasures(text->GetMeasure()->GetSystem());
        return !IsPageText(*text) && std::find(measures.begin(), measures.end(), text->GetMeasure()) != measures.end();
    });
    return found == words.end() ? nullptr : *found;
}

// Tells whether WriteJump writes this very text, so that it need not be written a second time. It
// compares addresses: if a jump has several texts, only the one that FindWordsOfJump picks counts,
// and the others give false.
bool MusicXMLExporter::IsWrittenWithJump(const CTextChunk& text) const
{
    const CJumpChunk* jump = FindJumpOf(text);
    return jump != nullptr && FindWordsOfJump(*jump->GetBarline(), jump->GetKind()) == &text;
}

} // namespace vx
