#pragma once

#include "Framework/IO/MacPreferences.h"

namespace vx {

// The registry where programs look for each other. This system has none: no key is ever found. The answers are error
// codes, 0 for success.

int32_t RegOpenKeyExA(const char* key, CMacPreferences** opened);
int32_t RegQueryValueExA(CMacPreferences* key, const char* name, CString& value);
int32_t RegCloseKey(CMacPreferences* key); ///< deletes it

// These always fail
int32_t RegCreateKeyExA(const char* key, CMacPreferences** created);
int32_t RegDeleteKeyA(CMacPreferences* key, const char* name);
int32_t RegEnumKeyExA(CMacPreferences* key, uint32_t index, CString& name);
int32_t RegSetValueExA(CMacPreferences* key, const char* name, const CString& value);

} // namespace vx
