/*
 * Keeps the headings of a source file as one string in the document's settings, and finds those
 * that still fit the score. KeepSourceHeadings joins the fields of each heading and then the
 * headings, and FindAllSourceHeadings splits them in the opposite order. FindSourceHeadings then
 * drops each heading of which a printed line has changed, by comparing with the score's title, its
 * composer and its text chunks.
 */
#include "Score/SourceHeadings.h"

#include "Framework/Core/TextConversions.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <QSet>

#include <algorithm>

namespace vx {

namespace {

// XML has no such letters.
constexpr QChar EndOfHeading = 0x1E;
constexpr QChar EndOfField = 0x1F;

// The texts are put on one line here, so a printed line is found only if it was kept in that form,
// too.
QSet<QString> CollectTexts(const CScore& score)
{
    QSet<QString> texts = {score.composer.ToQString()};
    for (const auto& part : score.GetParts()) {
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            for (const CMeasure* measure : staff->GetMeasures()) {
                for (const auto& chunk : measure->GetChunks()) {
                    if (chunk->tag == tags::Text)
                        texts.insert(static_cast<const CTextChunk&>(*chunk).GetTextData().OnOneLine().ToQString());
                }
            }
        }
    }
    return texts;
}

} // namespace

void KeepSourceHeadings(CScore& score, const std::vector<SourceHeading>& headings)
{
    // Replaces what was kept before. The order of the fields, with the printed lines last, is what
    // FindAllSourceHeadings relies on, as their number varies.
    QStringList all;
    for (const SourceHeading& heading : headings)
        all.push_back((QStringList{heading.element, heading.text} + heading.printed).join(EndOfField));
    score.GetDocument().SetString(setting::SourceHeadings, all.join(EndOfHeading));
}

std::vector<SourceHeading> FindAllSourceHeadings(const CScore& score)
{
    constexpr int FieldsBeforeLines = 2;
    std::vector<SourceHeading> headings;
    const QString all = score.GetDocument().GetString(setting::SourceHeadings).ToQString();
    for (const QString& heading : all.split(EndOfHeading)) {
        const QStringList fields = heading.split(EndOfField);
        // Takes only headings with at least one printed line, which is why FindSourceHeadings may
        // call front() on them. An empty setting splits into a single field and so gives no
        // heading.
        if (fields.size() > FieldsBeforeLines)
            headings.push_back({fields[0], fields[1], fields.mid(FieldsBeforeLines)});
    }
    return headings;
}

std::vector<SourceHeading> FindSourceHeadings(const CScore& score)
{
    std::vector<SourceHeading> headings = FindAllSourceHeadings(score);
    // Saves the walk through all chunks of the score when there is nothing to compare.
    if (headings.empty())
        return headings;
    const QSet<QString> texts = CollectTexts(score);
    const auto isChanged = [&](const SourceHeading& heading) {
        const bool isTitle = heading.IsTitle();
        // A title's first line must equal the score's title, and only its other lines are looked
        // up among the texts. A title with a single line thus depends on the score's title alone.
        // For creators and rights the search begins with the first line.
        return (isTitle && heading.printed.front() != score.title.ToQString()) ||
               !std::all_of(heading.printed.begin() + int(isTitle), heading.printed.end(),
                            [&](const QString& line) { return texts.contains(line); });
    };
    headings.erase(std::remove_if(headings.begin(), headings.end(), isChanged), headings.end());
    return headings;
}

} // namespace vx
