#include "Framework/Dialogs/FontDialog.h"

#include "Framework/WinApi/MessageBox.h"

#include <QAbstractItemView>
#include <QDoubleValidator>
#include <QFontInfo>
#include <QIntValidator>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr double SmallestSize = 1;
constexpr double LargestSize = 512;
constexpr double PointsPerPixel = 0.75; // Heights count in 96ths of an inch, whatever this screen has.

/// A height is a whole number, so a whole number of points comes back with a fraction.
double FindChosenSize(int32_t height)
{
    const double points = std::abs(height) * PointsPerPixel;
    return std::abs(points - std::round(points)) <= PointsPerPixel / 2 ? std::round(points) : points;
}

} // namespace

CFontDialog::CFontDialog(FontDescription& font) : font(font), size(new QLineEdit(this))
{
    setAttribute(Qt::WA_QuitOnClose, false);
    setOption(DontUseNativeDialog);
    // The list has only installed families, so one that is missing here is shown as the one that stands in for it.
    QFont shown = CFont::ToQFont(font, this);
    shown.setFamily(QFontInfo(shown).family());
    const double points = font.height != 0 ? FindChosenSize(font.height) : shown.pointSizeF();
    shown.setPointSize(std::max(int(points), 1));
    setCurrentFont(shown);
    ReplaceSizeField();
    size->setText(locale().toString(points, 'g', 4));
}

void CFontDialog::ReplaceSizeField()
{
    const auto show = [this](int points) { size->setText(QString::number(points)); };
    connect(this, &QFontDialog::currentFontChanged, size, [this, show](const QFont& chosen) {
        if (chosen.pointSize() != int(locale().toDouble(size->text())))
            show(chosen.pointSize());
    });
    const QList<QLineEdit*> fields = findChildren<QLineEdit*>();
    const auto found = std::find_if(fields.begin(), fields.end(), [](const QLineEdit* field) {
        return qobject_cast<const QIntValidator*>(field->validator()) != nullptr;
    });
    QLineEdit* whole = found == fields.end() ? nullptr : *found;
    if (whole == nullptr)
        return size->hide();
    delete layout()->replaceWidget(whole, size);
    whole->hide();
    for (QLabel* label : findChildren<QLabel*>())
        if (label->buddy() == whole)
            label->setBuddy(size);
    size->setValidator(new QDoubleValidator(SmallestSize, LargestSize, 2, size));
    connect(size, &QLineEdit::textEdited, whole, [this, whole](const QString& text) {
        if (const int points = int(locale().toDouble(text)); points > 0)
            whole->setText(QString::number(points)); // for the example
    });
    for (QAbstractItemView* list : findChildren<QAbstractItemView*>())
        connect(list, &QAbstractItemView::clicked, size, [show](const QModelIndex& row) {
            if (const int points = row.data().toString().toInt(); points > 0) // It is the list of sizes.
                show(points);
        });
}

int CFontDialog::RunModal()
{
    const QFont shown = currentFont();
    const QString shownSize = size->text();
    if (exec() != Accepted)
        return answer::Cancel;
    if (selectedFont() == shown && size->text() == shownSize) // a font left alone keeps its exact height
        return answer::Ok;
    FontDescription chosen = CFont::FromQFont(selectedFont(), this);
    const double points = locale().toDouble(size->text());
    chosen.height = -int(std::lround((points >= SmallestSize ? points : selectedFont().pointSizeF()) / PointsPerPixel));
    if (selectedFont().family() == shown.family())
        chosen.SetFaceName(font.faceName);
    font = chosen;
    return answer::Ok;
}

} // namespace vx
