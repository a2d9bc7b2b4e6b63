// Shows what becomes of the words of pages.

#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Framework/WinApi/MessageBox.h"
#include "PageRun.h"
#include "Recognition/job/PageImages.h"
#include "Recognition/job/RecogManager.h"
#include "Resources/ResourceTables.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreDocument.h"
#include "WordListing.h"

#include <QApplication>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

using namespace vx;

namespace {

const char* const Usage = R"(usage: text-check score|lines|ink|dump ENGINE DICTIONARY FILE...
       text-check compare ENGINE DICTIONARY FOLDER FILE...

  score       lists the lyrics, chords, texts and expressions of the recognised score, with lyrics under any staff
  lines       lists the lines of text on the first page as "PASS: [x y width height] WORDS", in pixels of the file, and
              again after each pass that has changed them. In between, notes tell why:
                chord         what each glyph in the name of a chord may be, alone or "with 1 more" behind it, with its
                              price; and who has changed or doubted the name. "%" is a flat, and "*" what nobody could
                              read; with one in its name, a chord becomes a text.
                no chords     the line isn't searched for chords, as too few of its words are like names
                other engine  what tesseract reads where ours is in doubt, and why that is refused
  ink         adds the ink of each name of a chord that couldn't be read, as the engines see it
  dump        adds all that the engine knows of them, in pixels of the page that was read: a coarse one is enlarged.
              Ours begins with what it and the networks have seen, each alone, before that was merged.
  compare     tells which syllables, chords, texts and expressions of the scores have changed, page by page. Run it
              before a change, when it keeps them in FOLDER, and again after it.
  ENGINE      0 our own, 2 tesseract
  DICTIONARY  0 English, 1 German, 2 none
)";

// Recognises the whole file into a fresh document. Each message of the job is answered with Ok, so
// nobody has to sit by. When the run fails the listing is empty, which Compare treats like a page
// without any words.
WordListing WordsOfScore(const char* path)
{
    const CRecogList list = CRecogList::OfFile(CString(path));
    CScoreDocument document;
    CRecogManager job(document.GetScore(), list);
    job.tellUser = [](const CString&, uint32_t) { return answer::Ok; };
    CMultithreadProgressDlg progress(1, list.CountItems(), nullptr);
    return job.Run(progress) ? WordListing::Of(document.GetScore()) : WordListing();
}

// A file that cannot be opened gives no lines. Line ends are dropped, so the result can be
// compared directly with what AsSortedLines returns.
std::vector<std::string> ReadLines(const std::filesystem::path& path)
{
    std::vector<std::string> lines;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
        lines.push_back(line);
    return lines;
}

// Works in two runs. A page without a file in the folder has its words stored there, and a page
// with one is compared with it. A stored file is not written again, so to start from a newer state
// it has to be deleted first. Differences still return 0; only a file that cannot be written gives
// 1.
int Compare(const std::filesystem::path& folder, const std::vector<const char*>& pages)
{
    std::filesystem::create_directories(folder);
    size_t kept = 0, changed = 0, begun = 0;
    for (const char* const page : pages) {
        // The old count is tested and the new one printed, so this shows pages 1, 11, 21 and so
        // on. It goes to stderr, apart from the report on stdout.
        if (begun++ % 10 == 0)
            std::cerr << "Page " << begun << " of " << pages.size() << std::endl;
        std::string name = page;
        // The whole path becomes one file name: "scans/a.tif" is kept as "scans_a.tif.words". Both
        // runs must therefore spell the path of a page alike.
        std::replace(name.begin(), name.end(), '/', '_');
        const std::filesystem::path before = folder / (name + ".words");
        const std::vector<std::string> now = WordsOfScore(page).AsSortedLines();
        if (!exists(before)) {
            std::ofstream file(before);
            std::copy(now.begin(), now.end(), std::ostream_iterator<std::string>(file, "\n"));
            // Flushing brings out write errors that the buffer would hide until the file is
            // closed. A page without words leaves an empty file, which still counts as kept.
            if (!file.flush()) {
                std::cerr << "Cannot write " << before << '\n';
                return 1;
            }
            ++kept;
            continue;
        }
        const std::vector<std::string> then = ReadLines(before);
        if (now == then)
            continue;
        ++changed;
        std::cout << "== " << page << '\n';
        std::vector<std::string> lost, found;
        // Both lists must be sorted: AsSortedLines does that, and the file keeps the order.
        // Repeated lines are counted, so one that was there three times and is now there once is
        // listed as lost twice.
        std::set_difference(then.begin(), then.end(), now.begin(), now.end(), std::back_inserter(lost));
        std::set_difference(now.begin(), now.end(), then.begin(), then.end(), std::back_inserter(found));
        for (const std::string& line : lost)
            std::cout << "- " << line << '\n';
        for (const std::string& line : found)
            std::cout << "+ " << line << '\n';
        std::cout.flush();
    }
    if (kept > 0)
        std::cout << "The words of " << kept << " pages are kept in " << folder << " for the next run.\n";
    // When every page has just been kept there was nothing to compare, and the line is left out.
    // Otherwise only pages that had a file already are counted: with 10 pages of which 3 are new,
    // it says "of 7".
    if (kept < pages.size())
        std::cout << changed << " of " << pages.size() - kept << " pages have changed.\n";
    return 0;
}

