/*
 * Turns one staff's music into a line of text and builds music from such a line, with both
 * directions sharing the same notation. Reading walks the systems, taking one measure from each,
 * and asks every vertical event for the chunk of each voice. Writing goes bar by bar and voice by
 * voice, keeping a running time from which each chord's horizontal position follows. Voices meet
 * in the same vertical event when their times agree. All changes go through the caller's
 * transaction.
 */
#pragma once

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QStringList>

#include <algorithm>
#include <array>
#include <map>
#include <string>

/// The music of a staff as a line of text, such as "4.:60+64~ 8:60+64 8t:62 8t:r 8t:65 4:r & 1:48 | 1:60". A chord has
/// its value, dots, "t" in a triplet, and its keys; "~" ties it to the next. "&" begins a voice and "|" a bar.
namespace vx {

inline std::string ListChord(const CDurationChunk& chunk)
{
    // The duration code counts halvings from a whole, so two steps above it gives 1 << 2 = 4, a
    // quarter.
    std::string text = std::to_string(1 << (chunk.GetDurationCode() - duration::Whole));
    text += std::string(chunk.GetDots(), u'.') + (chunk.GetTuplet(0) != nullptr ? "t:" : ":");
    // The map sorts the keys, so the text does not depend on the order of the notes in the chord.
    std::map<int, bool> keys;
    for (const CNoteBaseChunk* note = chunk.GetFirstNote(); note != nullptr; note = chunk.GetNextNote(note))
        keys[note->GetMidiKey()] = note->GetNextTiedNote() != nullptr;
    for (const auto& [key, isTied] : keys)
        text += (text.back() == ':' ? "" : "+") + std::to_string(key);
    // No keys means a rest. The tie mark is read from the lowest key alone and stands for the
    // whole chord.
    return text + (keys.empty() ? "r" : keys.begin()->second ? "~" : "");
}

/// A faulty bar ends with "!".
inline std::string ListShortScore(const CSystemManager& manager, int staff)
{
    QStringList bars;
    for (const auto& bar : manager.GetSystems()) {
        const CMeasure& measure = *bar->GetMeasure(staff);
        QStringList voices;
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            QStringList chords;
            for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
                if (const CDurationChunk* chunk = event->GetVoiceChunk(voice))
                    chords.append(QString::fromStdString(ListChord(*chunk)));
            }
            // A voice without chords adds no "&", so the text does not show which voice number was
            // empty.
            if (!chords.isEmpty())
                voices.append(chords.join(u' '));
        }
        bars.append(voices.join(QLatin1String(" & ")) + QLatin1String(measure.HasDurationError() ? "!" : ""));
    }
    return bars.join(QLatin1String(" | ")).toStdString();
}

/// Fills empty bars that are no longer than 4/4. A triplet ends where its notes add up to whole quarters.
inline void WriteShortScore(CEditTransaction& edit, CSystemManager& manager, int staff, const std::string& text)
{
    constexpr int Quarter = 96;
    const EditLevel level(edit, undo::Properties);
    // Declared outside the bar loop so that a tie can reach over a bar line to the next chord of
    // its voice.
    std::array<std::map<int, CNoteChunk*>, CStaff::VoiceCount> tiedByVoice;
    int barIndex = 0;
    for (const QString& bar : QString::fromStdString(text).split(QLatin1String(" | "))) {
        CMeasure& measure = *manager.GetSystem(barIndex++)->GetMeasure(staff);
        const QStringList voices = bar.split(QLatin1String(" & "));
        for (int voice = 0; voice < voices.size(); ++voice) {
            int time = 0;
            int tripletTime = 0;
            int32_t tripletStart = 0;
            for (const QString& chord : voices[voice].split(u' ')) {
                const QString value = chord.section(u':', 0, 0);
                const int dots = value.count(u'.');
                const int part = QString(value).remove(u'.').remove(u't').toInt();
                int32_t code = duration::Whole;
                // Finds the first code whose power of two reaches the value: 8 gives three steps
                // above a whole. The value must not be zero, as it is a divisor below.
                while (1 << (code - duration::Whole) < part)
                    ++code;
                // Spreads four quarters evenly between margins of 1000 at either side, so time 96
                // lies a quarter of the way across.
                const int32_t position = 1000 + time * (MeasureWidth - 2000) / (4 * Quarter);
                CVerticalEventChunk* event = measure.FindVerticalEventAtPosition(position, false, false);
                // An event is reused only at exactly this position; otherwise a new one is
                // inserted.
                if (event == nullptr || event->GetPosition() != position)
                    event = &InsertVerticalEvent(edit, measure, position);

                CDurationChunk* chunk = nullptr;
                if (chord.endsWith(u'r')) {
                    chunk = InsertRest(edit, *event, voice, code);
                }
                else {
                    CStemChunk& stem = *GetOrInsertStem(edit, *event, voice, code);
                    std::map<int, CNoteChunk*> heads;
                    for (const QString& key : chord.section(u':', 1).remove(u'~').split(u'+')) {
                        CNoteChunk& head = InsertNote(edit, stem, NotePositionAt(-30));
                        head.SetMidiKeyWithUndo(edit, key.toInt());
                        heads[key.toInt()] = &head;
                    }
                    // Every tied key must occur again in this chord, because at() throws on a
                    // missing one. A rest leaves pending ties in place.
                    for (const auto& [key, head] : tiedByVoice[voice])
                        head->TieToNext(edit, *heads.at(key), false);
                    tiedByVoice[voice] = chord.endsWith(u'~') ? heads : decltype(heads)();
                    chunk = &stem;
                }
                chunk->ChangePermanentVoice(edit, voice);
                chunk->ChangeDots(edit, dots, false);

                int length = 4 * Quarter / part;
                // Each dot adds half of the previous addition: 96 becomes 192 - 48 = 144 with one
                // dot and 168 with two.
                length = 2 * length - (length >> dots);
                if (value.endsWith(u't')) {
                    length = length * 2 / 3;
                    tripletStart = tripletTime == 0 ? position : tripletStart;
                    // Three triplet eighths of 32 run 32, 64, 0, and the zero closes the group.
                    tripletTime = (tripletTime + length) % Quarter;
                    if (tripletTime == 0) {
                        // Made only once the last chord is in place. The range reaches one unit
                        // beyond the first and last positions so that it encloses both.
                        CTupletChunkData& tuplet =
                            CreateTuplet(edit, {&measure, tripletStart - 1}, {&measure, position + 1});
                        tuplet.ChangeVoice(edit, voice);
                        tuplet.SetTupletRatioWithText(edit, 3, 2);
                    }
                }
                time += length;
            }
        }
    }
}

} // namespace vx
