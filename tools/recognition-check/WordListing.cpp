/*
 * Collects the words and signs of a score's first part as short strings, and turns them into text
 * for reading or for comparing. WordListing::Of goes through the part staff by staff: first the
 * verses, then the chunks of each measure, then the spanners, which the staff itself holds. AsText
 * and AsSortedLines work from these strings alone and don't need the score any more. AsSortedLines
 * takes the verses apart again, so it depends on the colon and the bars that ListVerse writes.
 */
#include "WordListing.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>
#include <sstream>

namespace vx {

namespace {

// Also decides what is listed: ListMeasure and WordListing::Of pass over a tag that has no name
// here, unless it is a chord, a text or a pedal step.
const std::map<RecordTag, std::string> ExpressionNames = {
    {tags::Dynamic, "dynamic"},         {tags::TempoSymbol, "tempo"}, {tags::Crescendo, "crescendo"},
    {tags::Accelerando, "accelerando"}, {tags::Trill, "trill"},       {tags::OctaveLine, "octave"},
};

// Indices count from 0 and places from 1: staff 1 and measure 4 give "2.5 ". The space at the end
// separates it from what follows.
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
            // The dot keeps the place of a note without a syllable, so that a syllable which slips
            // to the next note shows up as a change.
            bar += " " + (syllable.IsEmpty() ? "." : syllable.text.ToStdString());
            if (syllable.separator != LyricSyllable::EndOfWord)
                bar += syllable.separator;
        }
        // A bar without syllables still leaves its line, as AsSortedLines finds the number of a
        // bar by counting them. With bars 1 and 3 sung, the verse is "1: la | | lu".
        text += (measure->GetIndex() > 0 ? " |" : "") + (hasSyllable ? bar : "");
        isSung |= hasSyllable;
    }
    return isSung ? std::to_string(staff.GetIndex() + 1) + ":" + text : "";
}

// Adds to both lists at once, so that the diagram at an index belongs to the chord at the same
// index.
void ListChord(const std::string& place, const CGuitarChunkData& chord, WordListing& listing)
{
    listing.chords.push_back(place + chord.BuildChordName(false).ToStdString());
    listing.diagrams.push_back(DiagramText(chord));
}

void ListMeasure(const CMeasure& measure, WordListing& listing)
{
    const std::string place = PlaceOf(measure);
    // The first test that fits decides. Anything that gets as far as the last one is cast without
    // a check, so each chunk of a measure whose tag is in ExpressionNames must be a
    // CSimpleMeasureChunk. Only there are hidden ones left out.
    for (const auto& chunk : measure.GetChunks())
        if (const auto* chord = dynamic_cast<const CGuitarChordChunk*>(chunk.get()))
            ListChord(place, chord->GetChord(), listing);
        else if (dynamic_cast<const CLongPedalStepChunk*>(chunk.get()) != nullptr)
            listing.expressions.push_back(place + "pedal");
        else if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
            listing.texts.push_back(place + QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString());
        else if (ExpressionNames.count(chunk->tag) > 0 && !chunk->IsHidden())
            listing.expressions.push_back(place + ExpressionNames.at(chunk->tag) + " " +
                                          std::to_string(static_cast<const CSimpleMeasureChunk&>(*chunk).GetKind()) +
                                          (chunk->GetName().IsEmpty() ? "" : " " + chunk->GetName().ToStdString()));
    // Rests of several bars and jumps belong to the system, which its staves share. Without this
    // they would be listed again for every staff.
    if (measure.GetStaff().GetIndex() > 0)
        return;
    if (const int bars = measure.GetSystem().GetMultiRestCount(); bars > 0)
        listing.expressions.push_back(place + "rest " + std::to_string(bars));
    for (const auto& jump : measure.GetSystem().GetEndBarline()->GetJumps())
        listing.expressions.push_back(place + "jump " + std::to_string(jump->GetKind()));
}

} // namespace

std::string DiagramText(const CGuitarChunkData& chord)
{
    std::string frets, barres;
    for (size_t string = 0; string < chord.GetStringCount(); ++string) {
        // Strings and the end of a barre count from 0 here and from 1 in the text: a barre in row
        // 1 that is found at string 1 with 5 as its last becomes "1:2-6".
        const auto [row, mark] = chord.GetStringFret(string);
        frets += mark == CGuitarChunkData::Finger ? std::to_string(row) : mark == CGuitarChunkData::Muted ? "x" : "-";
        if (const auto barre = chord.GetBarre(string))
            barres += " " + std::to_string(barre->row) + ":" + std::to_string(string + 1) + "-" +
                      std::to_string(barre->lastString + 1);
    }
    return frets + barres;
}

WordListing WordListing::Of(const CScore& score)
{
    WordListing listing;
    for (const auto& staff : score.GetParts().at(0)->GetSystemManager().GetStaves()) {
        for (int verse = 0; verse < CVerticalEventChunk::MostVerses; ++verse)
            if (const std::string text = ListVerse(*staff, verse); !text.empty())
                listing.verses.push_back(text);
        for (const CMeasure* measure : staff->GetMeasures())
            ListMeasure(*measure, listing);
        // A line is placed by the measure of its start marker, so one that runs over several bars
        // is listed once.
        for (const auto& line : staff->GetSpanners())
            if (ExpressionNames.count(line->tag) > 0 && !line->IsHidden()) {
                const std::string name = line->GetName().ToStdString(); // one word is only that of its kind
                listing.expressions.push_back(PlaceOf(*line->GetStartMarker()->GetMeasure()) +
                                              ExpressionNames.at(line->tag) + " " + std::to_string(line->GetKind()) +
                                              (name.find(' ') != name.npos ? " " + name : ""));
            }
    }
    return listing;
}

std::string WordListing::AsText() const
{
    std::string text;
    for (const std::string& verse : verses)
        text += "verse " + verse + "\n";
    // The first pair spells out its type and the others take it over. They hold pointers, so no
    // list is copied.
    for (const auto& [name, list] :
         {std::pair("chords", &chords), {"diagrams", &diagrams}, {"texts", &texts}, {"expressions", &expressions}}) {
        text += name;
        for (const std::string& item : *list)
            text += " [" + item + "]";
        text += "\n";
    }
    return text;
}

// Each line begins with its kind, so that a chord and a text at the same place stay apart. The
// diagrams are left out.
std::vector<std::string> WordListing::AsSortedLines() const
{
    std::vector<std::string> lines;
    for (const auto& [kind, list] : {std::pair("chord ", &chords), {"text ", &texts}, {"expression ", &expressions}})
        for (const std::string& item : *list)
            lines.push_back(kind + item);
    for (const std::string& verse : verses) {
        const std::string staff = verse.substr(0, verse.find(':'));
        std::istringstream bars(verse.substr(staff.size() + 1));
        int number = 0;
        // The number goes up for empty bars too, and only then are they skipped: "2: la | | lu"
        // gives lines for 2.1 and 2.3. The space that begins each sung bar separates it from the
        // number.
        for (std::string bar; std::getline(bars, bar, '|');)
            if (++number; bar.find_first_not_of(' ') != bar.npos)
                lines.push_back("verse " + staff + "." + std::to_string(number) + bar);
    }
    // Compare needs this order for its set differences.
    std::sort(lines.begin(), lines.end());
    return lines;
}

} // namespace vx
