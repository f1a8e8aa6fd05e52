# cmake --install. The library finds its modules and profiles beside itself, and optional files in ../bin and ../prs,
# so it gets a folder of its own, lib/zelcore/lib, and links to it stand where linkers look. The prefix may be moved.
include(GNUInstallDirs)
set(home ${CMAKE_INSTALL_LIBDIR}/zelcore/lib)

install(FILES include/ZelCore.h include/ZelCoreInnerIds.h include/ZelCoreObjectTypes.h TYPE INCLUDE)
install(FILES LIMITS.md TYPE DOC)
install(TARGETS ZelCore LIBRARY DESTINATION ${home})
get_property(modules GLOBAL PROPERTY ZEL_SHIPPED_MODULES)
foreach(module ${modules})
  get_target_property(folder ${module} ZEL_FOLDER)
  install(TARGETS ${module} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}/zelcore/${folder})
endforeach()
install(DIRECTORY ${CMAKE_LIBRARY_OUTPUT_DIRECTORY}/icc DESTINATION ${home})

# The first link has the whole version in its name: ldconfig passes over one that is named as programs ask for it, unless
# that leads to a file beside it.
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/links)
set(target zelcore/lib/libZelCore.so.${PROJECT_VERSION})
foreach(name libZelCore.so.${PROJECT_VERSION} libZelCore.so.${PROJECT_VERSION_MAJOR} libZelCore.so)
  file(CREATE_LINK ${target} ${CMAKE_BINARY_DIR}/links/${name} SYMBOLIC)
  install(FILES ${CMAKE_BINARY_DIR}/links/${name} TYPE LIB)
  set(target ${name})
endforeach()

file(RELATIVE_PATH to_prefix /${CMAKE_INSTALL_LIBDIR}/pkgconfig /)
configure_file(cmake/ZelCore.pc.in ZelCore.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/ZelCore.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
