/*
 * Edits one chord through its name, its diagram and a list of library chords that match the name.
 * Handlers change the member chord and then call the Show methods, which copy it back to the
 * controls while isShowing keeps the controls' signals from coming in as edits. The flags
 * isProposed and isDrawnByHand decide what a change of name may discard. OnOK stores the result as
 * the last edited chord; ChooseLibraryChord uses the dialog's data to find a diagram and opens the
 * window only if it has to ask.
 */
#include "UI/Dialogs/Chords/GuchMainDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "Framework/GDI/DC.h"
#include "Score/Chords/ChordDiagrams.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/GuitarChordDrawer.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "UI/Dialogs/Chords/GuchClipboard.h"
#include "forms/ui_CGuchMainDlg.h"

#include <QLineEdit>
#include <QPainter>
#include <QRegularExpressionValidator>
#include <QScopedValueRollback>

#include <algorithm>

namespace vx {

namespace {

constexpr int DiagramFrame = 1000;
constexpr QSize MatchSize(130, 80);
constexpr int RoomForFirstFret = 7; // in distances between strings; "10. Bund" is the longest

// A note is a letter number from 1 to 7, combined with one of these bits if it is altered: B flat
// is 7 | Flat. 0 stands for no note.
constexpr uint8_t Sharp = CGuitarChunkData::Sharp;
constexpr uint8_t Flat = CGuitarChunkData::Flat;
/// Of each letter the natural first: a key pressed in the list goes to the first name that begins with it.
constexpr uint8_t OfferedNotes[] = {1,        1 | Sharp, 2, 2 | Flat, 2 | Sharp, 3, 3 | Flat, 4, 4 | Sharp, 5,
                                    5 | Flat, 5 | Sharp, 6, 6 | Flat, 6 | Sharp, 7, 7 | Flat};
// The empty entry has to stay first in this list and the next two, as OnRootChanged selects index
// 0 to reset a box.
constexpr const char* OfferedKinds[] = {"", "min", "maj", "dim", "aug"};
constexpr const char* OfferedExtensions[] = {"", "6", "7", "9", "11", "13"};
constexpr const char* OfferedAlterations[] = {"",    "sus2", "sus4", "(b5)",  "(#5)",   "(maj7)",
                                              "(9)", "(b9)", "(#9)", "(#11)", "(add9)", "(add13)"};

/// Chords are written in the same way everywhere. Languages that call B or B flat something else have that beside it.
void AddNote(QComboBox& box, uint8_t note)
{
    constexpr uint8_t B = 7;
    CGuitarChunkData named;
    named.root = note;
    QString text = named.BuildChordName(true).ToQString().trimmed();
    // Only B and B flat are looked up in the translation. Where B is called H, the entry reads "B
    // (H)".
    const QString spoken = note == B            ? QCoreApplication::translate("NoteNames", "B")
                           : note == (B | Flat) ? QCoreApplication::translate("NoteNames", "Bb")
                                                : text;
    if (spoken != text)
        text += QStringLiteral(" (%1)").arg(spoken);
    // The note is stored as the item's data. OnNameChanged and ShowNote work with that, so the
    // text may differ by language.
    box.addItem(text, note);
}

/// A note that is not offered, such as the Cb of an imported score, joins the list.
void ShowNote(QComboBox& box, uint8_t note)
{
    if (box.findData(note) < 0)
        AddNote(box, note);
    box.setCurrentIndex(box.findData(note));
}

void ShowText(QComboBox& box, const QString& text)
{
    if (box.findText(text) < 0)
        box.addItem(text);
    box.setCurrentIndex(box.findText(text));
}

/// Lets the user type only what fits into a field of the chord.
void LimitTyping(QComboBox& box, size_t fieldSize)
{
    // The box's own completer would fill in listed entries while the user types something else.
    box.setCompleter(nullptr);
    // One byte is left for the terminating zero, and each character allowed here takes one byte: a
    // field of 8 bytes would accept 7 characters.
    const QRegularExpression fitting(QStringLiteral("[ -~]{0,%1}").arg(fieldSize - 1));
    box.setValidator(new QRegularExpressionValidator(fitting, &box));
}

QIcon PictureOf(const CGuitarChunkData& chord, const IPropertiesOwner* document, qreal pixelRatio)
{
    // The picture is made in device pixels but drawn in logical ones: at a ratio of 2 it has 260
    // by 160 pixels and still measures 130 by 80 for the drawer.
    QPixmap picture(MatchSize * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(Qt::white);
    {
        // The device owns the painter, and the inner block ends both before the picture is
        // returned. A pixmap should not be copied while it is being painted on.
        CDC device(nullptr, std::make_unique<QPainter>(&picture));
        const int spacing = std::min(MatchSize.width() / (int(chord.GetStringCount()) + RoomForFirstFret),
                                     MatchSize.height() / (chord.GetRowCount() + 2));
        CGuitarChordChunkDrawer drawer(chord, "", document, CGuitarChordChunkDrawer::ScaleForStringSpacing(spacing));
        drawer.PlaceFromLeft(spacing, (MatchSize.height() + spacing) / 2);
        drawer.Draw(device, setting::FretboardOnly);
    }
    return picture;
}

bool HasMarks(const CGuitarChunkData& chord)
{
    return std::any_of(chord.strings.begin(), chord.strings.end(), [](uint16_t entry) { return entry != 0; });
}

/// Another instrument than the guitar keeps its strings.
void EmptyDiagram(CGuitarChunkData& chord)
{
    // The copy is needed because ResetDiagram overwrites the string and row counts that are put
    // back below.
    const CGuitarChunkData former = chord;
    chord.ResetDiagram();
    if (former.IsForOtherInstrument())
        chord.stringsAndRows = former.stringsAndRows;
}

/// Makes a chord that was never edited, or has lost its diagram, one that can be.
void MakeEditable(CGuitarChunkData& chord)
{
    // The diagram control measures the distance between its first two strings, so it cannot work
    // with fewer than two.
    if (chord.GetStringCount() < 2 || chord.GetRowCount() < 2)
        chord.ResetDiagram();
    if (chord.GetFirstFret() == 0)
        chord.firstFret = 1;
    chord.NormalizeBarres();
}

} // namespace

CGuchMainDlg::CGuchMainDlg(const IPropertiesOwner* document, CWnd* parentWindow)
    : CDialog(parentWindow), document(document), diagram(chord, document)
{
    // The diagram control refers to the member chord itself, so assigning a new chord later needs
    // no more than an Invalidate to show it.
    StartFrom(GetLastEditedChord());
    SetSizePolicy(Size::AtLeast, Size::AtLeast);
    SetForm<Ui::CGuchMainDlg>(*this, [this](Ui::CGuchMainDlg& made) {
        form = &made;
        form->paintFrame->SetPaintWindow(&diagram);
        form->matches->setIconSize(MatchSize);
        FillChoices();
        ConnectControls();
    });
}

void CGuchMainDlg::StartFrom(const CGuitarChordChunk& symbol)
{
    chord = symbol.GetChord();
    appearance = symbol.GetAppearance();
    // Addresses are compared, not contents: a symbol of the score is never taken for a proposal,
    // even if it equals the last edited chord.
    isProposed = &symbol == &GetLastEditedChord();
}

void CGuchMainDlg::FillChoices()
{
    AddNote(*form->bass, 0);
    for (const uint8_t note : OfferedNotes) {
        AddNote(*form->root, note);
        AddNote(*form->bass, note);
    }
    for (const char* text : OfferedKinds)
        form->kind->addItem(QLatin1String(text));
    for (const char* text : OfferedExtensions)
        form->extension->addItem(QLatin1String(text));
    for (const char* text : OfferedAlterations)
        form->alteration->addItem(QLatin1String(text));
    LimitTyping(*form->extension, sizeof chord.extension);
    LimitTyping(*form->alteration, sizeof chord.alteration);
}

void CGuchMainDlg::ConnectControls()
{
    // Filling the boxes emits the same signals as the user does. Without this check, ShowName
    // would trigger OnNameChanged with some boxes still showing the former chord.
    const auto byUser = [this](std::function<void()> handle) {
        return [this, handle] {
            if (!isShowing)
                handle();
        };
    };
    const auto onClick = [this](QPushButton* button, std::function<void()> handle) {
        connect(button, &QPushButton::clicked, this, std::move(handle));
    };

    connect(form->root, &QComboBox::currentTextChanged, this, byUser([this] { OnRootChanged(); }));
    for (const QComboBox* box : {form->kind, form->extension, form->alteration, form->bass})
        connect(box, &QComboBox::currentTextChanged, this, byUser([this] { OnNameChanged(); }));
    connect(form->matches, &QListWidget::currentRowChanged, this, byUser([this] { OnMatchChosen(); }));
    // A click on the row that is already current emits no row change, so it is handled here. On
    // another row both signals arrive, and the second run repeats the first.
    connect(form->matches, &QListWidget::itemClicked, this, &CGuchMainDlg::OnMatchChosen);
    connect(form->matches, &QListWidget::itemDoubleClicked, this, &CGuchMainDlg::OnOK);

    diagram.onEdited = [this] { OnDiagramEdited(); };
    connect(form->firstFret, qOverload<int>(&QSpinBox::valueChanged), this, byUser([this] {
                chord.firstFret = uint8_t(form->firstFret->value());
                OnDiagramEdited();
            }));
    onClick(form->clear, [this] {
        EmptyDiagram(chord);
        OnDiagramEdited();
    });
    onClick(form->copy, [this] {
        CGuchClipboard::Instance().SetChord(chord, 0);
        // Refreshes the buttons, since Paste becomes available with the first copy.
        ShowDiagram();
    });
    onClick(form->paste, [this] { OnPaste(); });

    onClick(form->add, [this] { ChangeLibrary([this] { library.AddChord(chord); }); });
    onClick(form->replace, [this] { ChangeLibrary([this] { library.ReplaceChord(GetChosenMatch(), chord); }); });
    onClick(form->remove, [this] { ChangeLibrary([this] { library.RemoveChord(GetChosenMatch()); }); });
}

void CGuchMainDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, DiagramFrame, diagram);
}

void CGuchMainDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Qt reports the second press of a quick pair as a double click, which the control treats as
    // another press. Unrouted, every second fast click would be lost.
    diagram.RouteQtEvents(
        {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::MouseMove, QEvent::MouseButtonRelease});
    library.Load();
    MakeEditable(chord);
    // With neither root nor marks there is nothing to start from, so the chord gets a root and is
    // looked up in the library by it.
    if (chord.root == 0 && !HasMarks(chord)) {
        chord.ResetRoot();
        library.GetChord(library.FindChord(chord), chord);
    }
    form->appearance->setCurrentIndex(std::clamp(appearance, 0, form->appearance->count() - 1));
    ShowChord();
}

void CGuchMainDlg::OnOK()
{
    if (!HasMarks(chord))
        chord.ClearDiagram(); // an empty one would mean six open strings
    appearance = form->appearance->currentIndex();
    GetLastEditedChord().SetChord(chord, appearance);
    CDialog::OnOK();
}

// Showing

void CGuchMainDlg::ShowChord()
{
    // The list has to be filled before ShowDiagram, which enables Replace and Remove according to
    // the selected match.
    ShowName();
    ShowMatches();
    ShowDiagram();
}

void CGuchMainDlg::ShowName()
{
    const QScopedValueRollback showing(isShowing, true);
    ShowNote(*form->root, chord.root);
    ShowText(*form->kind, QString::fromStdString(std::string(NormalizeChordKind(chord.kind, true))));
    ShowText(*form->extension, QString::fromUtf8(chord.extension));
    ShowText(*form->alteration, QString::fromUtf8(chord.alteration));
    ShowNote(*form->bass, chord.bass);
}

