/*
 * Splits words whose syllables were printed without a gap, so that the notes above get their own.
 * FindSungNotes first reduces the events to notes that take a new syllable; DivideOverNotes then
 * gives each piece of text the notes above its box. CloseSyllables tries two words, then several
 * words, and at last the cheapest division into syllables, for which it puts in hyphens. Pieces
 * already divided are read again as the beginning of the next one's word, so the order from left
 * to right matters.
 */
#include "Recognition/ocr/SyllableDivision.h"

#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/page/RunLengthImage.h"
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
constexpr double PriceOfDivision = 0.35; // spaces; where no list divides the word
constexpr double NarrowestSpace = 0.28;  // spaces, between two words
constexpr int ShortestWord = 3;          // that is not rather a syllable
constexpr int ShortestCloseWord = 4;     // that is none either where print leaves no space
constexpr size_t MostNotes = 4;          // below which a word is looked for
// The price where no division is possible. It is compared for equality and has to be passed on as
// it is, without anything added.
constexpr double Never = std::numeric_limits<double>::max();

// Of a letter, by that of an "n"
constexpr double NarrowWidth = 0.55, WideWidth = 1.5, CapitalWidth = 1.3;

// The lists are asked before the case of the letter, so "I" stays narrow and "M" and "W" get the
// width of wide letters.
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
    // Taken apart, an accented letter begins with its plain one: "é" becomes "e" and a mark. The
    // joined vowels do not come apart and are listed themselves.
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

/// As "nce" would: an "l", "m", "n" or "r" stands beside the vowel.
bool BeginsNoSyllable(QChar first, QChar second)
{
    // "nc" is refused, while "rh" may begin a syllable because of the exception for the "h".
    return QStringLiteral("lmnr").contains(first) && second.isLetter() && !IsVowel(second) &&
           second != QLatin1Char('h');
}

/// The notes that slurs hold for one syllable. Over several it is a phrase, as in French songs.
class SlursOfSyllables
{
public:
    SlursOfSyllables(const std::vector<CVerticalEventChunk*>& events, const SymbolList& pieces)
    {
        if (events.empty())
            return;
        // The spanners come from the staff of the first event, so all events have to belong to
        // that staff.
        for (const auto& spanner : events.front()->GetMeasure()->GetStaff().GetSpanners()) {
            if (spanner->tag != tags::Slur || !spanner->IsComplete())
                continue;
            const Slur slur{PlaceOf(*spanner->GetStartMarker()), PlaceOf(*spanner->GetEndMarker())};
            // The area of the notes from the first to the last one under the slur, against which
            // the middles of the pieces are held.
            CRect notes;
            for (const CVerticalEventChunk* event : events)
                if (slur.first <= PlaceOf(*event) && PlaceOf(*event) <= slur.last)
                    notes.UnionWith(event->GetRecogRect().rect);
            const auto isSungToIt = [&](const SymbolResult& piece) {
                const int x = piece.rect.Center().x;
                return CountLetters(piece.Recognized) > 0 && x >= notes.left && x < notes.right;
            };
            // With two or more pieces of text below it, the slur joins syllables and is dropped.
            // With one or none it is kept.
            if (std::count_if(pieces.begin(), pieces.end(), isSungToIt) < 2)
                slurs.push_back(slur);
        }
    }

    // Expects the first event not to lie behind the second, as just the outer ends are compared.
    bool Hold(const CVerticalEventChunk& first, const CVerticalEventChunk& second) const
    {
        return std::any_of(slurs.begin(), slurs.end(), [&](const Slur& slur) {
            return slur.first <= PlaceOf(first) && PlaceOf(second) <= slur.last;
        });
    }

private:
    using Place = std::pair<int, int>; ///< its measure and its position there
    struct Slur
    {
        Place first, last;
    };
    // Pairs compare by the measure first, so position 96 of measure 2 comes before position 0 of
    // measure 3.
    static Place PlaceOf(const CMeasureChunk& chunk) { return {chunk.GetMeasure()->GetIndex(), chunk.GetPosition()}; }

    std::vector<Slur> slurs;
};

