#pragma once

#include "Framework/Core/String.h"
#include "IO/Xml/VXXmlWriter.h"
#include "Score/Edits/PageTexts.h"
#include "Score/ScoreUnits.h"
#include "Score/SourceHeadings.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

class CArpeggioChunk;
class CBarlineChunk;
class CClefChunk;
class CDurationChunk;
class CGuitarChordChunk;
class CKeySignatureChunk;
class CLongChunkData;
class CLongPedalStepChunk;
class CMeasure;
class CMeasureChunk;
class CMidiInstrument;
class CNoteBaseChunk;
class CNoteChunk;
class CPart;
class CProgressInterface;
class CScore;
class CSlurChunkData;
class CStaff;
class CStemChunk;
class CSystem;
class CTempoMarkChunk;
class CTempoSymbolChunk;
class CTextChunk;
class CTimeSignatureChunk;
class CTupletChunkData;
class CVerticalEventChunk;
class ScorePage;
class SystemLine;
struct PageFormat;

/// Numbers the open spanners of one kind, of which MusicXML tells six apart. All three return 0 for "none".
class SpannerNumberPool
{
public:
    int Allocate(int32_t id);
    int Find(int32_t id) const;
    int Release(int32_t id);
    /// For either end of a spanner, in the order in which they are written; both get the same number. Does nothing for
    /// the last one when the first was not numbered.
    int NumberEnd(int32_t id, bool isFirst);
    static constexpr size_t Size = 6;

private:
    std::array<int32_t, Size> ids = {};
};

/// Writes one part of a score as a MusicXML 2.0 file. Staves under one brace become one MusicXML part; ossias are left
/// out. An exporter writes one file.
class MusicXMLExporter
{
public:
    MusicXMLExporter(CScore& score, const CString& path); ///< Paginates what needs it.

    /// When the score has several parts, the name of the file gets "_part" and the part's number. Throws a
    /// CFileException when it cannot be written; an older file is whole then.
    void Write(CProgressInterface& progress, size_t partIndex);

    static std::vector<CString> ListFiles(const CScore& score, const CString& path); ///< One for each part.
    /// Returns false when there are no parts.
    static bool WriteAllParts(CScore& score, const CString& path, CProgressInterface& progress);

private:
    static constexpr int VoiceCount = VoicesOfStaff;

    /// One MusicXML part.
    struct ExportPart
    {
        CString id;
        std::vector<CStaff*> staves;
        std::map<const CMidiInstrument*, CString> instrumentIds; ///< As the part list declares them.
    };

    /// What lasts while one MusicXML part is written.
    struct PartState
    {
        const ExportPart* part = nullptr;
        bool isFirst = false; ///< It also has what stands over all parts: other programs would show it at each.
        bool namesInstruments = false; ///< Its notes say which instrument plays them.
        bool showsTempoNumbers = false;
        SpannerNumberPool tuplets, slurs, glissandi, trills, octaveShifts, wedges, dashes;
    };

    /// Where the voices of one staff stand in a measure, in divisions.
    struct VoiceTimes
    {
        std::array<int64_t, VoiceCount> ends = {};
        int64_t lastOnset = -1; ///< Of the last event with more than long rests.
        int64_t lastShortest = 0;

        int64_t FindOnset(const CVerticalEventChunk& event) const;
    };

    /// When an event of the measure begins, in divisions.
    struct EventTime
    {
        const CVerticalEventChunk* event;
        int64_t onset;
    };

    /// A text at the head or at the foot of a page.
    struct PageText
    {
        const ScorePage* page;
        bool isFoot;
        PlacedText placed;
    };

    /// A note, chord or rest of one voice. A length of 0 stands for a grace note.
    struct VoiceEntry
    {
        const CDurationChunk* chunk;
        EventTime event;
        int64_t start;
        int64_t length;
        bool isFirst; ///< in its event
    };
    using VoiceOrder = std::array<int, VoiceCount>;

    /// Where a sign goes: before an event, or null for the end of the measure. It may be moved from there.
    struct SignPlace
    {
        const CVerticalEventChunk* event;
        int64_t offset;
    };
    using SignMap = std::multimap<const CVerticalEventChunk*, std::pair<const CMeasureChunk*, int64_t>>;

