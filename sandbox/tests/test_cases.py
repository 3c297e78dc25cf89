"""What the service offers for offline use, and how many requests it sees at once."""

import concurrent.futures

from driver import PASSWORD, SandboxTest

API = "https://api.velmor.test"
CASE = "C-2026-1"
MATTER = "court_case:112-2026"


class CasesTest(SandboxTest):
    def setUp(self):
        super().setUp()
        token = self.identity.sign_in("ada@example.test", PASSWORD)["IdToken"]
        self.headers = {"Authorization": f"Bearer {token}"}

    def ask(self, path, body):
        return self.sandbox.ask("POST", f"{API}/mobile/v1/{path}", body, self.headers)[2]

    def catalog(self, **about):
        """All pages as one, and how many they were."""
        resources, pages, cursor = [], 0, {}
        while cursor is not None:
            page = self.ask("offline-catalog", {**about, **cursor})
            resources += page["resources"]
            pages += 1
            cursor = {"cursor": page["nextCursor"]} if "nextCursor" in page else None
        return resources, page["excluded"], pages

    def test_a_case_lists_its_documents_and_what_no_device_may_keep(self):
        resources, excluded, _ = self.catalog(scope="case", caseId=CASE)
        self.assertEqual([each["id"] for each in resources], ["lease", "appeal", MATTER])
        self.assertEqual([each["reason"] for each in excluded], ["Sealed by the court"])
        resources, _, pages = self.catalog(scope="case", caseId="C-2026-1000")
        self.assertEqual((len({each["id"] for each in resources}), pages), (1000, 4))

    def test_older_orders_come_only_to_whoever_asks_for_all(self):
        def orders(coverage):
            resource = {"kind": "courtMatter", "id": MATTER, "orderCoverage": coverage}
            first = self.ask("content-manifests", {"version": 1, "resource": resource, "orderCoverage": coverage})
            return first["resource"]["requiredArtifactCounts"], first["resource"]["omittedOrderCount"]
        self.assertEqual(orders("latest5"), ({"order": 5}, 2))
        self.assertEqual(orders("all"), ({"order": 7}, 0))

    def test_people_follow_and_unfollow(self):
        self.assertEqual(self.catalog(scope="subscriptions")[0], [])
        self.sandbox.control("POST", "/subscriptions", {"document": MATTER})
        self.assertEqual([each["kind"] for each in self.catalog(scope="subscriptions")[0]], ["courtMatter"])
        self.sandbox.control("POST", "/subscriptions", {"document": MATTER, "followed": False})
        self.assertEqual(self.catalog(scope="subscriptions")[0], [])

    def test_it_counts_how_many_requests_wait_at_once(self):
        def fetch(_):
            self.sandbox.ask("GET", f"https://{host}/assets/none?Signature=none")
        host = "assets.velmor.test"
        self.sandbox.control("POST", "/failures", {"at": "*/assets/*", "held": True})
        with concurrent.futures.ThreadPoolExecutor() as pool:
            running = [pool.submit(fetch, each) for each in range(3)]
            while self.sandbox.control("GET", "/requests/most").get(host, 0) < 3:
                pass
            self.sandbox.control("DELETE", "/failures")
            concurrent.futures.wait(running)
        fetch(None)
        self.assertEqual(self.sandbox.control("GET", "/requests/most")[host], 3)
