/*
 * Runs one of three jobs from the command line: learning the tables, drawing the samples of one
 * class, or drawing fret numbers for the tests. Learning paints its samples, fits the models to
 * them and hands these to the table and report writers. What throws on the way ends in the handler
 * of main.
 */
#include "Learning.h"
#include "Output.h"
#include "Parallel.h"

#include <algorithm>
#include <iostream>

using namespace vx;
using namespace vx::training;

namespace {

constexpr char Usage[] =
    R"(ocr-training train FOLDER THREADS REMARK   paints glyphs, learns from them, writes the tables and a report
ocr-training sheet LABEL OUT.png           shows the samples of a class such as a, _A, sq or (music), and how the
                                           built-in tables read them
ocr-training frets OUT.png                 makes tests/data/recognition/frets.png
)";

constexpr int CharacterRounds = 4, DigitRounds = 20;
// The report and both pictures use a seed other than the learning's, so that they do not show the
// very glyphs that were learned.
constexpr uint32_t LearningSeed = 1, CheckingSeed = 2;

void Train(const std::string& folder, const std::string& remark)
{
    OcrModels models;
    std::cout << "Digits" << std::endl;
    models.digits = LearnDigits(PaintDigits(DigitRounds, LearningSeed));
    std::cout << "Characters" << std::endl;
    LearnCharacters(PaintCharacters(CharacterRounds, LearningSeed), models);
    WriteTables(models, folder, remark);
    WriteReport(models, PaintCharacters(2, CheckingSeed, true), PaintDigits(4, CheckingSeed), folder + "/report.md");
}

} // namespace

int main(int argc, char** argv)
try {
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.size() == 4 && arguments[0] == "train") {
        // Set before the painting starts, since InParallel reads it. Zero or less becomes 1:
        // without a worker no job would be done.
        threadCount = std::max(1, std::stoi(arguments[2]));
        Train(arguments[1], arguments[3]);
    }
    else if (arguments.size() == 3 && arguments[0] == "sheet") {
        WriteSheet(BuiltInOcrModels(), PaintCharacters(1, CheckingSeed), arguments[1], arguments[2]);
    }
    else if (arguments.size() == 2 && arguments[0] == "frets") {
        WriteFretSheet(PaintDigits(1, CheckingSeed), arguments[1]);
    }
    else {
        std::cerr << Usage;
        return 2;
    }
}
catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
