"""The service's research API, as the program uses it."""

from driver import PASSWORD, SandboxTest

API = "https://api.velmor.test/knowledge-bases/"
KEY = "5f0c9f0e-8a51-4c39-8d7e-6d1b0b0f6a01"
QUESTION = {"contract_version": 2, "knowledge_base": "scc", "execution_client": "macos_desktop",
            "query": "May a tenant be evicted without notice?", "mode": "research", "idempotency_key": KEY}


class ResearchRunsTest(SandboxTest):
    def setUp(self):
        super().setUp()
        self.token = self.identity.sign_in("ada@example.test", PASSWORD)["IdToken"]

    def ask(self, method, path, body=None):
        status, _, answer = self.sandbox.ask(method, API + path, body, {"Authorization": f"Bearer {self.token}"})
        return status, answer

    def switch(self, **changes):
        self.sandbox.control("POST", "/runs/service", changes)

    def run_known(self):
        run, = self.sandbox.control("GET", "/runs")
        return run

    def test_a_run_is_planned_and_charged_once_and_believed(self):
        status, planned = self.ask("POST", "scc/runs", QUESTION)
        self.assertEqual((status, [query["query"] for query in planned["plan"]["queries"]]),
                         (200, ["tenant", "without", "notice"]))
        self.assertEqual(self.ask("POST", "scc/runs", {**QUESTION, "quoted_credits": 7}), (200, planned))
        self.assertEqual(self.ask("POST", "scc/runs", {**QUESTION, "query": "Another"})[0], 409)
        self.assertEqual(self.ask("GET", f"scc/runs/by-key/{KEY}"), (200, planned))

        at = f"scc/runs/{planned['run_id']}/"
        counts = {"contract_version": 2, "completed_queries": 1, "total_queries": 3}
        self.assertEqual(self.ask("PATCH", at + "progress", {**counts, "stage": "searching"})[0], 200)
        self.assertEqual(self.run_known()["state"], "searching")
        report = {**counts, "partial": True, "paragraph_count": 4, "source_count": 2}
        for wrong in ({**report, "completed_queries": 4}, {**report, "partial": 1}, {**report, "more": 1}, counts):
            self.assertEqual(self.ask("POST", at + "complete", wrong)[0], 400)
        self.assertEqual(self.ask("POST", at + "complete", report)[0], 200)
        run = self.run_known()
        self.assertEqual((run["state"], run["charge"], [message["action"] for message in run["messages"]]),
                         ("partial", 5, ["progress", "complete"]))

    def test_nobody_else_sees_a_run(self):
        self.ask("POST", "scc/runs", QUESTION)
        self.sandbox.control("POST", "/users", {"email": "nora@example.test", "password": PASSWORD})
        self.token = self.identity.sign_in("nora@example.test", PASSWORD)["IdToken"]
        self.assertEqual(self.ask("GET", f"scc/runs/by-key/{KEY}"), (404, {"code": "not_found"}))
        self.token = "none"
        self.assertEqual(self.ask("GET", "capabilities")[0], 401)

    def test_a_plan_may_take_a_while(self):
        self.switch(plan_after=2)
        answers = [self.ask("POST", "scc/runs", QUESTION)[1] for _ in range(2)]
        paused = {"contract_version": 2, "stage": "paused", "completed_queries": 0, "total_queries": 1}
        self.ask("PATCH", f"scc/runs/{answers[0]['run_id']}/progress", paused)
        answers.append(self.ask("POST", "scc/runs", QUESTION)[1])
        self.assertEqual(["plan" in answer for answer in answers], [False, False, True])
        self.assertEqual(self.run_known()["charge"], 5)

    def test_refusals_and_refunds(self):
        self.switch(refusal="insufficient_credits")
        self.assertEqual(self.ask("POST", "scc/runs", QUESTION), (402, {"error_code": "insufficient_credits"}))
        self.assertEqual(self.run_known()["charge"], 0)
        self.switch(refusal="planning_failed", refund_after=2)
        answers = [self.ask("POST", "scc/runs", QUESTION) for _ in range(2)]
        self.assertEqual([(status, answer["billing"]["refunded"]) for status, answer in answers],
                         [(500, False), (500, True)])
