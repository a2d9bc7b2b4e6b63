// Drum patterns: their files, the plan that places them, and the track that plays them.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/Drums/DrumNotes.h"
#include "MIDI/MidiFixture.h"

#include <QDir>

namespace vx {

namespace {

// Patterns go through a file here: SaveSimple writes one, and the tests read it back by name or
// let a DrumTrackPlan place it. An event is given as bar, beat, thousandths of a beat, key, length
// in thousandths and velocity, the first two counted from 0.
class DrumsTest : public MidiFixture
{
protected:
    /// Two bars of 4/4: the kick drum on one, and the snare half a beat after three of the second bar.
    static CDrumData SaveSimple(const char* name)
    {
        // The number of bars is left unset. The event in bar 1 makes it two, as the saved bytes
        // and the barCount read back show.
        CDrumData pattern(name);
        pattern.beatsPerBar = 4;
        pattern.AddEvent({0, 0, 0, 36, 250, 100});
        pattern.AddEvent({1, 2, 500, 38, 9000, 90});
        EXPECT_TRUE(pattern.Save());
        return pattern;
    }

    void SetPlan(const DrumTrackPlan& plan)
    {
        CheckStep([&] { document.GetScore().SetDrumTrackWithUndo(edit, plan, &Manager().GetPart()); });
    }

