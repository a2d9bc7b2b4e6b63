/*
 * Keeps the pages of the editor's document and routes its commands to them. A change of pixels
 * first saves the current page with SaveUndo or SaveUndoForSelection, then alters it, then calls
 * OnPageChanged, which marks the document modified and tells the views. Undo and redo swap the
 * page with a saved image, so a single step is held. A deleted page waits in the same undo image,
 * and deletedPage tells the two uses apart. Turning to another page goes through OnPageLeft, which
 * forgets all undo state.
 */
#include "ImageEditor/Editor/ImageDoc.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/IO/PropertiesOwner.h"
#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/Editor/PleaseWait.h"
#include "ImageEditor/ImageSettings.h"
#include "Resources/Commands.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

using Doc = CImageDoc;

// Indexed by the distance from LineWidth1: the command six after it gives 10. The widths must stay
// ascending, since the constructor clamps to the first and the last of them.
constexpr int PenWidths[] = {1, 2, 3, 4, 5, 7, 10, 15, 20, 30, 50};
static_assert(std::size(PenWidths) == commands::LineWidth50 - commands::LineWidth1 + 1);

int PenWidthOf(int command) { return PenWidths[command - commands::LineWidth1]; }
ImageTool ToolOf(int command) { return ImageTool(command - commands::ImageTestTool); }

} // namespace

CImageDoc::CImageDoc()
{
    const IPropertiesOwner& settings = ImageSettings();
    tool = ImageTool(settings.GetInt(app_setting::ImageTool));
    // A stored 0 becomes 1, and 80 becomes 50. A width between two entries, such as 6, is kept,
    // and then no width command is checked.
    penWidth = std::clamp(settings.GetInt(app_setting::ImagePenWidth), PenWidths[0], *std::rbegin(PenWidths));
    penColour = settings.GetDword(app_setting::ImagePenColour) == BlackInk ? BlackInk : WhiteInk;
    isTransparent = settings.GetDword(app_setting::ImageSelectionMode) == app_setting::TransparentSelection;
}

CImageDoc::~CImageDoc()
{
    IPropertiesOwner& settings = ImageSettings();
    settings.SetInt(app_setting::ImageTool, int(tool));
    settings.SetInt(app_setting::ImagePenWidth, penWidth);
    settings.SetDword(app_setting::ImagePenColour, penColour);
    settings.SetDword(app_setting::ImageSelectionMode,
                      isTransparent ? app_setting::TransparentSelection : app_setting::OpaqueSelection);
}

// Pages

const ToolkitImage* CImageDoc::GetPage(int index) const
{
    return index >= 0 && index < GetPageCount() ? &pages[size_t(index)] : nullptr;
}

bool CImageDoc::IsCurrentPageBilevel() const { return !pages.empty() && IsBilevel(*GetCurrentPageImage()); }

bool CImageDoc::AllPagesBilevel() const { return std::all_of(pages.begin(), pages.end(), IsBilevel); }

bool CImageDoc::AppendPage(ToolkitImage image)
{
    if (GetPageCount() >= MaxPages || !PreparePage(image))
        return false;
    pages.push_back(std::move(image));
    return true;
}

bool CImageDoc::SetCurrentPage(int index)
{
    if (GetPage(index) == nullptr)
        return false;
    const PleaseWait wait;
    currentPage = index;
    OnPageLeft();
    return true;
}

void CImageDoc::OnDeletePage()
{
    if (GetPageCount() < 2)
        return;
    const int place = currentPage;
    ToolkitImage deleted = std::move(CurrentPage());
    pages.erase(pages.begin() + place);
    // The next page has moved up into this place. After the last page the first one becomes
    // current: with 3 pages and place 2, 2 % 2 is 0.
    currentPage %= GetPageCount();
    SetModified(true);
    // This clears the undo state, so the deleted page can be stored only afterwards.
    OnPageLeft();
    undoImage = std::move(deleted);
    deletedPage = place;
    EndTransientTool();
}

void CImageDoc::OnUndo()
{
    if (deletedPage < 0 || IsDeletedPageBack())
        return SwapCurrentPage(undoImage, redoImage);
    // Puts the page back where it was. SetCurrentPage resets deletedPage by way of OnPageLeft, so
    // it is set again at the end: together with an empty undo image it tells OnRedo to delete the
    // page once more.
    const int place = deletedPage;
    pages.insert(pages.begin() + place, std::move(undoImage));
    SetCurrentPage(place);
    deletedPage = place;
}

void CImageDoc::OnRedo() { IsDeletedPageBack() ? OnDeletePage() : SwapCurrentPage(redoImage, undoImage); }

void CImageDoc::OnPageLeft()
{
    undoImage = {};
    redoImage = {};
    deletedPage = -1;
    isUndoFromBeforeSelection = false;
    // Arriving at a grey page switches transparency off, and it stays off on a bilevel page after
    // that until the user chooses it again.
    isTransparent = IsSelectionTransparent();
    NotifyAllViews(nullptr, OtherPage);
}

void CImageDoc::OnPageChanged()
{
    SetModified(true);
    NotifyAllViews(nullptr, PixelsChanged);
}

// Undo

bool CImageDoc::SaveUndo()
{
    // Both old images are let go before the copy is made. False means that there is no page or no
    // copy of it, and the callers then leave the page alone.
    redoImage = {};
    undoImage = {};
    deletedPage = -1;
    isUndoFromBeforeSelection = false;
    return !pages.empty() && CopyImage(undoImage, CurrentPage()) == ImageOk;
}

