"""Single images with a number or a path of their own: faders, window buttons, logos and other parts of windows."""

import math

from drawing import SCHEMES

_images = []


def image(path, size, number=None, scheme=("light", 0)):
    """The function draws the file ":/icons/" + path, which is also found by its number."""
    def keep(draw):
        _images.append((path, size, number, SCHEMES[scheme[0]][scheme[1]], draw))
        return draw
    return keep


def all_images():
    """(path under :/icons/, size, number or None, colours, function that draws it)."""
    return _images


# ---- Faders: a groove, and a knob in four states, for either theme

def tempo_groove(d):
    """The knob springs back to the middle, which is marked."""
    middle = d.height / 2
    for n in range(9):
        x = 14.5 + n * (d.width - 29) / 8
        d.line((x, 3 if n == 4 else 6), (x, d.height - (3 if n == 4 else 6)), line="soft", width=1.6 if n == 4 else 1)
    d.line((6, middle), (d.width - 6, middle), line="ink", width=3)


def position_groove(d):
    d.line((3, d.height / 2), (d.width - 3, d.height / 2), line="soft", width=4)


def console_groove(d):
    d.line((3, d.height / 2), (d.width - 3, d.height / 2), line="ink", width=3)


def knob(d):
    d.rect(2, 2, d.width - 4, d.height - 4, fill="plate", line="ink", border=1.4, radius=3)
    d.line((d.width / 2, 5), (d.width / 2, d.height - 5), line="accent", width=2)


def round_knob(d):
    d.ellipse(d.width / 2, d.height / 2, d.width / 2 - 1.5, fill="accent", line="ink", width=1.2)


# groove, groove disabled, knob, knob under the mouse, knob pressed, knob disabled
for _name, _groove, _groove_size, _knob, _knob_size, _numbers in (
        ("tempo", tempo_groove, (120, 26), knob, (29, 20),
         dict(light=(668, 669, 670, 671, 64249, 672), dark=(647952, 647953, 647942, 647944, 647943, 647945))),
        ("position", position_groove, (180, 14), round_knob, (14, 14),
         dict(light=(64717, 64718, 64713, 64714, 64716, 64715), dark=(647950, 647951, 647946, 647949, 647947, 647948))),
        ("console", console_groove, (90, 20), None, None, dict(light=(761,), dark=(647941,)))):
    for _theme, _ids in _numbers.items():
        for _part, _number in enumerate(_ids):
            _state = (0, 3, 0, 1, 2, 3)[_part]
            _what = "groove" if _part < 2 else "knob"
            image(f"faders/{_name}_{_what}_{_theme}{_state}.svg", _groove_size if _part < 2 else _knob_size, _number,
                  (_theme, _state))(_groove if _part < 2 else _knob)


# ---- Buttons in the title bar of document windows. The dark theme gives another colour to those of the normal state

def title_button(draw, background, colour):
    def button(d):
        if background:
            d.rect(0, 0, 30, 28, fill=background)
        draw(d, colour)
    return button


def minimize(d, colour):
    d.line((10, 18), (20, 18), line=colour, width=1.8)


def maximize(d, colour):
    d.rect(10, 9, 10, 10, line=colour, border=1.6)


def restore(d, colour):
    d.line((12, 11), (12, 8), (21, 8), (21, 17), (18, 17), line=colour, width=1.6)
    d.rect(9, 11, 9, 9, line=colour, border=1.6)


def close(d, colour):
    d.line((10, 9), (20, 19), line=colour, width=1.8).line((20, 9), (10, 19), line=colour, width=1.8)


for _name, _draw, _numbers in (("minimize", minimize, (64733, 64736, 64734)), ("maximize", maximize, (64737, 64740, 64738)),
                               ("close", close, (64741, 64744, 64742)), ("restore", restore, (64745, 64748, 64746))):
    _face = "warm" if _name == "close" else "plate"
    for _state, _number, _background, _colour in (("normal", _numbers[0], None, "ink"),
                                                  ("over", _numbers[1], _face, "paper" if _face == "warm" else "ink"),
                                                  ("down", _numbers[2], "accent", "paper")):
        image(f"sub_window/{_name}_window_{_state}.svg", (30, 28), _number,
              ("light", 1 if _state == "over" else 0))(title_button(_draw, _background, _colour))


# ---- The task window

def small_cross(colour):
    def draw(d):
        d.line((4, 4), (12, 12), line=colour, width=2).line((12, 4), (4, 12), line=colour, width=2)
    return draw


