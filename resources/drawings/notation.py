"""The pictures of the palette: every symbol that can be put into a score, by the name of its command.

A symbol is drawn on a square; those of the taller and wider buttons of the Symbol Selection also on their own size.
"""

import math

from drawing import Music

SQUARE, TALL, WIDE = (40, 40), (31, 46), (69, 31)
SERIF, SANS = "LiberationSerif-BoldItalic", "LiberationSans-Bold"

VALUES = ("Whole", "Half", "Quarter", "8th", "16th", "32nd", "64th", "128th")


def all_symbols():
    """(command name without "Palette", size of its own button, function that draws it on a drawing)."""
    yield from notes()
    yield from accidentals_and_dots()
    yield from articulations()
    yield from barlines_and_jumps()
    yield from clefs_and_signatures()
    yield from dynamics_and_tempo()
    yield from lines_and_texts()


def music(drawing, space, x=0.0, y=0.0):
    """Music whose origin is the middle of the drawing, moved by staff spaces."""
    return Music(drawing, drawing.width / 2 + x * space, drawing.height / 2 - y * space, space)


def on_staff(d, space=5, height=0.0, right=None):
    """Music on a staff across the button, with lines on whole pixels; `right` is where the staff ends, if before."""
    m = Music(d, d.width / 2, math.floor(d.height / 2 - height * space) + 0.5, space)
    edge = (d.width / 2 - 2) / space
    return m.staff(-edge, edge if right is None else right)


# ---- Notes and rests

STEM = 31  # height of a note


def flags(d, x, end, count, down):
    """Flags that can be counted at the size of a button, which those of the font cannot."""
    turn = -1 if down else 1
    step = min(7.0, 24.5 / count)
    reach, drop, thick = (10, 9, 5.5) if count < 3 else (10, 4.4, step * 0.56)

    def at(px, py):
        return f"{x + px:.2f} {end + turn * py:.2f}"

    for y in (step * n for n in range(count)):
        d.path(f"M{at(-0.4, y)}C{at(1, y + drop * 0.5)} {at(reach, y + drop * 0.4)} {at(reach, y + drop * 1.1)}"
               f"C{at(reach * 0.8, y + drop * 0.8)} {at(reach * 0.35, y + thick)} {at(-0.4, y + thick)}Z", fill="ink")


def note(value, x=0.0, down=False, beams=None):
    """A note of palette size; `beams` are "left", "right" or both, in place of flags."""
    def draw(d):
        count = max(0, VALUES.index(value) - 2)
        if value == "Whole":
            Music(d, d.width / 2, d.height / 2, 11).put(0x44, 0, -0.5, centred=True)
            return
        space = 8 if count < 4 else 7
        length = STEM / space - 0.5
        m = music(d, space, x - (0.95 if count else 0.59), (length / 2 if down else -length / 2))
        m.stem_note(0, 0, 0x4F if value == "Half" else 0x4D, length=length, down=down)
        stem, end = m.point(0.065 if down else 1.115, -length if down else length)
        if not beams:
            if count:
                flags(d, stem, end, count, down)
            return
        for beam in range(count):
            y = end + (-5 if down else 5) * beam
            left, right = stem - (13 if "left" in beams else 0.5), stem + (13 if "right" in beams else 0.5)
            d.rect(left, y - 3 if down else y, right - left, 3, fill="ink")
    return draw


def sign(code, size=30):
    """A single character that fills the button."""
    return lambda d: d.symbol(code, size, size)


def rest(code, lines):
    """A rest that is known by the line it hangs from or stands on."""
    def draw(d):
        m = music(d, 13)
        for line in lines:
            m.line((-1.3, line), (1.3, line), colour="soft", width=0.12)
        m.put(code, 0, {0x61: 0.25, 0x62: -0.5, 0x63: -0.25}[code], centred=True)
    return draw


def multi_rest(d):
    music(d, 8.5, y=-0.8).put(0x7B, 0, -0.75, centred=True)
    d.text("7", d.width / 2, d.height * 0.42, 19, "LiberationSerif-Bold")


