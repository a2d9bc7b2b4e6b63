#!/usr/bin/env python3
"""Makes the built-in drum patterns: make_drum_patterns.py PATTERNS.txt FOLDER

Writes a .vxd file for each pattern of the text into the folder, and drum_patterns.qrc, which lists them.
"""

import struct
import sys
from pathlib import Path
from xml.sax.saxutils import escape

# A file names its style by its place in this list.
STYLES = ["Rock", "Pop", "Rock & Roll", "Rhythm & Blues", "Blues", "Dance", "Disco", "Triad Jazz", "Contemp Jazz",
          "Latin", "Caribbean", "Country & Western", "World Music", "Ballroom Standard", "Ballroom Latin", "Classic",
          "Swing", "Easy Jazz", "Rap", "House", "Trance", "AfroCuban", "New Country", "Waltz"]

# The keys of General MIDI
DRUMS = {"kick": 36, "rim": 37, "snare": 38, "clap": 39, "hat": 42, "pedal": 44, "lowtom": 45, "open": 46,
         "crash": 49, "hightom": 50, "ride": 51, "tambourine": 54, "cowbell": 56, "highconga": 63, "lowconga": 64,
         "shaker": 70, "guiro": 73, "claves": 75}

WHOLE_BEAT = 1000
HIT_LENGTH = 200  # thousandths of a beat: over before the next sixteenth
VELOCITY_STEP = 13


def read_hits(row, beats):
    """Returns the number of bars in a row, and its hits as (bar, beat, fraction, key, duration, velocity)."""
    drum, steps = row.split(None, 1)
    bars = steps.replace(" ", "").split("|")
    hits = []
    for bar, columns in enumerate(bars):
        if len(columns) % beats != 0:
            raise ValueError(f"the steps of '{row}' do not fit {beats} beats")
        for step, mark in enumerate(columns):
            if mark != ".":
                beat, fraction = divmod(round(step * beats * WHOLE_BEAT / len(columns)), WHOLE_BEAT)
                hits.append((bar, beat, fraction, DRUMS[drum], HIT_LENGTH, int(mark) * VELOCITY_STEP))
    return len(bars), hits


def make_pattern(lines):
    """Returns the name of a pattern and the bytes of its file."""
    name, style, beats = (field.strip() for field in lines[0].split("|"))
    rows = [read_hits(row, int(beats)) for row in lines[1:]]
    bar_counts = {count for count, _ in rows}
    if len(bar_counts) != 1:
        raise ValueError(f"the rows of '{name}' differ in their bars")
    hits = sorted(hit for _, row in rows for hit in row)
    head = struct.pack("<4sHBHHI", b"VXDP", 1, STYLES.index(style), int(beats), bar_counts.pop(), len(hits))
    return name, head + b"".join(struct.pack("<HBHBHB", *hit) for hit in hits)


def main(source, folder):
    folder.mkdir(parents=True, exist_ok=True)
    entries = ""
    for paragraph in source.read_text(encoding="utf-8").split("\n\n"):
        lines = [line for line in paragraph.splitlines() if line and not line.startswith("#")]
        if lines:
            name, contents = make_pattern(lines)
            (folder / f"{name}.vxd").write_bytes(contents)
            entries += f"<file>{escape(name)}.vxd</file>\n"
    listing = f'<RCC><qresource prefix="/drum_patterns">\n{entries}</qresource></RCC>\n'
    (folder / "drum_patterns.qrc").write_text(listing, encoding="utf-8")


if __name__ == "__main__":
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    main(Path(sys.argv[1]), Path(sys.argv[2]))
