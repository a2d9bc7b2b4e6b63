#pragma once

namespace vx {

class CEditTransaction;
class CMeasure;

/// Deletes the clef and the key signature with which the measure begins where they hold there anyway.
void DropRepeatedSignatures(CEditTransaction& transaction, CMeasure& measure);

} // namespace vx
