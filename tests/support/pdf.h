#pragma once

#include <string>
#include <vector>

namespace velmor::test {

/// What a document has beside the usual.
struct PdfEntries {
  std::string page, trailer;
  /// The first one is "6 0 R".
  std::vector<std::string> objects;
};

/// A PDF document of one page that says the text.
inline std::string pdfSaying(const std::string& text, const PdfEntries& more = {}) {
  const std::string drawing = "BT /F1 24 Tf 72 700 Td (" + text + ") Tj ET";
  std::vector<std::string> objects = {
      "<</Type /Catalog /Pages 2 0 R>>",
      "<</Type /Pages /Kids [3 0 R] /Count 1>>",
      "<</Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R "
      "/Resources <</Font <</F1 5 0 R>>>> " +
          more.page + ">>",
      "<</Length " + std::to_string(drawing.size()) + ">>\nstream\n" + drawing + "\nendstream",
      "<</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>",
  };
  objects.insert(objects.end(), more.objects.begin(), more.objects.end());

  std::string pdf = "%PDF-1.4\n", places = "0000000000 65535 f \n";
  int number = 0;
  for (const auto& object : objects) {
    auto place = std::to_string(pdf.size());
    places += place.insert(0, 10 - place.size(), '0') + " 00000 n \n";
    pdf += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
  }
  const auto size = std::to_string(objects.size() + 1);
  return pdf + "xref\n0 " + size + "\n" + places + "trailer\n<</Size " + size + " /Root 1 0 R " +
         more.trailer + ">>\nstartxref\n" + std::to_string(pdf.size()) + "\n%%EOF\n";
}

/// The same, filled up to so many bytes, at least a thousand and less than a gigabyte.
inline std::string pdfOfSize(std::size_t size) {
  const auto filled = [](std::size_t length, const std::string& filling) {
    const auto digits = std::to_string(length);
    return pdfSaying("Large", {.objects = {"<</Length " + std::string(9 - digits.size(), ' ') + digits +
                                           ">>\nstream\n" + filling + "\nendstream"}});
  };
  const auto rest = size - filled(0, "").size();
  auto pdf = filled(rest, std::string(rest, 'x'));
  pdf.resize(size, ' ');  // The place of the table takes more digits now.
  return pdf;
}

/// The same behind a password that nobody knows.
inline std::string lockedPdf() {
  const std::string check(32, 'x');
  return pdfSaying("Locked", {.trailer = "/ID [<00><00>] /Encrypt <</Filter /Standard /V 1 /R 2 /P -4 /O (" +
                                         check + ") /U (" + check + ")>>"});
}

/// A document that runs a script in every viewer that makes functions of a font's matrix.
inline std::string pdfTakingOver() {
  const auto stream = [](const std::string& text) {
    return "<</Length " + std::to_string(text.size()) + ">>\nstream\n" + text + "\nendstream";
  };
  return pdfSaying(
      "",
      {.page = "/Contents 6 0 R /Resources <</Font <</F1 7 0 R>>>>",  // In place of the usual.
       .objects = {stream("BT /F1 24 Tf 7 Tr 72 700 Td (H) Tj ET"),
                   "<</Type /Font /Subtype /Type1 /BaseFont /F /FontDescriptor 8 0 R "
                   "/FontMatrix [1 0 0 1 0 (0\\); document.body.id = 'taken' //)]>>",
                   "<</Type /FontDescriptor /FontName /F /Flags 32 /FontBBox [0 0 1 1] /FontFile 9 0 R>>",
                   // The letter H, encrypted as in all fonts of this kind.
                   stream("%! eexec e98d09d72b75c7adf927aae6641d8eb981a49fb36c1d405bcbf792bc31d0c08f8e10bdf"
                          "c055c074c961a92")}});
}

}  // namespace velmor::test
