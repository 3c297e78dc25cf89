"""Ids, classes and field names of the site's pages."""

import hashlib
import re
import secrets
import urllib.parse

from web import Fields, escape


class Names:
    """Pages are written with "~word" and get other names at every start, so that nobody comes to rely on them."""

    def __init__(self):
        self._secret = secrets.token_hex()
        self._words = {}

    def render(self, text):
        return re.sub(r"~([a-z]+)", lambda found: self.name(found[1]), text)

    def name(self, word):
        name = "c" + hashlib.sha256(f"{self._secret} {word}".encode()).hexdigest()[:7]
        self._words[name] = word
        return name

    def read(self, form):
        """What was sent with a form or an address, by the words of the pages; several values are joined by lines."""
        fields = {}
        for name, value in urllib.parse.parse_qsl(form, keep_blank_values=True):
            fields.setdefault(self._words.get(name, name), []).append(value)
        return Fields({word: "\n".join(values) for word, values in fields.items()})


def plain(text):
    """Text from outside or from a document, for a page that `render` will go over."""
    return escape(text).replace("~", "&#126;")
