/*
 * Checks how the state of the form is turned into a prompt and a list of fields, without any
 * widgets or services.
 */
#include "auth/authentication_screen.h"

#include <gtest/gtest.h>

using namespace velmor;
using enum NativeAuthenticationForm::Step;

TEST(AuthenticationScreen, SaysWhereTheCodeOfAChallengeComesFrom) {
  NativeAuthenticationForm form{.step = challenge,
                                .challenge = NativeAuthChallenge{.name = "SOFTWARE_TOKEN_MFA"}};
  EXPECT_EQ(authenticationScreen(form).prompt, "Enter the code from your authenticator app.");
  form.challenge->name = "SMS_MFA";
  const auto* sent = "Enter the verification code sent to your verified contact address.";
  EXPECT_EQ(authenticationScreen(form).prompt, sent);
  form.challenge.reset();
  // With no challenge at all the prompt is the same as for a code sent by message.
  EXPECT_EQ(authenticationScreen(form).prompt, sent);
}

TEST(AuthenticationScreen, HasAFieldForEachRequiredAttribute) {
  NativeAuthenticationForm form{
      .step = newPassword,
      .challenge = NativeAuthChallenge{.requiredAttributes = {"given_name", "phone_number"}}};
  const auto fields = authenticationScreen(form).fields;
  // Two fields of the step itself come first, so the two attributes make four and stand at 2 and 3
  // in the order required.
  ASSERT_EQ(fields.size(), 4U);
  EXPECT_EQ(fields[2].label, "Given Name");
  EXPECT_EQ(fields[3].label, "Phone Number");
  EXPECT_EQ(fields[3].placeholder, "phone_number");
  // textIn() gives a reference into the form, so the assignment is stored under the attribute's
  // raw name and not under its label.
  fields[3].textIn(form) = "1234";
  EXPECT_EQ(form.requiredAttributes.at("phone_number"), "1234");
}
