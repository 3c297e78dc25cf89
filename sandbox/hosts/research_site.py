"""The outside legal research site: searching, reading and saving judgements. research/ has what it shows."""

from hosts.research_sign_in import FIRST_PAGE, LOGIN_PAGE, SignIn
from research import pages, search
from research.frame import Frame
from research.judgements import collection
from research.names import plain
from web import page, redirect, reply

SEARCH = """<div class="~columns">
<aside class="~panel">
<form id="~quick">
<p><label for="~name">Search for a case by its name</label></p>
<input id="~name" name="~words" type="search" required>
<button>Search</button>
</form>
<div id="~cases" role="status"></div>
</aside>
<div class="~panel">
<h1>Keyword search</h1>
<form action="/Members/SearchResult.aspx">
<label for="~words">Search words</label>
<input id="~words" name="~words" type="search" class="~wide" required autofocus>
<fieldset><legend>Find documents with</legend>{modes}</fieldset>
<p><label><input type="checkbox" name="~stems" value="yes"> Include synonyms and word stems</label></p>
<p><label>From year <input type="number" name="~first" min="1950" max="2026" value="{years[0]}"></label>
<label>To year <input type="number" name="~last" min="1950" max="2026" value="{years[1]}"></label></p>
<button>Search</button>
</form>
</div>
</div>"""

RESULTS = """<h1>Search results</h1>
{above}
<div id="~results" class="~columns">
<aside class="~panel">
<button type="button" class="~opener" aria-controls="~side">Filters</button>
<div id="~side" class="~filters"><h2>Refine by court</h2><div id="~filters"></div></div>
{beside}
</aside>
<section class="~panel">
<form id="~refine" class="~tools" data-pause="{pause}">
{hidden}
<label for="~within">Search within results</label> <input id="~within" name="~within" type="search">
<button>Search within</button>
<label for="~order">Sort by</label> <select id="~order" name="~order">{orders}</select>
</form>
<div id="~list">{waiting}</div>
</section>
</div>
{below}
<section id="~reader" class="~panel" aria-label="Document" hidden></section>"""

TABLE = """<h1>Search results</h1>
<table><tr valign="top">
<td width="220"><b>Courts</b><br>{courts}</td>
<td>{list}</td>
</tr></table>"""

CITATION = """<div class="~panel ~narrow">
<h1>Find by Citation</h1>
<form id="~finder" data-way="{way}">
<label for="~citation">Citation</label>
<input id="~citation" name="~citation" placeholder="(2014) 47 SCC 312" required autofocus>
<button>Find</button>
</form>
<p id="~outcome" role="status"></p>
</div>"""

PRINT = """<div class="~panel ~narrow">
<h1>Save as PDF</h1>
<p><b>{title}</b><br>{citation}</p>
<form id="~print" data-way="{way}" data-pause="{pause}" data-file="{file}">
<input type="hidden" name="~document" value="{id}">
<fieldset><legend>Page range</legend>
<label><input type="radio" name="~range" value="all" id="~whole" checked> All pages</label><br>
<label><input type="radio" name="~range" value="some"> Pages</label>
<input type="number" name="~first" aria-label="First page" value="1" min="1" max="{pages}"> to
<input type="number" name="~last" aria-label="Last page" value="{pages}" min="1" max="{pages}">
</fieldset>
<label><input type="checkbox" id="~truly" required> TruePrint: the full judgment, {pages} pages</label>
<button>Save</button>
</form>
<p id="~outcome" role="status"></p>
</div>"""


