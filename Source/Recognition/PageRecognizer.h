#pragma once

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/LearnedNet.h"
#include "Recognition/staves/BarlineSearch.h"
#include "Recognition/staves/PageBend.h"
#include "Score/PageImageList.h"

#include <functional>
#include <future>

namespace vx {

class CProgressInterface;
struct PageInWork;
struct RecognitionPass;
struct StaffMetrics;
struct ToolkitImage;

/// One page for a recogniser. Its images stay with the caller.
struct RecogPageRequest
{
    const DibHeader* bitmap = nullptr;  ///< bilevel, with square pixels; a clear bit is ink
    const ToolkitImage* grey = nullptr; ///< the same page for the networks; without it they see the bitmap
    int leastSpacing = 0;               ///< of the staff lines, in pixels, for a page that can be enlarged
    bool deskewAllowed = true;
    bool straighteningAllowed = true;
    bool turningAllowed = false;
    CScoreBuilder* builder = nullptr; ///< has begun a part; without one the page is only looked at
    PageImage source;                 ///< for the score to remember

    // Answered by the recogniser
    int spacing = 0;            ///< with PageOutcome::Coarse: enlarge the page and ask once more
    int skew = 0;               ///< with PageOutcome::Askew: turn the page by DeskewAngle(skew) and ask once more
    PageBend bend;              ///< with PageOutcome::Bent: Straighten the page and ask once more
    bool tooManyStaves = false; ///< only the first ones were read
};

enum class PageOutcome
{
    Recognized,
    Coarse, ///< its staff lines stand closer than leastSpacing
    Askew,
    Bent,
    MayLieUpsideDown, ///< only when turning is allowed: see to it, and ask once more
    NoStaves,
    TooLarge, ///< a side is longer than LargestPageSide
    Cancelled,
};

/// Recognises one page after the other. Each worker thread owns one; between pages it holds nothing.
class CPageRecognizer
{
public:
    /// What a pass throws, such as std::bad_alloc or CLocMgrSet::TookTooLong, comes out here; the recogniser is ready
    /// for the next page all the same.
    PageOutcome ProcessPage(RecogPageRequest& request, CProgressInterface& progress);

    RecognitionOptions& Options() { return symbols.options; }

    // For tools and tests
    std::function<void(const RecognitionPass& pass, PageInWork& page)> onPassBegins;
    std::function<void(const char* pass)> onPassDone;                         ///< while the page is still there
    std::function<void(trevakin::NetId id, const XYWHRect& rect)> onQuestion; ///< and with each one to a network

    // The page that is being recognised
    const CRunLengthImage& Image() const { return image; }
    const StaffTable& Staves() const { return staves; }
    const PageBarlines& Barlines() const { return barlines; }
    const CLocMgrSet& Symbols() const { return symbols; }

private:
    // Staves and bars (PageRecognizer.cpp)
    PageOutcome ReadPage(RecogPageRequest& request, CProgressInterface& progress);
    bool FindStaves(const StaffMetrics& metrics);
    void CorrectResolution(double staffHeight);
    void FindBarlines();
    void MarkBarlineStrokes();
    void AddOssias(const RecogPageRequest& request);
    void ReleasePage();

    // Symbols (RecognitionPasses.cpp)
    void FindSymbols(const RecogPageRequest& request, std::future<trevakin::Image> picture,
                     CProgressInterface& progress);

    void PassDone(const char* pass) const;

    CRunLengthImage image;
    StaffTable staves;
    PageBarlines barlines;
    CLocMgrSet symbols{image, staves};
};

} // namespace vx
