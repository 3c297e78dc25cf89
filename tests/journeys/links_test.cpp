#include "journeys/journey.h"

using namespace velmor::test;

namespace {

class Links : public Journey {};

}  // namespace

TEST_F(Links, ReachThePageWhetherTheProgramRunsHidesOrIsStartedByThem) {
  start();
  signIn("ada@example.test");
  reads("Ada Lovelace");
  start("velmorlaw://library/running");
  reads("/library/running");

  closeWindow();
  start("https://app.velmor.test/library/hidden?tab=notes");
  reads("/library/hidden?tab=notes");

  quit();
  start("velmorlaw://library/first");
  reads("/library/first");

  quit();
  const auto transit = data.path() / "program" / "transit";
  std::filesystem::remove_all(transit);
  std::ofstream(transit).put('x');
  start("velmorlaw://library/delayed");
  std::filesystem::remove(transit);
  press("Retry");
  sees("File");  // In the main window, which comes in place of this one.
  reads("/library/delayed");
}
