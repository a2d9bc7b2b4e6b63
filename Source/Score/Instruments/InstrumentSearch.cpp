// Instruments by the names that scores print before their staves.

#include "Score/FoldedWords.h"
#include "Score/Instruments/BuiltInInstruments.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Instruments/InstrumentWords.h"

#include <QHash>
#include <QRegularExpression>

#include <algorithm>

namespace vx {

namespace {

/// What a name means that does not say enough.
constexpr InstrumentWord UsualKinds[] = {
    {"violin", "violin 1"},
    {"clarinet", "clarinet bb"},
    {"trumpet", "trumpet bb"},
    {"horn", "horn f"},
    {"french horn", "horn f"},
    {"double bass", "contrabass"},
    {"piano", "pianor"},
    {"tuba", "bass tuba"},
    {"cor anglais", "english horn f"},
    {"guitar", "nylon guitar"},
    {"voice", "soprano"},
    {"baritone", "bass"},
    {"alto saxophone", "alto saxophone eb"},
    {"tenor saxophone", "tenor saxophone bb"},
};

struct PitchName
{
    const char* name;
    int semitones; ///< above C
};
constexpr PitchName Pitches[] = {{"c", 0}, {"des", 1}, {"d", 2}, {"eb", 3},  {"e", 4}, {"f", 5},
                                 {"g", 7}, {"as", 8},  {"a", 9}, {"bb", 10}, {"h", 11}};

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

QString UsualName(const CString& name)
{
    QStringList words = FoldIntoWords(name.ToQString());
    words.removeAll(QStringLiteral("in")); // "Clarinet in Bb"
    for (QString& word : words)
        word = UsualWords().value(word, word);
    words.sort(); // "1st Violin"
    return words.join(QLatin1Char(' '));
}

/// Our own instruments are looked up by their English names, in whichever language the table has them.
QString UsualName(const InstrumentEntry& entry)
{
    const auto own = std::find_if(std::begin(BuiltInInstruments), std::end(BuiltInInstruments),
                                  [&](const BuiltInInstrument& each) { return entry.name == each.german; });
    return UsualName(own == std::end(BuiltInInstruments) ? entry.name : CString(own->english));
}

bool HasName(const InstrumentEntry& entry, const CString& name)
{
    return entry.name.ToQString().compare(name.ToQString(), Qt::CaseInsensitive) == 0;
}

} // namespace

int InstrumentTable::FindByPrintedName(const CString& name) const
{
    const auto find = [&](const QString& wanted) {
        const auto found = std::find_if(entries.begin(), entries.end(), [&](const InstrumentEntry& entry) {
            return !wanted.isEmpty() && UsualName(entry) == wanted;
        });
        return found == entries.end() ? -1 : int(found - entries.begin());
    };
    const auto same = std::find_if(entries.begin(), entries.end(),
                                   [&](const InstrumentEntry& entry) { return HasName(entry, name); });
    if (same != entries.end())
        return int(same - entries.begin());
    const QString whole = UsualName(name);
    QStringList words = whole.split(QLatin1Char(' '));
    words.erase(std::remove_if(words.begin(), words.end(),
                               [](const QString& word) { return word.size() == 1 && word[0].isDigit(); }),
                words.end());
    const QString withoutNumber = words.join(QLatin1Char(' ')); // "Flute 2" plays a flute.
    for (const QString& wanted : {whole, withoutNumber}) {
        if (const int index = find(wanted); index >= 0)
            return index;
    }
    const auto kind = std::find_if(std::begin(UsualKinds), std::end(UsualKinds), [&](const InstrumentWord& each) {
        return UsualName(each.printed) == withoutNumber;
    });
    return kind == std::end(UsualKinds) ? -1 : find(UsualName(kind->usual));
}

PrintedPlayer InstrumentTable::FindPlayer(const CString& name) const
{
    if (const int index = FindByPrintedName(name); index >= 0)
        return {index, GetEntry(index).transposition};

    QStringList words = UsualName(name).split(QLatin1Char(' '));
    const auto pitch = std::find_if(std::begin(Pitches), std::end(Pitches), [&](const PitchName& each) {
        return words.size() > 1 && words.removeOne(QLatin1String(each.name));
    });
    if (pitch != std::end(Pitches)) {
        constexpr int Octave = 12, Horn = 60, HighestAbove = 5;
        const int index = FindByPrintedName(CString(words.join(QLatin1Char(' '))));
        const InstrumentEntry& entry = GetEntry(index);
        const bool isBelow = entry.program == Horn || pitch->semitones > HighestAbove;
        if (index >= 0)
            return {index, entry.transposition == 0 ? 0 : pitch->semitones - (isBelow ? Octave : 0)};
    }

    static const QRegularExpression joint(QStringLiteral("\\s+(und|and|et|ed?|u)\\s+|[/,&+]"));
    const QString text = name.ToQString();
    const int end = text.indexOf(joint);
    return end > 0 ? FindPlayer(CString(text.left(end))) : PrintedPlayer();
}

} // namespace vx
