#!/usr/bin/env python3
"""Looks at DXF text files with nothing but the DXF reference at hand: tables, section markers and the groups that may
stand behind each, values within their range, handles that are unique and lead somewhere, table entries for every name
used, names and kinds of entities that the release allows. Prints what is wrong; exit status 1 when there is something."""
import re
import sys
from collections import Counter, namedtuple

Object = namedtuple("Object", "section name groups")

# What an entity can't do without, behind the marker of its own section.
REQUIRED = {
    "LINE": ("AcDbLine", (10, 20, 11, 21)), "POINT": ("AcDbPoint", (10, 20)),
    "CIRCLE": ("AcDbCircle", (10, 20, 40)), "ARC": ("AcDbArc", (10, 20, 40, 50, 51)),
    "ELLIPSE": ("AcDbEllipse", (10, 11, 40, 41, 42)), "LWPOLYLINE": ("AcDbPolyline", (90, 70)),
    "SPLINE": ("AcDbSpline", (70, 71, 72, 73, 40, 10)), "TEXT": ("AcDbText", (10, 20, 40, 1)),
    "MTEXT": ("AcDbMText", (10, 20, 40, 71, 1)), "INSERT": (None, (2, 10, 20)),
    "ATTRIB": ("AcDbAttribute", (10, 40, 1, 2, 70)), "ATTDEF": ("AcDbAttributeDefinition", (2, 3, 70)),
    "HATCH": ("AcDbHatch", (10, 2, 70, 71, 91, 75, 76, 98)), "SOLID": ("AcDbTrace", (10, 11, 12)),
    "DIMENSION": ("AcDbDimension", (10, 70, 3)), "LEADER": ("AcDbLeader", (3, 76, 10)),
    "VIEWPORT": ("AcDbViewport", (10, 40, 41, 69)), "3DFACE": ("AcDbFace", (10, 11, 12)),
    "LAYER": ("AcDbLayerTableRecord", (2, 70, 62, 6)), "STYLE": ("AcDbTextStyleTableRecord", (2, 70, 3)),
    "LTYPE": ("AcDbLinetypeTableRecord", (2, 70, 3, 72, 73, 40)), "LAYOUT": ("AcDbLayout", (1, 70, 71, 330)),
}
# The groups that may stand behind a marker; "10p" is a point.
GROUPS = {
    "AcDbEntity": "8 6 48 60 62 67 92 160 284 310 347 348 370 390 410 420 430 440",
    "AcDbLine": "39 10p 11p 210p", "AcDbPoint": "39 10p 50 210p", "AcDbCircle": "39 10p 40 210p", "AcDbArc": "50 51 210p",
    "AcDbEllipse": "10p 11p 40 41 42 210p", "AcDbSpline": "70 71 72 73 74 40 41 42 43 44 10p 11p 12p 13p 210p",
    "AcDbPolyline": "90 70 43 38 39 10p 40 41 42 91 210p", "AcDb2dPolyline": "66 10p 39 70 40 41 71 72 73 74 75 210p",
    "AcDb3dPolyline": "66 10p 70 75", "AcDbVertex": "", "AcDb2dVertex": "10p 40 41 42 50 70 91",
    "AcDb3dPolylineVertex": "10p 70", "AcDbPolyFaceMeshVertex": "10p 70", "AcDbPolygonMeshVertex": "10p 70",
    "AcDbFaceRecord": "10p 70 71 72 73 74", "AcDbPolyFaceMesh": "66 10p 70 71 72",
    "AcDbPolygonMesh": "66 10p 70 71 72 73 74 75", "AcDbTrace": "10p 11p 12p 13p 39 210p", "AcDbFace": "10p 11p 12p 13p 70",
    "AcDbText": "39 10p 40 1 50 41 51 7 71 72 73 11p 210p", "AcDbAttribute": "280 2 70 73 74",
    "AcDbAttributeDefinition": "280 3 2 70 73 74",
    "AcDbMText": "10p 40 41 42 43 44 45 46 71 72 73 1 3 7 50 11p 90 63 421 431 441 210p",
    "AcDbBlockReference": "66 2 10p 41 42 43 50 210p", "AcDbMInsertBlock": "66 2 10p 41 42 43 44 45 50 70 71 210p",
    "AcDbDimension": "280 2 10p 11p 12p 70 1 71 72 41 42 51 53 73 74 75 3 210p", "AcDbRay": "10p 11p", "AcDbXline": "10p 11p",
    "AcDbAlignedDimension": "12p 13p 14p 50 52", "AcDbRotatedDimension": "", "AcDbRadialDimension": "15p 40",
    "AcDbDiametricDimension": "15p 40", "AcDb3PointAngularDimension": "13p 14p 15p 16p",
    "AcDb2LineAngularDimension": "13p 14p 15p 16p", "AcDbOrdinateDimension": "13p 14p",
    "AcDbBlockBegin": "2 70 10p 3 1 4", "AcDbBlockEnd": "", "AcDbRegAppTableRecord": "2 70",
    "AcDbLayerTableRecord": "2 70 62 420 430 6 290 370 390 347 348",
    "AcDbTextStyleTableRecord": "2 70 40 41 50 71 42 3 4", "AcDbBlockTableRecord": "2 340 70 280 281 310",
    "AcDbLinetypeTableRecord": "2 70 3 72 73 40 49 74 75 340 46 50 44 45 9", "AcDbDictionary": "280 281 3 350 360",
}
GROUPS = {marker: {c for code in codes.split() for c in
                   ((int(code[:-1]) + i for i in (0, 10, 20)) if code[-1] == "p" else (int(code),))}
          for marker, codes in GROUPS.items()}
