#pragma once

#include <QVarLengthArray>

#include <cstdint>

namespace vx {

class CArpeggioChunk;
class CStemChunk;
class CTabulatureStemChunk;
class CVerticalEventChunk;

/// The shape of a chord or a rest. The next one may stand as near as the two shapes let it: a flag reaches over a lower
/// note, and an accidental over or under the head before it. All widths count those of a note head.
class EventOutline
{
public:
    /// Exactly, ledger lines are longer than heads, and flats wider than the place that a chord keeps for them.
    explicit EventOutline(const CVerticalEventChunk& event, bool isExact = false);

    bool IsEmpty() const { return boxes.empty(); } ///< All of it is hidden.
    /// Returns how far behind where the event stands a barline or a clef may follow.
    double GetRight() const;
    // The indices of the staves on which its notes and rests stand, which need not be its own.
    int GetFirstStaff() const { return firstStaff; }
    int GetLastStaff() const { return lastStaff; }
    /// Returns how far behind this event the next one must stand: 0 when they share no staff.
    double FindDistanceTo(const EventOutline& next) const;

private:
    enum Part
    {
        Body,        ///< a head or a rest
        Sign,        ///< an accidental, a stem, a flag, dots or an arpeggio
        LedgerLines, ///< They only keep accidentals away.
        Fret         ///< a number of a tablature, which only other numbers on its string have to keep clear of
    };
    /// Its ends are steps of the staff.
    struct Box
    {
        Part part;
        int staff;
        double left;
        double right;
        int32_t bottom;
        int32_t top;
    };

    void Add(Part part, double left, double right, int32_t bottomPosition, int32_t topPosition);
    void AddChord(const CStemChunk& chord);
    void AddFrets(const CTabulatureStemChunk& chord);
    void AddLedgerLines(int32_t position, double right);
    void AddStem(const CStemChunk& chord);
    void AddDots(const CVerticalEventChunk& event, int32_t dots);
    void AddArpeggio(const CArpeggioChunk& arpeggio);
    static bool Meet(const Box& box, const Box& other);

    bool isExact;
    int ownStaff;
    int firstStaff;
    int lastStaff;

    static constexpr int UsualCount = 6;
    QVarLengthArray<Box, UsualCount> boxes;
    bool isRest = true;
};

} // namespace vx
