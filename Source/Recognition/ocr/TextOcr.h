#pragma once

#include "Recognition/ocr/OcrPageImages.h"
#include "Recognition/ocr/OcrResults.h"

#include <memory>
#include <string>
#include <utility>

namespace vx {

class CLocMgrSet;
class CProgressInterface;
class CScoreBuilder;
struct StaffTable;

namespace trevakin {
class Trevakin;
}

/// A text engine. It belongs to the thread that made it: the recogniser has one for the text of each page, and whoever
/// wants a few characters read makes one for himself. The results of all its readings add up in its lists.
class CTextOcr
{
public:
    virtual ~CTextOcr() = default;

    // Reading. A rectangle that is empty or off the page holds nothing.
    /// All text above, between and below the staves.
    virtual void RecognizePage(const OcrPageImages& page, const StaffTable& staves, CProgressInterface& progress) = 0;
    virtual void RecognizeBlock(const OcrPageImages& page, const CRect& rect) = 0; ///< lines of text
    virtual void RecognizeWord(const OcrPageImages& page, const CRect& rect) = 0;  ///< gives only symbols
    virtual int RecognizeNumber(const OcrPageImages& page, const CRect& rect) = 0; ///< -1 when there is none

    /// Whether another thread can have an engine of this kind without loading much for it.
    virtual bool IsQuicklyMade() const { return true; }

    // What has been read
    SymbolList& SymbolResults() { return Results().symbols; }
    std::vector<LineResult>& LineResults() { return Results().lines; }
    std::vector<LineInfo>& LineInfos() { return Results().lineInfos; }
    void ClearResults() { Results() = {}; }
    OcrResults TakeResults() { return std::exchange(Results(), {}); }
    void AddResults(OcrResults others) { Results().AppendReading(std::move(others)); }
    virtual std::string Dump(); ///< for whoever looks for a fault
    const std::vector<ReadingNote>& Notes() { return Results().notes; }
    virtual void CompleteLines() {} ///< with what another engine makes of doubtful words

    /// Puts the lines into the builder's score, which has its notes by now. The symbols of the page tell which words
    /// are none.
    void Interpret(CLocMgrSet& symbols);

    CScoreBuilder* const pBuilder; ///< null for an engine that only reads

protected:
    explicit CTextOcr(CScoreBuilder* builder) : pBuilder(builder) {}
    virtual OcrResults& Results() = 0;
};

/// The values of the setting app_setting::TextEngine.
enum class TextEngineKind
{
    Own,
    TesseractLegacy,
    Tesseract,
    None,
};

/// Makes the engine that the program's settings ask for. It owns neither argument, and both may be null.
std::unique_ptr<CTextOcr> CreateTextOcr(const trevakin::Trevakin* networks, CScoreBuilder* builder = nullptr);

/// Call it on a thread that will read text before long: what the engine may need of other libraries takes a while to
/// load.
void PrepareTextOcr();

/// The number that a text begins with; -1 when there is none.
int NumberOfText(const char* text);

} // namespace vx
