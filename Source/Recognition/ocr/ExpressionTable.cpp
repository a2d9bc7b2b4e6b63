#include "Recognition/ocr/ExpressionTable.h"

#include "Recognition/ocr/OcrTexts.h"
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

constexpr bool ExactCase = true, AnyCase = false;
constexpr size_t ShortestMisread = 5; // letters

/// A text without punctuation stands for all that have some: "DC" is also "D.C.". The odd ones are common misreadings.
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
    {"decr", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase},
    {"decresc", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase},
    {"dim", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "dim."},
    {"dimin", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase, "dimin."},
    {"diminuendo", Row::Crescendo, CCrescendoChunkData::Diminuendo, ExactCase},
    {"accel", Row::TempoChange, CAccelerandoChunkData::Accelerando},
    {"accelerando", Row::TempoChange, CAccelerandoChunkData::Accelerando},
    {"descel", Row::TempoChange, CAccelerandoChunkData::Decelerando},
    {"descelerando", Row::TempoChange, CAccelerandoChunkData::Decelerando},
    {"poco ritard", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "poco ritard."},
    {"poco rit", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "poco rit."},
    {"rit", Row::TempoChange, CAccelerandoChunkData::Ritenuto},
    {"nt.", Row::TempoChange, CAccelerandoChunkData::Ritenuto, ExactCase},
    {"ritard", Row::TempoChange, CAccelerandoChunkData::Ritenuto, AnyCase, "ritard."},
    {"Lento", Row::Tempo, CTempoSymbolChunk::Lento},
    {"Largo", Row::Tempo, CTempoSymbolChunk::Largo},
    {"Adagio", Row::Tempo, CTempoSymbolChunk::Adagio},
    {"Andante", Row::Tempo, CTempoSymbolChunk::Andante},
    {"Allegro", Row::Tempo, CTempoSymbolChunk::Allegro},
    {"Allegretto", Row::Tempo, CTempoSymbolChunk::Allegretto},
    {"Presto", Row::Tempo, CTempoSymbolChunk::Presto},
    {"Prestissimo", Row::Tempo, CTempoSymbolChunk::Prestissimo},
    {"atempo", Row::Tempo, CTempoSymbolChunk::ATempo},
    {"a tempo", Row::Tempo, CTempoSymbolChunk::ATempo},
    {"fine", Row::Jump, CJumpChunk::Fine},
    {"DC", Row::Jump, CJumpChunk::DaCapo},
    {"D. C.", Row::Jump, CJumpChunk::DaCapo},
    {"DS", Row::Jump, CJumpChunk::DalSegno},
    {"D. S.", Row::Jump, CJumpChunk::DalSegno},
    {"To Coda", Row::Jump, CJumpChunk::ToCoda},
    {"To Coda -", Row::Jump, CJumpChunk::ToCoda},
    {"ToCoda", Row::Jump, CJumpChunk::ToCoda},
    {"Coda", Row::Jump, CJumpChunk::Coda},
    {"(l)- Coda", Row::Jump, CJumpChunk::Coda},
    {"(1)- Coda", Row::Jump, CJumpChunk::Coda},
    {"(I)- Coda", Row::Jump, CJumpChunk::Coda},
    {"DS al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"D S al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"D.X. al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"D.X al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"S al Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"D S. al C da", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"DC al Coda", Row::Jump, CJumpChunk::DaCapoAlCoda},
    {"D C al Coda", Row::Jump, CJumpChunk::DaCapoAlCoda},
    {"DS al Fine", Row::Jump, CJumpChunk::DalSegnoAlFine},
    {"D S al Fine", Row::Jump, CJumpChunk::DalSegnoAlFine},
    {"DC al Fine", Row::Jump, CJumpChunk::DaCapoAlFine},
    {"D C al Fine", Row::Jump, CJumpChunk::DaCapoAlFine},
    {"DC d Fine", Row::Jump, CJumpChunk::DaCapoAlFine},
    {"DS d Fine", Row::Jump, CJumpChunk::DalSegnoAlFine},
    {"DC d Coda", Row::Jump, CJumpChunk::DaCapoAlCoda},
    {"DS d Coda", Row::Jump, CJumpChunk::DalSegnoAlCoda},
    {"tr", Row::Trill, 0, ExactCase},
    {"Tr", Row::Trill, 0, ExactCase},
    {"8va", Row::OctaveLine, CAll8ChunkData::OctaveUp, ExactCase},
    {"8 a", Row::OctaveLine, CAll8ChunkData::OctaveUp, ExactCase},
    {"8a", Row::OctaveLine, CAll8ChunkData::OctaveUp, ExactCase},
    {"8vb", Row::OctaveLine, CAll8ChunkData::OctaveDown, ExactCase},
};

const Row* FindExpressionRow(CString text)
{
    text.ReplaceAll("  ", " ");
    text.TrimStart();
    text.TrimEnd();
    for (const Row& row : ExpressionTable)
        if (row.exactCase ? text == row.text : text.CompareIgnoreCase(row.text) == 0)
            return &row;
    return nullptr;
}

/// One letter may be missing, or be read as another of its kind.
bool IsMisreading(std::string_view read, std::string_view text)
{
    static constexpr std::string_view LookAlikes[] = {"ceo", "ltif1Ir", "nuhmr"};
    const auto [a, b] = std::mismatch(read.begin(), read.end(), text.begin(), text.end());
    if (a == read.end() || b == text.end())
        return a == read.end() && text.end() - b == 1;
    if (std::equal(a, read.end(), b + 1, text.end()))
        return true;
    const auto areAlike = [a = *a, b = *b](std::string_view letters) {
        return letters.find(a) != letters.npos && letters.find(b) != letters.npos;
    };
    return std::equal(a + 1, read.end(), b + 1, text.end()) &&
           std::any_of(std::begin(LookAlikes), std::end(LookAlikes), areAlike);
}

/// These abbreviations are many, small, and often touch the staff. No other word is like them.
const Row* FindMisreadRow(const CString& text)
{
    for (const Row& row : ExpressionTable)
        if (row.kind == Row::Crescendo && std::string_view(row.text).size() >= ShortestMisread &&
            IsMisreading(std::string_view(text), row.text))
            return &row;
    return nullptr;
}

} // namespace

const ExpressionRow* LookupExpression(const CString& read)
{
    CString text = read;
    ReplaceOcrMarks(text, false);
    for (const char* const misread : {" a1 ", " aI "}) // in small print
        text.ReplaceAll(misread, " al ");
    if (const Row* const row = FindExpressionRow(text))
        return row;
    for (const char* punctuation : {".", "-", ",", "_", "'"})
        text.ReplaceAll(punctuation, "");
    const Row* const row = FindExpressionRow(text);
    return row != nullptr ? row : FindMisreadRow(text);
}

} // namespace vx
