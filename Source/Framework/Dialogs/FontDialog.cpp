#include "Framework/Dialogs/FontDialog.h"

#include "Framework/WinApi/MessageBox.h"

namespace vx {

CFontDialog::CFontDialog(FontDescription& font) : font(font)
{
    setAttribute(Qt::WA_QuitOnClose, false);
    setCurrentFont(CFont::ToQFont(font, this));
}

int CFontDialog::RunModal()
{
    const QFont shown = currentFont();
    if (exec() != Accepted)
        return answer::Cancel;
    if (selectedFont() != shown) // the dialog counts in points: a font left alone keeps its exact height
        font = CFont::FromQFont(selectedFont(), this);
    return answer::Ok;
}

} // namespace vx