/// What hyphens join to a piece of a word.
struct RestOfWord
{
    QString before, behind;
};

RestOfWord FindRestOfWord(const SymbolList& divided, const SymbolList& pieces, size_t at)
{
    RestOfWord rest;
    // Goes back by two, over a hyphen and the part before it: "so", "-", "man", "-" gives "soman".
    // It reads the new list, which also has the hyphens that earlier divisions put in.
    for (size_t i = divided.size(); i > 1 && divided[i - 1].Recognized == "-"; i -= 2)
        rest.before.prepend(divided[i - 2].Recognized.ToQString());
    // What follows has not been divided yet and is read from the old list.
    for (size_t i = at + 1; i + 1 < pieces.size() && pieces[i].Recognized == "-"; i += 2)
        rest.behind += pieces[i + 1].Recognized.ToQString();
    return rest;
}

std::string LettersOf(const QString& text) { return std::string(WithoutPunctuation(text.toStdString())); }

/// Two words that stand too close, such as "la nuit", rather than two syllables of one. The hyphens beside them tell
/// that shorter ones are words, too, as in "soman-chen".
bool AreWords(const QString& first, const QString& second, const RestOfWord& rest)
{
    const QString before = rest.before + first, behind = second + rest.behind;
    // Either both have three letters, or the two with their hyphenated rests have more than six.
    // "so" before "manchen" passes with nine.
    const bool areLongEnough = (first.size() >= ShortestWord && second.size() >= ShortestWord) ||
                               before.size() + behind.size() > 2 * ShortestWord;
    // Both have to be known words, but a known word made of the two together outweighs them.
    return areLongEnough && IsWrittenSoInAnyWordList(LettersOf(before)) &&
           IsWrittenSoInAnyWordList(LettersOf(behind)) && !IsInAnyWordList(LettersOf(before + behind));
}

/// The places in the piece where a list divides its word.
std::vector<int> FindKnownDivisions(const QString& piece, const RestOfWord& rest)
{
    const QString whole = rest.before + piece + rest.behind;
    const std::string letters = LettersOf(whole);
    // How many letters of the whole come before the piece, less what was stripped from the front.
    const int start = rest.before.size() - whole.indexOf(QString::fromStdString(letters));
    std::vector<int> places;
    for (const std::string& form : FormsInWordLists(letters)) {
        // Counts from below zero, so that 0 is the start of the piece. With "wan" before "derer"
        // and the form "wan|de|rer", the first mark is met at 0 and skipped, the second gives 2.
        int place = -start;
        for (const QChar letter : QString::fromStdString(form))
            if (letter != QLatin1Char('|'))
                ++place;
            else if (place > 0 && place < piece.size())
                places.push_back(place);
    }
    return places;
}

/// A word that may be several syllables.
class CloseSyllables
{
public:
    // Keeps references to the page and the word, which have to outlive the object.
    CloseSyllables(const CRunLengthImage& page, const SymbolResult& word, RestOfWord rest, std::vector<SungNote> notes,
                   int staffSpace)
        : page(page), word(word), rest(std::move(rest)), letters(word.Recognized.ToQString()), notes(std::move(notes)),
          farthest(FarthestFromNote * staffSpace), priceOfVowel(PriceOfVowel * staffSpace),
          priceOfDivision(PriceOfDivision * staffSpace), narrowestSpace(NarrowestSpace * staffSpace)
    {
        // The sums of the widths are stretched to the box, as the places of single letters are not
        // known. In "im", 41 pixels wide, the "m" begins at 41 * 0.55 / 2.05 = 11. There is one
        // edge more than letters.
        std::vector<double> widths(1, 0.0);
        for (const QChar letter : letters)
            widths.push_back(widths.back() + WidthOf(letter));
        for (const double width : widths)
            edges.push_back(word.rect.left + width * word.rect.Width() / widths.back());
    }

