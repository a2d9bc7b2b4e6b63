/*
 * Turns the tagged records of a score file into objects and ranks the tags. ReadChunkList walks
 * through the records: MakeScoreObject picks the class by the tag, the new object reads its own
 * body, and LoadedObjects then takes it over. A record with an unknown tag is passed over and
 * counted, so the rest of the list can still be read. The two tables behind this, from tags to
 * classes and from tags to their order, are built at their first use and only read afterwards.
 */
#include "Framework/IO/EnfInStream.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/BreathChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/OssiaChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

using MakeObject = std::unique_ptr<CScoreObject> (*)(int32_t id, RecordTag tag);

// Gives every class a maker with the same signature, so that plain function pointers can stand in
// the table. The tag is ignored because the class already implies it.
template <class T>
std::unique_ptr<CScoreObject> Make(int32_t id, RecordTag)
{
    return std::make_unique<T>(id);
}

// One class serves for all the markers, so the object has to be told which tag it was made for.
std::unique_ptr<CScoreObject> MakeMarker(int32_t id, RecordTag tag) { return std::make_unique<CLongChunkEnd>(id, tag); }

// A class can be loaded only if its tag has an entry here. Without one, MakeScoreObject returns
// null and ReadChunkList skips the record.
std::map<RecordTag, MakeObject> BuildClasses()
{
    std::map<RecordTag, MakeObject> classes = {
        {tags::Part, Make<CPart>},
        {tags::Staff, Make<CStaff>},
        {tags::Bar, Make<CSystem>},
        {tags::Measure, Make<CMeasure>},

        {tags::Barline, Make<CBarlineChunk>},
        {tags::Jump, Make<CJumpChunk>},
        {tags::KeySignature, Make<CKeySignatureChunk>},
        {tags::TimeSignature, Make<CTimeSignatureChunk>},

        {tags::Clef, Make<CClefChunk>},
        {tags::Breath, Make<CBreathChunk>},
        {tags::Dynamic, Make<CDynaSymbolChunk>},
        {tags::Expression, Make<CExpressionChunk>},
        {tags::Rehearsal, Make<CRehearsalChunk>},
        {tags::GuitarChord, Make<CGuitarChordChunk>},
        {tags::Pedal, Make<CPedalChunk>},
        {tags::PedalStep, Make<CLongPedalStepChunk>},
        {tags::TempoMark, Make<CTempoMarkChunk>},
        {tags::TempoRubato, Make<CTempoRubatoChunk>},
        {tags::TempoSymbol, Make<CTempoSymbolChunk>},
        {tags::Text, Make<CTextChunk>},

        {tags::VerticalEvent, Make<CVerticalEventChunk>},
        {tags::Arpeggio, Make<CArpeggioChunk>},
        {tags::Stem, Make<CStemChunk>},
        {tags::Note, Make<CNoteChunk>},
        {tags::Rest, Make<CRestChunk>},
        {tags::TabulatureStem, Make<CTabulatureStemChunk>},
        {tags::TabulatureNote, Make<CTabulatureNoteChunk>},

        {tags::PitchBend, Make<CPitchBendChunk>},
        {tags::ChannelPressure, Make<CChanPressureChunk>},
        {tags::KeyPressure, Make<CKeyPressureChunk>},
        {tags::ControlEvent, Make<CControlEvChunk>},
        {tags::MetaEvent, Make<CMetaEvChunk>},
        {tags::ProgramChange, Make<CProgramChangeChunk>},
        {tags::SysExEvent, Make<CSysExEvChunk>},

        {tags::Accelerando, Make<CAccelerandoChunkData>},
        {tags::OctaveLine, Make<CAll8ChunkData>},
        {tags::Beam, Make<CBeamChunkData>},
        {tags::Crescendo, Make<CCrescendoChunkData>},
        {tags::Hairpin, Make<CHairpinChunkData>},
        {tags::Glissando, Make<CGlissChunkData>},
        {tags::Ossia, Make<COssiaChunkData>},
        {tags::PedalLine, Make<CLongPedalChunkData>},
        {tags::Slur, Make<CSlurChunkData>},
        {tags::Tie, Make<CTieChunkData>},
        {tags::Tremolo, Make<CLongTremoloChunkData>},
        {tags::Trill, Make<CTrillChunkData>},
        {tags::Tuplet, Make<CTupletChunkData>},
    };
    // These spanners also have records that mark their start and end. Their tags are derived from
    // the spanner's own, so a new spanner of this sort needs an entry above and its tag in this
    // list.
    for (const RecordTag marked : {tags::Accelerando, tags::OctaveLine, tags::Crescendo, tags::Hairpin, tags::Ossia,
                                   tags::Slur, tags::Trill, tags::Tuplet}) {
        classes[StartMarkerTag(marked)] = MakeMarker;
        classes[EndMarkerTag(marked)] = MakeMarker;
    }
    return classes;
}

