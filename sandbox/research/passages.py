"""The reports that are hard for what they say: numbers that are not theirs, and words that come and go."""

from research.reports import CASES, HELD, Report


def numbered(*texts):
    """Paragraphs of a judgement that bear the numbers from 1."""
    return "<h2>Judgment</h2>" + "".join(f"<p>{number}. {text}</p>" for number, text in enumerate(texts, 1))


def report(place, form, text, *told):
    return Report(form, f"Asha Pindarkar v. Village No. {place}", f"(2020) 58 SCC {900 + place}", text=text,
                  told=told or (HELD,))


LINES = tuple(f"The usufruct of the {land} was let with the land for as long as the owner might live, and nobody has "
              "ever said that the tenant who paid for it in each of these years had to leave its fruit to the Board."
              for land in ("orchard", "meadow", "garden"))

TENANT = ("The tenant sold the fruit of the orchard for three years, and the owner sued him for its price. The High "
          "Court held that the usufruct of the trees had never been let, because the lease named only the land, and it "
          "gave the owner what he had asked for, with the costs of both courts.")

SECTIONS = (
    ("cases that counsel cited, in the middle", """
<h2>Judgment</h2><p>1. Leave granted.</p><h3>Cases cited by the appellant</h3><p>Three decisions were read to us.</p>
<h3>Our view</h3><p>2. The usufruct ends with the lease.</p>"""),
    ("cases that counsel cited, without a heading after them", """
<h2>Judgment</h2><p>1. Leave granted.</p><h3>Cases cited by the appellant</h3><p>Three decisions were read to us.</p>
<p>2. The usufruct ends with the lease.</p>"""),
    ("headings of one rank throughout", """
<h2>Headnotes</h2><p>Property - Lease - Trees</p>
<h2>Cases referred</h2><p>Orchard v. Overseers, on usufruct and rent</p><h2>Judgment</h2><p>1. Leave granted.</p>
<h2>Cases cited by the appellant</h2><p>Orchard v. Overseers, on usufruct again</p>
<h2>Conclusion</h2><p>2. The usufruct ends with the lease.</p>"""),
    ("headnotes with headings of their own", """
<h2>Headnotes</h2><h3>Cases referred</h3><p>Orchard v. Overseers, on usufruct and its end</p><h3>B. Trees</h3>
<p>Property - Lease - No usufruct without a lease</p><p>Judgment</p><p>1. Leave granted.</p>
<p>2. The usufruct ends with the lease.</p>""", ("headnote", "Property - Lease - No usufruct without a lease"), HELD),
    ("sentences that begin like headings", numbered("Leave granted.", "The usufruct ends with the lease.") + """
<p>Similar views were taken by two High Courts.</p><p>Related to this is the usufruct of the trees.</p>""",
     HELD, ("", "Related to this is the usufruct of the trees.")),
    ("a line in the middle that could be a heading", """
<h2>Judgment</h2><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>References</p>
<p>3. No usufruct survives its owner.</p>""", HELD, ("3", "No usufruct survives its owner.")),
    ("a first paragraph without a number, below a list of cases", """
<h2>Headnotes</h2><p>Property - Lease - Trees</p><h3>Chronological list of cases cited</h3>
<p>1. (1974) 44 SCC 18, Orchard v. Overseers (on usufruct)</p><p>The Judgment of the Court was delivered by</p>
<p><b>Rao, J.</b>— Leave granted.</p><p><b>2.</b> The usufruct ends with the lease.</p>"""),
    ("headnotes without a heading, and a list of cases with pages", """
<p>A. Property — Lease — Trees — Held, no usufruct without a lease (Para 2)</p>
<p>B. Property — Custom — Trees — Whoever lets land for a term lets its usufruct with it, and neither a custom of the
place nor the silence of the lease gives the owner any part of what grows there before the term has come to its end,
whatever was done in earlier years and whoever planted the trees</p>
<p>Orchard v. Overseers, (1974) 44 SCC 18, followed</p>
<p>Chronological list of cases cited on page(s)</p><p>1. (1974) 44 SCC 18, Orchard v. Overseers (on usufruct) 515b</p>
<p>The Judgment of the Court was delivered by</p><p><b>Rao, J.</b>— Leave granted.</p>
<p><b>2.</b> The usufruct ends with the lease.</p>""",
     ("headnote", "A. Property — Lease — Trees — Held, no usufruct without a lease (Para 2)"),
     ("headnote", "B. Property — Custom — Trees — Whoever lets land for a term lets its usufruct with it, and neither "
      "a custom of the place nor the silence of the lease gives the owner any part of what grows there before the term "
      "has come to its end, whatever was done in earlier years and whoever planted the trees"), HELD),
    ("a headnote that tells its place on a line of its own", """
<p>Property — Lease — Trees — Held, no usufruct without a lease</p><p align="right">(Para 2)</p><p>J U D G M E N T</p>
<p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("headnote", "Property — Lease — Trees — Held, no usufruct without a lease (Para 2)"), HELD),
    ("a hyphen that nobody types", numbered("Leave granted.", "The usu-fruct ends with the lease."),
     ("2", "The usu-fruct ends with the lease.")),
    ("a judge's name in place of a heading", """
<p><b>Rao, C.J.</b>— Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>"""),
    ("a lord's name in place of a heading", """
<p>LORD RAO.—The usufruct of the land was let in 1896.</p><p>The usufruct ends with the lease.</p>""",
     ("", "LORD RAO.—The usufruct of the land was let in 1896."), ("", "The usufruct ends with the lease.")),
    ("a judge's name on a line of its own, and neither heading nor numbers", """
<p>KULDIP RAO, J.</p><p>The usufruct of the land was let in 1996.</p><p>The usufruct ends with the lease.</p>""",
     ("", "The usufruct of the land was let in 1996."), ("", "The usufruct ends with the lease.")),
    ("a judge's name on a line of its own below the headnotes", """
<h2>Headnotes</h2><p>Property - Lease - Trees</p><p>R. RAO, C.J.I.:—</p><p>The usufruct was let for a year.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("", "The usufruct was let for a year."), HELD),
    ("headnotes below the names of the bench", """
<p>K. RAO AND S. SEN, JJ.</p><p>The tenant sold the usufruct of the land.</p>
<p>The Judgment of the Court was delivered by</p><p>SEN, J. The usufruct ends with the lease.</p>""",
     ("headnote", "The tenant sold the usufruct of the land."), ("", "SEN, J. The usufruct ends with the lease.")),
    ("a judge's name above the lawyers and the headnote", """
<p>HON'BLE MR. JUSTICE R. RAO</p><p>Mr. S. Sen, Advocate, for the tenant.</p><p>None for the owner.</p>
<p>Property — Lease — Trees — Held, no usufruct without a lease (Para 2)</p><p>RAO, J. (ORAL)</p>
<p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("headnote", "Property — Lease — Trees — Held, no usufruct without a lease (Para 2)"), HELD),
    ("a headnote in plain sentences below the lawyers", """
<p>Mr. S. Sen, Advocate, for the tenant.</p><p>A usufruct ends with the lease. Nobody can sell it later.</p>
<p>JUDGMENT</p><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("headnote", "A usufruct ends with the lease. Nobody can sell it later."), HELD),
    ("remarks between the heading and the order", """
<p>O R D E R</p><p>(Passed on 7th March, 2011)</p><p>PER R. RAO, AM:</p><p>The usufruct was let for a year.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("", "The usufruct was let for a year."), HELD),
    ("a judge's name after the headnotes", """
<h2>Headnotes</h2><p>Property - Lease - Trees</p><p><b>Rao, J.</b>— Leave granted.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>"""),
    ("an oral judgment after the headnotes", """
<h2>Headnotes</h2><p>Property - Lease - Trees</p><p>ORAL JUDGMENT (Per Rao, J.) :</p><p>1. Leave granted.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>"""),
    ("a short order without numbers", """
<p><b>J U D G M E N T</b></p><p>Leave granted.</p><p>The usufruct ends with the lease.</p>""",
     ("", "The usufruct ends with the lease.")),
    ("a heading that names judgement and order", """
<h2>C.A.V. Judgment and Order (Per Rao, J.)</h2><p>Leave granted.</p><p>The usufruct ends with the lease.</p>""",
     ("", "The usufruct ends with the lease.")),
    ("headnotes and judgement in tabs", """
<button role="tab" aria-controls="notes">Headnotes</button><button role="tab" aria-controls="whole">Judgment</button>
<div role="tabpanel" id="notes"><p>1. Property - Lease - No usufruct without a lease</p></div>
<div role="tabpanel" id="whole" hidden><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p></div>""",
     ("headnote", "1. Property - Lease - No usufruct without a lease"), HELD),
    ("a judgement that is partly folded away", """
<h2>Judgment</h2><p>1. Leave granted.</p>
<details><summary>Facts</summary><p>2. The usufruct ends with the lease.</p></details>
<button aria-controls="rest">Read on</button><div id="rest" hidden><p>3. No usufruct survives its owner.</p></div>""",
     HELD, ("3", "No usufruct survives its owner.")),
    ("a judge's name in capitals below the headnote", f"""
<p>RAO J. First Appeal No. 5 of 1950</p><p>{TENANT}</p><p>R. Sen, for the tenant.</p>
<p>RAO J. The usufruct ends with the lease.</p><p>{LINES[0]}</p><p>{LINES[1]}</p>""",
     ("headnote", TENANT), ("", "RAO J. The usufruct ends with the lease."), ("", LINES[0]), ("", LINES[1])),
    ("headnotes in plain sentences", f"""
<p>{TENANT}</p><p>HELD : The usufruct of trees is let with the land. [948 C-D]</p><p>R. Rao, for the appellant.</p>
<p>The Judgment of the Court was delivered by</p><p>Shelke, J. The usufruct ends with the lease.</p>""",
     ("headnote", TENANT), ("headnote", "HELD : The usufruct of trees is let with the land. [948 C-D]"),
     ("", "Shelke, J. The usufruct ends with the lease.")),
    ("a judgement without a heading, and an order at its end", f"""
<p>{TENANT}</p><p>We do not agree, for the usufruct of trees is let with the land.</p>
<h3>ORDER</h3><p>The tenant keeps the usufruct of this year.</p>""",
     ("", TENANT), ("", "We do not agree, for the usufruct of trees is let with the land."),
     ("", "The tenant keeps the usufruct of this year.")),
    ("a judgement without a heading, and a longer opinion", f"""
<p>{TENANT}</p><p>Rao, J.— I agree with my learned brother. {TENANT}</p>""",
     ("", TENANT), ("", f"Rao, J.— I agree with my learned brother. {TENANT}")),
    ("facts with numbers of their own between headnotes and judgement", """
<h3>Headnote</h3><p>Property - Lease - Trees</p><h3>Facts</h3><p>1. The tenant sold the usufruct for a year.</p>
<h3>Full Judgment</h3><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("headnote", "1. The tenant sold the usufruct for a year."), HELD),
    ("a page of the volume above the headnotes", """
<p>931 &emsp; Punjab Reports</p><p>Lease of land — Usufruct of its trees</p><p>The following judgment was read.</p>
<p>The usufruct ends with the lease.</p>""", ("", "The usufruct ends with the lease.")),
    ("an order that begins in the line of its heading", """
<p>ORDER :— The tenant sold the usufruct for a year.</p><p>2. The usufruct ends with the lease.</p>
<p>3. The appeal fails.</p>""", ("", "ORDER :— The tenant sold the usufruct for a year."), HELD),
    ("a record of proceedings", """
<pre>
CORAM : HON'BLE MR. JUSTICE R. RAO

          UPON hearing the counsel the Court made the following
                             O R D E R

     The usufruct ends
with the lease.
</pre>""", ("", "The usufruct ends with the lease.")),
    ("a first paragraph without a number, and nothing above it", """
<p>The usufruct was let for a year.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("", "The usufruct was let for a year."), HELD),
    ("a day below the heading", """
<p>O R D E R (ORAL)</p><p>% 04.02.2019</p><p>Leave granted.</p><p>The usufruct ends with the lease.</p>""",
     ("", "The usufruct ends with the lease.")),
    ("a chief justice's name, and a first paragraph that ends with a quotation", """
<p>K. RAO, CJI.</p><p>The tenant says: “The usufruct is mine.”</p><p>The usufruct ends with the lease.</p>""",
     ("", "The tenant says: “The usufruct is mine.”"), ("", "The usufruct ends with the lease.")),
    ("editors' remarks beside the judgement and below it", """
<h2>Judgment</h2><p>1. Leave granted.</p><aside>The usufruct of trees is discussed in our next volume.</aside>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>
<p><sup>†</sup> From the judgment on the usufruct of 4 May.</p><p>* Ed.: On usufruct see our next volume.</p>"""),
    ("a table of contents", """
<h3>INDEX</h3><table><tr><td>1.</td><td>Whether the usufruct was let</td><td>2</td></tr>
<tr><td>2.</td><td>Whether the usufruct has ended</td><td>4</td></tr></table>""" + numbered(
        "Leave granted.", "The usufruct ends with the lease.", "The appeal fails.")),
    ("numbers of pages in the middle of sentences", """
<p>JUDGMENT</p><p>1. The usufruct was let by the father of the</p><p>- 2 -</p>
<p>tenant, and it was let for as many years as the</p><p>3</p><p>owner might live.</p><p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("1", "The usufruct was let by the father of the tenant, and it was let for as many years as the owner might "
      "live."),
     HELD),
)

