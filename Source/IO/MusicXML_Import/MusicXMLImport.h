#pragma once

#include "Framework/Core/String.h"
#include "IO/MusicXML_Import/MeasureNotes.h"
#include "IO/MusicXML_Import/NoteReader.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/SymbolSides.h"

#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CGuitarChordChunk;
class CMeasure;
class CNoteChunk;
class CPart;
class CProgressInterface;
class CScore;
class CStaff;
class CStemChunk;
class CSystem;
class CTabulatureStemChunk;
class CTempoSymbolChunk;
class CTextChunk;
struct CVXXmlElement;
struct tagETextStyle;

struct MusicXMLInstrumentRecord
{
    CString name;
    int channel = 0;
    int program = 0;
    int volume = 100;
    int pan = 64;
};

struct MusicXMLStaffEntry
{
    CStaff* staff = nullptr;
    std::array<bool, 4> hasInstrument = {}; ///< By voice.
    bool visible = true;
    int lineCount = 5;
    std::map<int, int> openExtenders; ///< For each verse whose syllable is held, the voice of the file that sings it.
    std::set<int> tunedStrings;
    int chordCount = 0;
    int syllableCount = 0;

    /// A letter now and then is no song: it tells of the form, or of who plays.
    bool IsSung() const
    {
        constexpr int LeastShare = 20; // of the notes; even in long melismas there are more syllables
        return LeastShare * syllableCount > chordCount;
    }
};

/// A part of the file.
struct MusicXMLPartEntry
{
    std::string id;
    std::map<std::string, int, std::less<>> drumKeys;
    std::map<std::string, MusicXMLInstrumentRecord, std::less<>> instruments;
    std::vector<MusicXMLStaffEntry> staves;
    std::optional<int> transposition;    ///< of the instrument with which it begins
    bool soundsAsWritten = false;        ///< Its notes are to be written for that instrument.
    std::map<int, int> otherInstruments; ///< By their first bars: how many semitones higher than that they sound.
    bool isNamed = false;
    bool isRead = false;
};

/// Neighbouring parts of the file that a bracket or a brace joins.
struct MusicXMLPartGroup
{
    int number; ///< Groups that overlap have different ones.
    std::string symbol;
    bool joinsBarlines;
    size_t firstPart;
    size_t endPart = 0; ///< behind the last one; 0 as long as the group is open
};

/// Reads a partwise MusicXML file into one new part of a score: the parts of the file become its staves, and the n-th
/// measure of each its n-th bar. An importer reads one file.
class MusicXMLImporter
{
public:
    MusicXMLImporter(CScore& score, CProgressInterface& progress) : score(score), progress(progress) {}

    /// Returns false when the file is refused or the user cancels; the score is of no use then. It cannot be undone.
    bool Import(CEditTransaction& transaction, const CString& path);
    bool IsTimewise() const { return isTimewise; }     ///< Such a file is sound, but refused.
    bool HasAllStaves() const { return hasAllStaves; } ///< False when the file has more than a score has room for.

private:
    using Time = musicxml::Time;
    using Chord = musicxml::Chord;
    using Head = musicxml::Head;
    using Voice = musicxml::Voice;

    struct Beam
    {
        int staff;
        bool hasDirection = false; ///< The file or the voices have said where its stems point.
        int toldDirections = 0;    ///< Of the stems that the file turns up, less those that it turns down.
        std::vector<CDurationChunk*> stems = {};
    };
    struct PendingTie
    {
        Head head;
        int voice;
        int staff;
        int barIndex;
        Time end; ///< From the start of the bar that is being read.
    };
    struct OpenSlur
    {
        CDurationChunk* first = nullptr;
        int staff = 0;
        int voice = CLongChunkData::AllVoices;
        std::optional<bool> below;
        CDurationChunk* lastOfBar = nullptr; ///< of its voice, in the bar where it begins
    };
    /// A hairpin, or a word such as "cresc." that has no end of its own when its number is 0.
    struct OpenDynamicLine
    {
        RecordTag tag;
        int number;
        int32_t kind;
        CString word;
        MeasurePosition start;
        std::optional<bool> below = std::nullopt;
    };

    struct OpenTrill
    {
        CDurationChunk* first = nullptr;
        uint8_t accidental = 0;
    };
    struct OctaveLine
    {
        int number;
        int staff;
        int octaves; ///< by which the notes sound above the written ones
        MeasurePosition start;
        std::optional<bool> below;
        Time from = 0; ///< in the measure that is being read
        std::optional<Time> end = std::nullopt;
    };

