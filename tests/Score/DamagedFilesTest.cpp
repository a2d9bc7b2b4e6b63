// Files whose records can be read, but do not fit together.

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreFiles.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace vx {

namespace {

// The changes are pairs of a text in the listing and its replacement. They are made before the
// bytes are composed, so the records stay well formed and only their contents clash.
LoadedScore LoadLinks(const Replacements& changes)
{
    return LoadScore(ComposeScore(QStringLiteral("links.txt"), changes));
}

// Keeps the order of the score. The pointers belong to the document, so the loaded score must
// outlive the list.
ScoreObjectList Collect(const LoadedScore& loaded, RecordTag tag)
{
    ScoreObjectList objects;
    loaded.document->GetScore().CollectInto(objects);
    objects.erase(std::remove_if(objects.begin(), objects.end(), [&](auto* object) { return object->tag != tag; }),
                  objects.end());
    return objects;
}

// The static cast trusts the caller to name the class that goes with the tag. Without such an
// object, at() throws and the test fails.
template <class Object>
const Object& First(const LoadedScore& loaded, RecordTag tag)
{
    return static_cast<const Object&>(*Collect(loaded, tag).at(0));
}

// The numbers run from 0 to count - 1 and reach the callback as text, ready to be part of a name.
std::string Repeat(int count, const std::function<std::string(const std::string& number)>& text)
{
    std::string all;
    for (int i = 0; i < count; ++i)
        all += text(std::to_string(i));
    return all;
}

} // namespace

TEST(DamagedFiles, LinksStayInTheirPart)
{
    // Most of these changes make an object of the piano refer to one of the flute, or the reverse.
    // The last lets the left hand name the key signature of the right.
    const LoadedScore loaded = LoadLinks({
        {"first note4 ; second note5", "first note2 ; second flute-note"},
        {"first note1 ; second note2", "first note1 ; second flute-note"},
        {"second low-stem2", "second flute-stem"},
        {"stems stem1 stem2", "stems flute-stem stem1 stem2"},
        {"below lower", "below flute-arpeggio"},
        {"timeSignature flute-metre", "timeSignature metre"},
        {"keySignature flute-key", "keySignature key"},
        {"staff left ; chunks", "staff left ; keySignature key ; chunks"},
    });
    ASSERT_EQ(loaded.result, ScoreLoadResult::Loaded);
    // A spanner that needs both its ends is dropped when one lies in the other part. The tie that
    // was not changed is the one that remains.
    EXPECT_EQ(Collect(loaded, tags::Tie).size(), 1U);
    EXPECT_TRUE(Collect(loaded, tags::Glissando).empty());
    EXPECT_TRUE(Collect(loaded, tags::Tremolo).empty());
    // A beam loses only the foreign stem and keeps its own four, and the arpeggio stays without
    // its lower neighbour.
    EXPECT_EQ(First<CBeamChunkData>(loaded, tags::Beam).GetStems().size(), 4U);
    EXPECT_EQ(First<CArpeggioChunk>(loaded, tags::Arpeggio).GetLower(), nullptr);

    CScore& score = loaded.document->GetScore();
    const CSystem& piano = *score.GetParts()[0]->GetSystemManager().GetFirstSystem();
    const CSystem& flute = *score.GetParts()[1]->GetSystemManager().GetFirstSystem();
    // These compare the objects and not their contents: a signature belongs to one place, even
    // between two staves of the same part.
    EXPECT_NE(flute.GetTimeSignature(), piano.GetTimeSignature());
    EXPECT_NE(flute.GetMeasure(0)->GetKeySignature(), piano.GetMeasure(0)->GetKeySignature());
    EXPECT_NE(piano.GetMeasure(1)->GetKeySignature(), piano.GetMeasure(0)->GetKeySignature());

    // A link that still led into the flute would now lead out of the score, and saving would
    // follow it.
    score.RemovePartAt(1);
    EXPECT_EQ(LoadScore(SaveScore(loaded)).result, ScoreLoadResult::Loaded);
}

// With the changes, a tie leads back to an earlier note, and two arpeggios each name the other as
// the one below. One tie goes, and the upper arpeggio keeps its lower neighbour but gets none
// above.
TEST(DamagedFiles, TiesAndArpeggiosCloseNoRings)
{
    const LoadedScore loaded =
        LoadLinks({{"first note4 ; second note5", "first note4 ; second note3"}, {"above upper", "below upper"}});
    EXPECT_EQ(Collect(loaded, tags::Tie).size(), 1U);
    const auto& upper = First<CArpeggioChunk>(loaded, tags::Arpeggio);
    EXPECT_EQ(upper.GetUpper(), nullptr);
    EXPECT_NE(upper.GetLower(), nullptr);
}

// Values that are too large fall to the greatest allowed, as 77 dots become 6, and a tempo of 0
// rises to 1. A tuplet of 0 in the time of 0 becomes a triplet, 3 in the time of 2.
TEST(DamagedFiles, ValuesAreBroughtIntoRange)
{
    const LoadedScore loaded = LoadLinks({{"beat 3 ; dots 1 ; tempo 52", "beat 200 ; dots 77 ; tempo 0"},
                                          {"actual 5 ; normal 4", "actual 0 ; normal 0"},
                                          {"string 1 ; fret 3", "string 255 ; fret 255"}});
    const auto& mark = First<CTempoMarkChunk>(loaded, tags::TempoMark);
    EXPECT_EQ(std::tuple(mark.GetBeatUnit(), mark.GetBeatDots(), mark.GetBeatsPerMinute()), std::tuple(9, 6, 1));
    const auto& tuplet = First<CTupletChunkData>(loaded, tags::Tuplet);
    EXPECT_EQ(std::pair(tuplet.GetActualCount(), tuplet.GetNormalCount()), std::pair(3, 2));
    const auto& note = First<CTabulatureNoteChunk>(loaded, tags::TabulatureNote);
    EXPECT_EQ(std::pair(note.GetString(), note.GetFret()), std::pair(CMeasure::MostLines - 1, 99));
}

TEST(DamagedFiles, ThatLackAPieceOfTheTreeAreRefused)
{
    // The name 9999 has no record, and a dash leaves the list empty. Unlike a spanner with a lost
    // end, these pieces cannot be left out, so the whole file is refused.
    const Replacements cases = {
        {"parts piano flute", "parts piano flute 9999"},   {"parts piano flute", "parts -"},
        {"staves right left", "staves right left 9999"},   {"staves flute-staff", "staves -"},
        {"bars bar1 bar2", "bars bar1 9999 bar2"},         {"bars flute-bar", "bars -"},
        {"measures right2 left2", "measures right2 9999"},
    };
    // Each change is loaded alone, or the first could hide that another is accepted.
    for (const auto& change : cases)
        EXPECT_EQ(LoadLinks({change}).result, ScoreLoadResult::Corrupted) << change.second;
}

TEST(DamagedFiles, ThatAreCutBetweenTwoRecordsAreRefused)
{
    const FileBytes bytes = ComposeScore(QStringLiteral("links.txt"));
    constexpr size_t HeaderSize = 6;
    int cuts = 0;
    // A record starts with a tag of four bytes and its length in two, the higher first: 1 and 2
    // mean 258. The length counts these six bytes too, so adding it leads to the next record. The
    // first cut leaves only the header, and the whole file is not tried.
    for (size_t end = HeaderSize; end < bytes.size(); end += bytes[end + 4] << 8 | bytes[end + 5], ++cuts) {
        const FileBytes cut(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(end));
        EXPECT_EQ(LoadScore(cut).result, ScoreLoadResult::Corrupted) << end;
    }
    // Would fail if the steps missed the records and soon ran past the end.
    EXPECT_GT(cuts, 60);
}

TEST(DamagedFiles, ThatWouldTakeFarMoreMemoryThanTheirSizeAreRefused)
{
    const auto names = [](const char* name) {
        return Repeat(300, [&](auto& n) { return std::string(" ") + name + n; });
    };
    // 300 staves and 300 bars need 90000 measures between them, although the listing has only 600
    // short records for them.
    const std::string records =
        Repeat(300, [](auto& n) { return "staf s" + n + " ; part flute\nsyst b" + n + " ; part flute\n"; });
    const LoadedScore withoutMeasures = LoadLinks(
        {{"staves flute-staff ; bars flute-bar\n", "staves" + names("s") + " ; bars" + names("b") + "\n" + records}});
    EXPECT_EQ(withoutMeasures.result, ScoreLoadResult::Corrupted);

    // Short records of beams, each of which claims the following kilobyte as the ids of its stems.
    FileBytes bytes = ComposeScore(QStringLiteral("small.txt"));
    // Appends the tag, the length in two bytes, a filling and the given end, so that the record is
    // as long as it says: for a beam, 4 + 2 + 17 + 2 = 25 bytes. The length must be at least 6
    // more than that of the end, or resize would cut off the head.
    const auto addRecord = [&](const std::string& tag, size_t length, const FileBytes& end) {
        const size_t start = bytes.size();
        bytes.insert(bytes.end(), tag.begin(), tag.end());
        bytes.insert(bytes.end(), {static_cast<uint8_t>(length >> 8), static_cast<uint8_t>(length)});
        bytes.resize(start + length - end.size(), 0x11);
        bytes.insert(bytes.end(), end.begin(), end.end());
    };
    // The bytes are shared by both calls, so the second adds its beams after the beam and the
    // filling of the first.
    const auto loadWithBeams = [&](int count) {
        for (int i = 0; i < count; ++i)
            addRecord("bea-", 25, {1, 0});
        // The end of a beam, 1 and 0, claims 256 stems, whose ids take 1024 bytes. This filling is
        // longer, so even the last beam finds them before the file ends.
        addRecord("fill", 1100, {});
        return LoadScore(bytes).result;
    };
    // One such claim is tolerated. A hundred would turn 2500 bytes of records into about 100
    // kilobytes of ids.
    EXPECT_EQ(loadWithBeams(1), ScoreLoadResult::Loaded);
    EXPECT_EQ(loadWithBeams(100), ScoreLoadResult::Corrupted);
}

} // namespace vx
