#pragma once

#include "Framework/Controls/ScrollListBox.h"

#include <QObject>

namespace vx {

/// The same list box with a check box before each row, at first not checked. Checking here is not reported.
class CCheckScrollListBox : public QObject, public CScrollListBox
{
    Q_OBJECT
    VX_CREATABLE_CLASS(CCheckScrollListBox, CScrollListBox)

public:
    bool IsItemChecked(int row) const;
    int CheckedCount() const;
    void SetItemChecked(int row, bool checked);
    void SetItemCheckable(int row, bool on); ///< whether the user can check it
    void SetItemFlags(Qt::ItemFlags flags, int row, bool on);

    void OnWidgetAttached() override;

signals:
    void checkBoxClicked(int row); ///< by the user

protected:
    void OnInsertString(int row) override;
};

} // namespace vx
