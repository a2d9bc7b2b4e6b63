/*
 * Builds MusicXML text by nesting string calls, so that a small score can be stated in a few
 * lines. The helpers for notes, attributes and directions return fragments, which a caller joins
 * with + in the order in which they shall stand in a measure. Score then wraps lists of measures
 * into a document with its part list, and the pieces at the end are whole documents made that way.
 * Nothing is escaped or checked, so raw markup may be passed in as content. The functions share no
 * state, and their order matters only inside the text.
 */
#pragma once

#include <string>
#include <tuple>
#include <vector>

/// Puts MusicXML files together, without any of the code under test.
namespace vx::compose {

using Text = std::string;

// The start may carry attributes behind a blank. The closing name is cut at the first blank, so
// "tie type='start'" is closed as "tie". Without a blank, find returns npos and substr takes the
// whole name. Empty content still gives a start and an end.
inline Text Tag(const Text& start, const Text& content = "")
{
    return "<" + start + ">" + content + "</" + start.substr(0, start.find(' ')) + ">";
}
inline Text Tag(const Text& start, int number) { return Tag(start, std::to_string(number)); }

/// The pitch is like "C4" or "F#5", "r" for a rest, and begins with "+" within a chord. The type may end with dots.
/// A grace note has no duration.
inline Text Note(Text pitch, int duration, const Text& type, const Text& more = "", int voice = 1)
{
    // A duration of 0 stands for a grace note. The same test leaves out the duration element
    // below.
    Text note = duration == 0 ? Tag("grace") : "";
    // The plus has to go before the length is looked at, since "+E5" has three characters but no
    // alteration.
    if (pitch.front() == '+') {
        note += Tag("chord");
        pitch.erase(0, 1);
    }
    // Three characters mean a sign in the middle: "F#5" gives 1, and "Bb4" gives -1, as whatever
    // is no sharp counts as a flat.
    const Text alter = pitch.size() == 3 ? Tag("alter", pitch[1] == '#' ? 1 : -1) : "";
    // The octave is the last character as a digit, so '4' - '0' gives 4. It has to be a single
    // digit.
    note += pitch == "r" ? Tag("rest")
                         : Tag("pitch", Tag("step", pitch.substr(0, 1)) + alter + Tag("octave", pitch.back() - '0'));
    note += duration == 0 ? "" : Tag("duration", duration);
    // The type ends before its first dot, and the loop below adds an element for each dot:
    // "quarter." becomes a quarter with one.
    note += Tag("voice", voice) + Tag("type", type.substr(0, type.find('.')));
    for (const char letter : type)
        note += letter == '.' ? Tag("dot") : "";
    return Tag("note", note + more);
}

inline Text Notations(const Text& content) { return Tag("notations", content); }
inline Text Tie(const Text& type)
{
    // The first element is the tie that is heard, the one among the notations is the arc that is
    // seen.
    return Tag("tie type='" + type + "'") + Notations(Tag("tied type='" + type + "'"));
}
inline Text Triplet(const Text& type = "")
{
    // Three notes take the time of two. The middle note passes no type, and so gets the ratio
    // without the end of a bracket.
    return Tag("time-modification", Tag("actual-notes", 3) + Tag("normal-notes", 2)) +
           (type.empty() ? "" : Notations(Tag("tuplet type='" + type + "'")));
}
inline Text Beam(const Text& part) { return Tag("beam number='1'", part); }
inline Text Lyric(int verse, const Text& syllabic, const Text& text)
{
    return Tag("lyric number='" + std::to_string(verse) + "'", Tag("syllabic", syllabic) + Tag("text", text));
}
// These move the time at which the next element begins. Another voice of a bar is written by going
// back over the length of the one before it.
inline Text Backup(int duration) { return Tag("backup", Tag("duration", duration)); }
inline Text Forward(int duration) { return Tag("forward", Tag("duration", duration)); }
inline Text Direction(const Text& content, const Text& more = "")
{
    return Tag("direction placement='below'", Tag("direction-type", content) + more);
}

inline Text Attributes(const Text& content) { return Tag("attributes", content); }
inline Text Key(int fifths) { return Tag("key", Tag("fifths", fifths)); }
inline Text Time(const Text& beats, int type) { return Tag("time", Tag("beats", beats) + Tag("beat-type", type)); }
inline Text Clef(const Text& sign, int line, int staff = 1)
{
    return Tag("clef number='" + std::to_string(staff) + "'", Tag("sign", sign) + Tag("line", line));
}
/// The attributes of a first measure.
inline Text Start(int divisions, const Text& time = Time("2", 4), const Text& more = Clef("G", 2), int fifths = 0)
{
    // The divisions are the units of a quarter note: with 2 of them, a duration of 1 is an eighth.
    // What is passed as more replaces the usual clef, so a caller that names staves has to name
    // their clefs, too.
    return Attributes(Tag("divisions", divisions) + Key(fifths) + time + more);
}

using Measures = std::vector<Text>;

/// Each part has the same instruments in the part list.
inline Text Score(const std::vector<Measures>& parts, const Text& instruments = "")
{
    Text list;
    Text music;
    for (size_t part = 0; part < parts.size(); ++part) {
        // The id joins an entry of the part list to its music, so both get the same text. Index 0
        // becomes P1.
        const Text id = "id='P" + std::to_string(part + 1) + "'";
        list += Tag("score-part " + id, Tag("part-name", "Player") + instruments);
        Text measures;
        for (size_t bar = 0; bar < parts[part].size(); ++bar)
            measures += Tag("measure number='" + std::to_string(bar + 1) + "'", parts[part][bar]);
        music += Tag("part " + id, measures);
    }
    return Tag("score-partwise", Tag("part-list", list) + music);
}

// Whole pieces

inline Text Harmony(const Text& root, const Text& kind, const Text& frame = "")
{
    return Tag("harmony", Tag("root", Tag("root-step", root)) + Tag("kind", kind) + frame);
}

inline Text Song()
{
    const auto ending = [](const Text& side, int number, const Text& type, const Text& more = "") {
        return Tag("barline location='" + side + "'",
                   Tag("ending number='" + std::to_string(number) + "' type='" + type + "'") + more);
    };
    // With 6 divisions the triplet eighths (2), the plain eighth (3) and the dotted quarter (9)
    // are whole numbers. The first bar has 6 of the 18 units of its metre, an upbeat.
    return Score({{
        Start(6, Time("3", 4), Clef("G", 2), -2) +
            Direction(Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 84))) +
            Note("F4", 6, "quarter", Lyric(1, "single", "The") + Lyric(2, "single", "A")),
        Tag("barline location='left'", Tag("repeat direction='forward'")) + Harmony("G", "minor-seventh") +
            Direction(Tag("dynamics", Tag("mf"))) +
            Note("Bb4", 9, "quarter.", Lyric(1, "begin", "riv") + Lyric(2, "begin", "mor")) +
            Note("C5", 3, "eighth", Lyric(1, "end", "er") + Lyric(2, "end", "ning")) + Harmony("A", "half-diminished") +
            Note("D5", 2, "eighth", Triplet("start") + Beam("begin") + Notations(Tag("slur type='start'"))) +
            Note("C#5", 2, "eighth", Triplet() + Beam("continue")) +
            Note("D5", 2, "eighth", Triplet("stop") + Beam("end") + Notations(Tag("slur type='stop'"))),
        ending("left", 1, "start") + Direction(Tag("wedge type='crescendo'")) + Note("F5", 12, "half", Tie("start")) +
            Note("F5", 6, "quarter", Tie("stop")) + Direction(Tag("wedge type='stop'")) +
            ending("right", 1, "stop", Tag("repeat direction='backward'")),
        ending("left", 2, "start") + Attributes(Key(1) + Time("2", 4)) + Note("G4", 6, "quarter") +
            Note("r", 6, "quarter") + ending("right", 2, "discontinue"),
    }});
}

