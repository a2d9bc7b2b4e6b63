#pragma once

#include "Desktop/Drawings/DrawingApp.h"
#include "Desktop/Drawings/DrawingDocument.h"
#include "Desktop/Drawings/DrawingMainFrame.h"
#include "Desktop/Drawings/DrawingView.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/ChildFrame.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/IO/MacPreferences.h"
#include "Resources/Commands.h"

#include <QAbstractButton>
#include <QDir>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

#include <memory>
#include <vector>

void PrintTo(const QString& text, std::ostream* out); // in TestMain.cpp

namespace vx {

/// The drawing program, as its user has it: it may be started again and again, with files in a folder of their own.
class DrawingsTest : public testing::Test
{
protected:
    DrawingsTest() { CMacPreferences("Vexmora", "Vexmora Drawings").ClearAll(); }
    ~DrawingsTest() override { Stop(); }

    /// Without files it begins with a new drawing.
    void Start(const std::vector<CString>& files = {})
    {
        QCoreApplication::setOrganizationName(QStringLiteral("Vexmora"));
        arguments.assign({"drawings"});
        for (const CString& file : files)
            arguments.push_back(file.ToStdString());
        pointers.clear();
        for (std::string& argument : arguments)
            pointers.push_back(argument.data());
        count = static_cast<int>(pointers.size());
        pointers.push_back(nullptr);
        application = std::make_unique<CDrawingApp>(count, pointers.data());
        ASSERT_TRUE(application->InitInstance());
        WaitUntilActive(Frame());
    }

    /// Without a window manager a window has to ask for the keys itself, once it is on the screen.
    static void WaitUntilActive(QWidget& window)
    {
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    /// Quits, with these answers to what the program asks. False when it does not end.
    bool Quit(std::vector<QMessageBox::StandardButton> answers = {QMessageBox::No})
    {
        Answer(std::move(answers));
        return Frame().close();
    }

    void Stop() { application.reset(); }

    CDrawingMainFrame& Frame() { return application->GetFrame(); }
    VXQtMdiArea& Area() { return *Frame().GetMdiArea(); }

    std::vector<CDocument*> Documents() const { return application->GetTemplates().front()->GetDocuments(); }
    CDrawingDocument& Document(int index = 0) const { return static_cast<CDrawingDocument&>(*Documents().at(index)); }
    static CFrameWnd& FrameOf(const CDocument& document, int view = 0)
    {
        return *document.GetViews().at(view)->FindParentFrame();
    }

    QStringList Titles()
    {
        QStringList titles;
        for (const QMdiSubWindow* window : Area().subWindowList())
            titles.append(window->windowTitle());
        return titles;
    }

    static void Run(CommandId command)
    {
        GetAcceleratorManager().UpdateCommandStates();
        GetAcceleratorManager().FindAction(int(command))->trigger();
    }

    /// Presses these buttons in the message boxes that come from now on, the last one in all further ones too.
    void Answer(std::vector<QMessageBox::StandardButton> answers)
    {
        questions.clear();
        delete answerer;
        answerer = new QTimer(application.get());
        QObject::connect(answerer, &QTimer::timeout, [this, answers]() mutable {
            auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
            if (!box || !box->isVisible())
                return;
            questions.append(box->text());
            const auto answer = answers.front();
            if (answers.size() > 1)
                answers.erase(answers.begin());
            box->button(answer)->click();
        });
        answerer->start(1);
    }

    /// In the test's folder; the name may begin with others below it.
    CString PathOf(const char* name) const
    {
        const QString path = folder.filePath(QString::fromUtf8(name));
        QDir().mkpath(QFileInfo(path).path());
        return path;
    }

    /// A file with so many shapes.
    CString MakeFile(const char* name, int shapes = 1) const
    {
        CDrawingDocument drawing;
        for (int i = 0; i < shapes; ++i)
            drawing.Add({ShapeKind::Line, {1000 * i, 2000}, {5000, 9000}, "text"});
        EXPECT_TRUE(drawing.OnSaveDocument(PathOf(name)));
        return PathOf(name);
    }

    QStringList questions;
    std::unique_ptr<CDrawingApp> application;

private:
    QPointer<QTimer> answerer;
    std::vector<std::string> arguments;
    std::vector<char*> pointers;
    int count = 0;
    const QTemporaryDir folder;
};

} // namespace vx
