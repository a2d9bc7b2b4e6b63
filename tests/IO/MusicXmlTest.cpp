/*
 * Checks that music survives the way from MusicXML into a score and back. A test composes a file
 * as text, Import reads it into a new document, and the result is looked at through the objects of
 * the score, through its MIDI events (ListSounds, ListVelocities) or through the text that Export
 * writes (ListSigns, Reduce). Many tests then import their own export and expect the same again,
 * which shows losses that one pass would hide. The fixture owns the document, and Import,
 * LoadListing and Reopen replace it, so pointers into the former score are dead after them.
 * Loading the listings needs python3, and checking validity needs xmllint.
 */
#include "Framework/Core/ProductTitle.h"
#include "Framework/Core/TextConversions.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXmlComposer.h"
#include "IO/Xml/VXXmlDocument.h"
#include "IO/XmlFiles.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Edits/NamedInstrument.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Notes/AllMarks.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ShortScore.h"
#include "Score/StaffBracketing.h"
#include "Score/StaffNames.h"
#include "Score/WithFonts.h"

#include <QProcess>
#include <QRegularExpression>

#include <gmock/gmock.h>

#include <cstring>
#include <map>
#include <memory>
#include <numeric>
#include <set>
#include <tuple>

namespace vx {

namespace {

using namespace compose;

// Has no document until one of the loading methods has run; Manager, Export and the listing
// methods need one before them. The players of an imported file are staves of one part of the
// score, which is why most questions go to the first part and tell players apart by the index of
// their staff.
class MusicXml : public WithFonts, public testing::Test, public XmlFiles
{
protected:
    // Returns whether the importer took the text. The document is replaced before reading begins,
    // so after a failure the former score is gone as well. The transaction lives only as long as
    // this call; tests that edit afterwards use that of the document or make their own.
    bool Import(const Text& text)
    {
        document = std::make_unique<CScoreDocument>();
        CEditTransaction building(*document, nullptr);
        return MusicXMLImporter(document->GetScore(), progress).Import(building, MakeFile(text));
    }

    // Turns a listing of the test data into a score file by a script, then loads that. An ASSERT
    // in here leaves only this method, so callers wrap the call in ASSERT_NO_FATAL_FAILURE;
    // otherwise they would go on with a half loaded document.
    void LoadListing(const char* name)
    {
        ASSERT_EQ(
            QProcess::execute(QStringLiteral("python3"),
                              {QStringLiteral(PROJECT_ROOT "/tools/enf.py"), QStringLiteral("bytes"),
                               QStringLiteral(TEST_DATA "/enf/") + QLatin1String(name), PathOf("a.enf").ToQString()}),
            0);
        document = std::make_unique<CScoreDocument>();
        // The context has to know the document before the stream reads from it. The file is the
        // one that the script has just written, so a script that failed must stop the test above.
        const auto context = std::make_shared<EnfReadContext>();
        context->document = document.get();
        CEnfInStream stream(PathOf("a.enf"), context);
        ASSERT_TRUE(stream.LoadFile() && document->GetScore().Load(stream) == ScoreLoadResult::Loaded);
    }

    /// Saves the score and opens the file.
    void Reopen()
    {
        // The score is written to memory before the document is replaced, since the old score goes
        // with it. Like LoadListing this has an ASSERT, and references into the former score do
        // not outlive it.
        CEnfOutStream file;
        document->GetScore().Write(file);
        document = std::make_unique<CScoreDocument>();
        const auto context = std::make_shared<EnfReadContext>();
        context->document = document.get();
        CEnfInStream stream(file, context);
        ASSERT_EQ(document->GetScore().Load(stream), ScoreLoadResult::Loaded);
    }

    /// Inserts a copy of all bars of the first part before them.
    void CopyToFront()
    {
        // The clipboard takes what is selected, so the measures of all staves are selected bar by
        // bar first. Afterwards the part has twice as many bars, with the copy in front; whoever
        // compares the copy has to stop after the former number of bars.
        for (const auto& bar : Manager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures())
                measure->SelectMeasure();
        }
        CPart& part = *document->GetScore().GetParts().front();
        ScoreClipboard clipboard;
        clipboard.CopySelection(part, false, false);
        // Nobody could answer a dialog in a test. The bars are inserted at index 0 and replace
        // none, which makes the former first bar the one behind the copy.
        clipboard.SetShowPasteDialog(false);
        clipboard.options.insertBars = true;
        clipboard.PasteBars(part, 0, document->GetTransaction(), false, [] { return false; });
    }

    /// Three parts, whose second bar is a rest of four bars.
    void MakeTrio()
    {
        // The second bar becomes a rest of four bars only after the import, so the file that is
        // read has three bars and the piece then lasts six. The last note therefore begins after
        // five bars of 240 ticks, at 1200.
        const Measures part = {Start(1) + Note("C4", 2, "half"), Note("r", 2, "half"), Note("D4", 2, "half")};
        ASSERT_TRUE(Import(Score({part, part, part})));
        Manager().GetSystem(1)->SetMultiRestWithUndo(document->GetTransaction(), 4);
    }

    /// Returns the file of the first part.
    Text Export()
    {
        // A score of several parts gets a file for each, with "_part1" and so on before the
        // ending, and a single part keeps the plain name. A failure to write is reported without
        // ending the test, since this method has to return a text.
        EXPECT_TRUE(MusicXMLExporter::WriteAllParts(document->GetScore(), PathOf("out.xml"), progress));
        return Contents(PathOf(document->GetScore().GetParts().size() == 1 ? "out.xml" : "out_part1.xml"));
    }

    /// Returns whether other programs may read the file. If not, xmllint says what is wrong in it.
    bool IsValid(Text file)
    {
        // The document type is cut out, from its beginning up to the root element, because it
        // names a definition elsewhere. The file must have both, as exports do; the definition
        // beside the tests is used in its place, and xmllint is kept from the network.
        file.erase(file.find("<!DOCTYPE"), file.find("<score-partwise") - file.find("<!DOCTYPE")); // It is far away.
        const QStringList arguments = {
            QStringLiteral("--nonet"), QStringLiteral("--noout"), QStringLiteral("--dtdvalid"),
            QStringLiteral(PROJECT_ROOT "/tests/IO/written-musicxml.dtd"), MakeFile(file).ToQString()};
        return QProcess::execute(QStringLiteral("xmllint"), arguments) == 0;
    }

    // Looked up anew at each call, since an import replaces the document. A reference that a test
    // keeps is good only until the next Import or Reopen.
    CSystemManager& Manager() { return document->GetScore().GetParts().front()->GetSystemManager(); }

    /// The notes as "time+length:key", a tie chain as one, staff by staff. A quarter note has 120 ticks.
    Text ListSounds()
    {
        // The MIDI data are attached to the score at each call, so edits since the last one are
        // heard. The notes of staff 0 are in track 1, those of staff 1 in track 2.
        CMidi& midi = document->GetMidi();
        midi.AttachScore(&document->GetScore());
        Text text;
        for (int staff = 0; staff < Manager().GetStaffCount(); ++staff) {
            // Sorts by time, then by key, then by length, although the length is printed before
            // the key. A multiset keeps two voices that strike the same key together: "0+60:72
            // 0+240:72" are two notes.
            std::multiset<std::array<int32_t, 3>> sounds;
            for (CMidiTrackEvent* event : midi.GetPart(0)->GetTrack(staff + 1)->CollectEvents()) {
                // Dependent notes are left out, and the first note of a tie stands for the chain
                // with its whole length. The transposition of the instrument is added, so the keys
                // are those that sound and not those that are written.
                if (const CMidiNote* note = AsNote(event); note != nullptr && !note->IsDependent())
                    sounds.insert({note->GetAbsoluteTime(), note->GetPitch() + note->GetInstrument()->GetTranspose(),
                                   note->GetTiedDuration()});
            }
            text += staff == 0 ? "" : " /";
            for (const auto& [time, key, length] : sounds)
                text += " " + std::to_string(time) + "+" + std::to_string(length) + ":" + std::to_string(key);
        }
        // Each entry begins with a blank, and the first one is dropped. An upper staff without
        // notes leaves "/ 0+60:48". There has to be a note or a second staff, as substr(1) throws
        // on an empty text.
        return text.substr(1);
    }

    /// The velocities of a staff's notes.
    std::vector<int> ListVelocities(int staff)
    {
        // Other than in ListSounds, notes that continue a tie are not left out, and the order is
        // that of the track.
        document->GetMidi().AttachScore(&document->GetScore());
        std::vector<int> velocities;
        for (CMidiTrackEvent* event : document->GetMidi().GetPart(0)->GetTrack(staff + 1)->CollectEvents()) {
            if (const CMidiNote* note = AsNote(event))
                velocities.push_back(note->GetVelocity());
        }
        return velocities;
    }

    /// The directions of a file as "bar.quarter:sign", in its order. What is only heard stands in brackets. A star
    /// follows those that only an offset brings to their time, since other programs pass over it.
    Text ListSigns(const Text& text)
    {
        CVXXmlDocument file;
        EXPECT_TRUE(file.LoadFile(MakeFile(text)));
        Text signs;
        int bar = 0;
        // Holds until a measure states its own divisions, and then on through later bars, which
        // need not repeat them.
        double divisions = 1;
        double now = 0;
        // Quarters are counted from 1. With 5 divisions, a sign at 10 with an offset of -1 stands
        // at 1 + 9 / 5 = 2.8, so in bar 1 it begins with "1.2.8:" and ends with a star.
        // QString::number prints whole values without a fraction.
        const auto add = [&](double offset, const Text& sign) {
            signs += (signs.empty() ? "" : " ") + std::to_string(bar) + "." +
                     QString::number(1 + (now + offset) / divisions).toStdString() + ":" + sign +
                     (offset == 0 ? "" : "*");
        };
        // The letters of a dynamic are the names of its elements. Free text among them is put in
        // quotes, so that an f followed by the text z is told apart from a real fz.
        const auto lettersOf = [](const CVXXmlElement& dynamics) {
            Text letters;
            for (const CVXXmlElement& piece : dynamics)
                letters += piece.name == "other-dynamics" ? "'" + Text(piece.text) + "'" : Text(piece.name);
            return letters;
        };
        // An element without such a child has to count as 0 here, since the loop asks each element
        // of a measure for an offset and a duration.
        const auto numberIn = [](const CVXXmlElement& element, const char* name) {
            return std::atof(Text(element.GetChildText(name)).c_str());
        };
        // A sound may set the tempo, the loudness or both, and each is an entry of its own in
        // brackets.
        const auto addSound = [&](const CVXXmlElement& sound, double offset) {
            for (const char* name : {"tempo", "dynamics"}) {
                if (sound.FindAttribute(name) != nullptr)
                    add(offset, Text("(") + name + " " + Text(sound.GetAttribute(name)) + ")");
            }
        };
        // Looks at the first part of the file only. Signs of further players are not listed.
        for (const CVXXmlElement& measure : *file.GetRoot()->FindChild("part")) {
            ++bar;
            now = 0;
            for (const CVXXmlElement& element : measure) {
                const double offset = numberIn(element, "offset");
                // A note of a chord begins with the note before it, so it must not move the time
                // on.
                const double duration = element.FindChild("chord") != nullptr ? 0 : numberIn(element, "duration");
                // Has to come before the signs of the same element are placed, because their time
                // is divided by this value.
                if (element.name == "attributes" && element.FindChild("divisions") != nullptr)
                    divisions = numberIn(element, "divisions");
                // A sound that stands by itself in the measure. One inside a direction is listed
                // further down, beside the words it belongs to.
                if (element.name == "sound")
                    addSound(element, offset);
                if (element.name == "harmony")
                    add(offset, Text(element.FindChild("root")->GetChildText("root-step")));
                for (const CVXXmlElement& type : element) {
                    for (const CVXXmlElement& sign : type) {
                        // A dynamic is listed by its letters, words by their text, and signs with
                        // a type, such as wedges and pedals, by that type: "crescendo", "stop".
                        // What has none of these is listed by its name, such as "metronome". Words
                        // of a single blank are passed over, but their sound is still listed.
                        if (type.name == "direction-type" && sign.text != " ") // which nobody sees
                            add(offset, sign.name == "dynamics"                 ? lettersOf(sign)
                                        : sign.name == "words"                  ? Text(sign.text)
                                        : sign.FindAttribute("type") != nullptr ? Text(sign.GetAttribute("type"))
                                                                                : Text(sign.name));
                        // Only words bring the sound of their direction into the list. A metronome
                        // mark therefore appears without a tempo even if the file gives one, and a
                        // direction with words before and behind its mark lists its tempo twice.
                        if (sign.name == "words" && element.FindChild("sound") != nullptr)
                            addSound(*element.FindChild("sound"), offset);
                    }
                }
                // The signs of an element are placed before its duration counts, so a direction
                // has the time at which it stands in the file. Going back moves the time the other
                // way.
                now += element.name == "backup" ? -duration : duration;
            }
        }
        return signs;
    }

    /// What the measures of a file say, a line for each element, without places and sizes.
    Text Reduce(const Text& text)
    {
        CVXXmlDocument file;
        EXPECT_TRUE(file.LoadFile(MakeFile(text)));
        Text reduced;
        // Titles, credits, the part list and the defaults are passed over, so two files may have
        // equal reductions and still differ in those.
        for (const CVXXmlElement& part : *file.GetRoot())
            reduced += part.name == "part" ? Reduce(part) : "";
        return reduced;
    }

    // Works from the inside out: the children are reduced first, and an element with children is
    // kept only if one of them left a line.
    static Text Reduce(const CVXXmlElement& element)
    {
        Text content;
        for (const CVXXmlElement& child : element)
            content += child.name == "print" ? "" : Reduce(child);
        // An element whose children all vanished vanishes with them, and empty notations do so as
        // well. Another element without children is kept, since its name alone says something,
        // such as "chord=" or "rest=".
        if (content.empty() && (element.childCount != 0 || element.name == "notations"))
            return "";
        Text text = Text(element.name);
        // The values stand in this fixed order, whatever the order in the file, and without the
        // names of their attributes: a slur with number 1 and type start becomes "slur start 1".
        // Attributes that are not named here, such as positions, make no difference to a
        // comparison.
        for (const char* name : {"type", "number", "direction", "times", "location", "slash", "symbol"})
            text += element.FindAttribute(name) == nullptr ? "" : " " + Text(element.GetAttribute(name));
        // An equals sign and the text follow an element without children, a colon one that has
        // some, with the children on the lines below. Line breaks within a text become slashes, so
        // that an element keeps to one line and patterns with "\n" match neighbouring elements.
        Text own = element.childCount == 0 ? "=" + Text(element.text) : ":";
        std::replace(own.begin(), own.end(), '\n', '/');
        return text + own + "\n" + content;
    }

    // The importer and the exporter both ask for one; the tests look at nothing in it.
    CProgressInterface progress;
    // Owns the score, its MIDI data, its history and its transaction, which all go when the next
    // document takes its place.
    std::unique_ptr<CScoreDocument> document;
};

// Each row is read and compared by its sounds, then written, read and compared once more. The
// times are ticks from the beginning of the piece, 120 to a quarter, so a bar of 2/4 has 240, and
// C4 is key 60.
TEST_F(MusicXml, NotesSoundAsTheyAreWritten)
{
    // The part is written higher than it sounds. D5 is key 74: two semitones down give 72, and
    // another octave down gives 60, as the row of transposing instruments expects.
    const auto transposed = [](int semitones, int octaves) {
        return Start(1, Time("2", 4),
                     Clef("G", 2) + Tag("transpose", Tag("chromatic", semitones) + Tag("octave-change", octaves)));
    };
    const Text bassClef = Attributes(Clef("F", 4));
    // Seven notes of 69 units make 483 where the quarter has 480, as files do that round. The row
    // has to go back 963 units, 483 and 480, to reach the start of the bar. The notes are still
    // expected to fill 120 ticks: six of 17 and a last one of 18.
    Text septuplet;
    for (int note = 0; note < 7; ++note)
        septuplet += Note("C5", 69, "16th", Tag("time-modification", Tag("actual-notes", 7) + Tag("normal-notes", 4)));
    // In the row of four voices a unit lasts 20 ticks, with 6 to a quarter. The second voice ends
    // at 9, and going back 6 brings the third one to 3, so its G4 begins at 60. From 12 a step of
    // 8 back leads to 4, where C4 begins at 80. Each voice thus begins and ends at another place.
    const struct
    {
        const char* name;
        // The tie rows differ in what the file leaves out. A tie that names no end goes on to the
        // next note if that has the same pitch: D4 from 120 lasts 240 ticks, and the D4 at 360 is
        // struck anew. Where the next note has another pitch in the same bar, the tie is dropped,
        // so C#4 keeps its 120 ticks.
        std::vector<Measures> parts;
        // A grace note takes its time from the note behind it: the quarter ends at 120, the grace
        // note sounds from 120 to 130, and D4 has 110 ticks left. A slash separates staves, and a
        // leading one means that the upper staff has no note of its own, since a beam that crosses
        // the staves belongs to the lower one there.
        const char* expected;
    } cases[] = {
        {"a pickup", {{Start(2) + Note("G4", 1, "eighth"), Note("C5", 4, "half")}}, "0+60:67 60+240:72"},
        {"3+2/8",
         {{Start(2, Time("3+2", 8)) + Note("C4", 3, "quarter.") + Note("D4", 2, "quarter"),
           Note("E4", 4, "half") + Note("r", 1, "eighth")}},
         "0+180:60 180+120:62 300+240:64"},
        {"a grace note",
         {{Start(1) + Note("C4", 1, "quarter") + Note("E4", 0, "16th") + Note("D4", 1, "quarter"),
           Note("F4", 2, "half")}},
         "0+120:60 120+10:64 130+110:62 240+240:65"},
        {"four voices with unequal ends",
         {{Start(6) + Note("C6", 2, "eighth", Triplet("start")) + Note("D6", 2, "eighth", Triplet()) +
               Note("E6", 2, "eighth", Triplet("stop")) + Note("+G6", 2, "eighth", Triplet("stop")) +
               Note("F6", 6, "quarter") + Backup(12) + Note("C5", 9, "quarter.", "", 2) + Backup(6) +
               Note("G4", 3, "eighth", "", 3) + Forward(3) + Note("A4", 3, "eighth", "", 3) + Backup(8) +
               Note("C4", 4, "quarter", Triplet("start"), 4) + Note("D4", 4, "quarter", Triplet("stop"), 4),
           Note("B4", 12, "half")}},
         "0+180:72 0+40:84 40+40:86 60+60:67 80+80:60 80+40:88 80+40:91 120+120:89 160+80:62 180+60:69 240+240:71"},
        {"a tie over a change of clef",
         {{Start(1) + Note("C#4", 2, "half", Tie("start")),
           bassClef + Note("C#4", 1, "quarter", Tie("stop")) + Note("C4", 1, "quarter")}},
         "0+360:61 360+120:60"},
        {"a tie that does not say where it ends",
         {{Start(1) + Note("C4", 1, "quarter") + Note("D4", 1, "quarter", Tie("start")),
           Note("D4", 1, "quarter") + Note("D4", 1, "quarter")}},
         "0+120:60 120+240:62 360+120:62"},
        {"such ties of two voices, of which one only looks like a tie",
         {{Start(1) + Note("C5", 2, "half", Tie("start")) + Backup(2) + Note("C4", 2, "half", Tie("start"), 2),
           Note("C5", 2, "half") + Backup(2) + Note("D4", 2, "half", "", 2)}},
         "0+240:60 0+480:72 240+240:62"},
        {"a tie that would lead to another pitch of its bar, and one over a barline",
         {{Start(1) + Note("C#4", 1, "quarter", Tie("start")) + Note("C4", 1, "quarter"),
           Note("F#4", 2, "half", Tie("start")), Note("F4", 1, "quarter") + Note("G4", 1, "quarter")}},
         "0+120:61 120+120:60 240+360:66 600+120:67"},
        {"a tie from D sharp to E flat",
         {{Start(1, Time("2", 4), Clef("G", 2), 4) + Note("D#4", 2, "half", Tie("start")),
           Attributes(Key(-3)) + Note("Eb4", 1, "quarter", Tie("stop")) + Note("Eb4", 1, "quarter")}},
         "0+360:63 360+120:63"},
        {"a tie from a beam that began on the other staff",
         {{Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) +
           Note("C3", 1, "eighth", Tag("staff", 2) + Beam("begin")) +
           Note("E5", 1, "eighth", Tag("staff", 1) + Beam("end") + Tie("start")) +
           Note("E5", 2, "quarter", Tag("staff", 1) + Tie("stop"))}},
         "/ 0+60:48 60+180:76"},
        {"a tie from such a beam of a later voice",
         {{Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + Forward(2) +
           Note("E5", 2, "quarter", Tag("staff", 1) + Tie("stop")) + Backup(4) +
           Note("C3", 1, "eighth", Tag("staff", 2) + Beam("begin"), 5) +
           Note("E5", 1, "eighth", Tag("staff", 1) + Beam("end") + Tie("start"), 5)}},
         "/ 0+60:48 60+180:76"},
        {"ties from both hands to a chord",
         {{Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) +
           Note("C4", 1, "quarter", Tag("staff", 1) + Tie("start")) + Note("G4", 1, "quarter", Tag("staff", 1)) +
           Backup(2) + Note("E3", 1, "quarter", Tag("staff", 2) + Tie("start"), 5) +
           Note("E3", 1, "quarter", Tag("staff", 2) + Tie("stop"), 5) +
           Note("+C4", 1, "quarter", Tag("staff", 2) + Tie("stop"), 5)}},
         "0+240:60 120+120:67 / 0+240:52"},
        {"a tie at a note of two voices, of which the shorter one has it",
         {{Start(2) + Note("C5", 1, "eighth", Tie("start")) + Note("D5", 1, "eighth") + Note("E5", 2, "quarter") +
           Backup(4) + Note("C5", 2, "quarter", "", 2) + Note("C5", 2, "quarter", Tie("stop"), 2)}},
         "0+60:72 0+240:72 60+60:74 120+120:76"},
        {"a chord before a change of clef",
         {{Start(1) + Note("E4", 1, "quarter") + Note("+G4", 1, "quarter") + bassClef + Note("C3", 1, "quarter")}},
         "0+120:64 0+120:67 120+120:48"},
        {"a tuplet whose notes are rounded",
         {{Start(480) + septuplet + Note("D5", 480, "quarter") + Backup(963) + Note("C4", 480, "quarter", "", 2) +
           Note("D4", 480, "quarter", "", 2)}},
         "0+120:60 0+17:72 17+17:72 34+17:72 51+17:72 68+17:72 85+17:72 102+18:72 120+120:62 120+120:74"},
        {"parts with fine and with coarse divisions",
         {{Start(10080) + Note("C5", 15120, "quarter.") + Note("D5", 5040, "eighth")},
          {Start(1) + Note("C4", 1, "quarter") + Note("D4", 1, "quarter")}},
         "0+180:72 180+60:74 / 0+120:60 120+120:62"},
        {"alterations without accidentals",
         {{Start(2, Time("2", 4), Clef("G", 2), 1) + Note("F4", 1, "eighth") + Note("F#4", 1, "eighth") +
           Note("Bb4", 1, "eighth") + Note("B4", 1, "eighth")}},
         "0+60:65 60+60:66 120+60:70 180+60:71"},
        {"a triple sharp",
         {{Start(1) +
           Tag("note", Tag("pitch", Tag("step", "F") + Tag("alter", 3) + Tag("octave", 4)) + Tag("duration", 1) +
                           Tag("type", "quarter") + Tag("accidental", "triple-sharp")) +
           Note("G4", 1, "quarter")}},
         "0+120:68 120+120:67"},
        {"transposing instruments",
         {{transposed(-2, 0) + Note("D5", 2, "half")}, {transposed(-2, -1) + Note("D5", 2, "half")}},
         "0+240:72 / 0+240:60"},
        {"a clef with an octave sign",
         {{Start(1, Time("2", 4), Tag("clef", Tag("sign", "G") + Tag("line", 2) + Tag("clef-octave-change", -1))) +
           Note("C4", 2, "half")}},
         "0+240:60"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        ASSERT_TRUE(Import(Score(row.parts)));
        EXPECT_EQ(ListSounds(), row.expected);
        // Looks at the written form besides the sounds, which could agree even where the notation
        // does not.
        EXPECT_THAT(ListShortScore(Manager(), 0), testing::Not(testing::HasSubstr("!")));
        // The argument is worked out first, so the file is written before Import throws away the
        // document that it comes from.
        ASSERT_TRUE(Import(Export()));
        EXPECT_EQ(ListSounds(), row.expected) << "after an export";
    }
}

// MusicXML counts the keys of drums from 1 and MIDI from 0, so the 37 and 39 of the piece are
// heard as 36 and 38.
TEST_F(MusicXml, DrumsAndFretsSoundAsTheyAreWritten)
{
    ASSERT_TRUE(Import(DrumPiece()));
    EXPECT_EQ(ListSounds(), "0+120:36 120+120:38");

    // Some programs write drums under a bass clef.
    const Text usual = Reduce(Export());
    // Drums have no pitch but a place on the staff, given as the step and octave that would stand
    // there.
    const auto place = [](const char* step, int octave) {
        return Tag("display-step", step) + Tag("display-octave", octave);
    };
    // Moves the drums to the same places under a bass clef. The lowest space is F4 under the
    // percussion clef, which reads like a treble clef here, and A2 under the bass clef; the space
    // above it is A4 and C3. Neither replacement makes a text that a later one would find.
    QString bass = QString::fromStdString(DrumPiece());
    for (const auto& [before, after] :
         {std::pair(Tag("sign", "percussion") + Tag("line", 3), Tag("sign", "F") + Tag("line", 4)),
          {place("A", 4), place("C", 3)},
          {place("F", 4), place("A", 2)}})
        bass.replace(QString::fromStdString(before), QString::fromStdString(after));
    ASSERT_TRUE(Import(bass.toStdString()));
    EXPECT_EQ(ListSounds(), "0+120:36 120+120:38");
    // The reader turns the bass clef into the usual one for drums: what is written is the same as
    // for the piece with its percussion clef.
    EXPECT_EQ(Reduce(Export()), usual);

    const Text only = Tag("score-instrument id='I1'", Tag("instrument-name", "Snare")) +
                      Tag("midi-instrument id='I1'", Tag("midi-channel", 10) + Tag("midi-unpitched", 39));
    // Names no instrument, other than the notes of the piece. As the part lists a single one, its
    // key is taken: 39 in the file, 38 when heard.
    const Text stroke = Tag("note", Tag("unpitched", place("C", 5)) + Tag("duration", 1) + Tag("type", "quarter"));
    ASSERT_TRUE(Import(Score({{Start(1, Time("1", 4), Clef("percussion", 3)) + stroke}}, only)));
    EXPECT_EQ(ListSounds(), "0+120:38") << "notes needn't name the only instrument of their part";

    // The fretted notes give pitches as well as strings: the third fret of the fifth string is C3,
    // key 48, and the first fret of the second string is C4, key 60.
    ASSERT_TRUE(Import(GuitarPiece()));
    EXPECT_EQ(ListSounds(), "0+240:60 / 0+120:48 120+120:60");
}

TEST_F(MusicXml, TheNumbersOfATablatureAreTiedAndSlurred)
{
    // The fourth string sounds D3 when open, so fret 0 goes with D3 and fret 2 with E3. The
    // numbers belong to voice 5 on the second staff.
    const auto number = [](const char* pitch, int fret, int duration, const char* type, const Text& more) {
        return Note(pitch, duration, type,
                    more + Tag("staff", 2) + Notations(Tag("technical", Tag("string", 4) + Tag("fret", fret))), 5);
    };
    // The second staff is the tablature. Its six lines are told by staff details that carry the
    // number of the staff, as there are two of them.
    const Text staves =
        Tag("staves", 2) + Clef("G", 2, 1) + Clef("TAB", 5, 2) + Tag("staff-details number='2'", Tag("staff-lines", 6));
    // The notes above are tied as well, and must not draw the numbers to their staff.
    ASSERT_TRUE(
        Import(Score({{Start(2, Time("2", 4), staves) + Note("E3", 4, "half", Tie("start")) + Backup(4) +
                           number("D3", 0, 2, "quarter", Notations(Tag("slur type='start' number='1'"))) +
                           number("E3", 2, 2, "quarter", Tie("start") + Notations(Tag("slur type='stop' number='1'"))),
                       Note("E3", 4, "half", Tie("stop")) + Backup(4) + number("E3", 2, 4, "half", Tie("stop"))}})));
    // Above, one E3 is held through both bars, 480 ticks. Below, D3 lasts a quarter, and the E3
    // after it is tied over the barline: 120 and 240 ticks make 360. Were the tie to jump to the
    // other staff, these lengths would differ.
    const char* const sounds = "0+480:52 / 0+120:50 120+360:52";
    EXPECT_EQ(ListSounds(), sounds);
    const Text file = Export();
    EXPECT_THAT(Reduce(file), testing::HasSubstr("slur start 1"));
    EXPECT_THAT(Reduce(file), testing::HasSubstr("slur stop 1"));
    ASSERT_TRUE(Import(file));
    EXPECT_EQ(ListSounds(), sounds);
    // Two exports agree, so the ties and the slur of the numbers are neither lost nor doubled on
    // the way.
    EXPECT_EQ(Reduce(Export()), Reduce(file));
}

TEST_F(MusicXml, TheStringsOfATablatureAreTunedByTheFileOrByTheNumbersOnOthers)
{
    // The sixth string is tuned a tone lower than usual, to D2. The lines are counted from the
    // lowest one, so the pitches go upwards with them.
    Text dropped = Tag("staff-lines", 6);
    int line = 0;
    // The first letter is the step and the rest of the text the octave, which works as long as no
    // pitch has an alteration.
    for (const char* pitch : {"D2", "A2", "D3", "G3", "B3", "E4"})
        dropped += Tag("staff-tuning line='" + std::to_string(++line) + "'",
                       Tag("tuning-step", Text(pitch, 1)) + Tag("tuning-octave", Text(pitch + 1)));
    // An open fourth string with D3 fits both tunings. It is the file's own tuning that makes the
    // difference, or its absence, in which case the usual one is expected.
    const Text number = Note("D3", 4, "half", Notations(Tag("technical", Tag("string", 4) + Tag("fret", 0))));
    // Without a tuning the lowest string is E2, key 40; with the one above it is D2, key 38. The
    // other five strings are the same in both rows.
    for (const auto& [details, lowest] : {std::pair(Tag("staff-lines", 6), 40), {dropped, 38}}) {
        ASSERT_TRUE(Import(Score({{Start(2, Time("2", 4), Clef("TAB", 5) + Tag("staff-details", details)) + number}})));
        // The first round looks at what was read, the second at what was written and read again.
        // The strings are counted from 0 at the lowest one here, but from 1 at the highest one in
        // the file, so string 4 of the file is index 2, with key 50.
        for (int round = 0; round < 2; ++round) {
            std::vector<int> keys;
            for (int string = 0; string < 6; ++string)
                keys.push_back(Manager().GetStaff(0)->GetMeasure(0)->GetTabStringPitch(string));
            EXPECT_THAT(keys, testing::ElementsAre(lowest, 45, 50, 55, 59, 64));
            ASSERT_TRUE(Import(Export()));
        }
    }
}

