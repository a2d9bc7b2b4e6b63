#pragma once

#include "Recognition/ocr/BlobLineFinder.h"
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/DoubtfulWords.h"
#include "Recognition/ocr/NeuralOverlay.h"
#include "Recognition/ocr/TextOcr.h"

namespace vx {

/// Our own text engine. It cuts the page into blobs and classifies each, lets the page's character network correct
/// that, and assembles lines and words.
class CVXOcr : public CTextOcr
{
public:
    /// Owns neither, and works without either.
    CVXOcr(const trevakin::Trevakin* networks, CScoreBuilder* builder) : CTextOcr(builder), pNeural(networks) {}

    void RecognizePage(const OcrPageImages& page, const StaffTable& staves, CProgressInterface& progress) override;
    void RecognizeBlock(const OcrPageImages& page, const CRect& rect) override;
    void RecognizeWord(const OcrPageImages& page, const CRect& rect) override;  ///< as a single character
    int RecognizeNumber(const OcrPageImages& page, const CRect& rect) override; ///< as a single digit
    void CompleteLines() override { doubtfulWords.PutInto(recognizer.results); }
    std::string Dump() override;

private:
    OcrResults& Results() override { return recognizer.results; }

    bool CutOutReference(const OcrPageImages& page, CRect rect);
    CRect ReferenceFrame() const { return {0, 0, reference.Width(), reference.Height()}; }
    void ReadLines(const std::vector<BlobLine>& lines, CProgressInterface& progress);
    void TakeNeuralSymbols(const std::vector<NeuralSymbols>& seen, const std::vector<CRect>& barlines);
    void UmlautSecondOpinion(const OcrPageImages& page);

    const trevakin::Trevakin* const pNeural;
    DoubtfulWords doubtfulWords;
    CImage reference; // the part of the page that is being read, with its ink set
    CCharRecognizer recognizer;

    // What each has read on the page before that was merged; only for the dump
    SymbolList seenByUs;
    NeuralSymbols seenByNetworks;
};

} // namespace vx
