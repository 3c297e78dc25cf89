"""Finds judgements by words."""

import collections
import dataclasses
import functools
import re

from research.judgements import collection

MOST = 500
NEAR = r"(?:\W+\w+){0,9}?\W+"
MODES = {"all": "All words", "phrase": "Exact phrase", "any": "Any words", "boolean": "Boolean (AND, OR, NOT, NEAR)"}
SYNONYMS = (("tenant", "lessee"), ("landlord", "lessor"), ("eviction", "ejectment"), ("lorry", "truck"),
            ("compensation", "damages"), ("accused", "defendant"))
ENDINGS = re.compile(r"(?:ions?|ing|ed|es|s|e)$")
# Each order with its words, its key, and whether it runs backwards.
ORDERS = {
    "relevance": ("Relevance", None, False),
    "latest": ("Date: latest first", lambda document: document.date, True),
    "oldest": ("Date: oldest first", lambda document: document.date, False),
    "title": ("Title: A to Z", lambda document: document.title, False),
    "title-down": ("Title: Z to A", lambda document: document.title, True),
    "party": ("Party name: A to Z", lambda document: document.party, False),
    "party-down": ("Party name: Z to A", lambda document: document.party, True),
    "court": ("Court: A to Z", lambda document: document.court, False),
    "court-down": ("Court: Z to A", lambda document: document.court, True),
    "bench": ("Bench: smallest first", lambda document: len(document.bench), False),
    "bench-down": ("Bench: largest first", lambda document: len(document.bench), True),
}


@dataclasses.dataclass(frozen=True)
class Search:
    words: str
    mode: str = "all"
    stems: bool = False  # synonyms too
    first_year: int = 0
    last_year: int = 9999

    @functools.cached_property
    def query(self):
        return Query(self.words, self.mode, self.stems)


class Unreadable(Exception):
    """AND, OR, NOT, NEAR or brackets stand where they make no sense."""


class Query:
    """`holds` tells whether a text fits; `terms` are the words and phrases to highlight, as `pattern` takes them."""

    def __init__(self, words, mode, stems):
        self._stems = stems
        self.terms = []
        plain = re.findall(r"\w+\*?", words.lower())
        self._tokens = {
            "all": plain,
            "phrase": [f'"{" ".join(plain)}"'] if plain else [],
            "any": " OR ".join(plain).split(),
            "boolean": re.findall(r'"[^"]*"|[()]|\w+\*?', words),
        }[mode]
        self.holds = self._either()
        if self._tokens:
            raise Unreadable

    def _either(self):
        parts = [self._both()]
        while self._next_is("OR"):
            parts.append(self._both())
        return lambda text: any(part(text) for part in parts)

    def _both(self):
        parts = [self._one()]
        while self._next_is("AND") or self._tokens and self._tokens[0] not in ("OR", ")"):
            parts.append(self._one())
        return lambda text: all(part(text) for part in parts)

    def _one(self):
        if self._next_is("NOT"):
            known = len(self.terms)
            part = self._one()
            del self.terms[known:]
            return lambda text: not part(text)
        if self._next_is("("):
            part = self._either()
            if not self._next_is(")"):
                raise Unreadable
            return part
        wanted = self._term()
        while self._next_is("NEAR"):
            other = self._term()
            wanted = f"(?:{wanted}{NEAR}{other}|{other}{NEAR}{wanted})"
        return re.compile(wanted, re.IGNORECASE).search

    def _term(self):
        if not self._tokens or self._tokens[0] in ("AND", "OR", "NOT", "NEAR", "(", ")", '""'):
            raise Unreadable
        term = self._tokens.pop(0).strip('"')
        forms = related(term) if self._stems and " " not in term else [term]
        self.terms += forms
        return pattern(forms)

    def _next_is(self, token):
        found = bool(self._tokens) and self._tokens[0] == token
        if found:
            del self._tokens[0]
        return found


def related(word):
    """The word's stem, and its synonyms."""
    others = next((group for group in SYNONYMS if word.lower() in group), ())
    stem = ENDINGS.sub("", word)
    return [f"{stem}*" if len(stem) > 3 else word, *(other for other in others if other != word.lower())]


def pattern(terms):
    """Fits any of the words and phrases; "evict*" stands for all words that begin so."""
    phrases = (r"\W+".join(re.findall(r"\w+\*?", term)).replace("*", r"\w*") for term in terms)
    return rf"\b(?:{'|'.join(phrases)})\b"


@functools.lru_cache(maxsize=64)
def found(search, within=""):
    """All documents that fit, the most relevant first."""
    narrower = Query(within, "all", False) if within else None
    hits = [document for document in collection().values()
            if search.first_year <= document.date.year <= search.last_year and search.query.holds(document.text)
            and (narrower is None or narrower.holds(document.text))]
    terms = re.compile(pattern(search.query.terms), re.IGNORECASE) if search.query.terms else None
    return sorted(hits, key=lambda document: -len(terms.findall(document.text)) if terms else 0)[:MOST]


def refined(documents, branches, order):
    """`branches` are paths in the filters; a document that stands below any of them stays."""
    chosen = [document for document in documents if not branches or any(
        path[:len(branch)] == branch for path in document.branches for branch in branches)]
    _, key, backwards = ORDERS[order]
    return sorted(chosen, key=key, reverse=backwards) if key else chosen


def counts(documents):
    """How many documents stand at each path of the filters."""
    return collections.Counter(
        path[:length] for document in documents for path in document.branches for length in range(1, len(path) + 1))


def by_citation(citation):
    """Spaces, full stops and letter case don't count. None when there is no such document."""
    def bare(text):
        return re.sub(r"[\s.]", "", text.replace("Supreme Court Cases", "SCC")).lower()
    return next((document for document in collection().values() if bare(document.citation) == bare(citation)), None)
