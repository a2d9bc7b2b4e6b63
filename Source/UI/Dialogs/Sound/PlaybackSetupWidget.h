#pragma once

namespace vx {

/// A page of the Playback Setup dialog. What it stores takes effect when its device is opened the next time.
class IPlaybackSetupWidget
{
public:
    virtual ~IPlaybackSetupWidget() = default;

    virtual void Load() = 0;
    virtual void Store() = 0;
};

} // namespace vx
