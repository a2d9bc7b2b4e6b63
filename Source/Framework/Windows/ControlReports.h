#pragma once

class QWidget;

namespace vx {

/// From now on the control tells the dialog or view around it what the user does: as a command with its id and a code
/// of report::, or, for sliders and scroll bars in dialogs, as msg::HorizontalScroll and msg::VerticalScroll. Calling
/// it again changes nothing.
void ReportUserActions(QWidget& control);

} // namespace vx
