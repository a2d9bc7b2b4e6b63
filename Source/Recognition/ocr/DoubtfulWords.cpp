/*
 * Has a second engine read the words that our own engine may have got wrong, and decides word by
 * word which of the two readings stands. ReadAgain collects the words, the most doubtful first,
 * and starts a job that fills in what is chosen for each. PutInto waits for that job and then
 * exchanges the words in the lines. Both share the list of readings with the job, so nothing may
 * touch it before Wait has returned. A new reading must pass tests of its length, its spelling and
 * its chord name, or else our own stays.
 */
#include "Recognition/ocr/DoubtfulWords.h"

#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/TesseractApi.h"
#include "Recognition/ocr/WordExtent.h"
#include "Recognition/page/RectGeometry.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <algorithm>
#include <string>

namespace vx {

namespace {

constexpr int FewestLetters = 2;           // what is shorter may as well be a scrap of music
constexpr size_t MostReadings = 60;        // on a page, or the music would be found before they are done
constexpr size_t MostWithLittleDoubt = 16; // a page in another language is full of unknown words
constexpr int FewestUnknownLetters = 4;    // a shorter word is rather a syllable
constexpr int WidestLetter = 2;            // heights of the word
constexpr std::string_view AlikeInBothCases = "coszuvwxCOSZUVWX"; // no network is sure of these
constexpr std::string_view SmallInBothFaces = "acemnorsuvwxz";    // no part of them is as tall as a capital
constexpr size_t ShortestTellingWord = 3;
constexpr std::string_view NeverInWords = "0123456789\"()%#";
// The first are signs in a finished name. The second is what our engine may give right behind a
// root without a sign; WhyOtherChord takes anything else there for a possible sign.
constexpr std::string_view ChordSigns = "#b", BehindPlainRoots = "mnrMadhsSouwijlI1234567890/+-('"; // as they are read

/// Others than those
bool HasUnsureLetter(const SymbolResult& word, std::string_view others = {})
{
    // The marks of sureness run beside the text byte by byte, with "!" for a sure one. Where they
    // are shorter than the text, the rest counts as unsure.
    const CString &text = word.Recognized, &sure = word.SureLetters;
    for (int i = 0; i < text.GetLength(); ++i)
        if ((IsLetterByte(text[i]) || IsMarkOfLetter(text[i])) && (i >= sure.GetLength() || sure[i] != '!') &&
            others.find(text[i]) == others.npos)
            return true;
    return false;
}

/// Signs inside a word are parts of letters.
bool HasSignInside(std::string_view text)
{
    // The first and the last character are left out, so "le.gato" has a sign inside and "dim." has
    // none.
    for (size_t i = 1; i + 1 < text.size(); ++i)
        if (text[i] == '.' && IsSmallLetter(text[i - 1]) && IsSmallLetter(text[i + 1]))
            return true;
    if (text.size() > 1 && text[0] == '_' && IsSmallLetter(text[1])) // what is left of a "z"
        return true;
    // These count at the ends, too. A caller that does not want that has to take the punctuation
    // off first, as ReadsTheSame does.
    return text.find_first_of(NeverInWords) != text.npos || text.find("_-") != text.npos;
}

/// Where strokes touch, an "m" or a "ü" falls apart, and an "i" without its dot looks like an "l".
bool HasStrayStroke(const CString& text)
{
    const auto isConsonant = [](char letter) {
        return IsSmallLetter(letter) && std::string_view("aeiouyl").find(letter) == std::string_view::npos;
    };
    std::string letters(WithoutPunctuation(std::string_view(text)));
    std::transform(letters.begin(), letters.end(), letters.begin(), AsSmallLetter);
    // "In" is looked for in the text as it was read, because its capital tells; the other pairs
    // are looked for in small letters. Real words have such pairs as well, so IsDoubtful asks the
    // word lists, too.
    if (std::string_view(text).find("In") == 0 || letters.find("ln") != letters.npos ||
        letters.find("nl") != letters.npos || letters.find("ii") != letters.npos)
        return true;
    // Here "y" and "l" do not count as consonants. "blrd" for "bird" is found, while "old" is not,
    // as it has a vowel before the "l".
    for (size_t i = 1; i + 1 < letters.size(); ++i)
        if (letters[i] == 'l' && isConsonant(letters[i - 1]) && isConsonant(letters[i + 1]))
            return true;
    // Finds an "l" in second place that has a vowel behind it, which the loop lets pass: "mlo" for
    // "mio". The syllable "tle" is spared, since words such as "gentle" end so.
    return letters.size() > 2 && letters[1] == 'l' &&
           std::string_view("hjmnqrtvwxz").find(letters[0]) != std::string_view::npos &&
           letters.compare(0, 3, "tle") != 0;
}

/// Of a syllable no list knows more than the letters tell.
bool IsSureSyllable(const LineResult& line, const SymbolResult& word)
{
    // The place comes from the address, so the word must be an element of this line and not a
    // copy. For the first word, place - 1 wraps round to a huge number, which isHyphen turns down
    // as beyond the line.
    const size_t place = size_t(&word - line.data());
    const auto isHyphen = [&](size_t other) { return other < line.size() && line[other].Recognized == "-"; };
    return (word.Recognized.FindAnyOf("-") > 0 || isHyphen(place - 1) || isHyphen(place + 1)) &&
           !HasUnsureLetter(word, AlikeInBothCases) && !HasStrayStroke(word.Recognized);
}

RestOfWord FindRestOfWord(const LineResult& line, const SymbolResult& word)
{
    // The word must be an element of the line here, too. Syllables and single hyphens take turns,
    // hence the steps of two: in "can - ta - bi - le", the rest of "bi" is "canta" before it and
    // "le" behind it. A hyphen with nothing beyond it ends the search.
    const size_t place = size_t(&word - line.data());
    RestOfWord rest;
    for (size_t i = place; i >= 2 && line[i - 1].Recognized == "-"; i -= 2)
        rest.before = line[i - 2].Recognized + rest.before;
    for (size_t i = place; i + 2 < line.size() && line[i + 1].Recognized == "-"; i += 2)
        rest.behind += line[i + 2].Recognized;
    return rest;
}

/// Whether the syllable makes one with the others
bool IsPartOfKnownWord(const CString& syllable, const RestOfWord& rest)
{
    // Hyphens within the syllables go as well, so that "le-" and "gato" make "legato". A word
    // without neighbours is part of nothing, even when it is known by itself.
    CString whole = rest.before + syllable + rest.behind;
    whole.ReplaceAll("-", "");
    return !(rest.before.IsEmpty() && rest.behind.IsEmpty()) && IsKnownWord(whole);
}

/// No syllable is one, though the lists have all letters as words. Where letters touch, "ry" looks like "Q", "se-" like
/// "R-" and "ra" like "m".
bool IsConsonantOfWord(const CString& text, const RestOfWord& rest)
{
    // A hyphen at its end or a neighbour across one makes it a syllable. "y" counts as a vowel
    // here, so a single "y" is not caught.
    const bool isSyllable = text.Right(1) == "-" || !rest.before.IsEmpty() || !rest.behind.IsEmpty();
    return isSyllable && CountLetters(text) == 1 && text.FindAnyOf("aeiouyAEIOUY") < 0;
}

bool IsMereConsonant(const LineResult& line, const SymbolResult& word)
{
    // Letters that look alike in both cases are excused, as a doubt about them is mostly one about
    // their size.
    return HasUnsureLetter(word, AlikeInBothCases) && IsConsonantOfWord(word.Recognized, FindRestOfWord(line, word));
}

/// As "All", whose strokes look like ones.
bool IsWordLikeChord(const LineResult& line, const SymbolResult& word)
{
    CString text = word.Recognized;
    // "A11" becomes "All". The text has to change by this, so a chord without a 1 is not asked
    // about, and in a line that reads like chords the name is believed.
    text.ReplaceChar('1', 'l');
    return text != word.Recognized && IsChordName(word.Recognized) && IsKnownWord(text) && !ReadsLikeChords(line);
}

bool HasAccent(const CString& word)
{
    const std::string_view text(word);
    // In UTF-8 every character beyond ASCII has such bytes, so a typographic quotation mark counts
    // like an accent.
    return std::any_of(text.begin(), text.end(), [](char byte) { return uint8_t(byte) >= 0x80; });
}

/// Without accents and whatever is no letter.
QString LettersOf(const CString& text)
{
    QString letters;
    // The decomposition makes "é" an "e" and a separate accent, which is neither letter nor number
    // and drops out. "œ" has no such decomposition and is replaced at the end: "Cœur" gives
    // "coeur".
    for (const QChar character : text.ToQString().normalized(QString::NormalizationForm_D))
        if (character.isLetterOrNumber())
            letters += character.toLower();
    return letters.replace(QStringLiteral("œ"), QStringLiteral("oe"));
}

/// Our own engine goes by the small letters beside it. In "Still" it may see an "n" where two strokes touch, and then
/// takes all letters for small ones.
bool IsAmongTallLetters(const CString& text)
{
    // The text must not be empty, or substr throws; TakeOverCapitals has checked its length by
    // then. "Still" is among tall letters, "Small" is not, because of its "m" and "a".
    const std::string_view rest = std::string_view(text).substr(1);
    return !rest.empty() && rest.find_first_of(SmallInBothFaces) == rest.npos &&
           std::any_of(rest.begin(), rest.end(), IsSmallLetter);
}

/// A word by itself does not show how tall its letters are.
void TakeOverCapitals(const SymbolResult& from, CString& text, bool isSure)
{
    // The bracket is set aside so that the first character of both readings is a letter, and the
    // marks of sureness are shifted along with the text. Each call takes one bracket off, so the
    // recursion ends.
    if (const int bracket = from.Recognized.Find("("); text.Left(1) == "(" && bracket >= 0 && bracket < 2) {
        SymbolResult inside = from;
        inside.Recognized = from.Recognized.MidFrom(bracket + 1);
        inside.SureLetters = from.SureLetters.MidFrom(bracket + 1);
        text = text.MidFrom(1);
        TakeOverCapitals(inside, text, isSure);
        text = "(" + text;
        return;
    }
    const std::string_view own(from.Recognized);
    // Counted in our own reading, because it has seen the word among its neighbours. Where small
    // letters are not in the majority there, the other reading keeps its case, apart from a first
    // letter that we have read as a clear capital.
    const auto small = std::count_if(own.begin(), own.end(), IsSmallLetter);
    const auto capitals = std::count_if(own.begin(), own.end(), IsCapitalLetter);
    if (!own.empty() && IsCapitalLetter(own[0]) && AsSmallLetter(own[0]) == text[0] &&
        AlikeInBothCases.find(own[0]) == std::string_view::npos)
        text = from.Recognized.Left(1) + text.MidFrom(1);
    if (small <= capitals || text.GetLength() < FewestLetters)
        return;
    CString first = text.Left(1), rest = text.MidFrom(1);
    // Its second character alone tells whether the other engine took the word for one in capitals.
    const bool isAllInCapitals = IsCapitalLetter(rest[0]),
               hasSameFirst = AsSmallLetter(own[0]) == AsSmallLetter(first[0]);
    const bool hasInnerCapital = capitals > 1 && !isAllInCapitals; // "MacDowell"
    // A capital at the start is believed against ours when our first letter is unsure and the word
    // is a listed name, or is read surely and is in no list.
    const bool isName = IsCapitalLetter(first[0]) && !isAllInCapitals && from.SureLetters.FindAnyOf("!") != 0 &&
                        (IsNameInWordLists(text.ToStdString()) || (isSure && !IsKnownWord(text)));
    if (!hasInnerCapital) {
        // The letter behind the first hyphen keeps its case while the rest becomes small. In
        // "Saint-Saëns" the rest is "aint-Saëns", the place behind the hyphen is 5, and the "S"
        // there is put back.
        const int behindHyphen = isAllInCapitals ? 0 : rest.Find("-") + 1;
        const CString kept = behindHyphen > 0 ? rest.MidFrom(behindHyphen).Left(1) : CString();
        rest.ToLower();
        if (!kept.IsEmpty())
            rest = rest.Left(behindHyphen) + kept + rest.MidFrom(behindHyphen + 1);
    }
    // The order matters: a name goes first, then our own case for the same letter, unless the
    // other engine saw a capital among tall letters. A different first letter becomes small only
    // when the whole word came in capitals.
    if (isName)
        first.ToUpper();
    else if (hasSameFirst && !(IsCapitalLetter(first[0]) && IsAmongTallLetters(text)))
        first = from.Recognized.Left(1);
    else if (isAllInCapitals)
        first.ToLower();
    text = first + rest;
}

/// How our own engine would write a chord name, without what it could not read
CString WithoutMarks(const CString& own)
{
    // "B%q" gives "Bb9". Both replacements are one character for one, so the difference in length
    // to our reading is the number of glyphs left unread, on which LosesGlyph relies.
    CString known = own;
    for (const char mark : std::string_view(MarksOfLetters))
        known.ReplaceAll(CString(mark, 1), "");
    known.ReplaceChar('%', 'b');
    known.ReplaceChar('q', '9');
    return known;
}

/// Whether the other reading has fewer glyphs than the page
bool LosesGlyph(const CString& own, const CString& text)
{
    // With "Am7" on our side, "Am" is refused as a mere start. With "Am." it is not, since what is
    // missing begins with punctuation. If one glyph is unread, a text that equals the rest has
    // dropped it.
    const CString known = WithoutMarks(own);
    const int marks = own.GetLength() - known.GetLength();
    const bool isOnlyStart =
        known != text && known.Find(text) == 0 && known.MidFrom(text.GetLength()).FindAnyOf(",._-") != 0;
    return (marks > 0 && known == text) || (marks > 1 && text.GetLength() < own.GetLength()) || isOnlyStart ||
           own.Find("o*") >= 0;
}

/// The other engine takes the raised 6 or 9 of hand-written names for a 7. Ours has seen whether it has a bowl.
bool HasOtherFigure(const CString& own, const CString& text)
{
    // A "$" at our end means that a bowl was seen, so the figure must be a 6, 8 or 9; any other
    // mark there rules these out. Thus "A$" refuses "A7". Ends that we have read are not judged
    // here.
    const bool isUnread = IsMarkOfLetter(own.Right(1)[0]), isBowl = own.Right(1) == "$",
               isFigure = text.Right(1).FindAnyOf("256789") == 0;
    const bool isReadByNobody = own.FindAnyOf(MarksOfLetters) >= 0 && text.FindAnyOf("?") >= 0;
    return isReadByNobody || (isUnread && isFigure && isBowl != (text.Right(1).FindAnyOf("689") == 0));
}

/// One that its root has no room for, or at the end, where a figure is missing
bool HasStraySign(const CString& own, const CString& text)
{
    // A sign at the end is right in a bass: "C/Bb" has its stroke three places from the end. "C7b"
    // has none there and is refused, while the length test lets a plain "Bb" pass.
    const auto isSign = [&](int place) { return ChordSigns.find(text[place]) != std::string_view::npos; };
    const int length = text.GetLength();
    return (isSign(1) && own.FindAnyOf("%#") < 0 && length > own.GetLength()) ||
           (length > 2 && isSign(length - 1) && text.FindAnyOf("/") != length - 3);
}

/// A chord that has lost its sign, its number or its bass would be another one, and so would one whose flat has lost
/// its stem: that looks like a small circle. Tells why the other reading is no name of this chord; null when it is.
const char* WhyOtherChord(const CString& own, const CString& text)
{
    const CString known = WithoutMarks(own);
    // What stands behind our root is suspected of being a sign unless it is among the characters
    // expected behind plain roots.
    const bool hasSign = own.FindAnyOf("%#") >= 0 || BehindPlainRoots.find(own[1]) == std::string_view::npos;
    const bool losesSign = hasSign && ChordSigns.find(text[1]) == std::string_view::npos;
    const bool hasNewCircle = text.FindAnyOf("oO") > 0 && own.FindAnyOf("oO") < 0;
    const std::string_view read(known);
    const bool hasOtherRoot = std::string_view(MarksOfLetters).find(own[0]) == std::string_view::npos &&
                              std::toupper(uint8_t(own[0])) != text[0];
    // The figures are looked for anywhere in the other text, not in their place. "Am9" is refused
    // for our "Am7", as it has no 7; a 0 or an 8 of ours is not asked for.
    const bool losesFigure = std::any_of(read.begin(), read.end(), [&](char byte) {
        return std::string_view("/12345679").find(byte) != std::string_view::npos &&
               text.FindAnyOf(CString(byte, 1)) < 0;
    });
    // The first reason that holds is given, so the order decides what the story tells, not whether
    // the reading is refused.
    return LosesGlyph(own, text)       ? "it has fewer glyphs than the page"
           : HasOtherFigure(own, text) ? "its last figure can't be the one on the page"
           : HasStraySign(own, text)   ? "it has a sign that the page has no room for"
           : losesSign                 ? "what stands behind the root may be a sign, and it has none"
           : hasNewCircle              ? "its circle may be a flat without a stem"
           : hasOtherRoot              ? "it has another root"
           : losesFigure               ? "it lacks a figure or a stroke"
                                       : nullptr;
}

/// Whether our engine wavers between two chords, of which this is one
bool DecidesBetweenRivals(const SymbolResult& word, const CString& text)
{
    CGuitarChunkData chord;
    // The chords are compared and not their spelling. The other engine's text may be read with
    // corrections, but a rival must be a proper name as it stands.
    return InterpretChordSuffix(text, chord) &&
           std::any_of(word.Rivals.begin(), word.Rivals.end(), [&](const CString& rival) {
               CGuitarChunkData other;
               return ReadChordName(rival.ToStdString(), other) && other == chord;
           });
}

/// Nearly one of the words that musicians use, such as "CFESC."
bool ReadAsTerm(CString& text)
{
    // Works on a copy, so that a text which is no term stays as it was. On success the term is in
    // small letters, and TakeOverCapitals gives it our capitals afterwards.
    CString term = text;
    term.ToLower();
    CorrectMusicTerm(term, false);
    const bool isTerm = IsMusicTerm(std::string(WithoutPunctuation(std::string_view(term))));
    if (isTerm)
        text = term;
    return isTerm;
}

/// Around the first word in a bracket, dirt looks like dashes and quotation marks.
CString WithoutDirtAtBracket(const CString& text)
{
    constexpr std::string_view Dirt = "-_'\".,:;\\";
    std::string_view word(text);
    const size_t bracket = word.find('(');
    // Only dirt may stand before the bracket, and no closing one may follow. Then -"(poco- becomes
    // (poco, while a full stop or a comma at the end stays.
    if (bracket == word.npos || word.find_first_not_of(Dirt) != bracket || word.find(')') != word.npos)
        return text;
    word.remove_prefix(bracket);
    return std::string(word.substr(0, word.find_last_not_of("-_'\"") + 1));
}

/// How many letters they share at their ends.
int Likeness(std::string_view a, std::string_view b)
{
    // The end is compared only as far as the start has left letters over, so none counts twice.
    // "dolce" and "dolee" share three at the start and one at the end, which gives 4.
    const size_t shorter = std::min(a.size(), b.size());
    size_t first = 0, last = 0;
    while (first < shorter && AsSmallLetter(a[first]) == AsSmallLetter(b[first]))
        ++first;
    while (first + last < shorter && AsSmallLetter(a[a.size() - 1 - last]) == AsSmallLetter(b[b.size() - 1 - last]))
        ++last;
    return int(first + last);
}

std::string TextOf(const SymbolList& words)
{
    std::string text;
    for (const SymbolResult& word : words)
        text += (text.empty() ? "" : " ") + word.Recognized.ToStdString();
    return text;
}

bool IsSureOf(const SymbolList& opinion)
{
    // Each word must have marks of sureness, since in the library's readings their absence stands
    // for doubt. No reading at all is not sure either.
    return !opinion.empty() && std::none_of(opinion.begin(), opinion.end(),
                                            [](const SymbolResult& word) { return word.SureLetters.IsEmpty(); });
}

bool IsSameWord(const LineResult& words, const SymbolResult& word)
{
    return words.size() == 1 && words[0].Recognized == word.Recognized;
}

/// Whether the other of two doubtful readings is more like what our own engine has read. A word that has only been left
/// as it was counts less than any reading.
bool IsBetter(const LineResult& other, const LineResult& chosen, const SymbolResult& word)
{
    // Neither list may be empty, which ChooseReading sees to. Several words count 0 like an
    // unchanged one, and on equal terms the reading chosen first stays.
    const auto likeness = [&](const LineResult& words) {
        return words.size() > 1 || IsSameWord(words, word)
                   ? 0
                   : Likeness(std::string_view(words[0].Recognized), std::string_view(word.Recognized));
    };
    return likeness(other) > likeness(chosen);
}

/// That of most words; where they do not tell, it is that of the user's dictionary.
tesseract_ocr::Language LanguageOf(const std::vector<LineResult>& lines)
{
    static const WordList english = BuiltInWordList("en"), german = BuiltInWordList("ger");
    // A word in both lists adds 1 and takes 1 away, so it does not tell. Words of fewer than three
    // bytes are passed over, as they are found in too many languages.
    int lead = 0; // of the German words
    for (const LineResult& line : lines)
        for (const SymbolResult& word : line)
            if (const std::string_view letters = WithoutPunctuation(std::string_view(word.Recognized));
                letters.size() >= ShortestTellingWord)
                lead += int(!german.Find(letters).empty()) - int(!english.Find(letters).empty());
    return lead == 0  ? tesseract_ocr::LanguageOfDictionary()
           : lead > 0 ? tesseract_ocr::Language::German
                      : tesseract_ocr::Language::English;
}

/// The words of a line that stand in a box
LineResult PiecesIn(const LineResult& line, const CRect& box)
{
    LineResult pieces;
    std::copy_if(line.begin(), line.end(), std::back_inserter(pieces), [&](const SymbolResult& word) {
        // The middle of a word decides, so one that merely juts into the box is not taken.
        const int middle = word.rect.Center().x;
        return middle >= box.left && middle < box.right;
    });
    return pieces;
}

SymbolResult Joined(const LineResult& pieces, const CRect& box)
{
    // There must be at least one piece. The marks of sureness have to grow with the text, as
    // HasUnsureLetter compares the two by place. The box is widened to the sides only.
    SymbolResult whole = pieces.front();
    for (auto piece = pieces.begin() + 1; piece != pieces.end(); ++piece) {
        whole.AppendText(piece->Recognized, *piece);
        whole.SureLetters += piece->SureLetters;
        whole.iItalic += piece->iItalic;
    }
    whole.rect.left = std::min(whole.rect.left, box.left);
    whole.rect.right = std::max(whole.rect.right, box.right);
    return whole;
}

/// An exact one is no misread word, though "D.C." is in no list.
bool IsDirectionOfScore(const CString& text)
{
    const ExpressionRow* const row = LookupExpression(text, false);
    return row != nullptr && (row->kind == ExpressionRow::Jump || row->kind == ExpressionRow::TempoChange ||
                              row->kind == ExpressionRow::Crescendo);
}

/// Neither a scrap of music nor a chord. The short directions are in no list: "m.s." is not to become "als".
bool IsText(const SymbolResult& word)
{
    const CString& text = word.Recognized;
    const std::string_view bytes(text);
    // Unread glyphs count as letters here, but at least one real letter must be there. The width
    // allows two heights for each byte of the text: with a height of 20, three bytes may fill 120
    // pixels.
    const int marks = int(std::count_if(bytes.begin(), bytes.end(), IsMarkOfLetter));
    return CountLetters(text) > 0 && CountLetters(text) + marks >= FewestLetters &&
           word.rect.Width() <= WidestLetter * word.rect.Height() * text.GetLength() && !IsChordName(text) &&
           !(text.FindAnyOf(".0123456789") >= 0 && IsShortDirection(text)) && !IsDirectionOfScore(text);
}

/// Of accents and punctuation our own engine knows more.
bool ReadsTheSame(const SymbolResult& word, const SymbolList& opinion)
{
    CString all;
    for (const SymbolResult& part : opinion)
        all += part.Recognized;
    // The parts are joined first, so a word that the library has split can still agree with ours.
    SimplifyTypography(all);
    const bool losesAccent = HasAccent(word.Recognized) && !HasAccent(all);
    // The same letters are not enough when only the other spelling is a known word, as "très"
    // against "tres" may be: then the accent should be taken over. The exception is an accent that
    // the library has lost. "le.gato" does not pass for a confirmed "legato" either.
    return LettersOf(all) == LettersOf(word.Recognized) &&
           (IsKnownWord(word.Recognized) || losesAccent || !IsKnownWord(all)) &&
           !HasSignInside(WithoutPunctuation(std::string_view(word.Recognized)));
}

/// A finger printed close behind a direction, as in "legato 4", is no letter of it.
SymbolList WithFingerApart(SymbolList opinion, const CRect& word)
{
    const CString text = opinion.empty() ? CString() : opinion.back().Recognized;
    // The place of the first figure is also the length of the direction before it. Where the
    // figure is a word of its own this is 0, nothing is split, and IsFingerBehind lets it through
    // later.
    const int length = text.FindAnyOf("12345");
    if (length <= 0 || !IsMusicTerm(text.Left(length)))
        return opinion;
    const CRect whole = opinion.size() == 1 ? word : opinion.back().rect;
    // The finger is a copy, made before push_back, which may move the words and leave the
    // reference dangling.
    SymbolResult &direction = opinion.back(), finger = direction;
    direction.Recognized = text.Left(length), finger.Recognized = text.MidFrom(length).Left(1);
    direction.rect = finger.rect = whole;
    // The width is shared out evenly, one part for each character and one for the finger. With
    // "legato4" and 140 pixels, the direction gets 120 and the finger 20.
    direction.rect.right = finger.rect.left = whole.left + length * whole.Width() / (length + 1);
    opinion.push_back(finger);
    return opinion;
}

bool IsFingerBehind(const SymbolList& words, const SymbolResult& word)
{
    // Compares addresses, so the word must be an element of the list. Such a figure is in no word
    // list, and ChooseReading excuses it from being known.
    return &word == &words.back() && words.size() > 1 && word.Recognized.GetLength() == 1 &&
           word.Recognized.FindAnyOf("12345") == 0;
}

/// Beside the letters that our own engine has read there may be room for others.
bool AreOfOneLength(const SymbolResult& own, const CString& text)
{
    // The room is one letter for each small letter's height in the width, which may tell more than
    // our reading when letters were lost.
    const int letters = CountCharacters(text), read = CountCharacters(own.Recognized),
              room = int(own.rect.Width() / SmallLetterHeight(own));
    // The longer must be less than twice the shorter: 5 and 9 go together, 5 and 10 do not.
    const auto isLike = [&](int count) { return 2 * std::min(letters, count) > std::max(letters, count); };
    return isLike(read) || (room > read && isLike(room));
}

} // namespace

bool IsDoubtful(const SymbolResult& word)
{
    // A sign inside makes even a known word doubtful. An unsure letter or a stray stroke does so
    // only where no list knows the word.
    return IsText(word) &&
           (HasSignInside(std::string_view(word.Recognized)) ||
            ((HasUnsureLetter(word) || HasStrayStroke(word.Recognized)) && !IsKnownWord(word.Recognized)));
}

bool MayBeMisread(const SymbolResult& word)
{
    const CString& text = word.Recognized;
    // A known word may still be a misread one, so it is asked about when a letter that shows its
    // case is unsure.
    if (!IsText(word) || IsKnownWord(text))
        return IsText(word) && HasUnsureLetter(word, AlikeInBothCases);
    // Short unknown words are left alone as syllables, unless they have no vowel or have an "l" in
    // second place, where an "i" may have lost its dot.
    const bool isNoSyllable = text.FindAnyOf("aeiouyAEIOUY") < 0 || text.MidFrom(1).FindAnyOf("l") == 0;
    return CountLetters(text) >= FewestUnknownLetters || (isNoSyllable && !HasAccent(text));
}

// Returns our own word unchanged when the opinion is refused, so the result is not empty. The
// tests go from agreement through each part to the whole, and the first that fails ends it. The
// rest of the word is what stands across hyphens; the story, which may be null, gets the opinion
// and the reason for a refusal.
LineResult ChooseReading(const SymbolResult& word, const SymbolList& opinion, const RestOfWord& rest,
                         std::string* story)
{
    if (story != nullptr)
        *story += (story->empty() ? "\"" : ", \"") + TextOf(opinion) + "\"";
    const auto keepOwn = [&](const char* reason) {
        if (story != nullptr)
            *story += std::string(" (refused: ") + reason + ")";
        return LineResult{word};
    };
    const bool isConsonant = IsConsonantOfWord(word.Recognized, rest);
    if (!isConsonant && IsPartOfKnownWord(word.Recognized, rest))
        return keepOwn("our syllable makes a word with the others");
    if (ReadsTheSame(word, opinion)) { // two engines do not make the same mistake
        SymbolResult sure = word;
        // Our spelling stays, and all its letters now count as sure.
        sure.SureLetters = CString('!', word.Recognized.GetLength());
        return {sure};
    }
    LineResult chosen;
    CString all;
    const SymbolList parts = WithFingerApart(opinion, word.rect);
    for (const SymbolResult& part : parts) {
        // Each part starts as a copy of our word and so keeps what the library does not tell;
        // text, sureness and box are replaced below.
        SymbolResult& read = chosen.emplace_back(word);
        read.Recognized = part.Recognized;
        SimplifyTypography(read.Recognized);
        for (const auto& [brace, bracket] : {std::pair('{', "("), std::pair('}', ")")})
            if (word.Recognized.Find(bracket) >= 0)
                read.Recognized.ReplaceChar(brace, bracket[0]);
        read.Recognized = WithoutDirtAtBracket(read.Recognized);
        if (word.Recognized.Find("oe") < 0) // the library does not know the French letter
            JoinOe(read.Recognized);
        const bool isSure = !part.SureLetters.IsEmpty() && read.Recognized.Find("ii") < 0; // a "ü"
        const bool isSyllable = IsPartOfKnownWord(read.Recognized, rest);
        const bool isAbbreviation =
            read.Recognized.Right(1) == "." && IsAbbreviatedTerm(read.Recognized.Left(read.Recognized.GetLength() - 1));
        // A chord is judged against our glyphs, other text by sureness and the lists. ReadAsTerm
        // comes last in its condition because it changes the text, which is to happen only when
        // nothing else speaks for the reading.
        if (IsChordName(read.Recognized)) {
            const char* const reason = WhyOtherChord(word.Recognized, read.Recognized);
            if (reason != nullptr && !DecidesBetweenRivals(word, read.Recognized))
                return keepOwn(reason);
        }
        else if (!isSure && !isSyllable && !isAbbreviation && !IsKnownWord(read.Recognized) &&
                 !IsFingerBehind(parts, part) && !ReadAsTerm(read.Recognized))
            return keepOwn("it is unsure, and in no list");
        // A known word of ours gives way only to a sure and known one, or to a syllable that fits
        // its neighbours. Single consonants are excepted, since the lists have them as words.
        if (IsKnownWord(word.Recognized) && !HasSignInside(std::string_view(word.Recognized)) && !isSyllable &&
            !isConsonant && !(isSure && IsKnownWord(read.Recognized)))
            return keepOwn("ours is a word, too");
        // This has to come before the marks of sureness are made, and not for chords, where the
        // case of a letter has a meaning.
        if (!IsChordName(read.Recognized))
            TakeOverCapitals(word, read.Recognized, isSure);
        read.SureLetters = CString('!', read.Recognized.GetLength());
        // The italic letters are scaled to the new length: 5 of 6 become 2 when 3 characters are
        // read. The lower limit keeps an empty count from dividing by zero.
        read.iItalic = word.iItalic * CountCharacters(read.Recognized) / std::max(1, CountCharacters(word.Recognized));
        if (parts.size() > 1)
            read.rect = part.rect;
        all += read.Recognized;
    }
    // What was read as one letter may be two that touch.
    const bool arePair = CountCharacters(word.Recognized) == 1 && CountCharacters(all) == 2 && IsSureOf(opinion);
    // Checked on all parts together, since each by itself would be too short when our word turns
    // out to be several.
    if (chosen.empty() || (!arePair && !AreOfOneLength(word, all) && !IsPartOfKnownWord(all, rest)))
        return keepOwn("it is much longer or shorter than the word");
    if (chosen.size() > 1 && IsChordName(chosen[0].Recognized))
        return keepOwn("it is several, the first of them a chord");
    return chosen;
}

// An empty result means that the whole gives no answer and that Reader::Choose has to go on with
// the pieces.
LineResult ChooseWholeWord(const SymbolResult& whole, const LineResult& pieces, const SymbolList& opinion,
                           std::string* story)
{
    if (opinion.size() != 1)
        return {};
    const LineResult chosen = ChooseReading(whole, opinion, {}, story);
    if (chosen.size() != 1)
        return {};
    const bool isKnown = IsKnownWord(chosen[0].Recognized),
               readsSame = LettersOf(opinion[0].Recognized) == LettersOf(whole.Recognized);
    // With a single piece, an unchanged word is an answer only if the library read the same
    // letters; otherwise it was a refusal.
    if (pieces.size() == 1)
        return readsSame || !IsSameWord(chosen, whole) ? chosen : LineResult();
    const bool areWords = std::all_of(pieces.begin(), pieces.end(),
                                      [](const SymbolResult& piece) { return IsKnownWord(piece.Recognized); });
    // Pieces that are all words themselves are joined only into a known word, so "a" and "tempo"
    // do not become "atempo" unless a list has that. Otherwise any accepted new reading will do.
    const bool isOneWord = areWords || readsSame ? isKnown : !IsSameWord(chosen, whole);
    return isOneWord ? chosen : LineResult();
}

LineResult ChooseUnreadWord(const SymbolResult& word, const SymbolList& opinion)
{
    // We have no reading to compare with, so the opinion must be one word and be sure or known.
    if (opinion.size() != 1 || CountLetters(opinion[0].Recognized) < FewestLetters ||
        (opinion[0].SureLetters.IsEmpty() && !IsKnownWord(opinion[0].Recognized)))
        return {};
    SymbolResult read = word;
    read.Recognized = opinion[0].Recognized;
    SimplifyTypography(read.Recognized);
    // Width has to fit the number of characters: five of them 20 pixels high may take 25 to 200
    // pixels.
    const int width = read.rect.Width(), length = CountCharacters(read.Recognized) * read.rect.Height();
    if (4 * width < length || width > 2 * length || IsChordName(read.Recognized))
        return {};
    read.SureLetters = CString('!', read.Recognized.GetLength());
    read.Group = SymbolGroup::SecondReading;
    return {read};
}

/// One small letter right before "tempo" is an "a", whatever an engine makes of a heavy one.
bool IsLetterBeforeTempo(const SymbolResult& unread, const SymbolResult& next)
{
    // With small letters 20 pixels high, the box may be 15 to 26 high and 15 to 30 wide, at most
    // 24 before "tempo". It must also start below the top of that word.
    constexpr double LowestLetter = 0.75, TallestLetter = 1.3, WidestLetter = 1.5, WidestGap = 1.2; // small letters
    const double small = SmallLetterHeight(next);
    const CRect &box = unread.rect, &tempo = next.rect;
    return WithoutPunctuation(std::string_view(next.Recognized)) == "tempo" && box.Height() >= LowestLetter * small &&
           box.Height() <= TallestLetter * small && box.Width() >= LowestLetter * small &&
           box.Width() <= WidestLetter * small && tempo.left - box.right <= WidestGap * small && box.top > tempo.top &&
           box.bottom <= tempo.bottom;
}

/// Signs beside a word, such as the bracket of a metronome mark, have been taken away from its end since it was shown.
bool HasLostEnd(const SymbolResult& word, const SymbolResult& shown)
{
    // The corner and the start of the text must agree, and nothing but punctuation may be missing,
    // as in "Lento" from "Lento(".
    return word.rect.TopLeft() == shown.rect.TopLeft() && shown.Recognized.Find(word.Recognized) == 0 &&
           WithoutPunctuation(std::string_view(shown.Recognized)) ==
               WithoutPunctuation(std::string_view(word.Recognized));
}

void TakeOverLostEnd(const SymbolResult& word, const SymbolResult& shown, LineResult& chosen)
{
    if (chosen.empty())
        return;
    SymbolResult& last = chosen.back();
    // Takes off at most as many characters as our word has lost, and stops at a letter. If
    // "Lento(" became "Lento", a chosen "Lento(" loses its bracket, but a chosen "Lento" stays
    // whole.
    for (int lost = shown.Recognized.GetLength() - word.Recognized.GetLength();
         lost > 0 && !last.Recognized.IsEmpty() && !IsLetterByte(last.Recognized.Right(1)[0]); --lost)
        last.Recognized = last.Recognized.Left(last.Recognized.GetLength() - 1);
    last.SureLetters = last.SureLetters.Left(last.Recognized.GetLength());
    last.rect.right = std::min(last.rect.right, word.rect.right);
}

/// Shows words of the page to the library.
class DoubtfulWords::Reader
{
public:
    Reader(const OcrPageImages& page, VXPix hidden, tesseract_ocr::Language language)
        : page(page), api(TesseractDataPath(), true, language)
    {
        // The mask is moved into the engine once and serves all the words this reader is shown.
        api.Hide(std::move(hidden));
        api.SetBorders(0, 0);
        api.SetPageSegMode(tesseract_ocr::PageSegMode::Word);
    }
    ~Reader() { api.Clear(); }

