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
#include <iostream>
#include <string>

using namespace vx;

namespace {

const char* const Usage = R"(usage: text-check score|lines|dump ENGINE DICTIONARY FILE...

  score       lists the lyrics, chords, texts and expressions of the recognised score, with lyrics under any staff
  lines       lists the lines of text on the first page as "PASS: [x y width height] WORDS", in pixels of the file, and
              again after each pass that has changed them. A "chord:" tells what each glyph in the name of a chord may
              be, with its price; and who has changed or doubted the name, and why. "%" is a flat, and "*" what nobody
              could read; with one in its name, a chord becomes a text.
  dump        adds all that the engine knows of them, in pixels of the page that was read: a coarse one is enlarged
  ENGINE      0 our own, 2 tesseract
  DICTIONARY  0 English, 1 German, 2 none
)";

void ListScore(const CRecogList& list)
{
    CScoreDocument document;
    CRecogManager job(document.GetScore(), list);
    job.tellUser = [](const CString&, uint32_t) { return answer::Ok; };
    CMultithreadProgressDlg progress(1, list.CountItems(), nullptr);
    if (job.Run(progress))
        std::cout << WordListing::Of(document.GetScore()).AsText();
}

/// Where it stands in the file. The recogniser may have read a larger page.
std::string PlaceInFile(const CRect& box, CSize file, CSize page)
{
    const auto column = [&](int x) { return x * file.cx / page.cx; };
    const auto row = [&](int y) { return y * file.cy / page.cy; };
    return RectText(RectToXYWH({column(box.left), row(box.top), column(box.right), row(box.bottom)}));
}

CSize SizeOf(const ToolkitImage& image) { return {ImageWidth(image), ImageHeight(image)}; }

std::string WordsOf(const LineResult& line)
{
    std::string text;
    for (const SymbolResult& word : line)
        text += ' ' + word.Recognized.ToStdString();
    return text;
}

void ListLines(const CRecogItem& page, bool dump)
{
    PageImages images;
    if (!images.LoadImages(page))
        return;
    const CSize file = SizeOf(images.bilevel);
    std::vector<std::string> before;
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
            if (dump)
                std::cout << engine->Dump();
            for (const NoteOnChord& note : engine->NotesOnChords())
                std::cout << "chord: " << PlaceInFile(note.box, file, page) << ' ' << note.text << '\n';
        }
        if (std::string_view(pass) == "doubtful chords") { // the last one
            engine->CompleteLines();
            showChanges("other engine", *engine, page);
        }
    });
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    RememberMainThread();
    InitResources();
    if (argc < 5) {
        std::cerr << Usage;
        return 2;
    }
    ProgramSettings().SetInt(app_setting::TextEngine, std::atoi(argv[2]));
    ProgramSettings().SetInt(app_setting::Dictionary, std::atoi(argv[3]));
    ProgramSettings().SetBool(app_setting::LyricsOutsideSystems, true);
    const std::string_view mode = argv[1];
    for (int i = 4; i < argc; ++i) {
        std::cout << "== " << argv[i] << '\n';
        if (mode == "score")
            ListScore(CRecogList::OfFile(CString(argv[i])));
        else
            ListLines({argv[i]}, mode == "dump");
    }
    return 0;
}
