/*
 * Picks the text engine by the program's settings and does what the engines have in common once
 * they have read. An engine fills the lists behind Results(); Interpret and Dump here work on
 * those lists alone. Interpret first lets the engine complete its lines, then throws out words
 * that prove to be signs, then lines left without words, and only after that hands the rest to the
 * interpreter. Dump writes the same lists as text and is built from small helpers that each write
 * one record into the stream of their caller.
 */
#include "Recognition/ocr/TextOcr.h"

#include "Framework/Platform/Log.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/SignsInWords.h"
#include "Recognition/ocr/OcrInterpreter.h"
#include "Recognition/ocr/TesseractApi.h"
#include "Recognition/ocr/TesseractOcr.h"
#include "Recognition/ocr/VXOcr.h"
#include "Recognition/page/RectGeometry.h"
#include "Score/ProgramSettings.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

namespace vx {

namespace {

/// The engine of a user who wants no text read at all.
class DummyOcr : public CTextOcr
{
public:
    // Without a builder, Interpret stops short of the interpreter, so this engine leaves the score
    // alone.
    DummyOcr() : CTextOcr(nullptr) {}

    void RecognizePage(const OcrPageImages&, const StaffTable&, CProgressInterface&) override {}
    void RecognizeBlock(const OcrPageImages&, const CRect&) override {}
    void RecognizeWord(const OcrPageImages&, const CRect&) override {}
    // The same answer as NumberOfText gives for a text without a number, so callers need no
    // special case.
    int RecognizeNumber(const OcrPageImages&, const CRect&) override { return -1; }

private:
    OcrResults& Results() override { return results; }

    // The accessors of the base class return references into this, so it has to exist although the
    // engine puts nothing in it.
    OcrResults results;
};

/// Writes the fields of a record, each behind its tabs and before a blank.
class DumpedRecord
{
public:
    DumpedRecord(std::ostream& out, int indent) : out(out), tabs(indent, '\t') {}

