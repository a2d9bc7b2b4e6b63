#pragma once

namespace vx {

class CEditTransaction;
class CSystemManager;

/// Each staff keeps the key that it begins with, and changes it only where most staves do, by as much as they. So keys
/// that were misread in one staff are mended, and those of transposing instruments stay. A staff without company has
/// one key throughout.
void UnifyKeysWithFirstMeasure(CEditTransaction& transaction, const CSystemManager& manager);

} // namespace vx
