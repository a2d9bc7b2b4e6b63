#pragma once

#include "Score/Files/RecordTags.h"
#include "Score/ScoreSyncObject.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;
class CScoreObject;
class LoadedObjects;

using ScoreObjectList = std::vector<CScoreObject*>;

/// Whatever a score is made of: the score, parts, bars, staves, measures and all that is written into them.
///
/// Each object has one owner, which holds it by std::unique_ptr: score > part > system manager > bars and staves;
/// bar > measures > their elements; vertical event > stems and rests > notes; staff > spanners > their pieces. Three
/// kinds belong to all that use them and are held by std::shared_ptr: a barline by its two bars, a time signature by
/// its bars, a key signature by its measures. Plain pointers only look.
///
/// Ids are unique in a document and found again after an undo: what is made anew gets its old id. Id 0 is the score,
/// and in files "none".
class CScoreObject : public CScoreSyncObject
{
public:
    CScoreObject(RecordTag tag, int32_t id) : tag(tag), id(id) {}

    const RecordTag tag;
    int32_t GetId() const { return id; }
    virtual int32_t GetSubkind() const { return 0; } ///< of a MIDI event, what it needs to be made again

    // What the view shows
    virtual bool IsSelected() const { return selected; }
    virtual void Select() { selected = true; }
    virtual void Deselect() { selected = false; }
    virtual bool IsHighlighted() const { return highlighted; }
    virtual void Highlight() { highlighted = true; }
    virtual void Unhighlight() { highlighted = false; }

    // Marks: what a copy takes. A container is marked with anything in it.
    bool IsMarked() const { return marked; }
    virtual void SetMarked(bool on) { marked = on; }          ///< with all its contents
    virtual bool UpdateMarked() { return marked = selected; } ///< from the selection; whether it is marked now

    // Loading, in this order, each for all objects before the next one begins: see LoadedObjects.

    /// Reads the record behind its head, with the fields that the stream's version has. A number that something
    /// depends on is brought into its range here, once. Ids of other objects are only kept.
    virtual void ReadBody(CEnfInStream&) {}
    /// Takes the objects that the ids name, as their owner or to look at.
    virtual void ResolveLinks(LoadedObjects&) {}
    /// Works out what is not stored. Everything is bound, and has the id that it keeps.
    virtual void Recalculate() {}
    /// An object that is worth nothing (an event without notes) adds all that goes with it to the list, itself
    /// included, and deletes itself.
    virtual void AfterLoad(ScoreObjectList& /*removed*/) {}

    /// Appends the object and what belongs to it.
    virtual void CollectInto(ScoreObjectList& list) { list.push_back(this); }

protected:
    // The ids that the record has of other objects, in rows by what they are for; each class names its rows. Row 0
    // begins with the owner. Once the objects are bound the rows are gone.
    static constexpr size_t OwnerLink = 0;
    void SetLink(size_t row, int32_t linkedId) { SetLinks(row, {linkedId}); }
    void SetLinks(size_t row, std::vector<int32_t> ids);
    int32_t GetLink(size_t row) const; ///< the first id; 0 when there is none
    const std::vector<int32_t>& GetLinks(size_t row) const;

    bool selected = false;
    bool highlighted = false;
    bool marked = false;

private:
    // They give new ids to objects that come into a document.
    friend class CPart;
    friend class LoadedObjects;

    int32_t id;
    std::vector<std::vector<int32_t>> links;
};

/// Returns the id that a file has for a link to the object: 0 for null.
inline int32_t IdOf(const CScoreObject* object) { return object == nullptr ? 0 : object->GetId(); }

} // namespace vx
