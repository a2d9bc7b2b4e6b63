#pragma once

#include "Framework/Threads/WinApp.h"

#include <gtest/gtest.h>

namespace vx {

/// A test that needs the framework's application object, as commands do.
class AppTest : public testing::Test
{
protected:
    AppTest() : application("Tests", argumentCount, arguments) {}

private:
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};

protected:
    CWinApp application;
};

} // namespace vx
