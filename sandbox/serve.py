#!/usr/bin/python3
"""Plays the whole outside world on loopback. README.md tells how to use it."""

import argparse
import fcntl
import json
import os
import pathlib
import signal
import sys
import threading

import control
from authority import Authority
from failures import Failures
from hosts import service_web
from server import Journal, Server
from store import write_private


def main():
    arguments = read_arguments()
    folder = arguments.state.absolute()
    folder.mkdir(mode=0o700, parents=True, exist_ok=True)
    lock = open(folder / "lock", "w")
    try:
        fcntl.flock(lock, fcntl.LOCK_EX | fcntl.LOCK_NB)
    except BlockingIOError:
        sys.exit(f"Another sandbox runs in {folder}")

    hosts = {arguments.service_host: service_web.routes()}
    failures, journal = Failures(), Journal()
    authority = Authority(folder, hosts)
    server = Server(arguments.port, authority, hosts, control.routes(hosts, failures, journal), failures, journal)

    ready = folder / "sandbox.json"
    write_private(ready, json.dumps({
        "proxy": server.address,
        "authority": str(authority.certificate),
        "certificates": str(authority.certificates),
        "process": os.getpid(),
    }, indent=2).encode())
    print(f"The sandbox listens at {server.address}", file=sys.stderr, flush=True)
    for number in (signal.SIGTERM, signal.SIGINT):
        signal.signal(number, lambda *_: threading.Thread(target=server.shutdown).start())
    server.serve_forever(poll_interval=0.05)
    ready.unlink()


def read_arguments():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--state", type=pathlib.Path, required=True, metavar="FOLDER", help="where everything is kept")
    parser.add_argument("--port", type=int, default=0, help="loopback port; a free one by default")
    parser.add_argument("--service-host", default="app.velmor.test", help="host of the service's web application")
    return parser.parse_args()


if __name__ == "__main__":
    main()
