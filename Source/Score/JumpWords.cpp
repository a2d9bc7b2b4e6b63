/*
 * Matches words such as "D.C. al Fine" in a text with the hidden jumps at barlines, in both
 * directions. A text is folded and tested against one pattern, and what it asks for becomes a kind
 * of jump. From a jump, FindWordsOf goes back over the bars and collects the texts of its kind;
 * from a text, FindJumpOf goes forward to the first jump of its kind. Both stay within the same
 * number of bars.
 */
#include "Score/JumpWords.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/FoldedWords.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <QRegularExpression>

namespace vx {

namespace {

constexpr int MostBars = 5; // Long words begin before the bar at whose end one goes back.

} // namespace

CJumpChunk::Kind NameWayBack(const QString& words, bool isDaCapo)
{
    // The coda is tested first, so "d c al fine e poi la coda" gives DaCapoAlCoda although it
    // names a fine too.
    if (words.contains(QLatin1String("coda")))
        return isDaCapo ? CJumpChunk::DaCapoAlCoda : CJumpChunk::DalSegnoAlCoda;
    if (isDaCapo)
        return words.endsWith(QLatin1String("al segno")) ? CJumpChunk::DaCapoAlSegno : CJumpChunk::DaCapoAlFine;
    return words.contains(QLatin1String("fine")) ? CJumpChunk::DalSegnoAlFine : CJumpChunk::DalSegno;
}

CJumpChunk::Kind FindWayBack(const QString& text)
{
    // Other words may precede the request, but not those of the first list: "on" ends the match in
    // "no repeat on d c". Behind the request the text must end or go on with a word of the second
    // list.
    static const QRegularExpression request(QStringLiteral(
        "^(?:(?!(?:after|apres|at|beim|dopo|during|in|nach|nel|on) )\\w+ )*?m?(?:(d ?c|da ?capo)|d ?s|dal ?segno)"
        "(?: (?:ad?|al|alla|bis|coda|con|e|et|fine|ma|mit|no|ohne|poi|sans|segno|senza|till|to|und|with|without)\\b"
        ".*)?$"));
    const QString words = FoldIntoWords(text).join(u' ');
    const QRegularExpressionMatch found = request.match(words);
    // The first group captures a da capo alone, so its length is 0 for a dal segno.
    return found.hasMatch() ? NameWayBack(words, found.capturedLength(1) > 0) : CJumpChunk::None;
}

CJumpChunk::Kind FindWayBack(const CTextChunk& text)
{
    return FindWayBack(QString::fromStdString(text.GetTextData().OnOneLine().ToStdString()));
}

std::vector<CTextChunk*> FindWordsOf(const CJumpChunk& jump)
{
    std::vector<CTextChunk*> found;
    const CSystem* bar = jump.IsHidden() ? jump.GetBarline()->GetPrecedingBar() : nullptr;
    for (int i = 0; i < MostBars && bar != nullptr; ++i, bar = bar->GetPrevSystem()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                if (text != nullptr && !text->IsHidden() && FindWayBack(*text) == jump.GetKind())
                    found.push_back(text);
            }
        }
    }
    return found;
}

CJumpChunk* FindJumpOf(const CTextChunk& text)
{
    const CJumpChunk::Kind kind = text.IsHidden() ? CJumpChunk::None : FindWayBack(text);
    const CSystem* bar = kind == CJumpChunk::None ? nullptr : &text.GetMeasure()->GetSystem();
    for (int i = 0; i < MostBars && bar != nullptr; ++i, bar = bar->GetNextSystem()) {
        // The first jump of the kind settles it: when that one is visible, no later bar is tried.
        if (CJumpChunk* jump = bar->GetEndBarline()->FindJumpByKind(kind))
            return jump->IsHidden() ? jump : nullptr;
    }
    return nullptr;
}

} // namespace vx
