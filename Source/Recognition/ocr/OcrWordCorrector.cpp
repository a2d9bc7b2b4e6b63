#include "Recognition/ocr/OcrWordCorrector.h"

#include "Recognition/ocr/OcrTexts.h"

#include <QFile>

#include <algorithm>

static void RegisterDictionaries() { Q_INIT_RESOURCE(dictionaries); }

namespace vx {

namespace {

constexpr size_t Nowhere = std::string::npos;
constexpr const char* CountedMarks = "*@^$"; // each stands for a letter
constexpr size_t IndexedLetters = 4;         // of each word; more than can be marks, and few enough to load quickly
constexpr int FewestUnresolvableMarks = 3;

// Of the words of songs with four letters or more, a third are in the list of another language at the most, and in
// that of their own, three quarters when they are read well. Shorter words are often in both.
constexpr int ShortestTellingWord = 4, FewestTellingWords = 6;
constexpr double FewestKnownWords = 0.4;

/// What the engines read, and what may have been printed; the likelier first.
constexpr std::pair<std::string_view, std::string_view> OcrConfusionTable[] = {
    {"l", "u"},  {"l", "i"},  {"l", "I"},  {"l", "T"},   {"c", "e"},  {"e", "c"},  {"m", "rn"}, {"t", "l"}, {"T", "r"},
    {"n", "h"},  {"n", "ri"}, {"I", "l"},  {"I", "L"},   {"Nl", "M"}, {"ll", "n"}, {"u", "a"},  {"i", "r"}, {"i", "f"},
    {"In", "m"}, {"ln", "m"}, {"nl", "m"}, {"nl", "in"}, {"nI", "m"}, {"U", "Li"}, {"1", "l"},  {"1", "I"}, {"f", "r"},
    {"l)", "D"}, {"I)", "D"}, {"(l", "d"}, {"li", "h"},  {"r", "T"},  {"(", "o"},
};

/// Those that fit the size of the mark come first.
std::string LettersForMark(char mark, bool capitals)
{
    const std::string allCapitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ", more = capitals ? allCapitals : "";
    switch (mark) {
    case '*':
        return "'abcdefghijklmnopqrtsuvwxyz" + more;
    case '@':
        return "'acemnosuvwxrzibdfghjklpqty" + more;
    case '^':
        return more + "bdfhkltij'acegmnopqrsuvwxyz";
    case '$':
        return "gpqjyf'abcdehiklmnortsuvwxz" + more;
    default:
        return "'abcdefghijklmnopqrtsuvwxyz" + allCapitals;
    }
}

bool IsCountedMark(char byte) { return byte == '*' || byte == '@' || byte == '^' || byte == '$'; }
bool IsSmallLetter(char byte) { return byte >= 'a' && byte <= 'z'; }
bool IsCapitalLetter(char byte) { return byte >= 'A' && byte <= 'Z'; }
uint8_t AsSmallLetter(char byte) { return uint8_t(IsCapitalLetter(byte) ? byte - 'A' + 'a' : byte); }
char AsCapitalLetter(char byte) { return IsSmallLetter(byte) ? char(byte - 'a' + 'A') : byte; }

bool IsWrittenInCapitals(const std::string& word)
{
    const auto small = std::count_if(word.begin(), word.end(), IsSmallLetter);
    return small == 0 || small < std::count_if(word.begin(), word.end(), IsCapitalLetter);
}

/// With one letter changed, nearly every foreign word would be some name or abbreviation.
bool HasCapitalsOf(const std::string& read, const std::string& word)
{
    return std::equal(read.begin(), read.end(), word.begin(),
                      [](char a, char b) { return !(IsSmallLetter(a) && IsCapitalLetter(b)); });
}

std::string WithoutSyllableMarks(std::string word)
{
    word.erase(std::remove(word.begin(), word.end(), '|'), word.end());
    return word;
}

void AppendMarkVariants(std::string word, size_t from, std::vector<std::string>& variants)
{
    const size_t mark = word.find_first_of(CountedMarks, from);
    if (mark == Nowhere)
        return variants.push_back(word);
    AppendMarkVariants(word, mark + 1, variants);
    AppendMarkVariants(word.erase(mark, 1), mark, variants);
}

/// Lets a function change each word of a text.
template <class Change>
void ChangeWords(CString& whole, Change change)
{
    std::string text = whole.ToStdString();
    for (size_t start = 0; start < text.size(); ++start) {
        const int end = FindWordEnd(text, int(start));
        const size_t length = (end < 0 ? text.size() : end) - start;
        std::string word = text.substr(start, length);
        if (!word.empty())
            change(word);
        text.replace(start, length, word);
        start += word.size();
    }
    whole = text;
}

OcrWordCorrector LoadBuiltInDictionary(const char* name)
{
    RegisterDictionaries();
    OcrWordCorrector corrector;
    corrector.LoadDictionary(CString(":/dictionaries/") + name);
    return corrector;
}

} // namespace

const OcrWordCorrector* GetWordCorrector(int index)
{
    if (index == 0) {
        static const OcrWordCorrector english = LoadBuiltInDictionary("en.dic");
        return &english;
    }
    if (index == 1) {
        static const OcrWordCorrector german = LoadBuiltInDictionary("ger.dic");
        return &german;
    }
    return nullptr;
}

int FindWordEnd(const std::string& text, int from)
{
    size_t end = text.find_first_of(" ,.-?!:\"_", from);
    // Inside a word, a parenthesis is a part of a broken letter.
    if (const size_t open = text.find('(', from); open < end && (open == 0 || text[open - 1] == ' '))
        end = open;
    if (const size_t close = text.find(')', from);
        close < end && (close + 1 == text.size() || std::string_view(" ,.").find(text[close + 1]) != Nowhere))
        end = close;
    return end == Nowhere ? -1 : int(end);
}

std::vector<std::string> MakeMarkVariants(const std::string& word)
{
    std::vector<std::string> variants;
    AppendMarkVariants(word, 0, variants);
    return variants;
}

// The dictionary

void OcrWordCorrector::LoadDictionary(const CString& path)
{
    QFile file(path.ToQString());
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    const char *start = bytes.begin(), *const end = bytes.end();
    words.reserve(words.size() + bytes.count('\n'));
    plainWords.reserve(words.capacity());
    while (start < end) {
        const char* const behind = std::find_if(start, end, [](char byte) { return uint8_t(byte) <= ' '; });
        AddWord({start, size_t(behind - start)});
        start = behind + 1;
    }
}

void OcrWordCorrector::AddWord(std::string_view word)
{
    std::string plain = WithoutSyllableMarks(std::string(word));
    if (plain.empty())
        return;
    if (letterIndex.size() <= plain.size())
        letterIndex.resize(plain.size() + 1);
    std::vector<WordsByLetter>& positions = letterIndex[plain.size()];
    positions.resize(std::min(plain.size(), IndexedLetters));
    for (size_t i = 0; i < positions.size(); ++i)
        positions[i][AsSmallLetter(plain[i])].push_back(int(words.size()));
    words.emplace_back(word);
    plainWords.push_back(std::move(plain));
}

int OcrWordCorrector::Lookup(const std::string& text, int syllables, bool allowMarks,
                             std::vector<int>* candidates) const
{
    if (text.size() >= letterIndex.size() || letterIndex[text.size()].empty() ||
        (!allowMarks && text.find_first_of(OcrMarks) != Nowhere))
        return NotFound;

    // The rarest letter leaves the fewest words to compare.
    const std::vector<int>* fewest = nullptr;
    for (size_t i = 0; i < std::min(text.size(), IndexedLetters); ++i)
        if (const std::vector<int>& ids = letterIndex[text.size()][i][AsSmallLetter(text[i])];
            !IsCountedMark(text[i]) && (fewest == nullptr || ids.size() < fewest->size()))
            fewest = &ids;
    if (fewest == nullptr)
        return NotFound;

    const auto fits = [](char read, char printed) {
        return AsSmallLetter(read) == AsSmallLetter(printed) || IsCountedMark(read);
    };
    std::vector<int> matches;
    for (const int id : *fewest)
        if (std::equal(text.begin(), text.end(), plainWords[id].begin(), fits) &&
            (syllables <= 0 || int(words[id].size() - text.size()) + 1 == syllables))
            matches.push_back(id);
    if (matches.empty())
        return NotFound;
    if (candidates != nullptr)
        *candidates = matches;
    return text.find_first_of(CountedMarks) != Nowhere ? FoundButForMarks : matches.front();
}

// Correcting a word

int OcrWordCorrector::FindCorrection(std::string& text, int syllables) const
{
    if (std::count_if(text.begin(), text.end(), IsCountedMark) >=
        std::min(int(text.size()) / 2, FewestUnresolvableMarks))
        return NotFound;
    for (std::string& variant : MakeMarkVariants(text)) {
        int id = Lookup(variant, syllables, true);
        if (id == NotFound)
            id = LookupConfusions(variant, syllables);
        if (id == NotFound)
            continue;
        if (id == FoundButForMarks)
            id = ResolveMarks(variant, syllables, IsWrittenInCapitals(variant));
        if (id != NotFound)
            text = variant;
        return id;
    }
    return NotFound;
}

/// Tries one confusion at a time. The text becomes the first form that is found.
int OcrWordCorrector::LookupConfusions(std::string& text, int syllables) const
{
    const auto end = std::end(OcrConfusionTable);
    for (auto first = std::begin(OcrConfusionTable); first != end;) {
        const std::string_view read = first->first;
        const auto behind = std::find_if(first, end, [&](const auto& row) { return row.first != read; });
        for (size_t at = text.find(read); at != Nowhere; at = text.find(read, at + 1))
            for (auto row = first; row != behind; ++row) {
                const std::string changed = std::string(text).replace(at, read.size(), row->second);
                std::vector<int> candidates;
                const int id = Lookup(changed, syllables, true, &candidates);
                if (std::any_of(candidates.begin(), candidates.end(),
                                [&](int candidate) { return HasCapitalsOf(changed, plainWords[candidate]); }))
                    return text = changed, id;
            }
        first = behind;
    }
    return NotFound;
}

/// Each mark was either a speck or a letter. The text stays as it is when no word comes of it.
int OcrWordCorrector::ResolveMarks(std::string& text, int syllables, bool capitals) const
{
    const size_t at = text.find_first_of(OcrMarks);
    if (at == Nowhere)
        return Lookup(text, syllables, false);
    const auto resolveAs = [&](const std::string& letter) {
        std::string changed = std::string(text).replace(at, 1, letter);
        const int id = ResolveMarks(changed, syllables, capitals);
        if (id != NotFound)
            text = changed;
        return id;
    };
    if (const int id = resolveAs(""); id != NotFound)
        return id;

    const char mark = text[at];
    if (at == text.find_last_of(OcrMarks)) {
        std::vector<int> candidates;
        if (Lookup(text, syllables, true, &candidates) != FoundButForMarks)
            return NotFound;
        if (candidates.size() == 1) {
            const char letter = plainWords[candidates[0]][at];
            text[at] = capitals && (mark == '*' || mark == '^') ? AsCapitalLetter(letter) : letter;
            return candidates[0];
        }
    }
    for (const char letter : LettersForMark(mark, capitals))
        if (const int id = resolveAs({letter}); id != NotFound)
            return id;
    return NotFound;
}

// Correcting texts

bool OcrWordCorrector::IsForeign(CString text) const
{
    int telling = 0, known = 0;
    ChangeWords(text, [&](const std::string& word) {
        const std::string plain = WithoutSyllableMarks(word);
        if (CountCharacters(plain.c_str()) < ShortestTellingWord || plain.find_first_of(OcrMarks) != Nowhere)
            return;
        ++telling;
        known += Lookup(plain, AnySyllables, false) != NotFound;
    });
    return telling >= FewestTellingWords && known < FewestKnownWords * telling;
}

void OcrWordCorrector::CorrectWord(CString& text) const
{
    text.ReplaceAll("''", "\"");
    ChangeWords(text, [this](std::string& word) {
        if (word.find_first_not_of("0123456789") != Nowhere)
            FindCorrection(word, AnySyllables);
    });
}

void OcrWordCorrector::CorrectText(CString& verse) const
{
    ChangeWords(verse, [this](std::string& word) {
        // Singers divide words in other places than printers do, so any word of the dictionary is right as it is.
        std::string plain = WithoutSyllableMarks(word);
        const bool isWhole = word.front() != '|' && word.back() != '|';
        if (!isWhole || Lookup(plain, AnySyllables, false) != NotFound)
            return;
        const int syllables = int(word.size() - plain.size()) + 1;
        std::vector<int> forms;
        if (FindCorrection(plain, syllables) == NotFound || Lookup(plain, syllables, false, &forms) == NotFound)
            return;
        // Names come first in the list: "moon" is not to become "Moon".
        const auto same = std::find_if(forms.begin(), forms.end(), [&](int id) { return plainWords[id] == plain; });
        word = words[same != forms.end() ? *same : forms.front()];
    });
}

} // namespace vx
