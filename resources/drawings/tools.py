"""The pictures of all other commands, by the names of the commands, and those of sets that are no command.

A drawing is laid out on 44 x 44 pixels, the size of the ribbon's buttons, unless it names its own size.
"""

from drawing import Drawing, Music

SANS = "LiberationSans-Bold"
_pictures = []


def picture(*names, size=(44, 44)):
    """The function draws what these commands or sets of images show."""
    def keep(draw):
        for name in names:
            _pictures.append((name, size, draw))
        return draw
    return keep


def all_pictures():
    """(name of the command or number of the set, size, function that draws it on a drawing)."""
    return _pictures


# ---- Parts that several pictures share

def sheet(d, x=10, y=5, width=24, height=34, fill="paper", line="ink", fold=7):
    """A sheet of paper with its upper right corner folded."""
    right, bottom = x + width, y + height
    d.shape((x, y), (right - fold, y), (right, y + fold), (right, bottom), (x, bottom), fill=fill, line=line, width=2)
    if fold:
        d.line((right - fold, y), (right - fold, y + fold), (right, y + fold), width=1.6, line=line)


def staff_lines(d, left, right, top, space=3, count=5, colour="soft"):
    """Lines that fall on whole pixels."""
    for n in range(count):
        y = top + 0.5 + n * space
        d.line((left, y), (right, y), width=1, line=colour, cap="butt")


def note(d, x, y, space=6.0, colour="ink", flags=1, length=3.3):
    """A note whose head's middle is at the point."""
    Music(d, x - 0.59 * space, y, space).stem_note(0, 0, flags=flags, length=length, colour=colour)


def beamed_notes(d, x, y, space=5.5, colour="ink", distance=2.7, length=3.3):
    m = Music(d, x - 0.59 * space, y, space)
    m.stem_note(0, 0, length=length, colour=colour).stem_note(distance, 0, length=length, colour=colour)
    m.line((1.05, length - 0.25), (distance + 1.18, length - 0.25), width=0.5, colour=colour)


def plus(d, x, y, size=5, colour="accent"):
    d.line((x - size, y), (x + size, y), line=colour, width=3.4)
    d.line((x, y - size), (x, y + size), line=colour, width=3.4)


def cross(d, x, y, size=4.5, colour="warm"):
    d.line((x - size, y - size), (x + size, y + size), line=colour, width=3.4)
    d.line((x - size, y + size), (x + size, y - size), line=colour, width=3.4)


def clock(d, x, y, radius=7.5):
    d.ellipse(x, y, radius, fill="paper", line="accent", width=2.2)
    d.line((x, y - radius * 0.6), (x, y), (x + radius * 0.45, y + radius * 0.3), line="accent", width=1.8)


def magnifier(d, x, y, radius, colour="ink"):
    reach = radius * 0.72
    d.line((x + reach, y + reach), (x + radius * 1.75, y + radius * 1.75), line=colour, width=radius * 0.42)
    d.ellipse(x, y, radius, fill="paper", line=colour, width=2.4)


def eye(d, x, y, width=9.0, colour="accent"):
    d.path(f"M{x - width} {y}Q{x} {y - width} {x + width} {y}Q{x} {y + width} {x - width} {y}Z", fill="paper",
           line=colour, width=2)
    d.ellipse(x, y, width * 0.3, fill=colour)


def pointer(d, x, y, size=1.0, fill="ink"):
    """The arrow of the mouse; its tip is at the point."""
    points = ((0, 0), (0, 17), (4, 13.4), (6.8, 20), (9.8, 18.7), (7, 12.3), (12.4, 12))
    d.shape(*((x + px * size, y + py * size) for px, py in points), fill=fill, line="paper", width=1.2)


def folder(d, y=0):
    d.shape((5, 12 + y), (16, 12 + y), (19, 16 + y), (36, 16 + y), (36, 20 + y), (5, 37 + y), fill="soft", line="ink",
            width=2)
    d.shape((5, 37 + y), (11, 21 + y), (41, 21 + y), (35, 37 + y), fill="paper", line="ink", width=2)