    // The frame: MusicXMLExporter.cpp
    void WriteHeader(const CPart& part, const std::vector<ExportPart>& parts);
    void WritePartList(std::vector<ExportPart>& parts);
    void WriteVoiceInstruments(ExportPart& part);
    void WriteDrumInstruments(const ExportPart& part);
    void WritePart(const ExportPart& part);
    void WriteMeasure(const CSystem& bar);
    void WriteStaffContents(const CMeasure& measure);
    void WriteRepeatedNotes(const CMeasure& model);
    void WriteSignAt(const SignMap& signs, const CMeasureChunk& sign, SignPlace place, int64_t time);
    void WriteSign(const CMeasureChunk& sign, int32_t position);
    bool IsToldAlready(const CMeasureChunk& sign, int32_t tempo) const;
    SignMap PlaceSigns(const CMeasure& measure);
    SignPlace FindPlace(const CMeasureChunk& sign) const;
    SignPlace FindPlaceOfTime(int32_t time) const;
    const CVerticalEventChunk* FindEventOfOtherStaff(const CMeasureChunk& sign) const;
    bool AnyoneBeginsNoteAt(const CSystem& bar, int64_t time) const; ///< in divisions
    int64_t FindEndOverRest(const CMeasureChunk& sign) const;
    void WriteForwardBackup(int64_t target); ///< Goes to that time of the measure.
    int64_t GetBarLength(const CSystem& bar) const;
    std::vector<const CMeasure*> GetMeasures(const CSystem& bar) const; ///< Of the staves that are being written.
    int GetStaffCount() const { return static_cast<int>(current.part->staves.size()); }
    std::optional<int> GetStaffNumber(int index) const; ///< Nothing in a part of one staff.

    // Notes: ExportNotes.cpp
    void TimeEvents(const CMeasure& measure);
    void TimeVoices(const CVerticalEventChunk& event);
    void OrderVoices();
    bool IsWrittenBefore(const CDurationChunk& chunk, const CDurationChunk& other) const;
    bool IsMereGap(const VoiceEntry& entry) const; ///< A hidden rest without anything that hangs on it.
    bool IsGapOfVisitors(const VoiceEntry& entry) const;
    int GetVoiceNumber(int voice) const { return staffIndex * VoiceCount + voice + 1; }
    void WriteGap(const CDurationChunk& rest, int64_t length, int32_t durationCode, const std::vector<int64_t>& lines);
    void WriteVoice(const CDurationChunk& chunk, int64_t length, bool withLyrics);
    void WriteRest(const CDurationChunk& rest, int64_t length, bool withLyrics);
    void WriteStemNotes(const CDurationChunk& stem, int64_t length, bool withLyrics);
    void WritePitch(const CNoteBaseChunk& note);
    void WriteNoteBody(const CDurationChunk& chunk, const CNoteBaseChunk* note, int64_t length);
    void WriteHeadKind(const CNoteChunk* head); ///< nothing for a usual one
    void WriteNoteType(const char* element, int32_t durationCode);
    void WriteBeams(const CDurationChunk& stem);
    void WriteLyrics(const CDurationChunk& chunk);
    int FindShownStaff(const CNoteChunk* head) const;
    CString FindInstrumentId(const CNoteChunk& head) const;

    // What stands at a note: ExportNotations.cpp
    void WriteNotations(const CDurationChunk& chunk, const CNoteBaseChunk* note, bool first);
    /// Where notes are written a second time, a spanner that leads out of their measure has no other end.
    bool IsCutOff(const CLongChunkData& spanner) const;
    void WriteArpeggio(const CArpeggioChunk& arpeggio);
    void WriteTied(const CNoteBaseChunk& note);
    void WriteSlur(const CSlurChunkData& slur, const CDurationChunk& stem);
    void WriteTablatureSlurs(const CDurationChunk& chord);
    void WriteSlurEnd(const CSlurChunkData& slur, bool starts, bool isWrittenFirst);
    void WriteTuplet(const CTupletChunkData& tuplet, const CDurationChunk& chunk);
    void WriteGlissando(const CNoteChunk& head);
    void WriteOrnaments(const CStemChunk& stem);
    void WriteTrill(const CLongChunkData& trill, const CStemChunk& stem);
    void WriteAccidentalMark(uint8_t accidental, const char* placement);
    void WriteMarks(const CStemChunk& stem, std::string_view group);
    void WriteTechnical(const CNoteBaseChunk& note, bool first, const std::vector<CString>& fingers);
    void WriteArticulations(const CStemChunk& stem, bool breathes);
    void FindSignsOfNotes(const CMeasure& measure);
    bool IsFingering(const CMeasureChunk& sign) const;
    bool BreathesBehind(const CDurationChunk& chunk) const;
    std::vector<CString> ListFingers(const CNoteBaseChunk& note) const;

    // Attributes and barlines: ExportAttributes.cpp
    void WriteInitialAttributes(const CSystem& bar);
    void WriteAttributeChanges(const CSystem& bar);
    void WriteKeys(const CSystem& bar);
    void WriteKey(const CMeasure& measure, std::optional<int> number);
    void WriteTime(const CTimeSignatureChunk* signature);
    void WriteClef(const CClefChunk* clef, std::optional<int> number);
    void WriteStaffDetails(const CMeasure& measure, int number);
    /// Other programs measure the frets of a part that transposes from strings which do so, too. So the numbers of a
    /// tablature are written as they sound, and not with the transposition of a guitar.
    static bool SoundsAsWritten(const ExportPart& part);
    void WriteTranspositionsOfTablatures(const std::vector<ExportPart>& parts);
    void WriteTranspose(CStaff& staff);
    void WriteMeasureStyles(const CSystem& bar);
    void WriteLeftBarline(const CBarlineChunk& barline);
    void WriteRightBarline(const CBarlineChunk& barline);
    void WriteEnding(uint32_t numbers, const char* type);
    void WriteJump(const CBarlineChunk& barline, int32_t kind, const char* sign, const char* words = nullptr);
    const CTextChunk* FindWordsOfJump(const CBarlineChunk& barline, int32_t kind) const;
    bool IsWrittenWithJump(const CTextChunk& text) const;