    // Tries the widest view first: the whole word, then the same with taller ink, then its pieces
    // one by one. The first accepted answer for the whole ends the search.
    void Choose(Reading& reading)
    {
        story = &reading.story;
        if (reading.word.IsRejected()) {
            const SymbolList opinion = Read(reading.word, {0, 0});
            reading.chosen = ChooseUnreadWord(reading.word, opinion);
            reading.story = "\"" + TextOf(opinion) + "\"";
            return;
        }
        SymbolList together; // how the pieces read beside each other
        // The box is empty when no greater extent was found, and then the word is read as its own
        // only piece.
        if (!reading.whole.rect.IsEmpty()) {
            const auto [above, below] = MissingRoom(reading.whole);
            together = Read(reading.whole, {above, below});
            reading.chosen = ChooseWholeWord(reading.whole, reading.own, together, story);
            if (!reading.chosen.empty())
                return;
            SymbolResult taller = reading.whole;
            taller.rect = WithTallerInk(page, taller.rect, reading.word);
            if (const int more = taller.rect.Height() - reading.whole.rect.Height(); more > 0) {
                // What the box has grown by is taken from the room around it: with 6 pixels of
                // room above and 4 of growth, 2 remain. The limit at 0 keeps a greater growth from
                // making it negative.
                const SymbolList opinion =
                    Read(taller, {std::max(0, above - (reading.whole.rect.top - taller.rect.top)),
                                  std::max(0, below - (taller.rect.bottom - reading.whole.rect.bottom))});
                reading.chosen = ChooseWholeWord(reading.whole, reading.own, opinion, story);
                if (!reading.chosen.empty())
                    return;
            }
            // Without the dirt, the words read together can be matched with the pieces by their
            // place.
            const auto isDirt = [](const SymbolResult& word) { return CountLettersAndDigits(word.Recognized) == 0; };
            together.erase(std::remove_if(together.begin(), together.end(), isDirt), together.end());
        }
        for (size_t i = 0; i < reading.own.size(); ++i) {
            const SymbolResult& piece = reading.own[i];
            // Pieces that nobody doubts are passed on as they are. They must still be in the
            // result, because PutInto replaces all the pieces at once.
            const bool isWorthIt = piece.rect == reading.word.rect || IsDoubtful(piece) || MayBeMisread(piece);
            const bool isWhole = reading.own.size() == 1;
            LineResult chosen =
                isWorthIt ? ChooseWord(piece, isWhole ? reading.rest : RestOfWord()) : LineResult{piece};
            // A piece that stayed unchanged by itself gets a second chance with its counterpart
            // from the joint reading. This needs equal numbers, or the places would not match.
            if (isWorthIt && !isWhole && together.size() == reading.own.size() && IsSameWord(chosen, piece))
                chosen = ChooseReading(piece, {together[i]}, {}, story);
            reading.chosen.insert(reading.chosen.end(), chosen.begin(), chosen.end());
        }
    }

private:
    SymbolList Read(const SymbolResult& word, std::pair<int, int> room)
    {
        OcrResults opinion;
        // Set for each reading, as the engine is kept between words and would go on with the room
        // of the last one.
        api.SetRoom(room.first, room.second);
        api.SetImage(page, word.rect);
        api.RecognizeInto(opinion);
        return opinion.words;
    }

