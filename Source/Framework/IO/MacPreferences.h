#pragma once

#include "Framework/Core/String.h"

#include <QString>
#include <QVariant>

#include <cstdint>
#include <memory>
#include <vector>

class QSettings;

namespace vx {

/// The settings profile: numbers, texts and byte blocks by section and key, kept for this user from one run to the
/// next. Each operation works on what is stored now, and a change is stored when it returns; see ProfileBatch for
/// many at once. Without an application name nothing is found and nothing is stored.
///
/// A null section or key names nothing. Any thread may use an object of its own.
class CMacPreferences
{
public:
    CMacPreferences(const char* organisation, const char* application);

    // The default is the answer for a value that is missing or of another kind. A number is also found as text.
    int32_t ReadInt(const char* section, const char* key, int32_t defaultValue) const;
    CString ReadString(const char* section, const char* key, const CString& defaultText) const;
    bool ReadBinary(const char* section, const char* key, std::vector<uint8_t>& bytes) const; ///< bytes stay if false

    // False when nothing was stored
    bool WriteInt(const char* section, const char* key, int32_t value);
    bool WriteString(const char* section, const char* key, const char* text); ///< a null text is not stored
    bool WriteBinary(const char* section, const char* key, const void* bytes, size_t size); ///< nor are 0 bytes
    bool DeleteValue(const char* section, const char* key);
    bool DeleteSection(const char* section);
    bool ClearAll();

private:
    std::shared_ptr<QSettings> Open() const;
    QVariant ReadVariant(const char* section, const char* key) const;
    bool WriteVariant(const char* section, const char* key, const QVariant& value);

    QString organisation;
    QString application;
};

/// Called for each change that cannot be stored, on the thread that makes it, with the profile's file. The program sets
/// it once, at its start, and tells the user.
inline void (*onSettingsNotStored)(const CString& file) = nullptr;

/// Makes many profile operations quick: while it lives, those of this thread share one open profile, and their changes
/// are stored together when the outermost batch ends.
class ProfileBatch
{
public:
    ProfileBatch();
    ~ProfileBatch();
    ProfileBatch(const ProfileBatch&) = delete;
    ProfileBatch& operator=(const ProfileBatch&) = delete;
};

} // namespace vx
