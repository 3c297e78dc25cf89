"""The people that the sandbox knows, and the codes that it sends them."""

import secrets
import time
import uuid

import srp

FORMAT = 2  # a higher one starts every sandbox afresh
CODE_LIFETIME = 24 * 3600

NEWCOMERS = (
    {"email": "ada@example.test", "name": "Ada Lovelace", "firm": "owner"},
    {"email": "grace@example.test", "name": "Grace Hopper", "firm": "member", "challenge": "SMS_MFA"},
    {"email": "alan@example.test", "name": "Alan Turing", "status": "FORCE_CHANGE_PASSWORD"},
)
PASSWORD = "Sandbox-Pass-1"
PHONE = "+15555550100"


class Refusal(Exception):
    """Ends a request with one of the identity provider's error types."""

    def __init__(self, kind, message):
        super().__init__(kind)
        self.kind = kind
        self.message = message


class People:
    """`data` is the store's. A user is a plain dictionary in it: what is changed there is kept."""

    def __init__(self, data, pool):
        self.pool_name = pool.partition("_")[2]
        self._data = data
        self._made_for = f"{FORMAT} {pool}"  # passwords are bound to their pool
        if data.get("made for") != self._made_for:
            self.reset()

    def reset(self):
        self._data.clear()
        self._data.update({"made for": self._made_for}, users={}, sessions={}, mailbox=[], erased=[], pool={})
        for newcomer in NEWCOMERS:
            self.add(password=PASSWORD, **newcomer)

    def add(self, email, password, name=None, status="CONFIRMED", challenge=None, firm=None):
        """Replaces whoever had this address."""
        known = self.find(email)
        if known:
            self.remove(known)
        attributes = {"email": email, "name": name, "phone_number": PHONE if challenge == "SMS_MFA" else None}
        user = {
            "id": str(uuid.uuid4()),
            "attributes": {key: value for key, value in attributes.items() if value},
            "status": status,
            "challenge": challenge,
            "firm": firm,
            "codes": {},
            "devices": {},
        }
        self.set_password(user, password)
        self._data["users"][user["id"]] = user
        return user

    def federated(self, provider, email, name):
        """The user behind an account at another provider; not the one who signs in with a password."""
        known = next((user for user in self.all()
                      if user.get("provider") == provider and user["attributes"]["email"] == email), None)
        if known:
            return known
        user = {
            "id": str(uuid.uuid4()),
            "attributes": {"email": email, "name": name},
            "status": "EXTERNAL_PROVIDER",
            "provider": provider,
            "codes": {},
            "devices": {},
        }
        self._data["users"][user["id"]] = user
        return user

    def all(self):
        return list(self._data["users"].values())

    def find(self, name):
        """By e-mail address or by id; None when there is nobody."""
        if name in self._data["users"]:
            return self._data["users"][name]
        return next((user for user in self.all()
                     if user["attributes"]["email"].lower() == str(name).lower() and "provider" not in user), None)

    def remove(self, user):
        del self._data["users"][user["id"]]
        self._data["sessions"] = {name: session for name, session in self._data["sessions"].items()
                                  if session["user"] != user["id"]}

    def erase(self, user):
        """Removes somebody for good; the service can still tell that they were here."""
        self._data["erased"] += [user["id"], *user.get("proofs", ())]
        self.remove(user)

    def is_erased(self, mark):
        """`mark` is an id or a proof that was registered for it."""
        return mark in self._data["erased"]

    def set_password(self, user, password):
        salt = secrets.randbits(128)
        user["salt"] = f"{salt:x}"
        user["verifier"] = f"{srp.verifier(self.pool_name, user['id'], password, salt):x}"

    def has_password(self, user, password):
        return srp.verifier(self.pool_name, user["id"], password, int(user["salt"], 16)) == int(user["verifier"], 16)

    def send_code(self, user, purpose, to=None):
        to = to or user["attributes"]["email"]
        code = f"{secrets.randbelow(1_000_000):06}"
        user["codes"][purpose] = {"value": code, "until": time.time() + CODE_LIFETIME}
        del self._data["mailbox"][:-99]
        self._data["mailbox"].append({"to": to, "about": purpose, "code": code, "time": time.time()})

    def use_code(self, user, purpose, code):
        sent = user["codes"].get(purpose)
        if sent is None or sent["until"] < time.time():
            raise Refusal("ExpiredCodeException", "Invalid code provided, please request a code again.")
        if sent["value"] != code:
            raise Refusal("CodeMismatchException", "Invalid verification code provided, please try again.")
        del user["codes"][purpose]

    def expire_codes(self):
        for user in self.all():
            for code in user["codes"].values():
                code["until"] = 0

    def mailbox(self, to=None):
        return [message for message in self._data["mailbox"] if to in (None, message["to"])]
