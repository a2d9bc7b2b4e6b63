#include "Recognition/ocr/SyllableDivision.h"

#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace vx {

namespace {

constexpr double FarthestFromNote = 0.6; // spaces, from the middle of a syllable
constexpr double PriceOfVowel = 0.6;     // spaces; few syllables begin with a vowel behind a consonant
constexpr int ShortestWord = 3;          // that is not rather a syllable
constexpr size_t MostNotes = 4;          // below which a word is looked for
constexpr double Never = std::numeric_limits<double>::max();

// Of a letter, by that of an "n"
constexpr double NarrowWidth = 0.55, WideWidth = 1.5, CapitalWidth = 1.3;

double WidthOf(QChar letter)
{
    if (QStringLiteral("iljtfrI.,;:'!").contains(letter))
        return NarrowWidth;
    if (QStringLiteral("mwMW").contains(letter))
        return WideWidth;
    return letter.isUpper() ? CapitalWidth : 1;
}

bool IsVowel(QChar letter)
{
    const QString plain = QString(letter).normalized(QString::NormalizationForm_D).toLower();
    return QStringLiteral("aeiouyæœ").contains(plain[0]);
}

/// No language divides these.
bool AreOneSound(QChar first, QChar second)
{
    static const QString sounds[] = {QStringLiteral("ch"), QStringLiteral("ck"), QStringLiteral("gh"),
                                     QStringLiteral("ph"), QStringLiteral("qu"), QStringLiteral("sh"),
                                     QStringLiteral("th"), QStringLiteral("sc")};
    return std::find(std::begin(sounds), std::end(sounds), QString(first) + second) != std::end(sounds);
}

bool AreHeldTogether(const CStaff& staff, const CVerticalEventChunk& first, const CVerticalEventChunk& second)
{
    const auto placeOf = [](const CMeasureChunk& chunk) {
        return std::pair(chunk.GetMeasure()->GetIndex(), chunk.GetPosition());
    };
    const auto& spanners = staff.GetSpanners();
    return std::any_of(spanners.begin(), spanners.end(), [&](const auto& spanner) {
        return spanner->tag == tags::Slur && spanner->IsComplete() &&
               placeOf(*spanner->GetStartMarker()) <= placeOf(first) &&
               placeOf(second) <= placeOf(*spanner->GetEndMarker());
    });
}

/// Two words that stand too close, such as "la nuit", rather than two syllables of one.
bool AreWords(const QString& first, const QString& second)
{
    const auto lettersOf = [](const QString& text) { return std::string(WithoutPunctuation(text.toStdString())); };
    return first.size() >= ShortestWord && second.size() >= ShortestWord &&
           IsWrittenSoInAnyWordList(lettersOf(first)) && IsWrittenSoInAnyWordList(lettersOf(second)) &&
           !IsInAnyWordList(lettersOf(first + second));
}

/// A word that may be several syllables.
class CloseSyllables
{
public:
    /// A part of a word has a hyphen on its other side.
    CloseSyllables(const SymbolResult& word, bool isPart, std::vector<SungNote> notes, int staffSpace)
        : word(word), isPart(isPart), letters(word.Recognized.ToQString()), notes(std::move(notes)),
          farthest(FarthestFromNote * staffSpace), priceOfVowel(PriceOfVowel * staffSpace)
    {
        std::vector<double> widths(1, 0.0);
        for (const QChar letter : letters)
            widths.push_back(widths.back() + WidthOf(letter));
        for (const double width : widths)
            edges.push_back(word.rect.left + width * word.rect.Width() / widths.back());
    }

    SymbolList Divide() const
    {
        if (notes.size() < 2 || notes.size() > MostNotes ||
            (notes.size() == 2 && (StandsInMiddle(notes[0].box) || StandsInMiddle(notes[1].box))))
            return {word};
        std::vector<int> ends;
        if (FindEnds(0, 0, ends) == Never)
            return {word};
        SymbolList parts;
        int start = 0;
        QString before;
        for (auto end = ends.rbegin(); end != ends.rend(); start = *end++) {
            const QString syllable = letters.mid(start, *end - start);
            if (start > 0 && !BeginsWord(start) && (isPart || !AreWords(before, syllable)))
                parts.push_back(Part(start, start, QStringLiteral("-")));
            parts.push_back(Part(start, *end, syllable));
            before = syllable;
        }
        return parts;
    }

private:
    bool StandsInMiddle(const CRect& note) const
    {
        return std::abs(word.rect.Center().x - note.Center().x) <= farthest;
    }
    double Deviation(int start, int end, const SungNote& note) const
    {
        const double fromMiddle = std::abs((edges[start] + edges[end]) / 2 - note.box.Center().x);
        return note.isHeld ? std::min(fromMiddle, std::abs(edges[start] - note.box.left)) : fromMiddle;
    }
    bool HasVowel(int start, int end) const
    {
        return std::any_of(letters.begin() + start, letters.begin() + end, IsVowel);
    }
    bool BeginsWord(int at) const
    {
        return letters[at - 1].isPunct() || (letters[at].isUpper() && letters[at - 1].isLower());
    }

