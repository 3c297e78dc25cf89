"""The identity provider's identity pool: temporary cloud credentials for a signed-in user."""

import secrets
import time
import uuid

from hosts.user_pool import KIND, refuse
from people import Refusal
from web import json_reply


def routes(settings, tokens):
    region = settings.identity_pool.partition(":")[0]
    provider = settings.issuer.removeprefix("https://")

    def identity(request):
        claims = tokens.read(request.json.get("Logins", {}).get(provider, ""), "id")
        if claims is None:
            raise Refusal("NotAuthorizedException", "Invalid login token.")
        return f"{region}:{uuid.uuid5(uuid.NAMESPACE_URL, claims['sub'])}"

    def answer(request):
        try:
            if request.operation == "GetId":
                if request.json.get("IdentityPoolId") != settings.identity_pool:
                    raise Refusal("ResourceNotFoundException", "IdentityPool not found.")
                return json_reply({"IdentityId": identity(request)}, kind=KIND)
            if request.operation == "GetCredentialsForIdentity":
                if request.json.get("IdentityId") != identity(request):
                    raise Refusal("NotAuthorizedException", "Access to Identity is forbidden.")
                return json_reply({"IdentityId": identity(request), "Credentials": credentials()}, kind=KIND)
            raise Refusal("UnknownOperationException", "Unknown operation")
        except Refusal as refusal:
            return refuse(refusal)

    return {"POST /": answer}


def credentials():
    return {
        "AccessKeyId": f"ASIA{secrets.token_hex(8).upper()}",
        "SecretKey": secrets.token_urlsafe(30),
        "SessionToken": secrets.token_urlsafe(300),
        "Expiration": time.time() + 3600,
    }
