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
# The entry also leads opened `velmorlaw:` addresses to the program: the way back from a sign-in in the browser.
install(FILES install/law.velmor.desktop.desktop DESTINATION share/applications)
install(FILES install/law.velmor.desktop.svg DESTINATION share/icons/hicolor/scalable/apps)
# Desktops look up the program for an address in a list, which packages bring up to date by themselves.
install(CODE [[
  if(NOT DEFINED ENV{DESTDIR})
    execute_process(COMMAND update-desktop-database ${CMAKE_INSTALL_PREFIX}/share/applications)
  endif()]])