    template <class T>
    DumpedRecord& Field(const char* key, const T& value)
    {
        // boolalpha stays set in the stream. It writes a bool as true or false, which is why
        // DumpSymbol casts isSure to int to get a number.
        out << tabs << key << ": " << std::boolalpha << value << ' ';
        return *this;
    }
    // Rectangles and CStrings are turned into printable text first and then go through the
    // template above.
    DumpedRecord& Field(const char* key, const CRect& rect) { return Field(key, RectText(RectToXYWH(rect))); }
    DumpedRecord& Field(const char* key, const CString& text) { return Field(key, text.ToStdString()); }

private:
    std::ostream& out;
    const std::string tabs;
};

void DumpSymbol(std::ostream& out, const SymbolResult& symbol, int indent)
{
    // The temporary record lives until the end of the whole chain, so each Field can return a
    // reference to it.
    DumpedRecord(out, indent)
        .Field("Rect", symbol.rect)
        .Field("Recognized", symbol.Recognized)
        .Field("Alternative", symbol.Alternative)
        .Field("Group", symbol.Group)
        .Field("Line", symbol.Line)
        .Field("sLine", symbol.sLine)
        .Field("iItalic", symbol.iItalic)
        .Field("countBlack", symbol.countBlack)
        .Field("Umlaut", symbol.Umlaut)
        .Field("Guess", std::string_view(symbol.Guess))
        .Field("Sure", int(symbol.isSure))
        .Field("bInserted", symbol.bInserted);
}

void DumpLineInfo(std::ostream& out, const LineInfo& info)
{
    DumpedRecord(out, 0)
        .Field("nLine", info.nLine)
        .Field("rcLine", info.rcLine)
        .Field("nChar", info.nChar)
        .Field("group", info.group)
        .Field("lineHeight", info.lineHeight)
        .Field("AnchorPoint", PointText(info.AnchorPoint));
}

void DumpLine(std::ostream& out, const LineResult& line)
{
    out << "Rect: " << RectText(RectToXYWH(BoundsOfLine(line))) << '\n';
    for (const SymbolResult& word : line) {
        DumpSymbol(out, word, 1);
        // Compares addresses, not contents, so that two equal words are still told apart. The last
        // word gets no line break, because Dump adds one after each line.
        if (&word != &line.back())
            out << '\n';
    }
}

} // namespace

void CTextOcr::Interpret(CLocMgrSet& symbols)
{
    // Has to come first: the test below goes by the group and the box that a word has after
    // completion.
    CompleteLines();
    // What nobody had read until then may be a slur.
    const auto isSign = [&](const SymbolResult& word) {
        // Words of other groups are kept without asking the symbols of the page.
        return word.Group == SymbolGroup::SecondReading && IsWordOfSigns(symbols, word.rect);
    };
    std::vector<LineResult>& lines = LineResults();
    for (LineResult& line : lines)
        line.erase(std::remove_if(line.begin(), line.end(), isSign), line.end());
    // A line that consisted of signs alone is empty by now and would give the interpreter nothing
    // to place. The line infos are not thinned out here, so don't pair the two lists by position.
    lines.erase(std::remove_if(lines.begin(), lines.end(), [](const LineResult& line) { return line.empty(); }),
                lines.end());
    // An engine that only reads still gets its lists tidied by the steps above.
    if (pBuilder != nullptr)
        COcrInterpreter(*pBuilder, symbols).Interpret(LineResults(), LineInfos());
}

std::string CTextOcr::Dump()
{
    std::ostringstream out;
    out << "Lines info[" << LineInfos().size() << "]:\n";
    for (const LineInfo& info : LineInfos()) {
        DumpLineInfo(out << "  linfo: ", info);
        out << '\n';
    }
    out << "Lines results[" << LineResults().size() << "]:\n";
    for (size_t i = 0; i < LineResults().size(); ++i) {
        DumpLine(out << "  " << i << " lres: ", LineResults()[i]);
        out << '\n';
    }
    out << "Symbols results[" << SymbolResults().size() << "]:\n";
    for (const SymbolResult& symbol : SymbolResults()) {
        DumpSymbol(out << "  symb: ", symbol, 0);
        out << '\n';
    }
    return out.str() + '\n';
}

// Only our own engine takes the networks; the two Tesseract kinds are one class and differ in its
// last argument.
std::unique_ptr<CTextOcr> CreateTextOcr(const trevakin::Trevakin* networks, CScoreBuilder* builder)
{
    const int setting = ProgramSettings().GetInt(app_setting::TextEngine);
    // The setting is any integer, so the cast can give a value outside the enumeration. Such a
    // value is logged and then treated like Own.
    switch (TextEngineKind(setting)) {
    case TextEngineKind::TesseractLegacy:
        return std::make_unique<CTesseractOcr>(TesseractDataPath(), builder, false);
    case TextEngineKind::Tesseract:
        return std::make_unique<CTesseractOcr>(TesseractDataPath(), builder, true);
    case TextEngineKind::None:
        return std::make_unique<DummyOcr>();
    case TextEngineKind::Own:
        break;
    default:
        VX_LOG(Warning) << "unknown OCR engine option: " << setting;
    }
    return std::make_unique<CVXOcr>(networks, builder);
}

void PrepareTextOcr()
{
    const bool readsText = ProgramSettings().GetBool(app_setting::RecognizeText);
    // Our own engine asks Tesseract about doubtful umlauts, in this same language. The other kinds
    // load nothing here.
    if (readsText && TextEngineKind(ProgramSettings().GetInt(app_setting::TextEngine)) == TextEngineKind::Own)
        tesseract_ocr::LoadAhead(tesseract_ocr::LanguageOfDictionary());
}

int NumberOfText(const char* text)
{
    const int value = int(std::strtol(text, nullptr, 10));
    // strtol answers 0 both for "0" and for a text without digits, and the first character decides
    // between them: "12a" gives 12, "0" gives 0, "abc" gives -1.
    return value != 0 || text[0] == '0' ? value : -1;
}

} // namespace vx