def keyboard(d, x, y, width, height, keys=5):
    d.rect(x, y, width, height, fill="paper", line="ink", border=2)
    step = width / keys
    for n in range(1, keys):
        d.line((x + n * step, y), (x + n * step, y + height), width=1.4)
        if n % 7 not in (0, 3):
            d.rect(x + n * step - step * 0.28, y, step * 0.56, height * 0.58, fill="ink")


def triangle(d, x, y, width, height, fill="ink"):
    """Points to the right, or to the left with a negative width."""
    d.shape((x, y - height / 2), (x + width, y), (x, y + height / 2), fill=fill)


# ---- Files

@picture("New")
def new(d):
    sheet(d)
    staff_lines(d, 14, 30, 17, 4)


@picture("Open")
def open_file(d):
    folder(d)


@picture("BrowseForScore")
def open_score(d):
    sheet(d, 14, 3, 20, 24, fold=6)
    note(d, 22, 19, 4.2, "accent")
    folder_front(d)


@picture("OpenImage")
def open_image(d):
    sheet(d, 14, 3, 20, 24, fold=6)
    d.shape((16, 21), (21, 13), (25, 18), (27, 16), (32, 21), fill="accent")
    d.ellipse(27, 12, 1.8, fill="accent")
    folder_front(d)


def folder_front(d):
    d.line((5, 39), (5, 15), (13, 15), width=2)
    d.shape((5, 39), (11, 22), (41, 22), (35, 39), fill="paper", line="ink", width=2)


@picture("Save")
def save(d):
    d.shape((7, 7), (32, 7), (37, 12), (37, 37), (7, 37), fill="paper", line="ink", width=2.2)
    d.rect(14, 7, 15, 10, fill="accent")
    d.rect(24, 9, 3, 6, fill="paper")
    d.rect(12, 23, 20, 14, fill="paper", line="ink", border=1.8)
    for y in (27, 31):
        d.line((15, y), (29, y), line="soft", width=1.4)


@picture("OpenLastScore")
def last_score(d):
    sheet(d, 7, 4, 24, 34)
    staff_lines(d, 11, 27, 15)
    clock(d, 31, 31, 9)


@picture("ImportMidiFile")
def import_midi(d):
    d.ellipse(13, 14, 9, fill="paper", line="ink", width=2.2)
    for x, y in ((7.6, 14), (9.2, 10), (13, 8.4), (16.8, 10), (18.4, 14)):
        d.ellipse(x, y + 1, 1.3, fill="ink")
    sheet(d, 21, 14, 18, 26, fold=6)
    staff_lines(d, 24, 36, 23)
    d.line((13, 23), (13, 33), line="accent", width=2.6, cap="butt").arrow((11.7, 32), (21, 32))


@picture("SaveAsMusicXml")
def save_as_xml(d):
    sheet(d, 5, 4, 24, 32)
    staff_lines(d, 9, 25, 11)
    d.text("XML", 17, 32, 9, SANS, "accent")
    d.arrow((25, 28), (41, 28))


@picture("SaveAsMp3")
def save_as_sound(d):
    d.shape((5, 12), (11, 12), (19, 5), (19, 27), (11, 20), (5, 20), fill="ink")
    d.arc(19, 16, 6, -45, 45, width=2).arc(19, 16, 11, -45, 45, width=2)
    d.text("MP3", 15, 38, 12, SANS, "accent")
    d.arrow((28, 34), (41, 34))


@picture("Print")
def print_score(d):
    d.rect(12, 4, 20, 12, fill="paper", line="ink")
    d.rect(5, 15, 34, 16, fill="soft", line="ink", radius=2)
    d.ellipse(33.5, 20, 1.8, fill="accent")
    d.rect(12, 25, 20, 14, fill="paper", line="ink")
    staff_lines(d, 15, 29, 28, 3, 3, "ink")


