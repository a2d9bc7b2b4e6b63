#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <QWidget>

#include <vector>

class QSpinBox;

namespace vx {

class CMidi;
class CVXToolBoxSlider;

/// The small transport panel: three buttons, a tempo slider that springs back, and the position with its bar number.
class CVXMiniConsoleWidget : public QWidget
{
    Q_OBJECT

public:
    static constexpr int TempoCentre = 50; ///< The slider runs from 0 to twice this.

    explicit CVXMiniConsoleWidget(QWidget* parent = nullptr);

    // These emit nothing.
    void SetTimeRange(int minimum, int maximum);
    void SetMeasureRange(int minimum, int maximum);
    void SetPosition(int time, int measureNumber);

signals:
    void tempoChanged(int sliderValue);
    void measureTimeChanged(int time);
    void measureNumberChanged(int number);

private:
    CVXToolBoxSlider* sliderMeasure;
    QSpinBox* spinBox;
};

/// The floating window with a transport panel. It also drives the panels on the ribbon, which give way to it while it
/// is shown.
class CVXMiniConsole : public CDialog
{
public:
    CVXMiniConsole();

    CVXMiniConsoleWidget* CreateConsoleWidget(); ///< For the ribbon, which is to own it.

    void SetMidi(CMidi* model); ///< Without one the panels are grey. Call it again when bars or range have changed.
    void ShowSessionPosition();

    bool IsVisible() const;
    void SetVisible(bool visible);             ///< Where it was left. See HasPlace.
    bool HasPlace() const { return hasPlace; } ///< False when it has never been placed on a screen of this size.
    void ShowFloating(QPoint corner);          ///< On the screen; it is kept inside it.
    void StoreGeometry() const;

    void OnClose() override { SetVisible(false); }

private:
    void ConnectWidget(CVXMiniConsoleWidget& panel);
    void SeekToMeasure(int index);

    std::vector<QPointer<CVXMiniConsoleWidget>> panels;
    CMidi* midi = nullptr;
    bool hasPlace = false;
};

} // namespace vx
