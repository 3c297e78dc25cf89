#pragma once

#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "content/asset_cache.h"
#include "content/asset_opener.h"
#include "content/content_http.h"
#include "content/content_urls.h"
#include "core/json.h"
#include "support/loop.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/temporary_folder.h"
#include "vault/vault_driver.h"

namespace velmor::test {

/// Plays the service: the test says what each request is answered.
class ScriptedTransport : public ContentDownloadTransport {
 public:
  struct Answer {
    std::string body;
    int status = 200;
    std::string type = "application/json";
    std::optional<Completion<>> after = {};  // Comes once this is resolved.
  };

  explicit ScriptedTransport(const TemporaryFolder& folder) : folder_(folder) {}

  std::function<Answer(const HttpRequest&)> answer;
  std::vector<HttpRequest> requests;
  /// Holds all answers back until it is resolved.
  std::optional<Completion<>> gate;

  Task<Download> download(HttpRequest request, std::uint64_t, Progress) override {
    requests.push_back(request);
    if (gate) co_await gate->wait();
    const auto reply = answer(request);
    if (reply.after) co_await reply.after->wait();
    const auto reason = reply.status < 400 ? Bytes() : bytesOf(reply.body);
    const Download download{TransitFile(folder_.path() / "transit", "velmor-download-"),
                            {reply.status, request.url, {{"Content-Type", reply.type}}, reason}};
    folder_.write(download.file.path(), reply.body);
    co_return download;
  }

 private:
  const TemporaryFolder& folder_;
};

/// The content services for "ada", who is signed in, before a played service.
struct ContentWorld {
  ContentWorld() {
    std::filesystem::create_directory(transit);
    signIn("ada");
  }
  void signIn(const std::string& owner) { await(accounts.activateAccount(owner)); }
  OfflineAccount account() const { return accounts.requireAccount(); }
  /// To be called before anything has used the vault.
  void leaveRoomInVault(std::uintmax_t bytes) const {
    const auto others = folder.path() / "vault" / std::string(64, 'a');
    std::filesystem::create_directories(others);
    std::ofstream(others / "documents").put('x');
    std::filesystem::resize_file(others / "documents", (std::uintmax_t{1} << 30) - bytes);
  }
  std::string read(const std::string& url) {
    return std::string(textOf(*await(opener.read(urls.asset(url)))));
  }

  TemporaryFolder folder;
  const std::filesystem::path transit = folder.path() / "transit";
  PlayedClock clock;
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  VaultDriver saved{folder.path() / "vault", accounts, folder.path(), clock};
  Isolated<OfflineVault>& vault = saved.vault;
  ScriptedTransport transport{folder};
  ContentHTTP http{{.transport = transport,
                    .accounts = accounts,
                    .idToken = [](bool renew) -> Task<std::string> { co_return renew ? "another" : "token"; },
                    .transitFolder = transit}};
  AssetOpener opener{vault, accounts};
  AssetCache cache{vault, accounts};
  ContentURLRegistry urls{accounts, clock};
};

/// The text of the failure that the task ends in.
template <class T>
std::string failureOf(Task<T> task) {
  try {
    (void)await(std::move(task));
    return "success";
  } catch (const std::exception& failure) {
    return failure.what();
  }
}

}  // namespace velmor::test
