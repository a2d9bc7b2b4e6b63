/*
 * Sorts the texts of a score by their wording: tempo marks and titles that concern all players,
 * ways of playing for one, and the names of people, players and publishers. Each test joins the
 * lines of a text and then either matches a pattern against the raw words, where capitals and full
 * stops matter, or looks up folded words in the lists. IsTextForAll is the centre, on which the
 * tests for people, movements and passages build. The tests are independent and keep no state, so
 * one text may pass several of them, and the caller decides which to ask first.
 */
#include "Score/Edits/WordsForAll.h"

#include "Score/Chunks/Signs/TextData.h"
#include "Score/FoldedWords.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

namespace vx {

namespace {

// All folded.

constexpr std::string_view TempoWords[] = {
    "accel",       "accelerando",   "accelerant",     "accelerer",   "accelerez",  "adagietto",   "adagio",
    "affrett",     "affrettando",   "agitato",        "allarg",      "allargando", "allegretto",  "allegro",
    "andante",     "andantino",     "animando",       "animato",     "anime",      "animez",      "belebend",
    "belebter",    "beschleunigen", "beschleunigend", "bewegt",      "bewegter",   "breiter",     "broaden",
    "broadening",  "broader",       "calando",        "cedez",       "comodo",     "doppio",      "elargir",
    "elargissant", "elargissez",    "fast",           "faster",      "geschwind",  "geschwinder", "grave",
    "incalzando",  "istesso",       "langsam",        "langsamer",   "larghetto",  "largo",       "lebhaft",
    "lebhafter",   "lent",          "lento",          "listesso",    "maestoso",   "massig",      "massiger",
    "moderato",    "modere",        "mosso",          "moto",        "mouvement",  "nachlassen",  "nachlassend",
    "pressant",    "pressez",       "prestissimo",    "presto",      "quicker",    "ralentir",    "ralentissant",
    "ralentissez", "rall",          "rallent",        "rallentando", "rasch",      "rascher",     "retenez",
    "retenu",      "rit",           "ritar",          "ritard",      "ritardando", "riten",       "ritenuto",
    "rubato",      "ruhig",         "ruhiger",        "schnell",     "schneller",  "serrez",      "slow",
    "slower",      "slowing",       "stretto",        "stringendo",  "tempo",      "verbreitern", "verlangsamen",
    "vif",         "vite",          "vivace",         "vivacissimo", "vivo",       "vorwarts",    "zeitmass",
    "zogernd",     "zuruckhalten",  "zuruckhaltend",
};

/// These may also tell one player how to play. Above the score they are a tempo: "poco a poco piu tranquillo".
constexpr std::string_view TemposAboveScore[] = {
    "calmando",   "calmato",    "calme",     "concitato",  "hurry",           "hurrying",
    "largamente", "lentamente", "lively",    "moderately", "morendo",         "ruhevoll",
    "slowly",     "sost",       "sostenuto", "swing",      "tranquillamente", "tranquillo",
};

/// "Poco meno" is slower, but "meno forte" is softer.
constexpr std::string_view TemposAtEnd[] = {"meno", "moins"};

/// Those of them all that only lead to another tempo.
constexpr std::string_view GradualChanges[] = {
    "accel",        "accelerando", "accelerant",   "accelerer",     "accelerez",   "affrett",       "affrettando",
    "allarg",       "allargando",  "animando",     "animez",        "belebend",    "beschleunigen", "beschleunigend",
    "broaden",      "broadening",  "calando",      "calmando",      "cedez",       "elargir",       "elargissant",
    "elargissez",   "hurry",       "hurrying",     "incalzando",    "morendo",     "nachlassen",    "nachlassend",
    "pressant",     "pressez",     "ralentir",     "ralentissant",  "ralentissez", "rall",          "rallent",
    "rallentando",  "retenez",     "retenu",       "rit",           "ritar",       "ritard",        "ritardando",
    "riten",        "ritenuto",    "serrez",       "slowing",       "stretto",     "stringendo",    "verbreitern",
    "verlangsamen", "zogernd",     "zuruckhalten", "zuruckhaltend",
};

/// Of movements and their sections. They have a capital letter wherever they stand.
constexpr std::string_view Names[] = {
    "aria",         "coda",         "finale",   "fuga",     "fugue",      "gavotte",   "gigue",     "intermezzo",
    "introduction", "introduzione", "maggiore", "marcia",   "menuet",     "menuett",   "menuetto",  "minore",
    "minuet",       "minuetto",     "prelude",  "preludio", "recitativo", "rondo",     "sarabande", "scherzo",
    "tema",         "thema",        "theme",    "trio",     "var",        "variation",
};

/// What may begin with a capital letter and yet is for one player.
constexpr std::string_view WaysOfPlaying[] = {
    "arco",   "bogen",    "bow",       "cantabile",  "col",      "corda",    "dampfer",  "div",   "divisi",
    "dolce",  "espr",     "espress",   "espressivo", "frog",     "frosch",   "gestopft", "gett",  "lage",
    "legato", "leggiero", "marc",      "marcato",    "muta",     "mute",     "nat",      "offen", "open",
    "ord",    "pizz",     "pizzicato", "pos",        "position", "punta",    "restez",   "saite", "soli",
    "solo",   "sord",     "sordini",   "sordino",    "spicc",    "spiccato", "spitze",   "stacc", "staccato",
    "sul",    "sulla",    "talon",     "ten",        "tutti",    "unis",     "unisono",
};

// A single one of these is enough, but it must be the whole word, unlike the beginnings in the
// list of players. New entries have to be in folded form, without capitals or accents, or nothing
// will ever equal them.
constexpr std::string_view WordsOfPublishers[] = {
    "cc",         "cc0",      "copyright", "domain",    "druck",     "editeur",   "editeurs",  "edition",
    "editions",   "eigentum", "eigenthum", "engraved",  "engraving", "gravure",   "http",      "https",
    "imprimerie", "license",  "licence",   "notensatz", "printed",   "published", "publisher", "publishers",
    "reserved",   "stich",    "typeset",   "verlag",    "www",
};

/// How the names of those begin for whom music is written.
constexpr std::string_view Players[] = {
    "accord", "akkord", "band",   "baryton", "bass",     "brass",  "cell",   "cemb",  "chant",   "chitar",
    "choeur", "choir",  "chor",   "clar",    "clav",     "euphon", "fagot",  "flaut", "flot",    "flut",
    "geig",   "gesang", "gitar",  "guit",    "hande",    "hands",  "harf",   "harp",  "horn",    "klar",
    "klav",   "mains",  "mandol", "mezzo",   "obo",      "oboe",   "orches", "organ", "orgel",   "pian",
    "picc",   "posaun", "quart",  "quint",   "recorder", "sax",    "sopran", "stimm", "streich", "string",
    "tenor",  "tromb",  "tromp",  "trump",   "tub",      "viol",   "voc",    "voi",
};

// Only the whole word counts, so "rit" does not find "ritmico". The word must be folded already.
// The size of the list is deduced from the array.
template <size_t Count>
bool IsIn(const std::string_view (&list)[Count], const QString& word)
{
    return std::find(std::begin(list), std::end(list), word.toStdString()) != std::end(list);
}

/// Returns the words behind the number of a movement, as in "II. Menuetto".
QStringList WithoutNumber(QStringList folded)
{
    // Takes off all leading numbers, Arabic or Roman, as long as the Roman ones use only i, v and
    // x. A text that is nothing but a number leaves an empty list, so callers must not reach for
    // its first word unchecked.
    static const QRegularExpression number(QStringLiteral("^(\\d+|[ivx]+)$"));
    while (!folded.empty() && number.match(folded.front()).hasMatch())
        folded.removeFirst();
    return folded;
}

bool IsTempoAboveScore(const QString& words, const QStringList& folded)
{
    static const QRegularExpression stringendo(QStringLiteral("\\bstring\\."), // "on the G string" is none
                                               QRegularExpression::CaseInsensitiveOption);
    // A word of the first list counts anywhere, "meno" and "moins" only as the last word. The
    // abbreviation is sought in the raw words because its full stop is what tells it from the
    // string of an instrument.
    return std::any_of(folded.begin(), folded.end(),
                       [](const QString& word) { return IsIn(TemposAboveScore, word); }) ||
           (!folded.empty() && IsIn(TemposAtEnd, folded.back())) || stringendo.match(words).hasMatch();
}

// The blank keeps the last word of a line apart from the first of the next. With no line breaks
// left, ^ and $ in the patterns mean the beginning and end of the whole text.
QString JoinLines(const TextData& text)
{
    QStringList lines;
    for (const std::u32string& line : text.lines)
        lines.append(QString::fromStdU32String(line));
    return lines.join(QLatin1Char(' '));
}

/// As "for flute and piano" does under a title.
bool TellsForWhom(const TextData& text)
{
    static const QStringList beginnings = {QStringLiteral("for"), QStringLiteral("fur"), QStringLiteral("pour"),
                                           QStringLiteral("per"), QStringLiteral("para")};
    const QStringList folded = FoldIntoWords(JoinLines(text));
    // The first word must be one of the beginnings, and any word after it may name the players.
    // The test for an empty list comes first, since std::next needs a first word to step over.
    // "For" alone leaves nothing to search and gives false.
    return !folded.empty() && beginnings.contains(folded.front()) &&
           std::any_of(std::next(folded.begin()), folded.end(), [](const QString& word) {
               const std::string name = word.toStdString();
               // Finds the name only at the very beginning of the word: "flute" begins with "flut"
               // and "piano" with "pian", so plurals and other endings need no entries of their
               // own.
               return std::any_of(std::begin(Players), std::end(Players),
                                  [&](std::string_view player) { return name.rfind(player, 0) == 0; });
           });
}

} // namespace

// Line breaks make no difference, but the order of the words does. Two texts of which folding
// leaves no words are the same, too.
bool HaveSameWords(const TextData& a, const TextData& b)
{
    return FoldIntoWords(JoinLines(a)) == FoldIntoWords(JoinLines(b));
}

bool NamesPeopleOrWork(const TextData& text)
{
    // Matches a last word with a capital letter that has another word before it, a year such as
    // 1785, or an opus number such as "Op. 27". One capitalized word alone is not enough.
    static const QRegularExpression name(QStringLiteral("\\s\\p{Lu}\\S*$|\\d{4}|\\b[Oo]p\\. ?\\d"));
    // An arranger counts at once, whatever else the text says. For the rest, IsTextForAll is asked
    // as if the text stood elsewhere than above the score, because there a capital letter alone
    // could make a name a text for all. "D.C. al Fine" ends like a name, which is why the signs
    // that lead back are excluded.
    return NamesArranger(text) ||
           (!IsTextForAll(text, false) && (TellsForWhom(text) || name.match(JoinLines(text)).hasMatch()) &&
            !LeadsBackOrEnds(text));
}

bool NamesArranger(const TextData& text)
{
    // Brackets or other signs may come first, as in "(arr. for strings)". The word must end there,
    // so "arrival" does not match.
    static const QRegularExpression words(QStringLiteral("^\\W*(arr|arranged|adapted|transcribed|bearbeitet)\\b"),
                                          QRegularExpression::CaseInsensitiveOption);
    return words.match(JoinLines(text)).hasMatch();
}

bool LeadsBackOrEnds(const TextData& text)
{
    // After "D.C." or "D.S." the text must end or go on with one of the listed words, so that
    // initials before a surname do not match. "Fine" counts only when it stands alone, because it
    // is also an ordinary English word.
    static const QRegularExpression words(QStringLiteral("\\bD\\. ?[CS]\\.?(\\s*$|\\s+(al|e|sin|senza|to)\\b)|"
                                                         "\\b(da capo|dal segno)\\b|^\\W*fine\\W*$"),
                                          QRegularExpression::CaseInsensitiveOption);
    return words.match(JoinLines(text)).hasMatch();
}

bool NamesPlayer(const TextData& text)
{
    // Matches "Violin II" and "Clarinet in A". The key may have one more character, as in "Bb",
    // but not two. A numeral needs something before it, so "II" alone is no player, and as X is
    // missing the numbers end at VIII.
    static const QRegularExpression numberOrKey(QStringLiteral("\\s([IV]+|in \\p{Lu}\\S?)$"));
    return numberOrKey.match(JoinLines(text)).hasMatch();
}

bool NamesPublisher(const TextData& text)
{
    const QString line = JoinLines(text);
    const QStringList words = FoldIntoWords(line);
    return line.contains(QChar(0xA9)) ||
           std::any_of(words.begin(), words.end(), [](const QString& word) { return IsIn(WordsOfPublishers, word); });
}

bool HasLetters(const TextData& text)
{
    const QString line = JoinLines(text);
    // Letters of any script count, while digits and punctuation alone give false. The text is
    // tested in UTF-16 units, so a character that takes two of them is not seen as a letter.
    return std::any_of(line.begin(), line.end(), [](QChar character) { return character.isLetter(); });
}

bool IsTextForAll(const TextData& text, bool standsAboveScore)
{
    // Looks at the first letter of the text, whatever digits or signs stand before it: "2. Trio"
    // passes, "(dolce)" does not.
    static const QRegularExpression capitalWord(QStringLiteral("^[^\\p{L}]*\\p{Lu}"));
    // A note sign, perhaps dotted, with an equals sign behind it is a metronome mark, even without
    // any words.
    static const QRegularExpression equation(QStringLiteral("[\u2669\u266A\U0001D15D-\U0001D164]\\.*\\s*="));
    const QString words = JoinLines(text);
    QStringList folded = FoldIntoWords(words);
    // These hold without a capital letter and wherever the word stands, as in "poco rit".
    // Everything below depends on the capital, so this has to be asked first.
    if (equation.match(words).hasMatch() ||
        std::any_of(folded.begin(), folded.end(), [](const QString& word) { return IsIn(TempoWords, word); }) ||
        (standsAboveScore && IsTempoAboveScore(words, folded)))
        return true;
    if (!capitalWord.match(words).hasMatch())
        return false;
    folded = WithoutNumber(folded);
    constexpr int ShortestWord = 3; // Less is a scrap that was read as letters.
    const bool hasWord =
        std::any_of(folded.begin(), folded.end(), [](const QString& word) { return word.length() >= ShortestWord; });
    const auto isWayOfPlaying = [](const QString& word) { return IsIn(WaysOfPlaying, word); };
    // A name of a movement must come first, but then it counts anywhere. Above the score any other
    // capitalized text will do, unless it holds a way of playing: "Con brio" is for all there and
    // not beside a staff, "Pizz." in neither place. hasWord also makes sure that there is a first
    // word to look at.
    return hasWord && (IsIn(Names, folded.front()) ||
                       (standsAboveScore && std::none_of(folded.begin(), folded.end(), isWayOfPlaying)));
}

bool IsNumberOfMovement(const TextData& text)
{
    // The full stop is required, so a bare "II" is not taken for a movement.
    static const QRegularExpression number(QStringLiteral("^\\s*[IVX]+\\.\\s*$"));
    return number.match(JoinLines(text)).hasMatch();
}

bool BeginsWithNumberOfMovement(const TextData& text)
{
    // The end or a blank must follow the full stop. Since lines are joined with blanks, a number
    // on a line of its own above the title matches as well.
    static const QRegularExpression number(QStringLiteral("^\\s*[IVX]+\\.(\\s|$)"));
    return number.match(JoinLines(text)).hasMatch();
}

bool NamesMovement(const TextData& text)
{
    const QStringList words = WithoutNumber(FoldIntoWords(JoinLines(text)));
    // Without words only a Roman number with its full stop is left to count, so "12" gives false.
    // Otherwise the name must lead: "II. Menuetto" passes, but "Tempo di Menuetto" does not,
    // though it is for all. A small "trio" fails in IsTextForAll.
    return words.empty() ? IsNumberOfMovement(text) : IsTextForAll(text, false) && IsIn(Names, words.front());
}

bool BeginsPassage(const TextData& text, bool standsAboveScore)
{
    const QStringList words = FoldIntoWords(JoinLines(text));
    // One gradual word anywhere is enough to refuse the text: "Allegro" begins a passage,
    // "Allegro, poco rit." does not.
    return IsTextForAll(text, standsAboveScore) &&
           std::none_of(words.begin(), words.end(), [](const QString& word) { return IsIn(GradualChanges, word); });
}

bool IsATempo(const TextData& text)
{
    const QString words = FoldIntoWords(JoinLines(text)).join(QLatin1Char(' '));
    // The whole text has to agree, so "Tempo I" and "a tempo primo" give false.
    return words == QLatin1String("a tempo") || words == QLatin1String("tempo") || words == QLatin1String("in tempo");
}

} // namespace vx