@picture("PrintPreview")
def print_preview(d):
    sheet(d, 7, 4, 24, 34)
    staff_lines(d, 11, 27, 14)
    magnifier(d, 27, 27, 8)


@picture("PageSetup")
def page_setup(d):
    sheet(d, fold=0)
    d.rect(14.5, 10.5, 15, 23, line="accent", border=1.6, dash="3 2")
    staff_lines(d, 17, 27, 13, 2, 4)
    staff_lines(d, 17, 27, 24, 2, 4)


@picture("PreviousPage")
def previous_page(d):
    sheet(d, 16, 5, 22, 32)
    d.arrow((29, 25), (4, 25), width=4, size=9)


@picture("NextPage")
def next_page(d):
    sheet(d, 6, 5, 22, 32)
    d.arrow((15, 25), (40, 25), width=4, size=9)


@picture("MainView")
def main_view(d):
    sheet(d, 17, 5, 22, 33)
    staff_lines(d, 21, 35, 15)
    d.path("M28 31H12A6 6 0 0 1 12 19H14", line="accent", width=3, cap="butt").head(19, 19, 0, 7, "accent")


# ---- Scanning and page images

@picture("Scan")
def scan(d):
    d.shape((6, 25), (38, 25), (38, 36), (6, 36), fill="soft", line="ink", width=2)
    d.line((7, 23), (36, 8), width=3)
    d.line((10, 30.5), (27, 30.5), line="accent", width=3)
    d.ellipse(33, 30.5, 1.7, fill="ink")
    d.shape((12, 24), (17, 17.5), (36, 17.5), (33, 24), fill="paper", line="ink", width=1.6)


@picture("Recognition")
def recognition(d):
    for y in (6, 10.5, 15):
        d.line((3, y), (9, y + 1.6), (15, y - 1), (22, y + 0.6), line="soft", width=1.6, dash="3.5 1.6")
    d.ellipse(9, 15, 3.2, 2.6, fill="soft").ellipse(17, 9.5, 3.2, 2.6, fill="soft")
    d.path("M7 22V29Q7 33 11 33H14", line="accent", width=3, cap="butt").head(19.5, 33, 0, 7, "accent")
    beamed_notes(d, 26.5, 38, 5.4, distance=2.2, length=3.6)


@picture("RotateImageLeft")
def rotate_left(d):
    d.rect(12, 18, 24, 18, fill="paper", line="ink")
    staff_lines(d, 16, 32, 21)
    d.path("M31 12A12 12 0 0 0 9 13", line="accent", width=3, cap="butt").head(7, 21, 105, 8, "accent")


@picture("RotateImageRight")
def rotate_right(d):
    d.rect(8, 18, 24, 18, fill="paper", line="ink")
    staff_lines(d, 12, 28, 21)
    d.path("M13 12A12 12 0 0 1 35 13", line="accent", width=3, cap="butt").head(37, 21, 75, 8, "accent")


@picture("DeleteImagePage")
def delete_page(d):
    sheet(d, 8, 5, 24, 34)
    staff_lines(d, 12, 28, 15)
    cross(d, 31, 31, 6.5)


@picture("ImageSelectTool")
def image_select(d):
    d.rect(7, 10, 30, 24, line="ink", border=2.4, dash="4.5 3.5")


@picture("CropImage")
def crop(d):
    d.line((13, 5), (13, 31), (39, 31), width=3, cap="butt").line((5, 13), (31, 13), (31, 39), width=3, cap="butt")
    d.line((17, 27), (27, 17), line="accent", width=2)


@picture("ImageDeskewTool")
def deskew(d):
    d.rect(10, 9, 24, 27, fill="paper", line="ink")
    d.line((14, 3), (40, 10), (33, 38), (7, 31), line="soft", width=1.8, closed=True, dash="3 2.5")
    for y in (16, 22, 28):
        d.line((14, y), (30, y), line="accent", width=2)


