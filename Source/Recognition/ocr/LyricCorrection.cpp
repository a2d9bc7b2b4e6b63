#include "Recognition/ocr/LyricCorrection.h"

#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

namespace vx {

namespace {

/// One verse of a staff as a text: behind each syllable stands a blank, or "|" when its word goes on.
struct LyricTextLine
{
    void Append(CVerticalEventChunk& event, const LyricSyllable& syllable)
    {
        CString letters = syllable.text;
        letters.ReplaceAll("|", "");
        if (letters.IsEmpty() || letters == "_" || letters == "-")
            return;
        // Several words may be sung on one note.
        chunks.push_back({&event, 1 + int(std::count(&letters[0], &letters[0] + letters.GetLength(), ' '))});
        text += letters + (syllable.separator == LyricSyllable::Hyphen ? '|' : ' ');
        chunks.back().end = text.GetLength() - 1;
    }

    /// Where syllables stand close, printers leave out the hyphen between them.
    void JoinDividedWords(const OcrWordCorrector& dictionary)
    {
        std::string joined = text.ToStdString();
        for (Chunk& chunk : chunks) {
            const size_t end = size_t(chunk.end), next = end + 1;
            if (joined[end] != ' ' || next >= joined.size())
                continue;
            const size_t start = end == 0 ? 0 : joined.rfind(' ', end - 1) + 1;
            chunk.goesOn = dictionary.IsDividedWord(joined.substr(start, end - start),
                                                    joined.substr(next, joined.find(' ', next) - next));
            if (chunk.goesOn)
                joined[end] = '|';
        }
        text = joined;
    }

    void WriteBack(int verse) const
    {
        CString rest = text;
        for (const Chunk& chunk : chunks) {
            LyricSyllable syllable = chunk.event->GetLyric(verse);
            if (chunk.goesOn)
                syllable.separator = LyricSyllable::Hyphen;
            syllable.text.Clear();
            for (int i = 0; i < chunk.words; ++i) {
                const CString word = rest.LeadingRunNotIn(" |");
                syllable.text += i == 0 ? word : " " + word;
                rest = rest.MidFrom(word.GetLength() + 1);
            }
            ReplaceOcrMarks(syllable.text, false);
            chunk.event->SetLyric(verse, syllable);
        }
    }

    struct Chunk
    {
        CVerticalEventChunk* event;
        int words;
        int end = 0; ///< where the text has the separator behind it
        bool goesOn = false;
    };
    std::vector<Chunk> chunks;
    CString text;
};

std::vector<LyricTextLine> CollectLyricText(const CStaff& staff)
{
    std::vector<LyricTextLine> verses;
    for (const CMeasure* measure : staff.GetMeasures())
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const std::vector<LyricSyllable>& lyrics = event->GetLyrics();
            verses.resize(std::max(verses.size(), lyrics.size()));
            for (size_t verse = 0; verse < lyrics.size(); ++verse)
                verses[verse].Append(*event, lyrics[verse]);
        }
    return verses;
}

/// Of the built-in lists, the only one that a verse may be written in.
const OcrWordCorrector* FindLanguageOf(const CString& verse)
{
    const OcrWordCorrector *const english = GetWordCorrector(0), *const german = GetWordCorrector(1);
    const bool isEnglish = !english->IsForeign(verse), isGerman = !german->IsForeign(verse);
    return isEnglish == isGerman ? nullptr : isEnglish ? english : german;
}

} // namespace

void CorrectLyrics(CStaff& staff, const OcrWordCorrector* dictionary)
{
    std::vector<LyricTextLine> verses = CollectLyricText(staff);
    for (size_t verse = 0; verse < verses.size(); ++verse) {
        LyricTextLine& line = verses[verse];
        if (dictionary != nullptr && !dictionary->IsForeign(line.text)) {
            line.JoinDividedWords(*dictionary);
            dictionary->CorrectText(line.text);
        }
        else if (const OcrWordCorrector* const language = FindLanguageOf(line.text)) {
            line.JoinDividedWords(*language); // which changes no letter
        }
        line.WriteBack(int(verse));
    }
}

} // namespace vx
