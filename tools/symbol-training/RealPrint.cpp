/*
 * Measures how well trained networks read labelled windows of one picture, and writes the result
 * as Markdown. The rows of `windows.tsv` are grouped by network name; for each group the weights
 * are loaded into a new net, which classifies every window of the group. Counts are added up by
 * label, by network and in total. The headline needs that total, so the table rows wait in a
 * stream of their own.
 */
#include "RealPrint.h"

#include "Check.h"
#include "WeightFiles.h"

#include <QImage>

#include <iomanip>
#include <map>
#include <sstream>

namespace vx::training {

namespace {

struct Window
{
    XYWHRect rect;
    std::string rightCodes;
};

struct Tally
{
    int right = 0, all = 0;
};

trevakin::Image LoadPicture(const std::string& path)
{
    // A null image stays null when converted, so the one test below covers a file that could not
    // be read.
    const QImage picture = QImage(QString::fromStdString(path)).convertToFormat(QImage::Format_Grayscale8);
    if (picture.isNull())
        throw std::runtime_error("cannot read " + path);
    trevakin::Image image{picture.width(), picture.height(), 1, {}};
    // Copied row by row, because QImage pads its scan lines to a multiple of four bytes while
    // `pixels` has no gaps.
    for (int y = 0; y < image.height; ++y)
        image.pixels.insert(image.pixels.end(), picture.constScanLine(y), picture.constScanLine(y) + image.width);
    return image;
}

/// By the names of their networks.
std::map<std::string, std::vector<Window>> LoadWindows(const std::string& path)
{
    std::map<std::string, std::vector<Window>> windows;
    std::ifstream file(path);
    std::string heading, network;
    if (!std::getline(file, heading))
        throw std::runtime_error("cannot read " + path);
    // Skipping white space first leaves the whole rest of the row for `rightCodes`, which may hold
    // several codes with spaces between them.
    for (Window window; file >> network >> window.rect.x >> window.rect.y >> window.rect.width >> window.rect.height &&
                        std::getline(file >> std::ws, window.rightCodes);)
        windows[network].push_back(window);
    return windows;
}

bool IsRight(trevakin::NetId id, int answer, const std::string& rightCodes)
{
    if (rightCodes == "not stored")
        return !IsKept(id, answer);
    // With "12 14" the answer counts as right if SameAnswer accepts it for either code.
    std::istringstream codes(rightCodes);
    for (int code = 0; codes >> code;)
        if (SameAnswer(id, code, answer))
            return true;
    return false;
}

} // namespace

std::string CheckOnRealPrint(const std::string& folder, const std::string& weightsFolder)
{
    const trevakin::Image picture = LoadPicture(folder + "/windows.png");
    std::ostringstream rows, text;
    Tally total;
    for (const auto& [name, windows] : LoadWindows(folder + "/windows.tsv")) {
        const trevakin::NetId id = NetByName(name);
        const std::vector<float> table = ReadNet(weightsFolder, id);
        trevakin::LearnedNet net(id);
        net.Load(table.data(), table.size());
        std::map<std::string, Tally> byLabel;
        int right = 0;
        for (const Window& window : windows) {
            const bool isRight = IsRight(id, net.Classify(picture, window.rect).code, window.rightCodes);
            right += isRight;
            byLabel[window.rightCodes].right += isRight;
            ++byLabel[window.rightCodes].all;
        }
        rows << "| " << name << " | " << right << " of " << windows.size() << " |";
        // Only labels with at least one mistake are listed, and for AllNet none at all: its row
        // shows just the count.
        for (const auto& [label, tally] : byLabel)
            if (tally.right < tally.all && id != trevakin::NetId::AllNet)
                rows << " " << label << ": " << tally.right << "/" << tally.all << ";";
        rows << " |\n";
        total = {total.right + right, total.all + int(windows.size())};
    }
    // With no windows the divisor becomes 1, so the share is 0.0 instead of a division by zero.
    text << "On " << total.all << " labelled windows of real print, which no training sees, **" << std::fixed
         << std::setprecision(1) << 100.0 * total.right / std::max(total.all, 1) << " %** are right.\n\n"
         << "| network | right | codes with mistakes |\n|---|---|---|\n"
         << rows.str();
    return text.str();
}

} // namespace vx::training