    struct PressedPedal
    {
        CStaff* staff;                      ///< that shows it
        std::vector<MeasurePosition> steps; ///< Of its line; empty for one with signs.
        std::pair<const CSystem*, Time> since;
    };

    /// What lasts while one part of the file is read.
    struct PartState
    {
        MusicXMLPartEntry* entry = nullptr;
        std::map<int, int> homes; ///< For each voice of the file, the staff that has most of its notes.
        /// The places of voices that play together on the only staff of a part, as two singers do.
        std::map<int, size_t> placesOfPlayers;
        musicxml::VerseLines verses;
        bool isUnpitched = false; ///< All its notes are those of drums.
        int stepsAboveTreble = 0; ///< which the clef of an unpitched part adds to its notes
        std::vector<Beam> beams;
        std::map<std::pair<int, bool>, size_t> openBeams; ///< By voice, and whether they join grace notes.
        std::set<int> crossingVoices; ///< Their last chord is shown on another staff than the one that has its beam.
        std::vector<PendingTie> pendingTies;
        std::array<OpenSlur, musicxml::SpannerNumbers> slurs;
        std::array<CNoteChunk*, musicxml::SpannerNumbers> glissandi = {}; ///< The notes where they begin.
        std::array<OpenTrill, musicxml::SpannerNumbers> trills;
        std::vector<OctaveLine> octaveLines;       ///< Those over the measure that is being read.
        std::vector<OpenDynamicLine> dynamicLines; ///< in the order in which they began
        bool changedTempoLast = false;             ///< The latest word that dashes may follow is one such as "rit."
        std::vector<PressedPedal> pressedPedals;   ///< the latest last
        std::pair<const CSystem*, Time> pedalReleased;
        std::vector<const CTextChunk*> playingHints;
        const CVXXmlElement* earlyWayBack = nullptr; ///< Words such as "M. D. C." that began before their bar.
    };

    /// A clef, a direction or a chord symbol: it is written when the places of the notes are known.
    struct Sign
    {
        const CVXXmlElement* element;
        Time time;
        Time drawnAt = -1; ///< of a dynamic that an offset brings to another place
    };

    /// What is known of a direction while it is read.
    struct Direction
    {
        const CVXXmlElement& element;
        Time time;
        MeasurePosition place;
        CJumpChunk::Kind jump;
        bool hasOwnWords; ///< of the jump, which are not those of its sign
        int tempo;        ///< in quarter notes a minute; 0 when it says nothing of that
    };

    using Moment = std::pair<int, Time>; ///< The index of a bar, and a time in it.

    /// A word such as "rit.".
    struct TempoChange
    {
        const MusicXMLPartEntry* entry;
        int32_t kind;
        CString name; ///< Empty for the usual word.
        MeasurePosition place;
        Moment start;
        std::optional<bool> below;
        int dashes = 0; ///< Their number, when it has some.
        std::optional<Moment> end = std::nullopt;
    };

    /// What lasts while one measure of a part is read.
    struct MeasureState
    {
        const CVXXmlElement* element = nullptr;
        CSystem* bar = nullptr;
        Time sum = 0;                    ///< Of the durations so far, as the file has rounded them.
        std::map<Time, Time> exactTimes; ///< What such sums stand for.
        Time forwardedTo = 0;
        std::vector<Chord> chords;
        std::vector<Sign> signs;
        std::vector<musicxml::Tuplet> tuplets;
        musicxml::MeasureGrid grid;
    };

    /// One that gets a rest for the whole bar.
    struct RestingMeasure
    {
        CMeasure* measure;
        bool hidden = false;
        int fermata = 0;      ///< As in CDurationChunk.
        bool isWhole = false; ///< The file says so, however long the bar is.
    };

    /// What the parts say of the length of a bar.
    struct BarEntry
    {
        Time lengthOfNotes = 0;
        Time lengthOfRests = 0; ///< Of staves that rest throughout.
        std::vector<RestingMeasure> resting;
        bool saysWhetherItOpensLine = false;
        bool opensLine = false; ///< as the file says
        int longRest = 0;       ///< The most bars that a part rests from here on, if the file prints them as one.
    };

    /// From there on, each measure of the staff shows a sign that repeats so many before it, or none when that is 0.
    struct RepeatSign
    {
        CStaff* staff;
        int bar;
        int length;
    };