/// Other programs measure frets from strings that transpose as their part does.
TEST_F(MusicXml, ATablatureThatTransposesIsWrittenAsItSoundsAndReadAsItWas)
{
    // Both staves are written an octave above their sound, as music for the guitar is: E5, key 76,
    // sounds as E4, key 64.
    const Text transpose = Tag("transpose", Tag("chromatic", -12));
    const Text bar = Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("G", 2, 2) + transpose) +
                     Note("E5", 4, "half") + Backup(4) + Note("E5", 4, "half", Tag("staff", 2), 5);
    ASSERT_TRUE(Import(Score({{bar}})));
    CEditTransaction edit(*document, nullptr);
    // Turns the second staff into a tablature of six lines by an edit, since the file could not
    // have said it in the form that is tested here.
    Manager().GetStaff(1)->ConvertToTablatureWithUndo(edit, 6, {}, true);
    const Text file = Export();
    // The tablature is exported as a part of its own, so its text begins with the second part. In
    // there the pitch is the sounding E4 on the open string, and nothing is left to transpose.
    const Text tablature = file.substr(file.find("<part id=\"P2\""));
    EXPECT_THAT(tablature, testing::Not(testing::HasSubstr("<transpose>")));
    EXPECT_THAT(tablature, testing::HasSubstr("<octave>4</octave>"));
    EXPECT_THAT(tablature, testing::HasSubstr("<fret>0</fret>"));

    // Older files have the strings as they sound, but the notes as they are written.
    const Text older =
        Score({{Start(2, Time("2", 4),
                      Clef("TAB", 5) +
                          Tag("staff-details",
                              Tag("staff-lines", 6) +
                                  Tag("staff-tuning line='6'", Tag("tuning-step", "E") + Tag("tuning-octave", 4))) +
                          transpose) +
                Note("E5", 4, "half", Notations(Tag("technical", Tag("string", 1) + Tag("fret", 0))))}});
    // Both ways of writing have to end in the same score. The new file has the tablature on its
    // second staff, the older one has no other staff.
    for (const auto& [text, staff] : {std::pair(file, 1), {older, 0}}) {
        ASSERT_TRUE(Import(text));
        // The string is kept as it is written, E5, while the instrument transposes by -12.
        // Together they give the E4 that is heard.
        constexpr int HighestString = 5, E5 = 76;
        EXPECT_EQ(Manager().GetStaff(staff)->GetMeasure(0)->GetTabStringPitch(HighestString), E5);
        EXPECT_EQ(Manager().GetStaff(staff)->GetVoiceInstrument(0).GetTranspose(), -12);
        // A position of 0 means that the sounds begin with this note. What follows for a second
        // staff is not compared.
        EXPECT_EQ(ListSounds().find("0+240:64"), 0) << ListSounds();
    }
}

TEST_F(MusicXml, ForAClefThatAScoreLacksTheNearestOneTakesItsPlace)
{
    const struct
    {
        const char* sign;
        int line;
        const char* pitch; // that it has on the middle line
        int key;
        CClefChunk::Kind kind;
    } rows[] = {{"F", 3, "F3", 53, CClefChunk::Bass},
                {"C", 5, "F3", 53, CClefChunk::Bass},
                {"C", 1, "G4", 67, CClefChunk::Treble},
                {"G", 1, "D5", 74, CClefChunk::Treble},
                {"C", 4, "A3", 57, CClefChunk::Tenor}};
    for (const auto& row : rows) {
        const Text note = Note(row.pitch, 2, "half");
        // The first player begins with the clef, and the second one changes to it at the second
        // bar, because a first clef and a later one are read from different places in a measure.
        ASSERT_TRUE(Import(Score({{Start(1, Time("2", 4), Clef(row.sign, row.line)) + note},
                                  {Start(1) + Note("C5", 2, "half"), Attributes(Clef(row.sign, row.line)) + note}})));
        SCOPED_TRACE(row.sign + std::to_string(row.line));
        EXPECT_EQ(Manager().GetStaff(0)->GetMeasure(0)->GetStartClef()->GetKind(), row.kind);
        EXPECT_EQ(Manager().GetStaff(1)->GetMeasure(1)->GetStartClef()->GetKind(), row.kind);
        const Text key = std::to_string(row.key);
        // The second player's C5, key 72, comes before the change, and shows that the clef does
        // not reach back.
        EXPECT_EQ(ListSounds(), "0+240:" + key + " / 0+240:72 240+240:" + key);
    }
}

TEST_F(MusicXml, WhatAnEditorHasAddedStaysInParentheses)
{
    // The attribute is written into the start of the accidental. The file has three ways to mark a
    // sign as the editor's: parentheses, a bracket, or calling it cautionary.
    const auto note = [](const char* pitch, const char* attribute) {
        return Note(pitch, 1, "quarter", Tag(Text("accidental ") + attribute + "='yes'", "sharp"));
    };
    Text file = Score({{Start(1) + note("F#4", "parentheses") + Note("F#4", 1, "quarter"),
                        note("G#4", "bracket") + note("C4", "cautionary")}});
    for (const char* when : {"read", "read again"}) {
        ASSERT_TRUE(Import(file));
        // The accidental is a sign and does not change the sound. C4 has a sharp in the file but
        // no alteration in its pitch, so it stays key 60, while the plain F#4 after the first note
        // is still 66.
        EXPECT_EQ(ListSounds(), "0+120:66 120+120:66 240+120:68 360+120:60")
            << when << ": the last one only suggests it";
        file = Export();
        // All three marked signs end up as parentheses, and the sharp of the unmarked F#4 must not
        // become a fourth one.
        EXPECT_EQ(QString::fromStdString(file).count(QStringLiteral("parentheses=\"yes\">sharp")), 3) << when;
    }
}

TEST_F(MusicXml, AnInstrumentWithoutANameKeepsItsSound)
{
    // The program is counted from 1 in the file and from 0 in the score, so 57 is read as 56. An
    // empty name must not lead to another instrument being chosen.
    ASSERT_TRUE(Import(
        Score({{Start(1) + Note("C4", 2, "half")}}, Tag("score-instrument id='I'", Tag("instrument-name")) +
                                                        Tag("midi-instrument id='I'", Tag("midi-program", 57)))));
    EXPECT_EQ(Manager().GetStaff(0)->GetVoiceInstrument(0).GetProgram(), 56);
}

TEST_F(MusicXml, ALouderVoiceIsNoOtherInstrument)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 2, "half") + Backup(2) + Note("C4", 2, "half", "", 2)}})));
    CStaff& staff = *Manager().GetStaff(0);
    // Only the loudness of the second voice changes. A file names an instrument at each note once
    // its part has several, so the absence of such names shows that the voices still share one.
    staff.GetVoiceInstrument(1).SetVolume(127);
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("<instrument ")));
    // Another program does make a second instrument, and then the notes have to say whose they
    // are.
    staff.SetVoiceInstrumentWithUndo(document->GetTransaction(), 1, 56);
    EXPECT_THAT(Export(), testing::HasSubstr("<instrument "));
}

TEST_F(MusicXml, ARepeatIsPlayedAsOftenAsItsEndSays)
{
    const Text bar = Note("C4", 2, "half");
    // The number of times stands at the end of the repeat in the file, but playing reads it from
    // the start, so the reader has to carry it from the third bar back to the second.
    ASSERT_TRUE(Import(Score({{Start(1) + bar, Tag("barline location='left'", Tag("repeat direction='forward'")) + bar,
                               bar + Tag("barline", Tag("repeat direction='backward' times='3'"))}})));
    EXPECT_EQ(Manager().GetSystem(1)->GetStartBarline()->GetRepeatCount(), 3); // where playing looks for it
    EXPECT_THAT(Export(), testing::HasSubstr("times=\"3\""));
}

TEST_F(MusicXml, ARepeatOfALaterPieceSaysWhereItBegins)
{
    const Text bar = Note("C4", 2, "half");
    // A barline with a style and, if a direction is given, a repeat.
    const auto ended = [](const char* style, const char* direction = nullptr) {
        return Tag("barline", Tag("bar-style", style) +
                                  (direction == nullptr ? "" : Tag(Text("repeat direction='") + direction + "'")));
    };
    // The first repeat goes back to the beginning of the piece and needs no sign for that. The
    // final bar after it ends a piece, so the repeat at the end of bar 5 goes back to bar 4. Other
    // programs would go back further, so the export has to write one start, and only one.
    ASSERT_TRUE(Import(Score({{Start(1) + bar, bar + ended("light-heavy", "backward"), bar + ended("light-heavy"), bar,
                               bar + ended("light-heavy", "backward")}})));
    const Text file = Export();
    EXPECT_EQ(QString::fromStdString(file).count(QStringLiteral("direction=\"forward\"")), 1) << file;
    ASSERT_TRUE(Import(file));
    // The start that was added for other programs must not become a sign when it is read back: the
    // barline before bar 4 is still a plain final one.
    EXPECT_EQ(Manager().GetSystem(3)->GetStartBarline()->GetKind(), CBarlineChunk::Final) << "nothing new is printed";
    EXPECT_EQ(Reduce(Export()), Reduce(file));
}

TEST_F(MusicXml, JumpsAreFollowed)
{
    const Text bar = Note("C4", 2, "half");
    const auto direction = [](const Text& signs) { return Tag("direction", Tag("direction-type", signs)); };
    // The bars in the order in which they are played, counted from 1. Each gives one digit here,
    // so a piece must have fewer than ten bars for the text to be clear.
    const auto played = [&] {
        PlayOrder order;
        Manager().GetPart().BuildPlayOrder(order);
        Text bars;
        for (const PlayOrderEntry& entry : order.GetEntries())
            bars += std::to_string(entry.barIndex + 1);
        return bars;
    };
    // Collects the kinds of jumps that a file spells out as sounds with the value yes. Tempos have
    // numbers as values and do not match.
    const auto listSounds = [](const Text& file) { // by which other programs find their way
        static const QRegularExpression Sound(QStringLiteral("<sound (\\w+)=\"yes\""));
        QStringList sounds;
        for (auto found = Sound.globalMatch(QString::fromStdString(file)); found.hasNext();)
            sounds.push_back(found.next().captured(1));
        return sounds.join(u' ').toStdString();
    };
    // In the first row the music plays bars 1 to 3, goes back to the sign in bar 1, leaves bar 2
    // for the coda and ends with bar 4: "123124". In the second row the sign is in bar 2, so the
    // digits after the jump are 2, 3 and 5.
    const struct
    {
        // The words vary in spelling, letter case and what stands around them, since files write
        // them freely. A title may come before the abbreviation, and a language that is not known
        // may be explained by the sound beside it. Words about a jump, such as "no repeat on
        // D.C.", must not become one: that row plays "12" and writes no sound.
        std::vector<Text> bars;
        const char* played;
        const char* sounds;
    } cases[] = {
        {{Start(1) + direction(Tag("segno")) + bar, bar + direction(Tag("words", "To Coda")),
          bar + direction(Tag("words", "D.S. al Coda")), direction(Tag("coda")) + bar},
         "123124",
         "segno tocoda dalsegno coda"},
        {{Start(1) + bar, direction(Tag("segno")) + bar, bar + direction(Tag("words", "To") + Tag("coda")),
          direction(Tag("words", "Dal Segno al ") + Tag("coda")) + bar,
          direction(Tag("coda") + Tag("words", "Coda")) + bar},
         "1234235",
         "segno tocoda dalsegno coda"},
        {{Start(1) + bar, direction(Tag("words", "Fine")) + bar, bar + direction(Tag("words", "da capo al fine"))},
         "12312",
         "fine dacapo"},
        {{Start(1) + bar + direction(Tag("words", "Fine")), bar + direction(Tag("words", "M. D. C. "))},
         "121",
         "fine dacapo"},
        {{Start(1) + bar + direction(Tag("words", "Fine")), bar + direction(Tag("words", "Rondo D.C. al Fine"))},
         "121",
         "fine dacapo"},
        {{Start(1) + bar + direction(Tag("words", "To Coda")), bar + direction(Tag("words", "D.C. e poi la Coda")),
          direction(Tag("coda")) + bar},
         "1213",
         "tocoda dacapo coda"},
        {{Start(1) + bar + Tag("direction", Tag("direction-type", Tag("symbol", "coda")) + Tag("sound tocoda='coda'")),
          bar + direction(Tag("words", "D.C. al Coda")), direction(Tag("coda")) + bar},
         "1213",
         "tocoda dacapo coda"},
        {{Start(1) + direction(Tag("segno")) + bar + direction(Tag("words", "To Coda")),
          bar + direction(Tag("words", "D.S. al Coda (no repeat)")), direction(Tag("coda")) + bar},
         "1213",
         "segno tocoda dalsegno coda"},
        {{Start(1) + bar + direction(Tag("words", "Fine")),
          bar +
              Tag("direction", Tag("direction-type", Tag("words", "Marsch wiederholen")) + Tag("sound dacapo='yes'"))},
         "121",
         "fine dacapo"},
        {{Start(1) + bar, direction(Tag("words", "Trio")) + bar, bar + direction(Tag("words", "Menuetto D.C."))},
         "1231",
         "dacapo"},
        {{Start(1) + bar, bar + direction(Tag("words", "no repeat on D.C."))}, "12", ""},
    };
    for (const auto& [bars, wanted, sounds] : cases) {
        ASSERT_TRUE(Import(Score({bars})));
        EXPECT_EQ(played(), wanted);
        const Text file = Export();
        // Wordings that differ from the usual form have to come out as they were. Each is looked
        // for in the file and in the bars that made it, and must be in both or in neither.
        for (const char* words : {"M. D. C.", "Rondo D.C. al Fine", "D.C. e poi la Coda", "D.S. al Coda (no repeat)"}) {
            const auto has = [&](const Text& text) { return text.find(words) != Text::npos; };
            EXPECT_EQ(has(file), std::any_of(bars.begin(), bars.end(), has)) << words << file;
        }
        EXPECT_EQ(listSounds(file), sounds);
        // A sound right behind a note would stand outside its direction. It has to be inside, with
        // the words that it explains.
        EXPECT_EQ(file.find("</note>\n\t\t\t<sound"), Text::npos) << "others need the words beside it";
        // The words and the sounds say the same thing twice, so a reader that took both would
        // double the jump. The second export shows that it does not.
        ASSERT_TRUE(Import(file));
        EXPECT_EQ(played(), wanted);
        EXPECT_EQ(Export(), file) << "no jump comes back twice";
    }
}

TEST_F(MusicXml, WordsThatLeadBackMayBeginABarEarlierAlsoAtALowerPart)
{
    const Text bar = Note("C5", 2, "half");
    const auto words = [](const char* text) { return Direction(Tag("words", text)); };
    // The end is marked in the first player's part and the way back in the second player's, so the
    // play order has to take both into account.
    ASSERT_TRUE(
        Import(Score({{Start(1) + bar + words("Fine"), bar, bar}, {Start(1) + bar, bar, bar + words("M.D.C.")}})));
    // The words are moved from the third bar into the second half of the second one, as a wide
    // text may have to begin earlier than the barline that it means.
    CMeasureChunk& text = *Manager().GetSystem(2)->GetMeasure(1)->FindChunkByTag(tags::Text);
    text.MoveToMeasure(document->GetTransaction(), *Manager().GetSystem(1)->GetMeasure(1), MeasureWidth / 2);
    for (const char* when : {"moved", "read again"}) {
        PlayOrder order;
        Manager().GetPart().BuildPlayOrder(order);
        // Bars 1, 2 and 3 are played, then bar 1 again up to the end: four entries. If the moved
        // words counted for the bar in which they now begin, bar 3 would be left out.
        EXPECT_EQ(order.GetEntries().size(), 4u) << when;
        ASSERT_TRUE(Import(Export()));
    }
}

TEST_F(MusicXml, WhatStandsOverAllPlayersIsWrittenOnce)
{
    // Both players have the same ending and the same word, as files for several players do. Each
    // may come out only once, at the first one.
    const Measures part = {Tag("barline location='left'", Tag("ending number='1' type='start'")) + Start(1) +
                           Note("C5", 2, "half") + Direction(Tag("words", "Fine"))};
    ASSERT_TRUE(Import(Score({part, part})));
    const Text file = Export();
    EXPECT_NE(file.find(">Fine<"), Text::npos);
    // The first and the last place are the same one if there is a single copy.
    EXPECT_EQ(file.find(">Fine<"), file.rfind(">Fine<"));
    EXPECT_EQ(QString::fromStdString(file).count(QStringLiteral("<ending ")), 1);
}

TEST_F(MusicXml, WhatIsReadIsWrittenAndReadAgain)
{
    // Each piece is listed with lines that its reduction must have, so that signs which are lost
    // at the first import are noticed; comparing two exports alone would miss them. The
    // half-diminished chord is expected as one with a lowered fifth, the degree 5 with the
    // alteration -1.
    const std::pair<Text, std::vector<const char*>> cases[] = {
        {Song(),
         {"fifths=-2",
          "fifths=1",
          "beats=3",
          "beats=2",
          "per-minute=84",
          "mf=",
          "kind=minor-seventh",
          "degree-value=5\ndegree-alter=-1",
          "text=riv",
          "lyric 2:\nsyllabic=end\ntext=ning",
          "tuplet stop",
          "beam 1=continue",
          "slur stop",
          "tied stop",
          "wedge crescendo",
          "wedge stop",
          "repeat forward",
          "repeat backward",
          "ending start 2",
          "rest="}},
        {PianoPiece(), {"staves=2", "grace", "chord=", "staff=1\nbeam 1=end", "pedal start", "pedal stop", "staccato"}},
        {GuitarPiece(), {"sign=TAB", "frame-note:\nstring=2\nfret=1", "technical:\nfret=3\nstring=5"}},
        {DrumPiece(), {"sign=percussion", "display-step=A"}},
    };
    for (const auto& [piece, wanted] : cases) {
        ASSERT_TRUE(Import(piece));
        const Text first = Export();
        const Text said = Reduce(first);
        for (const char* text : wanted)
            EXPECT_NE(said.find(text), Text::npos) << text;
        ASSERT_TRUE(Import(first));
        // The whole reductions are compared here, not only the listed lines.
        EXPECT_EQ(Reduce(Export()), said);
    }
}

TEST_F(MusicXml, AHairpinStopsBeforeTheMarkThatItLeadsTo)
{
    // Three quarters, with a p at the first and an f at the third.
    const Text quarter = Note("C5", 1, "quarter");
    ASSERT_TRUE(Import(Score({{Start(1, Time("3", 4)) + Direction(Tag("dynamics", Tag("p"))) + quarter + quarter +
                               Direction(Tag("dynamics", Tag("f"))) + quarter}})));
    CMeasure& measure = *Manager().GetSystem(0)->GetMeasure(0);
    const auto events = measure.CollectVerticalEvents();
    // The hairpin is drawn from just before the first note to just behind the third one, over the
    // f. Such a small overlap must not put its end behind the mark in the file, since players
    // would read the f as the beginning of what follows.
    CLongChunkData::CreateWithUndo(document->GetTransaction(), tags::Hairpin, 1,
                                   {&measure, events[0]->GetPosition() - 1}, {&measure, events[2]->GetPosition() + 1});
    const Text file = Export();
    // The order in the file has to be the start, the stop and then the mark.
    EXPECT_LT(file.find("type=\"stop\""), file.find("<f/>"));
    EXPECT_GT(file.find("type=\"stop\""), file.find("type=\"crescendo\""));
}

TEST_F(MusicXml, AScoreComesBackWithAllItsSigns)
{
    // Reduces a file to the set of its element names, each cut at the first blank, equals sign or
    // colon. The empty line at the end gives an empty name, which is in both sets and so cancels
    // out.
    const auto collectNames = [&](const Text& file) {
        std::set<Text> names;
        const QString lines = QString::fromStdString(Reduce(file));
        for (const QString& line : lines.split(u'\n'))
            names.insert(line.left(line.indexOf(QRegularExpression(QStringLiteral("[ =:]")))).toStdString());
        return names;
    };
    ASSERT_NO_FATAL_FAILURE(LoadListing("elements.txt"));
    const Text first = Export();
    EXPECT_THAT(first, testing::ContainsRegex("<octave-shift type=\"(up|down)\" number=\"1\" size=\"8\""));
    ASSERT_TRUE(Import(first));
    // Starts with the names of the first export and takes away those of the second. Only the kinds
    // of signs are compared, not their number or their notes.
    std::set<Text> lost = collectNames(first);
    for (const Text& name : collectNames(Export()))
        lost.erase(name);
    // The one tie of that score joins two different pitches.
    EXPECT_THAT(lost, testing::UnorderedElementsAre("tie", "tied"));
}

TEST_F(MusicXml, ARestOfFourBarsIsFourMeasures)
{
    ASSERT_NO_FATAL_FAILURE(MakeTrio());
    const Text file = Export();
    EXPECT_THAT(file, testing::HasSubstr("<multiple-rest>4<"));
    ASSERT_TRUE(Import(file));
    // The rest takes the time of four bars: the first note ends at 240, and 4 times 240 ticks
    // later, at 1200, the next one begins. All three players agree on it.
    EXPECT_EQ(ListSounds(), "0+240:60 1200+240:62 / 0+240:60 1200+240:62 / 0+240:60 1200+240:62");
    EXPECT_EQ(Manager().GetSystem(1)->GetMultiRestCount(), 4);

    // A rest of several bars may also open the piece, where the first bar has its attributes as
    // well. It must be announced once.
    ASSERT_TRUE(Import(Score({{Start(1) + Note("r", 2, "half")}})));
    Manager().GetSystem(0)->SetMultiRestWithUndo(document->GetTransaction(), 4);
    EXPECT_EQ(QString::fromStdString(Export()).count(QStringLiteral("<multiple-rest>")), 1) << "in the first bar, too";
}

TEST_F(MusicXml, AFileWithoutAnyBeamsGetsThoseOfItsMetre)
{
    // Four eighths in a bar of 2/4, with a header that says what the writing program promises. The
    // identification has to stand before the part list, so it is inserted there.
    const auto piece = [](const Text& header, const Text& word = "", const Text& more = "") {
        const Text eighth = Note("C4", 1, "eighth", word);
        Text file = Score({{Start(2) + eighth + eighth + eighth + eighth + more}});
        return file.insert(file.find("<part-list"), Tag("identification", Tag("encoding", header)));
    };
    const Text beamed = Note("C4", 1, "eighth", Tag("beam", "begin")) + Note("C4", 1, "eighth", Tag("beam", "end"));
    const Text promise = Tag("supports element='beam' type='yes'");
    // The numbers are beams that begin. Without beams in the file the four eighths get two, one
    // for each quarter. A promise to write beams counts only for sung notes here, whose flags may
    // be meant, and for files of this program. A file that has one beam of its own keeps just that
    // one.
    const std::pair<Text, int> rows[] = {{piece(""), 2},
                                         {piece(Tag("supports element='beam' type='no'")), 2},
                                         {piece(promise), 2},
                                         {piece(promise, Lyric(1, "single", "la")), 0},
                                         {piece(Tag("software", ProductTitle) + promise), 0}, // taken away by the user
                                         {piece("", "", beamed), 1}};
    for (const auto& [file, beams] : rows) {
        ASSERT_TRUE(Import(file));
        EXPECT_EQ(QString::fromStdString(Export()).count(QStringLiteral(">begin<")), beams);
        // The result must hold when the exported file is read, which would otherwise get beams
        // that were left out on purpose.
        ASSERT_TRUE(Import(Export()));
        EXPECT_EQ(QString::fromStdString(Export()).count(QStringLiteral(">begin<")), beams) << "once more";
    }
}

TEST_F(MusicXml, FramesAroundWordsStay)
{
    // A rehearsal mark has a square even if the file does not say so, and can be told to have
    // none. Plain words have no frame unless one is named.
    const std::pair<const char*, const char*> rows[] = {{"rehearsal", "square"},
                                                        {"rehearsal enclosure='circle'", "circle"},
                                                        {"rehearsal enclosure='none'", "none"},
                                                        {"words enclosure='rectangle'", "rectangle"},
                                                        {"words enclosure='oval'", "oval"},
                                                        {"words", ""}};
    for (const auto& [words, frame] : rows) {
        ASSERT_TRUE(Import(Score({{Start(1) + Direction(Tag(words, "Solo")) + Note("C4", 2, "half")}})));
        const Text file = Export();
        // The attribute's name, the equals sign and the quote have 11 characters, so the value
        // begins there and lasts up to the next quote. If there is no such attribute, the text is
        // empty.
        const size_t start = file.find("enclosure=\"");
        EXPECT_EQ(start == Text::npos ? "" : file.substr(start + 11, file.find('"', start + 11) - start - 11), frame);
    }
}

TEST_F(MusicXml, BarsOfRestsAreOneWhereTheFilePrintsThemSoAndNothingHappensInThem)
{
    const Text rest = Note("r", 2, "half"), note = Note("C4", 2, "half");
    // Only the first player's file asks for a rest of three bars.
    const Text longRest = Tag("attributes", Tag("measure-style", Tag("multiple-rest", 3))) + rest;
    // There are five bars: a note, three bars of the rest, and a note. They become three if
    // nothing but rests is in the middle for both players. A note of the other player, words, a
    // tempo or a change of clef in the second of those bars keeps all five.
    const struct
    {
        Text second; // of its bars
        Text ofOther;
        int bars;
    } rows[] = {{rest, rest, 3},
                {rest, note, 5},
                {Direction(Tag("words", "Solo")) + rest, rest, 5},
                {Tag("sound tempo='80'") + rest, rest, 5},
                {Attributes(Clef("F", 4)) + rest, rest, 5}};
    for (const auto& row : rows) {
        ASSERT_TRUE(Import(Score(
            {{Start(1) + note, longRest, row.second, rest, note}, {Start(1) + note, rest, row.ofOther, rest, note}})));
        EXPECT_EQ(Manager().GetSystemCount(), row.bars) << row.second;
        EXPECT_EQ(Manager().GetSystem(1)->GetMultiRestCount(), row.bars == 3 ? 3 : 0);
        // The last note begins after four bars of 240 ticks, at 960, whether the rests are joined
        // or not.
        EXPECT_THAT(ListSounds(), testing::EndsWith("960+240:60")) << "the last note keeps its time";
    }
}

TEST_F(MusicXml, RepeatedMeasuresKeepTheirSignAndTheirSound)
{
    // The sign may start with the number of measures that it repeats, and is ended by a stop.
    const auto sign = [](const char* type, const char* count = "") {
        return Tag("attributes", Tag("measure-style", Tag(Text("measure-repeat type='") + type + "'", count)));
    };
    const Text rest = Note("r", 2, "half"), other = Note("F4", 2, "half");
    // Two tied quarters are heard as one note of 240 ticks. A measure that is repeated with its
    // tie must not be tied to its neighbour.
    const Text music = Note("C4", 1, "quarter", Tie("start")) + Note("C4", 1, "quarter", Tie("stop"));
    const struct
    {
        const char* name;
        Measures bars;
        // A percent sign for each measure that shows the repeat, a dot for the others. A sign is
        // taken only where it is true: not if the measure has other notes, if nothing comes before
        // it, or if it stands for two measures.
        const char* signs;
        // What is heard does not depend on the sign. In the row with a sign for two measures, the
        // third and fourth bars repeat the first and second: keys 60 and 65 at 480 and 720. The
        // shorter measure repeats only as much as it has room for, 120 of 240 ticks.
        const char* heard;
    } rows[] = {
        {"rests",
         {music, sign("start", "1") + rest, rest, sign("stop") + other},
         ".%%.",
         "0+240:60 240+240:60 480+240:60 720+240:65"},
        {"notes",
         {music, sign("start") + music, music + sign("stop"), other},
         ".%%.",
         "0+240:60 240+240:60 480+240:60 720+240:65"},
        {"other notes",
         {music, sign("start", "1") + other, rest, rest},
         "..%%",
         "0+240:60 240+240:65 480+240:65 720+240:65"},
        {"nothing before it", {sign("start", "1") + rest, sign("stop") + other, rest, rest}, "....", "240+240:65"},
        {"a sign for two measures",
         {music, other, sign("start", "2") + rest, rest},
         "....",
         "0+240:60 240+240:65 480+240:60 720+240:65"},
        {"a shorter measure",
         {music, Attributes(Time("1", 4)) + sign("start", "1") + Note("r", 1, "quarter"), sign("stop"), ""},
         ".%..",
         "0+240:60 240+120:60"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        Measures bars = row.bars;
        // The rows leave out the attributes of the first bar, which are the same for all of them.
        bars.front() = Start(1) + bars.front();
        ASSERT_TRUE(Import(Score({bars})));
        // The import at the end of a round prepares the next one, so the second round sees the
        // signs after an export.
        for (const bool isAgain : {false, true}) {
            Text signs;
            for (const CMeasure* measure : Manager().GetStaff(0)->GetMeasures())
                signs += measure->RepeatsLast() ? '%' : '.';
            ASSERT_EQ(signs, row.signs) << isAgain;
            ASSERT_TRUE(Import(Export()));
        }
        // Turns the repeats of the exported file into slashes, which only say how a bar looks. The
        // notes must therefore be in the file themselves; if the sign alone stood for them, these
        // bars would be silent.
        QString file = QString::fromStdString(Export());
        ASSERT_TRUE(Import(file.replace(QLatin1String("measure-repeat"), QLatin1String("slash")).toStdString()));
        EXPECT_EQ(ListSounds(), row.heard) << "in programs that only show the sign";
    }
}

TEST_F(MusicXml, RemarksBelowTheMusicStayWhereTheMarginsHaveRoomForThem)
{
    // The heights count from the bottom edge of the page, so 1800 is a title and 50 is the lowest
    // line.
    const auto credit = [](int page, int height, const Text& words) {
        return Tag("credit page='" + std::to_string(page) + "'",
                   Tag("credit-words default-x='600' default-y='" + std::to_string(height) + "'", words));
    };
    const Text half = Note("C4", 2, "half");
    // The second bar begins a new page, which gives the remarks two feet to stand in.
    Text file = Score({{Start(1) + half, Tag("print new-page='yes'") + half}});
    // Page 1 has more remarks than its foot has room for. The one of three lines is expected on
    // page 2, joined to one line with slashes, and the page number 1 is expected at neither foot.
    // On page 2 one of its own two remarks is left over. The rights are in the header as well and
    // still appear once.
    const Text header = Tag("identification", Tag("rights", "Lark Editions")) + credit(1, 1800, "Air") +
                        credit(1, 300, "Clarinet sounds as notated.") + credit(1, 200, "zart\nfest\nleise") +
                        credit(1, 90, "Lark Editions") + credit(1, 50, "1") + credit(2, 1800, "Air") +
                        credit(2, 90, "There is room for one more.") + credit(2, 50, "But not for two.");
    ASSERT_TRUE(Import(file.insert(file.find("<part-list"), header)));
    CPart& part = *document->GetScore().GetParts().front();
    // The feet can be asked for only once the bars are on pages.
    part.Paginate(false);
    const auto listFoot = [&](size_t page) {
        std::vector<std::u32string> foot;
        for (const PlacedText& placed : FindFoot(*part.GetPages().at(page)))
            foot.push_back(placed.text->GetTextData().lines.front());
        return foot;
    };
    EXPECT_THAT(listFoot(0), testing::UnorderedElementsAre(U"Clarinet sounds as notated.", U"Lark Editions"));
    EXPECT_THAT(listFoot(1), testing::UnorderedElementsAre(U"zart / fest / leise", U"There is room for one more."));
}

TEST_F(MusicXml, TheFirstPageSaysWhatItShows)
{
    // Two players, so that their names have a purpose. A single player's name is tested further
    // down.
    const Text music = Score({{Start(1) + Note("C4", 2, "half")}, {Start(1) + Note("D4", 2, "half")}});
    const auto withHeader = [&](const Text& header) {
        Text file = music;
        return file.insert(file.find("<part-list"), header);
    };
    const Text work = Tag("work", Tag("work-title", "Suite"));
    const Text broken = Tag("movement-title", "Air\nand Dance");
    const Text composer =
        Tag("identification", Tag("creator type='lyricist'", "Anon") + Tag("creator type='composer'", "Bach"));
    // The movement's title goes before that of the work, which is used when there is no other. A
    // line break in a title becomes a blank, and a blank is put before years in parentheses that
    // follow a name directly.
    const struct
    {
        Text header;
        const char* title;
        const char* composer;
    } rows[] = {{work + Tag("movement-title", "Air") + composer, "Air", "Bach"},
                {work, "Suite", ""},
                {Tag("work", Tag("work-title", "Air, Op. 5")) + Tag("movement-title", "Air") + composer, "Air", "Bach"},
                {broken, "Air and Dance", ""},
                {Tag("identification", Tag("creator type='composer'", "Bach(1685-1750)")), "", "Bach (1685-1750)"},
                {"", "", ""}};
    for (const auto& row : rows) {
        ASSERT_TRUE(Import(withHeader(row.header)));
        const CScore& score = document->GetScore();
        const CPart& part = *score.GetParts().front();
        EXPECT_EQ(score.title, row.title);
        EXPECT_EQ(score.composer, row.composer);
        // Whether a title or a composer is shown follows from there being one. An empty text in
        // the row means that the score must not reserve room for it.
        EXPECT_EQ(part.showTitle, *row.title != '\0');
        EXPECT_EQ(part.showComposer, *row.composer != '\0');
        EXPECT_EQ(document->GetPageInt(setting::PartNames), setting::NamesOnly) << "there are two players";
        EXPECT_EQ(Manager().GetStaff(0)->GetShortName(), " ") << "not that of a piano";
        ASSERT_TRUE(Import(Export()));
        EXPECT_EQ(document->GetPageInt(setting::PartNames), setting::NamesOnly) << "nor does the export make one up";
        EXPECT_EQ(document->GetScore().title, row.title) << "the line below it is another text";
    }
    // Choices that the user makes must survive an export, too. The short names are set first, as
    // abbreviations can be written only where there are some.
    for (const auto shown : {setting::NamesAndAbbreviations, setting::NoPartNames}) {
        for (const auto& staff : Manager().GetStaves())
            staff->SetShortName("Pl.");
        document->SetPageInt(setting::PartNames, shown);
        ASSERT_TRUE(Import(Export()));
        EXPECT_EQ(document->GetPageInt(setting::PartNames), shown);
    }
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 2, "half")}})));
    EXPECT_EQ(document->GetPageInt(setting::PartNames), setting::NoPartNames);
    const Text named = Tag("part-name", "Player");
    // The last name in the text is that of the second player, because the list stands in the order
    // of the parts. Replacing it with an empty one leaves the first player's as it was.
    Text halfNamed = music;
    ASSERT_TRUE(Import(halfNamed.replace(halfNamed.rfind(named), named.size(), Tag("part-name"))));
    EXPECT_EQ(Manager().GetStaff(0)->GetName(), "Player");
    EXPECT_EQ(Manager().GetStaff(1)->GetName(), " ") << "not that of some instrument";
    // A staff without a name has a blank as its name, so that nothing is printed. Lists fall back
    // to the instrument.
    EXPECT_EQ(GetNameForLists(*Manager().GetStaff(1)), "Grand Piano") << "but the mixer has to call it something";
}

