#pragma once

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>

/// What MusicXML calls the things of a score, for the export and the import alike.
namespace vx::musicxml {

/// Where a table has several names for a code, the first one is written.
struct Name
{
    int32_t code;
    const char* name;
};

/// Stands before the id of a part in the name of a miscellaneous field: see MusicXMLExporter::SoundsAsWritten.
inline constexpr const char* TranspositionOfTablature = "transposition of ";

inline constexpr Name NoteTypes[] = {
    {duration::Breve, "breve"},
    {duration::Whole, "whole"},
    {duration::Half, "half"},
    {duration::Quarter, "quarter"},
    {duration::Eighth, "eighth"},
    {duration::Sixteenth, "16th"},
    {duration::ThirtySecond, "32nd"},
    {duration::SixtyFourth, "64th"},
    {duration::HundredTwentyEighth, "128th"},
    {duration::Breve, "long"},
    {duration::HundredTwentyEighth, "256th"},
};

/// How notes stand among words, as in "Rasch (\u2669 = 108)".
inline constexpr Name NoteLetters[] = {
    {duration::Breve, "\U0001D15C"},
    {duration::Whole, "\U0001D15D"},
    {duration::Half, "\U0001D15E"},
    {duration::Quarter, "\u2669"},
    {duration::Eighth, "\u266A"},
    {duration::Sixteenth, "\U0001D161"},
    {duration::ThirtySecond, "\U0001D162"},
    {duration::SixtyFourth, "\U0001D163"},
    {duration::HundredTwentyEighth, "\U0001D164"},
};

inline constexpr Name Accidentals[] = {
    {CNoteChunk::Natural, "natural"},          {CNoteChunk::Flat, "flat"},
    {CNoteChunk::DoubleFlat, "flat-flat"},     {CNoteChunk::Sharp, "sharp"},
    {CNoteChunk::DoubleSharp, "double-sharp"}, {CNoteChunk::Sharp, "natural-sharp"},
    {CNoteChunk::Flat, "natural-flat"},        {CNoteChunk::DoubleSharp, "sharp-sharp"},
};

// These two also stand at single notes, as marks of theirs.
constexpr int32_t Sforzato = CDynaSymbolChunk::Sf;
constexpr int32_t Sforzando = CDynaSymbolChunk::Sfz;

/// The first name of a kind is its sign. The others are texts on a mark that sounds the same.
inline constexpr Name Dynamics[] = {
    {CDynaSymbolChunk::Ppp, "ppp"},    {CDynaSymbolChunk::Pp, "pp"},       {CDynaSymbolChunk::P, "p"},
    {CDynaSymbolChunk::Mp, "mp"},      {CDynaSymbolChunk::Mf, "mf"},       {CDynaSymbolChunk::F, "f"},
    {CDynaSymbolChunk::Ff, "ff"},      {CDynaSymbolChunk::Fff, "fff"},     {CDynaSymbolChunk::Pppp, "pppp"},
    {CDynaSymbolChunk::Ffff, "ffff"},  {CDynaSymbolChunk::Fp, "fp"},       {CDynaSymbolChunk::Sf, "sf"},
    {CDynaSymbolChunk::Sfz, "sfz"},    {CDynaSymbolChunk::Pppp, "ppppp"},  {CDynaSymbolChunk::Pppp, "pppppp"},
    {CDynaSymbolChunk::Ffff, "fffff"}, {CDynaSymbolChunk::Ffff, "ffffff"}, {CDynaSymbolChunk::Fp, "sfp"},
    {CDynaSymbolChunk::Fp, "sfpp"},    {CDynaSymbolChunk::Sf, "rf"},       {CDynaSymbolChunk::Sfz, "rfz"},
    {CDynaSymbolChunk::Sfz, "fz"},     {CDynaSymbolChunk::Sfz, "sffz"},
};

/// Those that only newer versions of MusicXML have, or none. They are written as texts.
inline constexpr Name OtherDynamics[] = {
    {CDynaSymbolChunk::Ppp, "n"},          {CDynaSymbolChunk::Mf, "pf"},       {CDynaSymbolChunk::Fp, "sfzp"},
    {CDynaSymbolChunk::Sf, "sff"},         {CDynaSymbolChunk::Sfz, "ffz"},     {CDynaSymbolChunk::Sfz, "sfffz"},
    {CDynaSymbolChunk::Fp, "rfp"},         {CDynaSymbolChunk::Sf, "rinf"},     {CDynaSymbolChunk::Sf, "rinforz"},
    {CDynaSymbolChunk::Sf, "rinforzando"}, {CDynaSymbolChunk::Sf, "sforzato"}, {CDynaSymbolChunk::Sfz, "sforz"},
    {CDynaSymbolChunk::Sfz, "sforzando"},
};

inline constexpr Name TempoWords[] = {
    {CTempoSymbolChunk::Lento, "Lento"},     {CTempoSymbolChunk::Largo, "Largo"},
    {CTempoSymbolChunk::Adagio, "Adagio"},   {CTempoSymbolChunk::Andante, "Andante"},
    {CTempoSymbolChunk::Allegro, "Allegro"}, {CTempoSymbolChunk::Allegretto, "Allegretto"},
    {CTempoSymbolChunk::Presto, "Presto"},   {CTempoSymbolChunk::Prestissimo, "Prestissimo"},
    {CTempoSymbolChunk::ATempo, "a tempo"},
};

/// Some programs write a bare number where the tempo changes. It is there to be heard, so the score hides it.
inline bool IsTempoNumber(std::string_view text, int tempo) { return text == std::to_string(tempo); }

/// What other programs write at the start of a passage that gets louder or softer, without capitals and full stops.
inline constexpr Name CrescendoWords[] = {
    {CRelativeDynamicChunkData::Crescendo, "crescendo"},   {CRelativeDynamicChunkData::Diminuendo, "decrescendo"},
    {CRelativeDynamicChunkData::Crescendo, "cresc"},       {CRelativeDynamicChunkData::Diminuendo, "decresc"},
    {CRelativeDynamicChunkData::Diminuendo, "diminuendo"}, {CRelativeDynamicChunkData::Diminuendo, "dim"},
    {CRelativeDynamicChunkData::Diminuendo, "dimin"},      {CRelativeDynamicChunkData::Diminuendo, "morendo"},
    {CRelativeDynamicChunkData::Diminuendo, "smorzando"},  {CRelativeDynamicChunkData::Diminuendo, "smorz"},
    {CRelativeDynamicChunkData::Diminuendo, "perdendosi"},
};

/// They only tell how much.
inline bool IsAmountWord(std::string_view word)
{
    constexpr std::string_view Amounts[] = {"a", "e", "molto", "piu", "poco", "sempre", "un"};
    return std::find(std::begin(Amounts), std::end(Amounts), word) != std::end(Amounts);
}

/// Words over a passage that gets faster or slower.
inline constexpr Name TempoChangeWords[] = {
    {CAccelerandoChunkData::Accelerando, "accel."},
    {CAccelerandoChunkData::Decelerando, "decel."},
    {CAccelerandoChunkData::Ritenuto, "rit."},
};

/// What other programs write there, without capitals and full stops.
inline constexpr Name TempoChangeTerms[] = {
    {CAccelerandoChunkData::Accelerando, "accel"},      {CAccelerandoChunkData::Accelerando, "accelerando"},
    {CAccelerandoChunkData::Accelerando, "stringendo"}, {CAccelerandoChunkData::Accelerando, "string"},
    {CAccelerandoChunkData::Decelerando, "decel"},      {CAccelerandoChunkData::Decelerando, "decelerando"},
    {CAccelerandoChunkData::Ritenuto, "rit"},           {CAccelerandoChunkData::Ritenuto, "ritard"},
    {CAccelerandoChunkData::Ritenuto, "ritardando"},    {CAccelerandoChunkData::Ritenuto, "riten"},
    {CAccelerandoChunkData::Ritenuto, "ritenuto"},      {CAccelerandoChunkData::Ritenuto, "rall"},
    {CAccelerandoChunkData::Ritenuto, "rallent"},       {CAccelerandoChunkData::Ritenuto, "rallentando"},
    {CAccelerandoChunkData::Ritenuto, "allarg"},        {CAccelerandoChunkData::Ritenuto, "allargando"},
    {CAccelerandoChunkData::Ritenuto, "slentando"},     {CAccelerandoChunkData::Ritenuto, "calando"},
};

/// All these words last up to the next dynamic or tempo, or else so many bars more than their own.
constexpr int LongestWordInBars = 4;

/// A "rit." in one of the last bars lasts until there.
inline bool EndsPiece(const CSystem& bar)
{
    return bar.GetNextSystem() == nullptr || bar.GetEndBarline()->GetKind() == CBarlineChunk::Final;
}

inline constexpr Name JumpWords[] = {
    {CJumpChunk::DaCapoAlCoda, "D.C. al Coda"},
    {CJumpChunk::DalSegnoAlCoda, "D.S. al Coda"},
    {CJumpChunk::DaCapoAlFine, "D.C. al Fine"},
    {CJumpChunk::DaCapoAlSegno, "D.C. al Segno"},
    {CJumpChunk::Fine, "Fine"},
    {CJumpChunk::DalSegnoAlFine, "D.S. al Fine"},
    {CJumpChunk::ToCoda, "To Coda"},
    {CJumpChunk::DaCapo, "D.C."},
    {CJumpChunk::DalSegno, "D.S."},
};

inline std::string LettersOf(std::string_view text)
{
    std::string letters;
    for (const char c : text) {
        if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'))
            letters += static_cast<char>(c | 0x20);
    }
    return letters;
}

/// Whether a text is "A tempo." or the like, which ends a "rit." however it is spelled.
inline bool IsATempo(std::string_view text) { return LettersOf(text) == "atempo"; }

inline constexpr Name JumpSigns[] = {{CJumpChunk::Coda, "coda"}, {CJumpChunk::Segno, "segno"}};

/// Returns null for a code that the table lacks.
template <size_t Count>
const char* NameOf(const Name (&table)[Count], int32_t code)
{
    for (const Name& row : table) {
        if (row.code == code)
            return row.name;
    }
    return nullptr;
}

/// Returns 0 for a name that the table lacks.
template <size_t Count>
int32_t CodeOf(const Name (&table)[Count], std::string_view name)
{
    for (const Name& row : table) {
        if (row.name == name)
            return row.code;
    }
    return 0;
}

/// Where a text such as "poco f", "p dolce" or "[mf]" says how loud it is.
struct DynamicInText
{
    int32_t kind = 0; ///< 0 when it says nothing
    size_t start = 0;
    size_t length = 0;
};

inline bool IsInWord(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c & 0x80) != 0; }

