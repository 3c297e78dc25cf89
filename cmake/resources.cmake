# What the programs find beside them, or in share/velmor-law once installed.
set(VELMOR_CONFIGURATION ${PROJECT_SOURCE_DIR}/resources/MobileConfiguration.json CACHE FILEPATH
  "Origins and identity pools of the installation")

# A document of a store that the program does not accept would show only on the day when somebody saves it.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${VELMOR_CONFIGURATION})
file(READ ${VELMOR_CONFIGURATION} configuration)
string(JSON count LENGTH "${configuration}" assetHosts)
math(EXPR last "${count} - 1")
set(accepted)
foreach(index RANGE ${last})
  string(JSON host GET "${configuration}" assetHosts ${index})
  string(REPLACE "." "\\." host ${host})
  string(REPLACE "*" ".+" host ${host})
  list(APPEND accepted ${host})
endforeach()
list(JOIN accepted "|" accepted)
foreach(store IN ITEMS ${VELMOR_DOCUMENT_STORE} ${VELMOR_RENDER_STORE})
  if(NOT store MATCHES "^(${accepted})$")
    message(FATAL_ERROR "${VELMOR_CONFIGURATION} does not list ${store} among its assetHosts.")
  endif()
endforeach()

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

file(GLOB_RECURSE pages CONFIGURE_DEPENDS web/* ${VELMOR_WEB_APPLICATION}/*)
# Changes with the list, so that a page taken away leaves the build as well.
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/web-pages.txt CONTENT "${pages}")
add_custom_command(OUTPUT ${built}/Web/velmor-files.json DEPENDS ${pages} ${PROJECT_BINARY_DIR}/web-pages.txt
    ${VELMOR_CONFIGURATION}
  COMMAND /usr/bin/python3 ${PROJECT_SOURCE_DIR}/web/pack.py ${VELMOR_WEB_APPLICATION} ${built}/Web
    ${VELMOR_CONFIGURATION}
  COMMENT "Packing the web build" VERBATIM)

add_custom_target(resources DEPENDS ${outputs} ${built}/Web/velmor-files.json)
add_dependencies(platform resources)