    // Gives each entry as its name, or "-" for a silence, and its first measure: a silence up to A
    // in measure 4 reads "-0 A4 ". Ends of entries don't show, so a case has to reveal them
    // through the entry that follows.
    static std::string Describe(const DrumTrackPlan& plan)
    {
        std::string text;
        for (const CDrumData& entry : plan.GetEntries())
            text += (entry.IsSilence() ? "-" : entry.name.ToStdString()) + std::to_string(entry.firstMeasure) + " ";
        return text;
    }
};

TEST_F(DrumsTest, EveryStyleHasABuiltInPattern)
{
    // A set, so two patterns of one style count once. Its size reaches DrumStyleCount when no
    // style lacks a pattern.
    std::set<int> styles;
    for (const CString& name : ListDrumPatterns(DrumSource::BuiltIn)) {
        CDrumData pattern(name);
        EXPECT_TRUE(pattern.Load() && pattern.HasEvents()) << name.ToStdString();
        styles.insert(pattern.style);
    }
    EXPECT_EQ(styles.size(), size_t(DrumStyleCount));
    CDrumData waltz("Waltz");
    waltz.Load();
    EXPECT_EQ(DrumStyleName(waltz.style), "Waltz");
    EXPECT_EQ(std::pair(waltz.beatsPerBar, waltz.barCount), (std::pair<uint16_t, uint16_t>(3, 1)));
}

TEST_F(DrumsTest, AFileIsReadWholeOrNotAtAll)
{
    CDrumData pattern = SaveSimple("Rock 1.5");
    EXPECT_EQ(ListDrumPatterns(DrumSource::User), std::vector<CString>{"Rock 1.5"});
    QFile file(pattern.SourcePath(DrumSource::User).ToQString());
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray sound = file.readAll();
    EXPECT_EQ(sound.toHex().toStdString(), "56584450"
                                           "0100"
                                           "00"
                                           "0400"
                                           "0200"
                                           "02000000"
                                           "0000"
                                           "00"
                                           "0000"
                                           "24"
                                           "fa00"
                                           "64"
                                           "0100"
                                           "02"
                                           "f401"
                                           "26"
                                           "2823"
                                           "5a");
    // Overwrites as many bytes as the hex digits stand for, two digits to a byte, so the length of
    // the file stays the same.
    const auto with = [&](int at, const char* hex) {
        return QByteArray(sound).replace(at, int(strlen(hex)) / 2, QByteArray::fromHex(hex));
    };
    // Zeroed beats and bars still load, and barCount comes back as 2 because the last event lies
    // in bar 1. A count larger than the events that follow is refused, just like a file that ends
    // too early.
    const std::tuple<const char*, QByteArray, bool> cases[] = {
        {"no beats and bars", with(7, "00000000"), true},
        {"tag", with(3, "51"), false},
        {"version", with(4, "02"), false},
        {"count", with(11, "ffffffff"), false},
        {"cut", sound.chopped(1), false},
        {"no head", sound.left(9), false},
    };
    for (const auto& [name, bytes, loads] : cases) {
        // The handle stays open over all cases, so the old bytes are cut off and the position goes
        // back to 0 before writing. Without the flush, Load could find an empty or partly written
        // file.
        ASSERT_TRUE(file.resize(0) && file.seek(0) && file.write(bytes) > 0 && file.flush());
        CDrumData read(pattern.name);
        EXPECT_EQ(read.Load(), loads) << name;
        // A refused file leaves the pattern as if new: no events, not even those before the cut,
        // and one bar.
        EXPECT_EQ(read.events.size(), loads ? 2u : 0u) << name;
        EXPECT_EQ(read.barCount, loads ? 2 : 1) << name;
    }
}

TEST_F(DrumsTest, ANameCannotLeadOutOfTheFolder)
{
    // A valid pattern is put one folder above, where "../outside" would find it. Without that
    // copy, finding no events would prove nothing.
    const QString inside = SaveSimple("inside").SourcePath(DrumSource::User).ToQString();
    ASSERT_TRUE(
        QFile::copy(inside, QString(inside).replace(QStringLiteral("Style/inside"), QStringLiteral("outside"))));
    for (const char* name : {"../outside", "..\\outside", "..", "a\nb", ""}) {
        CDrumData pattern(name);
        pattern.Load();
        EXPECT_FALSE(pattern.HasEvents()) << name;
        EXPECT_FALSE(pattern.Save()) << name;
    }
}

TEST_F(DrumsTest, EntriesOfAPlanAreEdited)
{
    // All cases start from "-0 A4 B8 -12 ", whose leading silence the plan adds itself. Silencing
    // A joins it to the silence before it, and a silence at the very end is dropped. A moved
    // border leaves a neighbour at least one measure: B can begin at 5 at the earliest, and A at
    // 10 at the latest, which pushes B to 11. MoveEnd names the last measure that still belongs to
    // the entry, so an end of 5 puts the silence at 6.
    const std::pair<std::function<void(DrumTrackPlan&)>, const char*> cases[] = {
        {[](auto& plan) { plan.Swap(1, 2); }, "-0 B4 A8 -12 "},
        {[](auto& plan) { plan.Swap(1, 0); }, "A0 -4 B8 -12 "},
        {[](auto& plan) { plan.Silence(1); }, "-0 B8 -12 "},
        {[](auto& plan) { plan.Silence(3); }, "-0 A4 B8 "},
        {[](auto& plan) { plan.MoveBegin(2, plan.LowerBeginLimit(2)); }, "-0 A4 B5 -12 "},
        {[](auto& plan) { plan.MoveBegin(1, plan.UpperBeginLimit(1)); }, "-0 A10 B11 -12 "},
        {[](auto& plan) { plan.MoveEnd(1, 5); }, "-0 A4 -6 B8 -12 "},
        {[](auto& plan) { plan.MoveEnd(2, 20); }, "-0 A4 B8 -21 "},
    };
    for (const auto& [change, result] : cases) {
        DrumTrackPlan plan;
        plan.AddPattern("A", 4);
        plan.AddPattern("B", 8);
        plan.AddPattern("", 12);
        change(plan);
        EXPECT_EQ(Describe(plan), result);
    }
}

TEST_F(DrumsTest, PatternsStayAtTheirMusicWhenMeasuresComeAndGo)
{
    DrumTrackPlan plan;
    plan.AddPattern("A", 0);
    plan.AddPattern("B", 16);
    // A negative count means deleted measures. Measures inserted at 16, where B begins, push it to
    // 18, while those at 17 fall inside it and leave it at 16. Deleting 14 to 17 takes the first
    // two measures of B, which then begins at 14; deleting 0 to 15 removes A altogether.
    const struct
    {
        int32_t first, inserted;
        std::string expected;
    } cases[] = {{8, -8, "A0 B8 "},  {0, 4, "A0 B20 "},   {16, 2, "A0 B18 "},
                 {17, 2, "A0 B16 "}, {14, -4, "A0 B14 "}, {0, -16, "B0 "}};
    for (const auto& one : cases) {
        DrumTrackPlan changed = plan;
        if (one.inserted > 0)
            changed.MeasuresInserted(one.first, one.inserted);
        else
            changed.MeasuresDeleted(one.first, -one.inserted);
        EXPECT_EQ(Describe(changed), one.expected) << one.first << " " << one.inserted;
    }
}

TEST_F(DrumsTest, StoredEntriesWithoutMeasuresAreDropped)
{
    CEnfOutStream stored;
    stored.Write<uint16_t>(3);
    // A begins before the score and B ends before it begins, so both go, and A is not trimmed to
    // 0. The last measure is included: C from 4 to 6 is followed by silence from 7.
    for (const auto& [first, last, name] : {std::tuple(-5, 3, "A"), {9, 2, "B"}, {4, 6, "C"}}) {
        stored.Write<int32_t>(first);
        stored.Write<int32_t>(last);
        stored.WriteString(name);
    }
    CEnfInStream stream(stored);
    DrumTrackPlan plan;
    plan.ReadFromEnf(stream);
    EXPECT_EQ(Describe(plan), "-0 C4 -7 ");
}

TEST_F(DrumsTest, TheTrackPlaysThePlanBarByBar)
{
    SaveSimple("Simple");
    MakeScore(1, 6);
    DrumTrackPlan plan;
    plan.AddPattern("Simple", 1);
    plan.AddPattern("", 5);
    SetPlan(plan);
    // A bar has 480 ticks. The snare is at 960 + 2 * 120 + 60 = 1260, and its length of nine beats
    // is cut at the barline, 1440. The two bars repeat until the silence in measure 5.
    EXPECT_EQ(Notes(2), "480+30:36 1260+180:38 1440+30:36 2220+180:38");
    EXPECT_EQ(Track(2).GetInstrument()->GetChannel(), DrumChannel);

    // The pattern moves with its music to measure 2. The bars from 4 on have 240 ticks, so the
    // kick drum at 1920 is heard, but the snare, 300 ticks into its bar, has no place.
    Manager().InsertSystemWithUndo(edit, 0, false);
    Bar(4).SetTimeSignatureWithUndo(edit, 2, 4);
    EXPECT_EQ(Notes(2), "960+30:36 1740+180:38 1920+30:36") << "one bar later, and the last one is short";

    plan.Clear();
    // No file has this name, so the plan yields no drum track at all.
    plan.AddPattern("Missing", 0);
    SetPlan(plan);
    EXPECT_EQ(Part().GetDrumTrack(), nullptr);
}

TEST_F(DrumsTest, APatternFromNotesPlaysThoseNotes)
{
    MidiComposer file;
    file.Track()
        .Metre(0, 3, 2)
        .Track()
        .Note(0, 10, 50, 9)
        .Note(360, 40, 36, 9)
        .Note(400, 40, 38, 9)
        .Note(560, 7, 42, 9);
    // Bars have 360 ticks, and the pattern takes those from 360 to 1080. The notes at 0 and 1080
    // lie outside, the one at 900 is not on the drum channel, and the one at 700 is cut at the
    // barline to 20 ticks.
    Open(file.Note(700, 100, 46, 9).Note(900, 30, 60).Note(1079, 1, 37, 9).Note(1080, 10, 51, 9).Finish());
    CDrumData pattern("Own");
    pattern.AddNotesOf(midi, nullptr, 1, 2);
    ASSERT_TRUE(pattern.Save());

    midi.RemoveAllParts();
    midi.CreatePart(0).AppendSystem();
    // A second object, so the notes have to come from the file. Times are kept in thousandths of a
    // beat and must be rounded on the way back: 333 of them make 39.96 ticks, which has to give 40
    // again.
    CDrumData read("Own");
    read.Load();
    FillFromDrumPattern(Part().AppendTrack(), read);
    EXPECT_EQ(Notes(1), "0+40:36 40+40:38 200+7:42 340+20:46 719+1:37");
    EXPECT_EQ(midi.GetEndTime(), 720);
}

} // namespace

} // namespace vx
