"""The cases of the service: what belongs to them, and what people follow of it."""

from documents import MATTER, ORDERS, TEXTS, exhibits

CASE = "C-2026-1"
CASES = {
    CASE: ("Corner House, Harbour Street", ["lease", "appeal", MATTER, "witness"]),
    "C-2026-50": ("Fifty exhibits", exhibits(50)),
    "C-2026-1000": ("A thousand exhibits", exhibits(1000)),
}
# The service lets no device keep these.
SEALED = {"witness": {"title": "Statement of a protected witness", "reason": "Sealed by the court"}}
LATEST_ORDERS = 5


class Cases:
    """`data` is the store's: what is followed."""

    def __init__(self, data):
        self._data = data

    def follow(self, name, wanted):
        followed = [each for each in self.followed() if each != name]
        self._data["followed"] = [*followed, name] if wanted else followed

    def followed(self):
        return self._data.get("followed", [])


def case_index(case):
    return {"kind": "caseIndex", "id": case, "title": CASES[case][0]}


def resource(name, case=None):
    """How a catalog lists it: a court matter by itself or in a case, a document always in its own."""
    if name == MATTER:
        return {"kind": "courtMatter", "id": name, "title": "Appeal 112 of 2026", **({"caseId": case} if case else {})}
    home = case or next(each for each, (_, names) in CASES.items() if name in names)
    return {"kind": "caseDocument", "id": name, "caseId": home, "title": TEXTS[name][0]}


def catalog(names, case=None):
    """What may be kept, and what may not."""
    return ([resource(name, case) for name in names if name not in SEALED],
            [{"id": name, **SEALED[name]} for name in names if name in SEALED])


def kinds(name, coverage):
    """The files that make up a document, or the orders of a court matter, the latest first."""
    if name == MATTER:
        latest = range(len(ORDERS), 0, -1)
        return [f"order-{number}" for number in (latest[:LATEST_ORDERS] if coverage == "latest5" else latest)]
    if name.startswith("exhibit"):
        return ["pdf"]
    return [*range(1, len(TEXTS[name][1]) + 1), "pdf"]
