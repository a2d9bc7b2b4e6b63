#pragma once

#include "Recognition/ocr/OcrPageImages.h"
#include "Recognition/ocr/OcrResults.h"
#include "Recognition/ocr/VXPix.h"

#include <future>
#include <string>
#include <vector>

namespace vx {

/// Whether a word is worth a second look.
bool IsDoubtful(const SymbolResult& word);
/// Likewise, if there is time: it is in no list though all of its letters are sure, or the other way round.
bool MayBeMisread(const SymbolResult& word);

/// What hyphens join to a syllable
struct RestOfWord
{
    CString before, behind;
};

/// The words that take the place of a doubtful one, after the other engine has read them there; the same word when its
/// reading is no better. Our own engine sees the line and knows capitals from small letters of the same shape. Of
/// syllables the whole word is looked up, too. The story is told what the other engine has read, and why that isn't
/// taken.
LineResult ChooseReading(const SymbolResult& word, const SymbolList& opinion, const RestOfWord& rest = {},
                         std::string* story = nullptr);

/// Likewise for several words that seem to be pieces of one; none when they are not.
LineResult ChooseWholeWord(const SymbolResult& whole, const LineResult& pieces, const SymbolList& opinion,
                           std::string* story = nullptr);

/// Likewise for one of which our own engine has read nothing; there may be none in its place.
LineResult ChooseUnreadWord(const SymbolResult& word, const SymbolList& opinion);

/// The words of a page that our own engine is not sure of and that are in no list. The tesseract library reads them
/// while the page's music is searched, and what it makes of them counts if it is sure or reads a word that is in one.
class DoubtfulWords
{
public:
    ~DoubtfulWords();

    /// The images have to stay. The mask, which may be null, hides what is no text.
    void ReadAgain(const OcrPageImages& page, VXPix hidden, const std::vector<LineResult>& lines,
                   const SymbolList& unreadWords);
    void PutInto(OcrResults& results); ///< whose lines may have lost words since

private:
    void Wait();

    struct Reading
    {
        SymbolResult word;
        SymbolResult whole;  ///< with the ink beside it, if there is any
        LineResult own;      ///< the pieces of the whole, or else the word; empty when nothing was read there
        LineResult chosen;   ///< what takes their place
        RestOfWord rest;     ///< of the word
        std::string story{}; ///< what was read, and why it wasn't taken
    };
    class Reader;

    VXPix hidden;
    std::vector<Reading> readings;
    std::future<void> isDone;
};

} // namespace vx
