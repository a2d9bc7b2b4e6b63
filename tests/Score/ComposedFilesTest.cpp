// Whole score files. They are composed from listings by tools/enf.py, which shares no code with the program.

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreFiles.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include <sys/resource.h>

using namespace vx;

namespace {

/// Two folders: what the program saved, and what it must have saved.
class ComposedFiles : public testing::Test
{
protected:
    // The members below already hold their paths when this runs, since googletest constructs the
    // fixture before it calls SetUp. Each test has a fixture, and so folders, of its own.
    void SetUp() override
    {
        for (const QString& name : {saved, wanted, composed})
            ASSERT_TRUE(QDir().mkpath(name));
    }

    /// Loads and saves the bytes, and once more what was saved.
    void SaveTwice(const QString& name, const FileBytes& bytes) const
    {
        // The tests call this in loops, so a failure has to name its file.
        SCOPED_TRACE(name.toStdString());
        const LoadedScore score = LoadScore(bytes);
        // A failed ASSERT leaves only this helper. The loop of the caller goes on with the next
        // file.
        ASSERT_EQ(score.result, ScoreLoadResult::Loaded);
        EXPECT_EQ(score.skippedRecords, 0u);
        const FileBytes first = SaveScore(score);
        // Written before the second loading, so that the saved file is there for CompareListings
        // even if that loading fails.
        WriteBytes(saved + name, first);
        // The first saving may give objects other ids than the loaded bytes had, so those two are
        // compared as listings. From then on nothing may change, and the bytes themselves must
        // agree.
        const LoadedScore again = LoadScore(first);
        ASSERT_EQ(again.result, ScoreLoadResult::Loaded);
        EXPECT_TRUE(SaveScore(again) == first) << "saved differently the second time";
    }

    /// The listings say what differs; the objects' ids may.
    void CompareListings() const { RunTool(QStringLiteral("enf.py"), {QStringLiteral("compare"), wanted, saved}); }

