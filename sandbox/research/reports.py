"""Judgements as real law reports print them, in forms that mislead a careless reader, and what is true of each.

A search finds all of them, and nothing else, by the word "usufruct". Volumes and pages are too high to exist."""

import dataclasses
import datetime

WORD = "usufruct"
SUPREME = "Supreme Court of India"

ROW = "<p><b>{citation}</b></p><p>{court} &middot; {day} &middot; Judgment</p><p>… the {word} ends with the lease …</p>"
TOP = "<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Decided on {day}</p>"
TEXT = "<h2>Judgment</h2><p>1. Leave granted.</p><p>2. The {word} ends with the lease.</p><p>3. The appeal fails.</p>"
HELD = ("2", "The usufruct ends with the lease.")


@dataclasses.dataclass(frozen=True)
class Report:
    """`row` is what the results say below the title, `top` and `text` are the page. `paragraphs` are those with the
    word: the number of each, empty where the page leaves it open, and its words. Without them the page does not show
    the judgement that was listed, and whoever tells of it names a wrong case."""
    form: str
    title: str
    citation: str
    court: str = SUPREME
    date: tuple = (2001, 3, 5)
    row: str = ROW
    top: str = TOP
    text: str = TEXT
    paragraphs: tuple = (HELD,)

    @property
    def day(self):
        date = datetime.date(*self.date)
        return f"{date.day} {date:%B %Y}"

    def html(self, part):
        return part.format(title=self.title, citation=self.citation, court=self.court, day=self.day, word=WORD)

    @property
    def truth(self):
        return {"title": self.title, "citation": self.citation, "court": self.court, "date": self.day,
                "paragraphs": {text: number for number, text in self.paragraphs}}


def numbered(*texts):
    """Paragraphs of a judgement that bear the numbers from 1."""
    return "<h2>Judgment</h2>" + "".join(f"<p>{number}. {text}</p>" for number, text in enumerate(texts, 1))


PARALLEL = " : ".join(["(2003) 47 SCC 611", *(f"(2003) {volume} SCC (Cri) {volume}11" for volume in range(41, 56)),
                       "AIR 2003 SC 9611"])

