/*
 * Loads icons by image id on first use and shares them through one map, which stretched drawing
 * uses too.
 */
#include "UI/Theme/ImageIcons.h"

#include <QCoreApplication>
#include <QPainter>

#include <unordered_map>

namespace vx {

const QIcon& GetImageIcon(ImageId image)
{
    static std::unordered_map<ImageId, QIcon> icons;
    if (icons.empty())
        qAddPostRoutine([] { icons.clear(); }); // icons must not outlive the application
    // A missing path leaves a null icon in the map, so the search isn't repeated. Growth of the
    // map keeps references valid.
    const auto [entry, isNew] = icons.try_emplace(image);
    if (isNew)
        if (const char* path = FindResourcePath(ResourcePathTable::Images, image))
            entry->second = QIcon(QString::fromUtf8(path));
    return entry->second;
}

void DrawImageStretched(QPainter& painter, const QRect& place, ImageId image)
{
    painter.drawPixmap(place, GetImageIcon(image).pixmap(place.size()));
}

} // namespace vx
