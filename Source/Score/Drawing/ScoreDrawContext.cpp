// A drawing pass of the draw context: its colours, what is pushed and popped, and clipping.
#include "Score/Drawing/ScoreDrawContext.h"

#include "Framework/GDI/Brush.h"
#include "Framework/GDI/DC.h"
#include "Framework/GDI/Pen.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreUnits.h"

#include <QtGlobal>

#include <algorithm>
#include <cstdlib>
#include <deque>

namespace vx {

namespace {

/// Two thirds of the way to the paper
uint32_t Faded(uint32_t colour, uint32_t paper)
{
    uint32_t faded = 0;
    for (int shift = 0; shift < 32; shift += 8)
        faded |= ((colour >> shift & 0xFF) + 2 * (paper >> shift & 0xFF)) / 3 << shift;
    return faded;
}

} // namespace

/// The device context only points at its pen and brush: the deques keep them where they are.
struct ScoreDrawContext::Tools
{
    struct Pen
    {
        Pen(int style, int width, uint32_t colour) : own(style, width, colour) {}
        CPen own;
        CPen* before = nullptr;
    };
    struct Brush
    {
        explicit Brush(uint32_t colour) : own(colour) {}
        CBrush own;
        CBrush* before = nullptr;
    };

    std::deque<Pen> pens;
    std::deque<Brush> brushes;
    std::vector<uint32_t> textColoursBefore;
};

ScoreDrawContext::ScoreDrawContext(const CETextStyleMgr& textStyles)
    : textStyles(&textStyles), tools(std::make_unique<Tools>())
{
    for (size_t use = 0; use < colours.size(); ++use)
        colours[use] = ScoreColourSettings[use].defaultColour;
}

ScoreDrawContext::~ScoreDrawContext() = default;

int ScoreDrawContext::Stroke(int width, int leastPixels) const
{
    // The usual widths are fractions of an inch, rounded down to layout units. Without the unit that they lost, a
    // line of 1/100 inch would have 2 dots at 300 dpi, and a staff would be a twentieth too small.
    return std::max(leastPixels, ToDevice(width + 1));
}

/// Of a line whose usual width is meant for usual staves. Where all staves are smaller, it is as much thinner. It is
/// one width for the whole score, so that barlines and brackets fit each of the staves that they join.
int ScoreDrawContext::StrokeForStaves(int width, int leastPixels) const
{
    constexpr int UsualSpace = CMeasure::DefaultLineSpacing;
    const int space = largestStaffSpace > 0 ? std::min(largestStaffSpace, UsualSpace) : UsualSpace;
    return std::max(leastPixels, qRound(double(Stroke(width)) * space / UsualSpace));
}

// A drawing pass

void ScoreDrawContext::Attach(CDC* dc, bool inBlackAndWhite, bool offScreen)
{
    device = dc != nullptr && dc->GetPainter() != nullptr ? dc : nullptr;
    blackAndWhite = inBlackAndWhite;
    notScreen = offScreen;
    for (size_t use = 0; use < colours.size(); ++use)
        colours[use] = ProgramSettings().GetPageDword(ScoreColourSettings[use].id);
    ReleaseFonts();
}

void ScoreDrawContext::Detach()
{
    PopTextColours(int(tools->textColoursBefore.size()));
    PopBrushes(int(tools->brushes.size()));
    PopPens(int(tools->pens.size()));
    ForgetDevice();
    device = nullptr;
}

bool ScoreDrawContext::UseStaffFonts() { return UseStaffFonts(GetLineSpacing()); }

bool ScoreDrawContext::UseStaffFonts(int lineSpacing, int leastForWords)
{
    const int usualForWords = typicalLineSpacing > 0 ? typicalLineSpacing : GetLineSpacing();
    SetFontScale(device, lineSpacing, std::max(usualForWords, leastForWords), scale);
    return device != nullptr && HasCurrentStaff();
}

// Colours

uint32_t ScoreDrawContext::ColorForFlags(int voice, int flags, uint32_t ownColour) const
{
    if ((flags & DrawBlack) != 0)
        return 0;
    const bool byVoice = colourByIndex && voice >= 0 && voice < VoicesOfStaff;
    const auto ofVoice = [&](ScoreColour first) { return colours[size_t(first) + size_t(voice)]; };

    uint32_t colour = byVoice ? ofVoice(ScoreColour::FirstVoice) : GetColour(ScoreColour::Default);
    if ((flags & DrawAsBackground) != 0)
        colour = GetColour(ScoreColour::Paper);
    else if ((flags & DrawHighlightedEvent) != 0)
        colour = GetColour(ScoreColour::HighlightedEvent);
    else if ((flags & DrawHighlighted) != 0)
        colour = GetColour(ScoreColour::Highlighted);
    else if ((flags & DrawSelected) != 0)
        colour = GetColour(ScoreColour::Selected);
    else if ((flags & DrawAsSlur) != 0)
        colour = GetColour(ScoreColour::Slurs);
    else if ((flags & DrawHidden) != 0)
        colour = byVoice ? ofVoice(ScoreColour::FirstHiddenVoice) : GetColour(ScoreColour::Hidden);
    else if ((flags & DrawInOwnColour) != 0)
        colour = ownColour;

    constexpr int FullStrength = DrawSelected | DrawHighlighted | DrawActive | DrawAsBackground;
    return (flags & FullStrength) != 0 ? colour : Faded(colour, GetColour(ScoreColour::Paper));
}

void ScoreDrawContext::BeginChunkDraw(int flags, int voice, uint32_t ownColour)
{
    PushColour(ColorForFlags(voice, flags, ownColour));
}

void ScoreDrawContext::PushColour(uint32_t colour)
{
    SelectPen(colour, 0);
    PushBrush(colour);
    PushTextColour(colour);
}

void ScoreDrawContext::EndChunkDraw(int count)
{
    PopTextColours(count);
    PopBrushes(count);
    PopPens(count);
}

void ScoreDrawContext::SelectPen(uint32_t colour, int width, int style)
{
    if (device == nullptr)
        return;
    Tools::Pen& pen = tools->pens.emplace_back(style, width, colour);
    pen.before = device->SelectPen(&pen.own);
}

void ScoreDrawContext::PushBrush(uint32_t colour)
{
    if (device == nullptr)
        return;
    Tools::Brush& brush = tools->brushes.emplace_back(colour);
    brush.before = device->SelectBrush(&brush.own);
}

void ScoreDrawContext::PushTextColour(uint32_t colour)
{
    if (device != nullptr)
        tools->textColoursBefore.push_back(device->SetTextColour(colour));
}

void ScoreDrawContext::PopPens(int count)
{
    for (; device != nullptr && count > 0 && !tools->pens.empty(); --count) {
        device->SelectPen(tools->pens.back().before);
        tools->pens.pop_back();
    }
}

void ScoreDrawContext::PopBrushes(int count)
{
    for (; device != nullptr && count > 0 && !tools->brushes.empty(); --count) {
        device->SelectBrush(tools->brushes.back().before);
        tools->brushes.pop_back();
    }
}

void ScoreDrawContext::PopTextColours(int count)
{
    for (; device != nullptr && count > 0 && !tools->textColoursBefore.empty(); --count) {
        device->SetTextColour(tools->textColoursBefore.back());
        tools->textColoursBefore.pop_back();
    }
}

// Clipping

void ScoreDrawContext::ClipToVisibleRanges(const std::vector<XRange>& ranges)
{
    if (device == nullptr)
        return;
    // The ledger lines are drawn under the same clip as the staff, so it only cuts at the sides.
    constexpr int FarAway = 1 << 20;
    const int originX = device->GetOrigin().x;
    CRgn visible;
    visible.SetRectangle(0, 0, 0, 0);
    for (const XRange& range : ranges) {
        CRgn stretch;
        stretch.SetRectangle(originX + DeviceX(range.from), -FarAway, originX + DeviceX(range.to), FarAway);
        CRgn before;
        before.CopyFrom(&visible);
        visible.CombineOr(before, stretch, CRgn::CombineModeOr);
    }
    device->SelectClipRegion(&visible);
}

void ScoreDrawContext::ResetClipRegion()
{
    if (device != nullptr)
        device->SelectClipRegion(nullptr);
}

bool ScoreDrawContext::IsItemInClipColumns(int left, int right, const CRect* clip) const
{
    if (clip == nullptr)
        return true;
    // A symbol may reach beyond its hit rectangle, as a flag does beyond its stem.
    constexpr int OverhangInSpaces = 3;
    const int from = DeviceX(left);
    const int to = DeviceX(right);
    const int overhang = std::max(std::abs(to - from), OverhangInSpaces * GetLineSpacing());
    return clip->right >= from - overhang && clip->left <= to + overhang;
}

} // namespace vx
