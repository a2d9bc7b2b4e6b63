#!/usr/bin/env python3
"""Turns listings into score files and score files into listings.

  enf.py bytes LISTING FILE [--version N] [--cut N] [--set OFFSET=BYTE]
                              write the score file that a listing describes; whole, or damaged
  enf.py list FILE [--renumber]
                              print a score file's listing
  enf.py compare A B          print what differs between two files or listings but for ids (exit code 1)
  enf.py compare FOLDER1 FOLDER2
                              the same for every file of the first folder and the one with its name in the second
  enf.py expect LISTING [--version N]
                              print what the program must make of the file that "bytes" writes
  enf.py versions LISTING FILES EXPECTED
                              fill two folders: files of every version that brings or drops a field and of the one
                              before, and the files that the program must make of them
  enf.py stored               check that the versions of stored files keep their fields, and that the newest has a
                              checksum

A listing begins with a line for the file, then has each record in file order, with one line for each field in the
order of storage, indented by two blanks. Fields that the file's version does not have are left out.

  ENF 575                     the file's first four bytes without blanks at their end, then its version, which may be
                              left out where it is the newest
  scor 0                      a record: its tag and its object's id
    parts 1                   a list of numbers or ids: one line, "-" when empty
    title "Die M\\"uhle"       a text, UTF-8: \\" \\\\ \\n, other bytes below 32 as \\x1b; a list of texts: one line
    tempo 100                 numbers are decimal
    styles.0.name "Default"   the fields of a block, here of the first in a list; a list without blocks has no line
  xyzw 7
    body 1 2 3                a record of an unknown tag: its bytes ("-" when it has none)
    surplus 4 5               bytes that a record has after its last field (no line when it has none)

--renumber numbers the objects 1, 2, 3 in file order, and an id that belongs to no object becomes 0: two files that
differ in nothing but ids have the same such listing.

Listings written by hand may also:
  - leave fields out (they get the defaults of enf-fields.txt), give them in any order, several in a line with ";"
    between,
  - use names for ids, numbers like 0x8000, "text" for a list of bytes, and comments after "#",
  - store a text otherwise than as UTF-8: latin1"..." jis"..." eucjp"..." sjis"...",
  - take all that they leave out of the score record from another listing: "like FILE" in the second line,
  - make a wrong record: "wrongLength 0" is what is stored as the record's length.

The fields stand in enf-fields.txt, next to this script.
"""

import argparse
import collections
import difflib
import itertools
import pathlib
import re
import struct
import sys
import zlib

FIELDS_FILE = pathlib.Path(__file__).with_name("enf-fields.txt")
NEWEST = int(
    re.search(
        r"CurrentEnfVersion = (\d+)",
        (pathlib.Path(__file__).parent.parent / "Source/Framework/IO/EnfVersion.h").read_text(),
    )[1]
)
STORED = {586: 1042266796}  # a checksum of the fields of each version since this one
WITH_ENCODING = 583  # from here on a text says how it is stored
NUMBERS = {"u8": "B", "u16": "H", "u32": "I", "i8": "b", "i16": "h", "i32": "i", "id": "I"}
ENCODINGS = {1: ["latin-1"], 2: ["iso2022_jp", "euc_jp", "shift_jis"]}
STORED_AS = {
    "": (3, "utf-8"),
    "latin1": (1, "latin-1"),
    "jis": (2, "iso2022_jp"),
    "eucjp": (2, "euc_jp"),
    "sjis": (2, "shift_jis"),
}

Field = collections.namedtuple("Field", "name type count first last condition default")


class Damaged(Exception):
    pass


# ---------------------------------------------------------------- field table


def read_fields():
    """The rows of the table by record or block."""
    table = collections.defaultdict(list)
    for line in FIELDS_FILE.read_text("utf-8").splitlines():
        if not line.strip() or line.startswith("#"):
            continue
        record, name, kind, *rest = line.split()
        versions, condition, default = (rest + ["-"] * 3)[:3]
        first, last = versions.split("-")
        kind, _, count = kind.rstrip("]").partition("[")
        condition = "" if condition == "-" else condition
        default = [] if default == "-" else default.split(",")
        table[record].append(Field(name, kind, count, int(first or 0), int(last or 99999), condition, default))
    return table


