/*
 * Shows a list of symbol families beside a stack of button pages, and turns the two together. A
 * static table drives it: the constructor makes a list row and an empty page for each entry, so
 * row, page and entry share one index. A change of page goes through the current row of the list,
 * whose signal leads to TurnToPage, where a page gets its buttons. The buttons are handed only a
 * size and a command number, and no chosen symbol is kept here. The place of the window is kept in
 * the program settings.
 */
#include "UI/Palettes/PaletteSelectorDlg.h"

#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"
#include "Score/ProgramSettings.h"
#include "UI/Console/ToolWindow.h"
#include "UI/Controls/VXToolBtn.h"
#include "forms/ui_CPaletteSelectorDlg.h"

#include <QPushButton>

#include <algorithm>

namespace vx {

namespace {

// The buttons lie on a grid of square cells, and cover one or two of them.
constexpr QSize Square(31, 31), Tall(31, 46), Wide(69, 31);
constexpr int CellGap = 6;
// An even number, so that buttons two cells wide fill a row exactly, four to a row.
constexpr int CellsInRow = 8;
constexpr int MostRows = 5; // those of the dynamics
// No gap follows the last row: 5 * (31 + 6) - 6 = 179 pixels. The barlines need five rows as well,
// two for the eight tall buttons and three for the twelve wide ones.
constexpr int HeightOfPages = MostRows * (Square.height() + CellGap) - CellGap;
constexpr uint32_t Gap = 0; // an empty cell

// Buttons of one size, laid out from left to right. A group with another after it must end with a
// full row, as the eight tall barlines do: AddButtons goes on in the column where the last group
// stopped, and steps down only by the height of the button that fills the row.
struct ButtonGroup
{
    QSize size;
    std::vector<CommandId> commands;
};

struct SymbolPage
{
    // Only marked for translation in the table. The constructor translates it, so the static table
    // does not depend on the language.
    const char* title;
    const char* objectName;
    std::vector<ButtonGroup> groups;

