"""The plain style of all pictures: lines, filled shapes and characters in a few colours that the theme decides."""

import math
from pathlib import Path

from outlines import Font

FONTS = Path(__file__).resolve().parents[1] / "fonts"

# What the colours of a drawing become, for each column of the table of command pictures:
# light theme, then dark theme; each normal, under the mouse, pressed or checked, disabled.
# "plate" is the face of a button that paints no face of its own.
STATES = ("normal", "over", "down", "grey")
SCHEMES = {
    "light": (
        dict(ink="#3a393a", soft="#9a9a9a", paper="#ffffff", accent="#0b74c3", warm="#c8371f", plate="#e0e0e0"),
        dict(ink="#1a1a1a", soft="#808080", paper="#ffffff", accent="#085590", warm="#a52a15", plate="#c4c4c4"),
        dict(ink="#ffffff", soft="#a9cfea", paper="#3a92d4", accent="#ffe08a", warm="#ffc3b5", plate="#0b74c3"),
        dict(ink="#b0b0b0", soft="#cacaca", paper="#f4f4f4", accent="#bcbcbc", warm="#bcbcbc", plate="#ececec"),
    ),
    "dark": (
        dict(ink="#dddddd", soft="#8f8f8f", paper="#505050", accent="#5aaeea", warm="#f0806a", plate="#525252"),
        dict(ink="#ffffff", soft="#a8a8a8", paper="#5c5c5c", accent="#86c8f7", warm="#ff9d8a", plate="#6a6a6a"),
        dict(ink="#7cc4f8", soft="#4f7d9e", paper="#2f3f4c", accent="#ffe08a", warm="#ffb3a3", plate="#0b5a96"),
        dict(ink="#777777", soft="#5c5c5c", paper="#424242", accent="#6a6a6a", warm="#6a6a6a", plate="#404040"),
    ),
}

# The voices of a staff are told apart by colour: 1 to 4, as they are in the score.
VOICES = {
    "light": (("#3a393a", "#cc0000", "#009900", "#0000cc"), ("#1a1a1a", "#cc0000", "#009900", "#0000cc"),
              ("#ffffff", "#ffb8b8", "#b4ffb4", "#ccd8ff"), ("#b0b0b0",) * 4),
    "dark": (("#dddddd", "#ff6b6b", "#5fdc5f", "#8fa4ff"), ("#ffffff", "#ff8a8a", "#7ff07f", "#a9baff"),
             ("#ffffff", "#ff8a8a", "#7ff07f", "#a9baff"), ("#777777",) * 4),
}
for _theme, _states in VOICES.items():
    for _scheme, _colours in zip(SCHEMES[_theme], _states):
        _scheme.update({f"voice{n}": colour for n, colour in enumerate(_colours, 1)})

# A check box is filled, and its tick shows, only when it is checked.
for _states in SCHEMES.values():
    for _state, _scheme in enumerate(_states):
        _scheme["box"] = _scheme["plate" if _state == 2 else "paper"]
        _scheme["tick"] = _scheme["ink" if _state == 2 else "paper"]

_fonts = {}


def font(name):
    if name not in _fonts:
        _fonts[name] = Font(FONTS / f"{name}.ttf")
    return _fonts[name]


def paint(colour):
    """A colour of the theme by its name, or a fixed one (#rrggbb)."""
    return "none" if not colour else colour if colour.startswith("#") else "@" + colour


def number(value):
    return f"{value:.2f}".rstrip("0").rstrip(".")


