#pragma once

#include "Framework/Core/String.h"

/// A rhythm as a short text, for comparing: two characters for each chord or rest. The first is 64 for a chord, or 96
/// for a rest, plus its duration code; the second is the digit of its dots.
namespace vx {

class CDurationChunk;

void AppendNoteValueCode(CString& codes, const CDurationChunk& chunk);

/// Names the values that occur, in the user's language: "quarter notes and eighth rest".
CString DescribeNoteValueCodes(const CString& codes);

} // namespace vx
