#pragma once

class QWidget;

namespace vx {

/// Who scrolls a page with the wheel does not mean the fields that come under the pointer: from now on those on the
/// page let it scroll, unless they have the focus.
void LetWheelPassFields(QWidget& page);

} // namespace vx
