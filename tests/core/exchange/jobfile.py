"""Makes and reads job files of all versions without the program's own code, so that the layout is checked from outside.

jobfile.py make REGISTER FOLDER    one file of each version, with something of everything that it can hold
jobfile.py dump FILE...            what the files hold, as text; an empty line ends each of them
"""
import re
import struct
import sys
import zlib

VERSIONS = range(3, 13)
NO_NAME = 0xFFFF
# The program computes these anew whenever it opens a job.
MEASURES = {"_area", "_geodesy_area", "_length", "_geodesy_length", "_s.Jednostka_segregująca.n"}

# Fields in their order: a number is the width of a text, "name" an index into the name table, the rest as in struct.
SHORT_HEADER = [
    ("ucs", 32), ("scale", 8), ("unit", 16), ("precinct", 16), ("sheet", 16), ("viewX", "d"), ("viewY", "d"),
    ("zoom", "d"), ("unused", 80), ("names", "H"), ("namesAt", "i"), ("rasters", "h"), ("rastersAt", "i"),
    ("objects", "i"), ("objectsAt", "i"), ("elements", "i"), ("blocks", "H"), ("blocksAt", "i"), ("patterns", "H"),
    ("patternsAt", "i"), ("layers", "H"), ("layersAt", "i")]
LONG_HEADER = [
    ("ucs", 32), ("scale", 8), ("viewX", "d"), ("viewY", "d"), ("zoom", "d"), ("unit", 16), ("precinct", 16),
    ("sheet", 16), ("number", 64), ("stage", "i"), ("state", "i"), ("exported", 20), ("updated", 20),
    ("submitted", 20), ("stamp", 128), ("service", 128), ("material", "i"), ("names", "H"), ("namesAt", "i"),
    ("rasters", "h"), ("rastersAt", "i"), ("objects", "i"), ("objectsAt", "i"), ("elements", "i"), ("elementsAt", "i"),
    ("blocks", "H"), ("blocksAt", "i"), ("patterns", "H"), ("patternsAt", "i"), ("layers", "H"), ("layersAt", "i"),
    ("texts", "i"), ("textsAt", "i")]
NOT_IN_SHORT_HEADER = {
    "number": "", "stage": -1, "state": 0, "exported": "", "updated": "", "submitted": "", "stamp": "", "service": "",
    "material": 0, "elementsAt": 0, "texts": 0, "textsAt": 0}


def object_head(version):
    if version < 7:
        head = [("code", "h"), ("handle", "I"), ("flags", "B"), ("attributes", "H"), ("visible", "h")]
        head += [("primary", "h")] if version > 3 else []
        if version < 5:
            return head + [("unused", "h"), ("relations", "h")]
        head += [("relations", "h"), ("labels", "h"), ("symbols", "h")]
        return head + ([("own", "I")] if version == 6 else [])
    head = [("code", "I"), ("handle", "I")]
    head += [("original", "i")] if version >= 10 else []
    head += [("flags", "H"), ("attributes", "h"), ("visible", "h"), ("primary", "h")]
    head += [("relations", "i" if version == 12 else "h"), ("labels", "h"), ("symbols", "h"), ("own", "i")]
    return head + ([("nils", "h")] if version >= 11 else [])


HEAD_SIZES = {3: 15, 4: 17, 5: 19, 6: 23, 7: 26, 8: 26, 9: 26, 10: 30, 11: 32, 12: 34}
VERTEX = [("point", "I"), ("flags", "H")]
RELATION = [("other", "I"), ("name", "name"), ("otherIsFirst", "B")]
NIL_REASON = [("field", "name"), ("relation", "name"), ("occurrence", "h"), ("reason", "B")]
LABEL = [
    ("scale", "name"), ("second", "name"), ("key", "name"), ("number", "h"), ("alignment", "h"), ("height", "f"),
    ("x", "d"), ("y", "d"), ("angle", "f"), ("leaderX", "d"), ("leaderY", "d"), ("flags", "h")]
