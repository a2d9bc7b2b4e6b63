/*
 * Drives the file, colour and font dialogs as a user would. A WhenModal handler is set up before
 * the call that opens a dialog, because that call returns only when the dialog has ended. The file
 * tests work in a temporary folder and compare the paths that come back. The font tests look at
 * the FontDescription handed to the dialog, since the dialog writes the choice into that same
 * object.
 */
#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Dialogs/FontDialog.h"
#include "Framework/GuiTest.h"
#include "Framework/ModalWindows.h"
#include "Framework/WinApi/MessageBox.h"

#include <QAbstractButton>
#include <QDir>
#include <QDoubleValidator>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTreeView>

#include <cstring>
#include <optional>

namespace {

using namespace vx;

// Flags joined with | carry no order, so the order seen is the function's own: the score filter
// before the one for all files. A value that matches no filter gives an empty text.
TEST(FileTypes, AreOfferedInOneOrder)
{
    EXPECT_EQ(BuildFilterList(file_type::All | file_type::Score), "Vexmora Files (*.enf);;All Files (*.*, *)");
    EXPECT_EQ(BuildFilterList(0x10), "");
}

// Gives each test an empty folder of its own, which QTemporaryDir removes together with its files
// at the end.
class FileDialogs : public GuiTest
{
protected:
    /// Chooses the type, writes the name into the dialog and presses Save.
    static void SaveAs(QWidget& window, const char* name, const char* type)
    {
        auto& dialog = dynamic_cast<QFileDialog&>(window);
        // The type comes first, so that a change of type cannot touch the name written after it.
        dialog.selectNameFilter(QString::fromUtf8(type));
        dialog.findChild<QLineEdit*>()->setText(QString::fromUtf8(name));
        // QFileDialog makes accept() protected, while QDialog has it public. The call is virtual,
        // so the file dialog's own checks still run.
        static_cast<QDialog&>(dialog).accept();
    }

    CString PathOf(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }

