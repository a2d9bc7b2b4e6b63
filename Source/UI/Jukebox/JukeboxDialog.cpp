/*
 * Edits the jukebox's own playlist, so changes stay even when the dialog is closed without
 * playing. The list box merely mirrors it: each change goes to the vector first, then FillList
 * rebuilds the rows, which keeps row numbers equal to playlist indices. The play button is
 * refreshed after each rebuild and whenever the MIDI player starts or stops.
 */
#include "UI/Jukebox/JukeboxDialog.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/WinApi/MessageBox.h"
#include "UI/Jukebox/Jukebox.h"
#include "forms/ui_CJukeboxDialog.h"

#include <utility>

namespace vx {

CJukeboxDialog::CJukeboxDialog() : jukebox(GetJukebox())
{
    SetForm<Ui::CJukeboxDialog>(*this, [this](Ui::CJukeboxDialog& form) {
        list = form.listWidget;
        playButton = form.buttonBox->button(QDialogButtonBox::Ok);
        playButton->setText(QCoreApplication::translate("CJukeboxDialog", "Play this list"));
        form.buttonBox->button(QDialogButtonBox::Close)
            ->setText(QCoreApplication::translate("CJukeboxDialog", "Close Jukebox"));
        connect(form.add, &QPushButton::clicked, this, &CJukeboxDialog::OnAddFiles);
        connect(form.remove, &QPushButton::clicked, this, &CJukeboxDialog::OnRemove);
        connect(form.moveup, &QPushButton::clicked, this, [this] { MoveSelected(-1); });
        connect(form.movedown, &QPushButton::clicked, this, [this] { MoveSelected(1); });
        FillList(-1);
    });
    GetMidiPlayback().AddListener(this);
}

CJukeboxDialog::~CJukeboxDialog() { GetMidiPlayback().RemoveListener(this); }

void CJukeboxDialog::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int PauseSlider = 2174;
    DataExchangeSlider(exchange, PauseSlider, jukebox.pauseSeconds);
}

void CJukeboxDialog::OnPlaybackChanged()
{
    // The QPointer is null until the form is filled in and again once Qt has deleted the button,
    // while player notices may still arrive.
    if (playButton)
        playButton->setEnabled(!GetMidiPlayback().IsPlaying() && !jukebox.playlist.empty());
}

void CJukeboxDialog::FillList(int selectedRow)
{
    list->clear();
    for (size_t index = 0; index < jukebox.playlist.size(); ++index)
        list->addItem(jukebox.GetEntryName(index).ToQString());
    // Row -1 leaves no row current.
    list->setCurrentRow(selectedRow);
    OnPlaybackChanged();
}

void CJukeboxDialog::OnAddFiles()
{
    using namespace file_type;
    QStringList strange;
    for (const CString& path : AskOpenFileNames(Score | Midi | MusicXml | All, Score)) {
        if (CJukebox::KnowsFormat(path))
            jukebox.playlist.push_back(path);
        else
            strange.append(PathFileNamePart(path).ToQString());
    }
    // The row is read before FillList clears the list. New files go to the end, so it still names
    // the same entry.
    FillList(list->currentRow());
    if (!strange.isEmpty())
        MessageBoxText(CString(QObject::tr("The jukebox plays scores, MIDI and MusicXML files, but not %1.")
                                   .arg(strange.join(QStringLiteral(", ")))),
                       box::Warning);
}

void CJukeboxDialog::OnRemove()
{
    // A list can have a current row with nothing selected, and currentRow is -1 when there is
    // none, which must not reach erase.
    if (list->selectedItems().isEmpty())
        return;
    jukebox.playlist.erase(jukebox.playlist.begin() + list->currentRow());
    FillList(-1);
}

void CJukeboxDialog::MoveSelected(int rows)
{
    const int from = list->currentRow();
    const int to = from + rows;
    // Moving the first row up gives to = -1 and is refused. Without a current row, from is -1 and
    // a move down gives 0, which passes the range test; the selection test catches that.
    if (list->selectedItems().isEmpty() || to < 0 || to >= list->count())
        return;
    std::swap(jukebox.playlist[from], jukebox.playlist[to]);
    FillList(to);
}

} // namespace vx