void CGuchMainDlg::ShowMatches()
{
    const QScopedValueRollback showing(isShowing, true);
    form->matches->clear();
    matches.clear();
    const int exact = GetLibraryIndex();
    // Each search resumes behind the last hit until the result is negative. Rows and the entries
    // of matches stay parallel: if chords 4 and 9 fit, matches is {4, 9} and row 1 means chord 9.
    for (int index = library.FindChord(chord); index >= 0; index = library.FindChord(chord, index + 1)) {
        const QIcon picture = PictureOf(library.GetChords()[size_t(index)], document, GetWidget()->devicePixelRatioF());
        auto* item = new QListWidgetItem(picture, {}, form->matches);
        item->setSizeHint(MatchSize + QSize(8, 8));
        matches.push_back(index);
        if (index == exact)
            form->matches->setCurrentItem(item);
    }
}

void CGuchMainDlg::ShowDiagram()
{
    const QScopedValueRollback showing(isShowing, true);
    form->firstFret->setValue(chord.GetFirstFret());
    diagram.Invalidate();
    const bool longKinds = document == nullptr || document->GetPageBool(setting::LongChordNames);
    form->name->setText(chord.BuildChordName(longKinds).ToQString());

    // A chord can be added only with a root, with marks and if the library has no identical one.
    // Replacing also needs a selected match.
    const bool isNew = chord.root != 0 && HasMarks(chord) && GetLibraryIndex() < 0;
    form->add->setEnabled(isNew);
    form->replace->setEnabled(isNew && GetChosenMatch() >= 0);
    form->remove->setEnabled(GetChosenMatch() >= 0);
    form->paste->setEnabled(!CGuchClipboard::Instance().IsUndefined());
}

int CGuchMainDlg::GetChosenMatch() const
{
    const QListWidgetItem* item = form->matches->currentItem();
    // A list may have a current row that is not selected. That counts as no choice.
    return item != nullptr && item->isSelected() ? matches[size_t(form->matches->currentRow())] : -1;
}

// What the user does

/// Whoever begins a new chord with its root means no more than that until he says so.
void CGuchMainDlg::OnRootChanged()
{
    // After a proposed Am7, choosing D as the root gives plain D and not Dm7. The boxes are reset
    // with isShowing set, so that the name is taken once, by the call below, and not once for each
    // box.
    if (isProposed) {
        const QScopedValueRollback showing(isShowing, true);
        for (QComboBox* box : {form->kind, form->extension, form->alteration, form->bass})
            box->setCurrentIndex(0);
    }
    OnNameChanged();
}

