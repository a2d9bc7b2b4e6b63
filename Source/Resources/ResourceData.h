#pragma once

#include "Resources/ResourceTables.h"

#include <cstddef>
#include <iterator>

/// The tables that make_tables.py writes, each sorted by its id. Only the resource functions read them.
namespace vx::resources {

struct TextRow
{
    TextId id;
    const char* text;
    const char* meaning; ///< tells translators two equal texts apart; mostly null
};

/// A line of a menu; the lines below it that lie deeper are its own.
struct MenuRow
{
    int depth;
    MenuItemKind kind;
    uint32_t id; ///< of the command, or of the shared menu that stands here
    const char* text;
};

struct MenuBlock
{
    uint32_t id;
    const char* title;
    size_t first; ///< of its rows
    size_t count;
};

/// The pictures of a command or set: the first of eight image ids, and the same for a square drawing when the other
/// one is not square (else 0).
struct PictureRow
{
    uint32_t id;
    ImageId first;
    ImageId firstSquare;
};

struct PathRow
{
    uint32_t id;
    const char* path;
};

/// The symbol that a palette tool's cursor carries.
struct CursorRow
{
    CursorId id;
    const char* path;
    bool deletes;
};

extern const PictureRow commandPictures[];
extern const size_t commandPictureCount;
extern const PathRow imagePaths[];
extern const size_t imagePathCount;
extern const PathRow cursorPaths[];
extern const size_t cursorPathCount;
extern const CursorRow toolCursors[];
extern const size_t toolCursorCount;

extern const TextRow texts[];
extern const size_t textCount;
extern const MenuRow menuRows[];
extern const MenuBlock menuBars[];
extern const size_t menuBarCount;
extern const MenuBlock sharedMenus[];
extern const size_t sharedMenuCount;

/// The row of an id; null when the table has none.
template <class Row>
const Row* FindRow(const Row* rows, size_t count, uint32_t id)
{
    while (count > 0) {
        const size_t half = count / 2;
        if (rows[half].id == id)
            return rows + half;
        if (rows[half].id < id) {
            rows += half + 1;
            count -= half + 1;
        }
        else
            count = half;
    }
    return nullptr;
}

} // namespace vx::resources
