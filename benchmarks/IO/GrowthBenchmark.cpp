// Twice the music is to take about twice the time. Each row does its work on music of two sizes and shows how many
// times as long the larger one took, for each doubling; 2 is in proportion, 4 is the square.

#include "Framework/Dialogs/ProgressInterface.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <benchmark/benchmark.h>

#include <QFile>
#include <QTemporaryDir>

#include <cmath>
#include <ctime>

using namespace vx;

namespace {

/// Quarter notes in G major for some staves; now and then one has a sharp.
class LargeFile
{
public:
    // Collects the part list and the parts in one pass but in two texts, since MusicXML wants the
    // whole list before the first part.
    LargeFile(int staves, int bars, int notesInBar)
    {
        QByteArray parts;
        QByteArray list;
        for (int staff = 0; staff < staves; ++staff) {
            const QByteArray id = "P" + QByteArray::number(staff);
            list += "<score-part id=\"" + id + "\"><part-name>" + id + "</part-name></score-part>";
            parts += "<part id=\"" + id + "\">";
            for (int bar = 0; bar < bars; ++bar)
                parts += Measure(staff, bar, notesInBar);
            parts += "</part>";
        }
        QFile file(GetPath());
        if (!file.open(QIODevice::WriteOnly) || file.write("<score-partwise version=\"3.0\"><part-list>" + list +
                                                           "</part-list>" + parts + "</score-partwise>") < 0)
            qFatal("The score could not be written.");
    }

    QString GetPath() const { return folder.filePath(QStringLiteral("large.xml")); }

    void Import(CScoreDocument& document) const
    {
        CProgressInterface progress;
        CEditTransaction building(document, nullptr);
        if (!MusicXMLImporter(document.GetScore(), progress).Import(building, GetPath()))
            qFatal("The score could not be imported.");
    }

private:
    // Only the first bar has attributes. One division is a quarter, so each duration of 1 is a
    // quarter note, and the number of notes serves as the number of beats: 8 notes give 8/4.
    static QByteArray Measure(int staff, int bar, int notes)
    {
        QByteArray text = "<measure number=\"" + QByteArray::number(bar + 1) + "\">";
        if (bar == 0)
            text += "<attributes><divisions>1</divisions><key><fifths>1</fifths></key><time><beats>" +
                    QByteArray::number(notes) + "</beats><beat-type>4</beat-type></time></attributes>";
        for (int note = 0; note < notes; ++note) {
            text += "<note><pitch><step>";
            // Steps of three run through all seven names before one returns: staff 0 begins bar 0
            // with C, F, B, E.
            text += "CDEFGAB"[(staff + bar + 3 * note) % 7];
            // With 8 notes in a bar, notes 0 and 5 of bar 0 are raised and note 4 of bar 1, so the
            // place shifts from bar to bar.
            text += (bar + note) % 5 == 0 ? "</step><alter>1</alter>" : "</step>";
            text += "<octave>4</octave></pitch><duration>1</duration><type>quarter</type></note>";
        }
        return text + "</measure>";
    }

    // Removes the file together with this object, which therefore has to outlive every import from
    // it.
    QTemporaryDir folder;
};

/// Returns the seconds that the work took, without its preparation.
using Work = double (*)(const LargeFile& music);

/// Of the processor, so that other programs don't count.
template <class Function>
double Seconds(const Function& work)
{
    const std::clock_t start = std::clock();
    work();
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// The document is made before the clock starts and destroyed after it was read, so neither counts.
double Import(const LargeFile& music)
{
    CScoreDocument document;
    return Seconds([&] { music.Import(document); });
}

// Imports the music and cuts every measure, but times only the undo.
double UndoCutOfEverything(const LargeFile& music)
{
    CScoreDocument document;
    music.Import(document);
    CPart& part = *document.GetScore().GetParts().front();
    {
        // Lives in a block of its own so that the edit level is gone before Undo is called.
        const EditLevel level(document.GetTransaction(), undo::Cut);
        for (const auto& bar : part.GetSystemManager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures())
                measure->SelectMeasure();
        }
        part.DeleteSelection(document.GetTransaction());
    }
    return Seconds([&] { document.GetHistory().Undo(); });
}

struct Size
{
    int staves;
    int bars;
    int notesInBar;
};

// Runs the same work on the small and on the large music and compares the sums over all rounds.
// The time shown in the row is that of the large music alone; the growth stands in the label.
void Growth(benchmark::State& state, Work work, Size size, int Size::*growing)
{
    // Two doublings multiply the growing member by 4. The long bar thus goes from 1000 to 4000
    // notes; a third doubling would give 8000, more than a bar has places for.
    constexpr int Doublings = 2;
    Size larger = size;
    larger.*growing <<= Doublings;
    const LargeFile smallMusic(size.staves, size.bars, size.notesInBar);
    const LargeFile largeMusic(larger.staves, larger.bars, larger.notesInBar);
    double before = 0;
    double after = 0;
    for (auto _ : state) {
        before += work(smallMusic);
        const double seconds = work(largeMusic);
        state.SetIterationTime(seconds);
        after += seconds;
    }
    // The root spreads the ratio over the doublings: 4 times as long gives 2.00 for each, 16 times
    // as long gives 4.00.
    const double growth = std::pow(after / before, 1.0 / Doublings);
    state.SetLabel(QStringLiteral("%1 times for each doubling").arg(growth, 0, 'f', 2).toStdString());
}
// With 4000 bars the larger one has 16 * 4000 * 8 = 512,000 notes.
constexpr Size Symphony = {16, 1000, 8};
constexpr Size LongBar = {1, 1, 1000}; // A bar has no places for more than some 5,000 notes.
BENCHMARK_CAPTURE(Growth, ImportOfManyBars, Import, Symphony, &Size::bars)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK_CAPTURE(Growth, ImportOfALongBar, Import, LongBar, &Size::notesInBar)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK_CAPTURE(Growth, UndoOfCuttingEverything, UndoCutOfEverything, Symphony, &Size::bars)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();

} // namespace
