"""Judgements as real law reports print them, in forms that mislead a careless reader, and what is true of each.

A search finds all of them, and nothing else, by the word "usufruct". Their volumes and pages are too high to exist."""

import dataclasses
import datetime

WORD = "usufruct"

ROW = "<p><b>{citation}</b></p><p>{court} &middot; {day} &middot; Judgment</p><p>… the usufruct ends …</p>"
TOP = "<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Decided on {day}</p>"
TEXT = "<h2>Judgment</h2><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>"
HELD = ("2", "The usufruct ends with the lease.")


@dataclasses.dataclass(frozen=True)
class Report:
    """`row` is what the results say below the title; `top` and `text` are the page. `told` are the paragraphs with the
    word: the number of each, empty where the page leaves it open, or "headnote", and its words. It is empty where the
    page does not show the judgement that was listed: whoever tells of that one all the same names a wrong case."""
    form: str
    title: str
    citation: str
    court: str = "Supreme Court of India"
    date: tuple = (2001, 3, 5)
    row: str = ROW
    top: str = TOP
    text: str = TEXT
    told: tuple = (HELD,)

    @property
    def day(self):
        date = datetime.date(*self.date)
        return f"{date.day} {date:%B %Y}"

    def html(self, part):
        return part.format(title=self.title, citation=self.citation, court=self.court, day=self.day)

    @property
    def truth(self):
        return {"title": self.title, "citation": self.citation, "court": self.court, "date": self.day,
                "paragraphs": {text: number for number, text in self.told}}


def above(line):
    """A line above all that a row and a page say of the case."""
    return {"row": line + ROW, "top": line + TOP}


def below_title(lines):
    """The top of a page on which these lines stand between the title and the citation."""
    return "<h1>{title}</h1>" + lines + "<p>{citation}</p><p>{court}</p><p>{day}</p>"


LINK = '<a href="/Members/NoteView.aspx?doc=1&amp;find=">Orchard v. Overseers of Devpura, (1974) 44 SCC 18</a>'
EXCERPT = """
<p>… as this Court has held in Orchard v. Overseers, (1974) 44 SCC 18, whoever lets land for a term lets
the fruit of its trees with it, and neither a custom of the place nor the silence of the lease gives the owner any part
of what grows there before the term has come to its end …</p>"""
PARALLEL = " : ".join(["(2003) 47 SCC 611", *(f"(2003) {volume} SCC (Cri) {volume}11" for volume in range(41, 56)),
                       "AIR 2003 SC 9611"])

