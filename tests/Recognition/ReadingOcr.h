/*
 * Stands in for a text engine in tests: the lines given at construction are its results, and the
 * recognition calls leave them untouched whatever image they get.
 */
#pragma once

#include "Recognition/ocr/TextOcr.h"

namespace vx {

/// A text engine that has read these words.
class ReadingOcr : public CTextOcr
{
public:
    explicit ReadingOcr(std::vector<LineResult> lines) : CTextOcr(nullptr) { results.lines = std::move(lines); }

    void RecognizePage(const OcrPageImages&, const StaffTable&, CProgressInterface&) override {}
    void RecognizeBlock(const OcrPageImages&, const CRect&) override {}
    void RecognizeWord(const OcrPageImages&, const CRect&) override {}
    // Answers -1 for every rectangle, since nothing is read from the images.
    int RecognizeNumber(const OcrPageImages&, const CRect&) override { return -1; }

private:
    OcrResults& Results() override { return results; }

    OcrResults results;
};

inline SymbolResult Word(const CRect& rect, const char* text)
{
    SymbolResult word;
    word.rect = rect, word.Recognized = text;
    return word;
}

} // namespace vx
