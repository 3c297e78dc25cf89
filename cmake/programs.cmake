# The product, and the edition that lives in the sandbox. Their `main` is all that differs.
function(velmor_program name main)
  add_executable(${name} ${main})
  # The packages ask that all our names be offered to the libraries, which then look through them at each start.
  target_link_libraries(${name} PRIVATE app -Wl,--no-export-dynamic)
  add_dependencies(${name} resources)
endfunction()
velmor_program(velmor-law src/app/main.cpp)
velmor_program(velmor-law-sandbox src/app/sandbox_main.cpp)
