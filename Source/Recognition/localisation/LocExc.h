#pragma once

#include "Framework/Core/Geometry.h"

#include <string>

namespace vx {

/// Ends a step of localisation that cannot go on. The step's caller catches it and goes on with the next stem or staff;
/// the user never hears of it.
struct CLocExc
{
    explicit CLocExc(std::string text = "CLocExc - unknown") : text(std::move(text)) {}
    const std::string& Describe() const { return text; }

private:
    std::string text;
};

struct CLocExc_BadStaveParams : CLocExc ///< a staff has not been set up
{
    CLocExc_BadStaveParams() : CLocExc("CLocExc_BadStaveParams") {}
};
struct CLocExc_BadStaveParamsCut : CLocExc ///< a staff has been measured at fewer than two columns
{
    CLocExc_BadStaveParamsCut() : CLocExc("CLocExc_BadStaveParamsCut") {}
};
struct CLocExc_NoEmptyStem : CLocExc ///< a staff has no room for another stem
{
    CLocExc_NoEmptyStem() : CLocExc("CLocExc_NoEmptyStem") {}
};
struct CLocExc_NoEmptyNote : CLocExc ///< a stem has no room for another head
{
    CLocExc_NoEmptyNote() : CLocExc("CLocExc_NoEmptyNote") {}
};
struct CLocExc_NoEmptyNoteTry : CLocExc ///< a stem has no room for another place where a head may be
{
    CLocExc_NoEmptyNoteTry() : CLocExc("CLocExc_NoEmptyNoteTry") {}
};
struct CLocExc_NoTakenNote : CLocExc
{
    CLocExc_NoTakenNote() : CLocExc("CLocExc_NoTakenNote") {}
};
struct CLocExc_NoStemsInBeam : CLocExc
{
    CLocExc_NoStemsInBeam() : CLocExc("CLocExc_NoStemsInBeam") {}
};
struct CLocExc_NotRecognizedBeam : CLocExc ///< the end of a stem has no beam
{
    CLocExc_NotRecognizedBeam() : CLocExc("CLocExc_NotRecognizedBeam") {}
};

struct CLocExc_BadRect : CLocExc ///< it is empty
{
    explicit CLocExc_BadRect(const CRect& rect)
        : CLocExc("CLocExc_BadRect(" + std::to_string(rect.left) + "," + std::to_string(rect.top) + "," +
                  std::to_string(rect.right) + "," + std::to_string(rect.bottom) + ")")
    {}
};

/// An index lies outside its list.
struct CLocExc_BadNum : CLocExc
{
    explicit CLocExc_BadNum(int number, const std::string& name = "CLocExc_BadNum")
        : CLocExc(name + "(" + std::to_string(number) + ")"), number(number)
    {}

    int number;
};
struct CLocExc_BadNumStave : CLocExc_BadNum
{
    explicit CLocExc_BadNumStave(int staff) : CLocExc_BadNum(staff, "CLocExc_BadNumStave") {}
};
struct CLocExc_BadNumStem : CLocExc_BadNum
{
    explicit CLocExc_BadNumStem(int stem) : CLocExc_BadNum(stem, "CLocExc_BadNumStem") {}
};
struct CLocExc_BadNumNote : CLocExc_BadNum
{
    explicit CLocExc_BadNumNote(int note) : CLocExc_BadNum(note, "CLocExc_BadNumNote") {}
};

} // namespace vx
