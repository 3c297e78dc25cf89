"""The service's research API: what the program can be asked to do, and the runs that it reports on."""

from hosts.account_api import fault
from research_runs import CREDITS, Refused
from web import json_reply

MODES = ["search", "find", "research", "deep_research"]
CATALOG = {
    "automation_catalog_version": 1,
    "automations": [{"action_id": "scc.search", "provider": "scc", "execution_client": "macos_desktop",
                     "contract_version": 2, "modes": MODES, "billing": {"action": "RESEARCH", "credits": CREDITS}}],
}
QUESTION = {"contract_version": 2, "knowledge_base": "scc", "execution_client": "macos_desktop"}
TEXTS = {"query", "mode", "idempotency_key"}
OPTIONAL = {"case_id", "workspace_id", "ask_turn_id", "quoted_credits"}
RUNS = "/knowledge-bases/scc/runs"


class ResearchApi:
    def __init__(self, runs, tokens):
        self._runs = runs
        self._tokens = tokens

    def routes(self):
        return {
            "GET /knowledge-bases/capabilities": self._for_user(lambda *_: CATALOG),
            f"POST {RUNS}": self._for_user(self._plan),
            f"GET {RUNS}/by-key/*": self._for_user(
                lambda request, user: self._runs.by_key(user, request.path.rpartition("/")[2])),
            f"PATCH {RUNS}/*": self._for_user(self._tell),
            f"POST {RUNS}/*": self._for_user(self._tell),
        }

    def _for_user(self, handler):
        def answer(request):
            claims = self._tokens.read(request.bearer, "id")
            if not claims:
                return fault(401, "unauthorized")
            try:
                return json_reply(handler(request, claims["sub"]))
            except Refused as refusal:
                status, explanation = refusal.args
                return json_reply(explanation, status)
        return answer

    def _plan(self, request, user):
        question = request.json
        texts = all(isinstance(question.get(name), str) and question[name] for name in TEXTS)
        fixed = {name: question.get(name) for name in QUESTION} == QUESTION
        if not texts or not fixed or question["mode"] not in MODES or question.keys() - QUESTION.keys() - TEXTS - OPTIONAL:
            raise Refused(400, {"error_code": "invalid_request"})
        return self._runs.plan(user, question["idempotency_key"], question)

    def _tell(self, request, user):
        run_id, _, action = request.path.removeprefix(RUNS + "/").partition("/")
        if (request.method, action) not in (("PATCH", "progress"), ("POST", "fail"), ("POST", "complete")):
            raise Refused(404, {"code": "no_such_operation"})
        return self._runs.tell(user, run_id, action, dict(request.json))
