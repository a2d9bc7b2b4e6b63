// Words such as "rit." in an imported file, which are heard until the next tempo is there.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/FoldedWords.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <iterator>
#include <set>

namespace vx {

using namespace musicxml;

namespace {

/// Returns the kind of the spanner, or 0 for any other text. "molto rit. e dim." is heard as a "rit.", but "senza rit."
/// is none.
int32_t FindTempoChangeWord(const std::string& text)
{
    int32_t kind = 0;
    for (const QString& folded : FoldIntoWords(QString::fromStdString(text))) {
        const std::string word = folded.toStdString();
        const int32_t found = CodeOf(TempoChangeTerms, word);
        const bool mayStandBeside = IsAmountWord(word) || CodeOf(CrescendoWords, word) != 0;
        if (found != 0 ? kind != 0 : !mayStandBeside)
            return 0;
        kind = found != 0 ? found : kind;
    }
    return kind;
}

} // namespace

/// "p a tempo" and "f rit." are two signs: the dynamic is for one player, and the tempo for all. Returns the dynamic,
/// which leaves the words, or nothing for any others.
std::string MusicXMLImporter::TakeDynamicBesideTempo(std::string& words)
{
    const DynamicInText found = FindDynamic(words);
    const std::string dynamic = words.substr(found.start, found.length);
    const size_t end = found.start + found.length;
    if (CodeOf(Dynamics, dynamic) == 0 || (found.start != 0 && end != words.size()))
        return "";
    std::string others = found.start != 0 ? words.substr(0, found.start) : words.substr(end);
    others.erase(0, others.find_first_not_of(" ,"));
    others.erase(others.find_last_not_of(" ,") + 1);
    const bool isJoined = others.compare(0, 2, "e ") == 0; // "pp e rall." is one phrase.
    if (isJoined || (CodeOf(TempoWords, others) == 0 && !IsATempo(others) && FindTempoChangeWord(others) == 0))
        return "";
    words = others;
    return dynamic;
}

/// Returns whether the words are those of such a change. It is written when the whole file has been read.
bool MusicXMLImporter::BeginTempoChange(const std::string& words, const Direction& direction)
{
    const int32_t kind = direction.tempo != 0 ? 0 : FindTempoChangeWord(words);
    if (kind == 0)
        return false;
    current.changedTempoLast = true;
    const bool isUsual = words == NameOf(TempoChangeWords, kind);
    tempoChanges.push_back({current.entry, kind, isUsual ? CString() : CString(words), direction.place,
                            Moment(measure.bar->GetIndex(), direction.time), directionBelow});
    return true;
}

/// Returns false for dashes of other words. They tell how long the change lasts.
bool MusicXMLImporter::ReadDashesOfTempoChange(int number, bool begins, Time time)
{
    const Moment now(measure.bar->GetIndex(), time);
    const auto isMeant = [&](const TempoChange& change) {
        return change.entry == current.entry &&
               (begins ? current.changedTempoLast && change.dashes == 0 && change.start == now
                       : change.dashes == number && !change.end);
    };
    const auto change = std::find_if(tempoChanges.rbegin(), tempoChanges.rend(), isMeant);
    if (change == tempoChanges.rend())
        return false;
    if (begins)
        change->dashes = number;
    else
        change->end = now;
    return true;
}

/// A change without dashes lasts until the next tempo, or up to the end of the piece, if that is near; else as long as
/// its bar.
void MusicXMLImporter::WriteTempoChanges()
{
    std::map<Moment, int> tempos; // 0 where only a word tells it
    for (const auto& [bar, time, tempo] : shownTempos)
        tempos[{bar, time}] = std::max(tempos[{bar, time}], tempo);
    for (const auto& [key, target] : silentTempos)
        tempos.emplace(Moment(std::get<0>(key), std::get<1>(key)), std::get<2>(key));

    std::vector<std::pair<MeasurePosition, std::optional<int>>> ends; // and the percentage of the tempo there
    for (const TempoChange& change : tempoChanges) {
        const auto next = tempos.upper_bound(change.start);
        const bool isNear = next != tempos.end() && next->first.first <= change.start.first + LongestWordInBars;
        const Moment end = change.end ? *change.end : isNear ? next->first : FindEndWithoutTempo(change.start.first);
        ends.emplace_back(FindPlaceBefore(end, change.place), FindPercentAtEnd(change, tempos));
    }

    const ScoreUpdates::Pause pause(&score);
    for (size_t i = 0; i < tempoChanges.size(); ++i) {
        const TempoChange& change = tempoChanges[i];
        const auto& [end, percent] = ends[i];
        auto& written = static_cast<CAccelerandoChunkData&>(
            *CLongChunkData::CreateWithUndo(*transaction, tags::Accelerando, change.kind, change.place, end));
        written.SetName(change.name);
        if (percent)
            written.SetValues(100, *percent);
        if (change.below)
            symbolsBelow[&written] = *change.below;
    }
}

/// A change leads to the next tempo, if the file has one there that goes its way. Where the file plays another tempo
/// from the word on, there is nothing more to hear. Returns nothing for the program's own percentage.
std::optional<int> MusicXMLImporter::FindPercentAtEnd(const TempoChange& change,
                                                      const std::map<Moment, int>& tempos) const
{
    const auto next = tempos.upper_bound(change.start);
    const auto findBefore = [&](auto place) {
        const auto former = std::find_if(std::make_reverse_iterator(place), tempos.rend(),
                                         [](const auto& tempo) { return tempo.second != 0; });
        return former == tempos.rend() ? score.GetDefaultQuarterTempo() : former->second;
    };
    const auto goesItsWay = [&](int from, int to) {
        return to != 0 && (change.kind == CAccelerandoChunkData::Accelerando ? to > from : to < from);
    };
    const auto there = tempos.find(change.start);
    if (there != tempos.end() && goesItsWay(findBefore(there), there->second))
        return 100;
    const int former = findBefore(next);
    const bool isNear = next != tempos.end() && next->first.first <= change.start.first + LongestWordInBars;
    return isNear && goesItsWay(former, next->second) ? std::optional(next->second * 100 / former) : std::nullopt;
}

/// Returns the start of the bar behind it.
MusicXMLImporter::Moment MusicXMLImporter::FindEndWithoutTempo(int firstBar) const
{
    const CSystemManager& bars = part->GetSystemManager();
    for (int bar = firstBar; bar < std::min(firstBar + LongestWordInBars, bars.GetSystemCount()); ++bar) {
        if (EndsPiece(*bars.GetSystem(bar)))
            return {bar + 1, 0};
    }
    return {firstBar + 1, 0};
}

/// On the staff of the start.
MeasurePosition MusicXMLImporter::FindPlaceBefore(Moment end, MeasurePosition start) const
{
    const auto [bar, time] = end;
    const CStaff& staff = start.measure->GetStaff();
    if (time == 0)
        return {staff.GetMeasure(std::max(bar - 1, start.measure->GetIndex())), MeasureWidth - 1};
    CMeasure& measure = *staff.GetMeasure(bar);
    const int32_t position = measure.TimeToSymbolPosition(static_cast<int32_t>(time * QuarterNote / QuarterTime)) - 1;
    return {&measure, &measure == start.measure ? std::max(position, start.position + 1) : position};
}

} // namespace vx
