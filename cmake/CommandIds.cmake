# Writes commands/command_ids.h from the file of command names, so that code and users call a command alike.
function(write_command_ids names folder)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${names})
  file(READ ${names} text)
  string(REGEX MATCHALL "cm_[A-Za-z0-9]+=[0-9]+" definitions "${text}")
  list(TRANSFORM definitions REPLACE "=.*" "" OUTPUT_VARIABLE ids)
  list(JOIN definitions ",\n  " definitions)
  list(JOIN ids ",\n  " ids)
  file(CONFIGURE OUTPUT ${folder}/commands/command_ids.h CONTENT "// Made from resources/zarvane.inc.
#pragma once

enum CommandId : int {
  ${definitions}
};

inline constexpr int kNamedCommands[] = {
  ${ids}
};
")
endfunction()
