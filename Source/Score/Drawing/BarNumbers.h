#pragma once

namespace vx {

class CBarlineChunk;

/// Whether the number of the bar behind a barline stands over it, by the settings of the document.
bool ShowsBarNumber(const CBarlineChunk& barline, bool opensLine, bool closesLine); // in BarlineDrawing.cpp

} // namespace vx
