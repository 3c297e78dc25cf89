"""Tokens of the user pool, and the sessions that they come from."""

import base64
import hashlib
import json
import pathlib
import secrets
import time
import uuid

from cryptography.exceptions import InvalidSignature
from cryptography.hazmat.primitives import hashes, serialization
from cryptography.hazmat.primitives.asymmetric import padding, rsa

from devices import new_device
from people import Refusal
from store import write_private

LIFETIME = 3600
SESSION_LIFETIME = 30 * 24 * 3600
OWN_ACCOUNT = "aws.cognito.signin.user.admin"  # the scope that the user pool's own operations ask for


class Tokens:
    def __init__(self, key_path: pathlib.Path, data, settings):
        if not key_path.exists():
            key = rsa.generate_private_key(public_exponent=65537, key_size=2048)
            write_private(key_path, key.private_bytes(
                serialization.Encoding.PEM, serialization.PrivateFormat.PKCS8, serialization.NoEncryption()))
        self._key = serialization.load_pem_private_key(key_path.read_bytes(), None)
        self._data = data
        self._settings = settings
        numbers = self._key.public_key().public_numbers()
        self._public = {"kty": "RSA", "alg": "RS256", "use": "sig",
                        "n": _text(numbers.n.to_bytes(256, "big")), "e": _text(numbers.e.to_bytes(3, "big"))}
        self._public["kid"] = _digest(self._public["n"])

    def key_set(self):
        return {"keys": [self._public]}

    def configure(self, *, remembers_devices=False, rotates_tokens=False):
        """Two settings of the pool that change what a client must do to stay signed in."""
        self._data["pool"] = {"remembers devices": remembers_devices, "rotates tokens": rotates_tokens}

    def begin(self, user, device=None, scopes=None):
        """Signs the user in: ID token, access token and refresh token, and names for a device that has none. The
        hosted pages, which know no devices, give the scopes."""
        offered = None
        if self._does("remembers devices") and device is None and scopes is None:
            offered = new_device(self._settings.user_pool.partition("_")[0])
        session = {"user": user["id"], "origin": str(uuid.uuid4()), "started": int(time.time()), "spent": [],
                   "hosted": scopes is not None, "scopes": scopes or [OWN_ACCOUNT],
                   "offered": offered, "device": offered["DeviceKey"] if offered else device}
        return {**self._issue(session), **self._new_refresh_token(session),
                **({"NewDeviceMetadata": offered} if offered else {})}

    def refresh(self, refresh_token, device=None, hosted=False):
        """`hosted` says that the hosted pages are asked, which renew only their own sessions if devices count."""
        name = _digest(refresh_token)
        session = self._data["sessions"].get(name)
        if session is None or session["started"] + SESSION_LIFETIME < time.time():
            spent = any(name in other["spent"] for other in self._data["sessions"].values())
            raise Refusal("RefreshTokenReuseException" if spent else "NotAuthorizedException",
                          "Refresh Token has been revoked")
        if self._does("remembers devices") and not (hosted and session["hosted"] or self._is_from(session, device)):
            raise Refusal("NotAuthorizedException", "Invalid Refresh Token")
        if not self._does("rotates tokens"):
            return self._issue(session)
        del self._data["sessions"][name]
        session["spent"].append(name)
        return {**self._issue(session), **self._new_refresh_token(session)}

    def require_refresh_flow(self):
        if self._does("rotates tokens"):
            raise Refusal("InvalidParameterException", "REFRESH_TOKEN_AUTH flow not enabled for this client")

    def end(self, refresh_token):
        self._data["sessions"].pop(_digest(refresh_token), None)

    def end_all(self, user_id=None):
        """Ends the sessions of one user, or everybody's."""
        self._data["sessions"] = {name: session for name, session in self._data["sessions"].items()
                                  if user_id and session["user"] != user_id}

    def user_of_access_token(self, token):
        return self._data["users"][self.session_of_access_token(token)["user"]]

    def session_of_access_token(self, token):
        claims = self.read(token, "access")
        session = claims and next((session for session in self._data["sessions"].values()
                                   if session["origin"] == claims["origin_jti"]), None)
        if not session:
            raise Refusal("NotAuthorizedException", "Access Token has been revoked")
        if OWN_ACCOUNT not in session["scopes"]:
            raise Refusal("NotAuthorizedException", "Access Token does not have required scopes")
        return session

    def read(self, token, use):
        """The claims of a token that was issued here for this use and still holds, or None."""
        try:
            head, body, signature = token.split(".")
            signed = f"{head}.{body}".encode()
            self._key.public_key().verify(_bytes(signature), signed, padding.PKCS1v15(), hashes.SHA256())
            claims = json.loads(_bytes(body))
        except (ValueError, InvalidSignature):
            return None
        return claims if claims["token_use"] == use and claims["exp"] > time.time() else None

    def _does(self, setting):
        return self._data["pool"].get(setting, False)

    def _new_refresh_token(self, session):
        token = secrets.token_urlsafe(96)
        self._data["sessions"][_digest(token)] = session
        return {"RefreshToken": token}

    def _is_from(self, session, device):
        return device == session["device"] and device in self._data["users"][session["user"]]["devices"]

    def _issue(self, session):
        user = self._data["users"][session["user"]]
        now = int(time.time())
        common = {"sub": user["id"], "iss": self._settings.issuer, "origin_jti": session["origin"],
                  "auth_time": session["started"], "iat": now, "exp": now + LIFETIME}
        identity = {**common, "aud": self._settings.client, "token_use": "id", "cognito:username": user["id"],
                    "email_verified": True, **user["attributes"]}
        if "provider" in user:
            identity["identities"] = [{"providerName": user["provider"], "userId": user["id"], "primary": "true"}]
        access = {**common, "client_id": self._settings.client, "token_use": "access", "username": user["id"],
                  "scope": " ".join(session["scopes"])}
        return {"IdToken": self._sign(identity), "AccessToken": self._sign(access),
                "ExpiresIn": LIFETIME, "TokenType": "Bearer"}

    def _sign(self, claims):
        head = {"kid": self._public["kid"], "alg": "RS256"}
        claims = {**claims, "jti": str(uuid.uuid4())}
        signed = ".".join(_text(json.dumps(part).encode()) for part in (head, claims))
        return f"{signed}.{_text(self._key.sign(signed.encode(), padding.PKCS1v15(), hashes.SHA256()))}"


def _digest(text):
    return hashlib.sha256(text.encode()).hexdigest()


def _text(data):
    return base64.urlsafe_b64encode(data).rstrip(b"=").decode()


def _bytes(text):
    return base64.urlsafe_b64decode(text + "=" * (-len(text) % 4))
