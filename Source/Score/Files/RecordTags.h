/*
 * Packs four letters into one 32-bit number, so that the kind of an object can be compared as an
 * integer and stored as a plain field of a record. The constants are built at compile time. Those
 * of spanners end in '-', and the four functions at the end swap just that last letter to get from
 * a spanner to its piece or markers and back. Nothing here holds state, and changing a tag's
 * letters would make files written before unreadable for that kind.
 */
#pragma once

#include <cstdint>

namespace vx {

/// Names the kind of an object, in memory and in files: four letters, the first one highest.
using RecordTag = uint32_t;

// The parameter is a reference to an array of five, four letters and the closing zero, so a
// literal of another length doesn't compile.
constexpr RecordTag MakeTag(const char (&letters)[5])
{
    RecordTag tag = 0;
    // Each turn moves the earlier letters up by one byte: "scor" becomes 0x73, 0x7363, 0x73636F
    // and at last 0x73636F72.
    for (int i = 0; i < 4; ++i)
        tag = tag << 8 | static_cast<uint8_t>(letters[i]);
    return tag;
}

/// Spanners share three letters; the last one says which object it is: '-' the spanner itself, '~' its piece in one
/// measure (never stored), '[' and ']' the markers of its start and end.
namespace tags {

constexpr RecordTag Score = MakeTag("scor");
constexpr RecordTag Part = MakeTag("part");
constexpr RecordTag Bar = MakeTag("syst");
constexpr RecordTag Staff = MakeTag("staf");
constexpr RecordTag Measure = MakeTag("meas");

constexpr RecordTag Barline = MakeTag("brln");
constexpr RecordTag Jump = MakeTag("repe");
constexpr RecordTag KeySignature = MakeTag("kysg");
constexpr RecordTag TimeSignature = MakeTag("tmsg");

constexpr RecordTag Clef = MakeTag("clef");
constexpr RecordTag VerticalEvent = MakeTag("vert");
constexpr RecordTag Breath = MakeTag("brth");
constexpr RecordTag Dynamic = MakeTag("dyns");
constexpr RecordTag Expression = MakeTag("expr");
constexpr RecordTag Rehearsal = MakeTag("fing");
constexpr RecordTag GuitarChord = MakeTag("guch");
constexpr RecordTag Pedal = MakeTag("pedl");
constexpr RecordTag PedalStep = MakeTag("ped^");
constexpr RecordTag TempoMark = MakeTag("temk");
constexpr RecordTag TempoRubato = MakeTag("temr");
constexpr RecordTag TempoSymbol = MakeTag("temp");
constexpr RecordTag Text = MakeTag("text");

constexpr RecordTag Stem = MakeTag("stem");
constexpr RecordTag TabulatureStem = MakeTag("tstm");
constexpr RecordTag Rest = MakeTag("rest");
constexpr RecordTag Note = MakeTag("note");
constexpr RecordTag TabulatureNote = MakeTag("tnot");
constexpr RecordTag Arpeggio = MakeTag("arpg");

constexpr RecordTag PitchBend = MakeTag("bend");
constexpr RecordTag ChannelPressure = MakeTag("chpr");
constexpr RecordTag KeyPressure = MakeTag("kepr");
constexpr RecordTag ControlEvent = MakeTag("ctrl");
constexpr RecordTag MetaEvent = MakeTag("meta");
constexpr RecordTag ProgramChange = MakeTag("pchg");
constexpr RecordTag SysExEvent = MakeTag("sysx");

constexpr RecordTag Accelerando = MakeTag("acc-");
constexpr RecordTag OctaveLine = MakeTag("al8-");
constexpr RecordTag Beam = MakeTag("bea-");
constexpr RecordTag Crescendo = MakeTag("cre-");
constexpr RecordTag Hairpin = MakeTag("dyn-");
constexpr RecordTag Glissando = MakeTag("gli-");
constexpr RecordTag Ossia = MakeTag("oss-");
constexpr RecordTag PedalLine = MakeTag("ped-");
constexpr RecordTag Slur = MakeTag("slu-");
constexpr RecordTag Tie = MakeTag("tie-");
constexpr RecordTag Tremolo = MakeTag("tre-");
constexpr RecordTag Trill = MakeTag("tri-");
constexpr RecordTag Tuplet = MakeTag("tup-");

} // namespace tags

// Clears the lowest byte and puts the new letter there: "bea-" is 0x6265612D, and its piece "bea~"
// is 0x6265617E.
constexpr RecordTag PieceTag(RecordTag spanner) { return (spanner & ~0xFFu) | '~'; }
constexpr RecordTag StartMarkerTag(RecordTag spanner) { return (spanner & ~0xFFu) | '['; }
constexpr RecordTag EndMarkerTag(RecordTag spanner) { return (spanner & ~0xFFu) | ']'; }
// Works for a piece and for both markers alike, since they differ from their spanner in the lowest
// byte alone.
constexpr RecordTag SpannerTag(RecordTag pieceOrMarker) { return (pieceOrMarker & ~0xFFu) | '-'; }

} // namespace vx
