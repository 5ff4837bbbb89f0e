# A room is a folder of sources that becomes one target; new files in it need no entry anywhere.

# Where CMAKE_UNITY_BUILD is on, the files of a folder are compiled as one. Helpers in unnamed namespaces of one folder
# therefore need different names.
set(CMAKE_UNITY_BUILD_MODE GROUP)

function(qv_room_sources result)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp ${CMAKE_CURRENT_SOURCE_DIR}/*.h)
  foreach(source ${sources})
    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${source}/..)
    string(MAKE_C_IDENTIFIER ${folder} group)
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
  endforeach()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Turns the numbered texts of resources/texts/<folder>/*.txt into the function `const char* qv::<function>(int)`.
# A line is a number, one blank and the text; "\n" stands for a line end, "#" begins a comment line.
function(qv_text_table target folder function)
  file(GLOB tables CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/resources/texts/${folder}/*.txt)
  set(entries "")
  foreach(table ${tables})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
    file(READ ${table} text)
    string(REPLACE "\"" "\\\"" text "\n${text}\n")
    string(REGEX REPLACE "\n#[^\n]*" "" text "${text}")
    string(REGEX REPLACE "\n([0-9]+) ([^\n]*)" "\n    {\\1, \"\\2\"_pl}," text "${text}")
    string(APPEND entries "${text}")
  endforeach()
  set(QV_TEXT_FUNCTION ${function})
  set(QV_TEXT_ENTRIES "${entries}")
  configure_file(${PROJECT_SOURCE_DIR}/cmake/texttable.cpp.in ${CMAKE_CURRENT_BINARY_DIR}/texts_${folder}.cpp @ONLY)
  target_sources(${target} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/texts_${folder}.cpp)
endfunction()

# Every folder of `root` that holds sources directly becomes one program named <prefix>_<folder path>.
# A folder may add what only it needs (a reference library, say) in a file needs.cmake, which sees the name as QV_TARGET.
# With COMPILED_ONLY the sources are compiled and not linked: so whatever is seldom run keeps up with the code that it uses.
function(qv_program_per_folder prefix result)
  cmake_parse_arguments(PARSE_ARGV 2 QV "COMPILED_ONLY" "" "")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
  set(folders "")
  foreach(source ${sources})
    get_filename_component(folder ${source} DIRECTORY)
    if(folder)
      list(APPEND folders ${folder})
    endif()
  endforeach()
  list(REMOVE_DUPLICATES folders)
  set(programs "")
  foreach(folder ${folders})
    string(REPLACE "/" "_" name ${folder})
    set(QV_TARGET ${prefix}_${name})
    file(GLOB files CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
    if(QV_COMPILED_ONLY)
      add_library(${QV_TARGET} OBJECT ${files})
    else()
      add_executable(${QV_TARGET} ${files})
    endif()
    target_include_directories(${QV_TARGET} PRIVATE ${CMAKE_CURRENT_SOURCE_DIR}/${folder})
    string(REGEX REPLACE "/.*" "" room ${folder})
    target_link_libraries(${QV_TARGET} PRIVATE qv::${room})
    if(prefix STREQUAL "test" OR QV_COMPILED_ONLY)
      qv_compile_as_test(${QV_TARGET} ${room})
    endif()
    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/needs.cmake)
      include(${CMAKE_CURRENT_SOURCE_DIR}/${folder}/needs.cmake)
    endif()
    list(APPEND programs ${QV_TARGET})
  endforeach()
  set(${result} ${programs} PARENT_SCOPE)
endfunction()

# Makes Qt's signals and slots work in a target.
function(qv_moc target)
  set_target_properties(${target} PROPERTIES AUTOMOC ON)
  # Ninja does not start the moc again for a new header, but a new file always comes through here.
  file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
endfunction()

# The headers that nearly every file of a target reads are compiled once. Only headers of other houses stand here, so
# that an edit never compiles everything again.
function(qv_usual_headers target)
  target_precompile_headers(${target} PRIVATE
    <algorithm> <array> <cmath> <cstdint> <filesystem> <functional> <map> <memory> <optional> <span> <string>
    <string_view> <unordered_map> <utility> <vector> ${ARGN})
  # No two compilations of them give the same bytes: the compiler cache goes by what they are made from.
  string(SHA256 made "${ARGN};${CMAKE_CXX_COMPILER_VERSION};${Qt6_VERSION};${CMAKE_BUILD_TYPE};${CMAKE_CXX_FLAGS_DEBUG}")
  file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum ${made})
endfunction()
