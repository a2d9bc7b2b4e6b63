// New scores out of the parts, staves and voices of the open ones.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/DocTemplate.h"
#include "Score/Edits/StaffPlayer.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/StaffNames.h"
#include "Score/Structure/ScrStrucSourceMap.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Structure/ScrStrucDlg.h"

#include <QScopedValueRollback>
#include <QStringList>

namespace vx {

namespace {

using StructureResult = CScoreStructure4::Result;

/// Returns nothing for movements of several scores.
CString TitleOfSource(const CScrStrucDoc& record)
{
    // A record needs at least one score part with one part in it, since front() is not allowed on
    // an empty list. The first part stands for the rest: more than one segment means joined
    // movements.
    const bool joinsMovements = record.scoreParts.front().parts.front().segments.size() > 1;
    return joinsMovements ? CString() : record.name;
}

void WarnOfShorterParts(const std::vector<CScoreStructure4::ShorterPart>& parts)
{
    QStringList lines;
    for (const CScoreStructure4::ShorterPart& part : parts)
        lines +=
            QObject::tr("%1: %2 bars instead of %3").arg(part.name.ToQString()).arg(part.barCount).arg(part.longest);
    if (!lines.isEmpty())
        MessageBoxText(CString(QObject::tr("These parts are shorter than the others. Where bars are missing, their "
                                           "music stands beside the wrong bars:\n%1")
                                   .arg(lines.join(QLatin1Char('\n')))),
                       box::Warning);
}

void TellOfRewrittenPieces(const std::vector<CScoreStructure4::RewrittenPiece>& pieces)
{
    QStringList lines;
    for (const CScoreStructure4::RewrittenPiece& piece : pieces)
        lines += QObject::tr("%1: written for %2 now").arg(piece.player.ToQString(), piece.instrument.ToQString());
    // Several pieces of one player can give the same line, which is then shown once.
    lines.removeDuplicates();
    if (!lines.isEmpty())
        MessageBoxText(CString(QObject::tr("A staff is written for one instrument. These pieces sound as before, but "
                                           "their notes stand higher or lower. Under a name of its own, a part gets a "
                                           "staff of its own:\n%1")
                                   .arg(lines.join(QLatin1Char('\n')))),
                       box::Warning);
}

void TellOfReplacedDrums(const std::vector<CScoreStructure4::ReplacedDrum>& drums)
{
    const auto nameOf = [](int key) { return GetInstrumentName(key, GeneralMidiDrumNames).ToQString(); };
    QStringList lines;
    for (const CScoreStructure4::ReplacedDrum& each : drums)
        lines +=
            QObject::tr("%1: %2 instead of %3").arg(each.player.ToQString(), nameOf(each.drum), nameOf(each.former));
    lines.removeDuplicates();
    if (!lines.isEmpty())
        MessageBoxText(
            CString(QObject::tr("On a staff with one line, each place has one drum, that of the first piece. Under a "
                                "name of its own, a part gets a staff of its own:\n%1")
                        .arg(lines.join(QLatin1Char('\n')))),
            box::Warning);
}

/// Returns nothing for so many that their names would make no title.
QString ListPlayersOf(const CSystemManager& manager)
{
    constexpr int MostPlayers = 3;
    QStringList players;
    for (int i = 0; i < manager.GetNormalStaffCount(); ++i) {
        // A staff whose hand is not 0 adds no name, so a player with two staves is listed once.
        CStaff& staff = *manager.GetNormalStaff(i);
        if (StaffPlayer(staff).hand == 0)
            players += GetNameForLists(staff).ToQString();
    }
    // Equal names are removed before counting, so four staves with two equal names still make a
    // title. With four different names the result is empty.
    players.removeDuplicates();
    return players.size() > MostPlayers ? QString() : players.join(QStringLiteral(", "));
}

/// Returns the names of those that could not be made. Cancel ends all that have not been begun, too.
QStringList CreateDocuments(const std::vector<CScrStrucDoc>& records)
{
    // The flag gets its former value back however the function is left, also when an exception
    // passes through.
    const QScopedValueRollback<bool> busy(TheApp().isBusy, true);
    CScoreStructure4 structure;
    QStringList failed;
    for (const CScrStrucDoc& record : records) {
        // It starts as Failed, so that a document which could not even be begun is reported, and
        // is not mistaken for a cancelled one.
        StructureResult result = StructureResult::Failed;
        const auto fill = [&](CVexmora4Doc& document) {
            result = structure.FillNewDocument(document, record);
            // NewDocument calls this while it makes the document. False makes it return null, and
            // the reason is left in result for the code below.
            if (result != StructureResult::Built)
                return false;
            document.BecomeScoreDocument();
            document.SetModified(true);
            return true;
        };
        if (CDocument* made = TheApp().NewDocument(window_kind::Score, fill)) {
            // The title is taken from the finished score, so the naming has to wait until the
            // document is filled. The three reports ask the structure that has just filled it,
            // before it goes on to the next record.
            static_cast<CVexmora4Doc*>(made)->NameAfterPlayer(TitleOfSource(record), record.scoreParts.front().model);
            WarnOfShorterParts(structure.FindShorterParts(record));
            TellOfRewrittenPieces(structure.FindRewrittenPieces(record));
            TellOfReplacedDrums(structure.FindReplacedDrums(record));
            continue;
        }
        // Documents made so far stay open. The cancelled one is not listed as failed, because the
        // user ended it himself.
        if (result == StructureResult::Cancelled)
            break;
        failed.append(record.name.ToQString());
    }
    return failed;
}

} // namespace

void CVexmora4Doc::NameAfterPlayer(const CString& source, const CPart* whole)
{
    // The names below are those of a single part. A score with several parts, or with none, keeps
    // its title.
    if (GetScore().GetParts().size() != 1)
        return;
    const CPart& part = *GetScore().GetParts().front();
    const CSystemManager& manager = part.GetSystemManager();
    const int staffCount = manager.GetNormalStaffCount();
    // An extract has fewer staves than the part it came from: two out of a quartet's four are one,
    // all four are not. Without a model it does not count as an extract, and then a single staff
    // alone brings in the players' names.
    const bool isExtract = whole != nullptr && whole->GetSystemManager().GetNormalStaffCount() > staffCount;
    const QString players = staffCount == 1 || isExtract ? ListPlayersOf(manager) : QString();
    QString title = (GetScore().title.IsEmpty() ? part.name : GetScore().title).ToQString();
    if (!players.isEmpty()) {
        const QString whole = source.ToQString();
        // With the player "Flute", an empty source gives "Flute", "Sonata" gives "Sonata - Flute",
        // and "Sonata - Flute" stays as it is, so the name is not added twice. The local whole is
        // the source's name and hides the parameter.
        title = whole.isEmpty() ? players : whole.endsWith(players) ? whole : whole + QStringLiteral(" - ") + players;
    }
    if (title.isEmpty())
        return;
    const std::vector<CDocument*> others = TheApp().GetTemplateByMask(window_kind::Score)->GetDocuments();
    const auto isTaken = [&](const QString& wanted) {
        return std::any_of(others.begin(), others.end(), [&](const CDocument* other) {
            return other != this && other->GetTitle().ToQString() == wanted;
        });
    };
    QString free = title;
    // Each try starts from the plain title, so "Sonata" is followed by "Sonata (2)" and "Sonata
    // (3)", without numbers piling up. This document is left out of the comparison, or its present
    // title could block itself.
    for (int number = 2; isTaken(free); ++number)
        free = title + QStringLiteral(" (%1)").arg(number);
    // DefaultSaveName prefers this text, so the numbered title is also proposed as the file name.
    playersTitle = free;
    SetTitle(free);
}

void CVexmora4Doc::EditScoreStructure()
{
    ScrStrucSourceMap sources;
    for (CDocument* each : TheApp().GetTemplateByMask(window_kind::Score)->GetDocuments()) {
        if (auto* document = DynamicDowncast<CVexmora4Doc>(each); document != nullptr && document->IsScoreDocument()) {
            // Typing is interrupted before the document is read, so that the sources are not taken
            // in the middle of an entry.
            document->InterruptTyping();
            sources.ReadDocument(*document, document->GetTitle());
        }
    }
    // The snapshot has to wait until all open scores have been read, since the dialog works with
    // what it holds.
    CScrStrucDlg dialog(sources.GetSnapshot());
    if (dialog.RunModal() != answer::Ok)
        return;
    const QStringList failed = CreateDocuments(sources.BuildStructure(dialog.GetLayout()));
    // The views are brought up to date even when some scores failed or the user cancelled, and
    // before a message holds up the program.
    TheApp().UpdateAllDocuments();
    if (!failed.isEmpty())
        MessageBoxText(CString(QObject::tr("These scores could not be made:\n%1").arg(failed.join(QLatin1Char('\n')))),
                       box::Warning);
}

} // namespace vx
