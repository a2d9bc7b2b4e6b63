#include "Framework/Dialogs/FontDialog.h"

#include "Framework/WinApi/MessageBox.h"

#include <QFontInfo>

namespace vx {

CFontDialog::CFontDialog(FontDescription& font) : font(font)
{
    setAttribute(Qt::WA_QuitOnClose, false);
    // The list has only installed families, so one that is missing here is shown as the one that stands in for it.
    QFont shown = CFont::ToQFont(font, this);
    shown.setFamily(QFontInfo(shown).family());
    setCurrentFont(shown);
}

int CFontDialog::RunModal()
{
    const QFont shown = currentFont();
    if (exec() != Accepted)
        return answer::Cancel;
    if (selectedFont() == shown) // the dialog counts in points: a font left alone keeps its exact height
        return answer::Ok;
    FontDescription chosen = CFont::FromQFont(selectedFont(), this);
    if (selectedFont().family() == shown.family())
        chosen.SetFaceName(font.faceName);
    font = chosen;
    return answer::Ok;
}

} // namespace vx
