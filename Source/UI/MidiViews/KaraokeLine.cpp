/*
 * Lays out a track's lyrics as a row of syllables with times and pixel edges, and finds the x of a
 * cursor for a time. Build sets the syllables end to end; AlignKaraokeLines then widens several
 * lines so that equal times share an x. The searches by time need syllables in ascending time.
 */
#include "UI/MidiViews/KaraokeLine.h"

#include "MIDI/Events/TrackLyrics.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/PlayOrder.h"

#include <QFontMetrics>

#include <algorithm>
#include <map>

namespace vx {

namespace {

constexpr int WidthOfBarWithoutWords = 100; // pixels

QString GetDisplayText(const LyricSyllable& syllable, bool showDashes)
{
    // A lone underscore shows as blank, yet still gets its space or dash below.
    QString text = syllable.text == "_" ? QString() : DecodeLyric(syllable.text);
    text.replace(u'\n', u' ').replace(u'\r', u' ');
    if (syllable.separator != LyricSyllable::Hyphen)
        return text + QChar(u' ');
    return showDashes ? text + QChar(u'-') : text;
}

/// The left edges that times have been given so far.
class TimeColumns
{
public:
    /// Returns the edge of the latest time that is not after this one.
    int Below(int32_t time) const
    {
        // With edges 0 at time 0 and 50 at time 480, time 500 gives 50; a time before the first
        // edge gives 0.
        const auto later = edges.upper_bound(time);
        return later == edges.begin() ? 0 : std::prev(later)->second;
    }

    /// Puts the time at x or right of it, and makes room for that. Returns where it stands.
    int Place(int32_t time, int x)
    {
        // Edges must not decrease as time grows. With 480 at 50 and 960 at 90, placing 480 at 70
        // shifts both by 20, to 70 and 110; placing it at 30 leaves it at 50.
        x = std::max(x, Below(time));
        const auto next = edges.lower_bound(time);
        if (next != edges.end() && x > next->second) {
            const int shift = x - next->second;
            std::for_each(next, edges.end(), [=](auto& edge) { edge.second += shift; });
        }
        return edges[time] = x;
    }

private:
    std::map<int32_t, int> edges;
};

} // namespace

KaraokeLine KaraokeLine::Build(const CMidiTrack& track, const PlayOrder* order, const QFontMetrics& metrics,
                               bool showDashes)
{
    KaraokeLine line;
    int x = 0;
    const auto append = [&](const QString& text, int32_t time, int32_t duration, int width) {
        line.syllables.push_back({text, time, duration, x, x + width});
        x += width;
    };
    // Lyrics are taken from the track's own data when it has no staff; with a staff this stays
    // empty.
    const TrackLyrics lyrics = track.GetStaff() == nullptr ? TrackLyrics(track) : TrackLyrics();
    int32_t barStart = 0;
    // With a play order, a repeated bar comes up once for each time it is played, and gets its own
    // syllables at a later time.
    for (int index = 0; index < (order != nullptr ? order->GetCount() : track.GetMeasureCount()); ++index) {
        const CMidiSystem* system = order != nullptr ? order->MidiSystemAt(index) : track.GetPart().GetSystem(index);
        if (system == nullptr)
            continue;
        const CMidiMeasure& measure = system->GetTrackMeasure(track)->GetSounding();
        const std::vector<MidiLyricSyllable> sung = order == nullptr || measure.GetScoreMeasure() == nullptr
                                                        ? lyrics.GetSyllables(measure.GetSystem().GetIndex())
                                                        : measure.CollectLyrics(*order, index);
        for (const MidiLyricSyllable& syllable : sung) {
            const QString text = GetDisplayText(syllable, showDashes);
            append(text, barStart + syllable.offset, syllable.duration, metrics.horizontalAdvance(text));
        }
        // An empty syllable keeps the bar's time and room in the line, so the cursor has something
        // to cross.
        if (sung.empty())
            append({}, barStart, system->GetDuration(), WidthOfBarWithoutWords);
        barStart += system->GetDuration();
    }
    return line;
}

bool KaraokeLine::HasWords() const
{
    // Trimming matters, as syllables without letters may still hold the space added for display.
    return std::any_of(syllables.begin(), syllables.end(),
                       [](const KaraokeSyllable& one) { return !one.text.trimmed().isEmpty(); });
}

int KaraokeLine::FindSyllable(int32_t time) const
{
    // Gives the last syllable that has begun, -1 before the first, and the count once the last one
    // is over. With syllables at 0 and 480, the latter lasting 480, time 500 gives 1 and time 960
    // gives 2. A last duration of 0 has no end.
    const auto next = std::partition_point(syllables.begin(), syllables.end(),
                                           [=](const KaraokeSyllable& one) { return one.time <= time; });
    const bool isOver = next == syllables.end() && !syllables.empty() && syllables.back().duration > 0 &&
                        time >= syllables.back().time + syllables.back().duration;
    return static_cast<int>(next - syllables.begin()) - (isOver ? 0 : 1);
}

int KaraokeLine::GetCursorX(int32_t time) const
{
    if (syllables.empty())
        return 0;
    const int last = static_cast<int>(syllables.size()) - 1;
    // Past the end the last syllable still serves, and the cursor runs on beyond its right edge at
    // the same speed.
    const int index = std::min(FindSyllable(time), last);
    if (index < 0)
        return syllables.front().left - (syllables.front().time - time); // a pixel for each tick
    const KaraokeSyllable& sung = syllables[index];
    const int32_t span = index < last ? syllables[index + 1].time - sung.time : sung.duration;
    const int way = (index < last ? syllables[index + 1].left : sung.right) - sung.left;
    // Between left edges 50 at time 480 and 90 at 960, time 720 gives 50 + 40 * 240 / 480 = 70.
    // The product is taken in 64 bits so that it cannot overflow, and a span of 0, as for two
    // syllables at one time, must not divide.
    return span <= 0 ? sung.left : sung.left + static_cast<int>(int64_t{way} * (time - sung.time) / span);
}

void AlignKaraokeLines(std::vector<KaraokeLine>& lines)
{
    // Two passes are needed: placing a later line can still shift the edges an earlier one was
    // given, so positions are read back after all lines are in.
    TimeColumns columns;
    for (const KaraokeLine& line : lines) {
        int taken = 0;
        for (const KaraokeSyllable& one : line.syllables) {
            taken = columns.Place(one.time, taken) + one.right - one.left;
            // The end time gets an edge too, so that what other lines start then stands clear of
            // this text.
            if (one.duration > 0)
                columns.Place(one.time + one.duration, taken);
        }
    }
    for (KaraokeLine& line : lines) {
        int taken = 0;
        for (KaraokeSyllable& one : line.syllables) {
            const int width = one.right - one.left;
            // Syllables of one line at the same time share an edge; taken sets them side by side.
            one.left = std::max(columns.Below(one.time), taken);
            taken = one.left + width;
            // Stretches the syllable to the edge of its end time: a text 40 wide beside one 60
            // wide of equal time and length gets a right edge of 60 as well.
            one.right = std::max(taken, one.duration > 0 ? columns.Below(one.time + one.duration) : 0);
        }
    }
}

} // namespace vx
