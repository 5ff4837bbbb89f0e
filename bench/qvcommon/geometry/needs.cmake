target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvcommon/geometry)
target_link_libraries(${QV_TARGET} PRIVATE geos_c)
