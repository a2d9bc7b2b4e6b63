// The fields of each kind of symbol in old files, version by version.

#include "Score/Files/Old/OldEnfRecord.h"

#include "Framework/IO/EnfInStream.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

using namespace old_tags;

// Stands in for the voice of a record that has no such field.
constexpr int32_t AllVoices = -1;

/// Rounds halves up, but a negative number always toward zero.
int32_t RoundAsOldFiles(double value)
{
    // The cast cuts toward zero, so for a negative number the difference is 0 or less and nothing
    // is added: 2.5 gives 3, but -2.7 gives -2.
    const auto whole = static_cast<int32_t>(value);
    return value - whole >= 0.5 ? whole + 1 : whole;
}

/// Returns how far from the ends toward the apex the control points lie: the longer the arc, the flatter.
double ShareOfApex(double length, bool tie)
{
    // A slur up to 260 long gets one half, and one of 520 gets 130 / 520 = 0.25.
    if (!tie)
        return std::min(130 / length, 0.5);
    // A tie of 140 or less gets the limit of 0.6, and one of 1400 or more keeps 140 / length. In
    // between the share is pressed together: a length of 280 gives 0.5, and from that 0.4 * 0.4 /
    // 0.9 + 0.1, about 0.28.
    const double share = 140 / length;
    return std::min(share > 0.1 && share < 1 ? (share - 0.1) * 0.4 / 0.9 + 0.1 : share, 0.6);
}

/// The earliest versions kept only the two ends of an arc, and told its side by their place in the box.
std::array<CPoint, 4> ArcBetween(CPoint p, CPoint q, const CRect& box, bool tie)
{
    // As y grows downwards, an end on the upper edge of the box means that the arc hangs below its
    // ends.
    const bool over = p.y == box.top || q.y == box.top;
    CPoint nearP;
    CPoint nearQ;
    // Equal ends have no direction, and so no apex between them.
    if (p != q) {
        // Measures from whichever end makes dx 0 or less for an arc below and 0 or more for one
        // above. The sign of dx then puts the apex on the right side, however the two ends are
        // stored.
        const bool fromP = over ? p.x >= q.x : p.x <= q.x;
        const double dx = fromP ? q.x - p.x : p.x - q.x;
        const double dy = fromP ? q.y - p.y : p.y - q.y;
        // The apex lies off the middle by 0.4 of the chord, at a right angle to it. Ends at (0,
        // 10) and (100, 10) with the box top at 10 give dx = -100 and the apex (50, 50).
        const CPoint apex((p.x + q.x) / 2 + RoundAsOldFiles(0.4 * dy), (p.y + q.y) / 2 - RoundAsOldFiles(0.4 * dx));
        const double share = ShareOfApex(std::hypot(dx, dy), tie);
        const auto towardApex = [&](CPoint end) {
            return CPoint(static_cast<int32_t>((apex.x - end.x) * share + end.x),
                          static_cast<int32_t>((apex.y - end.y) * share + end.y));
        };
        nearP = towardApex(p);
        nearQ = towardApex(q);
    }
    return over ? std::array{p, nearP, nearQ, q} : std::array{q, nearQ, nearP, p};
}

// Fills one record in the order of its fields in the file. Where the stream stands afterwards
// follows from the bytes read and skipped alone, so a wrong width or version limit shifts whatever
// is read next.
class RecordReader
{
public:
    RecordReader(OldEnfRecord& record, CEnfInStream& stream, int resolution)
        : record(record), stream(stream), version(stream.GetVersion()), resolution(resolution)
    {}

    int ReadHead()
    {
        constexpr uint8_t HiddenFlag = 2;
        record.tag = stream.Read<RecordTag>();
        int share = Byte();
        if (version >= 285) {
            record.hidden = (Byte() & HiddenFlag) != 0;
            record.offset = Length();
        }
        else {
            share &= 0x7F;
            record.offset = Byte();
        }
        // The low byte of a tag is its last character. For "bea~" no box is read, and the four
        // lengths stay as they were.
        const char last = static_cast<char>(record.tag);
        if (last != '^' && last != '~') {
            for (auto* side : {&record.box.left, &record.box.top, &record.box.right, &record.box.bottom})
                *side = Length();
        }
        return share;
    }

