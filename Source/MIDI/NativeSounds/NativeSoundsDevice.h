#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>

namespace vx {

class CAudioFileWriter;
class CString;
class CWnd;

/// One of the program's own synthesisers. The table of open devices owns it. The sequencer calls it under the MIDI
/// lock, also from the clock's thread.
class CNativeSoundsDevice
{
public:
    explicit CNativeSoundsDevice(int index);
    virtual ~CNativeSoundsDevice();

    int GetIndex() const { return index; }

    virtual bool Open() = 0;
    virtual bool Close() = 0;
    virtual bool Reset() = 0;
    virtual std::optional<uint32_t> GetVolume() const = 0; ///< nothing when it has no volume of its own
    virtual bool SetVolume(uint32_t volume) = 0;
    /// As sampled instruments want it: each note's velocity is also sent as expression, and soft notes get softer.
    virtual bool SendShortMessage(uint32_t message);

    // A device that can only be heard in real time records what it plays. Others have no writer. On the GUI thread.
    virtual void BeginFileRendering(const CString& /*path*/) {}
    virtual CAudioFileWriter* GetFileWriter() const { return nullptr; } ///< the device owns it until the end
    virtual void EndFileRendering() {}

    // The windows of its plug-ins, on the GUI thread. False when there is no such window.
    bool ShowEditor(uint32_t key, std::optional<int> top = {}); ///< with a top, at the right edge of the screen
    bool HideEditor(uint32_t key);
    bool IsEditorVisible(uint32_t key) const;
    void CloseEditors();

protected:
    virtual bool SendEvent(uint32_t message) = 0;
    virtual std::unique_ptr<CWnd> CreateEditorWindow(uint32_t key);

private:
    const int index;
    std::map<uint32_t, std::unique_ptr<CWnd>> editors;
};

} // namespace vx