    SymbolList Divide() const
    {
        // Whole words go first, since the search for syllables would put hyphens between them.
        if (const int end = FindEndOfFirstWord(); end > 0)
            return {Part(0, end, letters.left(end)), Part(end, letters.size(), letters.mid(end))};
        if (const std::vector<int> starts = FindWords(); !starts.empty()) {
            SymbolList words;
            for (size_t i = 0; i < starts.size(); ++i) {
                const int end = i + 1 < starts.size() ? starts[i + 1] : letters.size();
                words.push_back(Part(starts[i], end, letters.mid(starts[i], end - starts[i])));
            }
            return words;
        }
        // One note needs no division, and too many make the search unreliable. Of two notes, one
        // right above the middle of the word suggests that the word is sung to it undivided.
        if (notes.size() < 2 || notes.size() > MostNotes ||
            (notes.size() == 2 && (StandsInMiddle(notes[0].box) || StandsInMiddle(notes[1].box))))
            return {word};
        std::vector<int> ends;
        const std::vector<int> known = FindKnownDivisions(letters, rest);
        if (FindEnds(0, 0, known, ends) == Never)
            return {word};
        SymbolList parts;
        int start = 0;
        // The letters of the current word up to the syllable; it starts anew wherever a word
        // begins.
        QString before;
        // The ends are stored from the last to the first, hence the reverse walk.
        for (auto end = ends.rbegin(); end != ends.rend(); start = *end++) {
            const QString syllable = letters.mid(start, *end - start);
            // The rest before the piece belongs to the syllable as long as no new word has begun,
            // which holds while the collected letters reach back to the start of the piece.
            const RestOfWord around{before.size() == start ? rest.before : QString(),
                                    *end == letters.size() ? rest.behind : letters.mid(*end) + rest.behind};
            // No hyphen where the letters themselves show a new word, or where a visible gap and
            // the word lists agree. The gap alone could be loose print.
            if (start > 0 && !BeginsWord(start) &&
                !(GapAt(start) >= narrowestSpace && AreWords(before, syllable, around))) {
                // The hyphen has no width of its own: both of its sides lie on the edge between
                // the syllables.
                parts.push_back(Part(start, start, QStringLiteral("-")));
                before += syllable;
            }
            else {
                before = syllable;
            }
            parts.push_back(Part(start, *end, syllable));
        }
        return parts;
    }

private:
    bool StandsInMiddle(const CRect& note) const
    {
        return std::abs(word.rect.Center().x - note.Center().x) <= farthest;
    }
    /// Of two words under two notes between which print has no room for a space, such as "through storms"; else 0. They
    /// may have pushed each other aside.
    int FindEndOfFirstWord() const
    {
        // Hyphens beside it would make the piece a part of a word.
        if (notes.size() != 2 || !rest.before.isEmpty() || !rest.behind.isEmpty())
            return 0;
        const double farthestPushed = 3 * farthest / 2;
        // Each word keeps at least four letters: of 13 letters the ends 4 to 9 are tried, and
        // below 8 there are none. The first that fits wins.
        for (int end = ShortestCloseWord; end <= letters.size() - ShortestCloseWord; ++end)
            if (Deviation(0, end, notes[0]) <= farthestPushed &&
                Deviation(end, letters.size(), notes[1]) <= farthestPushed &&
                AreWords(letters.left(end), letters.mid(end), rest))
                return end;
        return 0;
    }
    /// Where several words begin without a space between them, such as "nicht schwer mir", each below one of more notes
    /// than words: the others are sung to the same syllables. Nothing when it is one word, or no list knows them.
    std::vector<int> FindWords() const
    {
        std::vector<int> starts;
        const bool isWhole = rest.before.isEmpty() && rest.behind.isEmpty();
        // A word that a list knows as a whole is not taken apart. A single start means that no
        // second word was found.
        if (notes.size() > 2 && isWhole && !IsInAnyWordList(LettersOf(letters)) && AddWords(0, 0, starts) &&
            starts.size() > 1)
            return starts;
        return {};
    }
    /// Of those from there on, one may be as short as a syllable.
    bool AddWords(int start, size_t firstNote, std::vector<int>& starts, bool hasShortOne = false) const
    {
        if (start == letters.size())
            return true;
        starts.push_back(start);
        for (int end = letters.size(); end >= start + ShortestWord; --end) {
            // Short means exactly three letters here. The "mir" of "nichtschwermir" may be that
            // one; a second such word ends the attempt.
            const bool isShort = end - start < ShortestCloseWord;
            if ((isShort && hasShortOne) || !IsWrittenSoInAnyWordList(LettersOf(letters.mid(start, end - start))))
                continue;
            // Notes may be left out, but each word needs one behind that of the word before.
            for (size_t note = firstNote; note < notes.size(); ++note)
                if (Deviation(start, end, notes[note]) <= farthest &&
                    AddWords(end, note + 1, starts, hasShortOne || isShort))
                    return true;
        }
        // Takes back the start that was added above, so that a failed attempt leaves the list as
        // it found it.
        starts.pop_back();
        return false;
    }
    // A syllable held over several notes is often printed from the left side of the first one
    // instead of under its middle. From 100 to 140 under a held note with its left at 98 and its
    // middle at 104, the distance is 2, not 16.
    double Deviation(int start, int end, const SungNote& note) const
    {
        const double fromMiddle = std::abs((edges[start] + edges[end]) / 2 - note.box.Center().x);
        return note.isHeld ? std::min(fromMiddle, std::abs(edges[start] - note.box.left)) : fromMiddle;
    }
    /// The widest one between two letters near there.
    int GapAt(int letter) const
    {
        // The edges are estimates, so the search goes one mean width of a letter to both sides.
        const int reach = word.rect.Width() / letters.size();
        int widest = 0, gap = 0;
        for (int x = int(edges[letter]) - reach; x <= int(edges[letter]) + reach; ++x) {
            // A column with ink anywhere in the height of the word ends the gap.
            gap = page.ColumnBlackCount(x, word.rect.top, word.rect.bottom) == 0 ? gap + 1 : 0;
            widest = std::max(widest, gap);
        }
        return widest;
    }
    bool HasVowel(int start, int end) const
    {
        return std::any_of(letters.begin() + start, letters.begin() + end, IsVowel);
    }
    // Reads the letters on both sides, so the place has to lie inside the word. Punctuation, as in
    // "l'amour", or a capital behind a small letter marks the start.
    bool BeginsWord(int at) const
    {
        return letters[at - 1].isPunct() || (letters[at].isUpper() && letters[at - 1].isLower());
    }

