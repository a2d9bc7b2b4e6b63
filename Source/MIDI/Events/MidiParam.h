#pragma once

#include "MIDI/Events/MidiTrackEvent.h"

#include <memory>
#include <vector>

namespace vx {

class CWnd;
struct CRect;

/// One value of one event while the user edits it: as text, or by choosing from a list. It remembers what the event
/// had, so that only a changed value is applied. Whoever asked CMidiTrackEvent::CreateParam for it owns it.
class CMidiParam
{
public:
    /// Of the class that the event's MidiParamInfo calls for; null when the event has no such value.
    static std::unique_ptr<CMidiParam> Create(CMidiTrackEvent& event, int kind, ValueMode mode);
    virtual ~CMidiParam() = default;

    CMidiTrackEvent* GetEvent() const { return watch.GetEvent(); } ///< null once the event is gone
    int GetKind() const { return kind; }                           ///< see namespace param
    ValueMode GetMode() const { return mode; }
    void SetMode(ValueMode newMode); ///< and reloads

    // As text
    virtual CString GetAcceptedChars() const { return {}; } ///< empty when all are
    virtual CString GetValueText() const = 0;
    virtual bool IsValidText(const CString& text) const = 0;
    virtual bool SetFromText(const CString& text) = 0; ///< false, and the value stays, when the text is not valid

    // In a control (MidiParamControls.h): an edit box, or a combo box for a value that is chosen from a list
    virtual std::unique_ptr<CWnd> CreateEditControl(const CRect& rect, CWnd& parent, int id);
    virtual bool ReadFromControl(CWnd& control);

    virtual bool IsModified() const = 0;
    void Reload(); ///< takes the event's value again
    /// Changes the event, as one undo step. False, and nothing happens, when the value is the one that it has.
    bool Apply(CEditTransaction& transaction);
    /// Only for CMidiTrackEvent::ApplyParam.
    virtual void WriteTo(CEditTransaction& transaction, CMidiTrackEvent& event) const = 0;

protected:
    CMidiParam(CMidiTrackEvent& event, int kind) : watch(event), kind(kind) {}
    virtual void ReadFrom(const CMidiTrackEvent& event) = 0;

private:
    MidiEventWatch watch;
    int kind;
    ValueMode mode = ValueMode::Original;
};

/// A value that is a number, however it is written. It is kept between the bounds that the event gives.
class CMidiNumericParam : public CMidiParam
{
public:
    CMidiNumericParam(CMidiTrackEvent& event, int kind, int32_t min, int32_t max)
        : CMidiParam(event, kind), min(min), max(max)
    {}

    int32_t GetValue() const { return value; }
    void SetValue(int32_t newValue);
    bool IsInRange(int32_t candidate) const { return candidate >= min && candidate <= max; }

    CString GetAcceptedChars() const override { return "+-0123456789"; }
    CString GetValueText() const override { return Format(value); }
    bool IsValidText(const CString& text) const override;
    bool SetFromText(const CString& text) override;
    bool IsModified() const override { return value != original; }
    void WriteTo(CEditTransaction& transaction, CMidiTrackEvent& event) const override;

protected:
    virtual CString Format(int32_t number) const;
    virtual bool Parse(const CString& text, int32_t& number) const; ///< the number may still be out of range
    void ReadFrom(const CMidiTrackEvent& event) override;

    const int32_t min;
    const int32_t max;

private:
    int32_t value = 0;
    int32_t original = 0;
};

/// A number that is chosen from a list.
class CMidiChoiceParam : public CMidiNumericParam
{
public:
    using CMidiNumericParam::CMidiNumericParam;

    virtual std::vector<int32_t> GetChoices() const; ///< in the order of the list

    CString GetAcceptedChars() const override { return {}; }
    std::unique_ptr<CWnd> CreateEditControl(const CRect& rect, CWnd& parent, int id) override;
    bool ReadFromControl(CWnd& control) override;

protected:
    bool Parse(const CString& text, int32_t& number) const override;
};

} // namespace vx
