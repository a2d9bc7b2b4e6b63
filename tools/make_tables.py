#!/usr/bin/env python3
"""Turns the text files under resources/ into C++ tables, and checks the ids that the sources use against them.

    make_tables.py make RESOURCES OUTPUT              writes Commands.h, SymbolCommands.h and ResourceData.cpp
    make_tables.py words RESOURCES FILE               writes all texts as a source from which lupdate takes them
    make_tables.py check RESOURCES SOURCE PICTURES    names every id and file of a picture that the sources use and no
                                                      table holds; PICTURES is the list that make_pictures.py writes

Whatever is doubled or missing is named with its file and line, and the build stops.
"""

import re
import sys
from pathlib import Path


class Problems:
    """Collects what is wrong, so that one run names everything."""

    def __init__(self):
        self.lines = []

    def add(self, place, text):
        self.lines.append(f"{place}: error: {text}")

    def stop_if_any(self):
        if self.lines:
            sys.exit("\n".join(self.lines))


def read_table(path, columns, problems, optional=0):
    """Rows of a tab-separated file with an id in front, by id; the first line names the columns. A row may end early by
    as many columns as are optional."""
    rows = {}
    for number, line in enumerate(path.read_text(encoding="utf-8").split("\n"), 1):
        if number == 1 or not line or line.startswith("#"):
            continue
        place = f"{path}:{number}"
        cells = line.split("\t")
        if not columns - optional <= len(cells) <= columns or not cells[0].isdigit():
            problems.add(place, f"expected an id and {columns - 1} more column(s)")
        elif int(cells[0]) in rows:
            problems.add(place, f"id {cells[0]} stands here a second time")
        else:
            rows[int(cells[0])] = cells[1:]
    return rows


def quoted(text):
    """A C++ string literal. The tables write a line break as \\n and a tab as \\t, as C++ does."""
    return '"' + text.replace('"', '\\"') + '"'


# ---- Menus

