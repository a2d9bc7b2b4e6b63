#pragma once

#include "Framework/GDI/Font.h"

#include <QFontDialog>

class QLineEdit;

namespace vx {

/// Asks for a font, beginning with the one given. When the user chooses another one it is written there.
class CFontDialog : public QFontDialog
{
public:
    explicit CFontDialog(FontDescription& font);

    int RunModal(); ///< answer::Ok or answer::Cancel

private:
    void ReplaceSizeField();

    FontDescription& font;
    QLineEdit* size; ///< In points. Qt's own field only knows whole ones.
};

} // namespace vx
