/*
 * Finds which musical sign a piece of recognised text stands for, such as a dynamic, a tempo or a
 * jump, by looking it up in constant tables. The text is tried as it was read, then without its
 * punctuation, and last, if the caller allows it, against spellings that are merely similar. Each
 * step runs only when the one before has found nothing, so an exact match wins over a guess. The
 * tables are the only data shared between the steps, and nothing changes them.
 */
#include "Recognition/ocr/ExpressionTable.h"

#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"

#include <algorithm>
#include <string_view>

namespace vx {

namespace {

using Row = ExpressionRow;
using Mark = CDynaSymbolChunk;

// With ExactCase a row is met only in the capitals it is written in: "tr" and "Tr" have a row
// each, and "TR" meets neither.
constexpr bool ExactCase = true, AnyCase = false;
// Counted after the punctuation has gone, blanks included. "rlt." has three letters left and
// passes because of its point; "rlt" without one is too short to be guessed at.
constexpr size_t ShortestMisread = 4, ShortestAbbreviation = 2; // letters
constexpr double MostCostPerLetter = 0.2;                       // one wrong letter in five

/// A text without punctuation stands for all that have some: "DC" is also "D.C.". A small "dc" is a misread "de".
constexpr Row ExpressionTable[] = {
    {"p", Row::Dynamic, Mark::P},
    {"(p)", Row::Dynamic, Mark::P},
    {"pp", Row::Dynamic, Mark::Pp},
    {"ppp", Row::Dynamic, Mark::Ppp},
    {"pppp", Row::Dynamic, Mark::Pppp},
    {"f", Row::Dynamic, Mark::F, ExactCase},
    {"(f)", Row::Dynamic, Mark::F, ExactCase},
    {"ff", Row::Dynamic, Mark::Ff, ExactCase},
    {"fff", Row::Dynamic, Mark::Fff, ExactCase},
    {"ffff", Row::Dynamic, Mark::Ffff, ExactCase},
    {"fp", Row::Dynamic, Mark::Fp, ExactCase},
    {"mf", Row::Dynamic, Mark::Mf, ExactCase},
    {"mp", Row::Dynamic, Mark::Mp, ExactCase},
    {"cresc", Row::Crescendo, CCrescendoChunkData::Crescendo, ExactCase, "cresc."},
    {"crescendo", Row::Crescendo, CCrescendoChunkData::Crescendo, ExactCase},
    {"decrescendo", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase},
    {"decr", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "decr."},
    {"decresc", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "decresc."},
    {"dim", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "dim."},
    {"dimin", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "dimin."},
    {"diminuendo", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "diminuendo"},
    {"accel", Row::TempoChange, CAccelerandoChunkData::Accelerando},
    {"accelerando", Row::TempoChange, CAccelerandoChunkData::Accelerando, AnyCase, "accelerando"},
    {"descel", Row::TempoChange, CAccelerandoChunkData::Decelerando},
    {"descelerando", Row::TempoChange, CAccelerandoChunkData::Decelerando},
    {"poco ritard", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "poco ritard."},
    {"poco rit", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "poco rit."},
    {"rit", Row::TempoChange, CAccelerandoChunkData::Ritenuto},
    {"ritard", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "ritard."},
    {"ritardando", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "ritardando"},
    {"rall", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "rall."},
    {"rallentando", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "rallentando"},
    {"Lento", Row::Tempo, CTempoSymbolChunk::Lento},
    {"Largo", Row::Tempo, CTempoSymbolChunk::Largo},
    {"Adagio", Row::Tempo, CTempoSymbolChunk::Adagio},
    {"Andante", Row::Tempo, CTempoSymbolChunk::Andante},
    {"Allegro", Row::Tempo, CTempoSymbolChunk::Allegro},
    {"Allegretto", Row::Tempo, CTempoSymbolChunk::Allegretto},
    {"Presto", Row::Tempo, CTempoSymbolChunk::Presto},
    {"Prestissimo", Row::Tempo, CTempoSymbolChunk::Prestissimo},
    {"a tempo", Row::Tempo, CTempoSymbolChunk::ATempo},
    {"Fine", Row::Jump, CJumpChunk::Fine},
    {"DC", Row::Jump, CJumpChunk::DaCapo, ExactCase},
    {"DS", Row::Jump, CJumpChunk::DalSegno, ExactCase},
    {"To Coda", Row::Jump, CJumpChunk::ToCoda},
    {"Coda", Row::Jump, CJumpChunk::Coda},
    {"(l) Coda", Row::Jump, CJumpChunk::Coda},
    {"DS al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"DC al Coda", Row::Jump, CJumpChunk::DaCapoAlCoda},
    {"DS al Fine", Row::Jump, CJumpChunk::DalSegnoAlFine},
    {"DC al Fine", Row::Jump, CJumpChunk::DaCapoAlFine},
    {"Da Capo", Row::Jump, CJumpChunk::DaCapo},
    {"Dal Segno", Row::Jump, CJumpChunk::DalSegno},
    {"Da Capo al Coda", Row::Jump, CJumpChunk::DaCapoAlCoda},
    {"Dal Segno al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"Da Capo al Fine", Row::Jump, CJumpChunk::DaCapoAlFine},
    {"Dal Segno al Fine", Row::Jump, CJumpChunk::DalSegnoAlFine},
    {"tr", Row::Trill, 0, ExactCase},
    {"Tr", Row::Trill, 0, ExactCase},
    {"8va", Row::OctaveLine, CAll8ChunkData::OctaveUp, ExactCase},
    {"8 a", Row::OctaveLine, CAll8ChunkData::OctaveUp, ExactCase},
    {"8a", Row::OctaveLine, CAll8ChunkData::OctaveUp, ExactCase},
    {"8vb", Row::OctaveLine, CAll8ChunkData::OctaveDown, ExactCase},
};

/// They count only as they are printed: too many words are like them.
constexpr Row ShortForms[] = {
    {"cres", Row::Crescendo, CCrescendoChunkData::Crescendo, AnyCase, "cres."},
    {"D.C.", Row::Jump, CJumpChunk::DaCapo},
    {"D.S.", Row::Jump, CJumpChunk::DalSegno},
    {"Fin.", Row::Jump, CJumpChunk::Fine, ExactCase},
};

// Takes its text by value, so the tidying of blanks here doesn't reach the caller's copy. The
// result points into a constant table, or is null when no row fits.
const Row* FindExpressionRow(CString text)
{
    // Punctuation that stood between blanks leaves two of them: "D.C. - al Coda" arrives as "DC
    // al Coda" and has to become "DC al Coda" to meet its row.
    text.ReplaceAll("  ", " ");
    text.TrimStart();
    text.TrimEnd();
    const auto isText = [&](const Row& row) {
        return row.exactCase ? text == row.text : text.CompareIgnoreCase(row.text) == 0;
    };
    // The row has to be taken by reference, since its address is returned; that of a copy would be
    // invalid after the loop.
    for (const Row& row : ExpressionTable)
        if (isText(row))
            return &row;
    // These rows are kept apart because the search for similar spellings goes through
    // ExpressionTable alone. A row moved there would also attract misread words.
    const auto shortForm = std::find_if(std::begin(ShortForms), std::end(ShortForms), isText);
    return shortForm != std::end(ShortForms) ? shortForm : nullptr;
}

/// Tempos have been put right with the other terms. No other word is like the rest, if it is long enough or has the
/// point of an abbreviation.
const Row* FindMisreadRow(const CString& text, bool hasPoint)
{
    // Only a view of the caller's text, which must stay unchanged while it is in use.
    const std::string_view read(text);
    if (read.size() < (hasPoint ? ShortestAbbreviation : ShortestMisread))
        return nullptr;
    // Null when no spelling is near enough. The kind of sign is checked only afterwards, so a
    // reading that is nearest to "Largo" gives nothing at all, not the next best row.
    const Row* const row = FindMeant(read, ExpressionTable, MostCostPerLetter, PriceOfOtherLetter,
                                     [](const Row& each) { return std::string_view(each.text); });
    // Two letters are too few to guess "DC" or "DS" from: "de." passes the length check thanks to
    // its point, and could otherwise turn into a jump.
    const bool areInitials = row != nullptr && row->kind == Row::Jump && read.size() == ShortestAbbreviation;
    const bool mayBeMisread = row != nullptr && !areInitials &&
                              (row->kind == Row::Crescendo || row->kind == Row::TempoChange || row->kind == Row::Jump ||
                               row->value == CTempoSymbolChunk::ATempo);
    // A word that some list has in just this spelling is taken to be meant as it stands. The lists
    // are asked last, and only for a reading that has a suitable row.
    return mayBeMisread && !IsWrittenSoInAnyWordList(text.ToStdString()) ? row : nullptr;
}

} // namespace

// The row belongs to the tables and stays valid as long as the program runs; null means that the
// text is no known expression. Without mayBeMisread, only spellings that are in the tables count.
const ExpressionRow* LookupExpression(const CString& read, bool mayBeMisread)
{
    CString text = read;
    // The first lookup needs the punctuation still in place, as "D.C." and "Fin." are listed with
    // their points.
    ReplaceOcrMarks(text, false);
    if (const Row* const row = FindExpressionRow(text))
        return row;
    // Has to be noted before the points are removed, because it decides how short a misread word
    // may be.
    const bool hasPoint = text.Right(1) == ".";
    // The characters are dropped, not replaced by blanks, so "D.S. al Coda" becomes "DS al Coda".
    // Brackets stay, since rows such as "(p)" contain them.
    for (const char* punctuation : {".", ":", "-", ",", "_", "'"})
        text.ReplaceAll(punctuation, "");
    // FindExpressionRow trims only its own copy, but FindMisreadRow counts the characters of this
    // one, where blanks at the ends would make a short word seem long enough.
    text.TrimStart();
    text.TrimEnd();
    const Row* const row = FindExpressionRow(text);
    return row != nullptr || !mayBeMisread ? row : FindMisreadRow(text, hasPoint);
}

} // namespace vx
