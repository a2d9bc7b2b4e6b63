/*
 * Stands in for a registry on a system that has none. Opening a key writes a warning, sets the
 * result to null and fails; the other calls, apart from closing, return their error code without
 * touching their arguments.
 */
#include "Framework/WinApi/Registry.h"

#include "Framework/WinApi/NotImplemented.h"

namespace vx {

constexpr int32_t NotFound = 2;
constexpr int32_t InvalidHandle = 6;
constexpr int32_t OpenFailed = 110;

int32_t RegOpenKeyExA(const char* /*key*/, CMacPreferences** opened)
{
    WarnNotImplemented("RegOpenKeyExA", __FILE__, __LINE__);
    *opened = nullptr;
    return OpenFailed;
}

int32_t RegQueryValueExA(CMacPreferences* /*key*/, const char* /*name*/, CString& /*value*/) { return NotFound; }

int32_t RegCloseKey(CMacPreferences* key)
{
    // The pointer is dead after this. Deleting null does nothing, so it only changes the answer.
    delete key;
    return key == nullptr ? InvalidHandle : 0;
}

int32_t RegCreateKeyExA(const char*, CMacPreferences**) { return OpenFailed; }
int32_t RegDeleteKeyA(CMacPreferences*, const char*) { return OpenFailed; }
int32_t RegEnumKeyExA(CMacPreferences*, uint32_t, CString&) { return OpenFailed; }
int32_t RegSetValueExA(CMacPreferences*, const char*, const CString&) { return OpenFailed; }

} // namespace vx