image("task_window/close_normal.svg", (16, 16), 64245)(small_cross("paper"))
image("task_window/close_down.svg", (16, 16), 64246)(small_cross("soft"))
image("task_window/close_over.svg", (16, 16), 64247, ("light", 2))(small_cross("accent"))


@image("task_window/TaskWindowTitleBar.svg", (658, 77))
def task_window_bar(d):
    d.rect(0, 0, d.width, d.height, fill="accent")
    for n in range(5):
        y = 22 + 8 * n
        d.path(f"M0 {y}C{d.width * 0.3} {y - 26} {d.width * 0.6} {y + 30} {d.width} {y - 6}", line="#3a92d4", width=1.1)


@image("task_window/TaskWindowLogo.svg", (658, 77))
def task_window_logo(d):
    logo_mark(d, 44, 38.5, 50, flag="#ffe08a")
    d.text("Vexmora", 148, 50, 34, "LiberationSans-Bold", "paper")


# ---- The program's mark: a V whose right arm is the stem of a note

def logo_mark(d, x, y, size, colour="#ffffff", flag="#ffffff"):
    """Drawn in a square of the size around the middle."""
    def place(px, py):
        return x + (px - 50) * size / 100, y + (py - 50) * size / 100

    d.line(place(11, 10), place(36, 80), line=colour, width=size * 0.12, cap="butt")
    d.line(place(36, 80), place(67, 8), line=colour, width=size * 0.1, cap="butt")
    d.path("M{:.2f} {:.2f}C{:.2f} {:.2f} {:.2f} {:.2f} {:.2f} {:.2f}C{:.2f} {:.2f} {:.2f} {:.2f} {:.2f} {:.2f}Z".format(
        *place(71.6, 10), *place(73, 34), *place(102, 36), *place(86, 70), *place(91, 50), *place(76, 43), *place(58.4, 40)),
        fill=flag)
    along, across, tilt = size * 0.165, size * 0.12, math.radians(-22)
    hx, hy = place(33, 82)
    ends = [f"{hx + side * along * math.cos(tilt):.2f} {hy + side * along * math.sin(tilt):.2f}" for side in (-1, 1)]
    turn = f"A{along:.2f} {across:.2f} -22 1 1 "
    d.path(f"M{ends[0]}{turn}{ends[1]}{turn}{ends[0]}Z", fill=colour)


def logo(d):
    d.rect(0, 0, d.width, d.height, fill="#0b74c3", radius=d.width * 0.18)
    logo_mark(d, d.width * 0.5, d.height * 0.5, d.width * 0.82, flag="#ffe08a")


@image("other/maker_logo.svg", (210, 48))
def maker_logo(d):
    """In the About box, below the banner."""
    d.rect(0, 0, 48, 48, fill="#0b74c3", radius=9)
    logo_mark(d, 24, 24, 39, flag="#ffe08a")
    d.text("Vexmora", 132, 35, 34, "LiberationSans-Bold", "#0b74c3")


# ---- The signs of message boxes, for both themes

def round_sign(colour, character):
    def draw(d):
        d.ellipse(24, 24, 22, fill=colour)
        d.text(character, 24, 35, 31, "LiberationSans-Bold", "#ffffff")
    return draw


image("messages/information.svg", (48, 48))(round_sign("#0b74c3", "i"))
image("messages/question.svg", (48, 48))(round_sign("#0b74c3", "?"))
image("messages/error.svg", (48, 48))(round_sign("#c8371f", "!"))


@image("messages/warning.svg", (48, 48))
def warning_sign(d):
    d.shape((24, 6), (44, 41), (4, 41), fill="#f2b705", line="#f2b705", width=5)
    d.text("!", 24, 38, 28, "LiberationSans-Bold", "#3a393a")


# ---- Single pictures

@image("other/kara_ball.svg", (32, 32), 267)
def karaoke_ball(d):
    d.ellipse(16, 16, 14, fill="warm", line="ink", width=1.5)
    d.path("M8 13Q9 7 15 6", line="paper", width=2.6)


def filled(*points):
    def shape(colour):
        return lambda d: d.shape(*points, fill=colour)
    return shape