/// Of several ones the last holds from there on.
inline DynamicInText FindDynamic(std::string_view text)
{
    DynamicInText found;
    for (size_t start = 0; start < text.size(); ++start) {
        const size_t end =
            static_cast<size_t>(std::find_if_not(text.begin() + start, text.end(), IsInWord) - text.begin());
        const std::string_view word = text.substr(start, end - start);
        const int32_t usual = CodeOf(Dynamics, word);
        if (const int32_t kind = usual != 0 ? usual : CodeOf(OtherDynamics, word))
            found = {kind, start, word.size()};
        start = end;
    }
    return found;
}

/// The elements around the marks of a chord.
inline constexpr std::string_view Articulations = "articulations", Ornaments = "ornaments", Technical = "technical";

struct MarkName
{
    const char* name;
    ArticulationKind kind;
    std::string_view group = {}; ///< Empty where the score has no sign of its own: then the name is only read.
};

/// MusicXML has the names of the mordents the other way round: see StemArticulations.
inline constexpr MarkName Marks[] = {
    {"accent", ArticulationKind::Accent, Articulations},
    {"strong-accent", ArticulationKind::StrongAccent, Articulations},
    {"staccato", ArticulationKind::Staccato, Articulations},
    {"tenuto", ArticulationKind::Tenuto, Articulations},
    {"turn", ArticulationKind::Turn, Ornaments},
    {"inverted-mordent", ArticulationKind::Mordent, Ornaments},
    {"mordent", ArticulationKind::InvertedMordent, Ornaments},
    {"down-bow", ArticulationKind::DownBow, Technical},
    {"up-bow", ArticulationKind::UpBow, Technical},
    {"staccatissimo", ArticulationKind::Staccato},
    {"spiccato", ArticulationKind::Staccato},
    {"detached-legato", ArticulationKind::Tenuto},
    {"detached-legato", ArticulationKind::Staccato},
    {"inverted-turn", ArticulationKind::Turn},
    {"delayed-turn", ArticulationKind::Turn},
    {"delayed-inverted-turn", ArticulationKind::Turn},
    {"vertical-turn", ArticulationKind::Turn},
    {"inverted-vertical-turn", ArticulationKind::Turn},
};