inline Text PianoPiece()
{
    const Text upper = Tag("staff", 1);
    const Text lower = Tag("staff", 2);
    // A bar has 4 units. The left hand's voice 5 begins on the lower staff, and its beam ends on
    // the upper one.
    return Score({{
        Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + Note("D5", 0, "eighth", upper) +
            Note("C5", 4, "half", upper) + Note("+E5", 4, "half", upper) + Backup(4) +
            Direction(Tag("pedal type='start'"), lower) + Note("C3", 1, "eighth", lower + Beam("begin"), 5) +
            Note("G3", 1, "eighth", lower + Beam("continue"), 5) +
            Note("E4", 1, "eighth", upper + Beam("continue"), 5) + Note("G4", 1, "eighth", upper + Beam("end"), 5),
        Note("C5", 2, "quarter", upper + Notations(Tag("articulations", Tag("staccato")))) +
            Note("r", 2, "quarter", upper) + Backup(4) + Note("C3", 2, "quarter", lower, 5) +
            Attributes(Clef("G", 2, 2)) + Direction(Tag("pedal type='stop'"), lower) +
            Note("C4", 2, "quarter", lower, 5),
    }});
}

inline Text GuitarPiece()
{
    const auto fret = [](int string, int number) { return Tag("string", string) + Tag("fret", number); };
    const Text frame = Tag("frame", Tag("frame-strings", 6) + Tag("frame-frets", 4) + Tag("frame-note", fret(5, 3)) +
                                        Tag("frame-note", fret(3, 0)) + Tag("frame-note", fret(2, 1)));
    return Score({{Start(1) + Harmony("C", "major", frame) + Note("C4", 2, "half")},
                  {Start(1, Time("2", 4), Clef("TAB", 5) + Tag("staff-details", Tag("staff-lines", 6))) +
                   Note("C3", 1, "quarter", Notations(Tag("technical", fret(5, 3)))) +
                   Note("C4", 1, "quarter", Notations(Tag("technical", fret(2, 1))))}});
}

inline Text DrumPiece()
{
    Text instruments;
    Text notes;
    for (const auto& [id, key, step] : {std::tuple("id='I1'", 37, "F"), {"id='I2'", 39, "A"}}) {
        // The new instrument goes in front and its MIDI data behind, so that after both passes the
        // instruments stand together before the MIDI data, as the format wants it.
        instruments = Tag(Text("score-instrument ") + id, Tag("instrument-name", "Drum")) + instruments +
                      Tag(Text("midi-instrument ") + id, Tag("midi-channel", 10) + Tag("midi-unpitched", key));
        notes += Tag("note", Tag("unpitched", Tag("display-step", step) + Tag("display-octave", 4)) +
                                 Tag("duration", 1) + Tag(Text("instrument ") + id) + Tag("type", "quarter"));
    }
    return Score({{Start(1, Time("2", 4), Clef("percussion", 3)) + notes}}, instruments);
}

} // namespace vx::compose