# Which table a name belongs to.
NAMES = {"LAYER": lambda n, c: c == 8, "LTYPE": lambda n, c: c == 6,
         "STYLE": lambda n, c: c == 7 and n in ("TEXT", "ATTRIB", "ATTDEF", "MTEXT"),
         "DIMSTYLE": lambda n, c: c == 3 and n in ("DIMENSION", "LEADER", "TOLERANCE"),
         "BLOCK_RECORD": lambda n, c: c == 2 and n in ("INSERT", "DIMENSION")}
TABLES = ["VPORT", "LTYPE", "LAYER", "STYLE", "VIEW", "UCS", "APPID", "DIMSTYLE", "BLOCK_RECORD"]
# The releases in which entities appeared; the others need an entry in the list of classes, as do objects.
SINCE = {name: release for release, names in {
    "AC1004": "LINE POINT CIRCLE ARC TRACE SOLID TEXT SHAPE INSERT ATTDEF ATTRIB POLYLINE VERTEX SEQEND DIMENSION 3DFACE "
              "BLOCK ENDBLK",
    "AC1009": "VIEWPORT",
    "AC1012": "ELLIPSE SPLINE MTEXT LEADER TOLERANCE RAY XLINE 3DSOLID REGION BODY MLINE ACAD_PROXY_ENTITY OLEFRAME "
              "DICTIONARY XRECORD GROUP MLINESTYLE ACAD_PROXY_OBJECT",
    "AC1014": "LWPOLYLINE HATCH IMAGE OLE2FRAME"}.items() for name in names.split()}
LINE_WEIGHTS = {-3, -2, -1, 0, 5, 9, 13, 15, 18, 20, 25, 30, 35, 40, 50, 53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211}


def objects(path):
    data = open(path, "rb").read()
    if not re.search(rb"\n *0\r?\nEOF\r?\n\Z", data):
        yield Object("", "end", [])
    lines = data.decode("utf-8", errors="surrogateescape").split("\n")
    current, section = None, ""
    for code, value in zip(lines[0::2], lines[1::2]):
        code, value = int(code), value.rstrip("\r")
        if code == 0:
            if current:
                yield Object(section, *current)
            current = value, []
        else:
            current[1].append((code, value))
            if current[0] == "SECTION" and len(current[1]) == 1:
                section = value
    yield Object(section, *current)


def is_valid_name(kind, name, version):
    if not name:
        return kind == "STYLE"  # of a shape file
    if kind in ("BLOCK", "BLOCK_RECORD", "VPORT") or (kind == "LAYER" and version >= "AC1015"):
        name = name.removeprefix("*")  # of layers that a program keeps for itself
    name = re.sub(r"\\U\+[0-9A-Fa-f]{4}", "x", name)
    if version < "AC1015":
        return re.fullmatch(r"[A-Za-z0-9$_|\-\x80-\U0010ffff]{1,31}", name)
    return len(name) <= 255 and not re.search(r'[<>/\\":;?*=`,]', name)


