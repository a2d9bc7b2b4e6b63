// Reads and writes whole score files: a header, the score's own record, then the records of its parts.

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/EnfVersion.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Files/FailedLoad.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Files/Old/OldEnfConverter.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/SourceHeadings.h"
#include "Score/SystemManager.h"

#include <QScopeGuard>

#include <algorithm>
#include <cassert>

namespace vx {

constexpr uint32_t EarlierMagic = 0x454D4E46; // "EMNF"
constexpr uint16_t FirstVersionWithRecords = 512;
constexpr uint16_t FirstVersionWithMarksAtTempoWords = 586;

// Four bytes of tag, two of length and four of id, as CScore::Write puts them down.
constexpr size_t RecordHeadSize = 10;

constexpr TextId IncorrectVersionText = 35;
constexpr TextId FileCorruptedText = 162;
constexpr TextId LoadingFile = 262;

/// Part of earlier files: nothing in it is of use.
static void SkipStructureBlock(CEnfInStream& stream)
{
    const auto skip = [&](uint64_t size) { stream.SetPosition(stream.GetPosition() + size); };
    if (!stream.Read<bool>())
        return;
    skip(sizeof(uint32_t));
    skip(stream.Read<uint32_t>());
    // Multiplied in 64 bits, because twice a count of 0x80000000 or more would wrap around in 32.
    skip(uint64_t{2} * stream.Read<uint32_t>());
    for (int list = 0; list < 2; ++list) {
        // A damaged count may be in the billions, so the loop also ends as soon as the stream has
        // failed.
        for (uint32_t count = stream.Read<uint32_t>(); count > 0 && !stream.HasFailed(); --count) {
            if (stream.Read<bool>())
                skip(8);
        }
    }
}

/// Earlier versions of this program ended a score's record whose length is a multiple of 65536 with a byte of its own.
/// No tag begins with 0.
static void SkipFiller(CEnfInStream& stream, size_t recordStart)
{
    const size_t end = stream.GetPosition();
    // A record from 100 to 65636 is 65536 bytes long, so one byte is tried. If it is not 0 it
    // already belongs to the next tag, and the position goes back.
    if ((end - recordStart) % 0x10000 == 0 && stream.GetBytesLeft() > 0 && stream.Read<uint8_t>() != 0)
        stream.SetPosition(end);
}

CString DescribeLoadResult(ScoreLoadResult result)
{
    if (result == ScoreLoadResult::WrongVersion)
        return StringTableText(IncorrectVersionText);
    // Empty for Loaded and Cancelled, which TellOfFailedLoad takes as a sign to stay silent.
    return result == ScoreLoadResult::Corrupted ? StringTableText(FileCorruptedText) : CString();
}

void TellOfFailedLoad(ScoreLoadResult result, const CString& path)
{
    if (const CString reason = DescribeLoadResult(result); !reason.IsEmpty())
        MessageBoxText(path.IsEmpty() ? reason : reason + "\n" + path, box::Error);
}

ScoreLoadResult LoadBehindDialog(CScore& score, CEnfInStream& stream)
{
    // Stands if the job ends without having called the function, so that this doesn't pass for a
    // loaded score.
    auto result = ScoreLoadResult::Cancelled;
    CProgressInterface job([&](CProgressInterface& progress) {
        result = score.Load(stream, &progress);
        return result == ScoreLoadResult::Loaded;
    });
    CString text;
    text.FormatById(LoadingFile, static_cast<const char*>(PathFileNamePart(stream.GetFileName())));
    job.SetProgressText(text);
    const bool isLoaded = job.RunProgressJob();
    // The job can report failure although Load itself came through. That counts as cancelled,
    // while a real reason such as WrongVersion is passed on as it is.
    return isLoaded || result != ScoreLoadResult::Loaded ? result : ScoreLoadResult::Cancelled;
}

bool CScore::LoadWithDialog(CEnfInStream& stream)
{
    const ScoreLoadResult result = LoadBehindDialog(*this, stream);
    TellOfFailedLoad(result, stream.GetFileName());
    return result == ScoreLoadResult::Loaded;
}

// Checks the header, then takes one of two ways: versions from 512 on are read as records, earlier
// ones go through the converter. Both bring tempo marks to their words where the file is old
// enough to need it.
ScoreLoadResult CScore::Load(CEnfInStream& stream, CProgressInterface* progress)
{
    assert(stream.context != nullptr); // Older files would lose their drums.
    stream.ReadHeader();
    if (stream.GetMagic() != CEnfOutStream::Magic && stream.GetMagic() != EarlierMagic)
        return ScoreLoadResult::Corrupted;
    if (stream.GetVersion() > CurrentEnfVersion)
        return ScoreLoadResult::WrongVersion;
    if (stream.GetVersion() >= FirstVersionWithRecords) {
        // LoadRecords takes a reference, so a caller without progress display gets an object of
        // its own that lives as long as the loading.
        CProgressInterface unseen;
        const ScoreLoadResult result = LoadRecords(stream, progress == nullptr ? unseen : *progress);
        if (result == ScoreLoadResult::Loaded)
            RestWhileHandsVisit(*this);
        return result;
    }

    const ScoreUpdates::Pause pause(this);
    if (!OldEnfConverter(stream, *this).ConvertOldEnf()) {
        // The converter may have added parts before it gave up, so they are dropped and no
        // half-converted score remains.
        parts.clear();
        return ScoreLoadResult::Corrupted;
    }
    BringTempoMarksToTheirWords(*this);
    return ScoreLoadResult::Loaded;
}

ScoreLoadResult CScore::LoadRecords(CEnfInStream& stream, CProgressInterface& progress)
{
    // Three steps, matched by the three calls of AdvanceProgress below.
    progress.PushProgressRange(3);

    // The score's record is read field by field: with many instruments it is longer than a record can say.
    const size_t start = stream.GetPosition();
    // Jumps over tag, length and id. The part ids and the body follow directly, in the order in
    // which Write stores them.
    stream.SetPosition(start + RecordHeadSize);
    const std::vector<int32_t> partIds = stream.ReadIntArray();
    const int32_t drumPartId = ReadScoreBody(stream);
    SkipFiller(stream, start);
    LoadedObjects loaded;
    if (!ReadChunkList(loaded, stream))
        return ScoreLoadResult::Corrupted;
    progress.AdvanceProgress(1);
    // The one place where cancelling is heeded: the objects read so far still belong to the local
    // list, and the score has taken no part yet.
    if (progress.IsProgressCancelled())
        return ScoreLoadResult::Cancelled;

    const ScoreUpdates::Pause pause(this);
    // Parts are looked up by the ids stored in the file, so this has to come before Renumber gives
    // out new ones.
    TakeParts(loaded, partIds, drumPartId);
    loaded.Bind();
    if (loaded.IsDamaged() || parts.empty()) {
        // It points into an object that the list of parts owns, so it is reset before they are
        // deleted.
        drumPart = nullptr;
        parts.clear();
        return ScoreLoadResult::Corrupted;
    }
    loaded.Renumber(document.lastObjectId);
    progress.AdvanceProgress(1);

    loaded.Finish();
    if (stream.GetVersion() < FirstVersionWithMarksAtTempoWords)
        BringTempoMarksToTheirWords(*this);
    progress.AdvanceProgress(1);
    progress.PopProgressRange();
    return ScoreLoadResult::Loaded;
}

void CScore::TakeParts(LoadedObjects& loaded, const std::vector<int32_t>& partIds, int32_t drumPartId)
{
    for (const int32_t id : partIds) {
        loaded.Require(id, tags::Part);
        std::unique_ptr<CPart> part = loaded.Take<CPart>(id, *this);
        // An id without a part is passed over here. The call of Require before it is what lets
        // LoadRecords see the damage afterwards.
        if (part == nullptr)
            continue;
        part->AttachToScore(this);
        // The address stays valid when the pointer is moved into the list below, as only the
        // ownership changes hands.
        if (id == drumPartId)
            drumPart = part.get();
        parts.push_back(std::move(part));
    }
    RenumberParts();
}

// Reads the fields in the order of WriteScoreBody, leaving out those that the file's version
// doesn't have yet; their members keep the values they had. Returns the drum part's id, or 0 for
// none, because the parts themselves are read later.
int32_t CScore::ReadScoreBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    title = stream.ReadString();
    composer = stream.ReadString();
    // Values from the file are brought into range instead of being refused: a tempo of 0 beats per
    // minute becomes 1, and too many dots become MostDots.
    defaultTempo.beatUnit =
        std::clamp<int32_t>(stream.Read<uint16_t>(), duration::Breve, duration::HundredTwentyEighth);
    defaultTempo.dots = std::min<int32_t>(stream.Read<uint8_t>(), CDurationChunk::MostDots);
    defaultTempo.beatsPerMinute = std::max<int32_t>(stream.Read<uint16_t>(), 1);
    instrumentTable.Read(stream);
    textStyles.ReadStyles(stream);
    document.ReadProperties(stream);
    if (version >= 581)
        SkipStructureBlock(stream);
    drumTrackPlan.ReadFromEnf(stream);
    const int32_t drumPartId = version >= 513 ? stream.Read<int32_t>() : 0;
    if (version < 576) {
        // Before 576 the drum set was stored with the score. It waits in the context until
        // CStaff::ReadBody copies it to each staff, so it must be read before the staves are.
        stream.context->drumSetMap.ReadLastSet(stream);
    }
    if (version >= 528) {
        for (MidiValuePair& pair : midiValues) {
            pair.first = stream.Read<uint16_t>();
            pair.second = stream.Read<uint16_t>();
        }
    }
    if (version >= 525) {
        drumPan = stream.Read<uint32_t>();
        drumVolume = stream.Read<uint32_t>();
    }
    if (version >= 516)
        laidOutByRecognition = stream.Read<bool>();
    return drumPartId;
}

