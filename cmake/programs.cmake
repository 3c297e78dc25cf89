# The product, and the edition that lives in the sandbox. Their `main` is all that differs.
function(velmor_program name main)
  add_executable(${name} ${main})
  target_link_libraries(${name} PRIVATE app)
  add_dependencies(${name} resources)
endfunction()
velmor_program(velmor-law src/app/main.cpp)
velmor_program(velmor-law-sandbox src/app/sandbox_main.cpp)
install(TARGETS velmor-law)
# The entry also leads opened `velmorlaw:` addresses to the program: the way back from a sign-in in the browser.
install(FILES install/law.velmor.desktop.desktop DESTINATION share/applications)
install(FILES install/law.velmor.desktop.svg DESTINATION share/icons/hicolor/scalable/apps)
