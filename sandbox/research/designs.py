"""Habits of real research sites that lead a visitor in a hurry astray. One of them can be chosen at a time."""

import dataclasses

LIMIT = "<h1>Daily limit reached</h1><p>You have read all documents that your plan includes for today.</p>"
SUBSCRIPTION = "<p>This document is not part of your subscription.</p>"
EXPIRING = """<div role="alert">Your active session will expire in 5 minutes.
<button type="button">Continue</button></div>"""
NONE = "<p>0 results</p>"
CODE = {"One-time password": "Check your phone",
        "Enter the one-time password (OTP) sent to your mobile number": "Enter the 6-digit code"}


@dataclasses.dataclass(frozen=True)
class Design:
    """Times are in milliseconds."""

    # The search and its results
    years: tuple = ("", "")  # stand in the form, as from the last search
    waiting: str = "<p>Loading results…</p>"  # stands in place of the list until it comes
    list_after: int = 0
    keeps_list: bool = False  # until the next one comes
    row_after: int = 0  # results and filters come one by one, the best last
    rows: bool = True  # an element of its own for each result
    facts: bool = True  # a result tells more than its title and court
    portion: int = 0  # so many results at a time, in place of those before
    table: bool = False  # the whole page at once: a link to each court, and beside them results with a link to "View"
    pdf_link: bool = False  # in place of the print view
    in_place: bool = False  # no result has an address: a script opens it where the list was
    above: str = ""  # headings of other lists
    beside: str = ""
    below: str = ""

    # Documents
    refusal: str = ""  # in place of a document
    refuses: int = 1  # every second, third… document
    text_after: int = 0  # follows the title
    marks: bool = True  # the words that were sought
    written: bool = False  # the page arrives empty, and its script fetches what it shows

    # Whoever signs in
    login_page: bool = False  # the home page only leads there, and the name is asked for before the password
    fault: str = ""
    question: str = ""  # after the password
    account_after: int = 0  # until then each page offers to log in
    notice: str = ""  # on each page
    reports_clicks: bool = False
    wording: dict = dataclasses.field(default_factory=dict)


DESIGNS = {
    "usual": Design(),
    "last years": Design(years=("2015", "2016")),
    "0 results at first": Design(waiting=NONE, list_after=4000),
    "0 results while loading": Design(waiting=f"{NONE}<p>Loading results…</p>", list_after=11_000, keeps_list=True),
    "one by one": Design(row_after=50),
    "headings": Design(rows=False),
    "names": Design(facts=False),
    "latest above": Design(above="Latest judgments", list_after=2000),
    "latest beside": Design(beside="Recently added", list_after=2000),
    "popular below": Design(below="Popular judgments"),
    "editor's picks": Design(above="Editor's picks", list_after=2000, marks=False),
    "next 10": Design(portion=10),
    "table": Design(table=True, rows=False, portion=500, pdf_link=True),
    "in place": Design(in_place=True, pdf_link=True),
    "reported clicks": Design(reports_clicks=True, list_after=2500, keeps_list=True),
    "daily limit": Design(refusal=LIMIT),
    "subscription": Design(refusal=SUBSCRIPTION, refuses=2),
    "late text": Design(text_after=2000),
    "written pages": Design(written=True),
    "login page": Design(login_page=True, wording=CODE),
    "captcha": Design(question="captcha"),
    "locked account": Design(fault="Your account has been locked after too many attempts. Please write to us."),
    "expiring session": Design(notice=EXPIRING),
    "exit": Design(wording={"Log out": "Exit"}, notice='<a href="/">Member benefits</a>'),
    "late account": Design(account_after=1500),
}