TEST_F(MusicXml, TheTitleThatAFilePrintsIsRight)
{
    // A credit in the middle at the given height. An empty type leaves out the element for it, as
    // most files do, and then the size and the place have to tell what the text is.
    const auto credit = [](const char* type, int size, int height, const Text& text) {
        return Tag("credit", (*type == '\0' ? "" : Tag("credit-type", type)) +
                                 Tag("credit-words justify='center' font-size='" + std::to_string(size) +
                                         "' default-y='" + std::to_string(height) + "'",
                                     text));
    };
    const struct
    {
        const char* name;
        Text header;
        // The title, then the other texts at the head, then those at the foot, each followed by a
        // bar. A lone "|" means a page without any title or text.
        const char* lines; // on the first page
        // What the export must write as rights. A footnote above them is one text with them, and
        // the line break between them is written as a character reference.
        const char* rights;
    } rows[] = {
        {"a song of a cycle",
         Tag("work", Tag("work-title", "Three Songs, Op. 8")) + Tag("movement-title", "Rain") +
             credit("title", 14, 1900, "Three Songs, Op. 8") + credit("subtitle", 20, 1850, "2. Rain"),
         "2. Rain|Three Songs, Op. 8|", ""},
        {"old data", Tag("movement-title", "Gloria") + credit("", 24, 1900, "Credo"), "Credo|", ""},
        {"a subtitle in the title's credit",
         Tag("credit", Tag("credit-words justify='center' font-size='24' default-y='1900'", "Credo\n") +
                           Tag("credit-words font-size='12'", "for four voices")),
         "Credo|for four voices|", ""},
        {"a name that is centred at the left edge",
         Tag("identification", Tag("creator", "Anna Weber")) + credit("", 24, 1900, "Waltz") +
             credit("", 12, 1850, "Anna Weber"),
         "Waltz|Anna Weber|", ""},
        {"an engraver, who is no poet",
         Tag("movement-title", "Rain") + Tag("identification", Tag("creator type='engraver'", "Max Engel") +
                                                                   Tag("creator type='poet'", "Eva Weber")),
         "Rain|Eva Weber|Max Engel|", ""},
        {"a form that nobody has filled in", Tag("identification", Tag("rights", "Copyright ©")), "|", ""},
        {"a credit that is no title", credit("", 12, 1900, "© 2004 Anna Weber"), "|© 2004 Anna Weber|",
         "© 2004 Anna Weber"},
        {"rights without a sign", Tag("identification", Tag("rights", "Free for all")), "|Free for all|",
         "Free for all"},
        {"a footnote over them", Tag("identification", Tag("rights", "*) G in 1785\n© Anna Weber")),
         "|© Anna Weber|*) G in 1785|", "*) G in 1785&#xa;© Anna Weber"},
    };
    for (const auto& row : rows) {
        Text file = Score({{Start(1) + Note("C4", 2, "half")}});
        file.insert(file.find("<part-list"), row.header);
        // The second pass reads what the first one wrote; both have to give the same page and the
        // same rights.
        for (const char* when : {"read", "read again"}) {
            SCOPED_TRACE(Text(row.name) + ", " + when);
            ASSERT_TRUE(Import(file));
            const ScorePage& page = *document->GetScore().GetParts().front()->FirstPage();
            Text lines = Text(static_cast<const char*>(document->GetScore().title)) + "|";
            for (const auto& texts : {FindHead(page), FindFoot(page)}) {
                for (const PlacedText& placed : texts)
                    lines += Text(static_cast<const char*>(placed.text->GetTextData().OnOneLine())) + "|";
            }
            EXPECT_EQ(lines, row.lines);
            file = Export();
            // The start of the element has 8 characters, which are skipped to reach its text.
            // Without the element the row expects an empty text.
            const size_t start = file.find("<rights>");
            EXPECT_EQ(start == Text::npos ? "" : file.substr(start + 8, file.find('<', start + 8) - start - 8),
                      row.rights);
        }
    }
}

TEST_F(MusicXml, AFileKeepsItsOwnTitlesUntilTheUserChangesThem)
{
    // All text in front of the encoding with the markup taken out and the blanks made single, so
    // that a header can be compared as one line whatever its layout.
    const auto headerOf = [](const Text& file) {
        QString header = QString::fromStdString(file.substr(0, file.find("<encoding>")));
        header.replace(QRegularExpression(QStringLiteral("<[^>]*>|\\s+")), QStringLiteral(" "));
        return header.simplified().toStdString();
    };
    // The bytes of a saved score, in which a test can look for remains of old data that no window
    // would show.
    const auto savedFile = [&] {
        CEnfOutStream file;
        document->GetScore().Write(file);
        return Text(file.GetBytes().begin(), file.GetBytes().end());
    };
    // The file has its header in pieces, the number and title of the work and those of the
    // movement, and prints a title that joins some of them differently. Both forms have to be
    // kept, one for the file and one for the page.
    Text file = Score({{Start(1) + Note("C4", 2, "half")}});
    file.insert(file.find("<part-list"), Tag("work", Tag("work-number", "Op. 36") + Tag("work-title", "Symphony")) +
                                             Tag("movement-number", 1) + Tag("movement-title", "Adagio") +
                                             Tag("identification", Tag("creator type='composer'", "Bach(1685-1750)")) +
                                             Tag("credit", Tag("credit-words justify='center'", "Symphony, Op. 36")));
    ASSERT_TRUE(Import(file));
    const Text own = "Op. 36 Symphony 1 Adagio Bach(1685-1750)";
    EXPECT_EQ(headerOf(Export()), own);
    // After this the score is another object, so the reference to it is taken further down, behind
    // the reopening.
    ASSERT_NO_FATAL_FAILURE(Reopen());
    EXPECT_EQ(document->GetScore().title, "Symphony, Op. 36");
    document->GetScore().RelayoutParts();
    EXPECT_EQ(headerOf(Export()), own) << "through a score file, too";

    CScore& score = document->GetScore();
    // One step for the user: the level closes when the lambda ends, so a single undo takes back
    // both texts together.
    const auto change = [&](const char* title, const char* composer) {
        const EditLevel step(document->GetTransaction(), undo::ChangeHeader);
        document->GetTransaction().Run<COpScoreTitleComposer>(score, std::pair(CString(title), CString(composer)));
    };
    // Only the title differs. The composer is given as the page shows the name, with a blank
    // before the years, which is no change, so the file's own spelling without the blank stays.
    // The numbers belonged to the old title and go.
    change("Second Symphony", "Bach (1685-1750)");
    EXPECT_EQ(headerOf(Export()), "Adagio Second Symphony Bach(1685-1750)");
    // The old number must not stay in the saved file either.
    EXPECT_EQ(savedFile().find("Op. 36"), Text::npos);
    // Undoing brings back the file's own pieces, not only the title on the page.
    document->GetHistory().Undo();
    EXPECT_EQ(headerOf(Export()), own);
    // The other way round: the title is the one that is shown already and keeps its pieces, while
    // the composer is new, so the former one's years must leave the saved file.
    change("Symphony, Op. 36", "Haydn");
    EXPECT_EQ(headerOf(Export()), "Op. 36 Symphony 1 Adagio Haydn");
    EXPECT_EQ(savedFile().find("1685"), Text::npos);

    // The first text at the head is the movement's title below that of the work. Once the user
    // types over it, the export follows the page for both titles.
    CTextChunk& subtitle = *FindHead(*score.GetParts().front()->FirstPage()).front().text;
    subtitle.SetTextDataWithUndo(document->GetTransaction(), TextData("Allegro", 0));
    EXPECT_EQ(headerOf(Export()), "Allegro Symphony, Op. 36 Haydn");
}

TEST_F(MusicXml, EachPersonKeepsTheirRole)
{
    const auto creator = [](const char* role, const char* name) {
        return Tag(Text("creator type='") + role + "'", name);
    };
    // Gives "role: name" for each creator of a file, in its order. The comparison below ignores
    // that order.
    const auto listCreators = [](const Text& file) {
        static const QRegularExpression Creator(QStringLiteral("<creator type=\"([^\"]*)\">([^<]*)<"));
        std::vector<std::string> creators;
        for (auto found = Creator.globalMatch(QString::fromStdString(file)); found.hasNext();) {
            const QRegularExpressionMatch match = found.next();
            creators.push_back((match.captured(1) + QStringLiteral(": ") + match.captured(2)).toStdString());
        }
        return creators;
    };
    // One person may have two roles and is then written twice. Names keep the form that the file
    // had, also with years that follow without a blank, and a lyricist's text may have a colon of
    // its own.
    const std::pair<Text, std::vector<std::string>> rows[] = {
        {creator("composer", "Anna Weber") + creator("lyricist", "Words: trad."),
         {"composer: Anna Weber", "lyricist: Words: trad."}},
        {creator("arranger", "John Miller"), {"arranger: John Miller"}},
        {creator("lyricist", "Anna Weber") + creator("composer", "Anna Weber") + creator("translator", "John Miller"),
         {"composer: Anna Weber", "lyricist: Anna Weber", "translator: John Miller"}},
        {creator("composer", "Anna Weber(1801-1870)") + creator("lyricist", "Anna Weber(1801-1870)"),
         {"composer: Anna Weber(1801-1870)", "lyricist: Anna Weber(1801-1870)"}},
    };
    for (const auto& [creators, wanted] : rows) {
        Text file = Score({{Start(1) + Note("C4", 2, "half")}});
        file.insert(file.find("<part-list"), Tag("identification", creators));
        ASSERT_TRUE(Import(file));
        EXPECT_THAT(listCreators(Export()), testing::UnorderedElementsAreArray(wanted));
        // The roles are not printed on the page, so a saved score has to remember them. The new
        // layout afterwards must not lose them.
        ASSERT_NO_FATAL_FAILURE(Reopen());
        document->GetScore().RelayoutParts();
        EXPECT_THAT(listCreators(Export()), testing::UnorderedElementsAreArray(wanted)) << "through a score file, too";
    }
}

TEST_F(MusicXml, PeopleOfOneCreditStayApart)
{
    // One credit on the right may hold several people, a line for each. The first text is what the
    // printed credit has, then who is taken for the composer, then what is left as texts at the
    // head.
    struct Case
    {
        const char* lines;
        const char* composer;
        std::vector<Text> others;
    };
    // A line that names what somebody did stays apart, while years or an opus number under a name
    // belong to it. Which line is the composer's is told by the name in the header, so it may also
    // be the second one.
    for (const auto& [lines, composer, others] :
         {Case{"Carl Maier\narr. by anna", "Carl Maier", {"arr. by anna"}},
          Case{"Transcribed by Anna\n Maier", "Maier", {"Transcribed by Anna"}},
          Case{"Carl Maier\n(1810-1849)", "Carl Maier (1810-1849)", {}},
          Case{"Carl Maier\nOp. 5, No. 4", "Carl Maier Op. 5, No. 4", {}},
          Case{"Music by\nCarl Maier\nWords by Anna Weber", "Music by Carl Maier", {"Words by Anna Weber"}}}) {
        SCOPED_TRACE(lines);
        // The header has only the family name, which the fuller name in the credit is expected to
        // replace on the page.
        Text file = Score({{Start(1) + Note("C4", 2, "half")}});
        file.insert(file.find("<part-list"),
                    Tag("identification", Tag("creator type='composer'", "Maier")) +
                        Tag("credit", Tag("credit-words default-y='1500' justify='right'", lines)));
        for (const char* when : {"read", "read again"}) {
            SCOPED_TRACE(when);
            ASSERT_TRUE(Import(file));
            EXPECT_EQ(document->GetScore().composer, composer);
            std::vector<Text> found;
            for (const PlacedText& placed : FindHead(*document->GetScore().GetParts().front()->FirstPage()))
                found.emplace_back(static_cast<const char*>(placed.text->GetTextData().OnOneLine()));
            EXPECT_EQ(found, others);
            file = Export();
        }
    }
}

TEST_F(MusicXml, NamesAreThoseThatTheFilePrints)
{
    // A line at the height of names, on the left, right or in the middle.
    const auto credit = [](const char* side, const Text& text) {
        return Tag("credit", Tag(Text("credit-words default-y='1500' justify='") + side + "'", text));
    };
    Text file = Score({{Start(1) + Note("C4", 2, "half")}});
    // The header calls the composer unknown, and the page says more. An instrument's name on the
    // left is no person and must not be kept as one.
    file.insert(file.find("<part-list"),
                Tag("identification", Tag("creator type='composer'", "Unknown") + Tag("creator", "Unknown")) +
                    credit("center", "Air") + credit("right", "Unknown author (16th century)") +
                    credit("left", "Arr. Anna Weber") + credit("left", "Piano"));
    for (const char* when : {"read", "read again"}) {
        SCOPED_TRACE(when);
        ASSERT_TRUE(Import(file));
        // The page shows the printed form, while the export below still has the word of the
        // header. Both are expected after the second reading, too.
        EXPECT_EQ(document->GetScore().composer, "Unknown author (16th century)");
        const std::vector<PlacedText> head = FindHead(*document->GetScore().GetParts().front()->FirstPage());
        ASSERT_EQ(head.size(), 1U);
        EXPECT_EQ(head.front().text->GetTextData().OnOneLine(), "Arr. Anna Weber");
        file = Export();
        // The arranger is known only from the words on the page, and is given the role that they
        // tell.
        EXPECT_THAT(file, testing::HasSubstr("<creator type=\"composer\">Unknown<"));
        EXPECT_THAT(file, testing::HasSubstr("<creator type=\"arranger\">Arr. Anna Weber<"));
    }
}

TEST_F(MusicXml, TheLinesBelowATitleStayThere)
{
    // The place is the middle of the text, so 600 on a page of 1200 is centred, and 1100 is near
    // the right edge.
    const auto credit = [](int height, const Text& text, int x = 600) {
        return Tag("credit", Tag("credit-words justify='center' default-x='" + std::to_string(x) + "' default-y='" +
                                     std::to_string(height) + "'",
                                 text));
    };
    Text file = Score({{Start(1) + Note("C4", 2, "half")}});
    // The two lines under the title belong to it. The unknown name at the right, the bare number
    // and the line at the bottom, at 90, are not expected among the lines at the head.
    file.insert(file.find("<part-list"),
                Tag("movement-title", "Air") + Tag("defaults", Tag("page-layout", Tag("page-width", 1200))) +
                    credit(1500, "Air") + credit(1400, "For Anna") + credit(1350, "Second version") +
                    credit(1340, "unknown", 1100) + credit(1300, "12") + credit(90, "At home"));
    for (const char* when : {"read", "read again"}) {
        ASSERT_TRUE(Import(file));
        EXPECT_EQ(document->GetScore().title, "Air") << when;
        // A map sorts by its keys, so the lines come out from the top of the page downwards
        // whatever their order in the part.
        std::map<int, Text> lines; // by their height
        for (const PlacedText& placed : FindHead(*document->GetScore().GetParts().front()->FirstPage()))
            lines[placed.box.top] = U32ToUtf8String(placed.text->GetTextData().lines.front());
        EXPECT_THAT(lines, testing::ElementsAre(testing::Pair(testing::_, "For Anna"),
                                                testing::Pair(testing::_, "Second version")))
            << when;
        file = Export();
        EXPECT_EQ(file.find("<creator"), Text::npos) << "No line is a person.";
    }
}

TEST_F(MusicXml, TitlesThatWereReadFromAPageAreTitlesElsewhere)
{
    // Twelve short bars give lines that have room for texts at their left, middle and right.
    Measures measures(12, Note("C4", 1, "quarter") + Note("D4", 1, "quarter"));
    measures.front() = Start(1) + measures.front();
    ASSERT_TRUE(Import(Score({measures})));
    const std::vector<SystemLine*> lines = document->GetScore().GetParts().front()->CollectLines();
    // Puts words where a recognised page would have them: so many steps above the first line's
    // staff, or below the last line's if the steps are negative, and so many percent along the
    // line.
    const auto put = [&](const char* words, int steps, int percentOfLine) {
        const SystemLine& line = steps < 0 ? *lines.back() : *lines.front();
        // First the distance from the start of the line, then, as the loop takes away the widths
        // of the bars before it, the distance within the bar where the words fall. A text belongs
        // to a measure, so both are needed.
        int32_t x = line.GetBarAreaWidth() * percentOfLine / 100;
        size_t column = 0;
        for (; x > line.GetColumns()[column].bar->GetWidth(); ++column)
            x -= line.GetColumns()[column].bar->GetWidth();
        CMeasure& measure = *line.GetColumns()[column].bar->GetMeasure(0);
        CTextChunk& text = *CTextChunk::Insert(document->GetTransaction(), measure, measure.PositionOfX(x));
        text.SetTextDataWithUndo(document->GetTransaction(), TextData(words, 0));
        text.SetPitchWithUndo(document->GetTransaction(), HeightAt(steps));
    };
    // High and in the middle are the title and its subtitle, at the right the composer and the
    // opus, at the left the author and the instrument. Tempo words at 25 steps and a word at 14
    // steps belong to the music. The last two are under the staff at the end, a footnote at the
    // left and the rights in the middle.
    put("Air", 34, 48);
    put("for Violin", 30, 47);
    put("Op. 5", 24, 92);
    put("Anna Weber", 27, 90);
    put("Words by John Miller", 27, 0);
    put("Violin I", 30, 0);
    put("Medium swing", 25, 1);
    put("dolce", 14, 40);
    put("*) So in the print of 1785.", -13, 1);
    put("© 2019 Lark Editions", -13, 45);

    const Text file = Export();
    EXPECT_THAT(file, testing::HasSubstr("<movement-title>Air<"));
    EXPECT_THAT(file, testing::HasSubstr("<creator type=\"composer\">Anna Weber<"));
    EXPECT_THAT(file, testing::HasSubstr("<creator type=\"lyricist\">Words by John Miller<"));
    EXPECT_THAT(file, testing::HasSubstr("<rights>*) So in the print of 1785.&#xa;© 2019 Lark Editions<"));
    // Programs that put all credits of one side at the same place find its lines in one of them.
    QStringList credits = QString::fromStdString(file).split(QStringLiteral("</credit>"));
    credits.removeLast();
    // The text of a credit's words is what follows the last closing bracket of each piece. The
    // result has a bar behind each credit and so shows which lines share one: those on the left,
    // in the middle and on the right each do.
    std::string words;
    for (const QString& credit : credits) {
        for (const QString& piece : credit.split(QStringLiteral("</credit-words>")))
            words += piece.section(QLatin1Char('>'), -1).trimmed().toStdString();
        words += '|';
    }
    EXPECT_EQ(words, "Violin I&#xa;Words by John Miller|Air&#xa;for Violin|Anna Weber&#xa;Op. 5|*) So in the print of "
                     "1785.|© 2019 Lark Editions|");
    // The tempo words and the playing instruction are still written as directions at their bars.
    // The titles must not be among them.
    EXPECT_EQ(ListSigns(file), "1.1:(tempo 100) 1.1:Medium swing 3.1:dolce");
    // Places of credits mean nothing without the width of the page, so a page from a recognition
    // has to write its width before them.
    document->GetScore().GetParts().front()->pageSetup.mode = DocumentPageSetup::FromRecognition;
    const Text scanned = Export();
    EXPECT_LT(scanned.find("<page-width>"), scanned.find("<credit ")) << "which has its place by that width";
}

TEST_F(MusicXml, TitlesGoWithTheFontThatTheUserHasChosen)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 4, "whole")}})));
    CScore& score = document->GetScore();
    score.GetParts().front()->showTitle = true;
    score.title = "Kyrie";
    // Without a font that the user chose there is no need to place the title, and the header's
    // title is enough for other programs. Once a font is named, only a credit can carry it.
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("<credit ")));
    score.textStyles.styles[CETextStyleMgr::TitleStyle].font.SetFaceName("Liberation Sans");
    EXPECT_THAT(Export(), testing::ContainsRegex("<credit-words[^>]*font-family=\"Liberation Sans\"[^>]*>Kyrie<"));
}

TEST_F(MusicXml, ATabWithinWordsIsABlank)
{
    // Tabs stand in a syllable and in words. Within a text a tab becomes one blank, and at its
    // beginning it is dropped.
    const Text lyric = Tag("lyric", Tag("text", "O\tsacra"));
    const Text words = Tag("direction", Tag("direction-type", Tag("words", "\tquite\tsoft")));
    ASSERT_TRUE(Import(Score({{Start(1) + words + Note("C4", 4, "whole", lyric)}})));
    const CMeasure& measure = *Manager().GetStaff(0)->GetMeasure(0);
    EXPECT_EQ(measure.CollectVerticalEvents().front()->GetLyric(0).text, "O sacra");
    ASSERT_NE(measure.FindChunkByTag(tags::Text), nullptr);
    EXPECT_STREQ(static_cast<CTextChunk*>(measure.FindChunkByTag(tags::Text))->GetTextData().OnOneLine(), "quite soft");
}

/// Words above the music, in tenths from their note and from the top line.
static Text PlacedWords(const char* text, int points, int x, int y)
{
    return Tag("direction placement='above'",
               Tag("direction-type", Tag("words font-size='" + std::to_string(points) + "' relative-x='" +
                                             std::to_string(x) + "' default-y='" + std::to_string(y) + "'",
                                         text)));
}

TEST_F(MusicXml, TheTitleOfALaterPieceStandsInTheMiddleAboveItsMusic)
{
    const Text end = Tag("barline", Tag("bar-style", "light-heavy"));
    // The page is 1200 wide. The texts are placed from the first note of the bar: one to its left,
    // one far to the right of it and one between, with sizes that make the middle one the title.
    // The low, small one is an instruction.
    const Text headings = PlacedWords("Words: Otto", 10, -100, 90) + PlacedWords("Allegro", 24, 400, 150) +
                          PlacedWords("Bert", 14, 850, 90) + PlacedWords("dolce", 10, 0, 20);
    Text file = Score({{Start(1) + Note("C4", 2, "half") + end,
                        Tag("attributes", Time("3", 4)) + headings + Note("C6", 3, "half") + end}});
    file.insert(file.find("<part-list"), Tag("defaults", Tag("page-layout", Tag("page-width", 1200))));
    for (const char* when : {"read", "read again"}) {
        ASSERT_TRUE(Import(file));
        CSystem& bar = *Manager().GetSystem(1);
        const int32_t width = bar.GetPart().FirstPage()->GetContentWidth();
        // Multiplying the place by 3 and dividing by the width gives 0, 1 or 2 for the left,
        // middle and right third of the page.
        std::map<CString, std::pair<int, int32_t>> places; // thirds of the page, and heights
        for (const auto& chunk : bar.GetMeasure(0)->GetChunks()) {
            if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                places[text->GetTextData().OnOneLine()] = {text->GetLinearX() * 3 / width, text->GetPitch()};
        }
        EXPECT_EQ(places["Words: Otto"].first, 0) << when;
        EXPECT_EQ(places["Allegro"].first, 1) << when;
        EXPECT_EQ(places["Bert"].first, 2) << when;
        // The title is higher than the name beside it, and that is higher than the instruction. A
        // larger pitch is further up.
        EXPECT_GT(places["Allegro"].second, places["Bert"].second) << when;
        EXPECT_GT(places["Bert"].second, places["dolce"].second) << when;
        // The new metre belongs to the next piece, so the end of the line before it must not
        // announce it.
        EXPECT_FALSE(bar.GetTimeSignature()->ShowsAtSystemEnd()) << "a piece of its own";
        file = Export();
    }
}

TEST_F(MusicXml, TheHeadsOfSmallPagesStayWhereTheyAre)
{
    // A staff of 7 millimetres has 40 tenths, so 105 millimetres are 105 * 40 / 7 = 600 tenths,
    // and 148 are 845, rounded down by the whole division.
    constexpr int Width = 105 * 40 / 7, Height = 148 * 40 / 7; // a postcard, in tenths
    const Text end = Tag("barline", Tag("bar-style", "light-heavy"));
    const Text headings = PlacedWords("Words by Anna Weber", 8, -100, 70) +
                          PlacedWords("Whiskey in the Jar", 15, 50, 110) + PlacedWords("Peter Bloom", 10, 245, 70) +
                          PlacedWords("(a drinking song)", 8, 100, 75);
    Text bar;
    for (int note = 0; note < 8; ++note)
        bar += Note("C5", 1, "eighth");
    // The first piece ends with the sixth bar, index 5, and the headings of the second one stand
    // at the seventh.
    Measures measures(12, bar);
    measures[0] = Start(2, Time("4", 4)) + bar;
    measures[5] += end;
    measures[6] = headings + bar;
    Text file = Score({measures});
    file.insert(file.find("<part-list"),
                Tag("movement-title", "The Wild Rover") +
                    Tag("identification", Tag("creator type='lyricist'", "Words by John Miller") +
                                              Tag("creator type='composer'", "An Irishman")) +
                    Tag("defaults", Tag("scaling", Tag("millimeters", 7) + Tag("tenths", 40)) +
                                        Tag("page-layout", Tag("page-height", Height) + Tag("page-width", Width))));
    // The first reading fills this with the boxes of the texts, and the second one is compared
    // with them. The second page layout may differ a little, but not by as much as three
    // millimetres.
    std::map<std::string, CRect> boxes;
    int32_t staffSpace = 0;
    for (const char* when : {"read", "read again"}) {
        ASSERT_TRUE(Import(file));
        CPart& part = Manager().GetPart();
        const auto& styles = part.GetScore()->textStyles;
        EXPECT_GT(styles.GetStyle(CETextStyleMgr::TitleStyle).font.height,
                  CETextStyleMgr().GetStyle(CETextStyleMgr::TitleStyle).font.height);
        for (const SystemLine* line : part.CollectLines()) {
            for (const auto& [text, box] : FindPlacedTexts(FindStaffOfHead(*line), IsAnyText)) {
                // Emplace leaves an entry that exists, so known is the box of the first reading. A
                // text that is new is compared with itself, which holds, and a text that the
                // second reading alone had would change the count of boxes below.
                const auto [known, isNew] = boxes.emplace(text->GetTextData().OnOneLine().ToStdString(), box);
                constexpr int32_t Near = 3 * UnitsPerMillimetre;
                EXPECT_LT(std::abs(known->second.left - box.left), Near) << known->first << ' ' << when;
                EXPECT_LT(std::abs(known->second.top - box.top), Near) << known->first << ' ' << when;
            }
        }
        // Keeps the space of the reading before and stores the new one. It is 0 the first time,
        // when there is nothing to compare; then the difference has to stay below a fiftieth, two
        // percent.
        const int32_t formerSpace = std::exchange(staffSpace, FindUsualStaffSpace(part));
        EXPECT_TRUE(formerSpace == 0 || std::abs(staffSpace - formerSpace) < formerSpace / 50) << staffSpace;
        // The four headings of the second piece and the author of the first one. The title and
        // composer of the first piece are fields of the score, not texts.
        EXPECT_EQ(boxes.size(), 5U) << when;
        // The lines of the heading stand under one another without touching, and the author ends
        // before the composer begins, which is hard on such narrow paper.
        EXPECT_LE(boxes["Whiskey in the Jar"].bottom, boxes["(a drinking song)"].top) << when;
        EXPECT_LE(boxes["(a drinking song)"].bottom, boxes["Peter Bloom"].top) << when;
        EXPECT_LT(boxes["Words by Anna Weber"].right, boxes["Peter Bloom"].left) << when;
        file = Export();
    }
}

TEST_F(MusicXml, ThePartOfAPlayerSaysWhoseItIsWhereItsScoreDoes)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 2, "half")}})));
    // The setting has to come back from the file itself, although a single player gets no name by
    // default. Both forms of the file must also be valid.
    for (const int32_t shown : {setting::NoPartNames, setting::NamesOnly}) {
        document->SetPageInt(setting::PartNames, shown);
        const Text file = Export();
        EXPECT_TRUE(IsValid(file));
        ASSERT_TRUE(Import(file));
        EXPECT_EQ(document->GetPageInt(setting::PartNames), shown);
    }
}

TEST_F(MusicXml, AHairpinOverNotesOfTheOtherHandNeedsNoOffsetWhichOthersPassOver)
{
    // The hairpin belongs to the upper staff, which has only a whole rest. The notes that it goes
    // along are those of the lower staff.
    const Text cresc =
        Tag("direction placement='below'", Tag("direction-type", Tag("wedge type='crescendo'")) + Tag("staff", 1));
    const Text end =
        Tag("direction placement='below'", Tag("direction-type", Tag("wedge type='stop'")) + Tag("staff", 1));
    Text lower;
    // The start is put before the second quarter and the stop before the fourth. The export may
    // write the wedge between these notes, where it needs no offset.
    for (const char* pitch : {"C3", "D3", "E3", "F3"})
        lower += (*pitch == 'D' ? cresc : *pitch == 'F' ? end : Text()) + Note(pitch, 1, "quarter", Tag("staff", 2), 5);
    const Text start = Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2));
    ASSERT_TRUE(Import(Score({{start + Note("r", 4, "whole", Tag("staff", 1)) + Backup(4) + lower}})));
    EXPECT_EQ(Export().find("<offset"), Text::npos);
}

