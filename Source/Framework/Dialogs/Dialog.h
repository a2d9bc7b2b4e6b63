#pragma once

#include "Framework/Dialogs/VXQtDialog.h"
#include "Framework/Dialogs/VXQtFormWidget.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/Windows/Wnd.h"

#include <functional>
#include <memory>

namespace vx {

/// A dialog is a form, a class with the dialog's values, and the lines that bind them:
///
///     CRotateDlg::CRotateDlg(CWnd* parent) : CDialog(parent) { SetForm<Ui::CRotateDlg>(*this); }
///
///     void CRotateDlg::ExchangeData(DataExchangeContext& exchange)
///     {
///         DataExchangeDouble(exchange, AngleEdit, angle);
///         DataExchangeCheck(exchange, ExpandButton, expand);
///     }
///
/// It is used like this:
///
///     CRotateDlg dialog;
///     dialog.angle = 45;
///     if (dialog.RunModal() == answer::Ok)
///         Rotate(dialog.angle, dialog.expand);
///
/// The form stands in forms/CRotateDlg.ui beside the dialog's code, which includes "forms/ui_CRotateDlg.h". A widget
/// that the code means has its control id there; see AssignControlIds. The buttons of a button box have the ids of
/// answer::. See DataExchange.h for what can be bound. What the user does to a control goes to the dialog's message map
/// (MessageMap.h): list a handler there or connect it to the widget's signal, not both.
class CDialog : public QObject, public CWnd
{
    VX_CLASS(CDialog, CWnd)

public:
    explicit CDialog(CWnd* parentWindow = nullptr); ///< without a parent it stands over the main window
    ~CDialog() override;

    /// Shows the dialog and waits until it has ended. The answer is one of answer:: or what EndWithResult was given.
    int RunModal();
    /// Makes the window without waiting for it: the caller shows it, with ShowWindow. It lives until DestroyWindow.
    bool CreateForm(CWnd* newParent = nullptr);

    // Ending it: the OK button, the Cancel button, and the Close button with Esc and the close box. A derived class
    // overrides these to do more, and then calls them. The dialog may be deleted here.
    virtual void OnOK(); ///< takes over the values; the dialog stays when one of them is refused
    virtual void Cancel();
    void OnClose() override;
    void EndWithResult(int newResult);

    /// How the window's size follows from its contents, each time the dialog opens or ApplySizePolicy is called.
    enum class Size
    {
        Free,
        Fixed,
        AtLeast,
        AtMost
    };
    void SetSizePolicy(Size width, Size height);
    void SetWidthPolicy(Size width) { widthPolicy = width; }
    void SetHeightPolicy(Size height) { heightPolicy = height; }
    void ApplySizePolicy();

    /// Makes the dialog's window, for the parent given. SetForm writes it.
    using FormFactory = std::function<std::unique_ptr<VXQtDialog>(QWidget* parent)>;
    void SetFormFactory(FormFactory factory) { formFactory = std::move(factory); }

    /// The window has been made. The values go to the controls here: call it first, then fill lists, choose in them ...
    virtual void OnInitDialog();

    /// Commands that the dialog has no handler for go to its parent and to the application.
    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;

private:
    using CWnd::parent; // a dialog's QObject has none
    void ConnectStandardButtons();

    FormFactory formFactory;
    int result = answer::Cancel;
    bool ended = false;
    QSize formMinimum; ///< what the form asks for, whatever the policy
    Size widthPolicy = Size::Free;
    Size heightPolicy = Size::Free;
};

/// Gives the dialog its form, in its constructor. What the form file cannot say follows in the function: signals that
/// call the dialog, widgets that begin hidden. The form in it lives as long as the window.
///
///     SetForm<Ui::CThresholdDlg>(*this, [this](Ui::CThresholdDlg& form) {
///         connect(form.slider, &QSlider::valueChanged, this, &CThresholdDlg::ShowPercent);
///     });
template <class Form>
void SetForm(CDialog& dialog, std::function<void(Form&)> prepare = nullptr)
{
    struct Window : VXQtDialog
    {
        using VXQtDialog::VXQtDialog;
        Form form;
    };
    dialog.SetFormFactory([prepare](QWidget* parent) {
        auto window = std::make_unique<Window>(parent);
        window->form.setupUi(window.get());
        AssignControlIds(*window);
        if (prepare)
            prepare(window->form);
        return window;
    });
}

} // namespace vx