/// The order of the tags, with their numbers where those do not simply go on.
struct TagGroup
{
    // The number of the first tag in the group. The others follow from it.
    int32_t first;
    const char* tags; ///< "=" after a tag: the next one has the same number
};
// The first group runs from 0 to 17, with stem and tstm both 7, and note and tnot both 9. The
// second ends at 37 and the third begins at 42, so 38 to 41 belong to no tag. Inserting a tag
// moves all that follow in its group, which may then run into the next group's numbers.
constexpr TagGroup TagOrder[] = {
    {0, "scor part staf syst brln meas vert stem=tstm rest note=tnot clef bea~ bea- temp dyns pedl brth fing"},
    {18, "slu~ slu- slu[ slu] tie~ tie- gli~ gli- dyn~ dyn- dyn[ dyn] cre~ cre- cre[ cre] acc~ acc- acc[ acc]"},
    {42, "al8~ al8- al8[ al8] tri~ tri- tri[ tri] tup~ tup- tup[ tup] ped~ ped- ped^ oss~ oss- oss[ oss]"},
    {61, "guch tmsg kysg repe arpg text chpr kepr ctrl bend meta sysx expr tre- tre~ pchg pdv~ lpv~"},
};

std::map<RecordTag, int32_t> BuildTagOrder()
{
    std::map<RecordTag, int32_t> order;
    for (const TagGroup& group : TagOrder) {
        int32_t number = group.first;
        // Each tag takes four letters and one separator, hence the step of 5. A doubled space or a
        // shorter tag would put all later tags of the group out of step.
        for (const char* letters = group.tags;; letters += 5) {
            // The closing 0 is added here because inside the group a tag is followed by a
            // separator and not by an end of its own.
            order[MakeTag({letters[0], letters[1], letters[2], letters[3], 0})] = number;
            if (letters[4] == 0)
                break;
            // Only a space moves the number on. After "=" it stays, so "stem=tstm rest" gives 7, 7
            // and 8.
            if (letters[4] == ' ')
                ++number;
        }
    }
    return order;
}

} // namespace

int32_t GetTagOrder(RecordTag tag)
{
    static const std::map<RecordTag, int32_t> order = BuildTagOrder();
    const auto found = order.find(tag);
    return found == order.end() ? static_cast<int32_t>(order.size()) : found->second;
}

// Returns null for a tag without a class, which the caller has to check. The maker gets the tag as
// well as the id, for the sake of the markers.
std::unique_ptr<CScoreObject> MakeScoreObject(RecordTag tag, int32_t id)
{
    static const std::map<RecordTag, MakeObject> classes = BuildClasses();
    const auto found = classes.find(tag);
    return found == classes.end() ? nullptr : found->second(id, tag);
}

// The end is a position in the stream, not a length. Objects read before a failure stay in loaded,
// even though the result is then false.
bool ReadChunkList(LoadedObjects& loaded, CEnfInStream& stream, size_t end)
{
    // A record that is shorter than its fields is read on into the next ones. Thousands of them could each bring a
    // large part of the file into memory once more.
    size_t readTwice = 0;
    CEnfInStream::Record record;
    while (stream.GetPosition() < end && stream.BeginRecord(record)) {
        if (std::unique_ptr<CScoreObject> object = MakeScoreObject(record.tag, static_cast<int32_t>(record.id))) {
            // The body is read while the object is still owned here. After Add the pointer is
            // empty.
            object->ReadBody(stream);
            loaded.Add(std::move(object));
        }
        else if (stream.context != nullptr) {
            // The context is optional. Without one, unknown records are skipped uncounted.
            ++stream.context->skippedRecords;
        }
        // The position has to be noted before EndRecord, which moves the stream to where the
        // record ends.
        const size_t readUpTo = stream.GetPosition();
        stream.EndRecord(record);
        // If a body was read up to 140 and its record ends at 120, 20 bytes will be read again. If
        // the record ends at 150, the minimum makes the difference 0, where a plain subtraction
        // would wrap around to a huge number.
        readTwice += readUpTo - std::min(readUpTo, stream.GetPosition());
        // A few short records are tolerated. Reading fails only once the bytes read twice add up
        // to more than the whole stream.
        if (readTwice > stream.GetSize())
            stream.Fail();
    }
    return !stream.HasFailed();
}

} // namespace vx
