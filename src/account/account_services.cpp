/*
 * Wires the account services together from the program's collaborators. The callbacks refer to the
 * auth service without owning it, so it must outlive them.
 */
#include "account/account_services.h"

namespace velmor {

AccountServices::AccountServices(const Collaborators& with)
    : proofKeys(with.keys.quiet()),
      erasures({.http = with.http,
                .keys = proofKeys,
                .fence = with.fence,
                .clock = with.clock,
                .erase = [&auth = with.auth](std::string ownerId) -> Task<> {
                  co_await auth.eraseAccount(std::move(ownerId));
                }}),
      window({.account = {.http = with.http,
                          .fence = with.fence,
                          .clock = with.clock,
                          .signOut = [&auth = with.auth, closeUnsaved = with.closeUnsaved](
                                         NativeAccountModel::Authorization session) -> Task<> {
                            // Work that could not be closed stops the sign-out before it starts.
                            // The session's own owner and generation are passed on, so the request
                            // names the session it came from.
                            if (!co_await closeUnsaved()) co_return;
                            co_await auth.signOut(false, session.ownerId, session.generation);
                          }},
              .openOutside = with.openOutside}) {}

}  // namespace velmor
