/*
 * Finds picture ids and resource paths by binary search, with 0 or null for an unknown id.
 */
#include "Resources/ResourceData.h"

#include <algorithm>

namespace vx {

using namespace resources;

ImageId GetCommandImageId(uint32_t command, int column, int, bool alternative)
{
    constexpr int LastColumn = 7;
    const PictureRow* row = FindRow(commandPictures, commandPictureCount, command);
    if (!row)
        return 0;
    const ImageId first = alternative && row->firstSquare != 0 ? row->firstSquare : row->first;
    // Clamping keeps the result among the command's eight ids: with a first id of 100, column 5
    // gives 105 and column 9 gives 107.
    return first + ImageId(std::clamp(column, 0, LastColumn));
}

const char* FindResourcePath(ResourcePathTable table, uint32_t id)
{
    const PathRow* row = table == ResourcePathTable::Images ? FindRow(imagePaths, imagePathCount, id)
                                                            : FindRow(cursorPaths, cursorPathCount, id);
    return row ? row->path : nullptr;
}

} // namespace vx