    // Squares let one large shift cost more than several small ones: 8 pixels and 0 make 64, twice
    // 4 makes 32. At a staff space of 20, a division that the lists do not have adds 7 * 7 = 49,
    // and one before a vowel behind a consonant 12 * 12 = 144. Both are spared at the end of the
    // piece, where a word begins and where a list divides.
    double PriceOf(int start, int end, const SungNote& note, const std::vector<int>& known) const
    {
        const bool isKnown = std::find(known.begin(), known.end(), end) != known.end();
        const bool isInside = end < letters.size() && !BeginsWord(end) && !isKnown;
        // Without any known division there is nothing to go against, so that price is 0. The
        // smaller of the two places keeps the index valid at the end of the piece, where the vowel
        // does not matter in the end.
        const double deviation = Deviation(start, end, note), priceOfUnknown = known.empty() ? 0 : priceOfDivision,
                     priceOfLetters = IsVowel(letters[std::min(end, letters.size() - 1)]) && !IsVowel(letters[end - 1])
                                          ? priceOfVowel
                                          : 0;
        return deviation * deviation +
               (isInside ? priceOfUnknown * priceOfUnknown + priceOfLetters * priceOfLetters : 0);
    }

    /// The best way to share out the letters from there on; the ends come in reverse.
    double FindEnds(int start, size_t note, const std::vector<int>& known, std::vector<int>& ends) const
    {
        const bool isLast = note + 1 == notes.size();
        double least = Never;
        // The last note has to take all that is left; the others try every end. If the letters run
        // out before the notes, nothing fits and the result is Never.
        for (int end = isLast ? letters.size() : start + 1; end <= letters.size(); ++end) {
            // A syllable needs a vowel and a note close enough. The other two conditions look at
            // the letters on both sides of the cut, so they apply just inside the piece.
            if (!HasVowel(start, end) || Deviation(start, end, notes[note]) > farthest ||
                (!isLast && end < letters.size() && AreOneSound(letters[end - 1], letters[end])) ||
                (!isLast && end + 1 < letters.size() && BeginsNoSyllable(letters[end], letters[end + 1])))
                continue;
            // A list of its own, so that a worse attempt does not spoil the best one so far.
            std::vector<int> later;
            const double priceOfLater = isLast ? 0 : FindEnds(end, note + 1, known, later);
            const double price = PriceOf(start, end, notes[note], known);
            if (priceOfLater == Never || price + priceOfLater >= least)
                continue;
            least = price + priceOfLater;
            ends = std::move(later);
            // Added behind the later ones: the ends 3 and 7 come out as 7, 3.
            ends.push_back(end);
        }
        return least;
    }

