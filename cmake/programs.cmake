# The product, and the edition that lives in the sandbox. Their `main` is all that differs.
function(velmor_program name main)
  add_executable(${name} ${main})
  # The packages ask that all our names be offered to the libraries, which then look through them at each start.
  target_link_libraries(${name} PRIVATE app -Wl,--no-export-dynamic)
  add_dependencies(${name} resources)
endfunction()
velmor_program(velmor-law src/app/main.cpp)
velmor_program(velmor-law-sandbox src/app/sandbox_main.cpp)
install(TARGETS velmor-law)
install(FILES install/law.velmor.desktop.svg DESTINATION share/icons/hicolor/scalable/apps)
# The entry also leads opened `velmorlaw:` addresses to the program: the way back from a sign-in in the browser. It names
# the program's full path, because desktops look for programs only in the usual folders.
install(CODE "set(entry \"${PROJECT_SOURCE_DIR}/install/law.velmor.desktop.desktop\")")
install(CODE [[
  get_filename_component(program ${CMAKE_INSTALL_PREFIX}/bin/velmor-law ABSOLUTE)
  # Where no desktop runs, links are opened by a script that takes quotation marks for a part of the name.
  if(program MATCHES "[^A-Za-z0-9/._+-]")
    set(program "\"${program}\"")
  endif()
  configure_file(${entry} $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications/law.velmor.desktop.desktop @ONLY)
  # Desktops look up the program for an address in a list, which packages bring up to date by themselves.
  if(NOT DEFINED ENV{DESTDIR})
    execute_process(COMMAND update-desktop-database ${CMAKE_INSTALL_PREFIX}/share/applications RESULT_VARIABLE failure)
    if(failure)
      message(WARNING "Desktops will hand no links to the program, and nobody comes back from signing in with Google. "
        "Install desktop-file-utils, then install again.")
    endif()
  endif()]])
