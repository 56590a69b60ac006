#include "panels/model/file_item.h"

namespace {

// Where the extension's dot stands in the name, or the name's length.
std::size_t ExtensionDot(const FileData& item) {
  const std::string& name = item.Name;
  if (item.IsDir()) return name.size();
  std::size_t dot = name.rfind('.');
  if (dot == std::string::npos || dot + 1 == name.size() || dot == 0 || name[dot - 1] == '\\')
    return name.size();
  return name.find('\\', dot) == std::string::npos ? dot : name.size();
}

}  // namespace

std::string_view FileData::LastPart() const {
  return std::string_view(Name).substr(Name.rfind('\\') + 1);
}

std::string_view FileData::GetExt() const {
  std::size_t dot = ExtensionDot(*this);
  return dot == Name.size() ? std::string_view() : std::string_view(Name).substr(dot + 1);
}

std::string_view FileData::GetBase() const {
  return std::string_view(Name).substr(0, ExtensionDot(*this));
}
