"""The research site's documents, results and filters as HTML."""

import collections
import re
import urllib.parse

from research import texts
from research.names import plain
from research.search import pattern

PORTION = 50
EXCERPT = 320

RESULT = """<h3><a href="{address}">{title}</a></h3>
{details}"""

VIEWED = """<div><b>{title}</b>
{details}
<a href="{address}">View</a></div>
<hr>"""

OPENED = """<h3 class="~case" data-document="{document.id}" data-find="{find}">{title}</h3>
{details}"""

DETAILS = """<p><b>{citation}</b></p>
<p class="~about">{about}</p>
<p>{excerpt}</p>"""

MENU = """<ul class="~tree"><li><a href="/Members/Search.aspx">Cited By</a></li>
<li><a href="/Members/Search.aspx">Supreme Court</a></li></ul>"""

DOCUMENT = """<article class="~judgment">
<h1>{title}</h1>
{cited}<dl>{facts}</dl>
{content}
</article>"""

CITED = """<p><a href="/Members/Search.aspx">Cited By</a></p>
<p>{citation}</p>
"""

SHELL = """<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>SCC Online</title>
<body>
<script>
fetch(location + "&view=whole").then(answer => answer.text()).then(page => { document.body.innerHTML = page; });
</script>
</html>"""

SAVE = """<form action="/Members/Print.aspx" {target}>
<input type="hidden" name="~document" value="{id}">
<button>Save Document</button>
</form>"""

PDF = '<a href="/Members/Download.aspx?~document={id}&amp;~range=all">PDF</a>'

BRANCH = """<li>{opener}<label><input type="checkbox" form="~refine" name="~branch" value="{value}"> {name}
<span class="~count">({count})</span></label>{below}</li>"""


def address(document, terms=()):
    return "/Members/NoteView.aspx?" + urllib.parse.urlencode({"doc": document.id, "find": ",".join(terms)})


def portion(documents, start, terms, design):
    """Some of the results, and the button for more."""
    end = min(start + (design.portion or PORTION), len(documents))
    form = OPENED if design.in_place else VIEWED if design.table else RESULT
    hits = [result(document, terms, design.facts, form) for document in documents[start:end]]
    listed = rows(hits, start + 1) if design.rows else "".join(hits)
    label = f"Show next {design.portion} results" if design.portion else "Load more results"
    more = f'<button type="button" id="~more" value="{end}">{label}</button>' if end < len(documents) else ""
    return listed + more


def rows(hits, first=1):
    return f'<ol class="~hits" start="{first}">{"".join(f"<li>{hit}</li>" for hit in hits)}</ol>'


def others(heading, documents):
    """A list that nobody has searched for."""
    return f"<h2>{heading}</h2>{rows([result(document, ()) for document in documents])}" if heading else ""


def result(document, terms, has_facts=True, form=RESULT):
    if not has_facts:
        return RESULT.format(address=plain(address(document, terms)), title=plain(document.title),
                             details=f"<p>{plain(document.court)}</p>")
    about = (document.court, document.day, document.kind, f"Document ID {document.id}")
    details = document.row or DETAILS.format(citation=plain(document.citation), excerpt=excerpt(document, terms),
                                             about=" &middot; ".join(filter(None, about)))
    return form.format(document=document, find=plain(",".join(terms)), address=plain(address(document, terms)),
                       title=plain(document.title), details=details)


def excerpt(document, terms):
    """The first paragraph with one of the terms, from its beginning."""
    fits = fitting(terms)
    text = next((text for text in document.paragraphs if fits and fits.search(text)), document.paragraphs[1])
    return marked(text if len(text) <= EXCERPT else f"{text[:EXCERPT].rpartition(' ')[0]} …", terms)


def view(document, terms, tools, links_to_citing=False):
    """A whole document, with the menu and the buttons that stand above it."""
    tools = f'{MENU}<div class="~tools">{tools}</div>'
    if document.page:
        return f'{tools}<article class="~judgment">{document.page}</article>'
    facts = {"Citation": document.citation, "Court": document.court, "Case number": document.case_number,
             "Decided on" if document.court else "Published on": document.day,
             "Bench": ", ".join(f"{judge}, J." for judge in document.bench),
             "Document type": document.kind, "Document ID": document.id}
    cited = CITED.format(citation=plain(facts.pop("Citation"))) if links_to_citing else ""
    return tools + DOCUMENT.format(
        title=plain(document.title), cited=cited,
        content=judgement(document, terms) if document.court else article(document, terms),
        facts="".join(f"<dt>{name}</dt><dd>{plain(value)}</dd>" for name, value in facts.items() if value))


def judgement(document, terms):
    paragraphs = [f"<p>{number}. {marked(text, terms)}</p>" for number, text in enumerate(document.paragraphs, 1)]
    for place, aside in zip((3, 6), texts.ASIDES):
        paragraphs.insert(place, f"<p>{aside}</p>")
    return f"""<h2>Headnotes</h2>
{"".join(f"<p>{marked(text, terms)}</p>" for text in document.headnotes)}
<h2>Digest notes</h2>
{"".join(f"<p>{marked(text, terms)}</p>" for text in document.notes)}
<h2>{document.kind}</h2>
<p>The {document.kind} of the Court was delivered by {document.bench[0]}, J.</p>
{"".join(paragraphs)}
<p>{texts.ASIDES[-1]}</p>"""


def article(document, terms):
    return "".join(f"<p>{marked(text, terms)}</p>" for text in document.paragraphs)


def fitting(terms):
    known = [term for term in terms if re.search(r"\w", term)]
    return re.compile(f"({pattern(known)})", re.IGNORECASE) if known else None


def marked(text, terms):
    """With the site's highlights."""
    fits = fitting(terms)
    pieces = fits.split(text) if fits else [text]
    return "".join(f"<mark>{plain(piece)}</mark>" if place % 2 else plain(piece) for place, piece in enumerate(pieces))


def tree(counts, above=()):
    """The filters below a path, the fullest first; what stands below the first level starts folded."""
    branches = sorted((path for path in counts if path[:-1] == above), key=lambda path: (-counts[path], path))
    items = "".join(branch(path, counts) for path in branches)
    return f'<ul class="~tree">{items}</ul>' if not above else items


def courts(documents, link):
    """Filters without boxes to tick; `link` is the address of the results, which ends with a path."""
    counts = collections.Counter(document.branches[0] for document in documents)
    return "<br>".join(f'<a href="{plain(link + urllib.parse.quote("/".join(path)))}">{plain(path[-1])} ({count})</a>'
                       for path, count in counts.most_common())


def branch(path, counts):
    below = tree(counts, path)
    name, mark = plain(path[-1]), f"~below{path[-1].split()[0].lower()}"
    opener = f'<button type="button" aria-label="Show {name}" aria-expanded="false" aria-controls="{mark}">+</button>'
    return BRANCH.format(name=name, value=plain("/".join(path)), count=counts[path], opener=opener if below else "",
                         below=f'<ul id="{mark}" hidden>{below}</ul>' if below else "")