    double PriceOf(int start, int end, const SungNote& note) const
    {
        const bool leavesVowel =
            end < letters.size() && !BeginsWord(end) && IsVowel(letters[end]) && !IsVowel(letters[end - 1]);
        const double deviation = Deviation(start, end, note);
        return deviation * deviation + (leavesVowel ? priceOfVowel * priceOfVowel : 0);
    }

    /// The best way to share out the letters from there on; the ends come in reverse.
    double FindEnds(int start, size_t note, std::vector<int>& ends) const
    {
        const bool isLast = note + 1 == notes.size();
        double least = Never;
        for (int end = isLast ? letters.size() : start + 1; end <= letters.size(); ++end) {
            if (!HasVowel(start, end) || Deviation(start, end, notes[note]) > farthest ||
                (!isLast && end < letters.size() && AreOneSound(letters[end - 1], letters[end])))
                continue;
            std::vector<int> others;
            const double rest = isLast ? 0 : FindEnds(end, note + 1, others);
            if (rest == Never || PriceOf(start, end, notes[note]) + rest >= least)
                continue;
            least = PriceOf(start, end, notes[note]) + rest;
            ends = std::move(others);
            ends.push_back(end);
        }
        return least;
    }

    SymbolResult Part(int start, int end, const QString& text) const
    {
        SymbolResult part = word;
        part.Recognized = text.toStdString();
        part.rect.left = int(edges[start]);
        part.rect.right = int(edges[end]);
        const int from = letters.left(start).toUtf8().size();
        if (word.SureLetters.GetLength() == word.Recognized.GetLength())
            part.SureLetters = word.SureLetters.MidFrom(from).Left(part.Recognized.GetLength());
        return part;
    }

    const SymbolResult& word;
    const bool isPart;
    const QString letters;
    const std::vector<SungNote> notes;
    const double farthest, priceOfVowel; ///< in pixels
    std::vector<double> edges;           ///< before each letter, and behind the last one
};

} // namespace

std::vector<SungNote> FindSungNotes(const std::vector<CVerticalEventChunk*>& events)
{
    std::vector<SungNote> sung;
    const CVerticalEventChunk* before = nullptr;
    for (const CVerticalEventChunk* event : events) {
        const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
        const RecogRect printed = event->GetRecogRect();
        if (notes.empty() || event->IsGrace() || !printed.IsRecognized())
            continue;
        const bool isTied = std::any_of(notes.begin(), notes.end(),
                                        [](const CNoteBaseChunk* note) { return note->GetIncomingTie() != nullptr; });
        if (before != nullptr && (isTied || AreHeldTogether(event->GetMeasure()->GetStaff(), *before, *event)))
            sung.back().isHeld = true;
        else
            sung.push_back({event, printed.rect});
        before = event;
    }
    return sung;
}

void DivideOverNotes(const std::vector<SungNote>& notes, int staffSpace, SymbolList& pieces)
{
    SymbolList divided;
    for (size_t i = 0; i < pieces.size(); ++i) {
        const CRect& box = pieces[i].rect;
        std::vector<SungNote> above;
        std::copy_if(notes.begin(), notes.end(), std::back_inserter(above), [&](const SungNote& note) {
            const int x = note.box.Center().x;
            return x > box.left && x < box.right;
        });
        const auto is = [&](size_t at, const char* sign) {
            return at < pieces.size() && pieces[at].Recognized == sign;
        };
        const bool isHeld = is(i + 1, "_"), isPart = is(i + 1, "-") || is(i - 1, "-");
        const SymbolList parts =
            isHeld ? SymbolList{pieces[i]} : CloseSyllables(pieces[i], isPart, above, staffSpace).Divide();
        divided.insert(divided.end(), parts.begin(), parts.end());
    }
    pieces = std::move(divided);
}

} // namespace vx
