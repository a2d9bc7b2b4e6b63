"""The music of the sample pages:  pieces.py FOLDER writes a drawing of each.

The chorale's tune is by Loys Bourgeois (1551), its words by William Kethe (1561); all else was written for Vexmora.
"""

import sys
from pathlib import Path

from engraving import Piece, engrave


def bars(*parts):
    return " | ".join(parts)


CHORALE = Piece(
    "The Old Hundredth", "Tune: Loys Bourgeois, 1551",
    [("treble", (
        bars("G4/4", "G4/4 F#4/4 E4/4 D4/4", "G4/4 A4/4 B4/4^ B4/4", "B4/4 B4/4 A4/4 G4/4", "C5/4 B4/4 A4/4^ G4/4",
             "A4/4 B4/4 A4/4 G4/4", "E4/4 F#4/4 G4/4^ D5/4", "B4/4 G4/4 A4/4 C5/4", "B4/4 A4/4 G4/4^"),
        bars("D4/4", "D4/4 D4/4 B3/4 B3/4", "B3/4 D4/4 D4/4 D4/4", "D4/4 D4/4 D4/4 B3/4", "E4/4 D4/4 D4/4 D4/4",
             "D4/4 D4/4 D4/4 D4/4", "C4/4 C4/4 B3/4 G4/4", "D4/4 E4/4 E4/4 E4/4", "G4/4 F#4/4 D4/4"))),
     ("bass", (
         bars("B3/4", "B3/4 A3/4 G3/4 F#3/4", "G3/4 F#3/4 G3/4 G3/4", "G3/4 G3/4 F#3/4 G3/4", "G3/4 G3/4 F#3/4 B3/4",
              "A3/4 G3/4 F#3/4 G3/4", "A3/4 A3/4 G3/4 B3/4", "G3/4 B3/4 C4/4 C4/4", "D4/4 D4/4 B3/4"),
         bars("G3/4", "G3/4 D3/4 E3/4 B2/4", "E3/4 D3/4 G2/4^ G3/4", "G3/4 B2/4 D3/4 E3/4", "C3/4 G2/4 D3/4^ G3/4",
              "F#3/4 G3/4 D3/4 B2/4", "C3/4 D3/4 G2/4^ G3/4", "G3/4 E3/4 C3/4 A2/4", "D3/4 D3/4 G2/4^")))],
    [3, 2, 2, 2], key=1, upbeat=True, bracket="bracket", distance=17,
    lyrics=("All peo- ple that on earth do dwell, Sing to the Lord with cheer- ful voice. "
            "Him serve with fear, His praise forth tell, Come ye be- fore Him and re- joice.").split())

# ---- Fandango

D_MINOR = "D3/4 A3+D4+F4/4 A3+D4+F4/4"
A_MAJOR = "A2/4 A3+C#4+E4/4 A3+C#4+E4/4"
G_MINOR = "G2/4 G3+Bb3+D4/4 G3+Bb3+D4/4"
THEME = ("D5/8 E5/16 F5/16 E5/8 D5/8 A4/8 D5/8", "C#5/8 D5/16 E5/16 D5/8 C#5/8 A4/4",
         "F5/8 G5/16 A5/16 G5/8 F5/8 E5/8 D5/8", "E5/4 C#5/8 A4/8 E5/4")

