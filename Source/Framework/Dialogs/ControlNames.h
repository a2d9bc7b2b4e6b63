#pragma once

class QWidget;

namespace vx {

/// Tells those who have their screen read to them what each control is for: one without a name of its own gets that of
/// the label beside or above it, or of the group around it. Call it when the window has its size.
void NameControlsByLabels(QWidget& window);

} // namespace vx
