/*
 * Finds mouse cursors by number and keeps each loaded one in a single cache. The loaders do not
 * look there first; callers ask FindCachedCursor before them. Callers share the cached objects
 * through plain pointers, which stay good until ClearCursorCache.
 */
#include "Framework/Windows/Cursor.h"

#include "Resources/ResourceTables.h"

#include <QFile>
#include <QPixmap>
#include <QWidget>
#include <QtEndian>

#include <algorithm>
#include <map>

namespace vx {

namespace {

struct ThemeCursor
{
    int32_t id;
    Qt::CursorShape shape;
};
constexpr ThemeCursor ThemeCursors[] = {
    {32512, Qt::ArrowCursor},     {32513, Qt::IBeamCursor},    {32514, Qt::WaitCursor},    {32515, Qt::CrossCursor},
    {32516, Qt::UpArrowCursor},   {32640, Qt::SizeAllCursor},  {32641, Qt::ArrowCursor},   {32642, Qt::SizeFDiagCursor},
    {32643, Qt::SizeBDiagCursor}, {32644, Qt::SizeHorCursor},  {32645, Qt::SizeVerCursor}, {32646, Qt::SizeAllCursor},
    {32648, Qt::BlankCursor},     {32649, Qt::OpenHandCursor}, {32650, Qt::BusyCursor},    {32651, Qt::WhatsThisCursor},
};

std::map<int32_t, CCursor>& GetCache()
{
    // Created on first use, so no cursor exists before something asks for one.
    static std::map<int32_t, CCursor> cache;
    return cache;
}

// Entries of a std::map do not move, so pointers handed out survive later additions. Loading an id
// again overwrites the cursor in place, and earlier holders see the new one.
CCursor* Keep(int32_t id, const CCursor& cursor) { return &GetCache().insert_or_assign(id, cursor).first->second; }

} // namespace

bool CCursor::Apply(QWidget* widget) const
{
    widget->setCursor(cursor);
    return true;
}

CCursor* FindCachedCursor(int32_t id)
{
    const auto found = GetCache().find(id);
    return found != GetCache().end() ? &found->second : nullptr;
}

CCursor* LoadThemeCursor(int32_t id)
{
    const auto* const found = std::find_if(std::begin(ThemeCursors), std::end(ThemeCursors),
                                           [=](const ThemeCursor& cursor) { return cursor.id == id; });
    return found != std::end(ThemeCursors) ? Keep(id, CCursor(QCursor(found->shape))) : nullptr;
}

CCursor* LoadNamedCursor(int32_t id)
{
    QPoint hotSpot;
    const QPixmap drawn = DrawToolCursor(uint32_t(id), hotSpot);
    // A drawn cursor takes precedence over a file with the same number.
    if (!drawn.isNull())
        return Keep(id, CCursor(QCursor(drawn, hotSpot.x(), hotSpot.y())));
    const char* const path = FindResourcePath(ResourcePathTable::Cursors, uint32_t(id));
    const std::unique_ptr<CCursor> cursor = path != nullptr ? ReadCursorFile(QString::fromUtf8(path)) : nullptr;
    return cursor != nullptr ? Keep(id, *cursor) : nullptr;
}

std::unique_ptr<CCursor> ReadCursorFile(const QString& path)
{
    constexpr int HotSpotOffset = 10; // after the file's head (6 bytes) and the image's width, height and colours
    constexpr int HeadLength = 70;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return nullptr;
    const QByteArray head = file.read(HeadLength);
    // Files under 70 bytes are refused, and so is any size that does not leave 2 when divided by
    // 4: 326 bytes pass, 328 do not.
    if (head.length() != HeadLength || file.size() % 4 != 2)
        return nullptr;
    const char* const hotSpot = head.constData() + HotSpotOffset;
    // The hot spot is two little-endian 16-bit numbers, x in bytes 10 and 11, y in bytes 12 and
    // 13.
    return std::make_unique<CCursor>(
        QCursor(QPixmap(path), qFromLittleEndian<uint16_t>(hotSpot), qFromLittleEndian<uint16_t>(hotSpot + 2)));
}

// Every pointer got from the cache dangles afterwards.
void ClearCursorCache() { GetCache().clear(); }

} // namespace vx
