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

from people import Refusal
from store import write_private

LIFETIME = 3600
SESSION_LIFETIME = 30 * 24 * 3600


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

    def begin(self, user, scopes=("aws.cognito.signin.user.admin",)):
        """Signs the user in: ID token, access token and refresh token."""
        refresh = secrets.token_urlsafe(96)
        session = {"user": user["id"], "origin": str(uuid.uuid4()), "scopes": list(scopes), "started": int(time.time())}
        self._data["sessions"][_digest(refresh)] = session
        return {**self._issue(session), "RefreshToken": refresh}

    def refresh(self, refresh_token):
        session = self._data["sessions"].get(_digest(refresh_token))
        if session is None or session["started"] + SESSION_LIFETIME < time.time():
            raise Refusal("NotAuthorizedException", "Refresh Token has been revoked")
        return self._issue(session)

    def end(self, refresh_token):
        self._data["sessions"].pop(_digest(refresh_token), None)

    def end_all(self, user_id=None):
        """Ends the sessions of one user, or everybody's."""
        self._data["sessions"] = {name: session for name, session in self._data["sessions"].items()
                                  if user_id and session["user"] != user_id}

    def user_of_access_token(self, token):
        claims = self.read(token, "access")
        origins = {session["origin"] for session in self._data["sessions"].values()}
        if claims and claims["origin_jti"] in origins:
            return self._data["users"][claims["sub"]]
        raise Refusal("NotAuthorizedException", "Access Token has been revoked")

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
