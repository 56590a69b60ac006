# Written as numbers: string literals have a length limit, and no byte needs an escape.
file(READ ${FILE} bytes HEX)
string(REGEX REPLACE "([0-9a-f][0-9a-f])" "0x\\1," bytes "${bytes}")
string(REPLACE "0x0a," "0x0a,\n" bytes "${bytes}")
file(WRITE ${SOURCE}
  "#include <string_view>\n"
  "static const unsigned char bytes[] = {\n${bytes}0};\n"
  "extern const std::string_view ${NAME};\n"
  "const std::string_view ${NAME}(reinterpret_cast<const char*>(bytes), sizeof bytes - 1);\n")
