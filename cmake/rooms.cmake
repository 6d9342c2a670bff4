# A room is one folder of src/ built as one shared library, with its tests in tests/<room>/.
#
#   add_room(engine LINKS base)            every *.cpp below src/engine; links what it names, nothing else
#   add_room(grid GUI LINKS base ...)      the same with moc and resources; its tests get a QApplication
#   add_room(st ... TEST_LINKS unicorn)    what only the tests link
#   add_room(... TEST_NEEDS plant_tool)    targets that the tests start or load
#   add_program(plant_tool plant plant)    the room's main.cpp as bin/plant
#
# New source, test and scenario files are found by themselves at the next build.

set(coreHeaders algorithm array atomic bit chrono cmath concepts cstring deque functional map memory mutex optional
    span thread unordered_map variant vector QByteArray QCoreApplication QDateTime QDir QFile QHash QPointer
    QRegularExpression QString QStringList QTextStream QTimer)
set(guiHeaders ${coreHeaders} QApplication QBoxLayout QCheckBox QComboBox QDialog QDialogButtonBox QFormLayout
    QHeaderView QKeyEvent QLabel QLineEdit QMenu QPainter QPainterPath QPushButton QScreen QScrollBar QTableView
    QToolButton QWidget)
add_precompiled(precompiled_core LINKS Qt6::Core HEADERS ${coreHeaders})
add_precompiled(precompiled_gui LINKS Qt6::Widgets HEADERS ${guiHeaders})
# print.h reaches every test in this way: an -include option would come first and switch the precompiled header off.
set(testHeaders QTemporaryDir support/print.h gtest/gtest.h)
add_precompiled(precompiled_core_test LINKS Qt6::Core GTest::gtest HEADERS ${coreHeaders} ${testHeaders})
add_precompiled(precompiled_gui_test LINKS Qt6::Widgets GTest::gtest HEADERS ${guiHeaders} ${testHeaders})
foreach(target precompiled_core_test precompiled_gui_test)
  target_include_directories(${target} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
endforeach()

# Replaces the .cpp files of the list by one generated file for each folder. CMake's own unity build cuts by count, so
# that a new file would make strangers meet; here a file-local name has to be unique in its folder and nowhere else.
function(unite_folders variable)
  set(result ${${variable}})
  set(units ${result})
  list(FILTER result EXCLUDE REGEX "\\.cpp$")
  list(FILTER units INCLUDE REGEX "\\.cpp$")
  set(folders "")
  foreach(file ${units})
    file(RELATIVE_PATH file ${CMAKE_SOURCE_DIR}/src ${file})
    cmake_path(GET file PARENT_PATH folder)
    string(REPLACE "/" "_" folder ${folder})
    list(APPEND folders ${folder})
    string(APPEND includes_${folder} "#include \"${file}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/${folder}.cpp CONTENT "${includes_${folder}}")
    list(APPEND result ${CMAKE_BINARY_DIR}/generated/${folder}.cpp)
    set_source_files_properties(${CMAKE_BINARY_DIR}/generated/${folder}.cpp PROPERTIES SKIP_AUTOGEN ON)
  endforeach()
  set(${variable} ${result} PARENT_SCOPE)
endfunction()

# A test for ctest. tests.txt tells ./test which target each test needs, so that it builds no more than that.
file(WRITE ${CMAKE_BINARY_DIR}/tests.txt "")
function(add_check name target)
  add_test(NAME ${name} COMMAND ${ARGN} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  # The leak check guesses the size of a plug-in's thread-local block from its address, and crashes on a rare one.
  set(environment QT_QPA_PLATFORM=offscreen UBSAN_OPTIONS=print_stacktrace=1 TSAN_OPTIONS=halt_on_error=1
      ASAN_OPTIONS=intercept_tls_get_addr=0
      "LSAN_OPTIONS=print_suppressions=0:suppressions='${CMAKE_SOURCE_DIR}/tests/support/foreign_leaks.txt'")
  set_tests_properties(${name} PROPERTIES TIMEOUT 900 ENVIRONMENT "${environment}")
  file(APPEND ${CMAKE_BINARY_DIR}/tests.txt "${name} ${target}\n")
endfunction()

# Every .cpp below tests/<name> as the program bin/tests/<name>_test.
function(add_test_program name)
  cmake_parse_arguments(TEST "GUI" "" "LINKS;NEEDS;LAUNCHER" ${ARGN})
  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp)
  if(NOT tests)
    return()
  endif()
  set(main ${CMAKE_SOURCE_DIR}/tests/support/main.cpp)
  add_executable(${name}_test ${tests} ${main})
  if(CMAKE_BUILD_TYPE STREQUAL "Release")  # nobody runs them there, and they would be more than half of its cost
    set_target_properties(${name}_test PROPERTIES EXCLUDE_FROM_ALL ON)
  endif()
  target_include_directories(${name}_test PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_link_libraries(${name}_test PRIVATE ${TEST_LINKS} GTest::gtest)
  set_target_properties(${name}_test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/tests)
  # Only the entry knows the folders, so that the other files compile alike in every checkout.
  set_source_files_properties(${main} PROPERTIES
    COMPILE_DEFINITIONS "SOURCE_DIR=\"${CMAKE_SOURCE_DIR}\";BIN_DIR=\"${CMAKE_BINARY_DIR}/bin\"")
  if(TEST_GUI)
    target_compile_definitions(${name}_test PRIVATE GUI_TEST)
    target_link_libraries(${name}_test PRIVATE Qt6::Widgets)
    target_precompile_headers(${name}_test REUSE_FROM precompiled_gui_test)
  else()
    target_precompile_headers(${name}_test REUSE_FROM precompiled_core_test)
  endif()
  if(TEST_NEEDS)
    add_dependencies(${name}_test ${TEST_NEEDS})
  endif()
  add_check(${name} ${name}_test ${TEST_LAUNCHER} $<TARGET_FILE:${name}_test> --gtest_brief=1)
endfunction()

# Each folder below tests/<room> that holds scenarios is one test, named like the folder: "blocks/drives/".
function(add_scenarios room)
  file(GLOB_RECURSE scenarios CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests ${CMAKE_SOURCE_DIR}/tests/${room}/*.scn)
  list(TRANSFORM scenarios REPLACE "/[^/]*$" "" OUTPUT_VARIABLE folders)
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    set(files ${scenarios})
    list(FILTER files INCLUDE REGEX "^${folder}/[^/]*$")
    list(TRANSFORM files PREPEND tests/)
    add_check(${folder}/ plant_tool $<TARGET_FILE:plant_tool> check ${files})
  endforeach()
endfunction()

# What is built against the rooms lays out their types by these headers. So every symbol of the rooms carries a version made
# of them: of a package or a plug-in that was built against others, the system runs nothing.
file(GLOB_RECURSE roomHeaders CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/*.h)
set(roomVersion ${CMAKE_BINARY_DIR}/generated/room_version)
add_custom_command(OUTPUT ${roomVersion}.map ${roomVersion}.cpp DEPENDS ${roomHeaders} cmake/room_version.cmake
  COMMAND ${CMAKE_COMMAND} -D OUTPUT=${roomVersion} -D SOURCE=${CMAKE_SOURCE_DIR}/src -P ${CMAKE_SOURCE_DIR}/cmake/room_version.cmake)
add_custom_target(room_version DEPENDS ${roomVersion}.map ${roomVersion}.cpp)

function(add_room name)
  cmake_parse_arguments(ROOM "GUI" "" "LINKS;TEST_LINKS;TEST_NEEDS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h *.qrc)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(UNITY)
    unite_folders(sources)
  endif()
  add_library(${name} SHARED ${sources})
  set_target_properties(${name} PROPERTIES OUTPUT_NAME cement_${name} DEFINE_SYMBOL "")
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${ROOM_LINKS})
  target_link_options(${name} PRIVATE LINKER:--version-script=${roomVersion}.map)
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${roomVersion}.map)
  add_dependencies(${name} room_version)
  install(TARGETS ${name} LIBRARY DESTINATION lib/cement)
  add_dependencies(programs ${name})
  set_property(GLOBAL APPEND PROPERTY ROOMS ${name})

  if(ROOM_GUI)
    set(gui GUI)
    set_target_properties(${name} PROPERTIES AUTOMOC ON AUTORCC ON)
    target_precompile_headers(${name} REUSE_FROM precompiled_gui)
  else()
    target_precompile_headers(${name} REUSE_FROM precompiled_core)
  endif()
  add_test_program(${name} ${gui} LINKS ${name} ${ROOM_TEST_LINKS} NEEDS ${ROOM_TEST_NEEDS})
  add_scenarios(${name})
endfunction()

# The target "programs" is all that cmake --install needs.
add_custom_target(programs)
function(add_program target file room)
  add_executable(${target} main.cpp)
  set_target_properties(${target} PROPERTIES OUTPUT_NAME ${file})
  target_link_libraries(${target} PRIVATE ${room})
  # A program starts every *.so beside it, so it is installed in a folder of its own and only linked from bin.
  install(TARGETS ${target} RUNTIME DESTINATION libexec/cement)
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/generated/links)
  file(CREATE_LINK ../libexec/cement/${file} ${CMAKE_BINARY_DIR}/generated/links/${file} SYMBOLIC)
  install(FILES ${CMAKE_BINARY_DIR}/generated/links/${file} DESTINATION bin)
  add_dependencies(programs ${target})
endfunction()
