"""The proxy, its certificates and what switches on failures."""

import http.client
import json
import pathlib
import ssl
import subprocess
import sys
import tempfile
import unittest

from driver import SERVE, Sandbox, SandboxTest, exchange, wait_until


class ProxyTest(SandboxTest):
    def test_a_known_host_answers_again_and_again_on_one_connection(self):
        connection = self.sandbox.connect("app.velmor.test")
        for _ in range(3):
            status, _, body = exchange(connection, "GET", "/")
            self.assertEqual(status, 200)
            self.assertIn(b"<title>Velmor.Law</title>", body)
        self.assertEqual(exchange(connection, "GET", "/no-such-page")[0], 404)
        connection.close()

    def test_the_certificate_is_for_that_host_alone(self):
        own = pathlib.Path(self.sandbox.ready["certificates"]) / "app.velmor.test.pem"
        connection = self.sandbox.connect("app.velmor.test")
        connection.connect()
        self.assertEqual(ssl.DER_cert_to_PEM_cert(connection.sock.getpeercert(True)), own.read_text())
        self.assertEqual(connection.sock.getpeercert()["subjectAltName"], (("DNS", "app.velmor.test"),))
        connection.close()

    def test_unknown_hosts_and_other_ports_are_refused(self):
        for host, port in (("example.test", 443), ("app.velmor.test", 80), ("www.app.velmor.test", 443)):
            connection = http.client.HTTPConnection("127.0.0.1", self.sandbox.port, timeout=10)
            connection.set_tunnel(host, port)
            with self.assertRaisesRegex(OSError, "502"):
                connection.connect()

    def test_failures_hold_as_often_as_asked(self):
        page = "https://app.velmor.test/"
        self.sandbox.control("POST", "/failures", {
            "at": "GET https://app.velmor.test/", "times": 2, "status": 503, "body": {"code": "busy"}})
        self.assertEqual([self.sandbox.ask("GET", page)[0] for _ in range(3)], [503, 503, 200])

        self.sandbox.control("POST", "/failures", {"at": "CONNECT app.velmor.test", "times": 1, "drop": True})
        with self.assertRaises(OSError):
            self.sandbox.ask("GET", page)
        self.sandbox.control("POST", "/failures", {"at": "CONNECT *", "times": 1, "certificate": "localhost"})
        with self.assertRaises(ssl.SSLCertVerificationError):
            self.sandbox.ask("GET", page)

        for kind in ("silence", "held"):
            self.sandbox.control("POST", "/failures", {"at": "GET *", kind: True})
            with self.assertRaises(TimeoutError):
                self.sandbox.ask("GET", page, timeout=0.3)
            self.sandbox.control("DELETE", "/failures")
            self.assertEqual(self.sandbox.ask("GET", page)[0], 200)

    def test_oversized_replies_come_announced_and_unannounced(self):
        for announced in (True, False):
            self.sandbox.control("POST", "/failures", {
                "at": "*", "times": 1, "bytes": 3_000_001, "announced": announced})
            status, headers, body = self.sandbox.ask("GET", "https://app.velmor.test/")
            self.assertEqual((status, len(body)), (200, 3_000_001))
            self.assertEqual(headers.get("Content-Length"), "3000001" if announced else None)

    def test_requests_are_listed_without_their_secrets(self):
        self.sandbox.ask("GET", "https://app.velmor.test/?bytes=1&code=marker-1",
                         headers={"Authorization": "Bearer marker-2"})
        requests = self.sandbox.control("GET", "/requests")
        self.assertEqual(requests[-1]["request"], "GET https://app.velmor.test/?bytes=1&code=…")
        self.assertEqual(len(requests[-1]["bearer"]), 12)
        self.assertNotIn("marker", json.dumps(requests) + (self.sandbox.folder / "log").read_text())


class LifeTest(unittest.TestCase):
    def test_a_restart_keeps_authority_and_certificates_and_keys_stay_private(self):
        with tempfile.TemporaryDirectory() as folder:
            sandbox = Sandbox(folder)
            authority = pathlib.Path(sandbox.ready["authority"]).read_bytes()
            self.assertNotEqual(subprocess.run([sys.executable, SERVE, "--state", folder],
                                               stderr=subprocess.DEVNULL, timeout=10).returncode, 0)
            self.assertEqual(sandbox.stop(), 0)
            self.assertFalse((sandbox.folder / "sandbox.json").exists())
            sandbox.start()
            self.assertEqual(pathlib.Path(sandbox.ready["authority"]).read_bytes(), authority)
            self.assertEqual(sandbox.ask("GET", "https://app.velmor.test/")[0], 200)
            sandbox.stop()
            for key in sandbox.folder.rglob("*.key"):
                self.assertEqual(key.stat().st_mode & 0o777, 0o600, key)

    def test_it_ends_with_the_process_that_started_it(self):
        with tempfile.TemporaryDirectory() as folder:
            ready = pathlib.Path(folder, "sandbox.json")
            starter = subprocess.Popen(["sh", "-c", '"$@" & wait', "sh", sys.executable, SERVE, "--state", folder],
                                       stderr=subprocess.DEVNULL)
            try:
                wait_until(ready.exists)
            finally:
                starter.kill()
                starter.wait()
            wait_until(lambda: not ready.exists())
