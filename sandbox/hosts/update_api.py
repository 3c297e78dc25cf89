"""The service's update API, and the object store that holds its archives. Both are strict: they refuse whatever a
careful service would refuse."""

import base64
import binascii
import hashlib
import json
import re
import secrets
import urllib.parse
import uuid

from cryptography.exceptions import InvalidSignature
from cryptography.hazmat.primitives import hashes
from cryptography.hazmat.primitives.asymmetric import ec

from hosts.account_api import fault
from releases import ADDRESS_LIFETIME, now, text
from tickets import Tickets
from web import json_reply, reply

CHALLENGE_LIFETIME = 300
CHUNK = 1024 * 1024
# Operation and what its proof is made for.
PURPOSES = {"installations": "register", "rebind": "rebind", "check": "check", "grants": "grant", "events": "events",
            "remove": "remove"}


class Refused(Exception):
    """Carries the answer."""


class UpdateApi:
    """`data` is the store's. An installation is known by its id; it has a key, the counter of its last proof, and an
    owner while it is registered."""

    def __init__(self, data, tokens, releases):
        self._store = data
        self._tokens = tokens
        self._releases = releases
        self._challenges = Tickets(CHALLENGE_LIFETIME)

    @property
    def _data(self):
        return self._store.setdefault("updates", {"installations": {}, "approved": {}, "events": [],
                                                  "approves": True, "chunk": CHUNK})

    def routes(self):
        return {f"POST /mobile/v1/updates/{operation}": self._for_user(handler) for operation, handler in {
            "challenges": self._challenge,
            "installations": self._proven(self._register),
            "rebind": self._proven(self._register),
            "check": self._proven(self._registered(lambda *_: self._releases.catalog())),
            "grants": self._proven(self._registered(self._grant)),
            "events": self._proven(self._registered(self._hear)),
            "remove": self._proven(self._registered(self._remove)),
        }.items()}

    def object_store(self):
        return {"GET /mobile/releases/*": self._range}

    def switch(self, *, approves=None, chunk=None):
        """Whether new installations are approved at once, and the most bytes that one range may have."""
        given = {"approves": approves, "chunk": chunk}
        self._data.update({name: value for name, value in given.items() if value is not None})

    def approve(self, request):
        """Takes the request that the program exports."""
        key = base64.b64decode(request["publicKeyBase64"])
        if hashlib.sha256(key).hexdigest() != request["publicKeySHA256"] or request["proofType"] != "desktop-key-v1":
            raise ValueError("This is no request of a device")
        self._data["approved"][request["installationId"]] = request["publicKeyBase64"]

    def state(self):
        return {**self._data, "catalog": self._releases.catalog()}

    def _for_user(self, handler):
        def answer(request):
            claims = self._tokens.read(request.bearer, "id")
            if not claims:
                return fault(401, "UNAUTHORIZED")
            try:
                return json_reply(handler(request, claims["sub"]))
            except Refused as refusal:
                return refusal.args[0]
        return answer

    def _challenge(self, request, owner):
        challenge = text(secrets.token_bytes(32))
        about = (request.json["installationId"], request.json["purpose"], owner, challenge)
        return {"challengeId": self._challenges.issue(about), "challenge": challenge, "expiresAt": now(CHALLENGE_LIFETIME)}

    def _proven(self, handler):
        """Passes on what was signed, once it is certain that the installation signed it for this."""
        def answer(request, owner):
            envelope = request.json
            purpose = PURPOSES[request.path.rpartition("/")[2]]
            name, first = envelope["installationId"], purpose == "register"
            # A challenge is spent by whoever shows it.
            asked = self._challenges.take(envelope["challengeId"])
            if not asked or asked[:3] != (name, purpose, owner):
                raise Refused(fault(403, "INVALID_ATTESTATION"))
            payload = base64.b64decode(envelope["payloadBase64"])
            proof = json.loads(base64.b64decode(envelope["attestation" if first else "assertion"]))
            installation = self._data["installations"].get(name)
            if first and not installation:
                installation = {"key": proof["publicKeyBase64"], "counter": 0, "owner": None}
            if not installation:
                raise Refused(fault(404, "INSTALLATION_NOT_FOUND"))
            fields = "\n".join(["velmor-updates-v1", purpose, name, envelope["challengeId"], asked[3], ""])
            digest = hashlib.sha256(fields.encode() + hashlib.sha256(payload).digest()).digest()
            if not holds(proof, installation, digest) or first and proof["publicKeyBase64"] != installation["key"]:
                raise Refused(fault(403, "INVALID_ATTESTATION"))
            installation["counter"] = proof["counter"]
            self._data["installations"][name] = installation
            return handler(name, json.loads(payload), owner)
        return answer

    def _register(self, name, about, owner):
        installation = self._data["installations"][name]
        if about["keyId"] != text(hashlib.sha256(base64.b64decode(installation["key"])).digest()):
            raise Refused(fault(403, "INVALID_ATTESTATION"))
        if self._data["approves"]:
            self._data["approved"][name] = installation["key"]
        if self._data["approved"].get(name) != installation["key"]:
            raise Refused(fault(403, "DESKTOP_INSTALLATION_NOT_APPROVED"))
        installation["owner"] = owner
        return {"installationId": name}

    def _registered(self, handler):
        def answer(name, fields, owner):
            if self._data["installations"][name]["owner"] != owner:
                raise Refused(fault(404, "INSTALLATION_NOT_FOUND"))
            return handler(name, fields, owner)
        return answer

    def _grant(self, _, fields, __):
        release = fields["releaseId"]
        size = self._releases.size(release)
        if not size:
            raise Refused(fault(404, "RELEASE_NOT_FOUND"))
        query = urllib.parse.urlencode({
            "X-Amz-Algorithm": "AWS4-HMAC-SHA256",
            "X-Amz-Credential": "SANDBOX/20260101/xx-test-1/s3/aws4_request",
            "X-Amz-Expires": ADDRESS_LIFETIME,
            "X-Amz-SignedHeaders": "host",
            "X-Amz-Signature": self._releases.link(release),
        })
        return {"version": 2, "downloadId": str(uuid.uuid4()), "releaseId": release, "archiveBytes": size,
                "chunkBytes": self._data["chunk"], "expiresAt": now(ADDRESS_LIFETIME),
                "downloadUrl": f"https://{self._releases.host}/mobile/releases/{release}/web.zip?{query}"}

    def _hear(self, _, fields, __):
        known = {event["id"] for event in self._data["events"]}
        self._data["events"] += [event for event in fields["events"] if event["id"] not in known]
        return {"acceptedIds": [event["id"] for event in fields["events"]]}

    def _remove(self, name, *_):
        """The service goes on knowing the key, so that a "rebind" can renew the registration."""
        self._data["installations"][name]["owner"] = None
        return {}

    def _range(self, request):
        archive = self._releases.linked(request.query["X-Amz-Signature"])
        if archive is None:
            return reply(b"<Error><Code>AccessDenied</Code></Error>", "application/xml", 403)
        asked = re.fullmatch(r"bytes=(\d+)-(\d+)", request.headers.get("Range", ""))
        if not asked:
            return reply(archive, "application/zip")
        first, last = int(asked[1]), min(int(asked[2]), len(archive) - 1)
        return reply(archive[first:last + 1], "application/zip", 206,
                     **{"Content-Range": f"bytes {first}-{last}/{len(archive)}"})


def holds(proof, installation, digest):
    """Whether the installation's key signed the digest, later than anything before."""
    counter = proof["counter"]
    if proof["type"] != "desktop-key-v1" or counter <= installation["counter"]:
        return False
    try:
        key = ec.EllipticCurvePublicKey.from_encoded_point(ec.SECP256R1(), base64.b64decode(installation["key"]))
        key.verify(base64.b64decode(proof["signatureBase64"]), digest + counter.to_bytes(8, "big"),
                   ec.ECDSA(hashes.SHA256()))
    except (ValueError, binascii.Error, InvalidSignature):
        return False
    return True
