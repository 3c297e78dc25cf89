// How the site words things. When it words something differently, this table is what to correct.

/** One pattern for several; none minds capital letters. */
const any = (...patterns) => new RegExp(patterns.map(({ source }) => source).join("|"), "i");

/** Any of these words, each perhaps with a pattern in it. */
const words = (...list) => new RegExp(`\\b(${list.join("|")})\\b`, "i");

/** Both in one text, in either order. */
const both = (one, other) => new RegExp(`^(?=.*(${one.source}))(?=.*(${other.source}))`, "i");

/** The second at most so many characters behind the first. */
const soon = (one, most, other) => new RegExp(`(${one.source}).{0,${most}}(${other.source})`, "i");

/** What a control can be said to open, also "case" in place of the name of one. */
const theText = "((the|this|full|complete|whole) )*(case|document|judge?ment|order|text|report)";

/** What can stand beside a price. */
const bought = "(price|cost|charges?|uses?|takes?|fee|only|outside|your|plan|pay|read|open|view|for|at|from|to|this|" +
  "the|full|per|each|an?|judge?ment|case|document|copy|text|page|download|pdf)";

/** What is more than nothing, as money or as what a site counts instead. */
const sum = "(?!0+([.,]0+)?(?![.,]?\\d))\\d[\\d,.]*";
const money = `((₹|\\b(rs|inr)\\b\\.?|[$€£]) ?${sum}(/-)?|\\b${sum} ?(inr|rupees)\\b)`;
const counted = "(credits?|units?|points?)";
const left = "(left|remaining|available|in hand)";
const units = `\\b(${sum} ${counted}|(one|two|three|four|five|six|ten) credits?|` +
  `${counted} (required|needed)\\W{1,3}${sum})\\b`;
const extra = "((extra|additional|separate) charges?( appl(y|ies))?|charges? (extra|appl(y|ies))|" +
  "chargeable(?! (to|under|with|in|on|for|as|income|gains?)\\b))";

const code = words("codes?", "otp", "pin", "passcode", "token");
const session = words("sessions?", "devices?", "log ?ins?");

/** What a question of the site says that takes something from the person, in words that no court needs. */
const charged = any(
  new RegExp(units),
  new RegExp(`\\b${extra}\\b`),
  // Not "dismissed with costs Rs 5,000"
  new RegExp("\\b((?<!with )costs|priced at|charged at|deducts|(read|opened|viewed|downloaded) (for|at))( only)? " +
    money),
  new RegExp(`${money} (is|are|will be) (charged|debited|deducted)\\b`),
  /\byour? (\w+ )?(is|are|will be) (charged|debited|billed)\b/,
  /\b(uses?|takes?) (up )?(one|1) of (them|your)\b/,
  /\bthis (print|download|copy|document|judge?ment) (uses|takes|costs)\b/,
  /\b(taken|deducted|debited|billed|charged)\b.{0,20}\b(from|to) (your|the client)\b|\bbilled to:/,
  /\b(charged? to|recovered from) (the |this |a )?client\b|\bon your (monthly |next )?(statement|invoice|bill)\b/);

