#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"
#include "Score/Files/RecordTags.h"

#include <array>
#include <cstdint>

namespace vx {

class CEnfInStream;

/// The kinds of symbols in files before version 512. A tag that ends in '~' or '^' belongs to the symbol before it and
/// has no box; one that ends in '-' continues a symbol from the line before.
namespace old_tags {

constexpr RecordTag StaffBegin = MakeTag("sbeg");
constexpr RecordTag StaffEnd = MakeTag("send");
constexpr RecordTag Barline = MakeTag("barl");
constexpr RecordTag Jump = MakeTag("repe");
constexpr RecordTag Ending = MakeTag("rept");
constexpr RecordTag EndingRest = MakeTag("rep-");
constexpr RecordTag Clef = MakeTag("clef");
constexpr RecordTag KeySignature = MakeTag("kysg");
constexpr RecordTag TimeSignature = MakeTag("tmsg");

constexpr RecordTag Event = MakeTag("vrte");
constexpr RecordTag GraceEvent = MakeTag("grcn");
constexpr RecordTag Stem = MakeTag("stem");
constexpr RecordTag Note = MakeTag("not~");
constexpr RecordTag Arpeggio = MakeTag("arpg");
constexpr RecordTag Bowing = MakeTag("bowg");

constexpr RecordTag Beam = MakeTag("beam");
constexpr RecordTag BeamStem = MakeTag("bea~");
constexpr RecordTag Tie = MakeTag("tieb");
constexpr RecordTag TieEnd = MakeTag("tie-");
constexpr RecordTag Slur = MakeTag("slur");
constexpr RecordTag SlurRest = MakeTag("slu-");
constexpr RecordTag Tuplet = MakeTag("tupl");
constexpr RecordTag TupletEvent = MakeTag("tup~");
constexpr RecordTag Trill = MakeTag("tril");
constexpr RecordTag TrillRest = MakeTag("tri-");
constexpr RecordTag Hairpin = MakeTag("dyna");
constexpr RecordTag HairpinRest = MakeTag("dyn-");
constexpr RecordTag Accelerando = MakeTag("acct");
constexpr RecordTag AccelerandoStep = MakeTag("acc^");
constexpr RecordTag Ritenuto = MakeTag("ritt");
constexpr RecordTag RitenutoStep = MakeTag("rit^");
constexpr RecordTag Crescendo = MakeTag("cres");
constexpr RecordTag CrescendoStep = MakeTag("cre^");
constexpr RecordTag OctaveLine = MakeTag("all8");
constexpr RecordTag OctaveLineStep = MakeTag("all^");
constexpr RecordTag PedalLine = MakeTag("pedd");
constexpr RecordTag PedalStep = MakeTag("ped^");
constexpr RecordTag PedalLineEvent = MakeTag("ped~");

constexpr RecordTag Breath = MakeTag("brth");
constexpr RecordTag Dynamic = MakeTag("dyns");
constexpr RecordTag Pedal = MakeTag("pedl");
constexpr RecordTag Rehearsal = MakeTag("fing");
constexpr RecordTag TempoWord = MakeTag("temp");
constexpr RecordTag TempoMark = MakeTag("temk");
constexpr RecordTag GuitarChord = MakeTag("guch");
constexpr RecordTag Text = MakeTag("text");

} // namespace old_tags

/// Old files count lengths in the dots of their page. Returns layout units; the resolution is at least 1.
int32_t ScaleOldLength(int32_t dots, int resolution);

/// One symbol on a staff of an old file. Lengths are in layout units; they count from the left end of the staff and
/// downwards from its top line. What its kind does not have is 0.
struct OldEnfRecord
{
    /// Reads one record, and returns its share of the total that the staff block states.
    int Read(CEnfInStream& stream, int resolution);

    RecordTag tag = 0;
    bool hidden = false;
    int32_t offset = 0; ///< From the left of its box to where the symbol counts as standing.
    CRect box;
    int32_t link = 0; ///< All records of one beam, tie, tuplet, arpeggio or pedal line have the same number.
    int32_t kind = 0; ///< Of a note its accidental, of a tempo mark its beat, of a key signature its sign.
    int32_t voice = 0;

    /// The two numbers of a time signature or a tuplet. A barline has the code and the count of its endings here.
    int32_t first = 0;
    int32_t second = 0;
    int32_t count = 0; ///< Of a key's signs, a pedal line's steps, a tempo mark's beats; a pedal step's index.

    // Chords
    int32_t durationCode = 0;
    int32_t dots = 0;
    uint8_t stemFlags = 0; ///< 0 for a rest.
    std::array<uint8_t, 6> articulations = {};
    int32_t step = 0; ///< Of a note.
    uint8_t spread = 0;

    int32_t stepOffset = 0;     ///< Of a pedal step, from the start of its line.
    uint16_t textReference = 0; ///< Counts back from the end of the staff's text block.
    std::array<CPoint, 4> curve = {};
    CGuitarChunkData chord;
};

} // namespace vx