@picture("InvertImage")
def invert(d):
    d.rect(8, 8, 28, 28, fill="paper", line="ink")
    d.shape((36, 8), (36, 36), (8, 36), fill="ink")
    d.ellipse(17, 17, 3.5, fill="ink").ellipse(27, 27, 3.5, fill="paper")


@picture("ImageBrushTool")
def brush(d):
    d.line((38, 6), (22, 22), width=5)
    d.path("M23 18Q28 22 25 27Q20 36 6 37Q12 33 12 28Q13 20 23 18Z", fill="accent", line="ink", width=1.8)


@picture("ImageLineTool")
def image_line(d):
    d.line((10, 34), (34, 10), width=2.6)
    for x, y in ((10, 34), (34, 10)):
        d.rect(x - 3.5, y - 3.5, 7, 7, fill="paper", line="accent", border=2.2)


@picture("ImageLineWidth")
def line_width(d):
    for y, width in ((9, 1.2), (16, 2.4), (24, 4.2), (34, 7)):
        d.line((7, y), (37, y), width=width, cap="butt")


@picture("TogglePenColor")
def toggle_pen(d):
    d.rect(18, 18, 19, 19, fill="paper", line="ink")
    d.rect(7, 7, 19, 19, fill="ink", line="ink")
    d.path("M31 7Q37 7 37 13", line="accent", width=2.2).head(37, 16.5, 90, 5, "accent")


@picture("ConvertToBlackAndWhite")
def black_and_white(d):
    d.rect(4, 10, 15, 24, fill="soft", line="ink")
    d.rect(25, 10, 15, 24, fill="paper", line="ink")
    d.shape((40, 10), (40, 34), (25, 34), fill="ink")
    d.arrow((15, 22), (28.5, 22), width=3.4, size=7)


# ---- Tools of the score

@picture("PropertiesTool")
def properties(d):
    note(d, 11, 32, 6.6)
    d.rect(22, 8, 18, 27, fill="paper", line="ink")
    for y in (14, 21.5, 29):
        d.ellipse(26.5, y, 1.6, fill="accent")
        d.line((30, y), (36.5, y), width=1.8)


@picture("SelectTool")
def select(d):
    d.rect(5, 6, 27, 24, line="accent", border=2, dash="4 3")
    pointer(d, 20, 16, 1.25)


@picture("InsertTool")
def insert(d):
    note(d, 13, 34, 7.4)
    plus(d, 33, 32, 6)


@picture("DeleteTool")
def delete(d):
    note(d, 13, 34, 7.4)
    cross(d, 33, 32, 5.5)


@picture("NudgeTool")
def nudge(d):
    note(d, 20.5, 27, 4.6)
    for x, y, angle in ((22, 3, -90), (22, 41, 90), (3, 22, 180), (41, 22, 0)):
        d.head(x, y, angle, 6, "accent")


@picture("HandTool")
def hand(d):
    d.path("M15 38L7 26Q5 22 8 21Q10 20.5 12 23.5L14 26V10Q14 7 16.4 7Q18.8 7 18.8 10V20V7.5Q18.8 4.5 21.4 4.5Q24 4.5 24 "
           "7.5V20V9Q24 6.5 26.4 6.5Q28.8 6.5 28.8 9V21V13.5Q28.8 11 31 11Q33.4 11 33.4 13.5V27Q33.4 33 30 38Z",
           fill="paper", line="ink", width=2)


@picture("ZoomTool")
def zoom(d):
    magnifier(d, 18, 18, 11.5)
    plus(d, 18, 18, 4.5)


@picture("VoiceColorTool")
def voice_colour(d):
    voice(d, 1)


def voice(d, number):
    """A note in the colour of a voice, with its number."""
    note(d, 14, 34, 7.6, f"voice{number}")
    d.text(str(number), 33, 38, 17, SANS, f"voice{number}")


for _set, _number in ((647906, 2), (647907, 3), (647908, 4)):
    picture(_set)(lambda d, number=_number: voice(d, number))