    // Each of the four methods passes over tags that it has no case for, and no tag has a case in
    // two of them. So at most one of them reads, and an unknown tag has no body.
    void ReadBody()
    {
        ReadSignature();
        ReadChord();
        ReadSpanner();
        ReadSign();
    }

private:
    uint8_t Byte() { return stream.Read<uint8_t>(); }
    uint16_t Word() { return stream.Read<uint16_t>(); }
    int32_t Length() { return ScaleOldLength(stream.Read<int16_t>(), resolution); }
    // With present false the stream stays where it is, which lets a field of some versions take
    // one line with its condition.
    void Skip(size_t bytes, bool present = true) { stream.SetPosition(stream.GetPosition() + (present ? bytes : 0)); }
    void ReadVoice(bool present) { record.voice = present ? stream.Read<int16_t>() : AllVoices; }

    void ReadSignature()
    {
        constexpr uint8_t SharpCode = 16;
        switch (record.tag) {
        case Barline:
            Skip(4);
            record.kind = Byte();
            Skip(1);
            record.first = Byte();
            record.second = Byte();
            break;
        case Ending:
        case EndingRest:
            Skip(3);
            break;
        case KeySignature:
            Skip(4);
            record.kind = Byte() == SharpCode ? CKeySignatureChunk::Sharps : CKeySignatureChunk::Flats;
            record.count = Byte();
            Skip(1);
            break;
        case TimeSignature:
            Skip(2);
            record.first = Byte();
            record.second = Byte();
            break;
        }
    }

    void ReadChord()
    {
        switch (record.tag) {
        case Event:
        case GraceEvent:
            Skip(6);
            // A reference of 0 means no text: FindTextEntry turns down whatever is less than 4.
            record.textReference = version >= 266 ? Word() : 0;
            break;
        case Stem:
            ReadStem();
            break;
        case Note:
            Skip(1);
            // The byte is stored with 0x80 added: 0x80 gives ReferenceStep itself, 0x7E gives
            // ReferenceStep - 2.
            record.step = ReferenceStep + Byte() - 0x80;
            Skip(2);
            record.kind = Byte();
            Skip(version < 290 ? 1 : 2);
            Skip(2, version >= 274);
            break;
        case Arpeggio:
            record.link = Word();
            Skip(2);
            record.kind = Byte();
            record.spread = version >= 299 ? Byte() : 0;
            break;
        }
    }

    // Rests come as stems too, so this also reads their duration, dots and voice. The body has
    // grown with the versions: 9 bytes in version 272, 20 in version 300.
    void ReadStem()
    {
        record.durationCode = Byte();
        record.dots = Byte();
        record.stemFlags = Byte();
        record.voice = Byte();
        Skip(1);
        // Before version 273 there is only the first byte of marks. The other five stay 0, which
        // means that those marks are absent.
        for (size_t i = 0; i < (version < 273 ? 1 : record.articulations.size()); ++i)
            record.articulations[i] = Byte();
        Skip(2, version < 273);
        Skip(3, version > 288);
        Skip(1);
        Skip(1, version > 292);
        Skip(4, version >= 296);
    }

    void ReadSpanner()
    {
        switch (record.tag) {
        case Beam:
        case BeamStem:
            record.link = Word();
            Skip(2);
            Skip(4, record.tag == Beam && version >= 280);
            break;
        case Slur:
        case SlurRest:
            ReadArc(false);
            break;
        case Tie:
        case TieEnd:
            ReadArc(true);
            break;
        case Tuplet:
            record.link = Word();
            Skip(version > 279 ? 6 : 2);
            record.first = Byte();
            record.second = Byte();
            Skip(4);
            break;
        case TupletEvent:
            record.link = Word();
            Skip(6);
            break;
        case Hairpin:
        case HairpinRest:
        case Trill:
        case TrillRest:
            record.link = Word();
            record.kind = Byte();
            // The extra byte came to trills with version 292 and to both hairpin tags with 290; a
            // continued trill has none.
            Skip(1, record.tag == Trill ? version >= 292 : record.tag != TrillRest && version >= 290);
            ReadVoice(version > 290);
            break;
        case Accelerando:
        case Crescendo:
        case OctaveLine:
        case Ritenuto:
            record.link = Word();
            Skip(2);
            record.kind = version < 278 ? Byte() : Word();
            ReadEndOfLine(record.tag);
            break;
        case AccelerandoStep:
            return ReadStepOfLine(Accelerando);
        case CrescendoStep:
            return ReadStepOfLine(Crescendo);
        case OctaveLineStep:
            return ReadStepOfLine(OctaveLine);
        case RitenutoStep:
            return ReadStepOfLine(Ritenuto);
        case PedalLine:
            record.link = Word();
            record.count = version < 275 ? Byte() : Word();
            record.kind = Byte();
            break;
        case PedalStep:
        case PedalLineEvent:
            ReadPedalStep();
            break;
        }
    }