/// Others lose its start where its staff has nothing that begins with it.
TEST_F(MusicXml, AHiddenRestIsDividedWhereAHairpinBegins)
{
    const auto wedge = [](const char* type) {
        return Tag("direction placement='below'", Tag("direction-type", Tag(type)) + Tag("staff", 1));
    };
    Text lower;
    for (const char* pitch : {"C3", "D3", "E3", "F3"})
        lower +=
            (*pitch == 'D' ? wedge("wedge type='crescendo'") : Text()) + Note(pitch, 1, "quarter", Tag("staff", 2), 5);
    const Text start = Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2));
    // The upper hand is silent for two quarters without a rest in the file, and the hairpin begins
    // at the second of them, where that staff has nothing.
    const Text upper = Tag("forward", Tag("duration", 2)) + Note("C5", 2, "half", Tag("staff", 1));
    ASSERT_TRUE(Import(Score({{start + upper + Backup(4) + lower + wedge("wedge type='stop'")}})));
    const Text written = Export();
    // The first rest must not be a half any more, and a second one has to follow it. So the
    // silence is cut where the hairpin begins, and the start has a note element to stand before.
    const size_t rest = written.find("<rest/>");
    EXPECT_EQ(written.substr(rest, written.find("</note>", rest) - rest).find("half"), Text::npos);
    EXPECT_NE(written.find("<rest/>", rest + 1), Text::npos);
}

TEST_F(MusicXml, ADedicationStaysAboveTheTitle)
{
    Text file = Score({{Start(1) + Note("C4", 4, "whole")}});
    ASSERT_TRUE(Import(file.insert(file.find("<part-list"), Tag("movement-title", "Evening"))));
    CPart& part = Manager().GetPart();
    // The title is read from the file, but the dedication is added as the user would do it, above
    // the title.
    AddToFirstPage(document->GetTransaction(), part,
                   {{TextData("To my mother", CETextStyleMgr::DefaultStyle), FirstPageText::AboveTitle}});
    for (const char* when : {"read", "read again"}) {
        const Text written = Export();
        // A line over the title could be mistaken for the title of a work whose movement follows.
        // The dedication must stay a credit, before that of the title.
        EXPECT_EQ(written.find("<work-title>"), Text::npos) << when;
        const size_t dedication = written.find(">To my mother<");
        EXPECT_LT(dedication, written.find("Evening<", dedication)) << when;
        ASSERT_TRUE(Import(written));
        const std::vector<PlacedText> head = FindHead(*Manager().GetPart().FirstPage());
        ASSERT_EQ(head.size(), 1U) << when;
        const ScorePage& page = *Manager().GetPart().FirstPage();
        // The lower end of the title's area, from the top of the page. The text has to end at
        // least 5 millimetres above it, and so over the title, not beside or under it.
        const int32_t endOfTitle = page.GetFormat().topMargin + page.GetTitleHeight();
        EXPECT_LT(head.front().box.bottom, endOfTitle - 5 * UnitsPerMillimetre) << when;
    }
}

TEST_F(MusicXml, ASubtitleOnTheLineOfTheComposerIsNoInstruction)
{
    Text file = Score({{Start(1) + Note("C4", 4, "whole")}});
    file.insert(file.find("<part-list"),
                Tag("movement-title", "Air") + Tag("identification", Tag("creator type='composer'", "Anna Weber")));
    ASSERT_TRUE(Import(file));
    CPart& part = Manager().GetPart();
    AddToFirstPage(document->GetTransaction(), part,
                   {{TextData("BWV 256", CETextStyleMgr::DefaultStyle), FirstPageText::UnderTitle}});
    const ScorePage& page = *part.FirstPage();
    const PlacedText subtitle = FindHead(page).front();
    // Where the header ends and the music's area begins. The subtitle is moved down until it lies
    // across that line, half its height on either side.
    const int32_t end = page.GetFormat().topMargin + page.GetHeaderHeight();
    const int32_t drop = end + subtitle.box.Height() / 2 - subtitle.box.bottom; // beyond that line
    const int32_t space = FindUsualStaffSpace(part);
    // The drop is a distance on the page, while pitches count steps of the staff. Two steps are
    // one space, so the drop divided by the space, times two steps, is the change of pitch. Lower
    // on the page means a smaller pitch.
    subtitle.text->SetPitch(subtitle.text->GetPitch() - Steps(2) * drop / space);
    const Text written = Export();
    // Words with a place relative to the notes would be an instruction of the first bar. The text
    // has to be a credit in spite of reaching into the music's area.
    EXPECT_EQ(written.find("<words relative-x"), Text::npos);
    EXPECT_NE(written.find("BWV 256</credit-words>"), Text::npos);
}

TEST_F(MusicXml, ATitleAndANameThatTheFileSpellsOtherwiseArePrintedOnceAgain)
{
    // The first letter of the side tells the middle from the right: 600 for the one and 1100 for
    // the other, on a page of 1200.
    const auto credit = [](const char* side, int size, const char* words) {
        return Tag("credit page='1'",
                   Tag("credit-words default-x='" + std::to_string(side[0] == 'c' ? 600 : 1100) +
                           "' default-y='1500' justify='" + side + "' font-size='" + std::to_string(size) + "'",
                       words));
    };
    Text file = Score({{Start(1) + Note("C4", 4, "whole")}});
    // The header and the page spell both the title and the name a little differently. The printed
    // forms win, and the header's forms must not appear as further texts beside them, in either
    // reading.
    file.insert(file.find("<part-list"),
                Tag("work", Tag("work-title", "Claire de lune")) +
                    Tag("identification", Tag("creator type='composer'", "Claud Debussy")) +
                    Tag("defaults", Tag("page-layout", Tag("page-height", 1600) + Tag("page-width", 1200))) +
                    credit("center", 24, "Clair de Lune") + credit("right", 12, "Claude Debussy"));
    for (const char* when : {"read", "read again"}) {
        ASSERT_TRUE(Import(file)) << when;
        const CScore& score = document->GetScore();
        EXPECT_EQ(score.title, "Clair de Lune") << when;
        EXPECT_EQ(score.composer, "Claude Debussy") << when;
        EXPECT_TRUE(FindHead(*Manager().GetPart().FirstPage()).empty()) << when;
        file = Export();
    }
}

TEST_F(MusicXml, LongNamesAndRemarksStayOnSmallPaper)
{
    Text file = Score({Measures(8, Start(1, Time("4", 4)) + Note("C5", 4, "whole"))});
    // The page is 600 by 846 tenths, about 105 by 148 millimetres. The composer's line and the
    // rights are both longer than it is wide at the usual size.
    file.insert(file.find("<part-list"),
                Tag("movement-title", "Rover") +
                    Tag("identification",
                        Tag("creator type='composer'", "Maria Magdalena Sommer (later Mrs. Winter)") +
                            Tag("creator type='lyricist'", "Johann Wolfgang Sonnenschein") +
                            Tag("rights", "This edition was made by friends of the society for old songs, and may be "
                                          "copied by everybody who sings")) +
                    Tag("defaults", Tag("scaling", Tag("millimeters", 7) + Tag("tenths", 40)) +
                                        Tag("page-layout", Tag("page-height", 846) + Tag("page-width", 600))));
    ASSERT_TRUE(Import(file));
    const ScorePage& page = *Manager().GetPart().FirstPage();
    const CSize paper = page.GetSize();
    int count = 0;
    // Each text at the foot has to lie within the paper on the left, right and lower side. Two are
    // expected: the rights, and the author for whom the head has no room.
    for (const PlacedText& placed : FindFoot(page)) {
        EXPECT_TRUE(placed.box.left >= 0 && placed.box.right <= paper.cx && placed.box.bottom <= paper.cy)
            << placed.text->GetTextData().OnOneLine();
        ++count;
    }
    EXPECT_EQ(count, 2) << "The author has no room beside the composer.";
}

TEST_F(MusicXml, AnAuthorWhomTheUserHasTypedOverTheFirstNotesIsWrittenOnce)
{
    Text file = Score({{Start(1) + Note("C4", 4, "whole")}});
    file.insert(file.find("<part-list"),
                Tag("movement-title", "Rover") + Tag("identification", Tag("creator type='composer'", "An Irishman")));
    ASSERT_TRUE(Import(file));
    CEditTransaction& transaction = document->GetTransaction();
    CMeasure& measure = *Manager().GetSystem(0)->GetMeasure(0);
    // A text over the very beginning of the first bar, 14 steps up, is how a user names an author
    // without the dialog for it.
    CTextChunk& author = *CTextChunk::Insert(transaction, measure, measure.PositionOfX(0));
    author.SetTextDataWithUndo(transaction, {"Words by John Miller", CETextStyleMgr::DefaultStyle});
    author.SetPitchWithUndo(transaction, HeightAt(14));
    const Text written = Export();
    // The words tell the role. They have to leave the music and become a creator, and not be
    // written in both places.
    EXPECT_EQ(written.find("<words relative-x"), Text::npos);
    EXPECT_NE(written.find("<creator type=\"lyricist\">Words by John Miller<"), Text::npos);
}

TEST_F(MusicXml, ASongThatBeginsAPageOfASheetKeepsItsTitle)
{
    const Text end = Tag("barline", Tag("bar-style", "light-heavy"));
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 4, "whole") + end, Note("D4", 4, "whole") + end}})));
    CEditTransaction& transaction = document->GetTransaction();
    CPart& part = Manager().GetPart();
    CSystem& second = *Manager().GetSystem(1);
    // The second song begins a page by a break at its barline. The pages are made anew for the
    // break, then again for the heading, which needs room of its own.
    second.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
    part.Paginate(false);
    AddHeadingOfPiece(transaction, *second.GetMeasure(0), TextData("Evening", CETextStyleMgr::TitleStyle));
    part.Paginate(false);
    ASSERT_EQ(part.GetPageCount(), 2);
    // The first page has no header, so titles cannot come from the score's fields. This holds the
    // test to the case that it is about: the title is a text at the second song's first bar.
    ASSERT_EQ(part.FirstPage()->GetHeaderHeight(), 0) << "as on read pages, whose titles are texts";
    ASSERT_TRUE(Import(Export()));
    const auto* title = Manager().GetSystem(1)->GetMeasure(0)->FindChunkByTag(tags::Text);
    ASSERT_NE(title, nullptr);
    EXPECT_EQ(static_cast<const CTextChunk*>(title)->GetTextData().OnOneLine(), "Evening");
}

TEST_F(MusicXml, AFermataOfAnUnseenRestStandsAtTheNoteThatSoundsThere)
{
    Text rest = Note("r", 1, "quarter", Notations(Tag("fermata")), 2);
    // The word "note" with its opening bracket has 5 characters, so this puts the attribute into
    // the note's start. The rest then lies under the second quarter of the half note, and nobody
    // sees it.
    rest.insert(5, " print-object='no'");
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 2, "half") + Backup(1) + rest}})));
    std::string fermatas;
    // Collects a word for each fermata in the bar. Exactly "shown" means that there is one, and
    // that it belongs to a voice that is seen.
    for (const CVerticalEventChunk* event : Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents()) {
        for (const CDurationChunk* chunk : event->CollectVoices())
            fermatas += chunk->GetFermata() == 0 ? "" : chunk->IsHidden() ? "hidden" : "shown";
    }
    EXPECT_EQ(fermatas, "shown");
}

TEST_F(MusicXml, PedalsThatAFileHasTwiceArePressedOnce)
{
    // Each press and each release stands twice, as if for two staves or voices.
    const Text down = Direction(Tag("pedal type='start' line='yes'")),
               up = Direction(Tag("pedal type='stop' line='yes'"));
    ASSERT_TRUE(
        Import(Score({{Start(1) + down + down + Note("C4", 1, "quarter") + up + up + Note("C4", 1, "quarter")}})));
    // One pedal line is left, and no pedal sign beside it into which the second pair could have
    // turned.
    EXPECT_EQ(Manager().GetStaff(0)->GetSpanners().size(), 1U);
    EXPECT_EQ(Manager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::Pedal), nullptr);
}

TEST_F(MusicXml, APedalLineLastsAsLongAsItsBar)
{
    const Text half = Note("C4", 2, "half"), press = Direction(Tag("pedal type='start' line='yes'")),
               release = Direction(Tag("pedal type='stop' line='yes'"));
    // The release is written behind the last note of the first bar or in front of the first note
    // of the second one. Both are the same moment, and both lines have to end in the first bar.
    for (const Measures& measures :
         {Measures{Start(1) + press + half + release, half}, Measures{Start(1) + press + half, release + half}}) {
        ASSERT_TRUE(Import(Score({measures})));
        ASSERT_EQ(Manager().GetStaff(0)->GetSpanners().size(), 1U);
        const auto& line = static_cast<const CLongPedalChunkData&>(*Manager().GetStaff(0)->GetSpanners().front());
        const CLongChunkEnd& end = *line.GetSteps().back();
        EXPECT_EQ(end.GetMeasure()->GetIndex(), 0);
        // The position is the place on the page within the bar, the time is what is heard. They
        // are kept apart and both have to be the end of the bar.
        EXPECT_EQ(end.GetPosition(), MeasureWidth) << "It is drawn up to the barline";
        EXPECT_EQ(end.GetTime(), end.GetMeasure()->GetSystem().GetContentLength()) << "and sounds until then.";
    }
}

/// Guitarists find them among their fingerings.
TEST_F(MusicXml, NumbersOfStringsStandInCirclesOverOrdinaryStaves)
{
    // The string is named at a note of an ordinary staff, where there is no line to put a number
    // on.
    const Text second = Notations(Tag("technical", Tag("string", 2)));
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 2, "half", second)}})));
    const CMeasureChunk* text = Manager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::Text);
    ASSERT_NE(text, nullptr);
    // U+2461 is the digit two in a circle. The score keeps it as a text, and the export has to
    // turn it back into a string number instead of a fingering.
    EXPECT_EQ(static_cast<const CTextChunk*>(text)->GetTextData().lines.front(), U"\u2461");
    const Text file = Export();
    EXPECT_THAT(file, testing::HasSubstr("<string placement=\"above\">2</string>"));
    EXPECT_THAT(file, testing::Not(testing::HasSubstr("<fingering")));
}

TEST_F(MusicXml, SignsThatOnlyAMusicFontHasAreNoEmptyWords)
{
    // The first words are one character from the private use area of Unicode, which an ordinary
    // font does not have. They must leave no empty text behind, while the real word on the second
    // beat stays.
    const Text file = Score({{Start(1) + Direction(Tag("words", "\uE567")) + Note("C4", 1, "quarter") +
                              Direction(Tag("words", "simile")) + Note("C4", 1, "quarter")}});
    ASSERT_TRUE(Import(file));
    EXPECT_EQ(ListSigns(Export()), "1.1:(tempo 100) 1.2:simile");
}

/// Other programs would print it over the new metre.
TEST_F(MusicXml, TheFiguresOfABassAreWordsInOneRowUnderIt)
{
    // A number with what is added to it. An empty suffix means the number alone.
    const auto figure = [](const char* number, const char* suffix) {
        return Tag("figure", Tag("figure-number", number) + Tag("suffix", suffix));
    };
    // The first group lasts two quarters, so the second one belongs to the middle of the whole
    // note and must stand further right, though no note begins there.
    const Text figures = Tag("figured-bass", figure("6", "natural") + figure("5", "") + Tag("duration", 2)) +
                         Tag("figured-bass", figure("4", "backslash") + Tag("figure", "<extend type='stop'/>"));
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4), Clef("F", 4)) + figures + Note("E2", 4, "whole")}})));
    std::vector<const CTextChunk*> texts;
    for (const auto& chunk : Manager().GetStaff(0)->GetMeasure(0)->GetChunks()) {
        if (chunk->tag == tags::Text)
            texts.push_back(static_cast<const CTextChunk*>(chunk.get()));
    }
    ASSERT_EQ(texts.size(), 2U);
    // The suffixes become characters behind the numbers: a natural sign, and a plus for a raised
    // number. The line that extends a figure becomes a dash. Numbers of one group are lines of one
    // text.
    EXPECT_EQ(texts[0]->GetTextData().lines, (std::vector<std::u32string>{U"6\u266E", U"5"}));
    EXPECT_EQ(texts[1]->GetTextData().lines, (std::vector<std::u32string>{U"4+", U"\u2013"}));
    EXPECT_GT(texts[1]->GetPosition(), texts[0]->GetPosition()) << "while the note is held";
    // Both groups stand at the same height, below the bottom line.
    EXPECT_EQ(texts[1]->GetPitch(), texts[0]->GetPitch());
    EXPECT_LT(texts[0]->GetPitch(), HeightAt(0));
}

/// Programs hide the place of a change where a new line begins with it anyway.
TEST_F(MusicXml, OnlyAStaffThatBeginsWithoutAClefGoesOnWithoutOne)
{
    // The start of a clef has 5 characters up to its attributes, as that of a note has, so the
    // same insertion hides it.
    const auto hide = [](Text element) { return element.insert(5, " print-object='no'"); };
    const Text changes = "<key print-object='no'><fifths>2</fifths></key>" + hide(Clef("C", 4));
    // In one round the first clef is seen, in the other it is hidden. The change in the second bar
    // is hidden in both, and is to be shown if the staff began with a clef. The key is to be shown
    // either way.
    for (const bool begins : {true, false}) {
        const Text clef = begins ? Clef("F", 4) : hide(Clef("F", 4));
        ASSERT_TRUE(Import(Score(
            {{Start(1, Time("4", 4), clef) + Note("C3", 4, "whole"), Attributes(changes) + Note("C3", 4, "whole")}})));
        const CMeasure& later = *Manager().GetStaff(0)->GetMeasure(1);
        EXPECT_EQ(later.GetStartClef()->GetKind(), CClefChunk::Tenor);
        EXPECT_EQ(later.GetStartClef()->IsHidden(), !begins);
        EXPECT_FALSE(later.GetKeySignature()->IsHidden());
    }
}

TEST_F(MusicXml, AClefBeforeANewMetreIsWrittenBeforeTheBarline)
{
    const Text bass = Clef("F", 4);
    const Text note = Note("C4", 2, "half");
    // The clef and the new metre are in the attributes of the second bar.
    ASSERT_TRUE(Import(Score({{Start(1) + note, Attributes(Time("3", 4) + bass) + note + Note("D4", 1, "quarter"),
                               note + Note("E4", 1, "quarter")}})));
    for (const char* when : {"read", "read again"}) {
        SCOPED_TRACE(when);
        const Text file = Export();
        const size_t clef = file.find("<sign>F<");
        // The clef's only place in the file is before the second measure, so at the end of the
        // first one. Musicians expect a clef before the barline, but a metre behind it.
        EXPECT_LT(clef, file.find("<measure number=\"2\""));
        EXPECT_EQ(file.find("<sign>F<", clef + 1), Text::npos);
        ASSERT_TRUE(Import(file));
        // The third bar shows that the clef still holds after it has been moved.
        EXPECT_EQ(Manager().GetStaff(0)->GetMeasure(2)->GetStartClef()->GetKind(), CClefChunk::Bass);
    }
}

TEST_F(MusicXml, PartsStayInTheirBracket)
{
    // One character for each pair of neighbours: a dash if the group joins them, a blank if not.
    // With four staves " - " means that just the second and third are joined.
    const auto listJoined = [&](const BracketGroup& group) {
        std::string joined;
        for (int staff = 0; staff + 1 < Manager().GetStaffCount(); ++staff)
            joined += AreInOneGroup(*Manager().GetStaff(staff), *Manager().GetStaff(staff + 1), group) ? '-' : ' ';
        return joined;
    };
    const Measures bar = {Start(1) + Note("C4", 2, "half")};
    const Measures sung = {Start(1) + Note("C4", 2, "half", Lyric(1, "single", "Oh"))};
    // Thirty bars of which one has words, such as a letter of the form that was read as a
    // syllable. That must not make a singer of the player.
    Measures withLetter(30, Note("C4", 2, "half")); // of the form
    withLetter.front() = sung.front();
    for (const auto& [staff, isSung] : {std::pair(bar, false), {sung, true}, {withLetter, false}}) {
        Text file = Score({bar, staff, bar, bar});
        // The group has to begin before the second player and end before the fourth. The later
        // place is filled first, so that the insertion does not move the earlier one.
        const size_t second = file.find("<score-part ", file.find("<score-part ") + 1);
        file.insert(file.find("<score-part ", file.find("<score-part ", second + 1) + 1),
                    Tag("part-group type='stop' number='1'"));
        file.insert(second, Tag("part-group type='start' number='1'",
                                Tag("group-symbol", "bracket") + Tag("group-barline", "yes")));
        for (const char* when : {"read", "read again"}) {
            ASSERT_TRUE(Import(file));
            EXPECT_EQ(listJoined(bracketing::Bracket), " - ") << when;
            // The file asks for barlines through the group, but between singers they would run
            // through the words. The bracket itself stays in all rows.
            EXPECT_EQ(listJoined(bracketing::Barlines), isSung ? "   " : " - ") << when;
            file = Export();
        }
    }
}

TEST_F(MusicXml, ABracketWithoutFurtherWordsJoinsBarlines)
{
    Text file = Score({{Start(1) + Note("C4", 2, "half")}, {Start(1) + Note("C4", 2, "half")}});
    // Neither a number nor a word about the barlines is given. Joining them is then the expected
    // reading.
    file.insert(file.find("<score-part "), Tag("part-group type='start'", Tag("group-symbol", "bracket")));
    ASSERT_TRUE(Import(file.insert(file.find("</part-list>"), Tag("part-group type='stop'"))));
    EXPECT_TRUE(AreInOneGroup(*Manager().GetStaff(0), *Manager().GetStaff(1), bracketing::Barlines));
}

TEST_F(MusicXml, BothHandsOfAPianoStayAsLoudUnderADynamicBelowThem)
{
    const Text upper = Note("C5", 2, "half", Tag("staff", 1)), lower = Note("C3", 2, "half", Tag("staff", 2), 5);
    ASSERT_TRUE(Import(Score(
        {{Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + upper + Backup(2) + lower}})));
    CEditTransaction& transaction = document->GetTransaction();
    // Both hands get the same mark, at the same place under their staff, but only that of the
    // lower staff is seen. The hidden one must not be lost when the file is written.
    for (const int staff : {0, 1}) {
        CDynaSymbolChunk& mark =
            InsertDynamic(transaction, *Manager().GetStaff(staff)->GetMeasure(0), CDynaSymbolChunk::Pp, 1000);
        mark.SetPitchWithUndo(transaction, HeightAt(-3));
        mark.SetHiddenWithUndo(transaction, staff == 0);
    }
    const auto loudness = [&](int staff) {
        return Manager().GetStaff(staff)->GetMeasure(0)->CollectVerticalEvents().at(0)->AveragePlayedVelocity();
    };
    // The value before the export is the measure for both hands, and a difference of 1 is allowed
    // for rounding on the way.
    const int quiet = loudness(0);
    ASSERT_EQ(loudness(1), quiet);
    ASSERT_TRUE(Import(Export()));
    EXPECT_NEAR(loudness(0), quiet, 1);
    EXPECT_NEAR(loudness(1), quiet, 1);
}

/// In a narrow bar it stands near the left hand's note before it, but nobody plays that one otherwise.
TEST_F(MusicXml, WhatThePianistsRightHandShowsNeverHoldsForTheLeftHandsNoteBeforeIt)
{
    const Text upper = Note("C5", 1, "eighth", Tag("staff", 1)), lower = Note("C3", 2, "quarter", Tag("staff", 2), 5);
    // The ff stands at the second eighth of the right hand, while the left hand's first quarter is
    // still sounding.
    const Text loud = Direction("<dynamics><ff/></dynamics>", Tag("staff", 1));
    ASSERT_TRUE(Import(Score({{Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + upper +
                               loud + upper + upper + upper + Backup(4) + lower + lower}})));
    CSystem& bar = *Manager().GetSystem(0);
    const auto first = [&](int staff) { return bar.GetMeasure(staff)->CollectVerticalEvents().front(); };
    // The distance between two eighths in the bar as it was read, which ends the loop below.
    const int32_t eighth = bar.GetMeasure(0)->CollectVerticalEvents()[1]->GetPosition() - first(0)->GetPosition();
    // Narrows the bar by a tenth each time, until the clearance is as large as that distance. In
    // each width the first notes of both hands have to sound equally loud, so the mark must not
    // reach back to the left hand's first note.
    while (bar.GetMeasure(0)->GetNominalClearance() < eighth) {
        EXPECT_EQ(first(1)->AveragePlayedVelocity(), first(0)->AveragePlayedVelocity()) << bar.GetWidth();
        bar.ResizeWithUndo(document->GetTransaction(), bar.GetNominalWidth() * 9 / 10);
    }
}

TEST_F(MusicXml, AHairpinOfOneHandBeginsWithTheSameNoteOfTheOtherInBarsOfEveryWidth)
{
    const auto wedge = [](const char* kind) {
        return Direction(Tag("wedge type='" + Text(kind) + "'"), Tag("staff", 1));
    };
    const Text eighth = Note("C5", 1, "eighth", Tag("staff", 1)), lower = Note("C3", 2, "quarter", Tag("staff", 2), 5);
    // A rest for the whole bar, 8 units, which is how a file writes an empty bar of 4/4 with 2
    // divisions.
    const Text rest = "<note><rest measure='yes'/><duration>8</duration><voice>1</voice><staff>1</staff></note>";
    // In the first row the hairpin begins at the fourth eighth, so of the left hand's four
    // quarters the third and the fourth lie under it. In the second row it begins at the third
    // quarter itself. Both give two notes.
    const struct
    {
        const char* where;
        Text music;
        size_t coveredNotes; ///< of the left hand
    } rows[] = {{"between its notes",
                 eighth + eighth + eighth + wedge("crescendo") + eighth + eighth + eighth + eighth + eighth +
                     wedge("stop") + Backup(8) + lower + lower + lower + lower,
                 2},
                {"over the rest of the other hand",
                 rest + Backup(8) + lower + lower + wedge("crescendo") + lower + lower + wedge("stop"), 2}};
    for (const auto& row : rows) {
        ASSERT_TRUE(Import(
            Score({{Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + row.music}})));
        CSystem& bar = *Manager().GetSystem(0);
        // Eight widths, each nine tenths of the one before. The count is taken before the bar
        // shrinks, so the first round tests the width that was read.
        for (int i = 0; i < 8; ++i) {
            ASSERT_EQ(Manager().GetStaff(1)->GetSpanners().size(), 1U) << row.where;
            EXPECT_EQ(Manager().GetStaff(1)->GetSpanners().front()->GetCovered().size(), row.coveredNotes)
                << row.where << ", in a bar as wide as " << bar.GetWidth();
            bar.ResizeWithUndo(document->GetTransaction(), bar.GetNominalWidth() * 9 / 10);
            // The notes have to be placed anew for the new width, or they would keep the places of
            // the wider bar.
            bar.Respace(document->GetTransaction());
        }
    }
}

TEST_F(MusicXml, HandsThatComeUnderABraceHearTheHairpinBetweenThemFromTheSameNoteOn)
{
    const auto wedge = [](const char* kind) {
        return Direction(Tag("wedge type='" + Text(kind) + "'"), Tag("staff", 1));
    };
    const Text eighth = Note("C5", 1, "eighth", Tag("staff", 1)), lower = Note("C3", 2, "quarter", Tag("staff", 2), 5);
    // The hairpin begins at the second eighth, so of the left hand's two quarters only the second
    // lies within it.
    ASSERT_TRUE(
        Import(Score({{Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + eighth +
                       wedge("crescendo") + eighth + eighth + eighth + wedge("stop") + Backup(4) + lower + lower}})));
    CEditTransaction& transaction = document->GetTransaction();
    CStaff& leftHand = *Manager().GetStaff(1);
    const auto countCovered = [&] { return leftHand.GetSpanners().front()->GetCovered().size(); };
    ASSERT_EQ(countCovered(), 1U);
    const int32_t brace = leftHand.GetBracketing();
    // Without the brace the staves are two players, and the left hand judges the hairpin by its
    // distance on the page instead of by the right hand's notes.
    leftHand.SetBracketingWithUndo(transaction, 0);
    CSystem& bar = *Manager().GetSystem(0);
    // Narrows the bar until the first note is near enough to count. The lower bound ends the loop
    // if that does not happen, and the ASSERT behind it then reports it.
    while (countCovered() == 1 && bar.GetNominalWidth() > 1000) // Then the left hand's first note is near enough.
        bar.ResizeWithUndo(transaction, bar.GetNominalWidth() * 9 / 10);
    ASSERT_EQ(countCovered(), 2U);
    // With the brace back the same narrow bar gives one note again, so it is the brace that
    // decides and not the width.
    leftHand.SetBracketingWithUndo(transaction, brace);
    EXPECT_EQ(countCovered(), 1U);
}

TEST_F(MusicXml, BehindASforzatoOfTheLeftHandThePianoIsAsQuietAsBefore)
{
    const auto direction = [](const char* mark, const char* placement, int staff) {
        // The mark is an element of its own name inside the dynamics, and the placement says on
        // which side of the staff it stands.
        return "<direction placement='" + Text(placement) + "'><direction-type><dynamics><" + mark +
               "/></dynamics></direction-type>" + Tag("staff", staff) + "</direction>";
    };
    const Text upper = Note("C5", 1, "quarter", Tag("staff", 1)), lower = Note("C3", 1, "quarter", Tag("staff", 2), 5);
    // The pp under the right hand holds for both. The sforzato is over the left hand's second note
    // only.
    ASSERT_TRUE(Import(Score(
        {{Start(1, Time("3", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + direction("pp", "below", 1) +
          upper + upper + upper + Backup(3) + lower + direction("sf", "above", 2) + lower + lower}})));
    for (const int staff : {0, 1}) {
        const auto chords = Manager().GetStaff(staff)->GetMeasure(0)->CollectVerticalEvents();
        ASSERT_EQ(chords.size(), 3U);
        // The third chord is compared with the first in each hand, so the accent must not last
        // beyond its note or pass to the other hand.
        EXPECT_EQ(chords[2]->AveragePlayedVelocity(), chords[0]->AveragePlayedVelocity()) << staff;
    }
}

TEST_F(MusicXml, AHairpinOverTheRestOfAHandEndsWithTheNotesOfTheOther)
{
    const auto wedge = [](const char* kind) {
        return Direction(Tag("wedge type='" + Text(kind) + "'"), Tag("staff", 1));
    };
    const Text lower = Note("C3", 1, "quarter", Tag("staff", 2), 5);
    // After a quarter the upper hand rests for three. Going back by 1 puts the stop on the fourth
    // quarter, in the middle of that rest, and going back by 3 more leads to the start of the bar
    // for the left hand.
    const Text upper =
        wedge("crescendo") + Note("C5", 1, "quarter", Tag("staff", 1)) +
        "<note><rest/><duration>3</duration><voice>1</voice><type>half</type><dot/><staff>1</staff></note>";
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + upper +
                               Backup(1) + wedge("stop") + Backup(3) + lower + lower + lower + lower}})));
    const auto endOfHairpin = [&] {
        return Manager().GetStaff(0)->GetSpanners().front()->GetEndMarker()->GetPosition();
    };
    const int32_t end = endOfHairpin();
    // The hairpin ends within the bar. If it had been drawn up to the barline, as long as the
    // rest, the comparison below would show nothing.
    ASSERT_LT(end, MeasureWidth);
    ASSERT_TRUE(Import(Export()));
    // The export has to find the place by the other hand's notes. The two positions may differ by
    // up to 100 units.
    EXPECT_NEAR(endOfHairpin(), end, 100);
}

