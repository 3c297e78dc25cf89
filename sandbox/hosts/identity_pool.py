"""The identity provider's identity pool: temporary cloud credentials for signed-in users and for guests."""

import secrets
import time
import uuid

from hosts.aws_json import answer
from people import Refusal


def routes(settings, tokens):
    region = settings.identity_pool.partition(":")[0]
    provider = settings.issuer.removeprefix("https://")

    def own_identity(given):
        """Always the same for one user; None for a guest."""
        logins = given.get("Logins")
        if not logins:
            return None
        claims = tokens.read(logins.get(provider, ""), "id")
        if claims is None:
            raise Refusal("NotAuthorizedException", "Invalid login token.")
        return f"{region}:{uuid.uuid5(uuid.NAMESPACE_URL, claims['sub'])}"

    def get_id(given):
        if given["IdentityPoolId"] != settings.identity_pool:
            raise Refusal("ResourceNotFoundException", "IdentityPool not found.")
        return {"IdentityId": own_identity(given) or f"{region}:{uuid.uuid4()}"}

    def get_credentials(given):
        identity, own = given["IdentityId"], own_identity(given)
        if identity != own and (own or not is_guest(identity)):
            raise Refusal("NotAuthorizedException", "Access to Identity is forbidden.")
        return {"IdentityId": identity, "Credentials": credentials()}

    operations = {"GetId": get_id, "GetCredentialsForIdentity": get_credentials}
    return {"POST /": lambda request: answer(operations, request)}


def is_guest(identity):
    """Guests get random names; a user's name is made from the user's id."""
    try:
        return uuid.UUID(identity.partition(":")[2]).version == 4
    except ValueError:
        return False


def credentials():
    return {
        "AccessKeyId": f"ASIA{secrets.token_hex(8).upper()}",
        "SecretKey": secrets.token_urlsafe(30),
        "SessionToken": secrets.token_urlsafe(300),
        "Expiration": time.time() + 3600,
    }
