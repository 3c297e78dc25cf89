"""The service's web application, as far as the program opens it."""

from web import escape, page, redirect, with_query


def routes():
    return {
        "GET /": lambda _: page("Velmor.Law", "<p>The service's web application stands here.</p>"),
        "GET /mobile/integrations/*": integration_page,
        "POST /mobile/integrations/*": integration_answer,
    }


def integration_page(request):
    """Connects an outside service; any name will do."""
    name = request.path.rpartition("/")[2]
    return page(f"Connect {name}", f"""
<p>Velmor.Law will be able to read your {escape(name)}.</p>
<form method="post">
<button id="connect">Connect</button>
<button id="decline" name="decline" value="yes">Decline</button>
</form>""")


def integration_answer(request):
    if "decline" in request.form:
        return redirect("velmorlaw://integrations/failed")
    name = request.path.rpartition("/")[2]
    return redirect(with_query("velmorlaw://integrations/completed", status="connected", kind=name))
