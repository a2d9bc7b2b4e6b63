#pragma once

#include "Framework/Core/String.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Files/Old/OldEnfRecord.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vx {

class CArpeggioChunk;
class CBeamChunkData;
class CLongPedalChunkData;
class CNoteChunk;
class CScoreDocument;
class CStemChunk;
class CTieChunkData;
class CVerticalEventChunk;

/// One staff of one printed line of an old file.
struct OldStaffBlock
{
    int32_t width = 0;
    std::vector<OldEnfRecord> records; ///< The last one is the staff's end.
    std::string texts;                 ///< What its texts and lyrics refer to.
};

/// Texts of old files are UTF-8 where they are valid as that, and ISO 8859-1 otherwise.
CString DecodeOldText(std::string_view bytes);
/// Before version 298 the user's own text styles came right behind the one for lyrics.
int32_t IndexOfOldStyle(int32_t number, uint16_t version);

/// Makes elements of the symbols of one part of an old file. A symbol may belong to one in an earlier staff or line, so
/// nothing that it has made may be deleted while it lives. One whose chord or spanner is missing makes nothing.
class OldSymbolConverter
{
public:
    OldSymbolConverter(CScoreDocument& document, uint16_t version) : document(document), version(version) {}

    /// The measures are those of the staff in this line, at least one.
    void ConvertStaffBlock(const OldStaffBlock& block, const std::vector<CMeasure*>& measures, int32_t staffSpace);

private:
    /// A measure of the line, and where it lies.
    struct Column
    {
        CMeasure* measure;
        int64_t left;
        int64_t right;
        int64_t startArea = 0; ///< The room of its clef and signatures.
    };
    struct PedalLine
    {
        CLongPedalChunkData* line;
        int32_t stepCount;
        int32_t left;
    };

    void Convert(const OldEnfRecord& record);

    // From the page to the score
    Column& ColumnAt(int64_t x);
    MeasurePosition PlaceOf(int64_t x);
    int32_t HeightOf(int32_t y) const;

    template <class Object, class... Arguments>
    std::unique_ptr<Object> Make(Arguments... arguments);
    template <class Chunk, class... Arguments>
    Chunk& AddElement(MeasurePosition place, Arguments... arguments);
    template <class Spanner, class... Arguments>
    Spanner& AddSpanner(const OldEnfRecord& record, Arguments... arguments);
    CLongChunkEnd& AddMarker(CLongChunkData& spanner, RecordTag tag, MeasurePosition place);

    // Signatures and single signs
    void AddClef(const OldEnfRecord& record);
    Column& MakeRoomForSignature(const OldEnfRecord& record);
    void AddKeySignature(const OldEnfRecord& record);
    void AddTimeSignature(const OldEnfRecord& record);
    void AddJump(const OldEnfRecord& record);
    template <class Sign, class... Arguments>
    Sign& AddSign(const OldEnfRecord& record, int32_t x, Arguments... arguments);
    void AddText(const OldEnfRecord& record);

    // Chords, and what hangs on them
    void AddEvent(const OldEnfRecord& record);
    void AddRest(const OldEnfRecord& record);
    void AddStem(const OldEnfRecord& record);
    void AttachToEvent(std::unique_ptr<CDurationChunk> chunk, const OldEnfRecord& record);
    void AddArpeggio(const OldEnfRecord& record);
    void AddToBeam(const OldEnfRecord& record);
    void BeginTie(const OldEnfRecord& record);
    void EndTie(const OldEnfRecord& record);
    void BeginTuplet(const OldEnfRecord& record);
    void ExtendTuplet(const OldEnfRecord& record);

    // Spanners that lie where their boxes do
    template <class Spanner, class... Arguments>
    Spanner& AddLine(const OldEnfRecord& record, int32_t y, Arguments... arguments);
    void AddSlur(const OldEnfRecord& record);
    void AddPedalLine(const OldEnfRecord& record);
    void AddPedalStep(const OldEnfRecord& record);

    CScoreDocument& document;
    const uint16_t version;

    // Of the staff block
    std::vector<Column> columns;
    std::string_view texts;
    int32_t staffSpace = 1;

    // The latest ones, or null
    CVerticalEventChunk* event = nullptr;
    CStemChunk* stem = nullptr;
    CNoteChunk* note = nullptr;
    int32_t stemEnd = 0; ///< The height of that stem's end.

    // By the link numbers of their records
    std::map<int32_t, CBeamChunkData*> beams;
    std::map<int32_t, CTieChunkData*> ties;
    std::map<int32_t, CLongChunkEnd*> tupletEnds;
    std::map<int32_t, CArpeggioChunk*> arpeggios;
    std::map<int32_t, PedalLine> pedalLines;
};

} // namespace vx
