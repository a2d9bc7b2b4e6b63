/*
 * Carries the settings of a scan over to a scanner through the options of the SANE library.
 * ApplySettings sets them in a fixed order; SetNumber and SetText do the writing, after fitting a
 * number to the option's constraint or padding a text to its size. Each access finds its option by
 * name again, because setting one option can change which others are active and what they allow.
 * An option that the device lacks is passed over. StampResolution reads the resolution back from
 * the device, so it must run while the settings are still in force.
 */
#include "ImageEditor/Scanning/SaneDevice.h"

#include "Framework/Platform/Log.h"

#include <sane/saneopts.h>

#include <QString>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vx {

namespace {

constexpr int ChannelsOfColour = 3;

/// What drivers call each mode, the best first. A name counts when it is one of these, or else when it contains one.
std::vector<const char*> WordsOfMode(ScannerColourMode mode)
{
    // Greyscale falls back on colour, and black and white on grey, so that a device without the
    // wanted mode still gets a near one. Colour has no such substitute.
    switch (mode) {
    case ScannerColourMode::Greyscale:
        return {"true gray", "gray", "grey", "color", "colour"};
    case ScannerColourMode::Colour:
        return {"color", "colour"};
    default:
        return {"lineart", "binary", "black & white", "true gray", "gray", "grey"};
    }
}

bool HoldsOneNumber(const SANE_Option_Descriptor& option)
{
    // An option can also be an array of words. Its driver would read or write past the single word
    // that GetNumber and SetNumber pass.
    return (option.type == SANE_TYPE_BOOL || option.type == SANE_TYPE_INT || option.type == SANE_TYPE_FIXED) &&
           option.size == sizeof(SANE_Word);
}

double NumberOfWord(const SANE_Option_Descriptor& option, SANE_Word word)
{
    return option.type == SANE_TYPE_FIXED ? SANE_UNFIX(word) : word;
}

SANE_Word WordOfNumber(const SANE_Option_Descriptor& option, double number)
{
    // A SANE_Fixed number has 16 bits after the binary point: 2.5 becomes 163840. Rounding keeps a
    // value such as 63.5 from being cut off in an integer option.
    return SANE_Word(std::lround(option.type == SANE_TYPE_FIXED ? std::ldexp(number, SANE_FIXED_SCALE_SHIFT) : number));
}

AllowedValues AllowedValuesOf(const SANE_Option_Descriptor& option)
{
    AllowedValues allowed;
    if (option.constraint_type == SANE_CONSTRAINT_RANGE) {
        allowed.range = {NumberOfWord(option, option.constraint.range->min),
                         NumberOfWord(option, option.constraint.range->max)};
    }
    else if (option.constraint_type == SANE_CONSTRAINT_WORD_LIST) {
        // The first word is the count: 3, 100, 200, 300 stands for three values, at the indices 1
        // to 3.
        const SANE_Word* countAndWords = option.constraint.word_list;
        for (int i = 1; i <= countAndWords[0]; ++i)
            allowed.list.push_back(NumberOfWord(option, countAndWords[i]));
    }
    // Stays empty for an option without such a constraint; SetNumber then passes the requested
    // value on.
    return allowed;
}

} // namespace

// The settings of a scan

/// The mode comes first, since it decides which depths and resolutions there are. The area comes last: some devices
/// count it in pixels.
void SaneDevice::ApplySettings(const ScanSettings& settings)
{
    SetColourMode(settings.colourMode);
    // The setting counts the bits of a whole pixel, the option those of one channel: 24 in colour
    // becomes 8. A colour depth that 3 does not divide is passed on as it is.
    const bool hasChannels =
        settings.colourMode == ScannerColourMode::Colour && settings.bitDepth % ChannelsOfColour == 0;
    SetNumber(SANE_NAME_BIT_DEPTH, hasChannels ? settings.bitDepth / ChannelsOfColour : settings.bitDepth);
    SetResolution(settings);
    if (settings.colourMode == ScannerColourMode::BlackAndWhite)
        SetNumber(SANE_NAME_THRESHOLD, std::trunc(settings.threshold));
    SetScaled(SANE_NAME_BRIGHTNESS, settings.brightness, settings);
    SetScaled(SANE_NAME_CONTRAST, settings.contrast, settings);
    SelectWholeBed();
}

void SaneDevice::SetColourMode(ScannerColourMode mode)
{
    const std::vector<std::string> choices = GetChoices(SANE_NAME_SCAN_MODE);
    // The order of the loops is the order of preference: a better word wins over a better match,
    // and a whole name over one that merely contains the word. So "Gray" is taken before a longer
    // name with "gray" in it, wherever the two stand in the list. If the driver refuses a choice,
    // the search goes on; if nothing fits, the mode stays as it was.
    for (const char* word : WordsOfMode(mode))
        for (const bool isWholeName : {true, false})
            for (const std::string& choice : choices) {
                // Lower case serves the comparison alone; the driver gets its own spelling.
                const QString name = QString::fromStdString(choice).toLower();
                const bool fits = isWholeName ? name == QLatin1String(word) : name.contains(QLatin1String(word));
                if (fits && SetText(SANE_NAME_SCAN_MODE, choice))
                    return;
            }
}

void SaneDevice::SetResolution(const ScanSettings& settings)
{
    // Devices have one option for both directions, or one for each, so all three are tried. A
    // warning is due only when neither the common option nor the one for that direction took a
    // value.
    const bool areBothSet = SetNumber(SANE_NAME_SCAN_RESOLUTION, std::trunc(settings.xResolution));
    if (!SetNumber(SANE_NAME_SCAN_X_RESOLUTION, std::trunc(settings.xResolution)) && !areBothSet)
        VX_LOG(Warning) << "X resolution not set to " << settings.xResolution;
    if (!SetNumber(SANE_NAME_SCAN_Y_RESOLUTION, std::trunc(settings.yResolution)) && !areBothSet)
        VX_LOG(Warning) << "Y resolution not set to " << settings.yResolution;
}

