/*
 * Manages drum patterns that are stored one to a file, named after the pattern, in a folder for
 * each source. Load takes the first file it can open in the order of DrumSources, while Save
 * writes only to the user's folder. Hits are stored by bar, beat and thousandths of a beat, so
 * that they fit any length of bar; the tick methods convert them for a given one.
 */
#include "MIDI/Drums/DrumData.h"

#include "Framework/IO/Folders.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>

#include <algorithm>
#include <iterator>
#include <limits>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterDrumPatterns() { Q_INIT_RESOURCE(drum_patterns); }

namespace vx {

namespace {

constexpr char Extension[] = ".vxd";
constexpr char FolderName[] = "Style";
// Written with the low byte first, so these four letters begin the file.
constexpr uint32_t FileTag = 0x50445856; // "VXDP"
constexpr uint16_t FileVersion = 1;
// The bytes that Save writes for each hit.
constexpr qint64 StoredEventSize = 9;
constexpr int64_t WholeBeat = 1000;

constexpr const char* NameContext = "DrumPattern"; // of the translations

// The index is the style number in the files, so the order must stay. The macro only marks the
// texts for translation, and its context has to be the same as NameContext.
constexpr const char* StyleNames[DrumStyleCount] = {
    QT_TRANSLATE_NOOP("DrumPattern", "Rock"),
    QT_TRANSLATE_NOOP("DrumPattern", "Pop"),
    QT_TRANSLATE_NOOP("DrumPattern", "Rock & Roll"),
    QT_TRANSLATE_NOOP("DrumPattern", "Rhythm & Blues"),
    QT_TRANSLATE_NOOP("DrumPattern", "Blues"),
    QT_TRANSLATE_NOOP("DrumPattern", "Dance"),
    QT_TRANSLATE_NOOP("DrumPattern", "Disco"),
    QT_TRANSLATE_NOOP("DrumPattern", "Triad Jazz"),
    QT_TRANSLATE_NOOP("DrumPattern", "Contemp Jazz"),
    QT_TRANSLATE_NOOP("DrumPattern", "Latin"),
    QT_TRANSLATE_NOOP("DrumPattern", "Caribbean"),
    QT_TRANSLATE_NOOP("DrumPattern", "Country & Western"),
    QT_TRANSLATE_NOOP("DrumPattern", "World Music"),
    QT_TRANSLATE_NOOP("DrumPattern", "Ballroom Standard"),
    QT_TRANSLATE_NOOP("DrumPattern", "Ballroom Latin"),
    QT_TRANSLATE_NOOP("DrumPattern", "Classic"),
    QT_TRANSLATE_NOOP("DrumPattern", "Swing"),
    QT_TRANSLATE_NOOP("DrumPattern", "Easy Jazz"),
    QT_TRANSLATE_NOOP("DrumPattern", "Rap"),
    QT_TRANSLATE_NOOP("DrumPattern", "House"),
    QT_TRANSLATE_NOOP("DrumPattern", "Trance"),
    QT_TRANSLATE_NOOP("DrumPattern", "AfroCuban"),
    QT_TRANSLATE_NOOP("DrumPattern", "New Country"),
    QT_TRANSLATE_NOOP("DrumPattern", "Waltz"),
};

// Both limits keep it at 1 or more, so it can be divided by: 1920 ticks with 4 beats give 480.
int64_t BeatLength(int32_t barLength, int32_t beats) { return std::max(barLength / std::max(beats, 1), 1); }

// Brings a value into the range of the field instead of letting it wrap: 300 becomes 255 in a
// uint8_t, and a negative value becomes 0.
template <class Field>
Field Bounded(int64_t value)
{
    return static_cast<Field>(std::clamp<int64_t>(value, 0, std::numeric_limits<Field>::max()));
}

bool ReadPattern(QFile& file, CDrumData& pattern)
{
    QDataStream stream(&file);
    stream.setByteOrder(QDataStream::LittleEndian);
    uint32_t tag = 0;
    uint16_t version = 0;
    uint8_t style = 0;
    uint16_t beats = 0;
    uint16_t bars = 0;
    uint32_t count = 0;
    stream >> tag >> version >> style >> beats >> bars >> count;
    // The count is checked against what is left of the file before the pattern is touched: 100
    // hits need 900 bytes. The product has 64 bits, so a huge count can't overflow it.
    if (stream.status() != QDataStream::Ok || tag != FileTag || version > FileVersion ||
        count * StoredEventSize > file.bytesAvailable())
        return false;

    pattern.style = style;
    pattern.beatsPerBar = std::max<uint16_t>(beats, 1);
    // GetEventsOfMeasure divides by it.
    pattern.barCount = std::max<uint16_t>(bars, 1);
    for (DrumEvent event; count > 0; --count) {
        stream >> event.bar >> event.beat >> event.fraction >> event.key >> event.duration >> event.velocity;
        // Also raises the numbers of bars and beats if a hit lies beyond those in the header.
        pattern.AddEvent(event);
    }
    return true;
}

} // namespace

// Hits

// Rounded to the nearest tick, or a third of a beat would come back a tick early.
int32_t DrumEvent::StartTicks(int32_t barLength, int32_t beats) const
{
    // With 480 ticks to the beat, tick 640 is stored as beat 1 and fraction 333. That gives 639.84
    // here, which would be cut to 639 without the added half.
    return Bounded<int32_t>((BeatLength(barLength, beats) * (beat * WholeBeat + fraction) + WholeBeat / 2) / WholeBeat);
}

int32_t DrumEvent::DurationTicks(int32_t barLength, int32_t beats) const
{
    // A very short hit still lasts one tick.
    return std::max(Bounded<int32_t>((BeatLength(barLength, beats) * duration + WholeBeat / 2) / WholeBeat), 1);
}

void DrumEvent::SetFromTicks(int32_t offset, int32_t length, int32_t barLength, int32_t beats)
{
    // The offset counts from the start of the hit's bar; the bar itself isn't set here. At 480
    // ticks to the beat, offset 760 becomes beat 1 and fraction 583.
    const int64_t beatLength = BeatLength(barLength, beats);
    beat = Bounded<uint8_t>(offset / beatLength);
    fraction = Bounded<uint16_t>(offset % beatLength * WholeBeat / beatLength);
    duration = Bounded<uint16_t>(length * WholeBeat / beatLength);
}

// The library

CString DrumPatternFolder(DrumSource source)
{
    // Runs once, at the first call for any source, since the resource path can't be read before it
    // is registered.
    static const bool registered = (RegisterDrumPatterns(), true);
    if (source == DrumSource::BuiltIn && registered)
        return ":/drum_patterns";
    return source == DrumSource::User ? AppDataFilePath(FolderName) : AppFolderFilePath(FolderName);
}

std::vector<CString> ListDrumPatterns(DrumSource source)
{
    const QStringList files =
        QDir(DrumPatternFolder(source).ToQString())
            .entryList({QStringLiteral("*") + QLatin1String(Extension)}, QDir::Files | QDir::CaseSensitive);
    std::vector<CString> names;
    for (const QString& file : files)
        names.emplace_back(QFileInfo(file).completeBaseName());
    return names;
}

CString DrumStyleName(int style)
{
    // ReadPattern takes any style number from a file, so it may be beyond the table.
    const bool isKnown = style >= 0 && style < DrumStyleCount;
    return QCoreApplication::translate(NameContext,
                                       isKnown ? StyleNames[style] : QT_TRANSLATE_NOOP("DrumPattern", "Unknown"));
}

// Qt gives the text back unchanged when it has no translation, so users' own names appear as they
// are.
CString ShownDrumPatternName(const CString& name) { return QCoreApplication::translate(NameContext, name); }

// A pattern

void CDrumData::AddEvent(const DrumEvent& event)
{
    events.push_back(event);
    // Keeps every hit within the pattern: one in bar 3 makes it at least 4 bars long. The numbers
    // only ever grow.
    EnsureBars(event.bar + 1);
    beatsPerBar = std::max<uint16_t>(beatsPerBar, event.beat + 1);
}

void CDrumData::EnsureBars(int count) { barCount = std::max(barCount, Bounded<uint16_t>(count)); }

std::vector<DrumEvent> CDrumData::GetEventsOfMeasure(int32_t measure) const
{
    // The pattern repeats from its first measure on: with 2 bars from measure 4, measure 7 plays
    // bar 1. The measure must not lie before the first one, because the difference is unsigned.
    const uint32_t bar = (static_cast<uint32_t>(measure) - firstMeasure) % barCount;
    std::vector<DrumEvent> found;
    std::copy_if(events.begin(), events.end(), std::back_inserter(found),
                 [&](auto& event) { return event.bar == bar; });
    return found;
}

CString CDrumData::FormatRange(int firstNumber) const
{
    CString text;
    // Without this case, adding to the largest number would overflow.
    if (lastMeasure == ToTheEnd)
        text.Format("%3d - ...\t", firstMeasure + firstNumber);
    else
        text.Format("%3d - %-3d\t", firstMeasure + firstNumber, lastMeasure + firstNumber);
    return text + ShownDrumPatternName(name);
}

// Its file

bool CDrumData::IsValidName(const CString& name)
{
    // The name becomes part of a path in SourcePath, so it must not lead to another folder.
    // Unsigned letters keep bytes from 0x80 up from counting as control characters.
    const std::string text = name.ToStdString();
    const auto isForbidden = [](unsigned char letter) {
        return letter < ' ' || letter == 0x7F || letter == '/' || letter == '\\';
    };
    return !text.empty() && text != "." && text != ".." && std::none_of(text.begin(), text.end(), isForbidden);
}

CString CDrumData::SourcePath(DrumSource source) const
{
    return IsValidName(name) ? DrumPatternFolder(source) + "/" + name + Extension : CString();
}

bool CDrumData::FileExists(DrumSource source) const { return QFileInfo(SourcePath(source).ToQString()).isFile(); }

bool CDrumData::Load()
{
    // ReadPattern only adds hits, so the old ones have to go first. They are gone even when
    // loading fails.
    events.clear();
    for (const DrumSource source : DrumSources) {
        // The first file that opens decides: if its content is refused, the other sources aren't
        // tried.
        if (QFile file(SourcePath(source).ToQString()); FileExists(source) && file.open(QIODevice::ReadOnly))
            return ReadPattern(file, *this);
    }
    // A pattern without a file counts as loaded, with no hits.
    return true;
}

bool CDrumData::Save() const
{
    // Replaces the old file only on commit, so one that fails before that leaves it as it was.
    QSaveFile file(SourcePath(DrumSource::User).ToQString());
    if (!IsValidName(name) || !QDir().mkpath(DrumPatternFolder(DrumSource::User).ToQString()) ||
        !file.open(QIODevice::WriteOnly))
        return false;
    QDataStream stream(&file);
    stream.setByteOrder(QDataStream::LittleEndian);
    // The order and the widths must match ReadPattern; the count is cast because size_t differs
    // between platforms.
    stream << FileTag << FileVersion << style << beatsPerBar << barCount << static_cast<uint32_t>(events.size());
    for (const DrumEvent& event : events)
        stream << event.bar << event.beat << event.fraction << event.key << event.duration << event.velocity;
    return file.flush() && file.commit();
}

} // namespace vx