SYMBOL = [
    ("scale", "name"), ("kind", "B"), ("number", "B"), ("x", "d"), ("y", "d"), ("first", "f"), ("angle", "f"),
    ("third", "f"), ("fourth", "f"), ("fifth", "f"), ("flags", "B"), ("spare", "i")]

OWN_HEAD = [
    ("scale", "name"), ("layer", 32), ("colour", "i"), ("line", 32), ("kind", "B"), ("width", "d"), ("style", "d"),
    ("style2", "i")]
POLY_VERTEX = [(name, "d") for name in ("x", "y", "z", "kept1", "kept2", "bulge")]
POINT = [("x", "d"), ("y", "d"), ("z", "d")]
ARC = [(name, "d") for name in ("radius", "x", "y", "z", "from", "to")]
BLOCK_ATTRIBUTE = [("tag", 32), ("value", 256), ("style", 32)] + [(f"real{i}", "d") for i in range(5)] + [("last", "i")]
OWN_TEXT = [(name, "d") for name in ("angle", "height", "x", "y", "kept1", "kept2", "kept3")]
OWN_BLOCK = [(name, "d") for name in ("angle", "x", "y", "kept1", "scaleX", "scaleY", "kept2")]
# What follows the head, and the record of the list behind that.
OWN_BODIES = {
    1: (POINT, None),
    2: ([("block", 32)] + OWN_BLOCK, BLOCK_ATTRIBUTE),
    8: (OWN_TEXT + [("font", 32), ("justification", "B"), ("text", "open")], None),
    9: ([("pattern", 32)] + [(f"real{i}", "d") for i in range(4)], POLY_VERTEX),
    12: ([("first", "i"), ("second", "d")], POINT),
    **{kind: ([], POLY_VERTEX) for kind in (3, 4, 5, 10, 11)},
    **{kind: (ARC, None) for kind in (6, 7)}}

ELEMENT_HEAD = [("size", "i"), ("type", "B"), ("colour", "i"), ("layer", "name"), ("zero", "B")]
OLD_ELEMENT_HEAD = [("size", "i"), ("type", "B"), ("colour", "i"), ("isFrame", "B"), ("unused", "B")]
RECTANGLE = [("left", "i"), ("top", "i"), ("right", "i"), ("bottom", "i")]
PLACED_TEXT = [("x", "d"), ("y", "d"), ("height", "f"), ("angle", "f")]
ELEMENTS = {
    1: [("style", "B"), ("x", "d"), ("y", "d")],
    2: PLACED_TEXT + [("vertical", "B"), ("horizontal", "B"), ("text", "short")],
    3: [("kind", "B"), ("width", "h"), ("pattern", "name")] + RECTANGLE,
    4: [("symbol", "name"), ("x", "d"), ("y", "d"), ("style", "h"), ("angle", "d"), ("scaleX", "f"), ("scaleY", "f")]}
OLD_ELEMENTS = {
    1: [("x", "d"), ("y", "d")],
    2: PLACED_TEXT + [("alignment", "i"), ("text", "short")],
    3: [("kind", "B"), ("width", "h")] + RECTANGLE}
ELEMENT_VERTEX = [("x", "d"), ("y", "d"), ("flags", "H")]

BLOCK_HEAD = [
    ("name", 32), ("size", "i"), ("right", "i"), ("left", "i"), ("bottom", "i"), ("top", "i"), ("lines", "H"),
    ("solids", "H"), ("texts", "H")]
PLACE = [("x", "d"), ("y", "d")]
BLOCK_TEXT = [
    ("text", 128), ("font", 32), ("colour", "i"), ("x", "d"), ("y", "d"), ("height", "h"), ("angle", "f"),
    ("alignment", "B"), ("style", "B")]


def raster_record(version):
    return [
        ("magic", 3), ("version", "H"), ("length", "h"), ("path", 260 if version == 3 else 128),
        *[(f"placement{i}", "d") for i in range(5)], ("first", "B"), ("second", "B"), ("unpacked", "i"),
        ("packed", "i"), ("third", "i")]


