"""What the invented judgements are made of. Nothing here was ever decided."""

FORENAMES = ("Asha", "Bimal", "Chitra", "Dinesh", "Esha", "Farida", "Girish", "Hema", "Irfan", "Jaya", "Kiran", "Lalit",
             "Meera", "Naveen", "Omkar", "Padma", "Rohit", "Sarita", "Tarun", "Usha", "Vinod", "Yamini")
SURNAMES = ("Ambekarji", "Bhorwal", "Chandrekar", "Dholavat", "Gandhirajan", "Hirelal", "Jantrekar", "Kothawala",
            "Lokhandvala", "Mirajdar", "Nemlekar", "Ostwalia", "Pindarkar", "Rathivale", "Sonpatki", "Tambolkar",
            "Udeshwar", "Vaidyekar", "Walvekarji", "Zaveriwal")
BODIES = ("State of Kerala", "State of Punjab", "State of Assam", "Union of India", "Municipal Board of Ramgiri",
          "Housing Board of Devpura", "M/s Blue Heron Textiles", "M/s Copper Lane Foundry", "M/s Harbour Street Estates",
          "M/s Long Meadow Dairy", "M/s North Quay Shipping", "Orchard Cooperative Bank")
JUDGES = ("A. Devnathan", "K. Merulkar", "L. Pashwari", "M. Ondhiya", "N. Quraishwala", "P. Tillaikar", "R. Jhavelkar",
          "S. Bordhane", "T. Vennikar", "V. Ghoshalkar")

# Branch of the filters, name there, name on the judgement, short form in citations, how often it decides.
COURTS = (
    ("", "Supreme Court of India", "Supreme Court of India", "", 8),
    ("High Courts", "High Court of Delhi", "Delhi High Court", "Del", 4),
    ("High Courts", "Bombay High Court", "High Court of Bombay", "Bom", 4),
    ("High Courts", "High Court of Madras", "Madras High Court", "Mad", 3),
    ("High Courts", "Calcutta High Court", "Calcutta High Court", "Cal", 2),
    ("High Courts", "High Court of Karnataka", "Karnataka High Court", "Kar", 2),
    ("Tribunals and Commissions", "Company Law Tribunal", "Company Law Tribunal", "CLT", 1),
    ("Tribunals and Commissions", "National Consumer Commission", "National Consumer Commission", "NCC", 1),
)

