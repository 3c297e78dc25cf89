#!/usr/bin/env python3
"""Fails when a source file includes a room that stands below its own, or goes up a folder.

The rooms come as arguments, in their order; a room may include itself and those before it."""

import pathlib
import re
import sys

source, rooms = pathlib.Path(sys.argv[1]), sys.argv[2:]
INCLUDE = re.compile(r'^\s*#\s*include\s*(["<])([^">]+)[">]')


def faults():
    for path in sorted(source.rglob("*")):
        if path.suffix not in (".h", ".cpp"):
            continue
        place = path.relative_to(source)
        own = rooms.index(place.parts[0]) if place.parts[0] in rooms else None
        if own is None:
            yield f"{place}: this room is not in the list of CMakeLists.txt"
            continue
        for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
            found = INCLUDE.match(line)
            if not found:
                continue
            mark, target = found.group(1), found.group(2).split("/")
            if mark == "<" and ".." not in target and target[0] not in rooms:
                continue  # A library's.
            if mark == "<" or ".." in target or target[0] not in rooms:
                yield f'{place}:{number}: include "room/file.h", from the folder of the rooms'
            elif rooms.index(target[0]) > own:
                yield f"{place}:{number}: {place.parts[0]} may not include {target[0]}, which stands below it"


found = list(faults())
print("\n".join(found), end="\n" if found else "", file=sys.stderr)
sys.exit(1 if found else 0)