TEST_F(MusicXml, TwoPlayersUnderABraceAreTwoParts)
{
    const Text upper = Note("C5", 2, "half", Tag("staff", 1)), lower = Note("C3", 2, "half", Tag("staff", 2), 5);
    const Text piano = Score(
        {{Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + upper + Backup(2) + lower}});
    ASSERT_TRUE(Import(piano));
    // Unnamed staves under a brace are one player with two staves. A name for the second one is
    // what makes two players of them.
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("id=\"P2\""))) << "the two hands of a piano";
    Manager().GetStaff(1)->SetName("Cello");
    for (const char* when : {"written", "written again"}) {
        const Text file = Export();
        // The name is written so that the next import knows it, but with the mark that it is not
        // printed.
        EXPECT_THAT(file, testing::HasSubstr("<part-name print-object=\"no\">Cello<")) << when;
        EXPECT_THAT(file, testing::HasSubstr("<part id=\"P2\"")) << when;
        ASSERT_TRUE(Import(file));
        EXPECT_TRUE(AreInOneGroup(*Manager().GetStaff(0), *Manager().GetStaff(1), bracketing::Brace)) << when;
    }
}

TEST_F(MusicXml, AViolinUnderTheBraceOfAPianoIsAPartAlsoWhereThatCrossesItsHands)
{
    // The middle voice begins on the second staff and ends its beam on the third. These two
    // therefore cannot be parted.
    const Text middle = Tag("staff", 2), lower = Tag("staff", 3);
    const Text music = Score(
        {{Start(2, Time("1", 4), Tag("staves", 3) + Clef("G", 2, 1) + Clef("G", 2, 2) + Clef("F", 4, 3)) +
          Note("C6", 2, "quarter", Tag("staff", 1)) + Backup(2) + Note("C5", 1, "eighth", middle + Beam("begin"), 2) +
          Note("F3", 1, "eighth", lower + Beam("end"), 2) + Backup(2) + Note("C3", 2, "quarter", lower, 5)}});
    ASSERT_TRUE(Import(music));
    // The name makes the top staff a player of its own, under the same brace. The other two have
    // to stay together, so there are two parts and not three.
    Manager().GetStaff(0)->SetName("Violin");
    const Text file = Export();
    EXPECT_THAT(file, testing::HasSubstr("<part id=\"P2\""));
    EXPECT_THAT(file, testing::Not(testing::HasSubstr("<part id=\"P3\"")));
}

TEST_F(MusicXml, TheHandsOfAPianoThatTwoTransposingPlayersTakeSoundAsInTheScore)
{
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    // The beam begins on the upper staff and ends on the lower one, where another voice has a
    // quarter.
    const Text piano =
        Score({{Start(2, Time("1", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) +
                Note("C5", 1, "eighth", upper + Beam("begin")) + Note("F#3", 1, "eighth", lower + Beam("end")) +
                Backup(2) + Note("C3", 2, "quarter", lower, 5)}});
    ASSERT_TRUE(Import(piano));
    // The two players transpose by different amounts, so it matters to whom a note on the other
    // staff belongs.
    for (const auto& [staff, name] : {std::pair(0, "Alto Saxophone"), std::pair(1, "Tenor Saxophone")}) {
        CStaff& player = *Manager().GetStaff(staff);
        ChangeInstrumentWithUndo(document->GetTransaction(), player, name,
                                 ChooseStaffName(name, player.GetInstrumentTable()).instrument);
    }
    const Text sounds = ListSounds();
    // C5 is key 72 and F#3 key 54. Both sound nine semitones lower, as 63 and 45, so both are the
    // first player's, wherever they are shown. The file must keep this although its parts
    // transpose differently.
    ASSERT_THAT(sounds, testing::StartsWith("0+60:63 60+60:45 /")) << "the second one is shown on the lower staff";
    ASSERT_TRUE(Import(Export()));
    EXPECT_EQ(ListSounds(), sounds);
}

TEST_F(MusicXml, HiddenWordsAndEmptyHiddenStavesStayAtHome)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 4, "whole", Lyric(1, "single", "la"))},
                              {Start(1) + Tag("note", "<rest/>" + Tag("duration", 4) + Tag("type", "whole"))},
                              {Start(1) + Note("C4", 4, "whole")}})));
    // Hides the second player, who only rests, and the third, who plays. The one who is heard has
    // to be in the file and becomes the second part there, as the silent one is left out.
    for (const int staff : {1, 2})
        Manager().GetStaff(staff)->GetMeasure(0)->SetVisible(false);
    const Text file = Export();
    EXPECT_THAT(file, testing::HasSubstr("<text>la<"));
    EXPECT_THAT(file, testing::HasSubstr("<part id=\"P2\"")) << "the one that is heard";
    EXPECT_THAT(file, testing::Not(testing::HasSubstr("<part id=\"P3\"")));
    // Words that the page does not show are not written either.
    document->SetPageInt(setting::Lyrics, setting::HideLyrics);
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("<text>la<")));
}

TEST_F(MusicXml, ASyllableThatIsHeldWithinItsWordHasAHyphenAndNoLine)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 1, "quarter", Lyric(1, "begin", "ri")) + Note("D4", 1, "quarter"),
                               Note("E4", 2, "half", Lyric(1, "end", "ver"))}})));
    CVerticalEventChunk& held = *Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().back();
    // A syllable that is only a hyphen marks a note to which nothing new is sung. Written as it
    // is, it would be a syllable of its own in other programs, or look like a line behind the end
    // of a word.
    held.SetLyric(0, {"-", LyricSyllable::Hyphen, 0}); // as typing leaves it
    const Text said = Reduce(Export());
    // The syllables on both sides still say that they begin and end one word, which is what makes
    // other programs draw the hyphen.
    EXPECT_THAT(said, testing::HasSubstr("syllabic=begin\ntext=ri\n"));
    EXPECT_THAT(said, testing::Not(testing::HasSubstr("extend")));
    EXPECT_THAT(said, testing::HasSubstr("syllabic=end\ntext=ver\n"));
    EXPECT_THAT(said, testing::Not(testing::HasSubstr("text=-")));
}

TEST_F(MusicXml, AWordGoesOnInAnotherVoice)
{
    // The lower voice sings first. In the file it comes after the upper one.
    const Text upper = Note("R", 1, "quarter") + Note("B4", 1, "quarter", Lyric(1, "begin", "cel"));
    const Text lower = Note("E4", 1, "quarter", Lyric(1, "single", "our"), 2) + Note("R", 1, "quarter", "", 2);
    // The word begins in the upper voice at the second quarter and ends in the lower voice in the
    // next bar. The syllable that the lower voice sang before it is a word of its own and must not
    // be taken for the beginning.
    ASSERT_TRUE(
        Import(Score({{Start(1) + upper + Backup(2) + lower, Note("E4", 2, "half", Lyric(1, "end", "lars"), 2)}})));
    const Text said = Reduce(Export());
    EXPECT_THAT(said, testing::HasSubstr("syllabic=single\ntext=our\n"));
    EXPECT_THAT(said, testing::HasSubstr("syllabic=begin\ntext=cel\n"));
    EXPECT_THAT(said, testing::HasSubstr("syllabic=end\ntext=lars\n"));
}

TEST_F(MusicXml, ABarThatARepeatDividesCountsOnce)
{
    const Text repeat = "<barline location='right'><repeat direction='backward'/></barline>";
    // The second bar of the file's four is split into two quarters by a repeat, so there are five
    // measures for four counted bars.
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 2, "half"), Note("D4", 1, "quarter") + repeat,
                               Note("E4", 1, "quarter"), Note("F4", 2, "half") + repeat, Note("G4", 2, "half")}})));
    const auto numbers = [this] {
        std::vector<int> all;
        for (const auto& bar : Manager().GetSystems())
            all.push_back(bar->GetBarNumber());
        return all;
    };
    EXPECT_THAT(numbers(), testing::ElementsAre(1, 2, 2, 3, 4));
    // Two measures have the number 2, and the search gives the first of them.
    EXPECT_EQ(Manager().FindBarByNumber(2), Manager().GetSystem(1));
    EXPECT_THAT(Export(), testing::ContainsRegex("<measure number=\"2\" implicit=\"yes\""));

    CBarlineChunk& divides = *Manager().GetSystem(1)->GetEndBarline();
    // With a plain barline the two quarters are separate bars, and the numbers behind them go up
    // by one.
    divides.SetParam(CBarlineChunk::KindParam, CBarlineChunk::Single);
    EXPECT_THAT(numbers(), testing::ElementsAre(1, 2, 3, 4, 5));
    CEditTransaction edit(*document, nullptr);
    // A closed ending divides a bar as well as a repeat does, so the second quarter loses its
    // number again.
    divides.SetEndingClosedWithUndo(edit, true); // An upbeat may follow the second ending.
    EXPECT_THAT(numbers(), testing::ElementsAre(1, 2, 2, 3, 4));
}

TEST_F(MusicXml, TheFirstWholeBarIsNumberOneWhenTheUpbeatGoes)
{
    Text bar;
    for (int note = 0; note < 8; ++note)
        bar += Note("C5", 1, "eighth");
    // The measures are written by hand, because Score counts from 1 and an upbeat has the number
    // 0.
    ASSERT_TRUE(Import("<score-partwise><part-list><score-part id='P1'><part-name/></score-part></part-list>"
                       "<part id='P1'><measure number='0' implicit='yes'>" +
                       Start(1, Time("4", 4)) + Note("G4", 1, "quarter") + "</measure><measure number='1'>" + bar +
                       "</measure><measure number='2'>" + bar + "</measure></part></score-partwise>"));
    ASSERT_EQ(Manager().GetSystem(1)->GetBarNumber(), 1);
    // Does an edit, notes the first bar's number, takes the edit back and checks that the upbeat
    // has its 0 again. The inner block closes the undo step before the history is asked.
    const auto undone = [&](auto edit) {
        {
            const EditLevel step(document->GetTransaction(), undo::DeleteBar);
            edit();
        }
        const int number = Manager().GetFirstSystem()->GetBarNumber();
        document->GetHistory().Undo();
        EXPECT_EQ(Manager().GetFirstSystem()->GetBarNumber(), 0);
        return number;
    };
    CEditTransaction& transaction = document->GetTransaction();
    // Without the upbeat the first bar is a whole one and counts from 1. If the bar behind the
    // upbeat goes instead, the upbeat stays and so does its 0.
    EXPECT_EQ(undone([&] { Manager().GetFirstSystem()->DeleteWithUndo(transaction); }), 1);
    EXPECT_EQ(undone([&] { Manager().GetSystem(1)->DeleteWithUndo(transaction); }), 0);
}

TEST_F(MusicXml, AStaffThatRestsThroughAShortBarHasAWholeRest)
{
    // The bar has three quarters, while its metre says 6/4 and is hidden, as files do for a bar
    // that is divided. The length comes from the notes and not from the metre.
    const Text whole = Note("C5", 4, "whole"), hiddenMetre = "<attributes><time print-object='no'><beats>6</beats>"
                                                             "<beat-type>4</beat-type></time></attributes>";
    const Text rest = "<note><rest/><duration>3</duration><voice>1</voice></note>";
    Text file = Score({{Start(1, Time("4", 4)) + whole, hiddenMetre + Note("C5", 3, "half."), whole},
                       {Start(1, Time("4", 4)) + whole, hiddenMetre + rest, whole}});
    for (const char* when : {"read", "read again"}) {
        ASSERT_TRUE(Import(file));
        const CSystem& bar = *Manager().GetSystem(1);
        // The resting staff has one rest for the whole bar, which fits any length, and no error is
        // reported for the missing quarters.
        EXPECT_NE(bar.GetMeasure(1)->GetWholeMeasureRest(), nullptr) << when;
        EXPECT_EQ(bar.GetContentLength(), 3 * QuarterNote) << when;
        EXPECT_FALSE(bar.GetMeasure(1)->HasDurationError()) << when;
        EXPECT_TRUE(bar.GetTimeSignature()->IsHidden()) << when;
        file = Export();
    }
}

TEST_F(MusicXml, TheSignOfAMetreIsPrintedAsInTheFile)
{
    // The sign, the number of beats and of the beat's value, and the numerator that the sign is
    // kept as. A numerator with the denominator 0 means a sign instead of figures, so 4/4 with the
    // sign of a cut time is kept as 2 over 0.
    for (const auto& [symbol, metre, sign] : {std::tuple("common", 4, 4), {"cut", 2, 2}, {"cut", 4, 2}, {"", 4, 0}}) {
        // The plain start has 6 characters, which are cut off so that one with the symbol can take
        // its place.
        const Text time = "<time symbol='" + Text(symbol) + "'>" + Time(std::to_string(metre), metre).substr(6);
        ASSERT_TRUE(Import(Score({{Start(1, time) + Note("C5", 4, "whole")}})));
        const CTimeSignatureChunk& signature = *Manager().GetSystem(0)->GetTimeSignature();
        EXPECT_EQ(signature.GetWrittenDenominator(), sign == 0 ? metre : 0) << symbol << metre;
        EXPECT_EQ(signature.GetWrittenNumerator(), sign == 0 ? metre : sign) << symbol << metre;
    }
}

TEST_F(MusicXml, AnUpbeatIsNotCountedAndAShortPieceIsNotStretched)
{
    Text file = Score({{Start(1) + Note("C4", 1, "quarter"), Note("D4", 2, "half"), Note("E4", 2, "half")}});
    // Lowers each number by one, beginning with the smallest. The number that a round writes is
    // free by then, so no two bars have the same one while the loop runs.
    for (int bar = 0; bar < 3; ++bar) {
        const Text counted = "measure number='" + std::to_string(bar + 1) + "'";
        const size_t place = file.find(counted);
        ASSERT_NE(place, Text::npos);
        file.replace(place, counted.size(), "measure number='" + std::to_string(bar) + "'");
    }
    ASSERT_TRUE(Import(file));
    EXPECT_EQ(Manager().GetSystem(0)->GetBarNumber(), 0);
    EXPECT_EQ(Manager().GetSystem(2)->GetBarNumber(), 2);
    // The upbeat is marked as not counted, and the next bar has the number 1 without that mark.
    EXPECT_THAT(Export(), testing::ContainsRegex("<measure number=\"0\" implicit=\"yes\".*<measure number=\"1\" width"))
        << "Other programs would count it.";

    const ScorePage& page = *document->GetScore().GetParts().front()->GetPages().front();
    ASSERT_EQ(page.GetLines().size(), 1U);
    // Three short bars are left at their own width, in less than half of the page.
    EXPECT_LT(page.GetLines().front()->GetBarAreaWidth(), page.GetContentWidth() / 2);
}

TEST_F(MusicXml, ASignBehindTheNotesOfAnUpbeatMakesItNoLonger)
{
    Text file = Score({{Start(1, Time("4", 4)) + Note("C4", 1, "quarter"), Note("D4", 4, "whole")}});
    // The first such number in the text is that of the first measure, as the clef with its number
    // comes behind it. Its 10 characters are replaced.
    file.replace(file.find("number='1'"), 10, "number='0' implicit='yes'");
    ASSERT_TRUE(Import(file));
    CEditTransaction& edit = document->GetTransaction();
    // The tempo stands at the very end of the bar, behind the only note, and nobody sees it. The
    // way to it in the file must not fill the upbeat up to a whole bar.
    CTempoMarkChunk* tempo = CTempoMarkChunk::Insert(edit, *Manager().GetStaff(0)->GetMeasure(0), MeasureWidth - 1);
    tempo->ChangeWithUndo(edit, duration::Quarter, 0, 60);
    tempo->SetShownWithUndo(edit, false);
    EXPECT_THAT(Reduce(Export()), testing::HasSubstr("forward:\nduration=10\n")) << "as far as its note";
}

TEST_F(MusicXml, SlursAndBracketsStayOnTheirSide)
{
    // The side comes from the placement or, if a slur has none, from the way its curve bends: a
    // positive value goes up and a negative one down.
    for (const auto& [below, bend] :
         {std::pair(false, ""), {true, ""}, {false, "bezier-y='25'"}, {true, "bezier-y='-25'"}}) {
        const Text side = below ? "placement='below'" : "placement='above'";
        // The slur gets either the placement or the bend, never both, so the rows with a bend show
        // what the bend alone tells. The tuplet has a placement in each row.
        const Text sideOfSlur = bend == Text() ? side : bend;
        ASSERT_TRUE(Import(Score(
            {{Start(3, Time("3", 4)) +
              Note("C5", 2, "quarter",
                   Triplet("start' " + side + " bracket='yes") + Notations(Tag("slur type='start' " + sideOfSlur))) +
              Note("C5", 2, "quarter", Triplet()) + Note("C5", 2, "quarter", Triplet("stop")) +
              Note("C5", 3, "quarter", Notations(Tag("slur type='stop'")))}})));
        for (const char* when : {"read", "read again"}) {
            // The two spanners are a slur and a tuplet; what is not the one is taken for the
            // other. Both have to be on the side that the row names.
            for (const auto& spanner : Manager().GetStaff(0)->GetSpanners()) {
                const auto* slur = dynamic_cast<const CSlurChunkData*>(spanner.get());
                const auto* tuplet = dynamic_cast<const CTupletChunkData*>(spanner.get());
                EXPECT_EQ(slur != nullptr ? slur->IsBelow() : tuplet->IsBelow(), below) << when;
            }
            EXPECT_EQ(Manager().GetStaff(0)->GetSpanners().size(), 2);
            ASSERT_TRUE(Import(Export()));
        }
        EXPECT_NE(Export().find("bracket=\"yes\""), Text::npos);
        // The page's setting overrides what the file said about the bracket, and the export has to
        // follow the page.
        document->SetPageInt(setting::TupletBracket, setting::NoBracket);
        EXPECT_NE(Export().find("bracket=\"no\""), Text::npos);
    }
}

TEST_F(MusicXml, AHairpinIsLevelWithTheMarksAtItsEnds)
{
    const auto direction = [](const Text& sign) { return Tag("direction", Tag("direction-type", sign)); };
    // A p, a hairpin and an f, over notes of which the second one, A3, is four steps below the
    // bottom line.
    ASSERT_TRUE(
        Import(Score({{Start(1) + direction(Tag("dynamics", Tag("p"))) + direction(Tag("wedge type='crescendo'")) +
                       Note("C5", 1, "quarter") + Note("A3", 1, "quarter") + direction(Tag("wedge type='stop'")) +
                       direction(Tag("dynamics", Tag("f")))}})));
    const CStaff& staff = *Manager().GetStaff(0);
    ASSERT_EQ(staff.GetSpanners().size(), 1U);
    // The hairpin has to go under that low note, and the marks at its two ends have to be moved
    // down with it to the same height, although the first one would have room higher up.
    const int32_t height = staff.GetSpanners().front()->GetBasePitch();
    EXPECT_LT(height, HeightAt(-4)) << "under the low note";
    EXPECT_EQ(staff.GetMeasure(0)->FindChunkByTag(tags::Dynamic)->GetPitch(), height);
    EXPECT_EQ(staff.GetMeasure(0)->FindLastChunkByTag(tags::Dynamic)->GetPitch(), height);

    // Here the mark is in the middle of the hairpin. It cannot be level with it without touching
    // its lines, so it has to be more than a step lower.
    const Text quarter = Note("C5", 1, "quarter"), fp = direction(Tag("dynamics", Tag("fp")));
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4)) + direction(Tag("wedge type='crescendo'")) + quarter + quarter +
                               fp + quarter + quarter + direction(Tag("wedge type='stop'"))}})));
    const CStaff& other = *Manager().GetStaff(0);
    EXPECT_LT(other.GetMeasure(0)->FindChunkByTag(tags::Dynamic)->GetPitch(),
              other.GetSpanners().front()->GetBasePitch() - HeightOfStep)
        << "a mark in its middle stands under it";
}

TEST_F(MusicXml, AWedgeOverANoteBecomesADot)
{
    ASSERT_TRUE(
        Import(Score({{Start(1) + Note("C5", 2, "half",
                                       Notations(Tag("articulations", Tag("staccatissimo placement='above'"))))}})));
    EXPECT_THAT(Export(), testing::HasSubstr("<staccato placement=\"above\""));
}

TEST_F(MusicXml, TupletsHaveTheNumbersThatTheFilePrints)
{
    // Two notes take the time of four eighths, and so fill the bar of 1/2 with a number that is
    // smaller than the usual one.
    const Text ratio = Tag("time-modification", Tag("actual-notes", 2) + Tag("normal-notes", 4));
    for (const auto& [shown, text] : {std::pair("", "2"), {"show-number='both'", "2:4"}}) {
        // A name from a structured binding cannot be captured by reference in C++17, so it is
        // captured under its own name by a copy.
        const auto note = [&, shown = shown](const Text& type) {
            return Note("C5", 2, "eighth", ratio + Notations(Tag("tuplet type='" + type + "' " + shown)));
        };
        ASSERT_TRUE(Import(Score({{Start(2, Time("1", 2)) + note("start") + note("stop")}})));
        const auto& tuplet = static_cast<const CTupletChunkData&>(*Manager().GetStaff(0)->GetSpanners().front());
        EXPECT_EQ(tuplet.GetText(), CString(text));
        // The attribute is written for the ratio of both numbers and left out for the single one,
        // whose row has an empty text.
        EXPECT_EQ(Export().find("show-number=\"both\"") != std::string::npos, *shown != 0);
    }
}

TEST_F(MusicXml, AnInvertedTurnBecomesATurn)
{
    const Text below = " placement='below'";
    // The score has one kind of turn. The accidental under it has to come along, and both have to
    // stay below the note.
    ASSERT_TRUE(
        Import(Score({{Start(1) + Note("C5", 2, "half",
                                       Notations(Tag("ornaments", Tag("inverted-turn" + below) +
                                                                      Tag("accidental-mark" + below, "sharp"))))}})));
    const std::string file = Export();
    EXPECT_THAT(file, testing::HasSubstr("<turn placement=\"below\""));
    EXPECT_THAT(file, testing::HasSubstr("<accidental-mark placement=\"below\">sharp"));
}

TEST_F(MusicXml, ASlurThatBeginsOverARestBeginsAtItsNote)
{
    // The slur is given to rests at the start and the end of the bar, with two notes between them.
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4)) + Note("r", 1, "quarter", Notations(Tag("slur type='start'"))) +
                               Note("C5", 1, "quarter") + Note("D5", 1, "quarter") +
                               Note("r", 1, "quarter", Notations(Tag("slur type='stop'")))}})));
    const QString file = QString::fromStdString(Reduce(Export()));
    // In the reduction the notations of a note come behind its pitch. The start therefore belongs
    // to C or a later note, and the stop to D.
    EXPECT_LT(file.indexOf(QStringLiteral("step=C")), file.indexOf(QStringLiteral("slur start")));
    EXPECT_LT(file.indexOf(QStringLiteral("step=D")), file.indexOf(QStringLiteral("slur stop")));

    // Here the slur ends at a rest right behind its first note, so there is no second note for it
    // and nothing is drawn.
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4)) + Note("C5", 1, "quarter", Notations(Tag("slur type='start'"))) +
                               Note("r", 1, "quarter", Notations(Tag("slur type='stop'"))) + Note("D5", 2, "half")}})));
    EXPECT_TRUE(Manager().GetStaff(0)->GetSpanners().empty()) << "a slur from a note into the silence";
}

TEST_F(MusicXml, OfAChordOnlyTheNotesAreSeenThatTheFileShows)
{
    const auto note = [](const Text& start, const char* step, const Text& more, const Text& looks = "") {
        return Tag("note" + start, more + Tag("pitch", Tag("step", step) + Tag("octave", 4)) + Tag("duration", 2) +
                                       Tag("voice", 1) + Tag("type", "half") + looks);
    };
    const Text hidden = " print-object='no'", chord = Tag("chord");
    // Of the five notes two are hidden as a whole, and a third has neither a head nor a stem. The
    // other two are seen.
    ASSERT_TRUE(
        Import(Score({{Start(1) + note(hidden, "C", "") + note(hidden, "E", chord) + note("", "G", chord) +
                       note("", "A", chord, Tag("stem", "none") + Tag("notehead", "none")) + note("", "B", chord)}})));
    EXPECT_EQ(ListSounds(), "0+240:60 0+240:64 0+240:67 0+240:69 0+240:71");
    // The chord is divided into two stems, a hidden one with three notes and one that is seen with
    // two. All five sound, as the list above says.
    for (const CStemChunk* stem : Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectStems())
        EXPECT_EQ(stem->GetNotes().size(), stem->IsHidden() ? 3 : 2);
}

TEST_F(MusicXml, ATrillThatAFileAlsoWritesOutInHiddenNotesSoundsOnce)
{
    const auto hidden = [](const char* pitch, const Text& more = "") {
        return Note(pitch, 1, "quarter", Tag("voice", 2) + more).insert(5, " print-object='no'");
    };
    const auto ornaments = [](const Text& signs) { return Notations(Tag("ornaments", signs)); };
    // The hidden notes start again at the beginning of the bar, under the whole note.
    const Text back = Tag("backup", Tag("duration", 4));
    const Text writtenOut =
        back + hidden("D5") + hidden("C5") + hidden("D5", ornaments(Tag("wavy-line type='stop'"))) + hidden("G4");
    const Text trill = ornaments(Tag("trill-mark") + Tag("wavy-line type='start'"));
    // The first bar has the trill and its notes written out, the second one has the same hidden
    // notes without a trill.
    ASSERT_TRUE(Import(Score(
        {{Start(1, Time("4", 4)) + Note("C5", 4, "whole", trill) + writtenOut, Note("C5", 4, "whole") + writtenOut}})));
    const auto listHidden = [&](int bar) {
        Text keys;
        for (const CVerticalEventChunk* event : Manager().GetStaff(0)->GetMeasure(bar)->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems())
                keys += stem->IsHidden() ? std::to_string(stem->GetNote(0)->GetMidiKey()) + " " : "";
        }
        return keys;
    };
    // D5, C5 and D5 are the trill itself, up to the note with the end of its line. They are
    // dropped, as playing the sign makes them already. G4, key 67, comes after that end and is
    // kept. In the second bar nothing is dropped, since no sign would play the notes.
    EXPECT_EQ(listHidden(0), "67 ") << "only what is no part of the trill";
    EXPECT_EQ(listHidden(1), "74 72 74 67 ");
    const CLongChunkData& line = *Manager().GetStaff(0)->GetSpanners().front();
    EXPECT_EQ(line.GetEndMarker()->GetMeasure()->GetIndex(), 0) << "where the file ends it";
}

TEST_F(MusicXml, HiddenCueNotesAreSilent)
{
    // Hidden notes of the second voice. The attribute goes behind the first 5 characters, the
    // opening of the note.
    const auto hidden = [](const char* pitch, const Text& more) {
        return Note(pitch, 2, "half", more, 2).insert(5, " print-object='no'");
    };
    const Text cue = Tag("cue"), back = Tag("backup", Tag("duration", 4));
    ASSERT_TRUE(Import(
        Score({{Start(1, Time("4", 4)) + Note("C5", 4, "whole") + back + hidden("A5", cue) + hidden("G4", "")}})));
    // Hidden notes are heard unless they are cues: A5 is missing from the sounds, G4 is there from
    // 240 on.
    EXPECT_EQ(ListSounds(), "0+480:72 240+240:67");
}

TEST_F(MusicXml, HairpinsAndSlursWhoseEndAFileLeavesOutLastAsLongAsTheirBar)
{
    const Text wedge = Direction(Tag("wedge type='crescendo' number='7'")), f = Direction(Tag("dynamics", Tag("f")));
    const Text quarter = Note("D5", 1, "quarter"), slur = Note("C5", 1, "quarter", Notations(Tag("slur type='start'")));
    // The first hairpin has no stop and no mark after it, so it lasts to the end of its bar, at
    // 1.4 in 3/4. The second one ends at 2.3, where the f stands. Both slurs get their missing
    // end, so the file has as many stops as starts.
    ASSERT_TRUE(Import(Score({{Start(1, Time("3", 4)) + wedge + slur + quarter + quarter,
                               wedge + quarter + quarter + f + quarter, slur + quarter + quarter}})));
    const Text file = Export();
    EXPECT_EQ(ListSigns(file), "1.1:(tempo 100) 1.1:crescendo 1.4:stop 2.1:crescendo 2.3:stop 2.3:f");
    EXPECT_EQ(QString::fromStdString(file).count(QStringLiteral("<slur type=\"start\"")), 2);
    EXPECT_EQ(QString::fromStdString(file).count(QStringLiteral("<slur type=\"stop\"")), 2);
}

TEST_F(MusicXml, AWordDoesNotGoOnBehindItsComma)
{
    // The file says that the word goes on, but the comma ends it. Without that, a hyphen would be
    // drawn behind the comma.
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 1, "quarter", Lyric(1, "begin", "lone")) +
                               Note("C5", 1, "quarter", Lyric(1, "middle", "ly,"))}})));
    const auto events = Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents();
    EXPECT_EQ(events[0]->GetLyric(0).separator, LyricSyllable::Hyphen);
    EXPECT_EQ(events[1]->GetLyric(0).separator, LyricSyllable::EndOfWord);
}

TEST_F(MusicXml, AHairpinEndsWhereTheNextOneWithItsNumberBegins)
{
    const auto wedge = [](const Text& type) { return Direction(Tag("wedge type='" + type + "'")); };
    const Text quarter = Note("C5", 1, "quarter");
    // The second wedge begins while the first one is open, with the same number. That closes the
    // first at the third quarter. The file has two stops at the end, of which the second one has
    // nothing left to close and must not be written.
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4)) + wedge("crescendo") + quarter + quarter + wedge("diminuendo") +
                               quarter + quarter + wedge("stop") + wedge("stop")}})));
    EXPECT_EQ(ListSigns(Export()), "1.1:(tempo 100) 1.1:crescendo 1.3:stop 1.3:diminuendo 1.5:stop");
}

TEST_F(MusicXml, AWordOverARestNeedsNoOffsetWhichOthersPassOver)
{
    // The word stands on the third quarter, in the middle of a whole rest. It has to be written at
    // that time by the order of the elements alone.
    ASSERT_TRUE(Import(Score(
        {{Start(1, Time("4", 4)) + Note("r", 4, "whole") + Backup(2) + Direction(Tag("words", "cresc.")) + Forward(2),
          Note("C4", 4, "whole")}})));
    const Text file = Export();
    EXPECT_THAT(file, testing::HasSubstr(">cresc.<"));
    EXPECT_THAT(file, testing::Not(testing::HasSubstr("<offset")));
}

TEST_F(MusicXml, ANewPageIsNotAlsoCalledANewLine)
{
    const Text half = Note("C4", 2, "half");
    ASSERT_TRUE(Import(Score({{Start(1) + half, Tag("print new-page='yes'") + half}})));
    document->GetScore().GetParts().front()->Paginate(false);
    const Text file = Export();
    // The element has just this attribute and ends behind it, so a new line is not announced
    // besides the new page.
    EXPECT_THAT(file, testing::HasSubstr("<print new-page=\"yes\">"));
}

TEST_F(MusicXml, AHairpinBeginsWithinALongNote)
{
    const auto wedge = [](const char* type, const Text& offset) {
        return Tag("direction", Tag("direction-type", Tag(type)) + offset);
    };
    const Text whole = Note("C5", 4, "whole");
    // The start is written behind the whole note with an offset of -3, so it belongs to 4 - 3 = 1,
    // the second quarter. The stop stands before the first note of the next bar, which is the end
    // of this one.
    ASSERT_TRUE(Import(Score({{Start(1, Time("4", 4)) + whole + wedge("wedge type='diminuendo'", Tag("offset", "-3")),
                               wedge("wedge type='stop'", "") + whole}})));
    const CLongChunkData& hairpin = *Manager().GetStaff(0)->GetSpanners().front();
    EXPECT_LT(hairpin.GetStartMarker()->GetPosition(), MeasureWidth / 2);
    EXPECT_GT(hairpin.GetEndMarker()->GetPosition(), MeasureWidth / 2);
    EXPECT_EQ(hairpin.GetEndMarker()->GetMeasure()->GetIndex(), 0);
}

