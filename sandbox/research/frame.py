"""What all pages of the research site have around them."""

import dataclasses
import json
import pathlib

from research.names import Names, plain
from web import reply

FOREIGN_HOST = "www.bar-journal.test"
STYLE, SCRIPT = (pathlib.Path(__file__).with_name(name).read_text() for name in ("site.css", "site.js"))

# The wording after the site was rebuilt.
REBUILT = {
    "Search within results": "Narrow down", "Sort by": "Arrange", "Refine by court": "Where from", "Date: ": "When: ",
    "Party name: ": "Who: ", "Court: ": "Where: ", "Bench: ": "Judges: ", "Relevance": "Best", "Apply filters": "Go",
    "Load more results": "Further", "Save Document": "Keep", "Open Full Screen": "Enlarge", "Search words": "Topic",
    "Citation": "Reference",
}

PAGE = """<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>{title} | SCC Online</title>
<style>{style}</style>
<header>
<a href="/" class="~brand">SCC <span>Online</span></a>
{navigation}
</header>
{notice}
<main>
{content}
</main>
{frame}
<footer>
<p>Copyright SCC. All rights reserved. All judgments here are invented.</p>
<nav aria-label="Other sites"><a href="https://{foreign}/">The Bar Journal</a>
<a href="https://{foreign}/events" target="_blank">Events for lawyers</a></nav>
<p>SCC Online</p>
</footer>
<script>{alert}const design = {design};{script}</script>
</html>
"""

NAVIGATION = """<nav aria-label="Research">
<a href="/Members/Search.aspx">Keyword Search</a>
<a href="/Members/FindByCitation.aspx">Find by Citation</a>
</nav>
<form id="~newsletter">
<label>Newsletter <select name="~rhythm"><option>Every week<option>Every month<option>Never</select></label>
<button>Save</button> <span id="~thanks" role="status"></span>
</form>
<form method="post" id="~leave" class="~account">
<span>{login}</span>
<input type="hidden" name="~act" value="leave">
<button>Log out</button>
</form>"""


class Frame:
    def __init__(self, accounts):
        self.names = Names()
        self._accounts = accounts

    def page(self, title, content, login=None):
        """`content` is HTML in which "~word" stands for a name, and whatever came from outside went through `plain`."""
        switches, design = self._accounts.switches, self._accounts.design
        text = PAGE.format(
            title=plain(title), content=content, style=STYLE, script=SCRIPT, foreign=FOREIGN_HOST,
            navigation=NAVIGATION.format(login=plain(login)) if login else "",
            frame=f'<iframe title="Advertisement" src="https://{FOREIGN_HOST}/advertisement"></iframe>'
            if switches["foreign_frame"] else "",
            notice=design.notice if login else "", design=script_value(dataclasses.asdict(design)),
            alert=f"alert({script_value(switches['alert'])});" if switches["alert"] else "")
        return self.part(text)

    def part(self, text, status=200):
        """A piece of a page, for the page's own script."""
        rebuilt = REBUILT if self._accounts.switches["layout"] == "changed" else {}
        for usual, new in {**rebuilt, **self._accounts.design.wording}.items():
            text = text.replace(usual, new)
        return reply(self.names.render(text).encode(), "text/html; charset=utf-8", status,
                     **{"Cache-Control": "private"})


def script_value(value):
    return json.dumps(value).replace("<", "\\u003c")
