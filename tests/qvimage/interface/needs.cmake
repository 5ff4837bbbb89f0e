target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvcommon/files
                                                ${PROJECT_SOURCE_DIR}/tests/qvimage/data)
target_link_libraries(${QV_TARGET} PRIVATE Qt6::Gui)
