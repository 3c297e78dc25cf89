"""The update service and its object store: what an honest installation gets, and what everybody else does not."""

import base64
import hashlib
import io
import json
import uuid
import zipfile

from cryptography.hazmat.primitives import hashes, serialization
from cryptography.hazmat.primitives.asymmetric import ec

from driver import PASSWORD, SandboxTest

API = "https://api.velmor.test/mobile/v1/updates/"
PURPOSES = {"installations": "register", "grants": "grant"}


class UpdatesTest(SandboxTest):
    def setUp(self):
        super().setUp()
        self.token = self.identity.sign_in("ada@example.test", PASSWORD)["IdToken"]
        self.key = ec.generate_private_key(ec.SECP256R1())
        self.public = self.key.public_key().public_bytes(serialization.Encoding.X962,
                                                         serialization.PublicFormat.UncompressedPoint)
        self.name = str(uuid.uuid4())
        self.counter = 0

    def post(self, operation, body):
        status, _, answer = self.sandbox.ask("POST", API + operation, body, {"Authorization": f"Bearer {self.token}"})
        return status, answer

    def envelope(self, operation, fields):
        purpose = PURPOSES.get(operation, operation)
        challenge = self.post("challenges", {"installationId": self.name, "purpose": purpose})[1]
        payload = json.dumps(fields).encode()
        lines = ["velmor-updates-v1", purpose, self.name, challenge["challengeId"], challenge["challenge"], ""]
        digest = hashlib.sha256("\n".join(lines).encode() + hashlib.sha256(payload).digest()).digest()
        self.counter += 1
        signature = self.key.sign(digest + self.counter.to_bytes(8, "big"), ec.ECDSA(hashes.SHA256()))
        proof = {"type": "desktop-key-v1", "counter": self.counter, "signatureBase64": text(signature)}
        first = operation == "installations"
        if first:
            proof["publicKeyBase64"] = text(self.public)
        return {"installationId": self.name, "challengeId": challenge["challengeId"], "payloadBase64": text(payload),
                "attestation" if first else "assertion": text(json.dumps(proof).encode())}

    def send(self, operation, fields=None):
        return self.post(operation, self.envelope(operation, fields or {}))

    def register(self, operation="installations"):
        return self.send(operation, {"keyId": text(hashlib.sha256(self.public).digest())})

    def test_a_release_is_delivered_piece_by_piece(self):
        self.assertEqual(self.register(), (200, {"installationId": self.name}))
        catalog = json.loads(base64.b64decode(self.send("check")[1]["payloadBase64"]))
        target, = catalog["targets"]
        address = self.send("grants", {"releaseId": target["releaseId"]})[1]["downloadUrl"]
        half = target["archiveBytes"] // 2
        pieces = [self.sandbox.ask("GET", address, headers={"Range": f"bytes={first}-{last}"})[2]
                  for first, last in ((0, half - 1), (half, target["archiveBytes"] - 1))]
        archive = b"".join(pieces)
        self.assertEqual(hashlib.sha256(archive).hexdigest(), target["releaseId"])
        self.assertEqual(set(zipfile.ZipFile(io.BytesIO(archive)).namelist()), {file["path"] for file in target["files"]})

        self.sandbox.control("POST", "/links/expire")
        self.assertEqual(self.sandbox.ask("GET", address)[0], 403)

    def test_it_answers_only_who_proves_to_hold_the_key(self):
        self.register()
        envelope = self.envelope("check", {})
        self.assertEqual(self.post("check", envelope)[0], 200)
        self.assertEqual(self.post("check", envelope), (403, {"code": "INVALID_ATTESTATION"}), "a spent challenge")
        self.counter -= 1
        self.assertEqual(self.send("check")[0], 403, "a counter that stands still")
        self.key = ec.generate_private_key(ec.SECP256R1())
        self.assertEqual(self.send("check")[0], 403, "another key")

    def test_a_removed_registration_is_renewed(self):
        self.register()
        self.assertEqual(self.send("remove")[0], 200)
        self.assertEqual(self.send("check"), (404, {"code": "INSTALLATION_NOT_FOUND"}))
        self.assertEqual(self.register("rebind")[0], 200)
        self.assertEqual(self.send("check")[0], 200)

    def test_it_waits_for_the_exported_request_when_told_to(self):
        self.sandbox.control("POST", "/updates", {"approves": False})
        self.assertEqual(self.register(), (403, {"code": "DESKTOP_INSTALLATION_NOT_APPROVED"}))
        self.sandbox.control("POST", "/updates/approve", {
            "version": 1, "installationId": self.name, "publicKeyBase64": text(self.public), "proofType": "desktop-key-v1",
            "publicKeySHA256": hashlib.sha256(self.public).hexdigest()})
        self.assertEqual(self.register("rebind")[0], 200)


def text(data):
    return base64.b64encode(data).decode()
