/*
 * Offers the commands that paint samples, train the networks and linear classifiers, and check
 * them. Run picks a command from the words of the command line; training writes its tables into a
 * folder, and the checks read them back from there, so training has to come first. Painting for
 * training and for checks differs in two ways: the seed, and the flag that chooses the fonts held
 * back from training. Errors travel as exceptions up to main, which turns them into a message and
 * an exit code.
 */
#include "Check.h"
#include "LinearTraining.h"
#include "Questions.h"
#include "RealPrint.h"
#include "Scene.h"
#include "Sheets.h"
#include "TextLimits.h"
#include "Training.h"
#include "WeightFiles.h"

#include <malloc.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <future>
#include <iomanip>
#include <iostream>
#include <sstream>
#include <thread>

using namespace vx::training;
using vx::trevakin::LearnedNet;
using vx::trevakin::NetCount;
using vx::trevakin::NetId;

namespace {

constexpr const char* Usage =
    R"(symbol-training sheet NET out.png           40 pictures of each class, to be looked at before any training
symbol-training scene NET out.png           a scrap of a page as this network's training paints it
symbol-training train NET [FOLDER [SHARE]]  trains one network; a share of 0.1 makes a quick trial
symbol-training linear [FOLDER]             trains the two linear classifiers
symbol-training check NET [FOLDER]          its answers on print that no training saw
symbol-training check WINDOWS [FOLDER]      the answers of all on real print, labelled as RealPrint.h says
symbol-training misses NET out.png [FOLDER] the pictures it gets wrong there
symbol-training results [FOLDER [WINDOWS]]  checks everything and writes the table of results
symbol-training examples [FOLDER]           writes the pictures that the program's own tests recognise
symbol-training all [FOLDER [SHARE]]        trains everything, then writes the table of results
NET is the name of a weight table; FOLDER is data/recognition unless given.
)";

constexpr const char* ResultsHead = R"(The following figures are from painted print whose music font and text faces no
training saw, through windows that are misplaced as the program's own are. Every class counts the same; of the
musical symbols only those count that the program keeps, of the characters those of one shape are one.

The painter was improved after looking at what went wrong on this very print, and the font's sharps, flats and naturals
are drawn as narrow as usual: expect a little less on print of yet another kind.

| network | right | of "none of mine" | weakest class | asked for |
|---|---|---|---|---|
)";

// The starts lie far apart because painting counts upwards: PaintGlyphs uses up one seed per
// scene, so from 1000 it would need almost 500 million scenes to reach the next start.
constexpr std::uint32_t TrainingSeed = 1000, RecordingSeed = 500000000, CheckSeed = 900000000, ExampleSeed = 950000000;

struct Linear
{
    Subject subject;
    // Also names the file of the table.
    const char* name;
    // Only for the table of results. The order must be that of the class codes, since CheckLinear
    // lists its shares in that order.
    const char* classes;
};
constexpr Linear LinearClassifiers[] = {{GraceNotes, "graceNotes", "other, grace note, with a slash"},
                                        {JumpSigns, "codaSegno", "coda, segno, other"}};

// The library may answer 0 where it cannot tell the number.
int Cores() { return std::max(1, int(std::thread::hardware_concurrency())); }

// Commands

void Train(NetId id, const std::string& folder, double share, int threads)
{
    const LearnedNet net(id);
    std::vector<int> quota = TrainingQuota(net, id);
    // Rounds down: with a share of 0.1 a class of 25 pictures keeps 2, and one of fewer than 10
    // keeps none.
    for (int& count : quota)
        count = int(count * share);
    SampleSet samples = PaintSamples(id, quota, false, TrainingSeed, threads);
    if (CanLabel(id)) {
        constexpr int FirstPasses = 3, RecordedScenes = 2000;
        // Taken before the set grows, so that the message can tell the two kinds apart.
        const std::size_t painted = samples.Count();
        AddHardSamples(samples, id, TrainNet(samples, TargetsOf(net, id), {FirstPasses}), int(RecordedScenes * share),
                       RecordingSeed, threads);
        std::cerr << net.Name() << ": " << painted << " painted pictures, " << samples.Count() - painted
                  << " recorded or hard ones\n";
    }
    const std::vector<float> table = TrainNet(samples, TargetsOf(net, id), {});
    Write(PathOf(folder, net.Name()), table.data(), table.size() * sizeof(float));
}

void TrainLinearClassifiers(const std::string& folder)
{
    for (const Linear& linear : LinearClassifiers) {
        const auto table = TrainLinear(PaintGlyphs(linear.subject, 8000, false, TrainingSeed));
        // The bytes of the table go out as they lie in memory, and WriteResults reads them back as
        // the same type. Whoever changes the layout of the table has to train again.
        Write(PathOf(folder, linear.name), &table, sizeof table);
    }
}

