#!/usr/bin/env python3
"""Writes score files in the page-by-page layout of the versions before 512.

The score is always the same: two pages, each with one line of two staves, that hold every kind of symbol.
This script shares no code with the program's reader.
"""

import argparse
import pathlib
import struct

# The fields of each kind of symbol: "name:type", then "@FIRST-LAST" when only some versions have it. Types are those of
# the struct module, and a field without a name is one that means nothing any more.
LINE = "link:H :H kind:B@-277 kind:H@278-"
LINE_STEP = ":3H :B@-277 :H@284-"
ARC = "link:H :B points:8h :2H"
PEDAL_STEP = "at:h@275- link:H index:B@-274 index:H@275- kind:B at:h@-274"
BODIES = {
    "sbeg send": "",
    "acc^": LINE_STEP + " :H@290-",
    "all^": LINE_STEP + " voice:h@291-",
    "cre^": LINE_STEP + " :H@290- voice:h@291-",
    "rit^": LINE_STEP + " :H@297-",
    "acct": LINE + " :H@290-",
    "all8": LINE + " voice:h@291-",
    "cres": LINE + " :H@290- voice:h@291-",
    "ritt": LINE + " :H@297-",
    "arpg": "link:H :2B arrow:B spread:B@299-",
    "barl": ":2H kind:B :B ending:B endings:B",
    "tmsg": ":H numerator:B denominator:B",
    "beam": "link:H :2B :2H@280-",
    "bea~": "link:H :2B",
    "bowg brth fing pedl": "kind:B",
    "clef dyns repe": "kind:B :B",
    "dyn-": ":H :B :B@290- voice:h@291-",
    "dyna": "link:H kind:B :B@290- voice:h@291-",
    "grcn vrte": ":I :2B text:H@266-",
    "guch": "chord:*",
    "kysg": ":H :2B accidental:B count:B :B",
    "not~": ":B position:B :2B accidental:B :B@-289 :H@290- :2B@274-",
    "ped^ ped~": PEDAL_STEP,
    "pedd": "link:H steps:B@-274 steps:H@275- kind:B",
    "rep- rept": ":H :B",
    "slu- slur": ARC + " voice:h@291- :B@295-",
    "tie- tieb": ARC + " voice:h@294-",
    "stem": "duration:B dots:B flags:B voice:B :B marks:B :2B@-272 ornaments:5B@273- :3B@289- :B :B@293- :4B@296-",
    "temk": "beat:H tempo:H",
    "temp": "kind:B :B :I@290-",
    "text": "text:H :H",
    "tri-": ":H :B voice:h@291-",
    "tril": "link:H kind:B :B@292- voice:h@291-",
    "tupl": "link:H :2B :2H@280- actual:B normal:B :4B",
    "tup~": "link:H :6B",
}
FIELDS = {tag: fields for tags, fields in BODIES.items() for tag in tags.split()}
FILLER = b"\x5a"  # not zero, so that a reader that takes it for a field is found out

FAULTS = ["resolution", "staff-space", "size-count", "size-index", "staff-index", "no-end", "total", "text-size"]

SPACE = 20  # dots between two staff lines, at 300 dots an inch
WIDTH = 2100
WHOLE, HALF, QUARTER, EIGHTH = 2, 3, 4, 5
DOWN, UP = 1, 9
END_OF_WORD, HYPHEN = 0, 14


def text(words):
    stored = words.encode("latin-1")
    return struct.pack(">H", len(stored)) + stored


def pack(version, fields, **values):
    result = b""
    for field in fields.split():
        field, _, versions = field.partition("@")
        name, kind = field.split(":")
        first, _, last = versions.partition("-")
        if not int(first or 0) <= version <= int(last or 511):
            continue
        size = 0 if kind == "*" else struct.calcsize(">" + kind)
        if not name:
            result += FILLER * size
        elif name not in values:
            result += bytes(size)
        elif kind == "*":
            result += values[name]
        else:
            result += struct.pack(">" + kind, *(values[name] if kind[0].isdigit() else [values[name]]))
    return result


