"""Sets music on a page: a small engraver for the sample pages.

A piece has staves; a staff has one or two voices; a voice is a text with its bars between "|". A note is written as
pitch/value: "C#5/8", "D4+F4/2.", a rest as "r/4". Behind it may stand "~" (tie to the next note), "(" and ")" (slur),
"^" (fermata), "'" (staccato) and "!mf" (dynamics below the staff).
"""

import re
import sys
from dataclasses import dataclass, field
from fractions import Fraction
from math import log2
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parents[2] / "resources/drawings"))

from drawing import Drawing, Music  # noqa: E402

PAGE = (2480, 3508)  # A4 at 300 dpi
SPACE = 21  # pixels between two staff lines
MARGIN = 8.5  # the rest is counted in these spaces
WIDTH = PAGE[0] / SPACE - 2 * MARGIN
INK = "#000000"

STEPS = "CDEFGAB"
SHARPS, FLATS = "FCGDAEB", "BEADGCF"
CLEFS = {  # character, its line, the step on the middle line, places of sharps and flats in steps from the middle line
    "treble": (0x6F, -1, ("B", 4), (4, 1, 5, 2, -1, 3, 0), (0, 3, -1, 2, -2, 1, -3)),
    "bass": (0x70, 1, ("D", 3), (2, -1, 3, 0, -3, 1, -2), (-2, 1, -3, 0, -4, -1, -5)),
    "alto": (0x71, 0, ("C", 4), (3, 0, 4, 1, -2, 2, -1), (-1, 2, -2, 1, -3, 0, -4)),
}
ACCIDENTALS = {"#": 0x72, "b": 0x74, "": 0x76}
NOTE = re.compile(r"(?P<pitches>[^/]+)/(?P<value>\d+)(?P<dots>\.*)(?P<marks>[~()^']*)(?:!(?P<dynamic>\w+))?$")


@dataclass
class Note:
    onset: Fraction
    length: Fraction
    value: int  # 4 for a quarter
    dots: int
    heads: list  # (steps from the middle line, accidental to draw or None), from below
    marks: str
    dynamic: str
    up: bool = True
    x: float = 0.0
    stem_end: float = 0.0

    @property
    def low(self):
        return self.heads[0][0] / 2

    @property
    def high(self):
        return self.heads[-1][0] / 2

    @property
    def flags(self):
        return max(0, int(log2(self.value)) - 2)


@dataclass
class Piece:
    title: str
    author: str
    staves: list  # (clef, voice or voices)
    systems: list  # bars in each line
    key: int = 0  # sharps, or flats when negative
    time: tuple = (4, 4)
    tempo: str = ""
    upbeat: bool = False
    bracket: str = "brace"
    beat: Fraction = Fraction(1, 4)  # what a beam holds together
    distance: float = 10.5  # between the middle lines of two staves
    lyrics: list = field(default_factory=list)  # a syllable for each note of the first voice


def read_bar(text, clef, key, alone):
    """The notes of one bar of a voice; accidentals hold until its end."""
    _, _, (middle, octave), _, _ = CLEFS[clef]
    middle = STEPS.index(middle) + 7 * octave
    altered = {step: "#" for step in SHARPS[:max(0, key)]} | {step: "b" for step in FLATS[:max(0, -key)]}
    in_force, notes, onset = {}, [], Fraction(0)
    for word in text.split():
        match = NOTE.match(word)
        if not match:
            raise ValueError(f"cannot read {word!r}")
        length = Fraction(1, int(match["value"]))
        length = length * 3 / 2 if match["dots"] else length
        heads = []
        for pitch in match["pitches"].split("+"):
            if pitch == "r":
                continue
            step, accidental, height = pitch[0], pitch[1:-1], int(pitch[-1])
            shown = None
            if in_force.get((step, height), altered.get(step, "")) != accidental:
                in_force[step, height] = accidental
                shown = ACCIDENTALS[accidental]
            heads.append((STEPS.index(step) + 7 * height - middle, shown))
        note = Note(onset, length, int(match["value"]), len(match["dots"]), sorted(heads), match["marks"],
                    match["dynamic"] or "")
        if heads and alone is None:
            note.up = note.low + note.high < 0
        elif alone is not None:
            note.up = alone
        notes.append(note)
        onset += length
    return notes


