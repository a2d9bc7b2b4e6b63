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
    }

    void WriteBack(int verse) const
    {
        CString rest = text;
        for (const auto& [event, words] : chunks) {
            LyricSyllable syllable = event->GetLyric(verse);
            syllable.text.Clear();
            for (int i = 0; i < words; ++i) {
                const CString word = rest.LeadingRunNotIn(" |");
                syllable.text += i == 0 ? word : " " + word;
                rest = rest.MidFrom(word.GetLength() + 1);
            }
            ReplaceOcrMarks(syllable.text, false);
            event->SetLyric(verse, syllable);
        }
    }

    std::vector<std::pair<CVerticalEventChunk*, int>> chunks; ///< with the number of words on each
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

} // namespace

void CorrectLyrics(CStaff& staff, const OcrWordCorrector* dictionary)
{
    std::vector<LyricTextLine> verses = CollectLyricText(staff);
    for (size_t verse = 0; verse < verses.size(); ++verse) {
        if (dictionary != nullptr && !dictionary->IsForeign(verses[verse].text))
            dictionary->CorrectText(verses[verse].text);
        verses[verse].WriteBack(int(verse));
    }
}

} // namespace vx