    QTemporaryDir folder;
};

// A missing extension is added, but an existing one stays, whatever its case and even if it
// belongs to another type, as with song.enf. The ".12" of "Op.12" does not count as an extension.
TEST_F(FileDialogs, ANameGetsTheExtensionOfItsType)
{
    const std::pair<const char*, const char*> names[] = {
        {"song", "song.mid"}, {"Sonata Op.12", "Sonata Op.12.mid"}, {"SONG.MID", "SONG.MID"}, {"song.enf", "song.enf"}};
    for (const auto& name : names) {
        const auto written = name.first, saved = name.second;
        uint32_t type = 0;
        const WhenModal user([&](QWidget& window) { SaveAs(window, written, "MIDI Format 1 (*.mid)"); });
        const CString path = AskSaveFileName(file_type::Score | file_type::MidiFormat0 | file_type::MidiFormat1,
                                             file_type::MidiFormat0, PathOf("untitled"), &type);
        EXPECT_EQ(path, PathOf(saved));
        // Both MIDI types share *.mid and format 0 was suggested, so format 1 can only come from
        // the filter the user picked, not from the name.
        EXPECT_EQ(type, file_type::MidiFormat1);
    }
}

// Three handlers follow one another: the file dialog is accepted, the question about replacing is
// answered, and after No the file dialog goes on and has to be closed. The path is therefore empty
// after No and complete after Yes.
TEST_F(FileDialogs, AnotherFileIsReplacedOnlyWhenTheUserAgrees)
{
    // Opening the file for writing creates it empty; the temporary QFile closes it at the end of
    // the statement.
    QFile(PathOf("song.mid").ToQString()).open(QIODevice::WriteOnly);
    for (const QMessageBox::StandardButton answer : {QMessageBox::No, QMessageBox::Yes}) {
        // These two are made inside a running handler but must outlive it, hence the optionals
        // outside.
        std::optional<WhenModal> asked;
        std::optional<WhenModal> goesOn;
        const WhenModal user([&](QWidget& window) {
            asked.emplace([&](QWidget& question) {
                // Set up before the click, because the click is what brings the file dialog back.
                goesOn.emplace([](QWidget& sameDialog) { sameDialog.close(); });
                dynamic_cast<QMessageBox&>(question).button(answer)->click();
            });
            // Only "song" is typed, so the question shows that the extension is added before the
            // dialog looks for an existing file.
            SaveAs(window, "song", "MIDI Format 1 (*.mid)");
        });
        const CString path = AskSaveFileName(file_type::MidiFormat1, file_type::MidiFormat1, PathOf("song"));
        EXPECT_TRUE(asked->HasCome());
        EXPECT_EQ(path, answer == QMessageBox::Yes ? PathOf("song.mid") : CString());
    }
}

TEST_F(FileDialogs, CancelledTheyAnswerNothing)
{
    const auto cancel = [](QWidget& window) { window.close(); };
    uint32_t type = 0;
    {
        const WhenModal user(cancel);
        EXPECT_EQ(AskSaveFileName(file_type::Score | file_type::MidiFormat0, file_type::MidiFormat0, "", &type), "");
        // The type is written even on cancel: 0 goes in and the suggested type comes out.
        EXPECT_EQ(type, file_type::MidiFormat0);
    }
    {
        const WhenModal user(cancel);
        EXPECT_EQ(AskOpenFileName(file_type::Score, file_type::Score), "");
    }
    const WhenModal user(cancel);
    EXPECT_TRUE(AskOpenFileNames(file_type::Score, file_type::Score).empty());
}

TEST_F(FileDialogs, SeveralFilesAreOpenedAtOnce)
{
    for (const char* name : {"Größe.enf", "楽譜.enf"})
        QFile(PathOf(name).ToQString()).open(QIODevice::WriteOnly);
    const WhenModal user([](QWidget& window) {
        const auto& list = *window.findChild<QTreeView*>();
        // The file dialog fills its list in the background, so the date in column 3 has to be
        // waited for. The column must be wider than the text, or the date would be cut off.
        EXPECT_TRUE(QTest::qWaitFor([&] {
            const QString date = list.model()->index(0, 3, list.rootIndex()).data().toString();
            return !date.isEmpty() && list.columnWidth(3) > list.fontMetrics().horizontalAdvance(date);
        })) << "it is not cut off";
        // Several names are typed in quotes with a space between them; the paths come back in the
        // same order.
        window.findChild<QLineEdit*>()->setText(QStringLiteral("\"Größe.enf\" \"楽譜.enf\""));
        static_cast<QDialog&>(dynamic_cast<QFileDialog&>(window)).accept();
    });
    EXPECT_EQ(AskOpenFileNames(file_type::Score, file_type::Score, folder.path()),
              (std::vector<CString>{PathOf("Größe.enf"), PathOf("楽譜.enf")}));
}

TEST_F(FileDialogs, AWholePathIsTypedIntoTheFolderThatIsShown)
{
    QFile(PathOf("song.enf").ToQString()).open(QIODevice::WriteOnly);
    const WhenModal user([this](QWidget& window) {
        const auto& list = *window.findChild<QTreeView*>();
        window.findChild<QLineEdit*>()->setText(PathOf("song.enf").ToQString());
        // Selects the shown folder itself, so that accept() finds a selection besides the typed
        // path. The typed path has to win.
        list.selectionModel()->select(list.rootIndex(), QItemSelectionModel::Select | QItemSelectionModel::Rows);
        static_cast<QDialog&>(dynamic_cast<QFileDialog&>(window)).accept();
        // If the path was not accepted, the dialog would stay open and the test would hang;
        // rejecting it turns that into a failed comparison.
        if (window.isVisible())
            static_cast<QDialog&>(dynamic_cast<QFileDialog&>(window)).reject();
    });
    EXPECT_EQ(AskOpenFileName(file_type::Score, file_type::Score, folder.path()), PathOf("song.enf"));
}

TEST_F(GuiTest, AColourIsChosen)
{
    // Colours are numbers with red in the lowest byte, so 0x0000FF is red and 0xFF0000 is blue.
    CColorDialog dialog(0x0000FF);
    EXPECT_EQ(dialog.currentColor(), QColor(Qt::red));
    const WhenModal user([&](QWidget&) {
        dialog.setCurrentColor(Qt::blue);
        dialog.accept();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Ok);
    EXPECT_EQ(dialog.GetColour(), 0xFF0000u);
}

// Choosing without accepting and accepting without choosing must both leave the description alone.
// The comparison covers all its bytes, not just the fields that are set here.
TEST_F(GuiTest, AFontIsChangedOnlyWhenTheUserChoosesAnother)
{
    FontDescription font;
    font.height = 11;
    font.weight = 700;
    font.SetFaceName("Liberation Serif");
    const FontDescription before = font;
    const auto isAsBefore = [&] { return std::memcmp(&font, &before, sizeof font) == 0; };

    const struct
    {
        // The case that changes the font stands last, because the earlier ones compare with the
        // unchanged state.
        bool choose, accept;
    } cases[] = {{true, false}, {false, true}, {true, true}};
    for (const auto& each : cases) {
        CFontDialog dialog(font);
        const WhenModal user([&](QWidget&) {
            if (each.choose)
                dialog.setCurrentFont(QFont(QStringLiteral("Liberation Sans"), 20));
            // The bool becomes the result code: true is 1, QDialog::Accepted, and false is 0,
            // QDialog::Rejected.
            static_cast<QDialog&>(dialog).done(each.accept);
        });
        EXPECT_EQ(dialog.RunModal(), each.accept ? answer::Ok : answer::Cancel);
        EXPECT_EQ(isAsBefore(), !(each.choose && each.accept));
    }
    EXPECT_STREQ(font.faceName, "Liberation Sans");
    EXPECT_GT(std::abs(font.height), 20);
}

// Heights are negative pixels at 96 dots per inch: 11 points are 14.67 and become -15, 10.5 give
// exactly -14, 9 give -12, and 10 are 13.33 and become -13.
TEST_F(GuiTest, ASizeMayHaveAFraction)
{
    // The dialog has several line edits; the one for the size is known by its validator for
    // decimal numbers.
    const auto findSize = [](const QWidget& dialog) {
        for (QLineEdit* field : dialog.findChildren<QLineEdit*>())
            if (qobject_cast<const QDoubleValidator*>(field->validator()) != nullptr)
                return field;
        return static_cast<QLineEdit*>(nullptr);
    };
    FontDescription font;
    font.SetFaceName("Liberation Serif");
    for (const auto& [points, height] : {std::pair("11", -15), {"10.5", -14}, {"9", -12}, {"10", -13}}) {
        {
            CFontDialog dialog(font);
            // A structured binding cannot portably be captured by name, so its value is copied
            // into typed.
            const WhenModal user([&, typed = points](QWidget&) {
                findSize(dialog)->selectAll();
                QTest::keyClicks(findSize(dialog), QLatin1String(typed));
                dialog.accept();
            });
            EXPECT_EQ(dialog.RunModal(), answer::Ok);
            EXPECT_EQ(font.height, height);
        }
        CFontDialog again(font);
        // Rounding must not show: -13 would be 9.75 points when simply converted back, yet the
        // field has to say 10 again.
        EXPECT_EQ(findSize(again)->text().toStdString(), points);
        const WhenModal user([&](QWidget&) {
            QFont other = again.currentFont();
            other.setFamily(QStringLiteral("Liberation Sans"));
            again.setCurrentFont(other);
            again.accept();
        });
        again.RunModal();
        EXPECT_EQ(font.height, height) << "Another family leaves the size alone.";
    }
}

TEST_F(GuiTest, AFontThatIsNotInstalledKeepsItsFaceAndWeightWhenItsSizeIsChanged)
{
    FontDescription font;
    font.height = 11;
    font.weight = 700;
    font.SetFaceName("Times New Roman");
    // The family Qt really draws with, which is a substitute where the wanted face is not
    // installed.
    const QString drawnWith = QFontInfo(CFont::ToQFont(font, nullptr)).family();
    CFontDialog dialog(font);
    const WhenModal user([&](QWidget&) {
        QFont larger = dialog.currentFont();
        EXPECT_EQ(larger.family(), drawnWith);
        larger.setPointSize(36);
        dialog.setCurrentFont(larger);
        static_cast<QDialog&>(dialog).done(QDialog::Accepted);
    });
    dialog.RunModal();
    // The dialog worked with the substitute, but only the size was changed, so the substitute's
    // name must not get into the description.
    EXPECT_STREQ(font.faceName, "Times New Roman");
    EXPECT_EQ(font.weight, 700);
    EXPECT_GE(std::abs(font.height), 36);
}

} // namespace
