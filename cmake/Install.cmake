# cmake --install puts the three libraries, their headers and a package below the prefix:
# find_package(Morfbase) then defines Morfbase::Morfbase.
include(CMakePackageConfigHelpers)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/Morfbase)

install(TARGETS Morfbase pictor basalt EXPORT MorfbaseTargets)
install(DIRECTORY platform/ src/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/Morfbase FILES_MATCHING PATTERN *.h)
install(EXPORT MorfbaseTargets NAMESPACE Morfbase:: DESTINATION ${package})

# Before version 1 any minor version may change what callers see.
write_basic_package_version_file(MorfbaseConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES cmake/MorfbaseConfig.cmake cmake/MorfbaseFlags.cmake
  ${CMAKE_CURRENT_BINARY_DIR}/MorfbaseConfigVersion.cmake DESTINATION ${package})
