/*
 * Describes clef and key signature changes as small settings and places, from which the
 * ValueOperation, InsertOperation and DeleteOperation templates make the operations. A setting
 * reads and writes one value of an object that exists, whereas KeySignaturePlace lets a signature
 * come and go. The place holds ids rather than pointers, so it still works after the signature was
 * deleted and restored.
 */
#pragma once

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Operations/ChunkOperations.h"

namespace vx {

// Clefs are elements of measures, see ChunkPlace.

struct ClefKindSetting : ScoreSetting<CClefChunk, CClefChunk::Kind>
{
    Value Get(const CClefChunk& clef) const { return clef.GetKind(); }
    void Set(CClefChunk& clef, Value kind) const;
};
using COpClefChg = ValueOperation<ClefKindSetting>;

struct ClefStringsSetting : ScoreSetting<CClefChunk, std::vector<uint8_t>>
{
    Value Get(const CClefChunk& clef) const { return clef.GetStringPitches(); }
    void Set(CClefChunk& clef, const Value& pitches) const { clef.SetStringPitches(pitches); }
};
using COpClefTabStringPitch = ValueOperation<ClefStringsSetting>;

/// A key signature, which holds from its measure up to the next key signature of the staff.
struct KeySignaturePlace
{
    using Object = CKeySignatureChunk;

    // The measure where the signature begins; without it neither insertion nor deletion can be
    // done.
    ScoreIdPath measure;
    // A new signature gets this id, a restored one is taken from the records by it, and Remove
    // deletes only a signature that has it.
    int32_t id;

    static KeySignaturePlace Of(const CKeySignatureChunk& signature);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;

private:
    // Returns false and changes nothing when the measure is not found or the signature is null, as
    // when the records do not hold it.
    bool Put(CScore& score, std::shared_ptr<CKeySignatureChunk> signature) const;
};
using COpKeySignatureIns = InsertOperation<KeySignaturePlace>;
using COpKeySignatureDel = DeleteOperation<KeySignaturePlace>;

// The three values of a key signature that change together, so that one operation and one undo
// cover them all.
struct WrittenKey
{
    uint8_t count;
    CKeySignatureChunk::Kind kind;
    bool showChangeAtLineEnd;
};

struct KeySignatureSetting : ScoreSetting<CKeySignatureChunk, WrittenKey>
{
    WrittenKey Get(const CKeySignatureChunk& signature) const
    {
        return {signature.GetCount(), signature.GetKind(), signature.ShowsChangeAtLineEnd()};
    }
    void Set(CKeySignatureChunk& signature, const WrittenKey& key) const
    {
        signature.SetKey(key.count, key.kind, key.showChangeAtLineEnd);
    }
};
using COpKeySignatureChg = ValueOperation<KeySignatureSetting>;

/// Serves key signatures and time signatures.
template <class Signature>
struct SignatureHiddenSetting : ScoreSetting<Signature, bool>
{
    bool Get(const Signature& signature) const { return signature.IsHidden(); }
    void Set(Signature& signature, bool hidden) const { signature.SetHidden(hidden); }
};
using COpHideKeySignature = ValueOperation<SignatureHiddenSetting<CKeySignatureChunk>>;
using COpHideTimeSignature = ValueOperation<SignatureHiddenSetting<CTimeSignatureChunk>>;

} // namespace vx