/// Where it stands in the file. The recogniser may have read a larger page.
std::string PlaceInFile(const CRect& box, CSize file, CSize page)
{
    // Multiplies before it divides, as these are whole numbers: column 500 of a page 2000 wide is
    // 250 in a file 1000 wide, while 1000 / 2000 alone would already be 0.
    const auto column = [&](int x) { return x * file.cx / page.cx; };
    const auto row = [&](int y) { return y * file.cy / page.cy; };
    return RectText(RectToXYWH({column(box.left), row(box.top), column(box.right), row(box.bottom)}));
}

CSize SizeOf(const ToolkitImage& image) { return {ImageWidth(image), ImageHeight(image)}; }

// Each word brings a space before it, so that the result can follow the text of a rectangle
// directly.
std::string WordsOf(const LineResult& line)
{
    std::string text;
    for (const SymbolResult& word : line)
        text += ' ' + word.Recognized.ToStdString();
    return text;
}

/// Each row of characters stands for two of pixels, so that letters keep their shape.
std::string InkIn(const CRect& box, const ToolkitImage& page)
{
    const PageBitmapInfo bitmap = PageBitmapInfo::OfDib(page.Header());
    std::string ink;
    // The box is cut to the bitmap, since Row and the bit test below have no bounds of their own.
    for (int y = std::max(box.top, 0); y < std::min(box.bottom, bitmap.height); y += 2) {
        // Eight pixels share a byte, the leftmost in the highest bit: column 10 is in byte 1,
        // shifted right by 5. A bit of 0 is ink.
        for (int x = std::max(box.left, 0); x < std::min(box.right, bitmap.width); ++x)
            ink += (bitmap.Row(y)[x / 8] >> (7 - x % 8) & 1) == 0 ? '#' : '.';
        ink += '\n';
    }
    return ink;
}

// RunPage calls back after each pass. The lines and the number of notes shown so far live outside
// the callback, so that each call prints only what is new since the one before.
void ListLines(const CRecogItem& page, std::string_view mode)
{
    PageImages images;
    if (!images.LoadImages(page))
        return;
    // Taken now, because the images are moved into RunPage below and the image that a pass hands
    // over may have another size.
    const CSize file = SizeOf(images.bilevel);
    std::vector<std::string> before;
    size_t notesShown = 0;
    const auto showNotes = [&](CTextOcr& engine, const ToolkitImage& page) {
        // Goes on where the last call stopped, which relies on the engine adding its notes at the
        // end and dropping none.
        for (const std::vector<ReadingNote>& notes = engine.Notes(); notesShown < notes.size(); ++notesShown) {
            const ReadingNote& note = notes[notesShown];
            std::cout << note.about << ": " << PlaceInFile(note.box, file, SizeOf(page)) << ' ' << note.text << '\n';
            // Looks for the "*" only behind the last arrow, in the name that came out in the end.
            // A note without an arrow doesn't count as unread, since a search from npos finds
            // nothing.
            const bool isUnread = note.text.find('*', note.text.rfind("-> ")) != std::string::npos;
            if (mode == "ink" && std::string_view(note.about) == "chord" && isUnread)
                std::cout << InkIn(note.box, page);
        }
    };
    // Place and words are compared together, so a line that only moved is shown again too. Lines
    // that have vanished are not reported.
    const auto showChanges = [&](const char* reason, CTextOcr& engine, CSize page) {
        std::vector<std::string> lines;
        for (const LineResult& line : engine.LineResults())
            lines.push_back(PlaceInFile(BoundsOfLine(line), file, page) + WordsOf(line));
        for (const std::string& line : lines)
            if (std::find(before.begin(), before.end(), line) == before.end())
                std::cout << reason << ": " << line << '\n';
        before = std::move(lines);
    };
    RunPage(std::move(images), [&](const char* pass, const CPageRecognizer& recognizer, const ToolkitImage& image) {
        CTextOcr* engine = recognizer.Symbols().textEngine;
        if (engine == nullptr)
            return;
        const CSize page = SizeOf(image);
        showChanges(pass, *engine, page);
        if (std::string_view(pass) == "text") {
            if (mode == "dump")
                std::cout << engine->Dump();
            showNotes(*engine, image);
        }
        if (std::string_view(pass) == "doubtful chords") { // the last one
            // Completing the lines may add notes and change words, so both are shown once more
            // afterwards, under a reason of their own.
            engine->CompleteLines();
            showNotes(*engine, image);
            showChanges("doubtful words", *engine, page);
        }
    });
}

} // namespace

int main(int argc, char** argv)
{
    // Must come before the application object, which chooses its platform when it is constructed.
    // With this one no display is needed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    RememberMainThread();
    InitResources();
    if (argc < 5) {
        std::cerr << Usage;
        return 2;
    }
    // The settings must stand before the first page is recognised. Text that is no number counts
    // as 0.
    ProgramSettings().SetInt(app_setting::TextEngine, std::atoi(argv[2]));
    ProgramSettings().SetInt(app_setting::Dictionary, std::atoi(argv[3]));
    ProgramSettings().SetBool(app_setting::LyricsOutsideSystems, true);
    const std::string_view mode = argv[1];
    // Here the first argument after the dictionary is the folder, and the pages begin one later.
    // The braces make a vector from that range of pointers.
    if (mode == "compare")
        return Compare(argv[4], {argv + 5, argv + argc});
    for (int i = 4; i < argc; ++i) {
        std::cout << "== " << argv[i] << '\n';
        if (mode == "score")
            std::cout << WordsOfScore(argv[i]).AsText();
        else
            ListLines({argv[i]}, mode);
    }
    return 0;
}
