"""The client's side of the identity provider's protocol, written from its description and not from the sandbox."""

import base64
import datetime
import hashlib
import hmac
import secrets

from srp import GENERATOR, GROUP

CONTENT = "application/x-amz-json-1.1"


class IdentityClient:
    def __init__(self, sandbox, configuration):
        self.sandbox = sandbox
        self.client = configuration["clientId"]
        self.region = configuration["region"]
        self.pool_name = configuration["userPoolId"].partition("_")[2]

    def call(self, operation, **given):
        """The result, or the type of the error as text."""
        return self._send("cognito-idp", f"AWSCognitoIdentityProviderService.{operation}", given)

    def call_identity_pool(self, operation, **given):
        return self._send("cognito-identity", f"AWSCognitoIdentityService.{operation}", given)

    def sign_in(self, email, password):
        secret = secrets.randbits(1024)
        begun = self.call("InitiateAuth", AuthFlow="USER_SRP_AUTH", ClientId=self.client, AuthParameters={
            "USERNAME": email, "SRP_A": f"{pow(GENERATOR, secret, GROUP):x}"})
        if isinstance(begun, str):
            return begun
        given = begun["ChallengeParameters"]
        user, block = given["USER_ID_FOR_SRP"], given["SECRET_BLOCK"]
        key = password_key(secret, int(given["SRP_B"], 16), int(given["SALT"], 16), self.pool_name, user, password)
        now = datetime.datetime.utcnow()
        stamp = f"{now:%a %b} {now.day} {now:%H:%M:%S} UTC {now.year}"
        claim = (self.pool_name + user).encode() + base64.b64decode(block) + stamp.encode()
        return self.answer({"ChallengeName": "PASSWORD_VERIFIER"}, {
            "USERNAME": user, "PASSWORD_CLAIM_SECRET_BLOCK": block, "TIMESTAMP": stamp,
            "PASSWORD_CLAIM_SIGNATURE": base64.b64encode(hmac.digest(key, claim, "sha256")).decode()})

    def answer(self, step, answers):
        if "ChallengeParameters" in step:
            answers = {"USERNAME": step["ChallengeParameters"]["USER_ID_FOR_SRP"], **answers}
        reply = self.call("RespondToAuthChallenge", ClientId=self.client, ChallengeName=step["ChallengeName"],
                          Session=step.get("Session"), ChallengeResponses=answers)
        return reply.get("AuthenticationResult", reply) if isinstance(reply, dict) else reply

    def refresh(self, token):
        reply = self.call("InitiateAuth", AuthFlow="REFRESH_TOKEN_AUTH", ClientId=self.client,
                          AuthParameters={"REFRESH_TOKEN": token})
        return reply["AuthenticationResult"] if isinstance(reply, dict) else reply

    def _send(self, service, target, given):
        status, _, body = self.sandbox.ask(
            "POST", f"https://{service}.{self.region}.identity.test/", given,
            {"Content-Type": CONTENT, "X-Amz-Target": target})
        return body if status == 200 else body["__type"]


def password_key(secret, service_public, salt, pool_name, user, password):
    """What client and service both know when the password is right."""
    def data(number):
        return number.to_bytes(number.bit_length() // 8 + 1, "big")

    def digest(*parts):
        return int(hashlib.sha256(b"".join(parts)).hexdigest(), 16)

    scramble = digest(data(pow(GENERATOR, secret, GROUP)), data(service_public))
    identity = hashlib.sha256(f"{pool_name}{user}:{password}".encode()).digest()
    private = digest(data(salt), identity)
    multiplier = digest(data(GROUP), data(GENERATOR))
    base = service_public - multiplier * pow(GENERATOR, private, GROUP)
    shared = pow(base, secret + scramble * private, GROUP)
    extracted = hmac.digest(data(scramble), data(shared), "sha256")
    return hmac.digest(extracted, b"Caldera Derived Key\x01", "sha256")[:16]
