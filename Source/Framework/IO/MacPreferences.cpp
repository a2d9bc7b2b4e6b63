/*
 * Keeps values in QSettings under keys made of section and key. Reads and writes get their profile
 * from Open, and changes end in Store, which syncs at once unless a batch is running on this
 * thread. In a batch, Open hands out the same profile again and the outermost ProfileBatch stores
 * them all when it ends.
 */
#include "Framework/IO/MacPreferences.h"

#include "Framework/Platform/Log.h"

#include <QSettings>

namespace vx {

namespace {

/// What the batches of one thread share.
struct BatchState
{
    // Number of ProfileBatch objects alive on this thread; at 0 each change is stored at once.
    int depth = 0;
    // One for each pair of organisation and application used in the batch.
    std::vector<std::shared_ptr<QSettings>> profiles;
};

// Each thread has its own, so no lock is needed, and a batch must end on the thread where it
// began.
thread_local BatchState batch;

// Section "View" and key "Zoom" give "View/Zoom"; with an empty section the key stands at the top
// level.
QString FullKey(const char* section, const char* key)
{
    const QString name = QString::fromUtf8(key);
    return *section == '\0' ? name : QString::fromUtf8(section) + QLatin1Char('/') + name;
}

/// Stores the changes now, or leaves it to the batch.
bool Store(QSettings& settings)
{
    // Here true only means that the change is held. A failure shows when the batch ends, through
    // onSettingsNotStored.
    if (batch.depth > 0)
        return true;
    // setValue and remove report no write errors, so the status means something only after this.
    settings.sync();
    if (settings.status() == QSettings::NoError)
        return true;
    VX_LOG(Warning) << "cannot store settings in " << settings.fileName().toStdString();
    if (onSettingsNotStored != nullptr)
        onSettingsNotStored(settings.fileName());
    return false;
}

} // namespace

CMacPreferences::CMacPreferences(const char* organisation, const char* application)
    : organisation(QString::fromUtf8(organisation)), application(QString::fromUtf8(application))
{}

std::shared_ptr<QSettings> CMacPreferences::Open() const
{
    if (application.isEmpty())
        return nullptr;
    for (const std::shared_ptr<QSettings>& profile : batch.profiles) {
        if (profile->organizationName() == organisation && profile->applicationName() == application)
            return profile;
    }
    auto settings = std::make_shared<QSettings>(organisation, application);
    // Otherwise QSettings would also look in the organisation's and the system's settings, and a
    // missing value might not give the default.
    settings->setFallbacksEnabled(false);
    if (batch.depth > 0)
        batch.profiles.push_back(settings);
    return settings;
}

QVariant CMacPreferences::ReadVariant(const char* section, const char* key) const
{
    const std::shared_ptr<QSettings> settings = Open();
    if (settings == nullptr || section == nullptr || key == nullptr)
        return QVariant();
    return settings->value(FullKey(section, key));
}

int32_t CMacPreferences::ReadInt(const char* section, const char* key, int32_t defaultValue) const
{
    const QVariant value = ReadVariant(section, key);
    return value.isValid() && value.canConvert(QMetaType::Int) ? value.toInt() : defaultValue;
}

CString CMacPreferences::ReadString(const char* section, const char* key, const CString& defaultText) const
{
    const QVariant value = ReadVariant(section, key);
    // The type must match exactly: a value held as a number gives the default, not its digits.
    return value.userType() == QMetaType::QString ? CString(value.toString()) : defaultText;
}

bool CMacPreferences::ReadBinary(const char* section, const char* key, std::vector<uint8_t>& bytes) const
{
    const QVariant value = ReadVariant(section, key);
    if (value.userType() != QMetaType::QByteArray)
        return false;
    const QByteArray stored = value.toByteArray();
    bytes.assign(stored.begin(), stored.end());
    return true;
}

bool CMacPreferences::WriteVariant(const char* section, const char* key, const QVariant& value)
{
    const std::shared_ptr<QSettings> settings = Open();
    if (settings == nullptr || section == nullptr || key == nullptr)
        return false;
    settings->setValue(FullKey(section, key), value);
    return Store(*settings);
}

bool CMacPreferences::WriteInt(const char* section, const char* key, int32_t value)
{
    return WriteVariant(section, key, value);
}

bool CMacPreferences::WriteString(const char* section, const char* key, const char* text)
{
    return text != nullptr && WriteVariant(section, key, QString::fromUtf8(text));
}

bool CMacPreferences::WriteBinary(const char* section, const char* key, const void* bytes, size_t size)
{
    // This QByteArray constructor copies, so the caller's block may go away even while a batch
    // still holds the change.
    return bytes != nullptr && size > 0 &&
           WriteVariant(section, key, QByteArray(static_cast<const char*>(bytes), static_cast<int>(size)));
}

bool CMacPreferences::DeleteValue(const char* section, const char* key)
{
    const std::shared_ptr<QSettings> settings = Open();
    if (settings == nullptr || section == nullptr || key == nullptr)
        return false;
    // QSettings also removes whatever lies below this key.
    settings->remove(FullKey(section, key));
    return Store(*settings);
}

bool CMacPreferences::DeleteSection(const char* section)
{
    const std::shared_ptr<QSettings> settings = Open();
    // An empty name is refused because QSettings would take it as the whole profile and remove
    // everything.
    if (settings == nullptr || section == nullptr || *section == '\0')
        return false;
    settings->remove(QString::fromUtf8(section));
    return Store(*settings);
}

bool CMacPreferences::ClearAll()
{
    const std::shared_ptr<QSettings> settings = Open();
    if (settings == nullptr)
        return false;
    settings->clear();
    return Store(*settings);
}

ProfileBatch::ProfileBatch() { ++batch.depth; }

ProfileBatch::~ProfileBatch()
{
    // Only the outermost batch goes on: with two nested, the inner one takes the depth from 2 to 1
    // and returns. The count has to reach 0 before the loop, or Store would put the work off
    // again.
    if (--batch.depth > 0)
        return;
    for (const std::shared_ptr<QSettings>& profile : batch.profiles)
        Store(*profile);
    // Dropped so that later operations open the profile afresh.
    batch.profiles.clear();
}

} // namespace vx