def is_valid_value(code, value):
    kind = next(k for last, k in (
        (9, "text"), (59, "real"), (79, 15), (99, 31), (109, "text"), (149, "real"), (159, "text"), (169, 63), (179, 15),
        (209, "text"), (239, "real"), (269, "text"), (289, 15), (299, 1), (319, "text"), (369, "handle"), (389, 15),
        (399, "handle"), (409, 15), (419, "text"), (429, 31), (439, "text"), (459, 31), (469, "real"), (479, "text"),
        (481, "handle"), (1004, "text"), (1005, "handle"), (1009, "text"), (1059, "real"), (1070, 15), (1071, 31)) if code <= last)
    if kind == "text":
        return len(value) <= (255 if code == 1000 else 2049) and not re.search("[\0-\x1f]", value)
    if kind == "real":
        return re.fullmatch(r" *-?\d+(\.\d*)?(E[+-]?\d+)?", value)
    if kind == "handle":
        return re.fullmatch(r"[0-9A-F]{1,16}", value)
    if not re.fullmatch(r" *-?\d+", value):
        return False
    number = int(value)
    if code == 370:
        return number in LINE_WEIGHTS
    return number in (0, 1) if kind == 1 else -(1 << kind) <= number < 1 << kind


def check_groups(o, version):
    """Each group by itself: where it stands and what it holds."""
    modern, marker, braces = version >= "AC1015", None, False
    what = f"{o.name} {next((v for c, v in o.groups if c in (5, 105)), None)}"
    for code, value in o.groups:
        if code == 100:
            marker = value
        if not is_valid_value(code, value):
            yield f"{what} has {value[:40]!r} in group {code}"
        if o.name == "MTEXT" and code in (1, 3) and not modern and len(value.encode(errors="surrogateescape")) > 255:
            yield f"{what} has a line that is too long"
        if code == 102:
            braces = value != "}"
        elif code != 100 and not braces and code < 1000 and marker in GROUPS and code not in GROUPS[marker]:
            yield f"{what} has group {code} in the section {marker}"
        if version < "AC1012" and code in (100, 102, 330, 420, 370):
            yield f"{what} has group {code}, which this release doesn't know"


def check_structure(all_objects, version):
    """What has to be there in each file, and how its parts refer to each other."""
    modern = version >= "AC1012"
    tables = [next((v for c, v in o.groups if c == 2), "") for o in all_objects if o.name == "TABLE"]
    if version >= "AC1009" and tables != TABLES[: 9 if modern else 8]:
        yield f"the tables are {tables}"
    classes = {v for o in all_objects if o.name == "CLASS" for c, v in o.groups if c == 1}
    for name in {o.name for o in all_objects if o.section in ("ENTITIES", "BLOCKS", "OBJECTS")} - {"ENDSEC", "SECTION", "EOF"}:
        if name not in classes and SINCE.get(name, "AC9999") > version:
            yield f"{name} is neither known to this release nor in the list of classes"
    records = Counter((o.name, v.upper()) for o in all_objects if o.section == "TABLES" and o.name not in ("TABLE", "VPORT")
                      for c, v in o.groups if c == 2 and v)
    yield from (f"{name} {record} stands {n} times" for (name, record), n in records.items() if n > 1)
    blocks = {v.upper() for o in all_objects if o.name == "BLOCK" for c, v in o.groups if c == 2}
    if modern and blocks != {record for name, record in records if name == "BLOCK_RECORD"}:
        yield "the blocks are not those of the table of blocks"
    if not modern:
        return
    by_handle = {v: o for o in all_objects if o.section != "HEADER" for c, v in o.groups if c == (105 if o.name == "DIMSTYLE" else 5)}
    seed = next((g[i + 1][1] for o in all_objects if o.section == "HEADER" for g in [o.groups]
                 for i in range(len(g)) if g[i] == (9, "$HANDSEED")), "0")
    if by_handle and int(seed, 16) <= max(int(h, 16) for h in by_handle):
        yield f"$HANDSEED {seed} is too low"
    for handle, o in by_handle.items():
        what = f"{o.name} {handle}"
        for code, value in o.groups:
            if (320 <= code <= 369 or 390 <= code <= 399) and value != "0" and value not in by_handle:
                yield f"{what} refers to {value} ({code}), which isn't there"
        if o.name == "DICTIONARY":
            entries = [v for c, v in o.groups if c == 3]
            if len({e.upper() for e in entries}) < len(entries):
                yield f"{what} has a name twice"
        if o.name == "LAYOUT" and version >= "AC1015":
            block = by_handle.get([v for c, v in o.groups[[c for c, _ in o.groups].index(100):] if c == 330][0])
            if not block or (340, handle) not in block.groups:
                yield f"{what} and its block don't know each other"


