/*
 * Fills the form with the logos, the version and the notice, then works by timers started in
 * OnInitDialog. One polls every 50 ms until no sound device is opening and then plays the sound
 * once. The other, started only if the dialog closes by itself, ends it after 15 seconds.
 */
#include "UI/Dialogs/Program/AboutDlg.h"

#include "App/LanguageManager.h"
#include "App/Startup.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "forms/ui_CAboutDlg.h"

#include <QIcon>
#include <QSound>

// Q_INIT_RESOURCE cannot be used inside a namespace, so this stands outside vx. It must run before
// the sound is loaded from the resources.
static void RegisterAboutSound() { Q_INIT_RESOURCE(About); }

namespace vx {

namespace {

constexpr char ProgramVersion[] = "11.5.85";
constexpr int ClosingTimer = 19;
constexpr int SoundTimer = 20;
constexpr int MillisecondsToSound = 50;
constexpr int MillisecondsShown = 15000;
constexpr QSize MakerLogoSize(210, 48);

} // namespace

CAboutDlg::CAboutDlg(bool closesByItself, CWnd* parentWindow) : CDialog(parentWindow), closesByItself(closesByItself)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CAboutDlg>(*this, [](Ui::CAboutDlg& form) {
        const QString language = LanguageManager::GetLanguageCode(GetUiLanguage()).ToQString();
        form.aboutLogo->setPixmap(QStringLiteral(":/logo/VX64_Folio_banner_%1.png").arg(language));
        form.makerLogo->setPixmap(QIcon(QStringLiteral(":/icons/other/maker_logo.svg")).pixmap(MakerLogoSize));
        form.versionLabel->setText(form.versionLabel->text() + QLatin1Char(' ') + QLatin1String(ProgramVersion));
        form.noticeLabel->setText(
            QStringLiteral("© %1\n%2").arg(QLatin1String(OrganisationName), form.noticeLabel->text()));
    });
}

// Stands here, where QSound is a complete type, as unique_ptr needs to delete it.
CAboutDlg::~CAboutDlg() = default;

void CAboutDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    RegisterAboutSound();
    StartTimer(SoundTimer, MillisecondsToSound);
    GetWidget()->setWindowTitle(QCoreApplication::translate("CAboutDlg", "About %1").arg(QLatin1String(ProgramName)));
    if (closesByItself)
        StartTimer(ClosingTimer, MillisecondsShown);
}

void CAboutDlg::OnTimer(uint32_t id)
{
    if (id == ClosingTimer) {
        OnOK();
    }
    else if (id == SoundTimer) {
        // The system's sound libraries change the rights of new files for a moment, for the whole program. Two threads
        // that do so at once can leave it like that.
        if (AreSoundDevicesOpening())
            return;
        // The timer repeats, so without this the sound would start anew every 50 ms. The member
        // keeps the QSound alive while it plays.
        StopTimer(SoundTimer);
        sound = std::make_unique<QSound>(QStringLiteral(":/About.wav"));
        sound->play();
    }
    else {
        CDialog::OnTimer(id);
    }
}

} // namespace vx