    // Directions and chord symbols: ExportDirections.cpp
    void WriteDirection(const CMeasureChunk& chunk);
    void WriteHiddenSign(const CMeasureChunk& chunk);
    void WriteDefaultTempo(const CSystem& firstBar); ///< Once for all parts.
    void WriteSilentTempo(int quarters, const char* words = " ");
    void WriteSound(const char* name, int value);
    void WriteDirectionStart(const char* placement);
    void WriteDirectionEnd(std::optional<int> staff, CVXXmlWriter::Attributes sound = {});
    void WriteDirectionEnd(std::optional<int> staff, const char* soundName, int soundValue);
    void WriteDynamics(const char* placement, int32_t kind, const CString& text, int velocity);
    void WriteWords(const char* placement, const char* text, const CVXXmlWriter::Attribute& style);
    void WriteSpannerEnd(const CLongChunkData& spanner, bool isStart);
    void WriteLastingWord(const CLongChunkData& spanner, bool isStart, const char* usualWord, bool endsByItself);
    void WritePedalStep(const CLongPedalStepChunk& step);
    static bool IsUnseen(const CMeasureChunk& sign);
    template <class Partner>
    static const Partner* FindPartnerOfTempo(const CMeasureChunk& tempo);
    void WriteBeatUnit(int32_t unit, int dots);
    void WriteTempoWords(const CString& words);
    void WriteTempo(const CTempoSymbolChunk* word, const CTempoMarkChunk* mark); ///< One of them may be null.
    /// The distance is that from where it would stand by itself.
    void WriteText(const CTextChunk& text, int32_t distance, CVXXmlWriter::Attributes sound = {});
    void WriteHarmony(const CGuitarChordChunk& symbol);
    void WriteFrame(const CGuitarChordChunk& symbol, int32_t height);

    // Titles, and other texts of the pages: ExportTitles.cpp
    void CollectPageTexts(const CPart& part);
    bool IsPageText(const CMeasureChunk& chunk) const;
    bool NamesOwner(const TextData& text) const;
    void WriteIdentification(const CPart& part, const std::vector<ExportPart>& parts);
    void WriteTitles(const CPart& part, const CTextChunk* printed);
    void WriteCreator(const CString& printed, const char* guessedRole);
    void WriteCredits(const CPart& part);
    /// Completes an element whose start tag is open.
    void WriteStyledText(const TextData& text, bool beginsLine = false);

    // Pages and lines: ExportLayout.cpp
    void ChooseTenth(const CPart& part);
    double InTenths(double length) const { return length / tenth; }
    int InWholeTenths(int32_t length) const { return static_cast<int>(length / tenth); }
    void WriteDefaultsPageLayout(const CPart& part);
    void WritePageSize(const PageFormat& format);
    void WritePageMargins(const PageFormat& format, const char* type);
    void WritePrint(const SystemLine& line);
    void WriteSystemLayout(const SystemLine& line);

    CScore& score;
    const CString path;
    CVXXmlWriter xml;
    double tenth = 54;                                      ///< of a usual staff space, in layout units
    int32_t divisions = 10;                                 ///< Of a quarter note.
    std::map<const CSystem*, const SystemLine*> lineStarts; ///< The bars that open a line.
    std::vector<PageText> pageTexts;                        ///< From above.
    TitlesOfLaterPieces titlesOfLaterPieces;
    std::vector<SourceHeading> sourceHeadings;
    /// By bar, time and quarters a minute. Many scores repeat a mark for each player, and hide all but one.
    std::set<std::tuple<const CSystem*, int32_t, int32_t>> writtenTempos;
    PartState current;

    // The measure that is being written. Times are in divisions.
    std::map<const CArpeggioChunk*, int> longArpeggios; ///< The numbers of those of several staves, by their highest.
    int staffIndex = 0;                                 ///< In the MusicXML part.
    int64_t barLength = 0;
    int64_t now = 0;
    bool isRepeating = false; ///< Whether its notes are those of the measure that it repeats.
    VoiceTimes voices;
    std::vector<EventTime> eventTimes; ///< in their order
    std::array<std::vector<VoiceEntry>, VoiceCount> voiceEntries;
    VoiceOrder voiceOrder = {}; ///< in which they are written
    std::multimap<const CVerticalEventChunk*, const CTextChunk*> fingerings;
    std::set<const CVerticalEventChunk*> breaths; ///< The events behind which they stand.
    int64_t signOffset = 0;                       ///< by which the next direction is moved from here
    bool isOverruled = false; ///< Whether another sign tells the tempo at the moment of the one that is written.
};

} // namespace vx
