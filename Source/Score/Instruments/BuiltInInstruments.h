/*
 * Supplies a constant table with the names, sound, transposition and colour of each instrument,
 * and no code that works on it. An entry has no number of its own: its index is its identity, so a
 * new instrument belongs at the end, and removing or moving one would give stored indices another
 * meaning. The table is constexpr at namespace level, so each source file that includes it has its
 * own copy, and entries should be compared by index and not by address.
 */
#pragma once

#include <cstdint>

namespace vx {

// An aggregate that the table fills by position. Two neighbouring fields of the same type could be
// swapped without an error from the compiler, and a field added in the middle would shift the
// values behind it.
struct BuiltInInstrument
{
    // This and the other three texts are string literals: they live as long as the program and
    // must not be freed or changed.
    const char* english;
    const char* englishAbbreviation;
    // German note names differ: B is the English B flat and Es is E flat, so Trompete (B) is
    // rightly the Trumpet (Bb). Some names hold umlauts, which take more than one byte in UTF-8.
    const char* german;
    const char* germanAbbreviation;
    // Counted from 0 as in MIDI messages, so the flute has 73 where lists that start at 1 show 74.
    // It does not identify an entry: the three horns share 60.
    int16_t program;
    // Semitones from the written to the sounding note. The Bb clarinet has -2, so a written C
    // sounds as the B flat below; the tenor saxophone has -14, an octave more; the piccolo has 12
    // and sounds an octave higher.
    int16_t transposition;
    uint32_t colour;
};

/// What new scores offer. The system templates and stored staves name instruments by their place in this list.
constexpr BuiltInInstrument BuiltInInstruments[] = {
    {"PianoR", "PiaR", "Klavier r. H.", "Klv r. H.", 0, 0, 0x000000},
    {"PianoL", "PiaL", "Klavier l. H.", "Klv l. H.", 0, 0, 0x000000},
    {"Electric Piano", "ElPiano", "E-Piano", "EPno", 4, 0, 0x404040},
    {"Harpsichord", "Harpsi", "Cembalo", "Cemb", 6, 0, 0x5F5F5F},
    {"OrganR", "OrgR", "Orgel r. H.", "Org r. H.", 19, 0, 0x808080},
    {"OrganL", "OrgL", "Orgel l. H.", "Org l. H.", 19, 0, 0x808080},
    {"Pedal", "Ped", "Pedal", "Ped", 19, 0, 0x808080},
    {"Accordion", "Acdn", "Akkordeon", "Akdn", 21, 0, 0xAAAAAA},
    {"Bandoneon", "Bndn", "Bandoneon", "Bndn", 23, 0, 0xAAAAAA},
    {"Nylon Guitar", "GuitNyl", "Nylon-Gitarre", "GitNyl", 24, -12, 0x600000},
    {"Jazz Guitar", "GuitJaz", "Jazz-Gitarre", "GitJazz", 26, -12, 0x800000},
    {"Rock Guitar", "GuitRck", "Rock-Gitarre", "GitRck", 30, -12, 0xA00000},
    {"Acoustic Bass", "BassAc", "Akustischer Bass", "BassAk", 32, -12, 0xC00000},
    {"Fingered Bass", "BassFng", "Gezupfter Bass", "BassGez", 33, -12, 0xE00000},
    {"Fretless Bass", "BassFtl", "Fretless-Bass", "BassFtl", 33, -12, 0xFF0000},
    {"Banjo", "Bnjo", "Banjo", "Bnjo", 105, -12, 0xFF4040},
    {"Sop Sax (Bb)", "SopSax", "Sopran-Sax (B)", "SopSax", 64, -2, 0x000060},
    {"Alto Sax (Eb)", "AltSax", "Alt-Sax (Es)", "AltSax", 65, -9, 0x000080},
    {"Tenor Sax (Bb)", "TenSax", "Tenor-Sax (B)", "TenSax", 66, -14, 0x0000A0},
    {"Bari Sax (Eb)", "BariSax", "Bariton-Sax (Es)", "BariSax", 67, -21, 0x0000C0},
    {"Bass Sax (Bb)", "BsSax", "Bass-Sax (B)", "BsSax", 67, -26, 0x0000E0},
    {"Flute", "Flu", "Flöte", "Fl", 73, 0, 0x006000},
    {"Alto Flute (G)", "AltFlu", "Alt-Flöte (G)", "AltFl", 73, -5, 0x008000},
    {"Piccolo", "Piclo", "Piccolo", "Picc", 72, 12, 0x009500},
    {"Oboe", "Obo", "Oboe", "Ob", 68, 0, 0x00AA00},
    {"English Horn (F)", "EngHrn", "Englischhorn (F)", "EngHrn", 69, -7, 0x00BF00},
    {"Sop. Clarinet (Eb)", "SopCla", "Sop.-Klarinette (Es)", "SopKl", 71, 3, 0x00D500},
    {"Clarinet (A)", "ClaA", "Klarinette (A)", "KlA", 71, -3, 0x00E000},
    {"Clarinet (Bb)", "Cla", "Klarinette (B)", "Kl", 71, -2, 0x00EA00},
    {"Alto Clarinet (Eb)", "AltCla", "Alt-Klarinette (Es)", "AltKl", 71, -9, 0x00FF00},
    {"Bass Clarinet (Bb)", "BsCla", "Bass-Klarinette (B)", "BsKl", 71, -14, 0x2BFF2B},
    {"Bassoon", "Bassn", "Fagott", "Fag", 70, 0, 0x55FF55},
    {"Contrabassoon", "CntBsn", "Kontrafagott", "KFag", 70, -12, 0x80FF80},
    {"Horn (G)", "Hrn", "Horn (G)", "HrnG", 60, -5, 0x000060},
    {"Horn (F)", "HrnF", "Horn (F)", "HrnF", 60, -7, 0x000060},
    {"Horn (A)", "HrnA", "Horn (A)", "HrnA", 60, -3, 0x000060},
    {"Trumpet (Eb)", "TrpEfl", "Trompete (Es)", "TrpEs", 56, 3, 0x000080},
    {"Trumpet in D", "TrpD", "Trompete (D)", "TrpD", 56, 2, 0x0000A0},
    {"Trumpet C", "TrpC", "Trompete (C)", "TrpC", 56, 0, 0x0000C0},
    {"Trumpet (Bb)", "TrpBfl", "Trompete (B)", "TrpB", 56, -2, 0x0000E0},
    {"Trumpet (A)", "TrpA", "Trompete (A)", "TrpA", 56, -3, 0x0000E9},
    {"Bass Trumpet (Bb)", "BsTrp", "Bass-Trompete (B)", "BsTrp", 56, -14, 0x0000FF},
    {"Trombone", "Trbn", "Posaune", "Pos", 57, 0, 0x2020FF},
    {"Contrabass Trombone", "CntTrbn", "Kontrabass-Posaune", "KbsPos", 57, 0, 0x4040FF},
    {"Flugelhorn (Bb)", "Flug", "Flügelhorn (B)", "Flüg", 58, -2, 0x5555FF},
    {"Alto Horn (Eb)", "AltHrn", "Alt-Horn (Es)", "AltHrn", 58, -9, 0x6A6AFF},
    {"Baritone Horn C", "BarHrn", "Bariton-Horn", "BarHrn", 58, 0, 0x8080FF},
    {"Bass Tuba", "BsTub", "Bass-Tuba", "Tuba", 58, 0, 0x9595FF},
    {"Cntra Bass Tuba", "CntTub", "Kontrabass-Tuba", "KbsTuba", 58, 0, 0xAAAAFF},
    {"Violin I", "Vio1", "Violine I", "Vln1", 40, 0, 0x600000},
    {"Violin II", "Vio2", "Violine II", "Vln2", 40, 0, 0x800000},
    {"Viola", "Vla", "Viola", "Vla", 41, 0, 0xA00000},
    {"Cello", "Cel", "Cello", "Vcl", 42, 0, 0xC00000},
    {"Contrabass", "CntBass", "Kontrabass", "KntBass", 43, -12, 0xE00000},
    {"String Bass", "StBass", "Streichbass", "StBass", 43, -12, 0xFF0000},
    {"Harp", "Hrp", "Harfe", "Hrfe", 46, 0, 0xFF4040},
    {"Timpani", "Tim", "Pauke", "Pk", 47, 0, 0x004080},
    {"Marimbas", "Mrmb", "Marimbas", "Mrmb", 12, 0, 0x0060C0},
    {"Xylophone", "Xylo", "Xylophon", "Xyl", 13, 0, 0x0080FF},
    {"Triangle", "Tri", "Triangel", "Tri", 121, 0, 0x40A0FF},
    {"Soprano", "Sop", "Sopran", "S", 53, 0, 0x600060},
    {"Alto", "Alt", "Alt", "A", 52, 0, 0x800080},
    {"Tenor", "Ten", "Tenor", "T", 53, 0, 0xA000A0},
    {"Bass", "Bass", "Bass", "B", 52, 0, 0xC000C0},
    {"Mezzo-Soprano", "MezSop", "Mezzo-Sopran", "MezSop", 53, 0, 0xE000E0},
    {"Countertenor", "CtrTen", "Countertenor", "CtrTen", 52, 0, 0xFF00FF},
    {"Womens Voices", "Wmn", "Frauenstimmen", "Frau", 53, 0, 0x000000},
    {"Mens Voices", "Men", "Männerstimmen", "Män", 52, 0, 0x000000},
    {"Drum", "Drum", "Schlagzeug", "Schlz", 118, 0, 0x000000},
};

} // namespace vx
