// Clefs, signatures, and the signs and texts that stand by themselves in a measure.

#include "Recognition/builder/ScoreBuilder.h"

#include "Recognition/localisation/SmallManagers.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/Chords/ChordDiagrams.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/BreathChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

namespace vx {

namespace {

constexpr int UnitsPerPoint = UnitsPerInch / 72;
constexpr int PixelsPerInch = 96; // as the sizes of fonts are counted

// In spaces
constexpr int WidestGapBeforeKey = 3; // from the barline of its bar
constexpr int WidestCourtesyTime = 5; // from a key to the end of the line

/// Returns the number of sharps, or the negative number of flats. While a page is built, a measure has a key signature
/// only where one was read.
int FindKeyInForce(const CMeasure& measure)
{
    for (const CMeasure* earlier = &measure; earlier != nullptr; earlier = earlier->GetPrevSystemMeasure())
        if (earlier->GetKeySignature() != nullptr)
            return earlier->GetKeySignature()->GetKeyValue();
    return 0;
}

} // namespace

// What a bar begins with

void CScoreBuilder::AddClef(int cursor, const CRect& rect, int code)
{
    const Place place = MeasureAt(cursor, rect.left);
    if (!place)
        return;
    const int position = MeasurePosition(place);
    auto clef = std::make_unique<CClefChunk>(NextId());
    const int kind = code & ClefCode::KindBits;
    const ClefCode::InScore shown = ClefCode::ShownInScore(kind);
    if (shown.drop != 0)
        dropsOfClefs[clef.get()] = shown.drop;
    clef->SetKind(shown.kind);
    if ((code & ClefCode::Change) || (place.measure->GetStaff().IsOssia() && position > MeasureWidth / 2))
        clef->SetPosition(std::clamp(position, 0, MeasureWidth - 1));
    else
        WidenHeader(*place.bar, place.offset + ToUnits(rect.Width()));
    place.measure->AddChunk(std::move(clef));
}

void CScoreBuilder::AddKeySignature(int cursor, const CRect& rect, int kind, int count)
{
    const int centre = (rect.left + rect.right) / 2;
    Place place = MeasureAt(cursor, centre);
    if (!place)
        return;

    // One that announces the key of the next system has not always got a bar of its own from the barline before it.
    // It needs one, or it would change the notes of the last bar. That bar goes again when the part is finished.
    const int space = CursorStaff(cursor).Space();
    const Place before = MeasureAt(cursor, rect.left - space / 2);
    const bool endsLine = CursorSystem(cursor).rect.right - rect.right < WidestCourtesyTime * space;
    const int headOfBar = endsLine ? ToUnits(WidestGapBeforeKey * space) : place.bar->GetNominalWidth() / 2;
    if (before.bar == place.bar && IsSystemEndBar(*place.bar) && before.offset > headOfBar) {
        const CBarlineChunk::Kind printed = place.bar->GetEndBarline()->GetKind();
        CutBar(before).GetStartBarline()->SetParam(CBarlineChunk::KindParam, printed);
        place = MeasureAt(cursor, centre);
    }

    const auto signature = std::make_shared<CKeySignatureChunk>(NextId());
    signature->SetKey(count, CKeySignatureChunk::Kind(kind), false);
    CKeySignatureChunk::InsertAt(*place.measure, signature);
    WidenHeader(*place.bar, place.offset + ToUnits(rect.right - centre));
}

CTimeSignatureChunk* CScoreBuilder::AddTimeSignature(int cursor, const CRect& rect, int first, int second)
{
    const int centre = (rect.left + rect.right) / 2; // A slur that crosses it may lead out of its bar.
    const Place place = MeasureAt(cursor, centre);
    if (!place || CursorSystem(cursor).rect.right < rect.left + CursorSystem(cursor).staves.front().Space())
        return nullptr;
    const auto signature = std::make_shared<CTimeSignatureChunk>(NextId());
    signature->SetSignature(first != 0 ? first : second, first != 0 ? second : 0, true);
    CTimeSignatureChunk::InsertAt(*place.bar, signature);
    WidenHeader(*place.bar, place.offset + ToUnits(rect.right - centre));
    return signature.get();
}

// Signs with a height of their own

template <class Sign>
Sign* CScoreBuilder::AddSign(int cursor, CPoint point, std::unique_ptr<Sign> sign)
{
    const Place place = MeasureAt(cursor, point.x);
    if (!place)
        return nullptr;
    sign->SetPosition(MeasurePosition(place));
    sign->SetPitch(HeightOfRow(cursor, point.y));
    return static_cast<Sign*>(&place.measure->AddChunk(std::move(sign)));
}

CDynaSymbolChunk* CScoreBuilder::AddDynamic(int cursor, const CRect& rect, int kind)
{
    // A wide one that is centred below the first note of a bar begins before its barline.
    const int inner = rect.left + 2 * rect.Width() / 5;
    const bool beginsTooEarly = MeasureAt(cursor, rect.left).bar != MeasureAt(cursor, inner).bar;
    return AddSign(cursor, {beginsTooEarly ? inner : rect.left, (rect.top + rect.bottom) / 2},
                   std::make_unique<CDynaSymbolChunk>(NextId(), kind));
}

CPedalChunk* CScoreBuilder::AddPedal(int cursor, const CRect& rect, int kind)
{
    return AddSign(cursor, {rect.left, (rect.top + rect.bottom) / 2},
                   std::make_unique<CPedalChunk>(NextId(), CPedalChunk::Kind(kind)));
}

CBreathChunk* CScoreBuilder::AddBreathMark(int cursor, const CRect& rect)
{
    return AddSign(cursor, {rect.left, (rect.top + rect.bottom) / 2}, std::make_unique<CBreathChunk>(NextId()));
}

CTempoSymbolChunk* CScoreBuilder::AddTempoSymbol(int cursor, const CRect& rect, int kind)
{
    return AddSign(cursor, {rect.left, (rect.top + rect.bottom) / 2},
                   std::make_unique<CTempoSymbolChunk>(NextId(), CTempoSymbolChunk::Kind(kind)));
}

CTempoMarkChunk* CScoreBuilder::AddMetronomeMark(int cursor, const CRect& rect, int unit, int dots, int beatsPerMinute)
{
    CTempoMarkChunk* added = AddSign(cursor, {rect.left, rect.bottom}, std::make_unique<CTempoMarkChunk>(NextId()));
    if (added != nullptr)
        added->SetTempoData(unit, dots, beatsPerMinute, true);
    return added;
}

void CScoreBuilder::TellLanguageBy(const CString& lyrics)
{
    correctsTexts = dictionary == nullptr || !dictionary->IsForeign(lyrics);
}

int CScoreBuilder::PointsOf(int height) const { return (ToUnits(height) + UnitsPerPoint / 2) / UnitsPerPoint; }

CTextChunk* CScoreBuilder::AddText(int cursor, const CRect& rect, CString text, int height, bool italic)
{
    CTextChunk* added = AddSign(cursor, {rect.left, rect.top}, std::make_unique<CTextChunk>(NextId()));
    if (added == nullptr)
        return nullptr;
    const int points = PointsOf(height);
    const int style = score.textStyles.FindRecognitionStyle(points, italic);
    text.ReplaceChar('%', 'b'); // as the flat sign is read
    if (dictionary != nullptr && correctsTexts)
        dictionary->CorrectWord(text);
    ReplaceOcrMarks(text, true);
    added->SetTextData({text, style >= 0 ? style : score.textStyles.AddRecognitionStyle(points, italic)});
    return added;
}

/// It stands over the barline before its bar, or over the clef. From there it goes to the barline: when another line
/// begins with its bar one day, it must not stand far before it.
CTextChunk* CScoreBuilder::AddRehearsalMark(int cursor, const CRect& box, FrameShape frame, const CString& text)
{
    constexpr double WidthOfLetter = 0.7; // of its line
    const int height = -score.textStyles.GetStyle(CETextStyleMgr::RehearsalStyle).font.height * dpi / PixelsPerInch;
    const int width = int(WidthOfLetter * height * text.GetLength());
    const RecogStaff& staff = CursorStaff(cursor);
    const int space = staff.Space(), withinBar = box.Center().x + space;
    // Our frames are larger than most printed ones.
    const int room = frame == FrameShape::None ? 0 : 3 * space / 2;
    const int top = std::min(box.Center().y - height / 2, staff.rect.top - room - height);
    CTextChunk* added = AddSign(cursor, {withinBar, top}, std::make_unique<CRehearsalChunk>(NextId()));
    if (added == nullptr)
        return nullptr;
    Place place = MeasureAt(cursor, withinBar);
    // A line of its own begins with a clef, too: it leaves at least the room of a new key and time within a line.
    const auto header = headers.find(place.bar);
    const bool opensLine = place.measure != nullptr && IsSystemStartMeasure(*place.measure);
    const int start = header != headers.end() && opensLine ? header->second : 0;
    place.offset = std::max(place.offset - ToUnits(space + width / 2), start - ToUnits(width));
    added->SetPosition(MeasurePosition(place));
    added->SetTextData({text, CETextStyleMgr::RehearsalStyle});
    ++statistics.rehearsalMarks[size_t(frame)];
    return added;
}

int CScoreBuilder::AddLyricLine(int cursor, int y)
{
    RecogStaff& staff = staffLayout.at(cursors[cursor].system).staves.at(cursors[cursor].staff);
    if (staff.lyricLineCount == 0)
        staff.firstLyricY = y;

    // Each further verse raises all of them by an eighth of its height. All measures of the line get the height,
    // because its first bar may go when the part is finished.
    const int32_t height = HeightOfRow(cursor, staff.firstLyricY + (y - staff.firstLyricY) / 8);
    for (CMeasure* measure = MeasureAt(cursor, staff.rect.left).measure; measure != nullptr;
         measure = IsSystemEndBar(measure->GetSystem()) ? nullptr : measure->GetNextSystemMeasure())
        measure->SetParam(CMeasure::BasePosition, height);
    staff.lastLyricY = y;
    return staff.lyricLineCount++;
}

void CScoreBuilder::NoteKindOfChord(const CString& printed)
{
    const QString name = printed.ToQString();
    const bool isLong = name.contains(QLatin1String("mi")) || name.contains(QLatin1String("ma"), Qt::CaseInsensitive);
    if (isLong || name.contains(QLatin1Char('m'), Qt::CaseInsensitive))
        ++(isLong ? statistics.longKinds : statistics.shortKinds);
}

void CScoreBuilder::NoteLyricSize(int height) { statistics.lyricSizes.push_back(PointsOf(height)); }

CGuitarChordChunk* CScoreBuilder::AddGuitarChord(int cursor, const CRect& rect, CGuitarChunkData chord, bool lookUp,
                                                 int appearance)
{
    // A name begins above its note; a diagram, and with some printers the name too, has its middle there.
    const auto standsAtNote = [&](int x) {
        const Place place = MeasureAt(cursor, x);
        return place && place.measure->FindEventOfSign(MeasurePosition(place)) != nullptr;
    };
    const int middle = rect.Center().x;
    const bool beginsThere = lookUp && (standsAtNote(rect.left) || !standsAtNote(middle));
    CGuitarChordChunk* symbol =
        AddSign(cursor, {beginsThere ? rect.left : middle, rect.bottom}, std::make_unique<CGuitarChordChunk>(NextId()));
    if (symbol == nullptr)
        return nullptr;
    const CGuchLibrary& library = GuitarChordLibrary();
    if (lookUp) {
        if (library.GetChord(library.FindChord(chord), chord) < 0 && !ChordDiagrams().Take(chord, chord))
            chord.ClearDiagram();
    }
    else if (chord.root == 0) {
        const int key = FindKeyInForce(*symbol->GetMeasure());
        FindLibraryChordByShape(chord, library.GetChords(), key > 0, key < 0);
    }
    symbol->SetChord(chord, appearance);
    ++(lookUp ? statistics.chordNames : statistics.chordDiagrams);
    return symbol;
}

const CGuchLibrary& CScoreBuilder::GuitarChordLibrary()
{
    if (chordLibrary == nullptr) {
        chordLibrary = std::make_shared<CGuchLibrary>();
        chordLibrary->Load();
    }
    return *chordLibrary;
}

} // namespace vx
