"""The hosted sign-in pages: authorization code with PKCE, by password or through another provider."""

import base64
import hashlib

from people import Refusal
from tickets import Tickets
from web import escape, json_reply, page, redirect, with_query

PROVIDER_HOST = "accounts.identity.test"
PROVIDERS = {"Google": "Google", "SignInWithApple": "Apple"}


class SignInPages:
    def __init__(self, settings, people, tokens):
        self._settings = settings
        self._people = people
        self._tokens = tokens
        self._codes = Tickets(lifetime=300)
        self._arrivals = Tickets(lifetime=60)
        self._browsers = Tickets(lifetime=3600)

    def routes(self):
        return {
            "GET /oauth2/authorize": self._authorize,
            "GET /login": self._login_page,
            "POST /login": self._login,
            "GET /oauth2/idpresponse": self._arrive,
            "POST /oauth2/token": self._token,
            "POST /oauth2/revoke": self._revoke,
            "GET /logout": self._logout,
        }

    def provider_routes(self):
        """The pages of the other providers, on a host of their own."""
        return {"GET /sign-in": self._provider_page, "POST /sign-in": self._provider_answer}

    def _authorize(self, request):
        """Errors go to a page while it is unclear who asks, and to the program afterwards."""
        query = request.query
        if query.get("client_id") != self._settings.client or query.get("redirect_uri") != self._settings.redirects[0]:
            return page("Sign-in is not possible", "<p>This program or its address is unknown here.</p>", 400)
        if query.get("response_type") != "code" or query.get("code_challenge_method") != "S256" \
                or not query.get("code_challenge") or not query.get("state"):
            return self._back(query, error="invalid_request")
        if known := self._people.find(self._browsers.read(request.cookie("session"))):
            return self._signed_in(query, known)
        provider = query.get("identity_provider")
        if not provider:
            return redirect(with_query("/login", **query))
        if provider not in PROVIDERS:
            return self._back(query, error="invalid_request")
        return redirect(with_query(f"https://{PROVIDER_HOST}/sign-in", **query))

    def _login_page(self, request, fault=""):
        others = "".join(
            f'<a href="{escape(with_query("/oauth2/authorize", **{**request.query, "identity_provider": provider}))}">'
            f"Continue with {name}</a>" for provider, name in PROVIDERS.items())
        return page("Sign in", f"""
{f'<p role="alert">{escape(fault)}</p>' if fault else ''}
<form method="post">
<label for="email">Email</label>
<input id="email" name="email" type="email" autocomplete="username" required autofocus>
<label for="password">Password</label>
<input id="password" name="password" type="password" autocomplete="current-password" required>
<button id="continue">Sign in</button>
</form>
{others}""")

    def _login(self, request):
        user = self._people.find(request.form["email"])
        if user is None or not self._people.has_password(user, request.form["password"]):
            return self._login_page(request, "Incorrect username or password.")
        if user["status"] != "CONFIRMED" or user["challenge"]:
            return self._login_page(request, "This account has a further step that this page does not offer.")
        return self._signed_in(request.query, user)

    def _provider_page(self, request):
        name = PROVIDERS[request.query["identity_provider"]]
        email = request.query.get("login_hint") or f"{name.lower()}-user@example.test"
        return page(f"Sign in with {name}", f"""
<form method="post">
<label for="email">Email</label>
<input id="email" name="email" type="email" value="{escape(email)}" required autofocus>
<label for="name">Name</label>
<input id="name" name="name" value="{name} User" required>
<button id="continue">Continue</button>
<button id="cancel" name="cancel" value="yes" formnovalidate>Cancel</button>
</form>""")

    def _provider_answer(self, request):
        arrival = None if "cancel" in request.form else self._arrivals.issue(
            (request.query["identity_provider"], request.form["email"], request.form["name"]))
        return redirect(with_query(
            f"https://{self._settings.sign_in_host}/oauth2/idpresponse", **request.query, arrival=arrival))

    def _arrive(self, request):
        person = self._arrivals.take(request.query.get("arrival"))
        if person is None:
            return self._back(request.query, error="access_denied")
        return self._signed_in(request.query, self._people.federated(*person))

    def _signed_in(self, query, user):
        """From now on the browser is known, and whoever comes from it is this person, unasked."""
        answer = self._back(query, code=self._codes.issue((user["id"], query)))
        answer.headers["Set-Cookie"] = f"session={self._browsers.issue(user['id'])}; Path=/; Secure; HttpOnly"
        return answer

    def _back(self, query, **answer):
        return redirect(with_query(self._settings.redirects[0], **answer, state=query.get("state")))

    def _token(self, request):
        form = request.form
        if form.get("client_id") != self._settings.client:
            return json_reply({"error": "invalid_client"}, 400)
        if form.get("grant_type") == "refresh_token":
            try:
                return oauth_reply(self._tokens.refresh(form["refresh_token"], hosted=True))
            except Refusal:
                return json_reply({"error": "invalid_grant"}, 400)
        if form.get("grant_type") != "authorization_code":
            return json_reply({"error": "unsupported_grant_type"}, 400)
        user_id, query = self._codes.take(form["code"]) or (None, {})
        user = self._people.find(user_id)
        if user is None or form.get("redirect_uri") != query["redirect_uri"] \
                or challenge_of(form.get("code_verifier", "")) != query["code_challenge"]:
            return json_reply({"error": "invalid_grant"}, 400)
        return oauth_reply(self._tokens.begin(user, scopes=query.get("scope", "openid").split()))

    def _revoke(self, request):
        self._tokens.end(request.form["token"])
        return json_reply({})

    def _logout(self, request):
        if request.query.get("logout_uri") != self._settings.redirects[1]:
            return page("Sign-out is not possible", "<p>This address is unknown here.</p>", 400)
        self._browsers.take(request.cookie("session"))
        return redirect(self._settings.redirects[1])


def challenge_of(verifier):
    return base64.urlsafe_b64encode(hashlib.sha256(verifier.encode()).digest()).rstrip(b"=").decode()


def oauth_reply(tokens):
    names = {"IdToken": "id_token", "AccessToken": "access_token", "RefreshToken": "refresh_token",
             "ExpiresIn": "expires_in", "TokenType": "token_type"}
    return json_reply({names[name]: value for name, value in tokens.items()})