/// Print that no training saw.
SampleSet CheckSamples(NetId id)
{
    // Networks with many classes get fewer pictures of each, which keeps the total in bounds. The
    // fixed seed makes the "check", "misses" and "results" commands ask about the same print.
    return PaintSamples(id, EvenQuota(id, LearnedNet(id).ClassCount() > 20 ? 100 : 1000), true, CheckSeed, Cores());
}

void SaveMisses(NetId id, const std::string& file, const std::string& folder)
{
    const SampleSet samples = CheckSamples(id);
    SampleSet wrong;
    // The misses are places in the very set that was checked. Each picture is filed under its true
    // class, not under the wrong answer.
    for (std::size_t i : CheckNet(id, ReadNet(folder, id), samples).misses)
        wrong.Add(samples.Picture(i), samples.classes[i]);
    SaveSheet(id, wrong, file);
}

void SaveScene(NetId id, const std::string& file)
{
    // Unlike the other commands, this one shows a new scene at each call, about one in five with
    // the held-back fonts.
    Random random(std::random_device{}());
    const Scene scene(id, random.Chance(0.2), random);
    const vx::trevakin::Image& page = scene.Page();
    // The QImage only borrows the pixels, so the scene must live until the file is saved. Rows
    // follow each other without padding, hence the width as the bytes per line.
    Save(QImage(page.pixels.data(), page.width, page.height, page.width, QImage::Format_Grayscale8), file);
}

void WriteExamples(const std::string& folder)
{
    for (int id = 0; id < NetCount; ++id) {
        const LearnedNet net{NetId(id)};
        const int perClass = net.ClassCount() > 20 ? 4 : net.ClassCount() > 3 ? 12 : 30;
        constexpr int Variety = 10; // one picture in so many is kept: neighbours come from the same scene
        std::vector<int> quota = EvenQuota(NetId(id), perClass * Variety);
        // The last class gets no example pictures.
        quota.back() = 0;
        const SampleSet all = PaintSamples(NetId(id), quota, true, ExampleSeed, Cores());
        SampleSet kept;
        std::vector<int> seen(quota.size(), 0);
        // Counts each class by itself and keeps its pictures 0, 10, 20 and so on: 40 painted ones
        // leave 4.
        for (std::size_t i = 0; i < all.Count(); ++i)
            if (seen[all.classes[i]]++ % Variety == 0)
                kept.Add(all.Picture(i), all.classes[i]);
        SaveExamples(NetId(id), kept, folder + "/" + net.Name() + ".png");
    }
    for (const Linear& linear : LinearClassifiers)
        SaveExamples(PaintGlyphs(linear.subject, 30, true, ExampleSeed), folder + "/" + linear.name + ".png");
}

// Needs the tables of all networks and both linear classifiers in the folder. Without a windows
// folder the part on real print is left out.
void WriteResults(const std::string& folder, const std::string& windows = {})
{
    std::ostringstream text;
    text << "# What the trained values reach\n\nWritten by `symbol-training results`.\n\n";
    if (!windows.empty())
        text << CheckOnRealPrint(windows, folder) << '\n';
    text << ResultsHead << std::fixed << std::setprecision(1);
    for (int id = 0; id < NetCount; ++id) {
        const CheckResult result = CheckNet(NetId(id), ReadNet(folder, NetId(id)), CheckSamples(NetId(id)));
        // Flushed at once, so that progress shows while the next network is being checked.
        std::cout << Describe(NetId(id), result) << std::flush;
        text << "| " << LearnedNet(NetId(id)).Name() << " | " << 100 * result.overall << " % | ";
        // A negative share means that there is none to report, and the cell stays empty.
        if (result.rejected >= 0)
            text << 100 * result.rejected << " %";
        text << " | ";
        // If even the weakest class is fully right, there is no class worth naming.
        if (result.least < 1)
            text << NameOf(NetId(id), result.leastCode) << ": " << 100 * result.least << " %";
        text << " | " << 100 * result.mark << " %" << (result.Passed() ? "" : ", missed") << " |\n";
    }
    text << "\n| linear classifier | right |\n|---|---|\n";
    for (const Linear& linear : LinearClassifiers) {
        const auto table = Read<vx::LinearGlyphClassifier::Table>(PathOf(folder, linear.name)).at(0);
        text << "| " << linear.name << " | " << linear.classes << ": "
             << CheckLinear(table, PaintGlyphs(linear.subject, 1000, true, CheckSeed)) << " |\n";
    }
    Write(folder + "/results.md", text.str().data(), text.str().size());

    std::vector<int> quota = EvenQuota(NetId::AllNet, 300);
    // The last class gets 15 % of what an even quota would paint in total: with 100 classes, 4500
    // pictures beside 300 of each other class. Multiplying before dividing keeps the whole numbers
    // exact enough.
    quota.back() = 300 * int(quota.size()) * 15 / 100;
    const std::string limits =
        TextLimits(ReadNet(folder, NetId::AllNet), PaintSamples(NetId::AllNet, quota, true, CheckSeed, Cores()));
    Write(folder + "/text-limits.tsv", limits.data(), limits.size());
}