    /// A reading that nothing confirms may do so when the words beside it are known.
    static LineResult WithOpinion(LineResult chosen, const SymbolResult& word, const SymbolList& opinion)
    {
        // Only for a word that stays as it was, and only when the opinion is a single word.
        if (IsSameWord(chosen, word) && opinion.size() == 1)
            chosen[0].Alternative = opinion[0].Recognized;
        return chosen;
    }

    LineResult ChooseWord(const SymbolResult& word, const RestOfWord& rest)
    {
        const std::pair<int, int> room = MissingRoom(word);
        const SymbolList opinion = Read(word, room);
        const LineResult chosen = WithOpinion(ChooseReading(word, opinion, rest, story), word, opinion);
        // A second look without the added room is worth it only if the first was unsure, had such
        // room, and the word is really doubtful.
        if (IsSureOf(opinion) || room == std::pair(0, 0) || !IsDoubtful(word))
            return chosen;
        const SymbolList other = Read(word, {0, 0});
        const LineResult chosenOfOther = WithOpinion(ChooseReading(word, other, rest, story), word, other);
        // A sure second opinion wins if it changes the word. Between two unsure ones, likeness to
        // our own reading decides.
        const bool isBetter =
            IsSureOf(other) ? !IsSameWord(chosenOfOther, word) : IsBetter(chosenOfOther, chosen, word);
        return isBetter ? chosenOfOther : chosen;
    }

