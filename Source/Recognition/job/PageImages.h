#pragma once

#include "ImageEditor/ToolkitImage.h"
#include "Recognition/PageRecognizer.h"

namespace vx {

struct CRecogItem;

/// A page as the recogniser wants it. The worker that has taken the page owns it, and only for so long.
struct PageImages
{
    bool LoadImages(const CRecogItem& item); ///< false when the file does not give the page

    /// Fills in the images of the request. A coarse grey page is enlarged, one that lies askew or is bent is
    /// straightened, and then it is read once more.
    PageOutcome Recognize(CPageRecognizer& recognizer, RecogPageRequest& request, CProgressInterface& progress);

    ToolkitImage bilevel; ///< a set bit is paper
    ToolkitImage grey;    ///< empty for a page that was scanned in black and white

private:
    bool MakeBilevel(bool withPaleInk = false);
    void EnlargeLines(int spacing);
};

} // namespace vx
