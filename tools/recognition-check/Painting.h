#pragma once

#include "Recognition/PageRecognizer.h"

#include <QImage>

namespace vx {

/// The page in grey with what a pass has found in colour; null for a pass that leaves nothing to see.
QImage PaintPass(const std::string& pass, const CPageRecognizer& recognizer, const ToolkitImage& page);

} // namespace vx
