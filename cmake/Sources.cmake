# The sources below a folder, found again at each build, so that a new file needs no list.
function(find_sources result folder)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*.cpp)
  list(SORT files)
  set(${result} ${files} PARENT_SCOPE)
endfunction()
