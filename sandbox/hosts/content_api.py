"""The service's content API."""

from web import generated


def routes():
    return {"GET /mobile/content/sample": lambda request: generated(int(request.query["bytes"]))}