# In the corner of a tool button: "down" also stands on buttons that are disabled, so it must show on both faces.
_expand, _menu = filled((6, 0), (6, 6), (0, 6)), filled((0.5, 4.5), (3, 0.5), (5.5, 4.5))
image("palettes/expandArrow_up.svg", (6, 6))(_expand("ink"))
image("palettes/expandArrow_down.svg", (6, 6))(_expand("#b4c3ce"))
for _name, _colour in (("up", "ink"), ("over", "accent"), ("down", "#085590"), ("grey", "#b0b0b0")):
    image(f"midiconsole/arrow_{_name}.svg", (6, 5))(_menu(_colour))


@image("other/relinkVisibilityLine.svg", (16, 16))
@image("other/systemVisibilityLine.svg", (16, 16))
def visibility_line(d):
    """From the column of check boxes above to the label at the right."""
    d.line((5, 0), (5, 8), (15, 8), line="soft", width=1.4, cap="butt")


# ---- Pictures that must be made of pixels; tools/pictures turns them into the files under resources/pictures

def banner(subtitle, size):
    def draw(d):
        d.rect(0, 0, d.width, d.height, fill="#0b74c3")
        for n in range(5):
            y = d.height * 0.5 + n * d.height * 0.05
            d.path(f"M0 {y}C{d.width * 0.3} {y - d.height * 0.3} {d.width * 0.6} {y + d.height * 0.3} {d.width} "
                   f"{y - d.height * 0.1}", line="#3a92d4", width=1.6)
        unit = min(d.width / 6, d.height / 2)
        logo_mark(d, unit * 1.05, d.height * 0.42, unit * 1.3, flag="#ffe08a")
        middle = (d.width + unit * 1.4) / 2
        d.text("Vexmora 64", middle, d.height * 0.44, unit * 0.62, "LiberationSans-Bold", "#ffffff")
        d.text("Folio Edition", middle, d.height * 0.44 + unit * 0.42, unit * 0.3, "LiberationSans-Regular", "#ffe08a")
        d.text(subtitle, d.width / 2, d.height * 0.9, unit * 0.2, "LiberationSans-Regular", "#ffffff")
    return size, draw


def sun(bright):
    def draw(d):
        for n in range(8):
            angle = math.radians(45 * n)
            d.line((8 + 5.4 * math.cos(angle), 8 + 5.4 * math.sin(angle)), (8 + 7 * math.cos(angle), 8 + 7 * math.sin(angle)),
                   line="ink" if bright else "soft", width=1.3)
        d.ellipse(8, 8, 3.5, fill="#f2b705" if bright else "ink", line="ink", width=1)
    return (16, 16), draw


ENGLISH, GERMAN = "From the printed page to playing music", "Vom gedruckten Blatt zur klingenden Musik"
PIXEL_PICTURES = {
    "logo/VX64_Window_Logo.tif": ((256, 256), logo),
    "icons/sub_window/VX64_logo.tif": ((32, 32), logo),
    "logo/VX64_Folio_banner_eng.png": banner(ENGLISH, (480, 150)),
    "logo/VX64_Folio_banner_ger.png": banner(GERMAN, (480, 150)),
    "splash/FolioSplash_eng.png": banner(ENGLISH, (640, 340)),
    "splash/FolioSplash_ger.png": banner(GERMAN, (640, 340)),
    "icons/other/BRIGHTNS.PNG": sun(True),
    "icons/other/DARKNESS.PNG": sun(False),
}


# ---- Cursors of the tools that are no palette symbols, 32 x 32 with the point that clicks

def big_pointer(d, x=1, y=1, fill="#ffffff"):
    points = ((0, 0), (0, 16), (3.8, 12.6), (6.4, 18.6), (9.2, 17.4), (6.6, 11.6), (11.6, 11.2))
    d.shape(*((x + px, y + py) for px, py in points), fill=fill, line="#000000", width=1.2)


def pencil(d):
    d.shape((2, 30), (4, 23), (22, 5), (27, 10), (9, 28), fill="#f2b705", line="#000000", width=1.3)
    d.shape((2, 30), (3, 26.5), (5.5, 29), fill="#000000")


def fine_cross(d):
    for start, end in (((16, 3), (16, 13)), ((16, 19), (16, 29)), ((3, 16), (13, 16)), ((19, 16), (29, 16))):
        d.line(start, end, line="#000000", width=1.4, cap="butt")
    d.ellipse(16, 16, 0.9, fill="#000000")


