"""Signing in to the user pool step by step: password exchange, then the challenges of that user."""

import base64
import hmac
import json
import re
import secrets
import time

import srp
from devices import find_device
from people import Refusal
from tickets import Tickets

# Challenges that a code answers, the name of the answer, and where the code goes.
CODES = {
    "SMS_MFA": ("SMS_MFA_CODE", "SMS"),
    "SOFTWARE_TOKEN_MFA": ("SOFTWARE_TOKEN_MFA_CODE", None),
    "EMAIL_OTP": ("EMAIL_OTP_CODE", "EMAIL"),
}
REQUIRED_ATTRIBUTES = ("email", "name")


class SignIns:
    def __init__(self, people, tokens):
        self._people = people
        self._tokens = tokens
        self._exchanges = Tickets(lifetime=180)
        self._challenges = Tickets(lifetime=900)

    def begin(self, name, client_public):
        user = self._people.find(name)
        if user is None:
            raise Refusal("UserNotFoundException", "User does not exist.")
        return self._ask_for_proof(user, user, self._people.pool_name + user["id"], client_public)

    def answer(self, challenge, session, answers):
        if challenge in ("PASSWORD_VERIFIER", "DEVICE_PASSWORD_VERIFIER"):
            user, device = self._check_proof(answers)
            return self._signed_in(user, device) if device else self._after_password(user, answers.get("DEVICE_KEY"))
        user_id, expected = self._challenges.read(session) or (None, None)
        user = self._people.find(answers.get("USERNAME", ""))
        if not user or user["id"] != user_id or challenge != expected:
            raise Refusal("NotAuthorizedException", "Invalid session for the user, session is expired.")
        if challenge == "NEW_PASSWORD_REQUIRED":
            self._take_new_password(user, answers)
            self._challenges.take(session)
            return self._after_password(user)
        if challenge == "DEVICE_SRP_AUTH":
            self._challenges.take(session)
            key = answers["DEVICE_KEY"]
            device = find_device(user, key)
            return self._ask_for_proof(user, device, device["group"] + key, answers["SRP_A"], key)
        self._people.use_code(user, challenge, answers.get(CODES[challenge][0]))
        self._challenges.take(session)
        return self._signed_in(user)

    def _ask_for_proof(self, user, owner, name, client_public, device=None):
        """Of the password that the owner, a person or a device, goes by under this name."""
        try:
            exchange = srp.Exchange(int(client_public, 16), int(owner["verifier"], 16))
        except ValueError:
            raise Refusal("InvalidParameterException", "SRP_A is not valid.") from None
        block = base64.b64encode(secrets.token_bytes(128)).decode()
        self._exchanges.issue((user["id"], device, name, exchange.key), block)
        return {
            "ChallengeName": "DEVICE_PASSWORD_VERIFIER" if device else "PASSWORD_VERIFIER",
            "ChallengeParameters": {
                "USERNAME": user["id"], "SALT": owner["salt"], "SRP_B": f"{exchange.public:x}", "SECRET_BLOCK": block,
                **({"DEVICE_KEY": device} if device else {"USER_ID_FOR_SRP": user["id"]}),
            },
        }

    def _check_proof(self, answers):
        """Whose proof it is: the user, and the device if the proof is of its password."""
        wrong = Refusal("NotAuthorizedException", "Incorrect username or password.")
        block, stamp = answers.get("PASSWORD_CLAIM_SECRET_BLOCK", ""), answers.get("TIMESTAMP", "")
        user_id, device, name, key = self._exchanges.take(block) or (None, None, None, None)
        user = self._people.find(user_id)
        if not user or answers.get("USERNAME") != user_id or not well_formed(stamp):
            raise wrong
        signature = hmac.digest(key, name.encode() + base64.b64decode(block) + stamp.encode(), "sha256")
        if answers.get("PASSWORD_CLAIM_SIGNATURE") != base64.b64encode(signature).decode():
            raise wrong
        if device and answers.get("DEVICE_KEY") != device:
            raise wrong
        return user, device

    def _after_password(self, user, device=None):
        if user["status"] == "UNCONFIRMED":
            raise Refusal("UserNotConfirmedException", "User is not confirmed.")
        if user["status"] == "RESET_REQUIRED":
            raise Refusal("PasswordResetRequiredException", "Password reset required for the user")
        if user["status"] == "FORCE_CHANGE_PASSWORD":
            missing = [f"userAttributes.{name}" for name in REQUIRED_ATTRIBUTES if name not in user["attributes"]]
            return self._challenge(user, "NEW_PASSWORD_REQUIRED", {
                "requiredAttributes": json.dumps(missing), "userAttributes": json.dumps(user["attributes"])})
        if device:
            find_device(user, device)
            return self._challenge(user, "DEVICE_SRP_AUTH", {})
        if user["challenge"]:
            return self._ask_for_code(user, user["challenge"])
        return self._signed_in(user)

    def _ask_for_code(self, user, challenge):
        medium = CODES[challenge][1]
        to = user["attributes"]["phone_number" if medium == "SMS" else "email"]
        self._people.send_code(user, challenge, to)
        delivery = {"CODE_DELIVERY_DELIVERY_MEDIUM": medium, "CODE_DELIVERY_DESTINATION": masked(to)} if medium else {}
        return self._challenge(user, challenge, delivery)

    def _challenge(self, user, name, parameters):
        return {
            "ChallengeName": name,
            "Session": self._challenges.issue((user["id"], name)),
            "ChallengeParameters": {"USER_ID_FOR_SRP": user["id"], **parameters},
        }

    def _take_new_password(self, user, answers):
        check_password(answers.get("NEW_PASSWORD", ""))
        given = {name.partition(".")[2]: value for name, value in answers.items() if name.startswith("userAttributes.")}
        if not all({**user["attributes"], **given}.get(name) for name in REQUIRED_ATTRIBUTES):
            raise Refusal("InvalidParameterException", "Attributes did not conform to the schema.")
        user["attributes"].update(given)
        self._people.set_password(user, answers["NEW_PASSWORD"])
        user["status"] = "CONFIRMED"

    def _signed_in(self, user, device=None):
        return {"AuthenticationResult": self._tokens.begin(user, device), "ChallengeParameters": {}}


def check_password(password):
    """The usual policy of a pool."""
    for pattern, fault in ((r".{8,}", "Password not long enough"),
                           (r"[0-9]", "Password must have numeric characters"),
                           (r"[A-Z]", "Password must have uppercase characters"),
                           (r"[a-z]", "Password must have lowercase characters"),
                           (r"[^A-Za-z0-9]", "Password must have symbol characters")):
        if not re.search(pattern, password, re.DOTALL):
            raise Refusal("InvalidPasswordException", f"Password did not conform with policy: {fault}")


def masked(address):
    name, at, domain = address.partition("@")
    return f"{name[0]}***@{domain[0]}***" if at else f"+*******{address[-4:]}"


def well_formed(stamp):
    """Like "Tue Jan 5 07:08:09 UTC 2027": English, in UTC, the day without a leading zero."""
    try:
        moment = time.strptime(stamp, "%a %b %d %H:%M:%S UTC %Y")
    except ValueError:
        return False
    return stamp == time.strftime(f"%a %b {moment.tm_mday} %H:%M:%S UTC %Y", moment)
