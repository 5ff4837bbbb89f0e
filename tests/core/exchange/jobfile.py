"""Reads and makes job files without the program's own code, so that the layout is checked from outside.

jobfile.py make VERSION VERTEX_CODE PARCEL_CODE FILE    a triangle parcel as programs of that version wrote it
jobfile.py dump FILE                                    header, names and objects as text
"""
import struct
import sys

LONG_HEADER = "<32s8sddd16s16s16s64sii20s20s20s128s128si" + "HihiiiiiHiHiHiii"
SHORT_HEADER = "<32s8s16s16s16sddd80sHihiiiiHiHiHi"


def text(field):
    return field.split(b"\0")[0].decode("cp1250")


def attribute(version, name, value):
    if version >= 8:
        return struct.pack("<HhH", name, 0, len(value)) + value
    return struct.pack("<HB", name, len(value)) + value


def head(version, code, handle, attributes, visible):
    if version == 3:
        return struct.pack("<hIBHhhh", code, handle, 0, attributes, visible, 0, 0)
    if version == 4:
        return struct.pack("<hIBHhhhh", code, handle, 0, attributes, visible, 0, 0, 0)
    if version <= 6:
        own = struct.pack("<I", 0) if version == 6 else b""
        return struct.pack("<hIBHhhhhh", code, handle, 0, attributes, visible, 0, 0, 0, 0) + own
    start = struct.pack("<II", code, handle)
    if version >= 10:
        start += struct.pack("<i", 0)
    start += struct.pack("<Hhhhhhh", 0, attributes, visible, 0, 0, 0, 0) + struct.pack("<I", 0)
    return start + (struct.pack("<h", 0) if version >= 11 else b"")


def make(version, vertex_code, parcel_code):
    names = [b"_X", b"_Y", b"_number"]
    corners = [(5701000.25, 6500000.5), (5701040, 6500000), (5701040, 6500030)]
    objects = b""
    for i, corner in enumerate(corners):
        objects += head(version, vertex_code, i << 4 | 2, 2, 0)
        for name, value in enumerate(corner):
            objects += attribute(version, name, repr(value).encode())
    objects += head(version, parcel_code, 4, 1, 4) + attribute(version, 2, b"12/3")
    for corner in (0, 1, 2, 0):
        objects += struct.pack("<IH", corner, 0)

    layout = LONG_HEADER if version >= 7 else SHORT_HEADER
    length = 9 + struct.calcsize(layout)
    names_at = length
    objects_at = names_at + 48 * len(names)
    if version >= 7:
        fields = struct.pack(layout, b"2000_18", b"1000", 0, 0, 0, b"", b"", b"", b"", -1, 0, b"", b"", b"", b"", b"", 0,
                             len(names), names_at, 0, 0, len(corners) + 1, objects_at, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0)
    else:
        fields = struct.pack(layout, b"2000_18", b"1000", b"", b"", b"", 0, 0, 0, b"",
                             len(names), names_at, 0, 0, len(corners) + 1, objects_at, 0, 0, 0, 0, 0, 0, 0)
    start = struct.pack("<3sHhh", b"PQF", version, length, 2004)
    return start + fields + b"".join(name.ljust(48, b"\0") for name in names) + objects


def dump(data):
    magic, version, length, register = struct.unpack_from("<3sHhh", data)
    fields = struct.unpack_from(LONG_HEADER, data, 9)
    name_count, names_at = fields[17:19]
    object_count, at = fields[21:23]
    print(magic.decode(), version, length, register, text(fields[0]), text(fields[1]), text(fields[8]))
    names = [text(data[names_at + 48 * i:names_at + 48 * i + 48]) for i in range(name_count)]
    for _ in range(object_count):
        code, handle, original, _flags, attributes, visible, primary, relations, labels, symbols, own, nils = \
            struct.unpack_from("<IIiHhhhihhih", data, at)
        at += 34
        values = []
        for _ in range(attributes):
            name, occurrence, size = struct.unpack_from("<HhH", data, at)
            value = data[at + 6:at + 6 + size].decode("cp1250").replace("\0", "|")
            values.append(f"{names[name]}={value}")
            at += 6 + size
        points = [struct.unpack_from("<IH", data, at + 6 * i)[0] for i in range(visible)]
        at += 6 * (visible + primary) + 7 * (relations + nils) + 52 * labels + 45 * symbols + own
        print(code, f"{handle & 15}:{handle >> 4}", *values, *points)


if __name__ == "__main__":
    if sys.argv[1] == "make":
        with open(sys.argv[5], "wb") as job:
            job.write(make(*map(int, sys.argv[2:5])))
    else:
        with open(sys.argv[2], "rb") as job:
            dump(job.read())
