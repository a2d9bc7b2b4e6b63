/*
 * Chooses how often each kind of element and mark comes in the scenes for a subject. It starts
 * from the defaults of Mix, and a case changes just the numbers that matter to its net, so the
 * other kinds keep their ordinary share beside them. A net without a case gets the defaults as
 * they are.
 */
#include "SceneMix.h"

namespace vx::training {

using trevakin::NetId;

Mix MixFor(Subject subject)
{
    Mix mix;
    // The two linear classifiers are numbered from NetCount on, behind the nets. They match no
    // case of the switch and leave it through default with what is set here.
    if (subject == GraceNotes)
        mix.elements[Graces] = 60, mix.accidentals = 0.6;
    if (subject == JumpSigns)
        mix.marks[Jumps] = 12, mix.markCount = 40, mix.elements[Clefs] = 10, mix.elements[Times] = 10;
    switch (subject) {
    case NetId::FlagNet:
        mix.elements[Notes] = 60, mix.flags = 0.75;
        break;
    case NetId::DotNet:
        // Dots come not only from notes: an F clef and a repeat barline have them too.
        mix.dots = 0.7, mix.elements[Clefs] = 8, mix.elements[Barlines] = 12;
        break;
    case NetId::AccidentalsNet:
        mix.accidentals = 0.6, mix.elements[Keys] = 14, mix.elements[Rests] = 14, mix.elements[Clefs] = 5;
        mix.elements[Barlines] = 14, mix.elements[Beamed] = 18, mix.chords = 0.45;
        break;
    case NetId::NoteheadsNet:
        mix.hollow = 0.5;
        break;
    case NetId::StemMiddlesNet: // an accidental's strokes are what looks most like a stem
        mix.accidentals = 0.7, mix.elements[Keys] = 12;
        break;
    case NetId::RestsNet:
        mix.elements[Rests] = 70;
        break;
    case NetId::TimeSignNumbersNet:
        mix.elements[Times] = 45, mix.elements[Clefs] = 6;
        break;
    case NetId::SemicircleTimeSignNet:
        mix.elements[Times] = 45, mix.elements[Clefs] = 6;
        break;
    case NetId::SimileMarkNet:
        mix.elements[Repeats] = 25;
        break;
    case NetId::ShortTieNet:
        mix.elements[Ties] = 45;
        break;
    case NetId::WholeNotesNet:
    case NetId::WholeNotesOnLineNet:
    case NetId::WholeNotesOnSpaceNet:
        mix.elements[Wholes] = 40;
        break;
    case NetId::DynamicsNet:
        // The numbers follow the order of Mark: Words 8, Dynamics 30, Trills 1 and so on to
        // Brackets 1. An enumerator inserted in the middle shifts the others without a compile
        // error.
        mix.marks = {8, 30, 1, 2, 3, 1, 3, 2, 4, 1}, mix.markCount = 40;
        break;
    case NetId::TrillNet:
        mix.marks[Trills] = 14, mix.markCount = 40;
        break;
    case NetId::PedalsNet:
        mix.marks[Pedals] = 14, mix.markCount = 40;
        break;
    case NetId::SingleDigitsNet:
        mix.marks[Fingerings] = 30, mix.markCount = 50;
        break;
    case NetId::MusicalSymbolsNet:
        // Both lists replace the defaults completely, in the order of Element and Mark. A kind
        // added at the end of either enum gets 0 here, not its default, until a number is
        // appended.
        mix.elements = {30, 6, 3, 30, 6, 10, 25, 5, 3, 2, 1};
        mix.marks = {4, 6, 3, 12, 4, 5, 5, 4, 3, 1};
        mix.markCount = 30, mix.accidentals = 0.6;
        break;
    default:
        break;
    }
    return mix;
}

} // namespace vx::training