class Drawing:
    """A picture of a certain size in pixels; y runs down. Colours are named by their part: ink, soft, accent..."""

    def __init__(self, width, height):
        self.width, self.height = width, height
        self.elements = []

    def svg(self, colours):
        body = "".join(self.elements)
        for name, colour in colours.items():
            body = body.replace("@" + name, colour)
        return (f'<svg xmlns="http://www.w3.org/2000/svg" width="{number(self.width)}" height="{number(self.height)}"'
                f' viewBox="0 0 {number(self.width)} {number(self.height)}">{body}</svg>')

    # Shapes

    def path(self, data, fill=None, line=None, width=2, dash=None, cap="round"):
        style = f' fill="{paint(fill)}"'
        if line:
            style += f' stroke="{paint(line)}" stroke-width="{number(width)}" stroke-linejoin="round" stroke-linecap="{cap}"'
        if dash:
            style += f' stroke-dasharray="{dash}"'
        self.elements.append(f'<path d="{data}"{style}/>')
        return self

    def line(self, *points, line="ink", width=2, fill=None, closed=False, dash=None, cap="round"):
        data = "M" + "L".join(f"{number(x)} {number(y)}" for x, y in points) + ("Z" if closed else "")
        return self.path(data, fill, line, width, dash, cap)

    def shape(self, *points, fill="ink", line=None, width=1):
        return self.line(*points, line=line, fill=fill, closed=True, width=width)

    def rect(self, x, y, width, height, fill=None, line=None, border=2, dash=None, radius=0):
        if not radius:
            points = ((x, y), (x + width, y), (x + width, y + height), (x, y + height))
            return self.line(*points, line=line, width=border, fill=fill, closed=True, dash=dash)
        r = radius
        data = (f"M{x + r} {y}H{x + width - r}A{r} {r} 0 0 1 {x + width} {y + r}V{y + height - r}"
                f"A{r} {r} 0 0 1 {x + width - r} {y + height}H{x + r}A{r} {r} 0 0 1 {x} {y + height - r}"
                f"V{y + r}A{r} {r} 0 0 1 {x + r} {y}Z")
        return self.path(data, fill, line, border, dash)

    def ellipse(self, x, y, rx, ry=None, fill=None, line=None, width=2):
        ry = rx if ry is None else ry
        data = (f"M{number(x - rx)} {number(y)}A{number(rx)} {number(ry)} 0 1 1 {number(x + rx)} {number(y)}"
                f"A{number(rx)} {number(ry)} 0 1 1 {number(x - rx)} {number(y)}Z")
        return self.path(data, fill, line, width)

    def arc(self, x, y, radius, start, end, line="ink", width=2):
        """Clockwise from one angle to another, in degrees from three o'clock on."""
        (x1, y1), (x2, y2) = ((x + radius * math.cos(math.radians(angle)), y + radius * math.sin(math.radians(angle)))
                              for angle in (start, end))
        large = int((end - start) % 360 > 180)
        return self.path(f"M{number(x1)} {number(y1)}A{radius} {radius} 0 {large} 1 {number(x2)} {number(y2)}",
                         line=line, width=width)

    def head(self, x, y, angle, size=5, fill="ink"):
        """The head of an arrow; its tip is at the point, `angle` is where it points to (0: right, 90: down)."""
        across, along = math.radians(angle + 90), math.radians(angle)
        back = x - 1.1 * size * math.cos(along), y - 1.1 * size * math.sin(along)
        side = 0.75 * size * math.cos(across), 0.75 * size * math.sin(across)
        return self.shape((x, y), (back[0] + side[0], back[1] + side[1]), (back[0] - side[0], back[1] - side[1]),
                          fill=fill)

    def arrow(self, start, end, colour="accent", width=2.5, size=6):
        angle = math.degrees(math.atan2(end[1] - start[1], end[0] - start[0]))
        back = (end[0] - size * 0.8 * math.cos(math.radians(angle)), end[1] - size * 0.8 * math.sin(math.radians(angle)))
        return self.line(start, back, line=colour, width=width, cap="butt").head(*end, angle, size, colour)

    # Characters

    def character(self, name, character, x, y, size, fill="ink"):
        """A character of a font with its baseline at the point; `size` is the font's height in pixels."""
        def place(point):
            return f"{number(x + point[0] * size)} {number(y - point[1] * size)}"

        data = ""
        for contour in font(name).contours(ord(character)):
            # Between two points off the curve lies one on it.
            points = []
            for n, point in enumerate(contour):
                before = contour[n - 1]
                if not point[2] and not before[2]:
                    points.append(((before[0] + point[0]) / 2, (before[1] + point[1]) / 2, True))
                points.append(point)
            first = next(n for n, point in enumerate(points) if point[2])
            points = points[first:] + points[:first + 1]
            data += "M" + place(points[0])
            n = 1
            while n < len(points):
                if points[n][2]:
                    data += "L" + place(points[n])
                    n += 1
                else:
                    data += "Q" + place(points[n]) + " " + place(points[n + 1])
                    n += 2
            data += "Z"
        return self.path(data, fill)

    def symbol(self, code, width, height, fill="ink", x=None, y=None):
        """A character of the music font whose ink fills a box as far as its shape allows; the box stands in the middle
        or around a point."""
        character = chr(0xF000 + code)
        points = [point for contour in font(Music.NAME).contours(ord(character)) for point in contour]
        (left, right), (bottom, top) = ((min(values), max(values)) for values in list(zip(*points))[:2])
        size = min(width / (right - left), height / (top - bottom))
        x, y = self.width / 2 if x is None else x, self.height / 2 if y is None else y
        return self.character(Music.NAME, character, x - (left + right) / 2 * size, y + (bottom + top) / 2 * size, size,
                              fill)

    def text_width(self, text, size, name="LiberationSerif-BoldItalic"):
        return sum(font(name).advance(ord(character)) for character in text) * size

    def text(self, text, x, y, size, name="LiberationSerif-BoldItalic", fill="ink", fit=None):
        """A text centred at x; not wider than `fit`."""
        width = self.text_width(text, size, name)
        if fit and width > fit:
            size, width = size * fit / width, fit
        x -= width / 2
        for character in text:
            if character != " ":
                self.character(name, character, x, y, size, fill)
            x += font(name).advance(ord(character)) * size
        return self