TABLE = read_fields()


def is_record(tag):
    return len(tag) == 4 and tag in TABLE


def is_present(field, version, seen):
    if not field.first <= version <= field.last:
        return False
    if not field.condition:
        return True
    name, operator, wanted = re.fullmatch(r"(\w+)(!=|=|&)(.+)", field.condition).groups()
    if operator == "&":
        return int(seen[name]) & int(wanted) != 0
    return (str(seen[name]) == wanted) == (operator == "=")


def number_of_items(count, seen):
    """For lists whose length is not stored right before them."""
    if count.startswith("="):
        name, _, divisor = count[1:].partition("/")
        return int(seen[name]) // int(divisor or 1)
    return int(count)


# ---------------------------------------------------------------- values in listings


def quote(text):
    text = text.replace("\\", "\\\\").replace('"', '\\"').replace("\n", "\\n")
    return '"' + re.sub(r"[\x00-\x1f]", lambda match: "\\x%02x" % ord(match[0]), text) + '"'


def unquote(token):
    def plain(match):
        if match[1][0] == "x":
            return chr(int(match[1][1:], 16))
        return "\n" if match[1] == "n" else match[1]

    return re.sub(r"\\(x..|.)", plain, token[1:-1], flags=re.DOTALL)


def show(kind, values):
    if not values:
        return "-"
    return " ".join(quote(value) if kind.startswith("text") else str(value) for value in values)


# ---------------------------------------------------------------- bytes -> listing


class Reader:
    def __init__(self, data):
        self.data = data
        self.at = 0
        self.version = 0

    def take(self, size):
        if self.at + size > len(self.data):
            raise Damaged("The file ends too early.")
        self.at += size
        return self.data[self.at - size : self.at]

    def number(self, kind):
        code = ">" + NUMBERS[kind]
        return struct.unpack(code, self.take(struct.calcsize(code)))[0]

    def value(self, kind):
        if kind.startswith("text"):
            encoding = self.number("u8") if self.version >= WITH_ENCODING else 1
            return decode(self.take(self.number("u16")), encoding)
        if kind == "code":
            if self.data[self.at : self.at + 1] in [bytes([letter]) for letter in b"2abdfips"]:
                return self.take(1).decode()
            return "-"
        return self.number(kind)

    def block(self, name, prefix, lines, seen=None):
        seen = {} if seen is None else seen
        for field in TABLE[name]:
            if is_present(field, self.version, seen):
                self.field(field, prefix, lines, seen)

    def field(self, field, prefix, lines, seen):
        if field.name == ".":
            self.block(field.type, prefix, lines, seen)
            return
        path = prefix + field.name
        if field.type in TABLE and field.type != "text":
            self.blocks(field, path, lines, seen)
        elif not field.count:
            seen[field.name] = self.value(field.type)
            lines.append((path, field.type, [seen[field.name]]))
        else:
            values = [self.value(field.type) for _ in range(self.count(field, seen))]
            lines.append((path, field.type, values))

    def count(self, field, seen):
        return self.number(field.count) if field.count in NUMBERS else number_of_items(field.count, seen)

    def blocks(self, field, path, lines, seen):
        if not field.count:
            self.block(field.type, path + ".", lines)
        elif field.count == "...":
            index = 0
            while self.data[self.at : self.at + 4] != bytes(4):
                self.block(field.type, f"{path}.{index}.", lines)
                index += 1
            self.take(4)
        else:
            for index in range(self.count(field, seen)):
                self.block(field.type, f"{path}.{index}.", lines)


def decode(data, encoding):
    data = data.split(b"\0")[0]
    for name in ENCODINGS.get(encoding, ["utf-8"]):
        try:
            return data.decode(name)
        except UnicodeDecodeError:
            pass
    return data.decode("utf-8", "replace")


