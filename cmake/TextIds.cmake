# Writes foundation/text_ids.h from the names in the built-in texts, "12 kTargetExists=...", and the same texts
# without their names as a language file, which is compiled in and is the template for translators.
function(write_text_ids texts folder language_file)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${texts})
  file(READ ${texts} lines)
  string(REGEX MATCHALL "\n[0-9]+" numbers "\n${lines}")
  list(LENGTH numbers count)
  list(REMOVE_DUPLICATES numbers)
  list(LENGTH numbers distinct)
  if(NOT count EQUAL distinct)
    message(FATAL_ERROR "A number stands twice in ${texts}.")
  endif()
  string(REGEX MATCHALL "[0-9]+ k[A-Za-z0-9]+=" names "${lines}")
  list(TRANSFORM names REPLACE "([0-9]+) (.*)=" "\\2 = \\1")
  list(JOIN names ",\n  " names)
  file(CONFIGURE OUTPUT ${folder}/foundation/text_ids.h CONTENT "// Made from resources/texts.lng.
#pragma once

namespace text {
constexpr int
  ${names};
}  // namespace text
")
  string(REGEX REPLACE "([0-9]+) k[A-Za-z0-9]+=" "\\1=" lines "${lines}")
  file(WRITE ${folder}/texts.new "English\n${lines}")  # file(CONFIGURE) would replace "@...@"
  # A translation whose numbers do not ascend would lose some of its texts.
  execute_process(COMMAND sort -s -n -o ${folder}/texts.new ${folder}/texts.new COMMAND_ERROR_IS_FATAL ANY)
  file(COPY_FILE ${folder}/texts.new ${language_file} ONLY_IF_DIFFERENT)
endfunction()