/// The mixer sets them as events, of which later ones may fade the music out.
TEST_F(MusicXml, VolumesAreWrittenAsThePieceBeginsWithThem)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 2, "half"), Note("C5", 2, "half")}})));
    // The first bar sets the full volume and the second one sets silence, as at the end of a piece
    // that is faded out.
    for (const auto& [bar, volume] : {std::pair(0, 127), {1, 0}}) {
        MidiChunkData data;
        data.value2 = controller::Volume;
        // The volume has 7 bits and is kept in the upper half of a value of 14, so 127 is stored
        // as 127 * 128 = 16256.
        data.value3 = volume << 7;
        CMidiChunk::Insert(document->GetTransaction(), *Manager().GetStaff(0)->GetMeasure(bar), tags::ControlEvent,
                           data);
    }
    // The file counts volumes up to 100, which is what 127 becomes.
    EXPECT_NE(Export().find("<volume>100</volume>"), Text::npos);
    document->GetMidi().AttachScore(&document->GetScore());
    // Playing to the end leaves the mixer at the last volume, which is 0. The export must read the
    // volume from the start of the piece and not from the mixer.
    document->GetMidi().GetInstrumentList().ReadMixerStateAt(document->GetMidi().GetPart(0)->GetEndTime());
    EXPECT_NE(Export().find("<volume>100</volume>"), Text::npos) << "after it was played to its end";
}

TEST_F(MusicXml, EachSignStandsOnceAndAtItsNote)
{
    const auto dynamic = [](const char* name, const Text& more = "") {
        return Direction(Tag("dynamics", Tag(name)), more);
    };
    // Hairpins that overlap are told apart by their number, as two voices may have one each.
    const auto wedge = [](const Text& type, int number = 1) {
        return Direction(Tag("wedge type='" + type + "' number='" + std::to_string(number) + "'"));
    };
    const Text words = Direction(Tag("words", "cresc."));
    // A number as words, with a tempo of the same value: how programs write the steps of a
    // ritardando.
    const auto number = [](int tempo) {
        return Direction(Tag("words", tempo), Tag("sound tempo='" + std::to_string(tempo) + "'"));
    };
    const Text quarter = Note("C5", 1, "quarter"), half = Note("C5", 2, "half");
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    // The default tempo is written at the start of a piece that sets none. Rows whose first bar
    // has a tempo of its own do not expect it.
    const Text usualTempo = "1.1:(tempo 100) ";
    const Text piano = Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2));
    const struct
    {
        const char* name;
        // The rows put signs where files differ most: behind a long note with an offset, between
        // voices, over rests, in pieces that belong together, or twice for two staves. A sign that
        // was written with an offset is expected without one wherever a note, a rest or a move of
        // the time can stand at its place.
        Measures measures;
        // In the list of ListSigns. With an f written at the bar's start and an offset of 1, the
        // row expects "1.2:f", without a star. A star is left only for hairpins that begin or end
        // within a long note. A mark for half notes with 54 beats is heard as 108 quarters, and
        // 50.9 is rounded to 51.
        Text signs;
    } rows[] = {
        {"dynamics for both hands of a piano",
         {piano + dynamic("p", upper) + Note("C5", 1, "quarter", upper) + dynamic("ff", upper) +
          Note("C5", 1, "quarter", upper) + Backup(2) + Note("C3", 2, "half", lower, 5)},
         usualTempo + "1.1:p 1.2:ff"},
        {"dynamics that are all written at the start of the bar",
         {Start(1) + dynamic("p") + dynamic("f", Tag("offset", 1)) + quarter + quarter},
         usualTempo + "1.1:p 1.2:f"},
        {"accents in letters, which the score has no signs for",
         {Start(1) + dynamic("sfz") + half, dynamic("rf") + half, dynamic("rfz") + half, dynamic("sffz") + half},
         usualTempo + "1.1:sfz 2.1:rf 3.1:rfz 4.1:sffz"},
        {"tempos that are only heard",
         {Start(1) + Tag("sound tempo='44'") + half, Direction(Tag("words", "Adagio"), Tag("sound tempo='50'")) + half,
          Direction(Tag("rehearsal", "A"), Tag("sound tempo='1200'")) + half},
         "1.1:(tempo 44) 2.1:Adagio 2.1:(tempo 50) 3.1:(tempo 1200) 3.1:rehearsal"},
        {"a tempo that is only heard again, which tells something after a change",
         {Start(1) + Direction(Tag("words", "Allegro"), Tag("sound tempo='80'")) + half, Tag("sound tempo='80'") + half,
          Direction(Tag("words", "rit.")) + half, Tag("sound tempo='80'") + half, Tag("sound tempo='80'") + half},
         "1.1:Allegro 1.1:(tempo 80) 3.1:rit. 3.1:start 3.3:stop 4.1:(tempo 80)"},
        {"the steps in which a program plays an accelerando",
         {Start(1) + Tag("sound tempo='44'") + half,
          Tag("direction",
              Tag("direction-type", Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 50))) +
                  Tag("direction-type", Tag("words", ".9")) + Tag("sound tempo='50.9'")) +
              half},
         "1.1:(tempo 44) 2.1:(tempo 51)"},
        {"a mark that is drawn beside the words of its tempo",
         {Start(1) + Direction(Tag("words", "Allegro"), Tag("sound tempo='80'")) +
          Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 90)),
                    Tag("offset", 1) + Tag("sound tempo='90'")) +
          quarter + quarter},
         "1.1:Allegro  1.1:(tempo 90) 1.1:metronome"},
        {"words that set the tempo, with a mark and without",
         {Start(1) +
              Tag("direction",
                  Tag("direction-type", Tag("words", "Not fast")) +
                      Tag("direction-type", Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 84)))) +
              half,
          Direction(Tag("words", "a  Tempo."), Tag("sound tempo='50'")) + half,
          Direction(Tag("words", "dolce")) + half},
         "1.1:Not fast  1.1:(tempo 84) 1.1:metronome 2.1:a  Tempo. 2.1:(tempo 50) 3.1:dolce"},
        {"metronome marks among words, also in the letters of a music font",
         {Start(1) +
              Tag("direction",
                  Tag("direction-type", Tag("words", "Rasch (")) +
                      Tag("direction-type", Tag("metronome", Tag("beat-unit", "half") + Tag("per-minute", 54))) +
                      Tag("direction-type", Tag("words", ")"))) +
              half,
          Direction(Tag("words", "\uECA5\uECB7") + Tag("words", " = ") + Tag("words", "\uECA5"),
                    Tag("sound tempo='72'")) +
              half,
          Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("beat-unit", "eighth"))) + half},
         "1.1:Rasch ( 1.1:(tempo 108) 1.1:metronome 1.1:) 1.1:(tempo 108) 2.1:metronome 3.1:\u2669 = \u266A"},
        {"a pedal line and a pedal sign",
         {Start(1) + Direction(Tag("pedal type='start' line='yes'")) + quarter +
              Direction(Tag("pedal type='change' line='yes'")) + quarter,
          Direction(Tag("pedal type='discontinue' line='yes'")) + quarter + Direction(Tag("pedal type='start'")) +
              quarter + Direction(Tag("pedal type='stop'"))},
         usualTempo + "1.1:start 1.2:change 1.3:stop 2.2:start 2.3:stop"},
        {"tempos within an empty bar",
         {Start(1, Time("4", 4)) + Note("C5", 4, "whole"),
          Note("r", 4, "whole") + Backup(4) + Forward(1) + Tag("sound tempo='44'") + Forward(1) +
              Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 84))) + Forward(2)},
         usualTempo + "2.2:(tempo 44) 2.3:metronome"},
        {"hairpins of two voices, one after the other",
         {Start(1, Time("4", 4)) + quarter + quarter + wedge("diminuendo") + quarter + quarter + wedge("stop") +
          Backup(4) + wedge("crescendo", 2) + Note("C4", 1, "quarter", "", 2) + Note("C4", 1, "quarter", "", 2) +
          wedge("stop", 2) + Note("C4", 2, "half", "", 2)},
         usualTempo + "1.1:crescendo 1.3:stop 1.3:diminuendo 1.5:stop"},
        {"the same number for both",
         {Start(1, Time("4", 4)) + quarter + quarter + wedge("diminuendo") + quarter + quarter + wedge("stop") +
          Backup(4) + wedge("crescendo") + Note("C4", 2, "half", "", 2) + wedge("stop") + Note("C4", 2, "half", "", 2)},
         usualTempo + "1.1:crescendo 1.3:stop 1.3:diminuendo 1.5:stop"},
        {"a mark that the file writes behind its long note",
         {Start(1, Time("4", 4)) + Note("C5", 4, "whole") + dynamic("p", Tag("offset", -2))},
         usualTempo + "1.3:p"},
        {"a word up to the next mark",
         {Start(1) + words + quarter + quarter, half, dynamic("f") + half},
         usualTempo + "1.1:cresc. 3.1:f"},
        {"a word up to a rest before the next mark",
         {Start(1) + words + half, quarter + Note("r", 1, "quarter"), dynamic("f") + half},
         usualTempo + "1.1:cresc. 3.1:f"},
        {"a word that begins at a mark, and ends before the next one",
         {Start(1) + dynamic("p") + Direction(Tag("words", "cresc.")) + Direction(Tag("dashes type='start'")) + half,
          quarter + Direction(Tag("dashes type='stop'")) + quarter, dynamic("f") + half},
         usualTempo + "1.1:p 1.1:cresc. 1.1:start 2.2:stop 3.1:f"},
        {"a mark and a word in one text, up to a mark that is a text, too",
         {Start(1) + Direction(Tag("words", "p, cresc.")) + quarter + quarter,
          half + Direction(Tag("words", "f dolce")) + half},
         usualTempo + "1.1:p 1.1:cresc. 2.3:f' dolce'"},
        {"a word without any later mark", {Start(1) + words + half, half}, usualTempo + "1.1:cresc."},
        {"pedals that change within a long note",
         {Start(1, Time("4", 4)) + Direction(Tag("pedal type='start'")) + Note("C5", 4, "whole") + Backup(2) +
          Direction(Tag("pedal type='change'")) + Forward(2) + Direction(Tag("pedal type='stop'"))},
         usualTempo + "1.1:start 1.3:stop 1.3:start 1.5:stop"},
        {"a pedal of the upper staff, whose notes belong to the lower one",
         {piano + Direction(Tag("pedal type='start'"), upper) + Note("C3", 1, "quarter", lower + Beam("begin")) +
          Note("C5", 1, "quarter", upper + Beam("end")) + Direction(Tag("pedal type='stop'"), upper)},
         usualTempo + "1.1:start 1.3:stop"},
        {"a hairpin within a long note",
         {Start(1, Time("4", 4)) + Note("C5", 4, "whole") +
          Direction(Tag("wedge type='crescendo'"), Tag("offset", -2)) + wedge("stop")},
         usualTempo + "1.3:crescendo* 1.5:stop"},
        {"a hairpin from a note of the second voice to one of the first",
         {Start(1, Time("4", 4)) + half + wedge("stop") + half + Backup(4) + Note("C4", 1, "quarter", "", 2) +
          wedge("crescendo") + Note("C4", 1, "quarter", "", 2) + Note("C4", 2, "half", "", 2)},
         usualTempo + "1.2:crescendo 1.3:stop"},
        {"dynamics in pieces, and words that are none",
         {Start(1) + Direction(Tag("dynamics", Tag("f") + Tag("other-dynamics", "z"))) + half,
          Direction(Tag("dynamics", Tag("other-dynamics", "dolce"))) + half,
          dynamic("f") + Direction(Tag("words", "z")) + half},
         usualTempo + "1.1:fz 2.1:dolce 3.1:fz"},
        {"dynamics among words, in the letters of a music font",
         {Start(1) + Direction(Tag("words", "\uE520\uE520") + Tag("words", " dolce")) + half,
          dynamic("p") + Direction(Tag("words", "\uE520 solo")) + half},
         usualTempo + "1.1:pp 1.1:dolce 2.1:p 2.1:solo"},
        {"dynamics with words",
         {Start(1) + Direction(Tag("dynamics", Tag("p") + Tag("other-dynamics", " dolce"))) + half,
          Direction(Tag("dynamics", Tag("other-dynamics", "[") + Tag("f") + Tag("other-dynamics", "]"))) + half,
          Direction(Tag("words", "pp e rall.")) + half, Direction(Tag("words", "p i m a")) + half},
         usualTempo + "1.1:p' dolce' 2.1:'['f']' 3.1:pp' e rall.' 4.1:p i m a"},
        {"a dynamic and a tempo in one text",
         {Start(1) + Direction(Tag("dynamics", Tag("p") + Tag("other-dynamics", "  a tempo."))) + half,
          Direction(Tag("words", "f, Allegro")) + half, Direction(Tag("words", "a tempo  mf")) + half},
         "1.1:p 1.1:a tempo. 1.1:(tempo 100) 2.1:f 2.1:Allegro 2.1:(tempo 120) 3.1:mf 3.1:a tempo 3.1:(tempo 120)"},
        {"words that are an accent",
         {Start(1) + Direction(Tag("words", "rinf.")) + half,
          Direction(Tag("dynamics", Tag("other-dynamics", "sforzando"))) + half},
         usualTempo + "1.1:'rinf.' 2.1:'sforzando'"},
        {"a metronome mark without a number",
         {Start(1) +
          Direction(Tag("metronome", Tag("beat-unit", "half") + Tag("per-minute")), Tag("sound tempo='96'")) + half},
         "1.1:metronome"},
        {"a tempo that is played otherwise than its figure says",
         {Start(1) +
              Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 90)),
                        Tag("sound tempo='96'")) +
              half,
          Direction(Tag("words", "a tempo"), Tag("sound tempo='96'")) + half},
         "1.1:metronome 2.1:a tempo 2.1:(tempo 90)"},
        {"a tempo in a bar of rests",
         {Start(1) + Direction(Tag("words", "Largo"), Tag("sound tempo='50'")) + half,
          Direction(Tag("words", "a tempo"), Tag("sound tempo='50'")) + Note("r", 2, "half"), half},
         "1.1:Largo 1.1:(tempo 50) 2.1:a tempo 2.1:(tempo 50)"},
        {"a hairpin over rests, up to the next bar",
         {Start(1, Time("4", 4)) + wedge("crescendo") + Note("r", 1, "quarter") + quarter + quarter +
              Note("r", 1, "quarter"),
          wedge("stop") + half + half},
         usualTempo + "1.1:crescendo 1.5:stop"},
        {"a word over a rest",
         {Start(1, Time("4", 4)) + words + Note("r", 1, "quarter") + quarter + half, dynamic("f") + half + half},
         usualTempo + "1.1:cresc. 2.1:f"},
        {"numbers that slow the music down within a long note",
         {Start(2) + half + half, number(72) + Note("C5", 4, "half") + Backup(3) + number(60) + Forward(1) +
                                      number(42) + Forward(1) + number(18) + Forward(1)},
         usualTempo +
             "2.1:72 2.1:(tempo 72) 2.1.5:60 2.1.5:(tempo 60) 2.2:42 2.2:(tempo 42) 2.2.5:18 2.2.5:(tempo 18)"},
        {"a number for a short last note of another voice",
         {Start(5) + Note("C5", 10, "half") + Direction(Tag("words", 18), Tag("offset", -1) + Tag("sound tempo='18'"))},
         usualTempo + "1.2.8:(tempo 18)"},
        {"words that lead back from the end of their bar",
         {Start(1) + half + Direction(Tag("words", "Fine")), half + Direction(Tag("words", "M. D. C."))},
         usualTempo + "1.3:Fine 2.3:M. D. C."},
        {"chord symbols, two of them over a long note",
         {Start(1, Time("4", 4)) + Harmony("C", "major") + quarter + Harmony("A", "minor") + quarter +
          Harmony("F", "major") + Harmony("G", "dominant") + half},
         usualTempo + "1.1:C 1.2:A 1.3:F 1.4:G"},
        {"two hairpins at one long note",
         {Start(1, Time("4", 4)) + wedge("crescendo") + Note("C5", 4, "whole") +
          Direction(Tag("wedge type='stop'"), Tag("offset", -2)) +
          Direction(Tag("wedge type='diminuendo'"), Tag("offset", -2)) + wedge("stop")},
         usualTempo + "1.1:crescendo 1.3:stop* 1.3:diminuendo* 1.5:stop"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        ASSERT_TRUE(Import(Score({row.measures})));
        const Text file = Export();
        EXPECT_EQ(ListSigns(file), row.signs);
        // The first wedge of a file has to be a start. A place of npos means that the row has no
        // wedge.
        const size_t firstWedge = file.find("<wedge ");
        EXPECT_TRUE(firstWedge == Text::npos || firstWedge != file.find("<wedge type=\"stop\""))
            << "Programs do not look for the start behind the end.";
        ASSERT_TRUE(Import(file));
        // The second list is compared with the row and not with the first export, so a sign that
        // doubles or moves only when this program reads its own file is found as well.
        EXPECT_EQ(ListSigns(Export()), row.signs) << "the second time";
    }
}

TEST_F(MusicXml, ABeamWithoutItsEndStopsBeforeTheNextNoteThatHasNone)
{
    // The beam begins and goes on, but no note ends it.
    const Text beamed = Note("C5", 1, "eighth", Beam("begin")) + Note("A4", 1, "eighth", Beam("continue"));
    ASSERT_TRUE(Import(
        Score({{Start(2) + beamed + Note("C5", 2, "quarter"), Note("B4", 4, "half"),
                Note("E5", 2, "quarter") + Note("r", 1, "eighth") + Note("C5", 1, "eighth", Beam("continue"))}})));
    const CStaff& staff = *document->GetScore().GetParts().front()->GetSystemManager().GetStaff(0);
    // One beam for the two eighths of the first bar. The quarter behind them cannot have one, so
    // the beam closes before it. The last eighth says that it continues a beam, but none is open
    // by then, so it gets none.
    ASSERT_EQ(staff.GetSpanners().size(), 1U);
    EXPECT_EQ(staff.GetMeasure(0)->CollectVerticalEvents()[1]->CollectVoices()[0]->HasBeam(), true);
    EXPECT_EQ(staff.GetMeasure(2)->CollectVerticalEvents()[2]->CollectVoices()[0]->HasBeam(), false);
}

TEST_F(MusicXml, ThePedalIsLetGoOnTheStaffThatShowsItsStart)
{
    const Text upper = Note("C5", 2, "half", Tag("staff", 1));
    const Text lower = Note("C3", 2, "half", Tag("staff", 2), 5);
    // The file presses the pedal under the lower staff and lets it go under the upper one.
    const Text press = Direction(Tag("pedal type='start'"), Tag("staff", 2));
    const Text release = Direction(Tag("pedal type='stop'"), Tag("staff", 1));
    ASSERT_TRUE(Import(Score({{Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + upper +
                                   Backup(2) + press + lower + release,
                               upper + Backup(2) + press + lower, upper + Backup(2) + release + lower}})));
    for (int bar = 0; bar < 3; ++bar) {
        const auto countPedals = [&](int staff) {
            const auto& chunks = Manager().GetStaff(staff)->GetMeasure(bar)->GetChunks();
            return std::count_if(chunks.begin(), chunks.end(),
                                 [](const auto& chunk) { return chunk->tag == tags::Pedal; });
        };
        EXPECT_EQ(countPedals(0), 0) << bar;
        // The first bar has both signs, the second only the press and the third only the release.
        // All are counted on the lower staff, and the upper one has none.
        EXPECT_EQ(countPedals(1), bar == 0 ? 2 : 1) << bar;
    }
}

TEST_F(MusicXml, BothHandsOfAPianoFollowTheDynamics)
{
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    // A second treble clef for the left hand is still a piano, so the clef must not decide who
    // follows the mark.
    for (const Text& clefOfLeftHand : {Clef("F", 4, 2), Clef("G", 2, 2)}) {
        const Text music = Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + clefOfLeftHand) +
                           Direction(Tag("dynamics", Tag("p")), upper) + Note("C5", 2, "half", upper) + Backup(2) +
                           Note("C3", 2, "half", lower, 5);
        ASSERT_TRUE(Import(Score({{music}})));
        EXPECT_EQ(ListVelocities(0), ListVelocities(1));
        // Equal velocities alone would also be found if neither hand had heard the mark. The sum
        // makes an int of the constant, as the list holds ints.
        EXPECT_NE(ListVelocities(0), std::vector{CNoteBaseChunk::DefaultVelocity + 0});
    }
}

TEST_F(MusicXml, SlursLeadFromOneHandOfAPianoToTheOther)
{
    const auto slur = [](const Text& end) { return Notations(Tag("slur type='" + end + "'")); };
    const auto slurred = [&](const char* pitch, int hand, const char* end) {
        // The hands are told apart by their staff and by their voice, 4 for the first one and 8
        // for the second.
        return Note(pitch, 1, "quarter", Tag("staff", hand) + slur(end), 4 * hand);
    };
    const auto rest = [](int hand) { return Note("r", 1, "quarter", Tag("staff", hand), 4 * hand); };
    const auto beamed = [](const char* pitch, int hand, const char* beam, const Text& more = "", int voice = 1) {
        return Note(pitch, 1, "eighth", Tag("staff", hand) + Beam(beam) + more, voice);
    };
    const Text hands = Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2);
    const Text piano = Start(1, Time("2", 4), hands);
    const Text eighths = Start(2, Time("2", 4), hands);
    const Text bass = Note("C3", 4, "half", Tag("staff", 2), 5);
    // The expected ends are sorted by their text and not by their time, since they are collected
    // in a set. "C3 stop, C5 start, " is a slur from C5 to C3.
    const std::pair<Measures, Text> rows[] = {
        {{piano + slurred("C5", 1, "start") + rest(1) + Backup(2) + rest(2) + slurred("C3", 2, "stop")},
         "C3 stop, C5 start, "},
        {{piano + rest(1) + slurred("C5", 1, "stop") + Backup(2) + slurred("C3", 2, "start") + rest(2)},
         "C3 start, C5 stop, "},
        {{piano + rest(1) + slurred("C5", 1, "start") + Backup(2) + rest(2) + rest(2),
          rest(1) + rest(1) + Backup(2) + slurred("C3", 2, "stop") + rest(2)},
         "C3 stop, C5 start, "},
        // The last chord is tied to the next bar, so the first one changes over with its beam and what that is tied to.
        {{eighths + beamed("F3", 2, "begin", slur("start")) + beamed("F4", 1, "end", Tie("start")) +
              Note("F4", 1, "eighth", Tag("staff", 1) + Tie("stop")) +
              Note("D5", 1, "eighth", Tag("staff", 1) + slur("stop") + Tie("start")) + Backup(4) + bass,
          Note("D5", 4, "half", Tag("staff", 1) + Tie("stop"))},
         "D5 stop, F3 start, "},
        {{eighths + beamed("E3", 2, "begin", slur("start")) + beamed("G4", 1, "continue") +
              beamed("A4", 1, "continue") + beamed("B4", 1, "end") + Backup(4) + bass,
          beamed("C5", 1, "begin", slur("stop")) + beamed("D5", 1, "end") + Backup(2) + bass},
         "C5 stop, E3 start, "},
        // On one staff it leads from the lower of two voices to the other.
        {{eighths + Note("F4", 2, "quarter", Tag("staff", 1)) +
          Note("A4", 2, "quarter", Tag("staff", 1) + slur("stop")) + Backup(4) +
          Note("D4", 4, "half", Tag("staff", 1) + slur("start"), 2)},
         "A4 stop, D4 start, "},
    };
    for (const auto& [measures, ends] : rows) {
        ASSERT_TRUE(Import(Score({measures})));
        // The rounds build on one another: the score is examined as it was imported, then after it
        // was saved and opened, then with a copy of its bars in front. A slur between staves names
        // its notes, and each of these ways could lose that link.
        for (const Text& how : {Text("imported"), Text("reopened"), Text("copied")}) {
            if (how == "reopened")
                Reopen();
            if (how == "copied")
                CopyToFront();
            CVXXmlDocument file;
            ASSERT_TRUE(file.LoadFile(MakeFile(Export())));
            std::set<Text> found;
            bool hasBegun = false;
            // After the copy the file has twice as many bars. Only the first ones are read, which
            // are the copy.
            size_t barsLeft = measures.size(); // the copy
            for (const CVXXmlElement& measure : *file.GetRoot()->FindChild("part")) {
                if (barsLeft-- == 0)
                    break;
                for (const CVXXmlElement& note : measure) {
                    const CVXXmlElement* notations = note.FindChild("notations");
                    const CVXXmlElement* slur = notations == nullptr ? nullptr : notations->FindChild("slur");
                    const CVXXmlElement* pitch = note.FindChild("pitch");
                    // A stop that comes in the file before any start is lost by other programs, so
                    // the voice with the start has to be written first, or the slur be turned
                    // round.
                    hasBegun |= slur != nullptr && slur->GetAttribute("type") == "start";
                    EXPECT_TRUE(hasBegun || slur == nullptr) << "other programs lose a slur that ends first";
                    if (slur != nullptr && pitch != nullptr)
                        found.insert(Text(pitch->GetChildText("step")) + Text(pitch->GetChildText("octave")) + " " +
                                     Text(slur->GetAttribute("type")) + ", ");
                }
            }
            // Joins the sorted ends to one text. A slur that was lost gives an empty one.
            EXPECT_EQ(std::accumulate(found.begin(), found.end(), Text()), ends) << how;
        }
    }
}

TEST_F(MusicXml, AnAltoStaysTheSecondVoiceWhereTheSopranoPausesUnseen)
{
    const Text alto = Note("E4", 4, "whole", "", 2), both = Note("C5", 4, "whole") + Backup(4) + alto;
    Text hiddenRest = Note("r", 4, "whole");
    hiddenRest.insert(5, " print-object='no'");
    // The upper voice may be missing in three ways: not written at all, passed over with a
    // forward, or with a hidden rest.
    for (const Text& alone :
         {alto, Tag("forward", Tag("duration", 4)) + Backup(4) + alto, hiddenRest + Backup(4) + alto}) {
        ASSERT_TRUE(Import(Score({{Start(1) + both, alone, Note("D5", 4, "whole")}})));
        const CStaff& staff = *Manager().GetStaff(0);
        const CVerticalEventChunk& event = *staff.GetMeasure(1)->CollectVerticalEvents().front();
        // Index 1 is the second voice. It keeps its place, and with it the direction of its stems,
        // although it is the only one in the bar. The next bar has a single voice again and no
        // trace of the second.
        ASSERT_NE(event.GetVoiceChunk(1), nullptr) << alone;
        EXPECT_TRUE(event.GetVoiceChunk(1)->HoldsNotes()) << alone;
        EXPECT_FALSE(staff.GetMeasure(2)->HasVoice(1));
    }
    // A voice that only stands in for the first one here and there is none of another player.
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 4, "whole"), Note("C5", 4, "whole"), Note("C5", 4, "whole"),
                               Note("C5", 4, "whole"), alto}})));
    EXPECT_TRUE(Manager().GetStaff(0)->GetMeasure(4)->HasVoice(0));
}

/// A staff has four voices. Other programs take a voice for one of the staff on which most of its notes and rests
/// stand.
TEST_F(MusicXml, RestsAroundNotesThatVisitAStaffMakeNoVoiceElsewhere)
{
    const auto note = [](const char* pitch, int staff, int voice, const Text& slur = "") {
        return Note(pitch, 1, "quarter", Tag("staff", staff) + slur, voice);
    };
    const auto slur = [](const Text& end) { return Notations(Tag("slur type='" + end + "'")); };
    // The slur leads from the right hand's C5 to E3 of the left hand, which ties the hands
    // together without moving any note.
    ASSERT_TRUE(
        Import(Score({{Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + note("r", 1, 1) +
                       note("C5", 1, 1, slur("start")) + note("r", 1, 1) + note("r", 1, 1) + Backup(4) +
                       note("C3", 2, 5) + note("D3", 2, 5) + note("E3", 2, 5, slur("stop")) + note("F3", 2, 5)}})));
    CVXXmlDocument file;
    ASSERT_TRUE(file.LoadFile(MakeFile(Export())));
    // Collects for each voice of the file the staves on which it has notes and rests. Three voices
    // are expected, each with a single staff, so that other programs cannot put one on the wrong
    // staff.
    std::map<Text, std::set<Text>> stavesOfVoices;
    for (const CVXXmlElement& element : *file.GetRoot()->FindChild("part")->FindChild("measure")) {
        if (element.name == "note")
            stavesOfVoices[Text(element.GetChildText("voice"))].insert(Text(element.GetChildText("staff")));
    }
    EXPECT_EQ(stavesOfVoices.size(), 3);
    for (const auto& [voice, staves] : stavesOfVoices)
        EXPECT_EQ(staves.size(), 1) << voice;
}

/// Where durations are rounded, other programs lose pedals and hairpins up to the end of the piece.
TEST_F(MusicXml, RunsOfManyKindsFillTheirBarsExactly)
{
    // This number can be divided by 18, 35, 11 and 13 once it is doubled for the half note of the
    // bar: 1441440 / 35 = 41184. The file itself has no rounding, so whatever is missing at the
    // end of a bar comes from the export.
    constexpr int Quarter = 720720;
    Measures bars;
    for (const int count : {18, 35, 11, 13}) {
        // So many notes take the time of 32 notes of a 64th, which is a half.
        const Text ratio = Tag("time-modification", Tag("actual-notes", count) + Tag("normal-notes", 32));
        bars.push_back(bars.empty() ? Start(Quarter) : "");
        for (int note = 0; note < count; ++note)
            bars.back() += Note("C5", 2 * Quarter / count, "64th", ratio);
    }
    ASSERT_TRUE(Import(Score({bars})));
    // A forward would be the gap that rounding leaves at the end of a bar.
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("<forward>")));
}

TEST_F(MusicXml, ARunWhoseNotesAreRoundedStaysInOneVoice)
{
    const Text ratio = Tag("time-modification", Tag("actual-notes", 11) + Tag("normal-notes", 6));
    Text run = Start(480, Time("3", 4));
    // 1440 units for 11 notes are about 130.9 each. The file writes 130 and adds a unit after
    // every second note, and 5 after the last: 1430 + 5 + 5 = 1440. These small gaps must not be
    // taken for rests or for another voice.
    for (int note = 0; note < 11; ++note) // 130 and 10/11 each
        run += Note("C5", 130, "eighth", ratio) + Forward(note < 10 ? note % 2 : 5);
    ASSERT_TRUE(Import(Score({{run}})));
    // One event for each note, so no gap has become an event of its own.
    EXPECT_EQ(Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents().size(), 11);
    EXPECT_FALSE(Manager().GetStaff(0)->HasVoice(1));
}

/// Other programs take one of two notes out of a voice that has both at once.
TEST_F(MusicXml, ANoteOnTheStaffOfTheOtherHandStaysInItsVoice)
{
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    const Text bass = Note("C3", 1, "quarter", lower, 5);
    // The tie leads from the upper staff to the same pitch on the lower one, while the left hand
    // has notes at both times.
    ASSERT_TRUE(Import(Score({{Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) +
                               Note("C4", 1, "quarter", upper + Tie("start")) +
                               Note("C4", 1, "quarter", lower + Tie("stop")) + Backup(2) + bass + bass}})));
    // The second note is written on staff 2 but keeps voice 1, so it does not clash with the voice
    // of the left hand.
    EXPECT_THAT(Reduce(Export()), testing::HasSubstr("tie stop=\nvoice=1\ntype=quarter\nstem=up\nstaff=2\n"));
}

