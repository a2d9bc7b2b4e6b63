#!/usr/bin/env -S fontforge -quiet -script
"""Makes the music font "Brevicor12" from the outlines of an openly licensed SMuFL font.

    make_music_font.py BRAVURA_FOLDER OUTPUT.ttf

README.md tells where the source font comes from. All lengths below are staff spaces ("sp"): 300 units of the new font,
250 of the source. A character is U+F000 + its code, because the score draws the font as a symbol font.
"""

import json
import math
import sys

import fontforge
import psMat

UNITS = 300
SOURCE_UNITS = 250
EM = 1760  # the score asks for 440/75 staff spaces as the height of the font


class Symbol:
    """Outlines of the source font, put together and moved to where the score wants them."""

    def __init__(self, font, *codes):
        self.font = font
        self.layer = fontforge.layer()
        self.advance = 0
        for code in codes:
            self.add(font.outline(code))
            self.advance = max(self.advance, font.advance(code))

    def add(self, layer):
        for contour in layer:
            self.layer += contour
        return self

    def change(self, matrix):
        self.layer.transform(matrix)
        return self

    def scale(self, x, y=None):
        self.advance *= x
        return self.change(psMat.scale(x, x if y is None else y))

    def move(self, x, y):
        return self.change(psMat.translate(x, y))

    def up(self, distance):
        return self.move(0, distance)

    def box(self):
        """Left, bottom, right, top of the ink."""
        return self.layer.boundingBox()

    def from_left(self):
        """The ink begins at 0."""
        return self.move(-self.box()[0], 0)

    def width(self, advance):
        self.advance = advance
        return self

    def ink_width(self):
        return self.width(self.box()[2])

    def beside(self, other, x):
        """Adds another symbol whose ink begins at x."""
        return self.add(other.move(x - other.box()[0], 0).layer)


class SourceFont:
    def __init__(self, folder):
        self.font = fontforge.open(folder + "/bravura.otf")
        self.glyphs = {glyph.unicode: glyph for glyph in self.font.glyphs() if glyph.unicode > 0}
        self.anchors = json.load(open(folder + "/metadata.json", encoding="utf-8"))["glyphsWithAnchors"]

    def outline(self, code):
        layer = self.glyphs[code].foreground.dup()
        layer.transform(psMat.scale(1 / SOURCE_UNITS))
        return layer

    def advance(self, code):
        return self.glyphs[code].width / SOURCE_UNITS

    def anchor(self, name, which):
        return self.anchors[name][which]


def polygon(*points):
    contour = fontforge.contour()
    contour.moveTo(*points[0])
    for point in points[1:]:
        contour.lineTo(*point)
    contour.closed = True
    layer = fontforge.layer()
    layer += contour
    return layer


