"""The research site: who gets in, what a search finds, and what arrives as a PDF."""

import subprocess
import unittest
import urllib.parse

from driver import SandboxTest
from research.judgements import ARTICLE, LONG, TWICE, collection, document_id
from research.search import Query, Search, Unreadable, by_citation, found
from research_visitor import Visitor


class SigningInTest(SandboxTest):
    def setUp(self):
        super().setUp()
        self.visitor = Visitor(self.sandbox)

    def test_each_account_is_asked_what_it_needs(self):
        for login, password, shown in (
                ("ada.lovelace", "wrong", "Invalid username or password."),
                ("nobody", "Research-Pass-1", "Invalid username or password."),
                ("grace.hopper", "Research-Pass-1", "one-time password (OTP)"),
                ("alan.turing", "Research-Pass-1", "authenticator app"),
                ("mary.somerville", "Research-Pass-1", "logged in on another device"),
                ("ada.lovelace", "Research-Pass-1", "Keyword search")):
            with self.subTest(login=login, password=password):
                self.assertIn(shown, Visitor(self.sandbox).sign_in(login, password))

    def test_a_code_lets_in_once_it_is_right(self):
        self.visitor.sign_in("grace.hopper")
        self.assertIn("The code is wrong", self.visitor.submit(Enter="wrong"))
        self.assertIn("Keyword search", self.visitor.submit(Enter=self.code("grace.hopper")))

    def test_an_account_has_one_session_at_a_time(self):
        other = Visitor(self.sandbox)
        self.visitor.sign_in()
        self.assertIn("End the other session", other.sign_in())
        self.assertIn("Keyword search", self.visitor.open("/"))
        self.assertIn("Keyword search", other.submit())
        self.assertIn("Your session has ended", self.visitor.open("/Members/Search.aspx"))
        self.assertEqual(self.visitor.ask("GET", "/Members/Results.aspx")[0], 401)

    def test_it_lasts_over_a_restart_but_the_names_in_the_pages_do_not(self):
        self.visitor.sign_in(address="/Members/FindByCitation.aspx")
        self.assertIn("Find by Citation Citation", self.visitor.open("/Members/FindByCitation.aspx"))
        names = self.visitor.page.labels
        self.sandbox.stop()
        self.sandbox.start()
        self.assertIn("Find by Citation Citation", self.visitor.open("/Members/FindByCitation.aspx"))
        self.assertEqual(names.keys(), self.visitor.page.labels.keys())
        self.assertNotEqual(names, self.visitor.page.labels)

    def test_a_remembered_account_is_signed_out_first(self):
        self.sandbox.control("POST", "/research", {"remembered": "grace.hopper"})
        self.assertIn("log out first", self.visitor.sign_in())
        self.visitor.page.forms.pop(0)
        self.visitor.submit()
        self.assertIn("Keyword search", self.visitor.sign_in())


class PdfTest(SandboxTest):
    def setUp(self):
        super().setUp()
        self.visitor = Visitor(self.sandbox)
        self.visitor.sign_in()

    def save(self, document, **switches):
        """The type that arrives, the number of pages, and the text of the first."""
        self.sandbox.control("POST", "/research", switches)
        self.assertIn(f"TruePrint: the full judgment, {len(document.pages)} pages",
                      self.visitor.open(f"/Members/Print.aspx?document={document.id}"))
        form = urllib.parse.urlencode(self.visitor.page.forms[-1])
        _, headers, body = self.visitor.ask("GET", f"/Members/Download.aspx?{form}")
        text = subprocess.run(["pdftotext", "-", "-"], input=body, capture_output=True).stdout.decode()
        return headers["Content-Type"], text.count("\f"), " ".join(text.partition("\f")[0].split())

    def test_it_is_the_judgement_or_what_was_switched_on(self):
        document = next(document for document in collection().values() if len(document.pages) == 4)
        for pdf, kind, pages, title, remark in (
                ("original", "application/pdf", 4, True, False),
                ("another length", "application/pdf", 5, True, False),
                ("another judgement", "application/pdf", 4, False, False),
                ("reader copy", "application/pdf", 4, True, True),
                ("html", "text/html; charset=utf-8", 0, False, False)):
            with self.subTest(pdf):
                arrived, length, first = self.save(document, pdf=pdf)
                self.assertEqual((arrived, length, document.title in first, "Reader copy from SCC Online" in first),
                                 (kind, pages, title, remark))


class SearchTest(unittest.TestCase):
    def test_words_are_combined_as_the_form_says(self):
        text = "The landlord sent a notice to quit. The lorry was late."
        for words, mode, stems, expected in (
                ("lorry notice", "all", False, True),
                ("lorry heron", "all", False, False),
                ("lorry heron", "any", False, True),
                ("notice to quit", "phrase", False, True),
                ("quit notice", "phrase", False, False),
                ("landlords noticing", "all", False, False),
                ("landlords noticing truck", "all", True, True),
                ("heron OR lorry AND notice", "boolean", False, True),
                ("(heron OR lorry) AND NOT notice", "boolean", False, False),
                ("landlord NEAR quit", "boolean", False, True),
                ('"quit notice" OR NOT heron', "boolean", False, True)):
            with self.subTest(words=words, mode=mode, stems=stems):
                self.assertEqual(bool(Query(words, mode, stems).holds(text)), expected)
        for words in ("", "AND", "(notice", "notice)", "notice NEAR"):
            with self.subTest(words=words), self.assertRaises(Unreadable):
                Query(words, "boolean", False)

    def test_the_collection_has_what_the_program_must_cope_with(self):
        documents = collection()
        self.assertGreater(len(found(Search("rent arrears"))), 100)
        self.assertEqual(found(Search("zeppelin")), [])
        first, second = (document for document in documents.values()
                         if document.citation == documents[document_id(TWICE)].citation)
        self.assertEqual((first.title, first.text), (second.title, second.text))
        longest = documents[document_id(LONG)]
        self.assertGreater(len(longest.paragraphs), 400)
        self.assertGreater(len(longest.headnotes), 200)
        self.assertEqual(documents[document_id(ARTICLE)].kind, "Article")
        self.assertIs(by_citation(f" {first.citation.lower()}. "), first)