TEST_F(MusicXml, ALoneNoteThatEndsARunOnTheOtherHandsStaffStaysWithItsHand)
{
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    const auto eighth = [](const char* pitch, const Text& more, int voice = 1) {
        return Note(pitch, 1, "eighth", more, voice);
    };
    // The beam goes from the right hand's staff down to the other one.
    const Text run = eighth("C4", upper + Beam("begin")) + eighth("B3", lower + Beam("continue")) +
                     eighth("A3", lower + Beam("end"));
    Text melody;
    for (int note = 0; note < 4; ++note)
        melody += Note("C5", 2, "quarter", upper);
    const Text bass = Backup(8) + Note("C2", 8, "whole", lower, 5);
    // The first bar shows what each hand usually does. In the second bar a lone G3 follows the
    // run, still on the lower staff. In the third one two quarters stand there before the melody
    // comes back.
    ASSERT_TRUE(Import(Score(
        {{Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + melody + bass,
          run + eighth("G3", lower) + Note("r", 1, "eighth", upper) + run + bass,
          Note("F3", 2, "quarter", lower) + Note("E3", 2, "quarter", lower) + Note("C5", 4, "half", upper) + bass}})));
    // The keys of all stems in the measure that owns them, which need not be the staff on which
    // they are shown.
    const auto listKeys = [&](int staff, int bar) {
        std::vector<int> keys;
        for (const CVerticalEventChunk* event : Manager().GetStaff(staff)->GetMeasure(bar)->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems())
                keys.push_back(stem->GetFirstNote()->GetMidiKey());
        }
        return keys;
    };
    // G3, key 55, still belongs to the right hand after the first run. In the next bar F3, key 53,
    // ends the second run and does so too, but the E3 behind it is the left hand's, beside its C2,
    // key 36.
    EXPECT_THAT(listKeys(0, 1), testing::ElementsAre(60, 59, 57, 55, 60, 59, 57));
    EXPECT_THAT(listKeys(0, 2), testing::ElementsAre(53, 72)) << "the next note is no longer the run's";
    EXPECT_THAT(listKeys(1, 2), testing::UnorderedElementsAre(36, 52));
}

TEST_F(MusicXml, GraceNotesUnderABeamSoundBeforeTheBeatAgainIfTheyDid)
{
    // A slash means that the notes come before the beat: the quarter is shortened to 108 ticks,
    // and each grace note has 6, so that G4 begins on time at 120. Without it they begin on the
    // beat with 5 each and take 10 ticks from G4.
    const std::pair<const char*, const char*> rows[] = {{"yes", "0+108:60 108+6:64 114+6:65 120+120:67"},
                                                        {"no", "0+120:60 120+5:64 125+5:65 130+110:67"}};
    for (const auto& [slash, sounds] : rows) {
        Text music = Note("C4", 1, "quarter") + Note("E4", 0, "32nd", Beam("begin")) +
                     Note("F4", 0, "32nd", Beam("end")) + Note("G4", 1, "quarter");
        const Text with = Text("<grace slash='") + slash + "'>";
        // Replaces the start of each grace note and goes on behind the new text.
        for (size_t at = 0; (at = music.find("<grace>", at)) != Text::npos; at += with.size())
            music.replace(at, std::strlen("<grace>"), with);
        ASSERT_TRUE(Import(Score({{Start(1) + music}})));
        EXPECT_EQ(ListSounds(), sounds);
        ASSERT_TRUE(Import(Export()));
        EXPECT_EQ(ListSounds(), sounds) << "after saving";
    }
}

TEST_F(MusicXml, ACrescendoIsHeardAlsoWhereTheFileCountsItsWordAmongTheDynamics)
{
    const Text quarter = Note("C5", 1, "quarter");
    // Some files write the word among the dynamics instead of as words. Both have to be heard in
    // the same way.
    for (const Text& word : {Tag("words", "cresc."), Tag("dynamics", Tag("other-dynamics", "cresc."))}) {
        ASSERT_TRUE(
            Import(Score({{Start(1) + Direction(Tag("dynamics", Tag("p"))) + Direction(word) + quarter + quarter,
                           quarter + quarter, Direction(Tag("dynamics", Tag("f"))) + quarter + quarter}})));
        const std::vector<int> velocities = ListVelocities(0);
        // From the p to the f no note may be softer than the one before, and the third one must be
        // louder than the first. Equal velocities would pass the first check, but not the second.
        EXPECT_TRUE(std::is_sorted(velocities.begin(), velocities.end())) << word;
        EXPECT_GT(velocities[2], velocities[0]) << word;
    }
}

TEST_F(MusicXml, ARitardandoIsHeardUntilTheNextTempoOrTheEnd)
{
    const auto word = [](const char* text, const Text& more = "") { return Direction(Tag("words", text), more); };
    const Text quarter = Note("C5", 1, "quarter"), half = Note("C5", 2, "half");
    const Text rit = quarter + word("rit.") + quarter;
    const Text slower = word("Adagio", Tag("sound tempo='80'"));
    const Text dashes = Tag("direction", Tag("direction-type", Tag("words", "molto rall. e dim.")) +
                                             Tag("direction-type", Tag("dashes type='start'")));
    // Plain bars that give the piece a length. The word lasts up to the next tempo, or to the end
    // if that is near enough, so rows without a next tempo differ by how much follows.
    const auto repeat = [&](int count) { return Measures(static_cast<size_t>(count), half); };
    const auto join = [](Measures first, const Measures& second) {
        first.insert(first.end(), second.begin(), second.end());
        return first;
    };
    // The slowing is divided into ten equal parts, with a step at the end of each of the first
    // nine. From 120 to 720 a part has 60 ticks, so the first step is at 180 and the ninth at 660.
    // Within its bar, from 120 to 240, they are at 132 and 228.
    const struct
    {
        const char* name;
        Measures bars;
        // It slows from 100 down to 50, or to the next tempo if that is slower than the one
        // before: 80 for the row with the Adagio. An empty text means that nothing is slowed,
        // because the words deny it or the file gives a tempo of its own.
        const char* change; ///< Its first step and its last two, with their times.
    } cases[] = {
        {"up to \"a tempo\"", join({rit, half, half, word("a tempo") + half}, repeat(6)), "180:95 660:50 720:100"},
        {"up to \"p a tempo\"",
         join({rit, half, half, Direction(Tag("dynamics", Tag("p") + Tag("other-dynamics", "  a tempo."))) + half},
              repeat(6)),
         "180:95 660:50 720:100"},
        {"beside a dynamic",
         join({quarter + word("p rit.") + quarter, half, half, word("f a tempo") + half}, repeat(6)),
         "180:95 660:50 720:100"},
        {"up to the end", join(repeat(3), {rit, half}), "876:95 1164:50 1200:100"},
        {"in its bar", join({rit}, repeat(8)), "132:95 228:50 240:100"},
        {"up to a slower tempo", join({rit, half, slower + half}, repeat(6)), "156:98 444:80 480:100"},
        {"as long as its dashes",
         join({dashes + half, quarter + Direction(Tag("dashes type='stop'")) + quarter}, repeat(6)),
         "36:95 324:50 360:100"},
        {"none", join({word("senza rit.") + half}, repeat(6)), ""},
        {"that the file plays", join({word("rit.", Tag("sound tempo='60'")) + half}, repeat(6)), ""},
    };
    // Takes the tempo events that were made from a sign that lasts, and leaves out the ordinary
    // ones. Fewer than three are no gradual change.
    const auto findChange = [&] {
        document->GetMidi().AttachScore(&document->GetScore());
        QStringList steps;
        for (CMidiTrackEvent* event : document->GetMidi().GetFirstTrack()->CollectEvents()) {
            if (event->IsMeta(meta::Tempo) && event->GetGeneratingGroup() != nullptr)
                steps += QStringLiteral("%1:%2")
                             .arg(event->GetAbsoluteTime())
                             .arg(static_cast<CMidiTempo*>(event)->GetBpm());
        }
        return steps.size() < 3 ? Text() : (steps.mid(0, 1) + steps.mid(steps.size() - 2)).join(u' ').toStdString();
    };
    for (const auto& row : cases) {
        Measures bars = row.bars;
        bars.front() = Start(1) + bars.front();
        ASSERT_TRUE(Import(Score({bars})));
        EXPECT_EQ(findChange(), row.change) << row.name;
        // The words must still work after an export, and not be joined by the tempos that were
        // played for them.
        ASSERT_TRUE(Import(Export()));
        EXPECT_EQ(findChange(), row.change) << row.name << ", saved";
    }
}

TEST_F(MusicXml, StemsOfTwoVoicesLeadApartWhateverTheFileSays)
{
    const auto stem = [](const char* direction) { return Tag("stem", direction); };
    // One letter for each stem of the export, all of the first voice before those of the second.
    // In the first row the file has both voices with stems upwards, and the lower one is turned:
    // "udd".
    const struct
    {
        const char* name;
        Text music;
        const char* stems; ///< Up or down, voice after voice.
    } cases[] = {
        {"a melody over another voice",
         Note("E5", 4, "half", stem("up")) + Backup(4) + Note("r", 2, "quarter", "", 2) +
             Note("A4", 1, "eighth", stem("up") + Beam("begin"), 2) +
             Note("B4", 1, "eighth", stem("up") + Beam("end"), 2),
         "udd"},
        {"an upper voice that goes on alone",
         Note("E5", 2, "quarter", stem("down")) + Note("F5", 2, "quarter", stem("down")) + Backup(4) +
             Note("A4", 1, "eighth", stem("down"), 2) + Note("B4", 1, "eighth", stem("down"), 2),
         "uudd"},
        {"one chord of two hands", Note("E5", 4, "half", stem("up")) + Backup(4) + Note("A4", 4, "half", stem("up"), 2),
         "uu"},
        {"two above a third",
         Note("E5", 4, "half", stem("up")) + Backup(4) + Note("B4", 2, "quarter", stem("up"), 2) +
             Note("C5", 2, "quarter", stem("up"), 2) + Backup(4) + Note("F4", 4, "half", stem("down"), 3),
         "uuud"},
    };
    for (const auto& row : cases) {
        ASSERT_TRUE(Import(Score({{Start(2) + row.music}})));
        const Text written = Export();
        Text stems;
        // Goes from stem to stem and takes the first letter of the direction, u or d.
        for (size_t at = written.find("<stem>"); at != Text::npos; at = written.find("<stem>", at + 1))
            stems += written[at + std::strlen("<stem>")];
        EXPECT_EQ(stems, row.stems) << row.name;
    }
}

TEST_F(MusicXml, AHandThatPlaysOnTheOtherStaffLeavesNoRestAndTakesNoVoiceThere)
{
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    // Goes back after each note, so the notes that are joined all begin with the bar.
    const auto half = [](const char* pitch, const Text& staff, int voice) {
        return Note(pitch, 2, "half", staff, voice) + Backup(2);
    };
    // In the second bar the left hand plays on the upper staff, and in the third one a voice of
    // the right hand stands on the lower one.
    const Text melody = half("C5", upper, 1);
    ASSERT_TRUE(Import(Score({{Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + melody +
                                   half("G4", upper, 2) + half("G3", lower, 5) + half("C2", lower, 6),
                               melody + half("G4", upper, 2) + half("C4", upper, 5),
                               melody + half("C4", lower, 2) + half("G3", lower, 5) + half("C2", lower, 6)}})));
    const CStaff& left = *Manager().GetStaff(1);
    ASSERT_NE(left.GetMeasure(1)->GetWholeMeasureRest(), nullptr);
    // The lower staff has nothing in the second bar, which needs a rest for the score but not for
    // the reader, so it is hidden.
    EXPECT_TRUE(left.GetMeasure(1)->GetWholeMeasureRest()->IsHidden());
    std::vector<int> keys;
    for (const CDurationChunk* chunk : left.GetMeasure(2)->CollectVerticalEvents().front()->CollectVoices())
        keys.push_back(chunk->GetFirstNote()->GetMidiKey());
    // The left hand's own voices come first, G3 and C2, and the visitor C4 comes behind them. It
    // must not take the place of either.
    EXPECT_THAT(keys, testing::ElementsAre(55, 36, 60));
}

TEST_F(MusicXml, AMordentIsWrittenByTheNoteThatItGoesTo)
{
    // MusicXML uses the two names the other way round: what goes to the upper note is called
    // inverted there. Each kind is listed with the accidental on the side to which it goes.
    const std::tuple<ArticulationKind, uint8_t StemArticulations::*, Text> rows[] = {
        {ArticulationKind::Mordent, &StemArticulations::upperAccidental, "<inverted-mordent"},
        {ArticulationKind::InvertedMordent, &StemArticulations::lowerAccidental, "<mordent"},
    };
    for (const auto& [kind, accidental, element] : rows) {
        ASSERT_TRUE(Import(Score({{Start(1) + Note("C4", 4, "whole")}})));
        auto& stem = *Manager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectStems().front();
        // The accidental is set through a pointer to the member, so that one loop can test both
        // sides.
        StemArticulations marks = stem.GetArticulations().With(kind, true);
        marks.*accidental = CNoteChunk::Sharp;
        stem.SetArticulations(marks);
        const Text file = Export();
        EXPECT_THAT(file, testing::HasSubstr(element));
        EXPECT_THAT(file, testing::HasSubstr(">sharp</accidental-mark>"));
    }
}

TEST_F(MusicXml, TheDefaultTempoIsHeardElsewhereToo)
{
    const Measures part = {Start(1) + Note("C5", 4, "whole")};
    // The tempo is kept in the beats of its note value: 35 halves are 70 quarters, which is what
    // the file has to say.
    const std::pair<DefaultTempo, int> rows[] = {{DefaultTempo(), 100}, {{duration::Half, 0, 35}, 70}};
    for (const auto& [tempo, quarters] : rows) {
        ASSERT_TRUE(Import(Score({part, part})));
        // The setting belongs to the score and is no sign in it. Both players share it, and it
        // must be written once.
        document->GetScore().SetDefaultTempo(tempo);
        const Text file = Export();
        EXPECT_EQ(ListSigns(file), "1.1:(tempo " + std::to_string(quarters) + ")");
        ASSERT_TRUE(Import(file));
        EXPECT_EQ(document->GetScore().GetDefaultQuarterTempo(), quarters);
        // It comes back as the setting and not as a mark at the first bar, because a mark would
        // win over later changes of the setting.
        EXPECT_EQ(Manager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::TempoMark), nullptr)
            << "it would stand in the way of the setting";
        EXPECT_EQ(Export(), file);
    }
}

TEST_F(MusicXml, MetronomeMarksKeepTheirFigures)
{
    // The beats are eighths, so the tempo in quarters is half of them: 22 give 11, 208 give 104,
    // and 560 give 280. None may be cut to a usual range.
    for (const int beats : {22, 208, 560}) {
        Text file =
            Score({{Start(1) + Direction(Tag("metronome", Tag("beat-unit", "eighth") + Tag("per-minute", beats))) +
                    Note("C5", 2, "half")}});
        for (const char* when : {"read", "read again"}) {
            ASSERT_TRUE(Import(file));
            const auto* mark = static_cast<const CTempoMarkChunk*>(
                Manager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::TempoMark));
            ASSERT_NE(mark, nullptr);
            EXPECT_EQ(mark->GetBeatsPerMinute(), beats) << when;
            EXPECT_EQ(mark->GetTempo(), beats / 2) << when;
            file = Export();
        }
    }
}

TEST_F(MusicXml, AnApproximateTempoKeepsItsFigure)
{
    // The first number in the text counts, so "120-126" gives 120. A fraction is rounded, 72.5 to
    // 73. A text without a number gives 120.
    for (const auto& [text, beats] : {std::pair("c. 96", 96), {"120-126", 120}, {"72.5", 73}, {"fast", 120}}) {
        ASSERT_TRUE(Import(
            Score({{Start(1) + Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", text))) +
                    Note("C5", 2, "half")}})));
        const CMeasureChunk* mark = Manager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::TempoMark);
        EXPECT_EQ(static_cast<const CTempoMarkChunk&>(*mark).GetTempo(), beats) << text;
    }
}

TEST_F(MusicXml, AMetronomeMarkWithoutAFigureChangesNoTempoUnlessItsWordsDo)
{
    // A half note with nothing behind it, as a file has it when the figure could not be read.
    const Text empty = Tag("metronome", Tag("beat-unit", "half") + Tag("per-minute"));
    // The mark stands between two words of the same direction.
    const auto among = [&](const Text& before, const Text& after) {
        return Tag("direction", Tag("direction-type", Tag("words", before)) + Tag("direction-type", empty) +
                                    Tag("direction-type", Tag("words", after)));
    };
    const Text opening = Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 60)));
    // Alone in the second bar the empty mark says nothing and is not written. Among words the
    // figure is in the text behind it: "ca. 54" for a half gives 108 quarters, and the whole is
    // written as words with the sign of the note.
    const std::pair<Text, Text> rows[] = {
        {Direction(empty), "1.1:metronome"},
        {among("Rasch (", "ca. 54)"), "1.1:metronome 2.1:Rasch (\U0001D15E = ca. 54) 2.1:(tempo 108)"},
    };
    for (const auto& [mark, signs] : rows) {
        ASSERT_TRUE(Import(Score({{Start(1) + opening + Note("C5", 2, "half"), mark + Note("D5", 2, "half")}})));
        EXPECT_EQ(ListSigns(Export()), signs);
    }
}

TEST_F(MusicXml, AMetronomeMarkWithoutAFigureHasThatOfItsSound)
{
    ASSERT_TRUE(Import(
        Score({{Start(1) +
                Direction(Tag("metronome", Tag("beat-unit", "half") + Tag("per-minute")), Tag("sound tempo='48'")) +
                Note("C5", 2, "half")}})));
    const CMeasureChunk* mark = Manager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::TempoMark);
    // The sound counts quarters and the mark halves, so 48 becomes 24.
    EXPECT_EQ(static_cast<const CTempoMarkChunk&>(*mark).GetBeatsPerMinute(), 24);
}

TEST_F(MusicXml, ChordSymbolsLeaveOnTheirBeats)
{
    const Text chords = Harmony("C", "major") + Harmony("F", "major");
    // The first bar has two chords at the same time over one whole note. In the second one a chord
    // comes after a dotted quarter rest.
    ASSERT_TRUE(Import(Score({{Start(2, Time("4", 4)) + chords + Note("C5", 8, "whole"),
                               Note("r", 3, "quarter.") + Harmony("G", "major") + Note("D5", 5, "half"),
                               chords + Note("C5", 8, "whole")}})));
    // Ends with the last chord symbol of the third bar, which is then moved to the end of the bar,
    // as a user might drag it.
    CMeasureChunk* beforeBarline = nullptr;
    for (const auto& chunk : Manager().GetStaff(0)->GetMeasure(2)->GetChunks())
        beforeBarline = chunk->tag == tags::GuitarChord ? chunk.get() : beforeBarline;
    beforeBarline->SetPosition(MeasureWidth - 1);
    CVXXmlDocument file;
    ASSERT_TRUE(file.LoadFile(MakeFile(Export())));
    Text times;
    double quarter = 1;
    for (const CVXXmlElement& measure : *file.GetRoot()->FindChild("part")) {
        double now = 0;
        for (const CVXXmlElement& element : measure) {
            // A chord's time is where it stands in the file and its offset together. Either may be
            // missing.
            const auto numberIn = [&](const char* name) { return std::atof(Text(element.GetChildText(name)).c_str()); };
            if (element.name == "attributes" && element.FindChild("divisions") != nullptr)
                quarter = numberIn("divisions");
            if (element.name == "harmony")
                times += QString::number((now + numberIn("offset")) / quarter).toStdString() + " ";
            now += element.name == "backup" ? -numberIn("duration") : numberIn("duration");
        }
    }
    // Two chords over a whole note share it, at 0 and 2. The one after the rest stands at 3 / 2 =
    // 1.5. The one that was moved to the barline is written on the last beat, at 3, not at the end
    // of the bar.
    EXPECT_EQ(times, "0 2 1.5 0 3 ");
}

TEST_F(MusicXml, ALongRemarkUnderATempoIsNoPartOfIt)
{
    // Two lines in one direction with one tempo. The first names the tempo and the second is a
    // remark that is too long for a name.
    const Text words = "Adagio sostenuto\nSi deve suonare tutto questo pezzo delicatissimamente";
    ASSERT_TRUE(
        Import(Score({{Start(1) + Direction(Tag("words", words), Tag("sound tempo='44'")) + Note("C5", 2, "half")}})));
    const CMeasure& bar = *Manager().GetStaff(0)->GetMeasure(0);
    const CMeasureChunk* tempo = bar.FindChunkByTag(tags::TempoSymbol);
    ASSERT_NE(tempo, nullptr);
    // The words are divided: the first line becomes the tempo sign, the second a text of its own.
    EXPECT_EQ(static_cast<const CTempoSymbolChunk*>(tempo)->GetName(), CString("Adagio sostenuto"));
    const CMeasureChunk* remark = bar.FindChunkByTag(tags::Text);
    ASSERT_NE(remark, nullptr);
    EXPECT_EQ(static_cast<const CTextChunk*>(remark)->GetTextData().GetLine(0).substr(0, 7), U"Si deve");
}

TEST_F(MusicXml, ChordNamesAreAsShortAsInTheFile)
{
    // The file may say how a chord is printed besides what kind it is. The same kind is then "m7"
    // or "min7"; an empty text leaves the choice to the score, which writes "min7".
    for (const auto& [text, name] : {std::pair{"m7", "Cm7"}, {"min7", "Cmin7"}, {"", "Cmin7"}}) {
        const Text kind = Tag(Text("kind text='") + text + "'", "minor-seventh");
        const Text chord = Tag("harmony", Tag("root", Tag("root-step", "C")) + kind);
        // A document of its own for each name, so the fixture's one is not used here.
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        ASSERT_TRUE(MusicXMLImporter(own.GetScore(), progress)
                        .Import(building, MakeFile(Score({{Start(1) + chord + Note("C5", 2, "half")}}))));
        const CSystemManager& manager = own.GetScore().GetParts().front()->GetSystemManager();
        const CMeasureChunk* symbol = manager.GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::GuitarChord);
        EXPECT_EQ(static_cast<const CGuitarChordChunk*>(symbol)->BuildDocumentChordName(), CString(name));
    }
}

TEST_F(MusicXml, ChordNamesAreSpeltAsTheFilePrintsThem)
{
    // The degrees are notes that the kind itself does not have, such as the lowered ninth of the
    // seventh chord.
    const Text ninth = Tag("degree", Tag("degree-value", 9) + Tag("degree-alter", -1) + Tag("degree-type", "add"));
    const auto added = [&](int value) {
        return Tag("degree", Tag("degree-value", value) + Tag("degree-alter", 0) + Tag("degree-type", "add"));
    };
    // The names differ in case and order as printed chords do. They have to be kept although
    // several rows have the same kind: "maj7" and "Maj7" are both major sevenths.
    const struct
    {
        const char* text;
        const char* kind;
        Text degree = "";
    } rows[] = {{"m7", "minor-seventh"},
                {"m", "minor"},
                {"maj7", "major-seventh"},
                {"Maj7", "major-seventh"},
                {"+", "augmented"},
                {"7+", "augmented-seventh"},
                {"sus", "suspended-fourth"},
                {"7sus", "suspended-fourth"},
                {"m7b5", "half-diminished"},
                {"7b9", "dominant", ninth},
                {"dim7", "diminished-seventh"},
                {"m69", "minor-sixth", added(9)},
                {"9sus", "suspended-fourth", added(7) + added(9)}};
    // All chords stand in one bar, each before a quarter of its own, so that they keep their order
    // and their places.
    Text music = Start(1);
    for (const auto& row : rows)
        music += Tag("harmony", Tag("root", Tag("root-step", "C")) +
                                    Tag(Text("kind text='") + row.text + "'", row.kind) + row.degree) +
                 Note("C5", 1, "quarter");
    ASSERT_TRUE(Import(Score({{music}})));
    // Goes from symbol to symbol; beginning with a null pointer finds the first one. The ASSERT
    // ends only this lambda, which is enough to keep it from reading a missing symbol.
    const auto expectNames = [&](const CMeasure& measure) {
        const CMeasureChunk* symbol = nullptr;
        for (const auto& row : rows) {
            symbol = measure.FindNextChunkByTag(symbol, tags::GuitarChord);
            ASSERT_NE(symbol, nullptr);
            EXPECT_EQ(static_cast<const CGuitarChordChunk*>(symbol)->BuildDocumentChordName(), CString("C") + row.text);
        }
    };
    expectNames(*Manager().GetStaff(0)->GetMeasure(0));
    // The export is read into a second document, so that the first one stays as it is for
    // comparison.
    CScoreDocument again;
    CEditTransaction building(again, nullptr);
    ASSERT_TRUE(MusicXMLImporter(again.GetScore(), progress).Import(building, MakeFile(Export())));
    expectNames(*again.GetScore().GetParts().front()->GetSystemManager().GetStaff(0)->GetMeasure(0));
}

TEST_F(MusicXml, TheViewMenuDecidesWhetherChordsHaveDiagrams)
{
    // A chord over another bass note, which the library of diagrams does not have.
    const Text overBass = Tag("harmony", Tag("root", Tag("root-step", "B") + Tag("root-alter", -1)) +
                                             Tag("kind", "dominant") + Tag("bass", Tag("bass-step", "A")));
    ASSERT_TRUE(
        Import(Score({{Start(1) + Harmony("C", "major") + Note("C5", 2, "half"), overBass + Note("C5", 2, "half")}})));
    const auto appearanceIn = [&](int bar) {
        const CMeasureChunk* symbol = Manager().GetStaff(0)->GetMeasure(bar)->FindChunkByTag(tags::GuitarChord);
        return static_cast<const CGuitarChordChunk*>(symbol)->GetAppearanceInForce();
    };
    // Without a frame in the file the score shows names alone, and the export has no diagrams. The
    // setting changes both at once, also for the chord that has no diagram in the library.
    EXPECT_EQ(appearanceIn(0), setting::ChordNameOnly);
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("<frame")));
    document->SetPageInt(setting::ChordAppearance, setting::ChordNameAndFretboard);
    EXPECT_EQ(appearanceIn(0), setting::ChordNameAndFretboard);
    EXPECT_EQ(appearanceIn(1), setting::ChordNameAndFretboard) << "the library has no diagram for it";
    EXPECT_THAT(Export(), testing::HasSubstr("<frame"));
}

TEST_F(MusicXml, TempoWordsAreHeardAndPlayersDoNotRepeatThem)
{
    const Text mark = Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 60)));
    const Text half = Note("C5", 2, "half");
    const auto word = [&](const char* text) { return Direction(Tag("words", text), Tag("sound tempo='80'")) + half; };
    // Both players have the same mark and the first word, as in files that repeat them for each
    // part. The last word is at the first player only.
    ASSERT_TRUE(Import(Score(
        {{Start(1) + mark + half, word("Andante"), word("a tempo")}, {Start(1) + mark + half, word("Andante")}})));
    const Text file = Export();
    EXPECT_EQ(ListSigns(file), "1.1:metronome 2.1:Andante 2.1:(tempo 80) 3.1:a tempo 3.1:(tempo 80)");
    EXPECT_EQ(file.find("tempo=\"60\""), file.rfind("tempo=\"60\"")) << "the second mark is hidden";

    CMeasureChunk& andante = *Manager().GetStaff(0)->GetMeasure(1)->FindChunkByTag(tags::TempoSymbol);
    // Changes the tempo of the second bar. "a tempo" in the third bar has the same speed as that,
    // so it has to follow to 70 instead of keeping the 80 of the file.
    static_cast<CTempoSymbolChunk&>(andante).SetTempoValue(70);
    EXPECT_THAT(ListSigns(Export()), testing::EndsWith("3.1:(tempo 70)")) << "a tempo follows";

    // The first number, 84, differs from its tempo of 80 and so tells the reader something. The
    // second equals its tempo and is there for playing only, so it is hidden.
    ASSERT_TRUE(
        Import(Score({{Start(1) + word("84"), Direction(Tag("words", "54"), Tag("sound tempo='54'")) + half}})));
    const auto isHidden = [&](int bar) {
        return Manager().GetStaff(0)->GetMeasure(bar)->FindChunkByTag(tags::TempoSymbol)->IsHidden();
    };
    EXPECT_FALSE(isHidden(0));
    EXPECT_TRUE(isHidden(1)) << "a number that is only there to be heard";
    EXPECT_EQ(ListSigns(Export()), "1.1:84 1.1:(tempo 80) 2.1:54 2.1:(tempo 54)");

    // The players disagree here. The first one's mark counts, and the other one's tempo is not
    // written.
    ASSERT_TRUE(Import(Score({{Start(1) + mark + half}, {Start(1) + word("Andante")}})));
    EXPECT_THAT(Export(), testing::HasSubstr("tempo=\"60\""));
    EXPECT_THAT(Export(), testing::Not(testing::HasSubstr("tempo=\"80\""))) << "the word of another player";
}

/// Other programs would show one for each note.
TEST_F(MusicXml, TheMarksOfAChordAreWrittenOnce)
{
    // The second note joins the chord of the first by an element that stands behind its type here.
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 4, "whole") + Note("E5", 4, "whole", Tag("chord"))}})));
    auto& stem = *Manager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectStems().front();
    ASSERT_EQ(stem.GetNotes().size(), 2);
    stem.SetArticulations(stem.GetArticulations().With(ArticulationKind::Staccato, true));
    const Text file = Export();
    // The mark belongs to the stem of both notes and has to be written at a single one. The same
    // place in the second export shows that it is still at that note.
    EXPECT_EQ(file.find("<staccato"), file.rfind("<staccato"));
    ASSERT_TRUE(Import(file));
    EXPECT_EQ(Export().find("<staccato"), file.find("<staccato"));
}

TEST_F(MusicXml, EveryMarkOfAChordIsDrawnWrittenAndReadAgain)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 4, "whole")}})));
    auto& stem = *Manager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectStems().front();
    // The marks without any. Each kind is added to this, so no file has two of them.
    const StemArticulations none = stem.GetArticulations();
    const auto show = [&] { return PagePrinter(document->GetScore(), 100).Render(0); };
    // The file and the picture without a mark. A kind that leaves either unchanged is missing from
    // the code that writes or draws marks.
    const Text plainFile = Export();
    const QImage plainPage = show();
    std::vector<Text> files;
    // Goes through the list of kinds, so a new one is tested without a change here. The messages
    // name the file in which it still has to be entered.
    for (const ArticulationKind kind : CollectMarkKinds()) {
        stem.SetArticulations(none.With(kind, true));
        files.push_back(Export());
        EXPECT_TRUE(files.back() != plainFile) << "kind " << int(kind) << ": MusicXMLNames.h";
        EXPECT_TRUE(IsValid(files.back())) << "kind " << int(kind) << ": written-musicxml.dtd";
        EXPECT_TRUE(show() != plainPage) << "kind " << int(kind) << ": NoteSymbols.cpp";
    }
    // Only now are the files read, as an import replaces the document and with it the stem that
    // the loop above works on.
    for (const Text& file : files) {
        ASSERT_TRUE(Import(file));
        EXPECT_EQ(Reduce(Export()), Reduce(file));
    }
}