bool CImageDoc::SaveUndoForSelection()
{
    // Lifting copies the page and sets the flag; dropping the same piece finds it set and keeps
    // that copy. A stroke in between calls SaveUndo, which clears the flag, so the drop then takes
    // a copy of its own.
    isUndoFromBeforeSelection = (HasFloatingSelection() && isUndoFromBeforeSelection) || SaveUndo();
    return isUndoFromBeforeSelection;
}

void CImageDoc::SwapCurrentPage(ToolkitImage& from, ToolkitImage& to)
{
    if (from.IsEmpty())
        return;
    if (std::exchange(isUndoFromBeforeSelection, false))
        SetSelectionImage({}); // it is its lifting or pasting that is undone
    // The page moves to `to`, the image in `from` becomes the page, and `from` is left empty,
    // which disables its command.
    to = std::exchange(CurrentPage(), std::exchange(from, {}));
    OnPageChanged();
}

// Tools

void CImageDoc::SetModeAndRefresh(ImageTool newTool)
{
    tool = newTool;
    if (tool != ImageTool::Select)
        DiscardSelection();
    NotifyAllViews(nullptr, ToolChanged);
}

void CImageDoc::EndTransientTool()
{
    if (tool == ImageTool::Deskew)
        SetModeAndRefresh(ImageTool::Select);
    else if (tool == ImageTool::Zoom)
        SetModeAndRefresh(ImageTool::Brush);
}

void CImageDoc::SetPen(int width, ColorRef colour)
{
    penWidth = width;
    penColour = colour;
    EndTransientTool();
}

void CImageDoc::SetTransparent(bool on)
{
    isTransparent = on;
    NotifyAllViews(nullptr, ToolChanged);
}

// Commands

void CImageDoc::RegisterCommands()
{
    const auto turnPage = [](CommandId command, int step) {
        return CommandDefinition<Doc>(
            int(command), [=](Doc* doc) { doc->SetCurrentPage(doc->currentPage + step); },
            [=](Doc* doc, CCmdUI* ui) { ui->SetEnabled(doc->GetPage(doc->currentPage + step) != nullptr); });
    };
    const auto pen = [](CommandId command, ColorRef colour) {
        return CommandDefinition<Doc>(
            int(command), [=](Doc* doc) { doc->SetPen(doc->penWidth, colour); },
            [=](Doc* doc, CCmdUI* ui) { ui->SetRadioState(doc->penColour == colour); });
    };
    const auto selectionMode = [](CommandId command, bool transparent) {
        return CommandDefinition<Doc>(
            int(command), [=](Doc* doc) { doc->SetTransparent(transparent); },
            [=](Doc* doc, CCmdUI* ui) {
                ui->SetRadioState(doc->IsSelectionTransparent() == transparent);
                ui->SetEnabled(doc->IsCurrentPageBilevel());
            });
    };
    // A floating piece is no part of the page, so inverting or turning the page would leave the
    // piece as it was.
    const auto unlessFloating = [](Doc* doc, CCmdUI* ui) { ui->SetEnabled(!doc->HasFloatingSelection()); };

    // Redo is also enabled while a deleted page is back, because no redo image exists then. An
    // entry with two ids covers the range between them, and its handlers work out the tool or
    // width from the id.
    RegisterCommandTable<Doc>(
        CommandTarget::Document,
        {
            turnPage(commands::NextPage, +1),
            turnPage(commands::PreviousPage, -1),
            {commands::DeleteImagePage, &Doc::OnDeletePage,
             [](Doc* doc, CCmdUI* ui) { ui->SetEnabled(doc->GetPageCount() > 1); }},
            {commands::Undo, &Doc::OnUndo, [](Doc* doc, CCmdUI* ui) { ui->SetEnabled(!doc->undoImage.IsEmpty()); }},
            {commands::Redo, &Doc::OnRedo,
             [](Doc* doc, CCmdUI* ui) { ui->SetEnabled(!doc->redoImage.IsEmpty() || doc->IsDeletedPageBack()); }},

            {commands::InvertImage, &Doc::OnInvert, unlessFloating},
            {{commands::RotateImageByAngle, commands::RotateImageRight}, &Doc::OnRotate, unlessFloating},
            {commands::ConvertToBlackAndWhite, &Doc::OnConvertToBW,
             [](Doc* doc, CCmdUI* ui) { ui->SetEnabled(!doc->IsCurrentPageBilevel()); }},
            {commands::ImageInformation, &Doc::OnImageInfo},

            {{commands::ImageTestTool, commands::ZoomTool},
             [](Doc* doc, int command) { doc->SetModeAndRefresh(ToolOf(command)); },
             [](Doc* doc, CCmdUI* ui) { ui->SetRadioState(doc->tool == ToolOf(int(ui->id))); }},
            {{commands::LineWidth1, commands::LineWidth50},
             [](Doc* doc, int command) { doc->SetPen(PenWidthOf(command), doc->penColour); },
             [](Doc* doc, CCmdUI* ui) { ui->SetChecked(doc->penWidth == PenWidthOf(int(ui->id))); }},
            pen(commands::ImageBlackPen, BlackInk),
            pen(commands::ImageWhitePen, WhiteInk),
            {commands::TogglePenColor, [](Doc* doc) { doc->SetPen(doc->penWidth, doc->penColour ^ WhiteInk); },
             [](Doc* doc, CCmdUI* ui) { ui->SetChecked(doc->penColour != BlackInk); }},
            selectionMode(commands::ImageTransparentSelection, true),
            selectionMode(commands::ImageOpaqueSelection, false),
        });
}

} // namespace vx
