#pragma once

#include <QString>
#include <QStringList>

#include <vector>

namespace vx {

class CScore;

/// A title or a name in the words of the MusicXML file that the score was opened from. Its page may print it in others,
/// with a number or the years of a life. Such a file gets its own words back until the user changes what is printed.
struct SourceHeading
{
    static inline const QLatin1String Creator{"creator"};
    static inline const QLatin1String Rights{"rights"};

    bool IsCreator() const { return element.startsWith(Creator); }
    bool IsTitle() const { return !IsCreator() && element != Rights; }
    QString GetRole() const { return element.mid(Creator.size() + 1); } ///< Older scores have none.

    QString element; ///< of the file: of a title, Rights, or Creator with a blank and the person's role
    QString text;
    QStringList printed; ///< the lines that were made of it: for titles, the score's title and those below it
};

void KeepSourceHeadings(CScore& score, const std::vector<SourceHeading>& headings);

std::vector<SourceHeading> FindAllSourceHeadings(const CScore& score);
/// Returns those whose lines the score still has.
std::vector<SourceHeading> FindSourceHeadings(const CScore& score);

} // namespace vx