TEST_F(MusicXml, WhatStandsAtNotesComesBackToThem)
{
    const auto ornaments = [](const Text& content) { return Notations(Tag("ornaments", content)); };
    const auto technical = [](const Text& content) { return Notations(Tag("technical", content)); };
    // The number joins the waves at both staves into one.
    const Text roll = Notations(Tag("arpeggiate number='1'"));
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    const Text piano = Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2));
    const Text quarter = Note("C5", 1, "quarter"), half = Note("C5", 2, "half");
    // The rows cover fermatas, heads, trills and their lines, slides, breaths, fingers and a chord
    // that is rolled over both hands. A trill's line that goes over a barline is expected to
    // continue at the note between its ends.
    const struct
    {
        Measures measures;
        // The signs are looked for one after the other, so the list also says at which note each
        // of them stands: what follows "step=D" belongs to D or comes after it.
        std::vector<const char*> wanted; ///< in its order
    } rows[] = {
        {{Start(1) + Note("r", 2, "whole", Notations(Tag("fermata type='inverted'"))),
          Note("C5", 2, "half", Notations(Tag("fermata")))},
         {"rest=", "fermata inverted=", "step=C", "fermata upright="}},
        {{Start(1) + Note("C5", 2, "half", Tag("notehead", "x")),
          Note("C5", 2, "half", Tag("notehead filled='yes'", "diamond"))},
         {"notehead=x", "notehead=diamond"}},
        {{Start(1) + Note("C5", 1, "quarter", ornaments(Tag("trill-mark") + Tag("accidental-mark", "flat"))) +
              Note("D5", 1, "quarter", ornaments(Tag("trill-mark") + Tag("wavy-line type='start'"))),
          quarter + Note("D5", 1, "quarter", ornaments(Tag("wavy-line type='stop'")))},
         {"step=C", "trill-mark=", "accidental-mark=flat", "step=D", "trill-mark=", "wavy-line start 1", "step=C",
          "wavy-line continue", "step=D", "wavy-line stop 1"}},
        {{Start(1) + Note("C5", 2, "half", ornaments(Tag("trill-mark"))),
          Note("D5", 2, "half",
               ornaments(Tag("trill-mark") + Tag("wavy-line type='start'") + Tag("wavy-line type='stop'"))),
          half},
         {"step=C", "trill-mark=", "step=D", "trill-mark=", "wavy-line start 1", "wavy-line stop 1", "step=C"}},
        {{Start(1) + Note("C5", 1, "quarter", Notations(Tag("glissando type='start'"))) +
              Note("G5", 1, "quarter", Notations(Tag("glissando type='stop'"))),
          quarter + Note("C5", 1, "quarter", Notations(Tag("articulations", Tag("breath-mark")))), half},
         {"glissando start", "step=G", "glissando stop", "step=C", "step=C", "breath-mark"}},
        {{Start(1) + Note("C5", 2, "half", technical(Tag("fingering", 1))) +
              Note("+E5", 2, "half", technical(Tag("fingering", 3))),
          Note("C5", 2, "half", technical(Tag("fingering placement='below'", 0))) + Note("+E5", 2, "half")},
         {"step=C", "fingering=1", "step=E", "fingering=3", "step=C", "fingering=0", "step=E"}},
        {{Start(1) +
          Note("C5", 4, "whole", technical(Tag("fingering", 1) + Tag("fingering", 3) + Tag("fingering", 2)))},
         {"fingering=1", "fingering=3", "fingering=2"}},
        {{piano + Note("C5", 4, "whole", upper + roll) + Note("+E5", 4, "whole", upper + roll) + Backup(4) +
          Note("C3", 4, "whole", lower + roll, 5)},
         {"arpeggiate 1", "arpeggiate 1", "staff=2", "arpeggiate 1"}},
    };
    for (const auto& row : rows) {
        Text file = Score({row.measures});
        for (const char* when : {"read", "read again"}) {
            ASSERT_TRUE(Import(file));
            file = Export();
            const Text said = Reduce(file);
            size_t place = 0;
            for (const char* sign : row.wanted) {
                place = said.find(sign, place);
                ASSERT_NE(place, Text::npos) << sign << ", " << when << "\n" << said;
                // Goes one character on, so that a sign that is listed twice has to be in the file
                // twice.
                ++place;
            }
        }
    }
}

TEST_F(MusicXml, NumbersBesideTheHeadsOfAChordAreTheirFingers)
{
    // A quarter's neighbour before the chord, so that there is something to the left of it that
    // the numbers could be mistaken for.
    ASSERT_TRUE(Import(Score({{Start(1) + Note("A4", 2, "half") + Note("C5", 2, "half") + Note("+F5", 2, "half")}})));
    CMeasure& measure = *Manager().GetStaff(0)->GetMeasures().front();
    const CVerticalEventChunk& chord = *measure.CollectVerticalEvents().back();
    // Two spaces to the left of the chord, where an editor prints fingers beside the heads.
    const int32_t x = chord.GetLinearX() - 2 * measure.GetRowLineSpacing(); // An accidental may be between them.
    const char* fingers[] = {"2", "5"};
    for (size_t i = 0; i < 2; ++i) {
        CTextChunk& text = *CTextChunk::Insert(document->GetTransaction(), measure, measure.PositionOfX(x));
        text.SetTextData(TextData(fingers[i], 0));
        // How far the text reaches above and below its own pitch. Taking away the middle of that
        // from the head's height puts the number's centre level with the head.
        const Extent reach = ReachOfText(text);
        const int32_t head = chord.CollectStems().front()->GetNotes()[i]->GetPosition() * HeightOfStep;
        text.SetPitch(head - (reach.top + reach.bottom) / 2);
    }
    const Text said = Reduce(Export());
    size_t place = 0;
    // Each finger has to follow the pitch of its own note, the 2 at C and the 5 at F.
    for (const char* sign : {"step=C", "fingering=2", "step=F", "fingering=5"})
        ASSERT_NE(place = said.find(sign, place), Text::npos) << sign << "\n" << said;
}

/// A recognised chord has a text for each finger.
TEST_F(MusicXml, NumbersOverAChordAreItsFingersFromTheTopWhicheverCameFirst)
{
    for (const bool isUpperFirst : {true, false}) {
        ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 4, "whole") + Note("+F5", 4, "whole")}})));
        CMeasure& measure = *Manager().GetStaff(0)->GetMeasures().front();
        const CVerticalEventChunk& chord = *measure.CollectVerticalEvents().front();
        // The upper number is inserted first in one round and last in the other. The heights, 16
        // and 12 steps, are the same in both.
        for (const bool isUpper : {isUpperFirst, !isUpperFirst}) {
            CTextChunk& text = *CTextChunk::Insert(document->GetTransaction(), measure, chord.GetPosition());
            text.SetTextData(TextData(isUpper ? "3" : "2", 0));
            // Both numbers are over the chord, so their height does not point at a head. Their
            // order from the top does: the upper one is the finger of F, the lower one that of C.
            text.SetPitch(HeightAt(isUpper ? 16 : 12));
        }
        const Text said = Reduce(Export());
        size_t place = 0;
        for (const char* sign : {"step=C", "fingering=2", "step=F", "fingering=3"})
            ASSERT_NE(place = said.find(sign, place), Text::npos) << sign << "\n" << said;
    }
}

TEST_F(MusicXml, SignsAreWrittenAsTheyLook)
{
    const Text upper = Tag("staff", 1), lower = Tag("staff", 2);
    const Text half = Note("C5", 2, "half");
    // Seven notes that are all tied to the same chord in the next bar. Each tie has to be there.
    const auto inChord = [](const Text& tie) {
        Text notes;
        for (const char* pitch : {"C4", "+E4", "+G4", "+C5", "+E5", "+G5", "+C6"})
            notes += Note(pitch, 2, "half", Tie(tie));
        return notes;
    };
    // A word in italics at a note, with or without lyrics under it. Without lyrics the word goes
    // below the staff, with them it goes above, out of their way.
    const auto words = [](const Text& lyrics) {
        return Start(1) + Tag("direction", Tag("direction-type", Tag("words font-style='italic'", "dolce"))) +
               Note("C5", 2, "half", lyrics);
    };
    const Text sung = Note("C5", 1, "quarter", Lyric(1, "single", "la"));
    const Text drone = Note("C4", 2, "half", Lyric(2, "single", "bim"), 2);
    // Each pattern describes how a sign has to look in the file. The one for voice 2 does not go
    // beyond the end of a note, so it counts only notes of that voice that have lyrics themselves.
    const struct
    {
        Measures measures;
        const char* wanted; ///< a regular expression
        // One match unless a row says otherwise. A sign that is written twice fails as well as one
        // that is missing.
        int count = 1;
    } rows[] = {
        {{Start(1) + inChord("start"), inChord("stop")}, "<tied type=\"stop\"", 7},
        {{Start(1) + Note("C#5", 1, "quarter", Tag("accidental", "sharp")) +
          Note("C#5", 1, "quarter", Tag("accidental", "sharp"))},
         "<accidental parentheses=\"no\">sharp<",
         2},
        {{Start(1) + Note("C#5", 1, "quarter", Tag("accidental", "sharp")) +
          Note("C#5", 1, "quarter", Tag("accidental parentheses='yes'", "sharp"))},
         "<accidental parentheses=\"yes\">sharp<"},
        {{Start(1) + Tag("note print-object='no'", Tag("pitch", Tag("step", "C") + Tag("octave", 5)) +
                                                       Tag("duration", 2) + Tag("type", "half") + Tag("stem", "none"))},
         "<stem>none<"},
        {{Start(1) + half, Direction(Tag("words", 54), Tag("sound tempo='54'")) + half},
         "<direction placement=\"above\">\\s*<direction-type>\\s*<words font-style=\"italic\">54<"},
        {{words("")}, "<direction placement=\"below\">\\s*<direction-type>\\s*<words [^>]*>dolce<"},
        {{Start(1) + Direction(Tag("words", "Lent"), Tag("sound tempo='50'")) + half},
         "<direction placement=\"below\">\\s*<direction-type>\\s*<words [^>]*>Lent<"},
        {{Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) +
          Direction(Tag("words", "poco cresc."), upper) + Note("C5", 1, "eighth", upper + Beam("begin")) +
          Note("C3", 1, "eighth", lower + Beam("continue")) + Note("C5", 1, "eighth", upper + Beam("continue")) +
          Note("C3", 1, "eighth", lower + Beam("end"))},
         "<direction placement=\"below\">\\s*<direction-type>\\s*<words [^>]*>poco cresc.<"},
        {{Start(1) + Tag("harmony", Tag("root", Tag("root-step", "C")) + Tag("kind text='m7'", "minor-seventh")) +
          half},
         "<kind text=\"m7\">minor-seventh<"},
        {{Start(1) + Harmony("C", "augmented-ninth") + half}, "<kind text=\"aug9\">augmented-seventh<"},
        {{Start(1) + Tag("note", Tag("pitch", Tag("step", "F") + Tag("alter", 9) + Tag("octave", 3)) +
                                     Tag("duration", 2) + Tag("type", "half"))},
         "<step>D</step>\\s*<octave>4<"},
        {{words(Lyric(1, "single", "Ah"))},
         "<direction placement=\"above\">\\s*<direction-type>\\s*<words [^>]*>dolce<"},
        // An echo of the lower voice under notes that the upper one holds.
        {{Start(1) + half + Backup(2) + Note("C4", 1, "quarter", Lyric(1, "begin", "hon"), 2) +
          Note("E4", 1, "quarter", Lyric(1, "end", "ey"), 2)},
         "<voice>2<((?!</note>)[\\s\\S])*<lyric",
         2},
        // A drone, whose notes begin together with those of the melody.
        {{Start(1) + sung + sung + sung + sung + Backup(4) + drone + drone},
         "<voice>2<((?!</note>)[\\s\\S])*<lyric",
         2},
    };
    for (const auto& row : rows) {
        ASSERT_TRUE(Import(Score({row.measures})));
        const QString file = QString::fromStdString(Export());
        EXPECT_EQ(file.count(QRegularExpression(QString::fromUtf8(row.wanted))), row.count) << row.wanted;
    }
}

/// Other programs show the beam of unseen notes when these have room, and the number of their tuplet.
TEST_F(MusicXml, NothingIsSeenOfATripletThatIsHidden)
{
    const Text ratio = Tag("time-modification", Tag("actual-notes", 3) + Tag("normal-notes", 2));
    Text triplet;
    for (const char* beam : {"begin", "continue", "end"}) {
        // The middle note gets no end of the tuplet, so this value is used for the first and the
        // last note only.
        const Text tuplet = Text(beam) == "begin" ? "start" : "stop";
        triplet += Note("C5", 2, "eighth",
                        ratio + Beam(beam) +
                            (Text(beam) == "continue" ? Text() : Notations("<tuplet type='" + tuplet + "'/>")))
                       .insert(5, " print-object='no'");
    }
    ASSERT_TRUE(Import(Score({{Start(6) + triplet + Note("C5", 18, "half", Tag("dot"))}})));
    const QString file = QString::fromStdString(Export());
    // All three notes are unseen and take no room, or other programs would show their beam. The
    // tuplet is told once that it has no number.
    EXPECT_EQ(file.count(QLatin1String("<note print-object=\"no\" print-spacing=\"no\">")), 3);
    EXPECT_EQ(file.count(QLatin1String("show-number=\"none\"")), 1);
}

TEST_F(MusicXml, ABreathIsNotWrittenAtTheBarBeforeWhenItsNoteIsDeleted)
{
    const Text quarter = Note("C5", 1, "quarter");
    const Text breathing = Note("C5", 1, "quarter", Notations(Tag("articulations", Tag("breath-mark"))));
    // The breath stands at the first note of the second bar, so its sign falls near the barline.
    ASSERT_TRUE(Import(Score({{Start(1) + quarter + quarter, breathing + quarter}})));
    EXPECT_NE(Export().find("<breath-mark"), Text::npos);
    // Without its note the breath has no place, and must not go over to the last note of the bar
    // before.
    Manager().GetStaff(0)->GetMeasure(1)->CollectVerticalEvents().front()->DeleteWithUndo(document->GetTransaction());
    EXPECT_EQ(Export().find("<breath-mark"), Text::npos);
}

TEST_F(MusicXml, NotesUnderAnOctaveLineKeepTheirSound)
{
    // The notes under such a line are written in the file as they sound, an octave above the place
    // where they are shown.
    const auto shift = [](const Text& type) { return Direction(Tag("octave-shift type='" + type + "' size='8'")); };
    const Text file = Score({{Start(1) + Note("C5", 1, "quarter") + shift("down") + Note("C6", 1, "quarter"),
                              Note("F#6", 1, "quarter") + shift("stop") + Note("G5", 1, "quarter")}});
    const Text sounds = "0+120:72 120+120:84 240+120:90 360+120:79";
    ASSERT_TRUE(Import(file));
    EXPECT_EQ(ListSounds(), sounds);
    // Where a note stands on its staff, by the middle of its stem's notes.
    const auto heightOf = [&](int bar, int note) {
        return Manager()
            .GetStaff(0)
            ->GetMeasure(bar)
            ->CollectVerticalEvents()
            .at(note)
            ->CollectStems()
            .front()
            ->GetMiddle();
    };
    EXPECT_EQ(heightOf(0, 0), heightOf(0, 1)) << "The line says the rest.";
    // F#6 is shown an octave lower and so stands under the G5 that follows the line.
    EXPECT_LT(heightOf(1, 0), heightOf(1, 1));
    const Text again = Export();
    EXPECT_EQ(ListSigns(again), "1.1:(tempo 100) 1.2:down 2.2:stop");
    ASSERT_TRUE(Import(again));
    EXPECT_EQ(ListSounds(), sounds);
}

TEST_F(MusicXml, VoicesAreWrittenWholeAndOfOneInstrument)
{
    ASSERT_TRUE(Import(Score({{Start(1) + Note("C5", 1, "quarter") + Note("D5", 1, "quarter") + Backup(2) +
                               Note("C4", 1, "quarter", "", 2) + Note("D4", 1, "quarter", "", 2)}})));
    const Text file = Export();
    Text voices;
    // The start of the element has 7 characters, and the voice is the one behind them. "1122"
    // means that the first voice is written through the bar before the second begins; "1212" would
    // go back after each note.
    for (size_t at = file.find("<voice>"); at != Text::npos; at = file.find("<voice>", at + 1))
        voices += file[at + 7];
    EXPECT_EQ(voices, "1122");
    EXPECT_THAT(file, testing::Not(testing::HasSubstr("<instrument ")));
}

TEST_F(MusicXml, EachVerseHasItsLine)
{
    // The attributes are given as a text, so that a row can number the verses, name them or say
    // nothing about them.
    const auto sing = [](const char* attributes, const char* text) {
        return Tag(Text("lyric") + attributes, Tag("text", text));
    };
    const auto quarter = [](const Text& lyrics, int voice = 1) {
        return Note(voice == 1 ? "C5" : "C4", 1, "quarter", lyrics, voice);
    };
    const Text verses = sing(" number='1'", "one") + sing(" number='2'", "two");
    // The second voice, with a word of its own for the first verse, under the same beats.
    const Text lower = Backup(2) + quarter(sing(" number='1'", "low"), 2) + quarter("", 2);
    // Files number their verses in many ways. The numbers count by their order, so "part1verse2"
    // is the second line even if it comes first. Without numbers the names are taken, and without
    // names the order at the note.
    const struct
    {
        const char* name;
        Text bar;
        // Each syllable is followed by a slash and the two beats are parted by a blank. "/two/
        // one/" is a first beat with an empty first line. Words that both voices share appear
        // once, and words of the second voice get a line of their own.
        const char* lines; // of its two quarters
    } rows[] = {
        {"other numbers", quarter(sing(" number='part1verse2'", "two")) + quarter(sing(" number='part1verse1'", "one")),
         "/two/ one/"},
        {"only a second verse", quarter(sing(" number='2'", "two")) + quarter(""), "two/ "},
        {"only names",
         quarter(sing(" name='Verse'", "verse") + sing(" name='Chorus'", "chorus")) +
             quarter(sing(" name='Chorus'", "chorus")),
         "verse/chorus/ /chorus/"},
        {"no names", quarter(sing("", "one") + sing("", "two")) + quarter(sing("", "one")), "one/two/ one/"},
        {"a second voice with words of its own", quarter(verses) + quarter("") + lower, "one/two/low/ "},
        {"a second voice that has what only one verse needs",
         quarter(verses) + quarter(sing(" number='1'", "one")) + Backup(2) + quarter("", 2) +
             quarter(sing(" number='2'", "two"), 2),
         "one/two/ one/two/"},
        {"an arc of a music font between two syllables",
         quarter(Tag("lyric", Tag("text", "que") + Tag("text", "\uE551") + Tag("text", "a"))), "que\u203Fa/"},
        {"two voices with the same words",
         quarter(verses) + quarter("") + Backup(2) + quarter(verses, 2) + quarter("", 2), "one/two/ "},
    };
    for (const auto& row : rows) {
        ASSERT_TRUE(Import(Score({{Start(1) + row.bar}})));
        Text lines;
        for (const CVerticalEventChunk* event : Manager().GetStaff(0)->GetMeasure(0)->CollectVerticalEvents()) {
            lines += lines.empty() ? "" : " ";
            for (const LyricSyllable& syllable : event->GetLyrics())
                lines += Text(static_cast<const char*>(syllable.text)) + "/";
        }
        EXPECT_EQ(lines, row.lines) << row.name;
    }
}

TEST_F(MusicXml, StavesForWhichThereIsNoRoomAreMissed)
{
    // Makes so many players of one bar each. The import succeeds in any case, and the importer
    // tells afterwards whether it had to leave some out.
    const auto hasAll = [&](size_t parts) {
        document = std::make_unique<CScoreDocument>();
        CEditTransaction building(*document, nullptr);
        MusicXMLImporter importer(document->GetScore(), progress);
        EXPECT_TRUE(importer.Import(building, MakeFile(Score(std::vector<Measures>(parts, {Start(1)})))));
        return importer.HasAllStaves();
    };
    // A hundred staves have room and one more has not.
    EXPECT_TRUE(hasAll(100));
    EXPECT_FALSE(hasAll(101));
}

TEST_F(MusicXml, PagesAreFullWhateverTheFileHadOnIts)
{
    constexpr int BarsOnPage = 70; // That is more than fits on ours.
    // Four pages of the file with 70 bars each, for four players. The breaks that the file has at
    // each page do not fit our paper.
    Measures measures(4 * BarsOnPage, Note("C4", 1, "quarter") + Note("D4", 1, "quarter"));
    measures.front() = Start(1) + measures.front();
    for (size_t bar = BarsOnPage; bar < measures.size(); bar += BarsOnPage)
        measures[bar] = Tag("print new-page='yes'") + measures[bar];
    ASSERT_TRUE(Import(Score({measures, measures, measures, measures})));

    const auto& pages = document->GetScore().GetParts().front()->GetPages();
    ASSERT_GT(pages.size(), 2);
    for (const auto& page : pages) {
        // The part of the page's height that is used. If the file's breaks were kept, pages would
        // be left half empty, so all but the last must be filled to more than nine tenths, and
        // none beyond its height.
        const double share = static_cast<double>(page->GetUsedHeight()) / page->GetContentHeight();
        EXPECT_LE(share, 1);
        EXPECT_TRUE(share > 0.9 || page == pages.back()) << "page " << page->GetIndex() << ": " << share;
    }

    // The last bar of the file's second page, index 139, now ends a movement. The break behind it,
    // before index 140, is the one that stays.
    measures[2 * BarsOnPage - 1] += Tag("barline", Tag("bar-style", "light-heavy"));
    ASSERT_TRUE(Import(Score({measures, measures, measures, measures})));
    for (size_t bar = BarsOnPage; bar < measures.size(); bar += BarsOnPage)
        EXPECT_EQ(Manager().GetSystem(bar)->HasForcedBreak(), bar == 2 * BarsOnPage) << "only before a movement";
}

TEST_F(MusicXml, AFileThatNamesItsLinesKeepsThem)
{
    const auto countLines = [&](int notesInBar) {
        Measures measures;
        for (int bar = 0; bar < 12; ++bar) {
            // Tells for each bar whether a line begins, at every third one, so the file has
            // decided on all its lines and names four.
            measures.push_back(Tag(bar % 3 == 0 ? "print new-system='yes'" : "print new-system='no'") +
                               (bar == 0 ? Start(1, Time("4", 4)) : ""));
            for (int note = 0; note < notesInBar; ++note)
                measures.back() += Note("C4", 1, "quarter");
        }
        EXPECT_TRUE(Import(Score({measures})));
        return document->GetScore().GetParts().front()->CollectLines().size();
    };
    // With four quarters in a bar the file's four lines are kept. With one quarter they would be
    // much too empty, and the score uses two.
    EXPECT_EQ(countLines(4), 4) << "though two would do";
    EXPECT_EQ(countLines(1), 2) << "Four would be nearly empty.";
}

TEST_F(MusicXml, LinesThatAFileBeginsAreKeptWhereTheySuitThePaper)
{
    // Begins a line after so many bars and returns the numbers of bars that the lines really have.
    // A set of one number means that all lines are alike.
    const auto findLines = [&](int barsOfLine) {
        Measures measures(48, Note("C4", 1, "quarter") + Note("D4", 1, "quarter") + Note("E4", 2, "half"));
        measures.front() = Start(1, Time("4", 4)) + measures.front();
        for (size_t bar = barsOfLine; bar < measures.size(); bar += barsOfLine)
            measures[bar] = Tag("print new-system='yes'") + measures[bar];
        EXPECT_TRUE(Import(Score({measures})));
        std::set<size_t> counts;
        for (const SystemLine* line : document->GetScore().GetParts().front()->CollectLines())
            counts.insert(line->GetColumns().size());
        return counts;
    };
    // Four bars suit the paper, so each line has exactly these. Twenty-four are too many and one
    // is too few, and then the file's lines are given up.
    EXPECT_EQ(findLines(4), std::set<size_t>({4}));
    EXPECT_LT(*findLines(24).rbegin(), 12) << "so many would touch each other";
    EXPECT_GT(*findLines(1).begin(), 1) << "one alone would be stretched over the page";
}

TEST_F(MusicXml, AFileHasItsOwnPaper)
{
    // 40 tenths are 8 millimetres, so a tenth is 0.2 millimetres. The sizes below are all given in
    // tenths.
    const auto read = [&](const Text& layout) {
        Text file = Score({{Start(1) + Note("C5", 2, "half")}});
        file.insert(file.find("<part-list"), Tag("defaults", Tag("scaling", Tag("millimeters", 8) + Tag("tenths", 40)) +
                                                                 Tag("page-layout", layout)));
        EXPECT_TRUE(Import(file));
        return document->GetScore().GetParts().front()->pageSetup;
    };
    const auto margins = [](const Text& type, int left) {
        return Tag("page-margins type='" + type + "'", Tag("left-margin", left) + Tag("right-margin", 75) +
                                                           Tag("top-margin", 10) + Tag("bottom-margin", 100));
    };
    const Text a4 = Tag("page-height", 1485) + Tag("page-width", 1050); // 297 and 210 mm
    const PageFormat page = read(a4 + margins("both", 75)).GetPageFormat(0);
    EXPECT_EQ(page.paperKind, PageFormat::A4);
    // 75 tenths are 15 millimetres. The top margin of 10 tenths would be 2 millimetres and is
    // raised to 10.
    EXPECT_EQ(page.leftMargin, 15 * UnitsPerMillimetre);
    EXPECT_EQ(page.topMargin, 10 * UnitsPerMillimetre) << "printers do not reach the edge";

    // The margins differ between odd and even pages, 15 and 25 millimetres, so the pages face each
    // other. Index 0 is page 1, an odd one.
    const DocumentPageSetup book = read(a4 + margins("odd", 75) + margins("even", 125));
    EXPECT_EQ(book.GetPageFormat(0).leftMargin, 15 * UnitsPerMillimetre);
    EXPECT_EQ(book.GetPageFormat(1).leftMargin, 25 * UnitsPerMillimetre);

    EXPECT_EQ(book.mode, DocumentPageSetup::Facing);
    // 75 and 76 tenths differ by 0.2 millimetres, which is no reason for a book.
    EXPECT_EQ(read(a4 + margins("odd", 75) + margins("even", 76)).mode, DocumentPageSetup::LooseLeaf)
        << "they are equal but for their rounding";

    // 900 tenths are 180 millimetres, a size without a name, which is kept. A page of a single
    // tenth cannot be meant, and the usual paper is taken for it.
    const PageFormat own = read(Tag("page-height", 1200) + Tag("page-width", 900)).GetPageFormat(0);
    EXPECT_EQ(own.width, 180 * UnitsPerMillimetre);
    EXPECT_EQ(read(Tag("page-height", 1) + Tag("page-width", 1)).GetPageFormat(0),
              DocumentPageSetup().GetPageFormat(0));
}

TEST_F(MusicXml, WordsHaveTheUsualSizeOfTheirFile)
{
    const auto word = [](const Text& attributes) {
        return Tag("direction", Tag("direction-type", Tag("words" + attributes, "pizz.")));
    };
    // The first word has no size and takes that of the file's defaults, 9 points. The second one
    // has its own.
    Text file = Score({{Start(1) + word("") + Note("C5", 2, "half"), word(" font-size='14'") + Note("C5", 2, "half")}});
    file.insert(file.find("<part-list"), Tag("defaults", Tag("word-font font-size='9'")));
    ASSERT_TRUE(Import(file));
    const Text written = Export();
    // Both sizes are in the export, in the order of the words.
    EXPECT_LT(written.find("font-size=\"9\""), written.find("font-size=\"14\""));
    EXPECT_NE(written.find("font-size=\"14\""), Text::npos);
}

TEST_F(MusicXml, TheStavesOfAnOrchestraAreAsSmallElsewhereAndSoIsTheirPage)
{
    // Returns the number in the first element of this name, or 0 if there is none. The name has to
    // be followed by the closing bracket, so elements with attributes are not found.
    const auto read = [](const Text& file, const char* element) {
        const size_t start = file.find(Text("<") + element + ">");
        return start == Text::npos ? 0 : std::atof(file.c_str() + file.find('>', start) + 1);
    };
    // One player has staves of the usual size, eighteen have to be small to fit the page.
    for (const size_t players : {1, 18}) {
        ASSERT_TRUE(Import(Score(std::vector<Measures>(players, {Start(1) + Note("C5", 2, "half")}))));
        const Text file = Export();
        // The millimetres of a tenth in this file. Ten tenths are the space between two lines,
        // which has to be that of the score, but not more than 1.5 millimetres.
        const double tenth = read(file, "millimeters") / read(file, "tenths");
        const double space = Manager().GetFirstSystem()->GetMeasure(0)->GetParam(CMeasure::LineSpacing);
        EXPECT_NEAR(10 * tenth, std::min(space / UnitsPerMillimetre, 1.5), 0.01);
        // The height in tenths has to give the height of the real paper, within half a millimetre,
        // whatever the size of the staves is.
        EXPECT_NEAR(read(file, "page-height") * tenth,
                    document->GetScore().GetParts().front()->GetPage(0)->GetSize().cy / double(UnitsPerMillimetre),
                    0.5);
    }
}

TEST_F(MusicXml, EachPartOfAScoreGetsAFileOfItsOwn)
{
    ASSERT_NO_FATAL_FAILURE(LoadListing("duet.txt"));
    // The number goes before the last ending, so "a.b.xml" becomes "a.b_part1.xml". A name without
    // an ending gets it at its end.
    for (const char* name : {"a.b.xml", "plain"})
        EXPECT_TRUE(MusicXMLExporter::WriteAllParts(document->GetScore(), PathOf(name), progress));
    for (const char* name : {"a.b_part1.xml", "a.b_part2.xml", "plain_part1", "plain_part2"})
        EXPECT_THAT(Contents(PathOf(name)), testing::HasSubstr("<measure")) << name;
}

TEST_F(MusicXml, NoTextIsTooLongToBeShown)
{
    // A million letters and one that takes two bytes in UTF-8. The text is used as words, as a
    // tempo, as a lyric and as the title, since each of these is kept in another place.
    const Text endless = Text(1'000'000, 'a') + "ä";
    Text file = Score(
        {{Start(1) + Direction(Tag("words", endless)) + Direction(Tag("words", endless), Tag("sound tempo='60'")) +
          Note("C4", 2, "half", Lyric(1, "single", endless))}});
    file.insert(file.find("<part-list"), Tag("movement-title", endless));
    ASSERT_TRUE(Import(file));
    // Five such texts would have millions of bytes, so the small file shows that they were cut.
    EXPECT_LT(Export().size(), 100'000);
}

TEST_F(MusicXml, DamagedFilesOpenOrAreRefused)
{
    // Finds whole numbers that are the content of an element or the value of an attribute, with
    // the character before and behind them left out of the match.
    const QRegularExpression number(QStringLiteral("(?<=[>'])-?\\d+(?=[<'])"));
    // Tries one of eight damages in an ordinary run and all of them if the variable is set. The
    // count goes on from piece to piece, so the choice does not begin anew with each of them.
    const int stride = qEnvironmentVariableIsSet("RANDOM_RUNS") ? 1 : 8;
    int count = 0;
    for (const Text& piece : {Song(), PianoPiece(), GuitarPiece(), DrumPiece()}) {
        // Cuts each piece off at every 97th byte. What is left has no end of its root element and
        // must be refused.
        for (size_t length = 0; length < piece.size(); length += 97)
            EXPECT_FALSE(Import(piece.substr(0, length)));
        const QString text = QString::fromStdString(piece);
        for (auto matches = number.globalMatch(text); matches.hasNext();) {
            const QRegularExpressionMatch match = matches.next();
            // Nothing, zero, a negative number, one that is too large for its purpose, both ends
            // of the range of 32 bits, and one that does not fit into 64 bits.
            for (const char* damage : {"", "0", "-1", "99", "2147483647", "-2147483648", "99999999999999999999"}) {
                if (++count % stride != 0)
                    continue;
                const QString damaged =
                    QString(text).replace(match.capturedStart(), match.capturedLength(), QLatin1String(damage));
                // A damaged number may be refused or accepted. If it is accepted, the score has to
                // be playable and writable, and its file may not grow beyond a thousand times the
                // piece, as it would if a huge number became as many bars or notes.
                if (Import(damaged.toStdString())) {
                    document->GetMidi().AttachScore(&document->GetScore());
                    EXPECT_LT(Export().size(), 1000 * piece.size()) << damaged.toStdString();
                }
            }
        }
    }
}

TEST_F(MusicXml, ExportsAreValid)
{
    // The composed pieces are checked first, then the rest of several bars, then scores that come
    // from listings and have signs that no MusicXML file brought in.
    for (const Text& piece : {Song(), PianoPiece(), GuitarPiece(), DrumPiece()}) {
        ASSERT_TRUE(Import(piece));
        EXPECT_TRUE(IsValid(Export()));
    }
    ASSERT_NO_FATAL_FAILURE(MakeTrio());
    EXPECT_TRUE(IsValid(Export()));
    for (const char* listing : {"duet.txt", "elements.txt", "links.txt", "rhythms.txt"}) {
        ASSERT_NO_FATAL_FAILURE(LoadListing(listing));
        EXPECT_TRUE(IsValid(Export()));
    }
}

} // namespace

} // namespace vx
