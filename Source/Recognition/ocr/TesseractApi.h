#pragma once

#include "Recognition/ocr/OcrPageImages.h"
#include "Recognition/ocr/OcrResults.h"
#include "Recognition/ocr/VXPix.h"

#include <functional>
#include <future>

namespace tesseract {
class PageIterator;
class ResultIterator;
class TessBaseAPI;
} // namespace tesseract

namespace vx {

CString TesseractDataPath(); ///< the folder with the language data that comes with the program

namespace tesseract_ocr {

/// What a text is read as. With the data of both languages the library needs more time, and takes "ü" for "ii" or "u"
/// where English has such a word.
enum class Language
{
    English,
    German,
    Either,
};
Language LanguageOfDictionary(); ///< the one that the user has chosen; English when there is none

/// Lets another thread load the language data for the combined recogniser of this one, which may need it soon.
void LoadAhead(Language language);

/// Reads with the combined recogniser of this thread in another one, which is done when the future is ready. Until then
/// whoever needs that recogniser here waits for it.
std::future<void> ReadAside(Language language, std::function<void()> read);

/// What the library is to expect in an image.
enum class PageSegMode
{
    Block = 6,
    Word = 8,
    Character = 10,
    SparseText = 11,
};

/// The tesseract library in the terms of a page. Each thread loads the language data once, with the first image, and
/// all its objects of this class share the recogniser: they cost nothing to make, and each reads its image before
/// another sets one. Without language data nothing is read.
class BaseAPI
{
public:
    void SetPageSegMode(PageSegMode newMode) { mode = newMode; } ///< for the images that are set from now on
    void Clear();                                                ///< lets the image and its results go

protected:
    BaseAPI(const CString& dataPath, bool combined, Language language)
        : dataPath(dataPath), combined(combined), language(language)
    {}
    ~BaseAPI() = default;

    tesseract::TessBaseAPI* ApiOfThread() const; ///< null when the language data cannot be loaded

    tesseract::TessBaseAPI* pApi = nullptr; ///< null while there is no image to read
    PageSegMode mode = PageSegMode::Block;

private:
    CString dataPath;
    bool combined;
    Language language;
};

class LayoutAnalysisAPI : public BaseAPI
{
public:
    /// How much of the page around a rectangle the library is shown.
    void SetBorders(int x, int y) { borderX = x, borderY = y; }
    /// Blank rows to add above and below, so that the library sees how tall the letters of a single word are.
    void SetRoom(int above, int below) { roomAbove = above, roomBelow = below; }
    void Hide(VXPix mask) { hidden = std::move(mask); } ///< in the images that are set from now on
    void SetImage(const OcrPageImages& page, const CRect& rect);

    std::vector<XYWHRect> TextLineBoxes();   ///< those that lie inside the rectangle
    std::vector<XYWHRect> MergedTextLines(); ///< from the top down; boxes that stand side by side are one

protected:
    using BaseAPI::BaseAPI;

    CRect BoxOnPage(const tesseract::PageIterator& iterator, int level) const;

    CRect region;

private:
    VXPix hidden;
    CPoint origin; ///< of the library's image
    int borderX = 5, borderY = 5, roomAbove = 0, roomBelow = 0;
};

class RecognitionAPI : public LayoutAnalysisAPI
{
public:
    /// Combined is the library's own choice of recogniser; otherwise it is the older one, if there is data for it.
    RecognitionAPI(const CString& dataPath, bool combined, Language language = Language::Either)
        : LayoutAnalysisAPI(dataPath, combined, language)
    {}

    /// Reads the image, and appends the words inside the rectangle and their symbols. Lines count from 1.
    void RecognizeInto(OcrResults& target);
    /// Reads the image, and appends all its symbols.
    void RecognizeSymbolsInto(OcrResults& target);

    bool dropsDoubtful = false; ///< RecognizeInto leaves out doubtful words, unless they stand among sure ones

private:
    void CollectWordsAndSymbols(OcrResults& target, tesseract::ResultIterator& word) const;
    void CollectSymbols(OcrResults& target, tesseract::ResultIterator& word) const;
    SymbolResult ResultAt(const tesseract::ResultIterator& iterator, int level, int line) const;
    void AppendWordSymbols(OcrResults& target, int line, const tesseract::ResultIterator& word) const;
};

} // namespace tesseract_ocr

} // namespace vx