    // A symbol may be on several pages: PaletteSharp is under Accidentals and under Notes.
    bool Has(CommandId command) const
    {
        return std::any_of(groups.begin(), groups.end(), [=](const ButtonGroup& group) {
            return std::count(group.commands.begin(), group.commands.end(), command) > 0;
        });
    }
};

/// In the order of the commands from commands::SymbolsAccidentals on.
const std::vector<SymbolPage>& GetSymbolPages()
{
    using namespace commands;
    // clang-format off
    static const std::vector<SymbolPage> pages = {
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Accidentals"), "pageAccidentals", {
            {Square, {PaletteSharp, PaletteDoubleSharp, PaletteFlat, PaletteDoubleFlat, PaletteNatural,
                      PaletteParenthesis}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Articulations"), "pageArticulations", {
            {Square, {PaletteSlur, PaletteTurn, PaletteFermata, PaletteStaccato, PaletteTenuto, PaletteAccent,
                      PaletteStrongAccent, PaletteTrill, PaletteMordent, PaletteInvertedMordent, PaletteTremolo1,
                      PaletteTremolo2, PaletteTremolo3, PaletteTremolo4, PaletteTwoNoteTremolo1,
                      PaletteTwoNoteTremolo2, PaletteTwoNoteTremolo3, PaletteTwoNoteTremolo4, PaletteArpeggio,
                      PaletteGlissando}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Barlines & Repeats"), "pageBarlinesAndRepeats", {
            {Tall, {PaletteBarline, PaletteDoubleBarline, PaletteLeftRepeat, PaletteRightRepeat,
                      PaletteDoubleRepeat, PaletteEndingBarline, PaletteEndingOpen, PaletteEndingClose}},
            {Wide, {PaletteRepeatMeasure, PaletteDaCapoAlSegno, PaletteDaCapoAlFine, PaletteDalSegnoAlFine,
                      PaletteDaCapoAlCoda, PaletteDalSegnoAlCoda, PaletteDaCapo, PaletteDalSegno, PaletteSegno,
                      PaletteFine, PaletteCoda, PaletteToCoda}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Clefs"), "pageClefs", {
            {Tall, {PaletteTrebleClef, PaletteTrebleClef8Above, PaletteTrebleClef8Below, PaletteBassClef,
                      PaletteBassClef8Above, PaletteBassClef8Below, PaletteMezzosopranoClef, PaletteAltoClef,
                      PaletteTenorClef}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Dynamics"), "pageDynamics", {
            {Wide, {PaletteCrescendoHairpin, PaletteDecrescendoHairpin, PaletteCrescendoWord,
                      PaletteDecrescendoWord, PaletteDynamicFfff, PaletteDynamicFff, PaletteDynamicFf,
                      PaletteDynamicF, PaletteDynamicMf, PaletteDynamicFp, PaletteDynamicMp, PaletteDynamicP,
                      PaletteDynamicPp, PaletteDynamicPpp, PaletteDynamicPppp, PaletteDynamicSf, PaletteDynamicSfz}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Expressions"), "pageExpressions", {
            {Square, {PaletteExpression, PalettePedalLine, PalettePedalRamp, PalettePedalDown, PalettePedalUp,
                      PaletteDownBow, PaletteUpBow}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Key Signatures"), "pageKeySignatures", {
            {Tall, {PaletteKeyNatural, PaletteKeySharp1, PaletteKeySharp2, PaletteKeySharp3, PaletteKeySharp4,
                      PaletteKeySharp5, PaletteKeySharp6, PaletteKeySharp7, Gap, PaletteKeyFlat1, PaletteKeyFlat2,
                      PaletteKeyFlat3, PaletteKeyFlat4, PaletteKeyFlat5, PaletteKeyFlat6, PaletteKeyFlat7}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Notes"), "pageNotes", {
            {Square, {PaletteNoteBreve, PaletteNoteWhole, PaletteNoteHalf, PaletteNoteQuarter, PaletteNote8th,
                      PaletteNote16th, PaletteNote32nd, PaletteNote64th, PaletteNote128th, PaletteCluster, PaletteTie,
                      PaletteMultipleTie, PaletteDot, PaletteDoubleDot, PaletteAppoggiatura, PaletteAcciaccatura,
                      PaletteSharp, PaletteDoubleSharp, PaletteFlat, PaletteDoubleFlat, PaletteNatural,
                      PaletteBeamRight, PaletteBeamLeft, PaletteBeamMiddle, PaletteParenthesis}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Ottavas"), "pageOttavas", {
            {Tall, {PaletteOttavaAlta, PaletteOttavaBassa}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Rests"), "pageRests", {
            {Square, {PaletteRestBreve, PaletteRestWhole, PaletteRestHalf, PaletteRestQuarter, PaletteRest8th,
                      PaletteRest16th, PaletteRest32nd, PaletteRest64th, PaletteRest128th, PaletteMultiMeasureRest}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Tempo"), "pageTempo", {
            {Wide, {PaletteMetronomeMark, PaletteLento, PaletteLargo, PaletteAdagio, PaletteAndante, PaletteAllegro,
                      PaletteAllegretto, PalettePresto, PalettePrestissimo, PaletteATempo, PaletteAccelerando,
                      PaletteDecelerando, PaletteRitenuto}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Text & Tools"), "pageTextAndTools", {
            {Square, {PaletteText, PaletteLyric, PaletteGuitarChord, PaletteRehearsalMark, PaletteBreath, NudgeTool}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Time Signatures"), "pageTimeSignatures", {
            {Tall, {PaletteCommonTime, PaletteCutTime, PaletteTime22, PaletteTime24, PaletteTime34, PaletteTime44,
                      PaletteTime38, PaletteTime68, PaletteCustomTime}}}},
        {QT_TRANSLATE_NOOP("CPaletteSelectorDlg", "Tuplets"), "pageTuplets", {
            {Square, {PaletteDuplet, PaletteTriplet, PaletteQuadruplet, PaletteQuintuplet, PaletteSextuplet,
                      PaletteSeptuplet, PaletteCustomTuplet}}}},
    };
    // clang-format on
    return pages;
}

// Rounds up to whole cells of 37 pixels, gap included: 31 gives 67 / 37 = 1, 46 gives 82 / 37 = 2,
// and 69 gives 105 / 37 = 2.
int CellsFor(int length) { return (length + Square.width() + CellGap - 1) / (Square.width() + CellGap); }

// Places all groups with one running cell position. On the page of key signatures the first eight
// buttons fill a row, and the Gap then moves the flats on by one column, so that PaletteKeyFlat1
// lands under PaletteKeySharp1.
void AddButtons(QWidget& page, const std::vector<ButtonGroup>& groups)
{
    // Given the page as its parent, the grid becomes the page's layout, by which TurnToPage knows
    // that the buttons are there.
    auto* grid = new QGridLayout(&page);
    grid->setContentsMargins({});
    grid->setSpacing(CellGap);
    // Keeps the buttons packed in the corner. Otherwise the grid would spread a few of them over
    // the whole page.
    grid->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    int row = 0, column = 0;
    for (const ButtonGroup& group : groups) {
        const int rows = CellsFor(group.size.height()), columns = CellsFor(group.size.width());
        for (const CommandId command : group.commands) {
            if (command != Gap)
                grid->addWidget(new CVXToolBtn(group.size, int(command), &page), row, column, rows, columns);
            // Done for a Gap too, which is what leaves its cell empty.
            column += columns;
            if (column >= CellsInRow) {
                column = 0;
                // Two cells for a tall button, so that the next buttons begin below its lower
                // half.
                row += rows;
            }
        }
    }
}

} // namespace

// The member form is null until the function given to SetForm has run. The methods that deal with
// pages use it unchecked, so the form must be made before they are called.
CPaletteSelectorDlg::CPaletteSelectorDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CPaletteSelectorDlg>(*this, [this](Ui::CPaletteSelectorDlg& made) {
        form = &made;
        for (const SymbolPage& page : GetSymbolPages()) {
            form->listWidget->addItem(QCoreApplication::translate("CPaletteSelectorDlg", page.title));
            auto* buttons = new QWidget;
            buttons->setObjectName(QLatin1String(page.objectName));
            form->stackedWidget->addWidget(buttons);
        }
        // Rounded up, so that an odd number of titles fits too: 14 pages give 15 / 2 = 7 rows.
        form->listWidget->SetRowLimit((form->listWidget->count() + 1) / 2); // in two columns
        // The pages are still empty and ask for no room, so the size comes from the grid. The
        // width is 8 * 37 = 296 pixels, and four wide buttons with their gaps take 4 * 69 + 3 * 6
        // = 294.
        form->stackedWidget->setMinimumSize(CellsInRow * (Square.width() + CellGap), HeightOfPages);
        form->buttonBox->button(QDialogButtonBox::Close)->setFocusPolicy(Qt::NoFocus);
        connect(form->listWidget, &QListWidget::currentRowChanged, this, &CPaletteSelectorDlg::TurnToPage);
    });
}

void CPaletteSelectorDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    widget->setWindowFlag(Qt::Tool);
    widget->setWindowFlag(Qt::WindowDoesNotAcceptFocus); // the keys stay with the score
    widget->setAttribute(Qt::WA_ShowWithoutActivating);
    RouteQtEvents({QEvent::Hide});
    // The list starts without a current row, so this runs TurnToPage and gives the first page its
    // buttons. It also makes GetCurrentPage a valid index for ShowPageOfCommand.
    SetCurrentPage(0);
}

/// A page gets its buttons when it is first chosen, so that the program starts without making them all.
void CPaletteSelectorDlg::TurnToPage(int page)
{
    // The row is -1 when the list has no current one. Then widget() returns null, and the stack
    // ignores the index below.
    QWidget* buttons = form->stackedWidget->widget(page);
    // The layout serves as the mark of a filled page; without this test, each further visit would
    // make the buttons again.
    if (buttons != nullptr && buttons->layout() == nullptr)
        AddButtons(*buttons, GetSymbolPages()[page].groups);
    form->stackedWidget->setCurrentIndex(page);
}

int CPaletteSelectorDlg::GetCurrentPage() const { return form->listWidget->currentRow(); }

// Sets the row and not the stack, so that the marked title and the page shown agree.
void CPaletteSelectorDlg::SetCurrentPage(int page) { form->listWidget->setCurrentRow(page); }

// With Notes open, PaletteSharp leaves that page in place. From Clefs, or with the window hidden,
// it leads to Accidentals, the first page in the table that has it.
void CPaletteSelectorDlg::ShowPageOfCommand(CommandId command)
{
    const std::vector<SymbolPage>& pages = GetSymbolPages();
    if (IsVisible() && pages[GetCurrentPage()].Has(command))
        return;
    const auto page = std::find_if(pages.begin(), pages.end(), [=](const SymbolPage& one) { return one.Has(command); });
    // A command that is on no page changes nothing.
    if (page != pages.end())
        SetCurrentPage(int(page - pages.begin()));
}

// Its place

void CPaletteSelectorDlg::Show(bool shown)
{
    // A window that is already open is not moved back to its stored place.
    if (shown && !IsVisible()) {
        const std::vector<uint8_t> saved = ProgramSettings().GetBinary(app_setting::SymbolSelectorState);
        const QWidget* owner = widget->parentWidget();
        // The first time it stands in the corner. It is so narrow that it leaves the music of a page at its usual size
        // free, even on a small screen.
        constexpr QPoint ClearOfBars(22, 56);
        // The corner is computed from the widget's own size, which must be settled first.
        widget->adjustSize();
        // With an owner whose bottom right is (1279, 799) and a widget of 320 by 240, the top left
        // becomes (1279 - 319 - 22, 799 - 239 - 56) = (938, 504).
        if (!RestoreGeometry(QByteArray(reinterpret_cast<const char*>(saved.data()), int(saved.size()))) && owner)
            MoveWithinScreen(*widget, owner->geometry().bottomRight() - widget->rect().bottomRight() - ClearOfBars);
    }
    widget->setVisible(shown);
}

// Stores the geometry on showing and hiding alike, under the setting that Show reads before it
// opens the window again.
void CPaletteSelectorDlg::OnShowWindow(bool shown, uint32_t reason)
{
    const QByteArray geometry = SaveGeometry();
    ProgramSettings().SetBinary(app_setting::SymbolSelectorState, {geometry.begin(), geometry.end()});
    CDialog::OnShowWindow(shown, reason);
}

} // namespace vx