NUMBERS = (
    ("footnotes with numbers like those of paragraphs", """
<h2>Judgment</h2><p>1. The land was let<sup><a href="#n1">1</a></sup> with its usufruct.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p><p id="n1">1. For a year.</p>""",
     ("1", "The land was let¹ with its usufruct."), HELD),
    ("footnotes to which no link leads, and more of them than paragraphs", numbered(
        "Leave granted.", "The usufruct ends with the lease.",
        "The appeal fails" + "".join(f", as was said before<sup>{number}</sup>" for number in range(1, 17)) + ".") +
     "".join(f"<p>{number}. See (1974) 44 SCC {number}.</p>" for number in range(1, 16)) +
     "<p>16. On usufruct see the Transfer of Orchards Act.</p>",
     HELD, ("", "16. On usufruct see the Transfer of Orchards Act.")),
    ("a quotation with the number that comes next", """
<h2>Judgment</h2><p>1. In an earlier case this Court said:</p>
<blockquote><p>2. The usufruct outlives the lease of the land.</p></blockquote>
<p>2. The usufruct ends with the lease.</p>""",
     ("", "2. The usufruct outlives the lease of the land."), HELD),
    ("a quotation of two paragraphs", """
<h2>Judgment</h2><p>1. In an earlier case this Court said:</p><p>“2. The usufruct outlives the lease of the land.</p>
<p>3. So does the usufruct of the trees upon it.”</p><p>2. The usufruct ends with the lease.</p>
<p>3. The appeal fails.</p>""",
     ("", "“2. The usufruct outlives the lease of the land."), ("", "3. So does the usufruct of the trees upon it.”"),
     HELD),
    ("a quotation in typed quotation marks", """
<h2>Judgment</h2><p>1. The lease says " for ever ", and this Court said of it: "The usufruct outlives the lease.</p>
<p>2. So does the usufruct of the trees upon it."</p><p>2. The usufruct ends with the lease.</p>""",
     ("1", 'The lease says " for ever ", and this Court said of it: "The usufruct outlives the lease.'),
     ("", '2. So does the usufruct of the trees upon it."'), HELD),
    ("a quotation that nothing marks", """
<h2>Judgment</h2><p>1. In an earlier case this Court said:</p><p>2. The usufruct outlives the lease of the land.</p>
<p>45. So does the usufruct of the trees upon it.</p><p>2. The usufruct ends with the lease.</p>
<p>3. Any other usufruct ends with it.</p>""",
     ("", "2. The usufruct outlives the lease of the land."), ("", "45. So does the usufruct of the trees upon it."),
     ("", "2. The usufruct ends with the lease."), ("3", "Any other usufruct ends with it.")),
    ("a list that is longer than the judgement", numbered("Leave granted.", "These are the issues:") + """
<p>1. Whether there is a lease.</p><p>2. Whether it has ended.</p><p>3. Whether rent is due.</p><p>4. Relief.</p>
<p>5. Whether the usufruct of the trees has a price.</p><p>3. The usufruct ends with the lease.</p>
<p>4. The appeal fails.</p>""",
     ("", "5. Whether the usufruct of the trees has a price."), ("", "3. The usufruct ends with the lease.")),
    ("a section of an Act that has the next number", numbered("Leave granted.", "The Act says:") + """
<p>3. Usufruct.- (1) Whoever holds a usufruct pays the rent.</p><p>3. The usufruct ends with the lease.</p>""",
     ("", "3. Usufruct.- (1) Whoever holds a usufruct pays the rent."), ("", "3. The usufruct ends with the lease.")),
    ("tables of figures", """
<h2>Judgment</h2><p>1. The rents were these:</p><table><tr><td>1</td><td>Orchard</td><td>975</td></tr></table>
<p>2. The usufruct ends with the lease.</p><table><tr><td>2</td><td>Meadow</td><td>976</td></tr></table>
<p>No usufruct of a meadow was ever claimed.</p>""", HELD, ("", "No usufruct of a meadow was ever claimed.")),
    ("pages of the printed volume", """
<h2>Judgment</h2><p>1. Leave granted.</p><p>975</p><p>2. The usufruct ends with the lease.</p><p>976</p>
<p>Every other usufruct ends with it.</p><p>3. The appeal fails.</p>""",
     HELD, ("", "Every other usufruct ends with it.")),
    ("questions with numbers in a numbered judgement", """
<h2>Judgment</h2><p>1. Two questions arise.</p><p>(1) Whether a usufruct can be sold by the tenant.</p>
<p>(2) Whether it ends.</p><p>2. The usufruct ends with the lease.</p>""",
     ("", "(1) Whether a usufruct can be sold by the tenant."), HELD),
    ("questions with numbers in an old judgement without any", "<h2>Judgment</h2>" +
     "<p>Their Lordships have heard the appeal.</p>" * 6 + "<p>1. Whether a usufruct can be sold by the tenant.</p>"
     "<p>2. Whether it ends.</p>" + "<p>Their Lordships need not decide it.</p>" * 9,
     ("", "1. Whether a usufruct can be sold by the tenant.")),
    ("a sentence that begins with the next number", """
<h2>Judgment</h2><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p>
<p>3 witnesses spoke of a usufruct.</p><p>3. The appeal fails.</p>""", HELD, ("", "3 witnesses spoke of a usufruct.")),
    ("paragraphs below paragraphs", """
<h2>Judgment</h2><p>1. Leave granted.</p><p>1.1. The usufruct of trees is not in question.</p>
<p>2. The usufruct ends with the lease.</p>""", ("", "1.1. The usufruct of trees is not in question."), HELD),
    ("headings with numbers", """
<h2>Judgment</h2><h3>1. Facts</h3><p>1. Leave granted.</p>
<h3>2. Law</h3><p>2. The usufruct ends with the lease.</p>"""),
    ("two opinions, each with numbers of its own", numbered(
        "The usufruct ends with the lease.", "I would dismiss the appeal.", "No usufruct survives its owner.") + """
<h3>Dissenting opinion</h3><p>1. The usufruct outlives the lease.</p><p>2. I would allow the appeal.</p>""",
     ("", "1. The usufruct ends with the lease."), ("3", "No usufruct survives its owner."),
     ("", "1. The usufruct outlives the lease.")),
    ("numbers in brackets", """
<h2>Judgment</h2><p>[1] Leave granted.</p><p>[2] The usufruct ends with the lease.</p>"""),
    ("paragraphs that only line breaks part", """
<h2>Judgment</h2><div>1. Leave granted.<br>2. The usufruct ends with the lease.<br><br>
No usufruct survives<br>its owner.<br><br>3. The appeal fails.</div>""", HELD, ("", "No usufruct survives its owner.")),
    ("a word that the site has marked in one of them", """
<h2>Judgment</h2><div>1. Leave granted in all appeals.<br><br>2. The <mark>usufruct</mark> ends with the lease.<br><br>
3. The appeals fail, with no order as to costs.</div>"""),
    ("paragraphs without numbers that only line breaks part", "<h2>Judgment</h2><div>" +
     "<br>".join(LINES).replace("the Board", "the<br>Board", 1) + "</div>", *(("", line) for line in LINES)),
    ("text that was typed", """
<h2>Judgment</h2><pre>
1.   Leave granted.

2.   The usufruct ends
     with the lease.
3.   The appeal fails.
</pre>"""),
    ("all paragraphs in one", """
<h2>Judgment</h2><p>1. Leave granted. 2. The usufruct ends with the lease. 3. The appeal fails.</p>""",
     ("", "1. Leave granted. 2. The usufruct ends with the lease. 3. The appeal fails.")),
    ("numbers in cells of their own", """
<h2>Judgment</h2><table><tr><td>1.</td><td>Leave granted.</td></tr>
<tr><td>2.</td><td>The usufruct ends with the lease.</td></tr></table>"""),
    ("numbers that the page itself counts", """
<h2>Judgment</h2><ol><li>Leave granted.</li></ol>
<blockquote><ol><li>A usufruct outlives its owner.</li></ol></blockquote>
<ol start="2"><li>The usufruct ends with the lease.</li></ol>""", ("", "A usufruct outlives its owner."), HELD),
    ("a list that shows numbers of its own", """
<h2>Judgment</h2><p>Leave granted.</p>
<ol><li><b>2.</b><p>The usufruct ends with the lease.</p><li><b>3.</b><p>The appeal fails.</p></ol>"""),
    ("a section of an Act after which the count goes on", numbered(
        "Leave granted.", "The land was let with its trees.", "The owner sold them all the same.") + """
<p>Section 5 of the Act is relevant here.</p><p>5. Penalty.—Whoever sells the usufruct of another is fined.</p>
<p>4. The usufruct ends with the lease.</p>""",
     ("", "5. Penalty.—Whoever sells the usufruct of another is fined."), ("4", "The usufruct ends with the lease.")),
    ("a section of an Act at the end of a short order", numbered(
        "Leave granted.", "The usufruct ends with the lease.", "Section 4 of the Act forbids the sale.") + """
<p>4. Penalty.—Whoever sells the usufruct of another is fined.</p><p>The appeal is dismissed.</p>""",
     HELD, ("", "4. Penalty.—Whoever sells the usufruct of another is fined.")),
    ("a quotation that goes on from the judgement's own numbers", numbered(
        "Leave granted.", "The usufruct ends with the lease.") + """
<p>We may quote what this Court has said before.</p><p>3. The trees are part of the land.</p>
<p>4. They have a price.</p><p>5. Nobody need pay it.</p><p>6. No usufruct survives its owner.</p>
<p>3. We agree that no usufruct can.</p>""",
     HELD, ("", "6. No usufruct survives its owner."), ("", "3. We agree that no usufruct can.")),
    ("questions in a short order without numbers", """
<h2>Order</h2><p>The tenant sold the fruit of the land for a year.</p><p>These questions arise:</p>
<p>(1) Whether a usufruct can be sold by the tenant.</p><p>(2) Whether it ends.</p><p>(3) Whether rent is due.</p>
<p>The usufruct ends with the lease, and the rest needs no answer.</p>""",
     ("", "(1) Whether a usufruct can be sold by the tenant."),
     ("", "The usufruct ends with the lease, and the rest needs no answer.")),
    ("more questions than the judgement has paragraphs", numbered("Leave granted.", "Four questions arise.") + """
<p>(1) Whether a usufruct can be sold by the tenant.</p><p>(2) Whether it ends.</p><p>(3) Whether rent is due.</p>
<p>(4) Whether the suit is in time.</p><p>3. The usufruct ends with the lease.</p>""",
     ("", "(1) Whether a usufruct can be sold by the tenant."), ("3", "The usufruct ends with the lease.")),
    ("more directions than the judgement has paragraphs", numbered(
        "Leave granted.", "The usufruct ends with the lease.", "We pass the following order:") + """
<p>1. The appeal is allowed.</p><p>2. The tenant leaves the land.</p><p>3. The owner pays for the trees.</p>
<p>4. The owner gets the usufruct of this year.</p><p>5. There is no order as to costs.</p>""",
     HELD, ("", "4. The owner gets the usufruct of this year.")),
    ("a schedule below a decree without numbers", """
<h2>Judgment</h2><p>The usufruct ends with the lease, and the suit is decreed.</p><p>SCHEDULE</p>
<p>1. The orchard at Devpura with its usufruct.</p><p>2. Its well.</p>""",
     ("", "The usufruct ends with the lease, and the suit is decreed."),
     ("", "1. The orchard at Devpura with its usufruct.")),
    ("a schedule that goes on with the numbers", numbered("Leave granted.", "The usufruct ends with the lease.") + """
<p>Schedule of property</p><p>3. The orchard at Devpura with its usufruct.</p>""",
     HELD, ("", "3. The orchard at Devpura with its usufruct.")),
    ("questions below the first line", """
<p>Rao, J.— These questions about a usufruct have been referred to us :</p>
<p>1. Whether it ends.</p><p>2. Whether a usufruct can be sold by the tenant.</p>
<p>[2] The usufruct ends with the lease.</p><p>[3] Our answer to the second question is no.</p>""",
     ("", "Rao, J.— These questions about a usufruct have been referred to us :"),
     ("", "2. Whether a usufruct can be sold by the tenant."), ("", "[2] The usufruct ends with the lease.")),
    ("a judge's name on a line of its own", """
<p>The Judgment of the Court was delivered by</p><p>G. Rao, J.—</p><p>1. Leave granted.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>"""),
    ("a member's name on a line of its own", """
<h2>Order</h2><p>Heard.</p><p>G. RAO, MEMBER (JUDICIAL) :-</p><p>1. Leave granted.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>"""),
    ("a judge's name between the heading and the first paragraph", """
<p>J U D G M E N T</p><p>G. RAO, J.</p><p>The usufruct of the land was let in 1996.</p>
<p>2. The usufruct ends with the lease.</p><p>3. The appeal fails.</p>""",
     ("", "The usufruct of the land was let in 1996."), HELD),
    ("a quotation that is never closed", numbered(
        "The lease speaks of “the fruit of the trees.", "The usufruct ends with the lease.",
        "The owner calls it “his own”.", "No usufruct survives its owner."),
     HELD, ("4", "No usufruct survives its owner.")),
    ("a typed quotation that is never closed, before one that is", numbered(
        'The lease tells of "the fruit of the trees.', "The usufruct ends with the lease.", "This Court said:") + """
<p>"9. No usufruct survives its owner.</p><p>10. It ends with the usufruct of the land."</p><p>4. We agree.</p>""",
     HELD, ("", '"9. No usufruct survives its owner.'), ("", '10. It ends with the usufruct of the land."')),
)