    const OcrPageImages page;
    tesseract_ocr::RecognitionAPI api;
    std::string* story = nullptr; ///< of the word that is being read
};

// The job writes into this object, so it must be over before the members go.
DoubtfulWords::~DoubtfulWords() { Wait(); }

void DoubtfulWords::ReadAgain(const OcrPageImages& page, VXPix mask, const std::vector<LineResult>& lines,
                              const SymbolList& unreadWords)
{
    // An earlier job may still be using the mask and the readings that are replaced here.
    Wait();
    hidden = std::move(mask);
    readings.clear();
    const auto isAsked = [&](const SymbolResult& word) { // with others, as a piece of one
        return std::any_of(readings.begin(), readings.end(),
                           [&](const Reading& reading) { return Encloses(reading.whole.rect, word.rect); });
    };
    const auto collect = [&](auto isWorthIt, size_t most) {
        for (const LineResult& line : lines)
            for (const SymbolResult& word : line)
                if (readings.size() < most && isWorthIt(line, word) && !isAsked(word)) {
                    // The word begins as its own single piece, with no whole. Where the word
                    // extends beyond its box, and the line is not one of chords, pieces and whole
                    // are filled in from that extent.
                    readings.push_back({word, {}, {word}, {}, FindRestOfWord(line, word)});
                    const CRect extent = ExtentOfWord(page, word);
                    if (extent == word.rect || ReadsLikeChords(line))
                        continue;
                    readings.back().own = PiecesIn(line, extent);
                    readings.back().whole = Joined(readings.back().own, extent);
                }
    };
    // The strong doubts are collected first, so that words of little doubt can't take their
    // places.
    collect(
        [](const LineResult& line, const SymbolResult& word) {
            return IsDoubtful(word) || IsWordLikeChord(line, word) || IsMereConsonant(line, word);
        },
        MostReadings);
    for (const SymbolResult& word : unreadWords)
        if (readings.size() < MostReadings)
            readings.push_back({word, {}, {}, {}, {}});
    // A listed word that comes again on the page, such as one in each verse, is asked about once
    // here.
    const auto isWordAskedBefore = [&](const SymbolResult& word) {
        return IsWrittenSoInAnyWordList(std::string(WithoutPunctuation(std::string_view(word.Recognized)))) &&
               std::any_of(readings.begin(), readings.end(),
                           [&](const Reading& reading) { return reading.word.Recognized == word.Recognized; });
    };
    collect(
        [&](const LineResult& line, const SymbolResult& word) {
            // With 10 readings so far, this may go up to 26; with 50 it stops at 60, the limit of
            // the page.
            return !IsDoubtful(word) && MayBeMisread(word) && !IsSureSyllable(line, word) && !isWordAskedBefore(word);
        },
        std::min(MostReadings, readings.size() + MostWithLittleDoubt));
    if (readings.empty())
        return;
    const tesseract_ocr::Language language = LanguageOf(lines);
    // The page is captured by value, as the caller's may be gone before the job runs. The readings
    // and the mask are reached through this object, which must therefore stay in place and be left
    // alone until Wait returns.
    isDone = tesseract_ocr::ReadAside(language, [this, page, language] {
        Reader reader(page, std::move(hidden), language);
        for (Reading& reading : readings)
            reader.Choose(reading);
    });
}

void DoubtfulWords::PutInto(OcrResults& results)
{
    // Before this the chosen words may be unfinished.
    Wait();
    for (Reading& reading : readings) {
        // Noted even if our word was kept, so that the reason for a refusal can be seen.
        results.notes.push_back(
            {reading.word.rect, "other engine",
             '"' + TextOf(reading.own) + "\" is read as " + reading.story + " -> " + TextOf(reading.chosen)});
        for (LineResult& line : results.lines) {
            auto word = line.end();
            if (reading.own.empty()) { // it stands in no line yet
                if (line.empty() || line.front().Line != reading.word.Line)
                    continue;
                // Goes before the first word that starts farther right, or to the end of the line,
                // which keeps the order by left edges.
                word = std::find_if(line.begin(), line.end(),
                                    [&](const SymbolResult& each) { return each.rect.left > reading.word.rect.left; });
                // Only where the library gave nothing to use; its own reading goes first.
                if (reading.chosen.empty() && word != line.end() && IsLetterBeforeTempo(reading.word, *word)) {
                    reading.chosen = {reading.word};
                    reading.chosen[0].Recognized = "a";
                    reading.chosen[0].SureLetters = "!";
                    reading.chosen[0].Group = SymbolGroup::SecondReading;
                }
            }
            else {
                // The lines may have changed since ReadAgain copied the words, so they are looked
                // for by box and text. If no line has all the pieces in a row, the reading is
                // dropped.
                word = std::search(line.begin(), line.end(), reading.own.begin(), reading.own.end(),
                                   [](const SymbolResult& each, const SymbolResult& own) {
                                       return (each.rect == own.rect && each.Recognized == own.Recognized) ||
                                              HasLostEnd(each, own);
                                   });
                if (word == line.end())
                    continue;
                // Has to happen before the erasing, while the iterator still points at the pieces
                // on the page.
                TakeOverLostEnd(word[long(reading.own.size()) - 1], reading.own.back(), reading.chosen);
                word = line.erase(word, word + long(reading.own.size()));
            }
            line.insert(word, reading.chosen.begin(), reading.chosen.end());
            // One line takes the reading, and the others are not searched any more.
            break;
        }
    }
    // A second call would otherwise insert the unread words again.
    readings.clear();
}

void DoubtfulWords::Wait()
{
    // Before the first job there is nothing to wait for. Waiting does not use the result up, so
    // this may be called again.
    if (isDone.valid())
        isDone.wait();
}

} // namespace vx
