/*
 * Runs the page recogniser over a painted scene and notes which windows it shows to one network.
 * The grey scene is first turned into a bilevel page with a resolution; a callback then gathers
 * the windows while the page is processed.
 */
#include "Recorder.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "ImageEditor/BitRow.h"
#include "ImageEditor/ToolkitImage.h"
#include "Recognition/PageRecognizer.h"

namespace vx::training {

namespace {

/// With the resolution at which its staff has the usual size. A set bit is paper.
ToolkitImage BilevelPageOf(const Scene& scene)
{
    constexpr double SpacesPerInch = 14.5;
    const trevakin::Image& grey = scene.Page();
    ToolkitImage page = NewBilevelImage(grey.height, grey.width);
    // The leftmost pixel of a byte is its highest bit: x = 10 sets 0x20 in byte 1.
    for (int y = 0; y < grey.height; ++y)
        for (int x = 0; x < grey.width; ++x)
            if (grey.Row(y)[x] >= 150)
                ImageRow(page, y)[x / 8] |= 0x80 >> x % 8;
    // A staff space of 20 pixels gives 290 dpi.
    const int dpi = int(scene.Space() * SpacesPerInch);
    SetImageResolutionFromFile(page, dpi, dpi);
    return page;
}

} // namespace

std::vector<XYWHRect> RecordQuestions(const Scene& scene, trevakin::NetId id)
{
    const ToolkitImage page = BilevelPageOf(scene);
    std::vector<XYWHRect> windows;
    CPageRecognizer recognizer;
    recognizer.Options().text = false;
    recognizer.onQuestion = [&](trevakin::NetId asked, const XYWHRect& window) {
        if (asked == id && std::find(windows.begin(), windows.end(), window) == windows.end())
            windows.push_back(window);
    };
    RecogPageRequest request;
    request.bitmap = &page.Header();
    // The windows must stay in the scene's own coordinates, which turning the page would change.
    request.deskewAllowed = request.straighteningAllowed = false;
    CProgressInterface progress;
    recognizer.ProcessPage(request, progress);
    return windows;
}

} // namespace vx::training