FANDANGO = Piece(
    "Fandango", "for keyboard",
    [("treble", bars(
        THEME[0].replace("D5/8 E5", "D5/8!mf E5", 1), *THEME[1:],
        "D5/16 F5/16 A5/8 F5/8 D5/8 A4/8 F4/8", "E4/16 A4/16 C#5/8 E5/8 C#5/8 A4/4", "Bb5/8( A5/16 G5/16) A5/8 G5/8 F5/8 E5/8",
        "A5/4. G5/8 F5/8 E5/8", "F5/4!p D5/8 E5/8 F5/8 G5/8", "E5/4 C#5/8 D5/8 E5/8 F5/8", "D5/4 A4/8 B4/8 C#5/8 D5/8",
        "C#5/2 r/4", THEME[0].replace("D5/8 E5", "D5/8!f E5", 1), THEME[1], "G5/8 A5/16 Bb5/16 A5/8 G5/8 F5/8 E5/8",
        "A5/8 G5/8 F5/8 E5/8 D5/8 C#5/8", "D5/8' A4/8' F4/8' A4/8' D5/4", "E5/8' C#5/8' A4/8' C#5/8' E5/4",
        "F5/8( E5/8 D5/8 C#5/8 D5/4)", "D4+F4+A4+D5/2.")),
     ("bass", bars(
         D_MINOR, A_MAJOR, D_MINOR, A_MAJOR, D_MINOR, A_MAJOR, G_MINOR, A_MAJOR, D_MINOR, A_MAJOR, D_MINOR, A_MAJOR,
         D_MINOR, A_MAJOR, G_MINOR, A_MAJOR, D_MINOR, A_MAJOR, "G2/4 A2/4 A3/4", "D2+D3/2."))],
    [4, 4, 4, 4, 4], key=-1, time=(3, 4), tempo="Allegro")

# ---- A minuet in the old manner

GLUCK = Piece(
    "Minuet", "in the manner of Gluck",
    [("treble", bars(
        "C5/4(!p A4/4) F4/4", "Bb4/4( G4/4) E4/4", "F4/8( G4/8 A4/8 Bb4/8 C5/8 D5/8)", "C5/2 A4/4", "D5/4( Bb4/4) G4/4",
        "C5/4( A4/4) F4/4", "G4/8( A4/8 Bb4/8 A4/8 G4/8 F4/8)", "E4/2 r/4",
        "C5/4( A4/4) F4/4", "Bb4/4( G4/4) E4/4", "F4/8( G4/8 A4/8 Bb4/8 C5/8 D5/8)", "C5/2 F5/4", "E5/4(!mf D5/4) C5/4",
        "D5/8( C5/8 B4/4) G4/4", "C5/4 E4/4 D4/4", "C4/2.",
        "G4/4(!p Bb4/4) D5/4", "C#5/4( E5/4) G5/4", "F5/8( E5/8 D5/8 C5/8 Bb4/8 A4/8)", "G4/2.", "C5/4( A4/4) F4/4",
        "D5/4( Bb4/4) G4/4", "A4/4 G4/4.( F4/8)", "F4/2.")),
     ("bass", bars(
         "F3/2 A3/4", "C3/2 C4/4", "F3/4 A3/4 F3/4", "A3/4 F3/4 F2/4", "Bb2/2 Bb3/4", "A2/2 A3/4", "Bb2/4 D3/4 Bb2/4",
         "C3/4 E3/4 C3/4",
         "F3/2 A3/4", "C3/2 C4/4", "F3/4 A3/4 F3/4", "A3/4 F3/4 D3/4", "C3/4 E3/4 A3/4", "G3/2 F3/4", "E3/4 G3/4 G2/4",
         "C3/4 G2/4 C2/4",
         "G2/4 G3/4 Bb3/4", "A2/4 A3/4 C#4/4", "D3/4 F3/4 D3/4", "C3/4 E3/4 C3/4", "F3/2 A3/4", "Bb2/2 Bb3/4",
         "C3/4 C3/2", "F3/4 C3/4 F2/4"))],
    [4, 4, 4, 4, 4, 4], key=-1, time=(3, 4), tempo="Andante grazioso")

# ---- A study for the guitar: a chord is played as eighths over its lowest note

CHORDS = {
    "Am": ("A3", "E4 A4 C5"), "Dm": ("D4", "A4 D5 F5"), "E": ("E3", "B3 E4 G#4"), "C": ("C4", "G4 C5 E5"),
    "F": ("F3", "C4 F4 A4"), "G": ("G3", "D4 G4 B4"), "Em": ("E3", "B3 E4 G4"), "A": ("A3", "E4 A4 C#5"),
}


