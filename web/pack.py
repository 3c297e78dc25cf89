#!/usr/bin/env python3
"""pack.py SOURCE TARGET [CONFIGURATION]: makes a web build of a web application. It gets the program's script for the
research site, joined from its modules, unless it brings its own, and the service's address from the program's
configuration. Then come the two records that the program checks before it serves the build: what the build needs of the
program, then the digest of every file."""

import hashlib
import json
import pathlib
import shutil
import subprocess
import sys

ADAPTER = "native-automation/scc-adapter.js"
SCRIPTS = pathlib.Path(__file__).parent / "native-automation"
CONFIGURATION = pathlib.Path(__file__).parents[1] / "resources" / "MobileConfiguration.json"


def files(root):
    for path in sorted(path for path in root.rglob("*") if path.is_file()):
        data = path.read_bytes()
        yield {
            "path": path.relative_to(root).as_posix(),
            "sha256": hashlib.sha256(data).hexdigest(),
            "sizeBytes": len(data),
        }


def join(script):
    """Makes one script of the module and the folder of its name, because that is all that foreign pages take."""
    # The script names the paths of its parts. From its own folder they are the same on every computer. The program takes
    # no script of more than 256 KiB.
    packed = subprocess.run(
        ["esbuild", script.name, "--bundle", "--format=iife", "--charset=utf8", "--minify-whitespace",
         '--banner:js="use strict";'],
        cwd=script.parent, stdout=subprocess.PIPE, check=True)
    script.write_bytes(packed.stdout)
    shutil.rmtree(script.with_suffix(""), ignore_errors=True)


def write(path, record):
    path.write_text(json.dumps(record, indent=2) + "\n", encoding="utf-8")


def pack(source, target, configuration=CONFIGURATION):
    shutil.rmtree(target, ignore_errors=True)
    # The program serves no maps of sources.
    shutil.copytree(source, target, ignore=shutil.ignore_patterns("pack.py", "__pycache__", ".*", "*.map"))
    if not (target / ADAPTER).exists():
        shutil.copytree(SCRIPTS, target / SCRIPTS.name)
    join(target / ADAPTER)
    origin = json.loads(pathlib.Path(configuration).read_text(encoding="utf-8"))["apiOrigin"].removesuffix("/")
    (target / "assets").mkdir(exist_ok=True)
    (target / "assets" / "service.js").write_text(f"export const api = {json.dumps(origin)};\n", encoding="utf-8")
    contents = list(files(target))
    digests = {file["path"]: file["sha256"] for file in contents}
    write(target / "velmor-web-build.json", {
        "web": {"revision": hashlib.sha256(json.dumps(contents).encode()).hexdigest()[:40]},
        "supportedNativePlatforms": ["macos"],
        "nativeBridge": {"version": "1.9.0"},
        "computerUse": {"action": "scc.search", "adapterSHA256": digests[ADAPTER]},
    })
    write(target / "velmor-files.json", {"version": 1, "files": list(files(target))})


if __name__ == "__main__":
    try:
        pack(*map(pathlib.Path, sys.argv[1:]))
    except subprocess.CalledProcessError as failed:
        sys.exit(failed.returncode)  # It has said what is wrong.
