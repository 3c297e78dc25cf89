"""The site's collection: invented judgements, the same at every start, one article among them, and the reports."""

import dataclasses
import datetime
import functools
import random
import textwrap

from documents import pdf
from research import passages, reports, texts

COUNT = 640
LONG, ARTICLE, TWICE = 17, 40, 23  # places of the longest judgement, of the article, and of one with two ids
LINES_PER_PAGE = 32


@dataclasses.dataclass(frozen=True)
class Document:
    id: str
    kind: str
    title: str
    citation: str
    date: datetime.date
    court: str = ""
    branches: tuple = ()  # where it stands in the filters: paths from the root
    case_number: str = ""
    bench: tuple = ()
    headnotes: tuple = ()
    notes: tuple = ()
    paragraphs: tuple = ()
    row: str = ""  # HTML in place of what the results usually say below the title
    page: str = ""  # and in place of the usual page

    @property
    def day(self):
        return f"{self.date.day} {self.date:%B %Y}"

    @property
    def party(self):
        return self.title.removeprefix("M/s ")

    @functools.cached_property
    def text(self):
        """All that a search looks at."""
        return "\n".join((self.title, self.citation, *self.headnotes, *self.notes, *self.paragraphs))

    @functools.cached_property
    def pages(self):
        """As printed."""
        text = " ".join((f"{self.title}.", f"{self.court}, {self.day}.", *self.paragraphs))
        lines = textwrap.wrap(text, 72)
        return [" ".join(lines[start:start + LINES_PER_PAGE]) for start in range(0, len(lines), LINES_PER_PAGE)]

    def printed(self, pages, remark=""):
        """The PDF of these pages. In print the reporter's name is written out."""
        heading = self.citation.replace(" SCC ", " Supreme Court Cases ") if self.citation[:1] == "(" else self.citation
        return pdf(heading, [f"{remark} {pages[0]}".strip(), *pages[1:]])


class Reported(Document):
    text = reports.WORD


@functools.cache
def collection():
    """By id."""
    documents = [article() if number == ARTICLE else judgement(number) for number in range(COUNT)]
    documents.append(dataclasses.replace(documents[TWICE], id=document_id(COUNT)))
    documents += [reported(report, document_id(COUNT + place)) for place, report in enumerate(passages.REPORTS, 1)]
    documents += [section(document_id(len(documents) + place), *each) for place, each in enumerate(texts.SECTIONS)]
    return {document.id: document for document in documents}


def document_id(number):
    return str(2_000_000 + number * 7919 % 1_000_000)


def judgement(number):
    chance = random.Random(number)
    branch, place, court, short, _ = chance.choices(texts.COURTS, [court[-1] for court in texts.COURTS])[0]
    topic = chance.choices(texts.TOPICS, [topic[0] for topic in texts.TOPICS])[0]
    date = datetime.date(1986, 1, 6) + datetime.timedelta(days=chance.randrange(14_500))
    parties = chance.sample([person(chance), person(chance), chance.choice(texts.BODIES)], 2)
    path = (branch, place) if branch else (place,)
    bench = chance.sample(texts.JUDGES, chance.choice((1, 2, 2, 3, 5)))
    length = 450 if number == LONG else chance.randrange(7, 26)
    return Document(
        id=document_id(number),
        kind=chance.choice(("Judgment", "Judgment", "Judgment", "Order")),
        title=" v. ".join(parties),
        # No printed volume has so high a number.
        citation=f"{date.year} SCC {short} {9000 + number}" if short else
        f"({date.year}) {41 + number % 19} SCC {number + 1}",
        date=date,
        court=court,
        branches=(path, ("Foreign Law Considered", place)) if number % 16 == 0 else (path,),
        case_number=f"{chance.choice(('Civil Appeal', 'Writ Petition', 'Special Leave Petition'))} "
                    f"No. {chance.randrange(100, 9900)} of {date.year - 1}",
        bench=tuple(bench),
        headnotes=tuple(headnote(topic, chance, length) for _ in range(210 if number == LONG else 3)),
        notes=(f"Followed in ({date.year + 1}) {41 + chance.randrange(19)} SCC {chance.randrange(700, 900)} on the "
               f"question of {topic[2][0][0].lower()}.",),
        paragraphs=("Leave granted.", *(paragraph(topic, chance, parties) for _ in range(length)),
                    "The appeal is allowed with costs." if number % 2 else "The appeal is dismissed without costs."),
    )


def reported(report, id):
    return Reported(
        id=id, kind="Judgment", title=report.title, citation=report.citation, date=datetime.date(*report.date),
        court=report.court, branches=((report.court,),), paragraphs=tuple(text for _, text in report.told),
        row=report.html(report.row), page=report.html(report.top + report.text))


def article():
    return Document(id=document_id(ARTICLE), kind="Article", title="When Does a Notice to Quit Arrive?",
                    citation="(2021) 47 SCC J-12", date=datetime.date(2021, 5, 3), branches=(("Articles",),),
                    paragraphs=texts.ARTICLE)


def section(id, act, text):
    return Document(id=id, kind="Act", title=f"{act}, section {text.partition('.')[0]}", citation="",
                    date=datetime.date(1922, 3, 12), branches=(("Acts",),), paragraphs=(act, text))


def person(chance):
    return f"{chance.choice(texts.FORENAMES)} {chance.choice(texts.SURNAMES)}"


def headnote(topic, chance, length):
    question, answer = chance.choice(topic[2])
    return f"{topic[1]} - {question} - Held, {answer} (Para {chance.randrange(2, length)})"


def paragraph(topic, chance, parties):
    sentences = chance.sample(topic[3], 2) + chance.sample(texts.GENERAL, 2)
    chance.shuffle(sentences)
    return " ".join(sentences).format(
        first=parties[0], second=parties[1], place=chance.choice(texts.PLACES), month=chance.choice(texts.MONTHS),
        year=chance.randrange(1975, 1986), sum=f"{chance.randrange(2, 900)},000", days=chance.randrange(11, 300))


def truth():
    """What is true of each report, by the id of its document."""
    documents = [document for document in collection().values() if isinstance(document, Reported)]
    return {document.id: {"form": report.form, "truth": report.truth}
            for document, report in zip(documents, passages.REPORTS)}