// Puts the score's record together by hand, then lets each part write its own. The part ids come
// first in the body, and their order is the one in which TakeParts restores the parts.
void CScore::Write(CEnfOutStream& stream)
{
    IScoreMidiLink::Tell(&IScoreMidiLink::PrepareSaving, *this);
    // The file tells nobody what a title was before the user changed it. An undo may still bring it back.
    const auto keepAll = qScopeGuard([this, all = FindAllSourceHeadings(*this)] { KeepSourceHeadings(*this, all); });
    // Thins out the headings for the file only. The guard above took the full list before this
    // line and puts it back when the function ends, however it ends.
    KeepSourceHeadings(*this, FindSourceHeadings(*this));
    stream.WriteFileHeader();
    // Collected apart, because the length goes in front of the body and is not known before the
    // body is complete.
    CEnfOutStream body;
    body.Write<uint16_t>(static_cast<uint16_t>(parts.size()));
    for (const auto& part : parts)
        body.Write<int32_t>(part->GetId());
    WriteScoreBody(body);
    // Readers find the end of this record by its fields, so EndRecord must not add a byte when its length is stored as
    // 0.
    stream.Write<uint32_t>(tag);
    // Only the low 16 bits are kept: a body of 70000 bytes makes a record of 70010, stored as
    // 4474. That is why LoadRecords pays no attention to this number.
    stream.Write<uint16_t>(static_cast<uint16_t>(RecordHeadSize + body.GetBytes().size()));
    stream.Write<int32_t>(GetId());
    stream.Append(body);
    for (const auto& part : parts)
        part->Write(stream, false);
}

