// Instruments by the names that scores print before their staves.

#include "Score/FoldedWords.h"
#include "Score/Instruments/InstrumentTable.h"

#include <algorithm>

namespace vx {

namespace {

struct Synonym
{
    const char* word;
    const char* usual; ///< As in the program's own instruments, in English.
};

constexpr Synonym Synonyms[] = {
    {"i", "1"},
    {"ii", "2"},
    {"iii", "3"},
    {"iv", "4"},
    {"first", "1"},
    {"second", "2"},
    {"1st", "1"},
    {"2nd", "2"},
    {"violine", "violin"},
    {"violino", "violin"},
    {"geige", "violin"},
    {"violins", "violin"},
    {"violinen", "violin"},
    {"violini", "violin"},
    {"bratsche", "viola"},
    {"violas", "viola"},
    {"viole", "viola"},
    {"violoncello", "cello"},
    {"violoncelli", "cello"},
    {"violoncelle", "cello"},
    {"celli", "cello"},
    {"cellos", "cello"},
    {"kontrabass", "contrabass"},
    {"contrabasso", "contrabass"},
    {"flote", "flute"},
    {"flauto", "flute"},
    {"querflote", "flute"},
    {"hautbois", "oboe"},
    {"klarinette", "clarinet"},
    {"clarinetto", "clarinet"},
    {"fagott", "bassoon"},
    {"fagotto", "bassoon"},
    {"corno", "horn"},
    {"trompete", "trumpet"},
    {"tromba", "trumpet"},
    {"posaune", "trombone"},
    {"pauke", "timpani"},
    {"pauken", "timpani"},
    {"harfe", "harp"},
    {"arpa", "harp"},
    {"sax", "saxophone"},
    {"saxophon", "saxophone"},
    {"sopran", "soprano"},
    {"cembalo", "harpsichord"},
    {"klavier", "piano"},
    {"klavierr", "pianor"},
    {"klavierl", "pianol"},
    {"b", "bb"}, // in German, and what is left of a flat sign
    {"es", "eb"},
};

/// What a name means that does not say enough.
constexpr Synonym UsualKinds[] = {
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
    {"vocals", "soprano"},
    {"singstimme", "soprano"},
    {"gesang", "soprano"},
    {"alto saxophone", "alto saxophone eb"},
    {"tenor saxophone", "tenor saxophone bb"},
};

QString UsualName(const CString& name)
{
    QStringList words = FoldIntoWords(name.ToQString());
    words.removeAll(QStringLiteral("in")); // "Clarinet in Bb"
    for (QString& word : words) {
        const auto synonym = std::find_if(std::begin(Synonyms), std::end(Synonyms),
                                          [&](const Synonym& each) { return word == QLatin1String(each.word); });
        if (synonym != std::end(Synonyms))
            word = QLatin1String(synonym->usual);
    }
    words.sort(); // "1st Violin"
    return words.join(QLatin1Char(' '));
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
            return !wanted.isEmpty() && UsualName(entry.name) == wanted;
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
    const auto kind = std::find_if(std::begin(UsualKinds), std::end(UsualKinds),
                                   [&](const Synonym& each) { return UsualName(each.word) == withoutNumber; });
    return kind == std::end(UsualKinds) ? -1 : find(UsualName(kind->usual));
}

} // namespace vx