def all_symbols(font):
    """(code, symbol) of every character."""

    def symbol(*codes):
        return Symbol(font, *codes)

    # Digits: small ones for clefs, large ones for time signatures
    small_digits = [0xED10 + n for n in range(6)] + [0xED24 + n for n in range(4)]
    for digit, code in enumerate(small_digits):
        yield 0x26 + digit, symbol(code).width(1.02)
    for digit in range(10):
        yield 0x30 + digit, symbol(0xE080 + digit).up(1)
    yield 0x6A, symbol(0xE08A).up(1)
    yield 0x6B, symbol(0xE08B).up(1)

    # Note heads, notes with a stem, dots
    yield 0x44, symbol(0xE0A2).up(0.5)
    yield 0x45, symbol(0xE0A1).up(0.75).from_left().ink_width()
    yield 0x4D, symbol(0xE0A4).up(0.5)
    yield 0x4F, symbol(0xE0A3).up(0.5)
    yield 0x5B, symbol(0xE0A4).scale(0.5).up(0.25)
    for code, head in zip(range(0xC4, 0xC9), (0xE0BE, 0xE0BD, 0xE0DB, 0xE0DD, 0xE0A9)):
        yield code, symbol(head).up(0.5).from_left().ink_width()
    # with a stem up to 4; a flag is set at the advance, just inside the stem's right edge
    for code, head in ((0x3E, 0xE0A4), (0x40, 0xE0A3)):
        note = symbol(head).scale(1.08).up(0.5)
        right = note.box()[2]
        yield code, note.add(polygon((right - 0.13, 0.68), (right - 0.13, 4), (right, 4), (right, 0.68))).width(1.25)
    yield 0x42, symbol(0xE1E7).up(0.33)

    # Flags, one to five, from the end of the stem on; they must not be longer than the stem has room for
    names = ("flag8th", "flag16th", "flag32nd", "flag64th", "flag128th")
    for n, (name, height, longest) in enumerate(zip(names, (0.92, 0.92, 0.97, 0.79, 0.78), (3, 3, 3.5, 3.5, 4))):
        up = symbol(0xE240 + 2 * n).up(-font.anchor(name + "Up", "stemUpNW")[1])
        yield 0x46 + n, up.scale(1, min(height, longest / -up.box()[1])).up(3)
        down = symbol(0xE241 + 2 * n).up(-font.anchor(name + "Down", "stemDownSW")[1])
        yield 0x54 + n, down.scale(1, min(height, longest / down.box()[3])).up(0.5)

    # Flags of grace notes, plain and with a slash: they begin at the end of the stem, which is at 0
    slash_up, slash_down = font.anchor("flag8thUp", "graceNoteSlashSW"), font.anchor("flag8thDown", "graceNoteSlashNW")
    for n, (up, down, slashed_up, slashed_down) in enumerate(((0xC9, 0xCA, 0x3A, 0x3B), (0xCB, 0xCC, 0xB4, 0xB5),
                                                              (0xCD, 0xCE, 0xB6, 0xB7))):
        flag, slash = symbol(0xE240 + 2 * n), symbol(0xE564).move(*slash_up)
        yield up, symbol(0xE240 + 2 * n).up(-flag.box()[3]).scale(0.6).width(0.65)
        yield slashed_up, flag.up(-flag.box()[3]).add(slash.layer).scale(0.6).width(0.65)
        flag, slash = symbol(0xE241 + 2 * n), symbol(0xE565).move(*slash_down)
        yield down, symbol(0xE241 + 2 * n).up(-flag.box()[1]).scale(0.6).width(0.7)
        yield slashed_down, flag.up(-flag.box()[1]).add(slash.layer).scale(0.6).width(0.65)

    # Accidentals: plain, in parentheses, and both smaller for grace notes and ornaments
    accidentals = ((0x72, 0xE262, 0xA0, 1.7, 0xA5, 0xAA), (0x73, 0xE263, 0xA1, 1.7, 0xA6, 0xAB),
                   (0x74, 0xE260, 0xA2, 1.7, 0xA7, 0xAC), (0x75, 0xE264, 0xA3, 2.25, 0xA8, 0xAD),
                   (0x76, 0xE261, 0xA4, 1.7, 0xA9, 0xAE))
    for plain, source, bracketed, width, small, small_bracketed in accidentals:
        yield plain, symbol(source).from_left().ink_width()
        yield small, symbol(source).from_left().ink_width().scale(0.6)
        for code, scale in ((bracketed, 1), (small_bracketed, 0.6)):
            inner, right = symbol(source), symbol(0xE26B).scale(0.7, 1)
            inner_width, right_width = inner.box()[2] - inner.box()[0], right.box()[2] - right.box()[0]
            brackets = symbol(0xE26A).scale(0.7, 1).from_left().beside(inner, (width - inner_width) / 2)
            yield code, brackets.beside(right, width - right_width).width(width).scale(scale)

    # Clefs, full size and reduced
    for full, reduced, source in ((0x6F, 0x6C, 0xE050), (0x70, 0x6D, 0xE062), (0x71, 0x6E, 0xE05C),
                                  (0xB3, 0xB8, 0xE069)):
        yield full, symbol(source)
        yield reduced, symbol(source).scale(0.75)

    # Rests
    yield 0x61, symbol(0xE4E3)
    yield 0x62, symbol(0xE4E2)
    yield 0x63, symbol(0xE4E4)
    for code, source, up in ((0x64, 0xE4E5, 1.5), (0x65, 0xE4E6, 1), (0x66, 0xE4E7, 1.5), (0x67, 0xE4E8, 1.5),
                             (0x68, 0xE4E9, 1.5), (0x69, 0xE4EA, 2)):
        yield code, symbol(source).up(up)
    yield 0x7B, symbol(0xE4EE).up(0.75)
    yield 0x8B, symbol(0xE500)

    # Articulations and ornaments
    yield 0x50, symbol(0xE4A4).up(0.25)
    yield 0x51, symbol(0xE4AC)
    yield 0x52, symbol(0xE4AD).up(1.02)
    yield 0x53, symbol(0xE4A0)
    yield 0x77, symbol(0xE56C).scale(0.8)
    yield 0x78, symbol(0xE56D).scale(0.8).up(0.23)
    yield 0x79, symbol(0xE567)
    yield 0x7C, symbol(0xE4C0)
    yield 0x7A, symbol(0xE4C1).up(1.33)
    yield 0xB1, symbol(0xE610)
    yield 0xB2, symbol(0xE612).scale(0.7)
    yield 0x21, symbol(0xE4CE)
    for strokes in range(4):
        tremolo = symbol(0xE220 + strokes).scale(0.8).from_left()
        yield 0x8F + strokes, tremolo.up(-tremolo.box()[1]).width(0.96)

    # Trill: the sign, also with a small accidental above its right end, and one wave of the line
    yield 0x9B, symbol(0xE566).width(2)
    for code, source in ((0x9C, 0xE262), (0x9D, 0xE260), (0x9E, 0xE261)):
        small = symbol(source).scale(0.6)
        left, bottom, right, _ = small.box()
        yield code, symbol(0xE566).add(small.move(1.95 - right, 1.7 - bottom).layer).width(2)
    yield 0x5E, symbol(0xEAA4).up(-0.35)

    # Arpeggio: two periods of a wave, turned upright; the pieces overlap by a hair, so that no gap shows
    period = font.anchor("wiggleArpeggiatoUp", "repeatOffset")[0]
    wave = symbol()
    for n in range(-1, 4):
        wave.add(symbol(0xEAA9).move(n * period, 0).layer)
    wave.layer.removeOverlap()
    wave.change(psMat.rotate(math.pi / 2)).scale(2.35 / (2 * period)).from_left()
    yield 0x60, clip(wave, 0.6, -0.04, 2.39).width(0.6)

    # Repeats and jumps
    yield 0x7D, symbol(0xE048).scale(0.45).up(0.28)
    yield 0x7E, symbol(0xE047).scale(0.6).up(0.06)

    # Pedal: the release asterisk also stands for the kinds without a sign of their own
    yield 0x4B, symbol(0xE650).scale(0.74)
    for code in [0x59] + list(range(0x81, 0x8B)):
        yield code, symbol(0xE655).scale(0.9)

    # Ends of a system bracket
    yield 0x24, symbol(0xE003).scale(0.6)
    yield 0x25, symbol(0xE004).scale(0.6)

    # Program change: a triangle that points at the staff
    yield 0xD0, symbol().add(polygon((0, 0.5), (1, 0.5), (0.5, -0.5))).width(1)
    yield 0xCF, symbol().add(polygon((0, 3), (0.5, 4), (1, 3))).width(1)

    yield 0x20, symbol().width(0.3)