/// The heads of notes by their kinds. Where a name stands for two, one is filled.
struct NoteHead
{
    uint8_t kind;
    const char* name;
    const char* filled = nullptr;
};

inline constexpr NoteHead NoteHeads[] = {
    {1, "triangle", "yes"}, {2, "triangle", "no"}, {3, "diamond", "yes"}, {4, "diamond", "no"}, {5, "x"},
};

inline constexpr std::string_view StepLetters = "CDEFGAB";

/// Strings and frets know no key signature: their black keys count as sharps.
constexpr SpelledPitch SpellWithSharps(int key)
{
    constexpr int Steps[] = {0, 0, 1, 1, 2, 3, 3, 4, 4, 5, 5, 6};
    const int inOctave = key % SemitonesInOctave;
    return {key / SemitonesInOctave, Steps[inOctave], inOctave > 0 && Steps[inOctave] == Steps[inOctave - 1] ? 1 : 0};
}

/// The lyric that only carries on the syllable before it.
inline constexpr const char* ExtenderText = "_";

/// Returns the diatonic step (middle C is 35) under which a drum note at ReferenceStep is shown on so many lines.
constexpr int UnpitchedStepAtReference(int visibleLines)
{
    constexpr int Steps[] = {35, 33, 31, 33, 36, 37};
    return visibleLines >= 1 && visibleLines <= 5 ? Steps[visibleLines] : Steps[0];
}

} // namespace vx::musicxml
