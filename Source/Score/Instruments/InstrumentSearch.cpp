// Instruments by the names that scores print before their staves.

#include "Score/FoldedWords.h"
#include "Score/Instruments/BuiltInInstruments.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Instruments/InstrumentWords.h"
#include "Score/ScoreUnits.h"

#include <QHash>
#include <QRegularExpression>

#include <algorithm>
#include <optional>
#include <vector>

namespace vx {

namespace {

/// What a name means that does not say enough, or for which there is no instrument of its own.
constexpr InstrumentWord UsualKinds[] = {
    {"violin", "violin 1"},
    {"clarinet", "clarinet bb"},
    {"trumpet", "trumpet bb"},
    {"horn", "horn f"},
    {"french horn", "horn f"},
    {"double bass", "contrabass"},
    {"piano", "pianor"},
    {"tuba", "bass tuba"},
    {"tenor trombone", "trombone"},
    {"bass trombone", "trombone"},
    {"euphonium", "baritone horn c"},
    {"guitar", "nylon guitar"},
    {"acoustic guitar", "nylon guitar"},
    {"classical guitar", "nylon guitar"},
    {"electric guitar", "jazz guitar"},
    {"bass guitar", "fingered bass"},
    {"electric bass", "fingered bass"},
    {"voice", "soprano"},
    {"baritone", "bass"},
    {"saxophone", "alto saxophone"},
    {"cornet", "trumpet bb"},
    {"soprano cornet", "trumpet eb"},
    {"tenor horn", "alto horn eb"},
    {"basset horn", "alto clarinet f"},
};

struct PitchName
{
    const char* name;
    int semitones; ///< above C
};
constexpr int EFlat = 3, BFlat = 10;
constexpr PitchName Pitches[] = {{"c", 0},   {"des", 1}, {"db", 1}, {"d", 2},  {"eb", 3}, {"e", 4},   {"f", 5},
                                 {"ges", 6}, {"g", 7},   {"as", 8}, {"ab", 8}, {"a", 9},  {"bb", 10}, {"h", 11}};
/// Behind the name of an instrument: "Corno in Fa", "Clarinetto Sib"
constexpr PitchName SungPitches[] = {{"do", 0}, {"ut", 0},  {"reb", 1}, {"re", 2}, {"mib", 3},  {"mi", 4},
                                     {"fa", 5}, {"sol", 7}, {"lab", 8}, {"la", 9}, {"sib", 10}, {"si", 11}};

template <size_t Count>
std::optional<int> FindPitch(const PitchName (&pitches)[Count], const QString& word)
{
    const auto found = std::find_if(std::begin(pitches), std::end(pitches),
                                    [&](const PitchName& each) { return word == QLatin1String(each.name); });
    return found == std::end(pitches) ? std::nullopt : std::optional(found->semitones);
}

/// How our own instruments call what a word says, by the word as it is compared.
const QHash<QString, QString>& UsualWords()
{
    static const QHash<QString, QString> words = [] {
        QHash<QString, QString> all;
        for (const InstrumentWord& word : InstrumentWords)
            all.insert(FoldIntoWords(QString::fromUtf8(word.printed)).join(QString()), QLatin1String(word.usual));
        return all;
    }();
    return words;
}

/// "Clarinet in E flat" has one word for its pitch, "E-Gitarre" and "Flauti a 2" have none.
QStringList ListWords(const CString& name)
{
    static const QRegularExpression electric(QStringLiteral("\\b[Ee]-(?=[BbGgKkPp])"));
    static const QRegularExpression forTwo(QStringLiteral("(?<!in )\\ba ?[2-4]\\b"));
    QString text = name.ToQString();
    text.replace(u'\u266D', u'b').replace(electric, QStringLiteral("electric ")).remove(forTwo);
    QStringList words = FoldIntoWords(text);
    for (int i = words.size() - 1; i > 0; --i) {
        if (words[i] == QLatin1String("flat") || words[i].startsWith(QLatin1String("bemol"))) {
            words[i - 1] += u'b';
            words.removeAt(i);
        }
    }
    return words;
}

bool IsFiller(const QString& word)
{
    constexpr const char* Fillers[] = {"in", "en", "solo"};
    return std::any_of(std::begin(Fillers), std::end(Fillers),
                       [&](const char* filler) { return word == QLatin1String(filler); });
}

/// What a name says, apart from the language, the order of its words and whatever matters to nobody who plays.
struct NameParts
{
    explicit NameParts(const CString& name)
    {
        QStringList words;
        const QStringList all = ListWords(name);
        for (int i = 0; i < all.size(); ++i) {
            const QString word = UsualWords().value(all[i], all[i]);
            std::optional<int> named = FindPitch(Pitches, word);
            if (!named && i > 0)
                named = FindPitch(SungPitches, all[i]);
            if (!pitch) // "in Sib/La" begins with the first.
                pitch = named;
            if (!named && !IsFiller(word))
                words += word.split(u' ');
        }
        const auto join = [](QStringList& some) {
            some.sort(); // "1st Violin"
            return some.join(u' ');
        };
        kind = join(words);
        const auto isNumber = [](const QString& word) { return word.size() == 1 && word[0].isDigit(); };
        words.erase(std::remove_if(words.begin(), words.end(), isNumber), words.end());
        kindWithoutNumber = join(words);
    }

