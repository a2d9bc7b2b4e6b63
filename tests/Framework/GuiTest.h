#pragma once

#include "Resources/ResourceTables.h"

#include <QApplication>

#include <gtest/gtest.h>

/// A test that needs fonts, pixmaps or widgets: it runs with an application of its own.
class GuiTest : public testing::Test
{
protected:
    GuiTest() : application(argumentCount, arguments) { vx::InitResources(); }
    ~GuiTest() override { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }

private:
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    QApplication application;
};