def open_hand(d):
    d.path("M11 28L5 19Q3.6 16.4 5.6 15.6Q7.2 15 8.6 17L10 19V7.4Q10 5.4 11.7 5.4Q13.4 5.4 13.4 7.4V14V5.2Q13.4 3.2 15.2 3.2"
           "Q17 3.2 17 5.2V14V6.4Q17 4.6 18.7 4.6Q20.4 4.6 20.4 6.4V15V9.6Q20.4 8 22 8Q23.7 8 23.7 9.6V20Q23.7 24 21.4 28Z",
           fill="#ffffff", line="#000000", width=1.3)


def closed_hand(d):
    d.path("M11 28L6.4 20Q5 17 7 16L10 15V12.4Q10 10.6 11.7 10.6Q13.4 10.6 13.4 12V11.2Q13.4 9.4 15.2 9.4Q17 9.4 17 11.2V11.6"
           "Q17 10 18.7 10Q20.4 10 20.4 11.8V12.6Q20.4 11.4 22 11.4Q23.7 11.4 23.7 13.2V20Q23.7 24 21.4 28Z",
           fill="#ffffff", line="#000000", width=1.3)
    for x in (13.4, 17, 20.4):
        d.line((x, 12), (x, 16), line="#000000", width=1.1)


def paste(d):
    big_pointer(d)
    d.rect(14, 14, 14, 16, fill="#f2e3c0", line="#000000", border=1.2)
    d.rect(18, 12, 6, 4, fill="#9a9a9a", line="#000000", border=1)
    for y in (20, 23, 26):
        d.line((17, y), (25, y), line="#000000", width=1)


def nudge(d):
    d.ellipse(16, 16, 3, line="#000000", width=1.4)
    for x, y, angle in ((16, 2, -90), (16, 30, 90), (2, 16, 180), (30, 16, 0)):
        d.line((x, y), (16 + (x - 16) * 0.3, 16 + (y - 16) * 0.3), line="#000000", width=1.6, cap="butt")
        d.head(x, y, angle, 5, "#000000")


def select(d):
    big_pointer(d)
    d.rect(14, 18, 15, 11, line="#0b74c3", border=1.5, dash="2.6 2")


def delete(d):
    big_pointer(d)
    d.line((17, 19), (27, 29), line="#c8371f", width=3).line((27, 19), (17, 29), line="#c8371f", width=3)


def zoom(d):
    d.line((19, 19), (28, 28), line="#000000", width=4)
    d.ellipse(12, 12, 8.6, fill="#ffffff", line="#000000", width=1.8)
    d.line((8, 12), (16, 12), line="#0b74c3", width=2).line((12, 8), (12, 16), line="#0b74c3", width=2)


def hidden(d):
    big_pointer(d)
    d.path("M12 24Q20.5 15 29 24Q20.5 33 12 24Z", fill="#ffffff", line="#000000", width=1.3)
    d.ellipse(20.5, 24, 2.6, fill="#0b74c3")


def no_symbol(d):
    big_pointer(d)
    d.path("M16 18.5Q16 13.5 21 13.5Q26 13.5 26 18Q26 20.6 23.4 22Q21 23.4 21 26", line="#0b74c3", width=2.6)
    d.ellipse(21, 29.8, 1.7, fill="#0b74c3")


def delete_accent(d):
    big_pointer(d)
    d.line((14, 17), (27, 21), (14, 25), line="#000000", width=2)
    d.line((24, 24), (30, 30), line="#c8371f", width=2.4).line((30, 24), (24, 30), line="#c8371f", width=2.4)


def deleting_pointer(d):
    """Of a palette tool: the symbol stands below the cross."""
    big_pointer(d)
    d.line((16, 2), (22, 8), line="#c8371f", width=2.6).line((22, 2), (16, 8), line="#c8371f", width=2.6)


TOOL_POINTERS = {"cursors/pointer.svg": big_pointer, "cursors/pointer_deleting.svg": deleting_pointer}

CURSORS = {  # file -> (drawing, point that clicks)
    "165_paste": (paste, (1, 1)), "212_nudge": (nudge, (16, 16)), "221_draw": (pencil, (2, 30)),
    "292_image_tool": (fine_cross, (16, 16)), "342_hand": (open_hand, (14, 16)), "343_hand_closed": (closed_hand, (14, 16)),
    "344_no_symbol": (no_symbol, (1, 1)),
    "19353_select": (select, (1, 1)), "20602_delete": (delete, (1, 1)), "20603_zoom": (zoom, (12, 12)),
    "20607_hidden_symbols": (hidden, (1, 1)), "palettes/1AAccent_del": (delete_accent, (1, 1)),
}
