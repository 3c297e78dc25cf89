"""What the sandbox answers to requests that go to its port directly instead of through it."""

from web import Reply, json_reply


def routes(hosts, failures, journal):
    def add_failure(request):
        try:
            failures.add(request.json)
        except ValueError as problem:
            return json_reply({"message": str(problem)}, 400)
        return Reply(204)

    def done(action):
        def handler(_):
            action()
            return Reply(204)
        return handler

    def reset():
        failures.clear()
        journal.clear()

    return {
        "GET /health": lambda _: json_reply({"ready": True, "hosts": sorted(hosts)}),
        "POST /reset": done(reset),
        "GET /requests": lambda _: json_reply(journal.list()),
        "GET /failures": lambda _: json_reply(failures.list()),
        "POST /failures": add_failure,
        "DELETE /failures": done(failures.clear),
    }
