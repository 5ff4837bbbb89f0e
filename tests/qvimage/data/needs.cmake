# Files of other programs are made with the library itself.
target_link_libraries(${QV_TARGET} PRIVATE TIFF::TIFF ${GEOTIFF_LIBRARY})
target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvcommon/files ${GEOTIFF_INCLUDE_DIR})
