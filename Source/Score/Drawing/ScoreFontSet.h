#pragma once

#include <cstdint>
#include <memory>
#include <optional>

namespace vx {

class CDC;
class CString;
class InkFont;
class IPropertiesOwner;
struct FontDescription;
enum class ArticulationKind;

/// The fonts of a score, by their use.
enum class ScoreFont
{
    Music,
    JumpSigns,
    OctaveDigit, ///< of clefs; also rubato values
    Metronome,
    MeasureNumbers,
    Endings,
    Tempo,
    MultiRests,
    Tuplets,
    Dynamics,
    JumpWords,
    Expressions,
    PageNumbers,
    Tablature,
    OctaveLines,
    ChordNames,
    ChordAccidentals,
    SmallChordNames,
    SmallChordAccidentals,
    TablatureClef,
    Count
};

/// Puts music glyphs and the words of a score on a device context, in its text colour and in sizes that follow the
/// staff. It is a part of every ScoreDrawContext; controls that show a note or a metronome mark use it alone.
///
/// Places are device pixels with their fractions: glyphs are not moved to whole pixels. Unless said otherwise, y is
/// where the symbol belongs on the staff, as the middle of a head or the line of a clef. Without a device context, and
/// for a kind that has no symbol, nothing is drawn.
class ScoreFontSet
{
public:
    ScoreFontSet();
    ~ScoreFontSet();
    ScoreFontSet(const ScoreFontSet&) = delete;
    ScoreFontSet& operator=(const ScoreFontSet&) = delete;

    // Fonts
    /// Whose settings give faces and sizes. Without a document every font has its usual looks.
    void SetDocument(const IPropertiesOwner* newDocument);
    const IPropertiesOwner* GetDocument() const { return document; }
    /// The units are the pixels from line to line: of the staff being drawn, and of the score's typical staff.
    void SetFontScale(CDC* dc, int newStaffUnit, int newTextUnit, double scale);
    void ReleaseFonts(); ///< they are made anew from the settings when they are needed
    void ForgetDevice() { fontDevice = nullptr; }
    int MeasureText(ScoreFont kind, const CString& text);
    /// In staff spaces. Without a text of its own the word is that of its kind.
    static double MeasureTempoWord(const IPropertiesOwner& document, int kind, const CString& text);
    /// Returns the font of chord names on paper, whose height is in layout units.
    static FontDescription DescribeChordNames(const IPropertiesOwner& document, bool small);

    // Notes and rests. The side is that of the stem at x on which the head lies.
    void PutNoteHead(double x, double y, int headKind, bool leftOfStem, bool open);
    void PutLongNoteHead(double x, double y, int durationCode, bool leftOfStem);
    void PutSmallNoteHead(double x, double y, bool leftOfStem);
    void PutAccidental(double x, double y, int code, bool rightAligned); ///< else centred
    void PutSmallAccidental(double x, double y, int code, bool rightAligned);
    void PutFlag(double x, double stemEnd, int count, bool downStem);
    void PutGraceFlag(double x, double stemEnd, int count, bool downStem, bool slashed);
    void PutStemTremolo(double x, double middle, int strokes);
    void PutDot(double x, double y);
    void PutRest(double x, double y, int durationCode);
    void PutMeasureRest(double x, double y); ///< the sign for "repeat the last measure"
    void PutArticulation(double x, double bottom, ArticulationKind kind,
                         bool upper); ///< a dot and a dash: their middle
    void PutFermata(double x, double bottom, bool upper);
    /// Staff steps from the foot of a mark to the next one; without a kind those of a fermata.
    static int StepsOfMark(std::optional<ArticulationKind> kind);

    // Signs
    void PutClef(int kind, bool small, double x, double y);
    void PutTimeSignature(double x, double middleLine, int numerator, int denominator);
    void PutTrillSign(double x, double y, int accidental);
    void PutTrillWave(double x, double y, double length);
    void PutArpeggioWave(double x, double top, double bottom, bool arrow); ///< left of x
    void PutBreathMark(double x, double y);
    void PutBracketEnd(bool upper, double x, double y);
    void PutPedalGlyph(double x, double y, int kind);
    void PutProgramChangeGlyph(double x, double y, bool above);
    void PutCodaSign(double x, double y);
    void PutSegnoSign(double x, double y);
    void PutToCoda(double x, double y);
    void PutMetronomeMark(double x, double baseline, int durationCode, int dots, int beatsPerMinute);

    // Words that begin at x, with the middle of their small letters at y
    static CString GetTempoChangeWord(int kind); ///< empty for a kind that has none
    void PutTempoWord(double x, double y, int kind);
    void PutTempoText(double x, double y, const CString& text);
    void PutDynamicLetters(double x, double y, int kind); ///< "sf" and "sfz" are centred
    void PutDynamicText(double x, double y, const CString& text);
    void PutExpressionText(double x, double y, const CString& text);
    void PutOctaveText(double x, double y, bool above);

    // Any text
    void PutText(double x, double baseline, ScoreFont kind, const CString& text); ///< centred
    void PutTextLeft(double x, double baseline, ScoreFont kind, const CString& text);
    void PutTextRight(double x, double baseline, ScoreFont kind, const CString& text);
    void PutTextTopCentred(double x, double top, ScoreFont kind, const CString& text);
    /// Centred, with flats for its "b" and sharps for its "#".
    void PutChordName(double x, double baseline, const CString& text, bool small);

    // Texts on a line of a tablature. With a halo a box is drawn in their place, that many pixels wider on each side:
    // first, and in the colour of the paper, it clears the line away.
    void PutTabNumber(double x, double y, int number, int halo); ///< centred
    void PutOutlinedText(double x, double y, const CString& text, int halo);

private:
    enum class Align
    {
        Left,
        Centre,
        Right
    };
    struct Fonts;

    const InkFont& CreateFont(ScoreFont kind); ///< or the one that was made before
    double Spaces(double count) const { return count * staffUnit; }
    void PutGlyph(double x, double baseline, uint8_t code, Align align = Align::Left);
    void PutOnLine(double x, double y, const CString& text, int halo, Align align);
    static double StartOf(double x, double width, Align align);
    void PutMusicNumber(double x, double baseline, int number);
    void PutString(double x, double baseline, ScoreFont kind, const CString& text, Align align);
    void PutWord(double x, double y, ScoreFont kind, const CString& text, Align align = Align::Left);

    std::unique_ptr<Fonts> fonts;
    const IPropertiesOwner* document = nullptr;
    CDC* fontDevice = nullptr;
    int staffUnit = -1;
    int textUnit = 0;
    double zoomUnit = -1; ///< for chord names, which do not follow any staff
};

} // namespace vx
