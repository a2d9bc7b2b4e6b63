/*
 * Gives each lyric of a part a line. The constructor works in three steps whose order matters:
 * AddVerses finds a line for each verse, the lines are shifted so that the topmost becomes 0, and
 * PartSingers then uses Find on the finished lines to see which voices sing different words at
 * once. It records a first line for those voices, which Find adds from then on.
 */
#include "IO/MusicXML_Import/VerseLines.h"

#include "IO/MusicXML_Import/NoteReader.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/Xml/VXXmlDocument.h"

#include <algorithm>
#include <set>

namespace vx::musicxml {

namespace {

constexpr int MostVerses = 32;
constexpr int LastLine = 4 * MostVerses - 1;

/// "2" and "part1verse2" are the second one, and "Chorus" is the first.
int FindUsualLine(std::string_view number)
{
    const size_t digits = number.find_last_not_of("0123456789") + 1; // 0 where there are only digits
    return ReadNumber(number.substr(digits), 1, MostVerses).value_or(1) - 1;
}

constexpr auto IsAbove = [](const auto& verse, const auto& other) { return verse.second < other.second; };

} // namespace

VerseLines::VerseLines(const CVXXmlElement& part)
{
    for (const CVXXmlElement& bar : part) {
        for (const CVXXmlElement& note : bar) {
            if (note.name == "note")
                AddVerses(note);
        }
    }
    // PartSingers relies on this too, since it dereferences the largest element.
    if (lines.empty())
        return;
    const int firstLine = std::min_element(lines.begin(), lines.end(), IsAbove)->second;
    for (auto& [verse, line] : lines)
        line -= firstLine; // A part may have only the words of a second verse.
    PartSingers(part);
}

std::vector<int> VerseLines::Find(const CVXXmlElement& note) const
{
    // The note must come from the part given to the constructor, as at() throws for an unknown
    // verse. Lines past the limit share LastLine, which is 127.
    std::vector<int> found;
    for (const Verse& verse : ListVerses(note))
        found.push_back(std::min(lines.at(verse) + GetFirstLine(FindSinger(note)), LastLine));
    return found;
}

int VerseLines::GetFirstLine(Singer singer) const
{
    const auto found = firstLines.find(singer);
    return found == firstLines.end() ? 0 : found->second;
}

std::vector<VerseLines::Verse> VerseLines::ListVerses(const CVXXmlElement& note)
{
    std::vector<Verse> verses;
    for (const CVXXmlElement& child : note) {
        if (child.name != "lyric")
            continue;
        // Two lyrics of a note that are both numbered "1" get the counts 0 and 1 and so stay
        // different verses.
        Verse verse(child.GetAttribute("number"), child.GetAttribute("name"), 0);
        while (std::find(verses.begin(), verses.end(), verse) != verses.end())
            ++std::get<2>(verse);
        verses.push_back(verse);
    }
    return verses;
}

VerseLines::Singer VerseLines::FindSinger(const CVXXmlElement& note)
{
    return {ReadStaffIndex(note.GetChildText("staff")), ReadVoice(note.GetChildText("voice"))};
}

/// Those of one note never share a line.
void VerseLines::AddVerses(const CVXXmlElement& note)
{
    std::set<int> taken;
    for (const Verse& verse : ListVerses(note)) {
        int& line = lines.try_emplace(verse, FindUsualLine(std::get<0>(verse))).first->second;
        while (!taken.insert(line).second)
            ++line;
    }
}

/// A second voice may have only those words for which the first one has no notes. But where both sing at the same time,
/// each its own words, those of the second voice go below all verses.
void VerseLines::PartSingers(const CVXXmlElement& part)
{
    std::map<Singer, std::set<int>> partedFrom; // lower voices
    for (const CVXXmlElement& bar : part) {
        std::map<std::tuple<int, int, int64_t>, std::map<int, std::string_view>>
            words; // by staff, line, time and voice
        int64_t onset = 0;
        int64_t end = 0;
        for (const CVXXmlElement& element : bar) {
            // A chord note shares the onset of the note before it. After a note of 4, its chord
            // note and a backup of 4, the next note is back at 0.
            onset = element.FindChild("chord") != nullptr ? onset : end;
            const int64_t length = ReadNumber(element.GetChildText("duration")).value_or(0);
            end = element.name == "backup" ? end - length : onset + length;
            if (element.name != "note" || element.FindChild("lyric") == nullptr)
                continue;
            const auto [staff, voice] = FindSinger(element);
            const std::vector<int> linesOfNote = Find(element);
            auto line = linesOfNote.begin();
            for (const CVXXmlElement& lyric : element) {
                if (lyric.name == "lyric")
                    words[{staff, *line++, onset}][voice] = lyric.GetChildText("text");
            }
        }
        for (const auto& [place, singers] : words) {
            for (const auto& [voice, text] : singers) {
                for (const auto& [other, otherText] : singers) {
                    // The higher voice number gives way; equal or empty words don't part two
                    // voices.
                    if (other < voice && text != otherText && !text.empty() && !otherText.empty())
                        partedFrom[{std::get<0>(place), voice}].insert(other);
                }
            }
        }
    }

    const int lineCount = std::max_element(lines.begin(), lines.end(), IsAbove)->second + 1;
    for (const auto& [singer, others] : partedFrom) {
        std::set<int> taken;
        for (const int other : others)
            taken.insert(GetFirstLine({singer.first, other}));
        // Singers come in order of staff and voice, so the voices above already have their lines.
        // Steps of lineCount keep whole sets of verses apart: with 2 lines, voice 2 starts at 2,
        // and voice 3 at 4 if it clashes with both others.
        int firstLine = 0;
        while (taken.count(firstLine) != 0)
            firstLine += lineCount;
        firstLines[singer] = firstLine;
    }
}

} // namespace vx::musicxml
