// Recognises pages and says how much of what they hold was found.

#include "ImageEditor/Gear.h"
#include "ImageEditor/ImageFiles.h"
#include "PageRun.h"
#include "Painting.h"
#include "SpannerReading.h"

#include <QDir>
#include <QGuiApplication>

#include <cstdio>
#include <map>

using namespace vx;

namespace {

const char* const Usage =
    R"(usage: recognition-check [--show] [--spanners] [--turn DEGREES] [--paint FOLDER [--pass NAME]] FILE-OR-FOLDER...

Prints for each page the staves, systems, barlines, their kinds, the clefs, key and time signatures, and the notes,
rests and other symbols that were found, and that NAME.bars, .signs, .notes and .symbols beside it expect.
NAME.HOW.tif is a degraded copy of NAME.tif and has the same expectation.
  --show    also prints what was found, system by system and staff by staff
  --spanners  prints instead the ties, slurs, hairpins, endings and tuplets of the finished score, against NAME.spanners;
            with --show, those that are missing (-) or invented (+)
  --turn    turns the pages first
  --paint   writes a picture of what each pass has found into the folder
  --pass    paints only that pass
)";

struct Options
{
    bool show = false;
    bool spanners = false;
    double turn = 0;
    QString paintFolder;
    QString pass;
    QFileInfoList files;
};

// Reads options and files in any order. An unknown word, or an option that lacks its value and is
// no existing path, gives back empty options, which main answers with the usage text.
Options ParseArguments(QStringList arguments)
{
    Options options;
    // The first argument is the name of the program.
    for (arguments.removeFirst(); !arguments.isEmpty();) {
        const QString argument = arguments.takeFirst();
        if (argument == u"--show")
            options.show = true;
        else if (argument == u"--spanners")
            options.spanners = true;
        else if (argument == u"--turn" && !arguments.isEmpty())
            options.turn = arguments.takeFirst().toDouble();
        else if (argument == u"--paint" && !arguments.isEmpty())
            options.paintFolder = arguments.takeFirst();
        else if (argument == u"--pass" && !arguments.isEmpty())
            options.pass = arguments.takeFirst();
        else if (QFileInfo(argument).isDir())
            options.files += QDir(argument).entryInfoList({QStringLiteral("*.tif"), QStringLiteral("*.bmp")});
        else if (QFileInfo::exists(argument))
            options.files += QFileInfo(argument);
        else
            return {};
    }
    return options;
}

// Joins the pages of a file into one reading, staff after staff and system after system, because
// the expectation beside the file covers all its pages.
PageReading ReadFile(const QFileInfo& file, const Options& options)
{
    PageReading all;
    int pageCount = 0;
    GetImageFilePageCount(file.filePath(), pageCount);
    // Pages count from 1. If pageCount stays 0, the reading stays empty and everything expected
    // counts as missed.
    for (int number = 1; number <= pageCount; ++number) {
        CGear gear;
        // Here a result other than 0 is a failure, and such a page adds nothing to the reading.
        if (gear.LoadPage(file.filePath(), number) != 0 ||
            (options.turn != 0 && gear.RotatePage(options.turn, true) != 0))
            continue;
        PageReading reading;
        RunPage(std::move(gear.GetPage()), [&](const char* pass, const CPageRecognizer& recognizer,
                                               const ToolkitImage& page) {
            // Each pass overwrites the reading of the one before, so the state after the last pass
            // is what gets scored. This has to come before the return below, which is taken
            // whenever nothing is to be painted.
            reading = PageReading::Of(recognizer);
            if (options.paintFolder.isEmpty() || (!options.pass.isEmpty() && options.pass != QLatin1String(pass)))
                return;
            // The complete base name keeps the HOW of a degraded copy, so page 2 of "a.blur.tif"
            // gives "a.blur-2-PASS.png" and does not overwrite the picture of "a.tif".
            const QString name =
                QStringLiteral("%1-%2-%3.png").arg(file.completeBaseName()).arg(number).arg(QLatin1String(pass));
            if (const QImage picture = PaintPass(pass, recognizer, page); !picture.isNull())
                picture.save(QDir(options.paintFolder).filePath(name), nullptr, 80);
        });
        all.systems.insert(all.systems.end(), reading.systems.begin(), reading.systems.end());
        all.signs.insert(all.signs.end(), reading.signs.begin(), reading.signs.end());
        all.notes.insert(all.notes.end(), reading.notes.begin(), reading.notes.end());
        all.symbols.insert(all.symbols.end(), reading.symbols.begin(), reading.symbols.end());
        // Each page brings its own sorted list, but the joined list must be sorted as a whole:
        // SymbolsText groups equal neighbours, and the score compares it in order with the sorted
        // expectation.
        std::sort(all.symbols.begin(), all.symbols.end());
    }
    return all;
}