WORDS = (
    ("signs of footnotes behind numbers", """
<h2>Judgment</h2><p>1. Leave granted.</p>
<p>2. Section 34<sup>1</sup> gives a usufruct worth Rs 500<sup>2</sup> to the 3<sup>rd</sup> owner.</p>
<h3>Footnotes</h3><p>1 On usufruct see the Transfer of Orchards Act.</p>""",
     ("2", "Section 34¹ gives a usufruct worth Rs 500² to the 3rd owner.")),
    ("signs of footnotes that are only links", numbered(
        "Leave granted.", 'Section 34<a href="#f1">1</a> gives a usufruct, see paragraph <a href="#p1">1</a> above.'),
     ("2", "Section 34¹ gives a usufruct, see paragraph 1 above.")),
    ("words that were taken out", numbered("Leave granted.", """
The usufruct <s>outlives</s> <span hidden>never</span><span style="display: none">hardly</span><del>survives</del>
<span style="text-decoration: line-through">begins</span> ends with the lease.""")),
    ("numbers and words in pieces", numbered("Leave granted.", """
Under Section <b>30</b><b>2</b> the usu<i>fruct</i> ends when <span>the lea</span><span>se</span> ends."""),
     ("2", "Under Section 302 the usufruct ends when the lease ends.")),
    ("a number in pieces within its sentence", numbered("Leave granted.", """
<span>Selling a usufruct is punished under Section 30</span><span>2 with a fine of Rs 5</span><span>,000</span>."""),
     ("2", "Selling a usufruct is punished under Section 302 with a fine of Rs 5,000.")),
    ("a paragraph that begins with a number in pieces", numbered("Leave granted.", """
<span>Section 30</span><span>2 of the Act gives a usufruct (</span><b>for life</b><i>), and no more</i>."""),
     ("2", "Section 302 of the Act gives a usufruct (for life), and no more.")),
    ("words that are only read out", numbered("Leave granted.", """
The usufruct was <a href="#a">seized<span class="~spoken"> (opens in a new window)</span></a> without a warrant."""),
     ("2", "The usufruct was seized without a warrant.")),
    ("words that the document's own styles hide", """
<style>.tip, .late {{ display: none }} @media print {{ .link {{ display: none }} }}</style>""" + numbered("""
The usufruct <span class="tip">see the glossary</span> ends <span class="link">with the lease</span>.""", """
<span class="late">No usufruct survives its owner.</span>""") + """
<div class="late"><p>3. There is no usufruct of a right of way.</p></div>""",
     ("1", "The usufruct ends with the lease."), ("2", "No usufruct survives its owner."),
     ("3", "There is no usufruct of a right of way.")),
    ("ends of paragraphs that are folded", """
<style>.rest {{ display: none }}</style>""" + numbered("""
The usufruct ends with the lease <span class="rest">only if the owner has given notice.</span> <a href="#">Read more</a>
""", """
The tenant keeps the usufruct<span>...</span><span hidden> until he is paid for the trees.</span>""") + """
<button>Show more</button>
<p><span>3. No usufruct…</span><span style="display: none">3. No usufruct survives its owner.</span>
<span>[Read more]</span></p>
<p>4. A usufruct has a price.<span class="rest"> See the glossary.</span> <a href="/glossary">Read more</a></p>
<p>5. A usufruct of the land gives no <span class="rest">Page 7</span> <span>more</span></p>
<p>6. The usufruct <span class="rest">a right to fruit</span> <a href="#">more</a> was sold to the owner.</p>
<p>7. The owner has sold the usufruct. <span hidden><a href="#">Copy</a></span> <a href="#">More</a></p>
<p>8. The usufruct is free <span class="rest">until the trees bear fruit. <a href="#">Read less</a></span> <a href="#">More</a>
<a href="#" class="rest">Less</a></p>""",
     ("1", "The usufruct ends with the lease only if the owner has given notice."),
     ("2", "The tenant keeps the usufruct until he is paid for the trees."), ("3", "No usufruct survives its owner."),
     ("4", "A usufruct has a price. Read more"), ("5", "A usufruct of the land gives no more"),
     ("6", "The usufruct more was sold to the owner."), ("7", "The owner has sold the usufruct."),
     ("8", "The usufruct is free until the trees bear fruit.")),
    ("pages of the printed volume that begin within sentences", """
<h2>Judgment</h2><p>1. The usufruct ends</p><p>Page: 1441</p><p>with the lease.</p>
<p>2. No usufruct<b>Page: 1442</b>survives its owner, as is said at <b>Page: 23</b> of the paper book.</p>
<div>3. The usufruct was sold by the High<br><br>Page: 1443<br><br>Court.<br>
4. The usufruct has a price of its own.</div>
<p>Page: 1444</p><p>Nobody has paid</p><p>RFA 12/2016 Page 2 of 3</p><p>for the usufruct.</p>
<p>The usufruct was sold, and nobody asked who had paid for it.</p><p>Page: 1445</p>
<p>The price of the usufruct was never told to the Board.</p>""",
     ("1", "The usufruct ends with the lease."),
     ("2", "No usufruct survives its owner, as is said at Page: 23 of the paper book."),
     ("3", "The usufruct was sold by the High Court."), ("4", "The usufruct has a price of its own."),
     ("", "Nobody has paid for the usufruct."), ("", "The usufruct was sold, and nobody asked who had paid for it."),
     ("", "The price of the usufruct was never told to the Board.")),
    ("a court that does not subscribe to a view", numbered(
        "It was held that a usufruct outlives the lease.",
        "We are unable to subscribe to the view that a usufruct outlives the lease.") + """
<p>Subscribe to our digest on usufruct and leases.</p>""",
     ("1", "It was held that a usufruct outlives the lease."),
     ("2", "We are unable to subscribe to the view that a usufruct outlives the lease.")),
    ("rights that were reserved, and a notice of the site", numbered(
        "The land was let with its usufruct, all rights reserved, for ten years.",
        "Its usufruct is sold with all rights reserved.") + """
<p>All rights reserved to the owner of the usufruct end with the lease.</p>
<p>Copyright in a work on usufruct belongs to its author.</p>
<p>© 2024 Usufruct Reports Pvt. Ltd., Lucknow. All rights reserved.</p><p>Copyright 2024 Usufruct Reports.</p>
<p>All rights reserved. Usufruct Reports, Lucknow.</p><p>Usufruct Reports, Lucknow. All Rights Reserved.</p>""",
     ("1", "The land was let with its usufruct, all rights reserved, for ten years."),
     ("2", "Its usufruct is sold with all rights reserved."),
     ("", "All rights reserved to the owner of the usufruct end with the lease."),
     ("", "Copyright in a work on usufruct belongs to its author.")),
    ("a notice that the court quotes", numbered("The book bears this notice:") + """
<p>“Usufruct Reports, Lucknow. All rights reserved.”</p><p>2. The usufruct ends with the lease.</p>""",
     ("", "“Usufruct Reports, Lucknow. All rights reserved.”"), HELD),
    ("neither heading nor number, and short sentences above a long text", f"""
<p>The usufruct of the land was let in 1996.</p><p>The tenant paid for two years.</p><p>He then left the land.</p>
<p>{TENANT}</p>""",
     ("", "The usufruct of the land was let in 1996."), ("", TENANT)),
)

