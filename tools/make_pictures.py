#!/usr/bin/env python3
"""Draws the pictures of the program and lists them in a C++ table.

    make_pictures.py make RESOURCES OUTPUT     writes pictures/ with pictures.qrc and the list pictures.tsv, and
                                               Resources/PictureData.cpp
    make_pictures.py pixels RESOURCES OUTPUT   writes the drawings of the pictures that are kept as pixels

The drawings are described in resources/drawings. A picture of a command is made eight times:
light and dark theme; normal, under the mouse, pressed, disabled.
"""

import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parents[1] / "resources/drawings"))

import notation  # noqa: E402
import parts  # noqa: E402
import tools  # noqa: E402
from drawing import SCHEMES, STATES, Drawing  # noqa: E402

FIRST_STATE_IMAGE = 0x200000  # the images of commands are numbered from here on, eight to a drawing

POINTER = (24, 24)

# The cursor of a palette tool has the number of its command, plus these.
DELETING = 512
STEM_DOWN = 2048
BEAMS = (("right", 768), ("left right", 832), ("left", 896))


def svg(draw, size, colours=SCHEMES["light"][0]):
    drawing = Drawing(*size)
    draw(drawing)
    return drawing.svg(colours)


class Pictures:
    """All pictures by their numbers, and the files that hold them."""

    def __init__(self, resources):
        lines = (resources / "commands.tsv").read_text(encoding="utf-8").split("\n")
        self.commands = {name: int(command) for command, name in (line.split("\t") for line in lines[1:] if line)}
        self.files = {}  # path below ":/" -> text of the drawing, or the file that is there already
        self.images = {}  # number -> path
        self.sets = {}  # command or set -> (number of the first of eight images, the same of the square drawing or 0)
        self.cursor_files = {}  # number -> path
        self.cursor_symbols = {}  # number -> (path, whether it deletes)
        for name, size, draw in tools.all_pictures():
            self.add_set(name, self.add_states(name, size, draw), 0)
        for name, size, draw in notation.all_symbols():
            name = "Palette" + name
            own = self.add_states(name, size, draw)
            square = own if size == notation.SQUARE else self.add_states(name + "_square", notation.SQUARE, draw)
            command = self.add_set(name, own, 0 if square == own else square)
            self.add_cursors(command, self.images[square])
        self.add_note_cursors()
        for path, size, number, colours, draw in parts.all_images():
            self.files["icons/" + path] = svg(draw, size, colours)
            if number:
                self.images[number] = "icons/" + path
        for path, draw in parts.TOOL_POINTERS.items():
            self.files[path] = svg(draw, POINTER)
        for path in sorted((resources / "pictures").rglob("*")):
            if path.is_file():
                name = path.relative_to(resources / "pictures").as_posix()
                self.files[name] = path
                if path.suffix == ".cur" and path.stem.partition("_")[0].isdigit():
                    self.cursor_files[int(path.stem.partition("_")[0])] = name
        self.cursor_files[self.commands["PaletteAccent"] + DELETING] = "cursors/palettes/1AAccent_del.cur"

    def add_set(self, name, first, first_square):
        """Of a command by its name, or of a set by its number."""
        if isinstance(name, str) and name not in self.commands:
            sys.exit(f"error: {name} is drawn, but resources/commands.tsv has no such command")
        number = self.commands[name] if isinstance(name, str) else name
        if number in self.sets:
            sys.exit(f"error: {name} is drawn twice")
        self.sets[number] = (first, first_square)
        return number

    def add_states(self, name, size, draw):
        first = FIRST_STATE_IMAGE + 8 * (len(self.images) // 8)
        drawing = Drawing(*size)
        draw(drawing)
        for theme, schemes in enumerate(SCHEMES.items()):
            for state, colours in enumerate(schemes[1]):
                path = f"icons/{schemes[0]}/{name}_{STATES[state]}.svg"
                self.files[path] = drawing.svg(colours)
                self.images[first + 4 * theme + state] = path
        return first

    def add_cursors(self, command, path):
        self.cursor_symbols[command] = (path, False)
        self.cursor_symbols[command + DELETING] = (path, True)

    def add_note_cursors(self):
        """Notes have more cursors than the one of their button: with the stem down, and with beams."""
        for value in notation.VALUES[1:]:
            command = self.commands["PaletteNote" + value]
            plain = self.cursor_symbols[command][0]
            beams = (("", 0),) + (BEAMS if notation.VALUES.index(value) > 2 else ())
            for beam, offset in beams:
                for down in (False, True):
                    if not beam and not down:
                        continue
                    path = f"cursors/Note{value}_{beam.replace(' ', '_') or 'flag'}_{'down' if down else 'up'}.svg"
                    self.files[path] = svg(notation.note(value, down=down, beams=beam or None), notation.SQUARE)
                    self.cursor_symbols[command + offset + (STEM_DOWN if down else 0)] = (path, False)
                if beam:
                    self.cursor_symbols[command + offset + DELETING] = (plain, True)


def write_if_changed(path, content):
    """True when the file was not there or held something else; an unchanged one keeps its time."""
    if path.exists() and path.read_text(encoding="utf-8") == content:
        return False
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(content, encoding="utf-8")
    return True


def picture_data(pictures):
    def table(kind, name, count, rows):
        body = "".join(f"    {{{', '.join(map(str, row))}}},\n" for row in rows)
        return f"const {kind} {name}[] = {{\n{body}}};\nconst size_t {count} = std::size({name});\n"

    def quoted(path):
        return f'":/{path}"'

    return "\n".join((
        "// Made by make_pictures.py.", '#include "Resources/ResourceData.h"', "", "namespace vx::resources {", "",
        table("PictureRow", "commandPictures", "commandPictureCount",
              ((number, *sets) for number, sets in sorted(pictures.sets.items()))),
        table("PathRow", "imagePaths", "imagePathCount",
              ((number, quoted(path)) for number, path in sorted(pictures.images.items()))),
        table("PathRow", "cursorPaths", "cursorPathCount",
              ((number, quoted(path)) for number, path in sorted(pictures.cursor_files.items()))),
        table("CursorRow", "toolCursors", "toolCursorCount",
              ((number, quoted(path), str(deletes).lower())
               for number, (path, deletes) in sorted(pictures.cursor_symbols.items()))),
        "} // namespace vx::resources", ""))


def listed(pictures):
    """What there is, for the check of the ids that the sources use."""
    return "".join([f"image\t{number}\n" for number in sorted(pictures.sets.keys() | pictures.images.keys())]
                   + [f"cursor\t{number}\n" for number in sorted(pictures.cursor_files.keys() | pictures.cursor_symbols)]
                   + [f"file\t{path}\n" for path in sorted(pictures.files)])


def make(resources, output):
    pictures = Pictures(resources)
    listing = ["<RCC>\n    <qresource>\n"]
    for path, content in sorted(pictures.files.items()):
        if isinstance(content, str):
            write_if_changed(output / "pictures" / path, content)
            content = output / "pictures" / path
        listing.append(f'        <file alias="{path}">{content.resolve()}</file>\n')
    listing.append("    </qresource>\n</RCC>\n")
    # The list is what the next step of the build looks at: its time tells that a picture has changed.
    (output / "pictures/pictures.qrc").write_text("".join(listing), encoding="utf-8")
    write_if_changed(output / "Resources/PictureData.cpp", picture_data(pictures))
    write_if_changed(output / "pictures/pictures.tsv", listed(pictures))


def main():
    action, resources, output = sys.argv[1], Path(sys.argv[2]), Path(sys.argv[3])
    if action == "make":
        make(resources, output)
    else:
        for path, (size, draw) in parts.PIXEL_PICTURES.items():
            write_if_changed(output / (path + ".svg"), svg(draw, size))
        for name, (draw, (x, y)) in parts.CURSORS.items():
            write_if_changed(output / f"cursors/{name}.cur@{x},{y}.svg", svg(draw, (32, 32)))


if __name__ == "__main__":
    main()