// The first column is 32 characters wide and each further one 13, a blank included. Both formats
// in PrintTallies fill the same 13, so a change to one needs the others changed too.
void PrintHeadings(const std::vector<const char*>& headings)
{
    std::printf("%-32s", "right/expected +invented");
    for (const char* heading : headings)
        std::printf(" %12s", heading);
    std::printf("\n");
}

// A tally of 7 right among 9 expected with 2 invented prints as "7/9 +2"; the plus part is left
// blank when nothing was invented.
void PrintTallies(const std::string& name, const std::vector<Tally>& tallies, bool inPercent)
{
    std::printf("%-32s", name.c_str());
    for (const Tally& tally : tallies) {
        if (inPercent)
            std::printf(" %10.1f %%", tally.Percent());
        else
            std::printf(" %4d/%-4d%3s", tally.right, tally.expected,
                        tally.invented > 0 ? ("+" + std::to_string(tally.invented)).c_str() : "");
    }
    std::printf("\n");
}

void PrintScore(const std::string& name, const PageScore& score, bool inPercent)
{
    PrintTallies(name,
                 {score.staves, score.systems, score.barlines, score.kinds, score.clefs, score.keys, score.times,
                  score.notes, score.values, score.accidentals, score.dots, score.marks, score.rests, score.symbols},
                 inPercent);
}

// baseName ends at the first dot and completeBaseName at the last. For "a.tif" both are "a", so it
// is clean; for "a.blur.tif" they are "a" and "a.blur", so it is degraded.
const char* GroupOf(const QFileInfo& file) { return file.baseName() == file.completeBaseName() ? "clean" : "degraded"; }

// Runs instead of the page check and takes only the file names, so turning and painting have no
// effect here. The totals are printed as counts, not in percent.
void CheckSpanners(const Options& options)
{
    PrintHeadings({SpannerKinds.begin(), SpannerKinds.end()});
    std::map<std::string, SpannerScore> totals;
    for (const QFileInfo& file : options.files) {
        const SpannerScore score =
            SpannerScore::Of(ExpectedSpanners(file.dir().filePath(file.baseName()).toStdString()),
                             RecognizedSpanners(file.filePath().toStdString()));
        PrintTallies(file.fileName().toStdString(), score.tallies, false);
        if (options.show)
            std::fputs(score.mistakes.c_str(), stdout);
        totals[GroupOf(file)] += score;
    }
    for (const auto& [name, total] : totals)
        PrintTallies(name, total.tallies, false);
}

} // namespace

int main(int argc, char** argv)
{
    // Qt picks its platform plugin while the application is constructed, so this must be set
    // before. It lets the tool run without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const Options options = ParseArguments(application.arguments());
    // Empty after a bad argument, but also when the given folders hold no matching picture.
    if (options.files.isEmpty()) {
        std::fputs(Usage, stderr);
        return 2;
    }
    if (!options.paintFolder.isEmpty())
        QDir().mkpath(options.paintFolder);

    // The comma runs the check first and then returns 0; mistakes in the reading do not change the
    // exit code.
    if (options.spanners)
        return CheckSpanners(options), 0;

    PrintHeadings({"staves", "systems", "barlines", "kinds", "clefs", "keys", "times", "notes", "lengths",
                   "accidentals", "dots", "marks", "rests", "symbols"});
    std::map<std::string, PageScore> totals;
    for (const QFileInfo& file : options.files) {
        // The base name drops HOW as well, so "a.tif" and "a.blur.tif" are both measured against
        // "a.bars" and its companions.
        const PageReading found = ReadFile(file, options),
                          expected = PageReading::Expected(file.dir().filePath(file.baseName()).toStdString());
        const PageScore score = PageScore::Of(expected, found);
        PrintScore(file.fileName().toStdString(), score, false);
        if (options.show)
            std::fputs((found.BarsText() + found.SignsText() + found.NotesText() + found.SymbolsText()).c_str(),
                       stdout);
        // A page without expected systems still gets its line, but stays out of the totals, where
        // whatever was found on it would count as invented.
        if (!expected.systems.empty())
            totals[GroupOf(file)] += score;
    }
    // The map is ordered by name, so "clean" comes before "degraded"; a group without pages has no
    // line.
    for (const auto& [name, total] : totals)
        PrintScore(name, total, true);
    return 0;
}
