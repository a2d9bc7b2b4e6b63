#pragma once

#include <map>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

struct CVXXmlElement;

namespace musicxml {

/// Finds out in which line of lyrics each syllable of a part stands. Files number their verses, or call them
/// "part1verse2", "Chorus" or nothing at all. Ask it only while the part is read.
class VerseLines
{
public:
    VerseLines() = default;
    explicit VerseLines(const CVXXmlElement& part);

    /// Returns the lines of a note's lyrics, counted from 0, in the order in which the note has them.
    std::vector<int> Find(const CVXXmlElement& note) const;

private:
    /// The number and the name that the file gives it, and how many such ones its note has before it.
    using Verse = std::tuple<std::string, std::string, int>;
    using Singer = std::pair<int, int>; ///< By staff and voice.

    static std::vector<Verse> ListVerses(const CVXXmlElement& note);
    static Singer FindSinger(const CVXXmlElement& note);
    int GetFirstLine(Singer singer) const;
    void AddVerses(const CVXXmlElement& note);
    void PartSingers(const CVXXmlElement& part);

    std::map<Verse, int> lines;
    std::map<Singer, int> firstLines; ///< Of those who sing below the words of others.
};

} // namespace musicxml
} // namespace vx
