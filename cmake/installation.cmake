# The program is for everybody on the computer, whatever the umask of who installs it. CMake minds that for files, but not
# for the folders on the way to them, nor for what other programs write.
install(CODE [[
  macro(for_everybody)
    execute_process(COMMAND sh -c "umask 022 && exec \"$0\" \"$@\"" ${ARGV} RESULT_VARIABLE failure)
  endmacro()
  set(place $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX})
  for_everybody(mkdir -p ${place}/bin ${place}/share/applications ${place}/share/icons/hicolor/scalable/apps)]])

install(TARGETS velmor-law)
install(DIRECTORY ${PROJECT_BINARY_DIR}/resources/ DESTINATION share/velmor-law)
install(FILES install/law.velmor.desktop.svg DESTINATION share/icons/hicolor/scalable/apps)
# The entry also leads opened `velmorlaw:` addresses to the program: the way back from a sign-in in the browser. It names
# the program's full path, because desktops look for programs only in the usual folders.
install(FILES install/law.velmor.desktop.desktop DESTINATION share/applications)
install(CODE [[
  get_filename_component(program ${CMAKE_INSTALL_PREFIX}/bin/velmor-law ABSOLUTE)
  # Where no desktop runs, links are opened by a script that takes quotation marks for a part of the name.
  if(program MATCHES "[^A-Za-z0-9/._+-]")
    set(program "\"${program}\"")
  endif()
  set(entry ${place}/share/applications/law.velmor.desktop.desktop)
  configure_file(${entry} ${entry} @ONLY)
  # Desktops look up the program for an address in a list, which packages bring up to date by themselves.
  if(NOT DEFINED ENV{DESTDIR})
    for_everybody(update-desktop-database ${place}/share/applications)
    if(failure)
      message(WARNING "Desktops will hand no links to the program, and nobody comes back from signing in with Google. "
        "Install desktop-file-utils, then install again.")
    endif()
  endif()]])
