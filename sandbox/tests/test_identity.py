"""User pool, identity pool and hosted sign-in pages."""

import base64
import hashlib
import json
import urllib.parse

from driver import PASSWORD, SandboxTest
from identity_client import password_key


class UserPoolTest(SandboxTest):
    def test_the_password_key_is_the_one_that_the_providers_own_client_computes(self):
        key = password_key(0xB3, 0xFEDCBA9876543210, 0x8001, "VelmorTest", "user-1", PASSWORD)
        self.assertEqual(key.hex(), "632db69a328b7cf822fe2122959bb2ec")

    def test_a_new_person_signs_up_confirms_and_changes_the_password(self):
        email, call = "new@example.test", self.identity.call
        person = {"ClientId": self.identity.client, "Username": email}
        attributes = [{"Name": "email", "Value": email}, {"Name": "name", "Value": "New Person"}]
        self.assertEqual(call("SignUp", **person, Password="weak"), "InvalidPasswordException")
        self.assertFalse(call("SignUp", **person, Password=PASSWORD, UserAttributes=attributes)["UserConfirmed"])
        self.assertEqual(call("SignUp", **person, Password=PASSWORD), "UsernameExistsException")
        self.assertEqual(self.identity.sign_in(email, PASSWORD), "UserNotConfirmedException")
        self.assertEqual(call("ConfirmSignUp", **person, ConfirmationCode="wrong"), "CodeMismatchException")
        self.sandbox.control("POST", "/codes/expire")
        self.assertEqual(call("ConfirmSignUp", **person, ConfirmationCode=self.code(email)), "ExpiredCodeException")
        call("ResendConfirmationCode", **person)
        self.assertEqual(call("ConfirmSignUp", **person, ConfirmationCode=self.code(email)), {})

        access = self.identity.sign_in(email, PASSWORD)["AccessToken"]
        change = {"AccessToken": access, "ProposedPassword": "Other-Pass-2"}
        self.assertEqual(call("ChangePassword", **change, PreviousPassword="wrong"), "NotAuthorizedException")
        self.assertEqual(call("ChangePassword", **change, PreviousPassword=PASSWORD), {})
        self.assertEqual(self.identity.sign_in(email, PASSWORD), "NotAuthorizedException")
        self.assertIn("IdToken", self.identity.sign_in(email, "Other-Pass-2"))

        call("ForgotPassword", **person)
        call("ConfirmForgotPassword", **person, ConfirmationCode=self.code(email), Password="Third-Pass-3")
        self.assertIn("IdToken", self.identity.sign_in(email, "Third-Pass-3"))
        self.assertEqual(self.identity.sign_in("nobody@example.test", PASSWORD), "UserNotFoundException")

    def test_challenges_take_a_right_answer_after_a_wrong_one(self):
        self.sandbox.control("POST", "/users", {
            "email": "app@example.test", "name": "App", "password": PASSWORD, "challenge": "SOFTWARE_TOKEN_MFA"})
        self.sandbox.control("POST", "/users", {
            "email": "nameless@example.test", "password": PASSWORD, "status": "FORCE_CHANGE_PASSWORD"})
        for email, challenge, wrong, fault, right in (
            ("grace@example.test", "SMS_MFA", {"SMS_MFA_CODE": "0"}, "CodeMismatchException",
             lambda: {"SMS_MFA_CODE": self.code("+15555550100")}),
            ("app@example.test", "SOFTWARE_TOKEN_MFA", {"SOFTWARE_TOKEN_MFA_CODE": "0"}, "CodeMismatchException",
             lambda: {"SOFTWARE_TOKEN_MFA_CODE": self.code("app@example.test")}),
            ("nameless@example.test", "NEW_PASSWORD_REQUIRED", {"NEW_PASSWORD": "Other-Pass-2"},
             "InvalidParameterException", lambda: {"NEW_PASSWORD": "Other-Pass-2", "userAttributes.name": "Named"}),
        ):
            with self.subTest(challenge):
                step = self.identity.sign_in(email, PASSWORD)
                self.assertEqual(step["ChallengeName"], challenge)
                self.assertEqual(self.identity.answer(step, wrong), fault)
                answer = right()
                self.assertIn("IdToken", self.identity.answer(step, answer))
                self.assertEqual(self.identity.answer(step, answer), "NotAuthorizedException")

    def test_sessions_outlive_a_restart_until_they_are_ended(self):
        tokens = self.identity.sign_in("ada@example.test", PASSWORD)
        self.sandbox.stop()
        self.sandbox.start()
        self.assertIn("IdToken", self.identity.refresh(tokens["RefreshToken"]))
        self.assertIn("Username", self.identity.call("GetUser", AccessToken=tokens["AccessToken"]))

        self.identity.call("RevokeToken", Token=tokens["RefreshToken"], ClientId=self.identity.client)
        self.assertEqual(self.identity.refresh(tokens["RefreshToken"]), "NotAuthorizedException")
        self.assertEqual(self.identity.call("GetUser", AccessToken=tokens["AccessToken"]), "NotAuthorizedException")

        for end in (lambda: self.identity.call("GlobalSignOut", AccessToken=tokens["AccessToken"]),
                    lambda: self.sandbox.control("POST", "/sessions/end")):
            tokens = self.identity.sign_in("ada@example.test", PASSWORD)
            end()
            self.assertEqual(self.identity.refresh(tokens["RefreshToken"]), "NotAuthorizedException")

    def renew(self, token, **more):
        more.update(RefreshToken=token, ClientId=self.identity.client)
        reply = self.identity.call("GetTokensFromRefreshToken", **more)
        return reply if isinstance(reply, str) else reply["AuthenticationResult"]

    def test_a_pool_that_remembers_devices_renews_only_from_a_confirmed_one(self):
        self.sandbox.control("POST", "/pool", {"remembers_devices": True})
        tokens = self.identity.sign_in("ada@example.test", PASSWORD)
        refresh, key = tokens["RefreshToken"], tokens["NewDeviceMetadata"]["DeviceKey"]
        self.assertEqual(self.renew(refresh, DeviceKey=key), "NotAuthorizedException")

        def confirm(device, salt):
            config = {"Salt": base64.b64encode(salt).decode(), "PasswordVerifier": "AQ=="}
            return self.identity.call("ConfirmDevice", AccessToken=tokens["AccessToken"], DeviceKey=device,
                                      DeviceSecretVerifierConfig=config)
        self.assertEqual(confirm("xx-test-1_other", b"\1"), "InvalidParameterException")
        self.assertEqual(confirm(key, b"\x80"), "InvalidParameterException")
        self.assertEqual(confirm(key, b"\0\x80"), {"UserConfirmationNecessary": False})
        self.assertEqual(self.renew(refresh), "NotAuthorizedException")
        self.assertIn("IdToken", self.renew(refresh, DeviceKey=key))

    def test_a_pool_that_rotates_tokens_takes_each_once(self):
        self.sandbox.control("POST", "/pool", {"rotates_tokens": True})
        first = self.identity.sign_in("ada@example.test", PASSWORD)["RefreshToken"]
        self.assertEqual(self.identity.refresh(first), "InvalidParameterException")
        second = self.renew(first)["RefreshToken"]
        self.assertEqual(self.renew(first), "RefreshTokenReuseException")
        self.assertIn("RefreshToken", self.renew(second))

    def test_tokens_are_signed_with_the_published_key(self):
        issuer = f"https://cognito-idp.{self.identity.region}.identity.test/{self.configuration['userPoolId']}"
        head, body, signature = self.identity.sign_in("ada@example.test", PASSWORD)["IdToken"].split(".")
        claims = json.loads(decoded(body))
        self.assertEqual((claims["iss"], claims["aud"], claims["token_use"]), (issuer, self.identity.client, "id"))
        self.assertEqual((claims["email"], claims["email_verified"]), ("ada@example.test", True))
        key, = self.sandbox.ask("GET", f"{issuer}/.well-known/jwks.json")[2]["keys"]
        self.assertEqual(json.loads(decoded(head)), {"alg": "RS256", "kid": key["kid"]})
        modulus, exponent = (int.from_bytes(decoded(key[part]), "big") for part in "ne")
        signed = pow(int.from_bytes(decoded(signature), "big"), exponent, modulus).to_bytes(256, "big")
        self.assertEqual(signed[-32:], hashlib.sha256(f"{head}.{body}".encode()).digest())

    def test_temporary_credentials_are_for_their_owner(self):
        token = self.identity.sign_in("ada@example.test", PASSWORD)["IdToken"]
        logins = {f"cognito-idp.{self.identity.region}.identity.test/{self.configuration['userPoolId']}": token}
        pool = self.configuration["identityPoolId"]
        who = self.identity.call_identity_pool("GetId", IdentityPoolId=pool, Logins=logins)["IdentityId"]
        bought = self.identity.call_identity_pool("GetCredentialsForIdentity", IdentityId=who, Logins=logins)
        self.assertEqual(set(bought["Credentials"]), {"AccessKeyId", "SecretKey", "SessionToken", "Expiration"})
        guest = self.identity.call_identity_pool("GetId", IdentityPoolId=pool)["IdentityId"]
        self.assertIn("Credentials", self.identity.call_identity_pool("GetCredentialsForIdentity", IdentityId=guest))
        self.assertEqual(self.identity.call_identity_pool("GetCredentialsForIdentity", IdentityId=who),
                         "NotAuthorizedException")

    def test_the_log_tells_no_secret(self):
        tokens = self.identity.sign_in("ada@example.test", PASSWORD)
        step = self.identity.sign_in("grace@example.test", PASSWORD)
        secrets = [PASSWORD, self.code("+15555550100"), step["Session"], *(tokens[name] for name in (
            "IdToken", "AccessToken", "RefreshToken"))]
        told = (self.sandbox.folder / "log").read_text() + json.dumps(self.sandbox.control("GET", "/requests"))
        self.assertIn("InitiateAuth", told)
        self.assertFalse([secret for secret in secrets if secret in told])