def four_voices(d, colours):
    for n, colour in enumerate(colours):
        note(d, 8 + 8.6 * n, 21 + (n % 2) * 3, 4.4, colour, 0)


@picture("VoiceVisibility")
def voices_shown(d):
    four_voices(d, ("voice1", "voice2", "voice3", "voice4"))
    eye(d, 22, 34, 10)


@picture(647958)
def voices_not_shown(d):
    four_voices(d, ("ink",) * 4)
    eye(d, 22, 34, 10, "soft")
    d.line((12, 40), (32, 28), width=2.4)


@picture("HiddenSymbols")
def hidden_symbols(d):
    note(d, 12, 30, 7, "soft")
    eye(d, 30, 32, 10)


@picture("Transpose")
def transpose(d):
    note(d, 13, 33, 7)
    d.arrow((33, 20), (33, 5), width=3.4, size=8).arrow((33, 24), (33, 39), width=3.4, size=8)


@picture("UnifySignatures")
def unify(d):
    staff_lines(d, 3, 41, 6, 4)
    Music(d, 4, 18.5, 4).put(0x6F, 0, 0).put(0x74, 4.2, 1).put(0x34, 6.2, 1).put(0x34, 6.2, -1)
    d.line((13, 33), (31, 33), line="accent", width=3.4).line((13, 39.5), (31, 39.5), line="accent", width=3.4)


@picture("AutoSpacing")
def auto_spacing(d):
    for x in (8, 21, 34):
        note(d, x, 25, 5.4, flags=0)
    d.line((10, 35), (34, 35), line="accent", width=2.4, cap="butt")
    d.head(4, 35, 180, 6, "accent").head(40, 35, 0, 6, "accent")


@picture("AutoBeaming")
def auto_beaming(d):
    beamed_notes(d, 9, 34, 6.4, distance=2.6)
    d.line((40, 38), (33, 24), width=3)
    for x, y in ((33, 12), (39, 17), (36.5, 6)):
        d.path(f"M{x} {y - 3.6}Q{x} {y} {x + 3.6} {y}Q{x} {y} {x} {y + 3.6}Q{x} {y} {x - 3.6} {y}Q{x} {y} {x} {y - 3.6}Z",
               fill="accent")


@picture("SymbolSelection")
def symbol_selection(d):
    for column in range(2):
        for row in range(2):
            d.rect(5 + 18 * column, 5 + 18 * row, 16, 16, fill="paper", line="ink", border=1.6)
    Music(d, 13, 13, 3.9).put(0x72, 0, 0, centred=True)
    note(d, 29.5, 18, 3.3)
    Music(d, 13, 31, 4).put(0x64, 0, -1.5, centred=True)
    d.text("f", 31.5, 35, 15, "LiberationSerif-BoldItalic", "accent")


@picture("LastUsedSymbols")
def last_used_symbols(d):
    note(d, 11, 32, 7)
    clock(d, 31, 29, 9.5)


@picture("UndoList", "RedoList", size=(15, 45))
def list_arrow(d):
    d.shape((3.5, 20), (11.5, 20), (7.5, 26), fill="ink")


def bent_arrow(d, mirror):
    def x(value):
        return d.width - value if mirror else value

    d.path(f"M{x(12)} 17H{x(18)}A8 8 0 0 {0 if mirror else 1} {x(18)} 33H{x(10)}", line="ink", width=3.4, cap="butt")
    d.head(x(4), 17, 0 if mirror else 180, 9)


@picture("Undo", size=(33, 45))
def undo(d):
    bent_arrow(d, False)


@picture("Redo", size=(33, 45))
def redo(d):
    bent_arrow(d, True)


# ---- Structure of the score

@picture("SystemManager")
def system_manager(d):
    for top in (8, 26):
        staff_lines(d, 14, 40, top, 3, 4, "ink")
    d.line((14, 7.5), (14, 35.5), width=2, cap="butt")
    d.line((11, 4), (6.5, 6), (6.5, 37), (11, 39), line="accent", width=3.4)


