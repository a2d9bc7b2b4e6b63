/*
 * Judges by the recognized text of a line, and in a few places by its boxes, what the line may be:
 * chord names, figures, bass buttons, directions or sung syllables. The tests of whole lines count
 * the words that pass a test of single words and compare that number with the rest, so that some
 * misread words don't change the result. Those for verses work on the pieces that SyllablesOf
 * makes of the words, and give way where ReadsLikeDirections finds enough terms. Each test stands
 * for itself, and one line may pass several, so the order in which a caller asks matters. None of
 * them changes the words it is given.
 */
#include "Recognition/ocr/LineKinds.h"

#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LyricPlacement.h"
#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/WordList.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <QRegularExpression>

#include <algorithm>
#include <cctype>
#include <regex>
#include <set>

namespace vx {

namespace {

constexpr int FewestSyllablesOfVerse = 6, FewestSyllablesWithHyphen = 2;
constexpr int ShortestWord = 3;
constexpr int WidestGapBesideInitial = 2; // heights of the letter
constexpr const char* Digits = "0123456789";

// FindShortDirection takes the first entry that is cheap enough, so the order counts: "R.H."
// stands before "RH", and a read "R H" gets its points back.
constexpr std::string_view ShortDirections[] = {"R.H.", "L.H.", "r.H.", "l.H.", "m.d.", "m.g.", "m.s.", "M.D.", "M.G.",
                                                "M.S.", "N.C.", "V.S.", "G.P.", "a2",   "a3",   "a 2",  "a 3",  "1st",
                                                "2nd",  "3rd",  "RH",   "LH",   "r.h.", "l.h.", "M.M."};
// Each ends with its point; FindShortDirection cuts off that last character to compare the letters
// alone.
constexpr std::string_view Numberings[] = {"No.", "Nr.", "Op.", "op."};

template <class Words>
bool IsOneOf(std::string_view text, const Words& words)
{
    return std::find(std::begin(words), std::end(words), text) != std::end(words);
}

// An index behind the last piece is no hyphen, so that callers may ask for i + 1 without a check
// of their own.
bool IsHyphenAt(const SymbolList& pieces, size_t i) { return i < pieces.size() && pieces[i].Recognized == "-"; }
bool IsExtenderAt(const SymbolList& pieces, size_t i) { return i < pieces.size() && pieces[i].Recognized == "_"; }

/// Small words that stand in directions as well as in verses.
constexpr std::string_view Connectives[] = {"a", "al", "alla", "con", "e", "ed", "il", "la", "ma", "non", "senza"};

constexpr std::string_view SectionNames[] = {"Refrain", "Chorus", "Verse",    "Bridge",  "Intro", "Interlude",
                                             "Strophe", "Solo",   "Kehrreim", "Couplet", "Tutti"};

bool IsTermOfDirection(const CString& word)
{
    // The terms and section names are looked up without punctuation, but the points of "R.H."
    // belong to it, so the short directions are compared with the word as it stands. The
    // expression table counts only for more than two letters, and not for "fine", which is an
    // English word as well.
    const CString text = std::string(WithoutPunctuation(std::string_view(word)));
    return IsMusicTerm(text) || IsAbbreviatedTerm(text) || IsOneOf(std::string_view(text), SectionNames) ||
           IsOneOf(std::string_view(word), ShortDirections) ||
           (CountLetters(text) > 2 && text != "fine" && LookupExpression(text) != nullptr);
}

/// A single letter counts only before a hyphen or an extender.
bool IsSingable(const SymbolList& pieces, size_t i)
{
    // The number of the verse goes first, because any digit that is left makes the piece
    // unsingable: the last condition wants as many letters as letters and digits together.
    const CString text = WithoutNumberOfVerse(pieces[i].Recognized);
    const bool hasVowel =
        text.FindAnyOf("aeiouyAEIOUY") >= 0 || text.Find("ä") >= 0 || text.Find("ö") >= 0 || text.Find("ü") >= 0;
    return hasVowel && (CountLetters(text) > 1 || IsHyphenAt(pieces, i + 1) || IsExtenderAt(pieces, i + 1)) &&
           CountLetters(text) == CountLettersAndDigits(text);
}

} // namespace

bool IsChordName(const CString& word)
{
    // Only the success of the reading counts here; the chord itself is dropped.
    CGuitarChunkData chord;
    return InterpretChordSuffix(word, chord);
}

int FindNextChordName(const CString& text)
{
    // Finds where a second name begins in names that were read as one: "G7Am" is cut at 2, before
    // the "A". A text that is a name as a whole is not cut, nor is one before the bass behind a
    // slash. The rest must be a name or be divisible itself, so that three names in a row work
    // too. As no cut is tried before 2, a result of 0 can only mean that there is none.
    for (int i = 2; i < text.GetLength() && !IsChordName(text); ++i)
        if (IsChordRoot(text[i]) && text[i - 1] != '/' && IsChordName(text.Left(i)) &&
            (IsChordName(text.MidFrom(i)) || FindNextChordName(text.MidFrom(i)) > 0))
            return i;
    return 0;
}

bool IsWornChordName(const CString& word)
{
    // Alone in its line, a C looks like a small letter. But no word that begins with one ends in a figure.
    const bool isSmallC = word[0] == 'c' && word.Right(1).FindAnyOf("679") == 0;
    if (!IsChordRoot(word[0]) && !isSmallC)
        return false;
    // A mark may be dirt or what is left of a flat, so the name is tried without the marks and
    // with a "b" for each. Failing both, a sharp or flat right behind the root is enough, whatever
    // follows it.
    CString without = word, withFlats = word; // which wear off first
    for (const char mark : std::string_view(MarksOfLetters)) {
        without.ReplaceAll(CString(mark, 1), "");
        withFlats.ReplaceChar(mark, 'b');
    }
    return IsChordName(without) || IsChordName(withFlats) || word.MidFrom(1).FindAnyOf("%#") == 0;
}

bool IsTripletBelowEnd(const SymbolResult& before, const SymbolResult& number)
{
    // The y axis points down. For a name from 100 to 140, the "3" must begin below 120 and end
    // below 150, so a figure of the chord that is merely set a little low doesn't pass.
    const CRect &name = before.rect, &box = number.rect;
    return number.Recognized == "3" && box.top > name.Center().y && box.bottom > name.bottom + name.Height() / 4;
}

bool ReadsLikeChords(const LineResult& words)
{
    const auto isName = [](const SymbolResult& word) {
        return IsChordName(word.Recognized) || IsWornChordName(word.Recognized);
    };
    // Of a bar, or of a metronome
    const bool hasNumber = !words.empty() && words[0].Recognized.LeadingRunIn("0123456789-=") == words[0].Recognized;
    // The count starts behind a leading number, so that a "3" in the first place isn't taken off
    // twice.
    const auto triplets = std::count_if(words.begin() + hasNumber, words.end(),
                                        [](const SymbolResult& word) { return word.Recognized == "3"; });
    // The names must be more than half of what remains. Of six words with a bar number and one
    // triplet four remain, and three of them must be names; of three, two must be.
    const auto others = int(words.size()) - hasNumber - triplets;
    if (std::count_if(words.begin(), words.end(), isName) > others / 2)
        return true;
    // Between the numbers of endings and pieces of their brackets, nothing but longer names reads like two of them.
    const auto isLongName = [](const SymbolResult& word) {
        return word.Recognized.GetLength() > 1 && IsChordName(word.Recognized);
    };
    const auto hasLetter = [](const SymbolResult& word) { return CountLetters(word.Recognized) > 0; };
    // Here each word with a letter has to be a name of at least two characters, and there must be
    // two or more; words without letters don't matter.
    const auto longNames = std::count_if(words.begin(), words.end(), isLongName);
    return longNames > 1 && longNames == std::count_if(words.begin(), words.end(), hasLetter);
}

bool ReadsLikeFigures(const LineResult& words)
{
    // Fingerings are rows of figures too, but they end at 5, so a single figure from 6 to 9 has to
    // be among them. Three quarters of the words must look like figures: four of five are enough
    // (16 >= 15), four of six are not (16 < 18).
    constexpr size_t FewestFigures = 4, FewestKinds = 3;
    constexpr std::string_view LargerThanFingers = "6789";
    static const std::regex Figure("[1-9]?[#%bn+]?(/[1-9][#%bn+]?)*");
    std::set<std::string> figures;
    const auto isFigure = [&](const SymbolResult& word) {
        return std::regex_match(word.Recognized.ToStdString(), Figure);
    };
    const auto count = size_t(std::count_if(words.begin(), words.end(), isFigure));
    for (const SymbolResult& word : words)
        figures.insert(word.Recognized.ToStdString());
    return count >= FewestFigures && 4 * count >= 3 * words.size() && figures.size() >= FewestKinds &&
           std::any_of(figures.begin(), figures.end(), [&](const std::string& text) {
               return text.size() == 1 && LargerThanFingers.find(text[0]) != LargerThanFingers.npos;
           });
}

bool ReadsLikeGermanChords(const LineResult& words)
{
    // The German H is a B natural. One root H is required, since the other names are written alike
    // elsewhere; a single word that doesn't fit rejects the line.
    constexpr size_t FewestNames = 3;
    static const QRegularExpression name(QStringLiteral("^[A-Ha-h](is|es|s|b|#|%)?(m|maj|dim|sus|add|[0-9])*$"));
    const auto isName = [](const SymbolResult& word) { return name.match(word.Recognized.ToQString()).hasMatch(); };
    const auto hasRootH = [](const SymbolResult& word) { return word.Recognized[0] == 'H'; };
    return words.size() >= FewestNames && std::all_of(words.begin(), words.end(), isName) &&
           std::any_of(words.begin(), words.end(), hasRootH);
}

bool ReadsLikeBassButtons(const LineResult& words)
{
    constexpr std::string_view Buttons = "Mm7d"; // major, minor, seventh, diminished
    int sure = 0, basses = 0;
    for (const SymbolResult& word : words) {
        std::string_view text(word.Recognized);
        // Marks alone say nothing about the line. Skipping them also makes sure that there is a
        // first character to look at below.
        if (CountLettersAndDigits(word.Recognized) == 0)
            continue;
        // The bass note and its sharp or flat are taken off, and what is left must consist of
        // button letters only. A bass alone leaves nothing and counts among the basses.
        const bool hasBass = IsChordRoot(text[0]);
        if (hasBass)
            text.remove_prefix(text.size() > 1 && std::string_view("%#").find(text[1]) != text.npos ? 2 : 1);
        if (text.find_first_not_of(Buttons) != text.npos)
            return false;
        // "Gm" and "C7" may be chords, "Gmm" and "C77" are none.
        const bool isSure = !hasBass || (text.size() > 1 && text[0] == text[1]);
        (isSure ? sure : basses) += 1;
    }
    // In "C M M G7 m" three sure buttons stand against two basses, so it passes; "C G7 Am" has no
    // sure one and is left to the chords.
    return sure > 0 && sure >= basses;
}

int CountSingable(const SymbolList& pieces)
{
    int singable = 0, syllables = 0;
    for (size_t i = 0; i < pieces.size(); ++i) {
        singable += IsSingable(pieces, i);
        syllables += CountLettersAndDigits(pieces[i].Recognized) > 0;
    }
    // Where less than half of the pieces with letters or digits can be sung, the result is 0 and
    // not the small count: five of ten give 5, five of eleven give 0. Callers thus need no check
    // of the share.
    return 2 * singable >= syllables ? singable : 0;
}

bool HasHyphenBetweenSyllables(const SymbolList& pieces)
{
    for (size_t i = 1; i + 1 < pieces.size(); ++i)
        if (IsHyphenAt(pieces, i) && IsSingable(pieces, i - 1) && IsSingable(pieces, i + 1))
            return true;
    return false;
}

bool HoldsSyllables(const SymbolList& pieces)
{
    // One syllable with an extender behind it is enough, if the line has another that can be sung.
    int held = 0;
    for (size_t i = 0; i < pieces.size(); ++i)
        held += IsSingable(pieces, i) && IsExtenderAt(pieces, i + 1);
    // The stems of low notes, with their ledger lines, read "I_ I_".
    const auto isMoreThanStroke = [](const SymbolResult& piece) {
        return CountLetters(piece.Recognized) > 0 && piece.Recognized != "I" && piece.Recognized != "l";
    };
    return held > 0 && CountSingable(pieces) > 1 && std::any_of(pieces.begin(), pieces.end(), isMoreThanStroke);
}

bool ReadsLikeDirections(const LineResult& words)
{
    int terms = 0, others = 0;
    for (const SymbolResult& word : words) {
        // Connectives count for neither side, since they would otherwise outvote the terms in a
        // direction or hide the words of a verse.
        if (word.bInserted || CountLetters(word.Recognized) == 0 ||
            IsOneOf(std::string_view(word.Recognized), Connectives))
            continue;
        const bool isTerm = IsTermOfDirection(word.Recognized);
        terms += isTerm;
        others += !isTerm;
    }
    // A tie goes to the directions: one term beside one other word is enough, beside two it is
    // not.
    return terms > 0 && terms >= others;
}

bool ReadsLikeVerse(const LineResult& words)
{
    const SymbolList pieces = SyllablesOf(words);
    // A hyphen between two singable pieces is such a strong sign that two syllables suffice
    // instead of six. Each word from the expression table uses up one syllable beyond that number:
    // seven without a hyphen leave room for one such word, but not for two.
    const int needed = HasHyphenBetweenSyllables(pieces) ? FewestSyllablesWithHyphen : FewestSyllablesOfVerse;
    const int spare = CountSingable(pieces) - needed;
    const auto isExpression = [](const SymbolResult& word) { return LookupExpression(word.Recognized) != nullptr; };
    // A row of open heads with their ledger lines reads "e- e- e-".
    const auto hasLetters = [](const SymbolResult& piece) { return CountLetters(piece.Recognized) > 1; };
    return spare >= 0 && std::any_of(pieces.begin(), pieces.end(), hasLetters) &&
           std::count_if(words.begin(), words.end(), isExpression) <= spare && !ReadsLikeDirections(words);
}

bool MayHoldSyllables(const LineResult& words)
{
    // Much weaker than ReadsLikeVerse: a single singable piece will do, but then no word at all
    // may belong to the players.
    const auto isOfPlayers = [](const SymbolResult& word) {
        return LookupExpression(word.Recognized) != nullptr || NamesTechnique(word.Recognized);
    };
    return CountSingable(SyllablesOf(words)) > 0 && !ReadsLikeDirections(words) && !ReadsLikeChords(words) &&
           std::none_of(words.begin(), words.end(), isOfPlayers);
}

bool NamesTechnique(const CString& phrase)
{
    constexpr std::string_view Techniques[] = {"arco", "col legno",    "con sord", "div",  "flautando",  "mit Dämpfer",
                                               "muta", "ohne Dämpfer", "ord",      "pizz", "senza sord", "solo",
                                               "soli", "sul",          "tutti",    "unis", "via sord"};
    const size_t first = std::string_view(phrase).find_first_not_of("0123456789. "); // of "1. solo"
    // A phrase of nothing but figures, points and blanks stays whole and matches no name.
    std::string text = phrase.MidFrom(first == std::string_view::npos ? 0 : int(first)).ToStdString();
    if (!text.empty())
        text[0] = AsSmallLetter(text[0]);
    // Only the beginning is compared, so "div" also covers "divisi" and "Pizz." is found by
    // "pizz". As only the first letter was made small, "PIZZ" is not.
    return std::any_of(std::begin(Techniques), std::end(Techniques),
                       [&](std::string_view name) { return text.compare(0, name.size(), name) == 0; });
}

bool IsInitial(const LineResult& words, size_t i)
{
    const CString& text = words[i].Recognized;
    // One neighbour on either side is enough. For a letter 20 high, the gap must be less than 40.
    const int room = WidestGapBesideInitial * words[i].rect.Height();
    const bool isBesideWord = (i > 0 && words[i].rect.left - words[i - 1].rect.right < room) ||
                              (i + 1 < words.size() && words[i + 1].rect.left - words[i].rect.right < room);
    return isBesideWord && text.GetLength() == 2 && IsCapitalLetter(text[0]) && text[1] == '.';
}

bool IsCopyright(const CString& text)
{
    // The years go from 1600 to 2099 and must end there; the text has to begin with the ring, but
    // anything may follow the year.
    static const std::regex RingBeforeYear("([OQ0@*^C]|\\(C\\)|m7b5) (1[6-9]|20)[0-9]{2}\\b.*");
    return std::regex_match(text.ToStdString(), RingBeforeYear);
}

CString FindShortDirection(const CString& phrase)
{
    const auto keepLetters = [](std::string_view text) {
        std::string letters;
        std::copy_if(text.begin(), text.end(), std::back_inserter(letters),
                     [](char byte) { return IsLetterByte(byte) || std::isdigit(uint8_t(byte)) != 0; });
        return letters;
    };
    if (IsOneOf(std::string_view(phrase), ShortDirections))
        return phrase;
    const std::string read = keepLetters(std::string_view(phrase));
    // A bare text in small letters may be an ordinary word, so without points, blanks or a capital
    // only the directions that begin with a figure, such as "1st", are considered.
    const bool mayLackPoints = read != std::string_view(phrase) || IsCapitalLetter(phrase[0]);
    // Nothing beside them tells how tall the letters of "V.S." are.
    const bool hasPoint = phrase.FindAnyOf(".") > 0;
    // The prices rise from pass to pass, so that a direction with the very same letters wins over
    // one that needs a misread stroke, wherever they stand in the list. Without a point behind the
    // first character, the last pass allows no more than the first.
    for (const double most : {0.0, PriceOfBareStroke, hasPoint ? PriceOfOtherCase * double(read.size()) : 0.0})
        for (const std::string_view direction : ShortDirections)
            if ((mayLackPoints || std::isdigit(uint8_t(direction[0])) != 0) &&
                PriceOfReading(read, keepLetters(direction)) <= most)
                return std::string(direction);
    // Restores the point and the blank: "No5" becomes "No. 5". Everything behind the letters must
    // be digits, so "Op27No2" isn't accepted.
    for (const std::string_view numbering : Numberings)
        if (const size_t length = numbering.size() - 1; read.compare(0, length, numbering, 0, length) == 0 &&
                                                        read.size() > length &&
                                                        read.find_first_not_of(Digits, length) == read.npos)
            return std::string(numbering) + " " + read.substr(length);
    return {};
}

bool IsNumberOfWork(const CString& text)
{
    // One to four letters, a point and a number up to 9999 without a leading zero; "Op. 27 No. 2"
    // passes, as the rest is free.
    static const std::regex CatalogueAndNumber("[A-Za-z]{1,4}\\. ?[1-9][0-9]{0,3}\\b.*");
    return std::regex_match(text.ToStdString(), CatalogueAndNumber);
}

bool IsRomanNumberWithPoint(const CString& text)
{
    const std::string_view read(text);
    // The first character that is none of I, V and X must be the last one, and a point. The order
    // of the letters isn't checked.
    return read.size() > 1 && read.find_first_not_of("IVX") == read.size() - 1 && read.back() == '.';
}

bool IsShortDirection(const CString& line)
{
    std::string_view text(line);
    // "No." may also end a sentence, so the numberings count only if there is a digit somewhere in
    // the line.
    const bool hasNumber = text.find_first_of(Digits) != text.npos;
    while (!text.empty()) {
        const std::string_view word = text.substr(0, text.find(' '));
        if (IsOneOf(word, ShortDirections) || (hasNumber && IsOneOf(word, Numberings)))
            return true;
        // The blank goes with the word, but the last word has none behind it; the minimum keeps
        // the cut within the text, which then ends the loop.
        text.remove_prefix(std::min(text.size(), word.size() + 1));
    }
    return false;
}

bool HasWord(const CString& text)
{
    int letters = 0;
    // Counted in characters and not in bytes, so that "für" has three letters and not four.
    // Anything else sets the count back to zero.
    for (const QChar character : text.ToQString())
        if ((letters = character.isLetter() ? letters + 1 : 0) == ShortestWord)
            return true;
    // Shorter texts need a point or a digit besides being a short direction, so a bare "RH" is no
    // word here.
    return text.FindAnyOf(".0123456789") >= 0 && IsShortDirection(text);
}

} // namespace vx
