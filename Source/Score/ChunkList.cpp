#include "Framework/IO/EnfInStream.h"
#include "Score/Chunks/BarlineChunk.h"
#include "Score/Chunks/ClefChunk.h"
#include "Score/Chunks/JumpChunk.h"
#include "Score/Chunks/KeySignatureChunk.h"
#include "Score/Chunks/TimeSignatureChunk.h"
#include "Score/EnfReadContext.h"
#include "Score/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <map>

namespace vx {

namespace {

using MakeObject = std::unique_ptr<CScoreObject> (*)(int32_t id);

template <class T>
std::unique_ptr<CScoreObject> Make(int32_t id)
{
    return std::make_unique<T>(id);
}

const std::map<RecordTag, MakeObject>& GetClasses()
{
    static const std::map<RecordTag, MakeObject> classes = {
        {tags::Part, Make<CPart>},
        {tags::Staff, Make<CStaff>},
        {tags::Bar, Make<CSystem>},
        {tags::Barline, Make<CBarlineChunk>},
        {tags::Jump, Make<CJumpChunk>},
        {tags::Measure, Make<CMeasure>},
        {tags::Clef, Make<CClefChunk>},
        {tags::KeySignature, Make<CKeySignatureChunk>},
        {tags::TimeSignature, Make<CTimeSignatureChunk>},
    };
    return classes;
}

/// The order of the tags, with their numbers where those do not simply go on.
struct TagGroup
{
    int32_t first;
    const char* tags; ///< "=" after a tag: the next one has the same number
};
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
        for (const char* letters = group.tags;; letters += 5) {
            order[MakeTag({letters[0], letters[1], letters[2], letters[3], 0})] = number;
            if (letters[4] == 0)
                break;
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

bool ReadChunkList(LoadedObjects& loaded, CEnfInStream& stream)
{
    CEnfInStream::Record record;
    while (stream.BeginRecord(record)) {
        const auto found = GetClasses().find(record.tag);
        if (found != GetClasses().end()) {
            std::unique_ptr<CScoreObject> object = found->second(static_cast<int32_t>(record.id));
            object->ReadBody(stream);
            loaded.Add(std::move(object));
        }
        else if (stream.context != nullptr) {
            ++stream.context->skippedRecords;
        }
        stream.EndRecord(record);
    }
    return !stream.HasFailed();
}

} // namespace vx