# What the site says around a judgement, in the form of its paragraphs.
NOTICES = """
<p>Though due care has been taken with this text on usufruct, nobody is liable for its mistakes.</p>
<p>Tags: Usufruct, Leases</p><p>Visitors: 4,812</p><p>Orchard v. Overseers, on the usufruct of a meadow</p>"""

SURROUNDINGS = (
    ("notices below a signature", numbered("Leave granted.", "The usufruct ends with the lease.") + f"""
<p>(A. RAO, J.)</p><p>New Delhi, 5 March 2001</p><p>The prayer for a stay of the sale of the usufruct is refused.</p>
{NOTICES}""", HELD, ("", "The prayer for a stay of the sale of the usufruct is refused.")),
    ("notices below the last number", numbered("Leave granted.", "The usufruct ends with the lease.") + f"""
<p>The appeal on the usufruct is dismissed.</p>{NOTICES}""", HELD, ("", "The appeal on the usufruct is dismissed.")),
    ("notices below what became of the case, without numbers", f"""
<h2>Judgment</h2><p>{TENANT}</p><p>We do not agree.</p><p>Appeal allowed.</p>{NOTICES}""", ("", TENANT)),
    ("a letter with a signature, and text below it", """
<h2>Judgment</h2><p>1. The Board wrote to the tenant:</p><p>Your usufruct of the land ends today.</p>
<p>K. SEN, Member</p><p>2. The usufruct ends with the lease.</p>""", ("", "Your usufruct of the land ends today."), HELD),
    ("an advertisement between paragraphs", """
<h2>Judgment</h2><p>1. Leave granted.</p><p>2. The usufruct ends with the lease.</p>
<div class="offer">Draft the sale of a usufruct in minutes.</div><p>3. The tenant left in time.</p>
<p>The usufruct was not his any more.</p><p>4. The appeal fails.</p>""",
     HELD, ("", "The usufruct was not his any more.")),
    ("numbers in cells of their own, and a year behind one", """
<h2>Judgment</h2><table><tr><td>1<td>Leave granted.<tr><td>2<td>The usufruct ends with the lease.
<tr><td>3<td>2008 was a year without any usufruct.<td>Drought<tr><td>4<td>The appeal fails.</table>""",
     HELD, ("3", "2008 was a year without any usufruct.")),
    ("typed lines, one of which begins with a year", """
<h2>Judgment</h2><pre>1. Leave granted.

2. The tenant took the usufruct of the land until the 4th of May,
2018. The plaintiff sued him for it.
                             [Page 414]
3. The usufruct [Page 415] was let with the land.</pre>""",
     ("2", "The tenant took the usufruct of the land until the 4th of May, 2018. The plaintiff sued him for it."),
     ("3", "The usufruct was let with the land.")),
    ("neither numbers nor a signature, and what became of the case below", """
<h2>Judgment</h2><p>The owner sued for the price of the fruit.</p><p>The appeal was dismissed.</p>
<p>A lease of land is silent about many things, and what it leaves out is as much a part of it.</p>
<p>Whoever plants a tree in the land of another knows that he may have to leave it there.</p>
<p>None of the older books says otherwise, and custom has not changed since they were written.</p>
<p>It may be hard to leave a tree in fruit, but it was planted in the knowledge of that day.</p>
<p>The usufruct ends with the lease, and the appellant has no claim.</p>""",
     ("", "The usufruct ends with the lease, and the appellant has no claim.")),
    ("an order in items whose signs stand alone, below the last number", numbered(
        "Leave granted.", "The usufruct ends with the lease.", "There will be the following order:") + """
<div>(a)</div><p>The tenant leaves the orchard with its usufruct on the first of May.</p>
<div>(b)</div><p>The owner pays for the trees, and not for their usufruct.</p>
<div>(c)</div><p>Both keep the peace.</p><div>(d)</div><p>The well stays open to both.</p>""",
     HELD, ("", "The tenant leaves the orchard with its usufruct on the first of May."),
     ("", "The owner pays for the trees, and not for their usufruct.")),
    ("a dissent that begins with 1 again", numbered(
        "Leave granted.", "The usufruct ends with the lease.", "No tree outlives its owner's right.",
        "The appeal fails.") + """
<p>G. SEN, J. (dissenting)</p><p>The lease</p><p>1. An orchard is planted to be kept.</p>
<p>2. A usufruct outlives the lease.</p><p>3. The tenant has paid for it.</p>""",
     ("", "2. The usufruct ends with the lease."), ("", "2. A usufruct outlives the lease.")),
    ("an advertisement above an order that names neither parties nor costs", """
<h2>Judgment</h2><p>The orchard of the petitioner was flooded.</p><div>Advertisement</div>
<p>The Board pays for the usufruct of a year.</p><p>The drain is covered before the rains.</p>""",
     ("", "The Board pays for the usufruct of a year.")),
    ("an order in items that link to Acts, parted by line breaks", """
<h2>Judgment</h2><div>1. <a href="/s/4">Section 4</a> and <a href="/s/4">Section 4</a>A are old.<br><br>
2. Nobody has amended <a href="/s/4">Section 4</a> or <a href="/s/4">Section 4</a>A.<br><br>3. In the result:<br><br>
(i) the usufruct under <a href="/s/4">Section 4</a> ends with the lease;<br><br>(ii) the rent is due till then.</div>""",
     ("", "(i) the usufruct under Section 4 ends with the lease;")),
    ("a short order below which only a name stands", """
<p>Notice of motion.</p><p>Mr. Malik accepts notice for the owner of the usufruct.</p><p>(H. VIRDI)</p><p>JUDGE</p>""",
     ("", "Mr. Malik accepts notice for the owner of the usufruct.")),
    ("a short order with neither numbers nor a heading", """
<p>The tenant asks to keep the usufruct for a year.</p><p>The trees were planted late and bear no fruit yet.</p>
<p>The well had been dry for most of the summer.</p><p>Learned counsel for the respondent has no objection to it.</p>
<p>The application is allowed, and there is no order as to costs.</p>""",
     ("", "The tenant asks to keep the usufruct for a year.")),
    ("comments below a signed judgement", f"""
<div>{numbered("Leave granted.", "The usufruct ends with the lease.")}<p>(A. RAO, J.)</p></div>
<ul><li><b>Lalit</b><p>I think that the appellant has lost the usufruct for good.</p></ul>""", HELD),
    ("an element for each line, as on converted pages", """
<p>JUDGMENT</p><p>1. The usufruct of the orchard was let</p><p>with the land for as many years as the</p>
<p>owner might live.</p><p>2. The tenant paid for it each year and</p><p>was never told that he had to leave the</p>
<p>fruit of the last one to the Board.</p><p>3. The appeal fails.</p>""",
     ("1", "The usufruct of the orchard was let with the land for as many years as the owner might live.")),
    ("a table beside numbers in cells of their own", """
<h2>Judgment</h2><table><tr><td>1<td>Leave granted.<tr><td>2<td>The fruit was valued as follows:
<tr><td><td><table><tr><td>Orchard<td>3<td>usufruct of two years, as estimated
<tr><td>Meadow<td>4<td>usufruct of one year, never claimed</table>
<tr><td>3<td>The usufruct ends with the lease.<tr><td>4<td>The appeal fails.</table>""",
     ("", "usufruct of two years, as estimated"), ("", "usufruct of one year, never claimed"),
     ("3", "The usufruct ends with the lease.")),
    ("a short order that begins with the number of an application", """
<p>ORDER</p><p>I.A. No. 12 of 2001</p><p>The tenant asks to keep the usufruct for a year.</p>
<p>Notice to the owner.</p>""", ("", "The tenant asks to keep the usufruct for a year.")),
)

REPORTS = (*CASES, *(report(place, *each)
                     for place, each in enumerate((*SECTIONS, *NUMBERS, *WORDS, *SURROUNDINGS), 1)))
