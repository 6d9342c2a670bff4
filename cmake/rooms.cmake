# A room is one folder of src/ built as one library, with its tests in tests/<room>/ as one program.
#
#   add_room(engine LINKS base)            every *.cpp below src/engine; links what it names, nothing else
#   add_room(grid GUI LINKS base ...)      the same with moc and resources; its tests get a QApplication
#
# New source and test files are found by themselves at the next build. A file named main.cpp is left out: it belongs to
# the program that the room's CMakeLists.txt adds.
function(add_room name)
  cmake_parse_arguments(ROOM "GUI" "" "LINKS;TEST_LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp ${CMAKE_CURRENT_SOURCE_DIR}/*.h
       ${CMAKE_CURRENT_SOURCE_DIR}/*.qrc)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${ROOM_LINKS})
  if(ROOM_GUI)
    set_target_properties(${name} PROPERTIES AUTOMOC ON AUTORCC ON)
  endif()

  # build/bin/tests/<room>_test; ./test runs every program that it finds there.
  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp
       ${CMAKE_SOURCE_DIR}/tests/${name}/*.h)
  if(tests)
    add_executable(${name}_test ${tests} ${CMAKE_SOURCE_DIR}/tests/support/main.cpp)
    target_include_directories(${name}_test PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_link_libraries(${name}_test PRIVATE ${name} ${ROOM_TEST_LINKS} GTest::gtest)
    target_compile_options(${name}_test PRIVATE -include ${CMAKE_SOURCE_DIR}/tests/support/print.h)
    set_target_properties(${name}_test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/tests)
    # Only the entry knows the folders, so that the other files compile alike in every checkout.
    set_source_files_properties(${CMAKE_SOURCE_DIR}/tests/support/main.cpp TARGET_DIRECTORY ${name}_test PROPERTIES
      COMPILE_DEFINITIONS "SOURCE_DIR=\"${CMAKE_SOURCE_DIR}\";BIN_DIR=\"${CMAKE_BINARY_DIR}/bin\"")
    if(ROOM_GUI)
      set_target_properties(${name}_test PROPERTIES AUTOMOC ON)
      target_compile_definitions(${name}_test PRIVATE GUI_TEST)
      target_link_libraries(${name}_test PRIVATE Qt6::Widgets)
    endif()
  endif()
endfunction()
