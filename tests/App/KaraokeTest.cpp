// The karaoke view: which words it shows at a time, and in which colour.

#include "EventListTest.h"
#include "MIDI/Playback/PlayHints.h"
#include "UI/MidiViews/MidiKaraokeView.h"
#include "UI/Theme/Theme.h"

#include <QBitmap>
#include <QPainter>

namespace vx {

namespace {

// Checks the karaoke view in two ways: Words reads the text of its lines, and CurrentInk cuts out
// the syllable being sung, to be compared with the same word drawn by InkOf. Songs come as
// MusicXML from SongOf or as MIDI files. A test sets document and calls OpenKaraoke before it asks
// for pictures or words.
class Karaoke : public EventListTest
{
protected:
    /// Each note is a half note with the syllables of its verses. Two bars are sung three times, and a third once.
    static QByteArray SongOf(const std::vector<std::vector<QByteArrayList>>& parts)
    {
        QByteArray names;
        QByteArray music;
        for (const auto& notes : parts) {
            // The music grows with each part, so its length gives every part an id of its own,
            // beginning with P0.
            const QByteArray id = "P" + QByteArray::number(music.size());
            names += "<score-part id='" + id + "'><part-name>Voice</part-name></score-part>";
            music += "<part id='" + id + "'>";
            for (size_t note = 0; note < notes.size(); ++note) {
                // Two half notes make a bar: notes 0 and 1 are bar 1, notes 2 and 3 bar 2. A part
                // needs an even number of notes, or its last bar is never closed.
                music += note % 2 == 0 ? "<measure number='" + QByteArray::number(int(note / 2 + 1)) + "'>" : "";
                if (note == 0)
                    music += "<attributes><divisions>1</divisions><time><beats>4</beats><beat-type>4</beat-type></time>"
                             "<clef><sign>G</sign><line>2</line></clef></attributes>";
                music += "<note><pitch><step>G</step><octave>4</octave></pitch><duration>2</duration><type>half</type>";
                for (int verse = 0; verse < notes[note].size(); ++verse) {
                    // An empty text is left out but keeps its verse number, so "a", "", "c" gives
                    // verses 1 and 3.
                    if (!notes[note][verse].isEmpty())
                        music += "<lyric number='" + QByteArray::number(verse + 1) +
                                 "'><syllabic>single</syllabic><text>" + notes[note][verse] + "</text></lyric>";
                }
                music += "</note>";
                music += note == 3 ? "<barline><repeat direction='backward' times='3'/></barline>" : "";
                music += note % 2 == 1 ? "</measure>" : "";
            }
            music += "</part>";
        }
        return "<?xml version='1.0'?><score-partwise><part-list>" + names + "</part-list>" + music +
               "</score-partwise>";
    }

    void OpenKaraoke()
    {
        Run(commands::KaraokeView);
        karaoke = dynamic_cast<CMidiKaraokeView*>(app->GetFrame()->GetCurrentFrame()->GetCurrentView());
        ASSERT_NE(karaoke, nullptr);
    }

    QImage PictureAt(int32_t time)
    {
        CPlayTimeHint hint(document->GetMidi());
        hint.playPosition = time;
        document->UpdateMidiViews({MidiHint::PlayTime, nullptr, nullptr, &hint});
        return karaoke->GetWidget()->grab().toImage();
    }

    /// Returns the pixels that have the colour of the syllable being sung, cut to their box.
    static QRegion CurrentInk(const QImage& picture)
    {
        const QRgb colour = QColorFromColorRef(GetCurrentTheme().GetConfiguredColor(KaraokeColor::CurrentLyric)).rgb();
        // With MaskOutColor the pixels of the colour come out black, which a QBitmap counts as
        // set, so the region holds just these. Only exact matches count, not the blended edges of
        // letters.
        const QRegion ink(QBitmap::fromImage(picture.createMaskFromColor(colour, Qt::MaskOutColor)));
        // Moved to the origin, so that two pictures compare equal wherever the word stands in
        // them.
        return ink.translated(-ink.boundingRect().topLeft());
    }

    static QRegion InkOf(const char* word)
    {
        QImage picture(400, 100, QImage::Format_RGB32);
        picture.fill(QColorFromColorRef(GetCurrentTheme().GetConfiguredColor(KaraokeColor::Background)));
        // Font and size have to be those the view draws with, or the shapes differ.
        QFont font(QStringLiteral("Times New Roman"));
        font.setPixelSize(40);
        QPainter painter(&picture);
        painter.setFont(font);
        painter.setPen(QColorFromColorRef(GetCurrentTheme().GetConfiguredColor(KaraokeColor::CurrentLyric)));
        painter.drawText(20, 60, QLatin1String(word));
        return CurrentInk(picture);
    }

    QStringList Words()
    {
        // Lets the view work out its lines for the start of the song before they are read.
        PictureAt(0);
        QStringList lines;
        for (const KaraokeLine& line : karaoke->GetLines()) {
            lines.append(QString());
            for (const KaraokeSyllable& syllable : line.syllables)
                lines.back() += syllable.text;
            lines.back() = lines.back().simplified();
        }
        return lines;
    }

