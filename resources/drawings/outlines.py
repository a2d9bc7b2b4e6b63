"""Reads the outlines of a TrueType font, so that pictures can be drawn with its characters."""

import struct


class Font:
    def __init__(self, path):
        self.data = path.read_bytes()
        self.tables = {}
        for n in range(self.number("H", 4)):
            tag, _, offset, _ = struct.unpack_from(">4sIII", self.data, 12 + 16 * n)
            self.tables[tag.decode()] = offset
        self.em = self.number("H", self.tables["head"] + 18)
        self.long_offsets = self.number("h", self.tables["head"] + 50)
        self.width_count = self.number("H", self.tables["hhea"] + 34)
        self.glyphs = self.read_character_map()

    def number(self, kind, offset):
        return struct.unpack_from(">" + kind, self.data, offset)[0]

    def numbers(self, kind, offset, count):
        return struct.unpack_from(f">{count}{kind}", self.data, offset)

    def read_character_map(self):
        start = self.tables["cmap"]
        for n in range(self.number("H", start + 2)):
            _, _, offset = struct.unpack_from(">HHI", self.data, start + 4 + 8 * n)
            table = start + offset
            if self.number("H", table) != 4:
                continue
            count = self.number("H", table + 6) // 2
            ends = self.numbers("H", table + 14, count)
            starts = self.numbers("H", table + 16 + 2 * count, count)
            deltas = self.numbers("H", table + 16 + 4 * count, count)
            ranges = table + 16 + 6 * count
            glyphs = {}
            for segment, (first, last, delta) in enumerate(zip(starts, ends, deltas)):
                place = ranges + 2 * segment
                jump = self.number("H", place)
                for character in range(first, min(last, 0xFFFE) + 1):
                    glyph = self.number("H", place + jump + 2 * (character - first)) if jump else character
                    if glyph or not jump:
                        glyphs[character] = (glyph + delta) & 0xFFFF
            return glyphs
        raise ValueError("the font has no character map that this reader knows")

    def advance(self, character):
        """In parts of the font's height."""
        glyph = min(self.glyphs[character], self.width_count - 1)
        return self.number("H", self.tables["hmtx"] + 4 * glyph) / self.em

    def contours(self, character):
        """Closed curves in parts of the font's height, y running up; a point is (x, y, lies on the curve)."""
        return [[(x / self.em, y / self.em, on) for x, y, on in contour]
                for contour in self.glyph_contours(self.glyphs[character])]

    def glyph_contours(self, glyph):
        kind, size = ("I", 4) if self.long_offsets else ("H", 2)
        start, end = self.numbers(kind, self.tables["loca"] + size * glyph, 2)
        if start == end:
            return []
        place = self.tables["glyf"] + start * (1 if self.long_offsets else 2)
        contour_count = self.number("h", place)
        if contour_count < 0:
            return self.composite_contours(place + 10)
        ends = self.numbers("H", place + 10, contour_count)
        place += 10 + 2 * contour_count
        place += 2 + self.number("H", place)
        flags = []
        while len(flags) <= ends[-1]:
            flag = self.data[place]
            place += 1
            flags.append(flag)
            if flag & 8:
                flags += [flag] * self.data[place]
                place += 1
        coordinates = []
        for short, same in ((2, 16), (4, 32)):
            value, values = 0, []
            for flag in flags:
                if flag & short:
                    value += self.data[place] if flag & same else -self.data[place]
                    place += 1
                elif not flag & same:
                    value += self.number("h", place)
                    place += 2
                values.append(value)
            coordinates.append(values)
        points = [(x, y, bool(flag & 1)) for x, y, flag in zip(*coordinates, flags)]
        return [points[first:last + 1] for first, last in zip((0, *(end + 1 for end in ends)), ends)]

    def composite_contours(self, place):
        """A glyph put together from others, which are only moved."""
        contours, flags = [], 0x20
        while flags & 0x20:
            flags, glyph = self.numbers("H", place, 2)
            x, y = self.numbers("h" if flags & 1 else "b", place + 4, 2)
            place += 8 if flags & 1 else 6
            place += 2 if flags & 8 else 4 if flags & 0x40 else 8 if flags & 0x80 else 0
            contours += [[(px + x, py + y, on) for px, py, on in contour] for contour in self.glyph_contours(glyph)]
        return contours
