#include "WordListing.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <map>

namespace vx {

namespace {

const std::map<RecordTag, std::string> ExpressionNames = {
    {tags::Dynamic, "dynamic"},         {tags::TempoSymbol, "tempo"}, {tags::Crescendo, "crescendo"},
    {tags::Accelerando, "accelerando"}, {tags::Trill, "trill"},       {tags::OctaveLine, "octave"},
};

std::string PlaceOf(const CMeasure& measure)
{
    return std::to_string(measure.GetStaff().GetIndex() + 1) + "." + std::to_string(measure.GetIndex() + 1) + " ";
}

/// Empty for a verse that the staff does not have.
std::string ListVerse(const CStaff& staff, int verse)
{
    std::string text;
    bool isSung = false;
    for (const CMeasure* measure : staff.GetMeasures()) {
        std::string bar;
        bool hasSyllable = false;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const LyricSyllable syllable = event->GetLyric(verse);
            hasSyllable |= !syllable.IsEmpty();
            bar += " " + (syllable.IsEmpty() ? "." : syllable.text.ToStdString());
            if (syllable.separator != LyricSyllable::EndOfWord)
                bar += syllable.separator;
        }
        text += (measure->GetIndex() > 0 ? " |" : "") + (hasSyllable ? bar : "");
        isSung |= hasSyllable;
    }
    return isSung ? std::to_string(staff.GetIndex() + 1) + ":" + text : "";
}

void ListMeasure(const CMeasure& measure, WordListing& listing)
{
    const std::string place = PlaceOf(measure);
    for (const auto& chunk : measure.GetChunks())
        if (const auto* chord = dynamic_cast<const CGuitarChordChunk*>(chunk.get()))
            listing.chords.push_back(place + chord->GetChord().BuildChordName(false).ToStdString());
        else if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
            listing.texts.push_back(place + QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString());
        else if (ExpressionNames.count(chunk->tag) > 0 && !chunk->IsHidden())
            listing.expressions.push_back(place + ExpressionNames.at(chunk->tag) + " " +
                                          std::to_string(static_cast<const CSimpleMeasureChunk&>(*chunk).GetKind()));
    if (measure.GetStaff().GetIndex() == 0)
        for (const auto& jump : measure.GetSystem().GetEndBarline()->GetJumps())
            listing.expressions.push_back(place + "jump " + std::to_string(jump->GetKind()));
}

} // namespace

WordListing WordListing::Of(const CScore& score)
{
    WordListing listing;
    for (const auto& staff : score.GetParts().at(0)->GetSystemManager().GetStaves()) {
        for (int verse = 0; verse < CVerticalEventChunk::MostVerses; ++verse)
            if (const std::string text = ListVerse(*staff, verse); !text.empty())
                listing.verses.push_back(text);
        for (const CMeasure* measure : staff->GetMeasures())
            ListMeasure(*measure, listing);
        for (const auto& line : staff->GetSpanners())
            if (ExpressionNames.count(line->tag) > 0 && !line->IsHidden())
                listing.expressions.push_back(PlaceOf(*line->GetStartMarker()->GetMeasure()) +
                                              ExpressionNames.at(line->tag) + " " + std::to_string(line->GetKind()));
    }
    return listing;
}

std::string WordListing::AsText() const
{
    std::string text;
    for (const std::string& verse : verses)
        text += "verse " + verse + "\n";
    for (const auto& [name, list] : {std::pair("chords", &chords), {"texts", &texts}, {"expressions", &expressions}}) {
        text += name;
        for (const std::string& item : *list)
            text += " [" + item + "]";
        text += "\n";
    }
    return text;
}

} // namespace vx