class Reader:
    def __init__(self, data, names=()):
        self.data, self.names, self.at = data, names, 0

    def take(self, size):
        assert 0 <= size <= len(self.data) - self.at, f"{size} bytes at {self.at} of {len(self.data)}"
        self.at += size
        return self.data[self.at - size:self.at]

    def number(self, kind, _=None):
        return struct.unpack("<" + kind, self.take(struct.calcsize("<" + kind)))[0]

    def field(self, kind, _=None):
        if kind == "name":
            index = self.number("H")
            return self.names[index] if index < len(self.names) else ""
        if kind == "open":
            kind = self.data.index(b"\0", self.at) - self.at + 1
        elif kind == "short":
            return self.take(self.number("B")).decode("cp1250")
        return self.number(kind) if isinstance(kind, str) else self.take(kind).split(b"\0")[0].decode("cp1250")

    def record(self, layout, _=None):
        return {name: self.field(kind) for name, kind in layout}

    def records(self, layout, _=None, count=None):
        return [self.record(layout) for _ in range(self.number("i") if count is None else count)]


class Writer:
    def __init__(self, names):
        self.data, self.names = b"", names

    def number(self, kind, value):
        self.data += struct.pack("<" + kind, value)

    def field(self, kind, value):
        if kind == "name":
            if value and value not in self.names:
                self.names.append(value)
            self.number("H", self.names.index(value) if value else NO_NAME)
        elif kind == "open":
            self.data += value.encode("cp1250") + b"\0"
        elif kind == "short":
            self.number("B", len(value))
            self.data += value.encode("cp1250")
        elif isinstance(kind, str):
            self.number(kind, value)
        else:
            self.data += value.encode("cp1250").ljust(kind, b"\0")

    def record(self, layout, values):
        for name, kind in layout:
            self.field(kind, values.get(name, "" if kind in ("name", "open", "short") or isinstance(kind, int) else 0))

    def records(self, layout, values, count=None):
        if count is None:
            self.number("i", len(values))
        for value in values:
            self.record(layout, value)


# --- Objects

def write_own(own, names):
    stream = Writer(names)
    for element in own:
        body, listed = OWN_BODIES[element["kind"]]
        stream.record(OWN_HEAD, element)
        stream.record(body, element)
        if listed:
            stream.records(listed, element["list"])
    return stream.data


def read_own(data, names):
    stream, own = Reader(data, names), []
    while stream.at < len(data):
        element = stream.record(OWN_HEAD)
        body, listed = OWN_BODIES[element["kind"]]
        element.update(stream.record(body))
        if listed:
            element["list"] = stream.records(listed)
        own.append(element)
    return own


LISTS = [
    ("visible", VERTEX, 6), ("primary", VERTEX, 6), ("relations", RELATION, 7), ("nils", NIL_REASON, 7),
    ("labels", LABEL, 52), ("symbols", SYMBOL, 45)]
# Up to version 8 values of lists may stand as the user typed them, under a longer name.
LISTED = ("SPD", "1\0pomiar na osnowę")
TYPED = ("SPD.n", "Pomiar na osnowę")


def write_object(stream, version, values):
    own = write_own(values.get("own", []), stream.names)
    layout = object_head(version)
    known = [name for name, _ in layout]
    counts = {name: len(values.get(name, [])) for name in ["attributes"] + [name for name, _, _ in LISTS]}
    start = len(stream.data)
    stream.record(layout, {**values, **counts, "own": len(own)})
    assert len(stream.data) - start == HEAD_SIZES[version]
    for name, occurrence, value in values["attributes"]:
        if version <= 8 and (name, value) == LISTED:
            name, value = TYPED
        stream.field("name", name)
        if version >= 8:
            stream.number("h", occurrence)
        stream.number("H" if version >= 8 else "B", len(value.encode("cp1250")))
        stream.data += value.encode("cp1250")
    for name, record, size in LISTS:
        if name in known:
            start = len(stream.data)
            stream.records(record, values.get(name, []), counts[name])
            assert len(stream.data) - start == size * counts[name]
    stream.data += own if "own" in known else b""


