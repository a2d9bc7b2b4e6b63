#pragma once

#include "Recognition/ocr/TesseractApi.h"
#include "Recognition/ocr/TextOcr.h"

namespace vx {

/// The text engine on the tesseract library. It has the library find the lines of a region first, and then read them
/// one by one, so that the scraps of music between them do not mislead it.
class CTesseractOcr : public CTextOcr
{
public:
    CTesseractOcr(const CString& dataPath, CScoreBuilder* builder, bool combined)
        : CTextOcr(builder), api(dataPath, combined)
    {}

    void RecognizePage(const OcrPageImages& page, const StaffTable& staves, CProgressInterface& progress) override;
    void RecognizeBlock(const OcrPageImages& page, const CRect& rect) override;
    void RecognizeWord(const OcrPageImages& page, const CRect& rect) override;
    int RecognizeNumber(const OcrPageImages& page, const CRect& rect) override;
    bool IsQuicklyMade() const override { return false; }
    std::string Dump() override;

private:
    OcrResults& Results() override { return results; }

    void CollectTextRegions(CSize page, const StaffTable& staves);
    void ReadBlockLines(const OcrPageImages& page, const CRect& rect, const CProgressInterface* progress = nullptr);
    void ReadSymbols(const OcrPageImages& page, const CRect& rect, tesseract_ocr::PageSegMode mode);
    void CollectLine();

    tesseract_ocr::RecognitionAPI api;
    std::vector<CRect> regions;
    OcrResults results;
};

} // namespace vx