def cluster(d):
    m = music(d, 8, -0.6, -1.5)
    m.put(0x4D, 0, -0.5).put(0x4D, 0, 0.5).put(0x4D, 0, 1.5)
    m.line((1.115, 0), (1.115, 3.7))


def beam_sign(left, right):
    def draw(d):
        m = music(d, 8, -1.115 + (0.5 if left else 0) - (0.5 if right else 0), -1.6)
        m.stem_note(0, 0, length=3.4)
        for height in (3.2, 2.3):
            m.line((1.115 - (1.55 if left else 0.065), height), (1.115 + (1.55 if right else 0.065), height), width=0.48)
    return draw


def grace(slashed):
    def draw(d):
        m = music(d, 9.5, -1.0, -1.25)
        m.stem_note(0, 0, length=2.7, scale=0.85, flags=1)
        if slashed:
            m.line((0, 0.95), (2.15, 2.55), width=0.16, cap="round")
    return draw


def tie(d):
    m = music(d, 7, 0, -0.9)
    m.stem_note(-2.4, 0, length=3).stem_note(1.22, 0, length=3)
    m.curve((-1.7, -0.9), (1.7, -0.9), -0.9, 0.35)


def multiple_tie(d):
    m = music(d, 6, 0, -0.6)
    for x in (-2.4, 1.22):
        m.stem_note(x, -0.8, length=4).put(0x4D, x, 0.4)
    m.curve((-1.7, -1.6), (1.7, -1.6), -0.9, 0.35).curve((-1.1, 1.2), (1.3, 1.2), 0.8, 0.35)


def notes():
    yield "NoteBreve", SQUARE, sign(0x45, 21)
    for value in VALUES:
        yield "Note" + value, SQUARE, note(value)
    yield "Cluster", SQUARE, cluster
    yield "BeamRight", SQUARE, beam_sign(False, True)
    yield "BeamMiddle", SQUARE, beam_sign(True, True)
    yield "BeamLeft", SQUARE, beam_sign(True, False)
    yield "Tie", SQUARE, tie
    yield "MultipleTie", SQUARE, multiple_tie
    yield "Acciaccatura", SQUARE, grace(True)
    yield "Appoggiatura", SQUARE, grace(False)
    yield "RestBreve", SQUARE, rest(0x62, (-0.5, 0.5))
    yield "RestWhole", SQUARE, rest(0x61, (0.25,))
    yield "RestHalf", SQUARE, rest(0x63, (-0.25,))
    for code, value, size in ((0x64, "Quarter", 30), (0x65, "8th", 21), (0x66, "16th", 28), (0x67, "32nd", 31),
                              (0x68, "64th", 33), (0x69, "128th", 35)):
        yield "Rest" + value, SQUARE, sign(code, size)
    yield "MultiMeasureRest", SQUARE, multi_rest


# ---- Accidentals, dots, tuplets

def parenthesis(d):
    for x, character in ((0.24, "("), (0.76, ")")):
        d.text(character, d.width * x, d.height * 0.74, 36, "LiberationSerif-Regular")
    d.symbol(0x76, 16, 20, "soft")


def dots(count):
    def draw(d):
        d.symbol(0x4D, 15, 15, "soft", 11)
        for n in range(count):
            d.ellipse(24.5 + 8 * n, 21, 2.9, fill="ink")
    return draw


def tuplet(digit):
    def draw(d):
        m = music(d, 5, -0.05, -2.6)
        for x in (-3.2, -0.55, 2.1):
            m.stem_note(x, 0, length=2.7, colour="soft")
        m.line((-2.15, 2.45), (3.22, 2.45), colour="soft", width=0.5)
        d.text(digit, d.width / 2 + 2, 16.5, 20 if len(digit) == 1 else 17, SERIF)
    return draw