Record = collections.namedtuple("Record", "tag id lines")


def read_file(data):
    """The first line and the records, each with its (path, type, values)."""
    reader = Reader(data)
    magic = reader.take(4).decode("latin-1").rstrip()
    reader.version = reader.number("u16")
    records = []
    while reader.at < len(data):
        records.append(read_record(reader, not records))
    return f"{magic} {reader.version}", records


def read_record(reader, is_score):
    start = reader.at
    tag = reader.take(4).decode("latin-1")
    length = reader.number("u16")
    record = Record(tag, reader.number("u32"), [])
    if is_record(tag):
        reader.block(tag, "", record.lines)
    if is_score:
        return record
    if length == 0:
        raise Damaged(f"Record {tag} {record.id} has no length.")
    size = reader.at - start
    end = start + length
    if size >= 65536:  # the length is stored modulo 65536
        end += (size - length + 65535) // 65536 * 65536
    if reader.at > end:
        raise Damaged(f"Record {tag} {record.id} is too short for its fields.")
    rest = list(reader.take(end - reader.at))
    if not is_record(tag):
        record.lines.append(("body", "u8", rest))
    elif rest:
        record.lines.append(("surplus", "u8", rest))
    return record


def listing(data, renumber=False):
    first, records = read_file(data)
    numbers = {record.id: number for number, record in enumerate(records)} if renumber else None
    lines = [first]
    for record in records:
        lines.append(f"{record.tag} {numbers[record.id] if renumber else record.id}")
        for path, kind, values in record.lines:
            if renumber and kind == "id":
                values = [numbers.get(value, 0) for value in values]
            lines.append(f"  {path} {show(kind, values)}")
    return "\n".join(lines) + "\n"


# ---------------------------------------------------------------- listing -> bytes


class Listing:
    """A listing's first line and its records: (tag, id as written, {path: tokens})."""

    def __init__(self, name, records):
        self.path = name
        self.magic, self.version = "ENF", NEWEST
        self.records = records
        self.base = {}

    @classmethod
    def read(cls, path):
        self = cls(path, [])
        self.magic = ""
        for number, line in enumerate(path.read_text("utf-8").splitlines(), 1):
            try:
                self.add_line(line)
            except (ValueError, IndexError) as error:
                sys.exit(f"{path}:{number}: {error}")
        return self

    def add_line(self, line):
        tokens = re.findall(r'[a-z0-9]*"(?:\\.|[^"\\])*"|;|#.*|[^\s;]+', line)
        tokens = [token for token in tokens if not token.startswith("#")]
        groups = [[]]
        for token in tokens:
            if token == ";":
                groups.append([])
            else:
                groups[-1].append(token)
        groups = [group for group in groups if group]
        if not groups:
            return
        if not line[0].isspace():
            self.add_heading(groups.pop(0))
        for name, *values in groups:
            self.records[-1][2][name] = [] if values == ["-"] else values

    def add_heading(self, tokens):
        if tokens[0] == "like":
            other = Listing.read(self.path.parent / tokens[1])
            self.base = {**other.base, **other.records[0][2]}
        elif not self.magic:
            self.magic, self.version = tokens[0], int((tokens[1:] or [NEWEST])[0])
        else:
            tag, name = tokens
            self.records.append((tag, name, dict(self.base) if not self.records else {}))

    def numbers(self):
        """The number of each name that stands for an id."""
        names = [name for _, name, _ in self.records]
        taken = max([int(name, 0) for name in names if name[0].isdigit()] + [0])
        numbers = {}
        for name in names:
            if not name[0].isdigit() and name not in numbers:
                taken += 1
                numbers[name] = taken
        return numbers


