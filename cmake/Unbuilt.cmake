# Adds a shared library from the sources of one folder, in which functions may still be declared only.
#
# The objects are linked once with undefined symbols allowed. scripts/unbuilt writes one function for each symbol that
# neither they nor the libraries below supply; it names the missing function and aborts. The real library is the same
# objects with that one added. The generated file changes only with the list, so that most builds skip the second step.
function(add_growing_library name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LIBRARIES;PCH" ${ARGN})
  add_library(${name}_objects OBJECT ${ARG_SOURCES})
  set_usage(${name}_objects ${ARG_LIBRARIES})
  if(MORFBASE_PCH AND ARG_PCH)
    target_precompile_headers(${name}_objects PRIVATE ${ARG_PCH})
  endif()

  add_library(${name}_partial SHARED $<TARGET_OBJECTS:${name}_objects>)
  target_link_libraries(${name}_partial PRIVATE ${ARG_LIBRARIES})
  set_target_properties(${name}_partial PROPERTIES LINKER_LANGUAGE CXX)

  set(missing ${CMAKE_CURRENT_BINARY_DIR}/${name}_unbuilt)
  add_custom_command(
    OUTPUT ${missing}.stamp
    BYPRODUCTS ${missing}.s ${missing}.txt
    COMMAND ${PROJECT_SOURCE_DIR}/scripts/unbuilt $<TARGET_FILE:${name}_partial> ${missing}
    COMMAND ${CMAKE_COMMAND} -E touch ${missing}.stamp
    DEPENDS ${name}_partial ${PROJECT_SOURCE_DIR}/scripts/unbuilt)
  add_custom_target(${name}_missing DEPENDS ${missing}.stamp)

  add_library(${name} SHARED $<TARGET_OBJECTS:${name}_objects> ${missing}.s)
  add_dependencies(${name} ${name}_missing)
  set_usage(${name} ${ARG_LIBRARIES})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX INSTALL_RPATH $ORIGIN)
  add_library(Morfbase::${name} ALIAS ${name})
endfunction()

function(set_usage target)
  target_include_directories(${target} PUBLIC
    $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/platform> $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/src>
    $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/Morfbase>)
  target_compile_features(${target} PUBLIC cxx_std_20)
  target_compile_options(${target} INTERFACE ${FLAGS_FOR_ALL})
  target_link_libraries(${target} PUBLIC ${ARGN})
endfunction()
