# The sources below a folder, found again at each build, so that a new file needs no list.
function(find_sources result folder)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*.cpp)
  list(SORT files)
  set(${result} ${files} PARENT_SCOPE)
endfunction()

# For sources that include templates of oneTBB: platform/basalt/system/HandOver.h says why.
function(exclude_from_thread_sanitizer source)
  set_source_files_properties(${source} PROPERTIES COMPILE_OPTIONS -fno-sanitize=thread SKIP_PRECOMPILE_HEADERS ON)
endfunction()
