"""Drives the sandbox from outside, as the program does: through its proxy, with its authority."""

import http.client
import json
import pathlib
import signal
import ssl
import subprocess
import sys
import tempfile
import time
import unittest
import urllib.parse

from identity_client import IdentityClient

CONFIGURATION = pathlib.Path(__file__).parents[2] / "resources" / "MobileConfiguration.json"
PASSWORD = "Sandbox-Pass-1"
SERVE = pathlib.Path(__file__).parents[1] / "serve.py"


class Sandbox:
    def __init__(self, folder):
        self.folder = pathlib.Path(folder)
        self.start()

    def start(self):
        self.log = open(self.folder / "log", "ab")
        self.process = subprocess.Popen([sys.executable, SERVE, "--state", self.folder], stderr=self.log)
        ready = self.folder / "sandbox.json"
        wait_until(lambda: ready.exists() or self.process.poll() is not None)
        self.ready = json.loads(ready.read_text())
        self.port = int(self.ready["proxy"].rpartition(":")[2])

    def stop(self):
        self.process.send_signal(signal.SIGTERM)
        status = self.process.wait(10)
        self.log.close()
        return status

    def connect(self, host, authority=None, timeout=10):
        trust = ssl.create_default_context(cafile=authority or self.ready["authority"])
        connection = http.client.HTTPSConnection("127.0.0.1", self.port, context=trust, timeout=timeout)
        connection.set_tunnel(host, 443)
        return connection

    def ask(self, method, address, body=None, headers=None, **options):
        """One request on a connection of its own: status, headers, body (read as JSON where it is)."""
        host, slash, path = address.removeprefix("https://").partition("/")
        connection = self.connect(host, **options)
        try:
            return exchange(connection, method, slash + path, body, headers)
        finally:
            connection.close()

    def control(self, method, path, body=None):
        connection = http.client.HTTPConnection("127.0.0.1", self.port, timeout=10)
        try:
            return exchange(connection, method, path, body)[2]
        finally:
            connection.close()


def wait_until(condition):
    deadline = time.monotonic() + 20
    while not condition():
        if time.monotonic() > deadline:
            raise AssertionError("waited in vain")
        time.sleep(0.02)


def exchange(connection, method, path, body=None, headers=None):
    if isinstance(body, dict):
        body = json.dumps(body)
    connection.request(method, path, body, {"User-Agent": "sandbox-tests", **(headers or {})})
    answer = connection.getresponse()
    content = answer.read()
    if "json" in answer.headers.get("Content-Type", ""):
        content = json.loads(content)
    return answer.status, answer.headers, content


class SandboxTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.folder = tempfile.TemporaryDirectory()
        cls.sandbox = Sandbox(cls.folder.name)

    @classmethod
    def tearDownClass(cls):
        cls.sandbox.stop()
        cls.folder.cleanup()

    def setUp(self):
        self.sandbox.control("POST", "/reset")
        self.configuration = json.loads(CONFIGURATION.read_text())["cognito"]
        self.identity = IdentityClient(self.sandbox, self.configuration)

    def code(self, to):
        """The latest code sent to this address."""
        return self.sandbox.control("GET", f"/mailbox?to={urllib.parse.quote(to)}")[-1]["code"]
