"""Reads a vault with nothing but an owner's key and src/vault/FORMAT.md. Prints each document's id and text.

Usage: read_vault.py VAULT OWNER_ID KEY_IN_HEXADECIMAL
"""

import hashlib
import json
import pathlib
import sys

from cryptography.hazmat.primitives.ciphers.aead import AESGCM


def digest(text):
    return hashlib.sha256(text.encode()).hexdigest()


def open_box(key, box, context):
    return AESGCM(key).decrypt(box[:12], box[12:], context.encode())


def open_file(key, path, context):
    data = path.read_bytes()
    assert data[:8] == b"VLENC001"
    at, number, chunks = 8, 0, []
    while at < len(data):
        end = at + 4 + int.from_bytes(data[at : at + 4], "big")
        chunks.append(open_box(key, data[at + 4 : end], f"{context}\0{number}"))
        at, number = end, number + 1
    assert chunks[-1] == b"" and all(chunks[:-1])
    return b"".join(chunks)


vault, owner, key = pathlib.Path(sys.argv[1]), sys.argv[2], bytes.fromhex(sys.argv[3])
folder = vault / digest(owner)
index = json.loads(open_box(key, (folder / "index.sealed").read_bytes(), f"index.{owner}.v1"))
for storage_key, saved in index["resources"].items():
    resource = saved["manifest"]["resource"]
    for asset in saved["manifest"]["assets"]:
        context = "\0".join([owner, storage_key, resource["revision"], asset["id"]])
        text = open_file(key, folder / saved["directory"] / f"{digest(asset['id'])}.sealed", context)
        assert len(text) == asset["sizeBytes"]
        print(resource["id"], text.decode())
