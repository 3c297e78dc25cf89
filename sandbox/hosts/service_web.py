"""The service's web application, as far as the program opens it."""

from web import page


def routes():
    return {"GET /": lambda _: page("Velmor.Law", "<p>The service's web application stands here.</p>")}
