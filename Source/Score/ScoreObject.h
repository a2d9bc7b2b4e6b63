#pragma once

#include "Score/Files/RecordTags.h"
#include "Score/ScoreSyncObject.h"

#include <cstddef>
#include <cstdint>
#include <forward_list>
#include <utility>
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
/// Ids are unique in a document. Id 0 is the score; in a link of a file it means "none". An undo makes a deleted object
/// anew under its old id, so whoever comes back to an object after an edit keeps its ScoreIdPath, not a pointer.
class CScoreObject : public CScoreSyncObject
{
public:
    CScoreObject(RecordTag tag, int32_t id) : tag(tag), id(id) {}

    const RecordTag tag;
    int32_t GetId() const { return id; }
    virtual int32_t GetSubkind() const { return 0; } ///< Tells apart MIDI events that share a tag.

    // The view draws selected and highlighted objects in colour.
    virtual bool IsSelected() const { return selected; }
    virtual void Select() { selected = true; }
    virtual void Deselect() { selected = false; }
    virtual bool IsHighlighted() const { return highlighted; }
    virtual void Highlight() { highlighted = true; }
    virtual void Unhighlight() { highlighted = false; }

    // A copy takes the objects that are marked. A container is marked when anything in it is.
    bool IsMarked() const { return marked; }
    virtual void SetMarked(bool on) { marked = on; } ///< Also marks all that it holds.
    /// Marks it if it is selected, and returns whether it is marked.
    virtual bool UpdateMarked() { return marked = selected; }

    // Loading calls these in this order, each for all objects before the next: see LoadedObjects.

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
    // Between ReadBody and ResolveLinks, the ids of other objects are kept in rows that each class names. Row 0 holds
    // the id of the owner.
    static constexpr size_t OwnerLink = 0;
    void SetLink(size_t row, int32_t linkedId);
    void SetLinks(size_t row, std::vector<int32_t> ids); ///< Of any row but the owner's.
    int32_t GetLink(size_t row) const;                   ///< Returns the first id of the row, or 0.
    const std::vector<int32_t>& GetLinks(size_t row) const;

    bool selected = false;
    bool highlighted = false;
    bool marked = false;

private:
    // They give new ids to objects that come into a document.
    friend class CPart;
    friend class LoadedObjects;

    int32_t id;
    int32_t ownerId = 0; ///< Most objects have no other link, and need no memory for links then.
    std::forward_list<std::pair<size_t, std::vector<int32_t>>> links; ///< rows with their ids
};

/// Returns the id that a file has for a link to the object: 0 for null.
inline int32_t IdOf(const CScoreObject* object) { return object == nullptr ? 0 : object->GetId(); }

} // namespace vx