    // Has to stay the first member: the paths below are initialised from it, in the order of
    // declaration. Its destructor removes the folder with all that was written there.
    const QTemporaryDir folder;
    // These paths end in a slash because file names are simply appended to them.
    const QString saved = folder.filePath(QStringLiteral("saved/"));
    const QString wanted = folder.filePath(QStringLiteral("wanted/"));
    const QString composed = folder.filePath(QStringLiteral("composed/"));
};

// The composed bytes are their own expectation. They go to the wanted folder as they are and
// through SaveTwice to the saved one, under the same name, before the folders are compared once.
TEST_F(ComposedFiles, AreSavedAsTheyWereLoaded)
{
    for (const char* name : {"duet", "elements", "rhythms"}) {
        const QString listing = QString::fromUtf8(name) + QStringLiteral(".txt");
        const FileBytes bytes = ComposeScore(listing);
        WriteBytes(wanted + listing + QStringLiteral(".enf"), bytes);
        SaveTwice(listing + QStringLiteral(".enf"), bytes);
    }
    CompareListings();
}

/// The first object of a class, in the order of the score.
template <class T>
const T& First(const LoadedScore& score)
{
    // The list is local and holds plain pointers. The reference that is returned points into the
    // document, so the caller must keep the loaded score for as long as it uses the object.
    ScoreObjectList objects;
    score.document->GetScore().CollectInto(objects);
    for (const CScoreObject* object : objects) {
        // The cast also accepts classes derived from T.
        if (const auto* found = dynamic_cast<const T*>(object))
            return *found;
    }
    // A reference cannot say that nothing was found. The exception ends the test, and googletest
    // reports it as a failure.
    throw std::runtime_error("There is no such object.");
}

// A reader and a writer that mix up two fields in the same way would save the file as it was.
TEST_F(ComposedFiles, GiveNeighbouringFieldsTheirMeanings)
{
    const LoadedScore score = LoadScore(ComposeScore(QStringLiteral("elements.txt")));
    ASSERT_EQ(score.result, ScoreLoadResult::Loaded);
    const CPart& part = *score.document->GetScore().GetParts().front();
    const PageFormat& page = part.pageSetup.pages.front();
    // The table takes its values from different places: this is the second bar, while the measure
    // below is that of the second staff in the first bar.
    const CSystem& bar = *part.GetSystemManager().GetSystems()[1];
    CStaff& staff = *part.GetSystemManager().GetStaves()[1];
    const CMeasure& measure = *part.GetSystemManager().GetSystems()[0]->GetMeasure(1);
    const CRect place = measure.GetRecogRect().rect;
    const StemArticulations& marks = First<CStemChunk>(score).GetArticulations();
    const MidiChunkData& pressure = First<CKeyPressureChunk>(score).GetEventData();
    // Searches the spanners of the second staff. The argument is a null pointer that is never
    // followed; it only carries the type for the cast.
    const auto find = [&](auto* spanner) {
        for (const auto& candidate : staff.GetSpanners()) {
            if (auto* found = dynamic_cast<decltype(spanner)>(candidate.get()))
                return found;
        }
        throw std::runtime_error("There is no such spanner.");
    };
    const auto* tie = find(static_cast<CTieChunkData*>(nullptr));
    const auto* tuplet = find(static_cast<CTupletChunkData*>(nullptr));
    const auto* hairpin = find(static_cast<CHairpinChunkData*>(nullptr));

    // Rows that follow each other want different values, such as 4001 to 4004 for the four
    // margins, so two neighbouring fields that were mixed up show in both rows. The values are 64
    // bits wide to hold fields of various types in one table.
    const struct
    {
        const char* field;
        int64_t value;
        // Within the loop below, this name hides the folder of the same name in the fixture.
        int64_t wanted;
    } cases[] = {
        {"title offset", part.titleOffset, 120},
        {"composer offset", part.composerOffset, -60},
        {"top margin", page.topMargin, 4001},
        {"bottom margin", page.bottomMargin, 4002},
        {"left margin", page.leftMargin, 4003},
        {"right margin", page.rightMargin, 4004},
        {"left indent", bar.GetParam(CSystem::LeftIndent), 10},
        {"right indent", bar.GetParam(CSystem::RightIndent), 20},
        {"label position", bar.GetParam(CSystem::LabelPosition), 30},
        {"top offset", bar.GetParam(CSystem::TopOffset), 40},
        {"voice volume", staff.GetVoiceInstrument(1).GetVolume(), 90},
        {"voice pan", staff.GetVoiceInstrument(1).GetPan(), 20},
        {"space above", measure.GetParam(CMeasure::SpaceAbove), 2100},
        {"space below", measure.GetParam(CMeasure::SpaceBelow), 2300},
        {"recognised left", place.left, 118},
        {"recognised right", place.right, 900},
        {"recognised top", place.top, 240},
        {"recognised bottom", place.bottom, 300},
        {"accent", marks.accentPercent, 16},
        {"staccato", marks.staccatoPercent, 51},
        {"tenuto", marks.tenutoPercent, 31},
        {"numerator", bar.GetTimeSignature()->GetWrittenNumerator(), 4},
        {"denominator", bar.GetTimeSignature()->GetWrittenDenominator(), 0},
        {"pressed key", pressure.value2, 67},
        {"pressure", pressure.value3, 80},
        {"tie's first bar", tie->GetStartNote()->GetStem()->GetMeasure()->GetIndex(), 0},
        {"tie's last bar", tie->GetEndNote()->GetStem()->GetMeasure()->GetIndex(), 1},
        {"notes in a triplet", tuplet->GetActualCount(), 3},
        {"time of a triplet", tuplet->GetNormalCount(), 2},
        {"hairpin's begin", hairpin->GetBeginPermill(), 110},
        {"hairpin's end", hairpin->GetEndPermill(), 50},
    };
    // EXPECT rather than ASSERT, so that one run lists all the fields that are wrong.
    for (const auto& [field, value, wanted] : cases)
        EXPECT_EQ(value, wanted) << field;
}

// One listing is turned into files of several versions. The tool writes what is to be loaded to
// one folder and what must come of it to the other, and the program's part is only to load and
// save.
TEST_F(ComposedFiles, GiveEveryMarkAndFieldOfTheirVersionAndDefaultsForTheRest)
{
    RunTool(QStringLiteral("enf.py"),
            {QStringLiteral("versions"), QStringLiteral(TEST_DATA "/enf/elements.txt"), composed, wanted});
    const QStringList files = QDir(composed).entryList(QDir::Files);
    // With an empty folder the loop would do nothing, and not a single file would have been saved.
    ASSERT_GT(files.size(), 0);
    for (const QString& file : files)
        SaveTwice(file, ReadBytes(composed + file));
    CompareListings();
}

// In version 585 a mark at 14000 moves to the tempo words at 100, but one at 25000 is too far from
// them and keeps its place. In version 586 even the nearer mark stays at 14000.
TEST_F(ComposedFiles, OfOlderVersionsHaveTheirMetronomeMarksAtTheTempoWordsBeforeThem)
{
    constexpr int32_t Behind = 14000, FarBehind = 25000; // Quarters later
    const struct
    {
        const char* version;
        int32_t position, wanted;
    } cases[] = {{"585", Behind, 100}, {"585", FarBehind, FarBehind}, {"586", Behind, Behind}};
    for (const auto& [version, position, wanted] : cases) {
        SCOPED_TRACE(version);
        // Both records get the same measure, so only their positions tell how far apart they are.
        const std::string place = " ; measure measure ; position ";
        // The changes set the version, add the two new objects to the list that held only the clef
        // and the event, and put their records before that of the event. The last replacement ends
        // with the text it replaces, or the event would lose the start of its record.
        const LoadedScore score =
            LoadScore(ComposeScore(QStringLiteral("small.txt"),
                                   {{"ENF\n", std::string("ENF ") + version + "\n"},
                                    {"clef event", "clef word event mark"},
                                    {"vert event", "temp word" + place + "100 ; kind 5 ; tempo 120\ntemk mark" + place +
                                                       std::to_string(position) + " ; tempo 138\nvert event"}}));
        ASSERT_EQ(score.result, ScoreLoadResult::Loaded);
        EXPECT_EQ(First<CTempoMarkChunk>(score).GetPosition(), wanted);
    }
}

// The length of a record is stored in two bytes and so ends at 65535, while 17000 ids of four
// bytes take 68000.
TEST_F(ComposedFiles, KeepRecordsThatAreLongerThanTheirStoredLengthCanSay)
{
    // The part's and the staff's records list 17000 bars: 68000 bytes.
    const QString file = composed + QStringLiteral("long.enf");
    RunTool(QStringLiteral("enf_orchestra.py"),
            {file, QStringLiteral("--staves=1"), QStringLiteral("--bars=17000"), QStringLiteral("--empty")});
    const FileBytes bytes = ReadBytes(file);
    const LoadedScore score = LoadScore(bytes);
    ASSERT_EQ(score.result, ScoreLoadResult::Loaded);
    // Here the bytes must be those of the tool at once, ids included, without the detour over
    // listings.
    EXPECT_TRUE(SaveScore(score) == bytes);
}

TEST_F(ComposedFiles, OfOtherKindsAreRefused)
{
    const FileBytes bytes = ComposeScore(QStringLiteral("small.txt"));
    // Each head is twelve hexadecimal digits, so six bytes: four for the first word and two for
    // the version.
    const struct
    {
        const char* head;
        ScoreLoadResult result;
    } cases[] = {
        {"454e4620024a", ScoreLoadResult::Loaded},
        {"454d4e46024a", ScoreLoadResult::Loaded},       // the earlier first word
        {"454e46207fff", ScoreLoadResult::WrongVersion}, // newer than the program
        {"454e462001ff", ScoreLoadResult::Corrupted},    // an old file that ends here
        {"454e4621024a", ScoreLoadResult::Corrupted},
    };
    for (const auto& [head, result] : cases) {
        SCOPED_TRACE(head);
        // A fresh copy for each case. Only the head is overwritten, so the result depends on it
        // alone while the records stay those of a good file.
        FileBytes changed = bytes;
        const QByteArray start = QByteArray::fromHex(head);
        std::copy(start.begin(), start.end(), changed.begin());
        EXPECT_EQ(LoadScore(changed).result, result);
    }
}

/// Whatever the bytes are, the file loads or is refused; what loads can be saved and deleted.
void LoadDamaged(const FileBytes& bytes)
{
    // The score is deleted at the end of this function, which is a part of what is tried. What
    // SaveScore returns is of no interest, only that it returns.
    const LoadedScore score = LoadScore(bytes);
    if (score.result == ScoreLoadResult::Loaded)
        SaveScore(score);
}

TEST_F(ComposedFiles, ThatGiveABarlineToSeveralBarsGetNewOnes)
{
    // Counted from the first letter of the tag.
    constexpr size_t BarlineIds = 14; // in the record of a bar
    const std::string tag = "syst";
    FileBytes bytes = ComposeScore(QStringLiteral("duet.txt"));
    // Looks for the tag in the raw bytes and does not follow the records. The count at the end of
    // the test confirms how many were found.
    const auto find = [&](auto from) { return std::search(from, bytes.end(), tag.begin(), tag.end()); };
    const auto first = find(bytes.begin());
    int count = 0;
    // Starts one byte after the first bar, which would otherwise be found again. The changes add
    // up: each round gives one more bar the barlines of the first, and the score is loaded after
    // each.
    for (auto bar = find(first + 1); bar != bytes.end(); bar = find(bar + 1), ++count) {
        // Eight bytes are two ids, for the barlines at the start and the end. The size of the file
        // stays the same, so the iterators remain valid.
        std::copy_n(first + BarlineIds, 8, bar + BarlineIds);
        const LoadedScore score = LoadScore(bytes);
        ASSERT_EQ(score.result, ScoreLoadResult::Loaded);
        for (const auto& part : score.document->GetScore().GetParts()) {
            for (const auto& system : part->GetSystemManager().GetSystems()) {
                ASSERT_TRUE(system->GetStartBarline() != nullptr && system->GetEndBarline() != nullptr);
                // A barline names one bar on each side. If two bars still had the same one as
                // their start, this would fail for one of them.
                EXPECT_EQ(system->GetStartBarline()->GetFollowingBar(), system.get());
                EXPECT_EQ(system->GetEndBarline()->GetPrecedingBar(), system.get());
            }
        }
    }
    EXPECT_EQ(count, 15); // also of the other part
}

long PeakMemoryInMegabytes()
{
    // Linux gives this peak in kilobytes. It never falls during the life of the process, so a
    // difference of two calls tells how much the peak has grown.
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

// The loops expect nothing of the results, as both loading and refusing are right. A crash, an
// exception or too much memory fails the test.
TEST_F(ComposedFiles, ThatAreDamagedDoNoHarm)
{
    const FileBytes bytes = ComposeScore(QStringLiteral("small.txt"));
    // The undamaged file goes first, so that the memory of an ordinary loading is already in the
    // peak from which the growth is counted.
    LoadDamaged(bytes);
    const long before = PeakMemoryInMegabytes();

    // From the empty file up to one that lacks only its last byte.
    for (size_t length = 0; length < bytes.size(); ++length) {
        SCOPED_TRACE("cut after " + std::to_string(length));
        LoadDamaged({bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(length)});
    }
    for (size_t offset = 0; offset < bytes.size(); ++offset) {
        SCOPED_TRACE("changed at " + std::to_string(offset));
        // Copied anew for each offset, so that just one byte differs from the good file at a time.
        FileBytes changed = bytes;
        for (const int value : {0, 1, bytes[offset] + 1, 0x7F, 0x80, 0xFF}) {
            // The sum can be 256, for a byte that was 255; the cast makes it 0.
            changed[offset] = static_cast<uint8_t>(value);
            LoadDamaged(changed);
        }
    }
    // The sanitisers keep freed memory for a while.
    EXPECT_LT(PeakMemoryInMegabytes() - before, 400);
}

} // namespace
