"""The releases of the web build: packed, signed, and offered in a signed catalog."""

import base64
import datetime
import hashlib
import io
import json
import pathlib
import runpy
import secrets
import shutil
import tempfile
import zipfile

from cryptography.hazmat.primitives import hashes, serialization
from cryptography.hazmat.primitives.asymmetric import padding, rsa

from store import write_private
from tickets import Tickets

WEB = pathlib.Path(__file__).parents[1] / "web"
# The program refuses addresses that last for more than five minutes, by a clock of its own.
ADDRESS_LIFETIME = 120
BRIDGE = "1.9.0"
CHANNEL, ENVIRONMENT = "stable", "production"


class Releases:
    """`data` is the store's, `configuration` the program's file. The key lasts as long as the folder, because programs
    trust only this one."""

    def __init__(self, folder: pathlib.Path, data, host, configuration):
        self.host = host
        self._configuration = configuration
        self._archives = folder / "releases"
        self._store = data
        key_path = folder / "releases.key"
        if not key_path.exists():
            key = rsa.generate_private_key(public_exponent=65537, key_size=3072)
            write_private(key_path, key.private_bytes(
                serialization.Encoding.PEM, serialization.PrivateFormat.PKCS8, serialization.NoEncryption()))
        self._key = serialization.load_pem_private_key(key_path.read_bytes(), None)
        self.expire_links()

    @property
    def _data(self):
        return self._store.setdefault("releases", {"sequence": 0, "catalog": None, "targets": []})

    def configuration(self):
        """The `updates` section for a program that follows these releases."""
        return {"enabled": True, "channel": CHANNEL, "environment": ENVIRONMENT, "publicKeyPEM": self._public(
                    serialization.Encoding.PEM).decode(), "downloadHost": self.host, "appIdPrefix": "SANDBOX000",
                "bridgeVersion": BRIDGE, "capabilities": []}

    def offer(self, *, web=WEB, blank=False, beside=False, target=None, catalog=None):
        """Makes a release of the folder and offers it in place of the earlier ones, or before them: its id. A blank one
        shows nothing and never confirms its start. `target` and `catalog` replace fields of what is signed."""
        with tempfile.TemporaryDirectory() as folder:
            source, build = pathlib.Path(folder, "source"), pathlib.Path(folder, "build")
            shutil.copytree(web, source)
            if blank:
                (source / "index.html").write_text("<!doctype html><title>Velmor.Law</title>", encoding="utf-8")
            runpy.run_path(str(WEB / "pack.py"))["pack"](source, build, self._configuration)
            archive, made = pack(build)
        made |= {"signatureBase64": self._sign(archive), **(target or {})}
        self._archives.mkdir(exist_ok=True)
        (self._archives / made["releaseId"]).write_bytes(archive)
        self._data["targets"] = [made] + (self._data["targets"] if beside else [])
        self._data["sequence"] += 1
        self._data["catalog"] = self._signed({
            "schemaVersion": 2, "appId": "law.velmor.app", "environment": ENVIRONMENT, "channel": CHANNEL,
            "sequence": self._data["sequence"], "issuedAt": now(), "targets": self._data["targets"],
            **(catalog or {})})
        return made["releaseId"]

    def catalog(self):
        """A service always has a release."""
        if not self._data["catalog"]:
            self.offer()
        return self._data["catalog"]

    def size(self, release):
        return next((target["archiveBytes"] for target in self._data["targets"] if target["releaseId"] == release), None)

    def link(self, release):
        """The signature of a new address of the archive."""
        return self._links.issue(release, secrets.token_hex(32))

    def linked(self, signature):
        """The archive, or None when the address has expired."""
        release = self._links.read(signature)
        return release and (self._archives / release).read_bytes()

    def expire_links(self):
        self._links = Tickets(ADDRESS_LIFETIME)

    def _signed(self, catalog):
        payload = json.dumps(catalog, sort_keys=True).encode()
        key_id = "sha256:" + hashlib.sha256(self._public(serialization.Encoding.DER)).hexdigest()
        return {"keyId": key_id, "payloadBase64": text(payload), "signatureBase64": self._sign(payload)}

    def _sign(self, data):
        return text(self._key.sign(data, padding.PKCS1v15(), hashes.SHA256()))

    def _public(self, encoding):
        return self._key.public_key().public_bytes(encoding, serialization.PublicFormat.SubjectPublicKeyInfo)


def pack(build):
    """The archive of a packed web build, and what a catalog says of it."""
    files, file = [], io.BytesIO()
    with zipfile.ZipFile(file, "w", zipfile.ZIP_DEFLATED) as archive:
        for path in sorted(path for path in build.rglob("*") if path.is_file()):
            name, data = path.relative_to(build).as_posix(), path.read_bytes()
            files.append({"path": name, "sha256": hashlib.sha256(data).hexdigest(), "sizeBytes": len(data)})
            # Without a date, so that the same build is always the same release.
            archive.writestr(zipfile.ZipInfo(name), data, zipfile.ZIP_DEFLATED)
    digest = hashlib.sha256(file.getvalue()).hexdigest()
    revision = json.loads((build / "velmor-web-build.json").read_bytes())["web"]["revision"]
    return file.getvalue(), {
        "releaseId": digest, "archiveSha256": digest, "archiveBytes": len(file.getvalue()),
        "expandedBytes": sum(entry["sizeBytes"] for entry in files), "files": files, "webRevision": revision,
        "minNativeBuild": 1, "bridgeVersion": BRIDGE, "requiredCapabilities": []}


def text(data):
    return base64.b64encode(data).decode()


def now(later=0):
    moment = datetime.datetime.now(datetime.timezone.utc) + datetime.timedelta(seconds=later)
    return moment.strftime("%Y-%m-%dT%H:%M:%SZ")
