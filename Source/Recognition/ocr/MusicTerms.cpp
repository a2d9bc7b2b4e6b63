/*
 * Repairs misread musical words by holding them against fixed lists, and tells whether a word or
 * text belongs to such a list. A single word is compared with the terms by its price per letter,
 * while a direction of several words must agree in all but one of them, which then may differ
 * more. Both ways take their prices from PriceOfReading and leave alone what is merely another
 * form of the same word. Words are compared in small letters; capitals and punctuation are dealt
 * with apart from that.
 */
#include "Recognition/ocr/MusicTerms.h"

#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <sstream>
#include <string_view>
#include <vector>

namespace vx {

namespace {

constexpr size_t ShortestTerm = 5;         // letters
// The limit grows with the term: "largo" allows 0.95, enough for a likely mistake at 0.5 but not
// for any other letter at 1, while "adagio" allows 1.14 and so one wrong letter.
constexpr double MostCostPerLetter = 0.19; // one wrong letter in six

// Entries must be small ASCII letters only: Holds lowers just the word it looks for, and
// CorrectMusicTerm makes capitals by clearing one bit. Their order is free, as the list is
// searched from end to end.
constexpr std::string_view Terms[] = {
    "accelerando", "adagietto",   "adagio",      "agitato",     "allargando",   "allegretto",  "allegro",
    "allemande",   "amabile",     "andante",     "andantino",   "animando",     "animato",     "appassionato",
    "assai",       "attacca",     "ausdruck",    "ballade",     "barcarolle",   "berceuse",    "bewegt",
    "bourree",     "brillante",   "calando",     "cantabile",   "cantando",     "cantata",     "cantate",
    "capriccio",   "capriccioso", "commodo",     "comodo",      "concert",      "concerto",    "corrente",
    "courante",    "crescendo",   "decrescendo", "diminuendo",  "divertimento", "dolce",       "dolcissimo",
    "doloroso",    "energico",    "espressione", "espressivo",  "fantaisie",    "fantasia",    "fantasie",
    "feierlich",   "feroce",      "fugato",      "fuoco",       "gavotte",      "gigue",       "giocoso",
    "giusto",      "grandioso",   "grazioso",    "impromptu",   "intermezzo",   "lamentoso",   "langsam",
    "larghetto",   "largo",       "lebhaft",     "legatissimo", "legato",       "leggero",     "leggiero",
    "lento",       "maestoso",    "marcato",     "march",       "marcia",       "marsch",      "mazurka",
    "menuet",      "menuett",     "menuetto",    "minuetto",    "moderato",     "molto",       "morendo",
    "mosso",       "nocturne",    "notturno",    "perdendosi",  "pesante",      "pizzicato",   "polka",
    "polonaise",   "portamento",  "prelude",     "preludio",    "prestissimo",  "presto",      "quartet",
    "quartett",    "quartetto",   "quasi",       "quintet",     "quintett",     "quintetto",   "rallentando",
    "religioso",   "rinforzando", "risoluto",    "ritardando",  "ritenuto",     "rondo",       "rubato",
    "ruhig",       "sarabande",   "scherzando",  "scherzo",     "scherzoso",    "semplice",    "sempre",
    "serenade",    "serenata",    "simile",      "sinfonia",    "sinfonie",     "smorzando",   "sonata",
    "sonate",      "sonaten",     "sonatine",    "sostenuto",   "spiritoso",    "staccato",    "stretto",
    "stringendo",  "subito",      "symphonie",   "tarantella",  "teneramente",  "tenuto",      "toccata",
    "tranquillo",  "tremolo",     "troppo",      "variationen", "vivace",       "vivacissimo", "vivamente",
    "waltz",       "walzer",
};

// These are only compared exactly and are no targets for a correction, as a few letters are soon
// near to something else.
constexpr std::string_view Abbreviations[] = {
    "accel", "cres", "cresc", "decresc", "dim", "dimin",  "espr", "espress", "leg",   "legg",   "sord", "marc",
    "ped",   "pizz", "rall",  "riten",   "rit", "ritard", "sfz",  "sost",    "stacc", "string", "ten",
};

constexpr std::string_view Tempos[] = {
    "adagietto", "adagio",    "allegretto", "allegro",   "andante",   "andantino",   "animato",
    "bewegt",    "grave",     "langsam",    "langsamer", "larghetto", "largo",       "lebhaft",
    "lento",     "lent",      "maestoso",   "moderato",  "mosso",     "presto",      "prestissimo",
    "schnell",   "schneller", "tempo",      "vif",       "vivace",    "vivacissimo", "vivo",
};

// The whole sum is there for the one wrong word: 1 in a direction of two words, 1.5 in one of
// three.
constexpr double MostCostInDirection = 0.5; // for each word

// Words are split at blanks, and capitals, accents and points are kept, since the meant word is
// returned as it is spelled here. The longest entries have three words, the number that
// LongestUsualDirection gives. Where several entries would fit, the first one wins.
constexpr const char* Directions[] = {
    "1st time only",  "2nd time only",   "ad lib.",       "ad libitum",      "col legno",       "colla parte",
    "colla voce",     "con anima",       "con brio",      "con espressione", "con fuoco",       "con moto",
    "con Ped.",       "con sord.",       "con sordino",   "con spirito",     "due corde",       "etwas langsamer",
    "hold back",      "etwas schneller", "im Zeitmaß",    "meno mosso",      "mezza voce",      "mit Ausdruck",
    "molto moderato", "molto rall.",     "molto rit.",    "more slowly",     "non troppo",      "più mosso",
    "poco rall.",     "poco rit.",       "sempre legato", "sempre stacc.",   "sempre staccato", "senza Ped.",
    "senza rit.",     "senza sord.",     "senza sordino", "sotto voce",      "sul ponticello",  "sul tasto",
    "tempo primo",    "tre corde",       "una corda",     "with expression", "with feeling",
};

bool IsLetter(char byte) { return CountLetters(std::string{byte}.c_str()) == 1; }
// Setting the bit 0x20 turns "A" (0x41) into "a" (0x61) and leaves small letters as they are. The
// test comes first because the bit would change signs too: "@" would become a backtick.
char ToSmall(char byte) { return IsLetter(byte) ? char(byte | 0x20) : byte; }

/// Whether they differ in their endings at most, as a sonata and sonatas do, or dolorosa and doloroso.
bool AreFormsOfOneWord(std::string_view first, std::string_view second)
{
    // Both "sonata" and "sonatas" are cut back to "sonat", and "dolorosa" and "doloroso" to
    // "dolor". A word made of these letters alone, such as "sono", leaves nothing: npos + 1 wraps
    // round to 0.
    constexpr std::string_view LettersOfEndings = "aeinos";
    return first.substr(0, first.find_last_not_of(LettersOfEndings) + 1) ==
           second.substr(0, second.find_last_not_of(LettersOfEndings) + 1);
}

/// Whatever its capitals.
template <size_t Size>
bool Holds(const std::string_view (&list)[Size], const CString& word)
{
    std::string term = word.ToStdString();
    std::transform(term.begin(), term.end(), term.begin(), ToSmall);
    return std::find(std::begin(list), std::end(list), term) != std::end(list);
}

bool HasAccent(std::string_view word)
{
    // In UTF-8, the bytes of any letter outside ASCII are 0x80 or above.
    return std::any_of(word.begin(), word.end(), [](char byte) { return uint8_t(byte) >= 0x80; });
}

using Words = std::vector<std::string>;

const std::vector<Words>& DirectionsInWords()
{
    // The list is split once, at the first call, and shared from then on.
    static const std::vector<Words> directions = [] {
        std::vector<Words> all;
        for (const char* const direction : Directions) {
            std::istringstream words(direction);
            all.emplace_back(std::istream_iterator<std::string>(words), std::istream_iterator<std::string>());
        }
        return all;
    }();
    return directions;
}

std::string InSmallLetters(std::string_view word)
{
    std::string letters(WithoutPunctuation(word));
    std::transform(letters.begin(), letters.end(), letters.begin(), ToSmall);
    return letters;
}

/// The only word that differs from a direction with as many words, if it is near enough to what stands there.
std::optional<MeantWord> CompareWith(const Words& direction, const Words& read)
{
    // The order of the arguments counts: the read word is already in small letters, while that of
    // the direction still has its capitals and points.
    const auto areSame = [](const std::string& letters, const std::string& word) {
        return letters == InSmallLetters(word);
    };
    // Both must have the same number of words, which FindMisreadWord sees to, because the end of
    // the direction is not checked here.
    const auto [wrong, meant] = std::mismatch(read.begin(), read.end(), direction.begin(), areSame);
    // The test for the end must stay first, as all others look at the wrong word. After it, the
    // remaining words have to agree, and a single letter is too little to judge by. For "sono
    // voce" against "sotto voce", the price of 0.5 is within the limit of 1.
    if (wrong == read.end() || !std::equal(wrong + 1, read.end(), meant + 1, areSame) || wrong->size() < 2 ||
        AreFormsOfOneWord(*wrong, InSmallLetters(*meant)) ||
        PriceOfReading(*wrong, InSmallLetters(*meant)) > MostCostInDirection * double(read.size()))
        return {};
    return MeantWord{size_t(wrong - read.begin()), *meant};
}

} // namespace

std::optional<MeantWord> FindMisreadWord(const std::vector<CString>& direction)
{
    Words read;
    for (const CString& word : direction)
        read.push_back(InSmallLetters(std::string_view(word)));
    // Only directions with as many words are compared, so a word that was torn in two or joined
    // with the next is not found here.
    for (const Words& usual : DirectionsInWords())
        if (usual.size() == read.size())
            if (const std::optional<MeantWord> meant = CompareWith(usual, read))
                return meant;
    return {};
}

bool IsMusicTerm(const CString& word) { return Holds(Terms, word); }
bool IsAbbreviatedTerm(const CString& word) { return Holds(Abbreviations, word); }

bool NamesTempo(const CString& text)
{
    // One word of the list is enough: "Meno mosso" counts by its second word, "Tempo di valse" by
    // its first.
    std::istringstream words(text.ToStdString());
    for (std::string word; words >> word;)
        if (Holds(Tempos, std::string(WithoutPunctuation(word)).c_str()))
            return true;
    return false;
}

bool LooksLikePiu(const CString& word)
{
    const std::string_view letters = WithoutPunctuation(std::string_view(word));
    // One wrong letter is allowed: "pin" costs 0.5, as "n" and "u" look alike, and "pit" costs 1.
    // The first byte of the word itself must be a small "p", so a capital or a parenthesis before
    // it rules the word out.
    return word[0] == 'p' && PriceOfReading(letters, "piu") <= PriceOfOtherLetter;
}

void CorrectMusicTerm(CString& word, bool beginsLine)
{
    constexpr std::string_view Punctuation = ".,;:-_'\"()";
    const std::string text = word.ToStdString();
    const size_t start = text.find_first_not_of(Punctuation);
    if (start == text.npos)
        return;
    const size_t end = text.find_last_not_of(Punctuation) + 1;
    std::string read = text.substr(start, end - start);
    // Capitals have to be counted before the next step removes them.
    const auto capitals = std::count_if(read.begin(), read.end(), [](char byte) { return byte >= 'A' && byte <= 'Z'; });
    std::transform(read.begin(), read.end(), read.begin(), ToSmall);
    // Short words, words with an accent and terms that are already right stay untouched, before
    // any prices are worked out.
    if (read.size() < ShortestTerm || HasAccent(read) || std::count(std::begin(Terms), std::end(Terms), read) != 0)
        return;
    const std::string_view* const term =
        FindMeant(read, Terms, MostCostPerLetter, AnyPrice, [](std::string_view each) { return each; });
    // No term is given when none is near enough or two are equally near. Otherwise the word still
    // stays if it is only another form of the term, as "sonatas" is, or stands in a word list.
    if (term == nullptr || AreFormsOfOneWord(read, *term) || IsInAnyWordList(read))
        return;

    std::string corrected(*term);
    // A first sign that is no letter, as in "4ndante", cannot show whether it was a capital, so
    // the beginning of the line decides.
    const bool hasCapital = capitals > 0 || (beginsLine && !IsLetter(read.front()));
    // Three capitals or more mean a word printed in capitals throughout. One or two, wherever they
    // were read, give a single capital at the front.
    const size_t capitalCount = capitals > 2 ? corrected.size() : size_t(hasCapital);
    std::transform(corrected.begin(), corrected.begin() + long(capitalCount), corrected.begin(),
                   [](char letter) { return char(letter & ~0x20); });
    // Of the punctuation before the word, only a parenthesis or quotation mark directly at its
    // first letter is kept; all that follows the word stays. So .'allegrc, would become 'allegro,
    // without the leading point.
    const bool isOpened = start > 0 && std::string_view("(\"'").find(text[start - 1]) != std::string_view::npos;
    word = text.substr(start - size_t(isOpened), size_t(isOpened)) + corrected + text.substr(end);
}

} // namespace vx
