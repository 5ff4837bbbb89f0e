# How tests are compiled, and whatever is compiled only to see that it still can be.

# What most tests of a room read besides; parsing it in each of them took a third of their time.
set(headers_core <QTemporaryDir>)
set(headers_qvcontrols <QAbstractButton> <QApplication> <QComboBox> <QDialog> <QTemporaryDir> <QTest>)
set(headers_gui ${headers_qvcontrols} <QPainterPath> <QThreadPool> <QTimer>)

# Clicks and keys. Qt's own target names the build folder in every compile, so that neither the compiled headers nor the
# compiler cache could serve two folders.
add_library(clicks_and_keys INTERFACE)
target_include_directories(clicks_and_keys SYSTEM INTERFACE $<TARGET_PROPERTY:Qt6::Test,INTERFACE_INCLUDE_DIRECTORIES>)
target_link_libraries(clicks_and_keys INTERFACE $<LINK_ONLY:Qt6::Test>)
set(libraries_qvcontrols clicks_and_keys)
set(libraries_gui clicks_and_keys)

# The sanitizers and the optimizer are for the program, not for its tests: those compile three times as fast without them.
set(test_options "")
if(NOT MSVC)
  set(test_options -fno-sanitize=all -O0)
endif()

# The tests of one room share their compiled headers.
function(qv_compile_as_test target room)
  set(headers headers_of_${room}_tests)
  if(NOT TARGET ${headers})
    file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/${headers}.cpp "")
    add_library(${headers} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${headers}.cpp)
    target_link_libraries(${headers} PRIVATE qv::${room} GTest::gmock ${libraries_${room}})
    target_compile_options(${headers} PRIVATE ${test_options})
    qv_usual_headers(${headers} <gmock/gmock.h> ${headers_${room}})
  endif()
  target_link_libraries(${target} PRIVATE GTest::gmock ${libraries_${room}})
  target_precompile_headers(${target} REUSE_FROM ${headers})
  target_compile_options(${target} PRIVATE ${test_options})
endfunction()
