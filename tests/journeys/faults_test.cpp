/*
 * Checks that a failed sign-in shows its text and leaves a form that can be used again at once.
 * Faults are planted for a single request to the identity provider, so the attempt after each one
 * gets a real answer.
 */
#include "journeys/journey.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class Faults : public Journey {
 protected:
  /// What the next sign-in gets in place of an answer.
  void next(Json fault) const {
    fault.update({{"at", "*/InitiateAuth"}, {"times", 1}});
    sandbox.ask("POST", "/failures", fault);
  }
};

}  // namespace

TEST_F(Faults, EndWithTheirTextAndTheFormWorksAgainAtOnce) {
  start();
  signIn("grace@example.test", "Wrong-Pass-1");
  sees("The email or password is incorrect.");
  next({{"status", 400}, {"body", {{"__type", "TooManyRequestsException"}, {"message", "Rate exceeded"}}}});
  signIn("grace@example.test");
  sees("Too many attempts. Wait a moment before trying again.");
  next({{"drop", true}});
  // The entries still hold what was typed before, so pressing again is enough.
  press("Sign in");
  sees("Connect to the internet to continue. Previously saved content stays on this device.");
  // An unknown address gets the same text as a wrong password.
  signIn("nobody@firm.test");
  sees("The email or password is incorrect.");

  signIn("grace@example.test");
  sees("Enter the verification code sent to your verified contact address.");
  const auto code = sandbox.codeFor("+15555550100");
  // Always a wrong code: 123456, unless that happens to be the right one, and then 654321.
  type("Verification code", code == "123456" ? "654321" : "123456");
  press("Continue");
  sees("The verification code is incorrect. Please try again.");
  // The code must still be good after one wrong attempt.
  type("Verification code", code);
  press("Continue");
  reads("Signed in");
}

TEST_F(Faults, EndAlsoWhenTheProviderNeverAnswers) {
  start();
  next({{"silence", true}});
  signIn("ada@example.test");
  // Nothing arrives, so the program has to give up by itself before the patience of sees() runs
  // out.
  sees("Connect to the internet to continue. Previously saved content stays on this device.");
  press("Sign in");
  reads("Signed in");
}
