target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvcommon/clip)
target_link_libraries(${QV_TARGET} PRIVATE geos_c)