    // Parts and measures: MusicXMLImport.cpp
    void CreatePart();
    void ChainSignatures();
    void ReadParts(const CVXXmlElement& root);
    void ReadScorePart(const CVXXmlElement& element);
    void ReadPartGroup(const CVXXmlElement& element);
    static void ReadScoreInstrument(const CVXXmlElement& element, MusicXMLPartEntry& entry);
    static void ReadMidiInstrument(const CVXXmlElement& element, MusicXMLPartEntry& entry);
    void ReadPart(const CVXXmlElement& element);
    void ReadPromiseOfBeams(const CVXXmlElement& root);
    void ReadTranspositionsOfTablatures(const CVXXmlElement& root);
    static std::map<int, int> FindHomesOfVoices(const CVXXmlElement& part);
    static std::map<int, size_t> FindPlacesOfPlayers(const CVXXmlElement& part);
    void ReadMeasure(const CVXXmlElement& element, int barIndex);
    void ReadTimedNote(const CVXXmlElement& element);
    void ReadForward(const CVXXmlElement& element);
    void ReadTimeOfDirection(const CVXXmlElement& element);
    void AlignSigns();
    void PutLowestWordsFirst();
    Time ReadDuration(const CVXXmlElement& element) const; ///< 0 when it has none.
    Time ReadOffset(const CVXXmlElement& element, Time shortest = musicxml::QuarterTime / 4) const;
    Time GetTime() const;
    CSystem& GetBar(int index);
    bool CreateStaffEntry(MusicXMLPartEntry& entry); ///< False when the score's part has no room for more.
    int GetStaffEntry(int index); ///< Makes the staves up to it. Returns the index, or 0 when it cannot be had.
    CMeasure& GetMeasure(int staffIndex);
    void AssignVoiceInstrument(MusicXMLStaffEntry& staff, int voice, const MusicXMLInstrumentRecord& record);
    void FinishInstruments();
    void WriteForFirstInstruments();
    void TellPitch(CMeasure& firstMeasure, int transposition);
    void Finish();
    void JoinLongRests();
    void PutRepeatSigns();
    void JoinPartGroups();
    void ShowNumbers();
    void ShowNames();
    void FinishBar(CSystem& bar, const BarEntry& entry);

    // From the notes of a measure to the score: ImportNotes.cpp
    void WriteMeasure();
    void KeepPlaceOfPlayer(std::vector<Voice>& voices) const;
    std::vector<std::vector<Voice>> ArrangeStaves(Time length);
    void SpreadMoments(const std::vector<std::vector<Voice>>& staves, Time length);
    void WriteSigns();
    void AssignBeams();
    void BringEndsOfRuns();
    std::set<int> FindStavesOfTies(const Chord& chord, const Head& head) const;
    bool MayStandOn(int staff, const Chord& chord) const;
    int FindTiedStaff(const Chord& chord) const;
    void PartChordsOfBothHands();
    void HoldSyllables();
    Time TakeRestingStaves(); ///< Returns the length of the measure.
    CVerticalEventChunk& AddEvent(CMeasure& target, int32_t position);
    void WriteVoices(int staffIndex, std::vector<Voice>& voices);
    void WriteChord(Chord& chord, CVerticalEventChunk& event, int voice, int usualDirection);
    void WriteStem(Chord& chord, CStemChunk& stem, int usualDirection);
    void WriteFrets(Chord& chord, CTabulatureStemChunk& stem);
    int32_t FindNotePosition(const Chord& chord, const Head& head);
    static void RestoreAlterations(const std::vector<Chord*>& chords);

    // What stands at the notes: ImportMarks.cpp
    void WriteMarks(const std::vector<Chord*>& chords);
    void WriteArpeggios(const std::vector<Chord*>& chords);
    void WriteGlissandi(const Chord& chord);
    void WriteTrills(const Chord& chord);
    void WriteTrill(const OpenTrill& open, const CDurationChunk& last, std::optional<int32_t> lineEnd = {});
    void WriteFingerings(const Chord& chord);

    // What joins notes: ImportSpanners.cpp
    void WriteTremolos(const Voice& voice);
    void WriteTuplets(const Voice& voice);
    void WriteTuplet(const Chord& first, const Chord& last, musicxml::Tuplet tuplet);
    void FindTieEnds();
    void WriteTies(const std::vector<Chord*>& chords, Time measureLength);
    void TakeSlursFromRests();
    musicxml::OpenNumbers GetOpenSlurs() const;
    std::optional<int> FindStaffOfLaterStop(int number) const;
    bool MayGoTo(int staff, const std::vector<Chord*>& chords) const;
    void BringSlursToOneStaff();
    void FinishSlurs(const std::vector<Chord*>& chords);
    void WriteSlur(const OpenSlur& open, const CDurationChunk& last);
    void EndWithBar(OpenSlur& slur);
    void WriteBeams();

