#!/usr/bin/env python3
"""Writes a large score file for measurements: enf_orchestra.py FILE [--staves N] [--bars N] [--seed N] [--empty]"""

import argparse
import itertools
import pathlib
import random

import enf

HEAD = pathlib.Path(__file__).parents[1] / "tests/data/enf/score-head.txt"  # instruments, text styles, settings


class Orchestra:
    """A score of one part from a seed: beamed eighths everywhere, slurs, hairpins, dynamics, and lyrics in the upper
    staves. Or, on demand, with empty bars."""

    def __init__(self, staves, bars, seed, empty):
        self.empty = empty
        self.random = random.Random(seed)
        self.staves, self.bars = range(staves), range(bars)
        self.names = map("element{}".format, itertools.count())
        self.spanners = [[] for _ in self.staves]  # the records of each staff's
        self.measures = [[self.measure(staff, bar) for staff in self.staves] for bar in self.bars]

    def listing(self):
        _, _, head = enf.Listing.read(HEAD).records[0]
        _, _, own = record("scor", 0, parts=["part"], title="Orchestra")
        staves = [f"staff{staff}" for staff in self.staves]
        bars = [f"bar{bar}" for bar in self.bars]
        records = [("scor", "0", {**head, **own}), record("part", "part", name="Tutti", staves=staves, bars=bars)]
        for staff in self.staves:
            records += [self.staff(staff), *self.spanners[staff]]
        records.append(self.barline(0))
        for bar in self.bars:
            records += [self.bar(bar), *itertools.chain(*self.measures[bar])]
            records += [record("tmsg", "time")] if bar == 0 else []
            records.append(self.barline(bar + 1))
        return enf.Listing("orchestra", records)

    def staff(self, staff):
        fields = {
            "name": f"Staff {staff + 1}",
            "measures": [f"measure{staff}.{bar}" for bar in self.bars],
            "spanners": [name for _, name, _ in self.spanners[staff]],
        }
        return record("staf", f"staff{staff}", part="part", index=staff, **fields)

    def bar(self, bar):
        measures = [f"measure{staff}.{bar}" for staff in self.staves]
        edges = {"startBarline": f"barline{bar}", "endBarline": f"barline{bar + 1}"}
        return record("syst", f"bar{bar}", part="part", timeSignature="time", measures=measures, **edges)

    def barline(self, number):
        before = f"bar{number - 1}" if number > 0 else 0
        after = f"bar{number}" if number < len(self.bars) else 0
        return record("brln", f"barline{number}", part="part", barBefore=before, barAfter=after)

    def measure(self, staff, bar):
        """The records of a measure and of all that it holds."""
        name = f"measure{staff}.{bar}"
        chunks = self.beginning(staff, name) if bar == 0 else []
        chunks += [] if self.empty else self.music(staff, bar, name)
        key = {"keySignature": f"key{staff}"} if bar == 0 else {}
        keys = [record("kysg", f"key{staff}")] if bar == 0 else []
        names = [chunk[0][1] for chunk in chunks]
        measure = record("meas", name, bar=f"bar{bar}", staff=f"staff{staff}", chunks=names, **key)
        return [measure, *itertools.chain(*chunks), *keys]

    @staticmethod
    def beginning(staff, name):
        """A staff's clef and, for those who play it, its name."""
        text = list(f"Staff {staff + 1}".encode())
        clef = record("clef", f"clef{staff}", measure=name)
        return [[clef], [record("meta", f"name{staff}", measure=name, value1=3, data=text)]]

    def music(self, staff, bar, name):
        """For each element of a measure the records that it brings."""
        chunks = []
        if bar % 4 == 0:
            chunks.append([record("dyns", next(self.names), measure=name, kind=self.random.randint(3, 8), volume=64)])
        chunks.append(self.span(staff, name, "slu", 0))
        if bar % 8 == 2:
            chunks.append(self.span(staff, name, "dyn", 0, opening=600))
        for half in [0, 4]:
            chunks += self.beam(staff, name, half)
        chunks.append(self.span(staff, name, "slu", 0x7000, close=True))
        if bar % 8 == 2:
            chunks.append(self.span(staff, name, "dyn", 0x7000, close=True))
        return chunks

    def span(self, staff, measure, kind, position, close=False, **fields):
        """One of a spanner's two markers; the first one brings the spanner."""
        names = {"staff": f"staff{staff}", "startMarker": f"{kind}[{measure}", "endMarker": f"{kind}]{measure}"}
        if not close:
            self.spanners[staff].append(record(kind + "-", f"{kind}-{measure}", **names, **fields))
        tag = kind + ("]" if close else "[")
        return [record(tag, tag + measure, measure=measure, position=position, spanner=f"{kind}-{measure}")]

    def beam(self, staff, measure, first):
        """Four beamed eighths: their events, each with its stem and note."""
        beam = f"beam{first}{measure}"
        stems = [next(self.names) for _ in range(4)]
        heights = {"startHeight": 0x8800E00, "endHeight": 0x8800E00}
        self.spanners[staff].append(record("bea-", beam, staff=f"staff{staff}", stems=stems, **heights))
        return [self.note(staff, measure, stem, beam, (first + index) * 0x1000) for index, stem in enumerate(stems)]

    def note(self, staff, measure, stem, beam, position):
        event, note = next(self.names), next(self.names)
        height = self.random.randint(0, 8)
        step = 37 + height  # E4 on the bottom line
        key = step // 7 * 12 + [0, 2, 4, 5, 7, 9, 11][step % 7]
        syllable = self.random.choice(["la", "lo", "lü"])
        lyric = {"lyrics.0.text": syllable, "lyrics.0.separator": 45} if staff < 4 else {}
        return [
            record("vert", event, measure=measure, position=position, voices=[stem, 0, 0, 0], **lyric),
            record("stem", stem, event=event, duration=5, length=1792, notes=[note], spanners=[beam]),
            record("note", note, stem=stem, position=0x88000 + height, step=step, key=key),
        ]


def record(tag, name, /, **fields):
    def tokens(path, value):
        if path in ["title", "name", "lyrics.0.text"]:
            return [enf.quote(value)]
        return [str(item) for item in value] if isinstance(value, list) else [str(value)]

    return tag, str(name), {path: tokens(path, value) for path, value in fields.items()}


if __name__ == "__main__":
    parser = argparse.ArgumentParser(usage=__doc__)
    parser.add_argument("file", type=pathlib.Path)
    for option, default in [("--staves", 20), ("--bars", 160), ("--seed", 1)]:
        parser.add_argument(option, type=int, default=default)
    parser.add_argument("--empty", action="store_true")
    options = parser.parse_args()
    orchestra = Orchestra(options.staves, options.bars, options.seed, options.empty)
    options.file.write_bytes(enf.compose(orchestra.listing()))
