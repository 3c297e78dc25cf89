"""A person at the research site, who finds things by their wording."""

import html.parser
import re
import urllib.parse

SITE = "https://www.research-site.test"


class Page(html.parser.HTMLParser):
    """`forms` have the values that would be sent, `labels` the names of their fields by wording."""

    def __init__(self, source):
        super().__init__()
        self.text = re.sub(r"\s+", " ", re.sub(r"<style>.*?</style>|<script>.*?</script>|<[^>]+>", " ", source, flags=re.S))
        self.forms, self.labels, self.links = [], {}, []
        self._ids, self._label = {}, None
        self.feed(source)
        self.labels = {text: self._ids.get(target, target) for text, target in self.labels.items()}

    def handle_starttag(self, tag, attributes):
        given = dict(attributes)
        if tag == "form":
            self.forms.append({})
        if tag == "a":
            self.links.append(given["href"])
        if tag == "label":
            self._label = given.get("for")
        if tag == "input" and "name" in given:
            self._ids[given.get("id")] = given["name"]
            if self.forms and (given.get("type") not in ("radio", "checkbox") or "checked" in given):
                self.forms[-1][given["name"]] = given.get("value", "")

    def handle_data(self, data):
        if self._label and data.strip():
            self.labels[data.strip()] = self._label
            self._label = None


class Visitor:
    def __init__(self, sandbox):
        self._sandbox = sandbox
        self._cookie = ""

    def ask(self, method, address, form=None):
        """Status, headers and body, after any redirects."""
        status, headers, body = self._sandbox.ask(
            method, urllib.parse.urljoin(SITE, address), form and urllib.parse.urlencode(form), {"Cookie": self._cookie})
        self._cookie = headers.get("Set-Cookie", self._cookie).partition(";")[0]
        return self.ask("GET", headers["Location"]) if status == 302 else (status, headers, body)

    def open(self, address):
        self.address = address
        self.page = Page(self.ask("GET", address)[2].decode())
        return self.page.text

    def submit(self, **fields):
        """Fills in the first form of the page by the first word of each label."""
        named = {name: next(field for label, field in self.page.labels.items() if label.startswith(name))
                 for name in fields}
        form = {**self.page.forms[0], **{named[name]: value for name, value in fields.items()}}
        self.page = Page(self.ask("POST", self.address, form)[2].decode())
        return self.page.text

    def sign_in(self, login="ada.lovelace", password="Research-Pass-1", address="/"):
        self.open(address)
        return self.submit(Username=login, Password=password)