    QString kind;              ///< "clarinet" for "Klarinette in A"
    QString kindWithoutNumber; ///< "Flute 2" plays a flute.
    std::optional<int> pitch;  ///< in semitones above C
};

/// Our own instruments are looked up by their English names, in whichever language the table has them.
NameParts PartsOf(const InstrumentEntry& entry)
{
    const auto own = std::find_if(std::begin(BuiltInInstruments), std::end(BuiltInInstruments),
                                  [&](const BuiltInInstrument& each) { return entry.name == each.german; });
    return NameParts(own == std::end(BuiltInInstruments) ? entry.name : CString(own->english));
}

bool HasName(const InstrumentEntry& entry, const CString& name)
{
    return entry.name.ToQString().compare(name.ToQString(), Qt::CaseInsensitive) == 0;
}

/// An instrument of its kind in another pitch: a trumpet in D sounds higher than written, a horn in D lower.
int TransposeTo(int pitch, const InstrumentEntry& usual)
{
    constexpr int Horn = 60, HighestAboveUsual = 7;
    if (usual.transposition % SemitonesInOctave == 0)
        return usual.transposition;
    const int highest = usual.program == Horn ? -1 : usual.transposition + HighestAboveUsual;
    return highest - ((highest - pitch) % SemitonesInOctave + SemitonesInOctave) % SemitonesInOctave;
}

} // namespace

QString FindKindOfPlayer(const CString& name, bool withNumber)
{
    const NameParts parts(name);
    QStringList words = (withNumber ? parts.kind : parts.kindWithoutNumber).split(u' ');
    words.removeDuplicates(); // "Singstimme Voice" says it in two languages.
    return words.join(u' ');
}

PrintedPlayer InstrumentTable::FindPlayer(const CString& name) const
{
    const NameParts parts(name);
    const int pitch = parts.pitch.value_or(PrintedPlayer::NoPitch);
    if (const bool isBrass = parts.kindWithoutNumber == QLatin1String("bass") && (pitch == EFlat || pitch == BFlat);
        isBrass) { // No singer has a pitch.
        PrintedPlayer player = FindPlayer("bass tuba");
        player.pitch = pitch;
        return player;
    }
    const auto same = std::find_if(entries.begin(), entries.end(),
                                   [&](const InstrumentEntry& entry) { return HasName(entry, name); });
    if (same != entries.end())
        return {int(same - entries.begin()), same->transposition, pitch};

    for (const QString& kind : {parts.kind, parts.kindWithoutNumber}) {
        std::vector<int> found;
        for (int index = 0; index < GetCount() && !kind.isEmpty(); ++index) {
            const NameParts ofEntry = PartsOf(entries[index]);
            if (ofEntry.kind != kind)
                continue;
            if (ofEntry.pitch == parts.pitch)
                return {index, entries[index].transposition, pitch};
            found.push_back(index);
        }
        if (found.size() == 1) {
            const InstrumentEntry& entry = entries[found.front()];
            return {found.front(), parts.pitch ? TransposeTo(*parts.pitch, entry) : entry.transposition, pitch};
        }
    }

    const auto usual = std::find_if(std::begin(UsualKinds), std::end(UsualKinds), [&](const InstrumentWord& each) {
        return NameParts(each.printed).kind == parts.kindWithoutNumber;
    });
    if (usual != std::end(UsualKinds) && name != usual->usual) {
        PrintedPlayer player = FindPlayer(usual->usual);
        player.pitch = pitch;
        if (parts.pitch && player.instrument >= 0)
            player.transposition = TransposeTo(*parts.pitch, entries[player.instrument]);
        return player;
    }

    static const QRegularExpression joint(QStringLiteral("\\s+(und|and|et|ed?|u)\\s+|[/,&+]"));
    const QString text = name.ToQString();
    const int end = text.indexOf(joint);
    return end > 0 ? FindPlayer(CString(text.left(end))) : PrintedPlayer();
}

bool InstrumentTable::DifferOnlyInPitch(int one, int other) const
{
    return PartsOf(GetEntry(one)).kindWithoutNumber == PartsOf(GetEntry(other)).kindWithoutNumber;
}

} // namespace vx
