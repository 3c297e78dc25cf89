"""Research runs as the service knows them: it plans a question, charges for it once, and believes what it is told."""

import re
import uuid

import switches
from research.search import Search, found

CREDITS = 5
# Each refusal with its status, and whether the run was paid for by then.
REFUSALS = {
    "insufficient_credits": (402, False),
    "billing_unavailable": (503, False),
    "scc_price_changed": (409, False),
    "ask_not_eligible": (409, False),
    "planning_failed": (500, True),
    "planning_timeout": (504, True),
    "invalid_plan": (422, True),
}
SWITCHES = {
    "refusal": ("", *REFUSALS),
    "refund_after": (0,),
    "plan_after": (0,),
    "plan": ("whole", "broken"),
    "searches": (3,),
    "run_id": ("",),
}
COUNTS = {"completed_queries": int, "total_queries": int}
MESSAGES = {
    "progress": {"contract_version": int, "stage": str, **COUNTS},
    "fail": {"contract_version": int, "code": str},
    "complete": {"contract_version": int, "partial": bool, "paragraph_count": int, "source_count": int, **COUNTS},
}
STAGES = ("searching", "paused", "needs_attention")
ENDS = ("cancelled", "storage_failed", "automation_failed")


class Refused(Exception):
    """With the status and what the service says."""


class ResearchRuns:
    """`data` is the store's: a plain dictionary for each run, by the key under which the program asks for it."""

    def __init__(self, data):
        self._data = data

    @property
    def _state(self):
        """Made anew whenever the store has been emptied."""
        return self._data.setdefault("research runs", {"runs": {}, "switches": {}})

    @property
    def switches(self):
        return {**switches.usual(SWITCHES), **self._state["switches"]}

    def switch(self, **changes):
        switches.change(self._state["switches"], SWITCHES, changes)

    def list(self):
        return list(self._state["runs"].values())

    def plan(self, user, key, question):
        """What the service answers when it is asked for a plan, for the first time or again."""
        run = self._state["runs"].setdefault(key, {
            "key": key, "run_id": str(uuid.uuid4()), "user": user, "query": question["query"], "state": "planning",
            "charge": 0, "refunded": False, "asked": 0, "messages": []})
        if (run["user"], run["query"]) != (user, question["query"]):
            raise Refused(409, {"error_code": "idempotency_conflict"})
        run["asked"] += 1
        if "plan" not in run:
            self._decide(run)
        return self._described(run)

    def _decide(self, run):
        refusal = run.get("refusal") or self.switches["refusal"]
        if not refusal:
            run["charge"] = CREDITS
            if run["asked"] > self.switches["plan_after"]:
                run.update(state="planned", plan=planned(run["query"], self.switches["searches"]))
                if self.switches["plan"] == "broken":
                    run["plan"]["queries"] = []
            return
        status, paid = REFUSALS[refusal]
        if not paid:  # Then a later attempt may succeed.
            raise Refused(status, {"error_code": refusal})
        run.update(state="refused", refusal=refusal, charge=CREDITS)
        run["refunded"] = run["asked"] > self.switches["refund_after"]
        raise Refused(status, {"error_code": refusal, **self._described(run)})

    def _described(self, run):
        return {"run_id": self.switches["run_id"] or run["run_id"], "status": run["state"],
                "billing": {"credits": run["charge"], "refunded": run["refunded"]},
                **({"plan": run["plan"]} if "plan" in run else {})}

    def by_key(self, user, key):
        return self._described(self._known(user, "key", key))

    def tell(self, user, run_id, action, message):
        run = self._known(user, "run_id", run_id)
        if not fits(action, message):
            raise Refused(400, {"error_code": "invalid_request"})
        run["messages"].append({"action": action, **message})
        run["state"] = {
            "progress": message.get("stage"),
            "fail": "cancelled" if message.get("code") == "cancelled" else "failed",
            "complete": "partial" if message.get("partial") else "completed",
        }[action]
        return {"run_id": run_id, "status": run["state"]}

    def _known(self, user, name, value):
        run = next((run for run in self.list() if (run["user"], run[name]) == (user, value)), None)
        if run is None:
            raise Refused(404, {"code": "not_found"})
        return run


def fits(action, message):
    """Whether a message has all that it should, nothing else, and counts that can be."""
    return (
        {name: type(value) for name, value in message.items()} == MESSAGES[action]
        and message["contract_version"] == 2
        and all(value >= 0 for value in message.values() if isinstance(value, int))
        and message.get("completed_queries", 0) <= message.get("total_queries", 0)
        and message.get("stage", STAGES[0]) in STAGES
        and message.get("code", ENDS[0]) in ENDS
    )


def planned(question, searches):
    """Searches that find something: for words of the question, as far as the research site has them."""
    words = [word for word in re.findall(r"[a-z]{4,}", question.lower()) if found(Search(word))]
    texts = list(dict.fromkeys([*words, "notice", "appeal", "rent arrears"]))[:searches]
    return {
        "contract_version": 2,
        "prompt_version": "scc-keywords-v2",
        "queries": [{"id": f"q{place}", "query": text, "searchMode": "allWords", "intent": f"What is held on {text}."}
                    for place, text in enumerate(texts, 1)],
        "shared": {"maxResults": 40, "topDocuments": 5, "maxParagraphsPerDocument": 8, "paragraphMode": "matches",
                   "includeSynonyms": False, "sortOrder": "relevance", "searchWithin": []},
        "relevance": {"anchors": [], "groups": [{"id": "question", "terms": texts}]},
        "constraints": {"courts": [], "sources": []},
        "capture": {"topK": 20, "maxQueries": 8},
    }
