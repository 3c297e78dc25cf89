/*
 * Checks that plain structs are written to JSON and read back without conversion code of their
 * own. One sample value, kThing, and its exact text, kText, cover the kinds of field; the tests
 * change one side and see whether the other follows. Dates have two forms: seconds as a number in
 * stored text, and ISO text in the object made for the page.
 */
#include "core/record_json.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/dates.h"

using namespace velmor;
using namespace std::string_literals;

namespace {

enum class Colour { red, green };
// An enum is written by name, and this function supplies the names in the order of the
// enumerators.
constexpr auto namesOf(Colour) { return std::array<std::string_view, 2>{"red", "green"}; }

struct Part {
  std::string name;
  std::int64_t count = 0;
  bool operator==(const Part&) const = default;
};
// The order of the fields matters: jsonText writes keys in this order, and kText is compared
// letter by letter.
struct Thing {
  std::string id;
  std::optional<bool> flag;
  std::vector<Part> parts;
  std::map<std::string, std::set<std::string>> table;
  Colour colour = Colour::red;
  Clock::Date at;
  double weight = 0;
  Json extra;
  bool operator==(const Thing&) const = default;
};

const Thing kThing{.id = "a",
                   .flag = false,
                   .parts = {{"wheel", 4}},
                   .table = {{"row", {"x", "y"}}},
                   .colour = Colour::green,
                   .at = *isoDate("2001-01-01T00:01:00Z"),
                   .weight = 25.5,
                   .extra = {{"any", {1, nullptr}}}};
// Dates count seconds from the start of 2001 in UTC, so 00:01:00 on that day is 60.
constexpr auto kText =
    R"({"id":"a","flag":false,"parts":[{"name":"wheel","count":4}],"table":{"row":["x","y"]},)"
    R"("colour":"green","at":60,"weight":25.5,"extra":{"any":[1,null]}})";

}  // namespace

TEST(RecordJson, WritesAndReadsEveryKindOfField) {
  EXPECT_EQ(jsonText(kThing, DateForm::seconds), kText);
  EXPECT_EQ(fromJson<Thing>(Json::parse(kText)), kThing);
}

TEST(RecordJson, KeepsAnyTextAndFractionsOfSeconds) {
  Thing thing = kThing;
  // The s suffix keeps the text after the zero byte, which a plain C string would cut off.
  thing.id = "a \"quoted\" \\ line\n\0 é"s;
  thing.parts.clear();
  thing.at += std::chrono::milliseconds(250);
  EXPECT_EQ(fromJson<Thing>(parseJson(jsonText(thing, DateForm::seconds))), thing);
  // A lone 0xFF is not UTF-8, so writing must throw.
  thing.id = "\xFF";
  EXPECT_THROW(jsonText(thing, DateForm::seconds), Json::exception);
}

TEST(RecordJson, GivesThePageDatesAsTextAndLeavesAbsentFieldsOut) {
  Thing thing = kThing;
  thing.flag.reset();
  const Json object = encodeJSONObject(thing);
  EXPECT_EQ(object.at("at"), "2001-01-01T00:01:00Z");
  EXPECT_FALSE(object.contains("flag"));
  // A vector becomes a JSON array, which is not an object.
  EXPECT_THROW(encodeJSONObject(thing.parts), OfflineError);
}

// Only an optional field may be null, and unknown keys are ignored, so text from a writer with
// more fields still loads.
TEST(RecordJson, AcceptsNullForAnAbsentFieldAndKeysItDoesNotKnow) {
  Json json = Json::parse(kText);
  json["flag"] = nullptr;
  json["later"] = 1;
  EXPECT_EQ(fromJson<Thing>(json).flag, std::nullopt);
}

TEST(RecordJson, TakesAWholeNumberHoweverItIsWritten) {
  for (const auto* four : {"4.0", "4e0", "0.4E+1"}) {
    Json json = Json::parse(kText);
    // All three spellings parse as floating point numbers equal to 4, and an integer field takes
    // them.
    json["parts"][0]["count"] = Json::parse(four);
    EXPECT_EQ(fromJson<Thing>(json), kThing) << four;
  }
}

TEST(RecordJson, RefusesTheWholeForOneWrongValue) {
  const auto refuses = [](const char* pointer, const Json& value) {
    // Each call starts again from the good text, so only the value under test can cause the
    // refusal.
    Json json = Json::parse(kText);
    json[Json::json_pointer(pointer)] = value;
    EXPECT_THROW(fromJson<Thing>(json), Json::exception) << pointer << ' ' << value;
  };
  refuses("/id", nullptr);
  refuses("/id", 1);
  refuses("/flag", "false");
  // 0x1p63 is 2^63, one more than the largest std::int64_t, and must be refused, not wrapped or
  // clamped.
  for (const double number : {4.5, 0x1p63, -1e300, std::nan("")}) refuses("/parts/0/count", number);
  refuses("/parts/0/count", UINT64_MAX);
  refuses("/parts", Json::object());
  refuses("/table/row", "x");
  refuses("/colour", "Green");
  // Reading takes dates as a number of seconds only, not the text form made for the page.
  refuses("/at", "2001-01-01T00:01:00Z");
  refuses("/at", 1e300);
  refuses("/weight", "25.5");

  Json json = Json::parse(kText);
  // A missing field is an error unless it is optional, so count does not fall back to its default
  // of 0.
  json["parts"][0].erase("count");
  EXPECT_THROW(fromJson<Thing>(json), Json::exception);
}