class Music:
    """Music on a drawing: places in staff spaces from an origin, with y running up."""

    EM = 440 / 75
    NAME = "Brevicor12"

    def __init__(self, drawing, x, y, space):
        self.drawing, self.x, self.y, self.space = drawing, x, y, space

    def point(self, x, y):
        return self.x + x * self.space, self.y - y * self.space

    def advance(self, code):
        return font(self.NAME).advance(0xF000 + code) * self.EM

    def put(self, code, x, y, colour="ink", scale=1, centred=False):
        if centred:
            x -= self.advance(code) * scale / 2
        self.drawing.character(self.NAME, chr(0xF000 + code), *self.point(x, y), self.space * self.EM * scale, colour)
        return self

    def line(self, *points, colour="ink", width=0.13, cap="butt"):
        self.drawing.line(*(self.point(*point) for point in points), line=colour, width=width * self.space, cap=cap)
        return self

    def staff(self, left, right, colour="soft", lines=range(-2, 3)):
        for line in lines:
            self.line((left, line), (right, line), colour=colour, width=1 / self.space)
        return self

    def stem_note(self, x, y, code=0x4D, flags=0, length=3.5, down=False, colour="ink", scale=1):
        """A note whose head is centred at the height y; its stem is `length` long."""
        self.put(code, x, y - 0.5 * scale, colour, scale)
        width = 0.13
        stem = x + width / 2 if down else x + self.advance(code) * scale - width / 2
        end = y - length if down else y + length
        self.line((stem, y + (-0.17 if down else 0.17) * scale), (stem, end), colour=colour)
        if flags:
            self.put((0x53 if down else 0x45) + flags, stem - width / 2, end - (0.5 if down else 3) * scale, colour, scale)
        return self

    def curve(self, start, end, height, thickness=0.3, colour="ink"):
        """A slur or tie from one point to another, bulging up by `height` (down when negative)."""
        (x1, y1), (x2, y2) = self.point(*start), self.point(*end)
        bulge, inner = height * 4 / 3 * self.space, (height - math.copysign(thickness, height)) * 4 / 3 * self.space
        dx = (x2 - x1) * 0.25
        numbers = [number(value) for value in (x1, y1, x1 + dx, y1 - bulge, x2 - dx, y2 - bulge, x2, y2,
                                               x2 - dx, y2 - inner, x1 + dx, y1 - inner, x1, y1)]
        self.drawing.path("M{} {}C{} {} {} {} {} {}C{} {} {} {} {} {}Z".format(*numbers), fill=colour, line=colour,
                          width=0.05 * self.space)
        return self