class Writer:
    def __init__(self, version, numbers):
        self.version = version
        self.numbers = numbers
        self.data = bytearray()

    def number(self, kind, value):
        if kind == "id" and value in self.numbers:
            value = self.numbers[value]
        try:
            value = int(value, 0) if isinstance(value, str) else value
            self.data += struct.pack(">" + NUMBERS[kind], value)
        except (ValueError, struct.error):
            raise ValueError(f"{value} is no {kind}") from None
        return value

    def value(self, kind, token):
        if kind.startswith("text"):
            return self.text(kind, token)
        if kind == "code":
            self.data += b"" if token == "-" else token.encode()
            return token
        return self.number(kind, token)

    def text(self, kind, token):
        encoding, codec = STORED_AS[token.partition('"')[0] if self.version >= WITH_ENCODING else "latin1"]
        text = unquote(token[token.index('"') :])
        data = text.encode(codec)
        if ":" in kind:
            size = int(kind.partition(":")[2])
            data = data[:size].ljust(size, b"\0")
        if self.version >= WITH_ENCODING:
            self.number("u8", encoding)
        self.number("u16", len(data))
        self.data += data
        return text

    def block(self, name, prefix, given, seen=None):
        seen = {} if seen is None else seen
        for field in TABLE[name]:
            if is_present(field, self.version, seen):
                self.field(field, prefix, given, seen)

    def field(self, field, prefix, given, seen):
        if field.name == ".":
            self.block(field.type, prefix, given, seen)
            return
        path = prefix + field.name
        if field.type in TABLE and field.type != "text":
            self.blocks(field, path, given, seen)
        elif not field.count:
            empty = '""' if field.type.startswith("text") else "-" if field.type == "code" else "0"
            tokens = given.take(path) or field.default or [empty]
            seen[field.name] = self.value(field.type, tokens[0])
        else:
            self.items(field, given.take(path), seen)

    def items(self, field, tokens, seen):
        tokens = field.default if tokens is None else tokens
        if field.type == "u8" and tokens and tokens[0].startswith('"'):
            tokens = [str(byte) for byte in unquote(tokens[0]).encode()]
        if field.count in NUMBERS:
            self.number(field.count, len(tokens))
        else:
            count = number_of_items(field.count, seen)
            tokens = (tokens * count if len(tokens) == 1 else tokens + ["0"] * count)[:count]
        for token in tokens:
            self.value(field.type, token)

    def blocks(self, field, path, given, seen):
        if not field.count:
            self.block(field.type, path + ".", given)
            return
        count = given.blocks(path)
        if field.count in NUMBERS:
            self.number(field.count, count)
        elif field.count != "...":
            count = number_of_items(field.count, seen)
        for index in range(count):
            self.block(field.type, f"{path}.{index}.", given)
        if field.count == "...":
            self.data += bytes(4)


class Given:
    """The fields that a listing has for a record, and which of them were used."""

    def __init__(self, fields):
        self.fields = fields
        self.used = set()

    def take(self, path):
        self.used.add(path)
        return self.fields.get(path)

    def blocks(self, path):
        """How many blocks there are of a list."""
        start = path + "."
        indexes = [name[len(start) :].partition(".")[0] for name in self.fields if name.startswith(start)]
        return max(map(int, indexes), default=-1) + 1


def compose(source, version=None):
    """The bytes that a listing describes."""
    version = version or source.version
    writer = Writer(version, source.numbers())
    writer.data += source.magic.encode("latin-1").ljust(4)[:4]
    writer.number("u16", version)
    for tag, name, fields in source.records:
        start = len(writer.data)
        given = Given(fields)
        writer.data += tag.encode("latin-1") + bytes(2)
        writer.number("id", name)
        try:
            if is_record(tag):
                writer.block(tag, "", given)
            for more in ["body", "surplus"]:
                writer.data += bytes(int(token, 0) for token in given.take(more) or [])
            length = int((given.take("wrongLength") or [len(writer.data) - start])[0]) & 0xFFFF
        except ValueError as error:
            sys.exit(f"{source.path}: {tag} {name}: {error}")
        check_names(source, tag, name, given)
        if length == 0 and tag != "scor" and "wrongLength" not in fields:  # readers skip that one by its fields
            writer.data += bytes(1)
            length = 1
        struct.pack_into(">H", writer.data, start + 4, length)
    return bytes(writer.data)


