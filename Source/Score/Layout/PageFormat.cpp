#include "Score/Layout/PageFormat.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/NumberText.h"
#include "Framework/Core/StringTable.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Resources/ResourceTables.h"

#include <QObject>

#include <array>
#include <tuple>

namespace vx {

namespace {

constexpr uint16_t FirstVersionWithLongMargins = 518;
constexpr uint16_t FirstVersionWithSideAdjustments = 578;

constexpr uint32_t PageUnitsSetting = 48; // 0: inches, else metric

constexpr TextId PortraitName = 46005;
constexpr TextId LandscapeName = 46006;
constexpr TextId PresetNames[] = {46028, 46029, 46030, 46031};

constexpr int32_t Millimetre = 360;
constexpr int32_t Inch = 9144;

struct Sheet
{
    int32_t paperKind;
    const char* name;
    int32_t width;
    int32_t height;
    bool wideAtRight; ///< where left pages have their wide margin
};

/// In the order of the presets
constexpr std::array<Sheet, 3> Sheets = {{
    {PageFormat::A4, "A4", 75600, 106920, true},
    {PageFormat::Letter, "Letter", 77724, 100584, true},
    {PageFormat::Legal, "Legal", 77724, 128016, false},
}};
constexpr int FormatsOfSheet = 4;
constexpr int FormatsOfOrientation = FormatsOfSheet * static_cast<int>(Sheets.size());

const Sheet* FindSheet(int32_t paperKind)
{
    for (const Sheet& sheet : Sheets) {
        if (sheet.paperKind == paperKind)
            return &sheet;
    }
    return nullptr;
}

bool ShowsMetricUnits()
{
    const IPropertiesOwner* settings = GetModuleState().settings;
    return settings != nullptr && settings->GetPageInt(PageUnitsSetting) != 0;
}

CString SizeText(double width, double height, const CString& unit)
{
    return DecimalText(width, 1) + " x " + DecimalText(height, 1) + " " + unit;
}

/// " (A4, Portrait)", without what is not known
CString InBrackets(const CString& paper, int32_t orientation)
{
    CString text = paper;
    if (orientation == PageFormat::Portrait || orientation == PageFormat::Landscape) {
        if (!text.IsEmpty())
            text += ", ";
        text += StringTableText(orientation == PageFormat::Portrait ? PortraitName : LandscapeName);
    }
    return text.IsEmpty() ? text : " (" + text + ")";
}

} // namespace

bool operator==(const PageFormat& a, const PageFormat& b)
{
    const auto values = [](const PageFormat& format) {
        return std::tie(format.width, format.height, format.topMargin, format.bottomMargin, format.leftMargin,
                        format.rightMargin, format.topAdjust, format.bottomAdjust, format.leftAdjust,
                        format.rightAdjust, format.paperKind, format.orientation, format.name);
    };
    return values(a) == values(b);
}

// Sizes

void PageFormat::ResetToDefaultSize()
{
    PageFormat fresh;
    fresh.name = name;
    fresh.topAdjust = topAdjust;
    fresh.bottomAdjust = bottomAdjust;
    fresh.leftAdjust = leftAdjust;
    fresh.rightAdjust = rightAdjust;
    *this = fresh;
}

void PageFormat::SetPaper(int32_t newPaperKind, int32_t newOrientation)
{
    paperKind = newPaperKind;
    orientation = newOrientation;
    if (orientation != Portrait && orientation != Landscape)
        return;
    const Sheet* sheet = FindSheet(paperKind);
    if (sheet == nullptr)
        sheet = FindSheet(Letter);
    width = orientation == Portrait ? sheet->width : sheet->height;
    height = orientation == Portrait ? sheet->height : sheet->width;
}

void PageFormat::SetSizeFromPixels(int pixelWidth, int pixelHeight, int dpi)
{
    width = static_cast<int32_t>(int64_t{pixelWidth} * Inch / dpi);
    height = static_cast<int32_t>(int64_t{pixelHeight} * Inch / dpi);
}

void PageFormat::SetWidthCentered(int32_t newWidth)
{
    leftMargin = rightMargin = (newWidth + leftMargin + rightMargin - width) / 2;
    width = newWidth;
}

void PageFormat::SetHeightCentered(int32_t newHeight)
{
    topMargin = bottomMargin = (newHeight + topMargin + bottomMargin - height) / 2;
    height = newHeight;
}

void PageFormat::ApplyMarginAdjustments()
{
    topMargin += topAdjust;
    bottomMargin += bottomAdjust;
    leftMargin += leftAdjust;
    rightMargin += rightAdjust;
}

void PageFormat::Scale(int percent)
{
    for (int32_t* length : {&width, &height, &topMargin, &bottomMargin, &leftMargin, &rightMargin, &topAdjust,
                            &bottomAdjust, &leftAdjust, &rightAdjust})
        *length = static_cast<int32_t>(int64_t{*length} * percent / 100);
    paperKind = Custom;
}

// The built-in formats

int PageFormat::GetPresetIndex(int32_t paperKind, int32_t orientation)
{
    const Sheet* sheet = FindSheet(paperKind);
    return orientation * FormatsOfOrientation + static_cast<int>(sheet - Sheets.data()) * FormatsOfSheet;
}

void PageFormat::SetPreset(int index)
{
    enum Kind
    {
        WithHeader,
        Centred,
        LeftPage,
        RightPage
    };
    const Sheet& sheet = Sheets[index / FormatsOfSheet % Sheets.size()];
    const int kind = index % FormatsOfSheet;
    SetPaper(sheet.paperKind, index / FormatsOfOrientation);

    topMargin = bottomMargin = leftMargin = rightMargin = Inch * 3 / 4;
    if (kind == WithHeader)
        topMargin = Inch * 5 / 2;
    if (kind == LeftPage || kind == RightPage)
        ((kind == LeftPage) == sheet.wideAtRight ? rightMargin : leftMargin) = Inch * 3 / 2;
    name = StringTableText(PresetNames[kind]);
}

// For the user

CString PageFormat::Describe() const
{
    CString paper;
    if (const Sheet* sheet = FindSheet(paperKind))
        paper = sheet->name;
    else if (paperKind == Custom && ShowsMetricUnits())
        paper.Format("%d x %d mm", width / Millimetre, height / Millimetre);
    else if (paperKind == Custom)
        paper = SizeText(1.0 * width / Inch, 1.0 * height / Inch, CString(QObject::tr("in.")));
    return name + InBrackets(paper, orientation);
}

CString PageFormat::DescribeSize() const
{
    const bool metric = ShowsMetricUnits();
    const double unit = metric ? Millimetre : Inch;
    const Sheet* sheet = FindSheet(paperKind);
    return SizeText(width / unit, height / unit, metric ? CString("mm") : CString(QObject::tr("in."))) +
           InBrackets(sheet == nullptr ? "" : sheet->name, orientation);
}

// In files

void PageFormat::Read(CEnfInStream& stream, bool ofDocument)
{
    const bool hasShortMargins = ofDocument && stream.GetVersion() < FirstVersionWithLongMargins;
    width = stream.Read<int32_t>();
    height = stream.Read<int32_t>();
    for (int32_t* margin : {&topMargin, &bottomMargin, &leftMargin, &rightMargin})
        *margin = hasShortMargins ? stream.Read<uint16_t>() : stream.Read<int32_t>();
    paperKind = stream.Read<uint8_t>();
    orientation = stream.Read<uint8_t>();
    name = stream.ReadString();
    templateSlot = stream.Read<uint8_t>();
    if (hasShortMargins)
        return;
    topAdjust = stream.Read<int32_t>();
    bottomAdjust = stream.Read<int32_t>();
    if (stream.GetVersion() >= FirstVersionWithSideAdjustments) {
        leftAdjust = stream.Read<int32_t>();
        rightAdjust = stream.Read<int32_t>();
    }
}

void PageFormat::Write(CEnfOutStream& stream) const
{
    for (const int32_t length : {width, height, topMargin, bottomMargin, leftMargin, rightMargin})
        stream.Write<int32_t>(length);
    stream.Write<uint8_t>(static_cast<uint8_t>(paperKind));
    stream.Write<uint8_t>(static_cast<uint8_t>(orientation));
    stream.WriteString(name);
    stream.Write<uint8_t>(static_cast<uint8_t>(templateSlot));
    for (const int32_t length : {topAdjust, bottomAdjust, leftAdjust, rightAdjust})
        stream.Write<int32_t>(length);
}

int PageFormat::ReadLegacy(CEnfInStream& stream)
{
    stream.Read<uint16_t>();
    orientation = stream.Read<uint16_t>();
    stream.Read<uint16_t>();
    const int resolution = stream.Read<uint16_t>();
    stream.Read<uint16_t>();
    if (resolution == 0) {
        stream.Fail();
        return 0;
    }
    for (int32_t* length : {&width, &height, &topMargin, &bottomMargin, &leftMargin, &rightMargin})
        *length = stream.Read<uint16_t>() * Inch / resolution;
    return resolution;
}

} // namespace vx
