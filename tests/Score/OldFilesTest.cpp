// Files of the versions before 512. They are written by tools/enf_old.py, which shares no code with the program.

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreFiles.h"
#include "Score/ShortScore.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include <algorithm>
#include <map>
#include <random>
#include <stdexcept>

using namespace vx;

namespace {

/// The files that the tool writes for these arguments, by their names without the extension.
std::map<QString, FileBytes> ComposeOldScores(const QStringList& arguments)
{
    // The folder is deleted when the function returns, so the contents are read into memory
    // before. The base name becomes the key, which the test for opening reads as the version
    // number.
    const QTemporaryDir folder;
    RunTool(QStringLiteral("enf_old.py"), QStringList{folder.path()} + arguments);
    std::map<QString, FileBytes> files;
    for (const QFileInfo& file : QDir(folder.path()).entryInfoList(QDir::Files))
        files[file.baseName()] = ReadBytes(file.filePath());
    // Without this an empty result would let the loops over the files pass without a single check.
    if (files.empty())
        throw std::runtime_error("No file was written.");
    return files;
}

/// The tags of what stands in each bar beside the chords.
std::string ListSigns(const CSystemManager& manager, int staff)
{
    std::string list;
    for (const auto& bar : manager.GetSystems()) {
        for (const auto& chunk : bar->GetMeasure(staff)->GetChunks()) {
            const RecordTag tag = chunk->tag;
            // A tag packs four characters into 32 bits, the first one in the highest byte, so
            // shifting by 24, 16, 8 and 0 spells it. Chords are left out, as are tags whose last
            // character is "~"; the pedal step gets a readable word instead of its own characters.
            // Each bar ends with "|", so an empty one still shows.
            if (tag == tags::PedalStep)
                list += "step ";
            else if (tag != tags::VerticalEvent && char(tag) != '~')
                list += {char(tag >> 24), char(tag >> 16), char(tag >> 8), char(tag), ' '};
        }
        list += '|';
    }
    return list;
}

// A test loads a score into the shared member and then calls the checks, which reach everything
// through it. References from the accessors belong to that document and must not be kept across
// the next load.
class OldFiles : public testing::Test
{
protected:
    CScore& Score() const { return loaded.document->GetScore(); }
    CPart& Part() const { return *Score().GetParts().at(0); }
    CSystemManager& Bars() const { return Part().GetSystemManager(); }
    CMeasure& Measure(int staff, int bar) const { return *Bars().GetSystem(bar)->GetMeasure(staff); }
    CVerticalEventChunk& Event(int bar, size_t index) const
    {
        return *Measure(0, bar).CollectVerticalEvents().at(index);
    }
    const TextData& TextIn(int bar, RecordTag tag) const
    {
        // The cast to a reference throws if the chunk with this tag is not a text, so the test
        // fails there.
        return dynamic_cast<CTextChunk&>(*Measure(0, bar).FindChunkByTag(tag)).GetTextData();
    }

    void CheckFrame() const
    {
        EXPECT_STREQ(Score().title, "Die Mühle");
        EXPECT_STREQ(Part().name, "Duet");
        EXPECT_STREQ(Bars().GetStaff(0)->GetName(), "Oboe");
        EXPECT_STREQ(Bars().GetStaff(1)->GetShortName(), "Vc.");
        // The sizes are asserted before the second entry is used. Such a failure leaves only this
        // helper, and the caller goes on with its next check.
        ASSERT_EQ(Part().pageSetup.pages.size(), 2u);
        EXPECT_EQ(Part().pageSetup.pages[1].width, 75590);
        EXPECT_EQ(Part().pageSetup.pages[1].leftMargin, 6096);
        ASSERT_EQ(Part().pageImages.size(), 2u);
        EXPECT_EQ(Part().pageImages[1].page, 1);
        EXPECT_EQ(Measure(1, 4).GetParam(CMeasure::LineSpacing), 609);
        EXPECT_EQ(Measure(1, 0).GetSystemNominalWidth(), 33528);
    }

    void CheckMusic() const
    {
        EXPECT_EQ(ListShortScore(Bars(), 0),
                  "4:64+67 8:66 8:67 8t:69 8t:67 8t:67 4:r | 2:78 2:74~ | 1:74 | 8:67 1:66 | 1:67");
        EXPECT_EQ(ListShortScore(Bars(), 1), "1:47 | 2.:54 4:66 | 1:66 | 1:54 | 1:r");
        EXPECT_EQ(ListSigns(Bars(), 0), "clef temk slu[ temp tup[ tup] slu] |text tri[ tri] brth |fing guch |||");
        EXPECT_EQ(ListSigns(Bars(), 1),
                  "clef dyns step dyn[ step dyn] step |cre[ pedl cre] clef |acc[ acc] |al8[ al8] |acc[ acc] |");
        // Events 1 and 2 are the two eighths after the opening chord, 66 and 67, which share a
        // beam.
        EXPECT_TRUE(Event(0, 1).GetVoiceChunk(0)->HasBeam() && Event(0, 2).GetVoiceChunk(0)->HasBeam());
        EXPECT_NE(Event(0, 0).GetArpeggio(), nullptr);
        EXPECT_EQ(Event(0, 0).CollectStems().at(0)->GetArticulations().staccato, 1);

        for (const auto& spanner : Bars().GetStaff(0)->GetSpanners()) {
            if (const auto* slur = dynamic_cast<const CSlurChunkData*>(spanner.get())) {
                EXPECT_EQ(slur->GetCovered().size(), 5u);
                EXPECT_GT(slur->GetPoints()[CArcChunkData::FirstControl].y, 0) << "it rises";
            }
        }
    }

