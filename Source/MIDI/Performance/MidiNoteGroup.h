#pragma once

#include "MIDI/MidiObject.h"

#include <vector>

namespace vx {

class CMidiMeasure;
class CMidiNote;
class CMidiTrackEvent;

/// Plays one symbol of the score, such as a trill or a staccato dot, by changing the notes that it stands over and by
/// adding events of its own. Its partner is the symbol.
///
/// Whenever one of its measures is rendered, the events there are first derived from the score again. So Apply always
/// begins with the notes as they are written.
class CMidiNoteGroup : public CMidiObject
{
public:
    /// In the order in which they act on a measure; but the playing styles, the last two, come before all others.
    enum class Kind
    {
        VelocityAsModulation,
        Accelerando,
        Fermata,
        Crescendo,
        Sforzato,
        Sforzando,
        StrongAccent,
        Accent,
        Staccato,
        Tenuto,
        Slur,
        Arpeggio,
        Glissando,
        Trill,
        Mordent,
        InvertedMordent,
        Tremolo,
        AlternatingTremolo,
        Turn,
        Swing,
        Random
    };

    explicit CMidiNoteGroup(Kind kind) : kind(kind) {}
    ~CMidiNoteGroup() override;

    Kind GetKind() const { return kind; }
    virtual int32_t GetStartTime() const; ///< of its first note; 0 without notes
    virtual void Apply(CMidiMeasure& measure) = 0;

    // Its notes, in the order in which they are played. The group keeps both sides of the link, and is registered with
    // the measures that hold them.
    const std::vector<CMidiNote*>& GetNotes() const { return notes; }
    virtual bool AddNote(CMidiNote& note);    ///< false when it has the note already, or the note is in no measure
    virtual bool RemoveNote(CMidiNote& note); ///< false when it does not have the note
    void RemoveAllNotes();

    // The measures that it is applied to, by their bars and tracks
    const std::vector<CMidiMeasure*>& GetMeasures() const { return measures; }
    bool AddMeasure(CMidiMeasure& measure);
    bool RemoveMeasure(CMidiMeasure& measure);
    virtual std::vector<CMidiMeasure*> CollectMeasures() const; ///< those that it should be registered with
    void UpdateMeasureLinks();

    void RegisterAllChanges(); ///< all its measures are rendered anew at the next flush
    /// The measure is about to be rendered. A group whose result there depends on other measures registers them too.
    virtual void RegisterChange(CMidiMeasure&) {}

    virtual void OnEventDeleted(CMidiTrackEvent&) {} ///< one that it has generated

private:
    const Kind kind;
    std::vector<CMidiNote*> notes;
    std::vector<CMidiMeasure*> measures;
};

/// By their kinds, then by their start times.
bool GroupOrderLess(const CMidiNoteGroup* a, const CMidiNoteGroup* b);

/// Of several ornaments on one note only the first one that came is played, though a glissando gives way to none. All
/// other groups act together.
bool GroupAppliesToNote(const CMidiNote& note, const CMidiNoteGroup& group);

} // namespace vx