def clip(symbol, right, bottom, top):
    """What of the symbol lies in the rectangle from x 0."""
    scratch = fontforge.font()
    glyph = scratch.createChar(65)
    symbol.change(psMat.scale(1000))
    layer = symbol.layer
    layer += polygon((-1000, bottom * 1000), (-1000, top * 1000), (right * 1000 + 1000, top * 1000),
                     (right * 1000 + 1000, bottom * 1000))[0]
    glyph.foreground = layer
    glyph.intersect()
    symbol.layer = glyph.foreground.dup()
    return symbol.change(psMat.scale(1 / 1000))


def main():
    folder, output = sys.argv[1], sys.argv[2]
    source = SourceFont(folder)
    font = fontforge.font()
    font.encoding = "UnicodeBmp"
    font.em = EM
    font.ascent, font.descent = 4 * UNITS, EM - 4 * UNITS
    font.familyname = font.fontname = font.fullname = "Brevicor12"
    font.weight = "Regular"
    font.version = "1.0"
    font.copyright = source.font.copyright
    font.appendSFNTName("English (US)", "SubFamily", "Regular")
    font.appendSFNTName("English (US)", "License", "SIL Open Font License, Version 1.1")
    font.appendSFNTName("English (US)", "License URL", "http://scripts.sil.org/OFL")
    for code, symbol in all_symbols(source):
        if 0xF000 + code in font:
            sys.exit(f"two symbols have the code {code:02X}")
        glyph = font.createChar(0xF000 + code, f"music{code:02X}")
        glyph.foreground = symbol.scale(UNITS).layer
        glyph.removeOverlap()
        glyph.correctDirection()
        glyph.round()
        glyph.width = round(symbol.advance)
    font.gasp = ((65535, ("antialias", "symmetric-smoothing")),)
    font.generate(output, flags=("opentype", "no-hints", "no-flex"))


main()