    void CheckBarlines() const
    {
        using Barline = CBarlineChunk;
        // One row for the barline at the end of each bar. The third one starts an ending, and the
        // fourth closes it and starts the next in the same place, which the final barline then
        // closes.
        const struct
        {
            Barline::Kind kind;
            uint32_t endings;
            bool closesEnding;
        } wanted[] = {
            {Barline::Double, 0, false},   {Barline::StartRepeat, 0, false}, {Barline::Single, 1, false},
            {Barline::EndRepeat, 2, true}, {Barline::Final, 0, true},
        };
        int bar = 0;
        for (const auto& [kind, endings, closesEnding] : wanted) {
            SCOPED_TRACE(bar);
            const Barline& barline = *Bars().GetSystem(bar++)->GetEndBarline();
            EXPECT_EQ(barline.GetKind(), kind);
            EXPECT_EQ(barline.GetStartingEndings(), endings);
            EXPECT_EQ(barline.ClosesEnding(), closesEnding);
        }
    }

    void CheckTexts(int version) const
    {
        EXPECT_EQ(TextIn(2, tags::Rehearsal).GetLine(0), U"2");
        const auto& chord = dynamic_cast<CGuitarChordChunk&>(*Measure(0, 2).FindChunkByTag(tags::GuitarChord));
        EXPECT_STREQ(chord.GetChord().BuildChordName(true), "Cmaj7");
        // Of the versions in the test, 264 and 265 end here; the rehearsal mark and the chord
        // above are expected in all of them.
        if (version < 266)
            return; // Staves had no texts yet.

        EXPECT_STREQ(Event(0, 0).GetLyric(0).text, "Grü");
        // The hyphen joins this syllable to the "ne" under the next chord, while index 1 is a
        // second line of text under the same chord.
        EXPECT_EQ(Event(0, 0).GetLyric(0).separator, LyricSyllable::Hyphen);
        EXPECT_STREQ(Event(0, 0).GetLyric(1).text, "Schön");
        EXPECT_STREQ(Event(0, 1).GetLyric(0).text, "ne");
        const TextData& text = TextIn(1, tags::Text);
        EXPECT_EQ(text.GetLine(0), U"très doux");
        // The style is reached through the index in the text, so this also proves that the index
        // still points to the right entry after the conversion.
        const tagETextStyle& style = Score().textStyles.GetStyle(text.styleIndex);
        EXPECT_STREQ(style.name, "Own");
        EXPECT_TRUE(style.font.height == -18 && style.font.width == 0 && style.font.italic != 0);
    }

    LoadedScore loaded = {};
};

TEST_F(OldFiles, OpenWithAllThatTheyHoldAndKeepItWhenSaved)
{
    QStringList versions = {QStringLiteral("511")};
    for (int version = 264; version <= 299; ++version) {
        if (version != 266) // It has texts, but no styles for them.
            versions << QString::number(version);
    }
    // The bytes are a copy that the inner loop replaces: the first stage opens the old format, the
    // second opens what the program has saved from it. Both go through the same checks, so
    // whatever gets lost in saving shows in the second stage.
    for (auto [version, bytes] : ComposeOldScores(versions)) {
        for (const char* stage : {" converted", " saved and opened"}) {
            SCOPED_TRACE(version.toStdString() + stage);
            loaded = LoadScore(bytes);
            // This has to end the test, as the checks below use the document without asking
            // whether there is one.
            ASSERT_EQ(loaded.result, ScoreLoadResult::Loaded);
            ASSERT_EQ(Bars().GetSystemCount(), 5);
            CheckFrame();
            CheckMusic();
            CheckBarlines();
            CheckTexts(version.toInt());
            bytes = SaveScore(loaded);
        }
    }
}

TEST_F(OldFiles, ThatMakeNoSenseAreRefused)
{
    for (const auto& [name, bytes] : ComposeOldScores({QStringLiteral("298"), QStringLiteral("--faults")}))
        EXPECT_EQ(LoadScore(bytes).result, ScoreLoadResult::Corrupted) << name.toStdString();
}

TEST_F(OldFiles, ThatAreDamagedAreRefusedOrCanBeSavedAndOpenedAgain)
{
    const FileBytes whole = ComposeOldScores({QStringLiteral("272")}).begin()->second;
    // Cuts the file at every 13th byte, from nothing at all up to just before its full length;
    // each piece must be refused.
    for (ptrdiff_t size = 0; size < whole.end() - whole.begin(); size += 13)
        ASSERT_EQ(LoadScore({whole.begin(), whole.begin() + size}).result, ScoreLoadResult::Corrupted) << size;

    // A variable that is not set counts as 0, so 300 is the least, and the environment can only
    // raise the number.
    const int count = std::max(qEnvironmentVariableIntValue("DAMAGED_FILES"), 300);
    for (int seed = 0; seed < count; ++seed) {
        // Each number seeds its own generator, so the damage of a reported seed can be made again
        // without the ones before it.
        std::mt19937 random(seed);
        FileBytes bytes = whole;
        for (int change = 0; change < 4; ++change)
            bytes[random() % bytes.size()] = uint8_t(random() % 2 == 0 ? random() : random() % 12);
        // Refusing a damaged file is fine. One that is accepted must give a score that can be
        // written and read again.
        if (const LoadedScore score = LoadScore(bytes); score.result == ScoreLoadResult::Loaded) {
            ASSERT_EQ(LoadScore(SaveScore(score)).result, ScoreLoadResult::Loaded) << "seed " << seed;
        }
    }
}

} // namespace
