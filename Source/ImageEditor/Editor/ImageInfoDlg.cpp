/*
 * Tells the user about one page: name, type and folder of its file, page number, bit depth, size,
 * resolution and a small preview. The constructor takes all it needs from the image into members,
 * among them a bilevel copy, so the dialog does not go back to the caller's image. When the dialog
 * opens, the remembered unit is loaded and the copy is previewed. UpdateFields then works out size
 * and resolution from that copy, again after each change of unit. OK stores the unit for the next
 * time.
 */
#include "ImageEditor/Editor/ImageInfoDlg.h"

#include "Framework/Core/NumberText.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/IO/PropertiesOwner.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/ImageImport.h"
#include "ImageEditor/ImageSettings.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CImageInfoDlg.h"

#include <algorithm>

namespace vx {

namespace {

enum Control
{
    UnitButtons = 1056,
    TitleLabel = 1088,
    PageLabel = 1089,
    TypeLabel = 1090,
    FolderLabel = 1091,
    BitsPerPixelLabel = 1093,
    // Each of these four is followed by the label of its unit.
    WidthLabel = 1094,
    HeightLabel = 1096,
    HorizontalResolutionLabel = 1098,
    VerticalResolutionLabel = 1100,
    PreviewFrame = 1119
};

enum UnitText : TextId
{
    Pixels = 24712,
    DotsPerInch = 24713,
    Inches = 24714,
    Millimetres = 24715,
    DotsPerMillimetre = 24716
};

struct Unit
{
    UnitText lengthName;
    double perInch; ///< 0 for pixels.
    int decimals;
    UnitText resolutionName;
};

// The position in this table is the value of the radio group and of the stored setting, so a
// change of order changes what a stored setting means. Lengths take the decimals given here,
// resolutions have none.
constexpr Unit Units[] = {
    {Pixels, 0, 0, DotsPerInch},
    {Inches, 1, 1, DotsPerInch},
    {Millimetres, 1000 * MetersPerInch, 0, DotsPerMillimetre},
};

} // namespace

// The bit depth is read from the image as given, because the copy made below ends up bilevel and
// could no longer tell it.
CImageInfoDlg::CImageInfoDlg(const ToolkitImage& image, const CString& path, int pageNumber, CWnd* parentWindow)
    : CDialog(parentWindow), bitsPerPixel(ImageBitCount(image)), page(pageNumber)
{
    SetFileInfo(path);
    // Not CopyImage, which would round a resolution in true pixels per metre the wrong way.
    if (!image.IsEmpty())
        bilevel = DibToImage(image.Header());
    if (PreparePage(bilevel))
        ConvertToBilevel(bilevel, FindAutoThreshold(bilevel));
    SetForm<Ui::CImageInfoDlg>(*this, [this](Ui::CImageInfoDlg& form) {
        connect(form.buttonGroup, &QButtonGroup::idClicked, this, &CImageInfoDlg::OnUnitChanged);
    });
}

void CImageInfoDlg::SetFileInfo(const CString& path)
{
    folder = PathDirectoryPart(path);
    title = FileTitleOf(path);
    // The first character of the extension is left out, so that ".tif" shows as "TIF".
    type = CString(FileExtensionOf(path)).MidFrom(1);
    type.ToUpper();
}

void CImageInfoDlg::OnInitDialog()
{
    // The unit is an index into Units, so a stored value outside the table goes to the nearest
    // end: 7 becomes 2, -1 becomes 0. It is set before the base class runs, so that a data
    // exchange there finds it.
    unit = std::clamp(ImageSettings().GetInt(app_setting::ImageSizeUnit), 0, int(std::size(Units)) - 1);
    CDialog::OnInitDialog();
    // Only this copy is stretched. The member keeps its own width and height, which UpdateFields
    // reports.
    ToolkitImage shown;
    if (CopyImage(shown, bilevel) == ImageOk)
        StretchToSquarePixels(shown);
    preview.ShowBilevelImage(&shown);
    UpdateFields();
}

void CImageInfoDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, PreviewFrame, preview);
    DataExchangeText(exchange, TitleLabel, title);
    DataExchangeInt(exchange, PageLabel, page);
    DataExchangeText(exchange, TypeLabel, type);
    DataExchangeText(exchange, FolderLabel, folder);
    DataExchangeInt(exchange, BitsPerPixelLabel, bitsPerPixel);
    DataExchangeRadio(exchange, UnitButtons, unit);
}

void CImageInfoDlg::OnOK()
{
    // The unit is already current, as OnUnitChanged reads the buttons at each click. Closing the
    // dialog in another way leaves the setting alone.
    ImageSettings().SetInt(app_setting::ImageSizeUnit, unit);
    CDialog::OnOK();
}

void CImageInfoDlg::OnUnitChanged()
{
    // This brings the clicked button into the unit first, since UpdateFields reads the member and
    // not the control.
    ExchangeDialogData(true);
    UpdateFields();
}

void CImageInfoDlg::UpdateFields()
{
    const int dpiX = GetImageResolutionX(bilevel), dpiY = GetImageResolutionY(bilevel);
    // Without a resolution in both directions only pixels can be shown, which also keeps showSide
    // from dividing by zero. The chosen unit itself stays as it is.
    const Unit& shown = Units[dpiX > 0 && dpiY > 0 ? unit : 0];
    const auto show = [&](Control label, double value, int decimals, UnitText name) {
        SetDialogItemText(label, DecimalText(value, decimals));
        SetDialogItemText(label + 1, StringTableText(name));
    };
    const auto showSide = [&](Control lengthLabel, int pixels, Control resolutionLabel, int dpi) {
        const bool inPixels = shown.perInch == 0;
        // For 1700 pixels at 200 dpi this gives 8.5 inches or 215.9 millimetres, and the line
        // below turns the 200 dpi into about 7.9 dots per millimetre.
        show(lengthLabel, inPixels ? pixels : pixels * shown.perInch / dpi, shown.decimals, shown.lengthName);
        show(resolutionLabel, inPixels ? dpi : dpi / shown.perInch, 0, shown.resolutionName);
    };
    showSide(WidthLabel, ImageWidth(bilevel), HorizontalResolutionLabel, dpiX);
    showSide(HeightLabel, ImageHeight(bilevel), VerticalResolutionLabel, dpiY);
}

void ShowImageFileInfo(const CString& path, int pageIndex)
{
    if (ToolkitImage image; OpenImageFilePage(path, pageIndex, image) == 0)
        CImageInfoDlg(image, path, pageIndex + 1).RunModal();
}

} // namespace vx
