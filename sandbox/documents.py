"""The documents of the service: what they say, the files made of them, and the links that lead there."""

import functools
import io
import secrets
import subprocess
import textwrap
import zipfile

from tickets import Tickets

LINK_LIFETIME = 600
MATTER = "court_case:112-2026"
TEXTS = {
    "lease": ("Lease of the Corner House", [
        "The owner lets the house at 4 Harbour Street to the tenant for three years, beginning on the first of March.",
        "The rent is due on the fifth of each month. Rent that is more than ten days late bears interest at nine "
        "percent a year.",
    ]),
    "appeal": ("Grounds of Appeal", [
        "The court below read the notice period from the date of the letter and not from the day on which it arrived.",
        "Counted from its arrival, the notice of 12 May was given in time, and the order of eviction cannot stand.",
        "The appellant asks that the order be set aside, with costs in both courts.",
    ]),
}
ORDERS = [
    "The appeal is admitted.", "The record of the court below is called for.", "The eviction is stayed.",
    "The respondent has two weeks to answer.", "The answer is taken on the record.", "The appeal is set down for hearing.",
    "The order of eviction is set aside. Costs follow the event.",
]


def exhibits(count):
    """The names of as many documents of 100 KiB."""
    names = [f"exhibit-{count}-{number}" for number in range(1, count + 1)]
    TEXTS.update({name: (f"Exhibit {number}", [f"This is exhibit {number} of {count}."])
                  for number, name in enumerate(names, 1)})
    return names


class Documents:
    """`data` is the store's: which revision of each document is the latest."""

    def __init__(self, data):
        self._data = data
        self.expire_links()

    def expire_links(self):
        self._links = Tickets(LINK_LIFETIME)

    def change(self, name):
        revisions = self._data.setdefault("revisions", {})
        revisions[name] = self.revision(name) + 1

    def revision(self, name):
        return self._data.get("revisions", {}).get(name, 1)

    def link(self, *file):
        """The signature of a new link to a file, named as for `make_file`."""
        return self._links.issue(file, secrets.token_hex(32))

    def linked(self, signature):
        """The type and the bytes of the file, or None when the link has expired."""
        file = self._links.read(signature)
        return file and make_file(*file)


@functools.lru_cache
def make_file(name, revision, kind):
    """`kind` is "pdf", "docx", or the number of a page, which is an image; of a court matter the name of an order."""
    if name == MATTER:
        number = int(kind.removeprefix("order-"))
        return "application/pdf", pdf(f"Order {number}, revision {revision}", [ORDERS[number - 1]])
    title, paragraphs = TEXTS[name]
    heading = f"{title}, revision {revision}"
    if kind == "docx":
        return "application/vnd.openxmlformats-officedocument.wordprocessingml.document", docx([heading, *paragraphs])
    document = pdf(heading, paragraphs, 100 * 1024 if name.startswith("exhibit") else 0)
    if kind == "pdf":
        return "application/pdf", document
    page = str(kind)
    drawing = subprocess.run(["pdftoppm", "-png", "-r", "80", "-f", page, "-l", page, "-"],
                             input=document, capture_output=True, check=True)
    return "image/png", drawing.stdout


def pdf(heading, pages, size=0):
    """One page for each paragraph, in a file of at least that size."""
    fonts = "<</Font <</F1 3 0 R>>>>"
    places = range(4, 4 + 2 * len(pages), 2)
    objects = ["<</Type /Catalog /Pages 2 0 R>>",
               f"<</Type /Pages /Count {len(pages)} /Kids [{' '.join(f'{place} 0 R' for place in places)}]>>",
               "<</Type /Font /Subtype /Type1 /BaseFont /Times-Roman>>"]
    for place, text in zip(places, pages):
        lines = "".join(f"({line}) ' " for line in textwrap.wrap(text, 72))
        drawing = f"BT /F1 18 Tf 72 740 Td 20 TL ({heading}) Tj /F1 13 Tf 0 -24 Td {lines}ET"
        objects += [f"<</Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources {fonts} /Contents {place + 1} 0 R>>",
                    f"<</Length {len(drawing)}>>\nstream\n{drawing}\nendstream"]
    if size:
        objects.append(f"<</Length {size}>>\nstream\n{'.' * size}\nendstream")
    file, offsets = "%PDF-1.4\n", []
    for number, content in enumerate(objects, 1):
        offsets.append(len(file))
        file += f"{number} 0 obj\n{content}\nendobj\n"
    table = "".join(f"{offset:010} 00000 n \n" for offset in offsets)
    return (f"{file}xref\n0 {len(objects) + 1}\n0000000000 65535 f \n{table}"
            f"trailer\n<</Size {len(objects) + 1} /Root 1 0 R>>\nstartxref\n{len(file)}\n%%EOF\n").encode()


def docx(paragraphs):
    types = "http://schemas.openxmlformats.org/package/2006"
    word = "http://schemas.openxmlformats.org/wordprocessingml/2006/main"
    main = "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"
    office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"
    body = "".join(f"<w:p><w:r><w:t>{text}</w:t></w:r></w:p>" for text in paragraphs)
    parts = {
        "[Content_Types].xml":
            f'<Types xmlns="{types}/content-types">'
            '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>'
            f'<Override PartName="/word/document.xml" ContentType="{main}"/></Types>',
        "_rels/.rels":
            f'<Relationships xmlns="{types}/relationships">'
            f'<Relationship Id="r1" Type="{office}" Target="word/document.xml"/></Relationships>',
        "word/document.xml": f'<w:document xmlns:w="{word}"><w:body>{body}</w:body></w:document>',
    }
    package = io.BytesIO()
    with zipfile.ZipFile(package, "w") as archive:
        for name, text in parts.items():
            # Without a date, so that it is always the same file.
            archive.writestr(zipfile.ZipInfo(name), '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>' + text)
    return package.getvalue()