void CGuchMainDlg::OnNameChanged()
{
    isProposed = false;
    const CGuitarChunkData former = chord;
    // Has to be read before SetChordName replaces the root. A diagram drawn by hand, or one that
    // had no root yet, is kept and receives the new name; any other belongs to the old name and is
    // exchanged.
    const bool namesDiagram = chord.root == 0 || isDrawnByHand;
    chord.SetChordName(uint8_t(form->root->currentData().toUInt()), uint8_t(form->bass->currentData().toUInt()),
                       form->kind->currentText().toUtf8(), form->extension->currentText().toUtf8(),
                       form->alteration->currentText().toUtf8());
    isDrawnByHand = namesDiagram && HasMarks(chord);
    // The library is asked first, then ChordDiagrams, which also gets the former chord. If neither
    // has a diagram, an empty one is left for the user to fill.
    if (!isDrawnByHand && library.TakeDiagram(chord) < 0 && !ChordDiagrams().Take(chord, former))
        EmptyDiagram(chord);
    MakeEditable(chord);
    ShowMatches();
    ShowDiagram();
}

void CGuchMainDlg::OnMatchChosen()
{
    const int row = form->matches->currentRow();
    if (row < 0)
        return;
    isProposed = false;
    // GetChosenMatch accepts the current row only if it is selected too.
    form->matches->item(row)->setSelected(true);
    library.GetChord(matches[size_t(row)], chord);
    MakeEditable(chord);
    // This diagram comes from the library, so the next change of name may replace it.
    isDrawnByHand = false;
    ShowDiagram();
}

void CGuchMainDlg::OnDiagramEdited()
{
    isProposed = false;
    // From now on a change of name keeps the diagram.
    isDrawnByHand = true;
    ShowDiagram();
}

void CGuchMainDlg::OnPaste()
{
    chord = CGuchClipboard::Instance().GetChord();
    isProposed = false;
    // A pasted diagram counts as drawn by hand, so that it survives being renamed.
    isDrawnByHand = true;
    ShowChord();
}

void CGuchMainDlg::ChangeLibrary(const std::function<void()>& change)
{
    // If saving fails, the whole library is put back, so that memory does not run ahead of the
    // file. The list then needs no refresh, as its indices still fit.
    const CGuchLibrary before = library;
    change();
    if (!library.Save()) {
        library = before;
        const QString text =
            QObject::tr("The chord library could not be saved as %1.").arg(library.GetPath().ToQString());
        vx::ShowMessageBox(GetWidget(), CString(text), CString(GetWidget()->windowTitle()), box::Warning);
        return;
    }
    isDrawnByHand = false;
    // The entries of matches are library indices, which the change may have made stale.
    ShowMatches();
    ShowDiagram();
}

// Without the dialog, if it can be

int ChooseLibraryChord(CGuitarChordChunk& symbol, CEditTransaction& transaction, ChordAsking asking)
{
    CGuchLibrary library;
    // Without library chords the symbol stays untouched.
    if (library.Load() <= 0)
        return -1;
    // The symbol must stand in a measure. The dialog is built even if it never opens, since it
    // holds the chord and appearance being worked on.
    CGuchMainDlg dialog(&symbol.GetMeasure()->GetScore().GetDocument());
    dialog.StartFrom(symbol);
    // An identical chord wins over one that only shares the name. If only ChordDiagrams knows the
    // chord, it gets a diagram but the index stays negative.
    int index = library.FindExactChord(dialog.chord);
    if (index < 0)
        index = library.TakeDiagram(dialog.chord);
    const bool isFound = index >= 0 || ChordDiagrams().Take(dialog.chord, symbol.GetChord());
    if (!isFound)
        dialog.chord.ResetDiagram(); // the one that it has is that of its former name

    // A copy, because the dialog needs an empty grid to edit while the symbol gets no diagram at
    // all. If the user cancels, this copy is what counts.
    CGuitarChunkData chosen = dialog.chord;
    if (!isFound)
        chosen.ClearDiagram(); // an empty one would mean six open strings
    const bool asks = asking == ChordAsking::Always || (asking == ChordAsking::WhenNotFound && !isFound);
    if (asks && dialog.RunModal() == answer::Ok) {
        chosen = dialog.chord;
        // Taken from the dialog's own library, which the user may have changed while it was open.
        index = dialog.GetLibraryIndex();
    }
    // A symbol that already has this chord and appearance is not changed, so nothing is added to
    // the transaction.
    if (chosen != symbol.GetChord() || dialog.appearance != symbol.GetAppearance())
        symbol.ChangeWithUndo(transaction, chosen, dialog.appearance);
    return index;
}

} // namespace vx
