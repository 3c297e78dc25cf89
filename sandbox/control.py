"""What the sandbox answers to requests that go to its port directly instead of through it."""

from research.judgements import truth
from web import Reply, json_reply


def routes(server, people, tokens, documents, cases, research, runs, releases, updates):
    failures, journal = server.failures, server.journal

    def add_failure(request):
        try:
            failures.add(request.json)
        except ValueError as problem:
            return json_reply({"message": str(problem)}, 400)
        return Reply(204)

    def add_user(request):
        people.add(**request.json)
        return Reply(204)

    def issue_tokens(request):
        return json_reply(tokens.begin(people.find(request.json["email"])))

    def configure_pool(request):
        tokens.configure(**request.json)
        return Reply(204)

    def erase(request):
        people.erase(people.find(request.json["email"]))
        return Reply(204)

    def change(request):
        documents.change(request.json["document"])
        return Reply(204)

    def follow(request):
        cases.follow(request.json["document"], request.json.get("followed", True))
        return Reply(204)

    def switch(subject):
        def handler(request):
            try:
                subject.switch(**request.json)
            except ValueError as problem:
                return json_reply({"message": str(problem)}, 400)
            return Reply(204)
        return handler

    def sign_in_elsewhere(request):
        research.sign_in_elsewhere(request.json["login"])
        return Reply(204)

    def offer(request):
        return json_reply({"releaseId": releases.offer(**request.json)})

    def switch_updates(request):
        updates.switch(**request.json)
        return Reply(204)

    def approve(request):
        updates.approve(request.json)
        return Reply(204)

    def expire_links():
        documents.expire_links()
        releases.expire_links()

    def done(action):
        def handler(_):
            action()
            return Reply(204)
        return handler

    def reset():
        failures.clear()
        journal.clear()
        people.reset()
        expire_links()

    return {
        "GET /health": lambda _: json_reply({"ready": True, "hosts": sorted(server.hosts)}),
        "POST /reset": done(reset),
        "GET /requests": lambda _: json_reply(journal.list()),
        "GET /requests/most": lambda _: json_reply(journal.most()),
        "GET /failures": lambda _: json_reply(failures.list()),
        "POST /failures": add_failure,
        "DELETE /failures": done(failures.clear),
        "GET /mailbox": lambda request: json_reply(people.mailbox(request.query.get("to"))),
        "POST /users": add_user,
        "POST /users/erase": erase,
        "POST /tokens": issue_tokens,
        "POST /pool": configure_pool,
        "POST /sessions/end": done(tokens.end_all),
        "POST /codes/expire": done(people.expire_codes),
        "POST /documents/change": change,
        "POST /subscriptions": follow,
        "POST /links/expire": done(expire_links),
        "POST /releases": offer,
        "GET /updates": lambda _: json_reply(updates.state()),
        "POST /updates": switch_updates,
        "POST /updates/approve": approve,
        "GET /research": lambda _: json_reply(research.switches),
        "POST /research": switch(research),
        "GET /research/reports": lambda _: json_reply(truth()),
        "GET /runs": lambda _: json_reply(runs.list()),
        "GET /runs/service": lambda _: json_reply(runs.switches),
        "POST /runs/service": switch(runs),
        "POST /research/sessions/end": done(research.end_sessions),
        "POST /research/sessions/elsewhere": sign_in_elsewhere,
    }
