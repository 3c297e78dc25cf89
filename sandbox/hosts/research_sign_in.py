"""Signing in on the research site. Whoever is not signed in finds this in place of any page."""

from research.names import plain
from web import redirect

FIRST_PAGE = "/Members/Search.aspx"
LOGIN_PAGE = "/login"

HOME = f"""<h1>Every judgment, at hand</h1>
<p>Search the Supreme Court, the High Courts and the tribunals of India.</p>
<p><a class="~button" href="{LOGIN_PAGE}">Log in</a></p>"""

NAME_FORM = """<h1>Log in</h1>
<form>
<label for="~login">Username</label>
<input id="~login" name="~login" autocomplete="username" required>
<button class="~wide">Next</button>
</form>"""

PASSWORD_FORM = """<section class="~way" id="~bypassword" {hidden}>
<h1>Log in</h1>
{fault}
<form method="post">
<input type="hidden" name="~act" value="password">
<label for="~login">Username</label>
<input id="~login" name="~login" autocomplete="username" value="{remembered}" {readonly} required>
<label for="~password">Password</label>
<input id="~password" name="~password" type="password" autocomplete="current-password" required>
<button class="~wide">Log in</button>
</form>
{other}
</section>"""

OTHER_WAY = '<p><button type="button" class="~quiet" aria-controls="~bymobile">Log in with mobile number</button></p>'

REMEMBERED = """<form method="post">
<p>You were last logged in as {login}. To use another account, log out first.</p>
<input type="hidden" name="~act" value="leave">
<button>Log out</button>
</form>"""

MOBILE_FORM = """<section class="~way" id="~bymobile" {hidden}>
<h1>Log in with mobile number</h1>
<form method="post">
<input type="hidden" name="~act" value="mobile">
<label for="~mobile">Mobile number</label>
<input id="~mobile" name="~mobile" type="tel" autocomplete="tel" required>
<button class="~wide">Send code</button>
</form>
<p><button type="button" class="~quiet" aria-controls="~bypassword">Log in with username and password</button></p>
</section>"""

CODE_FORM = """<h1>{title}</h1>
{fault}
<form method="post">
<input type="hidden" name="~act" value="code">
<label for="~code">{label}</label>
<input id="~code" name="~code" inputmode="numeric" autocomplete="one-time-code" required>
<button class="~wide">Verify</button>
</form>"""
CODES = {
    "one-time password": ("One-time password", "Enter the one-time password (OTP) sent to your mobile number"),
    "second factor": ("Two-factor authentication", "Enter the code from your authenticator app"),
    "captcha": ("Security check", "Type the characters that you see in the picture"),
}

CONFLICT = """<h1>Already logged in</h1>
<p>{login} is logged in on another device. An account can have one session at a time.</p>
<form method="post">
<input type="hidden" name="~act" value="takeover">
<button class="~wide">End the other session and continue</button>
</form>"""

START_AGAIN = """<form method="post">
<input type="hidden" name="~act" value="leave">
<button class="~quiet">Cancel</button>
</form>"""


class SignIn:
    def __init__(self, accounts, frame):
        self._accounts = accounts
        self._frame = frame

    def visitor(self, request):
        return self._accounts.visitor(request.cookie("visitor"))

    def page(self, request):
        if self._accounts.design.login_page and request.path != LOGIN_PAGE:
            return self._frame.page("Home", HOME) if request.path == "/" else redirect(LOGIN_PAGE)
        visitor = self.visitor(request)
        fault = visitor.pop("fault", "")
        fault = f'<p role="alert">{plain(fault)}</p>' if fault else ""
        if visitor["step"] in CODES:
            title, label = CODES[visitor["step"]]
            content = CODE_FORM.format(title=title, label=label, fault=fault) + START_AGAIN
        elif visitor["step"] == "conflict":
            content = CONFLICT.format(login=plain(visitor["login"])) + START_AGAIN
        else:
            content = self._forms(request, fault)
        return self._frame.page("Log in", f'<div class="~panel ~narrow">{content}</div>')

    def _forms(self, request, fault):
        switches = self._accounts.switches
        if self._accounts.design.login_page:
            login = self._frame.names.read(request.target.partition("?")[2]).get("login")
            if not login:
                return NAME_FORM
            return PASSWORD_FORM.format(hidden="", fault=fault, remembered=plain(login), readonly="readonly", other="")
        login = plain(switches["remembered"])
        if login:
            return PASSWORD_FORM.format(hidden="", fault=fault, remembered=login, readonly="readonly",
                                        other=REMEMBERED.format(login=login))
        behind = switches["password_form"] == "hidden" and not fault
        return PASSWORD_FORM.format(hidden="hidden" if behind else "", fault=fault, remembered="", readonly="",
                                    other=OTHER_WAY) + MOBILE_FORM.format(hidden="" if behind else "hidden")

    def answer(self, request):
        """Any of the forms; the page that shows next tells how it went."""
        form = self._frame.names.read(request.body.decode())
        visitor = self.visitor(request)
        if form["act"] in ("password", "mobile", "leave"):
            self._accounts.forget(request.cookie("visitor"))
        if form["act"] == "password":
            return self._begin(request, self._accounts.sign_in(form["login"].strip(), form["password"]))
        if form["act"] == "mobile":
            return self._begin(request, self._accounts.refuse("No account has this mobile number."))
        if form["act"] == "leave":
            self._accounts.switch(remembered="")
            return redirect("/")
        if form["act"] == "code" and visitor["step"] in CODES:
            self._accounts.confirm(visitor, form["code"].strip())
        if form["act"] == "takeover" and visitor["step"] == "conflict":
            self._accounts.end_others(visitor)
        return redirect(destination(request, visitor))

    def _begin(self, request, fresh):
        reply = redirect(destination(request, self._accounts.visitor(fresh)))
        reply.headers["Set-Cookie"] = f"visitor={fresh}; Path=/; Max-Age=31536000; Secure; HttpOnly; SameSite=Lax"
        return reply


def destination(request, visitor):
    """The page that was asked for; the home page has nothing for members."""
    return FIRST_PAGE if visitor["step"] in ("in", "captcha") and request.path in ("/", LOGIN_PAGE) else request.target
