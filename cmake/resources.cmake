# What the programs find beside them, or in share/velmor-law once installed.
set(VELMOR_CONFIGURATION ${PROJECT_SOURCE_DIR}/resources/MobileConfiguration.json CACHE FILEPATH
  "Origins and identity pools of the installation")

set(built ${PROJECT_BINARY_DIR}/resources)
set(outputs)
function(velmor_resource source name)
  add_custom_command(OUTPUT ${built}/${name} DEPENDS ${source}
    COMMAND ${CMAKE_COMMAND} -E copy ${source} ${built}/${name} VERBATIM)
  set(outputs ${outputs} ${built}/${name} PARENT_SCOPE)
endfunction()

file(GLOB_RECURSE names CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/resources resources/*)
list(REMOVE_ITEM names MobileConfiguration.json)
foreach(name IN LISTS names)
  velmor_resource(${PROJECT_SOURCE_DIR}/resources/${name} ${name})
endforeach()
velmor_resource(${VELMOR_CONFIGURATION} MobileConfiguration.json)

file(GLOB_RECURSE pages CONFIGURE_DEPENDS web/*)
# Changes with the list, so that a page taken away leaves the build as well.
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/web-pages.txt CONTENT "${pages}")
add_custom_command(OUTPUT ${built}/Web/velmor-files.json DEPENDS ${pages} ${PROJECT_BINARY_DIR}/web-pages.txt
  COMMAND /usr/bin/python3 ${PROJECT_SOURCE_DIR}/web/pack.py ${PROJECT_SOURCE_DIR}/web ${built}/Web
  COMMENT "Packing the web build" VERBATIM)

add_custom_target(resources DEPENDS ${outputs} ${built}/Web/velmor-files.json)
add_dependencies(platform resources)
install(DIRECTORY ${built}/ DESTINATION share/velmor-law)
