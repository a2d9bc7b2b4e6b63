#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/Dialogs/Document/PagePresets.h"
#include "UI/Dialogs/Document/PageTemplateSettings.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QListWidget>
#include <QMouseEvent>

namespace vx {

namespace {

class PageSetup : public ProgramTest
{
protected:
    PageSetup()
    {
        Start({MakeScore("duet.enf")});
        QFile::remove(PagePresets::GetUsersFile());
        ActiveDocument()->GetScore().GetParts().front()->pageSetup.LoadDefaults();
        ActiveDocument()->GetScore().RelayoutParts();
    }

    static Reply Choose(const char* box, int index)
    {
        return [=](QWidget& window) { Find<QComboBox>(window, box).setCurrentIndex(index); };
    }

    static Reply ChooseRow(int row, bool isEditable)
    {
        return [=](QWidget& window) {
            Find<QListWidget>(window, "listWidget").setCurrentRow(row);
            EXPECT_EQ(Find<QPushButton>(window, "btnRemove").isEnabled(), isEditable);
        };
    }

    static Reply Type(const char* box, const char* text)
    {
        return [=](QWidget& window) {
            Find<QDoubleSpinBox>(window, box).selectAll();
            QTest::keyClicks(&Find<QDoubleSpinBox>(window, box), QLatin1String(text));
        };
    }

    /// Between two places of the preview, given in hundredths of its width and height.
    static Reply Drag(QPoint from, QPoint to)
    {
        return [=](QWidget& window) {
            QWidget& preview = Find<QWidget>(window, "framePagePreview");
            const auto send = [&](QEvent::Type type, QPoint place) {
                const QPoint pixel(preview.width() * place.x() / 100, preview.height() * place.y() / 100);
                QMouseEvent event(type, pixel, Qt::LeftButton, Qt::LeftButton, {});
                QCoreApplication::sendEvent(&preview, &event);
            };
            send(QEvent::MouseButtonPress, from);
            send(QEvent::MouseMove, to);
        };
    }

    PageFormat FirstPage() const { return ActiveDocument()->GetScore().GetPages().front()->GetFormat(); }

    static std::vector<PageFormat> StoredPresets()
    {
        PagePresets presets;
        presets.Load();
        return presets.formats;
    }