    void ReadArc(bool tie)
    {
        record.link = Word();
        Skip(1);
        for (CPoint& point : record.curve) {
            point.x = Length();
            point.y = Length();
        }
        Skip(4);
        ReadVoice(version >= (tie ? 294 : 291));
        Skip(1, !tie && version >= 295);
        // Four points are read in any version, but here only the last two count, as the ends. The
        // box is known by now, because ReadHead comes first.
        if (version < 266)
            record.curve = ArcBetween(record.curve[2], record.curve[3], record.box, tie);
    }

    // Before the common end come 7 bytes up to version 277, 6 up to 283, and 8 from 284 on.
    void ReadStepOfLine(RecordTag line)
    {
        Skip(6);
        Skip(1, version < 278);
        Skip(2, version > 283);
        ReadEndOfLine(line);
    }

    /// A word with a line behind it ends in the same fields as the steps of that line.
    void ReadEndOfLine(RecordTag line)
    {
        // The line's own tag decides here, not that of the step. Accelerando and ritenuto have no
        // voice in any version and get AllVoices.
        Skip(2, (line == Accelerando || line == Crescendo) && version > 289);
        Skip(2, line == Ritenuto && version > 296);
        ReadVoice((line == Crescendo || line == OctaveLine) && version > 290);
    }

    void ReadPedalStep()
    {
        // The offset moved from the end of the record to its front with version 275.
        if (version >= 275)
            record.stepOffset = Length();
        record.link = Word();
        record.count = version < 275 ? Byte() : Word();
        record.kind = Byte();
        if (version < 275) {
            record.stepOffset = Length();
            // In these versions both pedal tags have the same fields and become one kind. Later a
            // PedalLineEvent keeps its tag, for which the converter has no case.
            record.tag = PedalStep;
        }
    }

    void ReadSign()
    {
        switch (record.tag) {
        case Bowing:
        case Breath:
        case Pedal:
        case Rehearsal:
            record.kind = Byte();
            break;
        case Clef:
        case Dynamic:
        case Jump:
        case TempoWord:
            record.kind = Byte();
            Skip(1);
            Skip(4, record.tag == TempoWord && version >= 290);
            break;
        case TempoMark:
            record.kind = Word();
            record.count = Word();
            break;
        case GuitarChord:
            record.chord.Read(stream);
            break;
        case Text:
            record.textReference = Word();
            Skip(2);
            break;
        }
    }

    OldEnfRecord& record;
    CEnfInStream& stream;
    const uint16_t version;
    const int resolution;
};

} // namespace

int32_t ScaleOldLength(int32_t dots, int resolution)
{
    constexpr int32_t Longest = 10'000'000; // 28 metres; sums of what a damaged file states stay far from an overflow
    // Multiplying first keeps the loss from the division below one unit; as many dots as the
    // resolution give exactly UnitsPerInch.
    return std::clamp(dots * UnitsPerInch / resolution, -Longest, Longest);
}

// Fields that the kind or version lacks are not reset, so the record must be a new one.
int OldEnfRecord::Read(CEnfInStream& stream, int resolution)
{
    RecordReader reader(*this, stream, resolution);
    const int share = reader.ReadHead();
    reader.ReadBody();
    return share;
}

} // namespace vx
