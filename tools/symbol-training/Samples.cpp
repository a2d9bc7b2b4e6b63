/*
 * Produces the labelled pictures that networks are trained on. PaintSamples paints scene after
 * scene until a quota for each class is full, and TrainingQuota or EvenQuota supplies that quota.
 * AddHardSamples lets an already trained network judge further scenes and adds mainly what it gets
 * wrong or is unsure of. Class -1 means "none of the classes"; quotas count it in an extra last
 * place. Scenes are painted in parallel but gathered in the order of their seeds.
 */
#include "Samples.h"

#include "Recorder.h"
#include "TextLine.h"

#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/SymbolCodes.h"

#include <future>
#include <numeric>
#include <stdexcept>

namespace vx::training {

using trevakin::LearnedNet;
using trevakin::NetId;
namespace SymbolCode = trevakin::SymbolCode;

namespace {

// Returns -1 for a code that the network has no class for, which makes the picture a sample of
// "none".
int ClassOf(const LearnedNet& net, int code)
{
    for (int i = 0; i < net.ClassCount(); ++i)
        if (net.SymbolCodeOf(i) == code)
            return i;
    return -1;
}

// A crop that already has the network's input size goes in unchanged; any other is fitted to the
// square first.
void AddPicture(SampleSet& set, const trevakin::Image& page, const XYWHRect& window, int classIndex)
{
    constexpr int Side = trevakin::NetShape::Input;
    trevakin::Image picture = trevakin::CropImage(page, window);
    if (picture.width != Side || picture.height != Side)
        picture = trevakin::FitToCanvas(picture, Side, Side);
    set.Add(picture.pixels.data(), classIndex);
}

/// The pictures of one scene, or of a few lines of text.
SampleSet PaintOne(NetId id, bool heldBack, std::uint32_t seed)
{
    Random random(seed);
    const LearnedNet net(id);
    SampleSet set;
    const bool text = id == NetId::AllNet || id == NetId::NetDigits;
    // NetDigits gets text lines every time, AllNet in about nine scenes of ten. The tenth is
    // music, painted as if for MusicalSymbolsNet.
    if (text && !(id == NetId::AllNet && random.Chance(0.1))) {
        for (int line = 0; line < 4; ++line) {
            const TextLine painted(id == NetId::NetDigits, heldBack, random);
            for (const Question& question : painted.questions)
                AddPicture(set, painted.page, question.window, ClassOf(net, question.code));
        }
        return set;
    }
    // What is left of music in a text area is no character.
    const NetId asked = text ? NetId::MusicalSymbolsNet : id;
    const Scene scene(asked, heldBack, random);
    for (const Question& question : QuestionsAbout(scene, asked, random)) {
        // Questions with these codes are dropped for AllNet, since all its other pictures from
        // music are labelled -1, and that would be a wrong lesson for a symbol that can be read as
        // a character.
        const bool readable =
            question.code == 136 || question.code == 137 || question.code == 145 || question.code == 104;
        if (text && readable)
            continue;
        AddPicture(set, scene.Page(), question.window, text ? -1 : ClassOf(net, question.code));
    }
    return set;
}

// Windows recorded from the recogniser and painted suspects both go to the critic. One is hard if
// the answer is wrong or its margin is below 0.9. The id should be one that CanLabel accepts,
// because the recorded windows get their answers from LabelQuestions.
SampleSet HardSamplesOfScene(const LearnedNet& critic, NetId id, std::uint32_t seed)
{
    constexpr float SureMargin = 0.9F;
    constexpr double ShareOfEasyOnes = 0.15;
    Random random(seed);
    const Scene scene(id, false, random);
    std::vector<Question> questions = LabelQuestions(scene, id, RecordQuestions(scene, id), random);
    // Taken before the suspects are appended, so that an index below it means a recorded window.
    const std::size_t recorded = questions.size();
    for (const Question& suspect : SuspectsOn(scene, id, random))
        questions.push_back(suspect);

    SampleSet set;
    for (std::size_t i = 0; i < questions.size(); ++i) {
        const auto& [window, code] = questions[i];
        const trevakin::SymbolData answer = critic.Classify(scene.Page(), window);
        const bool isHard = answer.code != code || answer.margin < SureMargin;
        // A hard recorded window is added twice and a hard suspect once. An easy recorded window
        // is kept with a chance of 15 %, an easy suspect not at all.
        for (int copies = isHard ? 1 + (i < recorded) : i < recorded && random.Chance(ShareOfEasyOnes); copies > 0;
             --copies)
            AddPicture(set, scene.Page(), window, ClassOf(critic, code));
    }
    return set;
}

// With one thread the work is deferred, and runs in the caller's thread when `get` is called.
std::launch LaunchFor(int threads) { return threads > 1 ? std::launch::async : std::launch::deferred; }
// The factor is odd, so for one network different scene numbers give different seeds, even when
// the product wraps around.
std::uint32_t SeedOfScene(std::uint32_t number, NetId id) { return number * 2654435761U + unsigned(id); }

} // namespace

// Returns one count for each class in the network's order, and a last one for class -1. The later
// rules adjust or replace what the loop has set.
std::vector<int> TrainingQuota(const LearnedNet& net, NetId id)
{
    const int classes = net.ClassCount();
    std::vector<int> quota(classes + 1, 0);
    for (int i = 0; i < classes; ++i) {
        const int code = net.SymbolCodeOf(i);
        // In the last case the classes other than OtherSymbol share a fixed sum: with 5 classes
        // each gets 20000 / 4 = 5000, with 3 classes 15000 / 2 = 7500.
        if (id == NetId::AllNet)
            quota[i] = code >= SymbolCode::SmallA && code <= SymbolCode::SmallZ ? 2600
                       : trevakin::IsDigitCode(code)                            ? 2000
                                                                                : 1300;
        else if (id == NetId::MusicalSymbolsNet)
            quota[i] = code == SymbolCode::WholeRest || (code >= 114 && code <= 124) ? 2600 : 1400;
        else if (id == NetId::NetDigits)
            quota[i] = 3000;
        else if (code == SymbolCode::OtherSymbol)
            quota[i] = 18000;
        else
            quota[i] = (classes > 3 ? 20000 : 15000) / (classes - 1);
    }
    if (id == NetId::StemMiddlesNet || id == NetId::ShortTieNet) // the hard ones
        for (int& count : quota)
            count = count * 3 / 2;
    // Replaces the whole vector, so the numbers must follow the order of the network's classes,
    // with class -1 last.
    if (id == NetId::AccidentalsNet) // it is asked about every place before a head
        quota = {12000, 14000, 12000, 4000, 35000, 0};
    if (id == NetId::SingleDigitsNet) // in small print they differ by a few pixels
        quota = {10000, 10000, 10000, 10000, 10000, 10000, 50000, 0};
    // The last place is still 0 here, so the sum covers the real classes only. Class -1 then makes
    // up 15 % of the whole: 8500 pictures get 1500 more, for 10000 in all.
    if (id == NetId::AllNet || id == NetId::NetDigits)
        quota.back() = std::accumulate(quota.begin(), quota.end(), 0) * 15 / 85;
    return quota;
}

// Only AllNet is also given pictures of class -1 here.
std::vector<int> EvenQuota(NetId id, int perClass)
{
    std::vector<int> quota(LearnedNet(id).ClassCount() + 1, perClass);
    if (id != NetId::AllNet)
        quota.back() = 0;
    return quota;
}

// The same seed gives the same samples for any number of threads, because results are taken in
// scene order and surplus ones dropped. `threads` must be at least 1, or the scene number would
// not advance.
SampleSet PaintSamples(NetId id, const std::vector<int>& quota, bool heldBack, std::uint32_t seed, int threads)
{
    SampleSet all;
    std::vector<int> left = quota;
    int missing = std::accumulate(left.begin(), left.end(), 0);
    all.pixels.reserve(std::size_t(missing) * SampleSet::Pixels);
    std::vector<int> barren(quota.size(), 0); // scenes since a class was last seen

    for (std::uint32_t scene = 0; missing > 0; scene += threads) {
        std::vector<std::future<SampleSet>> painted;
        for (int i = 0; i < threads; ++i)
            painted.push_back(
                std::async(LaunchFor(threads), PaintOne, id, heldBack, SeedOfScene(seed + scene + i, id)));
        for (std::future<SampleSet>& one : painted) {
            const SampleSet set = one.get();
            for (int& scenes : barren)
                ++scenes;
            for (std::size_t i = 0; i < set.Count(); ++i) {
                const int kind = set.classes[i] < 0 ? int(quota.size()) - 1 : set.classes[i];
                // Reset even when the class is already full, since this counts how long a class
                // has not been seen, not how long it has not been needed.
                barren[kind] = 0;
                if (left[kind] <= 0)
                    continue;
                --left[kind];
                --missing;
                all.Add(set.Picture(i), set.classes[i]);
            }
        }
        // Without this, a class that the painters cannot produce would keep the loop running for
        // ever.
        for (std::size_t kind = 0; kind < left.size(); ++kind)
            if (left[kind] > 0 && barren[kind] > 5000)
                throw std::runtime_error("no picture of class " + std::to_string(kind) + " ever comes up");
    }
    return all;
}

// Each batch is collected before the next starts, and all its tasks share the one critic by
// reference. The last batch may be smaller: 10 scenes on 4 threads run as 4, 4 and 2.
void AddHardSamples(SampleSet& samples, NetId id, const std::vector<float>& firstTable, int scenes, std::uint32_t seed,
                    int threads)
{
    LearnedNet critic(id);
    critic.Load(firstTable.data(), firstTable.size());
    for (int first = 0; first < scenes; first += threads) {
        std::vector<std::future<SampleSet>> found;
        for (int scene = first; scene < std::min(first + threads, scenes); ++scene)
            found.push_back(std::async(LaunchFor(threads), HardSamplesOfScene, std::cref(critic), id,
                                       SeedOfScene(seed + scene, id)));
        for (std::future<SampleSet>& one : found) {
            const SampleSet set = one.get();
            for (std::size_t i = 0; i < set.Count(); ++i)
                samples.Add(set.Picture(i), set.classes[i]);
        }
    }
}

} // namespace vx::training