def accidentals_and_dots():
    yield "Sharp", SQUARE, sign(0x72)
    yield "DoubleSharp", SQUARE, sign(0x73, 17)
    yield "Flat", SQUARE, sign(0x74)
    yield "DoubleFlat", SQUARE, sign(0x75)
    yield "Natural", SQUARE, sign(0x76)
    yield "Parenthesis", SQUARE, parenthesis
    yield "Dot", SQUARE, dots(1)
    yield "DoubleDot", SQUARE, dots(2)
    for name, digit in (("Duplet", "2"), ("Triplet", "3"), ("Quadruplet", "4"), ("Quintuplet", "5"),
                        ("Sextuplet", "6"), ("Septuplet", "7"), ("CustomTuplet", "n:m")):
        yield name, SQUARE, tuplet(digit)


# ---- Articulations and ornaments

def on_note(code, width, height):
    """An articulation above a note head."""
    def draw(d):
        d.symbol(0x4D, 14, 14, "soft", y=31)
        d.symbol(code, width, height, y=13.5)
    return draw


def slur(d):
    m = music(d, 6.8, -0.1, -0.9)
    for x, y in ((-2.55, -0.6), (-0.5, 0), (1.55, 0.6)):
        m.put(0x4D, x, y - 0.5, "soft")
    m.curve((-2.1, 0.8), (2.2, 1.7), 1.5, 0.36)


def tremolo(strokes):
    def draw(d):
        m = music(d, 8, -0.85, -1.7)
        m.stem_note(0, 0, length=3.6, colour="soft")
        for stroke in range(strokes):
            y = 2.1 + 0.72 * ((strokes - 1) / 2 - stroke)
            m.line((0.3, y - 0.2), (1.95, y + 0.2), width=0.4)
    return draw


def two_note_tremolo(strokes):
    def draw(d):
        m = music(d, 7, -0.05, -2)
        m.stem_note(-2.3, 0, length=4.2, colour="soft").stem_note(1.12, 0, length=4.2, colour="soft")
        for stroke in range(strokes):
            y = 3.8 - 0.76 * stroke
            m.line((-0.85, y), (1.85, y), width=0.42)
    return draw


def arpeggio(d):
    m = music(d, 7.5, 0.35)
    for y in (-1.55, 0, 1.55):
        m.put(0x4D, 0.2, y - 0.5, "soft")
    m.put(0x60, -1.3, -2.35).put(0x60, -1.3, 0)


def glissando(d):
    m = music(d, 7)
    m.put(0x4D, -2.5, -2.1, "soft").put(0x4D, 1.35, 1.1, "soft")
    m.line((-1.25, -1.1), (1.25, 1.1), width=0.32, cap="round")


def breath(d):
    m = on_staff(d, 5, -1.4)
    m.put(0x21, 0, 1.4, scale=2.8, centred=True)


def articulations():
    yield "Slur", SQUARE, slur
    yield "Staccato", SQUARE, on_note(0x42, 6, 6)
    yield "Tenuto", SQUARE, on_note(0x50, 17, 6)
    yield "Accent", SQUARE, on_note(0x53, 18, 14)
    yield "StrongAccent", SQUARE, on_note(0x51, 13, 14)
    yield "Fermata", SQUARE, on_note(0x7C, 26, 16)
    yield "Trill", SQUARE, sign(0x9B)
    yield "Mordent", SQUARE, sign(0x77)
    yield "InvertedMordent", SQUARE, sign(0x78)
    yield "Turn", SQUARE, sign(0x79, 28)
    for strokes in range(1, 5):
        yield f"Tremolo{strokes}", SQUARE, tremolo(strokes)
        yield f"TwoNoteTremolo{strokes}", SQUARE, two_note_tremolo(strokes)
    yield "Arpeggio", SQUARE, arpeggio
    yield "Glissando", SQUARE, glissando
    yield "DownBow", SQUARE, sign(0xB1, 22)
    yield "UpBow", SQUARE, sign(0xB2, 28)
    yield "Breath", SQUARE, breath


# ---- Barlines, repeats, jumps

