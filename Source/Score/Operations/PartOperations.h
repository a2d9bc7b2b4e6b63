/*
 * Describes parts to the generic operations: PartPlace serves inserting and deleting, and the
 * settings serve changes to the name, the page setup and the numbered parameters of a part that
 * stays.
 */
#pragma once

#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"
#include "Score/Part.h"

namespace vx {

struct PartPlace
{
    using Object = CPart;

    // Used to insert or restore. Remove finds the part by its id and asks it for its current
    // index.
    size_t index;
    NewPartIds ids; ///< Of these, a part that is restored needs only its own.

    static PartPlace Of(const CPart& part);
    bool Create(CScore& score) const;
    // Like Remove, returns false before it changes the list of parts when the part is not found.
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpPartIns = InsertOperation<PartPlace>;
using COpPartDel = DeleteOperation<PartPlace>;

struct PartNameSetting : ScoreSetting<CPart, CString>
{
    CString Get(const CPart& part) const { return part.name; }
    void Set(CPart& part, const CString& name) const { part.name = name; }
};
using COpPartName = ValueOperation<PartNameSetting>;

struct PartPagesSetting : ScoreSetting<CPart, DocumentPageSetup>
{
    DocumentPageSetup Get(const CPart& part) const { return part.pageSetup; }
    void Set(CPart& part, const DocumentPageSetup& setup) const { part.pageSetup = setup; }
};
using COpPartPageTemplates = ValueOperation<PartPagesSetting>;

// The selector picks the parameter for both Get and Set, so one type serves them all.
struct PartParamSetting : ScoreSetting<CPart, int32_t, CPart::Param>
{
    int32_t Get(const CPart& part) const { return part.GetParam(which); }
    void Set(CPart& part, int32_t value) const { part.SetParam(which, value); }
};
using COpPartParam = ValueOperation<PartParamSetting>;

} // namespace vx