// Has to write what ReadScoreBody expects of the current version, field by field. A new field
// needs a version check there, or earlier files are read out of step.
void CScore::WriteScoreBody(CEnfOutStream& stream) const
{
    stream.WriteString(title);
    stream.WriteString(composer);
    stream.Write<uint16_t>(static_cast<uint16_t>(defaultTempo.beatUnit));
    stream.Write<uint8_t>(static_cast<uint8_t>(defaultTempo.dots));
    stream.Write<uint16_t>(static_cast<uint16_t>(defaultTempo.beatsPerMinute));
    instrumentTable.Write(stream);
    textStyles.WriteStyles(stream);
    document.WriteProperties(stream);
    // A single false makes SkipStructureBlock return at once.
    stream.Write<bool>(false); // no structure block
    drumTrackPlan.WriteToEnf(stream);
    // Without a drum part 0 is written, the same value that ReadScoreBody returns for files before
    // 513.
    stream.Write<int32_t>(drumPart == nullptr ? 0 : drumPart->GetId());
    for (const MidiValuePair& pair : midiValues) {
        stream.Write<uint16_t>(pair.first);
        stream.Write<uint16_t>(pair.second);
    }
    stream.Write<uint32_t>(drumPan);
    stream.Write<uint32_t>(drumVolume);
    stream.Write<bool>(laidOutByRecognition);
}

} // namespace vx