def barline(*strokes, dots=(), ends=False):
    """Strokes as (x, width); the staff may end at the last one."""
    def draw(d):
        m = on_staff(d, 6, right=strokes[-1][0] if ends else None)
        for x, width in strokes:
            m.line((x, -2.08), (x, 2.08), width=width)
        for x in dots:
            for y in (-0.5, 0.5):
                d.ellipse(*m.point(x, y), 1.9, fill="ink")
    return draw


def ending(opens):
    """The bracket of an alternative ending."""
    def draw(d):
        m = on_staff(d, 5 if d.height > d.width else 4, -1.6)
        far = (d.width / 2 - 2) / m.space * (1 if opens else -1)
        side = -0.75 * far
        m.line((side, -2), (side, 2), width=0.3)
        m.line((side, 2.8), (side, 5.4), (far, 5.4), width=0.36)
        d.text("1.", *m.point(0.15, 2.9), m.space * 2.5, SANS)
    return draw


def words(*lines, name=SERIF):
    """Words on one line of a wide button, else one below the other."""
    def draw(d):
        rows = [" ".join(lines)] if d.width > d.height else lines
        size = (17 if len(rows) == 1 else 14) if d.width <= d.height else 16
        for row, text in enumerate(rows):
            d.text(text, d.width / 2, d.height / 2 + size * (0.32 + 1.05 * (row - (len(rows) - 1) / 2)), size, name,
                   fit=d.width - 4)
    return draw


def to_coda(d):
    if d.width > d.height:
        d.text("To", d.width * 0.34, d.height / 2 + 6, 19, SERIF)
        d.symbol(0x7D, 22, 22, x=d.width * 0.68)
    else:
        d.text("To", d.width / 2, d.height * 0.4, 17, SERIF)
        d.symbol(0x7D, 20, 20, y=d.height * 0.71)


def repeat_measure(d):
    on_staff(d)
    d.symbol(0x8B, 24, 16)


def barlines_and_jumps():
    thin, thick = 0.22, 0.6
    yield "Barline", TALL, barline((0, thin))
    yield "DoubleBarline", TALL, barline((-0.4, thin), (0.4, thin))
    yield "EndingBarline", TALL, barline((0, thin), (0.8, thick), ends=True)
    yield "LeftRepeat", TALL, barline((-0.8, thick), (0, thin), dots=(0.8,))
    yield "RightRepeat", TALL, barline((0, thin), (0.8, thick), dots=(-0.8,), ends=True)
    yield "DoubleRepeat", TALL, barline((-0.75, thin), (0, thick), (0.75, thin), dots=(-1.5, 1.5))
    yield "EndingOpen", TALL, ending(True)
    yield "EndingClose", TALL, ending(False)
    yield "DaCapoAlCoda", WIDE, words("D.C.", "al Coda")
    yield "DaCapoAlFine", WIDE, words("D.C.", "al Fine")
    yield "DalSegnoAlCoda", WIDE, words("D.S.", "al Coda")
    yield "DaCapoAlSegno", WIDE, words("D.C.", "al Segno")
    yield "DalSegnoAlFine", WIDE, words("D.S.", "al Fine")
    yield "Fine", WIDE, words("Fine")
    yield "DaCapo", WIDE, words("D.C.")
    yield "DalSegno", WIDE, words("D.S.")
    yield "Segno", WIDE, sign(0x7E, 27)
    yield "Coda", WIDE, sign(0x7D, 27)
    yield "ToCoda", WIDE, to_coda
    yield "RepeatMeasure", WIDE, repeat_measure


# ---- Clefs, time and key signatures

def clef(code, line, octave=0):
    """A clef on its line (-2 to 2), with a small 8 above or below it."""
    def draw(d):
        treble = code == 0x6F
        height = max(0, -1 - line) - 0.9 * octave if treble else 0  # its tail and its 8 need room below
        m = on_staff(d, 5 if d.height > d.width or not treble else 4.5, height)
        m.put(code, 0, line, centred=True)
        if octave:
            above, below = (3.45, -5.0) if treble else (2.3, -3.9)
            d.text("8", *m.point(0.15, above if octave > 0 else below), 12, SERIF)
    return draw