    const Reply ok = Press(QDialogButtonBox::Ok);
    const Reply a4 = Choose("comboBoxTypes", 0);
};

} // namespace

TEST_F(PageSetup, ALayoutMadeWithTheMouseReachesThePagesAndIsKept)
{
    const PageFormat before = FirstPage();
    replies = {
        a4, Choose("comboBoxOrientation", 1), Click("btnAdd"), Drag({7, 50}, {50, 50}), ok, Choose("comboBoxCenter", 4),
        ok};
    Run(commands::PageSetup);
    EXPECT_EQ(FirstPage().width, 106920);
    EXPECT_EQ(FirstPage().height, 75600);
    EXPECT_NEAR(FirstPage().leftMargin, 106920 / 2, 1000);
    EXPECT_EQ(FirstPage().topMargin, 4572);
    EXPECT_EQ(StoredPresets().back(), FirstPage());

    // Printed at 72 dots an inch, A4 is 842 by 595, and the music keeps to the right half.
    const QString pdf = PathOf("pages.pdf").ToQString();
    ActiveDocument()->GetScore().GetParts().front()->showTitle = false; // it stands in the middle of the paper
    ActiveDocument()->GetScore().RelayoutParts();
    ASSERT_TRUE(PagePrinter(ActiveDocument()->GetScore(), 600).WritePdf(pdf));
    ASSERT_EQ(
        QProcess::execute(QStringLiteral("pdftoppm"), QStringLiteral("-r 72 -singlefile").split(u' ') << pdf << pdf),
        0);
    const QImage printed(pdf + QStringLiteral(".ppm"));
    EXPECT_NEAR(printed.width(), 842, 1);
    EXPECT_NEAR(printed.height(), 595, 1);
    QRect ink;
    for (int y = 0; y < printed.height(); ++y)
        for (int x = 0; x < printed.width(); ++x)
            if (qGray(printed.pixel(x, y)) < 200)
                ink |= QRect(x, y, 1, 1);
    EXPECT_GT(ink.left(), 842 / 2 - 15);
    EXPECT_NEAR(ink.right(), 842 - 36, 3);

    Run(commands::Undo);
    EXPECT_EQ(FirstPage(), before);
}

TEST_F(PageSetup, OnlyALayoutThatIsChosenReplacesMarginsThatCameWithTheScore)
{
    DocumentPageSetup& setup = ActiveDocument()->GetScore().GetParts().front()->pageSetup;
    setup.UseSheet(210 * UnitsPerMillimetre, 297 * UnitsPerMillimetre);
    const PageFormat usual = setup.templates[DocumentPageSetup::SingleTemplate];
    setup.templates[DocumentPageSetup::SingleTemplate].leftMargin += 1000; // It keeps the name of the usual layout.
    ActiveDocument()->GetScore().RelayoutParts();
    const PageFormat own = FirstPage();
    const size_t steps = ActiveDocument()->GetHistory().UndoCount();
    replies = {ok};
    Run(commands::PageSetup);
    EXPECT_EQ(FirstPage(), own);
    EXPECT_EQ(ActiveDocument()->GetHistory().UndoCount(), steps);
    replies = {Choose("comboBoxCenter", 0), Choose("comboBoxCenter", 1), ok};
    Run(commands::PageSetup);
    EXPECT_EQ(FirstPage(), usual);
}

TEST_F(PageSetup, MusicOnPaperWithoutALayoutStaysOnItWhateverLayoutsThereAre)
{
    replies = {Choose("comboBoxTypes", 3), Click("btnAdd"), ok, ok}; // a layout of the user's own, on large paper
    Run(commands::PageSetup);
    DocumentPageSetup& setup = ActiveDocument()->GetScore().GetParts().front()->pageSetup;
    for (const bool isFromOlderVersion : {false, true}) {
        setup.LoadDefaults();
        setup.UseSheet(148 * UnitsPerMillimetre, 210 * UnitsPerMillimetre);
        if (isFromOlderVersion)
            setup.centerPaper = PageFormat::A4;
        ActiveDocument()->GetScore().RelayoutParts();
        const PageFormat own = FirstPage();
        const size_t steps = ActiveDocument()->GetHistory().UndoCount();
        replies = {ok};
        Run(commands::PageSetup);
        EXPECT_EQ(FirstPage(), own);
        EXPECT_EQ(ActiveDocument()->GetHistory().UndoCount(), steps);
        replies = {Choose("comboBoxMargins", 2), ok}; // Facing
        Run(commands::PageSetup);
        EXPECT_EQ(setup.mode, DocumentPageSetup::Facing);
        EXPECT_EQ(std::pair(FirstPage().width, FirstPage().height), std::pair(own.width, own.height));
        replies = {Choose("comboBoxLeft", 0), ok};
        Run(commands::PageSetup);
        EXPECT_EQ(FirstPage(), StoredPresets().back());
    }
}

TEST_F(PageSetup, ALayoutThatHasLeftTheListStaysInTheDocument)
{
    replies = {Click("btnAdd"), Type("spinBoxTopMargin", "2"), ok, Choose("comboBoxCenter", 4), ok};
    Run(commands::PageSetup);
    const PageFormat own = FirstPage();
    EXPECT_EQ(own.topMargin, 2 * UnitsPerInch);
    QFile::remove(PagePresets::GetUsersFile());
    replies = {ok};
    Run(commands::PageSetup);
    EXPECT_EQ(FirstPage(), own);
}

TEST_F(PageSetup, PaperOfAnotherSizeNeedsALayoutFirst)
{
    const auto canEnd = [](bool expected) -> Reply {
        return [=](QWidget& window) {
            for (const auto button : {QDialogButtonBox::Ok, QDialogButtonBox::Apply})
                EXPECT_EQ(Find<QDialogButtonBox>(window, "buttonBox").button(button)->isEnabled(), expected);
        };
    };
    replies = {Choose("comboBoxTypes", 3), canEnd(false), Click("btnAdd"), ok, canEnd(true), ok};
    Run(commands::PageSetup);
    EXPECT_EQ(FirstPage().paperKind, PageFormat::Custom);
}

TEST_F(PageSetup, ARecognisedPageIsCentredOnPaperThatLiesAsItDoes)
{
    PageFormat scanned;
    scanned.width = 9 * UnitsPerInch;
    scanned.height = 6 * UnitsPerInch;
    scanned.orientation = PageFormat::NoOrientation;
    DocumentPageSetup setup;
    setup.AddRecognizedPage(scanned);
    setup.mode = DocumentPageSetup::FromRecognition;
    setup.centerPaper = PageFormat::Custom;
    CDialogDocumentPageSetup::ConvertToCenterOnPage(setup);
    EXPECT_EQ(setup.GetPageFormat(0).width, 106920);
    EXPECT_EQ(setup.GetPageFormat(0).height, 75600);
}

TEST_F(PageSetup, LayoutsOfOneNameAreToldApart)
{
    replies = {Click("btnAdd"), ok, Click("btnAdd"), Type("spinBoxTopMargin", "2"), ok, Choose("comboBoxCenter", 5),
               Press(QDialogButtonBox::Apply),
               // The dialog comes again, on the layout just applied.
               [](QWidget& window) { EXPECT_EQ(Find<QComboBox>(window, "comboBoxCenter").currentIndex(), 5); },
               ChooseRow(3, false), ChooseRow(5, true), Click("btnEdit"), Type("spinBoxTopMargin", "1,5"), ok, ok};
    Run(commands::PageSetup);
    ASSERT_EQ(StoredPresets().size(), 26u);
    EXPECT_EQ(StoredPresets()[24].topMargin, 4572);
    EXPECT_EQ(StoredPresets()[25].topMargin, UnitsPerInch * 3 / 2);

    for (const auto& [end, left] : {std::pair(QDialogButtonBox::Cancel, 26u), std::pair(QDialogButtonBox::Ok, 25u)}) {
        replies = {ChooseRow(5, true), Click("btnRemove"), ok, Press(end)};
        Run(commands::PageSetup);
        EXPECT_EQ(StoredPresets().size(), left);
    }
    EXPECT_EQ(StoredPresets().back().topMargin, 4572);
}

TEST_F(PageSetup, LengthsChangeOnlyWhenTouchedAndLeaveRoomForMusic)
{
    CPageTemplateSettings editor;
    editor.pageFormat.SetPreset(0);
    const PageFormat preset = editor.pageFormat;
    replies = {ok};
    editor.RunModal();
    EXPECT_EQ(editor.pageFormat, preset);

    replies = {Drag({50, 92}, {50, -40}), Type("spinBoxLeftMargin", "6"), Choose("comboBoxType", PageFormat::Custom),
               Type("spinBoxPageWidth", "4"), ok};
    editor.RunModal();
    const PageFormat& page = editor.pageFormat;
    EXPECT_EQ(page.width, 4 * UnitsPerInch);
    EXPECT_EQ(page.width - page.leftMargin - page.rightMargin, UnitsPerInch);
    EXPECT_EQ(page.height - page.topMargin - page.bottomMargin, UnitsPerInch);

    replies = {Type("spinBoxPageWidth", "5.83"), Type("spinBoxPageHeight", "8.27"), ok}; // A5
    editor.RunModal();
    EXPECT_NEAR(page.width, 148 * UnitsPerMillimetre, UnitsPerMillimetre / 5);
    EXPECT_NEAR(page.height, 210 * UnitsPerMillimetre, UnitsPerMillimetre / 5);
}

TEST_F(PageSetup, ACutFileGivesWhatIsWholeAndIsKeptAside)
{
    const QString path = PathOf("pages.vxp").ToQString();
    PagePresets whole(path);
    whole.Load();
    whole.formats.resize(26);
    ASSERT_TRUE(whole.Save());
    const QByteArray bytes = Contents(path);
    EXPECT_TRUE(bytes.startsWith(QByteArray("\3\0\7VER 008\x1A", 11)));

    constexpr int NamelessRecord = 46;
    PagePresets cut(path);
    for (int length = 0; length < bytes.size(); ++length) {
        MakeFile("pages.vxp", bytes.left(length));
        cut.Load();
        ASSERT_EQ(cut.formats.size(), length < bytes.size() - NamelessRecord ? 24u : 25u) << length;
        ASSERT_TRUE(std::equal(cut.formats.begin(), cut.formats.end(), whole.formats.begin())) << length;
    }
    {
        const FullDisk full;
        EXPECT_FALSE(cut.Save());
    }
    EXPECT_EQ(Contents(path), bytes.chopped(1));
    EXPECT_TRUE(cut.Save());
    EXPECT_EQ(Contents(PathOf("pages.vxp.damaged")), bytes.chopped(1));
    EXPECT_EQ(Contents(path).size(), bytes.size() - NamelessRecord);
}

} // namespace vx