def all_names(block):
    names = {"body", "surplus", "wrongLength"}
    for field in TABLE[block]:
        names |= all_names(field.type) if field.name == "." else {field.name}
    return names


def check_names(source, tag, name, given):
    """A misspelt field must not vanish; one of another version may stand there."""
    known = all_names(tag) if is_record(tag) else {"body", "wrongLength"}
    for path in given.fields.keys() - given.used:
        if path.partition(".")[0] not in known:
            sys.exit(f"{source.path}: {tag} {name} has no field {path}")


# ---------------------------------------------------------------- what the program makes of a file


REHEARSAL_MARKS = {
    "name": '" Rehearsal Marks"',
    "height": "-16",
    "weight": "700",
    "face": '"Times New Roman"',
    "frame": "1",
}


def expected(source, version=None):
    """The same score in the newest version: the values that a file gives, converted, and defaults for the rest."""
    version = version or source.version
    _, records = read_file(compose(source, version))
    newer = Listing(source.path, [(record.tag, str(record.id), tokens_of(record)) for record in records])
    for tag, _, fields in newer.records:
        convert(tag, fields, version, newer.records[0][2])
    if version < 579:
        restore_tablature_beams(newer.records)
        restore_keys(newer.records, source)
    return compose(newer)


def tokens_of(record):
    """The fields of a record as a listing has them."""
    shown = {True: quote, False: str}
    return {path: [shown[kind.startswith("text")](value) for value in values] for path, kind, values in record.lines}


