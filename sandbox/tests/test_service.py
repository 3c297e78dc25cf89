"""The service itself: account API, generated downloads and integration pages."""

import urllib.parse
import uuid

from driver import PASSWORD, SandboxTest

API = "https://api.velmor.test"


class AccountApiTest(SandboxTest):
    def setUp(self):
        super().setUp()
        self.tokens = self.identity.sign_in("ada@example.test", PASSWORD)

    def ask(self, method, path, body=None, token="IdToken"):
        headers = {"Authorization": f"Bearer {self.tokens[token]}"} if token else {}
        status, _, answer = self.sandbox.ask(method, API + path, body, headers)
        return status, answer

    def test_only_a_valid_identity_token_opens_it(self):
        self.assertEqual(self.ask("GET", "/profile", token=None), (401, {"code": "unauthorized"}))
        self.assertEqual(self.ask("GET", "/profile", token="AccessToken"), (401, {"code": "unauthorized"}))
        self.assertEqual(self.ask("GET", "/profile")[0], 200)

    def test_changes_are_remembered(self):
        consent = self.ask("GET", "/profile?action=ai-consent")[1]
        self.assertEqual((consent["version"], consent["allowed"]), ("2026-12-16.1", None))
        self.ask("POST", "/profile?action=ai-consent", {"version": "2026-12-16.1", "allowed": True})
        self.ask("PUT", "/profile", {"given_name": "Augusta"})
        self.ask("PATCH", "/notifications/preferences", {"digestEmail": False})
        self.ask("POST", "/profile?action=send-otp", {"phone": "+15555550199"})
        self.assertEqual(self.ask("POST", "/profile?action=verify-otp", {"otp": "wrong"})[0], 400)
        self.ask("POST", "/profile?action=verify-otp", {"otp": self.code("+15555550199")})

        self.sandbox.stop()
        self.sandbox.start()
        profile = self.ask("GET", "/profile")[1]
        self.assertEqual([profile[key] for key in ("given_name", "family_name", "phone", "phone_verified")],
                         ["Augusta", "Lovelace", "+15555550199", True])
        self.assertTrue(self.ask("GET", "/profile?action=ai-consent")[1]["allowed"])
        self.assertEqual(self.ask("GET", "/notifications/preferences")[1], {
            "digestEmail": False, "digestActivity": True, "digestWebPush": False, "agentWebPush": False})

    def test_an_account_ends_with_a_code_and_a_successor(self):
        proof = "0f" * 32
        self.assertEqual(self.ask("POST", "/profile?action=register-erasure-check", {"proof": proof})[1],
                         {"registered": True})
        firm, = self.ask("GET", "/profile?action=account-deletion-options")[1]["firms"]
        successor = next(member for member in firm["members"] if member["email"] == "grace@example.test")
        transfer = [{"organizationId": firm["organizationId"], "role": "owner",
                     "replacementUserId": successor["userId"]}]

        request, confirm = (f"/profile?action={step}-account-deletion" for step in ("request", "confirm"))
        self.assertEqual(self.ask("POST", request, {"transfer": []}), (409, {"code": "transfer_invalid"}))
        challenge = self.ask("POST", request, {"transfer": transfer})[1]["challengeId"]
        answer = {"challengeId": challenge, "confirm": True, "transfer": transfer}
        self.assertEqual(self.ask("POST", confirm, {**answer, "code": "wrong"})[0], 400)
        self.assertEqual(self.ask("POST", "/profile/erasure-status", {"proof": proof}, None), (200, {"erased": False}))
        status, accepted = self.ask("POST", confirm, {**answer, "code": self.code("ada@example.test")})
        self.assertEqual((status, accepted["status"]), (202, "accepted"))
        uuid.UUID(accepted["requestId"])

        self.assertEqual(self.ask("GET", "/profile"), (403, {"code": "account_deleted"}))
        self.assertEqual(self.ask("POST", "/profile/erasure-status", {"proof": proof}, None), (200, {"erased": True}))
        self.assertEqual(self.identity.refresh(self.tokens["RefreshToken"]), "NotAuthorizedException")

    def test_downloads_have_the_length_that_was_asked_for(self):
        for length in (0, 1, 1_048_576, 2_500_000):
            _, headers, body = self.sandbox.ask("GET", f"{API}/mobile/content/sample?bytes={length}")
            self.assertEqual((headers["Content-Length"], len(body)), (str(length), length))


class IntegrationPageTest(SandboxTest):
    def test_an_integration_is_connected_or_declined(self):
        address = "https://app.velmor.test/mobile/integrations/calendar"
        self.assertIn(b"Connect calendar", self.sandbox.ask("GET", address)[2])
        for form, target in (({}, "velmorlaw://integrations/completed?status=connected&kind=calendar"),
                             ({"decline": "yes"}, "velmorlaw://integrations/failed")):
            status, headers, _ = self.sandbox.ask("POST", address, urllib.parse.urlencode(form))
            self.assertEqual((status, headers["Location"]), (302, target))
