/*
 * Checks what a document must look like to be exported and which file name it gets. Content goes
 * in as base64 with a declared MIME type, and must come back unchanged or be refused with an exact
 * reason. Names are cleaned, shortened and given the ending of their type.
 */
#include "content/share_file_policy.h"

#include <gtest/gtest.h>

#include "core/json.h"
#include "core/offline_error.h"
#include "platform/crypto.h"

using namespace velmor;

namespace {

constexpr auto kDocx = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";
constexpr auto kXlsx = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

/// "" for a document that may leave.
std::string refusal(const std::string& data, const std::string& mimeType) {
  try {
    const auto checked = ShareFilePolicy::validate(base64(viewOf(data)), mimeType);
    EXPECT_EQ(textOf(checked.data), data);
    return "";
  } catch (const OfflineError& failure) {
    // Malformed JSON is reported by the parser's own exception, not as an OfflineError, which is
    // why the two are caught separately.
    return failure.text().substr(std::string("The content asset is invalid: ").size());
  } catch (const Json::exception&) {
    return "not JSON";
  }
}

}  // namespace

TEST(ShareFile, LeavesOnlyInTheFormThatItsTypePromises) {
  // This is no real archive: the ZIP signature and the part names in the bytes are enough for the
  // check. The main part must also suit the declared type, so word/document.xml fails as a
  // spreadsheet.
  const std::string zip = "PK\x03\x04 [Content_Types].xml ";
  // Parameters, outer spaces, case and an empty part before the type are tolerated. A line break
  // in the type is refused, with the same message as an oversized export.
  const struct {
    std::string data, mimeType, refusal;
  } rows[] = {
      {"# Draft", "text/markdown", ""},
      {"plain", " Text/Plain ; charset=utf-8", ""},
      {"plain", ";text/plain", ""},
      {"\xFF", "text/csv", "The export is not valid UTF-8 text."},
      {"BEGIN:VCALENDAR END:VCALENDAR", "text/calendar", ""},
      {"BEGIN:VCALENDAR", "text/calendar", "The calendar export is invalid."},
      {"7", "application/json", ""},
      {"{", "application/json", "not JSON"},
      {"%PDF-1.7", "application/pdf", ""},
      {"PDF", "application/pdf", "The PDF export header is invalid."},
      {zip + "word/document.xml", kDocx, ""},
      {zip, kDocx, "The Office export package is invalid."},
      {zip + "word/document.xml", kXlsx, "The Office export package is invalid."},
      {zip + "xl/workbook.xml", kXlsx, ""},
      {"text", "application/msword", "This export format is not supported."},
      {"text", "", "This export format is not supported."},
      {"text", "text/plain\n", "Exports are limited to 16 MB."},
  };
  for (const auto& row : rows) EXPECT_EQ(refusal(row.data, row.mimeType), row.refusal) << row.mimeType;
}

TEST(ShareFile, HasAtMost16MiB) {
  // The limit is 16 × 1024 × 1024 = 16,777,216 bytes of decoded data; one more is refused.
  EXPECT_EQ(refusal(std::string(16'777'216, 'x'), "text/plain"), "");
  EXPECT_EQ(refusal(std::string(16'777'217, 'x'), "text/plain"), "Exports are limited to 16 MB.");
  // The base64 itself is valid for one x, so it is the trailing newline that must be refused.
  EXPECT_THROW(ShareFilePolicy::validate("eA==\n", "text/plain"), OfflineError);
}

TEST(ShareFile, GetsASafeNameWithItsEnding) {
  // A matching ending is recognised in either case and not added twice. The direction override
  // U+202E is replaced, while the joiner U+200D stays because scripts need it. The limit of 180
  // bytes applies before the ending is added. In the last row 179 bytes are followed by a two-byte
  // letter that would reach 181, so the letter is dropped whole and not split.
  const struct {
    std::string suggested, mimeType, name;
  } rows[] = {
      {"a/b:c\\d", "application/pdf", "a_b_c_d.pdf"},
      {"Report.PDF", "application/pdf", "Report.PDF"},
      {"notes.txt", "application/pdf; version=1.7", "notes.txt.pdf"},
      {" .. ", "application/pdf", "Velmor.Law-document.pdf"},
      {"", "image/png", "Velmor.Law-document"},
      {"draft\u202Efdp.exe", "", "draft_fdp.exe"},
      {"\u0915\u094D\u200D\u0937", "text/plain", "\u0915\u094D\u200D\u0937.txt"},
      {std::string(300, 'x'), "text/plain", std::string(180, 'x') + ".txt"},
      {"x" + std::string(178, 'x') + "\u00E9", "", std::string(179, 'x')},
  };
  for (const auto& row : rows) EXPECT_EQ(ShareFilePolicy::fileName(row.suggested, row.mimeType), row.name);
}
