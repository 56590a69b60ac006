# Runs at installation, when the prefix is known. A desktop hides an entry whose program is not in its PATH, and
# ~/.local/bin gets there only with the next login, so the entry names the program by its full path.
function(name_program_in_entry entry program)
  foreach(path entry program)
    cmake_path(ABSOLUTE_PATH ${path} BASE_DIRECTORY "${CMAKE_INSTALL_PREFIX}")
    cmake_path(ABSOLUTE_PATH ${path} NORMALIZE)
  endforeach()
  if(program MATCHES "[^-A-Za-z0-9_./]")  # only then, since xdg-open knows no quotes
    string(REGEX REPLACE [[(["`$])]] [[\\\\\1]] program "${program}")
    string(REPLACE "%" "%%" program "\"${program}\"")
  endif()
  file(READ "$ENV{DESTDIR}${entry}" text)
  string(REPLACE "Exec=zarvane" "Exec=${program}" text "${text}")
  file(WRITE "$ENV{DESTDIR}${entry}" "${text}")
endfunction()