void SaneDevice::SetScaled(const char* name, double value, const ScanSettings& settings)
{
    // Without bounds there is no scale to convert to, and the device keeps its value. With limits
    // of -1000 and 1000, and a device range of -127 to 127, 500 becomes 63.5, which an integer
    // option gets as 64.
    if (const auto bounds = GetBounds(name))
        SetNumber(name, ScaleToRange(value, {settings.lowerLimit, settings.upperLimit}, *bounds));
}

void SaneDevice::SelectWholeBed()
{
    // Going by the bounds of each option works in millimetres and in pixels alike.
    for (const char* name : {SANE_NAME_SCAN_TL_X, SANE_NAME_SCAN_TL_Y})
        if (const auto bounds = GetBounds(name))
            SetNumber(name, bounds->minimum);
    for (const char* name : {SANE_NAME_SCAN_BR_X, SANE_NAME_SCAN_BR_Y})
        if (const auto bounds = GetBounds(name))
            SetNumber(name, bounds->maximum);
}

void SaneDevice::StampResolution(ToolkitImage& page) const
{
    // Asked of the device, since SetNumber may have fitted the requested values to others. A
    // missing value across is taken from the common option, and a missing one down from the value
    // across; if none can be read, both are 0.
    const double both = GetNumber(SANE_NAME_SCAN_RESOLUTION).value_or(0);
    const double across = GetNumber(SANE_NAME_SCAN_X_RESOLUTION).value_or(both);
    SetImageResolutionFromFile(page, across, GetNumber(SANE_NAME_SCAN_Y_RESOLUTION).value_or(across));
}

// Single options

std::optional<SaneDevice::Option> SaneDevice::FindOption(const char* name) const
{
    SANE_Int count = 0; // the value of option 0
    if (sane_get_option_descriptor(handle, 0) == nullptr ||
        sane_control_option(handle, 0, SANE_ACTION_GET_VALUE, &count, nullptr) != SANE_STATUS_GOOD)
        return std::nullopt;
    // The count includes option 0 itself. Inactive options are treated as absent, since they
    // cannot be used in the present state of the device.
    for (SANE_Int index = 1; index < count; ++index) {
        const SANE_Option_Descriptor* option = sane_get_option_descriptor(handle, index);
        if (option != nullptr && option->type != SANE_TYPE_GROUP && option->name != nullptr &&
            std::strcmp(option->name, name) == 0 && SANE_OPTION_IS_ACTIVE(option->cap))
            return Option{index, *option};
    }
    return std::nullopt;
}

std::optional<AllowedValues::Range> SaneDevice::GetBounds(const char* name) const
{
    const auto option = FindOption(name);
    return option ? AllowedValuesOf(option->descriptor).GetBounds() : std::nullopt;
}

std::vector<std::string> SaneDevice::GetChoices(const char* name) const
{
    // Copies of the texts, which stay valid when setting an option makes the driver change its
    // list. The driver's list ends with a null pointer.
    std::vector<std::string> choices;
    if (const auto option = FindOption(name);
        option && option->descriptor.constraint_type == SANE_CONSTRAINT_STRING_LIST)
        for (const SANE_String_Const* choice = option->descriptor.constraint.string_list; *choice != nullptr; ++choice)
            choices.emplace_back(*choice);
    return choices;
}

std::optional<double> SaneDevice::GetNumber(const char* name) const
{
    const auto option = FindOption(name);
    SANE_Word word = 0;
    if (!option || !HoldsOneNumber(option->descriptor) ||
        sane_control_option(handle, option->index, SANE_ACTION_GET_VALUE, &word, nullptr) != SANE_STATUS_GOOD)
        return std::nullopt;
    return NumberOfWord(option->descriptor, word);
}

bool SaneDevice::SetNumber(const char* name, double value)
{
    const auto option = FindOption(name);
    if (!option || !HoldsOneNumber(option->descriptor) || !SANE_OPTION_IS_SETTABLE(option->descriptor.cap))
        return false;
    // True therefore means that the driver took the nearest allowed value, not necessarily the
    // requested one: 1200 is set as 600 where the list ends there.
    const double fitted = FitToAllowedValues(AllowedValuesOf(option->descriptor), value).value_or(value);
    SANE_Word word = WordOfNumber(option->descriptor, fitted);
    // The driver reports here, for instance, that other options have changed. Nothing needs to be
    // done about it, because no descriptor is kept from one call to the next.
    SANE_Int effects = 0;
    return sane_control_option(handle, option->index, SANE_ACTION_SET_VALUE, &word, &effects) == SANE_STATUS_GOOD;
}

bool SaneDevice::SetText(const char* name, const std::string& text)
{
    const auto option = FindOption(name);
    if (!option || option->descriptor.type != SANE_TYPE_STRING || !SANE_OPTION_IS_SETTABLE(option->descriptor.cap))
        return false;
    // The driver may read, and write back, as many bytes as the option has.
    std::string buffer = text;
    // The text is padded with zero bytes and never shortened: "Gray" for an option of 32 bytes
    // gets 28 more. A negative size counts as 0.
    buffer.resize(std::max(text.size(), size_t(std::max(option->descriptor.size, 0))));
    SANE_Int effects = 0;
    return sane_control_option(handle, option->index, SANE_ACTION_SET_VALUE, buffer.data(), &effects) ==
           SANE_STATUS_GOOD;
}

} // namespace vx
