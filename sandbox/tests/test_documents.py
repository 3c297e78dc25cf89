"""Documents: their manifests, the links that lead to their files, and how both end."""

from driver import PASSWORD, SandboxTest

API = "https://api.velmor.test"


class DocumentsTest(SandboxTest):
    def setUp(self):
        super().setUp()
        token = self.identity.sign_in("ada@example.test", PASSWORD)["IdToken"]
        self.headers = {"Authorization": f"Bearer {token}"}

    def ask(self, method, path, body=None):
        return self.sandbox.ask(method, API + path, body, self.headers)[2]

    def manifest(self, **cursor):
        resource = {"kind": "caseDocument", "id": "lease", "caseId": "C-2026-1"}
        return self.ask("POST", "/mobile/v1/content-manifests", {"version": 1, "resource": resource, **cursor})

    def fetch(self, address, **headers):
        status, headers, body = self.sandbox.ask("GET", address, headers=headers)
        return status, headers["Content-Type"], body[:4]

    def test_a_manifest_comes_in_pages_and_changes_with_its_document(self):
        first = self.manifest()
        last = self.manifest(cursor=first["nextCursor"])
        self.assertEqual([asset["role"] for asset in first["assets"] + last["assets"]], ["page", "page", "original"])
        self.assertNotIn("nextCursor", last)
        self.assertEqual(self.fetch(first["assets"][0]["url"]), (200, "image/png", b"\x89PNG"))

        self.sandbox.control("POST", "/documents/change", {"document": "lease"})
        self.assertEqual([page["resource"]["revision"] for page in (first, self.manifest())], ["1", "2"])

    def test_the_viewer_opens_artifacts_for_those_it_knows(self):
        _, headers, links = self.sandbox.ask("GET", f"{API}/documents/lease/view", headers=self.headers)
        cookie = headers["Set-Cookie"].partition(";")[0]
        self.assertEqual(self.fetch(links["document"])[0], 403)
        self.assertEqual(self.fetch(links["document"], Cookie=cookie), (200, "application/pdf", b"%PDF"))

    def test_links_expire(self):
        links = self.ask("GET", "/documents/lease/metadata")
        stored, rendered = links["stored"], links["rendered"]["docx"]
        self.assertEqual(self.fetch(stored), (200, "application/pdf", b"%PDF"))
        self.assertEqual(self.fetch(rendered)[2], b"PK\3\4")
        self.sandbox.control("POST", "/links/expire")
        self.assertEqual(self.fetch(stored)[:2], (403, "application/xml"))
