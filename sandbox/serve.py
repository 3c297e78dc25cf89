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
from cases import Cases
from documents import Documents
from hosts import content_stores, identity_pool, service_web
from hosts.account_api import AccountApi
from hosts.content_api import ContentApi
from hosts.research_api import ResearchApi
from hosts.research_site import ResearchSite, foreign_host
from hosts.sign_in_pages import PROVIDER_HOST, SignInPages
from hosts.update_api import UpdateApi
from hosts.user_pool import UserPool
from people import People
from releases import Releases
from research.accounts import Accounts
from research.frame import FOREIGN_HOST
from research_runs import ResearchRuns
from server import Server
from settings import read_settings
from sign_ins import SignIns
from store import Store, write_private
from tokens import Tokens

CONFIGURATION = pathlib.Path(__file__).parents[1] / "resources" / "MobileConfiguration.json"


def main():
    starter = os.getppid()
    arguments = read_arguments()
    folder = arguments.state.absolute()
    folder.mkdir(mode=0o700, parents=True, exist_ok=True)
    lock = open(folder / "lock", "w")
    try:
        fcntl.flock(lock, fcntl.LOCK_EX | fcntl.LOCK_NB)
    except BlockingIOError:
        sys.exit(f"Another sandbox runs in {folder}")
    ready = folder / "sandbox.json"
    ready.unlink(missing_ok=True)

    server, releases = build(folder, arguments)
    asked_to_end = threading.Event()
    for number in (signal.SIGTERM, signal.SIGINT):
        signal.signal(number, lambda *_: asked_to_end.set())
    write_private(ready, json.dumps({
        "proxy": server.address,
        "authority": str(server.authority.certificate),
        "certificates": str(server.authority.certificates),
        "process": os.getpid(),
        "updates": releases.configuration(),
    }, indent=2).encode())
    print(f"The sandbox listens at {server.address}", file=sys.stderr, flush=True)
    while not asked_to_end.is_set() and (arguments.stay or os.getppid() == starter):
        server.handle_request()
    ready.unlink(missing_ok=True)


def build(folder, arguments):
    settings = read_settings(arguments.configuration, arguments.service_host, arguments.identity_endpoint)
    store = Store(folder / "state.json")
    with store:
        people = People(store.data, settings.user_pool)
    tokens = Tokens(folder / "tokens.key", store.data, settings)
    documents, cases = Documents(store.data), Cases(store.data)
    research, runs = Accounts(store.data, people), ResearchRuns(store.data)
    releases = Releases(folder, store.data, f"velmor-releases.s3.xx-test-1.{arguments.object_store_domain}",
                        arguments.configuration)
    updates = UpdateApi(store.data, tokens, releases)
    hosts = {
        **build_hosts(settings, people, tokens, documents, cases, runs, updates),
        releases.host: updates.object_store(),
        arguments.research_host: ResearchSite(research).routes(),
        FOREIGN_HOST: foreign_host(),
    }
    server = Server(arguments.port, Authority(folder, [*hosts, "localhost"]), store, hosts)
    server.control = control.routes(server, people, tokens, documents, cases, research, runs, releases, updates)
    return server, releases


def build_hosts(settings, people, tokens, documents, cases, runs, updates):
    pages = SignInPages(settings, people, tokens)
    content = ContentApi(settings, documents, cases, tokens)
    return {
        settings.service_host: service_web.routes(),
        settings.api_host: {**AccountApi(people, tokens).routes(), **content.routes(),
                            **ResearchApi(runs, tokens).routes(), **updates.routes()},
        settings.content_host: content_stores.content_host(documents, content.visitors),
        settings.document_store: content_stores.object_store(documents),
        settings.render_store: content_stores.object_store(documents),
        settings.sign_in_host: pages.routes(),
        PROVIDER_HOST: pages.provider_routes(),
        settings.user_pool_host: UserPool(settings, people, tokens, SignIns(people, tokens)).routes(),
        settings.identity_pool_host: identity_pool.routes(settings, tokens),
    }


def read_arguments():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--state", type=pathlib.Path, required=True, metavar="FOLDER", help="where everything is kept")
    parser.add_argument("--port", type=int, default=0, help="loopback port; a free one by default")
    parser.add_argument("--stay", action="store_true", help="go on when the process that started it has ended")
    parser.add_argument("--service-host", default="app.velmor.test", help="host of the service's web application")
    parser.add_argument("--identity-endpoint", default="cognito-idp.{region}.identity.test",
                        help="host of the identity provider's user pools")
    parser.add_argument("--research-host", default="www.research-site.test", help="host of the legal research site")
    parser.add_argument("--object-store-domain", default="storage.test",
                        help="public domain of the object store that has the web builds")
    parser.add_argument("--configuration", type=pathlib.Path, default=CONFIGURATION, metavar="FILE",
                        help="the program's MobileConfiguration.json")
    return parser.parse_args()


if __name__ == "__main__":
    main()
