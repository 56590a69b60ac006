// What the header of a mail, or of one of its parts, says about the body behind it.
#pragma once

#include <string>
#include <string_view>

namespace tools {

// The encoding of the body, from the field Content-Transfer-Encoding.
enum class Transfer { Plain, Base64, QuotedPrintable, Uuencode };

class MailHeader {
 public:
  static bool Begins(std::string_view line);  // whether the line is a header field that this class reads

  // Call Take for each line, then End: only then are the values below complete.
  void Take(std::string_view line);
  void End();

  const std::string& Type() const { return type_; }            // "text/plain"; "": none is given
  const std::string& TypeField() const { return typeField_; }  // with its parameters
  const std::string& Boundary() const { return boundary_; }    // of a multipart
  const std::string& Name() const { return fileName_.empty() ? typeName_ : fileName_; }  // bytes, any charset
  Transfer HowSent() const { return transfer_; }
  bool HasFile() const { return described_; }  // the body is an attachment, or a text that should be saved

 private:
  void TakeField();

  std::string field_;  // the one that is being read, with the lines that continue it
  std::string type_, typeField_, boundary_, typeName_, fileName_;
  Transfer transfer_ = Transfer::Plain;
  bool described_ = false;
};

}  // namespace tools