def read_object(stream, version):
    values = stream.record(object_head(version))
    attributes = []
    for _ in range(values["attributes"]):
        name = stream.field("name")
        occurrence = stream.number("h") if version >= 8 else 0
        value = stream.take(stream.number("H" if version >= 8 else "B")).decode("cp1250")
        if version <= 8 and (name, value) == TYPED:
            name, value = LISTED
        if name not in MEASURES:
            attributes.append((name, occurrence, value))
    values["attributes"] = attributes
    for name, record, _ in LISTS:
        values[name] = stream.records(record, count=values.get(name, 0))
    values["own"] = read_own(stream.take(values.get("own", 0)), stream.names)
    values.setdefault("original", 0)
    values.pop("unused", 0)
    return values


# --- The drawing

def write_element(stream, version, element):
    body = Writer(stream.names)
    body.record((ELEMENTS if version >= 6 else OLD_ELEMENTS)[element["type"]], element)
    if element["type"] == 3:
        body.number("h", len(element["list"]))
        body.records(ELEMENT_VERTEX, element["list"], 0)
    head = ELEMENT_HEAD if version >= 6 else OLD_ELEMENT_HEAD
    stream.record(head, {**element, "size": len(body.data) + (12 if version >= 6 else 11)})
    stream.data += body.data


def read_element(stream, version):
    start = stream.at
    element = stream.record(ELEMENT_HEAD if version >= 6 else OLD_ELEMENT_HEAD)
    kind = element["type"]
    element.update(stream.record((ELEMENTS if version >= 6 else OLD_ELEMENTS)[kind]))
    if kind == 3:
        element["list"] = stream.records(ELEMENT_VERTEX, count=stream.number("h"))
    assert stream.at - start == element.pop("size")
    if version < 6:
        element.pop("unused")
        element.update(zero=0, layer="Ramka sekcyjna" if element.pop("isFrame") == 1 else "Zaznaczenie")
        if kind == 1:
            element["style"] = 2
        elif kind == 2:
            bits = element.pop("alignment")
            element.update(vertical=1 if bits & 8 else 4, horizontal=3 if bits & 2 else 2 if bits & 4 else 1)
        else:
            element.update(kind=2 if element["kind"] == 2 else 1, width=-element["width"], pattern="")
    return element


def write_block(stream, block):
    stream.record(BLOCK_HEAD, {**block, **{part: len(block[part]) for part in ("lines", "solids", "texts")}})
    for colour, width, points in block["lines"]:
        stream.data += struct.pack("<ihH", colour, width, len(points))
        stream.records(PLACE, points, 0)
    for colour, contours in block["solids"]:
        stream.data += struct.pack("<iH", colour, len(contours))
        for points in contours:
            stream.number("H", len(points))
            stream.records(PLACE, points, 0)
    stream.records(BLOCK_TEXT, block["texts"], 0)


def read_block(stream):
    block = stream.record(BLOCK_HEAD)
    block["lines"] = [(stream.number("i"), stream.number("h"), stream.records(PLACE, count=stream.number("H")))
                      for _ in range(block["lines"])]
    block["solids"] = [(stream.number("i"), [stream.records(PLACE, count=stream.number("H"))
                                             for _ in range(stream.number("H"))]) for _ in range(block["solids"])]
    block["texts"] = stream.records(BLOCK_TEXT, count=block["texts"])
    return block


# --- Files

