#pragma once

#include "Resources/ResourceTables.h"

#include <QString>

#include <vector>

namespace vx {

/// The pages of the ribbon. They are bits, so that several can be named at once.
namespace ribbon_page {

constexpr int InputOutput = 1;
constexpr int NoteEditor = 2;
constexpr int Tools = 4;
constexpr int Playback = 8;
constexpr int ImageEditor = 16;
constexpr int PrintPreview = 32;
constexpr int All = 63;

} // namespace ribbon_page

struct RibbonPage
{
    int kind;
    const char* objectName;
    QString title;
    /// The commands of its buttons from left to right, in the groups that separators part.
    std::vector<std::vector<CommandId>> groups;
};

std::vector<RibbonPage> ListRibbonPages(); ///< In the order of their tabs, with titles in the user's language.

} // namespace vx
