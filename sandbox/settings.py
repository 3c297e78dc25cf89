"""The names that this installation of the program uses."""

import dataclasses
import json
import pathlib
import urllib.parse


@dataclasses.dataclass(frozen=True)
class Settings:
    service_host: str
    api_host: str
    content_host: str
    document_store: str
    render_store: str
    sign_in_host: str
    user_pool_host: str
    identity_pool_host: str
    user_pool: str
    identity_pool: str
    client: str
    redirects: tuple[str, str]  # after signing in, after signing out

    @property
    def issuer(self):
        return f"https://{self.user_pool_host}/{self.user_pool}"


def read_settings(configuration: pathlib.Path, service_host, identity_endpoint):
    """`configuration` is the file that ships inside the program; the other two are its build settings."""
    shipped = json.loads(configuration.read_text(encoding="utf-8"))
    identity = shipped["cognito"]
    content_host, document_store, render_store = shipped["assetHosts"]
    user_pool_host = identity_endpoint.replace("{region}", identity["region"])
    return Settings(
        service_host=service_host,
        api_host=urllib.parse.urlsplit(shipped["apiOrigin"]).hostname,
        content_host=content_host,
        document_store=document_store,
        render_store=render_store,
        sign_in_host=identity["domain"],
        user_pool_host=user_pool_host,
        identity_pool_host=user_pool_host.replace("cognito-idp", "cognito-identity"),
        user_pool=identity["userPoolId"],
        identity_pool=identity["identityPoolId"],
        client=identity["clientId"],
        redirects=(identity["signInRedirect"], identity["signOutRedirect"]),
    )