void TrainAll(const std::string& folder, double share)
{
    // The longest first, one core each: no network waits for another.
    std::vector<NetId> order{NetId::AllNet, NetId::MusicalSymbolsNet};
    for (int id = 0; id < NetCount; ++id)
        if (std::find(order.begin(), order.end(), NetId(id)) == order.end())
            order.push_back(NetId(id));
    // Shared by the workers: each increment hands out one place in the order, so no network is
    // trained twice. A worker ends when its place is past the end.
    std::atomic<std::size_t> next{0};
    // Must stay declared after the order and the counter, which the workers use by reference. If
    // an exception leaves this function, the futures go first, and their destructors wait for the
    // threads.
    std::vector<std::future<void>> workers;
    for (int i = 0; i < Cores(); ++i)
        workers.push_back(std::async(std::launch::async, [&] {
            for (std::size_t mine; (mine = next++) < order.size();)
                Train(order[mine], folder, share, 1);
        }));
    // Also passes on an exception from a worker, so that no results are written after a failed
    // training.
    for (std::future<void>& worker : workers)
        worker.get();
    TrainLinearClassifiers(folder);
    WriteResults(folder);
}

// False means an unknown command or too few words, and main then prints the usage. Words left out
// at the end fall back to the default folder and a share of 1.
bool Run(const std::vector<std::string>& words)
{
    const std::string command = words.empty() ? "" : words[0];
    const bool hasNet = words.size() >= 2, hasFile = words.size() >= 3;
    auto folderAt = [&](std::size_t place) { return words.size() > place ? words[place] : std::string(TRAINED_DATA); };
    auto shareAt = [&](std::size_t place) { return words.size() > place ? std::stod(words[place]) : 1.0; };

    // The order of the two "check" branches matters: an existing directory is taken as real print
    // before the word is tried as the name of a network.
    if (command == "sheet" && hasFile) {
        const NetId id = NetByName(words[1]);
        SaveSheet(id, PaintSamples(id, EvenQuota(id, 40), false, TrainingSeed, Cores()), words[2]);
    }
    else if (command == "scene" && hasFile)
        SaveScene(NetByName(words[1]), words[2]);
    else if (command == "train" && hasNet)
        Train(NetByName(words[1]), folderAt(2), shareAt(3), Cores());
    else if (command == "linear")
        TrainLinearClassifiers(folderAt(1));
    else if (command == "check" && hasNet && std::filesystem::is_directory(words[1]))
        std::cout << CheckOnRealPrint(words[1], folderAt(2));
    else if (command == "check" && hasNet) {
        const NetId id = NetByName(words[1]);
        std::cout << Describe(id, CheckNet(id, ReadNet(folderAt(2), id), CheckSamples(id)));
    }
    else if (command == "misses" && hasFile)
        SaveMisses(NetByName(words[1]), words[2], folderAt(3));
    else if (command == "results")
        WriteResults(folderAt(1), hasFile ? words[2] : "");
    else if (command == "examples")
        WriteExamples(words.size() > 1 ? words[1] : TEST_EXAMPLES);
    else if (command == "all")
        TrainAll(folderAt(1), shareAt(2));
    else
        return false;
    return true;
}

} // namespace

int main(int count, char** arguments)
{
    // Pages are painted into fresh memory all the time: giving it back to the system each time takes longest of all.
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    // Up to 1 GiB of free memory at the top of the heap stays with the program.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    try {
        const auto start = std::chrono::steady_clock::now();
        // The program's own name is skipped, so the command is word 0. Exit codes are 0 for
        // success, 1 for an error and 2 for wrong usage.
        if (!Run({arguments + 1, arguments + count})) {
            std::cerr << Usage;
            return 2;
        }
        // Goes to the error stream, which keeps the standard output to the results alone.
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
        std::cerr << std::fixed << std::setprecision(1) << taken.count() << " s\n";
    }
    catch (const std::exception& error) {
        std::cerr << "symbol-training: " << error.what() << '\n';
        return 1;
    }
}
