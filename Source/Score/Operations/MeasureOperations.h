/*
 * Says how the values of an existing measure are read and written, so that each can be changed by
 * a ValueOperation. The settings here only pass values between the operation and the measure, and
 * none of them creates or removes one.
 */
#pragma once

#include "Score/Measure.h"
#include "Score/Operations/ValueOperation.h"

namespace vx {

// Measures come and go with their bars and staves.

struct MeasureVisibleSetting : ScoreSetting<CMeasure, bool>
{
    bool Get(const CMeasure& measure) const { return measure.IsVisible(); }
    void Set(CMeasure& measure, bool visible) const { measure.SetVisible(visible); }
};
using COpHideMeasure = ValueOperation<MeasureVisibleSetting>;

struct MeasureRepeatSetting : ScoreSetting<CMeasure, bool>
{
    bool Get(const CMeasure& measure) const { return measure.RepeatsLast(); }
    void Set(CMeasure& measure, bool on) const { measure.SetRepeatLast(on); }
};
using COpMeasureMakeRepeatLast = ValueOperation<MeasureRepeatSetting>;

// One setting type covers all the parameters: the selector is part of the setting, and Get and Set
// both use it, so a value is written to the parameter it was read from.
struct MeasureParamSetting : ScoreSetting<CMeasure, int32_t, CMeasure::Param>
{
    int32_t Get(const CMeasure& measure) const { return measure.GetParam(which); }
    void Set(CMeasure& measure, int32_t value) const { measure.SetParam(which, value); }
};
using COpMeasureParam = ValueOperation<MeasureParamSetting>;

// The rectangle is read and replaced as a whole, so changing one side means passing the other
// sides along unchanged.
struct MeasureRecogRectSetting : ScoreSetting<CMeasure, RecogRect>
{
    RecogRect Get(const CMeasure& measure) const { return measure.GetRecogRect(); }
    void Set(CMeasure& measure, const RecogRect& rect) const { measure.SetRecogRect(rect); }
};
using COpMeasureRecogRect = ValueOperation<MeasureRecogRectSetting>;

struct MeasureDoubtSetting : ScoreSetting<CMeasure, uint32_t>
{
    uint32_t Get(const CMeasure& measure) const { return measure.GetDoubt(); }
    void Set(CMeasure& measure, uint32_t digest) const { measure.SetDoubt(digest); }
};
using COpMeasureDoubt = ValueOperation<MeasureDoubtSetting>;

} // namespace vx
