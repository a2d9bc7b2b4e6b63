#pragma once

#include "Resources/ResourceTables.h"

#include <QApplication>

namespace vx {

/// What a fixture needs to lay out pages.
class WithFonts
{
protected:
    WithFonts() { InitResources(); }

private:
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    QApplication application{argumentCount, arguments};
};

} // namespace vx