export const wording = {
  // Signing in
  signIn: /^((member|user|subscriber|individual|reader|my) )?(sign|log) ?(in|on)( now| here)?\W*$/i,
  signOut: /^(not you\? )?((sign|log)( me)? ?(out|off)|exit)\W*$/i,
  sendLogin: any(
    /^(member |user )?(sign|log) ?(in|on)\b(?!.*\b(with|using|via|by)\b(?!.*password))/,
    /^(submit|continue|enter|go|proceed|let me in)$/),
  // Where the name comes first
  sendsName: /^(next|continue|proceed)\b/i,
  // What stands beside a field for something else than to send it
  leavesUnsent: any(
    words("forgot(ten)?", "reset", "clear", "cancel", "back", "hide", "show password", "help", "trouble", "save"),
    words("register", "sign ?up", "join", "subscribe", "create", "new", "otp", "passkey", "not you"),
    words("google", "microsoft", "apple", "institution\\w*", "home", "terms", "privacy"),
    words("advanced", "browse", "select", "choose", "calendar", "voice", "speak", "history", "tips"),
    /\?/),
  otherWayIn: any(
    /^(?!.*(one[- ]?time|\botp|forgot|reset|change|send|become|join|register|new)).*(password|user ?name|\bmember( area| access)?\W*$|(another|other) way)/,
    /^use (another|a different) account\W*$/),
  userName: /user|e-?mail|login|member|name/i,
  newPassword: words("new", "choose", "create", "confirm", "repeat", "re-?(type|enter)"),
  registers: words("register", "registration", "sign ?up", "join", "become", "subscribe", "create", "get started"),
  staySignedIn: /(keep|stay|remain).*(signed|logged) ?in|remember me/i,
  // What else is ticked beside a login or a search: it ends the sessions of others, asks for news, or is kept.
  unasked: any(
    /\b((sign|log) ?(out|off)|end|close|disconnect)\b.{0,20}\b(others?|all|previous)\b/,
    /\b(send|receive|e-?mail)\b.*\b(news|offers|updates|alerts)\b|\bnewsletter\b/,
    /\b(e-?mail|alert|notify|send) me\b|\b(set|create|make|add)\b.{0,20}\balert\b/,
    /\b(save|keep|remember) ((this|these|my) )?(search|filters?|choices?|selections?|order)\b(?! (terms|words))/,
    /\b(use|set|apply|save|keep|make)\b.{0,40}\b(defaults?|always|next time|(all|future|every) (my )?search(es)?)\b/),
  signingIn: /\b(sign|log)(ging|ing)? ?(in|on)\b/i,
  // What pages say to everybody who signs in, and questions that lead to help
  advice: any(
    words("if", "when", "once (?!more)", "after (?!too|several|repeated)", "otherwise", "will", "may", "might"),
    words("never", "always", "beware", "trouble", "forgot(ten)?"),
    /\?\W*$/),
  rejected: any(
    both(
      words("user(name)?", "pass ?word", "(log|sign)( you |[- ])?[io]n", "logon", "pin", "credentials?", "account",
        "e-?mail", "(customer|library) id", "member", "details", "authentication"),
      any(
        words("invalid", "incorrect", "wrong", "bad", "unknown", "unrecogni[sz]ed", "rejected", "failed", "failure",
          "unsuccessful", "mismatch", "denied", "locked", "blocked", "suspended", "disabled", "deactivated"),
        soon(/\b(not|cannot|unable to|no)|n['’]t\b/, 40,
          words("successful", "right", "correct", "valid", "verified", "match", "find", "found", "recogni[sz]ed?",
            "know", "accept(ed)?", "exist", "together", "registered", "(log|sign) (you )?in")))),
    /^(please )?(enter|provide|check) .{0,20}\b(valid|correct|your) (user|password|log ?in|e-?mail|credentials)/,
    /(too many|exceeded) (\w+ ){0,6}(attempts|tries)\b/,
    /\b(attempts|tries) (have been |were )?(exceeded|exhausted)\b/),
  code: any(
    /one[- ]?time|\botp\b/,
    // "Enter the 6-digit code", but not "Code of Criminal Procedure" or "Code / Act"
    /^((please )?(enter|type|provide) )?((the|your) )?(\d[- ]digit )?(code|token)\b(?! ?[/&]| (of|or|and|section)\b)/,
    words("(pass|verification|security|authentication|authenticator|login)[- ]?(code|pin)",
      "(access|confirmation|activation|backup|sms|two[- ]factor)[- ]?(code|pin)")),
  // Above a field that stands alone
  asksForCode: any(
    soon(code, 80, words("sent", "texted", "e-?mail(ed)?", "sms", "phone", "mobile", "app", "generat\\w+", "resend")),
    soon(words("sent", "texted", "e-?mailed", "resend", "enter", "type", "backup", "single-use", "temporary",
      "verification", "access", "\\d[- ]digit"), 80, code),
    /\btext message\b/),
  captcha: any(
    /^(re|h)?captcha\b|\b(enter|type|solve|complete|tick|pass)\b.{0,30}captcha\b/,
    /\b(type|enter)\b.{0,20}\b(characters|letters|digits|text)\b.{0,10}\b(you see|shown|displayed)\b/,
    /\bnot a robot\b|\byou('re| are) (a )?human\b/,
    /\b(characters|letters|digits|numbers|words?|text|code)\b.{0,40}\b(in|on|from) the (image|picture)\b/),
  codeReceiver: /^(enter |your |registered )*(mobile|phone|e-?mail|user)(?!( \w+)? (otp|code|pin)\b)/i,
  secondFactor: /(two|2|second|multi)[- ]?(factor|step)|\b[2m]fa\b|authenticator/i,
  remembered: /\bnot you\b|\bcontinue as\b|\b(another|different) account\b|\bremember(s|ed)\b/i,
  otherSession: any(
    /(already|still|currently) (signed|logged) ?[io]n\b(?! as\b)/,
    /(signed|logged) ?[io]n (elsewhere|somewhere|(on|from|at) another)/,
    soon(words("already", "still", "currently", "another", "someone", "all", "both"), 60,
      words("in use", "being used", "occupied", "taken")),
    soon(words("in use", "being used"), 60,
      words("another", "other", "different", "elsewhere", "right now", "at the moment", "maximum")),
    // Unlike a subscription that is still active
    soon(session, 40, words("(already|still|currently) (active|open|running)")),
    soon(words("account", "users?", "user ?name", "id"), 40, words("already active", "(already|still|currently) open")),
    soon(words("another user", "someone", "somebody"), 40, words("using", "active", "working")),
    /\b(using|active|open)\b.{0,40} (elsewhere|in another (window|tab))\b|\ban open session\b/,
    soon(words("maximum", "limit", "too many", "exceeded", "multiple"), 40, session),
    soon(session, 40, words("limit", "exceeded", "reached", "not allowed")),
    /(other|another|existing|active) (sign-?in|login)\b/,
    // Not "Previous login: 4 May, 10:15"
    /(previous|earlier) (sign-?in|login)\b(?! ?([:–-]|was|on|at|\d))/,
    /(other|another|previous|existing|active|earlier) (device|computer|browser|terminal|workstation|machine|pc)\b/,
    /\b(end|close|choose|select|release)\b.{0,30}\bone of (these|the other) (sessions|users|logins|people)\b/,
    /(other|another|previous|existing|active|earlier) session\b(?! (will|is about to|has|expire[sd]|end(s|ed))\b)/),
  endSession: [
    soon(words("end", "close", "terminate", "stop", "disconnect", "remove", "reset", "release", "free", "kill",
      "expire", "invalidate", "(log|sign)( me| them)? ?(out|off)"), 80,
    words("sessions?", "devices?", "log ?in", "there", "other", "previous", "licen[cs]e", "seat")),
    /^(yes|continue|proceed|ok|confirm|(force )?(sign|log) ?in|use)\b/i,
  ],
  // On a page that only asks what to do about them
  sessions: words("sessions?", "devices?", "(log|sign) ?[io]ns?", "(logged|signed) ?[io]n", "connected", "seats?",
    "terminal", "workstation"),
  // Where several people share a subscription
  shared: both(
    words("licen[cs]es", "seats", "users", "members", "colleagues?",
      "(your|the) (firm|organi[sz]ation|institution|company)"),
    words("are( \\w+)? (signed|logged) ?[io]n", "in use", "taken", "reached", "maximum", "limit")),
  // What gives them more, in place of ending a session
  buys: words("buy", "renew", "upgrade", "additional", "extra", "trial"),
  declines: /^(cancel|no|not|back|return|close|help|why|go back|contact)\b/i,

  // Searching
  words: /key ?word|search (for|terms?|words?|text)|\bwords?\b|\b(free|full) text\b|query|find|looking for/i,
  // What a search asks for in fields of their own
  facts: words("judges?", "party", "parties", "petitioner", "respondent", "counsel", "advocate", "author", "name",
    "bench", "court", "acts?", "section", "citation", "title", "heading", "number", "no", "date", "page", "e-?mail",
    "message", "(this )?(web)?site", "help"),
  // What tells for whom a search is done. Any other word makes it something else, such as "Client privilege".
  billed: new RegExp("^(?=.*\\b(client|matter|project|billing|cost)\\b)([^\\p{L}\\d]*\\b(client|matter|project|" +
    "billing|cost|cent(re|er)|your|the|id|no|number|name|code|ref(erence)?|file|and|or|optional|required)\\b)+" +
    "\\W*$", "iu"),
  modes: {
    allWords: /\ball\b.*\b(words|terms)/i,
    phrase: /phrase/i,
    anyWords: /\b(any|some)\b.*\b(words?|terms?)/i,
    boolean: /boolean|operators|connectors/i,
  },
  // Side by side, less says as much.
  shortModes: {
    allWords: /^\W*(all|and)( of (these|them))?\W*$|\ball appear$/i,
    phrase: /\bexact(ly)?\b/i,
    anyWords: /^\W*(any|or)( of (these|them))?\W*$|\b(one or more|at least one)\b/i,
  },
  everywhere: /^(((de)?select|tick|check|search) )*all( (the )?(databases?|sources?|courts?|collections?))?$/i,
  synonyms: /synonym|\bstem|word (forms|variations|endings)/i,
  year: /\b(years?|yrs?|yyyy)\b/i,
  // "2019", "2019 (12)" or "2010 – 2019"
  years: /^(19|20)\d\d(\W+(to )?(19|20)\d\d)?(\W*\(\d+\))?$/i,
  // "Decided between … and …"
  from: /\b(from|fr|after|since|start|first|between)\b/i,
  to: /\b(to|until|till|before|end|last)\b|^and$/i,
  search: /^((search|find|go|submit|look up)\b|get it$|show (the )?(judge?ments?|cases?|documents?)$)/i,
  seeks: /^(search|find|look up|key ?words?)\b/i,
  citation: /citation|cite|reported (at|in)/i,
  // What brings out the field for one, unlike "Copy citation"
  byCitation: /^((find|search|look ?up|go to|a|by|the) )*citations?( (search|finder|look ?up))?$/i,
  parts: {
    year: /\b(year|yr)\b/i,
    volume: /\bvol(ume|s)?\b/i,
    page: /\b(page|pg|starting)\b/i,
    report: /\b(report(er|s)?|journal|publication|series)\b/i,
  },

  // Results
  noResults: any(
    /\b(no|0|zero) (matching |relevant )?(results?|records?|match(es)?|hits|entries)\b(?! (selected|saved|marked))/,
    /nothing (was |were )?(found|match)|(not|n't) (match|find|return|produce|yield) any(thing)?\b/,
    /^(records?|cases?|documents?) not found\W*$/,
    /^(total|found|results|records|hits)( (found|results|records|hits|documents|judge?ments|cases))* ?[:(] ?0\)?$/,
    /\bof 0$/),
  // Above a list for other words, because nothing has those that were sought
  replaced: /\b(showing|displaying|searched for|here are)\b[^.]{0,80}\binstead\b(?! for)/i,
  // Said in an alert. After any other the list can still come.
  unreadable: any(
    /\b(search|query|expression)\b.{0,20} (can(no|')t|could(n't| not)) be (read|understood|parsed)\b/,
    /\b(can(no|')t|could(n't| not)) (read|understand|parse) (the|this|your) (search|query|expression)\b/,
    /^(error\W+)?(invalid|malformed) (\w+ )?(search|query|expression|syntax)\b|\bsyntax error\b/,
    /\b(missing|unbalanced|unmatched) (\w+ )?(brackets?|parenthes[ie]s|quot(es?|ation marks?))\b/),
  // Beside any number of results it is said of something else, such as a folder.
  noDocuments: any(
    /\b(no|0|zero) (matching |relevant )?(documents?|judge?ments?|cases)\b(?! (selected|saved|marked))/,
    /\bno (data|items?|case) (available|found|to (show|display))\b/),
  // Beside it, "No results" is said of something else, too.
  someResults: /(?<![\d,.])[1-9][\d,]* (results?|records?|hits?)\b(?! ?(\/|per|an?|selected|saved|marked)\b)/i,
  // Other ways to say that there are some, such as "1 result", "120 judgments found", "Total: 120" or "1–25 of 120"
  countOfResults: any(
    new RegExp("^((found|total) )?[1-9][\\d,]* (results?|records?|hits?|match(es)?|entry|entries|items?|documents?|" +
      "judge?ments?|cases?)\\b(?!.{0,4}\\b(per|selected|saved|marked|left|remaining)\\b)"),
    /(?<![\d,.])[1-9][\d,]* (\w+ )?(documents|judge?ments|cases|matches|entries) (\w+ )?found\b/,
    /\b(found|returned):? (?!0)\d|\b(results?|hits|records|documents|judge?ments|cases)( found)? ?[:(] ?(?!0)\d/,
    /^total\b\D{0,20} (?!0)\d|^all \((?!0)\d/,
    /\b(showing|displaying|results|documents|judge?ments|cases)\b.{0,20}\bof (?!0)\d/,
    /(^(page )?|\d ?(-|–|to) ?)[1-9]\d* of (?!0)\d/),
  busy: any(
    /^(loading|please wait|searching|updating|one moment)\b[^:]{0,30}(…|\.\.\.)$/,
    /^(loading|please wait|searching)\.?$/),
  listing: /^(loading|fetching|finding|getting)\b.{0,15}\b(results|documents|judge?ments|cases)\b|^searching\b/i,
  // Above a list that nobody has searched for
  suggested: any(
    new RegExp("^((my|your|our|the) )?(latest|recent|new|today's|last|popular|trending|featured|recommended|" +
      "suggested|related|similar|landmark)\\b.{0,20}\\b(judge?ments?|cases|decisions|orders|documents)$"),
    /^(most|newly|(you )?(recently|last)) (read|viewed|opened|visited|cited|added|reported)\b.{0,20}$/,
    // "Trending in your firm", "Because you viewed A v. B"
    /^(popular|trending|recommended|suggested|picked) (in|at|for|with|now|today|this|on)\b.{0,20}$/,
    /^(continue|keep|resume) reading$|^(because|since) you( have|'ve)?( recently)? (read|viewed|opened)\b/,
    // "Your colleagues read", "Other members also opened", "Opened by your firm today"
    /^((your|other|our) )?(colleagues|users|members|readers|people)\b.{0,40}\b(read|viewed|opened)$/,
    /^(read|viewed|opened) (by|in) (your|the) (firm|team|office|colleagues|chambers)\b.{0,20}$/,
    /^(the )?(editor|staff)\W{0,2}s?\W{0,2} (choice|picks?|selection)$/,
    /^(other|more)\b.{0,20}\b(of|from|by|on|like) (this|the same)\b.{0,20}$/,
    /^(you|others|people) (may|might)? ?also\b.{0,20}$|^see also$|^judge?ment of the (day|week|month)$/),
  // On a row that the site itself puts there, perhaps beside its title
  sponsored: /^\W*(sponsored|promoted|advertisement)\W*$|^sponsored\b|\bsponsored$/i,
  singled: any(
    /^(featured|recommended|suggested|trending|popular)( (judge?ment|case|for you))?$/,
    /^(editor|staff)\W{0,2}s?\W{0,2} (choice|picks?)$/),
  // Above other cases that stand beside or below a judgement
  around: words("cit(ing|ed)", "similar", "related", "recent", "latest", "new(?! delhi)", "next", "previous", "earlier",
    "later", "subsequent", "more", "others?", "also", "interested", "recommended", "suggested", "popular", "same",
    "follow\\w*"),
  // What sites have there of their own
  bySiteBelow: any(
    /^(\W*\d+ )?((members?|readers?|users?)\W*s? )?comments?( \(?\d+\)?)?\W*$/,
    new RegExp("^((my|your|our|the|private|personal|shared|firm\\W*s) )*(notes|annotations)" +
      "( (of|by|from) (my|your|the) \\w+)?( \\(?\\d+\\)?)?$"),
    /^(from )?((our|the|latest|recent|legal|law|court|top|daily) )*(blog|news|updates|articles|posts)( posts?)?$/,
    /^(subsequent|later|appeal|appellate) (history|treatment)$/),
  several: /\b(judge?ments|cases|decisions|orders|documents)\b/i,
  // In the name of a list for those who hear it
  resultList: /\b(results|hits)\b/i,
  // Above some of the results, as "High Courts", "Criminal (12)" or "March 2019". A court's name can stand there, too.
  group: any(
    /^(\w+ )?(courts|tribunals|commissions)\b/,
    /^(civil|criminal|(non\W?|un)?report(able|ed))( (cases|matters|judge?ments))?( \(?\d+\)?)?$/,
    /^([a-z]+ )?(1[89]|20)\d\d( \(\d+\))?$/),
  // What leads to the judgement itself, where a title leads to its headnote
  fullText: new RegExp("^\\W*((click|go|jump|continue|switch|view|read|open|show|display|see|get|load|expand|here|for|to|" +
    "the|headnotes?|judge?ment)\\b\\W*)*(full|complete|whole) (text|report|judge?ment)\\W*$", "i"),
  // "Read more" leads to the site's news more often.
  rest: /^\W*(continue( reading)?|(show|load|view) (more|all( paragraphs)?|the rest)|read on)\W*$/i,
  // Beside "Headnotes"
  textTab: /^(the |view |read )?(judge?ment|text)( ?(\/|and|&) ?order)?( text)?$/i,
  // "Order" and "Report" can ask for a copy, or complain. "Select" is what usual tables of old sites say.
  selects: /^(select|details|click here)$/i,
  opens: new RegExp("^(?=.)(?!order|report)((click )?(here )?to )?" +
    "((view|read|open|show|see)( (it|this))?( (here|below|now))?\\b ?)?" +
    `(${theText}( (of|in|for) ${theText})*)?( ?(opens )?(in )?(an? )?(new|separate|another) (window|tab))?$`, "i"),
  // The head of a column with other things of a case, each perhaps with "View"
  otherThings: /\b(cop(y|ies)|notes?|headnotes?|pages?|pdf|print|download)\b/i,
  // With the name of the case behind it
  opensNamed: /^((click )?(here )?to )?(view|read|open|show|see|(full|complete|whole) (text|judge?ment|report)) /i,
  within: /(within|in|among|inside|these|search) (the |these |your |all )?results/i,
  more: any(
    /^((load|show|see|view|get)\b.{0,15}\bmore|more)\b.{0,3}(\d|results|judge?ments|cases|documents|$)/,
    /^(load|show|see|view|get)\b(?!.*\bnext\b).*\bresults$/),
  next: /^next\b|\bnext\b.{0,10}\b(results|judge?ments|cases|documents|page)\b/i,
  nextPage: /^\W*next page\W*$/i,
  backToResults: /back to (the )?(search )?(results?|list)\b/i,
  // What shows the list again, where judgements have tabs beside it
  listTab: /^(search )?(results?|hits)( list)?( \(\d+\))?$/i,
  closes: /^close( (the )?(judge?ment|document|reader))?$/i,
  filters: /^(filter|refine|narrow)/i,
  // Beside filters of which only one can be on
  noFilter: /^(all|any)\b/i,
  sendWithin: /^(search|find|go|submit|apply|refine)\b/i,
  // Above what the person has saved or follows, which can look like filters
  ownLists: any(
    /^((my|your|our) )?(saved|recent|previous|past|earlier|last|shared) (searches|queries|filters)\b/,
    /^(my|your|our) (searches|queries|alerts)\b|^((search )?history|alerts)$/,
    /\b(you|I|we) follow\b|\b(sent|e-?mailed) to you\b|\b(e-?mail|notify|alert) (you|me)\b/),
  apply: any(
    /^apply( (the |these |your |all )?(filters?|changes|selection))?$/,
    /^(update|refine|narrow|filter|show)( (results|search))?$/),
  go: /^(go|ok|done|submit|sort)$/i,
  // Not "Order now"
  sort: /^(sort|arrange)\b|\b(sort(ed)?|order(ed)?)( results)? by\b/i,
  orders: {
    relevance: /relevan|best match/i,
    heading: /title|heading/i,
    partyName: /part(y|ies)|case name/i,
    courtName: /court/i,
    chronological: /date|chronolog|newest|oldest|latest|recent|year/i,
    coram: /bench|coram|judges/i,
  },
  directions: {
    Asc: /\basc|\ba\b.{1,4}\bz\b|↑|▲/i,
    Desc: /\bdesc|\bz\b.{1,4}\ba\b|↓|▼/i,
    // "New to old" begins with the latest.
    Oldest: /^(?!.*\bnew.*\bold).*\bold|earliest|\basc|↑|▲/i,
    Latest: /^(?!.*\bold.*\bnew).*\bnew|latest|recent|\bdesc|↓|▼/i,
    Smallest: /small|fewest|low.*high|\basc|↑|▲/i,
    Largest: /large|big|most|high.*low|\bdesc|↓|▼/i,
  },

  // Documents
  // Not the "V." in "K. V. Rao v. State"
  between: / -?(?:v|(?<!(?<!\S)\p{L}\.? )V)(?:\/?[sS]|ersus|ERSUS)?[.-]*(?= )/u,
  address: /(?<!\S)(m\/s|messrs|mrs?|ms|smt|shri|sri|dr|prof|justice)\b\.?/gi,
  // "… & Ors.", "… (Dead) by LRs", "…, In re"
  besideParty: /[,(&]|\b(and|by|through|thr|rep)\b/i,
  // "V (2019) CPJ 12" is the fifth volume.
  parties: any(
    // "Mr. V. Rao" is a lawyer.
    /(?<!(^|\s)(mr|mrs|ms|shri|sri|smt|dr)\.?)(?<=\S)\s+-?v(\/?s|ersus)?[.-]?\s+(?!\(\d{4}\))\S/,
    /^(\d+[.)] )?(in )?re\b[:,]? \S|\S, in re\b|^in the (goods|estate) of \S/,
    /^((\w+ ){0,2}court on its own motion\W*(\w+\W*){0,2}|suo mot[uo]\W*)$/),
  // What a page calls the parties, or a book puts before them
  named: new RegExp("^((case|parties|title)( (name|title|details))?\\s*[:–—-]\\W*|\\w{2,9}: |full text( of)?\\W+|" +
    "((here|below) is |read )?the (order|judge?ment) in |\\d+\\.\\d+ )", "i"),
  // What leads from an article to the judgement that it prints
  announces: /\b(text|order|judge?ment|ruling)\b.*\b(in|of)\b|^the case( is|,) /i,
  // What old tables have for "as above"
  ditto: /^\W*(-?do-?|ditto|same|as above|["”″])\W*$/i,
  bench: /^(before|bench|coram|present|(the )?hon\W?ble|justice)\b/i,
  // Not the fifth item of a list
  versus: /^(?!\W*v\))[^\p{L}\p{N}]*v(\/?s|ersus)?[^\p{L}\p{N}]*$/iu,
  // What is no party above "versus"
  caption: any(
    /\b(court|tribunal|commission|jurisdiction)\b/,
    /^\W*((non\W*)?reportable|coram|quorum|bench|before|present|in the matter)\b/),
  // As in "… Petitioner/Accused No.2", but not the lawyer "for the appellant"
  role: new RegExp("[\\s,.…_(—–-]*(?<!\\bfor (the )?)\\b((appellant|petitioner|respondent|plaintiff|defendant|" +
    "(non-)?applicant|accused|claimant|complainant|informant|revisionist|opp(osite|\\.) part(y|ie)|" +
    "opponent|(financial|operational) creditor|corporate debtor)(s|\\(s\\)|/s)?( no\\.? ?\\d+)?\\W*)+$", "i"),
  // What stands below a party's name, as in "S/o Dev Singh", "Aged 41 years" and "12, Mill Road"
  residence: any(
    /^(\d+[,/-]|[a-z]\/ ?(o|at)\b|(aged?|(son|wife|daughter|widow) of|resid(ing|ent)|no|village(?! panchayat))\b)/,
    // Not "Flat Owners Association"
    /^(plot|flat|house) (no\b|\S{0,3}\d)/,
    /^(represented by|through:?( (its|the))?|reg(d|n|istration)?\.? no|having)\b/,
    /^an? (\w+ ){0,2}(company|society|firm|(trade )?union)\b/),
  // "Regd. No. 1123/1998" and "registered under Act XXI of 1860" tell of a party, not of its case.
  // "Registration No. O.A. 212 of 1987" does.
  registration: /\breg(d|n|istered|istration|\.? no)\b(?!\.?( no\.?)? ?[oct]\.? ?[ac]\b)/i,
  // What leads from a case to others, as in "Overruled by (2005) 1 SCC 1". "|" stands for a citation.
  otherCases: new RegExp(
    "\\b((overrul|revers|affirm|approv|disapprov|follow|distinguish|explain|consider|doubt|dissent)[a-z]*|" +
    "appl(ied|ying)|rel(ied|ying)|referred|quot(ed|ing)|cit(ed|ing)(?! as)|(up)?held|set aside|see|cf|contra)\\b" +
    "(?=[^·•;]*\\||( also| up)* ?(by|in|on|to|with|from)\\b|\\W*$)|\\b(from|against|arising|impugned)\\b", "i"),
  // What an article calls any court, and what only sounds like one
  anyCourt: /^(the )?(high|apex|trial|lower|district|civil|advocate|full) (court|commission)$/i,
  noCourt: /\b(texts?|judge?ments?|orders?|cases?|reports?|courts)\b|^(about|of|our|this|notice)\b/i,
  // What speaks of the judgement under appeal
  courtBelow: /\b(below|appeal(ed)?|impugned|lower)\b/i,
  // What can stand beside a citation or a day that is the case's own
  factsName: new RegExp("\\b(the|of|in|on|at|as|and|now|later|since|dated?|day|decided|delivered|pronounced|(re)?printed|" +
    "reported|cited|source|citation)\\b", "gi"),
  // Where another fact begins in a line
  factsLabel: /(?<!\S)(?=(?:court|bench|(?:neutral )?citation|date(?: of \w+)?|decided(?: on)?|case no\.?|coram) ?: )/i,
  // What can stand before the name of a court
  inThe: /^\W*((in|before|by)|(judge?ments?|orders?|decisions?)( ?\/ ?(judge?ments?|orders?))? of) the /i,
  leadsOn: /(\b(by|in|on|to|with|from|also)( the)?|:)\W*$/i,
  court: any(
    /\bcourt\b(?! (name|no|date|fees?|made|passed|delivered|on)\b)/,
    /\b(tribunal|commission|board|authority|privy council|house of lords)\b/,
    // "ITAT, Rajkot Bench"
    /\b(itat|ce[gs]t?at|ncla?t)\b.*\bbench\b|^(itat|ce[gs]t?at|ncla?t),? [a-z]+$/),
  // In "A v. B (Gujarat High Court)"
  courtBehind: /\s*\([^()]*\b(court|tribunal)\b[^()]*\)\W*$/i,
  caseNumber: any(
    /\b(appeal|petition|suit|application|case|reference|decision|writ|slp|w\.?p\.?)\b.*\bno\b.*\d/,
    /\bno\.?\s*\d+.*\bof\s+\d{4}/,
    // "W.P.(C) 10233/2019", "CWP-123-2019", but not "12/03/2019"
    /((?<![\d/])\d{1,6}\/|[a-z]-\d{1,6}-)(1[89]|20)\d\d\b/),
  judgement: /^(judge?ment|order|decision|ruling|case law)s?\b/i,
  otherKind: any(
    /^(article|act|statute|rule|notification|circular|bill|treaty)s?\b/,
    /^(commentary|journal|editorial|news|note|book|form)s?\b/,
    /^case (note|comment)s?\b/),
  caseNote: /^case notes?\W*$/i,
  // The title of what somebody has written about a case
  aboutCase: /(^|[:–—-] )((a|the|some|case) )?(comment(ary|s)?|notes?|analysis|reflections) on |^(case )?summary( of)?: /i,
  law: /^(act|statute|rule|notification|circular|bill|treaty|form)s?$/i,
  labels: {
    documentId: /^(doc(ument)?\.?\s*(id|no|number|identifier)|doi|id)\b\.?/i,
    citation: /^(equivalent |parallel |neutral )?(citations?( number)?|(cited?|reported) (as|in|at)|source)\b/i,
    court: /^(name of (the )?)?(court|forum)( name)?\b/i,
    kind: /^((kind|type)( of document)?|document (type|kind)|category)\b/i,
    caseNumber: /^(case|appeal|petition)\s*(no|number)s?\b\.?/i,
  },
  // What tells a person from others of the name
  person: /[\s,(]+aged?( about)? \d.*$/i,
  // Below the names of lawyers
  appears: new RegExp("\\bfor (the )?(\\w+ )?" +
    "(appellant|petitioner|respondent|plaintiff|defendant|applicant|state|intervener)s?\\W*$", "i"),
  // What a date stands for is said before it.
  day: /\b(on|dated?)\W*$/i,
  // The name of a line that tells of the judgement under appeal. "from" is cut off.
  below: any(
    /^(on )?appeal( (from|against))?\W*$|^(lower|trial) court\W*$/,
    /\b(below|under appeal|(earlier|prior|previous) history)\W*$/),
  decided: /pronounce|deliver|deci[ds]|judge?ment|\bdate/i,
  // Before the day at the end of a judgement
  pronounced: /\b(pronounced|delivered)\b[^.]*$/i,
  // Before the citation of the judgement itself, beside its text
  reportedAs: any(
    /\b(reported|printed)\b(.{0,30}\b(as|in|at|also))?\W*$/,
    /\bcited?\b(.{0,30}\b(as|at))?\W*$|\b(reference|citation|journal)( is)?\W*$/),
  notDecided: any(
    /\b((updat|add|post|publish|print|join)ed|publish date|download|next date|by)\b/,
    /\b(earlier|prior|previous|subsequent) history\b|\b(below|under appeal)\b/,
    /reserv|\bhear(?!\w* (and|&) (decid|judg|order))|argu|\bfil(ed|ing)|institut|admitted|\b(replied|received|registered)\b/,
    /impugned|upload|modified|overrul|revers|(lower|trial) court|\b(report|letter|notice|notification)s? dated/),
  // Words that stand beside facts; several others make a sentence.
  beside: any(
    /^(of|the|and|on|in|at|by|for|to|as|nos?|with|others?)$/,
    /^(dated?|decided|reported|delivered|pronounced|reserved|citations?)$/),
  // A heading may go on after the name of a section. A line that is no heading is one only if it says no more.
  sections: [
    ["headnote", /^head ?notes?\b/i],
    ["digest_note", /^digest( notes?)?\b/i],
    ["excerpt", /^(excerpts?|extracts?|matching (passages|paragraphs))\b/i],
    ["other", any(
      /^(related|similar|citing|cited|other) (cases|documents|judge?ments|articles)\b/,
      /^(cases|authorities|judge?ments) (referred|cited|relied)( (up)?on| to)?\b( ?:? chronological paras)?/,
      /^(list|table|index) of (cases|authorities|judge?ments|citations)( (cited|referred to|relied (up)?on))?\b/,
      // Reports go on with "cited on page(s)".
      /^(chronological|alphabetical) (list|table|index) of (cases|authorities|judge?ments|citations)\b.*/,
      /^(petitioner|respondent|appellant|applicant|prosecution|defence)\W*s?\W*s? (exhibits|annexures)\b/,
      // Whom the Madras High Court sends a copy
      /^to$/,
      /^(cited (by|in)|references|footnotes|see also)\b/)],
    ["judgment", any(
      /^((the|full|complete|oral|common|final|dissenting|concurring) )*(text|judge?ment|order|opinion)( text)?$/,
      // "C.A.V. Judgment", "Oral Judgment & Order (Per Rao, J.)"
      new RegExp("^((c\\.? ?a\\.? ?v\\.?|oral|common|interim|daily) )*(judge?ment|order)" +
        "( ?(and|&|/) ?(judge?ment|order|decree))?( \\(oral\\))?" +
        "([ :,]*\\(?((as )?per|delivered by)\\b[^)]*\\)?)?$"),
      /^(text|judge?ment|order|opinion)( \([^)]+\)| of the \w+)$/,
      /^(o r a l )?(j u d g (e )?m e n t|o r d e r)( \(oral\))?$|^(p\. ?c|(per|by the) (court|bench))$/)],
  ],
  // Reports print headnotes without a heading, as "Property — Lease — Trees — Held, … (Paras 2 and 3)".
  headnote: /\(Paras? \d[^)]*\)\W*$/,
  catchwords: /^(\P{Ll}[^—–]{1,70} [—–-] ){3}/u,
  // How sections of an Act begin, such as "Penalty.—Whoever sells…"
  provision: /^[^.:;]{3,90}\. ?[—–-]/,
  exhibits: /\b(exhibits|annexures)\b/i,
  schedule: /^(the )?(\w+ )?(schedule|annexure|appendix)\b.{0,40}$/i,
  // What reporters add below a judgement, as in "† Arising out of SLP (C) No. 2290 of 2009" and "* Ed.: See also…"
  remark: /^([†‡]|\P{L}*Ed\.:)/u,
  // Where a judgement begins without a heading, as with "Rao, J.— Leave granted."
  delivered: any(
    // Not that "of the trial court"
    /^(the )?(judge?ment|order|opinion)s? of (?!the \w+ (court|judge)).{0,60}\b(delivered|pronounced) by\b/,
    // "1918. March 15. The judgment of their Lordships was delivered by", "The following judgments were read."
    new RegExp("^([^.]{1,12}\\. ){0,3}the (following )?judge?ments? (of \\w+ (\\w+ )?)?(was |were )?" +
      "(delivered|pronounced|read)( by\\b|\\W*$)"),
    /^the (judge?ment|opinion) of (the (court|(full )?bench)|their lordships) (is|was) as follows\W*$/,
    /^the following questions? (was|were|is|are) referred\b/,
    /^(upon hearing\b.*|the court) (made|passed|delivered|pronounced) the following\b.{0,20}$/),
  author: new RegExp("^(?!\\(?per\\b)(" +
    "[^—–:]{2,60}(, ?| )(a\\.? ?)?(c\\.? ?)?jj?\\.?(i\\.?)? ?(\\([^)]*\\) ?)?[—–:-]+|" +
    "(lord|sir|mr\\.? justice) [^—–:.]{2,40}(\\. ?[—–-]+|:[—–-]*)) ?\\S.*\\p{Ll}{2}", "iu"),
  // "CHAGLE C.J. This application fails.", as old reports print it
  authorInCapitals: new RegExp("^(?!\\(?(PER|CORAM|BEFORE|Per|Coram|Before)\\b)" +
    // The second is for "C. C. Ghose J. I agree."
    "(\\P{Ll}{0,58}\\p{Lu}{2},? |(\\p{Lu}[\\p{L}.'’]*,? ){1,5})(Ag?\\. ?)?(C\\. ?)?J\\. (?=\\p{Lu})", "u"),
  // The same on a line of its own
  speaker: any(
    /^(\(per: )?[^—–:]{2,60}(, ?| )(a\.? ?)?(c\.? ?)?j(j|\.?i)?\b\.? ?(\([^)]*\))?\W*$/,
    new RegExp("^[^—–:]{2,60}, ?(((judicial|technical|accountant|presiding|senior|vice)[ -])?" +
      "(member|president|chairman)|(acting )?chief justice|[aj]\\.?m)\\b ?(\\([^)]*\\))?\\W*$"),
    /^(per )?(the )?(hon\W?ble )?(mrs?\.? |ms\.? |dr\.? )?(justice|lord|lady) [^—–:]{2,40}\W*$/),
  // Where a judge signs: "(A. RAO, J.)", "………J. (A. RAO)", "[A. Rao] Member (Judicial)", "Sd/- Judge", "(A. RAO)"
  signature: new RegExp("(?<![\\p{L}'’])" +
    "(C\\.? ?J|JJ?|J\\.?M|[AE]\\.?M|J(udge|UDGE)[sS]?|C(hief|HIEF) J(ustice|USTICE)|" +
    "Members?|MEMBERS?|P(resident|RESIDENT)|C(hair|HAIR)(man|person|MAN|PERSON)|Court Masters?|COURT MASTERS?|" +
    "R(egistrar|EGISTRAR))" +
    "(, [^.,]{3,40}|, (\\p{Lu}\\.){2,5})?[^\\p{L}\\p{N}]*([([][^)\\]]*[)\\]]\\W*)*$|" +
    "^Order Date\\b|^\\W*\\((\\P{Ll}{5,60}|[^)]*\\bJustice [^)]{3,40})\\)\\W*$", "u"),
  // Words for a case, its parties and its judges that no site needs for itself
  ofCase: any(
    /\b(appeal|petition|prayer|suit|revision|decree|conviction|lordship)s?\b/,
    /\b(appellant|petitioner|respondent|plaintiff|defendant|assessee|applicant|complainant|claimant)s?\b/,
    /\b(accused|prisoner|deceased|prosecution|counsel|learned|rule|interim|costs|disposed of)\b/,
    /\bthis (hon\W?ble )?(court|tribunal|commission|bench)\b/),
  namedFirst: /^(?!(The )?(Court|Witness|Counsel|Question|Answer|Judge)\b)\p{Lu}[\p{L}'’ ]{2,30}: \p{Lu}/u,
  // What only a site says between and below the paragraphs of a court
  bySite: /^\W*(advertisement|sponsored|promoted|disclaimer)(\W*$|[.:])/i,
  // What a site, its editors or its readers put between paragraphs, and what one does with such a note
  noted: new RegExp("^\\W*(notes? (by|from)\\b|(also|must) read\\b|(photo|image|picture|watch):|" +
    "(our|my) (view|comment|note|remark)s?[.:]|ed\\.|" +
    "(editor\\W*s|editorial) (note|comment)\\b|ai summary\\b|" +
    "(summary|tip|result of the case):|in (simple|plain) (words|terms|language|english):|" +
    "(cited|similar|related) (passage|paragraph)s?\\b)", "i"),
  // Who made a picture or a note, and where a copy comes from
  credits: any(
    /(^|[.!?] )(photo|photograph|drawing|illustration|picture|image|cartoon)( credit)?( by|:) (?!ex)[^.]{2,40}$/,
    /^\W*(additional reporting by|with inputs from) |\badditional reporting by \S+ [^\s.]+\W*$/,
    /^\W*downloaded (on|from)\b.{0,40}(\d{4}\b|\bcopy\b)/,
    /^\W*\[.*[-–—] ?(ed|[a-z]\.[a-z])\W*$/,
    /^\W*from the (final |impugned )?(judge?ment|order|decree)\b.{0,30} dated\b[^.]*\b(court|tribunal)\b[^.]* in \S+ .*\d$/),
  // What a site puts beside a paragraph or a case's name in it
  badge: new RegExp("^\\W*(cited in \\d{1,3}|(cited|followed|applied|distinguished|considered|overruled) (in|by) " +
    "\\d{1,3} (cases?|judge?ments?|times?))\\W*$", "i"),
  // What only those say who want something of the reader. Courts have a view, too, and speak of shares and sites.
  offers: any(
    words("subscri(be|bers?|ption)s?", "sign (up|in)", "log ?in", "click(ed)?", "downloads?", "newsletter", "website",
      "uploaded", "(read|see|view) (more|also|all)", "also read", "app(?!\\.)", "online", "readers?", "editors?", "ads?",
      "advertisements?", "sponsored"),
    new RegExp("(^|[.!?:] )(join|try|buy|share|view|start|get|post|write|ask|call|order|see|follow|save) " +
      "(our|us|the|this|your|an?|now|\\d)\\b")),
  // What people speak of on the web, and courts seldom
  web: new RegExp("\\b(comments?|feedback|updated|viewed|copyrights?|public domain|headnotes?|disclaimers?|tags?|" +
    "posted|(web|this )(site|page)s?|webmaster|newsletters?|blog\\w*|news|readers?|e?books?|rss|polls?|votes|" +
    "facebook|twitter|whatsapp|telegram|linkedin|instagram|google|internet|cookies?|privacy|users?|followers?|" +
    "powered by|hosted|designed|(maintained|developed) by|pdf|html|downloads?|downloaded|uploaded|scann?ed|" +
    "digiti[sz]ed|typos?|subscri\\w+|digest|editors?|editorial|archives?|trending|latest|popular|premium|" +
    "(photo(graph)?|image|picture|video)s?:|advertis\\w+|ads|sponsored|login|print(er)?[- ]friendly|printable|" +
    "(due|every|utmost|all) care|mistakes?|(errors?|inaccurac(y|ies)) (and|or) omissions?|publications?|" +
    "publishers?|databases?|volunteers?|webinars?|links?|please|top|detected automatically)\\b", "gi"),
  // What sites call the parts of a page that are their own, as in class="comment-list"
  asides: new RegExp("(^|[\\s_-])(comments?|ads?|advert\\w*|promos?|offers?|sponsor(ed)?|related|shar(e|ing)|social|" +
    "(fig)?caption|side(bar)?|widgets?|newsletter|foot(er)?|nav(bar)?|menu|(bread)?crumbs?|tool(s|bar)?|" +
    "annotations?|(ed|editor|foot|head|side)?notes?|editor\\w*|tags?|tips?|pop(up|over)|banner|cookies?|ratings?|" +
    "polls?|repl(y|ies)|byline|summary|digest|gist|synopsis|stamp|watermark|margin|trending|copyright|" +
    "disclaimer|profile)(?![a-z])", "i"),
  // As courts write, and whoever tells of them seldom
  formal: words("shall", "whether", "entitled", "submissions?", "opinion", "costs", "accordingly", "hereinafter",
    "(there|here)(by|of|in|to|under|with)", "aforesaid", "upon", "cannot", "interfere", "set aside",
    "within \\w+ (weeks|months|days)", "let (an?|the)", "list(ed)? (on|for)",
    "be (\\w+ )?(uploaded|sent|placed|issued|supplied|communicated|forwarded|listed|given|handed over)",
    "(is|are|stands?) (\\w+ )?(allowed|dismissed|refused|granted|quashed|closed|decreed|affirmed|confirmed|disposed)"),
  // As nobody writes who gives judgement
  casual: new RegExp("\\b(\\w+n['’]t|(it|that|what|here|there|let)['’]s|(i|we|they|he|she)['’](ll|ve|re|d|m))\\b|" +
    "[!?]{2}|\\p{L}!|\\b(pls|thanks?|hi|hello|hey|folks|oops|ok|sir|madam|friends)\\b(?=[,.! ])", "iu"),
  // What stands between the parts of a tool bar
  separators: /[|»«·•›‹→←↑↓↩▾▸▼►☆★♥♡✓✔©]|\p{Extended_Pictographic}|-{4}|_{4}|\*{4}|={4}/u,
  // Not "in 1988.In the suit"
  webAddress: /https?:|www\.|\w@\w|\b[a-z][\w-]+\.(com|in|org|net|example|gov)\b|©/,
  timeAgo: any(
    /\b(\d+|an?|one|two|three) (min(ute)?s?|hours?|days?|weeks?|months?|years?) ago\b/,
    /\b\d{1,2}[:.]\d\d ?([ap]\.?m\b|hrs|IST)/),
  changesNote: any(
    /^((reply|resolve|edit|delete|remove|hide|report)( (this )?(note|comment))?\W*)+$/,
    // In an offer
    /^(try|start|buy|subscribe|upgrade|register|join|know|learn)\b.{0,20}$/),
  // Not the first to speak
  joining: /\bI (\w+ )?(agree|concur|differ|regret)\b|\bmy (lord|learned) (the )?(brother|sister|chief)\b/i,
  opening: any(
    // "ORDER :— The petitioner drove.", "[Order per: A. Rao, Member]. - Heard."
    /^(judge?ment|order|the court|\[order per\b[^\]]{0,60}\]) ?[.:][ —–-]*\S+ .*[^ :]{2}\.$/,
    /^[^—–:]{3,60}[.,] my lords, /),
  // What unfolds the end of a paragraph
  unfold: any(
    /^\W*((read|show|see|view) (more|on|all|the rest)|more|expand|continue( reading)?)\W*$/,
    /^\W*((read|show|see|view) )?(the )?(full|whole|complete) (text|paragraph|judge?ment|order)\W*$/),
  fold: /^\W*(read|show|see|view) less\W*$/i,
  // What stands before a number that is no page's, as in "sections 354 and 355"
  numberLed: new RegExp("(\\b(sections?|secs?|ss?|articles?|arts?|rules?|orders?|clauses?|cls?|nos?|paras?|pages?|pp?|rs|" +
    "and|or|to|at|on|from|see|vide|of|in)|[\\d,/(-])\\W*$", "i"),
  // How a letter begins and ends
  salutation: /^(dear |respected )?(sirs?|madam|sir\W*madam)\W*$/i,
  farewell: /^(yours|sd)\b/i,
  // As in "s.302"
  countedBefore: /\b(ss?|secs?|arts?|rr?|o|cls?|nos?|paras?|pp?)\.\W*$/i,
  // Before what a sentence speaks of, and so is no mark
  leadsToPage: /\b(at|on|from|see|vide|paras?|paragraphs?)\W*$/i,
  // Where a page of the printed volume begins, or that of a certified copy, as in "RFA 12/2016 Page 1 of 3" or "- 2 -"
  pageMark: any(
    // Each word is about pages, as in "View image 2 of 4 · Folio 211 verso".
    new RegExp("^(?=.*\\b(page|image|leaf|folio)\\b.*\\d)([^\\w\\u00c0-\\u1fff\\u2c00-\\ud7ff]|\\d+[rv]?\\b|" +
      "\\b(page(-[A-Z]{2})?|image|leaf|folio|scan|view|see|show|open|recto|verso|of|no|the|original|print)(?![a-z]))+$"),
    /^\W*view page (image|scan)\W*$|^[-–—] ?\d{1,4} ?[-–—]$/,
    /^(.{2,40}\d( of |\/)\d{4}\W*|.{0,40}\bcourt\b.{0,20} )?page \d+ of \d+\W*$/,
    // What a signature leaves on a page
    /^(digitally signed by|signature not verified|location: high court)\b/),
  // The same in the middle of a line, unless it belongs to a reference
  pageInText: /(?<!\b(at|on|from|see|vide) )\[(page( no\.?)? ?|(p|f|fol)\. ?|\*)\d{1,5}[rv]?\]/gi,
  // "612 THE INDIAN LAW REPORTS [VOL. LIII.", "VOL. LIII.] CALCUTTA SERIES 613"
  volume: new RegExp("^\\d{3,4} [A-Z]{4}.{3,80} v\\. .{3,80} (1[89]|20)\\d\\d$|^\\d{2,4} [^a-z]{8,}\\[VOL\\b[^a-z]*$|" +
    "^(1[89]|20)\\d\\d\\] .{3,80} \\d{2,4}$|^VOL\\b[^a-z]* \\d{2,4}$|" +
    "^\\d{2,4} [^a-z]*\\b(REPORTS?|JOURNAL|SERIES|APPEALS|CASES)\\b[^a-z]*[[(][^a-z]*$|" +
    "\\bv\\..*\\([^()]*\\bJJ?\\.\\)\\s*([A-Z]\\w+ )?\\d{2,4}$"),
  notice: any(
    /^(©|copyright (©|\(c\)|\d{4}|scc\b)|subscribe to|please (login|log in|sign in))/,
    /^this (judge?ment|document|copy) is for the (\w+ )?use of\b/),
  // Not in a sentence: whoever lets land can do so with all rights reserved.
  rights: /^copyright\b|\ball rights reserved\b/i,
  partOnly: any(
    /(log ?in|sign ?in|subscribe).{0,20} to (read|view|see) the (full|whole|complete|rest|remaining)/,
    // Not "only a part of the price was paid"
    /^(this is |you see )?(only|just) (a part|an extract|the beginning) of (the|this) (judge?ment|document)\b/,
    /\b(only|just) (a part|an extract|the beginning) is (shown|displayed|available)|^preview only/),

  // Saving a judgement
  saveDocument: /^save (the |this |full |entire |whole )?(document|judge?ment)\b(?!.*\b(to|in)\b)/i,
  // What else can save it, the best first. Any other word makes it something else, such as "Email PDF".
  saves: ["pdf", "download", "print(er|able)?"].map((way) => new RegExp(`^(?=.*\\b${way}\\b)([^\\p{L}\\d]*\\b(` +
    "pdf|adobe|acrobat|download|save|export|make|create|generate|convert|print(er|able)?|friendly|view|open|get|" +
    "click|here|copy|an?|as|to|or|of|in|the|this|full([- ]text)?|entire|whole|complete|document|judge?ment|file|" +
    "format|version|free( of charge)?|included( in your plan)?|no (charge|credits?|units?)|[\\d.]+ ?[km]b)\\b)+" +
    "[^\\p{L}\\d]*$", "iu")),
  price: any(
    new RegExp(money),
    /\b(pay[- ]per|buy|unlock|add to cart)\b|\border (a |certified )*cop(y|ies)\b/,
    charged),
  charged,
  // A part of a line that tells what the case costs, perhaps behind its number in the list, unlike "Fine of Rs 500" and
  // "Rs. 5,000/- costs"
  asksMoney: new RegExp(`^\\W*(\\d+\\W+)?(${bought}\\W+)*(${money}|(costs )?${units}|${extra}|pay[- ]per|buy|unlock|` +
    `add to cart)(\\W+${bought})*\\W*$`, "i"),
  // The head of a column that tells what each case costs, and what it says of those that aren't free
  charges: new RegExp("^(units?|credits?|charges?|chargeable|price|cost|fee|rate|tariff|amount)" +
    "( \\(?(rs\\.?|inr|₹|units?|credits?|required|needed|used)\\)?)?$", "i"),
  paid: new RegExp(`^\\W*(${money}|${sum}(/-)?( \\p{L}{1,7})?|yes|paid|extra)\\W*$`, "iu"),
  // A cell or badge
  sold: /^\W*(paid|premium)\W*$/i,
  legend: new RegExp("^(.*\\b[Mm]arked (with )?(an? )?)?[\"'(]?(?<sign>[*†‡#§★☆]{1,3}|\\p{Lu}{2,6}(?= ?=))[\"')]?" +
    "\\W+(?<meaning>.+)$", "u"),
  // What a site says of all judgements, and not of their copies, beside a price
  opensEach: new RegExp("^(?!.*\\b(pdfs?|downloads?|prints?|printing|cop(y|ies)|e-?mail|sms|alerts?|books?|" +
    "non.?(subscribers?|members?))\\b).*(\\b(judge?ments|cases|documents)\\b.*\\beach\\b|" +
    `\\b(each|every|any|per|opening|viewing|reading|(open|view|read)(ing|ed)?)( \\w+){0,3} ${theText}\\b|` +
    "\\b(judge?ments|cases|documents) (opened|viewed|read)\\b|\\bfull text views?\\b|" +
    `[=/] ?(1 )?(view|${theText})\\b|\\bper view\\b|\\b${theText} (view|access)\\b|` +
    "\\b(not in|outside|beyond) (your|the) (plan|subscription)\\b)", "i"),
  sum: new RegExp(`^\\W*${money}\\W*$`, "i"),
  // What is left to the person isn't taken.
  balance: new RegExp(`\\b(you have|balance|${counted} ${left})\\W*((rs|inr)\\W*)?${sum}( ${counted})?|` +
    `\\b(${sum}|one|two|three|four|five|six|ten) ${counted} ${left}\\b(?!\\W{1,3}\\d)`, "gi"),
  here: /\b(this|my) (computer|device)\b/i,
  extras: /\be-?mail|\bsend\b|\bpost\b|\bshare\b.*\bwith\b|\b(add|keep|save)\b.*\b(folder|matter|library)\b/i,
  preparing: /^(preparing|creating|generating)\b.{0,30}\b(pdf|file|document|copy)\b/i,
  // In what such a tool opens. Elsewhere it can mean a folder.
  saveThere: /^(save|export)( (the |this )?(file|copy|document|judge?ment))?$|\.pdf$/i,
  tools: any(
    /^((document|more|save|export) )*(tools|options|actions|menu|export)\W*$/,
    /^(share|save|print) (or|and|&|\/) (share|save|print)\W*$/),
  fullScreen: /full ?screen/i,
  newWindow: /^(open |view )?(it |this )?(in )?(a )?(new|separate|another) (window|tab)$/i,
  // What links say for those who don't see it
  opensWindow: /(?<=[\p{L}\d])\W+opens in (a )?(new|separate|another) (window|tab)\W*$/iu,
  truePrint: /true ?print/i,
  // What chooses it. Any other word makes it something else, such as "Request TruePrint".
  choosesTruePrint: new RegExp("^(?=.*true ?print)([^\\p{L}\\d]*\\b(true ?print|yes|ok|print|save|view|open|get|" +
    "download|choose|select|use|continue|proceed|confirm|go|click|here|as|an?|in|with|to|the|this|full|whole|" +
    "complete|entire|judge?ment|document|pdf|pages?|format|version|copy)\\b)+[^\\p{L}\\d]*$", "iu"),
  allPages: /^(all|every|full|entire|whole|complete)\b/i,
  // "Page 1 of 12", but not "Page: 514" of the printed volume
  pages: [/(\d[\d,]*)\s*(?:pages?|pp)\b/i, /\bpage(?:\(?s\b.*?|\b.*?\d ?(?:of|to|[-–—]) ?)(\d[\d,]*)\D*$/i],
  pageRange: /\bpages?\b/i,
  // Any other word makes it something else, such as "Save to matter".
  save: new RegExp("^\\W*save([^\\p{L}\\d]+(as|to|on|an?|the|this|my|your|and|now|selected|all|full|whole|complete|" +
    "entire|pdf|adobe|file|document|judge?ment|copy|pages?|true ?print|format|disk|computer|device|download|print|" +
    "close))*[^\\p{L}\\d]*$", "iu"),
  confirm: /^(yes|ok|confirm|continue|proceed|i (agree|confirm)|save|print)\b/i,
  goOn: /^(confirm|continue|proceed)( to (print|save|download))?\W*$/i,
  nextStep: /^next( step)?\W*$/i,
  // Where somebody else is asked for a PDF, or gets it, too
  ofColleagues: any(
    both(words("reached", "exceeded", "exhausted", "used (up|all)", "approv(al|ed)"),
      words("limit", "quota", "allowance", "downloads", "prints", "pdfs", "copies")),
    /\bcolleagues\b/),
  notSaved: any(
    /\b(pdf|document|file|download)\b.{0,40}\b((could|can) ?not|couldn't|can't|not available|failed)\b/,
    /\b(unable|(could|can) ?not|couldn't|can't|failed|error)\b.{0,40}\b(pdf|document|file|download)\b/),
};