def time(upper, lower):
    def draw(d):
        m = on_staff(d, 7 if d.height > d.width else 6)
        for digits, y in ((upper, 0), (lower, -2)):
            if digits.isdigit():
                m.put(0x30 + int(digits), 0, y, centred=True)
            else:
                d.text(digits, *m.point(0, y + 0.35), m.space * 3, SERIF)
    return draw


def time_sign(code):
    return lambda d: on_staff(d, 7 if d.height > d.width else 6).put(code, 0, -1.25, scale=1.25, centred=True)


SHARPS, FLATS = (2, 0.5, 2.5, 1, -0.5, 1.5, 0), (0, 1.5, -0.5, 1, -1, 0.5, -1.5)


def key(code, heights):
    """A key signature, and below it how many accidentals it has."""
    def draw(d):
        m = on_staff(d, 4, 1.4)
        step = min(1.0, (d.width - 4 - m.space) / m.space / 6)
        for n, height in enumerate(heights):
            m.put(code, (n - (len(heights) - 1) / 2) * step, height, centred=True)
        d.text(str(0 if code == 0x76 else len(heights)), d.width / 2, d.height - 3, 14, SANS, "accent")
    return draw


def clefs_and_signatures():
    yield "TrebleClef", TALL, clef(0x6F, -1)
    yield "TrebleClef8Above", TALL, clef(0x6F, -1, 1)
    yield "TrebleClef8Below", TALL, clef(0x6F, -1, -1)
    yield "BassClef", TALL, clef(0x70, 1)
    yield "BassClef8Above", TALL, clef(0x70, 1, 1)
    yield "BassClef8Below", TALL, clef(0x70, 1, -1)
    yield "MezzosopranoClef", TALL, clef(0x71, -1)
    yield "AltoClef", TALL, clef(0x71, 0)
    yield "TenorClef", TALL, clef(0x71, 1)
    yield "PercussionClef", TALL, clef(0xB3, 0)
    yield "CommonTime", TALL, time_sign(0x6A)
    yield "CutTime", TALL, time_sign(0x6B)
    for digits in ("22", "24", "34", "44", "38", "68"):
        yield "Time" + digits, TALL, time(*digits)
    yield "CustomTime", TALL, time("n", "m")
    yield "KeyNatural", TALL, key(0x76, (0,))
    for count in range(1, 8):
        yield f"KeySharp{count}", TALL, key(0x72, SHARPS[:count])
        yield f"KeyFlat{count}", TALL, key(0x74, FLATS[:count])


# ---- Dynamics and tempo

def hairpin(opens):
    def draw(d):
        left, right, middle, half = 5, d.width - 5, d.height / 2, 5.5
        tip, wide = (left, right) if opens else (right, left)
        d.line((wide, middle - half), (tip, middle), (wide, middle + half), width=1.8)
    return draw


def dynamic(letters):
    def draw(d):
        size = 24 if d.width > d.height else 27
        d.text(letters, d.width / 2, d.height / 2 + size * 0.25, size, SERIF, fit=d.width - 4)
    return draw


def metronome(d):
    wide = d.width > d.height
    Music(d, d.width * (0.16 if wide else 0.1), d.height * 0.74, 5 if wide else 4.6).put(0x3E, 0, 0)
    d.text("= 90", d.width * (0.6 if wide else 0.64), d.height * 0.74, 16 if wide else 12, "LiberationSerif-Bold")