def check(path):
    everything = list(objects(path))
    faults, handles, owners, used, known = [], Counter(), [], {}, {}
    version = next((g[i + 1][1] for o in everything if o.section == "HEADER" for g in [o.groups]
                    for i in range(len(g)) if g[i] == (9, "$ACADVER")), "")
    if everything[0].name == "end":
        faults.append("the file doesn't end with EOF and a line's end")
    faults += check_structure(everything, version)
    parts = None  # what may follow the entity before, up to a SEQEND
    for o in everything:
        section, name, groups = o
        codes = [c for c, _ in groups]
        if section not in ("HEADER", "CLASSES", "ACDSDATA", ""):
            faults += check_groups(o, version)
        if section in ("HEADER", "CLASSES", "ACDSDATA", "") or name in ("SECTION", "ENDSEC", "ENDTAB", "EOF"):
            continue
        modern = version >= "AC1015"
        handle = next((v for c, v in groups if c == (105 if name == "DIMSTYLE" else 5)), None)
        what = f"{name} {handle}"
        if name in ("VERTEX", "ATTRIB", "SEQEND"):
            if not parts or name not in (parts, "SEQEND"):
                faults.append(f"{what} follows no polyline and no block reference with attributes")
            if name == "SEQEND":
                parts = None
        else:
            if parts:
                faults.append(f"the SEQEND before {what} is missing")
            follow = any(c == 66 and int(v) for c, v in groups)
            parts = "VERTEX" if name == "POLYLINE" else "ATTRIB" if name == "INSERT" and follow else None
        if handle:
            handles[handle] += 1
        elif modern:
            faults.append(f"{what} has no handle")
        if modern:
            if 100 not in codes and name != "ACDBPLACEHOLDER":  # which has no data
                faults.append(f"{what} has no section marker")
            front = groups[: codes.index(100)] if 100 in codes else groups
            braces = False
            for c, v in front:
                if c == 102:
                    braces = v != "}"
                elif c == 330 and not braces:
                    owners.append((what, v))
        if name == "TABLE":
            continue
        marker, required = REQUIRED.get(name, (None, ()))
        if modern and marker and (100, marker) not in groups:
            faults.append(f"{what} lacks the section {marker}")
        faults += [f"{what} lacks group {c}" for c in required if c not in codes and (modern or c in (10, 20, 2))]
        if section == "TABLES" or name == "BLOCK":
            own = next((v for c, v in groups if c == 2), "")
            if not is_valid_name(name, own, version):
                faults.append(f"{what} can't be called {own!r} in this release")
        if section == "TABLES":
            known.setdefault(name, set()).update(v.upper() for c, v in groups if c == 2)
        elif section in ("ENTITIES", "BLOCKS"):
            if name == "BLOCK" and not modern:
                known.setdefault("BLOCK_RECORD", set()).update(v.upper() for c, v in groups if c == 2)
            extended = next((i for i, c in enumerate(codes) if c >= 1000), len(codes))
            for table, fits in NAMES.items():
                for c, v in groups[:extended]:
                    if v and fits(name, c):
                        used.setdefault((table, v.upper()), what)
    faults += [f"handle {h} stands {n} times" for h, n in handles.items() if n > 1]
    faults += [f"{what} has the owner {o}, which isn't there" for what, o in owners if o != "0" and not handles[o]]
    faults += [f"{what} names {n}, which is in no table {t}" for (t, n), what in used.items() if n not in known.get(t, ())]
    return faults


if __name__ == "__main__":
    bad = 0
    for path in sys.argv[1:]:
        for fault in check(path):
            print(f"{path}: {fault}")
            bad = 1
    sys.exit(bad)
