#include "ImageEditor/Gear.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/ScoreViewState.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/ScoreView/ScoreContext.h"

#include <QObject>
#include <algorithm>

namespace vx {

namespace {

constexpr uint32_t VoiceColourBits = 3;
constexpr size_t MostKeptPageImages = 12;

/// A drawing pass on the screen.
class ScreenPass
{
public:
    ScreenPass(ScoreDrawContext& context, CDC& device) : context(context) { context.Attach(&device, false, false); }
    ~ScreenPass() { context.Detach(); }
    ScreenPass(const ScreenPass&) = delete;
    ScreenPass& operator=(const ScreenPass&) = delete;

private:
    ScoreDrawContext& context;
};

bool Overlap(const CRect& a, const CRect& b) { return a.ToQRect().intersects(b.ToQRect()); }

const PageImage* FindPageImage(const ScorePage& page)
{
    const PageImageList& images = page.GetPart().pageImages;
    const auto index = size_t(page.GetIndex());
    return index < images.size() && !images[index].path.IsEmpty() ? &images[index] : nullptr;
}

} // namespace

void ScoreContext::Draw(CDC& device, const CRect& clip)
{
    const IPropertiesOwner& settings = ProgramSettings();
    ScoreViewState state;
    state.currentPage = &GetCurrentPage();
    state.showsMargins = settings.GetPageBool(app_setting::ShowMargins);

    const ScreenPass pass(drawContext, device);
    drawContext.SetColourByIndex((settings.GetDword(app_setting::VoiceColourMode) & VoiceColourBits) != 0);
    for (int index = 0; index < drawContext.GetPageCount(); ++index)
        if (Overlap(drawContext.GetPageRectWithShadow(index), clip))
            score.GetPages()[index]->Draw(drawContext, &state, &clip);
}

void ScoreContext::DrawPageImages(CDC& device, const CRect& clip)
{
    const ScreenPass pass(drawContext, device);
    for (int index = 0; index < drawContext.GetPageCount(); ++index) {
        if (!Overlap(drawContext.GetPageRectWithShadow(index), clip))
            continue;
        const ScorePage& page = *score.GetPages()[index];
        const PageImage* source = FindPageImage(page);
        const QString missing = source != nullptr ? QObject::tr("%1 cannot be read.").arg(source->path.ToQString())
                                                  : QObject::tr("This page has no image.");
        page.DrawImage(drawContext, GetPageImage(index), clip, missing);
    }
}

const CBitmap* ScoreContext::GetPageImage(int index)
{
    const PageImage* source = FindPageImage(*score.GetPages()[index]);
    if (source == nullptr)
        return nullptr;
    if (pageImages.count(index) == 0) {
        if (pageImages.size() >= MostKeptPageImages) { // the one that is farthest away goes
            const int first = pageImages.begin()->first, last = pageImages.rbegin()->first;
            pageImages.erase(index - first > last - index ? first : last);
        }
        CBitmap& bitmap = pageImages[index];
        CGear scan;
        if (scan.LoadPage(source->path, source->page + 1) == 0) {
            const ToolkitImage& pixels = scan.GetPage();
            const CSize size = scan.GetImageSize();
            const CRect place = drawContext.GetPageRect(index);
            bitmap.CreateFromBits1(std::min(place.Width(), size.cx), std::min(place.Height(), size.cy), size.cx,
                                   size.cy, ImageBits(pixels), size_t(pixels.stride) * size.cy, true, true);
        }
    }
    const CBitmap& bitmap = pageImages[index];
    return bitmap.HasPixmap() ? &bitmap : nullptr;
}

} // namespace vx
