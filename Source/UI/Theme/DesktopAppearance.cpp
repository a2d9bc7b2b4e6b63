/*
 * Decides whether the desktop is dark by asking an environment variable, the desktop portal over
 * D-Bus and Qt's palette, in that order, until one has an answer. Nothing is kept, so a call may
 * block for the portal's waiting time.
 */
#include "UI/Theme/DesktopAppearance.h"

#include <QGuiApplication>
#include <QPalette>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusReply>
#include <QtDBus/QDBusVariant>

namespace vx {

namespace {

constexpr int LongestWaitForPortal = 250; // milliseconds

// The reply is cast straight to this type, so the order must match the portal's numbers: 0, 1 for
// dark, 2 for light.
enum class ColorScheme
{
    NoPreference,
    Dark,
    Light
};

ColorScheme AskDesktopPortal()
{
    if (!qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS"))
        return ColorScheme::NoPreference; // Qt would start a bus just for this
    QDBusMessage question = QDBusMessage::createMethodCall(
        QStringLiteral("org.freedesktop.portal.Desktop"), QStringLiteral("/org/freedesktop/portal/desktop"),
        QStringLiteral("org.freedesktop.portal.Settings"), QStringLiteral("Read"));
    question << QStringLiteral("org.freedesktop.appearance") << QStringLiteral("color-scheme");
    const QDBusReply<QVariant> reply = QDBusConnection::sessionBus().call(question, QDBus::Block, LongestWaitForPortal);
    // The portal wraps the number twice. No answer gives 0.
    return ColorScheme(reply.value().value<QDBusVariant>().variant().toInt());
}

} // namespace

bool IsSystemAppearanceDark()
{
    if (const QByteArray chosen = qgetenv("GTK_THEME"); !chosen.isEmpty())
        return chosen.toLower().contains("dark");
    if (const ColorScheme scheme = AskDesktopPortal(); scheme != ColorScheme::NoPreference)
        return scheme == ColorScheme::Dark;
    const QPalette palette = QGuiApplication::palette();
    // Light text on a darker window means dark; equal lightness counts as light.
    return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
}

} // namespace vx