def broken(names, order):
    return [" ".join(f"{(CHORDS[name][1].split())[n]}/8" for n in order) for name in names]


FIRST, SECOND = "Am Am Dm Dm E E Am Am C G C E Dm Am E".split(), "F F C C G G C A Dm Dm Am Am E E".split()

GUITAR = Piece(
    "Study in A minor", "for guitar",
    [("treble", (
        bars(*("r/8 " + bar for bar in broken(FIRST, (0, 1, 2, 1, 2, 1, 0))), "C5/2 r/2",
             *("r/8 " + bar for bar in broken(SECOND, (2, 1, 0, 1, 2, 1, 0))), "E4/8 A4/8 C5/8 E5/8 A5/2", "A4+C5+E5/1"),
        bars(*(CHORDS[name][0] + "/1" for name in FIRST), "A3/1", *(CHORDS[name][0] + "/1" for name in SECOND), "A3/1",
             "A3/1")))],
    [4] * 8, tempo="Moderato")

# ---- Four strings

FOLIO = Piece(
    "Folio", "for string quartet",
    [("treble", bars(
        "D5/4.(!mf E5/8 F#5/4 A5/4)", "G5/4.( F#5/8 E5/2)", "C#5/4.( D5/8 E5/4 G5/4)", "F#5/4. E5/8 D5/2",
        "B5/4.( A5/8 G5/4 F#5/4)", "E5/4.( F#5/8 G5/4 E5/4)", "B4/4.( C#5/8 D5/4 E5/4)",
        "F#5/4 A5/8( G5/8) F#5/4 E5/4", "D5/2. r/4")),
     ("treble", bars(
         "F#4/8!p A4/8 F#4/8 A4/8 F#4/8 A4/8 F#4/8 A4/8", "G4/8 B4/8 G4/8 B4/8 G4/8 B4/8 G4/8 B4/8",
         "G4/8 A4/8 G4/8 A4/8 G4/8 A4/8 G4/8 A4/8", "F#4/8 A4/8 F#4/8 A4/8 F#4/8 A4/8 F#4/8 A4/8",
         "G4/8 B4/8 G4/8 B4/8 G4/8 B4/8 G4/8 B4/8", "G4/8 B4/8 G4/8 B4/8 G4/8 B4/8 G4/8 B4/8",
         "G4/8 B4/8 G4/8 B4/8 G4/8 B4/8 G4/8 B4/8",
         "D5/4 D5/4 D5/4 C#5/4", "F#4/2. r/4")),
     ("alto", bars(
         "D4/2!p D4/2", "E4/2 E4/2", "E4/2 C#4/2", "D4/2 D4/2", "D4/2 D4/2", "B3/2 E4/2", "D4/2 D4/2",
         "A4/4 A4/4 A4/4 G4/4", "D4/2. r/4")),
     ("bass", bars(
         "D3/4!p r/4 F#3/4 r/4", "E3/4 r/4 G3/4 r/4", "A3/4 r/4 A2/4 r/4", "D3/4 r/4 F#3/4 r/4", "G3/4 r/4 B3/4 r/4",
         "E3/4 r/4 G3/4 r/4", "G3/4 r/4 B3/4 r/4", "A3/4 A3/4 A2/4 A2/4", "D3/2. r/4"))],
    [3, 3, 3], key=2, tempo="Andante", bracket="bracket")

PIECES = {"Chorale": CHORALE, "Fandango": FANDANGO, "Gluck": GLUCK, "Guitar": GUITAR, "Folio": FOLIO}

if __name__ == "__main__":
    for name, piece in PIECES.items():
        (Path(sys.argv[1]) / f"{name}.svg").write_text(engrave(piece), encoding="utf-8")
