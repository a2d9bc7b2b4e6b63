#pragma once

#include "Recognition/neural/LearnedNet.h"
#include "Recognition/neural/NetworkImage.h"
#include "Recognition/neural/SymbolData.h"

#include <functional>
#include <memory>
#include <vector>

namespace vx::trevakin {

/// The neural symbol engine: tells what stands in a rectangle of one page. The page's recogniser makes one for each
/// page, gives it the grey image and loads the networks; the detectors then ask it.
///
/// Each question has a network of its own, trained on the rectangles that its callers hand in. Without an answer
/// (networks not loaded, no page, an empty rectangle) all fields are 0; code 171 means "none of mine".
class Trevakin
{
public:
    Trevakin();
    virtual ~Trevakin() = default;

    /// The only page image from now on; shared with the caller. White paper, dark ink.
    void SetPageImage(std::shared_ptr<Image> image);
    /// Loads the networks that are not loaded yet. Throws FileReadException when a weight table is malformed.
    void LoadNets();

    /// For training: hears of every question.
    std::function<void(NetId id, const XYWHRect& rect)> onQuestion;

    // Notes and stems
    SymbolData RecognizeNotehead(const XYWHRect& rect) const { return Ask(NetId::NoteheadsNet, rect); }
    SymbolData RecognizeSolidNotehead(const XYWHRect& rect) const { return Ask(NetId::SolidNoteheadsNet, rect); }
    SymbolData RecognizeStemMiddle(const XYWHRect& rect) const { return Ask(NetId::StemMiddlesNet, rect); }
    SymbolData RecognizeStemNoteOnLine(const XYWHRect& rect) const { return Ask(NetId::StemNotesLinesNet, rect); }
    SymbolData RecognizeStemNoteInSpace(const XYWHRect& rect) const { return Ask(NetId::StemNotesSpacesNet, rect); }
    SymbolData RecognizeWholeNote(const XYWHRect& rect) const { return Ask(NetId::WholeNotesNet, rect); }
    SymbolData RecognizeWholeNoteOnLine(const XYWHRect& rect) const { return Ask(NetId::WholeNotesOnLineNet, rect); }
    SymbolData RecognizeWholeNoteInSpace(const XYWHRect& rect) const { return Ask(NetId::WholeNotesOnSpaceNet, rect); }
    SymbolData RecognizeFlag(const XYWHRect& rect) const { return Ask(NetId::FlagNet, rect); }
    SymbolData RecognizeDot(const XYWHRect& rect) const { return Ask(NetId::DotNet, rect); }
    /// The square is 3.6 spaces wide, around the middle column of the sign and the row of its line or space.
    SymbolData RecognizeAccidental(const XYWHRect& rect) const { return Ask(NetId::AccidentalsNet, rect); }
    SymbolData RecognizeShortTie(const XYWHRect& rect) const { return Ask(NetId::ShortTieNet, rect); }

    // Rests and signs
    SymbolData RecognizeRest(const XYWHRect& rect) const { return Ask(NetId::RestsNet, rect); }
    SymbolData RecognizeTimeSignNumber(const XYWHRect& rect) const { return Ask(NetId::TimeSignNumbersNet, rect); }
    SymbolData RecognizeSemicircleTimeSign(const XYWHRect& rect) const
    {
        return Ask(NetId::SemicircleTimeSignNet, rect);
    }
    SymbolData RecognizeSimileMark(const XYWHRect& rect) const { return Ask(NetId::SimileMarkNet, rect); }
    SymbolData RecognizePedalMark(const XYWHRect& rect) const { return Ask(NetId::PedalsNet, rect); }
    /// A letter of a dynamic mark, by its character code. The square is 3 spaces wide, around the middle of a small
    /// letter's height.
    SymbolData RecognizeDynamicLetter(const XYWHRect& rect) const { return Ask(NetId::DynamicsNet, rect); }
    SymbolData RecognizeTrill(const XYWHRect& rect) const { return Ask(NetId::TrillNet, rect); }
    SymbolData RecognizeDigit(const XYWHRect& rect) const { return Ask(NetId::NetDigits, rect); } ///< by its own box
    SymbolData RecognizeSingleDigit(const XYWHRect& rect) const { return Ask(NetId::SingleDigitsNet, rect); }
    /// Any musical symbol, by its own box.
    std::shared_ptr<SymbolData> RecognizeMusicalSymbol(const XYWHRect& rect) const;

    // Text
    /// One character, by its own box.
    std::shared_ptr<SymbolData> RecognizeCharacter(const XYWHRect& rect) const;
    /// Appends the characters of a text area, each with its best rankLength candidates, to the list.
    /// An area of four zeros is the whole page.
    void RecognizeTextSymbols(const XYWHRect& area, std::vector<std::shared_ptr<ComplexSymbolData>>& out,
                              int rankLength) const;

private:
    const LearnedNet& Net(NetId id) const { return nets[std::size_t(id)]; }
    SymbolData Ask(NetId id, const XYWHRect& rect) const;

    std::shared_ptr<Image> page;
    std::vector<LearnedNet> nets; // by NetId
};

} // namespace vx::trevakin