class ResearchSite:
    def __init__(self, accounts):
        self._accounts = accounts
        self._frame = Frame(accounts)
        self._sign_in = SignIn(accounts, self._frame)

    def routes(self):
        shown = {"Search": self._search, "SearchResult": self._results, "FindByCitation": self._citation,
                 "NoteView": self._note, "Print": self._print}
        fetched = {"Results": self._portion, "Filters": self._filters, "Citation": self._find, "Download": self._pdf}
        home = self._for_member(lambda _: redirect(FIRST_PAGE))
        return {
            **{f"GET {path}": home for path in ("/", LOGIN_PAGE)},
            **{f"POST {path}": self._sign_in.answer for path in ("/", LOGIN_PAGE, "/Members/*")},
            **{f"GET /Members/{name}.aspx": self._for_member(handler) for name, handler in shown.items()},
            **{f"GET /Members/{name}.aspx": self._for_member(handler, 401) for name, handler in fetched.items()},
        }

    def _for_member(self, handler, refusal=None):
        """Others get the form to sign in, or a status where the page's own script asks."""
        def answer(request):
            if self._sign_in.visitor(request)["step"] == "in":
                return handler(request)
            return self._frame.part("", refusal) if refusal else self._sign_in.page(request)
        return answer

    def _page(self, request, title, content):
        return self._frame.page(title, content, self._sign_in.visitor(request)["login"])

    def _fields(self, request):
        return self._frame.names.read(request.target.partition("?")[2])

    def _search(self, request):
        modes = "".join(f'<label><input type="radio" name="~mode" value="{mode}" {"checked" if mode == "all" else ""}> '
                        f"{name}</label>" for mode, name in search.MODES.items())
        return self._page(request, "Keyword search", SEARCH.format(modes=modes, years=self._accounts.design.years))

    def _results(self, request):
        if self._accounts.design.table:
            return self._page(request, "Search results", self._table(request))
        hidden = "".join(f'<input type="hidden" name="~{name}" value="{plain(value)}">'
                         for name, value in self._fields(request).items()
                         if name in ("words", "mode", "stems", "first", "last"))
        orders = "".join(f'<option value="{order}">{name}</option>' for order, (name, *_) in search.ORDERS.items())
        design = self._accounts.design
        latest = sorted(collection().values(), key=lambda document: document.date)[-5:]
        return self._page(request, "Search results", RESULTS.format(
            hidden=hidden, orders=orders, pause=self._accounts.switches["filters_after"], waiting=design.waiting,
            **{place: pages.others(getattr(design, place), latest) for place in ("above", "beside", "below")}))

    def _table(self, request):
        fields = self._fields(request)
        _, documents = self._found(fields)
        link = f"{request.target}&{self._frame.names.name('branch')}="
        return TABLE.format(courts=pages.courts(documents, link), list=self._list(fields))

    def _found(self, fields):
        """The search that the fields name, and its documents before any filter."""
        wanted = search.Search(fields.get("words", ""), fields.get("mode", "all"), "stems" in fields,
                               int(fields.get("first") or 0), int(fields.get("last") or 9999))
        return wanted, search.found(wanted, fields.get("within", ""))

    def _portion(self, request):
        return self._frame.part(self._list(self._fields(request)))

    def _list(self, fields):
        try:
            wanted, documents = self._found(fields)
        except search.Unreadable:
            return '<p role="alert">This search cannot be read. Please check AND, OR, NOT, NEAR and the brackets.</p>'
        branches = [tuple(path.split("/")) for path in fields.get("branch", "").splitlines()]
        documents = search.refined(documents, branches, fields.get("order", "relevance"))
        if not documents:
            return f"<p>No results found for <b>{plain(wanted.words)}</b>.</p>"
        start = int(fields.get("start", 0))
        heading = "" if start else f'<p class="~count">{len(documents)} results</p>'
        return heading + pages.portion(documents, start, wanted.query.terms, self._accounts.design)

    def _filters(self, request):
        _, documents = self._found(self._fields(request))
        return self._frame.part(pages.tree(search.counts(documents)) +
                                '<p><button form="~refine">Apply filters</button></p>')

    def _note(self, request):
        document = collection().get(request.query["doc"])
        if document is None:
            return self._page(request, "Not found", "<p>This document does not exist.</p>")
        design = self._accounts.design
        if design.refusal and int(document.id) % design.refuses == 0:
            return self._page(request, "Sorry", f'<div class="~panel">{design.refusal}</div>')
        if design.written and "view" not in request.query:
            return self._frame.part(pages.SHELL)
        terms = request.query.get("find", "").split(",") if design.marks else ()
        save = (pages.PDF if design.pdf_link else pages.SAVE).format(
            id=document.id, target='target="_blank"' if self._window_for_print() else "")
        if request.query.get("view") != "reader":
            shown = pages.view(document, terms, save, design.written)
            if design.text_after:
                shown = (f"<h1>{plain(document.title)}</h1><p>{plain(document.citation)}</p>"
                         "<h2>Judgment</h2><p>Loading the text…</p>"
                         f"<template>{shown}</template>")
            return self._page(request, document.title, f'<div class="~panel">{shown}</div>')
        back = '<button type="button" id="~back">Back to results</button>'
        if design.in_place:
            return self._frame.part(pages.view(document, terms, back + save))
        # Other courts' judgements are saved from the full screen only.
        tools = (f'{back}<a class="~button" target="_blank" href="{plain(pages.address(document, terms))}">'
                 "Open Full Screen</a>")
        return self._frame.part(pages.view(document, terms, tools + save * document.court.startswith("Supreme")))

    def _window_for_print(self):
        return self._accounts.switches["print_view"] == "window"

    def _citation(self, request):
        return self._page(request, "Find by Citation", CITATION.format(way=self._accounts.switches["citation_window"]))

    def _find(self, request):
        document = search.by_citation(self._fields(request)["citation"])
        return reply(pages.address(document).encode(), "text/plain") if document else reply(b"", "text/plain", 404)

    def _print(self, request):
        document = collection()[self._fields(request)["document"]]
        switches = self._accounts.switches
        return self._page(request, "Save as PDF", PRINT.format(
            title=plain(document.title), citation=plain(document.citation), id=document.id, file=file_name(document),
            pages=len(document.pages), way=switches["pdf_by"], pause=switches["pdf_after"]))

    def _pdf(self, request):
        fields = self._fields(request)
        document = collection()[fields["document"]]
        switches = self._accounts.switches
        if switches["pdf"] == "none":
            return self._frame.part("", 500)
        if switches["pdf"] == "html":
            return self._page(request, "Sorry", "<p>The PDF is not available at the moment.</p>")
        printed, remark = document.pages, ""
        if fields["range"] == "some":
            printed = printed[int(fields["first"]) - 1:int(fields["last"])]
        if switches["pdf"] == "another length":
            printed = [*printed, printed[-1]]
        if switches["pdf"] == "reader copy":
            remark = "Reader copy from SCC Online."
        if switches["pdf"] == "another judgement":
            document = next(other for other in collection().values()
                            if other.title != document.title and len(other.pages) == len(printed))
            printed = document.pages
        return reply(document.printed(printed, remark), switches["pdf_type"],
                     **{"Content-Disposition": f'attachment; filename="{file_name(document)}"'})


def file_name(document):
    return "".join(letter if letter.isalnum() else "-" for letter in document.citation).strip("-") + ".pdf"


def foreign_host():
    """A site that others link to and put into frames."""
    return {"GET /*": lambda _: page("The Bar Journal", "<p>News for lawyers.</p>")}
