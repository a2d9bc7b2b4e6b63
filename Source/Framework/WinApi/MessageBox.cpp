/*
 * Turns a style word into a modal QMessageBox and the pressed button back into one of the answer
 * numbers. ButtonsOf and IconOf each read their own bits of the style. Answers leads back from
 * Qt's codes, so a button added to ButtonsOf needs a pair there too.
 */
#include "Framework/WinApi/MessageBox.h"

#include <QMessageBox>

#include <utility>

namespace vx {

namespace {

constexpr std::pair<QMessageBox::StandardButton, int> Answers[] = {
    {QMessageBox::Ok, answer::Ok},       {QMessageBox::Cancel, answer::Cancel}, {QMessageBox::Abort, answer::Abort},
    {QMessageBox::Retry, answer::Retry}, {QMessageBox::Ignore, answer::Ignore}, {QMessageBox::Yes, answer::Yes},
    {QMessageBox::No, answer::No},
};

QMessageBox::StandardButtons ButtonsOf(uint32_t style)
{
    switch (style & box::ButtonMask) {
    case box::OkCancel:
        return QMessageBox::Ok | QMessageBox::Cancel;
    case box::AbortRetryIgnore:
        return QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore;
    case box::YesNoCancel:
        return QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    case box::YesNo:
        return QMessageBox::Yes | QMessageBox::No;
    case box::RetryCancel:
        return QMessageBox::Retry | QMessageBox::Cancel;
    // box::Ok is 0 and ends up here, as do the unused values 6 to 15, so there is always a button
    // to press.
    default:
        return QMessageBox::Ok;
    }
}

QMessageBox::Icon IconOf(uint32_t style)
{
    switch (style & box::IconMask) {
    case box::Error:
        return QMessageBox::Critical;
    case box::Question:
        return QMessageBox::Question;
    case box::Warning:
        return QMessageBox::Warning;
    case box::Information:
        return QMessageBox::Information;
    default:
        return QMessageBox::NoIcon;
    }
}

} // namespace

// The style 0x134 splits into 4 for Yes and No, 0x30 for the warning icon, and 0x100, which makes
// No the default.
int ShowMessageBox(QWidget* parent, const char* text, const char* caption, uint32_t style)
{
    QMessageBox message(IconOf(style), QString::fromUtf8(caption), QString::fromUtf8(text), ButtonsOf(style), parent);
    message.setTextFormat(Qt::PlainText); // file names are no markup
    if ((style & box::DefaultNo) != 0)
        message.setDefaultButton(QMessageBox::No);
    const int pressed = message.exec();
    for (const auto& [button, answer] : Answers)
        if (button == pressed)
            return answer;
    return answer::None;
}

} // namespace vx
