#!/usr/bin/env python3
"""Looks at DXF text files with nothing but the DXF reference at hand: required groups, section markers,
unique handles, owners that exist, table entries for every name used, names that the release allows, a SEQEND
behind vertices and attributes and nowhere else. Prints what is wrong; exit status 1 when there is something."""
import re
import sys
from collections import Counter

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
# Which table a name belongs to.
NAMES = {"LAYER": lambda n, c: c == 8, "LTYPE": lambda n, c: c == 6,
         "STYLE": lambda n, c: c == 7 and n in ("TEXT", "ATTRIB", "ATTDEF", "MTEXT"),
         "DIMSTYLE": lambda n, c: c == 3 and n in ("DIMENSION", "LEADER", "TOLERANCE"),
         "BLOCK_RECORD": lambda n, c: c == 2 and n in ("INSERT", "DIMENSION")}


def objects(path):
    lines = open(path, encoding="utf-8", errors="replace").read().split("\n")
    current, section = None, ""
    for code, value in zip(lines[0::2], lines[1::2]):
        code, value = int(code), value.rstrip("\r")
        if code == 0:
            if current:
                yield section, current
            current = (value, [])
        else:
            current[1].append((code, value))
            if current[0] == "SECTION" and len(current[1]) == 1:
                section = value
    yield section, current


def is_valid_name(kind, name, version):
    if not name:
        return kind == "STYLE"  # of a shape file
    if kind in ("BLOCK", "BLOCK_RECORD", "VPORT"):
        name = name.removeprefix("*")
    name = re.sub(r"\\U\+[0-9A-Fa-f]{4}", "x", name)
    if version < "AC1015":
        return re.fullmatch(r"[A-Za-z0-9$_|\-\x80-\U0010ffff]{1,31}", name)
    return len(name) <= 255 and not re.search(r'[<>/\\":;?*=`,]', name)


def check(path):
    faults, handles, owners, used, known = [], Counter(), [], {}, {}
    version, parts = "", None  # parts: what may follow the entity before, up to a SEQEND
    for section, (name, groups) in objects(path):
        codes = [c for c, _ in groups]
        if section == "HEADER":
            version = next((groups[i + 1][1] for i, g in enumerate(groups) if g == (9, "$ACADVER")), version)
            continue
        if section in ("CLASSES", "ACDSDATA") or name in ("SECTION", "ENDSEC", "ENDTAB", "EOF"):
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