def write(job, version):
    names = []
    tables = {name: Writer(names) for name in
              ("rasters", "blocks", "patterns", "layers", "texts", "objects", "elements")}
    for raster in job["rasters"]:
        packed = zlib.compress(raster["picture"])
        record = 3 if version >= 7 else 2
        tables["rasters"].record(raster_record(record), {
            **raster, "magic": "PQR", "version": record, "length": 321 if record == 3 else 189,
            "unpacked": len(raster["picture"]), "packed": len(packed)})
        tables["rasters"].data += packed
    for block in job["blocks"]:
        write_block(tables["blocks"], block)
    for name, dashes in job["patterns"]:
        tables["patterns"].field(32, name)
        tables["patterns"].data += struct.pack(f"<B{len(dashes)}h", len(dashes), *dashes)
    tables["layers"].records([("name", 64), ("visible", "B")], job["layers"], 0)
    for tag, text in job["texts"]:
        tables["texts"].number("B", tag)
        tables["texts"].field("short", text)
    objects = [one for one in job["objects"] if version >= 10 or not one.get("isOriginal")]
    for one in objects:
        write_object(tables["objects"], version, one)
    elements = [one for one in job["elements"] if version >= 6 or one["type"] < 4]
    for element in elements:
        write_element(tables["elements"], version, element)

    layout, size = (LONG_HEADER, 567) if version >= 7 else (SHORT_HEADER, 243)
    header = {**job["header"], **{name: len(job[name]) for name in tables}, "names": len(names),
              "objects": len(objects), "elements": len(elements)}
    table = b"".join(name.encode("cp1250").ljust(48, b"\0") for name in names)
    data = b"\0" * size + table
    header["namesAt"] = size
    for name, stream in tables.items():
        header[name + "At"] = len(data)
        data += stream.data
    if version % 2 == 0:
        header["elementsAt"] = 0  # behind the last object, where they are anyway
    stream = Writer([])
    stream.data = struct.pack("<3sHhh", b"PQF", version, size, 2004)
    stream.record(layout, header)
    assert len(stream.data) == size
    return stream.data + data[size:]


def read(data):
    magic, version, length, register = struct.unpack_from("<3sHhh", data)
    assert (magic, register) == (b"PQF", 2004) and length == (567 if version >= 7 else 243)
    stream = Reader(data)
    stream.at = 9
    header = stream.record(LONG_HEADER if version >= 7 else SHORT_HEADER)
    header = {**NOT_IN_SHORT_HEADER, **header}

    def table(name, read_one):
        if name != "elements" or header["elementsAt"]:
            stream.at = header[name + "At"]
        return [read_one() for _ in range(header[name])]

    stream.names = table("names", lambda: stream.field(48))
    job = {"header": header, "rasters": table("rasters", lambda: read_raster(stream)),
           "blocks": table("blocks", lambda: read_block(stream)),
           "patterns": table("patterns", lambda: (stream.field(32), [stream.number("h")
                                                                    for _ in range(stream.number("B"))])),
           "layers": table("layers", lambda: stream.record([("name", 64), ("visible", "B")])),
           "texts": table("texts", lambda: (stream.number("B"), stream.field("short"))),
           "objects": table("objects", lambda: read_object(stream, version))}
    job["elements"] = table("elements", lambda: read_element(stream, version))
    return job


def read_raster(stream):
    start = stream.at
    version = struct.unpack_from("<H", stream.data, start + 3)[0]
    raster = stream.record(raster_record(version))
    assert raster.pop("magic") == "PQR" and stream.at - start == raster.pop("length")
    raster["picture"] = zlib.decompress(stream.take(raster.pop("packed")))
    assert raster.pop("unpacked") == len(raster["picture"]) and raster.pop("version") == version
    return raster


def dump(job):
    # Where the tables lie, and which register the file names, differs from file to file.
    places = {name for name in job["header"] if name.endswith("At")} | {"names", "unused", "texts"}
    print({name: job["header"][name] for name, _ in LONG_HEADER if name not in places})
    for name in ("rasters", "blocks", "patterns", "layers", "texts", "objects", "elements"):
        for one in job[name]:
            if name != "texts" or one[0] < 7:
                print(name, dict(sorted(one.items())) if isinstance(one, dict) else one)
    print()


# --- The job that is made