class MenuFile:
    """The blocks of menus.txt, with common parts put in; an item is (depth, kind, id, text)."""

    ITEM = re.compile(r"(?P<text>.+?)  \[(?P<command>\w+)\]$")

    def __init__(self, path, commands, problems):
        self.path, self.commands, self.problems = path, commands, problems
        self.bars, self.menus, self.parts = {}, {}, {}
        self.shared_uses = []
        target = []
        for number, line in enumerate(path.read_text(encoding="utf-8").split("\n"), 1):
            if not line.strip() or line.startswith("#"):
                continue
            place = f"{path}:{number}"
            if line.startswith(" "):
                indent = len(line) - len(line.lstrip(" "))
                if indent % 4:
                    problems.add(place, "lines are moved in by four blanks a step")
                target.append((place, indent // 4 - 1, line.strip(" ")))
            else:
                target = self.begin_block(place, line)
        self.bars = {bar: self.expand(lines) for bar, lines in self.bars.items()}
        self.menus = {menu: (title, self.expand(lines)) for menu, (title, lines) in self.menus.items()}
        for place, menu in self.shared_uses:
            if menu not in self.menus:
                problems.add(place, f"there is no shared menu {menu}")

    def begin_block(self, place, line):
        kind, _, rest = line.partition(" ")
        lines = []
        if kind == "bar" and all(word.isdigit() for word in rest.split()):
            for bar in map(int, rest.split()):
                self.claim(place, self.bars, bar, lines)
        elif kind == "menu" and rest.split(" ")[0].isdigit():
            menu, _, title = rest.partition(" ")
            self.claim(place, self.menus, int(menu), (title, lines))
        elif kind == "part":
            self.claim(place, self.parts, rest, lines)
        else:
            self.problems.add(place, f'"{line}" begins neither a bar nor a menu nor a part')
        return lines

    def claim(self, place, blocks, name, content):
        if name in blocks:
            self.problems.add(place, f'"{name}" stands here a second time')
        blocks[name] = content

    def expand(self, lines, deeper=0):
        items = []
        for place, depth, text in lines:
            depth += deeper
            item = self.ITEM.match(text)
            if text.startswith("use "):
                if text[4:] not in self.parts:
                    self.problems.add(place, f'there is no part "{text[4:]}"')
                items += self.expand(self.parts.get(text[4:], []), depth)
            elif set(text) == {"-"}:
                items.append((depth, "Separator", 0, ""))
            elif text.startswith("> "):
                self.shared_uses.append((place, int(text[2:])))
                items.append((depth, "Popup", int(text[2:]), ""))
            elif item:
                if item["command"] not in self.commands:
                    self.problems.add(place, f'commands.tsv has no command "{item["command"]}"')
                items.append((depth, "Command", self.commands.get(item["command"], 0), item["text"]))
            else:
                items.append((depth, "Popup", 0, text))
        return items


# ---- The tables, read whole

class Tables:
    def __init__(self, folder):
        problems = Problems()
        texts = read_table(folder / "texts.tsv", 3, problems, optional=1)
        self.texts = {i: cells[0] for i, cells in texts.items()}
        self.meanings = {i: cells[1] for i, cells in texts.items() if len(cells) > 1}
        self.commands = {}
        for command, (name,) in read_table(folder / "commands.tsv", 2, problems).items():
            if name in self.commands:
                problems.add(folder / "commands.tsv", f'two commands are called "{name}"')
            self.commands[name] = command
        menus = MenuFile(folder / "menus.txt", self.commands, problems)
        self.bars, self.menus = menus.bars, menus.menus
        problems.stop_if_any()


def write_if_changed(path, content):
    """An unchanged file keeps its time, so that nothing is compiled again for it."""
    path.parent.mkdir(parents=True, exist_ok=True)
    if not path.exists() or path.read_text(encoding="utf-8") != content:
        path.write_text(content, encoding="utf-8")


def command_header(tables, what, is_symbol):
    lines = ["// Made from resources/commands.tsv: add commands there.", "#pragma once", "",
             '#include "Resources/ResourceTables.h"', "",
             f"/// The numbers of {what}.", "namespace vx::commands {", ""]
    for name, command in sorted(tables.commands.items(), key=lambda item: item[1]):
        if name.startswith("Palette") != is_symbol:
            continue
        told = tables.texts.get(command, "").partition("\\n")[0].strip()
        lines.append(f"constexpr CommandId {name} = {command};" + (f" ///< {told}" if told else ""))
    return "\n".join(lines + ["", "} // namespace vx::commands", ""])


def resource_data(tables):
    lines = ["// Made from the text files under resources/.", '#include "Resources/ResourceData.h"', "",
             "namespace vx::resources {", "", "const TextRow texts[] = {"]
    for i, text in sorted(tables.texts.items()):
        meaning = quoted(tables.meanings[i]) if i in tables.meanings else "nullptr"
        lines.append(f"    {{{i}, {quoted(text)}, {meaning}}},")
    lines += ["};", "const size_t textCount = std::size(texts);", ""]

    items, blocks = [], {"menuBars": [], "sharedMenus": []}
    for bar, content in sorted(tables.bars.items()):
        blocks["menuBars"].append((bar, "", len(items), len(content)))
        items += content
    for menu, (title, content) in sorted(tables.menus.items()):
        blocks["sharedMenus"].append((menu, title, len(items), len(content)))
        items += content
    lines.append("const MenuRow menuRows[] = {")
    lines += [f"    {{{depth}, MenuItemKind::{kind}, {i}, {quoted(text)}}}," for depth, kind, i, text in items]
    lines.append("};")
    for name, rows in blocks.items():
        lines += ["", f"const MenuBlock {name}[] = {{"]
        lines += [f"    {{{i}, {quoted(title)}, {first}, {count}}}," for i, title, first, count in rows]
        lines += ["};", f"const size_t {name[:-1]}Count = std::size({name});"]
    return "\n".join(lines + ["", "} // namespace vx::resources", ""])


def words(tables, resources):
    """Every text that is shown, once, and the names of the drum patterns."""
    found = {(text, tables.meanings.get(i)) for i, text in tables.texts.items()}
    for title, items in tables.menus.values():
        found |= {(title, None)} | {(text, None) for *_, text in items}
    for items in tables.bars.values():
        found |= {(text, None) for *_, text in items}
    lines = []
    for text, meaning in sorted(found, key=str):
        if re.search("[A-Za-z]", re.sub(r"%\w|\\[ntr]", "", text)):
            lines.append(f'QT_TRANSLATE_NOOP3("QObject", {quoted(text)}, {quoted(meaning)}),' if meaning else
                         f'QT_TRANSLATE_NOOP("QObject", {quoted(text)}),')
    patterns = (resources / "drums/patterns.txt").read_text(encoding="utf-8")
    for name in re.findall(r"^(\w.*?) \| .* \| \d+$", patterns, re.M):
        lines.append(f'QT_TRANSLATE_NOOP("DrumPattern", {quoted(name)}),')
    return "\n".join(lines + [""])


# ---- The ids that the sources use

STANDARD_CURSORS = {*range(32512, 32517), *range(32640, 32652)}  # shapes that the windowing system draws

KINDS = r"(?:vx::)?(TextId|CommandId|MenuId|MenuBarId|ImageId|CursorId)"
CONSTANT = re.compile(rf"\b(?:constexpr|const)\s+{KINDS}\s+([^;()]*?);")
ENUMERATION = re.compile(rf"\benum\s+(?:class\s+)?\w*\s*:\s*{KINDS}\s*\{{(.*?)\}}", re.S)
CALLS = {"ResourceText": "TextId", "LoadById": "TextId", "FormatById": "TextId", "MessageBoxById": "TextId",
         "FormatStringById1": "TextId", "FormatStringById2": "TextId", "BeginOperation": "TextId", "EditLevel": "TextId",
         "FindMenuDefinition": "MenuId", "LoadMenuById": "MenuId", "LoadMenuBar": "MenuBarId",
         "SwitchMenuBar": "MenuBarId", "LoadCursorById": "CursorId"}
CALL = re.compile(rf"\b({'|'.join(CALLS)})(?:\s+\w+)?[({{](?:\w+,\s*)?(\d+)[,)}}]")
PICTURE_FILE = re.compile(r":/?((?:icons|cursors|logo|splash)/[\w/.-]+\.\w+)")
TEXT_OR_COMMENT = re.compile(r'"(?:\\.|[^"\\\n])*"|//[^\n]*|/\*.*?\*/', re.S)


def without_comments(source):
    """Comments become blanks; texts and line numbers stay."""
    return TEXT_OR_COMMENT.sub(lambda m: m[0] if m[0][0] == '"' else re.sub(r"[^\n]", " ", m[0]), source)


def used_ids(source):
    """(position, kind of id, name, id) of every id that a source writes as a plain number."""
    for declaration in list(CONSTANT.finditer(source)) + list(ENUMERATION.finditer(source)):
        previous = -1
        name = ""
        for constant in declaration[2].split(","):
            left, equals, right = (part.strip(" \t\n{}") for part in constant.partition("="))
            in_array = name.endswith("]") and not equals  # the further elements of an array
            name, value = (name, left) if in_array else (left, right)
            if not name:
                continue
            try:
                previous = int(value.rstrip("uU"), 0) if value else previous + 1
            except ValueError:
                continue
            yield declaration.start(), declaration[1], name, previous
    for call in CALL.finditer(source):
        yield call.start(), CALLS[call[1]], call[1], int(call[2])


def read_pictures(path):
    """What make_pictures.py has drawn: numbers of images and of cursors, and files."""
    drawn = {"image": set(), "cursor": set(), "file": set()}
    for line in path.read_text(encoding="utf-8").splitlines():
        kind, _, value = line.partition("\t")
        drawn[kind].add(value if kind == "file" else int(value))
    return drawn


def check_sources(tables, folder, pictures):
    problems = Problems()
    known = {"TextId": (tables.texts, "resources/texts.tsv"), "MenuId": (tables.menus, "resources/menus.txt"),
             "CommandId": (set(tables.commands.values()), "resources/commands.tsv"),
             "MenuBarId": (tables.bars, "resources/menus.txt"),
             "ImageId": (pictures["image"], "resources/drawings"),
             "CursorId": (pictures["cursor"] | STANDARD_CURSORS, "resources/drawings")}
    for path in sorted(folder.rglob("*")):
        if path.suffix not in (".h", ".cpp", ".ui"):
            continue
        source = without_comments(path.read_text(encoding="utf-8"))

        def place(position):
            return f"{path}:{source.count(chr(10), 0, position) + 1}"

        for position, kind, name, number in used_ids(source):
            table, file = known[kind]
            if number not in table:
                problems.add(place(position), f"{name} is {number}, but {file} has no such id")
        for file in PICTURE_FILE.finditer(source):
            if file[1] not in pictures["file"]:
                problems.add(place(file.start()), f"there is no picture {file[0]}")
    problems.stop_if_any()


def main():
    action, resources, where = sys.argv[1], Path(sys.argv[2]), Path(sys.argv[3])
    tables = Tables(resources)
    if action == "make":
        write_if_changed(where / "Resources/Commands.h", command_header(tables, "the program's commands", False))
        write_if_changed(where / "Resources/SymbolCommands.h",
                         command_header(tables, "the commands that choose a symbol of the palettes", True))
        write_if_changed(where / "Resources/ResourceData.cpp", resource_data(tables))
    elif action == "words":
        write_if_changed(where, words(tables, resources))
    else:
        check_sources(tables, where, read_pictures(Path(sys.argv[4])))


if __name__ == "__main__":
    main()
