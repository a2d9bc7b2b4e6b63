#pragma once

namespace vx {

class CEditTransaction;
class CTextChunk;
class ScoreDrawContext;
struct TextData;

/// Above the music of a page, a text in the middle stays there, and one at the right keeps its end.
void ChangeTextInPlace(CEditTransaction& transaction, CTextChunk& chunk, const TextData& text,
                       const ScoreDrawContext& context);

} // namespace vx