    // Copies the word with all its other data and changes the text, the sides and the marks of
    // sure letters.
    SymbolResult Part(int start, int end, const QString& text) const
    {
        SymbolResult part = word;
        part.Recognized = text.toStdString();
        part.rect.left = int(edges[start]);
        part.rect.right = int(edges[end]);
        // Counted in bytes of UTF-8, since the marks run along with the encoded text: behind "fü"
        // it is 3, not 2. They are cut just when their length matches the text.
        const int from = letters.left(start).toUtf8().size();
        if (word.SureLetters.GetLength() == word.Recognized.GetLength())
            part.SureLetters = word.SureLetters.MidFrom(from).Left(part.Recognized.GetLength());
        return part;
    }

    const CRunLengthImage& page;
    const SymbolResult& word;
    const RestOfWord rest;
    const QString letters;
    const std::vector<SungNote> notes;
    const double farthest, priceOfVowel, priceOfDivision, narrowestSpace; ///< in pixels
    std::vector<double> edges; ///< before each letter, and behind the last one
};

} // namespace

std::vector<SungNote> FindSungNotes(const std::vector<CVerticalEventChunk*>& events, const SymbolList& pieces)
{
    const SlursOfSyllables slurs(events, pieces);
    std::vector<SungNote> sung;
    const CVerticalEventChunk* before = nullptr;
    for (const CVerticalEventChunk* event : events) {
        const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
        const RecogRect printed = event->GetRecogRect();
        // Such events are passed over without becoming the one before, so a tie or slur is still
        // followed across them.
        if (notes.empty() || event->IsGrace() || !printed.IsRecognized())
            continue;
        const bool isTied = std::any_of(notes.begin(), notes.end(),
                                        [](const CNoteBaseChunk* note) { return note->GetIncomingTie() != nullptr; });
        // An earlier event means that a sung note exists, so its last entry can be marked. In a
        // chord, one tied note is enough.
        if (before != nullptr && (isTied || slurs.Hold(*before, *event)))
            sung.back().isHeld = true;
        else
            sung.push_back({event, printed.rect});
        // Also for a held note, so that a chain of ties and slurs is followed from neighbour to
        // neighbour while its first note stays the sung one.
        before = event;
    }
    return sung;
}

void DivideOverNotes(const CRunLengthImage& page, const std::vector<SungNote>& notes, int staffSpace,
                     SymbolList& pieces)
{
    SymbolList divided;
    for (size_t i = 0; i < pieces.size(); ++i) {
        const CRect& box = pieces[i].rect;
        std::vector<SungNote> above;
        std::copy_if(notes.begin(), notes.end(), std::back_inserter(above), [&](const SungNote& note) {
            const int x = note.box.Center().x;
            // By the middle of the note; one right on a side of the box does not count.
            return x > box.left && x < box.right;
        });
        // A line behind the text shows that its last syllable is held, so the notes above do not
        // ask for more syllables.
        const bool isHeld = i + 1 < pieces.size() && pieces[i + 1].Recognized == "_";
        const SymbolList parts =
            isHeld ? SymbolList{pieces[i]}
                   : CloseSyllables(page, pieces[i], FindRestOfWord(divided, pieces, i), above, staffSpace).Divide();
        divided.insert(divided.end(), parts.begin(), parts.end());
    }
    // Replaced at the end, as the loop still reads the pieces that follow.
    pieces = std::move(divided);
}

} // namespace vx
