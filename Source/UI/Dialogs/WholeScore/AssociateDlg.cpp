/*
 * Pairs the pages of a score with pages of image files. OnInitDialog shows `pages` in the table,
 * so they have to be filled before; AddImageFile puts image pages into `images` and the image
 * list. OnAssociate moves an image from there to a page of the score. In both lists a row is the
 * index into its vector, so the two must change together.
 */
#include "UI/Dialogs/WholeScore/AssociateDlg.h"

#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "Resources/ResourceTables.h"
#include "Score/ProgramSettings.h"
#include "forms/ui_CAssociateDlg.h"

#include <utility>

namespace vx {

namespace {

enum AssociateControl
{
    PreviewCheck = 1040,
    PreviewFrame = 1119,
    ImagePageList = 1120,
    ScorePageTable = 1121
};

constexpr int ImageColumn = 1;
constexpr TextId PageOfPart = 24731;
constexpr TextId PageOfOnlyPart = 24732;

CString DescribeImage(const CImgItem& image)
{
    const CString name = PathFileNamePart(image.strPath);
    // An empty path gives an empty cell, whatever page count is left from an earlier image.
    if (image.strPath.IsEmpty() || image.nPageCount == 1)
        return name;
    // Page 2 of a file song.tif with three pages reads "song.tif, p. 2". Passing both texts to one
    // arg call keeps a %2 in a file name from being replaced.
    return QCoreApplication::translate("CAssociateDlg", "%1, p. %2")
        .arg(name.ToQString(), QString::number(image.nImagePage));
}

} // namespace

CAssociateDlg::CAssociateDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CAssociateDlg>(*this, [this](Ui::CAssociateDlg& form) {
        form.previewFrame->SetPaintWindow(&preview);
        connect(form.checkBox1, &QCheckBox::toggled, this, &CAssociateDlg::OnImageSelChange);
        connect(form.listWidget1, &QListWidget::itemSelectionChanged, this, &CAssociateDlg::OnImageSelChange);
        connect(form.pushButton1, &QPushButton::clicked, this, &CAssociateDlg::OnLoadImage);
        connect(form.pushButton2, &QPushButton::clicked, this, &CAssociateDlg::OnAssociate);
        connect(form.pushButton3, &QPushButton::clicked, this, &CAssociateDlg::OnDisassociate);
    });
}

void CAssociateDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, ScorePageTable, pageTable);
    DataExchangeBindControl(exchange, PreviewFrame, preview);
    DataExchangeBindControl(exchange, ImagePageList, imageList);
}

void CAssociateDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    SetButtonChecked(PreviewCheck, ProgramSettings().GetBool(app_setting::PreviewAssociatedImage));
    for (const CImgItem& page : pages) {
        CString label;
        // Parts and pages count from 0, hence the + 1; with one part its number is left out.
        if (nPartCount > 1)
            label.FormatById(PageOfPart, page.nPart + 1, page.nPage + 1);
        else
            label.FormatById(PageOfOnlyPart, page.nPage + 1);
        SetImageCell(pageTable.InsertItem(pageTable.GetItemCount(), label));
    }
    pageTable.SelectRow(0, true);
}

void CAssociateDlg::SetImageCell(int row) { pageTable.SetItemText(row, ImageColumn, DescribeImage(pages[row])); }

void CAssociateDlg::OnImageSelChange()
{
    const int row = imageList.GetSelectedIndex();
    if (row >= 0 && IsButtonChecked(PreviewCheck))
        preview.ShowImageFile(images[row].strPath, images[row].nImagePage);
    else
        preview.ShowToolkitImage(nullptr, false);
}

void CAssociateDlg::OnLoadImage()
{
    const int firstNew = imageList.ItemCount();
    for (const CString& path : AskOpenFileNames(file_type::Image | file_type::All, file_type::Image))
        AddImageFile(path);
    if (imageList.ItemCount() > firstNew) {
        // The first of the new pages is selected; if no file yields a page, the selection stays.
        imageList.SetCurrentRow(firstNew);
        OnImageSelChange();
    }
}

void CAssociateDlg::AddImageFile(CString path)
{
    if (TextEqualsIgnoreCase(FileExtensionOf(path), ".pdf")) {
        // The new path is worked out before exchange assigns it, so scans/song.pdf ends up in pdf
        // and scans/song.tif in path. If the conversion fails, no page is listed.
        const CString pdf = std::exchange(path, PathDirectoryPart(path, true) + FileTitleOf(path) + ".tif");
        if (!ConvertPdfToTiff(pdf, path))
            return;
    }
    UseConvertedPages(path);
    int count = 0;
    GetImageFilePageCount(path, count);
    // A file of three pages makes three entries, numbered from 1.
    for (int page = 1; page <= count; ++page) {
        images.push_back({path, page, count});
        imageList.AddItem(DescribeImage(images.back()));
    }
}

/// Both lists step on, so that each further click makes the next pair.
void CAssociateDlg::OnAssociate()
{
    const int imageRow = imageList.GetSelectedIndex();
    const int pageRow = pageTable.GetNextSelectedRow(-1);
    if (imageRow < 0 || pageRow < 0)
        return;
    const CImgItem& image = images[imageRow];
    CImgItem& page = pages[pageRow];
    // Keeps the page's own place in the score and replaces just the image. This comes before the
    // erase below, which leaves `image` dangling.
    page = {image.strPath, image.nImagePage, image.nPageCount, page.nPart, page.nPage, page.nImage};
    SetImageCell(pageRow);

    imageList.DeleteItem(imageRow);
    images.erase(images.begin() + imageRow);
    // The image after the removed one has moved up into imageRow and is selected; after the last
    // one nothing is.
    imageList.SelectItems(-1, false);
    if (imageRow < imageList.ItemCount())
        imageList.SetCurrentRow(imageRow);
    pageTable.SelectRow(pageRow, false);
    pageTable.SelectRow(pageRow + 1, true);
    OnImageSelChange();
}

void CAssociateDlg::OnDisassociate()
{
    // Goes through all pages, not just the selected one.
    for (size_t row = 0; row < pages.size(); ++row) {
        pages[row].strPath = CString();
        pages[row].nImagePage = 0;
        SetImageCell(int(row));
    }
}

void CAssociateDlg::OnOK()
{
    ProgramSettings().SetBool(app_setting::PreviewAssociatedImage, IsButtonChecked(PreviewCheck));
    CDialog::OnOK();
}

} // namespace vx
