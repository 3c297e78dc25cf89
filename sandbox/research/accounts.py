"""Who may use the research site, who is signed in there, and how it behaves today."""

import secrets

import switches
from people import Refusal
from research.designs import DESIGNS

PASSWORD = "Research-Pass-1"
ACCOUNTS = {  # what the site asks after the password
    "ada.lovelace": None,
    "grace.hopper": "one-time password",
    "alan.turing": "second factor",
    "mary.somerville": None,
}
SWITCHES = {
    "password_form": ("shown", "hidden"),
    "remembered": ("",),
    "layout": ("usual", "changed"),
    "design": tuple(DESIGNS),
    "alert": ("",),
    "foreign_frame": (False, True),
    "filters_after": (500,),
    "citation_window": ("blank", "direct", "blocked"),
    "print_view": ("window", "tab"),
    "pdf": ("original", "html", "reader copy", "another judgement", "another length", "none"),
    "pdf_type": ("application/pdf", "application/octet-stream"),
    "pdf_by": ("blob", "link"),
    "pdf_after": (500,),
}


class Accounts:
    """A visitor is a browser with a cookie: a plain dictionary in the store with a `login`, the `step` at which it
    stands ("in" at last), and the `fault` that its next page tells. `data` is the store's."""

    def __init__(self, data, people):
        self._data = data
        self._people = people

    @property
    def _state(self):
        """Made anew whenever the store has been emptied."""
        return self._data.setdefault("research", {
            "visitors": {"elsewhere": {"login": "mary.somerville", "step": "in"}},
            "codes": {login: {"codes": {}} for login in ACCOUNTS},
            "switches": switches.usual(SWITCHES),
        })

    @property
    def switches(self):
        return self._state["switches"]

    @property
    def design(self):
        return DESIGNS[self.switches["design"]]

    def switch(self, **changes):
        switches.change(self.switches, SWITCHES, changes)

    def visitor(self, cookie):
        return self._state["visitors"].get(cookie, {"step": "new"})

    def sign_in(self, login, password):
        """The cookie of a new visitor, who may have further steps to go."""
        visitor = {"login": login, "step": "new"}
        if self.switches["remembered"] not in ("", login):
            visitor["fault"] = "Another account is remembered here. Please log out first."
        elif login not in ACCOUNTS or not secrets.compare_digest(password.encode(), PASSWORD.encode()):
            visitor["fault"] = "Invalid username or password."
        elif self.design.fault:
            visitor["fault"] = self.design.fault
        elif ACCOUNTS[login] or self.design.question:
            visitor["step"] = ACCOUNTS[login] or self.design.question
            self._people.send_code(self._state["codes"][login], visitor["step"], to=login)
        else:
            self._enter(visitor)
        return self._remember(visitor)

    def refuse(self, fault):
        """The cookie of a visitor whose next page tells this."""
        return self._remember({"step": "new", "fault": fault})

    def _remember(self, visitor):
        cookie = secrets.token_urlsafe()
        self._state["visitors"][cookie] = visitor
        return cookie

    def confirm(self, visitor, code):
        try:
            self._people.use_code(self._state["codes"][visitor["login"]], visitor["step"], code)
            self._enter(visitor)
        except Refusal:
            visitor["fault"] = "The code is wrong or too old."

    def _enter(self, visitor):
        """An account has one session at a time."""
        taken = any(other["step"] == "in" and other["login"] == visitor["login"]
                    for other in self._state["visitors"].values())
        visitor["step"] = "conflict" if taken else "in"

    def end_others(self, visitor):
        self.end_sessions(visitor["login"])
        visitor["step"] = "in"

    def end_sessions(self, login=None):
        """Everybody's without a login."""
        for visitor in self._state["visitors"].values():
            if visitor["step"] == "in" and login in (None, visitor["login"]):
                visitor.update(step="new", fault="Your session has ended. Please log in again.")

    def sign_in_elsewhere(self, login):
        self.end_sessions(login)
        self._state["visitors"]["elsewhere"] = {"login": login, "step": "in"}

    def forget(self, cookie):
        self._state["visitors"].pop(cookie, None)