@picture("ScoreStructure")
def score_structure(d):
    d.line((22, 13), (22, 21)).line((9, 30), (9, 21), (35, 21), (35, 30)).line((22, 21), (22, 30))
    d.rect(14, 5, 16, 10, fill="accent", line="ink", border=1.8)
    for x in (4, 17, 30):
        d.rect(x, 28, 10, 10, fill="paper", line="ink", border=1.8)


@picture("AddEmptyPages", size=(30, 20))
def add_pages(d):
    d.rect(5, 3, 10, 14, fill="paper", line="ink", border=1.4)
    plus(d, 21.5, 10, 3.6)


def pages(d, *places, width=7.0, height=10.0):
    for x, y in places:
        d.rect(x, y, width, height, fill="paper", line="ink", border=1.3)


@picture("ViewLong", size=(30, 20))
def view_long(d):
    pages(d, (1.5, 7), width=27, height=6)
    for x in (8, 15, 22):
        d.line((x, 7), (x, 13), width=1, line="soft")


@picture("ViewFacing", size=(30, 20))
def view_facing(d):
    pages(d, (5, 3.5), (15, 3.5), width=10, height=13)
    d.line((15, 3.5), (15, 16.5), line="accent", width=2)


@picture("ViewHorizontal", size=(30, 20))
def view_horizontal(d):
    pages(d, (1.5, 5), (11.5, 5), (21.5, 5))


@picture("ViewVertical", size=(30, 20))
def view_vertical(d):
    pages(d, (10.5, 1), (10.5, 7.5), (10.5, 14), width=9, height=4.8)


# ---- Playing

@picture("PlaybackConsole")
def playback_console(d):
    for x, y in ((9, 26), (18, 13), (27, 21), (36, 10)):
        d.line((x, 6), (x, 38), line="soft", width=2.4)
        d.rect(x - 3.5, y - 3, 7, 6.5, fill="accent", line="ink", border=1.6)


@picture("MiniConsole")
def mini_console(d):
    d.rect(4, 12, 36, 20, fill="paper", line="ink", radius=3)
    triangle(d, 9, 22, 9, 11, "accent")
    d.line((22, 22), (36, 22), line="soft", width=2.4)
    d.rect(26, 18, 4.5, 8, fill="ink")


@picture("MiniConsoleToBeginning", size=(29, 27))
def to_beginning(d):
    d.rect(7, 7, 2.8, 13, fill="ink")
    triangle(d, 22, 13.5, -11, 13)


@picture("MiniConsoleStop", size=(29, 27))
def stop(d):
    d.rect(8.5, 7.5, 12, 12, fill="ink")


@picture("MiniConsolePlayPause", size=(29, 27))
def play_pause(d):
    triangle(d, 5, 13.5, 10, 13)
    d.rect(17, 7, 2.8, 13, fill="ink").rect(22, 7, 2.8, 13, fill="ink")


@picture("MiniConsoleRecord", size=(29, 27))
def record(d):
    d.ellipse(14.5, 13.5, 6.3, fill="warm")


@picture("KaraokeView")
def karaoke(d):
    d.line((27, 17), (14, 32), width=4.4)
    d.ellipse(30.5, 12.5, 7.6, fill="soft", line="ink", width=2)
    d.line((25, 7.5), (35.5, 18), width=1.4)
    d.line((20, 37.5), (25, 37.5), line="accent", width=3).line((29.5, 37.5), (39, 37.5), width=3)


@picture("PianoRollView")
def piano_roll(d):
    d.rect(5, 7, 34, 30, fill="paper", line="ink")
    for y in (14.5, 22, 29.5):
        d.line((5, y), (14, y), width=1.4)
        d.rect(5, y - 2, 6, 4, fill="ink")
    d.line((14, 7), (14, 37), width=1.6)
    for x, y, width in ((17, 11, 9), (25, 18.5, 11), (18, 26, 7), (28, 32.5, 8)):
        d.line((x, y), (x + width, y), line="accent", width=3.6, cap="butt")