def example(codes):
    unset, unset_float = 1e30, struct.unpack("<f", b"\xff\xff\x7f\x7f")[0]
    corners = [(5701000.25, 6500000.5), (5701040, 6500000), (5701040, 6500030), (5701001.5, 6500029)]

    def place(x, y):
        return [("_X", 0, f"{x:.15g}"), ("_Y", 0, f"{y:.15g}")]

    def state(identifier, active="1\0aktualny"):
        return [("_status", 0, active), ("_identifier", 0, identifier)]

    def handle(kind, index):
        return index << 4 | kind

    def own(kind, **values):
        return {"scale": "NMW1000", "layer": "Opisy", "colour": -1, "line": "BYLAYER", "kind": kind, "width": 0.25,
                "style": 1.5, "style2": kind + 100, **values}

    def numbers(layout, first):
        return {name: first + i for i, (name, kind) in enumerate(layout) if kind in ("d", "f", "i", "h", "B")}

    bends = [numbers(POLY_VERTEX, 10.5), numbers(POLY_VERTEX, 20.5)]
    primitives = [
        own(1, **numbers(POINT, 1.25)),
        own(2, block="RAMKA", **numbers(OWN_BLOCK, 2.25),
            list=[{**numbers(BLOCK_ATTRIBUTE, 3), "tag": "NR", "value": "Łąka", "style": "Wąski"}]),
        *[own(kind, list=bends) for kind in (3, 4, 5, 10, 11)],
        *[own(kind, **numbers(ARC, kind)) for kind in (6, 7)],
        own(8, **numbers(OWN_TEXT, 0.5), font="Arial", justification=12, text="Żółty dom"),
        own(9, pattern="KRATKA", **numbers([(f"real{i}", "d") for i in range(4)], 7), list=bends),
        own(12, first=3, second=0.125, list=[numbers(POINT, 1), numbers(POINT, 5)])]
    labels = [
        {"scale": "NMW500", "second": "Drugi", "key": "_number", "number": 2, "alignment": 5, "height": 1.5,
         "x": 5701020, "y": 6500010, "angle": 0.5, "leaderX": 5701021, "leaderY": 6500011, "flags": 0x181},
        {"scale": "NMW1000", "key": "0.0", "height": unset_float, "x": unset, "y": unset, "angle": unset_float,
         "leaderX": unset, "leaderY": unset, "flags": 1}]
    symbols = [{**numbers(SYMBOL, 0), "scale": "NMW500", "kind": 4, "number": 65, "flags": 1, "spare": 70000}]
    vertices = [{"point": i, "flags": flags} for i, flags in ((0, 0x1), (1, 0x8), (2, 0x10), (0, 0))]
    outline = [{"point": i} for i in (0, 1, 2, 3, 0)]
    deeds = "Dokumenty obiektów"
    objects = [
        {"code": codes["GOIDOK"], "handle": handle(1, 0), "flags": 0x20, "attributes": state("D1"),
         "relations": [{"other": handle(4, 0), "name": deeds}]},
        *[{"code": codes["PKTZAL"], "handle": handle(2, i), "attributes": place(*corner)}
          for i, corner in enumerate(corners)],
        {"code": codes["GEPPGD"], "handle": handle(2, 4), "flags": 0x01 | 0x02 | 0x04,
         "attributes": place(5701010, 6500010) + state("P1", "0\0usunięty") + [(LISTED[0], 0, LISTED[1])],
         "labels": labels, "symbols": symbols, "own": primitives},
        {"code": codes["BOLOGT"], "handle": handle(3, 0), "flags": 0x40 | 0x80, "attributes": state("O1"),
         "visible": vertices[:3]},
        {"code": codes["GESDZI"], "handle": handle(4, 0), "original": handle(4, 1), "flags": 0x01 | 0x10,
         "attributes": state("E1") + [("_number", 0, "12/3"), ("NKW", 0, "WZ1W/00012345/6"),
                                        ("NKW", 1, "WZ1W/00054321/0")],
         "visible": vertices, "primary": outline,
         "relations": [{"other": handle(1, 0), "name": deeds, "otherIsFirst": 1}],
         "nils": [{"field": "NKW", "occurrence": 2, "reason": 5}, {"relation": deeds, "reason": 2}]},
        {"code": codes["GESDZI"], "handle": handle(4, 1), "flags": 0x200 | 0x400 | 0x100, "isOriginal": True,
         "attributes": state("E1") + [("_number", 0, "12/2")], "visible": vertices}]
    rectangle = {"left": 6499999, "top": 5701041, "right": 6500031, "bottom": 5701000}
    line = [{"x": 5701000.5, "y": 6499999.5, "flags": 2}, {"x": 5701040.5, "y": 6500030.5, "flags": 0}]
    frame = {"layer": "Ramka sekcyjna", "isFrame": 1}
    mark = {"layer": "Zaznaczenie", "isFrame": 0}
    elements = [
        {"type": 3, "colour": 255, "kind": 2, "width": 25, "pattern": "KRESKA", "list": line, **rectangle, **frame},
        {"type": 2, "colour": -1, "x": 5701001, "y": 6500002, "height": 1.75, "angle": 0.25, "vertical": 1,
         "horizontal": 3, "alignment": 0x0A, "text": "Łąka", **mark},
        {"type": 1, "colour": 7, "style": 3, "x": 5701003, "y": 6500004, **mark},
        {"type": 4, "colour": 8, "symbol": "RAMKA", "x": 5701005, "y": 6500006, "style": 4, "angle": 0.75,
         "scaleX": 1.5, "scaleY": 2.5, **frame}]
    square = [{"x": 0, "y": 0}, {"x": 1.5, "y": 0}, {"x": 1.5, "y": 2.5}]
    block = {
        "name": "RAMKA", "size": 250, "right": 150, "left": -10, "bottom": -20, "top": 240,
        "lines": [(255, 18, square), (-1, -1, square[:2])], "solids": [(128, [square, square[1:]])],
        "texts": [{"text": "Nr", "font": "Arial", "colour": 5, "x": 1, "y": 2, "height": 180, "angle": 0.5,
                   "alignment": 7, "style": 1}]}
    raster = {"path": "C:\\Mapy\\arkusz.tif", "first": 1, "second": 1, "third": -3, "picture": b"BM" * 20,
              **{f"placement{i}": 1000.5 + i for i in range(5)}}
    header = {
        "ucs": "2000_18", "scale": "1000", "viewX": 5701000.5, "viewY": 6500000.25, "zoom": 0.5,
        "unit": "146501_1", "precinct": "0001", "sheet": "AR_2", "number": "KRG.4021.17.2026", "stage": 2, "state": 3,
        "exported": "2026-11-05 10:30:00", "updated": "2026-11-06 11:31:01", "submitted": "2026-11-07 12:32:02",
        "stamp": "Tylko do wglądu", "service": "https://odgik.example/mapa", "material": 77}
    return {
        "header": header, "rasters": [raster, {**raster, "path": "druga.tif"}], "blocks": [block],
        "patterns": [("KRESKA", [100, -50]), ("PUSTA", [])],
        "layers": [{"name": "Ramka sekcyjna", "visible": 0}, {"name": "Zaznaczenie", "visible": 1}],
        "texts": [(1, "K=GESDZI,7"), (2, "Wzorcowo"), (3, "Stare"), (4, "Lipowa"), (4, "Źródlana"), (5, "Skala=NMW500")],
        "objects": objects, "elements": elements}


def main(command, *arguments):
    if command == "make":
        register, folder = arguments
        with open(register, encoding="cp1250") as lines:
            codes = {name: int(number) for number, name in re.findall(r"^KOD=(\d+),(\w+)", lines.read(), re.M)}
        for version in VERSIONS:
            with open(f"{folder}/made{version}.pqf", "wb") as job:
                job.write(write(example(codes), version))
    else:
        for path in arguments:
            with open(path, "rb") as job:
                dump(read(job.read()))


if __name__ == "__main__":
    main(*sys.argv[1:])