def dynamics_and_tempo():
    yield "CrescendoHairpin", WIDE, hairpin(True)
    yield "DecrescendoHairpin", WIDE, hairpin(False)
    yield "CrescendoWord", WIDE, words("cresc.")
    yield "DecrescendoWord", WIDE, words("decresc.")
    for letters in ("pppp", "ppp", "pp", "p", "mp", "mf", "f", "ff", "fff", "ffff", "fp", "sfz"):
        yield "Dynamic" + letters.capitalize(), WIDE, dynamic(letters)
    yield "DynamicSf", WIDE, dynamic("sf")
    for word in ("Lento", "Largo", "Adagio", "Andante", "Allegro", "Allegretto", "Presto", "Prestissimo"):
        yield word, WIDE, words(word, name="LiberationSerif-Bold")
    yield "ATempo", WIDE, words("a tempo")
    yield "Ritenuto", WIDE, words("rit.")
    yield "Accelerando", WIDE, words("accel.")
    yield "Decelerando", WIDE, words("decel.")
    yield "MetronomeMark", WIDE, metronome


# ---- Octave and pedal lines, texts

def ottava(above):
    def draw(d):
        m = on_staff(d, 5 if d.height > d.width else 4, -1.3 if above else 1.3)
        edge = (d.width / 2 - 2) / m.space
        y = 3.9 if above else -3.9
        d.text("8", *m.point(-edge + 1.1, y - 0.8), m.space * 3, SERIF)
        d.line(m.point(-edge + 2.5, y), m.point(edge - 0.2, y), m.point(edge - 0.2, y - (1 if above else -1)), width=1.4,
               dash="2.5 2", cap="butt")
    return draw


def pedal_line(d):
    y, top = d.height * 0.66, d.height * 0.4
    d.line((4, top), (4, y), (17, y), (20, top), (23, y), (36, y), (36, top), width=2)


def pedal_ramp(d):
    y, top = d.height * 0.66, d.height * 0.36
    d.line((4, top), (4, y), (24, y), (36, top), width=2)


def text_sign(d):
    d.text("T", d.width / 2, d.height * 0.8, 34, "LiberationSerif-Bold")


def lyric(d):
    m = music(d, 6, -0.6, 0.6)
    m.stem_note(0, 0, length=2.5, colour="soft")
    d.text("la-la", d.width / 2, d.height * 0.88, 15, "LiberationSerif-Bold")


def guitar_chord(d):
    d.text("Am", d.width / 2, d.height * 0.34, 15, SANS)
    left, top, step = 9, 17, 4.4
    for n in range(6):
        d.line((left + n * step, top), (left + n * step, top + 20), width=1, line="soft", cap="butt")
    for n in range(4):
        d.line((left, top + n * 6.5), (left + 5 * step, top + n * 6.5), width=2.4 if n == 0 else 1,
               line="ink" if n == 0 else "soft", cap="butt")
    for string, fret in ((2, 1), (3, 1), (4, 0)):
        d.ellipse(left + string * step, top + 3.4 + fret * 6.5, 2.1, fill="ink")


def rehearsal(letter):
    def draw(d):
        d.rect(7, 7, 26, 26, line="ink", border=2.2)
        d.text(letter, d.width / 2, 28.5 if len(letter) == 1 else 27, 24 if len(letter) == 1 else 19, SANS)
    return draw


def expression(d):
    d.text("dolce", d.width / 2, d.height * 0.62, 19, "LiberationSerif-Italic", fit=34)


def program_change(d):
    m = on_staff(d, 4, -1.6)
    m.put(0xD0, 0, 4.2, "accent", scale=2.6, centred=True)


def lines_and_texts():
    yield "OttavaAlta", TALL, ottava(True)
    yield "OttavaBassa", TALL, ottava(False)
    yield "PedalDown", SQUARE, sign(0x4B, 34)
    yield "PedalUp", SQUARE, sign(0x59)
    yield "PedalLine", SQUARE, pedal_line
    yield "PedalRamp", SQUARE, pedal_ramp
    yield "Text", SQUARE, text_sign
    yield "Lyric", SQUARE, lyric
    yield "GuitarChord", SQUARE, guitar_chord
    yield "RehearsalMark", SQUARE, rehearsal("A")
    for n in range(1, 11):
        yield f"RehearsalMark{n}", SQUARE, rehearsal(str(n))
    yield "Expression", SQUARE, expression
    yield "ProgramChange", SQUARE, program_change