    // Attributes, chord symbols and barlines: ImportSigns.cpp
    void ReadAttributes(const CVXXmlElement& element);
    void ReadLongRest(const CVXXmlElement& element);
    void ReadMeasureRepeat(const CVXXmlElement& style, const CVXXmlElement& sign);
    void ReadKey(const CVXXmlElement& element);
    void ReadTime(const CVXXmlElement& element);
    void ReadStaves(const CVXXmlElement& element);
    void ReadStaffDetails(const CVXXmlElement& element);
    void TuneStrings(const CVXXmlElement& details);
    std::vector<int> FindNamedStaves(const CVXXmlElement& element);
    void ReadTranspose(const CVXXmlElement& element);
    void ReadClef(const CVXXmlElement& element, int32_t position);
    void ApplyStaffLines();
    void WriteChordSymbol(const CVXXmlElement& element, Time time);
    void SpellChordSymbols();
    void SpreadChordSymbols(size_t firstSign, Time length);
    void ReadBarline(const CVXXmlElement& element);

    // Directions: ImportDirections.cpp
    void ReadDirection(const CVXXmlElement& element, Time time);
    void ReadTempoAndWords(Direction& direction);
    void NoteShownTempo(const Direction& direction);
    bool ReadMetronomes(Direction& direction);
    std::string FindWords(const Direction& direction);
    bool WriteWords(const Direction& direction, const std::string& words);
    void ReadOtherSigns(const Direction& direction);
    bool HasNoteAt(const CStaff& staff, Time time) const;
    void WriteJump(CJumpChunk::Kind kind, Time time, bool hidden);
    void ReadDynamics(const CVXXmlElement& element, MeasurePosition place, const Direction* direction = nullptr);
    bool WriteDynamic(const std::string& text, MeasurePosition place);
    int ReadMetronome(const CVXXmlElement& element, std::string_view figure, std::optional<MeasurePosition> place,
                      int heardTempo);
    void ReadSound(const CVXXmlElement& element, Time time);
    bool OpensPiece(Time time) const; ///< It is one of the current measure.
    void ReadSilentTempo(int tempo, CMeasure& target, Time time);
    void DropRepeatedTempos();
    void WriteSilentTempos();

    // Lines: ImportLines.cpp
    void ReadPedal(const CVXXmlElement& element, CMeasure& target, Time time);
    void WritePedalLine(const std::vector<MeasurePosition>& steps, MeasurePosition end);
    void ReadWedge(const CVXXmlElement& element, CMeasure& measure, Time time);
    bool BeginCrescendoWord(const std::string& words, MeasurePosition place);
    void ReadDashes(const CVXXmlElement& element, const CMeasure& measure, Time time);
    void EndDynamicLine(RecordTag tag, int number, const CMeasure& measure, Time time);
    void EndCrescendoWords(const CMeasure& measure, Time time);
    void EndLongWords(int longestInBars);
    MeasurePosition FindLineEnd(RecordTag tag, MeasurePosition start, const CMeasure& endMeasure, Time time) const;
    void WriteDynamicLine(const OpenDynamicLine& line, MeasurePosition end);
    static MeasurePosition FindUnsaidEnd(MeasurePosition start);
    void FindOctaveLines();
    void EndOctaveLine(int number, int staff, Time time);
    void WriteOctaveLine(const OctaveLine& line, MeasurePosition end);
    int GetOctaveShift(int staff, Time time) const;
    void EndOpenLines();

    // Paper and lines: ImportPages.cpp
    static constexpr int32_t LeastMargin = 10 * UnitsPerMillimetre; ///< Few printers reach the edge of the paper.
    void ReadPaper(const CVXXmlElement& root);
    void ReadPrint(const CVXXmlElement& element);
    std::vector<size_t> FindLinesOfFile() const; ///< The indices of their first bars.
    void FreeLinesOfFile();