@picture("OverviewView")
def overview(d):
    d.rect(5, 7, 34, 30, fill="paper", line="ink")
    for y, strips in ((12.5, ((8, 12, "voice1"), (24, 12, "voice1"))), (19, ((8, 20, "voice2"),)),
                      (25.5, ((15, 21, "voice3"),)), (32, ((8, 8, "voice4"), (20, 9, "voice4")))):
        for x, width, colour in strips:
            d.line((x, y), (x + width, y), line=colour, width=4, cap="butt")


@picture("EventListView")
def event_list(d):
    d.rect(5, 7, 34, 30, fill="paper", line="ink")
    note(d, 12, 21, 3.4, "accent")
    for n, y in enumerate((13, 19, 25, 31)):
        d.line((20, y), (35, y), width=2)
        if n > 1:
            d.line((9, y), (15, y), line="accent", width=2)


@picture("ProgramChange")
def program(d):
    keyboard(d, 4, 20, 36, 17, 6)
    d.path("M13 15A10 8 0 0 1 30 11", line="accent", width=3, cap="butt").head(33, 17, 75, 8, "accent")


@picture("AutomaticDrumTrack")
def drum(d):
    d.path("M7 19V31A15 6.5 0 0 0 37 31V19", fill="soft", line="ink", width=2)
    d.line((12, 23.5), (17, 36.5), (22, 25.5), (27, 36.5), (32, 23.5), width=1.5, line="paper")
    d.ellipse(22, 19, 15, 6.5, fill="paper", line="ink", width=2)
    d.line((8, 4), (19, 18), line="accent", width=2.6).line((37, 4), (26, 18), line="accent", width=2.6)


@picture("InstrumentEditor")
def instrument_editor(d):
    keyboard(d, 4, 24, 36, 15, 6)
    d.line((22, 24), (22, 17), width=2.6)
    d.path("M15 9H29V13Q29 17.5 22 17.5Q15 17.5 15 13Z", fill="accent", line="ink", width=1.8)
    d.line((18.5, 9), (18.5, 4), width=2.6).line((25.5, 9), (25.5, 4), width=2.6)


# ---- Parts of controls. The console paints no face behind its buttons: these bring their own.

@picture(647965, size=(15, 45))
def scroll_left(d):
    triangle(d, 11, 22.5, -7, 12)


@picture(647966, size=(15, 45))
def scroll_right(d):
    triangle(d, 4, 22.5, 7, 12)


@picture(647967, size=(8, 6))
def drop_down(d):
    d.shape((0.5, 1), (7.5, 1), (4, 5.5), fill="ink")


@picture(647968, size=(16, 16))
def check_box(d):
    d.rect(2, 2, 12, 12, fill="box", line="soft", border=1.4, radius=2)
    d.line((4.5, 8), (7, 10.8), (11.6, 5.2), line="tick", width=2)


@picture(647970, size=(26, 18))
def header_button(d):
    d.rect(1, 1, 24, 16, fill="plate", line="soft", border=1.2, radius=2)
    d.shape((9, 7), (17, 7), (13, 12), fill="ink")


def console_key(draw):
    def face(d):
        d.rect(1, 1, 28, 28, fill="plate", line="soft", border=1.2, radius=4)
        draw(d)
    return face


@picture(647971, size=(30, 30))
@console_key
def console_rewind(d):
    d.rect(7, 9, 2.8, 12, fill="ink")
    triangle(d, 22, 15, -11, 12)


@picture(647972, size=(30, 30))
@console_key
def console_stop(d):
    d.rect(9.5, 9.5, 11, 11, fill="ink")


@picture(647973, size=(30, 30))
@console_key
def console_play(d):
    triangle(d, 10.5, 15, 11, 13)