    CMidiKaraokeView* karaoke = nullptr;
};

TEST_F(Karaoke, EachPassShowsItsVerseInTheCurrentColour)
{
    document = Open(MakeFile("song.xml", SongOf({{{"Morning", "Noon", "Night"},
                                                  {"breaks", "burns", "falls"},
                                                  {"early", "hot", "slowly"},
                                                  {"again"},
                                                  {"Farewell"},
                                                  {"now"}}})));
    OpenKaraoke();
    // Three passes over the first four notes, one for each verse, and then the last two notes: 3 x
    // 4 + 2 = 14. A note with a single verse, such as "again", is sung alike in each pass.
    const char* sung[] = {"Morning", "breaks", "early", "again",  "Noon",  "burns",    "hot",
                          "again",   "Night",  "falls", "slowly", "again", "Farewell", "now"};
    for (const CommandId scrolling : {commands::KaraokeScrollLyrics, commands::KaraokeScrollBall}) {
        Run(scrolling);
        EXPECT_TRUE(ActionOf(scrolling).isChecked());
        for (int note = 0; note < int(std::size(sung)); ++note) {
            // A half note lasts 240 ticks, and 10 more lead into it: "Noon", at index 4, is looked
            // for at 970.
            const QRegion shown = CurrentInk(PictureAt(note * 240 + 10));
            EXPECT_FALSE(shown.isEmpty());
            EXPECT_TRUE(shown == InkOf(sung[note])) << sung[note] << " " << scrolling;
        }
    }
    EXPECT_EQ(karaoke->FindParentFrame()->GetWidget()->height(), app->GetFrame()->GetMdiViewportRect().Height() / 3);
    const int windows = CountWindows();
    // A second run of the command opens no second window, and closing the view gives the full
    // height back to the window that is left.
    Run(commands::KaraokeView);
    EXPECT_EQ(CountWindows(), windows);
    karaoke->FindParentFrame()->GetWidget()->close();
    Settle();
    EXPECT_EQ(app->GetFrame()->GetCurrentFrame()->GetWidget()->height(),
              app->GetFrame()->GetMdiViewportRect().Height());
}

TEST_F(Karaoke, LinesGoWithTheirTracksAndStandInColumns)
{
    // The first part sings "a d", then "e", then "c f", since its first note has no second verse.
    // The second part has no words and gets no line.
    document = Open(MakeFile("song.xml", SongOf({{{"a", "", "c"}, {"d", "e", "f"}, {}, {}},
                                                 {{}, {}, {}, {}},
                                                 {{"Hallelujah"}, {"o"}, {"Amen"}, {"Amen"}}})));
    OpenKaraoke();
    Run(commands::KaraokeScrollBall);
    const QString choir = QStringLiteral("Hallelujah o Amen Amen ").repeated(3).trimmed();
    ASSERT_EQ(Words(), QStringList({QStringLiteral("a d e c f"), choir}));
    // "d" and "o" belong to the second note of their parts and stand in one column, though
    // "Hallelujah" needs far more room than "a".
    EXPECT_EQ(karaoke->GetLines()[0].syllables[1].left, karaoke->GetLines()[1].syllables[1].left);

    Track(1).DeleteWithUndo(document->GetTransaction());
    EXPECT_EQ(Words(), QStringList(choir));
}

TEST_F(Karaoke, TheMarksOfKaraokeFilesAreNotSung)
{
    MidiComposer file = Tune();
    int time = 0;
    // Backslash and slash are marks and not text, and \xFC is the Latin-1 ü. A syllable without a
    // space at its end runs on into the next, so the score below gets its dash after "Grü" but
    // none after "Au".
    for (const char* text : {"\\Gr\xFC", "ne ", "Au ", "/und ", "Wald"})
        file.Text(std::exchange(time, time + 120), meta::Lyric, text);
    document = Open(MakeMidiFile(file));
    OpenKaraoke();
    EXPECT_EQ(Words(), QStringList(QStringLiteral("Grüne Au und Wald")));

    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::MidiToScore);
    document = ActiveDocument();
    OpenKaraoke();
    Run(commands::KaraokeShowDashes);
    EXPECT_EQ(Words(), QStringList(QStringLiteral("Grü-ne Au und Wald")));
}

TEST_F(Karaoke, PlainTextsOfAKaraokeFileAreSungByItsMelody)
{
    MidiComposer file;
    file.Track().Text(0, meta::Text, "@KMIDI KARAOKE FILE").Text(0, meta::Text, "@TA walk").Text(0, meta::Text, "@L");
    // The words stand in a track without notes. They start at 120, 240 and 360, like the notes of
    // the third track and unlike those of the second, at 0 and 480, so the third must get them.
    file.Text(120, meta::Text, "\\Au").Text(240, meta::Text, "tumn").Text(360, meta::Text, " leaves/");
    file.Track().Note(0, 480, 40, 1).Note(480, 480, 40, 1);
    file.Track().Note(120, 110, 72).Note(240, 110, 71).Note(360, 110, 69);
    const QString path = PathOf("walk.kar").ToQString();
    ASSERT_TRUE(QFile::copy(MakeMidiFile(file).ToQString(), path));
    document = Open(path);
    OpenKaraoke();
    EXPECT_EQ(Words(), QStringList(QStringLiteral("Autumn leaves")));

    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::MidiToScore);
    document = ActiveDocument();
    // Staves count from 0, so this is the melody, and its last event in the first bar is the note
    // at 360. Its word has lost the space and the slash.
    const CVerticalEventChunk* last = document->GetScore()
                                          .GetParts()
                                          .front()
                                          ->GetSystemManager()
                                          .GetStaff(1)
                                          ->GetMeasure(0)
                                          ->CollectVerticalEvents()
                                          .back();
    EXPECT_EQ(last->GetLyric(0).text, "leaves");
}

} // namespace

} // namespace vx