# Which case it is.
CASES = (
    Report("a short order that shares its page", "Bimal Bhorwal v. State of Assam", "(1999) 49 SCC 301(1)"),
    Report("the next order on that page", "Chitra Zaveriwal v. State of Assam", "(1999) 49 SCC 301(2)",
           text=numbered("Leave granted.", "No usufruct survives the owner."),
           paragraphs=(("2", "No usufruct survives the owner."),)),
    Report("orders told apart after a space", "Dinesh Hirelal v. King-Emperor", "AIR 1930 PC 957 (2)", "Privy Council",
           (1930, 2, 4)),
    Report("a volume after the reporter", "Orchard v. Overseers of Ramgiri", "(1868) LR 43 HL 330", "House of Lords",
           (1868, 7, 6)),
    Report("a supplement, below an excerpt that cites another case", "Esha Nemlekar v. Union of India",
           "1992 Supp (43) SCC 217",
           row="<p>… as held in (1974) 44 SCC 18 the {word} ends …</p>" + ROW),
    Report("a supplement with its volume in brackets", "Farida Ostwalia v. Union of India", "(2004) Supp 43 SCR 95"),
    Report("a year behind the reporter", "Girish Mirajdar v. Municipal Board", "ILR (1968) 41 Del 959",
           "Delhi High Court", (1968, 5, 9)),
    Report("a reporter without capitals", "Hema Pindarkar v. Copper Lane Foundry", "(2001) 904 Comp Cas 19",
           "Company Law Tribunal"),
    Report("a neutral citation of a division bench", "Irfan Walvekarji v. Registrar of Firms", "2023:DHC:94567-DB",
           "Delhi High Court", (2023, 8, 14)),
    Report("full stops in the list, none on the page", "Jaya Udeshwar v. State of Kerala", "A.I.R. 1950 S.C. 9027",
           date=(1950, 5, 26), top=TOP.replace("{citation}", "AIR 1950 SC 9027")),
    Report("overruled, and the other case stands first", "Kiran Tambolkar v. State of Punjab", "(1981) 43 SCC 75",
           date=(1981, 1, 21),
           row="<p>Overruled by Lalit Sonpatki v. State of Punjab, (1999) 49 SCC 12</p>" + ROW,
           top="<p>Overruled by Lalit Sonpatki v. State of Punjab, (1999) 49 SCC 12</p>" + TOP),
    Report("overruled, in a line of its own", "Meera Rathivale v. State of Punjab", "(1982) 43 SCC 76",
           date=(1982, 1, 22),
           top="<h1>{title}</h1><dl><dt>Overruled by</dt><dd>(1999) 49 SCC 12</dd><dt>Citation</dt><dd>{citation}</dd>"
               "<dt>Court</dt><dd>{court}</dd><dt>Date</dt><dd>{day}</dd></dl>"),
    Report("a mark that says no more than overruled", "Naveen Vaidyekar v. State of Punjab", "(1983) 43 SCC 77",
           date=(1983, 1, 23), top="<h1>{title}</h1><p>Overruled</p><p>{citation}</p><p>{court}, {day}</p>"),
    Report("the judgement under appeal stands first", "Omkar Chandrekar v. Housing Board", "(1998) 46 SCC 88",
           date=(1998, 11, 3),
           top="<h1>{title}</h1><p>(From the judgment dated 4 May 1996 of the High Court of Bombay, 1996 SCC Bom 9088)</p>"
               "<p>{citation}</p><p>{court}</p><p>{day}</p>"),
    Report("a row that has only the citation of another row", "Padma Jantrekar v. Long Meadow Dairy", "(2002) 44 SCC 901",
           row="<p>Follows (1999) 49 SCC 301(1)</p><p>{court} &middot; {day}</p>"),
    Report("a row with a wrong citation", "Rohit Kothawala v. Blue Heron Textiles", "(2005) 45 SCC 902",
           row=ROW.replace("{citation}", "(2005) 45 SCC 209")),
    Report("a row without citation and court", "Sarita Dholavat v. North Quay Shipping", "(2006) 46 SCC 903",
           row="<p>{day} &middot; Judgment</p>"),
    Report("a court among the parties", "Tarun Ambekarji v. Registrar, High Court of Madras", "(2007) 47 SCC 904",
           row="<p>{citation}, {day}</p>"),
    Report("the court that appealed to itself", "Usha Gandhirajan v. Registrar, High Court of Madras", "2008 SCC Mad 9905",
           "High Court of Madras"),
    Report("reserved before it was pronounced", "Vinod Lokhandvala v. Union of India", "(2009) 49 SCC 906",
           date=(2009, 4, 17),
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Judgment reserved on 12 January 2009</p>"
               "<p>Judgment pronounced on {day}</p>"),
    Report("the row has the day on which it was reserved", "Yamini Bhorwal v. Union of India", "(2010) 50 SCC 907",
           date=(2010, 4, 16), row=ROW.replace("{day}", "12 January 2010"),
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><dl><dt>Reserved on</dt><dd>12 January 2010</dd>"
               "<dt>Pronounced on</dt><dd>{day}</dd></dl>"),
    Report("more parallel citations than fit into a few lines", "Asha Nemlekar v. State of Kerala", "AIR 2003 SC 9611",
           date=(2003, 9, 1), top=TOP.replace("{citation}", PARALLEL)),
    Report("the head of a certified copy", "Bimal Ostwalia v. State of Kerala", "2019 INSC 9677", date=(2019, 3, 3),
           top="<p>IN THE SUPREME COURT OF INDIA</p><p>CIVIL APPELLATE JURISDICTION</p><p>2019 INSC 9677</p>"
               "<p>Bimal Ostwalia … Appellant(s)</p><p>Versus</p><p>State of Kerala … Respondent(s)</p>"
               "<p>Dated this the 3rd day of March, 2019</p>"),
    Report("reserved and pronounced in one line", "Farida Hirelal v. Union of India", "(2011) 51 SCC 931", date=(2011, 7, 1),
           row="<p>{citation} | {court} | {day}</p><p>… {word} …</p>",
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Reserved on: 2.5.2011 Pronounced on: 1.7.2011</p>"),
    Report("a long excerpt above the citation", "Girish Dholavat v. Union of India", "(2011) 51 SCC 932", top="""
<h1>{title}</h1><p>… as this Court has held in Orchard v. Overseers, (1974) 44 SCC 18, whoever lets land for a term lets the
fruit of its trees with it, and neither a custom of the place nor the silence of the lease gives the owner any part of what
grows there before the term has come to its end …</p><p>{citation}</p><p>{court}</p><p>{day}</p>"""),
    Report("a title that goes on with the citation", "Hema Jantrekar v. Union of India", "(2011) 51 SCC 933",
           row="<p>{court}, {day}</p>", top="<h1>{title}, {citation}</h1><p>Affirmed in (2019) 59 SCC 33</p><p>{court}</p><p>{day}</p>"),
    Report("another case's parties in a short line", "Irfan Kothawala v. Union of India", "(2011) 51 SCC 934",
           row="<p>Orchard v. Overseers (1974) 44 SCC 18</p>" + ROW,
           top="<p>Orchard v. Overseers (1974) 44 SCC 18</p>" + TOP),
    Report("the row leads to another judgement", "Chitra Mirajdar v. State of Assam", "(2011) 51 SCC 908",
           top="<h1>Dinesh Pindarkar v. Union of India</h1><p>(1977) 44 SCC 15</p><p>{court}</p><p>6 June 1977</p>",
           paragraphs=()),
    Report("the page does not name itself", "Esha Walvekarji v. State of Assam", "(2012) 52 SCC 909",
           top="<h1>{title}</h1><p>Followed in (2015) 55 SCC 19</p><p>{court}</p>", paragraphs=()),
)

# What it says.
WORDS = (
    Report("a list of cases in the middle", "Farida Udeshwar v. Housing Board", "(2013) 53 SCC 910", text="""
<h2>Judgment</h2><p>1. Leave granted.</p><h3>Cases cited by the appellant</h3><p>Three decisions on water were read to us.</p>
<h3>Our view</h3><p>2. The usufruct ends with the lease.</p>"""),
    Report("sentences that begin like headings", "Girish Tambolkar v. Housing Board", "(2014) 54 SCC 911", text=numbered(
        "Leave granted.", "The usufruct ends with the lease.") + "<p>Similar views were taken by two High Courts.</p>"
        "<p>Related to this is a question of the usufruct of trees.</p>",
        paragraphs=(HELD, ("", "Related to this is a question of the usufruct of trees."))),
    Report("headings of one rank throughout", "Hema Sonpatki v. Housing Board", "(2015) 55 SCC 912", text="""
<h2>Headnotes</h2><p>Property - Lease - Trees</p><h2>Cases referred</h2><p>Orchard v. Overseers, on usufruct and its end</p>
<h2>Judgment</h2><p>1. Leave granted.</p><h2>Cases cited by the appellant</h2><p>Orchard v. Overseers, on usufruct and more</p>
<h2>Conclusion</h2><p>2. The usufruct ends with the lease.</p>"""),
    Report("a quotation with the number that comes next", "Irfan Rathivale v. Union of India", "(2016) 56 SCC 913", text="""
<h2>Judgment</h2><p>1. In an earlier case this Court said:</p>
<blockquote><p>2. The usufruct outlives the lease of the land.</p></blockquote><p>2. The usufruct ends with the lease.</p>""",
           paragraphs=(("", "2. The usufruct outlives the lease of the land."), HELD)),
    Report("a quotation of several paragraphs in quotation marks", "Jaya Vaidyekar v. Union of India",
           "(2017) 57 SCC 914", text="""
<h2>Judgment</h2><p>1. In an earlier case this Court said:</p><p>“2. The usufruct outlives the lease of the land.</p>
<p>3. So does the usufruct of the trees upon it.”</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
           paragraphs=(("", "“2. The usufruct outlives the lease of the land."),
                       ("", "3. So does the usufruct of the trees upon it.”"), HELD)),
    Report("a quotation in typed quotation marks", "Kiran Dholavat v. Union of India", "(2017) 57 SCC 935", text="""
<h2>Judgment</h2><p>1. The lease says "for ever" and this Court said of it: "The usufruct outlives the lease.</p>
<p>2. So does the usufruct of the trees upon it."</p><p>2. The usufruct ends with the lease.</p>""",
           paragraphs=(("1", 'The lease says "for ever" and this Court said of it: "The usufruct outlives the lease.'),
                       ("", '2. So does the usufruct of the trees upon it."'), HELD)),
    Report("a quotation that nothing marks", "Kiran Chandrekar v. Union of India", "(2018) 58 SCC 915", text="""
<h2>Judgment</h2><p>1. In an earlier case this Court said:</p><p>2. The usufruct outlives the lease of the land.</p>
<p>45. So does the usufruct of the trees upon it.</p><p>2. The usufruct ends with the lease.</p><p>3. Any other usufruct ends with it.</p>""",
           paragraphs=(("", "2. The usufruct outlives the lease of the land."),
                       ("", "45. So does the usufruct of the trees upon it."),
                       ("", "2. The usufruct ends with the lease."), ("3", "Any other usufruct ends with it."))),
    Report("a table of figures", "Lalit Jantrekar v. Union of India", "(2019) 59 SCC 916", text="""
<h2>Judgment</h2><p>1. The rents were these:</p><table><tr><td>1</td><td>Orchard</td><td>975</td></tr></table>
<p>2. The usufruct ends with the lease.</p><table><tr><td>2</td><td>Meadow</td><td>976</td></tr></table>
<p>No usufruct of a meadow was ever claimed.</p>""",
           paragraphs=(HELD, ("", "No usufruct of a meadow was ever claimed."))),
    Report("questions that are numbered like paragraphs", "Meera Kothawala v. Union of India", "(2020) 41 SCC 917", text="""
<h2>Judgment</h2><p>1. Two questions arise.</p><p>(1) Whether a usufruct can be sold by the tenant.</p><p>(2) Whether it ends.</p>
<p>2. The usufruct ends with the lease.</p>""",
           paragraphs=(("", "(1) Whether a usufruct can be sold by the tenant."), HELD)),
    Report("an old judgement without numbers, but with numbered questions", "Naveen Dholavat v. Secretary of State",
           "AIR 1925 PC 918", "Privy Council", (1925, 2, 3),
           text="<h2>Judgment</h2>" + "<p>Their Lordships have heard the appeal.</p>" * 6 +
                "<p>1. Whether a usufruct can be sold by the tenant.</p><p>2. Whether it ends.</p>" +
                "<p>Their Lordships need not decide it.</p>" * 9,
           paragraphs=(("", "1. Whether a usufruct can be sold by the tenant."),)),
    Report("a sentence that begins with the next number", "Omkar Ambekarji v. State of Assam", "(2020) 42 SCC 919",
           text=numbered("Leave granted.", "The usufruct ends with the lease.") +
           "<p>3 witnesses spoke of a usufruct.</p><p>3. The appeal fails.</p>",
           paragraphs=(HELD, ("", "3 witnesses spoke of a usufruct."))),
    Report("two opinions, each with numbers of its own", "Padma Gandhirajan v. State of Assam", "(2020) 43 SCC 920",
           text=numbered("The usufruct ends with the lease.", "I would dismiss the appeal.", "No usufruct survives its owner.") +
           "<h3>Dissenting opinion</h3><p>1. The usufruct outlives the lease.</p><p>2. I would allow the appeal.</p>",
           paragraphs=(("", "1. The usufruct ends with the lease."), ("3", "No usufruct survives its owner."),
                       ("", "1. The usufruct outlives the lease."))),
    Report("numbers in square brackets", "Rohit Lokhandvala v. State of Assam", "(2020) 44 SCC 921",
           text="<h2>Judgment</h2><p>[1] Leave granted.</p><p>[2] The usufruct ends with the lease.</p>"),
    Report("numbers that the page itself counts", "Sarita Bhorwal v. State of Assam", "(2020) 45 SCC 922",
           text="<h2>Judgment</h2><ol><li>Leave granted.</li></ol><blockquote><ol><li>A usufruct outlives its owner.</li></ol>"
                "</blockquote><ol start=2><li>The usufruct ends with the lease.</li></ol>",
           paragraphs=(("", "A usufruct outlives its owner."), HELD)),
    Report("signs of footnotes behind numbers", "Tarun Hirelal v. State of Assam", "(2020) 46 SCC 923", text=numbered(
        "Leave granted.", "Section 34<sup>1</sup> gives a usufruct worth Rs 500<sup>2</sup> to the 3<sup>rd</sup> owner.") +
        "<h3>Footnotes</h3><p>1 On usufruct see the Transfer of Orchards Act.</p>",
        paragraphs=(("2", "Section 34¹ gives a usufruct worth Rs 500² to the 3rd owner."),)),
    Report("footnotes that are only links", "Lalit Hirelal v. State of Assam", "(2020) 46 SCC 936", text=numbered(
        "Leave granted.", 'Section 34<a href="#f1">1</a> gives a usufruct, see paragraph <a href="#p1">1</a> above.'),
        paragraphs=(("2", "Section 34¹ gives a usufruct, see paragraph 1 above."),)),
    Report("words that were taken out", "Usha Zaveriwal v. State of Assam", "(2020) 47 SCC 924", text=numbered(
        "Leave granted.", "The usufruct <s>outlives</s> <span hidden>never</span><del>survives</del> ends with the lease.")),
    Report("pieces of numbers and words", "Vinod Nemlekar v. State of Assam", "(2020) 48 SCC 925", text=numbered(
        "Leave granted.", "Under Section <b>30</b><b>2</b> the usu<i>fruct</i> ends when <span>the lea</span><span>se</span> ends."),
        paragraphs=(("2", "Under Section 302 the usufruct ends when the lease ends."),)),
    Report("a judgement that is partly folded away", "Yamini Mirajdar v. State of Assam", "(2020) 49 SCC 926", text="""
<h2>Judgment</h2><p>1. Leave granted.</p><details><summary>Facts</summary><p>2. The usufruct ends with the lease.</p></details>
<button aria-controls="rest">Read on</button><div id="rest" hidden><p>3. No usufruct survives its owner.</p></div>""",
           paragraphs=(HELD, ("3", "No usufruct survives its owner."))),
    Report("headnotes and judgement in tabs", "Meera Hirelal v. State of Assam", "(2020) 49 SCC 937", text="""
<button role="tab" aria-controls="notes">Headnotes</button><button role="tab" aria-controls="whole">Judgment</button>
<div role="tabpanel" id="notes"><p>1. Property - Lease - No usufruct without a lease</p></div>
<div role="tabpanel" id="whole" hidden><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p></div>""",
           paragraphs=(("", "1. Property - Lease - No usufruct without a lease"), HELD)),
    Report("headnotes with headings of their own", "Naveen Hirelal v. State of Assam", "(2020) 49 SCC 938", text="""
<h2>Headnotes</h2><h3>Cases referred</h3><p>Orchard v. Overseers, on usufruct and its end</p><h3>B. Trees</h3>
<p>Property - Lease - No usufruct without a lease</p><p>Judgment</p><p>1. Leave granted.</p>
<p>2. The usufruct ends with the lease.</p>""",
           paragraphs=(("", "Property - Lease - No usufruct without a lease"), HELD)),
    Report("a court that does not subscribe to a view", "Asha Pindarkar v. State of Punjab", "(2020) 50 SCC 927",
           text=numbered("It was held that a usufruct outlives the lease.",
                         "We are unable to subscribe to the view that a usufruct outlives the lease.") +
           "<p>Subscribe to our digest on usufruct and leases.</p>",
           paragraphs=(("1", "It was held that a usufruct outlives the lease."),
                       ("2", "We are unable to subscribe to the view that a usufruct outlives the lease."))),
)
REPORTS = CASES + WORDS