# How often it comes up, its heading, its questions with their answers, and what is said of it.
TOPICS = (
    (6, "Tenancy", (
        ("Notice to quit", "the period runs from the day on which the notice arrived"),
        ("Eviction for arrears of rent", "rent offered before the first hearing prevents eviction"),
        ("Subletting", "a relative who shares the household is not a subtenant"),
    ), (
        "The landlord let the shop at {place} to the tenant in {month} {year} at a monthly rent of Rs {sum}.",
        "The notice to quit was sent by registered post and reached the tenant {days} days later.",
        "Eviction was sought on the ground that the rent had been in arrears for more than {days} days.",
        "A tenant who offers the whole arrears before the first hearing is protected against eviction.",
        "The lease says nothing of repairs, and custom leaves them to the landlord.",
        "The sister of the tenant lived in the house and paid no rent; that is no subletting.",
    )),
    (3, "Arbitration", (
        ("Appointment of the arbitrator", "a party cannot choose the arbitrator alone"),
        ("Setting aside an award", "a court does not weigh the evidence anew"),
    ), (
        "The contract of {month} {year} sends every dispute to an arbitrator at {place}.",
        "The award grants Rs {sum} with interest from the date of the notice of arbitration.",
        "The arbitrator heard both sides on {days} days and gave reasons for each head of claim.",
        "An award is not set aside merely because another view of the contract is possible.",
        "The clause lets one side name the arbitrator alone, and such a clause cannot stand.",
    )),
    (3, "Criminal procedure", (
        ("Bail", "long custody before the trial weighs in favour of bail"),
        ("Confession", "a confession made in custody needs support by other evidence"),
    ), (
        "The accused was arrested at {place} in {month} {year} and has been in custody for {days} days.",
        "Bail was refused because the witnesses had not yet been heard.",
        "Nothing was found on the accused, and the confession was taken back before the magistrate.",
        "The evidence of the only witness differs from the first report on the hour and the place.",
        "Bail on a bond of Rs {sum} secures that the accused will appear at the trial.",
    )),
    (2, "Motor accidents", (
        ("Compensation for loss of income", "future prospects count also for the self-employed"),
        ("Negligence of both drivers", "each owner answers for the share of the own driver"),
    ), (
        "The lorry left the road near {place} in {month} {year} and struck the cart of the deceased.",
        "The tribunal awarded compensation of Rs {sum} and left future prospects out of account.",
        "Negligence is proved by the tyre marks, which were measured {days} days after the accident.",
        "The insurer must pay first and may then turn to the owner of the lorry.",
    )),
    (2, "Land acquisition", (
        ("Market value", "a sale after the first notice is no measure of the price"),
        ("Delay of the award", "the acquisition lapses when the award comes too late"),
    ), (
        "The land at {place} was notified for a reservoir in {month} {year}.",
        "The collector offered Rs {sum} for each acre, on the footing of sales in another village.",
        "Possession was taken {days} days before the notice was published.",
        "The market value is what a willing buyer would have paid on the day of the notice.",
    )),
    (2, "Trade marks", (
        ("Similar names", "what counts is the memory of an ordinary buyer"),
        ("Earlier use", "whoever used the mark first prevails over its registration"),
    ), (
        "The plaintiff has sold tea under this mark at {place} since {month} {year}.",
        "The two labels share the drawing of a heron, and an ordinary buyer would take one for the other.",
        "The sales of the defendant came to Rs {sum} in the year before the suit.",
        "An injunction was granted for {days} days and extended with the consent of both sides.",
    )),
)

GENERAL = (
    "We have heard counsel for both sides and have read the record of the court below.",
    "The facts are not in dispute, and the appeal turns on a question of law.",
    "The trial court dismissed the suit in {month} {year}; the first appeal failed as well.",
    "Counsel for {first} submits that the court below left the letter of {month} {year} out of account.",
    "Counsel for {second} answers that the point was never raised before the trial court.",
    "We cannot accept this submission.",
    "The words of the statute are plain, and there is no room for another reading.",
    "It would be unjust to let {second} profit from a delay that it caused itself.",
    "A finding of fact on which both courts agree is disturbed only where no evidence supports it.",
    "Notice was issued on the application for stay, and the order below has remained in force.",
    "The question has been before this Court once already, and we see no reason to depart from the answer.",
)

PLACES = ("Harbour Street", "Old Mint Road", "Lake View", "Station Road", "the Corner House", "Temple Square",
          "Mill Lane")
MONTHS = ("January", "February", "March", "April", "May", "June", "July", "August", "September", "October", "November",
          "December")

# What the site itself says in the middle of its documents.
ASIDES = ("Copyright SCC. All rights reserved.", "Subscribe to the weekly digest of new judgments.",
          "Please login to see the cases that refer to this one.")

ARTICLE = (
    "Whoever gives notice by post wants to know on which day it counts. The courts have given three answers.",
    "The first looks at the day of posting. It is simple, but it leaves the tenant with less time than the lease gives.",
    "The second looks at the day of arrival, and most judgments of the last ten years follow it.",
    "The third asks when the tenant could have read the notice. It is fair and hard to prove.",
    "A landlord who wants to be safe sends the notice early and keeps the receipt.",
)

# Acts, each with one of its sections.
SECTIONS = (
    ("The Transfer of Orchards Act, 1922", "12. Whoever holds an orchard for life may take estovers for its fences."),
    ("The Bombay Orchards Act, 1922", "3. Estovers end with the life of the holder."),
)
