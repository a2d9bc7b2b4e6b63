// Events without notation, which a score keeps as they are.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/Transcribed.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/WithFonts.h"

namespace vx {

namespace {

// Takes MIDI events through a transcription into a score, through the score's file and back into a
// MIDI model, and compares their bytes. Other tests look at karaoke texts, which must not come
// through, and at the largest event that a score accepts.
class RawEventsInScoresTest : public WithFonts, public MidiFixture
{};

/// Lists those after the start, where a score puts programs of its own, without their channels.
std::string ListRawEvents(const CMidiTrack& track)
{
    std::string text;
    for (const CMidiTrackEvent* event : track.CollectEvents()) {
        if (event->GetChunkTag() == 0 || event->GetAbsoluteTime() == 0 || event->IsMeta(meta::EndOfTrack))
            continue;
        CMidiFileBuffer buffer;
        event->WriteEvent(buffer, ValueMode::Current);
        MidiBytes bytes = buffer.TakeBytes();
        // The status byte is replaced by the bare kind, since the score may play the part on
        // another channel.
        bytes[0] = static_cast<uint8_t>(event->GetKind());
        text += std::to_string(event->GetAbsoluteTime()) + ":" + testing::PrintToString(bytes) + "\n";
    }
    return text;
}

TEST_F(RawEventsInScoresTest, ComeBackFromItsFileAsTheyWereInTheMidiFile)
{
    MidiComposer composer;
    // The events go to the second track, the one with index 1 that is listed below. All four lie
    // after time 0, since ListRawEvents passes over those at the start.
    composer.Track().Track().Note(0, 960, 60).At(60, {0xC0, 68}).At(120, {0xE0, 0x12, 0x50});
    composer.Text(480, meta::Marker, "Coda").At(600, {0xF0, 5, 0x7E, 0x7F, 0x09, 0x01, 0xF7});
    Transcribed converted(composer.Finish());
    const std::string wanted = ListRawEvents(*converted.file.GetMidi().GetPart(0)->GetTrack(1));
    // Makes sure that the comparison at the end is not one of two empty lists. The note is not
    // counted among the four.
    ASSERT_EQ(std::count(wanted.begin(), wanted.end(), '\n'), 4) << wanted;

    CEnfOutStream saved;
    converted.score.GetScore().Write(saved);

    CScoreDocument loaded;
    auto context = std::make_shared<EnfReadContext>();
    // The context holds a plain pointer, so the document has to outlive the reading.
    context->document = &loaded;
    CEnfInStream stream(saved, context);
    ASSERT_EQ(loaded.GetScore().Load(stream), ScoreLoadResult::Loaded);
    // The model is built from the loaded score, so this has to follow Load.
    loaded.GetMidi().AttachScore(&loaded.GetScore());
    EXPECT_EQ(ListRawEvents(*loaded.GetMidi().GetPart(0)->GetTrack(1)), wanted);
}

/// With them the words would be looked for in plain texts again.
TEST_F(RawEventsInScoresTest, AScoreIsNoKaraokeFileAndKeepsItsTitle)
{
    MidiComposer file;
    file.Track().Text(0, meta::Text, "@KMIDI KARAOKE FILE").Text(0, meta::Text, "by hand");
    // In karaoke files "@T" begins a title line. The first one gives the title, "A walk", and
    // neither is left among the texts.
    file.Track().Text(0, meta::Text, "@TA walk").Text(0, meta::Text, "@TAnonymous");
    // The syllables stand at the times of the notes below, where they are taken as lyrics. Only
    // "by hand" is left as a plain text.
    file.Text(120, meta::Text, "\\Au").Text(240, meta::Text, "tumn").Text(360, meta::Text, " leaves/");
    file.Track().Note(120, 110, 72).Note(240, 110, 71).Note(360, 110, 69);
    Transcribed converted(file.Finish());
    EXPECT_EQ(converted.score.GetScore().title, "A walk");
    std::vector<std::string> texts;
    for (const CMidiTrack* track : converted.score.GetMidi().CollectTracks()) {
        for (const CMidiTrackEvent* event : track->CollectEvents()) {
            if (event->IsMeta(meta::Text))
                texts.push_back(dynamic_cast<const CMidiMetaText&>(*event).GetString().ToStdString());
        }
    }
    EXPECT_EQ(texts, std::vector<std::string>({"by hand"}));
}

TEST_F(RawEventsInScoresTest, AreRefusedWhenTheFileCouldNotHoldThem)
{
    MakeScore(1, 1);
    MidiChunkData data;
    data.value1 = status::SysEx;
    // Exactly the limit is accepted. One byte more is refused both as a change of an existing
    // event and as a new one.
    data.bytes.resize(CMidiChunk::MostBytes);
    CMidiChunk* largest = CMidiChunk::Insert(edit, Measure(0, 0), tags::SysExEvent, data);
    ASSERT_NE(largest, nullptr);
    data.bytes.push_back(0);
    EXPECT_FALSE(largest->SetEventDataWithUndo(edit, data));
    EXPECT_EQ(CMidiChunk::Insert(edit, Measure(0, 0), tags::SysExEvent, data), nullptr);
}

} // namespace

} // namespace vx