class Staff:
    """One staff of one printed line. Its x counts from its left end, its y down from its top line."""

    def __init__(self, version, fault):
        self.version, self.fault = version, fault
        self.records = []
        self.texts = b""
        self.entries = []  # where the two numbers behind each text begin
        self.add("sbeg", 0, right=0)

    def add(self, tag, left=0, top=0, right=None, bottom=4 * SPACE, **values):
        box = None if tag[3] in "^~" else (left, top, left + SPACE if right is None else right, bottom)
        self.records.append((tag, box, values))

    def words(self, *syllables, style=0):
        """Keeps pairs of a kind and its bytes, and returns the number of that entry."""
        entry = FILLER * 5 + b"\4".join(bytes([kind]) + stored for kind, stored in syllables) + b"\0"
        self.entries.append(len(self.texts) + len(entry))
        self.texts += entry + struct.pack("<HH", len(entry), style)
        return len(self.entries) - 1

    def chord(self, x, duration, *steps, event="vrte", lyrics=(), **values):
        """A rest when it has no steps. They count from the bottom line."""
        self.add(event, x, **({"text": self.words(*lyrics)} if lyrics else {}))
        if not steps:
            return self.add("stem", x, SPACE, bottom=3 * SPACE, duration=duration)
        heads = [(8 - step) * SPACE // 2 for step in steps]
        up = steps[0] < 4
        top, bottom = min(heads) - 70 * up, max(heads) + 70 * (not up)
        self.add("stem", x, top, bottom=bottom, duration=duration, flags=UP if up else DOWN, **values)
        for step in steps:
            self.add("not~", position=0x80 + step)

    def arc(self, tag, left, right, y, rise, link=0):
        """One that rises. Early versions keep only its ends, from right to left."""
        curve = (left, y, left + 40, y - rise, right - 40, y - rise, right, y)
        points = curve if self.version >= 266 else (0, 0, 0, 0, right, y, left, y)
        self.add(tag, left, y - rise, right, y, link=link, points=points)

    def stored(self):
        if self.fault != "no-end":
            self.add("send", WIDTH, right=WIDTH)
        self.chord(100, WHOLE, 0)  # left over behind the end, and never shown
        result = b""
        for tag, box, values in self.records:
            if "text" in values:
                values = {**values, "text": len(self.texts) - self.entries[values["text"]]}
            result += tag.encode() + pack(self.version, "count:B offset:B@-284 flags:B@285- offset:h@285-", count=1)
            result += struct.pack(">4h", *box) if box else b""
            result += pack(self.version, FIELDS[tag], **values)
        head = pack(
            self.version,
            ":H frame:4H :H@279- :I :3H total:H size:H@266-",
            frame=(200, 300, 200 + WIDTH, 380),
            total=0xFFFF if self.fault == "total" else len(self.records) - 1,
            size=0xFFFF if self.fault == "text-size" else len(self.texts),
        )
        return head + result + (self.texts if self.version >= 266 else b"")


def open_line(staff, clef):
    staff.add("clef", 10, right=60, kind=clef)
    staff.add("kysg", 80, right=100, accidental=16, count=1)


def first_line(upper, lower):
    for staff, clef in ((upper, 1), (lower, 2)):
        open_line(staff, clef)
        staff.add("tmsg", 120, right=160, numerator=4, denominator=4)

    upper.add("temk", 170, bottom=-130, beat=QUARTER, tempo=88)
    upper.add("temp", 500, bottom=-130, kind=4)
    upper.chord(200, QUARTER, 0, 2, marks=0xC0, lyrics=[(HYPHEN, b"Gr\xfc"), (END_OF_WORD, "Sch\u00f6n".encode())])
    upper.add("arpg", 170, 50, bottom=90, link=1)
    upper.chord(400, EIGHTH, 1, lyrics=[(END_OF_WORD, b"ne")])
    upper.add("beam", 400, right=520, link=1)
    upper.arc("slur", 410, 850, -50, 40)
    upper.chord(500, EIGHTH, 2)
    upper.add("bea~", link=1)
    upper.chord(640, EIGHTH, 3)
    upper.add("tupl", 640, 130, 860, 150, link=1, actual=3, normal=2)
    for x in (740, 840):
        upper.chord(x, EIGHTH, 2)
        upper.add("tup~", link=1)
    upper.chord(980, QUARTER)
    upper.add("barl", 1100, kind=131)
    upper.add("text", 1150, -120, text=upper.words((END_OF_WORD, b"tr\xe8s doux"), style=2))
    upper.chord(1200, HALF, 8)
    upper.add("tril", 1200, right=1500, bottom=-40, kind=2)
    upper.add("brth", 1560, bottom=-10)
    upper.chord(1700, HALF, 6)
    upper.arc("tieb", 1720, 2090, 10, 20, link=1)

    lower.add("dyns", 200, bottom=-40, kind=3)
    lower.chord(200, WHOLE, 2)
    lower.add("dyna", 400, -70, 900, -40, kind=1)
    lower.add("pedd", 200, 130, 1000, 160, link=1, steps=3, kind=16)
    lower.add("ped^", link=1, index=1, kind=16, at=400)
    lower.add("barl", 1100, kind=131)
    lower.chord(1200, HALF, 6, dots=1)
    lower.add("cres", 1200, right=1700, bottom=-40, kind=1)
    lower.add("cre^")
    lower.add("pedl", 1200, bottom=160, kind=1)
    lower.add("clef", 1780, right=1830, kind=0x80 + 1)
    lower.chord(1900, QUARTER, 1)


def second_line(upper, lower):
    for staff in (upper, lower):
        staff.add("barl", 0, kind=134)
        open_line(staff, 1)

    upper.add("fing", 130, bottom=-120, kind=2)
    upper.chord(200, WHOLE, 6)
    upper.arc("tie-", 110, 200, 10, 20, link=1)
    strings = struct.pack(">6H", 0x20, 0x13, 0x12, 0x10, 0x11, 0x10)
    upper.add("guch", 400, bottom=-60, chord=b"\1\0" + text("maj") + text("7") + text("") + b"\x65\1" + strings)
    upper.add("barl", 800, ending=1, endings=1)
    upper.chord(900, EIGHTH, 2, event="grcn")
    upper.chord(1000, WHOLE, 1)
    upper.add("barl", 1400, kind=135, ending=0x12, endings=1)
    upper.chord(1500, WHOLE, 2)
    upper.add("repe", 2000, kind=1)
    upper.add("barl", WIDTH, kind=132, ending=0x10)

    lower.chord(200, WHOLE, 1)
    lower.add("acct", 200, right=700, bottom=-60, kind=4)
    for tag in ("acc^", "all^", "rit^", "bowg", "dyn-", "rep-", "rept", "slu-", "tri-", "ped~"):
        lower.add(tag)
    lower.add("barl", 800)
    lower.chord(1000, WHOLE, 1)
    lower.add("all8", 950, right=1300, bottom=160, kind=2)
    lower.add("barl", 1400)
    lower.chord(1500, WHOLE)
    lower.add("ritt", 1500, right=1900, bottom=-60)
    lower.add("barl", WIDTH)


def style(name, height):
    font = struct.pack("<5i8B", height, 7, 0, 0, 400, name == "Own", 0, 0, 0, 0, 0, 0, 0)
    return name.encode().ljust(64, b"\0") + font + b"Times New Roman".ljust(32, b"\0") + struct.pack("<2I", 0, 0)


def page(version, fault, number, fill):
    def fields(layout, **values):
        return pack(version, layout, **values)

    result = fields(
        ":H :H orientation:H :H resolution:H :H size:2H margins:4H",
        orientation=0,
        resolution=0 if fault == "resolution" else 300,
        size=(2480, 3508),
        margins=(300, 250, 200, 180),
    )
    result += text("C:\\Scans\\song.tif") + fields("image:H lines:H :3H staves:H", image=number, lines=1, staves=2)
    for index in (0, 2 if fault == "staff-index" else 1):
        size = 2 if fault == "size-index" else 1
        result += fields("index:B :B size:B :I :I@-272 distance:H :H", index=index, size=size, distance=360)
    staves = Staff(version, fault), Staff(version, fault)
    fill(*staves)
    return result + fields(":10B") + b"".join(staff.stored() for staff in staves)


def score(version, fault):
    def fields(layout, **values):
        return pack(version, layout, **values)

    early_table = fields(":I@-275 count:H@-275 :22B@-275 :8B@-272", count=2)
    result = b"ENF " + struct.pack(">H", version)
    if version > 266:
        result += struct.pack(">H", 3) + style("Plain", 16) + style("Sung", -14) + style("Own", 18)
    heights = [60, 3 if fault == "staff-space" else 4 * SPACE] * (9 if fault == "size-count" else 1)
    result += struct.pack(">H", len(heights)) + b"".join(fields(":H height:h", height=height) for height in heights)
    result += fields("count:H names:H number:H", count=1) + text("Oboe") + text("Ob.")
    result += fields("program:H :I@-275 transposition:h colour:I", program=68)
    result += fields("drums:H@292- :22B") + early_table  # no drum patterns; at first an empty name
    result += struct.pack(">H", 1) + text("Die M\u00fchle") + text("Anon.")
    result += fields(":H@286- :H :H@265- size:H@271- :3B@271- :518B@276- :33B@287-", size=3)

    result += fields(":26B") + early_table + fields(":I staves:H", staves=2)
    for programs in ((68, 68, 68, 68), (42, 43, 44, 45)):
        result += fields(":3B programs:4B :I@-272 :H bracketing:H", programs=programs, bracketing=7)
    for instrument, name, short in ((0, "Oboe", "Ob."), (-1, "Cello", "Vc.")):
        result += fields("instrument:h@276-", instrument=instrument) + text(name) + text(short)
    result += fields(":1280B@276- :160B@288- :3B@282- :B@283-") + text("Duet") + text("D.") + struct.pack(">H", 2)
    return result + page(version, fault, 1, first_line) + page(version, fault, 2, second_line)


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("folder", type=pathlib.Path)
    parser.add_argument("versions", type=int, nargs="+", help="each gives VERSION.enf")
    parser.add_argument("--faults", action="store_true", help="instead, files that make no sense: VERSION-FAULT.enf")
    arguments = parser.parse_args()
    for version in arguments.versions:
        for fault in FAULTS if arguments.faults else [None]:
            name = f"{version}-{fault}.enf" if fault else f"{version}.enf"
            (arguments.folder / name).write_bytes(score(version, fault))