def beam_groups(notes, beat):
    groups, group, place = [], [], None
    for note in notes:
        if note.heads and note.flags and note.onset // beat == place:
            group.append(note)
            continue
        if len(group) > 1:
            groups.append(group)
        group, place = ([note], note.onset // beat) if note.heads and note.flags else ([], None)
    return groups + [group] if len(group) > 1 else groups


class Page:
    def __init__(self, piece):
        self.piece = piece
        self.drawing = Drawing(*PAGE)
        self.drawing.rect(0, 0, *PAGE, fill="#ffffff")
        self.voices = []  # of each staff: of each voice: bars of notes
        for clef, voices in piece.staves:
            voices = [voices] if isinstance(voices, str) else voices
            directions = (None,) if len(voices) == 1 else (True, False)
            self.voices.append([[read_bar(bar, clef, piece.key, direction) for bar in voice.split("|")]
                                for voice, direction in zip(voices, directions)])
        self.check_lengths()
        self.lyrics = iter(piece.lyrics)

    def check_lengths(self):
        whole = Fraction(*self.piece.time)
        for staff in self.voices:
            for voice in staff:
                if len(voice) != sum(self.piece.systems):
                    raise ValueError(f"{self.piece.title}: {len(voice)} bars, not {sum(self.piece.systems)}")
                for number, bar in enumerate(voice):
                    length = sum(note.length for note in bar)
                    cut = self.piece.upbeat and number in (0, len(voice) - 1)
                    if length != whole and not cut:
                        raise ValueError(f"{self.piece.title}: bar {number + 1} is {length} long")

    def draw(self):
        d, piece = self.drawing, self.piece
        d.text(piece.title, PAGE[0] / 2, 250, 92, "LiberationSerif-Bold", INK)
        width = d.text_width(piece.author, 46, "LiberationSerif-Regular")
        d.text(piece.author, PAGE[0] - MARGIN * SPACE - width / 2, 350, 46, "LiberationSerif-Regular", INK)
        height = piece.distance * (len(piece.staves) - 1)
        room = (PAGE[1] / SPACE - 27 - 9 - height) / max(1, len(piece.systems) - 1)
        bar = 0
        for line, count in enumerate(piece.systems):
            self.draw_system(27 + line * min(room, height + 17), line, range(bar, bar + count))
            bar += count
        return d

    def draw_system(self, top, line, bars):
        staves = [Music(self.drawing, MARGIN * SPACE, (top + n * self.piece.distance) * SPACE, SPACE)
                  for n in range(len(self.voices))]
        first = line == 0
        head = 0.0
        for (clef, _), m in zip(self.piece.staves, staves):
            for y in range(-2, 3):
                m.line((0, y), (WIDTH, y), colour=INK)
            head = max(head, self.draw_head(m, clef, first))
        if first and self.piece.tempo:
            staves[0].drawing.text(self.piece.tempo, MARGIN * SPACE + 2 * len(self.piece.tempo) * SPACE * 0.35,
                                   (top - 6.4) * SPACE, 52, "LiberationSerif-Bold", INK)
        self.draw_edge(staves)
        self.place_notes(bars, head)
        last = bars[-1] + 1 == sum(self.piece.systems)
        for number, bar in enumerate(bars):
            for staff, m in zip(self.voices, staves):
                for voice in staff:
                    self.draw_bar(m, voice[bar], len(staff) > 1)
            self.draw_barline(staves, self.bar_ends[number], last and number == len(bars) - 1)
        for n, (staff, m) in enumerate(zip(self.voices, staves)):
            for voice in staff:
                self.draw_curves(m, [note for bar in bars for note in voice[bar]], len(staff) > 1)
            if n == 0:
                self.draw_lyrics(m, [note for bar in bars for note in staff[0][bar]])

    def draw_head(self, m, clef, with_time):
        """Clef, key and time; where the notes may begin."""
        character, place, _, sharps, flats = CLEFS[clef]
        m.put(character, 0.6, place, INK)
        x = 4.4
        places, sign = (sharps, 0x72) if self.piece.key > 0 else (flats, 0x74)
        for step in places[:abs(self.piece.key)]:
            m.put(sign, x, step / 2, INK)
            x += 1.05
        x += 0.6
        if with_time:
            for number, y in zip(self.piece.time, (0, -2)):
                m.put(0x30 + number, x, y, INK)
            x += 2.6
        return x

    def draw_edge(self, staves):
        top, bottom = staves[0].point(0, 2)[1], staves[-1].point(0, -2)[1]
        left, d = MARGIN * SPACE, self.drawing
        if len(staves) == 1:
            return
        d.line((left, top), (left, bottom), line=INK, width=4, cap="butt")
        if self.piece.bracket == "bracket":
            d.line((left - 16, top - 6), (left - 16, bottom + 6), line=INK, width=10, cap="butt")
            for y, code in ((top - 6, 0x24), (bottom + 6, 0x25)):
                d.character(Music.NAME, chr(0xF000 + code), left - 21, y, SPACE * Music.EM, INK)
            return
        middle, half = (top + bottom) / 2, (bottom - top) / 2
        for way in (-1, 1):  # a brace is two bent halves that meet in its tip
            def y(part, way=way):
                return f"{middle + way * half * part:.1f}"
            d.path(f"M{left - 44} {y(0)}C{left - 14} {y(0.12)} {left - 42} {y(0.75)} {left - 10} {y(1)}"
                   f"C{left - 30} {y(0.72)} {left - 2} {y(0.16)} {left - 44} {y(0)}Z", fill=INK, line=INK, width=2)

    # Places

    def place_notes(self, bars, head):
        """Longer notes get more room, but not in proportion; the line is filled."""
        onsets, widths = [], []
        for bar in bars:
            notes = [note for staff in self.voices for voice in staff for note in voice[bar]]
            times = sorted({note.onset for note in notes})
            end = max(note.onset + note.length for note in notes)
            onsets.append(times)
            widths.append([])
            for time, following in zip(times, times[1:] + [end]):
                signs = any(sign for note in notes if note.onset == following for _, sign in note.heads)
                widths[-1].append(1.5 + 1.25 * log2(float(following - time) * 16 + 1) + 1.0 * signs)
        lead = [1.6 + 0.9 * any(sign for staff in self.voices for voice in staff for _, sign in
                                (voice[bar][0].heads if voice[bar] else [])) for bar in bars]
        natural = sum(map(sum, widths))
        stretch = (WIDTH - head - sum(lead)) / natural
        x, self.bar_ends = head, []
        for number, bar in enumerate(bars):
            x += lead[number] if number else lead[number] - 1.2
            places = {}
            for time, width in zip(onsets[number], widths[number]):
                places[time] = x
                x += width * stretch
            for staff in self.voices:
                for voice in staff:
                    for note in voice[bar]:
                        note.x = places[note.onset]
            self.bar_ends.append(WIDTH if number == len(bars) - 1 else x)

    # Notes

    def draw_bar(self, m, notes, shared):
        for group in beam_groups(notes, self.piece.beat):
            self.set_beam(m, group, shared)
        for note in notes:
            if not note.heads:
                self.draw_rest(m, note, shared)
                continue
            self.draw_heads(m, note)
            if note.value > 1 and not note.stem_end:
                note.stem_end = note.high + 3.5 if note.up else note.low - 3.5
                if note.flags:
                    x = self.stem(note)
                    m.put((0x45 if note.up else 0x53) + note.flags, x - 0.065, note.stem_end - (3 if note.up else 0.5), INK)
            if note.value > 1:
                start = note.low + 0.17 if note.up else note.high - 0.17
                m.line((self.stem(note), start), (self.stem(note), note.stem_end), colour=INK)
            self.draw_marks(m, note)

    @staticmethod
    def stem(note):
        return note.x + (1.115 if note.up else 0.065)

    def draw_heads(self, m, note):
        code = {1: 0x44, 2: 0x4F}.get(note.value, 0x4D)
        for steps, sign in note.heads:
            m.put(code, note.x, steps / 2 - 0.5, INK)
            if sign:
                m.put(sign, note.x - 1.25, steps / 2, INK)
            for _ in range(note.dots):
                m.put(0x42, note.x + m.advance(code) + 0.35, (steps + (steps + 1) % 2) / 2 - 0.33, INK)
        for line in range(3, int(max(0, note.high)) + 1):
            m.line((note.x - 0.4, line), (note.x + m.advance(code) + 0.4, line), colour=INK, width=0.16)
        for line in range(3, int(max(0, -note.low)) + 1):
            m.line((note.x - 0.4, -line), (note.x + m.advance(code) + 0.4, -line), colour=INK, width=0.16)

    def draw_rest(self, m, note, shared):
        code, y = {1: (0x61, 1), 2: (0x63, 0), 4: (0x64, -1.5), 8: (0x65, -1), 16: (0x66, -1.5)}[note.value]
        y += 0 if not shared else 2 if note.up else -2
        m.put(code, note.x, y, INK)
        for _ in range(note.dots):
            m.put(0x42, note.x + m.advance(code) + 0.3, 0.17, INK)

    def draw_marks(self, m, note):
        middle = note.x + 0.59
        if "'" in note.marks:
            m.put(0x42, middle, (note.low - 1.1 if note.up else note.high + 1.1) - 0.33, INK, centred=True)
        if "^" in note.marks:
            above = note.up or note.value == 1
            top = max(2.6, note.stem_end + 0.5 if above and note.value > 1 else note.high + 1)
            if above:
                m.put(0x7C, middle, top, INK, centred=True)
            else:
                m.put(0x7A, middle, min(-4.2, note.stem_end - 1.9), INK, centred=True)
        if note.dynamic:
            m.drawing.text(note.dynamic, *m.point(middle, -5.6), SPACE * 3.1, "LiberationSerif-BoldItalic", INK)

    def set_beam(self, m, group, shared):
        if not shared:
            above, below = max(note.high for note in group), min(note.low for note in group)
            for note in group:
                note.up = above + below < 0
        up = group[0].up
        way = 1 if up else -1
        outer = [note.high if up else note.low for note in group]
        left, right = self.stem(group[0]), self.stem(group[-1])
        rise = max(-0.9, min(0.9, (outer[-1] - outer[0]) * 0.5))
        room = 3.1 + 0.5 * max(note.flags for note in group)

        def line(x):
            return rise * (x - left) / (right - left)

        base = max(way * (height - line(self.stem(note))) for note, height in zip(group, outer)) + room
        for note in group:
            note.stem_end = line(self.stem(note)) + way * base
        for level in range(max(note.flags for note in group)):
            shift = -way * 0.75 * level
            for start, end in self.beam_pieces(group, level):
                ends = [(x, line(x) + way * base + shift) for x in (start, end)]
                m.drawing.shape(*(m.point(x, y) for x, y in ends), *(m.point(x, y - way * 0.5) for x, y in reversed(ends)),
                                fill=INK)

    def beam_pieces(self, group, level):
        """From where to where a beam of this level goes; a single short note has half a beam."""
        run = []
        for note in group + [None]:
            if note and note.flags > level:
                run.append(note)
                continue
            if len(run) > 1:
                yield self.stem(run[0]) - 0.065, self.stem(run[-1]) + 0.065
            elif run:
                x = self.stem(run[0])
                yield (x, x + 1.2) if run[0] is group[0] else (x - 1.2, x)
            run = []

    # What joins notes

    def draw_curves(self, m, notes, shared):
        start = None
        for note, following in zip(notes, notes[1:] + [None]):
            if "~" in note.marks and following:
                for steps, _ in note.heads:
                    below = note.up != shared
                    y = steps / 2 + (-0.7 if below else 0.7)
                    m.curve((note.x + 0.9, y), (following.x + 0.3, y), -0.8 if below else 0.8, 0.22, INK)
            if ")" in note.marks and start:
                self.draw_slur(m, notes[notes.index(start):notes.index(note) + 1], shared)
                start = None
            if "(" in note.marks:
                start = note

    def draw_slur(self, m, notes, shared):
        notes = [note for note in notes if note.heads]
        below = all(note.up for note in notes) and not shared
        if below:
            ends = [note.low - 1 for note in notes]
            reach = min(ends)
        else:
            ends = [(note.stem_end + 0.4 if note.up and note.value > 1 else note.high + 1) for note in notes]
            reach = max(ends)
        first, last = notes[0], notes[-1]
        bulge = abs(reach - (ends[0] + ends[-1]) / 2) + min(1.8, 0.7 + 0.05 * (last.x - first.x))
        m.curve((first.x + 0.6, ends[0]), (last.x + 0.6, ends[-1]), -bulge if below else bulge, 0.28, INK)

    def draw_barline(self, staves, x, final):
        """Through the whole line, but not through words."""
        left = (MARGIN + x) * SPACE
        parts = [[m, m] for m in staves] if self.piece.lyrics else [[staves[0], staves[-1]]]
        for upper, lower in parts:
            top, bottom = upper.point(0, 2)[1], lower.point(0, -2)[1]
            for place, width in ((left - 22, 4), (left - 5, 11)) if final else ((left, 4),):
                self.drawing.line((place, top), (place, bottom), line=INK, width=width, cap="butt")

    def draw_lyrics(self, m, notes):
        if not self.piece.lyrics:
            return
        size, name = SPACE * 2.25, "LiberationSerif-Regular"
        hyphen_from = None
        for note in notes:
            syllable = next(self.lyrics)
            text = syllable.rstrip("-")
            x, y = m.point(note.x + 0.59, -self.piece.distance / 2 - 0.7)
            half = m.drawing.text_width(text, size, name) / 2
            if hyphen_from:
                m.drawing.text("-", (hyphen_from + x - half) / 2, y, size, name, INK)
            m.drawing.text(text, x, y, size, name, INK)
            hyphen_from = x + half if syllable.endswith("-") else None


def engrave(piece):
    return Page(piece).draw().svg({})