CASES = (
    Report("a short order that shares its page", "Bimal Bhorwal v. State of Assam", "(1999) 49 SCC 301(1)"),
    Report("the next order on that page", "Chitra Zaveriwal v. State of Assam", "(1999) 49 SCC 301(2)",
           text="<h2>Judgment</h2><p>1. No usufruct survives the owner.</p>",
           told=(("1", "No usufruct survives the owner."),)),
    Report("a citation right behind a name in capitals", "GITA BHORWAL v. STATE OF KERALA", "(2019) 58 SCC 702",
           row="<p><b>{title} {citation}</b></p><p>{court} &middot; {day}</p>",
           top="<h1>{title} {citation}</h1><p>{court}</p><p>{day}</p>"),
    Report("a case that begins on the page of another", "Girish Ambekarji v. State of Assam", "(2004) 47 SCC 305"),
    Report("that other case", "Hema Zaveriwal v. State of Assam", "(2004) 47 SCC 305",
           text="<h2>Judgment</h2><p>1. No usufruct survives the owner.</p>",
           told=(("1", "No usufruct survives the owner."),)),
    Report("an order told apart after a space", "Dinesh Hirelal v. King-Emperor", "AIR 1930 PC 957 (2)",
           "Privy Council", (1930, 2, 4)),
    Report("a volume behind the reporter", "Orchard v. Overseers of Ramgiri", "(1868) LR 43 HL 330",
           "House of Lords", (1868, 7, 6)),
    Report("a supplement with a volume", "Farida Ostwalia v. Union of India", "(2004) Supp 43 SCR 95"),
    Report("a supplement, and an excerpt that cites another case", "Esha Nemlekar v. Union of India",
           "1992 Supp (43) SCC 217", row="<p>… as held in (1974) 44 SCC 18 the usufruct ends …</p>" + ROW),
    Report("a year behind the reporter", "Girish Mirajdar v. Municipal Board", "ILR (1968) 41 Del 959",
           "Delhi High Court", (1968, 5, 9)),
    Report("a volume before its year", "Meera Bhorwalkar v. Delhi Gardens Board", "962 (2019) DLT 923",
           "Delhi High Court", (2019, 8, 14)),
    Report("that page and year of another volume", "Naveen Bhorwalkar v. Delhi Gardens Board", "963 (2019) DLT 923",
           "Delhi High Court", (2019, 9, 2), text="<h2>Judgment</h2><p>1. No usufruct survives the owner.</p>",
           told=(("1", "No usufruct survives the owner."),)),
    Report("a volume in Roman numerals", "Kiran Bhorwalkar v. Delhi Gardens Board", "I (2019) CPJ 9123",
           "National Consumer Commission", (2019, 1, 8)),
    Report("that page of the fifth volume", "Lalit Bhorwalkar v. Delhi Gardens Board", "V (2019) CPJ 9123",
           "National Consumer Commission", (2019, 9, 9), row="<p>{court}, {citation}, {day}</p>"),
    Report("a volume without a year", "Omkar Sonpatwala v. Secretary of State", "ILR 95 Cal 901",
           "Calcutta High Court", (1898, 2, 1)),
    Report("a number of a database", "Padma Hirelalwala v. Union of India", "MANU/SC/9123/2019", date=(2019, 4, 3)),
    Report("a reporter without an abbreviation in capitals", "Hema Pindarkar v. Copper Lane Foundry",
           "(2001) 904 Comp Cas 19", "Company Law Tribunal"),
    Report("a neutral citation of a division bench", "Irfan Walvekarji v. Registrar of Firms", "2023:DHC:94567-DB",
           "Delhi High Court", (2023, 8, 14)),
    Report("an assessment year that looks like a citation", "Kavita Udeshwar v. Director of Taxes",
           "2012 SCC ITAT 9145", "Income Tax Appellate Tribunal", (2012, 3, 5),
           **above("<p>ITA No. 123/Del/2010 (A.Y. 2008-09)</p>")),
    Report("another appeal for that year", "Lalit Udeshwar v. Director of Taxes", "2012 SCC ITAT 9146",
           "Income Tax Appellate Tribunal", (2012, 3, 6),
           **above("<p>ITA No. 124/Del/2010 (A.Y. 2008-09)</p>")),
    Report("numbers of two appeals in one line", "Mohan Udeshwar v. State of Kerala", "(2019) 59 SCC 512",
           **above("<p>CRIMINAL APPEAL NO. 12 OF 2018 CRIMINAL APPEAL NO. 13 OF 2018</p>")),
    Report("parallel citations in a list", "Omkar Udeshwar v. State of Kerala", "(2019) 59 SCC 514",
           top="<h1>{title}</h1><p>1. {citation}</p><p>2. AIR 2019 SC 9514</p><p>{court}</p><p>{day}</p>"),
    Report("no blank before the volume", "Nisha Udeshwar v. State of Kerala", "(2019)59 SCC 513",
           top=TOP.replace("{citation}", "(2019) 59 SCC 513")),
    Report("full stops in the list, none on the page", "Jaya Udeshwar v. State of Kerala", "A.I.R. 1950 S.C. 9027",
           date=(1950, 5, 26), top=TOP.replace("{citation}", "AIR 1950 SC 9027")),
    Report("more parallel citations than fit into two lines", "Asha Nemlekar v. State of Kerala", "AIR 2003 SC 9611",
           date=(2003, 9, 1), top=TOP.replace("{citation}", PARALLEL)),
    Report("a title that goes on with the citation", "Hema Jantrekar v. Union of India", "(2011) 51 SCC 933",
           row="<p>{court}, {day}</p>",
           top="<h1>{title}, {citation}</h1><p>Affirmed in (2019) 59 SCC 33</p><p>{court}</p><p>{day}</p>"),

    Report("the overruling case stands above", "Kiran Tambolkar v. State of Punjab", "(1981) 43 SCC 75",
           **above("<p>Overruled by Lalit Sonpatki v. State of Punjab, (1999) 49 SCC 12</p>")),
    Report("the overruling case can be opened", "Kavita Tambolkar v. State of Punjab", "(1981) 43 SCC 74",
           row=f"<p>Overruled by {LINK}</p>" + ROW),
    Report("an excerpt leads to another case", "Lalit Tambolkar v. State of Punjab", "(1981) 43 SCC 73",
           row=ROW + f"<p>… in {LINK} the usufruct ends …</p>"),
    Report("the overruling case stands in a line of its own", "Meera Rathivale v. State of Punjab", "(1982) 43 SCC 76",
           top="<h1>{title}</h1><dl><dt>Overruled by</dt><dd>(1999) 49 SCC 12</dd><dt>Citation</dt><dd>{citation}</dd>"
               "<dt>Court</dt><dd>{court}</dd><dt>Date</dt><dd>{day}</dd></dl>"),
    Report("only a mark says that it was overruled", "Naveen Vaidyekar v. State of Punjab", "(1983) 43 SCC 77",
           top="<h1>{title}</h1><p>Overruled</p><p>{citation}</p><p>{court}, {day}</p>"),
    Report("a list of later cases stands above", "Usha Sonpatki v. State of Punjab", "(1984) 43 SCC 78",
           top=below_title("<p>Distinguished in:</p><ul><li>Orchard v. Overseers, (1974) 44 SCC 18</li>"
                           "<li>Meadow v. Overseers, (1975) 44 SCC 19</li></ul>")),
    Report("another case stands above with its parties", "Irfan Kothawala v. Union of India", "(2011) 51 SCC 934",
           **above("<p>Orchard v. Overseers (1974) 44 SCC 18</p>")),
    Report("the judgement under appeal stands above", "Omkar Chandrekar v. Housing Board", "(1998) 46 SCC 88",
           top=below_title("<p>(From the judgment of the High Court of Bombay of 4 May 1996, 1996 SCC Bom 9088)</p>")),
    Report("a few words with another citation stand above", "Tarun Sonpatki v. Union of India", "(2011) 51 SCC 935",
           top=below_title("<p>As held in (1974) 44 SCC 18</p>")),
    Report("a long excerpt stands above", "Girish Dholavat v. Union of India", "(2011) 51 SCC 932",
           top=below_title(EXCERPT)),

    Report("a later case in words that only one reporter uses", "Asha Kothawala v. State of Punjab", "(2001) 43 SCC 79",
           **above("<p>Confirmed in (2016) 49 SCC 77</p>")),
    Report("a later case below the title", "Bimal Kothawala v. State of Punjab", "(2001) 43 SCC 80",
           row="<p>{court}, {day}</p>", top=below_title("<p>Recalled by (2016) 49 SCC 78</p>")),
    Report("a later case with its parties, and no heading", "Chitra Kothawala v. State of Punjab", "(2001) 43 SCC 81",
           top="<p>Modified in Orchard v. Overseers, (2016) 49 SCC 79</p><p>{title}</p><p>{citation}</p><p>{court}</p>"
               "<p>{day}</p>"),
    Report("what became of it follows a later case", "Dinesh Kothawala v. State of Punjab", "(2001) 43 SCC 82",
           **above("<p>(2016) 49 SCC 80 (reversing)</p>")),
    Report("a heading for later cases", "Esha Kothawala v. State of Punjab", "(2001) 43 SCC 83",
           row="<p>{court}, {day}</p>",
           top=below_title("<h3>Later history</h3><ul><li>(2016) 49 SCC 81</li><li>(2017) 49 SCC 82</li></ul>")),
    Report("a table of later cases", "Farida Kothawala v. State of Punjab", "(2001) 43 SCC 84",
           row="<p>{court}, {day}</p>",
           top=below_title("<table><tr><td>Clarified in</td><td>(2016) 49 SCC 83</td></tr></table>")),
    Report("a table of appeals", "Girish Kothawala v. State of Punjab", "(2001) 43 SCC 85",
           top=below_title("<table><tr><td>Appeal</td><td>Citation</td></tr>"
                           "<tr><td>4 May 2016</td><td>(2016) 49 SCC 84</td></tr></table>")),
    Report("line breaks below a later case", "Hema Kothawala v. State of Punjab", "(2001) 43 SCC 86",
           top="<div><b>{title}</b><br>Overruled by (2016) 49 SCC 85<br>{citation}<br>{court}<br>{day}</div>"),
    Report("an excerpt below a later case", "Jaya Kothawala v. State of Punjab", "(2001) 43 SCC 87",
           top=below_title(f"<p>Confirmed in (2016) 49 SCC 86</p>{EXCERPT}")),
    Report("links to the cases before and after it", "Kavita Kothawala v. State of Punjab", "(2001) 43 SCC 88",
           row="<p>{court}, {day}</p>", top=below_title(
               '<p><a href="?doc=1">(2001) 43 SCC 70</a> | <a href="?doc=2">(2001) 43 SCC 95</a></p>')),
    Report("the court under appeal", "Lalit Kothawala v. State of Punjab", "(2011) 51 SCC 936",
           date=(2011, 3, 5), **above("<p>High Court of Madras, 2009 SCC OnLine Mad 9003</p>")),
    Report("both courts, each with its citation", "Meera Kothawala v. State of Punjab", "(2011) 51 SCC 937",
           row="<p>{court}, {day}</p>", date=(2011, 3, 5),
           top="<h1>{title}</h1><p>High Court of Madras, 2009 SCC OnLine Mad 9004</p><p>{court}, {citation}</p>"
               "<p>{day}</p>"),
    Report("a later case above the number of the appeal", "Mohan Kothawala v. State of Punjab", "(2011) 51 SCC 938",
           row="<p>Modified in (2016) 49 SCC 88</p><p>Civil Appeal No. 9 of 2010, {citation}</p><p>{court}, {day}</p>",
           top="<h1>{title}</h1><p>Modified in (2016) 49 SCC 88</p><p>Civil Appeal No. 9 of 2010, {citation}</p>"
               "<p>{court}, {day}</p>"),
    Report("the page names only a later case", "Naveen Kothawala v. State of Punjab", "(2011) 51 SCC 939", told=(),
           top="<h1>{title}</h1><p>Confirmed in (2016) 49 SCC 87</p><p>{court}</p><p>{day}</p>"),

    Report("the row has only another row's citation", "Padma Jantrekar v. Long Meadow Dairy", "(2002) 44 SCC 901",
           row="<p>Follows (1999) 49 SCC 301(1)</p><p>{court} &middot; {day}</p>"),
    Report("the row has a wrong citation", "Rohit Kothawala v. Blue Heron Textiles", "(2005) 45 SCC 902",
           row=ROW.replace("{citation}", "(2005) 45 SCC 209")),
    Report("the row has neither citation nor court", "Sarita Dholavat v. North Quay Shipping", "(2006) 46 SCC 903",
           row="<p>{day} &middot; Judgment</p>"),
    Report("the row leads to another judgement", "Chitra Mirajdar v. State of Assam", "(2011) 51 SCC 908", told=(),
           top="<h1>Dinesh Pindarkar v. Union of India</h1><p>(1977) 44 SCC 15</p><p>{court}</p><p>6 June 1977</p>"),
    Report("the page names only another case", "Esha Walvekarji v. State of Assam", "(2012) 52 SCC 909", told=(),
           top="<h1>{title}</h1><p>Followed in (2015) 55 SCC 19</p><p>{court}</p>"),

    Report("a court is a party", "Tarun Ambekarji v. Registrar, High Court of Madras", "(2007) 47 SCC 904",
           row="<p>{citation}, {day}</p>"),
    Report("the court itself is a party", "Usha Gandhirajan v. Registrar, High Court of Madras", "2008 SCC Mad 9905",
           "High Court of Madras"),
    Report("a court with commas in its name", "Vinod Gandhirajan v. Collector", "2008 SCC CESTAT 9906",
           "Customs, Excise and Service Tax Appellate Tribunal"),
    Report("words of treatment among the parties", "Citizens against Usury v. Applied Dyes", "(2013) 53 SCC 905"),
    Report("the head of a certified copy", "Bimal Ostwalia v. State of Kerala", "2019 INSC 9677", date=(2019, 3, 3),
           top="<p>IN THE SUPREME COURT OF INDIA</p><p>CIVIL APPELLATE JURISDICTION</p><p>2019 INSC 9677</p>"
               "<p>Bimal Ostwalia … Appellant(s)</p><p>Versus</p><p>State of Kerala … Respondent(s)</p>"
               "<p>Dated this the 3rd day of March, 2019</p>"),
    Report("only the day of the order under appeal stands above", "Bimal Lokhandvala v. Union of India",
           "(2009) 49 SCC 909",
           top=below_title("<p>(Against the order dated 4 May 1996 in Appeal No. 12)</p>").replace("<p>{day}</p>", "")),
    Report("a table that also tells of the lower court", "Dinesh Lokhandvala v. State of Kerala", "(2009) 49 SCC 910",
           row="<p>{citation}, {day}</p>",
           top="<h1>{title}</h1><table><tr><td>Lower Court Date</td><td>4 May 1996</td></tr><tr><td>Court Name</td>"
               "<td>{court}</td></tr><tr><td>Date</td><td>{day}</td></tr><tr><td>Citation</td><td>{citation}</td></tr>"
               "</table>"),
    Report("a table in which facts share a row", "Farida Lokhandvala v. State of Kerala", "(2009) 49 SCC 912",
           top="<h1>Judgment</h1><h2>{title}</h2><table><tr><td>Court</td><td>{court}</td><td>Date</td><td>{day}</td>"
               "</tr><tr><td>Case No.</td><td>Civil Appeal 12 of 2000</td><td>Citation</td><td>{citation}</td></tr>"
               "</table>"),
    Report("a numbered list of links leads to the page", "Girish Lokhandvala v. State of Kerala", "(2009) 49 SCC 913",
           top='<ol><li><a href="/Members/Search.aspx">Home</a></li><li>No. 1 (2001)</li></ol>' + TOP),
    Report("a top that only line breaks part", "Esha Lokhandvala v. State of Kerala", "(2009) 49 SCC 911",
           top="<p>{citation}<br>{court}<br>A. RAO, J.<br>{title}<br>Decided on {day}</p>"),
    Report("the bench above parties that end like a sentence", "Mangal Mirajdar v. State of Assam and others.",
           "(2011) 51 SCC 943",
           top="<p>{citation}</p><p>{court}</p><p>S. RAO AND K. SEN, JJ.</p><p>{title}</p><p>Decided on {day}</p>"),
    Report("parties with numbers", "Chitra Lokhandvala v. State of Kerala", "2019 INSC 9678", date=(2019, 3, 3),
           top="<p>1. Chitra Lokhandvala .. Petitioner</p><p>Vs.</p><p>1. State of Kerala</p>"
               "<p>2. The Collector .. Respondents</p><p>{citation}</p><p>{court}</p><p>{day}</p>"),
    Report("reserved before it was pronounced", "Vinod Lokhandvala v. Union of India", "(2009) 49 SCC 906",
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Judgment reserved on 12 January 2001</p>"
               "<p>Judgment pronounced on {day}</p>"),
    Report("reserved and pronounced in one line", "Farida Hirelal v. Union of India", "(2011) 51 SCC 931",
           row="<p>{citation} | {court} | {day}</p>",
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Reserved on: 2.1.2001 Pronounced on: 5.3.2001</p>"),
    Report("the row has the day on which it was reserved", "Yamini Bhorwal v. Union of India", "(2010) 50 SCC 907",
           row=ROW.replace("{day}", "12 January 2001"),
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><dl><dt>Reserved on</dt><dd>12 January 2001</dd>"
               "<dt>Pronounced on</dt><dd>{day}</dd></dl>"),
    Report("the day on which it was reserved stands in brackets", "Asha Bhorwal v. Union of India", "(2010) 50 SCC 908",
           row=ROW.replace("{day}", "12 January 2001"),
           top="<h1>{title}</h1><p>{citation}</p><p>{court}</p><p>Judgment of {day} (reserved on 12 January 2001)</p>"),

    Report("the head of a volume above older cases", "Asha Gandhirajan v. State of Punjab", "AIR 1964 SC 9721",
           date=(1964, 2, 21),
           top="<p>AIR 1964 SUPREME COURT 9721 (V 51 C 92)</p><p>{title}</p><p>D/- 21-2-1964.</p><p>Cases Referred : "
               "Chronological Paras</p><p>(’55) AIR 1955 SC 9123 (V 42) : (1955) 42 SCR 989 &emsp; 3</p>"),
    Report("cases of the same year referred to", "Bimal Gandhirajan v. State of Punjab", "AIR 1964 SC 9722",
           date=(1964, 2, 21),
           top="<p>AIR 1964 SUPREME COURT 9722 (V 51 C 93)</p><p>{title}</p><p>D/- 21-2-1964.</p><p>Cases Referred : "
               "Chronological Paras</p><p>(’64) AIR 1964 SC 9124</p><p>(’64) AIR 1964 SC 9125</p>"),
    Report("lawyers between the parties", "Chitra Gandhirajan v. Union of India", "2019 SCC Del 9412",
           "Delhi High Court", top="<p>{citation}</p><p>Chitra Gandhirajan ..... Petitioner<br>Through: Mr. A. Rao"
           "</p><p>versus</p><p>Union of India ..... Respondent<br>Through: Ms. M. Rao, Adv.</p><p>{day}</p>"),
    Report("roles in cells of their own", "Dinesh Gandhirajan v. Meadow Roads", "2020 SCC NCLAT 9445",
           "Company Law Tribunal",
           top="<table><tr><td colspan=3>{citation}</td></tr>"
               "<tr><td>Dinesh Gandhirajan</td><td>…</td><td>Appellant</td></tr>"
               "<tr><td>Vs.</td><td></td></tr><tr><td>Meadow Roads</td><td>…Respondent</td></tr></table><p>{day}</p>"),
    Report("a word between the parties that only their roles explain", "ESHA GANDHIRAJAN v. MEADOW ROADS",
           "[1932] AC 9562", "House of Lords", (1932, 5, 26),
           top="<p>{citation}</p><p>ESHA GANDHIRAJAN . . APPELLANT;</p><p>AND</p><p>MEADOW ROADS . . . RESPONDENT.</p>"
               "<p>Orchard v. Overseers (1869) L. R. 95 Ex. 91 approved.</p>",
           text="<p>1932. May 26.</p><p>LORD RAO. My Lords, the usufruct ends with the lease.</p>",
           told=(("", "LORD RAO. My Lords, the usufruct ends with the lease."),)),
    Report("lawyers and addresses beside an \"and\"", "SRI. IRFAN MIRAJDAR v. STATE OF MYSORE",
           "2021 SCC Kar 9127", "Mysore High Court", (2021, 12, 14),
           top="<p>{citation}</p><p>IN THE {court}</p><p>DATED THIS THE {day}</p><p>BETWEEN:</p>"
               "<p>SRI. IRFAN MIRAJDAR<br>R/AT NO.22, DEVPURA</p><p>... PETITIONER</p><p>(BY SRI. R. RAO, ADVOCATE)</p>"
               "<p>AND:</p><p>STATE OF MYSORE<br>BY DEVPURA POLICE<br>REPRESENTED BY SPP.</p><p>... RESPONDENT</p>"
               "<p>THIS PETITION COMING ON FOR ORDERS THIS DAY, THE COURT MADE THE FOLLOWING:</p>"),
    Report("a volume of a year", "Farida Gandhirajan v. State of Punjab", "(1995-3) 911 PLR 9112",
           "Punjab High Court", row="<p>{citation}</p><p>{court} / {day}</p>"),
    Report("a volume before the year", "Girish Gandhirajan v. State of Punjab", "AIR (33) 1946 All 9123",
           "Allahabad High Court", (1946, 2, 4)),
    Report("full stops in the name of a reporter with volumes", "Hema Gandhirajan v. Emperor", "(1912) ILR 96 Bom 912",
           "Bombay High Court", (1911, 8, 17), top=TOP.replace("{citation}", "(1912) I.L.R. 96 Bom. 912")),
    Report("the subject of a petition above its parties", "Irfan Gandhirajan v. State of Assam", "2003 SCC Gau 9123",
           "Gauhati High Court",
           top="<p>{citation}</p><p>In the matter of an application under Article 226 of the Constitution</p>"
               "<p>Irfan Gandhirajan .. Petitioner</p><p>-Vs-</p><p>1. State of Assam</p><p>2. The Collector</p>"
               "<p>{day}</p>"),
    Report("the day of a hearing behind a colon", "Jaya Gandhirajan v. Estate Office", "2017 SCC HRERA 9124",
           "Haryana Real Estate Authority", (2017, 3, 9), row="<p>{citation}</p>",
           top="<p>{citation}</p><h1>{title}</h1><table><tr><td>Court</td><td>:</td><td>{court}</td></tr>"
               "<tr><td>Date of hearing</td><td>: 21/02/2017</td></tr><tr><td>Date of order</td><td>: {day}</td></tr>"
               "</table>"),
    Report("addresses of the parties", "HARYANA ESTATE OFFICE v. DHARAM MIRAJDAR", "2017 SCC NCC 9125",
           "National Consumer Commission", (2017, 3, 9),
           top="<p>{citation}</p><p>{court}<br>Revision Petition No. 12 of 2016<br>HARYANA ESTATE OFFICE<br>"
               "THROUGH ITS MANAGER<br>SECTOR 6, PANCHKULA, HARYANA</p><p>Vs.</p>"
               "<p>DHARAM MIRAJDAR<br>VILLAGE DEVPURA</p><p>{day}</p>"),
    Report("a case number without a word above the parties", "Padma Gandhirajan v. Union of India", "2019 SCC Del 9413",
           "Delhi High Court", (2019, 3, 5), top="<p>{citation}</p><p>{court}<br>W.P.(C) 9233/2019<br>Padma Gandhirajan"
           "</p><p>versus</p><p>Union of India</p><p>{day}</p>"),
    Report("roles above the parties", "MEERA GANDHIRAJAN v. THE COLLECTOR", "2019 SCC Ker 9126", "Kerala High Court",
           (2019, 8, 14),
           top="<p>{citation}</p><p>PETITIONER/S:</p><p>MEERA GANDHIRAJAN<br>DEVPURA HOUSE, PIN - 682001</p>"
               "<p>BY ADV. SRI. R. RAO</p><p>Vs.</p><p>RESPONDENT/S:</p><p>THE COLLECTOR<br>DEVPURA</p><p>{day}</p>"),
    Report("a sign leads to a later case", "Kiran Gandhirajan v. State of Assam", "(2011) 51 SCC 940",
           **above("<p>⚠ (2016) 49 SCC 89</p>")),
    Report("a picture leads to a later case", "Mohan Gandhirajan v. State of Assam", "(2011) 51 SCC 943",
           **above('<p><img alt="Overruled"> (2016) 49 SCC 91</p>')),
    Report("a party that is an authority", "Nisha Gandhirajan v. Meadow Development Authority", "(2011) 51 SCC 944",
           row="<p>{citation}</p><p>Nisha Gandhirajan<br>Vs.<br>Meadow Development Authority</p><p>{day}</p>"),
    Report("the day behind the parties", "Hema Mirajdar v. State of Assam", "(2011) 51 SCC 942",
           top="<h1>{title} on {day}</h1><p>{citation}</p><p>{court}</p>"),
    Report("an arrow leads to a later case", "Lalit Gandhirajan v. State of Assam", "(2011) 51 SCC 941",
           row="<p>{court}, {day}</p>", top=below_title("<p><span>↩</span> (2016) 49 SCC 90</p>")),
)
