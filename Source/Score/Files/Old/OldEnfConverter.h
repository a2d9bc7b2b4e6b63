#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;
class CPart;
class CScore;
class CStaff;
class CSystem;
class OldSymbolConverter;
struct OldStaffBlock;

/// Makes a score of a file before version 512. Such a file knows no bars: it has pages, on them lines, and for each
/// staff of a line the symbols with their boxes. The barlines of a line's first staff cut it into bars.
class OldEnfConverter
{
public:
    /// The stream stands behind the file's header, and the score is new.
    OldEnfConverter(CEnfInStream& stream, CScore& score);

    /// Returns false for a damaged file. The parts that the score has then can only be deleted.
    bool ConvertOldEnf();

private:
    void Skip(size_t bytes, bool present = true);
    void SkipEarlyTable();
    void ReadTextStyles();
    void ReadScoreSettings();

    void ReadPart();
    void ReadStaff(CStaff& staff);
    void ReadStaffNames(CStaff& staff);
    void ReadPage(CPart& part, OldSymbolConverter& symbols);
    void ReadLine(CPart& part, OldSymbolConverter& symbols, int resolution);
    OldStaffBlock ReadStaffBlock(int resolution);
    std::vector<CSystem*> AppendBars(CPart& part, const OldStaffBlock& block);

    void Finish();

    CEnfInStream& stream;
    CScore& score;
    const uint16_t version;
    std::vector<int16_t> staffHeights; ///< Of each size that the file has, in the dots of a page.
    size_t measureCount = 0;
};

} // namespace vx
