# Adds a shared library from the sources of one folder. Its objects are a target of their own, which takes the
# precompiled header and the libraries that only the sources need.
function(add_folder_library name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LIBRARIES;PCH" ${ARGN})
  add_library(${name}_objects OBJECT ${ARG_SOURCES})
  set_usage(${name}_objects ${ARG_LIBRARIES})
  if(MORFBASE_PCH AND ARG_PCH)
    target_precompile_headers(${name}_objects PRIVATE ${ARG_PCH})
  endif()

  add_library(${name} SHARED $<TARGET_OBJECTS:${name}_objects>)
  set_usage(${name} ${ARG_LIBRARIES})
  # A program may have functions by the same names: the libraries keep to their own.
  target_link_options(${name} PRIVATE LINKER:--no-undefined LINKER:-Bsymbolic-functions)
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX INSTALL_RPATH $ORIGIN)
  add_library(Morfbase::${name} ALIAS ${name})
endfunction()

function(set_usage target)
  target_include_directories(${target} PUBLIC
    $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/platform> $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/src>
    $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/Morfbase>)
  target_compile_features(${target} PUBLIC cxx_std_20)
  target_compile_options(${target} INTERFACE "$<BUILD_INTERFACE:${MORFBASE_FLAGS}>")
  target_link_libraries(${target} PUBLIC ${ARGN})
endfunction()