def convert(tag, fields, version, score):
    """Brings the fields of an older version to what they are now."""
    if tag == "scor" and version < 586:
        add_rehearsal_style(fields)
    if tag == "staf" and version < 576:
        own = next(field.default for field in TABLE["staf"] if field.name == "drumMap")
        fields["drumMap"] = own[:100] + score["drumMap"]  # all staves share the set for five lines
    if tag == "staf" and 527 <= version < 530:
        fields.update({f"voices.{voice}.flags": ["3"] for voice in range(4)})
    if tag in ["cre-", "dyn-"] and version < 586:
        fields.update({name: [str(int(fields[name][0]) * 1000 // 85)] for name in ["begin", "end"]})
    if tag == "text" and version < 586 and int(fields["style"][0]) > 4:
        fields["style"] = [str(int(fields["style"][0]) + 1)]
    if tag == "fing" and version < 586:
        fields.update({"style": ["5"], "lines": [quote(chr(49 + int(fields["letter"][0])))]})


def restore_keys(records, source):
    """Notes up to version 578 don't say their MIDI key, but the program works it out: it is the listing's."""
    keys = [fields.get("key", ["0"]) for tag, _, fields in source.records if tag in ["note", "tnot"]]
    for fields, key in zip([fields for tag, _, fields in records if tag in ["note", "tnot"]], keys):
        fields["key"] = key


def restore_tablature_beams(records):
    """Tablature stems up to version 578 don't say their beam, but the beam says its stems."""
    beams = {stem: beam for tag, beam, fields in records if tag == "bea-" for stem in fields["stems"]}
    for tag, stem, fields in records:
        if tag == "tstm" and stem in beams:
            fields["beam"] = [beams[stem]]


def add_rehearsal_style(fields):
    """Files up to version 585 lack the style of the rehearsal marks: the others move up."""
    styles = collections.defaultdict(dict)
    for path in [path for path in fields if path.startswith("styles.")]:
        _, index, name = path.split(".")
        styles[int(index) + (int(index) >= 5)][name] = fields.pop(path)
    styles[5] = {name: [value] for name, value in REHEARSAL_MARKS.items()}
    for index, style in styles.items():
        fields.update({f"styles.{index}.{name}": value for name, value in style.items()})


# ---------------------------------------------------------------- commands


def load(path):
    """The listing, without regard to ids, of a listing or a score file."""
    return listing(compose(Listing.read(path)) if path.suffix == ".txt" else path.read_bytes(), renumber=True)


def compare_all(one, other):
    if not one.is_dir():
        return compare(one, other)
    return max([compare(path, other / path.name) for path in sorted(one.iterdir())])


def versions():
    """Those at which a field appears or is gone, and the ones before."""
    fields = itertools.chain(*TABLE.values())
    changes = {WITH_ENCODING}.union(*[(field.first, field.last + 1) for field in fields])
    return sorted({version for change in changes for version in [change - 1, change] if 512 <= version <= NEWEST})


def check_stored():
    """Stored files can only be read as they were written, so what a version holds never changes."""
    for version in sorted({*STORED, NEWEST}):
        rows = [(tag, *field) for tag, fields in sorted(TABLE.items()) for field in fields]
        held = [row[:4] + row[6:7] for row in rows if row[4] <= version <= row[5]]
        checksum = zlib.crc32(repr(held).encode())
        if version not in STORED:
            if checksum in STORED.values():
                sys.exit(f"Version {version} is new: give its new fields their rows in tools/enf-fields.txt.")
            sys.exit(
                f"Version {version} is new: when its fields are complete, add this to STORED in tools/enf.py: "
                f"{version}: {checksum}"
            )
        if checksum != STORED[version]:
            unless = f" While no file has been stored in version {version}, write {checksum} instead."
            sys.exit(
                f"The fields of version {version} are not those of stored files. Raise CurrentEnfVersion (EnfVersion.h); in "
                "enf-fields.txt a new field names its first version, a dropped one its last."
                f"{unless if version == NEWEST else ''}"
            )


def write_versions(source, files, wanted):
    check_stored()
    for version in versions():
        (files / f"{version}.enf").write_bytes(compose(source, version))
        (wanted / f"{version}.enf").write_bytes(expected(source, version))


def compare(one, other):
    listings = [load(path).splitlines() for path in [one, other]]
    difference = list(difflib.unified_diff(*listings, str(one), str(other), lineterm=""))
    if difference:
        print("\n".join(difference[:200]))
    return 1 if difference else 0


def write_bytes(options):
    data = bytearray(compose(Listing.read(options.listing), options.version))
    for change in options.set or []:
        offset, value = change.split("=")
        data[int(offset, 0)] = int(value, 0)
    options.file.write_bytes(data if options.cut is None else data[: options.cut])


def main():
    parser = argparse.ArgumentParser(usage=__doc__, add_help=False)
    commands = parser.add_subparsers(dest="command", required=True)

    def command(name, *paths, **numbers):
        added = commands.add_parser(name)
        for path in paths:
            added.add_argument(path, type=pathlib.Path)
        for option, default in numbers.items():
            added.add_argument("--" + option, type=int, default=default)
        return added

    command("bytes", "listing", "file", version=None, cut=None).add_argument("--set", action="append")
    command("list", "file").add_argument("--renumber", action="store_true")
    command("compare", "one", "other")
    command("expect", "listing", version=None)
    command("versions", "listing", "files", "expected")
    command("stored")
    if sys.argv[1:] in [[], ["-h"], ["--help"]]:
        print(__doc__.strip())
        return 0
    options = parser.parse_args()
    try:
        if options.command == "bytes":
            write_bytes(options)
        elif options.command == "list":
            print(listing(options.file.read_bytes(), options.renumber), end="")
        elif options.command == "compare":
            return compare_all(options.one, options.other)
        elif options.command == "stored":
            check_stored()
        elif options.command == "versions":
            write_versions(Listing.read(options.listing), options.files, options.expected)
        else:
            print(listing(expected(Listing.read(options.listing), options.version), renumber=True), end="")
    except (Damaged, OSError) as error:
        print(error, file=sys.stderr)
        return 2
    return 0


if __name__ == "__main__":
    sys.exit(main())