class SignInPagesTest(SandboxTest):
    def authorize(self, **more):
        challenge = base64.urlsafe_b64encode(hashlib.sha256(b"v" * 43).digest()).rstrip(b"=").decode()
        query = {"response_type": "code", "client_id": self.identity.client, "redirect_uri": "velmorlaw://callback",
                 "scope": "openid email profile", "state": "state-1", "code_challenge_method": "S256",
                 "code_challenge": challenge, **more}
        return self.follow("GET", f"https://auth.velmor.test/oauth2/authorize?{urllib.parse.urlencode(query)}")

    def follow(self, method, address, form=None):
        """Goes on until there is a page or an address of the program: the address and the page."""
        while True:
            status, headers, body = self.sandbox.ask(method, address, urllib.parse.urlencode(form) if form else None)
            if status != 302:
                return address, body.decode()
            address = urllib.parse.urljoin(address, headers["Location"])
            if address.startswith("velmorlaw:"):
                return dict(urllib.parse.parse_qsl(address.partition("?")[2])), ""
            method, form = "GET", None

    def redeem(self, code, **more):
        form = {"grant_type": "authorization_code", "client_id": self.identity.client, "code": code,
                "redirect_uri": "velmorlaw://callback", "code_verifier": "v" * 43, **more}
        return self.sandbox.ask("POST", "https://auth.velmor.test/oauth2/token", urllib.parse.urlencode(form))[2]

    def test_another_providers_account_signs_in(self):
        address, page = self.authorize(identity_provider="Google", login_hint='"><b>eve@example.test')
        self.assertNotIn("<b>", page)
        answer, _ = self.follow("POST", address, {"email": "eve@example.test", "name": "Eve"})
        self.assertEqual(answer["state"], "state-1")
        tokens = self.redeem(answer["code"])
        self.assertEqual(json.loads(decoded(tokens["id_token"].split(".")[1]))["email"], "eve@example.test")
        self.assertEqual(self.redeem(answer["code"]), {"error": "invalid_grant"})
        self.sandbox.control("POST", "/pool", {"remembers_devices": True})
        renewed = self.redeem("", grant_type="refresh_token", refresh_token=tokens["refresh_token"])
        self.assertIn("id_token", renewed)
        # It may read the profile, but not call the pool's own operations.
        self.assertEqual(self.identity.call("GetUser", AccessToken=tokens["access_token"]), "NotAuthorizedException")

    def test_a_stolen_code_is_worthless_without_its_verifier(self):
        address, _ = self.authorize(identity_provider="SignInWithApple")
        answer, _ = self.follow("POST", address, {"email": "eve@example.test", "name": "Eve"})
        self.assertEqual(self.redeem(answer["code"], code_verifier="w" * 43), {"error": "invalid_grant"})

    def test_cancelling_and_faulty_requests_come_back_as_errors(self):
        address, _ = self.authorize(identity_provider="Google")
        cancelled, _ = self.follow("POST", address, {"cancel": "yes"})
        self.assertEqual(cancelled, {"error": "access_denied", "state": "state-1"})
        self.assertEqual(self.authorize(code_challenge="")[0], {"error": "invalid_request", "state": "state-1"})
        self.assertIn("Sign-in is not possible", self.authorize(redirect_uri="https://evil.test/")[1])

    def test_the_login_page_takes_a_password(self):
        address, page = self.authorize()
        self.assertIn('<label for="password">', page)
        self.assertIn('role="alert"', self.follow("POST", address, {"email": "ada@example.test", "password": "no"})[1])
        answer, _ = self.follow("POST", address, {"email": "ada@example.test", "password": PASSWORD})
        self.assertIn("access_token", self.redeem(answer["code"]))


def decoded(text):
    return base64.urlsafe_b64decode(text + "=" * (-len(text) % 4))