    // Words such as "rit.": ImportTempoChanges.cpp
    static std::string TakeDynamicBesideTempo(std::string& words);
    bool BeginTempoChange(const std::string& words, const Direction& direction);
    bool ReadDashesOfTempoChange(int number, bool begins, Time time);
    void WriteTempoChanges();
    std::optional<int> FindPercentAtEnd(const TempoChange& change, const std::map<Moment, int>& tempos) const;
    Moment FindEndWithoutTempo(int firstBar) const;
    MeasurePosition FindPlaceBefore(Moment end, MeasurePosition start) const;

    // Titles and names: ImportTitles.cpp
    class HeaderReader;
    void ReadHeader(const CVXXmlElement& root);
    void WritePageTexts();
    bool StandsOverLaterPiece(const Direction& direction) const;
    void ReadHeadingOfPiece(const Direction& direction, const std::string& words);
    void ChooseHeadingsOfPieces();
    void PlaceHeadingsOfPieces();

    // Words: ImportWords.cpp
    /// Such a mark is printed within them, as in "Rasch (\u2669 = 108)". One behind them is an element of its own.
    static bool HasMetronomeAmongWords(const CVXXmlElement& direction);
    static std::string CollectWords(const CVXXmlElement& direction);
    static std::string TakeDynamic(std::string& words);
    CTempoSymbolChunk* ReadWords(const CVXXmlElement& direction, const std::string& text, MeasurePosition place,
                                 bool setsTempo);
    bool JoinDynamic(const std::string& letters, MeasurePosition place);
    CTextChunk& ReadText(const CVXXmlElement& direction, const std::string& text, MeasurePosition place);
    int32_t FindStyleOfFigures();
    void WriteFigures(const CVXXmlElement& element, Time time);
    CTextChunk& WriteText(const std::string& text, int32_t style, MeasurePosition place, bool below);
    void ChooseSidesOfHints();
    void ReadRehearsal(const CVXXmlElement& element, MeasurePosition place);
    void ReadUsualFont(const CVXXmlElement& root);
    int32_t FindStyleOfWords(const CVXXmlElement& words);
    int32_t FindStyle(const tagETextStyle& wanted);

    CScore& score;
    CProgressInterface& progress;
    CEditTransaction* transaction = nullptr;
    CPart* part = nullptr;
    std::vector<MusicXMLPartEntry> partEntries;
    std::vector<MusicXMLPartGroup> partGroups;
    bool isTimewise = false;
    bool hasAllStaves = true;
    bool showsNames = false;        ///< Some part has a name that is to be printed.
    bool showsNameOfPlayer = false; ///< Also when there is no other part.
    size_t abbreviatedParts = 0;
    // Those that are shown
    int bracketedTuplets = 0;
    int plainTuplets = 0;
    bool tellsBeams = false;                                            ///< Otherwise the metre does.
    std::map<std::string, int, std::less<>> transpositionsOfTablatures; ///< By the ids of their parts.
    bool promisesBeams = false; ///< It has flags on purpose, as over syllables, as far as it was read.
    std::vector<BarEntry> barEntries;
    std::vector<RepeatSign> repeatSigns;
    /// By bar, time and quarters a minute: many files repeat them in each part. The measures are those of the first
    /// one.
    std::map<std::tuple<int, Time, int>, CMeasure*> silentTempos;
    std::set<std::tuple<int, Time, int>> shownTempos;
    /// By the tempos that the file plays in their place. An "a tempo" may name one of these, and means what is printed.
    std::map<int, int> printedTempos;
    std::vector<TempoChange> tempoChanges; ///< of all parts
    bool opensWithTempo = false;           ///< So the score needs no default tempo.
    SymbolSides symbolsBelow;
    struct NamedText
    {
        std::string text;
        FirstPageText::Place place;
        size_t page = 0; ///< Later ones only have remarks at their feet.
    };
    std::vector<NamedText> pageTexts;
    std::map<CSystem*, std::vector<HeadingOfPiece>> headingsOfPieces; ///< by the first bars of later pieces
    double widthOfPages = 0;                                          ///< in tenths; 0 where the file doesn't say it
    std::optional<bool> directionBelow; ///< Of the direction that is being read, when it says so.
    double pointsOfWords = 0;           ///< 0 for the program's own size.
    double sizeOfStaves = 1;            ///< Of those in the file, where the usual staff is 1.
    int divisions = 4;                  ///< Of a quarter note.
    std::vector<std::pair<CGuitarChordChunk*, std::string>> printedChords; ///< What the file prints behind their roots.
    PartState current;
    MeasureState measure;
};

} // namespace vx
